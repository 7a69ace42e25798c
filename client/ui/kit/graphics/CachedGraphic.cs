using SkiaSharp;

/// <summary>
/// A graphic that seldom changes and takes long to draw, such as a face, a flag or a sky.
/// It is painted once, on another thread, at its size on the screen, and the finished image
/// is shown from then on. Call <see cref="Invalidate"/> when it has to look different.
/// </summary>
public abstract class CachedGraphic : Graphic
{
    private static readonly SKSamplingOptions SmoothSampling = new(SKFilterMode.Linear, SKMipmapMode.None);

    private Task<SKImage>? _imageTask;
    private float _paintedScale, _requestedScale;
    private SKSize _paintedSize;

    protected CachedGraphic() => CatchesTouches = false;

    protected abstract void Paint(SKCanvas canvas, SKRect box);

    /// <summary>
    /// How far the picture reaches beyond the element's rectangle on each side, for example for a shadow.
    /// </summary>
    protected virtual float OuterMargin => 0;

    /// <summary>Sets a property's field, and paints the graphic again if the value has changed.</summary>
    protected void SetAndInvalidate<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value)) return;
        field = value;
        Invalidate();
    }

    protected void Invalidate()
    {
        Release();
        Repaint();
    }

    protected override void Prepare(SKSize size, float scale)
    {
        if (size.Width >= 1 && size.Height >= 1 && (_imageTask == null || _paintedSize != size)) Render(size, scale);
    }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (rect.Width < 1 || rect.Height < 1) return;
        var matrix = canvas.TotalMatrix;
        var scale = MathF.Sqrt(matrix.ScaleX * matrix.ScaleX + matrix.SkewY * matrix.SkewY);

        // While the element grows or shrinks, stretch the old image.
        // Paint it again only when the scale has stopped changing.
        var isScaleSettled = scale == _requestedScale;
        _requestedScale = scale;
        if (_imageTask == null || _paintedSize != rect.Size || (scale != _paintedScale && isScaleSettled))
            Render(rect.Size, scale);
        else if (scale != _paintedScale) Repaint();

        var image = _imageTask!.GetAwaiter().GetResult();
        var margin = OuterMargin;
        var bounds = new SKRect(-margin, -margin, -margin + image.Width / _paintedScale,
            -margin + image.Height / _paintedScale);
        using var paint = new SKPaint { Color = SKColors.White.WithAlpha(Color.Alpha) };
        if (scale == _paintedScale && matrix is { SkewX: 0, SkewY: 0 })
        {
            // Align the picture with the pixels of the screen, so that
            // it is as sharp as graphics that are drawn directly.
            canvas.Save();
            canvas.ResetMatrix();
            canvas.DrawImage(image, MathF.Round(matrix.TransX + bounds.Left * scale),
                MathF.Round(matrix.TransY + bounds.Top * scale), SKSamplingOptions.Default, paint);
            canvas.Restore();
        }
        else
            canvas.DrawImage(image, bounds, SmoothSampling, paint);
    }

    private void Render(SKSize size, float scale)
    {
        Release();
        _paintedScale = scale;
        _paintedSize = size;
        var margin = OuterMargin;
        var info = new SKImageInfo((int)MathF.Ceiling((size.Width + margin * 2) * scale),
            (int)MathF.Ceiling((size.Height + margin * 2) * scale), SKColorType.Rgba8888, SKAlphaType.Premul);
        using var recorder = new SKPictureRecorder();
        var canvas = recorder.BeginRecording(info.Rect);
        canvas.Scale(scale);
        canvas.Translate(margin, margin);
        Paint(canvas, new SKRect(0, 0, size.Width, size.Height));
        var recording = recorder.EndRecording();
        _imageTask = BackgroundWork.Start(() =>
        {
            using (recording)
            {
                using var surface = SKSurface.Create(info);
                surface.Canvas.DrawPicture(recording);
                return surface.Snapshot();
            }
        }, first: true);
    }

    private void Release()
    {
        if (_imageTask is { IsCompletedSuccessfully: true } finishedTask)
            finishedTask.GetAwaiter().GetResult().Dispose();
        _imageTask = null;
    }

    protected override void OnDeactivate() => Release();
    protected override void OnRemove() => Release();
}
