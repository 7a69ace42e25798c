namespace VLTShared;

// The messages for logging in to a match server and joining its race queue.

/// <summary>Whether a player who logs in has a match. <c>Successfull</c>: he is in none, and waits for none.</summary>
public enum RSPAuthSuccessStatus { Successfull, AlreadyInQueue, MatchInProgress }

public enum RSPAuthErrorStatus { InvalidSessionID, InternalServerError, ServiceUnavailable }

public enum RSPQueueJoinStatus
{
    Successfull, AlreadyInQueue, MatchInProgress, InternalServerError, ServiceUnavailable, InvalidGameMode,
    InvalidGameModeSettings
}

public enum RSPQueueCancelStatus { Successfull, NotInQueue, InvalidAuthCode }

/// <summary>The match server's status: 0 if it is running.</summary>
public class RSPHealthPacket
{
    public int response;
}

/// <summary>
/// A player's login request, with the key that encrypts all later packets.
/// The request itself is encrypted so that only the server can read it.
/// </summary>
public class ORDAuthRequest
{
    public byte[] authCode = [];

    /// <summary>The ticket of the player's session with the backend, and his player id there.</summary>
    public string playfabSessionID = "", playfabID = "";

    public bool isValid() => authCode is { Length: > 0 } && playfabSessionID is { Length: > 0 };
}

public class RSPAuthRequestSuccess
{
    /// <summary>
    /// The server's signature of the player's key. The game checks it, so that no other machine can pose as the server.
    /// </summary>
    public byte[] verificationCode = [];
    public RSPAuthSuccessStatus response;
    public long playerSessionID = -1;
}

/// <summary>The answer to a login request while the server is full: the player waits in the login queue.</summary>
public class RSPAuthRequestQueue
{
    /// <summary>
    /// The server's signature of the player's key. The game checks it, so that no other machine can pose as the server.
    /// </summary>
    public byte[] verificationCode = [];
    public int queuePosition;
    public long sessionTicket = -1;
}

public class RSPAuthRequestError
{
    public RSPAuthErrorStatus response;
}

public class RSPLoginQueue
{
    public int queuePosition;
}

/// <summary>A request to join the queue for a race. The circuit is set only if the player has chosen one.</summary>
public class ORDQueueJoin
{
    public short gameMode, rosterIndex, championshipID, circuit, layout;
}

public class RSPQueueJoin
{
    public RSPQueueJoinStatus response;
}

public class RSPQueueCancel
{
    public RSPQueueCancelStatus response = RSPQueueCancelStatus.InvalidAuthCode;
}

/// <summary>The details of a match: its circuit, weather, length and rules.</summary>
public class RSPMatchDetails
{
    /// <summary>The circuit; a <see cref="Circuit.ECircuit"/>.</summary>
    public short name;
    public short layout, weatherCurve, raceLength, rulesetID;
    public long matchID;
    public string matchUuid = "";

    public Circuit.ECircuit GetCircuit() => (Circuit.ECircuit)name;
    public Circuit.TrackLayout GetLayout() => (Circuit.TrackLayout)layout;
}
