using VLTShared;

namespace Career;

/// <summary>What a race needs of its teams.</summary>
public interface IRaceFunctions
{
    List<PrepareTeamData> Servers_GetAllMatchPlayerQualifyingStats(RequestGetAllMatchPlayerQualifyingStats request);
    List<PlayFabTeamStats.JsonEntry> Servers_GetAllMatchPlayersSimStats(RequestGetAllMatchPlayersSimStats request);
    List<PlayfabQualifyingPlayerResult> Qualifying_GetQualifyingResults(PlayfabQualifyingRequest request);
    List<OpponentData> RaceSetup_FetchAllOpponentData(RequestFetchOpponentDecks request);
}

public class RequestGetAllMatchPlayerQualifyingStats : RequestBase
{
    public List<string> players = [];
    public int rulesetID;
}
public class RequestGetAllMatchPlayersSimStats : RequestBase
{
    public List<SimStatsPlayerEntry> players = [];
    public int rulesetID;
}
public class RequestFetchOpponentDecks : RequestBase { public List<string> PlayFabIds = []; public bool isEvent; }
