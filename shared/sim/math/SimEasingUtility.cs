/*
 * Blends a number or a vector from a start value to an end value along a chosen curve. Both
 * EaseByType overloads turn away undefined curves, then call Ease, which scales the difference
 * between end and start by the fraction from GetProgress. Numbers and vectors share that fraction,
 * so they follow identical curves. Nothing is stored between calls, so callers must track the
 * elapsed time and pass it in again for each step.
 */
namespace VLTShared;

/// <summary>
/// Easing curves for a time from 0 to 1. Only
/// <see cref="EaseByType(Easing, float, float, float)"/> limits the time to that range.
/// </summary>
public static partial class SimEasingUtility
{
    /// <summary>
    /// Linear must stay first and OutInBack last, because IsDefinedEasing checks only these two
    /// bounds. The members have implicit numbers, so inserting one in the middle shifts the later
    /// ones.
    /// </summary>
    public enum Easing
    {
        Linear,
        InQuad, OutQuad, InOutQuad, OutInQuad,
        InCubic, OutCubic, InOutCubic, OutInCubic,
        InQuart, OutQuart, InOutQuart, OutInQuart,
        InQuint, OutQuint, InOutQuint, OutInQuint,
        InSin, OutSin, InOutSin, OutInSin,
        InExp, OutExp, InOutExp, OutInExp,
        InCirc, OutCirc, InOutCirc, OutInCirc,
        InElastic, OutElastic, InOutElastic, OutInElastic,
        InBounce, OutBounce, InOutBounce, OutInBounce,
        InBack, OutBack, InOutBack, OutInBack,
    }

    private const float Pi = SimMathf.PI;
    /// <summary>
    /// Sets how far the Back curves swing beyond their range: with 1.70158, Back dips to about -0.1
    /// near x = 0.42.
    /// </summary>
    private const float Overshoot = 1.70158f;

    /// <summary>
    /// An undefined curve gives 0, not the start value. A NaN time passes through Clamp01 and makes
    /// the result NaN.
    /// </summary>
    public static float EaseByType(Easing e, float start, float end, float t) =>
        IsDefinedEasing(e) ? Ease(e, start, end, SimMathf.Clamp01(t)) : 0;

    /// <summary>
    /// Time goes in as it is, so 1.5 with Linear lands beyond the end. Keep it within 0 to 1 for
    /// the circle curves: InCirc at 1.1 takes the square root of a negative number and gives NaN.
    /// </summary>
    public static SimVector3 EaseByType(Easing e, SimVector3 start, SimVector3 end, float t) =>
        IsDefinedEasing(e) ? Ease(e, start, end, t) : SimVector3.zero;

    private static bool IsDefinedEasing(Easing e) => e is >= Easing.Linear and <= Easing.OutInBack;

    private static float Ease(Easing e, float start, float end, float t) => start + (end - start) * GetProgress(e, t);

    private static SimVector3 Ease(Easing e, SimVector3 start, SimVector3 end, float t) =>
        start + (end - start) * GetProgress(e, t);

