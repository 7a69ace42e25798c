/// <summary>Whether a player's action in the room was accepted, or why it was refused.</summary>
public enum PWFActionStatus { Failed, HostOnlyAction, MemberOnlyAction, InvalidParameters, Success }

/// <summary>The functions of the room that its pages use.</summary>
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

    /// <summary>
    /// Whether the host can start the race: everybody is ready, and there are enough players or he may race alone.
    /// </summary>
    bool CanStartRace();

    bool CanTryStartRace();
    void CheckLobbyStatus();

    /// <summary>Stops asking the server for the state of the room.</summary>
    void Stop();
}

/// <summary>
/// Implemented by the page of a room, which is notified when players join or leave, chat, or start the race.
/// </summary>
public interface IPWFLobbyEvents
{
    void OnUIUpdateRequest();
    void OnNewChatMessage(PWFChatEntry chatEntry);
    void OnRaceDetailsUpdate(PWFRaceDetails details);
    void OnLobbyOptionsUpdate(PWFLobbyOptions options);
    void OnPlayerJoin(bool isClient, PWFGroupSlot slot);

    /// <param name="isClient">Whether it was the player of this game who left the room.</param>
    /// <param name="slot">The slot that the player had. Null if the player of this game chose to leave.</param>
    void OnPlayerLeft(bool isClient, PWFGroupSlot? slot);

    void OnClientReady();
    void OnClientUnready();

    /// <summary>
    /// Called when the race has been started and its countdown begins.
    /// <see cref="RaceStarted"/> is called when the countdown is over.
    /// </summary>
    void OnRaceStart();

    /// <summary>Called when the countdown to the race is over.</summary>
    void RaceStarted();
}

public interface IGroupLeaveActionHandler
{
    void OnGroupLeaveComplete();
}

/// <summary>The room that the player is in, kept up to date by the server.</summary>
public sealed class PlayWithFriends_LobbyManager : IPWFLobbyManager, IPWFReconnectGroupHandler
{
    private const float Fade = .5f;

    private readonly PlayWithFriends mManager;
    private Action? mOnLeavingConfirmed;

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

    /// <summary>Starts asking the server for the state of the room every few seconds.</summary>
    public void Start() => statusManager.Start();

    public void Stop() => statusManager.Stop();

