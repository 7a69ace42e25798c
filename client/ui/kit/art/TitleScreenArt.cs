using SkiaSharp;

/// <summary>Draws the title picture: the game's name, cut in two, and two racing cars in the evening light.</summary>
public static class TitleScreenArt
{
    private const string Name = "UNDERCUT";
    private const float LogoCutSlope = .045f;

    /// <summary>
    /// Draws the title picture over the evening sky of the first pages.
    /// <paramref name="normalizedHorizonY"/> is how far down the horizon is, from 0 to 1.
    /// </summary>
    public static void Draw(SKCanvas canvas, SKRect page, float normalizedHorizonY)
    {
        var scale = Math.Min(page.Width / 1280, page.Height / 720);
        var horizonY = page.Top + page.Height * normalizedHorizonY;
        DrawRoadLightStreaks(canvas, page, horizonY, scale);
        CarArt.Race(canvas, page.MidX + 208 * scale, horizonY - 66 * scale, 1f * scale,
            new(Theme.FromHex("D0303A"), Theme.FromHex("F4EFE6"), Theme.FromHex("16181F"), Theme.DarkerNavy), 11);
        CarArt.Race(canvas, page.MidX - 584 * scale, horizonY - 56 * scale, 1.26f * scale,
            new(Theme.FromHex("138A84"), Theme.FromHex("F2EDE2"), Theme.FromHex("FF7A33"), Theme.DarkerNavy), 1);
        DrawWordmark(canvas, page.MidX, page.Top + page.Height * 236 / 720, 172 * scale, page);
    }

    /// <summary>Draws the game's name, cut in two. The lower part is moved to the right.</summary>
    public static void DrawWordmark(SKCanvas canvas, float x, float y, float size, SKRect page)
    {
        var width = Lettering.GetFont(900, size, isSlanted: true).MeasureText(Name);
        float GetCutY(float pointX) => y + size * .075f - (pointX - x) * LogoCutSlope;
        var gap = size * .022f;

        for (var part = 0; part < 2; part++)
        {
            using var clippingShape = ShapeUtility.Polygon(
                (page.Left, GetCutY(page.Left) + (part == 0 ? -gap : gap), 0),
                (page.Right, GetCutY(page.Right) + (part == 0 ? -gap : gap), 0),
                (page.Right, part == 0 ? page.Top : page.Bottom, 0),
                (page.Left, part == 0 ? page.Top : page.Bottom, 0));
            canvas.Save();
            canvas.ClipPath(clippingShape, antialias: true);
            Lettering.DrawCentred(canvas, Name, x + (part == 0 ? -1 : 1) * size * .05f, y, 900, size,
                part == 0 ? Theme.Bone : Theme.FromHex("FFF9EE"), isSlanted: true);
            canvas.Restore();
        }

        // Draw a line between the two halves of the game's name. The line gets thicker and brighter towards the right.
        var (from, to) = (x - width * .62f, x + width * .66f);
        using var lineBetweenHalves = ShapeUtility.Polygon((from, GetCutY(from), 0), (to, GetCutY(to) - gap * .62f, 0),
            (to + gap * 3, GetCutY(to), 0), (to, GetCutY(to) + gap * .62f, 0));
        canvas.Fill(lineBetweenHalves,
            ShapeUtility.HorizontalGradient(new SKRect(from, 0, to, 0),
                [Theme.Amber.Alpha(0), Theme.Amber, Theme.Amber], [0, .4f, 1]));
    }

    /// <summary>Draws streaks of light on the road, which make the cars look fast.</summary>
    public static void DrawRoadLightStreaks(SKCanvas canvas, SKRect page, float horizonY, float scale)
    {
        var seed = 11u;
        float Next() => (seed = seed * 1664525 + 1013904223) / (float)uint.MaxValue;
        for (var i = 0; i < 34; i++)
        {
            var nearnessToViewer = Next();
            var y = horizonY + (16 + nearnessToViewer * nearnessToViewer * 190) * scale;
            var length = (90 + 420 * nearnessToViewer * Next()) * scale;
            var x = page.Left - length + Next() * (page.Width + length);
            var streak = new SKRect(x, y, x + length, y + (1 + nearnessToViewer * 2.2f) * scale);
            canvas.Fill(streak,
                ShapeUtility.HorizontalGradient(streak,
                [
                    Theme.PanelEdgeHighlight.Alpha(0),
                    Theme.PanelEdgeHighlight.Alpha(.05f + .12f * (1 - nearnessToViewer)),
                    Theme.PanelEdgeHighlight.Alpha(0)
                ]));
        }
    }
}
