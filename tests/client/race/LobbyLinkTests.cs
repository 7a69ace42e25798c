/*
 * Runs the game through RaceTestFixture and checks what becomes of lobby links, invitations and
 * the lobby itself. Links enter through Open, which hands them to DeeplinkListener, and
 * invitations through AcceptInvitation or the game's invitation manager. The outcome is read from
 * the current screen, from the managers' state or from the message that GetNextDialogText returns
 * and closes. Tests that need the player in a lobby call OpenLobby first. The game's objects are
 * reached through static instances, so a test has to create its fixture before it touches them.
 */
using Backend;

namespace Tests;

/// <summary>Links with which a player joins a friend's lobby.</summary>
public class LobbyLinkTests
{
    /// <summary>
    /// Builds the link with the listener's own prefix and delivers it directly, without going
    /// through the command line. The listener must already exist, so a fixture has to be running.
    /// </summary>
    private static void Open(string code, string version) =>
        DeeplinkListener.instance!.OnDeeplink(ShareWrapper.CreateLobbyLink(DeeplinkListener.LinkPrefix, code, version));

    /// <summary>
    /// Fills in the dialog itself instead of passing JSON to the invitation manager, as
    /// ReceiveInvitation does. The version is the client's own, so a difference in versions can't
    /// decide the outcome.
    /// </summary>
    private static void AcceptInvitation()
    {
        var invitationDialog = UIManager.instance.dialogBoxManager.GetDialog<FriendsInviteDialogBox>()!;
        invitationDialog.Setup(
            new() { GroupUniqueCode = "ABCDEFGH", GameVersion = PlayFabUtils.GetClientFullVersion() });
        invitationDialog.Show();
        invitationDialog.OnContinueButton();
    }

    /// <summary>
    /// Waits for the next message and returns its text. Other dialogs, such as the daily reward, are closed.
    /// </summary>
    private static string GetNextDialogText(RaceTestFixture run)
    {
        var dialogManager = UIManager.instance.dialogBoxManager;
        // The condition has a side effect: as long as no confirmation dialog is open, it closes
        // whatever else is in the way, so that a message held back by another dialog gets its
        // turn.
        run.RunUntil(() =>
        {
            // This check must come before HideAll, which would otherwise close the awaited message
            // as well.
            if (dialogManager.openDialogs.OfType<GenericConfirmationDialogBox>().Any()) return true;
            if (dialogManager.openDialogs.Count > 0) dialogManager.HideAll(true);
            return false;
        }, 600);
        var messageDialog = run.WaitForMessage();
        var text = messageDialog.text.Text;
        // Closes the message after its text has been read. Otherwise the next call would find the
        // same dialog again and return the old text.
        messageDialog.Hide();
        return text;
    }

