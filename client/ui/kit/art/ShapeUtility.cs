using SkiaSharp;

/// <summary>Basic shapes from which the whole interface is drawn.</summary>
public static class ShapeUtility
{
    /// <summary>
    /// Creates a closed polygon with rounded corners. Each corner has its own radius; 0 makes a sharp corner.
    /// </summary>
    public static SKPath Polygon(params ReadOnlySpan<(float X, float Y, float Radius)> corners)
    {
        using var path = new SKPathBuilder();
        var last = corners[^1];
        var first = corners[0];
        path.MoveTo((last.X + first.X) / 2, (last.Y + first.Y) / 2);
        for (var i = 0; i < corners.Length; i++)
        {
            var corner = corners[i];
            var next = corners[(i + 1) % corners.Length];
            path.ArcTo(new SKPoint(corner.X, corner.Y), new SKPoint(next.X, next.Y), corner.Radius);
        }
        path.Close();
        return path.Detach();
    }

    /// <summary>
    /// Creates a box with slanted sides: its top is shifted to the right, and its bottom to the left.
    /// </summary>
    public static SKPath SlantedBox(SKRect box, float radius = Theme.SlantedCornerRadius)
    {
        var slantOffset = box.Height * Theme.SlantPerHeight / 2;
        return Polygon((box.Left + slantOffset, box.Top, radius), (box.Right + slantOffset, box.Top, radius),
            (box.Right - slantOffset, box.Bottom, radius), (box.Left - slantOffset, box.Bottom, radius));
    }

    /// <summary>The shape of the main button: upright at the left, slanted at the right.</summary>
    public static SKPath Forward(SKRect box) => Polygon(
        (box.Left, box.Top, Theme.CornerRadius), (box.Right, box.Top, Theme.SlantedCornerRadius),
        (box.Right - box.Height * Theme.SlantPerHeight, box.Bottom, Theme.SlantedCornerRadius),
        (box.Left, box.Bottom, Theme.CornerRadius));

    public static SKShader Down(SKRect box, SKColor topColour, SKColor bottomColour) => SKShader.CreateLinearGradient(
        new(0, box.Top), new(0, box.Bottom), [topColour, bottomColour], SKShaderTileMode.Clamp);

    public static SKShader HorizontalGradient(SKRect box, SKColor[] colours, float[]? stops = null) =>
        SKShader.CreateLinearGradient(
            new(box.Left, 0), new(box.Right, 0), colours, stops, SKShaderTileMode.Clamp);

    public static void Fill(this SKCanvas canvas, SKPath path, SKColor colour)
    {
        using var paint = new SKPaint { Color = colour, IsAntialias = true };
        canvas.DrawPath(path, paint);
    }

    public static void Fill(this SKCanvas canvas, SKPath path, SKShader shader)
    {
        using var paint = new SKPaint { Shader = shader, IsAntialias = true };
        canvas.DrawPath(path, paint);
        shader.Dispose();
    }

    public static void Fill(this SKCanvas canvas, SKRect box, SKColor colour, float radius = 0)
    {
        using var paint = new SKPaint { Color = colour, IsAntialias = true };
        canvas.DrawRoundRect(box, radius, radius, paint);
    }

    public static void Fill(this SKCanvas canvas, SKRect box, SKShader shader, float radius = 0)
    {
        using var paint = new SKPaint { Shader = shader, IsAntialias = true };
        canvas.DrawRoundRect(box, radius, radius, paint);
        shader.Dispose();
    }

    public static void Stroke(this SKCanvas canvas, SKPath path, SKColor colour, float width)
    {
        using var paint = new SKPaint
        {
            Color = colour, IsAntialias = true, Style = SKPaintStyle.Stroke, StrokeWidth = width,
            StrokeJoin = SKStrokeJoin.Round, StrokeCap = SKStrokeCap.Round,
        };
        canvas.DrawPath(path, paint);
    }

    /// <summary>Draws a line along the inside of a box's edge.</summary>
    public static void Outline(this SKCanvas canvas, SKRect box, SKColor colour, float width, float radius)
    {
        using var paint = new SKPaint
            { Color = colour, IsAntialias = true, Style = SKPaintStyle.Stroke, StrokeWidth = width };
        box.Inflate(-width / 2, -width / 2);
        canvas.DrawRoundRect(box, radius, radius, paint);
    }

    /// <summary>
    /// Draws the marking of a grid slot on the tarmac: a line at its front with a short one at each end.
    /// </summary>
    public static void DrawGridSlotMarking(this SKCanvas canvas, SKRect slot, SKColor colour)
    {
        const float width = 6, sideLineLength = 46;
        canvas.Fill(new SKRect(0, 0, width, slot.Height), colour);
        canvas.Fill(new SKRect(width, 0, sideLineLength, width), colour);
        canvas.Fill(new SKRect(width, slot.Height - width, sideLineLength, slot.Height), colour);
    }

    public static void DrawDisc(this SKCanvas canvas, float x, float y, float radius, SKColor colour)
    {
        using var paint = new SKPaint { Color = colour, IsAntialias = true };
        canvas.DrawCircle(x, y, radius, paint);
    }

    public static SKRect At(float x, float y, float width, float height) => new(x, y, x + width, y + height);

    public static SKRect Inset(this SKRect box, float x, float y) =>
        new(box.Left + x, box.Top + y, box.Right - x, box.Bottom - y);
}
