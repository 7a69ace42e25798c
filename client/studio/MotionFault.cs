/// <summary>
/// A kind of unnatural movement of cars or camera: how much of it there was in a race, how much is allowed, and where it was worst.
/// </summary>
/// <param name="limit">How much is allowed per race.</param>
public sealed class MotionFault(string name, string unit, float limit)
{
    private float _worst;
    private string _where = "";
    private bool _isTold;

    public float Amount { get; private set; }
    public bool IsOver => IsOverIn(1);

    /// <param name="share">How many times the limit of a race is allowed.</param>
    public bool IsOverIn(float share) => Amount > limit * share;

    /// <param name="size">How bad this case is. The worst one is reported.</param>
    public void Add(float amount, float size, string sizeUnit, string where)
    {
        Amount += amount;
        if (size <= _worst) return;
        (_worst, _where) = (size, $"{size:0.0##} {sizeUnit}, {where}");
    }

    /// <returns>Whether the limit is exceeded; true only once.</returns>
    public bool IsNews(float share)
    {
        if (_isTold || !IsOverIn(share)) return false;
        return _isTold = true;
    }

    public string Say() => $"{name}{Walks.Example}{Amount:0.#} {unit}, at worst {_where}";

    public override string ToString() => $"{(IsOver ? '!' : ' ')} {name,-38} {Amount,7:0.00} {unit,-8} of {limit,5:0.##}   {_where}";
}
