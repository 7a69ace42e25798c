/// <summary>
/// Lobbies, also called rooms, in which friends race each other:
/// creating and joining them, their members, and invitations.
/// </summary>
public sealed class PlayWithFriends
{
    public readonly PlayWithFriends_CodeResolver codeResolver = new();
    public readonly PlayWithFriends_DataManager dataManager = new();
    public readonly PlayWithFriends_InvitesManager invitesManager;
    public readonly PlayWithFriends_LoginManager loginManager;
    public readonly PlayWithFriends_LobbyManager lobbyManager;

    public PlayWithFriends(MultiplayerClient client)
    {
        invitesManager = new(this);
        loginManager = new(client, this);
        lobbyManager = new(client, this);
    }

    public static PlayWithFriends? sInstance => Services.HasCurrent ? MultiplayerClient.instance.playWithFriends : null;
    public static PlayWithFriends instance => MultiplayerClient.instance.playWithFriends;

    public bool mIsPlayerInLobby { get; private set; }
    public static bool IsPlayerInLobby() => sInstance is { mIsPlayerInLobby: true };
    public void SetPlayerInLobby(bool isInLobby) => mIsPlayerInLobby = isInLobby;

    /// <summary>Whether only the friends' cars take part in the race, without computer teams.</summary>
    public bool isFriendsOnlyRace => lobbyManager.dataManager.UsingInvisibleBots();

    public void OnStart() => invitesManager.OnStart();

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
    /// <param name="isLeavingKnownToServer">
    /// Whether the room's server knows that the player has left. Otherwise it is told when the connection is back.
    /// </param>
    public void Reset(bool isLeavingKnownToServer = true)
    {
        var groupID = dataManager.GetGroupID();
        loginManager.Stop();
        lobbyManager.Reset();
        mIsPlayerInLobby = false;
        dataManager.ClearData();
        // Forget the sent invitations, because they don't lead into the player's next room.
        invitesManager.GetInvitesSent().Clear();
        // Forget the host's tier, because he may have reached a higher one by the next time.
        Services.Current.LobbyHost = ("", 0);
        if (isLeavingKnownToServer) return;
        loginManager.ReportLeaving(groupID);
        // Delete the mark that the player is in this room. Otherwise
        // the game would try to reconnect to it at the next start.
        MultiplayerClient.instance.reconnect.ResetGroupReconnectPlayerFlag(null);
    }

    public void Destroy() => invitesManager.Destroy();
}

/// <summary>The ID and the code of the room that the player is in.</summary>
public sealed class PlayWithFriends_DataManager
{
    private long mGroupID;
    private string mGroupUniqueCode = "";

    public void SetGroupID(long id) => mGroupID = id;
    public void SetGroupUniqueCode(string code) => mGroupUniqueCode = code;
    public long GetGroupID() => mGroupID;
    public string GetUniqueCode() => mGroupUniqueCode;

    public void ClearData()
    {
        mGroupID = 0;
        mGroupUniqueCode = "";
    }

    public ORDJoinGroup GetJoinGroupMessage() => new() { groupUniqueCode = mGroupUniqueCode };
}
