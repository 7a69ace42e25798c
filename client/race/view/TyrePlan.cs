/// <summary>
/// The tyres with which the rest of a race takes the least time, as far as wear, water and stops decide it. What the game recommends
/// comes from here; traffic, fuel and what the others do are left to the player.
/// </summary>
public static class TyrePlan
{
    /// <summary>Seconds. Who plans to drive on without any tread loses more than that lap: the next stop comes all the same.</summary>
    private const float TooLong = 30;

    /// <summary>For whoever stops at the next chance.</summary>
    public static Compound AfterStop(IRaceView race, ICarView car)
    {
        var own = car.Orders!;
        var water = new float[Math.Max(1, UIPitOptionsWidget.LapsAfterStop(race, car))];
        for (var lap = 0; lap < water.Length; lap++) water[lap] = WaterAfterStop(race, car, lap);
        return Find(own.TyreOffer, own.GetTyreLaps, own.GetTyreTimeCost, water, race.PitLane.UsualCost + own.ExpectPitTime(tyres: true, repair: false));
    }

    /// <summary>On the track, so many laps after the next chance to stop.</summary>
    public static float WaterAfterStop(IRaceView race, ICarView car, int laps)
    {
        // What counts is the middle of a lap: the stop comes at the end of one.
        var wait = 1.5f - car.LapProgress + (car.Orders?.HasPassedPits == true ? 1 : 0);
        return race.GetTrackWaterAt(Math.Min(1, race.Progress + (wait + laps) / Math.Max(1, race.LapCount)));
    }

    /// <param name="offer">The earlier ones win where it makes no difference.</param>
    /// <param name="timeCost">Seconds a lap on a set of which so much is left, 0 to 1.</param>
    /// <param name="water">On each lap that is still to drive.</param>
    /// <param name="stop">Seconds.</param>
    /// <returns>The set to begin with.</returns>
    public static Compound Find(IReadOnlyList<Compound> offer, Func<Compound, float> lapsOf, Func<Compound, float, float> timeCost, float[] water, float stop)
    {
        var treads = Array.ConvertAll(water, TreadCosts.On);
        var wear = offer.Select(set => Wear(set, Math.Max(.1f, lapsOf(set)))).ToArray();

        // From the last lap to the first: what the race still costs whoever begins that lap on a new set.
        var rest = new float[water.Length + 1];
        var best = offer[0];
        for (var first = water.Length - 1; first >= 0; first--)
        {
            rest[first] = float.MaxValue;
            for (var set = 0; set < offer.Count; set++)
            {
                var stint = 0f;
                for (var lap = first; lap < water.Length; lap++)
                {
                    stint += wear[set][lap - first] + treads[lap][TyreSet.GetTread(offer[set])];
                    var seconds = stint + (lap + 1 < water.Length ? stop + rest[lap + 1] : 0);
                    if (seconds < rest[first]) (rest[first], best) = (seconds, offer[set]);
                }
            }
        }
        return best;

        // Seconds on each lap of its life.
        float[] Wear(Compound set, float lasts) =>
        [
            .. water.Select((_, age) => timeCost(set, Math.Clamp(1 - (age + .5f) / lasts, 0, 1)) + (age + 1 - lasts > PitForecast.Stretch ? TooLong : 0)),
        ];
    }
}
