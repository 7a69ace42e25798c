using System.Numerics;
using SkiaSharp;

/// <summary>The 3D scenery of a circuit, built from the venue's short file when a race loads.</summary>
public sealed partial class CircuitModel
{
    private const int ChunkLength = 64;

    public readonly Node Root;
    private Node _parent;
    private Node? _pits;
    public readonly TrackProfile Track;
    public readonly Venue Venue;
    private readonly Scenery _scenery;
    private readonly Random _random;
    private readonly string _name;
    private (string Name, SKColor Colour)[] _teams;

    /// <summary>The positions that are already occupied, with their radius in metres.</summary>
    private readonly List<(Vector2 At, float Radius)> _occupied = [];

    /// <summary>Lamps that glow when it is dark.</summary>
    private readonly List<Vector3> _lamps = [];

    /// <param name="name">The circuit's name as players read it, for the sign over the start line.</param>
    /// <param name="teams">In the order of their garages.</param>
    public CircuitModel(Node root, Venue venue, int layout, string name, (string Name, SKColor Colour)[] teams)
    {
        (Root, _parent, Venue, _scenery, _name, _teams) = (root, root, venue, venue.Scenery, name, teams);
        _random = new Random(venue.Scenery.Seed * 31 + 7);
        Track = new TrackProfile(venue, layout);
    }

    /// <summary>
    /// Builds one part of the circuit per frame, so that the screen that is shown meanwhile
    /// doesn't freeze. The land takes longer than all the rest, so another core calculates it.
    /// </summary>
    public IEnumerator<Wait> Build(bool alone)
    {
        Root.Add<CircuitResources>();
        Action[] pieces = [BuildRoad, () => SetTeams(_teams), BuildWalls, BuildLandmark, BuildStands, BuildGantry, BuildTown];
        foreach (var build in pieces)
        {
            build();
            yield return Wait.Frame;
        }
        var land = alone ? Task.FromResult(LayOutLand()) : BackgroundWork.Start(LayOutLand, first: true);
        yield return Wait.Until(() => land.IsCompleted);
        BuildGround(land.GetAwaiter().GetResult());
        yield return Wait.Frame;
        BuildTrees();
        if (_lamps.Count > 0) LightLamps();
    }

    /// <summary>Whether it is night. Floodlights then light the road and the stands, while the land and the town are dark.</summary>
    private bool IsFloodlit => Venue.Light.Time == Daylight.TimeOfDay.Night;

    private void LightLamps()
    {
        var lamps = Root.Add<CircuitLamps>();
        lamps.Places = [.. _lamps];
        lamps.Pools = [.. _lamps.Select(lamp => Track.Distance(new(lamp.X, lamp.Z), out var nearest) < 100 ? Track.At(nearest, 0, 0.06f) : lamp with { Y = 0.06f })];
    }

    /// <summary>Builds the garages again, with the names and colours of these teams.</summary>
    public void SetTeams((string Name, SKColor Colour)[] teams)
    {
        _teams = teams;
        if (_pits != null) CircuitResources.Free(_pits);
        _pits?.Destroy();
        _parent = _pits = new Node("Pits", Root);
        BuildPits();
        _parent = Root;
    }

