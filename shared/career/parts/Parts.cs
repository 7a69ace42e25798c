using System.Text.Json.Serialization;

namespace Career;

public enum PartType { Brakes, Gearbox, Suspension, Count }

/// <summary>The three stats of a car. Count stands for "no stat".</summary>
public enum CarStat { FuelEfficiency, Reliability, Performance, Count }

/// <summary>A part that is fitted to a car or stored in its department.</summary>
public class Part
{
    public const int MAX_RELIABILITY = 100;

    /// <summary>
    /// Returns how much the race engineer adds to a part's stat. Null unless a screen is showing that effect.
    /// </summary>
    [ThreadStatic] public static Func<CarStat, int>? StatBonusFromEngineer;

    private int _performance, _reliability;

    public int performance
    {
        get => GetShownValue(CarStat.Performance, _performance, maxPerformance);
        set => _performance = value;
    }

    public int reliability
    {
        get => GetShownValue(CarStat.Reliability, _reliability, MAX_RELIABILITY);
        set => _reliability = value;
    }

    public int maxPerformance;
    [JsonIgnore] public PartType partType;
    /// <summary>The name under which JSON contains the part's type.</summary>
    public PartType PT { get => partType; set => partType = value; }
    public int level;
    public bool isSpecPart;
    public int performanceDamage, reliabilityDamage;
    public bool isNew;
    public CarStat engineerImprovedStat = CarStat.Count;

    /// <summary>The part's value without the engineer's bonus.</summary>
    public int GetValueWithoutEngineer(CarStat stat) => stat == CarStat.Performance ? _performance : _reliability;

    private int GetShownValue(CarStat stat, int storedValue, int maxValue) =>
        engineerImprovedStat == stat && StatBonusFromEngineer is { } preview
            ? Math.Min(storedValue + preview(stat), maxValue)
            : storedValue;
}

/// <summary>The fitted parts of both cars, indexed by part type.</summary>
public class CarPartsData
{
    public List<Part> Car1 = [], Car2 = [];

    /// <param name="car">0 or 1.</param>
    public List<Part> GetParts(int car) => car == 0 ? Car1 : Car2;

    public IEnumerable<Part> GetAllParts() => Car1.Concat(Car2);
}

public class BuildingPart
{
    public Part Part = new();
    public int Level, StaffAllocated;
    /// <summary>When the part will be finished, in milliseconds since 1970.</summary>
    public long EndTime;
    public bool WatchedAd;
}

public class PartManagerBuilderData
{
    public PartType Part;
    public int Level;
}

/// <summary>All of a player's parts: on the cars, stored in the departments, and under construction.</summary>
public class PartsData
{
    public int Version;
    public CarPartsData CarParts = new();
    public List<PartManagerBuilderData> PartBuilder = [];
    public List<BuildingPart?> Building = [];
}

/// <summary>
/// The balancing values of all part types, with one row per department level: the asset "PartsBalanceData".
/// </summary>
public class PartsBalanceData
{
    public List<PartBalanceData> Brakes = [], Gearbox = [], Suspension = [];

    public List<PartBalanceData> GetLevels(PartType part) => part switch
    {
        PartType.Brakes => Brakes, PartType.Gearbox => Gearbox, PartType.Suspension => Suspension, _ => []
    };

    public PartBalanceData? GetPartBalanceData(PartType part, int level) => GetLevels(part).ElementAtOrDefault(level);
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
