using System.Numerics;

/// <summary>Shows the followed car from the distance, direction and height that the player chooses.</summary>
public sealed class CarLockCameraBehaviour : CameraBehaviour
{
    /// <summary>
    /// Where the car is shown while a driver's panel is open, so that the panel
    /// doesn't cover it: Down for the first driver's panel, Up for the second's.
    /// </summary>
    public enum LookBias { Up, Down, None }

    internal const float defaultFov = 48;
    private const float startingZoomNormalized = 0, minZoomForCarIcons = 0.25f, ManualViewDurationSeconds = 4;

    // The limits of the angle at which the camera looks down, in degrees. Near the car, the camera
    // can be so low that the horizon, the stands and the sky come into view.
    public float minPitchAtMinZoom = 9, maxPitchAtMinZoom = 60, minPitchAtMaxZoom = 80, maxPitchAtMaxZoom = 90;

    /// <summary>
    /// The shortest distance to the car in metres, indexed by the speed at which the race runs.
    /// At higher speeds, more road has to be in view.
    /// </summary>
    public float[] minZoom = [10.5f, 12.5f, 18, 10.5f];
    public float maxZoomNormalized = 0.9f;
    public bool useIcons;

    private readonly float mOrbitSpeedModifier = 0.5f, mPitchSpeedModifier = 0.2f, mZoomSpeedModifier = 10;
    private float mOrbitSpeed,
        mPitchSpeed,
        mZoomSpeed,
        mCurrentZoom,
        mCurrentAngle,
        mCurrentPitch,
        mExtraPitchToSeeCar,
        mAutomaticTurnSpeed,
        mExtraPitchChangePerSecond,
        zoomMaxLimit = 500;
    private int mCurrentSpeed;

    /// <summary>Whether buildings hide the car, or will hide it soon. Also true while the car is in the pits.</summary>
    private bool mIsViewBlocked;

    /// <summary>
    /// Until this time, the view isn't turned away from buildings automatically, because the player has just moved it.
    /// </summary>
    private double mManualViewEndTime;

    /// <summary>
    /// Turns the view so that it shows the followed car and its nearest rival. Once the player
    /// has chosen an angle himself, that angle is kept as long as he follows this car.
    /// </summary>
    private readonly CameraAimer mCameraAimer = new();
    private Node? mFollowedCar;
    private bool mHasPlayerChosenAngle;
    private LookBias mCurrentLookBias = LookBias.None, mPreviousLookBias = LookBias.None;

    private readonly OpeningShot mOpeningShot = new();
    private FinishShot mFinishShot = new();

    public CarLockCameraBehaviour() => lensShift = GetLensShift(LookBias.None);

    public float theta => mCurrentAngle;
    public float orbitSpeed => mOrbitSpeed;
    public float GetMinZoom() => minZoom[Math.Clamp(mCurrentSpeed, 0, minZoom.Length - 1)];
    public float GetMaxZoom() => maxZoomNormalized * zoomMaxLimit;
    public void SetMaxZoom(float inMaxDistance) => zoomMaxLimit = inMaxDistance;
    public float GetMinPitch() => float.Lerp(minPitchAtMinZoom, minPitchAtMaxZoom, GetNormalizedZoom());
    public float GetMaxPitch() => float.Lerp(maxPitchAtMinZoom, maxPitchAtMaxZoom, GetNormalizedZoom());

    public float GetNormalizedZoom() => Normalize(mCurrentZoom);

    private float Normalize(float distance)
    {
        var range = GetMaxZoom() - GetMinZoom();
        return range == 0 ? 1 : Math.Clamp((distance - GetMinZoom()) / range, 0, 1);
    }

    /// <summary>Whether cars are too small to be seen from this distance, so that icons take their place.</summary>
    public bool IsTooFarToSeeCars(float distance) => Normalize(distance) > minZoomForCarIcons;

    protected override void OnFrame()
    {
        useIcons = IsTooFarToSeeCars(mCurrentZoom);
        if (DragInput != default) OnDragging(DragInput);
        if (ZoomInput != 0) OnPinch(ZoomInput);
    }

