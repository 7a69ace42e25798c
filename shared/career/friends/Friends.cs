namespace Career;

/// <summary>A friend as the game lists him.</summary>
public class FriendData
{
    public string PlayfabID = "", DisplayName = "", AvatarUrl = "";
    public int VIPStatus, Series;
    public DateTime LastLogin;
    public string FacebookID = "", RealName = "";

    /// <summary>The code of the room to which the friend invites the player; empty without an invitation.</summary>
    public string GroupUniqueCodeInvitationPending = "";

    /// <summary>His crest.</summary>
    public Dictionary<string, string> Cosmetics = [];
}

/// <summary>An invitation into a room, as it reaches the friend.</summary>
public class PWFInviteData
{
    public string GroupUniqueCode = "", GameVersion = "", SenderPlayfabID = "", SenderDisplayName = "", AvatarURL = "";
    public int VIPStatus;
    public Dictionary<string, string> Cosmetics = [];

    /// <summary>Server time in milliseconds. A friend may be asked into the same room again.</summary>
    public long Sent;
}

/// <summary>Which room the player was in, so that his game finds back after a crash.</summary>
public sealed class PlayerReconnectGroupData { public string groupCode = "", gameVersion = ""; }

/// <summary>Which server holds the rooms whose codes end with these two letters.</summary>
public class PWFCodeResolverDataEntry
{
    public string code = "", ipv4Address = "", ipv6Address = "";

    /// <summary>The certificate by which the player recognises the server.</summary>
    public string certificate = "";
}

public class PWFCodeResolverData { public PWFCodeResolverDataEntry[] data = []; }
