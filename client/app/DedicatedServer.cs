using System.Data.Common;
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using Backend;
using Career;

/// <summary>The command-line options for running the backend as a service.</summary>
public sealed record DedicatedServerOptions
{
    /// <summary>
    /// The port of the service. It is the same at every start, so that players don't need a new address.
    /// </summary>
    public int Port { get; init; } = 7300;
    public string Profile { get; init; } = "";
    public TimeSpan OffsetFromSystemClock { get; init; }
    public string? ConfigOverridesFolder { get; init; }

    /// <summary>The name by which other machines reach this one; null to serve only games on this machine.</summary>
    public string? PublicHost { get; init; }

    /// <summary>
    /// The file with the certificate and key for encrypted connections; null to
    /// use a certificate that the service creates itself.
    /// </summary>
    public string? CertificateFile { get; init; }

    /// <summary>
    /// Connection string of a PostgreSQL database that several services
    /// share; null to keep the careers in a file in the profile.
    /// </summary>
    public string? DatabaseConnection { get; init; }

    /// <summary>
    /// If set, the service doesn't start. Instead, all careers and keys in the profile
    /// are saved as a backup in this file.
    /// </summary>
    public string? BackupFileToWrite { get; init; }

    /// <summary>
    /// If set, the service doesn't start. Instead, all careers and keys in the profile
    /// are restored from this backup.
    /// </summary>
    public string? BackupFileToRestore { get; init; }
}

/// <summary>
/// Runs the backend and the match server without a game, until the process is asked to
/// stop. Races that are under way are finished first. All parts are started in <see cref="Start"/>.
/// </summary>
public sealed class DedicatedServer : IDisposable
{
    public static string HelpText => $"""
        {GameLauncher.ServiceCommand,-38}  runs a server for games on this machine, and prints how to start them
        {GameLauncher.ServiceCommand + " --public HOST",-38}  runs a server for other machines, which reach this one as HOST; all traffic is encrypted
        {GameLauncher.ServiceCommand + " --backup FILE",-38}  saves all careers and the server's keys to one file, even while the server runs
        {GameLauncher.ServiceCommand + " --restore FILE",-38}  restores them; stop the server first

        --port 7300                   the TCP port; keep it, or players need a new address
        --profile DIR                 the folder for careers and keys
        --database "Host=db;Database=undercut"   stores careers in PostgreSQL instead of a file. Several servers can share it,
                                      each with its own HOST. The password comes from PGPASSWORD or ~/.pgpass
        --certificate FILE            uses your certificate and its key (.pem or .pfx) instead of a self-signed one. The key of a
                                      .pem can also be in privkey.pem next to it. A renewed file is loaded without a restart
        --clock +1d                   sets the server's clock ahead
        --published DIR               reads news, events and other configuration from this folder
        """;

    /// <summary>The service's profile folder. It isn't the game's, so that both can run on one machine.</summary>
    public static string DefaultProfileFolder => $"{RunOptions.DefaultProfileFolder}-service";

    private static readonly TimeSpan Minute = TimeSpan.FromMinutes(1),
        PollInterval = TimeSpan.FromSeconds(0.25),
        RetryDelay = TimeSpan.FromSeconds(5);

    private readonly DedicatedServerOptions _options;
    private readonly GameClock _clock = new();
    private readonly DedicatedServerLog _log;
    private readonly Stack<IDisposable> _objectsToDispose = [];
    private readonly SemaphoreSlim _stopSignals;

    private string CareerFolder => Path.Combine(_options.Profile, ServiceDataBackup.CareerFolder);

    /// <param name="stopSignals">Released whenever the process is asked to stop.</param>
    private DedicatedServer(DedicatedServerOptions options, SemaphoreSlim stopSignals)
    {
        _options = options;
        _stopSignals = stopSignals;
        if (options.OffsetFromSystemClock != default) _clock.ShiftTime(options.OffsetFromSystemClock);
        _log = new(_clock);
    }

