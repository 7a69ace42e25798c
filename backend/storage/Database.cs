using Microsoft.Data.Sqlite;

namespace Backend;

/// <summary>The profile's storage can't be used now; the message tells the player why and what to do.</summary>
public sealed class StorageException(string message, int code, Exception? inner = null) : Exception(message, inner)
{
    /// <summary>One of <see cref="Career.BackendErrorCode"/>.</summary>
    public int Code => code;
}

/// <summary>Something that happened to the storage and that the player must hear of.</summary>
/// <param name="HoursLost">How old the copy is that it goes on from; none when there was no copy.</param>
public sealed record StorageNotice(string Message, string KeptCopy, int? HoursLost);

/// <summary>
/// One SQLite file with all accounts of a profile. It belongs to one process at a time, is checked when it opens and copied
/// when it closes: a damaged file is set aside, never thrown away.
/// </summary>
public sealed class Database : IDisposable
{
    public const string FileName = "career.db", BackupName = "career.backup.db", LockName = "career.lock";

    private const string Schema = """
        CREATE TABLE IF NOT EXISTS meta (key TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID;
        CREATE TABLE IF NOT EXISTS players (id TEXT PRIMARY KEY, created INTEGER NOT NULL, last_login INTEGER, name TEXT NOT NULL DEFAULT '',
            avatar TEXT NOT NULL DEFAULT '', email TEXT NOT NULL DEFAULT '', tags TEXT NOT NULL DEFAULT '[]', data_version INTEGER NOT NULL DEFAULT 0,
            mn INTEGER NOT NULL DEFAULT 0, pt INTEGER NOT NULL DEFAULT 0, ec INTEGER NOT NULL DEFAULT 0, tt INTEGER NOT NULL DEFAULT 0,
            ir INTEGER NOT NULL DEFAULT 0) WITHOUT ROWID;
        CREATE INDEX IF NOT EXISTS players_by_name ON players (name COLLATE NOCASE) WHERE name <> '';
        CREATE TABLE IF NOT EXISTS devices (hash TEXT PRIMARY KEY, player TEXT NOT NULL) WITHOUT ROWID;
        CREATE TABLE IF NOT EXISTS data (player TEXT, key TEXT, value TEXT NOT NULL, PRIMARY KEY (player, key)) WITHOUT ROWID;
        CREATE TABLE IF NOT EXISTS items (id INTEGER PRIMARY KEY, player TEXT NOT NULL, instance TEXT NOT NULL UNIQUE, item TEXT NOT NULL,
            class TEXT NOT NULL, bought INTEGER, expires INTEGER, custom TEXT);
        CREATE INDEX IF NOT EXISTS items_by_player ON items (player);
        CREATE TABLE IF NOT EXISTS statistics (player TEXT, name TEXT, version INTEGER, value INTEGER NOT NULL,
            PRIMARY KEY (player, name, version)) WITHOUT ROWID;
        CREATE INDEX IF NOT EXISTS boards ON statistics (name, version, value DESC);
        CREATE TABLE IF NOT EXISTS replies (player TEXT, call TEXT, reply TEXT NOT NULL, at INTEGER NOT NULL, PRIMARY KEY (player, call)) WITHOUT ROWID;
        """;

    private readonly FileStream _lock;
    private readonly SqliteConnection _connection;
    private readonly Dictionary<string, SqliteCommand> _commands = [];

    /// <summary>What was found wrong when the file was opened.</summary>
    public StorageNotice? Notice { get; private set; }

    public string Folder { get; }

    /// <exception cref="StorageException">The profile is in use, or its folder can't be written.</exception>
    public Database(string folder, DateTime now)
    {
        Folder = folder;
        _lock = TakeLock(folder);
        try
        {
            var path = Path.Combine(folder, FileName);
            if (IsCutOff(path) || !TryOpen(path, out _connection!))
            {
                Notice = SetAside(path, now);
                if (!TryOpen(path, out _connection!))
                    throw new StorageException("The career can't be opened.", Career.BackendErrorCode.StorageDamaged);
            }
            // Whoever never quits properly has a copy of the day at least.
            var today = $"{now:yyyy-MM-dd}";
            if (Query("SELECT value FROM meta WHERE key = 'copied'", row => row.GetString(0)).FirstOrDefault() != today && KeepCopy())
                Execute("INSERT OR REPLACE INTO meta VALUES ('copied', $1)", today);
        }
        catch (Exception error)
        {
            _connection?.Dispose();
            _lock.Dispose();
            if (error is SqliteException failure) throw Explain(failure);
            throw;
        }
    }

    private static FileStream TakeLock(string folder)
    {
        try
        {
            Directory.CreateDirectory(folder);
            if (!OperatingSystem.IsWindows())
                File.SetUnixFileMode(folder, UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute);
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            throw new StorageException($"The folder {folder} can't be written.", Career.BackendErrorCode.StorageFull, error);
        }
        try
        {
            return new(Path.Combine(folder, LockName), FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None);
        }
        catch (IOException error)
        {
            throw new StorageException("This career is already open in another window. Close that one first.",
                Career.BackendErrorCode.ServiceUnavailable, error);
        }
    }

