using SkiaSharp;

/// <summary>Draws letters that are part of a picture, such as on tyres and plates, in the condensed typeface.</summary>
public static class Lettering
{
    [ThreadStatic] private static Dictionary<(int Weight, float Size, bool Lean), SKFont>? _fonts;

    public static SKFont Font(int weight, float size, bool lean = false)
    {
        var fonts = _fonts ??= [];
        if (!fonts.TryGetValue((weight, size, lean), out var font))
            fonts[(weight, size, lean)] = font = Fonts.Font(new TextStyle(size, size, weight, 75, lean ? Theme.Lean : 0));
        return font;
    }

    /// <summary>Draws a word whose capital letters are centred on a point.</summary>
    public static void Centre(SKCanvas canvas, string text, float x, float y, int weight, float size, SKColor colour, bool lean = false)
    {
        var font = Font(weight, size, lean);
        using var paint = new SKPaint { Color = colour, IsAntialias = true };
        canvas.DrawText(text, x - font.MeasureText(text) / 2 - (lean ? size * .05f : 0), y + size * .356f, SKTextAlign.Left, font, paint);
    }

    public static void Left(SKCanvas canvas, string text, float x, float y, int weight, float size, SKColor colour, bool lean = false)
    {
        using var paint = new SKPaint { Color = colour, IsAntialias = true };
        canvas.DrawText(text, x, y + size * .356f, SKTextAlign.Left, Font(weight, size, lean), paint);
    }
}
