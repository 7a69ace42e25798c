/*
 * Turns the race traits of the balancing data into typed lists and keeps them by ID.
 * RaceTraitManager.Start reads the JSON and builds a RaceTrait from each entry, whose base
 * constructor here converts the names of bonuses and conditions into enumeration values. The lists
 * are filled once, during construction. These classes only hold and look up the data, while
 * RaceTrait tests the conditions against a car.
 */
using System.Text.Json;

namespace VLTShared;

/// <summary>
/// A race trait as stored in the balancing data. Its bonuses
/// and conditions are given by their names in the enumerations.
/// </summary>
public class RaceTraitSharedJSON
{
    public int ID;
    /// <summary>
    /// A dictionary that is missing from the data stays null, and the matching list of the trait is
    /// then null as well.
    /// </summary>
    public Dictionary<string, bool>? BonusesBools;
    public Dictionary<string, float>? BonusesVals;
    public Dictionary<string, bool>? ConditionsBools;
    public Dictionary<string, float>? ConditionsVals;
}

/// <summary>
/// A race trait of a driver, engine or strategy card: it gives its bonuses while its conditions are met.
/// </summary>
public class RaceTraitShared
{
    /// <summary>
    /// The balancing data refers to these members by name, so renaming one makes existing data
    /// unreadable. Count is the number of bonuses, must stay one above the last, and is refused as
    /// a name.
    /// </summary>
    public enum TraitBonus
    {
        NO_CRASH = 0, NO_SPIN = 1, NO_LOCK_UP = 2, NO_RUN_WIDE = 3, BEST_RACE_STARTS = 4, SUPER_ATTACK = 5,
        SUPER_CONSERVE = 6, POWER_MODE = 7, HYBRID_MODE = 8, FULL_ERS = 9, EXPERIMENTAL_HYBRID = 10,
        BOOT_STRAP_POWER = 11,
        PUSH_TO_PASS = 12, DEFENCE_MODE = 13, REFUELLING = 14, EXTRA_COMPOUNDS = 15, NO_TYRE_WEAR = 16,
        NO_FUEL_USE = 17,
        LAP_TIME = 18, FORECASTING = 19, SPIN_THIS_LAP = 20,

        // Skills of the driver, and of his team-mate (TM).
        OR = 21, OV = 22, SP = 23, DF = 24, SM = 25, RS = 26,
        TMOR = 27, TMOV = 28, TMSP = 29, TMDF = 30, TMSM = 31, TMRS = 32,

        TYRE_PERF = 33, TYRE_WEAR = 34, TREADED_TYRE_PERF = 35, STARTING_FUEL = 36, FUEL_BURN_RATE = 37,
        ERS_HARVEST = 38,
        STARTING_CHARGE = 39, RED_ZONE = 40, RED_ZONE_UNDER_ERS = 41, PIT_PCT = 42, PIT_TYRE_PCT = 43,
        PIT_REPAIR_PCT = 44,
        PIT_FUEL_PCT = 45, PIT_TIME = 46, PASSIVE_PIT_REPAIR = 47, ATTACK_MODE = 48, Count = 49,
    }

    /// <summary>
    /// RaceTrait tests for tyre conditions with the range HYPERSOFT to TREADED_TYRES, so these must
    /// stay consecutive with nothing else between them.
    /// </summary>
    public enum TraitCondition
    {
        FIRST_LAP = 0, LAST_LAP = 1, OUT_LAP = 2, LEADER = 3, BEHIND_TEAMMATE = 4, WET_TRACK = 5, STREET_TRACK = 6,
        OVAL_TRACK = 7, FIRST_PIT = 8, PODIUM = 9, RACE_FIRST_HALF = 10, HYPERSOFT = 11, ULTRASOFT = 12, SUPERSOFT = 13,
        SOFT = 14, MEDIUM = 15, HARD = 16, SUPERHARD = 17, INTERS = 18, WETS = 19, TREADED_TYRES = 20, IN_RED_ZONE = 21,
        USING_ERS = 22, ENGINEMODE_LOW = 23, ENGINEMODE_MEDIUM = 24, ENGINEMODE_DURABLE = 25, ENGINEMODE_SUPERLOW = 26,
        ENGINEMODE_SUPERDURABLE = 27, ENGINEMODE_ECOMODE = 28, ENGINEMODE_CHARGE = 29, ENGINEMODE_SUPERCHARGE = 30,
        ENGINEMODE_OVERTAKE = 31, ENGINEMODE_SUPEROVERTAKE = 32, ENGINEMODE_OVERCHARGE = 33,
        ENGINEMODE_ERS_DIVERTER = 34,
        ENGINEMODE_ERS_DIVERTER_LOW = 35, ENGINEMODE_DURABLEOVERTAKE = 36,

        // These two conditions are compared with a number, all others are true or false.
        REL_LESS_THAN = 37, FIRST_N_LAPS = 38,
        Count = 39,
    }

