/*
 * Plays whole races through the `RaceRun` harness and asserts on what the race screen shows, what
 * the radio and commentary say, and what the cars then do. A typical test starts a race, advances
 * it with `RunUntil`, `ToPodium` or single calls of `Frame`, clicks widgets found through
 * `Display`, and compares the widgets with `RaceRun.View`. Clicks and orders take effect as frames
 * pass, so the tests run frames between acting and checking. Handlers for radio messages are
 * attached only after a race has been started, because they belong to its session. The last two
 * tests do without the screen and run `HeadlessRace` simulations over several seeds, judging the
 * forecasts by statistics.
 */
using Engine;

namespace Tests.Hud;

/// <summary>Races in the whole game, in which the test manages the cars only with the controls on the race page.</summary>
public sealed class ManagedRaceTests
{
    /// <summary>
    /// The screen is looked up at each use, so this follows a change of screen. The cast throws
    /// unless the race page is the current screen, so callers must be in a race.
    /// </summary>
    private static SessionHUD Display => (SessionHUD)UIManager.instance.currentScreen!;

    /// <summary>Calls a car in when its tyres are worn. This takes three clicks: open the pit panel, choose the fastest tyres, and confirm.</summary>
    private static void Lead(UISessionDriverWidget console)
    {
        // The set at index 0 is taken to be the fastest one. Each call makes at most one click, so
        // the caller has to call this every frame: one call opens the panel, a later one selects
        // the tyres, and the next one confirms. A set that is already selected saves the middle
        // click. No stop is begun with one lap or less to go, or while the driver panel is
        // deciding something.
        var fastest = console.pitWidget.tyreWidget.tyreWidgets[0];
        if (console.pitWidget.IsOpen)
        {
            // A click that the button refuses fails the test, so a panel with tyres selected must
            // always be confirmable here.
            if (fastest.toggle.On) Assert.True(console.pitWidget.confirmPitButton.Click());
            else fastest.toggle.Click();
        }
        else if (console.vehicle is { TyreCondition: < .3f, IsGoingToPit: false } car && RaceRun.View.LapCount - car.Lap > 1 && !Display.driverPanelManager.isDeciding)
            console.driverActions.pitStrategyButton.Click();
    }

    /// <summary>Whether two labels over the cars are both visible, and overlap.</summary>
    private static bool NamesCoverEachOther()
    {
        // A label that is fading counts as visible only while it is more than half opaque.
        var seen = Display.infoHUD.sessionInfoAvoidances.Where(label => label.isShowing && label.Node.Rect.Fade > .5f).Select(label =>
        {
            var bounds = label.Node.Rect.PlaceInParent;
            // The height is fixed at 21 instead of taken from the node, so only the top strip of
            // each label counts as covered or covering.
            return SkiaSharp.SKRect.Create(bounds.Left, bounds.Top, bounds.Width, 21);
        }).ToArray();
        // Each label is compared only with those after it, so that a pair is tested once and no
        // label is compared with itself.
        return seen.Where((label, i) => seen.Skip(i + 1).Any(label.IntersectsWith)).Any();
    }

    [Fact]
    public void Three_presses_bring_a_car_to_its_crew_and_the_display_tells_the_race()
    {
        using var run = new RaceRun(seed: 5);
        run.Race(new QuickRace(7, Laps: 6, Weather: QuickRaceWeather.Dry));
        // `stops` is indexed by `TeamCarIndex`, and `seen` collects every distinct text that was
        // visible at some time in the race.
        var (stops, seen) = (new int[2], new HashSet<string>());
        var said = new List<(int Car, int Lap, string)>();
        RaceRun.Session.radioMessageManager.OnNewRadioMessage += (car, _, _, text) => said.Add((car, RaceRun.View.Lap, text));
        var (frames, covered, hadGap) = (0, 0, false);
        run.ToPodium(() =>
        {
            frames++;
            // An overlap is counted rather than asserted, because labels may cover each other
            // briefly. The limit is checked after the race.
            if (NamesCoverEachOther()) covered++;
            // Once the gap to the leader has been shown, it never disappears from
            // the standings or the followed car's panel, even when the lead changes.
            var hasGap = Display.driverStandingsWidget.driverEntry[1].timerLabel.Text != "-" && RaceDisplay.Gap(RaceRun.View, RaceRun.View.Standings[1]) != "-";
            // This fails only when a gap that was there in the last frame is missing now. Before
            // the first gap appears, `hadGap` is false and everything passes.
            Assert.True(hasGap || !hadGap);
            hadGap = hasGap;
            // `Add` returns true only for a text that is new, so the lap is checked just once,
            // when "1 lap left" first appears. At that moment the race must have reached its last
            // lap.
            foreach (var label in Display.Node.Below<Label>(alsoInactive: false))
                if (seen.Add(label.VisibleText) && label.VisibleText == "1 lap left") Assert.Equal(RaceRun.View.LapCount, RaceRun.View.Lap);
            foreach (var console in Display.sessionDriverWidgets) Lead(console);
            // The maximum is kept, so the number of stops is still known after the race is over.
            foreach (var car in RaceRun.View.PlayersCars()) stops[car.TeamCarIndex] = Math.Max(stops[car.TeamCarIndex], car.Stops);

            // Only a car that is far behind counts as lapped, even while the leader crosses the line in the pit lane.
            Assert.All(RaceRun.View.Cars, car => Assert.True(car.LapsBehindLeader == 0 || car.IsOut || car.GapToLeader > 30, $"{car.LastName} +{car.GapToLeader}"));
        });
        // Both cars have to stop at least twice within six laps, which proves that the clicks in
        // `Lead` really reach the crew.
        Assert.All(stops, count => Assert.True(count >= 2));
        Assert.DoesNotContain(seen, text => text.EndsWith("+0.0", StringComparison.Ordinal) || text == "+0.000");
        // The first argument of `Assert.Subset` is the larger set, so this demands that all five
        // texts were seen, whatever else was shown.
        Assert.Subset(seen, new HashSet<string> { "Stay out", "Change tyres", "Last lap", "Finish", "1 lap left" });
        // At most one frame in a hundred may have overlapping names. The division is between
        // integers: 5,050 frames allow 50, and fewer than 100 would allow none.
        Assert.InRange(covered, 0, frames / 100);
        // Pairs each message with the one after it. The same text for the same car in the same lap
        // must not come twice in a row, though it may return after another message.
        Assert.DoesNotContain(said.Zip(said.Skip(1)), pair => pair.First == pair.Second);
    }

