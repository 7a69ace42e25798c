using System.Diagnostics;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json;
using Career;
using VLTShared;

namespace Backend;

public sealed record BackendOptions(string Folder)
{
    public GameClock Clock { get; init; } = new();
    /// <summary>The full version of the game that runs; remote configuration lists it.</summary>
    public string ClientVersion { get; init; } = "2024.1.0";
    public ulong? Seed { get; init; }
    /// <summary>Opens the functions that move schedules for tests.</summary>
    public bool Development { get; init; }
    /// <summary>For games that can show dilemmas and interviews. Others are never asked anything.</summary>
    public bool Dilemmas { get; init; }
    public TimeSpan SessionLifetime { get; init; } = TimeSpan.FromDays(30);
    public string? ContentFolder { get; init; }
    /// <summary>
    /// What was published after the game shipped: files under their content key, and configuration as
    /// <c>titledata/KEY.json</c>, which wins over the game's own. By default <c>published</c> in the content folder.
    /// </summary>
    public string? PublishedFolder { get; init; }
    /// <summary>Takes the server's own notes: what broke, with trace. Never secrets.</summary>
    public Action<string> Log { get; init; } = _ => { };
}

/// <summary>A logged-in player. Whoever holds the ticket speaks for him until it expires.</summary>
public sealed class Session(string playerId, string ticket)
{
    public string PlayerId => playerId;
    public string Ticket => ticket;
    public DateTime LastUsed;
}

/// <summary>
/// The game's backend: accounts, rules and everything that lasts. It answers one request at a time, each whole or not at
/// all. Connections stand in front of it: in the game's own process, or on the network.
/// </summary>
public sealed partial class GameServer : IDisposable
{
    private readonly Lock _turn = new();
    private readonly Dictionary<string, Session> _sessions = [];
    private readonly BackendOptions _options;

    public Database Database { get; }
    public CareerContent Content { get; }
    public TitleData TitleData { get; }
    public Boards Boards { get; }
    public Shop Shop { get; }
    public Dice Random { get; }
    public GameClock Clock => _options.Clock;
    public bool Development => _options.Development;
    public bool HasDilemmas => _options.Dilemmas;

    /// <summary>What was found wrong with the storage at the start; the game shows it once.</summary>
    public StorageNotice? Notice => Database.Notice;

    /// <exception cref="StorageException">The profile is in use or can't be written.</exception>
    public GameServer(BackendOptions options)
    {
        _options = options;
        Content = new(options.ContentFolder);
        Random = new(options.Seed ?? (ulong)options.Clock.UtcNow.Ticks);
        TitleData = new(this, options);
        Shop = new(options.ContentFolder);
        Database = new(options.Folder, options.Clock.UtcNow);
        Boards = new(this);
    }

    public void Dispose()
    {
        lock (_turn) Database.Dispose();
    }

    /// <summary>Answers a request, or says why not.</summary>
    public (object? Reply, BackendError? Error) Handle(object request, ref string? ticket)
    {
        lock (_turn)
        {
            var endpoint = request is ExecuteFunctionRequest call ? call.Function : request.GetType().Name;
            try
            {
                if (request is LoginRequest login)
                {
                    var reply = Login(login);
                    ticket = reply.SessionTicket;
                    return (reply, null);
                }
                var session = Resume(ticket);
                return (Answer(request, session), null);
            }
            catch (BackendFailure failure)
            {
                return (null, Error(failure.Code, failure.Message));
            }
            catch (StorageException failure)
            {
                _options.Log($"{endpoint}: {failure.Message} {failure.InnerException?.Message}");
                return (null, Error(failure.Code, failure.Message));
            }
            catch (Exception failure)
            {
                var code = $"{Dice.Hash(failure.ToString()) % 1000000:000000}";
                _options.Log($"{endpoint} broke ({code}): {failure}");
                return (null, Error(BackendErrorCode.InvalidRequest, $"Something went wrong (code {code})."));
            }

            BackendError Error(int code, string message) => new() { Code = code, Message = message, Endpoint = endpoint };
        }
    }

    // ---- sessions ----

    private LoginReply Login(LoginRequest request)
    {
        var device = IdentityHash(request.DeviceId);
        var now = Clock.UtcNow;

        return Database.Transaction(() =>
        {
            var known = OwnerOf(device);
            var player = known == null ? null : PlayerRecord.Find(Database, known, now);
            if (player != null && SessionFunctions.IsGone(player, now))
            {
                player.Delete();
                player = null;
            }
            var created = player == null;
            if (player == null)
            {
                if (!request.CreateAccount)
                    throw new BackendFailure(BackendErrorCode.AccountNotFound, "There is no account on this device.");
                player = PlayerRecord.Create(Database, Convert.ToHexString(RandomNumberGenerator.GetBytes(8)), now);
                Database.Execute("INSERT OR REPLACE INTO devices VALUES ($1, $2)", device, player.Id);
            }

            var call = new ServerCall(this, player);
            if (created || !player.Has("ChampionshipData")) NewAccount.Fill(call);
            Housekeeping.OnLogin(call);
            var lastLogin = player.LastLogin;
            player.LoggedIn(now);
            player.Save();

            var session = new Session(player.Id, Convert.ToHexString(RandomNumberGenerator.GetBytes(24))) { LastUsed = now };
            _sessions[session.Ticket] = session;
            return new LoginReply
            {
                PlayerId = player.Id, SessionTicket = session.Ticket, EntityId = player.Id, NewlyCreated = created,
                LastLoginTime = lastLogin,
                Payload = new()
                {
                    Profile = Profile(player, own: true), TitleData = TitleData.All(now), ReadOnlyData = player.PublicData(),
                    ReadOnlyDataVersion = player.DataVersion, Statistics = player.Statistics.Current(),
                    Inventory = [.. player.Items],
                    VirtualCurrency = player.Balances(),
                },
            };
        });
    }

