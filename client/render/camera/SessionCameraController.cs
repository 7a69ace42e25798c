using System.Numerics;

/// <summary>
/// Moves the race camera. The active <see cref="CameraBehaviour"/> decides
/// where the camera should be; this class moves it there smoothly.
/// </summary>
public sealed class SessionCameraController : Component
{
    public enum Behaviour { Helicopter, CarLock, Diorama, TrackTour, Static, Qualify, Count }

    /// <summary>The purpose for which a page switches the camera on.</summary>
    public enum Usage { TrackTour, TrackOverview, Race, Qualify, QualifyResults }

    /// <summary>How much larger cars are drawn when the camera is far away, so that they stay visible.</summary>
    public struct CarScalingParameters
    {
        public float minScale, maxScale, minZoomToScale, maxZoomToScale;
    }

    private Behaviour mBehaviour = Behaviour.Count, mPreviousBehaviour = Behaviour.Count;

    /// <summary>
    /// How strongly the image is blurred far above and below the car. Only used at the best graphics quality.
    /// </summary>
    private const float tiltShift = 0.006f;

    private Node? mTarget, mPreviousTarget;
    private Camera mCamera = null!;
    private CameraBehaviour[] mCameraBehaviour = [];
    private Vehicle? mVehicle;
    private float mTransitionTimer, mTransitionDuration;
    private bool mIsTransitioning, mIsCameraOff;
    private Vector3 mWorldOriginStatic;
    private float mCameraDampening = 1;
    private CircuitCameraSettings? mCurrentSettings;
    private Node? mTargetInPreviousFrame;
    private Vector3 mTargetPositionInPreviousFrame;
    private CarScalingParameters mCarScalingParameters = new()
        { minScale = 1, maxScale = 1.5f, minZoomToScale = 500, maxZoomToScale = 1000 };

    public static SessionCameraController instance => App.instance.sessionCameraManager.cameraController;

    public Behaviour type => mBehaviour;
    public Behaviour previousType => mPreviousBehaviour;
    public Vehicle? vehicle => mVehicle;
    public Node? target => mTarget.IsAlive() ? mTarget : null;

    /// <summary>
    /// The position that cameras follow. It is the position of the followed car, but it moves to the
    /// side more slowly than the car, so that the view stays calm. Without a car, it is the middle of the track.
    /// </summary>
    public Vector3 targetPosition =>
        target is { } followedCar
            ? followedCar.Transform.Position - (mVehicle?.visualVehicle?.motionSmoother.swerveOffset ?? default)
            : mWorldOriginStatic;
    public Node? previousTarget => mPreviousTarget;
    public bool isTransitioning => mIsTransitioning;
    public Vector3 worldOrigin => mWorldOriginStatic;
    public CircuitCameraSettings? currentSettings => mCurrentSettings;
    public Camera GetCamera() => mCamera;
    public CarScalingParameters GetCarScalingParameters() => mCarScalingParameters;

    public bool isInputEnabled
    {
        get => mBehaviour == Behaviour.Count || mCameraBehaviour[(int)mBehaviour].isInputEnabled;
        set => Array.ForEach(mCameraBehaviour, behaviour => behaviour.isInputEnabled = value);
    }

    public static SessionCameraController Create(Node? parent)
    {
        var node = new Node("RaceCamera", parent);
        node.Add<Camera>().FieldOfView = 48;
        node.Add<HelicopterCameraBehaviour>();
        node.Add<CarLockCameraBehaviour>();
        node.Add<DioramaCameraBehaviour>();
        node.Add<ROICameraBehaviour>();
        node.Add<StaticCameraBehaviour>();
        node.Add<QualifyCameraBehaviour>();
        return node.Add<SessionCameraController>();
    }

