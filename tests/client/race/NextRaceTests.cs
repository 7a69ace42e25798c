/*
 * Drives the whole game through the moments when a race is left, lost or finished and the player
 * goes home, queues or races again, often while backend answers are late or missing. Each test
 * creates a run, brings the game into a state and advances it until a condition holds; the run is
 * disposed at the end. Leave and Enter are shared ways out of a race and into a paid one, and
 * HoldingBackend decides when requests reach the real backend. Game, services and UI are reached
 * through static members, so order matters: the match server is configured before the race that
 * should use it, and a backend wrapper goes in only once the steps that need answers are over.
 */
using System.Runtime.CompilerServices;
using Career;
using VLTShared;

namespace Tests;

/// <summary>After a race that ended early, the player must be able to enter the next one.</summary>
public class NextRaceTests
{
    /// <summary>
    /// Looked up at each use instead of being stored, because a restart replaces the game object.
    /// Leave depends on this when it compares the current game with the one it left.
    /// </summary>
    private static global::Game Game => RaceRun.Game;

    public enum Way { Menu, Restart }

    /// <summary>
    /// Waits for the first lap, so that a race really under way is left, then goes by the chosen
    /// way and returns only when the home screen is reached.
    /// </summary>
    private static void Leave(RaceRun run, Way way)
    {
        run.RunUntil(() => RaceRun.View.Lap >= 1);
        if (way == Way.Restart)
        {
            // The old game can still count as active just after the restart is asked for, so the
            // wait also demands a different object.
            var left = Game;
            App.instance.RestartGame(false, true);
            run.RunUntil(() => global::Game.IsActive() && Game != left);
        }
        else
        {
            var display = run.CurrentScreen<SessionHUD>();
            // The order is that of the menus: open the options, choose to forfeit, confirm. All
            // three buttons are read from the HUD before the first is pressed.
            foreach (var button in new[] { display.MenuOptionsButton, display.optionsMenu.forfeitRaceButton, display.optionsMenu.confirmForfeitButton }) run.Press(button);
        }
        run.CurrentScreen<HomeScreen>();
    }

    [Theory]
    [InlineData(Way.Menu, GameModes.Championship)]
    [InlineData(Way.Restart, GameModes.Championship)]
    [InlineData(Way.Menu, GameModes.Exhibition)]
    [InlineData(Way.Menu, null)]
    [InlineData(Way.Restart, null)]
    public void At_home_nothing_is_left_of_a_race_that_was_not_driven_to_its_end(Way way, GameModes? kind)
    {
        using var run = new RaceRun(isSeasoned: true);
        UsageConsent.Answer(true);
        // With five laps, leaving in the first one is well before the end.
        Services.Current.ConfigureMatchServer = options => options with { Laps = 5 };
        // A null kind means a race outside the career, which is started with its own lap count.
        if (kind is { } mode) run.CareerRace(mode);
        else run.Race(new(4, Laps: 5));
        Leave(run, way);

        // Read only after Leave, since a restart gives the game a new session manager.
        var session = Game.sessionManager;
        // Comparing one tuple makes a failure show all five values together, not just the first
        // that is wrong.
        Assert.Equal((null, SessionManager.Flag.None, 0, 0, null), (session.raceOrders, session.flag, session.standings.Count, Game.vehicleManager.vehicleCount, Game.localSimManager.quickRace));
        Assert.Null(Services.Current.RaceStep);
        Assert.Equal(0, session.eventResultsManager.GetTyreOptionChoice(0));
    }

    [Fact]
    public void Whoever_races_in_the_first_moment_at_home_finds_the_pages_of_his_race()
    {
        var profile = Directory.CreateTempSubdirectory("undercut-race-");
        // The inner block disposes the run before its profile directory is deleted below.
        using (var run = new GameRun(new() { Profile = profile.FullName, Seed = 5 }))
        {
            run.RaceAtOnce(new(4, Laps: 5));
            // On a slow machine, the last page is still closing when the next race begins.
            for (var i = 0; i < 2000 && UIManager.instance.currentScreenName != nameof(SessionHUD); i++) run.World.Frame(.1f);
            // The loop above also ends quietly after 2000 frames, so this assertion is what tells
            // success from running out of frames.
            Assert.Equal(nameof(SessionHUD), UIManager.instance.currentScreenName);
        }
        profile.Delete(recursive: true);
    }

