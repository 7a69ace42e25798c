/// <summary>A level of the factory on a plate in its colour.</summary>
public sealed class UIHQLevel : Component
{
    public Label levelNumber;
    public PlateLook levelColour;

    public void Setup(int level)
    {
        var colours = UIColors.instance.HQLevelColours;
        var colour = colours[Math.Min(level, colours.Length - 1)];
        levelNumber.Say(Texts.Level, level);
        levelColour.Color = colour.colour;
        levelNumber.Color = Theme.TextOn(colour.colour);
    }
}

public sealed partial class Ui
{
    public Placed HQLevel(out UIHQLevel level)
    {
        var plate = Plate(out var number);
        level = plate.Node.Add<UIHQLevel>();
        (level.levelNumber, level.levelColour) = (number, plate.Node.Get<PlateLook>()!);
        return plate.Fit(true, false);
    }
}
