namespace Career;

/// <summary>The weekly leagues, and what boards tell of a player.</summary>
public interface IBoardFunctions
{
    EndSeasonResults Season_GetResults(RequestCollectEndSeasonLeaderboardRewards request);
    EndSeasonCosmeticRewards Season_CollectRewards(RequestCollectEndSeasonLeaderboardRewards request);
    LeaderboardPlayerInfo Leaderboards_GetPlayerInfo(RequestPlayerLeaderboardInfo request);
}

public class RequestCollectEndSeasonLeaderboardRewards : RequestBase
{
    public int PlayerFriendsPosition, PlayerFriendsScore, PlayerFriendsLeaderboardVersion;
}
public class RequestPlayerLeaderboardInfo : RequestBase
{
    public string playfabID = "";
    public bool isTournament;
    public int tournamentID;
}