    /// <summary>An identity is as good as a password, so only its hash is kept.</summary>
    private static string IdentityHash(string? identity) => identity is { Length: >= 8 and <= 4000 }
        ? Convert.ToHexString(SHA256.HashData(Encoding.UTF8.GetBytes(identity)))
        : throw new BackendFailure(BackendErrorCode.InvalidRequest, "No identity.");

    private string? OwnerOf(string hash) =>
        Database.Query("SELECT player FROM devices WHERE hash = $1", row => row.GetString(0), hash).FirstOrDefault();

    private DoneReply Link(PlayerRecord player, string hash)
    {
        if (OwnerOf(hash) is { } owner && owner != player.Id)
            throw new BackendFailure(BackendErrorCode.LinkedElsewhere, "Another career hangs on that account.");
        Database.Execute("INSERT OR REPLACE INTO devices VALUES ($1, $2)", hash, player.Id);
        return new();
    }

    private DoneReply Unlink(PlayerRecord player, string hash)
    {
        if (OwnerOf(hash) != player.Id) return new();
        if (Database.Query("SELECT count(*) FROM devices WHERE player = $1", row => row.GetInt64(0), player.Id)[0] < 2)
            throw new BackendFailure(BackendErrorCode.InvalidRequest, "Nothing else opens this career.");
        Database.Execute("DELETE FROM devices WHERE hash = $1", hash);
        return new();
    }

    private Session Resume(string? ticket)
    {
        if (ticket == null || !_sessions.TryGetValue(ticket, out var session))
            throw new BackendFailure(BackendErrorCode.NotLoggedIn, "Log in first.");
        var now = Clock.UtcNow;
        if (now - session.LastUsed > _options.SessionLifetime)
        {
            _sessions.Remove(ticket);
            throw new BackendFailure(BackendErrorCode.SessionExpired, "The session has expired. Log in again.");
        }
        session.LastUsed = now;
        return session;
    }

    public void Logout(string ticket)
    {
        lock (_turn) _sessions.Remove(ticket);
    }

    // ---- requests ----

    private object Answer(object request, Session session) => request switch
    {
        ExecuteFunctionRequest call => Execute(call, session),
        GetServerTimeRequest => new ServerTimeReply { Time = Clock.UtcNow },
        GetTitleDataRequest title => new DataReply { Data = TitleData.Get(title.Keys, Clock.UtcNow) },
        GetContentAddressRequest content => new ContentAddressReply { Url = TitleData.ContentAddress(content.Key) },
        GetTitleNewsRequest => new TitleNewsReply(),
        GetCatalogItemsRequest => new CatalogReply { Catalog = Shop.Catalogue() },
        GetStoreItemsRequest store => new StoreReply { StoreId = store.StoreId, Store = Shop.Store(store.StoreId) },
        GetLeaderboardRequest board => Boards.Top(board, session.PlayerId),
        GetLeaderboardAroundPlayerRequest board => Boards.Around(board, session.PlayerId),
        _ => Database.Transaction(() =>
        {
            var player = Find(session.PlayerId);
            var reply = AnswerFromRecord(request, player);
            player.Save();
            return reply;
        }),
    };

