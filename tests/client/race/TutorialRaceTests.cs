/*
 * Checks the tutorial's races, both the recorded first race and the guided races that are
 * simulated on the player's device. The tests of the recording play it in the client or compare
 * its stored paths with the circuit's gates, and the grid test calls the qualifying code directly.
 * The guided tests join the tutorial championship, go through the circuit and tyre screens, and
 * then steer the tutorial with SetNextTutorial. Simulation, tutorial and screens advance only as
 * frames are run, so the order of waits and checks matters.
 */
using Career;
using Engine;
using VLTShared;

namespace Tests;

public class TutorialRaceTests
{
    [Fact]
    public void In_the_recorded_first_race_each_order_gains_a_place_and_the_player_ends_on_the_podium()
    {
        using var run = new RaceTestFixture();
        ClickScriptRunner.StartTutorialRace(0);
        run.RunUntil(() => UIManager.instance is { isChangingScreen: false, currentScreen: SessionHUD });
        var tutorialController = RaceTestFixture.Game.tutorialManager.sessionTutorialController;
        var stages = SessionTutorialInstance.ReadFirstRace().Stages.Count;
        var places = new List<(int First, int Second)>();
        // A default entry means that the car hasn't been seen yet. Without that rule, the distance
        // from the origin to its first position would count as a jump.
        var last = new SimVector3[6];
        var stage = 0;
        // The condition is evaluated again as frames pass, so it also serves as the place for the
        // checks of each frame. It ends the run only when the finish screen is open.
        run.RunUntil(() =>
        {
            if (UIManager.instance.currentScreen is FinishLineScreen) return true;
            if (!RaceTestFixture.Session.isCircuitActive) return false;
            var cars = RaceTestFixture.View.Cars;
            // The sorted places must be exactly 1 to 6, so two cars that share a place fail the
            // test as surely as a missing place.
            Assert.Equal(Enumerable.Range(1, 6), cars.Select(car => car.Position).Order());
            if (tutorialController.currentAnimationStage != stage)
            {
                // Each change of stage stores the standings at its start, before the order of that
                // stage can have had an effect. The result of a stage is therefore found in the
                // next entry.
                stage = tutorialController.currentAnimationStage;
                places.Add((cars[0].Position, cars[1].Position));
            }
            // A car moves up to 11 metres in one frame. If a stage of the recorded race begins a frame late, the
            // car moves up to 22 metres at once. A car that moves 24 metres has jumped, which is a fault.
            for (var i = 0; i < last.Length; i++)
            {
                if (last[i] != default)
                    Assert.True((cars[i].WorldPosition - last[i]).magnitude < 24,
                        $"Car {i} jumps {(cars[i].WorldPosition - last[i]).magnitude:0} m in stage {stage}.");
                last[i] = cars[i].WorldPosition;
                // The recorded race is played faster than it was driven, but
                // the speed that is shown for a car is the original one.
                Assert.InRange(cars[i].Speed, 0, 110);
                var shownCar = RaceTestFixture.Game.vehicleManager.GetVehicle(i)!.visualVehicle!;
                // Only a car that is shown with a distance along the track is compared with the
                // road. The height is left out, so the limit of 7.5 applies on the ground plane.
                if (shownCar.distanceAlongTrack != null)
                    Assert.True(
                        RaceTestFixture.Session.circuit!.road!.Distance(
                            new(shownCar.modelPosition.X, shownCar.modelPosition.Z), out _) < 7.5f,
                        $"Car {i} is seen beside the road in stage {stage}.");
            }
            return false;
        });

        // One entry for each stage proves that none was skipped. The standings at the end are
        // added only afterwards, so that the last stage has a following entry, too.
        Assert.Equal(stages, places.Count);
        places.Add((RaceTestFixture.View.Cars[0].Position, RaceTestFixture.View.Cars[1].Position));
        // The player's first car must gain places in the stages about the standings, the driving style
        // and the pit stop. His second car must gain one in the stage after the pit stop. The stage
        // about the engine mode isn't checked, because other cars overtake the first car at its end.
        Assert.All([1, 2, 4],
            stageIndex =>
                Assert.True(places[stageIndex + 1].First < places[stageIndex].First, string.Join(", ", places)));
        // A lower number is a better place. Stage 5 is judged by entries 5 and 6, so a second car
        // that goes from fifth to fourth passes, and one that stays fifth fails.
        Assert.True(places[6].Second < places[5].Second, string.Join(", ", places));
        Assert.Equal((3, 14), (places[^1].First, RaceTestFixture.View.LeaderLap));
        // The car on screen must not stop at the finish line, so a moment later it has begun another lap.
        Assert.InRange(RaceTestFixture.View.Cars[0].LapProgress, .01f, .2f);
    }

