using Microsoft.Data.Sqlite;

namespace Backend;

/// <summary>
/// Repairs a damaged career file. Careers that can still be read are copied from the
/// damaged file as they are. Only the others are restored from the latest backup.
/// </summary>
public sealed partial class SqliteStorage
{
    private const string ItemColumns = "player, instance, item, class, bought, expires, custom";

    /// <summary>
    /// The tables with a player's records. If a row of an essential table can't be read, the whole career is restored from a backup.
    /// </summary>
    private static readonly (string Table, bool IsEssential)[] Tables =
    [
        ("data", true), ("statistics", true), ("items", true),
        ("devices", false), ("sessions", false), ("replies", false), ("pictures", false), ("event_sources", false), ("events", false),
    ];

    /// <summary>Repairs the file while the storage is in use, in the same way as when the storage is opened.</summary>
    /// <remarks>If the repair fails, an exception is thrown, and the storage goes on with the damaged file, which has lost nothing.</remarks>
    internal void MendNow() => RunExclusive(() =>
    {
        if (_isDisposed) return;
        Close();
        StorageNotice? notice;
        try
        {
            notice = Repair();
        }
        catch
        {
            EndChange();
            Connect(_file);
            throw;
        }
        if (notice != null) _report(notice.Message);
    });

    /// <summary>
    /// Builds a new career file from the newest backup and from what can be read in the damaged file, and only then replaces the
    /// damaged one. If the process is killed meanwhile, or the disk is full, the repair can start again from the same files.
    /// </summary>
    /// <returns>A notice for all players; null if any career was copied from the damaged file. Players who have lost something are then told at their next login.</returns>
    private StorageNotice? Repair()
    {
        var (now, fresh, isWhole) = (_clock.GetUtcNow().UtcDateTime, _file + RepairedSuffix, false);
        try
        {
            var copy = CareerBackups.All(Folder).Append(null).First(copy => TryBegin(fresh, copy));
            int? hours = copy == null ? null : Hours(now - File.GetLastWriteTimeUtc(copy));
            var careers = File.Exists(_file) ? Salvage(hours) : default;
            // Write all changes from the write-ahead log into the database file. If the disk is full,
            // closing the database could leave some in the log, which isn't moved with the file.
            Execute("PRAGMA wal_checkpoint(TRUNCATE)");
            Close();
            isWhole = true;
            var kept = SetAside(now);
            EndChange();
            KeepFew();
            if (!TryOpen(_file)) throw new StorageException("The career can't be opened.", Career.BackendErrorCode.StorageDamaged);
            return CreateNotice(kept, hours, careers);
        }
        catch
        {
            Close();
            // Once the damaged file has been moved away, the new file is the only
            // one. It is kept, and put in place at the next start at the latest.
            if (!isWhole || File.Exists(_file)) Delete(fresh);
            throw;
        }
    }

    private const string RepairedSuffix = ".mended";

    /// <summary>
    /// Puts a repaired career file in place once the damaged one has been moved away. Also called at the start, because an
    /// earlier repair may have been interrupted before that: the process was killed, or another program held one of the files.
    /// </summary>
    private void EndChange()
    {
        if (File.Exists(_file) || !File.Exists(_file + RepairedSuffix)) return;
        // Moves away the damaged file's write-ahead log, because SQLite would write its contents into the repaired file.
        foreach (var part in Parts[1..])
            if (File.Exists(_file + part)) File.Move(_file + part, $"{_file}.lost{part}", overwrite: true);
        File.Move(_file + RepairedSuffix, _file);
    }

    /// <returns>Whether the new file can be used. If there is no backup, it is empty, and all careers start over.</returns>
    private bool TryBegin(string fresh, string? copy)
    {
        Delete(fresh);
        if (copy != null) File.Copy(copy, fresh);
        return TryOpen(fresh);
    }

    /// <summary>
    /// The suffixes of the files that make up a database. They are moved and deleted
    /// together, because a leftover would damage the next database with the same name.
    /// </summary>
    private static readonly string[] Parts = ["", "-wal", "-shm"];

    private static void Delete(string file)
    {
        foreach (var part in Parts) File.Delete(file + part);
    }

    /// <summary>
    /// How many damaged files are kept: the first one, which may hold data that no backup
    /// has, and the latest ones. If all were kept, a failing disk would fill up with them.
    /// </summary>
    private const int MaxKept = 3;

    /// <returns>The name under which the damaged file is kept; null if there was no file.</returns>
    private string? SetAside(DateTime now)
    {
        string? kept = null;
        if (File.Exists(_file))
        {
            kept = $"{_file}.damaged-{now:yyyyMMdd-HHmmss}";
            for (var n = 2; File.Exists(kept); n++) kept = $"{_file}.damaged-{now:yyyyMMdd-HHmmss}-{n}";
        }
        foreach (var part in Parts)
            if (File.Exists(_file + part)) File.Move(_file + part, (kept ?? $"{_file}.lost") + part, overwrite: true);
        return kept;
    }

