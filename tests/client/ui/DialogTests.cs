/*
 * Checks how dialogs open, close, cover one another and react to input, screen changes and replies
 * from servers. Most tests show a dialog, press a button or deliver a reply, run frames where time
 * matters, and then look at which dialogs are active. Many share the one confirmation dialog, in
 * which a new Show replaces the previous question instead of adding a second dialog. Tests of slow
 * replies use FaultyBackend to keep a request open long enough to observe what happens meanwhile.
 */
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace Tests.Interface;

public class DialogTests : InterfaceTest
{
    /// <summary>
    /// Questions and notices both appear in this dialog. An active dialog therefore doesn't tell
    /// which text it shows, only that something is open.
    /// </summary>
    private static GenericConfirmationDialogBox ConfirmationDialog =>
        Dialogs.GetDialog<GenericConfirmationDialogBox>()!;

    [Fact]
    public void The_answer_to_a_question_can_open_the_next_question()
    {
        var answers = new List<string>();
        // The handler shows the same dialog again while its button press is still being handled.
        // If the dialog closed itself after calling the handler, the second question would vanish
        // at once.
        ConfirmationDialog.Show(null, "No", () =>
        {
            answers.Add("first");
            ConfirmationDialog.Show(null, "No", () => answers.Add("second"), "Yes", "Really?", "Sure?");
        }, "Yes", "Sell the car?", "Sell?");
        Dialogs.OnContinueButton();
        Assert.True(ConfirmationDialog.IsActive());
        Dialogs.OnContinueButton();
        Assert.Equal(["first", "second"], answers);
        Assert.False(ConfirmationDialog.IsActive());
    }

    [Theory]
    [InlineData("", false)]
    [InlineData("No", true)]
    public void Enter_closes_a_notice_but_does_not_answer_a_question(string cancel, bool staysOpen)
    {
        OpenScreen(UIScreenType.HomeScreen);
        // An empty cancel text makes this a notice with a single button, while "No" makes it a
        // question. Enter may only close the first kind.
        ConfirmationDialog.Show(null, cancel, () => { }, "Yes", "Sell the car?", "Sell?");
        RunSeconds(1);
        Run.World.TapKey(Engine.Key.Enter);
        Assert.Equal(staysOpen, ConfirmationDialog.IsActive());
    }

    [Fact]
    public void A_click_that_was_meant_for_the_page_does_not_close_a_notice_that_has_just_opened()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        GenericConfirmationDialogBox.ShowMessage("Race cancelled", "You have your fee back.", "OK");
        var okay = ConfirmationDialog.continueButton!.Node;
        // A notice ignores clicks for a short time after it opens, so the first click has to wait.
        RunSeconds(1);
        Assert.True(Run.World.Click(okay));