    public void Init()
    {
        mCamera = Get<Camera>()!;
        mBehaviour = mPreviousBehaviour = Behaviour.Count;
        mCameraBehaviour =
        [
            Get<HelicopterCameraBehaviour>()!, Get<CarLockCameraBehaviour>()!,
            Node.Components.OfType<DioramaCameraBehaviour>().First(behaviour => behaviour is not StaticCameraBehaviour),
            Get<ROICameraBehaviour>()!, Get<StaticCameraBehaviour>()!, Get<QualifyCameraBehaviour>()!,
        ];
        foreach (var behaviour in mCameraBehaviour) behaviour.Setup(this);
    }

    // ---- Switching on and off, and changing the view ----

    public void SetEnabled(bool inEnable, Usage inUsage)
    {
        if (!inEnable)
            DisableAllBehaviours();
        else
        {
            // When the player returns to the race, show the whole track again if he was watching it before.
            var (next, duration) = inUsage switch
            {
                Usage.TrackOverview => (Behaviour.Diorama, 0f),
                Usage.Race => (mPreviousBehaviour == Behaviour.Static ? Behaviour.Static : Behaviour.CarLock, 0),
                Usage.Qualify => (Behaviour.Qualify, 0),
                Usage.QualifyResults => (Behaviour.Diorama, 2),
                _ => (Behaviour.TrackTour, 0),
            };
            SetBehaviour(next, duration > 0, duration);
        }
        mCamera.Enabled = inEnable;
        Node.SetActive(inEnable);
    }

    public void SetBehaviour(Behaviour inType, bool inTransition, float inDuration)
    {
        if (inType == mBehaviour) return;
        mPreviousBehaviour = mBehaviour;
        mBehaviour = inType;
        for (var i = 0; i < mCameraBehaviour.Length; i++)
        {
            var behaviour = mCameraBehaviour[i];
            behaviour.Enabled = i == (int)inType || i == (int)mPreviousBehaviour;
            behaviour.isActiveBehaviour = i == (int)inType;
            if (behaviour.isActiveBehaviour) behaviour.OnActiveBehaviour();
        }
        mCamera.TiltShiftStrength =
            inType != Behaviour.Static && GraphicsQualitySettings.GetCurrentSetting() == QualityLevel.VeryHigh
                ? tiltShift
                : 0;
        mCameraDampening = 1;
        if (inTransition) SetTransitioning(inDuration);
        if (mPreviousBehaviour == Behaviour.Count) return;
        mCameraBehaviour[(int)mPreviousBehaviour].OnDeactiveBehaviour();
        mCameraBehaviour[(int)mPreviousBehaviour].Enabled = false;
    }

    public void DisableAllBehaviours()
    {
        foreach (var behaviour in mCameraBehaviour)
        {
            behaviour.OnDeactiveBehaviour();
            (behaviour.Enabled, behaviour.isActiveBehaviour) = (false, false);
        }
        if (mBehaviour != Behaviour.Count) mPreviousBehaviour = mBehaviour;
        mBehaviour = Behaviour.Count;
    }

    public void SetTransitioning(float inDuration)
    {
        mTransitionTimer = 0;
        mIsTransitioning = true;
        mTransitionDuration = inDuration;
    }

    public CameraBehaviour GetBehaviour(Behaviour inType) => mCameraBehaviour[(int)inType];

    // ---- Targets ----

    public void SetTarget(Node? inObject, bool inTransition)
    {
        const float transition = 1.5f;
        mPreviousTarget = mTarget;
        mTarget = inObject;
        mVehicle = null;
        mCameraDampening = 1;
        if (!inTransition) return;
        if (mBehaviour is Behaviour.Helicopter or Behaviour.CarLock && target != null) ShortenFlightToDistantTarget();
        SetTransitioning(transition);
    }

