using System.Runtime.InteropServices;
using System.Security.Cryptography;
using Backend;
using VLTShared;

/// <summary>What a service can be told from outside.</summary>
public sealed record ServeOptions
{
    public int Port { get; init; }
    public string Profile { get; init; } = "";
    public TimeSpan ClockAhead { get; init; }
    public string? Published { get; init; }

    /// <summary>The name by which other machines reach this one; none serves this machine alone.</summary>
    public string? Host { get; init; }

    /// <summary>A file with certificate and key, in place of the one that the service makes itself.</summary>
    public string? Certificate { get; init; }

    /// <summary>Where the PostgreSQL database is that several services share; none keeps a file in the profile.</summary>
    public string? Database { get; init; }
}

/// <summary>
/// The game's services without a game: they run until the process is asked to stop, and finish what they are at. Whatever else
/// is served here is started in <see cref="Start"/>.
/// </summary>
public sealed class ServiceRun : IDisposable
{
    /// <summary>The game's own career stays free beside it.</summary>
    public static string UsualProfile => $"{RunOptions.UsualProfile}-service";

    private readonly ServeOptions _options;
    private readonly Stack<IDisposable> _running = [];

    private ServiceRun(ServeOptions options) => _options = options;

    /// <returns>The exit code: 3 when it can't start, with a sentence that says why.</returns>
    public static int Run(ServeOptions options)
    {
        using var ended = new ManualResetEventSlim();
        using var interrupt = PosixSignalRegistration.Create(PosixSignal.SIGINT, End);
        using var terminate = PosixSignalRegistration.Create(PosixSignal.SIGTERM, End);
        try
        {
            using var run = new ServiceRun(options);
            run.Start();
            ended.Wait();
            Console.WriteLine("Stopping.");
            return 0;
        }
        catch (Exception problem) when (problem is StorageException or IOException or UnauthorizedAccessException or CryptographicException
            or System.Net.Sockets.SocketException)
        {
            Console.Error.WriteLine(problem.Message);
            return 3;
        }

        void End(PosixSignalContext signal)
        {
            signal.Cancel = true;
            ended.Set();
        }
    }

    private void Start()
    {
        var world = Keep(new World(new WorldOptions { ContentFolder = ContentFolder.Root }));
        var clock = new GameClock();
        if (_options.ClockAhead != default) clock.Move(_options.ClockAhead);

        var server = Keep(new GameServer(new(Path.Combine(_options.Profile, "career"))
        {
            Clock = clock, ClientVersion = VersionUtility.GetVersion(), PublishedFolder = _options.Published, Log = Log,
            Storage = _options.Database is { } database ? () => new PostgresStorage(database) : null,
        }));
        if (server.Notice is { } notice) Log(notice.Message);
        var service = Keep(new BackendService(server, new ServiceOptions { Port = _options.Port, Host = _options.Host, Certificate = Certificate(clock) }));
        Keep(_options.Host is { } host
            ? new MatchServer.MatchServer(MatchesAt(System.Net.IPAddress.Any) with { PublicName = host })
            : OwnMatchServer.StartHere(MatchesAt));
        Console.WriteLine($"Play here with: ./play --backend '{service.Address}'");

        MatchServer.MatchServerOptions MatchesAt(System.Net.IPAddress address) =>
            new(address, server.Matches, clock) { Folder = _options.Profile, Log = Log };
    }

    private ServiceCertificate? Certificate(GameClock clock) => (_options.Certificate, _options.Host) switch
    {
        ({ } file, var host) => new(Path.GetFullPath(file), host ?? "localhost", Log),
        (null, { } host) => ServiceCertificate.Own(_options.Profile, host, clock.GetUtcNow()),
        _ => null,
    };

    private T Keep<T>(T part) where T : IDisposable
    {
        _running.Push(part);
        return part;
    }

    private static void Log(string text) => Console.Error.WriteLine(text);

    /// <summary>The last that was started stops first.</summary>
    public void Dispose()
    {
        while (_running.TryPop(out var part)) part.Dispose();
    }
}