        // The player clicks elsewhere, and then moves the pointer to where the button of the next notice will be.
        var (x, y) = (Engine.Input.PointerPosition.X, Run.World.Height - Engine.Input.PointerPosition.Y);
        Assert.True(Run.World.Click(((ScoutingScreen)Manager.currentScreen!).interestedToggle));
        // PointerPosition.Y is measured from the opposite edge to the y that MovePointer and Click
        // take, which is why y was subtracted from the height. In a world 1000 high, 300 becomes
        // 700.
        Run.World.MovePointer(x, y);
        Run.World.RunFrame();
        GenericConfirmationDialogBox.ShowMessage("Race cancelled", "You have your fee back.", "OK");
        // The click after .2 seconds must be ignored, and the one after .7 seconds in all must
        // count. The waiting time of the dialog has to lie between the two.
        RunSeconds(.2f);
        Run.World.Click(x, y);
        Assert.True(ConfirmationDialog.IsActive());
        RunSeconds(.5f);
        Run.World.Click(x, y);
        Assert.False(ConfirmationDialog.IsActive());
    }

    /// <summary>
    /// The countdown to a race closes all dialogs, even while a change of the player's balance
    /// is still being counted on screen. After that, no dialog with news may open.
    /// </summary>
    [Fact]
    public void No_news_opens_after_the_countdown_to_a_race_has_closed_all_dialogs()
    {
        OpenScreen(UIScreenType.HomeScreen);
        var paid = Dialogs.GetDialog<DriverCompensationDialogBox>()!;
        SampleCareer.Show(paid);
        paid.OnContinueButton();
        // Makes sure that the balance is really being counted when HideAll is called. Otherwise
        // the test would miss the case it is about.
        Assert.True(RunUntil(() => DisplayedBalance.OfCurrency(Career.CurrencyType.Tokens).IsAnimating));
        Dialogs.HideAll(false);
        // Gives a late dialog time to open, which would then be found in the list below.
        RunSeconds(1);
        Assert.Empty(Dialogs.openDialogs);
    }

    [Fact]
    public void Compensation_can_be_collected_however_many_drivers_have_retired()
    {
        // Forty drivers, DC1 to DC40, make a list long enough to push the button off the screen if
        // the dialog simply grew with its content.
        Game.instance.titleDataManager.removedDrivers =
            [new() { GroupId = 99, DriverIds = [.. Enumerable.Range(1, 40).Select(number => $"DC{number}")] }];
        RemovedDrivers.CompensationAmount = 120;
        var paid = Dialogs.GetDialog<DriverCompensationDialogBox>()!;
        paid.Show();
        RunSeconds(1);
        Assert.InRange(paid.continueButton!.Node.Rect.ScreenPosition.Y, 0, Engine.World.Current.Height);
    }

    [Fact]
    public void The_question_about_leaving_a_lobby_closes_with_the_lobby_but_other_messages_stay_open()
    {
        var playWithFriends = PlayWithFriends.instance;
        playWithFriends.lobbyManager.AskToConfirmLeaving();
        playWithFriends.Reset();
        Assert.False(ConfirmationDialog.IsActive());

        // The second half puts another message into the same dialog after the question about
        // leaving. Reset must therefore check what the dialog is showing, not just whether it is
        // open.
        playWithFriends.lobbyManager.AskToConfirmLeaving();
        ConfirmationDialog.Show(null, "", () => { }, "Yes", "The race was abandoned.", "Called off");
        playWithFriends.Reset();
        Assert.True(ConfirmationDialog.IsActive());
    }

    [Theory]
    [InlineData(MatchMakingError.CancelQueue_InQueueError, Texts.RaceBrokenOff)]
    [InlineData(MatchMakingError.QueueResponse_InvalidGameModeSettings, Texts.RaceBrokenOff)]
    [InlineData(MatchMakingError.QueueResponse_ServerMaintenanceMode, Texts.ServerIsStopping)]
    [InlineData(MatchMakingError.JoinQueue_TimeOut, Texts.ServerUnavailableInfo)]
    public void Only_a_match_server_that_does_not_answer_is_called_unreachable(MatchMakingError error, string text)
    {
        // The button mode is the same in all cases, so only the error decides the text. Of these
        // four errors, just the timeout leads to the text about an unavailable server.
        var dialog = Dialogs.GetDialog<ServerMaintenanceDialogBox>()!;
        dialog.Show(error, ServerMaintenanceDialogBox.ButtonMode.Reboot);
        Assert.Equal(Localisation.Localise(text), dialog.descriptionLabel.Text);
    }

    /// <summary>
    /// A match server forgets players who haven't raced for a minute. Before their
    /// next race it asks them to log in again, and may be full by then.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_player_who_returns_to_a_full_match_server_waits_until_it_lets_him_in_or_stops(bool isStopping)
    {
        var client = MultiplayerClient.instance;
        var queue = client.managers.queueManager;
        var waitingDialog = Dialogs.GetDialog<HighActivityDialogBox>()!;
        using var server = new MatchServer.ServerKeyPair(null, Services.Current.Clock.GetUtcNow());
        // The client checks signatures against this certificate, so it must be set before the
        // first signed reply arrives.
        client.network.security.SetCertificate(server.Certificate);
        queue.SetState(MPManagerQueueState.JoinQueue);
        Receive(MessageType.HUB_response_RequestAuth, new object());
        // The server signs the client's current code, which is read after the request for
        // authentication has been handled. The same signature serves for both the queue reply and
        // the later success.
        var signature = server.Sign(client.network.security.GetAuthCode());
        Receive(MessageType.AUTH_response_LoginQueue,
            new RSPAuthRequestQueue { verificationCode = signature, queuePosition = 1, sessionTicket = 1 });
        // Waiting to log in is not yet waiting for a race: the dialog is open, but the queue's
        // status is still idle.
        Assert.Equal((true, MPManagerQueueStatus.Iddle), (waitingDialog.IsActive(), queue.status));

        if (isStopping)
            Receive(MessageType.AUTH_response_Error,
                new RSPAuthRequestError { response = RSPAuthErrorStatus.ServiceUnavailable });
        else
        {
            // Success only completes the login. The status changes to inQueue through the reply to
            // JoinQueue that follows.
            Receive(MessageType.AUTH_response_Success,
                new RSPAuthRequestSuccess { verificationCode = signature, playerSessionID = 1 });
            Receive(MessageType.HUB_response_JoinQueue, new RSPQueueJoin { response = RSPQueueJoinStatus.Successfull });
        }
        Assert.Equal(
            (false, isStopping ? MPManagerQueueStatus.ServiceUnavailable_Error : MPManagerQueueStatus.inQueue),
            (waitingDialog.IsActive(), queue.status));

        // Hands the packet straight to the client's managers, so no connection is needed and each
        // reply is handled before the next line runs.
        void Receive(MessageType type, object body) =>
            client.managers.OnMessageReceived(new NetworkPacket().Setup(0, type, NetworkMessage.FromBody(body)));
    }

    [Theory]
    [InlineData("", true)]
    [InlineData("No", false)]
    public void The_back_key_closes_a_question_but_not_a_message(string cancel, bool shouldStayOpen)
    {
        var answerCount = 0;
        ConfirmationDialog.Show(null, cancel, () => answerCount++, "Yes", "The race is over.", "Over");
        // The count must stay 0 in both cases, because the back key may close a question but must
        // never answer it with "Yes".
        Dialogs.OnAndroidBackButton();
        Assert.Equal((shouldStayOpen, 0), (ConfirmationDialog.IsActive(), answerCount));
    }

    [Fact]
    public void A_message_that_something_is_forbidden_closes_with_its_page_but_other_messages_stay_open()
    {
        // This message belongs to the page, so changing the screen closes it. The cancelled race
        // below uses the same dialog but must survive a change of screen.
        GmaManager.ShowBannedStratEquippedPopup();
        Assert.True(ConfirmationDialog.IsActive());
        OpenScreen(UIScreenType.ScoutingScreen);
        Assert.False(ConfirmationDialog.IsActive());
        GenericConfirmationDialogBox.ShowMessage("Race cancelled", "You have your fee back.", "OK");
        OpenScreen(UIScreenType.HomeScreen);
        Assert.True(ConfirmationDialog.IsActive());
    }

    [Fact]
    public void A_dialog_shows_no_texts_of_its_previous_question()
    {
        ConfirmationDialog.Show(null, "No", () => { }, "Yes", "It is expensive.", "Buy?");
        // The empty text and the null title must both clear what the first question left behind. A
        // null that was skipped would leave "Buy?" above the new question.
        ConfirmationDialog.Show(null, "No", () => { }, "Yes", "", null);
        Assert.Equal(("", ""), (ConfirmationDialog.title.Text, ConfirmationDialog.text.Text));
    }

    [Fact]
    public void The_dialog_that_was_opened_last_stays_in_front_when_another_one_is_created()
    {
        var lowerDialog = Dialogs.GetDialog<PartMaterialsDialogBox>()!;
        var upperDialog = Dialogs.GetDialog<FinanceDialogBox>()!;
        lowerDialog.Show();
        upperDialog.Show(new() { title = Texts.BuildPart, money = 95 }, null);
        // Asking for a third dialog is what may create it. It must not open by doing so, nor
        // change the order of the two that are open.
        Assert.False(Dialogs.GetDialog<StaffDialogBox>()!.IsActive());
        // A higher index among the nodes means further in front.
        Assert.True(upperDialog.Node.Index > lowerDialog.Node.Index);
    }

    [Fact]
    public void A_list_starts_at_its_top_when_its_dialog_opens_again()
    {
        var unlocks = Dialogs.GetDialog<UnlocksDialogBox>()!;
        unlocks.Show(1, 0, true);
        var list = unlocks.Node.GetFirstBelow<Engine.ScrollView>()!;
        // Scrolls down before hiding, because the dialog keeps its list between two openings and
        // would otherwise show the new content from the old position.
        list.Offset = new(0, 300);
        unlocks.Hide();
        unlocks.Show(2, 0, true);
        Assert.Equal(default, list.Offset);
    }

    [Fact]
    public void The_waiting_dialog_is_not_closed_by_the_reply_to_another_request()
    {
        var waitingDialog = Dialogs.GetDialog<TalkingToPlayfabDialogBox>()!;
        // Delays the reply to the next request, so that the dialog still has a reason to stay open
        // during the steps below.
        FaultyBackend.Break(FaultyBackend.ConnectionFault.Late, 2);
        BackendClient.Send(server => server.CustomEngine_MarkAsSeen(), _ => { }, blocksInput: true);
        var isWaitingForReply = true;
        // Gives the dialog a second reason to be open, which ends at once. The request that was
        // sent first must still hold it open.
        TalkingToPlayfabDialogBox.ShowWhile(() => isWaitingForReply);
        isWaitingForReply = false;
        // An error from a different endpoint must not count as the reply to the delayed request.
        PlayFabUtils.OnErrorCallback(new() { Message = "Full.", Endpoint = "Another" });
        RunSeconds(.1f);
        Assert.True(waitingDialog.IsActive());
        FaultyBackend.Repair();
        Assert.True(RunUntil(() => !waitingDialog.IsActive()));
    }

    /// <summary>
    /// The dialog that blocks input during a request is closed before the reply is handled.
    /// Otherwise a tutorial step, for example, wouldn't open, because a dialog covers the page.
    /// </summary>
    [Fact]
    public void The_waiting_dialog_is_closed_before_a_reply_is_handled()
    {
        // Each callback records whether a dialog was open at the moment it ran. Both entries must
        // be false, the first for a request and the second for a change of screen.
        var dialogOpenStates = new List<bool>();
        PlayFabUtils.SendRequest(new Career.GetInventoryRequest(), _ => dialogOpenStates.Add(Dialogs.IsDialogOpen()),
            blocksInput: true);
        // Proves that the dialog did open. Without this check, the test would also pass if input
        // were never blocked.
        Assert.True(Dialogs.IsDialogOpen());
        Assert.True(RunUntil(() => dialogOpenStates.Count == 1));
        Manager.ChangeScreen(UIScreenType.HireStaffScreen, () => dialogOpenStates.Add(Dialogs.IsDialogOpen()));
        Assert.True(Dialogs.IsDialogOpen());
        Assert.True(RunUntil(() => dialogOpenStates.Count == 2));
        Assert.DoesNotContain(true, dialogOpenStates);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void The_page_behind_a_dialog_does_not_flash_up_before_the_next_dialog_opens(bool isInputBlocked)
    {
        var wasPageVisible = false;
        // The short delay leaves a gap between the closing of the first question and the opening
        // of the next, in which the page could show through.
        FaultyBackend.Break(FaultyBackend.ConnectionFault.Late, .06f);
        ConfirmationDialog.Show(null, "No", () =>
        {
            PlayFabUtils.SendRequest(new Career.GetInventoryRequest(),
                _ => ConfirmationDialog.Show(null, "No", null, "Yes", "It has become dearer.", "Still?"),
                blocksInput: isInputBlocked);
        }, "Yes", "Sell the car?", "Sell?");
        Dialogs.OnContinueButton();
        Assert.True(RunUntil(() =>
        {
            // The page counts as visible when no question covers it and the display is not frozen.
            // The |= keeps a single bad moment from being forgotten once the next dialog is open.
            wasPageVisible |= !ConfirmationDialog.IsActive() && !Run.World.IsDisplayFrozen;
            return ConfirmationDialog.IsActive();
        }));
        Assert.False(wasPageVisible);
    }

    /// <summary>
    /// An offer may end while the machine sleeps. Its dialog then closes in the very long frame after that.
    /// </summary>
    [Fact]
    public void The_page_behind_a_closed_dialog_appears_in_the_next_frame_even_if_the_last_frame_was_very_long()
    {
        ConfirmationDialog.Show(null, "", null, "OK", "The race is over.", "Over");
        // After this long frame, the display may stay frozen for no more than the one ordinary
        // frame that follows the closing. A freeze that depended on the length of the last frame
        // would fail here.
        Run.World.RunFrame(600);
        Dialogs.OnContinueButton();
        Run.World.RunFrame();
        Assert.False(Run.World.IsDisplayFrozen);
    }

    [Fact]
    public void The_screen_stays_hidden_until_the_last_dialog_closes()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        // All is also true for a page without canvases, but the first check that the page is
        // hidden would then fail.
        static bool Seen() => Manager.currentScreen!.canvases.All(canvas => canvas.Enabled);
        var unlocks = Dialogs.GetDialog<UnlocksDialogBox>()!;
        (unlocks.hideScreenCanvases, ConfirmationDialog.hideScreenCanvases) = (true, true);
        SampleDialogs.Show(typeof(UnlocksDialogBox));
        ConfirmationDialog.Show(null, "No", () => { }, "Yes", "", "Sure?");
        // The second question replaces the first in the same dialog, so two dialogs are open, not
        // three.
        ConfirmationDialog.Show(null, "No", () => { }, "Yes", "", "Quite sure?");
        Assert.Equal(2, Dialogs.openDialogs.Count);
        Assert.False(Seen());

        // One press closes the confirmation dialog although it was shown twice. If each Show hid
        // the page once more, the page would stay hidden after both dialogs had closed.
        Dialogs.OnBackButton();
        Assert.Same(unlocks, Assert.Single(Dialogs.openDialogs));
        Assert.False(Seen());
        // Only now has the last dialog that hides the page gone, so its canvases must be enabled
        // again.
        unlocks.Hide();
        Assert.True(Seen());
        Assert.Empty(Dialogs.openDialogs);
    }
}
