using System.Numerics;
using PathType = PathController.PathType;

/// <summary>
/// Drives a car on while nothing is heard of it: along the track as fast as it went there a lap ago, and through the pits
/// when it was called in.
/// </summary>
public sealed class DeadReckoning
{
    /// <summary>More gates than this between two news are a gap, and say nothing about the pace.</summary>
    private const int MostGates = 40;

    private const float LeastForm = 0.2f, BestForm = 3, Slowest = 1;

    /// <summary>So long a car usually stands in its box, in the race's time.</summary>
    private const float StopSeconds = 4;

    /// <summary>So long it keeps its pace on a road that nobody knows, and a place beside the racing line.</summary>
    private const float KeepsPaceFor = 1, BackOnLineAfter = 0.7f;

    /// <summary>Metres a second by the track's gates, in the time of whoever watches; 0 where the car has not been.</summary>
    private float[] mPace = [];

    /// <summary>How fast it is now, as a share of its pace here a lap ago.</summary>
    private float mForm = 1;

    public void Learn(Vehicle car, FrequentNetworkState from, FrequentNetworkState to, float seconds)
    {
        if (seconds <= 0 || from.currentPathType != (int)PathType.Track || to.currentPathType != (int)PathType.Track) return;
        var gates = car.pathController.GetPathData(PathType.Track).gates.Count;
        if (mPace.Length != gates) (mPace, mForm) = (new float[gates], 1);
        var passed = PathUtility.WrapIndex(to.previousGateID - from.previousGateID, gates);
        if (passed > MostGates) return;

        var pace = Vector2.Distance(new(from.positionX, from.positionZ), new(to.positionX, to.positionZ)) / seconds;
        ref var before = ref mPace[PathUtility.WrapIndex(to.previousGateID, gates)];
        if (passed > 0 && before > Slowest) mForm = float.Lerp(mForm, Math.Clamp(pace / before, LeastForm, BestForm), 0.3f);
        for (var i = 0; i <= passed; i++) mPace[PathUtility.WrapIndex(from.previousGateID + i, gates)] = pace;
    }

    /// <param name="pace">In the last news, for where nothing better is known.</param>
    /// <returns>Where the car is so much later, and which way it points.</returns>
    public (SimVector3 Position, SimVector3 Forward) Drive(Vehicle car, FrequentNetworkState last, float pace, float seconds)
    {
        var (type, from) = ((PathType)last.currentPathType, new SimVector3(last.positionX, 0, last.positionZ));
        var isCalledIn = last.currentStrategyState is (int)SessionStrategy.Status.Pitting or (int)SessionStrategy.Status.WaitingForSetupCompletion;
        var path = car.pathController.GetPathData(type);
        var line = LineOf(path);
        var points = line.splinePositions;
        var point = line.FindClosestPointIDToPosition(from, path.EstimateGateDistance(path.gates[PathUtility.WrapIndex(last.previousGateID, path.gates.Count)], line.length));
        // Beside another car it was off the line, and comes back to it.
        var beside = SimVector3.Dot(Flat(from - points[point].position), points[point].right) * Math.Max(0, 1 - seconds / BackOnLineAfter);
        var usual = MeanPace(pace);

        for (var left = seconds; ;)
        {
            if (Next(car, type, point, points.Length, isCalledIn) is { } next)
            {
                var at = points[point].position;
                (type, path) = (next, car.pathController.GetPathData(next));
                line = LineOf(path);
                (points, point, beside) = (line.splinePositions, line.FindClosestPointIDToPosition(at, -1), 0);
                if (type != PathType.PitboxExit) continue;
                isCalledIn = false;
                if ((left -= StopSeconds / TimeScale) <= 0) break;
            }
            var ahead = point + 1;
            if (ahead == points.Length)
            {
                // In its garage, or off the road.
                if (path.type == PathData.Type.Line) break;
                ahead = 0;
            }
            var step = (points[ahead].position - points[point].position).magnitude;
            var time = step / Math.Max(Slowest, type == PathType.Track ? PaceAt(point, points.Length, seconds - left < KeepsPaceFor ? pace : usual) : PitPace);
            if (time > left)
            {
                var between = SimVector3.Lerp(points[point].position, points[ahead].position, left / time);
                return (Flat(between + points[point].right * beside), points[point].forward);
            }
            left -= time;
            point = ahead;
        }
        return (Flat(points[point].position), points[point].forward);
    }

    private static PathSpline LineOf(PathData path) => path.type == PathData.Type.Loop ? path.racingLineSpline : path.centerLineSpline;

    private static float TimeScale => DesignData.instance.sessionData.timeScale;
    private static float PitPace => Game.instance.sessionManager.raceRules.pitlaneSpeed * TimeScale;

    private float PaceAt(int point, int points, float otherwise) =>
        mPace.Length > 0 && mPace[point * mPace.Length / points] is > Slowest and var pace ? pace * mForm : otherwise;

    /// <summary>In the first lap nobody knows the corners ahead.</summary>
    private float MeanPace(float pace)
    {
        var (sum, count) = (0f, 0);
        foreach (var known in mPace)
            if (known > Slowest) (sum, count) = (sum + known, count + 1);
        return count < MostGates ? pace : sum / count;
    }

    /// <summary>The path on which it goes on from here; none while it stays on this one.</summary>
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
