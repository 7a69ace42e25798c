using System.Numerics;
using VLTShared;

namespace Tests;

/// <summary>Races on a match server, through the real game.</summary>
public class MatchRaceTests
{
    private static global::Game Game => RaceRun.Game;

    [Fact]
    public void Somebody_alone_races_at_once_and_is_paid_by_the_servers_result()
    {
        using var run = new RaceRun(isSeasoned: true);
        Services.Current.ConfigureMatchServer = options => options with { Laps = 3 };
        run.CareerRace(GameModes.Exhibition, EGameState.MultiplayerPreRaceState);
        var frames = 5;
        run.RunUntil(() => frames-- == 0);
        var garage = Game.vehicleManager.safetyVehicle!.position;
        var isHidden = false;
        run.RunUntil(() =>
        {
            isHidden |= MultiplayerGame.instance.resyncFade.Cover > 0;
            return RaceRun.Session.mLap > 1;
        });
        Assert.False(isHidden);
        Assert.Equal((garage.x, garage.z), (Game.vehicleManager.safetyVehicle.position.x, Game.vehicleManager.safetyVehicle.position.z));
        run.ToPodium();
        Assert.Equal(Enumerable.Range(1, 20), RaceRun.Session.standings.Select(car => car.standingsPosition));
        var own = Game.vehicleManager.GetPlayerVehicles().Select(car => car!.standingsPosition).ToArray();
        run.CurrentScreen<RacePodiumScreen>();
        run.RunUntil(() => PostRaceRewards.mState == PostRaceRewards.State.Finished);
        Assert.Equal((own[0], own[1]), (PostRaceRewards.GetPostRaceRewards()!.D1P, PostRaceRewards.GetPostRaceRewards()!.D2P));
    }

    /// <summary>Uses electric cars, because they have two more boosts than others.</summary>
    [Fact]
    public void What_a_match_tells_of_its_cars_is_true()
    {
        using var run = new RaceRun(isSeasoned: true);
        run.MoveClock(RaceRun.UntilEvent(eventData => new Career.CareerContent().Ruleset(eventData.ruleset)!.specialType == Career.ChampionshipRulesetData.SpecialTypes.FormulaE));
        run.Restart();
        Services.Current.ConfigureMatchServer = options => options with { Laps = 4 };
        run.CareerRace(GameModes.Event);
        var race = FaultyBackend.Matches!.Matches.Single().Race;
        run.ToPodium(() => run.CheckShown(Invariants.Cars(RaceRun.View, race), 120));
    }

