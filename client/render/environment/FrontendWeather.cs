using System.Numerics;
using SkiaSharp;

/// <summary>The light of scenes without weather: one lamp stands for the sun.</summary>
public sealed class SimpleEnvironmentManager : Component
{
    public Light? sunlight;

    protected override void OnFrame()
    {
        if (sunlight == null) return;
        CVN_UpdateSunParams.Publish(sunlight, Node.Scene?.Atmosphere);
        Material.Globals.Set("_RainFogChannels", Vector4.Zero);
    }
}

/// <summary>
/// The weather outside races, for example at the factory. Call <see cref="Setup"/>,
/// and give the camera the atmosphere that <see cref="Over"/> returns.
/// </summary>
public sealed class FrontendWeather : Component
{
    private const float rainsFrom = 0.1f;

    /// <summary>Further effects that are shown while it rains. The falling drops come with the atmosphere.</summary>
    public Node? rainParticles;
    public SKColor rainSkyColor = new(150, 158, 176), rainFogColor = new(96, 104, 122), clearSkyColor = SKColors.White;
    public float rainFarFog = 30, clearFarFog = 100;

    private float mWeatherValue;
    private (Atmosphere Clear, Atmosphere Rainy)? mAir;

    /// <param name="inWeatherValue">From 0 (clear) to 1 (heavy rain).</param>
    public void Setup(float inWeatherValue)
    {
        if (inWeatherValue != mWeatherValue) mAir = null;
        mWeatherValue = inWeatherValue;
        GameUtility.SetActive(rainParticles, inWeatherValue > rainsFrom);
    }

    /// <summary>Returns the given atmosphere, changed by the current rain.</summary>
    public Atmosphere Over(Atmosphere clear)
    {
        if (mWeatherValue <= 0) return clear;
        if (mAir is { } known && ReferenceEquals(known.Clear, clear)) return known.Rainy;
        var w = mWeatherValue;
        var (sky, fog) = (Vector3.Lerp(Linear(clearSkyColor), Linear(rainSkyColor), w), Linear(rainFogColor));
        var grey = Vector3.Dot(clear.Zenith + clear.Horizon, new(.17f));
        var rainy = clear with
        {
            Sun = clear.Sun * (1 - .92f * w),
            Zenith = Vector3.Lerp(clear.Zenith, new(grey), .6f * w) * sky,
            Horizon = Vector3.Lerp(clear.Horizon, new(grey), .5f * w) * sky,
            Haze = Vector3.Lerp(clear.Haze, fog, w),
            HazeSun = Vector3.Lerp(clear.HazeSun, fog * 1.2f, w),
            HazeDensity = clear.HazeDensity * clearFarFog / float.Lerp(clearFarFog, rainFarFog, w),
            Clouds = float.Lerp(clear.Clouds, 1.1f, w),
            CloudLit = Vector3.Lerp(clear.CloudLit, fog * 1.6f, w),
            CloudDark = Vector3.Lerp(clear.CloudDark, fog * .6f, w),
            Shadows = clear.Shadows * (1 - 1.3f * w),
            Exposure = clear.Exposure * (1 + .25f * w),
            Wetness = w,
            Rain = w > rainsFrom ? w : 0,
        };
        mAir = (clear, rainy);
        return rainy;
    }

    private static Vector3 Linear(SKColor colour)
    {
        var c = new Vector3(colour.Red, colour.Green, colour.Blue) / 255;
        return c * c;
    }
}

/// <summary>Passes the position and size of a volume of water to the water's materials.</summary>
public sealed class WaterVolume : Component
{
    private const string WaterVolumeMatrixID = "_WaterVolumeMatrix";

    public Material?[] WaterMaterial = [];

    protected override void OnFrame()
    {
        if (!Matrix4x4.Invert(Node.Transform.World, out var toVolume)) return;
        foreach (var material in WaterMaterial) material?.Set(WaterVolumeMatrixID, toVolume);
    }
}
