/// <summary>Whether the player may do what he wants to do in the room.</summary>
public enum PWFActionStatus { Failed, HostOnlyAction, MemberOnlyAction, InvalidParameters, Success }

/// <summary>The room as its pages see it.</summary>
public interface IPWFLobbyManager
{
    PWFActionStatus SetRaceDetails(PWFRaceDetails? details);
    PWFActionStatus SetLobbyOptions(PWFLobbyOptions? options);
    PWFActionStatus KickGroupMember(string id);
    PWFActionStatus BanGroupMember(string id);
    PWFActionStatus StartRace();
    PWFActionStatus SetReady(bool ready);
    PWFGroupSlot[] GetGroupData();
    PWFRaceDetails GetRaceDetails();
    PWFLobbyOptions GetLobbyOptions();
    float GetRaceStartTimeRemainingNormalized();
    float GetRaceStartTimeRemainingSec();

    /// <summary>Everybody is ready, and there is somebody to race.</summary>
    bool CanStartRace();
    bool CanTryStartRace();
    void CheckLobbyStatus();

    /// <summary>Asks no more how things stand.</summary>
    void Stop();
}

/// <summary>What happens in the room.</summary>
public interface IPWFLobbyEvents
{
    void OnUIUpdateRequest();
    void OnNewChatMessage(PWFChatEntry line);
    void OnRaceDetailsUpdate(PWFRaceDetails details);
    void OnLobbyOptionsUpdate(PWFLobbyOptions options);
    void OnPlayerJoin(bool isClient, PWFGroupSlot slot);

    /// <param name="slot">None when the player's own stay has ended.</param>
    void OnPlayerLeft(bool isClient, PWFGroupSlot? slot);
    void OnClientReady();
    void OnClientUnready();

    /// <summary>It counts down.</summary>
    void OnRaceStart();

    /// <summary>It has counted down.</summary>
    void RaceStarted();
}

public interface IGroupLeaveActionHandler { void OnGroupLeaveComplete(); }

/// <summary>The room that the player is in, kept up to date by the server.</summary>
public sealed class PlayWithFriends_LobbyManager : IPWFLobbyManager, IPWFReconnectGroupHandler
{
    private const float Fade = .5f;

    private readonly PlayWithFriends mManager;
    private Action? mConfirmLeaving;

    public readonly PlayWithFriends_LobbyDataManager dataManager;
    public readonly PlayWithFriends_GroupManager groupManager;
    public readonly PlayWithFriends_StatusManager statusManager;
    public readonly PlayWithFriends_ChatManager chatManager;
    public readonly PlayWithFriends_ActionManager actionManager;
    public readonly PlayWithFriends_ReconnectManager reconnectManager;

    public PlayWithFriends_LobbyManager(MultiplayerClient client, PlayWithFriends inManager)
    {
        mManager = inManager;
        dataManager = new(this);
        groupManager = new(this);
        statusManager = new(client, this);
        chatManager = new(client, this);
        actionManager = new(client, this);
        reconnectManager = new(this);
    }

    public PlayWithFriends manager => mManager;
    public IPWFLobbyEvents? listener { get; private set; }

    private static UIManager? UI => UIManager.InstanceExists ? UIManager.instance : null;

    public IPWFLobbyManager SetupListener(IPWFLobbyEvents events)
    {
        listener = events;
        return this;
    }

    public void RemoveListener() => listener = null;

    /// <summary>From now on the server is asked every few seconds how things stand.</summary>
    public void Start() => statusManager.Start();
    public void Stop() => statusManager.Stop();

    /// <summary>Whoever is on his way into a room is neither sent out of this one any more, nor out by his own wish, nor led back.</summary>
    public void StopAll()
    {
        Stop();
        actionManager.Stop();
        groupManager.ForgetWishes();
        reconnectManager.Stop(false);
    }

    public void OnUpdate()
    {
        dataManager.OnUpdate();
        statusManager.OnUpdate();
        chatManager.OnUpdate();
        actionManager.OnUpdate();
        reconnectManager.OnUpdate();
    }

    public void OnMessageReceived(NetworkPacket packet)
    {
        statusManager.OnMessageReceived(packet);
        chatManager.OnMessageReceived(packet);
        actionManager.OnMessageReceived(packet);
    }

    public void Reset()
    {
        dataManager.Reset();
        groupManager.Reset();
        chatManager.Reset();
        StopAll();
        RemoveListener();
        TakeQuestionsBack();
    }

    // ---- What members and host do ----

    public PWFActionStatus SetRaceDetails(PWFRaceDetails? details)
    {
        if (details == null) return PWFActionStatus.InvalidParameters;
        if (!groupManager.IsPlayerHost()) return PWFActionStatus.HostOnlyAction;
        if (dataManager.SyncRaceDetails(details)) actionManager.raceDetailsAction.Start();
        return PWFActionStatus.Success;
    }