    [Fact]
    public void The_recorded_first_race_stays_on_the_road_of_its_circuit()
    {
        var recordedRace = SessionTutorialInstance.ReadFirstRace();
        var race = new HeadlessRace(
            RaceBalancingValues.CreateSimulationConfig(
                new RaceDefinition((VLTShared.Circuit.ECircuit)recordedRace.Circuit, recordedRace.Layout)),
            new TeamGenerator(1).Create(new()), 1);
        // The race is created only for its circuit scene. Its gates come from the circuit and
        // layout named in the recording, so a later change to that circuit shows up here.
        var gates = race.Race.circuitScene.GetTrackPath().data.gates;
        foreach (var carPath in recordedRace.Stages.SelectMany(stage => stage.Cars))
            for (var i = 0; i < carPath.X.Length; i++)
            {
                // A mark holds from its point until a later one names another path. With marks at
                // points 0 and 50, point 30 still follows the first. Marks without a path are
                // passed over, and a car needs a path from point 0 on. Points away from the main
                // track, as at a pit stop, aren't compared with its gates.
                if (carPath.Marks.FindLast(change => change.Point <= i && change.Path != null)!.Path
                    != (int)VLTShared.PathController.PathType.Track)
                    continue;
                // The recording has no height here, so the gate's own height is used and only the
                // ground distance counts. It is measured to the nearest gate and not to the line
                // between gates, which is why the limit is wider than the one for the cars on
                // screen.
                var distanceFromRoad = gates.Min(gate =>
                    (gate.position - new SimVector3(carPath.X[i], gate.position.y, carPath.Z[i])).magnitude);
                Assert.True(distanceFromRoad < 40,
                    $"A car drives {distanceFromRoad:0} m beside the road. When the circuit has changed, the film is made anew: ./sim tutorial film");
            }
    }

    [Fact]
    public void Tyres_and_skill_decide_the_grid_of_a_tutorial_race()
    {
        var content = new GameContent();
        var rivalTeams = Json
            .ReadFile<List<TutorialSimTeamData>>(ContentFolder.Path("titledata", "TutorialSimTeams.json"))
            .Take(TutorialRaceSetup.OpponentTeamCount);
        (string Id, TeamRaceStats Stats)[] teams =
            [.. rivalTeams.Select((team, i) => ($"{i}", TutorialRaceSetup.GetOpponentTeamPerformance(content, team)))];

        // The callback gives a car's bonus. With 0 for all of them, the order rests on the teams'
        // own values, and the list must come back already sorted by power with places 1 to 18.
        var gridWithoutTyreBonus = TutorialRaceSetup.Qualify(teams, (_, _) => 0);
        Assert.Equal(Enumerable.Range(1, 18), gridWithoutTyreBonus.Select(car => (int)car.gridPos));
        Assert.Equal(gridWithoutTyreBonus.OrderByDescending(car => car.QPower), gridWithoutTyreBonus);
        // Each team brings two cars, so 18 different drivers mean that no driver appears twice
        // among the opponents.
        Assert.Equal(18,
            teams.SelectMany(team => new[] { team.Stats.Car1Stats.DriverId, team.Stats.Car2Stats.DriverId }).Distinct()
                .Count());

        var slowestCar = gridWithoutTyreBonus[^1];
        // The callback counts a team's cars from 0, while carID counts from 1, so the car with
        // carID 2 is asked for as 1. A bonus of 200 for the slowest car alone must bring it from
        // the last place to the first.
        var gridWithTyreBonus = TutorialRaceSetup.Qualify(teams,
            (id, car) => id == slowestCar.playfabID && car == slowestCar.carID - 1 ? 200 : 0);
        Assert.Equal((slowestCar.playfabID, slowestCar.carID),
            (gridWithTyreBonus[0].playfabID, gridWithTyreBonus[0].carID));
    }

