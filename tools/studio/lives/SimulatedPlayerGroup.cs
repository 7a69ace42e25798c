/// <summary>
/// Up to four simulated players on the same servers, who race alone or against each other. Steps of the second
/// player begin with "2: ", those of the third with "3: ", and a player's first step opens his game. All games
/// run on this thread: while one player acts, the other players' games run frames as well.
/// </summary>
public sealed class SimulatedPlayerGroup : IDisposable
{
    public const int MaxPlayerCount = 4;

    private readonly string _careersFolder;
    private readonly int _seed;
    private readonly SimulatedServers _service;
    private readonly List<SimulatedPlayer> _players = [];
    private SimulatedPlayer _activePlayer;

    /// <param name="careersFolder">
    /// The folder that <see cref="Prepare"/> has filled, or a copy of it. The test run changes its files.
    /// </param>
    public SimulatedPlayerGroup(string careersFolder, int seed, DateTimeOffset now)
    {
        _careersFolder = careersFolder;
        _seed = seed;
        _service = new(Path.Combine(careersFolder, "service"), seed, now);
        _activePlayer = Open();
        _service.SecondsPassed += RunOtherPlayersGames;
    }

    public string ActiveScreenDescription => _activePlayer.ScreenDescription;

    private string DescribeAllScreens()
    {
        var descriptions = new List<string>();
        foreach (var player in _players)
        {
            SwitchToPlayer(player);
            descriptions.Add(player.ScreenDescription);
        }
        return string.Join(" | ", descriptions);
    }

    /// <summary>All races of all players, and how often two of them have met.</summary>
    public string RaceSummary =>
        $"{string.Join(" | ", _players.Select(player => player.RaceSummary))}, {SharedRaces.Count()} together";

    private IEnumerable<(EnteredRaceChecker.EnteredRace First, EnteredRaceChecker.EnteredRace Second)> SharedRaces =>
        from first in _players
        from second in _players.Skip(_players.IndexOf(first) + 1)
        from race in first.Races
        where race.Match.Length > 0
        from sameRace in second.Races
        where sameRace.Match == race.Match
        select (race, sameRace);

    /// <summary>Creates a career for each player. Each test run begins with copies of these careers.</summary>
    public static void Prepare(string careersFolder, DateTimeOffset now, int playerCount = MaxPlayerCount)
    {
        using var service = new SimulatedServers(Path.Combine(careersFolder, "service"), 1, now);
        var players = new List<SimulatedPlayer>();
        for (var number = 0; number < playerCount; number++)
        {
            players.Add(new(service, careersFolder, 1, players));
            players[^1].Prepare();
        }
    }

    private SimulatedPlayer Open()
    {
        _players.Add(new(_service, _careersFolder, _seed, _players));
        return _players[^1];
    }

    /// <summary>
    /// Called whenever time has passed on the servers: in each frame of the active
    /// player's game, and while that game is closed or asleep. The frames that the other
    /// games run here don't move the servers' time on, so this method doesn't call itself.
    /// </summary>
    private void RunOtherPlayersGames(float seconds)
    {
        if (_players.Count == 1) return;
        foreach (var player in _players)
            if (player != _activePlayer)
                player.Idle(seconds);
        _activePlayer.ActivateGame();
    }

    /// <returns>What went wrong; null if nothing did.</returns>
    public string? RunStep(string step)
    {
        switch (step)
        {
            case "end":
                return End();
            case "calm":
                return WaitOnGoodConnections();
            case "start":
                return StartRaceInOpenRoom();
        }
        var hasPlayerNumber = step.Length > 3 && step[1] == ':';
        var number = hasPlayerNumber ? step[0] - '1' : 0;
        while (_players.Count <= number) Open();
        SwitchToPlayer(_players[number]);
        return _activePlayer.RunStep(hasPlayerNumber ? step[3..] : step) ?? FindFault();
    }

    private string? FindFault() => _players.Select(player => player.Fault).FirstOrDefault(fault => fault != null);

    private void SwitchToPlayer(SimulatedPlayer player)
    {
        _activePlayer = player;
        player.ActivateGame();
    }

    /// <summary>
    /// Makes all connections good for a minute. A difference between the screens and the servers must end by then.
    /// </summary>
    private string? WaitOnGoodConnections()
    {
        // Waits first, because an earlier step may make a connection bad a few seconds later.
        _activePlayer.RunStep("wait 8");
        foreach (var player in _players) player.RestoreConnections();
        _activePlayer.RunStep("wait 60");
        foreach (var player in _players)
        {
            SwitchToPlayer(player);
            if (player.FindStalePage() is { } difference) return difference;
        }
        return FindFault();
    }

