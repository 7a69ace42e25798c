namespace Career;

/// <summary>
/// Decides what a player has unlocked, by his series and the highest class that he has reached in it.
/// </summary>
public static class Unlocks
{
    /// <summary>
    /// Whether the player has completed the class that unlocks an item. He has completed all classes of
    /// earlier series. In his current series, he has completed the classes below the highest one that he has reached.
    /// </summary>
    public static bool IsItemUnlocked(int requiredSeries, int requiredChampionshipClass, int series,
        int highestClass) =>
        requiredSeries < series || (requiredSeries == series && highestClass < requiredChampionshipClass);

    public static bool IsItemUnlocked(BalanceData card, int series, int highestClass) => !card.Removed
        && (card is EngineBalanceData
            ? card.UnlockSeries <= series
            : IsItemUnlocked(card.UnlockSeries, card.UnlockClass, series, highestClass));

    /// <summary>
    /// The highest class that a player has reached. If he hasn't
    /// accepted a promotion yet, it is one above his current class.
    /// </summary>
    public static int GetReachedChampionshipClass(this PlayerChampionshipData progress, GameContent content)
    {
        var lowestClass = (int)(content.Series(progress.Series)?.LowestClass ?? ChampionshipData.ChampionshipClass.A);
        if (!progress.HasJoinedSeries || content.Championship(progress.Championship) is not { } championship)
            return lowestClass;
        return (int)championship.Class - (progress.Promoted ? 1 : 0);
    }

    public static bool IsItemUnlocked(this PlayerChampionshipData progress, GameContent content, BalanceData card) =>
        IsItemUnlocked(card, progress.Series, progress.GetReachedChampionshipClass(content));

    public static bool IsItemUnlocked(this PlayerChampionshipData progress, GameContent content, int series,
        int requiredChampionshipClass) =>
        IsItemUnlocked(series, requiredChampionshipClass, progress.Series,
            progress.GetReachedChampionshipClass(content));

    /// <summary>
    /// Whether the player can join this championship. It has to belong to his series and to the highest class that
    /// he has reached there. Until he is promoted, he can't change to another championship of the same class.
    /// </summary>
    public static bool CanJoin(this PlayerChampionshipData progress, GameContent content,
        ChampionshipData championship) =>
        content.Series(progress.Series)?.Championships.Contains(championship.ID) == true
        && (int)championship.Class == progress.GetReachedChampionshipClass(content)
        && (!progress.HasJoinedSeries || progress.Promoted || championship.ID == progress.Championship);
}