    /// <summary>
    /// When the camera has to fly to a distant car, lets the flight begin
    /// close to that car, because there is nothing to see on the way.
    /// </summary>
    private void ShortenFlightToDistantTarget()
    {
        const float maxShortFlightLength = 350, maxNearbyCarDistance = 25, back = 90, height = 26, ahead = 0.5f;
        var cameraPosition = Node.Transform.Position;
        var to = target!.Transform.Position;
        var offset = new Vector3(cameraPosition.X - to.X, 0, cameraPosition.Z - to.Z);
        var length = offset.Length();

        // If the camera can fly straight to the car, let it fly the whole way. It can if it is already beside the
        // car, or if the car is near by, in front of the camera, and drives away from it. Otherwise, let the flight
        // begin close to the car: it would be too long, or the camera would have to turn round on its way.
        bool IsFacingFromCameraToCar(Transform of) => Vector3.Dot(of.Forward, -offset) > ahead * length;
        if (length < maxNearbyCarDistance || (length < maxShortFlightLength && IsFacingFromCameraToCar(Node.Transform)
            && IsFacingFromCameraToCar(target.Transform)))
            return;
        // Begin on the side of the car where the camera will stay. Otherwise it would turn round above the car.
        var from = mBehaviour == Behaviour.CarLock
            ? ((CarLockCameraBehaviour)mCameraBehaviour[(int)mBehaviour]).MoveCameraBehindCar()
            : Vector3.Normalize(offset);
        Node.Transform.Position = to + from * back + new Vector3(0, height, 0);
        Node.Transform.LookAt(to);
    }

    public void SetTarget(Vehicle inVehicle, bool inTransition)
    {
        SetTarget(inVehicle.visualVehicle?.Node, inTransition);
        mVehicle = inVehicle;
    }

    public void ResetTargets()
    {
        if (mCameraBehaviour.Length > 0) ((CarLockCameraBehaviour)GetBehaviour(Behaviour.CarLock)).ResetOrientation();
        ClearReferences();
        mIsTransitioning = false;
    }

    public void ClearReferences()
    {
        mVehicle = null;
        mTarget = null;
        mPreviousTarget = null;
        mTargetInPreviousFrame = null;
        mCurrentSettings = null;
        foreach (var behaviour in mCameraBehaviour) behaviour.ClearReferences();
    }

    // ---- The race ----

    public void OnCircuitSceneLoaded()
    {
        LoadCameraSettingsFromScene();
        foreach (var behaviour in mCameraBehaviour) behaviour.Reset();
    }

    /// <summary>Loads the camera settings from the circuit's scene.</summary>
    public void LoadCameraSettingsFromScene()
    {
        var session = Game.instance.sessionManager;
        if (session.circuit is not { } circuit) return;
        ApplySettings(circuit.Node.GetOrAdd<CircuitCameraSettings>(),
            session.mEventDetails?.circuit.Layout ?? circuit.trackLayout, circuit.Node.Name);
        Game.instance.vehicleManager.GetVisualVehicleManager?.OnCameraSettingsLoaded();
    }

    public void ApplySettings(CircuitCameraSettings settings, int layout, string circuit)
    {
        mCurrentSettings = settings;
        mWorldOriginStatic = settings.GetWorldOriginStaticCameraPosition(layout);
        settings.GetCarScalingParameters(out mCarScalingParameters);
        if (settings.GetStaticCamera(layout) is { } whole)
            ((StaticCameraBehaviour)GetBehaviour(Behaviour.Static)).SetFixedPosition(whole, mWorldOriginStatic);
        else
            Debug.LogError($"NO STATIC CAMERA ON TRACK {circuit}, LAYOUT {layout}");
        if (settings.GetDioramaCamera() is { } overviewCamera)
            ((DioramaCameraBehaviour)GetBehaviour(Behaviour.Diorama)).SetFixedPosition(overviewCamera,
                settings.GetWorldOriginDiorammaCameraPosition());
        else
            Debug.LogError($"NO DIORAMMA CAMERA ON TRACK {circuit}, LAYOUT {layout}");
        ((CarLockCameraBehaviour)GetBehaviour(Behaviour.CarLock)).ResetOrientation();
    }

    public void OnRaceSpeedChanged(GameTimer.Speed inSpeed)
    {
        if (Game.instance.sessionManager.flag == SessionManager.Flag.None) return;
        foreach (var behaviour in mCameraBehaviour) behaviour.OnRaceSpeedChanged((int)inSpeed);
    }

    public void OnSessionEnd()
    {
        ResetTargets();
        DisableAllBehaviours();
    }

