/*
 * Drives simulated races and checks what cars, drivers and strategies do in them. Most tests
 * create a TestRace, change a car, a flag or a team's values, and let RunUntil advance the race
 * until a condition holds; then they read timers, positions or behaviour. A few skip the driving
 * and call a pit plan, a steering map or the simulation host directly. Whatever is to influence a
 * race has to be set before the RunUntil call that should show it.
 */
using VLTShared;

namespace Tests;

public class DrivingTests
{
    [Fact]
    public void A_car_that_is_alone_drives_regular_laps_and_stays_on_the_racing_line()
    {
        using var race = new TestRace(new RaceDefinition(Circuit.ECircuit.Tondela) { Laps = 12 });
        var car = race.Car(0);
        // Moves every planned stop to a lap that never comes, as a visit to the pits would spoil
        // both the lap times and the distance from the racing line.
        foreach (var stint in car.strategy.pitPlan.stints) stint.lapToPitOn = AIPitPlan.kLapNeverReached;
        race.Race.LetOnlyThisCarDrive(car);
        race.Race.UseOneStepPerFrame();

        var maxRacingLineOffset = 0f;
        // The condition also does the measuring: it records the largest offset each time it is
        // evaluated.
        race.RunUntil(() =>
        {
            // The car starts from a grid place beside the racing line, so the first 500 metres
            // don't count.
            if (car.distanceCovered > 500)
                maxRacingLineOffset = Math.Max(maxRacingLineOffset,
                    Math.Abs(car.pathController.GetCurrentPath().pathSpace));
            return car.timer.lap == 3;
        });

        Assert.InRange(maxRacingLineOffset, 0, 0.2f);
        // Compares the second and third laps. The first one, at index 0, includes the standing
        // start and would be slower.
        Assert.InRange(car.timer.lapData[2].time - car.timer.lapData[1].time, -2.5f, 2.5f);
        // Sector times count from the start of the lap, so the last one equals the lap time.
        Assert.All(car.timer.lapData, lap => Assert.Equal(lap.time, lap.sector[^1]));
    }

    [Fact]
    public void A_car_knows_which_cars_are_ahead_and_behind_even_across_the_start_line()
    {
        using var race = new TestRace();
        // Stops while the field is spread across the start line: the leader has begun lap 1, and
        // up to ten cars are still on lap 0.
        race.RunUntil(() =>
            race.Session.GetLeader()!.timer.lap == 1 && race.Cars.ToArray().Count(car => car.timer.lap == 0) <= 10);

        const float nearDistance = 120;
        var length = race.Session.circuit.GetTrackPath().data.length;
        // Cars in the pit lane are on another path, so their distances can't be compared with
        // those on the track.
        var cars = race.Cars.ToArray().Where(car => car.pathController.currentPathType == PathController.PathType.Track)
            .ToArray();
        foreach (var car in cars)
        {
            // Refreshes the neighbours the car knows, so that they belong to the positions
            // compared below.
            car.pathController.FindNearbyObstacles();
            // The remainder turns the difference into the shorter way round, positive ahead and
            // negative behind. On a lap of 4000 metres, a car at 50 seen from 3950 gives -3900,
            // which becomes 100 ahead.
            var otherCars = cars.Where(other => other != car)
                .Select(other => (Car: other,
                    Metres: MathF.IEEERemainder(GetTrackPosition(other) - GetTrackPosition(car), length))).ToArray();
            // Without a car in range, FirstOrDefault returns a tuple whose Car is null. The
            // pattern then fails and nothing is asserted.
            if (otherCars.Where(other => other.Metres is >= 0 and < nearDistance).OrderBy(other => other.Metres)
                    .FirstOrDefault().Car is { } carAhead)
                Assert.Same(carAhead, car.pathController.vehicleAheadOnPath);
            if (otherCars.Where(other => other.Metres is < 0 and > -nearDistance).OrderBy(other => -other.Metres)
                    .FirstOrDefault().Car is { } carBehind)
                Assert.Same(carBehind, car.pathController.vehicleBehindOnPath);
        }

        static float GetTrackPosition(RacingVehicle car) => car.pathController.racingLinePosition.pathDistance;
    }

    [Fact]
    public void A_car_whose_ID_does_not_match_its_place_in_the_list_is_rejected()
    {
        using var race = new TestRace();
        Assert.Throws<ArgumentException>(() =>
            race.Race.Race.vehicleManager.CreateVehicleForDriver(3, 0, race.Car(0).driver));
    }