    /// <summary>Uses a drying track, and a strategy with which the team can see the weather further ahead.</summary>
    [Fact]
    public void Whoever_lets_the_clock_run_out_qualifies_on_the_tyres_that_stand_there()
    {
        using var run = new RaceRun(isSeasoned: true);
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID, call =>
        {
            (call.CareerProgress.Series, call.Player[Career.CurrencyType.Money]) = (6, 10000);
            Backend.Grants.GiveCard(call, call.Deck.Strategies[0].ItemId = "ML13");
        });
        run.Restart();
        Services.Current.ConfigureMatchServer = options => options with { Backend = MotionBenchmark.Weather.Over(options.Backend, isWet: true) };
        run.CareerRace(GameModes.Exhibition, choosesTyres: false);
        var told = run.CurrentScreen<TyreSelectScreen>().driverTyreWidgets.Select(car => car.qualifyingPower.Text).ToArray();
        run.CurrentScreen<GridScreen>();
        Assert.Equal((told[0], told[1]), ($"{Game.player.team.Q1}", $"{Game.player.team.Q2}"));
    }

    [Fact]
    public void Tyres_that_were_chosen_on_a_dead_line_are_on_the_car()
    {
        using var run = new RaceRun(isSeasoned: true);
        var isDead = false;
        run.UseFaultyNetwork(3, network => (network.Loss, network.Delay) = (isDead ? 1 : 0, 0));
        run.CareerRace(GameModes.Exhibition, choosesTyres: false);
        isDead = true;
        run.CurrentScreen<TyreSelectScreen>().driverTyreWidgets[0].SetTyre(global::TyreSet.Compound.Wet);
        // By then the other cars are on the grid. The game has just sent its tyre choice, but
        // the message got lost, so it receives the grid before it can send the choice again.
        var frames = 120;
        run.RunUntil(() => MultiplayerTime.instance.sync.IsStageComplete(MultiplayerTimeSyncStage.SetupEnd) && frames-- == 0);
        isDead = false;
        run.RunUntil(() => Game.stateManager.IsInState(EGameState.MultiplayerRaceState));
        Assert.Equal(global::TyreSet.Compound.Wet, RaceRun.View.PlayersCars().First().Tyres);
    }

    [Fact]
    public void A_click_on_the_rival_shows_his_team_until_the_lights()
    {
        using var run = new RaceRun(isSeasoned: true);
        Services.Current.ConfigureMatchServer = options => options with { Laps = 3 };
        run.CareerRace(GameModes.Exhibition, EGameState.MultiplayerPostQualifyingState);
        Look();
        run.Press(run.CurrentScreen<RivalScreen>().backButton);
        Look();

        // On the grid the race can already be seen: its standings, and the player's other car.
        var other = run.CurrentScreen<SessionHUD>().ToggleDriverButton;
        var car = RaceDisplay.Race!.Standings.First(car => car.IsFollowed);
        run.Press(other);
        run.RunUntil(() => !car.IsFollowed);
        Assert.True(Game.stateManager.IsInState(EGameState.MultiplayerPreRaceState));

        void Look() => run.Press(run.CurrentScreen<GridScreen>().gridEntry.First(entry => entry.rivalHighlight.Active).rivalButton);
    }

    [Theory]
    [InlineData(0.05, 0)]
    [InlineData(0.2, 0)]
    [InlineData(0, 66)]    // for this many frames at a time, no updates arrive
    [InlineData(0, 250)]
    [InlineData(0.1, 0, 36)]    // for this many frames at a time, updates are held up and then come all at once
    [InlineData(0.2, 0, 36)]
    [InlineData(0.1, 0, 60)]
    public void On_a_bad_line_no_car_leaps_and_none_drives_back(double loss, int silence, int holdUp = 0)
    {
        using var run = new RaceRun(isSeasoned: true);
        var frame = 0;
        run.UseFaultyNetwork(4, network =>
        {
            if (Game.stateManager.IsInState(EGameState.MultiplayerRaceState)) frame++;
            network.Loss = frame % 400 > 400 - silence ? 1 : loss;
            network.IsHeld = frame % 100 > 100 - holdUp;
        });
        run.CareerRace(GameModes.Exhibition);
        var cars = Enumerable.Range(0, 20).Select(car => (Place: default(Vector3), Steps: new Queue<float>())).ToArray();
        var (leap, back, faces) = (0f, 0f, 1f);
        run.RunUntil(() =>
        {
            var isSeen = MultiplayerGame.instance.resyncFade.Cover < 1;
            for (var i = 0; i < cars.Length; i++)
            {
                var race = Game.vehicleManager.GetVehicle(i)!;
                var (car, steps, (sin, cos)) = (race.visualTransform, cars[i].Steps, MathF.SinCos(race.heading01 * MathF.Tau));
                var offset = car.Position - cars[i].Place;
                cars[i].Place = car.Position;
                if (!isSeen) steps.Clear();
                else if (steps.Count == 5)
                {
                    leap = Math.Max(leap, offset.Length() - steps.Average());
                    back = Math.Max(back, -Vector3.Dot(offset, car.Forward));
                    if (race.speed > 0) faces = Math.Min(faces, Vector3.Dot(car.Forward, new(sin, 0, cos)));
                    steps.Dequeue();
                }
                if (isSeen) steps.Enqueue(offset.Length());
            }
            return RaceRun.Session.mLap == 4;
        });
        // A car that catches up with its real position drives at most a quarter faster than the fastest car.
        Assert.InRange(leap, 1, 5);
        // If a car's predicted position is beyond its pit box, the car rolls back into the box, at most at 15 metres per second.
        Assert.InRange(back, 0, 0.5f);
        // No car faces the wrong way after its position was corrected.
        Assert.InRange(faces, 0, 1);
    }

    [Fact]
    public void Nobody_sees_the_cars_leap_off_a_grid_that_they_left_long_ago()
    {
        using var run = new RaceRun(isSeasoned: true);
        var frame = 0;
        run.UseFaultyNetwork(3, network =>
        {
            if (Game.stateManager.currentState is MultiplayerPreRaceState or MultiplayerRaceState) frame++;
            (network.Loss, network.Delay, network.IsHeld) = (0, 0, frame is > 30 and < 400);
        });
        run.CareerRace(GameModes.Exhibition);
        var (cars, furthest) = (new SimVector3[20], 0f);
        run.RunUntil(() =>
        {
            for (var i = 0; i < cars.Length; i++)
            {
                var position = Game.vehicleManager.GetVehicle(i)!.position;
                if (cars[i] != default && MultiplayerGame.instance.resyncFade.Cover < 1) furthest = Math.Max(furthest, (position - cars[i]).magnitude);
                cars[i] = position;
            }
            return frame > 500;
        });
        Assert.InRange(furthest, 1, 20);
    }

    /// <summary>A match begins earlier than announced if all players have chosen their tyres.</summary>
    [Fact]
    public void Whoever_misses_that_a_race_begins_sooner_is_on_its_grid_in_time()
    {
        using var run = new RaceRun(isSeasoned: true);
        run.CareerRace(GameModes.Exhibition, choosesTyres: false);
        Game.stateManager.OnContinueButton();
        var deaf = 8 * 30;
        run.RunUntil(() => MultiplayerClient.instance.network.mProcessPackets = deaf-- <= 0);
        run.RunUntil(() => Game.stateManager.IsInState(EGameState.MultiplayerPreRaceState));
        Assert.Equal(VLTShared.SessionManager.Flag.None, FaultyBackend.Matches!.Matches.Single().Race.sessionManager.flag);
    }

    /// <summary>Starts a match whose connection fails in the second lap.</summary>
    private static RaceRun DriveIntoSilence()
    {
        var (run, isSilent) = (new RaceRun(isSeasoned: true), false);
        run.UseFaultyNetwork(4, network => network.Loss = isSilent ? 1 : 0);
        run.CareerRace(GameModes.Exhibition);
        run.RunUntil(() => RaceRun.Session.mLap == 2);
        isSilent = true;
        return run;
    }

    [Fact]
    public void The_safety_car_leads_on_while_nothing_is_heard_of_it()
    {
        using var run = DriveIntoSilence();
        var car = Game.vehicleManager.safetyVehicle!;
        car.safetyCarStateController.ClearAccumulatedStates();
        var line = car.pathController.GetPathData(PathController.PathType.Track).racingLineSpline;
        var (start, frame) = (MultiplayerTime.instance.time, 0);
        var (min, max, before) = (float.MaxValue, 0f, car.position);
        for (; frame < 300; frame++)
        {
            // The safety car drives at 60 metres per second. From the third second on, no updates come for four seconds.
            if (frame % 4 == 0 && frame is < 90 or > 210)
            {
                var distance = (float)(MultiplayerTime.instance.time - start) * 60 + 200;
                var here = line.splinePositions[(int)(distance / line.length * line.splinePositions.Length) % line.splinePositions.Length];
                car.AddNetworkState(new(MultiplayerTime.instance.time, new SafetyCarFrequentNetworkState { positionX = here.position.x, positionZ = here.position.z }));
            }
            run.Frame();
            var step = (car.position - before).magnitude;
            before = car.position;
            // After a wrong prediction, the safety car's position is corrected while a fade covers the screen.
            if (frame > 30 && MultiplayerGame.instance.resyncFade.Cover < 1) (min, max) = (Math.Min(min, step), Math.Max(max, step));
        }
        // The safety car moves two metres per frame, and slightly more or less while it corrects a wrong prediction.
        Assert.InRange(min, 0.5, 2.2);
        Assert.InRange(max, 1.8, 5);
        Assert.Equal(PathController.PathType.Track, car.pathController.currentPathType);
    }

    [Fact]
    public void The_safety_car_is_seen_to_drive_into_its_garage()
    {
        using var run = DriveIntoSilence();
        var car = Game.vehicleManager.safetyVehicle!;
        var lane = car.pathController.GetPathData(PathController.PathType.Pitlane).centerLineSpline;
        var garage = car.pathController.GetPathData(PathController.PathType.GarageExit).gates[2].position;
        var turnsIn = lane.splinePositions[lane.FindClosestPointIDToPosition(garage, -1)].pathDistance - 60;
        car.safetyCarStateController.ClearAccumulatedStates();
        var (max, before) = (0f, car.position);
        for (var frame = 0; frame < 120; frame++)
        {
            // The safety car drives at 60 metres per second. As soon as it turns off the pit lane, its updates say that it is in the garage.
            var distance = turnsIn + (frame - 40) * 2;
            var position = distance < turnsIn ? lane.PathDistanceToPosition(distance, 0, lane.splinePositions.Length - 1).position : garage;
            if (frame % 4 == 0) car.AddNetworkState(new(MultiplayerTime.instance.time, new SafetyCarFrequentNetworkState { positionX = position.x, positionZ = position.z }));
            run.Frame();
            if (frame > 20) max = Math.Max(max, (car.position - before).magnitude);
            before = car.position;
        }
        Assert.InRange(max, 1.8, 6);
        Assert.InRange((car.position - garage).magnitude, 0, 0.1);
    }

    [Fact]
    public void Whoever_is_knocked_out_drives_on_until_he_is_in_his_garage()
    {
        using var run = DriveIntoSilence();
        var car = Game.vehicleManager.GetVehicle(0)!;
        car.frequentStateController.ClearAccumulatedStates();
        var line = car.pathController.GetPathData(PathController.PathType.Track).racingLineSpline;
        var garage = car.pathController.GetPathData(PathController.PathType.GarageExit).gates[2].position;
        var (steps, before) = (new List<float>(), car.position);
        for (var frame = 0; frame < 60; frame++)
        {
            var (path, gate, position) = frame < 30 ? (PathController.PathType.Track, 60, line.PathDistanceToPosition(600 + frame * 2, 0, line.splinePositions.Length - 1).position)
                : (PathController.PathType.GarageExit, 2, garage);
            if (frame % 4 == 0) car.AddNetworkState(new(MultiplayerTime.instance.time, new FrequentNetworkState { positionX = position.x, positionZ = position.z, currentPathType = (int)path, previousGateID = gate }));
            run.Frame();
            if (frame > 20) steps.Add((car.position - before).magnitude);
            before = car.position;
        }
        var put = steps.FindIndex(step => step > 20);
        Assert.All(steps[..put], step => Assert.InRange(step, 1.5, 2.5));
        Assert.All(steps[(put + 1)..], step => Assert.Equal(0, step));
    }

    [Fact]
    public void A_slow_line_keeps_nobody_from_his_race()
    {
        using var run = new RaceRun(isSeasoned: true);
        run.UseFaultyNetwork(4, network => network.Delay = 0.3);
        run.CareerRace(GameModes.Exhibition);
        run.RunUntil(() => RaceRun.Session.mLap > 1 && MultiplayerClient.instance.network.statusManager.GetConnectionStatus() == NetworkConnectionStatusType.Poor);
        for (var frame = 0; frame < 60; frame++) run.Frame();
        var notice = UIManager.instance.dialogBoxManager.GetDialog<ConnectionStatusDialogBox>()!;
        Assert.Equal((true, false), (notice.slowObject.Active, notice.lostObject.Active));
    }

    /// <summary>This happens when a router reconnects, and loses the connection again a moment later.</summary>
    [Fact]
    public void Whoever_gets_another_address_and_loses_his_line_as_he_logs_in_is_back_in_his_race()
    {
        using var run = new RaceRun(isSeasoned: true);
        var (login, dead) = (MultiplayerClient.instance.managers.serverLoginManager, 0);
        run.UseFaultyNetwork(10, network => (network.Loss, network.Delay) = (dead > 0 && !login.hasPlayerLoggedToServers && dead-- > 0 ? 1 : 0, 0));
        run.CareerRace(GameModes.Exhibition);
        dead = 15 * 30;
        MultiplayerClient.instance.network.ForceStopClient(false);
        run.RunUntil(() => dead == 0);
        run.RunUntil(() => login.hasPlayerLoggedToServers, 30 * 30);
    }

    /// <summary>
    /// An earlier login to a match server is still running, for a lobby that the player couldn't reach and has left.
    /// </summary>
    [Fact]
    public void A_login_that_nobody_waits_for_any_more_keeps_nobody_from_his_race()
    {
        using var run = new RaceRun(isSeasoned: true);
        MultiplayerClient.instance.network.SetTarget(System.Net.IPAddress.Parse("127.255.255.1"));
        MultiplayerClient.instance.managers.serverLoginManager.Login(_ => { }, _ => { }, (_, _) => { }, false);
        run.CareerRace(GameModes.Exhibition, EGameState.MultiplayerPostQualifyingState);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Whoever_leaves_is_home_at_once_without_his_fee(bool isConfirmationLost)
    {
        using var run = new RaceRun(isSeasoned: true);
        Services.Current.ConfigureMatchServer = options => options with { Laps = 5 };
        run.CareerRace(GameModes.Exhibition);
        run.RunUntil(() => RaceRun.Session.CanPlayerForfeitRace());
        var game = Game;
        ((MultiplayerRaceState)game.stateManager.currentState!).Leave();
        run.Frame();
        var frames = isConfirmationLost ? 30 : 0;
        run.RunUntil(() => MultiplayerClient.instance.network.mProcessPackets = frames-- <= 0);
        run.RunUntil(() => UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen });
        // The player is back on the home screen without a restart of the game.
        Assert.Same(game, Game);
        Assert.False(Game.popupNotificationQueue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.RaceRefund));
    }

    [Fact]
    public void A_server_that_goes_down_in_a_race_leads_home_with_the_fee()
    {
        using var run = new RaceRun(isSeasoned: true);
        Services.Current.ConfigureMatchServer = options => options with { Laps = 5 };
        run.CareerRace(GameModes.Exhibition);
        var server = Services.Current.EmbeddedMatchServer!;
        // As if the match server had been killed: it sends nothing more, and after a while another one starts at its address.
        Services.Current.EmbeddedMatchServer = null;
        run.RunUntil(() => MultiplayerClient.instance.network.statusManager.clientStatus == NetworkClientStatusType.Disconnected);
        Services.Current.Clock.Move(TimeSpan.FromSeconds(20));
        run.RunUntil(() => UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen });
        // The entry fee belongs to the player again, and the game offers to pay it back.
        Assert.True(((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID, call => call.Player.Has(Backend.RaceEntryFunctions.FeeKey)));
        GC.KeepAlive(server);
    }

    /// <summary>When the service is updated, all players' sessions end.</summary>
    [Fact]
    public void Whose_service_is_updated_in_the_middle_of_a_race_is_asked_to_start_again()
    {
        using var run = new RaceRun(isSeasoned: true);
        Services.Current.ConfigureMatchServer = options => options with { Laps = 5 };
        run.CareerRace(GameModes.Exhibition);
        var server = Services.Current.EmbeddedMatchServer!;
        Services.Current.EmbeddedMatchServer = null;
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.Storage.Transaction(session =>
        {
            session.Execute("DELETE FROM sessions");
            return true;
        });
        run.RunUntil(() => UIManager.instance.dialogBoxManager.GetDialog<PlayfabErrorDialogBox>()!.IsActive());
        GC.KeepAlive(server);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]    // another match server has started at the same address, and can't decrypt the player's packets
    public void Whoever_hears_nothing_of_a_match_that_has_ended_is_led_to_its_result(bool hasSuccessor)
    {
        using var run = new RaceRun(isSeasoned: true);
        Services.Current.ConfigureMatchServer = options => options with { Laps = 5 };
        run.CareerRace(GameModes.Exhibition);
        run.RunUntil(() => RaceRun.View.Lap > 1);
        // A match server that is closed runs the race to its end, but sends no more messages.
        var (server, backend) = (Services.Current.EmbeddedMatchServer!, (Backend.EmbeddedBackend)Services.Current.Backend!);
        server.Dispose();
        Services.Current.EmbeddedMatchServer = null;
        using var next = hasSuccessor ? new MatchServer.MatchServer(new(server.Address, backend.Server.Matches, Services.Current.Clock) { IsStepped = true }) : null;
        run.RunUntil(() =>
        {
            next?.Step(Engine.Clock.RealDelta);
            return UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen };
        });
        run.Notice().OnContinueButton();
        run.CurrentScreen<PostRaceRewardsScreen>();
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Whoever_left_a_match_behind_a_lost_line_hears_of_its_result_before_he_races_again(bool byMenu)
    {
        using var run = new RaceRun(isSeasoned: true);
        Services.Current.ConfigureMatchServer = options => options with { Laps = 5 };
        run.CareerRace(GameModes.Exhibition);
        run.RunUntil(() => RaceRun.View.Lap > 1);
        if (byMenu)
        {
            // The player gives up the race, but neither the backend nor the match server is told before it is over.
            var server = Services.Current.EmbeddedMatchServer!;
            Services.Current.EmbeddedMatchServer = null;
            FaultyBackend.Break();
            ((MultiplayerRaceState)Game.stateManager.currentState!).Leave();
            run.CurrentScreen<HomeScreen>();
            server.Dispose();
            FaultyBackend.Repair();
        }
        else run.LeaveMatch();
        var hasPaid = false;
        Game.raceQueueManager.PayForRace(GameModes.Exhibition, () => hasPaid = true);
        run.Notice().OnContinueButton();
        run.CurrentScreen<PostRaceRewardsScreen>();
        Assert.False(hasPaid);
    }

    [Fact]
    public void Whoever_gives_a_race_up_behind_a_dead_line_finds_another_one()
    {
        using var run = new RaceRun(isSeasoned: true);
        var isDead = false;
        run.UseFaultyNetwork(20, network => network.Loss = isDead ? 1 : 0);
        run.CareerRace(GameModes.Exhibition);
        run.RunUntil(() => RaceRun.View.Lap > 1);
        var before = MultiplayerGame.instance.circuitDetails!.matchUuid;
        isDead = true;
        ((MultiplayerRaceState)Game.stateManager.currentState!).Leave();
        run.CurrentScreen<HomeScreen>();
        isDead = false;
        run.CareerRace(GameModes.Exhibition);
        Assert.NotEqual(before, MultiplayerGame.instance.circuitDetails!.matchUuid);
    }

    [Theory]
    [InlineData(UIScreenType.CalendarScreen)]
    [InlineData(UIScreenType.CreateLobbyScreen)]
    public void Whoever_is_quicker_than_the_notice_of_a_result_hears_of_it_before_he_races_again(UIScreenType way)
    {
        using var run = new RaceRun(isSeasoned: true);
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID,
            call => Backend.PostRaceFunctions.Accept(call, new() { Mode = VLTShared.GameModes.Championship, Championship = call.CareerProgress.Championship, Series = call.CareerProgress.Series }, new() { D1Pos = 3, D2Pos = 12 }));
        run.Restart();
        UIManager.instance.ChangeScreen(way);
        run.RunUntil(() => UIManager.instance is { isChangingScreen: false } ui && ui.IsScreenOpen(way));
        var hasPaid = false;
        if (UIManager.instance.currentScreen is CreateLobbyScreen door) door.createLobbyButton.Click();
        else Game.raceQueueManager.PayForRace(GameModes.Championship, () => hasPaid = true);
        run.Notice().OnContinueButton();
        run.CurrentScreen<PostRaceRewardsScreen>();
        Assert.False(hasPaid);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Whoever_races_friends_before_he_has_looked_at_his_last_result_keeps_what_it_has_brought(bool hasLeftIt)
    {
        using var run = new RaceRun(isSeasoned: true);
        Accept(VLTShared.GameModes.Championship);
        // The player hasn't been told that the race is over, and follows a link into a friend's lobby.
        if (hasLeftIt) DeeplinkListener.JoinGroup("ABCDEFGH", PlayFabUtils.GetClientFullVersion());
        else run.Restart();
        run.RunUntil(() => PostRaceRewards.GetPostRaceRewards() != null);
        var points = PostRaceRewards.GetPostRaceRewards()!.TotalPoints;
        Accept(VLTShared.GameModes.PlayWithFriends);
        PostRaceRewards.TryAndProcessRaceResults();
        run.RunUntil(() => PostRaceRewards.GetPostRaceRewards()?.GM == (int)VLTShared.GameModes.PlayWithFriends);
        var progress = Game.player.playerChampionshipData;
        Assert.True(points > 0);
        Assert.Equal(points, progress.GetTotalChampionshipPoints(progress.currentChampionship!));

        static void Accept(VLTShared.GameModes mode) => ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID,
            call => Backend.PostRaceFunctions.Accept(call, new() { Mode = mode, Championship = call.CareerProgress.Championship, Series = call.CareerProgress.Series }, new() { D1Pos = 1, D2Pos = 12 }));
    }

    [Fact]
    public void A_result_that_is_asked_for_twice_at_once_counts_once()
    {
        using var run = new RaceRun(isSeasoned: true);
        var races = Game.playerRank.numTotalRaces;
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID,
            call => Backend.PostRaceFunctions.Accept(call, new() { Mode = VLTShared.GameModes.Championship, Championship = call.CareerProgress.Championship, Series = call.CareerProgress.Series }, new() { D1Pos = 3, D2Pos = 12 }));
        PostRaceRewards.TryAndProcessRaceResults();
        Game.raceQueueManager.PayForRace(GameModes.Championship, null);
        run.Notice().OnContinueButton();
        run.CurrentScreen<PostRaceRewardsScreen>();
        Assert.Equal(races + 1, Game.playerRank.numTotalRaces);
    }
}
