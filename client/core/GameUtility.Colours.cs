using SkiaSharp;

/// <summary>The colours for the values of stats.</summary>
public static partial class GameUtility
{
    /// <summary>
    /// The colour for a stat from 0 to <paramref name="maximum"/>. The colours in <paramref
    /// name="levelColours"/> stand for equal parts of that range, the highest values first.
    /// </summary>
    public static SKColor GetFrontEndStatColor(float stat, float maximum,
        IReadOnlyList<ColourWithText>? levelColours = null) =>
        GetColourForStat(stat, maximum, levelColours).colour;

    private static ColourWithText GetColourForStat(float stat, float maximum,
        IReadOnlyList<ColourWithText>? levelColours)
    {
        levelColours ??= UIColors.instance.statLevelColors;
        var bandIndexFromLowest = (int)(Math.Clamp(stat, 0, maximum) / (maximum / levelColours.Count));
        return levelColours[Math.Max(levelColours.Count - 1 - bandIndexFromLowest, 0)];
    }
}
