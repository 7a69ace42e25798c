using System.Text.Json.Serialization;

namespace Career;

/// <summary>The state of an owned engine card, stored in the item's custom data.</summary>
public sealed class EngineCardState
{
    public const string TRAITS_UPGRADED_KEY = "UpTraitIdxs", MODES_UNLOCKED_KEY = "ModesUnlocked",
        MODE_CAR1_CHOICE_KEY = "ModesCar1Choice", MODE_CAR2_CHOICE_KEY = "ModesCar2Choice", PERF_LEVEL_KEY = "TSLevel",
        REL_LEVEL_KEY = "RelLevel", FE_LEVEL_KEY = "FELevel";

    public List<int> UpTraitIdxs = [];
    /// <summary>The unlocked modes of each slot, by their indices. The first mode of a slot is always unlocked and not listed.</summary>
    public List<List<int>?> ModesUnlocked = [];
    public List<int> ModesCar1Choice = [], ModesCar2Choice = [];
    public int TSLevel, RelLevel, FELevel;

    public static EngineCardState Read(Dictionary<string, string>? data)
    {
        var values = new CustomData(data);
        return new()
        {
            UpTraitIdxs = values.Get<List<int>>(TRAITS_UPGRADED_KEY, []),
            ModesUnlocked = values.Get<List<List<int>?>>(MODES_UNLOCKED_KEY, []),
            ModesCar1Choice = values.Get<List<int>>(MODE_CAR1_CHOICE_KEY, []),
            ModesCar2Choice = values.Get<List<int>>(MODE_CAR2_CHOICE_KEY, []),
            TSLevel = values.Get(PERF_LEVEL_KEY, 0),
            RelLevel = values.Get(REL_LEVEL_KEY, 0),
            FELevel = values.Get(FE_LEVEL_KEY, 0),
        };
    }

    public Dictionary<string, string> Write() => new()
    {
        [TRAITS_UPGRADED_KEY] = CustomData.Text(UpTraitIdxs), [MODES_UNLOCKED_KEY] = CustomData.Text(ModesUnlocked),
        [MODE_CAR1_CHOICE_KEY] = CustomData.Text(ModesCar1Choice), [MODE_CAR2_CHOICE_KEY] = CustomData.Text(ModesCar2Choice),
        [PERF_LEVEL_KEY] = CustomData.Text(TSLevel), [REL_LEVEL_KEY] = CustomData.Text(RelLevel),
        [FE_LEVEL_KEY] = CustomData.Text(FELevel),
    };

    public List<int> ModeChoices(int carIndex) => carIndex == 0 ? ModesCar1Choice : ModesCar2Choice;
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
