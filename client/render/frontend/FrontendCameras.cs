using System.Numerics;

/// <summary>
/// A camera that slowly circles the car in the studio, or the factory. The player can turn and zoom it.
/// </summary>
public sealed class FrontendCamera : Component
{
    public enum State { Active, Inactive }

    public float zoom = 6.9f,
        speed = 10,
        pitch = 40,
        startingPitch = 18,
        startingYaw = 110,
        minZoom = 5,
        maxZoom = 7,
        minPitch = 8,
        maxPitch = 75;
    public float delayTimeAutoRotationStart;

    /// <summary>
    /// How far a turn of the mouse wheel zooms: further for a factory, which is seen from further away than a car.
    /// </summary>
    public float zoomSpeedModifier = 10;
    public Vector3 targetOffset, rotateStartPosition;
    public bool playerControlled,
        playerControlledPitchLock = true,
        allowDragWhenTouchingUI,
        swapStartingRotationDirection;

    /// <summary>
    /// Without input, the camera swings by <see cref="swingAngle"/> degrees to both sides of the direction
    /// <see cref="swingDirection"/>. If <see cref="swingAngle"/> is 0, the camera circles its target instead.
    /// </summary>
    public float swingAngle, swingDirection;

    /// <summary>Whether the camera stands still, and turns <see cref="rotatingObjects"/> instead of itself.</summary>
    public bool controlObjects;
    public Node[] rotatingObjects = [], positionObjects = [];

    private const float minOrbitSpeed = 6;
    private float mFieldOfView, mYaw, mCurrentZoom, mRotationTimer;

    /// <summary>
    /// The speeds at which the camera turns and zooms, per second. The player's input changes only
    /// these, because a drag during one long frame would otherwise turn the camera much too far.
    /// </summary>
    private float mOrbitSpeed, mPitchSpeed, mZoomSpeed;
    private float mTurnAngle, mTurnDuration, mElapsedTurnSeconds;
    private State mState;
    private readonly List<(Node Node, Vector3 Position, Quaternion Rotation)> mStartPoses = [];

    public float yaw => MathF.Abs(mYaw) < 1e-5f ? startingYaw : mYaw;
    public void SetState(State inState) => mState = inState;

    /// <summary>
    /// Turns the camera by this angle. The turn starts and ends slowly. It stops if the player drags the view.
    /// </summary>
    public void TurnBy(float degrees, float seconds)
    {
        mTurnAngle = degrees;
        mTurnDuration = seconds;
        mElapsedTurnSeconds = 0;
    }

    /// <summary>How much of the turn by <see cref="TurnBy"/> is done, from 0 to 1.</summary>
    public float turnProgress => mElapsedTurnSeconds < mTurnDuration ? mElapsedTurnSeconds / mTurnDuration : 1;

    protected override void OnCreate() => mFieldOfView = Get<Camera>()!.FieldOfView;

    protected override void OnActivate()
    {
        mCurrentZoom = zoom;
        mRotationTimer = delayTimeAutoRotationStart;
        mPitchSpeed = 0;
        mZoomSpeed = 0;
        mTurnDuration = 0;
        if (playerControlled)
        {
            mYaw = startingYaw;
            pitch = startingPitch;
            mOrbitSpeed = swapStartingRotationDirection ? -minOrbitSpeed : minOrbitSpeed;
        }
        if (controlObjects)
        {
            mStartPoses.Clear();
            foreach (var node in positionObjects.Concat(rotatingObjects))
                mStartPoses.Add((node, node.Transform.Position, node.Transform.Rotation));
        }
        UpdatePosition();
    }

    protected override void OnDeactivate()
    {
        mRotationTimer = 0;
        if (!playerControlled) return;
        foreach (var (node, position, rotation) in mStartPoses)
            (node.Transform.Position, node.Transform.Rotation) = (position, rotation);
        mStartPoses.Clear();
    }

    protected override void OnFrame()
    {
        if (!playerControlled) return;
        if (Input.DragDistance != default && (allowDragWhenTouchingUI || !Input.IsPressOnInterface))
        {
            if (!playerControlledPitchLock)
                mPitchSpeed = Input.DragDistance.Y * -0.1f * (720f / World.Current.Height) / Clock.Delta;
            mTurnDuration = 0;
            mOrbitSpeed = Input.DragDistance.X * 5380 * 2 * (MathF.PI / (World.Current.Width * 180f)) / Clock.Delta;
        }
        mZoomSpeed -= Input.PinchDistance * zoomSpeedModifier * 0.005f;
    }

