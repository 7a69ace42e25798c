/// <summary>A number on its way to another one.</summary>
public class Glide
{
    public enum State { Idle, Animating }
    public enum Animation { Animate, DontAnimate }

    private GlideEase.Easing _curve;
    private float _delay, _duration = 1, _timer, _from;

    public float value { get; private set; }
    public float targetValue { get; private set; }
    public State state { get; private set; }
    /// <summary>
    /// The share of the way covered, measured from the value at which the last glide began: from 10
    /// to 20, a value of 15 gives 0.5.
    /// </summary>
    public float value01 => (value - _from) / (targetValue - _from);

    public void SetValue(float target, Animation animation, float delay = 0, float duration = 1, GlideEase.Easing curve = GlideEase.Easing.Linear)
    {
        (_curve, _delay, _duration, _timer) = (curve, delay, duration, 0);
        if (animation == Animation.DontAnimate)
        {
            value = targetValue = target;
            state = State.Idle;
            return;
        }
        // A number already resting at the target needs no glide. One still moving starts afresh
        // from its present value, so it doesn't jump.
        if (target == targetValue && value == targetValue) return;
        (targetValue, _from, state) = (target, value, State.Animating);
    }

    public void SetValue(float start, float target, Animation animation, float delay, float duration, GlideEase.Easing curve)
    {
        // The target is reset along with the value, so that the call below sees a number resting
        // at start, and begins no glide if start equals target.
        value = _from = targetValue = start;
        SetValue(target, animation, delay, duration, curve);
    }

    public void SetValueNoAnimation(float to) => value = to;

    public void Update(float seconds)
    {
        if (state == State.Idle) return;
        _timer += seconds;
        // Stays 0 during the delay, which holds the value at its start. With delay 1 and duration
        // 2, a timer of 2 gives 0.5. A duration of 0 gives 1 without dividing.
        var t = _duration > 0 ? Math.Clamp((_timer - _delay) / _duration, 0, 1) : 1;
        value = GlideEase.EaseByType(_curve, _from, targetValue, t);
        if (t < 1) return;
        // Lands exactly on the target despite rounding, because SetValue compares the two for
        // equality.
        value = targetValue;
        state = State.Idle;
    }
}

public static class GlideEase
{
    public enum Easing { Linear, InOutQuad, InOutCubic, OutSine, InSine }

    /// <summary>
    /// Halfway from 10 to 20, OutSine gives about 17.1 and InSine about 12.9.
    /// </summary>
    public static float EaseByType(Easing curve, float start, float end, float t) => start + (end - start) * (curve switch
    {
        Easing.InOutQuad => Ease.InOutQuad(t), Easing.InOutCubic => Ease.InOutCubic(t),
        Easing.OutSine => MathF.Sin(t * MathF.PI / 2), Easing.InSine => 1 - MathF.Cos(t * MathF.PI / 2), _ => t,
    });

    public static float InSine(float start, float end, float t) => EaseByType(Easing.InSine, start, end, t);
    public static float OutSine(float start, float end, float t) => EaseByType(Easing.OutSine, start, end, t);
}
