using Career;

/// <summary>
/// One currency of the wallet. When it changes, the new balance waits for its icons to arrive and then counts up.
/// </summary>
public sealed class UINavBarFinanceWidget : UIElement
{
    public enum State { None, Waiting, Animating }

    public const float CURRENCY_LERP_TIME = 1.2f;

    public CurrencyType currencyType;
    public Label amount;
    public Animator animator;
    public Icon icon, plus;
    public Button dialogButton;

    private readonly AnimatedFloat mLerp = new();
    private State mState;

    private int mNavParticleType => currencyType switch
    {
        CurrencyType.Tokens => 1,
        CurrencyType.TournamentTokens => 2,
        CurrencyType.InstantResearchTokens => 3,
        _ => 0,
    };

    /// <summary>What the bars showed last, shared by all of them: a bar that appears goes on from there.</summary>
    private static int[] mLastValue => Services.Current.ShownBalances;

    public int shown => mLastValue[(int)currencyType];
    public bool isCounting => mState != State.None;

    protected override void Layout(Ui ui)
    {
        dialogButton = WalletBox(ui, row =>
        {
            row.Icon(out icon);
            row.Name(out amount);
            row.Space(4);
            row.Icon(out plus, "plus", 14, Ink.Soft);
        }, out animator);
        dialogButton.Clicked.Wire(OnDialogButton);
    }

    public void Setup(CurrencyType currency, string sign)
    {
        (currencyType, icon.Name, icon.Color) = (currency, sign, CurrencyColours.Of(currency));
        // Some can only be won.
        plus.SetActive(currency != CurrencyType.TournamentTokens);
    }

    /// <summary>A raised box of 40, as wide as what it says.</summary>
    internal static Button WalletBox(Ui ui, Action<Ui> inside, out Animator animator)
    {
        var button = ui.Node.Add<Button>();
        ui.Node.Add<ButtonFace>().Kind = ButtonKind.Icon;
        var row = ui.Node.Add<HorizontalGroup>();
        (row.PaddingLeft, row.PaddingRight, row.Spacing, row.Across, row.Stretch) = (13, 14, 8, Align.Centre, false);
        ui.Node.Rect.Height = 40;
        inside(ui);
        // The first icon makes it swell; else it would fade in anew.
        animator = ui.Node.Add<Animator>().Add("Play", Motions.Bulge);
        return button;
    }

    public void OnStart() => CanvasParticles.FirstArrival.Add(OnFirstParticleDeath);

    public void OnUnload()
    {
        CanvasParticles.FirstArrival.Remove(OnFirstParticleDeath);
        UIGame.Current.StopSound("moneyGain");
    }

    public void RefreshCurrencyValue(bool reloadFromWallet)
    {
        if (reloadFromWallet)
        {
            mLastValue[(int)currencyType] = UIGame.Current.Balance(currencyType);
            // More has come than is being counted: it would leap back.
            if (mState == State.Animating) EndCounting();
        }
        Write();
    }

    private void Write()
    {
        var value = mLastValue[(int)currencyType];
        if (currencyType == CurrencyType.Money) GameUtility.SetOptionalTextIntValue(amount, value, GameUtility.NumberMode.Money);
        else if (currencyType == CurrencyType.TournamentTokens) GameUtility.SetOptionalTextIntValue(amount, value, GameUtility.NumberMode.Abbreviation);
        else Amounts.Write(amount, value);
        // While it counts, its neighbours don't step aside for every longer sum and back again.
        var room = amount.Node.GetOrAdd<LayoutElement>();
        room.MinWidth = value == UIGame.Current.Balance(currencyType) ? amount.PreferredWidth : Math.Max(room.MinWidth, amount.PreferredWidth);
    }

    public void AnimateWithDelta(int delta, float delay)
    {
        // What was won lies in the wallet already, and may have been seen there. A price goes off it later.
        var held = UIGame.Current.Balance(currencyType);
        if (delta > 0) mLastValue[(int)currencyType] = Math.Min(shown, held - delta);
        AnimatedToNewValue(held + Math.Min(delta, 0), delay);
    }