    private string? End()
    {
        foreach (var player in _players) player.KeepConnectionsGood();
        foreach (var player in _players)
        {
            SwitchToPlayer(player);
            if (player.RunStep("end") is { } fault) return fault;
        }
        foreach (var (first, second) in SharedRaces)
            if (first.FinishingPlaces.Intersect(second.FinishingPlaces).Any())
                return
                    $"Two players have the same place: {string.Join(", ", first.FinishingPlaces)} and {string.Join(", ", second.FinishingPlaces)}";
        return StartLastRace();
    }

    /// <summary>
    /// Checks that another race can begin, whatever has happened before: one among all players, or one for each.
    /// </summary>
    private string? StartLastRace()
    {
        if (_players.Count > 1 && _seed % 2 == 0) return StartRaceInNewRoom();
        foreach (var player in _players)
        {
            SwitchToPlayer(player);
            if (player.StartExhibitionRace() is { } fault) return fault;
        }
        return null;
    }

    private string? StartRaceInNewRoom()
    {
        SwitchToPlayer(_players[0]);
        // Closes what has opened while the others returned to their home screens.
        _activePlayer.RunStep("home");
        _activePlayer.RunStep("race friends");
        if (!RunUntil(() => _players[0].RoomLink != null))
            return FindFault() ?? $"The first player can't open a room: {DescribeAllScreens()}";
        foreach (var player in _players.Skip(1))
        {
            SwitchToPlayer(player);
            player.RunStep("link 1");
        }
        if (!RunUntil(() => _players.TrueForAll(player => player.RoomLink == _players[0].RoomLink)))
            return FindFault() ?? $"The players can't meet in a room: {DescribeAllScreens()}";
        return StartRace(_players);
    }

    /// <summary>
    /// The players in a room if there are several, and if all of them look at it; otherwise empty.
    /// </summary>
    private List<SimulatedPlayer> FindRoomMates() => _players.Where(player => player.RoomLink != null)
        .GroupBy(player => player.RoomLink)
        .FirstOrDefault(room => room.Count() > 1 && room.All(player => player.IsRoomOnScreen))?.ToList() ?? [];

    /// <summary>Checks that friends who have met can race, whoever has left their room before.</summary>
    private string? StartRaceInOpenRoom()
    {
        if (WaitOnGoodConnections() is { } fault) return fault;
        return FindRoomMates() is { Count: > 0 } players ? StartRace(players) : null;
    }

    /// <param name="players">All players in a room. The members say that they are ready, then the host starts.</param>
    private string? StartRace(List<SimulatedPlayer> players) => RunUntil(() =>
    {
        foreach (var player in Enumerable.Reverse(players))
        {
            SwitchToPlayer(player);
            if (player.RoomLink != null) player.RunStep("on");
        }
        return players.TrueForAll(player => player.IsInMatch);
    })
        ? null
        : FindFault() ?? $"The race among friends doesn't begin: {DescribeAllScreens()}";

    /// <summary>Runs all games until a condition holds, which is checked once a second.</summary>
    /// <returns>False if the condition doesn't hold after two minutes, or if something has gone wrong.</returns>
    private bool RunUntil(Func<bool> condition)
    {
        for (var secondsLeft = 120; secondsLeft > 0 && FindFault() == null; secondsLeft--)
        {
            if (condition()) return true;
            _activePlayer.RunStep("wait 1");
        }
        return false;
    }

    /// <summary>Chooses the next step at random.</summary>
    public string Next(Random random)
    {
        var playerCount = _seed % MaxPlayerCount + 1;
        if (_players.Count < playerCount && random.Next(2) == 0) return $"{_players.Count + 1}: home";
        if (random.Next(20) == 0) return "calm";
        if (FindRoomMates().Count > 0 && random.Next(12) == 0) return "start";
        var next = random.Next(_players.Count);
        // If one player waits for a race that another can join, that other
        // one usually makes the next step, so that he doesn't miss the race.
        if (_players.FindIndex(CanJoinOtherPlayer) is >= 0 and var joiningPlayerIndex && random.Next(5) > 0)
            next = joiningPlayerIndex;
        SwitchToPlayer(_players[next]);
        return (next == 0 ? "" : $"{next + 1}: ") + _activePlayer.Next(random);

        bool CanJoinOtherPlayer(SimulatedPlayer player)
        {
            // JoinablePlayer looks at the game that is active on this thread.
            SwitchToPlayer(player);
            return player.JoinablePlayer != null;
        }
    }

    /// <summary>
    /// The last steps of this run. In most runs, the first player
    /// enters another race before the end, and something goes wrong on the way.
    /// </summary>
    public string[] LastSteps => SimulatedPlayer.TroublesBeforeRace.ElementAtOrDefault(_seed % 10) is { } trouble
        ? ["calm", "home", "race exhibition", $"enter {trouble}", "end"]
        : ["end"];

    public void Dispose()
    {
        foreach (var player in _players) player.Dispose();
        _service.Dispose();
    }
}
