/// <summary>
/// The tyres with which a race, or the rest of it, takes the least time, as far as the grid, wear, water and stops decide it. Whatever the
/// game recommends comes from here; traffic, fuel and what the others do are left to the player.
/// </summary>
public sealed class TyrePlan
{
    /// <summary>In so many places a lap is looked at: on one and the same lap tyres get slow, and tracks wet.</summary>
    private const int Samples = 4;

    /// <summary>Of the seconds that tyres and water cost by design, cars lose so much: measured, as the next one.</summary>
    private const float Felt = .95f;

    /// <summary>Of those that finished tyres cost it is so many times as much: whoever drives on them is careful, too.</summary>
    private const float FeltOnFinished = 1.7f;

    /// <summary>Seconds that a stop has to win: in the rain, and as soon as others are near, it costs about so much more than the lane and the work.</summary>
    public const float WorthAStop = 1;

    /// <summary>Seconds that a stop has to win besides to take off, after a lap, what has just been fitted: nobody trusts a pit wall that calls him back at once.</summary>
    public const float WorthComingBack = 3;

    /// <summary>Seconds for a point of qualifying power: whoever starts further back has a longer way, which is .19 s, and others before him.</summary>
    private const float WorthOfPower = .3f;

    private readonly IReadOnlyList<Compound> _offer;
    private readonly Func<Compound, float, float> _timeCost;
    private readonly PitLaneView _lane;
    private readonly float _stop;

    /// <summary>What the treads lose, by lap. Through the pits, too: its cost is counted from cars that lose time on the track.</summary>
    private readonly TreadCosts[] _water;

    /// <summary>By lap and set: what the race still costs whoever begins this lap on a new one, and how long it stays on.</summary>
    private readonly (float Seconds, int Laps)[,] _stints;

    /// <summary>By lap, the set to begin it on.</summary>
    private readonly int[] _best;

    /// <param name="offer">The earlier ones win where it makes no difference.</param>
    /// <param name="lapsOf">How many a new set lasts.</param>
    /// <param name="timeCost">Seconds a lap on a set of which so much is left, 0 to 1.</param>
    /// <param name="laps">To drive.</param>
    /// <param name="waterAt">After so many of them.</param>
    /// <param name="work">Seconds that the crew needs for new tyres.</param>
    /// <param name="power">What a set is worth in qualifying, where that is still to come. Otherwise the first one is fitted in the pits.</param>
    public TyrePlan(IReadOnlyList<Compound> offer, Func<Compound, float> lapsOf, Func<Compound, float, float> timeCost, int laps, Func<float, float> waterAt,
        PitLaneView lane, float work, Func<Compound, int>? power = null)
    {
        (_offer, _timeCost, _lane, _stop) = (offer, timeCost, lane, lane.UsualCost + work + WorthAStop);
        (_water, _stints, _best) = (new TreadCosts[laps], new (float, int)[laps, offer.Count], new int[laps]);
        for (var lap = 0; lap < laps; lap++) _water[lap] = WaterOn(TreadsAt, lap, lap + 1);

        var wear = offer.Select(set => Wear(set, lapsOf(set), 0, lane.Exit)).ToArray();
        for (var first = laps - 1; first >= 0; first--)
        {
            for (var set = 0; set < offer.Count; set++)
            {
                _stints[first, set] = Keep(offer[set], wear[set], first, WorthComingBack);
                if (first == 0 && power != null)
                {
                    _stints[0, set] = Keep(offer[set], Wear(offer[set], lapsOf(offer[set]), 0, 0), 0, 0);
                    _stints[0, set].Seconds -= power(offer[set]) * WorthOfPower;
                }
                if (_stints[first, set].Seconds < SecondsFrom(first)) _best[first] = set;
            }
        }

        // As a car gets away from the grid, so it goes on for most of the first lap.
        TreadCosts TreadsAt(float lap) => power != null && lap < 1
            ? TreadCosts.On(waterAt(lap)) * lap + TreadCosts.On(waterAt(0)) * (1 - lap) : TreadCosts.On(waterAt(lap));
    }

