/*
 * Holds data that server functions send back, with no logic apart from UserPlayfabData.Clone. The
 * livery, vehicle and card-check answers derive from PlayerRewardResult, so its members sit beside
 * their own, while other answers hold rewards or currencies in fields. Nullable members start as
 * null and show a caller which parts of an answer were filled in.
 */
namespace Career;

public class RaceStatsSerialized { public QualifyingPower RaceStats = new(); }

/// <summary>The qualifying powers of both cars.</summary>
public class QualifyingPower { public int Q1, Q2; }

public class TeamSerializedContainer
{
    public TeamSerialized Team = new();
    public QualifyingPower QualifyingPower = new();
    public int Car1Perf, Car2Perf;
}

public enum VIPStatus { Unknown, NotVIP, GoldVIP, SilverVIP }

public class UserPlayfabData
{
    public string PlayFabId = "", DisplayName = "", FacebookId = "", AvatarUrl = "";
    /// <summary>
    /// Set explicitly because the enum's zero value is Unknown; without this a new object would
    /// read Unknown instead of NotVIP.
    /// </summary>
    public VIPStatus VIPStatus = VIPStatus.NotVIP;

    /// <summary>
    /// Copies field by field. That is enough for an independent copy because strings can't be
    /// changed in place and VIPStatus is a value; a list or other mutable object added here would
    /// be shared between both copies.
    /// </summary>
    public UserPlayfabData Clone() => (UserPlayfabData)MemberwiseClone();
}

public class UserProfileInfo
{
    public string PlayFabId = "";
    public Dictionary<string, string> ProfileSelectionData = [];
    public int LiveryID;
}

public class OpponentData
{
    public string PlayFabId = "";
    public UserPlayfabData UserData = new();
    public TeamSerializedContainer TeamData = new();
    public UserProfileInfo ProfileInfo = new();
    public bool Reported, Hidden;
}

public class ValidateCardsResult : PlayerRewardResult
{
    public bool HasBeenUpdated;
    public SponsorPlayerData? SponsorData;
}

public class PurchaseDevItemResults { public DevelopmentCurency DevCurrency = new(); public int PT; }

public class SponsorOptionResponse { public SponsorObjective A = new(), B = new(); }
/// <summary>
/// The reward is nested here under its own name, unlike in PurchaseLiveryResult, which inherits its
/// reward members, so readers of the two need different paths.
/// </summary>
public class SponsorCollectionResponse { public SponsorPlayerData playerData = new(); public PlayerRewardResult reward = new(); }

public class PurchaseLiveryResult : PlayerRewardResult { public int LiveryId; }
public class PurchaseVehicleResult : PlayerRewardResult { public int VehicleId; }
public class PlayfabPurchaseCosmeticResult { public int TT; public string ID = ""; public int CT; }
public class PlayfabPurchaseCustomEngineColourResult { public int TT, ID, CID; }

public class EngineUpgradeInProgress
{
    public string ItemInstanceId = "";
    public int UpgradeType, RacesLeft, TraitSlotIndex, EngineModeSlot, EngineModeIndexInSlot;
}

public class EngineUpgradeFinishedResponse
{
    public bool Success;
    /// <summary>
    /// Null means that no number was given, which is not the same as 0.
    /// </summary>
    public int? PT;
    public DevelopmentCurency? DC;
    public EngineUpgradeInProgress? UpgradeInfo;
    public EngineModeUpgradeResponse? EngineModeUpgradeResponse;
    public TraitUpgradeResponse? TraitUpgradeResponse;
    public EngineLevelUpgradeResponse? LevelUpgradeResponse;
}

public class EngineLevelUpgradeResponse { public string ItemId = "", InventoryItemID = ""; public int NewLevel; }
public class EngineModeUpgradeResponse { public string ItemId = ""; public int SlotIndex, ModeIndex, CarId; }
public class AllEngineModeSelectedResponse { public string ItemId = ""; public int[] ModeArray = []; public int CarId; }
/// <summary>
/// One letter apart from AllEngineModeSelectedResponse: this has two mode lists and no CarId, that
/// one a single array and a CarId.
/// </summary>
public class AllEnginesModesSelectedResponse { public string ItemId = ""; public List<int> Modes1 = [], Modes2 = []; }
public class TraitUpgradeResponse { public string ItemId = ""; public int TraitUpgraded; }

public class LeaderboardPlayerInfo
{
    public string PlayfabID = "";
    public int Wins, Races, Podiums, TotalPlacements, TournamentsWon, TournamentsBestPlacement, Tier, LiveryID;
    public Dictionary<string, string> Cosmetics = [];
    public string Driver1 = "", Driver2 = "";
    public List<TournamentDay> TournamentPts = [];
    public VIPStatus VIPStatus = VIPStatus.NotVIP;

    public class TournamentDay { public int Day, Val; }
}