    [Fact]
    public void News_of_a_match_disturbs_nobody_who_logs_in_anew()
    {
        using var run = new RaceRun(isSeasoned: true);
        Services.Current.ConfigureMatchServer = options => options with { Laps = 12 };
        run.CareerRace(GameModes.Exhibition);
        FaultyBackend.Break();
        App.instance.RestartGame(false, true);
        var waited = 0;
        // The counter rises only while no game is active, because && skips it otherwise. The wait
        // therefore ends at the 101st such check. There is no assertion; the test rests on the
        // wait coming to its end.
        run.RunUntil(() => !global::Game.IsActive() && ++waited > 100);
    }

    /// <summary>Holds requests back until <see cref="LetThrough"/> is called.</summary>
    /// <param name="function">The server function whose calls are held back; empty for all requests.</param>
    private sealed class HoldingBackend(IGameBackend backend, string function = "") : IGameBackend
    {
        /// <summary>
        /// Each entry keeps a request with both its callbacks, in the order of sending. Entries
        /// stay after their release, so Waiting counts what was ever held back, and LetThrough is
        /// meant to be called once.
        /// </summary>
        private readonly List<Action> _held = [];

        public void Send<TReply>(BackendRequest<TReply> request, Action<TReply> onReply, Action<BackendError> onError) where TReply : class
        {
            // With a function name given, only function calls whose name starts with it are held.
            // A request of another type makes the cast null, which is not true, and so goes
            // straight on.
            if (function != "" && (request as ExecuteFunctionRequest)?.Function.StartsWith(function, StringComparison.Ordinal) != true) backend.Send(request, onReply, onError);
            else _held.Add(() => backend.Send(request, onReply, onError));
        }

        public int Waiting => _held.Count;

        public void LetThrough()
        {
            // The real backend is put back first. Replies may cause new requests, and if those
            // still came here they would be added to the list during ForEach, which throws when
            // its list changes.
            Services.Current.Backend = backend;
            _held.ForEach(send => send());
        }

        /// <summary>
        /// Only sending is held back. Updates still reach the wrapped backend, and disposing the
        /// wrapper disposes that backend too.
        /// </summary>
        public void Update() => backend.Update();
        public void ForgetSession() => backend.ForgetSession();
        public void Dispose() => backend.Dispose();
    }

    [Fact]
    public void A_search_that_was_cancelled_before_it_began_troubles_neither_home_nor_the_next_one()
    {
        using var run = new RaceRun(isSeasoned: true);
        Services.Current.ConfigureMatchServer = options => options with { Laps = 2 };
        EmbeddedMatchServer.Open();
        Enter(run);
        // Wrapped only after Enter has seen the fee paid, so that what is held back begins with
        // the search itself.
        var slow = new HoldingBackend(Services.Current.Backend!);
        Services.Current.Backend = slow;
        Game.raceQueueManager.GoToRace();
        run.Press(run.CurrentScreen<MatchmakingScreen>().cancelButton);
        run.CurrentScreen<HomeScreen>();
        slow.LetThrough();
        // The held requests are now answered for a search that no longer exists. The state is
        // checked in each frame, because a short detour out of the playing state would be missed
        // by one check at the end.
        for (var frame = 0; frame < 200; frame++)
        {
            run.Frame();
            Assert.IsType<PlayingAppState>(App.instance.stateManager.currentState);
        }
        Assert.Equal(MPManagerQueueStatus.Iddle, MultiplayerClient.instance.managers.queueManager.status);

        // A second search must get as far as loading the race, which shows that the cancelled one
        // left nothing that blocks it.
        Enter(run);
        Game.raceQueueManager.GoToRace();
        run.RunUntil(() => Game.stateManager.IsInState(EGameState.MultiplayerResources), 3000);
    }

