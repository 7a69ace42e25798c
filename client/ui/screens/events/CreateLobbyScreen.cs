using System.Diagnostics;
using Career;
using SkiaSharp;

/// <summary>
/// Two ways to race with friends: open a room, or enter one by its
/// code. Friends who have invited the player come first in the list.
/// </summary>
public class CreateLobbyScreen : UIScreen, IPWFCreateGroupHandler, IPWFJoinGroupHandler
{
    public const int RoomCodeLength = PlayWithFriends_CodeResolver.uniqueCodeLength;
    private const float Fade = 1.5f;

    public Button createLobbyButton, joinLobbyButton, pasteButton, showProfileToOthersButton, inviteFriendsButton;

    /// <summary>Opens a second window, for a friend who plays on the same machine.</summary>
    public Button openSecondPlayerWindowButton;
    public TextInput lobbyCodeInput;
    public Label invalidCodeLabel, referralText;
    public FriendsListAdapter friendsList;
    public CarShowcase stage;
    private RoomCodeGraphic mCodeBoxes = null!;
    private Label mLobbyOnThisComputerNote = null!, mNoFriendsLabel = null!;
    private Node mProfileVisibilityPanel = null!, mFriendsPanel = null!;
    private Action? mPostAction;
    private Process? mSecondPlayerWindowProcess;
    private List<FriendData> mFriendsData = [];
    private bool mWasGameWindowFocused = true;

    /// <summary>The friend whose invitation the player has accepted; null if he has entered a code.</summary>
    private FriendData? mInvitingFriend;

    private static PlayWithFriends FriendsLobby => PlayWithFriends.instance;

