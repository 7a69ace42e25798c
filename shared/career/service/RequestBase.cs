namespace Career;

/// <summary>Who asks, and with which version of the game. The server trusts neither: it knows the session.</summary>
public readonly record struct RequestIdentity(string Version, string PlayerId);

/// <summary>What every argument of a server function begins with.</summary>
public class RequestBase
{
    /// <summary>Answers for the game that runs on this thread; the client sets it when it starts.</summary>
    [ThreadStatic] public static Func<RequestIdentity>? Identity;

    public string version, currentPlayerId;

    public RequestBase() => (version, currentPlayerId) = Identity?.Invoke() ?? new("", "");
}
