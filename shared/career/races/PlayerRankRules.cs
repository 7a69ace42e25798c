namespace Career;

/// <summary>The rules for ranks in the top series. Each rank has its own championship.</summary>
public static class PlayerRankRules
{
    /// <returns>The highest rank whose threshold the points exceed; -1 when they exceed none.</returns>
    public static int FindRankIndex(List<RankData> ranks, int points) =>
        ranks.FindLastIndex(rank => rank.Threshold < points);

    /// <summary>
    /// The lowest number of points with which a player has this rank. It is one higher than the rank's threshold.
    /// </summary>
    public static int Start(this RankData rank) => rank.Threshold + 1;

    /// <summary>The bonus for promotion out of a rank; 0 if the player has already left it before.</summary>
    public static int GetPromotionBonus(PlayerChampionshipData progress, ChampionshipData from, ChampionshipData to) =>
        to.ID > progress.Championship && !progress.ChampionshipPoints.ContainsKey(to.IDString)
            ? from.PromotionBonus
            : 0;
}
