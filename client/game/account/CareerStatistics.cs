using Career;

/// <summary>One of the career's statistics, its progress to the next level, and what that level unlocks.</summary>
/// <param name="Level">
/// The level that the player is working on, counted from 1; the last one when all are reached.
/// </param>
public sealed record StatRewardData(
    CareerStat Stat,
    string Name,
    string Sign,
    int Level,
    int Progress,
    int Target,
    string Reward,
    bool Ready,
    bool Completed);

/// <summary>The statistics of a career, and the cosmetics that they unlock.</summary>
public static class CareerStatistics
{
    private static readonly (string Name, string Sign)[] StatNamesAndIcons =
    [
        (Texts.CareerWins, "trophy"),
        (Texts.CareerPodiums, "podium"),
        (Texts.CareerPoles, "stopwatch"),
        (Texts.CareerPoints, "star"),
        (Texts.CareerMoneySpent, "cash"),
        (Texts.CareerPitStops, "pit"),
        (Texts.CareerPartsBuilt, "gearbox"),
        (Texts.CareerRaces, "flag"),
    ];

    private static PlayerRank Rank => Game.instance.playerRank;

    /// <summary>The average place, counted from 1; also 1 before the first race.</summary>
    public static float AveragePlace => Rank is { numTotalRaces: > 0, totalPlacements: > 0 } rank
        ? rank.totalPlacements / (float)rank.numTotalRaces + 1
        : 1;

    public static int GetStatByEnum(CareerStat stat) => stat switch
    {
        CareerStat.Wins => Rank.wins,
        CareerStat.Podiums => Rank.podiums,
        CareerStat.PolePositions => Rank.polePositions,
        CareerStat.Points => Rank.points,
        CareerStat.MoneySpent => Rank.moneySpent,
        CareerStat.Pitstops => Rank.pitstops,
        CareerStat.PartsBuilt => Rank.partsBuilt,
        CareerStat.Races => Rank.numTotalRaces,
        _ => throw new ArgumentOutOfRangeException(nameof(stat), $"Stat value {stat} has not been implemented"),
    };

    public static string GetStatName(CareerStat stat) => Localisation.Localise(StatNamesAndIcons[(int)stat].Name);

    public static StatRewardData GetStatReward(CareerStat stat)
    {
        var levels = GetRewardLevels(stat);
        var reachedLevel = Game.instance.userDataManager.achievementLevels.GetLevelByStat(stat);
        var value = GetStatByEnum(stat);
        var next = levels.ElementAtOrDefault(reachedLevel);
        return new(stat, StatNamesAndIcons[(int)stat].Name, StatNamesAndIcons[(int)stat].Sign,
            Math.Min(levels.Length, reachedLevel + 1), value, next?.amount ?? 0,
            next == null ? "" : GetCosmeticTypeName((CosmeticType)next.rewardType),
            next != null && value >= next.amount, next == null);
    }

    /// <summary>
    /// Gets the current statistics from the backend. If that fails, it
    /// only logs a warning, and <paramref name="then"/> isn't called.
    /// </summary>
    public static void Refresh(Action then)
    {
        var statistics = Game.instance.userStatisticsManager;
        statistics.RefreshPlayerStatistics(() =>
        {
            statistics.ParseStatisticsData();
            then();
        }, error => Debug.LogWarning($"{error}"));
    }

    /// <summary>How many statistics have reached a level whose reward hasn't been collected.</summary>
    public static int GetAchievementsToLevelUp()
    {
        var ready = 0;
        for (var stat = CareerStat.Wins; stat < CareerStat.Count; stat++)
            if (GetStatReward(stat).Ready)
                ready++;
        return ready;
    }

    /// <summary>
    /// What a player has to do to unlock a cosmetic item; empty if the item isn't a reward for career statistics.
    /// </summary>
    public static string GetUnlockCondition(CosmeticType type, string id) =>
        Game.instance.player.careerRewards.GetCosmeticUnlocks(type)?.unlocks
            .Find(unlock => unlock.cosmeticID.ToString() == id) is { } unlock
            ? $"{Localisation.Localise(Texts.UnlockedBy)}\n{Localisation.Pair(GetStatName(unlock.statType), Amount(unlock.statType, unlock.amount))}"
            : "";

    /// <summary>Formats a statistic's value. Amounts of money are in thousands.</summary>
    public static string Amount(CareerStat stat, int value) =>
        stat == CareerStat.MoneySpent ? GameUtility.Money(value) : $"{value:N0}";

    public static string GetCosmeticTypeName(CosmeticType type) => type switch
    {
        CosmeticType.logo => Texts.Logo,
        CosmeticType.logobackground => Texts.LogoBackground,
        CosmeticType.banner => Texts.Banner,
        CosmeticType.motto => Texts.Motto,
        _ => Texts.Livery,
    };

    private static StatReward[] GetRewardLevels(CareerStat stat) =>
        Game.instance.player.careerRewards.GetAchievementRewardsByStat(stat)?.levelRewards ?? [];
}
