/// <summary>How well slicks, intermediates and wets cope with water, and which are best for the start.</summary>
public static class TyrePerformanceUtility
{
    /// <returns>
    /// How well the tread works: 1 with the amount of water that suits it best, down to 0 with less or more water.
    /// </returns>
    public static float GetPerformanceForSurfaceWater(Tread inTread, float inNormalizedWater) =>
        TyrePerformance.GetPerformanceForSurfaceWater(inTread, inNormalizedWater);

    /// <summary>
    /// The range of water, in per cent, in which a tread is at its
    /// best. Between the ranges of two treads, both lose a little.
    /// </summary>
    public static (int From, int To) GetRecommendedTrackWater(Tread tread)
    {
        var data = DesignDataManager.GetTyreData();
        var (from, to) = tread switch
        {
            Tread.LightTread => (data.lightTreadSurfaceWaterRangeCurvePoint2,
                data.lightTreadSurfaceWaterRangeCurvePoint3),
            Tread.HeavyTread => (data.heavyTreadSurfaceWaterRangeCurvePoint2,
                data.heavyTreadSurfaceWaterRangeCurvePoint3),
            Tread.Slick => (data.slickTreadSurfaceWaterRangeCurvePoint2, data.slickTreadSurfaceWaterRangeCurvePoint3),
            // All-weather tyres count as suitable for any amount of
            // water, because races that use them offer no other tyres.
            _ => (0, 1),
        };
        return ((int)MathF.Round(100 * from), (int)MathF.Round(100 * to));
    }

    public static string FormatRecommendedTrackWater(Tread tread)
    {
        var (from, to) = GetRecommendedTrackWater(tread);
        return $"{from}-{to}%";
    }

    public static Tread GetTreadWithLeastTimeCost() =>
        WrongTreadTimeLosses.GetBestTreadForStart(Game.instance.sessionManager.lapCount,
            Game.instance.sessionManager.eventDetails.weather.GetNormalizedTrackWaterAtNormalizedTime);
}
