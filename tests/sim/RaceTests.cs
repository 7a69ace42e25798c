/*
 * Runs complete races and checks rules that must hold at any time or at the finish: repeatable
 * results, correct places, continuous movement, growing distances and little memory use. Most
 * tests step through the race themselves and compare the cars before and after a frame. Where a
 * check depends on single simulation steps, UseOneStepPerFrame is called before the first frame,
 * because otherwise several steps could hide behind one frame.
 */
using VLTShared;
using PathType = VLTShared.PathController.PathType;

namespace Tests;

public class RaceTests
{
    [Fact]
    public void A_seed_gives_the_same_race_on_any_thread()
    {
        var races = new string[4];
        // Races 0 and 1 get seed 0, races 2 and 3 get seed 1. Each iteration writes only to its
        // own element, so no lock is needed.
        Parallel.For(0, races.Length, i =>
        {
            var race = new HeadlessRace(new RaceDefinition(Circuit.ECircuit.Guildford) { Laps = 5 },
                new TeamGeneratorOptions(), seed: i / 2);
            race.RunToEnd();
            // The format R keeps the full precision of the times, so even the smallest deviation
            // between two threads shows up.
            races[i] = string.Join(' ', race.Session.standings.Select(car => $"{car.id}:{car.timer.sessionTime:R}"));
        });
        Assert.Equal(races[0], races[1]);
        Assert.Equal(races[2], races[3]);
        Assert.NotEqual(races[0], races[2]);
    }

    [Theory]
    [InlineData("Standard", 0)]
    [InlineData("Refuelling", 6)]
    [InlineData("Elimination", -1)]
    [InlineData("TwoTeams", 3)]
    [InlineData("Electric", 4)]
    public void Every_race_ends_by_itself_and_its_result_matches_the_order_at_the_finish_line(string ruleSet,
        int weather)
    {
        var race = new HeadlessRace(
            new RaceDefinition(Circuit.ECircuit.Monaco) { RuleSet = ruleSet, WeatherCurve = weather },
            new TeamGeneratorOptions(), seed: 7);
        var cars = race.Race.vehicleManager.vehicles.ToArray();
        // Indexed by car ID. A time of 0 means that the car hasn't finished yet, so only its first
        // frame after the flag is recorded.
        var finishTimes = new float[cars.Length];
        race.RunToEnd(() =>
        {
            foreach (var car in cars)
                if (finishTimes[car.id] == 0 && car.timer.hasSeenChequeredFlag)
                    finishTimes[car.id] = race.Seconds;
        });

        // The result must follow from what can be seen at the finish line: laps, and the order of arrival.
        var results = race.BuildResults().Results;
        // Puts the two cars of each team next to each other, so the index equals the car ID: car 5
        // is the second car of team 2.
        var places = results.SelectMany(team => new[] { team.D1Pos, team.D2Pos }).ToArray();
        Assert.Equal(Enumerable.Range(1, 20), places.Order());
        // Tuples are compared item by item. More laps give a smaller first value, so -5 comes
        // before -4, and the time decides between equal laps. Cars that are out get 1 and
        // therefore come last.
        var order = cars.OrderBy(car => places[car.id]).Select(car =>
            car.behaviourManager.isOutOfRace ? (1, 0) : (-car.timer.lap, finishTimes[car.id])).ToArray();
        Assert.Equal(order.Order(), order);
        // Compares the lap times, not the cars, because several cars may have driven the same fastest time.
        var fastestCar = cars.Single(car => results[car.id / 2].FL == car.id % 2 + 1);
        // FL is 1 or 2 for the team's first or second car, so car 5 is matched if results[2].FL is
        // 2. Single also demands that exactly one car in the field is marked.
        Assert.Equal(cars.SelectMany(car => car.timer.lapData).Min(lap => lap.time),
            fastestCar.timer.lapData.Min(lap => lap.time));
        Assert.Empty(race.LoggedProblems);
    }

