using System.Data.Common;
using Microsoft.Data.Sqlite;

namespace Backend;

/// <summary>
/// A storage that keeps all accounts of a profile in one SQLite file. Only one process can open the file. The file is
/// checked and backed up regularly. If it is damaged, it is kept under another name. Transactions run one at a time.
/// </summary>
public sealed partial class SqliteStorage : IStorage, IDatabaseSession
{
    public const string FileName = "career.db", LockFileName = "career.lock";

    private const string Schema = """
        CREATE TABLE IF NOT EXISTS meta (key TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID;
        CREATE TABLE IF NOT EXISTS players (id TEXT PRIMARY KEY, created INTEGER NOT NULL, last_login INTEGER, name TEXT NOT NULL DEFAULT '',
            avatar TEXT NOT NULL DEFAULT '', email TEXT NOT NULL DEFAULT '', tags TEXT NOT NULL DEFAULT '[]', data_version INTEGER NOT NULL DEFAULT 0,
            mn INTEGER NOT NULL DEFAULT 0, pt INTEGER NOT NULL DEFAULT 0, ec INTEGER NOT NULL DEFAULT 0, tt INTEGER NOT NULL DEFAULT 0,
            ir INTEGER NOT NULL DEFAULT 0) WITHOUT ROWID;
        CREATE TABLE IF NOT EXISTS devices (hash TEXT PRIMARY KEY, player TEXT NOT NULL) WITHOUT ROWID;
        CREATE TABLE IF NOT EXISTS sessions (hash TEXT PRIMARY KEY, player TEXT NOT NULL, used INTEGER NOT NULL) WITHOUT ROWID;
        CREATE TABLE IF NOT EXISTS pictures (player TEXT PRIMARY KEY, png TEXT NOT NULL) WITHOUT ROWID;
        CREATE TABLE IF NOT EXISTS data (player TEXT, key TEXT, value TEXT NOT NULL, PRIMARY KEY (player, key)) WITHOUT ROWID;
        CREATE INDEX IF NOT EXISTS data_deletion ON data (player) WHERE key = '$deletion';
        CREATE TABLE IF NOT EXISTS items (id INTEGER PRIMARY KEY, player TEXT NOT NULL, instance TEXT NOT NULL UNIQUE, item TEXT NOT NULL,
            class TEXT NOT NULL, bought INTEGER, expires INTEGER, custom TEXT);
        CREATE TABLE IF NOT EXISTS statistics (player TEXT, name TEXT, version INTEGER, value INTEGER NOT NULL,
            PRIMARY KEY (player, name, version)) WITHOUT ROWID;
        CREATE TABLE IF NOT EXISTS tallies (name TEXT, version INTEGER, value INTEGER NOT NULL, PRIMARY KEY (name, version)) WITHOUT ROWID;
        CREATE TABLE IF NOT EXISTS replies (player TEXT, call TEXT, reply TEXT NOT NULL, at INTEGER NOT NULL, PRIMARY KEY (player, call)) WITHOUT ROWID;
        CREATE TABLE IF NOT EXISTS event_sources (player TEXT, source TEXT, key TEXT NOT NULL, PRIMARY KEY (player, source)) WITHOUT ROWID;
        CREATE TABLE IF NOT EXISTS events (player TEXT, source TEXT, at INTEGER, type TEXT, session TEXT NOT NULL, body TEXT NOT NULL,
            PRIMARY KEY (player, source, at, type)) WITHOUT ROWID;
        """;

    private readonly Lock _transactionLock = new();
    private readonly object _flushLock = new();

    /// <summary>The number of changes so far, and how many of them are safely on the disk.</summary>
    private long _changeCount, _flushedChangeCount;
    private bool _isWriting;

    /// <summary>The database's write-ahead log, opened to flush it to the disk.</summary>
    private FileStream? _writeAheadLog;
    private readonly FileStream _lockFile;
    private readonly string _careerFile;
    private readonly Dictionary<string, SqliteCommand> _preparedCommands = [];
    private readonly CareerBackups _backups;
    private readonly TimeProvider _clock;
    private readonly Action<string> _log;
    private SqliteConnection? _connection;
    private bool _isDisposed;

    public StorageNotice? StorageProblemNotice { get; }

    public string Folder { get; }

    /// <summary>The version of the game that opens the storage.</summary>
    public string Version { get; }

