/*
 * Runs a simulated race and the game's client side by side in one process and checks what the
 * client shows against what the simulation holds. Tests that need a running race create a fixture,
 * start the race and hand RunRace two callbacks: one decides for each frame whether updates get
 * through, the other measures, asserts and returns whether to go on. RunRace steps the simulation,
 * turns its state into bytes, delivers, delays or drops them, and then steps the client. Both
 * sides are reached through static members, so the fixture must exist and the race must have
 * started before RunRace is called. The remaining tests drive the fade, a car's lap data or the
 * order manager directly.
 */
using SimulationLibrary;
using VLTShared;
using Group = VLTShared.MultiplayerOrder.Group;

namespace Tests;

/// <summary>What the game shows of a race on a match server, which it only knows from network packets.</summary>
public class NetworkRaceTests
{
    /// <summary>
    /// The length of one RunRace frame, and so the unit of all frame counts below: 12 frames are
    /// 0.4 seconds, 90 are 3 seconds and 300 are 10 seconds.
    /// </summary>
    private const float FrameSeconds = 1 / 30f;

    private static MultiplayerClient Client => MultiplayerClient.instance;
    private static RaceManager SimulatedRace => RaceTestFixture.SimulatedRace;

    /// <summary>
    /// The game and the simulation both have a type called RacingVehicle. The global one returned
    /// here is the game's copy of the car; VLTShared.RacingVehicle is the simulated car. Both are
    /// matched by the same id.
    /// </summary>
    private static global::RacingVehicle GetClientCarById(int car) =>
        RaceTestFixture.Game.vehicleManager.GetVehicle(car)!;

    /// <summary>Runs the simulated race, and lets the game show it from the updates that arrive.</summary>
    /// <param name="areUpdatesDelayed">
    /// Whether updates sent during an interruption arrive all at once after it; otherwise they are lost.
    /// </param>
    private static void RunRace(Func<int, bool> isReceivingInFrame, Func<int, bool> shouldContinue,
        bool areUpdatesDelayed = false)
    {
        RaceTestFixture.Session.localRace = null;
        var now = Client.time.time;
        var isReceivingNow = true;
        var delayedUpdates = new Queue<Action>();
        // The callback only queues a delivery and never calls the game itself. That lets the loop
        // decide in which frame an update arrives.
        var server = new VehicleDataManager(SimulatedRace, (type, bytes) =>
        {
            // Pins the size of both messages, so a change to the fields that are sent fails here
            // first.
            Assert.Equal(type == NetworkState.NetworkStateType.FrequentData ? 352 : 394, bytes.Length);
            // A delivery can run hundreds of frames later. It therefore needs its own copy of the
            // bytes, and its own copy of the time, because the captured variable now moves on with
            // each frame.
            var (updateBytes, sendTime) = (bytes.ToArray(), now);
            if (isReceivingNow || areUpdatesDelayed)
                delayedUpdates.Enqueue(() => MultiplayerGame.ProcessNetworkStates(updateBytes, type, sendTime));
        });
        // The condition runs before the frame is stepped. In frame 0 the callback sees the race
        // before any step, and in frame n the result of n steps. It also runs before
        // isReceivingInFrame, so a value that it sets already decides about reception in the same
        // frame.
        for (var frame = 0; shouldContinue(frame); frame++)
        {
            // Ends a race that never meets its condition. 20,000 frames are about 11 minutes of
            // race time.
            Assert.True(frame < 20_000, $"Lap {RaceTestFixture.Session.lap} of {RaceTestFixture.Session.lapCount}");
            isReceivingNow = isReceivingInFrame(frame);
            // The clock is kept in seconds but set in milliseconds. It has to advance before the
            // simulation sends, so that updates carry the time of the frame in which they were
            // made.
            Client.time.UpdateNetworkTime((now += FrameSeconds) * 1000);
            RaceTestFixture.Game.localSimManager.localSimulation.UpdateSimulation(FrameSeconds);
            // Queues this frame's updates, which are then delivered oldest first, before the game
            // steps. After an interruption with delayed updates, the whole backlog arrives here
            // within a single frame.
            server.CheckSendNetworkStates();
            while (isReceivingNow && delayedUpdates.TryDequeue(out var deliverUpdate)) deliverUpdate();
            // In a match, the game updates its copy of the race three times per frame.
            for (var step = 0; step < 3; step++)
            {
                RaceTestFixture.Session.SimulationUpdate();
                RaceTestFixture.Game.vehicleManager.SimulationUpdate();
            }
            RaceTestFixture.Game.vehicleManager.Update();
        }
    }

