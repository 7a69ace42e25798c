/// <summary>How treads cope with water, and which one costs least over the laps that can be foreseen.</summary>
public static class TyrePerformanceUtility
{
    /// <returns>1 where the tread is at home, falling to 0 on both sides.</returns>
    public static float GetPerformanceForSurfaceWater(Tread inTread, float inNormalizedWater)
    {
        var tyres = DesignDataManager.GetTyreData();
        var (p1, p2, p3, p4) = inTread switch
        {
            Tread.LightTread => (tyres.lightTreadSurfaceWaterRangeCurvePoint1, tyres.lightTreadSurfaceWaterRangeCurvePoint2,
                tyres.lightTreadSurfaceWaterRangeCurvePoint3, tyres.lightTreadSurfaceWaterRangeCurvePoint4),
            Tread.HeavyTread => (tyres.heavyTreadSurfaceWaterRangeCurvePoint1, tyres.heavyTreadSurfaceWaterRangeCurvePoint2,
                tyres.heavyTreadSurfaceWaterRangeCurvePoint3, tyres.heavyTreadSurfaceWaterRangeCurvePoint4),
            _ => (tyres.slickTreadSurfaceWaterRangeCurvePoint1, tyres.slickTreadSurfaceWaterRangeCurvePoint2,
                tyres.slickTreadSurfaceWaterRangeCurvePoint3, tyres.slickTreadSurfaceWaterRangeCurvePoint4),
        };
        var x = Math.Clamp(inNormalizedWater, 0, 1);
        if (x >= p2 && x <= p3) return 1;
        if (x >= p1 && x <= p2) return MathsUtility.ApproximatelyZero(p2 - p1) ? 0 : (x - p1) / (p2 - p1);
        if (x >= p3 && x <= p4) return MathsUtility.ApproximatelyZero(p4 - p3) ? 0 : 1 - (x - p3) / (p4 - p3);
        return 0;
    }

    /// <summary>Changes its mind early when one tread saves more than a stop costs.</summary>
    public static Tread GetTreadWithLeastTimeCost()
    {
        var session = Game.instance.sessionManager;
        var laps = Math.Max(1, Math.Min(Game.instance.player.team.GetForecastingRangeLaps() + 1, session.GetLapsRemaining()));
        var stop = GameStatsConstants.GetPitStopAverageTimeLoss();
        var (slick, light, heavy) = (0f, 0f, 0f);
        for (var i = 0; i < laps; i++)
        {
            var time = session.GetNormalizedSessionTime() + (float)i / Math.Max(1, session.lapCount);
            if (time >= 1 - 0.001f)
            {
                if (i > 0) break;
                time = 1;
            }
            var water = session.eventDetails!.weather.GetNormalizedTrackWaterAtNormalizedTime(time);
            slick += Cost(Tread.Slick, TyreSet.Compound.Soft, water);
            light += Cost(Tread.LightTread, TyreSet.Compound.Intermediate, water);
            heavy += Cost(Tread.HeavyTread, TyreSet.Compound.Wet, water);
            if (Math.Min(light, heavy) - slick > stop) return Tread.Slick;
            if (Math.Min(slick, heavy) - light > stop) return Tread.LightTread;
            if (Math.Min(slick, light) - heavy > stop) return Tread.HeavyTread;
        }
        if (light < slick && light < heavy) return Tread.LightTread;
        return heavy < slick && heavy < light ? Tread.HeavyTread : Tread.Slick;
    }

    private static float Cost(Tread tread, TyreSet.Compound compound, float water) =>
        DesignDataManager.GetCompoundData(compound).wrongTreadForWaterLevelTimeCost * (1 - GetPerformanceForSurfaceWater(tread, water));
}
