using System.Numerics;

/// <summary>
/// Moves a car on screen by the updates from the match server. While updates are late, the car's
/// movement is predicted. After a wrong prediction, the car continues from its position on
/// screen, and drives faster or slower until the error is corrected, so that it doesn't jump. If
/// the error is too large, the scene is covered while the car is moved to its right position.
/// </summary>
public class FrequentStateController : NetworkStateController
{
    /// <summary>
    /// <c>UpdateIntervalSeconds</c>: the usual seconds between updates on a good connection.
    /// <c>MissingUpdateGapSeconds</c>: if two updates are this many seconds apart, at least one between them is
    /// missing, and the car's path there is predicted along the road. <c>LongUpdateGapSeconds</c>: from this many
    /// seconds on, a car whose path can't be predicted is only moved while the scene is covered.
    /// <c>MaxStandstillSpeed</c>: a car that is slower than this, in metres a second, counts as standing.
    /// </summary>
    private const double UpdateIntervalSeconds = 0.15,
        MissingUpdateGapSeconds = 0.25,
        LongUpdateGapSeconds = 0.5,
        MaxStandstillSpeed = 1;

    /// <summary>The number of sections into which the path between two updates is divided.</summary>
    private const int InterpolatedPointsPerUpdate = 5;

    /// <summary>
    /// After a wrong prediction, a car can be too early or too late on
    /// screen. It then drives slower or faster until it is in time again.
    /// <c>MaxSecondsTooEarlyOrLate</c>: larger errors aren't corrected in this way.
    /// <c>MaxCarSpeedChangeFraction</c>: by what share of its speed the car may be slower or faster.
    /// <c>MaxBriefCarSlowdownFraction</c>: by what share it may be
    /// slower at first, because it may hardly have moved on screen before.
    /// <c>CatchUpAcceleration</c>: by how much this share may change per second.
    /// </summary>
    private const double MaxSecondsTooEarlyOrLate = 3,
        MaxCarSpeedChangeFraction = 0.25,
        MaxBriefCarSlowdownFraction = 0.8,
        CatchUpAcceleration = 0.8;

    /// <summary>
    /// After a wrong prediction, a car can be beside its real path on screen. It then moves back to this path
    /// gradually. <c>MaxOffsetFromServerPath</c>: the largest distance that is corrected in this way, in
    /// metres. <c>ReturnToPathSeconds</c>: how long it takes to move back by about two thirds of the distance.
    /// <c>MaxReturnToPathSpeed</c>: the highest speed at which the car moves back, in metres per second.
    /// </summary>
    private const float MaxOffsetFromServerPath = 15, ReturnToPathSeconds = 0.5f, MaxReturnToPathSpeed = 15;

    private readonly DeadReckoning _deadReckoning = new();

    /// <summary>
    /// How many seconds too early the car is on screen after a wrong prediction. At 0.5, it is already where
    /// it should be in half a second. Negative if the car is too late; 0 if it is in time with the other cars.
    /// </summary>
    private double _carSecondsAheadOfServer;
    /// <summary>How far beside its real path the car is shown, in metres.</summary>
    private SimVector3 _carOffsetFromServerPath;

    /// <summary>
    /// By what share the car is slower on screen than in the race, until
    /// <see cref="_carSecondsAheadOfServer"/> is back to 0. For example, 0.1 means 10 % slower, and -0.1 means
    /// 10 % faster. The first value is chosen so that the car's speed on screen doesn't change suddenly.
    /// </summary>
    private double _speedReductionFraction;

    /// <summary>Where on the circuit the car was drawn in the last frame.</summary>
    private SimVector3 _shownPosition;
    /// <summary>The car's speed on screen, in metres a second.</summary>
    private double _drawnCarSpeed;

    /// <summary>
    /// Both in seconds by the match server's clock. <c>_lastDisplayedRaceTime</c>: the moment of the race that was
    /// shown last. <c>_newestUpdateTime</c>: the time of the newest update that has been processed.
    /// </summary>
    private double _lastDisplayedRaceTime, _newestUpdateTime;

    /// <summary>
    /// The time of the last update before a gap in the updates, if the car can't drive on
    /// smoothly after the gap: nobody can tell how it has driven since, or it is too far from its
    /// real position on screen. Otherwise null. With the updates after the gap, the car would
    /// jump. So they are only used when <see cref="ResyncSceneFade"/> has covered the picture.
    /// </summary>
    private double? _carPathUnknownSince;
    private bool _areCarCoordinatesGuessed;

