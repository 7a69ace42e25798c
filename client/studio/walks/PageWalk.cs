/// <summary>A walk through all pages between races, in every tier and with careers in all kinds of trouble.</summary>
public sealed class PageWalk : Walk
{
    private const int Tiers = 7;
    private const string Back = "key Escape";
    private static readonly string[] Troubles = ["silent", "late", "deaf", "patchy"];

    private static readonly Key[] Keys = [Key.Tab, Key.Left, Key.Right, Key.Enter, Key.Enter, Key.Enter];

    /// <summary>Steps that skip to the end of some work or of the day, whatever page is open.</summary>
    private static readonly string[] Turns = ["over work", "over day"];

    private readonly HashSet<string> _outlived = [];
    private string? _last;

    public override IEnumerable<string> Begin(Random dice) => ["home", $"tier {dice.Next(1, Tiers + 1)} {dice.Next(1000)}", "alone", "watch"];

    public override string? Next(World world, Walker walker) => _last = Choose(world, walker);

    private string? Choose(World world, Walker walker)
    {
        var dice = walker.Dice;
        // Now and then restarts the game while the connection is bad, because starts fail most easily then.
        if (FaultyBackend.Current.IsBad && dice.Next(12) is < 4 and var luck) return luck == 0 ? "away 10" : "line good";
        if (!Game.IsActiveAndComplete() || UIManager.instance is not { isReady: true, currentScreen: not null })
        {
            if (FaultyBackend.Current.IsBad && dice.Next(4) == 0) return Break(dice);
            // The start may have ended with a dialog that needs an answer.
            return (UIManager.instance?.dialogBoxManager?.openDialogs is { Count: > 0 } ? walker.Press(world) : null) ?? "wait 1";
        }
        if (!Game.instance.stateManager.IsInState(EGameState.Frontend)) return null;
        var isAlone = UIManager.instance.dialogBoxManager.openDialogs.Count == 0;
        // Something has just ended: check that the page has updated itself.
        if (isAlone && _last?.StartsWith("over") == true) return "anew";
        // Each kind of countdown has to run out once while the page shows it.
        if (ScreenInspector.Countdowns().FirstOrDefault(countdown => !_outlived.Contains(Kind(countdown))) is { } due && dice.Next(3) == 0 && _outlived.Add(Kind(due))) return $"over {ScreenInspector.PathOf(due.Node)}";
        // On each page, in each tier, some work has to be finished once, and the day has to change once.
        var place = $"{Game.instance.player.playerChampionshipData.currentSeriesID} {UIManager.instance.currentScreenName}";
        if (isAlone && !FaultyBackend.Current.IsBad && dice.Next(4) == 0 && Array.Find(Turns, turn => _outlived.Add($"{place} {turn}")) is { } turn) return turn;
        // After moving the focus to a control, mostly press a key there.
        if (_last?.StartsWith("focus") == true && dice.Next(4) > 0) return $"key {Keys[dice.Next(Keys.Length)]}";
        return dice.Next(200) switch
        {
            < 1 => "close",
            < 3 => $"away {dice.Next(1, 5)}",
            < 5 => $"away {dice.Next(10, 2000)}",
            < 6 when !FaultyBackend.Current.IsBad => "elsewhere",
            < 11 => "over",
            < 14 => "over work",
            < 16 => "over day",
            < 22 => Break(dice),
            < 36 when isAlone => "anew",
            // The connection fails more often while a dialog is open, because most answers call the backend.
            < 46 when !isAlone => Break(dice),
            < 62 => Back,
            _ => walker.Press(world, byKeys: dice.Next(5) == 0) ?? Back,
        };
    }

    private static string Kind(UITextCountdown countdown) => Walker.WithoutNumbers(ScreenInspector.PathOf(countdown.Node));
    private static string Break(Random dice) => $"line {Troubles[dice.Next(Troubles.Length)]} {dice.Next(6)}";
}
