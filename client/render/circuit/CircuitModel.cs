using System.Numerics;
using SkiaSharp;

/// <summary>The 3D scenery of a circuit, built from the venue's short file when a race loads.</summary>
public sealed partial class CircuitModel
{
    private const int TrackPiecesPerChunk = 64;

    public readonly Node Root;
    private Node _currentParent;
    private Node? _pitsNode;
    public readonly TrackGeometry Track;
    public readonly Venue Venue;
    private readonly Scenery _scenery;
    private readonly Random _random;
    private readonly string _circuitName;
    private (string Name, SKColor Colour)[] _teams;

    /// <summary>The positions that are already occupied, with their radius in metres.</summary>
    private readonly List<(Vector2 At, float Radius)> _occupiedAreas = [];

    /// <summary>The positions of the lamps that glow when it is dark.</summary>
    private readonly List<Vector3> _lampPositions = [];

    /// <param name="name">The circuit's name as players read it, for the sign over the start line.</param>
    /// <param name="teams">The teams, in the order of their garages.</param>
    public CircuitModel(Node root, Venue venue, int layout, string name, (string Name, SKColor Colour)[] teams)
    {
        Root = root;
        _currentParent = root;
        Venue = venue;
        _scenery = venue.Scenery;
        _circuitName = name;
        _teams = teams;
        _random = new Random(venue.Scenery.Seed * 31 + 7);
        Track = new TrackGeometry(venue, layout);
    }

    /// <summary>
    /// Builds one part of the circuit per frame, so that the screen that is shown meanwhile doesn't
    /// freeze. The land takes longer than all other parts, so it is calculated in the background.
    /// </summary>
    public IEnumerator<Wait> Build(bool isSingleThreaded)
    {
        Root.Add<MeshAndTextureDisposer>();
        Action[] buildSteps =
        [
            BuildRoad, () => BuildTeamGarages(_teams), BuildWalls, BuildLandmark, BuildGrandstands, BuildStartGantry,
            BuildTown
        ];
        foreach (var buildStep in buildSteps)
        {
            buildStep();
            yield return Wait.NextFrame;
        }
        var landTask = isSingleThreaded
            ? Task.FromResult(CalculateLandGeometry())
            : BackgroundWork.Start(CalculateLandGeometry, first: true);
        yield return Wait.Until(() => landTask.IsCompleted);
        BuildGround(landTask.GetAwaiter().GetResult());
        yield return Wait.NextFrame;
        BuildTrees();
        if (_lampPositions.Count > 0) AddLampLights();
    }

    /// <summary>
    /// Whether it is night. Floodlights then light the road and the stands, while the land and the town are dark.
    /// </summary>
    private bool IsFloodlit => Venue.Light.Time == LightingConditions.TimeOfDay.Night;

    private void AddLampLights()
    {
        var circuitLamps = Root.Add<Floodlights>();
        circuitLamps.LampPositions = [.. _lampPositions];
        circuitLamps.LitRoadPositions =
        [
            .. _lampPositions.Select(lampPosition =>
                Track.Distance(new(lampPosition.X, lampPosition.Z), out var nearestTrackPieceIndex) < 100
                    ? Track.At(nearestTrackPieceIndex, 0, 0.06f)
                    : lampPosition with { Y = 0.06f })
        ];
    }

    /// <summary>Builds the garages again, with the names and colours of these teams.</summary>
    public void BuildTeamGarages((string Name, SKColor Colour)[] teams)
    {
        _teams = teams;
        if (_pitsNode != null) MeshAndTextureDisposer.Free(_pitsNode);
        _pitsNode?.Destroy();
        _currentParent = _pitsNode = new Node("Pits", Root);
        BuildPits();
        _currentParent = Root;
    }

