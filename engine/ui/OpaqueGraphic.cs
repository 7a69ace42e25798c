using System.Numerics;
using SkiaSharp;

namespace Engine;

/// <summary>
/// A panel that is almost opaque. The 3D scene is not drawn behind it, which
/// saves a machine without a graphics card a quarter of each frame in a race.
/// </summary>
public abstract class OpaqueGraphic : Graphic
{
    /// <summary>
    /// The width of the panel's border, in canvas units. The 3D scene is still drawn
    /// behind the border, because it can be seen at the panel's round corners.
    /// </summary>
    private const float BorderWidth = 4;

    protected virtual bool IsOpaque => true;

    protected internal override void OnActivate() => World.Current.Canvases.OpaqueGraphics.Add(this);
    protected internal override void OnDeactivate() => World.Current.Canvases.OpaqueGraphics.Remove(this);

    /// <summary>
    /// The area that the panel hides, in pixels from the window's upper left corner.
    /// Empty while the panel is fading, rotating or moving, or may be clipped.
    /// </summary>
    internal SKRectI Hidden
    {
        get
        {
            if (!IsOpaque) return default;
            for (var node = Node; node != null; node = node.Parent)
                if (node.Canvas is { Enabled: false } || node.ClipArea is { Enabled: true }
                    || node.Group is { Enabled: true, Alpha: < 1 }
                    || node.Rect.IsInterpolatedBetweenFrames || node.Rect.Opacity < 1)
                    return default;
            var matrix = Node.Rect.MatrixToScreen;
            var size = Node.Rect.Size;
            if (matrix.M12 != 0 || matrix.M21 != 0) return default;
            var from = Vector2.Max(Vector2.Transform(new(BorderWidth), matrix), default);
            var to = Vector2.Min(Vector2.Transform(size - new Vector2(BorderWidth), matrix),
                new(World.Current.Width, World.Current.Height));
            return to.X - from.X < 16 || to.Y - from.Y < 16
                ? default
                : new((int)MathF.Ceiling(from.X), (int)MathF.Ceiling(from.Y), (int)to.X, (int)to.Y);
        }
    }
}
