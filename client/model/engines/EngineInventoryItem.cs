/*
 * Keeps the state of one engine card and works out its values from it. Balance data looked up by
 * item id supplies the base values, the trait list and the mode slots, while mState holds the
 * levels, the developed traits and the chosen modes. Beside it, separate arrays hold which modes
 * are unlocked and which are selected for each car. One of the Set overloads has to run first,
 * because nearly everything else reads the balance data that it loads. Traits and modes are stored
 * as positions in the balance data's lists, not as ids.
 */
using Career;

/// <summary>
/// An engine card: its levels, its developed traits, and the modes chosen for each of
/// the two cars. The values of a custom engine come from its research tree instead.
/// </summary>
public sealed class EngineInventoryItem : InventoryItem
{
    private EngineBalanceData? mData;
    /// <summary>
    /// A level of -1 means that none has been set yet. GetCost finds no entry for it, so such an
    /// engine has no upgrade cost.
    /// </summary>
    private EngineCardState mState = new() { TopSpeedLevel = -1, ReliabilityLevel = -1, FuelEfficiencyLevel = -1 };
    /// <summary>
    /// Indexed by slot and then by the mode's position within that slot.
    /// </summary>
    private bool[][] mUnlockedModes = [];
    /// <summary>
    /// One entry per slot, holding the position of the chosen mode in the slot's Ids, not the
    /// mode's id.
    /// </summary>
    private int[] mSelectedModesCar1 = [], mSelectedModesCar2 = [];

    public EngineInventoryItem() { }
    public EngineInventoryItem(ItemInstance item) => Set(item);

    /// <summary>Creates an engine that the player doesn't own.</summary>
    public EngineInventoryItem(EngineBalanceData data)
    {
        // Only the id of the passed data is used here. The property of the same name, which the
        // next call reads, is filled by a fresh lookup in the balance data manager.
        Set(data.ID);
        SetupDefaultEngineModes();
    }

    /// <summary>
    /// Creates a car's engine from the stored data of a team, with the engine modes that are chosen for this car.
    /// </summary>
    public EngineInventoryItem(EngineSerialized item, int carIndex)
    {
        // Must come first: the trait check and the choice between custom and normal modes both
        // read the balance data loaded here.
        Set(item.ItemId);
        SetStats(item.Upgrades);
        SetUnlockedTraits(item.EngineTraitSlots);
        if (isCustomEngine)
            SetEngineModesCustom(item.EngineModeChoices, carIndex);
        else
            SetEngineModes(item.EngineModeChoices, carIndex);
    }

    /// <summary>
    /// Fills the card in a fixed order: balance data, then the saved state checked against it, then
    /// default modes, and the saved modes on top of those.
    /// </summary>
    public override void Set(ItemInstance item)
    {
        base.Set(item);
        LoadEngineBalanceData();
        mState = EngineCardState.Read(item.CustomData);
        // Drops saved positions that the engine's trait list doesn't have, so that looking up a
        // trait by position stays in range and IsFullyUpgraded doesn't count them.
        mState.UpgradedTraitIndices.RemoveAll(index => index < 0 || index >= data.Traits.Count);
        // Creates the per-slot arrays that the following steps write into; running it later would
        // wipe the saved modes again.
        SetupDefaultEngineModes();
        // The saved list can have more or fewer slots than the balance data. Extra ones are
        // ignored, and missing or null ones keep just their first mode.
        for (var slot = 0; slot < Math.Min(mState.UnlockedModesBySlot.Count, mUnlockedModes.Length); slot++)
            foreach (var mode in mState.UnlockedModesBySlot[slot] ?? [])
                OnEngineModeUnlocked(slot, mode);
        CopyChosenModes(mState.Car1ChosenModes, mSelectedModesCar1);
        CopyChosenModes(mState.Car2ChosenModes, mSelectedModesCar2);

        static void CopyChosenModes(List<int> from, int[] to)
        {
            // Slots without a saved choice stay at 0, the first mode. The value itself isn't
            // checked here; GetEngineModeForSlot deals with a position past the end.
            for (var slot = 0; slot < Math.Min(from.Count, to.Length); slot++) to[slot] = from[slot];
        }
    }

    public override void Set(string item_id)
    {
        base.Set(item_id);
        LoadEngineBalanceData();
    }

    /// <summary>
    /// Looks the engine up by mItemId, so both Set overloads call it after base.Set. If the lookup
    /// finds nothing, the data property falls back to Unknown.
    /// </summary>
    private void LoadEngineBalanceData()
    {
        mType = InventoryItemType.Engine;
        mData = Game.instance.balanceDataManager.GetEngineBalanceData(mItemId);
    }

