using Career;

/// <summary>Lets the player cancel while he waits to enter a room.</summary>
public interface IPWFLoginManagerActions
{
    void Stop();
}

public interface IPWFCreateGroupHandler
{
    void OnCreateGroup_Complete(RSPCreateGroup reply);
    void OnCreateGroup_AuthError(ServerLoginErrorStatus error);

    /// <summary>Called if the player can't enter a room because he is in a race or waits for one.</summary>
    void OnCreateGroup_AuthFailed(RSPAuthSuccessStatus status);

    void OnCreateGroup_AuthLoginQueue(bool inQueue, int queuePosition, IPWFLoginManagerActions actions);
}

public interface IPWFJoinGroupHandler
{
    void OnJoinGroup_Complete(RSPJoinGroup reply);
    void OnJoinGroup_AuthError(ServerLoginErrorStatus error);

    /// <summary>Called if the player can't enter a room because he is in a race or waits for one.</summary>
    void OnJoinGroup_AuthFailed(RSPAuthSuccessStatus status);

    void OnJoinGroup_AuthLoginQueue(bool inQueue, int queuePosition, IPWFLoginManagerActions actions);
}

/// <summary>
/// Opens a new room, or takes the player into an existing one: finds the room's server,
/// logs in there, and repeats the request until the server answers.
/// </summary>
public sealed class PlayWithFriends_LoginManager : MatchServerRequester, IPWFLoginManagerActions
{
    /// <summary>
    /// How many seconds the game keeps telling the server that the player has left
    /// the room, if there is no reply. After this time, the server has noticed it
    /// by itself, or it is too late because the race has begun with his cars.
    /// </summary>
    private const float MaxSecondsToReportLeaving = 60;

    private readonly PlayWithFriends mManager;
    private readonly MultiplayerMessageLoop mCreateGroupLoop, mJoinGroupLoop, mLeaveGroupRequestLoop;
    private IPWFCreateGroupHandler? mCreateGroupHandler;
    private IPWFJoinGroupHandler? mJoinGroupHandler;
    private bool mIsReconnecting, mIsRunning;
    private int mRoomEntryAttemptID;
    private long mAbandonedRoomID;

    public PlayWithFriends_LoginManager(MultiplayerClient client, PlayWithFriends inManager) : base(client)
    {
        mManager = inManager;
        mCreateGroupLoop = Loop(new()
        {
            mode = MultiplayerLoopMode.UntilReceived,
            clientMessageType = MessageType.GROUP_command_CreateGroup,
            serverMessageTypes = [MessageType.GROUP_response_CreateGroup, MessageType.HUB_response_RequestAuth],
            sendMessageHandler = type =>
                IsCreatingGroup() && Network.SendMessage(type, NetworkMessage.FromBody(new ORDCreateGroup())),
            receivedMessageHandler = OnReceivedMessageHandler,
            timeoutHandler = () => FinishCreatingRoom(RSPCreateGroupStatus.Failed_Client_LoginTimeout),
        });
        mJoinGroupLoop = Loop(new()
        {
            mode = MultiplayerLoopMode.UntilReceived,
            clientMessageType = MessageType.GROUP_command_JoinGroup,
            serverMessageTypes = [MessageType.GROUP_response_JoinGroup, MessageType.HUB_response_RequestAuth],
            sendMessageHandler = type =>
                IsJoiningGroup() && Network.SendMessage(type,
                    NetworkMessage.FromBody(mManager.dataManager.GetJoinGroupMessage())),
            receivedMessageHandler = OnReceivedMessageHandler,
            timeoutHandler = () => FinishJoiningRoom(RSPJoinGroupStatus.Failed_Client_JoinTimeout),
        });
        mLeaveGroupRequestLoop = Loop(new()
        {
            mode = MultiplayerLoopMode.UntilReceived, clientMessageType = MessageType.GROUP_command_LeaveLobby,
            serverMessageTypes = [MessageType.GROUP_response_LeaveLobby, MessageType.HUB_response_RequestAuth],
            sendMessageIntervalSeconds = 1, timeoutMessageMaxCounter = 0, timeoutMaxTimeSec = MaxSecondsToReportLeaving,
            sendMessageHandler = type =>
            {
                // The player may be on his way back into the room that he has just left, so wait for the outcome.
                if (mIsRunning) return false;
                // A game that has just loaded its menus no longer processes packets.
                Network.mProcessPackets = true;
                return Network.SendMessage(type,
                    NetworkMessage.FromBody(new ORDLeaveGroupLobby { groupID = mAbandonedRoomID }));
            },
            receivedMessageHandler = (_, type) =>
            {
                if (type != MessageType.HUB_response_RequestAuth) return true;
                // The server doesn't recognise the player, because his address has changed. Log in again.
                if (ServerLogin.TryBeginRelogin()) LogInAgain(static () => { });
                return false;
            },
            timeoutHandler = () => mLeaveGroupRequestLoop!.Stop(),
        });
    }