    protected override void OnLateFrame()
    {
        if (mState == State.Inactive) return;
        var delta = Clock.CappedDelta;
        if (mRotationTimer > 0)
            mRotationTimer -= Clock.Delta;
        else if (mElapsedTurnSeconds >= mTurnDuration) mYaw += (playerControlled ? mOrbitSpeed : speed) * Clock.Delta;
        if (mElapsedTurnSeconds < mTurnDuration)
        {
            var previousProgress = EaseInOut(mElapsedTurnSeconds / mTurnDuration);
            mElapsedTurnSeconds = Math.Min(mElapsedTurnSeconds + delta, mTurnDuration);
            mYaw += mTurnAngle * (EaseInOut(mElapsedTurnSeconds / mTurnDuration) - previousProgress);
        }
        if (playerControlled)
        {
            pitch = Math.Clamp(pitch + mPitchSpeed * Clock.Delta, minPitch, maxPitch);
            mCurrentZoom = Math.Clamp(mCurrentZoom + mZoomSpeed * delta, minZoom, maxZoom);
        }
        UpdatePosition();

        mOrbitSpeed *= 1 - 2 * delta;
        if (MathF.Abs(mOrbitSpeed) < minOrbitSpeed) mOrbitSpeed = mOrbitSpeed < 0 ? -minOrbitSpeed : minOrbitSpeed;
        var yawFromSwingCentre = MathF.IEEERemainder(mYaw - swingDirection, 360);
        if (swingAngle > 0 && MathF.Abs(yawFromSwingCentre) > swingAngle && MathF.Abs(mOrbitSpeed) <= minOrbitSpeed)
            mOrbitSpeed = yawFromSwingCentre > 0 ? -minOrbitSpeed : minOrbitSpeed;
        mPitchSpeed *= 1 - 10 * delta;
        mZoomSpeed *= 1 - 3 * delta;
    }

    private static float EaseInOut(float t) => t * t * (3 - 2 * t);

    /// <summary>
    /// Moves the camera to its position round the target. Call this after moving the
    /// target in the middle of a frame, because the frame is drawn before the next update.
    /// </summary>
    public void UpdatePosition()
    {
        if (controlObjects)
        {
            foreach (var node in positionObjects) node.Transform.Position = rotateStartPosition;
            foreach (var node in rotatingObjects) node.Transform.Rotation = Angles.FromEuler(new(0, -mYaw, 0));
        }
        var direction = Vector3.Transform(Vector3.UnitZ, Angles.FromEuler(new(pitch, controlObjects ? 0 : mYaw, 0)));
        Node.Transform.Position = targetOffset - direction * mCurrentZoom;
        Node.Transform.LookAt(targetOffset);

        var camera = Get<Camera>()!;
        camera.FieldOfView = CameraBehaviour.FitFieldOfViewToWindow(mFieldOfView, camera);
        camera.FocusPoint = targetOffset;
    }
}

/// <summary>A camera that views a car from one of six sides, so that the car fills the picture.</summary>
public sealed class SideCamera : Component
{
    public enum Angles { Topdown, RightSide, LeftSide, Front, RivalA, RivalB }

    private (Vector3 Centre, Vector3 Size) mTargetSize;
    private Angles mAngle;
    private float mDefaultFOV = 26;

    /// <summary>The object that the camera shows at first; null if there is none.</summary>
    public Node? presetTarget;

    public Camera camera { get; private set; } = null!;

    public void Setup()
    {
        camera = Get<Camera>()!;
        mDefaultFOV = camera.FieldOfView;
        if (presetTarget == null) return;
        SetTarget(presetTarget, Angles.LeftSide);
        RepositionCamera(CalculateDistance(mTargetSize, mAngle, camera.AspectRatio));
    }

    public void SetTarget((Vector3 Centre, Vector3 Size) targetBounds, Angles cameraAngle)
    {
        mTargetSize = targetBounds;
        mAngle = cameraAngle;
    }

    public void SetTarget(Node inObject, Angles cameraAngle) => SetTarget(MeasureTarget(inObject), cameraAngle);

    /// <summary>The bounding box of an object without its shadow.</summary>
    public static (Vector3 Centre, Vector3 Size) MeasureTarget(Node inObject)
    {
        var min = new Vector3(float.MaxValue);
        var max = new Vector3(float.MinValue);
        foreach (var part in inObject.GetAllBelow<MeshRenderer>(shouldIncludeInactive: false))
        {
            if (part.Mesh is not { } mesh || part.Node.Name.EndsWith("ShadowPlane", StringComparison.Ordinal)) continue;
            var position = part.Node.Transform.Position;
            min = Vector3.Min(min, position + mesh.Min);
            max = Vector3.Max(max, position + mesh.Max);
        }
        return min.X > max.X ? default : ((min + max) / 2, max - min);
    }

