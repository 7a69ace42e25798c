using System.Numerics;

/// <summary>Circles the followed car, as near and as steep as the player likes.</summary>
public sealed class CarLockCameraBehaviour : CameraBehaviour
{
    /// <summary>
    /// Where the car is shown while a driver's panel is open, so that the panel
    /// doesn't cover it: Down for the first driver's panel, Up for the second's.
    /// </summary>
    public enum LookBias { Up, Down, None }

    internal const float usualFov = 48;
    private const float startingZoomNormalized = 0, iconsFrom = 0.25f, HoldSeconds = 4;

    // Low enough that horizon, stands and sky come into view near the car.
    public float minPitchAtMinZoom = 9, maxPitchAtMinZoom = 60, minPitchAtMaxZoom = 80, maxPitchAtMaxZoom = 90;

    /// <summary>
    /// The shortest distance to the car in metres, indexed by the speed at which the race runs.
    /// At higher speeds, more road has to be in view.
    /// </summary>
    public float[] minZoom = [10.5f, 12.5f, 18, 10.5f];
    public float maxZoomNormalized = 0.9f;
    public bool useIcons;

    private readonly float mOrbitSpeedModifier = 0.5f, mPitchSpeedModifier = 0.2f, mZoomSpeedModifier = 10;
    private float mOrbitSpeed, mPitchSpeed, mZoomSpeed, mCurrentZoom, mCurrentAngle, mCurrentPitch, mRaise, mTurnPace, mRisePace, zoomMaxLimit = 500;
    private int mCurrentSpeed;

    /// <summary>Whether buildings hide the car or soon will; also set in the pits.</summary>
    private bool mIsViewBlocked;

    /// <summary>Until this time, the view isn't turned away from buildings automatically, because the player has just moved it.</summary>
    private double mHeldUntil;

    /// <summary>
    /// Turns the view to the nearest fight between cars, until the player chooses
    /// an angle himself. That angle is kept as long as he follows this car.
    /// </summary>
    private readonly NearestFight mNearestFight = new();
    private Node? mFollowed;
    private bool mIsHandled;
    private LookBias mCurrentLookBias = LookBias.None, mPreviousLookBias = LookBias.None;

    private readonly OpeningShot mOpening = new();
    private FinishShot mFinish = new();

    public CarLockCameraBehaviour() => shift = ShiftFor(LookBias.None);

    public float theta => mCurrentAngle;
    public float orbitSpeed => mOrbitSpeed;
    public float GetMinZoom() => minZoom[Math.Clamp(mCurrentSpeed, 0, minZoom.Length - 1)];
    public float GetMaxZoom() => maxZoomNormalized * zoomMaxLimit;
    public void SetMaxZoom(float inLimit) => zoomMaxLimit = inLimit;
    public float GetMinPitch() => float.Lerp(minPitchAtMinZoom, minPitchAtMaxZoom, GetNormalizedZoom());
    public float GetMaxPitch() => float.Lerp(maxPitchAtMinZoom, maxPitchAtMaxZoom, GetNormalizedZoom());

    public float GetNormalizedZoom() => Normalize(mCurrentZoom);

    private float Normalize(float distance)
    {
        var range = GetMaxZoom() - GetMinZoom();
        return range == 0 ? 1 : Math.Clamp((distance - GetMinZoom()) / range, 0, 1);
    }

    /// <summary>Whether cars are too small to be seen from this distance, so that icons take their place.</summary>
    public bool UsesIcons(float distance) => Normalize(distance) > iconsFrom;

    protected override void OnFrame()
    {
        useIcons = UsesIcons(mCurrentZoom);
        if (Drag != default) OnDragging(Drag);
        if (Pinch != 0) OnPinch(Pinch);
    }

    public void OnDragging(Vector2 inDrag)
    {
        if (Input.PointerOverUI) return;
        SkipShots();
        mHeldUntil = Clock.Time + HoldSeconds;
        if (mCurrentLookBias == LookBias.None) mPitchSpeed = PitchOf(inDrag, mPitchSpeedModifier);
        mOrbitSpeed = OrbitOf(inDrag, mOrbitSpeedModifier);
        if (inDrag.X != 0) (mIsHandled, mTurnPace) = (true, 0);
    }

    public void OnPinch(float inPinch)
    {
        if (mCurrentLookBias != LookBias.None) return;
        SkipShots();
        // The further away the camera is, the longer its steps, or one turn of the mouse wheel wouldn't be enough to show the whole track.
        mZoomSpeed += inPinch * mZoomSpeedModifier * mCurrentZoom * 0.0025f;
        if (inPinch > 0 && mCurrentZoom == GetMaxZoom()) App.instance.sessionCameraManager.TrySetBehaviour(SessionCameraController.Behaviour.Static);
    }