    /// <summary>
    /// The radio and commentary are checked inside their events, while the state that caused a
    /// message still holds. A check after the race would compare old words with new values.
    /// </summary>
    [Fact]
    public void What_a_race_shows_and_says_is_true()
    {
        using var run = new RaceRun(seed: 5);
        run.CareerRace();
        // One of the player's cars saves fuel, the other one drives in an engine mode that uses much of it.
        foreach (var (car, mode) in RaceRun.View.PlayersCars().Zip([VLTShared.EngineMode.Low, VLTShared.EngineMode.High])) car.Orders!.Drive(mode, car.DrivingStyle, false);
        // Remembers which kinds of message came at all, because the checks in the handler prove
        // nothing about a message that is never sent.
        var heard = new HashSet<RadioMessagesManager.Source>();
        RaceRun.Session.radioMessageManager.OnNewRadioMessage += (number, _, source, text) =>
        {
            heard.Add(source);
            var car = RaceRun.View.PlayersCars().ElementAt(number);
            // Only the listed sources are checked against the car, and all others pass. The text
            // is handed over as the failure message, so that a false statement can be read in the
            // test result.
            Assert.True(source switch
            {
                RadioMessagesManager.Source.LowOnFuel => car.FuelDelta < 0, RadioMessagesManager.Source.HighOnFuel => car.FuelDelta > 0,
                RadioMessagesManager.Source.CarConditionLow => car.CarCondition < .2f, RadioMessagesManager.Source.TyreWearProblemsZero => car.TyreCondition < .1f,
                RadioMessagesManager.Source.RaceEndP1 => car.Position == 1, RadioMessagesManager.Source.RaceEndPodium => car.Position is 2 or 3,
                _ => true,
            }, text);
        };
        // The commentary is checked in the same way: a new lap has to be named by its number, and
        // a driver who comes in has to be one of the player's who is really on his way to the
        // pits.
        RaceRun.Session.commentaryManager.OnNewCommentaryEntry += (text, source) => Assert.True(source switch
        {
            CommentaryManager.Source.NewLap => text.Contains($"{RaceRun.View.Lap}"),
            CommentaryManager.Source.DriverComesIn => RaceRun.View.PlayersCars().Any(car => car.IsGoingToPit && text.Contains(car.LastName)),
            _ => true,
        }, text);
        var frames = 0;
        run.ToPodium(() =>
        {
            var board = Display.driverStandingsWidget;
            Toggle[] pages = [board.driversToggle, board.teamsToggle, board.strategyToggle];
            // Changes the page of the standings every 300 frames, so that all three get checked.
            // Frames 0–299 show the drivers, 300–599 the teams, 600–899 the strategy, and frame
            // 900 starts again with the drivers.
            pages[frames++ / 300 % pages.Length].On = true;
            foreach (var console in Display.sessionDriverWidgets) Lead(console);
            // The invariants are gathered in every frame, after the page was switched and the
            // clicks were made, so they also cover the states in between.
            run.CheckShown([.. Invariants.Displays(Display, RaceRun.View, RaceRun.SimulatedRace), .. Invariants.Cars(RaceRun.View, RaceRun.SimulatedRace)]);
        });
        // The car in the low engine mode must have reported its surplus of fuel, so at least this
        // branch of the radio check was really used.
        Assert.Contains(RadioMessagesManager.Source.HighOnFuel, heard);
    }

    /// <summary>
    /// The radio is driven by hand here: the test writes positions and car data into the vehicles
    /// and calls `OnUpdate` itself without running a frame, so that the simulation can't change the
    /// values in between.
    /// </summary>
    [Fact]
    public void Each_car_hears_what_concerns_it_and_the_name_of_the_other_driver()
    {
        using var run = new RaceRun(seed: 3);
        run.Race(new QuickRace(7, Laps: 8, Weather: QuickRaceWeather.Dry));
        // Both cars have to be out on the track, so that the situation set up below isn't mixed
        // with a pit stop.
        run.RunUntil(() => RaceRun.View.Lap == 2 && RaceRun.View.PlayersCars().All(car => !car.IsInPitLane));
        // `said` is filled with `Add`, which throws for a key that is already there. So between
        // two calls of `Clear`, a source that speaks twice fails the test, even if it speaks to
        // different cars.
        var (radio, said) = (RaceRun.Session.radioMessageManager, new Dictionary<RadioMessagesManager.Source, (int Car, string Text)>());
        radio.OnNewRadioMessage += (car, _, source, text) => said.Add(source, (car, text));
        var cars = RaceRun.Game.vehicleManager.GetPlayerVehicles().ToArray();
        var (first, second) = (cars[0], cars[1]);
        // The first car is told to let its team mate through, which is the condition for the
        // messages about team orders below.
        first.vehicleData.teamOrders = (int)VLTShared.SessionStrategy.TeamOrders.AllowTeamMateThrough;
        (first.mStandingsPosition, second.mStandingsPosition) = (5, 6);
        // This first update lets the radio see the first car ahead of the second. Swapping the
        // places afterwards then looks like an overtaking manoeuvre.
        radio.OnUpdate();
        // Whatever the first update said is dropped, because only messages caused by the swap and
        // the new values count, and a repeated source would throw.
        said.Clear();
        (first.mStandingsPosition, second.mStandingsPosition) = (6, 5);
        (first.vehicleData.fuel.fuelLapDelta, second.vehicleData.fuel.fuelLapDelta, second.vehicleData.carConditionNormalized) = (1, -1, .05f);
        // Now the second car is ahead, the first has fuel to spare, the second is short of fuel
        // and its condition is down to 5%. All five expected messages have to come from this one
        // update.
        radio.OnUpdate();

        // Each driver has to hear the name of the other one: car 0 lets the second driver through,
        // and car 1 has overtaken the first.
        Assert.Equal((0, true), Heard(RadioMessagesManager.Source.TeamOrdersLetTeammateThrough, second.driver.lastName));
        Assert.Equal((1, true), Heard(RadioMessagesManager.Source.TeamOrdersTeammateOvertaken, first.driver.lastName));
        Assert.Equal((0, 1, 1), (said[RadioMessagesManager.Source.HighOnFuel].Car, said[RadioMessagesManager.Source.LowOnFuel].Car, said[RadioMessagesManager.Source.CarConditionLow].Car));

        (int Car, bool IsNamed) Heard(RadioMessagesManager.Source source, string name) => (said[source].Car, said[source].Text.Contains(name));
    }

