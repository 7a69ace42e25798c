namespace VLTShared;

/// <summary>
/// Converts weather curves to and from their serialised form. The one-letter
/// names of its records' fields and their order are part of the format.
/// </summary>
public static class WeatherConverter
{
    /// <exception cref="InvalidDataException">The configuration has no weather data.</exception>
    public static WeatherCurve ParseWeather(MSG_Wrapper_SetupDesignDataConfig inConfig)
    {
        if (inConfig.simulationDesignData?.weatherData is not { Length: > 0 } bytes)
            throw new InvalidDataException("The set-up of a wet race holds no weather data.");
        return Serializer.Deserialize<SimpleWeatherCurve>(new SimpleWeatherCurve(), bytes)!.Parse();
    }

    /// <summary>Cuts a value to three decimals.</summary>
    public static float Truncate(float inValue) =>
        HasMoreThen3Decimals(inValue) ? (int)(inValue * 1000) / 1000f : inValue;

    public static bool HasMoreThen3Decimals(float inValue) => inValue * 1000 % 1 != 0;

    public class SimpleWeatherCurve
    {
        /// <summary>How much water is on the track at each moment of the race, from 0 for a dry track to 1.</summary>
        public SimpleAnimationCurve a = new();
        /// <summary>The curve of the weather's intensity.</summary>
        public SimpleAnimationCurve b = new();

        public SimpleWeatherCurve() { }

        public SimpleWeatherCurve(WeatherCurve inCurve)
        {
            a = new SimpleAnimationCurve(inCurve.trackWaterCurve);
            b = new SimpleAnimationCurve(inCurve.weatherCurve);
        }

        public WeatherCurve Parse() => new() { trackWaterCurve = a.Parse(), weatherCurve = b.Parse() };
    }

    public class SimpleAnimationCurve
    {
        public SimpleKeyFrame[] a = [];
        /// <summary>How the curve continues after its last key.</summary>
        public WrapMode b;
        /// <summary>How the curve continues before its first key.</summary>
        public WrapMode c;

        public SimpleAnimationCurve() { }

        public SimpleAnimationCurve(SimAnimationCurve inCurve)
        {
            a = Array.ConvertAll(inCurve.keys, key => new SimpleKeyFrame(key));
            b = inCurve.postWrapMode;
            c = inCurve.preWrapMode;
        }

        public SimAnimationCurve Parse() =>
            new(Array.ConvertAll(a, key => key.Parse())) { postWrapMode = b, preWrapMode = c };
    }

    public class SimpleKeyFrame
    {
        /// <summary>The key's in-tangent, out-tangent, time and value.</summary>
        public float a, b, c, d;

        public SimpleKeyFrame() { }

        public SimpleKeyFrame(SimKeyframe inKey) => (a, b, c, d) =
            (Truncate(inKey.inTangent), Truncate(inKey.outTangent), Truncate(inKey.time), Truncate(inKey.value));

        public SimKeyframe Parse() => new(c, d, a, b);
    }

    public class SimpleWeatherCurveContainer
    {
        public SimpleWeatherCurve[] a = [];

        public SimpleWeatherCurveContainer() { }

        public SimpleWeatherCurveContainer(WeatherCurves inCurves) =>
            a = [.. inCurves.wetWeather.Select(curve => new SimpleWeatherCurve(curve))];

        public WeatherCurves Parse() => new() { wetWeather = [.. a.Select(curve => curve.Parse())] };
    }
}
