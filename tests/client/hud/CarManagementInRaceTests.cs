/*
 * Plays races with fixed seeds and checks that the race page, the radio messages and the pit
 * advice agree with what happens in the race. Most tests create a RaceTestFixture, start a race,
 * run frames until a condition holds, give an order and compare. Display, RaceTestFixture.View and
 * RaceTestFixture.Session are static, so they are of use only once the fixture has started a race.
 * Some tests near the end use no page: they step a HeadlessRace to its end, read it through a
 * SimulatedRaceView and do their checks in the callback of RunToEnd.
 */
using Engine;

namespace Tests.Hud;

/// <summary>
/// Races in the whole game, in which the test manages the cars only with the controls on the race page.
/// </summary>
public sealed class CarManagementInRaceTests
{
    /// <summary>
    /// Looks up the current screen on each access rather than keeping it. The cast throws while a
    /// screen of another type is open, so a callback that may still run then has to test the type
    /// first.
    /// </summary>
    private static SessionHUD Display => (SessionHUD)UIManager.instance.currentScreen!;

    /// <summary>
    /// Calls a car to the pits when its tyres are worn. This takes three
    /// clicks: open the pit panel, choose the fastest tyres, and confirm.
    /// </summary>
    private static void CallInCarWithWornTyres(UISessionDriverWidget driverWidget)
    {
        // Makes at most one click per call, so callers run it on each frame and the page can react
        // in between.
        var fastestTyreWidget = driverWidget.pitWidget.tyreWidget.tyreWidgets[0];
        // A closed panel is opened only for a car with tyres below 30 % that hasn't been called
        // yet and has more than one lap to go. In a race of 6 laps, 4 completed laps leave 2,
        // which is enough, while 5 leave 1, which is not.
        if (driverWidget.pitWidget.IsOpen)
        {
            // The toggle is read first, since another click on chosen tyres would deselect them
            // instead of leading on to the confirmation.
            if (fastestTyreWidget.toggle.On)
                Assert.True(driverWidget.pitWidget.confirmPitButton.Click());
            else
                fastestTyreWidget.toggle.Click();
        }
        else if (driverWidget.vehicle is { TyreCondition: < .3f, IsGoingToPit: false } car
            && RaceTestFixture.View.LapCount - car.CompletedLaps > 1 && !Display.driverPanelManager.isPlayerDeciding)
            driverWidget.driverActions.pitStrategyButton.Click();
    }

    /// <summary>Whether two labels over the cars are both visible, and overlap.</summary>
    private static bool HasOverlappingCarLabels()
    {
        var visibleBounds = Display.infoHUD.sessionInfoAvoidances
            .Where(label => label.isShowing && label.Node.Rect.Opacity > .5f).Select(label =>
            {
                // Each label counts as 21 high from its top edge, whatever its own height is.
                var bounds = label.Node.Rect.AreaInParent;
                return SkiaSharp.SKRect.Create(bounds.Left, bounds.Top, bounds.Width, 21);
            }).ToArray();
        // Compares each label only with those after it, so no label meets itself and no pair is
        // tested twice: of three labels, 0 with 1 and 2, then 1 with 2.
        return visibleBounds.Where((label, i) => visibleBounds.Skip(i + 1).Any(label.IntersectsWith)).Any();
    }

    [Fact]
    public void Three_clicks_call_a_car_to_the_pits_and_the_race_page_shows_what_happens()
    {
        using var run = new RaceTestFixture(seed: 5);
        run.Race(new QuickRace(7, LapCount: 6, Weather: QuickRaceWeather.Dry));
        var stops = new int[2];
        var shownTexts = new HashSet<string>();
        var radioMessages = new List<(int Car, int Lap, string)>();
        // The lap belongs to the record, so that the same text on a later lap doesn't count as a
        // repetition at the end.
        RaceTestFixture.Session.radioMessageManager.OnNewRadioMessage += (car, _, _, text) =>
            radioMessages.Add((car, RaceTestFixture.View.LeaderLap, text));
        var frameCount = 0;
        var framesWithOverlappingLabels = 0;
        var wasGapToLeaderShown = false;
        run.RunToPodium(() =>
        {
            frameCount++;
            if (HasOverlappingCarLabels()) framesWithOverlappingLabels++;
            // Once the gap to the leader has been shown, it never disappears from
            // the standings or the followed car's panel, even when the lead changes.
            var isGapToLeaderShown = Display.driverStandingsWidget.driverEntry[1].timerLabel.Text != "-"
                && RaceHudUtility.FormatGap(RaceTestFixture.View, RaceTestFixture.View.Standings[1]) != "-";
            // Fails only when the gap was shown a frame ago and is missing now. Before it first
            // appears, the right-hand side is true.
            Assert.True(isGapToLeaderShown || !wasGapToLeaderShown);
            wasGapToLeaderShown = isGapToLeaderShown;
            // HashSet.Add returns true only for a text that is new, so the lap is checked at the
            // moment when "1 lap left" first appears. By then the leader must be on the final lap.
            foreach (var label in Display.Node.GetAllBelow<Label>(shouldIncludeInactive: false))
                if (shownTexts.Add(label.VisibleText) && label.VisibleText == "1 lap left")
                    Assert.Equal(RaceTestFixture.View.LapCount, RaceTestFixture.View.LeaderLap);
            foreach (var driverWidget in Display.sessionDriverWidgets) CallInCarWithWornTyres(driverWidget);
            foreach (var car in RaceTestFixture.View.GetPlayersCars())
                stops[car.TeamCarIndex] = Math.Max(stops[car.TeamCarIndex], car.PitStopCount);

            // Only a car that is more than 30 seconds behind the leader may count as lapped. This must
            // be so even at the moment when the leader crosses the finish line in the pit lane.
            Assert.All(RaceTestFixture.View.Cars,
                car => Assert.True(car.LapsBehindLeader == 0 || car.IsOutOfRace || car.GapToLeader > 30,
                    $"{car.LastName} +{car.GapToLeader}"));
        });
        Assert.All(stops, count => Assert.True(count >= 2));
        Assert.DoesNotContain(shownTexts, text => text.EndsWith("+0.0", StringComparison.Ordinal) || text == "+0.000");
        // Assert.Subset takes the larger set first. This demands that the five texts have all been
        // seen, and allows any others.
        Assert.Subset(shownTexts,
            new HashSet<string> { "Stay out", "Change tyres", "Last lap", "Finish", "1 lap left" });
        // Tolerates overlaps in one frame out of a hundred, rounded down: 12,000 frames allow 120.
        Assert.InRange(framesWithOverlappingLabels, 0, frameCount / 100);
        // Pairs each message with the one after it, so the same car must not get the same text
        // twice in succession during one lap.
        Assert.DoesNotContain(radioMessages.Zip(radioMessages.Skip(1)), pair => pair.First == pair.Second);
    }

