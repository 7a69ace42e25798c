/// <summary>The requests of members and host to the room's server. Each is repeated until it is answered.</summary>
public sealed class PlayWithFriends_ActionManager
{
    public readonly PlayWithFriends_LobbyManager lobbyManager;
    public readonly PlayWithFriends_RaceDetailsAction raceDetailsAction;
    public readonly PlayWithFriends_LobbyOptionsAction lobbyOptionsAction;
    public readonly PlayWithFriends_BanAction banAction;
    public readonly PlayWithFriends_KickAction kickAction;
    public readonly PlayWithFriends_LeaveAction leaveAction;
    public readonly PlayWithFriends_StartRaceAction startRaceAction;
    public readonly PlayWithFriends_ReadyAction readyAction;

    public PlayWithFriends_ActionManager(MultiplayerClient client, PlayWithFriends_LobbyManager inLobbyManager)
    {
        lobbyManager = inLobbyManager;
        raceDetailsAction = new(client, inLobbyManager);
        lobbyOptionsAction = new(client, inLobbyManager);
        banAction = new(client, inLobbyManager);
        kickAction = new(client, inLobbyManager);
        leaveAction = new(client, inLobbyManager);
        startRaceAction = new(client, inLobbyManager);
        readyAction = new(client, inLobbyManager);
    }

    private IEnumerable<PlayWithFriends_LobbyRequest> Actions =>
    [
        raceDetailsAction, lobbyOptionsAction, banAction, kickAction, leaveAction, startRaceAction, readyAction
    ];

    /// <summary>Whether the host has changed something in the room, and the server hasn't confirmed it yet.</summary>
    public bool hasUnconfirmedHostChange => raceDetailsAction.IsAwaitingReply || lobbyOptionsAction.IsAwaitingReply
        || kickAction.IsAwaitingReply || banAction.IsAwaitingReply;

    public void Stop()
    {
        foreach (var action in Actions) action.Stop();
    }

    public void OnUpdate()
    {
        foreach (var action in Actions) action.OnUpdate();
    }

    public void OnMessageReceived(NetworkPacket packet)
    {
        foreach (var action in Actions) action.OnMessageReceived(packet);
    }
}

public abstract class PlayWithFriends_LobbyRequest : MatchServerRequester
{
    private readonly MultiplayerMessageLoop mLoop;
    private bool mShouldSendRequest;

    protected PlayWithFriends_LobbyManager LobbyManager { get; }
    protected long GroupID => LobbyManager.manager.dataManager.GetGroupID();

    /// <param name="maxAttempts">After how many attempts without a reply the request ends; 0 for no limit.</param>
    protected PlayWithFriends_LobbyRequest(MultiplayerClient client, PlayWithFriends_LobbyManager manager,
        MessageType commandType, MessageType replyType, float intervalSeconds = 2, int maxAttempts = 0) : base(client)
    {
        LobbyManager = manager;
        mLoop = Loop(new()
        {
            mode = MultiplayerLoopMode.UntilReceived, clientMessageType = commandType,
            serverMessageTypes = [replyType, MessageType.HUB_response_RequestAuth],
            sendMessageIntervalSeconds = intervalSeconds, timeoutMessageMaxCounter = maxAttempts,
            timeoutHandler = OnTimeout,
            // Also limit the total time, because only attempts without a reply count towards
            // the limit on attempts. A server that was restarted and has lost the room
            // always replies that the player has to log in, so the request would never end.
            timeoutMaxTimeSec = maxAttempts > 0 ? (maxAttempts + 1) * intervalSeconds : 0,
            sendMessageHandler = type =>
            {
                if (!CanBeSent) return false;
                foreach (var body in CreateMessages()) Network.SendMessage(type, NetworkMessage.FromBody(body));
                return true;
            },
            receivedMessageHandler = (packet, type) => type == MessageType.HUB_response_RequestAuth
                ? TryFinishWithoutLogin()
                : TryFinishOnReply(packet),
        });
    }

    /// <summary>Whether the request can be sent now. If not, it waits.</summary>
    protected virtual bool CanBeSent => true;

    /// <summary>
    /// Creates the messages to send. Called for each attempt, so that the player's latest choice is sent.
    /// </summary>
    protected abstract IEnumerable<object> CreateMessages();

    /// <returns>Whether the request is finished.</returns>
    protected virtual bool TryFinishOnReply(NetworkPacket packet) => true;

    /// <summary>
    /// Reads the server's reply. An older state of the room may still be on its way. It would
    /// undo the player's change for a moment, or seem to cancel the race that he has started.
    /// </summary>
    protected T ReadConfirmation<T>(NetworkPacket packet) where T : RSPGroupConfirmation, new()
    {
        var reply = packet.ReadBody<T>();
        LobbyManager.statusManager.IgnoreStatesBefore(reply.serverTimeUTCMS);
        return reply;
    }

