/// <summary>Through all that there is between races, in every tier and in all kinds of trouble.</summary>
public sealed class PageWalk : Walk
{
    private const int Tiers = 7;
    private static readonly string[] Troubles = ["silent", "late", "deaf"];

    private readonly HashSet<string> _outlived = [];
    private string? _last;

    public override IEnumerable<string> Begin(Random dice) => ["home", $"tier {dice.Next(1, Tiers + 1)} {dice.Next(1000)}", "alone", "watch"];

    public override string? Next(World world, Walker walker) => _last = Choose(world, walker);

    private string? Choose(World world, Walker walker)
    {
        var dice = walker.Dice;
        if (Line.Current.IsBad && dice.Next(4) == 0) return "line good";
        if (!Game.IsActiveAndComplete() || UIManager.instance is not { isReady: true, currentScreen: not null }) return "wait 1";
        if (!Game.instance.stateManager.IsInState(EGameState.Frontend)) return null;
        var isAlone = UIManager.instance.dialogBoxManager.openDialogs.Count == 0;
        // Has the page noticed?
        if (isAlone && _last is ("over" or "over day")) return "anew";
        // On each page that counts down to something it has to come to its end once.
        if (Sight.Countdowns.FirstOrDefault(countdown => !_outlived.Contains(Sight.PathOf(countdown.Node))) is { } due && dice.Next(3) == 0 && _outlived.Add(Sight.PathOf(due.Node))) return "over";
        return dice.Next(200) switch
        {
            < 1 => "close",
            < 3 => $"away {dice.Next(1, 5)}",
            < 5 => $"away {dice.Next(10, 2000)}",
            < 8 => "over",
            < 10 => "over day",
            < 18 => $"line {Troubles[dice.Next(Troubles.Length)]} {dice.Next(6)}",
            < 32 when isAlone => "anew",
            < 54 => "key Escape",
            _ => walker.Press(world) ?? "key Escape",
        };
    }
}
