/*
 * Checks how cars choose tyres, plan and make pit stops, and follow the orders of players, also
 * under flags and in rain. Most tests build a TestRace, bring it to a certain point with RunUntil,
 * give an order through car.strategy and compare the reply or the later course of the race with
 * it. Cars 0 and 1 belong to the first team, which waits for orders when the race has one player.
 * Each race must be disposed, because it holds the thread's simulation context.
 */
using VLTShared;
using Status = VLTShared.SessionStrategy.Status;

namespace Tests;

public class StrategyTests
{
    /// <summary>
    /// Gives a race whose first car has completed one lap and is past gate 5 of the next. The
    /// caller owns the race and must dispose it. All teams have the same REL and no traits, so
    /// these make no difference between the cars.
    /// </summary>
    private static TestRace OnLapTwo(out RacingVehicle car, RaceSetup? setup = null)
    {
        var race = new TestRace(setup, players: 1, traits: "[]", edit: (_, team) => team.Car1Stats.REL = team.Car2Stats.REL = 98);
        // A lambda can't capture an out parameter, so the condition below uses a copy.
        var mine = car = race.Car(0);
        race.RunUntil(() => mine.timer.lap == 1 && mine.pathController.GetPreviousGate()!.id > 5);
        return race;
    }

    [Fact]
    public void Whoever_has_chosen_no_tyres_starts_on_those_that_his_crew_has_planned_with()
    {
        using var race = new TestRace(players: 10);
        foreach (var car in race.Cars)
        {
            // The tyres are set again, as for a player who comes back while the cars are on the grid.
            car.strategy.SetPlayerStartingTyres();
            // The comparison is by reference: the car must carry the very set that is in its plan,
            // not just one of the same compound.
            Assert.Same(car.strategy.pitPlan.stints[0].tyre, car.setup.tyreSet);
        }
    }

    [Fact]
    public void A_pit_order_does_what_it_says_and_nothing_else_calls_a_player_in()
    {
        using var race = OnLapTwo(out var car, new RaceSetup(Circuit.ECircuit.Tondela) { RuleSet = "Refuelling" });
        // The damage comes before the order, so that the crew has something to repair and the
        // reply contains a repair time.
        car.performance.carCondition.ReduceCarCondition(0.3f);

        // The first argument asks for new tyres of the given option, and the third for a repair.
        // The last two are about fuel, which this rule set allows to be added.
        var reply = car.strategy.OrderPit(true, SessionStrategy.TyreOption.Third, true, true, 2.4f);
        Assert.Equal(Status.Pitting, car.strategy.status);
        Assert.True(reply.TotalTime >= reply.TyreTime + reply.RepairTime && reply.TyreTime > 0 && reply.RepairTime > 0);

        race.RunUntil(() => car.timer.stops == 1);
        Assert.Equal(reply.Compound, car.setup.tyreSet.GetCompound());
        Assert.Equal(car.strategy.GetTyreCompound(SessionStrategy.TyreOption.Third), reply.Compound);
        Assert.InRange(car.performance.carCondition.carConditionNormalized, 0.8f, 1);
        Assert.InRange(car.performance.fuel.GetFuelLapsRemainingFloat(), 1.5f, 2f);
        // The stop may take up to a second longer than the reply has promised, but not less.
        Assert.InRange(car.timer.pitstopData[0].stopTime, reply.TotalTime, reply.TotalTime + 1);

        race.RunToEnd();
        Assert.Equal(1, car.timer.stops);
        // The second car belongs to the same player and got no order, so it must not stop at all.
        Assert.Equal(0, race.Car(1).timer.stops);
    }

    [Theory]
    [InlineData(40, true)]
    [InlineData(10, false)]
    public void A_pit_order_can_be_taken_back_until_the_pit_lane_is_near(int gatesBefore, bool isCancelled)
    {
        using var race = OnLapTwo(out var car);
        // The pit entry is a gate on the track, so the point for cancelling is counted back from
        // it: 40 gates before it is early enough, 10 is too late.
        var gate = race.Session.circuit.pitlaneEntryTrackPathID - gatesBefore;
        car.strategy.OrderPit(true, SessionStrategy.TyreOption.Second, false, false, 0);
        race.RunUntil(() => car.pathController.GetPreviousGate()!.id >= gate);

        // The result tells whether the order was taken back. If it is refused, the stop must still
        // take place, hence the one stop at the end.
        Assert.Equal(isCancelled, car.strategy.OrderCancelPit());
        race.RunToEnd();
        Assert.Equal(isCancelled ? 0 : 1, car.timer.stops);
    }

