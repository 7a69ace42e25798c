/// <summary>Rooms in which friends race each other: the way in, the room itself, and who is invited.</summary>
public sealed class PlayWithFriends
{
    public readonly PlayWithFriends_CodeResolver codeResolver = new();
    public readonly PlayWithFriends_InvitesManager invitesManager = new();
    public readonly PlayWithFriends_DataManager dataManager = new();
    public readonly PlayWithFriends_LoginManager loginManager;
    public readonly PlayWithFriends_LobbyManager lobbyManager;

    public PlayWithFriends(MultiplayerClient client)
    {
        loginManager = new(client, this);
        lobbyManager = new(client, this);
    }

    public static PlayWithFriends? sInstance => Services.Exist ? MultiplayerClient.instance.playWithFriends : null;
    public static PlayWithFriends instance => MultiplayerClient.instance.playWithFriends;

    public bool mIsPlayerInLobby { get; private set; }
    public static bool IsPlayerInLobby() => sInstance is { mIsPlayerInLobby: true };
    public void SetPlayerInLobby(bool isInLobby) => mIsPlayerInLobby = isInLobby;

    /// <summary>The race is run without computer teams; their places stay empty.</summary>
    public bool usesInvisibleBots => lobbyManager.dataManager.UsingInvisibleBots();

    public void OnStart() => invitesManager.OnStart(this);

    public void OnUpdate()
    {
        loginManager.OnUpdate();
        invitesManager.OnUpdate();
        lobbyManager.OnUpdate();
    }

    public void OnMessageReceived(NetworkPacket inPacket)
    {
        loginManager.OnMessageReceived(inPacket);
        if (mIsPlayerInLobby) lobbyManager.OnMessageReceived(inPacket);
    }

    /// <summary>Call when the player is no longer in a room.</summary>
    /// <param name="isHeard">Whether the room's server knows that. Otherwise it is told when the connection is back.</param>
    public void Reset(bool isHeard = true)
    {
        var room = dataManager.GetGroupID();
        loginManager.Stop();
        lobbyManager.Reset();
        mIsPlayerInLobby = false;
        dataManager.ClearData();
        // Friends who were invited into that room aren't on their way into the next one.
        invitesManager.GetInvitesSent().Clear();
        // The host's tier is forgotten, because he may have reached a higher one by the next time.
        Services.Current.LobbyHost = ("", 0);
        if (isHeard) return;
        loginManager.SayGoodbye(room);
        // Otherwise the game would look for this room again at its next start.
        MultiplayerClient.instance.reconnect.ResetGroupReconnectPlayerFlag(null);
    }

    public void Destroy() => invitesManager.Destroy();
}

/// <summary>Which room the player is in.</summary>
public sealed class PlayWithFriends_DataManager
{
    private long mGroupID;
    private string mGroupUniqueCode = "";

    public void SetGroupID(long id) => mGroupID = id;
    public void SetGroupUniqueCode(string code) => mGroupUniqueCode = code;
    public long GetGroupID() => mGroupID;
    public string GetUniqueCode() => mGroupUniqueCode;
    public void ClearData() => (mGroupID, mGroupUniqueCode) = (0, "");
    public ORDJoinGroup GetJoinGroupMessage() => new() { groupUniqueCode = mGroupUniqueCode };
}
