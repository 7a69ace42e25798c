using System.Numerics;
using PathType = PathController.PathType;

/// <summary>The predicted position of a car some seconds after its last update, with its direction and path.</summary>
public readonly record struct PredictedPosition(
    float Time,
    SimVector3 Position,
    SimVector3 Forward,
    PathType Path,
    int Gate);

/// <summary>
/// Predicts how a car drives on while no updates come: along the track as fast as
/// the other cars went there a lap ago, and into the pits if it has been called in.
/// </summary>
public sealed class DeadReckoning
{
    /// <summary>
    /// The maximum number of gates (numbered points of the track) that a car can pass between two updates.
    /// If it has passed more, updates in between are missing, and its speed isn't measured.
    /// </summary>
    private const int MaxTrackPointsBetweenUpdates = 40;

    private const float MinSpeedRatioToOtherCars = 0.2f, MaxSpeedRatioToOtherCars = 3, MaxStandstillSpeed = 1;

    /// <summary>
    /// How long a car usually stands in its pit box, in seconds of race time, which passes faster than real time.
    /// </summary>
    private const float PitStopSeconds = 4;

    /// <summary>Seconds that a car needs from a standstill to its usual speed.</summary>
    private const float SecondsToUsualSpeed = 3;

    /// <summary>
    /// The acceleration of a car in metres per second squared. The
    /// seconds are race time, which passes faster than real time.
    /// </summary>
    private const float Acceleration = 15;

    /// <summary>
    /// <c>SecondsAtLastSpeed</c>: for how many seconds a predicted car keeps its last
    /// speed if the usual speed at its position isn't known. <c>SecondsToRacingLine</c>:
    /// how many seconds a car beside the racing line takes to return to it.
    /// </summary>
    private const float SecondsAtLastSpeed = 1, SecondsToRacingLine = 0.7f;

    /// <summary>
    /// After this many seconds without an update, a car stands still. The race's clock can jump by a whole day, for
    /// example if the server's computer has slept, and the game would otherwise calculate all laps of that day at once.
    /// </summary>
    private const float MaxPredictedSeconds = 300;

    /// <summary>The car's current speed as a share of the other cars' usual speed at this point of the track.</summary>
    private float mSpeedRatioToOtherCars = 1;

    /// <summary>Seconds since the car last stood still.</summary>
    private float mSecondsMoving;

    /// <summary>The car's predicted path after its last update. Each frame follows it a little further.</summary>
    private IEnumerator<PredictedPosition>? mPredictedPath;
    private PredictedPosition mPrevious;
    private FrequentNetworkState? mPredictionStartState;

    private static TrackSpeedProfile Field => MultiplayerGame.instance.trackSpeedProfile;

    /// <summary>
    /// Discards the predicted path, because the update object from which it starts may be reused for another update.
    /// </summary>
    public void DiscardPath() => mPredictedPath = null;

    public void MeasurePace(Vehicle car, FrequentNetworkState from, FrequentNetworkState to, float seconds)
    {
        mPredictedPath = null;
        if (seconds <= 0 || from.currentPathType != (int)PathType.Track || to.currentPathType != (int)PathType.Track)
            return;
        var gates = car.pathController.GetPathData(PathType.Track).gates.Count;
        var passedGateCount = PathUtility.WrapIndex(to.previousGateID - from.previousGateID, gates);
        if (passedGateCount > MaxTrackPointsBetweenUpdates) return;

        var pace = Vector2.Distance(new(from.positionX, from.positionZ), new(to.positionX, to.positionZ)) / seconds;
        // Don't learn from a car that has just started, or from the safety car: neither drives at the usual speed.
        mSecondsMoving = pace < MaxStandstillSpeed ? 0 : mSecondsMoving + seconds;
        if (mSecondsMoving < SecondsToUsualSpeed || car is not RacingVehicle) return;
        if (passedGateCount > 0 && Field.At((float)to.previousGateID / gates) is { } usualPace)
            mSpeedRatioToOtherCars = float.Lerp(mSpeedRatioToOtherCars,
                Math.Clamp(pace / usualPace, MinSpeedRatioToOtherCars, MaxSpeedRatioToOtherCars), 0.3f);
        Field.RecordPace(from.previousGateID, passedGateCount, gates, pace);
    }