    public override void MoveCamera()
    {
        if ((mOpening.Take(mCameraController) ?? GarageShot.Take(mCameraController) ?? mFinish.Take(mCameraController)) is { } shot)
        {
            (mPosition, lookAt, mFov) = (shot.Position, shot.LookAt, shot.Fov);
            mRotation = Angles.Look(shot.LookAt - mPosition);
            return;
        }
        if (lookAt != null)
        {
            // After the shots at the start the camera follows behind the car, after others it returns to its former angle.
            var isStart = OpeningShot.Passed != null;
            if (isStart) GoBehind();
            mCameraController.SetTransitioning(isStart ? 2 : 1);
        }
        (lookAt, mFov) = (null, usualFov);
        var delta = Clock.SmoothDelta;
        // Only the player changes the stored pitch. High above the track the view is steeper, but only while the camera is there.
        if (MathF.Abs(mPitchSpeed) > 0.1f) mCurrentPitch = Math.Clamp(mCurrentPitch + mPitchSpeed * Clock.Delta, GetMinPitch(), GetMaxPitch());
        mCurrentZoom += mZoomSpeed * delta;
        mCurrentAngle += mOrbitSpeed * Clock.Delta;
        Turn(delta);
        mOrbitSpeed *= 1 - 3 * delta;
        mPitchSpeed *= 1 - 10 * delta;
        mZoomSpeed *= 1 - 3 * delta;
        CalculateCameraPosition();
    }

    public override void ClearReferences()
    {
        // Forgets the finish and the followed car. Otherwise the next race would begin with the camera flying away from them.
        (mFinish, mFollowed, lookAt) = (new(), null, null);
        mNearestFight.Forget();
    }

    /// <summary>
    /// Turns the view to where more can be seen: to a fight, the road ahead, or
    /// the open side of buildings. It does so gently, however fast things change.
    /// </summary>
    private void Turn(float delta)
    {
        const float fastest = 1.4f, eased = 6;
        if (mCameraController.target != mFollowed)
        {
            (mFollowed, mIsHandled) = (mCameraController.target, false);
            mNearestFight.Forget();
        }
        var off = 0f;
        var (car, circuit) = (mCameraController.vehicle as RacingVehicle, Game.IsActive() ? Game.instance.sessionManager.circuit : null);
        var isFighting = !mIsHandled && IsSessionActive && !UsesIcons(mCurrentZoom) && car is { visualVehicle: not null, pathController.currentPathType: PathController.PathType.Track };
        if (!isFighting || circuit?.road == null) mNearestFight.Leave(delta);
        else off = mNearestFight.Off(mCurrentAngle, car!, circuit.road, delta);
        if (mIsViewBlocked) off = Clock.Time > mHeldUntil ? MathF.IEEERemainder(circuit!.visual!.OpenSide(GetTargetPosition()) - mCurrentAngle, MathF.Tau) : 0;
        mTurnPace = Ease(mTurnPace, off * 3, fastest, eased * delta);
        mCurrentAngle += mTurnPace * delta;
    }

    private static float Ease(float pace, float wanted, float fastest, float max) => pace + Math.Clamp(Math.Clamp(wanted, -fastest, fastest) - pace, -max, max);

    /// <summary>Turns the orbit so that the camera is behind the car, a little aside.</summary>
    /// <returns>The direction from the car to the camera.</returns>
    public Vector3 GoBehind()
    {
        var back = -mCameraController.target?.Transform.Forward ?? Vector3.UnitZ;
        mCurrentAngle = MathF.Atan2(back.X, back.Z) + 0.55f;
        var (x, z) = MathF.SinCos(mCurrentAngle);
        return new(x, 0, z);
    }

    private void SkipShots()
    {
        mOpening.Skip();
        mFinish.Skip();
    }

