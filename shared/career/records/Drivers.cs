/*
 * Holds the replies about driver contracts, upgrades and traits, and converts the state of owned
 * driver and engine cards to and from an item's custom data. Custom data is a dictionary of texts:
 * Read wraps it in CustomData, which parses one key at a time and falls back to a default, and
 * Write turns the fields back into texts under the same keys. A changed state reaches the item
 * only when the caller stores what Write returns. Temporary traits decide from a given UTC time
 * whether they still work, so the caller supplies the clock.
 */
using System.Text.Json.Serialization;

namespace Career;

/// <summary>A trait that wears off. Expiry in whole seconds since 1970; below 1 it never ends.</summary>
public class TemporaryTrait
{
    public int ID;
    /// <summary>
    /// Seconds in this class but milliseconds in RealWorldTemporaryTrait, so don't calculate with
    /// it directly; GetTimeLeft knows the unit.
    /// </summary>
    public long ET;

    /// <summary>
    /// Negative once the trait has expired. For an endless trait with ET 0 it is also far below
    /// zero, because it counts from 1970, so ask IsActive whether a trait still works.
    /// </summary>
    public virtual TimeSpan GetTimeLeft(DateTime utcNow) => DateTime.UnixEpoch.AddSeconds(ET) - utcNow;
    /// <summary>
    /// The check for an endless trait has to come first, as its time left is negative. A trait
    /// still counts at the exact moment it expires: with ET 1000 it is active at second 1000 and no
    /// longer at 1001.
    /// </summary>
    public virtual bool IsActive(DateTime utcNow) => ET < 1 || GetTimeLeft(utcNow) >= TimeSpan.Zero;
}

/// <summary>A trait that follows the calendar; its times are milliseconds.</summary>
public class RealWorldTemporaryTrait : TemporaryTrait
{
    /// <summary>
    /// The start in milliseconds since 1970. At 0 the trait has already begun.
    /// </summary>
    public long ST;

    /// <summary>
    /// Needed because the base method would take the milliseconds for seconds: 1,700,000,000,000
    /// seconds lie beyond the year 9999, and AddSeconds would throw.
    /// </summary>
    public override TimeSpan GetTimeLeft(DateTime utcNow) => DateTime.UnixEpoch.AddMilliseconds(ET) - utcNow;

    /// <summary>
    /// Adds the start to the base rule, with both ends included. With ST 5000 and ET 8000 the trait
    /// works from second 5 up to and including second 8; with ET 0 it works from second 5 on
    /// without end.
    /// </summary>
    public override bool IsActive(DateTime utcNow) =>
        utcNow >= DateTime.UnixEpoch.AddMilliseconds(ST) && (ET < 1 || GetTimeLeft(utcNow) >= TimeSpan.Zero);
}

public class DriverContractDetails
{
    public GameEnums.CarQuality CarQuality;
    public int Cost, Staff;
    /// <summary>In races; 0 in old contracts, which then have the usual length.</summary>
    public int Length;
}

public class DriverContractResult
{
    public bool? Success, WillRenew;
    public int? Patience, DealPoint, ContractRaceCount;
    public List<int>? DealOffer;
    public DriverContractDetails? Contract;
    public List<DriverCooldownData>? DriverCooldown;
}

public class PlayfabContractResult
{
    public DriverContractResult driverContract = new();
    public int? MN;
    public List<TemporaryTrait>? traits, replaced_driver_traits;
    public int? Version;
}

public class PlayfabSkipCooldownResult { public int PT; public List<DriverCooldownData> Cooldown = []; }
public class RenewResult { public int MN; public List<DriverCooldownData> Cooldown = []; }
public class DriverXPResults { public int PT, XP; }

public class UpgradeResponse
{
    public string ItemId = "";
    public int XP, Money;
    public int[] Stats = [];
    public int Level, TraitLevel;
}

public class RespecResponse { public string ItemId = ""; public int Tokens; public int[] Stats = []; public int Version; }

