namespace Career;

/// <summary>The rules of the season pass: progress by races, and the rewards of its levels.</summary>
public static class SeasonPassRules
{
    public static bool IsLevelReached(SeasonPassDataEntry seasonPass, int raceCount, int level) =>
        level >= 0 && level < Math.Min(seasonPass.levels, seasonPass.levelupTotalValues.Length)
        && raceCount >= seasonPass.levelupTotalValues[level];

    /// <summary>
    /// Returns how many levels the player has reached, how many
    /// races he has driven since, and how many the next level takes.
    /// </summary>
    public static (int Reached, int Progress, int Need) GetLevelProgress(SeasonPassDataEntry seasonPass, int raceCount)
    {
        var reachedLevelCount = seasonPass.levelupTotalValues.TakeWhile(total => total <= raceCount).Count();
        if (reachedLevelCount < seasonPass.levelupValues.Length)
            return (reachedLevelCount,
                raceCount - seasonPass.levelupTotalValues.ElementAtOrDefault(Math.Max(reachedLevelCount - 1, 0)),
                seasonPass.levelupValues[reachedLevelCount]);
        var racesNeededForLastLevel = seasonPass.levelupValues.LastOrDefault();
        return (reachedLevelCount, racesNeededForLastLevel, racesNeededForLastLevel);
    }

    /// <summary>
    /// Finds the player's reward for a level of the season pass:
    /// the first in the list that is open to his series and class.
    /// </summary>
    public static SeasonPassReward? FindReward(SeasonPassReward[] rewards, int series, int championshipClass) =>
        Array.Find(rewards,
            reward => !reward.hasRequirements || (series >= reward.minSeries && championshipClass >= reward.minClass));
}