    /// <summary>
    /// The light at a venue. The weather goes from 0 (clear) to 1 (storm), the water on the road from 0 (dry) to 1.
    /// </summary>
    public static Atmosphere GetAtmosphere(Venue venue, float weather, float water)
    {
        var light = venue.Light;
        var clear = light.Time switch
        {
            LightingConditions.TimeOfDay.Dusk => Atmosphere.Dusk,
            LightingConditions.TimeOfDay.Night => Atmosphere.Night, _ => Atmosphere.Day
        };
        var azimuth = KeepSunInFrontOfGarages(venue,
            light.Time == LightingConditions.TimeOfDay.Night ? clear.SunAzimuthDegrees : light.SunFrom);
        clear = clear with
        {
            SunAzimuthDegrees = azimuth,
            SunElevationDegrees = light.Time == LightingConditions.TimeOfDay.Day
                ? light.SunHeight
                : clear.SunElevationDegrees,
            HazeDensity = clear.HazeDensity * light.Haze,
        };
        var stormAtmosphere = Atmosphere.Storm with
        {
            SunAzimuthDegrees = azimuth, SunElevationDegrees = clear.SunElevationDegrees
        };
        if (light.Time == LightingConditions.TimeOfDay.Night)
            stormAtmosphere = clear with
            {
                CloudCover = 1.1f, HazeDensity = 0.0022f, RainStrength = 1,
                ShadowStrength = stormAtmosphere.ShadowStrength
            };
        else if (light.Time == LightingConditions.TimeOfDay.Dusk)
            stormAtmosphere = stormAtmosphere with
            {
                Sun = stormAtmosphere.Sun * new Vector3(1, .8f, .7f), ZenithColor = stormAtmosphere.ZenithColor * .7f,
                HorizonColor = stormAtmosphere.HorizonColor * new Vector3(.8f, .68f, .66f), LampBrightness = 1
            };
        return Atmosphere.Lerp(clear, stormAtmosphere, Math.Clamp((weather - 0.35f) / 0.65f, 0, 1)) with
        {
            CloudCover = float.Lerp(clear.CloudCover, stormAtmosphere.CloudCover, Math.Clamp(weather, 0, 1)),
            RoadWetness = water,
            RainStrength = Math.Clamp((weather - 0.35f) * 1.6f, 0, 1)
        };
    }

    /// <summary>
    /// The direction of the sun in degrees. The sun mustn't be behind the garages, because pit stops would then be in
    /// their shadow. If necessary, it is moved so that it shines almost along the straight, where no stand darkens the
    /// grid.
    /// </summary>
    private static float KeepSunInFrontOfGarages(Venue venue, float azimuth)
    {
        var garageFrontAzimuth = venue.Heading - 90 * venue.Pits.Sign;
        var angleFromGarageFront = MathF.IEEERemainder(azimuth - garageFrontAzimuth, 360);
        return MathF.Abs(angleFromGarageFront) < 90
            ? azimuth
            : garageFrontAzimuth + MathF.CopySign(65, angleFromGarageFront);
    }

    /// <summary>How steeply a camera has to look down on a position, in degrees, to see it over the garages.</summary>
    public float GetPitchToSeeOverGarages(Vector3 position, Vector2 towardsCamera, float cameraDistance)
    {
        const float step = 3, roofHeight = 9.6f, front = 21.5f, back = 37;
        var requiredPitch = 0f;
        for (var distance = step; distance <= cameraDistance + step; distance += step)
        {
            var point = new Vector2(position.X, position.Z) + towardsCamera * distance;
            var distanceToRoad = Track.Distance(point, out var nearestTrackPieceIndex);
            if (nearestTrackPieceIndex < 0
                || distanceToRoad is < front or > back
                || Track.GetPitLaneLateralOffset(nearestTrackPieceIndex) is not > PitLane.RoadMiddleToLaneMetres - 0.1f)
                continue;
            if (Vector2.Dot(point - Track.RoadMiddle[nearestTrackPieceIndex], Track.Right[nearestTrackPieceIndex])
                * Venue.Pits.Sign > 0)
                requiredPitch = Math.Max(requiredPitch, MathF.Atan2(roofHeight, distance));
        }
        return requiredPitch * 180 / MathF.PI;
    }