    /// <summary>
    /// Called when the server asks for a login; returns whether that ends the request. Usually it
    /// doesn't: after the login, the player is led back into the room, and the request is sent again.
    /// </summary>
    protected virtual bool TryFinishWithoutLogin() => false;

    protected virtual void OnTimeout() { }

    /// <summary>
    /// Call when a request to the room has timed out. Tells the player that the connection is lost: if he
    /// only saw the room again, he wouldn't know why nothing has happened. Once the race begins, does nothing.
    /// </summary>
    protected void ReconnectToRoom()
    {
        if (LobbyManager.dataManager.mState == GroupState.Lobby) LobbyManager.statusManager.Reconnect();
    }

    /// <summary>Whether the server hasn't answered the request yet.</summary>
    public bool IsAwaitingReply => mLoop.isRunning;

    /// <summary>
    /// Whether the request isn't answered yet, or has to wait until the player's team has been submitted.
    /// </summary>
    public bool IsRunning => IsAwaitingReply || Client.submission.isRunning;
    protected virtual void StartSending() => mLoop.Start();

    public virtual void Stop()
    {
        mShouldSendRequest = false;
        mLoop.Stop();
    }

    /// <summary>
    /// Submits the player's team to the backend, and then starts
    /// this action. The race uses the team that was submitted last.
    /// </summary>
    protected void SubmitTeamAndSendRequest()
    {
        mShouldSendRequest = true;
        if (!Client.submission.Run(MultiplayerSubmission.State.DeckSubmission, () =>
            {
                if (mShouldSendRequest) StartSending();
            }))
            StartSending();
    }
}

/// <summary>Sends a choice that the player can change again, even before the server has confirmed it.</summary>
public abstract class PlayWithFriends_ChoiceRequest(
    MultiplayerClient client,
    PlayWithFriends_LobbyManager manager,
    MessageType commandType,
    MessageType replyType,
    int maxAttempts = 0)
    : PlayWithFriends_LobbyRequest(client, manager, commandType, replyType, maxAttempts: maxAttempts)
{
    /// <summary>The number of the latest choice. Each new choice gets a higher one.</summary>
    protected int ChoiceID { get; private set; }

    protected override void StartSending()
    {
        ChoiceID++;
        base.StartSending();
    }

    /// <summary>Ends the request if the server has confirmed the latest choice, and not an earlier one.</summary>
    protected override bool TryFinishOnReply(NetworkPacket packet) =>
        ReadConfirmation<RSPChoiceGroup>(packet).choiceID == ChoiceID;
}

public sealed class PlayWithFriends_RaceDetailsAction(MultiplayerClient client, PlayWithFriends_LobbyManager manager)
    : PlayWithFriends_ChoiceRequest(client, manager, MessageType.GROUP_command_RaceDetails,
        MessageType.GROUP_response_RaceDetails)
{
    public void Start() => StartSending();

    protected override IEnumerable<object> CreateMessages() =>
    [
        new ORDRaceDetailsGroup
            { groupID = GroupID, raceDetails = LobbyManager.GetRaceDetails(), choiceID = ChoiceID }
    ];
}

public sealed class PlayWithFriends_LobbyOptionsAction(MultiplayerClient client, PlayWithFriends_LobbyManager manager)
    : PlayWithFriends_ChoiceRequest(client, manager, MessageType.GROUP_command_LobbyOptions,
        MessageType.GROUP_response_LobbyOptions)
{
    public void Start() => StartSending();

    protected override IEnumerable<object> CreateMessages() =>
    [
        new ORDLobbyOptionsGroup { groupID = GroupID, options = LobbyManager.GetLobbyOptions(), choiceID = ChoiceID }
    ];
}

/// <summary>Asks the server to remove one or more members from the room.</summary>
public abstract class PlayWithFriends_RemoveMemberRequest(
    MultiplayerClient client,
    PlayWithFriends_LobbyManager manager,
    MessageType commandType,
    MessageType replyType)
    : PlayWithFriends_LobbyRequest(client, manager, commandType, replyType)
{
    protected List<string> mTargets { get; } = [];

    public void Start(string id)
    {
        if (!mTargets.Contains(id)) mTargets.Add(id);
        StartSending();
    }

    /// <summary>Ends the request. Members who haven't been removed by then stay in the room.</summary>
    public override void Stop()
    {
        base.Stop();
        mTargets.Clear();
    }

    protected bool TryFinishAfterRemovingMember(string id)
    {
        mTargets.Remove(id);
        // From now on, show the member again if the server lists him, because he may already have come back.
        LobbyManager.groupManager.OnKickConfirmed(id);
        return mTargets.Count == 0;
    }
}

