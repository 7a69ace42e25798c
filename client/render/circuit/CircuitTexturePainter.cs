/*
 * Draws the circuit's textures in code: each Paint method hands a drawing callback to
 * Texture.CreateByDrawing and returns the result. Shapes are painted from back to front, so the
 * order of the draw calls decides what covers what. Randomness comes from generators created
 * inside the callbacks with a given seed, so equal input repeats the same picture, but an added or
 * moved random call changes everything drawn after it. Boards and signs both write their text
 * through DrawFittedText. Only the sponsor table and the typeface are shared between calls.
 */
using SkiaSharp;

/// <summary>
/// Paints the textures of a circuit: advertising boards, signs,
/// the crowd, windows and fences. All sponsors are invented.
/// </summary>
public static class CircuitTexturePainter
{
    /// <summary>
    /// The number of advertising boards in the texture that
    /// <see cref="PaintAdvertisingBoards"/> paints, one above the other.
    /// </summary>
    public const int AdvertisingBoardCount = 16;

    /// <summary>
    /// The position in this table is also the board's row in the painted texture, so reordering
    /// entries changes which board an index shows. The table needs at least AdvertisingBoardCount
    /// entries, because both the lookups and the painting index up to that count. The colours are
    /// hex strings that SKColor.Parse reads at each use.
    /// </summary>
    private static readonly (string Name, string Ground, string Ink)[] Sponsors =
    [
        ("KALDRIM", "C8202E", "FFFFFF"),
        ("FENNIQ", "F4D03A", "1B2450"),
        ("VELLOQ", "FFFFFF", "1F4FBF"),
        ("ORSEMA", "12786E", "F3EFE2"),
        ("TUNDRIX", "16181F", "F2B32A"),
        ("PALVERO", "F07A2A", "FFFFFF"),
        ("NIMBREL", "2F62EA", "FFFFFF"),
        ("HARQUIN", "F2EFE8", "C8202E"),
        ("SOLVANTE", "8A5AC4", "FFFFFF"),
        ("KESTRIQ", "1D2A44", "7FE0D2"),
        ("BRENTUO", "F2F2F2", "22242E"),
        ("ZORVIN", "38A04C", "FFFFFF"),
        ("MIRADELL", "EF6FA6", "FFFFFF"),
        ("OSTRELL", "22242E", "FFFFFF"),
        ("CUVANO", "4CC3E6", "10243A"),
        ("DRAVEN OIL", "FFD33D", "C8202E"),
    ];

    private static readonly SKTypeface Typeface = Fonts.GetTypeface(800, 75);

    /// <summary>A sponsor's name, the background of its board and the colour of its text.</summary>
    public static (string Name, SKColor Ground, SKColor Ink) GetAdvertisingBoard(int index) =>
        Sponsors[(index % AdvertisingBoardCount + AdvertisingBoardCount) % AdvertisingBoardCount] is var (name,
            backgroundColour, colour)
            ? (name, SKColor.Parse(backgroundColour), SKColor.Parse(colour))
            : default;

    /// <summary>
    /// Wraps any index into the table, negative ones too: % keeps the sign in C#, so -1 gives -1,
    /// then 15 after adding 16, which is the last sponsor. The second % brings 16 to 31 back into
    /// range.
    /// </summary>
    public static string Sponsor(int index) =>
        Sponsors[(index % AdvertisingBoardCount + AdvertisingBoardCount) % AdvertisingBoardCount].Name;

    public static Texture PaintAdvertisingBoards() => Texture.CreateByDrawing(1024, 64 * AdvertisingBoardCount,
        canvas =>
        {
            for (var i = 0; i < AdvertisingBoardCount; i++)
            {
                var (name, backgroundColour, colour) = Sponsors[i];
                using var fill = new SKPaint { Color = SKColor.Parse(backgroundColour) };
                canvas.DrawRect(0, i * 64, 1024, 64, fill);
                // The name appears twice, once in each half of the strip. Each box is 476 by 48
                // pixels, which leaves 24 pixels at both ends and between the boxes, and 8 above
                // and below.
                DrawFittedText(canvas, name, SKColor.Parse(colour), new(24, i * 64 + 8, 500, i * 64 + 56));
                DrawFittedText(canvas, name, SKColor.Parse(colour), new(524, i * 64 + 8, 1000, i * 64 + 56));
            }
        });

    /// <summary>
    /// The margins are shares of the size, so they grow with the sign: at 1024 by 128 the text gets
    /// a box of about 942 by 92 pixels.
    /// </summary>
    public static Texture PaintSign(string text, SKColor backgroundColour, SKColor colour, int width = 1024,
        int height = 128) => Texture.CreateByDrawing(width, height, canvas =>
    {
        canvas.Clear(backgroundColour);
        DrawFittedText(canvas, text, colour, new(width * 0.04f, height * 0.14f, width * 0.96f, height * 0.86f));
    });

