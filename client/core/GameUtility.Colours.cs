using SkiaSharp;

/// <summary>The colours for the values of stats.</summary>
public static partial class GameUtility
{
    /// <summary>
    /// The colour for a stat from 0 to <paramref name="maximum"/>. The colours in <paramref
    /// name="bands"/> stand for equal parts of that range, the highest values first.
    /// </summary>
    public static SKColor GetFrontEndStatColor(float stat, float maximum, IReadOnlyList<ColourWithText>? bands = null) =>
        GetStatBand(stat, maximum, bands).colour;

    private static ColourWithText GetStatBand(float stat, float maximum, IReadOnlyList<ColourWithText>? bands)
    {
        bands ??= UIColors.instance.statLevelColors;
        var bandFromBottom = (int)(Math.Clamp(stat, 0, maximum) / (maximum / bands.Count));
        return bands[Math.Max(bands.Count - 1 - bandFromBottom, 0)];
    }
}
