/*
 * Turns the race's weather into the look of the drawn scene. In each frame, EnvironmentManager
 * reads the normalized weather, picks a cloud type when the value has moved enough, advances its
 * fades and eases a shown weather value towards the real one. ApplyParameters then combines these
 * with the venue's light and writes the result to the active scene. EnvironmentAsset carries sky
 * settings from one manager to another, while WeatherEffectsBehaviour separately derives a water
 * level from the same session weather.
 */
using System.Numerics;

/// <summary>The light, the clouds and the water on the road of a circuit, as the race's weather wants them.</summary>
public sealed class EnvironmentManager : Component
{
    public const float MAX_WIND_STRENGTH = 10;
    public const string NIGHT_KEYWORD = "NIGHT_MODE";

    /// <summary>
    /// Must be set before activation, because OnActivate reads its time of day.
    /// </summary>
    public Sim.Venue Venue = null!;
    public float cloudAmount = 0.44f, cloudSpeed = 1, SunIntensity = 1, cloudTransitionTime = 1;

    private readonly AnimatedFloat mOvercastFade = new(), mCloudyFade = new(), mStormFade = new(), mCloudToggleFade = new();
    /// <summary>
    /// The latest weather, the weather for which the cloud type was last checked, and the eased
    /// value that the light is computed from.
    /// </summary>
    private float mWeatherValue, mLastWeatherValue = -1, mShownWeather;
    private Sim.SessionWeatherDetails.CloudType mCurrentCloudType;
    private SessionCameraController.Behaviour mCurrentBehaviour = SessionCameraController.Behaviour.Count;
    private bool mCloudsEnabled = true, mCloudedForcedOff;

    public bool isNight => Venue.Light.Time == Sim.Daylight.TimeOfDay.Night;

    private static SessionWeatherDetails? Weather => Game.IsActive() ? Game.instance.sessionManager.mEventDetails?.weather : null;

    protected override void OnActivate()
    {
        Material.GlobalKeyword(NIGHT_KEYWORD, isNight);
        mCloudToggleFade.SetValue(mCloudToggleFade.value, 1, AnimatedFloat.Animation.Animate, 0, 0.5f, EasingUtility.Easing.Linear);
        mWeatherValue = mLastWeatherValue = mShownWeather = Weather?.GetNormalizedWeather() ?? 0;
        // Forced, because the type may equal the field's initial value, and the fades would then
        // not start.
        SetCloudType(Sim.SessionWeatherDetails.GetCloudType(mWeatherValue), true);
        ApplyParameters();
    }

    protected override void OnDeactivate() => Material.GlobalKeyword(NIGHT_KEYWORD, false);

    protected override void OnFrame()
    {
        // Without session weather, the previous value stays.
        if (Weather is { } weather) mWeatherValue = weather.GetNormalizedWeather();
        // Compares with the last accepted value, not the last frame, so slow drift adds up: 0.500,
        // 0.504, 0.508 change nothing, but 0.512 does.
        if (MathF.Abs(mLastWeatherValue - mWeatherValue) > 0.01f)
        {
            mLastWeatherValue = mWeatherValue;
            SetCloudType(Sim.SessionWeatherDetails.GetCloudType(mWeatherValue), false);
        }
        foreach (var fade in (ReadOnlySpan<AnimatedFloat>)[mOvercastFade, mCloudyFade, mStormFade, mCloudToggleFade]) fade.Update();
        if (mCloudedForcedOff) ToggleClouds(false);
        else if (App.IsActive() && App.instance.sessionCameraManager.cameraController.type is var behaviour && behaviour != mCurrentBehaviour)
        {
            mCurrentBehaviour = behaviour;
            ToggleClouds(behaviour != SessionCameraController.Behaviour.Static);
        }
        // Light never jumps, whatever the forecast does.
        mShownWeather += (mWeatherValue - mShownWeather) * 0.03f;
        ApplyParameters();
    }

    public void ToggleClouds(bool inEnable)
    {
        // OnFrame calls this in each frame while clouds are forced off; without this check, the
        // fade would restart every time.
        if (inEnable == mCloudsEnabled) return;
        mCloudsEnabled = inEnable;
        mCloudToggleFade.SetValue(mCloudToggleFade.value, inEnable ? 1 : 0, AnimatedFloat.Animation.Animate, 0, 0.5f, EasingUtility.Easing.Linear);
    }