    /// <summary>
    /// Horizontal distance only: y is ignored, so a wrong height goes unnoticed. The points (0, 0,
    /// 0) and (3, 9, 4) are 5 apart.
    /// </summary>
    private static float Distance(SimVector3 a, SimVector3 b) =>
        MathF.Sqrt((a.x - b.x) * (a.x - b.x) + (a.z - b.z) * (a.z - b.z));

    /// <summary>
    /// Positions are compared throughout the race, while the final values of each car are compared
    /// once, after the last updates have had time to arrive.
    /// </summary>
    [Fact]
    public void The_game_shows_a_match_as_the_server_simulates_it()
    {
        using var run = new RaceTestFixture();
        run.Race(new(4, LapCount: 3, Weather: QuickRaceWeather.Dry));

        // The game shows cars where they were a moment ago, so a shown position is compared with
        // the simulated one from 12 frames earlier. Comparing with the current one would count
        // normal driving as an error.
        const int displayDelayFrames = 12, framesUntilAllUpdatesArrive = 90; // frames
        const int latePittingCar = 9;
        // Indexed by frame, then by car. This works because the callback adds exactly one entry
        // per frame, and it relies on each car's index in the simulated list being equal to its
        // id.
        var realPositions = new List<SimVector3[]>();
        var positionErrors = new List<float>();
        var framesAfterEnd = 0;
        RunRace(_ => true, frame =>
        {
            // In such a short race nobody is lapped, so no car may be
            // shown as lapped, not even at the line or in the pits.
            Assert.DoesNotContain(Enumerable.Range(0, 20), car => GetClientCarById(car).GetLapsBehindLeader() > 0);

            // One car is sent to the pits on the last lap. The race ends while it is there, so the stop doesn't count.
            var last = SimulatedRace.vehicleManager.GetVehicle(latePittingCar)!;
            // The timer's lap is one lower than the lap being driven, so 2 means the third and
            // last lap. Without the second condition, the order would be given again in each frame
            // on the way to the pits.
            if (last.timer.lap == 2 && !last.strategy.IsGoingToPit())
                last.strategy.OrderPitStop(true, SessionStrategy.TyreOption.Second, false, false, 0);
            realPositions.Add([
                .. SimulatedRace.vehicleManager.vehicles.ToArray().Select(car => car.transformInterpolator.position)
            ]);
            // The frame check is part of the loop condition, so nothing is measured until frame
            // 37, which is compared with entry 25. This leaves out the start, when the game has
            // few updates to work with.
            for (var car = 0; frame > 3 * displayDelayFrames && car < 20; car++)
                if (car != latePittingCar)
                    positionErrors.Add(Distance(realPositions[frame - displayDelayFrames][car],
                        GetClientCarById(car).position));
            // The game receives each new value up to framesUntilAllUpdatesArrive frames late. If the value changes
            // again in this time, the game may show a wrong value for up to twice as long.
            run.AssertNoLastingDisplayFaults(
                GameInvariants.CompareCarsWithSimulation(RaceTestFixture.View, SimulatedRace),
                2 * framesUntilAllUpdatesArrive);
            // The counter only starts once the game shows the end of the session. The race then
            // runs on for 89 more frames, so that the last updates arrive before the final
            // comparison.
            return !RaceTestFixture.Session.hasSessionEnded || ++framesAfterEnd < framesUntilAllUpdatesArrive;
        });
        Assert.InRange(positionErrors.Average(), 0, 1);
        Assert.InRange(positionErrors.Max(), 0, 10);

        foreach (var car in SimulatedRace.vehicleManager.vehicles)
        {
            var data = GetClientCarById(car.id).vehicleData;
            // Fills a network state straight from the simulated car, so that lap, tyres, engine
            // mode and fuel are compared in the form used for the network and not in the
            // simulation's own.
            var state = new RegularNetworkState();
            state.UpdateState(car);
            Assert.Equal(
                (car.standingsPosition, state.currentLap, state.tyreCompound, state.engineMode, car.timer.stops),
                (GetClientCarById(car.id).standingsPosition, data.currentLap, (int)data.tyreSet.mCompound,
                    data.engineMode, data.stops));
            Assert.Equal(state.tyreCondition, data.tyreSet.GetCondition(), 0.01f);
            Assert.Equal(state.fuelLapCount, data.fuel.fuelLapCount, 0.05f);
            Assert.Equal(car.timer.GetFastestLapTime(), data.fastestLapTime, 0.002f);
        }
    }

