/*
 * Drives simulated races to check pit stops, tyre choices, fuel, team orders and flags by their
 * outcome. A test builds a TestRace, advances it with RunUntil, RunToEnd or single frames until
 * the wanted situation arises, gives an order through a car's strategy, and then reads the timers,
 * tyre sets or standings. StartOnSecondLap supplies a common starting point for tests that need a
 * moving car. The order of calls matters: conditions and orders must be set before the frames in
 * which they should take effect, and values read too early describe the time before them.
 */
using VLTShared;
using Status = VLTShared.SessionStrategy.Status;

namespace Tests;

public class PitStopStrategyTests
{
    /// <summary>
    /// Returns a running race with car 0 just into its second lap. The caller owns the race and has
    /// to dispose of it. Cars 0 and 1 form the first team, and with one player both belong to him,
    /// so the computer doesn't call them in.
    /// </summary>
    private static TestRace StartOnSecondLap(out RacingVehicle car, RaceDefinition? setup = null)
    {
        var race = new TestRace(setup, players: 1, traits: "[]",
            editTeam: (_, team) => team.Car1Stats.REL = team.Car2Stats.REL = 98);
        // A lambda can't capture an out parameter, so the condition below uses a local variable
        // that refers to the same car.
        var firstCar = car = race.Car(0);
        // Laps count from 0, so lap 1 is the second one. Waiting for a gate beyond 5 puts the car
        // clearly past the line but still far from the pit entry.
        race.RunUntil(() => firstCar.timer.lap == 1 && firstCar.pathController.GetPreviousGate()!.id > 5);
        return race;
    }

    [Fact]
    public void A_player_who_has_chosen_no_tyres_starts_on_those_that_his_crew_has_planned()
    {
        using var race = new TestRace(players: 10);
        // Ten players with two cars each make up the whole field of 20, so this covers every car.
        foreach (var car in race.Cars)
        {
            // Sets the tyres a second time, as happens when a player reconnects
            // while the cars are on the grid. They must stay the same.
            car.strategy.SetPlayerStartingTyres();
            // Compares references: an equal but newly created tyre set would fail, because the
            // plan and the car must share one object whose wear both can see.
            Assert.Same(car.strategy.pitPlan.stints[0].tyre, car.setup.tyreSet);
        }
    }

    [Fact]
    public void A_pit_order_is_carried_out_exactly_and_a_players_car_never_pits_without_one()
    {
        using var race = StartOnSecondLap(out var car,
            new RaceDefinition(Circuit.ECircuit.Tondela) { RuleSet = "Refuelling" });
        // Gives the crew something to repair. Without a repair, a car that loses 0.3 of a
        // condition of at most 1 would end at 0.7 or less, below the 0.8 demanded after the stop.
        car.performance.carCondition.ReduceCarCondition(0.3f);

        var reply = car.strategy.OrderPitStop(true, SessionStrategy.TyreOption.Third, true, true, 2.4f);
        Assert.Equal(Status.Pitting, car.strategy.status);
        // The total must cover both jobs one after the other. The checks against zero keep an
        // order that does no work from passing.
        Assert.True(reply.TotalSeconds >= reply.TyreChangeSeconds + reply.RepairSeconds && reply.TyreChangeSeconds > 0
            && reply.RepairSeconds > 0);

        // The stop is counted only when the car is back on the track, so tyres, condition and fuel
        // are read after the work is complete.
        race.RunUntil(() => car.timer.stops == 1);
        Assert.Equal(reply.Compound, car.setup.tyreSet.GetCompound());
        Assert.Equal(car.strategy.GetTyreCompound(SessionStrategy.TyreOption.Third), reply.Compound);
        Assert.InRange(car.performance.carCondition.carConditionNormalized, 0.8f, 1);
        Assert.InRange(car.performance.fuel.GetFuelLapsRemainingFloat(), 1.5f, 2f);
        // The stop may take up to a second longer than the reply has promised, but it may not be
        // shorter.
        Assert.InRange(car.timer.pitstopData[0].stopTime, reply.TotalSeconds, reply.TotalSeconds + 1);

        // Running on to the flag shows that the order is used up by one stop, and that car 1, the
        // team mate without an order, doesn't come in at all.
        race.RunToEnd();
        Assert.Equal(1, car.timer.stops);
        Assert.Equal(0, race.Car(1).timer.stops);
    }

