/*
 * Estimates what an extra pit stop costs by driving one car alone through whole simulated races.
 * Drive first ranks all tyre plans by a cheap estimate from LapCosts, then DriveAlone simulates
 * only the best few. SecondStopCost compares the quickest result with two stops to the quickest
 * with one. Each drive gets a new race with the same setup and seed, so that the plans start from
 * equal conditions.
 */
using VLTShared;
using TyreOption = VLTShared.SessionStrategy.TyreOption;

namespace SimTool;

/// <summary>
/// Measures how much time a second pit stop costs a car that is alone on the
/// track, if the best strategies with one and with two stops are compared.
/// </summary>
public static class SecondStopTest
{
    private static readonly TyreOption[] Options = [TyreOption.First, TyreOption.Second, TyreOption.Third];

    /// <returns>The cost in seconds; negative if two stops are faster.</returns>
    public static float SecondStopCost(RaceSetup setup, int seed) => BestTime(setup, seed, 2) - BestTime(setup, seed, 1);

    /// <summary>Simulates the tyre strategies that should be fastest by their tyres' lap times, and returns the time of each.</summary>
    public static IEnumerable<(string Plan, float Seconds)> Drive(RaceSetup setup, int seed, int stops, int count)
    {
        var race = new HeadlessRace(setup, new FieldOfTeams(), seed);
        var laps = race.Session.lapCount;
        Dictionary<TyreOption, float[]> costs;
        using (race.Context.Enter())
            costs = Options.ToDictionary(option => option, option => LapCosts(race.Race.vehicleManager.vehicles[0], option, laps));

        // Since the plans are sorted first, DistinctBy keeps the cheapest split of laps for each
        // sequence of tyres. Otherwise near-copies such as 9 + 11 and 10 + 10 laps would fill the
        // few places.
        var plans = Plans(laps, stops + 1)
            .Select(plan => (Plan: plan, Cost: plan.Sum(stint => costs[stint.Tyre].Take(stint.Laps).Sum())))
            .OrderBy(plan => plan.Cost)
            .DistinctBy(plan => string.Join(' ', plan.Plan.Select(stint => stint.Tyre)))
            .Take(count);
        foreach (var (plan, _) in plans)
            yield return (string.Join(", ", plan.Select(stint => $"{stint.Tyre} {stint.Laps}")), DriveAlone(setup, seed, plan));
    }

    /// <summary>
    /// Min ranks NaN below every number, so a retirement in either plan makes the whole comparison
    /// NaN.
    /// </summary>
    private static float BestTime(RaceSetup setup, int seed, int stops) => Drive(setup, seed, stops, 2).Min(plan => plan.Seconds);

    private static float DriveAlone(RaceSetup setup, int seed, (TyreOption Tyre, int Laps)[] plan)
    {
        var race = new HeadlessRace(setup, new FieldOfTeams(), seed);
        var car = race.Race.vehicleManager.vehicles[0];
        race.DriveAlone(car);
        using (race.Context.Enter())
        {
            var stints = car.strategy.pitPlan.stints;
            stints.Clear();
            var lap = 0;
            // The pit laps are running totals: stints of 8 and 12 laps give 8 and 20.
            foreach (var (tyre, laps) in plan)
                stints.Add(new() { tyre = car.strategy.GetNewTyre(tyre), lapToPitOn = lap += laps });
            // The car must also start on the first stint's tyres; the target has to be set before
            // the change.
            car.setup.SetTargetTyres(stints[0].tyre);
            car.setup.InstantlyChangeTyres();
        }
        while (!race.HasEnded && !car.behaviourManager.isOutOfRace) race.RunFrame();
        return car.behaviourManager.isOutOfRace ? float.NaN : car.timer.sessionTime;
    }

    private static IEnumerable<(TyreOption Tyre, int Laps)[]> Plans(int laps, int stints)
    {
        if (stints == 1) return Options.Select(tyre => new[] { (tyre, laps) });
        // Leaves at least one lap for each later stint: 10 laps in 3 stints allow a first stint of
        // 1 to 8.
        return Enumerable.Range(1, laps - stints + 1).SelectMany(first => Options.SelectMany(tyre =>
            Plans(laps - first, stints - 1).Select(rest => rest.Prepend((tyre, first)).ToArray())));
    }

    private static float[] LapCosts(RacingVehicle car, TyreOption option, int laps)
    {
        var tyre = car.strategy.GetNewTyre(option);
        var wear = car.race.circuitScene.GetTrackPath().data.length / tyre.GetMaxDistance();
        var costs = new float[laps];
        for (var lap = 0; lap < laps; lap++)
        {
            // Uses the wear in the middle of the lap. If a tyre lasts 10 laps, the first lap
            // counts with 0.95 and the second with 0.85.
            tyre.SetCondition(1 - (lap + 0.5f) * wear);
            costs[lap] = tyre.GetTimeCost() + (tyre.GetCondition() <= 0 ? tyre.GetCliffConditionTimeCost() : 0);
        }
        return costs;
    }
}
