using Career;

/// <summary>Pays an amount into the wallet: icons fly there, this counts down while the wallet counts up, then it calls back.</summary>
public sealed class UICurrencyPopWidget : UIElement
{
    public Label currencyAmount;
    public CanvasGroup currencyAmountCanvasGroup;
    public Node particleSpawnPoint;
    public bool appendCurrencyIcon = true, showSign = true;

    private CurrencyType mCurrencyType = CurrencyType.Count;
    private UINavigationParticleEffects.ParticleType mNavParticleType = UINavigationParticleEffects.ParticleType.Count;
    private int mAmount, mLastShownAmount;
    private string? mSign;
    private readonly AnimatedFloat mLerp = new();
    private bool mUpdating, mEventRecieved = true;
    private Action? mPopCompleteAction;

    protected override void Layout(Ui ui)
    {
        ui.Text(out currencyAmount, "", Cut.NameL, align: Align.Centre).Fill().With(out currencyAmountCanvasGroup);
        particleSpawnPoint = currencyAmount.Node;
        ui.Node.Rect.Size = new(200, 32);
    }

    public void Setup(CurrencyType currency, int amount)
    {
        mCurrencyType = currency;
        mNavParticleType = UINavigationParticleEffects.IconOf(currency);
        Begin(amount);
    }

    /// <summary>Development materials, 0 to 8.</summary>
    public void SetupMaterial(int material, int amount)
    {
        mCurrencyType = CurrencyType.Count;
        if (material is >= 0 and <= 8) (mNavParticleType, mSign) = ((UINavigationParticleEffects.ParticleType)(material + 4), DevelopmentItem.DevIcon[material]);
        Begin(amount);
    }

    public void SetupAsStaff(int amount)
    {
        mCurrencyType = CurrencyType.Count;
        mNavParticleType = UINavigationParticleEffects.ParticleType.Staff;
        Begin(amount);
    }

    private void Begin(int amount)
    {
        currencyAmountCanvasGroup.Alpha = 1;
        mUpdating = false;
        mAmount = amount;
        SetCurrencyText(amount);
    }

    public void SetCurrencyText(int amount)
    {
        var value = mCurrencyType == CurrencyType.Money ? GameUtility.Money(amount) : $"{amount:N0}";
        var icon = appendCurrencyIcon ? mSign ?? UIConstants.CURRENCY_ICON_ARRAY[Math.Min((int)mCurrencyType, 7)] : "";
        currencyAmount.Text = $"{icon}{(icon.Length > 0 ? " " : "")}{(showSign && amount > 0 ? "+" : "")}{value}";
    }

    public void PopParticles(Action? onComplete) => Pop(null, onComplete);
    public void PopParticles(Node target, Action? onComplete) => Pop(target, onComplete);

    private void Pop(Node? target, Action? onComplete)
    {
        mPopCompleteAction = onComplete;
        mEventRecieved = false;
        CanvasParticles.FirstArrival.Remove(DoCountDown);
        CanvasParticles.FirstArrival.Add(DoCountDown);
        var bars = UIManager.instance.navigationBars;
        if (target == null) bars.particleEffects.EmitParticles(mNavParticleType, particleSpawnPoint);
        else bars.particleEffects.EmitParticles(mNavParticleType, particleSpawnPoint, target);
        if (mCurrencyType < CurrencyType.Count) WalletFigure.Of(mCurrencyType).Gain(mAmount);
        UIGame.Current.PlaySound("rewardingJingle");

        // Nothing flies for this kind: it counts at once, or its dialog would never close.
        if (!bars.particleEffects.Has(mNavParticleType)) DoCountDown((int)mNavParticleType);
    }

    public void DoCountDown(int tag)
    {
        if (mEventRecieved || tag != (int)mNavParticleType) return;
        mEventRecieved = true;
        mLastShownAmount = mAmount;
        mLerp.SetValue(mAmount, 0, AnimatedFloat.Animation.Animate, 0, 1.2f, EasingUtility.Easing.InOutQuad);
        mUpdating = true;
        UIGame.Current.PlaySound("moneyGain");
    }

    protected override void OnFrame()
    {
        if (!mUpdating) return;
        if (mLerp.state == AnimatedFloat.State.Idle)
        {
            Finish();
            return;
        }
        mLerp.Update();
        var now = (int)MathF.Round(mLerp.value);
        if (now == mLastShownAmount) return;
        mLastShownAmount = now;
        SetCurrencyText(now);
    }

    private void Finish()
    {
        mUpdating = false;
        SetCurrencyText(mAmount);
        currencyAmountCanvasGroup.Alpha = .5f;
        UIGame.Current.StopSound("moneyGain");
        (var complete, mPopCompleteAction) = (mPopCompleteAction, null);
        complete?.Invoke();
    }

    /// <summary>Whoever waits for the payout hears of it, even when this goes away first.</summary>
    protected override void OnDeactivate()
    {
        CanvasParticles.FirstArrival.Remove(DoCountDown);
        if (mPopCompleteAction != null) Finish();
    }
}

/// <summary>Counts a currency value and plays the sound of a gain or a loss.</summary>
public sealed class UIAnimatedCurrencyHelper(UIAnimatedCurrencyHelper.Currency type, UIAnimatedCurrencyHelper.Usage usage)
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

    public void Animate(float initialValue, float delta, bool roundToPowerOfTen = false)
    {
        mAnimatedValue.SetValue(initialValue, initialValue + delta, AnimatedFloat.Animation.Animate, 1, 1, EasingUtility.Easing.InOutCubic);
        isAnimating = true;
        mSoundDelay = 1;
        mIsPositive = delta > 0;
    }

    public void OnUpdate()
    {
        if (!isAnimating) return;
        mAnimatedValue.Update();
        var (mine, other) = mIsPositive ? ("moneyGain", "moneySpend") : ("moneySpend", "moneyGain");
        if (mSoundDelay > 0 && (mSoundDelay -= Clock.SmoothDelta) <= 0 && !UIGame.Current.IsPlayingSound(other)) UIGame.Current.PlaySound(mine);
        isAnimating = mAnimatedValue.state == AnimatedFloat.State.Animating;
        if (!isAnimating) UIGame.Current.StopSound(mine);
    }
}
