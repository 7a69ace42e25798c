/*
 * Draws mechanical parts from simple shapes and shows them, or a trophy, on the coloured top of a
 * card. PartOrTrophyPicture paints the background, moves the origin to where the part stands,
 * scales the canvas and calls the drawing that belongs to Kind. The methods of CarPartArt work in
 * fixed units around that origin, with negative y pointing up, and know nothing of the card's
 * size. Each of the four parts begins with Floor and then goes from back to front. The setters of
 * the picture go through SetAndInvalidate, so that a new value leads to a new painting.
 */
using SkiaSharp;

/// <summary>
/// Draws engines and car parts as flat shapes. The middle of a shape's lower edge is at the point (0, 0) of the canvas.
/// </summary>
public static class CarPartArt
{
    private static readonly SKColor Steel = Theme.FromHex("8088A3"),
        DarkMetal = Theme.FromHex("232637"),
        Copper = Theme.FromHex("B98A58");

    /// <summary>
    /// Paints the shadow on which a part stands, so it must be called before the part's own shapes.
    /// The width is given as a half: 80 makes a shadow 160 wide.
    /// </summary>
    public static void Floor(SKCanvas canvas, float halfWidth)
    {
        using var paint = new SKPaint { Color = Theme.DarkestNavy.Alpha(.55f), IsAntialias = true };
        canvas.DrawOval(0, 2, halfWidth, 6.5f, paint);
    }

    public static void Engine(SKCanvas canvas, SKColor coverColour)
    {
        Floor(canvas, 80);
        // The values -1, 0 and 1 put three cylinders at x -32, 0 and 32, so the engine stays
        // centred on the origin.
        for (var i = -1; i <= 1; i++)
        {
            canvas.Fill(ShapeUtility.At(i * 32 - 5, -93, 10, 16), Theme.FromHex("5C627C"));
            canvas.Fill(ShapeUtility.At(i * 32 - 10, -100, 20, 8), Steel);
        }
        using (var head = ShapeUtility.Polygon((-48, -80, 0), (48, -80, 0), (64, -54, 0), (-64, -54, 0)))
            canvas.Fill(head, Theme.FromHex("343850"));
        // The covers are 34 wide at the bottom but only 32 apart, so neighbours overlap by 2 and
        // leave no gap.
        for (var i = -1; i <= 1; i++)
        {
            using var cover = ShapeUtility.Polygon((i * 32 - 13, -76, 1), (i * 32 + 13, -76, 1), (i * 32 + 17, -56, 0),
                (i * 32 - 17, -56, 0));
            canvas.Fill(cover, coverColour);
            canvas.Fill(ShapeUtility.At(i * 32 - 10, -74, 20, 4), SKColors.White.Alpha(.28f));
        }
        using (var block = ShapeUtility.Polygon((-67, -54, 0), (67, -54, 0), (75, -42, 0), (75, -12, 0), (63, 0, 0),
            (-63, 0, 0), (-75, -12, 0), (-75, -42, 0)))
            canvas.Fill(block, ShapeUtility.Down(new SKRect(0, -54, 1, 0), Steel, Theme.FromHex("2E3248")));
        // The pipes start 22 apart and end 17 apart, each end 4 higher than the last, so they
        // bunch together towards the disc on the right: the first ends at (-18, -5), the fourth at
        // (33, -17). Keep these numbers whole. They are formatted in the current culture, and a
        // path would read a decimal comma as a separator between two numbers.
        for (var i = 0; i < 4; i++)
        {
            using var pipe =
                SKPath.ParseSvgPathData(
                    $"M{-58 + i * 22} -37C{-58 + i * 22} -18 {-44 + i * 19} {-8 - i * 3} {-18 + i * 17} {-5 - i * 4}")!;
            // The same path is stroked twice, wide and then thin, so that the lighter line looks
            // like a shine along a round pipe.
            canvas.Stroke(pipe, Copper, 8);
            canvas.Stroke(pipe, Theme.FromHex("E2B27C"), 2);
        }
        canvas.DrawDisc(57, -27, 18, Theme.DarkestNavy);
        canvas.DrawDisc(57, -27, 15.5f, Steel);
        canvas.DrawDisc(57, -27, 11, DarkMetal);
        canvas.DrawDisc(57, -27, 5, coverColour);
    }

