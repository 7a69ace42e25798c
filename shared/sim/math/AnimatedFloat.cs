/*
 * Stores a value, its target and the settings of an animation between them, without moving the
 * value over time: Update is empty. The other overloads of SetValue lead to the one with five
 * parameters, which either sets the value at once or only records the target. After an animated
 * change, targetValue therefore holds the new number, while value keeps the old one.
 */
namespace VLTShared;

/// <summary>
/// A value that can be animated towards a target. The simulation only stores the target and doesn't animate.
/// </summary>
public class AnimatedFloat
{
    public enum State
    {
        Idle,
        Animating,
    }

    public enum Animation
    {
        Animate,
        DontAnimate,
    }

    private State mState;
    private SimEasingUtility.Easing mCurve;
    private float mAnimationDelay, mAnimationDuration = 1;
    private float mValue, mPreviousValue, mTargetValue;
    private bool mIgnoreSimulationDeltaTime;

    public float value => mValue;

    public float targetValue => mTargetValue;

    public State state => mState;

    public void SetValue(float inValue, Animation inAnimation) =>
        SetValue(inValue, inAnimation, mAnimationDelay, mAnimationDuration, mCurve);

    public void SetValue(
        float inStartValue, float inTargetValue, Animation inAnimation, float inDelay, float inDuration,
        SimEasingUtility.Easing inCurve)
    {
        // All three are set first because the call below compares the target with them: with equal
        // start and target, it changes neither the values nor the state.
        mValue = mPreviousValue = mTargetValue = inStartValue;
        SetValue(inTargetValue, inAnimation, inDelay, inDuration, inCurve);
    }

    public void SetValue(
        float inValue, Animation inAnimation, float inDelay, float inDuration, SimEasingUtility.Easing inCurve)
    {
        mCurve = inCurve;
        mAnimationDelay = inDelay;
        mAnimationDuration = inDuration;

        if (inAnimation == Animation.DontAnimate)
        {
            if (SimMathf.Approximately(inValue, mValue)) return;
            mState = State.Idle;
            mValue = inValue;
        }
        else if (!SimMathf.Approximately(inValue, mTargetValue) || !SimMathf.Approximately(mValue, mTargetValue))
        {
            // With value and target at 0, a request for 1 makes the target 1 and the state
            // Animating, but the value stays 0. Nothing in this class returns the state to Idle by
            // itself.
            mTargetValue = inValue;
            mPreviousValue = mValue;
            mState = State.Animating;
        }
    }

    public void Update()
    {
    }

    public void SetCurve(SimEasingUtility.Easing inCurve) => mCurve = inCurve;

    public void SetAnimationDelay(float inDelay) => mAnimationDelay = inDelay;

    public void SetAnimationDuration(float inDuration) => mAnimationDuration = inDuration;

    public void SetState(State inState) => mState = inState;

    public void SetIgnoreSimulationDeltaTime(bool value) => mIgnoreSimulationDeltaTime = value;
}
