namespace VLTShared;

/// <summary>
/// Seconds that each tread loses by the water on the track. Which tread suits which water is decided here alone: for the
/// computer teams as for the radio, the forecast and the choice of tyres.
/// </summary>
public readonly record struct TreadCosts(float Slick, float Light, float Heavy)
{
    /// <summary>On one lap.</summary>
    public static TreadCosts On(float water) => new(
        Cost(TyreSet.Compound.Soft, TyreSet.Tread.Slick, water),
        Cost(TyreSet.Compound.Intermediate, TyreSet.Tread.LightTread, water),
        Cost(TyreSet.Compound.Wet, TyreSet.Tread.HeavyTread, water));

    private static float Cost(TyreSet.Compound compound, TyreSet.Tread tread, float water) =>
        DesignDataManager.GetCompoundData(compound).wrongTreadForWaterLevelTimeCost * (1f - TyrePerformance.GetPerformanceForSurfaceWater(tread, water));

    /// <summary>The one that loses least; slicks where it makes no difference.</summary>
    public TyreSet.Tread Best =>
        Light < Slick && Light < Heavy ? TyreSet.Tread.LightTread : Heavy < Slick && Heavy < Light ? TyreSet.Tread.HeavyTread : TyreSet.Tread.Slick;

    public float this[TyreSet.Tread tread] => tread switch
    {
        TyreSet.Tread.LightTread => Light,
        TyreSet.Tread.HeavyTread => Heavy,
        _ => Slick,
    };

    /// <summary>What is lost to the best one.</summary>
    public float LossOf(TyreSet.Tread tread) => this[tread] - this[Best];

    /// <summary>Whether the tread is as good as the best one for one lap: nobody notices less than two seconds.</summary>
    public bool Suits(TyreSet.Tread tread) => LossOf(tread) < 2;

    public static TreadCosts operator +(TreadCosts a, TreadCosts b) => new(a.Slick + b.Slick, a.Light + b.Light, a.Heavy + b.Heavy);
    public static TreadCosts operator *(TreadCosts costs, float by) => new(costs.Slick * by, costs.Light * by, costs.Heavy * by);

    /// <summary>By how much the best one is ahead.</summary>
    private float Lead => Math.Min(Best == TyreSet.Tread.Slick ? float.MaxValue : Slick,
        Math.Min(Best == TyreSet.Tread.LightTread ? float.MaxValue : Light, Best == TyreSet.Tread.HeavyTread ? float.MaxValue : Heavy)) - this[Best];

    /// <summary>The tread for the first three laps. Qualifying uses it for all teams, however many laps of forecast they have.</summary>
    public static TyreSet.Tread ForStart(int lapCount, Func<float, float> waterAt) => BestFor(3, 0, lapCount, waterAt);

    /// <summary>
    /// The best tread for some laps from now on. Once one has saved more than a stop costs, the laps after that don't count any more.
    /// </summary>
    /// <param name="progress">Of the race, 0 to 1.</param>
    public static TyreSet.Tread BestFor(int laps, float progress, int lapCount, Func<float, float> waterAt)
    {
        var sum = default(TreadCosts);
        for (var lap = 0; lap < laps && sum.Lead <= GameStatsConstants.pitStopAverageTimeLossBase; lap++)
        {
            var time = progress + (float)lap / Math.Max(1, lapCount);
            if (lap > 0 && time >= 1 - 0.001f) break;
            sum += On(waterAt(Math.Min(1, time)));
        }
        return sum.Best;
    }
}
