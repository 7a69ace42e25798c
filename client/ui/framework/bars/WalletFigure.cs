using Career;
using Particle = UINavigationParticleEffects.ParticleType;

/// <summary>
/// The amount of one currency, as all wallets on screen show it. It is the player's real balance,
/// except while a change is being counted: a price is counted down before the backend has taken it,
/// and a gain is counted up when its first icon has arrived. Several changes can be counted at once.
/// </summary>
public sealed class WalletFigure(Func<int> has)
{
    private readonly List<WalletCount> mCounts = [];
    private int mSum;

    public int Shown => mSum - mCounts.Sum(static count => count.Left);
    public bool IsCounting => mCounts.Exists(static count => !count.IsWaiting);

    public static WalletFigure Of(CurrencyType currency) => Services.Current.Wallet[(int)currency];

    /// <summary>The number of staff at work.</summary>
    public static WalletFigure Busy => Services.Current.Wallet[^1];

    private static bool IsAnyCounting => Array.Exists(Services.Current.Wallet, static figure => figure.IsCounting);

    /// <summary>Counts down a price, which stays in the wallet until the backend takes it.</summary>
    public WalletCount Pay(int price)
    {
        mSum = has() - price;
        return Count(-price, Particle.Count);
    }

    /// <summary>Counts up a gain. The backend has already added it to the balance, so the wallet may have shown it before.</summary>
    /// <param name="to">The node to which the icons fly; null for their currency's box in the wallet.</param>
    public WalletCount Gain(int amount, Particle icon, Node from, Node? to = null)
    {
        // Icons of an earlier gain that are still flying disappear, and count as arrived.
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

    /// <param name="isSettled">Whether no request is open, and nothing waits to be collected. The amounts then follow the real balances.</param>
    public static void UpdateAll(bool isSettled)
    {
        var wasCounting = IsAnyCounting;
        foreach (var figure in Services.Current.Wallet) figure.Update(isSettled);
        if (!IsAnyCounting)
        {
            // Stop the sound only if the wallet has played it, because other elements use the same one.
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

    /// <param name="gains">
    /// Whether the amount may rise. If false, only a lower balance is shown, because gains are counted up later.
    /// </param>
    public void Follow(bool gains = true) => mSum = gains ? has() : Math.Min(mSum, has());

    /// <summary>Ends all counting at once and shows the real balances.</summary>
    public static void SettleAll()
    {
        foreach (var figure in Services.Current.Wallet)
            foreach (var count in figure.mCounts) count.End();
        UpdateAll(isSettled: true);
    }
}

/// <summary>
/// A price or a gain that is being counted in the wallet. A reward can show
/// <see cref="Left"/>, so that its own amount counts down at the same time.
/// </summary>
public sealed class WalletCount
{
    private const float Delay = .55f, CURRENCY_LERP_TIME = 1.2f;

    private readonly AnimatedFloat mLeft = new();
    private readonly Particle mAwaited;

    /// <param name="awaited">The icon that has to arrive before the counting starts; <c>Count</c> for none.</param>
    public WalletCount(int amount, Particle awaited)
    {
        (mAwaited, IsWaiting) = (awaited, awaited != Particle.Count);
        mLeft.SetValue(amount, 0, AnimatedFloat.Animation.Animate, Delay, CURRENCY_LERP_TIME, EasingUtility.Easing.InOutQuad);
    }

    /// <summary>Whether the counting waits for an icon to arrive.</summary>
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
    /// <summary>The amounts in the wallet, indexed by currency. The last entry is the number of staff at work.</summary>
    internal readonly WalletFigure[] Wallet =
    [
        .. Enum.GetValues<CurrencyType>().Select(static currency => new WalletFigure(
            () => currency == CurrencyType.Staff ? UIGame.Current.AvailableStaff : UIGame.Current.Balance(currency))),
        new(static () => UIGame.Current.BusyStaff),
    ];
}
