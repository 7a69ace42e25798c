using System.Numerics;
using SkiaSharp;

namespace Engine;

public enum CameraBackground { Sky, Color, Nothing }

/// <summary>
/// A camera that looks along its node's forward axis. Cameras draw to the window by <see cref="Order"/>,
/// or into a texture. A disabled camera can still draw a single picture with <see cref="DrawNow"/>.
/// </summary>
public sealed class Camera : Component
{
    private Vector3 _previousPosition, _currentPosition;
    private Quaternion _previousRotation, _currentRotation;
    private long _frameNumberOfCurrentPose = -2;

    /// <summary>The vertical field of view in degrees.</summary>
    public float FieldOfView { get; set; } = 48;
    public float NearDistance { get; set; } = 0.3f;
    public float FarDistance { get; set; } = 9000;
    public CameraBackground Clear { get; set; }

    /// <summary>The background colour. A transparent one gives a picture of the objects alone.</summary>
    public SKColor ClearColor { get; set; } = SKColors.Black;
    public uint Mask { get; set; } = uint.MaxValue;
    public int Order { get; set; }

    /// <summary>The texture that the camera draws into; null draws to the window.</summary>
    public RenderTexture? Target { get; set; }

    /// <summary>
    /// The part of the target that the camera draws into: x, y
    /// (from the lower edge), width and height, each from 0 to 1.
    /// </summary>
    public Vector4 Viewport { get; set; } = new(0, 0, 1, 1);

    /// <summary>
    /// Moves the picture without turning the camera, to the right
    /// by x and up by y. A value of 1 moves it by half of its size.
    /// </summary>
    public Vector2 Shift { get; set; }

    /// <summary>
    /// The point that the camera looks at or follows. Sun shadows are drawn
    /// near it or, if it is null, near the point 20 m in front of the camera.
    /// </summary>
    public Vector3? FocusPoint { get; set; }
    public bool HasShadows { get; set; } = true;

    /// <summary>
    /// Whether the camera only prepares the shaders: it then draws objects at every level
    /// of detail, all of them with sun shadows, so that no shader has to be compiled later.
    /// </summary>
    public bool IsPreparingShaders { get; set; }

    /// <summary>
    /// The bounding box of an object whose edges should be smooth even at low graphics quality, such as
    /// the car in a showroom; null for none. The edges are only smoothed if the machine is fast enough.
    /// Marks on the floor below the box are then drawn before the object, so that they can't cover it.
    /// </summary>
    public (Vector3 Centre, Vector3 Half)? AntialiasedObjectBounds { get; set; }

    /// <summary>
    /// Whether the edges of everything that the camera sees are smoothed. Use
    /// this for pictures of many small objects, whose edges would look jagged.
    /// </summary>
    public bool ShouldSmoothAllEdges { get; set; }

    /// <summary>
    /// How strongly the window's picture is blurred towards its upper and lower edge, like a tilt-shift
    /// photo, so that a track looks like a model. As a share of the picture's height; 0 for no blur.
    /// </summary>
    public float TiltShiftStrength { get; set; }

    /// <summary>The light of the camera's picture; null uses that of the active scene.</summary>
    public Atmosphere? Atmosphere { get; set; }

    /// <summary>The height of the floor that mirrors objects, such as a wet road; null for no reflections.</summary>
    public float? ReflectingFloorHeight { get; set; } = 0;

    protected internal override void OnActivate() => World.Current.ActiveSceneComponents.Cameras.Add(this);
    protected internal override void OnDeactivate() => World.Current.ActiveSceneComponents.Cameras.Remove(this);

    /// <summary>
    /// Draws one picture into the target now, even if the camera is disabled. Does nothing without a window.
    /// </summary>
    public void DrawNow() => World.Current.Renderer?.Draw(World.Current, this);

    public float AspectRatio
    {
        get
        {
            var world = World.Current;
            var (width, height) =
                Target is { } target ? (target.Width, target.Height) : (world.Width, (float)world.Height);
            return width * Viewport.Z / Math.Max(1, height * Viewport.W);
        }
    }

