/// <summary>
/// Moves a car of the scripted race along its path. Some points of the path have
/// values for the display, which change evenly from one such point to the next.
/// </summary>
public sealed class TutorialVehicleStateController
{
    public enum TutorialVehicleDataType
    {
        Fuel, TyrePct, Reliability, SplineSpeed, FuelDelta, TyreCompound, EngineMode, DrivingStyle, StandingsPosition,
        Pause, Count
    }

    /// <summary>A value that changes evenly from one point of the path to the next.</summary>
    public sealed class LerpingVehicleData
    {
        private float mStartingValue, mEndValue, mStartPathDistance, mEndPathDistance = 1;

        public bool isInitialized { get; private set; }
        public float endDistanceAlongPath => mEndPathDistance;

        public void Init(float value)
        {
            mStartingValue = value;
            mEndValue = value;
            mStartPathDistance = 0;
            mEndPathDistance = 0;
            isInitialized = true;
        }

        public void Push(float value, float distance)
        {
            mStartingValue = mEndValue;
            mStartPathDistance = mEndPathDistance;
            mEndValue = value;
            mEndPathDistance = distance;
        }

        /// <summary>
        /// Makes the value stay the same until the end of the path. Call if no later point of the path changes it.
        /// </summary>
        public void FinishToEnd()
        {
            mStartingValue = mEndValue;
            mEndPathDistance = 1;
        }

        public void Clear() => isInitialized = false;

        /// <summary>
        /// Returns the value at a distance along the path. If the value's
        /// start and end are the same point, returns the value at the end.
        /// </summary>
        public float GetFloat(float distance) => mEndPathDistance == mStartPathDistance
            ? mEndValue
            : SimMathf.Lerp(mStartingValue, mEndValue,
                (distance - mStartPathDistance) / (mEndPathDistance - mStartPathDistance));

        public int GetInt(float distance) => (int)MathF.Round(GetFloat(distance));
    }

    private const float mMinSpeed = 20;
    private const TutorialVehicleDataType FirstNonInterpolatedDataType = TutorialVehicleDataType.TyreCompound;

    private readonly LerpingVehicleData[] mStateData =
        [.. Enumerable.Range(0, (int)FirstNonInterpolatedDataType).Select(_ => new LerpingVehicleData())];
    private RacingVehicle mRacingVehicle = null!;
    private SplineFollower mSplineController = null!;
    private float mPauseTimer = -1;
    private int mLap;
    private bool mHasMadePitStop;
    private bool mIsFinished;

    public SplineFollower splineController => mSplineController;
    public RacingVehicle vehicle => mRacingVehicle;
    public bool isFinished => mIsFinished;

    public static bool IsDataInstantSet(TutorialVehicleDataType type) =>
        type is >= FirstNonInterpolatedDataType and < TutorialVehicleDataType.Count;

    public void Setup(RacingVehicle inVehicle, SplineFollower inFollower)
    {
        mRacingVehicle = inVehicle;
        mSplineController = inFollower;
        mIsFinished = false;
    }

    // ---- Playing a stage ----

    public void Prepare(Spline inSpline)
    {
        mSplineController.SetPath(inSpline);
        mIsFinished = false;
        mPauseTimer = -1;
        if (GetFirstState() is not { } first)
        {
            foreach (var data in mStateData) data.Clear();
            return;
        }
        for (var type = TutorialVehicleDataType.Fuel; type < FirstNonInterpolatedDataType; type++)
            if (first.Contains(type))
                mStateData[(int)type].Init(first.GetValue(type));
            else
                mStateData[(int)type].Clear();
        ProcessVehicleState(first);
        UpdateVehicleData();
    }

    public void PlayCurrentSpline() => mSplineController.Play();

    public TutorialVehicleState? GetFirstState() =>
        mSplineController.Spline?.ControlPoints.FirstOrDefault()?.VehicleStateWhenReached;

