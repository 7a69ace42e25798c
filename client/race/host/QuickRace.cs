using Career;

public enum QuickRaceWeather { Any, Dry, Rain }

/// <summary>
/// A single race on any circuit and of any length, against generated teams. It costs nothing and brings neither
/// rewards nor points. It runs through the same steps as a race of the career.
/// </summary>
public sealed record QuickRace(
    int Circuit,
    int Layout = 0,
    int LapCount = 5,
    QuickRaceWeather Weather = QuickRaceWeather.Any)
{
    public const RaceSessionLength Length = RaceSessionLength.Medium;
    public const int MaxLaps = 25;

    /// <summary>The ID of the rules for quick races: three dry compounds, pit stops and a virtual safety car.</summary>
    public const int Ruleset = 3;

    /// <param name="circuit">The circuit's number or name.</param>
    /// <exception cref="InvalidDataException">There is no such circuit.</exception>
    public static QuickRace At(string circuit, int laps, QuickRaceWeather weather) =>
        new((int)CircuitNames.FindCircuit(circuit), 0, laps, weather);

    public int Seed => _seed ??= Services.Current.RaceRandom.Next();
    private int? _seed;

    /// <summary>
    /// The number of the weather curve with the wettest track at the start. It is used if the player chooses rain.
    /// </summary>
    public int WettestWeatherCurveIndex => _wettestWeatherCurveIndex ??= Enumerable
        .Range(0, RaceBalancingValues.WeatherCurveNames.Count)
        .MaxBy(curve => LocalRedisCache.ReadWeatherCurve(curve).trackWaterCurve.Evaluate(0));
    private int? _wettestWeatherCurveIndex;

    /// <summary>
    /// The balancing values for a race with this number of laps: those of the session, and those of the tyres.
    /// </summary>
    public (byte[] Session, byte[] Tyres) GetBalanceData()
    {
        var design = RaceBalancingValues
            .CreateSimulationConfig(new((ECircuit)Circuit, Layout, Length) { Laps = LapCount }).simulationDesignData;
        return (design.sessionLengthDesignData!, design.trackTyresDesignData!);
    }

    public IRaceTeamSource CreateTeamSource() => new GeneratedRaceTeamSource(Seed);

    /// <summary>Starts the quick race: leaves the home screen and prepares the grid.</summary>
    public void Start()
    {
        Game.instance.popupNotificationQueue.RequeueShownNotification();
        UIManager.instance.dialogBoxManager.HideAll(false);
        Game.instance.localSimManager.nextQuickRace = this;
        Game.instance.stateManager.SetState(EGameState.LocalSimMatchmakingState,
            GameStateManager.StateChangeType.CheckForFadedScreenChange, true);
    }
}

/// <summary>
/// The teams of a quick race: ten generated ones, with the names
/// of the computer teams. The player gets one of average strength.
/// </summary>
public sealed class GeneratedRaceTeamSource(int seed) : IRaceTeamSource
{
    private const int AverageStrengthTeamIndex = 4;

    private readonly MSG_Wrapper_SetupTeamsConfig _teams = new TeamGenerator(seed).Create(new());
    private readonly List<string> _teamIDs = [];

    public IReadOnlyList<string> GetOpponentTeamIDs() =>
        [.. ComputerTeams.Ids(Math.Max(0, Game.instance.player.playerChampionshipData.currentChampionshipID))];

    public void FetchTeamsForQualifying(List<string> teams, Action<List<PrepareTeamData>> onReply,
        Action<string> onFailure)
    {
        _teamIDs.Clear();
        _teamIDs.AddRange(teams.Skip(1));
        _teamIDs.Insert(AverageStrengthTeamIndex, teams[0]);
        ReplyLater(() => onReply([
            .. teams.Select(id => new PrepareTeamData
            {
                PlayFabId = id, Car1QPower = Grid(id).car1QualifyingPower, Car2QPower = Grid(id).car2QualifyingPower,
            })
        ]));
    }

    public void FetchTeamStatsForSimulation(List<SimStatsPlayerEntry> teams, Action<string> onReply,
        Action<string> onFailure) => ReplyLater(() =>
    {
        var teamStats = Json.Read<PlayFabTeamStats.JsonEntry[]>(_teams.playersJsonData);
        onReply(Json.Write(teams.Select(team => new PlayFabTeamStats.JsonEntry
        {
            id = team.id,
            B = team.isBot,
            RaceDeck = team.isBot
                ? teamStats[_teamIDs.IndexOf(team.id)].RaceDeck
                : ApplyPlayerStatsToTeamJson(teamStats[_teamIDs.IndexOf(team.id)].RaceDeck),
        }).ToArray()));
    });

    /// <summary>
    /// Gives the player's cars the engine modes, reliability, fuel efficiency and traits from
    /// his career, because the race display reads these values from the career, too.
    /// </summary>
    private static string ApplyPlayerStatsToTeamJson(string deck)
    {
        var stats = Json.Read<TeamRaceStats>(deck);
        var own = Game.instance.player.team.carsAndBonuses.GetCarAndDriverRatings(0);
        (stats.Car1Stats.EM, stats.Car2Stats.EM) = (own.Car1Stats.EM, own.Car2Stats.EM);
        (stats.Car1Stats.REL, stats.Car2Stats.REL) = (own.Car1Stats.REL, own.Car2Stats.REL);
        (stats.Car1Stats.FE, stats.Car2Stats.FE) = (own.Car1Stats.FE, own.Car2Stats.FE);
        stats.Car1Traits = own.Car1Traits;
        stats.Car2Traits = own.Car2Traits;
        return Json.Write(stats);
    }

    public void FetchGrid(PlayfabQualifyingRequest request, Action<List<PlayfabQualifyingPlayerResult>> onReply,
        Action<string> onFailure) =>
        ReplyLater(() => onReply([
            .. request.players.SelectMany(player => new PlayfabQualifyingPlayerResult[]
            {
                new()
                {
                    playfabID = player.playfabID, carID = 1,
                    QPower = (short)(Grid(player.playfabID).car1QualifyingPower
                        + TutorialRaceTeamSource.GetTyreQualifyingPower(player, 0)),
                    gridPos = Grid(player.playfabID).car1QualifyingPosition
                },
                new()
                {
                    playfabID = player.playfabID, carID = 2,
                    QPower = (short)(Grid(player.playfabID).car2QualifyingPower
                        + TutorialRaceTeamSource.GetTyreQualifyingPower(player, 1)),
                    gridPos = Grid(player.playfabID).car2QualifyingPosition
                },
            })
        ]));

    private RSPPlayerQualifyingData Grid(string id) => _teams.qualifyingResults[_teamIDs.IndexOf(id)];

    private static void ReplyLater(Action sendReply) => MainThread.Post(sendReply);
}
