/*
 * Gives the client the easing curves of the simulation without any curve maths of its own: each
 * method passes its arguments on to the method of the same name in SimEasingUtility and returns
 * the result. A curve that is chosen at run time, like the one AnimatedFloat keeps in a field,
 * goes through EaseByType, which casts the client's Easing to the simulation's enum. A curve that
 * is fixed in the code can be called directly by its name. The types of start and end decide
 * between float and Vector3. The class keeps no state, so calls may come in any order, and the
 * caller has to keep start, end and time.
 */
using System.Numerics;
using VLTShared;

/// <summary>How a change runs between its start and its end. The curves are the simulation's.</summary>
public static class EasingUtility
{
    /// <summary>Limits the time to 0..1.</summary>
    public static float EaseByType(Easing curve, float start, float end, float t) =>
        SimEasingUtility.EaseByType((SimEasingUtility.Easing)curve, start, end, t);

    /// <summary>Runs on outside 0..1.</summary>
    public static Vector3 EaseByType(Easing curve, Vector3 start, Vector3 end, float t) =>
        SimEasingUtility.EaseByType((SimEasingUtility.Easing)curve, start, end, t);

    /// <summary>
    /// The order of the members matters, because EaseByType casts them by number, and a cast
    /// between enums compares no names and checks no range. A member must therefore have the same
    /// number as its counterpart in SimEasingUtility.Easing. One inserted in the middle of this
    /// enum alone would shift those after it, and they would pick a different curve without an
    /// error. After Linear come blocks of four, so a number is 1 + 4 × block + place in the block,
    /// both counted from 0.
    /// </summary>
    public enum Easing
    {
        /// <summary>
        /// Number 0, and so also the value of an Easing field that is never set.
        /// </summary>
        Linear,
        /// <summary>
        /// Numbers 1 to 4. In the usual meaning of these names, In starts slowly, Out ends slowly,
        /// InOut does both, and OutIn is slowest in the middle.
        /// </summary>
        InQuad, OutQuad, InOutQuad, OutInQuad,
        InCubic, OutCubic, InOutCubic, OutInCubic,
        InQuart, OutQuart, InOutQuart, OutInQuart,
        InQuint, OutQuint, InOutQuint, OutInQuint,
        /// <summary>
        /// Block 4, after Quad, Cubic, Quart and Quint as 0 to 3: InSin is 1 + 4 × 4 + 0 = 17, and
        /// OutInSin is 1 + 4 × 4 + 3 = 20.
        /// </summary>
        InSin, OutSin, InOutSin, OutInSin,
        InExp, OutExp, InOutExp, OutInExp,
        InCirc, OutCirc, InOutCirc, OutInCirc,
        /// <summary>
        /// Numbers 29 to 32. Curves of this name usually swing beyond start or end, even with a
        /// time within 0..1. A value that must stay in a range, such as an opacity, then needs its
        /// own limit.
        /// </summary>
        InElastic, OutElastic, InOutElastic, OutInElastic,
        InBounce, OutBounce, InOutBounce, OutInBounce,
        /// <summary>
        /// Numbers 37 to 40, the last block. A curve added after it leaves the existing numbers as
        /// they are, but needs the same number in the simulation's enum.
        /// </summary>
        InBack, OutBack, InOutBack, OutInBack,
    }

