using SimulationLibrary;
using VLTShared;
using Group = VLTShared.MultiplayerOrder.Group;

namespace Tests;

/// <summary>What the game shows of a race on a match server, which it only knows from network packets.</summary>
public class NetworkRaceTests
{
    private const float Frame = 1 / 30f;

    private static MultiplayerClient Client => MultiplayerClient.instance;
    private static RaceManager SimulatedRace => RaceRun.SimulatedRace;

    private static global::RacingVehicle ShownCar(int car) => RaceRun.Game.vehicleManager.GetVehicle(car)!;

    /// <summary>Runs the simulated race, and lets the game show it from the updates that arrive.</summary>
    /// <param name="isHeldUp">Whether updates that don't arrive in time arrive all at once afterwards; otherwise they are lost.</param>
    private static void Follow(Func<int, bool> isHeard, Func<int, bool> eachFrame, bool isHeldUp = false)
    {
        RaceRun.Session.raceOrders = null;
        var (now, hears, heldUp) = (Client.time.time, true, new Queue<Action>());
        var server = new VehicleDataManager(SimulatedRace, (type, bytes) =>
        {
            Assert.Equal(type == NetworkState.NetworkStateType.FrequentData ? 352 : 394, bytes.Length);
            var (news, sent) = (bytes.ToArray(), now);
            if (hears || isHeldUp) heldUp.Enqueue(() => MultiplayerGame.ProcessNetworkStates(news, type, sent));
        });
        for (var frame = 0; eachFrame(frame); frame++)
        {
            Assert.True(frame < 20_000, $"Lap {RaceRun.Session.lap} of {RaceRun.Session.lapCount}");
            hears = isHeard(frame);
            Client.time.UpdateNetworkTime((now += Frame) * 1000);
            RaceRun.Game.localSimManager.localSimulation.UpdateSimulation(Frame);
            server.CheckSendNetworkStates();
            while (hears && heldUp.TryDequeue(out var arrive)) arrive();
            // In a match, the game updates its session three times per frame.
            for (var step = 0; step < 3; step++)
            {
                RaceRun.Session.SimulationUpdate();
                RaceRun.Game.vehicleManager.SimulationUpdate();
            }
            RaceRun.Game.vehicleManager.Update();
        }
    }

    private static float Distance(SimVector3 a, SimVector3 b) => MathF.Sqrt((a.x - b.x) * (a.x - b.x) + (a.z - b.z) * (a.z - b.z));

    [Fact]
    public void It_looks_as_it_is_driven()
    {
        using var run = new RaceRun();
        run.Race(new(4, Laps: 3, Weather: QuickRaceWeather.Dry));

        const int late = 12, untilAllIsTold = 90;    // frames
        const int lastToPit = 9;
        var driven = new List<SimVector3[]>();
        var (off, ended) = (new List<float>(), 0);
        Follow(_ => true, frame =>
        {
            // In such a short race nobody is lapped, so no car may be shown as lapped, not even at the line or in the pits.
            Assert.DoesNotContain(Enumerable.Range(0, 20), car => ShownCar(car).GetLapsBehindLeader() > 0);

            // This car is in the pits when the race ends, which doesn't count as a stop any more.
            var last = SimulatedRace.vehicleManager.GetVehicle(lastToPit)!;
            if (last.timer.lap == 2 && !last.strategy.IsGoingToPit()) last.strategy.OrderPit(true, SessionStrategy.TyreOption.Second, false, false, 0);
            driven.Add([.. SimulatedRace.vehicleManager.vehicles.ToArray().Select(car => car.transformInterpolator.position)]);
            for (var car = 0; frame > 3 * late && car < 20; car++)
                if (car != lastToPit) off.Add(Distance(driven[frame - late][car], ShownCar(car).position));
            // A value that changes back at the moment when the game shows the change may be wrong for twice as long.
            run.CheckShown(Invariants.Cars(RaceRun.View, SimulatedRace), 2 * untilAllIsTold);
            return !RaceRun.Session.hasSessionEnded || ++ended < untilAllIsTold;
        });
        Assert.InRange(off.Average(), 0, 1);
        Assert.InRange(off.Max(), 0, 10);

        foreach (var car in SimulatedRace.vehicleManager.vehicles)
        {
            var (data, state) = (ShownCar(car.id).vehicleData, new RegularNetworkState());
            state.UpdateState(car);
            Assert.Equal((car.standingsPosition, state.currentLap, state.tyreCompound, state.engineMode, car.timer.stops),
                (ShownCar(car.id).standingsPosition, data.currentLap, (int)data.tyreSet.mCompound, data.engineMode, data.stops));
            Assert.Equal(state.tyreCondition, data.tyreSet.GetCondition(), 0.01f);
            Assert.Equal(state.fuelLapCount, data.fuel.fuelLapCount, 0.05f);
            Assert.Equal(car.timer.GetFastestLapTime(), data.fastestLapTime, 0.002f);
        }
    }

