using System.Data.Common;
using Microsoft.Data.Sqlite;

namespace Backend;

/// <summary>
/// Keeps three backups next to the career file, each from another day. The newest is at most an hour
/// old, or a day if nothing has changed. A backup with unreadable data never replaces a good one.
/// A small career file is also backed up when the storage is opened and closed.
/// </summary>
public sealed class CareerBackups : IDisposable
{
    private const int Count = 3;
    private const long MinLargeFileBytes = 64 << 20;
    private static readonly TimeSpan BackupInterval = TimeSpan.FromHours(1);

    /// <summary>
    /// The tables and columns that are copied from a backup to restore
    /// one player's career. His name and devices stay as they are.
    /// </summary>
    private static readonly (string Table, string[] Columns)[] RestoredTables =
    [
        ("data", ["key", "value"]),
        ("items", ["instance", "item", "class", "bought", "expires", "custom"]),
        ("statistics", ["name", "version", "value"]),
    ];

    private static readonly string[] RestoredPlayerColumns = ["tags", "data_version", .. PlayerRecord.CurrencyColumns];

    private readonly SqliteStorage _storage;
    private readonly TimeProvider _clock;
    private readonly Action<string> _log;
    private readonly Lock _backupLock = new();
    private ITimer? _timer;

    /// <summary>The day and hour of the newest backup; empty if none is known.</summary>
    private string _newestBackupTime = "";

    /// <summary>The storage's <see cref="CountChangedRows"/> after the newest backup; null if none is known.</summary>
    private long? _changedRowCountAtBackup;

    public CareerBackups(SqliteStorage storage, TimeProvider clock, Action<string> log) =>
        (_storage, _clock, _log) = (storage, clock, log);

    public void Start()
    {
        var isLargeFile = IsLargeFile(Source);
        if (!isLargeFile) BackUpIfDue();
        _timer = _clock.CreateTimer(_ => RepairIfNeededAndBackUp(), null,
            isLargeFile ? TimeSpan.FromSeconds(10) : TimeSpan.FromMinutes(5), BackupInterval);
    }

    private string Source => Path.Combine(_storage.Folder, SqliteStorage.FileName);

    public static string Name(int backupIndex) =>
        backupIndex == 0 ? "career.backup.db" : $"career.backup.{backupIndex + 1}.db";

    /// <summary>
    /// The path of an empty file that marks the career file as damaged. At the next start, a
    /// large career file is checked only if this marker exists, because the check takes long.
    /// </summary>
    public static string GetDamageMarkerPath(string file) => $"{file}.damaged";

    public static bool IsLargeFile(string file) => new FileInfo(file) is { Exists: true, Length: > MinLargeFileBytes };

    /// <summary>The existing backups in a folder, the newest first.</summary>
    public static IEnumerable<string> All(string folder) => Enumerable.Range(0, Count)
        .Select(backupIndex => Path.Combine(folder, Name(backupIndex))).Where(File.Exists);

    /// <summary>
    /// Checks the career file, repairs it if it is damaged, and backs
    /// it up. Runs in the background, so that no player has to wait.
    /// </summary>
    private void RepairIfNeededAndBackUp(bool isFileDamaged = false)
    {
        try
        {
            lock (_backupLock)
                if (isFileDamaged || !IsCareerFileIntact())
                    RepairCareerFile();
            BackUpIfDue();
        }
        catch (Exception error) when (error is SqliteException or IOException or UnauthorizedAccessException
            or StorageException or ObjectDisposedException)
        {
            _log($"The careers couldn't be copied: {error.Message}");
        }
    }

    private bool IsCareerFileIntact()
    {
        using var source = Open(Source);
        return SqliteStorage.IsIntact(source);
    }

    private void RepairCareerFile()
    {
        File.WriteAllText(GetDamageMarkerPath(Source), "");
        if (DiskSpace.GetFreeSpace(_storage.Folder) < 2 * new FileInfo(Source).Length)
            throw new StorageException(
                $"{Source} is damaged, and the disk has no room to repair it. Free some space; the server tries again within an hour.",
                Career.BackendErrorCode.StorageFull);
        _changedRowCountAtBackup = null;
        _storage.RepairNow();
    }

    private readonly Lock _repairLock = new();
    private Task _repairTask = Task.CompletedTask;
    private DateTimeOffset _lastRepairTime;

    /// <summary>Repairs the career file in the background. Call when the file turns out to be damaged.</summary>
    /// <returns>
    /// Whether the file is being repaired. False if the last repair
    /// was less than an hour ago: then another one wouldn't help.
    /// </returns>
    public bool StartCareerFileRepair()
    {
        lock (_repairLock)
        {
            if (!_repairTask.IsCompleted) return true;
            if (_clock.GetUtcNow() - _lastRepairTime < BackupInterval) return false;
            _lastRepairTime = _clock.GetUtcNow();
            _repairTask = Task.Run(() => RepairIfNeededAndBackUp(isFileDamaged: true));
            return true;
        }
    }

    private string CurrentDayAndHour => $"{_clock.GetUtcNow():yyyy-MM-dd HH}";

