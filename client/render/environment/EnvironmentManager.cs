using System.Numerics;

/// <summary>Sets the light, the clouds and the water on the road of a circuit by the weather of the race.</summary>
public sealed class EnvironmentManager : Component
{
    public const float MAX_WIND_STRENGTH = 10, DefaultCloudAmount = 0.44f;
    public const string NIGHT_KEYWORD = "NIGHT_MODE";
    private const float minWeatherSeverityChange = 0.01f, cloudFadeSeconds = 0.5f;

    public Venue Venue = null!;
    public float cloudAmount = DefaultCloudAmount, cloudSpeed = 1, SunIntensity = 1, cloudTransitionTime = 1;

    /// <summary>Optional clouds of a scene. Each node is active while its kind of sky is shown.</summary>
    public Node? overcastCloud, cloudyCloud, stormCloud;
    public Vector4 rainTint = Vector4.One, rainFogColor = new(0.4f, 0.46f, 0.52f, 1);

    private readonly AnimatedFloat mOvercastFade = new(),
        mCloudyFade = new(),
        mStormFade = new(),
        mCloudToggleFade = new();
    private readonly AnimatedFloat[] mFades;
    private float mWeatherValue, mLastWeatherValue = -1, mShownWeatherSeverity;
    private CloudType mCurrentCloudType;
    private RainType mCurrentRainType;
    private SessionCameraController.Behaviour mCurrentBehaviour = SessionCameraController.Behaviour.Count;
    private bool mCloudsEnabled = true, mCloudedForcedOff;
    private SessionWeatherDetails? mForecast;

    public EnvironmentManager() => mFades = [mOvercastFade, mCloudyFade, mStormFade, mCloudToggleFade];

    public bool isNight => Venue.Light.Time == LightingConditions.TimeOfDay.Night;

    private static SessionWeatherDetails? Weather =>
        Game.IsActive() ? Game.instance.sessionManager.mEventDetails?.weather : null;

    protected override void OnActivate()
    {
        Material.SetGlobalKeyword(NIGHT_KEYWORD, isNight);
        // Set the default brightness of materials to fully lit. Trophies, for example, don't set their own brightness.
        Material.GlobalValues.Set("_Lit", 1f);
        SetWeatherAtSessionStart();
    }

    protected override void OnDeactivate()
    {
        Material.SetGlobalKeyword(NIGHT_KEYWORD, false);
        ResetWeatherMask();
        Material.GlobalValues.Set("_WindStrength", 0f);
    }

    /// <summary>Immediately shows the weather with which the race starts, without a visible transition.</summary>
    public void SetWeatherAtSessionStart()
    {
        mCloudToggleFade.SetValue(mCloudToggleFade.value, 1, AnimatedFloat.Animation.Animate, 0, cloudFadeSeconds,
            EasingUtility.Easing.Linear);
        mForecast = Weather;
        mWeatherValue = mLastWeatherValue = mShownWeatherSeverity = mForecast?.GetNormalizedWeather() ?? 0;
        SetCloudType(SimSessionWeatherDetails.GetCloudType(mWeatherValue), true);
        SetRainType(SimSessionWeatherDetails.GetRainType(mWeatherValue), true);
        ApplyParameters();
    }

    public void OnLoad()
    {
        ResetWeatherMask();
        UpdateWeather();
        UpdateRainFog();
    }

    protected override void OnFrame()
    {
        // A circuit may be loaded before its race is known. Once the race is known, show its
        // weather at once. Otherwise the rain of the previous race would still be seen for a while.
        if (Weather != mForecast) SetWeatherAtSessionStart();
        UpdateWeather();
        UpdateRainFog();
        foreach (var fade in mFades) fade.Update();
        ToggleObjectOnFade(overcastCloud, mOvercastFade);
        ToggleObjectOnFade(cloudyCloud, mCloudyFade);
        ToggleObjectOnFade(stormCloud, mStormFade);
        if (mCloudedForcedOff)
            ToggleClouds(false);
        else if (App.IsActive() && App.instance.sessionCameraManager.cameraController.type is var behaviour
            && behaviour != mCurrentBehaviour)
        {
            mCurrentBehaviour = behaviour;
            ToggleClouds(behaviour != SessionCameraController.Behaviour.Static);
        }
        // The light changes slowly, even if the forecast changes suddenly.
        mShownWeatherSeverity += (mWeatherValue - mShownWeatherSeverity) * 0.03f;
        ApplyParameters();
    }

