/*
 * Computes the camera pose for the views that orbit, overlook or fly round the circuit. The
 * session camera controller activates one behaviour, then calls its MoveCamera in each late frame
 * and reads the resulting position, rotation and field of view. The two orbiting views first need
 * a fixed camera and focus point. After that, input and idle time change only their speeds, and
 * MoveCamera turns these into angles and zoom. The remaining views derive their pose from the
 * track's gates or the circuit's camera settings.
 */
using System.Numerics;

/// <summary>
/// Moves the camera in a circle round a fixed point of the circuit. The player
/// can move the camera himself. If he doesn't, it moves on by itself after some seconds.
/// </summary>
public class DioramaCameraBehaviour : CameraBehaviour
{
    /// <summary>
    /// Zoom is a factor on mRadius, so 1 is the distance of the fixed camera. The phi limits are
    /// degrees added to that camera's own pitch, not absolute angles.
    /// </summary>
    public float minZoom = 0.9f, maxZoom = 1.1f, minPhi = -10, maxPhi = 5;

    /// <summary>
    /// The speed in radians per second, the seconds without input after which the
    /// camera starts to turn by itself, and the seconds until it turns at full speed.
    /// </summary>
    public float autoRotationSpeed = 0.03f, timeToWaitBeforeAutoScroll = 3, spinUpTime = 2;
    public float zoomSpeedModifier = 10;

    private readonly float mOrbitSpeedModifier = 0.5f, mPitchSpeedModifier = 0.2f;
    private float mOrbitSpeed, mZoomSpeed, mPitchSpeed;
    /// <summary>
    /// Theta is in radians, but the phi addition is in degrees.
    /// </summary>
    protected float mCurrentZoomScaling = 1, mCurrentTheta, mCurrentPhiAdditionDegrees, mTimeSinceUserInput, mRadius;
    private float mCachedPhi;
    private Vector3 mCachedFocus, mCachedPosition;
    private Quaternion mCachedRotation = Quaternion.Identity;
    private bool initialized;

    public float defaultZoom => mRadius;

    /// <summary>
    /// Without a camera, the cached position stays as it was, and only the focus and the radius
    /// measured from it change.
    /// </summary>
    public virtual void SetFixedPosition(Camera? inCamera, Vector3 inLookAtPoint)
    {
        initialized = true;
        mCachedFocus = inLookAtPoint;
        if (inCamera != null)
        {
            mCachedPosition = inCamera.Node.Transform.Position;
            mCachedRotation = inCamera.Node.Transform.Rotation;
            mFov = inCamera.FieldOfView;
        }
        mRadius = Vector3.Distance(mCachedPosition, inLookAtPoint);
        if (inCamera != null) ResetOrientation();
    }

    /// <summary>
    /// Leaves zoom and speeds alone. Theta is measured from the Z axis towards the X axis, which
    /// matches the sine and cosine in MoveCamera: an offset of (10, 0, 0) gives a quarter turn, and
    /// so x = 1, z = 0.
    /// </summary>
    public void ResetOrientation()
    {
        mRotation = mCachedRotation;
        mPosition = mCachedPosition;
        mCurrentPhiAdditionDegrees = 0;
        var from = mCachedPosition - mCachedFocus;
        mCurrentTheta = MathF.Atan2(from.X, from.Z);
        UpdateCachedPitch();
    }

    protected void UpdateCachedPitch()
    {
        var from = mCachedPosition - mCachedFocus;
        mCachedPhi = MathF.Atan2(from.Y, new Vector2(from.X, from.Z).Length());
    }

    protected override void OnFrame()
    {
        const float minOrbitRadiansPerSecond = 3e-3f;
        if (DragInput != default) OnDragging(DragInput);
        if (ZoomInput != 0) OnPinch(ZoomInput);
        if (IsSessionActive) return;
        var previousIdleSeconds = mTimeSinceUserInput;
        // After a drag, waiting starts only when the orbit has nearly stopped. Once the wait is
        // over, time must count on regardless, because the automatic turn is itself faster than
        // this limit.
        if (previousIdleSeconds > timeToWaitBeforeAutoScroll || MathF.Abs(mOrbitSpeed) < minOrbitRadiansPerSecond)
            mTimeSinceUserInput += Clock.Delta;
        // Sets the speed anew in each frame, so the damping in MoveCamera can't wear it down. With
        // the defaults, 4 idle seconds give (4 - 3) / 2 = half speed, 0.015 radians per second.
        if (previousIdleSeconds > timeToWaitBeforeAutoScroll)
            mOrbitSpeed = autoRotationSpeed
                * Math.Clamp((mTimeSinceUserInput - timeToWaitBeforeAutoScroll) / spinUpTime, 0, 1);
    }