    [Fact]
    public void Of_two_cars_that_finish_in_the_same_simulation_step_the_one_ahead_gets_the_better_place()
    {
        var closeFinishCount = 0;
        // Close finishes depend on chance, so the loop tries further seeds until it has found at
        // least six pairs.
        for (var seed = 1; closeFinishCount < 6; seed++)
        {
            using var race = new TestRace(new RaceDefinition(Circuit.ECircuit.Tondela) { Laps = 1 }, seed: seed);
            race.Race.UseOneStepPerFrame();
            var cars = race.Cars.ToArray();
            var finishLine = race.Session.circuit.GetTrackPath().data.gates[0];
            var metresBeyondFinishLine = new float[cars.Length];
            var finishingPairs = new List<(RacingVehicle Ahead, RacingVehicle Behind)>();
            while (!race.Race.HasEnded)
            {
                // The array fixes which cars were still racing before the step. Evaluated later,
                // the query would leave out the very cars that finish in it.
                var racingCars = cars.Where(car => !car.timer.hasSeenChequeredFlag).ToArray();
                foreach (var car in racingCars) metresBeyondFinishLine[car.id] = GetMetresBeyondFinishLine(car);
                race.Race.RunFrame();
                // Any two of these cars have crossed the line in the same step. Only pairs whose
                // order is the same before and after the step are used below.
                var finishedCars = racingCars
                    .Where(car => car.timer.hasSeenChequeredFlag && !car.behaviourManager.isOutOfRace).ToArray();
                // A faster car may have overtaken the other one only behind the line.
                finishingPairs.AddRange(from ahead in finishedCars
                    from behind in finishedCars
                    where ahead.speed <= behind.speed
                        && metresBeyondFinishLine[ahead.id] > metresBeyondFinishLine[behind.id]
                        && GetMetresBeyondFinishLine(ahead) > GetMetresBeyondFinishLine(behind)
                    select (ahead, behind));
            }
            foreach (var (carAhead, carBehind) in finishingPairs)
                Assert.True(carAhead.standingsPosition < carBehind.standingsPosition,
                    $"Car {carAhead.id} was ahead of car {carBehind.id}.");
            closeFinishCount += finishingPairs.Count;

            // Projects the offset from the line onto the driving direction: a car 3 m short of the
            // line gives about -3, and a greater value means farther ahead.
            float GetMetresBeyondFinishLine(RacingVehicle car) =>
                SimVector3.Dot(car.transform.position - finishLine.position, finishLine.normal);
        }
    }

    [Fact]
    public void A_pit_stop_leads_through_the_pit_lane_at_its_speed_limit_and_takes_a_realistic_time()
    {
        using var race = new TestRace(players: 1, seed: 2);
        var car = race.Car(0);
        // Removes the traffic, which could otherwise slow the car or delay its stop.
        race.Race.LetOnlyThisCarDrive(car);
        race.Race.UseOneStepPerFrame();
        race.RunUntil(() => car.timer.lap == 1);
        car.strategy.OrderPitStop(true, SessionStrategy.TyreOption.Second, false, false, 0);

        var drivenPaths = new List<PathType>();
        var topSpeedInPitLane = 0f;
        // The condition also records the paths: it adds one only when it differs from the last, so
        // a path driven for many frames appears once.
        race.RunUntil(() =>
        {
            var path = car.pathController.currentPathType;
            if (drivenPaths.Count == 0 || drivenPaths[^1] != path) drivenPaths.Add(path);
            if (path == PathType.Pitlane) topSpeedInPitLane = Math.Max(topSpeedInPitLane, car.speed);
            return car.timer.stops == 1;
        });

        // The list ends with Track although recording stops at the first counted stop, which shows
        // that a stop counts only after the car has left the pit lane.
        Assert.Equal(
        [
            PathType.Track, PathType.PitlaneEntry, PathType.Pitlane, PathType.PitboxEntry, PathType.PitboxExit,
            PathType.Pitlane,
            PathType.PitlaneExit, PathType.Track
        ], drivenPaths);
        Assert.Equal(race.Session.raceRules.pitlaneSpeed, topSpeedInPitLane, 1f);
        Assert.InRange(car.timer.pitstopData[0].pitlaneTime, 12, 35);
    }