    public void OnDragging(Vector2 pixelsDraggedThisFrame)
    {
        if (Input.IsPressOnInterface) return;
        SkipOpeningAndFinishShots();
        mManualViewEndTime = Clock.Time + ManualViewDurationSeconds;
        if (mCurrentLookBias == LookBias.None)
            mPitchSpeed = GetPitchSpeedForPointerDrag(pixelsDraggedThisFrame, mPitchSpeedModifier);
        mOrbitSpeed = GetOrbitSpeedForPointerDrag(pixelsDraggedThisFrame, mOrbitSpeedModifier);
        if (pixelsDraggedThisFrame.X != 0)
        {
            mHasPlayerChosenAngle = true;
            mAutomaticTurnSpeed = 0;
        }
    }

    public void OnPinch(float pixelsPinchedThisFrame)
    {
        if (mCurrentLookBias != LookBias.None) return;
        SkipOpeningAndFinishShots();
        // Zoom faster from further away. Otherwise one turn of the
        // mouse wheel wouldn't be enough to show the whole track.
        mZoomSpeed += pixelsPinchedThisFrame * mZoomSpeedModifier * mCurrentZoom * 0.0025f;
        if (pixelsPinchedThisFrame > 0 && mCurrentZoom == GetMaxZoom())
            App.instance.sessionCameraManager.TrySetBehaviour(SessionCameraController.Behaviour.Static);
    }

    public override void MoveCamera()
    {
        if ((mOpeningShot.GetShot(mCameraController)
                ?? GarageShot.GetShot(mCameraController) ?? mFinishShot.GetShot(mCameraController)) is { } shot)
        {
            mPosition = shot.Position;
            lookAtPoint = shot.LookAtPoint;
            mFov = shot.FieldOfView;
            mRotation = Angles.GetLookRotation(shot.LookAtPoint - mPosition);
            return;
        }
        if (lookAtPoint != null)
        {
            // After the views at the start, the camera moves behind the car.
            // After other special views, it returns to its previous angle.
            var isRaceStarting = OpeningShot.ElapsedSecondsOnGrid != null;
            if (isRaceStarting) MoveCameraBehindCar();
            mCameraController.SetTransitioning(isRaceStarting ? 2 : 1);
        }
        lookAtPoint = null;
        mFov = defaultFov;
        var delta = Clock.CappedDelta;
        // Only the player changes the stored pitch. High above the track
        // the camera looks down more steeply, but this isn't stored.
        if (MathF.Abs(mPitchSpeed) > 0.1f)
            mCurrentPitch = Math.Clamp(mCurrentPitch + mPitchSpeed * Clock.Delta, GetMinPitch(), GetMaxPitch());
        mCurrentZoom += mZoomSpeed * delta;
        mCurrentAngle += mOrbitSpeed * Clock.Delta;
        TurnToBestView(delta);
        mOrbitSpeed *= 1 - 3 * delta;
        mPitchSpeed *= 1 - 10 * delta;
        mZoomSpeed *= 1 - 3 * delta;
        CalculateCameraPosition();
    }

    public override void ClearReferences()
    {
        // Forget the finish and the followed car. Otherwise the next
        // race would begin with the camera flying away from them.
        mFinishShot = new();
        mFollowedCar = null;
        lookAtPoint = null;
        mCameraAimer.Reset();
    }

    /// <summary>
    /// Turns the view smoothly to where the most can be seen: towards a rival
    /// near by, along the road, or away from buildings that hide the car.
    /// </summary>
    private void TurnToBestView(float delta)
    {
        const float maxTurnRadiansPerSecond = 1.4f, maxTurnAcceleration = 6;
        if (mCameraController.target != mFollowedCar)
        {
            mFollowedCar = mCameraController.target;
            mHasPlayerChosenAngle = false;
            mCameraAimer.Reset();
        }
        var angleToTurn = 0f;
        var car = mCameraController.vehicle as RacingVehicle;
        var circuit = Game.IsActive() ? Game.instance.sessionManager.circuit : null;
        var canShowRival = !mHasPlayerChosenAngle && IsSessionActive && !IsTooFarToSeeCars(mCurrentZoom)
            && car is { visualVehicle: not null, pathController.currentPathType: PathController.PathType.Track };
        if (!canShowRival || circuit?.road == null)
            mCameraAimer.AimAtFollowedCar(delta);
        else
            angleToTurn = mCameraAimer.Off(mCurrentAngle, car!, circuit.road, delta);
        if (mIsViewBlocked)
            angleToTurn = Clock.Time > mManualViewEndTime
                ? MathF.IEEERemainder(circuit!.visual!.GetPitCameraBearingRadians(GetTargetPosition()) - mCurrentAngle,
                    MathF.Tau)
                : 0;
        mAutomaticTurnSpeed = GetNextCameraTurnSpeed(mAutomaticTurnSpeed, angleToTurn * 3, maxTurnRadiansPerSecond,
            maxTurnAcceleration * delta);
        mCurrentAngle += mAutomaticTurnSpeed * delta;
    }