    [Fact]
    public void One_race_after_the_other_can_be_left()
    {
        using var run = new RaceRun(seed: 4);
        // All three races share one `RaceRun`, so anything that a race leaves behind would disturb
        // the next one. The round also sets how busy the pit lane must be before the pause: more
        // than 0 cars in the first race, more than 1 in the second and more than 2 in the third.
        for (var race = 0; race < 3; race++)
        {
            run.CareerRace();

            // The race is paused while cars are in the pit lane, where they change to another path every few frames.
            run.RunUntil(() => RaceRun.View.Cars.Count(car => car.IsInPitLane) > race);
            var (console, call) = (Display.sessionDriverWidgets[0], Display.sessionDriverWidgets[0].radioMessages[0]);
            // A message is put up by hand, so that one is certainly on show when the menu opens.
            call.SetupNewMessage(console.vehicle!, "Box, box.", Texts.Tyres);
            // The speaker has to be drawn as a member of staff in the primary colour of the
            // player's team.
            Assert.Equal((true, UICharacterPortraitBody.PlayersColours()!.Value.Primary), (call.head.Look.Staff, call.head.Look.Primary));
            Display.MenuOptionsButton.Click();
            // The lap and position are read once the menu is open, as the reference for the pause.
            var (lap, position) = (RaceRun.View.Cars[0].Lap, RaceRun.View.Cars[0].WorldPosition);
            for (var i = 0; i < 20 * 30; i++) run.Frame();
            // After 600 frames the car must not have moved, and the message must still be there,
            // so its display time has to stand still as well.
            Assert.Equal((lap, position, true), (RaceRun.View.Cars[0].Lap, RaceRun.View.Cars[0].WorldPosition, call.isShown));

            // Leaving takes two clicks, the second of which confirms. The race has to end on the
            // home screen before the next round starts another one.
            Display.optionsMenu.forfeitRaceButton.Click();
            Display.optionsMenu.confirmForfeitButton.Click();
            run.CurrentScreen<HomeScreen>();
        }
    }

    /// <summary>
    /// The same check is used on two different clocks: the countdown for the tyre choice and the
    /// position of a car. `StandStill` takes a function, so that it can read the value again at any
    /// time.
    /// </summary>
    [Fact]
    public void Nobody_races_on_behind_a_lost_connection()
    {
        using var run = new RaceRun(seed: 4);
        // The countdown for choosing tyres is paused, too.
        run.CareerRace(choosesTyres: false);
        StandStill(() => ((LocalSimSetupState)RaceRun.Game.stateManager.currentState!).GetPercentTime());
        run.ContinueUntil(() => RaceRun.Game.stateManager.IsInState(EGameState.LocalSimRaceState));
        // The cars have to be moving first. On the grid the position would stay the same even
        // without a pause.
        run.RunUntil(() => RaceRun.View.Progress > 0);
        StandStill(() => RaceRun.View.Cars[0].WorldPosition);

        void StandStill<T>(Func<T> there)
        {
            // The connection is broken one frame before the value is read, so whatever still moves
            // in that frame isn't counted against the pause.
            FaultyBackend.Break();
            run.Frame();
            var before = there();
            for (var i = 0; i < 20 * 30; i++) run.Frame();
            Assert.Equal(before, there());
            FaultyBackend.Repair();
            // Standing still isn't enough: once the connection is back, the value has to change
            // again and all dialogs have to be closed. Without this, a game that hangs for good
            // would pass.
            run.RunUntil(() => !there()!.Equals(before) && UIManager.instance.dialogBoxManager.openDialogs.Count == 0, 60);
        }
    }

