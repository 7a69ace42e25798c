using System.Globalization;

/// <summary>
/// Counts one kind of unnatural movement of cars or camera in a race.
/// Knows how much of it is allowed, and in which situation it was worst.
/// </summary>
/// <param name="limit">The amount that is allowed per race.</param>
public sealed class MotionFaultCounter(string name, string unit, float limit)
{
    private float _largestFaultSize;
    private string _largestFaultDescription = "";
    private bool _isReported;

    public float Amount { get; private set; }
    public bool IsOverLimit => IsOverScaledLimit(1);

    /// <param name="share">The factor by which the limit is multiplied.</param>
    public bool IsOverScaledLimit(float share) => Amount > limit * share;

    /// <param name="size">
    /// How large this single movement is, in <paramref name="sizeUnit"/>. The report describes only the largest one.
    /// </param>
    public void Add(float amount, float size, string sizeUnit, string situation)
    {
        Amount += amount;
        if (size <= _largestFaultSize) return;
        _largestFaultSize = size;
        _largestFaultDescription = string.Create(CultureInfo.InvariantCulture, $"{size:0.0##} {sizeUnit}, {situation}");
    }

    /// <returns>Whether the limit is exceeded. Returns true only the first time.</returns>
    public bool IsAboveLimitForFirstTime(float share)
    {
        if (_isReported || !IsOverScaledLimit(share)) return false;
        return _isReported = true;
    }

    public string Describe() => string.Create(CultureInfo.InvariantCulture,
        $"{name}{RandomInputTestRunner.ExampleSeparator}{Amount:0.#} {unit}, at worst {_largestFaultDescription}");

    public override string ToString() => string.Create(CultureInfo.InvariantCulture,
        $"{(IsOverLimit ? '!' : ' ')} {name,-38} {Amount,7:0.00} {unit,-8} of {limit,5:0.##}   {_largestFaultDescription}");
}
