using System.Numerics;

namespace Engine;

/// <summary>
/// The light of a scene: sun, sky, haze and clouds. Colours are linear. The atmosphere
/// is set on the active scene. When the weather changes, two atmospheres are blended.
/// </summary>
public sealed record Atmosphere
{
    /// <summary>
    /// The compass direction of the sun in degrees, from +z towards +x.
    /// <see cref="SunElevationDegrees"/> is its height above the horizon.
    /// </summary>
    public float SunAzimuthDegrees { get; init; }
    public float SunElevationDegrees { get; init; }
    public Vector3 Sun { get; init; }
    public Vector3 ZenithColor { get; init; }
    public Vector3 HorizonColor { get; init; }
    public Vector3 GroundColor { get; init; }
    public float SkyLightStrength { get; init; } = 1;
    public Vector3 HazeColor { get; init; }
    public Vector3 HazeColorNearSun { get; init; }
    public float HazeDensity { get; init; }
    public float Exposure { get; init; } = 0.5f;

    /// <summary>How bright headlights, floodlights and lit windows are, from 0 to 1.</summary>
    public float LampBrightness { get; init; }
    public Vector3 SunlitCloudColor { get; init; }
    public Vector3 ShadedCloudColor { get; init; }
    public float CloudCover { get; init; }

    /// <summary>How fast the clouds move; 1 is usual for a breezy day.</summary>
    public float CloudSpeed { get; init; } = 1;

    /// <summary>How wet the road is, from 0 to 1.</summary>
    public float RoadWetness { get; init; }

    /// <summary>How heavily it rains, from 0 to 1.</summary>
    public float RainStrength { get; init; }

    /// <summary>How dark the sun's shadows are, up to 1. At 0 or less there are none, as under thick clouds.</summary>
    public float ShadowStrength { get; init; } = 1;

    /// <summary>Whether the scene is a studio: a room with long lamps instead of a sky.</summary>
    public bool IsPhotoStudio { get; init; }

    /// <summary>Whether the ground reflects objects even when it is dry.</summary>
    public bool HasMirroringGround { get; init; }

    public Vector3 SunDirection
    {
        get
        {
            var azimuth = SunAzimuthDegrees * MathF.PI / 180;
            var height = SunElevationDegrees * MathF.PI / 180;
            return new(MathF.Sin(azimuth) * MathF.Cos(height), MathF.Sin(height),
                MathF.Cos(azimuth) * MathF.Cos(height));
        }
    }

    /// <summary>Converts linear light into a colour of the picture (tone mapping), as the shaders do.</summary>
    internal Vector3 ApplyToneMapping(Vector3 light)
    {
        var c = light * Exposure;
        return Vector3.SquareRoot(c * (2.51f * c + new Vector3(0.03f))
            / (c * (2.43f * c + new Vector3(0.59f)) + new Vector3(0.14f)));
    }

    public static readonly Atmosphere Day = new()
    {
        SunAzimuthDegrees = 118,
        SunElevationDegrees = 43,
        Sun = new(3.3f, 2.95f, 2.42f),
        ZenithColor = new(.12f, .33f, .86f),
        HorizonColor = new(.66f, .90f, 1.18f),
        GroundColor = new(.165f, .165f, .15f),
        HazeColor = new(.50f, .68f, .92f),
        HazeColorNearSun = new(1, .94f, .82f),
        HazeDensity = .00032f,
        Exposure = .52f,
        SunlitCloudColor = new(2.3f, 2.2f, 2.1f),
        ShadedCloudColor = new(.86f, .98f, 1.16f),
        CloudCover = .44f,
    };

    public static readonly Atmosphere Storm = new()
    {
        SunAzimuthDegrees = 118, SunElevationDegrees = 50, Sun = new(.40f, .43f, .47f),
        ZenithColor = new(.27f, .32f, .38f), HorizonColor = new(.50f, .57f, .64f),
        GroundColor = new(.12f, .13f, .13f), HazeColor = new(.40f, .46f, .52f),
        HazeColorNearSun = new(.46f, .51f, .56f), HazeDensity = .0019f,
        Exposure = .86f, LampBrightness = .7f, SunlitCloudColor = new(.50f, .56f, .63f),
        ShadedCloudColor = new(.20f, .24f, .30f), CloudCover = 1.12f,
        // While the weather changes, ShadowStrength goes evenly from 1 in clear weather to -2
        // in a storm. So it reaches 0 after a third of the change. From then on, no shadows
        // are drawn, which saves time: faint shadows take as long to draw as dark ones.
        RoadWetness = 1, RainStrength = 1, ShadowStrength = -2,
    };