    [Fact]
    public void In_the_first_guided_race_the_crew_has_changed_one_cars_tyres_before_the_other_is_called_in()
    {
        using var run = new RaceTestFixture(hasTutorial: true);
        StartFirstGuidedRace(run);
        run.CurrentScreen<CircuitOverviewScreen>();
        RaceTestFixture.Game.stateManager.OnContinueButton();
        run.CurrentScreen<TyreSelectScreen>();
        RaceTestFixture.Game.stateManager.OnContinueButton();
        run.RunUntil(() => RaceTestFixture.Game.stateManager.IsInState(EGameState.TutorialLocalSimRaceState));
        var tutorial = RaceTestFixture.Game.tutorialManager;
        // This makes the lesson about pit stops the next one. The unchecked cast lets an ID
        // outside the range of int wrap around instead of causing an error.
        tutorial.SetNextTutorial(unchecked((int)RadioMessagesManager.tutorialStepId));

        // The holder, its screen and the question may each be missing at first, so the wait treats
        // a null at any level as not yet asked.
        TutorialDilemma? question = null;
        run.RunUntil(() => (question = tutorial.tutorialHolder?.GetCurrentScreen()?.openQuestion) != null);
        Assert.Equal(TutorialDilemma.SessionDilemma.Driver2TyresLow, question!.dilemmaType);
        question.OnTutorialDilemmaCompleted();
        // The race goes on while the player reads for the first time what he can do at a pit stop.
        var readingEnd = Clock.Time + 6;
        run.RunUntil(() => Clock.Time >= readingEnd);
        // Click reports whether the button could be pressed. The assertion fails if the pit panel
        // of the second car isn't ready by now.
        Assert.True(((SessionHUD)UIManager.instance.currentScreen!).sessionDriverWidgets[1].pitWidget.confirmPitButton
            .Click());
        run.RunUntil(() => tutorial.currentTutorial != null);
        // The next lesson opens only after the second car's stop has been counted. The first car
        // must still have none, so the two stops can't fall together.
        Assert.Equal([0, 1], RaceTestFixture.View.GetPlayersCars().Select(car => car.PitStopCount));
    }

    [Fact]
    public void A_tutorial_race_is_paused_while_the_player_reads()
    {
        using var run = new RaceTestFixture(hasTutorial: true);
        StartRaceOnRainTyres(run);
        Assert.Equal(-1, RaceTestFixture.Game.localSimManager.weatherCurve);
        // Twenty different names are the 18 opponents and the player's two drivers.
        Assert.Equal(20, RaceTestFixture.View.Cars.Select(car => car.LastName).Distinct().Count());
        // The fuel use that the player is shown must match the simulation's own rate for the same
        // car and engine mode, or his choice of a mode would rest on wrong numbers.
        Assert.All(RaceTestFixture.View.GetPlayersCars(), car => Assert.Equal(
            RaceTestFixture.SimulatedRace.vehicleManager.GetVehicle(car.Number)!.performance.fuel.GetFuelBurnRate(
                car.EngineMode), car.DriverOrderReceiver!.GetFuelPerLap(car.EngineMode), .001f));

        var tutorial = RaceTestFixture.Game.tutorialManager;
        tutorial.SetNextTutorial(23);
        // If no text opened, the race would not be paused and the comparison below would say
        // nothing about pausing.
        Assert.True(tutorial.TryShowTutorial());
        var progress = RaceTestFixture.SimulatedRace.vehicleManager.vehicles[0].distanceCovered;
        for (var frame = 0; frame < 30; frame++) run.RunFrame();
        Assert.Equal(progress, RaceTestFixture.SimulatedRace.vehicleManager.vehicles[0].distanceCovered);

        // The race goes on where it was paused, and doesn't catch up.
        tutorial.SetNextTutorial(1);
        tutorial.currentTutorial!.Hide();
        // The pause ends some frames after the text is hidden. One more frame then lets the race
        // move, and the distance gained must stay within 60 rather than include the time spent
        // reading.
        run.RunUntil(() => !tutorial.isRacePaused, 60);
        run.RunFrame();
        Assert.InRange(RaceTestFixture.SimulatedRace.vehicleManager.vehicles[0].distanceCovered - progress, 0, 60);
    }

