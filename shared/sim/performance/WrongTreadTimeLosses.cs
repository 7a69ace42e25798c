namespace VLTShared;

/// <summary>
/// How many seconds each kind of tread loses because it doesn't suit the amount of
/// water on the track, per lap or in total over several laps. Computer teams, the
/// radio, the forecast and the choice of tyres all compare treads with these values.
/// </summary>
public readonly record struct WrongTreadTimeLosses(float Slick, float Light, float Heavy)
{
    /// <summary>Calculates how much time each tread loses per lap.</summary>
    /// <param name="water">The water on the track, from 0 for dry to 1.</param>
    public static WrongTreadTimeLosses On(float water) => new(
        Cost(TyreSet.Compound.Soft, TyreSet.Tread.Slick, water),
        Cost(TyreSet.Compound.Intermediate, TyreSet.Tread.LightTread, water),
        Cost(TyreSet.Compound.Wet, TyreSet.Tread.HeavyTread, water));

    private static float Cost(TyreSet.Compound compound, TyreSet.Tread tread, float water) =>
        DesignDataManager.GetCompoundData(compound).wrongTreadForWaterLevelTimeCost
        * (1f - TyrePerformance.GetPerformanceForSurfaceWater(tread, water));

    /// <summary>The tread that loses the least time; slicks if there is no difference.</summary>
    public TyreSet.Tread Best =>
        Light < Slick && Light < Heavy ? TyreSet.Tread.LightTread
        : Heavy < Slick && Heavy < Light ? TyreSet.Tread.HeavyTread
        : TyreSet.Tread.Slick;

    public float this[TyreSet.Tread tread] => tread switch
    {
        TyreSet.Tread.LightTread => Light,
        TyreSet.Tread.HeavyTread => Heavy,
        _ => Slick,
    };

    /// <summary>How many seconds per lap a tread loses compared with the best one.</summary>
    public float GetLossToBestTread(TyreSet.Tread tread) => this[tread] - this[Best];

    /// <summary>Whether the tread loses less than two seconds a lap to the best one, which hardly matters.</summary>
    public bool IsSuitable(TyreSet.Tread tread) => GetLossToBestTread(tread) < 2;

    public static WrongTreadTimeLosses operator +(WrongTreadTimeLosses a, WrongTreadTimeLosses b) =>
        new(a.Slick + b.Slick, a.Light + b.Light, a.Heavy + b.Heavy);

    public static WrongTreadTimeLosses operator *(WrongTreadTimeLosses losses, float by) =>
        new(losses.Slick * by, losses.Light * by, losses.Heavy * by);

    /// <summary>How many seconds the second-best tread loses compared with the best one.</summary>
    private float SecondBestTreadTimeLoss => Math.Min(Best == TyreSet.Tread.Slick ? float.MaxValue : Slick,
        Math.Min(Best == TyreSet.Tread.LightTread ? float.MaxValue : Light,
            Best == TyreSet.Tread.HeavyTread ? float.MaxValue : Heavy)) - this[Best];

    /// <summary>
    /// The best tread for the first three laps. Qualifying uses it for all teams, however far their forecast reaches.
    /// </summary>
    public static TyreSet.Tread GetBestTreadForStart(int lapCount, Func<float, float> getWaterAtRaceProgress) =>
        GetBestTreadForLaps(3, 0, lapCount, getWaterAtRaceProgress);

    /// <summary>
    /// Finds the tread that loses the least time over the next laps. Once a tread has gained more time than
    /// a pit stop costs, later laps are ignored, because the car can then afford to change its tyres.
    /// </summary>
    /// <param name="progress">The current progress of the race, 0 to 1.</param>
    public static TyreSet.Tread GetBestTreadForLaps(int laps, float progress, int lapCount,
        Func<float, float> getWaterAtRaceProgress)
    {
        var sum = default(WrongTreadTimeLosses);
        for (var lap = 0;
            lap < laps && sum.SecondBestTreadTimeLoss <= GameStatsConstants.pitStopAverageTimeLossBase;
            lap++)
        {
            var time = progress + (float)lap / Math.Max(1, lapCount);
            if (lap > 0 && time >= 1 - 0.001f) break;
            sum += On(getWaterAtRaceProgress(Math.Min(1, time)));
        }
        return sum.Best;
    }
}
