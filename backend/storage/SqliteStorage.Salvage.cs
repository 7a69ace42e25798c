using Microsoft.Data.Sqlite;

namespace Backend;

/// <summary>
/// This part of the storage repairs a damaged career file. Careers that can still be read are
/// copied from the damaged file as they are. Only the others are restored from the latest backup.
/// </summary>
public sealed partial class SqliteStorage
{
    private const string ItemColumns = "player, instance, item, class, bought, expires, custom";

    /// <summary>
    /// The tables with a player's records. If a row of an essential
    /// table can't be read, the whole career is restored from a backup.
    /// </summary>
    private static readonly (string Table, bool IsEssential)[] PlayerTables =
    [
        ("data", true), ("statistics", true), ("items", true), ("devices", false), ("sessions", false),
        ("replies", false), ("pictures", false), ("event_sources", false), ("events", false),
    ];

    /// <summary>
    /// Repairs a damaged career file while the storage is in use. Calls of players wait until the repair is finished.
    /// </summary>
    /// <remarks>If the repair fails, an exception is thrown, and the storage goes on using the damaged file.</remarks>
    internal void RepairNow() => RunBetweenTransactions(() =>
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
            FinishRepair();
            Connect(_careerFile);
            throw;
        }
        if (notice != null) _log(notice.Message);
    });

    /// <summary>
    /// Builds a new career file from the newest backup and from what can be read in the
    /// damaged file, and only then replaces the damaged one. If the process is killed
    /// meanwhile, or the disk is full, the repair can start again from the same files.
    /// </summary>
    /// <returns>
    /// A notice for all players, if all of them are affected. Null if at least one career could be copied from
    /// the damaged file. In that case, only the players who have lost something are told, at their next login.
    /// </returns>
    private StorageNotice? Repair()
    {
        var now = _clock.GetUtcNow().UtcDateTime;
        var newFile = _careerFile + RepairedSuffix;
        var isComplete = false;
        try
        {
            var copy = CareerBackups.All(Folder).Append(null).First(copy => TryCreateFromBackup(newFile, copy));
            int? hours = copy == null ? null : GetBackupAgeInHours(now - File.GetLastWriteTimeUtc(copy));
            var savedAndLostCareerCounts = File.Exists(_careerFile) ? CopyCareersFromDamagedFile(hours) : default;
            // Write all changes from the write-ahead log into the database file. If the disk is full,
            // closing the database could leave some in the log, which isn't moved with the file.
            Execute("PRAGMA wal_checkpoint(TRUNCATE)");
            Close();
            isComplete = true;
            var damagedFile = MoveDamagedFile(now);
            FinishRepair();
            DeleteOldDamagedFiles();
            if (!TryOpen(_careerFile))
                throw new StorageException("The career can't be opened.", Career.BackendErrorCode.StorageDamaged);
            return CreateDataLossNotice(damagedFile, hours, savedAndLostCareerCounts);
        }
        catch
        {
            Close();
            // Delete the new file, unless it is complete and the damaged file has already been moved away. In that
            // case, the new file is the only career file, and FinishRepair gives it its final name later.
            if (!isComplete || File.Exists(_careerFile)) DeleteDatabase(newFile);
            throw;
        }
    }

    private const string RepairedSuffix = ".mended";

    /// <summary>
    /// Gives the repaired career file its final name after the damaged one has been
    /// moved away. Also called when the storage is opened, to complete a repair that was
    /// interrupted because the process was killed or another program had a file open.
    /// </summary>
    private void FinishRepair()
    {
        if (File.Exists(_careerFile) || !File.Exists(_careerFile + RepairedSuffix)) return;
        // Moves away the damaged file's write-ahead log, because
        // SQLite would write its contents into the repaired file.
        foreach (var part in Parts[1..])
            if (File.Exists(_careerFile + part))
                File.Move(_careerFile + part, $"{_careerFile}.lost{part}", overwrite: true);
        File.Move(_careerFile + RepairedSuffix, _careerFile);
    }

    /// <returns>
    /// Whether the new file can be used. If there is no backup, it is empty, and all careers start over.
    /// </returns>
    private bool TryCreateFromBackup(string newFile, string? copy)
    {
        DeleteDatabase(newFile);
        if (copy != null) File.Copy(copy, newFile);
        return TryOpen(newFile);
    }

    /// <summary>
    /// The suffixes of the files that make up a database. They are moved and deleted
    /// together, because a leftover would damage the next database with the same name.
    /// </summary>
    private static readonly string[] Parts = ["", "-wal", "-shm"];

    private static void DeleteDatabase(string file)
    {
        foreach (var part in Parts) File.Delete(file + part);
    }

    /// <summary>
    /// How many damaged files are kept: the first one, which may hold data that no backup
    /// has, and the latest ones. If all were kept, a failing disk would fill up with them.
    /// </summary>
    private const int MaxKeptDamagedFiles = 3;

    /// <returns>The name under which the damaged file is kept; null if there was no file.</returns>
    private string? MoveDamagedFile(DateTime now)
    {
        string? damagedFile = null;
        if (File.Exists(_careerFile))
        {
            damagedFile = $"{_careerFile}.damaged-{now:yyyyMMdd-HHmmss}";
            for (var n = 2; File.Exists(damagedFile); n++)
                damagedFile = $"{_careerFile}.damaged-{now:yyyyMMdd-HHmmss}-{n}";
        }
        foreach (var part in Parts)
            if (File.Exists(_careerFile + part))
                File.Move(_careerFile + part, (damagedFile ?? $"{_careerFile}.lost") + part, overwrite: true);
        return damagedFile;
    }

    private void DeleteOldDamagedFiles()
    {
        try
        {
            File.Delete(CareerBackups.GetDamageMarkerPath(_careerFile));
            string[] damagedFiles =
            [
                .. Directory.GetFiles(Folder, $"{FileName}.damaged-*").Where(file => !Parts[1..].Any(file.EndsWith))
                    .Order(StringComparer.Ordinal)
            ];
            foreach (var file in damagedFiles.Skip(1).SkipLast(MaxKeptDamagedFiles - 1)) DeleteDatabase(file);
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            // Ignore the error: another program has one of the old
            // damaged files open. The next repair will delete that file.
        }
    }

    private StorageNotice? CreateDataLossNotice(string? damagedFile, int? hours, (int Saved, int Lost) careerCounts)
    {
        var recoveryText = hours == null
            ? "start over, because there is no copy"
            : $"were restored from a copy that is {hours} h old";
        if (damagedFile == null) return new($"The career file was missing. All careers {recoveryText}.", null, hours);
        var advice =
            $". The damaged file was kept as {Path.GetFileName(damagedFile)}. The disk may be failing: make a backup and restore it on another disk.";
        if (careerCounts.Saved == 0)
            return new($"The career file was damaged. All careers {recoveryText}{advice}", damagedFile, hours);
        _log(
            $"The career file was damaged. {careerCounts.Saved} careers are unchanged, {(careerCounts.Lost == 0 ? "none was lost" : $"{careerCounts.Lost} {recoveryText}")}{advice}");
        return null;
    }

    /// <returns>How many careers were copied from the damaged file, and how many weren't.</returns>
    private (int Saved, int Lost) CopyCareersFromDamagedFile(int? hours)
    {
        try
        {
            using var damagedDatabase = CareerBackups.Open(_careerFile);
            return RunTransaction(_ => CopyFromDamagedFile(damagedDatabase, hours));
        }
        catch (SqliteException error) when (!IsDiskFullError(error))
        {
            // Ignore the error: nothing in the damaged file can be read, so no career is copied from it.
            return default;
        }
    }

    private (int Saved, int Lost) CopyFromDamagedFile(SqliteConnection damagedDatabase, int? hours)
    {
        if (CareerBackups.RunQuery(damagedDatabase, "PRAGMA user_version") is not [[long and > 0]]) return default;
        var players = new HashSet<string>();
        // If reading the table stops at a damaged page, also read it from the other end.
        if (!Read("SELECT id FROM players ORDER BY id"))
            Read("SELECT id FROM players ORDER BY id DESC");
        // Delete the players who are in the backup but no longer in the
        // damaged file, because they were deleted after the backup was made.
        else
            foreach (var deletedPlayer in Query("SELECT id FROM players", row => row.GetString(0))
                .Where(id => !players.Contains(id)))
                PlayerRecord.Delete(this, deletedPlayer);

        var left = players.ToList();
        // Each name and each device belongs to only one player. Since the backup, a player may have taken
        // over a name or device that another player has given up. His career can only be copied after the
        // other player's. So go through the list again and again, until no further career can be copied.
        for (var previousCount = left.Count + 1; left.Count < previousCount;)
        {
            previousCount = left.Count;
            left.RemoveAll(player => CopyFromDamagedFile(damagedDatabase, player));
        }
        if (hours is { } hoursLost)
            left.ForEach(player => PlayerRecordRepair.StoreRestoredBackupAge(this, player, hoursLost));
        return (players.Count - left.Count, left.Count);

        bool Read(string sql)
        {
            using var command = damagedDatabase.CreateCommand();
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
    private bool CopyFromDamagedFile(SqliteConnection damagedDatabase, string player)
    {
        Execute("SAVEPOINT career");
        try
        {
            Execute("DELETE FROM players WHERE id = $1", player);
            Add("players", CareerBackups.RunQuery(damagedDatabase, "SELECT * FROM players WHERE id = $1", player));
            foreach (var (table, isEssential) in PlayerTables)
            {
                var columns = table == "items" ? ItemColumns : "*";
                List<object?[]> rows;
                try
                {
                    rows = CareerBackups.RunQuery(damagedDatabase, $"SELECT {columns} FROM {table} WHERE player = $1",
                        player);
                }
                catch (SqliteException) when (!isEssential)
                {
                    continue;
                }
                Execute($"DELETE FROM {table} WHERE player = $1", player);
                Add(table == "items" ? $"items ({ItemColumns})" : table, rows);
            }
            // Players log in by their devices. Only keep the copied career if one of
            // its devices could be copied, because nobody could open it otherwise. If
            // the damaged file has lost them all, the backup usually still has one.
            if (PlayerRecordRepair.IsFullyReadable(this, player, Version)
                && Query("SELECT 1 FROM devices WHERE player = $1 LIMIT 1", row => true, player).Count > 0)
            {
                Execute("RELEASE career");
                return true;
            }
        }
        catch (SqliteException error) when (!IsDiskFullError(error))
        {
            // Ignore the error: the rollback below removes what was copied
            // so far, so the player gets his career from the backup.
        }
        Execute("ROLLBACK TO career");
        Execute("RELEASE career");
        return false;
    }

    /// <summary>Whether the error means that the disk is full. SQLite doesn't always say so itself.</summary>
    private bool IsDiskFullError(SqliteException error) => error.SqliteErrorCode == DiskFullCode
        || (!IsDamageError(error) && DiskSpace.IsFull(Folder));

    private void Add(string table, List<object?[]> rows)
    {
        foreach (var row in rows)
            Execute(
                $"INSERT INTO {table} VALUES ({string.Join(", ", Enumerable.Range(1, row.Length).Select(i => $"${i}"))})",
                row);
    }
}
