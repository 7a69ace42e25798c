using VLTShared;

namespace Tests;

public class DrivingTests
{
    [Fact]
    public void A_lone_car_drives_even_laps_and_keeps_to_the_road()
    {
        using var race = new TestRace(new RaceSetup(Circuit.ECircuit.Tondela) { Laps = 12 });
        var car = race.Car(0);
        foreach (var stint in car.strategy.pitPlan.stints) stint.lapToPitOn = AIPitPlan.kNever;
        race.Race.DriveAlone(car);
        race.Race.StepSingly();

        var widest = 0f;
        race.RunUntil(() =>
        {
            if (car.distanceCovered > 500) widest = Math.Max(widest, Math.Abs(car.pathController.GetCurrentPath().pathSpace));
            return car.timer.lap == 3;
        });

        Assert.InRange(widest, 0, 0.2f);
        Assert.InRange(car.timer.lapData[2].time - car.timer.lapData[1].time, -2.5f, 2.5f);
        Assert.All(car.timer.lapData, lap => Assert.Equal(lap.time, lap.sector[^1]));
    }

    [Fact]
    public void A_car_knows_who_is_before_and_behind_it_also_across_the_line()
    {
        using var race = new TestRace();
        race.RunUntil(() => race.Session.GetLeader()!.timer.lap == 1 && race.Cars.ToArray().Count(car => car.timer.lap == 0) <= 10);

        const float surelyNear = 120;
        var length = race.Session.circuit.GetTrackPath().data.length;
        var cars = race.Cars.ToArray().Where(car => car.pathController.currentPathType == PathController.PathType.Track).ToArray();
        foreach (var car in cars)
        {
            car.pathController.FindNearbyObstacles();
            var others = cars.Where(other => other != car)
                .Select(other => (Car: other, Metres: MathF.IEEERemainder(PlaceOf(other) - PlaceOf(car), length))).ToArray();
            if (others.Where(other => other.Metres is >= 0 and < surelyNear).OrderBy(other => other.Metres).FirstOrDefault().Car is { } carAhead)
                Assert.Same(carAhead, car.pathController.vehicleAheadOnPath);
            if (others.Where(other => other.Metres is < 0 and > -surelyNear).OrderBy(other => -other.Metres).FirstOrDefault().Car is { } carBehind)
                Assert.Same(carBehind, car.pathController.vehicleBehindOnPath);
        }

        static float PlaceOf(RacingVehicle car) => car.pathController.racingLinePosition.pathDistance;
    }

    [Fact]
    public void A_car_whose_number_is_not_its_place_in_the_field_is_refused()
    {
        using var race = new TestRace();
        Assert.Throws<ArgumentException>(() => race.Race.Race.vehicleManager.CreateVehicleForDriver(3, 0, race.Car(0).driver));
    }

    [Fact]
    public void A_host_only_moves_forward_and_runs_nothing_before_the_start()
    {
        var lines = new List<string>();
        using var _ = new SimContext(1).Enter();
        var host = new TutorialSimulation();
        host.Create((_, line) => lines.Add(line));
        host.UpdateSimulation(1);
        Assert.Equal(SimulationState.BootUp, host.state);

        host.SetupDesignData(SimContent.CreateConfig(new RaceSetup(Circuit.ECircuit.Tondela)));
        host.SetupSimulationConfig(new TeamGenerator(1).Create(new()),
            teams => host.qualifyingManager.GenerateQualifyingResults(teams.qualifyingResults));
        host.StartRace();
        host.StartRace();
        Assert.Contains("Trying to set match state from Race to Race", lines[^1]);
    }

    [Fact]
    public void A_race_without_a_circuit_is_refused_with_the_reason()
    {
        var design = SimContent.CreateConfig(new RaceSetup(Circuit.ECircuit.Tondela));
        design.simulationDesignData.trackData = null;
        var error = Assert.Throws<InvalidDataException>(() => new HeadlessRace(design, new TeamGenerator(1).Create(new()), 1));
        Assert.Contains("no circuit data", error.Message);
    }

    [Theory]
    [InlineData(2, new[] { false, false, false, true, true })]    // a danger beside the car also blocks everything beyond it
    [InlineData(3, new[] { false, false, false, true, false })]    // if the car itself is on the dangerous part of the road, only this part is blocked
    public void Danger_blocks_the_road_beyond_it(int ownSlot, bool[] masked)
    {
        using var race = new TestRace();
        var steering = race.Car(0).steeringManager;
        race.Car(0).pathController.GetCurrentPath().pathSpace = SteeringContextMap.slotPositionPathSpace[ownSlot];
        steering.PrepareContextMapsForUpdate();
        steering.dangerMap.SetSlotValue(3, 0.8f);
        steering.CalculateDangerMasks();
        steering.interestMap.WritePathWideSlots(0, 1);
        steering.CalculateSteeringMap();
        Assert.Equal(masked, Enumerable.Range(0, 5).Select(slot => steering.steeringMap.GetSlotValue(slot) == 0));
    }

