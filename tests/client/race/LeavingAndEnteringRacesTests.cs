/*
 * Drives a simulated game client through leaving, cancelling, losing and re-entering races, and
 * checks that nothing from the earlier race, payment or login reaches the next one. A test
 * typically builds a `RaceTestFixture`, changes `Services.Current` or the fault settings of the
 * backend, and then advances frames with `RunUntil` or `RunFrame` until the game reacts. Because
 * `Game`, `Services.Current` and `UIManager.instance` are shared static state, the order of setup
 * matters: match options come before the race, and a wrapped backend comes before the request it
 * should hold. `LeaveRace`, `PayForRace` and `DelayingBackend` supply the steps that several tests
 * have in common.
 */
using System.Runtime.CompilerServices;
using Career;
using VLTShared;

namespace Tests;

/// <summary>After a race that ended early, the player must be able to enter the next one.</summary>
public class LeavingAndEnteringRacesTests
{
    private static global::Game Game => RaceTestFixture.Game;

    public enum LeaveMethod { Menu, GameRestart }

    /// <summary>
    /// Waits until the leader has reached lap 1, so that the race is really under way, then leaves
    /// by the chosen route. Both routes must end on the home screen, which the last call checks.
    /// </summary>
    private static void LeaveRace(RaceTestFixture run, LeaveMethod leaveMethod)
    {
        run.RunUntil(() => RaceTestFixture.View.LeaderLap >= 1);
        if (leaveMethod == LeaveMethod.GameRestart)
        {
            // `Game` reads the current instance, so the old one has to be remembered before the
            // restart. Waiting only for `IsActive` could succeed at once with the game that is
            // being left.
            var left = Game;
            App.instance.RestartGame(false, true);
            run.RunUntil(() => global::Game.IsActive() && Game != left);
        }
        else
        {
            var hud = run.CurrentScreen<SessionHUD>();
            // The three buttons are looked up before the first press and then pressed in order:
            // open the menu, forfeit, confirm.
            foreach (var button in new[]
                { hud.MenuOptionsButton, hud.optionsMenu.forfeitRaceButton, hud.optionsMenu.confirmForfeitButton })
                run.Press(button);
        }
        run.CurrentScreen<HomeScreen>();
    }

    /// <summary>
    /// A null `kind` starts a race directly through `run.Race`, without a career mode. The other
    /// cases start a career race of the given mode.
    /// </summary>
    [Theory]
    [InlineData(LeaveMethod.Menu, GameModes.Championship)]
    [InlineData(LeaveMethod.GameRestart, GameModes.Championship)]
    [InlineData(LeaveMethod.Menu, GameModes.Exhibition)]
    [InlineData(LeaveMethod.Menu, null)]
    [InlineData(LeaveMethod.GameRestart, null)]
    public void After_a_race_that_was_given_up_none_of_its_data_is_left(LeaveMethod leaveMethod, GameModes? kind)
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        UsageConsent.SetConsent(true);
        // Has to be set before the race starts. Five laps leave the race unfinished when
        // `LeaveRace` acts on lap 1.
        Services.Current.ConfigureMatchServer = options => options with { LapCount = 5 };
        if (kind is { } mode)
            run.StartCareerRace(mode);
        else
            run.Race(new(4, LapCount: 5));
        LeaveRace(run, leaveMethod);

