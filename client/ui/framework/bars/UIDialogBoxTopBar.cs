using Career;

/// <summary>The wallet over the dialogs.</summary>
public sealed class UIDialogBoxTopBar : UIElement
{
    /// <summary>By currency.</summary>
    [NotBuilt("Event currency has no place in the bar.")] public UINavBarFinanceWidget?[] widgets;
    public UINavBarStaffWidget staffWidget;
    public Node moneyObject, tokensObject, tournamentTokensObject, instantResearchTokensObject, staffObject, materialsObject, background, raceCountdownObject;
    public Label raceCountdown;
    private bool mIsDoingFinanceAnimations, mIsInQueue, mIsToReload;
    private Action? mOnAnimationFinished;
    private int mLastSecond = -1;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.AlongTop(80);
        ui.Put<Graphic>("Shade", out var shade).Fill().As(out background);
        shade.CatchesTouches = false;
        shade.Painter = (canvas, rect) => canvas.Fill(rect, Shapes.Down(rect, Theme.Ink0.Alpha(.7f), Theme.Ink0.Alpha(0)));
        widgets = new UINavBarFinanceWidget?[5];
        ui.Row(row =>
        {
            row.Row(count =>
            {
                count.Icon("clock", 18, Ink.Soft);
                count.Text(out raceCountdown, "", Cut.LiveM);
            }).Pad(12, 0, 12, 0).Tall(40).On(Surface.Well).As(out raceCountdownObject);
            moneyObject = Wallet(row, CurrencyType.Money, "cash");
            tokensObject = Wallet(row, CurrencyType.Tokens, "token");
            tournamentTokensObject = Wallet(row, CurrencyType.TournamentTokens, "tournament");
            instantResearchTokensObject = Wallet(row, CurrencyType.InstantResearchTokens, "instant");
            row.Add(out staffWidget).As(out staffObject);
            row.Add<UINavBarMaterials>(out _).As(out materialsObject);
        }, Theme.Gap, Align.End).Right(24, 20, 760, 40).Node.Add<SlidingLines>();
    }

    private Node Wallet(Ui row, CurrencyType currency, string icon)
    {
        var placed = row.Add<UINavBarFinanceWidget>(out var widget);
        widget.Setup(currency, icon);
        widgets[(int)currency] = widget;
        return placed.Node;
    }

    public void SetupFinanceWidgets()
    {
        foreach (var widget in widgets) widget?.OnStart();
        staffWidget.OnStart();
    }

    public void OnUnload()
    {
        foreach (var widget in widgets) widget?.OnUnload();
        staffWidget.OnUnload();
    }

    public void Show(bool reloadFromWallet, bool hideBackground)
    {
        Node.SetActive(true);
        var game = UIGame.Current;
        if (UIManager.instance.currentScreen?.navBarSettings is { } settings)
        {
            moneyObject.SetActive(settings.showMoney);
            tokensObject.SetActive(settings.showTokens);
            staffObject.SetActive(settings.showStaff);
            materialsObject.SetActive(settings.showMaterials);
            tournamentTokensObject.SetActive(settings.showTournamentToken);
            instantResearchTokensObject.SetActive(settings.showInstantResearchToken && game.SeriesId == 6);
        }
        mIsToReload = reloadFromWallet;
        Refresh();
        mIsInQueue = game.InRaceQueue;
        raceCountdownObject.SetActive(mIsInQueue);
        background.SetActive(!hideBackground);
    }

    private void Refresh()
    {
        // A price that is still on its way lies in the wallet, but has been counted off.
        var reload = mIsToReload && UIManager.IsBackendIdle;
        mIsToReload &= !reload;
        // What is still counted here, or in the page's bar, goes on.
        foreach (var widget in widgets) widget?.RefreshCurrencyValue(reload && !widget.isCounting && Below(widget.currencyType) is not { isCounting: true });
        staffWidget.RefreshCurrencyValue(reload);
    }

    private static UINavBarFinanceWidget? Below(CurrencyType currency) =>
        UIManager.instance.navigationBars.GetTopBar(UIManager.instance.navigationBars.GetActiveTopBar())?.GetFinanceWidget(currency);

    public void RefreshCurrencyValues()
    {
        foreach (var widget in widgets) widget?.RefreshCurrencyValue(true);
    }

    public void Hide() => Node.SetActive(false);

    /// <summary>What is paid out has its place here, even where the page below shows none.</summary>
    public Node PlaceOf(UINavigationParticleEffects.ParticleType kind)
    {
        var place = kind switch
        {
            UINavigationParticleEffects.ParticleType.Money => moneyObject,
            UINavigationParticleEffects.ParticleType.Tokens => tokensObject,
            UINavigationParticleEffects.ParticleType.TournamentTokens => tournamentTokensObject,
            UINavigationParticleEffects.ParticleType.InstantResearchTokens => instantResearchTokensObject,
            UINavigationParticleEffects.ParticleType.Staff => staffObject,
            _ => materialsObject,
        };
        if (place.ActiveSelf) return place;
        place.SetActive(true);
        place.Get<UINavBarFinanceWidget>()?.RefreshCurrencyValue(true);
        return place;
    }

    public void AnimateFinanceWidgets(int money, int tokens, int tournamentTokens, int instantResearchTokens, int staff, Action? onFinished, bool bulge)
    {
        // What is paid out meanwhile ends no payment.
        mOnAnimationFinished += onFinished;
        mIsToReload = false;
        Count(CurrencyType.Money, money);
        Count(CurrencyType.Tokens, tokens);
        Count(CurrencyType.TournamentTokens, tournamentTokens);
        Count(CurrencyType.InstantResearchTokens, instantResearchTokens);
        // What this page doesn't show has no end to wait for.
        if (staff != 0 && staffObject.Active)
        {
            staffWidget.AnimateWithDelta(staff, -staff, .55f);
            if (bulge) staffWidget.PlayBulgeAnimation();
            mIsDoingFinanceAnimations |= bulge;
        }
        if (!mIsDoingFinanceAnimations) Finish();

        void Count(CurrencyType currency, int delta)
        {
            if (delta == 0 || widgets[(int)currency] is not { Node.Active: true } widget) return;
            // Both would write the same sum.
            Below(currency)?.EndCounting();
            widget.AnimateWithDelta(delta, .55f);
            if (!bulge) return;
            widget.PlayBulgeAnimation();
            mIsDoingFinanceAnimations = true;
        }
    }

    private void Finish()
    {
        (var finished, mOnAnimationFinished) = (mOnAnimationFinished, null);
        finished?.Invoke();
    }

    protected override void OnFrame()
    {
        // The page's own bar may still count, below a dialog that has opened meanwhile.
        Refresh();
        if (mIsDoingFinanceAnimations && !staffWidget.IsAnimating() && !Array.Exists(widgets, w => w is not null && w.IsAnimating()))
        {
            mIsDoingFinanceAnimations = false;
            Finish();
        }
        if (mIsInQueue) UITopBar.WriteCountdown(raceCountdown, UIGame.Current.TimeToRace, ref mLastSecond);
    }
}