    /// <summary>The light at a venue, in weather from 0 (clear) to 1 (storm), with this much water on the road, from 0 to 1.</summary>
    public static Atmosphere LightOf(Venue venue, float weather, float water)
    {
        var light = venue.Light;
        var clear = light.Time switch { Daylight.TimeOfDay.Dusk => Atmosphere.Dusk, Daylight.TimeOfDay.Night => Atmosphere.Night, _ => Atmosphere.Day };
        var azimuth = OnGarages(venue, light.Time == Daylight.TimeOfDay.Night ? clear.SunAzimuth : light.SunFrom);
        clear = clear with
        {
            SunAzimuth = azimuth,
            SunHeight = light.Time == Daylight.TimeOfDay.Day ? light.SunHeight : clear.SunHeight,
            HazeDensity = clear.HazeDensity * light.Haze,
        };
        var storm = Atmosphere.Storm with { SunAzimuth = azimuth, SunHeight = clear.SunHeight };
        if (light.Time == Daylight.TimeOfDay.Night)
            storm = clear with { Clouds = 1.1f, HazeDensity = 0.0022f, Rain = 1, Shadows = storm.Shadows };
        else if (light.Time == Daylight.TimeOfDay.Dusk)
            storm = storm with { Sun = storm.Sun * new Vector3(1, .8f, .7f), Zenith = storm.Zenith * .7f, Horizon = storm.Horizon * new Vector3(.8f, .68f, .66f), Lamps = 1 };
        return Atmosphere.Lerp(clear, storm, Math.Clamp((weather - 0.35f) / 0.65f, 0, 1)) with { Clouds = float.Lerp(clear.Clouds, storm.Clouds, Math.Clamp(weather, 0, 1)), Wetness = water, Rain = Math.Clamp((weather - 0.35f) * 1.6f, 0, 1) };
    }

    /// <summary>
    /// The direction of the sun in degrees. If the sun would be behind the garages, so that pit stops were in their shadow, it
    /// is moved: it then shines almost along the straight, so that the stands on the other side don't darken the grid instead.
    /// </summary>
    private static float OnGarages(Venue venue, float azimuth)
    {
        var front = venue.Heading - 90 * venue.Pits.Sign;
        var off = MathF.IEEERemainder(azimuth - front, 360);
        return MathF.Abs(off) < 90 ? azimuth : front + MathF.CopySign(65, off);
    }

    /// <summary>How steeply a camera has to look down on a position, in degrees, to see it over the garages.</summary>
    public float SightOver(Vector3 position, Vector2 towardsCamera, float reach)
    {
        const float step = 3, roof = 9.6f, front = 21.5f, back = 37;
        var steepest = 0f;
        for (var distance = step; distance <= reach + step; distance += step)
        {
            var at = new Vector2(position.X, position.Z) + towardsCamera * distance;
            var off = Track.Distance(at, out var nearest);
            if (nearest < 0 || off is < front or > back || Track.PitLaneAt(nearest) is not > PitLane.LaneOffset - 0.1f) continue;
            if (Vector2.Dot(at - Track.Middle[nearest], Track.Right[nearest]) * Venue.Pits.Sign > 0) steepest = Math.Max(steepest, MathF.Atan2(roof, distance));
        }
        return steepest * 180 / MathF.PI;
    }

    /// <summary>
    /// How steeply a camera has to look down on a position, in degrees, to see it over the
    /// wall beside the road; 0 if the camera is on the same side of that wall.
    /// </summary>
    public float SightOverWall(Vector3 position, Vector2 towardsCamera, float reach)
    {
        const float step = 2, top = 1.6f;
        for (var distance = step; distance <= reach + step; distance += step)
        {
            var at = new Vector2(position.X, position.Z) + towardsCamera * distance;
            var off = Track.Distance(at, out var nearest);
            if (nearest < 0) return 0;
            if (off > Track.Wall[SideOf(at, nearest)][nearest] - 0.4f) return MathF.Atan2(top, distance - step / 2) * 180 / MathF.PI;
        }
        return 0;
    }

    /// <summary>The direction from which nothing hides a car in the pit lane: from across the track and slightly behind the car.</summary>
    public float OpenSide(Vector3 position)
    {
        Track.Distance(new(position.X, position.Z), out var nearest);
        if (nearest < 0) return 0;
        var towards = -Track.Right[nearest] * Venue.Pits.Sign - Track.Forward[nearest] * 0.7f;
        return MathF.Atan2(towards.X, towards.Y);
    }

    // ---- Helpers ----

    private MeshRenderer Add(string name, MeshBuilder builder, Material material, bool shadows = false, bool mirrored = false)
    {
        var part = new Node(name, _parent).Add<MeshRenderer>();
        (part.Mesh, part.Material, part.CastsShadows, part.Mirrored) = (builder.Build(name), material, shadows, mirrored);
        return part;
    }