    /// <summary>
    /// The match server reports a car's lap and its position at different moments. Until the game
    /// has both, it must not show a car as lapped by mistake.
    /// </summary>
    [Theory]
    [InlineData(100, 200, true)]
    [InlineData(61, 100, false)]
    public void When_updates_from_the_match_server_are_missing_no_car_is_wrongly_shown_as_lapped(
        int framesWithoutUpdates, int framesWithUpdates, bool areUpdatesDelayed)
    {
        using var run = new RaceTestFixture();
        run.Race(new(4, LapCount: 10, Weather: QuickRaceWeather.Dry));
        // One car makes a pit stop on every lap. Each pit stop takes so long that the leader soon laps the car.
        var team = SimulatedRace.vehicleManager.GetVehicle(9)!.driver.GetTeam();
        // Sets the value for both cars of the team, so that car 9 is affected whichever of the two
        // it is.
        team.car1Stats.PIT = team.car2Stats.PIT = 20;
        var wasLappedCarShown = false;
        // Each cycle begins with the interruption. With 100 and 200, frames 0 to 99 are cut off,
        // 100 to 299 receive updates, and frame 300 starts the next gap.
        RunRace(frame => frame % (framesWithoutUpdates + framesWithUpdates) >= framesWithoutUpdates, _ =>
        {
            foreach (var car in SimulatedRace.vehicleManager.vehicles)
            {
                if (!car.strategy.IsGoingToPit() && car.id == 9)
                    car.strategy.OrderPitStop(true, SessionStrategy.TyreOption.Second, false, false, 0);
                // The game may show fewer laps behind than the simulation, because its information
                // is older, but never more. A negative simulated value is raised to 0, as the
                // range would otherwise be empty and even a correct 0 would fail.
                Assert.InRange(GetClientCarById(car.id).GetLapsBehindLeader(), 0,
                    Math.Max(0, car.GetLapsBehindLeader()));
                wasLappedCarShown |= GetClientCarById(car.id).GetLapsBehindLeader() > 0;
            }
            return SimulatedRace.sessionManager.lap < 9;
        }, areUpdatesDelayed);
        // Without this, a game that never shows any car as lapped would pass the test.
        Assert.True(wasLappedCarShown);
    }

    /// <summary>
    /// Without updates, the game may predict that a car has crossed the finish line. It then corrects the car's
    /// position, and the car crosses the line again.
    /// </summary>
    [Theory]
    [InlineData(280)]
    [InlineData(570)]
    public void A_car_that_seems_to_cross_the_finish_line_twice_has_driven_only_one_lap(int framesWithoutUpdates)
    {
        using var run = new RaceTestFixture();
        run.Race(new(4, LapCount: 4, Weather: QuickRaceWeather.Dry));
        const int framesWithUpdates = 100; // frames
        // For each car, the number of frames in a row in which the game has been ahead of the
        // simulated lap.
        var framesWithWrongLapByCar = new int[20];
        var maxFramesWithWrongLap = 0;
        RunRace(frame => frame % (framesWithoutUpdates + framesWithUpdates) >= framesWithoutUpdates, frame =>
        {
            // The inner assignment updates the car's counter, and the outer one keeps the highest
            // value of all cars. A car that is ahead for three frames and then corrected counts 1,
            // 2, 3, 0 and leaves a maximum of at least 3.
            foreach (var car in SimulatedRace.vehicleManager.vehicles)
                maxFramesWithWrongLap = Math.Max(maxFramesWithWrongLap, framesWithWrongLapByCar[car.id] =
                    GetClientCarById(car.id).vehicleData.currentLap > car.timer.lap
                        ? framesWithWrongLapByCar[car.id] + 1
                        : 0);
            return !RaceTestFixture.Session.hasSessionEnded;
        });
        // The lower limit proves that the game really did predict a crossing too early; otherwise
        // the test would show nothing. The upper limit is about 300 frames, so a wrong lap may
        // last for ten seconds but must not stay.
        Assert.InRange(maxFramesWithWrongLap, 1, 10 / FrameSeconds);
    }

