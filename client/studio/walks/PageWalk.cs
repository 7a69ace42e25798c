/// <summary>Through all that there is between races, in every tier and in all kinds of trouble.</summary>
public sealed class PageWalk : Walk
{
    private const int Tiers = 7;
    private static readonly string[] Troubles = ["silent", "late", "deaf"];

    public override IEnumerable<string> Begin(Random dice) => ["home", $"tier {dice.Next(1, Tiers + 1)} {dice.Next(1000)}", "alone", "watch"];

    public override string? Next(World world, Walker walker)
    {
        var dice = walker.Dice;
        if (Line.Current.IsBad && dice.Next(4) == 0) return "line good";
        if (!Game.IsActiveAndComplete() || UIManager.instance is not { isReady: true, currentScreen: not null }) return "wait 1";
        if (!Game.instance.stateManager.IsInState(EGameState.Frontend)) return null;
        return dice.Next(100) switch
        {
            < 1 => $"away {dice.Next(1, 5)}",
            < 2 => $"away {dice.Next(10, 2000)}",
            < 4 => "over",
            < 8 => $"line {Troubles[dice.Next(Troubles.Length)]} {dice.Next(6)}",
            < 14 when UIManager.instance.dialogBoxManager.openDialogs.Count == 0 => "anew",
            < 25 => "key Escape",
            _ => walker.Press(world) ?? "key Escape",
        };
    }
}