    /// <returns>The exit code: 3 if the service can't start or the backup fails. The reason is then printed.</returns>
    public static int Run(DedicatedServerOptions options)
    {
        using var stopSignals = new SemaphoreSlim(0);
        var isStopping = false;
        using var interruptHandler = PosixSignalRegistration.Create(PosixSignal.SIGINT, End);
        using var terminateHandler = PosixSignalRegistration.Create(PosixSignal.SIGTERM, End);
        // Sent when the terminal is closed in which the service was started. Under nohup, .NET ignores this signal.
        using var hangUpHandler = PosixSignalRegistration.Create(PosixSignal.SIGHUP, End);
        try
        {
            if ((options.BackupFileToWrite ?? options.BackupFileToRestore) is { } file)
                return WriteOrRestoreBackup(options, file);
            using var run = new DedicatedServer(options, stopSignals);
            run.Start();
            return 0;
        }
        catch (Exception problem) when (problem is StorageException or IOException or InvalidDataException
            or UnauthorizedAccessException
            or CryptographicException or System.Net.Sockets.SocketException)
        {
            DedicatedServerLog.TryWrite(Console.Error, GetErrorText(problem));
            return 3;
        }

        void End(PosixSignalContext signal)
        {
            signal.Cancel = true;
            // A closed terminal can send its signal twice. Only ask the service to stop once, because
            // a second request would end the current races, and nobody has decided to do that.
            if (Interlocked.Exchange(ref isStopping, true) && signal.Signal == PosixSignal.SIGHUP) return;
            stopSignals.Release();
        }
    }

    private static string GetErrorText(Exception problem) => problem.InnerException is { } reason
        ? $"{problem.Message} ({reason.Message})"
        : problem.Message;

    private static int WriteOrRestoreBackup(DedicatedServerOptions options, string file)
    {
        if (options is { BackupFileToWrite: not null, BackupFileToRestore: not null })
        {
            Console.Error.WriteLine("Use --backup and --restore one after the other, not together.");
            return 2;
        }
        if (options.DatabaseConnection != null)
        {
            Console.Error.WriteLine(
                "These careers are in PostgreSQL. Back them up with pg_dump and restore them with pg_restore.");
            return 2;
        }
        if (options.BackupFileToRestore == null)
        {
            ServiceDataBackup.Write(options.Profile, file);
            Console.WriteLine(
                $"Saved all careers and keys from {options.Profile} to {file}. Restore them with: {GameLauncher.ServiceCommand} --restore \"{file}\" --profile \"{options.Profile}\"");
            return 0;
        }
        var wereFilesReplaced = ServiceDataBackup.Restore(options.Profile, file, new GameClock().UtcNow);
        Console.WriteLine($"Restored {options.Profile} from {file}.");
        if (wereFilesReplaced)
            Console.WriteLine(
                "The files that were there are kept next to the new ones, with \".replaced\" in their names. Delete them once no player misses anything.");
        return 0;
    }

    private void Start()
    {
        DisposeAtEnd(new World(new WorldOptions { ContentFolder = ContentFolder.Root }));
        if (CreateGameServer() is not { } server) return;
        if (server.StorageProblemNotice is { } notice) _log.Warn(notice.Message);
        if (QueryStorage(server, session => NewsGenerator.FindNewerVersion(session, server), null) is { } newerVersion)
            _log.Warn(
                $"Version {newerVersion} has run here before. Players who have used it can't log in to this older one: update the server again, or restore a backup from before that update.");
        // After a crash, the last report of this server itself may still be stored.
        if (QueryStorage(server, server.Matches.MatchServers.FindServersWithOtherRules, [])
                .FindAll(address => address != _options.PublicHost) is [_, ..] otherServers)
            _log.Warn(
                $"The server at {string.Join(" and ", otherServers)} has other events or numbers in its --published folder, so its players and those of this server don't race each other. Give all servers the same files, and restart them.");
        var certificate = _options.PublicHost == null && _options.CertificateFile == null
            ? null
            : new ServiceCertificate(_options.Profile, _options.PublicHost ?? "localhost", _clock.GetUtcNow(),
                _options.CertificateFile, _log.Info);
        var backendService = DisposeAtEnd(new BackendService(server,
            new ServiceOptions
                { Port = _options.Port, PublicHostName = _options.PublicHost, Certificate = certificate }));
        var matchServer = DisposeAtEnd(_options.PublicHost is { } host
            ? new MatchServer.MatchServer(CreateMatchServerOptions(System.Net.IPAddress.Any) with
            {
                PublicHostName = host
            })
            : EmbeddedMatchServer.StartOnThisMachine(CreateMatchServerOptions));
        _log.Info($"Players start the game with: {GameLauncher.GameCommand} --backend \"{backendService.Address}\"");
        _log.Info(_options.DatabaseConnection == null
            // Name the folder even if it is the default one, because whoever makes backups may be another user.
            ? $"All data is in {_options.Profile}. Back it up with: {GameLauncher.ServiceCommand} --backup FILE --profile \"{_options.Profile}\""
            : $"The careers are in the database: back it up with pg_dump. The server's keys are in {_options.Profile}: back up this folder once.");
        _log.Info($"Stop the server with Ctrl+C or: kill {Environment.ProcessId}");
        ServeUntilStopped(server, backendService, matchServer, new(_options.Profile, certificate, _clock));

        MatchServer.MatchServerOptions CreateMatchServerOptions(System.Net.IPAddress address) =>
            new(address, server.Matches, _clock) { KeyFolder = _options.Profile, Log = _log.Warn };
    }