    /// <summary>
    /// In the curve methods, end is the value to arrive at, not the distance from start: to go from
    /// 20 to 50, pass 20 and 50, not 20 and 30. The time t is a progress and not seconds.
    /// AnimatedFloat divides first, so that 0.5 seconds of a duration of 2 become 0.25.
    /// </summary>
    public static float Linear(float start, float end, float t) => SimEasingUtility.Linear(start, end, t);
    public static float InQuad(float start, float end, float t) => SimEasingUtility.InQuad(start, end, t);
    public static float OutQuad(float start, float end, float t) => SimEasingUtility.OutQuad(start, end, t);
    public static float InOutQuad(float start, float end, float t) => SimEasingUtility.InOutQuad(start, end, t);
    public static float OutInQuad(float start, float end, float t) => SimEasingUtility.OutInQuad(start, end, t);
    public static float InCubic(float start, float end, float t) => SimEasingUtility.InCubic(start, end, t);
    public static float OutCubic(float start, float end, float t) => SimEasingUtility.OutCubic(start, end, t);
    public static float InOutCubic(float start, float end, float t) => SimEasingUtility.InOutCubic(start, end, t);
    public static float OutInCubic(float start, float end, float t) => SimEasingUtility.OutInCubic(start, end, t);
    public static float InQuart(float start, float end, float t) => SimEasingUtility.InQuart(start, end, t);
    public static float OutQuart(float start, float end, float t) => SimEasingUtility.OutQuart(start, end, t);
    public static float InOutQuart(float start, float end, float t) => SimEasingUtility.InOutQuart(start, end, t);
    public static float OutInQuart(float start, float end, float t) => SimEasingUtility.OutInQuart(start, end, t);
    public static float InQuint(float start, float end, float t) => SimEasingUtility.InQuint(start, end, t);
    public static float OutQuint(float start, float end, float t) => SimEasingUtility.OutQuint(start, end, t);
    public static float InOutQuint(float start, float end, float t) => SimEasingUtility.InOutQuint(start, end, t);
    public static float OutInQuint(float start, float end, float t) => SimEasingUtility.OutInQuint(start, end, t);
    public static float InSin(float start, float end, float t) => SimEasingUtility.InSin(start, end, t);
    public static float OutSin(float start, float end, float t) => SimEasingUtility.OutSin(start, end, t);
    public static float InOutSin(float start, float end, float t) => SimEasingUtility.InOutSin(start, end, t);
    public static float OutInSin(float start, float end, float t) => SimEasingUtility.OutInSin(start, end, t);
    /// <summary>
    /// AnimatedFloat doesn't need a curve to land exactly on end, because FinishAnimation writes
    /// the target value when the progress reaches 1. Code that calls a curve directly has to do
    /// this itself if the last value must be exact.
    /// </summary>
    public static float InExp(float start, float end, float t) => SimEasingUtility.InExp(start, end, t);
    public static float OutExp(float start, float end, float t) => SimEasingUtility.OutExp(start, end, t);
    public static float InOutExp(float start, float end, float t) => SimEasingUtility.InOutExp(start, end, t);
    public static float OutInExp(float start, float end, float t) => SimEasingUtility.OutInExp(start, end, t);
    /// <summary>
    /// Nothing here limits t before it is passed on. Circular curves usually contain the root of 1
    /// - t², which is NaN for t above 1, so keep t within 0..1.
    /// </summary>
    public static float InCirc(float start, float end, float t) => SimEasingUtility.InCirc(start, end, t);
    public static float OutCirc(float start, float end, float t) => SimEasingUtility.OutCirc(start, end, t);
    public static float InOutCirc(float start, float end, float t) => SimEasingUtility.InOutCirc(start, end, t);
    public static float OutInCirc(float start, float end, float t) => SimEasingUtility.OutInCirc(start, end, t);
    public static float InElastic(float start, float end, float t) => SimEasingUtility.InElastic(start, end, t);
    public static float OutElastic(float start, float end, float t) => SimEasingUtility.OutElastic(start, end, t);
    public static float InOutElastic(float start, float end, float t) => SimEasingUtility.InOutElastic(start, end, t);
    public static float OutInElastic(float start, float end, float t) => SimEasingUtility.OutInElastic(start, end, t);
    public static float InBounce(float start, float end, float t) => SimEasingUtility.InBounce(start, end, t);
    public static float OutBounce(float start, float end, float t) => SimEasingUtility.OutBounce(start, end, t);
    public static float InOutBounce(float start, float end, float t) => SimEasingUtility.InOutBounce(start, end, t);
    public static float OutInBounce(float start, float end, float t) => SimEasingUtility.OutInBounce(start, end, t);
    public static float InBack(float start, float end, float t) => SimEasingUtility.InBack(start, end, t);
    public static float OutBack(float start, float end, float t) => SimEasingUtility.OutBack(start, end, t);
    public static float InOutBack(float start, float end, float t) => SimEasingUtility.InOutBack(start, end, t);
    public static float OutInBack(float start, float end, float t) => SimEasingUtility.OutInBack(start, end, t);