    [Fact]
    public void The_pit_wall_says_what_a_stop_costs_before_it_is_made()
    {
        using var run = new RaceRun(seed: 5);
        run.Race(new QuickRace(7, Laps: 8, Weather: QuickRaceWeather.Dry));
        run.KeepGreen();
        // Holds the car that was last told about worn tyres, or null before the first such call.
        // Messages from other sources leave it unchanged.
        int? called = null;
        RaceRun.Session.radioMessageManager.OnNewRadioMessage += (id, _, source, _) =>
            called = source is RadioMessagesManager.Source.TyreWearProblemsLow or RadioMessagesManager.Source.TyreWearProblemsVeryLow ? id : called;
        run.RunUntil(() => called != null);
        var (car, console) = (RaceRun.View.PlayersCars().ElementAt(called!.Value), Display.sessionDriverWidgets[called.Value]);
        console.driverActions.pitStrategyButton.Click();
        run.Frame();
        // The forecast is taken before the car is ordered in, and is used twice: for the text in
        // the panel now, and for the time really lost at the end.
        var forecast = PitForecast.Of(RaceRun.View, car);
        Assert.Contains($"A stop costs {MathF.Round(forecast.Seconds)} s", console.pitWidget.forecastLabel.Text);
        console.pitWidget.tyreWidget.tyreWidgets[0].toggle.Click();
        run.Frame();
        // `first` is the lap of the next possible stop, and `laps` is how long the selected set
        // lasts. With 8 laps in the race, 5 of them after the stop, and tyres for 4 laps, `first`
        // is 3 and the range on the label has to end at lap 7.
        var (first, laps) = (RaceRun.View.LapCount - new NextStop(RaceRun.View, car).LapsAfter, RaceDisplay.WholeLaps(car.Orders!.GetTyreLaps(console.pitWidget.tyreWidget.chosen!.Value)));
        Assert.Equal($"Until lap {first + RaceDisplay.LeastOf(laps)}–{first + laps}", console.pitWidget.lapsUntilLabel.VisibleText);
        console.pitWidget.Hide();
        // If the car were already past the pit entry, it would come in a lap later than the
        // forecast assumed, and the comparison below would be meaningless.
        Assert.False(car.Orders.HasPassedPits, "There is time left to call him in.");
        // Tyres that are nearly gone would cost time on the way in, which the forecast for the
        // stop doesn't explain.
        Assert.True(car.TyreCondition > .1f);

        // The forecast time loss of a pit stop comes true, apart from what other cars do meanwhile. It is compared with
        // the largest loss to a car that didn't stop, because when most cars stop, those that don't are the slowest.
        car.Orders!.Pit(VLTShared.TyreSet.Compound.Medium, false, null);
        // Stores how far each car is behind this one in seconds; cars ahead have negative values.
        // Differences between two cars are used because the leader may stop too, which shifts all
        // gaps alike.
        var before = RaceRun.View.Cars.ToDictionary(other => other.Number, other => other.GapToLeader - car.GapToLeader);
        run.RunUntil(() => car is { Stops: > 0, IsInPitLane: false });
        // Another 200 frames are run after the car has left the pit lane, so that it is back at
        // racing speed when the gaps are compared.
        for (var i = 0; i < 200; i++) run.Frame();
        // The loss is the old difference minus the new one. A car that was 10 s ahead (-10) and is
        // now 32 s ahead (-32) gives a loss of 22 s. `Max` skips cars without a gap, and `Value`
        // throws if no car is left to compare with.
        var lost = RaceRun.View.Cars.Where(other => other != car && other is { Stops: 0, IsOut: false }).Select(other => before[other.Number] - (other.GapToLeader - car.GapToLeader)).Max()!.Value;
        Assert.InRange(forecast.Seconds, lost - 4, lost + 4);
    }

    [Fact]
    public void Whoever_is_called_in_because_the_field_is_slow_hears_it_once()
    {
        using var run = new RaceRun(seed: 3);
        run.Race(new QuickRace(4, Laps: 8, Weather: QuickRaceWeather.Dry));
        // Both cars must be in the middle of the lap, so that each still has time to react to a
        // call before the pit entry.
        run.RunUntil(() => RaceRun.View.PlayersCars().All(car => car is { Lap: 1, LapProgress: > .45f and < .75f }));
        var said = new List<(int Car, RadioMessagesManager.Source Source)>();
        RaceRun.Session.radioMessageManager.OnNewRadioMessage += (id, _, source, _) => said.Add((id, source));
        // The virtual safety car is switched on directly in the simulation, because waiting for an
        // accident would make the moment depend on chance.
        Game.instance.localSimManager.localSimulation.raceManager.sessionManager.raceDirector.safetyCarDirector.SetState(VLTShared.SafetyCarDirector.State.VirtualSafetyCar_Active);
        run.RunUntil(() => said.Count > 0);
        Assert.Contains(said, message => message.Source == RadioMessagesManager.Source.TyreWearProblemsLow);
        // No car may appear twice, so a car must not get a second message along with its call.
        Assert.Distinct(said.Select(message => message.Car));

        // The game doesn't advise another pit stop right after the last one, even if the new tyres won't last until the end.
        var cars = RaceRun.View.PlayersCars().ToArray();
        foreach (var car in cars) car.Orders!.Pit(VLTShared.TyreSet.Compound.Soft, false, null);
        run.RunUntil(() => cars.All(car => car is { Stops: 1, IsInPitLane: false }) && RaceRun.View.Flag == VLTShared.SessionManager.Flag.Green);
        // This makes the silence below meaningful: the new tyres really run out before the end. At
        // lap 3.5 with tyres for 4 laps they last until 7.5, which is less than 8.
        Assert.All(cars, car => Assert.True(car.Lap + car.LapProgress + car.TyreLaps < RaceRun.View.LapCount));
        said.Clear();
        Game.instance.localSimManager.localSimulation.raceManager.sessionManager.raceDirector.safetyCarDirector.SetState(VLTShared.SafetyCarDirector.State.VirtualSafetyCar_Active);
        for (var i = 0; i < 30; i++) run.Frame();
        // The list has to be empty for every source, so any other message within these 30 frames
        // would fail the test, too.
        Assert.Empty(said);
    }

