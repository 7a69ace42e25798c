namespace Career;

/// <summary>The empty reply to a request that has succeeded.</summary>
public sealed class EmptyReply;

// ---- session ----

/// <summary>Logs a device in. The reply contains everything that the game needs to start.</summary>
/// <param name="IsSeasoned">
/// Whether a new career starts in the second series, without the tutorial. Has priority
/// over <paramref name="Newcomer"/>, but only works if the backend allows it.
/// </param>
/// <param name="Newcomer">
/// Whether a new career starts with the tutorial. Otherwise, the tutorial counts as completed.
/// </param>
/// <param name="Run">
/// A random ID for each start of the game. It tells apart games that run at the same time with a copied device ID.
/// </param>
public sealed record LoginRequest(
    string DeviceId,
    bool CreateAccount = true,
    bool IsSeasoned = false,
    bool Newcomer = false,
    string? Run = null) : BackendRequest<LoginReply>;

public sealed class LoginReply
{
    public string PlayerId = "";
    /// <summary>The session ticket, with which other services check this login. A secret: never log it.</summary>
    public string SessionTicket = "";
    public string EntityId = "", EntityType = "title_player_account";
    public bool NewlyCreated;
    public DateTime? LastLoginTime;
    /// <summary>
    /// Sent once after a damaged career was restored from a backup: how many hours
    /// are lost. Negative if there was no backup, so that a new career has begun.
    /// </summary>
    public int? RestoredHours;
    public LoginReplyPayload Payload = new();
    public List<string> ExperimentVariants = [];
    public Dictionary<string, string> ExperimentVariables = [];
}

public sealed class LoginReplyPayload
{
    public PlayerProfile Profile = new();
    /// <summary>
    /// All values of the remote configuration, by key. Most keys end with the
    /// game version, such as "_2024.1.0", so that each version has its own values.
    /// </summary>
    public Dictionary<string, string> TitleData = [];
    public Dictionary<string, string> ReadOnlyData = [];
    public int ReadOnlyDataVersion;
    public List<Statistic> Statistics = [];
    public List<ItemInstance> Inventory = [];
    /// <summary>
    /// How much the player has of each currency: money (MN), paddock tokens (PT), event
    /// currency (EC), tournament tokens (TT) and tokens for instant research (IR).
    /// </summary>
    public Dictionary<string, int> VirtualCurrency = [];
}

/// <summary>
/// Links another identity to the player's account, so that he can also log in with that one. Refused if
/// the identity already opens another account, unless <paramref name="Moves"/> is true.
/// </summary>
/// <param name="Moves">
/// Whether the identity opens this account from now on even if it opened another one before.
/// </param>
public sealed record LinkIdentityRequest(string Identity, bool Moves = false) : ChangeRequest<EmptyReply>;

/// <summary>
/// Unlinks an identity from the account, so that the player can no longer log in with
/// it. Refused if it is the account's only identity, because the player would be locked out.
/// </summary>
public sealed record UnlinkIdentityRequest(string Identity) : ChangeRequest<EmptyReply>;

/// <summary>
/// Makes a recovery key, which opens the career on any machine. Until it is confirmed, the previous key works as well.
/// </summary>
public sealed record MakeRecoveryKeyRequest : BackendRequest<RecoveryKeyReply>;

/// <summary>
/// Confirms that the player has seen his new recovery key. From then
/// on, the career counts as secured, and the older keys stop working.
/// </summary>
public sealed record ConfirmRecoveryKeyRequest(string Key) : ChangeRequest<EmptyReply>;

/// <summary>The new recovery key. It is sent only once, because the backend stores just its hash.</summary>
public sealed class RecoveryKeyReply
{
    public string Key = "";
}

/// <summary>
/// Finds the career that a recovery key opens, so that the player can check it before it replaces his current one.
/// </summary>
public sealed record FindCareerRequest(string Key) : BackendRequest<FoundCareerReply>;

public sealed class FoundCareerReply
{
    public string PlayerId = "", Team = "";
    public int Series;
    public DateTime? LastPlayed;
}

/// <summary>Shows the player's name and picture to players he has raced with, or hides them again.</summary>
/// <param name="Picture">A small PNG as text; null for the team's badge.</param>
public sealed record LinkProfileRequest(bool Linked, string? Picture = null) : ChangeRequest<EmptyReply>;

