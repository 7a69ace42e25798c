/// <summary>Shows a level of the factory on a coloured background. The colour depends on the level.</summary>
public sealed class UIHQLevel : Component
{
    public Label levelNumber;
    public SlantedBackground levelColour;

    public void Setup(int level)
    {
        levelNumber.SetLocalisedText(Texts.Level, level);
        levelColour.Color = ColourOf(level);
        levelNumber.Color = Theme.GetTextColourOn(levelColour.Color);
    }

    /// <summary>
    /// Levels past the end of the palette keep its last colour: with 6 colours, level 5 and level 9
    /// both use index 5. The level must not be negative, because only the upper end is limited.
    /// </summary>
    public static SkiaSharp.SKColor ColourOf(int level)
    {
        var colours = UIColors.instance.HQLevelColours;
        return colours[Math.Min(level, colours.Length - 1)].colour;
    }
}

public sealed partial class UIBuilder
{
    /// <summary>
    /// The tag supplies both the label and the background, and the component is only attached to
    /// its node. Call Setup on the returned level before showing it, because text and colours are
    /// set there.
    /// </summary>
    public PlacedElement HQLevel(out UIHQLevel level)
    {
        var levelBadge = Tag(out var number);
        level = levelBadge.Node.Add<UIHQLevel>();
        level.levelNumber = number;
        level.levelColour = levelBadge.Node.Get<SlantedBackground>()!;
        return levelBadge.FitToContent(true, false);
    }
}