    public PWFActionStatus SetLobbyOptions(PWFLobbyOptions? options)
    {
        if (options == null) return PWFActionStatus.InvalidParameters;
        if (!groupManager.IsPlayerHost()) return PWFActionStatus.HostOnlyAction;
        if (dataManager.SyncLobbyOptions(options)) actionManager.lobbyOptionsAction.Start();
        return PWFActionStatus.Success;
    }

    public PWFActionStatus KickGroupMember(string id) => SendOut(id, actionManager.kickAction);
    public PWFActionStatus BanGroupMember(string id) => SendOut(id, actionManager.banAction);

    private PWFActionStatus SendOut(string id, PlayWithFriends_RemoveAction action)
    {
        if (!groupManager.IsPlayerInGroup(id)) return PWFActionStatus.InvalidParameters;
        if (!groupManager.IsPlayerHost()) return PWFActionStatus.HostOnlyAction;
        groupManager.KickPlayer(id);
        action.Start(id);
        listener?.OnUIUpdateRequest();
        return PWFActionStatus.Success;
    }

    public PWFActionStatus LeaveGroup(IGroupLeaveActionHandler? handler = null)
    {
        Stop();
        actionManager.leaveAction.Start(handler);
        return PWFActionStatus.Success;
    }

    public void AskToLeave(IGroupLeaveActionHandler? handler = null)
    {
        mConfirmLeaving = () =>
        {
            LeaveGroup(handler);
            TalkingToPlayfabDialogBox.ShowWhile(() => actionManager.leaveAction.IsRunning);
        };
        GenericConfirmationDialogBox.Ask(Texts.LeaveLobbyTitle, groupManager.GetPlayersCount() < 2 ? Texts.LeaveLobbyAlone : groupManager.IsPlayerHost() ? Texts.LeaveLobbyHost : Texts.LeaveLobbyGuest, Texts.Confirm, mConfirmLeaving);
    }

    /// <summary>Whoever still answered them without a room would wait for ever, or speak to nobody.</summary>
    private void TakeQuestionsBack()
    {
        foreach (var dialog in UI?.dialogBoxManager?.openDialogs.ToArray() ?? [])
            if (dialog is ChatDialogBox or KickPlayerDialogBox or FriendsInvitePlayersDialogBox or FriendsPlayersRequiredDialogBox
                or RaceStartDialogBox { playWithFriendsObject.ActiveSelf: true }
                || mConfirmLeaving != null && dialog is GenericConfirmationDialogBox question && question.OnConfirm == mConfirmLeaving) dialog.Hide();
        mConfirmLeaving = null;
    }

    public PWFActionStatus StartRace()
    {
        if (!groupManager.IsPlayerHost()) return PWFActionStatus.HostOnlyAction;
        if (!groupManager.AreAllPlayersReady()) return PWFActionStatus.Failed;
        actionManager.startRaceAction.Start();
        return PWFActionStatus.Success;
    }

    public PWFActionStatus SetReady(bool ready)
    {
        if (groupManager.IsPlayerHost()) return PWFActionStatus.MemberOnlyAction;
        groupManager.SetForceClientReady(true, ready);
        actionManager.readyAction.Start(ready);
        listener?.OnUIUpdateRequest();
        return PWFActionStatus.Success;
    }

    public bool CanStartRace() => CanTryStartRace()
        && (groupManager.HasEnoughPlayersToStartRace() || Game.instance.vipManager.GetVIPStatus() == Career.VIPStatus.GoldVIP);

    public bool CanTryStartRace() => groupManager.IsPlayerHost() && groupManager.AreAllPlayersReady();

    public PWFGroupSlot[] GetGroupData() => groupManager.GetSlots_Cloned();
    public PWFRaceDetails GetRaceDetails() => dataManager.GetRaceDetails().GetRaceDetails_Cloned();
    public PWFLobbyOptions GetLobbyOptions() => dataManager.GetLobbyOptions_Cloned();
    public float GetRaceStartTimeRemainingNormalized() => dataManager.GetRaceStartTimeRemainingNormalized();
    public float GetRaceStartTimeRemainingSec() => dataManager.GetRaceStartTimeRemainingSec();
    public void CheckLobbyStatus() => dataManager.CheckLobbyStatus();

    // ---- Sent out ----

    internal void OnRemoved(bool forGood) => End(forGood ? Texts.BannedInfo : Texts.KickedInfo, forGood ? Texts.BannedTitle : Texts.KickedTitle);

