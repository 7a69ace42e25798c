using Career;
using Engine;
using VLTShared;

namespace Tests;

public class TrialRaceTests
{
    [Fact]
    public void The_filmed_race_gains_a_place_with_every_order_and_ends_on_the_podium()
    {
        using var run = new RaceRun();
        Film.GoToTrial(0);
        run.RunUntil(() => UIManager.instance is { isChangingScreen: false, currentScreen: SessionHUD });
        var (film, stages) = (RaceRun.Game.tutorialManager.sessionTutorialController, SessionTutorialInstance.ReadFirstRace().Stages.Count);
        var places = new List<(int First, int Second)>();
        var last = new SimVector3[6];
        var stage = 0;
        run.RunUntil(() =>
        {
            if (UIManager.instance.currentScreen is FinishLineScreen) return true;
            if (!RaceRun.Session.isCircuitActive) return false;
            var cars = RaceRun.View.Cars;
            Assert.Equal(Enumerable.Range(1, 6), cars.Select(car => car.Position).Order());
            if (film.currentAnimationStage != stage)
            {
                stage = film.currentAnimationStage;
                places.Add((cars[0].Position, cars[1].Position));
            }
            // At full speed, a car moves eleven metres per frame, and a stage may begin a frame late. Anything more is a jump.
            for (var i = 0; i < last.Length; i++)
            {
                if (last[i] != default) Assert.True((cars[i].WorldPosition - last[i]).magnitude < 24, $"Car {i} jumps {(cars[i].WorldPosition - last[i]).magnitude:0} m in stage {stage}.");
                last[i] = cars[i].WorldPosition;
                // The recorded race is played faster than it was driven, but the speed that is shown for a car is the original one.
                Assert.InRange(cars[i].Speed, 0, 110);
                var seen = RaceRun.Game.vehicleManager.GetVehicle(i)!.visualVehicle!;
                if (seen.along != null) Assert.True(RaceRun.Session.circuit!.road!.Distance(new(seen.shownAt.X, seen.shownAt.Z), out _) < 7.5f, $"Car {i} is seen beside the road in stage {stage}.");
            }
            return false;
        });

        Assert.Equal(stages, places.Count);
        places.Add((RaceRun.View.Cars[0].Position, RaceRun.View.Cars[1].Position));
        // The player's first car gains places in the stages about the standings, the driving style and the pit stop, and his second
        // car in the next one. The stage about the engine mode isn't checked, because other cars overtake the first car at its end.
        Assert.All([1, 2, 4], act => Assert.True(places[act + 1].First < places[act].First, string.Join(", ", places)));
        Assert.True(places[6].Second < places[5].Second, string.Join(", ", places));
        Assert.Equal((3, 14), (places[^1].First, RaceRun.View.Lap));
        // The car on screen drives on after the finish line.
        Assert.InRange(RaceRun.View.Cars[0].LapProgress, .01f, .2f);
    }

    [Fact]
    public void The_film_lies_on_the_road_of_its_circuit()
    {
        var film = SessionTutorialInstance.ReadFirstRace();
        var race = new HeadlessRace(SimContent.CreateConfig(new RaceSetup((VLTShared.Circuit.ECircuit)film.Circuit, film.Layout)), new TeamGenerator(1).Create(new()), 1);
        var gates = race.Race.circuitScene.GetTrackPath().data.gates;
        foreach (var way in film.Stages.SelectMany(stage => stage.Cars))
            for (var i = 0; i < way.X.Length; i++)
            {
                if (way.Marks.FindLast(mark => mark.Point <= i && mark.Path != null)!.Path != (int)VLTShared.PathController.PathType.Track) continue;
                var away = gates.Min(gate => (gate.position - new SimVector3(way.X[i], gate.position.y, way.Z[i])).magnitude);
                Assert.True(away < 40, $"A car drives {away:0} m beside the road. When the circuit has changed, the film is made anew: ./sim tutorial film");
            }
    }

    [Fact]
    public void Tyres_and_skill_make_the_grid_of_a_guided_race()
    {
        var content = new CareerContent();
        var rivals = Json.ReadFile<List<TutorialSimTeamData>>(ContentFolder.Path("titledata", "TutorialSimTeams.json")).Take(TrialRace.Opponents);
        (string Id, TeamRaceStats Stats)[] teams = [.. rivals.Select((team, i) => ($"{i}", TrialRace.OfOpponent(content, team)))];

        var even = TrialRace.Qualify(teams, (_, _) => 0);
        Assert.Equal(Enumerable.Range(1, 18), even.Select(car => (int)car.gridPos));
        Assert.Equal(even.OrderByDescending(car => car.QPower), even);
        Assert.Equal(18, teams.SelectMany(team => new[] { team.Stats.Car1Stats.DriverId, team.Stats.Car2Stats.DriverId }).Distinct().Count());

        var slowest = even[^1];
        var lifted = TrialRace.Qualify(teams, (id, car) => id == slowest.playfabID && car == slowest.carID - 1 ? 200 : 0);
        Assert.Equal((slowest.playfabID, slowest.carID), (lifted[0].playfabID, lifted[0].carID));
    }

