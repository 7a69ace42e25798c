/// <summary>
/// Presses random controls on all pages between races. The career is in a random
/// tier and has problems, such as expired contracts.
/// </summary>
public sealed class GamePageRandomInputTest : RandomInputTest
{
    private const int ChampionshipTierCount = 7;
    private const string Back = "key Escape";
    private static readonly string[] ConnectionFaults = ["silent", "late", "deaf", "patchy"];

    private static readonly Key[] Keys = [Key.Tab, Key.Left, Key.Right, Key.Enter, Key.Enter, Key.Enter];

    /// <summary>Steps that skip to the end of some work or of the day, whatever page is open.</summary>
    private static readonly string[] ClockJumpSteps = ["over work", "over day"];

    private readonly HashSet<string> _testedClockJumps = [];
    private string? _lastStep;

    public override IEnumerable<string> GetFirstSteps(Random random) =>
    [
        "home", $"tier {random.Next(1, ChampionshipTierCount + 1)} {random.Next(1000)}", "alone", "watch"
    ];

    public override string? Next(World world, RandomPresser randomControlChooser) =>
        _lastStep = ChooseStep(world, randomControlChooser);

    private string? ChooseStep(World world, RandomPresser randomControlChooser)
    {
        var random = randomControlChooser.RandomNumbers;
        // Repairs a bad connection after some steps. Sometimes minimises the game for
        // ten minutes instead. After such a long time, the game restarts when the
        // player returns to it, and a restart on a bad connection fails most easily.
        if (FaultyBackend.Current.IsFaulty && random.Next(12) is < 4 and var randomNumber)
            return randomNumber == 0 ? "away 10" : "line good";
        if (!Game.IsLoaded || UIManager.instance is not { isReady: true, currentScreen: not null })
        {
            if (FaultyBackend.Current.IsFaulty && random.Next(4) == 0) return ChooseConnectionFault(random);
            // Answers a dialog if one is open, because the game's start may need an answer before it can go on.
            return (UIManager.instance?.dialogBoxManager?.openDialogs is { Count: > 0 }
                ? randomControlChooser.ChooseNextPress(world)
                : null) ?? "wait 1";
        }
        if (!Game.instance.stateManager.IsInState(EGameState.Frontend)) return null;
        var hasNoDialog = UIManager.instance.dialogBoxManager.openDialogs.Count == 0;
        // After a countdown has ended, redraws the page, to check that it had already updated itself.
        if (hasNoDialog && _lastStep?.StartsWith("over") == true) return "anew";
        // Lets each kind of countdown run out once while the page shows it.
        if (ScreenContentReader.GetCountdowns()
                    .FirstOrDefault(countdown => !_testedClockJumps.Contains(GetPathWithoutDigits(countdown))) is
                { } untestedCountdown
            && random.Next(3) == 0 && _testedClockJumps.Add(GetPathWithoutDigits(untestedCountdown)))
            return $"over {ScreenContentReader.GetPath(untestedCountdown.Node)}";
        // On each page in each tier, moves the clock once to the end of some work, such as a project
        // in the factory, and once to the next day, to test whether the page updates itself.
        var place =
            $"{Game.instance.player.playerChampionshipData.currentSeriesID} {UIManager.instance.currentScreenName}";
        if (hasNoDialog && !FaultyBackend.Current.IsFaulty && random.Next(4) == 0
            && Array.Find(ClockJumpSteps, timeSkip => _testedClockJumps.Add($"{place} {timeSkip}")) is { } timeSkip)
            return timeSkip;
        // After the focus has moved to a control, usually presses a key on that control.
        if (_lastStep?.StartsWith("focus") == true && random.Next(4) > 0)
            return $"key {Keys[random.Next(Keys.Length)]}";
        return random.Next(200) switch
        {
            < 1 => "close",
            < 3 => $"away {random.Next(1, 5)}",
            < 5 => $"away {random.Next(10, 2000)}",
            < 6 when !FaultyBackend.Current.IsFaulty => "elsewhere",
            < 11 => "over",
            < 14 => "over work",
            < 16 => "over day",
            < 22 => ChooseConnectionFault(random),
            < 36 when hasNoDialog => "anew",
            // Breaks the connection more often while a dialog is
            // open, because most answers to dialogs call the backend.
            < 46 when !hasNoDialog => ChooseConnectionFault(random),
            < 62 => Back,
            _ => randomControlChooser.ChooseNextPress(world, shouldUseKeyboard: random.Next(5) == 0) ?? Back,
        };
    }

    private static string GetPathWithoutDigits(UITextCountdown countdown) =>
        RandomPresser.RemoveDigits(ScreenContentReader.GetPath(countdown.Node));

    private static string ChooseConnectionFault(Random random) =>
        $"line {ConnectionFaults[random.Next(ConnectionFaults.Length)]} {random.Next(6)}";
}