    protected readonly int mTraitID = -1;
    /// <summary>
    /// In all four lists, null means that the data had no such section, while an empty list means
    /// that the section yielded no entries. Readers must allow for both.
    /// </summary>
    protected readonly List<Pair<TraitBonus, bool>>? mToggleBonuses;
    protected readonly List<Pair<TraitBonus, float>>? mModifierBonuses;
    protected readonly List<Pair<TraitCondition, bool>>? mBinaryConditions;
    protected readonly List<Pair<TraitCondition, float>>? mComparisonConditions;

    public int traitID => mTraitID;
    /// <summary>
    /// These properties hand out the lists themselves, so a change made by a caller changes the
    /// trait.
    /// </summary>
    public List<Pair<TraitBonus, bool>>? toggleBonuses => mToggleBonuses;
    public List<Pair<TraitBonus, float>>? modifierBonuses => mModifierBonuses;
    public List<Pair<TraitCondition, bool>>? binaryConditions => mBinaryConditions;
    public List<Pair<TraitCondition, float>>? comparisonConditions => mComparisonConditions;

    /// <exception cref="JsonException">A modifier or a condition has a name that does not exist.</exception>
    public RaceTraitShared(RaceTraitSharedJSON inJson)
    {
        // Set before the lists are parsed, because the error messages name the trait by this ID.
        mTraitID = inJson.ID;
        if (inJson.BonusesBools != null)
        {
            mToggleBonuses = [];
            foreach (var (name, value) in inJson.BonusesBools)
            {
                // An unknown on/off bonus is logged and left out, and the trait remains usable.
                // The three other lists go through Parse, which throws instead: a condition left
                // out there would let the bonuses apply more widely than the data says.
                if (TryParse<TraitBonus>(name, out var bonus))
                    mToggleBonuses.Add(new(bonus, value));
                else
                    Debug.LogError($"Cannot parse bonus: {name} - trait {mTraitID} names a bonus that does not exist");
            }
        }
        mModifierBonuses = Parse<TraitBonus, float>(inJson.BonusesVals);
        mBinaryConditions = Parse<TraitCondition, bool>(inJson.ConditionsBools);
        mComparisonConditions = Parse<TraitCondition, float>(inJson.ConditionsVals);
    }

    private List<Pair<TName, TValue>>? Parse<TName, TValue>(Dictionary<string, TValue>? inValuesByName)
        where TName : struct, Enum
    {
        if (inValuesByName == null) return null;
        var pairs = new List<Pair<TName, TValue>>();
        foreach (var (name, value) in inValuesByName)
        {
            if (!TryParse<TName>(name, out var parsedName))
                throw new JsonException($"Race trait {mTraitID}: there is no {typeof(TName).Name} \"{name}\".");
            pairs.Add(new(parsedName, value));
        }
        return pairs;
    }

    /// <summary>
    /// Enum.TryParse also accepts numbers, surrounding spaces and comma-separated names, so the
    /// parsed value must turn back into exactly the same text. For example, "5" parses as
    /// SUPER_ATTACK but is refused because the two texts differ. Case must match too.
    /// </summary>
    private static bool TryParse<T>(string inName, out T outValue) where T : struct, Enum =>
        Enum.TryParse(inName, out outValue) && Enum.IsDefined(outValue) && outValue.ToString() == inName
        && inName != "Count";

    /// <summary>
    /// Looks only at the list and ignores the conditions, so it can be true while the bonus is not
    /// in force for a car. A missing list gives false.
    /// </summary>
    public bool HasToggleBonus(TraitBonus inBonus) =>
        mToggleBonuses?.Exists(bonusAndValue => bonusAndValue.first == inBonus) == true;

    public bool HasModifierBonus(TraitBonus inBonus) =>
        mModifierBonuses?.Exists(bonusAndValue => bonusAndValue.first == inBonus) == true;

    /// <summary>
    /// Lists modifiers before toggles, in the order of the data. A bonus present in both lists is
    /// returned once.
    /// </summary>
    public List<TraitBonus> FetchAllAffectedBonusTypes()
    {
        var bonuses = new List<TraitBonus>();
        foreach (var bonusAndValue in mModifierBonuses ?? []) Add(bonusAndValue.first);
        foreach (var bonusAndValue in mToggleBonuses ?? []) Add(bonusAndValue.first);
        return bonuses;

        void Add(TraitBonus inBonus)
        {
            if (!bonuses.Contains(inBonus)) bonuses.Add(inBonus);
        }
    }
}

/// <summary>All race traits of a race, by their IDs.</summary>
public class RaceTraitManager
{
    private readonly Dictionary<int, RaceTrait> mTraits = [];

    /// <exception cref="JsonException">The traits cannot be read.</exception>
    /// <exception cref="ArgumentException">Two traits share an id.</exception>
    public void Start(byte[] inRaceTraitsJson)
    {
        // Adds to the traits already held without clearing them, so a second call on the same
        // manager with the same data throws on the first repeated ID.
        foreach (var json in Json.Read<RaceTraitSharedJSON[]>(
            global::System.Text.Encoding.UTF8.GetString(inRaceTraitsJson)))
            mTraits.Add(json.ID, new RaceTrait(json));
    }

    /// <summary>
    /// Returns null for an unknown ID, which callers must handle.
    /// </summary>
    public RaceTrait? GetTraitByID(int inID) => mTraits.GetValueOrDefault(inID);
}
