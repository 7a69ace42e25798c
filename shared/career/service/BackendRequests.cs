namespace Career;

/// <summary>An answer that says no more than that it worked.</summary>
public sealed class DoneReply;

// ---- session ----

/// <summary>Logs a device in. The answer brings everything that the game needs to start.</summary>
/// <param name="IsSeasoned">Whether a new team starts with the first steps and the first series completed, if the backend allows that.</param>
/// <param name="Newcomer">Whether a new player starts with the first steps; otherwise his team is founded already.</param>
/// <param name="Run">Tells apart games that are open at the same time with the same device ID, which is copied along with a game's folder.</param>
public sealed record LoginRequest(string DeviceId, bool CreateAccount = true, bool IsSeasoned = false, bool Newcomer = false, string? Run = null) : BackendRequest<LoginReply>;

public sealed class LoginReply
{
    public string PlayerId = "";
    /// <summary>What other services ask for as proof of this login. A secret: never logged.</summary>
    public string SessionTicket = "";
    public string EntityId = "", EntityType = "title_player_account";
    public bool NewlyCreated;
    public DateTime? LastLoginTime;
    /// <summary>
    /// Sent once after a damaged career was restored from a backup: how many hours
    /// are lost. Negative if there was no backup, so that a new career has begun.
    /// </summary>
    public int? RestoredHours;
    public LoginPayload Payload = new();
    public List<string> ExperimentVariants = [];
    public Dictionary<string, string> ExperimentVariables = [];
}

public sealed class LoginPayload
{
    public PlayerProfile Profile = new();
    /// <summary>Every key of the remote configuration, under its stored name (with the version where it has one).</summary>
    public Dictionary<string, string> TitleData = [];
    public Dictionary<string, string> ReadOnlyData = [];
    public int ReadOnlyDataVersion;
    public List<Statistic> Statistics = [];
    public List<ItemInstance> Inventory = [];
    /// <summary>Balances by currency id: MN, PT, EC, TT, IR.</summary>
    public Dictionary<string, int> VirtualCurrency = [];
}

/// <summary>Lets another identity open the player's account as well. One that opens somebody else's is refused.</summary>
/// <param name="Moves">Whether the identity opens this account from now on even if it opened another one before.</param>
public sealed record LinkIdentityRequest(string Identity, bool Moves = false) : BackendRequest<DoneReply>;

/// <summary>Takes an identity away from the account; the last one stays.</summary>
public sealed record UnlinkIdentityRequest(string Identity) : BackendRequest<DoneReply>;

/// <summary>Makes a key that opens the career on any machine. An older one opens nothing from then on.</summary>
public sealed record MakeRecoveryKeyRequest : BackendRequest<RecoveryKeyReply>;

/// <summary>The key is sent only this once: the backend itself keeps no more than its hash.</summary>
public sealed class RecoveryKeyReply { public string Key = ""; }

/// <summary>Which career a key opens, to be asked before it takes the place of another.</summary>
public sealed record FindCareerRequest(string Key) : BackendRequest<FoundCareerReply>;
public sealed class FoundCareerReply { public string PlayerId = "", Team = ""; public int Series; public DateTime? LastPlayed; }

/// <summary>Shows the player's name and picture to those he has raced with, or no longer.</summary>
/// <param name="Picture">A small PNG as text; null for the team's badge.</param>
public sealed record LinkProfileRequest(bool Linked, string? Picture = null) : BackendRequest<DoneReply>;
public sealed record GetPictureRequest(string PlayerId) : BackendRequest<PictureReply>;
public sealed class PictureReply { public string? Picture; }

public sealed record GetServerTimeRequest : BackendRequest<ServerTimeReply>;
public sealed class ServerTimeReply { public DateTime Time; }

// ---- server functions ----

/// <param name="CallId">Given by callers that may send a call again: the same id is answered again, but happens once.</param>
public sealed record ExecuteFunctionRequest(string Function, string ArgumentJson, string? CallId = null)
    : BackendRequest<FunctionReply>;

public sealed class FunctionReply
{
    public string FunctionName = "";
    /// <summary>The result as JSON text; null if the function failed. A refusal parses as <see cref="ErrorDetails"/>.</summary>
    public string? FunctionResult;
    public FunctionFailure? Error;
    public int ExecutionTimeMilliseconds;

    /// <summary>
    /// Why the function refused; null if it did what was asked. A result isn't
    /// always an object: it can also be a number, a list, true or false.
    /// </summary>
    public string? GetRefusal() => FunctionResult is { } result && result.AsSpan().TrimStart() is ['{', ..] && result.Contains("errorDetails")
        ? VLTShared.Json.Read<ErrorDetails>(result).errorDetails : null;
}

public sealed class FunctionFailure { public string Error = "", Message = "", StackTrace = ""; }

/// <summary>How a server function refuses inside an otherwise successful reply.</summary>
public sealed class ErrorDetails { public string? errorDetails, stackTrace; }

// ---- reads ----

/// <summary>Remote configuration by stored key; all of it when no key is named. Unknown keys are left out.</summary>
public sealed record GetTitleDataRequest(IReadOnlyList<string>? Keys = null) : BackendRequest<DataReply>;

/// <summary>Read-only player data by key; one's own unless a player is named, whose public keys then are answered.</summary>
public sealed record GetReadOnlyDataRequest(IReadOnlyList<string>? Keys = null, string? PlayerId = null)
    : BackendRequest<DataReply>;

public sealed class DataReply { public Dictionary<string, string> Data = []; public int DataVersion; }