    /// <summary>
    /// Pays for an exhibition race and returns once the payment's callback has run, with the player
    /// set to go racing and dialog boxes hidden. The optional action runs at each check of the
    /// wait, before the payment is looked at.
    /// </summary>
    private static void Enter(RaceRun run, Action? eachFrame = null)
    {
        var paid = false;
        MultiplayerClient.instance.data.SetGameMode(GameModes.Exhibition);
        Game.raceQueueManager.PayForRace(GameModes.Exhibition, () => paid = true);
        run.RunUntil(() =>
        {
            eachFrame?.Invoke();
            return paid;
        });
        Game.player.playerChampionshipData.GoRacing();
        UIManager.instance.dialogBoxManager.HideAll(true);
    }

    [Fact]
    public void Whoever_gives_a_race_up_drives_the_next_one_though_the_service_hears_of_it_late()
    {
        using var run = new RaceRun(isSeasoned: true);
        Services.Current.ConfigureMatchServer = options => options with { Laps = 5 };
        run.CareerRace(GameModes.Exhibition);
        // Only the forfeit call is held back; other requests pass, so the player can get home
        // while the service has not yet heard of it.
        var slow = new HoldingBackend(Services.Current.Backend!, nameof(IPostRaceFunctions.PostRace_ForfeitRace));
        Services.Current.Backend = slow;
        Leave(run, Way.Menu);
        // The fee for the next race can't be paid until the backend has answered that the last race was given up.
        var frames = 60;
        Enter(run, () =>
        {
            // The comparison comes before the decrement: 60 checks see 60 down to 1, the 61st sees
            // 0 and releases the call, and later ones are negative. The release therefore happens
            // just once.
            if (frames-- == 0) slow.LetThrough();
        });
        // A positive rest would mean that the fee was paid while the forfeit was still held back,
        // so the test would not have met the delay it is about.
        Assert.InRange(frames, int.MinValue, 0);
        Game.raceQueueManager.GoToRace();
        run.RunUntil(() => Game.stateManager.IsInState(EGameState.MultiplayerResources), 3000);
    }

    [Fact]
    public void An_answer_that_comes_after_the_start_leads_nobody_out_of_his_race()
    {
        using var run = new RaceRun();
        var isAnswered = false;
        FaultyBackend.Break(FaultyBackend.Trouble.Late, 30);
        BackendCalls.Send(server => server.Championship_HasRaceFeesToRefund(), _ =>
        {
            isAnswered = true;
            // The late answer tries to change the page, as a reply meant for the home screens
            // would. The last assertion checks that this does not pull the player out of the race.
            UIManager.instance.ChangeScreen(UIScreenType.HQScreen);
        }, skip_queue: true);
        // Repaired right after the one call was sent, so that the requests for starting the race
        // are not delayed as well.
        FaultyBackend.Repair();
        run.CareerRace(choosesTyres: false);
        // Guards the premise: if the answer had come before the race began, the rest would prove
        // nothing.
        Assert.False(isAnswered);
        run.RunUntil(() => isAnswered);
        // Gives a wrongly begun page change time to become visible before the page is checked.
        for (var frame = 0; frame < 30; frame++) run.Frame();
        Assert.IsType<TyreSelectScreen>(UIManager.instance.currentScreen);
    }

    [Fact]
    public void Whoever_loses_his_race_while_the_service_is_slow_hears_of_it_once()
    {
        using var run = new RaceRun(isSeasoned: true);
        Services.Current.ConfigureMatchServer = options => options with { Laps = 12 };
        run.CareerRace(GameModes.Exhibition);
        var server = Services.Current.EmbeddedMatchServer!;
        // Takes the match server away from the services in mid-race, so the game has to ask the
        // backend what became of its match. The local variable keeps the server object.
        Services.Current.EmbeddedMatchServer = null;
        var slow = new HoldingBackend(Services.Current.Backend!);
        Services.Current.Backend = slow;
        // Meanwhile, the game asks the backend for its match, but only once, because no other request is sent before the answer.
        for (var frame = 0; frame < 900; frame++) run.Frame();
        // After 900 frames there is one held request and none queued behind it. Repeated asking
        // would show up in one of the two numbers.
        Assert.Equal((1, 0), (slow.Waiting, Services.Current.BackendCalls.InTurn.Count));
        Services.Current.Clock.Move(TimeSpan.FromSeconds(20));
        slow.LetThrough();
        run.CurrentScreen<HomeScreen>();
        run.Notice().OnContinueButton();
        // The first notice has been dismissed; these frames give a second one the chance to
        // appear.
        for (var frame = 0; frame < 100; frame++) run.Frame();
        Assert.Empty(UIManager.instance.dialogBoxManager.openDialogs.OfType<GenericConfirmationDialogBox>());
        // Without this, the runtime could treat the local as dead after its last use and collect
        // the server while the test is still running.
        GC.KeepAlive(server);
    }

