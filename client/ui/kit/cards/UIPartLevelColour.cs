/// <summary>A part's level on a plate; its colour changes every five levels, as the part's looks do.</summary>
public sealed class UIPartLevelColour : Component
{
    public Label levelNumber;
    public PlateLook levelNumberBackground;

    public void Setup(int level)
    {
        levelNumber.Say(Texts.Level, level + 1);
        levelNumber.Color = Theme.Bone;
        levelNumberBackground.Color = Theme.Quality(QualityOf(level)).Mid;
    }

    public static int QualityOf(int level) => Math.Clamp(level / 5 + 1, 0, 5);
}

public sealed partial class Ui
{
    public Placed PartLevel(out UIPartLevelColour level)
    {
        var plate = Plate(out var number);
        level = plate.Node.Add<UIPartLevelColour>();
        (level.levelNumber, level.levelNumberBackground) = (number, plate.Node.Get<PlateLook>()!);
        return plate.Fit(true, false);
    }
}
