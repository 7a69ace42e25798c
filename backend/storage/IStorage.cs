using System.Data.Common;

namespace Backend;

/// <summary>The storage of the careers can't be used now. The message tells the player why, and what to do.</summary>
public sealed class StorageException(string message, int code, Exception? inner = null) : Exception(message, inner)
{
    /// <summary>One of <see cref="Career.BackendErrorCode"/>.</summary>
    public int Code => code;
}

/// <summary>A problem with the storage that the player must be told about.</summary>
/// <param name="BackupAgeHours">
/// The age in hours of the backup from which the careers were restored; null if there was none.
/// </param>
public sealed record StorageNotice(string Message, string? KeptDamagedFile, int? BackupAgeHours);

/// <summary>The storage of all accounts. The game's rules work the same with each implementation.</summary>
public interface IStorage : IDisposable
{
    /// <summary>A problem that was found when the storage was opened; null if there was none.</summary>
    StorageNotice? StorageProblemNotice { get; }

    /// <summary>
    /// Runs work in a transaction, completely or not at all. If it conflicts with another
    /// transaction, it is run again, so it must change nothing outside the storage.
    /// </summary>
    /// <exception cref="StorageException">Nothing can be stored now; the message says why.</exception>
    T Transaction<T>(Func<IDatabaseSession, T> work);

    /// <summary>Whether the storage can be read and written now.</summary>
    bool IsAvailable();

    /// <summary>Restores a player's records from the newest backup in which all of them can be read.</summary>
    /// <returns>The age of that backup; null if there is none.</returns>
    TimeSpan? RestorePlayerAndGetBackupAge(IDatabaseSession session, string player);
}

/// <summary>
/// Runs the SQL statements of one transaction. The parameters $1, $2 and so on stand for the given
/// values, in their order. Times are stored as <see cref="StoredTime"/> says.
/// </summary>
public interface IDatabaseSession
{
    /// <summary>
    /// Runs a statement that changes data. The storage may delay it until the end of the transaction.
    /// </summary>
    void Execute(string sql, params ReadOnlySpan<object?> values);

    List<T> Query<T>(string sql, Func<DbDataReader, T> read, params ReadOnlySpan<object?> values);

    /// <summary>
    /// Prepares a query whose result is needed soon. Call the returned function to get the
    /// result. To save a round trip to the database, the query may be sent together with a
    /// later one, so don't change the rows that it reads until you have the result.
    /// </summary>
    Func<List<T>> QueryDeferred<T>(string sql, Func<DbDataReader, T> read, params ReadOnlySpan<object?> values);

    /// <summary>How many statements of this transaction have changed something so far.</summary>
    int WriteStatementCount { get; }

    /// <summary>
    /// Asks for the time of the storage's own clock, because the clocks of the services that share
    /// the storage may differ. Call the returned function to get the time.
    /// </summary>
    Func<DateTime> Time();

    /// <summary>Locks a player until the transaction ends, so that no other transaction can change him.</summary>
    void LockPlayerRecord(string player);

    /// <summary>Stores a value that belongs to no single player.</summary>
    void SetDatabaseMetadata(string key, string value) => Execute(
        "INSERT INTO meta VALUES ($1, $2) ON CONFLICT (key) DO UPDATE SET value = excluded.value", key, value);
}
