/*
 * Gives each easing curve a method of its own, once for floats and once for vectors, with the same
 * set of curves in both. Every method only passes its arguments on to Ease together with the
 * matching Easing value, so the calculation, and whatever happens to a t outside 0 to 1, is
 * decided there. The type of start and end selects the overload. The numbers in the comments below
 * follow the usual definitions of these curves, for a t that runs from 0 to 1.
 */
namespace VLTShared;

// Each of these methods applies one easing curve, for callers that always use the same curve.
public static partial class SimEasingUtility
{
    /// <summary>
    /// The float methods share one signature, so each can be passed as a delegate that takes three
    /// floats and returns one. The name of the method and the Easing value must be kept in step by
    /// hand, because a mismatch still compiles.
    /// </summary>
    public static float Linear(float start, float end, float t) => Ease(Easing.Linear, start, end, t);
    /// <summary>
    /// In curves start slowly and Out curves end slowly. From 0 to 10, at a t of 0.5, InQuad gives
    /// 2.5 and OutQuad 7.5.
    /// </summary>
    public static float InQuad(float start, float end, float t) => Ease(Easing.InQuad, start, end, t);
    public static float OutQuad(float start, float end, float t) => Ease(Easing.OutQuad, start, end, t);
    /// <summary>
    /// InOut is slow at both ends and fast in the middle: from 0 to 10, a t of 0.25 gives 1.25.
    /// </summary>
    public static float InOutQuad(float start, float end, float t) => Ease(Easing.InOutQuad, start, end, t);
    /// <summary>
    /// OutIn is the reverse, fast at both ends and slow in the middle: from 0 to 10, a t of 0.25
    /// gives 3.75. It is easily confused with InOut, as both pass the midpoint at 0.5.
    /// </summary>
    public static float OutInQuad(float start, float end, float t) => Ease(Easing.OutInQuad, start, end, t);
    /// <summary>
    /// A higher power makes the slow part slower. Halfway through, InCubic has covered 0.125 of the
    /// distance, InQuart 0.0625 and InQuint 0.03125.
    /// </summary>
    public static float InCubic(float start, float end, float t) => Ease(Easing.InCubic, start, end, t);
    public static float OutCubic(float start, float end, float t) => Ease(Easing.OutCubic, start, end, t);
    public static float InOutCubic(float start, float end, float t) => Ease(Easing.InOutCubic, start, end, t);
    public static float OutInCubic(float start, float end, float t) => Ease(Easing.OutInCubic, start, end, t);
    public static float InQuart(float start, float end, float t) => Ease(Easing.InQuart, start, end, t);
    public static float OutQuart(float start, float end, float t) => Ease(Easing.OutQuart, start, end, t);
    public static float InOutQuart(float start, float end, float t) => Ease(Easing.InOutQuart, start, end, t);
    public static float OutInQuart(float start, float end, float t) => Ease(Easing.OutInQuart, start, end, t);
    public static float InQuint(float start, float end, float t) => Ease(Easing.InQuint, start, end, t);
    public static float OutQuint(float start, float end, float t) => Ease(Easing.OutQuint, start, end, t);
    public static float InOutQuint(float start, float end, float t) => Ease(Easing.InOutQuint, start, end, t);
    public static float OutInQuint(float start, float end, float t) => Ease(Easing.OutInQuint, start, end, t);
    /// <summary>
    /// The gentlest of the curved families here: InSin has covered about 0.29 of the distance
    /// halfway through, more than the 0.25 of InQuad.
    /// </summary>
    public static float InSin(float start, float end, float t) => Ease(Easing.InSin, start, end, t);
    public static float OutSin(float start, float end, float t) => Ease(Easing.OutSin, start, end, t);
    public static float InOutSin(float start, float end, float t) => Ease(Easing.InOutSin, start, end, t);
    public static float OutInSin(float start, float end, float t) => Ease(Easing.OutInSin, start, end, t);
    /// <summary>
    /// InExp roughly doubles the distance covered with each 0.1 of t, so nearly all of the movement
    /// comes at the end.
    /// </summary>
    public static float InExp(float start, float end, float t) => Ease(Easing.InExp, start, end, t);
    public static float OutExp(float start, float end, float t) => Ease(Easing.OutExp, start, end, t);
    public static float InOutExp(float start, float end, float t) => Ease(Easing.InOutExp, start, end, t);
    public static float OutInExp(float start, float end, float t) => Ease(Easing.OutInExp, start, end, t);
    /// <summary>
    /// Follows a quarter of a circle: at a t of 0.6, InCirc has covered 1 - sqrt(1 - 0.36) = 0.2 of
    /// the distance.
    /// </summary>
    public static float InCirc(float start, float end, float t) => Ease(Easing.InCirc, start, end, t);
    public static float OutCirc(float start, float end, float t) => Ease(Easing.OutCirc, start, end, t);
    public static float InOutCirc(float start, float end, float t) => Ease(Easing.InOutCirc, start, end, t);
    public static float OutInCirc(float start, float end, float t) => Ease(Easing.OutInCirc, start, end, t);
    /// <summary>
    /// Elastic curves swing past the ends, so the result can lie outside the range from start to
    /// end. Callers that need a value within it must clamp the result.
    /// </summary>
    public static float InElastic(float start, float end, float t) => Ease(Easing.InElastic, start, end, t);
    public static float OutElastic(float start, float end, float t) => Ease(Easing.OutElastic, start, end, t);
    public static float InOutElastic(float start, float end, float t) => Ease(Easing.InOutElastic, start, end, t);
    public static float OutInElastic(float start, float end, float t) => Ease(Easing.OutInElastic, start, end, t);
    /// <summary>
    /// Bounce curves change direction several times but stay between start and end, unlike Elastic
    /// and Back.
    /// </summary>
    public static float InBounce(float start, float end, float t) => Ease(Easing.InBounce, start, end, t);
    public static float OutBounce(float start, float end, float t) => Ease(Easing.OutBounce, start, end, t);
    public static float InOutBounce(float start, float end, float t) => Ease(Easing.InOutBounce, start, end, t);
    public static float OutInBounce(float start, float end, float t) => Ease(Easing.OutInBounce, start, end, t);
    /// <summary>
    /// InBack first moves away from the end, and OutBack passes the end before it settles there, so
    /// these results can leave the range too.
    /// </summary>
    public static float InBack(float start, float end, float t) => Ease(Easing.InBack, start, end, t);
    public static float OutBack(float start, float end, float t) => Ease(Easing.OutBack, start, end, t);
    public static float InOutBack(float start, float end, float t) => Ease(Easing.InOutBack, start, end, t);
    public static float OutInBack(float start, float end, float t) => Ease(Easing.OutInBack, start, end, t);

