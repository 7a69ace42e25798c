namespace Career;

/// <summary>
/// The sender of a request: the version of his game, his player ID, and the number that identifies the race for which
/// he has paid; null if there is none. The server ignores the player ID and identifies the player by his session.
/// </summary>
public readonly record struct RequestOrigin(string Version, string PlayerId, long? Race = null);

/// <summary>The base class of all server-function arguments.</summary>
public class RequestBase
{
    /// <summary>
    /// Returns the version, player and race of the game that runs on this thread.
    /// The client sets this function when it starts, so that every request contains these values.
    /// </summary>
    [ThreadStatic] public static Func<RequestOrigin>? SenderProvider;

    public string version, currentPlayerId;

    /// <summary>
    /// Identifies the race to which this request belongs, by the number of the entry fee
    /// that the player has paid for it; null if there is none. If the request arrives late,
    /// the backend sees by this number that the player has entered another race since.
    /// </summary>
    public long? race;

    public RequestBase() => (version, currentPlayerId, race) = SenderProvider?.Invoke() ?? new("", "");
}
