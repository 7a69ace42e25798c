/// <summary>Finds jitter: a value that changes in one direction and immediately back.</summary>
/// <param name="minValueChange">The smallest change that a player notices; smaller ones are ignored.</param>
public sealed class JitterDetector(float minValueChange)
{
    private const double MaxSecondsBetweenChanges = 0.12;

    private float _lastValueDelta;
    private double _lastChangeTime = double.MinValue;

    /// <returns>The size of the jitter: how far the value has just changed one way and back; 0 if it hasn't.</returns>
    public float Update(float change, double time)
    {
        if (MathF.Abs(change) < minValueChange) return 0;
        var back = change * _lastValueDelta < 0 && time - _lastChangeTime < MaxSecondsBetweenChanges ? Math.Min(MathF.Abs(change), MathF.Abs(_lastValueDelta)) : 0;
        (_lastValueDelta, _lastChangeTime) = (change, time);
        return back;
    }

    public void Reset() => _lastValueDelta = 0;
}