    [Fact]
    public void The_race_display_the_radio_messages_and_the_commentary_match_the_race()
    {
        using var run = new RaceTestFixture(seed: 5);
        run.StartCareerRace();
        // One of the player's cars saves fuel, the other one drives in an engine mode that uses much of it.
        foreach (var (car, mode) in RaceTestFixture.View.GetPlayersCars()
            .Zip([VLTShared.EngineMode.Low, VLTShared.EngineMode.High]))
            car.DriverOrderReceiver!.SetDrivingOrders(mode, car.DrivingStyle, false);
        var messageSources = new HashSet<RadioMessagesManager.Source>();
        RaceTestFixture.Session.radioMessageManager.OnNewRadioMessage += (number, _, source, text) =>
        {
            messageSources.Add(source);
            var car = RaceTestFixture.View.GetPlayersCars().ElementAt(number);
            // Tests the cause while the message is being sent, since the car's state may have
            // changed a frame later. Sources without a condition here pass, and the text is shown
            // if a check fails.
            Assert.True(source switch
            {
                RadioMessagesManager.Source.LowOnFuel => car.FuelDelta < 0,
                RadioMessagesManager.Source.HighOnFuel => car.FuelDelta > 0,
                RadioMessagesManager.Source.CarConditionLow => car.CarCondition < .2f,
                RadioMessagesManager.Source.TyreWearProblemsZero => car.TyreCondition < .1f,
                RadioMessagesManager.Source.RaceEndP1 => car.Position == 1,
                RadioMessagesManager.Source.RaceEndPodium => car.Position is 2 or 3,
                _ => true,
            }, text);
        };
        RaceTestFixture.Session.commentaryManager.OnNewCommentaryEntry += (text, source) => Assert.True(source switch
        {
            CommentaryManager.Source.NewLap => text.Contains($"{RaceTestFixture.View.LeaderLap}"),
            CommentaryManager.Source.DriverComesIn => RaceTestFixture.View.GetPlayersCars()
                .Any(car => car.IsGoingToPit && text.Contains(car.LastName)),
            _ => true,
        }, text);
        var frameCount = 0;
        run.RunToPodium(() =>
        {
            var board = Display.driverStandingsWidget;
            Toggle[] boardTabs = [board.driversToggle, board.teamsToggle, board.strategyToggle];
            // Changes the tab of the standings every 300 frames, so that all three are compared
            // with the race: frames 0 to 299 show the first tab, 300 to 599 the second, 600 to 899
            // the third, and 900 the first again.
            boardTabs[frameCount++ / 300 % boardTabs.Length].On = true;
            foreach (var driverWidget in Display.sessionDriverWidgets) CallInCarWithWornTyres(driverWidget);
            run.AssertNoLastingDisplayFaults([
                .. GameInvariants.CompareDisplaysWithRace(Display, RaceTestFixture.View, RaceTestFixture.SimulatedRace),
                .. GameInvariants.CompareCarsWithSimulation(RaceTestFixture.View, RaceTestFixture.SimulatedRace)
            ]);
        });
        // Without this, the test would pass even if no message ever came. The car in the Low
        // engine mode must sooner or later have fuel to spare.
        Assert.Contains(RadioMessagesManager.Source.HighOnFuel, messageSources);
    }

    [Fact]
    public void Each_driver_gets_the_radio_messages_about_his_own_car_and_his_team_mate()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(new QuickRace(7, LapCount: 8, Weather: QuickRaceWeather.Dry));
        run.RunUntil(() =>
            RaceTestFixture.View.LeaderLap == 2 && RaceTestFixture.View.GetPlayersCars().All(car => !car.IsInPitLane));
        var radioManager = RaceTestFixture.Session.radioMessageManager;
        var messages = new Dictionary<RadioMessagesManager.Source, (int Car, string Text)>();
        // Add throws for a source that is already present, so the handler doesn't accept the same
        // source twice between two calls of Clear.
        radioManager.OnNewRadioMessage += (car, _, source, text) => messages.Add(source, (car, text));
        var cars = RaceTestFixture.Game.vehicleManager.GetPlayerVehicles().ToArray();
        var (first, second) = (cars[0], cars[1]);
        first.vehicleData.teamOrders = (int)VLTShared.SessionStrategy.TeamOrders.AllowTeamMateThrough;
        // Messages about positions need a change to react to. The first update sees the cars at 5
        // and 6, its messages are thrown away, and the second update sees the cars swapped.
        first.mStandingsPosition = 5;
        second.mStandingsPosition = 6;
        radioManager.OnUpdate();
        messages.Clear();
        first.mStandingsPosition = 6;
        second.mStandingsPosition = 5;
        // A fuel delta of 1 for the first car, and one of -1 with a condition of 5 % for the
        // second, must lead to three separate messages in a single update.
        first.vehicleData.fuel.fuelLapDelta = 1;
        second.vehicleData.fuel.fuelLapDelta = -1;
        second.vehicleData.carConditionNormalized = .05f;
        radioManager.OnUpdate();

        // Each pair holds the car that got the message and whether its text names the other
        // driver: car 0 must let the second driver through, and car 1 hears about the first.
        Assert.Equal((0, true),
            SummariseMessage(RadioMessagesManager.Source.TeamOrdersLetTeammateThrough, second.driver.lastName));
        Assert.Equal((1, true),
            SummariseMessage(RadioMessagesManager.Source.TeamOrdersTeammateOvertaken, first.driver.lastName));
        Assert.Equal((0, 1, 1), (messages[RadioMessagesManager.Source.HighOnFuel].Car,
            messages[RadioMessagesManager.Source.LowOnFuel].Car,
            messages[RadioMessagesManager.Source.CarConditionLow].Car));

