/*
 * Holds one call's arguments per class, as public fields without any logic or checks. The classes
 * derive from RequestBase, except AnalyticsLog, which is an element of RequestLogAnalytics.
 * Strings, lists and arrays start empty, numbers at 0 and flags at false, so an argument left out
 * can't be told from one set to that value; a nullable argument starts as null and can. Names
 * differ in letter case, such as CardID and cardID, and a rename or a change of case alters what a
 * name-based serializer writes.
 */
namespace Career;

// The arguments of the server functions, under the names by which both sides know them.

public class SetLanguageRequest : RequestBase { public string language = ""; }
public class PushInvitationRequest : RequestBase
{
    public string groupUniqueCode = "", gameVersion = "", targetPlayfabID = "";
}
public class SetFirebaseTokenRequest : RequestBase { public string token = ""; }
public class RequestLogAnalytics : RequestBase { public List<AnalyticsLog> logs = []; }
public class RequestUserVersionDataUpdate : RequestBase { public UserVersionData userVersionData = new(); }
public class RequestUpgradeStaff : RequestBase { public int staffMultiplier; }
public class RequestLevelUpPart : RequestBase { public int PartId, NumberOfLevels; }
public class RequestOnTutorialSeen : RequestBase { public int tutorialID, itemChoiceId; }
public class RequestPurchaseLivery : RequestBase { public int liveryID; }
public class RequestPurchaseCosmetic : RequestBase
{
    public int cosmeticType;
    public string cosmeticID = "";
    public int cosmeticCost;
}
public class RequestPurchaseVehicle : RequestBase { public int vehicleID; }
public class RequestSponsorSelectOption : RequestBase { public int optionIndex; }
public class RequestRedeemPurchasedCosmetics : RequestBase { public string ItemID = ""; }
public class RequestTutorialLiveryPick : RequestBase { public int optionIndex; }
public class RequestPurchasedDeal : RequestBase
{
    public string SlotID = "", ItemID = "", StoreID = "";
    /// <summary>
    /// Starts at DateTime.MinValue, in the year 1, so a deal whose end was not set looks long over.
    /// </summary>
    public DateTime EndTime;
}
public class RequestGetPurchasedItems : RequestBase { public string ItemID = ""; }
public class RequestRushPart : RequestBase { public int PartId; public bool WatchAd; }
public class RequestBuildPart : RequestBase { public int PartId; }
public class RequestImprovePart : RequestBase { public int PartId, CarIndex; public bool IsPerformance; }
/// <summary>
/// Sends a whole Part, where the build, rush and improve requests name one by PartId.
/// </summary>
public class RequestFitPart : RequestBase { public Part Part = new(); public int CarIndex; public bool SwapParts; }
public class RequestSwapParts : RequestBase { public int PartId; }
public class RequestGetAllMatchPlayersSimStats : RequestBase
{
    /// <summary>
    /// Entries hold an isBot flag beside the id, which the plain strings of
    /// RequestGetAllMatchPlayerQualifyingStats can't carry.
    /// </summary>
    public List<SimStatsPlayerEntry> players = [];
    public int rulesetID;
}
public class RequestGetAllMatchPlayerQualifyingStats : RequestBase
{
    public List<string> players = [];
    public int rulesetID;
}
public class RequestCheckForHQUpdate : RequestBase { public string EngineerCreationData = ""; }
public class RequestFillApplicantSlot : RequestBase
{
    public int ApplicantSlot;
    public string EngineerCreationData = "";
}
public class RequestRejectEngineer : RequestBase { public int ApplicantSlot; }
public class RequestHireEngineer : RequestBase { public int ApplicantSlot; }
public class RequestStartProject : RequestBase { public int ProjectID; }
public class RequestRushProject : RequestBase { public bool WatchAd; }
public class RequestInitializeHQ : RequestBase { public string EngineerCreationData = ""; }
public class RequestFetchOpponentDecks : RequestBase { public List<string> PlayFabIds = []; public bool isEvent; }
public class RequestGoRacing : RequestBase { public int ChampionshipID, TierID, RaceIndex, GameMode; }
/// <summary>
/// Gives just the mode, while RequestGoRacing also has championship, tier and race, so this request
/// alone doesn't say which race is paid for.
/// </summary>
public class RequestPayForRace : RequestBase { public int GameMode; }
public class RequestSelectEventTeam : RequestBase { public int teamIndex; }
public class RequestJoinChampionship : RequestBase { public int ChampionshipID; }
public class RequestUnlockEngineMode : RequestBase
{
    public string ItemId = "";
    public int EngineModeSlot, ModeIndexInSlot;
}
/// <summary>
/// This and the next two have the same shape, so the class, not its content, tells which of the
/// three upgrades is meant.
/// </summary>
public class RequestStartEngineFuelEfficiencyUpgrade : RequestBase { public string CardID = ""; }
public class RequestStartEngineReliabilityUpgrade : RequestBase { public string CardID = ""; }
public class RequestStartEngineTopSpeedUpgrade : RequestBase { public string CardID = ""; }
public class RequestUpgradeEngineTrait : RequestBase { public string CardID = ""; public int TraitID; }
public class RequestChooseAllEngineModes : RequestBase
{
    public string ItemId = "";
    /// <summary>
    /// Entries are nullable, so null at a position is distinct from mode 0: [2, null, 0] has modes
    /// at positions 0 and 2 and none at 1.
    /// </summary>
    public int?[] AllSelectedModes = [];
    public int CarId;
}
/// <summary>
/// One letter apart from RequestChooseAllEngineModes: this has two arrays and no CarId, that one a
/// single array and a CarId.
/// </summary>
public class RequestChooseAllEnginesModes : RequestBase
{
    public string ItemId = "";
    public int?[] Modes1 = [], Modes2 = [];
}
public class RequestChooseEngineMode : RequestBase
{
    public string ItemId = "";
    public int EngineModeSlot, ModeIndexInSlot, CarId;
}
/// <summary>
/// The entries of stats have no names, so both sides have to agree on their order.
/// </summary>
public class RequestUpgradeDriver : RequestBase { public string cardID = ""; public int[] stats = []; }
public class RequestPostRaceResults : RequestBase { public string message = ""; }
public class RequestSelectMultipleCosmetic : RequestBase
{
    /// <summary>
    /// Types and IDs travel in two arrays, so a reader that pairs them by position has to make sure
    /// first that the lengths match.
    /// </summary>
    public int[] cosmeticType = [];
    public string[] cosmeticID = [];
}
public class RequestCollectEndSeasonLeaderboardRewards : RequestBase
{
    public int PlayerFriendsPosition, PlayerFriendsScore, PlayerFriendsLeaderboardVersion;
}
public class RequestDriverContract : RequestBase { public string DriverID = ""; }
public class RequestSkipCooldown : RequestBase { public int SkipCost; public string DriverID = ""; }
public class RequestHireDriver : RequestBase { public string DriverID = "", DriverToReplaceID = ""; }
public class RequestOfferDriverContract : RequestBase
{
    public string DriverID = "";
    public int Option0, Option1, Option2, Option3;
}
public class RequestPurchaseDriverXP : RequestBase { public int DriverIndex; }
public class RequestReportPlayerName : RequestBase { public string ReportedPlayfabID = ""; }
public class RequestSetLiverySelection : RequestBase { public int livID; }
public class RequestEquipLivery : RequestBase { public int liveryID; }
public class RequestSubmitTeam : RequestBase
{
    public bool isRaceStart;
    public List<string> Drivers = [], Strategies = [], Engines = [];
}
public class RequestSetPlayersInRaceFlag : RequestBase
{
    public string[] playfabIDs = [];
    /// <summary>
    /// One flag for the whole of playfabIDs, so players who need different values take separate
    /// requests.
    /// </summary>
    public bool inRaceFlag;
    public int gameMode;
    public string clusterIPAddress = "";
}
public class RequestClearGroupDataSingle : RequestBase { public string id = ""; }
public class RequestPurchaseDevItem : RequestBase { public int DevItem, Amount; }
public class RequestPlayerLeaderboardInfo : RequestBase
{
    public string playfabID = "";
    public bool isTournament;
    public int tournamentID;
}
/// <summary>
/// An unset driverID is null, not an empty string as in RequestDriverContract, so an outcome
/// without a driver can be told apart.
/// </summary>
public class RequestDilemmaOutcome : RequestBase { public int outcome; public string? driverID; }
public class RequestCastPublicVote : RequestBase { public int ChoiceIndex; }
public class RequestSetBannedStrat : RequestBase { public string? StratId; }
public class RequestOnTooltipSeen : RequestBase { public List<int> tooltips = []; }
public class RequestUpdateNewUserFlag : RequestBase { public bool NewUser; }
public class RequestUpdateNotifyFriendsOnline : RequestBase { public bool Notify; }
public class RequestSetBanTypeObserved : RequestBase { public long ObservedbanEndTime; public bool IsPublicBan; }
public class RemoveDuplicatesRequest : RequestBase { public List<string> duplicates = []; }
public class RequestRetentionAdvertWatch : RequestBase { public int adIndex; }
public class RequestSeasonPassClaim : RequestBase { public int seasonPassID, level, path; }
public class RequestDriverCompensation : RequestBase { public int Amount; }
public class RequestUpdateDisplayFBPic : RequestBase { public bool Display; }