    /// <summary>
    /// Converts a world position into one in the picture: x and y from 0 (left,
    /// bottom) to 1, z is the distance in front of the camera, negative behind it.
    /// </summary>
    public Vector3 ToViewport(Vector3 world)
    {
        var clipPosition =
            Vector4.Transform(new Vector4(world, 1), GetViewProjectionMatrix(shouldSmoothMovement: false));
        var ahead = clipPosition.W;
        if (MathF.Abs(ahead) < 1e-5f) ahead = 1e-5f;
        return new(clipPosition.X / ahead * 0.5f + 0.5f, clipPosition.Y / ahead * 0.5f + 0.5f, clipPosition.W);
    }

    public (Vector3 From, Vector3 Direction) Ray(Vector2 viewport)
    {
        var transform = Node.Transform;
        var tan = MathF.Tan(FieldOfView * MathF.PI / 360);
        var localDirection = new Vector3((viewport.X * 2 - 1 - Shift.X) * tan * AspectRatio,
            (viewport.Y * 2 - 1 - Shift.Y) * tan, 1);
        return (transform.Position, Vector3.Normalize(Vector3.Transform(localDirection, transform.Rotation)));
    }

    public (Vector3 From, Vector3 Direction) GetScreenRay(Vector2 pixel)
    {
        var screen = World.Current;
        return Ray(new((pixel.X / screen.Width - Viewport.X) / Viewport.Z,
            (pixel.Y / screen.Height - Viewport.Y) / Viewport.W));
    }

    internal Vector3 EyePosition { get; private set; }
    internal Vector3 Ahead { get; private set; }

    /// <summary>
    /// The matrix from the world to the camera's view. It also flips z,
    /// because the world is left-handed and the graphics card right-handed.
    /// </summary>
    internal Matrix4x4 GetViewMatrix(bool shouldSmoothMovement)
    {
        var transform = Node.Transform;
        var position = transform.Position;
        var rotation = transform.Rotation;
        if (shouldSmoothMovement) (position, rotation) = GetSmoothedPose(position, rotation);
        EyePosition = position;
        Ahead = Vector3.Transform(Vector3.UnitZ, rotation);
        return Matrix4x4.CreateTranslation(-position) * Matrix4x4.CreateFromQuaternion(Quaternion.Conjugate(rotation))
            * Matrix4x4.CreateScale(1, 1, -1);
    }

    internal Matrix4x4 GetProjectionMatrix()
    {
        var height = 1 / MathF.Tan(FieldOfView * MathF.PI / 360);
        return new Matrix4x4
        {
            M11 = height / AspectRatio, M22 = height,
            M31 = -Shift.X, M32 = -Shift.Y, M33 = (FarDistance + NearDistance) / (NearDistance - FarDistance), M34 = -1,
            M43 = 2 * FarDistance * NearDistance / (NearDistance - FarDistance),
        };
    }

    internal Matrix4x4 GetViewProjectionMatrix(bool shouldSmoothMovement) =>
        GetViewMatrix(shouldSmoothMovement) * GetProjectionMatrix();

    /// <summary>
    /// The camera's position and rotation for the picture that is drawn next, smoothed
    /// between the last two logic frames. Read it for every picture, because each
    /// reading also stores the values that the next logic frame needs for smoothing.
    /// </summary>
    public (Vector3 Position, Quaternion Rotation) SmoothedPose =>
        GetSmoothedPose(Node.Transform.Position, Node.Transform.Rotation);

    /// <summary>
    /// Smooths position and rotation between the last two logic
    /// frames, unless the camera has jumped to another position.
    /// </summary>
    private (Vector3, Quaternion) GetSmoothedPose(Vector3 position, Quaternion rotation)
    {
        var clock = World.Current.Clock;
        if (_frameNumberOfCurrentPose != clock.FrameNumber)
        {
            var isContinuous = _frameNumberOfCurrentPose == clock.FrameNumber - 1
                && Vector3.DistanceSquared(position, _currentPosition) < 900
                && MathF.Abs(Quaternion.Dot(rotation, _currentRotation)) > 0.9f;
            (_previousPosition, _previousRotation) =
                isContinuous ? (_currentPosition, _currentRotation) : (position, rotation);
            _frameNumberOfCurrentPose = clock.FrameNumber;
        }
        _currentPosition = position;
        _currentRotation = rotation;
        return (Vector3.Lerp(_previousPosition, position, clock.InterpolationFactor),
            Quaternion.Slerp(_previousRotation, rotation, clock.InterpolationFactor));
    }
}
