using System.Data.Common;

namespace Backend;

/// <summary>The profile's storage can't be used now; the message tells the player why and what to do.</summary>
public sealed class StorageException(string message, int code, Exception? inner = null) : Exception(message, inner)
{
    /// <summary>One of <see cref="Career.BackendErrorCode"/>.</summary>
    public int Code => code;
}

/// <summary>Something that happened to the storage and that the player must hear of.</summary>
/// <param name="HoursLost">How old the copy is that it goes on from; none when there was no copy.</param>
public sealed record StorageNotice(string Message, string? KeptCopy, int? HoursLost);

/// <summary>Where all accounts are kept. Rules and functions don't notice which storage it is.</summary>
public interface IStorage : IDisposable
{
    /// <summary>What was found wrong when it was opened.</summary>
    StorageNotice? Notice { get; }

    /// <summary>Runs the work whole or not at all. Work that lost against another's is run again, so it keeps nothing outside.</summary>
    /// <exception cref="StorageException">Nothing can be stored now; the message says why.</exception>
    T Transaction<T>(Func<ISession, T> work);

    /// <summary>Whether it can be worked with now.</summary>
    bool Answers();

    /// <summary>Brings a player's records back as the newest copy has them in which every one can be read.</summary>
    /// <returns>How old that copy is, or none without one.</returns>
    TimeSpan? Restore(ISession session, string player);
}

/// <summary>The statements of one transaction. Values are bound by place as $1, $2 and so on.</summary>
public interface ISession
{
    /// <summary>Changes something; at the latest when the transaction ends.</summary>
    void Execute(string sql, params ReadOnlySpan<object?> values);

    List<T> Query<T>(string sql, Func<DbDataReader, T> read, params ReadOnlySpan<object?> values);

    /// <summary>
    /// A question whose answer will be needed soon. Where each way to the database counts, it travels with the next one; so
    /// whoever changes those rows meanwhile must not rely on the answer.
    /// </summary>
    Func<List<T>> Later<T>(string sql, Func<DbDataReader, T> read, params ReadOnlySpan<object?> values);

    /// <summary>How much this piece of work has changed so far.</summary>
    int Changes { get; }

    /// <summary>The time by which all go who share the storage: their own clocks may differ. It comes with the next question.</summary>
    Func<DateTime> Time();

    /// <summary>Holds off everybody else who wants to change this player, until the transaction ends.</summary>
    void Lock(string player);

    /// <summary>What concerns all players, or none.</summary>
    void Note(string key, string value) => Execute("INSERT INTO meta VALUES ($1, $2) ON CONFLICT (key) DO UPDATE SET value = excluded.value", key, value);
}