    /// <summary>The set to begin with.</summary>
    public Compound First => FirstFrom(0);

    /// <summary>For how many laps it stays on.</summary>
    public int FirstLaps => _stints[0, _best[0]].Laps;

    /// <summary>What the treads lose on its first lap.</summary>
    public TreadCosts FirstWater => _water[0];

    public Compound FirstFrom(int lap) => _offer[_best[lap]];

    public float SecondsFrom(int lap) => _stints[lap, _best[lap]].Seconds;

    /// <summary>Seconds by which it is slower to begin with this set.</summary>
    public float LossOf(Compound first)
    {
        for (var set = 0; set < _offer.Count; set++)
            if (_offer[set] == first) return _stints[0, set].Seconds - SecondsFrom(0);
        throw new ArgumentException($"{first} is not offered.", nameof(first));
    }

    /// <summary>What the race costs from the way into the pits on, for who drives past it, and how many laps more the fitted set then stays on.</summary>
    /// <param name="lasts">Laps, when it was new.</param>
    /// <param name="left">At the end of this lap.</param>
    public (float Seconds, int Laps) StayOut(Compound fitted, float lasts, float left)
    {
        var (stint, way) = (Keep(fitted, Wear(fitted, lasts, lasts - left, 0), 0, 0), 1 - _lane.Entry);
        return (stint.Seconds + FinishedCost(fitted, lasts, lasts - left - way, way), stint.Laps);
    }

    /// <summary>Leaves a set on as long as that is best.</summary>
    /// <param name="haste">What a stop costs besides that takes it off after a lap.</param>
    private (float Seconds, int Laps) Keep(Compound set, float[,] wear, int first, float haste)
    {
        var (best, stint, tread, laps) = ((Seconds: float.MaxValue, Laps: 0), 0f, TyreSet.GetTread(set), _best.Length);
        for (var lap = first; lap < laps; lap++)
        {
            var seconds = stint + (lap + 1 < laps ? Lap(toPits: 1) + _stop + (lap == first ? haste : 0) + SecondsFrom(lap + 1) : Lap(toPits: 0));
            if (seconds < best.Seconds) best = (seconds, lap + 1 - first);
            stint += Lap(toPits: 0);

            float Lap(int toPits) => wear[lap - first, toPits] + Felt * _water[lap][tread];
        }
        return best;
    }

    /// <summary>Seconds, by the age of a set in laps, and by whether the lap ends in the pits.</summary>
    /// <param name="from">Where on its first lap it begins to wear.</param>
    private float[,] Wear(Compound set, float lasts, float used, float from)
    {
        var costs = new float[_best.Length, 2];
        for (var age = 0; age < _best.Length; age++)
        {
            (costs[age, 0], costs[age, 1]) = (WearCost(set, lasts, used, 1 - from), WearCost(set, lasts, used, _lane.Entry - from));
            (used, from) = (used + 1 - from, 0);
        }
        return costs;
    }

    /// <summary>Seconds on a lap of which they wear for a part.</summary>
    private float WearCost(Compound set, float lasts, float used, float way)
    {
        var sum = 0f;
        for (var i = 0; i < Samples; i++) sum += _timeCost(set, Math.Clamp(1 - (used + (i + .5f) / Samples * way) / lasts, 0, 1));
        return Felt * sum / Samples + FinishedCost(set, lasts, used, way);
    }

    /// <summary>What is added on the part that they don't last.</summary>
    private static float FinishedCost(Compound set, float lasts, float used, float way) =>
        FeltOnFinished * Math.Clamp(used + way - lasts, 0, way) * SimDesignDataManager.GetCompoundData(set).cliffConditionTimeCost;

    /// <summary>What the treads lose on this way, counted in laps.</summary>
    public static TreadCosts WaterOn(Func<float, TreadCosts> treadsAt, float from, float to)
    {
        var costs = default(TreadCosts);
        for (var i = 0; i < Samples; i++) costs += treadsAt(from + (i + .5f) / Samples * (to - from));
        return costs * ((to - from) / Samples);
    }
}
