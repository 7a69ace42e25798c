using SkiaSharp;

/// <summary>Draws the outlines of circuits in a box of 200 by 140.</summary>
public static class CircuitOutlineArt
{
    /// <summary>The outline of a circuit, with the position and direction of its starting line.</summary>
    public sealed record Outline(SKPath Line, SKPoint Start, SKPoint Direction);

    /// <summary>
    /// Creates an outline from a closed centre line that begins at the start.
    /// Turns it so that its longer side is horizontal, and fits it into the box.
    /// </summary>
    public static Outline FromCentreLine(IReadOnlyList<SKPoint> points)
    {
        float left = points.Min(p => p.X),
            right = points.Max(p => p.X),
            top = points.Min(p => p.Y),
            bottom = points.Max(p => p.Y);
        var shouldRotate = bottom - top > right - left;
        var (width, height) = shouldRotate ? (bottom - top, right - left) : (right - left, bottom - top);
        var scale = Math.Min(184 / Math.Max(width, 1), 124 / Math.Max(height, 1));
        var pointsInBox = points.Select(p =>
        {
            var (x, y) = shouldRotate
                ? (p.Y - (top + bottom) / 2, (left + right) / 2 - p.X)
                : (p.X - (left + right) / 2, p.Y - (top + bottom) / 2);
            return new SKPoint(100 + x * scale, 70 + y * scale);
        }).ToArray();
        using var builder = new SKPathBuilder();
        builder.AddPoly(pointsInBox, true);
        return new(builder.Detach(), pointsInBox[0],
            GetUnitVector(pointsInBox[1].X - pointsInBox[0].X, pointsInBox[1].Y - pointsInBox[0].Y));
    }

    private static SKPoint GetUnitVector(float x, float y)
    {
        var length = MathF.Max(MathF.Sqrt(x * x + y * y), .001f);
        return new(x / length, y / length);
    }

    public static void Draw(SKCanvas canvas, Outline outline, SKRect box, bool next = false, bool locked = false)
    {
        var scale = Math.Min(box.Width / 200, box.Height / 140);
        canvas.Save();
        canvas.Translate(box.MidX - 100 * scale, box.MidY - 70 * scale);
        canvas.Scale(scale);
        // Draw thicker lines in small pictures, so that a circuit in a list can be seen as well as a large one.
        var weight = next ? Math.Min(.33f + 1.08f * scale, 2.4f / scale) : Math.Clamp(.92f / scale, .8f, 1.8f);
        if (next) canvas.Stroke(outline.Line, Theme.Bone.Alpha(.22f), 12 * weight);
        canvas.Stroke(outline.Line, Theme.DarkestNavy.Alpha(locked ? .3f : .6f), 9 * weight);
        canvas.Stroke(outline.Line, locked ? Theme.FaintTextColour : Theme.Bone, 5 * weight);
        if (!locked)
        {
            var (start, direction) = (outline.Start, outline.Direction);
            using var startLinePaint = new SKPaint
                { Color = Theme.Amber, IsAntialias = true, Style = SKPaintStyle.Stroke, StrokeWidth = 4 * weight };
            var halfStartLineLength = 8 * weight;
            canvas.DrawLine(start.X - direction.Y * halfStartLineLength, start.Y + direction.X * halfStartLineLength,
                start.X + direction.Y * halfStartLineLength, start.Y - direction.X * halfStartLineLength,
                startLinePaint);
        }
        canvas.Restore();
    }
}
