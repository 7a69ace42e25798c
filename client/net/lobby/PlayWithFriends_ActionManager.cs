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

    public PlayWithFriends_ActionManager(MultiplayerClient client, PlayWithFriends_LobbyManager inManager)
    {
        lobbyManager = inManager;
        (raceDetailsAction, lobbyOptionsAction) = (new(client, inManager), new(client, inManager));
        (banAction, kickAction, leaveAction) = (new(client, inManager), new(client, inManager), new(client, inManager));
        (startRaceAction, readyAction) = (new(client, inManager), new(client, inManager));
    }

    private IEnumerable<PlayWithFriends_Action> Actions => [raceDetailsAction, lobbyOptionsAction, banAction, kickAction, leaveAction, startRaceAction, readyAction];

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

public abstract class PlayWithFriends_Action : MatchStage
{
    private readonly MultiplayerMessageLoop mLoop;
    private bool mIsWanted;

    protected PlayWithFriends_LobbyManager Manager { get; }
    protected long Room => Manager.manager.dataManager.GetGroupID();

    /// <param name="timeout">After how many attempts without a reply the request ends; 0 for no limit.</param>
    protected PlayWithFriends_Action(MultiplayerClient client, PlayWithFriends_LobbyManager manager, MessageType command, MessageType reply, float every = 2, int timeout = 0) : base(client)
    {
        Manager = manager;
        mLoop = Loop(new()
        {
            mode = MultiplayerLoopMode.UntilReceived, clientMessageType = command, serverMessageTypes = [reply, MessageType.HUB_response_RequestAuth],
            sendMessageIntervalSeconds = every, timeoutMessageMaxCounter = timeout, timeoutHandler = OnTimeout,
            // A server that was restarted and has lost the room only ever asks for a login. That counts as a reply, so there is a time limit, too.
            timeoutMaxTimeSec = timeout > 0 ? (timeout + 1) * every : 0,
            sendMessageHandler = type =>
            {
                foreach (var body in Orders()) Network.SendMessage(type, NetworkMessage.Of(body));
                return true;
            },
            receivedMessageHandler = (packet, type) => type == MessageType.HUB_response_RequestAuth ? OnRequestAuth() : OnReply(packet),
        });
    }

    /// <summary>Creates the messages to send. Called for each attempt, so that the player's latest choice is sent.</summary>
    protected abstract IEnumerable<object> Orders();

    /// <returns>Whether the request is finished.</returns>
    protected virtual bool OnReply(NetworkPacket packet) => true;

    /// <summary>
    /// Called when the server asks for a login; returns whether that ends the request.
    /// Usually it doesn't: the player is led back into the room, and still wants the same.
    /// </summary>
    protected virtual bool OnRequestAuth() => false;
    protected virtual void OnTimeout() { }

    /// <summary>Whether the server hasn't answered the request yet.</summary>
    public bool IsOnItsWay => mLoop.isRunning;

    /// <summary>Whether the request isn't answered yet, or has to wait until the player's team has been submitted.</summary>
    public bool IsRunning => IsOnItsWay || Client.submission.isRunning;
    protected void Begin() => mLoop.Start();

    public virtual void Stop()
    {
        mIsWanted = false;
        mLoop.Stop();
    }

    /// <summary>Submits the player's team before the request, because the race is run with the team that the backend knows.</summary>
    protected void BeginWithTeam()
    {
        mIsWanted = true;
        if (!Client.submission.Run(MultiplayerSubmission.State.DeckSubmission, () => { if (mIsWanted) Begin(); })) Begin();
    }
}

/// <summary>Sends the host's choice for the next race.</summary>
public abstract class PlayWithFriends_ChoiceAction(MultiplayerClient client, PlayWithFriends_LobbyManager manager, MessageType command, MessageType reply)
    : PlayWithFriends_Action(client, manager, command, reply)
{
    /// <summary>How many choices the host has replaced before the server answered. The next replies may belong to them.</summary>
    private int mReplaced;

    public void Start()
    {
        mReplaced = IsOnItsWay ? mReplaced + 1 : 0;
        Begin();
    }

    protected override bool OnReply(NetworkPacket packet) => mReplaced-- <= 0;
}

public sealed class PlayWithFriends_RaceDetailsAction(MultiplayerClient client, PlayWithFriends_LobbyManager manager)
    : PlayWithFriends_ChoiceAction(client, manager, MessageType.GROUP_command_RaceDetails, MessageType.GROUP_response_RaceDetails)
{
    protected override IEnumerable<object> Orders() => [new ORDRaceDetailsGroup { groupID = Room, raceDetails = Manager.GetRaceDetails() }];
}

public sealed class PlayWithFriends_LobbyOptionsAction(MultiplayerClient client, PlayWithFriends_LobbyManager manager)
    : PlayWithFriends_ChoiceAction(client, manager, MessageType.GROUP_command_LobbyOptions, MessageType.GROUP_response_LobbyOptions)
{
    protected override IEnumerable<object> Orders() => [new ORDLobbyOptionsGroup { groupID = Room, options = Manager.GetLobbyOptions() }];
}

