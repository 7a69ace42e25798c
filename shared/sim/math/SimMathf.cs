/*
 * Supplies the simulation's scalar maths: rounding, clamping, interpolation, angles, damping,
 * statistics and intersections, plus a few constants and a stream reader. Larger functions are
 * built from small ones, so a change to Clamp, Repeat, Round or Sign spreads: DeltaAngle rests on
 * Repeat, and the angle versions of damping and moving rest on DeltaAngle. No running state is
 * kept here. Damping leaves its velocity with the caller, who must pass the same variable on each
 * step, and its shorter overloads read the step length from SimTime.deltaTime.
 */
using System.Runtime.CompilerServices;

namespace VLTShared;

/// <summary>
/// The simulation's maths functions for single numbers. Don't change their rounding and
/// tolerances: the players' devices and the match server must get the same results.
/// </summary>
public static partial class SimMathf
{
    /// <summary>
    /// A float, about 8.7e-8 above the true value. The double Pi below differs from it in name only
    /// by case, and swapping them changes results.
    /// </summary>
    public const float PI = 3.1415927f;
    public const float Infinity = float.PositiveInfinity;
    public const float NegativeInfinity = float.NegativeInfinity;
    public const float Deg2Rad = 0.017453292f;
    public const float Rad2Deg = 57.29578f;
    public const double E = 2.718281828459045;
    /// <summary>
    /// This and Log2E are float literals widened to double, so they carry only about seven correct
    /// digits.
    /// </summary>
    public const double Log10E = 0.4342945f;
    public const double Log2E = 1.442695f;
    public const double Pi = 3.141592653589793;
    public const double PiOver2 = 1.5707963267948966;
    public const double PiOver4 = 0.7853981633974483;
    public const double TwoPi = 6.283185307179586;
    /// <summary>
    /// The square of a length of about 1e-5, so that CanBeSafelyNormalized can compare without
    /// taking a root.
    /// </summary>
    public const double squareMagnitudeThresholdForSafeNormalize = 9.999999494757506e-11;

    /// <summary>
    /// The smallest positive float that still differs from zero here. Where the processor flushes
    /// denormal numbers to zero, that is the smallest normal number.
    /// </summary>
    public static readonly float Epsilon =
        MathfInternal.IsFlushToZeroEnabled ? MathfInternal.FloatMinNormal : MathfInternal.FloatMinDenormal;

    public static class MathfInternal
    {
        public static readonly float FloatMinNormal = 1.1754944e-38f;
        public static readonly float FloatMinDenormal = float.Epsilon;
        /// <summary>
        /// Must stay below FloatMinDenormal, as static fields are set in the order they are
        /// written. Placed above it, it would compare the default 0 and always be true.
        /// </summary>
        public static readonly bool IsFlushToZeroEnabled = FloatMinDenormal == 0;
    }

    /// <summary>
    /// These functions calculate in double and round to float once at the end. The MathF versions
    /// can differ in the last bit, which is enough to make two simulations drift apart.
    /// </summary>
    public static float Sin(float f) => (float)Math.Sin(f);
    public static float Cos(float f) => (float)Math.Cos(f);
    public static float Tan(float f) => (float)Math.Tan(f);
    public static float Asin(float f) => (float)Math.Asin(f);
    public static float Acos(float f) => (float)Math.Acos(f);
    public static float Atan(float f) => (float)Math.Atan(f);
    public static float Atan2(float y, float x) => (float)Math.Atan2(y, x);
    public static float Sqrt(float f) => MathF.Sqrt(f); // The same result as with Math.Sqrt, but faster.
    public static float Pow(float f, float p) => (float)Math.Pow(f, p);
    public static float Exp(float power) => (float)Math.Exp(power);
    public static float Log(float f) => (float)Math.Log(f);
    /// <summary>
    /// The second argument is the base: Log(8, 2) is 3.
    /// </summary>
    public static float Log(float f, float p) => (float)Math.Log(f, p);
    public static float Log10(float f) => (float)Math.Log10(f);
    public static float Abs(float f) => MathF.Abs(f);
    /// <summary>
    /// int.MinValue has no positive counterpart: in unchecked arithmetic it comes back unchanged,
    /// where Math.Abs would throw.
    /// </summary>
    public static int Abs(int value) => value < 0 ? -value : value;
    public static float Ceil(float f) => MathF.Ceiling(f);
    public static float Floor(float f) => MathF.Floor(f);
    public static int CeilToInt(float f) => (int)MathF.Ceiling(f);
    public static int FloorToInt(float f) => (int)MathF.Floor(f);

