namespace Career;

/// <summary>
/// The player who sends a request, the version of his game, and his race by the number
/// of its fee. The server doesn't trust this ID: it knows the player by his session.
/// </summary>
public readonly record struct RequestIdentity(string Version, string PlayerId, long? Race = null);

/// <summary>What every argument of a server function begins with.</summary>
public class RequestBase
{
    /// <summary>Answers for the game that runs on this thread; the client sets it when it starts.</summary>
    [ThreadStatic] public static Func<RequestIdentity>? Identity;

    public string version, currentPlayerId;

    /// <summary>The race that the player had paid for last when the game sent this request, by the number of its fee.</summary>
    public long? race;

    public RequestBase() => (version, currentPlayerId, race) = Identity?.Invoke() ?? new("", "");
}