    /// <summary>
    /// Opens the careers. Keeps trying: after a reboot the database may start
    /// later than the service, and a full disk will be cleared at some time.
    /// </summary>
    /// <returns>Null if the process was asked to stop before the careers could be opened.</returns>
    private GameServer? CreateGameServer()
    {
        if (_options.DatabaseConnection == null && !Directory.Exists(CareerFolder)
            && File.Exists(Path.Combine(_options.Profile, MatchServer.ServerKeyPair.FileName)))
            throw new StorageException(
                $"This server has run before, but {CareerFolder} is missing. If its careers are in a database, add --database. If all players should begin anew, create this folder.",
                BackendErrorCode.ItemNotFound);
        do
            try
            {
                return DisposeAtEnd(new GameServer(new(CareerFolder)
                {
                    Clock = _clock,
                    RequiredClientVersion = VersionUtility.GetFullVersion(),
                    ConfigOverridesFolder = _options.ConfigOverridesFolder,
                    Log = _log.Warn,
                    OpenStorage = _options.DatabaseConnection is { } database
                        ? () => CareerFileImport.OpenDatabase(database, CareerFolder, _clock, _log.Info,
                            VersionUtility.GetFullVersion())
                        : null,
                }));
            }
            catch (StorageException storageError) when (storageError.InnerException is DbException { IsTransient: true }
                || storageError is
                    { Code: BackendErrorCode.StorageFull, InnerException: not UnauthorizedAccessException })
            {
                _log.Warn(GetErrorText(storageError));
            }
            catch (StorageException storageError) when (storageError is
                { Code: BackendErrorCode.ServiceUnavailable, InnerException: IOException })
            {
                throw new StorageException($"A server with the data in {_options.Profile} is already running.",
                    storageError.Code);
            }
        while (!_stopSignals.Wait(RetryDelay));
        return null;
    }

    /// <summary>
    /// Serves until the process is asked to stop. Races that are
    /// under way are finished first, unless it is asked again.
    /// </summary>
    private void ServeUntilStopped(GameServer server, BackendService backendService,
        MatchServer.MatchServer matchServer, DedicatedServerHealthCheck healthCheck)
    {
        var (callCountAtLastLog, lateFrameCountAtLastLog) = (0L, 0L);
        for (CheckHealth(); !_stopSignals.Wait(Minute); CheckHealth()) LogStatus();

        matchServer.RefuseNewRaces();
        for (var waitedTime = PollInterval;
            !_stopSignals.Wait(PollInterval) && matchServer.MessageRouter.HasActiveRaces;
            waitedTime += PollInterval)
        {
            if (waitedTime == PollInterval)
                _log.Info(
                    "Waiting for the current races to finish; no new ones start. Press Ctrl+C again to end them now.");
            if (waitedTime.Ticks % Minute.Ticks == 0) LogStatus();
        }
        _log.Info("Stopping.");

        void CheckHealth() => healthCheck.Check(_log.Warn, _options.DatabaseConnection == null
            ? default
            : QueryStorage(server,
                session => (session.Time()() + _options.OffsetFromSystemClock - _clock.UtcNow).Duration(), default));

        void LogStatus()
        {
            var answeredCallCount = backendService.AnsweredCallCount;
            var load = matchServer.MessageRouter.Load.TotalLoad;
            var errorCount = _log.GetAndResetErrorCount();
            if (answeredCallCount > callCountAtLastLog || matchServer.MessageRouter.MatchCount > 0 || errorCount > 0)
                _log.Info(
                    $"{QueryStorage(server, session => $"{GameServer.CountOnlinePlayers(session, _clock.UtcNow)}", "?")} players, {matchServer.MessageRouter.MatchCount} races, {load.Late - lateFrameCountAtLastLog} late frames, {answeredCallCount - callCountAtLastLog} calls, {errorCount} errors");
            callCountAtLastLog = answeredCallCount;
            lateFrameCountAtLastLog = load.Late;
        }
    }