    /// <summary>Rounds to the nearest whole number. Halves are rounded to the nearest even number.</summary>
    public static float Round(float f) => MathF.Round(f);

    /// <summary>Rounds to the nearest whole number. Halves are rounded to the nearest even number.</summary>
    public static int RoundToInt(float f) => (int)MathF.Round(f);

    /// <summary>
    /// Rounds before clamping, with halves going to the even number: 2.5 becomes 2 and 3.5 becomes
    /// 4.
    /// </summary>
    public static int ClampToInt(float inValue, int inMinValue, int inMaxValue) =>
        Clamp(RoundToInt(inValue), inMinValue, inMaxValue);

    /// <summary>
    /// With 4 steps per unit, 1.3 becomes 5.2, then 5, then 1.25. Zero steps give NaN.
    /// </summary>
    public static float RoundToScale(float inValue, float inStepsPerUnit) =>
        Round(inValue * inStepsPerUnit) / inStepsPerUnit;

    public static float RoundToDecimal(float inValue) => Round(inValue * 10) / 10;

    /// <summary>
    /// With 2 places, 1.236 becomes 123.6, then 124, then 1.24. Negative places round left of the
    /// point: -2 turns 1234 into about 1200.
    /// </summary>
    public static float RoundToDecimal(float inValue, int inDecimalPlaces)
    {
        var power = Pow(10, inDecimalPlaces);
        return Round(power * inValue) / power;
    }

    /// <summary>
    /// Integer division drops the remainder, so adding 500 first makes halves go up: 1499 gives
    /// 1000 and 1500 gives 2000.
    /// </summary>
    public static int RoundToNearestThousand(int inValue) => (inValue + 500) / 1000 * 1000;

    public static int RoundToNearestThousand(float inValue) => RoundToNearestThousand(RoundToInt(inValue));

    public static int RoundToNearestHundredThousands(int inValue)
    {
        var remainder = inValue % 100000;
        // 149999 has remainder 49999 and goes down to 100000; 150000 has remainder 50000 and goes
        // up to 200000.
        return remainder < 50000 ? inValue - remainder : inValue + 100000 - remainder;
    }

    /// <summary>Rounds a value up to a multiple. If the value already is a multiple, returns the next one.</summary>
    public static float NextMultipleOf(float inValue, float inStep)
    {
        // A step of zero would divide by zero, so it counts as 1. Against 0, Approximately accepts
        // only values below 8 * Epsilon, so small steps such as 0.001 are kept.
        if (Approximately(inStep, 0)) inStep = 1;
        return inValue % inStep != 0 ? inStep * Ceil(inValue / inStep) : inValue + inStep;
    }

    /// <summary>Rounds a value up to a multiple. If the value already is a multiple, returns the next one.</summary>
    public static int NextMultipleOf(int inValue, int inStep)
    {
        if (inStep == 0) inStep = 1;
        // The cast keeps the fraction that integer division would drop before CeilToInt sees it: 7
        // with step 5 gives 1.4, then 2, then 10. The exact multiple 10 gives 15.
        return inValue % inStep != 0 ? inStep * CeilToInt((float)inValue / inStep) : inValue + inStep;
    }

    /// <summary>
    /// Rounds a value down to a multiple. If the value already is a multiple, returns the one before it.
    /// </summary>
    public static float PreviousMultipleOf(float inValue, float inStep)
    {
        if (Approximately(inStep, 0)) inStep = 1;
        // Floor goes towards the lower number for negative values too: -7 with step 5 gives -1.4,
        // then -2, then -10.
        return inValue % inStep != 0 ? inStep * Floor(inValue / inStep) : inValue - inStep;
    }

    /// <summary>
    /// Rounds a value down to a multiple. If the value already is a multiple, returns the one before it.
    /// </summary>
    public static int PreviousMultipleOf(int inValue, int inStep)
    {
        if (inStep == 0) inStep = 1;
        return inValue % inStep != 0 ? inStep * FloorToInt((float)inValue / inStep) : inValue - inStep;
    }

