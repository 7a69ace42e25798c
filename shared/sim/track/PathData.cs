namespace VLTShared;

/// <summary>
/// One drivable path of a circuit: the lap, the pit lane, a way into a garage or a run-off. It
/// is prepared when the circuit is loaded and read-only from then on, so races can share it.
/// </summary>
public partial class PathData
{
    public enum Type { Loop, Line }

    public enum GateType { Normal, Sector, BrakingZone, AccelerationZone }

    public enum GateParticleType
    {
        KeepPrevious, None, Dust, Grass, Sand, TyreWhiteSmoke, BlackSmoke, BlackSmokeIntense,
    }

    public enum SplineMode { Layout, RacingLine }

    /// <summary>The points that define a path, and the curve segments built from them.</summary>
    public sealed class SplineData
    {
        public List<SimVector3> points = [];
        public SimVector3[]? divisions;
        public Segment[]? segments;
        public float length;
    }

    /// <summary>
    /// The curve between two points, with a table that converts a share of its length to the curve parameter.
    /// </summary>
    public sealed class Segment
    {
        public SimVector3 startPos, startCtrl, endCtrl, endPos;
        public float startLength, endLength, length;
        public float[] parameters = [], precomps = [];
    }

    /// <summary>A line across the path, about every 15 m. A car's progress is counted in gates.</summary>
    public sealed class Gate
    {
        public int id;
        public GateType gateType;
        public Corner? corner;
        public Straight? straight;
        public SimVector3 position;

        /// <summary>
        /// The directions along the road (normal) and across it to the right (tangent) at this gate.
        /// The first pair follows the racing line, the unblended pair follows the centre line.
        /// </summary>
        public SimVector3 normal, tangent, unblendedNormal, unblendedTangent;

        /// <summary>
        /// Distances in metres on the racing line: to the next gate, and from the start to this gate and to the next.
        /// </summary>
        public float distance, startDistance, endDistance;
        public float distanceToBrakingGate;
        public int racingLineStart, racingLineEnd;
        public float racingLineAngle;
        public int centerLineStart, centerLineEnd;

        /// <summary>
        /// How far a car can move to the left and right of the racing line without leaving the road, in
        /// path widths. The value is closer to 0 on the side where the line runs near the edge of the road.
        /// </summary>
        public float normalizedLeftEdge = -1, normalizedRightEdge = 1;
        public float distanceToCorner;
        public bool isSpeedTrap, isSparkGate, isLockUpGate;
    }

    /// <summary>A stretch off the racing line where cars arm their attack mode.</summary>
    public sealed class AttackMode
    {
        public int startGateID, endGateID;

        /// <summary>The side of the path on which the zone lies: positive for left.</summary>
        public float side;
    }

    /// <summary>The approximate distance between gates in metres.</summary>
    private const float MetresBetweenPathGates = 15;
    private const int MinPathPointCount = 8;

    /// <summary>The largest distance between the middle of a car and the middle of the track, in metres.</summary>
    private const float MaxDistanceFromCenter = 6.5f;

    public AttackMode[] mAttackModeData = [];
    public bool mIsCrashLane;
    public int mStartGateID;
    public bool mCrashLaneForAnyLayout = true;
    public int mCrashSplineForLayout;
    public bool mCrashHasMaxRotation;
    public float mCrashMaxRotationValue;
    public bool mCrashHasMinRotation;
    public float mCrashMinRotationValue;
    public bool mSetParticleTypePerGate;
    public GateParticleType[] mGateParticleType = [];
    public SplineData[] mSplineData = [new(), new()];
    public float mPrecompDiv = 1;
    public Type mTrackType;
    public int mStepCount = 32;
    public SplineMode mSplineMode;
    public int mBuildNum;
    public float mPathWidth = 7;
    public PathSpline? mCenterLineSpline, mRacingLineSpline;
    public List<Gate> mGates = [];
    public int gateCount = -1;
    public List<Corner> mCorners = [];
    public List<Straight> mStraights = [];

    public List<SimVector3> points { get => CurrentSplineData.points; set => CurrentSplineData.points = value; }
    public Segment[]? segments => CurrentSplineData.segments;
    public SimVector3[]? divisions => CurrentSplineData.divisions;
    public float length => CurrentSplineData.length;
    public SplineData layout => mSplineData[0];
    public SplineData racingLineData => mSplineData[1];
    public SplineData[] splines { get => mSplineData; set => mSplineData = value; }
    public SplineMode splineMode => mSplineMode;
    public float width => mPathWidth;
    public List<Gate> gates => mGates;
    public List<Corner> corners => mCorners;
    public List<Straight> straights => mStraights;
    public int buildNum => mBuildNum;
    public Type type { get => mTrackType; set => mTrackType = value; }