    private const float UsualDisplayDelaySeconds = 0.4f;

    /// <summary>How many seconds the cars on screen are behind the match server.</summary>
    public static double DisplayDelaySeconds =>
        UsualDisplayDelaySeconds + MultiplayerTime.instance.extraDisplayDelaySeconds;

    protected override float networkDelay => UsualDisplayDelaySeconds;
    protected override double DisplayedRaceTime => GetCurrentClientTimeStamp() + _carSecondsAheadOfServer;
    protected override double LatestUsableUpdateTime => _carPathUnknownSince ?? double.MaxValue;
    protected override double LastProcessedUpdateTime => _newestUpdateTime;

    private static ResyncSceneFade Fade => MultiplayerGame.instance.resyncSceneFade;
    private static FrequentNetworkState GetState(NetworkStateEntry entry) => (FrequentNetworkState)entry.networkState;
    private static SimVector3 GetStatePosition(FrequentNetworkState state) => new(state.positionX, 0, state.positionZ);

    private static (PathController.PathType Path, int Gate) GetPathAndLastPassedGate(FrequentNetworkState state) =>
        ((PathController.PathType)state.currentPathType, state.previousGateID);

    private static SimVector3 Flatten(SimVector3 vector) => new(vector.x, 0, vector.z);

    protected override void SetState(Vehicle inVehicle, NetworkStateEntry inEntry)
    {
        // After a long gap in the updates, the car has to wait until the picture of the race is covered. Don't
        // reset the correction before, because this would end the wait, and the player would see the car jump.
        if (_carPathUnknownSince == null) ResetPositionCorrection(inVehicle);
        SetPosition(inVehicle, GetStatePosition(GetState(inEntry)), GetState(inEntry).heading,
            GetPathAndLastPassedGate(GetState(inEntry)));
        // If this update is old, for example from the starting grid, the car has probably moved on since.
        // Mark its position as a guess, so that the next update corrects it without a visible jump.
        var secondsSinceUpdate = DisplayedRaceTime - inEntry.serverTime;
        _areCarCoordinatesGuessed = secondsSinceUpdate > LongUpdateGapSeconds;
        // If the player joins a running race, keep the scene covered
        // until the next updates show where the cars really are.
        if (networkStates.Count == 1 && secondsSinceUpdate is >= 0 and <= LongUpdateGapSeconds && Fade.CoverOpacity > 0)
            Fade.Request(_lastDisplayedRaceTime);
    }

    private void ResetPositionCorrection(Vehicle car)
    {
        car.ResetPositionSmoothing();
        _carSecondsAheadOfServer = 0;
        _speedReductionFraction = 0;
        _carOffsetFromServerPath = default;
        _carPathUnknownSince = null;
        _deadReckoning.DiscardPath();
    }

    // ---- Keeping the car in time with the other cars ----

    protected override void Prepare(Vehicle inVehicle)
    {
        var currentTime = GetCurrentClientTimeStamp();
        var elapsedSeconds = Math.Clamp(currentTime - _lastDisplayedRaceTime, 0, 1);
        // Only measure the speed in the first step of a frame,
        // because further steps in the same frame don't move the car.
        if (elapsedSeconds > 0)
        {
            _drawnCarSpeed = Flatten(inVehicle.position - _shownPosition).magnitude / elapsedSeconds;
            _shownPosition = inVehicle.position;
        }
        if (Fade.ShouldRepositionCars)
            ResetPositionCorrection(inVehicle);
        else if (_carPathUnknownSince == null && networkStates[^1].serverTime > _newestUpdateTime)
            ProcessNewUpdates(inVehicle);

        _lastDisplayedRaceTime = currentTime;
        if (_carOffsetFromServerPath.magnitude is > 0 and var lateralDistance)
            _carOffsetFromServerPath *= Math.Max(MathF.Exp((float)-elapsedSeconds / ReturnToPathSeconds),
                1 - MaxReturnToPathSpeed * (float)elapsedSeconds / lateralDistance);
        _speedReductionFraction += Math.Clamp(
            Math.Clamp(_carSecondsAheadOfServer, -MaxCarSpeedChangeFraction, MaxCarSpeedChangeFraction)
            - _speedReductionFraction, -CatchUpAcceleration * elapsedSeconds, CatchUpAcceleration * elapsedSeconds);
        _carSecondsAheadOfServer -= _speedReductionFraction * elapsedSeconds;
    }