/// <summary>
/// The json member is text, so it is escaped a second time if the request around it is sent as
/// JSON.
/// </summary>
public class AnalyticsLog { public string category = "", json = ""; }
public class FacebookReferralRewardRequest : RequestBase { public string playerID = ""; }
/// <summary>
/// FL and P are int here but bool in RewardsResult; C# doesn't convert between the two by itself,
/// so code that carries them over has to map them.
/// </summary>
public class SinglePlayerResultRequest : RequestBase { public int D1Pos, D2Pos, Q1, Q2, SP, FL, P, Pits; }
/// <summary>
/// The path starts as Free, the enum's zero value, so a claim on the Ad path has to set it.
/// </summary>
public class DailyLoginDataClaimRequest : RequestBase { public int dayIndex; public DailyLoginPathType path; }
public class CustomEngineUpgradeRequest : RequestBase { public int column, index; }
public class CustomEngineTraitRequest : RequestBase { public int index; public int? traitID; }
public class CustomEngineModeRequest : RequestBase { public int CarId, index, mode; }
public class CustomEngineNameRequest : RequestBase { public string Name = ""; }
public class CustomEngineColourRequest : RequestBase { public int Colour1, Colour2; }
public class CustomEnginePurchaseColourRequest : RequestBase { public int CosmeticID; }
public class CustomEngineResetRequest : RequestBase { public int TournamentID, RosterID; }
