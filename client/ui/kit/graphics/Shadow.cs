using SkiaSharp;

/// <summary>A soft shadow. The blurred picture is made once for each kind of shadow, and then stretched to the size of the box.</summary>
public sealed class Shadow
{
    public static readonly Shadow Panel = new(10, 14, .44f, Theme.PanelCorner);
    public static readonly Shadow Dialog = new(24, 30, .75f, Theme.PanelCorner);
    public static readonly Shadow Raised = new(2, 3, .4f, Theme.Corner);

    private readonly float _down;
    private readonly int _reach;
    private readonly Lazy<SKImage> _image;

    private Shadow(float down, float sigma, float strength, float radius)
    {
        _down = down;
        _reach = (int)MathF.Ceiling(sigma * 2.6f);
        _image = new(() =>
        {
            var size = _reach * 4 + 8;
            using var surface = SKSurface.Create(new SKImageInfo(size, size, SKColorType.Rgba8888, SKAlphaType.Premul));
            using var paint = new SKPaint
            {
                Color = Theme.Hex("05050C").Alpha(strength), IsAntialias = true,
                MaskFilter = SKMaskFilter.CreateBlur(SKBlurStyle.Normal, sigma),
            };
            surface.Canvas.DrawRoundRect(new SKRect(_reach, _reach, size - _reach, size - _reach), radius, radius, paint);
            return surface.Snapshot();
        });
    }

    public void Draw(SKCanvas canvas, SKRect box)
    {
        var image = _image.Value;
        var edge = _reach * 2;
        var target = box;
        target.Offset(0, _down);
        target.Inflate(_reach, _reach);

        // If the box is smaller than the blurred edges, make the whole shadow smaller.
        if (target.Width < edge * 2 || target.Height < edge * 2)
        {
            canvas.Save();
            var scale = Math.Min(target.Width, target.Height) / (edge * 2 + 8);
            canvas.Translate(target.Left, target.Top);
            canvas.Scale(scale);
            Patch(canvas, image, edge, new SKRect(0, 0, target.Width / scale, target.Height / scale));
            canvas.Restore();
        }
        else Patch(canvas, image, edge, target);
    }

    private static void Patch(SKCanvas canvas, SKImage image, int edge, SKRect target) =>
        canvas.DrawImageNinePatch(image, new SKRectI(edge, edge, image.Width - edge, image.Height - edge), target, SKFilterMode.Linear);
}