    private void ProcessNewUpdates(Vehicle car)
    {
        // Find the first new update. After a delay on the connection, several arrive at once.
        var first = networkStates.Count;
        while (first > 0 && networkStates[first - 1].serverTime > _newestUpdateTime) first--;
        _newestUpdateTime = networkStates[^1].serverTime;
        if (first == 0) return;

        var last = networkStates[first - 1].serverTime;
        var newUpdateTime = networkStates[first].serverTime;
        var isPathKnown = true;
        for (var i = first; i < networkStates.Count; i++)
            _deadReckoning.MeasurePace(car, GetState(networkStates[i - 1]), GetState(networkStates[i]),
                (float)GetSecondsSincePreviousUpdate(i));
        for (var i = networkStates.Count - 1; i >= first; i--)
        {
            var gapSeconds = GetSecondsSincePreviousUpdate(i);
            if (gapSeconds < MissingUpdateGapSeconds) continue;
            isPathKnown &= TryPredictMissingUpdates(car, i) || gapSeconds < LongUpdateGapSeconds;
        }
        if (!_areCarCoordinatesGuessed || (isPathKnown && TryRejoinServerPath(car, networkStates.Count))) return;
        TryRejoinServerPath(car, first);
        _carPathUnknownSince = last;
        Fade.Request(newUpdateTime + GetDisplayDelay());
    }

    private double GetSecondsSincePreviousUpdate(int updateIndex) =>
        networkStates[updateIndex].serverTime - networkStates[updateIndex - 1].serverTime;

    /// <summary>
    /// Tries to let the car drive on from its position on screen, so that it doesn't jump.
    /// Finds the nearest point on its real path, and stores how many metres and seconds the
    /// car is away from it, so that this error can be corrected gradually. The path leads
    /// through the car's first <paramref name="count"/> updates, and is predicted from there.
    /// </summary>
    /// <returns>False if the error is too large to be corrected gradually.</returns>
    private bool TryRejoinServerPath(Vehicle car, int count)
    {
        var carRaceTime = _lastDisplayedRaceTime + _carSecondsAheadOfServer;
        var last = networkStates[count - 1];
        var duration = 2 * Math.Max(0, carRaceTime - last.serverTime) + MaxSecondsTooEarlyOrLate;
        List<(double Time, SimVector3 Place)> pathPoints =
        [
            .. GetCarPathThroughUpdates(count),
            .. IsStillDriving(GetState(last), GetSpeedBeforeUpdate(count - 1))
                ? PredictPath(car, count - 1, duration)
                : [(last.serverTime + duration, GetStatePosition(GetState(last)))]
        ];
        var (time, position) = FindNearestPoint(pathPoints, Flatten(car.position), carRaceTime);
        _carSecondsAheadOfServer = time - _lastDisplayedRaceTime;
        _carOffsetFromServerPath = Flatten(car.position) - position;
        var next = pathPoints.Find(point => point.Time > time + UpdateIntervalSeconds);
        var pace = (next.Place - position).magnitude / (next.Time - time);
        if (next.Time > 0 && pace > MaxStandstillSpeed)
            _speedReductionFraction = Math.Clamp(1 - _drawnCarSpeed / pace, -MaxCarSpeedChangeFraction,
                MaxBriefCarSlowdownFraction);
        return _carOffsetFromServerPath.magnitude < MaxOffsetFromServerPath
            && Math.Abs(_carSecondsAheadOfServer) < MaxSecondsTooEarlyOrLate;
    }

    /// <summary>
    /// Points on the curve on which the car is shown, each with the time at which the car is there.
    /// The curve goes through the positions in the car's oldest <paramref name="count"/> updates.
    /// </summary>
    private IEnumerable<(double Time, SimVector3 Place)> GetCarPathThroughUpdates(int count)
    {
        yield return (networkStates[0].serverTime, GetStatePosition(GetState(networkStates[0])));
        for (var i = 1; i < count; i++)
        for (var step = 1; step <= InterpolatedPointsPerUpdate; step++)
        {
            var t = (float)step / InterpolatedPointsPerUpdate;
            yield return (networkStates[i - 1].serverTime + GetSecondsSincePreviousUpdate(i) * t, GetPosition(i, t));
        }
    }

