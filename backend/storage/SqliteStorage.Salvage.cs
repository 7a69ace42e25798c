using Microsoft.Data.Sqlite;

namespace Backend;

/// <summary>
/// A few bad pages spoil a few careers. All others are taken out of the damaged file as they were, and only those few go back to
/// the copy.
/// </summary>
public sealed partial class SqliteStorage
{
    private const string ItemColumns = "player, instance, item, class, bought, expires, custom";

    /// <summary>Without those that are essential a career isn't whole.</summary>
    private static readonly (string Table, bool IsEssential)[] Tables =
    [
        ("data", true), ("statistics", true), ("items", true),
        ("devices", false), ("sessions", false), ("replies", false), ("pictures", false), ("event_sources", false), ("events", false),
    ];

    /// <returns>How many careers are as they were, and how many aren't.</returns>
    private (int Saved, int Lost) Salvage(string damaged)
    {
        try
        {
            using var old = CareerCopies.Open(damaged);
            return Transaction(_ => TakeOver(old));
        }
        catch (Exception error) when (error is SqliteException or StorageException)
        {
            // Nothing in it reads.
            return default;
        }
    }

    private (int Saved, int Lost) TakeOver(SqliteConnection old)
    {
        if (CareerCopies.Rows(old, "PRAGMA user_version") is not [[long and > 0]]) return default;
        var players = new HashSet<string>();
        // A bad page ends the way through a table, so it is gone from both ends.
        if (!Read("SELECT id FROM players ORDER BY id")) Read("SELECT id FROM players ORDER BY id DESC");
        // Whoever was forgotten since the copy stays so.
        else foreach (var gone in Query("SELECT id FROM players", row => row.GetString(0)).Where(id => !players.Contains(id))) PlayerRecord.Delete(this, gone);

        var left = players.ToList();
        // Who has taken over a name, or a device, has to wait for the one who gave it up.
        for (var before = left.Count + 1; left.Count < before;)
        {
            before = left.Count;
            left.RemoveAll(player => TakeOver(old, player));
        }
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

    /// <returns>Whether the career is as it was; else nothing of it was touched.</returns>
    private bool TakeOver(SqliteConnection old, string player)
    {
        Execute("SAVEPOINT career");
        try
        {
            Execute("DELETE FROM players WHERE id = $1", player);
            Add("players", CareerCopies.Rows(old, "SELECT * FROM players WHERE id = $1", player));
            foreach (var (table, isEssential) in Tables)
            {
                var columns = table == "items" ? ItemColumns : "*";
                List<object?[]> rows;
                try
                {
                    rows = CareerCopies.Rows(old, $"SELECT {columns} FROM {table} WHERE player = $1", player);
                }
                catch (SqliteException) when (!isEssential)
                {
                    continue;
                }
                Execute($"DELETE FROM {table} WHERE player = $1", player);
                Add(table == "items" ? $"items ({ItemColumns})" : table, rows);
            }
            // A device that doesn't read is still known from the copy, as a rule.
            if (PlayerRepair.IsWhole(this, player) && Query("SELECT 1 FROM devices WHERE player = $1 LIMIT 1", row => true, player).Count > 0)
            {
                Execute("RELEASE career");
                return true;
            }
        }
        catch (SqliteException)
        {
            // It goes on from the copy.
        }
        Execute("ROLLBACK TO career");
        Execute("RELEASE career");
        return false;
    }

    private void Add(string table, List<object?[]> rows)
    {
        foreach (var row in rows) Execute($"INSERT INTO {table} VALUES ({string.Join(", ", Enumerable.Range(1, row.Length).Select(i => $"${i}"))})", row);
    }
}
