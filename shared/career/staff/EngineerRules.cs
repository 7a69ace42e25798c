namespace Career;

public static class EngineerRules
{
    public static GameEnums.Rarity GetRarity(this Engineer engineer) => engineer.ovr switch
    {
        > 89 => GameEnums.Rarity.Legendary,
        > 79 => GameEnums.Rarity.Epic,
        > 69 => GameEnums.Rarity.Rare,
        > 59 => GameEnums.Rarity.Great,
        > 49 => GameEnums.Rarity.Uncommon,
        _ => GameEnums.Rarity.Common,
    };

    /// <summary>
    /// The duration of a tyre change in seconds, by the engineer's pit-stop stat and the headquarters bonuses.
    /// </summary>
    public static float GetPitStopTime(this EngineerBalanceData balance, Engineer? engineer, FrontendBonuses bonuses)
    {
        var skill = Math.Clamp((engineer?.pitstop ?? 0) / Engineer.MAX_STAT, 0, 1);
        var time = balance.maxPitTime + (balance.minEngineerPitTime - balance.maxPitTime) * skill;
        var savedTenthsOfSecond = bonuses.GetBonus(FrontendBonuses.Type.Faster_Pitstop);
        return savedTenthsOfSecond == 0 ? time : Math.Max(time - 0.1f * savedTenthsOfSecond, balance.minimumPitTime);
    }

    /// <summary>Converts the duration of a pit stop to a level from 0 for the slowest to 1 for the fastest.</summary>
    public static float GetPitStopTimeRating(this EngineerBalanceData balance, float time) =>
        balance.maxPitTime <= balance.minimumPitTime
            ? 0
            : 1 - Math.Clamp((time - balance.minimumPitTime) / (balance.maxPitTime - balance.minimumPitTime), 0, 1);
}