    public void OnDragging(Vector2 pixelsDraggedThisFrame)
    {
        mTimeSinceUserInput = 0;
        mPitchSpeed = GetPitchSpeedForPointerDrag(pixelsDraggedThisFrame, mPitchSpeedModifier);
        mOrbitSpeed = GetOrbitSpeedForPointerDrag(pixelsDraggedThisFrame, mOrbitSpeedModifier);
    }

    public void OnPinch(float pixelsPinchedThisFrame)
    {
        // MoveCamera divides by the radius again, so a pinch has the same effect on the zoom
        // factor at any circuit size.
        mZoomSpeed += pixelsPinchedThisFrame * zoomSpeedModifier * mRadius * 1e-4f;
        // A negative pinch zooms in. The exact comparison works because Math.Clamp returns minZoom
        // itself at the limit.
        if (pixelsPinchedThisFrame < 0 && mCurrentZoomScaling == minZoom)
            App.instance.sessionCameraManager.TrySetBehaviour(SessionCameraController.Behaviour.CarLock);
    }

    public override void MoveCamera()
    {
        if (!initialized) return;
        var delta = Clock.CappedDelta;
        if (maxZoom != minZoom && mRadius > 0)
            mCurrentZoomScaling += mZoomSpeed * delta / (mRadius * (maxZoom - minZoom));
        mCurrentTheta += mOrbitSpeed * Clock.Delta;
        mCurrentPhiAdditionDegrees += mPitchSpeed * Clock.Delta;
        // At 0.02 seconds per frame, orbit and zoom keep 94 % of their speed and pitch keeps 80 %.
        // A delta above 0.1 would make the pitch factor negative and reverse the movement, hence
        // the capped delta.
        mOrbitSpeed *= 1 - 3 * delta;
        mZoomSpeed *= 1 - 3 * delta;
        mPitchSpeed *= 1 - 10 * delta;

        mCurrentZoomScaling = Math.Clamp(mCurrentZoomScaling, minZoom, maxZoom);
        mCurrentPhiAdditionDegrees = Math.Clamp(mCurrentPhiAdditionDegrees, minPhi, maxPhi);
        // Sine and cosine of the pitch split the radius into height and ground distance, so the
        // camera stays on a sphere round the focus while it turns.
        var (up, horizontalShare) = MathF.SinCos(mCachedPhi + mCurrentPhiAdditionDegrees * MathF.PI / 180);
        var (x, z) = MathF.SinCos(mCurrentTheta);
        mPosition = mCachedFocus + new Vector3(x * horizontalShare, up, z * horizontalShare)
            * (mRadius * mCurrentZoomScaling);
        mRotation = Angles.GetLookRotation(mCachedFocus - mPosition);
    }

    public override void OnActiveBehaviour()
    {
        autoCameraRotation = false;
        mCurrentZoomScaling = IsSessionActive ? minZoom : 1;
        // Counts as having waited long enough, so outside a session the camera turns at full speed
        // at once.
        mTimeSinceUserInput = float.MaxValue;
        if (Game.IsActive() && Game.instance.stateManager.currentState?.GetType() == typeof(MultiplayerPreRaceState))
            ResetOrientation();
        MoveCamera();
    }
}

/// <summary>
/// Shows the whole track from above. The player can zoom out a little from the first
/// view. If he zooms in beyond the first view, the camera returns to the followed car.
/// </summary>
public sealed class StaticCameraBehaviour : DioramaCameraBehaviour
{
    /// <summary>
    /// The first view is already at minZoom, so the first pinch inwards asks for the car camera.
    /// </summary>
    public StaticCameraBehaviour() => (minZoom, maxZoom) = (1, 1.2f);

    public float theta => mCurrentTheta;

    private CarLockCameraBehaviour CarLock =>
        (CarLockCameraBehaviour)mCameraController.GetBehaviour(SessionCameraController.Behaviour.CarLock);

