/*
 * Turns short text recipes into small flag pictures and gives each country a number. Draw looks up
 * the recipe, scales the canvas so that every step works in units of the box of 30 by 21, and
 * passes the steps one by one to Step, which chooses the shape by the first word and leaves the
 * harder shapes to the helpers below it. Later steps cover earlier ones, so their order in the
 * recipe matters. CountryList takes its numbers from the order in which the recipes were read.
 */
using SkiaSharp;

/// <summary>
/// Draws flags in a box of 30 by 21, from the recipes in <c>flags.txt</c>. A recipe is the country's name,
/// then drawing steps divided by semicolons, from back to front. Single letters stand for the colours.
/// </summary>
public static class CountryFlagArt
{
    /// <summary>
    /// The file is read at first use, and a name ends at the first space of its line. Steps are
    /// parted only where a space follows the semicolon. Their content is not checked here, so a bad
    /// step fails when its flag is drawn.
    /// </summary>
    private static readonly Lazy<Dictionary<string, string[]>> FlagRecipes = new(() =>
        DrawingFileReader.Read("flags.txt").ToDictionary(r => r.Key, r => r.Value.Split("; ")));

    /// <summary>
    /// A letter that is missing here makes Step throw as soon as a recipe uses it.
    /// </summary>
    private static readonly Dictionary<char, SKColor> Colours = new()
    {
        ['w'] = Theme.FromHex("F4F1EA"),
        ['k'] = Theme.FromHex("1C1A1E"),
        ['r'] = Theme.FromHex("D02F35"),
        ['b'] = Theme.FromHex("2747A0"),
        ['g'] = Theme.FromHex("1F8A4C"),
        ['y'] = Theme.FromHex("F5C22F"),
        ['o'] = Theme.FromHex("F0873A"),
        ['s'] = Theme.FromHex("68AEE0"),
        ['n'] = Theme.FromHex("1D2F66"),
        ['m'] = Theme.FromHex("8C2238"),
        ['d'] = Theme.FromHex("14603C"),
        ['t'] = Theme.FromHex("2A9AA8"),
        ['a'] = Theme.FromHex("9AA0AC"),
        ['c'] = Theme.FromHex("B9753C"),
        ['l'] = Theme.FromHex("2F6FBE"),
    };

    public static IEnumerable<string> CountryNames => FlagRecipes.Value.Keys;
    public static bool HasFlag(string country) => FlagRecipes.Value.ContainsKey(country);

    /// <summary>
    /// Width and height are scaled separately, so a box that is not in the ratio of 30 to 21
    /// stretches the flag and makes discs oval.
    /// </summary>
    public static void Draw(SKCanvas canvas, string country, SKRect box)
    {
        canvas.Save();
        canvas.Translate(box.Left, box.Top);
        canvas.Scale(box.Width / 30, box.Height / 21);
        var flagBounds = new SKRect(0, 0, 30, 21);
        // This second save holds the rounded clip alone. It ends after the steps, so the outline
        // is drawn in the same scale but without the clip.
        canvas.Save();
        using (var roundedBounds = new SKRoundRect(flagBounds, 2)) canvas.ClipRoundRect(roundedBounds, antialias: true);
        // A country without a recipe gets three equal bands of the same grey, which look like one
        // plain field.
        foreach (var step in FlagRecipes.Value.GetValueOrDefault(country) ?? ["h aaa"]) Step(canvas, step.Split(' '));
        canvas.Restore();
        canvas.Outline(flagBounds, Theme.Bone.Alpha(.22f), 1, 2);
        canvas.Restore();
    }