    public static float NearestMultipleOf(float inValue, float inStep)
    {
        if (Approximately(inStep, 0)) inStep = 1;
        // Ties go to the even multiple: with step 5, 12.5 gives 10 but 17.5 gives 20.
        return inStep * Round(inValue / inStep);
    }

    public static int NearestMultipleOf(int inValue, int inStep)
    {
        if (inStep == 0) inStep = 1;
        return inStep * RoundToInt((float)inValue / inStep);
    }

    /// <summary>
    /// The tolerance grows with the larger value: 1000000 and 1000000.5 count as equal, 1 and 1.5
    /// don't. The Epsilon term is needed when both are 0, since 0 &lt; 0 would be false.
    /// </summary>
    public static bool Approximately(float a, float b) =>
        Abs(b - a) < Max(1e-6f * Max(Abs(a), Abs(b)), Epsilon * 8);

    /// <summary>
    /// Here the tolerance is absolute and inclusive, so a tolerance of 0 demands equal values.
    /// </summary>
    public static bool Approximately(float a, float b, float tolerance) => Abs(a - b) <= tolerance;

    public static bool ApproximatelyZero(float a) => a > -1e-5 && a < 1e-5;

    public static bool CanBeSafelyNormalized(SimVector3 vector) =>
        vector.x * vector.x + vector.y * vector.y + vector.z * vector.z >= squareMagnitudeThresholdForSafeNormalize;

    /// <summary>
    /// A comparison with NaN is false, so the second argument wins: Min(NaN, 1) is 1 but Min(1,
    /// NaN) is NaN. The float Max behaves the same way.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static float Min(float a, float b) => a < b ? a : b;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static float Max(float a, float b) => a > b ? a : b;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static int Min(int a, int b) => a < b ? a : b;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static int Max(int a, int b) => b < a ? a : b;

    /// <summary>
    /// An empty list gives 0. The inner call picks the two-value overload, so it doesn't recurse.
    /// Since the running result goes second, a NaN later in the list is skipped, while one in first
    /// place stays.
    /// </summary>
    public static float Min(params ReadOnlySpan<float> values)
    {
        if (values.IsEmpty) return 0;
        var result = values[0];
        foreach (var value in values) result = Min(value, result);
        return result;
    }

    public static float Max(params ReadOnlySpan<float> values)
    {
        if (values.IsEmpty) return 0;
        var result = values[0];
        foreach (var value in values) result = Max(value, result);
        return result;
    }

    public static int Min(params ReadOnlySpan<int> values)
    {
        if (values.IsEmpty) return 0;
        var result = values[0];
        foreach (var value in values) result = Min(value, result);
        return result;
    }

    public static int Max(params ReadOnlySpan<int> values)
    {
        if (values.IsEmpty) return 0;
        var result = values[0];
        foreach (var value in values) result = Max(value, result);
        return result;
    }

    /// <summary>
    /// The lower bound is tested first, so swapped bounds don't throw as in Math.Clamp: Clamp(0, 5,
    /// 3) gives 5.
    /// </summary>
    public static int Clamp(int value, int min, int max) => value < min ? min : value > max ? max : value;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static float Clamp(float value, float min, float max) => value < min ? min : value > max ? max : value;

    public static double Clamp(double value, double min, double max) => value < min ? min : value > max ? max : value;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static float Clamp01(float value) => value < 0 ? 0 : value > 1 ? 1 : value;

    /// <summary>
    /// Zero counts as positive, unlike in Math.Sign. GetDistanceWhilstChangingSpeed has a branch
    /// that depends on this when both speeds are equal.
    /// </summary>
    public static float Sign(float f) => f >= 0 ? 1 : -1;

    /// <summary>Returns the maximum for any value below the range, and the minimum for any value above it.</summary>
    public static int Wrap(int inValue, int inMin, int inMax) =>
        inValue < inMin ? inMax : inValue > inMax ? inMin : inValue;

    /// <summary>
    /// For the range 2 to 5, the value 7 gives 2, 1 gives 1 and 4 gives 0.
    /// </summary>
    public static float DistanceToRange(float value, float rangeMin, float rangeMax) =>
        value < rangeMin ? rangeMin - value : value > rangeMax ? value - rangeMax : 0;

