using Microsoft.Data.Sqlite;

namespace Backend;

/// <summary>
/// Repairs a damaged career file. A few bad pages spoil only a few careers: all
/// others are taken over as they were, and only those few go back to the copy.
/// </summary>
public sealed partial class SqliteStorage
{
    private const string ItemColumns = "player, instance, item, class, bought, expires, custom";

    /// <summary>The tables with a player's records. If an essential one can't be read, his career isn't whole.</summary>
    private static readonly (string Table, bool IsEssential)[] Tables =
    [
        ("data", true), ("statistics", true), ("items", true),
        ("devices", false), ("sessions", false), ("replies", false), ("pictures", false), ("event_sources", false), ("events", false),
    ];

    /// <summary>Repairs the file while the storage is in use, as the next start would.</summary>
    /// <remarks>If that fails, it throws, and the storage goes on with the damaged file, which has lost nothing.</remarks>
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
    /// Makes a sound file from the newest copy and from what the damaged file still holds, and only then exchanges the
    /// two. If the process is killed meanwhile, or the disk is full, the repair can begin again from the same files.
    /// </summary>
    /// <returns>A notice for all players; null if any career was taken over. Players who have lost something are told at their next login.</returns>
    private StorageNotice? Repair()
    {
        var (now, fresh, isWhole) = (_clock.GetUtcNow().UtcDateTime, _file + RepairedSuffix, false);
        try
        {
            var copy = CareerBackups.All(Folder).Append(null).First(copy => TryBegin(fresh, copy));
            int? hours = copy == null ? null : Hours(now - File.GetLastWriteTimeUtc(copy));
            var careers = File.Exists(_file) ? Salvage(hours) : default;
            // Writes all changes into the file itself. If the disk is full, closing
            // it could leave some in the file beside it, which isn't moved with it.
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
            // Once the damaged file has been moved away, the new one is the only one left. It is kept, and takes its place later.
            if (!isWhole || File.Exists(_file)) Delete(fresh);
            throw;
        }
    }

    private const string RepairedSuffix = ".mended";

    /// <summary>
    /// Completes the exchange of the files. It may have been interrupted,
    /// because the process was killed or another program held one of them.
    /// </summary>
    private void EndChange()
    {
        if (File.Exists(_file) || !File.Exists(_file + RepairedSuffix)) return;
        // SQLite would write what the damaged file has left here into the sound one.
        foreach (var part in Parts[1..])
            if (File.Exists(_file + part)) File.Move(_file + part, $"{_file}.lost{part}", overwrite: true);
        File.Move(_file + RepairedSuffix, _file);
    }

    /// <returns>Whether the new file can be used. Without a copy it is empty, and everything begins anew.</returns>
    private bool TryBegin(string fresh, string? copy)
    {
        Delete(fresh);
        if (copy != null) File.Copy(copy, fresh);
        return TryOpen(fresh);
    }

    /// <summary>
    /// The endings of the files that make up a database. They are moved and
    /// deleted together: a leftover would spoil the next database in that place.
    /// </summary>
    private static readonly string[] Parts = ["", "-wal", "-shm"];

    private static void Delete(string file)
    {
        foreach (var part in Parts) File.Delete(file + part);
    }

    /// <summary>
    /// How many damaged files are kept: the first one, which may hold what no copy
    /// ever did, and the last ones. A failing disk would otherwise fill up with them.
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
            // Another program has one of them open. It is deleted next time.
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

    /// <returns>How many careers are as they were, and how many aren't.</returns>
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
        // Reading a table ends at a bad page, so it is read from both ends.
        if (!Read("SELECT id FROM players ORDER BY id")) Read("SELECT id FROM players ORDER BY id DESC");
        // Players who were deleted since the copy was made stay deleted.
        else foreach (var gone in Query("SELECT id FROM players", row => row.GetString(0)).Where(id => !players.Contains(id))) PlayerRecord.Delete(this, gone);

        var left = players.ToList();
        // A player who has taken over another's name or device can only follow after that one, so this is repeated as long as it gets any further.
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

    /// <returns>Whether the career was taken over as it was. If not, nothing of it was changed.</returns>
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
            // At least one device has to be known, otherwise nothing opens the career. If none could be read, the copy usually knows one.
            if (PlayerRepair.IsWhole(this, player, Version) && Query("SELECT 1 FROM devices WHERE player = $1 LIMIT 1", row => true, player).Count > 0)
            {
                Execute("RELEASE career");
                return true;
            }
        }
        catch (SqliteException error) when (!IsFull(error))
        {
            // This career goes on from the copy.
        }
        Execute("ROLLBACK TO career");
        Execute("RELEASE career");
        return false;
    }

    /// <summary>The database doesn't always say why it can't write.</summary>
    private bool IsFull(SqliteException error) => error.SqliteErrorCode == DiskFull || !IsDamage(error) && Disk.IsFull(Folder);

    private void Add(string table, List<object?[]> rows)
    {
        foreach (var row in rows) Execute($"INSERT INTO {table} VALUES ({string.Join(", ", Enumerable.Range(1, row.Length).Select(i => $"${i}"))})", row);
    }
}
