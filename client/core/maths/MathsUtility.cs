/*
 * Hands most of the client's arithmetic to SimMathf and does only a few calculations itself, such
 * as normalising, wrapping and averaging. The moving average is the one part of MathsUtility that
 * keeps state: vectors are pushed into a ring of fixed length, then GetVector works out the mean.
 * StatisticsUtility draws its samples through RandomUtility, so each sample moves the shared
 * generator on and changes the numbers that later callers get. The small classes at the end hold
 * plain values in fields that can be changed.
 */
using System.Numerics;

/// <summary>
/// Arithmetic for the client. Most functions only call the simulation's
/// function of the same name, so that both give the same result.
/// </summary>
public static class MathsUtility
{
    /// <summary>
    /// As a const it is fixed at compile time, so the simulation's value must stay a const too.
    /// </summary>
    public const double squareMagnitudeThresholdForSafeNormalize = SimMathf.squareMagnitudeThresholdForSafeNormalize;

    public static bool Approximately(float a, float b) => SimMathf.Approximately(a, b);
    public static bool Approximately(float a, float b, float tolerance) => SimMathf.Approximately(a, b, tolerance);
    public static bool ApproximatelyZero(float a) => SimMathf.ApproximatelyZero(a);
    public static bool CanBeSafelyNormalized(Vector3 vector) => SimMathf.CanBeSafelyNormalized(vector);

    /// <summary>
    /// The position of a value in a range: 0 at the minimum and 1 at the maximum, also 1 if
    /// both are equal. Note the order of the parameters: the maximum, then the minimum.
    /// </summary>
    public static float NormaliseValue(float value, float max, float min) =>
        (float)NormaliseValue((double)value, max, min);

    /// <summary>
    /// For example, 15 between a maximum of 20 and a minimum of 10 gives 5 / 10 = 0.5, and 25 gives
    /// 1. A maximum below the minimum reverses the direction: 2 with maximum 0 and minimum 10 gives
    /// -8 / -10 = 0.8. The float overload casts its value to double to reach this one; without the
    /// cast it would call itself.
    /// </summary>
    public static double NormaliseValue(double value, double max, double min)
    {
        // The comparison is exact, so a tiny range still divides; only equal bounds would give
        // infinity or NaN.
        if (max != min) return Math.Clamp((value - min) / (max - min), 0, 1);
        Debug.Log("Math Error: Tried to normalise a value between a range of 0 -> div0 -> inf");
        return 1;
    }

    public static int ClampToInt(float value, int min, int max) => SimMathf.ClampToInt(value, min, max);
    public static float DistanceToRange(float value, float min, float max) => SimMathf.DistanceToRange(value, min, max);

    /// <summary>
    /// Wraps an index round: after the maximum comes the minimum, and before the minimum the
    /// maximum. The value may lie outside the range by at most the number of values in it.
    /// </summary>
    public static int Wrap(int value, int min, int max)
    {
        // Both bounds count as values, hence the 1: from 0 to 4 there are 5, so 5 becomes 0 and -1
        // becomes 4. There is just one correction, so 10 would become 5 and still be outside.
        var count = max - min + 1;
        return value < min ? value + count : value > max ? value - count : value;
    }

    /// <summary>
    /// Here the bounds are the same point on a circle, so the step is max - min without the 1, and
    /// it repeats from any distance: 725f in 0 to 360 becomes 5. Both 0 and 360 stay as they are.
    /// The maximum must be greater than the minimum, because each pass moves by their difference.
    /// Three int arguments choose the other overload.
    /// </summary>
    public static float Wrap(float value, float min, float max)
    {
        while (value < min) value += max - min;
        while (value > max) value -= max - min;
        return value;
    }

    public static long Lerp(long a, long b, float t) => SimMathf.Lerp(a, b, t);
    public static float RoundToDecimal(float value) => SimMathf.RoundToDecimal(value);
    public static float RoundToDecimal(float value, int decimals) => SimMathf.RoundToDecimal(value, decimals);
    public static float RoundToScale(float value, float scale) => SimMathf.RoundToScale(value, scale);
    public static int RoundToNearestThousand(int value) => SimMathf.RoundToNearestThousand(value);
    public static int RoundToNearestThousand(float value) => SimMathf.RoundToNearestThousand(value);
    public static int RoundToNearestHundredThousands(int value) => SimMathf.RoundToNearestHundredThousands(value);
    public static float NextMultipleOf(float value, float step) => SimMathf.NextMultipleOf(value, step);
    public static int NextMultipleOf(int value, int step) => SimMathf.NextMultipleOf(value, step);
    public static float PreviousMultipleOf(float value, float step) => SimMathf.PreviousMultipleOf(value, step);
    public static int PreviousMultipleOf(int value, int step) => SimMathf.PreviousMultipleOf(value, step);
    public static float NearestMultipleOf(float value, float step) => SimMathf.NearestMultipleOf(value, step);
    public static int NearestMultipleOf(int value, int step) => SimMathf.NearestMultipleOf(value, step);
    public static float Mean(IReadOnlyList<int> values) => SimMathf.Mean(values);
    public static float Mean(IReadOnlyList<float> values) => SimMathf.Mean(values);
    public static float Variance(IReadOnlyList<int> values) => SimMathf.Variance(values);
    public static float StdDev(IReadOnlyList<int> values) => SimMathf.StdDev(values);
    public static void CoalesceRanges(List<(float start, float end)> ranges) => SimMathf.CoalesceRanges(ranges);
    public static float NormalizeEulerAngle01(float degrees) => SimMathf.NormalizeEulerAngle01(degrees);
    /// <summary>
    /// Nothing is wrapped or limited: 0.25 gives 90, 1 gives 360 and 1.5 gives 540.
    /// </summary>
    public static float EulerAngleFromNormalized(float value) => value * 360;