    /// <summary>
    /// One car is called just before the last possible moment and the other just after it. The
    /// first has to come in on this lap, while the second has to say that it is too late and drive
    /// past.
    /// </summary>
    [Fact]
    public void A_car_that_is_called_in_too_late_for_this_lap_says_so()
    {
        using var run = new RaceRun(seed: 3);
        run.Race(new QuickRace(7, Laps: 8, Weather: QuickRaceWeather.Dry));
        run.RunUntil(() => RaceRun.View.PlayersCars().All(car => car.Lap > 0));
        // `LapProgress` and the pit entry are fractions of a lap. The length of the track turns
        // their difference into metres.
        var length = RaceRun.Session.circuit!.GetTrackPath().data.length;
        foreach (var car in RaceRun.View.PlayersCars().ToArray())
        {
            // The last moment to call a car in is between 60 and 25 metres before the pit entry.
            var metres = car.TeamCarIndex == 0 ? 60 : 25;
            // Waits until the car is less than `metres` before the entry, but not yet past it. On
            // a track of 5,000 m with the entry at 0.90, a car at 0.89 has 50 m left, which is
            // enough for the limit of 60 but not yet for that of 25.
            run.RunUntil(() => (RaceRun.View.PitLane.Entry - car.LapProgress) * length is > 0 and var left && left < metres);
            // Both values are read before the clicks, because they describe the moment of the call
            // and change as the car drives on.
            var (lap, isTooLate) = (car.Lap, car.Orders!.HasPassedPits);
            var console = Display.sessionDriverWidgets[car.TeamCarIndex];
            console.pitWidget.Show(car);
            console.pitWidget.tyreWidget.tyreWidgets[2].toggle.Click();
            run.Frame();
            console.pitWidget.confirmPitButton.Click();
            run.Frame();
            // Only the car that was called too late may show a message in this place.
            Assert.Equal(car.TeamCarIndex == 1, console.radioMessages[(int)RadioMessagesManager.Category.Generic].messageContainer.Active);
            // Ends either way: the car turns into the pit lane, or it starts the next lap without
            // having done so.
            run.RunUntil(() => car.IsInPitLane || car.Lap > lap);
            Assert.Equal((car.TeamCarIndex == 1, car.TeamCarIndex == 0), (isTooLate, car.IsInPitLane));
        }
    }

    [Fact]
    public void A_panel_that_was_opened_early_takes_the_set_of_the_call()
    {
        using var run = new RaceRun(seed: 3);
        run.Race(new QuickRace(7, Laps: 8, Weather: QuickRaceWeather.Dry));
        run.RunUntil(() => RaceRun.View.PlayersCars().All(own => own.Lap > 0));
        var (car, panel) = (RaceRun.View.PlayersCars().First(), Display.sessionDriverWidgets[0].pitWidget);
        panel.Show(car);
        run.Frame();
        // Nothing may be selected yet. Otherwise the test couldn't tell whether the panel takes
        // over the recommendation later.
        Assert.Null(panel.tyreWidget.chosen);
        run.RunUntil(() => RaceRun.View.PitWall.Advise(car).IsDue);
        run.Frame();
        var called = RaceRun.View.PitWall.Advise(car).Tyres;
        // The recommendation is selected without a click, and that alone has to make the stop
        // confirmable.
        Assert.Equal((called, true), (panel.tyreWidget.chosen, panel.confirmPitButton.Interactable));

        // The recommended tyres stay selected when the player clicks them himself. Only a second click deselects them.
        foreach (var expected in new TyreSet.Compound?[] { called, null })
        {
            panel.tyreWidget.tyreWidgets.First(tyre => tyre.compound == called).toggle.Click();
            run.Frame();
            Assert.Equal(expected, panel.tyreWidget.chosen);
        }
    }

    /// <summary>
    /// While the pointer is over the confirm button, the panel must not change what the click would
    /// order. Otherwise a recommendation that arrives at the last moment would alter the order
    /// under the player's hand.
    /// </summary>
    [Fact]
    public void The_crew_does_what_stood_there_when_the_player_went_to_confirm_it()
    {
        using var run = new RaceRun(seed: 3);
        run.Race(new QuickRace(7, Laps: 8, Weather: QuickRaceWeather.Dry));
        run.RunUntil(() => RaceRun.View.PlayersCars().All(own => own.Lap > 0));
        var (car, panel) = (RaceRun.View.PlayersCars().First(), Display.sessionDriverWidgets[0].pitWidget);
        panel.Show(car);
        // Choosing a repair makes the order confirmable without any tyres, so the button is usable
        // before the advice arrives.
        panel.carCondition.repairToggle.Click();
        panel.confirmPitButton.VisualState.Force(hover: true);
        run.RunUntil(() => RaceRun.View.PitWall.Advise(car).IsDue);
        run.Frame();
        // The advice is due by now, yet no tyres are selected, because the pointer still rests on
        // the button.
        Assert.Equal((null, true), (panel.tyreWidget.chosen, panel.confirmPitButton.Interactable));

        // The panel shows the new recommendation once the pointer has left the button.
        panel.confirmPitButton.VisualState.Force();
        run.Frame();
        run.Frame();
        Assert.Equal(RaceRun.View.PitWall.Advise(car).Tyres, panel.tyreWidget.chosen);
    }

    /// <summary>
    /// A car in its original condition can't be repaired. Tested with many
    /// values, because some are slightly too small as floats, such as 0.53.
    /// </summary>
    [Fact]
    public void Nothing_is_mended_on_a_car_that_is_as_good_as_it_was()
    {
        using var run = new RaceRun(seed: 3);
        run.Race(new QuickRace(7, Laps: 8, Weather: QuickRaceWeather.Dry));
        run.RunUntil(() => RaceRun.View.PlayersCars().All(own => own.Lap > 0));
        var (car, panel, team) = (RaceRun.View.PlayersCars().First(), Display.sessionDriverWidgets[0].pitWidget, Game.instance.player.team);
        // Values that fail are collected instead of asserted one by one, so a failure lists all of
        // them at once.
        var offered = new List<int>();
        for (var reliability = 40; reliability <= 70; reliability++)
        {
            // The brakes are changed by four times the points that the car's reliability lacks. To
            // get from 52 to 53, they gain 4.
            Game.instance.partsManager.carParts.GetPart(car.TeamCarIndex, Career.PartType.Brakes)!.reliability += 4 * (reliability - team.GetStat(Career.CarStat.Reliability, car.TeamCarIndex));
            // The condition is computed from the stat as it now is, not from the loop variable, so
            // the car is in its original condition even if the stat differs from the wanted value.
            Game.instance.vehicleManager.GetVehicle(car.Number)!.vehicleData.carConditionNormalized = team.GetStat(Career.CarStat.Reliability, car.TeamCarIndex) / 100f;
            panel.Show(car);
            if (panel.carCondition.repairToggle.Interactable) offered.Add(reliability);
        }
        Assert.Empty(offered);
    }

