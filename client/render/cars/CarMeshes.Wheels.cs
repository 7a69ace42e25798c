using System.Collections.Concurrent;
using System.Numerics;
using SkiaSharp;

/// <summary>The positions and sizes of the wheels on one class of car.</summary>
public readonly record struct WheelLayout(
    float FrontZ,
    float RearZ,
    float FrontX,
    float RearX,
    float Radius,
    float FrontWidth,
    float RearWidth,
    int SpokeCount)
{
    /// <summary>Whether covers hide the spokes.</summary>
    public bool HasWheelCovers => SpokeCount == 0;
    public float SpokeWidth => SpokeCount > 8 ? 0.026f : 0.05f;
}

/// <summary>The wheels of all classes of cars.</summary>
public static partial class CarMeshes
{
    public static WheelLayout GetWheelLayout(string body) => body switch
    {
        "Endurance" => new(-1.5f, 1.6f, 0.80f, 0.80f, 0.355f, 0.31f, 0.33f, 12),
        "Concept" => new(-1.5f, 1.6f, 0.80f, 0.80f, 0.355f, 0.31f, 0.33f, 7),
        "GT" => new(-1.36f, 1.32f, 0.845f, 0.845f, 0.345f, 0.29f, 0.31f, 10),
        "Electric1" => new(-1.52f, 1.5f, 0.735f, 0.725f, 0.335f, 0.235f, 0.26f, 10),
        "Electric2" => new(-1.52f, 1.5f, 0.735f, 0.725f, 0.335f, 0.235f, 0.26f, 5),
        "Electric3" => new(-1.52f, 1.5f, 0.735f, 0.725f, 0.335f, 0.235f, 0.26f, 3),
        "Electric4" => new(-1.52f, 1.5f, 0.735f, 0.725f, 0.335f, 0.235f, 0.26f, 0),
        "Stock" => new(-1.42f, 1.4f, 0.835f, 0.835f, 0.36f, 0.30f, 0.30f, 5),
        "Sixties" => new(-1.22f, 1.18f, 0.72f, 0.73f, 0.33f, 0.22f, 0.34f, 5),
        "Seventies" => new(-1.32f, 1.26f, 0.74f, 0.72f, 0.335f, 0.25f, 0.42f, 4),
        "Eighties" => new(-1.55f, 1.45f, 0.84f, 0.77f, 0.34f, 0.32f, 0.46f, 16),
        _ => new(-1.78f, 1.78f, 0.80f, 0.78f, 0.36f, 0.34f, 0.42f, 0),
    };

    private static readonly ConcurrentDictionary<(string, bool, Compound?, int), Lazy<Mesh>> Tyres = [];
    private static readonly ConcurrentDictionary<string, Task> WheelMeshTasks = [];

    /// <summary>
    /// Builds the wheels for all compounds on another core, so that no frame has to wait when a car changes its tyres.
    /// </summary>
    public static void PrepareWheels(string body) => WheelMeshTasks.GetOrAdd(body, key => Task.Run(() =>
    {
        foreach (var compound in Enum.GetValues<Compound>())
        foreach (var front in (bool[])[true, false])
            for (var level = 0; level <= BlurredWheelDetailLevel; level++)
                GetWheel(key, front, compound, level);
    }));

    private static readonly ConcurrentDictionary<(string, bool), Lazy<Mesh>> RimMeshes = [];

    public const int BlurredWheelDetailLevel = 3;

    /// <summary>The edge of a rim, in white, so that it can be tinted in a colour of the livery.</summary>
    public static Mesh GetRim(string body, bool front) => RimMeshes.GetOrAdd((body, front), key => new(() =>
    {
        var wheelSpecification = GetWheelLayout(key.Item1);
        var w = (key.Item2 ? wheelSpecification.FrontWidth : wheelSpecification.RearWidth) / 2;
        var rimRadius = wheelSpecification.Radius * (wheelSpecification.HasWheelCovers ? 0.66f : 0.72f);
        var ringBuilder = new MeshBuilder { Color = SKColors.White, Gloss = 0.5f };
        ringBuilder.AddRoundShape(default, [new(rimRadius * 1.01f, w * 0.985f), new(rimRadius * 0.93f, w * 0.975f)],
            40);
        ringBuilder.AddRoundShape(default, [new(rimRadius * 0.93f, -w * 0.975f), new(rimRadius * 1.01f, -w * 0.985f)],
            40);
        ringBuilder.SmoothShading(35);
        var uprightRimBuilder = new MeshBuilder();
        uprightRimBuilder.Add(ringBuilder, Matrix4x4.CreateRotationZ(MathF.PI / 2));
        return uprightRimBuilder.Build("trim");
    })).Value;

    /// <summary>
    /// The width of the coloured band on a tyre, as a share of the wheel's radius. Softer
    /// tyres have a wider band, for players who can't tell their colours apart.
    /// </summary>
    private static float GetTyreBandWidth(Compound? compound) => compound switch
    {
        Compound.HyperSoft or Compound.UltraSoft or Compound.SuperSoft => 0.16f,
        Compound.Soft => 0.145f,
        Compound.Hard or Compound.SuperHard => 0.07f,
        _ => 0.1f,
    };

    /// <summary>
    /// A wheel whose axle lies along x. A band on the tyre has the
    /// colour of the compound; it is grey if no compound is given.
    /// </summary>
    /// <param name="level">
    /// The level of detail: 0 for wheels close to the camera, 1 for wheels further away, 2 for distant
    /// ones. <see cref="BlurredWheelDetailLevel"/> is for close wheels that turn too fast to see their spokes.
    /// </param>
    public static Mesh GetWheel(string body, bool front, Compound? compound, int level) =>
        Tyres.GetOrAdd((body, front, compound, level),
            _ => new(() => BuildWheel(GetWheelLayout(body), front, compound, level))).Value;

