using System.Globalization;
using System.Runtime.CompilerServices;
using Backend;
using Career;
using ServiceTool;
using VLTShared;

[assembly: AssemblyFixture(typeof(Tests.TestCareer.PostgresFixture))]

namespace Tests;

/// <summary>A player with a separate server, folder and clock for each test. The test moves the clock.</summary>
public sealed class TestCareer : IDisposable
{
    [ModuleInitializer]
    internal static void UseInvariantCulture() =>
        CultureInfo.DefaultThreadCurrentCulture = CultureInfo.InvariantCulture;

    public readonly string CareerFolder = Directory.CreateTempSubdirectory("career-").FullName;
    public readonly GameClock Clock = new();
    public readonly List<string> Log = [];
    public GameServer Server { get; private set; }
    public IGameBackend Backend { get; private set; }
    public LoginReply Login { get; private set; }

    public static readonly DateTimeOffset Start = new(2026, 3, 4, 10, 0, 0, TimeSpan.Zero); // a Wednesday

    // What a new team has, and what it pays in the first series.
    public const int StartMoney = 300, StartTokens = 25, EntryFee = 8, RenewalCost = 85;

    /// <summary>The points that a race brings a team whose cars finish first and second.</summary>
    public const int PointsForFirstAndSecond = 47;

    /// <param name="series">The team's series. In series 0, only the championship's races are open.</param>
    public TestCareer(int series = 0)
    {
        Clock.Hold(Start);
        if (IsOnPostgres)
        {
            using var storage = new PostgresStorage(Postgres!.ConnectionString);
            storage.Transaction(session =>
            {
                session.Execute($"CREATE SCHEMA {_databaseSchemaName}");
                return true;
            });
        }
        (Server, Backend, Login) = Open();
        if (series > 0) EditAccount(account => NewAccount.StartInSeries(account, series));
    }

    private static readonly Lazy<PrivatePostgres?> LazyPostgres = new(() =>
    {
        if (Environment.GetEnvironmentVariable("UNDERCUT_STORAGE") != "postgres") return null;
        var postgres = PrivatePostgres.TryStart(Console.WriteLine)
            ?? throw new InvalidOperationException("There is no PostgreSQL to test with.");
        AppDomain.CurrentDomain.ProcessExit += StopPostgres;
        return postgres;
    });

    private static void StopPostgres(object? sender, EventArgs arguments)
    {
        AppDomain.CurrentDomain.ProcessExit -= StopPostgres;
        if (LazyPostgres.IsValueCreated) Postgres?.Dispose();
    }

    /// <summary>
    /// Stops PostgreSQL after the last test. If that happened only when the process exits, the test run could fail:
    /// deleting the many files takes long on a busy disk, and the process has to exit within ten seconds.
    /// </summary>
    public sealed class PostgresFixture : IDisposable
    {
        public void Dispose() => StopPostgres(null, EventArgs.Empty);
    }

    /// <summary>
    /// The PostgreSQL server of this test run; null if careers are kept
    /// in files. <c>./test</c> runs the backend's tests both ways.
    /// </summary>
    public static PrivatePostgres? Postgres => LazyPostgres.Value;
    public static bool IsOnPostgres => Postgres != null;

    /// <summary>The PostgreSQL schema with this test's tables.</summary>
    private readonly string _databaseSchemaName = $"test_{Guid.NewGuid():N}";

    /// <summary>
    /// Opens this test's tables. Some tests lock a record until many calls wait
    /// for it. On a busy machine, that can take longer than the usual timeout.
    /// </summary>
    private IStorage OpenPostgres() => new PostgresStorage(
        $"{Postgres!.ConnectionString};Search Path={_databaseSchemaName};Command Timeout=300", Clock);

    /// <summary>
    /// Opens another server for the same careers. If the careers are kept in a file,
    /// close the previous server first, because only one server can open the file.
    /// </summary>
    public GameServer OpenServer(string version = "2024.1.0", bool usesPublishedConfig = true) => new(new(CareerFolder)
    {
        RequiredClientVersion = version, ConfigOverridesFolder = usesPublishedConfig ? _publishedConfigFolder : null,
        Clock = Clock, Seed = 1,
        Log = Log.Add, OpenStorage = IsOnPostgres ? OpenPostgres : null
    });

    private (GameServer, IGameBackend, LoginReply) Open()
    {
        var server = OpenServer();
        var backend = new EmbeddedBackend(server, ownsServer: true);
        return (server, backend, SendRequest(backend, new LoginRequest("test-device")));
    }

    private string? _publishedConfigFolder;

    /// <summary>Restarts the server, which then uses the configuration files in this folder.</summary>
    public void Publish(string configOverridesFolder)
    {
        _publishedConfigFolder = configOverridesFolder;
        RestartServer();
    }