public sealed class PlayWithFriends_BanAction(MultiplayerClient client, PlayWithFriends_LobbyManager manager)
    : PlayWithFriends_RemoveMemberRequest(client, manager, MessageType.GROUP_command_BanMember,
        MessageType.GROUP_response_BanMember)
{
    protected override IEnumerable<object> CreateMessages() =>
    [
        .. mTargets.Select(id => new ORDBanGroupMember { groupID = GroupID, playerPlayfabID = id })
    ];

    protected override bool TryFinishOnReply(NetworkPacket packet) =>
        TryFinishAfterRemovingMember(ReadConfirmation<RSPBanGroupMember>(packet).playerPlayfabID);
}

public sealed class PlayWithFriends_KickAction(MultiplayerClient client, PlayWithFriends_LobbyManager manager)
    : PlayWithFriends_RemoveMemberRequest(client, manager, MessageType.GROUP_command_KickMember,
        MessageType.GROUP_response_KickMember)
{
    protected override IEnumerable<object> CreateMessages() =>
    [
        .. mTargets.Select(id => new ORDKickGroupMember { groupID = GroupID, playerPlayfabID = id })
    ];

    protected override bool TryFinishOnReply(NetworkPacket packet) =>
        TryFinishAfterRemovingMember(ReadConfirmation<RSPKickGroupMember>(packet).playerPlayfabID);
}

/// <summary>Leaves the room, whether the server answers or not.</summary>
public sealed class PlayWithFriends_LeaveAction(MultiplayerClient client, PlayWithFriends_LobbyManager manager)
    : PlayWithFriends_LobbyRequest(client, manager, MessageType.GROUP_command_LeaveLobby,
        MessageType.GROUP_response_LeaveLobby, 1, 2)
{
    private IGroupLeaveActionHandler? mActionHandler;

    public void Start(IGroupLeaveActionHandler? handler)
    {
        mActionHandler = handler;
        StartSending();
    }

    protected override IEnumerable<object> CreateMessages() => [new ORDLeaveGroupLobby { groupID = GroupID }];

    protected override bool TryFinishOnReply(NetworkPacket packet)
    {
        LeaveRoom();
        return true;
    }

    protected override bool TryFinishWithoutLogin()
    {
        LeaveRoom(isLeavingKnownToServer: false);
        return true;
    }

    protected override void OnTimeout() => LeaveRoom(isLeavingKnownToServer: false);

    private void LeaveRoom(bool isLeavingKnownToServer = true)
    {
        var events = LobbyManager.listener;
        var handler = mActionHandler;
        mActionHandler = null;
        LobbyManager.manager.Reset(isLeavingKnownToServer);
        events?.OnPlayerLeft(true, null);
        handler?.OnGroupLeaveComplete();
    }
}

public sealed class PlayWithFriends_StartRaceAction(MultiplayerClient client, PlayWithFriends_LobbyManager manager)
    : PlayWithFriends_LobbyRequest(client, manager, MessageType.GROUP_command_StartRace,
        MessageType.GROUP_response_StartRace, maxAttempts: 5)
{
    public void Start() => SubmitTeamAndSendRequest();

    /// <summary>
    /// Once the race is about to start, the server ignores changes. So the request waits until
    /// the host's latest ones have arrived. Otherwise, the room could start another race.
    /// </summary>
    protected override bool CanBeSent => !LobbyManager.actionManager.hasUnconfirmedHostChange;

    protected override IEnumerable<object> CreateMessages() => [new ORDStartRaceGroup { groupID = GroupID }];

    protected override bool TryFinishOnReply(NetworkPacket packet)
    {
        ReadConfirmation<RSPStartRaceGroup>(packet);
        return true;
    }

    /// <summary>
    /// If the server asks for a login, the request to start the race ends. Once the host is
    /// back in the room, he sees who is still there, and can start the race again.
    /// </summary>
    protected override bool TryFinishWithoutLogin() => true;

    protected override void OnTimeout()
    {
        Stop();
        ReconnectToRoom();
    }
}

public sealed class PlayWithFriends_ReadyAction(MultiplayerClient client, PlayWithFriends_LobbyManager manager)
    : PlayWithFriends_ChoiceRequest(client, manager, MessageType.GROUP_command_Ready, MessageType.GROUP_response_Ready,
        maxAttempts: 5)
{
    private bool mIsReady;

    public void Start(bool ready)
    {
        mIsReady = ready;
        SubmitTeamAndSendRequest();
    }

    protected override IEnumerable<object> CreateMessages() =>
        [new ORDReadyPlayerGroup { groupID = GroupID, isPlayerReady = mIsReady, choiceID = ChoiceID }];

    protected override bool TryFinishOnReply(NetworkPacket packet)
    {
        if (!base.TryFinishOnReply(packet)) return false;
        End();
        return true;
    }

    protected override void OnTimeout()
    {
        Stop();
        End();
        ReconnectToRoom();
    }

    private void End()
    {
        LobbyManager.groupManager.SetForceClientReady(false, mIsReady);
        if (mIsReady)
            LobbyManager.listener?.OnClientReady();
        else
            LobbyManager.listener?.OnClientUnready();
    }
}
