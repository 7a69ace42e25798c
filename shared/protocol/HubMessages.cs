namespace VLTShared;

// Logging in at a match server, and finding a race there.

public enum RSPAuthSuccessStatus { Successfull, AlreadyInQueue, MatchInProgress }
public enum RSPAuthErrorStatus { InvalidSessionID, InternalServerError, ServiceUnavailable }
public enum RSPQueueJoinStatus { Successfull, AlreadyInQueue, MatchInProgress, InternalServerError, ServiceUnavailable, InvalidGameMode, InvalidGameModeSettings }
public enum RSPQueueCancelStatus { Successfull, NotInQueue, InvalidAuthCode }

/// <summary>0 when the service is up.</summary>
public class RSPHealthPacket { public int response; }

/// <summary>Which player wants to log in, and the key for everything that is sent from then on. Only the server can read it.</summary>
public class ORDAuthRequest
{
    public byte[] authCode = [];

    /// <summary>The ticket of the player's session at the backend, and his id there.</summary>
    public string playfabSessionID = "", playfabID = "";

    public bool isValid() => authCode is { Length: > 0 } && playfabSessionID is { Length: > 0 };
}

public class RSPAuthRequestSuccess
{
    /// <summary>The server's signature of the player's key, which only the true server can make.</summary>
    public byte[] verificationCode = [];
    public RSPAuthSuccessStatus response;
    public long playerSessionID = -1;
}

/// <summary>The server is full; the player waits for his turn to log in.</summary>
public class RSPAuthRequestQueue
{
    /// <inheritdoc cref="RSPAuthRequestSuccess.verificationCode"/>
    public byte[] verificationCode = [];
    public int queuePosition;
    public long sessionTicket = -1;
}

public class RSPAuthRequestError { public RSPAuthErrorStatus response; }
public class RSPLoginQueue { public int queuePosition; }

/// <summary>Which race a player wants; a circuit only where he chose one.</summary>
public class ORDQueueJoin { public short gameMode, rosterIndex, championshipID, circuit, layout; }

public class RSPQueueJoin { public RSPQueueJoinStatus response; }
public class RSPQueueCancel { public RSPQueueCancelStatus response = RSPQueueCancelStatus.InvalidAuthCode; }

/// <summary>Which circuit is raced, how long, and by which rules.</summary>
public class RSPMatchDetails
{
    /// <summary>A <see cref="Circuit.ECircuit"/>.</summary>
    public short name;
    public short layout, weatherCurve, raceLength, rulesetID;
    public long matchID;
    public string matchUuid = "";

    public Circuit.ECircuit GetCircuit() => (Circuit.ECircuit)name;
    public Circuit.TrackLayout GetLayout() => (Circuit.TrackLayout)layout;
}
