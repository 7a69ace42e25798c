namespace Career;

public enum CosmeticType { logo, logobackground, livery, cardbacking, banner, motto, Count }

/// <summary>The statistics that earn cosmetics.</summary>
public enum CareerStat { Wins, Podiums, PolePositions, Points, MoneySpent, Pitstops, PartsBuilt, Races, Count }

public class PlayerAchievementLevels
{
    public AchievementLevel[] achievements = [.. Enumerable.Range(0, (int)CareerStat.Count).Select(stat =>
        new AchievementLevel { stat = (CareerStat)stat })];

    public int GetLevelByStat(CareerStat stat) => Array.Find(achievements, a => a.stat == stat)?.level ?? 0;
}

public class AchievementLevel { public CareerStat stat; public int level; }

/// <summary>The asset "CosmeticRewards".</summary>
public class StatAchievementsRewardsAsset
{
    public List<StatAchievementsRewards> StatAchievementsRewards = [];
    public List<CosmeticUnlocks> CosmeticUnlocks = [];
}

public class StatAchievementsRewards { public CareerStat statType; public StatReward[] levelRewards = []; }
public class StatReward { public int cosmeticID, amount, rewardType; }

public class CosmeticUnlocks
{
    public CosmeticType cosmeticType;
    public List<Unlocks> unlocks = [];

    public class Unlocks { public int cosmeticID, amount; public CareerStat statType; }
}
