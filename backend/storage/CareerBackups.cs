using System.Data.Common;
using Microsoft.Data.Sqlite;

namespace Backend;

/// <summary>
/// Keeps three backups of the career file beside it, each from another day, and the newest at most an hour old. A backup with
/// unreadable data never replaces a good one. Small files are also backed up when the storage is opened and closed.
/// </summary>
public sealed class CareerBackups : IDisposable
{
    private const int Count = 3;
    private const long LargeFile = 64 << 20;
    private static readonly TimeSpan BetweenCopies = TimeSpan.FromHours(1);

    /// <summary>The tables and columns that are restored from a backup for one player. His name and devices stay as they are.</summary>
    private static readonly (string Table, string[] Columns)[] Records =
    [
        ("data", ["key", "value"]), ("items", ["instance", "item", "class", "bought", "expires", "custom"]), ("statistics", ["name", "version", "value"]),
    ];

    private static readonly string[] RowColumns = ["tags", "data_version", .. PlayerRecord.PurseColumns];

    private readonly SqliteStorage _storage;
    private readonly TimeProvider _clock;
    private readonly Action<string> _log;
    private readonly Lock _copying = new();
    private ITimer? _timer;

    /// <summary>The day and hour of the newest backup; empty if none is known.</summary>
    private string _newest = "";

    public CareerBackups(SqliteStorage storage, TimeProvider clock, Action<string> log) => (_storage, _clock, _log) = (storage, clock, log);

    public void Start()
    {
        var isLarge = IsLarge(Source);
        if (!isLarge) BackUpNow();
        _timer = _clock.CreateTimer(_ => CheckAndBackUp(), null, isLarge ? TimeSpan.FromSeconds(10) : TimeSpan.FromMinutes(5), BetweenCopies);
    }

    private string Source => Path.Combine(_storage.Folder, SqliteStorage.FileName);

    public static string Name(int age) => age == 0 ? "career.backup.db" : $"career.backup.{age + 1}.db";

    /// <summary>
    /// The path of an empty file that marks the career file as damaged. At the next start, a
    /// large career file is checked only if this marker exists, because the check takes long.
    /// </summary>
    public static string DamageMarker(string file) => $"{file}.damaged";

    public static bool IsLarge(string file) => new FileInfo(file) is { Exists: true, Length: > LargeFile };

    /// <summary>The existing backups in a folder, the newest first.</summary>
    public static IEnumerable<string> All(string folder) => Enumerable.Range(0, Count).Select(age => Path.Combine(folder, Name(age))).Where(File.Exists);

    /// <summary>
    /// Checks the career file, repairs it if it is damaged, and backs it up. Runs in the background, so that no player has to wait.
    /// </summary>
    private void CheckAndBackUp(bool isDamaged = false)
    {
        try
        {
            lock (_copying)
                if (isDamaged || !IsSound()) Mend();
            BackUpNow();
        }
        catch (Exception error) when (error is SqliteException or IOException or UnauthorizedAccessException or StorageException or ObjectDisposedException)
        {
            _log($"The careers couldn't be copied: {error.Message}");
        }
    }

    private bool IsSound()
    {
        using var source = Open(Source);
        return SqliteStorage.IsSound(source);
    }

    private void Mend()
    {
        File.WriteAllText(DamageMarker(Source), "");
        if (Disk.FreeSpaceAt(_storage.Folder) < 2 * new FileInfo(Source).Length)
            throw new StorageException($"{Source} is damaged, and the disk has no room to repair it. Free some space; the server tries again within an hour.", Career.BackendErrorCode.StorageFull);
        _storage.MendNow();
    }

    private readonly Lock _look = new();
    private Task _repair = Task.CompletedTask;
    private DateTimeOffset _lastRepair;

