/// <summary>Shown while the player joins a friend's room, or returns to his own after the game was closed.</summary>
public class RaceWithFriendsLoadingScreen : UIScreen, IPWFJoinGroupHandler
{
    public const float errorMaxDisplayTimeSec = 5;
    private const float Fade = 1.5f;

    public Label errorLabel;
    private Label mJoinStepLabel = null!;
    private ValueBar mProgressBar = null!;
    private bool mInError;
    private float mErrorTimerSec;

    /// <summary>
    /// The code of the room that the player was in when he followed a link to another room; empty if he was in none. He
    /// stays in his old room until the new one lets him in.
    /// </summary>
    private string mPreviousRoomCode = "";

    private static PlayWithFriends FriendsLobby => PlayWithFriends.instance;

    protected override void Layout(UIBuilder ui) => ui.LayoutLoadingPage(page =>
    {
        navBarSettings = new() { showTopBar = false };
        page.Ui.Icon("friends", 96, TextColour.Soft).Centre(96, 96, 0, -70);
        page.Ui.Text(out _, Texts.RaceWithFriends, TextStyles.Title, alignment: Align.Centre)
            .Anchor(0, .5f, 1, .5f, 44, -30, 24, 24);
        page.Ui.Text(out errorLabel, "", TextStyles.Text, alignment: Align.Centre)
            .Anchor(0, .5f, 1, .5f, 50, -84, 24, 24).Hidden();
        errorLabel.Wrap = true;
        page.ProgressBar(out mJoinStepLabel, out mProgressBar);
    });

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        mJoinStepLabel.SetLocalisedText(Texts.FindingRoom);
        if (!App.IsActive()) return;
        // Closes all dialogs. Some may be open, because the player can follow a friend's link at any time.
        UIManager.instance.dialogBoxManager.CloseAll();
        mPreviousRoomCode = PlayWithFriends.IsPlayerInLobby() ? FriendsLobby.dataManager.GetUniqueCode() : "";
        // Ignore all further updates from the previous room. If it
        // removed the player now, he would wait on this page for ever.
        FriendsLobby.lobbyManager.StopAll();
        EmbeddedMatchServer.Open();
        MultiplayerClient.instance.data.SetGameMode(GameModes.PlayWithFriends);
        MultiplayerClient.instance.StartData();
        JoinRoom(MultiplayerClient.instance.reconnect.GetGroupReconnectData()?.groupCode ?? "");
    }

    private void JoinRoom(string code)
    {
        mInError = false;
        mErrorTimerSec = 0;
        mProgressBar.Value = 0;
        errorLabel.SetActive(false);
        GameUtility.SetActive([mJoinStepLabel.Node, mProgressBar.Node], true);
        FriendsLobby.loginManager.Stop();
        if (!FriendsLobby.loginManager.JoinGroup(this, code, true) && !mInError)
            DisplayError(PlayWithFriendsError.Join_Failed_Client_ResolveTimeout);
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        mProgressBar.Value = Math.Min(.9f, mProgressBar.Value + Clock.RealDelta / 8);
        if (!mInError || (mErrorTimerSec += Clock.RealDelta) < errorMaxDisplayTimeSec) return;
        if (mPreviousRoomCode.Length > 0)
        {
            (var previousRoomCode, mPreviousRoomCode) = (mPreviousRoomCode, "");
            JoinRoom(previousRoomCode);
            return;
        }
        mInError = false;
        mErrorTimerSec = 0;
        // If he still was in a room, its server doesn't know yet that he has given up returning to it.
        FriendsLobby.Reset(isLeavingKnownToServer: !FriendsLobby.mIsPlayerInLobby);
        MultiplayerClient.instance.reconnect.ResetGroupReconnectPlayerFlag(ReturnToRaceOrHome);
    }

    /// <summary>Takes the player back to a race that is still running, or else to the home screen.</summary>
    private static void ReturnToRaceOrHome()
    {
        if (MultiplayerClient.instance.reconnect.TryTriggerNormalReconnect()) return;
        // The room's race may have begun with his cars since his game was started. He can return to it then.
        Game.instance.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType
            .UnfinishedRace);
        MultiplayerManager.GoToFrontend();
    }

    private void DisplayError(PlayWithFriendsError error)
    {
        errorLabel.SetLocalisedText(ServerMaintenanceDialogBox.GetReconnectErrorText(error));
        errorLabel.SetActive(true);
        GameUtility.SetActive([mJoinStepLabel.Node, mProgressBar.Node], false);
        mInError = true;
        mErrorTimerSec = 0;
    }

    public void OnJoinGroup_Complete(RSPJoinGroup reply)
    {
        switch (reply.response)
        {
            case RSPJoinGroupStatus.InGroup_InRace:
                Game.instance.stateManager.SetState(EGameState.MultiplayerMatchmaking,
                    GameStateManager.StateChangeType.NoScreenChange);
                break;
            case < RSPJoinGroupStatus.InGroup_InRace:
                if (Game.instance.stateManager.currentState is FrontendState)
                    UIManager.instance.ChangeScreenFull(UIScreenType.LobbyScreen, UIManager.ScreenTransition.Fade,
                        Fade);
                else
                    MultiplayerManager.GoToFrontend();
                break;
            default:
                DisplayError(LobbyErrors.GetLobbyError(reply.response));
                break;
        }
    }

    public void OnJoinGroup_AuthError(ServerLoginErrorStatus error) => DisplayError(LobbyErrors.GetLobbyError(error));
    public void OnJoinGroup_AuthFailed(RSPAuthSuccessStatus status) { }

    public void OnJoinGroup_AuthLoginQueue(bool inQueue, int queuePosition, IPWFLoginManagerActions actions) =>
        HighActivityDialogBox.ShowWhileInQueue(inQueue, () =>
        {
            actions.Stop();
            MultiplayerManager.GoToFrontend();
        });
}