    [Fact]
    public void Whoever_drives_slicks_in_the_rain_is_called_in()
    {
        using var run = new RaceRun(seed: 3);
        run.Race(new QuickRace(10, Laps: 8, Weather: QuickRaceWeather.Rain));
        var said = new List<(int Car, RadioMessagesManager.Source Source)>();
        RaceRun.Session.radioMessageManager.OnNewRadioMessage += (id, _, source, _) => said.Add((id, source));
        run.RunUntil(() => RaceRun.Session.isSessionActive);
        var car = RaceRun.View.PlayersCars().First(own => own.TeamCarIndex == 0);
        // The car must start without a call, so that the one at the end is caused by the change of
        // tyres.
        Assert.False(RaceRun.View.PitWall.Advise(car).IsDue);
        car.Orders!.Pit(VLTShared.TyreSet.Compound.Soft, false, null);
        var (panel, dries) = (Display.sessionDriverWidgets[0].pitWidget.tyreWidget, false);
        // The condition also does the checking: it runs its assertions each time it is evaluated
        // and ends the wait only when the car has left the pits.
        run.RunUntil(() =>
        {
            // The track dries so soon that other tyres are best for the rest of the
            // race. Even so, tyres that suit the next lap must not be marked as wrong.
            panel.UpdateTyreOptions(car);
            var next = new NextStop(RaceRun.View, car).TreadsAfter(1).Best;
            // Stays true once the best tread for the next lap has differed from the general
            // recommendation. The assertion after the loop needs this, because otherwise the
            // interesting case might never have occurred.
            dries |= next != RadioMessagesManager.GetRecommendedTyreTread(car);
            Assert.All(panel.tyreWidgets.Where(set => TyreSet.GetTread(set.compound) == next), set => Assert.True(set.suitsTheTrack));
            return car is { Stops: > 0, IsInPitLane: false };
        });
        Assert.True(dries);
        // Either of the two messages will do, since the amount of water on the track decides which
        // tyres are needed.
        run.RunUntil(() => said.Contains((0, RadioMessagesManager.Source.WrongTyresNeedWets)) || said.Contains((0, RadioMessagesManager.Source.WrongTyresNeedInters)));
        Assert.True(RaceRun.View.PitWall.Advise(car).IsDue);
        // The other car kept its tyres, so it must not hear any of the messages whose name begins
        // with `WrongTyres`.
        Assert.DoesNotContain(said, word => word.Car == 1 && word.Source.ToString().StartsWith("WrongTyres", StringComparison.Ordinal));
    }

    [Fact]
    public void Strip_panel_and_button_say_what_the_pit_wall_thinks()
    {
        using var run = new RaceRun(seed: 3);
        run.Race(new QuickRace(10, Laps: 9, Weather: QuickRaceWeather.Rain));
        run.RunUntil(() => RaceRun.Session.isSessionActive);
        // Count how often each of the three situations came up, because the assertions below are
        // skipped when theirs doesn't occur.
        var (waits, warned, late) = (0, 0, 0);
        run.ToPodium(() =>
        {
            // On the way to the podium the race page may already have been replaced, and then
            // there are no widgets to check.
            if (UIManager.instance.currentScreen is not SessionHUD display) return;
            foreach (var car in RaceRun.View.PlayersCars().ToArray())
            {
                // The car can't come in any more, because a stop at the end of the last lap doesn't count.
                if (car is { IsOut: false, HasFinished: false } && car.Lap + (car.Orders!.HasPassedPits ? 1 : 0) >= RaceRun.View.LapCount - 1)
                {
                    // In a race of 9 laps this is reached on lap 8, or on lap 7 once the car has
                    // passed the pit entry, because it could then come in only a lap later.
                    late++;
                    Assert.False(display.sessionDriverWidgets[car.TeamCarIndex].driverActions.pitStrategyButton.Interactable);
                }
                // A car can't be called in after the winner has finished, either.
                if (RaceRun.View.Flag == VLTShared.SessionManager.Flag.Chequered) Assert.False(display.sessionDriverWidgets[car.TeamCarIndex].driverActions.pitStrategyButton.Interactable);
                // The advice is compared only in the middle of the lap, for cars that are on the
                // track and not already on their way in.
                if (car is not { IsOut: false, HasFinished: false, IsInPitLane: false, IsGoingToPit: false, LapProgress: > .3f and < .8f }) continue;
                var (advice, panel) = (RaceRun.View.PitWall.Advise(car), display.sessionDriverWidgets[car.TeamCarIndex].pitWidget.tyreWidget);
                // The panel is brought up to date by hand, so that it shows the same moment as the
                // advice that was just read.
                panel.UpdateTyreOptions(car);
                // If the car can wait, no new set may be marked: `Find` then returns null, which
                // equals the expected null. The mark belongs to the current tyres instead.
                Assert.Equal(advice.CanWait ? null : advice.Tyres, Array.Find(panel.tyreWidgets, set => set.isRecommendedObject.ActiveSelf)?.compound);
                Assert.Equal(advice.CanWait, panel.currentTyre.isRecommendedObject.ActiveSelf);
                // The tread that the advice favours, on the car or among the new sets, must not
                // carry a warning anywhere in the panel.
                var wanted = TyreSet.GetTread(advice.CanWait ? car.Tyres : advice.Tyres);
                Assert.All(panel.tyreWidgets.Append(panel.currentTyre).Where(set => TyreSet.GetTread(set.compound) == wanted),
                    set => Assert.False(set.notRecommendedObject.ActiveSelf || set.weatherWarning.ActiveSelf));
                if (advice.CanWait) waits++;

                // The player follows the pit stop advice for his first car, and ignores it for the other one.
                if (car.TeamCarIndex == 0 && advice.IsDue) car.Orders!.Pit(advice.Tyres, false, null);
                if (!display.newWeatherWidget.driverWarnings[car.TeamCarIndex].ActiveSelf) continue;
                warned++;
                // A warning about the weather is justified only if the stop gains time and changes
                // the tread, not merely the compound.
                Assert.True(advice.Wins > 0 && TyreSet.GetTread(advice.Tyres) != TyreSet.GetTread(car.Tyres), $"{car.Tyres}: {advice}");
            }
        });
        Assert.True(waits > 0 && warned > 0 && late > 0, $"{waits} {warned} {late}");
    }