    // ---- Each frame ----

    protected override void OnLateFrame()
    {
        var wasCameraOff = mIsCameraOff;
        mIsCameraOff = !mCamera.Enabled || mBehaviour == Behaviour.Count;
        if (mIsCameraOff) return;
        var behaviour = mCameraBehaviour[(int)mBehaviour];
        behaviour.MoveCamera();
        var transform = Node.Transform;
        var focusPoint = behaviour.lookAtPoint ?? targetPosition;
        var position = behaviour.position;
        var fov = CameraBehaviour.FitFieldOfViewToWindow(behaviour.fov, mCamera);
        var imageShift = behaviour.lensShift;
        var rotation = behaviour.autoCameraRotation && focusPoint != position
            ? Angles.GetLookRotation(focusPoint - position)
            : behaviour.rotation;
        var from = transform.Position + GetFollowedCarMovement();
        // If the camera was off, it starts at its new position without a flight,
        // because the followed car may have driven on meanwhile, or may be another one.
        if (wasCameraOff)
        {
            mIsTransitioning = false;
            from = position;
            transform.Rotation = rotation;
        }

        if (mIsTransitioning)
        {
            var previousProgress = mTransitionTimer / mTransitionDuration;
            mTransitionTimer += Clock.CappedDelta;
            var t = mTransitionDuration > 0 ? Math.Min(mTransitionTimer / mTransitionDuration, 1) : 1;
            mIsTransitioning = t < 1;
            var interpolationFactor = GetShareOfRemainingMovement(EaseInOut(previousProgress), EaseInOut(t));
            var rotationInterpolationFactor = GetShareOfRemainingMovement(previousProgress, t);
            var extraHeight = IsFollowingCar && mIsTransitioning
                ? GetFlightHeight(from, position) * interpolationFactor
                : 0;
            position = MoveTowards(from, position, focusPoint, interpolationFactor) + new Vector3(0, extraHeight, 0);
            if (IsLookingAtCar) rotation = TurnTowardsTarget(position, focusPoint, rotation);
            // Turn towards the car during the whole flight, not only at its end, because the car keeps moving.
            rotation = Quaternion.Slerp(transform.Rotation, rotation,
                Math.Max(rotationInterpolationFactor, CameraBehaviour.GetSmoothingFactor(0.45f * t)));
            fov = float.Lerp(mCamera.FieldOfView, fov, interpolationFactor);
            imageShift = Vector2.Lerp(mCamera.Shift, imageShift, interpolationFactor);
        }
        else
        {
            if (mVehicle != null) UpdateDampening();
            if (IsFollowingCar)
            {
                var interpolationFactor = CameraBehaviour.GetSmoothingFactor(Math.Clamp(mCameraDampening, 0, 1));
                rotation = Quaternion.Slerp(transform.Rotation, rotation, interpolationFactor);
                position = Vector3.Lerp(from, position, interpolationFactor);
            }
        }
        mCamera.FieldOfView = fov;
        mCamera.Shift = imageShift;
        transform.Rotation = rotation;
        transform.Position = position;

        var distance = Vector3.Distance(position, focusPoint);
        // If the camera is low over the road, also draw the road right
        // in front of the camera, even if the followed car is far away.
        mCamera.NearDistance = Math.Max(0.3f, Math.Min(distance * 0.03f, position.Y * 0.5f));
        mCamera.FocusPoint = focusPoint;
    }

    private static float EaseInOut(float t) => t < 0.5f ? 2 * t * t : 1 - 2 * (1 - t) * (1 - t);

    /// <summary>
    /// The share of the remaining way that is covered in this frame,
    /// so that the whole way takes equally long at any frame rate.
    /// </summary>
    private static float GetShareOfRemainingMovement(float previousProgress, float now) =>
        now < 1 ? (now - previousProgress) / (1 - previousProgress) : 1;