    [Theory]
    [InlineData(40, true)]
    [InlineData(10, false)]
    public void A_pit_order_can_be_cancelled_until_the_car_is_close_to_the_pit_lane(int gatesBeforePitEntry,
        bool isCancelled)
    {
        using var race = StartOnSecondLap(out var car);
        // Counts back from the gate where the pit lane branches off. If that were gate 200, the
        // two cases would cancel at gates 160 and 190.
        var gate = race.Session.circuit.pitlaneEntryTrackPathID - gatesBeforePitEntry;
        car.strategy.OrderPitStop(true, SessionStrategy.TyreOption.Second, false, false, 0);
        // Uses >= because a frame may move the car past more than one gate, so an exact gate
        // number could be missed.
        race.RunUntil(() => car.pathController.GetPreviousGate()!.id >= gate);

        // The return value tells whether the cancellation was accepted. A refused one must leave
        // the order intact, which the number of stops at the end confirms: 0 after a cancellation,
        // otherwise 1.
        Assert.Equal(isCancelled, car.strategy.OrderPitCancellation());
        race.RunToEnd();
        Assert.Equal(isCancelled ? 0 : 1, car.timer.stops);
    }

    [Fact]
    public void A_cancelled_pit_stop_does_not_affect_the_next_one()
    {
        using var race = StartOnSecondLap(out var car);
        var currentTyres = car.setup.tyreSet;
        // Differs from the second order in the tyre change and the compound, so anything left over
        // from it would show up as wet tyres or as time for a tyre change.
        car.strategy.OrderPitStop(true, SessionStrategy.TyreOption.Wets, true, false, 0);
        Assert.True(car.strategy.OrderPitCancellation());

        var reply = car.strategy.OrderPitStop(false, SessionStrategy.TyreOption.First, true, false, 0);
        // With false as the first argument, the requested option First has no effect: the tyre
        // change takes 0 seconds and the reply names the compound that is already on the car.
        Assert.Equal((0, currentTyres.GetCompound()), (reply.TyreChangeSeconds, reply.Compound));
        race.RunUntil(() => car.timer.stops == 1);
        Assert.Same(currentTyres, car.setup.tyreSet);
    }

    [Fact]
    public void The_duration_of_a_pit_stop_follows_the_players_latest_instructions()
    {
        using var race = StartOnSecondLap(out var car);
        // Two orders without a cancellation in between: the second one replaces the first. The
        // first reply serves as the basic duration of a stop without any work.
        var orderReplyWithoutWork = car.strategy.OrderPitStop(false, SessionStrategy.TyreOption.First, false, false, 0);
        var orderReplyWithTyresAndRepair =
            car.strategy.OrderPitStop(true, SessionStrategy.TyreOption.Second, true, false, 0);
        // If the stop without work took 2 s, the tyres 3 s and the repair 4 s, the second total
        // would have to be at least 8.9 s. The tenth of a second allows for small differences in
        // the sum.
        Assert.True(orderReplyWithTyresAndRepair.TotalSeconds
            >= orderReplyWithoutWork.TotalSeconds + orderReplyWithTyresAndRepair.TyreChangeSeconds
            + orderReplyWithTyresAndRepair.RepairSeconds - .1f
            && orderReplyWithTyresAndRepair.TyreChangeSeconds > 0 && orderReplyWithTyresAndRepair.RepairSeconds > 0);
        race.RunUntil(() => car.timer.stops == 1);
        Assert.InRange(car.timer.pitstopData[0].stopTime, orderReplyWithTyresAndRepair.TotalSeconds,
            orderReplyWithTyresAndRepair.TotalSeconds + 1);
    }

