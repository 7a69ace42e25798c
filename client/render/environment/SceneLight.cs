/*
 * Publishes sun, sky, fog and water values to shaders, anew in each frame. The components don't
 * call one another; they share only the global shader values and the scene's atmosphere.
 * FrontendWeather needs a call of Setup first, which stores the weather that the later frames
 * blend from.
 */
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

/// <summary>Sky, fog and wet ground behind the car that is shown outside races.</summary>
public sealed class FrontendWeather : Component
{
    private const float rainsFrom = 0.1f;

    public Node? rainParticles;
    public SKColor rainSkyColor = new(112, 122, 134), rainFogColor = new(128, 138, 148), clearSkyColor = SKColors.White, clearFogColor = new(180, 200, 224);
    public float rainNearFog = 60, rainFarFog = 100, clearNearFog = 60, clearFarFog = 100;

    private float mWeatherValue;
    /// <summary>
    /// Near and far distance in X and Y. Setup blends them, while the colours are blended in
    /// OnFrame; before the first Setup both are zero.
    /// </summary>
    private Vector4 mFogRange;

    public void Setup(float inWeatherValue)
    {
        mWeatherValue = inWeatherValue;
        GameUtility.SetActive(rainParticles, inWeatherValue > rainsFrom);
        mFogRange = new(float.Lerp(clearNearFog, rainNearFog, inWeatherValue), float.Lerp(clearFarFog, rainFarFog, inWeatherValue), 0, 0);
    }

    protected override void OnFrame()
    {
        if (Node.Scene is not { } scene) return;
        Material.Globals.Set("_FogRange", mFogRange);
        var (sky, fog) = (Blend(clearSkyColor, rainSkyColor), Blend(clearFogColor, rainFogColor));
        Material.Globals.Set("_Tint", sky);
        scene.Atmosphere = scene.Atmosphere with { Wetness = mWeatherValue, Haze = new(fog.X, fog.Y, fog.Z) };
    }

    private Vector4 Blend(SKColor clear, SKColor rain) => Vector4.Lerp(Linear(clear), Linear(rain), mWeatherValue);

    /// <summary>
    /// Squaring a channel gives roughly linear light, so that blends happen in light and not in
    /// stored values: 112 becomes (112 / 255)², about .19. Alpha stays 1.
    /// </summary>
    private static Vector4 Linear(SKColor colour)
    {
        var c = new Vector4(colour.Red, colour.Green, colour.Blue, 255) / 255;
        return c * c;
    }
}

/// <summary>Tells the water's materials where their volume is.</summary>
public sealed class WaterVolume : Component
{
    private const string WaterVolumeMatrixID = "_WaterVolumeMatrix";

    public Material?[] WaterMaterial = [];

    protected override void OnFrame()
    {
        // A volume with a scale of zero has no inverse; the materials then keep their last matrix.
        if (!Matrix4x4.Invert(Node.Transform.World, out var toVolume)) return;
        foreach (var material in WaterMaterial) material?.Set(WaterVolumeMatrixID, toVolume);
    }
}
