using Career;
using Particle = UINavigationParticleEffects.ParticleType;

/// <summary>
/// The amount of one currency, as all wallets on screen show it. Usually, this is the player's balance. After a
/// payment or a gain, the amount counts down or up to the new balance. Several such changes can run at once.
/// </summary>
public sealed class DisplayedBalance(Func<int> getBalance)
{
    private readonly List<WalletAmountAnimation> _animations = [];
    private int _finalAmount;

    /// <summary>
    /// Whether the shown amount is already reduced by a price that the backend may not have charged yet.
    /// </summary>
    private bool _isPaymentUnconfirmed;

    public int ShownAmount => _finalAmount - _animations.Sum(static animation => animation.AmountLeftToCount);
    public bool IsAnimating => _animations.Exists(static animation => !animation.IsWaitingForFlyingIcon);

    public static DisplayedBalance OfCurrency(CurrencyType currency) =>
        Services.Current.DisplayedBalances[(int)currency];

    /// <summary>The number of staff at work.</summary>
    public static DisplayedBalance BusyStaff => Services.Current.DisplayedBalances[^1];

    private static bool IsAnyAmountAnimating => Array.Exists(Services.Current.DisplayedBalances,
        static animatedBalance => animatedBalance.IsAnimating);

    /// <summary>
    /// Counts down the displayed balance by a price. The real
    /// balance only changes when the backend has charged the price.
    /// </summary>
    public WalletAmountAnimation Pay(int price)
    {
        _finalAmount = getBalance() - price;
        _isPaymentUnconfirmed |= price != 0;
        return StartCounting(-price, Particle.Count);
    }

    /// <summary>
    /// Counts up a gain. The balance already includes it, so the wallet first goes back to the amount before the gain.
    /// </summary>
    /// <param name="to">The node to which the icons fly; null for their currency's box in the wallet.</param>
    public WalletAmountAnimation AnimateGain(int amount, Particle icon, Node from, Node? to = null)
    {
        // If icons of an earlier gain are still flying, this removes them, and they count as arrived.
        UIManager.instance.navigationBars.particleEffects.EmitParticles(icon, from, to);
        // The balance may include more gains, which are counted up later, so
        // add only this one. If the wallet already shows this gain, add nothing.
        _finalAmount = Math.Min(_finalAmount + amount, getBalance());
        return StartCounting(amount, icon);
    }

    private WalletAmountAnimation StartCounting(int amount, Particle flyingIconType)
    {
        var animation = new WalletAmountAnimation(amount, flyingIconType);
        if (amount != 0) _animations.Add(animation);
        return animation;
    }

    public static void OnFirstParticleDeath(int tag)
    {
        foreach (var animatedBalance in Services.Current.DisplayedBalances)
        foreach (var animation in animatedBalance._animations)
            animation.OnIconArrived(tag);
    }

    /// <param name="shouldSyncWithPlayerBalances">
    /// Whether no request to the backend is open, and no reward waits
    /// to be collected. The wallet then shows the real balances.
    /// </param>
    public static void UpdateAll(bool shouldSyncWithPlayerBalances)
    {
        var wasCounting = IsAnyAmountAnimating;
        foreach (var animatedBalance in Services.Current.DisplayedBalances)
            animatedBalance.Update(shouldSyncWithPlayerBalances);
        if (!IsAnyAmountAnimating)
        {
            // Stop the sound only if the wallet has played it, because other elements use the same one.
            if (wasCounting) AudioManager.instance.moneyGain.Stop();
        }
        else if (!AudioManager.instance.moneyGain.isPlaying) AudioManager.instance.moneyGain.Play();
    }

    private void Update(bool shouldSyncWithPlayerBalance)
    {
        foreach (var animation in _animations) animation.Update();
        _animations.RemoveAll(static animation => animation.IsFinished);
        if (!shouldSyncWithPlayerBalance) return;
        UpdateToBalance();
        _isPaymentUnconfirmed = false;
    }

    /// <summary>
    /// Shows the real balances again. Call when the backend has refused a change, which may have been a payment.
    /// Amounts that are still counting don't change, because they belong to another payment or to a gain.
    /// </summary>
    public static void UndoRefusedPayment()
    {
        foreach (var balance in Services.Current.DisplayedBalances)
            if (balance is { _isPaymentUnconfirmed: true, _animations.Count: 0 })
                balance.UpdateToBalance();
    }

    /// <param name="canIncreaseAmount">
    /// Whether to show a balance that has risen. If false, only a
    /// lower balance is shown, because gains are counted up later.
    /// </param>
    public void UpdateToBalance(bool canIncreaseAmount = true) =>
        _finalAmount = canIncreaseAmount ? getBalance() : Math.Min(_finalAmount, getBalance());

    /// <summary>Ends all counting at once and shows the real balances.</summary>
    public static void FinishAllAmountAnimations()
    {
        foreach (var animatedBalance in Services.Current.DisplayedBalances)
        foreach (var animation in animatedBalance._animations)
            animation.End();
        UpdateAll(shouldSyncWithPlayerBalances: true);
    }
}

/// <summary>
/// Makes the amount in the wallet count up after a gain, or down after a payment, until it has reached the new balance.
/// <see cref="AmountLeftToCount"/> is the part of the gain or payment that hasn't been counted yet.
/// </summary>
public sealed class WalletAmountAnimation
{
    private const float SecondsBeforeCounting = .55f, CURRENCY_LERP_TIME = 1.2f;

    private readonly AnimatedFloat _amountLeftToCount = new();
    private readonly Particle _flyingIconType;

    /// <param name="flyingIconType">
    /// The icon that has to arrive before the counting starts; <c>StartCounting</c> for none.
    /// </param>
    public WalletAmountAnimation(int amount, Particle flyingIconType)
    {
        _flyingIconType = flyingIconType;
        IsWaitingForFlyingIcon = flyingIconType != Particle.Count;
        _amountLeftToCount.SetValue(amount, 0, AnimatedFloat.Animation.Animate, SecondsBeforeCounting,
            CURRENCY_LERP_TIME, EasingUtility.Easing.InOutQuad);
    }

    /// <summary>
    /// Whether the amount on screen doesn't change yet, because the first icon is still flying to the wallet.
    /// </summary>
    public bool IsWaitingForFlyingIcon { get; private set; }
    public bool IsFinished => _amountLeftToCount.state == AnimatedFloat.State.Idle;
    public int AmountLeftToCount => (int)MathF.Round(_amountLeftToCount.value);

    public void OnIconArrived(int tag) => IsWaitingForFlyingIcon &= tag != (int)_flyingIconType;

    public void Update()
    {
        if (!IsWaitingForFlyingIcon) _amountLeftToCount.Update();
    }

    public void End()
    {
        IsWaitingForFlyingIcon = false;
        _amountLeftToCount.FinishAnimation();
    }
}

public sealed partial class Services
{
    /// <summary>
    /// The amounts in the wallet, indexed by currency. The last entry is the number of staff at work.
    /// </summary>
    internal readonly DisplayedBalance[] DisplayedBalances =
    [
        .. Enum.GetValues<CurrencyType>().Select(static currency => new DisplayedBalance(() =>
            currency == CurrencyType.Staff ? LoadedHeadquarters?.GetAvalibleStaff() ?? 0
            : Game.IsActive() ? Game.instance.financeManager.Get(currency)
            : 0)),
        new(static () => LoadedHeadquarters?.GetAssignedStaff() ?? 0),
    ];

    private static Headquarters? LoadedHeadquarters =>
        Game.IsActive() && Game.instance.headquarters is { data: not null } headquarters ? headquarters : null;
}