    /// <summary>
    /// From here on, start and end are vectors, while t is still a single float. A new curve needs
    /// a method in both sets to be available for both types.
    /// </summary>
    public static SimVector3 Linear(SimVector3 start, SimVector3 end, float t) => Ease(Easing.Linear, start, end, t);
    public static SimVector3 InQuad(SimVector3 start, SimVector3 end, float t) => Ease(Easing.InQuad, start, end, t);
    public static SimVector3 OutQuad(SimVector3 start, SimVector3 end, float t) => Ease(Easing.OutQuad, start, end, t);

    public static SimVector3 InOutQuad(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.InOutQuad, start, end, t);

    public static SimVector3 OutInQuad(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.OutInQuad, start, end, t);

    public static SimVector3 InCubic(SimVector3 start, SimVector3 end, float t) => Ease(Easing.InCubic, start, end, t);

    public static SimVector3 OutCubic(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.OutCubic, start, end, t);

    public static SimVector3 InOutCubic(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.InOutCubic, start, end, t);

    public static SimVector3 OutInCubic(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.OutInCubic, start, end, t);

    public static SimVector3 InQuart(SimVector3 start, SimVector3 end, float t) => Ease(Easing.InQuart, start, end, t);

    public static SimVector3 OutQuart(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.OutQuart, start, end, t);

    public static SimVector3 InOutQuart(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.InOutQuart, start, end, t);

    public static SimVector3 OutInQuart(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.OutInQuart, start, end, t);

    public static SimVector3 InQuint(SimVector3 start, SimVector3 end, float t) => Ease(Easing.InQuint, start, end, t);

    public static SimVector3 OutQuint(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.OutQuint, start, end, t);

    public static SimVector3 InOutQuint(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.InOutQuint, start, end, t);

    public static SimVector3 OutInQuint(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.OutInQuint, start, end, t);

    public static SimVector3 InSin(SimVector3 start, SimVector3 end, float t) => Ease(Easing.InSin, start, end, t);
    public static SimVector3 OutSin(SimVector3 start, SimVector3 end, float t) => Ease(Easing.OutSin, start, end, t);

    public static SimVector3 InOutSin(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.InOutSin, start, end, t);

    public static SimVector3 OutInSin(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.OutInSin, start, end, t);

    public static SimVector3 InExp(SimVector3 start, SimVector3 end, float t) => Ease(Easing.InExp, start, end, t);
    public static SimVector3 OutExp(SimVector3 start, SimVector3 end, float t) => Ease(Easing.OutExp, start, end, t);

    public static SimVector3 InOutExp(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.InOutExp, start, end, t);

    public static SimVector3 OutInExp(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.OutInExp, start, end, t);

    public static SimVector3 InCirc(SimVector3 start, SimVector3 end, float t) => Ease(Easing.InCirc, start, end, t);
    public static SimVector3 OutCirc(SimVector3 start, SimVector3 end, float t) => Ease(Easing.OutCirc, start, end, t);

    public static SimVector3 InOutCirc(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.InOutCirc, start, end, t);

    public static SimVector3 OutInCirc(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.OutInCirc, start, end, t);

    /// <summary>
    /// As with floats, start and end are no limits for the result, which matters if it is used as a
    /// position that must stay within bounds.
    /// </summary>
    public static SimVector3 InElastic(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.InElastic, start, end, t);

    public static SimVector3 OutElastic(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.OutElastic, start, end, t);

    public static SimVector3 InOutElastic(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.InOutElastic, start, end, t);

    public static SimVector3 OutInElastic(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.OutInElastic, start, end, t);

    /// <summary>
    /// The choice for a vector that should rebound without going beyond its two ends.
    /// </summary>
    public static SimVector3 InBounce(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.InBounce, start, end, t);

    public static SimVector3 OutBounce(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.OutBounce, start, end, t);

    public static SimVector3 InOutBounce(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.InOutBounce, start, end, t);

    public static SimVector3 OutInBounce(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.OutInBounce, start, end, t);

    /// <summary>
    /// With start equal to end there is no distance to overshoot, so a visible swing back needs two
    /// different vectors.
    /// </summary>
    public static SimVector3 InBack(SimVector3 start, SimVector3 end, float t) => Ease(Easing.InBack, start, end, t);
    public static SimVector3 OutBack(SimVector3 start, SimVector3 end, float t) => Ease(Easing.OutBack, start, end, t);

    public static SimVector3 InOutBack(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.InOutBack, start, end, t);

    public static SimVector3 OutInBack(SimVector3 start, SimVector3 end, float t) =>
        Ease(Easing.OutInBack, start, end, t);
}
