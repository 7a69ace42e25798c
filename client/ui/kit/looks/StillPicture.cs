using SkiaSharp;

/// <summary>
/// A picture that seldom changes and takes many strokes: a face, a flag, a sky. It is painted once at the size at which
/// it stands on the screen and shown from memory after that. Call <see cref="Changed"/> when it looks different.
/// </summary>
public abstract class StillPicture : Graphic
{
    private static readonly SKSamplingOptions Smooth = new(SKFilterMode.Linear, SKMipmapMode.None);

    private SKImage? _image;
    private float _paintedAt, _askedAt;
    private SKSize _paintedSize;

    protected StillPicture() => CatchesTouches = false;

    protected abstract void Paint(SKCanvas canvas, SKRect box);

    /// <summary>How far the picture reaches beyond its rectangle.</summary>
    protected virtual float Reach => 0;

    protected void Changed()
    {
        Drop();
        Repaint();
    }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (rect.Width < 1 || rect.Height < 1) return;
        var matrix = canvas.TotalMatrix;
        var scale = MathF.Sqrt(matrix.ScaleX * matrix.ScaleX + matrix.SkewY * matrix.SkewY);

        // While something grows or shrinks the old picture is stretched; it is painted anew when the size has settled.
        var settled = scale == _askedAt;
        _askedAt = scale;
        if (_image == null || _paintedSize != rect.Size || (scale != _paintedAt && settled)) Render(rect.Size, scale);
        else if (scale != _paintedAt) Repaint();

        var reach = Reach;
        var place = new SKRect(-reach, -reach, -reach + _image!.Width / _paintedAt, -reach + _image.Height / _paintedAt);
        using var paint = new SKPaint { Color = SKColors.White.WithAlpha(Color.Alpha) };
        if (scale == _paintedAt && matrix is { SkewX: 0, SkewY: 0 })
        {
            // Pixel on pixel, so that it stays as sharp as what is drawn directly.
            canvas.Save();
            canvas.ResetMatrix();
            canvas.DrawImage(_image, MathF.Round(matrix.TransX + place.Left * scale), MathF.Round(matrix.TransY + place.Top * scale), SKSamplingOptions.Default, paint);
            canvas.Restore();
        }
        else canvas.DrawImage(_image, place, Smooth, paint);
    }

    private void Render(SKSize size, float scale)
    {
        Drop();
        _paintedAt = scale;
        _paintedSize = size;
        var reach = Reach;
        var info = new SKImageInfo((int)MathF.Ceiling((size.Width + reach * 2) * scale), (int)MathF.Ceiling((size.Height + reach * 2) * scale),
            SKColorType.Rgba8888, SKAlphaType.Premul);
        using var surface = SKSurface.Create(info);
        surface.Canvas.Scale(scale);
        surface.Canvas.Translate(reach, reach);
        Paint(surface.Canvas, new SKRect(0, 0, size.Width, size.Height));
        _image = surface.Snapshot();
    }

    private void Drop()
    {
        _image?.Dispose();
        _image = null;
    }

    protected override void OnDeactivate() => Drop();
    protected override void OnRemove() => Drop();
}
