namespace Career;

/// <summary>The prizes of the tournament.</summary>
public interface ITournamentFunctions
{
    EndTournamentResults Tournament_GetResults();
    TournamentReward Tournament_CollectRewards(RequestCollectEndSeasonLeaderboardRewards request);
}
