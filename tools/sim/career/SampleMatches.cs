using Backend;
using Career;
using VLTShared;

namespace SimTool;

/// <summary>
/// Sets up races of every kind with the rules, circuits, weather and opponents that players meet there. The player's
/// own team is replaced by a reference team with the strength that is expected in the championship.
/// </summary>
public sealed class SampleMatches : IDisposable
{
    /// <summary>A Wednesday: on this day, a weekly event and a tournament are running.</summary>
    private static readonly DateTimeOffset FirstDay = new(2026, 3, 4, 18, 0, 0, TimeSpan.Zero);

    private readonly string _careerFolder = Directory.CreateTempSubdirectory("sample-matches-").FullName;
    private readonly GameClock _clock = new();
    private readonly EmbeddedBackend _backend;
    private readonly RaceCircuits _circuits = new(null);
    private readonly string _playerId;
    private RaceKind? _currentKind;

    public SampleMatches()
    {
        _clock.Hold(FirstDay);
        _backend = new(new BackendOptions(_careerFolder) { Clock = _clock, Seed = 1 });
        var playerId = "";
        _backend.Send(new LoginRequest(CareerRun.Login), reply => playerId = reply.PlayerId,
            error => throw new InvalidOperationException(error.ToString()));
        _backend.Update();
        _playerId = playerId;
    }

    public GameContent Content => _backend.Server.Content;

    /// <param name="ahead">How many points of performance the player's cars are above the middle of the field.</param>
    public SampleMatch Create(RaceKind kind, int ahead = 0)
    {
        if (kind != _currentKind) Enter(kind);
        _currentKind = kind;
        return _backend.Server.RunAs(_playerId, call =>
        {
            var criteria = new MatchCriteria(kind.Mode, kind.Series, kind.Championship, kind.Race);
            if (kind.Mode == GameModes.PlayWithFriends)
                criteria = criteria with { Lobby = ChooseFriendsRace(call.Random, kind.Series) };
            var (match, _) = new MatchSetupBuilder(_backend.Server, _circuits, criteria, [call]).Build("sample");
            var championship = kind.Championship >= 0 ? kind.Championship : call.CareerProgress.Championship;
            return new SampleMatch(_backend.Server, match, _playerId, championship, ahead);
        });
    }

    /// <summary>Moves the player to the series, and the time to the week in which the event is held.</summary>
    private void Enter(RaceKind kind)
    {
        _clock.Hold(FirstDay);
        while (kind.Event != 0 && WeeklyEvents.GetRunningEvent(_backend.Server)?.id != kind.Event)
            _clock.ShiftTime(TimeSpan.FromDays(7));
        _backend.Server.RunAs(_playerId, call =>
        {
            if (call.CareerProgress.Series != kind.Series) NewAccount.StartInSeries(call, kind.Series);
        });
    }

    /// <summary>A room's race against computer teams, in which each team has its own cars.</summary>
    private LobbyRace ChooseFriendsRace(Dice random, int series)
    {
        const int randomWeather = 2;
        var circuit = random.Pick(_circuits.ForFriends);
        var length = random.Next((int)RaceSessionLength.Long + 1);
        return new(new PWFRaceDetails().Setup(false, circuit.CircuitEnum, circuit.Layout, randomWeather, length),
            new()
            {
                friendsOnly = false, performanceEnabled = false,
                performanceNormalized = Content.Performance[series].FieldSpreadInSeconds
            });
    }

    public void Dispose()
    {
        _backend.Dispose();
        Directory.Delete(_careerFolder, recursive: true);
    }
}

/// <summary>
/// A race that can be run several times, with changed teams. The computer decides for all teams. Apart from that,
/// each counts as a player's team, so that an improvement helps each of them as much as it would help a player.
/// "Back to Front" is therefore a race of ten players, with a random grid. A single player starts between the slower
/// and the faster computer teams there, and gains about a quarter more from better cars and drivers.
/// </summary>
public sealed class SampleMatch
{
    private readonly GameServer _server;
    private readonly MatchSetup _setup;
    private readonly string[] _teamIds;