    /// <summary>
    /// When the career was opened on another machine, the game has to log in
    /// again. If the race is over, it does so at once, and the result isn't lost.
    /// </summary>
    [Fact]
    public void Whoever_opens_his_career_elsewhere_during_a_race_soon_has_its_result()
    {
        using var run = new RaceRun(seed: 4);
        run.CareerRace();
        var isLinked = false;
        PlayFabUtils.SendRequest(new LinkIdentityRequest("another-machine"), _ => isLinked = true);
        // The other machine's identity must be linked to the account before the login below can
        // open the same career with it.
        run.RunUntil(() => isLinked);
        // The login below goes directly to the server with this variable of its own, past the
        // game's client, as one from another machine would.
        string? elsewhere = null;
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.Handle(new LoginRequest("another-machine"), ref elsewhere);
        run.ToPodium();
        run.CurrentScreen<RacePodiumScreen>();
        var flag = Engine.Clock.Frame;
        run.ContinueUntil(() => UIManager.instance.currentScreen is not RacePodiumScreen);
        // The way off the podium may take at most 450 frames, including the new login.
        Assert.InRange(Engine.Clock.Frame - flag, 0, 15 * 30);
        run.CurrentScreen<HomeScreen>();
        Assert.Equal(Localisation.Localise(Texts.RaceResultsInfo), run.Notice().text.Text);
    }