    /// <summary>
    /// The car's position between an update and the one before it. All updates are joined by
    /// a curve, because on straight lines the cars would turn with a jerk at each update.
    /// </summary>
    private SimVector3 GetPosition(int updateIndex, float interpolationFactor)
    {
        var previousPosition = GetStatePosition(GetState(networkStates[updateIndex - 1]));
        var nextPosition = GetStatePosition(GetState(networkStates[updateIndex]));
        var t = interpolationFactor;
        var seconds = GetSecondsBetweenUpdates(networkStates[updateIndex - 1], networkStates[updateIndex]);
        if (WasMovedToGarage(updateIndex))
            return t < 1 ? previousPosition + GetVelocity(updateIndex - 1) * (t * seconds) : nextPosition;
        return previousPosition + (nextPosition - previousPosition) * (t * t * (3 - 2 * t))
            + (GetVelocity(updateIndex - 1) * (1 - t) - GetVelocity(updateIndex) * t) * (t * (1 - t) * seconds);
    }

    /// <summary>
    /// Whether this update has put an eliminated car into its garage. The car then disappears
    /// from the track at once, because it would otherwise be seen flying across the land.
    /// </summary>
    private bool WasMovedToGarage(int updateIndex) => updateIndex > 0
        && GetState(networkStates[updateIndex]).currentPathType == (int)PathController.PathType.GarageExit
        && GetState(networkStates[updateIndex - 1]).currentPathType is not ((int)PathController.PathType.GarageEntry
            or (int)PathController.PathType.GarageExit);

    /// <summary>The car's velocity at the time of an update, calculated from the updates before and after it.</summary>
    private SimVector3 GetVelocity(int updateIndex)
    {
        var velocityFromPreviousUpdate = GetVelocityBeforeUpdate(updateIndex);
        var velocityToNextUpdate = GetVelocityBeforeUpdate(updateIndex + 1);
        if (velocityFromPreviousUpdate is not { } earlierVelocity || velocityToNextUpdate is not { } laterVelocity)
            return velocityFromPreviousUpdate ?? velocityToNextUpdate ?? default;
        var last = GetSecondsBetweenUpdates(networkStates[updateIndex - 1], networkStates[updateIndex]);
        var next = GetSecondsBetweenUpdates(networkStates[updateIndex], networkStates[updateIndex + 1]);
        var velocity = SimVector3.Lerp(earlierVelocity, laterVelocity, last / (last + next));
        // Limit the velocity, because a car that comes to a stop would otherwise be seen rolling forwards and back.
        return velocity * Math.Min(1,
            3 * Math.Min(earlierVelocity.magnitude, laterVelocity.magnitude)
            / Math.Max((float)MaxStandstillSpeed, velocity.magnitude));
    }

    private SimVector3? GetVelocityBeforeUpdate(int updateIndex) =>
        updateIndex < 1 || updateIndex >= networkStates.Count || WasMovedToGarage(updateIndex)
            ? null
            : (GetStatePosition(GetState(networkStates[updateIndex]))
                - GetStatePosition(GetState(networkStates[updateIndex - 1])))
            * (1 / GetSecondsBetweenUpdates(networkStates[updateIndex - 1], networkStates[updateIndex]));

    /// <summary>Predicts the car's path after an update, if it drives on as before.</summary>
    private IEnumerable<(double Time, SimVector3 Place)> PredictPath(Vehicle car, int updateIndex, double duration) =>
        _deadReckoning.PredictMovement(car, GetState(networkStates[updateIndex]), GetSpeedBeforeUpdate(updateIndex))
            .TakeWhile(point => point.Time < duration).Select(point =>
                (networkStates[updateIndex].serverTime + point.Time, point.Position));

    /// <summary>
    /// Whether to predict that the car keeps moving. A car that stands still is only expected to start again at the
    /// end of its pit stop. Anywhere else, it may be waiting behind its team-mate, or be out of the race.
    /// </summary>
    private static bool IsStillDriving(FrequentNetworkState last, float pace) =>
        pace > 0 || last.currentStrategyState == (int)SessionStrategy.Status.WaitingForSetupCompletion;

    /// <summary>The car's speed before this update, in metres a second; 0 if it is unknown.</summary>
    private float GetSpeedBeforeUpdate(int updateIndex) => GetVelocityBeforeUpdate(updateIndex)?.magnitude ?? 0;

    /// <summary>
    /// Seconds between two updates, but at least one step of the simulation: if
    /// they were too close together, the car would seem to be immensely fast.
    /// </summary>
    private static float GetSecondsBetweenUpdates(NetworkStateEntry from, NetworkStateEntry to) =>
        Math.Max((float)(to.serverTime - from.serverTime), (float)GameTimer.baseSimulationDeltaTime);