    /// <returns>The path of the published file.</returns>
    public string Publish<T>(string key, T data)
    {
        var configOverridesFolder = Path.Combine(CareerFolder, "published");
        var file = Path.Combine(Directory.CreateDirectory(Path.Combine(configOverridesFolder, "titledata")).FullName,
            $"{key}.json");
        File.WriteAllText(file, Json.Write(data));
        Publish(configOverridesFolder);
        return file;
    }

    /// <summary>Closes the server and opens it again, as when the game is restarted.</summary>
    public void RestartServer()
    {
        Backend.Dispose();
        (Server, Backend, Login) = Open();
    }

    public static TReply SendRequest<TReply>(IGameBackend backend, BackendRequest<TReply> request) where TReply : class
    {
        TReply? result = null;
        BackendError? failure = null;
        backend.Send(request, reply => result = reply, error => failure = error);
        for (var frame = 0; result == null && failure == null && frame < 1000; frame++) backend.Update();
        return result ?? throw new RequestFailedException(failure!);
    }

    public TReply SendRequest<TReply>(BackendRequest<TReply> request) where TReply : class =>
        SendRequest(Backend, request);

    /// <summary>
    /// Calls a server function, and returns its result. Throws an exception if the call fails or is refused.
    /// </summary>
    public T Call<T>(Func<IServerFunctions, T> function) =>
        Json.Read<T>(CallAndGetResultJson(server => function(server)));

    public void Call(Action<IServerFunctions> function) => CallAndGetResultJson(function);

    private string CallAndGetResultJson(Action<IServerFunctions> function)
    {
        var reply = CallAndGetReply(function);
        Assert.Null(reply.Error);
        Assert.Null(reply.GetRefusalReason());
        return reply.FunctionResult!;
    }

    /// <summary>
    /// Calls a server function that should refuse, and returns the
    /// reason. Throws an exception if the call is granted.
    /// </summary>
    public string CallAndGetRefusal(Action<IServerFunctions> function) =>
        CallAndGetReply(function).GetRefusalReason() ?? throw new InvalidOperationException("That wasn't refused.");

    public FunctionReply CallAndGetReply(Action<IServerFunctions> function) =>
        SendRequest(ServerRequestBuilder.FromCall(function).ToRequest());

    /// <summary>Returns what the server has stored for the player under this key.</summary>
    public T Data<T>(PlayerDataKey<T> key) =>
        Json.Read<T>(SendRequest(new GetReadOnlyDataRequest([key.Name])).Data[key.Name]);

    public Dictionary<string, int> Balances => SendRequest(new GetInventoryRequest()).VirtualCurrency;
    public int Money => Balances["MN"];
    public int Tokens => Balances["PT"];

    public DriverCardState Driver(string id) =>
        DriverCardState.Read(SendRequest(new GetInventoryRequest()).Inventory.Find(item => item.ItemId == id)!
            .CustomData);

    /// <summary>Changes the player's account without a server function, to prepare a test.</summary>
    public void EditAccount(Action<ServerFunctionCall> change) => Server.RunAs(Login.PlayerId, change);

    /// <summary>Runs a query on the storage, and returns the first number of its result.</summary>
    public long QueryNumber(string sql, params object[] values) =>
        Server.Storage.Transaction(session => session.Query(sql, row => row.GetInt64(0), values)[0]);

    /// <summary>Changes the player's rows in the storage; <c>$1</c> is his ID.</summary>
    public void ExecuteSql(string sql) => Server.Storage.Transaction(session =>
    {
        session.Execute(sql, Login.PlayerId);
        return true;
    });

    private List<DriverContractData> _driverContracts = [];

    /// <summary>
    /// Pays the entry fee, runs the race and collects the result. The player's two cars finish in the
    /// places <c>first</c> and <c>second</c>. First renews contracts that ended with the previous race.
    /// </summary>
    public PostRaceProcessingResult Race(int first, int second, int race = 0)
    {
        foreach (var driver in _driverContracts.Where(driver => driver.contract < 1))
            Call(server => server.Driver_RenewContract(new() { DriverID = driver.ID }));
        // The server refuses a race before the previous one can be over.
        Clock.ShiftTime(TimeSpan.FromMinutes(2));
        Call(server => server.Championship_PayForRace(new() { GameMode = 1 }));
        Call(server => server.Championship_GoRacing(new() { GameMode = 1, RaceIndex = race }));
        Call(server => server.PostRace_LocalSimPlayerResult(new() { message = Json.Write(Result(first, second)) }));
        var result = Call(server => server.PostRace_ProcessResults());
        _driverContracts = result.TicksResult.driverContracts;
        return result;
    }

    public PlayfabPlayerResults Result(int first, int second) => HeadlessPlayer.Result(Login.PlayerId, first, second);

    public void Dispose()
    {
        Backend.Dispose();
        Directory.Delete(CareerFolder, recursive: true);
        Assert.Empty(Log);
    }
}

public sealed class RequestFailedException(BackendError error) : Exception(error.ToString())
{
    public BackendError Error => error;
}
