using Career;

/// <summary>Provides the teams of a race on this machine. Its callbacks run on a later frame.</summary>
public interface IRaceTeamSource
{
    /// <returns>The ids of the opponents; null if there are none.</returns>
    IReadOnlyList<string>? GetOpponentTeamIDs();

    /// <summary>Whether the opponents keep their order; otherwise they are shuffled.</summary>
    bool ShouldSkipOpponentShuffle => false;

    void SetupTeams(RSPPlayerData[] records) => Game.instance.teamManager.SetupTeams(records);

    void FetchTeamsForQualifying(List<string> teams, Action<List<PrepareTeamData>> onReply, Action<string> onFailure);

    /// <summary>Fetches the teams' performance data as the JSON that the simulation reads.</summary>
    void FetchTeamStatsForSimulation(List<SimStatsPlayerEntry> teams, Action<string> onReply, Action<string> onFailure);

    void FetchGrid(PlayfabQualifyingRequest request, Action<List<PlayfabQualifyingPlayerResult>> onReply,
        Action<string> onFailure);
}

/// <summary>
/// The opponents in races of the career. The backend knows how strong they are, and works out the grid.
/// </summary>
public sealed class BackendRaceTeamSource : IRaceTeamSource
{
    public IReadOnlyList<string>? GetOpponentTeamIDs()
    {
        var progress = Game.instance.player.playerChampionshipData;
        // In the tutorial races, the opponents are the teams of the first championship.
        var championship = progress.currentChampionship?.IsTutorialChampionship() == true
            ? progress.currentSeries!.Championships[0]
            : progress.currentChampionshipID;
        return Game.instance.titleDataManager.GetBotIds(progress.currentSeriesID, championship);
    }

    public void FetchTeamsForQualifying(List<string> teams, Action<List<PrepareTeamData>> onReply,
        Action<string> onFailure)
    {
        // Submit the player's team before asking for the qualifying powers,
        // because the backend works them out from the team that it received last.
        Game.instance.player.team.SubmitTeamToPlayfab(false);
        CallBackend(server => server.Servers_GetAllMatchPlayerQualifyingStats(new() { players = teams }), onReply,
            onFailure);
    }

    public void FetchTeamStatsForSimulation(List<SimStatsPlayerEntry> teams, Action<string> onReply,
        Action<string> onFailure) =>
        // Convert the reply back to JSON, because the simulation reads the text.
        CallBackend(server => server.Servers_GetAllMatchPlayersSimStats(new() { players = teams }),
            stats => onReply(Json.Write(stats)), onFailure);

    public void FetchGrid(PlayfabQualifyingRequest request, Action<List<PlayfabQualifyingPlayerResult>> onReply,
        Action<string> onFailure) =>
        CallBackend(server => server.Qualifying_GetQualifyingResults(request), onReply, onFailure);

    private static void CallBackend<TReply>(Func<IServerFunctions, TReply> function, Action<TReply> onReply,
        Action<string> onFailure) =>
        BackendClient.Send(function, onReply, () => onFailure("The backend refused."), onError: error =>
        {
            PlayFabUtils.OnErrorCallback(error);
            onFailure(error.Message);
        });
}
