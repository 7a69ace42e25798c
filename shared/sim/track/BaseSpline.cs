/*
 * Evaluates a curve whose items each hold a vertex and the cubic segment that starts there. The
 * Eval methods turn the curve parameter into a segment and a time within it; segments get equal
 * shares of the parameter, however long they are. A derived class calculates the coefficients in
 * UpdateSegment and sets _recalcSegmentsLength after a change, so that lengths are measured again
 * on demand. The methods ending in Parametrized take metres, and throw until
 * ParametrizeByArcLength has built their table.
 */
namespace VLTShared;

public enum SplineTypes { Open, Closed }

public enum SplinePlaneTypes { XZ, XY, YZ }

public struct PositionTangent
{
    public SimVector3 Position, Tangent;
}

public struct CurveFrame
{
    public SimVector3 Position, Tangent, Normal, Binormal;
}

/// <summary>
/// A curve of cubic segments, one between each pair of vertices. Positions are given by a
/// parameter from 0 to 1 or, once the length table has been built, by metres from the start.
/// </summary>
public abstract class BaseSpline
{
    public sealed class ItemData
    {
        public SimVector3 Position;

        /// <summary>The coefficients of the segment that starts at this vertex: A + B·t + C·t² + D·t³.</summary>
        public SimVector3 A, B, C, D;

        /// <summary>
        /// Valid only after ProcessLength. AccumulatedLength includes this segment: with lengths of
        /// 10 and 15 metres, the second item holds 25.
        /// </summary>
        public float Length, AccumulatedLength;

        public SimVector3 EvalPosition(float t) => A + t * (B + t * (C + t * D));
        public SimVector3 EvalFirstDerivative(float t) => B + t * (2 * C + 3 * t * D);
        public SimVector3 EvalSecondDerivative(float t) => 2 * C + 6 * t * D;
        public SimVector3 EvalThirdDerivative(float t) => 6 * D;
        public float EvalSpeed(float t) => EvalFirstDerivative(t).magnitude;
        public SimVector3 EvalTangent(float t) => EvalFirstDerivative(t).normalized;
        public float EvalLength() => EvalLength(0, 1);

        public float EvalLength(float from, float to)
        {
            // Maps the nodes from -1..1 to the range. For 0 to 1, both values are 0.5, so the node
            // 0.5384693 samples the speed at about 0.769. The weights add up to 2, hence the
            // factor of half the range.
            float halfRange = (float)((to - (double)from) / 2), midpoint = (float)((to + (double)from) / 2), sum = 0;
            for (var i = 0; i < QuadratureNodes.Length; i++)
                sum += QuadratureWeights[i] * EvalSpeed(halfRange * QuadratureNodes[i] + midpoint);
            return halfRange * sum;
        }

        /// <summary>
        /// Measures the length of this segment. Takes the length of the
        /// curve before the segment, and returns the length including it.
        /// </summary>
        public float ProcessLength(float currentLength)
        {
            Length = EvalLength();
            return AccumulatedLength = currentLength + Length;
        }
    }

    public sealed class ArcLengthParametrization
    {
        /// <summary>
        /// Entry i of tsSlope belongs to the interval from sample i - 1 to sample i, so lookups
        /// start at entry 1.
        /// </summary>
        public float[] sSample = [], tSample = [], tsSlope = [];
        public float L;

        public float GetApproximateTimeParameter(float s)
        {
            if (s <= 0) return 0;
            if (s >= L) return 1;

            var foundIndex = Array.BinarySearch(sSample, s);
            // k is the sample that ends the interval around s. If s isn't a sample, BinarySearch
            // returns the complement of the next larger one's index: with samples at 0, 10 and 20,
            // s = 12 gives ~2, so k is 2.
            var k = foundIndex >= 0 ? Math.Max(foundIndex, 1) : ~foundIndex;
            return tSample[k - 1] + tsSlope[k] * (s - sSample[k - 1]);
        }
    }

    private const float FlatCurveTolerance = Mathfex.ZeroTolerance;

    // Five-point Gauss-Legendre quadrature, which is accurate enough for the length of a cubic curve.
    private static readonly float[] QuadratureNodes = [0f, -0.5384693f, 0.5384693f, -0.9061798f, 0.9061798f];
    private static readonly float[] QuadratureWeights = [0.5688889f, 0.4786287f, 0.4786287f, 0.2369269f, 0.2369269f];

    /// <summary>
    /// Null until ParametrizeByArcLength runs. The table is a snapshot, so it must be built again
    /// after the vertices change.
    /// </summary>
    protected ArcLengthParametrization? _parametrization;
    protected readonly List<ItemData> _data = [];
    protected SplineTypes _type;
    /// <summary>
    /// True while the stored lengths may be out of date. Without it, CalcTotalLength would return
    /// the old length after an edit.
    /// </summary>
    protected bool _recalcSegmentsLength = true;
    protected SplinePlaneTypes _creationPlane;