    public void ForceCloudsOff(bool inForced) => mCloudedForcedOff = inForced;

    public void SetCloudType(Sim.SessionWeatherDetails.CloudType inType, bool inForced)
    {
        // Forcing only skips the comparison of types. While clouds are disabled, the call changes
        // nothing either way.
        if (inType == mCurrentCloudType && !inForced || !mCloudsEnabled) return;
        mCurrentCloudType = inType;
        Fade(mOvercastFade, Sim.SessionWeatherDetails.CloudType.Overcast);
        Fade(mCloudyFade, Sim.SessionWeatherDetails.CloudType.Cloudy);
        Fade(mStormFade, Sim.SessionWeatherDetails.CloudType.Stormy);

        // Starts from the current value, so a change in the middle of a fade doesn't jump. A type
        // other than these three fades them all to 0.
        void Fade(AnimatedFloat fade, Sim.SessionWeatherDetails.CloudType type) =>
            fade.SetValue(fade.value, type == inType ? 1 : 0, AnimatedFloat.Animation.Animate, 0, cloudTransitionTime, EasingUtility.Easing.Linear);
    }

    /// <summary>Hands the light to all that is drawn.</summary>
    public void ApplyParameters()
    {
        // Otherwise, this would overwrite the atmosphere of another scene.
        if (Scenes.Active != Node.Scene) return;
        var water = Weather?.mTrackWater ?? 0;
        var air = CircuitModel.LightOf(Venue, mShownWeather, water);
        // Fades overlap during a change: overcast and stormy at 0.5 each give 1 + 0.25 + 0.65 =
        // 1.9.
        var clouds = 1 + 0.5f * mOvercastFade.value + 0.9f * mCloudyFade.value + 1.3f * mStormFade.value;
        // From far above, haze would hide what the view is for.
        var height = App.IsActive() && App.instance.sessionCameraManager?.cameraController is { } controller ? controller.Node.Transform.Position.Y : 0;
        // Up to a height of 50, haze is unchanged; at 160, it is divided by 1 + 110 / 110 = 2.
        // Rain stays 0 until the eased weather reaches 0.4.
        Scenes.Active.Atmosphere = air with
        {
            HazeDensity = air.HazeDensity / (1 + Math.Max(0, height - 50) / 110),
            Clouds = Math.Min(air.Clouds * clouds, 1.15f), Rain = mShownWeather < 0.4f ? 0 : air.Rain, Sun = air.Sun * SunIntensity,
        };
    }
}

/// <summary>Settings of a circuit's sky that can be kept and given to another.</summary>
public sealed class EnvironmentAsset
{
    public float saturation, contrast, cloudAmount, cloudSpeed, SunIntensity;

    public void SetFromEnvironmentManager(EnvironmentManager? manager)
    {
        if (manager != null) (cloudAmount, cloudSpeed, SunIntensity) = (manager.cloudAmount, manager.cloudSpeed, manager.SunIntensity);
    }

    /// <summary>
    /// Fill the asset first: a new one holds zeros, which would put out the sun.
    /// </summary>
    public void SetEnvironmentManager(EnvironmentManager manager)
    {
        (manager.cloudAmount, manager.cloudSpeed, manager.SunIntensity) = (cloudAmount, cloudSpeed, SunIntensity);
        manager.ApplyParameters();
    }
}

/// <summary>Rain falls only where the race is watched: other screens keep it out of their pictures.</summary>
public sealed class WeatherEffectsBehaviour : Component
{
    private const float least = 0.05f;

    public float waterLevel { get; private set; }

    protected override void OnFrame()
    {
        // True in the whole simulation state group, even when dry; the track water decides the
        // level.
        var raining = Game.IsActive() && Game.instance.stateManager.currentState?.group == EGameStateGroup.Simulation;
        LerpSettings(raining ? Game.instance.sessionManager.mEventDetails?.weather?.mTrackWater ?? 0 : 0);
    }

    protected override void OnDeactivate() => LerpSettings(0);

    /// <summary>
    /// Takes effect at once. Values up to and including 0.05 count as dry.
    /// </summary>
    public void LerpSettings(float inWater) => waterLevel = inWater > least ? inWater : 0;
}