    /// <summary>
    /// Finds the point of a path that is closest to a position and a time, and when the car is there.
    /// </summary>
    private static (double Time, SimVector3 Place) FindNearestPoint(List<(double Time, SimVector3 Place)> pathPoints,
        SimVector3 position, double expectedTime)
    {
        var nearestTime = expectedTime;
        var nearestPosition = position;
        var min = double.MaxValue;
        for (var i = 1; i < pathPoints.Count; i++)
        {
            var start = pathPoints[i - 1].Place;
            var step = pathPoints[i].Place - pathPoints[i - 1].Place;
            var duration = pathPoints[i].Time - pathPoints[i - 1].Time;
            var t = 0.0;
            if (step.magnitude > 0)
                t = Math.Clamp(SimVector3.Dot(position - start, step) / (step.magnitude * step.magnitude), 0, 1);
            else if (duration > 0) t = Math.Clamp((expectedTime - pathPoints[i - 1].Time) / duration, 0, 1);
            var pointTime = pathPoints[i - 1].Time + duration * t;
            var pointPosition = start + step * (float)t;
            var mismatchScore = (pointPosition - position).magnitude + Math.Abs(pointTime - expectedTime);
            if (mismatchScore < min)
            {
                nearestTime = pointTime;
                nearestPosition = pointPosition;
                min = mismatchScore;
            }
        }
        return (nearestTime, nearestPosition);
    }

    /// <summary>
    /// Fills the gap before an update with predicted updates along the road, because
    /// the car would cut the corners on a straight line to its new position.
    /// </summary>
    /// <returns>False if the car can't have come along the road.</returns>
    private bool TryPredictMissingUpdates(Vehicle car, int updateIndex)
    {
        var last = networkStates[updateIndex - 1];
        var newUpdate = networkStates[updateIndex];
        var gapSeconds = GetSecondsSincePreviousUpdate(updateIndex);
        var (from, to) = (GetState(last), GetState(newUpdate));
        var (carArrivalTime, nearestPosition) = FindNearestPoint(
            [(last.serverTime, GetStatePosition(from)), .. PredictPath(car, updateIndex - 1, gapSeconds * 2)],
            GetStatePosition(to), newUpdate.serverTime);
        if ((GetStatePosition(to) - nearestPosition).magnitude > MaxOffsetFromServerPath
            || Math.Abs(carArrivalTime - newUpdate.serverTime) > MaxSecondsTooEarlyOrLate)
            return false;
        var predictedDrivingSeconds = (float)(carArrivalTime - last.serverTime);
        var pace = GetSpeedBeforeUpdate(updateIndex - 1);
        var predictionError = GetStatePosition(to)
            - _deadReckoning.PredictMovement(car, from, pace, predictedDrivingSeconds).Position;
        var count = (int)(gapSeconds / UpdateIntervalSeconds);
        for (var i = 1; i < count; i++)
        {
            var t = (float)i / count;
            var predictedPosition = _deadReckoning.PredictMovement(car, from, pace, predictedDrivingSeconds * t);
            var state = NetworkStatePool<FrequentNetworkState>.Get();
            state.Clone(from);
            state.positionX = predictedPosition.Position.x + predictionError.x * t;
            state.positionZ = predictedPosition.Position.z + predictionError.z * t;
            state.heading = GetHeading(predictedPosition.Forward);
            state.currentPathType = (int)predictedPosition.Path;
            state.previousGateID = predictedPosition.Gate;
            state.speed = (int)SimMathf.Lerp(from.speed, to.speed, t);
            InsertGuessedState(updateIndex + i - 1, last.serverTime + gapSeconds * t, state);
        }
        return true;
    }

    // ---- Moving the car on screen ----

    protected override void Interpolate(Vehicle inVehicle, NetworkStateEntry inMostRecentEntry,
        NetworkStateEntry inPreviousEntry, float interpolationFactor)
    {
        var updateIndex = IndexOf(inMostRecentEntry);
        var from = GetState(inPreviousEntry);
        var to = GetState(inMostRecentEntry);
        _areCarCoordinatesGuessed = false;
        Show(inVehicle, GetPosition(updateIndex, interpolationFactor),
            Quaternion.Lerp(GetRotation(from.heading), GetRotation(to.heading),
                WasMovedToGarage(updateIndex) ? 0 : interpolationFactor),
            GetPathAndLastPassedGate(WasMovedToGarage(updateIndex) ? from : to), from, to, interpolationFactor);
    }

