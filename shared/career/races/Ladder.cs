/*
 * Holds the balance data of the career ladder as plain fields with defaults, from series and
 * championships down to points, prize money, rules and ranks. Entries refer to one another by
 * number, string or enum value and not by object, so changing an identifier means changing its
 * references too. The few methods turn a finishing place into points or money, or a ruleset into
 * the simulation's flags. ComputerTeams reads the ranges of a championship to build its opponents,
 * and PlayerRankRules searches the ranks.
 */
namespace Career;

/// <summary>All series and championships of the career: the asset "SeriesAndChampionshipData".</summary>
public class SeriesAndChampionshipDataAsset
{
    public List<SeriesData> Series = [];
    public List<ChampionshipData> Championships = [];
    public List<PointsDistribution> PointsDistribution = [];
    public List<PerRacePayment> PerRacePayments = [];
    public List<SeriesAwards> SeriesAwards = [];
}

public class SeriesData
{
    public int ID;
    public string Description = "", TrophyID = "";
    public string[] AdditionalUnlockStrings = [];
    public List<int> Championships = [];
    public int PromotionChampionship;
    public ChampionshipData.ChampionshipClass LowestClass;
    /// <summary>
    /// The entry fee for exhibition races in money and in tokens, then the points and the prize money for each place.
    /// </summary>
    public int ExCost, ExCostTokens;
    public GameEnums.PointsDistribution ExPointsDist = GameEnums.PointsDistribution.All;
    public string ExPerRacePayment = "";
    /// <summary>
    /// ComputerTeams.Livery chooses from these IDs after filtering them by car type. If none is
    /// left outside an event, every computer team gets the default livery.
    /// </summary>
    public int[] Liveries = [];
    public string[] Banners = [], Logos = [], LogoBackgrounds = [], Mottos = [];
    public int WaitTime, Ruleset, FreeMoney, FreeTokens, SponsorBonus;
    /// <summary>
    /// When set, ComputerTeams.Build starts from a pit stop of 2.8 seconds instead of a time that
    /// falls with the championship's ID.
    /// </summary>
    public bool EndGame;
    public int[] AdReward1 = [], AdReward2 = [], AdReward3 = [];
    public bool OnlineEnabled;

    public const int FormulaE = 2, FormulaE19 = 7, FormulaE21 = 10, FormulaE22 = 11;

    /// <summary>
    /// Outside events, ComputerTeams.Livery leaves out the vehicles listed here, so a further
    /// electric vehicle needs its number in this pattern too.
    /// </summary>
    public static bool IsElectric(int vehicle) => vehicle is FormulaE or FormulaE19 or FormulaE21 or FormulaE22;
}

public class ChampionshipData
{
    /// <summary>A is the top of a series, so promotion lowers the number.</summary>
    public enum ChampionshipClass { A, B, C, D, E, F, G, H, I, Count }

    public enum CarClass { Mixed, OpenWheel, GT, Endurance, FormulaE }

    public enum QualifyingType { Default, Random }

    /// <summary>
    /// The order must match ChampionshipClass, so that a class's number is also the index of its
    /// letter.
    /// </summary>
    public static readonly string[] ChampionshipClassLetter = ["A", "B", "C", "D", "E", "F", "G", "H", "I", "Count"];

    /// <summary>
    /// ComputerTeams clamps this ID to 0 when it works out skill levels, so the tutorial's teams
    /// are rated like those of championship 0.
    /// </summary>
    public const int TutorialChampionshipID = -1;

    public class CircuitAndLayout
    {
        public int circuit, layout;
    }

    public class Tier7ChampionshipData
    {
        public int championshipID;
        public List<CircuitAndLayout> races = [];
        public int daysRemaining;
    }