    /// <summary>
    /// Extrudes a profile along the track. Its points have to go from the left up, over and down again, so that the faces look outward.
    /// </summary>
    private void Extrude(MeshBuilder builder, int from, int to, Func<int, Vector2[]> profile, Func<int, float>? light = null)
    {
        Vector2[]? before = null;
        // Each piece shares its first corners with the previous piece, unless it has another colour.
        (int Low, int High)?[] ends = [];
        var colour = builder.Color;
        for (var i = from; i <= to; i++)
        {
            var points = profile(i);
            if (before == null || colour != builder.Color) (ends, colour) = (new (int, int)?[points.Length], builder.Color);
            if (before != null)
                for (var k = 0; k + 1 < points.Length; k++)
                {
                    var edge = points[k + 1] - points[k];
                    if (edge == default) continue;
                    edge = Vector2.Normalize(edge);
                    var (right0, right1) = (Track.Right[Track.Wrap(i - 1)], Track.Right[Track.Wrap(i)]);
                    var n0 = new Vector3(-edge.Y * right0.X, edge.X, -edge.Y * right0.Y);
                    var n1 = new Vector3(-edge.Y * right1.X, edge.X, -edge.Y * right1.Y);
                    builder.Occlusion = light?.Invoke(k) ?? 1;
                    var (a, d) = ends[k] ?? (builder.Point(Track.At(i - 1, before[k].X, before[k].Y), new((i - 1) * Track.Spacing, k), n0),
                        builder.Point(Track.At(i - 1, before[k + 1].X, before[k + 1].Y), new((i - 1) * Track.Spacing, k + 1), n0));
                    var b = builder.Point(Track.At(i, points[k].X, points[k].Y), new(i * Track.Spacing, k), n1);
                    var c = builder.Point(Track.At(i, points[k + 1].X, points[k + 1].Y), new(i * Track.Spacing, k + 1), n1);
                    builder.Quad(a, b, c, d);
                    ends[k] = (b, c);
                }
            before = points;
        }
        builder.Occlusion = 1;
    }

    private IEnumerable<(int From, int To)> Chunks()
    {
        for (var from = 0; from < Track.Count; from += ChunkLength) yield return (from, Math.Min(from + ChunkLength, Track.Count));
    }

    /// <summary>The stretches of track on which every piece meets a condition.</summary>
    private IEnumerable<(int From, int To)> Runs(Func<int, bool> condition, int longest = ChunkLength)
    {
        var start = -1;
        for (var i = 0; i <= Track.Count; i++)
        {
            var on = i < Track.Count && condition(i);
            if (on && start < 0) start = i;
            if (start >= 0 && (!on || i - start >= longest))
            {
                if (i > start) yield return (start, i);
                start = on ? i : -1;
            }
        }
    }

    private bool IsFree(Vector2 at, float radius)
    {
        foreach (var (position, taken) in _occupied)
            if (Vector2.DistanceSquared(position, at) < (taken + radius) * (taken + radius)) return false;
        return true;
    }

    private static float Fade(float from, float to, float value) =>
        Math.Clamp((value - from) / (to - from), 0, 1) is var t ? t * t * (3 - 2 * t) : 0;

    /// <summary>Smooth noise over the land, from 0 to 1.</summary>
    private float Waves(Vector2 at, float size)
    {
        var seed = _scenery.Seed * 1.7f;
        return 0.5f + 0.25f * (MathF.Sin(at.X / size + seed) * MathF.Cos(at.Y / size * 0.9f - seed * 2)
            + MathF.Sin((at.X * 0.6f + at.Y * 0.8f) / size * 1.9f + seed * 3));
    }

    internal static Material Plain(int order = 0) => new("Surface") { Order = order };

    internal static Material Pictured(Texture texture, int order = 0, string? keyword = null)
    {
        var material = new Material("Surface") { Order = order };
        material.Keyword("TEXTURED", true);
        if (keyword != null) material.Keyword(keyword, true);
        material.Set("_MainTex", texture);
        return material;
    }
}