    [Fact]
    public void A_car_that_finishes_in_the_pit_lane_drives_on_from_there_without_a_jump()
    {
        using var race = new TestRace(new RaceDefinition(Circuit.ECircuit.Tondela) { Laps = 3 }, players: 10);
        race.Race.UseOneStepPerFrame();
        // Lap 2 is the last of three. Calling in all cars now makes some of them finish while they
        // are in the pit lane.
        race.RunUntil(() => race.Car(0).timer.lap == 2);
        foreach (var car in race.Cars)
            car.strategy.OrderPitStop(true, SessionStrategy.TyreOption.First, false, false, 0);

        var carsFinishedInPits = new HashSet<int>();
        var places = new SimVector3[race.Cars.Length];
        while (!race.Race.HasEnded)
        {
            // Positions are stored before the step, so the distance below is what a car moves in
            // one step. A jump to another path would exceed 12 m.
            foreach (var car in race.Cars) places[car.id] = car.transform.position;
            race.Race.RunFrame();
            foreach (var car in race.Cars)
            {
                if (car.timer.hasSeenChequeredFlag && car.pathState.IsInPitlaneArea()) carsFinishedInPits.Add(car.id);
                var distance = (car.transform.position - places[car.id]).magnitude;
                Assert.True(distance < 12, $"Car {car.id} moved {distance:0} m in a step.");
            }
        }
        // Without this, the test would also pass if no car had finished in the pits.
        Assert.NotEmpty(carsFinishedInPits);
    }

    [Fact]
    public void Each_gate_along_the_track_counts_once_even_for_cars_that_have_driven_through_the_pit_lane()
    {
        using var race = new TestRace();
        // Waits until at least 16 cars have been through the pit lane, the cars for which gates
        // could be counted twice or left out.
        race.RunUntil(() => race.Cars.ToArray().Count(car => car.timer.stops > 0) > 15);
        var gates = race.Session.circuit.GetTrackPath().data.gateCount;
        foreach (var car in race.Cars)
        {
            if (car.pathController.currentPathType != PathType.Track || car.behaviourManager.isOutOfRace) continue;
            // With 300 gates per lap, a car in lap 2 that has passed gate 40 must have counted
            // 640.
            Assert.Equal(car.timer.lap * gates + car.pathController.GetPreviousGate()!.id,
                car.timer.sessionDistanceTraveled);
        }
    }

    /// <param name="seed">With seed 14, a car turns into its pit box and moves back a little as it does so.</param>
    [Theory]
    [InlineData(1)]
    [InlineData(14)]
    public void The_distance_raced_never_falls(int seed)
    {
        using var race = new TestRace(seed: seed);
        race.Race.UseOneStepPerFrame();
        var distances = new float[race.Cars.Length];
        while (!race.Race.HasEnded)
        {
            race.Race.RunFrame();
            foreach (var car in race.Cars)
            {
                var distance = car.pathController.GetRaceDistanceUsingGates();
                // Standing still is allowed, since a car in its pit box makes no progress, but no
                // step may reduce the distance.
                Assert.True(distance >= distances[car.id],
                    $"Car {car.id} fell from {distances[car.id]:0} to {distance:0} m in lap {car.timer.lap}.");
                distances[car.id] = distance;
            }
        }
    }

    [Fact]
    public void A_running_race_allocates_hardly_any_memory()
    {
        using var race = new TestRace();
        // Lets the race run for more than a lap first, so that memory allocated once at the start
        // isn't measured.
        race.RunUntil(() => race.Car(0).timer.lap == 1 && race.Car(0).pathController.GetPreviousGate()!.id > 60);
        // The .NET runtime may allocate some memory now and then, so the lowest of four
        // measurements counts. A single object per frame would already exceed the limit.
        Assert.InRange(Enumerable.Range(0, 4).Min(_ => MeasureAllocatedBytes(frameCount: 35)), 0, 400);

        long MeasureAllocatedBytes(int frameCount)
        {
            // Counts only what the current thread allocates, so the frames have to run on this
            // thread. Even the smallest object takes 24 bytes on a 64-bit system, which makes 840
            // bytes in 35 frames, more than the limit of 400.
            var allocatedBytesBefore = GC.GetAllocatedBytesForCurrentThread();
            while (frameCount-- > 0) race.Race.RunFrame();
            return GC.GetAllocatedBytesForCurrentThread() - allocatedBytesBefore;
        }
    }

    [Fact]
    public void A_race_with_friends_ends_when_all_their_cars_have_broken_down()
    {
        using var race = new TestRace();
        race.Race.LetOnlyThisCarDrive(race.Car(0));
        // Lets the race take note of the single driving car before it breaks down. The frame after
        // the breakdown is the one in which the race has to end.
        race.Race.RunFrame();
        race.Car(0).performance.carCondition.RetireVehicle();
        race.Race.RunFrame();
        Assert.True(race.Race.HasEnded);
    }
}
