using System.Collections.Concurrent;
using HarfBuzzSharp;
using SkiaSharp;

namespace Engine;

/// <summary>
/// The kerning of the typeface: how much closer certain pairs of letters have
/// to be, such as "To" and "AV". Skia only knows the widths of single letters.
/// </summary>
internal sealed class Kerning
{
    private const int FontUnitsPerEm = 2048;

    private static readonly ConcurrentDictionary<(int Weight, int Width), Kerning> KerningByTypeface = new();
    private static readonly Lazy<Face> FontFace = new(() => new Face(Blob.FromFile(Fonts.FontPath), 0));

    private readonly ConcurrentDictionary<uint, float> _pairSpacing = new();
    private readonly Font _font;
    private readonly HarfBuzzSharp.Buffer _textBuffer = new();

    private Kerning(int weight, int width)
    {
        _font = new Font(FontFace.Value);
        _font.SetScale(FontUnitsPerEm, FontUnitsPerEm);
        _font.SetVariations([
            new() { Tag = Tag.Parse("wght"), Value = weight }, new() { Tag = Tag.Parse("wdth"), Value = width }
        ]);
    }

    public static Kerning GetKerning(int weight, int width) =>
        KerningByTypeface.GetOrAdd((weight, width), static key => new Kerning(key.Weight, key.Width));

    /// <summary>The space to add between two letters at a font size of 1; nearly always 0 or less.</summary>
    public float GetSpacingBetween(char a, char b)
    {
        // Digits keep their full width, so that numbers line up in columns.
        if (a <= ' ' || b <= ' ' || (char.IsAsciiDigit(a) && char.IsAsciiDigit(b))) return 0;
        return _pairSpacing.GetOrAdd((uint)a << 16 | b,
            static (pair, self) => self.MeasurePair((char)(pair >> 16), (char)pair), this);
    }

    private float MeasurePair(char a, char b)
    {
        lock (_textBuffer)
        {
            return (Width([a, b]) - Width([a]) - Width([b])) / (float)FontUnitsPerEm;
        }
    }

    private int Width(ReadOnlySpan<char> text)
    {
        _textBuffer.ClearContents();
        _textBuffer.AddUtf16(text);
        _textBuffer.GuessSegmentProperties();
        _font.Shape(_textBuffer, new Feature(Tag.Parse("liga"), 0));
        var width = 0;
        foreach (var glyph in _textBuffer.GetGlyphPositionSpan()) width += glyph.XAdvance;
        return width;
    }

    /// <summary>The sum of the kerning in a text at this font size; nearly always 0 or less.</summary>
    public float GetKerning(ReadOnlySpan<char> text, float size)
    {
        var sum = 0f;
        for (var i = 1; i < text.Length; i++) sum += GetSpacingBetween(text[i - 1], text[i]);
        return sum * size;
    }

    /// <summary>Prepares a text for drawing, with kerning between its letters; null for an empty text.</summary>
    public SKTextBlob? Set(string text, SKFont font)
    {
        if (text.Length == 0) return null;
        var glyphs = font.GetGlyphs(text);

        // Draw the text without kerning if it needs none, or if it contains a character that needs two
        // code units. The loop below expects exactly one glyph for each code unit.
        if (glyphs.Length != text.Length || GetKerning(text, 1) == 0) return SKTextBlob.Create(text, font);
        var glyphWidths = font.GetGlyphWidths(glyphs);
        using var builder = new SKTextBlobBuilder();
        var run = builder.AllocateHorizontalRun(font, glyphs.Length, 0);
        glyphs.CopyTo(run.Glyphs);
        var x = 0f;
        for (var i = 0; i < glyphs.Length; i++)
        {
            if (i > 0) x += GetSpacingBetween(text[i - 1], text[i]) * font.Size;
            run.Positions[i] = x;
            x += glyphWidths[i];
        }
        return builder.Build();
    }
}