public sealed record GetPictureRequest(string PlayerId) : BackendRequest<PictureReply>;

public sealed class PictureReply
{
    public string? Picture;
}

public sealed record GetServerTimeRequest : BackendRequest<ServerTimeReply>;

public sealed class ServerTimeReply
{
    public DateTime Time;
}

// ---- server functions ----

/// <param name="CallId">
/// Identifies a call that may be sent again: it runs only once, and the repeat gets the same reply.
/// </param>
public sealed record ExecuteFunctionRequest(string Function, string ArgumentJson, string? CallId = null)
    : BackendRequest<FunctionReply>;

public sealed class FunctionReply
{
    public string FunctionName = "";
    /// <summary>
    /// The result as JSON text; null if the function failed. If the function
    /// refused the request, the text contains <see cref="ErrorDetails"/>.
    /// </summary>
    public string? FunctionResult;
    public FunctionFailure? Error;
    public int ExecutionTimeMilliseconds;

    /// <summary>
    /// Why the function refused the request; null if it did what was asked.
    /// Only a result that is a JSON object can be a refusal.
    /// </summary>
    public string? GetRefusalReason() => FunctionResult is { } result && result.AsSpan().TrimStart() is ['{', ..]
        && result.Contains("errorDetails")
            ? VLTShared.Json.Read<ErrorDetails>(result).errorDetails
            : null;
}

public sealed class FunctionFailure
{
    public string Error = "", Message = "", StackTrace = "";
}

/// <summary>A server function's refusal, sent as the result of a successful reply.</summary>
public sealed class ErrorDetails
{
    public string? errorDetails, stackTrace;
}

// ---- reads ----

/// <summary>
/// Reads values of the remote configuration by their stored keys; all
/// values if <paramref name="Keys"/> is null. Unknown keys are left out.
/// </summary>
public sealed record GetTitleDataRequest(IReadOnlyList<string>? Keys = null) : BackendRequest<ConfigOrPlayerDataReply>;

/// <summary>
/// Reads read-only player data by key: the caller's own, or the
/// public keys of the player with <paramref name="PlayerId"/>.
/// </summary>
public sealed record GetReadOnlyDataRequest(IReadOnlyList<string>? Keys = null, string? PlayerId = null)
    : BackendRequest<ConfigOrPlayerDataReply>;

public sealed class ConfigOrPlayerDataReply
{
    public Dictionary<string, string> Data = [];
    public int DataVersion;
}

public sealed record GetStatisticsRequest(IReadOnlyList<string>? Names = null) : BackendRequest<StatisticsReply>;

public sealed class StatisticsReply
{
    public List<Statistic> Statistics = [];
}

public sealed class Statistic
{
    public string StatisticName = "";
    public int Value, Version;
}

public sealed record GetInventoryRequest : BackendRequest<InventoryReply>;

public sealed class InventoryReply
{
    public List<ItemInstance> Inventory = [];
    public Dictionary<string, int> VirtualCurrency = [];
}

public sealed record GetPlayerSegmentsRequest : BackendRequest<PlayerCategoriesReply>;

public sealed record GetPlayerTagsRequest : BackendRequest<PlayerCategoriesReply>;

public sealed class PlayerCategoriesReply
{
    public List<string> Names = [];
}

public sealed record GetPlayerProfileRequest(string? PlayerId = null) : BackendRequest<PlayerProfile>;

public sealed class PlayerProfile
{
    /// <summary>The tag of players whose team name was reported so often that others see a neutral one.</summary>
    public const string HiddenNameTag = "SANITISE_NAME";

    public string PlayerId = "", DisplayName = "", AvatarUrl = "";
    public List<string> Tags = [];
    public DateTime Created;
    public DateTime? LastLogin;
    /// <summary>The player's e-mail address. Only sent to the player himself.</summary>
    public string? ContactEmail;
    /// <summary>Whether the career has a recovery key. Only sent to the player himself.</summary>
    public bool Secured;
}

/// <summary>
/// Asks for the address of an asset bundle: a web address, or that of a local file if the game runs without a server.
/// </summary>
public sealed record GetContentAddressRequest(string Key) : BackendRequest<ContentAddressReply>;

public sealed class ContentAddressReply
{
    public string Url = "";
}

public sealed record GetTitleNewsRequest(int Count = 10) : BackendRequest<GameNewsReply>;

public sealed class GameNewsReply
{
    public List<TitleNewsItem> News = [];
}