    public void AnimateToTotalBalance(float delay) => AnimatedToNewValue(UIGame.Current.Balance(currencyType), delay);

    /// <summary>Shows what the wallet holds, unless it is being counted.</summary>
    public void CatchUp()
    {
        if (mState == State.None && shown != UIGame.Current.Balance(currencyType)) RefreshCurrencyValue(true);
    }

    public void AnimatedToNewValue(int target, float delay)
    {
        mState = State.Waiting;
        mLerp.SetValue(mLastValue[(int)currencyType], target, AnimatedFloat.Animation.Animate, delay, CURRENCY_LERP_TIME, EasingUtility.Easing.InOutQuad);
    }

    public void OnFirstParticleDeath(int tag)
    {
        if (mState != State.Waiting || tag != mNavParticleType) return;
        mState = State.Animating;
        animator.SetTrigger("Play");
    }

    public void PlayBulgeAnimation()
    {
        if (mState != State.Waiting) return;
        mState = State.Animating;
        animator.SetTrigger("bulge");
    }

    protected override void OnFrame()
    {
        if (mState != State.Animating) return;
        mLerp.Update();
        var now = (int)MathF.Round(mLerp.value);
        if (now != mLastValue[(int)currencyType])
        {
            mLastValue[(int)currencyType] = now;
            Write();
        }
        if (mLerp.state == AnimatedFloat.State.Idle) EndCounting();
        else if (!UIGame.Current.IsPlayingSound("moneyGain")) UIGame.Current.PlaySound("moneyGain");
    }

    public void EndCounting()
    {
        mState = State.None;
        animator.ResetTrigger("Play");
        animator.ResetTrigger("bulge");

        // Only the one that counted ends the sound; idle ones leave it alone.
        UIGame.Current.StopSound("moneyGain");
    }

    /// <summary>Counts to the end when its bar closes: it would go on with the old sum when the bar opens again.</summary>
    protected override void OnDeactivate()
    {
        if (mState == State.None) return;
        mState = State.None;
        mLastValue[(int)currencyType] = (int)MathF.Round(mLerp.targetValue);
        UIGame.Current.StopSound("moneyGain");
    }

    public bool IsAnimating() => mState == State.Animating || animator is { State: "CostBalanceBluge" or "CostPerRaceBluge", Done: false };

    public void OnDialogButton()
    {
        if (UIGame.Current is { State: EGameState.Frontend, InRingFence: false } game) game.OpenWallet(currencyType);
    }
}

/// <summary>Staff that is free and staff that is at work.</summary>
public sealed class UINavBarStaffWidget : UIElement
{
    public Label amountText, busyText;
    public Animator animator;
    private readonly AnimatedFloat mAvailableLerp = new(), mBusyLerp = new();
    private UINavBarFinanceWidget.State mState;

    private static ref int mLastAvailableValue => ref Services.Current.ShownStaff.Available;
    private static ref int mLastBusyValue => ref Services.Current.ShownStaff.Busy;

    protected override void Layout(Ui ui) => UINavBarFinanceWidget.WalletBox(ui, row =>
    {
        row.Icon(out var sign, "staff");
        sign.Color = CurrencyColours.Of(CurrencyType.Staff);
        row.Name(out amountText);
        row.Icon(out var busy, "staff");
        busy.Color = CurrencyColours.Of(CurrencyType.Staff).Alpha(.45f);
        row.Name(out busyText, "", Ink.Soft);
    }, out animator).Clicked.Wire(() =>
    {
        if (UIGame.Current is { State: EGameState.Frontend, InRingFence: false } game) game.OpenWallet(CurrencyType.Staff);
    });

    public void OnStart() => CanvasParticles.FirstArrival.Add(OnFirstParticleDeath);
    public void OnUnload() => CanvasParticles.FirstArrival.Remove(OnFirstParticleDeath);