    /// <summary>
    /// Stops all requests about this room. Otherwise, they could still disturb a player who is
    /// already on his way into another room, for example by taking him back into this one.
    /// </summary>
    public void StopAll()
    {
        Stop();
        actionManager.Stop();
        groupManager.RevertToServerState();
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
        CloseRoomDialogs();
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

    private PWFActionStatus SendOut(string id, PlayWithFriends_RemoveMemberRequest action)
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

    public void AskToConfirmLeaving(IGroupLeaveActionHandler? handler = null)
    {
        mOnLeavingConfirmed = () =>
        {
            LeaveGroup(handler);
            TalkingToPlayfabDialogBox.ShowWhile(() => actionManager.leaveAction.IsRunning);
        };
        var question = groupManager.GetPlayersCount() < 2 ? Texts.LeaveLobbyAlone
            : groupManager.IsPlayerHost() ? Texts.LeaveLobbyHost
            : Texts.LeaveLobbyGuest;
        GenericConfirmationDialogBox.Confirm(Texts.LeaveLobbyTitle, question, Texts.Confirm, mOnLeavingConfirmed);
    }

    /// <summary>
    /// Closes dialogs that only make sense in the room. If the player still
    /// answered one, he would wait for ever, or his answer would reach nobody.
    /// </summary>
    private void CloseRoomDialogs()
    {
        foreach (var dialog in UI?.dialogBoxManager?.openDialogs.ToArray() ?? [])
            if (dialog is ChatDialogBox or KickPlayerDialogBox or FriendsInvitePlayersDialogBox
                    or FriendsPlayersRequiredDialogBox
                    or RaceStartDialogBox { playWithFriendsObject.IsSelfActive: true }
                || (mOnLeavingConfirmed != null && dialog is GenericConfirmationDialogBox confirmationDialog
                    && confirmationDialog.OnConfirm == mOnLeavingConfirmed))
                dialog.Hide();
        mOnLeavingConfirmed = null;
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
        && (groupManager.HasEnoughPlayersToStartRace()
            || Game.instance.vipManager.GetVIPStatus() == Career.VIPStatus.GoldVIP);

    public bool CanTryStartRace() => groupManager.IsPlayerHost() && groupManager.AreAllPlayersReady();

    public PWFGroupSlot[] GetGroupData() => groupManager.GetSlots_Cloned();
    public PWFRaceDetails GetRaceDetails() => dataManager.GetRaceDetails().GetRaceDetails_Cloned();
    public PWFLobbyOptions GetLobbyOptions() => dataManager.GetLobbyOptions_Cloned();
    public float GetRaceStartTimeRemainingNormalized() => dataManager.GetRaceStartTimeRemainingNormalized();
    public float GetRaceStartTimeRemainingSec() => dataManager.GetRaceStartTimeRemainingSec();
    public void CheckLobbyStatus() => dataManager.CheckLobbyStatus();

    // ---- Removed from the room ----

    internal void OnOwnPlayerRemoved(bool isBanned) => End(isBanned ? Texts.BannedInfo : Texts.KickedInfo,
        isBanned ? Texts.BannedTitle : Texts.KickedTitle);

    private void End(string reason, string title)
    {
        mManager.Reset();
        CloseDialogsAboveLobby();
        GenericConfirmationDialogBox.ShowMessage(title, reason, Texts.Ok, ShowHomeScreen);
    }

    private static void ShowHomeScreen()
    {
        if (UI?.currentScreen is HomeScreen)
            UI.RefreshCurrentPage();
        else if (UI?.currentScreen is LobbyScreen or PlayWithFriendsTrackSetupScreen)
            UI.ChangeScreenFull(UIScreenType.HomeScreen, UIManager.ScreenTransition.Fade, Fade);
    }

    private static void CloseDialogsAboveLobby()
    {
        if (UI?.currentScreen is not LobbyScreen) return;
        foreach (var dialog in UI.dialogBoxManager?.openDialogs.ToArray() ?? [])
            if (dialog is LeaderboardPlayerDialogBox or TrackInfoDialogBox)
                dialog.Hide();
    }

    // ---- The connection is lost ----

    internal void Reconnect()
    {
        if (mManager.mIsPlayerInLobby) reconnectManager.Reconnect(this);
    }

    private static FriendsLobbyReconnectDialogBox? ReconnectDialog =>
        UI?.dialogBoxManager?.GetDialog<FriendsLobbyReconnectDialogBox>();

    public void OnClientReconnectAttemptStart()
    {
        CloseDialogsAboveLobby();
        ReconnectDialog?.Show();
    }

    public void OnClientLobbyReconnectError(PlayWithFriendsError error)
    {
        if (error is not (PlayWithFriendsError.Join_Failed_GroupNotFound or PlayWithFriendsError.Join_Failed_Banned))
        {
            ReconnectDialog?.DisplayError(error);
            // Check whether the player is still logged in. If not, for example because the service
            // was updated, a message tells him to log in again before he returns to the room.
            MatchServerRequester.TellPlayerIfLoggedOut();
            return;
        }
        // Stop trying to reconnect. Further attempts would count as guessing
        // codes, and the server would refuse the player other rooms, too.
        ReconnectDialog?.Hide();
        MultiplayerClient.instance.reconnect.ResetGroupReconnectPlayerFlag(null);
        End(ServerMaintenanceDialogBox.GetReconnectErrorText(error), Texts.JoinFailedTitle);
    }

    public void OnClientLobbyReconnectSuccess(RSPJoinGroupStatus status)
    {
        ReconnectDialog?.Hide();
        Start();
        if (UI?.currentScreen is HomeScreen) UI.RefreshCurrentPage();
    }

    public void OnClientLobbyReconnectCancelled()
    {
        mManager.Reset(isLeavingKnownToServer: false);
        ShowHomeScreen();
    }
}

/// <summary>
/// Asks the server every five seconds for the state of the room. After
/// five attempts without a reply, the game reconnects to the room.
/// </summary>
public sealed class PlayWithFriends_StatusManager : MatchServerRequester
{
    private readonly PlayWithFriends_LobbyManager mManager;
    private readonly MultiplayerMessageLoop mPingLoop;

    /// <summary>
    /// The time of the newest known state of the room, or of a later reply to the player's requests,
    /// in milliseconds by the server's clock. Older states that arrive late are ignored.
    /// </summary>
    private long mNewestStateTimeMS;

    public PlayWithFriends_StatusManager(MultiplayerClient client, PlayWithFriends_LobbyManager inManager) :
        base(client)
    {
        mManager = inManager;
        mPingLoop = Loop(new()
        {
            clientMessageType = MessageType.GROUP_PING,
            serverMessageTypes =
            [
                MessageType.GROUP_response_GroupData, MessageType.GROUP_response_Banned,
                MessageType.GROUP_response_Kicked, MessageType.HUB_response_RequestAuth
            ],
            sendMessageHandler = type => Network.SendMessage(type, NetworkMessage.FromBody(new PINGGroup
            {
                groupID = mManager.manager.dataManager.GetGroupID(),
                lastChatUpdateTimeMS = mManager.chatManager.lastChatUpdateTimeMS,
            })),
            receivedMessageHandler = OnReceivedMessageHandler,
            timeoutHandler = Reconnect,
        });
    }

    /// <param name="serverTimeMS">The time of the state of the room with which the server has let the player in.</param>
    public void OnRoomEntered(long serverTimeMS) => mNewestStateTimeMS = serverTimeMS;

    public void IgnoreStatesBefore(long serverTimeMS) =>
        mNewestStateTimeMS = Math.Max(mNewestStateTimeMS, serverTimeMS);

    public void Start() => mPingLoop.Start();
    public void Stop() => mPingLoop.Stop();

    /// <summary>Call when the server doesn't respond. Asks for the room's state again once it is found.</summary>
    public void Reconnect()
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
                // Ignore an outdated state of the room, because it could cancel a race that has
                // been started since. Packets can arrive in the wrong order.
                if (room.serverTimeUTCMS < mNewestStateTimeMS) break;
                mNewestStateTimeMS = room.serverTimeUTCMS;
                mManager.dataManager.Sync(room);
                mManager.groupManager.SyncPlayers(room, () => mManager.listener?.OnUIUpdateRequest());
                break;
            case MessageType.HUB_response_RequestAuth:
                if (ServerLogin.TryBeginRelogin()) Reconnect();
                break;
            case MessageType.GROUP_response_Banned or MessageType.GROUP_response_Kicked:
                mManager.OnOwnPlayerRemoved(type == MessageType.GROUP_response_Banned);
                break;
        }
        return true;
    }
}