    /// <summary>
    /// The path's centre line. Null until <see cref="Prepare"/>
    /// has been called, and for a path that can't be driven on.
    /// </summary>
    public PathSpline centerLineSpline => mCenterLineSpline!;
    public PathSpline racingLineSpline => mRacingLineSpline!;

    public int startGateID { get => mStartGateID; set => mStartGateID = value; }
    public bool isCrashLane { get => mIsCrashLane; set => mIsCrashLane = value; }
    public bool crashLaneForAnyLayout { get => mCrashLaneForAnyLayout; set => mCrashLaneForAnyLayout = value; }
    public int crashSplineForLayout { get => mCrashSplineForLayout; set => mCrashSplineForLayout = value; }
    public bool crashHasMaxRotation { get => mCrashHasMaxRotation; set => mCrashHasMaxRotation = value; }
    public float crashMaxRotationValue { get => mCrashMaxRotationValue; set => mCrashMaxRotationValue = value; }
    public bool crashHasMinRotation { get => mCrashHasMinRotation; set => mCrashHasMinRotation = value; }
    public float crashMinRotationValue { get => mCrashMinRotationValue; set => mCrashMinRotationValue = value; }
    public bool setParticleTypePerGate { get => mSetParticleTypePerGate; set => mSetParticleTypePerGate = value; }
    public GateParticleType[] gateParticleType { get => mGateParticleType; set => mGateParticleType = value; }
    public AttackMode[] attackModeData { get => mAttackModeData; set => mAttackModeData = value; }

    /// <summary>
    /// The smallest turn between two gates that counts as a corner, in degrees. The
    /// search for corners starts with this angle and lowers it if it finds too few.
    /// </summary>
    public float minTurnDegreesForCorner { get; set; } = 3;

    private SplineData CurrentSplineData => mSplineData[(int)mSplineMode];

    public void SetSplineMode(SplineMode mode) => mSplineMode = mode;
    public void AppendPoint(SimVector3 p) => points.Add(p);
    public void InsertPoint(int index, SimVector3 p) => points.Insert(index, p);
    public void RemoveLastPoint() => points.RemoveAt(points.Count - 1);
    public void RemoveAllPoints() => points.Clear();
    public void ReversePoints() => points.Reverse();

    public PathEditHelper GetEditHelper() => new(this);

    public int GetPointCount() => points.Count;
    public int GetSegmentCount() => segments?.Length ?? 0;
    public float GetSegmentLength(int i) => segments![i].length;
    public float GetSegmentStartLength(int i) => segments![i].startLength;
    public float GetSegmentEndLength(int i) => segments![i].endLength;

    public int FindSegment(float offset)
    {
        var allSegments = segments!;
        for (var i = 0; i < allSegments.Length; i++)
            if (allSegments[i].startLength <= offset && offset < allSegments[i].endLength)
                return i;
        return allSegments.Length - 1;
    }

    public SimVector3 GetPosition(Segment segment, float t)
    {
        float t2 = t * t, t3 = t2 * t;
        return segment.startPos * (1.5f * t3 - 2.5f * t2 + 1)
            + segment.startCtrl * (t2 - 0.5f * t3 - 0.5f * t)
            + segment.endCtrl * (0.5f * t3 - 0.5f * t2)
            + segment.endPos * (0.5f * t + 2 * t2 - 1.5f * t3);
    }

    public SimVector3 GetTangent(Segment segment, float t)
    {
        var t2 = t * t;
        return segment.startPos * (4.5f * t2 - 5 * t)
            + segment.startCtrl * (2 * t - 1.5f * t2 - 0.5f)
            + segment.endCtrl * (1.5f * t2 - t)
            + segment.endPos * (0.5f + 4 * t - 4.5f * t2);
    }

    /// <summary>The curve's second derivative at this parameter, which points to the inside of the bend.</summary>
    public SimVector3 GetNormal(Segment segment, float t) =>
        segment.startPos * (9 * t - 5) + segment.startCtrl * (2 - 3 * t) + segment.endCtrl * (3 * t - 1)
        + segment.endPos * (4 - 9 * t);

    public SimVector3 GetNormal(int i, float segpos) =>
        GetNormal(segments![i], GetReparam(segments[i], segpos / segments[i].length));

    public SimVector3 GetPosition(int i, float segpos) =>
        GetPosition(segments![i], GetReparam(segments[i], segpos / segments[i].length));

    public SimVector3 GetTangent(int i, float segpos) =>
        GetTangent(segments![i], GetReparam(segments[i], segpos / segments[i].length));