    [Fact]
    public void A_car_on_rain_tyres_can_be_called_in_before_the_tutorial_explains_pit_stops()
    {
        using var run = new RaceTestFixture(hasTutorial: true);
        StartRaceOnRainTyres(run);
        RaceTestFixture.Game.tutorialManager.SetNextTutorial(unchecked((int)RadioMessagesManager.tutorialStepId));
        for (var frame = 0; frame < 5; frame++) run.RunFrame();
        var rainTyreCar = RaceTestFixture.View.GetPlayersCars().First();
        Assert.Equal(global::TyreSet.Compound.Wet, rainTyreCar.Tyres);
        // The tyres are still at least half good, so the button can't be usable merely because
        // they are worn. The rain tyres are what allow the stop.
        Assert.InRange(rainTyreCar.TyreCondition, .5f, 1);
        var hud = (SessionHUD)UIManager.instance.currentScreen!;
        Assert.True(hud.sessionDriverWidgets[0].driverActions.pitStrategyButton.Interactable);
    }

    [Fact]
    public void The_tutorial_does_not_explain_pit_stops_when_the_car_can_no_longer_stop()
    {
        using var run = new RaceTestFixture(hasTutorial: true);
        StartRaceOnRainTyres(run);
        var cars = ((SessionHUD)UIManager.instance.currentScreen!).sessionDriverWidgets;
        // While the panel for a pit stop is open, no driver asks for fresh tyres.
        run.RunUntil(() => cars[1].driverActions.pitStrategyButton.Click());
        // All laps but one are complete, so the car is on its last lap. In a race of 10 laps, that
        // is after 9.
        run.RunUntil(() => cars[0].vehicle!.CompletedLaps == RaceTestFixture.View.LapCount - 1);
        // The first car's tyres are nearly used up, which would otherwise be a reason to ask for a
        // stop. The missing lesson is thus due to the lap and not to good tyres.
        Assert.Equal(0, cars[0].vehicle!.TyreCondition, .1f);

        var tutorial = RaceTestFixture.Game.tutorialManager;
        tutorial.SetNextTutorial(unchecked((int)RadioMessagesManager.tutorialStepId));
        for (var frame = 0; frame < 60; frame++) run.RunFrame();
        Assert.Null(tutorial.currentTutorial);
    }

