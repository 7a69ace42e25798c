using Career;

/// <summary>Where the teams of a local race come from. Answers arrive on a later frame.</summary>
public interface ILocalRaceField
{
    /// <returns>None when nobody is there to race against.</returns>
    IReadOnlyList<string>? GetOpponents();

    /// <summary>They stand in the order in which they race; others are mixed.</summary>
    bool IsOrdered => false;

    /// <summary>Makes the teams of the race.</summary>
    void SetupTeams(RSPPlayerData[] records) => Game.instance.teamManager.SetupTeams(records);

    void FetchQualifyingPowers(List<string> teams, Action<List<PrepareTeamData>> onReply, Action<string> onFailure);

    /// <summary>The teams as the simulation reads them, as JSON.</summary>
    void FetchSimStats(List<SimStatsPlayerEntry> teams, Action<string> onReply, Action<string> onFailure);

    void FetchGrid(PlayfabQualifyingRequest request, Action<List<PlayfabQualifyingPlayerResult>> onReply, Action<string> onFailure);
}

/// <summary>The career's field: the backend knows who is how good, and rolls the grid.</summary>
public sealed class BackendRaceField : ILocalRaceField
{
    public IReadOnlyList<string>? GetOpponents()
    {
        var place = Game.instance.player.playerChampionshipData;
        // In the trial races the teams of the first championship are the opponents.
        var championship = place.currentChampionship?.IsTutorialChampionship() == true ? place.currentSeries!.Championships[0] : place.currentChampionshipID;
        return Game.instance.titleDataManager.GetBotIds(place.currentSeriesID, championship);
    }

    public void FetchQualifyingPowers(List<string> teams, Action<List<PrepareTeamData>> onReply, Action<string> onFailure)
    {
        // The backend judges the team that it knows.
        Game.instance.player.team.SubmitTeamToPlayfab(false);
        Ask(server => server.Servers_GetAllMatchPlayerQualifyingStats(new() { players = teams }), onReply, onFailure);
    }

    public void FetchSimStats(List<SimStatsPlayerEntry> teams, Action<string> onReply, Action<string> onFailure) =>
        // The simulation reads it as text.
        Ask(server => server.Servers_GetAllMatchPlayersSimStats(new() { players = teams }), stats => onReply(Json.Write(stats)), onFailure);

    public void FetchGrid(PlayfabQualifyingRequest request, Action<List<PlayfabQualifyingPlayerResult>> onReply, Action<string> onFailure) =>
        Ask(server => server.Qualifying_GetQualifyingResults(request), onReply, onFailure);

    private static void Ask<TReply>(Func<IServerFunctions, TReply> function, Action<TReply> onReply, Action<string> onFailure) =>
        BackendCalls.Send(function, onReply, () => onFailure("The backend refused."), error: error =>
        {
            PlayFabUtils.OnErrorCallback(error);
            onFailure(error.Message);
        });
}