/// <summary>
/// The state of an owned driver card, as it lies in the item's custom data. Reading and writing go through here on
/// both sides, so that the keys and their defaults exist once.
/// </summary>
public sealed class DriverCardState
{
    /// <summary>
    /// These texts are the keys in the stored data. If one is changed, cards stored under the old
    /// key read as if the value were missing and get the default.
    /// </summary>
    public const string LEVEL_KEY = "Level", STATS_KEY = "Stats", TEMP_TRAITS_KEY = "TemporaryTraits",
        TEMP_TRAITS_KEY_2 = "TemporaryTraits2", TRAIT_LEVEL_KEY = "TraitLevel", CONTRACT_RACE_COUNT_KEY = "ContractRaceCount",
        XP_KEY = "XP", PATIENCE_KEY = "Patience", DEAL_POINT_KEY = "DealPoint", DEAL_OFFER_KEY = "DealOffer",
        CONTRACT_DETAILS_KEY = "Contract", RENEW_KEY = "Renew", VERSION_KEY = "Version", IN_HIRING_STATE = "InHire";

    /// <summary>What upgrades added to the six base stats.</summary>
    public int[] Stats = new int[6];
    /// <summary>
    /// Read fills this from two keys, but Write puts the whole list under the first.
    /// </summary>
    public List<TemporaryTrait> TemporaryTraits = [];
    public int TraitLevel, Level, XP, Patience, DealPoint, Version;
    /// <summary>Races left; none when the card has never had a contract.</summary>
    public int? ContractRaceCount;
    public List<int> DealOffer = [];
    public DriverContractDetails? Contract;
    /// <summary>
    /// A card without these keys counts as renewing and as not being hired.
    /// </summary>
    public bool Renew = true, InHire;

    /// <summary>
    /// Null or empty data gives a card with all defaults. Each key is read on its own, so one
    /// unreadable value doesn't cost the card its other values.
    /// </summary>
    public static DriverCardState Read(Dictionary<string, string>? data)
    {
        var values = new CustomData(data);
        // Only an array of exactly six is used, because the stats are looked up by index. One of
        // five values is dropped as a whole and replaced by six zeros, not padded.
        var stats = values.Get<int[]>(STATS_KEY, []);
        return new()
        {
            Stats = stats.Length == 6 ? stats : new int[6],
            TemporaryTraits =
                [.. values.Get<List<TemporaryTrait>>(TEMP_TRAITS_KEY, []),
                    .. values.Get<List<TemporaryTrait>>(TEMP_TRAITS_KEY_2, [])],
            TraitLevel = values.Get(TRAIT_LEVEL_KEY, 0),
            Level = values.Get(LEVEL_KEY, 0),
            XP = values.Get(XP_KEY, 0),
            Patience = values.Get(PATIENCE_KEY, 0),
            DealPoint = values.Get(DEAL_POINT_KEY, 0),
            Version = values.Get(VERSION_KEY, 0),
            ContractRaceCount = values.Get<int?>(CONTRACT_RACE_COUNT_KEY, null),
            DealOffer = values.Get<List<int>>(DEAL_OFFER_KEY, []),
            Contract = values.Get<DriverContractDetails?>(CONTRACT_DETAILS_KEY, null),
            Renew = values.Get(RENEW_KEY, true),
            InHire = values.GetFlag(IN_HIRING_STATE),
        };
    }