    private void UpdateWeather()
    {
        if (Weather is { } weather) mWeatherValue = weather.GetNormalizedWeather();
        if (MathF.Abs(mLastWeatherValue - mWeatherValue) > minWeatherSeverityChange)
        {
            mLastWeatherValue = mWeatherValue;
            SetCloudType(SimSessionWeatherDetails.GetCloudType(mWeatherValue), false);
            SetRainType(SimSessionWeatherDetails.GetRainType(mWeatherValue), false);
        }
        Material.GlobalValues.Set("_WindStrength", MathF.Round(mWeatherValue * MAX_WIND_STRENGTH, 1));
    }

    private void UpdateRainFog() => Material.GlobalValues.Set("_RainFogChannels",
        new Vector4(mOvercastFade.value, mCloudyFade.value, mStormFade.value, 0));

    public void ResetWeatherMask() => Material.GlobalValues.Set("_RainFogChannels", Vector4.Zero);

    public static void ToggleObjectOnFade(Node? inObject, AnimatedFloat inFade) =>
        GameUtility.SetActive(inObject, inFade.value > 0);

    public void SetRainFade(Material? inMaterial, AnimatedFloat inFade) =>
        inMaterial?.Set("_Color", rainTint with { W = inFade.value });

    public void SetRainType(RainType inType, bool isForced)
    {
        if (inType != mCurrentRainType || isForced) mCurrentRainType = inType;
    }

    public void ToggleClouds(bool inEnable)
    {
        if (inEnable == mCloudsEnabled) return;
        mCloudsEnabled = inEnable;
        mCloudToggleFade.SetValue(mCloudToggleFade.value, inEnable ? 1 : 0, AnimatedFloat.Animation.Animate, 0,
            cloudFadeSeconds, EasingUtility.Easing.Linear);
    }

    public void ForceCloudsOff(bool inShouldForceOff) => mCloudedForcedOff = inShouldForceOff;

    public void SetCloudType(CloudType inType, bool isForced)
    {
        if ((inType == mCurrentCloudType && !isForced) || !mCloudsEnabled) return;
        mCurrentCloudType = inType;
        Fade(mOvercastFade, CloudType.Overcast);
        Fade(mCloudyFade, CloudType.Cloudy);
        Fade(mStormFade, CloudType.Stormy);

        void Fade(AnimatedFloat fade, CloudType type) =>
            fade.SetValue(fade.value, type == inType ? 1 : 0, AnimatedFloat.Animation.Animate, 0, cloudTransitionTime,
                EasingUtility.Easing.Linear);
    }

    /// <summary>
    /// Applies the light, the clouds and the rain to the active scene, if the circuit is in that scene.
    /// </summary>
    public void ApplyParameters()
    {
        if (SceneLoader.Active != Node.Scene) return;
        var water = Weather?.mTrackWater ?? 0;
        var atmosphere = CircuitModel.GetAtmosphere(Venue, mShownWeatherSeverity, water);
        var cloudCoverFactor = 1 + mCloudToggleFade.value
            * (0.5f * mOvercastFade.value + 0.9f * mCloudyFade.value + 1.3f * mStormFade.value);
        // The higher the camera, the thinner the haze, which would otherwise hide the track.
        var cameraManager = App.IsActive() ? App.instance.sessionCameraManager : null;
        var height = cameraManager?.cameraController is { } controller ? controller.Node.Transform.Position.Y : 0;
        var rain = mShownWeatherSeverity < 0.4f ? 0 : atmosphere.RainStrength;
        SceneLoader.Active.Atmosphere = atmosphere with
        {
            HazeDensity = atmosphere.HazeDensity / (1 + Math.Max(0, height - 50) / 110),
            CloudCover = Math.Min(atmosphere.CloudCover * cloudCoverFactor * (cloudAmount / DefaultCloudAmount), 1.15f),
            CloudSpeed = cloudSpeed,
            RainStrength = cameraManager?.GetRain(rain) ?? rain,
            Sun = atmosphere.Sun * SunIntensity,
        };
    }
}
