using SkiaSharp;

/// <summary>The condensed cut for letters that are part of a picture: tyres, plates, result numerals.</summary>
public static class Lettering
{
    private static readonly Dictionary<(int Weight, float Size, bool Lean), SKFont> Fonts = [];

    public static Func<int, SKTypeface> Typeface { get; set; } = _ => SKTypeface.Default;

    public static SKFont Font(int weight, float size, bool lean = false)
    {
        if (Fonts.TryGetValue((weight, size, lean), out var font)) return font;
        font = new SKFont(Typeface(weight), size) { Subpixel = true, Hinting = SKFontHinting.None, SkewX = lean ? -Theme.Lean : 0 };
        return Fonts[(weight, size, lean)] = font;
    }

    /// <summary>Draws a word with the middle of its capitals at a point.</summary>
    public static void Centre(SKCanvas canvas, string text, float x, float y, int weight, float size, SKColor colour, bool lean = false)
    {
        var font = Font(weight, size, lean);
        using var paint = new SKPaint { Color = colour, IsAntialias = true };
        canvas.DrawText(text, x - font.MeasureText(text) / 2 + (lean ? size * .06f : 0), y + size * .356f, SKTextAlign.Left, font, paint);
    }
}