        (int Car, bool IsNamed) SummariseMessage(RadioMessagesManager.Source source, string name) =>
            (messages[source].Car, messages[source].Text.Contains(name));
    }

    [Fact]
    public void The_engineer_says_why_a_car_that_must_save_fuel_keeps_its_engine_mode()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(new QuickRace(7, LapCount: 8, Weather: QuickRaceWeather.Dry));
        run.RunUntil(() => RaceTestFixture.View.GetPlayersCars().All(own => own.CompletedLaps > 0));
        var driverWidget = Display.sessionDriverWidgets[0];
        var car = driverWidget.vehicle!;
        driverWidget.styleButton.Click();
        var simulation = RaceTestFixture.SimulatedRace;
        // Lowers the fuel in the simulation and not in the view, so that the lock and the message
        // come about as they do during a race.
        simulation.vehicleManager.GetVehicle(car.Number)!.performance.fuel.SetFuelLevel(1,
            simulation.sessionManager.GetLapsRemaining());
        // The message about the locked engine appears as an icon, which the reply must not wait behind.
        var fuelMessage = driverWidget.radioMessages[(int)RadioMessagesManager.Category.Fuel];
        run.RunUntil(() => car.IsEngineModeLocked && fuelMessage.isShown);
        // A driving style that is chosen now doesn't ask for the engine mode from before.
        driverWidget.strategyRollover.strategyButtons[(int)VLTShared.DrivingStyle.Attack].Click();
        run.RunFrame();
        // The message is shown, but its container is still closed. When the container is open
        // below, it is therefore the click on an engine mode that has opened it.
        Assert.False(fuelMessage.messageContainer.IsSelfActive);

        driverWidget.engineButton.Click();
        // Clicks the last option that is visible. The car must stay in Low all the same, and the
        // open message must give the reason.
        driverWidget.strategyRollover.engineModeOptions.Last(option => option.Node.IsSelfActive).button.Click();
        run.RunFrame();
        Assert.Equal((VLTShared.EngineMode.Low, "No more power until the fuel adds up.", true, false),
            (car.EngineMode, fuelMessage.messageText.Text, fuelMessage.messageContainer.IsSelfActive,
                driverWidget.strategyRollover.modeStateLabel.Node.Active));
    }

    [Fact]
    public void Several_races_in_a_row_can_be_left_from_the_menu()
    {
        using var run = new RaceTestFixture(seed: 4);
        for (var race = 0; race < 3; race++)
        {
            run.StartCareerRace();

            // Pauses the race by opening the menu while cars are in the pit lane. Cars there change every few frames to
            // another path, for example into their pit box. They must not do so during the pause.
            run.RunUntil(() => RaceTestFixture.View.Cars.Count(car => car.IsInPitLane) > race);
            var driverWidget = Display.sessionDriverWidgets[0];
            var radioMessage = Display.sessionDriverWidgets[0].radioMessages[0];
            // Puts up a message just before the pause, to see later that it doesn't expire while
            // the race stands still.
            radioMessage.SetupNewMessage(driverWidget.vehicle!, "Box, box.", Texts.Tyres);
            Assert.Equal((true, UICharacterPortraitBody.PlayersStaffColours.Primary),
                (radioMessage.head.Look.Staff, radioMessage.head.Look.PrimaryClothesColour));
            Display.MenuOptionsButton.Click();
            // These values are read after the menu has been opened, and 600 frames later they must
            // be exactly the same.
            var lap = RaceTestFixture.View.Cars[0].CompletedLaps;
            var position = RaceTestFixture.View.Cars[0].WorldPosition;
            for (var i = 0; i < 20 * 30; i++) run.RunFrame();
            Assert.Equal((lap, position, true),
                (RaceTestFixture.View.Cars[0].CompletedLaps, RaceTestFixture.View.Cars[0].WorldPosition,
                    radioMessage.isShown));

            Display.optionsMenu.forfeitRaceButton.Click();
            Display.optionsMenu.confirmForfeitButton.Click();
            run.CurrentScreen<HomeScreen>();
        }
    }

    [Fact]
    public void A_race_is_paused_while_the_connection_is_lost()
    {
        using var run = new RaceTestFixture(seed: 4);
        // Before the race, the countdown for choosing tyres must stop while the connection is lost.
        run.StartCareerRace(shouldChooseTyres: false);
        CheckPause(() => ((LocalSimSetupState)RaceTestFixture.Game.stateManager.currentState!).GetPercentTime());
        run.PressContinueUntil(() => RaceTestFixture.Game.stateManager.IsInState(EGameState.LocalSimRaceState));
        // The cars must be moving already, otherwise a position that stays the same would prove
        // nothing.
        run.RunUntil(() => RaceTestFixture.View.RaceProgress > 0);
        CheckPause(() => RaceTestFixture.View.Cars[0].WorldPosition);

        // Takes any value that changes by itself while the game runs. It must stay the same for
        // 600 frames without a connection and change again after the repair. Both halves are
        // needed: a value that never moved would pass the first.
        void CheckPause<T>(Func<T> getChangingValue)
        {
            FaultyBackend.Break();
            // Gives the game a frame to notice the loss before the value is read.
            run.RunFrame();
            var valueWhenPaused = getChangingValue();
            for (var i = 0; i < 20 * 30; i++) run.RunFrame();
            Assert.Equal(valueWhenPaused, getChangingValue());
            FaultyBackend.Repair();
            run.RunUntil(
                () => !getChangingValue()!.Equals(valueWhenPaused)
                    && UIManager.instance.dialogBoxManager.openDialogs.Count == 0, 60);
        }
    }

    [Fact]
    public void A_pit_stop_costs_about_as_much_time_as_predicted()
    {
        using var run = new RaceTestFixture(seed: 5);
        run.Race(new QuickRace(7, LapCount: 8, Weather: QuickRaceWeather.Dry));
        // A safety car would change the gaps between the cars, and with them the time that is
        // measured at the end.
        run.DisableSafetyCar();
        int? calledCar = null;
        // Keeps the id when a message of another kind follows, so that calledCar holds the car
        // last warned of worn tyres.
        RaceTestFixture.Session.radioMessageManager.OnNewRadioMessage += (id, _, source, _) =>
            calledCar = source is RadioMessagesManager.Source.TyreWearProblemsLow
                or RadioMessagesManager.Source.TyreWearProblemsVeryLow
                ? id
                : calledCar;
        run.RunUntil(() => calledCar != null);
        var car = RaceTestFixture.View.GetPlayersCars().ElementAt(calledCar!.Value);
        var driverWidget = Display.sessionDriverWidgets[calledCar.Value];
        driverWidget.driverActions.pitStrategyButton.Click();
        run.RunFrame();
        // The forecast is made right after the frame in which the panel could refresh, so both
        // describe the same moment. The panel shows whole seconds: a loss of 21.6 becomes "22 s".
        var forecast = PitForecast.Create(RaceTestFixture.View, car);
        Assert.Contains($"A stop costs {MathF.Round(forecast.LossSeconds)} s",
            driverWidget.pitWidget.pitTimeAndRejoinPlaceLabel.Text);
        driverWidget.pitWidget.tyreWidget.tyreWidgets[0].toggle.Click();
        run.RunFrame();
        // The lap of the stop: with 5 of 8 laps left after it, this is 3. If the tyres last 3 to 4
        // laps, the label must read "Until lap 6–7".
        var first = RaceTestFixture.View.LapCount - new NextPitStop(RaceTestFixture.View, car).LapsAfterStop;
        var laps = RaceHudUtility.EstimateMaxTyreLife(
            car.DriverOrderReceiver!.GetTyreLifeInLaps(driverWidget.pitWidget.tyreWidget.chosenCompound!.Value));
        Assert.Equal($"Until lap {first + RaceHudUtility.EstimateMinTyreLife(laps)}–{first + laps}",
            driverWidget.pitWidget.lapsUntilLabel.VisibleText);
        driverWidget.pitWidget.Hide();
        Assert.False(car.DriverOrderReceiver.HasPassedPitEntry, "There is time left to call him in.");
        Assert.True(car.TyreCondition > .1f);

        // The car must lose about as much time through the pit stop as the game has
        // forecast. The time is measured against the fastest car that made no pit stop.
        // Measured against a slower car, the loss would seem smaller than it was.
        car.DriverOrderReceiver!.Pit(VLTShared.TyreSet.Compound.Medium, false, null);
        // How far each car is behind this one before the stop, in seconds; cars in front have
        // negative values.
        var previousGaps =
            RaceTestFixture.View.Cars.ToDictionary(other => other.Number, other => other.GapToLeader - car.GapToLeader);
        run.RunUntil(() => car is { PitStopCount: > 0, IsInPitLane: false });
        // Lets the car get up to speed again, as the loss isn't complete at the exit of the pits.
        for (var i = 0; i < 200; i++) run.RunFrame();
        // If another car was 6 seconds behind before the stop and is 15 ahead after it, the stop
        // cost 6 - (-15) = 21 seconds. Max passes over cars whose gap is null.
        var secondsLost = RaceTestFixture.View.Cars
            .Where(other => other != car && other is { PitStopCount: 0, IsOutOfRace: false })
            .Select(other => previousGaps[other.Number] - (other.GapToLeader - car.GapToLeader)).Max()!.Value;
        Assert.InRange(forecast.LossSeconds, secondsLost - 4, secondsLost + 4);
    }

    [Fact]
    public void During_a_safety_car_phase_each_driver_is_called_to_the_pits_only_once()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(new QuickRace(4, LapCount: 8, Weather: QuickRaceWeather.Dry));
        run.RunUntil(() =>
            RaceTestFixture.View.GetPlayersCars()
                .All(car => car is { CompletedLaps: 1, LapProgress: > .45f and < .75f }));
        var messages = new List<(int Car, RadioMessagesManager.Source Source)>();
        RaceTestFixture.Session.radioMessageManager.OnNewRadioMessage +=
            (id, _, source, _) => messages.Add((id, source));
        Game.instance.localSimManager.localSimulation.raceManager.sessionManager.raceDirector.safetyCarDirector
            .SetState(VLTShared.SafetyCarDirector.State.VirtualSafetyCar_Active);
        run.RunUntil(() => messages.Count > 0);
        Assert.Contains(messages, message => message.Source == RadioMessagesManager.Source.TyreWearProblemsLow);
        Assert.Distinct(messages.Select(message => message.Car));

        // The game doesn't advise another pit stop right after the
        // last one, even if the new tyres won't last until the end.
        var cars = RaceTestFixture.View.GetPlayersCars().ToArray();
        foreach (var car in cars) car.DriverOrderReceiver!.Pit(VLTShared.TyreSet.Compound.Soft, false, null);
        // The flag must be green again, so that the second safety car phase is a new one and not
        // the rest of the first.
        run.RunUntil(() =>
            cars.All(car => car is { PitStopCount: 1, IsInPitLane: false })
            && RaceTestFixture.View.Flag == VLTShared.SessionManager.Flag.Green);
        // Makes sure that the case is a real one: at 2.5 laps driven and 4 laps of tyre life, the
        // tyres are done at 6.5 of 8 laps, and only the recent stop speaks against another call.
        Assert.All(cars,
            car => Assert.True(car.CompletedLaps + car.LapProgress + car.TyreLapsLeft < RaceTestFixture.View.LapCount));
        messages.Clear();
        Game.instance.localSimManager.localSimulation.raceManager.sessionManager.raceDirector.safetyCarDirector
            .SetState(VLTShared.SafetyCarDirector.State.VirtualSafetyCar_Active);
        for (var i = 0; i < 30; i++) run.RunFrame();
        Assert.Empty(messages);
    }

    [Fact]
    public void A_driver_who_is_called_in_too_late_for_this_lap_says_so()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(new QuickRace(7, LapCount: 8, Weather: QuickRaceWeather.Dry));
        run.RunUntil(() => RaceTestFixture.View.GetPlayersCars().All(car => car.CompletedLaps > 0));
        var length = RaceTestFixture.Session.circuit!.GetTrackPath().data.length;
        foreach (var car in RaceTestFixture.View.GetPlayersCars().ToArray())
        {
            // The last moment to call a car in is between 60 and 25 metres before the pit entry.
            var maxDistance = car.TeamCarIndex == 0 ? 60 : 25;
            // Progress times length gives metres: on a circuit of 5000 metres, an entry at .95 and
            // a car at .94 are 50 metres apart. That is near enough for the first car, but the
            // second runs on until fewer than 25 are left.
            run.RunUntil(() =>
                (RaceTestFixture.View.PitLane.LapProgressAtEntry - car.LapProgress) * length is > 0 and var left
                && left < maxDistance);
            var lap = car.CompletedLaps;
            // Is read before the order is given, because the car goes on driving during the two
            // frames that the clicks take.
            var isTooLateToPit = car.DriverOrderReceiver!.HasPassedPitEntry;
            var driverWidget = Display.sessionDriverWidgets[car.TeamCarIndex];
            driverWidget.pitWidget.Show(car);
            driverWidget.pitWidget.tyreWidget.tyreWidgets[2].toggle.Click();
            run.RunFrame();
            driverWidget.pitWidget.confirmPitButton.Click();
            run.RunFrame();
            Assert.Equal(car.TeamCarIndex == 1,
                driverWidget.radioMessages[(int)RadioMessagesManager.Category.Generic].messageContainer.Active);
            // The end of the lap also ends the wait, since the second car isn't expected in the
            // pit lane on this lap.
            run.RunUntil(() => car.IsInPitLane || car.CompletedLaps > lap);
            Assert.Equal((car.TeamCarIndex == 1, car.TeamCarIndex == 0), (isTooLateToPit, car.IsInPitLane));
        }
    }

    [Fact]
    public void A_pit_panel_that_was_opened_before_the_call_to_the_pits_selects_the_recommended_tyres()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(new QuickRace(7, LapCount: 8, Weather: QuickRaceWeather.Dry));
        run.RunUntil(() => RaceTestFixture.View.GetPlayersCars().All(own => own.CompletedLaps > 0));
        var car = RaceTestFixture.View.GetPlayersCars().First();
        var panel = Display.sessionDriverWidgets[0].pitWidget;
        // Opens the panel while no stop is due, so that the recommendation has to reach a panel
        // that is already there.
        panel.Show(car);
        run.RunFrame();
        Assert.Null(panel.tyreWidget.chosenCompound);
        run.RunUntil(() => RaceTestFixture.View.PitAdvisor.GetAdvice(car).IsStopDue);
        run.RunFrame();
        var recommendedTyres = RaceTestFixture.View.PitAdvisor.GetAdvice(car).Tyres;
        Assert.Equal((recommendedTyres, true), (panel.tyreWidget.chosenCompound, panel.confirmPitButton.Interactable));

        // The recommended tyres stay selected when the player clicks them himself. Only a second click deselects them.
        foreach (var expectedTyres in new TyreSet.Compound?[] { recommendedTyres, null })
        {
            panel.tyreWidget.tyreWidgets.First(tyre => tyre.compound == recommendedTyres).toggle.Click();
            run.RunFrame();
            Assert.Equal(expectedTyres, panel.tyreWidget.chosenCompound);
        }
    }

    [Fact]
    public void The_pit_panel_does_not_change_while_the_pointer_is_on_its_confirm_button()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(new QuickRace(7, LapCount: 8, Weather: QuickRaceWeather.Dry));
        run.RunUntil(() => RaceTestFixture.View.GetPlayersCars().All(own => own.CompletedLaps > 0));
        var car = RaceTestFixture.View.GetPlayersCars().First();
        var panel = Display.sessionDriverWidgets[0].pitWidget;
        panel.Show(car);
        // The repair alone makes the button usable, so a stop can be confirmed although no tyres
        // are chosen.
        panel.carCondition.repairToggle.Click();
        // Acts as if the pointer were on the button. From here on, the panel must hold its
        // selection.
        panel.confirmPitButton.VisualState.ForceState(hover: true);
        run.RunUntil(() => RaceTestFixture.View.PitAdvisor.GetAdvice(car).IsStopDue);
        run.RunFrame();
        // A stop is due, but the tyres are still unset: a selection that changed now would alter
        // what the player is about to confirm.
        Assert.Equal((null, true), (panel.tyreWidget.chosenCompound, panel.confirmPitButton.Interactable));

        // The panel shows the new recommendation once the pointer has left the button.
        panel.confirmPitButton.VisualState.ForceState();
        run.RunFrame();
        run.RunFrame();
        Assert.Equal(RaceTestFixture.View.PitAdvisor.GetAdvice(car).Tyres, panel.tyreWidget.chosenCompound);
    }

    /// <summary>
    /// A car in its original condition can't be repaired. Tested with many
    /// values, because some are slightly too small as floats, such as 0.53.
    /// </summary>
    [Fact]
    public void A_car_in_its_original_condition_cannot_be_repaired()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(new QuickRace(7, LapCount: 8, Weather: QuickRaceWeather.Dry));
        run.RunUntil(() => RaceTestFixture.View.GetPlayersCars().All(own => own.CompletedLaps > 0));
        var car = RaceTestFixture.View.GetPlayersCars().First();
        var panel = Display.sessionDriverWidgets[0].pitWidget;
        var team = Game.instance.player.team;
        var offered = new List<int>();
        for (var reliability = 40; reliability <= 70; reliability++)
        {
            // A step of 4 in the brakes is meant to move the team's reliability by 1, so to get
            // from 50 to 53 they are raised by 12.
            Game.instance.partsManager.carParts.GetPart(car.TeamCarIndex, Career.PartType.Brakes)!.reliability +=
                4 * (reliability - team.GetStat(Career.CarStat.Reliability, car.TeamCarIndex));
            Game.instance.vehicleManager.GetVehicle(car.Number)!.vehicleData.carConditionNormalized =
                team.GetStat(Career.CarStat.Reliability, car.TeamCarIndex) / 100f;
            panel.Show(car);
            // Collects the values instead of stopping at the first, so that a failure lists the
            // whole set.
            if (panel.carCondition.repairToggle.Interactable) offered.Add(reliability);
        }
        Assert.Empty(offered);
    }

    [Fact]
    public void A_car_with_dry_tyres_is_called_in_when_it_rains()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(new QuickRace(10, LapCount: 8, Weather: QuickRaceWeather.Rain));
        var messages = new List<(int Car, RadioMessagesManager.Source Source)>();
        RaceTestFixture.Session.radioMessageManager.OnNewRadioMessage +=
            (id, _, source, _) => messages.Add((id, source));
        run.RunUntil(() => RaceTestFixture.Session.isSessionActive);
        var car = RaceTestFixture.View.GetPlayersCars().First(own => own.TeamCarIndex == 0);
        // The car begins on tyres that need no change. Only the soft ones, ordered on purpose
        // below, give a reason to call it in.
        Assert.False(RaceTestFixture.View.PitAdvisor.GetAdvice(car).IsStopDue);
        car.DriverOrderReceiver!.Pit(VLTShared.TyreSet.Compound.Soft, false, null);
        var panel = Display.sessionDriverWidgets[0].pitWidget.tyreWidget;
        var isTrackDrying = false;
        // The condition also does the checking: it runs along with the race, and ends the wait
        // once the car has left the pits after its stop.
        run.RunUntil(() =>
        {
            // The track dries so soon that other tyres are best for the rest of the
            // race. Even so, tyres that suit the next lap must not be marked as wrong.
            panel.UpdateTyreOptions(car);
            var next = new NextPitStop(RaceTestFixture.View, car).SumWetTrackTimeLossAfterStop(1).Best;
            // Remembers whether the best tread for just the next lap ever differed from the
            // recommended one. Only then has the check below covered the case in question.
            isTrackDrying |= next != RadioMessagesManager.GetRecommendedTyreTread(car);
            Assert.All(panel.tyreWidgets.Where(set => TyreSet.GetTread(set.compound) == next),
                set => Assert.True(set.isSuitableForTrack));
            return car is { PitStopCount: > 0, IsInPitLane: false };
        });
        Assert.True(isTrackDrying);
        run.RunUntil(() =>
            messages.Contains((0, RadioMessagesManager.Source.WrongTyresNeedWets))
            || messages.Contains((0, RadioMessagesManager.Source.WrongTyresNeedInters)));
        Assert.True(RaceTestFixture.View.PitAdvisor.GetAdvice(car).IsStopDue);
        // The team mate got no order for dry tyres, so he must hear none of the messages whose
        // source begins with "WrongTyres".
        Assert.DoesNotContain(messages,
            message => message.Car == 1
                && message.Source.ToString().StartsWith("WrongTyres", StringComparison.Ordinal));
    }

    [Fact]
    public void All_parts_of_the_race_page_show_the_same_pit_advice()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(new QuickRace(10, LapCount: 9, Weather: QuickRaceWeather.Rain));
        run.RunUntil(() => RaceTestFixture.Session.isSessionActive);
        // These count how often the rarer cases came up. If one of them stayed at 0, the checks
        // for it would have passed without being run.
        var waitAdviceCount = 0;
        var wrongTyreWarningCount = 0;
        var disabledPitButtonCount = 0;
        run.RunToPodium(() =>
        {
            // The callback may still be called when another screen has replaced the race page.
            if (UIManager.instance.currentScreen is not SessionHUD hud) return;
            foreach (var car in RaceTestFixture.View.GetPlayersCars().ToArray())
            {
                // It is too late for another pit stop, because a stop at the end of the last lap doesn't count.
                if (car is { IsOutOfRace: false, HasFinished: false }
                    && car.CompletedLaps + (car.DriverOrderReceiver!.HasPassedPitEntry ? 1 : 0)
                    >= RaceTestFixture.View.LapCount - 1)
                {
                    // With 9 laps the limit is 8. A car with 7 completed laps gets here once it
                    // has passed the pit entry, since its next chance would only come at the end
                    // of the last lap. With 8 completed laps it gets here in any case.
                    disabledPitButtonCount++;
                    Assert.False(
                        hud.sessionDriverWidgets[car.TeamCarIndex].driverActions.pitStrategyButton.Interactable);
                }
                // After the winner has finished, the player can't call a car to the pits.
                if (RaceTestFixture.View.Flag == VLTShared.SessionManager.Flag.Chequered)
                    Assert.False(
                        hud.sessionDriverWidgets[car.TeamCarIndex].driverActions.pitStrategyButton.Interactable);
                // Leaves out the start and the end of a lap, and cars that are in the pits or on
                // their way there, so the advice is compared only where it can still be followed.
                if (car is not
                    {
                        IsOutOfRace: false, HasFinished: false, IsInPitLane: false, IsGoingToPit: false,
                        LapProgress: > .3f and < .8f
                    })
                    continue;
                var advice = RaceTestFixture.View.PitAdvisor.GetAdvice(car);
                var panel = hud.sessionDriverWidgets[car.TeamCarIndex].pitWidget.tyreWidget;
                // Refreshes the panel first, so that it shows the advice fetched just above and
                // not that of an earlier frame.
                panel.UpdateTyreOptions(car);
                // While a stop should wait, no option may be marked, so Array.Find returns null
                // and the expected value is null too. The mark is then on the tyres the car
                // already has.
                Assert.Equal(advice.ShouldPostponeStop ? null : advice.Tyres,
                    Array.Find(panel.tyreWidgets, set => set.isRecommendedObject.IsSelfActive)?.compound);
                Assert.Equal(advice.ShouldPostponeStop, panel.currentTyre.isRecommendedObject.IsSelfActive);
                var advisedTreadType = TyreSet.GetTread(advice.ShouldPostponeStop ? car.Tyres : advice.Tyres);
                Assert.All(
                    panel.tyreWidgets.Append(panel.currentTyre)
                        .Where(set => TyreSet.GetTread(set.compound) == advisedTreadType),
                    set => Assert.False(set.notRecommendedObject.IsSelfActive || set.weatherWarning.IsSelfActive));
                if (advice.ShouldPostponeStop) waitAdviceCount++;

                // The player follows the pit stop advice for his first car, and ignores it for the other one.
                if (car.TeamCarIndex == 0 && advice.IsStopDue) car.DriverOrderReceiver!.Pit(advice.Tyres, false, null);
                // A warning that is shown must be backed by the advice: a stop gains time, and the
                // advised tread differs from the present one.
                if (!hud.newWeatherWidget.driverWarnings[car.TeamCarIndex].IsSelfActive) continue;
                wrongTyreWarningCount++;
                Assert.True(advice.GainedSeconds > 0 && TyreSet.GetTread(advice.Tyres) != TyreSet.GetTread(car.Tyres),
                    $"{car.Tyres}: {advice}");
            }
        });
        Assert.True(waitAdviceCount > 0 && wrongTyreWarningCount > 0 && disabledPitButtonCount > 0,
            $"{waitAdviceCount} {wrongTyreWarningCount} {disabledPitButtonCount}");
    }

    [Fact]
    public void A_driver_who_skips_a_pit_stop_under_a_safety_car_is_called_in_again_before_his_tyres_are_worn_out()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(new QuickRace(4, LapCount: 8, Weather: QuickRaceWeather.Dry));
        run.RunUntil(() =>
            RaceTestFixture.View.GetPlayersCars()
                .All(car => car is { CompletedLaps: 1, LapProgress: > .3f and < .75f }));
        var carsWarnedOfTyreWear = RecordCarsReceivingRadioMessage(RadioMessagesManager.Source.TyreWearProblemsLow);
        Game.instance.localSimManager.localSimulation.raceManager.sessionManager.raceDirector.safetyCarDirector
            .SetState(VLTShared.SafetyCarDirector.State.VirtualSafetyCar_Active);
        run.RunUntil(() => carsWarnedOfTyreWear.Count > 0);
        var car = RaceTestFixture.View.GetPlayersCars().ElementAt(carsWarnedOfTyreWear[0]);
        // Nobody reacts to the first call, so the same car has to be warned a second time. The
        // list may also hold the team mate, which is why only this car's entries are counted.
        run.RunUntil(() => carsWarnedOfTyreWear.Count(id => id == car.TeamCarIndex) > 1);
        Assert.True(car is { PitStopCount: 0, TyreCondition: > 0 });
    }

    /// <summary>Records which cars get this radio message from now on, in order.</summary>
    private static List<int> RecordCarsReceivingRadioMessage(RadioMessagesManager.Source messageSource)
    {
        // The list is returned at once and goes on growing, because the handler stays subscribed.
        // Callers can therefore wait for entries with RunUntil. A car that gets the message twice
        // is in the list twice.
        var receivingCars = new List<int>();
        RaceTestFixture.Session.radioMessageManager.OnNewRadioMessage += (car, _, source, _) =>
        {
            if (source == messageSource) receivingCars.Add(car);
        };
        return receivingCars;
    }

    [Fact]
    public void The_driver_who_is_called_to_the_pits_second_is_called_again_before_his_tyres_wear_out()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(new QuickRace(4, LapCount: 8, Weather: QuickRaceWeather.Dry));
        run.DisableSafetyCar();
        var carsWarnedOfTyreWear = RecordCarsReceivingRadioMessage(RadioMessagesManager.Source.TyreWearProblemsLow);
        run.RunUntil(() => carsWarnedOfTyreWear.Count == 3);
        // The list must read 0, 1, 1 or 1, 0, 0. As the cars are numbered 0 and 1, 1 minus the
        // first is the other car, and the third call has to go to the same car as the second.
        Assert.Equal((1 - carsWarnedOfTyreWear[0], carsWarnedOfTyreWear[1]),
            (carsWarnedOfTyreWear[1], carsWarnedOfTyreWear[2]));
        Assert.True(RaceTestFixture.View.GetPlayersCars().ElementAt(carsWarnedOfTyreWear[2]).TyreCondition > 0);
    }

    [Fact]
    public void A_radio_message_that_calls_for_a_pit_stop_stays_until_the_player_orders_one()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(new QuickRace(4, LapCount: 8, Weather: QuickRaceWeather.Dry));
        run.RunUntil(() => RaceTestFixture.Session.lap == 2);
        var radioManager = RaceTestFixture.Session.radioMessageManager;
        var driverWidget = Display.sessionDriverWidgets[0];
        radioManager.ExecuteMessage(RadioMessagesManager.Source.WrongTyresInters, 0);
        radioManager.ExecuteMessage(RadioMessagesManager.Source.WeatherChangeRainStops, 0);
        run.RunFrame();
        Assert.Equal(2, driverWidget.radioMessages.Count(message => message.isShown));
        driverWidget.vehicle!.DriverOrderReceiver!.Pit(VLTShared.TyreSet.Compound.Medium, false, null);
        run.RunUntil(() => driverWidget.vehicle.IsGoingToPit);
        run.RunFrame();
        // Only the message about the tyres is answered by the order. The one about the weather
        // must stay.
        Assert.Equal([false, true], new[] { RadioMessagesManager.Category.Tyres, RadioMessagesManager.Category.Generic }
            .Select(place => driverWidget.radioMessages[(int)place].isShown));
    }

    [Fact]
    public void A_driver_who_waits_behind_his_team_mate_in_the_pits_says_so()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(new QuickRace(7, LapCount: 9, Weather: QuickRaceWeather.Dry));
        var carsQueuedInPits = RecordCarsReceivingRadioMessage(RadioMessagesManager.Source.PostPitStopQueuedCars);
        var cars = RaceTestFixture.View.GetPlayersCars().ToArray();
        // The pit crew is so slow that it is still busy when the second
        // car arrives, however large the gap between the two cars is.
        foreach (var car in cars)
        {
            var team = RaceTestFixture.SimulatedRace.vehicleManager.GetVehicle(car.Number)!.driver.GetTeam();
            team.car1Stats.PIT = team.car2Stats.PIT = 20;
        }
        // Both cars have between .2 and .8 of a lap left to the pit entry, so the orders below
        // come in time for the same lap.
        run.RunUntil(() => cars.All(car =>
            car.CompletedLaps > 0 && RaceTestFixture.View.PitLane.GetLapsToPitEntry(car) is > .2f and < .8f));
        var first = cars.MinBy(car => car.GapToLeader)!;
        var second = cars.MaxBy(car => car.GapToLeader)!;
        // The forecast before the first car has been called in, as a measure for the one below.
        var secondsLostWithoutQueue = PitForecast.Create(RaceTestFixture.View, second).LossSeconds;
        first.DriverOrderReceiver!.Pit(VLTShared.TyreSet.Compound.Medium, true, null);
        run.RunUntil(() => first.IsGoingToPit);
        // The same forecast again, now that the first car is on its way in: it must be more than 2
        // seconds worse, because the crew will be occupied.
        var queued = PitForecast.Create(RaceTestFixture.View, second);
        Assert.True(queued.LossSeconds > secondsLostWithoutQueue + 2, "The other one is told before he comes in.");
        Assert.Contains("The crew is busy", queued.ToRadioText(shouldRiskElimination: false));
        second.DriverOrderReceiver!.Pit(VLTShared.TyreSet.Compound.Medium, true, null);
        run.RunUntil(() => second.IsGoingToPit);
        Assert.Contains($"{second.NameInRace} would wait",
            PitForecast.Create(RaceTestFixture.View, first).ToRadioText(shouldRiskElimination: false));
        run.RunUntil(() => cars.All(car => car is { PitStopCount: > 0, IsInPitLane: false }));
        for (var i = 0; i < 10; i++) run.RunFrame();
        // The list must hold a single entry, the car with the larger position number. A second
        // message, or one from the car in front, fails the test.
        Assert.Equal([cars.MaxBy(car => car.Position)!.TeamCarIndex], carsQueuedInPits);
    }

    [Fact]
    public void A_car_waits_for_no_team_mate_who_only_stops_on_the_next_lap()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(new QuickRace(7, LapCount: 9, Weather: QuickRaceWeather.Dry));
        var cars = RaceTestFixture.View.GetPlayersCars().ToArray();
        // At least one car has now driven past the pit entry, so a stop that is ordered for it can
        // only take place a lap later.
        run.RunUntil(() => cars.Any(car => car.CompletedLaps > 0 && car.DriverOrderReceiver!.HasPassedPitEntry));
        var first = cars.MinBy(car => car.GapToLeader)!;
        var second = cars.MaxBy(car => car.GapToLeader)!;
        first.DriverOrderReceiver!.Pit(VLTShared.TyreSet.Compound.Medium, true, null);
        run.RunUntil(() => first.IsGoingToPit && first.DriverOrderReceiver!.HasPassedPitEntry);
        // The other car can still come in on this lap. Without this, both would stop on the same
        // lap and a wait would be right.
        Assert.False(second.DriverOrderReceiver!.HasPassedPitEntry);
        Assert.Equal(0, PitForecast.GetSecondsWaitingForCrew(RaceTestFixture.View, second));
    }

    [Fact]
    public void A_team_mate_in_the_pits_does_not_wait_for_a_car_that_stops_on_the_next_lap()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(new QuickRace(7, LapCount: 9, Weather: QuickRaceWeather.Dry));
        var cars = RaceTestFixture.View.GetPlayersCars().ToArray();
        run.RunUntil(() => cars.All(car => car is { CompletedLaps: > 0, LapProgress: > .2f and < .8f }));
        var first = cars.MinBy(car => car.GapToLeader)!;
        var second = cars.MaxBy(car => car.GapToLeader)!;
        second.DriverOrderReceiver!.Pit(VLTShared.TyreSet.Compound.Medium, true, null);
        // The car in front passes the pit entry and starts a new lap before this holds, so its own
        // stop would come a lap after the team mate's.
        run.RunUntil(() => second.IsInPitLane && !first.DriverOrderReceiver!.HasPassedPitEntry);
        Assert.Null(PitForecast.Create(RaceTestFixture.View, first, crewWorkSeconds: 20).DelayedTeamMate);
    }

    [Fact]
    public void In_a_knockout_race_the_last_car_is_in_danger_from_the_second_lap()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(new QuickRace(7, LapCount: 8, Weather: QuickRaceWeather.Dry));
        // Sets the race rules as a match server would send them.
        RaceTestFixture.Session.raceRules.ActivateRule(VLTShared.RaceRules.RuleType.Elimination);
        RaceTestFixture.Session.OnRaceRulesLoaded();
        run.RunUntil(() => RaceTestFixture.View.LeaderLap == 1);
        Assert.DoesNotContain(RaceTestFixture.View.Cars, car => car.IsInEliminationDanger);
        run.RunUntil(() => RaceTestFixture.View.LeaderLap == 2);
        Assert.Equal([20],
            RaceTestFixture.View.Cars.Where(car => car.IsInEliminationDanger).Select(car => car.Position));
        // Lap 6 ends with an elimination that leaves five places safe, lap 7 with none, hence
        // null.
        Assert.Equal(5, RaceTestFixture.View.GetLastPlaceSafeFromElimination(6));
        Assert.Null(RaceTestFixture.View.GetLastPlaceSafeFromElimination(7));
        // The leader is already on the last lap, but the other cars are still on the one before
        // it. At the end of that lap, all but the first five cars are eliminated.
        RaceTestFixture.Session.mLap = 8;
        // Of 20 cars, the first 5 are safe, which leaves 15.
        Assert.Equal(15, RaceTestFixture.View.Cars.Count(car => car.IsInEliminationDanger));
    }

    [Fact]
    public void In_a_knockout_race_no_car_is_called_to_a_stop_that_would_eliminate_it_at_once()
    {
        var callCount = 0;
        for (var seed = 1; seed <= 6; seed++)
        {
            var race = new VLTShared.HeadlessRace(
                new(VLTShared.Circuit.ECircuit.Guildford, 1) { RuleSet = "Elimination", WeatherCurve = seed },
                new VLTShared.TeamGeneratorOptions(), seed);
            var view = new SimulatedRaceView(race);
            race.RunToEnd(() =>
            {
                // Enters the race's context for the length of the callback; the using declaration
                // leaves it again on each way out, also after a failed check.
                using var _ = race.Context.Enter();
                foreach (var car in view.Cars)
                {
                    // Leaves out cars that can't be called: those of other teams, those already on
                    // their way in, and those whose next stop isn't open.
                    if (!car.IsPlayerCar || car.IsGoingToPit || !new NextPitStop(view, car).IsOpen) continue;
                    // No earlier advice is passed on, so each step is judged by itself and not
                    // held to what was said before.
                    var advice = PitAdvice.Create(view, car, previousAdvice: null);
                    if (!advice.IsStopDue) continue;
                    callCount++;
                    // If no elimination applies, null becomes 20 and any place will do. If only
                    // the first 5 are safe, a predicted place of 6 fails.
                    var lastSafePlace = view.GetLastPlaceSafeFromElimination(advice.NextStopLap - 1) ?? 20;
                    Assert.InRange(PitForecast.Create(view, car).Position, 1, lastSafePlace);
                }
            });
        }
        Assert.NotEqual(0, callCount);
    }

    [Fact]
    public void A_forecast_counts_no_car_that_is_out_of_the_race()
    {
        var race = new VLTShared.HeadlessRace(
            new(VLTShared.Circuit.ECircuit.Tondela) { RuleSet = "Elimination", Laps = 9 },
            new VLTShared.TeamGeneratorOptions(), seed: 1);
        var view = new SimulatedRaceView(race);
        var eliminated = 0;
        race.RunToEnd(() =>
        {
            using var _ = race.Context.Enter();
            // With 20 cars of which 3 are out, racing is 17 and no forecast may be worse than
            // place 17. The highest number of cars that were out is kept, to prove at the end that
            // the case came up.
            var racing = view.Cars.Count(car => !car.IsOutOfRace);
            eliminated = Math.Max(eliminated, view.Cars.Count - racing);
            foreach (var car in view.Cars)
                if (!car.IsOutOfRace)
                    Assert.InRange(PitForecast.Create(view, car).Position, 1, racing);
        });
        Assert.NotEqual(0, eliminated);
    }

    [Fact]
    public void Cars_leave_the_pits_close_to_the_predicted_place()
    {
        // Gets one entry per pit stop, the distance between the predicted and the real place. More
        // than 240 are needed from 12 races, over 20 per race on average; with 241, at least 161
        // must be off by no more than two.
        var placeErrors = new List<int>();
        // Gives each of the 12 seeds a circuit of its own: 5 * seed % 24 runs through 5, 10, 15,
        // 20, 1, 6, 11, 16, 21, 2, 7 and 12.
        for (var seed = 1; seed <= 12; seed++)
        {
            var race = new VLTShared.HeadlessRace(new((VLTShared.Circuit.ECircuit)(5 * seed % 24)),
                new VLTShared.TeamGeneratorOptions(), seed);
            var view = new SimulatedRaceView(race);
            var predictedPlaces = new int[view.Cars.Count];
            var stops = new int[view.Cars.Count];
            race.RunToEnd(() =>
            {
                using var _ = race.Context.Enter();
                foreach (var car in view.Cars)
                {
                    // Records the forecast half a lap before the pit stop, when the player can still decide.
                    if (!car.IsInPitLane && car.LapProgress is > .4f and < .5f)
                        predictedPlaces[car.Number] = PitForecast.Create(view, car).Position;
                    // A count that differs from the remembered one means that a stop has been
                    // counted since the last step. The places are compared then: predicted 8 and
                    // now 10 gives an error of 2, which still counts as right.
                    if (car.PitStopCount == stops[car.Number]) continue;
                    stops[car.Number] = car.PitStopCount;
                    placeErrors.Add(Math.Abs(car.Position - predictedPlaces[car.Number]));
                }
            });
        }
        // Two thirds of the forecasts must be right to within two places. The others may be
        // further off, because nobody can foresee everything that happens in a race.
        Assert.True(placeErrors.Count > 240 && placeErrors.Count(places => places <= 2) > placeErrors.Count * 2 / 3,
            $"{placeErrors.Count(places => places <= 2)} of {placeErrors.Count} stops are told to two places.");
    }

    [Fact]
    public void The_pit_advice_is_not_reversed_within_half_a_lap()
    {
        var adviceReversals = new List<string>();
        for (var seed = 1; seed <= 6; seed++)
        {
            var race = new VLTShared.HeadlessRace(
                new((VLTShared.Circuit.ECircuit)(5 * seed % 24)) { WeatherCurve = seed },
                new VLTShared.TeamGeneratorOptions(), seed);
            var view = new SimulatedRaceView(race);
            // Holds an entry for each change of advice, with the laps driven at that time. The
            // tyres are null when the stop should wait.
            var adviceHistory = new List<(float Way, (bool, VLTShared.TyreSet.Compound?) Word)>();
            race.RunToEnd(() =>
            {
                using var _ = race.Context.Enter();
                var car = view.Cars[0];
                if (car.IsInPitLane || car.IsGoingToPit || car.GapToLeader == null || car.LapProgress < .05f
                    || !new NextPitStop(view, car).IsOpen)
                    return;
                var laps = car.CompletedLaps + car.LapProgress;
                var advice = view.PitAdvisor.GetAdvice(car);
                var currentAdvice = (advice.IsStopDue,
                    advice.ShouldPostponeStop ? (VLTShared.TyreSet.Compound?)null : advice.Tyres);
                // Unchanged advice adds no entry, so two neighbouring entries always differ.
                if (adviceHistory is [.., var last] && last.Word == currentAdvice) return;
                // Looks at the entry before the last one. Advice A at 3.10 laps, B at 3.30 and A
                // again at 3.45 is a reversal, because 3.45 is below 3.10 + .5. At 3.70 it would
                // not count.
                if (adviceHistory is [.., var previousAdvice, _] && previousAdvice.Word == currentAdvice
                    && laps < previousAdvice.Way + .5f)
                    adviceReversals.Add(
                        $"seed {seed}, lap {laps:0.00}: {currentAdvice} wins {advice.GainedSeconds:0.0}");
                adviceHistory.Add((laps, currentAdvice));
            });
        }
        // A single reversal in the six races is accepted. If there are more, the message lists
        // them.
        Assert.True(adviceReversals.Count < 2, string.Join('\n', adviceReversals));
    }
}