    private void End(string why, string title)
    {
        mManager.Reset();
        CloseCoveringDialogs();
        GenericConfirmationDialogBox.Tell(title, why, Texts.Ok, GoHome);
    }

    private static void GoHome()
    {
        if (UI?.currentScreen is HomeScreen) UI.RefreshCurrentPage();
        else if (UI?.currentScreen is LobbyScreen or PlayWithFriendsTrackSetupScreen) UI.ChangeScreenFull(UIScreenType.HomeScreen, UIManager.ScreenTransition.Fade, Fade);
    }

    private static void CloseCoveringDialogs()
    {
        if (UI?.currentScreen is not LobbyScreen) return;
        foreach (var dialog in UI.dialogBoxManager?.openDialogs.ToArray() ?? [])
            if (dialog is LeaderboardPlayerDialogBox or TrackInfoDialogBox) dialog.Hide();
    }

    // ---- The line is lost ----

    internal void Reconnect()
    {
        if (mManager.mIsPlayerInLobby) reconnectManager.Reconnect(this);
    }

    private static FriendsLobbyReconnectDialogBox? Notice => UI?.dialogBoxManager?.GetDialog<FriendsLobbyReconnectDialogBox>();

    public void OnClientReconnectAttemptStart()
    {
        CloseCoveringDialogs();
        Notice?.Show();
    }

    public void OnClientLobbyReconnectError(PlayWithFriendsError error)
    {
        if (error is not (PlayWithFriendsError.Join_Failed_GroupNotFound or PlayWithFriendsError.Join_Failed_Banned))
        {
            Notice?.DisplayError(error);
            // A service that was updated meanwhile lets nobody back who hasn't logged in anew.
            MatchStage.TellLogout();
            return;
        }
        // Asking on would count as guessing codes, and close other rooms to him.
        Notice?.Hide();
        MultiplayerClient.instance.reconnect.ResetGroupReconnectPlayerFlag(null);
        End(ServerMaintenanceDialogBox.WhyNotBack(error), Texts.JoinFailedTitle);
    }

    public void OnClientLobbyReconnectSuccess(RSPJoinGroupStatus status)
    {
        Notice?.Hide();
        Start();
        if (UI?.currentScreen is HomeScreen) UI.RefreshCurrentPage();
    }

    public void OnClientLobbyReconnectCancelled()
    {
        mManager.Reset(isHeard: false);
        GoHome();
    }
}

/// <summary>Asks the server every five seconds how things stand in the room. Whoever hears nothing five times looks for it anew.</summary>
public sealed class PlayWithFriends_StatusManager : MatchStage
{
    private readonly PlayWithFriends_LobbyManager mManager;
    private readonly MultiplayerMessageLoop mPingLoop;

    /// <summary>By the server's clock: when the room was as it is known here.</summary>
    private long mNewest;

    public PlayWithFriends_StatusManager(MultiplayerClient client, PlayWithFriends_LobbyManager inManager) : base(client)
    {
        mManager = inManager;
        mPingLoop = Loop(new()
        {
            clientMessageType = MessageType.GROUP_PING,
            serverMessageTypes = [MessageType.GROUP_response_GroupData, MessageType.GROUP_response_Banned, MessageType.GROUP_response_Kicked, MessageType.HUB_response_RequestAuth],
            sendMessageHandler = type => Network.SendMessage(type, NetworkMessage.Of(new PINGGroup
            {
                groupID = mManager.manager.dataManager.GetGroupID(), lastChatUpdateTimeMS = mManager.chatManager.lastChatUpdateTimeMS,
            })),
            receivedMessageHandler = OnReceivedMessageHandler,
            timeoutHandler = Reconnect,
        });
    }

    public void Start()
    {
        mNewest = 0;
        mPingLoop.Start();
    }

    public void Stop() => mPingLoop.Stop();

    private void Reconnect()
    {
        Stop();
        mManager.Reconnect();
    }

    private bool OnReceivedMessageHandler(NetworkPacket packet, MessageType type)
    {
        switch (type)
        {
            case MessageType.GROUP_response_GroupData:
                var room = packet.ReadBody<RSPGroupData>();
                // Packets overtake each other: what comes late calls off no race.
                if (room.serverTimeUTCMS < mNewest) break;
                mNewest = room.serverTimeUTCMS;
                mManager.dataManager.Sync(room);
                mManager.groupManager.SyncPlayers(room, () => mManager.listener?.OnUIUpdateRequest());
                break;
            case MessageType.HUB_response_RequestAuth:
                if (ServerLogin.ObeysRequest()) Reconnect();
                break;
            default: mManager.OnRemoved(type == MessageType.GROUP_response_Banned); break;
        }
        return true;
    }
}
