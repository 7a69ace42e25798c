/*
 * Declares the calls by which the game has the backend change drivers' contracts, experience and
 * levels, with their requests and replies. A request names the driver and the choice made; the
 * reply brings back new balances and changed parts of the card's state. An offer is sent as four
 * numbers that OfferTerms gives names to, and returns as a list that RatedOffer reads.
 */
using System.Text.Json.Serialization;

namespace Career;

/// <summary>Server functions for drivers' contracts, experience and levels.</summary>
public interface IDriverFunctions
{
    PlayfabContractResult Driver_InitContract(RequestDriverContract request);
    PlayfabContractResult Driver_ResetContract(RequestDriverContract request);
    PlayfabContractResult Driver_OfferContract(RequestOfferDriverContract request);
    PlayfabContractResult Tutorials_OfferContract(RequestOfferDriverContract request);
    PlayfabContractResult Driver_HireDriver(RequestHireDriver request);
    PlayfabContractResult Driver_PissOffDriver(RequestDriverContract request);
    RenewResult Driver_RenewContract(RequestDriverContract request);
    PlayfabSkipCooldownResult Driver_SkipCooldown(RequestSkipCooldown request);
    DriverXPResults Driver_PurchaseXP(RequestPurchaseDriverXP request);
    UpgradeResponse Driver_UpgradeDriver(RequestUpgradeDriver request);
    RespecResponse Driver_RespecDriver(RequestUpgradeDriver request);
    PlayerRewardResult Driver_CollectDriverCompensation(RequestDriverCompensation request);
    void Driver_UpdateRemovedDriverLevel();
}

public class RequestDriverContract : RequestBase
{
    public string DriverID = "";
}

/// <summary>Offers a driver a contract. The request contains the <see cref="Terms"/> as four options.</summary>
public class RequestOfferDriverContract : RequestBase
{
    public string DriverID = "";
    /// <summary>
    /// In order: car quality, cost, staff and length. DriverCareerRules.RateOffer gives its full
    /// 100 for 2, 4, 3, 0. If Option3 isn't set it is 0, the length that scores best there, and not
    /// OfferTerms.StandardLength, which is -1.
    /// </summary>
    public int Option0, Option1, Option2, Option3;

    /// <summary>
    /// Only a view of the four options; ignored in JSON so that the terms aren't sent twice.
    /// </summary>
    [JsonIgnore]
    public OfferTerms Terms
    {
        // All four are integers, so the compiler wouldn't notice a swap; the argument names keep
        // the order visible. The setter must use the same order: terms of 1, 3, 2, 0 become
        // Option0 = 1, Option1 = 3, Option2 = 2, Option3 = 0.
        get => new(CarQuality: Option0, Cost: Option1, Staff: Option2, Length: Option3);
        set
        {
            Option0 = value.CarQuality;
            Option1 = value.Cost;
            Option2 = value.Staff;
            Option3 = value.Length;
        }
    }
}

public class RequestHireDriver : RequestBase
{
    public string DriverID = "", DriverToReplaceID = "";
}

public class RequestSkipCooldown : RequestBase
{
    public int SkipCost;
    public string DriverID = "";
}

public class RequestPurchaseDriverXP : RequestBase
{
    public int DriverIndex;
}

/// <summary>
/// Used for both upgrading and respeccing, so a change for one call affects the other.
/// </summary>
public class RequestUpgradeDriver : RequestBase
{
    public string cardID = "";
    public int[] stats = [];
}

public class RequestDriverCompensation : RequestBase
{
    public int Amount;
}

public class DriverContractResult
{
    /// <summary>
    /// Null means that the reply gives no value, which isn't the same as false or 0. In
    /// DriverCardState, a ContractRaceCount of 0 means no contract, but null the default length.
    /// </summary>
    public bool? Success, WillRenew;
    public int? Patience, DealPoint, ContractRaceCount;
    /// <summary>The last offer, as a list that <see cref="RatedOffer"/> reads.</summary>
    public List<int>? DealOffer;
    public DriverContractDetails? Contract;
    public List<DriverCooldownData>? DriverCooldown;
}

public class PlayfabContractResult
{
    public DriverContractResult driverContract = new();
    /// <summary>The player's new balance of money.</summary>
    public int? MN;
    public List<TemporaryTrait>? traits, replaced_driver_traits;
    public int? Version;
}

public class PlayfabSkipCooldownResult
{
    /// <summary>The player's new balance of tokens.</summary>
    public int PT;
    public List<DriverCooldownData> Cooldown = [];
}

/// <summary>
/// Unlike PlayfabContractResult, this has no contract or race count, so the caller can't take the
/// renewed state from it.
/// </summary>
public class RenewResult
{
    /// <summary>The player's new balance of money.</summary>
    public int MN;
    public List<DriverCooldownData> Cooldown = [];
}

public class DriverXPResults
{
    /// <summary>The player's new balance of tokens, and the driver's experience.</summary>
    public int PT, XP;
}

public class UpgradeResponse
{
    public string ItemId = "";
    public int XP, Money;
    public int[] Stats = [];
    public int Level, TraitLevel;
}

public class RespecResponse
{
    public string ItemId = "";
    public int Tokens;
    public int[] Stats = [];
    public int Version;
}