    public static void DrawGears(SKCanvas canvas)
    {
        Floor(canvas, 56);
        // The centres are about 50 apart while the radii add up to 67, so the gears overlap and
        // the copper one, drawn second, lies in front.
        DrawGear(canvas, -23, -40, 38, 12, Steel);
        DrawGear(canvas, 26, -33, 29, 10, Copper);
    }

    private static void DrawGear(SKCanvas canvas, float x, float y, float radius, int toothCount, SKColor colour)
    {
        for (var i = 0; i < toothCount; i++)
        {
            // Each tooth is drawn pointing up and turned around the gear's centre, by 30 degrees
            // per step for 12 teeth. Restore must come within the loop, or the turns would add up.
            canvas.Save();
            canvas.Translate(x, y);
            canvas.RotateDegrees(i * 360f / toothCount);
            using var tooth = ShapeUtility.Polygon((-4, -radius, 1), (4, -radius, 1), (6, -radius * .78f, 0),
                (-6, -radius * .78f, 0));
            canvas.Fill(tooth, colour);
            canvas.Restore();
        }
        // The disc reaches .84 of the radius and the teeth begin at .78, so it covers their feet
        // and no gap shows.
        canvas.DrawDisc(x, y, radius * .84f, colour);
        using var light = new SKPaint
        {
            IsAntialias = true, Style = SKPaintStyle.Stroke, StrokeWidth = radius * .13f,
            Color = Theme.PanelEdgeHighlight.Alpha(.55f)
        };
        // The line is .13 wide around .74, so it stays on the rim between the dark disc at .6 and
        // the edge at .84.
        var highlightRadius = radius * .74f;
        canvas.DrawArc(new SKRect(x - highlightRadius, y - highlightRadius, x + highlightRadius, y + highlightRadius),
            -78, 62, false, light);
        canvas.DrawDisc(x, y, radius * .6f, DarkMetal);
        canvas.DrawDisc(x, y, radius * .42f, colour);
        canvas.DrawDisc(x, y, radius * .16f, Theme.DarkestNavy);
    }

    public static void Brakes(SKCanvas canvas)
    {
        Floor(canvas, 48);
        canvas.DrawDisc(0, -42, 40, Steel);
        for (var i = 0; i < 24; i++)
        {
            var (sin, cos) = MathF.SinCos(i * MathF.Tau / 24);
            // Even holes lie on the outer circle and odd ones on the inner, 15 degrees apart. Both
            // circles keep clear of the hub, whose radius is 18, and of the edge at 40.
            canvas.DrawDisc(cos * (i % 2 == 0 ? 33 : 26), -42 + sin * (i % 2 == 0 ? 33 : 26), 2, DarkMetal);
        }
        canvas.DrawDisc(0, -42, 18, DarkMetal);
        canvas.DrawDisc(0, -42, 12, Copper);
        using var caliper = ShapeUtility.Polygon((18, -84, 4), (46, -70, 4), (50, -30, 4), (30, -34, 4));
        canvas.Fill(caliper, Theme.FromHex("E8452C"));
    }