    [Fact]
    public void A_car_gets_its_new_tyres_while_it_stands_in_its_pit_box()
    {
        using var run = new RaceTestFixture();
        run.Race(new(4, LapCount: 10, Weather: QuickRaceWeather.Dry));
        // Holds car ids, because a car spends many frames on the way out of its box and must count
        // only once.
        var stops = new HashSet<int>();
        RunRace(_ => true, _ =>
        {
            for (var car = 0; car < 20; car++)
            {
                var path = GetClientCarById(car).pathController;
                var tyres = GetClientCarById(car).vehicleData.tyreSet.GetCondition();
                // A car that has not reached its box must still show worn tyres. Together with the
                // check below, this limits the change to the time between arriving and driving
                // off.
                if (path.currentPathType == global::PathController.PathType.PitboxEntry && !path.IsAtPitBox())
                    Assert.InRange(tyres, 0, .5f);
                if (path.currentPathType != global::PathController.PathType.PitboxExit) continue;
                Assert.InRange(tyres, .95f, 1);
                stops.Add(car);
            }
            // Waits for five different cars. If fewer stop, the frame limit in RunRace fails the
            // test.
            return stops.Count < 5;
        });
    }

    [Fact]
    public void Cars_drive_on_without_jumps_while_packets_are_lost()
    {
        using var run = new RaceTestFixture();
        run.Race(new(4, LapCount: 3, Weather: QuickRaceWeather.Dry));
        // Both frames belong to the gap, so 31 frames, about one second, are lost.
        const int firstFrameWithoutUpdates = 300, lastFrameWithoutUpdates = 330;
        var previousPositions = new SimVector3[20];
        var (averageDrivenDistance, steps) = (0f, new List<float>());
        RunRace(frame => frame is < firstFrameWithoutUpdates or > lastFrameWithoutUpdates, frame =>
        {
            for (var car = 0; car < 20; car++)
            {
                var step = Distance(previousPositions[car], GetClientCarById(car).position);
                // The first 60 frames are left out. The very first step would be measured from the
                // array's initial zero position and not from a place on the track.
                if (frame > 60) steps.Add(step);
                // Adds up frames 316 to 329, each car contributing a twentieth, which gives the
                // metres an average car drives in these 14 frames. Starting 15 frames into the gap
                // passes the display delay of 12 frames, so the cars are not just finishing
                // movements from updates that had already arrived.
                if (frame is > firstFrameWithoutUpdates + 15 and < lastFrameWithoutUpdates)
                    averageDrivenDistance += step / 20;
                previousPositions[car] = GetClientCarById(car).position;
            }
            return frame < 450;
        });
        // The lower limit fails if cars stop when updates are missing: 20 metres in 14 frames is
        // about 1.4 metres per frame.
        Assert.InRange(averageDrivenDistance, 20, 150);
        // 25 metres per frame would be 750 metres per second, so only a real jump exceeds this.
        Assert.InRange(steps.Max(), 0, 25);
    }

    /// <summary>
    /// The updates of frames 300 to 600 are kept back and all arrive in frame 601, where the game
    /// has to correct ten seconds of prediction.
    /// </summary>
    [Fact]
    public void Cars_do_not_jump_when_all_updates_of_ten_seconds_arrive_at_once()
    {
        using var run = new RaceTestFixture();
        run.Race(new(4, LapCount: 3, Weather: QuickRaceWeather.Dry));
        const int firstFrameWithoutUpdates = 300, lastFrameWithoutUpdates = 600;
        var previousPositions = new SimVector3[20];
        var maxMetresPerFrame = 0f;
        RunRace(frame => frame is < firstFrameWithoutUpdates or > lastFrameWithoutUpdates, frame =>
        {
            for (var car = 0; car < 20; car++)
            {
                // While the scene is fully covered, cars may be moved any distance, because the
                // player can't see it.
                if (frame > 60 && MultiplayerGame.instance.resyncSceneFade.CoverOpacity < 1)
                    maxMetresPerFrame = Math.Max(maxMetresPerFrame,
                        Distance(previousPositions[car], GetClientCarById(car).position));
                // Also updated while the scene is covered. Otherwise the first visible frame would
                // be measured from a position before the correction and be reported as a jump.
                previousPositions[car] = GetClientCarById(car).position;
            }
            return frame < lastFrameWithoutUpdates + 90;
        }, areUpdatesDelayed: true);
        Assert.InRange(maxMetresPerFrame, 0, 25);
    }

