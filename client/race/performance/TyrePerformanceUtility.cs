/// <summary>How treads cope with water, and which one costs least over the laps that can be foreseen.</summary>
public static class TyrePerformanceUtility
{
    /// <returns>1 where the tread is at home, falling to 0 on both sides.</returns>
    public static float GetPerformanceForSurfaceWater(Tread inTread, float inNormalizedWater) =>
        TyrePerformance.GetPerformanceForSurfaceWater(inTread, inNormalizedWater);

    public static Tread GetTreadWithLeastTimeCost()
    {
        var session = Game.instance.sessionManager;
        var laps = Math.Max(1, Math.Min(Game.instance.player.team.GetForecastingRangeLaps() + 1, session.GetLapsRemaining()));
        return TreadCosts.BestFor(laps, session.GetNormalizedSessionTime(), session.lapCount, session.eventDetails!.weather.GetNormalizedTrackWaterAtNormalizedTime);
    }
}
