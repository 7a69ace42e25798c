namespace VLTShared;

/// <summary>The curves of the track water and of the weather's intensity during one session.</summary>
public class WeatherCurve
{
    public SimAnimationCurve trackWaterCurve = new();
    public SimAnimationCurve weatherCurve = new();
}

public class WeatherCurves
{
    public record struct WeatherKeyframe(float time, float value);

    public List<WeatherCurve> wetWeather = [];

    /// <summary>
    /// Converts how fast the weather changes to a value from 0 to 1. Steady weather gives
    /// <paramref name="steadyWeatherValue"/>, improving weather gives less than that, and worsening weather gives more.
    /// </summary>
    public static float GetWeatherValueFromGradient(float weatherGradient, float steadyWeatherValue) =>
        weatherGradient <= 0
            ? SimMathf.Lerp(0, steadyWeatherValue, SimMathf.InverseLerp(-10, 0, weatherGradient))
            : SimMathf.Lerp(steadyWeatherValue, 1, SimMathf.InverseLerp(0, 10, weatherGradient));

    public static void GenerateWeatherCurveFromTrackWater(SimAnimationCurve inCurve) { }
}

/// <summary>Stores the weather curve that the host has chosen; none for a dry race.</summary>
public class WeatherManager
{
    private WeatherCurves? mWeatherCurves;

    public void LoadWeatherCurve(MSG_Wrapper_SetupDesignDataConfig inConfig)
    {
        try
        {
            mWeatherCurves = new WeatherCurves();
            if (inConfig.weatherCurve != -1) mWeatherCurves.wetWeather.Add(WeatherConverter.ParseWeather(inConfig));
            Debug.Log("Weather Curves loaded successfully");
        }
        catch (Exception error)
        {
            // Only logs the error, because the race can also run without a weather curve. It is then dry.
            Debug.LogError("Couldn't Load Weather");
            Debug.LogError(error);
        }
    }

    public WeatherCurve? GetWeatherCurve(int inIndex) =>
        mWeatherCurves != null && inIndex >= 0 && inIndex < mWeatherCurves.wetWeather.Count
            ? mWeatherCurves.wetWeather[inIndex]
            : null;

    public WeatherCurve? GetRandomWeatherCurve(out int outIndex)
    {
        outIndex = 0;
        if (mWeatherCurves == null) return null;
        outIndex = SimRandomUtility.GetRandom(0, mWeatherCurves.wetWeather.Count);
        return GetWeatherCurve(outIndex);
    }

    public void Destroy() => mWeatherCurves = null;
}