    public abstract SplineTypes SplineType { get; set; }
    public abstract void AddVertexFirst(SimVector3 p);
    public abstract void AddVertexLast(SimVector3 p);
    public abstract void RemoveVertex(int index);
    public abstract void Clear();
    public abstract void InsertBefore(int index, SimVector3 p);
    public abstract void InsertAfter(int index, SimVector3 p);
    public abstract SimVector3 GetVertex(int index);
    public abstract void SetVertex(int index, SimVector3 p);

    public int VertexCount => _data.Count;
    /// <summary>
    /// A closed curve has one segment more, from the last vertex back to the first. In an open
    /// curve, no segment starts at the last vertex, so only its position counts.
    /// </summary>
    public int SegmentCount => _type == SplineTypes.Open ? _data.Count - 1 : _data.Count;
    public bool Valid => _data.Count > 1;

    public SimVector3 EvalPosition(float t)
    {
        var (item, u) = FindSegmentAndTimeWithinIt(t);
        return item.EvalPosition(u);
    }

    public void EvalPosition(float t, out SimVector3 position) => position = EvalPosition(t);

    public SimVector3 EvalTangent(float t)
    {
        var (item, u) = FindSegmentAndTimeWithinIt(t);
        return item.EvalTangent(u);
    }

    public void EvalTangent(float t, out SimVector3 tangent) => tangent = EvalTangent(t);

    public PositionTangent EvalPositionTangent(float t)
    {
        var (item, u) = FindSegmentAndTimeWithinIt(t);
        return new() { Position = item.EvalPosition(u), Tangent = item.EvalTangent(u) };
    }

    public void EvalPositionTangent(float t, out PositionTangent result) => result = EvalPositionTangent(t);

    public void EvalFrame(float t, out CurveFrame frame)
    {
        var (item, u) = FindSegmentAndTimeWithinIt(t);
        var d1 = item.EvalFirstDerivative(u);
        var secondDerivative = item.EvalSecondDerivative(u);
        frame.Position = item.EvalPosition(u);
        frame.Tangent = d1.normalized;
        // Removes the part of the second derivative that lies along the tangent; the extra scale
        // disappears in normalising. With d1 = (2, 0, 0) and a second derivative of (1, 3, 0),
        // this gives (0, 12, 0), normalised to (0, 1, 0).
        frame.Normal = (SimVector3.Dot(d1, d1) * secondDerivative - SimVector3.Dot(d1, secondDerivative) * d1)
            .normalized;
        frame.Binormal = SimVector3.Cross(frame.Tangent, frame.Normal);
    }

    public float EvalCurvature(float t)
    {
        var (item, u) = FindSegmentAndTimeWithinIt(t);
        var d1 = item.EvalFirstDerivative(u);
        var squaredSpeed = SimVector3.Dot(d1, d1);
        if (squaredSpeed < FlatCurveTolerance) return 0;
        // The squared speed to the power of 1.5 is the speed cubed. A first derivative of 10 and a
        // perpendicular second derivative of 5 give 50 / 1000 = 0.05, a radius of 20 metres.
        return SimVector3.Cross(d1, item.EvalSecondDerivative(u)).magnitude / SimMathf.Pow(squaredSpeed, 1.5f);
    }

    public float EvalTorsion(float t)
    {
        var (item, u) = FindSegmentAndTimeWithinIt(t);
        var binormal = SimVector3.Cross(item.EvalFirstDerivative(u), item.EvalSecondDerivative(u));
        var squaredLength = SimVector3.Dot(binormal, binormal);
        // On a straight stretch the two derivatives are parallel, so their cross product vanishes
        // and would cause a division by zero.
        return squaredLength < FlatCurveTolerance
            ? 0
            : SimVector3.Dot(binormal, item.EvalThirdDerivative(u)) / squaredLength;
    }

    public SimVector3 EvalPositionParametrized(float s) => EvalPosition(GetApproximateTimeParameter(s));
    public SimVector3 EvalTangentParametrized(float s) => EvalTangent(GetApproximateTimeParameter(s));

    public PositionTangent EvalPositionTangentParametrized(float s) =>
        EvalPositionTangent(GetApproximateTimeParameter(s));

    public void EvalFrameParametrized(float s, out CurveFrame frame) =>
        EvalFrame(GetApproximateTimeParameter(s), out frame);

    public float EvalCurvatureParametrized(float s) => EvalCurvature(GetApproximateTimeParameter(s));
    public float EvalTorsionParametrized(float s) => EvalTorsion(GetApproximateTimeParameter(s));