    /// <summary>
    /// Requests come before, during and after earlier fades, and the opacity must change gradually
    /// through all of them.
    /// </summary>
    [Fact]
    public void The_fade_that_hides_position_corrections_does_not_flicker()
    {
        using var run = new RaceTestFixture();
        var fade = new ResyncSceneFade();
        var now = Client.time.time;
        var previousCoverOpacity = 1f;
        fade.StartWithCoveredScene();
        for (var frame = 0; frame < 90; frame++)
        {
            Client.time.UpdateNetworkTime((now += FrameSeconds) * 1000);
            fade.Step();
            // The requested times differ: frames 2 and 6 ask for 0.2 seconds ahead, frame 33 for
            // 0.1 seconds ahead, and frames 20 and 40 for the current moment.
            if (frame is 2 or 6 or 20 or 33 or 40) fade.Request(now + frame % 4 * 0.1);
            // With at most 0.15 per frame, a change from covered to clear takes at least 7 frames.
            Assert.InRange(fade.CoverOpacity, previousCoverOpacity - 0.15f, previousCoverOpacity + 0.15f);
            previousCoverOpacity = fade.CoverOpacity;
        }
        // The last request is in frame 40, which leaves 49 frames for the scene to clear
        // completely.
        Assert.Equal(0, previousCoverOpacity);
    }

    [Fact]
    public void Cars_stay_on_the_road_during_ten_seconds_without_updates()
    {
        using var run = new RaceTestFixture();
        run.Race(new(4, LapCount: 8, Weather: QuickRaceWeather.Dry));
        run.DisableSafetyCar();
        const int displayDelayFrames = 12, framesWithoutUpdates = 300; // frames
        var realPositions = new List<SimVector3[]>();
        // Stays at -1 until the callback below starts the interruption. Both callbacks share it,
        // and updates are already lost in the frame in which it is set.
        var firstFrameWithoutUpdates = -1;
        var previousPositions = new SimVector3[20];
        var maxMetresPerFrame = 0f;
        var maxDistanceFromRoad = 0f;
        var positionErrors = new List<float>();
        RunRace(
            frame => firstFrameWithoutUpdates < 0 || frame < firstFrameWithoutUpdates
                || frame > firstFrameWithoutUpdates + framesWithoutUpdates, frame =>
            {
                var cars = SimulatedRace.vehicleManager.vehicles;
                realPositions.Add([.. cars.ToArray().Select(car => car.transformInterpolator.position)]);
                // The test stops the updates as soon as at least three cars are on their way to the pits.
                if (firstFrameWithoutUpdates < 0 && cars.ToArray().Count(car => car.strategy.IsGoingToPit()) >= 3)
                    firstFrameWithoutUpdates = frame;
                for (var car = 0; car < 20; car++)
                {
                    var position = GetClientCarById(car).position;
                    if (firstFrameWithoutUpdates > 0 && frame > firstFrameWithoutUpdates)
                        maxDistanceFromRoad = Math.Max(maxDistanceFromRoad, GetDistanceFromRoad(position, car));
                    // Jumps are only measured within the gap, because the correction after it may
                    // move cars a long way. The distance from the road is still checked after the
                    // gap.
                    if (firstFrameWithoutUpdates > 0 && frame > firstFrameWithoutUpdates
                        && frame < firstFrameWithoutUpdates + framesWithoutUpdates)
                        maxMetresPerFrame = Math.Max(maxMetresPerFrame, Distance(previousPositions[car], position));
                    // Measures the prediction at its worst, in the last frame before the end of
                    // the ten seconds.
                    if (firstFrameWithoutUpdates > 0 && frame == firstFrameWithoutUpdates + framesWithoutUpdates - 1)
                        positionErrors.Add(Distance(realPositions[frame - displayDelayFrames][car], position));
                    // Updates return 301 frames after the start of the gap. 39 frames later, each
                    // car must be back within 10 metres of its delayed real position.
                    if (firstFrameWithoutUpdates > 0 && frame == firstFrameWithoutUpdates + framesWithoutUpdates + 40)
                        Assert.InRange(Distance(realPositions[frame - displayDelayFrames][car], position), 0, 10);
                    previousPositions[car] = position;
                }
                return firstFrameWithoutUpdates < 0 || frame < firstFrameWithoutUpdates + framesWithoutUpdates + 60;
            });
        Assert.InRange(maxMetresPerFrame, 0, 25);
        Assert.InRange(maxDistanceFromRoad, 0, 20);
        // The limit is wide, because the game can't know what the cars really did for ten seconds.
        // The test demands a believable drive along the road, not an exact one.
        Assert.InRange(positionErrors.Average(), 0, 200);
    }