    /// <summary>
    /// Whether the player hasn't linked his profile yet. Until he does, he and his friends don't see each other.
    /// </summary>
    private static bool CanLinkFacebook => Game.instance.retentionRewards.facebookRewards.canLink;

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        screenName = Texts.RaceWithFriends;
        navBarSettings = new()
        {
            showContinueButton = false, showCalendarButton = false, showMoney = false, showTokens = false,
            showStoreButton = false
        };
        page.Ui.Add(out stage).Fill();
        page.Ui.Put<Graphic>("Shade", out var backgroundGradient).AlongBottom(340);
        backgroundGradient.CatchesTouches = false;
        backgroundGradient.Painter = static (canvas, rect) => canvas.Fill(rect,
            ShapeUtility.Down(rect, Theme.DarkestNavy.Alpha(0), Theme.DarkestNavy.Alpha(.8f)));
        page.Ui.Column(newLobbyColumn =>
        {
            newLobbyColumn.Title(Texts.GridOfYourOwn);
            newLobbyColumn.Text(out _, Texts.GridOfYourOwnInfo, TextStyles.Large);
            newLobbyColumn.Small(out mLobbyOnThisComputerNote);
            newLobbyColumn.Space(8);
            newLobbyColumn.Row(row =>
            {
                row.MainButton(out createLobbyButton, Texts.OpenRoom).MinSize(260);
                row.Button(out openSecondPlayerWindowButton, Texts.SecondWindow).MinSize(200);
            }, 16).Height(56);
        }, 4, Align.End).BottomLeft(48, 32, 700, 170);
        page.Ui.Box(panel =>
        {
            panel.Heading(Texts.HaveCode).At(24, 20, 300, 26);
            panel.Button(out pasteButton, Texts.PasteCode, kind: ButtonKind.Borderless).Right(16, 14, 110, 40);
            panel.Input(out lobbyCodeInput, "", RoomCodeLength).AlongTop(64, 60, 24, 24);
            lobbyCodeInput.TypedTextLabel!.Color = SKColors.Transparent;
            lobbyCodeInput.HasFixedCaret = true;
            panel.Put("Code", out mCodeBoxes).AlongTop(64, 60, 24, 24);
            panel.Small(out invalidCodeLabel, Texts.JoinInvalidCode).AlongTop(18, 128, 24, 24).Hidden();
            panel.Button(out joinLobbyButton, Texts.JoinRoom).AlongTop(48, 136, 24, 24);
            panel.Line().AlongTop(1, 204, 24, 24);
            panel.Heading(Texts.BoardFriends).At(24, 220, 384, 26);
            panel.Column(linkProfileColumn =>
            {
                linkProfileColumn.Body(Texts.FriendsSeeEachOther, TextColour.Bone);
                linkProfileColumn.Body(Texts.LinkProfileInfo);
                linkProfileColumn.Space(4);
                linkProfileColumn.Row(row => row.Button(out showProfileToOthersButton, Texts.BeSeen).MinSize(160))
                    .Height(48);
            }, 8).Fill(24, 256, 24, 84).GetNode(out mProfileVisibilityPanel);
            panel.Box(friendsBox =>
            {
                friendsBox.Add(out friendsList).Fill();
                friendsBox.Body(out mNoFriendsLabel, Texts.FriendsComeBy).Fill(0, 8);
            }).Fill(24, 254, 24, 84).GetNode(out mFriendsPanel);
            panel.Button(out inviteFriendsButton, Texts.InviteFriends, "friends", ButtonKind.Outlined)
                .BottomLeft(24, 20, 204, 48);
            panel.Small(out referralText).BottomRight(24, 26, 160, 36);
            referralText.Wrap = true;
            referralText.MaxLines = 2;
            referralText.Horizontal = Align.End;
        }, "Join").AlongRight(432, 24, 88, 24).On(Surface.Panel);
    });

    public override void OnStart()
    {
        base.OnStart();
        stage.Prepare(this);
        lobbyCodeInput.FilterCharacter = static (_, _, typedCharacter) =>
            char.ToUpperInvariant(typedCharacter) is var letter && RoomCodes.Alphabet.Contains(letter) ? letter : '\0';
        lobbyCodeInput.ExtractValueFromPastedText = DeeplinkListener.ExtractRoomCode;
        lobbyCodeInput.Changed.Add(_ => CheckRoomCode());
        lobbyCodeInput.Submitted.Add(code =>
        {
            if (joinLobbyButton.Interactable) JoinLobby(code, null);
        });
        createLobbyButton.Clicked.Add(() => CreateLobby(null));
        joinLobbyButton.Clicked.Add(() => JoinLobby(lobbyCodeInput.Text, null));
        pasteButton.Clicked.Add(lobbyCodeInput.Paste);
        showProfileToOthersButton.Clicked.Add(static () =>
            Game.instance.retentionRewards.facebookRewards.ToggleFacebookLoginState());
        inviteFriendsButton.Clicked.Add(OnInviteFriendsButton);
        openSecondPlayerWindowButton.Clicked.Add(OpenSecondPlayerWindow);
        friendsList.CreateRows<UIFriendListEntry>();
    }

    public override void OnEnter()
    {
        base.OnEnter();
        // The player has found this page, so he needn't be told about it any more.
        Game.instance.popupNotificationQueue.RemoveNotification(PopupNotificationQueue.NotificationType.RWFAvailable);
        // If the career is stored by this game itself, rooms and races
        // also run in this game, so it has to start a match server.
        EmbeddedMatchServer.Open();
        MultiplayerClient.instance.StartData();
        stage.Open(CarRenderManager.instance.GetPlayerLiveryData());
        SetInteractable(true);
        pasteButton.Interactable = true;
        Game.instance.facebookFriendsManager.GetFriends(OnFriendsLoaded);
        AppPushNotifications.OnGroupInvitationReceived += InvitationReceived;
    }

    public override void Refresh()
    {
        base.Refresh();
        var isBackendLocal = Services.Current.Backend is Backend.EmbeddedBackend;
        mLobbyOnThisComputerNote.SetActive(isBackendLocal);
        mLobbyOnThisComputerNote.SetLocalisedText(Texts.RoomIsLocal);
        openSecondPlayerWindowButton.SetActive(isBackendLocal && Services.Current.HasGameWindow);
        mProfileVisibilityPanel.SetActive(CanLinkFacebook);
        mFriendsPanel.SetActive(!CanLinkFacebook);
        referralText.SetLocalisedText(Texts.ReferFriendReward,
            new StringVariableParser
                { intValue2 = Game.instance.facebookFriendsManager.GetReward()?.rewardValue ?? 0 });
        ShowFriends();
    }

    /// <summary>
    /// When the player comes back to the game's window, checks whether he has copied a room's code, and enables the
    /// button to paste it.
    /// </summary>
    public override void OnUpdate()
    {
        base.OnUpdate();
        if (mProfileVisibilityPanel.IsSelfActive != CanLinkFacebook) Refresh();
        if (World.Current.HasWindowFocus == mWasGameWindowFocused) return;
        mWasGameWindowFocused = !mWasGameWindowFocused;
        if (mWasGameWindowFocused)
            pasteButton.Interactable =
                PlayWithFriends_CodeResolver.IsUniqueCodeValid(DeeplinkListener.ExtractRoomCode(Clipboard.Text));
    }

    public override void OnExit()
    {
        base.OnExit();
        AppPushNotifications.OnGroupInvitationReceived -= InvitationReceived;
        stage.Close();
    }

    /// <summary>
    /// Opens a second window of the game, in which a friend plays with a career of his own. Does
    /// nothing if that window is already open, because two windows can't use the same career.
    /// </summary>
    private void OpenSecondPlayerWindow()
    {
        if (mSecondPlayerWindowProcess is { HasExited: false }) return;
        mSecondPlayerWindowProcess?.Dispose();
        mSecondPlayerWindowProcess =
            Process.Start(GameLauncher.CreateRestartInfo($"--join={World.Current.Options.SaveDataFolder}"));
    }

    // ---- Checking a room's code ----

    private void CheckRoomCode()
    {
        mCodeBoxes.Text = lobbyCodeInput.Text;
        joinLobbyButton.Interactable = PlayWithFriends_CodeResolver.IsUniqueCodeValid(lobbyCodeInput.Text);
        invalidCodeLabel.SetActive(lobbyCodeInput.Text.Length == RoomCodeLength && !joinLobbyButton.Interactable);
    }

    private void SetInteractable(bool on)
    {
        foreach (var button in new[]
            { createLobbyButton, joinLobbyButton, showProfileToOthersButton, inviteFriendsButton })
            button.Interactable = on;
        if (on) CheckRoomCode();
    }

    // ---- Friends ----

    private void OnFriendsLoaded(List<FriendData> friends)
    {
        if (!Node.Active || friends.Count == 0) return;
        mFriendsData = friends;
        foreach (var invitation in FriendsLobby.invitesManager.GetQueue())
            if (friends.Find(friend => friend.PlayfabID == invitation.SenderPlayfabID) is { } sender)
                sender.GroupUniqueCodeInvitationPending = invitation.GroupUniqueCode;
        ShowFriends();
    }

    private void ShowFriends()
    {
        friendsList.SetItems([
            .. mFriendsData.OrderBy(friend => friend.GroupUniqueCodeInvitationPending.Length == 0)
                .ThenByDescending(friend => friend.LastLogin)
        ]);
        mNoFriendsLabel.SetActive(mFriendsData.Count == 0);
    }

    public void InvitationReceived(string json)
    {
        try
        {
            var invitation = Json.Read<PWFInviteData>(json);
            if (mFriendsData.Find(friend => friend.PlayfabID == invitation.SenderPlayfabID) is not { } sender) return;
            sender.GroupUniqueCodeInvitationPending = invitation.GroupUniqueCode;
            ShowFriends();
        }
        catch (System.Text.Json.JsonException)
        {
            // Ignores an invitation that can't be read. The invitations manager has already logged it.
        }
    }

    /// <summary>Opens a room first, because an invitation contains a room's code.</summary>
    private void OnInviteFriendsButton() => CreateLobby(ShareLobbyCode);

    public static void ShareLobbyCode() => ShareWrapper.ShareCurrentLobbyCode();

    // ---- Opening and entering a room ----

    /// <param name="inPostCreateLobbyAction">Called once the room is open.</param>
    public void CreateLobby(Action? inPostCreateLobbyAction)
    {
        PostRaceRewards.ShowPendingResult(() =>
        {
            mPostAction = inPostCreateLobbyAction;
            if (FriendsLobby.loginManager.CreateGroup(this)) WaitForLobby();
        });
    }

    public void AcceptInvitation(FriendData friend) =>
        JoinLobby(friend.GroupUniqueCodeInvitationPending, null, friend);

    public void JoinLobby(string inUniqueGroupCode, Action? inPostJoinLobbyAction, FriendData? invitingFriend = null)
    {
        PostRaceRewards.ShowPendingResult(() =>
        {
            mInvitingFriend = invitingFriend;
            mPostAction = inPostJoinLobbyAction;
            if (PlayWithFriends_CodeResolver.IsUniqueCodeValid(inUniqueGroupCode)
                && FriendsLobby.loginManager.JoinGroup(this, inUniqueGroupCode, false))
                WaitForLobby();
        });
    }

    private void WaitForLobby()
    {
        SetInteractable(false);
        TalkingToPlayfabDialogBox.ShowWhile(static () =>
            FriendsLobby.loginManager.IsCreatingGroup() || FriendsLobby.loginManager.IsJoiningGroup());
    }

    /// <summary>
    /// Opens the room's page. The code stays in its field until that page is open.
    /// If the field were cleared earlier, the code would seem to have been refused.
    /// </summary>
    private void OpenLobbyScreen()
    {
        var post = mPostAction;
        mPostAction = null;
        post?.Invoke();
        // From the room, the back button leads to the home screen, not to this page.
        dontAddToBackStack = true;
        // Clears the field for the next code, but only once the room's page covers this one.
        UIManager.instance.ChangeScreenFull(UIScreenType.LobbyScreen, UIManager.ScreenTransition.Fade, Fade,
            inScreenChangingAction: () => lobbyCodeInput.Text = "");
        if (!UIManager.instance.isChangingScreen) SetInteractable(true);
    }

    private void ShowError(PlayWithFriendsError error, bool isJoining)
    {
        SetInteractable(true);
        if (UIManager.instance.dialogBoxManager.GetDialog<ServerMaintenanceDialogBox>() is not { } maintenanceDialog)
            return;
        maintenanceDialog.SetAction(UIManager.instance.RefreshCurrentPage);
        maintenanceDialog.Show(error, isJoining, ServerMaintenanceDialogBox.ButtonMode.OK_TriggerAction);
    }

    public void OnCreateGroup_Complete(RSPCreateGroup reply)
    {
        if (reply.response == RSPCreateGroupStatus.Success)
            OpenLobbyScreen();
        else
            ShowError(LobbyErrors.GetLobbyError(reply.response), false);
    }

    /// <summary>Opens the room's page if the player has joined the room or was already in it.</summary>
    public void OnJoinGroup_Complete(RSPJoinGroup reply)
    {
        if (reply.response <= RSPJoinGroupStatus.InGroup_InRace)
            OpenLobbyScreen();
        else if (mInvitingFriend != null
            && reply.response is RSPJoinGroupStatus.Failed_GroupNotFound
                or RSPJoinGroupStatus.Failed_Client_InvalidCode)
            ForgetInvitation(mInvitingFriend);
        else
            ShowError(LobbyErrors.GetLobbyError(reply.response), true);
    }

    /// <summary>
    /// Tells the player that the room to which he was invited has closed, and lets him challenge the friend instead.
    /// </summary>
    private void ForgetInvitation(FriendData friend)
    {
        FriendsLobby.invitesManager.RemoveInvitationsTo(friend.GroupUniqueCodeInvitationPending);
        friend.GroupUniqueCodeInvitationPending = "";
        SetInteractable(true);
        ShowFriends();
        GenericConfirmationDialogBox.ShowMessage(Texts.JoinFailedTitle, Texts.RoomIsClosed, Texts.Ok);
    }

    public void OnCreateGroup_AuthError(ServerLoginErrorStatus error) =>
        ShowError(LobbyErrors.GetLobbyError(error), false);

    public void OnJoinGroup_AuthError(ServerLoginErrorStatus error) =>
        ShowError(LobbyErrors.GetLobbyError(error), true);

    public void OnCreateGroup_AuthFailed(RSPAuthSuccessStatus status) => ShowRaceInProgressDialog(status);
    public void OnJoinGroup_AuthFailed(RSPAuthSuccessStatus status) => ShowRaceInProgressDialog(status);

    private void ShowRaceInProgressDialog(RSPAuthSuccessStatus status)
    {
        SetInteractable(true);
        if (status == RSPAuthSuccessStatus.MatchInProgress)
            RaceQueueManager.OfferReturnToMatch();
        else
            GenericConfirmationDialogBox.ShowMessage(Texts.LobbyErrorTitle, Texts.InRaceAlready, Texts.Ok);
    }

    public void OnCreateGroup_AuthLoginQueue(bool inQueue, int queuePosition, IPWFLoginManagerActions actions) =>
        ShowQueue(inQueue, actions);

    public void OnJoinGroup_AuthLoginQueue(bool inQueue, int queuePosition, IPWFLoginManagerActions actions) =>
        ShowQueue(inQueue, actions);

    private void ShowQueue(bool inQueue, IPWFLoginManagerActions actions) => HighActivityDialogBox.ShowWhileInQueue(
        inQueue, () =>
        {
            actions.Stop();
            SetInteractable(true);
        });
}

