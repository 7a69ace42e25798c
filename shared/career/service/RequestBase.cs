namespace Career;

/// <summary>
/// The sender of a request: his game's version, his player ID, and his race by the number of its
/// entry fee. The server doesn't trust this ID, because it knows the player from his session.
/// </summary>
public readonly record struct RequestIdentity(string Version, string PlayerId, long? Race = null);

/// <summary>The base class of all server-function arguments.</summary>
public class RequestBase
{
    /// <summary>Returns the identity of the game that runs on this thread. Set by the client when it starts.</summary>
    [ThreadStatic] public static Func<RequestIdentity>? IdentityProvider;

    public string version, currentPlayerId;

    /// <summary>The last race for which the player had paid when the game sent this request, by the number of its entry fee.</summary>
    public long? race;

    public RequestBase() => (version, currentPlayerId, race) = IdentityProvider?.Invoke() ?? new("", "");
}
