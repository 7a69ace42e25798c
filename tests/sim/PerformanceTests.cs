/*
 * Checks what costs a car time and how the parts of its performance affect each other: fuel,
 * tyres, condition, drivers and the teams' values. The tests set a level or a rating on a car of a
 * TestRace and read the time cost, the estimated lap time or the state that follows. After a level
 * is changed by hand, OnEnterGate has to be called before the costs are read, because it brings
 * them up to date without driving on.
 */
using VLTShared;

namespace Tests;

public class PerformanceTests
{
    /// <summary>The car's lap time in seconds if <paramref name="timeCost"/>, also in seconds, is its only time loss.</summary>
    private static double LapAt(RacingVehicle car, float timeCost)
    {
        // Switches off all impacts except TeamPerformance, which then carries the whole cost. They
        // stay that way for the rest of the race.
        for (var impact = SessionPerformance.Impacts.DriverForm; impact < SessionPerformance.Impacts.Count; impact++)
            car.performance.GetImpact(impact)!.SetActive(impact == SessionPerformance.Impacts.TeamPerformance);
        var only = car.performance.GetImpact(SessionPerformance.Impacts.TeamPerformance)!;
        // Costs add up, so the cost of an earlier call has to be removed first.
        only.ClearTimeCost();
        only.IncreaseTimeCost(timeCost);
        // The circuit comes from RaceManager.instance, so the caller must have created a race
        // before.
        return SimulationLapTimeModel.EstimateLapTime(
            car.performance.GetRacingPerformance(), RaceManager.instance.sessionManager.circuit).TotalSeconds;
    }

    [Fact]
    public void Small_time_costs_pass_unnoticed_and_larger_ones_cost_what_they_say()
    {
        using var race = new TestRace();
        var car = race.Car(0);
        var best = LapAt(car, 0);

        // A negative cost must not make the car faster than its best.
        Assert.Equal(best, LapAt(car, -5), 3);
        Assert.Equal(best, LapAt(car, 2.3f), 3);
        // The threshold lies between 2.3 and 2.5 seconds. Beyond it the whole cost counts, about
        // 2.5 seconds, and not just the part above the threshold.
        Assert.InRange(LapAt(car, 2.5f) - best, 1.5, 3.5);
        Assert.InRange(LapAt(car, 10) - LapAt(car, 5), 3.5, 6.5);
        Assert.True(LapAt(car, 1000) < 6 * best, "No cost may stop a car.");
    }

    /// <summary>
    /// A part of a lap is rounded up, so 2.3 laps count as 3, while 2 stay 2.
    /// </summary>
    [Theory]
    [InlineData(2.3f, 3)]
    [InlineData(2f, 2)]
    public void A_started_lap_of_fuel_weighs_like_a_whole_one(float laps, int counted)
    {
        using var race = new TestRace();
        var fuel = race.Car(0).performance.fuel;
        fuel.SetFuelLevel(laps, 0);
        Assert.Equal(counted, fuel.GetFuelLapsRemaining());
    }

    [Fact]
    public void An_empty_tank_is_a_critical_issue_until_the_flag()
    {
        using var race = new TestRace();
        var car = race.Car(0);
        race.RunUntil(() => car.timer.lap == 1);
        // Fuel already costs some time through its weight, so the test measures the increase over
        // this value.
        var before = TimeCost(car, SessionPerformance.Impacts.Fuel);

        car.performance.fuel.SetFuelLevel(0, 1);
        car.performance.OnEnterGate();

        Assert.True(car.performance.IsExperiencingCriticalIssue());
        Assert.InRange(TimeCost(car, SessionPerformance.Impacts.Fuel) - before, 20, 40);
    }

    private static float TimeCost(RacingVehicle car, SessionPerformance.Impacts impact) =>
        car.performance.GetImpact(impact)!.timeCost;