    /// <summary>
    /// The distance in metres from a position to the middle of the path on which the game shows this car.
    /// </summary>
    private static float GetDistanceFromRoad(SimVector3 position, int car) =>
        GetClientCarById(car).pathController.GetCurrentPathData().centerLineSpline.splinePositions
            .Min(point => Distance(point.position, position));

    [Fact]
    public void A_player_who_misses_the_last_lap_still_sees_the_right_result()
    {
        using var run = new RaceTestFixture();
        run.Race(new(4, LapCount: 3, Weather: QuickRaceWeather.Dry));
        VLTShared.RacingVehicle[] cars = [.. SimulatedRace.vehicleManager.vehicles];
        // Updates stop when the leader starts the third and last lap, and return only when all
        // cars have seen the chequered flag. The game therefore has to take the finishing order
        // from what arrives after the race.
        RunRace(
            _ => SimulatedRace.sessionManager.lap < 3 || Array.TrueForAll(cars, car => car.timer.hasSeenChequeredFlag),
            _ => !RaceTestFixture.Session.hasSessionEnded);
        Assert.Equal(cars.OrderBy(car => car.standingsPosition).Select(car => car.id),
            RaceTestFixture.Session.standings.Select(car => car.id));
    }

    [Fact]
    public void Invalid_updates_are_ignored_and_do_no_harm()
    {
        using var run = new RaceTestFixture();
        run.Race(new(4, LapCount: 3, Weather: QuickRaceWeather.Dry));
        // The fixed seed gives the same messages in each run, so a failure can be repeated.
        var random = new Random(1);
        RunRace(_ => true, frame =>
        {
            var bytes = new byte[random.Next(400)];
            random.NextBytes(bytes);
            // In every second message, the first four bytes say that no
            // field is null, so that the game reads more of the random data.
            if (frame % 2 == 0) bytes.AsSpan(0, Math.Min(4, bytes.Length)).Clear();
            // Has no assertion of its own: an exception that gets out fails the test. Within six
            // frames, both types occur with and without cleared first bytes, for example regular
            // data in frames 0 and 3. The current time is passed, so that age is no reason to
            // ignore a message.
            MultiplayerGame.ProcessNetworkStates(bytes,
                frame % 3 == 0 ? NetworkState.NetworkStateType.RegularData : NetworkState.NetworkStateType.FrequentData,
                Client.time.time);
            return frame < 600;
        });
    }

    /// <param name="firstFrameWithoutUpdates">
    /// The frame from which updates get lost. The player joins the race in frame 900.
    /// </param>
    [Theory]
    [InlineData(600, 5)]
    [InlineData(896, 5)]
    [InlineData(896, 10)]
    public void A_player_who_joins_a_running_race_on_a_bad_connection_sees_no_car_jump(int firstFrameWithoutUpdates,
        int framesWithoutUpdates)
    {
        using var run = new RaceTestFixture();
        run.Race(new(4, LapCount: 5, Weather: QuickRaceWeather.Dry));
        const int joinFrame = 900;
        var previousPositions = new SimVector3[20];
        var maxMetresPerFrame = 0f;
        RunRace(frame => frame < firstFrameWithoutUpdates || frame > joinFrame + framesWithoutUpdates, frame =>
        {
            if (frame == firstFrameWithoutUpdates)
            {
                // This sender only builds messages, so its callback does nothing. They store the
                // race in the client's data as it is when the gap begins. When the player joins in
                // frame 900, that state is 300 frames old if the gap began in frame 600, and 4
                // frames old if it began in 896.
                var last = new VehicleDataManager(SimulatedRace, static (_, _) => { });
                Client.data.SetFrequentData(last.GetUpdateMessage(NetworkState.NetworkStateType.FrequentData));
                Client.data.SetRegularData(last.GetUpdateMessage(NetworkState.NetworkStateType.RegularData));
            }
            if (frame == joinFrame) MultiplayerGame.PrepareSession();
            for (var car = 0; car < 20; car++)
            {
                var position = GetClientCarById(car).position;
                if (frame > joinFrame && MultiplayerGame.instance.resyncSceneFade.CoverOpacity < 1)
                    maxMetresPerFrame = Math.Max(maxMetresPerFrame, Distance(previousPositions[car], position));
                previousPositions[car] = position;
            }
            return frame < joinFrame + 90;
        });
        // The lower limit proves that cars were seen moving. If the scene stayed covered, the
        // maximum would remain 0.
        Assert.InRange(maxMetresPerFrame, 1, 25);
    }