    public void ProcessVehicleState(TutorialVehicleState inState)
    {
        for (var type = TutorialVehicleDataType.Fuel; type < TutorialVehicleDataType.Count; type++)
        {
            if (!inState.Contains(type)) continue;
            if (IsDataInstantSet(type))
            {
                SetInstantData(type, inState.GetValue(type));
                continue;
            }
            // Ignore this point if the value is already changing towards a later point.
            var data = mStateData[(int)type];
            if (!MathsUtility.Approximately(inState.pathDistance, data.endDistanceAlongPath)) continue;
            if (GetNextEventDataForType(type) is { } next)
                data.Push(next.GetValue(type), next.pathDistance);
            else
                data.FinishToEnd();
        }
        if (inState.TriggersEvent(TutorialVehicleState.SessionEvent.MarkFinished)) mIsFinished = true;
    }

    public void ProcessVehiclePit(TutorialVehiclePitState inState)
    {
        mHasMadePitStop = true;
        if (chosenTyres is { } playersTyres) inState.compoundIndex = (int)playersTyres;
        inState.TriggerPitstop(mRacingVehicle);
        FitTyres((TyreSet.Compound)inState.compoundIndex);
    }

    public TutorialVehicleState? GetNextEventDataForType(TutorialVehicleDataType type)
    {
        var pathDistance = mSplineController.DistanceFromStart;
        foreach (var point in mSplineController.Spline!.ControlPoints)
            if (point.Distance > pathDistance && !MathsUtility.Approximately(point.Distance, pathDistance)
                && point.VehicleStateWhenReached?.Contains(type) == true)
                return point.VehicleStateWhenReached;
        return null;
    }

    public void SetInstantData(TutorialVehicleDataType type, float value)
    {
        var data = mRacingVehicle.vehicleData;
        switch (type)
        {
            case TutorialVehicleDataType.TyreCompound:
                FitTyres((TyreSet.Compound)(int)value);
                break;
            case TutorialVehicleDataType.EngineMode:
                data.engineMode = (int)value;
                break;
            case TutorialVehicleDataType.DrivingStyle:
                data.drivingStyle = (int)value;
                break;
            case TutorialVehicleDataType.Pause:
                Pause(value);
                break;
        }
    }

    /// <summary>
    /// The tyres that the player has chosen, which are fitted at the stop; null if he hasn't chosen any.
    /// </summary>
    public TyreSet.Compound? chosenTyres { get; set; }

    private void FitTyres(TyreSet.Compound scriptedTyres)
    {
        if (mHasMadePitStop && chosenTyres is { } playersTyres) scriptedTyres = playersTyres;
        if (mRacingVehicle.vehicleData.tyreSet.mCompound != scriptedTyres)
            mRacingVehicle.vehicleData.tyreSet = TyreSet.CreateTyreSet(scriptedTyres);
    }

    public void SetSpeed(float speed) => mSplineController.Speed = Math.Max(speed, mMinSpeed);

    public void Pause(float seconds)
    {
        mPauseTimer = seconds;
        mSplineController.Speed = 0;
    }

    // ---- Updates in each frame ----

    /// <param name="pace">How many seconds of the race pass in one real second.</param>
    public void Update(float delta, float pace)
    {
        if (mPauseTimer >= 0 && (mPauseTimer -= delta) < 0) mSplineController.Speed = mMinSpeed;
        if (mSplineController.IsPlaying) UpdateVehicleData();
        mSplineController.Update(delta);
        PlaceCarOnPath(mSplineController.IsPlaying ? mSplineController.Speed / pace : 0);
    }

