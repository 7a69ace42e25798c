using Backend;
using Microsoft.Data.Sqlite;

namespace ServiceTool;

/// <summary>Damages a career file that is in use, as a failing disk would.</summary>
public static class FileCorruption
{
    private const int PageLength = 4096;

    /// <summary>
    /// Overwrites the page where the table of sessions begins: every request
    /// needs it, so the next one finds the damage. No career is on it.
    /// </summary>
    public static void DamageSessionTable(GameServer server, string folder)
    {
        var file = Path.Combine(folder, SqliteStorage.FileName);
        // The small cache and the checkpoint below make sure that the page will be read from the file.
        var page = server.Storage.Transaction(session =>
            session.Query("PRAGMA cache_size = 1; SELECT rootpage FROM sqlite_master WHERE name = 'sessions'", row => row.GetInt64(0)))[0];
        using (var other = new SqliteConnection($"Data Source={file};Pooling=False"))
        {
            other.Open();
            using var command = other.CreateCommand();
            command.CommandText = "PRAGMA wal_checkpoint(TRUNCATE)";
            command.ExecuteNonQuery();
        }
        using var stream = File.Open(file, FileMode.Open, FileAccess.ReadWrite, FileShare.ReadWrite);
        stream.Position = (page - 1) * PageLength;
        stream.Write(new byte[PageLength]);
    }
}