    /// <summary>Unlocks and selects the first mode of each slot, which comes with the engine.</summary>
    public void SetupDefaultEngineModes()
    {
        // Two slots with three and two ids become [true, false, false] and [true, false], and both
        // cars start with the selection [0, 0].
        mUnlockedModes =
        [
            .. data.EngineModes.Select(slot => Enumerable.Range(0, slot.Ids.Length).Select(mode => mode == 0).ToArray())
        ];
        mSelectedModesCar1 = new int[mUnlockedModes.Length];
        mSelectedModesCar2 = new int[mUnlockedModes.Length];
    }

    /// <summary>
    /// The order is top speed, reliability, fuel efficiency. A shorter list leaves the remaining
    /// levels as they were: [4, 2] sets the first two and doesn't touch fuel efficiency.
    /// </summary>
    public void SetStats(IReadOnlyList<int>? inStats)
    {
        if (inStats == null) return;
        if (inStats.Count > 0) mState.TopSpeedLevel = inStats[0];
        if (inStats.Count > 1) mState.ReliabilityLevel = inStats[1];
        if (inStats.Count > 2) mState.FuelEfficiencyLevel = inStats[2];
    }

    /// <summary>
    /// Takes positions in data.Traits and adds them to those already in the state, skipping any
    /// that are out of range. The balance data must be loaded before the call.
    /// </summary>
    public void SetUnlockedTraits(List<int>? inTraitsUpgraded)
    {
        foreach (var index in inTraitsUpgraded ?? [])
            if (index >= 0 && index < data.Traits.Count)
                mState.UpgradedTraitIndices.Add(index);
    }

    /// <summary>
    /// Sets the modes that an opponent has chosen. All modes count
    /// as unlocked, because it isn't known which ones he has.
    /// </summary>
    public void SetEngineModes(List<int>? chosenModes, int car)
    {
        // Without a list the modes stay exactly as they were; not even the defaults are set up.
        if (chosenModes == null) return;
        SetupDefaultEngineModes();
        foreach (var slot in mUnlockedModes) Array.Fill(slot, true);
        for (var slot = 0; slot < Math.Min(chosenModes.Count, mUnlockedModes.Length); slot++)
        {
            // The cast to uint turns a negative number into a huge one, so a single comparison
            // rejects both -1 and a position past the end. A rejected slot keeps mode 0.
            if ((uint)chosenModes[slot] < (uint)mUnlockedModes[slot].Length)
                OnEngineModeSet(slot, chosenModes[slot], car);
            else
                Debug.LogWarning($"Bad data received! Engine {itemId} has no mode {chosenModes[slot]} in slot {slot}.");
        }
    }

    /// <summary>
    /// Takes the slot count from the list instead of the balance data and gives each slot one
    /// unlocked mode. With [5, 7] for car 0, car 1's array becomes [5, 7] and car 2's [0, 0]. The
    /// values are kept unchecked, and the card state isn't written.
    /// </summary>
    public void SetEngineModesCustom(List<int>? chosenModes, int car)
    {
        if (chosenModes == null) return;
        mUnlockedModes = [.. chosenModes.Select(_ => new[] { true })];
        mSelectedModesCar1 = car == 0 ? [.. chosenModes] : new int[chosenModes.Count];
        mSelectedModesCar2 = car == 1 ? [.. chosenModes] : new int[chosenModes.Count];
    }

    // ---- Values and levels ----

    /// <summary>Everything that the backend stores with the card.</summary>
    public EngineCardState state => mState;

    /// <summary>
    /// Never null, so callers can read it even before a Set or after a failed lookup.
    /// </summary>
    public EngineBalanceData data => mData ?? Unknown;
    /// <summary>
    /// One instance shared by all cards without balance data, so it must not be modified.
    /// </summary>
    private static readonly EngineBalanceData Unknown = new() { ID = "EC0", Removed = true };

    /// <summary>The data of the player's custom engine; null for every other engine.</summary>
    private CustomEngineData? Custom => isCustomEngine ? Game.instance.userDataManager.customEngine?.Data : null;

