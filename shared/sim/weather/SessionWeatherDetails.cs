namespace VLTShared;

/// <summary>
/// The weather of one session, read from a weather curve by the session's
/// progress. Without a curve, the session is dry, with four random kinds of cloud.
/// </summary>
public class SessionWeatherDetails
{
    public enum RainType { None = 0, Light = 1, Medium = 2, Heavy = 3, Monsooon = 4 }

    public enum CloudType { Clear = 0, Overcast = 1, Cloudy = 2, Stormy = 3 }

    public const float RAIN_THRESHOLD = 0.4f;
    public const int CLOUDS_COUNT = 4;
    public const float rainMinimumWaterValue = 0.05f;

    /// <summary>
    /// The time of the next weather change if no change is expected.
    /// It lies after the end of the session, which is at 1.
    /// </summary>
    private const float TimeMeaningNever = 1.5f;

    private WeatherCurve? mWeatherCurve;
    private float mTrackWaterCurveLength;
    private float mWeatherCurveLength;
    private float mTrackWater;
    private float mWeather;
    private float mNormalizedRain;
    private RainType mCurrentRain;
    private CloudType mCurrentCloud;
    private float mTemperature = -1;
    private readonly CloudType[] mCloudsForDrySession = new CloudType[CLOUDS_COUNT];
    private int mCurveIndex = -1;
    private float mNextRainChangeTimeNormalized;
    private RainType mNextRainChange;
    private CloudType mNextCloudChange;

    public float temperature
    {
        get => mTemperature;
        set => mTemperature = value;
    }

    public int curveIndex => mCurveIndex;

    public float GetNormalizedTrackWater() => mTrackWater;

    public float GetNormalizedWeather() => mWeather;

    public float GetNormalizedRain() => mNormalizedRain;

    public RainType GetRain() => mCurrentRain;

    public CloudType GetCloud() => mCurrentCloud;

    public RainType GetNextRainChange() => mNextRainChange;

    public CloudType GetNextCloudChange() => mNextCloudChange;

    /// <summary>The seconds until rain is expected to start or stop.</summary>
    public float GetNextRainChangeTime()
    {
        var session = RaceManager.instance.sessionManager;
        return session.GetSessionDuration() * (mNextRainChangeTimeNormalized - session.GetNormalizedSessionTime());
    }

    public void SetWeatherCurve(MSG_Wrapper_SetupDesignDataConfig inConfig)
    {
        mCurveIndex = inConfig.weatherCurve;
        // The set-up contains only this race's curve, so its index is always 0.
        mWeatherCurve = RaceManager.instance.weatherManager.GetWeatherCurve(0);
        SetupWeatherCurve();
    }

    public void SelectWeatherCurve(int inIndex)
    {
        mCurveIndex = inIndex;
        mWeatherCurve = FindWeatherCurve(inIndex);
        SetupWeatherCurve();
    }

    public void SelectRandomWeatherCurve()
    {
        mWeatherCurve = FindRandomWeatherCurve(out mCurveIndex);
        SetupWeatherCurve();
    }

    /// <summary>
    /// Finds a weather curve by its index. The game overrides this
    /// method, because it keeps the curves in its own weather manager.
    /// </summary>
    protected virtual WeatherCurve? FindWeatherCurve(int inIndex) =>
        RaceManager.instance.weatherManager.GetWeatherCurve(inIndex);

    protected virtual WeatherCurve? FindRandomWeatherCurve(out int outIndex) =>
        RaceManager.instance.weatherManager.GetRandomWeatherCurve(out outIndex);

    public void SetupWeatherCurve()
    {
        if (mWeatherCurve == null) return;
        mTrackWaterCurveLength = GetLength(mWeatherCurve.trackWaterCurve);
        mWeatherCurveLength = GetLength(mWeatherCurve.weatherCurve);
        mNextRainChangeTimeNormalized = 0; // search again from the start of the session
        SimulationUpdate(0);
    }