    [Fact]
    public void Cancelling_and_repeating_a_pit_order_does_not_make_the_pit_stop_faster()
    {
        using var race = StartOnSecondLap(out var car);
        var first = Order();
        Assert.True(car.strategy.OrderPitCancellation());
        // Demands exactly the same duration, so a cancelled order may neither leave work already
        // done nor lead to a new, luckier value.
        Assert.Equal(first, Order());

        float Order() => car.strategy.OrderPitStop(true, SessionStrategy.TyreOption.Second, false, false, 0)
            .TotalSeconds;
    }

    [Fact]
    public void The_crew_does_not_cancel_the_pit_stop_of_a_car_whose_tyres_are_worn_out()
    {
        using var race = StartOnSecondLap(out var car);
        car.strategy.OrderPitStop(true, SessionStrategy.TyreOption.Second, false, false, 0);
        // CancelPit is the crew's own cancellation, unlike the player's OrderPitCancellation. At
        // condition 0 it has to keep the order, and that same order is then cancelled below once
        // the condition is 0.1.
        car.setup.tyreSet.SetCondition(0);
        car.strategy.CancelPit();
        Assert.Equal(Status.Pitting, car.strategy.status);

        car.setup.tyreSet.SetCondition(0.1f);
        car.strategy.CancelPit();
        Assert.Equal(Status.NoActionRequired, car.strategy.status);
    }

    /// <summary>
    /// Under a safety car, the computer also calls in cars whose tyres won't last until
    /// the end. Under a virtual safety car, it keeps to the planned stops.
    /// </summary>
    [Theory]
    [InlineData(SessionManager.Flag.SafetyCar, 0.34f, true)]
    [InlineData(SessionManager.Flag.SafetyCar, 0.36f, false)]
    [InlineData(SessionManager.Flag.VirtualSafetyCar, 0.34f, false)]
    public void Under_a_safety_car_cars_pit_if_their_tyres_will_not_last_to_the_end(SessionManager.Flag flag,
        float condition, bool stops)
    {
        // The values 0.34 and 0.36 enclose the limit for this track, this race length and this
        // moment. Changing the laps or the circuit moves the limit, and then the test values have
        // to move too.
        using var race = new TestRace(new RaceDefinition(Circuit.ECircuit.Tondela) { Laps = 12 });
        var car = race.Car(0);
        race.RunUntil(() => car.timer.lap == 1 && car.pathController.GetPreviousGate()!.id > 5);
        // The tyre condition must be set before the flag, because the crew decides as the car
        // reacts to the flag. Waiting for the SafetyFlag behaviour ensures that this decision has
        // been taken before the status is read.
        car.setup.tyreSet.SetCondition(condition);
        race.Session.SetDesiredFlag(flag);
        race.RunUntil(() => car.behaviourManager.currentBehaviourType == AIBehaviourStateManager.Behaviour.SafetyFlag);
        Assert.Equal(stops ? Status.Pitting : Status.NoActionRequired, car.strategy.status);
    }

