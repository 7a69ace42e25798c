namespace Career;

/// <summary>Who asks, with which version of the game, and in which race. The server trusts none of it: it knows the session.</summary>
public readonly record struct RequestIdentity(string Version, string PlayerId, long? Race = null);

/// <summary>What every argument of a server function begins with.</summary>
public class RequestBase
{
    /// <summary>Answers for the game that runs on this thread; the client sets it when it starts.</summary>
    [ThreadStatic] public static Func<RequestIdentity>? Identity;

    public string version, currentPlayerId;

    /// <summary>The race that the player has paid for last as the game asks, by the number of its fee.</summary>
    public long? race;

    public RequestBase() => (version, currentPlayerId, race) = Identity?.Invoke() ?? new("", "");
}
