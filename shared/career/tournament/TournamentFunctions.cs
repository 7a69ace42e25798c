namespace Career;

/// <summary>The prizes of the tournament.</summary>
public interface ITournamentFunctions
{
    EndTournamentResults Tournament_GetResults();
    TournamentReward Tournament_CollectRewards(RequestCollectEndSeasonLeaderboardRewards request);
}

public class EndTournamentResults { public EndSeasonRewardsStatus RewardsToCollect; public int PlayerTournamentPosition, TournamentPlayerCount; }

/// <summary>Currencies are the new balances, materials the new record.</summary>
public class TournamentReward : EndSeasonCosmeticRewards { public DevelopmentCurency? DevelopmentCurrency; }
