using SkiaSharp;

/// <summary>Colours by rule: of money, of skills, and of text on a coloured ground.</summary>
public static partial class GameUtility
{
    private const float LightLuma = 0.6f;

    public static SKColor ColorFromInts(int red, int green, int blue, int alpha = 255) => new((byte)red, (byte)green, (byte)blue, (byte)alpha);
    public static SKColor GetNormalisedColor(int red, int green, int blue, int alpha = 255) => ColorFromInts(red, green, blue, alpha);
    public static SKColor GetColorIgnoringAlpha(SKColor colour, SKColor alpha) => colour.WithAlpha(alpha.Alpha);

    /// <summary>How bright a colour looks, 0 to 1.</summary>
    public static float GetLumaValue(SKColor colour) => (2 * colour.Red + 3 * colour.Green + colour.Blue) / (6 * 255f);

    public static SKColor SetColorAccordingToTheLuma(SKColor ground, SKColor onDark, SKColor onLight) =>
        GetLumaValue(ground) > LightLuma ? onLight : onDark;

    /// <summary>The first entry of the table is for the highest values.</summary>
    public static SKColor GetFrontEndStatColor(float stat, float maximum, IReadOnlyList<ColourWithText>? bands = null) =>
        StatBand(stat, maximum, bands).colour;

    public static SKColor GetFrontEndStatColorRelatedText(float stat, float maximum, IReadOnlyList<ColourWithText>? bands = null) =>
        StatBand(stat, maximum, bands).useLightText ? UIColors.instance.lightText : UIColors.instance.darkText;

    public static SKColor GetCurrencyColor(long amount) => amount switch
    {
        > 0 => UIConstants.positiveColor,
        0 => UIConstants.whiteColor,
        _ => UIConstants.negativeColor,
    };

    public static SKColor GetCurrencyColor(float amount) => GetCurrencyColor((long)amount);

    public static SKColor GetCurrencyColorOnWhite(long amount) => amount switch
    {
        > 0 => UIConstants.positiveColorOnWhite,
        0 => UIConstants.neutralColorOnWhite,
        _ => UIConstants.negativeColorOnWhite,
    };

    public static SKColor GetCurrencyBackingColor(long amount) =>
        amount > 0 ? UIConstants.financeBackingPositiveColor : UIConstants.financeBackingNegativeColor;

    public static string ColorToHex(SKColor colour) => $"{colour.Red:X2}{colour.Green:X2}{colour.Blue:X2}";
    public static SKColor HexToColor(string hex) => SKColor.Parse(hex[..6]);

    private static ColourWithText StatBand(float stat, float maximum, IReadOnlyList<ColourWithText>? bands)
    {
        bands ??= UIColors.instance.statLevelColors;
        var fromBelow = (int)(Math.Clamp(stat, 0, maximum) / (maximum / bands.Count));
        return bands[Math.Max(bands.Count - 1 - fromBelow, 0)];
    }
}