    public void UpdateVehicleData()
    {
        var pathDistance = mSplineController.DistanceFromStart;
        var data = mRacingVehicle.vehicleData;
        if (GetCurrentValue(TutorialVehicleDataType.Fuel) is { } fuel) data.fuel.fuelLapCount = fuel;
        if (GetCurrentValue(TutorialVehicleDataType.TyrePct) is { } tyres) data.tyreSet.SetCondition(tyres / 100);
        if (GetCurrentValue(TutorialVehicleDataType.Reliability) is { } condition)
            data.carConditionNormalized = Math.Clamp(condition / 100, 0, 1);
        if (mPauseTimer > 0) return;
        if (GetCurrentValue(TutorialVehicleDataType.SplineSpeed) is { } speed) SetSpeed(speed);
        if (GetCurrentValue(TutorialVehicleDataType.FuelDelta) is { } delta) data.fuel.fuelLapDelta = delta;

        float? GetCurrentValue(TutorialVehicleDataType type) => mStateData[(int)type] is { isInitialized: true } value
            ? value.GetFloat(pathDistance)
            : null;
    }

    /// <returns>
    /// How many real seconds the car needs for this distance from its current position. If the path
    /// of the current stage is too short, the car goes on along the path of the next stage. If there
    /// is no next stage, the time is estimated from the car's speed on the last part of the path.
    /// </returns>
    public float GetSecondsToDrive(float metres)
    {
        if (metres <= 0 || mSplineController.Spline is not { Length: > 0 } spline) return 0;
        var pathDistance = mSplineController.DistanceFromStart;
        var left = spline.Length - mSplineController.DistanceFromStart;
        if (metres > left && spline.Next is { } next)
            return Seconds(spline, pathDistance, spline.Length) + Seconds(next, 0, metres - left);
        var from = Math.Clamp(spline.Length - metres, 0, pathDistance);
        var end = Math.Min(from + metres, spline.Length);
        return Seconds(spline, from, end) * metres / (end - from);
    }

    private static float Seconds(Spline path, float pathDistance, float end)
    {
        var seconds = 0f;
        foreach (var point in path.ControlPoints)
        {
            var next = Math.Min(point.Distance, end);
            if (next <= pathDistance) continue;
            seconds += (next - pathDistance)
                / Math.Max(point.VehicleStateWhenReached!.GetValue(TutorialVehicleDataType.SplineSpeed), mMinSpeed);
            pathDistance = next;
        }
        return seconds;
    }

    /// <summary>
    /// Moves the car to its position on the path. Call in every frame, even if the car stands
    /// still, because the car on screen follows with a delay and may not have arrived yet.
    /// </summary>
    public void PlaceCarOnPath(float speed)
    {
        if (mSplineController.Spline == null) return;
        var ((position, ahead), car) = (mSplineController.CurrentPose, mRacingVehicle);
        car.speed = speed;
        car.SetPosition(position);
        if (ahead != default)
            car.SetRotation(SimMathf.NormalizeEulerAngle01(MathF.Atan2(ahead.X, ahead.Z) * SimMathf.Rad2Deg));
        var path = car.pathController;
        var roadPath = path.GetCurrentPath();
        var previous = roadPath.previousGateId;
        var next = roadPath.nextGateId;
        PathController.CalculatePreviousAndNextGate(roadPath, position, ref previous, ref next, car);
        path.UpdateCurrentPath(path.currentPathType, previous);
        path.SetDistanceOnTrackPath01(position);
        // The display counts the next lap as soon as the car crosses the finish line, but the script
        // only does so some metres later. Between these two points, keep the lap that is displayed.
        if (path.GetDistanceAlongTrackPath01() > .05f || car.vehicleData.currentLap != mLap + 1)
            car.vehicleData.currentLap = mLap;
    }

    public void ApplyRouteChange(ScriptedCarRouteChange inState)
    {
        mLap = inState.lap ?? mLap;
        if (inState.path is not { } path || path == mRacingVehicle.pathController.currentPathType) return;
        mRacingVehicle.pathController.UpdateCurrentPath(path, 0);
        // The car is back on the track, so its pit stop is over.
        if (path == PathController.PathType.Track)
            mRacingVehicle.vehicleData.currentStrategyStatus = SessionStrategy.Status.NoActionRequired;
    }
}
