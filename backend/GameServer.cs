using System.Diagnostics;
using System.Security.Cryptography;
using System.Text.Json;
using Career;
using VLTShared;

namespace Backend;

public sealed record BackendOptions(string CareerFolder)
{
    public GameClock Clock { get; init; } = new();
    /// <summary>
    /// The full version number that games need to connect to this server. They find it in the remote configuration.
    /// </summary>
    public string RequiredClientVersion { get; init; } = "2024.1.0";
    public ulong? Seed { get; init; }
    /// <summary>
    /// Whether calls that exist only for tests are allowed, such as moving the login calendar to the next day.
    /// </summary>
    public bool Development { get; init; }
    public TimeSpan SessionLifetime { get; init; } = TimeSpan.FromDays(30);
    public string? ContentFolder { get; init; }
    /// <summary>
    /// The folder with the configuration files that the operator has published (<c>titledata/KEY.json</c>).
    /// They replace the game's own files. The default is <c>published</c> in the content folder.
    /// </summary>
    public string? ConfigOverridesFolder { get; init; }
    /// <summary>
    /// The folder with the asset bundles, which games download if their own
    /// differ. The default is <c>AssetBundles</c> next to the program.
    /// </summary>
    public string? AssetBundlesFolder { get; init; }
    /// <summary>Opens the storage of all accounts; null to use the career file in the server's folder.</summary>
    public Func<IStorage>? OpenStorage { get; init; }
    /// <summary>Receives the server's log messages: errors with their stack trace, but never secrets.</summary>
    public Action<string> Log { get; init; } = _ => { };
}

/// <summary>
/// The game's backend: accounts, game rules and the storage of all careers. Each
/// request is carried out completely or not at all. Several servers can share one
/// storage. Games connect to a server in their own process, or over the network.
/// </summary>
public sealed partial class GameServer : IDisposable
{
    private const int MaxSessionsPerPlayer = 8;
    private static readonly TimeSpan LoginSessionUpdateInterval = TimeSpan.FromMinutes(5);

    private readonly BackendOptions _options;
    private readonly Dice _random;

    /// <summary>
    /// All server functions by name. Loaded at the start, so that the
    /// start fails if a function has no class that implements it.
    /// </summary>
    private readonly IReadOnlyDictionary<string, ServerFunctionTable.ServerFunction> _functions =
        ServerFunctionTable.All;

    private readonly ITimer _databaseCleanupTimer;

    public IStorage Storage { get; }
    public GameContent Content { get; }
    public TitleData TitleData { get; }
    public ServerLeaderboards Leaderboards { get; }
    public Shop Shop { get; }
    public MatchBackend Matches { get; }
    public GameClock Clock => _options.Clock;
    /// <summary>The version that players see: the first three numbers of the full version.</summary>
    public string DisplayedGameVersion => string.Join('.', _options.RequiredClientVersion.Split('.').Take(3));
    /// <summary>
    /// The full version number. The last part changes whenever games and services must be updated together.
    /// </summary>
    internal string GameVersion => _options.RequiredClientVersion;
    public bool Development => _options.Development;

    /// <summary>
    /// A problem that was found in the storage at the start, for the game to show once; null if there was none.
    /// </summary>
    public StorageNotice? StorageProblemNotice => Storage.StorageProblemNotice;

    /// <exception cref="StorageException">
    /// Another process uses the folder with the careers, or the folder can't be written to.
    /// </exception>
    public GameServer(BackendOptions options)
    {
        _options = options;
        _random = new(options.Seed ?? BitConverter.ToUInt64(RandomNumberGenerator.GetBytes(8)));
        TitleData = new(this, options);
        Content = new(TitleData);
        Shop = new(options.ContentFolder);
        Leaderboards = new(this);
        Matches = new(this, options.ContentFolder);
        Storage = options.OpenStorage?.Invoke() ?? new SqliteStorage(options.CareerFolder, options.Clock, options.Log,
            options.RequiredClientVersion);
        try
        {
            if (options.OpenStorage == null) Matches.MatchServers.CloseAll();
            Storage.Transaction(session =>
            {
                TitleData.StoreConfigHistory(session, options.Clock.UtcNow);
                return true;
            });
        }
        catch
        {
            Storage.Dispose();
            throw;
        }
        _databaseCleanupTimer = options.Clock.CreateTimer(_ => TryCleanUpDatabase(), null, DatabaseCleanupInterval,
            DatabaseCleanupInterval / 6);
    }