    /// <summary>Writes a text in the middle of a box, as large as fits.</summary>
    public static void DrawFittedText(SKCanvas canvas, string text, SKColor colour, SKRect area,
        SKColor? outlineColour = null)
    {
        // This size is only a trial. Text grows in proportion to its font size, so one measurement
        // is enough to calculate the final one: a box of 476 by 48 starts at 62.4, and a text
        // measured 952 wide and 48 high is halved to 31.2.
        using var font = new SKFont(Typeface, area.Height * 1.3f) { Edging = SKFontEdging.Antialias };
        var width = font.MeasureText(text, out var bounds);
        // An empty text has no width, and the division below would fail to give a usable size.
        if (width <= 0) return;
        // The smaller ratio wins, so that the text fits both ways. Spaces alone have a width but
        // no visible height, hence the minimum of 1.
        font.Size *= Math.Min(area.Width / width, area.Height / Math.Max(1, bounds.Height));
        // The bounds must be measured again, because the positions below depend on them at the
        // final size.
        font.MeasureText(text, out bounds);
        using var paint = new SKPaint
        {
            Color = outlineColour ?? colour, IsAntialias = true,
            Style = SKPaintStyle.Stroke, StrokeWidth = font.Size * .16f, StrokeJoin = SKStrokeJoin.Round
        };
        // The outline goes first, so that the filled letters cover the inner half of the stroke
        // and about 8% of the font size remains visible around them.
        if (outlineColour != null)
            canvas.DrawText(text, area.MidX - bounds.MidX, area.MidY - bounds.MidY, SKTextAlign.Left, font, paint);
        paint.Color = colour;
        paint.Style = SKPaintStyle.Fill;
        // DrawText starts at the baseline, not at a corner. Subtracting the middle of the measured
        // bounds centres the visible letters in the box.
        canvas.DrawText(text, area.MidX - bounds.MidX, area.MidY - bounds.MidY, SKTextAlign.Left, font, paint);
    }

    /// <summary>
    /// Paints a crowd: eight rows of people. Their seats are evenly
    /// spaced, so that the shader can make a single person stand up.
    /// </summary>
    public static Texture PaintCrowd() => Texture.CreateByDrawing(1024, 512, canvas =>
    {
        var random = new Random(11);
        canvas.Clear(new SKColor(52, 54, 62));
        using var paint = new SKPaint { IsAntialias = true };
        string[] clothesColours =
        [
            "C8202E", "F4D03A", "F2F2F2", "2F62EA", "22242E", "7C8494", "38A04C", "F07A2A", "9AA2B2", "4C5468",
            "EF6FA6", "DCD9D2"
        ];
        for (var row = 0; row < 8; row++)
        {
            paint.Color = new SKColor(92, 96, 106);
            // The strip is painted before its row, so the people overlap it.
            canvas.DrawRect(0, row * 64 + 54, 1024, 10, paint);
            for (var seat = 0; seat < SeatsPerRow; seat++)
            {
                // About 8% of the seats stay empty.
                if (random.NextSingle() < 0.08f) continue;
                // A seat is 1024 / 56, about 18.3 pixels wide. The body is 14 wide and its middle
                // strays at most 1 pixel from the seat's middle, so nobody reaches into a
                // neighbour's seat.
                var x = (seat + 0.5f) * 1024 / SeatsPerRow - 8 + random.NextSingle() * 2;
                var headTop = row * 64 + 12 + random.NextSingle() * 6;
                paint.Color = SKColor.Parse(clothesColours[random.Next(clothesColours.Length)]);
                canvas.DrawRoundRect(x, headTop + 13, 14, 30, 5, 5, paint);
                // Some 30% of the heads take a colour from the clothes instead of the skin colour.
                paint.Color = random.NextSingle() < 0.3f
                    ? SKColor.Parse(clothesColours[random.Next(clothesColours.Length)])
                    : new SKColor(208, 160, 128);
                canvas.DrawCircle(x + 7, headTop + 7, 6, paint);
            }
        }
    });

    /// <summary>
    /// The number of people side by side in the crowd. The shader that
    /// moves single people contains the same number: change both together.
    /// </summary>
    private const int SeatsPerRow = 56;

