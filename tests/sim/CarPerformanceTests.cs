/*
 * Checks how a car's fuel, tyres, condition, driver and team statistics turn into lost time or lap
 * time. Each test builds its own TestRace, changes one influence and reads the result from the
 * car's performance. Changes to fuel or tyres are followed by a direct call of OnEnterGate, which
 * updates the time costs, the critical issues and the engine lock without waiting for the car to
 * reach a gate. The race must stay undisposed while values are read, since some code finds it
 * through RaceManager.instance.
 */
using VLTShared;

namespace Tests;

public class CarPerformanceTests
{
    /// <summary>Estimates a car's lap time in seconds.</summary>
    /// <param name="timeCost">
    /// The time that the car loses in the lap, in seconds. All other time losses are switched off.
    /// </param>
    private static double EstimateLapSeconds(RacingVehicle car, float timeCost)
    {
        // Leaves only the team's impact active, so the given cost is the only one in the estimate.
        // The other impacts stay switched off on this car afterwards.
        for (var impact = SessionPerformance.Impacts.DriverForm; impact < SessionPerformance.Impacts.Count; impact++)
            car.performance.GetPerformanceImpact(impact)!.SetActive(
                impact == SessionPerformance.Impacts.TeamPerformance);
        var lapTimeImpact = car.performance.GetPerformanceImpact(SessionPerformance.Impacts.TeamPerformance)!;
        // The cost adds up over calls, and the tests estimate several times with the same car.
        // Without clearing, 2.5 after 2.3 would count as 4.8 seconds.
        lapTimeImpact.ClearTimeCost();
        lapTimeImpact.IncreaseTimeCost(timeCost);
        return SimulationLapTimeModel.EstimateLapTime(
            car.performance.GetRacingPerformance(), RaceManager.instance.sessionManager.circuit).TotalSeconds;
    }

    [Fact]
    public void Small_time_losses_are_ignored_and_larger_ones_lengthen_the_lap_by_about_the_lost_time()
    {
        using var race = new TestRace();
        var car = race.Car(0);
        var best = EstimateLapSeconds(car, 0);

        // A negative cost must not make the car faster than its best lap. The comparison is exact
        // to three decimals.
        Assert.Equal(best, EstimateLapSeconds(car, -5), 3);
        Assert.Equal(best, EstimateLapSeconds(car, 2.3f), 3);
        // The limit for ignored losses lies between 2.3 and 2.5 seconds. Above it the whole loss
        // counts and not just the part over the limit, which would be 0.2 seconds at most here.
        Assert.InRange(EstimateLapSeconds(car, 2.5f) - best, 1.5, 3.5);
        Assert.InRange(EstimateLapSeconds(car, 10) - EstimateLapSeconds(car, 5), 3.5, 6.5);
        // Even an absurd cost has a bounded effect, so the lap time stays below six times the best
        // one.
        Assert.True(EstimateLapSeconds(car, 1000) < 6 * best, "No cost may stop a car.");
    }

    [Theory]
    [InlineData(2.3f, 3)]
    [InlineData(2f, 2)]
    public void A_partly_used_lap_of_fuel_weighs_as_much_as_a_whole_one(float laps, int expectedLaps)
    {
        using var race = new TestRace();
        var fuel = race.Car(0).performance.fuel;
        fuel.SetFuelLevel(laps, 0);
        // Started laps are rounded up, so 2.3 gives 3, while exactly 2 stays 2.
        Assert.Equal(expectedLaps, fuel.GetFuelLapsRemaining());
    }

    [Fact]
    public void An_empty_tank_is_a_critical_issue_and_costs_a_lot_of_time()
    {
        using var race = new TestRace();
        var car = race.Car(0);
        race.RunUntil(() => car.timer.lap == 1);
        // Fuel costs time before the tank is emptied too, so only the increase is checked.
        var timeCostBefore = GetTimeCost(car, SessionPerformance.Impacts.Fuel);

        car.performance.fuel.SetFuelLevel(0, 1);
        // Setting the level alone does not show in the time cost, so the update at a gate is
        // triggered by hand.
        car.performance.OnEnterGate();

        Assert.True(car.performance.IsExperiencingCriticalIssue());
        Assert.InRange(GetTimeCost(car, SessionPerformance.Impacts.Fuel) - timeCostBefore, 20, 40);
    }

    private static float GetTimeCost(RacingVehicle car, SessionPerformance.Impacts performanceImpact) =>
        car.performance.GetPerformanceImpact(performanceImpact)!.timeCost;