    /// <summary>
    /// A car that is past the pit entry can only pit a lap later, because a wall separates the
    /// track from the pit lane there. This is true for pit stops and for cars that retire.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_car_that_has_passed_the_pit_entry_comes_in_a_lap_later(bool isRetiring)
    {
        using var race = new TestRace(new RaceDefinition(Circuit.ECircuit.Tondela) { Laps = 12 });
        // With a single step per frame, the condition is checked often enough to catch the car
        // exactly at the third gate after the entry.
        race.Race.UseOneStepPerFrame();
        var car = race.Car(0);
        var entry = race.Session.circuit.pitlaneEntryTrackPathID;
        race.RunUntil(() => car.timer.lap == 1 && car.pathController.GetPreviousGate()!.id == entry + 3);
        if (isRetiring)
            car.behaviourManager.ChangeBehaviour(AIBehaviourStateManager.Behaviour.Retired);
        else
            car.strategy.PlanPitstop();
        race.RunUntil(() => car.pathController.currentPathType != PathController.PathType.Track);
        // The car was beyond the entry when it was called in. If it is now within 12 m of the
        // first gate of its new path, it has come round again and not cut across to the pit lane.
        Assert.InRange(
            (car.transform.position - car.pathController.GetCurrentPathData().GetFirstGate().position).magnitude, 0,
            12);
    }

    [Fact]
    public void A_car_that_breaks_down_on_its_last_lap_is_placed_behind_all_that_finish()
    {
        using var race = new TestRace(new RaceDefinition(Circuit.ECircuit.Tondela) { Laps = 2 });
        // Picks the leader in the last tenth of the final lap but before the line. It has covered
        // the greatest distance then, so a result based on distance alone would place it too high.
        race.RunUntil(() =>
            race.Session.standings[0] is { timer.lap: 1 } first
            && first.pathController.GetDistanceAlongPath01(PathController.PathType.Track) is > .9f and < .99f);
        var leader = race.Session.standings[0];
        leader.behaviourManager.ChangeBehaviour(AIBehaviourStateManager.Behaviour.Retired);
        race.RunUntil(() => race.Session.hasSessionEnded);
        Assert.Same(leader, race.Session.standings[^1]);
    }

    [Theory]
    [InlineData(4)]
    [InlineData(5)]
    public void Cars_that_pit_early_under_a_virtual_safety_car_do_not_pit_again_just_before_the_finish(int seed)
    {
        // The seeds select races in which many cars use the virtual safety car for an early stop,
        // which the first assertion below confirms.
        using var race = new TestRace(new RaceDefinition(Circuit.ECircuit.Singapore) { Laps = 7 }, seed: seed);
        var hasSafetyCarStarted = false;
        race.Race.RunToEnd(() =>
        {
            // The callback runs again and again during the race, so the variable makes sure that
            // the flag is requested just once.
            if (hasSafetyCarStarted || race.Session.lap < 2) return;
            hasSafetyCarStarted = true;
            race.Session.SetDesiredFlag(SessionManager.Flag.VirtualSafetyCar);
        });
        // A lookup returns an empty sequence for a lap without stops, so the counts below need no
        // check for missing keys.
        var stops = race.Session.standings.SelectMany(car => car.timer.pitstopData)
            .ToLookup(pitStop => pitStop.lapNumber);
        Assert.True(stops[2].Count() + stops[3].Count() >= 8);
        // Lap number 6 is one less than the seven laps of the race. Two late stops are tolerated.
        Assert.InRange(stops[6].Count(), 0, 2);
    }

    [Fact]
    public void Cars_with_small_tanks_refuel_in_time()
    {
        using var race = new TestRace(new RaceDefinition(Circuit.ECircuit.Tondela)
            { RuleSet = "Refuelling", Laps = 9 });
        var carsWithoutFuel = new HashSet<int>();
        race.Race.RunToEnd(() =>
        {
            // An empty tank counts only while the car is still racing, not after the flag or after
            // a breakdown. The set records a car once, however many frames it spends without fuel.
            foreach (var car in race.Cars)
                if (car.performance.fuel.IsOutOfFuel() && !car.timer.hasSeenChequeredFlag
                    && !car.behaviourManager.isOutOfRace)
                    carsWithoutFuel.Add(car.id);
        });
        Assert.InRange(carsWithoutFuel.Count, 0, 2);
        Assert.All(race.Session.standings, car => Assert.InRange(car.timer.stops, 1, 3));
    }

