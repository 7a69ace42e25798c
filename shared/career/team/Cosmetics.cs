namespace Career;

public enum CosmeticType { logo, logobackground, livery, cardbacking, banner, motto, Count }

/// <summary>
/// The cosmetics that every team owns from the start. A new team uses
/// the first one of each type. Players never get them as rewards.
/// </summary>
public static class StarterCosmetics
{
    public static readonly IReadOnlyDictionary<CosmeticType, string[]> All = new Dictionary<CosmeticType, string[]>
    {
        [CosmeticType.logo] = ["1", "2", "3"],
        [CosmeticType.logobackground] = ["1", "2"],
        [CosmeticType.banner] = ["60", "1"],
        [CosmeticType.motto] = ["47", "1"],
    };

    public static Dictionary<string, string> InitialSelection =>
        All.ToDictionary(kind => $"{kind.Key}", kind => kind.Value[0]);
}

/// <summary>The career statistics that unlock cosmetics.</summary>
public enum CareerStat { Wins, Podiums, PolePositions, Points, MoneySpent, Pitstops, PartsBuilt, Races, Count }

public class PlayerAchievementLevels
{
    public AchievementLevel[] achievements =
    [
        .. Enumerable.Range(0, (int)CareerStat.Count).Select(stat =>
            new AchievementLevel { stat = (CareerStat)stat })
    ];

    public int GetLevelByStat(CareerStat stat) => Array.Find(achievements, a => a.stat == stat)?.level ?? 0;
}

public class AchievementLevel
{
    public CareerStat stat;
    public int level;
}

/// <summary>
/// The cosmetics that players get when their career statistics, such as
/// wins, reach certain levels. Read from the asset "CosmeticRewards".
/// </summary>
public class StatAchievementsRewardsAsset
{
    public List<StatAchievementsRewards> StatAchievementsRewards = [];
    public List<CosmeticUnlocks> CosmeticUnlocks = [];
}

public class StatAchievementsRewards
{
    public CareerStat statType;
    public StatReward[] levelRewards = [];
}

public class StatReward
{
    public int cosmeticID, amount, rewardType;
}

public class CosmeticUnlocks
{
    public CosmeticType cosmeticType;
    public List<Unlocks> unlocks = [];

    public class Unlocks
    {
        public int cosmeticID, amount;
        public CareerStat statType;
    }
}
