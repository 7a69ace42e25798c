using System.Text.Json.Serialization;

namespace Career;

/// <summary>
/// A temporary trait and its expiry time, in seconds since 1970.
/// If the expiry time is below 1, the trait never expires.
/// </summary>
public class TemporaryTrait
{
    public int ID;
    public long ET;

    public virtual TimeSpan GetTimeLeft(DateTime utcNow) => DateTime.UnixEpoch.AddSeconds(ET) - utcNow;
    public virtual bool IsActive(DateTime utcNow) => ET < 1 || GetTimeLeft(utcNow) >= TimeSpan.Zero;
}

/// <summary>
/// A temporary trait that starts and ends at fixed times, which are given in milliseconds since 1970.
/// </summary>
public class RealWorldTemporaryTrait : TemporaryTrait
{
    public long ST;

    public override TimeSpan GetTimeLeft(DateTime utcNow) => DateTime.UnixEpoch.AddMilliseconds(ET) - utcNow;

    public override bool IsActive(DateTime utcNow) =>
        utcNow >= DateTime.UnixEpoch.AddMilliseconds(ST) && (ET < 1 || GetTimeLeft(utcNow) >= TimeSpan.Zero);
}

public class DriverContractDetails
{
    public GameEnums.CarQuality CarQuality;
    public int Cost, Staff;
    /// <summary>The contract's length in races; 0 in old contracts, which have the standard length.</summary>
    public int Length;
}

/// <summary>
/// The state of an owned driver card, stored in the item's custom data. Game and backend
/// both read and write it with this class, so that they use the same keys and defaults.
/// </summary>
public sealed class DriverCardState
{
    public const string LEVEL_KEY = "Level",
        STATS_KEY = "Stats",
        TEMP_TRAITS_KEY = "TemporaryTraits",
        TEMP_TRAITS_KEY_2 = "TemporaryTraits2",
        TRAIT_LEVEL_KEY = "TraitLevel",
        CONTRACT_RACE_COUNT_KEY = "ContractRaceCount",
        XP_KEY = "XP",
        PATIENCE_KEY = "Patience",
        DEAL_POINT_KEY = "DealPoint",
        DEAL_OFFER_KEY = "DealOffer",
        CONTRACT_DETAILS_KEY = "Contract",
        RENEW_KEY = "Renew",
        VERSION_KEY = "Version",
        IN_HIRING_STATE = "InHire";

    /// <summary>The points that upgrades have added to the driver's six base stats.</summary>
    public int[] Stats = new int[6];
    public List<TemporaryTrait> TemporaryTraits = [];
    public int TraitLevel, Level, XP, Patience, DealPoint, Version;
    /// <summary>
    /// How many races the driver's contract still lasts; 0 if he has
    /// none. If it is null, the game assumes the default length.
    /// </summary>
    public int? ContractRaceCount;

    /// <summary>Whether the driver races for the team: his contract has races left.</summary>
    [JsonIgnore] public bool IsUnderContract => ContractRaceCount > 0;

    /// <summary>
    /// The last offer in the current contract talks, as a list that
    /// <see cref="RatedOffer"/> reads; empty if there is none.
    /// </summary>
    public List<int> DealOffer = [];
    public DriverContractDetails? Contract;
    public bool IsWillingToRenewContract = true, IsHiringPending;