    /// <summary>
    /// Word 0 names the step and word 1 holds the colour letters. Word 1 is read before the step is
    /// chosen, so even a step that ignores it, such as "jack", must have one.
    /// </summary>
    private static void Step(SKCanvas canvas, string[] drawingCommand)
    {
        var colours = drawingCommand[1].Select(c => Colours[c]).ToArray();

        float Number(int index, float defaultValue) => drawingCommand.Length > index
            ? DrawingFileReader.Number(drawingCommand[index])
            : defaultValue;

        // These words are parsed for every step, so words 2 to 4 must be numbers wherever they are
        // present. Some steps read them in another way: in "h rwr 121" the 121 is parsed as x,
        // then ignored, and DrawBands reads its digits as widths.
        float x = Number(2, 15), y = Number(3, 10.5f), size = Number(4, 6.2f);
        switch (drawingCommand[0])
        {
            case "h":
                DrawBands(canvas, colours, drawingCommand, level: true);
                break;
            case "v":
                DrawBands(canvas, colours, drawingCommand, level: false);
                break;
            case "disc":
                canvas.DrawDisc(x, y, size, colours[0]);
                break;
            case "ring":
                DrawRing(canvas, colours[0], x, y, size);
                break;
            case "star":
                DrawStar(canvas, colours[0], x, y, size);
                break;
            case "moon":
                canvas.DrawDisc(x, y, size, colours[0]);
                // The second colour cuts the crescent, so it should match what lies behind. With
                // size 5 the cutting disc has radius 4 and sits 1.6 to the right: it passes the
                // right edge by 0.6 and leaves 2.6 at the left.
                canvas.DrawDisc(x + size * .32f, y, size * .8f, colours[1]);
                break;
            case "box":
                // Word 5 is the height. Without it the box is as high as it is wide.
                canvas.Fill(ShapeUtility.At(x, y, size, Number(5, size)), colours[0]);
                break;
            case "canton":
                canvas.Fill(ShapeUtility.At(0, 0, Number(2, 13), Number(3, 12)), colours[0]);
                break;
            case "hoist":
                FillPolygon(canvas, colours[0], (0, 0), (Number(2, 11), 10.5f), (0, 21));
                break;
            case "diamond":
                FillPolygon(canvas, colours[0], (15, 2), (28, 10.5f), (15, 19), (2, 10.5f));
                break;
            case "tri":
                FillPolygon(canvas, colours[0], (x, y - size), (x + size, y + size * .8f), (x - size, y + size * .8f));
                break;
            case "slash":
                // The band runs from the bottom left to the top right. Its size is word 4, so x
                // and y must be written before it although they have no effect. The factor 1.4 is
                // close to 30 / 21, which keeps the edges nearly parallel to the diagonal.
                FillPolygon(canvas, colours[0], (0, 21), (0, 21 - size), (30 - size * 1.4f, 0), (30, 0), (30, size),
                    (size * 1.4f, 21));
                break;
            case "half":
                FillPolygon(canvas, colours[0], (0, 0), (30, 0), (0, 21));
                break;
            case "nordic":
                Cross(canvas, colours[0], 8.6f, 8.3f, 4.4f);
                // The inner cross lies in the middle of the outer one: 9.8 to 11.8 within 8.6 to
                // 13, which leaves an edge of 1.2 on both sides.
                if (colours.Length > 1) Cross(canvas, colours[1], 9.8f, 9.5f, 2);
                break;
            case "cross":
                Cross(canvas, colours[0], 15 - size / 2, 10.5f - size / 2, size);
                break;
            case "plus":
                canvas.Fill(new SKRect(x - size / 2, y - size / 6, x + size / 2, y + size / 6), colours[0]);
                canvas.Fill(new SKRect(x - size / 6, y - size / 2, x + size / 6, y + size / 2), colours[0]);
                break;
            case "saltire":
                DrawDiagonalCross(canvas, colours[0], Number(2, 3.2f));
                break;
            case "jack":
                DrawUnionJack(canvas, Number(2, 30), Number(3, 21));
                break;
            case "leaf":
                DrawMapleLeaf(canvas, colours[0]);
                break;
            case "swirl":
                // The wave is built in order: a full disc, its lower half painted over, then two
                // small discs side by side that push each colour into the other's half. The ring
                // covers radius 5.2 to 7.4, so it starts where the disc ends.
                canvas.DrawDisc(15, 10.5f, 5.2f, colours[0]);
                canvas.Fill(new SKRect(9.6f, 10.5f, 20.4f, 16), colours[1]);
                canvas.DrawDisc(12.4f, 10.5f, 2.6f, colours[0]);
                canvas.DrawDisc(17.6f, 10.5f, 2.6f, colours[1]);
                DrawRing(canvas, Colours['w'], 15, 10.5f, 6.3f, 2.2f);
                break;
            default:
                throw new FormatException($"Unknown step in a flag: {drawingCommand[0]}");
        }
    }

    /// <summary>
    /// Word 2 has one digit for each colour, the relative width of its band; without it the bands
    /// are equal. For "121" the sum is 4, so level bands end at 5.25, 15.75 and 21. Fewer digits
    /// than colours would run past the end of the array.
    /// </summary>
    private static void DrawBands(SKCanvas canvas, SKColor[] colours, string[] drawingCommand, bool level)
    {
        var bandWidths = drawingCommand.Length > 2
            ? drawingCommand[2].Select(c => (float)(c - '0')).ToArray()
            : [.. colours.Select(_ => 1f)];
        var whole = bandWidths.Sum();
        var bandStart = 0f;
        for (var i = 0; i < colours.Length; i++)
        {
            var next = bandStart + bandWidths[i] / whole;
            // Each band reaches 0.1 too far, so that no thin gap shows between smoothed edges. The
            // next band covers the excess, and the flag's clip cuts off the last one.
            canvas.Fill(
                level
                    ? new SKRect(0, bandStart * 21, 30, next * 21 + .1f)
                    : new SKRect(bandStart * 30, 0, next * 30 + .1f, 21), colours[i]);
            bandStart = next;
        }
    }

    /// <summary>
    /// Expects at least one corner, in order around the outline; the last is joined to the first.
    /// </summary>
    private static void FillPolygon(SKCanvas canvas, SKColor colour, params ReadOnlySpan<(float X, float Y)> corners)
    {
        using var builder = new SKPathBuilder();
        builder.MoveTo(corners[0].X, corners[0].Y);
        foreach (var (x, y) in corners[1..]) builder.LineTo(x, y);
        builder.Close();
        using var path = builder.Detach();
        canvas.Fill(path, colour);
    }