    public static void Suspension(SKCanvas canvas)
    {
        Floor(canvas, 40);
        canvas.Fill(ShapeUtility.At(-5, -96, 10, 94), Theme.FromHex("5C627C"), 2);
        for (var i = 0; i < 6; i++)
        {
            // The bands are 7 high and 11 apart, so the rod shows through gaps of 4. Their right
            // ends are 6 higher, which makes them look like the turns of a spring.
            using var coil = ShapeUtility.Polygon((-24, -74 + i * 11, 3), (24, -80 + i * 11, 3), (24, -73 + i * 11, 3),
                (-24, -67 + i * 11, 3));
            canvas.Fill(coil, i % 2 == 0 ? Theme.FromHex("E8452C") : Theme.FromHex("C2512B"));
        }
        canvas.Fill(ShapeUtility.At(-16, -10, 32, 10), Steel, 2);
        canvas.Fill(ShapeUtility.At(-16, -94, 32, 9), Steel, 2);
    }
}

/// <summary>
/// Engine comes first and is therefore the value of a Kind that nobody has set. For a background
/// without a picture, None must be chosen explicitly.
/// </summary>
public enum PartOrTrophy { Engine, Gearbox, Brakes, Suspension, Trophy, None }

/// <summary>
/// A picture of an engine, a car part or a trophy in front of a two-coloured background, for the top of a card.
/// </summary>
public sealed class PartOrTrophyPicture : CachedGraphic
{
    public PartOrTrophy Kind { get; set => SetAndInvalidate(ref field, value); }
    public SKColor Top { get; set => SetAndInvalidate(ref field, value); } = Theme.FromHex("243A55");
    public SKColor BackgroundBottomColour { get; set => SetAndInvalidate(ref field, value); } = Theme.FromHex("2E6A70");
    /// <summary>
    /// Starts as a fully transparent colour, for which Paint leaves out the glow.
    /// </summary>
    public SKColor Glow { get; set => SetAndInvalidate(ref field, value); }
    public SKColor MainColour { get; set => SetAndInvalidate(ref field, value); } = Theme.FromHex("FF7A45");

    /// <summary>
    /// The horizontal position of the engine, car part or trophy: 0 is the picture's left edge, 1 its right edge.
    /// </summary>
    public float At { get; set => SetAndInvalidate(ref field, value); } = .5f;

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        canvas.Save();
        // The shape is 8 taller than the picture, which pushes the rounding of its lower corners
        // down past the edge where the card goes on.
        using (var head = new SKRoundRect(new SKRect(0, 0, box.Width, box.Height + 8), Theme.PanelCornerRadius))
            canvas.ClipRoundRect(head, antialias: true);
        canvas.Fill(box, ShapeUtility.Down(box, Top, BackgroundBottomColour));
        if (Glow.Alpha > 0)
            canvas.Fill(box,
                SKShader.CreateRadialGradient(new(box.Width * At, box.Height * .82f), box.Height,
                    [Glow, Glow.WithAlpha(0)], null, SKShaderTileMode.Clamp));
        canvas.Restore();
        if (Top.Alpha > 0) UIElementBackground.DrawEdgeLight(canvas, box);
        // From here on, the canvas is in the units of the part. Anything placed by the size of the
        // box must be drawn before this.
        canvas.Translate(box.Width * At, box.Height * .86f);
        // A box of 200 by 150 gives scale 1, and the tighter side decides: 300 by 180 gives 1.2. A
        // box of 100 by 60 would give .4 but is raised to .6, so in very small pictures a part may
        // reach beyond the box.
        canvas.Scale(Math.Clamp(Math.Min(box.Width / 200, box.Height / 150), .6f, 2.2f));
        switch (Kind)
        {
            case PartOrTrophy.Engine:
                CarPartArt.Engine(canvas, MainColour);
                break;
            case PartOrTrophy.Gearbox:
                CarPartArt.DrawGears(canvas);
                break;
            case PartOrTrophy.Brakes:
                CarPartArt.Brakes(canvas);
                break;
            case PartOrTrophy.Suspension:
                CarPartArt.Suspension(canvas);
                break;
            case PartOrTrophy.Trophy:
                IconArt.Draw(canvas, "trophy", ShapeUtility.At(-48, -106, 96, 96), MainColour);
                break;
        }
    }
}
