using Backend;
using Microsoft.Data.Sqlite;

namespace ServiceTool;

/// <summary>Damages a career file that is in use, as a failing disk would.</summary>
public static class CareerFileCorruptor
{
    private const int DatabasePageByteCount = 4096;

    /// <summary>
    /// Overwrites the first page of the table of sessions. The next request finds
    /// the damage, because every request reads this table. No career is damaged.
    /// </summary>
    public static void DamageLoginSessionTable(GameServer server, string folder)
    {
        var file = Path.Combine(folder, SqliteStorage.FileName);
        // The server has to read the damaged page from the file. So this reduces its cache to a single page. For
        // the same reason, the changes that SQLite still keeps in a separate log are written to the file below.
        var rootPageNumber = server.Storage.Transaction(session =>
            session.Query("PRAGMA cache_size = 1; SELECT rootpage FROM sqlite_master WHERE name = 'sessions'",
                row => row.GetInt64(0)))[0];
        using (var other = new SqliteConnection($"Data Source={file};Pooling=False"))
        {
            other.Open();
            using var command = other.CreateCommand();
            command.CommandText = "PRAGMA wal_checkpoint(TRUNCATE)";
            command.ExecuteNonQuery();
        }
        using var stream = File.Open(file, FileMode.Open, FileAccess.ReadWrite, FileShare.ReadWrite);
        stream.Position = (rootPageNumber - 1) * DatabasePageByteCount;
        stream.Write(new byte[DatabasePageByteCount]);
    }
}