    public SimVector3 GetDivisionPosition(Segment[] segments, int i, float t) => GetPosition(segments[i], t);

    /// <summary>Converts a share of a segment's length to the curve parameter.</summary>
    public float GetReparam(Segment segment, float u)
    {
        if (u <= 0) return 0;
        if (u >= 1) return 1;
        var k = 0;
        while (k < mStepCount - 1 && u >= segment.precomps[k + 1]) k++;
        var share = (u - segment.precomps[k]) / (segment.precomps[k + 1] - segment.precomps[k]);
        return SimMathf.Lerp(segment.parameters[k], segment.parameters[k + 1], share);
    }

    public Gate GetFirstGate()
    {
        if (mGates.Count == 0) Debug.LogError("No Gates are generated for path");
        return mGates[0];
    }

    public Gate GetLastGate() => mGates[^1];

    public Gate? FindNextGateOfType(Gate? gate, GateType type)
    {
        if (gate == null) return null;
        for (int step = 1, i = gate.id + 1; step <= mGates.Count; step++, i++)
        {
            if (i >= mGates.Count)
            {
                if (mTrackType == Type.Line) return null;
                i = 0;
            }
            if (mGates[i].gateType == type) return mGates[i];
        }
        return null;
    }

    public Gate? FindNextGateOfType(Gate? gate, params ReadOnlySpan<GateType> types)
    {
        if (gate == null) return null;
        for (int step = 1, i = gate.id + 1; step <= mGates.Count; step++, i++)
        {
            if (i >= mGates.Count)
            {
                if (mTrackType == Type.Line) return null;
                i = 0;
            }
            if (types.Contains(mGates[i].gateType)) return mGates[i];
        }
        return null;
    }

    public SimVector3 GetRacingLinePositionForGate(int id) =>
        racingLineSpline.splinePositions[mGates[id].racingLineStart].position;

    public float EstimateGateDistance(Gate gate, float splineLength) =>
        mTrackType == Type.Line ? -1 : splineLength / mGates.Count * gate.id;

    /// <summary>
    /// Builds the splines, gates and corners from the path's points. The matrix places the path in the world.
    /// </summary>
    public void Prepare(Matrix4x4 matrix, bool shouldCalculateCorners)
    {
        SetSplineMode(SplineMode.Layout);
        Build();
        SetSplineMode(SplineMode.RacingLine);
        Build();
        SetSplineMode(SplineMode.Layout);
        mPathWidth = mTrackType == Type.Line ? 3.5f : 7;
        if (racingLineData.divisions == null || racingLineData.points.Count <= 2) return;

        CalculateGates(matrix);
        CalculateRuntimeSplines(matrix);
        if (!shouldCalculateCorners) return;

        CalculateCorners(minTurnDegreesForCorner);
        CalculateStraights();
        CalculateLockUpZones();
        CalculateGateDistanceToBrakingGates();
    }

    /// <summary>Builds the curve segments of the current spline mode, and the points along them.</summary>
    public void Build()
    {
        var data = CurrentSplineData;
        var count = data.points.Count;
        data.length = 0;
        if (count <= 1)
        {
            data.segments = null;
            data.divisions = null;
            return;
        }

        mPrecompDiv = 1f / mStepCount;
        data.segments = CalculateSegments(data);
        data.divisions = CalculateDivisions(data.segments);
        mBuildNum++;
    }

    private Segment[] CalculateSegments(SplineData data)
    {
        var count = data.points.Count;
        var newSegments = new Segment[mTrackType == Type.Loop ? count : count - 1];
        for (var i = 0; i < newSegments.Length; i++)
        {
            var segment = newSegments[i] = new()
            {
                startPos = Point(i), startCtrl = Point(i - 1), endPos = Point(i + 1), endCtrl = Point(i + 2),
                startLength = data.length,
            };
            BuildSegment(segment);
            data.length += segment.length;
            segment.endLength = data.length;
        }
        return newSegments;

        SimVector3 Point(int index) => data.points[PathUtility.CalculatePathIndex(index, count, mTrackType)];
    }

    private SimVector3[] CalculateDivisions(Segment[] newSegments)
    {
        var segmentPoints = new SimVector3[newSegments.Length * mStepCount + 1];
        segmentPoints[0] = GetPosition(newSegments[0], 0);
        for (var i = 0; i < newSegments.Length; i++)
        for (var k = 1; k <= mStepCount; k++)
            segmentPoints[i * mStepCount + k] = GetPosition(newSegments[i], (float)k / mStepCount);
        return segmentPoints;
    }