    private object AnswerFromRecord(object request, PlayerRecord player)
    {
        switch (request)
        {
            case GetReadOnlyDataRequest { PlayerId: { } other } data when other != player.Id:
                return ReadOnly(data.Keys, Boards.PublicData(other), 0);
            case GetReadOnlyDataRequest data:
                return ReadOnly(data.Keys, player.PublicData(), player.DataVersion);
            case GetStatisticsRequest statistics:
                return new StatisticsReply
                {
                    Statistics = [.. player.Statistics.Current().Where(s => statistics.Names?.Contains(s.StatisticName) ?? true)],
                };
            case GetInventoryRequest:
                return new InventoryReply { Inventory = [.. player.Items], VirtualCurrency = player.Balances() };
            case GetPlayerTagsRequest:
                return new NamesReply { Names = [.. player.Tags] };
            case GetPlayerSegmentsRequest:
                return new NamesReply();    // nobody pays with real money
            case GetPlayerProfileRequest { PlayerId: { } other } when other != player.Id:
                return Boards.Profile(other);
            case GetPlayerProfileRequest:
                return Profile(player, own: true);
            case PurchaseItemRequest purchase:
                return Shop.Purchase(new ServerCall(this, player), purchase);
            case UpdateDisplayNameRequest rename:
                return new DisplayNameReply { DisplayName = Rename(player, rename.DisplayName) };
            case LinkIdentityRequest link:
                return Link(player, IdentityHash(link.Identity));
            case UnlinkIdentityRequest unlink:
                return Unlink(player, IdentityHash(unlink.Identity));
            case UpdateContactEmailRequest email:
                if (email.Email is not { Length: <= 200 } || email.Email != "" && !email.Email.Contains('@'))
                    throw new BackendFailure(BackendErrorCode.InvalidRequest, "That is no e-mail address.");
                player.SetEmail(email.Email);
                return new DoneReply();
            case UpdateAvatarUrlRequest avatar:
                if (avatar.ImageUrl != "" && !(Uri.TryCreate(avatar.ImageUrl, UriKind.Absolute, out var url)
                    && url.Scheme == "https"))
                    throw new BackendFailure(BackendErrorCode.InvalidRequest, "That is no picture's address.");
                player.SetAvatar(avatar.ImageUrl);
                return new DoneReply();
            default:
                throw new BackendFailure(BackendErrorCode.NotSupported, $"{request.GetType().Name} is not known here.");
        }
    }

    private static DataReply ReadOnly(IReadOnlyList<string>? keys, Dictionary<string, string> data, int version) => new()
    {
        Data = keys == null ? data : data.Where(entry => keys.Contains(entry.Key)).ToDictionary(), DataVersion = version,
    };

    public PlayerRecord Find(string id) =>
        PlayerRecord.Find(Database, id, Clock.UtcNow)
            ?? throw new BackendFailure(BackendErrorCode.AccountNotFound, "There is no such player.");

    public static PlayerProfile Profile(PlayerRecord player, bool own) => new()
    {
        PlayerId = player.Id, DisplayName = player.Name, AvatarUrl = player.AvatarUrl, Tags = [.. player.Tags],
        Created = player.Created,
        LastLogin = player.LastLogin, ContactEmail = own ? player.Email : null,
    };

    private string Rename(PlayerRecord player, string name)
    {
        name = Names.Check(name);
        var taken = Database.Query("SELECT id FROM players WHERE name = $1 COLLATE NOCASE AND name <> '' AND id <> $2",
            row => row.GetString(0), name, player.Id).Count > 0;
        if (taken) throw new BackendFailure(BackendErrorCode.NameTaken, "That name is taken.");
        player.Rename(name);
        return name;
    }

    // ---- server functions ----

    private FunctionReply Execute(ExecuteFunctionRequest request, Session session)
    {
        if (!FunctionTable.All.TryGetValue(request.Function, out var function))
            throw new BackendFailure(BackendErrorCode.UnknownFunction, $"There is no function {request.Function}.");

        var started = Stopwatch.GetTimestamp();
        var reply = new FunctionReply { FunctionName = request.Function };
        try
        {
            reply.FunctionResult = Database.Transaction(() => Run(function, request, session));
        }
        catch (Refusal refusal)
        {
            reply.FunctionResult = Json.Write(new ErrorDetails { errorDetails = refusal.Message, stackTrace = "" });
        }
        catch (Exception error) when (error is not (StorageException or BackendFailure))
        {
            // The player gets a number to quote; the trace stays here.
            var code = $"{Dice.Hash(error.ToString()) % 1000000:000000}";
            _options.Log($"{request.Function} broke ({code}): {error}");
            reply.Error = new() { Error = error is JsonException ? "BadArgument" : "Exception", Message = code,
                StackTrace = $"Something went wrong (code {code})." };
        }
        reply.ExecutionTimeMilliseconds = (int)Stopwatch.GetElapsedTime(started).TotalMilliseconds;
        return reply;
    }

    private string Run(FunctionTable.Entry function, ExecuteFunctionRequest request, Session session)
    {
        // A call whose answer got lost on the way is sent again; it must not happen twice.
        if (request.CallId is { } callId && Database.Query("SELECT reply FROM replies WHERE player = $1 AND call = $2",
            row => row.GetString(0),
                session.PlayerId, callId) is [var before]) return before;

        var call = new ServerCall(this, Find(session.PlayerId));
        var result = function.Execute(call, request.ArgumentJson);
        // Written before the record is saved: saving may replace what the result refers to.
        var text = result == null ? "{}" : Json.Write(result);
        call.Player.Save();

        if (request.CallId is { } id)
        {
            Database.Execute("DELETE FROM replies WHERE player = $1 AND at < $2", session.PlayerId,
                call.In(TimeSpan.FromHours(-1)));
            Database.Execute("INSERT INTO replies VALUES ($1, $2, $3, $4)", session.PlayerId, id, text, call.NowMs);
        }
        return text;
    }
}

/// <summary>A request that can't be answered, with the code that the caller goes by.</summary>
public sealed class BackendFailure(int code, string message) : Exception(message)
{
    public int Code => code;
}