    /// <returns>The car's predicted position at this many seconds after the update.</returns>
    public PredictedPosition PredictMovement(Vehicle car, FrequentNetworkState last, float pace, float seconds)
    {
        if (mPredictedPath == null || last != mPredictionStartState || seconds < mPrevious.Time)
        {
            mPredictedPath = PredictMovement(car, last, pace).GetEnumerator();
            mPredictionStartState = last;
            mPredictedPath.MoveNext();
            mPrevious = mPredictedPath.Current;
        }
        while (mPredictedPath.Current.Time < seconds)
        {
            mPrevious = mPredictedPath.Current;
            if (!mPredictedPath.MoveNext()) return mPrevious;
        }
        var predictedPoint = mPredictedPath.Current;
        return predictedPoint.Time > mPrevious.Time
            ? predictedPoint with
            {
                Position = SimVector3.Lerp(mPrevious.Position, predictedPoint.Position,
                    (seconds - mPrevious.Time) / (predictedPoint.Time - mPrevious.Time))
            }
            : predictedPoint;
    }

    /// <param name="pace">
    /// The car's speed at its last update, in metres a second. The prediction starts with this speed.
    /// </param>
    /// <returns>
    /// The car's path after the update. It ends where the car comes to a stop, or after
    /// <see cref="MaxPredictedSeconds"/>.
    /// </returns>
    public IEnumerable<PredictedPosition> PredictMovement(Vehicle car, FrequentNetworkState last, float pace)
    {
        var type = (PathType)last.currentPathType;
        var from = new SimVector3(last.positionX, 0, last.positionZ);
        var hasUnfinishedPitStop = last.currentStrategyState is (int)SessionStrategy.Status.Pitting
            or (int)SessionStrategy.Status.WaitingForSetupCompletion;
        var path = car.pathController.GetPathData(type);
        var drivingLine = GetDrivingLine(path);
        var points = drivingLine.splinePositions;
        var point = drivingLine.FindClosestPointIDToPosition(from,
            path.EstimateGateDistance(path.gates[PathUtility.WrapIndex(last.previousGateID, path.gates.Count)],
                drivingLine.length));
        // If the car isn't on the racing line, for example because
        // it drives beside another car, it returns to the line.
        var sidewaysOffset = SimVector3.Dot(Flatten(from - points[point].position), points[point].right);
        var forwardOffset = SimVector3.Dot(Flatten(from - points[point].position), points[point].forward);
        var (meanSpeedOfAllCars, speed) = (Field.Mean ?? pace, pace);

        for (var time = 0f; time < MaxPredictedSeconds;)
        {
            if (Next(car, type, point, points.Length, hasUnfinishedPitStop) is { } next)
            {
                var endPosition = points[point].position;
                (type, path) = (next, car.pathController.GetPathData(next));
                drivingLine = GetDrivingLine(path);
                points = drivingLine.splinePositions;
                point = drivingLine.FindClosestPointIDToPosition(endPosition, -1);
                sidewaysOffset = 0;
                if (type != PathType.PitboxExit) continue;
                hasUnfinishedPitStop = false;
                yield return GetPosition();
                time += PitStopSeconds / TimeScale;
                speed = 0;
            }
            yield return GetPosition();
            var ahead = point + 1;
            if (ahead == points.Length)
            {
                // The car has reached the end of its path, in the garage or off the track, so the prediction ends here.
                if (path.type == PathData.Type.Line) yield break;
                ahead = 0;
            }
            var expectedSpeed = pace;
            if (type != PathType.Track)
                expectedSpeed = PitLaneSpeed;
            else if (car is RacingVehicle)
                expectedSpeed = EstimateSpeedAtPathPoint(point, points.Length,
                    time < SecondsAtLastSpeed ? pace : meanSpeedOfAllCars);
            var distance = Math.Max(0, (points[ahead].position - points[point].position).magnitude - forwardOffset);
            // A car brakes at once, but takes time to speed up.
            var reachedSpeed = Math.Min(expectedSpeed,
                MathF.Sqrt(speed * speed + 2 * Acceleration * TimeScale * TimeScale * distance));
            time += distance / Math.Max(MaxStandstillSpeed, (Math.Min(speed, reachedSpeed) + reachedSpeed) / 2);
            point = ahead;
            speed = reachedSpeed;
            forwardOffset = 0;

            PredictedPosition GetPosition() =>
                new(time, Flatten(points[point].position + points[point].forward * forwardOffset
                        + points[point].right * (sidewaysOffset * Math.Clamp(1 - time / SecondsToRacingLine, 0, 1))),
                    points[point].forward,
                    type, point * path.gates.Count / points.Length);
        }
    }

