using VLTShared;

namespace Tests;

public class PerformanceTests
{
    /// <summary>The lap that the car would do if all that it loses were this many seconds.</summary>
    private static double LapAt(RacingVehicle car, float timeCost)
    {
        for (var impact = SessionPerformance.Impacts.DriverForm; impact < SessionPerformance.Impacts.Count; impact++)
            car.performance.GetImpact(impact)!.SetActive(impact == SessionPerformance.Impacts.TeamPerformance);
        var only = car.performance.GetImpact(SessionPerformance.Impacts.TeamPerformance)!;
        only.ClearTimeCost();
        only.IncreaseTimeCost(timeCost);
        return SimulationLapTimeModel.EstimateLapTime(
            car.performance.GetRacingPerformance(), RaceManager.instance.sessionManager.circuit).TotalSeconds;
    }

    [Fact]
    public void Small_time_costs_pass_unnoticed_and_larger_ones_cost_what_they_say()
    {
        using var race = new TestRace();
        var car = race.Car(0);
        var best = LapAt(car, 0);

        Assert.Equal(best, LapAt(car, -5), 3);
        Assert.Equal(best, LapAt(car, 2.3f), 3);
        Assert.InRange(LapAt(car, 2.5f) - best, 1.5, 3.5);
        Assert.InRange(LapAt(car, 10) - LapAt(car, 5), 3.5, 6.5);
        Assert.True(LapAt(car, 1000) < 6 * best, "No cost may stop a car.");
    }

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
        var before = TimeCost(car, SessionPerformance.Impacts.Fuel);

        car.performance.fuel.SetFuelLevel(0, 1);
        car.performance.OnEnterGate();

        Assert.True(car.performance.IsExperiencingCriticalIssue());
        Assert.InRange(TimeCost(car, SessionPerformance.Impacts.Fuel) - before, 20, 40);
    }

    private static float TimeCost(RacingVehicle car, SessionPerformance.Impacts impact) =>
        car.performance.GetImpact(impact)!.timeCost;

    [Fact]
    public void A_car_that_would_run_dry_is_held_in_its_most_economical_mode()
    {
        using var race = new TestRace(players: 1, edit: (_, team) => team.Car1Stats.EM = [1, 2, 3]);
        var car = race.Car(0);
        var fuel = car.performance.fuel;
        fuel.SetEngineMode(EngineMode.Overtake, false);
        race.RunUntil(() => car.timer.lap == 2);

        fuel.SetFuelLevel(1, race.Session.GetLapsRemaining());
        car.performance.OnEnterGate();
        Assert.True(fuel.isEngineModeLocked);
        Assert.Equal(EngineMode.Low, fuel.engineMode);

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

        tyres.ApplyTyreWear(high.maxDistance + 1);
        Assert.Equal(tyres.mediumPerformanceRange.timeCost, tyres.GetTimeCost());
        tyres.ApplyTyreWear(tyres.mediumPerformanceRange.maxDistance);
        Assert.Equal(tyres.lowPerformanceRange.timeCost, tyres.GetTimeCost());
        Assert.True(tyres.lowPerformanceRange.timeCost > high.timeCost);

        race.RunUntil(() => car.timer.hasCrossedStartLine);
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
        for (var tread = TyreSet.Tread.Slick; tread <= TyreSet.Tread.HeavyTread; tread++)
        {
            var grip = TyrePerformance.GetPerformanceForSurfaceWater(tread, water);
            if (tread == best) Assert.Equal(1, grip);
            else Assert.True(grip < 1);
        }
    }

    [Theory]
    [InlineData(0.5f, 0.485f, false)]
    [InlineData(0.5f, 0.495f, true)]
    public void A_car_retires_when_hardly_any_condition_is_left(float condition, float loss, bool retires)
    {
        using var race = new TestRace(edit: (_, team) => team.Car1Stats.REL = (int)(condition * 100));
        var car = race.Car(0);
        car.performance.carCondition.ReduceCarCondition(loss);
        Assert.Equal(retires, car.behaviourManager.isRetired);

        car.performance.carCondition.RepairVehicle();
        Assert.True(car.performance.carCondition.isAtMaxCondition);
    }
}