    public void Dispose()
    {
        _databaseCleanupTimer.Dispose();
        Storage.Dispose();
    }

    /// <summary>
    /// Creates a random generator for one call. Each call needs its own, because calls run in parallel.
    /// </summary>
    public Dice CreateRandom()
    {
        lock (_random) return new(_random.NextUInt64());
    }

    /// <summary>Carries out a request and returns the reply, or the error if it failed.</summary>
    /// <param name="canOpenLastPlayedCareer">
    /// Whether the caller has access to the folder with the careers. A new installation
    /// then opens the career that was last played there, without a recovery key.
    /// </param>
    public (object? Reply, BackendError? Error) HandleRequest(object request, ref string? ticket,
        bool canOpenLastPlayedCareer = false)
    {
        var endpoint = request is ExecuteFunctionRequest functionRequest
            ? functionRequest.Function
            : request.GetType().Name;
        try
        {
            if (request is LoginRequest loginRequest)
            {
                CleanUpDatabase();
                var reply = Storage.Transaction(session => Login(session, loginRequest, canOpenLastPlayedCareer));
                ticket = reply.SessionTicket;
                return (reply, null);
            }
            return (GetReply(request, ticket), null);
        }
        catch (BackendException exception)
        {
            return (null, Error(exception.Code, exception.Message));
        }
        catch (UnreadableRecordException record)
        {
            _options.Log($"{endpoint}: {record.Message} {record.InnerException?.Message}");
            return (null,
                Error(BackendErrorCode.StorageDamaged,
                    Repair(record) ?? "Part of this career was damaged. Restart the game to continue."));
        }
        catch (StorageException failure)
        {
            _options.Log($"{endpoint}: {failure.Message} {failure.InnerException?.Message}");
            return (null, Error(failure.Code, failure.Message));
        }
        catch (Exception failure)
        {
            var code = LogUnexpectedError(endpoint, failure);
            return (null, Error(BackendErrorCode.InvalidRequest, $"Something went wrong (code {code})."));
        }

        BackendError Error(int code, string message) => new() { Code = code, Message = message, Endpoint = endpoint };
    }

    /// <summary>
    /// Logs an error with its stack trace. Returns a short number for the player, by which the operator finds it.
    /// </summary>
    private string LogUnexpectedError(string endpoint, Exception error)
    {
        var code = $"{Dice.Hash(error.ToString()) % 1000000:000000}";
        _options.Log($"{endpoint}: unexpected error ({code}): {error}");
        return code;
    }

    /// <returns>Why the record couldn't be repaired; null if it was repaired.</returns>
    internal string? Repair(UnreadableRecordException record)
    {
        try
        {
            Storage.Transaction(session => PlayerRecordRepair.Run(Storage, session, record.Player, _options.Log));
            return null;
        }
        catch (StorageException error) when (error.Code == BackendErrorCode.StorageDamaged)
        {
            _options.Log($"{record.Player}: {error.Message}");
            return error.Message;
        }
    }

    // ---- requests ----