    [Fact]
    public void Engine_modes_and_driving_styles_that_a_car_does_not_have_are_refused()
    {
        // Leaves the first car of a team with just two engine modes and no traits, so that
        // Overtake and SuperConserve aren't available to it.
        using var race = new TestRace(players: 1, traits: "[]",
            editTeam: (_, team) => team.Car1Stats.EM = [(int)EngineMode.Medium, (int)EngineMode.High]);
        var car = race.Car(0);
        car.strategy.SetDriverOrders(EngineMode.High, DrivingStyle.Attack, SessionStrategy.TeamOrders.Race);
        Assert.Equal((EngineMode.High, DrivingStyle.Attack, false), Modes());

        car.strategy.SetDriverOrders(EngineMode.Overtake, DrivingStyle.SuperConserve,
            SessionStrategy.TeamOrders.AllowTeamMateThrough);
        // A refused mode or style leaves the previous one in place, but the team order in the same
        // call is still accepted. That's why only the third value changes.
        Assert.Equal((EngineMode.High, DrivingStyle.Attack, true), Modes());

        (EngineMode, DrivingStyle, bool) Modes() =>
            (car.performance.fuel.engineMode, car.performance.drivingStyleMode, car.strategy.usedTeamOrders);
    }

    [Fact]
    public void With_a_team_order_a_driver_lets_only_his_team_mate_pass()
    {
        using var race = StartOnSecondLap(out _);
        race.Car(0).strategy.SetTeamOrders(SessionStrategy.TeamOrders.AllowTeamMateThrough);
        // The team mate has to succeed in all 100 attempts. For car 2, from the next team, a
        // result between 1 and 99 shows that chance still decides and that the order gives it no
        // free pass.
        Assert.Equal(100, CountOvertakes(race.Car(1)));
        Assert.InRange(CountOvertakes(race.Car(2)), 1, 99);

        int CountOvertakes(RacingVehicle attackingCar) => Enumerable.Range(0, 100)
            .Count(_ => OvertakeDirector.CalculateOvertakeAttempt(attackingCar, race.Car(0), null, null));
    }

    [Fact]
    public void A_driver_who_has_to_let_his_team_mate_pass_does_not_attack_him()
    {
        using var race = StartOnSecondLap(out _);
        var (giving, mate) = (race.Car(0), race.Car(1));
        // Waits until both cars are on the same lap and overtaking is allowed, so that neither a
        // lap difference nor a flag can decide the answers below.
        race.RunUntil(() => giving.timer.lap == mate.timer.lap && !race.Session.isOvertakingForbidden);
        giving.strategy.SetTeamOrders(SessionStrategy.TeamOrders.AllowTeamMateThrough);
        Assert.True(mate.CanPassVehicle(giving));
        Assert.False(giving.CanPassVehicle(mate));
    }

    [Fact]
    public void A_team_order_costs_no_time_until_the_team_mate_is_close()
    {
        using var race = StartOnSecondLap(out var car);
        // The comparison makes sense only while the car isn't already giving way.
        Assert.NotEqual(AIBehaviourStateManager.Behaviour.TeamOrder, car.behaviourManager.currentBehaviourType);
        var timeCostBefore = Cost();
        car.strategy.SetTeamOrders(SessionStrategy.TeamOrders.AllowTeamMateThrough);
        Assert.Equal(timeCostBefore, Cost());

        float Cost()
        {
            // The result isn't needed; the call comes first so that the impact read afterwards
            // reflects the current orders.
            car.performance.GetRacingPerformance();
            return car.performance.GetPerformanceImpact(SessionPerformance.Impacts.DriverPerformance)!.timeCost;
        }
    }