    [Fact]
    public void A_virtual_safety_car_brings_a_stop_that_is_due_forward_once()
    {
        using var race = new TestRace(new RaceSetup(Circuit.ECircuit.Tondela) { Laps = 12 });
        race.Session.SetDesiredFlag(SessionManager.Flag.VirtualSafetyCar);
        var car = race.Car(0);
        var plan = new AIPitPlan();
        plan.Start(car);
        plan.stints.Clear();
        plan.stints.AddRange([Stint(4), Stint(8), Stint(AIPitPlan.kNever)]);

        Assert.Equal([false, false, true], Enumerable.Range(0, 3).Select(_ => plan.IsReadyToPit()));
        plan.MoveToNextStint();
        Assert.Equal([false, false, false, true], Enumerable.Range(0, 4).Select(_ => plan.IsReadyToPit()));

        // But a stop for rain tyres isn't brought forward while the road is still dry.
        plan.Start(car);
        plan.stints.Clear();
        plan.stints.AddRange([Stint(4), new() { tyre = car.strategy.GetNewTyre(SessionStrategy.TyreOption.Wets), lapToPitOn = AIPitPlan.kNever }]);
        Assert.Equal([false, false, false, true], Enumerable.Range(0, 4).Select(_ => plan.IsReadyToPit()));

        AIPitPlan.Stint Stint(int lap) => new() { tyre = car.setup.tyreSet, lapToPitOn = lap };
    }

    /// <summary>Uses a circuit with corners that are slower than the speed limit.</summary>
    [Fact]
    public void A_virtual_safety_car_makes_no_lap_faster()
    {
        Assert.InRange(ThirdLap(isLimited: true), ThirdLap(isLimited: false) + 1, 120);

        static float ThirdLap(bool isLimited)
        {
            using var race = new TestRace(new RaceSetup(Circuit.ECircuit.Rome) { Laps = 12 }, seed: 1);
            race.RunUntil(() => race.Session.lap == 2);
            if (isLimited) race.Session.SetDesiredFlag(SessionManager.Flag.VirtualSafetyCar);
            race.RunUntil(() => race.Cars.ToArray().All(car => car.timer.lap >= 3 || car.behaviourManager.isOutOfRace));
            return race.Cars.ToArray().Where(car => car.timer.lap >= 3 && car.timer.stops == 0).Average(car => car.timer.lapData[2].time);
        }
    }

    [Fact]
    public void Whoever_starts_well_is_further_ahead_after_a_lap()
    {
        // Adds up the places of five races, because in a single race other cars may be in the way.
        Assert.InRange(PlacesAfterALap(starts: 130), 5, PlacesAfterALap(starts: 30) - 10);

        static int PlacesAfterALap(int starts) => Enumerable.Range(1, 5).Sum(seed =>
        {
            using var race = new TestRace(seed: seed, edit: (team, stats) => stats.Driver1Stats!.RS = team == 5 ? starts : 80);
            var car = race.Car(10);
            race.RunUntil(() => car.timer.lap == 1);
            return car.standingsPosition;
        });
    }

    [Fact]
    public void Whoever_stops_on_the_first_lap_races_on_the_second()
    {
        using var race = new TestRace(players: 1);
        var car = race.Car(0);
        race.RunUntil(() => car.timer.hasCrossedStartLine);
        car.strategy.OrderPit(true, SessionStrategy.TyreOption.First, false, false, 0);
        race.RunUntil(() => car.timer.stops == 1 && !car.pathState.IsInPitlaneArea());
        Assert.Equal(1, car.timer.lap);
        Assert.NotEqual(AIBehaviourStateManager.Behaviour.RaceStart, car.behaviourManager.currentBehaviourType);
    }

    [Fact]
    public void A_dry_race_on_tyres_that_last_needs_no_stop()
    {
        using var race = new TestRace(new RaceSetup(Circuit.ECircuit.Tondela) { RuleSet = "Early" });
        foreach (var option in new[] { SessionStrategy.TyreOption.First, SessionStrategy.TyreOption.Second, SessionStrategy.TyreOption.Third })
            DesignDataManager.GetTyrePerformanceData(option).highPerformanceLapCount = 30;
        foreach (var car in race.Cars)
        {
            var plan = new AIPitPlan();
            plan.Start(car);
            Assert.Single(plan.stints);
        }
    }

    [Fact]
    public void Rivals_of_the_first_tiers_use_their_tyres_for_as_many_laps_as_they_last()
    {
        using var race = new TestRace(new RaceSetup(Circuit.ECircuit.Yokohama, 1, RaceSessionLength.Short) { RuleSet = "Early" }, traits: "[]",
            edit: (_, team) => team.Driver1Stats!.SM = team.Driver2Stats!.SM = 35);
        foreach (var option in new[] { SessionStrategy.TyreOption.First, SessionStrategy.TyreOption.Second, SessionStrategy.TyreOption.Third })
            foreach (var car in race.Cars)
                Assert.Equal(DesignDataManager.GetTyrePerformanceData(option).lapCount, car.strategy.pitPlan.GetLapsUntilTyreCliff(0, car.strategy.GetNewTyre(option)));
    }
}