    /// <summary>Creates the path's racing line anew, so that it cuts the corners.</summary>
    public void ResetRacingLine()
    {
        if (mSplineMode != SplineMode.RacingLine) return;

        const float maxTurnAngle = 80;
        var linePoints = new List<SimVector3>(layout.points);
        if (linePoints.Count > 3 && mTrackType == Type.Loop)
        {
            for (var i = 0; i < linePoints.Count; i++)
            {
                var previousPoint = linePoints[PathUtility.WrapIndex(i - 1, linePoints.Count)];
                var nextPoint = linePoints[PathUtility.WrapIndex(i + 1, linePoints.Count)];
                SimVector3 entryDirection = linePoints[i] - previousPoint, exitDirection = nextPoint - linePoints[i];
                var sideDirection = SimVector3.Cross(nextPoint - previousPoint, SimVector3.up).normalized;
                var turnAngle = SimMathf.Min(SimVector3.Angle(entryDirection, exitDirection), maxTurnAngle);
                var shift = sideDirection * (mPathWidth / 2 * (turnAngle / maxTurnAngle));
                linePoints[i] += SimVector3.Cross(entryDirection, exitDirection).y <= 0 ? shift : -shift;
            }
        }
        racingLineData.points = linePoints;
        Build();
    }

    private void BuildSegment(Segment segment)
    {
        float[] parameters = new float[mStepCount + 1], cumulativeLengthShares = new float[mStepCount + 1];
        var previous = segment.startPos;
        for (var k = 1; k <= mStepCount; k++)
        {
            parameters[k] = parameters[k - 1] + mPrecompDiv;
            var position = GetPosition(segment, parameters[k]);
            segment.length += SimVector3.Distance(previous, position);
            cumulativeLengthShares[k] = segment.length;
            previous = position;
        }
        // Two equal points make a segment of length 0. Skips the
        // division for it, because dividing by 0 gives no valid numbers.
        if (segment.length > 0)
            for (var k = 1; k <= mStepCount; k++)
                cumulativeLengthShares[k] /= segment.length;
        parameters[mStepCount] = cumulativeLengthShares[mStepCount] = 1;
        segment.parameters = parameters;
        segment.precomps = cumulativeLengthShares;
    }

    private void CalculateGates(Matrix4x4 matrix)
    {
        if (layout.points.Count < 2) return;

        var loop = mTrackType == Type.Loop;
        var sampleCount = Math.Max((int)(layout.length / MetresBetweenPathGates), MinPathPointCount);
        var spline = new PathSpline(ToWorldPositions(layout.points, matrix), mTrackType, sampleCount);
        // On a loop, leaves out the last sample, because it is the same point as the first.
        var count = loop ? sampleCount - 1 : sampleCount;
        mGates = new(count);
        for (var i = 0; i < count; i++)
        {
            ref var sample = ref spline.splinePositions[i];
            mGates.Add(new()
            {
                id = i,
                position = sample.position,
                unblendedNormal = sample.forward,
                unblendedTangent = sample.right,
                gateType = loop && (i == 0 || i == sampleCount / 3 || i == 2 * (sampleCount / 3))
                    ? GateType.Sector
                    : GateType.Normal,
            });
        }
        gateCount = count;
    }

    private void CalculateRuntimeSplines(Matrix4x4 matrix)
    {
        var loop = mTrackType == Type.Loop;
        var racingLineSampleCount = racingLineData.divisions!.Length;
        var racing = mRacingLineSpline =
            new(ToWorldPositions(racingLineData.points, matrix), mTrackType,
                loop ? racingLineSampleCount / 2 : racingLineSampleCount);
        var centerLine = mCenterLineSpline =
            new(ToWorldPositions(layout.points, matrix), mTrackType, layout.divisions!.Length);

        foreach (var gate in mGates)
        {
            gate.centerLineStart =
                centerLine.FindClosestPointIDToPosition(gate.position, EstimateGateDistance(gate, centerLine.length));
            gate.racingLineStart =
                racing.FindClosestPointIDToPosition(gate.position, EstimateGateDistance(gate, racing.length));

            ref var racingLinePosition = ref racing.splinePositions[gate.racingLineStart];
            gate.normal = racingLinePosition.forward;
            gate.tangent = racingLinePosition.right;
            gate.startDistance = racingLinePosition.pathDistance;
            if (!loop) continue;

            var offset = SimVector3.Dot(racingLinePosition.position - gate.position, gate.unblendedTangent);
            gate.normalizedLeftEdge = SimMathf.Clamp((-MaxDistanceFromCenter - offset) / mPathWidth, -1, 0);
            gate.normalizedRightEdge = SimMathf.Clamp((MaxDistanceFromCenter - offset) / mPathWidth, 0, 1);
        }

        foreach (var gate in mGates)
        {
            var next = mGates[PathUtility.CalculatePathIndex(gate.id + 1, gateCount, mTrackType)];
            gate.centerLineEnd = next.centerLineStart;
            gate.racingLineEnd = next.racingLineStart;
            gate.endDistance = next.startDistance;
            gate.distance = gate.endDistance - gate.startDistance;
            if (gate.distance < 0) gate.distance += racing.length;
            CalculateRacingLineAngle(gate);
        }
    }

