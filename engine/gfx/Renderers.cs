using System.Numerics;

namespace Engine;

/// <summary>
/// One level of detail of an object, used while the object is at least <c>MinSizeInPixels</c> large on screen.
/// </summary>
public readonly record struct MeshDetailLevel(Mesh Mesh, Material Material, float MinSizeInPixels);

/// <summary>Draws a mesh at its node's position.</summary>
public sealed class MeshRenderer : Component
{
    private Matrix4x4 _previousTransform, _currentTransform;
    private long _lastTransformUpdateFrame = -2;

    public Mesh? Mesh { get; set; }
    public Material? Material { get; set; }

    /// <summary>
    /// The levels of detail, from the finest to the coarsest. If they are set, they replace mesh and material.
    /// </summary>
    public MeshDetailLevel[]? DetailLevels { get; set; }

    /// <summary>Shader values for this object only, which replace those of its material.</summary>
    public ShaderParameters? MaterialOverrides { get; set; }
    public bool CastsShadows { get; set; } = true;

    /// <summary>Whether the object is reflected in wet roads and polished floors.</summary>
    public bool IsVisibleInReflections { get; set; } = true;

    protected internal override void OnActivate() => World.Current.ActiveSceneComponents.MeshRenderers.Add(this);
    protected internal override void OnDeactivate() => World.Current.ActiveSceneComponents.MeshRenderers.Remove(this);

    /// <summary>
    /// The mesh's transform for the picture that is drawn next, smoothed between the last two logic frames. Read it for
    /// every picture, because each reading also stores the transform that the next logic frame needs for smoothing.
    /// </summary>
    public Matrix4x4 SmoothedTransform => GetSmoothedTransform(World.Current.Clock);

    /// <summary>
    /// Smooths the transform between the last two logic frames. For fast-spinning objects like
    /// wheels, only the position is smoothed: after half a turn it isn't clear which way they turned.
    /// </summary>
    internal Matrix4x4 GetSmoothedTransform(FrameClock clock)
    {
        var world = Node.Transform.WorldMatrix;
        if (_lastTransformUpdateFrame != clock.FrameNumber)
        {
            _previousTransform = _lastTransformUpdateFrame == clock.FrameNumber - 1
                && Vector3.DistanceSquared(_currentTransform.Translation, world.Translation) < 900
                    ? _currentTransform
                    : world;
            _lastTransformUpdateFrame = clock.FrameNumber;
        }
        _currentTransform = world;
        if (clock.InterpolationFactor >= 1 || _previousTransform == world) return world;
        var rotationSimilarity = _previousTransform.M11 * world.M11 + _previousTransform.M12 * world.M12
            + _previousTransform.M13 * world.M13
            + _previousTransform.M21 * world.M21 + _previousTransform.M22 * world.M22
            + _previousTransform.M23 * world.M23;
        var size = world.M11 * world.M11 + world.M12 * world.M12 + world.M13 * world.M13;
        if (rotationSimilarity > 1.9f * size)
            return Matrix4x4.Lerp(_previousTransform, world, clock.InterpolationFactor);
        world.Translation = Vector3.Lerp(_previousTransform.Translation, world.Translation, clock.InterpolationFactor);
        return world;
    }
}

/// <summary>Draws many copies of a mesh that don't move, such as trees, posts or spectators.</summary>
public sealed class InstancedRenderer : Component
{
    internal Vector3 Low, High;
    internal Instance[] InstancesSortedByDetailLevel = [];
    internal int[] InstanceCountsByDetailLevel = [];
    internal bool[] IsDetailLevelInShadowMap = [];
    internal uint InstanceBufferId;
    internal int InstanceBufferCapacity;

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

    /// <summary>
    /// The levels of detail, from the finest to the coarsest. Objects
    /// that are too small even for the last one aren't drawn.
    /// </summary>
    public MeshDetailLevel[] DetailLevels { get; set; } = [];
    public bool CastsShadows { get; set; }
    public bool IsVisibleInReflections { get; set; }

    /// <summary>
    /// Whether an object isn't drawn while it stands between a camera and the car that the camera follows.
    /// </summary>
    public bool IsHiddenWhenBlockingView { get; set; }

    /// <summary>
    /// The larger mesh that these objects are part of, such as the person who wears
    /// a helmet. If the larger mesh blocks the camera's view, these objects aren't drawn either.
    /// </summary>
    public Mesh? ParentObjectMesh { get; set; }

    protected internal override void OnRemove() => SceneRenderer.Free(ref InstanceBufferId, ref InstanceBufferCapacity);
    protected internal override void OnActivate() => World.Current.ActiveSceneComponents.InstancedRenderers.Add(this);

    protected internal override void OnDeactivate() =>
        World.Current.ActiveSceneComponents.InstancedRenderers.Remove(this);
}

/// <summary>A soft, round particle, drawn by a <see cref="SoftParticleRenderer"/>.</summary>
public struct SoftParticle
{
    public Vector3 Position;
    public float Size;

    /// <summary>
    /// The linear colour (red, green, blue). The fourth value is the opacity or, if the particle glows, its brightness.
    /// </summary>
    public Vector4 Color;

    /// <summary>
    /// The movement since the last logic frame, used to smooth the motion in the pictures between two frames.
    /// </summary>
    public Vector3 MovementSinceLastFrame;
}

/// <summary>
/// Draws glows, spray and smoke as soft particles. The particles have to be added again in each frame.
/// </summary>
public sealed class SoftParticleRenderer : Component
{
    internal readonly List<SoftParticle> List = [];
    internal uint InstanceBufferId;
    internal int InstanceBufferCapacity;
    internal Instance[] Data = [];

    /// <summary>
    /// Whether the particles add light to the picture, as glows
    /// do. Otherwise they cover what is behind them, like smoke.
    /// </summary>
    public bool IsGlowing { get; set; }

    /// <summary>
    /// Whether the particles lie flat on the ground, like pools of light. Otherwise they face the camera.
    /// </summary>
    public bool IsFlatOnGround { get; set; }

    /// <summary>The distance from the camera, in metres, within which the particles fade out.</summary>
    public float NearCameraFadeDistance { get; set; } = 6;

    public int Count => List.Count;
    public void Clear() => List.Clear();

    public void Add(Vector3 position, float size, Vector4 color, Vector3 direction = default) =>
        List.Add(new() { Position = position, Size = size, Color = color, MovementSinceLastFrame = direction });

    protected internal override void OnRemove() => SceneRenderer.Free(ref InstanceBufferId, ref InstanceBufferCapacity);
    protected internal override void OnActivate() => World.Current.ActiveSceneComponents.ParticleRenderers.Add(this);

    protected internal override void OnDeactivate() =>
        World.Current.ActiveSceneComponents.ParticleRenderers.Remove(this);
}

/// <summary>The active cameras, lights and renderers of a world.</summary>
internal sealed class SceneComponentRegistry
{
    public readonly List<Camera> Cameras = [];
    public readonly List<Light> Lights = [];
    public readonly List<MeshRenderer> MeshRenderers = [];
    public readonly List<InstancedRenderer> InstancedRenderers = [];
    public readonly List<SoftParticleRenderer> ParticleRenderers = [];
}
