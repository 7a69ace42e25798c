/*
 * Places two cameras in the studio. The orbit camera turns the player's input into speeds in
 * OnFrame; OnLateFrame then applies them, limits pitch and zoom, looks at the target and lets the
 * speeds fade. The still camera does nothing by itself: its caller hands over bounds and a side
 * with SetTarget, asks CalculateDistance how far off to stand and passes the answer to
 * RepositionCamera.
 */
using System.Numerics;
using SkiaSharp;

/// <summary>Circles the car in the studio. It never quite stands still.</summary>
public sealed class FrontendCamera : Component
{
    public enum State { Active, Inactive }

    public float zoom = 6.9f, speed = 10, pitch = 40, startingPitch = 18, startingYaw = 110, minZoom = 5, maxZoom = 7, minPitch = 8, maxPitch = 75;
    public float delayTimeAutoRotationStart;
    public Vector3 targetOffset;
    public bool playerControlled, playerControlledPitchLock = true, allowDragWhenTouchingUI, swapStartingRotationDirection;

    private const float slowest = 0.2f;
    private float mYaw, mOrbitSpeed, mPitchSpeed, mZoomSpeed, mCurrentZoom, mRotationTimer;
    private State mState;

    public float yaw => MathF.Abs(mYaw) < 1e-5f ? startingYaw : mYaw;
    public void SetState(State inState) => mState = inState;
    /// <summary>
    /// OnActivate writes the zoom, and for a player's camera the orbit speed too, so this lasts
    /// only when it is called after activation.
    /// </summary>
    public void Reveal() => (mOrbitSpeed, mCurrentZoom) = (4, maxZoom);

    protected override void OnActivate()
    {
        (mCurrentZoom, mRotationTimer, mPitchSpeed, mZoomSpeed) = (zoom, delayTimeAutoRotationStart, 0, 0);
        if (!playerControlled) return;
        (mYaw, pitch, mOrbitSpeed) = (startingYaw, startingPitch, swapStartingRotationDirection ? -0.1f : 0.1f);
    }

    protected override void OnFrame()
    {
        if (!playerControlled) return;
        if (Input.Drag != default && (allowDragWhenTouchingUI || !Input.PointerOverUI))
        {
            if (!playerControlledPitchLock) mPitchSpeed = Input.Drag.Y * -0.1f * (720f / World.Current.Height);
            // Dividing by the window's width makes the same share of the window give the same
            // speed. At a width of 1920 a drag of 10 gives about 0.98 degrees a frame.
            mOrbitSpeed = Input.Drag.X * 5380 * 2 * (MathF.PI / (World.Current.Width * 180f));
        }
        mZoomSpeed -= Input.Pinch * 10 * 0.005f * Clock.SmoothDelta;
    }

    protected override void OnLateFrame()
    {
        if (mState == State.Inactive) return;
        var delta = Clock.SmoothDelta;
        if (mRotationTimer > 0) mRotationTimer -= Clock.Delta;
        else mYaw += playerControlled ? mOrbitSpeed : speed * Clock.Delta;
        if (playerControlled)
        {
            pitch = Math.Clamp(pitch + mPitchSpeed, minPitch, maxPitch);
            mCurrentZoom = Math.Clamp(mCurrentZoom + mZoomSpeed, minZoom, maxZoom);
        }
        var direction = Vector3.Transform(Vector3.UnitZ, Angles.FromEuler(new(pitch, mYaw, 0)));
        Node.Transform.Position = targetOffset - direction * mCurrentZoom;
        Node.Transform.LookAt(targetOffset);
        Get<Camera>()!.Focus = targetOffset;

        mOrbitSpeed *= 1 - 2 * delta;
        // The turn fades to 0.2 degrees a frame and no lower, keeping its direction; zero counts
        // as positive. The starting 0.1 is thus raised at once.
        if (MathF.Abs(mOrbitSpeed) < slowest) mOrbitSpeed = mOrbitSpeed < 0 ? -slowest : slowest;
        mPitchSpeed *= 1 - 10 * delta;
        mZoomSpeed *= 1 - 3 * delta;
    }
}

/// <summary>Frames a car from one of six sides so that it fills its picture.</summary>
public sealed class SideCamera : Component
{
    public enum Angles { Topdown, RightSide, LeftSide, Front, RivalA, RivalB }

    private (Vector3 Centre, Vector3 Size) mTargetSize;
    private Angles mAngle;

    private Camera Lens => Get<Camera>()!;

    public void SetTarget((Vector3 Centre, Vector3 Size) inBounds, Angles inAngle) => (mTargetSize, mAngle) = (inBounds, inAngle);

    public float CalculateDistance((Vector3 Centre, Vector3 Size) inBounds, Angles inAngle, float inAspectRatio)
    {
        // Half the car's extent over the tangent of half the view angle is the distance to its
        // near side; half its depth leads on to the centre. At 26 degrees, aspect 2, length 5 and
        // width 2, a side view gives 1.25 / 0.231 + 1, about 6.4. Other arms read the bounds kept
        // by SetTarget, so that call comes first.
        var tan = MathF.Tan(Lens.FieldOfView * 0.5f * MathF.PI / 180);
        return inAngle switch
        {
            Angles.RightSide or Angles.LeftSide => inBounds.Size.Z / inAspectRatio * 0.5f / tan + inBounds.Size.X * 0.5f,
            Angles.Front => mTargetSize.Size.X / inAspectRatio * 0.5f / tan + mTargetSize.Size.Z * 0.5f,
            Angles.Topdown => mTargetSize.Size.Z * 0.5f / tan + mTargetSize.Size.Y * 0.5f + 2,
            _ => mTargetSize.Size.Z * 0.92f / Math.Max(1, inAspectRatio) * 0.5f / tan + mTargetSize.Size.X,
        };
    }

    public void RepositionCamera(float inDistance)
    {
        var (from, up) = (mTargetSize.Centre, Vector3.UnitY);
        // The small Z share keeps the view from above from being parallel to a Y up axis, which
        // would leave its turn undefined.
        var direction = mAngle switch
        {
            Angles.Topdown => new Vector3(0, 1, -0.001f), Angles.RightSide => Vector3.UnitX, Angles.LeftSide => -Vector3.UnitX, Angles.Front => Vector3.UnitZ,
            Angles.RivalA => Vector3.Normalize(new(-0.62f, 0.24f, 0.78f)), _ => Vector3.Normalize(new(0.62f, 0.24f, 0.78f)),
        };
        Node.Transform.Position = from + direction * inDistance;
        Node.Transform.LookAt(from);
        Lens.Focus = from;
    }
}