    [Fact]
    public void Whoever_lets_a_cheap_stop_pass_is_called_in_again_before_the_tyres_are_gone()
    {
        using var run = new RaceRun(seed: 3);
        run.Race(new QuickRace(4, Laps: 8, Weather: QuickRaceWeather.Dry));
        run.RunUntil(() => RaceRun.View.PlayersCars().All(car => car is { Lap: 1, LapProgress: > .3f and < .75f }));
        // Starts listening before the safety car comes out, so that the first call can't be
        // missed.
        var called = WhoHears(RadioMessagesManager.Source.TyreWearProblemsLow);
        Game.instance.localSimManager.localSimulation.raceManager.sessionManager.raceDirector.safetyCarDirector.SetState(VLTShared.SafetyCarDirector.State.VirtualSafetyCar_Active);
        run.RunUntil(() => called.Count > 0);
        var car = RaceRun.View.PlayersCars().ElementAt(called[0]);
        // The car isn't ordered in after its first call, so a second one has to follow. Calls to
        // the other car don't count.
        run.RunUntil(() => called.Count(id => id == car.TeamCarIndex) > 1);
        Assert.True(car is { Stops: 0, TyreCondition: > 0 });
    }

    /// <summary>Records which cars get this radio message from now on, in order.</summary>
    private static List<int> WhoHears(RadioMessagesManager.Source what)
    {
        // The caller gets the same list that the handler goes on filling, so it can wait for
        // entries to appear.
        var heard = new List<int>();
        RaceRun.Session.radioMessageManager.OnNewRadioMessage += (car, _, source, _) =>
        {
            if (source == what) heard.Add(car);
        };
        return heard;
    }

    [Fact]
    public void Whoever_is_called_in_late_because_his_mate_came_first_is_called_again_before_the_tyres_are_gone()
    {
        using var run = new RaceRun(seed: 3);
        run.Race(new QuickRace(4, Laps: 8, Weather: QuickRaceWeather.Dry));
        run.KeepGreen();
        var called = WhoHears(RadioMessagesManager.Source.TyreWearProblemsLow);
        run.RunUntil(() => called.Count == 3);
        // The second call must go to the other car and the third to that same car again. So 0, 1,
        // 1 and 1, 0, 0 are accepted, while 0, 1, 0 is not.
        Assert.Equal((1 - called[0], called[1]), (called[1], called[2]));
        Assert.True(RaceRun.View.PlayersCars().ElementAt(called[2]).TyreCondition > 0);
    }

    [Fact]
    public void A_call_to_the_pits_stands_among_the_news_until_it_is_answered()
    {
        using var run = new RaceRun(seed: 3);
        run.Race(new QuickRace(4, Laps: 8, Weather: QuickRaceWeather.Dry));
        run.RunUntil(() => RaceRun.Session.lap == 2);
        var (radio, console) = (RaceRun.Session.radioMessageManager, Display.sessionDriverWidgets[0]);
        // Both messages are triggered directly for car 0, so the test doesn't depend on the
        // weather.
        radio.ExecuteMessage(RadioMessagesManager.Source.WrongTyresInters, 0);
        radio.ExecuteMessage(RadioMessagesManager.Source.WeatherChangeRainStops, 0);
        run.Frame();
        // Messages of different categories have their own places, so the second must not replace
        // the first.
        Assert.Equal(2, console.radioMessages.Count(message => message.isShown));
        console.vehicle!.Orders!.Pit(VLTShared.TyreSet.Compound.Medium, false, null);
        run.RunUntil(() => console.vehicle.IsGoingToPit);
        run.Frame();
        // Once the driver is on his way in, the call about the tyres is answered and has to
        // vanish, while the general place stays filled.
        Assert.Equal([false, true], new[] { RadioMessagesManager.Category.Tyres, RadioMessagesManager.Category.Generic }.Select(place => console.radioMessages[(int)place].isShown));
    }

    [Fact]
    public void Who_queues_behind_his_team_mate_says_so()
    {
        using var run = new RaceRun(seed: 3);
        run.Race(new QuickRace(7, Laps: 9, Weather: QuickRaceWeather.Dry));
        var said = WhoHears(RadioMessagesManager.Source.PostPitStopQueuedCars);
        var cars = RaceRun.View.PlayersCars().ToArray();
        // The pit crew is so slow that it is still busy when the second car arrives, however large the gap between the two cars is.
        foreach (var car in cars)
        {
            var team = RaceRun.SimulatedRace.vehicleManager.GetVehicle(car.Number)!.driver.GetTeam();
            // Both values are set, so that the crew is slow whichever of the two cars it serves.
            team.car1Stats.PIT = team.car2Stats.PIT = 20;
        }
        // Both cars have to be well between two passes of the pit entry, so that they come in on
        // the same lap.
        run.RunUntil(() => cars.All(car => car.Lap > 0 && RaceRun.View.PitLane.WayIn(car) is > .2f and < .8f));
        var (first, second) = (cars.MinBy(car => car.GapToLeader)!, cars.MaxBy(car => car.GapToLeader)!);
        // This has to be read before the first car is ordered in. It is the cost of the stop with
        // a free crew, which the later forecast is compared with.
        var alone = PitForecast.Of(RaceRun.View, second).Seconds;
        first.Orders!.Pit(VLTShared.TyreSet.Compound.Medium, true, null);
        run.RunUntil(() => first.IsGoingToPit);
        var queued = PitForecast.Of(RaceRun.View, second);
        Assert.True(queued.Seconds > alone + 2, "The other one is told before he comes in.");
        Assert.Contains("The crew is busy", queued.Say());
        second.Orders!.Pit(VLTShared.TyreSet.Compound.Medium, true, null);
        run.RunUntil(() => cars.All(car => car is { Stops: > 0, IsInPitLane: false }));
        for (var i = 0; i < 10; i++) run.Frame();
        // Exactly one message is expected, from the car that is behind after both stops. The one
        // that was served first must not report a queue.
        Assert.Equal([cars.MaxBy(car => car.Position)!.TeamCarIndex], said);
    }

