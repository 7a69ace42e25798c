using Career;

/// <summary>One of the career's counts on its way to the next level, and what that level gives.</summary>
/// <param name="Level">The one that is being earned, counted from 1; the last one in the end.</param>
public sealed record StatRewardData(CareerStat Stat, string Name, string Sign, int Level, int Progress, int Target, string Reward, bool Ready, bool Completed);

/// <summary>What a career adds up to, and the looks that it earns on the way.</summary>
public static class CareerCounts
{
    private static readonly (string Name, string Sign)[] Faces =
    [
        (Texts.CareerWins, "trophy"), (Texts.CareerPodiums, "podium"), (Texts.CareerPoles, "stopwatch"), (Texts.CareerPoints, "star"),
        (Texts.CareerMoneySpent, "cash"), (Texts.CareerPitStops, "pit"), (Texts.CareerPartsBuilt, "gearbox"), (Texts.CareerRaces, "flag"),
    ];

    private static PlayerRank Rank => Game.instance.playerRank;

    /// <summary>Placements are counted from 0. Who hasn't raced yet stands first.</summary>
    public static float AverageFinish => Rank is { numTotalRaces: > 0, totalPlacements: > 0 } rank ? rank.totalPlacements / (float)rank.numTotalRaces + 1 : 1;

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

    public static string NameOf(CareerStat stat) => Localisation.Localise(Faces[(int)stat].Name);

    public static StatRewardData Of(CareerStat stat)
    {
        var levels = LevelsOf(stat);
        var (reached, value) = (Game.instance.userDataManager.achievementLevels.GetLevelByStat(stat), GetStatByEnum(stat));
        var next = levels.ElementAtOrDefault(reached);
        return new(stat, Faces[(int)stat].Name, Faces[(int)stat].Sign, Math.Min(levels.Length, reached + 1), value, next?.amount ?? 0,
            next == null ? "" : KindName((CosmeticType)next.rewardType), next != null && value >= next.amount, next == null);
    }

    /// <summary>Asks the backend how everything stands. Nobody waits for it, so it may fail.</summary>
    public static void Refresh(Action then)
    {
        var statistics = Game.instance.userStatisticsManager;
        statistics.RefreshPlayerStatistics(() =>
        {
            statistics.ParseStatisticsData();
            then();
        }, error => Debug.LogWarning($"{error}"));
    }

    /// <summary>How many counts have reached a level that has not been collected.</summary>
    public static int GetAchievementsToLevelUp()
    {
        var ready = 0;
        for (var stat = CareerStat.Wins; stat < CareerStat.Count; stat++)
            if (Of(stat).Ready) ready++;
        return ready;
    }

    /// <summary>What has to be done for a look; empty when a career doesn't bring it.</summary>
    public static string HowToEarn(CosmeticType type, string id) =>
        Game.instance.player.careerRewards.GetCosmeticUnlocks(type)?.unlocks.Find(unlock => unlock.cosmeticID.ToString() == id) is { } unlock
            ? $"{Localisation.Localise(Texts.UnlockedBy)}\n{Localisation.Pair(NameOf(unlock.statType), Amount(unlock.statType, unlock.amount))}" : "";

    /// <summary>Money counts in thousands.</summary>
    public static string Amount(CareerStat stat, int value) => stat == CareerStat.MoneySpent ? GameUtility.Money(value) : $"{value:N0}";

    public static string KindName(CosmeticType type) => type switch
    {
        CosmeticType.logo => Texts.Logo,
        CosmeticType.logobackground => Texts.LogoBackground,
        CosmeticType.banner => Texts.Banner,
        CosmeticType.motto => Texts.Motto,
        _ => Texts.Livery,
    };

    private static StatReward[] LevelsOf(CareerStat stat) => Game.instance.player.careerRewards.GetAchievementRewardsByStat(stat)?.levelRewards ?? [];
}