public sealed class TitleNewsItem
{
    public string NewsId = "", Title = "", Body = "";

    /// <summary>The time in UTC. News files may give it in any time zone.</summary>
    public DateTime Timestamp
    {
        get;
        set => field = value.Kind == DateTimeKind.Local ? value.ToUniversalTime() : value;
    }
}

// ---- boards ----

/// <summary>Reads part of a leaderboard. Positions count from 0.</summary>
public sealed record GetLeaderboardRequest(
    string StatisticName,
    int StartPosition = 0,
    int MaxResultsCount = 100,
    int? Version = null,
    bool FriendsOnly = false) : BackendRequest<LeaderboardReply>;

/// <summary>
/// Reads the part of a leaderboard around a player: the caller if <paramref name="PlayerId"/> is null.
/// </summary>
public sealed record GetLeaderboardAroundPlayerRequest(
    string StatisticName,
    int MaxResultsCount = 1,
    string? PlayerId = null,
    int? Version = null,
    bool FriendsOnly = false) : BackendRequest<LeaderboardReply>;

public sealed class LeaderboardReply
{
    public List<LeaderboardEntry> Leaderboard = [];
    public int Version;
    public DateTime? NextReset;
}

public sealed class LeaderboardEntry
{
    public string PlayerId = "", DisplayName = "", AvatarUrl = "";
    public int Position, StatValue;

    /// <summary>The cosmetics that the team has chosen; empty if it never chose any.</summary>
    public Dictionary<string, string> Cosmetics = [];

    public VIPStatus Membership;

    /// <summary>Whether the team's name is hidden, because other players have reported it.</summary>
    public bool SanitiseName;

    /// <summary>Tags such as "T_7_2_1": in tournament 7, the team has run one race on the third day.</summary>
    public List<string> Tags = [];
}

// ---- shop ----

public sealed record GetCatalogItemsRequest : BackendRequest<CatalogReply>;

public sealed class CatalogReply
{
    public List<CatalogItem> Catalog = [];
}

public sealed class CatalogItem
{
    public string ItemId = "", ItemClass = "", DisplayName = "", Description = "", CustomData = "";
    public Dictionary<string, uint> VirtualCurrencyPrices = [];
    public List<string> Tags = [];
}

public sealed record GetStoreItemsRequest(string StoreId) : BackendRequest<StoreReply>;

public sealed class StoreReply
{
    public string StoreId = "";
    public List<StoreItem> Store = [];
}

public sealed class StoreItem
{
    public string ItemId = "";
    public Dictionary<string, uint> VirtualCurrencyPrices = [];
    /// <summary>Further properties of the item, as JSON.</summary>
    public string CustomData = "";
}

/// <summary>
/// Buys an item at the price that the player was shown. Refused if the catalogue has another price by now.
/// </summary>
/// <param name="CallId">Identifies a purchase that may be sent again, so that the item is bought only once.</param>
public sealed record PurchaseItemRequest(
    string ItemId,
    string VirtualCurrency,
    int Price,
    string? StoreId = null,
    string? CallId = null)
    : ChangeRequest<PurchaseReply>;

/// <summary>The new currency balances and everything that was bought.</summary>
public sealed class PurchaseReply : PlayerRewardResult
{
    /// <summary>
    /// The materials, cosmetics, liveries and currencies that the player has bought, each with the amount that was
    /// added. Currencies also have a new balance, from which the price of the purchase has already been subtracted.
    /// </summary>
    public List<GlobalPlayerResult> Contents = [];
    public List<int> Vehicles = [];
}

// ---- the player's own profile ----

public sealed record UpdateDisplayNameRequest(string DisplayName) : ChangeRequest<DisplayNameReply>;

public sealed class DisplayNameReply
{
    public string DisplayName = "";
}

public sealed record UpdateContactEmailRequest(string Email) : ChangeRequest<EmptyReply>;

public sealed record UpdateAvatarUrlRequest(string ImageUrl) : ChangeRequest<EmptyReply>;

/// <summary>Special entry IDs, which can be requested from a leaderboard in place of a player's ID.</summary>
public static class ReservedLeaderboardEntryIDs
{
    /// <summary>
    /// The ID of an extra last entry on every leaderboard. Its position is the number of players, or of votes.
    /// </summary>
    public const string TotalPlayersEntryID = "C0C0C0C0C0C0C0C0";
}
