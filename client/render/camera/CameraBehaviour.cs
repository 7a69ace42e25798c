using System.Numerics;

/// <summary>
/// One way of showing the race, such as from above or behind a car. Decides in each frame where the camera should be.
/// </summary>
public abstract class CameraBehaviour : Component
{
    public const float DefaultFieldOfView = 60;
    private const float defaultAspectRatio = 16 / 9f;

    public bool autoCameraRotation = true;

    protected Vector3 mPosition;
    protected Quaternion mRotation = Quaternion.Identity;
    protected float mFov = DefaultFieldOfView;
    protected SessionCameraController mCameraController = null!;

    public Vector3 position => mPosition;
    public Quaternion rotation => mRotation;
    public float fov => mFov;

    /// <summary>The point that the camera looks at instead of the followed car; null if it looks at the car.</summary>
    public Vector3? lookAtPoint { get; protected set; }

    /// <summary>How far the image is moved aside, because panels cover a part of the window.</summary>
    public Vector2 lensShift { get; protected set; }
    public bool isActiveBehaviour { get; set; }
    public bool isInputEnabled { get; set; } = true;

    public void Setup(SessionCameraController inController)
    {
        mCameraController = inController;
        Enabled = false;
    }

    public virtual void OnRaceSpeedChanged(int inSpeed) { }
    public virtual void OnActiveBehaviour() { }
    public virtual void OnDeactiveBehaviour() { }

    /// <summary>Called when another circuit has been loaded.</summary>
    public virtual void Reset() { }

    /// <summary>Called when the race is over and its cars are removed.</summary>
    public virtual void ClearReferences() { }

    /// <summary>
    /// Updates the position and direction that the camera should have. Called in each frame,
    /// right before the camera is moved there, so that the camera is never one frame late.
    /// </summary>
    public virtual void MoveCamera() { }

    public void SetPosition(Vector3 v) => mPosition = v;
    public void SetRotation(Quaternion q) => mRotation = q;
    public void SetFov(float f) => mFov = f;

    public Vector3 GetTargetPosition() => mCameraController.targetPosition;
    public Vector3 GetTargetRacingLinePosition() => GetTargetPosition();
    public Vector3 GetOriginToTargetVector() => (GetTargetPosition() - mCameraController.worldOrigin) with { Y = 0 };
    public float GetOriginToTargetVectorLength() => GetOriginToTargetVector().Length();

    public void GetRadialLengthAndHeight(
        float inRequiredPitchRadians, float inMinHorizontalDistance, float inPreferredHeight,
        out float outHorizontalDistance, out float outCameraHeight)
    {
        var slope = MathF.Tan(inRequiredPitchRadians);
        outHorizontalDistance = Math.Max(inMinHorizontalDistance, inPreferredHeight / slope);
        outCameraHeight = inMinHorizontalDistance > inPreferredHeight / slope
            ? slope * inMinHorizontalDistance
            : inPreferredHeight;
    }

    /// <summary>
    /// Adapts a vertical field of view, in degrees, to the shape of the window.
    /// A narrow window shows more above and below, instead of less at the sides.
    /// </summary>
    public static float FitFieldOfViewToWindow(float fov, Camera camera) =>
        360 / MathF.PI
        * MathF.Atan(MathF.Tan(fov * MathF.PI / 360) * Math.Max(1, defaultAspectRatio / camera.AspectRatio));

    /// <summary>
    /// The share of the remaining distance that a camera moves in this frame. It
    /// depends on the frame rate, so that the movement always takes equally long.
    /// </summary>
    public static float GetSmoothingFactor(float factorAt30Fps) =>
        1 - MathF.Pow(1 - factorAt30Fps, Clock.CappedDelta * 30);

    /// <summary>
    /// How fast a drag turns the camera, in radians per second. A drag across
    /// the whole window turns it by the same angle in windows of any size.
    /// </summary>
    protected static float GetOrbitSpeedForPointerDrag(Vector2 drag, float modifier) =>
        drag.X * modifier * 538 * MathF.Tau / (World.Current.Width * 180f) / Clock.Delta;

    protected static float GetPitchSpeedForPointerDrag(Vector2 drag, float modifier) =>
        drag.Y * modifier * -720 / World.Current.Height / Clock.Delta;

    /// <summary>
    /// How far the player zooms in this frame, by mouse wheel, two fingers or the page keys. Positive values zoom out.
    /// </summary>
    protected static float ZoomInput => -Input.PinchDistance * 0.5f + 240 * Clock.CappedDelta
        * ((Input.IsHeld(Key.PageDown) ? 1 : 0) - (Input.IsHeld(Key.PageUp) ? 1 : 0));

    /// <summary>How far the pointer was dragged in this frame. The arrow keys count as a slow drag.</summary>
    protected static Vector2 DragInput
    {
        get
        {
            const float speed = 270;
            if (Input.FocusedControl is TextInput or Slider) return Input.DragDistance;
            return Input.DragDistance + speed * Clock.Delta * new Vector2(
                (Input.IsHeld(Key.Left) ? 1 : 0) - (Input.IsHeld(Key.Right) ? 1 : 0),
                (Input.IsHeld(Key.Up) ? -1 : 0) + (Input.IsHeld(Key.Down) ? 1 : 0));
        }
    }

    protected static bool IsSessionActive => Game.IsActive() && Game.instance.sessionManager.isSessionActive;
}