    /// <summary>
    /// How steeply a camera has to look down on a position, in degrees, to see it over the
    /// wall beside the road; 0 if the camera is on the same side of that wall.
    /// </summary>
    public float GetPitchToSeeOverWall(Vector3 position, Vector2 towardsCamera, float cameraDistance)
    {
        const float step = 2, wallTopHeight = 1.6f;
        for (var distance = step; distance <= cameraDistance + step; distance += step)
        {
            var point = new Vector2(position.X, position.Z) + towardsCamera * distance;
            var distanceToRoad = Track.Distance(point, out var nearestTrackPieceIndex);
            if (nearestTrackPieceIndex < 0) return 0;
            if (distanceToRoad
                > Track.WallDistance[GetSideOfRoad(point, nearestTrackPieceIndex)][nearestTrackPieceIndex] - 0.4f)
                return MathF.Atan2(wallTopHeight, distance - step / 2) * 180 / MathF.PI;
        }
        return 0;
    }

    /// <summary>
    /// The direction from which nothing hides a car in the pit lane: from across the track and slightly behind the car.
    /// </summary>
    public float GetPitCameraBearingRadians(Vector3 position)
    {
        Track.Distance(new(position.X, position.Z), out var nearestTrackPieceIndex);
        if (nearestTrackPieceIndex < 0) return 0;
        var direction = -Track.Right[nearestTrackPieceIndex] * Venue.Pits.Sign
            - Track.Forward[nearestTrackPieceIndex] * 0.7f;
        return MathF.Atan2(direction.X, direction.Y);
    }

    // ---- Helpers ----

    private MeshRenderer Add(string name, MeshBuilder builder, Material material, bool castsShadows = false,
        bool isVisibleInReflections = false)
    {
        var part = new Node(name, _currentParent).Add<MeshRenderer>();
        part.Mesh = builder.Build(name);
        part.Material = material;
        part.CastsShadows = castsShadows;
        part.IsVisibleInReflections = isVisibleInReflections;
        return part;
    }

    /// <summary>
    /// Extrudes a profile along the track. The points of the profile have to lead up on
    /// the left, over the top, and down on the right, so that the faces look outward.
    /// </summary>
    private void ExtrudeAlongTrack(MeshBuilder builder, int from, int to, Func<int, Vector2[]> profile,
        Func<int, float>? light = null)
    {
        Vector2[]? previousPoints = null;
        // Each piece shares its first corners with the previous piece, unless it has another colour.
        (int Low, int High)?[] sharedVertexIndexes = [];
        var colour = builder.Color;
        for (var i = from; i <= to; i++)
        {
            var points = profile(i);
            if (previousPoints == null || colour != builder.Color)
            {
                sharedVertexIndexes = new (int, int)?[points.Length];
                colour = builder.Color;
            }
            if (previousPoints != null)
                for (var k = 0; k + 1 < points.Length; k++)
                {
                    var edge = points[k + 1] - points[k];
                    if (edge == default) continue;
                    edge = Vector2.Normalize(edge);
                    var previousRightDirection = Track.Right[Track.Wrap(i - 1)];
                    var rightDirection = Track.Right[Track.Wrap(i)];
                    var previousNormal = new Vector3(-edge.Y * previousRightDirection.X, edge.X,
                        -edge.Y * previousRightDirection.Y);
                    var normal = new Vector3(-edge.Y * rightDirection.X, edge.X, -edge.Y * rightDirection.Y);
                    builder.AmbientLightFraction = light?.Invoke(k) ?? 1;
                    var (a, d) = sharedVertexIndexes[k]
                        ?? (
                            builder.Point(Track.At(i - 1, previousPoints[k].X, previousPoints[k].Y),
                                new((i - 1) * Track.Spacing, k), previousNormal),
                            builder.Point(Track.At(i - 1, previousPoints[k + 1].X, previousPoints[k + 1].Y),
                                new((i - 1) * Track.Spacing, k + 1), previousNormal));
                    var b = builder.Point(Track.At(i, points[k].X, points[k].Y), new(i * Track.Spacing, k), normal);
                    var c = builder.Point(Track.At(i, points[k + 1].X, points[k + 1].Y), new(i * Track.Spacing, k + 1),
                        normal);
                    builder.AddQuad(a, b, c, d);
                    sharedVertexIndexes[k] = (b, c);
                }
            previousPoints = points;
        }
        builder.AmbientLightFraction = 1;
    }