    /// <summary>
    /// The point is assigned even when the result is false, so check the result before using it.
    /// </summary>
    public static bool LinePlaneIntersection(
        out Vector3 point, Vector3 linePosition, Vector3 lineDirection, Vector3 planeNormal, Vector3 planePoint)
    {
        var hasIntersection = SimMathf.LinePlaneIntersection(out var intersection, linePosition, lineDirection,
            planeNormal, planePoint);
        point = intersection;
        return hasIntersection;
    }

    /// <summary>The average of the most recent vectors.</summary>
    public sealed class Vector3MovingAverage(int length)
    {
        /// <summary>
        /// One index in the three arrays belongs to one vector, so they must be written together.
        /// The length must be at least 1.
        /// </summary>
        private readonly float[] x = new float[length], y = new float[length], z = new float[length];
        /// <summary>
        /// The first is the slot to write next, which holds the oldest vector once the ring is
        /// full; the second counts the slots in use.
        /// </summary>
        private int insertionPtr, currentEntries;

        /// <summary>
        /// Holds the result of the last GetVector call, so pushing or resetting doesn't change it.
        /// </summary>
        public Vector3 mCurrentPosition { get; private set; }

        public void PushVector(Vector3 vector)
        {
            x[insertionPtr] = vector.X;
            y[insertionPtr] = vector.Y;
            z[insertionPtr] = vector.Z;
            // With a length of 3, the fourth vector goes into slot 0 and replaces the oldest.
            insertionPtr = (insertionPtr + 1) % x.Length;
            currentEntries = Math.Min(currentEntries + 1, x.Length);
        }

        /// <summary>
        /// Push a vector first: with no entries, each component is 0 / 0, which is NaN.
        /// </summary>
        public Vector3 GetVector() => mCurrentPosition = new(
            GetMovingAverage(x, currentEntries), GetMovingAverage(y, currentEntries),
            GetMovingAverage(z, currentEntries));

        /// <summary>
        /// The order of the entries doesn't matter to a mean, and slots fill from 0, so the first
        /// count values are the right ones even before the ring is full. The count must lie between
        /// 1 and the array's length, since the sum is divided by it.
        /// </summary>
        public static float GetMovingAverage(float[] values, int count)
        {
            var sum = 0f;
            for (var i = 0; i < Math.Min(count, values.Length); i++) sum += values[i];
            return sum / count;
        }

        /// <summary>
        /// The old numbers stay in the arrays, but a count of 0 keeps them out of the mean until
        /// they are overwritten.
        /// </summary>
        public void Reset() => insertionPtr = currentEntries = 0;
        public void Clear() => Reset();
    }
}

public static class StatisticsUtility
{
    /// <summary>
    /// A new member needs its own branch in GetSampleFromDistribution, which returns 0 for values
    /// it doesn't know.
    /// </summary>
    public enum StatisticalDistribution { normal }

    public static float GetNormalDistributionSample0Mean1StdDev() => RandomUtility.GetRandomNormallyDistributedStd();

    public static float GetNormallyDistributedValue(float mean, float deviation) =>
        RandomUtility.GetRandomNormallyDistributed(mean, deviation);

    public static float GetSampleFromDistribution(StatisticalDistribution distribution, float mean, float deviation) =>
        distribution == StatisticalDistribution.normal ? GetNormallyDistributedValue(mean, deviation) : 0;

    /// <summary>
    /// A random number from a distribution, drawn again until it lies
    /// in the range. After the last attempt, it may lie outside.
    /// </summary>
    public static float GetClampedSampleFromDistribution(
        StatisticalDistribution distribution, float mean, float deviation, float min, float max, int maximumAttempts)
    {
        // The middle of the range is returned only if no attempt is allowed; 10 to 20 then gives
        // 15.
        var sample = (min + max) / 2;
        for (var attempt = 0; attempt < maximumAttempts; attempt++)
        {
            sample = GetSampleFromDistribution(distribution, mean, deviation);
            if (sample >= min && sample <= max) break;
        }
        return sample;
    }
}

public class Range(float min, float max)
{
    /// <summary>
    /// In these initialisers the names on the right are the constructor's parameters, but in
    /// GetValue they are the fields, so later changes take effect.
    /// </summary>
    public float min = min, max = max;

    public Range() : this(0, 0) { }

    public float GetValue(float t) => SimMathf.Lerp(min, max, t);
}

/// <summary>
/// Equality is by reference: two pairs with the same values are different dictionary keys.
/// </summary>
public class Pair<T1, T2>(T1 first, T2 second)
{
    public T1 first = first;
    public T2 second = second;

    /// <summary>
    /// Members of a reference type start as null here, despite the non-nullable declaration.
    /// </summary>
    public Pair() : this(default!, default!) { }
}

public class Tuple<T1, T2, T3>(T1 first, T2 second, T3 third)
{
    public T1 first = first;
    public T2 second = second;
    public T3 third = third;
}

public class StringIntUintTuple(string first, int second, uint third) : Tuple<string, int, uint>(first, second, third);