    /// <summary>
    /// One t applies to the whole vector. These methods differ from the float ones only in their
    /// types, so a curve passed as a delegate needs a delegate type that says which is meant.
    /// </summary>
    public static Vector3 Linear(Vector3 start, Vector3 end, float t) => SimEasingUtility.Linear(start, end, t);
    public static Vector3 InQuad(Vector3 start, Vector3 end, float t) => SimEasingUtility.InQuad(start, end, t);
    public static Vector3 OutQuad(Vector3 start, Vector3 end, float t) => SimEasingUtility.OutQuad(start, end, t);
    public static Vector3 InOutQuad(Vector3 start, Vector3 end, float t) => SimEasingUtility.InOutQuad(start, end, t);
    public static Vector3 OutInQuad(Vector3 start, Vector3 end, float t) => SimEasingUtility.OutInQuad(start, end, t);
    public static Vector3 InCubic(Vector3 start, Vector3 end, float t) => SimEasingUtility.InCubic(start, end, t);
    public static Vector3 OutCubic(Vector3 start, Vector3 end, float t) => SimEasingUtility.OutCubic(start, end, t);
    public static Vector3 InOutCubic(Vector3 start, Vector3 end, float t) => SimEasingUtility.InOutCubic(start, end, t);
    public static Vector3 OutInCubic(Vector3 start, Vector3 end, float t) => SimEasingUtility.OutInCubic(start, end, t);
    public static Vector3 InQuart(Vector3 start, Vector3 end, float t) => SimEasingUtility.InQuart(start, end, t);
    public static Vector3 OutQuart(Vector3 start, Vector3 end, float t) => SimEasingUtility.OutQuart(start, end, t);
    public static Vector3 InOutQuart(Vector3 start, Vector3 end, float t) => SimEasingUtility.InOutQuart(start, end, t);
    public static Vector3 OutInQuart(Vector3 start, Vector3 end, float t) => SimEasingUtility.OutInQuart(start, end, t);
    public static Vector3 InQuint(Vector3 start, Vector3 end, float t) => SimEasingUtility.InQuint(start, end, t);
    public static Vector3 OutQuint(Vector3 start, Vector3 end, float t) => SimEasingUtility.OutQuint(start, end, t);
    public static Vector3 InOutQuint(Vector3 start, Vector3 end, float t) => SimEasingUtility.InOutQuint(start, end, t);
    public static Vector3 OutInQuint(Vector3 start, Vector3 end, float t) => SimEasingUtility.OutInQuint(start, end, t);
    public static Vector3 InSin(Vector3 start, Vector3 end, float t) => SimEasingUtility.InSin(start, end, t);
    public static Vector3 OutSin(Vector3 start, Vector3 end, float t) => SimEasingUtility.OutSin(start, end, t);
    public static Vector3 InOutSin(Vector3 start, Vector3 end, float t) => SimEasingUtility.InOutSin(start, end, t);
    public static Vector3 OutInSin(Vector3 start, Vector3 end, float t) => SimEasingUtility.OutInSin(start, end, t);
    public static Vector3 InExp(Vector3 start, Vector3 end, float t) => SimEasingUtility.InExp(start, end, t);
    public static Vector3 OutExp(Vector3 start, Vector3 end, float t) => SimEasingUtility.OutExp(start, end, t);
    public static Vector3 InOutExp(Vector3 start, Vector3 end, float t) => SimEasingUtility.InOutExp(start, end, t);
    public static Vector3 OutInExp(Vector3 start, Vector3 end, float t) => SimEasingUtility.OutInExp(start, end, t);
    public static Vector3 InCirc(Vector3 start, Vector3 end, float t) => SimEasingUtility.InCirc(start, end, t);
    public static Vector3 OutCirc(Vector3 start, Vector3 end, float t) => SimEasingUtility.OutCirc(start, end, t);
    public static Vector3 InOutCirc(Vector3 start, Vector3 end, float t) => SimEasingUtility.InOutCirc(start, end, t);
    public static Vector3 OutInCirc(Vector3 start, Vector3 end, float t) => SimEasingUtility.OutInCirc(start, end, t);
    public static Vector3 InElastic(Vector3 start, Vector3 end, float t) => SimEasingUtility.InElastic(start, end, t);
    public static Vector3 OutElastic(Vector3 start, Vector3 end, float t) => SimEasingUtility.OutElastic(start, end, t);
    public static Vector3 InOutElastic(Vector3 start, Vector3 end, float t) => SimEasingUtility.InOutElastic(start, end, t);
    public static Vector3 OutInElastic(Vector3 start, Vector3 end, float t) => SimEasingUtility.OutInElastic(start, end, t);
    public static Vector3 InBounce(Vector3 start, Vector3 end, float t) => SimEasingUtility.InBounce(start, end, t);
    public static Vector3 OutBounce(Vector3 start, Vector3 end, float t) => SimEasingUtility.OutBounce(start, end, t);
    public static Vector3 InOutBounce(Vector3 start, Vector3 end, float t) => SimEasingUtility.InOutBounce(start, end, t);
    public static Vector3 OutInBounce(Vector3 start, Vector3 end, float t) => SimEasingUtility.OutInBounce(start, end, t);
    /// <summary>
    /// Curves of this name usually draw back behind start or run past end, so something moved along
    /// them may need room beyond both points.
    /// </summary>
    public static Vector3 InBack(Vector3 start, Vector3 end, float t) => SimEasingUtility.InBack(start, end, t);
    public static Vector3 OutBack(Vector3 start, Vector3 end, float t) => SimEasingUtility.OutBack(start, end, t);
    public static Vector3 InOutBack(Vector3 start, Vector3 end, float t) => SimEasingUtility.InOutBack(start, end, t);
    /// <summary>
    /// A new curve needs a counterpart in SimEasingUtility, a member in both enums, and a method
    /// for each of the two types here. EaseByType stays as it is, since it casts whatever member it
    /// gets.
    /// </summary>
    public static Vector3 OutInBack(Vector3 start, Vector3 end, float t) => SimEasingUtility.OutInBack(start, end, t);
}
