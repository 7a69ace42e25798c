using Career;

/// <summary>
/// The opponents in the tutorial races for new players. The teams
/// come from the configuration; the grid is worked out in this class.
/// </summary>
public sealed class TutorialRaceTeamSource : IRaceTeamSource
{
    private readonly List<TutorialSimTeamData> _teams =
        Game.instance.titleDataManager.GetTutorialSimTeams(Game.instance.tutorialManager.sessionTutorialId);
    private readonly List<(string Id, TeamRaceStats Stats)> _teamStats = [];

    private static GameContent Content => Game.instance.titleDataManager.careerBalancingTables;

    public bool ShouldSkipOpponentShuffle => true;
    public IReadOnlyList<string> GetOpponentTeamIDs() => [.. _teams.Select((_, i) => $"{i + 1}")];

    /// <summary>
    /// Sets up the teams, with a provisional grid in the order of the
    /// list. The final grid is worked out when the tyres are chosen.
    /// </summary>
    public void SetupTeams(RSPPlayerData[] records)
    {
        Game.instance.teamManager.SetupTeams(_teams);
        Game.instance.teamManager.SetupQualifyingDataByIndex([
            .. _teamStats.Select((team, i) => new RSPPlayerQualifyingData
            {
                playerPlayfabID = team.Id,
                playerTeamIndex = (short)i,
                car1QualifyingPosition = (short)(2 * i + 1),
                car2QualifyingPosition = (short)(2 * i + 2),
                car1QualifyingPower = (short)TutorialRaceSetup.GetQualifyingPower(team.Stats, 0),
                car2QualifyingPower = (short)TutorialRaceSetup.GetQualifyingPower(team.Stats, 1),
            })
        ]);
    }

    public void FetchTeamsForQualifying(List<string> teams, Action<List<PrepareTeamData>> onReply,
        Action<string> onFailure)
    {
        var own = TutorialRaceSetup.GetPlayerTeamPerformance(Content, Game.instance.player.team.carsAndBonuses,
            Game.instance.titleDataManager.balanceDataTable.tutorialSimPlayerPerformance);
        _teamStats.AddRange(teams.Select((id, i) =>
            (id, i == 0 ? own : TutorialRaceSetup.GetOpponentTeamPerformance(Content, _teams[i - 1]))));
        MainThread.Post(() => onReply([
            .. _teamStats.Select(team => new PrepareTeamData
            {
                PlayFabId = team.Id,
                Car1QPower = TutorialRaceSetup.GetQualifyingPower(team.Stats, 0),
                Car2QPower = TutorialRaceSetup.GetQualifyingPower(team.Stats, 1),
            })
        ]));
    }

    public void FetchTeamStatsForSimulation(List<SimStatsPlayerEntry> teams, Action<string> onReply,
        Action<string> onFailure) => MainThread.Post(() =>
        onReply(Json.Write(_teamStats.Select((team, i) => new PlayFabTeamStats.JsonEntry
            { id = team.Id, B = i > 0, RaceDeck = Json.Write(team.Stats) }).ToArray())));

    public void FetchGrid(PlayfabQualifyingRequest request, Action<List<PlayfabQualifyingPlayerResult>> onReply,
        Action<string> onFailure) =>
        MainThread.Post(() => onReply(TutorialRaceSetup.Qualify(_teamStats,
            (id, car) => GetTyreQualifyingPower(Array.Find(request.players, player => player.playfabID == id), car))));

    /// <summary>
    /// The qualifying power that the tyres of a team's first or second car add. If no tyres have been
    /// chosen for the car, as for all opponents, counts the first dry compound that the circuit offers.
    /// </summary>
    internal static int GetTyreQualifyingPower(PlayfabQualifyingPlayerData? team, int car)
    {
        var tyre = (car == 0 ? team?.tyreA : team?.tyreB) ?? 0;
        return Game.instance.sessionManager.GetTyreQualifyingBoost(TyreSet.GetTyreCompound((TyreOption)tyre));
    }
}