    [Fact]
    public void A_driver_who_asks_for_a_pit_stop_gets_an_answer_and_the_result_counts_only_once()
    {
        using var run = new RaceTestFixture(hasTutorial: true);
        StartRaceOnRainTyres(run);
        RaceTestFixture.Game.tutorialManager.SetNextTutorial(1);
        // Counts the frames in which a question is open and starts again after each answer. The
        // answer comes in the eleventh such frame, which leaves the screen time to settle.
        var waitingFrames = 0;
        var hasLostConnection = false;
        run.RunUntil(() =>
        {
            var tutorialScreen = RaceTestFixture.Game.tutorialManager.tutorialHolder?.GetCurrentScreen();
            if (tutorialScreen?.openQuestion is { } question && ++waitingFrames > 10)
            {
                // The connection is cut only at the first question. The call runs frames of its
                // own inside this condition, and the question is still open when it returns.
                if (!hasLostConnection) AssertOnlyAnswerCanBePressed(question);
                hasLostConnection = true;
                Assert.True(World.Current.CanClick(question.buttonMask.fakeButton.Node));
                question.OnTutorialDilemmaCompleted();
                waitingFrames = 0;
            }
            return RaceTestFixture.Game.stateManager.IsInState(EGameState.TutorialLocalSimPostRaceState);
        }, 60_000);
        // If no driver had asked, the loop would have ended without checking a button. This makes
        // such a race fail the test.
        Assert.True(hasLostConnection);
        AssertResultIsThatOfTheRace();
        AssertSecondReportDoesNotCount();

        // The race is paused until the player answers. Nothing may cover the button for his answer, and no other
        // button may work, not even in the frame in which the message about a lost connection closes.
        void AssertOnlyAnswerCanBePressed(TutorialDilemma question)
        {
            Services.Current.IsOnline = false;
            run.RunUntil(() => UIManager.instance.dialogBoxManager.openDialogs.Count > 0);
            run.RunFrame();
            // While the message about the connection is open, it must cover even the answer
            // button.
            Assert.False(World.Current.CanClick(question.buttonMask.fakeButton.Node));
            Services.Current.IsOnline = true;
            run.RunUntil(() => UIManager.instance.dialogBoxManager.openDialogs.Count == 0);
            var standings = ((SessionHUD)UIManager.instance.currentScreen!).driverStandingsWidget;
            // No frame may be run between the wait and this check, because it is about the very
            // frame in which the last dialog has gone.
            Assert.False(World.Current.CanClick(standings.driverEntry[0].followButton.Node));
        }

        void AssertResultIsThatOfTheRace()
        {
            // The places are read from the finished race on screen, in the order of the cars, so
            // the first belongs to D1P and the second to D2P.
            var places = RaceTestFixture.View.Cars.Where(car => car.IsPlayerCar).Select(car => car.Position).ToArray();
            var hasReceivedRaceResults = false;
            PostRaceRewards.WaitForRaceResults(() => hasReceivedRaceResults = true,
                () => Assert.Fail("The race was not judged."));
            run.RunUntil(() => hasReceivedRaceResults);
            var rewards = PostRaceRewards.GetPostRaceRewards()!;
            Assert.Equal((places[0], places[1]), (rewards.D1P, rewards.D2P));
        }

        void AssertSecondReportDoesNotCount()
        {
            // The same result is reported again, then the server is asked for its state. The reply
            // arrives through a callback, so frames must run until it is there. HasResult would
            // mean that the second report was taken as a new race.
            PostRaceRewards.SendTutorialSimRaceResults();
            PostRaceResultState? state = null;
            BackendClient.Send(server => server.PostRace_GetResultState(), reply => state = reply);
            run.RunUntil(() => state != null);
            Assert.NotEqual((int)RaceResultState.HasResult, state!.State);
        }
    }

    /// <summary>Starts the first guided race with one of the player's cars on tyres for heavy rain.</summary>
    private static void StartRaceOnRainTyres(RaceTestFixture run)
    {
        StartFirstGuidedRace(run);
        run.CurrentScreen<CircuitOverviewScreen>();
        RaceTestFixture.Game.stateManager.OnContinueButton();
        // Only the first car gets these tyres, and it must happen before the screen is left. The
        // second car keeps the tyres that the screen proposes.
        run.CurrentScreen<TyreSelectScreen>().driverTyreWidgets[0].SetTyre(global::TyreSet.Compound.Wet);
        RaceTestFixture.Game.stateManager.OnContinueButton();
        run.RunUntil(() => RaceTestFixture.Game.stateManager.IsInState(EGameState.TutorialLocalSimRaceState));
    }

    /// <summary>Joins the tutorial championship and opens the weekend of its first race.</summary>
    private static void StartFirstGuidedRace(RaceTestFixture run)
    {
        var hasJoinedChampionship = false;
        RaceTestFixture.Game.player.playerChampionshipData.JoinChampionship(
            RaceTestFixture.Game.seriesManager.GetChampionship(ChampionshipData.TutorialChampionshipID),
            () => hasJoinedChampionship = true);
        // Joining is confirmed through a callback. The race is opened only afterwards, because it
        // belongs to the championship that the player has to be in.
        run.RunUntil(() => hasJoinedChampionship);
        ClickScriptRunner.StartTutorialRace(TutorialManager.RACE_1);
    }
}
