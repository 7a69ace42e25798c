namespace Career;

/// <summary>Server functions for weekly leagues and other leaderboards.</summary>
public interface ILeaderboardFunctions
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

public class EndSeasonResults
{
    public EndSeasonRewardsStatus RewardsToCollect;
    public string PlayerLeagueTier = "";
    public int PlayerLeaguePosition, PlayerGlobalPosition, PlayerFriendsPosition, LeaguePlayerCount, GlobalPlayerCount;
}

public class EndSeasonCosmeticRewards
{
    public string PlayerLeagueTier = "";
    public string[] Mottos = [], Logos = [], LogoBackgrounds = [], Banners = [];
    public int[] Liveries = [];
    public PlayerRewardResult? Currencies, CurrenciesDelta;
}

public class LeaderboardPlayerInfo
{
    public string PlayfabID = "";
    public int Wins, Races, Podiums, TotalPlacements, TournamentsWon, TournamentsBestPlacement, Tier, LiveryID;
    public Dictionary<string, string> Cosmetics = [];
    public string Driver1 = "", Driver2 = "";
    public List<TournamentDay> TournamentPts = [];
    public VIPStatus VIPStatus = VIPStatus.NotVIP;

    public class TournamentDay
    {
        public int Day, Val;
    }
}