    protected override void Extrapolate(Vehicle inVehicle, NetworkStateEntry inMostRecentEntry,
        NetworkStateEntry inPreviousEntry, double inSecondsSinceLastPacket)
    {
        var previousState = GetState(inPreviousEntry);
        var last = GetState(inMostRecentEntry);
        var intervalSeconds = GetSecondsBetweenUpdates(inPreviousEntry, inMostRecentEntry);
        var pace = GetSpeedBeforeUpdate(IndexOf(inMostRecentEntry));
        var position = GetStatePosition(last);
        var heading = last.heading;
        var path = GetPathAndLastPassedGate(last);
        if (IsStillDriving(last, pace))
        {
            var predictedPosition =
                _deadReckoning.PredictMovement(inVehicle, last, pace, (float)inSecondsSinceLastPacket);
            position = predictedPosition.Position;
            heading = GetHeading(predictedPosition.Forward);
            path = (predictedPosition.Path, predictedPosition.Gate);
        }
        _areCarCoordinatesGuessed = true;
        Show(inVehicle, position, GetRotation(heading), path, previousState, last,
            1 + (float)inSecondsSinceLastPacket / intervalSeconds);
    }

    private void Show(Vehicle car, SimVector3 position, Quaternion heading,
        (PathController.PathType Path, int Gate) path, FrequentNetworkState from, FrequentNetworkState to, float t)
    {
        heading = Quaternion.Lerp(GetRotation(car.headingInFullTurns), heading, 0.75f);
        SetPosition(car, position + _carOffsetFromServerPath,
            MathsUtility.NormalizeEulerAngle01(2 * MathF.Atan2(heading.Y, heading.W) * SimMathf.Rad2Deg), path);

        var data = car.vehicleData;
        data.ERSCharge01 = ExtrapolateValue(from.ERSCharge01, to.ERSCharge01);
        data.attackModeCharge01 = ExtrapolateValue(from.attackModeCharge01, to.attackModeCharge01);
        data.fanBoostTime01 = ExtrapolateValue(from.fanBoostTime01, to.fanBoostTime01);

        float ExtrapolateValue(float previousValue, float last) =>
            Math.Clamp(previousValue + (last - previousValue) * t, 0, 1);
    }

    private static Quaternion GetRotation(float headingInFullTurns) =>
        Quaternion.CreateFromAxisAngle(Vector3.UnitY, headingInFullTurns * MathF.Tau);

    protected static float GetHeading(SimVector3 forward) =>
        MathsUtility.NormalizeEulerAngle01(MathF.Atan2(forward.x, forward.z) * SimMathf.Rad2Deg);

    private static void SetPosition(Vehicle car, SimVector3 position, float headingInFullTurns,
        (PathController.PathType Path, int Gate) path)
    {
        car.SetPosition(position);
        car.SetRotation(headingInFullTurns);
        car.pathController.UpdateCurrentPath(path.Path, path.Gate);
        car.pathController.SetDistanceOnTrackPath01(position);
    }

    /// <summary>
    /// Sets the car's place in the standings, its strategy and its behaviour to those at the moment of the race that is
    /// on screen. After a wrong prediction, the car's position may still belong to a slightly earlier or later moment.
    /// </summary>
    protected override void SetStateData(Vehicle inVehicle, NetworkStateEntry inMostRecentEntry)
    {
        var now = GetMostRecentState(GetCurrentClientTimeStamp());
        var updateIndex = IndexOf(inMostRecentEntry);
        var state = GetState(now);
        var stateAtShownPosition =
            GetState(networkStates[
                WasMovedToGarage(updateIndex) && !_areCarCoordinatesGuessed ? updateIndex - 1 : updateIndex]);
        if (inVehicle is RacingVehicle racing) racing.mStandingsPosition = state.standingsPosition;
        // A guessed state only repeats the strategy from before the gap. The player may have changed it since.
        if (!now.isGuess)
            inVehicle.vehicleData.UpdateStrategyStatus(now.serverTime,
                (SessionStrategy.Status)state.currentStrategyState);
        inVehicle.vehicleData.SetCurrentBehaviour((AIBehaviourStateManager.Behaviour)state.currentBehaviour);
        inVehicle.speed = stateAtShownPosition.speed;
    }
}
