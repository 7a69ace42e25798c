using System.Numerics;

namespace Engine;

/// <summary>
/// The light of a scene: sun, sky, haze and clouds. Colours are linear. The atmosphere
/// is set on the active scene. When the weather changes, two atmospheres are blended.
/// </summary>
public sealed record Atmosphere
{
    /// <summary>The compass direction of the sun in degrees, from +z towards +x. <see cref="SunHeight"/> is its height above the horizon.</summary>
    public float SunAzimuth { get; init; }
    public float SunHeight { get; init; }
    public Vector3 Sun { get; init; }
    public Vector3 Zenith { get; init; }
    public Vector3 Horizon { get; init; }
    public Vector3 Ground { get; init; }
    public float SkyLight { get; init; } = 1;
    public Vector3 Haze { get; init; }
    public Vector3 HazeSun { get; init; }
    public float HazeDensity { get; init; }
    public float Exposure { get; init; } = 0.5f;

    /// <summary>How bright headlights, floodlights and lit windows are, from 0 to 1.</summary>
    public float Lamps { get; init; }
    public Vector3 CloudLit { get; init; }
    public Vector3 CloudDark { get; init; }
    public float Clouds { get; init; }

    /// <summary>How fast the clouds move; 1 is usual for a breezy day.</summary>
    public float CloudSpeed { get; init; } = 1;

    /// <summary>How wet the road is, from 0 to 1.</summary>
    public float Wetness { get; init; }

    /// <summary>How heavily it rains, from 0 to 1.</summary>
    public float Rain { get; init; }

    /// <summary>How dark the sun's shadows are, up to 1. At 0 or less there are none, as under thick clouds.</summary>
    public float Shadows { get; init; } = 1;

    /// <summary>Whether the scene is a studio: a room with long lamps instead of a sky.</summary>
    public bool Studio { get; init; }

    /// <summary>Whether the ground reflects objects even when it is dry.</summary>
    public bool Mirrors { get; init; }

    public Vector3 ToSun
    {
        get
        {
            var (azimuth, height) = (SunAzimuth * MathF.PI / 180, SunHeight * MathF.PI / 180);
            return new(MathF.Sin(azimuth) * MathF.Cos(height), MathF.Sin(height), MathF.Cos(azimuth) * MathF.Cos(height));
        }
    }

    /// <summary>Converts linear light into a colour of the picture (tone mapping), as the shaders do.</summary>
    internal Vector3 Tone(Vector3 light)
    {
        var c = light * Exposure;
        return Vector3.SquareRoot(c * (2.51f * c + new Vector3(0.03f)) / (c * (2.43f * c + new Vector3(0.59f)) + new Vector3(0.14f)));
    }

    public static readonly Atmosphere Day = new()
    {
        SunAzimuth = 118, SunHeight = 43, Sun = new(3.3f, 2.95f, 2.42f), Zenith = new(.12f, .33f, .86f), Horizon = new(.66f, .90f, 1.18f),
        Ground = new(.165f, .165f, .15f), Haze = new(.50f, .68f, .92f), HazeSun = new(1, .94f, .82f), HazeDensity = .00032f,
        Exposure = .52f, CloudLit = new(2.3f, 2.2f, 2.1f), CloudDark = new(.86f, .98f, 1.16f), Clouds = .44f,
    };

    public static readonly Atmosphere Storm = new()
    {
        SunAzimuth = 118, SunHeight = 50, Sun = new(.40f, .43f, .47f), Zenith = new(.27f, .32f, .38f), Horizon = new(.50f, .57f, .64f),
        Ground = new(.12f, .13f, .13f), Haze = new(.40f, .46f, .52f), HazeSun = new(.46f, .51f, .56f), HazeDensity = .0019f,
        Exposure = .86f, Lamps = .7f, CloudLit = new(.50f, .56f, .63f), CloudDark = new(.20f, .24f, .30f), Clouds = 1.12f,
        // Negative, so that the shadows are already gone when it starts to rain: rain
        // clouds let no sun through, and faint shadows cost as much as dark ones.
        Wetness = 1, Rain = 1, Shadows = -2,
    };

    public static readonly Atmosphere Dusk = new()
    {
        SunAzimuth = 64, SunHeight = 9, Sun = new(4.4f, 2.35f, 1.1f), Zenith = new(.085f, .21f, .66f), Horizon = new(1.05f, .66f, .50f),
        Ground = new(.12f, .09f, .09f), Haze = new(.56f, .46f, .55f), HazeSun = new(2.3f, 1.1f, .44f), HazeDensity = .0006f,
        Exposure = .66f, Lamps = 1, CloudLit = new(2.8f, 1.25f, .66f), CloudDark = new(.34f, .31f, .5f), Clouds = .40f,
    };

    public static readonly Atmosphere Night = new()
    {
        SunAzimuth = 150, SunHeight = 55, Sun = new(1.62f, 1.50f, 1.26f), Zenith = new(.0025f, .0055f, .018f), Horizon = new(.030f, .029f, .044f),
        Ground = new(.02f, .02f, .023f), SkyLight = 3.2f, Haze = new(.030f, .027f, .038f), HazeSun = new(.036f, .031f, .040f),
        HazeDensity = .001f, Exposure = 1.25f, Lamps = 1, CloudLit = new(.034f, .031f, .043f), CloudDark = new(.007f, .009f, .018f), Clouds = .34f,
        // Shadows are weaker at night, because several lamps light the same ground.
        Shadows = .6f,
    };

    /// <summary>The room in which single cars are shown.</summary>
    public static readonly Atmosphere Room = new()
    {
        SunAzimuth = 38, SunHeight = 50, Sun = new(2.5f, 2.46f, 2.38f), Zenith = new(.40f, .43f, .48f), Horizon = new(.22f, .24f, .28f),
        Ground = new(.10f, .105f, .12f), Exposure = .74f, Studio = true,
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
            SunAzimuth = F(a.SunAzimuth, b.SunAzimuth), SunHeight = F(a.SunHeight, b.SunHeight), Sun = V(a.Sun, b.Sun),
            Zenith = V(a.Zenith, b.Zenith), Horizon = V(a.Horizon, b.Horizon), Ground = V(a.Ground, b.Ground),
            SkyLight = F(a.SkyLight, b.SkyLight), Haze = V(a.Haze, b.Haze), HazeSun = V(a.HazeSun, b.HazeSun),
            HazeDensity = F(a.HazeDensity, b.HazeDensity), Exposure = F(a.Exposure, b.Exposure), Lamps = F(a.Lamps, b.Lamps),
            CloudLit = V(a.CloudLit, b.CloudLit), CloudDark = V(a.CloudDark, b.CloudDark), Clouds = F(a.Clouds, b.Clouds), CloudSpeed = F(a.CloudSpeed, b.CloudSpeed),
            Wetness = F(a.Wetness, b.Wetness), Rain = F(a.Rain, b.Rain), Shadows = F(a.Shadows, b.Shadows),
            Studio = t < 0.5f ? a.Studio : b.Studio, Mirrors = t < 0.5f ? a.Mirrors : b.Mirrors,
        };

        float F(float x, float y) => x + (y - x) * t;
        Vector3 V(Vector3 x, Vector3 y) => Vector3.Lerp(x, y, t);
    }
}