    [Fact]
    public void A_guided_race_waits_for_who_reads_and_counts_once()
    {
        using var run = new RaceRun(firstSteps: true);
        var place = RaceRun.Game.player.playerChampionshipData;
        var joined = false;
        place.JoinChampionship(RaceRun.Game.seriesManager.GetChampionship(ChampionshipData.TutorialChampionship), () => joined = true);
        run.RunUntil(() => joined);
        Film.GoToTrial(TutorialManager.RACE_1);
        run.CurrentScreen<CircuitOverviewScreen>();
        RaceRun.Game.stateManager.OnContinueButton();
        run.CurrentScreen<TyreSelectScreen>().driverTyreWidgets[0].SetTyre(global::TyreSet.Compound.Wet);
        RaceRun.Game.stateManager.OnContinueButton();
        run.RunUntil(() => RaceRun.Game.stateManager.IsInState(EGameState.TutorialLocalSimRaceState));
        Assert.Equal(-1, RaceRun.Game.localSimManager.weatherCurve);
        Assert.Equal(20, RaceRun.View.Cars.Select(car => car.LastName).Distinct().Count());
        Assert.All(RaceRun.View.PlayersCars(), car => Assert.Equal(RaceRun.SimulatedRace.vehicleManager.GetVehicle(car.Number)!.performance.fuel.GetFuelBurnRate(car.EngineMode), car.Orders!.GetFuelPerLap(car.EngineMode), .001f));

        // The race is paused while a tutorial text is open, and doesn't catch up afterwards.
        var tutorial = RaceRun.Game.tutorialManager;
        tutorial.SetNextTutorial(23);
        Assert.True(tutorial.TryShowTutorial());
        var progress = RaceRun.SimulatedRace.vehicleManager.vehicles[0].distanceCovered;
        for (var frame = 0; frame < 30; frame++) run.Frame();
        Assert.Equal(progress, RaceRun.SimulatedRace.vehicleManager.vehicles[0].distanceCovered);
        tutorial.SetNextTutorial(1);
        tutorial.currentTutorial!.Hide();
        run.RunUntil(() => !tutorial.isRacePaused, 60);
        run.Frame();
        Assert.InRange(RaceRun.SimulatedRace.vehicleManager.vehicles[0].distanceCovered - progress, 0, 60);

        // Pit stops are taught later, but a car that has started on rain tyres can already be called in.
        tutorial.SetNextTutorial(unchecked((int)RadioMessagesManager.tutorialStepId));
        for (var frame = 0; frame < 5; frame++) run.Frame();
        var wet = RaceRun.View.PlayersCars().First();
        Assert.Equal((global::TyreSet.Compound.Wet, true), (wet.Tyres, ((SessionHUD)UIManager.instance.currentScreen!).sessionDriverWidgets[0].driverActions.pitStrategyButton.Interactable));
        Assert.InRange(wet.TyreCondition, .5f, 1);
        tutorial.SetNextTutorial(1);

        // When a driver with worn tyres asks for a pit stop, the race waits for the player's answer, too. Nothing may cover the button for it.
        var waiting = 0;
        run.RunUntil(() =>
        {
            if (tutorial.tutorialHolder?.GetCurrentScreen()?.openDilemma is { } question && ++waiting > 10)
            {
                Assert.True(World.Current.CanClick(question.buttonMask.fakeButton.Node));
                question.OnTutorialDilemmaCompleted();
                waiting = 0;
            }
            return RaceRun.Game.stateManager.IsInState(EGameState.TutorialLocalSimPostRaceState);
        }, 60_000);
        var own = RaceRun.View.Cars.Where(car => car.IsPlayers).Select(car => car.Position).ToArray();
        var known = false;
        PostRaceRewards.WaitForRaceResults(() => known = true, () => Assert.Fail("The race was not judged."));
        run.RunUntil(() => known);
        Assert.Equal((own[0], own[1]), (PostRaceRewards.GetPostRaceRewards()!.D1P, PostRaceRewards.GetPostRaceRewards()!.D2P));

        // Sending the same result again doesn't count as a second race.
        PostRaceRewards.SendTutorialSimRaceResults();
        PostRaceResultState? state = null;
        BackendCalls.Send(server => server.PostRace_GetResultState(), reply => state = reply);
        run.RunUntil(() => state != null);
        Assert.NotEqual((int)RaceResultState.HasResult, state!.State);
    }
}
