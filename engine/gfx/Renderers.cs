using System.Numerics;

namespace Engine;

/// <summary>One level of detail of an object, used as long as the object is at least this many pixels large on screen.</summary>
public readonly record struct MeshLevel(Mesh Mesh, Material Material, float FromPixels);

/// <summary>Draws a mesh at its node's position.</summary>
public sealed class MeshRenderer : Component
{
    private Matrix4x4 _previous, _current;
    private long _moved = -2;

    public Mesh? Mesh { get; set; }
    public Material? Material { get; set; }

    /// <summary>The levels of detail, from the finest to the coarsest. If they are set, they replace mesh and material.</summary>
    public MeshLevel[]? Levels { get; set; }

    /// <summary>Shader values for this object only, which replace those of its material.</summary>
    public MaterialValues? Overrides { get; set; }
    public bool CastsShadows { get; set; } = true;

    /// <summary>Whether the object is reflected in wet roads and polished floors.</summary>
    public bool Mirrored { get; set; } = true;

    protected internal override void OnActivate() => World.Current.Stage.Renderers.Add(this);
    protected internal override void OnDeactivate() => World.Current.Stage.Renderers.Remove(this);

    /// <summary>
    /// The mesh's transform for the picture that is drawn next, smoothed between the last two logic frames.
    /// Read it for every picture: if it wasn't read in the previous logic frame, it can't be smoothed.
    /// </summary>
    public Matrix4x4 Shown => Place(World.Current.Clock);

    /// <summary>
    /// Smooths the transform between the last two logic frames. For fast-spinning objects like
    /// wheels, only the position is smoothed: after half a turn it isn't clear which way they turned.
    /// </summary>
    internal Matrix4x4 Place(FrameClock clock)
    {
        var world = Node.Transform.World;
        if (_moved != clock.Frame)
        {
            _previous = _moved == clock.Frame - 1 && Vector3.DistanceSquared(_current.Translation, world.Translation) < 900 ? _current : world;
            _moved = clock.Frame;
        }
        _current = world;
        if (clock.Blend >= 1 || _previous == world) return world;
        var turned = _previous.M11 * world.M11 + _previous.M12 * world.M12 + _previous.M13 * world.M13
            + _previous.M21 * world.M21 + _previous.M22 * world.M22 + _previous.M23 * world.M23;
        var size = world.M11 * world.M11 + world.M12 * world.M12 + world.M13 * world.M13;
        if (turned > 1.9f * size) return Matrix4x4.Lerp(_previous, world, clock.Blend);
        world.Translation = Vector3.Lerp(_previous.Translation, world.Translation, clock.Blend);
        return world;
    }
}

/// <summary>Draws a mesh in many fixed places at once: trees, posts, spectators.</summary>
public sealed class InstancedRenderer : Component
{
    internal Vector3 Low, High;
    internal Instance[] Sorted = [];
    internal int[] Counts = [];
    internal bool[] Shaded = [];
    internal uint Buffer;
    internal int BufferSize;

    public Instance[] Instances
    {
        get;
        set
        {
            field = value;
            Low = new(float.MaxValue);
            High = new(float.MinValue);
            foreach (var instance in value)
            {
                Low = Vector3.Min(Low, instance.Position);
                High = Vector3.Max(High, instance.Position);
            }
        }
    } = [];

    /// <summary>The levels of detail, from the finest to the coarsest. Objects that are too small even for the last one aren't drawn.</summary>
    public MeshLevel[] Levels { get; set; } = [];
    public bool CastsShadows { get; set; }
    public bool Mirrored { get; set; }

    /// <summary>Whether objects between a camera and what it follows are left out.</summary>
    public bool HidesWhenObstructing { get; set; }

    /// <summary>
    /// The larger mesh that these objects are part of, such as the person who
    /// wears a helmet. If it blocks the camera's view, they are left out, too.
    /// </summary>
    public Mesh? Whole { get; set; }

    protected internal override void OnRemove() => SceneRenderer.Free(ref Buffer, ref BufferSize);
    protected internal override void OnActivate() => World.Current.Stage.Instanced.Add(this);
    protected internal override void OnDeactivate() => World.Current.Stage.Instanced.Remove(this);
}

/// <summary>A soft, round particle, drawn by a <see cref="SpotRenderer"/>.</summary>
public struct Spot
{
    public Vector3 Position;
    public float Size;

    /// <summary>The linear colour and opacity. For spots that glow, the fourth value is their strength.</summary>
    public Vector4 Color;

    /// <summary>The movement since the last logic frame, used to smooth the motion in the pictures between two frames.</summary>
    public Vector3 Way;
}

/// <summary>Draws glows, spray and smoke as soft particles, which the calling code fills in anew each frame.</summary>
public sealed class SpotRenderer : Component
{
    internal readonly List<Spot> List = [];
    internal uint Buffer;
    internal int BufferSize;
    internal Instance[] Data = [];

    /// <summary>Whether the spots add light to the picture, as glows do. Smoke covers what is behind it.</summary>
    public bool Glows { get; set; }

    /// <summary>Whether the spots lie flat on the ground instead of facing the camera, like pools of light.</summary>
    public bool Flat { get; set; }

    /// <summary>The distance from the camera, in metres, within which the spots fade out.</summary>
    public float FadeNear { get; set; } = 6;

    public int Count => List.Count;
    public void Clear() => List.Clear();

    public void Add(Vector3 position, float size, Vector4 color, Vector3 direction = default) => List.Add(new() { Position = position, Size = size, Color = color, Way = direction });

    protected internal override void OnRemove() => SceneRenderer.Free(ref Buffer, ref BufferSize);
    protected internal override void OnActivate() => World.Current.Stage.Spots.Add(this);
    protected internal override void OnDeactivate() => World.Current.Stage.Spots.Remove(this);
}

/// <summary>The active cameras, lights and renderers of a world.</summary>
internal sealed class Stage
{
    public readonly List<Camera> Cameras = [];
    public readonly List<Light> Lights = [];
    public readonly List<MeshRenderer> Renderers = [];
    public readonly List<InstancedRenderer> Instanced = [];
    public readonly List<SpotRenderer> Spots = [];
}