    public float CalcTotalLength()
    {
        if (!Valid) return 0;
        RecalcSegmentsLength();
        return _data[SegmentCount - 1].AccumulatedLength;
    }

    public float LengthToTime(float s) => LengthToTime(s, 32, 1e-5f);

    /// <summary>
    /// Converts a distance of s metres to the curve parameter, by Newton's method with bisection as a fallback.
    /// </summary>
    public float LengthToTime(float s, int iterations, float tolerance)
    {
        if (!Valid) return 0;
        // Also brings the accumulated lengths up to date, which the search below reads.
        var total = CalcTotalLength();
        if (s <= 0) return 0;
        if (s >= total) return 1;

        // This segment ends beyond s, so its length is above zero. With segments ending at 10, 25
        // and 45 metres, s = 30 gives segment 2, s becomes 5 and the first guess is 5 / 20 = 0.25.
        var segment = FindSegmentEndingAfter(s);
        var item = _data[segment];
        if (segment > 0) s -= _data[segment - 1].AccumulatedLength;

        float u = s / item.Length, lowerBound = 0, upperBound = 1;
        for (var i = 0; i < iterations; i++)
        {
            var lengthDifference = item.EvalLength(0, u) - s;
            if (SimMathf.Abs(lengthDifference) <= tolerance) break;

            // The speed is the derivative of the length, which gives Newton's step. If the step
            // leaves the bounds, as it does when the speed is zero, the middle of the remaining
            // range is taken instead.
            var candidate = u - lengthDifference / item.EvalSpeed(u);
            if (lengthDifference > 0)
            {
                if (candidate <= lowerBound) candidate = (lowerBound + u) / 2;
                upperBound = u;
            }
            else
            {
                if (candidate >= upperBound) candidate = (upperBound + u) / 2;
                lowerBound = u;
            }
            u = candidate;
        }
        return (u + segment) / SegmentCount;
    }

    /// <summary>
    /// Builds the table that converts metres to the curve parameter.
    /// Returns the curve's length, or -1 if it has fewer than two vertices.
    /// </summary>
    public float ParametrizeByArcLength(int pointCount)
    {
        if (!Valid) return -1;

        var length = CalcTotalLength();
        // There is one sample more than intervals, and entry 0 stays 0. pointCount must be at
        // least 1.
        float[] s = new float[pointCount + 1], t = new float[pointCount + 1], slopes = new float[pointCount + 1];
        for (var i = 1; i <= pointCount; i++)
        {
            // The last sample is set directly, so that rounding can't leave it short of L and
            // lookups just below L still find an interval.
            var last = i == pointCount;
            s[i] = last ? length : length / pointCount * i;
            t[i] = last ? 1 : LengthToTime(s[i]);
            slopes[i] = (t[i] - t[i - 1]) / (s[i] - s[i - 1]);
        }
        _parametrization = new() { sSample = s, tSample = t, tsSlope = slopes, L = length };
        return length;
    }

    protected abstract void UpdateSegment(int index);

    private float GetApproximateTimeParameter(float s) =>
        (_parametrization ?? throw new InvalidOperationException("The spline has no arc-length table yet."))
        .GetApproximateTimeParameter(s);

    private int FindSegmentEndingAfter(float s)
    {
        int low = 0, high = SegmentCount - 1;
        while (low < high)
        {
            var middleIndex = (low + high) / 2;
            if (_data[middleIndex].AccumulatedLength > s)
                high = middleIndex;
            else
                low = middleIndex + 1;
        }
        return low;
    }

    public void GetSegmentIndexAndTime(float time, out int segmentIndex, out float segmentTime)
    {
        var count = SegmentCount;
        if (time <= 0)
        {
            segmentIndex = 0;
            segmentTime = 0;
        }
        else if (time >= 1)
        {
            segmentIndex = count - 1;
            segmentTime = 1;
        }
        else
        {
            // With 4 segments, time 0.6 gives segment 2 and a time of (0.6 - 0.5) / 0.25 = 0.4
            // within it. Min is needed because count * time can round up to count when time is
            // just below 1.
            segmentIndex = Math.Min((int)(count * time), count - 1);
            segmentTime = (time - (float)segmentIndex / count) / (1f / count);
        }
    }

    private (ItemData Item, float Time) FindSegmentAndTimeWithinIt(float t)
    {
        GetSegmentIndexAndTime(t, out var segment, out var time);
        return (_data[segment], time);
    }

    public void RecalcSegmentsLength()
    {
        if (!_recalcSegmentsLength) return;
        var running = 0f;
        // Must go in order, because each segment adds its length to the total of those before it.
        for (var i = 0; i < SegmentCount; i++) running = _data[i].ProcessLength(running);
        _recalcSegmentsLength = false;
    }
}