    /// <summary>
    /// Improves one statistic of one of the team's two cars, such
    /// as its speed, and compares both cars before and after that.
    /// </summary>
    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void A_strength_of_one_car_helps_that_car_and_not_its_team_mate(int side)
    {
        // Each measured value must grow when the car gets better. Crew time and fuel burn are
        // better when they are low, so they are negated; PIT is improved by lowering it from 4 to
        // 2.
        CheckAdvantage(stats => stats.PERF01 = 1, car => car.performance.GetRacingPerformance().topSpeed);
        CheckAdvantage(stats => stats.PIT = 2, car => -car.setup.EstimateCrewWorkTime(true, false));
        CheckAdvantage(stats => stats.REL = 100, car => car.performance.carCondition.carConditionNormalized);
        CheckAdvantage(stats => stats.FE = 100, car => -car.performance.fuel.GetFuelBurnRate());
        CheckAdvantage(stats => stats.FE = 100, car => -car.performance.fuel.GetFuelBurnRate(EngineMode.Medium));

        void CheckAdvantage(Action<TeamRaceStats.CarRaceStats> improveStats, Func<RacingVehicle, float> getValue)
        {
            // Measures two separate races, one without the change and one with it. For side 1 the
            // lead of the second car over the first must grow by more than 0.01.
            var valuesWithoutImprovement = MeasureStrengthOfBothCars(_ => { });
            var valuesWithImprovement = MeasureStrengthOfBothCars(improveStats);
            // Both cars may gain a little, so only the difference between them counts.
            Assert.True(valuesWithImprovement[side] - valuesWithImprovement[1 - side]
                > valuesWithoutImprovement[side] - valuesWithoutImprovement[1 - side] + 0.01f);

            float[] MeasureStrengthOfBothCars(Action<TeamRaceStats.CarRaceStats> change)
            {
                // Gives all cars the same statistics and no traits, so that the change is the only
                // difference added. It is made for one car of team 0, whose cars are the two that
                // are measured.
                using var race = new TestRace(traits: "[]", editTeam: (team, stats) =>
                {
                    stats.Car1Stats.PERF01 = 0.5f;
                    stats.Car1Stats.PIT = 4;
                    stats.Car1Stats.REL = 60;
                    stats.Car1Stats.FE = 40;
                    stats.Car2Stats.PERF01 = 0.5f;
                    stats.Car2Stats.PIT = 4;
                    stats.Car2Stats.REL = 60;
                    stats.Car2Stats.FE = 40;
                    if (team == 0) change(side == 0 ? stats.Car1Stats : stats.Car2Stats);
                });
                // The values are read before the race is disposed at the end of the method.
                return [getValue(race.Car(0)), getValue(race.Car(1))];
            }
        }
    }

    /// <summary>
    /// The cars range from a beginner's to those of the highest tier,
    /// so without the lobby's limit their lap times would differ more.
    /// </summary>
    [Theory]
    [InlineData(Circuit.ECircuit.Tondela, 0.1f, 0)]
    [InlineData(Circuit.ECircuit.Monaco, 0.1f, 0)]
    [InlineData(Circuit.ECircuit.Tondela, 6, 2)]
    public void In_a_race_with_friends_lap_times_differ_no_more_than_the_lobby_allows(Circuit.ECircuit circuit,
        float maxSecondsBetweenLapTimes, float minSecondsBetweenLapTimes)
    {
        // Strength rises with the team's number: team 0 gets 200 and team 5 gets 400. The lobby
        // option is a share of the largest range, so the wanted seconds are divided by it.
        using var race = new TestRace(new(circuit),
            editTeam: (team, stats) => stats.Car1Stats.PERF = stats.Car2Stats.PERF = 200 + 40 * team,
            lobbyOptions: new()
                { performanceNormalized = maxSecondsBetweenLapTimes / PWFLobbyOptions.performanceMaxRange });
        // Compares the cars' best possible lap times. They don't include
        // the time that is lost through tyres, fuel and drivers.
        var laps = Array.ConvertAll(race.Cars.ToArray(), car => car.performance.estimatedBestLapTime);
        // The first car is the weakest and has the longest lap, so the difference is positive. The
        // case with a minimum of 2 seconds shows that a wide limit does not make all cars equal.
        Assert.InRange(laps[0] - laps[^1], minSecondsBetweenLapTimes, maxSecondsBetweenLapTimes);
    }

    [Fact]
    public void A_driver_drives_faster_while_he_is_overtaking()
    {
        using var race = new TestRace(new RaceDefinition(Circuit.ECircuit.Tondela) { Laps = 5 });
        List<float> driverTimeLossesWithoutOvertaking = [], driverTimeLossesWhileOvertaking = [];
        // Sorts the driver's time loss of every car by whether it is overtaking at that moment.
        race.Race.RunToEnd(() =>
        {
            foreach (var car in race.Cars)
                (car.behaviourManager.currentBehaviourType == AIBehaviourStateManager.Behaviour.Overtaking
                        ? driverTimeLossesWhileOvertaking
                        : driverTimeLossesWithoutOvertaking)
                    .Add(GetTimeCost(car, SessionPerformance.Impacts.DriverPerformance));
        });
        // The gain must be more than a second on average. Average throws on an empty list, so the
        // test also fails if nobody ever overtakes.
        Assert.True(driverTimeLossesWhileOvertaking.Average() < driverTimeLossesWithoutOvertaking.Average() - 1);
    }