    /// <summary>
    /// Backs up the career file, at most once an hour. If nothing has changed, one backup a day is
    /// enough. It replaces the oldest one, which may still contain careers that have been deleted.
    /// </summary>
    private void BackUpIfDue()
    {
        _newestBackupTime = _storage.Transaction(session =>
            session.Query("SELECT value FROM meta WHERE key = 'copied'", row => row.GetString(0))).FirstOrDefault("");
        var now = CurrentDayAndHour;
        if (_newestBackupTime != now
            && !(_newestBackupTime.StartsWith(now[..10]) && CountChangedRows() == _changedRowCountAtBackup))
            BackUp();
    }

    /// <summary>How many rows the storage has changed since it opened the career file.</summary>
    private long CountChangedRows() =>
        _storage.Transaction(session => session.Query("SELECT total_changes()", row => row.GetInt64(0)))[0];

    /// <summary>
    /// Backs up the career file. The new backup replaces the newest
    /// one if that is from the same day, otherwise the oldest.
    /// </summary>
    private void BackUp()
    {
        lock (_backupLock)
        {
            var now = CurrentDayAndHour;
            if (!Directory.Exists(_storage.Folder)) return;
            var newBackup = Path.Combine(_storage.Folder, Name(0) + ".new");
            try
            {
                try
                {
                    var changedRowCount = CountChangedRows();
                    if (Copy(newBackup) is not { } unreadablePlayers) return;
                    unreadablePlayers.RemoveAll(HasPlayedNewerVersion);
                    if (unreadablePlayers.Count > 0)
                    {
                        // A new backup is kept only if all its data can be read. So
                        // first restore unreadable careers from an older backup.
                        foreach (var player in unreadablePlayers)
                            _storage.Transaction(session => PlayerRecordRepair.Run(_storage, session, player, _log));
                        if (Copy(newBackup)?.TrueForAll(HasPlayedNewerVersion) != true) return;
                    }
                    using (var file = new FileStream(newBackup, FileMode.Open, FileAccess.ReadWrite))
                        file.Flush(flushToDisk: true);
                    for (var backupIndex = Count - 1;
                        backupIndex > 0 && !_newestBackupTime.StartsWith(now[..10]);
                        backupIndex--)
                        if (Path.Combine(_storage.Folder, Name(backupIndex - 1)) is var newerBackup
                            && File.Exists(newerBackup))
                            File.Move(newerBackup, Path.Combine(_storage.Folder, Name(backupIndex)), overwrite: true);
                    File.Move(newBackup, Path.Combine(_storage.Folder, Name(0)), overwrite: true);
                    _newestBackupTime = now;
                    _storage.Transaction(session =>
                    {
                        session.SetDatabaseMetadata("copied", now);
                        return true;
                    });
                    _changedRowCountAtBackup = changedRowCount + 1; // with the row that was just written
                }
                finally
                {
                    File.Delete(newBackup);
                }
            }
            catch (Exception error) when (error is SqliteException or IOException or UnauthorizedAccessException
                or StorageException)
            {
                // The game goes on without this backup: the disk may be
                // full, or a virus scanner may have opened one of the files.
                _log($"The careers couldn't be copied: {error.Message}");
            }
        }
    }

    /// <summary>
    /// Whether a newer version of the game has played this career. Data that this version
    /// can't read may then be in order, so it isn't treated as damaged.
    /// </summary>
    private bool HasPlayedNewerVersion(string player) => _storage.Transaction(session =>
        CareerVersions.IsCareerFromNewerVersion(session, player, _storage.Version));

    /// <returns>The players whose records can't be read; null if there are no players to copy.</returns>
    private List<string>? Copy(string copyPath)
    {
        using (var source = Open(Source))
            if (RunQuery(source, "SELECT 1 FROM players LIMIT 1").Count == 0)
                return null;
        Copy(Source, copyPath);
        using var copy = Open(copyPath);
        return FindUnreadablePlayers(copy);
    }

    /// <summary>
    /// Copies a career file, even while another process uses it. Usage events are left
    /// out, because they may be far larger than all careers, and because a player who
    /// withdraws his consent wants them deleted at once, not when the last backup expires.
    /// </summary>
    public static void Copy(string file, string copyPath)
    {
        new FileStream(copyPath, Career.OwnerOnlyFile.OwnerOnlyOptions).Dispose();
        using var copy = Open(copyPath);
        // A new file needs no journal to undo changes. On a full disk, one would be left behind.
        RunQuery(copy, "PRAGMA main.journal_mode = OFF");
        RunQuery(copy, "ATTACH $1 AS source", file);
        RunQuery(copy, "BEGIN");
        RunQuery(copy, $"PRAGMA user_version = {RunQuery(copy, "PRAGMA source.user_version")[0][0]}");
        // Create and fill the tables first, and create their indexes afterwards. Leave
        // out SQLite's internal tables and indexes, because SQLite creates them itself.
        foreach (var part in RunQuery(copy,
            "SELECT type, name, sql FROM source.sqlite_master WHERE sql IS NOT NULL AND name NOT LIKE 'sqlite_%' ORDER BY type <> 'table'"))
        {
            RunQuery(copy, $"{part[2]}");
            if (part is ["table", not ("events" or "event_sources"), _])
                RunQuery(copy, $"INSERT INTO main.{part[1]} SELECT * FROM source.{part[1]}");
        }
        RunQuery(copy, "COMMIT");
    }

