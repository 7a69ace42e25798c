namespace Career;

/// <summary>How far a pass has been driven, and what a player gets from its levels.</summary>
public static class SeasonPassRules
{
    public static bool IsReached(SeasonPassDataEntry pass, int races, int level) =>
        level >= 0 && level < Math.Min(pass.levels, pass.levelupTotalValues.Length) && races >= pass.levelupTotalValues[level];

    /// <summary>How many levels have been reached, the races since the last one, and how many the next one takes.</summary>
    public static (int Reached, int Progress, int Need) Progress(SeasonPassDataEntry pass, int races)
    {
        var reached = pass.levelupTotalValues.TakeWhile(total => total <= races).Count();
        if (reached < pass.levelupValues.Length) return (reached, races - pass.levelupTotalValues.ElementAtOrDefault(Math.Max(reached - 1, 0)), pass.levelupValues[reached]);
        var last = pass.levelupValues.LastOrDefault();
        return (reached, last, last);
    }

    /// <summary>The first reward of a level that is for players of this series and class.</summary>
    public static SeasonPassReward? For(SeasonPassReward[] rewards, int series, int championshipClass) =>
        Array.Find(rewards, reward => !reward.hasRequirements || (series >= reward.minSeries && championshipClass >= reward.minClass));
}