    public void CalculateRacingLineAngle(Gate gate) =>
        gate.racingLineAngle =
            MeasureTurnAngle(racingLineSpline.splinePositions, gate.racingLineStart, gate.racingLineEnd);

    private float MeasureTurnAngle(PathSpline.SplinePosition[] samples, int from, int to)
    {
        // On a path that isn't a closed lap, the range may end before it starts. Returns 0
        // then, because a car can't go on from the end of such a path to its beginning.
        if (mTrackType == Type.Line && to < from) return 0;

        var angle = 0f;
        for (var i = from; i != to;)
        {
            var next = PathUtility.WrapIndex(i + 1, samples.Length);
            angle += SimVector3.AngleAlreadyNormalized(samples[i].forward, samples[next].forward);
            i = next;
        }
        return angle;
    }

    private static SimVector3[] ToWorldPositions(List<SimVector3> points, Matrix4x4 matrix)
    {
        var worldPositions = new SimVector3[points.Count];
        for (var i = 0; i < worldPositions.Length; i++) worldPositions[i] = matrix.MultiplyPoint3x4(points[i]);
        return worldPositions;
    }
}

/// <summary>A path and the matrix that places it in the world.</summary>
public class PathDataComponent
{
    public PathData mTrackData = new();
    public Matrix4x4 mMatrix = Matrix4x4.identityMatrix;

    public PathData data => mTrackData;
    public Matrix4x4 matrix { get => mMatrix; set => mMatrix = value; }

    /// <summary>
    /// Prepares the path. Corners are only calculated for the lap and for the pit-lane entry and exit.
    /// </summary>
    public void Prepare(bool isPitlaneEntryOrExit) =>
        mTrackData.Prepare(mMatrix, mTrackData.type == PathData.Type.Loop || isPitlaneEntryOrExit);

    /// <summary>Creates evenly spaced gates along a line parallel to the path.</summary>
    /// <param name="side">The line's distance from the path, positive to the left.</param>
    public static List<PathData.Gate> CalculateGates(PathData trackData, Matrix4x4 transform, float side,
        float gateDistance)
    {
        var pathPoints = trackData.layout.points.ToArray();
        if (pathPoints.Length < 2) return [];
        for (var i = 0; i < pathPoints.Length; i++)
            pathPoints[i] += SimVector3.Cross((pathPoints[(i + 1) % pathPoints.Length] - pathPoints[i]).normalized,
                SimVector3.up) * side;
        for (var i = 0; i < pathPoints.Length; i++) pathPoints[i] = transform.MultiplyPoint3x4(pathPoints[i]);

        const int minSampleCount = 8;
        var samples = new PathSpline(pathPoints, trackData.type,
            Math.Max((int)(trackData.layout.length / gateDistance), minSampleCount)).splinePositions;
        var loop = trackData.type == PathData.Type.Loop;
        var gates = new List<PathData.Gate>();
        for (var i = 0; i < (loop ? samples.Length - 1 : samples.Length); i++)
            gates.Add(new()
            {
                id = i, position = samples[i].position, unblendedNormal = samples[i].forward,
                unblendedTangent = samples[i].right
            });
        foreach (var gate in gates)
        {
            var previousGate = gates[PathUtility.CalculatePathIndex(gate.id - 1, gates.Count, trackData.type)];
            var nextGate = gates[PathUtility.CalculatePathIndex(gate.id + 1, gates.Count, trackData.type)];
            gate.normal = (nextGate.position - previousGate.position).normalized;
            gate.normal.y = (nextGate.position - gate.position).normalized.y;
            gate.normal = gate.normal.normalized;
            gate.tangent = SimVector3.Cross(SimVector3.up, gate.normal);
        }
        return gates;
    }

    public static PathData.Gate? GetClosestGate(IReadOnlyList<PathData.Gate> gates, SimVector3 position)
    {
        PathData.Gate? closestGate = null;
        foreach (var gate in gates)
            if (closestGate == null || SimVector3.Distance(gate.position, position)
                < SimVector3.Distance(closestGate.position, position))
                closestGate = gate;
        return closestGate;
    }
}