    /// <summary>
    /// Moves the camera so that the flight looks even: near a car, one
    /// metre changes the image as much as a hundred metres do high above the track.
    /// </summary>
    private static Vector3 MoveTowards(Vector3 from, Vector3 to, Vector3 focusPoint, float share)
    {
        var (start, end) = (from - focusPoint, to - focusPoint);
        var startDistance = start.Length();
        var endDistance = end.Length();
        if (startDistance < 1 || endDistance < 1 || Vector3.Dot(start, end) < 0) return Vector3.Lerp(from, to, share);
        return focusPoint + Vector3.Normalize(Vector3.Lerp(start / startDistance, end / endDistance, share))
            * (startDistance * MathF.Pow(endDistance / startDistance, share));
    }

    private bool IsLookingAtCar => target != null && mCameraBehaviour[(int)mBehaviour].lookAtPoint == null;
    private bool IsFollowingCar => IsLookingAtCar && mBehaviour is (Behaviour.Helicopter or Behaviour.CarLock);

    /// <summary>
    /// How far the followed car has moved since the last frame. The camera moves along by
    /// the same distance, and only its position relative to the car is smoothed: races
    /// run faster than in real life, so a camera that followed slowly would lose its car.
    /// </summary>
    private Vector3 GetFollowedCarMovement()
    {
        var offset = (IsFollowingCar || (mIsTransitioning && IsLookingAtCar)) && target == mTargetInPreviousFrame
            ? targetPosition - mTargetPositionInPreviousFrame
            : default;
        // Remember the car's position even while the camera looks at
        // something else. Then it can follow the car at once afterwards.
        mTargetInPreviousFrame = target;
        mTargetPositionInPreviousFrame = targetPosition;
        return offset;
    }

    /// <summary>How many metres the camera rises on its way to a distant car, to fly over what is in between.</summary>
    private static float GetFlightHeight(Vector3 from, Vector3 to)
    {
        const float maxDistanceWithoutClimb = 40, slope = 0.3f, maxHeight = 170;
        var distance = Vector2.Distance(new(from.X, from.Z), new(to.X, to.Z));
        return Math.Clamp((distance - maxDistanceWithoutClimb) * slope, 0, maxHeight);
    }

    /// <summary>
    /// Turns the camera to the car that it flies to, so that the car is in view before the camera has arrived.
    /// </summary>
    private Quaternion TurnTowardsTarget(Vector3 position, Vector3 focusPoint, Quaternion finalRotation)
    {
        const float maxNearbyCarDistance = 40;
        var remainingDistance = Vector3.Distance(position, mCameraBehaviour[(int)mBehaviour].position);
        var distance = Vector3.Distance(position, focusPoint);
        var share = Math.Clamp(remainingDistance / Math.Max(1, distance), 0, 1);
        if (focusPoint == position) return finalRotation;
        // Don't turn round for a car that is already beside the camera.
        if (IsFollowingCar && distance < maxNearbyCarDistance)
            share *= Math.Clamp(
                2 * Vector3.Dot(Vector3.Transform(Vector3.UnitZ, finalRotation),
                    Vector3.Normalize(focusPoint - position)), 0, 1);
        return Quaternion.Slerp(finalRotation, Angles.GetLookRotation(focusPoint - position), share);
    }

    /// <summary>
    /// Lets the camera lag behind the followed car in corners, and slowly catch up with it on the straights.
    /// </summary>
    private void UpdateDampening()
    {
        const float minOrbitRadiansPerSecond = 3e-4f, minDampening = 0.1f;
        if (mBehaviour == Behaviour.CarLock
            && MathF.Abs(((CarLockCameraBehaviour)mCameraBehaviour[(int)mBehaviour]).orbitSpeed)
            > minOrbitRadiansPerSecond)
            mCameraDampening = 1;
        else if (mVehicle!.pathController.IsInCorner()
            || mVehicle.pathController.currentPathType != PathController.PathType.Track)
            mCameraDampening = float.Lerp(mCameraDampening, minDampening, CameraBehaviour.GetSmoothingFactor(0.02f));
        else
            mCameraDampening = float.Lerp(mCameraDampening, 1, CameraBehaviour.GetSmoothingFactor(0.005f));
    }
}
