using System.Text.Json.Serialization;

namespace Career;

/// <summary>The state of an owned engine card, stored in the item's custom data.</summary>
public sealed class EngineCardState
{
    public const string TRAITS_UPGRADED_KEY = "UpTraitIdxs",
        MODES_UNLOCKED_KEY = "ModesUnlocked",
        MODE_CAR1_CHOICE_KEY = "ModesCar1Choice",
        MODE_CAR2_CHOICE_KEY = "ModesCar2Choice",
        PERF_LEVEL_KEY = "TSLevel",
        REL_LEVEL_KEY = "RelLevel",
        FE_LEVEL_KEY = "FELevel";

    public List<int> UpgradedTraitIndices = [];
    /// <summary>
    /// The unlocked modes of each slot, by their indices. The first mode of a slot is always unlocked and not listed.
    /// </summary>
    public List<List<int>?> UnlockedModesBySlot = [];
    public List<int> Car1ChosenModes = [], Car2ChosenModes = [];
    public int TopSpeedLevel, ReliabilityLevel, FuelEfficiencyLevel;

    public static EngineCardState Read(Dictionary<string, string>? data)
    {
        var values = new CustomData(data);
        return new()
        {
            UpgradedTraitIndices = values.Get<List<int>>(TRAITS_UPGRADED_KEY, []),
            UnlockedModesBySlot = values.Get<List<List<int>?>>(MODES_UNLOCKED_KEY, []),
            Car1ChosenModes = values.Get<List<int>>(MODE_CAR1_CHOICE_KEY, []),
            Car2ChosenModes = values.Get<List<int>>(MODE_CAR2_CHOICE_KEY, []),
            TopSpeedLevel = values.Get(PERF_LEVEL_KEY, 0),
            ReliabilityLevel = values.Get(REL_LEVEL_KEY, 0),
            FuelEfficiencyLevel = values.Get(FE_LEVEL_KEY, 0),
        };
    }

    public Dictionary<string, string> ToItemCustomData() => new()
    {
        [TRAITS_UPGRADED_KEY] = CustomData.Text(UpgradedTraitIndices),
        [MODES_UNLOCKED_KEY] = CustomData.Text(UnlockedModesBySlot),
        [MODE_CAR1_CHOICE_KEY] = CustomData.Text(Car1ChosenModes),
        [MODE_CAR2_CHOICE_KEY] = CustomData.Text(Car2ChosenModes),
        [PERF_LEVEL_KEY] = CustomData.Text(TopSpeedLevel),
        [REL_LEVEL_KEY] = CustomData.Text(ReliabilityLevel),
        [FE_LEVEL_KEY] = CustomData.Text(FuelEfficiencyLevel),
    };

    public List<int> GetChosenModes(int carIndex) => carIndex == 0 ? Car1ChosenModes : Car2ChosenModes;
}

public class EngineBalanceData : BalanceData
{
    public const int MAX_TRAITS = 4;

    public enum EngineStats { TopSpeed, Reliability, FuelEfficiency, Count }

    public class DevItemCost
    {
        /// <summary>The amount of each material.</summary>
        public int[] DI = [];
    }

    /// <summary>The engine modes that can be chosen for one slot of an engine. The first is the default.</summary>
    public class EngineModeArray
    {
        public int[] Ids = [];
    }

    public string Name = "";
    public int Logo, Sprite;
    /// <summary>
    /// Top speed (TS): its value on level 0, how much each level adds, the highest level, and the cost of each level.
    /// </summary>
    public int TopSpeedBase, TopSpeedPerLevel, MaxTSLevel;
    public List<DevItemCost> TSCost = [];
    public int ReliabilityBase, ReliabilityPerLevel, MaxRelLevel;
    public List<DevItemCost> RelCost = [];
    /// <summary>Fuel efficiency (FE), like the top speed.</summary>
    public int FuelEfficiencyBase, FuelEfficiencyPerLevel, MaxFuelEfficiencyLevel;
    public List<DevItemCost> FECost = [];
    /// <summary>The country from which the engine comes: the number of a nationality.</summary>
    public int NC;
    public List<int> Traits = [];
    public EngineModeArray[] EngineModes = [];
    /// <summary>What it costs to unlock an engine mode (EM), for each slot.</summary>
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
