/// <summary>
/// The tyres with which the rest of a race takes the least time, as far as wear, water and stops decide it. What the game recommends
/// comes from here; traffic, fuel and what the others do are left to the player.
/// </summary>
public static class TyrePlan
{
    /// <summary>For whoever stops at the next chance.</summary>
    public static Compound AfterStop(IRaceView race, ICarView car) => Rest(race, car, out _)[0].First;

    /// <summary>Seconds by which a stop at the next chance beats every later one, and none at all; below zero where it can wait.</summary>
    public static float StopWins(IRaceView race, ICarView car)
    {
        var (own, lane, tread) = (car.Orders!, race.PitLane, TyreSet.GetTread(car.Tyres));
        if (UIPitOptionsWidget.LapsAfterStop(race, car) <= 0) return float.MinValue;
        var rest = Rest(race, car, out var water);
        var (wear, work) = (own.GetWearPerLap(car.DrivingStyle), own.ExpectPitTime(tyres: true, repair: false));
        var left = car.TyreCondition / wear - WayToLine(car);
        var (later, stint) = (float.MaxValue, 0f);
        for (var lap = 0; lap < water.Length; lap++)
        {
            stint += LapCost(car.Tyres, own.GetTyreTimeCost, left - lap, 1 / wear) + TreadCosts.On(water[lap])[tread];
            later = Math.Min(later, stint + (lap + 1 < water.Length ? lane.UsualCost + work + rest[lap + 1].Seconds : 0));
        }
        return later - lane.CostFor(car) - work - rest[0].Seconds;
    }

    private static (float Seconds, Compound First)[] Rest(IRaceView race, ICarView car, out float[] water)
    {
        var own = car.Orders!;
        water = new float[Math.Max(1, UIPitOptionsWidget.LapsAfterStop(race, car))];
        for (var lap = 0; lap < water.Length; lap++) water[lap] = WaterAfterStop(race, car, lap);
        return Rest(own.TyreOffer, own.GetTyreLaps, own.GetTyreTimeCost, water, race.PitLane.UsualCost + own.ExpectPitTime(tyres: true, repair: false));
    }

    /// <summary>Laps to the end of the one with the next chance to stop.</summary>
    private static float WayToLine(ICarView car) => 1 - car.LapProgress + (car.Orders?.HasPassedPits == true ? 1 : 0);

    /// <summary>On the track, so many laps after the next chance to stop.</summary>
    public static float WaterAfterStop(IRaceView race, ICarView car, int laps)
    {
        // What counts is the middle of a lap: the stop comes at the end of one.
        return race.GetTrackWaterAt(Math.Min(1, race.Progress + (WayToLine(car) + .5f + laps) / Math.Max(1, race.LapCount)));
    }

    /// <param name="offer">The earlier ones win where it makes no difference.</param>
    /// <param name="timeCost">Seconds a lap on a set of which so much is left, 0 to 1.</param>
    /// <param name="water">On each lap that is still to drive.</param>
    /// <param name="stop">Seconds.</param>
    /// <returns>The set to begin with.</returns>
    public static Compound Find(IReadOnlyList<Compound> offer, Func<Compound, float> lapsOf, Func<Compound, float, float> timeCost, float[] water, float stop) =>
        Rest(offer, lapsOf, timeCost, water, stop)[0].First;

    /// <summary>What the race still costs whoever begins a lap on a new set, and which one that is.</summary>
    private static (float Seconds, Compound First)[] Rest(IReadOnlyList<Compound> offer, Func<Compound, float> lapsOf, Func<Compound, float, float> timeCost, float[] water, float stop)
    {
        var treads = Array.ConvertAll(water, TreadCosts.On);
        var wear = offer.Select(set => Math.Max(.1f, lapsOf(set)) is var lasts ? water.Select((_, age) => LapCost(set, timeCost, lasts - age, lasts)).ToArray() : []).ToArray();
        var rest = new (float Seconds, Compound First)[water.Length];
        for (var first = water.Length - 1; first >= 0; first--)
        {
            rest[first].Seconds = float.MaxValue;
            for (var set = 0; set < offer.Count; set++)
            {
                var stint = 0f;
                for (var lap = first; lap < water.Length; lap++)
                {
                    stint += wear[set][lap - first] + treads[lap][TyreSet.GetTread(offer[set])];
                    var seconds = stint + (lap + 1 < water.Length ? stop + rest[lap + 1].Seconds : 0);
                    if (seconds < rest[first].Seconds) rest[first] = (seconds, offer[set]);
                }
            }
        }
        return rest;
    }

    /// <summary>Seconds on a lap that begins with so many laps left of all that the set does.</summary>
    private static float LapCost(Compound set, Func<Compound, float, float> timeCost, float left, float lasts) =>
        timeCost(set, Math.Clamp((left - .5f) / lasts, 0, 1)) + Math.Clamp(1 - left, 0, 1) * SimDesignDataManager.GetCompoundData(set).cliffConditionTimeCost;
}