    [Fact]
    public void Team_orders_wait_while_overtaking_is_forbidden()
    {
        using var race = StartOnSecondLap(out _);
        // Gives the order to all cars, so that some driver soon has a team mate close behind him.
        foreach (var car in race.Cars) car.strategy.SetTeamOrders(SessionStrategy.TeamOrders.AllowTeamMateThrough);
        race.RunUntil(IsAnyoneGivingWay);
        race.Session.SetDesiredFlag(SessionManager.Flag.Yellow);
        // Checks before each frame, so giving way has to stop as soon as the flag is set, not a
        // frame later.
        for (var frame = 0; frame < 50; frame++)
        {
            Assert.False(IsAnyoneGivingWay());
            race.Race.RunFrame();
        }
        race.Session.SetDesiredFlag(SessionManager.Flag.Green);
        // Nobody repeats the order, so this ends only if the orders were suspended and not deleted
        // by the yellow flag.
        race.RunUntil(IsAnyoneGivingWay);

        bool IsAnyoneGivingWay() => race.Session.standings.Exists(car =>
            car.behaviourManager.currentBehaviourType == AIBehaviourStateManager.Behaviour.TeamOrder);
    }

    [Theory]
    [InlineData(SessionManager.Flag.Green, true)]
    [InlineData(SessionManager.Flag.Yellow, false)]
    [InlineData(SessionManager.Flag.VirtualSafetyCar, false)]
    public void No_car_overtakes_under_a_yellow_flag_or_a_virtual_safety_car(SessionManager.Flag flag, bool canOvertake)
    {
        using var race = StartOnSecondLap(out _);
        race.Session.raceDirector.safetyCarDirector.SetState(SafetyCarDirector.State.InActive);
        race.Session.SetDesiredFlag(flag);
        // Cars that are already side by side may still finish overtaking, so the first 20 frames don't count.
        Run(20);
        // Takes a copy, because the order of the cars has to be compared with a later one.
        var previousStandings = race.Session.standings.ToList();
        Run(150);
        // Lists the old places of the cars in their new order. If A, B, C became B, A, C, this
        // gives 1, 0, 2, which isn't ascending and so reveals an overtake. Cars that have pitted
        // are left out, since they lose places without being overtaken on the track.
        var places = race.Session.standings.Where(car => car.timer.stops == 0 && !car.pathState.IsInPitlaneArea())
            .Select(car => previousStandings.IndexOf(car)).ToArray();
        // Makes sure that enough cars remain for the comparison to mean something.
        Assert.InRange(places.Length, 15, 20);
        Assert.Equal(canOvertake, !places.SequenceEqual(places.Order()));

        void Run(int frameCount)
        {
            for (var frame = 0; frame < frameCount; frame++) race.Race.RunFrame();
        }
    }

    [Theory]
    [InlineData("Standard", SessionStrategy.TyreOption.Second, SessionStrategy.TyreOption.Second)]
    [InlineData("TwoCompounds", SessionStrategy.TyreOption.Second, SessionStrategy.TyreOption.Third)]
    [InlineData("Standard", SessionStrategy.TyreOption.Wets, SessionStrategy.TyreOption.Wets)]
    public void With_only_two_tyre_compounds_the_second_one_is_the_hardest(
        string ruleSet, SessionStrategy.TyreOption requestedTyres, SessionStrategy.TyreOption fittedTyres)
    {
        using var race = new TestRace(new RaceDefinition(Circuit.ECircuit.Tondela) { RuleSet = ruleSet });
        var strategy = race.Car(0).strategy;
        // With two compounds, a request for Second yields the compound of Third, while wet tyres
        // are never exchanged for others.
        Assert.Equal(strategy.GetTyreCompound(fittedTyres), strategy.GetNewTyre(requestedTyres).GetCompound());
    }