/// <summary>Removes members from the room, several at once if the host is quick.</summary>
public abstract class PlayWithFriends_RemoveAction(MultiplayerClient client, PlayWithFriends_LobbyManager manager, MessageType command, MessageType reply)
    : PlayWithFriends_Action(client, manager, command, reply)
{
    protected List<string> mTargets { get; } = [];

    public void Start(string id)
    {
        if (!mTargets.Contains(id)) mTargets.Add(id);
        Begin();
    }

    /// <summary>Ends the request. Members who haven't been removed by then stay in the room.</summary>
    public override void Stop()
    {
        base.Stop();
        mTargets.Clear();
    }

    protected bool OnRemoved(string id)
    {
        mTargets.Remove(id);
        return mTargets.Count == 0;
    }
}

public sealed class PlayWithFriends_BanAction(MultiplayerClient client, PlayWithFriends_LobbyManager manager)
    : PlayWithFriends_RemoveAction(client, manager, MessageType.GROUP_command_BanMember, MessageType.GROUP_response_BanMember)
{
    protected override IEnumerable<object> Orders() => [.. mTargets.Select(id => new ORDBanGroupMember { groupID = Room, playerPlayfabID = id })];
    protected override bool OnReply(NetworkPacket packet) => OnRemoved(packet.ReadBody<RSPBanGroupMember>().playerPlayfabID);
}

public sealed class PlayWithFriends_KickAction(MultiplayerClient client, PlayWithFriends_LobbyManager manager)
    : PlayWithFriends_RemoveAction(client, manager, MessageType.GROUP_command_KickMember, MessageType.GROUP_response_KickMember)
{
    protected override IEnumerable<object> Orders() => [.. mTargets.Select(id => new ORDKickGroupMember { groupID = Room, playerPlayfabID = id })];
    protected override bool OnReply(NetworkPacket packet) => OnRemoved(packet.ReadBody<RSPKickGroupMember>().playerPlayfabID);
}

/// <summary>Leaves the room, whether the server answers or not.</summary>
public sealed class PlayWithFriends_LeaveAction(MultiplayerClient client, PlayWithFriends_LobbyManager manager)
    : PlayWithFriends_Action(client, manager, MessageType.GROUP_command_LeaveLobby, MessageType.GROUP_response_LeaveLobby, 1, 2)
{
    private IGroupLeaveActionHandler? mActionHandler;

    public void Start(IGroupLeaveActionHandler? handler)
    {
        mActionHandler = handler;
        Begin();
    }

    protected override IEnumerable<object> Orders() => [new ORDLeaveGroupLobby { groupID = Room }];

    protected override bool OnReply(NetworkPacket packet)
    {
        Leave();
        return true;
    }

    protected override bool OnRequestAuth()
    {
        Leave(isHeard: false);
        return true;
    }

    protected override void OnTimeout() => Leave(isHeard: false);

    private void Leave(bool isHeard = true)
    {
        var (events, handler) = (Manager.listener, mActionHandler);
        mActionHandler = null;
        Manager.manager.Reset(isHeard);
        events?.OnPlayerLeft(true, null);
        handler?.OnGroupLeaveComplete();
    }
}

public sealed class PlayWithFriends_StartRaceAction(MultiplayerClient client, PlayWithFriends_LobbyManager manager)
    : PlayWithFriends_Action(client, manager, MessageType.GROUP_command_StartRace, MessageType.GROUP_response_StartRace, timeout: 5)
{
    public void Start() => BeginWithTeam();
    protected override IEnumerable<object> Orders() => [new ORDStartRaceGroup { groupID = Room }];

    /// <summary>A login ends the request: once the host is back in the room, he sees who else is there, and starts the race himself.</summary>
    protected override bool OnRequestAuth() => true;
    protected override void OnTimeout() => Stop();
}

public sealed class PlayWithFriends_ReadyAction(MultiplayerClient client, PlayWithFriends_LobbyManager manager)
    : PlayWithFriends_Action(client, manager, MessageType.GROUP_command_Ready, MessageType.GROUP_response_Ready, timeout: 5)
{
    private bool mIsReady;

    public void Start(bool ready)
    {
        mIsReady = ready;
        BeginWithTeam();
    }

    protected override IEnumerable<object> Orders() => [new ORDReadyPlayerGroup { groupID = Room, isPlayerReady = mIsReady }];

    protected override bool OnReply(NetworkPacket packet)
    {
        End();
        return true;
    }

    protected override void OnTimeout()
    {
        Stop();
        End();
    }

    private void End()
    {
        Manager.groupManager.SetForceClientReady(false, mIsReady);
        if (mIsReady) Manager.listener?.OnClientReady();
        else Manager.listener?.OnClientUnready();
    }
}