    /// <summary>
    /// Subtracting 1 flips the lowest set bit and all bits below it, so the result is 0 only if
    /// there was a single bit: 8 &amp; 7 is 0, 12 &amp; 11 is 8. The first test shuts out 0 and
    /// int.MinValue.
    /// </summary>
    public static bool IsPowerOfTwo(int value) => value >= 1 && (value & (value - 1)) == 0;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static float Lerp(float a, float b, float t) => a + (b - a) * Clamp01(t);

    public static float LerpUnclamped(float a, float b, float t) => a + (b - a) * t;

    public static long Lerp(long inValueA, long inValueB, float inTime)
    {
        inTime = Clamp01(inTime);
        // Weights the ends in double, because float would lose digits of large amounts; whole
        // numbers are exact up to 2^53. The cast cuts towards zero, so halfway from 0 to 3 gives
        // 1.
        return (long)(inValueB * (double)inTime + inValueA * (double)(1 - inTime));
    }

    /// <summary>
    /// Interpolates between two whole numbers as floats. Without this overload,
    /// the compiler would pick the one for long, which cuts off the fraction.
    /// </summary>
    public static float Lerp(int a, int b, float t) => Lerp((float)a, b, t);

    /// <summary>
    /// Also works downwards: from 10 to 0, the value 7.5 gives 0.25. An empty range gives 0 here
    /// but 1 in NormaliseValue.
    /// </summary>
    public static float InverseLerp(float a, float b, float value) => a == b ? 0 : Clamp01((value - a) / (b - a));

    /// <summary>
    /// The position of a value within a range, from 0 at the minimum to 1 at the maximum. Pass the maximum first.
    /// </summary>
    public static float NormaliseValue(float inValue, float inMax, float inMin) =>
        inMax == inMin ? 1 : Clamp01((inValue - inMin) / (inMax - inMin));

    public static float SmoothStep(float from, float to, float t)
    {
        t = Clamp01(t);
        // The curve 3t² - 2t³ is flat at both ends, so motion starts and stops gently: 0.25
        // becomes 0.15625.
        t = -2 * t * t * t + 3 * t * t;
        return to * t + from * (1 - t);
    }

    /// <summary>
    /// Floor, unlike %, brings negative values into the range: Repeat(-30, 360) is -30 + 360 = 330.
    /// Clamp catches rounding at the edges, so the length itself can be returned. A length of 0
    /// gives NaN.
    /// </summary>
    public static float Repeat(float t, float length) => Clamp(t - Floor(t / length) * length, 0, length);

    /// <summary>
    /// Folds a range of double length back on itself: with length 3, t = 4 gives 3 - |4 - 3| = 2.
    /// </summary>
    public static float PingPong(float t, float length) => length - Abs(Repeat(t, length * 2) - length);

    /// <summary>
    /// The shorter way round, above -180 and up to 180. From 350 to 10, -340 wraps to 20; from 10
    /// to 350, 340 becomes -20. An exact half turn counts as +180.
    /// </summary>
    public static float DeltaAngle(float current, float target)
    {
        var delta = Repeat(target - current, 360);
        return delta > 180 ? delta - 360 : delta;
    }

    /// <summary>
    /// The result isn't wrapped: halfway from 350 to 10 is 360.
    /// </summary>
    public static float LerpAngle(float a, float b, float t) => a + DeltaAngle(a, b) * Clamp01(t);

    /// <summary>
    /// Returns the target itself once it is within reach, so repeated steps end exactly there. A
    /// negative maxDelta moves away from it.
    /// </summary>
    public static float MoveTowards(float current, float target, float maxDelta) =>
        Abs(target - current) <= maxDelta ? target : current + Sign(target - current) * maxDelta;

    public static float MoveTowardsAngle(float current, float target, float maxTurnDegrees)
    {
        var delta = DeltaAngle(current, target);
        // Within reach, the target is returned as passed in, perhaps a full turn away from
        // current: from 350 to 10 with 30 degrees gives 10, not 370. With 5 degrees it gives 355.
        return -maxTurnDegrees < delta && delta < maxTurnDegrees
            ? target
            : MoveTowards(current, current + delta, maxTurnDegrees);
    }

