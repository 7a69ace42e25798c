/// <summary>The weather curves that a wet race can have.</summary>
public sealed class WeatherManager
{
    private WeatherCurves? mWeatherCurves;

    public void Start() => mWeatherCurves ??= new()
    {
        wetWeather = [.. Enumerable.Range(0, SimContent.WeatherCurveNames.Count).Select(LocalRedisCache.ReadWeatherCurve)],
    };

    public void Destroy() => mWeatherCurves = null;

    public WeatherCurve? GetWeatherCurve(int index) => mWeatherCurves?.wetWeather.ElementAtOrDefault(index);

    public WeatherCurve? GetRandomWeatherCurve(out int index)
    {
        index = mWeatherCurves is { wetWeather.Count: > 0 } ? RandomUtility.GetRandom(0, mWeatherCurves.wetWeather.Count) : 0;
        return GetWeatherCurve(index);
    }
}