    /// <summary>Compares a team's two cars before and after one of them gets a better value.</summary>
    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void What_a_car_is_good_at_helps_it_and_not_the_other_one(int side)
    {
        // A figure has to grow when the car improves. Pit stop times and fuel consumption are
        // better when lower, so they are negated.
        Helps(stats => stats.PERF01 = 1, car => car.performance.GetRacingPerformance().topSpeed);
        Helps(stats => stats.PIT = 2, car => -car.setup.ExpectTime(true, false));
        Helps(stats => stats.REL = 100, car => car.performance.carCondition.carConditionNormalized);
        Helps(stats => stats.FE = 100, car => -car.performance.fuel.GetFuelBurnRate());
        Helps(stats => stats.FE = 100, car => -car.performance.fuel.GetFuelBurnRate(EngineMode.Medium));

        void Helps(Action<TeamRaceStats.CarRaceStats> better, Func<RacingVehicle, float> figure)
        {
            // If the lead of the tested car over its team mate was 0 before, it must now be more
            // than 0.01.
            var (before, after) = (Figures(_ => { }), Figures(better));
            // Both cars may gain a little, so only the difference between them counts.
            Assert.True(after[side] - after[1 - side] > before[side] - before[1 - side] + 0.01f);

            float[] Figures(Action<TeamRaceStats.CarRaceStats> change)
            {
                // Both cars of every team start with equal values, so a new difference between
                // them comes from the change alone.
                using var race = new TestRace(traits: "[]", edit: (team, stats) =>
                {
                    (stats.Car1Stats.PERF01, stats.Car1Stats.PIT, stats.Car1Stats.REL, stats.Car1Stats.FE) = (0.5f, 4, 60, 40);
                    (stats.Car2Stats.PERF01, stats.Car2Stats.PIT, stats.Car2Stats.REL, stats.Car2Stats.FE) = (0.5f, 4, 60, 40);
                    // Team 0 owns cars 0 and 1, the two whose figures are returned.
                    if (team == 0) change(side == 0 ? stats.Car1Stats : stats.Car2Stats);
                });
                return [figure(race.Car(0)), figure(race.Car(1))];
            }
        }
    }

    /// <summary>The cars range from a beginner's to those of the highest tier.</summary>
    [Theory]
    [InlineData(Circuit.ECircuit.Tondela, 0.1f, 0)]
    [InlineData(Circuit.ECircuit.Monaco, 0.1f, 0)]
    [InlineData(Circuit.ECircuit.Tondela, 6, 2)]
    public void Friends_cars_lie_no_further_apart_than_their_room_has_set(Circuit.ECircuit circuit, float spread, float min)
    {
        // Teams get better by 40 points each, so car 0 is the slowest and the last car the
        // fastest. The wanted spread in seconds is divided by the largest one to get the
        // normalized option.
        using var race = new TestRace(new(circuit), edit: (team, stats) => stats.Car1Stats.PERF = stats.Car2Stats.PERF = 200 + 40 * team, room: new() { performanceNormalized = spread / PWFLobbyOptions.performanceMaxRange });
        // The time that tyres, fuel and drivers cost is added to these lap times.
        var laps = Array.ConvertAll(race.Cars.ToArray(), car => car.performance.estimatedBestLapTime);
        // The lower limit of 2 in the last case makes sure that a wide setting really separates
        // the cars.
        Assert.InRange(laps[0] - laps[^1], min, spread);
    }

    [Fact]
    public void Whoever_attacks_drives_faster_than_he_does_alone()
    {
        using var race = new TestRace(new RaceSetup(Circuit.ECircuit.Tondela) { Laps = 5 });
        List<float> alone = [], attacking = [];
        // Takes a sample of every car at each callback and sorts it by whether the car is
        // overtaking at that moment.
        race.Race.RunToEnd(() =>
        {
            foreach (var car in race.Cars)
                (car.behaviourManager.currentBehaviourType == AIBehaviourStateManager.Behaviour.Overtaking ? attacking : alone).Add(TimeCost(car, SessionPerformance.Impacts.DriverPerformance));
        });
        // Less time cost means faster. Average throws for an empty list, so the test also fails if
        // nobody ever attacks.
        Assert.True(attacking.Average() < alone.Average() - 1);
    }