    [Fact]
    public void Whoever_is_back_with_his_friends_hears_there_that_the_race_was_called_off()
    {
        using var run = new RaceRun();
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID, call => Backend.NewAccount.Season(call));
        // The account was changed on the server behind the running game's back, so the game is
        // restarted before it goes on.
        run.Restart();
        UIManager.instance.ChangeScreen(UIScreenType.CreateLobbyScreen);
        run.CurrentScreen<CreateLobbyScreen>().createLobbyButton.Click();
        run.CurrentScreen<LobbyScreen>();
        // Queues the refund notice by hand, which spares the test a race that is really called
        // off.
        Game.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.RaceRefund);
        run.Notice().OnContinueButton();
        for (var frame = 0; frame < 60; frame++) run.Frame();
        Assert.Empty(UIManager.instance.dialogBoxManager.openDialogs.OfType<GenericConfirmationDialogBox>());
        // Confirming the notice must leave the player in the lobby instead of sending him home.
        Assert.IsType<LobbyScreen>(UIManager.instance.currentScreen);
    }

    [Fact]
    public void Whoever_comes_out_of_an_event_while_the_service_is_away_is_home_as_soon_as_it_is_back()
    {
        using var run = new RaceRun(isSeasoned: true);
        MultiplayerClient.instance.data.SetGameMode(GameModes.Event);
        FaultyBackend.Break();
        // The way home begins while the backend is broken, and 300 frames pass before it is
        // repaired.
        MultiplayerManager.GoToFrontend();
        for (var frame = 0; frame < 300; frame++) run.Frame();
        FaultyBackend.Repair();
        run.RunUntil(() =>
        {
            // Confirms the first open dialog at each check, so that a message about the outage
            // cannot block the way home. The null checks cover moments when the manager or a
            // dialog does not exist.
            UIManager.instance.dialogBoxManager?.openDialogs.FirstOrDefault()?.OnContinueButton();
            return UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen };
        }, 3000);
    }

    [Fact]
    public void Whoever_leaves_a_queue_hears_so_though_no_fee_came_back_from_the_race_that_he_lost_before()
    {
        using var run = new RaceRun(isSeasoned: true);
        MatchPhaseState.GoHome();
        run.CurrentScreen<HomeScreen>();
        // Clears older dialogs, so that the notice read at the end is the one about leaving the
        // queue.
        UIManager.instance.dialogBoxManager.HideAll(true);
        Game.raceQueueManager.PayForRace(GameModes.Exhibition, () => Game.raceQueueManager.Enter(GameModes.Exhibition));
        run.RunUntil(() => Game.raceQueueManager.isInQueue);
        Game.raceQueueManager.RemoveFromQueue(false);
        Assert.Equal(Localisation.Localise(Texts.RaceFeeReturned), run.Notice().text.Text);
    }

    [Fact]
    public void Own_and_lent_cars_are_known_after_a_start_and_the_lent_one_goes_back_with_the_place_in_the_queue()
    {
        using var run = new RaceRun(isSeasoned: true);
        run.MoveClock(RaceRun.UntilEvent(eventData => eventData.hasTeamSelect));
        run.Restart();
        var (events, queue, lent) = (Game.eventManager, Game.raceQueueManager, 0);
        events.SelectTeam(events.GetEventTeams()[2], () => lent = events.GetEventTeams()[2].liveryID);
        // The lent livery starts at 0 and is set by the callback, so a positive value also signals
        // that the selection is complete.
        run.RunUntil(() => lent > 0);
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID, call => call.Player.Set("LiveryID", 149));
        // Deletes the player's livery from the preferences, as if the game ran on another machine.
        Engine.Preferences.Delete(PreferenceKeys.PlayerLivery);
        Engine.Preferences.Save();
        run.Restart();
        // With the local preference deleted, 149 can only have come from the server.
        Assert.Equal(149, Livery());
        Enter();
        Assert.Equal(lent, Livery());
        Game.raceQueueManager.RemoveFromQueue(false);
        // Checked without running a frame: the own livery must be back as soon as the place in the
        // queue is given up.
        Assert.Equal(149, Livery());
        run.Notice().OnContinueButton();
        // Waits until the returned fee is settled, so that it cannot produce a notice in the free
        // event that follows.
        run.RunUntil(() => Game.raceQueueManager.paidFee == null);

        // After a free race, there is no fee to give back.
        run.MoveClock(RaceRun.UntilEvent(eventData => eventData.isEventCurrencyPayment));
        run.Restart();
        Enter();
        Game.raceQueueManager.RemoveFromQueue(false);
        for (var frame = 0; frame < 60; frame++) run.Frame();
        Assert.Empty(UIManager.instance.dialogBoxManager.openDialogs.OfType<GenericConfirmationDialogBox>());

        static int? Livery() => Game.player.team.GetLiveryData()?.ID;

        // Unlike the class's method of the same name, this one pays for an event and waits for a
        // place in the queue, without going on to the race.
        void Enter()
        {
            UIManager.instance.dialogBoxManager.HideAll(true);
            Game.raceQueueManager.PayForRace(GameModes.Event, () => Game.raceQueueManager.Enter(GameModes.Event));
            run.RunUntil(() => Game.raceQueueManager.isInQueue);
        }
    }

    [Fact]
    public void A_team_lent_by_an_event_is_known_by_its_livery_whatever_its_own_number()
    {
        using var run = new RaceRun(isSeasoned: true);
        run.MoveClock(RaceRun.UntilEvent(eventData => eventData.hasTeamSelect));
        run.Restart();
        var (events, hosted) = (Game.eventManager, ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.Content.Events);
        var eventID = events.GetEventChampionshipData()!.id;
        // Client and server each have their own event data. Both get the same shift, or they would
        // disagree about which team was chosen.
        foreach (var (championship, teams) in new[]
        {
            (events.GetEventChampionshipData()!, events.GetEventTeams().ToArray()),
            (Array.Find(hosted.EventsChampionshipData, championship => championship.id == eventID)!, hosted.EventsTeamsData),
        })
        {
            // The championship's list and the teams' own numbers move together, so 3 becomes 1003
            // in both. The teams were collected before the loop, while the old numbers still
            // matched.
            championship.teamIds = [.. championship.teamIds.Select(team => team + 1000)];
            foreach (var team in teams) team.teamID += 1000;
        }
        var chosen = events.GetEventTeams()[1];
        var isChosen = false;
        events.SelectTeam(chosen, () => isChosen = true);
        run.RunUntil(() => isChosen);
        Assert.Equal(chosen.teamID, events.selectedTeamID);
        Game.raceQueueManager.PayForRace(GameModes.Event, () => Game.raceQueueManager.Enter(GameModes.Event));
        run.RunUntil(() => Game.raceQueueManager.isInQueue);
        // The first driver of the chosen team's first car must be found, although the team's
        // number no longer resembles its livery.
        Assert.Equal(chosen.driversCar1[0], events.WhoRaced(new() { EventID = eventID }, 0, out _)!.itemId);
    }

    [Fact]
    public void Who_asks_a_moment_before_the_backend_turns_hears_of_the_event_all_the_same()
    {
        using var run = new RaceRun(isSeasoned: true);
        var clock = Services.Current.Clock;
        // The event begins one day after the start of next week. The game is first restarted an
        // hour before that.
        var begins = Career.Calendar.WeekStart(Career.Calendar.WeekIndex(clock.UtcNow) + 1).AddDays(1);
        run.MoveClock(begins.AddHours(-1) - clock.UtcNow);
        run.Restart();
        var events = Game.eventManager;
        // The game's clock and the service's have drifted apart since the start.
        Services.Current.ServerTimeOffset = TimeSpan.FromSeconds(1);
        events.TryUpdateData(true);
        run.RunUntil(() => !events.IsUpdating);
        // Fetched again after the restart, so that the clock held and moved below is the one the
        // services use now.
        clock = Services.Current.Clock;
        // Time stands half a second before the start, and the move of one second leads to half a
        // second after it. The offset of one second exceeds both distances, so game and service
        // can stand on different sides of the start.
        clock.Hold(begins.AddSeconds(-.5));
        for (var frame = 0; frame < 10; frame++) run.Frame();
        Assert.False(events.IsEventRunning());
        clock.Move(TimeSpan.FromSeconds(1));
        run.RunUntil(events.IsEventRunning, 3000);

        // When an event ends, its leaderboard page closes.
        UIManager.instance.dialogBoxManager.HideAll(true);
        UIManager.instance.ChangeScreen(UIScreenType.EventsScreen);
        run.CurrentScreen<EventsScreen>().leaderboardButton.Click();
        run.CurrentScreen<LeaderboardScreen>();
        // The two extra seconds lead past the end even with the one-second offset.
        clock.Move(events.GetEventEndTimeSpan() + TimeSpan.FromSeconds(2));
        run.CurrentScreen<HomeScreen>();
    }

    [Fact]
    public void Orders_and_points_are_those_of_the_race_in_hand()
    {
        using var run = new RaceRun(isSeasoned: true);
        run.CareerRace();
        // The result is dropped. The call gives the first race's points a chance to be remembered,
        // which would spoil the comparison at the end.
        RaceRun.Session.GetPointsForPosition(1, GameModes.Championship, null);
        Leave(run, Way.Menu);

        run.MoveClock();
        Services.Current.ConfigureMatchServer = options => options with { Laps = 5 };
        run.CareerRace(GameModes.Exhibition);
        var car = RaceRun.View.Cars.First(car => car.IsPlayers);
        run.RunUntil(() => car.Lap == 1);
        car.Orders!.Pit(VLTShared.TyreSet.Compound.Hard, false, null);
        // The order counts as carried out only when the stop has been made; before that, the car
        // is still on its old tyres.
        run.RunUntil(() => car.Stops == 1, 3000);
        Assert.Equal(VLTShared.TyreSet.Compound.Hard, car.Tyres);
        // Taken before the points are cached anew. If they were left over from the championship
        // race, refreshing them would change the value.
        var shown = RaceRun.Session.GetPointsForPosition(1, GameModes.Exhibition, null);
        RaceRun.Session.CacheRacePoints(GameModes.Exhibition, null);
        Assert.Equal(RaceRun.Session.GetPointsForPosition(1, GameModes.Exhibition, null), shown);
    }

    /// <summary>Presses Continue as early as possible, and records every page between the chequered flag and the home screen.</summary>
    [Fact]
    public void From_the_flag_home_each_page_stands_once_and_the_game_does_not_seem_to_start_anew()
    {
        using var run = new RaceRun();
        run.CareerRace();
        var hud = run.CurrentScreen<SessionHUD>();
        run.RunUntil(() => RaceRun.Session.flag == SessionManager.Flag.Chequered, 60_000);
        // If the player's own car finishes last, there is no Continue button, because no other cars are still racing.
        run.RunUntil(() => hud.continueButton.Node.Active || RaceRun.Session.hasSessionEnded);
        if (hud.continueButton.Node.Active)
        {
            run.Press(hud.continueButton);
            // The tight limit demands that Continue ends the session almost at once instead of
            // letting the other cars drive on.
            run.RunUntil(() => RaceRun.Session.hasSessionEnded, 5);
        }
        // Cutting the race short must still leave each car either finished or out.
        Assert.All(RaceRun.View.Cars, car => Assert.True(car.HasFinished || car.IsOut));

        var podium = run.CurrentScreen<RacePodiumScreen>();
        // Pressed before the driver cards are all shown, so the first press should reveal them at
        // once, which the next wait checks with a short limit.
        PressOnce();
        run.RunUntil(() => podium.driverCards.All(card => card.states.Active), 2);
        run.RunUntil(() => PostRaceRewards.GetPostRaceRewards() != null);
        run.Continue<PostRaceRewardsScreen>();

        var seen = new List<string>();
        run.ContinueUntil(() =>
        {
            // A name is added only when it differs from the last one, so a page that stays is
            // listed once. A page that comes back is listed again: A, A, B, A gives A, B, A, which
            // differs from its distinct names and fails below.
            if (seen.LastOrDefault() != UIManager.instance.currentScreenName) seen.Add(UIManager.instance.currentScreenName);
            return UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen };
        });
        Assert.DoesNotContain(nameof(TitleLoadingScreen), seen);
        Assert.Equal(seen.Distinct(), seen);

        void PressOnce()
        {
            run.RunUntil(() => PostRace.CanGoOn);
            UIManager.instance.navigationBars.postRaceTopBar.OnContinueButton();
        }
    }

    [Fact]
    public void A_circuit_stays_in_sight_that_was_given_up_for_another_and_wanted_again()
    {
        using var run = new RaceRun();
        var session = RaceRun.Session;
        var one = Game.circuitManager.circuits[0];
        // The three requests follow each other without a frame between them, so the first is given
        // up before it can finish. The second needs a different scene, because circuits may share
        // one and then nothing would have to be swapped.
        foreach (var circuit in new[] { one, Game.circuitManager.circuits.First(other => other.Scene != one.Scene), one }) RaceAssets.instance.Begin(circuit);
        run.RunUntil(() => session.isCircuitLoaded, 300);
        session.SetCircuitActive(true);
        // Runs on after activation, so that a late clean-up of the abandoned request would still
        // be noticed.
        for (var frame = 0; frame < 60; frame++) run.Frame();
        Assert.Equal((true, one.CircuitEnum), (session.isCircuitActive, session.circuit!.circuitNumber));
    }

    [Fact]
    public void Of_the_race_before_last_neither_cars_nor_circuit_nor_pages_take_memory()
    {
        using var run = new RaceRun();
        var things = Race(4);
        // The second race takes the place of the first in whatever keeps the latest race; only
        // objects of the first are checked.
        Race(7);
        // Several rounds are needed because objects released by a finalizer can be collected only
        // in a later round.
        for (var i = 0; i < 3; i++)
        {
            GC.Collect();
            GC.WaitForPendingFinalizers();
        }
        // A collected object leaves a null target, which OfType drops, so whatever remains is
        // still held by something.
        Assert.Empty(things.Select(thing => thing.Target).OfType<object>());

        // Inlined, the method could leave strong references in the test's own stack frame and keep
        // the objects alive. Only weak references are returned for the same reason.
        [MethodImpl(MethodImplOptions.NoInlining)]
        WeakReference[] Race(int circuit)
        {
            run.Race(new(circuit, Laps: 2));
            WeakReference[] seen = [new(RaceRun.Session.circuit), new(UIManager.instance.currentScreen),
                .. RaceRun.Session.standings.Select(car => new WeakReference(car.visualVehicle))];
            Leave(run, Way.Menu);
            return seen;
        }
    }
}