    private static Mesh BuildWheel(WheelLayout wheelSpecification, bool front, Compound? compound, int level)
    {
        var radius = wheelSpecification.Radius;
        var w = (front ? wheelSpecification.FrontWidth : wheelSpecification.RearWidth) / 2;
        var isNearCamera = level is 0 or BlurredWheelDetailLevel;
        var sideCount = isNearCamera ? 40 : level == 1 ? 14 : 7;
        var rimRadius = radius * (wheelSpecification.HasWheelCovers ? 0.66f : 0.72f);
        var bandRadius = radius * (0.9f - GetTyreBandWidth(compound));
        var b = new MeshBuilder { Color = new SKColor(34, 34, 38), Gloss = 0.22f };
        b.AddRoundShape(default, isNearCamera
                ?
                [
                    new(radius * 0.91f, -w), new(radius * 0.985f, -w * 0.9f), new(radius, -w * 0.7f),
                    new(radius, w * 0.7f),
                    new(radius * 0.985f, w * 0.9f), new(radius * 0.91f, w)
                ]
                : [new(radius * 0.91f, -w), new(radius, -w * 0.8f), new(radius, w * 0.8f), new(radius * 0.91f, w)],
            sideCount);
        foreach (var side in new[] { -1f, 1 })
        {
            if (compound != null) b.Surface = SurfaceKind.Sign;
            AddRing(compound is { } shownCompound ? Theme.Tyres[(int)shownCompound] : new SKColor(200, 204, 212),
                radius * 0.9f, bandRadius, w, w * 1.005f);
            b.Surface = SurfaceKind.Plain;
            if (!isNearCamera)
            {
                AddRing(new SKColor(28, 29, 33), bandRadius, 0, w, w * 0.86f);
                continue;
            }
            AddRing(new SKColor(30, 30, 34), bandRadius, rimRadius, w * 1.005f, w * 0.97f);
            AddRing(new SKColor(150, 154, 162), rimRadius, rimRadius * 0.95f, w * 0.97f, w * 0.86f);
            if (wheelSpecification.HasWheelCovers)
            {
                // Add a dished wheel cover, with the wheel nut in the middle.
                b.Surface = SurfaceKind.Metal;
                b.Gloss = 0.5f;
                AddRing(new SKColor(48, 50, 58), rimRadius * 0.95f, rimRadius * 0.5f, w * 0.86f, w * 0.97f);
                AddRing(new SKColor(30, 31, 37), rimRadius * 0.5f, rimRadius * 0.2f, w * 0.97f, w * 0.82f);
                AddRing(new SKColor(214, 186, 96), rimRadius * 0.2f, 0, w * 0.9f, w * 0.92f);
                b.Surface = SurfaceKind.Plain;
                b.Gloss = 0.22f;
            }
            else
            {
                AddRing(new SKColor(22, 23, 27), rimRadius * 0.95f, 0, w * 0.82f, w * 0.7f);
                if (level == BlurredWheelDetailLevel)
                    foreach (var (outerEdge, innerEdge) in new[] { (0.95f, 0.7f), (0.7f, 0.42f), (0.42f, 0f) })
                        AddRing(GetBlurredSpokeColour(wheelSpecification, rimRadius * outerEdge),
                            rimRadius * outerEdge, rimRadius * innerEdge, w * 0.84f, w * 0.84f);
            }
            if (level == 0) AddSpokes(b, wheelSpecification, rimRadius, side * w);

            void AddRing(SKColor colour, float outerEdge, float innerEdge, float from, float to)
            {
                b.Color = colour;
                if (side > 0)
                    b.AddRoundShape(default, [new(outerEdge, from), new(innerEdge, to)], sideCount);
                else
                    b.AddRoundShape(default, [new(innerEdge, -to), new(outerEdge, -from)], sideCount);
            }
        }
        b.SmoothShading(35);
        var rotatedWheelBuilder = new MeshBuilder();
        rotatedWheelBuilder.Add(b, Matrix4x4.CreateRotationZ(MathF.PI / 2));
        return rotatedWheelBuilder.Build("wheel");
    }

    /// <summary>The colour of blurred spokes: the average of spokes and gaps, which is brighter near the hub.</summary>
    private static SKColor GetBlurredSpokeColour(WheelLayout wheelSpecification, float radius)
    {
        var share = wheelSpecification.SpokeCount * wheelSpecification.SpokeWidth / MathF.PI;
        var shade = (byte)(24 + 120 * Math.Clamp(share / (2 * radius), 0, 1));
        return new(shade, shade, shade);
    }

    private static void AddSpokes(MeshBuilder b, WheelLayout wheelSpecification, float rimRadius, float sideOffset)
    {
        var spokeCount = wheelSpecification.HasWheelCovers ? 10 : wheelSpecification.SpokeCount;
        for (var i = 0; i < spokeCount; i++)
        {
            var spokeBuilder = new MeshBuilder
            {
                Color = wheelSpecification.HasWheelCovers ? new SKColor(24, 25, 30) : new SKColor(158, 162, 170),
                Surface = SurfaceKind.Metal, Gloss = 0.6f
            };
            if (wheelSpecification.HasWheelCovers)
                spokeBuilder.AddBox(new(rimRadius * 0.72f, sideOffset * 0.925f, 0),
                    new(rimRadius * 0.34f, 0.012f, 0.014f));
            else
                spokeBuilder.AddBox(new(rimRadius * 0.46f, sideOffset * 0.84f, 0),
                    new(rimRadius * 0.96f, 0.03f, wheelSpecification.SpokeWidth));
            b.Add(spokeBuilder, Matrix4x4.CreateRotationY(MathF.Tau * i / spokeCount));
        }
    }
}
