namespace Career;

/// <summary>
/// A player's connection to the backend: accounts, player data, shop and leaderboards. It keeps the
/// session that <see cref="LoginRequest"/> opens, and sends all later requests for that player.
/// </summary>
public interface IGameBackend : IDisposable
{
    /// <summary>
    /// Sends a request. One of the two callbacks is called once,
    /// during a later <see cref="Update"/> and never inside this call.
    /// </summary>
    void Send<TReply>(BackendRequest<TReply> request, Action<TReply> onReply, Action<BackendError> onError)
        where TReply : class;

    /// <summary>
    /// Calls the callbacks of all replies that have arrived. Call
    /// once per frame, on the thread that owns the callbacks.
    /// </summary>
    void Update();

    /// <summary>Ends the session and drops all waiting requests. The next request must be a login.</summary>
    void EndLoginSession();

    /// <summary>Whether the backend can be reached. The connection is restored automatically.</summary>
    bool IsReachable => true;

    /// <summary>
    /// Whether requests are answered in order and no reply gets lost. The
    /// game then needn't wait for one reply before it sends the next request.
    /// </summary>
    bool HasReliableOrderedDelivery => false;
}

/// <summary>A request to the backend, with the type of its reply.</summary>
public abstract record BackendRequest<TReply> where TReply : class;

/// <summary>
/// A request that changes something, and may be sent again if its reply gets lost. The
/// game sends changes one after the other, and repeats each until the backend has replied.
/// </summary>
public abstract record ChangeRequest<TReply> : BackendRequest<TReply> where TReply : class;

/// <summary>
/// The error of a request that has failed. If a server function refuses what the player
/// wants, the request doesn't fail: its reply contains <see cref="ErrorDetails"/>.
/// </summary>
public sealed class BackendError
{
    public int Code;
    public string Message = "";
    /// <summary>The name of the request, or of the server function.</summary>
    public string Endpoint = "";
    public Dictionary<string, List<string>>? Details;

    public override string ToString() => $"{Code}: {Endpoint} {Message}";
}

/// <summary>
/// The error codes that callers handle. After a transient error, it is worth sending the same request again.
/// </summary>
public static class BackendErrorCode
{
    public const int InvalidRequest = 1000,
        AccountNotFound = 1001,
        InvalidName = 1002,
        NameTaken = 1003,
        NotLoggedIn = 1004,
        SessionExpired = 1005,
        UnknownFunction = 1006,
        ItemNotFound = 1007,
        WrongPrice = 1008,
        InsufficientFunds = 1009,
        NotSupported = 1010,
        StorageDamaged = 1011,
        StorageFull = 1012,
        IdentityLinkedElsewhere = 1013,
        WrongServer = 1014,
        CertificateNotValid = 1015,
        NameMixesAlphabets = 1016,
        ReceiptAlreadyUsed = 1022;

    // Transient errors.
    public const int ServiceUnavailable = 1123,
        DownstreamServiceUnavailable = 1127,
        InvalidAPIEndpoint = 1131,
        ConcurrentEditError = 1133,
        APIClientRequestRateLimitExceeded = 1199,
        OverLimit = 1214,
        DataUpdateRateExceeded = 1287,
        APIConcurrentRequestLimitExceeded = 1342;

    public static bool IsTransient(int code) => code is ServiceUnavailable or DownstreamServiceUnavailable
        or InvalidAPIEndpoint or ConcurrentEditError or APIClientRequestRateLimitExceeded or OverLimit
        or DataUpdateRateExceeded or APIConcurrentRequestLimitExceeded;
}