    [Fact]
    public void A_player_who_joined_late_still_gets_the_right_number_of_pit_stops_at_the_end()
    {
        using var run = new RaceTestFixture();
        run.Race(new(4, LapCount: 5, Weather: QuickRaceWeather.Dry));
        const int busy = 9;
        // No update ever gets through, so the game learns nothing of the two pit stops while they
        // happen.
        RunRace(_ => false, _ =>
        {
            var car = SimulatedRace.vehicleManager.GetVehicle(busy)!;
            if (car.timer.stops < 2 && !car.strategy.IsGoingToPit())
                car.strategy.OrderPitStop(true, SessionStrategy.TyreOption.Second, false, false, 0);
            return car.timer.stops < 2;
        });
        Client.managers.raceEndManager.SetState(MultiplayerRaceEndManager.RaceEndState.Running);
        // Takes the race history from the simulation and hands it over as a packet, in the same
        // way as a message from the network. It is the first thing the game receives about this
        // race since RunRace began.
        Client.managers.OnMessageReceived(new NetworkPacket().Setup(0,
            NetworkPacketMessage.MessageType.MATCH_response_SyncRaceData,
            new NetworkMessage(BitSerializer.Serialize(MSG_Update_RaceHistory.FromRace(SimulatedRace)))));
        Assert.Equal(2, GetClientCarById(busy).vehicleData.stops);
    }

    /// <summary>On a bad connection, the game's clock is sometimes set back, and shows the last moment again.</summary>
    [Fact]
    public void A_pit_stop_that_is_shown_twice_counts_once()
    {
        using var run = new RaceTestFixture();
        var data = new MultiplayerVehicleData();
        // The return to 0 followed by 2 is the repeated moment. Only the laps 2 and 4 are
        // different stops, so the result is 2 and not 3.
        foreach (var lap in new[] { 0, 2, 0, 2, 4 }) data.UpdateLaps(new() { lastPitStopLap = lap });
        Assert.Equal(2, data.stops);
    }

    [Theory]
    [InlineData(0)]
    [InlineData(2)]
    public void A_game_that_missed_lap_updates_from_the_match_server_shows_no_fastest_driver(int receivedLapCount)
    {
        using var run = new RaceTestFixture();
        run.Race(new(4, LapCount: 5, Weather: QuickRaceWeather.Dry));
        // With 0, no update arrives before lap 4. With 2, laps 1 and 2 arrive and only lap 3 is
        // missed.
        RunRace(_ => SimulatedRace.sessionManager.lap <= receivedLapCount || SimulatedRace.sessionManager.lap > 3,
            _ => SimulatedRace.sessionManager.lap < 5);
        // Makes sure that the game has caught up with the race. Otherwise there might be no
        // fastest lap simply because no lap was finished.
        Assert.True(RaceTestFixture.Session.standings[0].vehicleData.currentLap >= 3);
        Assert.Null(RaceTestFixture.Session.GetVehicleWithFastestLap());
    }

    [Fact]
    public void Outdated_updates_do_not_bring_back_an_old_flag()
    {
        using var run = new RaceTestFixture();
        run.Race(new(4, LapCount: 3, Weather: QuickRaceWeather.Dry));
        RunRace(_ => true, frame => frame < 30);
        // Differs from the real race in both lap and flag, so that accepting either value would
        // show.
        var outdatedState = new MSG_Update_FrequentState
            { lap = 3, lapCount = 3, sessionFlag = (int)SessionManager.Flag.Yellow };
        // The time one second in the past is the only sign that this message is outdated.
        MultiplayerGame.ProcessNetworkStates(BitSerializer.Serialize(outdatedState),
            NetworkState.NetworkStateType.FrequentData, Client.time.time - 1);
        Assert.Equal((global::SessionManager.Flag.Green, 1),
            (RaceTestFixture.Session.flag, RaceTestFixture.Session.lap));
    }

