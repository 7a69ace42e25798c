using SkiaSharp;

/// <summary>Draws the title picture: the game's name, cut in two, and two racing cars in the evening light.</summary>
public static class TitleArt
{
    private const string Name = "UNDERCUT";
    private const float Slope = .045f;

    /// <summary>
    /// Draws the title picture over the evening sky of the first pages. <paramref name="horizon"/> is how far down the horizon
    /// is, from 0 to 1.
    /// </summary>
    public static void Draw(SKCanvas canvas, SKRect page, float horizon)
    {
        var unit = Math.Min(page.Width / 1280, page.Height / 720);
        var road = page.Top + page.Height * horizon;
        Streaks(canvas, page, road, unit);
        CarArt.Race(canvas, page.MidX + 208 * unit, road - 66 * unit, 1f * unit, new(Theme.Hex("D0303A"), Theme.Hex("F4EFE6"), Theme.Hex("16181F"), Theme.Dark1), 11);
        CarArt.Race(canvas, page.MidX - 584 * unit, road - 56 * unit, 1.26f * unit, new(Theme.Hex("138A84"), Theme.Hex("F2EDE2"), Theme.Hex("FF7A33"), Theme.Dark1), 1);
        Wordmark(canvas, page.MidX, page.Top + page.Height * 236 / 720, 172 * unit, page);
    }

    /// <summary>Draws the game's name, cut in two. The lower part is moved to the right.</summary>
    public static void Wordmark(SKCanvas canvas, float x, float y, float size, SKRect page)
    {
        var width = Lettering.Font(900, size, lean: true).MeasureText(Name);
        float At(float along) => y + size * .075f - (along - x) * Slope;
        var gap = size * .022f;

        for (var part = 0; part < 2; part++)
        {
            using var half = Shapes.Polygon((page.Left, At(page.Left) + (part == 0 ? -gap : gap), 0), (page.Right, At(page.Right) + (part == 0 ? -gap : gap), 0),
                (page.Right, part == 0 ? page.Top : page.Bottom, 0), (page.Left, part == 0 ? page.Top : page.Bottom, 0));
            canvas.Save();
            canvas.ClipPath(half, antialias: true);
            Lettering.Centre(canvas, Name, x + (part == 0 ? -1 : 1) * size * .05f, y, 900, size, part == 0 ? Theme.Bone : Theme.Hex("FFF9EE"), lean: true);
            canvas.Restore();
        }

        // The line along the cut gets thicker and brighter towards the right.
        var (from, to) = (x - width * .62f, x + width * .66f);
        using var line = Shapes.Polygon((from, At(from), 0), (to, At(to) - gap * .62f, 0), (to + gap * 3, At(to), 0), (to, At(to) + gap * .62f, 0));
        canvas.Fill(line, Shapes.Across(new SKRect(from, 0, to, 0), [Theme.Amber.Alpha(0), Theme.Amber, Theme.Amber], [0, .4f, 1]));
    }

    /// <summary>Draws streaks of light on the road, which make the cars look fast.</summary>
    public static void Streaks(SKCanvas canvas, SKRect page, float road, float unit)
    {
        var seed = 11u;
        float Next() => (seed = seed * 1664525 + 1013904223) / (float)uint.MaxValue;
        for (var i = 0; i < 34; i++)
        {
            var near = Next();
            var (y, length) = (road + (16 + near * near * 190) * unit, (90 + 420 * near * Next()) * unit);
            var x = page.Left - length + Next() * (page.Width + length);
            var streak = new SKRect(x, y, x + length, y + (1 + near * 2.2f) * unit);
            canvas.Fill(streak, Shapes.Across(streak, [Theme.LastLight.Alpha(0), Theme.LastLight.Alpha(.05f + .12f * (1 - near)), Theme.LastLight.Alpha(0)]));
        }
    }
}