    /// <summary>A machine that lost its power may leave an empty file, which would pass for a new career.</summary>
    private bool IsCutOff(string path) => new FileInfo(path) is { Exists: true, Length: 0 } && File.Exists(Path.Combine(Folder, BackupName));

    private static bool TryOpen(string path, out SqliteConnection? connection)
    {
        connection = new($"Data Source={path};Pooling=False");
        try
        {
            connection.Open();
            using var command = connection.CreateCommand();
            command.CommandText = "PRAGMA journal_mode=WAL; PRAGMA synchronous=FULL; PRAGMA busy_timeout=250; PRAGMA quick_check(1);";
            string? verdict = null;
            using (var reader = command.ExecuteReader())
                do
                    while (reader.Read()) verdict = reader.GetValue(0).ToString();
                while (reader.NextResult());
            if (verdict == "ok")
            {
                command.CommandText = Schema;
                command.ExecuteNonQuery();
                return true;
            }
        }
        catch (SqliteException error) when (error.SqliteErrorCode is 11 or 26)
        {
            // Damaged, or no database at all.
        }
        connection.Dispose();
        connection = null;
        return false;
    }

    /// <summary>Keeps the damaged file under another name and goes on from the last healthy copy, if there is one.</summary>
    private StorageNotice SetAside(string path, DateTime now)
    {
        var kept = $"{path}.damaged-{now:yyyyMMdd-HHmmss}";
        for (var n = 2; File.Exists(kept); n++) kept = $"{path}.damaged-{now:yyyyMMdd-HHmmss}-{n}";
        foreach (var suffix in new[] { "", "-wal", "-shm" })
            if (File.Exists(path + suffix)) File.Move(path + suffix, kept + suffix);

        var backup = Path.Combine(Folder, BackupName);
        if (!File.Exists(backup))
            return new("The career file was damaged and there was no copy of it. A new career begins; the damaged file is kept.", kept, null);
        var hours = Math.Max(1, (int)(now - File.GetLastWriteTimeUtc(backup)).TotalHours);
        File.Copy(backup, path);
        return new($"The career file was damaged. It goes on from the copy made {hours} hours ago; the damaged file is kept.", kept, hours);
    }

    private bool KeepCopy()
    {
        if (Query("SELECT count(*) FROM players", row => row.GetInt64(0))[0] == 0) return false;
        var backup = Path.Combine(Folder, BackupName);
        var fresh = backup + ".new";
        File.Delete(fresh);
        try
        {
            Execute("VACUUM INTO $1", fresh);
            File.Move(fresh, backup, overwrite: true);
            return true;
        }
        catch (SqliteException)
        {
            // No room for a copy is no reason not to play; the next start tries again.
            File.Delete(fresh);
            return false;
        }
    }

    // ---- work ----

    /// <summary>Runs the work whole or not at all.</summary>
    /// <exception cref="StorageException">The disk is full, or another program holds the file.</exception>
    public T Transaction<T>(Func<T> work)
    {
        try
        {
            Execute("BEGIN IMMEDIATE");
            try
            {
                var result = work();
                Execute("COMMIT");
                return result;
            }
            catch
            {
                // A full disk may have ended the transaction already.
                try { Execute("ROLLBACK"); } catch (SqliteException) { }
                throw;
            }
        }
        catch (SqliteException error)
        {
            throw Explain(error);
        }
    }

    private static StorageException Explain(SqliteException error) => error.SqliteErrorCode switch
    {
        5 or 6 => new("Another program is using the career file. Trying again.", Career.BackendErrorCode.ServiceUnavailable, error),
        13 => new("The disk is full, so nothing can be saved. Free some space and try again.",
            Career.BackendErrorCode.StorageFull, error),
        11 or 26 => new("The career file is damaged. Restart the game to repair it.",
            Career.BackendErrorCode.StorageDamaged, error),
        _ => new("The career can't be saved.", Career.BackendErrorCode.StorageFull, error),
    };

    public int Execute(string sql, params ReadOnlySpan<object?> values) => Command(sql, values).ExecuteNonQuery();

    public List<T> Query<T>(string sql, Func<SqliteDataReader, T> read, params ReadOnlySpan<object?> values)
    {
        var rows = new List<T>();
        using var reader = Command(sql, values).ExecuteReader();
        while (reader.Read()) rows.Add(read(reader));
        return rows;
    }

    /// <summary>Prepared once; values are bound by place as $1, $2 and so on.</summary>
    private SqliteCommand Command(string sql, ReadOnlySpan<object?> values)
    {
        if (!_commands.TryGetValue(sql, out var command))
        {
            command = _connection.CreateCommand();
            command.CommandText = sql;
            for (var i = 1; i <= values.Length; i++) command.Parameters.Add(new() { ParameterName = $"${i}" });
            _commands[sql] = command;
        }
        for (var i = 0; i < values.Length; i++) command.Parameters[i].Value = values[i] ?? DBNull.Value;
        return command;
    }

    public void Dispose()
    {
        if (_connection.State != System.Data.ConnectionState.Open) return;
        try
        {
            KeepCopy();
        }
        catch (SqliteException)
        {
            // Damaged while it was open. The last copy stays, and the next start mends it.
        }
        foreach (var command in _commands.Values) command.Dispose();
        _connection.Dispose();
        _lock.Dispose();
    }
}