    [Fact]
    public void Outdated_updates_do_not_undo_an_order()
    {
        using var run = new RaceTestFixture();
        run.Race(new(4, LapCount: 3, Weather: QuickRaceWeather.Dry));
        var car = RaceTestFixture.Game.vehicleManager.GetPlayerVehicles().First();
        // The order is confirmed 35 frames after it is given, and the old style must stay hidden
        // for almost 55 more, about 1.8 seconds. The last 15 frames give the game time to accept
        // updates again.
        const int orderFrame = 90,
            confirmationFrame = 125,
            updateFrame = confirmationFrame + 55,
            endFrame = updateFrame + 15;
        RunRace(_ => true, frame =>
        {
            if (frame == orderFrame)
            {
                // Starts from the car's current data, so that the driving style is the only thing
                // the order changes.
                car.targetVehicleData.UpdateToCurrentData();
                car.targetVehicleData.drivingStyle = (int)DrivingStyle.Conserve;
                car.targetVehicleData.Order_SetStrategy();
            }
            if (frame == confirmationFrame)
                Client.network.orders.ProcessAcknowledgement(Client.time.time, new() { orderID = 1 });

            // The test confirms the order without giving it to the simulation, so all
            // updates still contain the old driving style. The game must ignore them until
            // shortly after the confirmation. Only then may it show the old style again.
            if (frame is > orderFrame and < updateFrame)
                Assert.Equal((int)DrivingStyle.Conserve, car.vehicleData.drivingStyle);
            return frame < endFrame;
        });
        // The simulation never received the order and still has its own style. The game must have
        // returned to it, which shows that updates are not ignored forever.
        Assert.Equal((int)SimulatedRace.vehicleManager.GetVehicle(car.id)!.performance.drivingStyleMode,
            car.vehicleData.drivingStyle);
    }

    [Fact]
    public void Orders_are_repeated_until_they_are_confirmed_but_only_the_newest_of_each_kind()
    {
        using var run = new GameTestContext();
        var sentOrders = new List<string>();
        var orders = new MultiplayerOrdersManager((type, body) =>
            sentOrders.Add($"{(int)type}: {Convert.ToHexString(body, 4, body.Length - 4)}"));
        // The orders get the IDs 1, 2 and 3. The second replaces the first, because both belong to
        // the pit group of car 1. The third is for another car and stays, so only 2 and 3 are
        // sent.
        orders.AddOrder(new MSG_ORDER_PitVehicle { vehicleID = 1, changeTyre = true, tyreOption = 11, targetFuel = 1 });
        orders.AddOrder(new MSG_ORDER_CancelPit { vehicleID = 1 });
        orders.AddOrder(new MSG_ORDER_PitVehicle { vehicleID = 0, changeTyre = true, tyreOption = 11, targetFuel = 1 });
        orders.OnUpdate();
        Assert.Equal(["400: 03000000010B0000000000803F", "401: 02000100"], sentOrders);

        // Order 1 was already replaced, so its confirmation must not count for order 2, which is
        // still open.
        orders.ProcessAcknowledgement(Client.time.time, new() { orderID = 1 });
        orders.ProcessAcknowledgement(Client.time.time, new() { orderID = 3 });
        Wait(1.9);
        Assert.Equal(2, sentOrders.Count);
        // In total 2.1 seconds have passed, while nothing was sent after 1.9. Only order 2 is
        // repeated, because order 3 is confirmed.
        Wait(0.2);
        Assert.Equal("401: 02000100", Assert.Single(sentOrders.Skip(2)));
        Assert.Equal((2, 3),
            (orders.GetMostRecentEntry(Group.Pit, 1)!.order.ID, orders.GetLastAckedEntry(Group.Pit, 0)!.order.ID));

        // The game's clock is set back, as it is after the match server's machine has slept.
        Wait(-60);
        // The order must be sent again at once. If the game waited for the clock to pass the last
        // sending time, it would stay silent for about a minute.
        Assert.Equal(4, sentOrders.Count);

        // Doesn't really wait: it moves the game's clock, backwards if the value is negative, and
        // updates the orders exactly once.
        void Wait(double seconds)
        {
            Client.time.UpdateNetworkTime((Client.time.time + seconds) * 1000);
            orders.OnUpdate();
        }
    }
}