    public static readonly Atmosphere Dusk = new()
    {
        SunAzimuthDegrees = 64,
        SunElevationDegrees = 9,
        Sun = new(4.4f, 2.35f, 1.1f),
        ZenithColor = new(.085f, .21f, .66f),
        HorizonColor = new(1.05f, .66f, .50f),
        GroundColor = new(.12f, .09f, .09f),
        HazeColor = new(.56f, .46f, .55f),
        HazeColorNearSun = new(2.3f, 1.1f, .44f),
        HazeDensity = .0006f,
        Exposure = .66f,
        LampBrightness = 1,
        SunlitCloudColor = new(2.8f, 1.25f, .66f),
        ShadedCloudColor = new(.34f, .31f, .5f),
        CloudCover = .40f,
    };

    public static readonly Atmosphere Night = new()
    {
        SunAzimuthDegrees = 150, SunElevationDegrees = 55, Sun = new(1.62f, 1.50f, 1.26f),
        ZenithColor = new(.0025f, .0055f, .018f), HorizonColor = new(.030f, .029f, .044f),
        GroundColor = new(.02f, .02f, .023f), SkyLightStrength = 3.2f, HazeColor = new(.030f, .027f, .038f),
        HazeColorNearSun = new(.036f, .031f, .040f),
        HazeDensity = .001f, Exposure = 1.25f, LampBrightness = 1, SunlitCloudColor = new(.034f, .031f, .043f),
        ShadedCloudColor = new(.007f, .009f, .018f), CloudCover = .34f,
        // Shadows are weaker at night, because several lamps light the same ground.
        ShadowStrength = .6f,
    };

    /// <summary>The room in which single cars are shown.</summary>
    public static readonly Atmosphere Showroom = new()
    {
        SunAzimuthDegrees = 38, SunElevationDegrees = 50, Sun = new(2.5f, 2.46f, 2.38f),
        ZenithColor = new(.40f, .43f, .48f), HorizonColor = new(.22f, .24f, .28f), GroundColor = new(.10f, .105f, .12f),
        Exposure = .74f, IsPhotoStudio = true,
    };

    /// <summary>
    /// Blends two atmospheres, for other times of day or weather. The sun's
    /// position and the exposure are blended, too, so the picture never jumps.
    /// </summary>
    public static Atmosphere Lerp(Atmosphere a, Atmosphere b, float t)
    {
        if (t <= 0 || a == b) return a;
        if (t >= 1) return b;
        return new()
        {
            SunAzimuthDegrees = F(a.SunAzimuthDegrees, b.SunAzimuthDegrees),
            SunElevationDegrees = F(a.SunElevationDegrees, b.SunElevationDegrees),
            Sun = LerpColor(a.Sun, b.Sun),
            ZenithColor = LerpColor(a.ZenithColor, b.ZenithColor),
            HorizonColor = LerpColor(a.HorizonColor, b.HorizonColor),
            GroundColor = LerpColor(a.GroundColor, b.GroundColor),
            SkyLightStrength = F(a.SkyLightStrength, b.SkyLightStrength),
            HazeColor = LerpColor(a.HazeColor, b.HazeColor),
            HazeColorNearSun = LerpColor(a.HazeColorNearSun, b.HazeColorNearSun),
            HazeDensity = F(a.HazeDensity, b.HazeDensity),
            Exposure = F(a.Exposure, b.Exposure),
            LampBrightness = F(a.LampBrightness, b.LampBrightness),
            SunlitCloudColor = LerpColor(a.SunlitCloudColor, b.SunlitCloudColor),
            ShadedCloudColor = LerpColor(a.ShadedCloudColor, b.ShadedCloudColor),
            CloudCover = F(a.CloudCover, b.CloudCover),
            CloudSpeed = F(a.CloudSpeed, b.CloudSpeed),
            RoadWetness = F(a.RoadWetness, b.RoadWetness),
            RainStrength = F(a.RainStrength, b.RainStrength),
            ShadowStrength = F(a.ShadowStrength, b.ShadowStrength),
            IsPhotoStudio = t < 0.5f ? a.IsPhotoStudio : b.IsPhotoStudio,
            HasMirroringGround = t < 0.5f ? a.HasMirroringGround : b.HasMirroringGround,
        };

        float F(float x, float y) => x + (y - x) * t;
        Vector3 LerpColor(Vector3 x, Vector3 y) => Vector3.Lerp(x, y, t);
    }
}