/// <summary>Shows the code of a room in eight large boxes, so that it is easy to read out and to type.</summary>
public sealed class RoomCodeGraphic : Graphic
{
    public RoomCodeGraphic() => CatchesTouches = false;

    public string Text { get; set => SetAndRepaint(ref field, value); } = "";

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        const int count = CreateLobbyScreen.RoomCodeLength, gap = 6, middleGap = 10;
        canvas.Fill(rect, Theme.DarkNavy, Theme.CornerRadius);
        var width = (rect.Width - gap * (count - 1) - middleGap) / count;
        for (var i = 0; i < count; i++)
        {
            var cell = ShapeUtility.At(i * (width + gap) + (i < count / 2 ? 0 : middleGap), 0, width, rect.Height);
            canvas.Fill(cell, Theme.DarkestNavy.Alpha(.7f), Theme.CornerRadius);
            var next = i == Text.Length;
            canvas.Fill(new SKRect(cell.Left + 8, cell.Bottom - 9, cell.Right - 8, cell.Bottom - 6),
                next ? Theme.Amber : Theme.Bone.Alpha(i < Text.Length ? .5f : .2f));
            if (i < Text.Length)
                Lettering.DrawCentred(canvas, Text[i].ToString(), cell.MidX, cell.MidY - 3, 800, 40, Theme.Bone);
        }
    }
}