    private static float GetNextCameraTurnSpeed(float pace, float targetSpeed, float maxSpeed, float max) =>
        pace + Math.Clamp(Math.Clamp(targetSpeed, -maxSpeed, maxSpeed) - pace, -max, max);

    /// <summary>Moves the camera round the car until it is behind the car, slightly to one side.</summary>
    /// <returns>The direction from the car to the camera.</returns>
    public Vector3 MoveCameraBehindCar()
    {
        var back = -mCameraController.target?.Transform.Forward ?? Vector3.UnitZ;
        mCurrentAngle = MathF.Atan2(back.X, back.Z) + 0.55f;
        var (x, z) = MathF.SinCos(mCurrentAngle);
        return new(x, 0, z);
    }

    private void SkipOpeningAndFinishShots()
    {
        mOpeningShot.Skip();
        mFinishShot.Skip();
    }

    private void CalculateCameraPosition()
    {
        const float cameraPitchOverCrew = 22, maxPitch = 55, maxPitchDegreesPerSecond = 70, maxPitchAcceleration = 400;
        mCurrentZoom = Math.Clamp(mCurrentZoom, GetMinZoom(), Math.Max(GetMinZoom(), GetMaxZoom()));
        var pitch = Math.Clamp(mCurrentPitch, GetMinPitch(), GetMaxPitch());
        var target = GetTargetPosition();
        var (x, z) = MathF.SinCos(mCurrentAngle);
        var requiredPitch = GetPitchToSeeOverCars(x, z);
        mIsViewBlocked = false;
        if (pitch < maxPitch && Game.IsActive() && Game.instance.sessionManager.circuit?.visual is { } circuit)
        {
            // Raise the camera over garages and walls that would hide the car. Also check
            // those ahead of the car, because it reaches them within a few frames. In the
            // pits, check only the garages beside the car, and look over the crew's heads.
            var cameraPitchOverBuildings = 0f;
            var ahead = mCameraController.target?.Transform.Forward ?? default;
            var isInPits =
                mCameraController.vehicle?.pathController.currentPathType is PathController.PathType.PitlaneEntry
                    or PathController.PathType.Pitlane
                    or PathController.PathType.PitboxEntry or PathController.PathType.PitboxExit;
            for (var distanceAhead = 0; distanceAhead <= (isInPits ? 0 : 90); distanceAhead += 30)
                cameraPitchOverBuildings = Math.Max(cameraPitchOverBuildings,
                    circuit.GetPitchToSeeOverGarages(target + ahead * distanceAhead, new(x, z), mCurrentZoom));
            var cameraPitchOverWalls = 0f;
            for (var distanceAhead = 0; distanceAhead <= 24; distanceAhead += 12)
                cameraPitchOverWalls = Math.Max(cameraPitchOverWalls,
                    circuit.GetPitchToSeeOverWall(target + ahead * distanceAhead, new(x, z), mCurrentZoom));
            requiredPitch = Math.Max(Math.Max(requiredPitch, isInPits ? cameraPitchOverCrew : 0),
                Math.Max(cameraPitchOverBuildings, cameraPitchOverWalls));
            mIsViewBlocked = cameraPitchOverBuildings > pitch || isInPits;
        }
        // The camera rises quickly, before the car is hidden, and sinks slowly.
        var pitchChange = Math.Max(0, Math.Min(requiredPitch, maxPitch) - pitch) - mExtraPitchToSeeCar;
        mExtraPitchChangePerSecond = GetNextCameraTurnSpeed(mExtraPitchChangePerSecond,
            pitchChange * (pitchChange > 0 ? 8 : 3), maxPitchDegreesPerSecond,
            maxPitchAcceleration * Clock.CappedDelta);
        mExtraPitchToSeeCar += mExtraPitchChangePerSecond * Clock.CappedDelta;
        var (up, horizontalShare) = MathF.SinCos((pitch + mExtraPitchToSeeCar) * MathF.PI / 180);
        mPosition = (target + new Vector3(x, 0, z) * (mCurrentZoom * horizontalShare)) with { Y = mCurrentZoom * up };
        // For a camera that looks straight down, "up" is undefined. A
        // small offset along the orbit keeps the image from turning.
        mRotation = Angles.GetLookRotation(target + mCameraAimer.LookAtOffsetFromCar - mPosition
            - new Vector3(x, 0, z) * 0.01f);
    }