    /// <summary>
    /// Bends values up to the maximum and leaves larger ones alone: with maximum 1 and gamma 2,
    /// -0.5 becomes -0.25. The sign is put back last, because a fractional power of a negative
    /// number is NaN.
    /// </summary>
    public static float Gamma(float value, float maxAbsoluteValue, float gamma)
    {
        var size = Abs(value);
        if (size <= maxAbsoluteValue) size = Pow(size / maxAbsoluteValue, gamma) * maxAbsoluteValue;
        return value < 0 ? -size : size;
    }

    public static float NormalizeEulerAngle01(float inEulerAngle)
    {
        var remainder = inEulerAngle % 360;
        // The remainder keeps the sign of the angle, so -90 must become 270 before the division,
        // which gives 0.75.
        if (remainder < 0) remainder += 360;
        return remainder / 360;
    }

    public static float SmoothDamp(float current, float target, ref float currentVelocity, float secondsToTarget) =>
        SmoothDamp(current, target, ref currentVelocity, secondsToTarget, Infinity, SimTime.deltaTime);

    public static float SmoothDamp(
        float current, float target, ref float currentVelocity, float secondsToTarget, float maxSpeed) =>
        SmoothDamp(current, target, ref currentVelocity, secondsToTarget, maxSpeed, SimTime.deltaTime);

    /// <summary>
    /// Moves a value a little closer to the target. It slows down near the target and doesn't overshoot it.
    /// </summary>
    public static float SmoothDamp(
        float current, float target, ref float currentVelocity, float secondsToTarget, float maxSpeed, float deltaTime)
    {
        // Keeps the division below from hitting zero when the caller asks for no delay.
        secondsToTarget = Max(0.0001f, secondsToTarget);
        var approachRate = 2 / secondsToTarget;
        var damping = GetDampingFactor(approachRate * deltaTime);
        var maxChange = maxSpeed * secondsToTarget;
        // Limiting the change limits the speed: a far target is replaced by a nearer one, current
        // - change. With infinite maxSpeed nothing is cut.
        var change = Clamp(current - target, -maxChange, maxChange);
        var displacement = (currentVelocity + approachRate * change) * deltaTime;

        // The displacement above must use the old velocity, so this update comes after it. From 0
        // to 10 in 1 second with a step of 0.1, the damping is about 0.819, the velocity becomes
        // about 3.28 and the output about 0.17.
        currentVelocity = (currentVelocity - approachRate * displacement) * damping;
        var output = current - change + (change + displacement) * damping;
        // Compares the side the value started on with the side it ended on. If it has passed the
        // target, it stops there, and the velocity is cleared so that the next step doesn't carry
        // on beyond it.
        if (target - current > 0 == output > target)
        {
            output = target;
            currentVelocity = 0;
        }
        return output;
    }

    /// <summary>
    /// Approximates e^-x without calling Exp: x = 1 gives 0.3683 instead of 0.3679. At 0 it is
    /// exactly 1, so a step of no time changes nothing.
    /// </summary>
    internal static float GetDampingFactor(float x) => 1 / (1 + x + 0.48f * x * x + 0.235f * x * x * x);

    public static float SmoothDampAngle(float current, float target, ref float currentVelocity,
        float secondsToTarget) =>
        SmoothDampAngle(current, target, ref currentVelocity, secondsToTarget, Infinity, SimTime.deltaTime);

    public static float SmoothDampAngle(
        float current, float target, ref float currentVelocity, float secondsToTarget, float maxSpeed) =>
        SmoothDampAngle(current, target, ref currentVelocity, secondsToTarget, maxSpeed, SimTime.deltaTime);

    /// <summary>
    /// Aims at the equivalent of the target nearest to current, so the value never takes the long
    /// way round. From 350 to 10 it aims at 370, and the result can therefore leave the range 0 to
    /// 360.
    /// </summary>
    public static float SmoothDampAngle(
        float current, float target, ref float currentVelocity, float secondsToTarget, float maxSpeed,
        float deltaTime) =>
        SmoothDamp(
            current, current + DeltaAngle(current, target), ref currentVelocity, secondsToTarget, maxSpeed, deltaTime);