    [Fact]
    public void A_race_simulation_does_nothing_before_its_setup_and_never_returns_to_an_earlier_state()
    {
        var logLines = new List<string>();
        using var _ = new SimContext(1).Enter();
        var host = new TutorialSimulation();
        host.Create((_, line) => logLines.Add(line));
        // Nothing has been set up yet, so this update must leave the state at BootUp.
        host.UpdateSimulation(1);
        Assert.Equal(SimulationState.BootUp, host.state);

        // The design data has to be in place before the teams are configured, and both before the
        // race starts.
        host.SetupDesignData(RaceBalancingValues.CreateSimulationConfig(new RaceDefinition(Circuit.ECircuit.Tondela)));
        host.SetupSimulationConfig(new TeamGenerator(1).Create(new()),
            teams => host.qualifyingManager.GenerateQualifyingResults(teams.qualifyingResults));
        // The second call is intended: a change from Race to Race is refused with a log line and
        // not with an exception.
        host.StartRace();
        host.StartRace();
        Assert.Contains("Trying to set match state from Race to Race", logLines[^1]);
    }

    [Fact]
    public void A_race_without_a_circuit_is_refused_with_the_reason()
    {
        var design = RaceBalancingValues.CreateSimulationConfig(new RaceDefinition(Circuit.ECircuit.Tondela));
        // Everything else in the configuration stays valid, so the missing circuit is the only
        // possible reason for the refusal.
        design.simulationDesignData.trackData = null;
        var error = Assert.Throws<InvalidDataException>(() =>
            new HeadlessRace(design, new TeamGenerator(1).Create(new()), 1));
        Assert.Contains("no circuit data", error.Message);
    }

    /// <summary>
    /// The danger is in lane 3 of the lanes 0 to 4. From lane 2, lane 4 can only be reached through
    /// lane 3, so both are blocked. From lane 3, the car can leave to either side.
    /// </summary>
    [Theory]
    [InlineData(2,
        new[] { false, false, false, true, true })] // a danger beside the car also blocks everything beyond it
    [InlineData(3,
        new[]
        {
            false, false, false, true, false
        })] // if the car itself is on the dangerous part of the road, only this part is blocked
    public void A_car_does_not_cross_a_dangerous_part_of_the_road_to_reach_the_part_beyond_it(int carLaneIndex,
        bool[] areLanesBlocked)
    {
        using var race = new TestRace();
        var steering = race.Car(0).steeringManager;
        race.Car(0).pathController.GetCurrentPath().pathSpace = SteeringContextMap.slotPositionPathSpace[carLaneIndex];
        // The order matters: the maps are prepared first, then the danger is written, then the
        // masks are derived from it, and the steering map combines them with the interest.
        steering.PrepareContextMapsForUpdate();
        steering.dangerMap.SetSlotValue(3, 0.8f);
        steering.CalculateDangerMasks();
        // Gives the lanes interest, so that a 0 in the steering map comes from the danger and not
        // from a lack of interest.
        steering.interestMap.WritePathWideSlots(0, 1);
        steering.CalculateSteeringMap();
        Assert.Equal(areLanesBlocked,
            Enumerable.Range(0, 5).Select(slot => steering.steeringMap.GetSlotValue(slot) == 0));
    }

    [Fact]
    public void A_virtual_safety_car_brings_a_planned_pit_stop_forward_only_once()
    {
        using var race = new TestRace(new RaceDefinition(Circuit.ECircuit.Tondela) { Laps = 12 });
        race.Session.SetDesiredFlag(SessionManager.Flag.VirtualSafetyCar);
        var car = race.Car(0);
        var pitPlan = new AIPitPlan();
        pitPlan.Start(car);
        // Start makes a plan of its own. It is replaced by fixed stints so that the test knows the
        // planned laps.
        pitPlan.stints.Clear();
        pitPlan.stints.AddRange([Stint(4), Stint(8), Stint(AIPitPlan.kLapNeverReached)]);

        // No simulation step runs between these calls, yet the third one answers differently.
        // IsReadyToPit is therefore more than a plain query, and extra calls can change the
        // result.
        Assert.Equal([false, false, true], Enumerable.Range(0, 3).Select(_ => pitPlan.IsReadyToPit()));
        pitPlan.MoveToNextStint();
        Assert.Equal([false, false, false, true], Enumerable.Range(0, 4).Select(_ => pitPlan.IsReadyToPit()));

        // A stop for rain tyres isn't brought forward while the road is still dry.
        pitPlan.Start(car);
        pitPlan.stints.Clear();
        pitPlan.stints.AddRange([
            Stint(4),
            new()
            {
                tyre = car.strategy.GetNewTyre(SessionStrategy.TyreOption.Wets), lapToPitOn = AIPitPlan.kLapNeverReached
            }
        ]);
        Assert.Equal([false, false, false, true], Enumerable.Range(0, 4).Select(_ => pitPlan.IsReadyToPit()));

        AIPitPlan.Stint Stint(int lap) => new() { tyre = car.setup.tyreSet, lapToPitOn = lap };
    }