    /// <summary>
    /// The server that holds the room. While this is set, races with friends use this server and no other.
    /// </summary>
    public PWFCodeResolverDataEntry? TargetServer { get; private set; }

    /// <summary>Whether the player was in a match on the room's server when he last logged in there.</summary>
    public bool isInMatch { get; private set; }

    public bool IsCreatingGroup() => mIsRunning && mCreateGroupHandler != null;
    public bool IsJoiningGroup() => mIsRunning && mJoinGroupHandler != null;

    public bool CreateGroup(IPWFCreateGroupHandler handler)
    {
        if (mIsRunning)
        {
            Debug.Log("[PlayWithFriends_LoginManager] -> CreateGroup - Another operation is running");
            return false;
        }
        // Forget the server of the last room, because a new room is opened on the player's usual server.
        mCreateGroupHandler = handler;
        mIsRunning = true;
        mIsReconnecting = false;
        TargetServer = null;
        FindServer(() => FinishCreatingRoom(RSPCreateGroupStatus.Failed_Client_ResolveTimeout));
        return true;
    }

    public bool JoinGroup(IPWFJoinGroupHandler handler, string groupUniqueCode, bool isReconnecting)
    {
        if (mIsRunning)
        {
            Debug.Log("[PlayWithFriends_LoginManager] -> JoinGroup - Another operation is running");
            return false;
        }
        if (string.IsNullOrEmpty(groupUniqueCode))
        {
            Debug.Log($"[PlayWithFriends_LoginManager] -> JoinGroup - Invalid Group Unique Code - {groupUniqueCode}");
            return false;
        }
        mJoinGroupHandler = handler;
        mIsRunning = true;
        mIsReconnecting = isReconnecting;
        mManager.dataManager.SetGroupUniqueCode(groupUniqueCode);
        var run = ++mRoomEntryAttemptID;
        return mManager.codeResolver.GetClusterIPAddressFromUniqueCode(groupUniqueCode, server =>
        {
            if (run == mRoomEntryAttemptID && IsJoiningGroup()) OnJoinGroupCodeValidated(server);
        });
    }

    private void OnJoinGroupCodeValidated(PWFCodeResolverDataEntry? server)
    {
        TargetServer = server;
        if (server != null)
            FindServer(() => FinishJoiningRoom(RSPJoinGroupStatus.Failed_Client_JoinTimeout));
        else
        {
            Debug.Log("[PlayWithFriends_LoginManager] -> OnJoinGroupCodeValidated - Invalid Target Cluster Ip Address");
            FinishJoiningRoom(RSPJoinGroupStatus.Failed_Client_InvalidCode);
        }
    }

    /// <summary>
    /// Tells the server that the player has left the room, until it
    /// answers. Otherwise the room would take him along into its race.
    /// </summary>
    public void ReportLeaving(long roomID)
    {
        mAbandonedRoomID = roomID;
        mLeaveGroupRequestLoop.Start();
    }

    private void FindServer(Action onTimeout)
    {
        var run = ++mRoomEntryAttemptID;
        Client.data.SetGameMode(GameModes.PlayWithFriends);
        Client.managers.resolver.Stop();
        Client.managers.resolver.Run(() =>
        {
            if (run == mRoomEntryAttemptID && mIsRunning) LogIn();
        }, () =>
        {
            if (run == mRoomEntryAttemptID && mIsRunning) onTimeout();
        });
    }

    private void LogIn()
    {
        var run = mRoomEntryAttemptID;
        ServerLogin.Stop();
        ServerLogin.Login(status =>
        {
            if (run == mRoomEntryAttemptID && mIsRunning) OnAuthSuccess(status);
        }, error =>
        {
            if (run != mRoomEntryAttemptID || !mIsRunning) return;
            var groupCreationHandler = mCreateGroupHandler;
            var groupJoinHandler = mJoinGroupHandler;
            Stop();
            groupCreationHandler?.OnCreateGroup_AuthError(error);
            groupJoinHandler?.OnJoinGroup_AuthError(error);
        }, (inQueue, position) =>
        {
            if (run != mRoomEntryAttemptID || !mIsRunning) return;
            mCreateGroupHandler?.OnCreateGroup_AuthLoginQueue(inQueue, position, this);
            mJoinGroupHandler?.OnJoinGroup_AuthLoginQueue(inQueue, position, this);
        }, false);
    }