    [Fact]
    public void A_car_that_would_run_out_of_fuel_is_locked_in_its_most_economical_engine_mode()
    {
        using var race = new TestRace(players: 1, editTeam: (_, team) => team.Car1Stats.EM = [1, 2, 3]);
        var car = race.Car(0);
        var fuel = car.performance.fuel;
        // Starts in another mode than the expected one, so that Low below can only come from the
        // lock.
        fuel.SetEngineMode(EngineMode.Overtake, false);
        race.RunUntil(() => car.timer.lap == 2);

        // Fuel for one lap is not enough for the laps that remain, which makes the next gate lock
        // the engine mode.
        fuel.SetFuelLevel(1, race.Session.GetLapsRemaining());
        car.performance.OnEnterGate();
        Assert.True(fuel.isEngineModeLocked);
        Assert.Equal(EngineMode.Low, fuel.engineMode);

        // A full tank removes the reason for the lock, and the next gate must lift it again.
        fuel.SetFuelLevel(fuel.fuelTankLapCountCapacity, race.Session.GetLapsRemaining());
        car.performance.OnEnterGate();
        Assert.False(fuel.isEngineModeLocked);
    }

    [Fact]
    public void Tyres_cost_more_time_with_age_and_most_when_they_are_worn_out()
    {
        using var race = new TestRace();
        var car = race.Car(0);
        var tyres = car.strategy.GetNewTyre(SessionStrategy.TyreOption.First);
        var high = tyres.highPerformanceRange;
        Assert.Equal(high.timeCost, tyres.GetTimeCost());

        // One unit beyond the best range is enough to fall into the medium one.
        tyres.ApplyTyreWear(high.maxDistance + 1);
        Assert.Equal(tyres.mediumPerformanceRange.timeCost, tyres.GetTimeCost());
        // This wear comes on top of the earlier one, so the total lies beyond the medium range.
        tyres.ApplyTyreWear(tyres.mediumPerformanceRange.maxDistance);
        Assert.Equal(tyres.lowPerformanceRange.timeCost, tyres.GetTimeCost());
        Assert.True(tyres.lowPerformanceRange.timeCost > high.timeCost);

        race.RunUntil(() => car.timer.hasCrossedStartLine);
        // Wears out the tyres that are on the car, while the set above was only asked for its
        // costs.
        car.setup.tyreSet.SetCondition(0);
        car.performance.OnEnterGate();
        Assert.True(car.performance.IsExperiencingCriticalIssue());
        // Other tyre losses may come on top, so the cost of worn-out tyres is only a lower bound.
        Assert.True(GetTimeCost(car, SessionPerformance.Impacts.Tyres) >= tyres.GetCliffConditionTimeCost());
    }

    [Theory]
    [InlineData(0f, TyreSet.Tread.Slick)]
    [InlineData(0.35f, TyreSet.Tread.LightTread)]
    [InlineData(0.9f, TyreSet.Tread.HeavyTread)]
    public void Each_amount_of_water_has_its_best_tyre_tread(float water, TyreSet.Tread best)
    {
        using var race = new TestRace();
        // Goes through the treads in the order of the enum. Exactly the best one reaches full grip
        // of 1, and the others must stay below it.
        for (var tread = TyreSet.Tread.Slick; tread <= TyreSet.Tread.HeavyTread; tread++)
        {
            var grip = TyrePerformance.GetPerformanceForSurfaceWater(tread, water);
            if (tread == best)
                Assert.Equal(1, grip);
            else
                Assert.True(grip < 1);
        }
    }

    [Theory]
    [InlineData(0.5f, 0.485f, false)]
    [InlineData(0.5f, 0.495f, true)]
    public void A_car_retires_when_its_condition_is_almost_0(float condition, float loss, bool shouldRetire)
    {
        // Reliability is given in percent, so a condition of 0.5 becomes 50 and the car starts the
        // race half worn.
        using var race = new TestRace(editTeam: (_, team) => team.Car1Stats.REL = (int)(condition * 100));
        var car = race.Car(0);
        // A loss of 0.485 leaves 0.015 and the car goes on, while 0.495 leaves 0.005 and it
        // retires. The limit lies between them, so it is not exactly 0.
        car.performance.carCondition.ReduceCarCondition(loss);
        Assert.Equal(shouldRetire, car.behaviourManager.isRetired);

        // A repair restores the full condition, for the retired car as well.
        car.performance.carCondition.RepairVehicle();
        Assert.True(car.performance.carCondition.isAtMaxCondition);
    }
}