    private static T QueryStorage<T>(GameServer server, Func<IDatabaseSession, T> query, T valueIfUnavailable)
    {
        try
        {
            return server.Storage.Transaction(query);
        }
        catch (StorageException)
        {
            return valueIfUnavailable;
        }
    }

    private T DisposeAtEnd<T>(T part) where T : IDisposable
    {
        _objectsToDispose.Push(part);
        return part;
    }

    /// <summary>Stops all parts of the service, the last one started first.</summary>
    public void Dispose()
    {
        while (_objectsToDispose.TryPop(out var part)) part.Dispose();
    }
}

/// <summary>
/// Warns the operator of problems that will soon harm the service: clocks that differ, a disk that
/// fills up, a certificate that expires. Repeats a warning only when things have become worse.
/// </summary>
public sealed class DedicatedServerHealthCheck(
    string profileFolder,
    ServiceCertificate? certificate,
    TimeProvider clock)
{
    private const long LowDiskSpaceBytes = 1 << 30;
    private const int CertificateWarningDays = 14;

    private long _lastReportedFreeBytes = 2 * LowDiskSpaceBytes;
    private int _lastReportedCertificateDaysLeft = CertificateWarningDays + 1;
    private TimeSpan _clockDifferenceWarningThreshold;

    /// <param name="databaseClockDifference">
    /// How far this machine's clock and that of the shared database are apart.
    /// </param>
    public void Check(Action<string> warn, TimeSpan databaseClockDifference)
    {
        if (databaseClockDifference < TimeSpan.FromMinutes(1))
            _clockDifferenceWarningThreshold = default;
        else if (databaseClockDifference >= _clockDifferenceWarningThreshold)
        {
            _clockDifferenceWarningThreshold = 2 * databaseClockDifference;
            warn(
                $"The clocks of this machine and the database differ by {databaseClockDifference.TotalMinutes:0} minutes. Synchronise both over the network (NTP): each server ends events and pays prizes by its own clock, so two players could win the same first prize.");
        }

        var freeBytes = DiskSpace.GetFreeSpace(profileFolder);
        if (freeBytes >= LowDiskSpaceBytes)
            _lastReportedFreeBytes = 2 * LowDiskSpaceBytes;
        else if (freeBytes < _lastReportedFreeBytes && freeBytes <= _lastReportedFreeBytes / 2)
        {
            _lastReportedFreeBytes = freeBytes;
            warn(
                $"The disk with {profileFolder} has only {freeBytes >> 20} MB left. Free some space: when it is full, no career can be saved.");
        }

        var days = certificate?.End is { } end
            ? (int)Math.Floor((end.ToUniversalTime() - clock.GetUtcNow().UtcDateTime).TotalDays)
            : int.MaxValue;
        if (days < _lastReportedCertificateDaysLeft)
            warn(
                $"The certificate {(days < 0 ? "has expired" : $"expires in {days} days")}. {certificate!.ReadError ?? "Renew it: players can't connect with an expired one."}");
        _lastReportedCertificateDaysLeft = Math.Min(days, CertificateWarningDays + 1);
    }
}

/// <summary>
/// The log for the operator of a service, with the time of each
/// line. An error that is repeated within a minute is only counted.
/// </summary>
public sealed class DedicatedServerLog(TimeProvider clock)
{
    private const int MaxReportedErrors = 50;

    private readonly HashSet<string> _reportedErrors = [];
    private int _errorCount;

    public void Info(string text) => TryWrite(Console.Out, Line(text));

    /// <returns>
    /// Whether the text could be written. If not, for example because the disk is full, the service goes on without it.
    /// </returns>
    public static bool TryWrite(TextWriter to, string text)
    {
        try
        {
            to.WriteLine(text);
            return true;
        }
        catch (IOException)
        {
            return false;
        }
    }

    public void Warn(string text)
    {
        lock (_reportedErrors)
        {
            _errorCount++;
            if (_reportedErrors.Count < MaxReportedErrors && !_reportedErrors.Contains(text)
                && TryWrite(Console.Error, Line(text)))
                _reportedErrors.Add(text);
        }
    }

    private string Line(string text) => $"{clock.GetLocalNow():yyyy-MM-dd HH:mm:ss}  {text}";

    /// <summary>The number of errors since the last call.</summary>
    public int GetAndResetErrorCount()
    {
        lock (_reportedErrors)
        {
            var count = _errorCount;
            _errorCount = 0;
            _reportedErrors.Clear();
            return count;
        }
    }
}