    public float CalculateDistance((Vector3 Centre, Vector3 Size) targetBounds, Angles cameraAngle, float inAspectRatio)
    {
        var tangentOfHalfViewAngle = MathF.Tan(camera.FieldOfView * 0.5f * MathF.PI / 180);
        return cameraAngle switch
        {
            Angles.RightSide or Angles.LeftSide => targetBounds.Size.Z / inAspectRatio * 0.5f / tangentOfHalfViewAngle
                + targetBounds.Size.X * 0.5f,
            Angles.Front => mTargetSize.Size.X / inAspectRatio * 0.5f / tangentOfHalfViewAngle
                + mTargetSize.Size.Z * 0.5f,
            Angles.Topdown => mTargetSize.Size.Z * 0.5f / tangentOfHalfViewAngle + mTargetSize.Size.Y * 0.5f + 2,
            _ => GetDistanceToSeeAll(targetBounds.Size, GetViewDirection(cameraAngle), tangentOfHalfViewAngle,
                inAspectRatio),
        };
    }

    /// <summary>How far away a camera has to be to show all of a box, with some room for the shadow round it.</summary>
    private static float GetDistanceToSeeAll(Vector3 size, Vector3 direction, float tangentOfHalfViewAngle,
        float aspectRatio)
    {
        const float shadow = 1.06f;
        var right = Vector3.Normalize(Vector3.Cross(Vector3.UnitY, direction));
        var up = Vector3.Cross(direction, right);
        var distance = 0f;
        for (var corner = 0; corner < 8; corner++)
        {
            var cornerPosition = size * shadow / 2
                * new Vector3((corner & 1) * 2 - 1, (corner & 2) - 1, (corner & 4) / 2 - 1);
            var distanceFromAxis = Math.Max(MathF.Abs(Vector3.Dot(cornerPosition, up)),
                MathF.Abs(Vector3.Dot(cornerPosition, right)) / aspectRatio);
            distance = Math.Max(distance,
                distanceFromAxis / tangentOfHalfViewAngle + Vector3.Dot(cornerPosition, direction));
        }
        return distance;
    }

    private static Vector3 GetViewDirection(Angles cameraAngle) => cameraAngle switch
    {
        Angles.Topdown => new Vector3(0, 1, -0.001f),
        Angles.RightSide => Vector3.UnitX,
        Angles.LeftSide => -Vector3.UnitX,
        Angles.Front => Vector3.UnitZ,
        Angles.RivalA => Vector3.Normalize(new(-0.62f, 0.24f, 0.78f)),
        _ => Vector3.Normalize(new(0.62f, 0.24f, 0.78f)),
    };

    public void RepositionCamera(float distanceFromTarget)
    {
        var from = mTargetSize.Centre;
        camera.FieldOfView = mDefaultFOV;
        Node.Transform.Position = from + GetViewDirection(mAngle) * distanceFromTarget;
        Node.Transform.LookAt(from);
        camera.FocusPoint = from;
    }
}

/// <summary>A camera that moves from a start pose to an end pose, as far as <see cref="progress"/> says.</summary>
public sealed class FrontendRailCamera : Component
{
    public Vector3 start, end, startRotation, endRotation;

    /// <summary>How far the camera has moved, from 0 to 1; set by <see cref="FrontendCarDisplay"/>.</summary>
    public float progress;

    protected override void OnActivate() => OnLateFrame();

    protected override void OnLateFrame()
    {
        var t = Math.Clamp(progress, 0, 1);
        Node.Transform.Position = Vector3.Lerp(start, end, t);
        Node.Transform.Rotation = Quaternion.Slerp(Angles.FromEuler(startRotation), Angles.FromEuler(endRotation), t);
    }
}

/// <summary>Circles its target at a constant speed, as if the target stood on a turntable.</summary>
public sealed class CameraRotate : Component
{
    public Node target = null!;
    public float RotationSpeed = 100;

    protected override void OnFrame()
    {
        var rotation = Quaternion.CreateFromAxisAngle(Vector3.UnitY, RotationSpeed * MathF.PI / 180 * Clock.Delta);
        var centre = target.Transform.Position;
        Node.Transform.Position = centre + Vector3.Transform(Node.Transform.Position - centre, rotation);
        Node.Transform.Rotation = rotation * Node.Transform.Rotation;
    }
}
