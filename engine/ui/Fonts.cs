using System.Collections.Concurrent;
using SkiaSharp;

namespace Engine;

/// <summary>
/// The style of a text. A width of 100 is normal, 75 is condensed. With
/// a <c>Lean</c> of 0.25, letters lean 1 to the side for 4 in height.
/// </summary>
/// <param name="Lift">How far the letters are raised above the middle of their line.</param>
/// <param name="Between">The space between two lines.</param>
public sealed record TextStyle(float Size, float LineHeight, int Weight = 400, int Width = 100, float Lean = 0, float Lift = 0, float Between = 0)
{
    /// <summary>The distance from one line to the next.</summary>
    public float Step => LineHeight + Between;
}

/// <summary>Loads the game's typeface in all its weights and widths, and measures text.</summary>
public static class Fonts
{
    private static readonly ConcurrentDictionary<(int Weight, int Width), SKTypeface> Cuts = new();

    // A full path, because Skia doesn't find files by relative ones.
    internal static readonly string File = Path.Combine(AppContext.BaseDirectory, "fonts", "Roboto.ttf");

    private static readonly Lazy<SKTypeface> Roboto = new(() =>
        SKTypeface.FromFile(File)
        ?? throw new FileNotFoundException("The typeface is missing beside the program: fonts/Roboto.ttf."));

    /// <summary>Whether the typeface has this character. Missing ones would be drawn as boxes.</summary>
    public static bool Has(char letter)
    {
        using var font = new SKFont(Roboto.Value);
        return font.ContainsGlyph(letter);
    }

    public static SKTypeface Cut(int weight, int width = 100) =>
        Cuts.GetOrAdd((weight, width), static cut => Roboto.Value.Clone(new SKFontArguments
        {
            VariationDesignPosition = new SKFontVariationPositionCoordinate[]
            {
                new() { Axis = SKFourByteTag.Parse("wght"), Value = cut.Weight },
                new() { Axis = SKFourByteTag.Parse("wdth"), Value = cut.Width },
            },
        }));

    public static SKFont Font(TextStyle style, float scale = 1, int? weight = null) =>
        new(Cut(weight ?? style.Weight, style.Width), style.Size * scale)
        {
            Subpixel = true,
            Hinting = SKFontHinting.None,
            Edging = SKFontEdging.Antialias,
            SkewX = -style.Lean,
        };

    /// <summary>The width of a single line of text without tags.</summary>
    public static float Measure(string text, TextStyle style)
    {
        using var font = Font(style);
        return font.MeasureText(text) + Kerning.Of(style.Weight, style.Width).Of(text, style.Size);
    }
}