    public void RefreshCurrencyValue(bool reload)
    {
        if (reload && mState == UINavBarFinanceWidget.State.None) (mLastAvailableValue, mLastBusyValue) = (UIGame.Current.AvailableStaff, UIGame.Current.BusyStaff);
        Write();
    }

    /// <summary>There is room for all of them on both sides: what stands beside them doesn't move as work begins and ends.</summary>
    private void Write()
    {
        var digits = 1 + (int)MathF.Log10(Math.Max(1, mLastAvailableValue + mLastBusyValue));
        Write(amountText, mLastAvailableValue);
        Write(busyText, mLastBusyValue);

        void Write(Label label, int count)
        {
            Amounts.Write(label, count);
            label.Node.GetOrAdd<LayoutElement>().MinWidth = label.PreferredWidth / label.Text.Length * digits;
        }
    }

    /// <summary>Work begins and ends while a page stands open.</summary>
    public void CatchUp()
    {
        if (Node.Active && Clock.Frame % 10 == 0) RefreshCurrencyValue(true);
    }

    /// <summary>Whoever is new has his place already, and walks there now. Who is put to work is free until that is paid.</summary>
    public void AnimateWithDelta(int available, int busy, float delay)
    {
        if (available > 0) (mLastAvailableValue, mLastBusyValue) = (UIGame.Current.AvailableStaff - available, UIGame.Current.BusyStaff - busy);
        AnimatedToNewValue(mLastAvailableValue + available, mLastBusyValue + busy, delay);
        RefreshCurrencyValue(false);
    }

    public void AnimatedToNewValue(int available, int busy, float delay)
    {
        mState = UINavBarFinanceWidget.State.Waiting;
        mAvailableLerp.SetValue(mLastAvailableValue, available, AnimatedFloat.Animation.Animate, delay, UINavBarFinanceWidget.CURRENCY_LERP_TIME, EasingUtility.Easing.InOutQuad);
        mBusyLerp.SetValue(mLastBusyValue, busy, AnimatedFloat.Animation.Animate, delay, UINavBarFinanceWidget.CURRENCY_LERP_TIME, EasingUtility.Easing.InOutQuad);
    }

    private void OnFirstParticleDeath(int tag)
    {
        if (tag == (int)UINavigationParticleEffects.ParticleType.Staff) Begin("Play");
    }

    public void PlayBulgeAnimation() => Begin("bulge");

    private void Begin(string trigger)
    {
        if (mState != UINavBarFinanceWidget.State.Waiting) return;
        mState = UINavBarFinanceWidget.State.Animating;
        animator.SetTrigger(trigger);
    }

    protected override void OnFrame()
    {
        if (mState != UINavBarFinanceWidget.State.Animating) return;
        mAvailableLerp.Update();
        mBusyLerp.Update();
        (mLastAvailableValue, mLastBusyValue) = ((int)MathF.Round(mAvailableLerp.value), (int)MathF.Round(mBusyLerp.value));
        Write();
        if (mAvailableLerp.state != AnimatedFloat.State.Idle || mBusyLerp.state != AnimatedFloat.State.Idle) return;
        mState = UINavBarFinanceWidget.State.None;
        RefreshCurrencyValue(true);
    }

    protected override void OnDeactivate()
    {
        if (mState == UINavBarFinanceWidget.State.None) return;
        mState = UINavBarFinanceWidget.State.None;
        (mLastAvailableValue, mLastBusyValue) = ((int)MathF.Round(mAvailableLerp.targetValue), (int)MathF.Round(mBusyLerp.targetValue));
    }

    public bool IsAnimating() => mState == UINavBarFinanceWidget.State.Animating || animator is { State: "CostBalanceBluge", Done: false };
}