    /// <exception cref="StorageException">
    /// Another window or service is using the folder, or the game can't write to it.
    /// </exception>
    public SqliteStorage(string folder, TimeProvider clock, Action<string> log, string version = "")
    {
        Folder = folder;
        _careerFile = Path.Combine(folder, FileName);
        _clock = clock;
        _log = log;
        Version = version;
        _lockFile = TakeLock(folder);
        _backups = new(this, clock, log);
        try
        {
            FinishRepair();
            // First open the file for writing without SQLite, to get an error that names the reason if that fails.
            // For example, the file may belong to another user who has restored it from a backup.
            if (File.Exists(_careerFile))
                File.OpenHandle(_careerFile, access: FileAccess.ReadWrite, share: FileShare.ReadWrite).Dispose();
            if (IsCareerFileLost() || !TryOpen(_careerFile)) StorageProblemNotice = Repair();
            _backups.Start();
        }
        catch (Exception error)
        {
            End();
            if (error is SqliteException failure) throw CreateException(failure);
            if (error is IOException or UnauthorizedAccessException)
                throw new StorageException("The career can't be opened.", Career.BackendErrorCode.StorageFull, error);
            throw;
        }
    }

    /// <exception cref="StorageException">
    /// Another window or service is using the folder, or the game can't write to it.
    /// </exception>
    public static FileStream TakeLock(string folder)
    {
        try
        {
            Directory.CreateDirectory(folder);
            if (!OperatingSystem.IsWindows())
                File.SetUnixFileMode(folder, UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute);
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            throw new StorageException($"Can't write to the folder {folder}.", Career.BackendErrorCode.StorageFull,
                error);
        }
        var lockFile = Path.Combine(folder, LockFileName);
        try
        {
            return new(lockFile, FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None);
        }
        // If the lock file couldn't even be created, for example because
        // the disk is full, no other window or service can have locked it.
        catch (Exception error) when (error is UnauthorizedAccessException
            || (error is IOException && !File.Exists(lockFile)))
        {
            throw new StorageException($"Can't write to the folder {folder}.", Career.BackendErrorCode.StorageFull,
                error);
        }
        catch (IOException error)
        {
            throw new StorageException("This career is already open in another window. Close that one first.",
                Career.BackendErrorCode.ServiceUnavailable, error);
        }
    }

    /// <summary>
    /// Whether the career file is empty or missing although there are backups, for example
    /// after a power failure. Without this check, it would look like a new profile.
    /// </summary>
    private bool IsCareerFileLost() => new FileInfo(_careerFile) is not { Exists: true, Length: > 0 }
        && CareerBackups.All(Folder).Any();

    /// <returns>Whether the file is undamaged and now open. A damaged file is closed again.</returns>
    private bool TryOpen(string file)
    {
        try
        {
            Connect(file);
            if ((CareerBackups.IsLargeFile(file) && !File.Exists(CareerBackups.GetDamageMarkerPath(file)))
                || IsIntact(_connection!))
            {
                Execute(Schema);
                RunTransaction(_ => Upgrade());
                RunTransaction(_ =>
                    PlayerRecord.AddMissingCurrencyColumns(this, "SELECT name FROM pragma_table_info('players')"));
                return true;
            }
        }
        catch (SqliteException error) when (IsDamageError(error))
        {
            // If the file is damaged or isn't a database, don't throw,
            // but return false, so that the caller can repair it.
        }
        Close();
        return false;
    }

    private const int MaxIdleLogBytes = 16 << 20;

    private void Connect(string file)
    {
        _connection = new(new SqliteConnectionStringBuilder { DataSource = file, Pooling = false }.ConnectionString);
        _connection.Open();
        Execute(
            "PRAGMA journal_mode=WAL; PRAGMA synchronous=NORMAL; PRAGMA busy_timeout=250; PRAGMA secure_delete=ON;");
        // The write-ahead log grows while the file is being backed up. Afterwards, it shrinks to this size again.
        Execute($"PRAGMA journal_size_limit={MaxIdleLogBytes}");
    }

    private void Close()
    {
        foreach (var command in _preparedCommands.Values) command.Dispose();
        _preparedCommands.Clear();
        _connection?.Dispose();
        _connection = null;
    }

    private static bool IsDamageError(SqliteException error) => error.SqliteErrorCode is 11 or 26;

    /// <summary>Whether SQLite's own check finds no damaged pages.</summary>
    public static bool IsIntact(SqliteConnection connection)
    {
        using var command = connection.CreateCommand();
        command.CommandText = "PRAGMA quick_check(1)";
        return command.ExecuteScalar() is "ok";
    }

