using Career;

/// <summary>
/// Presses random controls in one race after another, each from its start to its results.
/// Includes all kinds of races that need no second player.
/// </summary>
public sealed class RaceRandomInputTest : RandomInputTest
{
    private const int ChampionshipTierCount = 7, MaxLaps = 6;

    private bool _hasClosedDialogs, _isCutOffFromMatchServer, _isTutorialRace;

    public override IEnumerable<string> GetFirstSteps(Random random)
    {
        _hasClosedDialogs = _isCutOffFromMatchServer = false;
        _isTutorialRace = random.Next(5) == 0;
        if (_isTutorialRace) return ["home", $"trial {random.Next(3)}", "watch"];
        return
        [
            "home", $"tier {random.Next(1, ChampionshipTierCount + 1)}", "alone", $"laps {random.Next(3, MaxLaps + 1)}",
            "watch"
        ];
    }

    public override string? Next(World world, RandomPresser randomControlChooser)
    {
        if (!Game.IsLoaded) return null;
        // Stop this test on the pages after a tutorial race, because only the tutorial can open the next page.
        if (_isTutorialRace
            && UIManager.instance.currentScreen is HomeScreen or TutorialPodiumScreen or TutorialChooseCarScreen)
            return null;
        if (_isCutOffFromMatchServer && UIManager.instance.currentScreen is not SessionHUD) return Switch();
        var random = randomControlChooser.RandomNumbers;
        // Waits on a bad connection, because the dialog that covers the race has nothing to press.
        if (FaultyBackend.Current.IsFaulty) return random.Next(3) == 0 ? "outage ends" : $"wait {random.Next(1, 4)}";
        var isOnHomeScreen = UIManager.instance.currentScreen is HomeScreen;
        // On the home screen, one step closes all messages, and the next
        // one enters a race. Ends the test if the team isn't ready to race.
        _hasClosedDialogs = isOnHomeScreen && !_hasClosedDialogs;
        if (isOnHomeScreen && _hasClosedDialogs) return "alone";
        if (isOnHomeScreen) return UIHomeScreenRaceButton.IsTeamReady() ? $"race {ChooseRaceMode(random)}" : null;
        // Mostly waits on this page, because its only button goes back.
        if (UIManager.instance.currentScreen is MatchmakingScreen && random.Next(20) > 0) return "wait 5";
        // Sometimes leaves the result pages early. They have so much
        // to press that the test would otherwise include few races.
        if (IsAfterRace && random.Next(12) == 0) return "home";
        if (UIManager.instance.currentScreen is not SessionHUD)
            return random.Next(6) == 0
                ? $"wait {random.Next(1, 8)}"
                : randomControlChooser.ChooseNextPress(world) ?? "wait 1";
        if (IsOnMatchServer && random.Next(_isCutOffFromMatchServer ? 4 : 60) == 0) return Switch();
        return random.Next(100) switch
        {
            < 2 when CanTriggerRaceFlag =>
                $"flag {(random.Next(2) == 0 ? RaceFlag.Yellow : RaceFlag.VirtualSafetyCar)}",
            < 3 when CanTriggerRaceFlag => $"flag {RaceFlag.SafetyCar}",
            < 4 => "outage begins",
            < 5 when random.Next(3) == 0 => $"away {random.Next(1, 5)}",
            < 7 => "key Escape",
            < 25 => "wait 1",
            < 45 => $"wait {random.Next(2, 12)}",
            _ => randomControlChooser.ChooseNextPress(world) ?? "wait 1",
        };
    }

    private static bool IsAfterRace => UIManager.instance.currentScreen is LeaderboardScreen
        || Game.instance.stateManager.currentState?.type is EGameState.LocalSimPostRaceState
            or EGameState.MultiplayerPostRaceState;

    /// <summary>The step that cuts the connection to the match server or, if it is cut, restores it.</summary>
    private string Switch() => (_isCutOffFromMatchServer = !_isCutOffFromMatchServer) ? "network held" : "network good";

    /// <summary>Whether the race runs on the match server, not in the game itself.</summary>
    private static bool IsOnMatchServer => Game.instance.sessionManager.localRace == null;

    /// <summary>
    /// Whether a step can trigger a flag now. This doesn't work on the grid, on
    /// the match server and in the scripted first race.
    /// </summary>
    private static bool CanTriggerRaceFlag => RaceHudUtility.Race is
            { Flag: RaceFlag.Green, LeaderLap: > 0, RaceProgress: > .02f }
        && !IsOnMatchServer && !RaceHudUtility.IsScriptedRace;

    private static GameModes ChooseRaceMode(Random random)
    {
        var queue = Game.instance.raceQueueManager;
        var series = Game.instance.player.playerChampionshipData.currentSeriesID;
        List<GameModes> openModes = [GameModes.Championship];
        if (series > 0) openModes.Add(GameModes.Exhibition);
        if (series > 0 && HasOpenEvent && queue.GetSecondsUntilEntryOpens(GameModes.Event) == 0)
            openModes.AddRange([GameModes.Event, GameModes.Event]);
        if (UIMastersTournamentRace.IsUnlocked && Game.instance.tournamentManager.TournamentActive
            && queue.GetSecondsUntilEntryOpens(GameModes.Tournament) == 0)
            openModes.Add(GameModes.Tournament);
        return openModes[random.Next(openModes.Count)];
    }

    /// <summary>
    /// Whether there is an event that the player can enter. Some cost stars, which he has to win first.
    /// </summary>
    private static bool HasOpenEvent => Game.instance.eventManager is var events && events.IsEventRunning()
        && events.GetEventChampionshipData() is { } data
        && data.GetEntryFeeInEventCurrency(Game.instance.userDataManager.HasRacedInEventToday())
        <= Game.instance.financeManager.Get(CurrencyType.EventCurrency);
}