    [Fact]
    public void Before_a_late_shower_some_cars_behind_the_first_three_start_on_harder_tyres()
    {
        // The comparison case without the shower: nobody leaves the softest tyres.
        Assert.Equal(0, CountCarsOnHarderTyres(-1, 1, 9));
        // IndexOf returns -1 for an unknown name, the same value as in the case above, so renaming
        // the curve would make the last assertion fail.
        var showerCurveIndex = RaceBalancingValues.WeatherCurveNames.ToList().IndexOf("Late shower");
        Assert.Equal(0, CountCarsOnHarderTyres(showerCurveIndex, 1, 3));
        // Places 4 to 9 in five races are 30 cars, of which 3 to 15 have to choose harder tyres.
        Assert.InRange(CountCarsOnHarderTyres(showerCurveIndex, 4, 9), 3, 15);

        // Counts the cars from place 'first' to place 'last' that
        // don't start on the softest tyres, in five races together.
        static int CountCarsOnHarderTyres(int weather, int first, int last) => Enumerable.Range(1, 5).Sum(seed =>
        {
            using var race =
                new TestRace(new RaceDefinition(Circuit.ECircuit.Tondela) { Laps = 6, WeatherCurve = weather },
                    seed: seed);
            // No frame has been run yet, so the standings still show the starting grid.
            return race.Session.standings.Count(car =>
                car.standingsPosition >= first && car.standingsPosition <= last
                && car.setup.tyreSet.tyreOption != SessionStrategy.TyreOption.First);
        });
    }

    [Fact]
    public void Computer_teams_plan_differently_for_a_shower_and_adapt_their_pit_stops_to_the_real_weather()
    {
        using var race = new TestRace(new RaceDefinition(Circuit.ECircuit.Tondela) { Laps = 10, WeatherCurve = 0 });
        // Joins the laps of each plan into a text, because Distinct compares texts by content but
        // lists by reference.
        var plans = race.Cars.ToArray().Select(other =>
            string.Join(' ', other.strategy.pitPlan.stints.Select(stint => stint.lapToPitOn)));
        Assert.True(plans.Distinct().Count() >= 3);

        // The first team hasn't expected the shower. The second team has
        // planned a stop on the third lap, but waits until it rains.
        foreach (var (car, plannedLap, stops) in new[]
            { (race.Car(0), AIPitPlan.kLapNeverReached, 7), (race.Car(2), 3, 6) })
        {
            // Replaces the computer's own plan, so the expected laps depend only on the stints
            // given here and on the weather.
            var plan = car.strategy.pitPlan;
            plan.stints.Clear();
            plan.stints.Add(new()
                { tyre = car.strategy.GetNewTyre(SessionStrategy.TyreOption.Third), lapToPitOn = plannedLap });
            if (plannedLap == 3)
                plan.stints.Add(new()
                {
                    tyre = car.strategy.GetNewTyre(SessionStrategy.TyreOption.Intermediates),
                    lapToPitOn = AIPitPlan.kLapNeverReached
                });
            // The race stands still here, so each call of IsReadyToPit stands for one more lap.
            // Five refusals followed by a yes give 6. The loop ends only when the plan agrees to a
            // stop.
            var lap = 1;
            while (!plan.IsReadyToPit()) lap++;
            // Both plans must end with light-tread tyres. The first one contains no such stint, so
            // it has to add the set itself.
            Assert.Equal((stops, TyreSet.Tread.LightTread), (lap, plan.GetNextTyreSet()?.GetTread()));
        }
    }

    [Fact]
    public void A_car_that_is_surprised_by_rain_makes_no_pit_stop_just_for_the_last_lap()
    {
        var drizzleCurveIndex = RaceBalancingValues.WeatherCurveNames.ToList().IndexOf("Drizzle");
        using var race = new TestRace(new RaceDefinition(Circuit.ECircuit.Doha, 1) { WeatherCurve = drizzleCurveIndex },
            seed: 111);
        // The whole race is needed, because the check looks at the stops of all cars, including
        // those made late.
        race.RunToEnd();
        Assert.DoesNotContain(race.Session.standings,
            car => car.timer.pitstopData.Exists(pitStop => pitStop.lapNumber == race.Session.lapCount - 1));
    }
}
