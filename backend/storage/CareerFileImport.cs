using System.Data.Common;
using Career;
using Microsoft.Data.Sqlite;

namespace Backend;

/// <summary>
/// Moves the careers of a service from their file into a database. Otherwise, all players
/// would begin anew when their service starts to share a database with others.
/// </summary>
public static class CareerFileImport
{
    /// <summary>All tables except "sessions": games that are still open have to log in again.</summary>
    private static readonly string[] Tables =
    [
        "meta", "players", "devices", "pictures", "data", "items", "statistics", "tallies", "replies", "event_sources",
        "events"
    ];

    private const int RowsPerRoundTrip = 1000;

    /// <summary>
    /// Moves the careers if the database has none yet. The folder with the file is kept under another name.
    /// </summary>
    /// <param name="version">The service's version. Careers from a newer one don't count as damaged.</param>
    /// <exception cref="StorageException">The file or the database can't be read or written.</exception>
    public static void MoveToDatabase(string careerFolder, PostgresStorage database, TimeProvider clock,
        Action<string> log, string version)
    {
        var file = Path.Combine(careerFolder, SqliteStorage.FileName);
        if (!File.Exists(file) && !CareerBackups.All(careerFolder).Any()) return;
        // Opening the storage locks it, repairs damage and brings the tables of earlier versions up to date.
        using (new SqliteStorage(careerFolder, clock, log, version))
        {
            try
            {
                if (!database.Transaction(session => CopyToEmptyDatabase(file, session)))
                {
                    log(
                        $"The careers in {careerFolder} aren't used, because the database already has careers. Delete this folder once no player misses anything.");
                    return;
                }
            }
            catch (SqliteException error)
            {
                throw new StorageException(
                    $"The careers in {careerFolder} can't be read, so none were moved into the database. Start the server without --database, so that it repairs them.",
                    BackendErrorCode.StorageDamaged, error);
            }
        }
        var newFolder = $"{careerFolder}.moved-{clock.GetUtcNow():yyyyMMdd-HHmmss}";
        try
        {
            Directory.Move(careerFolder, newFolder);
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            // The folder may be a mount point. The careers are in the database, so the service can start.
            newFolder = careerFolder;
        }
        log($"All careers were moved into the database. The earlier file is kept in {newFolder}.");
    }

    private static bool CopyToEmptyDatabase(string file, IDatabaseSession session)
    {
        // Let other services wait, so that neither their new players nor their own careers get in between.
        session.Execute("LOCK TABLE players IN SHARE ROW EXCLUSIVE MODE");
        if (session.Query("SELECT 1 FROM players LIMIT 1", row => 0).Count > 0) return false;
        // Replace what a service has stored here before it had players, such as the list of season
        // passes: players may still get rewards for earlier ones. Other match servers stay registered.
        session.Execute("DELETE FROM meta WHERE key NOT LIKE 'matchserver/%'");
        using var careers = CareerBackups.Open(file);
        foreach (var table in Tables)
        {
            using var command = careers.CreateCommand();
            command.CommandText = $"SELECT * FROM {table}";
            using var row = command.ExecuteReader();
            // The database numbers the items itself.
            var columns = Enumerable.Range(0, row.FieldCount)
                .Where(column => (table, row.GetName(column)) != ("items", "id")).ToArray();
            var insert = $"INSERT INTO {table} ({string.Join(", ", columns.Select(row.GetName))}) "
                + $"VALUES ({string.Join(", ", columns.Select((_, index) => $"${index + 1}"))}) ON CONFLICT DO NOTHING";
            for (var count = 1; row.Read(); count++)
            {
                session.Execute(insert, [.. columns.Select(column => GetValue(row, column))]);
                // A query sends the rows that have been collected so far, so that they don't fill the memory.
                if (count % RowsPerRoundTrip == 0) session.Query("SELECT 1", _ => 0);
            }
        }
        return true;
    }

    private static object? GetValue(DbDataReader row, int column) => row.GetValue(column) switch
    {
        DBNull => null,
        // PostgreSQL refuses texts with this character. One of them would stop the whole move.
        string text => text.Replace("\0", ""),
        var value => value,
    };
}
