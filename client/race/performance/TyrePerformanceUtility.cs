/// <summary>How treads cope with water, and which one counts on the grid.</summary>
public static class TyrePerformanceUtility
{
    /// <returns>1 where the tread is at home, falling to 0 on both sides.</returns>
    public static float GetPerformanceForSurfaceWater(Tread inTread, float inNormalizedWater) =>
        TyrePerformance.GetPerformanceForSurfaceWater(inTread, inNormalizedWater);

    /// <summary>Between which shares of water, in per cent, a tread is at its best. In between two of them each loses a little.</summary>
    public static (int From, int To) GetBestWater(Tread tread)
    {
        var data = DesignDataManager.GetTyreData();
        var (from, to) = tread switch
        {
            Tread.LightTread => (data.lightTreadSurfaceWaterRangeCurvePoint2, data.lightTreadSurfaceWaterRangeCurvePoint3),
            Tread.HeavyTread => (data.heavyTreadSurfaceWaterRangeCurvePoint2, data.heavyTreadSurfaceWaterRangeCurvePoint3),
            Tread.Slick => (data.slickTreadSurfaceWaterRangeCurvePoint2, data.slickTreadSurfaceWaterRangeCurvePoint3),
            // Made for everything, and nothing else can be had where it is driven.
            _ => (0, 1),
        };
        return ((int)MathF.Round(100 * from), (int)MathF.Round(100 * to));
    }

    public static string SayBestWater(Tread tread)
    {
        var (from, to) = GetBestWater(tread);
        return $"{from}-{to}%";
    }

    public static Tread GetTreadWithLeastTimeCost() =>
        TreadCosts.ForStart(Game.instance.sessionManager.lapCount, Game.instance.sessionManager.eventDetails.weather.GetNormalizedTrackWaterAtNormalizedTime);
}
