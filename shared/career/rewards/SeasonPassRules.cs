namespace Career;

/// <summary>The rules of the season pass: progress by races, and the rewards of its levels.</summary>
public static class SeasonPassRules
{
    public static bool IsLevelReached(SeasonPassDataEntry pass, int races, int level) =>
        level >= 0 && level < Math.Min(pass.levels, pass.levelupTotalValues.Length) && races >= pass.levelupTotalValues[level];

    /// <summary>
    /// Returns how many levels the player has reached, how many
    /// races he has driven since, and how many the next level takes.
    /// </summary>
    public static (int Reached, int Progress, int Need) GetProgress(SeasonPassDataEntry pass, int races)
    {
        var reachedLevelCount = pass.levelupTotalValues.TakeWhile(total => total <= races).Count();
        if (reachedLevelCount < pass.levelupValues.Length) return (reachedLevelCount, races - pass.levelupTotalValues.ElementAtOrDefault(Math.Max(reachedLevelCount - 1, 0)), pass.levelupValues[reachedLevelCount]);
        var last = pass.levelupValues.LastOrDefault();
        return (reachedLevelCount, last, last);
    }

    /// <summary>
    /// Finds the player's reward for a level of the season pass:
    /// the first in the list that is open to his series and class.
    /// </summary>
    public static SeasonPassReward? FindReward(SeasonPassReward[] rewards, int series, int championshipClass) =>
        Array.Find(rewards, reward => !reward.hasRequirements || (series >= reward.minSeries && championshipClass >= reward.minClass));
}