    /// <summary>Updates the tables of a career file from an earlier version, and adds missing indexes.</summary>
    private bool Upgrade()
    {
        var version = Query("PRAGMA user_version", row => row.GetInt32(0))[0];
        if (version == 0) UpgradeFromFirstVersion();
        foreach (var index in IndexStatements) Execute(index);
        if (version > 2) return false;
        // Earlier versions didn't store which player owns the folder. The owner is the player who was
        // created first. All others were created for additional windows of the game.
        Execute("INSERT OR IGNORE INTO meta SELECT 'owner', id FROM players ORDER BY created LIMIT 1");
        Execute("PRAGMA user_version = 3");
        return true;
    }

    private void UpgradeFromFirstVersion()
    {
        // Add a key by which names are compared without regard to
        // case. Earlier versions did that only for the letters A to Z.
        Execute("ALTER TABLE players ADD COLUMN name_key TEXT");
        Execute("DROP INDEX IF EXISTS players_by_name");
        var takenNameKeys = new HashSet<string>();
        foreach (var (id, name) in Query("SELECT id, name FROM players WHERE name <> '' ORDER BY created, id",
            row => (row.GetString(0), row.GetString(1))))
        {
            var key = PlayerChosenNameRules.GetComparisonKey(name);
            // Two players may have the same key now, for example if their names differ only in an accent. Both keep
            // their names, but keys must be unique, so the ID of the player who joined later is added to his key.
            if (!takenNameKeys.Add(key)) takenNameKeys.Add(key = $"{key}/{id}");
            Execute("UPDATE players SET name_key = $2 WHERE id = $1", id, key);
        }
        Execute(
            "INSERT INTO tallies SELECT name, version, sum(value) FROM statistics WHERE name LIKE 'GMAOption%' GROUP BY name, version");
    }

    /// <summary>The statements that create the indexes, shared by all storages.</summary>
    public static readonly string[] IndexStatements =
    [
        "CREATE UNIQUE INDEX IF NOT EXISTS players_by_key ON players (name_key)",
        "CREATE INDEX IF NOT EXISTS items_by_player ON items (player)",
        "DROP INDEX IF EXISTS boards",
        "CREATE INDEX IF NOT EXISTS boards_by_place ON statistics (name, version, value DESC, player)",
        "CREATE INDEX IF NOT EXISTS sessions_by_player ON sessions (player)",
        "DROP INDEX IF EXISTS sessions_by_use",
        "CREATE INDEX IF NOT EXISTS sessions_by_use_and_player ON sessions (used, player)",
        "CREATE INDEX IF NOT EXISTS devices_by_player ON devices (player)",
        "CREATE INDEX IF NOT EXISTS replies_by_time ON replies (player, at)",
        "CREATE INDEX IF NOT EXISTS event_sources_by_source ON event_sources (source)",
        "DROP INDEX IF EXISTS own_engines",
    ];

    public static int GetBackupAgeInHours(TimeSpan age) => Math.Max(1, (int)age.TotalHours);

    public T Transaction<T>(Func<IDatabaseSession, T> work)
    {
        T result;
        long change;
        lock (_transactionLock)
        {
            ObjectDisposedException.ThrowIf(_isDisposed, this);
            try
            {
                result = RunTransaction(work);
            }
            catch (SqliteException error)
            {
                if (IsDamageError(error) && _backups.StartCareerFileRepair())
                    throw new StorageException("The career file is damaged and being repaired. Trying again.",
                        Career.BackendErrorCode.ServiceUnavailable, error);
                throw CreateException(error);
            }
            change = WriteStatementCount > 0 ? ++_changeCount : _changeCount;
        }
        WaitForDisk(change);
        return result;
    }

    private T RunTransaction<T>(Func<IDatabaseSession, T> work)
    {
        WriteStatementCount = 0;
        PrepareCommand("BEGIN IMMEDIATE", []).ExecuteNonQuery();
        try
        {
            var result = work(this);
            PrepareCommand("COMMIT", []).ExecuteNonQuery();
            return result;
        }
        catch
        {
            // Ignore an error here: if the disk is full, SQLite may have rolled the transaction back already.
            try { PrepareCommand("ROLLBACK", []).ExecuteNonQuery(); }
            catch (SqliteException) { }
            throw;
        }
    }