    /// <summary>Repairs the career file in the background. Call when the file turns out to be damaged.</summary>
    /// <returns>Whether the file is being repaired. False if the last repair was less than an hour ago: then another one wouldn't help.</returns>
    public bool ScheduleRepair()
    {
        lock (_look)
        {
            if (!_repair.IsCompleted) return true;
            if (_clock.GetUtcNow() - _lastRepair < BetweenCopies) return false;
            (_lastRepair, _repair) = (_clock.GetUtcNow(), Task.Run(() => CheckAndBackUp(isDamaged: true)));
            return true;
        }
    }

    private string Now => $"{_clock.GetUtcNow():yyyy-MM-dd HH}";

    /// <summary>Backs up the career file, at most once an hour.</summary>
    private void BackUpNow()
    {
        _newest = _storage.Transaction(session => session.Query("SELECT value FROM meta WHERE key = 'copied'", row => row.GetString(0))).FirstOrDefault("");
        if (_newest != Now) BackUp();
    }

    /// <summary>Backs up the career file. The new backup replaces the newest one if that is from the same day, otherwise the oldest.</summary>
    private void BackUp()
    {
        lock (_copying)
        {
            var now = Now;
            if (!Directory.Exists(_storage.Folder)) return;
            var fresh = Path.Combine(_storage.Folder, Name(0) + ".new");
            try
            {
                try
                {
                    if (Copy(fresh) is not { } broken) return;
                    broken.RemoveAll(IsOfNewerVersion);
                    if (broken.Count > 0)
                    {
                        // Careers that can't be read are restored from an older backup now, because a backup with unreadable data is never kept.
                        foreach (var player in broken) _storage.Transaction(session => PlayerRepair.Run(_storage, session, player, _log));
                        if (Copy(fresh)?.TrueForAll(IsOfNewerVersion) != true) return;
                    }
                    using (var file = new FileStream(fresh, FileMode.Open, FileAccess.ReadWrite)) file.Flush(flushToDisk: true);
                    for (var age = Count - 1; age > 0 && !_newest.StartsWith(now[..10]); age--)
                        if (Path.Combine(_storage.Folder, Name(age - 1)) is var younger && File.Exists(younger))
                            File.Move(younger, Path.Combine(_storage.Folder, Name(age)), overwrite: true);
                    File.Move(fresh, Path.Combine(_storage.Folder, Name(0)), overwrite: true);
                    _newest = now;
                    _storage.Transaction(session =>
                    {
                        session.SetMeta("copied", now);
                        return true;
                    });
                }
                finally
                {
                    File.Delete(fresh);
                }
            }
            catch (Exception error) when (error is SqliteException or IOException or UnauthorizedAccessException or StorageException)
            {
                // The game goes on without this backup: the disk may be full, or a virus scanner may have opened one of the files.
                _log($"The careers couldn't be copied: {error.Message}");
            }
        }
    }

    /// <summary>Whether a newer version of the game has played this career. That version can read data that this one can't.</summary>
    private bool IsOfNewerVersion(string player) => _storage.Transaction(session => AccountFunctions.IsOfNewerVersion(session, player, _storage.Version));

    /// <returns>The players whose records can't be read; null if there are no players to copy.</returns>
    private List<string>? Copy(string fresh)
    {
        using (var source = Open(Source))
            if (Rows(source, "SELECT 1 FROM players LIMIT 1").Count == 0) return null;
        Copy(Source, fresh);
        using var copy = Open(fresh);
        return Unreadable(copy);
    }