    /// <summary>
    /// Gives the complete state, meant to replace the old data. Keys that aren't in the result,
    /// such as the second one for temporary traits, have to go from the item: if they stayed, Read
    /// would add those traits a second time.
    /// </summary>
    public Dictionary<string, string> Write()
    {
        var data = new Dictionary<string, string>
        {
            [STATS_KEY] = CustomData.Text(Stats), [TRAIT_LEVEL_KEY] = CustomData.Text(TraitLevel),
            [LEVEL_KEY] = CustomData.Text(Level), [XP_KEY] = CustomData.Text(XP), [PATIENCE_KEY] = CustomData.Text(Patience),
            [DEAL_POINT_KEY] = CustomData.Text(DealPoint), [VERSION_KEY] = CustomData.Text(Version),
            [RENEW_KEY] = CustomData.Text(Renew), [IN_HIRING_STATE] = CustomData.Text(InHire),
        };
        // An empty list gets no key, which Read turns back into an empty list.
        if (TemporaryTraits.Count > 0) data[TEMP_TRAITS_KEY] = CustomData.Text(TemporaryTraits);
        // A count of 0 is written too; only null is left out. That keeps a contract with no races
        // left apart from a card that never had one.
        if (ContractRaceCount is { } races) data[CONTRACT_RACE_COUNT_KEY] = CustomData.Text(races);
        if (DealOffer.Count > 0) data[DEAL_OFFER_KEY] = CustomData.Text(DealOffer);
        if (Contract != null) data[CONTRACT_DETAILS_KEY] = CustomData.Text(Contract);
        return data;
    }
}

/// <summary>The state of an owned engine card, as it lies in the item's custom data.</summary>
public sealed class EngineCardState
{
    public const string TRAITS_UPGRADED_KEY = "UpTraitIdxs", MODES_UNLOCKED_KEY = "ModesUnlocked",
        MODE_CAR1_CHOICE_KEY = "ModesCar1Choice", MODE_CAR2_CHOICE_KEY = "ModesCar2Choice", PERF_LEVEL_KEY = "TSLevel",
        REL_LEVEL_KEY = "RelLevel", FE_LEVEL_KEY = "FELevel";

    public List<int> UpTraitIdxs = [];
    /// <summary>Per mode slot, the mode indices that are open besides the first.</summary>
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

    /// <summary>
    /// Unlike the driver card, this writes every key even when its list is empty, so merging the
    /// result into older data also clears what was there.
    /// </summary>
    public Dictionary<string, string> Write() => new()
    {
        [TRAITS_UPGRADED_KEY] = CustomData.Text(UpTraitIdxs), [MODES_UNLOCKED_KEY] = CustomData.Text(ModesUnlocked),
        [MODE_CAR1_CHOICE_KEY] = CustomData.Text(ModesCar1Choice), [MODE_CAR2_CHOICE_KEY] = CustomData.Text(ModesCar2Choice),
        [PERF_LEVEL_KEY] = CustomData.Text(TSLevel), [REL_LEVEL_KEY] = CustomData.Text(RelLevel),
        [FE_LEVEL_KEY] = CustomData.Text(FELevel),
    };

    /// <summary>
    /// Returns the list itself, so changing it changes this state. Every index other than 0 means
    /// the second car.
    /// </summary>
    public List<int> ModeChoices(int carIndex) => carIndex == 0 ? ModesCar1Choice : ModesCar2Choice;
}

/// <summary>An item's texts by key; a value that does not read counts as missing.</summary>
public readonly struct CustomData(Dictionary<string, string>? data)
{
    /// <summary>
    /// The text is parsed as JSON: "7" read as an int gives 7, while "abc" gives the value passed
    /// as missing.
    /// </summary>
    public T Get<T>(string key, T missing)
    {
        if (data == null || !data.TryGetValue(key, out var text)) return missing;
        try
        {
            // The text "null" parses without an error for lists and nullable types, so it needs
            // the fallback here. For a plain int it throws and ends up in the catch.
            return System.Text.Json.JsonSerializer.Deserialize<T>(text, VLTShared.Json.Options) ?? missing;
        }
        catch (System.Text.Json.JsonException)
        {
            return missing;
        }
    }

    /// <summary>
    /// Takes "True" as well as "true", whereas JSON only knows the lower-case form. Missing or
    /// unreadable means false, so it doesn't suit a flag that is true by default, such as Renew.
    /// </summary>
    public bool GetFlag(string key) =>
        data != null && data.TryGetValue(key, out var text) && bool.TryParse(text, out var flag) && flag;

    public static string Text<T>(T value) => VLTShared.Json.Write(value);
}