        var session = Game.sessionManager;
        // Comparing one tuple checks the race, flag, standings, vehicles and quick race together,
        // so a failure shows which of them were left over.
        Assert.Equal((null, SessionManager.Flag.None, 0, 0, null),
            (session.localRace, session.flag, session.standings.Count, Game.vehicleManager.vehicleCount,
                Game.localSimManager.quickRace));
        Assert.Null(Services.Current.RaceSimulationStepSeconds);
        Assert.Equal(0, session.eventResultsManager.GetTyreOptionChoice(0));
    }

    /// <summary>
    /// Starts the race without waiting for the home page, so the change to the race page competes
    /// with a page change that is still going on.
    /// </summary>
    [Fact]
    public void If_a_race_starts_as_soon_as_the_game_is_open_the_race_page_still_appears()
    {
        var profile = Directory.CreateTempSubdirectory("undercut-race-");
        // The inner block disposes the game before its profile folder is deleted below.
        using (var run = new RunningGame(new() { Profile = profile.FullName, RandomSeed = 5 }))
        {
            run.StartRaceAtOnce(new(4, LapCount: 5));
            // Runs only ten frames per second, as on a slow machine. The
            // previous page is then still closing when the race begins.
            for (var i = 0; i < 2000 && UIManager.instance.currentScreenName != nameof(SessionHUD); i++)
                run.World.RunFrame(.1f);
            // The loop also ends after 2000 frames, which is 200 simulated seconds at .1 each, so
            // the page has to be checked again here.
            Assert.Equal(nameof(SessionHUD), UIManager.instance.currentScreenName);
        }
        profile.Delete(recursive: true);
    }

    /// <summary>
    /// There is no assertion at the end: the test passes if the game gets through the restart and
    /// the wait without an error.
    /// </summary>
    [Fact]
    public void Messages_about_an_old_match_do_not_disturb_a_new_login()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        Services.Current.ConfigureMatchServer = options => options with { LapCount = 12 };
        run.StartCareerRace(GameModes.Exhibition);
        // The backend fails before the restart, so the new login can't complete while the match
        // from the old session is still unfinished.
        FaultyBackend.Break();
        App.instance.RestartGame(false, true);
        var waitedFrames = 0;
        // The counter only grows in checks where the game is inactive, because `&&` skips it
        // otherwise. The wait ends at the 101st such check.
        run.RunUntil(() => !global::Game.IsActive() && ++waitedFrames > 100);
    }

    /// <summary>Holds requests back until <see cref="SendDelayedRequests"/> is called.</summary>
    /// <param name="function">The server function whose calls are held back; empty for all requests.</param>
    private sealed class DelayingBackend(IGameBackend backend, string function = "") : IGameBackend
    {
        /// <summary>
        /// Holds the requests in the order in which they were made. Each action captures its own
        /// request and callbacks, so requests with different reply types fit in one list.
        /// </summary>
        private readonly List<Action> _delayedRequests = [];

        public void Send<TReply>(BackendRequest<TReply> request, Action<TReply> onReply, Action<BackendError> onError)
            where TReply : class
        {
            // With a function name set, a request passes straight through unless it is an
            // `ExecuteFunctionRequest` whose function starts with that name. For another kind of
            // request the cast gives null, and null `!= true` holds, so it is sent at once. With
            // an empty name the first test fails and the request is held.
            if (function != ""
                && (request as ExecuteFunctionRequest)?.Function.StartsWith(function, StringComparison.Ordinal) != true)
                backend.Send(request, onReply, onError);
            else
                _delayedRequests.Add(() => backend.Send(request, onReply, onError));
        }

        /// <summary>
        /// Counts the requests that were held back. Sending them doesn't lower the count, because
        /// the list isn't cleared.
        /// </summary>
        public int Waiting => _delayedRequests.Count;

        /// <summary>
        /// Call this once per instance: the list keeps its entries, so a second call would send the
        /// same requests again.
        /// </summary>
        public void SendDelayedRequests()
        {
            // The real backend is put back first, so a request that a reply triggers goes directly
            // to it. If it came back here instead, the list would grow during `ForEach`, which
            // throws.
            Services.Current.Backend = backend;
            _delayedRequests.ForEach(sendRequest => sendRequest());
        }

        /// <summary>
        /// Updates still reach the wrapped backend, so requests that were let through can complete
        /// while others are held.
        /// </summary>
        public void Update() => backend.Update();
        public void EndLoginSession() => backend.EndLoginSession();
        public void Dispose() => backend.Dispose();
    }

    /// <summary>
    /// Cancels while the requests of the search are still held back, then lets them go, so that
    /// their replies arrive when the player is already on the home screen.
    /// </summary>
    [Fact]
    public void A_match_search_that_is_cancelled_early_disturbs_neither_the_home_screen_nor_the_next_search()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        Services.Current.ConfigureMatchServer = options => options with { LapCount = 2 };
        EmbeddedMatchServer.Open();
        // Pays before the backend is wrapped, so only requests made after the payment are delayed.
        PayForRace(run);
        var delayingBackend = new DelayingBackend(Services.Current.Backend!);
        Services.Current.Backend = delayingBackend;
        Game.raceQueueManager.GoToRace();
        run.Press(run.CurrentScreen<MatchmakingScreen>().cancelButton);
        run.CurrentScreen<HomeScreen>();
        delayingBackend.SendDelayedRequests();
        // The state is checked in each of the 200 frames, because a late reply might move the game
        // away only for a moment.
        for (var frame = 0; frame < 200; frame++)
        {
            run.RunFrame();
            Assert.IsType<PlayingAppState>(App.instance.stateManager.currentState);
        }
        Assert.Equal(MPManagerQueueStatus.Iddle, MultiplayerClient.instance.managers.queueManager.status);

        // The second search runs on the real backend, which `SendDelayedRequests` has restored.
        // Reaching the match resources shows that the cancelled search doesn't block it.
        PayForRace(run);
        Game.raceQueueManager.GoToRace();
        run.RunUntil(() => Game.stateManager.IsInState(EGameState.MultiplayerResources), 3000);
    }

    /// <summary>
    /// Pays for an exhibition race and returns once the payment callback has run, leaving the game
    /// ready for `GoToRace`. `onFrame` lets a caller act while the payment is pending, for example
    /// to release delayed requests.
    /// </summary>
    private static void PayForRace(RaceTestFixture run, Action? onFrame = null)
    {
        var paid = false;
        MultiplayerClient.instance.data.SetGameMode(GameModes.Exhibition);
        Game.raceQueueManager.PayForRace(GameModes.Exhibition, () => paid = true);
        // `onFrame` runs before the flag is read, so it is also called in the check that ends the
        // wait.
        run.RunUntil(() =>
        {
            onFrame?.Invoke();
            return paid;
        });
        Game.player.playerChampionshipData.GoRacing();
        // Closes open dialogs, so that they don't get in the way of the screens that follow.
        UIManager.instance.dialogBoxManager.HideAll(true);
    }

    /// <summary>
    /// Holds back only the forfeit request, while the payment for the next race is already being
    /// attempted.
    /// </summary>
    [Fact]
    public void A_player_who_gives_up_a_race_can_drive_the_next_one_even_if_the_backend_is_slow()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        Services.Current.ConfigureMatchServer = options => options with { LapCount = 5 };
        run.StartCareerRace(GameModes.Exhibition);
        // The filter compares the start of the function name, so other backend calls go on as
        // usual. The wrapper has to be in place before `LeaveRace` presses the forfeit button.
        var delayingBackend =
            new DelayingBackend(Services.Current.Backend!, nameof(IPostRaceFunctions.PostRace_ForfeitRace));
        Services.Current.Backend = delayingBackend;
        LeaveRace(run, LeaveMethod.Menu);
        // The fee for the next race can't be paid until the backend has answered that the last race was given up.
        var framesUntilBackendReply = 60;
        PayForRace(run, () =>
        {
            // The value is compared before it is lowered. It goes from 60 to 0 in 60 checks, the
            // 61st sends the requests, and after that it is negative, so they are sent only once.
            if (framesUntilBackendReply-- == 0) delayingBackend.SendDelayedRequests();
        });
        // A count above zero would mean that the fee was paid while the forfeit request was still
        // held back, and the delay would have tested nothing.
        Assert.InRange(framesUntilBackendReply, int.MinValue, 0);
        Game.raceQueueManager.GoToRace();
        run.RunUntil(() => Game.stateManager.IsInState(EGameState.MultiplayerResources), 3000);
    }

    /// <summary>
    /// The reply arrives during the race, and its callback asks for the HQ screen. The player must
    /// stay on the race's tyre page.
    /// </summary>
    [Fact]
    public void A_late_reply_does_not_take_a_player_out_of_his_race()
    {
        using var run = new RaceTestFixture();
        var hasBackendReplied = false;
        // The fault is switched on only around this one request. `Repair` follows before the race
        // starts, so the race's own requests meet a working backend.
        FaultyBackend.Break(FaultyBackend.ConnectionFault.Late, 30);
        BackendClient.Send(server => server.Championship_HasRaceFeesToRefund(), _ =>
        {
            hasBackendReplied = true;
            UIManager.instance.ChangeScreen(UIScreenType.HQScreen);
        }, skip_queue: true);
        FaultyBackend.Repair();
        run.StartCareerRace(shouldChooseTyres: false);
        // Makes sure that the reply really is late. If it had arrived before the race, the rest of
        // the test would prove nothing.
        Assert.False(hasBackendReplied);
        run.RunUntil(() => hasBackendReplied);
        // Gives a screen change 30 frames to take effect, so that an unwanted one would be seen by
        // the check below.
        for (var frame = 0; frame < 30; frame++) run.RunFrame();
        Assert.IsType<TyreSelectScreen>(UIManager.instance.currentScreen);
    }

    /// <summary>
    /// Two causes could each report the failure: the lost match server and the late replies. The
    /// player should have to dismiss one message only.
    /// </summary>
    [Fact]
    public void A_player_whose_match_fails_while_the_backend_is_slow_is_told_only_once()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        Services.Current.ConfigureMatchServer = options => options with { LapCount = 12 };
        run.StartCareerRace(GameModes.Exhibition);
        // The server is taken away from the services but kept in a local variable, and
        // `GC.KeepAlive` at the end stops it from being collected while the test is running.
        var server = Services.Current.EmbeddedMatchServer!;
        Services.Current.EmbeddedMatchServer = null;
        var delayingBackend = new DelayingBackend(Services.Current.Backend!);
        Services.Current.Backend = delayingBackend;
        // While the backend is slow, the game asks it only once for the
        // player's match. It sends no other request before the reply.
        for (var frame = 0; frame < 900; frame++) run.RunFrame();
        // Shows that after 900 frames one request is held, and that no sequential request is
        // queued behind it.
        Assert.Equal((1, 0), (delayingBackend.Waiting, Services.Current.BackendCallTracker.SequentialRequests.Count));
        // Time moves on by 20 seconds before the replies arrive, so the game handles them as old
        // ones.
        Services.Current.Clock.ShiftTime(TimeSpan.FromSeconds(20));
        delayingBackend.SendDelayedRequests();
        run.CurrentScreen<HomeScreen>();
        // Dismisses the one expected message. A second one would have to open within the next 100
        // frames to be caught below.
        run.WaitForMessage().OnContinueButton();
        for (var frame = 0; frame < 100; frame++) run.RunFrame();
        Assert.Empty(UIManager.instance.dialogBoxManager.openDialogs.OfType<GenericConfirmationDialogBox>());
        GC.KeepAlive(server);
    }

    /// <summary>
    /// When the career is opened on another machine, the game on this machine has to log in
    /// again. After a race, it does so at once, so that the player soon sees the result.
    /// </summary>
    [Fact]
    public void A_player_who_opens_his_career_on_another_machine_during_a_race_soon_gets_its_result()
    {
        using var run = new RaceTestFixture(seed: 4);
        run.StartCareerRace();
        var isOtherMachineLinked = false;
        // Links the second machine to the player's account through the game's own session, which
        // must finish before that machine can log in.
        PlayFabUtils.SendRequest(new LinkIdentityRequest("another-machine"), _ => isOtherMachineLinked = true);
        run.RunUntil(() => isOtherMachineLinked);
        // The other machine's login goes straight to the server with a ticket variable of its own,
        // so the running game isn't told about it.
        string? otherMachineLoginTicket = null;
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.HandleRequest(new LoginRequest("another-machine"),
            ref otherMachineLoginTicket);
        run.RunToPodium();
        run.CurrentScreen<RacePodiumScreen>();
        // Holds the frame number at which the podium is shown, as the start of the time measured
        // below.
        var flag = Engine.Clock.FrameNumber;
        run.PressContinueUntil(() => UIManager.instance.currentScreen is not RacePodiumScreen);
        // Allows at most 450 frames, which include any new login, between the podium and the next
        // page.
        Assert.InRange(Engine.Clock.FrameNumber - flag, 0, 15 * 30);
        run.CurrentScreen<HomeScreen>();
        Assert.Equal(Localisation.Localise(Texts.RaceResultsInfo), run.WaitForMessage().text.Text);
    }

    /// <summary>
    /// The notice has to appear in the lobby itself, once, and dismissing it must not take the
    /// player to another page.
    /// </summary>
    [Fact]
    public void A_player_in_a_lobby_is_told_there_that_his_race_was_cancelled()
    {
        using var run = new RaceTestFixture();
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(
            MultiplayerClient.instance.data.mPlayfabPlayerID, account => Backend.NewAccount.StartInSeries(account));
        // The account was changed on the server only, so the game restarts to load it.
        run.RestartGame();
        UIManager.instance.ChangeScreen(UIScreenType.CreateLobbyScreen);
        run.CurrentScreen<CreateLobbyScreen>().createLobbyButton.Click();
        run.CurrentScreen<LobbyScreen>();
        Game.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.RaceRefund);
        run.WaitForMessage().OnContinueButton();
        // Leaves time for a repeated message or a page change before both are ruled out.
        for (var frame = 0; frame < 60; frame++) run.RunFrame();
        Assert.Empty(UIManager.instance.dialogBoxManager.openDialogs.OfType<GenericConfirmationDialogBox>());
        Assert.IsType<LobbyScreen>(UIManager.instance.currentScreen);
    }

    /// <summary>
    /// The way back to the home screen is requested while the backend is down, and must be
    /// completed once it answers again.
    /// </summary>
    [Fact]
    public void A_player_who_leaves_an_event_during_an_outage_returns_to_the_home_screen_after_it()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        MultiplayerClient.instance.data.SetGameMode(GameModes.Event);
        FaultyBackend.Break();
        MultiplayerManager.GoToFrontend();
        // Lets the outage last for 300 frames, so that the game has already run into it before the
        // repair.
        for (var frame = 0; frame < 300; frame++) run.RunFrame();
        FaultyBackend.Repair();
        run.RunUntil(() =>
        {
            // Confirms whichever dialog comes first in each check, as the number of error messages
            // isn't fixed. The null checks cover moments when there is no dialog manager or no
            // open dialog.
            UIManager.instance.dialogBoxManager?.openDialogs.FirstOrDefault()?.OnContinueButton();
            return UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen };
        }, 3000);
    }

    /// <summary>
    /// Two messages compete here: the one about the last race and the one about the returned fee.
    /// The fee message must be the one that is shown after leaving the queue.
    /// </summary>
    [Fact]
    public void A_player_who_leaves_a_queue_is_told_that_his_fee_was_returned()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        MatchPhaseState.ShowHomeScreen();
        run.CurrentScreen<HomeScreen>();
        // Clears messages from the start of the game, so that `WaitForMessage` can't pick up one
        // of them at the end.
        UIManager.instance.dialogBoxManager.HideAll(true);
        // When he enters the race from another page, a message about his last one may still wait on the home screen.
        UIManager.instance.ChangeScreen(UIScreenType.CalendarScreen);
        run.CurrentScreen<CalendarScreen>();
        // Creates the notice about the last race while the calendar is open, away from the home
        // screen.
        Game.raceQueueManager.CheckForRaceRefund(Texts.RaceLost);
        Game.raceQueueManager.PayForRace(GameModes.Exhibition,
            () => Game.raceQueueManager.EnterRaceQueue(GameModes.Exhibition));
        run.RunUntil(() => Game.raceQueueManager.isInQueue);
        Game.raceQueueManager.RemoveFromQueue(false);
        Assert.Equal(Localisation.Localise(Texts.RaceFeeReturned), run.WaitForMessage().text.Text);
    }

    /// <summary>The game enters a tournament's races by itself, whatever the player is reading.</summary>
    [Fact]
    public void A_race_that_is_entered_while_the_player_reads_about_a_cancelled_one_is_not_left_again()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        MatchPhaseState.ShowHomeScreen();
        run.CurrentScreen<HomeScreen>();
        var queue = Game.raceQueueManager;
        // The first payment only serves to queue the notice. The second one below enters the queue
        // while that notice is still open.
        queue.PayForRace(GameModes.Exhibition, () => queue.QueueRefundNotification(Texts.RaceLost));
        Assert.Equal(Localisation.Localise(Texts.RaceLost), run.WaitForMessage().text.Text);
        queue.PayForRace(GameModes.Exhibition, () => queue.EnterRaceQueue(GameModes.Exhibition));
        run.RunUntil(() => queue.isInQueue);
        // Confirming the old notice is the critical step: it must not take the player out of the
        // queue that he has entered since.
        run.WaitForMessage().OnContinueButton();
        for (var frame = 0; frame < 60; frame++) run.RunFrame();
        Assert.True(queue.isInQueue);
    }

    /// <summary>
    /// The payment is confirmed only after the player has turned to the lobby, so its callback must
    /// not run and the fee must go back.
    /// </summary>
    [Fact]
    public void A_player_who_joins_a_friends_lobby_while_paying_for_another_race_gets_the_fee_back()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        MatchPhaseState.ShowHomeScreen();
        run.CurrentScreen<HomeScreen>();
        var delayingBackend =
            new DelayingBackend(Services.Current.Backend!, nameof(IRaceEntryFunctions.Championship_PayForRace));
        Services.Current.Backend = delayingBackend;
        var queue = Game.raceQueueManager;
        var hasEnteredPaidRace = false;
        queue.PayForRace(GameModes.Exhibition, () => hasEnteredPaidRace = true);
        // Waits until the payment request is actually held, so that the link arrives between the
        // request and its reply.
        run.RunUntil(() => delayingBackend.Waiting > 0);
        DeeplinkListener.instance!.OnDeeplink(ShareWrapper.CreateLobbyLink(DeeplinkListener.LinkPrefix, "ABCDEFGH",
            PlayFabUtils.GetClientFullVersion()));
        run.CurrentScreen<RaceWithFriendsLoadingScreen>();
        delayingBackend.SendDelayedRequests();
        // The fee has to be recorded first. Otherwise the later wait for null would succeed
        // without any refund.
        run.RunUntil(() => queue.paidFee != null);
        // The room doesn't exist, so the player returns to the home screen.
        run.CurrentScreen<HomeScreen>();
        run.WaitForMessage().OnContinueButton();
        run.RunUntil(() => queue.paidFee == null);
        // The callback would have entered the race that the player had turned away from.
        Assert.False(hasEnteredPaidRace);
    }

    [Fact]
    public void A_player_whose_game_restarts_into_a_friends_lobby_gets_the_fee_for_another_race_back()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        // The empty callback never enters a queue, so the fee stays paid but unused when the game
        // restarts.
        Game.raceQueueManager.PayForRace(GameModes.Exhibition, () => { });
        run.RunUntil(() => Game.raceQueueManager.paidFee != null);
        UIManager.instance.ChangeScreen(UIScreenType.CreateLobbyScreen);
        run.CurrentScreen<CreateLobbyScreen>().createLobbyButton.Click();
        run.CurrentScreen<LobbyScreen>();
        App.instance.RestartGame(false, true);
        // Waits until the old game is gone. Otherwise the next line could find the lobby page from
        // before the restart.
        run.RunUntil(() => !global::Game.IsActive());
        run.CurrentScreen<LobbyScreen>();
        run.WaitForMessage().OnContinueButton();
        run.RunUntil(() => Game.raceQueueManager.paidFee == null);
    }

    /// <summary>
    /// Compares the livery before, during and after an event. It also covers leaving an event with
    /// a fee, which shows a message, and a free one, which must not.
    /// </summary>
    [Fact]
    public void The_players_cars_use_an_event_livery_only_while_he_takes_part_in_the_event()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        run.AdvanceClock(RaceTestFixture.GetTimeUntilEvent(eventData => eventData.hasTeamSelect));
        run.RestartGame();
        var events = Game.eventManager;
        var queue = Game.raceQueueManager;
        // Stays 0 until the callback of the team choice runs, so a positive value also shows that
        // the choice has been accepted.
        var eventTeamLiveryId = 0;
        events.SelectTeam(events.GetEventTeams()[2], () => eventTeamLiveryId = events.GetEventTeams()[2].liveryID);
        run.RunUntil(() => eventTeamLiveryId > 0);
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(
            MultiplayerClient.instance.data.mPlayfabPlayerID,
            account => account.Player.Set(PlayerDataKeys.PLAYER_LIVERY_ID, 149));
        // Deletes the player's livery from the preferences, as if the game ran on another machine.
        Engine.Preferences.Delete(PreferenceKeys.PlayerLivery);
        Engine.Preferences.Save();
        run.RestartGame();
        // The preferences no longer hold a livery, so 149 can only have come from the account on
        // the server.
        Assert.Equal(149, Livery());
        EnterEvent();
        Assert.Equal(eventTeamLiveryId, Livery());
        Game.raceQueueManager.RemoveFromQueue(false);
        // Checked directly after leaving the queue, without running a frame: the livery has to
        // change back at once.
        Assert.Equal(149, Livery());
        run.WaitForMessage().OnContinueButton();
        run.RunUntil(() => Game.raceQueueManager.paidFee == null);

        // After a free race, there is no fee to give back.
        run.AdvanceClock(RaceTestFixture.GetTimeUntilEvent(eventData => eventData.isEventCurrencyPayment));
        run.RestartGame();
        EnterEvent();
        Game.raceQueueManager.RemoveFromQueue(false);
        for (var frame = 0; frame < 60; frame++) run.RunFrame();
        Assert.Empty(UIManager.instance.dialogBoxManager.openDialogs.OfType<GenericConfirmationDialogBox>());

        static int? Livery() => Game.player.team.GetLiveryData()?.ID;

        // Closes old dialogs first, then pays and enters the queue from the payment callback, and
        // returns once the game is in the queue.
        void EnterEvent()
        {
            UIManager.instance.dialogBoxManager.HideAll(true);
            Game.raceQueueManager.PayForRace(GameModes.Event,
                () => Game.raceQueueManager.EnterRaceQueue(GameModes.Event));
            run.RunUntil(() => Game.raceQueueManager.isInQueue);
        }
    }

    /// <summary>
    /// The payment is taken before the last start but confirmed after it, so no race is left to
    /// enter and the tokens must come back.
    /// </summary>
    [Fact]
    public void A_fee_is_returned_if_an_events_last_race_has_begun_before_the_payment_was_confirmed()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var timeFromWednesdayToEventEnd = TimeSpan.FromDays(4.5);
        // Goes to seven minutes before the end of the event, where only its last start remains.
        // The pattern picks an event that costs tokens and has no team choice.
        run.AdvanceClock(RaceTestFixture.GetTimeUntilEvent(eventData => eventData is
                { feeTokens: > 0, isEventCurrencyPayment: false, hasTeamSelect: false })
            + timeFromWednesdayToEventEnd - TimeSpan.FromMinutes(7));
        run.RestartGame();
        UIManager.instance.dialogBoxManager.HideAll(true);
        var queue = Game.raceQueueManager;
        // Moves to five seconds before that start, when entry is still open, as the next check
        // confirms.
        run.AdvanceClock(queue.GetTimeToNextStart(GameModes.Event) - TimeSpan.FromSeconds(5));
        Assert.Equal(0, queue.GetSecondsUntilEntryOpens(GameModes.Event));
        // Read before the payment, so that the final comparison shows that the whole fee was
        // returned.
        var tokens = Game.financeManager.Get(CurrencyType.Tokens);

        // The backend takes the fee at once, but its reply gets lost. The game gets it only after the start.
        var isReplyLost = false;
        // Only the first payment request triggers the fault. The flag is set before the connection
        // breaks, so repeated requests for the same payment get through.
        FaultyBackend.Current.RequestSent += request =>
        {
            if (isReplyLost || request is not ExecuteFunctionRequest { Function: var function }
                || !function.StartsWith("Championship_PayForRace"))
                return;
            isReplyLost = true;
            FaultyBackend.Break(FaultyBackend.ConnectionFault.Deaf, 10);
        };
        // Restores the connection as soon as a request has completed, so that the game can learn
        // of the payment and ask for the refund.
        FaultyBackend.Current.RequestCompleted += _ => FaultyBackend.Repair();
        queue.PayForRace(GameModes.Event, () => queue.EnterRaceQueue(GameModes.Event));
        Assert.Equal(Localisation.Localise(Texts.NotPossibleNowTitle), run.WaitForMessage().title.Text);
        run.RunUntil(() => queue.paidFee == null);
        Assert.False(queue.isInQueue);
        Assert.Equal(tokens, Game.financeManager.Get(CurrencyType.Tokens));
    }

    /// <summary>
    /// Moves the team numbers away from their usual values. A lookup that relied on them would then
    /// find the wrong team or none.
    /// </summary>
    [Fact]
    public void The_event_team_that_the_player_has_chosen_is_recognised_by_its_livery_not_by_its_team_number()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        run.AdvanceClock(RaceTestFixture.GetTimeUntilEvent(eventData => eventData.hasTeamSelect));
        run.RestartGame();
        var events = Game.eventManager;
        var serverEvents = ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.Content.WeeklyEvents;
        var eventID = events.GetEventChampionshipData()!.id;
        // Client and server data are changed alike, and the championship's list shifts with the
        // teams: number 3 becomes 1003 in both places, so they still refer to each other.
        foreach (var (championship, teams) in new[]
            {
                (events.GetEventChampionshipData()!, events.GetEventTeams().ToArray()),
                (Array.Find(serverEvents.EventsChampionshipData, championship => championship.id == eventID)!,
                    serverEvents.EventsTeamsData),
            })
        {
            championship.teamIds = [.. championship.teamIds.Select(team => team + 1000)];
            foreach (var team in teams) team.teamID += 1000;
        }
        var chosenTeam = events.GetEventTeams()[1];
        var hasChosenTeam = false;
        events.SelectTeam(chosenTeam, () => hasChosenTeam = true);
        run.RunUntil(() => hasChosenTeam);
        Assert.Equal(chosenTeam.teamID, events.selectedTeamID);
        Game.raceQueueManager.PayForRace(GameModes.Event, () => Game.raceQueueManager.EnterRaceQueue(GameModes.Event));
        run.RunUntil(() => Game.raceQueueManager.isInQueue);
        // Identifies the team by the first driver of its first car, which doesn't depend on the
        // changed numbers.
        Assert.Equal(chosenTeam.driversCar1[0], events.FindRaceDriver(new() { EventID = eventID }, 0, out _)!.itemId);
    }

    [Fact]
    public void An_event_is_shown_on_time_even_if_it_was_requested_just_before_it_began()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var clock = Services.Current.Clock;
        // The event begins one day after the start of next week, so the time is always in the
        // future.
        var startTime = Career.DayAndWeekCalculator
            .GetWeekStart(Career.DayAndWeekCalculator.WeekIndex(clock.UtcNow) + 1).AddDays(1);
        // Restarts the game one hour before the event, so that it begins with data from before the
        // start.
        run.AdvanceClock(startTime.AddHours(-1) - clock.UtcNow);
        run.RestartGame();
        var events = Game.eventManager;
        // Makes the game believe that the backend's clock is a second
        // ahead, as if the two clocks had drifted apart since the start.
        Services.Current.ServerTimeOffset = TimeSpan.FromSeconds(1);
        events.TryUpdateData(true);
        run.RunUntil(() => !events.IsUpdating);
        clock = Services.Current.Clock;
        // Holds the clock half a second before the start. With the offset of one second, the
        // backend's time already seems to be half a second past it, but the event must not be
        // running yet.
        clock.Hold(startTime.AddSeconds(-.5));
        for (var frame = 0; frame < 10; frame++) run.RunFrame();
        Assert.False(events.IsEventRunning());
        // Moves from .5 seconds before the start to .5 seconds after it, and the event has to
        // appear without a restart.
        clock.ShiftTime(TimeSpan.FromSeconds(1));
        run.RunUntil(events.IsEventRunning, 3000);

        // When an event ends, its leaderboard page closes.
        UIManager.instance.dialogBoxManager.HideAll(true);
        UIManager.instance.ChangeScreen(UIScreenType.EventsScreen);
        run.CurrentScreen<EventsScreen>().leaderboardButton.Click();
        run.CurrentScreen<LeaderboardScreen>();
        // Two seconds more than the remaining time put the clock clearly past the end of the
        // event.
        clock.ShiftTime(events.GetEventEndTimeSpan() + TimeSpan.FromSeconds(2));
        run.CurrentScreen<HomeScreen>();
    }

    [Fact]
    public void After_leaving_a_race_the_next_one_uses_its_own_pit_stop_orders_and_points_table()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        run.StartCareerRace();
        // The result isn't needed. The call makes the session look up the championship points,
        // which must not be used for the exhibition race later.
        RaceTestFixture.Session.GetPointsForPosition(1, GameModes.Championship, null);
        LeaveRace(run, LeaveMethod.Menu);

        run.AdvanceClock();
        Services.Current.ConfigureMatchServer = options => options with { LapCount = 5 };
        run.StartCareerRace(GameModes.Exhibition);
        var car = RaceTestFixture.View.Cars.First(car => car.IsPlayerCar);
        run.RunUntil(() => car.CompletedLaps == 1);
        car.DriverOrderReceiver!.Pit(VLTShared.TyreSet.Compound.Hard, false, null);
        // The order takes effect only when the car reaches its pit stop, so the tyres are checked
        // after the stop has been counted.
        run.RunUntil(() => car.PitStopCount == 1, 3000);
        Assert.Equal(VLTShared.TyreSet.Compound.Hard, car.Tyres);
        // Read before the points are cached explicitly. If they were left over from the first
        // race, they could differ from the value read after `CacheRacePoints`.
        var pointsForWin = RaceTestFixture.Session.GetPointsForPosition(1, GameModes.Exhibition, null);
        RaceTestFixture.Session.CacheRacePoints(GameModes.Exhibition, null);
        Assert.Equal(RaceTestFixture.Session.GetPointsForPosition(1, GameModes.Exhibition, null), pointsForWin);
    }

    /// <summary>
    /// Presses Continue as early as possible, and records every page between the chequered flag and the home screen.
    /// </summary>
    [Fact]
    public void Between_the_chequered_flag_and_the_home_screen_each_page_appears_only_once()
    {
        using var run = new RaceTestFixture();
        run.StartCareerRace();
        var hud = run.CurrentScreen<SessionHUD>();
        run.RunUntil(() => RaceTestFixture.Session.flag == SessionManager.Flag.Chequered, 60_000);
        // If the player's own car finishes last, there is no Continue button, because no other cars are still racing.
        run.RunUntil(() => hud.continueButton.Node.Active || RaceTestFixture.Session.hasSessionEnded);
        // Without the button the session has already ended. With it, pressing has to end the
        // session almost at once, hence the small limit of 5.
        if (hud.continueButton.Node.Active)
        {
            run.Press(hud.continueButton);
            run.RunUntil(() => RaceTestFixture.Session.hasSessionEnded, 5);
        }
        // Ending the session early must still settle the result of the cars that were on track:
        // each has finished or is out.
        Assert.All(RaceTestFixture.View.Cars, car => Assert.True(car.HasFinished || car.IsOutOfRace));

        var podium = run.CurrentScreen<RacePodiumScreen>();
        PressContinue();
        // After Continue, all driver cards must be shown within a limit of 2, rather than one
        // after another.
        run.RunUntil(() => podium.driverCards.All(card => card.states.Active), 2);
        run.RunUntil(() => PostRaceRewards.GetPostRaceRewards() != null);
        run.Continue<PostRaceRewardsScreen>();

        var seenScreens = new List<string>();
        run.PressContinueUntil(() =>
        {
            // Adds a page only when it differs from the last one. A page that stays open counts
            // once, but A, B, A is recorded as three entries, so it fails the comparison with its
            // distinct values A, B.
            if (seenScreens.LastOrDefault() != UIManager.instance.currentScreenName)
                seenScreens.Add(UIManager.instance.currentScreenName);
            return UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen };
        });
        Assert.DoesNotContain(nameof(TitleLoadingScreen), seenScreens);
        Assert.Equal(seenScreens.Distinct(), seenScreens);

        void PressContinue()
        {
            // Waits until the page accepts the button, as a press before that would come too
            // early.
            run.RunUntil(() => PostRace.CanContinue);
            UIManager.instance.navigationBars.postRaceTopBar.OnContinueButton();
        }
    }

    [Fact]
    public void If_a_circuit_is_requested_then_another_and_then_the_first_again_the_first_is_shown()
    {
        using var run = new RaceTestFixture();
        var session = RaceTestFixture.Session;
        var one = Game.circuitManager.circuits[0];
        // The second circuit must use another scene, so that loading it really replaces the first.
        // The three requests follow each other without a frame in between, so they overlap.
        foreach (var circuit in new[]
            { one, Game.circuitManager.circuits.First(other => other.Scene != one.Scene), one })
            RaceLoader.instance.LoadRace(circuit);
        run.RunUntil(() => session.isCircuitLoaded, 300);
        session.SetCircuitActive(true);
        for (var frame = 0; frame < 60; frame++) run.RunFrame();
        // Checks both that the circuit is active and that it is the one requested last, since the
        // second could have finished loading later.
        Assert.Equal((true, one.CircuitEnum), (session.isCircuitActive, session.circuit!.circuitNumber));
    }

    [Fact]
    public void Memory_used_by_the_race_before_last_is_freed()
    {
        using var run = new RaceTestFixture();
        // Only weak references leave the local function, so the test itself doesn't keep the first
        // race alive. The second race replaces whatever the game still holds from the latest one.
        var weakReferencesToFirstRace = Race(4);
        Race(7);
        // One collection isn't enough for objects with finalizers: they are finalized after the
        // first and can be freed only by a later one.
        for (var i = 0; i < 3; i++)
        {
            GC.Collect();
            GC.WaitForPendingFinalizers();
        }
        // The target of a collected object is null, and `OfType` drops nulls, so whatever remains
        // is still in memory.
        Assert.Empty(weakReferencesToFirstRace.Select(reference => reference.Target).OfType<object>());

        // If this were inlined, its temporary references could live on in the test method and keep
        // the race from being collected.
        [MethodImpl(MethodImplOptions.NoInlining)]
        WeakReference[] Race(int circuit)
        {
            run.Race(new(circuit, LapCount: 2));
            WeakReference[] raceReferences =
            [
                new(RaceTestFixture.Session.circuit), new(UIManager.instance.currentScreen),
                .. RaceTestFixture.Session.standings.Select(car => new WeakReference(car.visualVehicle))
            ];
            LeaveRace(run, LeaveMethod.Menu);
            return raceReferences;
        }
    }
}
