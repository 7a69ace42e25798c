namespace Career;

/// <summary>The way up the ladder.</summary>
public interface IChampionshipFunctions
{
    PlayfabPlayerChampionshipResult Championship_JoinInitialSeries();
    PlayfabPlayerChampionshipResult Championship_JoinChampionship(RequestJoinChampionship request);
    PlayfabPlayerChampionshipResult Championship_GetJoinChampionshipInterview();
    PlayfabPlayerChampionshipResult Championship_JoinPostTutorialChampionship();
}

public class RequestJoinChampionship : RequestBase { public int ChampionshipID; }
