/// <summary>
/// Two simulated players on the same servers, who race alone or against each other. Steps of the
/// second player begin with "2: ", and the first such step opens his game. Both games run on
/// this thread: while one player acts, the other player's game runs frames as well.
/// </summary>
public sealed class TwoPlayerTestRun : IDisposable
{
    private const string SecondPlayerStepPrefix = "2: ";

    private readonly string _careersFolder;
    private readonly int _seed;
    private readonly SimulatedServers _service;
    private readonly List<SimulatedPlayer> _players = [];
    private SimulatedPlayer _activePlayer;

    /// <param name="careersFolder">
    /// The folder that <see cref="Prepare"/> has filled, or a copy of it. The test run changes its files.
    /// </param>
    public TwoPlayerTestRun(string careersFolder, int seed, DateTimeOffset now)
    {
        _careersFolder = careersFolder;
        _seed = seed;
        _service = new(Path.Combine(careersFolder, "service"), seed, now);
        _activePlayer = Open();
        _service.SecondsPassed += RunOtherPlayersGames;
    }

    public string ActiveScreenDescription => _activePlayer.ScreenDescription;

    /// <summary>All races of both players, and in how many of them they have met.</summary>
    public string RaceSummary =>
        $"{string.Join(" | ", _players.Select(player => player.RaceSummary))}, {SharedRaces.Count()} together";

    private IEnumerable<(EnteredRaceChecker.EnteredRace First, EnteredRaceChecker.EnteredRace Second)> SharedRaces =>
        _players is not [var first, var second]
            ? []
            : first.Races.Where(race => race.Match.Length > 0).Join(second.Races, race => race.Match,
                race => race.Match, (own, other) => (own, other));

    /// <summary>Creates a career for each player. Each test run begins with copies of these careers.</summary>
    public static void Prepare(string careersFolder, DateTimeOffset now)
    {
        using var service = new SimulatedServers(Path.Combine(careersFolder, "service"), 1, now);
        for (var number = 0; number < 2; number++)
            using (var player = new SimulatedPlayer(service, careersFolder, 1, number))
                player.Prepare();
    }

    private SimulatedPlayer Open()
    {
        var player = new SimulatedPlayer(_service, _careersFolder, _seed, _players.Count);
        _players.Add(player);
        if (_players is [var first, var second])
        {
            first.Friend = second;
            second.Friend = first;
        }
        return player;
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
        if (step == "end") return End();
        var isForSecondPlayer = step.StartsWith(SecondPlayerStepPrefix);
        if (isForSecondPlayer && _players.Count == 1) Open();
        SwitchToPlayer(_players[isForSecondPlayer ? 1 : 0]);
        return _activePlayer.RunStep(isForSecondPlayer ? step[SecondPlayerStepPrefix.Length..] : step)
            ?? _players.Select(player => player.Fault).FirstOrDefault(fault => fault != null);
    }

    private void SwitchToPlayer(SimulatedPlayer player)
    {
        _activePlayer = player;
        player.ActivateGame();
    }

    private string? End()
    {
        foreach (var player in _players) player.RestoreConnections();
        foreach (var player in _players)
        {
            SwitchToPlayer(player);
            if (player.RunStep("end") is { } fault) return fault;
        }
        foreach (var (first, second) in SharedRaces)
            if (first.FinishingPlaces.Intersect(second.FinishingPlaces).Any())
                return
                    $"Both players have the same place: {string.Join(", ", first.FinishingPlaces)} and {string.Join(", ", second.FinishingPlaces)}";
        return null;
    }

    /// <summary>Chooses the next step at random.</summary>
    public string Next(Random random)
    {
        if (_players.Count == 1 && random.Next(2) == 0) return $"{SecondPlayerStepPrefix}home";
        var next = random.Next(_players.Count);
        // If one player waits for a race that the other can join, the other
        // one usually makes the next step, so that he doesn't miss the race.
        if (_players.FindIndex(CanJoinOtherPlayer) is >= 0 and var joiningPlayerIndex && random.Next(5) > 0)
            next = joiningPlayerIndex;
        SwitchToPlayer(_players[next]);
        return next == 0 ? _activePlayer.Next(random) : SecondPlayerStepPrefix + _activePlayer.Next(random);

        bool CanJoinOtherPlayer(SimulatedPlayer player)
        {
            // CanJoinFriend looks at the game that is active on this thread.
            SwitchToPlayer(player);
            return player.CanJoinFriend;
        }
    }

    public void Dispose()
    {
        foreach (var player in _players) player.Dispose();
        _service.Dispose();
    }
}