    /// <summary>The match server doesn't report a car's lap and its position at the same moment.</summary>
    [Theory]
    [InlineData(100, 200, true)]
    [InlineData(61, 100, false)]
    public void Only_the_leader_laps_a_car_and_no_silence(int silence, int heard, bool isHeldUp)
    {
        using var run = new RaceRun();
        run.Race(new(4, Laps: 10, Weather: QuickRaceWeather.Dry));
        // One car stops in every lap, for so long that the leader must lap it.
        var crew = SimulatedRace.vehicleManager.GetVehicle(9)!.driver.GetTeam();
        crew.car1Stats.PIT = crew.car2Stats.PIT = 20;
        var isLapped = false;
        Follow(frame => frame % (silence + heard) >= silence, _ =>
        {
            foreach (var car in SimulatedRace.vehicleManager.vehicles)
            {
                if (!car.strategy.IsGoingToPit() && car.id == 9) car.strategy.OrderPit(true, SessionStrategy.TyreOption.Second, false, false, 0);
                Assert.InRange(ShownCar(car.id).GetLapsBehindLeader(), 0, Math.Max(0, car.GetLapsBehindLeader()));
                isLapped |= ShownCar(car.id).GetLapsBehindLeader() > 0;
            }
            return SimulatedRace.sessionManager.lap < 9;
        }, isHeldUp);
        Assert.True(isLapped);
    }

    /// <summary>
    /// Without updates, the game may predict that a car has crossed the finish line. It then corrects the car's
    /// position, and the car crosses the line again.
    /// </summary>
    [Theory]
    [InlineData(280)]
    [InlineData(570)]
    public void Whoever_seems_to_pass_the_line_twice_has_driven_one_lap(int silence)
    {
        using var run = new RaceRun();
        run.Race(new(4, Laps: 4, Weather: QuickRaceWeather.Dry));
        const int heard = 100;    // frames
        var (wrong, longest) = (new int[20], 0);
        Follow(frame => frame % (silence + heard) >= silence, frame =>
        {
            foreach (var car in SimulatedRace.vehicleManager.vehicles)
                longest = Math.Max(longest, wrong[car.id] = ShownCar(car.id).vehicleData.currentLap > car.timer.lap ? wrong[car.id] + 1 : 0);
            return !RaceRun.Session.hasSessionEnded;
        });
        Assert.InRange(longest, 1, 10 / Frame);
    }

    [Fact]
    public void A_car_gets_its_new_tyres_while_it_stands_in_its_box()
    {
        using var run = new RaceRun();
        run.Race(new(4, Laps: 10, Weather: QuickRaceWeather.Dry));
        var stops = new HashSet<int>();
        Follow(_ => true, _ =>
        {
            for (var car = 0; car < 20; car++)
            {
                var (road, tyres) = (ShownCar(car).pathController, ShownCar(car).vehicleData.tyreSet.GetCondition());
                if (road.currentPathType == global::PathController.PathType.PitboxEntry && !road.IsAtBox()) Assert.InRange(tyres, 0, .5f);
                if (road.currentPathType != global::PathController.PathType.PitboxExit) continue;
                Assert.InRange(tyres, .95f, 1);
                stops.Add(car);
            }
            return stops.Count < 5;
        });
    }