    private object GetReply(object request, string? ticket) => request is ExecuteFunctionRequest call
        ? ExecuteFunction(call, ticket)
        : Storage.Transaction(session =>
        {
            var player = AuthenticateRequest(session, ticket);
            return request switch
            {
                GetServerTimeRequest => new ServerTimeReply { Time = Clock.UtcNow },
                GetTitleDataRequest title => new ConfigOrPlayerDataReply
                {
                    Data = Matches.MatchServers.AddToConfig(session, player,
                        TitleData.Get(session, title.Keys, Clock.UtcNow, player))
                },
                GetContentAddressRequest addressRequest => new ContentAddressReply
                    { Url = TitleData.GetContentAddress(addressRequest.Key) },
                GetTitleNewsRequest newsRequest => RunOnPlayerRecord(session, player,
                    call => new GameNewsReply { News = NewsGenerator.GetNews(call, newsRequest.Count) }),
                GetCatalogItemsRequest => new CatalogReply { Catalog = Shop.GetCatalogue() },
                GetStoreItemsRequest store => RunOnPlayerRecord(session, player,
                    call => new StoreReply
                        { StoreId = store.StoreId, Store = Shop.GetStoreItems(call, store.StoreId) }),
                GetLeaderboardRequest board => Leaderboards.GetTopRows(session, board, player),
                GetLeaderboardAroundPlayerRequest board => Leaderboards.GetRowsAroundPlayer(session, board, player),
                GetPictureRequest picture => ProfilePictureStore.Get(session, picture.PlayerId),
                LinkProfileRequest linkRequest => RunOnPlayerRecord(session, player,
                    call => ProfilePictureStore.SetProfileVisibility(call, linkRequest)),
                StartEventsRequest start => UsageEventCollector.Start(session, player, start),
                EventPackageRequest package => UsageEventCollector.StorePackage(session, player, package),
                EventCounterRequest counter => UsageEventCollector.Count(session, player, counter, Clock.UtcNow),
                ForgetEventsRequest deletionRequest => UsageEventCollector.DeleteEvents(session, deletionRequest),
                PurchaseItemRequest purchaseRequest => RunOnce(session, player, purchaseRequest.CallId,
                    call => Shop.PurchaseItem(call, purchaseRequest)),
                _ => RunOnPlayerRecord(session, player, call => HandlePlayerRequest(request, call.Player)),
            };
        });

    /// <summary>Loads a player's record, runs work on it and saves the changes.</summary>
    private T RunOnPlayerRecord<T>(IDatabaseSession session, string player, Func<ServerFunctionCall, T> work)
    {
        session.LockPlayerRecord(player);
        var call = new ServerFunctionCall(this, LoadFullPlayerRecord(session, player));
        var result = work(call);
        call.Player.Save();
        return result;
    }

    /// <summary>Changes a player's record without a request from his game: for matches, tools and tests.</summary>
    public T RunAs<T>(string player, Func<ServerFunctionCall, T> change) =>
        Storage.Transaction(session => RunOnPlayerRecord(session, player, change));

    public void RunAs(string player, Action<ServerFunctionCall> change) => RunAs(player, call =>
    {
        change(call);
        return true;
    });

    private object HandlePlayerRequest(object request, PlayerRecord player)
    {
        switch (request)
        {
            case GetReadOnlyDataRequest { PlayerId: { } other } data when other != player.Id:
                return CreateDataReply(data.Keys, TeamProfiles.GetAppearance(this, player.Session, other), 0);
            case GetReadOnlyDataRequest data:
                return CreateDataReply(data.Keys, player.GetPublicData(), player.DataVersion);
            case GetStatisticsRequest statistics:
                return new StatisticsReply
                {
                    Statistics =
                    [
                        .. player.Statistics.GetCurrentPeriodStatistics()
                            .Where(s => statistics.Names?.Contains(s.StatisticName) ?? true)
                    ],
                };
            case GetInventoryRequest:
                return new InventoryReply
                    { Inventory = player.Valid(Clock.UtcNow), VirtualCurrency = player.GetBalances() };
            case GetPlayerTagsRequest:
                return new PlayerCategoriesReply { Names = [.. player.Tags] };
            case GetPlayerSegmentsRequest:
                return new PlayerCategoriesReply(); // always empty, because nobody pays with real money
            case GetPlayerProfileRequest { PlayerId: { } other } when other != player.Id:
                return TeamProfiles.GetProfile(this, player.Session, other);
            case GetPlayerProfileRequest:
                return CreateProfile(player, own: true);
            case UpdateDisplayNameRequest renameRequest:
                return new DisplayNameReply { DisplayName = RenamePlayer(player, renameRequest.DisplayName) };
            case LinkIdentityRequest linkRequest:
                return LinkIdentity(player, HashIdentity(linkRequest.Identity), linkRequest.Moves);
            case UnlinkIdentityRequest unlinkRequest:
                return UnlinkIdentity(player, HashIdentity(unlinkRequest.Identity));
            case MakeRecoveryKeyRequest:
                return CreateRecoveryKey(player);
            case ConfirmRecoveryKeyRequest confirmation:
                return ConfirmRecoveryKey(player, HashIdentity(RecoveryKeys.GetLoginIdentity(confirmation.Key)));
            case FindCareerRequest careerRequest:
                return FindCareer(player.Session, careerRequest.Key);
            case UpdateContactEmailRequest email:
                if (email.Email is not { Length: <= 200 } || (email.Email != "" && !email.Email.Contains('@')))
                    throw new BackendException(BackendErrorCode.InvalidRequest, "This isn't an e-mail address.");
                player.SetEmail(email.Email);
                return new EmptyReply();
            case UpdateAvatarUrlRequest avatar:
                if (avatar.ImageUrl is not { Length: <= MaxImageUrlLength } || (avatar.ImageUrl != ""
                    && !(Uri.TryCreate(avatar.ImageUrl, UriKind.Absolute, out var url) && url.Scheme == "https")))
                    throw new BackendException(BackendErrorCode.InvalidRequest, "This isn't the address of a picture.");
                player.SetAvatar(avatar.ImageUrl);
                return new EmptyReply();
            default:
                throw new BackendException(BackendErrorCode.NotSupported,
                    $"This server doesn't support {request.GetType().Name}.");
        }
    }

