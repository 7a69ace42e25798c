using VLTShared;

namespace Backend;

/// <summary>Repairs careers with unreadable data, by restoring them from a backup or starting them over.</summary>
public static class PlayerRecordRepair
{
    public const int NoBackupFound = -1;

    public static bool Run(IStorage storage, IDatabaseSession session, string player, Action<string> log)
    {
        var backupAge = storage.RestorePlayerAndGetBackupAge(session, player);
        var hours = backupAge == null ? NoBackupFound : SqliteStorage.GetBackupAgeInHours(backupAge.Value);
        if (backupAge == null)
        {
            // The unreadable data is kept under another player ID, so that the operator can still find it.
            var damagedRecordId = $"{GetDamagedRecordIdRange(player).From}{Guid.NewGuid():N}";
            foreach (var table in (string[])["data", "items", "statistics"])
                session.Execute($"UPDATE {table} SET player = $2 WHERE player = $1", player, damagedRecordId);
            // Rename the statistics of the damaged career. Leaderboards find their entries
            // by the statistic's name, and would otherwise list damagedRecordId as a player.
            session.Execute("UPDATE statistics SET name = 'damaged ' || name WHERE player = $1", damagedRecordId);
            session.Execute("UPDATE players SET tags = '[]' WHERE id = $1", player);
        }
        StoreRestoredBackupAge(session, player, hours);
        log(
            $"Part of player {player}'s career was damaged. {(backupAge == null ? "There was no copy, so a new career begins" : $"It was restored from a copy that is {hours} h old")}.");
        return true;
    }

    /// <summary>The range of IDs under which a player's unreadable data is kept.</summary>
    public static (string From, string To) GetDamagedRecordIdRange(string player) =>
        ($"damaged-{player}-", $"damaged-{player}-g");

    /// <summary>All of a player's unreadable data, as it was stored.</summary>
    public static List<string[]> GetDamagedRecordRows(IDatabaseSession session, string player) => session.Query("""
        SELECT key, value FROM data WHERE player BETWEEN $1 AND $2
        UNION ALL SELECT item, coalesce(custom, '') FROM items WHERE player BETWEEN $1 AND $2
        UNION ALL SELECT name, CAST(value AS TEXT) FROM statistics WHERE player BETWEEN $1 AND $2
        """, row => new[] { row.GetString(0), row.GetString(1) }, GetDamagedRecordIdRange(player).From,
        GetDamagedRecordIdRange(player).To);

    public static void StoreRestoredBackupAge(IDatabaseSession session, string player, int hours) => session.Execute(
        "INSERT INTO data VALUES ($1, $2, $3) ON CONFLICT (player, key) DO UPDATE SET value = excluded.value", player,
        PrivateDataKeys.RestoredBackupAgeInHours.Name, Json.Write(hours));

    /// <summary>
    /// Whether all data that a login needs can be read. A career that a newer
    /// version has played counts as readable, even if this version can't read it.
    /// </summary>
    public static bool IsFullyReadable(IDatabaseSession session, string player, string version) =>
        CareerVersions.IsCareerFromNewerVersion(session, player, version)
        || (session.Query("SELECT key, value FROM data WHERE player = $1",
                    row => PlayerRecordValidator.IsReadable(row.GetString(0), row.GetString(1)), player)
                .All(isReadable => isReadable)
            && session.Query("SELECT custom FROM items WHERE player = $1 AND custom IS NOT NULL",
                    row => PlayerRecordValidator.IsReadable(typeof(Dictionary<string, string>), row.GetString(0)),
                    player)
                .All(isReadable => isReadable)
            && session.Query("SELECT tags FROM players WHERE id = $1",
                    row => PlayerRecordValidator.IsReadable(typeof(List<string>), row.GetString(0)), player)
                .All(isReadable => isReadable));
}
