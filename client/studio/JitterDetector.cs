/// <summary>Finds jitter: a value that changes one way and, at once, back again.</summary>
/// <param name="seen">The smallest change that a player notices; smaller ones are ignored.</param>
public sealed class JitterDetector(float seen)
{
    private const double AtOnce = 0.12;

    private float _last;
    private double _when = double.MinValue;

    /// <returns>By how much the value has just changed back; 0 if it hasn't.</returns>
    public float Follow(float change, double time)
    {
        if (MathF.Abs(change) < seen) return 0;
        var back = change * _last < 0 && time - _when < AtOnce ? Math.Min(MathF.Abs(change), MathF.Abs(_last)) : 0;
        (_last, _when) = (change, time);
        return back;
    }

    public void Forget() => _last = 0;
}