    private const int MaxImageUrlLength = 500, MaxCallIdLength = 64;

    private static ConfigOrPlayerDataReply CreateDataReply(IReadOnlyList<string>? keys, Dictionary<string, string> data,
        int version) => new()
    {
        Data = keys == null ? data : data.Where(entry => keys.Contains(entry.Key)).ToDictionary(),
        DataVersion = version,
    };

    public PlayerRecord FindPlayer(IDatabaseSession session, string id) =>
        ThrowIfMissing(PlayerRecord.Find(session, id, Clock.UtcNow));

    private PlayerRecord LoadFullPlayerRecord(IDatabaseSession session, string id) =>
        ThrowIfMissing(PlayerRecord.FindAndPreloadData(session, id, Clock.UtcNow));

    private static PlayerRecord ThrowIfMissing(PlayerRecord? player) =>
        player ?? throw new BackendException(BackendErrorCode.AccountNotFound, "This player doesn't exist.");

    public static PlayerProfile CreateProfile(PlayerRecord player, bool own) => new()
    {
        PlayerId = player.Id,
        DisplayName = own ? player.Name : player.NameForOthers,
        AvatarUrl = player.AvatarUrl,
        Tags = own ? [.. player.Tags] : player.Tags.FindAll(tag => tag != AccountDeletion.DeletionTag),
        Created = player.CreationTime,
        LastLogin = own ? player.LastLogin : null,
        ContactEmail = own ? player.Email : null,
        Secured = own && player.Has(PrivateDataKeys.RecoveryHash),
    };

    private static string RenamePlayer(PlayerRecord player, string name)
    {
        name = PlayerChosenNameRules.ValidateAndNormalizeName(name);
        if (!PlayerChosenNameRules.IsNameAvailable(player.Session, name, player.Id))
            throw new BackendException(BackendErrorCode.NameTaken, "This name is already taken.");
        // The game sends a request again if the reply is lost. The new name must not be stored as the old one then.
        if (name == player.Name) return name;
        if (player.Get(PrivateDataKeys.NameChangeRecord) is { Name: "" } paid)
        {
            // The first name that a player chooses is free, so it replaces the old one at once. After
            // that, a new name costs tokens, and if he doesn't pay, he gets back the name that is stored here.
            if (TeamNameGenerator.IsDefaultTeamName(player.Name, player.Id))
                NameChanges.DeleteReportsAboutName(player);
            else
                paid.Name = player.Name;
        }
        player.Rename(name);
        return name;
    }

    // ---- server functions ----