    private static float GetLength(SimAnimationCurve inCurve) =>
        inCurve.length == 0 ? 0 : inCurve[inCurve.length - 1].time;

    public void ResetWeather()
    {
        mWeatherCurve = null;
        mCurveIndex = -1;
        mTrackWaterCurveLength =
            mWeatherCurveLength = mNormalizedRain = mTrackWater = mNextRainChangeTimeNormalized = 0;
        mCurrentRain = mNextRainChange = RainType.None;
        mCurrentCloud = mNextCloudChange = CloudType.Clear;
    }

    public void GenerateCloudsForDrySession() => GenerateCloudsForDrySession(SimRandomUtility.globalRandomInstance);

    public void GenerateCloudsForDrySession(Random inRandom)
    {
        for (var i = 0; i < CLOUDS_COUNT; i++) mCloudsForDrySession[i] = GetRandomCloudTypeForDryWeather(inRandom);
    }

    protected void SetCloudsForDrySession(CloudType inClouds) => Array.Fill(mCloudsForDrySession, inClouds);

    public static CloudType GetRandomCloudTypeForDryWeather(Random inRandom) =>
        SimRandomUtility.GetRandom01(inRandom) < 0.65f ? CloudType.Clear : CloudType.Overcast;

    public void Setup()
    {
        GenerateCloudsForDrySession();
        SimulationUpdate(0);
    }

    public void LoadWeatherCurve()
    {
        if (mWeatherCurve != null || mCurveIndex == -1)
            GenerateCloudsForDrySession();
        else
            mWeatherCurve = FindWeatherCurve(mCurveIndex);
    }

    public void PrepareForSession()
    {
        LoadWeatherCurve();
        SimulationUpdate(0);
    }

    public void SimulationUpdate(float normalizedSessionTime)
    {
        if (mWeatherCurve == null)
        {
            mNormalizedRain = mTrackWater = 0;
            mCurrentRain = mNextRainChange = RainType.None;
            mCurrentCloud = GetCloudAtNormalizedTime(normalizedSessionTime);
            mWeather = GetWeatherFromCloudType(mCurrentCloud);
            mNextCloudChange = CloudType.Clear;
            mNextRainChangeTimeNormalized = TimeMeaningNever;
            return;
        }

        var time = SimMathf.Clamp01(normalizedSessionTime);
        mTrackWater = GetNormalizedTrackWaterAtNormalizedTime(time);
        mWeather = GetWeatherSeverityAtNormalizedTime(time);
        mCurrentRain = GetRainType(mWeather);
        mCurrentCloud = GetCloudType(mWeather);
        mNormalizedRain = mWeather >= RAIN_THRESHOLD ? (mWeather - RAIN_THRESHOLD) / (1 - RAIN_THRESHOLD) : 0;
        SimulateNextChangeInRain(time);
    }

    /// <summary>
    /// Finds out when rain will next start or stop. Does nothing until the time that was found last has passed.
    /// </summary>
    public void SimulateNextChangeInRain(float normalizedSessionTime)
    {
        if (normalizedSessionTime <= mNextRainChangeTimeNormalized) return;

        var weather = 0f;
        while (mNextRainChangeTimeNormalized <= 1)
        {
            // Find the next change between dry and wet weather, in steps of one fifteenth of the session.
            mNextRainChangeTimeNormalized += GameTimer.baseSimulationDeltaTime;
            weather = GetWeatherSeverityAtNormalizedTime(mNextRainChangeTimeNormalized);
            if (weather >= RAIN_THRESHOLD != mWeather >= RAIN_THRESHOLD) break;
        }
        mNextRainChange = GetRainType(weather);
        mNextCloudChange = GetCloudType(weather);
    }

    public static RainType GetRainType(float inWeather) => inWeather switch
    {
        >= 0.95f => RainType.Monsooon,
        >= 0.7f => RainType.Heavy,
        >= 0.55f => RainType.Medium,
        >= RAIN_THRESHOLD => RainType.Light,
        _ => RainType.None,
    };