    private void OnAuthSuccess(RSPAuthSuccessStatus status)
    {
        isInMatch = status == RSPAuthSuccessStatus.MatchInProgress;
        var canEnterRoom = status == RSPAuthSuccessStatus.Successfull;
        if (mCreateGroupHandler is { } groupCreationHandler)
        {
            if (canEnterRoom)
                mCreateGroupLoop.Start();
            else
            {
                Stop();
                groupCreationHandler.OnCreateGroup_AuthFailed(status);
            }
        }
        else if (mJoinGroupHandler is { } groupJoinHandler)
        {
            if (canEnterRoom || mIsReconnecting)
                mJoinGroupLoop.Start();
            else
            {
                Stop();
                groupJoinHandler.OnJoinGroup_AuthFailed(status);
            }
        }
    }

    private bool OnReceivedMessageHandler(NetworkPacket packet, MessageType type)
    {
        if (!mIsRunning) return true;
        switch (type)
        {
            case MessageType.HUB_response_RequestAuth:
                if (!ServerLogin.TryBeginRelogin()) return false;
                LogIn();
                return true;
            case MessageType.GROUP_response_CreateGroup:
                var groupCreationReply = packet.ReadBody<RSPCreateGroup>();
                if (groupCreationReply.response != RSPCreateGroupStatus.Success)
                    FinishCreatingRoom(groupCreationReply);
                else
                {
                    Debug.Log($"OnCreateGroup -> Group ID - {groupCreationReply.groupID}");
                    mManager.dataManager.SetGroupUniqueCode(groupCreationReply.groupUniqueCode);
                    EnterRoom(groupCreationReply.groupID, groupCreationReply.groupData,
                        () => FinishCreatingRoom(groupCreationReply));
                }
                return true;
            case MessageType.GROUP_response_JoinGroup:
                var groupJoinReply = packet.ReadBody<RSPJoinGroup>();
                Debug.Log($"OnJoinGroup -> Joined ID - {groupJoinReply.groupID}");
                if (groupJoinReply.response > RSPJoinGroupStatus.InGroup_InRace)
                    FinishJoiningRoom(groupJoinReply);
                else
                    EnterRoom(groupJoinReply.groupID, groupJoinReply.groupData,
                        () => FinishJoiningRoom(groupJoinReply));
                return true;
            // Report a failure if the reply is of an unknown type, so that the player doesn't wait for ever.
            default:
                if (IsCreatingGroup())
                    FinishCreatingRoom(RSPCreateGroupStatus.Failed_ServerInternalError);
                else
                    FinishJoiningRoom(RSPJoinGroupStatus.Failed_ServerInternalError);
                return true;
        }
    }

    private void EnterRoom(long id, RSPGroupData? room, Action then)
    {
        mLeaveGroupRequestLoop.Stop();
        mManager.dataManager.SetGroupID(id);
        mManager.SetPlayerInLobby(true);
        mManager.invitesManager.RemoveInvitationsTo(mManager.dataManager.GetUniqueCode());
        if (room == null)
        {
            then();
            return;
        }
        var run = mRoomEntryAttemptID;
        mManager.lobbyManager.statusManager.OnRoomEntered(room.serverTimeUTCMS);
        mManager.lobbyManager.dataManager.Sync(room);
        mManager.lobbyManager.groupManager.CancelMemberNameRequests();
        mManager.lobbyManager.groupManager.SyncPlayers(room, () =>
        {
            if (run == mRoomEntryAttemptID && mIsRunning) then();
        });
    }

    // ---- Reporting the result to the page, exactly once ----

    private void FinishCreatingRoom(RSPCreateGroupStatus status) => FinishCreatingRoom(new RSPCreateGroup
        { groupID = -1, response = status, groupData = null });

    private void FinishCreatingRoom(RSPCreateGroup reply)
    {
        var handler = mCreateGroupHandler;
        Stop();
        handler?.OnCreateGroup_Complete(reply);
    }

    private void FinishJoiningRoom(RSPJoinGroupStatus status) => FinishJoiningRoom(new RSPJoinGroup
        { groupID = -1, response = status, groupData = null });

    private void FinishJoiningRoom(RSPJoinGroup reply)
    {
        var handler = mJoinGroupHandler;
        Stop();
        handler?.OnJoinGroup_Complete(reply);
    }

    /// <summary>
    /// Stops creating and joining rooms. The handlers aren't called, not even for replies that are still on their way.
    /// </summary>
    public void Stop()
    {
        mCreateGroupLoop.Stop();
        mJoinGroupLoop.Stop();
        mRoomEntryAttemptID++;
        mCreateGroupHandler = null;
        mJoinGroupHandler = null;
        mIsRunning = false;
    }

    /// <summary>Call when the game starts over, perhaps with another player.</summary>
    public void OnRestartGame() => mLeaveGroupRequestLoop.Stop();
}
