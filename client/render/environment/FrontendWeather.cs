using System.Numerics;
using SkiaSharp;

/// <summary>The light of scenes without weather: one lamp stands for the sun.</summary>
public sealed class SimpleEnvironmentManager : Component
{
    public Light? sunlight;

    protected override void OnFrame()
    {
        if (sunlight == null) return;
        CVN_UpdateSunParams.SetSunShaderValues(sunlight, Node.Scene?.Atmosphere);
        Material.GlobalValues.Set("_RainFogChannels", Vector4.Zero);
    }
}

/// <summary>
/// The weather outside races, for example at the factory. Call <see cref="Setup"/>,
/// and give the camera the atmosphere that <see cref="ApplyWeatherTo"/> returns.
/// </summary>
public sealed class FrontendWeather : Component
{
    private const float minVisibleRainStrength = 0.1f;

    /// <summary>Extra effects that are shown while it rains, in addition to the falling drops.</summary>
    public Node? rainParticles;
    public SKColor rainSkyColor = new(150, 158, 176), rainFogColor = new(96, 104, 122), clearSkyColor = SKColors.White;
    public float rainFarFog = 30, clearFarFog = 100;

    private float mWeatherValue;
    private (Atmosphere Clear, Atmosphere Rainy)? mCachedAtmospheres;

    /// <param name="inWeatherValue">From 0 (clear) to 1 (heavy rain).</param>
    public void Setup(float inWeatherValue)
    {
        if (inWeatherValue != mWeatherValue) mCachedAtmospheres = null;
        mWeatherValue = inWeatherValue;
        GameUtility.SetActive(rainParticles, inWeatherValue > minVisibleRainStrength);
    }

    /// <summary>Returns the given atmosphere, changed by the current rain.</summary>
    public Atmosphere ApplyWeatherTo(Atmosphere clear)
    {
        if (mWeatherValue <= 0) return clear;
        if (mCachedAtmospheres is { } cachedAtmospheres && ReferenceEquals(cachedAtmospheres.Clear, clear))
            return cachedAtmospheres.Rainy;
        var w = mWeatherValue;
        var skyColour = Vector3.Lerp(Linear(clearSkyColor), Linear(rainSkyColor), w);
        var fogColour = Linear(rainFogColor);
        var greyLevel = Vector3.Dot(clear.ZenithColor + clear.HorizonColor, new(.17f));
        var rainyAtmosphere = clear with
        {
            Sun = clear.Sun * (1 - .92f * w),
            ZenithColor = Vector3.Lerp(clear.ZenithColor, new(greyLevel), .6f * w) * skyColour,
            HorizonColor = Vector3.Lerp(clear.HorizonColor, new(greyLevel), .5f * w) * skyColour,
            HazeColor = Vector3.Lerp(clear.HazeColor, fogColour, w),
            HazeColorNearSun = Vector3.Lerp(clear.HazeColorNearSun, fogColour * 1.2f, w),
            HazeDensity = clear.HazeDensity * clearFarFog / float.Lerp(clearFarFog, rainFarFog, w),
            CloudCover = float.Lerp(clear.CloudCover, 1.1f, w),
            SunlitCloudColor = Vector3.Lerp(clear.SunlitCloudColor, fogColour * 1.6f, w),
            ShadedCloudColor = Vector3.Lerp(clear.ShadedCloudColor, fogColour * .6f, w),
            ShadowStrength = clear.ShadowStrength * (1 - 1.3f * w),
            Exposure = clear.Exposure * (1 + .25f * w),
            RoadWetness = w,
            RainStrength = w > minVisibleRainStrength ? w : 0,
        };
        mCachedAtmospheres = (clear, rainyAtmosphere);
        return rainyAtmosphere;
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
        if (!Matrix4x4.Invert(Node.Transform.WorldMatrix, out var worldToVolume)) return;
        foreach (var material in WaterMaterial) material?.Set(WaterVolumeMatrixID, worldToVolume);
    }
}
