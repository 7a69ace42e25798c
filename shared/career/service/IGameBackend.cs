namespace Career;

/// <summary>
/// Gives access to everything that is stored: accounts, player data, shop and boards. One instance is one player's
/// connection; it keeps the session that <see cref="LoginRequest"/> opens, and every later request speaks for that player.
/// </summary>
public interface IGameBackend : IDisposable
{
    /// <summary>Hands a request over. Its one answer arrives in a later <see cref="Update"/>, never inside this call.</summary>
    void Send<TReply>(BackendRequest<TReply> request, Action<TReply> onReply, Action<BackendError> onError)
        where TReply : class;

    /// <summary>Delivers the answers that have arrived. Called once per frame, on the thread that owns the callbacks.</summary>
    void Update();

    /// <summary>Ends the session and drops requests that still wait; the next one must be a login.</summary>
    void ForgetSession();

    /// <summary>False while nothing answers; it comes back by itself.</summary>
    bool IsReachable => true;

    /// <summary>Whether requests are answered in their order and no answer gets lost, so that none has to wait for the one before.</summary>
    bool KeepsOrder => false;
}

/// <summary>Something that can be asked of the backend, and the type of the answer.</summary>
public abstract record BackendRequest<TReply> where TReply : class;

/// <summary>A refused or failed request. A server function that refuses answers with <see cref="ErrorDetails"/> instead.</summary>
public sealed class BackendError
{
    public int Code;
    public string Message = "";
    /// <summary>The request, or the server function's name.</summary>
    public string Endpoint = "";
    public Dictionary<string, List<string>>? Details;

    public override string ToString() => $"{Code}: {Endpoint} {Message}";
}

/// <summary>The codes that callers tell apart. After a transient error, it is worth sending the same request again.</summary>
public static class BackendErrorCode
{
    public const int InvalidRequest = 1000, AccountNotFound = 1001, InvalidName = 1002, NameTaken = 1003,
        NotLoggedIn = 1004, SessionExpired = 1005, UnknownFunction = 1006, ItemNotFound = 1007, WrongPrice = 1008,
        InsufficientFunds = 1009, NotSupported = 1010, StorageDamaged = 1011, StorageFull = 1012, LinkedElsewhere = 1013,
        WrongServer = 1014,
        ReceiptAlreadyUsed = 1022;

    // Transient errors.
    public const int ServiceUnavailable = 1123, DownstreamServiceUnavailable = 1127, InvalidAPIEndpoint = 1131,
        ConcurrentEditError = 1133, APIClientRequestRateLimitExceeded = 1199, OverLimit = 1214,
        DataUpdateRateExceeded = 1287, APIConcurrentRequestLimitExceeded = 1342;

    public static bool IsTransient(int code) => code is ServiceUnavailable or DownstreamServiceUnavailable
        or InvalidAPIEndpoint or ConcurrentEditError or APIClientRequestRateLimitExceeded or OverLimit
        or DataUpdateRateExceeded or APIConcurrentRequestLimitExceeded;
}