    [Fact]
    public void In_a_knockout_race_the_last_car_is_in_danger_from_the_second_lap()
    {
        using var run = new RaceRun(seed: 3);
        run.Race(new QuickRace(7, Laps: 8, Weather: QuickRaceWeather.Dry));
        // Sets the race rules as a match server would send them.
        RaceRun.Session.raceRules.ActivateRule(VLTShared.RaceRules.RuleType.Elimination);
        // Has to follow the activation, so that the session takes over the new rule.
        RaceRun.Session.OnRaceRulesLoaded();
        run.RunUntil(() => RaceRun.View.Lap == 1);
        Assert.DoesNotContain(RaceRun.View.Cars, car => car.IsInEliminationDanger);
        run.RunUntil(() => RaceRun.View.Lap == 2);
        // After the first lap only the car in place 20 is in danger, as the last of the field.
        Assert.Equal([20], RaceRun.View.Cars.Where(car => car.IsInEliminationDanger).Select(car => car.Position));
        // Five cars are safe when lap 6 ends, and after that there is no further elimination,
        // which is expressed by null.
        Assert.Equal(5, RaceRun.View.GetLastSafePlace(6));
        Assert.Null(RaceRun.View.GetLastSafePlace(7));
        // The leader is already on his last lap, while the other cars finish the one after which only five cars remain.
        RaceRun.Session.mLap = 8;
        // With 20 cars and 5 safe places, 15 are in danger. The count has to depend on the lap
        // that the cars are finishing, not on that of the leader.
        Assert.Equal(15, RaceRun.View.Cars.Count(car => car.IsInEliminationDanger));
    }

    [Fact]
    public void Cars_come_out_of_the_pits_about_where_the_pit_wall_says()
    {
        var errors = new List<int>();
        for (var seed = 1; seed <= 12; seed++)
        {
            // Five and 24 have no common divisor, so the twelve seeds give twelve different
            // circuits: 5, 10, 15, 20, 1, 6 and so on.
            var race = new VLTShared.HeadlessRace(new((VLTShared.Circuit.ECircuit)(5 * seed % 24)), new VLTShared.FieldOfTeams(), seed);
            var view = new SimulatedRaceView(race);
            // Both arrays are indexed by the car's number, so the numbers have to run from 0 to
            // one less than the number of cars.
            var (said, stops) = (new int[view.Cars.Count], new int[view.Cars.Count]);
            race.RunToEnd(() =>
            {
                using var _ = race.Context.Enter();
                foreach (var car in view.Cars)
                {
                    // Records the forecast half a lap before the pit stop, when the player can still decide.
                    if (!car.IsInPitLane && car.LapProgress is > .4f and < .5f) said[car.Number] = PitForecast.Of(view, car).Position;
                    // Goes on only in the step in which the number of stops has changed, so each
                    // stop is counted once.
                    if (car.Stops == stops[car.Number]) continue;
                    stops[car.Number] = car.Stops;
                    // Compares the place at the stop with the last forecast made before it. Of 300
                    // stops, more than 200 have to be right to within two places.
                    errors.Add(Math.Abs(car.Position - said[car.Number]));
                }
            });
        }
        // The forecast place may be far off for a few cars, for reasons that nobody can foresee, in some races more than in others.
        Assert.True(errors.Count > 240 && errors.Count(places => places <= 2) > errors.Count * 2 / 3, $"{errors.Count(places => places <= 2)} of {errors.Count} stops are told to two places.");
    }

    /// <summary>
    /// Advice that changes and soon changes back would confuse the player. The test notes each
    /// change for one car in six races and looks for such returns.
    /// </summary>
    [Fact]
    public void The_pit_wall_takes_nothing_back_within_half_a_lap()
    {
        var takenBack = new List<string>();
        for (var seed = 1; seed <= 6; seed++)
        {
            var race = new VLTShared.HeadlessRace(new((VLTShared.Circuit.ECircuit)(5 * seed % 24)) { WeatherCurve = seed }, new VLTShared.FieldOfTeams(), seed);
            var view = new SimulatedRaceView(race);
            // Holds only the changes: what was said, and how many laps the car had driven when it
            // was said first.
            var words = new List<(float Way, (bool, VLTShared.TyreSet.Compound?) Word)>();
            race.RunToEnd(() =>
            {
                using var _ = race.Context.Enter();
                var car = view.Cars[0];
                // Advice is judged only while it can be followed: on the track, without an order
                // to come in, with a known gap, and while the next stop is still open. The start
                // of each lap is left out.
                if (car.IsInPitLane || car.IsGoingToPit || car.GapToLeader == null || car.LapProgress < .05f || !new NextStop(view, car).IsOpen) return;
                var (laps, advice) = (car.Lap + car.LapProgress, view.PitWall.Advise(car));
                // The tyres are left out while the car can wait, so a different set in advice that
                // isn't acted on doesn't count as a change.
                var word = (advice.IsDue, advice.CanWait ? (VLTShared.TyreSet.Compound?)null : advice.Tyres);
                if (words is [.., var last] && last.Word == word) return;
                // Looks at the word before the last one. If A was said at lap 3.0, B at 3.2 and A
                // again at 3.4, B was taken back, as 3.4 is less than 3.5. At lap 3.6 it would be
                // accepted as new advice.
                if (words is [.., var before, _] && before.Word == word && laps < before.Way + .5f) takenBack.Add($"seed {seed}, lap {laps:0.00}: {word} wins {advice.Wins:0.0}");
                words.Add((laps, word));
            });
        }
        // One such return in all six races is tolerated, and the list tells where each of them
        // happened.
        Assert.True(takenBack.Count < 2, string.Join('\n', takenBack));
    }
}
