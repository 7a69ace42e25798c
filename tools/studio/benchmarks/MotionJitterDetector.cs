/// <summary>Finds jitter: a value that changes in one direction and immediately back.</summary>
/// <param name="minValueChange">The smallest change that a player notices; smaller ones are ignored.</param>
public sealed class MotionJitterDetector(float minValueChange)
{
    private const double MaxSecondsUntilReversal = 0.12;

    private float _lastMovement;
    private double _lastMovementTime = double.MinValue;

    /// <returns>The size of the jitter: how far the value has just changed one way and back; 0 if it hasn't.</returns>
    public float Update(float change, double time)
    {
        if (MathF.Abs(change) < minValueChange) return 0;
        var back = change * _lastMovement < 0 && time - _lastMovementTime < MaxSecondsUntilReversal
            ? Math.Min(MathF.Abs(change), MathF.Abs(_lastMovement))
            : 0;
        _lastMovement = change;
        _lastMovementTime = time;
        return back;
    }

    public void Reset() => _lastMovement = 0;
}