    /// <summary>
    /// The addition binds tighter than ??, so the whole formula is the fallback when Custom is
    /// null. A base of 50 with 5 per level gives 65 at level 3.
    /// </summary>
    public int performance => Custom?.Perf ?? data.TopSpeedBase + data.TopSpeedPerLevel * perfLevel;
    public int reliability => Custom?.Rel ?? data.ReliabilityBase + data.ReliabilityPerLevel * relLevel;
    public int fuelEfficiency => Custom?.FE ?? data.FuelEfficiencyBase + data.FuelEfficiencyPerLevel * feLevel;
    /// <summary>
    /// The three maximum values include research, whereas the maximum levels below come from the
    /// plain balance data.
    /// </summary>
    public int maxPerformance => EngineLooks.GetEngineDataWithResearch(data).TopSpeedMax;
    public int maxRelaibility => EngineLooks.GetEngineDataWithResearch(data).ReliabilityMax;
    public int maxFuelEfficiency => EngineLooks.GetEngineDataWithResearch(data).FuelEfficiencyMax;
    public int maxPerformanceLevel => data.MaxTSLevel;
    public int maxRelaibilityLevel => data.MaxRelLevel;
    public int maxFuelEfficiencyLevel => data.MaxFuelEfficiencyLevel;
    public int performancePerLevel => data.TopSpeedPerLevel;
    public int reliabilityPerLevel => data.ReliabilityPerLevel;
    public int fuelEfficiencyPerLevel => data.FuelEfficiencyPerLevel;
    /// <summary>
    /// This is the top speed maximum alone, not the sum of the three stats' levels.
    /// </summary>
    public int totalLevels => data.MaxTSLevel;

    /// <summary>
    /// The three setters write straight to the card state without a range check.
    /// </summary>
    public int perfLevel { get => mState.TopSpeedLevel; set => mState.TopSpeedLevel = value; }
    public int relLevel { get => mState.ReliabilityLevel; set => mState.ReliabilityLevel = value; }
    public int feLevel { get => mState.FuelEfficiencyLevel; set => mState.FuelEfficiencyLevel = value; }

    public bool isAtMaxPerformanceLevel => perfLevel == maxPerformanceLevel;
    public bool isAtMaxReliability => relLevel == maxRelaibilityLevel;
    public bool isAtMaxFuelEfficiency => feLevel == maxFuelEfficiencyLevel;
    public bool isAtMaxLevel => isAtMaxPerformanceLevel && isAtMaxReliability && isAtMaxFuelEfficiency;

    /// <summary>
    /// Whether the player can still develop something: the engine's levels, traits or
    /// modes, or for a custom engine, the research steps that are already open.
    /// </summary>
    public bool CanBeDeveloped() => isCustomEngine
        ? Game.instance.customEngineManager.HasAvailableUpgrades()
        : !IsFullyUpgraded() || !AllModesUnlocked();

    /// <summary>
    /// Compares only the number of traits, so it relies on the state holding each valid position
    /// once.
    /// </summary>
    public bool IsFullyUpgraded() => isAtMaxLevel && mState.UpgradedTraitIndices.Count == data.Traits.Count;

    /// <summary>How many of each material the next level costs; null at the last level.</summary>
    public int[]? CalculatePerformanceUpgradeCost() => GetCost(data.TSCost, perfLevel);

    public int[]? CalculateReliabilityUpgradeCost() => GetCost(data.RelCost, relLevel);
    public int[]? CalculateFuelEfficiencyUpgradeCost() => GetCost(data.FECost, feLevel);
    /// <summary>
    /// Indexed by slot, not by level: all modes of a slot share one cost.
    /// </summary>
    public int[]? GetEngineModeCost(int slot) => GetCost(data.EMCost, slot);

    /// <summary>
    /// The current level picks the entry for the next one. With three entries, levels 0 to 2 have a
    /// cost and level 3 gives null, as do a negative index and a missing list.
    /// </summary>
    private static int[]? GetCost(List<EngineBalanceData.DevItemCost>? costs, int index) =>
        costs?.ElementAtOrDefault(index)?.DI;

    public int engineID => data.EngineID;
    public string name => data.Name;
    public EngineBalanceData balanceData => data;
    public bool isCustomEngine => data.IsCustom;
    public int unlocksAtSeries => data.UnlockSeries;
    public Sprite? GetIcon() => data.GetIcon();
    public Sprite? GetEngineSprite(bool inSmallIcon) => data.GetEngineSprite(inSmallIcon);

    // ---- Traits ----

    public List<int> allTraitIds => data.Traits;

    /// <summary>
    /// For a trait that the engine doesn't have, IndexOf gives -1. That is never among the stored
    /// positions, because they are range-checked before they are added, so the answer is false.
    /// </summary>
    public bool IsTraitUpgraded(BaseTrait inTrait) =>
        mState.UpgradedTraitIndices.Contains(data.Traits.IndexOf(inTrait.traitID));

    public void OnTraitUpgraded(BaseTrait inTraitUpgraded)
    {
        // Adds a trait at most once, and ignores one that isn't in the engine's list.
        if (!IsTraitUpgraded(inTraitUpgraded) && data.Traits.IndexOf(inTraitUpgraded.traitID) is >= 0 and var index)
            mState.UpgradedTraitIndices.Add(index);
    }

