using SkiaSharp;

/// <summary>
/// Draws text that is part of a picture, such as the letter on
/// a tyre or the number on a car, in the condensed typeface.
/// </summary>
public static class Lettering
{
    [ThreadStatic] private static Dictionary<(int Weight, float Size, bool Lean), SKFont>? _fontCache;

    public static SKFont GetFont(int weight, float size, bool isSlanted = false)
    {
        var fonts = _fontCache ??= [];
        if (!fonts.TryGetValue((weight, size, isSlanted), out var font))
            fonts[(weight, size, isSlanted)] = font =
                Fonts.CreateFont(new TextStyle(size, size, weight, 75, isSlanted ? Theme.SlantPerHeight : 0));
        return font;
    }

    /// <summary>Draws a word whose capital letters are centred on a point.</summary>
    public static void DrawCentred(SKCanvas canvas, string text, float x, float y, int weight, float size,
        SKColor colour, bool isSlanted = false)
    {
        var font = GetFont(weight, size, isSlanted);
        using var paint = new SKPaint { Color = colour, IsAntialias = true };
        canvas.DrawText(text, x - font.MeasureText(text) / 2 - (isSlanted ? size * .05f : 0), y + size * .356f,
            SKTextAlign.Left, font, paint);
    }

    public static void Left(SKCanvas canvas, string text, float x, float y, int weight, float size, SKColor colour,
        bool isSlanted = false)
    {
        using var paint = new SKPaint { Color = colour, IsAntialias = true };
        canvas.DrawText(text, x, y + size * .356f, SKTextAlign.Left, GetFont(weight, size, isSlanted), paint);
    }
}
