/// <summary>
/// A number that moves to a target value along an easing curve, for bars,
/// counters and fades. Its owner has to call <see cref="Update"/> once per frame.
/// </summary>
public class AnimatedFloat
{
    public enum State { Idle, Animating }

    public enum Animation { Animate, DontAnimate }

    private State mState;
    private float mStateTimer;
    private EasingUtility.Easing mCurve = EasingUtility.Easing.Linear;
    private float mAnimationDelay;
    private float mAnimationDuration = 1;
    private float mValue, mPreviousValue, mTargetValue;
    private bool mIgnoreSimulationDeltaTime;

    public float value => mValue;
    public float targetValue => mTargetValue;
    public State state => mState;

    /// <summary>The progress from the start to the target value, from 0 to 1; NaN if both are equal.</summary>
    public float value01 => (mValue - mPreviousValue) / (mTargetValue - mPreviousValue);

    public void SetValue(float value, Animation animation, float delay, float duration, EasingUtility.Easing curve)
    {
        mCurve = curve;
        mAnimationDelay = delay;
        mAnimationDuration = duration;

        if (animation == Animation.DontAnimate)
        {
            if (MathsUtility.Approximately(value, mValue)) return;
            mValue = value;
            SetState(State.Idle);
        }
        else
        {
            if (MathsUtility.Approximately(value, mTargetValue) && MathsUtility.Approximately(mValue, mTargetValue))
                return;
            mTargetValue = value;
            mPreviousValue = mValue;
            SetState(State.Animating);
        }
    }

    public void SetValue(float startValue, float targetValue, Animation animation, float delay, float duration,
        EasingUtility.Easing curve)
    {
        mValue = mPreviousValue = mTargetValue = startValue;
        SetValue(targetValue, animation, delay, duration, curve);
    }

    public void SetValue(float value, Animation animation) =>
        SetValue(value, animation, mAnimationDelay, mAnimationDuration, mCurve);

    public void SetValueNoAnimation(float value) => mValue = value;

    public void SetState(State state)
    {
        mState = state;
        mStateTimer = 0;
    }

    public void FinishAnimation()
    {
        mValue = mTargetValue;
        SetState(State.Idle);
    }

    public void SetCurve(EasingUtility.Easing curve) => mCurve = curve;
    public void SetAnimationDelay(float delay) => mAnimationDelay = delay;
    public void SetAnimationDuration(float duration) => mAnimationDuration = duration;

    /// <summary>
    /// Sets whether the value also moves in real time during a
    /// race. Otherwise it moves faster when the race runs faster.
    /// </summary>
    public void SetIgnoreSimulationDeltaTime(bool value) => mIgnoreSimulationDeltaTime = value;

    /// <param name="isRealTime">Whether to use real time, which goes on while the game is paused.</param>
    public void Update(bool isRealTime = false)
    {
        if (mState != State.Animating) return;

        mStateTimer += isRealTime ? Clock.RealDelta
            : mIgnoreSimulationDeltaTime ? Clock.CappedDelta
            : Services.Current.RaceSimulationStepSeconds ?? Clock.CappedDelta;
        if (mStateTimer <= mAnimationDelay) return;

        var progress = mAnimationDuration > 0
            ? Math.Clamp((mStateTimer - mAnimationDelay) / mAnimationDuration, 0, 1)
            : 1;
        mValue = EasingUtility.EaseByType(mCurve, mPreviousValue, mTargetValue, progress);
        if (MathsUtility.Approximately(progress, 1)) FinishAnimation();
    }
}

public sealed partial class Services
{
    /// <summary>The length of one step of the race, in seconds; null outside races.</summary>
    public float? RaceSimulationStepSeconds { get; set; }
}
