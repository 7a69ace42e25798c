/// <summary>
/// Contains the ways in which the weather can change during a wet race. One of them is chosen at random.
/// </summary>
public sealed class WeatherManager
{
    private WeatherCurves? mWeatherCurves;

    public void Start() => mWeatherCurves ??= new()
    {
        wetWeather =
        [
            .. Enumerable.Range(0, RaceBalancingValues.WeatherCurveNames.Count).Select(LocalRedisCache.ReadWeatherCurve)
        ],
    };

    public void Destroy() => mWeatherCurves = null;

    public WeatherCurve? GetWeatherCurve(int index) => mWeatherCurves?.wetWeather.ElementAtOrDefault(index);

    public WeatherCurve? GetRandomWeatherCurve(out int index)
    {
        index = mWeatherCurves is { wetWeather.Count: > 0 }
            ? RandomUtility.GetRandom(0, mWeatherCurves.wetWeather.Count)
            : 0;
        return GetWeatherCurve(index);
    }
}
