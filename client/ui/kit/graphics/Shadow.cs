/*
 * Draws soft shadows under boxes of different sizes from one small blurred picture per kind. The
 * private constructor only stores the measurements; the first Draw renders the picture through the
 * Lazy, and later calls reuse it. Draw then places the picture around the box, and DrawStretched
 * keeps its corners unstretched.
 */
using SkiaSharp;

/// <summary>
/// A soft shadow. The blurred picture is made once for each kind of shadow, and then stretched to the size of the box.
/// </summary>
public sealed class Shadow
{
    public static readonly Shadow Panel = new(10, 14, .44f, Theme.PanelCornerRadius);
    public static readonly Shadow Dialog = new(24, 30, .75f, Theme.PanelCornerRadius);
    public static readonly Shadow RaisedControl = new(2, 3, .4f, Theme.CornerRadius);

    private readonly float _offsetY;
    private readonly int _blurWidth;
    private readonly Lazy<SKImage> _image;

    private Shadow(float down, float blurSigma, float opacity, float radius)
    {
        _offsetY = down;
        // How far the blur is given room to spread: for Panel, 14 * 2.6 = 36.4, rounded up to 37.
        _blurWidth = (int)MathF.Ceiling(blurSigma * 2.6f);
        _image = new(() =>
        {
            // Two blurred edges of twice the blur width each, plus 8 pixels of plain middle to
            // stretch: 156 for Panel.
            var size = _blurWidth * 4 + 8;
            using var surface = SKSurface.Create(new SKImageInfo(size, size, SKColorType.Rgba8888, SKAlphaType.Premul));
            using var paint = new SKPaint
            {
                Color = Theme.FromHex("05050C").Alpha(opacity), IsAntialias = true,
                MaskFilter = SKMaskFilter.CreateBlur(SKBlurStyle.Normal, blurSigma),
            };
            surface.Canvas.DrawRoundRect(new SKRect(_blurWidth, _blurWidth, size - _blurWidth, size - _blurWidth),
                radius, radius, paint);
            return surface.Snapshot();
        });
    }

    public void Draw(SKCanvas canvas, SKRect box)
    {
        var image = _image.Value;
        var edgeWidth = _blurWidth * 2;
        // SKRect is a struct, so the caller's box stays unchanged.
        var target = box;
        target.Offset(0, _offsetY);
        target.Inflate(_blurWidth, _blurWidth);

        // If the box is smaller than the blurred edges, make the whole shadow smaller.
        if (target.Width < edgeWidth * 2 || target.Height < edgeWidth * 2)
        {
            canvas.Save();
            // The divisor is the picture's own size, so the shorter side shows it whole. A Panel
            // box 40 high gives 114 / 156, about .73.
            var scale = Math.Min(target.Width, target.Height) / (edgeWidth * 2 + 8);
            canvas.Translate(target.Left, target.Top);
            canvas.Scale(scale);
            DrawStretched(canvas, image, edgeWidth, new SKRect(0, 0, target.Width / scale, target.Height / scale));
            canvas.Restore();
        }
        else
            DrawStretched(canvas, image, edgeWidth, target);
    }

    private static void DrawStretched(SKCanvas canvas, SKImage image, int edgeWidth, SKRect target) =>
        canvas.DrawImageNinePatch(image,
            new SKRectI(edgeWidth, edgeWidth, image.Width - edgeWidth, image.Height - edgeWidth), target,
            SKFilterMode.Linear);
}