public sealed record GetStatisticsRequest(IReadOnlyList<string>? Names = null) : BackendRequest<StatisticsReply>;
public sealed class StatisticsReply { public List<Statistic> Statistics = []; }
public sealed class Statistic { public string StatisticName = ""; public int Value, Version; }

public sealed record GetInventoryRequest : BackendRequest<InventoryReply>;
public sealed class InventoryReply { public List<ItemInstance> Inventory = []; public Dictionary<string, int> VirtualCurrency = []; }

public sealed record GetPlayerSegmentsRequest : BackendRequest<NamesReply>;
public sealed record GetPlayerTagsRequest : BackendRequest<NamesReply>;
public sealed class NamesReply { public List<string> Names = []; }

public sealed record GetPlayerProfileRequest(string? PlayerId = null) : BackendRequest<PlayerProfile>;

public sealed class PlayerProfile
{
    public string PlayerId = "", DisplayName = "", AvatarUrl = "";
    public List<string> Tags = [];
    public DateTime Created;
    public DateTime? LastLogin;
    /// <summary>Told to the player alone.</summary>
    public string? ContactEmail;
    /// <summary>Whether a recovery key opens this career; told to the player alone.</summary>
    public bool Secured;
}

/// <summary>Where a bundle can be downloaded, or a file address when the game runs alone.</summary>
public sealed record GetContentAddressRequest(string Key) : BackendRequest<ContentAddressReply>;
public sealed class ContentAddressReply { public string Url = ""; }

public sealed record GetTitleNewsRequest(int Count = 10) : BackendRequest<TitleNewsReply>;
public sealed class TitleNewsReply { public List<TitleNewsItem> News = []; }
public sealed class TitleNewsItem
{
    public string NewsId = "", Title = "", Body = "";

    /// <summary>In UTC. Authors may write it in their own time zone.</summary>
    public DateTime Timestamp { get; set => field = value.Kind == DateTimeKind.Local ? value.ToUniversalTime() : value; }
}

// ---- boards ----

/// <summary>A piece of a board. Positions count from 0.</summary>
public sealed record GetLeaderboardRequest(string StatisticName, int StartPosition = 0, int MaxResultsCount = 100,
    int? Version = null, bool FriendsOnly = false) : BackendRequest<LeaderboardReply>;

/// <summary>The places around a player, one's own unless another is named.</summary>
public sealed record GetLeaderboardAroundPlayerRequest(string StatisticName, int MaxResultsCount = 1,
    string? PlayerId = null, int? Version = null, bool FriendsOnly = false) : BackendRequest<LeaderboardReply>;

public sealed class LeaderboardReply { public List<LeaderboardEntry> Leaderboard = []; public int Version; public DateTime? NextReset; }

public sealed class LeaderboardEntry
{
    public string PlayerId = "", DisplayName = "", AvatarUrl = "";
    public int Position, StatValue;

    /// <summary>How the team shows itself; nothing for those who never chose.</summary>
    public Dictionary<string, string> Cosmetics = [];

    public VIPStatus Membership;

    /// <summary>Others have complained about the name: it is not shown.</summary>
    public bool SanitiseName;

    /// <summary>"T_7_2_1": in tournament 7 the team has run one race on its third day.</summary>
    public List<string> Tags = [];
}

// ---- shop ----

public sealed record GetCatalogItemsRequest : BackendRequest<CatalogReply>;
public sealed class CatalogReply { public List<CatalogItem> Catalog = []; }
public sealed class CatalogItem
{
    public string ItemId = "", ItemClass = "", DisplayName = "", Description = "", CustomData = "";
    public Dictionary<string, uint> VirtualCurrencyPrices = [];
    public List<string> Tags = [];
    public CatalogBundle? Bundle;
}
public sealed class CatalogBundle { public List<string> BundledItems = []; public Dictionary<string, uint> BundledVirtualCurrencies = []; }

public sealed record GetStoreItemsRequest(string StoreId) : BackendRequest<StoreReply>;
public sealed class StoreReply { public string StoreId = ""; public List<StoreItem> Store = []; }
public sealed class StoreItem
{
    public string ItemId = "";
    public Dictionary<string, uint> VirtualCurrencyPrices = [];
    /// <summary>JSON text.</summary>
    public string CustomData = "";
}

/// <summary>Buys an item. The price is the one shown; the purchase is refused when the catalogue holds another.</summary>
/// <param name="CallId">As with server functions: sent again under the same id, it is bought once.</param>
public sealed record PurchaseItemRequest(string ItemId, string VirtualCurrency, int Price, string? StoreId = null, string? CallId = null)
    : BackendRequest<PurchaseReply>;

/// <summary>The new balances and everything that came with the purchase.</summary>
public sealed class PurchaseReply : PlayerRewardResult
{
    /// <summary>
    /// Materials, cosmetics, liveries and currencies, each with the amount that
    /// was added. The new total of a currency also takes the price into account.
    /// </summary>
    public List<GlobalPlayerResult> Contents = [];
    public List<int> Vehicles = [];
}

// ---- the player's own profile ----

public sealed record UpdateDisplayNameRequest(string DisplayName) : BackendRequest<DisplayNameReply>;
public sealed class DisplayNameReply { public string DisplayName = ""; }
public sealed record UpdateContactEmailRequest(string Email) : BackendRequest<DoneReply>;
public sealed record UpdateAvatarUrlRequest(string ImageUrl) : BackendRequest<DoneReply>;

/// <summary>What boards and their readers agree on.</summary>
public static class BoardConventions
{
    /// <summary>An account that stands last on every board: its position is the number of players, or of votes.</summary>
    public const string CountId = "C0C0C0C0C0C0C0C0";
}
