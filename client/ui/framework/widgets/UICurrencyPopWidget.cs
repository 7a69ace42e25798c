using Career;
using Particle = UINavigationParticleEffects.ParticleType;

/// <summary>
/// Animates a payout into the wallet: icons fly there, while this amount counts
/// down and the amount in the wallet counts up. The caller is notified at the end.
/// </summary>
public sealed class UICurrencyPopWidget : UIElement
{
    public Label currencyAmount;
    public CanvasGroup currencyAmountCanvasGroup;
    public Node particleSpawnPoint;
    public bool appendCurrencyIcon = true, showSign = true;

    private CurrencyType mCurrencyType = CurrencyType.Count;
    private Particle mNavParticleType = Particle.Count;
    private string mIconMarkup = "";
    private int mAmount;
    private WalletAmountAnimation? mCount;
    private Action? mPopCompleteAction;

    protected override void Layout(UIBuilder ui)
    {
        ui.Text(out currencyAmount, "", TextStyles.NameLarge, alignment: Align.Centre).Fill()
            .With(out currencyAmountCanvasGroup);
        particleSpawnPoint = currencyAmount.Node;
        ui.Node.Rect.Size = new(200, 32);
    }

    public void Setup(CurrencyType currency, int amount) =>
        Setup(currency, UINavigationParticleEffects.GetParticleType(currency),
            UIConstants.CURRENCY_ICON_ARRAY[Math.Min((int)currency, (int)CurrencyType.Staff)], amount);

    /// <summary>Sets the amount of a development material. <paramref name="material"/> is its number, 0 to 8.</summary>
    public void SetupMaterial(int material, int amount) => Setup(CurrencyType.CardShards,
        Particle.MaterialCommon1 + material, DevelopmentItem.DevIcon[material], amount);

    public void SetupAsStaff(int amount) => Setup(CurrencyType.Staff, Particle.Staff, "", amount);

    private void Setup(CurrencyType currency, Particle icon, string iconMarkup, int amount)
    {
        mCurrencyType = currency;
        mNavParticleType = icon;
        mIconMarkup = iconMarkup;
        mAmount = amount;
        currencyAmountCanvasGroup.Alpha = 1;
        SetCurrencyText(amount);
    }

    public void SetCurrencyText(int amount)
    {
        var value = mCurrencyType == CurrencyType.Money ? GameUtility.Money(amount) : $"{amount:N0}";
        currencyAmount.Text =
            $"{(appendCurrencyIcon && mIconMarkup.Length > 0 ? $"{mIconMarkup} " : "")}{(showSign && amount > 0 ? "+" : "")}{value}";
    }

    public void PopParticles(Action? onComplete) => Pop(null, onComplete);
    public void PopParticles(Node target, Action? onComplete) => Pop(target, onComplete);

    private void Pop(Node? target, Action? onComplete)
    {
        mPopCompleteAction = onComplete;
        mCount = DisplayedBalance.OfCurrency(mCurrencyType)
            .AnimateGain(mAmount, mNavParticleType, particleSpawnPoint, target);
        AudioManager.instance.rewardingJingle.Play();
    }

    protected override void OnFrame()
    {
        if (mCount is { IsFinished: true })
            EndPayoutAnimation();
        else if (mCount != null) SetCurrencyText(mCount.AmountLeftToCount);
    }

    /// <summary>
    /// Notifies the caller that the payout has ended, even if this element is hidden before the animation is over.
    /// </summary>
    protected override void OnDeactivate()
    {
        if (mCount != null) EndPayoutAnimation();
    }

    private void EndPayoutAnimation()
    {
        mCount = null;
        SetCurrencyText(mAmount);
        currencyAmountCanvasGroup.Alpha = .5f;
        (var complete, mPopCompleteAction) = (mPopCompleteAction, null);
        complete?.Invoke();
    }
}

/// <summary>
/// Animates an amount of money on screen: it counts up or down to its new value, with the sound of a gain or a loss.
/// </summary>
public sealed class UIAnimatedCurrencyHelper(
    UIAnimatedCurrencyHelper.Currency type,
    UIAnimatedCurrencyHelper.Usage usage)
{
    public enum Currency { TotalMoney, CostPerRace, Influence }

    public enum Usage { DialogBoxes, Frontend }

    public readonly Currency type = type;
    public readonly Usage usage = usage;
    private readonly AnimatedFloat mAnimatedValue = new();
    private bool mIsPositive;
    private float mSoundDelay;

    public bool isAnimating { get; private set; }
    public float value => mAnimatedValue.value;

    public void Animate(float initialValue, float delta, bool shouldRoundToPowerOfTen = false)
    {
        mAnimatedValue.SetValue(initialValue, initialValue + delta, AnimatedFloat.Animation.Animate, 1, 1,
            EasingUtility.Easing.InOutCubic);
        isAnimating = true;
        mSoundDelay = 1;
        mIsPositive = delta > 0;
    }

    public void OnUpdate()
    {
        if (!isAnimating) return;
        mAnimatedValue.Update();
        var sounds = AudioManager.instance;
        var (countingSound, other) =
            mIsPositive ? (sounds.moneyGain, sounds.moneySpend) : (sounds.moneySpend, sounds.moneyGain);
        if (mSoundDelay > 0 && (mSoundDelay -= Clock.CappedDelta) <= 0 && !other.isPlaying) countingSound.Play();
        isAnimating = mAnimatedValue.state == AnimatedFloat.State.Animating;
        if (!isAnimating) countingSound.Stop();
    }
}