    public static bool IsReadable(string file)
    {
        try
        {
            using var copy = Open(file);
            return SqliteStorage.IsIntact(copy)
                && RunQuery(copy, "SELECT 1 FROM sqlite_master WHERE name = 'players'").Count == 1;
        }
        catch (SqliteException)
        {
            return false;
        }
    }

    /// <summary>
    /// Ends all sessions in a restored career file, so that games that are still open have to log in
    /// again. Otherwise they would go on as if their career hadn't been restored from an older state.
    /// </summary>
    public static void EndLoginSessions(string file)
    {
        using var copy = Open(file);
        RunQuery(copy, "DELETE FROM sessions");
    }

    private static List<string> FindUnreadablePlayers(SqliteConnection copy, string? player = null)
    {
        var unreadablePlayers = new HashSet<string>();
        var playerFilter = player == null ? "" : " AND p.id = $1";
        AddUnreadablePlayers($"SELECT p.id, p.tags, '' FROM players p WHERE true{playerFilter}",
            (tags, _) => PlayerRecordValidator.IsReadable(typeof(List<string>), tags));
        AddUnreadablePlayers(
            $"SELECT p.id, d.value, d.key FROM players p JOIN data d ON d.player = p.id WHERE true{playerFilter}",
            (value, key) => value != null && PlayerRecordValidator.IsReadable(key, value));
        AddUnreadablePlayers(
            $"SELECT p.id, i.custom, '' FROM players p JOIN items i ON i.player = p.id WHERE true{playerFilter}",
            (state, _) => PlayerRecordValidator.IsReadable(typeof(Dictionary<string, string>), state));
        return [.. unreadablePlayers];

        void AddUnreadablePlayers(string sql, Func<string?, string, bool> isReadable)
        {
            using var command = copy.CreateCommand();
            command.CommandText = sql;
            if (player != null) command.Parameters.AddWithValue("$1", player);
            using var row = command.ExecuteReader();
            while (row.Read())
                if (!isReadable(row.IsDBNull(1) ? null : row.GetString(1), row.GetString(2)))
                    unreadablePlayers.Add(row.GetString(0));
        }
    }

    // ---- restoring a backup ----

    public TimeSpan? RestorePlayerAndGetBackupAge(IDatabaseSession session, string player)
    {
        foreach (var file in All(_storage.Folder))
        {
            try
            {
                using var copy = Open(file);
                if (RunQuery(copy, $"SELECT {string.Join(", ", RestoredPlayerColumns)} FROM players WHERE id = $1",
                        player) is not [var own]
                    || FindUnreadablePlayers(copy, player).Count > 0)
                    continue;
                session.Execute(
                    $"UPDATE players SET {string.Join(", ", RestoredPlayerColumns.Select((column, i) => $"{column} = ${i + 2}"))} WHERE id = $1",
                    [player, .. own]);
                foreach (var (table, columns) in RestoredTables)
                {
                    session.Execute($"DELETE FROM {table} WHERE player = $1", player);
                    var places = string.Join(", ", Enumerable.Range(1, columns.Length + 1).Select(i => $"${i}"));
                    foreach (var row in RunQuery(copy,
                        $"SELECT {string.Join(", ", columns)} FROM {table} WHERE player = $1 ORDER BY {(table == "items" ? "id" : columns[0])}",
                        player))
                        session.Execute($"INSERT INTO {table} (player, {string.Join(", ", columns)}) VALUES ({places})",
                            [player, .. row]);
                }
                return _clock.GetUtcNow().UtcDateTime - File.GetLastWriteTimeUtc(file);
            }
            catch (SqliteException)
            {
                // This backup is damaged itself, so an older one is tried.
            }
        }
        return null;
    }

    internal static SqliteConnection Open(string file)
    {
        var connection = new SqliteConnection(new SqliteConnectionStringBuilder
            { DataSource = file, Mode = SqliteOpenMode.ReadWrite, Pooling = false }.ConnectionString);
        connection.Open();
        return connection;
    }

    internal static List<object?[]> RunQuery(SqliteConnection connection, string sql, string? player = null)
    {
        using var command = connection.CreateCommand();
        command.CommandText = sql;
        if (player != null) command.Parameters.AddWithValue("$1", player);
        var rows = new List<object?[]>();
        using DbDataReader reader = command.ExecuteReader();
        while (reader.Read())
        {
            var row = new object[reader.FieldCount];
            reader.GetValues(row);
            rows.Add([.. row.Select(value => value is DBNull ? null : value)]);
        }
        return rows;
    }

    public void Dispose()
    {
        _timer?.Dispose();
        if (!IsLargeFile(Source))
            BackUp();
        // Waits until the current backup is finished.
        else
            lock (_backupLock) { }
    }
}