    /// <summary>
    /// Copies a career file, even while another process uses it. Usage events are left out, because they may be far larger than
    /// all careers, and because a player who withdraws his consent wants them deleted at once, not when the last backup expires.
    /// </summary>
    public static void Copy(string file, string fresh)
    {
        new FileStream(fresh, Career.KeyFile.ForOwner).Dispose();
        using var copy = Open(fresh);
        Rows(copy, "ATTACH $1 AS source", file);
        Rows(copy, "BEGIN");
        Rows(copy, $"PRAGMA user_version = {Rows(copy, "PRAGMA source.user_version")[0][0]}");
        // Copy the tables first, so that they are filled before their indexes
        // are created. SQLite creates its internal tables and indexes itself.
        foreach (var part in Rows(copy, "SELECT type, name, sql FROM source.sqlite_master WHERE sql IS NOT NULL AND name NOT LIKE 'sqlite_%' ORDER BY type <> 'table'"))
        {
            Rows(copy, $"{part[2]}");
            if (part is ["table", not ("events" or "event_sources"), _]) Rows(copy, $"INSERT INTO main.{part[1]} SELECT * FROM source.{part[1]}");
        }
        Rows(copy, "COMMIT");
    }

    public static bool IsReadable(string file)
    {
        try
        {
            using var copy = Open(file);
            return SqliteStorage.IsSound(copy) && Rows(copy, "SELECT 1 FROM sqlite_master WHERE name = 'players'").Count == 1;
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
    public static void EndLogins(string file)
    {
        using var copy = Open(file);
        Rows(copy, "DELETE FROM sessions");
    }

    private static List<string> Unreadable(SqliteConnection copy, string? player = null)
    {
        var broken = new HashSet<string>();
        var only = player == null ? "" : " AND p.id = $1";
        Check($"SELECT p.id, p.tags, '' FROM players p WHERE true{only}", (tags, _) => RecordValidator.IsReadable(typeof(List<string>), tags));
        Check($"SELECT p.id, d.value, d.key FROM players p JOIN data d ON d.player = p.id WHERE true{only}", (value, key) => value != null && RecordValidator.IsReadable(key, value));
        Check($"SELECT p.id, i.custom, '' FROM players p JOIN items i ON i.player = p.id WHERE true{only}",
            (state, _) => RecordValidator.IsReadable(typeof(Dictionary<string, string>), state));
        return [.. broken];

        void Check(string sql, Func<string?, string, bool> reads)
        {
            using var command = copy.CreateCommand();
            command.CommandText = sql;
            if (player != null) command.Parameters.AddWithValue("$1", player);
            using var row = command.ExecuteReader();
            while (row.Read())
                if (!reads(row.IsDBNull(1) ? null : row.GetString(1), row.GetString(2))) broken.Add(row.GetString(0));
        }
    }

    // ---- restoring a backup ----

    public TimeSpan? Restore(ISession session, string player)
    {
        foreach (var file in All(_storage.Folder))
        {
            try
            {
                using var copy = Open(file);
                if (Rows(copy, $"SELECT {string.Join(", ", RowColumns)} FROM players WHERE id = $1", player) is not [var own] || Unreadable(copy, player).Count > 0) continue;
                session.Execute($"UPDATE players SET {string.Join(", ", RowColumns.Select((column, i) => $"{column} = ${i + 2}"))} WHERE id = $1", [player, .. own]);
                foreach (var (table, columns) in Records)
                {
                    session.Execute($"DELETE FROM {table} WHERE player = $1", player);
                    var places = string.Join(", ", Enumerable.Range(1, columns.Length + 1).Select(i => $"${i}"));
                    foreach (var row in Rows(copy, $"SELECT {string.Join(", ", columns)} FROM {table} WHERE player = $1 ORDER BY {(table == "items" ? "id" : columns[0])}", player))
                        session.Execute($"INSERT INTO {table} (player, {string.Join(", ", columns)}) VALUES ({places})", [player, .. row]);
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
        var connection = new SqliteConnection(new SqliteConnectionStringBuilder { DataSource = file, Mode = SqliteOpenMode.ReadWrite, Pooling = false }.ConnectionString);
        connection.Open();
        return connection;
    }

    internal static List<object?[]> Rows(SqliteConnection connection, string sql, string? player = null)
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
        if (!IsLarge(Source)) BackUp();
        // Waits until the current backup is finished.
        else lock (_copying) { }
    }
}