    /// <summary>
    /// Appends to the caller's list without clearing it. A custom engine supplies its active traits
    /// itself, with null entries dropped by OfType; for others they are computed from the balance
    /// data and the card state.
    /// </summary>
    public void CalculateActiveTraitIDs(List<int> inList) =>
        inList.AddRange(Custom?.TraitsActive.OfType<int>()
            ?? RaceCarBuilder.GetActiveTraitIds(Game.instance.titleDataManager.careerBalancingTables, data, mState));

    public void CalculateActiveTraitIDs(List<BaseTrait> inList)
    {
        var ids = new List<int>();
        CalculateActiveTraitIDs(ids);
        // OfType also removes the nulls for ids that the trait manager doesn't know.
        inList.AddRange(ids.Select(Game.instance.traitManager.GetTrait).OfType<BaseTrait>());
    }

    // ---- Modes ----

    public int engineModeSlotCount => data.engineModeSlotCount;
    public EngineBalanceData.EngineModeArray[] allEngineModes => data.EngineModes;

    /// <summary>
    /// A slot or mode that doesn't exist counts as locked instead of throwing.
    /// </summary>
    public bool IsEngineModeSlotUnlocked(int inSlot, int inModeIndex) =>
        mUnlockedModes.ElementAtOrDefault(inSlot)?.ElementAtOrDefault(inModeIndex) == true;

    public void OnEngineModeUnlocked(int inSlotIndex, int inModeIndex)
    {
        if (mUnlockedModes.ElementAtOrDefault(inSlotIndex) is { } slot && (uint)inModeIndex < (uint)slot.Length)
            slot[inModeIndex] = true;
    }

    /// <summary>
    /// Returns the live array, not a copy. Writing to it directly would bypass the card state that
    /// SetEngineModeSelection keeps in step.
    /// </summary>
    public int[]? GetEngineModeSelectionArray(int inCarID)
    {
        if (inCarID is 0 or 1) return inCarID == 0 ? mSelectedModesCar1 : mSelectedModesCar2;
        Debug.LogWarning("Invalid Car ID");
        return null;
    }

    /// <summary>
    /// The argument order differs from SetEngineModeSelection, and since all are ints the compiler
    /// won't notice a mix-up.
    /// </summary>
    public void OnEngineModeSet(int inSlot, int inMode, int inCarID) => SetEngineModeSelection(inCarID, inSlot, inMode);

    /// <summary>
    /// An invalid car is ignored with a warning, but the slot must exist in the selection array.
    /// </summary>
    public void SetEngineModeSelection(int inCarID, int slot, int index)
    {
        if (GetEngineModeSelectionArray(inCarID) is not { } selection) return;
        selection[slot] = index;

        // Also store the selection with the card, because the rules shared with the backend read it there.
        var chosenModes = mState.GetChosenModes(inCarID);
        // The whole list is refilled, so it ends up with one entry per slot even if the stored one
        // was shorter or empty.
        chosenModes.Clear();
        chosenModes.AddRange(selection);
    }

    /// <summary>
    /// A shorter list leaves the later slots unchanged; a longer one than the engine has slots
    /// would throw.
    /// </summary>
    public void SetAllModes(IReadOnlyList<int> inModes, int inCarID)
    {
        for (var slot = 0; slot < inModes.Count; slot++) OnEngineModeSet(slot, inModes[slot], inCarID);
    }

    /// <summary>
    /// The id of the mode that a car uses in a slot; the engine's default mode if the stored choice doesn't exist.
    /// </summary>
    public int GetEngineModeForSlot(int inSlot, int inCarID)
    {
        if (GetEngineModeSelectionArray(inCarID) is not { } selection) return 0;
        var ids = data.EngineModes[inSlot].Ids;
        // With the ids [11, 12], selection 1 gives 12, while selection 2 is past the end and gives
        // the default mode.
        return selection[inSlot] < ids.Length ? ids[selection[inSlot]] : data.GetDefaultModeForSlot(inSlot);
    }

    /// <summary>
    /// Also true for an engine without mode slots, as TrueForAll accepts an empty array.
    /// </summary>
    public bool AllModesUnlocked() => Array.TrueForAll(mUnlockedModes, slot => Array.TrueForAll(slot, mode => mode));

    /// <summary>
    /// A custom engine needs more modes than it may use at once. For others the first mode is
    /// skipped because it comes with the engine: [true, false] in every slot leaves nothing to
    /// swap, but one [true, true] is enough.
    /// </summary>
    public bool CanSwapModes() => Custom is { } custom
        ? custom.Modes.Count > custom.MaxModes
        : Array.Exists(mUnlockedModes, slot => slot.Skip(1).Contains(true));
}