    /// <summary>
    /// The first two rows follow a link, once after a refund message that the test queues itself
    /// and once after the player has left the race queue. The third row accepts an invitation
    /// instead.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    [InlineData(false, true)]
    public void A_refund_message_is_shown_again_after_a_lobby_link_or_invitation_has_closed_it(bool hasJustLeftQueue,
        bool isInvited = false)
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        MatchPhaseState.ShowHomeScreen();
        run.CurrentScreen<HomeScreen>();
        // Closes the dialogs that came up with the home screen, so that the message awaited below
        // is the refund message.
        UIManager.instance.dialogBoxManager.HideAll(true);
        var notifications = RaceTestFixture.Game.popupNotificationQueue;
        var refundNotificationType = PopupNotificationQueue.NotificationType.RaceRefund;
        // Leaving the queue has to bring up the refund message by itself, while the other branch
        // queues and shows it explicitly.
        if (hasJustLeftQueue)
            RaceTestFixture.Game.raceQueueManager.RemoveFromQueue(false);
        else
        {
            notifications.AddNotificationToQueue(refundNotificationType);
            notifications.ShowSpecificNotification(refundNotificationType);
        }
        run.WaitForMessage();
        // Showing the message has taken it out of the queue. Without this check, the wait at the
        // end could be satisfied by an entry that had been there all along.
        Assert.False(notifications.IsNotificationInQueue(refundNotificationType));
        if (isInvited)
            AcceptInvitation();
        else
            Open("ABCDEFGH", PlayFabUtils.GetClientFullVersion());
        run.RunUntil(() => notifications.IsNotificationInQueue(refundNotificationType));
    }

    /// <summary>
    /// Players may paste just the link, or the whole message around it, into the field for the lobby's code.
    /// </summary>
    [Theory]
    [InlineData("{0}")]
    [InlineData("Race me!\n{0}\nTonight at eight")]
    public void A_link_that_is_pasted_into_the_code_field_is_reduced_to_its_code(string message)
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        run.RunUntil(() => UIManager.instance.canChangeScreen);
        UIManager.instance.ChangeScreen(UIScreenType.CreateLobbyScreen);
        var page = run.CurrentScreen<CreateLobbyScreen>();
        var world = Engine.World.Current;
        // The keys are sent only when the change of screen is over and the display is no longer
        // frozen.
        run.RunUntil(() => UIManager.instance.canChangeScreen && !world.IsDisplayFrozen);
        // The field already holds another code, so the test also shows that the pasted code
        // replaces the old one and isn't added to it.
        page.lobbyCodeInput.Text = "HGFEDCBA";
        // The row's text is a format whose {0} becomes the link, so the second row puts a line
        // before and after it. The link also carries the version and a further value, from which
        // the code must be told apart.
        Engine.Clipboard.Text = string.Format(null, message,
            ShareWrapper.CreateLobbyLink(DeeplinkListener.LinkPrefix, "ABCDEFGH", PlayFabUtils.GetClientFullVersion(),
                "0123456789ABCDEF"));
        // Control stays down while V is tapped, which makes the paste shortcut.
        world.PressKey(Engine.Key.Control);
        world.TapKey(Engine.Key.V);
        Assert.Equal("ABCDEFGH", page.lobbyCodeInput.Text);
    }

    [Fact]
    public void A_link_that_is_followed_while_the_game_is_open_reaches_the_open_game()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        run.RunUntil(() => UIManager.instance.canChangeScreen);
        // The command below is given the same save folder as the open game, which is how the two
        // can find each other.
        var profile = Engine.World.Current.Options.SaveDataFolder!;
        var link = ShareWrapper.CreateLobbyLink(DeeplinkListener.LinkPrefix, "ABC",
            PlayFabUtils.GetClientFullVersion());
        int? exitCode = null;
        // The command runs on another thread while this one goes on running frames. If it were
        // called here, the game would stand still until the command returned, and couldn't react
        // to the link.
        _ = Task.Run(() => exitCode = CommandLine.Run(["--profile", profile, link]));
        RealTime.RunFramesUntil(() => exitCode != null);
        Assert.Equal(0, exitCode);
        // "ABC" isn't a valid code. The complaint about it proves that the link has reached this
        // game, which the exit code alone wouldn't show.
        Assert.Equal(Localisation.Localise(Texts.JoinInvalidCode), GetNextDialogText(run));
    }

    [Fact]
    public void A_game_that_is_closing_takes_no_link()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var world = Engine.World.Current;
        var file = Path.Combine(world.Options.SaveDataFolder!, "link");
        world.Quit();
        // The link is written after Quit, and the game then gets 60 frames in which it could pick
        // the file up. That the file is still there shows that the closing game left it alone.
        File.WriteAllText(file, DeeplinkListener.LinkPrefix);
        world.RunFrames(60);
        Assert.True(File.Exists(file));
    }

    [Fact]
    public void An_invitation_that_was_closed_without_an_answer_does_not_block_the_next_one()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        ReceiveInvitation();
        UIManager.instance.dialogBoxManager.HideAll(true);
        ReceiveInvitation();

        // Hands over the invitation as JSON and waits until its dialog is active. The dialog may
        // not exist yet, in which case the comparison gives false and the wait goes on. The test
        // has no Assert, so on the second call this wait is what has to notice a blocked
        // invitation.
        void ReceiveInvitation()
        {
            var invitationManager = PlayWithFriends.instance.invitesManager;
            invitationManager.OnInvitationReceived(VLTShared.Json.Write(new Career.PWFInviteData
            {
                GroupUniqueCode = "ABCDEFGH",
                GameVersion = PlayFabUtils.GetClientFullVersion()
            }));
            run.RunUntil(
                () => UIManager.instance.dialogBoxManager.TryGetCachedDialog<FriendsInviteDialogBox>()?.IsActive()
                    == true, 3000);
        }
    }

    /// <summary>
    /// The player hasn't typed a code, so the message doesn't mention one. After it, he can challenge the friend.
    /// </summary>
    [Fact]
    public void An_invitation_in_the_friends_list_to_a_closed_lobby_is_forgotten()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        run.RunUntil(() => UIManager.instance.canChangeScreen);
        UIManager.instance.ChangeScreen(UIScreenType.CreateLobbyScreen);
        // "ABCDEFGH" has the form of a code, but the test opens no lobby with it. The answer is
        // therefore that the room is closed, and not that the code is invalid, as for "ABC".
        var friend = new Career.FriendData { GroupUniqueCodeInvitationPending = "ABCDEFGH" };
        run.CurrentScreen<CreateLobbyScreen>().AcceptInvitation(friend);
        Assert.Equal(Localisation.Localise(Texts.RoomIsClosed), GetNextDialogText(run));
        Assert.Equal("", friend.GroupUniqueCodeInvitationPending);
    }

    [Fact]
    public void A_lobby_does_not_seem_to_be_closed_while_the_connection_is_lost()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var isSearchOver = false;
        FaultyBackend.Break();
        // The callback ignores its argument, so the flag is set however the search ends, even if
        // it finds nothing.
        PlayWithFriends.instance.codeResolver.GetClusterIPAddressFromUniqueCode("ABCDEFGH", _ => isSearchOver = true);
        // Runs 1800 frames without a connection. A search that took the missing reply for a closed
        // lobby would end in this time.
        for (var frame = 0; frame < 60 * 30; frame++) run.RunFrame();
        Assert.False(isSearchOver);
        FaultyBackend.Repair();
        // After the repair the search must come to an end, which shows that it was still going on
        // and hadn't just died silently.
        run.RunUntil(() => isSearchOver);
    }

    [Fact]
    public void A_link_to_a_lobby_waits_until_the_players_tier_has_races_with_friends()
    {
        // Without hasExperiencedTeam, the player's tier has no races with friends yet, so the link
        // can't be followed at once.
        using var run = new RaceTestFixture();
        Open("ABCDEFGH", OwnVersion);
        UIManager.instance.ChangeScreen(UIScreenType.RaceEventsScreen);
        run.CurrentScreen<RaceEventsScreen>();
        UIManager.instance.ChangeScreen(UIScreenType.HomeScreen);
        Assert.Equal(Localisation.Localise(Texts.LinkWaits), GetNextDialogText(run));

        ((EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID,
            account => NewAccount.StartInSeries(account));
        // The account has been moved up on the server while the game was open. After the restart,
        // the link must be followed although Open isn't called again, so it has to outlast the
        // restart.
        App.instance.RestartGame(false, true);
        // The lobby to which the link leads doesn't exist, so the player returns to the home screen.
        run.CurrentScreen<RaceWithFriendsLoadingScreen>();
        run.CurrentScreen<HomeScreen>();
    }

    [Fact]
    public void A_link_that_leads_nowhere_is_explained()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        // The added "7" makes a version that differs from the client's. The message has to name
        // that version, so the test looks for it within the text.
        Open("ABCDEFGH", OwnVersion + "7");
        Assert.Contains(OwnVersion + "7", GetNextDialogText(run));
        Open("ABC", OwnVersion);
        Assert.Equal(Localisation.Localise(Texts.JoinInvalidCode), GetNextDialogText(run));
        // A link that is typed into a terminal without quotes is cut off at its first "&".
        // The player must get a message even if he follows such an incomplete link.
        DeeplinkListener.instance!.OnDeeplink(ShareWrapper
            .CreateLobbyLink(DeeplinkListener.LinkPrefix, "ABC", OwnVersion).Split('&')[0]);
        Assert.Equal(Localisation.Localise(Texts.JoinInvalidCode), GetNextDialogText(run));
        // None of the three links may have moved the player away from the home screen.
        Assert.IsType<HomeScreen>(UIManager.instance.currentScreen);
    }

    [Fact]
    public void Links_and_invitations_wait_while_the_player_is_entered_for_a_race()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var queue = RaceTestFixture.Game.raceQueueManager;
        // Waits until a race has just begun, so that there is enough time before the next one.
        Services.Current.Clock.ShiftTime(queue.GetTimeToNextStart(VLTShared.GameModes.Exhibition)
            + TimeSpan.FromSeconds(0.1));
        // More than 3 seconds must remain, so that the next start doesn't slip in between paying
        // and entering.
        run.RunUntil(() => queue.GetTimeToNextStart(VLTShared.GameModes.Exhibition).TotalSeconds > 3);
        // The entry is the callback of the payment, so it follows once the payment has gone
        // through. The wait below covers both steps.
        queue.PayForRace(VLTShared.GameModes.Exhibition, () => queue.EnterRaceQueue(VLTShared.GameModes.Exhibition));
        run.RunUntil(() => queue.isInQueue);
        UIManager.instance.ChangeScreen(UIScreenType.ExhibitionRaceScreen);
        run.CurrentScreen<ExhibitionRaceScreen>();
        Open("ABCDEFGH", OwnVersion);
        Assert.Equal(Localisation.Localise(Texts.LinkWaitsForRace), GetNextDialogText(run));
        AcceptInvitation();
        Assert.Equal(Localisation.Localise(Texts.LinkWaitsForRace), GetNextDialogText(run));

        // Moves the clock to the start of the race instead of running frames until then.
        Services.Current.Clock.ShiftTime(queue.GetTimeToRace());
        run.RunUntil(() => RaceTestFixture.Game.stateManager.IsInState(EGameState.MultiplayerMatchmaking), 300);
        ((MultiplayerMatchmakingState)RaceTestFixture.Game.stateManager.currentState!).Cancel();
        // With the match search cancelled, the player is free again, and what was waiting is
        // followed without a new call to Open. No lobby has this code, so the loading screen gives
        // way to the home screen.
        run.CurrentScreen<RaceWithFriendsLoadingScreen>();
        run.CurrentScreen<HomeScreen>();
    }

    [Fact]
    public void A_link_to_a_closed_lobby_leads_a_player_back_into_his_own()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var ownLobbyCode = OpenLobby(run);
        var invitationManager = PlayWithFriends.instance.invitesManager;
        // Queues one invitation to the player's own lobby and one to another, so that the last
        // check can tell which of them was dropped.
        foreach (var code in new[] { ownLobbyCode, "ABCDEFGH" })
            invitationManager.OnInvitationReceived(VLTShared.Json.Write(new Career.PWFInviteData
                { GroupUniqueCode = code, GameVersion = OwnVersion }));
        // An open dialog lets the test check below that following the link closes it.
        UIManager.instance.dialogBoxManager.GetDialog<ChatDialogBox>()!.Show();
        Open("ABCDEFGH", OwnVersion);
        run.CurrentScreen<RaceWithFriendsLoadingScreen>();
        Assert.Empty(UIManager.instance.dialogBoxManager.openDialogs);
        // While the game is still looking for the lobby of the link, the server reports that the player was
        // removed from a lobby, but not from which one. Even so, the game must take him back to his own lobby.
        PlayWithFriends.instance.OnMessageReceived(new VLTShared.NetworkPacket().Setup(0,
            VLTShared.NetworkPacketMessage.MessageType.GROUP_response_Kicked, [0]));
        run.CurrentScreen<LobbyScreen>();
        // The page can appear before its code is filled in, so the test waits for the code instead
        // of comparing it at once.
        run.RunUntil(() => run.CurrentScreen<LobbyScreen>().lobbyCode.Text == ownLobbyCode, 60);
        // Invitations into the lobby that the player is in are dropped.
        Assert.Equal("ABCDEFGH", Assert.Single(invitationManager.GetQueue()).GroupUniqueCode);
    }

    [Fact]
    public void The_members_of_a_lobby_keep_their_names_while_the_name_of_a_new_one_is_fetched()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        OpenLobby(run);
        // Passes in a member list with the player and an id whose name the game hasn't fetched.
        // The player must keep his team name, and only the newcomer may get the placeholder.
        PlayWithFriends.instance.lobbyManager.groupManager.SyncPlayers(new()
        {
            slots =
            [
                .. new[] { MultiplayerClient.instance.data.mPlayfabPlayerID, "newcomer" }
                    .Select(id => new VLTShared.RSPGroupDataSlot
                        { playfabID = id, status = VLTShared.GroupSlotStatus.Player })
            ],
        }, null);
        Assert.Equal([RaceTestFixture.Game.player.teamName, Localisation.Localise(Texts.NamelessTeam)],
            LobbyView.FromCurrentRoom()!.Slots.Take(2).Select(place => place.Name));
    }

    [Fact]
    public void A_player_who_joins_a_lobby_is_announced_even_if_another_message_is_on_screen()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var statusDialog = UIManager.instance.dialogBoxManager.GetDialog<FriendsLobbyPlayerStatusDialogBox>()!;
        // Fills the dialog with another message first. The announcement must then replace its
        // title.
        statusDialog.ShowMessage(Texts.LinkCopied);
        statusDialog.Show(new(false), FriendsLobbyPlayerStatusDialogBox.EventType.JoinLobby);
        Assert.Equal(Localisation.Localise(Texts.LobbyJoined), statusDialog.title.Text);
    }

    /// <summary>Otherwise, the next lobby that the player joins would get them.</summary>
    [Fact]
    public void Requests_that_have_not_been_sent_are_dropped_when_the_player_leaves_a_lobby()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        OpenLobby(run);
        var lobbyManager = PlayWithFriends.instance.lobbyManager;
        // No frames are run between Start and StopAll, so the request is still waiting when the
        // player leaves.
        lobbyManager.actionManager.readyAction.Start(true);
        lobbyManager.StopAll();
        // Waits for the submission to finish, so that the check below sees the final state.
        run.RunUntil(() => !MultiplayerClient.instance.submission.isRunning);
        Assert.False(lobbyManager.actionManager.readyAction.IsRunning);
    }

    [Fact]
    public void If_a_race_never_begins_its_players_return_to_their_lobby()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        OpenLobby(run);
        // Reports the start to the page directly. The game then goes to matchmaking and has to
        // find its way back by itself.
        run.CurrentScreen<LobbyScreen>().RaceStarted();
        run.RunUntil(() => RaceTestFixture.Game.stateManager.IsInState(EGameState.MultiplayerMatchmaking), 300);
        // The limit is ten times that of the step before, because the game first has to give up
        // waiting for the race.
        run.RunUntil(() => RaceTestFixture.Game.stateManager.IsInState(EGameState.Frontend), 3000);
        run.CurrentScreen<LobbyScreen>();
        // The game handles the match server's messages again.
        run.RunUntil(() => MultiplayerClient.instance.network.mProcessPackets, 60);
    }

    [Fact]
    public void A_player_in_a_lobby_cannot_enter_a_race_from_the_home_screen()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        OpenLobby(run);
        UIManager.instance.ChangeScreen(UIScreenType.HomeScreen);
        var homeScreen = run.CurrentScreen<HomeScreen>();
        // Gives the page 90 frames to update, so that a button which is enabled with a delay is
        // caught too.
        for (var frame = 0; frame < 90; frame++) run.RunFrame();
        Assert.False(homeScreen.CareerRaceButton.Interactable);
    }

    [Fact]
    public void A_player_who_stops_waiting_for_his_lobby_is_not_led_back_into_it_at_the_next_start()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var lobbyCode = OpenLobby(run);
        // Makes sure that the server has stored the code. If it hadn't, the wait at the end would
        // succeed at once and prove nothing.
        Assert.Equal(lobbyCode, GetStoredLobbyCode());
        var lobbyManager = PlayWithFriends.instance.lobbyManager;
        lobbyManager.reconnectManager.Reconnect(lobbyManager);
        UIManager.instance.dialogBoxManager.GetDialog<FriendsLobbyReconnectDialogBox>()!.OnBackButton();
        run.RunUntil(() => GetStoredLobbyCode().Length == 0, 60);

        // Reads the code from the player's account on the embedded server and not from the running
        // game, since the next start depends on what is stored there.
        static string GetStoredLobbyCode() => ((EmbeddedBackend)Services.Current.Backend!).Server.RunAs(
            MultiplayerClient.instance.data.mPlayfabPlayerID, account => MatchBackend.GetRoomCode(account.Player));
    }

    [Fact]
    public void The_game_stops_looking_for_a_lobby_that_has_closed_and_closes_its_dialogs()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var lobbyCode = OpenLobby(run);
        var dialogs = UIManager.instance.dialogBoxManager;
        dialogs.GetDialog<ChatDialogBox>()!.Show();
        var lobbyManager = PlayWithFriends.instance.lobbyManager;
        // Replaces the first six characters and keeps the rest, so "QRSTUVWX" would become
        // "ABCDEFWX". The game now looks for a lobby that doesn't exist.
        lobbyManager.manager.dataManager.SetGroupUniqueCode("ABCDEF" + lobbyCode[6..]);
        lobbyManager.reconnectManager.Reconnect(lobbyManager);
        run.RunUntil(() => !PlayWithFriends.IsPlayerInLobby(), 60);
        // Assert.Single demands that the message is the one dialog left, so the chat opened above
        // must be closed, as must a dialog about the reconnection.
        var messageDialog = Assert.IsType<GenericConfirmationDialogBox>(Assert.Single(dialogs.openDialogs));
        Assert.Equal(Localisation.Localise(Texts.RoomIsClosed), messageDialog.text.Text);
        messageDialog.OnContinueButton();
        run.CurrentScreen<HomeScreen>();
    }

    [Fact]
    public void If_the_lobby_is_gone_when_its_page_opens_the_player_returns_to_the_home_screen()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        run.RunUntil(() => UIManager.instance.canChangeScreen);
        // Opens the lobby's page without having joined a lobby. The page must still appear before
        // the player is sent home, so both screens are awaited in this order.
        UIManager.instance.ChangeScreenFull(UIScreenType.LobbyScreen, UIManager.ScreenTransition.Fade, .5f);
        run.CurrentScreen<LobbyScreen>();
        run.CurrentScreen<HomeScreen>();
    }

    private static string OwnVersion => PlayFabUtils.GetClientFullVersion();

    /// <returns>The code of the new lobby.</returns>
    private static string OpenLobby(RaceTestFixture run)
    {
        // Creates the lobby as a player would, with the button on its page. A change of screen
        // must be possible before the first step.
        run.RunUntil(() => UIManager.instance.canChangeScreen);
        UIManager.instance.ChangeScreen(UIScreenType.CreateLobbyScreen);
        run.CurrentScreen<CreateLobbyScreen>().createLobbyButton.Click();
        var lobbyCode = run.CurrentScreen<LobbyScreen>().lobbyCode.Text;
        // Waits for the change to the lobby's page to finish, because some callers change the
        // screen again right after this method returns.
        run.RunUntil(() => UIManager.instance.canChangeScreen);
        return lobbyCode;
    }
}
