namespace VLTShared;

/// <summary>Evenly spaced samples of a path's curve, with fast searches for the sample nearest to a car.</summary>
public class PathSpline
{
    public struct SplinePosition
    {
        /// <summary>The index of the nearest sample; -1 before the first search.</summary>
        public int id;
        public SimVector3 position, forward, right;
        public float pathDistance;
    }

    /// <summary>How many metres before and after its expected position a sample is searched for.</summary>
    private const float MaxSearchDistance = 50;

    protected readonly CatmullRomSpline mSpline;
    protected readonly PathData.Type mType = PathData.Type.Line;
    protected readonly SplinePosition[] mSplinePositions;
    protected readonly float mLength;

    public PathSpline(SimVector3[] points, PathData.Type type, int count)
    {
        mType = type;
        mSpline = CatmullRomSpline.Create(points, type == PathData.Type.Loop ? SplineTypes.Closed : SplineTypes.Open);
        mLength = mSpline.ParametrizeByArcLength(count);
        mSplinePositions = new SplinePosition[count];
        for (var i = 0; i < count; i++)
        {
            var distance = (float)i / (count - 1) * mLength;
            var point = mSpline.EvalPositionTangentParametrized(distance);
            mSplinePositions[i] = new()
            {
                id = i,
                position = point.Position,
                forward = point.Tangent,
                right = SimVector3.Cross(SimVector3.up, point.Tangent).normalized,
                pathDistance = distance,
            };
        }
    }

    public PathData.Type type => mType;
    public float length => mLength;
    public SplinePosition[] splinePositions => mSplinePositions;

    /// <summary>
    /// The index of the sample nearest to a position. Searches around
    /// an expected distance, or the whole path if that is negative.
    /// </summary>
    public int FindClosestPointIDToPosition(SimVector3 position, float gateDistance)
    {
        int first = 0, last = mSplinePositions.Length - 1;
        if (gateDistance >= 0)
        {
            // The samples are evenly spaced, so the first and last one to search follow from the distance.
            var sampleSpacing = mLength / last;
            first = Math.Max((int)((gateDistance - MaxSearchDistance) / sampleSpacing) - 1, 0);
            last = Math.Min((int)((gateDistance + MaxSearchDistance) / sampleSpacing) + 1, last);
        }

        var best = -1;
        var bestDistance = float.MaxValue;
        for (var i = first; i <= last; i++)
        {
            ref var sample = ref mSplinePositions[i];
            if (gateDistance >= 0 && SimMathf.Abs(gateDistance - sample.pathDistance) >= MaxSearchDistance) continue;
            var distance = SquaredDistance(position, sample.position);
            if (distance >= bestDistance) continue;
            bestDistance = distance;
            best = i;
        }
        if (best >= 0) return best;
        return gateDistance >= 0 ? FindClosestPointIDToPosition(position, -1) : 0;
    }

    /// <summary>
    /// Finds the nearest point on the curve, starting at a gate's
    /// first sample and moving on while the samples get nearer.
    /// </summary>
    public void FindSplinePositionForPoint(
        SimVector3 point, int startID, int endID, ref SplinePosition result, int previousPointID)
    {
        var samples = mSplinePositions;
        var searchEndIndex = ExtendSampleRangeOnLoop(endID);
        var best = previousPointID == -1 ? startID : previousPointID;
        var bestDistance = float.MaxValue;
        // Start at the sample found last time if it lies in the range, because a car moves forwards.
        var first = startID;
        if (previousPointID > startID && previousPointID < endID)
        {
            var distance = SquaredDistance(point, samples[previousPointID].position);
            if (distance < SquaredDistance(point, samples[previousPointID - 1].position))
            {
                bestDistance = distance;
                first = Next(previousPointID);
            }
        }
        for (var a = first; a != searchEndIndex; a = Next(a))
        {
            var distance = SquaredDistance(point, samples[a].position);
            if (distance >= bestDistance) break;
            bestDistance = distance;
            best = a;
        }

        var k = (uint)best < (uint)samples.Length ? best : startID;
        var j = k > 0 ? k - 1 : mType == PathData.Type.Loop ? samples.Length - 1 : 0;
        result = samples[k];
        if (j == k) return;

        ref var previousSample = ref samples[j];
        var distancePastPreviousSample = SimVector3.Dot(point - previousSample.position, previousSample.forward);
        result.position = previousSample.position + previousSample.forward * distancePastPreviousSample;
    }

    public SplinePosition PathDistanceToPosition(float distance, int startID, int endID)
    {
        var loop = mType == PathData.Type.Loop;
        var targetDistance = loop ? distance % mLength : SimMathf.Min(distance, mLength);
        var searchEndIndex = ExtendSampleRangeOnLoop(endID);
        var index = startID;
        // Also ends the search after one lap. On a loop, <c>searchEndIndex</c> can be higher
        // than the last index, and <c>index</c> would then never reach it.
        for (var steps = 0; index != searchEndIndex && steps < mSplinePositions.Length; steps++)
        {
            var distanceAlongPath = mSplinePositions[index].pathDistance;
            if (targetDistance < distanceAlongPath && (!loop || distanceAlongPath - targetDistance < mLength / 2))
                break;
            index = Next(index);
        }
        return mSplinePositions[index];
    }

    public float FindClosestPathDistanceToPosition(SimVector3 position, int startID, int endID)
    {
        var searchEndIndex = ExtendSampleRangeOnLoop(endID);
        float result = 0, minSquaredDistanceToPosition = float.MaxValue;
        for (var a = startID; a != searchEndIndex; a = Next(a))
        {
            var distance = SquaredDistance(position, mSplinePositions[a].position);
            if (distance >= minSquaredDistanceToPosition) break;
            minSquaredDistanceToPosition = distance;
            result = mSplinePositions[a].pathDistance;
        }
        return result;
    }

    /// <summary>
    /// Finds the sample nearest to a position and returns the index after it. Searches from
    /// <paramref name="startID"/> on, and stops at the first sample that is further away than the one before.
    /// </summary>
    public int FindClosestPointIDToPositionFromIDOnwards(SimVector3 position, int startID)
    {
        var (index, nearestDistance) = (startID, float.MaxValue);
        for (var steps = 0; steps < mSplinePositions.Length; steps++, index = (index + 1) % mSplinePositions.Length)
        {
            var distance = SquaredDistance(position, mSplinePositions[index].position);
            if (distance >= nearestDistance) break;
            nearestDistance = distance;
        }
        return index;
    }

    /// <summary>
    /// Sets the height of the line's samples between this gate and the next one to that of the road surface.
    /// </summary>
    public void SetPositionsToGatePlane(PathData.Gate gate)
    {
        for (var (i, steps) = (gate.racingLineStart, 0);
            i != gate.racingLineEnd && steps < mSplinePositions.Length;
            i = Next(i), steps++)
        {
            ref var sample = ref mSplinePositions[i];
            var distanceFromGate = SimVector3.Dot(sample.position - gate.position, gate.unblendedNormal);
            sample.position.y = gate.position.y + gate.unblendedNormal.y * distanceFromGate;
        }
    }

    private int ExtendSampleRangeOnLoop(int endID) => mType == PathData.Type.Loop ? endID + 10 : endID;

    private int Next(int index)
    {
        if (++index < mSplinePositions.Length) return index;
        return mType == PathData.Type.Loop ? 0 : index - 1;
    }

    private static float SquaredDistance(SimVector3 a, SimVector3 b)
    {
        float x = a.x - b.x, y = a.y - b.y, z = a.z - b.z;
        return x * x + y * y + z * z;
    }
}
