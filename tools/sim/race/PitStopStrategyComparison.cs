/*
 * Finds the strategies worth racing with a cheap estimate, then times them in full simulations.
 * GetPossibleStrategies lists the ways to split the laps into stints and tyres, and the tyre
 * losses from GetTyreTimeLossByLap give each a cost. SimulateStrategies runs the cheapest ones
 * through SimulateStrategy, each in its own race, and MeasureSecondPitStopLoss subtracts the best
 * times for one and two stops.
 */
using VLTShared;
using TyreOption = VLTShared.SessionStrategy.TyreOption;

namespace SimTool;

/// <summary>
/// Measures how much time a second pit stop costs, by comparing the best strategy with one
/// stop and the best one with two. The car is alone on the track.
/// </summary>
public static class PitStopStrategyComparison
{
    private static readonly TyreOption[] TyreOptions = [TyreOption.First, TyreOption.Second, TyreOption.Third];

    /// <returns>The cost in seconds; negative if two stops are faster.</returns>
    public static float MeasureSecondPitStopLoss(RaceDefinition setup, int seed) =>
        MeasureBestTime(setup, seed, 2) - MeasureBestTime(setup, seed, 1);

    /// <summary>
    /// Simulates the strategies that should be fastest according to the lap
    /// times of their tyres, and returns the race time of each.
    /// </summary>
    public static IEnumerable<(string Plan, float Seconds)> SimulateStrategies(RaceDefinition setup, int seed,
        int stops, int count)
    {
        // This race only supplies the lap count and a car whose tyres can be examined; its frames
        // are never run.
        var race = new HeadlessRace(setup, new TeamGeneratorOptions(), seed);
        var laps = race.Session.lapCount;
        Dictionary<TyreOption, float[]> timeLossesByTyre;
        // ToDictionary fills the table at once, so the work on the tyres is done inside the
        // context, which is left before the first result is yielded.
        using (race.Context.Enter())
            timeLossesByTyre = TyreOptions.ToDictionary(option => option,
                option => GetTyreTimeLossByLap(race.Race.vehicleManager.vehicles[0], option, laps));

        // Every stint starts on a new tyre, so its cost is the sum of the first losses in the
        // table. Sorting must come before DistinctBy, which keeps the first plan for each tyre
        // sequence: of "First 4, Second 6" and "First 5, Second 5", only the cheaper remains.
        var strategies = GetPossibleStrategies(laps, stops + 1)
            .Select(strategy => (Plan: strategy,
                Cost: strategy.Sum(stint => timeLossesByTyre[stint.Tyre].Take(stint.Laps).Sum())))
            .OrderBy(strategy => strategy.Cost)
            .DistinctBy(strategy => string.Join(' ', strategy.Plan.Select(stint => stint.Tyre)))
            .Take(count);
        foreach (var (strategy, _) in strategies)
            yield return (string.Join(", ", strategy.Select(stint => $"{stint.Tyre} {stint.Laps}")),
                SimulateStrategy(setup, seed, strategy));
    }

    /// <summary>
    /// The estimate covers tyre losses alone, so the two best candidates are simulated and the race
    /// time decides. If either car drops out, its NaN becomes the minimum.
    /// </summary>
    private static float MeasureBestTime(RaceDefinition setup, int seed, int stops) =>
        SimulateStrategies(setup, seed, stops, 2).Min(strategy => strategy.Seconds);

    private static float SimulateStrategy(RaceDefinition setup, int seed, (TyreOption Tyre, int Laps)[] strategy)
    {
        // The same setup and seed for each strategy keep the race times comparable.
        var race = new HeadlessRace(setup, new TeamGeneratorOptions(), seed);
        var car = race.Race.vehicleManager.vehicles[0];
        race.LetOnlyThisCarDrive(car);
        using (race.Context.Enter())
        {
            var stints = car.strategy.pitPlan.stints;
            stints.Clear();
            // Pit laps count from the start of the race, so stint lengths are added up: stints of
            // 4 and 6 laps give 4 and 10.
            var lap = 0;
            foreach (var (tyre, laps) in strategy)
                stints.Add(new() { tyre = car.strategy.GetNewTyre(tyre), lapToPitOn = lap += laps });
            // The plan alone doesn't fit the first set, so the car is put on the tyres of its
            // first stint before the race runs.
            car.setup.SetTargetTyres(stints[0].tyre);
            car.setup.InstantlyChangeTyres();
        }
        while (!race.HasEnded && !car.behaviourManager.isOutOfRace) race.RunFrame();
        return car.behaviourManager.isOutOfRace ? float.NaN : car.timer.sessionTime;
    }

    private static IEnumerable<(TyreOption Tyre, int Laps)[]> GetPossibleStrategies(int laps, int stints)
    {
        if (stints == 1) return TyreOptions.Select(tyre => new[] { (tyre, laps) });
        // Leaves at least one lap for each later stint: with 10 laps and 3 stints, the first takes
        // 1 to 8. The recursion splits the rest, and the last stint takes what remains.
        return Enumerable.Range(1, laps - stints + 1).SelectMany(first => TyreOptions.SelectMany(tyre =>
            GetPossibleStrategies(laps - first, stints - 1)
                .Select(remainingStints => remainingStints.Prepend((tyre, first)).ToArray())));
    }

    private static float[] GetTyreTimeLossByLap(RacingVehicle car, TyreOption option, int laps)
    {
        var tyre = car.strategy.GetNewTyre(option);
        // The share of the tyre's life that one lap uses up.
        var wear = car.race.circuitScene.GetTrackPath().data.length / tyre.GetMaxDistance();
        var timeLosses = new float[laps];
        for (var lap = 0; lap < laps; lap++)
        {
            // Takes the condition halfway through the lap as its average: with a wear of 0.1, lap
            // 0 gets 0.95 and lap 3 gets 0.65.
            tyre.SetCondition(1 - (lap + 0.5f) * wear);
            timeLosses[lap] = tyre.GetTimeCost() + (tyre.GetCondition() <= 0 ? tyre.GetCliffConditionTimeCost() : 0);
        }
        return timeLosses;
    }
}