    /// <summary>
    /// The first weight is implied as 1 - weight2 - weight3, so weights of 0 and 0 give value1.
    /// </summary>
    public static double Barycentric(double value1, double value2, double value3, double weight2, double weight3) =>
        value1 + (value2 - value1) * weight2 + (value3 - value1) * weight3;

    /// <summary>
    /// The curve runs from value2 at amount 0 to value3 at amount 1. The outer values only shape
    /// the slopes, for instance (value3 - value1) / 2 at value2.
    /// </summary>
    public static double CatmullRom(double value1, double value2, double value3, double value4, double amount)
    {
        var amountSquared = amount * amount;
        return 0.5 * (2 * value2 + (value3 - value1) * amount
            + (2 * value1 - 5 * value2 + 4 * value3 - value4) * amountSquared
            + (3 * value2 - value1 - 3 * value3 + value4) * amountSquared * amount);
    }

    public static double Distance(double value1, double value2) => Math.Abs(value1 - value2);

    public static double Hermite(double value1, double tangent1, double value2, double tangent2, double amount)
    {
        // The early returns make both ends exact, free of rounding from the polynomial.
        if (amount == 0) return value1;
        if (amount == 1) return value2;
        var amountSquared = amount * amount;
        return (2 * value1 - 2 * value2 + tangent2 + tangent1) * amountSquared * amount
            + (3 * value2 - 3 * value1 - 2 * tangent1 - tangent2) * amountSquared
            + tangent1 * amount + value1;
    }

    /// <summary>
    /// Not limited to 0 to 1, unlike the float overload. One double argument is enough to select
    /// this one: Lerp(0f, 10f, 2.0) gives 20, Lerp(0f, 10f, 2f) gives 10.
    /// </summary>
    public static double Lerp(double value1, double value2, double amount) => value1 + (value2 - value1) * amount;

    public static double SmoothStep(double value1, double value2, double amount) =>
        Hermite(value1, 0, value2, 0, Clamp(amount, 0, 1));

    public static double ToDegrees(double radians) => radians * 57.29577951308232;

    public static double ToRadians(double degrees) => degrees * 0.017453292519943295;

    /// <summary>Wraps an angle in radians to the range from -π to π.</summary>
    public static double WrapAngle(double angle)
    {
        // Both constants derive from the float PI, so they must change together.
        const double halfTurn = PI;
        const double whole = 6.2831854820251465;
        angle = Math.IEEERemainder(angle, whole);
        // IEEERemainder already returns a value within half a turn of zero: 4 becomes about
        // -2.283. This step turns -halfTurn into +halfTurn, so that a half turn has a single form.
        return angle <= -halfTurn ? angle + whole : angle > halfTurn ? angle - whole : angle;
    }

    public static float Mean(IReadOnlyList<int> inValues)
    {
        // Adds up in list order as floats. Another order can change the last bits of the result.
        var sum = 0f;
        for (var i = 0; i < inValues.Count; i++) sum += inValues[i];
        return inValues.Count == 0 ? 0 : sum / inValues.Count;
    }

    public static float Mean(IReadOnlyList<float> inValues)
    {
        var sum = 0f;
        for (var i = 0; i < inValues.Count; i++) sum += inValues[i];
        return inValues.Count == 0 ? 0 : sum / inValues.Count;
    }

    /// <summary>
    /// Divides by the number of values, not by one less: 2 and 4 have mean 3 and variance 1. An
    /// empty list gives 0.
    /// </summary>
    public static float Variance(IReadOnlyList<int> inValues)
    {
        var mean = Mean(inValues);
        return Mean(inValues.Select(value => Pow(value - mean, 2)).ToList());
    }

    public static float StdDev(IReadOnlyList<int> inValues) => Sqrt(Variance(inValues));

    /// <summary>
    /// Treats both lines as endless. When there is no crossing, result keeps its old value.
    /// </summary>
    internal static bool LineIntersection(
        SimVector2 line1Start, SimVector2 line1End, SimVector2 line2Start, SimVector2 line2End,
        ref SimVector2 result) =>
        TryIntersectLines(line1Start, line1End, line2Start, line2End, ref result, segments: false);

    internal static bool LineSegmentIntersection(
        SimVector2 line1Start, SimVector2 line1End, SimVector2 line2Start, SimVector2 line2End,
        ref SimVector2 result) =>
        TryIntersectLines(line1Start, line1End, line2Start, line2End, ref result, segments: true);

