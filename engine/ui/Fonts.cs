using System.Collections.Concurrent;
using SkiaSharp;

namespace Engine;

/// <summary>
/// The style of a text. A width of 100 is normal, 75 is condensed. With a <c>Slant</c>
/// of 0.25, the top of a letter is shifted to the side by a quarter of its height.
/// </summary>
/// <param name="UpwardOffset">How far the letters are raised above the middle of their line.</param>
/// <param name="LineGap">The space between two lines.</param>
public sealed record TextStyle(
    float Size,
    float LineHeight,
    int Weight = 400,
    int Width = 100,
    float Slant = 0,
    float UpwardOffset = 0,
    float LineGap = 0)
{
    /// <summary>The distance from one line to the next.</summary>
    public float Step => LineHeight + LineGap;
}

/// <summary>Loads the game's typeface in all its weights and widths, and measures text.</summary>
public static class Fonts
{
    private static readonly ConcurrentDictionary<(int Weight, int Width), SKTypeface> Typefaces = new();

    // A full path, because Skia doesn't find files by relative ones.
    internal static readonly string FontPath = Path.Combine(AppContext.BaseDirectory, "fonts", "Roboto.ttf");

    private static readonly Lazy<SKTypeface> Roboto = new(() =>
        SKTypeface.FromFile(FontPath)
        ?? throw new FileNotFoundException("The typeface is missing beside the program: fonts/Roboto.ttf."));

    /// <summary>Whether the typeface has this character. Missing ones would be drawn as boxes.</summary>
    public static bool HasCharacter(char letter)
    {
        using var font = new SKFont(Roboto.Value);
        return font.ContainsGlyph(letter);
    }

    public static SKTypeface GetTypeface(int weight, int width = 100) =>
        Typefaces.GetOrAdd((weight, width), static key => Roboto.Value.Clone(new SKFontArguments
        {
            VariationDesignPosition = new SKFontVariationPositionCoordinate[]
            {
                new() { Axis = SKFourByteTag.Parse("wght"), Value = key.Weight },
                new() { Axis = SKFourByteTag.Parse("wdth"), Value = key.Width },
            },
        }));

    public static SKFont CreateFont(TextStyle style, float scale = 1, int? weight = null) =>
        new(GetTypeface(weight ?? style.Weight, style.Width), style.Size * scale)
        {
            Subpixel = true,
            Hinting = SKFontHinting.None,
            Edging = SKFontEdging.Antialias,
            SkewX = -style.Slant,
        };

    /// <summary>The width of a single line of text without tags.</summary>
    public static float MeasureWidth(string text, TextStyle style)
    {
        using var font = CreateFont(style);
        return font.MeasureText(text) + Kerning.GetKerning(style.Weight, style.Width).GetKerning(text, style.Size);
    }
}