    private void KeepFew()
    {
        try
        {
            File.Delete(CareerBackups.DamageMarker(_file));
            string[] all = [.. Directory.GetFiles(Folder, $"{FileName}.damaged-*").Where(file => !Parts[1..].Any(file.EndsWith)).Order(StringComparer.Ordinal)];
            foreach (var file in all.Skip(1).SkipLast(MaxKept - 1)) Delete(file);
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            // Another program has one of the old damaged files open. It is deleted next time.
        }
    }

    private StorageNotice? CreateNotice(string? kept, int? hours, (int Saved, int Lost) careers)
    {
        var rest = hours == null ? "start over, because there is no copy" : $"were restored from a copy made {hours} hours ago";
        if (kept == null) return new($"The career file was missing. All careers {rest}.", null, hours);
        var advice = $". The damaged file was kept as {Path.GetFileName(kept)}. The disk may be failing: make a backup and restore it on another disk.";
        if (careers.Saved == 0) return new($"The career file was damaged. All careers {rest}{advice}", kept, hours);
        _report($"The career file was damaged. {careers.Saved} careers are unchanged, {(careers.Lost == 0 ? "none was lost" : $"{careers.Lost} {rest}")}{advice}");
        return null;
    }

    /// <returns>How many careers were copied from the damaged file, and how many weren't.</returns>
    private (int Saved, int Lost) Salvage(int? hours)
    {
        try
        {
            using var old = CareerBackups.Open(_file);
            return RunTransaction(_ => TakeOver(old, hours));
        }
        catch (SqliteException error) when (!IsFull(error))
        {
            // Nothing in the damaged file can be read.
            return default;
        }
    }

    private (int Saved, int Lost) TakeOver(SqliteConnection old, int? hours)
    {
        if (CareerBackups.Rows(old, "PRAGMA user_version") is not [[long and > 0]]) return default;
        var players = new HashSet<string>();
        // Reading a table stops at a damaged page, so it is read from both ends.
        if (!Read("SELECT id FROM players ORDER BY id")) Read("SELECT id FROM players ORDER BY id DESC");
        // Players who were deleted after the backup was made stay deleted.
        else foreach (var gone in Query("SELECT id FROM players", row => row.GetString(0)).Where(id => !players.Contains(id))) PlayerRecord.Delete(this, gone);

        var left = players.ToList();
        // A player may have taken over another one's name or device. He can only be
        // copied after that player, so this is repeated as long as it copies anybody.
        for (var before = left.Count + 1; left.Count < before;)
        {
            before = left.Count;
            left.RemoveAll(player => TakeOver(old, player));
        }
        if (hours is { } age) left.ForEach(player => PlayerRepair.Note(this, player, age));
        return (players.Count - left.Count, left.Count);

        bool Read(string sql)
        {
            using var command = old.CreateCommand();
            command.CommandText = sql;
            try
            {
                using var row = command.ExecuteReader();
                while (row.Read()) players.Add(row.GetString(0));
                return true;
            }
            catch (SqliteException)
            {
                return false;
            }
        }
    }

    /// <returns>Whether the career was copied from the damaged file. If not, nothing of it was changed.</returns>
    private bool TakeOver(SqliteConnection old, string player)
    {
        Execute("SAVEPOINT career");
        try
        {
            Execute("DELETE FROM players WHERE id = $1", player);
            Add("players", CareerBackups.Rows(old, "SELECT * FROM players WHERE id = $1", player));
            foreach (var (table, isEssential) in Tables)
            {
                var columns = table == "items" ? ItemColumns : "*";
                List<object?[]> rows;
                try
                {
                    rows = CareerBackups.Rows(old, $"SELECT {columns} FROM {table} WHERE player = $1", player);
                }
                catch (SqliteException) when (!isEssential)
                {
                    continue;
                }
                Execute($"DELETE FROM {table} WHERE player = $1", player);
                Add(table == "items" ? $"items ({ItemColumns})" : table, rows);
            }
            // Only keep the copied career if it has a device, because nobody could
            // open it otherwise. If none could be read, the backup usually has one.
            if (PlayerRepair.IsWhole(this, player, Version) && Query("SELECT 1 FROM devices WHERE player = $1 LIMIT 1", row => true, player).Count > 0)
            {
                Execute("RELEASE career");
                return true;
            }
        }
        catch (SqliteException error) when (!IsFull(error))
        {
            // The copying is undone, so this player keeps his career from the backup.
        }
        Execute("ROLLBACK TO career");
        Execute("RELEASE career");
        return false;
    }

    /// <summary>Whether the error means that the disk is full. SQLite doesn't always say so itself.</summary>
    private bool IsFull(SqliteException error) => error.SqliteErrorCode == DiskFull || !IsDamage(error) && Disk.IsFull(Folder);

    private void Add(string table, List<object?[]> rows)
    {
        foreach (var row in rows) Execute($"INSERT INTO {table} VALUES ({string.Join(", ", Enumerable.Range(1, row.Length).Select(i => $"${i}"))})", row);
    }
}