    /// <summary>Paints rows of windows, some of them lit.</summary>
    public static Texture PaintWindows(int seed) => Texture.CreateByDrawing(512, 512, canvas =>
    {
        var random = new Random(seed);
        canvas.Clear(new SKColor(236, 234, 230));
        SKColor[] litWindowColours = [new(168, 140, 92), new(164, 122, 70), new(150, 134, 100), new(120, 98, 62)];
        using var paint = new SKPaint { IsAntialias = true };
        for (var y = 0; y < 8; y++)
        for (var x = 0; x < 8; x++)
        {
            var windowPane = new SKRect(x * 64 + 10, y * 64 + 12, x * 64 + 54, y * 64 + 50);
            // Ranges from 0.8 to 1.3, drawn once per window so that both ends of its gradient
            // change alike.
            var glassBrightness = 0.8f + random.NextSingle() * 0.5f;
            if (random.NextSingle() < 0.36f)
                canvas.Fill(windowPane, litWindowColours[random.Next(litWindowColours.Length)]);
            else
                canvas.Fill(windowPane,
                    ShapeUtility.Down(windowPane, CreateGlassColour(96, 118, 142), CreateGlassColour(44, 54, 70)));
            paint.Color = new SKColor(205, 203, 200);
            // Covers the top 6 to 21 pixels of the 38 pixel high pane in about 30% of the windows.
            if (random.NextSingle() < 0.3f)
                canvas.DrawRect(windowPane.Left, windowPane.Top, windowPane.Width, 6 + random.Next(16), paint);
            canvas.DrawRect(windowPane.MidX - 1.5f, windowPane.Top, 3, windowPane.Height, paint);
            canvas.DrawRect(windowPane.Left, windowPane.Bottom, windowPane.Width, 4, paint);
            // Every other pair of windows has a balcony.
            paint.Color = new SKColor(142, 146, 156);
            // Columns 1, 2, 5 and 6 match. Each piece fills its whole 64 pixel cell, so neighbours
            // join into one balcony of 128 pixels that doesn't cross the texture's edge. Painted
            // last, it hides the foot of the window.
            if (x % 4 is 1 or 2) canvas.DrawRect(x * 64, y * 64 + 42, 64, 15, paint);

            // The casts can't overflow with the colours used here: the largest value is 142 * 1.3,
            // about 185.
            SKColor CreateGlassColour(int red, int green, int blue) => new((byte)(red * glassBrightness),
                (byte)(green * glassBrightness), (byte)(blue * glassBrightness));
        }
    }, isTiled: true);

    /// <summary>
    /// Paints the lounge above a garage: guests behind windows, in the
    /// light of warm lamps, and reflections of the sky on the glass.
    /// </summary>
    public static Texture PaintGarageLounge() => Texture.CreateByDrawing(1024, 128, canvas =>
    {
        const int paneCount = 12;
        const float width = 1024f / paneCount;
        var random = new Random(29);
        using var paint = new SKPaint { IsAntialias = true };
        canvas.Fill(new SKRect(0, 0, 1024, 128),
            ShapeUtility.Down(new SKRect(0, 0, 1024, 128), new(112, 130, 158), new(62, 56, 58)));
        paint.Color = new SKColor(255, 214, 150);
        for (var x = 20; x < 1024; x += 84) canvas.DrawRoundRect(x, 16, 44, 5, 2, 2, paint);
        SKColor[] clothesColours =
            [new(188, 196, 210), new(140, 52, 58), new(44, 52, 74), new(196, 168, 92), new(70, 110, 120)];
        // The step is at least 18 pixels, the width of a body, so guests never overlap.
        for (var x = 12f; x < 1000; x += 18 + random.NextSingle() * 46)
        {
            var guestHeadTop = 58 + random.NextSingle() * 10;
            paint.Color = clothesColours[random.Next(clothesColours.Length)];
            // The body runs past the lower edge of the texture, at 128, so the guests are cut off
            // there.
            canvas.DrawRoundRect(x, guestHeadTop + 15, 18, 60, 7, 7, paint);
            paint.Color = new SKColor(176, 134, 108);
            canvas.DrawCircle(x + 9, guestHeadTop + 7, 6.5f, paint);
        }
        // One slanted reflection for every third pane, faint enough to leave the guests visible.
        for (var x = 40f; x < 1024; x += width * 3)
        {
            using var reflection = ShapeUtility.Polygon((x, 0, 0), (x + 70, 0, 0), (x + 10, 128, 0), (x - 60, 128, 0));
            canvas.Fill(reflection, new SKColor(214, 226, 244, 38));
        }
        paint.Color = new SKColor(206, 211, 220);
        // The posts come after guests and reflections to stand in front of them. There is one more
        // post than panes, and the outer two are half cut off by the edges.
        for (var i = 0; i <= paneCount; i++) canvas.DrawRect(i * width - 3, 0, 6, 128, paint);
        canvas.DrawRect(0, 100, 1024, 4, paint);
        canvas.DrawRect(0, 0, 1024, 5, paint);
    });

    /// <summary>Paints a fence: wire mesh with its upper rail, transparent in between.</summary>
    public static Texture PaintFence() => Texture.CreateByDrawing(256, 256, canvas =>
    {
        using var wirePaint = new SKPaint
            { Color = new SKColor(190, 194, 200, 150), StrokeWidth = 3, IsAntialias = true };
        // Starts one texture width to the left, because the diagonals move 256 pixels sideways on
        // their way down and would otherwise leave a corner empty. The spacing of 32 divides 256
        // evenly, so the mesh continues without a seam when tiled.
        for (var i = -256; i < 512; i += 32)
        {
            canvas.DrawLine(i, 0, i + 256, 256, wirePaint);
            canvas.DrawLine(i, 256, i + 256, 0, wirePaint);
        }
        wirePaint.Color = new SKColor(200, 204, 210, 255);
        wirePaint.StrokeWidth = 12;
        // The rail is opaque and covers the wires beneath. Its stroke reaches from -2 to 10, so 10
        // pixels of it are visible.
        canvas.DrawLine(0, 4, 256, 4, wirePaint);
    }, isTransparent: true, isTiled: true);
}