    /// <summary>
    /// How far an animation has progressed at time t, according to its easing curve: 0 at the start, 1 at the end.
    /// </summary>
    private static float GetProgress(Easing e, float t)
    {
        // Two-part curves run on u, which goes from 0 to 2, or on a, which goes from -1 to 1. At
        // exactly t = 0.5, u is 1 and the second half applies.
        var u = 2 * t;
        var a = u - 1;
        var isFirstHalf = u < 1;
        // Both halves of a two-part curve must meet at 0.5. InOutQuad at t = 0.75 has u = 1.5, so
        // it gives -0.5 * (0.5 * -1.5 - 1) = 0.875. OutInCubic and OutInQuint need no split, since
        // odd powers keep the sign of a; OutInQuart must flip it by hand.
        return e switch
        {
            Easing.Linear => t,

            Easing.InQuad => t * t,
            Easing.OutQuad => -t * (t - 2),
            Easing.InOutQuad => isFirstHalf ? 0.5f * u * u : -0.5f * ((u - 1) * (u - 3) - 1),
            Easing.OutInQuad => isFirstHalf ? -0.5f * (u * (u - 2) - 1) - 0.5f : 0.5f * a * a + 0.5f,

            Easing.InCubic => Power3(t),
            Easing.OutCubic => Power3(t - 1) + 1,
            Easing.InOutCubic => isFirstHalf ? 0.5f * Power3(u) : 0.5f * (Power3(u - 2) + 2),
            Easing.OutInCubic => 0.5f * Power3(a) + 0.5f,

            Easing.InQuart => Power4(t),
            Easing.OutQuart => 1 - Power4(t - 1),
            Easing.InOutQuart => isFirstHalf ? 0.5f * Power4(u) : -0.5f * (Power4(u - 2) - 2),
            Easing.OutInQuart => isFirstHalf ? -0.5f * Power4(a) + 0.5f : 0.5f * Power4(a) + 0.5f,

            Easing.InQuint => Power5(t),
            Easing.OutQuint => Power5(t - 1) + 1,
            Easing.InOutQuint => isFirstHalf ? 0.5f * Power5(u) : 0.5f * Power5(u - 2) + 1,
            Easing.OutInQuint => 0.5f * Power5(a) + 0.5f,

            Easing.InSin => 1 - SimMathf.Cos(t * Pi * 0.5f),
            Easing.OutSin => SimMathf.Sin(t * Pi * 0.5f),
            Easing.InOutSin => 0.5f - 0.5f * SimMathf.Cos(t * Pi),
            Easing.OutInSin => 2 * t - (0.5f - 0.5f * SimMathf.Cos(t * Pi)),

            Easing.InExp => PowerOfTwo(10 * (t - 1)),
            Easing.OutExp => 1 - PowerOfTwo(-10 * t),
            Easing.InOutExp => isFirstHalf ? 0.5f * PowerOfTwo(10 * a) : 0.5f * (2 - PowerOfTwo(-10 * a)),
            Easing.OutInExp => isFirstHalf
                ? 0.5f * (2 - PowerOfTwo(-10 * u)) - 0.5f
                : 0.5f * PowerOfTwo(10 * (u - 2)) + 0.5f,

            Easing.InCirc => 1 - SimMathf.Sqrt(1 - t * t),
            Easing.OutCirc => SimMathf.Sqrt(1 - (t - 1) * (t - 1)),
            Easing.InOutCirc => isFirstHalf
                ? -0.5f * (SimMathf.Sqrt(1 - u * u) - 1)
                : 0.5f * (SimMathf.Sqrt(1 - (u - 2) * (u - 2)) + 1),
            Easing.OutInCirc => isFirstHalf ? 0.5f * SimMathf.Sqrt(1 - a * a) : 1 - 0.5f * SimMathf.Sqrt(1 - a * a),

            Easing.InElastic => -PowerOfTwo(10 * (t - 1)) * ElasticWave(t - 1),
            Easing.OutElastic => 1 + PowerOfTwo(-10 * t) * ElasticWave(t),
            Easing.InOutElastic => isFirstHalf
                ? -0.5f * PowerOfTwo(10 * a) * ElasticWave(a)
                : 1 + 0.5f * PowerOfTwo(-10 * a) * ElasticWave(a),
            Easing.OutInElastic => isFirstHalf
                ? 1 + (0.5f * PowerOfTwo(-10 * u) * ElasticWave(u) - 0.5f)
                : -0.5f * PowerOfTwo(10 * (u - 2)) * ElasticWave(u - 2) + 0.5f,

            Easing.InBounce => 1 - Bounce(1 - t),
            Easing.OutBounce => Bounce(t),
            Easing.InOutBounce => isFirstHalf ? 0.5f - 0.5f * Bounce(1 - u) : 0.5f * Bounce(u - 1) + 0.5f,
            Easing.OutInBounce => isFirstHalf ? 0.5f * Bounce(u) : 1 - 0.5f * Bounce(2 - u),

            Easing.InBack => Back(t),
            Easing.OutBack => 1 - Back(1 - t),
            Easing.InOutBack => isFirstHalf ? 0.5f * Back(u) : 1 - 0.5f * Back(2 - u),
            Easing.OutInBack => isFirstHalf ? 0.5f - 0.5f * Back(-a) : 0.5f * Back(a) + 0.5f,

            _ => 0,
        };
    }

    private static float Power3(float x) => x * x * x;

    private static float Power4(float x) => x * x * x * x;

    private static float Power5(float x) => x * x * x * x * x;

    /// <summary>
    /// The exponent 10 * (t - 1) makes this run from 2^-10, about 0.001, up to 1.
    /// </summary>
    private static float PowerOfTwo(float power) => SimMathf.Pow(2, power);

    /// <summary>
    /// A sine with a period of 0.3, shifted by a quarter period so that it is -1 at x = 0. The
    /// elastic curves rely on that to hit their end points: OutElastic at t = 0 is 1 + 1 * -1 = 0.
    /// </summary>
    private static float ElasticWave(float x) => SimMathf.Sin((x - 0.075f) * 2 * Pi / 0.3f);

    /// <summary>
    /// Negative until x reaches about 0.63, then climbs to 1 at x = 1. That dip is the backward
    /// swing.
    /// </summary>
    private static float Back(float x) => x * x * ((Overshoot + 1) * x - Overshoot);

    private static float Bounce(float x)
    {
        const float factor = 7.5625f;
        // Four parabolas that meet at height 1, where the ball hits the ground, with low points at
        // 0, 0.75, 0.9375 and 0.984375. Thresholds, centres and offsets belong together: changing
        // one alone makes the curve jump.
        return x switch
        {
            < 0.36363637f => factor * x * x,
            < 0.72727275f => factor * (x - 0.54545456f) * (x - 0.54545456f) + 0.75f,
            < 0.90909094f => factor * (x - 0.8181818f) * (x - 0.8181818f) + 0.9375f,
            _ => factor * (x - 0.95454544f) * (x - 0.95454544f) + 0.984375f,
        };
    }
}
