using Career;
using Particle = UINavigationParticleEffects.ParticleType;

/// <summary>
/// A figure of the wallet, the same on every bar: what the player has, but for what is still on its way. A price is counted off before the
/// backend hears of it, and what was won is counted up once its first icon has arrived, each by itself.
/// </summary>
public sealed class WalletFigure(Func<int> has)
{
    private readonly List<WalletCount> mCounts = [];
    private int mSum;

    public int Shown => mSum - mCounts.Sum(static count => count.Left);
    public bool IsCounting => mCounts.Exists(static count => !count.IsWaiting);

    public static WalletFigure Of(CurrencyType currency) => Services.Current.Wallet[(int)currency];

    /// <summary>People at work.</summary>
    public static WalletFigure Busy => Services.Current.Wallet[^1];

    private static bool IsAnyCounting => Array.Exists(Services.Current.Wallet, static figure => figure.IsCounting);

    /// <summary>It lies in the wallet until the backend takes it.</summary>
    public WalletCount Pay(int price)
    {
        mSum = has() - price;
        return Count(-price, Particle.Count);
    }

    /// <summary>It lies in the wallet already, and may have been seen there.</summary>
    /// <param name="to">Where its icons fly; else to its place in the wallet.</param>
    public WalletCount Gain(int amount, Particle icon, Node from, Node? to = null)
    {
        // Those that still fly for an earlier one arrive now.
        UIManager.instance.navigationBars.particleEffects.EmitParticles(icon, from, to);
        mSum = Math.Min(mSum + amount, has());
        return Count(amount, icon);
    }

    private WalletCount Count(int amount, Particle awaited)
    {
        var count = new WalletCount(amount, awaited);
        if (amount != 0) mCounts.Add(count);
        return count;
    }

    public static void OnFirstParticleDeath(int tag)
    {
        foreach (var figure in Services.Current.Wallet)
            foreach (var count in figure.mCounts) count.OnArrival(tag);
    }

    /// <param name="isSettled">No price waits for its answer, and nothing to be collected.</param>
    public static void UpdateAll(bool isSettled)
    {
        var wasCounting = IsAnyCounting;
        foreach (var figure in Services.Current.Wallet) figure.Update(isSettled);
        if (!IsAnyCounting)
        {
            // Others may play it, too.
            if (wasCounting) UIGame.Current.StopSound("moneyGain");
        }
        else if (!UIGame.Current.IsPlayingSound("moneyGain")) UIGame.Current.PlaySound("moneyGain");
    }

    private void Update(bool isSettled)
    {
        foreach (var count in mCounts) count.Update();
        mCounts.RemoveAll(static count => count.IsOver);
        if (isSettled) Follow();
    }

    /// <param name="gains">Else only what was spent: what was won is counted up when its moment comes.</param>
    public void Follow(bool gains = true) => mSum = gains ? has() : Math.Min(mSum, has());

    /// <summary>Nothing is on its way any more.</summary>
    public static void SettleAll()
    {
        foreach (var figure in Services.Current.Wallet)
            foreach (var count in figure.mCounts) count.End();
        UpdateAll(isSettled: true);
    }
}

/// <summary>An amount that is counted into the wallet, or off it. Where it stands beside a reward it runs out meanwhile.</summary>
public sealed class WalletCount
{
    private const float Delay = .55f, CURRENCY_LERP_TIME = 1.2f;

    private readonly AnimatedFloat mLeft = new();
    private readonly Particle mAwaited;

    /// <param name="awaited">The icon that carries it, if one does.</param>
    public WalletCount(int amount, Particle awaited)
    {
        (mAwaited, IsWaiting) = (awaited, awaited != Particle.Count);
        mLeft.SetValue(amount, 0, AnimatedFloat.Animation.Animate, Delay, CURRENCY_LERP_TIME, EasingUtility.Easing.InOutQuad);
    }

    /// <summary>For an icon.</summary>
    public bool IsWaiting { get; private set; }
    public bool IsOver => mLeft.state == AnimatedFloat.State.Idle;
    public int Left => (int)MathF.Round(mLeft.value);

    public void OnArrival(int tag) => IsWaiting &= tag != (int)mAwaited;

    public void Update()
    {
        if (!IsWaiting) mLeft.Update();
    }

    public void End()
    {
        IsWaiting = false;
        mLeft.FinishAnimation();
    }
}

public sealed partial class Services
{
    /// <summary>By currency; people at work come last.</summary>
    internal readonly WalletFigure[] Wallet =
    [
        .. Enum.GetValues<CurrencyType>().Select(static currency => new WalletFigure(
            () => currency == CurrencyType.Staff ? UIGame.Current.AvailableStaff : UIGame.Current.Balance(currency))),
        new(static () => UIGame.Current.BusyStaff),
    ];
}