    private static void DrawStar(SKCanvas canvas, SKColor colour, float x, float y, float size)
    {
        Span<(float, float)> corners = stackalloc (float, float)[10];
        for (var i = 0; i < 10; i++)
        {
            // The angle grows by 36 degrees from the top, clockwise, so sine gives x and cosine,
            // subtracted because y grows downwards, gives y. Even corners are the points and odd
            // ones the notches: with size 5 the first is 5 above the centre and the sixth 2.1
            // below it.
            var (sin, cos) = MathF.SinCos(i * MathF.PI / 5);
            var cornerDistance = i % 2 == 0 ? size : size * .42f;
            corners[i] = (x + sin * cornerDistance, y - cos * cornerDistance);
        }
        FillPolygon(canvas, colour, corners);
    }

    /// <summary>
    /// The radius runs to the middle of the line: 6.2 with width 1.6 covers 5.4 to 7.
    /// </summary>
    private static void DrawRing(SKCanvas canvas, SKColor colour, float x, float y, float radius, float width = 1.6f)
    {
        using var paint = new SKPaint
            { Color = colour, IsAntialias = true, Style = SKPaintStyle.Stroke, StrokeWidth = width };
        canvas.DrawCircle(x, y, radius, paint);
    }

    /// <summary>
    /// Here x and y are the left and top edges of the two bars, not their centre.
    /// </summary>
    private static void Cross(SKCanvas canvas, SKColor colour, float x, float y, float width)
    {
        canvas.Fill(new SKRect(x, 0, x + width, 21), colour);
        canvas.Fill(new SKRect(0, y, 30, y + width), colour);
    }

    private static void DrawDiagonalCross(SKCanvas canvas, SKColor colour, float width, float w = 30, float h = 21)
    {
        using var paint = new SKPaint
            { Color = colour, IsAntialias = true, Style = SKPaintStyle.Stroke, StrokeWidth = width };
        canvas.DrawLine(0, 0, w, h, paint);
        canvas.DrawLine(0, h, w, 0, paint);
    }

    private static void DrawUnionJack(SKCanvas canvas, float w, float h)
    {
        canvas.Save();
        // The thick diagonals stick out past their corners, which would show when the jack fills
        // just a part of the flag.
        canvas.ClipRect(new SKRect(0, 0, w, h));
        var scale = h / 21;
        canvas.Fill(new SKRect(0, 0, w, h), Colours['n']);
        // Each red line lies on a wider white one, which leaves a white edge of 1.3 here and 1.4
        // on the upright cross, times the scale. The upright cross must come last, because it
        // covers the middle of the diagonals.
        DrawDiagonalCross(canvas, Colours['w'], 4.2f * scale, w, h);
        DrawDiagonalCross(canvas, Colours['r'], 1.6f * scale, w, h);

        void DrawUprightCross(SKColor colour, float width)
        {
            canvas.Fill(new SKRect((w - width) / 2, 0, (w + width) / 2, h), colour);
            canvas.Fill(new SKRect(0, (h - width) / 2, w, (h + width) / 2), colour);
        }

        DrawUprightCross(Colours['w'], 6.6f * scale);
        DrawUprightCross(Colours['r'], 3.8f * scale);
        canvas.Restore();
    }

    /// <summary>
    /// The coordinates are already those of the flag's box, so the leaf has a fixed place and size.
    /// The path is shared by all drawings and must not be disposed.
    /// </summary>
    private static readonly SKPath MapleLeaf = DrawingFileReader.Path(
        "M15 4.4L16.3 6.8 17.8 6.1 17.2 9 18.8 7.7 19.2 8.8 20.9 8.5 20.2 10.2 21 10.9 17.6 13.3 17.9 14.5 15.3 14.1V16.6H14.7V14.1L12.1 14.5 12.4 13.3 9 10.9 9.8 10.2 9.1 8.5 10.8 8.8 11.2 7.7 12.8 9 12.2 6.1 13.7 6.8Z");

    private static void DrawMapleLeaf(SKCanvas canvas, SKColor colour) => canvas.Fill(MapleLeaf, colour);
}

/// <summary>The countries, numbered in the order of <c>flags.txt</c>.</summary>
public static class CountryList
{
    /// <summary>
    /// A country's number is its position here, so a recipe inserted in the file shifts the numbers
    /// of all that follow.
    /// </summary>
    private static readonly string[] CountryNames = [.. CountryFlagArt.CountryNames];

    /// <summary>The name of the country with this number, counted from 0; empty if there is none.</summary>
    public static string GetName(int country) => (uint)country < (uint)CountryNames.Length ? CountryNames[country] : "";

    /// <summary>
    /// Gives -1 for an unknown name, which GetName turns into an empty text.
    /// </summary>
    public static int Index(string country) => Array.IndexOf(CountryNames, country);
}