    [Fact]
    public void Cars_drive_on_while_packets_are_lost_and_never_jump()
    {
        using var run = new RaceRun();
        run.Race(new(4, Laps: 3, Weather: QuickRaceWeather.Dry));
        const int lost = 300, found = 330;
        var before = new SimVector3[20];
        var (moved, steps) = (0f, new List<float>());
        Follow(frame => frame is < lost or > found, frame =>
        {
            for (var car = 0; car < 20; car++)
            {
                var step = Distance(before[car], ShownCar(car).position);
                if (frame > 60) steps.Add(step);
                if (frame is > lost + 15 and < found) moved += step / 20;
                before[car] = ShownCar(car).position;
            }
            return frame < 450;
        });
        Assert.InRange(moved, 20, 150);
        Assert.InRange(steps.Max(), 0, 25);
    }

    [Fact]
    public void Nobody_sees_a_car_leap_when_all_news_of_ten_seconds_come_at_once()
    {
        using var run = new RaceRun();
        run.Race(new(4, Laps: 3, Weather: QuickRaceWeather.Dry));
        const int lost = 300, found = 600;
        var (before, furthest) = (new SimVector3[20], 0f);
        Follow(frame => frame is < lost or > found, frame =>
        {
            for (var car = 0; car < 20; car++)
            {
                if (frame > 60 && MultiplayerGame.instance.resyncFade.Cover < 1) furthest = Math.Max(furthest, Distance(before[car], ShownCar(car).position));
                before[car] = ShownCar(car).position;
            }
            return frame < found + 90;
        }, isHeldUp: true);
        Assert.InRange(furthest, 0, 25);
    }

    [Fact]
    public void A_picture_that_has_to_stay_covered_does_not_flash_up()
    {
        using var run = new RaceRun();
        var (fade, now, before) = (new ResyncFade(), Client.time.time, 1f);
        fade.Begin();
        for (var frame = 0; frame < 90; frame++)
        {
            Client.time.UpdateNetworkTime((now += Frame) * 1000);
            fade.Step();
            if (frame is 2 or 6 or 20 or 33 or 40) fade.Ask(now + frame % 4 * 0.1);
            Assert.InRange(fade.Cover, before - 0.15f, before + 0.15f);
            before = fade.Cover;
        }
        Assert.Equal(0, before);
    }

    [Fact]
    public void Ten_seconds_without_news_lead_nobody_off_the_road()
    {
        using var run = new RaceRun();
        run.Race(new(4, Laps: 8, Weather: QuickRaceWeather.Dry));
        run.KeepGreen();
        const int late = 12, silence = 300;    // frames
        var driven = new List<SimVector3[]>();
        var (lost, before, flown, offRoad, off) = (-1, new SimVector3[20], 0f, 0f, new List<float>());
        Follow(frame => lost < 0 || frame < lost || frame > lost + silence, frame =>
        {
            var cars = SimulatedRace.vehicleManager.vehicles;
            driven.Add([.. cars.ToArray().Select(car => car.transformInterpolator.position)]);
            // The updates stop when at least three cars are about to pit.
            if (lost < 0 && cars.ToArray().Count(car => car.strategy.IsGoingToPit()) >= 3) lost = frame;
            for (var car = 0; car < 20; car++)
            {
                var position = ShownCar(car).position;
                if (lost > 0 && frame > lost) offRoad = Math.Max(offRoad, OffRoad(position, car));
                if (lost > 0 && frame > lost && frame < lost + silence) flown = Math.Max(flown, Distance(before[car], position));
                if (lost > 0 && frame == lost + silence - 1) off.Add(Distance(driven[frame - late][car], position));
                if (lost > 0 && frame == lost + silence + 40) Assert.InRange(Distance(driven[frame - late][car], position), 0, 10);
                before[car] = position;
            }
            return lost < 0 || frame < lost + silence + 60;
        });
        Assert.InRange(flown, 0, 25);
        Assert.InRange(offRoad, 0, 20);
        Assert.InRange(off.Average(), 0, 200);
    }

    /// <summary>The distance in metres from a position to the path that the car is said to be on.</summary>
    private static float OffRoad(SimVector3 position, int car) =>
        ShownCar(car).pathController.GetCurrentPathData().centerLineSpline.splinePositions.Min(point => Distance(point.position, position));

