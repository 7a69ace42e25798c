/// <summary>How treads cope with water, and which one costs least over the laps that can be foreseen.</summary>
public static class TyrePerformanceUtility
{
    /// <returns>1 where the tread is at home, falling to 0 on both sides.</returns>
    public static float GetPerformanceForSurfaceWater(Tread inTread, float inNormalizedWater) =>
        TyrePerformance.GetPerformanceForSurfaceWater(inTread, inNormalizedWater);

    /// <summary>From which water to which, in per cent, no other tread is faster. Each water has its tread: the ranges meet.</summary>
    public static (int From, int To) GetFastestWater(Tread tread)
    {
        // Made for everything, and nothing else can be had where it is driven.
        if (tread == Tread.AllWeather) return (0, 100);
        var (from, to) = (100, 0);
        for (var water = 0; water <= 100; water++)
            if (TreadCosts.On(water / 100f).Best == tread) (from, to) = (Math.Min(from, water), water);
        return (from, to);
    }

    public static string SayFastestWater(Tread tread)
    {
        var (from, to) = GetFastestWater(tread);
        return $"{from}-{to}%";
    }

    public static Tread GetTreadWithLeastTimeCost()
    {
        var session = Game.instance.sessionManager;
        var laps = Math.Max(1, Math.Min(Game.instance.player.team.GetForecastingRangeLaps() + 1, session.GetLapsRemaining()));
        return TreadCosts.BestFor(laps, session.GetNormalizedSessionTime(), session.lapCount, session.eventDetails!.weather.GetNormalizedTrackWaterAtNormalizedTime);
    }
}