    public SampleMatch(GameServer server, MatchSetup setup, string playerId, int championshipId, int ahead)
    {
        _server = server;
        _setup = setup;
        _teamIds = Array.ConvertAll(setup.Teams, team => team.playerPlayfabID);
        Teams = Array.ConvertAll(Json.Read<PlayFabTeamStats.JsonEntry[]>(setup.TeamsJson),
            team => Json.Read<TeamRaceStats>(team.RaceDeck));
        var playerTeam = Array.IndexOf(_teamIds, playerId);
        Teams[playerTeam] = CreateReferenceTeam(Teams[(playerTeam + 1) % Teams.Length],
            server.Content.Championship(championshipId)!, ahead);
        // The backend recognises computer teams by the beginning of their IDs.
        foreach (var team in setup.Teams) team.playerPlayfabID = $"player-{team.playerPlayfabID}";
    }

    /// <summary>The stats of the ten teams.</summary>
    public TeamRaceStats[] Teams { get; }

    /// <summary>The team's ID in the career.</summary>
    public string GetTeamId(int team) => _teamIds[team];

    /// <summary>A team with the traits, pit stops and engines of another one, but with average cars and drivers.</summary>
    private static TeamRaceStats CreateReferenceTeam(TeamRaceStats otherTeam, ChampionshipData championship, int ahead)
    {
        var team = Json.Read<TeamRaceStats>(Json.Write(otherTeam));
        team.Car1Stats.PERF = team.Car2Stats.PERF =
            (championship.PerformanceMin + championship.PerformanceMax) / 2 + ahead;
        team.Driver1Stats = CreateDriver();
        team.Driver2Stats = CreateDriver();
        return team;

        TeamRaceStats.DriverRaceStats CreateDriver()
        {
            var rating = (championship.DriverOVRMin + championship.DriverOVRMax) / 2;
            return new() { OR = rating, OV = rating, DF = rating, SM = rating, SP = rating, QL = rating, RS = rating };
        }
    }

    /// <param name="change">Changes a team's stats for this run only. Gets the team and its index.</param>
    /// <returns>The places of each team's two cars.</returns>
    public (int Car1, int Car2)[] Run(Action<TeamRaceStats, int>? change = null)
    {
        var teams = Json.Read<TeamRaceStats[]>(Json.Write(Teams));
        for (var i = 0; i < teams.Length; i++) change?.Invoke(teams[i], i);
        var performanceRange = _server.Content.Performance[_setup.Criteria.Series].PerformanceRange;
        foreach (var car in teams.SelectMany(team => new[] { team.Car1Stats, team.Car2Stats }))
            car.PERF01 = RaceTeam.NormalisePerformance(car.PERF, performanceRange);
        _setup.QualifyingPowerByTeamAndCar = Array.ConvertAll(teams, team => new[]
        {
            CalculateQualifyingPower(team.Car1Stats, team.Driver1Stats!),
            CalculateQualifyingPower(team.Car2Stats, team.Driver2Stats!),
        });
        _setup.TeamsJson = Json.Write(teams.Select((team, i) => new PlayFabTeamStats.JsonEntry
            { id = _setup.Teams[i].playerPlayfabID, B = true, RaceDeck = Json.Write(team) }));
        var results = CareerRaceSimulator.Run(_server.Matches, _setup).Results;
        return Array.ConvertAll(_setup.Teams, team =>
        {
            var result = Array.Find(results, result => result.ID == team.playerPlayfabID)!;
            return (result.D1Pos, result.D2Pos);
        });
    }

    /// <summary>The points that the places of a team's two cars bring in a championship.</summary>
    public int GetPoints((int Car1, int Car2) places)
    {
        var table = _server.Content.Points(Career.GameEnums.PointsDistribution.All)!;
        return table.GetPoints(places.Car1) + table.GetPoints(places.Car2);
    }

    private static int CalculateQualifyingPower(TeamRaceStats.CarRaceStats car, TeamRaceStats.DriverRaceStats driver) =>
        (int)Math.Round(100 * car.PERF01) + driver.QL;
}
