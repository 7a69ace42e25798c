using System.Numerics;

/// <summary>Circles the followed car, as near and as steep as the player likes.</summary>
public sealed class CarLockCameraBehaviour : CameraBehaviour
{
    /// <summary>Holds the car clear of the first (down) or the second driver's panel (up) while one is open.</summary>
    public enum LookBias { Up, Down, None }

    private const float startingZoomNormalized = 0, iconsFrom = 0.25f, HoldSeconds = 4, usualFov = 48;

    // Low enough that horizon, stands and sky come into view near the car.
    public float minPitchAtMinZoom = 9, maxPitchAtMinZoom = 60, minPitchAtMaxZoom = 80, maxPitchAtMaxZoom = 90;

    /// <summary>By the speed at which the race runs: the faster, the more road has to be seen.</summary>
    public float[] minZoom = [10.5f, 12.5f, 18, 10.5f];
    public float maxZoomNormalized = 0.9f;
    public bool useIcons;

    private readonly float mOrbitSpeedModifier = 0.5f, mPitchSpeedModifier = 0.2f, mZoomSpeedModifier = 10;
    private float mOrbitSpeed, mPitchSpeed, mZoomSpeed, mCurrentZoom, mCurrentAngle, mCurrentPitch, mRaise, mFinishDrift, mTurnPace, mRisePace, zoomMaxLimit = 500;
    private int mCurrentSpeed;
    private bool mSkipsOpening;

    /// <summary>Garages hide the car, or would before long.</summary>
    private bool mIsBuiltIn;
    private Vector3 mCameraPosition;
    private RacingVehicle? mFinishing;
    private double mAtLineUntil;

    /// <summary>Whoever looked around at its finish sees it from where he likes.</summary>
    private RacingVehicle? mLooksAwayFromFinishOf;

    /// <summary>Until then the view isn't turned to where more is to be seen.</summary>
    private double mHeldUntil;

    /// <summary>Looks for the next fight by itself until the player chooses an angle; then that holds for as long as he follows this car.</summary>
    private readonly NearestFight mFight = new();
    private Node? mFollowed;
    private bool mIsHandled;
    private LookBias mCurrentLookBias = LookBias.None, mPreviousLookBias = LookBias.None;

    public CarLockCameraBehaviour()
    {
        mFov = usualFov;
        shift = ShiftFor(LookBias.None);
    }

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