    private static PathSpline GetDrivingLine(PathData path) =>
        path.type == PathData.Type.Loop ? path.racingLineSpline : path.centerLineSpline;

    private static float TimeScale => DesignData.instance.sessionData.timeScale;
    private static float PitLaneSpeed => Game.instance.sessionManager.raceRules.pitlaneSpeed * TimeScale;

    private float EstimateSpeedAtPathPoint(int point, int points, float fallbackPace) =>
        Field.At((float)point / points) * mSpeedRatioToOtherCars ?? fallbackPace;

    /// <summary>
    /// Finds the path onto which a car turns when it reaches a point of its current
    /// path, for example the pit lane. Null if the car stays on its current path.
    /// </summary>
    private static PathType? Next(Vehicle car, PathType type, int point, int points, bool hasUnfinishedPitStop)
    {
        var isAtPathEnd = point == points - 1;
        switch (type)
        {
            case PathType.Track when hasUnfinishedPitStop:
                var gates = car.pathController.GetPathData(type).gates.Count;
                return point * gates / points == Game.instance.sessionManager.circuit!.pitlaneEntryTrackPathID
                    ? PathType.PitlaneEntry
                    : null;
            case PathType.PitlaneEntry when isAtPathEnd:
                return PathType.Pitlane;
            case PathType.Pitlane when hasUnfinishedPitStop:
                var pitLaneCenterLine = car.pathController.GetPathData(type).centerLineSpline;
                var pitBoxEntrance = car.pathController.GetPathData(PathType.PitboxEntry).centerLineSpline
                    .splinePositions[0].position;
                return point >= pitLaneCenterLine.FindClosestPointIDToPosition(pitBoxEntrance, -1)
                    ? PathType.PitboxEntry
                    : null;
            case PathType.Pitlane when isAtPathEnd:
                return PathType.PitlaneExit;
            case PathType.PitboxEntry when isAtPathEnd && hasUnfinishedPitStop:
                return PathType.PitboxExit;
            case PathType.PitboxExit when isAtPathEnd:
                return PathType.Pitlane;
            case PathType.PitlaneExit when isAtPathEnd:
                return PathType.Track;
            default:
                return null;
        }
    }

    private static SimVector3 Flatten(SimVector3 vector) => new(vector.x, 0, vector.z);
}

/// <summary>Records how fast the cars usually are at each point of the track.</summary>
public sealed class TrackSpeedProfile
{
    private const int MinTrackPointsForMeanSpeed = 40;
    private const float MinValidSpeed = 1;

    /// <summary>
    /// The cars' usual speed at each gate (numbered point) of the track; 0 where no car has been.
    /// In metres per second of real time, not of race time, which passes faster.
    /// </summary>
    private float[] mPace = [];

    public void Reset() => mPace = [];

    public void RecordPace(int gate, int gatesDrivenAtPace, int gates, float pace)
    {
        if (mPace.Length != gates) mPace = new float[gates];
        for (var i = 0; i <= gatesDrivenAtPace; i++)
        {
            ref var gatePace = ref mPace[PathUtility.WrapIndex(gate + i, gates)];
            gatePace = gatePace > MinValidSpeed ? float.Lerp(gatePace, pace, 0.3f) : pace;
        }
    }

    /// <param name="lapShare">The position on the lap, from 0 to 1.</param>
    /// <returns>The speed there in metres per second; null if no car has been there yet.</returns>
    public float? At(float lapShare) =>
        mPace.Length > 0 && mPace[(int)(lapShare * mPace.Length) % mPace.Length] is > MinValidSpeed and var pace
            ? pace
            : null;

    /// <summary>
    /// The mean speed of all cars round the track. Used in the first lap, while the speed in the
    /// corners ahead isn't known yet. Null until the cars have driven far enough to measure it.
    /// </summary>
    public float? Mean
    {
        get
        {
            var (sum, count) = (0f, 0);
            foreach (var gatePace in mPace)
                if (gatePace > MinValidSpeed)
                {
                    sum += gatePace;
                    count++;
                }
            return count < MinTrackPointsForMeanSpeed ? null : sum / count;
        }
    }
}
