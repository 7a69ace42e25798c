namespace Career;

/// <summary>Server functions for the prizes of tournaments.</summary>
public interface ITournamentFunctions
{
    EndTournamentResults Tournament_GetResults();
    TournamentReward Tournament_CollectRewards(RequestCollectEndSeasonLeaderboardRewards request);
}

public class EndTournamentResults
{
    public EndSeasonRewardsStatus RewardsToCollect;
    public int PlayerTournamentPosition, TournamentPlayerCount;
}

/// <summary>The prizes of a tournament. Currencies and materials are given as new totals.</summary>
public class TournamentReward : EndSeasonCosmeticRewards
{
    public DevelopmentCurency? DevelopmentCurrency;
}