    private FunctionReply ExecuteFunction(ExecuteFunctionRequest request, string? ticket)
    {
        if (!_functions.TryGetValue(request.Function, out var function))
            throw new BackendException(BackendErrorCode.UnknownFunction, $"There is no function {request.Function}.");

        var started = Stopwatch.GetTimestamp();
        var reply = new FunctionReply { FunctionName = request.Function };
        try
        {
            reply.FunctionResult =
                Storage.Transaction(session => Run(session, function, request, AuthenticateRequest(session, ticket)));
        }
        catch (RefusedException exception)
        {
            reply.FunctionResult = Json.Write(new ErrorDetails { errorDetails = exception.Message, stackTrace = "" });
        }
        catch (Exception error) when (error is not (StorageException or BackendException or UnreadableRecordException))
        {
            var code = LogUnexpectedError(request.Function, error);
            reply.Error = new()
            {
                Error = error is JsonException ? "BadArgument" : "Exception", Message = code,
                StackTrace = $"Something went wrong (code {code})."
            };
        }
        reply.ExecutionTimeMilliseconds = (int)Stopwatch.GetElapsedTime(started).TotalMilliseconds;
        return reply;
    }

    private string Run(IDatabaseSession session, ServerFunctionTable.ServerFunction function,
        ExecuteFunctionRequest request, string player) =>
        RunOnce(session, player, request.CallId, call => function.Execute(call, request.ArgumentJson) ?? new object(),
            text => text);

    private TReply RunOnce<TReply>(IDatabaseSession session, string player, string? callId,
        Func<ServerFunctionCall, TReply> work) where TReply : class =>
        RunOnce(session, player, callId, work, Json.Read<TReply>);

    private static readonly TimeSpan StoredReplyLifetime = TimeSpan.FromHours(1);

    /// <summary>
    /// <see cref="MaxTotalReplyCharacters"/> limits the total length of a player's
    /// stored replies. <see cref="OverheadCharactersPerReply"/> is added to the
    /// length of each reply's text, because its ID and time take space, too.
    /// </summary>
    private const int MaxTotalReplyCharacters = 250_000, OverheadCharactersPerReply = 100;

    /// <summary>
    /// Deletes a player's oldest stored replies if they take too much space, so that nobody can fill the disk
    /// with fast calls. Runs only after some of the calls, because it has to read all replies of the player.
    /// </summary>
    private static void TrimReplyCache(ServerFunctionCall call) => call.Session.Execute("""
        DELETE FROM replies WHERE player = $1 AND call IN (SELECT call FROM
            (SELECT call, sum(length(reply) + $3) OVER (ORDER BY at DESC, call) AS size FROM replies WHERE player = $1) AS kept WHERE size > $2)
        """, call.Player.Id, MaxTotalReplyCharacters, OverheadCharactersPerReply);

    /// <summary>
    /// Carries out a call whose changes must not be made twice. If its reply was lost,
    /// the game sends the call again before any other, and gets the stored reply.
    /// </summary>
    private TReply RunOnce<TReply>(IDatabaseSession session, string player, string? callId,
        Func<ServerFunctionCall, object> work, Func<string, TReply> readReply)
    {
        if (callId is { Length: > MaxCallIdLength })
            throw new BackendException(BackendErrorCode.InvalidRequest, "The call's ID is too long.");
        session.LockPlayerRecord(player);
        var previousChangeCount = session.WriteStatementCount;
        var getStoredReplies = callId == null
            ? null
            : session.QueryDeferred("SELECT reply FROM replies WHERE player = $1 AND call = $2",
                row => row.GetString(0), player, callId);
        var call = new ServerFunctionCall(this, LoadFullPlayerRecord(session, player));
        if (getStoredReplies?.Invoke() is [var storedReply]) return readReply(storedReply);

        // The reply is serialised before the record is saved, because saving may replace objects that it refers to.
        var text = Json.Write(work(call));
        call.Player.Save();
        // Store the reply only if the call has changed something. Otherwise the call can simply be carried out again.
        if (callId != null && session.WriteStatementCount > previousChangeCount)
        {
            if (call.Random.Next(40) == 0) TrimReplyCache(call);
            session.Execute("INSERT INTO replies VALUES ($1, $2, $3, $4)", player, callId, text, call.NowMs);
        }
        return readReply(text);
    }
}

/// <summary>An error that ends a request, with the code that tells the caller how to react.</summary>
public sealed class BackendException(int code, string message) : Exception(message)
{
    public int Code => code;
}
