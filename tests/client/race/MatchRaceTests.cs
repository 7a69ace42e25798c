/*
 * Plays matches in the real game against an embedded match server and backend, and disturbs them
 * on purpose: lost, late or held packets, stopped servers, deleted sessions, sleeping machines.
 * Most tests create a RaceTestFixture, set match options or a faulty network, enter a race with
 * StartCareerRace and then run frames until a condition holds. The network callbacks read captured
 * variables, so a test switches a fault on or off by assigning a variable between two waits. Some
 * tests cut the connection and feed hand-made updates to one car, to check the prediction of its
 * path by itself.
 */
using System.Numerics;
using VLTShared;

namespace Tests;

/// <summary>Races on a match server, through the real game.</summary>
public class MatchRaceTests
{
    /// <summary>
    /// Read anew at each use, because several tests restart the game halfway and must then see the
    /// new one.
    /// </summary>
    private static global::Game Game => RaceTestFixture.Game;

    [Fact]
    public void If_no_other_player_is_online_a_race_starts_at_once_and_the_servers_result_decides_on_the_reward()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        // The lap count is set before the race is entered, so that the match is created with it.
        Services.Current.ConfigureMatchServer = options => options with { LapCount = 3 };
        run.StartCareerRace(GameModes.Exhibition, EGameState.MultiplayerPreRaceState);
        var framesToWait = 5;
        // The counter is compared before it is lowered: 5, 4, 3, 2, 1, 0. The wait therefore ends
        // at the sixth check.
        run.RunUntil(() => framesToWait-- == 0);
        // Taken before the start and compared again in the second lap, to show that the safety car
        // has stayed where it was.
        var garage = Game.vehicleManager.safetyVehicle!.position;
        var wasScreenCovered = false;
        run.RunUntil(() =>
        {
            // Collected over all checks, because a fade lasts only a moment and would be gone by
            // the time of the assertion.
            wasScreenCovered |= MultiplayerGame.instance.resyncSceneFade.CoverOpacity > 0;
            return RaceTestFixture.Session.mLap > 1;
        });
        Assert.False(wasScreenCovered);
        Assert.Equal((garage.x, garage.z),
            (Game.vehicleManager.safetyVehicle.position.x, Game.vehicleManager.safetyVehicle.position.z));
        run.RunToPodium();
        // Comparing with 1 to 20 in order finds gaps and duplicates as well as wrong sorting.
        Assert.Equal(Enumerable.Range(1, 20), RaceTestFixture.Session.standings.Select(car => car.standingsPosition));
        // The places are copied as the game shows them at the end of the race. The reward is
        // filled in later, and its D1P and D2P must agree with them.
        var own = Game.vehicleManager.GetPlayerVehicles().Select(car => car!.standingsPosition).ToArray();
        run.CurrentScreen<RacePodiumScreen>();
        run.RunUntil(() => PostRaceRewards.mState == PostRaceRewards.State.Finished);
        Assert.Equal((own[0], own[1]),
            (PostRaceRewards.GetPostRaceRewards()!.D1P, PostRaceRewards.GetPostRaceRewards()!.D2P));
    }

    /// <summary>Uses electric cars, because they have two kinds of boost that other cars don't have.</summary>
    [Fact]
    public void The_game_shows_the_true_state_of_all_cars_in_a_match()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        // Moves the clock to an event whose ruleset is for electric cars. The restart below lets
        // the game start afresh at that time.
        run.AdvanceClock(RaceTestFixture.GetTimeUntilEvent(eventData =>
            new Career.GameContent().Ruleset(eventData.ruleset)!.specialType
            == Career.ChampionshipRulesetData.SpecialTypes.FormulaE));
        run.RestartGame();
        Services.Current.ConfigureMatchServer = options => options with { LapCount = 4 };
        run.StartCareerRace(GameModes.Event);
        // Single also checks that the game has joined one match and that no second one was opened
        // beside it.
        var race = FaultyBackend.MatchServerHub!.Matches.Single().Race;
        var (hasUsedAttackMode, hasUsedFanBoost) = (false, false);
        run.RunToPodium(() =>
        {
            // The display lags behind the server's simulation, so short differences are normal and
            // only lasting ones count. The comparison comes before the check for the race screen,
            // so it also runs while another screen is open.
            run.AssertNoLastingDisplayFaults(GameInvariants.CompareCarsWithSimulation(RaceTestFixture.View, race),
                120);
            if (UIManager.instance.currentScreen is not SessionHUD display) return;
            var widget = display.sessionDriverWidgets[0];
            var boosts = widget.ersWidget;
            // One step per call: first open the panel, then try attack mode. Click returns false
            // when the button can't be used, and then the fan boost gets its turn.
            if (!boosts.panel.isOn)
                boosts.openButton.Click();
            else if (!boosts.attackModeButton.Click()) boosts.fanBoostButton.Click();
            // The mode is read from the car on the match server, not from the display, so a click
            // counts only once the order has arrived there. The flags keep it after the boost has
            // ended.
            var car = race.vehicleManager.GetVehicle(widget.vehicle!.Number)!;
            hasUsedAttackMode |= car.attackModeController.mode == AttackModeController.Mode.Active;
            hasUsedFanBoost |= car.fanBoostController.mode == FanBoostController.Mode.Active;
        });
        Assert.Equal((true, true), (hasUsedAttackMode, hasUsedFanBoost));
    }

    /// <summary>
    /// If the player chooses no tyres in time, his cars must qualify with the power that the tyre page showed.
    /// His strategy card lets him see the weather further ahead than usual, which mustn't make a difference.
    /// </summary>
    [Fact]
    public void If_the_countdown_runs_out_the_player_qualifies_on_the_tyres_that_are_shown()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(
            MultiplayerClient.instance.data.mPlayfabPlayerID, account =>
            {
                // The changes are made on the server's account, and the restart below makes the
                // game load them.
                account.CareerProgress.Series = 6;
                account.Player[Career.CurrencyType.Money] = 10000;
                // The assignment is also the argument: the card goes into the first strategy slot,
                // and the same item is added to the inventory, so that the account owns what it
                // uses.
                Backend.PlayerRewards.GiveInventoryItem(account, account.CurrentTeam.Strategies[0].ItemId = "ML13");
            });
        run.RestartGame();
        // Wraps the match server's backend so that the race is wet, which makes the choice of
        // tyres matter for the power shown.
        Services.Current.ConfigureMatchServer = options =>
            options with { Backend = RaceMotionTest.Weather.Wrap(options.Backend, isWet: true) };
        // Leaves the game on the tyre page. The test chooses nothing there, so the countdown has
        // to run out.
        run.StartCareerRace(GameModes.Exhibition, shouldChooseTyres: false);
        // ToArray reads the texts now. A lazy query would read the widgets only at the assertion,
        // when the grid is already on screen.
        var shownPowerTexts = run.CurrentScreen<TyreSelectScreen>().driverTyreWidgets
            .Select(car => car.qualifyingPower.Text).ToArray();
        run.CurrentScreen<GridScreen>();
        Assert.Equal((shownPowerTexts[0], shownPowerTexts[1]), ($"{Game.player.team.Q1}", $"{Game.player.team.Q2}"));
    }

    [Fact]
    public void Tyres_that_are_chosen_without_a_connection_are_still_fitted()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var isDisconnected = false;
        // The callback reads isDisconnected whenever it runs, so the assignments further down take
        // effect without another call. A loss share of 1 drops all packets.
        run.UseFaultyNetwork(3, network =>
        {
            network.LossShare = isDisconnected ? 1 : 0;
            network.DelaySeconds = 0;
        });
        run.StartCareerRace(GameModes.Exhibition, shouldChooseTyres: false);
        // The connection has to go before the tyres are set, or else the choice would reach the
        // server in time.
        isDisconnected = true;
        run.CurrentScreen<TyreSelectScreen>().driverTyreWidgets[0].SetTyre(global::TyreSet.Compound.Wet);
        // Restores the connection only when the cars are on the grid. The game's message with the tyre
        // choice was lost, so the server learns of the choice only after it has set up the grid.
        var framesLeft = 120;
        // && keeps the counter still until the setup stage is complete. The 120 frames are counted
        // from then on, not from the choice of tyres.
        run.RunUntil(() =>
            MultiplayerTime.instance.sync.IsStageComplete(MultiplayerTimeSyncStage.SetupEnd) && framesLeft-- == 0);
        isDisconnected = false;
        run.RunUntil(() => Game.stateManager.IsInState(EGameState.MultiplayerRaceState));
        Assert.Equal(global::TyreSet.Compound.Wet, RaceTestFixture.View.GetPlayersCars().First().Tyres);
    }

    [Fact]
    public void Until_the_race_starts_a_click_on_the_rival_opens_the_page_about_his_team()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        Services.Current.ConfigureMatchServer = options => options with { LapCount = 3 };
        // Stops at the grid screen after qualifying, while the player can still look at the teams.
        run.StartCareerRace(GameModes.Exhibition, EGameState.MultiplayerPostQualifyingState);
        PressRival();
        // Going back and pressing again checks that the page can be opened more than once. After
        // the second press the test doesn't go back, so the race screen has to replace the page by
        // itself.
        run.Press(run.CurrentScreen<RivalScreen>().backButton);
        PressRival();

        // While the cars wait on the grid, the player can already see the standings, and switch to his other car.
        var other = run.CurrentScreen<SessionHUD>().ToggleDriverButton;
        // Remembers the car that the camera follows before the button is pressed. The switch is
        // done when this car is no longer followed.
        var car = RaceHudUtility.Race!.Standings.First(car => car.IsFollowedByCamera);
        run.Press(other);
        run.RunUntil(() => !car.IsFollowedByCamera);
        // Without this check, the switch might have happened only after the start.
        Assert.True(Game.stateManager.IsInState(EGameState.MultiplayerPreRaceState));

        // Looks up the grid screen at each call, because the screen was left in between, and picks
        // the entry whose rival highlight is on.
        void PressRival() => run.Press(run.CurrentScreen<GridScreen>().gridEntry
            .First(entry => entry.rivalHighlight.Active).viewRivalButton);
    }

    [Theory]
    [InlineData(0.05, 0)]
    [InlineData(0.2, 0)]
    [InlineData(0, 66)] // for this many frames at a time, no updates arrive
    [InlineData(0, 250)]
    [InlineData(0.1, 0, 36)] // for this many frames at a time, updates are held up and then come all at once
    [InlineData(0.2, 0, 36)]
    [InlineData(0.1, 0, 60)]
    public void On_a_bad_connection_cars_neither_jump_nor_drive_backwards(double loss, int framesWithoutConnection,
        int framesWithDelayedUpdates = 0)
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        // Counts only in the race state. Before that it stays 0, so neither the interruptions nor
        // the held updates disturb loading and qualifying.
        var frame = 0;
        run.UseFaultyNetwork(4, network =>
        {
            if (Game.stateManager.IsInState(EGameState.MultiplayerRaceState)) frame++;
            // The interruption is at the end of each 400 frames. With 66, everything is lost while
            // the remainder is above 334, and with 0 it can't exceed 400, so just the constant
            // loss remains.
            network.LossShare = frame % 400 > 400 - framesWithoutConnection ? 1 : loss;
            // Works the same way in rounds of 100: with 36, datagrams are held while the remainder
            // is 65 to 99, and are let go when the next round begins.
            network.IsHoldingDatagrams = frame % 100 > 100 - framesWithDelayedUpdates;
        });
        run.StartCareerRace(GameModes.Exhibition);
        // Keeps, for each of the 20 cars, the last place and the lengths of up to five recent
        // steps, which are the measure of its normal speed.
        var carMovements = Enumerable.Range(0, 20).Select(car => (Place: default(Vector3), Steps: new Queue<float>()))
            .ToArray();
        // The range checked at the end begins at 1, so a run in which nothing was measured fails
        // instead of passing with 0.
        var longestJump = 0f;
        var back = 0f;
        // The product of two unit vectors: 1 if the car faces along its heading, 0 at a right
        // angle, negative if it faces the wrong way.
        var minHeadingAccuracy = 1f;
        run.RunUntil(() =>
        {
            // Only what the player can see counts. While the fade covers the screen completely,
            // cars may be moved to their right places.
            var isSeen = MultiplayerGame.instance.resyncSceneFade.CoverOpacity < 1;
            for (var i = 0; i < carMovements.Length; i++)
            {
                var race = Game.vehicleManager.GetVehicle(i)!;
                // A full turn is 1, so it is multiplied by Tau. Sine goes with x and cosine with
                // z, which makes heading 0 point along z.
                var (car, steps, (sin, cos)) = (race.visualTransform, carMovements[i].Steps,
                    MathF.SinCos(race.headingInFullTurns * MathF.Tau));
                // The offset must be taken before the old place is overwritten. The place is also
                // updated under a full cover, so a hidden correction isn't counted as a jump when
                // the picture returns.
                var offset = car.Position - carMovements[i].Place;
                carMovements[i].Place = car.Position;
                // Steps from before a covered correction say nothing about the speed after it.
                // Five new ones have to be collected before the car is judged again.
                if (!isSeen)
                    steps.Clear();
                else if (steps.Count == 5)
                {
                    // Compares with the car's own average. After five steps of 2 metres, a step of
                    // 5 metres counts as a jump of 3.
                    longestJump = Math.Max(longestJump, offset.Length() - steps.Average());
                    // The product is positive while the car moves the way it faces. Negated, it
                    // gives the metres driven backwards in this frame, and Max drops the forward
                    // movement.
                    back = Math.Max(back, -Vector3.Dot(offset, car.Forward));
                    if (race.speed > 0)
                        minHeadingAccuracy = Math.Min(minHeadingAccuracy, Vector3.Dot(car.Forward, new(sin, 0, cos)));
                    // Makes room for the step that is added below, so the queue stays at five.
                    steps.Dequeue();
                }
                if (isSeen) steps.Enqueue(offset.Length());
            }
            return RaceTestFixture.Session.mLap == 4;
        });
        // A car that catches up with its real position drives at most a quarter faster than the fastest car.
        Assert.InRange(longestJump, 1, 5);
        // If a car's predicted position is beyond its pit box, the car
        // rolls back into the box, at most at 15 metres per second.
        Assert.InRange(back, 0, 0.5f);
        // No car faces the wrong way after its position was corrected.
        Assert.InRange(minHeadingAccuracy, 0, 1);
    }

    [Fact]
    public void Late_updates_do_not_make_the_cars_jump_off_the_grid()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var frame = 0;
        run.UseFaultyNetwork(3, network =>
        {
            // Counting begins on the grid, before the race state, because the updates have to be
            // held across the start.
            if (Game.stateManager.currentState is MultiplayerPreRaceState or MultiplayerRaceState) frame++;
            network.LossShare = 0;
            network.DelaySeconds = 0;
            // Frames 31 to 399 get no updates, and everything held comes at once at 400. The test
            // watches until after frame 500, so the correction falls into the measured time.
            network.IsHoldingDatagrams = frame is > 30 and < 400;
        });
        run.StartCareerRace(GameModes.Exhibition);
        // The default value marks a car that hasn't been seen yet. Without that check, its first
        // position would count as a jump from the origin.
        var previousPositions = new SimVector3[20];
        var maxMetresPerFrame = 0f;
        run.RunUntil(() =>
        {
            for (var i = 0; i < previousPositions.Length; i++)
            {
                var position = Game.vehicleManager.GetVehicle(i)!.position;
                if (previousPositions[i] != default && MultiplayerGame.instance.resyncSceneFade.CoverOpacity < 1)
                    maxMetresPerFrame = Math.Max(maxMetresPerFrame, (position - previousPositions[i]).magnitude);
                // Also stored while the screen is covered, so that a correction behind the fade
                // isn't measured once the fade opens.
                previousPositions[i] = position;
            }
            return frame > 500;
        });
        // The lower bound shows that the cars have started at all, since cars that stay on the
        // grid couldn't jump.
        Assert.InRange(maxMetresPerFrame, 1, 20);
    }

    /// <summary>The race doesn't wait for a player who loses the connection while he chooses tyres.</summary>
    [Fact]
    public void A_player_who_misses_the_start_is_told_that_the_computer_drives_and_returns_to_the_race()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var isDisconnected = false;
        run.UseFaultyNetwork(3, network => network.LossShare = isDisconnected ? 1 : 0);
        // Stops at the tyre page, so that the connection is lost before a choice is made.
        run.StartCareerRace(GameModes.Exhibition, shouldChooseTyres: false);
        isDisconnected = true;
        // The pattern requires that this dialog is the only one open. Its notice must contain the
        // text that the computer drives on.
        run.RunUntil(() => UIManager.instance.dialogBoxManager.openDialogs is [ConnectionStatusDialogBox dialog]
            && dialog.connectionLostNotice.GetAllBelow<Engine.Label>()
                .Any(label => label.Text == Localisation.Localise(Texts.ComputerDrivesOn)));
        // After a while, the game gives up and restarts.
        run.RunUntil(() => !global::Game.IsActive());
        // The connection returns only after the old game has ended. The player has to find his
        // race through a restart, not by simply receiving packets again.
        isDisconnected = false;
        // IsActive is asked first, so the state manager isn't read while the new game is still
        // being set up.
        run.RunUntil(() => global::Game.IsActive() && Game.stateManager.IsInState(EGameState.MultiplayerRaceState));
    }

    /// <summary>His career may have been opened on another machine, or the service was updated.</summary>
    [Fact]
    public void A_player_who_misses_the_start_and_is_logged_out_meanwhile_is_asked_to_restart_the_game()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var isDisconnected = false;
        run.UseFaultyNetwork(3, network => network.LossShare = isDisconnected ? 1 : 0);
        run.StartCareerRace(GameModes.Exhibition, shouldChooseTyres: false);
        isDisconnected = true;
        // Ends all sessions on the backend. The faulty network only affects packets to and from
        // the match server, so the backend can still tell the game that its session is gone.
        FaultyBackend.Server.Storage.Transaction(session =>
        {
            session.Execute("DELETE FROM sessions");
            return true;
        });
        run.RunUntil(() => UIManager.instance.dialogBoxManager.GetDialog<PlayfabErrorDialogBox>()!.IsActive());
    }

    [Fact]
    public void A_player_who_loses_the_connection_while_his_race_is_loaded_returns_to_it()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var hasRestarted = false;
        run.UseFaultyNetwork(5, network =>
        {
            // Latches at the first moment without an active game. From then on no packets are
            // lost, and && keeps the callback from reading the state of a game that isn't there.
            hasRestarted |= !global::Game.IsActive();
            network.LossShare = !hasRestarted && Game.stateManager.IsInState(EGameState.MultiplayerResources) ? 1 : 0;
        });
        // Goes through the steps of entering a race one by one, because the connection fails
        // during loading and the first attempt doesn't get as far as the race. The mode is set
        // before the fee is paid, and the race is entered from the callback of the payment.
        EmbeddedMatchServer.Open();
        MultiplayerClient.instance.data.SetGameMode(GameModes.Exhibition);
        Game.raceQueueManager.PayForRace(GameModes.Exhibition, () =>
        {
            Game.player.playerChampionshipData.GoRacing();
            Game.raceQueueManager.GoToRace();
        });
        // Without this wait, a first attempt that went through undisturbed would satisfy the next
        // one.
        run.RunUntil(() => hasRestarted);
        run.RunUntil(() => global::Game.IsActive() && Game.stateManager.IsInState(EGameState.MultiplayerRaceState));
    }

    /// <summary>A match begins earlier than announced if all players have chosen their tyres.</summary>
    [Fact]
    public void A_player_who_misses_that_a_race_starts_early_is_still_on_the_grid_in_time()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        run.StartCareerRace(GameModes.Exhibition, shouldChooseTyres: false);
        // Confirms the tyres while the connection still works, so the match can begin early. What
        // the player misses is the news of it.
        Game.stateManager.OnContinueButton();
        var framesWithoutConnection = 8 * 30;
        // The assignment is also the condition. From 240, packets are ignored for 240 checks; the
        // next one sees 0, switches processing on again and ends the wait in the same step.
        run.RunUntil(() => MultiplayerClient.instance.network.mProcessPackets = framesWithoutConnection-- <= 0);
        run.RunUntil(() => Game.stateManager.IsInState(EGameState.MultiplayerPreRaceState));
        // Read from the server's race, not from the game's copy, which might lag behind. No flag
        // means that the game has reached the grid before the race moved on.
        Assert.Equal(VLTShared.SessionManager.Flag.None,
            FaultyBackend.MatchServerHub!.Matches.Single().Race.sessionManager.flag);
    }

    /// <summary>Starts a match whose connection fails in the second lap.</summary>
    private static RaceTestFixture StartMatchAndLoseConnection()
    {
        // There is no using here, because the caller takes over the fixture and has to dispose it.
        var run = new RaceTestFixture(hasExperiencedTeam: true);
        var isNetworkDown = false;
        run.UseFaultyNetwork(4, network => network.LossShare = isNetworkDown ? 1 : 0);
        run.StartCareerRace(GameModes.Exhibition);
        run.RunUntil(() => RaceTestFixture.Session.mLap == 2);
        // The callback keeps this variable after the method has returned, so the connection stays
        // down for the rest of the test. Updates then come only from the test itself.
        isNetworkDown = true;
        return run;
    }

    [Fact]
    public void The_safety_car_keeps_moving_smoothly_without_updates()
    {
        using var run = StartMatchAndLoseConnection();
        var car = Game.vehicleManager.safetyVehicle!;
        // Drops what the server sent before the connection failed. Otherwise its last updates
        // would mix with those that the test makes up.
        car.safetyCarStateController.ClearAccumulatedStates();
        var (start, frame) = (MultiplayerTime.instance.time, 0);
        var min = float.MaxValue;
        var max = 0f;
        var previousPosition = car.position;
        // 300 frames are ten seconds. Updates come every fourth frame up to frame 88 and again
        // from 212, and the prediction has to bridge the time between.
        for (; frame < 300; frame++)
        {
            // The safety car drives at 60 metres per second. From
            // the third second on, no updates come for four seconds.
            if (frame % 4 == 0 && frame is < 90 or > 210)
                SendSafetyCarUpdate(car, (MultiplayerTime.instance.time - start) * 60 + 200);
            run.RunFrame();
            var step = (car.position - previousPosition).magnitude;
            previousPosition = car.position;
            // After a wrong prediction, the safety car's position is corrected while a fade covers the screen.
            if (frame > 30 && MultiplayerGame.instance.resyncSceneFade.CoverOpacity < 1)
            {
                // The first 30 frames are left out, because the safety car is put at a new place
                // 200 metres past the start line and needs time to settle there.
                min = Math.Min(min, step);
                max = Math.Max(max, step);
            }
        }
        // The safety car moves two metres per frame, or slightly more
        // or less while the game corrects a wrongly predicted position.
        Assert.InRange(min, 0.5, 2.2);
        // At 30 frames per second, 60 metres per second are 2 metres per frame. The lower bound
        // fails if no frame was measured, as max starts at 0.
        Assert.InRange(max, 1.8, 5);
        // The updates contain only coordinates. A wrong prediction might have sent the car into
        // the pit lane or the garage, although its steps look smooth.
        Assert.Equal(PathController.PathType.Track, car.pathController.currentPathType);
    }

    [Fact]
    public void If_the_clock_of_a_match_jumps_by_hours_the_game_does_not_calculate_all_laps_since_then()
    {
        using var run = StartMatchAndLoseConnection();
        var positions = new List<SimVector3>();
        for (var hour = 0; hour < 2; hour++)
        {
            // The clock gives seconds, but the update takes milliseconds. Each round moves it an
            // hour ahead.
            MultiplayerTime.instance.UpdateNetworkTime((MultiplayerTime.instance.time + 3600) * 1000);
            run.RunFrame();
            positions.Add(Game.vehicleManager.GetVehicle(0)!.position);
        }
        // A second hour without updates must not move the car any further, so the prediction has
        // to stop at some point instead of driving on for the whole time.
        Assert.Equal(positions[0], positions[1]);

        // The first update after the jump. The game lists the car's predicted path to find its position there.
        var car = Game.vehicleManager.GetVehicle(0)!;
        // Copies the latest state into a new object, so that the update is complete and plausible.
        // Only its time differs, by about two hours.
        var state = new FrequentNetworkState();
        state.Clone((FrequentNetworkState)car.frequentStateController.networkStates[^1].networkState);
        car.AddNetworkState(new(MultiplayerTime.instance.time, state));
        // Taken after the update has been built, so only the frame is measured. Listing the path
        // of two hours of laps would show in the memory used, and that figure depends less on the
        // machine than a duration. The counter covers this thread alone.
        var allocatedBytesBefore = GC.GetAllocatedBytesForCurrentThread();
        run.RunFrame();
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - allocatedBytesBefore, 0, 50_000_000);
    }

    /// <summary>
    /// While a machine sleeps, its clock stands still, and nothing reaches it. Afterwards, the game's
    /// clock is ahead of the match server's until the next reply to a ping, or it is behind.
    /// </summary>
    [Theory]
    [InlineData(true, 6)]
    [InlineData(false, 1)]
    public void After_a_machine_has_slept_all_cars_are_soon_in_the_right_places(bool isServerAsleep, int maxSeconds)
    {
        // The sleep lasts 15 seconds, which are 450 frames.
        const int framesPerSecond = 30, sleepFrames = 15 * framesPerSecond;
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var isAsleep = false;
        // Assigned in the callback, because the test needs the network object itself to step it
        // while the game stands still.
        FaultyNetwork network = null!;
        run.UseFaultyNetwork(8, faultyNetwork =>
        {
            network = faultyNetwork;
            network.LossShare = isAsleep ? 1 : 0;
            network.DelaySeconds = 0;
        });
        run.StartCareerRace(GameModes.Exhibition);
        run.RunUntil(() => RaceTestFixture.Session.mLap == 2);
        var server = Services.Current.EmbeddedMatchServer!;
        isAsleep = true;
        if (isServerAsleep)
        {
            // Without its server the game runs on alone, so its clock gets 15 seconds ahead. The
            // same server is put back afterwards and continues where it stopped.
            Services.Current.EmbeddedMatchServer = null;
            RunFrames(sleepFrames);
            Services.Current.EmbeddedMatchServer = server;
        }
        else
        {
            RunFrames(1);
            // Here the game is the one that sleeps: no frame is run, while server and network move
            // on by 450 steps of a thirtieth of a second.
            for (var frame = 0; frame < sleepFrames; frame++)
            {
                server.Step(1f / framesPerSecond);
                network.Step(1.0 / framesPerSecond);
            }
        }
        isAsleep = false;
        RunFrames(maxSeconds * framesPerSecond);
        // The race is shown about half a second late.
        foreach (var car in FaultyBackend.MatchServerHub!.Matches.Single().Race.vehicleManager.vehicles)
        {
            // Compares the server's own position with the shown one, matched by the car's id. The
            // height is ignored, and 150 metres leave room for the delay of the display.
            var (real, shown) = (car.transformInterpolator.position, Game.vehicleManager.GetVehicle(car.id)!.position);
            Assert.InRange(Vector2.Distance(new(real.x, real.z), new(shown.x, shown.z)), 0, 150);
        }

        // Each call has its own copy of count, which may be counted down. The check sees count,
        // then one less, and ends the wait at 0.
        void RunFrames(int count) => run.RunUntil(() => count-- == 0);
    }

    /// <summary>
    /// In the time between three updates, a fast car drives round a whole hairpin. If the one in the middle is
    /// lost, the car must still follow the road. The race on this machine only provides the circuit.
    /// </summary>
    [Fact]
    public void A_car_does_not_cut_a_corner_if_an_update_is_lost()
    {
        // An update covers 5 frames, a sixth of a second, in which the car drives 30 metres. If
        // one is lost, 60 metres lie between its neighbours.
        const int updatesPerLoss = 3, framesPerUpdate = 5, framesPerSecond = 30, metresPerSecond = 180;
        using var run = new RaceTestFixture();
        run.Race(QuickRace.At("16", 5, QuickRaceWeather.Dry));
        var car = Game.vehicleManager.safetyVehicle!;
        var racingLine = car.pathController.GetPathData(PathController.PathType.Track).racingLineSpline;
        // The test sets the clock and updates the car's controller itself, without running frames
        // of the game. So nothing but these updates decides where the car is.
        var start = MultiplayerTime.instance.time;
        var maxDistanceFromRacingLine = 0f;
        for (var frame = 0; frame < 30 * framesPerSecond; frame++)
        {
            var seconds = (double)frame / framesPerSecond;
            MultiplayerTime.instance.UpdateNetworkTime((start + seconds) * 1000);
            // Evaluated from left to right: frame 15 is update 3, and 3 % 3 is 0, so it is
            // dropped. Those of frames 5 and 10 are sent, and so are those of 20 and 25.
            if (frame % framesPerUpdate == 0 && frame / framesPerUpdate % updatesPerLoss != 0)
                SendSafetyCarUpdate(car, seconds * metresPerSecond);
            car.safetyCarStateController.Update(car);
            // The first second isn't measured, because the car first has to reach the racing line
            // from where it stood.
            if (seconds < 1) continue;
            // The distance is measured to the nearest stored point of the line, so it includes
            // part of the gap between two points even if the car is exactly on the line.
            var nearestPoint = racingLine.splinePositions[racingLine.FindClosestPointIDToPosition(car.position, -1)];
            maxDistanceFromRacingLine = Math.Max(maxDistanceFromRacingLine,
                Vector2.Distance(new(car.position.x, car.position.z),
                    new(nearestPoint.position.x, nearestPoint.position.z)));
        }
        // The lower bound fails if nothing was measured, the upper one if the car leaves the line
        // to take a short cut.
        Assert.InRange(maxDistanceFromRacingLine, 0.1, 3);
    }

    /// <summary>Sends an update that puts the safety car on the racing line, this far from the start line.</summary>
    private static void SendSafetyCarUpdate(SafetyVehicle car, double metresFromStartLine)
    {
        var racingLine = car.pathController.GetPathData(PathController.PathType.Track).racingLineSpline;
        // Turns the share of the lap into an index, which assumes evenly spaced points. With 1000
        // points on 5000 metres, 5250 metres give 1050, and the remainder 50 lies in the second
        // lap. The distance mustn't be negative, since % would keep the sign.
        var point = racingLine.splinePositions[
            (int)(metresFromStartLine / racingLine.length * racingLine.splinePositions.Length)
            % racingLine.splinePositions.Length];
        // Stamped with the game's present time, so callers have to set the clock or run the frame
        // before they send the next update.
        car.AddNetworkState(new(MultiplayerTime.instance.time,
            new SafetyCarFrequentNetworkState { positionX = point.position.x, positionZ = point.position.z }));
    }

    [Fact]
    public void The_safety_car_visibly_drives_into_its_garage()
    {
        using var run = StartMatchAndLoseConnection();
        var car = Game.vehicleManager.safetyVehicle!;
        var pitLane = car.pathController.GetPathData(PathController.PathType.Pitlane).centerLineSpline;
        var garage = car.pathController.GetPathData(PathController.PathType.GarageExit).gates[2].position;
        // The turn is taken to begin 60 metres before the point of the pit lane that is nearest to
        // the garage.
        var garageTurnStartDistance =
            pitLane.splinePositions[pitLane.FindClosestPointIDToPosition(garage, -1)].pathDistance - 60;
        // Leaves just the updates made below, so that the server's last ones can't pull the car
        // back to the track.
        car.safetyCarStateController.ClearAccumulatedStates();
        var (max, previousPosition) = (0f, car.position);
        for (var frame = 0; frame < 120; frame++)
        {
            // The safety car drives two metres per frame. As soon as it turns off the pit lane, the server's updates
            // already contain its final position in the garage. So the game has to work out the way there by itself.
            var distance = garageTurnStartDistance + (frame - 40) * 2;
            // Frame 0 is 80 metres before the turn. From frame 40 on, the updates contain the
            // garage itself, which leaves 80 frames for the way in.
            var position = distance < garageTurnStartDistance
                ? pitLane.PathDistanceToPosition(distance, 0, pitLane.splinePositions.Length - 1).position
                : garage;
            if (frame % 4 == 0)
                car.AddNetworkState(new(MultiplayerTime.instance.time,
                    new SafetyCarFrequentNetworkState { positionX = position.x, positionZ = position.z }));
            run.RunFrame();
            // The first 20 frames are skipped, because the car is moved from the track to the pit
            // lane in them.
            if (frame > 20) max = Math.Max(max, (car.position - previousPosition).magnitude);
            previousPosition = car.position;
        }
        // A car that was simply put into its garage would make one long step. The limit of 6
        // metres rules that out, and the next check makes sure that it got there.
        Assert.InRange(max, 1.8, 6);
        Assert.InRange((car.position - garage).magnitude, 0, 0.1);
    }

    [Fact]
    public void An_eliminated_car_drives_on_until_it_is_put_into_its_garage()
    {
        using var run = StartMatchAndLoseConnection();
        var car = Game.vehicleManager.GetVehicle(0)!;
        // Removes the states received from the server, so that the car follows only the path given
        // below.
        car.frequentStateController.ClearAccumulatedStates();
        var racingLine = car.pathController.GetPathData(PathController.PathType.Track).racingLineSpline;
        var garage = car.pathController.GetPathData(PathController.PathType.GarageExit).gates[2].position;
        var steps = new List<float>();
        var previousPosition = car.position;
        for (var frame = 0; frame < 60; frame++)
        {
            // For 30 frames the car drives along the racing line at 2 metres per frame, from 600
            // metres on. After that its updates contain the garage, with the path type and gate
            // that belong to it.
            var (path, gate, position) = frame < 30
                ? (PathController.PathType.Track, 60,
                    racingLine.PathDistanceToPosition(600 + frame * 2, 0, racingLine.splinePositions.Length - 1)
                        .position)
                : (PathController.PathType.GarageExit, 2, garage);
            if (frame % 4 == 0)
                car.AddNetworkState(new(MultiplayerTime.instance.time,
                    new FrequentNetworkState
                    {
                        positionX = position.x, positionZ = position.z, currentPathType = (int)path,
                        previousGateID = gate
                    }));
            run.RunFrame();
            // The list begins with frame 21, when the car has settled at the place that the test
            // gave it.
            if (frame > 20) steps.Add((car.position - previousPosition).magnitude);
            previousPosition = car.position;
        }
        // Normal steps are about 2 metres, so one above 20 can only be the move into the garage.
        // If there is none, the index is -1 and the slice below throws, which fails the test too.
        var indexOfJumpIntoGarage = steps.FindIndex(step => step > 20);
        // Up to the jump the car has to keep its speed. It mustn't slow down or head for the
        // garage by itself.
        Assert.All(steps[..indexOfJumpIntoGarage], step => Assert.InRange(step, 1.5, 2.5));
        // The jump itself is left out by the + 1. After it, the car has to stand exactly still.
        Assert.All(steps[(indexOfJumpIntoGarage + 1)..], step => Assert.Equal(0, step));
    }

    [Fact]
    public void A_slow_connection_does_not_keep_a_player_from_his_race()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        // A constant delay of 0.3 seconds without any loss, which is enough for the status to
        // become poor.
        run.UseFaultyNetwork(4, network => network.DelaySeconds = 0.3);
        run.StartCareerRace(GameModes.Exhibition, shouldChooseTyres: false);
        RunUntilConnectionIsSlow();
        // Fetched once and kept, so that the notices of the same dialog are compared on the tyre
        // page and in the race.
        var connectionDialog = UIManager.instance.dialogBoxManager.GetDialog<ConnectionStatusDialogBox>()!;
        run.CurrentScreen<TyreSelectScreen>();
        // The notice would cover the weather forecast.
        Assert.False(connectionDialog.connectionSlowNotice.Active);
        run.RunUntil(() => RaceTestFixture.Session.mLap > 1);
        RunUntilConnectionIsSlow();
        // A slow connection must not be reported as a lost one, so both notices are checked
        // together.
        Assert.Equal((true, false),
            (connectionDialog.connectionSlowNotice.Active, connectionDialog.connectionLostNotice.Active));

        void RunUntilConnectionIsSlow()
        {
            run.RunUntil(() => MultiplayerClient.instance.network.statusManager.GetConnectionStatus()
                == NetworkConnectionStatusType.Poor);
            // The status alone isn't enough: 60 more frames give the notice time to appear, or, on
            // the tyre page, to show that it stays hidden.
            for (var frame = 0; frame < 60; frame++) run.RunFrame();
        }
    }

    [Fact]
    public void A_single_failed_request_keeps_no_player_from_entering_a_race_or_returning_to_it()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        EmbeddedMatchServer.Open();
        // Add returns true only for a type that isn't in the set yet. So each kind of request
        // fails once, and its repetition goes through.
        var failedRequests = new HashSet<Type>();
        FaultyBackend.Current.RequestSent += request =>
        {
            // Requests in other states are left alone. The other branch repairs the backend at the
            // next request, so that one failure doesn't block those that follow.
            if (global::Game.IsActive() && Game.stateManager.currentState is MultiplayerMatchmakingState
                && failedRequests.Add(request.GetType()))
                FaultyBackend.Break();
            else
                FaultyBackend.Repair();
        };
        run.StartCareerRace(GameModes.Exhibition);
        App.instance.RestartGame(false, true);
        // The old game is still in the race state for a moment. Without waiting for its end, the
        // next condition would be true at once.
        run.RunUntil(() => !global::Game.IsActive());
        run.RunUntil(() => global::Game.IsActive() && Game.stateManager.IsInState(EGameState.MultiplayerRaceState));
        // Shows that the failures really happened. If the game stopped sending these requests
        // while it looks for a match, the test would otherwise pass without testing anything.
        Assert.Contains(typeof(Career.GetTitleDataRequest), failedRequests);
        Assert.Contains(typeof(Career.GetReadOnlyDataRequest), failedRequests);
    }

    [Fact]
    public void A_player_who_loses_the_connection_on_his_way_back_to_a_race_is_told_so()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        run.StartCareerRace(GameModes.Exhibition);
        App.instance.RestartGame(false, true);
        // The backend has to fail at this point and not earlier, because the test is about the way
        // back into a race that is already known.
        run.RunUntil(() => App.instance.stateManager.currentState is ReconnectingGameAppState);
        FaultyBackend.Break();
        run.RunUntil(() => UIManager.instance.dialogBoxManager.openDialogs is [NoInternetConnectionDialogBox]);
        FaultyBackend.Repair();
        run.RunUntil(() => NoInternetConnectionDialogBox.IsOnline);
        // The dialog learns that the connection is back before it has closed. One more frame lets
        // it disappear.
        run.RunFrame();
        Assert.Empty(UIManager.instance.dialogBoxManager.openDialogs);
        // The game must go on trying to return to the race, and not end up somewhere else because
        // of the interruption.
        Assert.True(App.instance.stateManager.currentState is ReconnectingGameAppState);
    }

    /// <summary>The match server doesn't answer when the game tries to log in, although the backend does.</summary>
    [Fact]
    public void A_player_who_cannot_return_to_his_race_is_told_that_it_is_still_running_and_can_try_again()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var isDisconnected = false;
        run.UseFaultyNetwork(8, network => network.LossShare = isDisconnected ? 1 : 0);
        run.StartCareerRace(GameModes.Exhibition);
        isDisconnected = true;
        App.instance.RestartGame(false, true);
        GenericConfirmationDialogBox? question = null;
        // The condition also stores the dialog that it finds. The dialog manager may be missing
        // during the restart, hence the question mark.
        run.RunUntil(() => (question = UIManager.instance.dialogBoxManager?.openDialogs
            .OfType<GenericConfirmationDialogBox>().FirstOrDefault()) != null);
        Assert.Contains(question!.Node.GetAllBelow<Engine.Label>(),
            label => label.Text == Localisation.Localise(Texts.MatchStillOn));
        // The connection has to work before the button is pressed, so that the new attempt can
        // succeed.
        isDisconnected = false;
        run.Press(question.continueButton!);
        run.RunUntil(() => global::Game.IsActive() && Game.stateManager.IsInState(EGameState.MultiplayerRaceState));
    }

    /// <summary>
    /// When a router reconnects, it may lose the connection again a moment later, while the game logs in.
    /// </summary>
    [Fact]
    public void A_player_who_loses_his_connection_during_a_new_login_returns_to_his_race()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var loginManager = MultiplayerClient.instance.managers.serverLoginManager;
        var framesWithoutConnection = 0;
        run.UseFaultyNetwork(10, network =>
        {
            // The counter goes down only while the game isn't logged in. Set to 450, it therefore
            // covers the login itself. The first check keeps it from sinking below 0, which the
            // wait for exactly 0 relies on.
            network.LossShare = framesWithoutConnection > 0 && !loginManager.hasPlayerLoggedToServers
                && framesWithoutConnection-- > 0
                    ? 1
                    : 0;
            network.DelaySeconds = 0;
        });
        run.StartCareerRace(GameModes.Exhibition);
        // Set before the client is stopped, so that the new login meets the interruption from its
        // first packet.
        framesWithoutConnection = 15 * 30;
        MultiplayerClient.instance.network.ForceStopClient(false);
        run.RunUntil(() => framesWithoutConnection == 0);
        run.RunUntil(() => loginManager.hasPlayerLoggedToServers, 30 * 30);
    }

    /// <summary>
    /// The player couldn't reach the match server of a lobby, and has left the lobby. When he
    /// enters a race, his game is still trying to log in to that server.
    /// </summary>
    [Fact]
    public void An_abandoned_login_does_not_keep_a_player_from_his_race()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        // A loopback address, so the packets stay on this machine.
        MultiplayerClient.instance.network.SetTarget(System.Net.IPAddress.Parse("127.255.255.1"));
        // The callbacks do nothing, and the test doesn't wait for them. The login is still under
        // way when the race is entered, and must not get in the way of the one to the right
        // server.
        MultiplayerClient.instance.managers.serverLoginManager.Login(_ => { }, _ => { }, (_, _) => { }, false);
        run.StartCareerRace(GameModes.Exhibition, EGameState.MultiplayerPostQualifyingState);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_player_who_leaves_a_race_is_on_the_home_screen_at_once_and_gets_no_refund(bool isConfirmationLost)
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        Services.Current.ConfigureMatchServer = options => options with { LapCount = 5 };
        run.StartCareerRace(GameModes.Exhibition);
        // Leaving isn't allowed from the first moment of the race, so the test waits until the
        // session permits it.
        run.RunUntil(() => RaceTestFixture.Session.CanPlayerForfeitRace());
        // Kept for the comparison at the end. The property would return a new game after a
        // restart, and the difference would go unnoticed.
        var game = Game;
        ((MultiplayerRaceState)game.stateManager.currentState!).LeaveRace();
        run.RunFrame();
        var framesWithoutConnection = isConfirmationLost ? 30 : 0;
        // If the confirmation is to be lost, incoming packets are ignored for 30 checks. Otherwise
        // the counter starts at 0 and the first check ends the wait.
        run.RunUntil(() => MultiplayerClient.instance.network.mProcessPackets = framesWithoutConnection-- <= 0);
        run.RunUntil(() => UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen });
        // The player is back on the home screen without a restart of the game.
        Assert.Same(game, Game);
        Assert.False(
            Game.popupNotificationQueue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.RaceRefund));
    }

    [Fact]
    public void If_the_match_server_fails_the_player_returns_home_and_can_get_his_fee_back()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        Services.Current.ConfigureMatchServer = options => options with { LapCount = 5 };
        run.StartCareerRace(GameModes.Exhibition);
        // The server isn't disposed, because it would then finish the race and store a result. The
        // variable keeps it reachable, together with KeepAlive at the end.
        var server = Services.Current.EmbeddedMatchServer!;
        // Simulates a match server that was killed: it sends nothing
        // more, and after a while another one starts at its address.
        Services.Current.EmbeddedMatchServer = null;
        run.RunUntil(() =>
            MultiplayerClient.instance.network.statusManager.clientStatus == NetworkClientStatusType.Disconnected);
        // Stands for the time until the replacement is there. The clock moves only after the
        // client has noticed that the connection is gone.
        Services.Current.Clock.ShiftTime(TimeSpan.FromSeconds(20));
        run.RunUntil(() => UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen });
        // The backend still has the record of the paid entry fee, so the player can get a refund.
        Assert.True(((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(
            MultiplayerClient.instance.data.mPlayfabPlayerID,
            account => account.Player.Has(Backend.PrivateDataKeys.EntryFee)));
        GC.KeepAlive(server);
    }

    /// <summary>When the service is updated, all players' sessions end.</summary>
    [Fact]
    public void If_the_service_is_updated_during_a_race_the_player_is_asked_to_restart_the_game()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        Services.Current.ConfigureMatchServer = options => options with { LapCount = 5 };
        run.StartCareerRace(GameModes.Exhibition);
        var server = Services.Current.EmbeddedMatchServer!;
        // Without a match server the game has to turn to the backend, where its session no longer
        // exists after the transaction below.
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
    [InlineData(true)] // another match server has started at the same address, and can't decrypt the player's packets
    public void A_player_who_misses_the_end_of_a_match_is_taken_to_its_result(bool isServerReplaced)
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        Services.Current.ConfigureMatchServer = options => options with { LapCount = 5 };
        run.StartCareerRace(GameModes.Exhibition);
        run.RunUntil(() => RaceTestFixture.View.LeaderLap > 1);
        // A match server that is closed runs the race to its end, but sends no more messages.
        var server = Services.Current.EmbeddedMatchServer!;
        var backend = (Backend.EmbeddedBackend)Services.Current.Backend!;
        server.Dispose();
        Services.Current.EmbeddedMatchServer = null;
        // The replacement takes over the address and the backend's matches, but not the keys of
        // the old connection. using accepts null, so nothing is disposed in the other case.
        using var next = isServerReplaced
            ? new MatchServer.MatchServer(new(server.Address, backend.Server.Matches, Services.Current.Clock)
                { HasManualClock = true })
            : null;
        run.RunUntil(() =>
        {
            // The replacement has a manual clock and isn't the game's embedded server, so the test
            // has to move it on, by the real time of each frame.
            next?.Step(Engine.Clock.RealDelta);
            return UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen };
        });
        // The result comes as a message on the home screen. Continuing from it must lead to the
        // rewards.
        run.WaitForMessage().OnContinueButton();
        run.CurrentScreen<PostRaceRewardsScreen>();
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_player_who_left_a_match_sees_its_result_before_he_can_race_again(bool hasGivenUpRace)
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        Services.Current.ConfigureMatchServer = options => options with { LapCount = 5 };
        run.StartCareerRace(GameModes.Exhibition);
        run.RunUntil(() => RaceTestFixture.View.LeaderLap > 1);
        if (hasGivenUpRace)
        {
            // The player gives up the race while his game has no connection, so the
            // backend and the match server learn of it only after the race.
            var server = Services.Current.EmbeddedMatchServer!;
            // Both ways out are closed before the player gives up: the match server is detached
            // and the backend fails. The race is finished by Dispose while the backend is still
            // broken for the game, and only then can the game report anything.
            Services.Current.EmbeddedMatchServer = null;
            FaultyBackend.Break();
            ((MultiplayerRaceState)Game.stateManager.currentState!).LeaveRace();
            run.CurrentScreen<HomeScreen>();
            server.Dispose();
            FaultyBackend.Repair();
        }
        else
            run.LeaveMatch();
        var hasPaid = false;
        // The callback would run if the fee was paid. The message about the last race has to come
        // instead, so hasPaid stays false.
        Game.raceQueueManager.PayForRace(GameModes.Exhibition, () => hasPaid = true);
        run.WaitForMessage().OnContinueButton();
        run.CurrentScreen<PostRaceRewardsScreen>();
        Assert.False(hasPaid);
    }

    /// <summary>
    /// The player calls a car in shortly before the pit entry, or cancels its stop there. After the
    /// order, all packets are lost for some frames. The game repeats the order after two seconds.
    /// </summary>
    [Theory]
    [InlineData(false, 0, 2, null)]
    [InlineData(false, 20, 3, RadioMessagesManager.Source.PitStopDelayed)]
    [InlineData(false, 200, 3, RadioMessagesManager.Source.PitStopDelayed)]
    [InlineData(true, 20, 2, RadioMessagesManager.Source.PitCancellationTooLate)]
    public void The_radio_says_so_if_a_car_cannot_follow_a_pit_order_that_was_delayed(bool isCancellation,
        int framesWithoutConnection, int expectedStopLap, RadioMessagesManager.Source? expectedMessage)
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var framesLeft = 0;
        run.UseFaultyNetwork(6, network =>
        {
            // The counter goes on sinking below 0, which does no harm. Setting it to 20 later
            // drops all packets for the next 20 calls.
            network.LossShare = framesLeft-- > 0 ? 1 : 0;
            network.DelaySeconds = .03;
        });
        run.StartCareerRace(GameModes.Exhibition);
        var car = RaceTestFixture.View.GetPlayersCars().First();
        var orders = car.DriverOrderReceiver!;
        var messages = new List<RadioMessagesManager.Source>();
        // The comparison relies on the order of the enum: it lets through PitCallTooLate and the
        // sources after it, so the other radio messages don't disturb the test.
        RaceTestFixture.Session.radioMessageManager.OnNewRadioMessage += (carNumber, _, source, _) =>
        {
            if (carNumber == car.TeamCarIndex && source >= RadioMessagesManager.Source.PitCallTooLate)
                messages.Add(source);
        };
        run.RunUntil(() => car.CompletedLaps == 1 && car.LapProgress > .5f);
        // A cancellation needs a stop that can be cancelled. It is ordered half a lap ahead, while
        // the connection works, so that the server knows it.
        if (isCancellation) orders.Pit(global::TyreSet.Compound.Hard, false, null);
        // A call is made 0.06 laps before the last possible moment, a cancellation already 0.15
        // laps before it.
        run.RunUntil(() => car.LapProgress > orders.MaxLapProgressForPitCall - (isCancellation ? .15f : .06f));
        // Makes sure that the game itself still considers the order possible. Otherwise the test
        // would check a refused order instead of a delayed one.
        Assert.Equal((isCancellation, false), (orders.CanCancelPitStop, orders.HasPassedPitEntry));
        // Set directly before the order, so that its first packet is lost and only the repetition
        // can arrive.
        framesLeft = framesWithoutConnection;
        if (isCancellation)
            orders.CancelPit();
        else
            orders.Pit(global::TyreSet.Compound.Hard, false, null);
        run.RunUntil(() => car.PitStopCount == 1);
        // The order is given in the second lap, so a stop in time leaves 2 completed laps and a
        // delayed one 3. The cast to a nullable type turns an empty list into null instead of the
        // enum's default, and a second message makes SingleOrDefault throw.
        Assert.Equal((expectedStopLap, expectedMessage),
            (car.CompletedLaps, messages.Cast<RadioMessagesManager.Source?>().SingleOrDefault()));
    }

    /// <summary>
    /// Calls a car in about half a second before the pit entry, a little earlier each time. On the match
    /// server, the car is further ahead than on screen, so it only makes some of these stops on the same lap.
    /// </summary>
    [Fact]
    public void The_radio_reports_a_late_call_to_the_pits_only_if_the_car_stops_a_lap_later()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        // Five stops, some of them a lap late, need a longer race than usual.
        Services.Current.ConfigureMatchServer = options => options with { LapCount = 16 };
        run.StartCareerRace(GameModes.Exhibition);
        var car = RaceTestFixture.View.GetPlayersCars().First();
        var orders = car.DriverOrderReceiver!;
        var isReportedLate = false;
        RaceTestFixture.Session.radioMessageManager.OnNewRadioMessage += (carNumber, _, source, _) =>
            isReportedLate |= carNumber == car.TeamCarIndex && source >= RadioMessagesManager.Source.PitCallTooLate;
        var lateStopCount = 0;
        for (var stop = 0; stop < 5; stop++)
        {
            // The first call comes 0.013 laps before the limit and the fifth 0.025 laps before it,
            // so the calls pass from too late to early enough.
            var callProgress = orders.MaxLapProgressForPitCall - .013f - .003f * stop;
            // First the car has to be in the part of the lap before the call. Otherwise the second
            // wait could be over at once, with the car already past that point.
            run.RunUntil(() => car.LapProgress > .1f && car.LapProgress < callProgress);
            run.RunUntil(() => car.LapProgress >= callProgress);
            var lap = car.CompletedLaps;
            // Cleared before the order, since a report about the previous stop would be counted
            // for this one.
            isReportedLate = false;
            orders.Pit(global::TyreSet.Compound.Hard, false, null);
            run.RunUntil(() => car.PitStopCount == stop + 1);
            // A stop in time is over with one more completed lap, a late one with two. The
            // equality checks both directions: no report without a delay, and no delay without a
            // report.
            Assert.Equal(car.CompletedLaps > lap + 1, isReportedLate);
            if (isReportedLate) lateStopCount++;
        }
        // At least one call must have been late and at least one in time, or else one of the two
        // cases was not tested.
        Assert.InRange(lateStopCount, 1, 4);
    }

    /// <summary>
    /// The player cancels pit stops long before the pit entry. Each time, all packets are
    /// lost for two seconds soon after the match server has confirmed the cancellation.
    /// </summary>
    [Fact]
    public void An_interruption_does_not_bring_back_a_cancelled_pit_stop()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var framesWithoutConnection = 0;
        run.UseFaultyNetwork(8, network =>
        {
            // Counts down at each call. 70 calls without packets last a little over two seconds.
            network.LossShare = framesWithoutConnection-- > 0 ? 1 : 0;
            network.DelaySeconds = 0;
        });
        run.StartCareerRace(GameModes.Exhibition);
        var car = RaceTestFixture.View.GetPlayersCars().First();
        // The interruption begins 1 to 6 frames after the cancellation, so that it falls between
        // different messages of the exchange.
        for (var framesUntilInterruption = 1; framesUntilInterruption <= 6; framesUntilInterruption++)
        {
            // Far from the pit entry, so that neither the call nor the cancellation can come too
            // late. The same condition waits for the next lap if the last round took too long.
            run.RunUntil(() => car.CompletedLaps > 0 && car.LapProgress is > .02f and < .4f);
            car.DriverOrderReceiver!.Pit(global::TyreSet.Compound.Hard, false, null);
            var frame = 0;
            run.RunUntil(() => ++frame == 50);
            car.DriverOrderReceiver.CancelPit();
            run.RunUntil(() =>
            {
                // The order stands for 50 frames before it is cancelled. With 6, the interruption
                // starts at frame 56 and is over well before 200, so the check also covers the
                // first updates after it.
                if (++frame == 50 + framesUntilInterruption) framesWithoutConnection = 70;
                Assert.False(car.IsGoingToPit);
                return frame == 200;
            });
        }
    }

    [Fact]
    public void A_player_who_gives_up_a_race_while_offline_can_enter_a_new_race()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        var isDisconnected = false;
        run.UseFaultyNetwork(20, network => network.LossShare = isDisconnected ? 1 : 0);
        run.StartCareerRace(GameModes.Exhibition);
        run.RunUntil(() => RaceTestFixture.View.LeaderLap > 1);
        // Noted while the match is still running, as the next race replaces the circuit details.
        var previousMatchId = MultiplayerGame.instance.circuitDetails!.matchUuid;
        isDisconnected = true;
        ((MultiplayerRaceState)Game.stateManager.currentState!).LeaveRace();
        // The player has to reach the home screen without any answer from the server. The
        // connection returns only after that.
        run.CurrentScreen<HomeScreen>();
        isDisconnected = false;
        run.StartCareerRace(GameModes.Exhibition);
        // A different id shows that the player was not put back into the race that he gave up.
        Assert.NotEqual(previousMatchId, MultiplayerGame.instance.circuitDetails!.matchUuid);
    }

    [Theory]
    [InlineData(UIScreenType.CalendarScreen)]
    [InlineData(UIScreenType.CreateLobbyScreen)]
    public void A_player_sees_the_result_of_his_last_race_before_he_can_enter_another_one(UIScreenType screenType)
    {
        // No race is run here. A finished one, with places 3 and 12, is stored directly in the
        // account on the backend, as if it had ended while the player was away.
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(
            MultiplayerClient.instance.data.mPlayfabPlayerID,
            account => Backend.RaceOutcomes.Store(account,
                new()
                {
                    Mode = VLTShared.GameModes.Championship, Championship = account.CareerProgress.Championship,
                    Series = account.CareerProgress.Series
                }, new() { D1Pos = 3, D2Pos = 12 }));
        run.RestartGame();
        UIManager.instance.ChangeScreen(screenType);
        // Asks for the screen by its type, because the test runs with two different ones.
        run.RunUntil(() => UIManager.instance is { isChangingScreen: false } ui && ui.IsScreenOpen(screenType));
        var hasPaid = false;
        // The lobby page has its own button, and the calendar case goes through the payment. Both
        // have to lead to the message about the stored result.
        if (UIManager.instance.currentScreen is CreateLobbyScreen lobbyScreen)
            lobbyScreen.createLobbyButton.Click();
        else
            Game.raceQueueManager.PayForRace(GameModes.Championship, () => hasPaid = true);
        run.WaitForMessage().OnContinueButton();
        run.CurrentScreen<PostRaceRewardsScreen>();
        Assert.False(hasPaid);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void The_player_keeps_his_championship_points_if_he_races_with_friends_before_he_sees_the_result(
        bool isFollowingLink)
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        StoreRaceResult(VLTShared.GameModes.Championship);
        // The player hasn't been told that the race is over, and follows a link into a friend's lobby.
        if (isFollowingLink)
            DeeplinkListener.JoinGroup("ABCDEFGH", PlayFabUtils.GetClientFullVersion());
        else
            run.RestartGame();
        // The link and the restart both have to make the game fetch the stored result.
        run.RunUntil(() => PostRaceRewards.GetPostRaceRewards() != null);
        // Read before the second result takes its place, because the rewards hold one race at a
        // time.
        var points = PostRaceRewards.GetPostRaceRewards()!.TotalPoints;
        StoreRaceResult(VLTShared.GameModes.PlayWithFriends);
        PostRaceRewards.TryAndProcessRaceResults();
        // Waits for the mode of the second race. A check for null would be satisfied by the first
        // result.
        run.RunUntil(() => PostRaceRewards.GetPostRaceRewards()?.GM == (int)VLTShared.GameModes.PlayWithFriends);
        var progress = Game.player.playerChampionshipData;
        // With 0 points the comparison below would also hold if the championship result had been
        // lost.
        Assert.True(points > 0);
        // The total must equal the points of the first race: the second has neither removed them
        // nor added its own.
        Assert.Equal(points, progress.GetTotalChampionshipPoints(progress.currentChampionship!));

        // Both results have the same places and differ only in the mode, so a difference in the
        // points can only come from the mode.
        static void StoreRaceResult(VLTShared.GameModes mode) =>
            ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(
                MultiplayerClient.instance.data.mPlayfabPlayerID,
                account => Backend.RaceOutcomes.Store(account,
                    new()
                    {
                        Mode = mode, Championship = account.CareerProgress.Championship,
                        Series = account.CareerProgress.Series
                    }, new() { D1Pos = 1, D2Pos = 12 }));
    }

    [Fact]
    public void A_race_result_that_is_requested_twice_counts_only_once()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        // Noted before the result is stored, so the increase by exactly one can be checked at the
        // end.
        var races = Game.playerRank.numTotalRaces;
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(
            MultiplayerClient.instance.data.mPlayfabPlayerID,
            account => Backend.RaceOutcomes.Store(account,
                new()
                {
                    Mode = VLTShared.GameModes.Championship, Championship = account.CareerProgress.Championship,
                    Series = account.CareerProgress.Series
                }, new() { D1Pos = 3, D2Pos = 12 }));
        // Requests the result, and the attempt to pay on the next line leads to a second request
        // before the first is answered. Counting it twice would give races + 2.
        PostRaceRewards.TryAndProcessRaceResults();
        Game.raceQueueManager.PayForRace(GameModes.Championship, null);
        run.WaitForMessage().OnContinueButton();
        run.CurrentScreen<PostRaceRewardsScreen>();
        Assert.Equal(races + 1, Game.playerRank.numTotalRaces);
    }
}
