namespace Career;

/// <summary>Balance that hangs on a rating, materials, rule sets and ranks: the asset "TitleBalanceData".</summary>
public class TitleBalanceDataAsset
{
    public const int MIN_BALANCE_LOOKUP_OVR = 40;

    /// <summary>One row per overall rating from 40.</summary>
    public DriverLevelCostAndXP[] DriverLevelCostAndXP = [];
    public DevelopmentItem[] DevelopmentItemBalance = [];
    public ContractBalanceData[] ContractBalanceData = [];
    public ValidationDefaultCards ValidationDefaultCards = new();
    public List<ChampionshipRulesetData> Rulesets = [];
    public List<RankData> RankData = [];

    public DriverLevelCostAndXP? LevelRow(int overall) => Row(DriverLevelCostAndXP, overall);
    public ContractBalanceData? ContractRow(int overall) => Row(ContractBalanceData, overall);

    private static T? Row<T>(T[] rows, int overall) where T : class =>
        overall - MIN_BALANCE_LOOKUP_OVR is var row && row >= 0 && row < rows.Length ? rows[row] : null;
}

public class DriverLevelCostAndXP
{
    public int[] XP = [], Price = [];
    public int XPBoost, Respec, SkipWontSign;
}

public class ContractBalanceData { public int[] Costs = [], Staff = []; public int DealPoint, BasePatience; }

public class ValidationDefaultCards { public string Car1_Engine = "", Car1_Strategy = "", Car2_Engine = "", Car2_Strategy = ""; }

/// <summary>One of the nine materials that parts and engines are made of.</summary>
public class DevelopmentItem
{
    public enum Type { Common1, Common2, Common3, Rare1, Rare2, Rare3, Legendary1, Legendary2, Legendary3, Count }

    public Type type;
    public string name = "";
    public float tokenCost;
    public int forcedWeight, unlocksAtSeries;
    public ChampionshipData.ChampionshipClass unlocksAtClass = ChampionshipData.ChampionshipClass.Count;

    public static int GetDevItemRarityValue(int type) => type is >= 3 and <= 5 ? 1 : type is >= 6 and <= 8 ? 2 : 0;
}

/// <summary>The asset "PartsBalanceData": a row per department level.</summary>
public class PartsBalanceData
{
    public List<PartBalanceData> Brakes = [], Gearbox = [], Suspension = [];

    public PartBalanceData? GetPartBalanceData(PartType part, int level)
    {
        var rows = part switch
        {
            PartType.Brakes => Brakes, PartType.Gearbox => Gearbox, PartType.Suspension => Suspension, _ => null,
        };
        return rows != null && level >= 0 && level < rows.Count ? rows[level] : null;
    }
}

public class PartBalanceData
{
    public int Perf, Rel, BuildCost, Staff, RPCost, RushCost;
    public float BuildTime;
    public string Icon = "";
    public int UnlockSeries;
    public ChampionshipData.ChampionshipClass UnlockClass = ChampionshipData.ChampionshipClass.Count;
    public int[] DevItemCost = new int[9], RecycledMin = new int[9], RecycledMax = new int[9];
}

/// <summary>The asset "EngineerBalanceData".</summary>
public class EngineerBalanceData
{
    public int applicantCount = 3, applicantFillCost = 150;
    public float minimumPitTime = 0.5f, maxPitTime = 7, minEngineerPitTime = 1.5f;
    public List<EngineerBonus> bonuses = [];

    public EngineerBonus? GetBonus(int id) => bonuses.Find(b => b.id == id);
}

public class EngineerBonus
{
    public int id;
    public string nameID = "", description = "", icon = "";
    public int bonus, value, extraCost, minQuality;
    public bool isNegTrait;
    public int? weight;
}

/// <summary>The asset "ProjectData".</summary>
public class ProjectDataAsset { public List<Project> Projects = []; }

public class Project
{
    public enum State { Idle, InProgress, Complete, LockedHQ, LockedPreqrequisites, LockedOtherInProgress, Locked }

    public int id;
    public string name = "", desc = "", icon = "";
    public int hqLvl, buildTimeMins, cost, staff, bonus = -1, bonusVal, tweet;
    public string notification = "";
    /// <summary>The project that has to be complete first; -1 for none. The tree is drawn from the same value.</summary>
    public int parent = -1;
}

/// <summary>The asset "SponsorsData".</summary>
public class SponsorsDataAsset { public List<SponsorObjective> Objectives = []; public List<SponsorTimings> Timings = []; }

public class SponsorObjective
{
    public int ID, logoID, tier;
    public SponsorSeriesData[] seriesData = [];

    public SponsorSeriesData GetSeriesReward(int series) => seriesData[series];
}
public class SponsorSeriesData { public int money, tokens; public string cosmeticID = ""; }
public class SponsorTimings { public int tier; public int[] seriesTimes = []; }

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

public enum CosmeticType { logo, logobackground, livery, cardbacking, banner, motto, Count }
