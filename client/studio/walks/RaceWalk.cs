using Career;

/// <summary>
/// A walk through races of each kind that one game can drive alone, from the circuit's page to the results, and into the next race.
/// </summary>
public sealed class RaceWalk : Walk
{
    private const int Tiers = 7, MaxLaps = 6;

    private bool _isAlone, _isHeld, _isTrial;

    public override IEnumerable<string> Begin(Random dice)
    {
        _isAlone = _isHeld = false;
        _isTrial = dice.Next(5) == 0;
        if (_isTrial) return ["home", $"trial {dice.Next(3)}", "watch"];
        return ["home", $"tier {dice.Next(1, Tiers + 1)}", "alone", $"laps {dice.Next(3, MaxLaps + 1)}", "watch"];
    }

    public override string? Next(World world, Walker walker)
    {
        if (!Game.IsActiveAndComplete()) return null;
        // Ends the walk, because only the tutorial leads on from these pages.
        if (_isTrial && UIManager.instance.currentScreen is HomeScreen or TutorialPodiumScreen or TutorialChooseCarScreen) return null;
        if (_isHeld && UIManager.instance.currentScreen is not SessionHUD) return Switch();
        var dice = walker.Dice;
        // The dialog that covers a race on a bad connection has nothing to press.
        if (FaultyBackend.Current.IsBad) return dice.Next(3) == 0 ? "outage ends" : $"wait {dice.Next(1, 4)}";
        var isHome = UIManager.instance.currentScreen is HomeScreen;
        // At home, worn parts and messages have to be dealt with before the next race.
        _isAlone = isHome && !_isAlone;
        if (isHome) return _isAlone ? "alone" : UIHomeScreenRaceButton.IsTeamReady() ? $"race {Choose(dice)}" : null;
        // This page only has a button to go back, so mostly wait.
        if (UIManager.instance.currentScreen is MatchmakingScreen && dice.Next(20) > 0) return "wait 5";
        // Goes home now and then, because result pages have so much to press that there would be few races otherwise.
        if (IsOver && dice.Next(12) == 0) return "home";
        if (UIManager.instance.currentScreen is not SessionHUD) return dice.Next(6) == 0 ? $"wait {dice.Next(1, 8)}" : walker.Press(world) ?? "wait 1";
        if (IsAmongOthers && dice.Next(_isHeld ? 4 : 60) == 0) return Switch();
        return dice.Next(100) switch
        {
            < 2 when IsUnderGreen => $"flag {(dice.Next(2) == 0 ? RaceFlag.Yellow : RaceFlag.VirtualSafetyCar)}",
            < 3 when IsUnderGreen => $"flag {RaceFlag.SafetyCar}",
            < 4 => "outage begins",
            < 5 when dice.Next(3) == 0 => $"away {dice.Next(1, 5)}",
            < 7 => "key Escape",
            < 25 => "wait 1",
            < 45 => $"wait {dice.Next(2, 12)}",
            _ => walker.Press(world) ?? "wait 1",
        };
    }

    private static bool IsOver => UIManager.instance.currentScreen is LeaderboardScreen
        || Game.instance.stateManager.currentState?.type is EGameState.LocalSimPostRaceState or EGameState.MultiplayerPostRaceState;

    /// <summary>The step that cuts the connection to the match server or, if it is cut, restores it.</summary>
    private string Switch() => (_isHeld = !_isHeld) ? "network held" : "network good";

    /// <summary>Whether the race runs on the match server, where a film can't show flags.</summary>
    private static bool IsAmongOthers => Game.instance.sessionManager.raceOrders == null;

    /// <summary>Whether a film can show a flag now. On the grid it can't.</summary>
    private static bool IsUnderGreen => RaceDisplay.Race is { Flag: RaceFlag.Green, Lap: > 0, Progress: > .02f } && !IsAmongOthers && !RaceDisplay.IsScripted;

    private static GameModes Choose(Random dice)
    {
        var (queue, series) = (Game.instance.raceQueueManager, Game.instance.player.playerChampionshipData.currentSeriesID);
        List<GameModes> open = [GameModes.Championship];
        if (series > 0) open.Add(GameModes.Exhibition);
        if (series > 0 && HasEvent && queue.GetTimeToEntry(GameModes.Event) == 0) open.AddRange([GameModes.Event, GameModes.Event]);
        if (UIMastersTournamentRace.IsUnlocked && Game.instance.tournamentManager.TournamentActive && queue.GetTimeToEntry(GameModes.Tournament) == 0) open.Add(GameModes.Tournament);
        return open[dice.Next(open.Count)];
    }

    /// <summary>Whether there is an event that the player can enter. Some cost stars, which he has to win first.</summary>
    private static bool HasEvent => Game.instance.eventManager is var events && events.IsEventRunning() && events.GetEventChampionshipData() is { } data
        && data.StarsFor(Game.instance.userDataManager.HasRacedInEventToday()) <= Game.instance.financeManager.Get(CurrencyType.EventCurrency);
}