    /// <summary>
    /// Waits until a change is safely on the disk, so that a power failure can't undo
    /// it after the caller got his result. Flushing to the disk takes longer than the
    /// change itself. Transactions that end during a flush share the next one.
    /// </summary>
    private void WaitForDisk(long change)
    {
        while (true)
        {
            long writtenChangeCount;
            lock (_flushLock)
            {
                while (_isWriting && _flushedChangeCount < change) Monitor.Wait(_flushLock);
                if (_flushedChangeCount >= change) return;
                _isWriting = true;
                writtenChangeCount = Interlocked.Read(ref _changeCount);
            }
            var isWritten = false;
            try
            {
                _writeAheadLog ??= new(_careerFile + "-wal", FileMode.Open, FileAccess.ReadWrite,
                    FileShare.ReadWrite | FileShare.Delete, 0);
                _writeAheadLog.Flush(flushToDisk: true);
                isWritten = true;
            }
            catch (Exception error) when (error is IOException or UnauthorizedAccessException)
            {
                throw new StorageException("The career can't be saved.", Career.BackendErrorCode.StorageFull, error);
            }
            finally
            {
                lock (_flushLock)
                {
                    if (isWritten) _flushedChangeCount = writtenChangeCount;
                    _isWriting = false;
                    Monitor.PulseAll(_flushLock);
                }
            }
        }
    }

    public bool IsAvailable()
    {
        try
        {
            return Transaction(session => session.Query("SELECT 1", row => row.GetInt32(0)).Count == 1)
                && !DiskSpace.IsFull(Folder);
        }
        catch (Exception error) when (error is StorageException or ObjectDisposedException)
        {
            return false;
        }
    }

    public TimeSpan? RestorePlayerAndGetBackupAge(IDatabaseSession session, string player) =>
        _backups.RestorePlayerAndGetBackupAge(session, player);

    public const int DiskFullCode = 13;

    private StorageException CreateException(SqliteException error) => error.SqliteErrorCode switch
    {
        5 or 6 => new("Another program is using the career file. Trying again.",
            Career.BackendErrorCode.ServiceUnavailable, error),
        DiskFullCode => DiskSpace.CreateDiskFullException(error),
        11 or 26 => new("The career file is damaged. Restart the game to repair it.",
            Career.BackendErrorCode.StorageDamaged, error),
        _ when DiskSpace.IsFull(Folder) => DiskSpace.CreateDiskFullException(error),
        _ => new("The career can't be saved.", Career.BackendErrorCode.StorageFull, error),
    };

    public void Execute(string sql, params ReadOnlySpan<object?> values)
    {
        WriteStatementCount++;
        PrepareCommand(sql, values).ExecuteNonQuery();
    }

    public List<T> Query<T>(string sql, Func<DbDataReader, T> read, params ReadOnlySpan<object?> values)
    {
        var rows = new List<T>();
        using var reader = PrepareCommand(sql, values).ExecuteReader();
        while (reader.Read()) rows.Add(read(reader));
        return rows;
    }

    public Func<List<T>> QueryDeferred<T>(string sql, Func<DbDataReader, T> read, params ReadOnlySpan<object?> values)
    {
        var valuesCopy = values.ToArray();
        return () => Query(sql, read, valuesCopy);
    }

    public int WriteStatementCount { get; private set; }

    public Func<DateTime> Time() => () => _clock.GetUtcNow().UtcDateTime;

    /// <summary>Does nothing, because transactions run one at a time.</summary>
    public void LockPlayerRecord(string player) { }

    private SqliteCommand PrepareCommand(string sql, ReadOnlySpan<object?> values)
    {
        if (!_preparedCommands.TryGetValue(sql, out var command))
        {
            command = (_connection
                    ?? throw new StorageException("The career file is damaged.",
                        Career.BackendErrorCode.StorageDamaged))
                .CreateCommand();
            command.CommandText = sql;
            for (var i = 1; i <= values.Length; i++) command.Parameters.Add(new() { ParameterName = $"${i}" });
            _preparedCommands[sql] = command;
        }
        for (var i = 0; i < values.Length; i++) command.Parameters[i].Value = StoredTime.ToStoredValue(values[i]);
        return command;
    }

    public void Dispose()
    {
        if (_isDisposed) return;
        _backups.Dispose();
        End();
    }

    private void End() => RunBetweenTransactions(() =>
    {
        _isDisposed = true;
        Close();
        _lockFile.Dispose();
    });

    /// <summary>
    /// Runs work on the career file while no transaction runs. The work has to close
    /// the file at least once, so that all changes are on the disk afterwards.
    /// </summary>
    private void RunBetweenTransactions(Action work)
    {
        lock (_transactionLock)
        {
            lock (_flushLock)
            {
                while (_isWriting) Monitor.Wait(_flushLock);
                _isWriting = true;
            }
            var isDone = false;
            try
            {
                _writeAheadLog?.Dispose();
                _writeAheadLog = null;
                work();
                isDone = true;
            }
            finally
            {
                lock (_flushLock)
                {
                    if (isDone) _flushedChangeCount = _changeCount;
                    _isWriting = false;
                    Monitor.PulseAll(_flushLock);
                }
            }
        }
    }
}
