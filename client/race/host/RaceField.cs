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
    public const string Servers_GetAllMatchPlayersSimStats = "Servers_GetAllMatchPlayersSimStats_2024.1.0";
    public const string Servers_GetAllMatchPlayerQualifyingStats = "Servers_GetAllMatchPlayerQualifyingStats_2024.1.0";
    public const string Qualifying_GetQualifyingResults = "Qualifying_GetQualifyingResults_2024.1.0";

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
        Ask(Servers_GetAllMatchPlayerQualifyingStats, new RequestGetAllMatchPlayerQualifyingStats { players = teams }, onReply, onFailure);
    }

    public void FetchSimStats(List<SimStatsPlayerEntry> teams, Action<string> onReply, Action<string> onFailure) => PlayFabUtils.ExecuteCloudScript(
        Servers_GetAllMatchPlayersSimStats, new RequestGetAllMatchPlayersSimStats { players = teams }, reply =>
        {
            // The simulation reads the text itself; here it only has to be one.
            if (PlayFabUtils.TryDeserializeCloudScriptResult<List<PlayFabTeamStats.JsonEntry>>(reply, out _)) onReply(reply.FunctionResult!);
            else onFailure($"{Servers_GetAllMatchPlayersSimStats} was refused.");
        }, error => Refuse(error, onFailure));

    public void FetchGrid(PlayfabQualifyingRequest request, Action<List<PlayfabQualifyingPlayerResult>> onReply, Action<string> onFailure) =>
        Ask(Qualifying_GetQualifyingResults, request, onReply, onFailure);

    private static void Ask<TRequest, TReply>(string function, TRequest request, Action<TReply> onReply, Action<string> onFailure)
        where TRequest : RequestBase => PlayFabUtils.ExecuteCloudScript(function, request, reply =>
        {
            if (PlayFabUtils.TryDeserializeCloudScriptResult<TReply>(reply, out var result)) onReply(result);
            else onFailure($"{function} was refused.");
        }, error => Refuse(error, onFailure));

    private static void Refuse(BackendError error, Action<string> onFailure)
    {
        PlayFabUtils.OnErrorCallback(error);
        onFailure(error.Message);
    }
}