    public override void SetFixedPosition(Camera? inCamera, Vector3 inLookAtPoint)
    {
        // Must come first, because it sets the radius and field of view used below.
        base.SetFixedPosition(inCamera, inLookAtPoint);
        lensShift = inCamera?.Shift ?? default;

        // The camera that follows a car can zoom out until it shows the whole track, too. The two cameras
        // have different fields of view, so calculate the distance that the following camera needs for this.
        const float halfFovOfFollowingCamera = 24;
        // Half the visible height is distance times the tangent of half the field of view. A
        // radius of 1000 at 20 degrees gives 1000 * 0.176 / 0.445, about 396. mFov is the full
        // angle, hence 360 instead of 180.
        CarLock.SetMaxZoom(mRadius * MathF.Tan(mFov * MathF.PI / 360)
            / MathF.Tan(halfFovOfFollowingCamera * MathF.PI / 180));
    }

    public override void OnActiveBehaviour()
    {
        autoCameraRotation = false;
        mTimeSinceUserInput = float.MaxValue;
        ResetOrientation();
        mCurrentZoomScaling = minZoom;
        MoveCamera();
    }
}

/// <summary>Flies behind the followed car along the racing line.</summary>
public sealed class HelicopterCameraBehaviour : CameraBehaviour
{
    public float distanceToFollow = 300, height = 200;

    private List<PathData.Gate> trackGates = [];

    public override void Reset() => trackGates = Game.instance.sessionManager.circuit?.GetTrackPath().data.gates ?? [];

    public override void OnActiveBehaviour()
    {
        // The controller turns the camera towards the followed car, so only a position is computed
        // here.
        autoCameraRotation = true;
        MoveCamera();
    }

    public override void MoveCamera()
    {
        var position = GetTargetPosition();
        // Stays above the middle of the track when there is no car or no gate.
        mPosition = mCameraController.worldOrigin with { Y = height };
        if (mCameraController.vehicle == null || trackGates.Count == 0) return;

        var index = 0;
        for (var i = 1; i < trackGates.Count; i++)
            if (Vector3.DistanceSquared(trackGates[i].position, position)
                < Vector3.DistanceSquared(trackGates[index].position, position))
                index = i;
        // Walks back gate by gate and interpolates in the last section. With gates 120 apart, 300
        // ends halfway through the third: (300 - 240) / 120 = 0.5.
        for (var distance = 0f; distance < distanceToFollow;)
        {
            var from = index;
            // Adding Count - 1 steps back without a negative index, from gate 0 to the last one.
            index = (index + trackGates.Count - 1) % trackGates.Count;
            Vector3 ahead = trackGates[from].position, behind = trackGates[index].position;
            // The minimum length avoids a division by zero and lets the loop end even if gates
            // coincide.
            var length = Math.Max(Vector3.Distance(ahead, behind), 0.1f);
            mPosition = Vector3.Lerp(ahead, behind, Math.Clamp((distanceToFollow - distance) / length, 0, 1)) with
            {
                Y = height
            };
            distance += length;
        }
    }
}

/// <summary>Turns slowly round the circuit while the cars qualify.</summary>
public sealed class QualifyCameraBehaviour : CameraBehaviour
{
    /// <summary>How fast the camera turns, in degrees per second.</summary>
    public float rotationSpeed = 0.1f;

    /// <summary>
    /// In degrees. It is kept when the view is left, so the turn resumes where it stopped.
    /// </summary>
    private float mAngle;

    public override void OnActiveBehaviour()
    {
        autoCameraRotation = false;
        lensShift = CircuitCameraSettings.TrackCentreInQualifyingView;
        MoveCamera();
    }

    public override void MoveCamera()
    {
        if (mCameraController.currentSettings is not { } settings) return;
        mAngle += rotationSpeed * Clock.Delta;
        var centre = settings.GetWorldOriginDiorammaCameraPosition();
        // The same turn is applied to the offset and to the rotation, so the centre keeps its
        // place in the image. At 0.1 degrees per second, a full circle takes an hour.
        var rotation = Quaternion.CreateFromAxisAngle(Vector3.UnitY, mAngle * MathF.PI / 180);
        mPosition = centre + Vector3.Transform(settings.qualifyCameraPosition.Transform.Position - centre, rotation);
        mRotation = rotation * settings.qualifyCameraPosition.Transform.Rotation;
    }
}

/// <summary>The flight round the circuit before a race.</summary>
public sealed class ROICameraBehaviour : CameraBehaviour
{
    public override void OnActiveBehaviour()
    {
        autoCameraRotation = false;
        mFov = 50;
        MoveCamera();
    }

    public override void MoveCamera()
    {
        // Without settings or an animated position, the previous pose stays.
        if (mCameraController.currentSettings?.GetAnimatedCameraPosition() is { } from)
        {
            mPosition = from.Position;
            mRotation = from.Rotation;
        }
    }
}
