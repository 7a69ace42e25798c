namespace Career;

/// <summary>Server functions for joining championships and for promotion.</summary>
public interface IChampionshipFunctions
{
    PlayfabPlayerChampionshipResult Championship_JoinInitialSeries();
    PlayfabPlayerChampionshipResult Championship_JoinChampionship(RequestJoinChampionship request);
    PlayfabPlayerChampionshipResult Championship_GetJoinChampionshipInterview();
    PlayfabPlayerChampionshipResult Championship_JoinPostTutorialChampionship();
}

public class RequestJoinChampionship : RequestBase
{
    public int ChampionshipID;
}

public class PlayfabPlayerChampionshipResult
{
    public PlayerChampionshipData? Data;
    public List<ItemInstance> Items = [];
    public PartsData? CarParts;
    public int? RankPoints;
    public DilemmaToRun? Interview;
    public CustomEngine? CustomEngine;
    /// <summary>The player's new balances of instant research and money.</summary>
    public int? IR, MN;
}
