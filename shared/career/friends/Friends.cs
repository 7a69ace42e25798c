namespace Career;

/// <summary>An entry in the player's list of friends.</summary>
public class FriendData
{
    public string PlayfabID = "", DisplayName = "", AvatarUrl = "";
    public int VIPStatus, Series;
    public DateTime LastLogin;
    public string FacebookID = "", RealName = "";

    /// <summary>The code of the room to which the friend invites the player; empty without an invitation.</summary>
    public string GroupUniqueCodeInvitationPending = "";

    /// <summary>The friend's badge and other cosmetics.</summary>
    public Dictionary<string, string> Cosmetics = [];
}

/// <summary>An invitation to a room, as sent to the friend.</summary>
public class PWFInviteData
{
    public string GroupUniqueCode = "", GameVersion = "", SenderPlayfabID = "", SenderDisplayName = "", AvatarURL = "";
    public int VIPStatus;
    public Dictionary<string, string> Cosmetics = [];

    /// <summary>
    /// When the invitation was sent, in milliseconds since 1970. Distinguishes repeated invitations to the same room.
    /// </summary>
    public long Sent;
}

/// <summary>The room that the player was last in, so that his game can return to it after a crash.</summary>
public sealed class PlayerReconnectGroupData
{
    public string groupCode = "", gameVersion = "";
}

/// <summary>
/// The address of a match server. The game uses it to find the server of a room: the last
/// two letters of a room's code are the <see cref="PWFCodeResolverDataEntry.code"/> of its server.
/// </summary>
public class PWFCodeResolverDataEntry
{
    public string code = "", ipv4Address = "", ipv6Address = "";

    /// <summary>The match server's certificate.</summary>
    public string certificate = "";

    /// <summary>Whether the match server runs on the machine of the backend that sends this record.</summary>
    public bool IsOnBackendMachine;
}

public class PWFCodeResolverData
{
    public PWFCodeResolverDataEntry[] data = [];
}
