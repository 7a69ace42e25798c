using System.Numerics;
using SkiaSharp;

namespace Engine;

public enum CameraClear { Sky, Color, Nothing }

/// <summary>
/// Looks along its node's forward axis. Cameras draw to the window in their order, or into a texture. One that is
/// switched off can still draw a single picture.
/// </summary>
public sealed class Camera : Component
{
    private Vector3 _previousPosition, _currentPosition;
    private Quaternion _previousRotation, _currentRotation;
    private long _moved = -2;

    /// <summary>Degrees from the lower to the upper edge.</summary>
    public float FieldOfView { get; set; } = 48;
    public float Near { get; set; } = 0.3f;
    public float Far { get; set; } = 9000;
    public CameraClear Clear { get; set; }

    /// <summary>A transparent colour gives a picture of the objects without a background.</summary>
    public SKColor ClearColor { get; set; } = SKColors.Black;
    public uint Mask { get; set; } = uint.MaxValue;
    public int Order { get; set; }

    /// <summary>The texture that the camera draws into; null draws to the window.</summary>
    public RenderTexture? Target { get; set; }

    /// <summary>The part of the target that it fills: x, y (from the lower edge), width, height, each 0 to 1.</summary>
    public Vector4 Viewport { get; set; } = new(0, 0, 1, 1);

    /// <summary>Moves the picture without turning the camera, in shares of half the view: x right, y up.</summary>
    public Vector2 Shift { get; set; }

    /// <summary>The point that the camera looks at or follows. Sun shadows are drawn round it; if it is null, round the point 20 m ahead.</summary>
    public Vector3? Focus { get; set; }
    public bool Shadows { get; set; } = true;

    /// <summary>
    /// Draws objects at every level of detail, and all as if they lay within
    /// the sun's shadows, so that the shaders are ready before they are needed.
    /// </summary>
    public bool Rehearses { get; set; }

    /// <summary>
    /// The box round a large object that moves slowly. Its edges are smooth in the window at every quality, but not
    /// while frames take long: each of its pixels costs as much as several. Nothing that lies below the box may hide it.
    /// </summary>
    public (Vector3 Centre, Vector3 Half)? SmoothEdges { get; set; }

    /// <summary>Smooths the edges of everything that the camera sees, for pictures of many small objects.</summary>
    public bool SmoothPicture { get; set; }

    /// <summary>
    /// Like a lens that is tilted: above and below its focus the window's picture goes soft, so that a track looks like a
    /// model of one. In shares of the height; 0 is sharp everywhere.
    /// </summary>
    public float TiltShift { get; set; }

    /// <summary>The light of the camera's picture; null uses that of the active scene.</summary>
    public Atmosphere? Atmosphere { get; set; }

    /// <summary>Height of a mirroring floor, for wet roads and studios; null mirrors nothing.</summary>
    public float? MirrorHeight { get; set; } = 0;

    protected internal override void OnActivate() => World.Current.Stage.Cameras.Add(this);
    protected internal override void OnDeactivate() => World.Current.Stage.Cameras.Remove(this);

    /// <summary>Draws one picture into its target now, switched on or not. Without a window nothing happens.</summary>
    public void DrawNow() => World.Current.Renderer?.Draw(World.Current, this);

    public float Aspect
    {
        get
        {
            var world = World.Current;
            var (width, height) = Target is { } target ? (target.Width, target.Height) : (world.Width, (float)world.Height);
            return width * Viewport.Z / Math.Max(1, height * Viewport.W);
        }
    }

    // ---- Points ----

    /// <summary>x and y from 0 (left, bottom) to 1; z is the distance ahead, negative behind the camera.</summary>
    public Vector3 ToViewport(Vector3 world)
    {
        var at = Vector4.Transform(new Vector4(world, 1), ViewProjection(smooth: false));
        var ahead = at.W;
        if (MathF.Abs(ahead) < 1e-5f) ahead = 1e-5f;
        return new(at.X / ahead * 0.5f + 0.5f, at.Y / ahead * 0.5f + 0.5f, at.W);
    }

    public (Vector3 From, Vector3 Direction) Ray(Vector2 viewport)
    {
        var transform = Node.Transform;
        var tan = MathF.Tan(FieldOfView * MathF.PI / 360);
        var local = new Vector3((viewport.X * 2 - 1 - Shift.X) * tan * Aspect, (viewport.Y * 2 - 1 - Shift.Y) * tan, 1);
        return (transform.Position, Vector3.Normalize(Vector3.Transform(local, transform.Rotation)));
    }

    public (Vector3 From, Vector3 Direction) ScreenRay(Vector2 pixel)
    {
        var screen = World.Current;
        return Ray(new((pixel.X / screen.Width - Viewport.X) / Viewport.Z, (pixel.Y / screen.Height - Viewport.Y) / Viewport.W));
    }

    // ---- Matrices ----

    internal Vector3 Eye { get; private set; }
    internal Vector3 Ahead { get; private set; }

    /// <summary>
    /// The world is left-handed, the graphics card right-handed: z turns round here and nowhere else.
    /// </summary>
    internal Matrix4x4 View(bool smooth)
    {
        var transform = Node.Transform;
        var (position, rotation) = (transform.Position, transform.Rotation);
        if (smooth) (position, rotation) = Smoothed(position, rotation);
        Eye = position;
        Ahead = Vector3.Transform(Vector3.UnitZ, rotation);
        return Matrix4x4.CreateTranslation(-position) * Matrix4x4.CreateFromQuaternion(Quaternion.Conjugate(rotation))
            * Matrix4x4.CreateScale(1, 1, -1);
    }

    internal Matrix4x4 Projection()
    {
        var height = 1 / MathF.Tan(FieldOfView * MathF.PI / 360);
        return new Matrix4x4
        {
            M11 = height / Aspect, M22 = height,
            M31 = -Shift.X, M32 = -Shift.Y, M33 = (Far + Near) / (Near - Far), M34 = -1,
            M43 = 2 * Far * Near / (Near - Far),
        };
    }

    internal Matrix4x4 ViewProjection(bool smooth) => View(smooth) * Projection();

    /// <summary>
    /// The camera's place for the next picture, smoothed between logic frames. Read it
    /// for every picture: it can't be smoothed after a frame in which it wasn't read.
    /// </summary>
    public (Vector3 Position, Quaternion Rotation) Shown => Smoothed(Node.Transform.Position, Node.Transform.Rotation);

    /// <summary>Between the last two logic frames; a cut to another place is not smoothed.</summary>
    private (Vector3, Quaternion) Smoothed(Vector3 position, Quaternion rotation)
    {
        var clock = World.Current.Clock;
        if (_moved != clock.Frame)
        {
            var follows = _moved == clock.Frame - 1 && Vector3.DistanceSquared(position, _currentPosition) < 900
                && MathF.Abs(Quaternion.Dot(rotation, _currentRotation)) > 0.9f;
            (_previousPosition, _previousRotation) = follows ? (_currentPosition, _currentRotation) : (position, rotation);
            _moved = clock.Frame;
        }
        (_currentPosition, _currentRotation) = (position, rotation);
        return (Vector3.Lerp(_previousPosition, position, clock.Blend), Quaternion.Slerp(_previousRotation, rotation, clock.Blend));
    }
}