    public static DriverCardState Read(Dictionary<string, string>? data)
    {
        var values = new CustomData(data);
        var stats = values.Get<int[]>(STATS_KEY, []);
        return new()
        {
            Stats = stats.Length == 6 ? stats : new int[6],
            TemporaryTraits =
            [
                .. values.Get<List<TemporaryTrait>>(TEMP_TRAITS_KEY, []),
                .. values.Get<List<TemporaryTrait>>(TEMP_TRAITS_KEY_2, [])
            ],
            TraitLevel = values.Get(TRAIT_LEVEL_KEY, 0),
            Level = values.Get(LEVEL_KEY, 0),
            XP = values.Get(XP_KEY, 0),
            Patience = values.Get(PATIENCE_KEY, 0),
            DealPoint = values.Get(DEAL_POINT_KEY, 0),
            Version = values.Get(VERSION_KEY, 0),
            ContractRaceCount = values.Get<int?>(CONTRACT_RACE_COUNT_KEY, null),
            DealOffer = values.Get<List<int>>(DEAL_OFFER_KEY, []),
            Contract = values.Get<DriverContractDetails?>(CONTRACT_DETAILS_KEY, null),
            IsWillingToRenewContract = values.Get(RENEW_KEY, true),
            IsHiringPending = values.GetFlag(IN_HIRING_STATE),
        };
    }

    public Dictionary<string, string> ToItemCustomData()
    {
        var data = new Dictionary<string, string>
        {
            [STATS_KEY] = CustomData.Text(Stats),
            [TRAIT_LEVEL_KEY] = CustomData.Text(TraitLevel),
            [LEVEL_KEY] = CustomData.Text(Level),
            [XP_KEY] = CustomData.Text(XP),
            [PATIENCE_KEY] = CustomData.Text(Patience),
            [DEAL_POINT_KEY] = CustomData.Text(DealPoint),
            [VERSION_KEY] = CustomData.Text(Version),
            [RENEW_KEY] = CustomData.Text(IsWillingToRenewContract),
            [IN_HIRING_STATE] = CustomData.Text(IsHiringPending),
        };
        if (TemporaryTraits.Count > 0) data[TEMP_TRAITS_KEY] = CustomData.Text(TemporaryTraits);
        if (ContractRaceCount is { } races) data[CONTRACT_RACE_COUNT_KEY] = CustomData.Text(races);
        if (DealOffer.Count > 0) data[DEAL_OFFER_KEY] = CustomData.Text(DealOffer);
        if (Contract != null) data[CONTRACT_DETAILS_KEY] = CustomData.Text(Contract);
        return data;
    }
}

/// <summary>
/// A driver who refuses to negotiate for a number of races. The properties D and R
/// only read older records, in which the two fields are stored under these short names.
/// </summary>
public class DriverCooldownData
{
    public string DriverID = "";
    public int RacesRemaining;

    [JsonInclude] public string D { private get => ""; set => DriverID = value; }
    [JsonInclude] public int R { private get => 0; set => RacesRemaining = value; }
}

public class DriverBalanceData : BalanceData
{
    public const int MAX_DRIVER_STAT_VALUE = 100, TRAIT_LEVELS = 3;

    public enum DriverStats { Overtaking, Defending, Smoothness, Race, Qualifying, Starts, Count }

    public string FirstName = "", LastName = "", ThreeLetterName = "";
    public int mNationality;
    /// <summary>The ID of the driver's permanent trait at each trait level.</summary>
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
    /// <summary>The driver's stats: another name of <see cref="Stats"/>.</summary>
    [JsonIgnore] public int[] DS => Stats;

    public bool HasPortrait() => Portrait is { Length: > 0 };
    public int GetStat(DriverStats stat) => Stats[(int)stat];
    public int GetOverallStat() => (int)MathF.Floor(Stats.Sum() / (float)Stats.Length);
    public int GetOverallStatSubLevel() => Stats.Sum() % Stats.Length;
    public int GetQuality() => GetRarityForOverallRating(GetOverallStat());

    public static int GetRarityForOverallRating(int overall) =>
        overall switch { > 84 => 5, > 79 => 4, > 74 => 3, > 69 => 2, > 59 => 1, _ => 0 };
}

public class DriverLevelCostAndXP
{
    public int[] XP = [], Price = [];
    public int XPBoost, Respec, SkipWontSign;
}

public class ContractBalanceData
{
    public int[] Costs = [], Staff = [];
    public int DealPoint, BasePatience;
}

public class DriverRemovalGroup
{
    public int GroupId;
    public List<string> DriverIds = [];
}