    /// <summary>
    /// The key under which PlayerChampionshipData stores results and points; with a different
    /// string, stored progress is no longer found.
    /// </summary>
    public string IDString = "";
    /// <summary>
    /// Also seeds the dice that rank the computer teams and seat their drivers, so a new ID
    /// reshuffles both.
    /// </summary>
    public int ID;
    public string Name = "", Description = "", Logo = "";
    public ChampionshipClass Class;
    public int Qualifying;
    /// <summary>
    /// Matched by name against the vehicle filters; a name without a filter allows all vehicles.
    /// </summary>
    public string CarType = "Mixed";
    public GameEnums.PointsDistribution PointsDist = GameEnums.PointsDistribution.All;
    public GameEnums.Difficulty Difficulty = GameEnums.Difficulty.Medium;
    public int PromotionBonus, PromotionBonusTokens, RaceEntryFee, RaceEntryFeeTokens;
    public string PerRacePaymentID = "";
    public int PointsForPromotion;
    /// <summary>
    /// With a performance range of 100 to 140, computer teams aim for 110 (weakest) to 130
    /// (strongest), before random deviation and their own modifiers.
    /// </summary>
    public int PerformanceMin, PerformanceMax, EngineerMin, EngineerMax, StaffMin, StaffMax;
    public int RaceLength;
    public List<CircuitAndLayout> Races = [];
    public int WaitTime, Ruleset;
    public int AvgBrakesLevel, AvgSuspensionLevel, AvgGearboxLevel;
    public int DriverOVRMin, DriverOVRMax;
    public bool showInSeriesSelect = true;
    public int SponsorObjectiveOffset;

    public bool IsTutorialChampionship() => ID == TutorialChampionshipID;

    /// <summary>The average level of the other teams' departments for this type of part.</summary>
    public int GetAverageRivalDepartmentLevel(PartType part) => part switch
    {
        PartType.Brakes => AvgBrakesLevel, PartType.Gearbox => AvgGearboxLevel, _ => AvgSuspensionLevel
    };
}

public class PointsDistribution
{
    public GameEnums.PointsDistribution DistributionType;
    public List<int> Points = [];
    public string Name = "", Description = "";

    /// <param name="position">The finishing place, from 1. Places beyond the list get no points.</param>
    public int GetPoints(int position) => position >= 1 && position <= Points.Count ? Points[position - 1] : 0;
}

public class PerRacePayment
{
    public string Id = "";
    public List<int> Pay = [];

    /// <summary>
    /// Places count from 1: if Pay is 500, 300, place 2 gets 300, while places 0 and 3 get 0.
    /// </summary>
    public int GetPrizeMoney(int position) => position >= 1 && position <= Pay.Count ? Pay[position - 1] : 0;
}

public class SeriesAwards
{
    public int Id;
    public List<string> Items = [];
    public int NumDrivers, NumStrategies;
}

public class ChampionshipRulesetData
{
    public enum SpecialTypes { None, FormulaE }

    public int id;
    public bool refueling, pitting;
    /// <summary>
    /// -1 adds no safety car rule; any other number, even 0, is cast to a rule type.
    /// </summary>
    public int safetyCar = -1;
    public bool hqBonuses;
    public int qualifying;
    public bool elminationRaces;
    public int pitlaneSpeed, compoundSet, fuelTankSize;
    public string[] specStrategies = [], specEngines = [];
    public int[] specParts = [];
    public string[] specDrivers = [];
    public string designDataXML = "";

    /// <summary>
    /// How many of the circuit's three dry compounds can be used. If there are two, they are the first and the third.
    /// </summary>
    public int GetDryCompoundCount() => compoundSet == 0 ? 2 : 3;

    public SpecialTypes specialType;

    /// <summary>Converts the rules to the simulation's rule types.</summary>
    public List<VLTShared.RaceRules.RuleType> ParseRuleFlags()
    {
        var flags = new List<VLTShared.RaceRules.RuleType>();
        if (refueling) flags.Add(VLTShared.RaceRules.RuleType.Refuelling);
        if (pitting) flags.Add(VLTShared.RaceRules.RuleType.Pitting);
        if (elminationRaces) flags.Add(VLTShared.RaceRules.RuleType.Elimination);
        if (safetyCar != -1) flags.Add((VLTShared.RaceRules.RuleType)safetyCar);
        // These four are added even when they are 0, and the cast doesn't check them, so each must
        // hold a valid rule number.
        foreach (var ruleNumber in new[] { fuelTankSize, qualifying, pitlaneSpeed, compoundSet })
            flags.Add((VLTShared.RaceRules.RuleType)ruleNumber);
        return flags;
    }
}

public class RankData
{
    /// <summary>
    /// Points must exceed the threshold: with thresholds 0 and 100, 100 points give index 0 and 101
    /// give index 1. PlayerRankRules takes the last match, so the ranks must be listed by ascending
    /// threshold.
    /// </summary>
    public int ID, Threshold, Index;
    public GameEnums.RankGroup Group;
    public string Name = "";
}

public class BotsAtChampionship
{
    public int championshipID = -1, minimumSkillforBots = -1;
    public List<string> playfabIds = [];
}

public class PerformanceBalanceData
{
    public int[] PerformanceRange = [];
    public int FieldSpreadInSeconds;
}