    [Fact]
    public void Whoever_hears_nothing_of_the_last_lap_still_sees_its_result()
    {
        using var run = new RaceRun();
        run.Race(new(4, Laps: 3, Weather: QuickRaceWeather.Dry));
        VLTShared.RacingVehicle[] cars = [.. SimulatedRace.vehicleManager.vehicles];
        Follow(_ => SimulatedRace.sessionManager.lap < 3 || Array.TrueForAll(cars, car => car.timer.hasSeenChequeredFlag), _ => !RaceRun.Session.hasSessionEnded);
        Assert.Equal(cars.OrderBy(car => car.standingsPosition).Select(car => car.id), RaceRun.Session.standings.Select(car => car.id));
    }

    [Fact]
    public void Nonsense_is_left_out_and_does_no_harm()
    {
        using var run = new RaceRun();
        run.Race(new(4, Laps: 3, Weather: QuickRaceWeather.Dry));
        var chance = new Random(1);
        Follow(_ => true, frame =>
        {
            var bytes = new byte[chance.Next(400)];
            chance.NextBytes(bytes);
            // In every second message, the first four bytes say that no field is null, so that the game reads more of the random data.
            if (frame % 2 == 0) bytes.AsSpan(0, Math.Min(4, bytes.Length)).Clear();
            MultiplayerGame.ProcessNetworkStates(bytes, frame % 3 == 0 ? NetworkState.NetworkStateType.RegularData : NetworkState.NetworkStateType.FrequentData, Client.time.time);
            return frame < 600;
        });
    }

    /// <param name="lost">The frame from which updates get lost. The player joins the race in frame 900.</param>
    [Theory]
    [InlineData(600, 5)]
    [InlineData(896, 5)]
    [InlineData(896, 10)]
    public void Whoever_joins_a_running_race_on_a_bad_line_sees_no_car_leap(int lost, int silence)
    {
        using var run = new RaceRun();
        run.Race(new(4, Laps: 5, Weather: QuickRaceWeather.Dry));
        const int joins = 900;
        var (before, farthest) = (new SimVector3[20], 0f);
        Follow(frame => frame < lost || frame > joins + silence, frame =>
        {
            if (frame == lost)
            {
                var last = new VehicleDataManager(SimulatedRace, static (_, _) => { });
                Client.data.SetFrequentData(last.GetUpdateMessage(NetworkState.NetworkStateType.FrequentData));
                Client.data.SetRegularData(last.GetUpdateMessage(NetworkState.NetworkStateType.RegularData));
            }
            if (frame == joins) MultiplayerGame.PrepareSession();
            for (var car = 0; car < 20; car++)
            {
                var position = ShownCar(car).position;
                if (frame > joins && MultiplayerGame.instance.resyncFade.Cover < 1) farthest = Math.Max(farthest, Distance(before[car], position));
                before[car] = position;
            }
            return frame < joins + 90;
        });
        Assert.InRange(farthest, 1, 25);
    }

    [Fact]
    public void Whoever_came_late_hears_in_the_end_how_often_everybody_has_stopped()
    {
        using var run = new RaceRun();
        run.Race(new(4, Laps: 5, Weather: QuickRaceWeather.Dry));
        const int busy = 9;
        Follow(_ => false, _ =>
        {
            var car = SimulatedRace.vehicleManager.GetVehicle(busy)!;
            if (car.timer.stops < 2 && !car.strategy.IsGoingToPit()) car.strategy.OrderPit(true, SessionStrategy.TyreOption.Second, false, false, 0);
            return car.timer.stops < 2;
        });
        Client.managers.raceEndManager.SetState(MultiplayerRaceEndManager.RaceEndState.Running);
        Client.managers.OnMessageReceived(new NetworkPacket().Setup(0, NetworkPacketMessage.MessageType.MATCH_response_SyncRaceData,
            new NetworkMessage(BitSerializer.Serialize(MSG_Update_RaceHistory.Of(SimulatedRace)))));
        Assert.Equal(2, ShownCar(busy).vehicleData.stops);
    }

