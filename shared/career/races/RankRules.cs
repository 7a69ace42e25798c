namespace Career;

/// <summary>The ranks of the top tier, each with a championship of its own.</summary>
public static class RankRules
{
    /// <returns>The highest rank whose threshold the points exceed; -1 when they exceed none.</returns>
    public static int RankAt(List<RankData> ranks, int points) => ranks.FindLastIndex(rank => rank.Threshold < points);

    /// <summary>The points that reach a rank: its threshold has to be passed.</summary>
    public static int Start(this RankData rank) => rank.Threshold + 1;

    /// <summary>What a player is paid for rising out of a rank; 0 if he had risen out of it before and fallen back.</summary>
    public static int Bonus(PlayerChampionshipData progress, ChampionshipData from, ChampionshipData to) =>
        to.ID > progress.Championship && !progress.ChampionshipPoints.ContainsKey(to.IDString) ? from.PromotionBonus : 0;
}
