/*
 * Draws a straight line from the middle of its own rectangle to the position of a target node, as
 * thick as the rectangle is high but at least 1.
 */
using SkiaSharp;

/// <summary>A line from this node to another one.</summary>
public class UILineAnchored : Graphic
{
    public Node? targetAnchor;

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (!targetAnchor.IsAlive()) return;
        // The canvas uses this node's coordinates, so the target's screen position is converted
        // first.
        var to = Node.Rect.ToLocal(targetAnchor.Rect.ScreenPosition);
        using var paint = new SKPaint
            { Color = Color, IsAntialias = true, StrokeWidth = Math.Max(1, rect.Height), Style = SKPaintStyle.Stroke };
        canvas.DrawLine(rect.MidX, rect.MidY, to.X, to.Y, paint);
    }

    /// <summary>
    /// Climbs a single level: returns the direct parent, or the node itself if it has none.
    /// </summary>
    public static Node GetTopParent(Node node) => node.Parent ?? node;
}