    private IEnumerable<(int From, int To)> GetChunksOfTrack()
    {
        for (var from = 0; from < Track.Count; from += TrackPiecesPerChunk)
            yield return (from, Math.Min(from + TrackPiecesPerChunk, Track.Count));
    }

    /// <summary>The stretches of track on which every piece meets a condition.</summary>
    private IEnumerable<(int From, int To)> FindStretches(Func<int, bool> condition,
        int maxPiecesPerStretch = TrackPiecesPerChunk)
    {
        var start = -1;
        for (var i = 0; i <= Track.Count; i++)
        {
            var on = i < Track.Count && condition(i);
            if (on && start < 0) start = i;
            if (start >= 0 && (!on || i - start >= maxPiecesPerStretch))
            {
                if (i > start) yield return (start, i);
                start = on ? i : -1;
            }
        }
    }

    private bool IsAreaFree(Vector2 centre, float radius)
    {
        foreach (var (position, occupiedRadius) in _occupiedAreas)
            if (Vector2.DistanceSquared(position, centre) < (occupiedRadius + radius) * (occupiedRadius + radius))
                return false;
        return true;
    }

    private static float Fade(float from, float to, float value)
    {
        var t = Math.Clamp((value - from) / (to - from), 0, 1);
        return t * t * (3 - 2 * t);
    }

    /// <summary>
    /// A random value for each position on the land, from 0 to 1, which changes smoothly from one position to the next.
    /// </summary>
    private float GetNoise(Vector2 position, float size)
    {
        var seed = _scenery.Seed * 1.7f;
        return 0.5f + 0.25f * (MathF.Sin(position.X / size + seed) * MathF.Cos(position.Y / size * 0.9f - seed * 2)
            + MathF.Sin((position.X * 0.6f + position.Y * 0.8f) / size * 1.9f + seed * 3));
    }

    internal static Material CreatePlainMaterial(int order = 0) => new("Surface") { Order = order };

    internal static Material CreateTexturedMaterial(Texture texture, int order = 0, string? shaderKeyword = null)
    {
        var material = new Material("Surface") { Order = order };
        material.SetKeyword("TEXTURED", true);
        if (shaderKeyword != null) material.SetKeyword(shaderKeyword, true);
        material.Set("_MainTex", texture);
        return material;
    }
}

/// <summary>Frees a circuit's meshes and textures on the graphics card when the circuit is removed.</summary>
public sealed class MeshAndTextureDisposer : Component
{
    protected override void OnRemove() => Free(Node);

    public static void Free(Node node)
    {
        foreach (var one in node.GetAllBelow<MeshRenderer>())
        {
            one.Mesh?.Dispose();
            one.Material?.GetTexture("_MainTex")?.Dispose();
            one.Material?.GetTexture("_GroundMap")?.Dispose();
        }
        foreach (var renderer in node.GetAllBelow<InstancedRenderer>())
        foreach (var level in renderer.DetailLevels)
        {
            level.Mesh.Dispose();
            level.Material.GetTexture("_MainTex")?.Dispose();
        }
    }
}

