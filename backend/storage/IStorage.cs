using System.Data.Common;

namespace Backend;

/// <summary>The profile's storage can't be used now; the message tells the player why and what to do.</summary>
public sealed class StorageException(string message, int code, Exception? inner = null) : Exception(message, inner)
{
    /// <summary>One of <see cref="Career.BackendErrorCode"/>.</summary>
    public int Code => code;
}

/// <summary>Something that happened to the storage and that the player must hear of.</summary>
/// <param name="HoursLost">How old the copy is from which the careers go on; null if there was none.</param>
public sealed record StorageNotice(string Message, string? KeptCopy, int? HoursLost);

/// <summary>Where all accounts are kept. Rules and functions don't notice which storage it is.</summary>
public interface IStorage : IDisposable
{
    /// <summary>What was found wrong when it was opened.</summary>
    StorageNotice? Notice { get; }

    /// <summary>
    /// Runs the work completely or not at all. If it collides with other
    /// work it is run again, so it must change nothing outside the storage.
    /// </summary>
    /// <exception cref="StorageException">Nothing can be stored now; the message says why.</exception>
    T Transaction<T>(Func<ISession, T> work);

    /// <summary>Whether it can be worked with now.</summary>
    bool Answers();

    /// <summary>Restores a player's records from the newest copy in which all of them can be read.</summary>
    /// <returns>How old that copy is; null if there is none.</returns>
    TimeSpan? Restore(ISession session, string player);
}

/// <summary>The statements of one transaction. Values are bound by place as $1, $2 and so on.</summary>
public interface ISession
{
    /// <summary>Carries out a statement that changes something, at the latest when the transaction ends.</summary>
    void Execute(string sql, params ReadOnlySpan<object?> values);

    List<T> Query<T>(string sql, Func<DbDataReader, T> read, params ReadOnlySpan<object?> values);

    /// <summary>
    /// Prepares a query whose result will be needed soon; the returned function gets it. To save a round trip to a database,
    /// it may be sent together with the next query. So whoever changes those rows meanwhile must not rely on the result.
    /// </summary>
    Func<List<T>> QueryDeferred<T>(string sql, Func<DbDataReader, T> read, params ReadOnlySpan<object?> values);

    /// <summary>How many statements of this transaction have changed something so far.</summary>
    int Changes { get; }

    /// <summary>The storage's own time, because the clocks of the services that share it may differ. It is fetched with the next query.</summary>
    Func<DateTime> Time();

    /// <summary>Holds off everybody else who wants to change this player, until the transaction ends.</summary>
    void Lock(string player);

    /// <summary>Stores a value that belongs to no single player.</summary>
    void SetMeta(string key, string value) => Execute("INSERT INTO meta VALUES ($1, $2) ON CONFLICT (key) DO UPDATE SET value = excluded.value", key, value);
}