    private static bool TryIntersectLines(
        SimVector2 line1Start, SimVector2 line1End, SimVector2 line2Start, SimVector2 line2End, ref SimVector2 result,
        bool segments)
    {
        var first = line1End - line1Start;
        var second = line2End - line2Start;
        var divisor = Cross(first, second);
        // Zero means parallel directions or a line without length. Segments that lie on top of
        // each other are therefore reported as not crossing.
        if (divisor == 0) return false;

        // The position of the crossing along the first line, from 0 at its start to 1 at its end.
        // For (0,0)-(2,2) and (0,2)-(2,0) it is -4 / -8 = 0.5, which gives (1,1).
        var u = Cross(line2Start - line1Start, second) / divisor;
        if (segments)
        {
            var v = Cross(line2Start - line1Start, first) / divisor;
            // End points count as crossings. Written as a negated test so that NaN is rejected
            // too.
            if (!(u >= 0 && u <= 1 && v >= 0 && v <= 1)) return false;
        }
        result = line1Start + first * u;
        return true;

        static float Cross(SimVector2 a, SimVector2 b) => a.x * b.y - a.y * b.x;
    }

    /// <summary>Finds the point where a line crosses a plane. The line's direction must have length 1.</summary>
    public static bool LinePlaneIntersection(
        out SimVector3 outIntersection, SimVector3 inLinePosition, SimVector3 inLineDirection,
        SimVector3 inPlaneNormal, SimVector3 inPlanePoint)
    {
        // Also the output when the line runs parallel to the plane. Zero can be a real crossing as
        // well, so callers must check the return value.
        outIntersection = SimVector3.zero;
        var divisor = SimVector3.Dot(inLineDirection, inPlaneNormal);
        if (divisor == 0) return false;

        // Negative if the plane lies behind the position, which still counts as a crossing. The
        // length of the normal cancels out, but that of the direction doesn't, hence the demand
        // for length 1.
        var distance = SimVector3.Dot(inPlanePoint - inLinePosition, inPlaneNormal) / divisor;
        outIntersection = inLinePosition + inLineDirection.normalized * distance;
        return true;
    }

    /// <summary>Merges overlapping ranges. Ranges that only touch stay separate.</summary>
    public static void CoalesceRanges(List<(float start, float end)> ranges)
    {
        // With the starts in order, only neighbours need comparing. The caller's list itself is
        // sorted and shortened.
        ranges.Sort((a, b) => a.start.CompareTo(b.start));
        for (var i = 0; i < ranges.Count - 1;)
        {
            if (ranges[i].end > ranges[i + 1].start)
            {
                // Max is needed because the next range may lie wholly inside this one. The index
                // stays put, since the merged range may reach the one after: (1,5), (2,3), (4,7)
                // become (1,5), (4,7), then (1,7).
                ranges[i] = (ranges[i].start, Max(ranges[i].end, ranges[i + 1].end));
                ranges.RemoveAt(i + 1);
            }
            else
            {
                i++;
            }
        }
    }

    internal static long RandomToLong(Random r)
    {
        Span<byte> bytes = stackalloc byte[8];
        r.NextBytes(bytes);
        // The fixed byte order gives the same number on any processor. The mask clears the sign
        // bit, so the result runs from 0 to long.MaxValue.
        return System.Buffers.Binary.BinaryPrimitives.ReadInt64LittleEndian(bytes) & long.MaxValue;
    }
}

public static class Mathfex
{
    public const float ZeroTolerance = 1e-5f;
    public const float NegativeZeroTolerance = -1e-5f;
    public const float ZeroToleranceSqr = 9.9999987e-11f;
    /// <summary>
    /// Not the same float as SimMathf.PI, so exchanging the two changes results.
    /// </summary>
    public const float Pi = 3.141593f;
    public const float HalfPi = 1.570796f;
    public const float TwoPi = 6.283185f;
}

public static class Utility
{
    /// <summary>
    /// Reads from the current position to the end and holds it all in memory. The stream stays
    /// open, so closing it is up to the caller.
    /// </summary>
    public static byte[] ReadBytes(Stream input)
    {
        using var buffer = new MemoryStream();
        input.CopyTo(buffer, 16384);
        return buffer.ToArray();
    }
}