/// <summary>Draws the glow of floodlights, and their pools of light on the road, when it is dark.</summary>
public sealed class Floodlights : Component
{
    public Vector3[] LampPositions { get; set; } = [];

    /// <summary>The points on the road that the floodlights light.</summary>
    public Vector3[] LitRoadPositions { get; set; } = [];
    private SoftParticleRenderer? _glowRenderer, _roadLightRenderer;
    private float _shownBrightness = -1;

    protected override void OnFrame()
    {
        var lampBrightness = SceneLoader.Active.Atmosphere.LampBrightness;
        if (MathF.Abs(lampBrightness - _shownBrightness) < 0.02f) return;
        _shownBrightness = lampBrightness;
        _glowRenderer ??= new Node("Glow", Node).Add<SoftParticleRenderer>();
        _glowRenderer.IsGlowing = true;
        _glowRenderer.Clear();
        _roadLightRenderer ??= new Node("Pools", Node).Add<SoftParticleRenderer>();
        _roadLightRenderer.IsGlowing = true;
        _roadLightRenderer.IsFlatOnGround = true;
        _roadLightRenderer.Clear();
        if (lampBrightness < 0.5f) return;
        foreach (var position in LampPositions)
            _glowRenderer.Add(position, 7, new(1, 0.96f, 0.86f, 0.8f * lampBrightness));
        // By day, don't draw pools of light: the road is brighter than any lamp, even in rain.
        if (lampBrightness < 0.85f) return;
        foreach (var position in LitRoadPositions)
            _roadLightRenderer.Add(position, 46, new(1, 0.95f, 0.84f, 0.13f * lampBrightness));
    }
}

/// <summary>
/// Shows the track as a line, as on a map, when the camera is high above it. The line fades in as the camera
/// rises. In the view of the whole track, the land is drawn like a map, too, and small objects are hidden.
/// </summary>
public sealed class TrackMapLine : Component
{
    private const float from = 130, full = 330, mapFadeStartHeight = 420, mapFadeEndHeight = 620;

    /// <summary>
    /// The names of the parts of the track that are hidden when the whole track is
    /// shown like a map. Only <see cref="Line"/> then shows where the track runs.
    /// </summary>
    private static readonly string[] HiddenPartNames = ["Wall", "Boards", "Fence", "Lines", "Kerbs"];
    private float _shownAlpha = -1, _shownMapVisibility = -1;

    public MeshRenderer Line { get; set; } = null!;

    protected override void OnLateFrame()
    {
        var controller = App.IsActive() ? App.instance.sessionCameraManager?.cameraController : null;
        var height = controller?.GetCamera() is { Running: true } camera ? camera.Node.Transform.Position.Y : 0;
        SetMapVisibility(controller?.type == SessionCameraController.Behaviour.Static
            ? Math.Clamp((height - mapFadeStartHeight) / (mapFadeEndHeight - mapFadeStartHeight), 0, 1)
            : 0);
        var alpha = Math.Clamp((height - from) / (full - from), 0, 1);
        if (alpha == _shownAlpha) return;
        _shownAlpha = alpha;
        Line.Enabled = alpha > 0;
        (Line.MaterialOverrides ??= new()).Set("_Color", new System.Numerics.Vector4(1, 1, 1, alpha));
    }

    private void SetMapVisibility(float share)
    {
        if (share == _shownMapVisibility) return;
        if (share > .5f != _shownMapVisibility > .5f)
        {
            foreach (var small in Node.Parent!.GetAllBelow<InstancedRenderer>()) small.Enabled = share <= .5f;
            foreach (var part in Node.Parent.GetAllBelow<MeshRenderer>())
                if (HiddenPartNames.Contains(part.Node.Name))
                    part.Enabled = share <= .5f;
        }
        _shownMapVisibility = share;
        Material.GlobalValues.Set("_Map", share);
    }

    protected override void OnRemove() => Material.GlobalValues.Set("_Map", 0f);
}