    [Fact]
    public void A_stop_that_was_called_off_leaves_nothing_for_the_next_one()
    {
        using var race = OnLapTwo(out var car);
        var fitted = car.setup.tyreSet;
        car.strategy.OrderPit(true, SessionStrategy.TyreOption.Wets, true, false, 0);
        Assert.True(car.strategy.OrderCancelPit());

        // Without a tyre change, the option is ignored: the reply names the compound that is
        // already fitted and a tyre time of 0. Wet tyres left over from the cancelled order would
        // show up here or in the check after the stop.
        var reply = car.strategy.OrderPit(false, SessionStrategy.TyreOption.First, true, false, 0);
        Assert.Equal((0, fitted.GetCompound()), (reply.TyreTime, reply.Compound));
        race.RunUntil(() => car.timer.stops == 1);
        Assert.Same(fitted, car.setup.tyreSet);
    }

    [Fact]
    public void Whoever_orders_again_waits_for_all_of_the_work()
    {
        using var race = OnLapTwo(out var car);
        var nothing = car.strategy.OrderPit(false, SessionStrategy.TyreOption.First, false, false, 0);
        var all = car.strategy.OrderPit(true, SessionStrategy.TyreOption.Second, true, false, 0);
        // The first reply contains only the time that a stop without any work takes. The second
        // order must add the time for tyres and repair to it, with a tenth of a second as
        // tolerance.
        Assert.True(all.TotalTime >= nothing.TotalTime + all.TyreTime + all.RepairTime - .1f && all.TyreTime > 0 && all.RepairTime > 0);
        race.RunUntil(() => car.timer.stops == 1);
        Assert.InRange(car.timer.pitstopData[0].stopTime, all.TotalTime, all.TotalTime + 1);
    }

    [Fact]
    public void Calling_a_stop_off_and_ordering_it_again_makes_it_no_faster()
    {
        using var race = OnLapTwo(out var car);
        var first = Order();
        Assert.True(car.strategy.OrderCancelPit());
        // The totals must be exactly equal. Any work credited from the cancelled order would make
        // the second one smaller.
        Assert.Equal(first, Order());

        float Order() => car.strategy.OrderPit(true, SessionStrategy.TyreOption.Second, false, false, 0).TotalTime;
    }

    [Fact]
    public void A_crew_does_not_call_off_the_stop_of_a_car_without_tyres()
    {
        using var race = OnLapTwo(out var car);
        car.strategy.OrderPit(true, SessionStrategy.TyreOption.Second, false, false, 0);
        car.setup.tyreSet.SetCondition(0);
        // CancelPit is the crew's own decision, unlike the player's OrderCancelPit. At a tyre
        // condition of 0 it leaves the stop in place, and at 0.1 it removes it.
        car.strategy.CancelPit();
        Assert.Equal(Status.Pitting, car.strategy.status);

        car.setup.tyreSet.SetCondition(0.1f);
        car.strategy.CancelPit();
        Assert.Equal(Status.NoActionRequired, car.strategy.status);
    }

