using SkiaSharp;

namespace Engine;

/// <summary>
/// Draws something in its node's rectangle: override <see cref="Draw"/> or set a
/// <see cref="Painter"/>. Call <see cref="Repaint"/> when anything has changed that affects its look.
/// </summary>
public class Graphic : Component
{
    private SKColor _color = SKColors.White;

    public SKColor Color
    {
        get => _color;
        set
        {
            if (_color == value) return;
            _color = value;
            Repaint();
        }
    }

    /// <summary>Whether the graphic catches touches. If not, they reach what is behind it.</summary>
    public bool CatchesTouches { get; set; } = true;

    /// <summary>
    /// A function that draws the graphic. Receives the canvas and the rectangle, which begins at (0, 0), y down.
    /// </summary>
    public Action<SKCanvas, SKRect>? Painter
    {
        get;
        set
        {
            field = value;
            Repaint();
        }
    }

    protected virtual void Draw(SKCanvas canvas, SKRect rect) => Painter?.Invoke(canvas, rect);

    /// <summary>Called before the graphic is drawn, so that slow work can be started on other cores.</summary>
    /// <param name="scale">Pixels per unit.</param>
    protected virtual void Prepare(SKSize size, float scale) { }

    /// <summary>How far the graphic may draw beyond its rectangle, for shadows and glows, in canvas units.</summary>
    protected internal virtual float DrawMargin => 110;

    internal int Version;
    internal ChangedAreaFinder.DrawnState LastDrawnState;

    /// <summary>Sets a property's field, and repaints the graphic if the value has changed.</summary>
    protected void SetAndRepaint<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value)) return;
        field = value;
        Repaint();
    }

    public void Repaint()
    {
        Version++;
        if (Node != null) World.Current.Canvases.Repaint();
    }

    internal void DrawOrDisableOnError(SKCanvas canvas, SKRect rect)
    {
        var depth = canvas.SaveCount;
        try
        {
            Draw(canvas, rect);
        }
        catch (Exception error)
        {
            DisableAfterError(error);
        }
        canvas.RestoreToCount(depth);
    }

    internal void PrepareOrDisableOnError(SKSize size, float scale)
    {
        try
        {
            Prepare(size, scale);
        }
        catch (Exception error)
        {
            DisableAfterError(error);
        }
    }

    private void DisableAfterError(Exception error)
    {
        Enabled = false;
        Log.WarningOnce($"{GetType().Name} on {Node.Path} cannot be drawn: {error}");
    }
}

/// <summary>A named image: drawn by code, loaded from a file, or rendered by a camera.</summary>
public abstract class Sprite
{
    public string Name { get; init; } = "";
    public abstract float Width { get; }
    public abstract float Height { get; }

    /// <param name="tint">The colour that is multiplied with the image; white leaves it unchanged.</param>
    public abstract void Draw(SKCanvas canvas, SKRect rect, SKColor tint);

    private protected static SKPaint CreateTintedPaint(SKColor tint)
    {
        var paint = new SKPaint { IsAntialias = true, Color = SKColors.White.WithAlpha(tint.Alpha) };
        if (tint.WithAlpha(255) != SKColors.White)
            paint.ColorFilter = SKColorFilter.CreateBlendMode(tint.WithAlpha(255), SKBlendMode.Modulate);
        return paint;
    }
}

/// <summary>A sprite that is drawn by code, so that it is sharp at every size.</summary>
public sealed class DrawnSprite(float width, float height, Action<SKCanvas, SKRect, SKColor> draw) : Sprite
{
    public override float Width => width;
    public override float Height => height;
    public override void Draw(SKCanvas canvas, SKRect rect, SKColor tint) => draw(canvas, rect, tint);
}

public sealed class ImageSprite(SKImage image) : Sprite
{
    private static readonly SKSamplingOptions SmoothSampling = new(SKFilterMode.Linear, SKMipmapMode.Linear);

    public override float Width => image.Width;
    public override float Height => image.Height;

    /// <summary>The widths of the borders that aren't stretched with the rest of the image.</summary>
    public SKRectI BorderWidths { get; init; }