    public static CloudType GetCloudType(float inWeather) => inWeather switch
    {
        // Compared in double precision, so that the float 0.95 still counts as cloudy.
        _ when (double)inWeather >= 0.95 => CloudType.Stormy,
        >= 0.5f => CloudType.Cloudy,
        >= 0.3f => CloudType.Overcast,
        _ => CloudType.Clear,
    };

    public static float GetWeatherFromCloudType(CloudType inCloud) => inCloud switch
    {
        CloudType.Overcast => 0.3f,
        CloudType.Cloudy => 0.5f,
        CloudType.Stormy => 0.95f,
        _ => 0,
    };

    private float GetWeatherSeverityAtNormalizedTime(float normalizedSessionTime) =>
        SimMathf.Clamp01(mWeatherCurve!.weatherCurve.Evaluate(normalizedSessionTime * mWeatherCurveLength));

    public CloudType GetCloudAtNormalizedTime(float normalizedSessionTime)
    {
        var time = SimMathf.Clamp01(normalizedSessionTime);
        return mWeatherCurve != null
            ? GetCloudType(GetWeatherSeverityAtNormalizedTime(time))
            : mCloudsForDrySession[SimMathf.RoundToInt(time * (CLOUDS_COUNT - 1))];
    }

    public RainType GetRainAtNormalizedTime(float normalizedSessionTime) =>
        mWeatherCurve != null ? GetRainType(GetWeatherSeverityAtNormalizedTime(normalizedSessionTime)) : RainType.None;

    public float GetNormalizedTrackWaterAtNormalizedTime(float normalizedSessionTime) => mWeatherCurve == null
        ? 0
        : SimMathf.Clamp01(mWeatherCurve.trackWaterCurve.Evaluate(
            SimMathf.Clamp01(normalizedSessionTime) * mTrackWaterCurveLength));

    public void GetSessionStartingWeather(out CloudType outCloud, out RainType outRain)
    {
        if (mWeatherCurve == null)
        {
            GetDryWeather(out outCloud, out outRain);
            return;
        }
        var sum = 0f;
        for (var i = 0; i < 10; i++) sum += GetWeatherSeverityAtNormalizedTime(i * 0.01f);
        outCloud = GetCloudType(sum / 10);
        outRain = GetRainType(sum / 10);
    }

    /// <summary>
    /// The average cloud and rain over the race, for news and other texts. Dry periods of a wet race don't count.
    /// </summary>
    public void GetAverageWeatherFrontEnd(out CloudType outCloud, out RainType outRain)
    {
        if (mWeatherCurve == null)
        {
            GetDryWeather(out outCloud, out outRain);
            return;
        }
        // Takes one sample per unit of the curve's length. A curve shorter than two
        // units gets 11 samples, because one sample isn't enough for an average.
        var sampleCount = mWeatherCurveLength >= 2 ? SimMathf.FloorToInt(mWeatherCurveLength) : 11;
        var (sum, count) = (0f, 0);
        for (var i = 0; i < sampleCount; i++)
        {
            var weather = GetWeatherSeverityAtNormalizedTime((float)i / (sampleCount - 1));
            if (weather < RAIN_THRESHOLD) continue;
            sum += weather;
            count++;
        }
        var meanWeatherSeverity = count == 0 ? 0 : sum / count;
        outCloud = GetCloudType(meanWeatherSeverity);
        outRain = GetRainType(meanWeatherSeverity);
    }

    // The weather of a dry session: clear, or stormy without rain if all four of its stored cloud types are overcast.
    private void GetDryWeather(out CloudType outCloud, out RainType outRain)
    {
        var sum = 0;
        foreach (var cloud in mCloudsForDrySession) sum += (int)cloud;
        outCloud = GetCloudType(sum / CLOUDS_COUNT);
        outRain = RainType.None;
    }
}
