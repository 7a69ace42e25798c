/// <summary>Something that hardly anybody should see in a race: how much of it there was, how much there may be, and where it was worst.</summary>
/// <param name="limit">Per race.</param>
public sealed class MotionFault(string name, string unit, float limit)
{
    private float _worst;
    private string _where = "";
    private bool _isTold;

    public float Amount { get; private set; }
    public bool IsOver => IsOverIn(1);

    /// <param name="share">How many times the limit of a race is allowed.</param>
    public bool IsOverIn(float share) => Amount > limit * share;

    /// <param name="size">How bad this one is. The worst one is remembered.</param>
    public void Add(float amount, float size, string sizeUnit, string where)
    {
        Amount += amount;
        if (size <= _worst) return;
        (_worst, _where) = (size, $"{size:0.0##} {sizeUnit}, {where}");
    }

    /// <returns>True once, when it has become too much.</returns>
    public bool IsNews(float share)
    {
        if (_isTold || !IsOverIn(share)) return false;
        return _isTold = true;
    }

    public string Say() => $"{name}{Walks.Example}{Amount:0.#} {unit}, at worst {_where}";

    public override string ToString() => $"{(IsOver ? '!' : ' ')} {name,-38} {Amount,7:0.00} {unit,-8} of {limit,5:0.##}   {_where}";
}