/// <summary>Research points and how many there can be.</summary>
public sealed class UINavBarResearchPointsWidget : UIElement
{
    public Label currentBuildPoints, buildPointsCap;
    public Animator animator;
    private readonly AnimatedFloat mResearchPointsLerp = new();
    private UINavBarFinanceWidget.State mState;
    private int mLastRPValue, mLastRPCap;

    protected override void Layout(Ui ui) => UINavBarFinanceWidget.WalletBox(ui, row =>
    {
        row.Icon(out var sign, "research");
        sign.Color = CurrencyColours.Of(CurrencyType.ResearchPoints);
        row.Name(out currentBuildPoints);
        row.Text(out buildPointsCap, "", Cut.NameS, Ink.Faint);
    }, out animator).Clicked.Wire(() =>
    {
        if (UIGame.Current is { State: EGameState.Frontend, InRingFence: false } game) game.OpenWallet(CurrencyType.ResearchPoints);
    });

    public void RefreshCurrencyValue(bool reload)
    {
        if (reload) mLastRPValue = mLastRPCap = 0;
        Write();
    }

    private void Write()
    {
        Amounts.Write(currentBuildPoints, mLastRPValue);
        buildPointsCap.Text = $"/ {mLastRPCap}";
    }

    public void AnimateWithDelta(int delta, float delay)
    {
        mLastRPCap = 0;
        mState = UINavBarFinanceWidget.State.Waiting;
        mResearchPointsLerp.SetValue(mLastRPValue, mLastRPValue + delta, AnimatedFloat.Animation.Animate, delay, UINavBarFinanceWidget.CURRENCY_LERP_TIME, EasingUtility.Easing.InOutQuad);
    }

    public void PlayBulgeAnimation()
    {
        if (mState != UINavBarFinanceWidget.State.Waiting) return;
        mState = UINavBarFinanceWidget.State.Animating;
        animator.SetTrigger("bulge");
    }

    protected override void OnFrame()
    {
        if (mState != UINavBarFinanceWidget.State.Animating) return;
        mResearchPointsLerp.Update();
        if ((int)MathF.Round(mResearchPointsLerp.value) is var now && now != mLastRPValue)
        {
            mLastRPValue = now;
            Write();
        }
        if (mResearchPointsLerp.state == AnimatedFloat.State.Idle) mState = UINavBarFinanceWidget.State.None;
    }

    public bool IsAnimating() => mState == UINavBarFinanceWidget.State.Animating || animator is { State: "ResearchPointsNaimation", Done: false };
}

/// <summary>Opens what the player has of materials.</summary>
public sealed class UINavBarMaterials : UIElement
{
    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(40, 40);
        ui.Node.Add<ButtonFace>().Kind = ButtonKind.Icon;
        ui.Icon("carbon").Middle(20, 20);
        ui.Node.Add<Button>().Clicked.Wire(() =>
        {
            if (UIGame.Current is { State: EGameState.Frontend, InRingFence: false } game) game.OpenWallet(CurrencyType.CardShards);
        });
    }
}

public sealed partial class Services
{
    internal readonly int[] ShownBalances = new int[5];
    internal (int Available, int Busy) ShownStaff;
}

/// <summary>Whole numbers with their thousands apart.</summary>
public static class Amounts
{
    public static void Write(Label label, long value)
    {
        Span<char> text = stackalloc char[32];
        if (value.TryFormat(text, out var length, "N0", System.Globalization.CultureInfo.CurrentCulture)) label.SetText(text[..length]);
    }
}

/// <summary>The colour of each currency, for icons and cards.</summary>
public static class CurrencyColours
{
    private static readonly SkiaSharp.SKColor[] Colours =
        [.. "8FD66B FF8F6B FFC65E B48CFF 7FE0D2 F6EFE3 6CB6FF B9C6FF 9FD0FF".Split(' ').Select(Theme.Hex)];

    public static SkiaSharp.SKColor Of(CurrencyType currency) => Colours[Math.Clamp((int)currency, 0, Colours.Length - 1)];
}
