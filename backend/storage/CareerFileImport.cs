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
    /// Opens a database. If it has no careers yet, moves those in the
    /// folder there, and keeps the folder under another name.
    /// </summary>
    /// <param name="version">The service's version. Careers from a newer one don't count as damaged.</param>
    /// <exception cref="StorageException">The file or the database can't be read or written.</exception>
    public static PostgresStorage OpenDatabase(string connection, string careerFolder, TimeProvider clock,
        Action<string> log, string version)
    {
        var file = Path.Combine(careerFolder, SqliteStorage.FileName);
        var wereMoved = false;
        // Other services that start now wait until the careers are in the database.
        var database = new PostgresStorage(connection, prepare: session =>
        {
            wereMoved = Directory.Exists(careerFolder) && IsEmpty(session) && HasCareers(careerFolder);
            if (!wereMoved) return;
            log($"Moving the careers in {careerFolder} into the database.");
            // Opening the storage locks it, repairs damage and brings the tables of earlier versions up to date.
            using var careers = new SqliteStorage(careerFolder, clock, log, version);
            if (careers.StorageProblemNotice is { } notice) log(notice.Message);
            Copy(file, session);
        });
        if (wereMoved)
        {
            var newFolder = RenameFolder(careerFolder, clock);
            log(
                $"All careers were moved into the database. Delete the earlier file in {newFolder} once no player misses anything.");
        }
        else if (File.Exists(file))
            log(
                $"The careers in {careerFolder} aren't used, because the database already has careers. Delete this folder once no player misses anything.");
        return database;
    }

    /// <exception cref="UnauthorizedAccessException">
    /// The service can't read the folder. It must not start then, because all players would begin anew.
    /// </exception>
    private static bool HasCareers(string folder) => Directory.GetFiles(folder, "*.db").Length > 0;

    /// <returns>The folder's new name, or the old one if the folder can't be renamed.</returns>
    private static string RenameFolder(string folder, TimeProvider clock)
    {
        var newName = $"{folder}.moved-{clock.GetUtcNow():yyyyMMdd-HHmmss}";
        try
        {
            Directory.Move(folder, newName);
            return newName;
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            // The folder may be a mount point. The careers are in the database, so the service can start.
            return folder;
        }
    }

    private static bool IsEmpty(IDatabaseSession session)
    {
        // Let players who are joining at other services wait, so that they don't get in between.
        session.Execute("LOCK TABLE players IN SHARE ROW EXCLUSIVE MODE");
        return session.Query("SELECT 1 FROM players LIMIT 1", row => 0).Count == 0;
    }

    private static void Copy(string file, IDatabaseSession session)
    {
        // Replace what a service has stored here before it had players, such as the list of season
        // passes: players may still get rewards for earlier ones. Other match servers stay registered.
        session.Execute("DELETE FROM meta WHERE key NOT LIKE 'matchserver/%'");
        try
        {
            using var careers = CareerBackups.Open(file);
            foreach (var table in Tables) Copy(table, careers, session);
        }
        catch (SqliteException error)
        {
            File.WriteAllText(CareerBackups.GetDamageMarkerPath(file), "");
            throw new StorageException(
                $"The careers in {Path.GetDirectoryName(file)} are damaged, so none were moved into the database. Start the server again: it then repairs them first.",
                BackendErrorCode.StorageDamaged, error);
        }
    }

    private static void Copy(string table, SqliteConnection careers, IDatabaseSession session)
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

    private static object? GetValue(DbDataReader row, int column) => row.GetValue(column) switch
    {
        DBNull => null,
        // PostgreSQL refuses texts with this character. One of them would stop the whole move.
        string text => text.Replace("\0", ""),
        var value => value,
    };
}