    /// <summary>
    /// Under a safety car, the computer also calls in cars whose tyres won't
    /// last until the end. Under a virtual one, it keeps to the planned stops.
    /// </summary>
    [Theory]
    [InlineData(SessionManager.Flag.SafetyCar, 0.34f, true)]
    [InlineData(SessionManager.Flag.SafetyCar, 0.36f, false)]
    [InlineData(SessionManager.Flag.VirtualSafetyCar, 0.34f, false)]
    public void Whoever_would_not_reach_the_end_stops_under_a_safety_car(SessionManager.Flag flag, float condition, bool stops)
    {
        // Without players, the computer decides for all cars, including the first.
        using var race = new TestRace(new RaceSetup(Circuit.ECircuit.Tondela) { Laps = 12 });
        var car = race.Car(0);
        race.RunUntil(() => car.timer.lap == 1 && car.pathController.GetPreviousGate()!.id > 5);
        // The two values lie on either side of the limit for the laps that remain here: 0.34 is
        // too little to reach the end, 0.36 is enough.
        car.setup.tyreSet.SetCondition(condition);
        race.Session.SetDesiredFlag(flag);
        // The status is read only once the car itself reacts to the flag, not when the flag is
        // requested.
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
    public void Whoever_is_past_the_pit_entry_comes_in_a_lap_later(bool retires)
    {
        using var race = new TestRace(new RaceSetup(Circuit.ECircuit.Tondela) { Laps = 12 });
        race.Race.StepSingly();
        var (car, entry) = (race.Car(0), race.Session.circuit.pitlaneEntryTrackPathID);
        // The gate must match exactly, so this waits for the moment just after the pit entry,
        // where the car can't turn in any more.
        race.RunUntil(() => car.timer.lap == 1 && car.pathController.GetPreviousGate()!.id == entry + 3);
        if (retires) car.behaviourManager.ChangeBehaviour(AIBehaviourStateManager.Behaviour.Retired);
        else car.strategy.PlanPitstop();
        race.RunUntil(() => car.pathController.currentPathType != PathController.PathType.Track);
        // The car must be close to the first gate of the path it has changed to. A car that cut
        // through the wall would join that path further along.
        Assert.InRange((car.transform.position - car.pathController.GetCurrentPathData().GetFirstGate().position).magnitude, 0, 12);
    }

    [Fact]
    public void Who_breaks_down_on_his_last_lap_finishes_behind_all_who_cross_the_line()
    {
        using var race = new TestRace(new RaceSetup(Circuit.ECircuit.Tondela) { Laps = 2 });
        // In a race of two laps, a leader with one completed lap is on his last. The range stops
        // him close to the line, but before it.
        race.RunUntil(() => race.Session.standings[0] is { timer.lap: 1 } first && first.pathController.GetDistanceAlongPath01(PathController.PathType.Track) is > .9f and < .99f);
        var leader = race.Session.standings[0];
        leader.behaviourManager.ChangeBehaviour(AIBehaviourStateManager.Behaviour.Retired);
        race.RunUntil(() => race.Session.hasSessionEnded);
        Assert.Same(leader, race.Session.standings[^1]);
    }

    [Theory]
    [InlineData(4)]
    [InlineData(5)]
    public void An_early_stop_under_a_virtual_safety_car_asks_for_none_just_before_the_flag(int seed)
    {
        using var race = new TestRace(new RaceSetup(Circuit.ECircuit.Singapore) { Laps = 7 }, seed: seed);
        var called = false;
        race.Race.RunToEnd(() =>
        {
            // The flag is requested once, in the first call in which the session has reached lap
            // 2. Later calls return early.
            if (called || race.Session.lap < 2) return;
            called = true;
            race.Session.SetDesiredFlag(SessionManager.Flag.VirtualSafetyCar);
        });
        // A lookup gives an empty sequence for a lap without stops, so the counts below need no
        // special case.
        var stops = race.Session.standings.SelectMany(car => car.timer.pitstopData).ToLookup(stop => stop.lapNumber);
        Assert.True(stops[2].Count() + stops[3].Count() >= 8);
        Assert.InRange(stops[6].Count(), 0, 2);
    }

    [Fact]
    public void Small_tanks_are_filled_in_time()
    {
        using var race = new TestRace(new RaceSetup(Circuit.ECircuit.Tondela) { RuleSet = "Refuelling", Laps = 9 });
        var dry = new HashSet<int>();
        race.Race.RunToEnd(() =>
        {
            // Only cars that still race count. One that runs dry after the chequered flag or after
            // retiring doesn't matter. The set counts each car once, however many frames it stays
            // dry.
            foreach (var car in race.Cars)
                if (car.performance.fuel.IsOutOfFuel() && !car.timer.hasSeenChequeredFlag && !car.behaviourManager.isOutOfRace)
                    dry.Add(car.id);
        });
        Assert.InRange(dry.Count, 0, 2);
        Assert.All(race.Session.standings, car => Assert.InRange(car.timer.stops, 1, 3));
    }

    [Fact]
    public void Modes_that_the_car_does_not_have_are_refused()
    {
        // Every first car gets only the engine modes Medium and High, so Overtake below is one
        // that it doesn't have.
        using var race = new TestRace(players: 1, traits: "[]", edit: (_, team) => team.Car1Stats.EM = [(int)EngineMode.Medium, (int)EngineMode.High]);
        var car = race.Car(0);
        car.strategy.OrderStrategy(EngineMode.High, DrivingStyle.Attack, SessionStrategy.TeamOrders.Race);
        Assert.Equal((EngineMode.High, DrivingStyle.Attack, false), Modes());

        car.strategy.OrderStrategy(EngineMode.Overtake, DrivingStyle.SuperConserve, SessionStrategy.TeamOrders.AllowTeamMateThrough);
        // The modes are refused, but the team order in the same call is still accepted: engine and
        // driving style stay as they were, and only the last value changes.
        Assert.Equal((EngineMode.High, DrivingStyle.Attack, true), Modes());

        (EngineMode, DrivingStyle, bool) Modes() =>
            (car.performance.fuel.engineMode, car.performance.drivingStyleMode, car.strategy.usedTeamOrders);
    }

    [Fact]
    public void A_team_order_opens_the_door_to_the_team_mate_alone()
    {
        using var race = OnLapTwo(out _);
        race.Car(0).strategy.SetTeamOrders(SessionStrategy.TeamOrders.AllowTeamMateThrough);
        // The team mate gets past in all of 100 attempts. For car 2, from another team, chance
        // still decides, so it must succeed at least once and fail at least once.
        Assert.Equal(100, Passes(race.Car(1)));
        Assert.InRange(Passes(race.Car(2)), 1, 99);

        int Passes(RacingVehicle attacker) => Enumerable.Range(0, 100)
            .Count(_ => OvertakeDirector.CalculateOvertakeAttempt(attacker, race.Car(0), null, null));
    }

    [Fact]
    public void A_team_order_costs_no_time_until_the_team_mate_is_there()
    {
        using var race = OnLapTwo(out var car);
        // The car must not be giving way yet, or the cost measured first would already include it.
        Assert.NotEqual(AIBehaviourStateManager.Behaviour.TeamOrder, car.behaviourManager.currentBehaviourType);
        var before = Cost();
        car.strategy.SetTeamOrders(SessionStrategy.TeamOrders.AllowTeamMateThrough);
        Assert.Equal(before, Cost());

        float Cost()
        {
            // The performance is calculated anew before the impact is read. Otherwise the second
            // reading could still be the one from before the order.
            car.performance.GetRacingPerformance();
            return car.performance.GetImpact(SessionPerformance.Impacts.DriverPerformance)!.timeCost;
        }
    }

    [Fact]
    public void A_team_order_waits_while_nobody_may_pass()
    {
        using var race = OnLapTwo(out _);
        foreach (var car in race.Cars) car.strategy.SetTeamOrders(SessionStrategy.TeamOrders.AllowTeamMateThrough);
        // This first shows that the order does make someone give way, without which the check
        // under yellow would prove nothing.
        race.RunUntil(IsAnyoneGivingWay);
        race.Session.SetDesiredFlag(SessionManager.Flag.Yellow);
        for (var frame = 0; frame < 50; frame++)
        {
            // The check comes before the first frame, so the yellow flag must end the giving way
            // at once and not only with the next update.
            Assert.False(IsAnyoneGivingWay());
            race.Race.RunFrame();
        }
        race.Session.SetDesiredFlag(SessionManager.Flag.Green);
        race.RunUntil(IsAnyoneGivingWay);

        bool IsAnyoneGivingWay() => race.Session.standings.Exists(car => car.behaviourManager.currentBehaviourType == AIBehaviourStateManager.Behaviour.TeamOrder);
    }

    [Theory]
    [InlineData(SessionManager.Flag.Green, true)]
    [InlineData(SessionManager.Flag.Yellow, false)]
    public void Nobody_is_passed_under_yellow(SessionManager.Flag flag, bool passes)
    {
        using var race = OnLapTwo(out _);
        // The safety car is switched off, so that the flag alone decides whether cars may pass.
        race.Session.raceDirector.safetyCarDirector.SetState(SafetyCarDirector.State.InActive);
        race.Session.SetDesiredFlag(flag);
        // Cars that are already side by side may still pass.
        Run(20);
        // The list is copied, because the places before must not change while the race goes on.
        var before = race.Session.standings.ToList();
        Run(150);
        // Holds the earlier places of the cars in their present order, without those that have
        // pitted. 0, 1, 3 is still ascending, so nobody was passed, whereas 0, 2, 1 means that one
        // car has overtaken another.
        var places = race.Session.standings.Where(car => car.timer.stops == 0 && !car.pathState.IsInPitlaneArea()).Select(car => before.IndexOf(car)).ToArray();
        // Enough cars must be left for the comparison to mean something.
        Assert.InRange(places.Length, 15, 20);
        Assert.Equal(passes, !places.SequenceEqual(places.Order()));

        void Run(int frames)
        {
            for (var frame = 0; frame < frames; frame++) race.Race.RunFrame();
        }
    }

    /// <summary>
    /// Under the TwoCompounds rules, an order for the second option is filled with the compound of
    /// the third. Under the standard rules, each option gives its own.
    /// </summary>
    [Theory]
    [InlineData("Standard", SessionStrategy.TyreOption.Second, SessionStrategy.TyreOption.Second)]
    [InlineData("TwoCompounds", SessionStrategy.TyreOption.Second, SessionStrategy.TyreOption.Third)]
    [InlineData("Standard", SessionStrategy.TyreOption.Wets, SessionStrategy.TyreOption.Wets)]
    public void With_two_compounds_the_second_is_the_hardest(
        string rules, SessionStrategy.TyreOption ordered, SessionStrategy.TyreOption fitted)
    {
        using var race = new TestRace(new RaceSetup(Circuit.ECircuit.Tondela) { RuleSet = rules });
        var strategy = race.Car(0).strategy;
        Assert.Equal(strategy.GetTyreCompound(fitted), strategy.GetNewTyre(ordered).GetCompound());
    }

    [Fact]
    public void Behind_the_first_three_some_wait_for_a_late_shower_on_harder_tyres()
    {
        Assert.Equal(0, CountHarder(-1, 1, 9));
        var shower = SimContent.WeatherCurveNames.ToList().IndexOf("Late shower");
        Assert.Equal(0, CountHarder(shower, 1, 3));
        // Six places in five races make 30 starts, of which 3 to 15 must be on harder tyres: some
        // teams gamble, but not the majority.
        Assert.InRange(CountHarder(shower, 4, 9), 3, 15);

        // How many cars in these places start on harder tyres than the softest, in five races together.
        static int CountHarder(int weather, int first, int last) => Enumerable.Range(1, 5).Sum(seed =>
        {
            using var race = new TestRace(new RaceSetup(Circuit.ECircuit.Tondela) { Laps = 6, WeatherCurve = weather }, seed: seed);
            // The race hasn't moved since it was built, so these are starting places and starting
            // tyres.
            return race.Session.standings.Count(car =>
                car.standingsPosition >= first && car.standingsPosition <= last && car.setup.tyreSet.tyreOption != SessionStrategy.TyreOption.First);
        });
    }

    [Fact]
    public void Computer_teams_read_a_shower_differently_and_whoever_was_wrong_comes_in()
    {
        using var race = new TestRace(new RaceSetup(Circuit.ECircuit.Tondela) { Laps = 10, WeatherCurve = 0 });
        // The plans are compared as text, because Distinct would otherwise compare objects. The
        // query runs only when it is counted, which must happen before the loop below changes two
        // of the plans.
        var plans = race.Cars.ToArray().Select(other => string.Join(' ', other.strategy.pitPlan.stints.Select(stint => stint.lapToPitOn)));
        Assert.True(plans.Distinct().Count() >= 3);

        // The first team hasn't planned for the shower. The second one had planned to stop for it on the third lap, and waits until it comes.
        foreach (var (car, planned, stops) in new[] { (race.Car(0), AIPitPlan.kNever, 7), (race.Car(2), 3, 6) })
        {
            var plan = car.strategy.pitPlan;
            plan.stints.Clear();
            plan.stints.Add(new() { tyre = car.strategy.GetNewTyre(SessionStrategy.TyreOption.Third), lapToPitOn = planned });
            // Only the car that planned for the shower has a set of intermediates in its plan. The
            // other must get suitable tyres although its plan has no next stint.
            if (planned == 3) plan.stints.Add(new() { tyre = car.strategy.GetNewTyre(SessionStrategy.TyreOption.Intermediates), lapToPitOn = AIPitPlan.kNever });
            // No race is run here. Each call of IsReadyToPit stands for a lap, so lap is the
            // number of the call that first says yes: the seventh for the first car, the sixth for
            // the other.
            var lap = 1;
            while (!plan.IsReadyToPit()) lap++;
            Assert.Equal((stops, TyreSet.Tread.LightTread), (lap, plan.GetNextTyreSet()?.GetTread()));
        }
    }

    [Fact]
    public void Whoever_rain_has_surprised_stops_for_no_single_lap()
    {
        var drizzle = SimContent.WeatherCurveNames.ToList().IndexOf("Drizzle");
        using var race = new TestRace(new RaceSetup(Circuit.ECircuit.Doha, 1) { WeatherCurve = drizzle }, seed: 111);
        race.RunToEnd();
        // A stop with this lap number would leave the new tyres hardly any distance to pay off, so
        // no car may have one.
        Assert.DoesNotContain(race.Session.standings, car => car.timer.pitstopData.Exists(stop => stop.lapNumber == race.Session.lapCount - 1));
    }
}
