/// <summary>Through all that there is between races, in every tier and in all kinds of trouble.</summary>
public sealed class PageWalk : Walk
{
    private const int Tiers = 7;

    public override IEnumerable<string> Begin(Random dice) => ["home", $"tier {dice.Next(1, Tiers + 1)} {dice.Next(1000)}", "alone", "watch"];

    public override string? Next(World world, Walker walker)
    {
        if (!Game.IsActiveAndComplete() || !Game.instance.stateManager.IsInState(EGameState.Frontend)) return null;
        var dice = walker.Dice;
        if (Services.Current.Backend is Line { IsBad: true } && dice.Next(4) == 0) return "line good";
        return dice.Next(100) switch
        {
            < 1 => $"away {dice.Next(1, 5)}",
            < 2 => $"away {dice.Next(10, 2000)}",
            < 4 => "over",
            < 14 when UIManager.instance.dialogBoxManager.openDialogs.Count == 0 => "anew",
            < 16 => "key Escape",
            _ => walker.Press(world) ?? "key Escape",
        };
    }
}
