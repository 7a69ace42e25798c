using System.Numerics;
using PathType = PathController.PathType;

/// <summary>The predicted position of a car some seconds after its last update, with its direction and path.</summary>
public readonly record struct PredictedPosition(float Time, SimVector3 Place, SimVector3 Forward, PathType Path, int Gate);

/// <summary>
/// Predicts how a car drives on while no updates come: along the track as fast as
/// the other cars went there a lap ago, and through the pits if it was called in.
/// </summary>
public sealed class DeadReckoning
{
    /// <summary>
    /// The most gates that a car can pass between two updates. If it passes more,
    /// updates are missing in between, and these two say nothing about its speed.
    /// </summary>
    private const int MaxGates = 40;

    private const float MinPaceFactor = 0.2f, MaxPaceFactor = 3, StandstillSpeed = 1;

    /// <summary>How long a car usually stands in its pit box, in seconds of the race's time.</summary>
    private const float StopSeconds = 4;

    /// <summary>Seconds that a car needs from a standstill to its usual speed.</summary>
    private const float GetsGoingIn = 3;

    /// <summary>The acceleration of a car in metres per second squared, in the race's time.</summary>
    private const float Acceleration = 15;

    /// <summary>
    /// Seconds for which a car keeps its speed if no other is known, and seconds in which a car beside the racing line returns to it.
    /// </summary>
    private const float KeepsPaceFor = 1, BackOnLineAfter = 0.7f;

    /// <summary>The car's current speed as a share of the speed that the field has in the same place.</summary>
    private float mPaceFactor = 1;

    /// <summary>Seconds since the car last stood still.</summary>
    private float mSecondsMoving;

    /// <summary>The predicted way after the last update. Each frame follows it a little further.</summary>
    private IEnumerator<PredictedPosition>? mPredictedPath;
    private PredictedPosition mPrevious;
    private FrequentNetworkState? mFrom;

    private static TrackPace Field => MultiplayerGame.instance.pace;

    /// <summary>
    /// Discards the predicted way, because the update object from which it starts may be reused for another update.
    /// </summary>
    public void Forget() => mPredictedPath = null;

    public void Learn(Vehicle car, FrequentNetworkState from, FrequentNetworkState to, float seconds)
    {
        mPredictedPath = null;
        if (seconds <= 0 || from.currentPathType != (int)PathType.Track || to.currentPathType != (int)PathType.Track) return;
        var gates = car.pathController.GetPathData(PathType.Track).gates.Count;
        var passed = PathUtility.WrapIndex(to.previousGateID - from.previousGateID, gates);
        if (passed > MaxGates) return;

        var pace = Vector2.Distance(new(from.positionX, from.positionZ), new(to.positionX, to.positionZ)) / seconds;
        // A car that has just started says nothing about the usual speed, and the safety car has a speed of its own.
        mSecondsMoving = pace < StandstillSpeed ? 0 : mSecondsMoving + seconds;
        if (mSecondsMoving < GetsGoingIn || car is not RacingVehicle) return;
        if (passed > 0 && Field.At((float)to.previousGateID / gates) is { } usual) mPaceFactor = float.Lerp(mPaceFactor, Math.Clamp(pace / usual, MinPaceFactor, MaxPaceFactor), 0.3f);
        Field.Learn(from.previousGateID, passed, gates, pace);
    }

    /// <returns>The car's predicted position at this many seconds after the update.</returns>
    public PredictedPosition Drive(Vehicle car, FrequentNetworkState last, float pace, float seconds)
    {
        if (mPredictedPath == null || last != mFrom || seconds < mPrevious.Time)
        {
            (mPredictedPath, mFrom) = (Drive(car, last, pace).GetEnumerator(), last);
            mPredictedPath.MoveNext();
            mPrevious = mPredictedPath.Current;
        }
        while (mPredictedPath.Current.Time < seconds)
        {
            mPrevious = mPredictedPath.Current;
            if (!mPredictedPath.MoveNext()) return mPrevious;
        }
        var here = mPredictedPath.Current;
        return here.Time > mPrevious.Time ? here with { Place = SimVector3.Lerp(mPrevious.Place, here.Place, (seconds - mPrevious.Time) / (here.Time - mPrevious.Time)) } : here;
    }

