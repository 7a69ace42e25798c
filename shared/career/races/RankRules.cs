namespace Career;

/// <summary>The ranks of the top tier, each with a championship of its own.</summary>
public static class RankRules
{
    /// <summary>What the rise out of a rank pays. Whoever falls and rises again has had it.</summary>
    public static int Bonus(PlayerChampionshipData place, ChampionshipData from, ChampionshipData to) =>
        to.ID > from.ID && !place.ChampionshipPoints.ContainsKey(to.IDString) ? from.PromotionBonus : 0;
}