    /// <summary>
    /// How steeply the camera has to look down, in degrees, to see the followed car over the
    /// cars in between. If another car is right beside the followed one, seeing its upper
    /// half is enough. A steeper view would hide the road ahead during every overtake.
    /// </summary>
    private float GetPitchToSeeOverCars(float x, float z)
    {
        const float roofHeight = 0.9f,
            halfCarLength = 1,
            blockedViewWidthFromBehind = 2.2f,
            blockedViewWidthFromSide = 5,
            maxPitch = 30;
        if (mCameraController.vehicle?.visualVehicle is not { } followedCar) return 0;
        var requiredPitch = 0f;
        var ahead = followedCar.Node.Transform.Forward;
        // How far to the side another car can be and still hide the followed car. The
        // distance is larger in a view from the side, because cars are longer than wide.
        var width = float.Lerp(blockedViewWidthFromBehind, blockedViewWidthFromSide,
            MathF.Abs(ahead.X * z - ahead.Z * x));
        foreach (var other in Game.instance.sessionManager.standings)
        {
            if (other.visualVehicle is not { Node.Active: true } car || car == followedCar) continue;
            var offset = car.modelPosition - followedCar.modelPosition;
            var distanceToCamera = offset.X * x + offset.Z * z;
            var distanceFromViewLine = MathF.Abs(offset.X * z - offset.Z * x);
            if (distanceToCamera > halfCarLength && distanceToCamera < mCurrentZoom && distanceFromViewLine < width)
                requiredPitch = Math.Max(requiredPitch,
                    MathF.Atan2(roofHeight, distanceToCamera - halfCarLength)
                    * Math.Min(1, width - distanceFromViewLine));
        }
        return Math.Min(requiredPitch * 180 / MathF.PI, maxPitch);
    }

    /// <summary>
    /// The shift that puts the car in the middle of the area that the standings and the drivers' panels leave free.
    /// </summary>
    private static Vector2 GetLensShift(LookBias lookBias) => lookBias switch
    {
        LookBias.Down => new(0.48f, 0.3f),
        LookBias.Up => new(-0.12f, 0.3f),
        _ => new(0.16f, -0.06f),
    };

    public void SetLookBias(LookBias lookBias)
    {
        mPreviousLookBias = mCurrentLookBias;
        ShiftCarOnScreen(lookBias);
    }

    public void UndoLookBias(LookBias lookBias)
    {
        if (lookBias == mPreviousLookBias) mPreviousLookBias = LookBias.None;
        if (lookBias == mCurrentLookBias) ShiftCarOnScreen(mPreviousLookBias);
    }

    private void ShiftCarOnScreen(LookBias lookBias)
    {
        // If the car is already shown in this part of the screen, don't start a
        // camera movement. The panel with the start lights calls this method when it
        // closes, and a movement would let the camera fall behind the starting cars.
        if (lookBias == mCurrentLookBias) return;
        mCurrentLookBias = lookBias;
        lensShift = GetLensShift(lookBias);
        if (isActiveBehaviour) mCameraController.SetTransitioning(2);
    }

    public override void OnActiveBehaviour()
    {
        // The camera returns to its previous angle to the car. It doesn't keep
        // the direction of the view from above, which only suits the map.
        mZoomSpeed = 0;
        autoCameraRotation = false;
        MoveCamera();
    }

    public override void OnRaceSpeedChanged(int inSpeed)
    {
        mCurrentSpeed = inSpeed;
        if (mCurrentZoom < GetMinZoom()) mCameraController.SetTransitioning(1);
        CalculateCameraPosition();
    }

    public void ResetOrientation()
    {
        mCurrentZoom = float.Lerp(GetMinZoom(), GetMaxZoom(), startingZoomNormalized);
        mCurrentPitch = float.Lerp(GetMinPitch(), GetMaxPitch(), 0.06f);
        var offsetFromCircuitCentre = GetOriginToTargetVector();
        mCurrentAngle = offsetFromCircuitCentre == default
            ? 0
            : MathF.Acos(Math.Clamp(Vector3.Normalize(offsetFromCircuitCentre).Z, -1, 1));
    }

    public void SetupTutorialAngle()
    {
        mCurrentZoom = GetMinZoom();
        mCurrentAngle = 0.6148783f;
    }
}