    /// <param name="pace">The car's speed at that update, in metres a second. It is kept where no better one is known.</param>
    /// <returns>The car's way after the update. It has no end unless the car comes to a stop.</returns>
    public IEnumerable<PredictedPosition> Drive(Vehicle car, FrequentNetworkState last, float pace)
    {
        var (type, from) = ((PathType)last.currentPathType, new SimVector3(last.positionX, 0, last.positionZ));
        var isCalledIn = last.currentStrategyState is (int)SessionStrategy.Status.Pitting or (int)SessionStrategy.Status.WaitingForSetupCompletion;
        var path = car.pathController.GetPathData(type);
        var line = LineOf(path);
        var points = line.splinePositions;
        var point = line.FindClosestPointIDToPosition(from, path.EstimateGateDistance(path.gates[PathUtility.WrapIndex(last.previousGateID, path.gates.Count)], line.length));
        // A car that drove beside another one was off the racing line, and returns to it.
        var beside = SimVector3.Dot(Flat(from - points[point].position), points[point].right);
        var beyond = SimVector3.Dot(Flat(from - points[point].position), points[point].forward);
        var (usual, speed) = (Field.Mean ?? pace, pace);

        for (var time = 0f; ;)
        {
            if (Next(car, type, point, points.Length, isCalledIn) is { } next)
            {
                var at = points[point].position;
                (type, path) = (next, car.pathController.GetPathData(next));
                line = LineOf(path);
                (points, point, beside) = (line.splinePositions, line.FindClosestPointIDToPosition(at, -1), 0);
                if (type != PathType.PitboxExit) continue;
                isCalledIn = false;
                yield return Here();
                time += StopSeconds / TimeScale;
                speed = 0;
            }
            yield return Here();
            var ahead = point + 1;
            if (ahead == points.Length)
            {
                // The path ends in the garage or off the track.
                if (path.type == PathData.Type.Line) yield break;
                ahead = 0;
            }
            var here = type != PathType.Track ? PitPace : car is RacingVehicle ? PaceAt(point, points.Length, time < KeepsPaceFor ? pace : usual) : pace;
            var distance = Math.Max(0, (points[ahead].position - points[point].position).magnitude - beyond);
            // A car brakes at once, but takes time to speed up.
            var reached = Math.Min(here, MathF.Sqrt(speed * speed + 2 * Acceleration * TimeScale * TimeScale * distance));
            time += distance / Math.Max(StandstillSpeed, (Math.Min(speed, reached) + reached) / 2);
            (point, speed, beyond) = (ahead, reached, 0);

            PredictedPosition Here() =>
                new(time, Flat(points[point].position + points[point].forward * beyond + points[point].right * (beside * Math.Clamp(1 - time / BackOnLineAfter, 0, 1))), points[point].forward,
                    type, point * path.gates.Count / points.Length);
        }
    }

    private static PathSpline LineOf(PathData path) => path.type == PathData.Type.Loop ? path.racingLineSpline : path.centerLineSpline;

    private static float TimeScale => DesignData.instance.sessionData.timeScale;
    private static float PitPace => Game.instance.sessionManager.raceRules.pitlaneSpeed * TimeScale;

    private float PaceAt(int point, int points, float fallback) => Field.At((float)point / points) * mPaceFactor ?? fallback;

    /// <summary>The path on which the car goes on from this point; null while it stays on the current one.</summary>
    private static PathType? Next(Vehicle car, PathType type, int point, int points, bool isCalledIn)
    {
        var isAtEnd = point == points - 1;
        switch (type)
        {
            case PathType.Track when isCalledIn:
                var gates = car.pathController.GetPathData(type).gates.Count;
                return point * gates / points == Game.instance.sessionManager.circuit!.pitlaneEntryTrackPathID ? PathType.PitlaneEntry : null;
            case PathType.PitlaneEntry when isAtEnd: return PathType.Pitlane;
            case PathType.Pitlane when isCalledIn:
                var lane = car.pathController.GetPathData(type).centerLineSpline;
                var box = car.pathController.GetPathData(PathType.PitboxEntry).centerLineSpline.splinePositions[0].position;
                return point >= lane.FindClosestPointIDToPosition(box, -1) ? PathType.PitboxEntry : null;
            case PathType.Pitlane when isAtEnd: return PathType.PitlaneExit;
            case PathType.PitboxEntry when isAtEnd && isCalledIn: return PathType.PitboxExit;
            case PathType.PitboxExit when isAtEnd: return PathType.Pitlane;
            case PathType.PitlaneExit when isAtEnd: return PathType.Track;
            default: return null;
        }
    }

    private static SimVector3 Flat(SimVector3 vector) => new(vector.x, 0, vector.z);
}

/// <summary>The field's usual speed at each point of the track.</summary>
public sealed class TrackPace
{
    private const int KnownFrom = 40;
    private const float Slowest = 1;

    /// <summary>The speed at each gate of the track, in metres per real second; 0 where no car has been.</summary>
    private float[] mPace = [];

    public void Forget() => mPace = [];

    public void Learn(int gate, int passed, int gates, float pace)
    {
        if (mPace.Length != gates) mPace = new float[gates];
        for (var i = 0; i <= passed; i++)
        {
            ref var known = ref mPace[PathUtility.WrapIndex(gate + i, gates)];
            known = known > Slowest ? float.Lerp(known, pace, 0.3f) : pace;
        }
    }

    /// <param name="way01">The position on the lap, from 0 to 1.</param>
    /// <returns>The speed there in metres per second; null if no car has been there yet.</returns>
    public float? At(float way01) => mPace.Length > 0 && mPace[(int)(way01 * mPace.Length) % mPace.Length] is > Slowest and var pace ? pace : null;

    /// <summary>
    /// The field's mean speed, for the first lap, when the speed in the corners
    /// ahead isn't known yet. Null until enough of the track has been driven.
    /// </summary>
    public float? Mean
    {
        get
        {
            var (sum, count) = (0f, 0);
            foreach (var known in mPace)
                if (known > Slowest) (sum, count) = (sum + known, count + 1);
            return count < KnownFrom ? null : sum / count;
        }
    }
}