    [Theory]
    [InlineData(0)]
    [InlineData(2)]
    public void Whoever_has_missed_laps_names_nobody_as_the_fastest(int heard)
    {
        using var run = new RaceRun();
        run.Race(new(4, Laps: 5, Weather: QuickRaceWeather.Dry));
        Follow(_ => SimulatedRace.sessionManager.lap <= heard || SimulatedRace.sessionManager.lap > 3, _ => SimulatedRace.sessionManager.lap < 5);
        Assert.True(RaceRun.Session.standings[0].vehicleData.currentLap >= 3);
        Assert.Null(RaceRun.Session.GetVehicleWithFastestLap());
    }

    [Fact]
    public void News_that_were_overtaken_bring_back_no_flag()
    {
        using var run = new RaceRun();
        run.Race(new(4, Laps: 3, Weather: QuickRaceWeather.Dry));
        Follow(_ => true, frame => frame < 30);
        var late = new MSG_Update_FrequentState { lap = 3, lapCount = 3, sessionFlag = (int)SessionManager.Flag.Yellow };
        MultiplayerGame.ProcessNetworkStates(BitSerializer.Serialize(late), NetworkState.NetworkStateType.FrequentData, Client.time.time - 1);
        Assert.Equal((global::SessionManager.Flag.Green, 1), (RaceRun.Session.flag, RaceRun.Session.lap));
    }

    [Fact]
    public void Old_news_do_not_undo_an_order()
    {
        using var run = new RaceRun();
        run.Race(new(4, Laps: 3, Weather: QuickRaceWeather.Dry));
        var car = RaceRun.Game.vehicleManager.GetPlayerVehicles().First();
        const int ordered = 90, confirmed = 125, news = confirmed + 55, shown = news + 15;
        Follow(_ => true, frame =>
        {
            if (frame == ordered)
            {
                car.targetVehicleData.UpdateToCurrentData();
                car.targetVehicleData.drivingStyle = (int)DrivingStyle.Conserve;
                car.targetVehicleData.Order_SetStrategy();
            }
            if (frame == confirmed) Client.network.orders.ProcessAcknowledgement(new() { orderID = 1 });

            // The simulation never gets the order, so its updates contain the old driving style. The
            // game ignores them until the order is confirmed, and then shows the old style again.
            if (frame is > ordered and < news) Assert.Equal((int)DrivingStyle.Conserve, car.vehicleData.drivingStyle);
            return frame < shown;
        });
        Assert.Equal((int)SimulatedRace.vehicleManager.GetVehicle(car.id)!.performance.drivingStyleMode, car.vehicleData.drivingStyle);
    }

    [Fact]
    public void Orders_are_sent_until_they_are_confirmed_and_only_the_newest_of_a_kind()
    {
        using var run = new TestRun();
        var sent = new List<string>();
        var orders = new MultiplayerOrdersManager((type, body) => sent.Add($"{(int)type}: {Convert.ToHexString(body, 4, body.Length - 4)}"));
        orders.AddOrder(new MSG_ORDER_PitVehicle { vehicleID = 1, changeTyre = true, tyreOption = 11, targetFuel = 1 });
        orders.AddOrder(new MSG_ORDER_CancelPit { vehicleID = 1 });
        orders.AddOrder(new MSG_ORDER_PitVehicle { vehicleID = 0, changeTyre = true, tyreOption = 11, targetFuel = 1 });
        orders.OnUpdate();
        Assert.Equal(["400: 03000000010B0000000000803F", "401: 02000100"], sent);

        orders.ProcessAcknowledgement(new() { orderID = 1 });
        orders.ProcessAcknowledgement(new() { orderID = 3 });
        Wait(1.9);
        Assert.Equal(2, sent.Count);
        Wait(0.2);
        Assert.Equal("401: 02000100", Assert.Single(sent.Skip(2)));
        Assert.Equal((2, 3), (orders.GetMostRecentEntry(Group.Pit, 1)!.order.ID, orders.GetLastAckedEntry(Group.Pit, 0)!.order.ID));

        void Wait(double seconds)
        {
            Client.time.UpdateNetworkTime((Client.time.time + seconds) * 1000);
            orders.OnUpdate();
        }
    }
}