/// <summary>Frees a circuit's meshes and textures on the graphics card when the circuit is removed.</summary>
public sealed class CircuitResources : Component
{
    protected override void OnRemove() => Free(Node);

    public static void Free(Node node)
    {
        foreach (var one in node.Below<MeshRenderer>())
        {
            one.Mesh?.Dispose();
            one.Material?.GetTexture("_MainTex")?.Dispose();
            one.Material?.GetTexture("_GroundMap")?.Dispose();
        }
        foreach (var many in node.Below<InstancedRenderer>())
            foreach (var level in many.Levels)
            {
                level.Mesh.Dispose();
                level.Material.GetTexture("_MainTex")?.Dispose();
            }
    }
}

/// <summary>Draws the glow of floodlights, and their pools of light on the road, when it is dark.</summary>
public sealed class CircuitLamps : Component
{
    public Vector3[] Places { get; set; } = [];

    /// <summary>The points on the road that the floodlights light.</summary>
    public Vector3[] Pools { get; set; } = [];
    private SpotRenderer? _glow, _pools;
    private float _shown = -1;

    protected override void OnFrame()
    {
        var lamps = Scenes.Active.Atmosphere.Lamps;
        if (MathF.Abs(lamps - _shown) < 0.02f) return;
        _shown = lamps;
        _glow ??= new Node("Glow", Node).Add<SpotRenderer>();
        _glow.Glows = true;
        _glow.Clear();
        _pools ??= new Node("Pools", Node).Add<SpotRenderer>();
        (_pools.Glows, _pools.Flat) = (true, true);
        _pools.Clear();
        if (lamps < 0.5f) return;
        foreach (var position in Places) _glow.Add(position, 7, new(1, 0.96f, 0.86f, 0.8f * lamps));
        // By day the road is brighter than any lamp, also in rain.
        if (lamps < 0.85f) return;
        foreach (var position in Pools) _pools.Add(position, 46, new(1, 0.95f, 0.84f, 0.13f * lamps));
    }
}

/// <summary>
/// Shows the track as a line on a map, which fades in as the camera rises. In the view of
/// the whole track, the land becomes a map as well, on which small objects are hidden.
/// </summary>
public sealed class TrackOutline : Component
{
    private const float from = 130, full = 330, mapFrom = 420, mapFull = 620;

    /// <summary>The names of the parts along the track that the line covers on the map. They are hidden there.</summary>
    private static readonly string[] Details = ["Wall", "Boards", "Fence", "Lines", "Kerbs"];
    private float _shown = -1, _map = -1;

    public MeshRenderer Line { get; set; } = null!;

    protected override void OnLateFrame()
    {
        var controller = App.IsActive() ? App.instance.sessionCameraManager?.cameraController : null;
        var height = controller?.GetCamera() is { Running: true } camera ? camera.Node.Transform.Position.Y : 0;
        ShowMap(controller?.type == SessionCameraController.Behaviour.Static ? Math.Clamp((height - mapFrom) / (mapFull - mapFrom), 0, 1) : 0);
        var shown = Math.Clamp((height - from) / (full - from), 0, 1);
        if (shown == _shown) return;
        _shown = shown;
        Line.Enabled = shown > 0;
        (Line.Overrides ??= new()).Set("_Color", new System.Numerics.Vector4(1, 1, 1, shown));
    }

    private void ShowMap(float share)
    {
        if (share == _map) return;
        if (share > .5f != _map > .5f)
        {
            foreach (var small in Node.Parent!.Below<InstancedRenderer>()) small.Enabled = share <= .5f;
            foreach (var part in Node.Parent.Below<MeshRenderer>())
                if (Details.Contains(part.Node.Name)) part.Enabled = share <= .5f;
        }
        _map = share;
        Material.Globals.Set("_Map", share);
    }

    protected override void OnRemove() => Material.Globals.Set("_Map", 0f);
}