    /// <summary>From there cars are too small to be seen.</summary>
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
        SkipShow();
        mHeldUntil = Clock.Time + HoldSeconds;
        if (mCurrentLookBias == LookBias.None) mPitchSpeed = PitchOf(inDrag, mPitchSpeedModifier);
        mOrbitSpeed = OrbitOf(inDrag, mOrbitSpeedModifier);
        if (inDrag.X != 0) (mIsHandled, mTurnPace) = (true, 0);
    }

    public void OnPinch(float inPinch)
    {
        if (mCurrentLookBias != LookBias.None) return;
        SkipShow();
        // The further away, the longer the steps, or a lap of the wheel would not reach the whole track.
        mZoomSpeed += inPinch * mZoomSpeedModifier * mCurrentZoom * 0.0025f;
        if (inPinch > 0 && mCurrentZoom == GetMaxZoom()) App.instance.sessionCameraManager.TrySetBehaviour(SessionCameraController.Behaviour.Static);
    }

    public override void MoveCamera()
    {
        if (IsOpening() || IsAtGarage() || IsAtFinish()) return;
        var delta = Clock.SmoothDelta;
        // Only the hand chooses it: high above the track it has to be steep, and back at the car it is as it was.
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
        // The next race would begin with a flight away from this one's finish.
        (mFinishing, mLooksAwayFromFinishOf, mFollowed, lookAt) = (null, null, null, null);
        mFight.Forget();
    }

    /// <summary>To where more is to be seen, and gently, however fast things change.</summary>
    private void Turn(float delta)
    {
        const float fastest = 1.4f, eased = 6;
        if (mCameraController.target != mFollowed)
        {
            (mFollowed, mIsHandled) = (mCameraController.target, false);
            mFight.Forget();
        }
        var off = 0f;
        var (car, circuit) = (mCameraController.vehicle as RacingVehicle, Game.IsActive() ? Game.instance.sessionManager.circuit : null);
        var isFighting = !mIsHandled && IsSessionActive && !UsesIcons(mCurrentZoom) && car is { visualVehicle: not null, pathController.currentPathType: PathController.PathType.Track };
        if (!isFighting || circuit?.road == null) mFight.Leave(delta);
        else off = mFight.Off(mCurrentAngle, car!, circuit.road, delta);
        if (mIsBuiltIn) off = Clock.Time > mHeldUntil ? MathF.IEEERemainder(circuit!.visual!.OpenSide(GetTargetPosition()) - mCurrentAngle, MathF.Tau) : 0;
        mTurnPace = Ease(mTurnPace, off * 3, fastest, eased * delta);
        mCurrentAngle += mTurnPace * delta;
    }

    private static float Ease(float pace, float wanted, float fastest, float most) => pace + Math.Clamp(Math.Clamp(wanted, -fastest, fastest) - pace, -most, most);

    /// <summary>Before the start the cars are introduced, unless the player wants to look around.</summary>
    private bool IsOpening()
    {
        var session = Game.IsActive() ? Game.instance.sessionManager : null;
        if (session?.circuit?.startLights?.passed is not { } passed)
        {
            // Whoever looked at the whole track meanwhile has not seen it end.
            (mSkipsOpening, mFov) = (false, usualFov);
            return false;
        }
        if (mSkipsOpening || mCameraController.target is not { } target || session.standings is not [{ visualVehicle: not null } pole, ..]) return false;
        var openSide = -(session.circuit.visual?.Venue.Pits.Sign ?? 1);
        if (StartShots.TryGet(passed, pole.visualTransform, target.Transform, openSide, out mPosition, out mRotation, out mFov))
        {
            // Light and shadow belong to the cars before the lens, not to the followed one at the end of the grid.
            lookAt = mPosition + Vector3.Transform(Vector3.UnitZ, mRotation) * 40;
            return true;
        }
        EndOpening();
        return false;
    }

    private void EndOpening()
    {
        (mSkipsOpening, mFov, mFinishDrift, lookAt) = (true, usualFov, 0, null);
        GoBehind();
        mCameraController.SetTransitioning(2);
    }

    /// <summary>Goes on from behind the car.</summary>
    /// <returns>The direction from the car to the camera.</returns>
    public Vector3 GoBehind()
    {
        var back = -mCameraController.target?.Transform.Forward ?? Vector3.UnitZ;
        mCurrentAngle = MathF.Atan2(back.X, back.Z) + 0.55f;
        var (x, z) = MathF.SinCos(mCurrentAngle);
        return new(x, 0, z);
    }

    private void SkipShow()
    {
        mLooksAwayFromFinishOf = mFinishing ?? mLooksAwayFromFinishOf;
        if (!mSkipsOpening && Game.IsActive() && Game.instance.sessionManager.circuit?.startLights?.passed != null) EndOpening();
    }

    /// <summary>
    /// The camera waits at the line for a car on its last metres, where flag, fireworks and the others are; then it goes to
    /// the team mate who still races.
    /// </summary>
    private bool IsAtFinish()
    {
        const float patience = 2.2f, soonHome = 1200, justHome = 0.2f;
        if (!Game.IsActive() || Game.instance.sessionManager is not { isSessionActive: true, circuit.road: { } road }
            || mCameraController.vehicle is not RacingVehicle car || car == mLooksAwayFromFinishOf || !(car.vehicleData.hasSeenChequeredFlag || car == mFinishing || IsOnLastMetres(car, road)))
        {
            mFinishing = null;
            if (lookAt != null) mCameraController.SetTransitioning(1);
            (lookAt, mFinishDrift) = (null, 0);
            return false;
        }
        if (car != mFinishing)
        {
            // A cut: between the car and the line there are only walls and trees. For the next car the camera is there already.
            mCameraController.SetTransitioning(0);
            // Whoever looks back at the one that is home sees it for a while, too.
            mAtLineUntil = Clock.Time + patience;
        }
        // Between the line and the news of its flag the car is on no last metres any more.
        mFinishing = car;
        mFinishDrift += Clock.Delta;
        var side = road.Venue.Pits.Sign;
        lookAt = road.Along(-12, side * -6.5f, 6.2f);
        mPosition = road.Along(38 - Math.Min(mFinishDrift, 14) * 0.8f, side * 5.5f, 3.2f);
        mRotation = Angles.Look(lookAt.Value - mPosition);
        if (car.vehicleData.hasSeenChequeredFlag && Clock.Time > mAtLineUntil && car.driver.IsPlayersDriver())
            foreach (var mate in Game.instance.vehicleManager.GetPlayerVehicles())
                if (mate is { vehicleData: { hasSeenChequeredFlag: false, isRetired: false } })
                {
                    // In a race that runs elsewhere the news of its flag may be on its way.
                    if (mate.pathController.GetDistanceAlongTrackPath01() < justHome) break;
                    // One that is nearly there is awaited: the camera would hardly have come to it when it has to be back.
                    var arrives = IsOnLastMetres(mate, road);
                    if (arrives) mFinishing = mate;
                    if (arrives || !IsOnLastMetres(mate, road, soonHome)) App.instance.sessionCameraManager.SetTarget(mate, !arrives);
                    break;
                }
        return true;
    }

    /// <summary>The camera stays in the pit lane and looks after a car that drives into its garage: behind it there would be nothing but walls.</summary>
    private bool IsAtGarage()
    {
        const float far = 60;
        if (mCameraController.vehicle is not RacingVehicle { visualVehicle: not null, pathController.currentPathType: PathController.PathType.GarageEntry or PathController.PathType.GarageExit } car
            || !(car.vehicleData.isRetired || car.vehicleData.isEliminated) || Game.instance.sessionManager.circuit?.road is not { } road) return false;
        var target = GetTargetPosition();
        if (road.Distance(new(target.X, target.Z), out var nearest) < PitLane.BoxOffset) return false;
        lookAt = target;
        mPosition = mCameraController.Node.Transform.Position;
        // In matches it is there at once, from wherever it drove.
        if (Vector3.Distance(mPosition, target) > far)
        {
            mPosition = road.At(nearest - 2, road.Venue.Pits.Sign * PitLane.LaneOffset, 3.5f);
            mCameraController.SetTransitioning(0);
        }
        mRotation = Angles.Look(lookAt.Value - mPosition);
        return true;
    }

    private static bool IsOnLastMetres(RacingVehicle car, TrackProfile track, float last = 420)
    {
        var session = Game.instance.sessionManager;
        if (car.vehicleData.currentLap < session.lapCount - 1 || !car.vehicleData.hasCrossedStartLine || car.pathController.currentPathType != PathController.PathType.Track) return false;
        // In a race that runs elsewhere the last lap is counted some metres before the line.
        if (car.pathController.GetDistanceAlongTrackPath01() < .5f) return false;
        // Where the race has it: what is shown comes a moment later and would end the lap before last a second time.
        track.Distance(new(car.position.x, car.position.z), out var nearest);
        return nearest >= 0 && track.Along(nearest) is < 0 and var along && along > -last;
    }

    private void CalculateCameraPosition()
    {
        const float overCrew = 22, highest = 55, fastest = 70, eased = 400;
        mCurrentZoom = Math.Clamp(mCurrentZoom, GetMinZoom(), Math.Max(GetMinZoom(), GetMaxZoom()));
        var pitch = Math.Clamp(mCurrentPitch, GetMinPitch(), GetMaxPitch());
        var target = GetTargetPosition();
        var (x, z) = MathF.SinCos(mCurrentAngle);
        var steepest = SightOverCars(x, z);
        mIsBuiltIn = false;
        if (pitch < highest && Game.IsActive() && Game.instance.sessionManager.circuit?.visual is { } circuit)
        {
            // Goes round and over buildings instead of looking at them from inside.
            // Cars reach the next building within a few frames, so it looks ahead for them.
            // Not at its box: there it turns towards the garage and stops. That is seen from the lane, over the crew's heads.
            var (sight, ahead) = (0f, mCameraController.target?.Transform.Forward ?? default);
            var isInPits = mCameraController.vehicle?.pathController.currentPathType is PathController.PathType.PitlaneEntry or PathController.PathType.Pitlane
                or PathController.PathType.PitboxEntry or PathController.PathType.PitboxExit;
            for (var way = 0; way <= (isInPits ? 0 : 90); way += 30) sight = Math.Max(sight, circuit.SightOver(target + ahead * way, new(x, z), mCurrentZoom));
            var wall = 0f;
            for (var way = 0; way <= 24; way += 12) wall = Math.Max(wall, circuit.SightOverWall(target + ahead * way, new(x, z), mCurrentZoom));
            steepest = Math.Max(Math.Max(steepest, isInPits ? overCrew : 0), Math.Max(sight, wall));
            mIsBuiltIn = sight > pitch || isInPits;
        }
        // Up before the car is hidden, down again without haste.
        var rise = Math.Max(0, Math.Min(steepest, highest) - pitch) - mRaise;
        mRisePace = Ease(mRisePace, rise * (rise > 0 ? 8 : 3), fastest, eased * Clock.SmoothDelta);
        mRaise += mRisePace * Clock.SmoothDelta;
        var (up, along) = MathF.SinCos((pitch + mRaise) * MathF.PI / 180);
        mCameraPosition = target + new Vector3(x, 0, z) * (mCurrentZoom * along);
        mCameraPosition.Y = mCurrentZoom * up;

        mPosition = mCameraPosition;
        // Straight down there is no up: the direction of the orbit keeps the picture steady.
        mRotation = Angles.Look(target + mFight.Aside - mCameraPosition - new Vector3(x, 0, z) * 0.01f);
    }

    /// <summary>
    /// How steeply one has to look down on the followed car to see it over those that drive between it and the lens. Of one right beside
    /// another its upper half is enough: the road ahead would be gone while somebody is passed.
    /// </summary>
    private float SightOverCars(float x, float z)
    {
        const float roof = 0.9f, half = 1, across = 2.2f, along = 5, highest = 30;
        if (mCameraController.vehicle?.visualVehicle is not { } followed) return 0;
        var (steepest, ahead) = (0f, followed.Node.Transform.Forward);
        // Two cars hide each other over their whole length when they are seen from the side.
        var wide = float.Lerp(across, along, MathF.Abs(ahead.X * z - ahead.Z * x));
        foreach (var other in Game.instance.sessionManager.standings)
        {
            if (other.visualVehicle is not { Node.Active: true } car || car == followed) continue;
            var way = car.shownAt - followed.shownAt;
            var (near, aside) = (way.X * x + way.Z * z, MathF.Abs(way.X * z - way.Z * x));
            if (near > half && near < mCurrentZoom && aside < wide) steepest = Math.Max(steepest, MathF.Atan2(roof, near - half) * Math.Min(1, wide - aside));
        }
        return Math.Min(steepest * 180 / MathF.PI, highest);
    }

    /// <summary>The middle of what standings and the drivers' panels leave free, also while one of them is larger.</summary>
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
        // The lamps go with the lights out: a camera on its way to where it is would let the cars drive off.
        if (inBias == mCurrentLookBias) return;
        mCurrentLookBias = inBias;
        shift = ShiftFor(inBias);
        if (isActiveBehaviour) mCameraController.SetTransitioning(2);
    }

    public override void OnActiveBehaviour()
    {
        // The map lies as it reads best. Back at the car the player looks from where he did before.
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