    [Fact]
    public void A_car_that_would_run_dry_is_held_in_its_most_economical_mode()
    {
        using var race = new TestRace(players: 1, edit: (_, team) => team.Car1Stats.EM = [1, 2, 3]);
        var car = race.Car(0);
        var fuel = car.performance.fuel;
        fuel.SetEngineMode(EngineMode.Overtake, false);
        race.RunUntil(() => car.timer.lap == 2);

        // Fuel for a single lap can't last to the end, so the car has to leave Overtake for Low
        // and must not be switched back.
        fuel.SetFuelLevel(1, race.Session.GetLapsRemaining());
        car.performance.OnEnterGate();
        Assert.True(fuel.isEngineModeLocked);
        Assert.Equal(EngineMode.Low, fuel.engineMode);

        // A full tank removes the reason for the lock, which must then be lifted at the next gate.
        fuel.SetFuelLevel(fuel.fuelTankLapCountCapacity, race.Session.GetLapsRemaining());
        car.performance.OnEnterGate();
        Assert.False(fuel.isEngineModeLocked);
    }

    [Fact]
    public void Tyres_cost_more_with_age_and_most_when_they_are_gone()
    {
        using var race = new TestRace();
        var car = race.Car(0);
        var tyres = car.strategy.GetNewTyre(SessionStrategy.TyreOption.First);
        var high = tyres.highPerformanceRange;
        Assert.Equal(high.timeCost, tyres.GetTimeCost());

        // One unit beyond the limit of the high range is enough to reach the medium one.
        tyres.ApplyTyreWear(high.maxDistance + 1);
        Assert.Equal(tyres.mediumPerformanceRange.timeCost, tyres.GetTimeCost());
        // Wear adds up, so this second step carries the tyres past the end of the medium range
        // into the low one.
        tyres.ApplyTyreWear(tyres.mediumPerformanceRange.maxDistance);
        Assert.Equal(tyres.lowPerformanceRange.timeCost, tyres.GetTimeCost());
        Assert.True(tyres.lowPerformanceRange.timeCost > high.timeCost);

        race.RunUntil(() => car.timer.hasCrossedStartLine);
        // This is the set fitted to the car, not the new one worn above, which only supplies the
        // cost to compare with.
        car.setup.tyreSet.SetCondition(0);
        car.performance.OnEnterGate();
        Assert.True(car.performance.IsExperiencingCriticalIssue());
        Assert.True(TimeCost(car, SessionPerformance.Impacts.Tyres) >= tyres.GetCliffConditionTimeCost());
    }

    [Theory]
    [InlineData(0f, TyreSet.Tread.Slick)]
    [InlineData(0.35f, TyreSet.Tread.LightTread)]
    [InlineData(0.9f, TyreSet.Tread.HeavyTread)]
    public void Each_amount_of_water_has_its_tread(float water, TyreSet.Tread best)
    {
        using var race = new TestRace();
        // Exactly one tread has the full grip of 1 for each amount of water; the others must have
        // less.
        for (var tread = TyreSet.Tread.Slick; tread <= TyreSet.Tread.HeavyTread; tread++)
        {
            var grip = TyrePerformance.GetPerformanceForSurfaceWater(tread, water);
            if (tread == best) Assert.Equal(1, grip);
            else Assert.True(grip < 1);
        }
    }

    /// <summary>
    /// REL is a percentage, so 50 gives a condition of 0.5. A loss of 0.485 leaves 0.015 and the
    /// car goes on; 0.495 leaves 0.005 and it retires.
    /// </summary>
    [Theory]
    [InlineData(0.5f, 0.485f, false)]
    [InlineData(0.5f, 0.495f, true)]
    public void A_car_retires_when_hardly_any_condition_is_left(float condition, float loss, bool retires)
    {
        using var race = new TestRace(edit: (_, team) => team.Car1Stats.REL = (int)(condition * 100));
        var car = race.Car(0);
        car.performance.carCondition.ReduceCarCondition(loss);
        Assert.Equal(retires, car.behaviourManager.isRetired);

        // The repair has to restore the car's own maximum, even after it has retired.
        car.performance.carCondition.RepairVehicle();
        Assert.True(car.performance.carCondition.isAtMaxCondition);
    }
}
