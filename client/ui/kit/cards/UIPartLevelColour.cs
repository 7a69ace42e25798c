/// <summary>
/// The level of a car part on a plate. The colour changes every five levels,
/// like the shape of the part, and starts again after the last colour.
/// </summary>
public sealed class UIPartLevelColour : Component
{
    public Label levelNumber;
    public SlantedBackground levelNumberBackground;

    public void Setup(int level)
    {
        levelNumber.SetLocalisedText(Texts.Level, level + 1);
        levelNumber.Color = Theme.Bone;
        levelNumberBackground.Color = Theme.GetRarityColours(GetRarityColourIndex(level)).Medium;
    }

    public static int GetRarityColourIndex(int level) => level / 5 % Theme.ColoursByRarity.Length;
}

public sealed partial class UIBuilder
{
    public PlacedElement PartLevel(out UIPartLevelColour level)
    {
        var levelElement = Tag(out var number);
        level = levelElement.Node.Add<UIPartLevelColour>();
        level.levelNumber = number;
        level.levelNumberBackground = levelElement.Node.Get<SlantedBackground>()!;
        return levelElement.FitToContent(true, false);
    }
}