    private void CalculateCameraPosition()
    {
        const float overCrew = 22, highest = 55, fastest = 70, eased = 400;
        mCurrentZoom = Math.Clamp(mCurrentZoom, GetMinZoom(), Math.Max(GetMinZoom(), GetMaxZoom()));
        var pitch = Math.Clamp(mCurrentPitch, GetMinPitch(), GetMaxPitch());
        var target = GetTargetPosition();
        var (x, z) = MathF.SinCos(mCurrentAngle);
        var steepest = SightOverCars(x, z);
        mIsViewBlocked = false;
        if (pitch < highest && Game.IsActive() && Game.instance.sessionManager.circuit?.visual is { } circuit)
        {
            // The camera rises early enough to see the car over the next garages and walls, which it can reach within a few frames.
            // In the pits, it only has to see the car over the garages right beside it, and over the heads of its crew.
            var (sight, ahead) = (0f, mCameraController.target?.Transform.Forward ?? default);
            var isInPits = mCameraController.vehicle?.pathController.currentPathType is PathController.PathType.PitlaneEntry or PathController.PathType.Pitlane
                or PathController.PathType.PitboxEntry or PathController.PathType.PitboxExit;
            for (var way = 0; way <= (isInPits ? 0 : 90); way += 30) sight = Math.Max(sight, circuit.SightOver(target + ahead * way, new(x, z), mCurrentZoom));
            var wall = 0f;
            for (var way = 0; way <= 24; way += 12) wall = Math.Max(wall, circuit.SightOverWall(target + ahead * way, new(x, z), mCurrentZoom));
            steepest = Math.Max(Math.Max(steepest, isInPits ? overCrew : 0), Math.Max(sight, wall));
            mIsViewBlocked = sight > pitch || isInPits;
        }
        // The camera rises quickly, before the car is hidden, and sinks slowly.
        var rise = Math.Max(0, Math.Min(steepest, highest) - pitch) - mRaise;
        mRisePace = Ease(mRisePace, rise * (rise > 0 ? 8 : 3), fastest, eased * Clock.SmoothDelta);
        mRaise += mRisePace * Clock.SmoothDelta;
        var (up, along) = MathF.SinCos((pitch + mRaise) * MathF.PI / 180);
        mPosition = (target + new Vector3(x, 0, z) * (mCurrentZoom * along)) with { Y = mCurrentZoom * up };
        // For a camera that looks straight down, "up" is undefined. A small offset along the orbit keeps the image from turning.
        mRotation = Angles.Look(target + mNearestFight.Aside - mPosition - new Vector3(x, 0, z) * 0.01f);
    }

    /// <summary>
    /// How steeply the camera has to look down on the followed car, in degrees, to see it over the cars in between. If a car is right
    /// beside it, seeing its upper half is enough: a steeper view would hide the road ahead during every overtake.
    /// </summary>
    private float SightOverCars(float x, float z)
    {
        const float roof = 0.9f, half = 1, across = 2.2f, along = 5, highest = 30;
        if (mCameraController.vehicle?.visualVehicle is not { } followed) return 0;
        var (steepest, ahead) = (0f, followed.Node.Transform.Forward);
        // Two cars hide each other over their whole length when they are seen from the side.
        var width = float.Lerp(across, along, MathF.Abs(ahead.X * z - ahead.Z * x));
        foreach (var other in Game.instance.sessionManager.standings)
        {
            if (other.visualVehicle is not { Node.Active: true } car || car == followed) continue;
            var offset = car.shownAt - followed.shownAt;
            var (near, aside) = (offset.X * x + offset.Z * z, MathF.Abs(offset.X * z - offset.Z * x));
            if (near > half && near < mCurrentZoom && aside < width) steepest = Math.Max(steepest, MathF.Atan2(roof, near - half) * Math.Min(1, width - aside));
        }
        return Math.Min(steepest * 180 / MathF.PI, highest);
    }

    /// <summary>
    /// The shift that puts the car in the middle of the area that the standings and the drivers' panels leave free.
    /// </summary>
    private static Vector2 ShiftFor(LookBias bias) => bias switch
    {
        LookBias.Down => new(0.48f, 0.3f),
        LookBias.Up => new(-0.12f, 0.3f),
        _ => new(0.16f, -0.06f),
    };

    public void SetLookBias(LookBias inBias)
    {
        mPreviousLookBias = mCurrentLookBias;
        ChangeLookBias(inBias);
    }

    public void UndoLookBias(LookBias inBias)
    {
        if (inBias == mPreviousLookBias) mPreviousLookBias = LookBias.None;
        if (inBias == mCurrentLookBias) ChangeLookBias(mPreviousLookBias);
    }

    private void ChangeLookBias(LookBias inBias)
    {
        // The panel with the start lights closes as the cars drive off, and changes
        // nothing here: during a transition the camera would fall behind them.
        if (inBias == mCurrentLookBias) return;
        mCurrentLookBias = inBias;
        shift = ShiftFor(inBias);
        if (isActiveBehaviour) mCameraController.SetTransitioning(2);
    }

    public override void OnActiveBehaviour()
    {
        // The direction of the view from above isn't used here, because it only suits the
        // map. When the camera returns to the car, it shows it from the same side as before.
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
        var outward = GetOriginToTargetVector();
        mCurrentAngle = outward == default ? 0 : MathF.Acos(Math.Clamp(Vector3.Normalize(outward).Z, -1, 1));
    }

    public void SetupTutorialAngle() => (mCurrentZoom, mCurrentAngle) = (GetMinZoom(), 0.6148783f);
}
