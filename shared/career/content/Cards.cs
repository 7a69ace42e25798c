using System.Text.Json.Serialization;

namespace Career;

/// <summary>What every card is: the asset "BalanceData".</summary>
public class BalanceDataAsset
{
    public List<DriverBalanceData> Drivers = [];
    public List<StrategyBalanceData> Strategies = [];
    public List<EngineBalanceData> Engines = [];
}

public abstract class BalanceData
{
    public string ID = "", Img = "";
    public int UnlockSeries;
    public int UnlockClass = (int)ChampionshipData.ChampionshipClass.Count;
    /// <summary>Withdrawn: found by id, but offered nowhere.</summary>
    public bool Removed;

    [JsonIgnore] public string Image => Img;
    [JsonIgnore] public int UnlocksAtSeries => UnlockSeries;
    [JsonIgnore] public int UnlocksAtClass => UnlockClass;
}

public class DriverBalanceData : BalanceData
{
    public const int MAX_DRIVER_STAT_VALUE = 100, TRAIT_LEVELS = 3;

    public enum DriverStats { Overtaking, Defending, Smoothness, Race, Qualifying, Starts, Count }

    public string FirstName = "", LastName = "", ThreeLetterName = "";
    public int mNationality;
    /// <summary>The permanent trait at each trait level.</summary>
    public int[] TraitIds = [];
    public int SigningCost;
    public int? mRemovalGroup;
    public int Version;
    public int[] Stats = new int[6];
    public byte[] Portrait = [];
    public int Series, Gender = 1;
    public bool AvailableScout, InventoryDriver;

    private string? mFullName;
    [JsonIgnore] public string FullName => mFullName ??= $"{FirstName} {LastName}";
    [JsonIgnore] public int Nationality => mNationality;
    [JsonIgnore] public int ContractSigningCost => SigningCost;
    [JsonIgnore] public int? RemovalGroup => mRemovalGroup;
    [JsonIgnore] public int[] DS => Stats;

    public bool HasPortrait() => Portrait is { Length: > 0 };
    public int GetStat(DriverStats stat) => Stats[(int)stat];
    public int GetOverallStat() => (int)MathF.Floor(Stats.Sum() / (float)Stats.Length);
    public int GetOverallStatSubLevel() => Stats.Sum() % Stats.Length;
    public int GetQuality() => QualityOf(GetOverallStat());

    public static int QualityOf(int overall) => overall switch { > 84 => 5, > 79 => 4, > 74 => 3, > 69 => 2, > 59 => 1, _ => 0 };
}

public class StrategyBalanceData : BalanceData
{
    public int TraitID;
}

public class EngineBalanceData : BalanceData
{
    public const int MAX_TRAITS = 4;

    public enum EngineStats { TopSpeed, Reliability, FuelEfficiency, Count }

    public class DevItemCost { public int[] DI = []; }

    /// <summary>The modes of one slot; the first is its default.</summary>
    public class EngineModeArray { public int[] Ids = []; }

    public string Name = "";
    public int Logo, Sprite;
    public int TopSpeedBase, TopSpeedPerLevel, MaxTSLevel;
    public List<DevItemCost> TSCost = [];
    public int ReliabilityBase, ReliabilityPerLevel, MaxRelLevel;
    public List<DevItemCost> RelCost = [];
    public int FuelEfficiencyBase, FuelEfficiencyPerLevel, MaxFuelEfficiencyLevel;
    public List<DevItemCost> FECost = [];
    public int NC;
    public List<int> Traits = [];
    public EngineModeArray[] EngineModes = [];
    public List<DevItemCost> EMCost = [];
    public bool IsCustom;

    [JsonIgnore] public int TopSpeedMax => TopSpeedBase + TopSpeedPerLevel * MaxTSLevel;
    [JsonIgnore] public int ReliabilityMax => ReliabilityBase + ReliabilityPerLevel * MaxRelLevel;
    [JsonIgnore] public int FuelEfficiencyMax => FuelEfficiencyBase + FuelEfficiencyPerLevel * MaxFuelEfficiencyLevel;
    [JsonIgnore] public int engineModeSlotCount => EngineModes.Length;
    [JsonIgnore] public int country => NC;
    [JsonIgnore] public int EngineID => int.Parse(ID.AsSpan(2));

    public int GetDefaultModeForSlot(int slot) => EngineModes[slot].Ids[0];
}