    public override void Draw(SKCanvas canvas, SKRect rect, SKColor tint)
    {
        using var paint = CreateTintedPaint(tint);
        if (BorderWidths == default)
            canvas.DrawImage(image, rect, SmoothSampling, paint);
        else
        {
            var centreRect = new SKRectI(BorderWidths.Left, BorderWidths.Top, image.Width - BorderWidths.Right,
                image.Height - BorderWidths.Bottom);
            canvas.DrawImageNinePatch(image, centreRect, rect, SKFilterMode.Linear, paint);
        }
    }
}

public enum Fill { None, LeftToRight, RightToLeft, BottomToTop, TopToBottom, Clockwise }

/// <summary>
/// Shows a sprite, tinted, in full or in part. Without a sprite, it fills its rectangle with its colour.
/// </summary>
public class Image : Graphic, IHasPreferredSize
{
    private Sprite? _sprite;
    private float _fillAmount = 1;

    public Sprite? Sprite
    {
        get => _sprite;
        set
        {
            if (_sprite == value) return;
            _sprite = value;
            Repaint();
            if (Node != null) Rect.MarkLayoutGroupsChanged(Node.Parent);
        }
    }

    public Fill Fill { get; set => SetAndRepaint(ref field, value); }

    /// <summary>The share of the image that is shown, from 0 to 1, for progress bars.</summary>
    public float FillAmount
    {
        get => _fillAmount;
        set
        {
            value = Math.Clamp(value, 0, 1);
            if (_fillAmount == value) return;
            _fillAmount = value;
            Repaint();
        }
    }

    /// <summary>Whether the sprite keeps its proportions when it is fitted into the rectangle.</summary>
    public bool KeepsProportions { get; set => SetAndRepaint(ref field, value); }

    /// <summary>Repaints the images that show a sprite, after a camera has drawn a new frame into it.</summary>
    internal static void RepaintImagesOf(Sprite sprite)
    {
        foreach (var canvas in World.Current.Canvases.VisibleCanvases)
        foreach (var image in canvas.Node.GetAllBelow<Image>(shouldIncludeInactive: false))
            if (image._sprite == sprite)
                image.Repaint();
    }

    protected internal override float DrawMargin => Painter == null ? 0 : base.DrawMargin;

    float IHasPreferredSize.PreferredWidth => _sprite?.Width ?? 0;
    float IHasPreferredSize.GetPreferredHeight(float width) => _sprite?.Height ?? 0;

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (Fill != Fill.None && _fillAmount < 1)
        {
            if (_fillAmount <= 0) return;
            ClipToFillAmount(canvas, rect);
        }
        if (Painter != null)
            base.Draw(canvas, rect);
        else if (_sprite != null)
            _sprite.Draw(canvas, KeepsProportions ? Fitted(rect) : rect, Color);
        else
        {
            using var paint = new SKPaint { Color = Color };
            canvas.DrawRect(rect, paint);
        }
    }

    private SKRect Fitted(SKRect rect) => rect.AspectFit(new SKSize(_sprite!.Width, _sprite.Height));

    private void ClipToFillAmount(SKCanvas canvas, SKRect rect)
    {
        switch (Fill)
        {
            case Fill.LeftToRight:
                rect.Right = rect.Left + rect.Width * _fillAmount;
                break;
            case Fill.RightToLeft:
                rect.Left = rect.Right - rect.Width * _fillAmount;
                break;
            case Fill.TopToBottom:
                rect.Bottom = rect.Top + rect.Height * _fillAmount;
                break;
            case Fill.BottomToTop:
                rect.Top = rect.Bottom - rect.Height * _fillAmount;
                break;
            default:
                using (var sectorBuilder = new SKPathBuilder())
                {
                    var radius = MathF.Sqrt(rect.Width * rect.Width + rect.Height * rect.Height);
                    var circleBounds = SKRect.Create(rect.MidX - radius, rect.MidY - radius, radius * 2, radius * 2);
                    sectorBuilder.MoveTo(rect.MidX, rect.MidY);
                    sectorBuilder.ArcTo(circleBounds, -90, 360 * _fillAmount, false);
                    sectorBuilder.Close();
                    using var path = sectorBuilder.Detach();
                    canvas.ClipPath(path, antialias: true);
                }
                return;
        }
        canvas.ClipRect(rect);
    }
}