    /// <summary>
    /// On this circuit, cars take some corners more slowly than the speed limit of the virtual
    /// safety car. They must not drive faster there just because that limit allows it.
    /// </summary>
    [Fact]
    public void A_virtual_safety_car_never_makes_a_lap_faster()
    {
        // The lap has to be at least one second slower than without the flag, but no longer than
        // 120 seconds.
        Assert.InRange(GetThirdLapTime(hasVirtualSafetyCar: true), GetThirdLapTime(hasVirtualSafetyCar: false) + 1,
            120);

        static float GetThirdLapTime(bool hasVirtualSafetyCar)
        {
            // Both runs use the same seed, so they differ only through the flag, which is set when
            // the third lap begins.
            using var race = new TestRace(new RaceDefinition(Circuit.ECircuit.Rome) { Laps = 12 }, seed: 1);
            race.RunUntil(() => race.Session.lap == 2);
            if (hasVirtualSafetyCar) race.Session.SetDesiredFlag(SessionManager.Flag.VirtualSafetyCar);
            // Cars that are out of the race never reach lap 3, so waiting for them would not end.
            race.RunUntil(() => race.Cars.ToArray().All(car => car.timer.lap >= 3 || car.behaviourManager.isOutOfRace));
            // A pit stop would distort the average, so cars that have stopped are left out.
            return race.Cars.ToArray().Where(car => car.timer.lap >= 3 && car.timer.stops == 0)
                .Average(car => car.timer.lapData[2].time);
        }
    }

    [Fact]
    public void A_driver_who_starts_well_is_further_ahead_after_one_lap()
    {
        // Adds up the places of five races, because in a single race other cars may be in the way.
        Assert.InRange(SumPlacesAfterFirstLap(starts: 130), 5, SumPlacesAfterFirstLap(starts: 30) - 10);

        // A smaller sum is better, and 5 means first place in all five races. Both calls use the
        // seeds 1 to 5, so good and bad starts are compared in the same races.
        static int SumPlacesAfterFirstLap(int starts) => Enumerable.Range(1, 5).Sum(seed =>
        {
            // Only the first driver of team 5 gets the tested value. With two cars per team, that
            // is car 10.
            using var race = new TestRace(seed: seed,
                editTeam: (team, stats) => stats.Driver1Stats!.RS = team == 5 ? starts : 80);
            var car = race.Car(10);
            race.RunUntil(() => car.timer.lap == 1);
            return car.standingsPosition;
        });
    }

    [Fact]
    public void A_car_that_pits_on_the_first_lap_races_normally_on_the_second()
    {
        using var race = new TestRace(players: 1);
        var car = race.Car(0);
        race.RunUntil(() => car.timer.hasCrossedStartLine);
        car.strategy.OrderPitStop(true, SessionStrategy.TyreOption.First, false, false, 0);
        // Waits until the stop is counted and the car has also left the pit lane area, because its
        // behaviour there says nothing about racing.
        race.RunUntil(() => car.timer.stops == 1 && !car.pathState.IsInPitlaneArea());
        Assert.Equal(1, car.timer.lap);
        // The start behaviour has to end even for a car that spends part of its first lap in the
        // pits.
        Assert.NotEqual(AIBehaviourStateManager.Behaviour.RaceStart, car.behaviourManager.currentBehaviourType);
    }

    [Fact]
    public void A_dry_race_with_tyres_that_last_to_the_end_needs_no_pit_stop()
    {
        using var race = new TestRace(new RaceDefinition(Circuit.ECircuit.Tondela) { RuleSet = "Early" });
        // The longer tyre life has to be set before the plans are made, since Start builds the
        // stints from it.
        foreach (var option in new[]
            { SessionStrategy.TyreOption.First, SessionStrategy.TyreOption.Second, SessionStrategy.TyreOption.Third })
            DesignDataManager.GetTyrePerformanceData(option).highPerformanceLapCount = 30;
        foreach (var car in race.Cars)
        {
            var pitPlan = new AIPitPlan();
            pitPlan.Start(car);
            // One stint means no stop, because each stop begins another stint.
            Assert.Single(pitPlan.stints);
        }
    }

    [Fact]
    public void Computer_teams_of_the_first_tiers_use_their_tyres_for_as_many_laps_as_they_last()
    {
        using var race =
            new TestRace(
                new RaceDefinition(Circuit.ECircuit.Yokohama, 1, RaceSessionLength.Short) { RuleSet = "Early" },
                traits: "[]", editTeam: (_, team) => team.Driver1Stats!.SM = team.Driver2Stats!.SM = 35);
        // Checks each compound on every car: the laps until the tyres give out must equal the full
        // lapCount, with no margin taken off.
        foreach (var option in new[]
            { SessionStrategy.TyreOption.First, SessionStrategy.TyreOption.Second, SessionStrategy.TyreOption.Third })
        foreach (var car in race.Cars)
            Assert.Equal(DesignDataManager.GetTyrePerformanceData(option).lapCount,
                car.strategy.pitPlan.GetLapsUntilTyreCliff(0, car.strategy.GetNewTyre(option)));
    }
}
