using Career;

/// <summary>All navigation bars, the game's menu, and the icons that fly into the wallet.</summary>
public sealed class UINavigationBars : UIElement
{
    public enum TopBar { Frontend, PreRace, PostRace }

    public Node menu, inputBlocker;
    public UITopBar frontendTopBar;
    public UITopBarPreRace preRaceTopBar;
    public UITopBarPostRace postRaceTopBar;
    public UIBottomBar bottomBar;
    public UINavigationParticleEffects particleEffects;
    public readonly List<TutorialMaskTarget> TutorialMasks = [];
    private TopBar mActiveTopBar;
    private UIWidget[] mWidgets = [];
    private CanvasGroup mBarsCanvasGroup;

    public bool isReady { get; private set; }

    protected override void Layout(UIBuilder ui)
    {
        ui.Box(bars =>
        {
            bars.Add(out frontendTopBar);
            bars.Add(out preRaceTopBar);
            bars.Add(out postRaceTopBar);
            bars.Add(out bottomBar);
        }).With(out mBarsCanvasGroup);
        ui.Add<UINavigationPanel>(out _).GetNode(out menu).Hidden();
        ui.Add(out particleEffects).Fill();
        ui.Add<UIButtonConsole>(out _);
        // This node would take all touches while it is shown, but nothing shows it at present.
        ui.Box(block => block.Put<Graphic>("Block", out _).Fill()).GetNode(out inputBlocker);
        SetLayer(inputBlocker, UIScenes.InputBlockerLayer);
        SetLayer(particleEffects.Node, UIScenes.PayoutLayer);

        static void SetLayer(Node node, int order)
        {
            var canvas = node.Add<Canvas>();
            canvas.HasOwnSortingOrder = true;
            canvas.SortingOrder = order;
        }
    }

    public void OnStart()
    {
        foreach (var menuButton in Node.GetAllBelow<UINavBarMenuButton>()) menuButton.target = menu;
        foreach (var bar in AllBars) bar.SetActive(false);
        inputBlocker.SetActive(false);
        foreach (var rule in Node.GetAllBelow<ActivateForGameState>()) rule.OnStart();
        foreach (var rule in Node.GetAllBelow<ActivateForSession>()) rule.OnStart();
        foreach (var rule in Node.GetAllBelow<ActivateForScreen>()) rule.OnStart();
        foreach (var list in Node.GetAllBelow<UIGridList>()) list.OnStart();
        mWidgets = [.. Node.GetAllBelow<UIWidget>()];
        foreach (var widget in mWidgets) widget.OnStart();
        frontendTopBar.OnStart(false);
        preRaceTopBar.OnStart(false);
        postRaceTopBar.OnStart(false);
        bottomBar.OnStart();
        CanvasParticles.FlyingIconArrived.Add(DisplayedBalance.OnFirstParticleDeath);
        isReady = true;
    }

    private UIBarBase[] AllBars => [frontendTopBar, preRaceTopBar, postRaceTopBar, bottomBar];

    public void OnUpdate()
    {
        foreach (var widget in mWidgets) widget.OnUpdate();
    }

    public void OnLateUpdate()
    {
        foreach (var widget in mWidgets) widget.OnLateUpdate();
        // The wallet only shows the real balances while no request is open, and
        // no open dialog has something to collect, to pay or to answer.
        DisplayedBalance.UpdateAll(UIManager.IsBackendIdle && UIManager.instance.dialogBoxManager is { } dialogManager
            && dialogManager.openDialogs.All(static dialog => dialog.updateFinanceTopBar));
    }

    public void OnUnload()
    {
        isReady = false;
        CanvasParticles.FlyingIconArrived.Remove(DisplayedBalance.OnFirstParticleDeath);
        DisplayedBalance.FinishAllAmountAnimations();
        GameUtility.RemoveAllListeners(Node);
        foreach (var widget in mWidgets) widget.OnUnload();
        foreach (var bar in AllBars) bar.OnUnload();
    }

    public void SetupNavigationBars(NavigationBarSettings settings)
    {
        if (settings.showTopBar) mActiveTopBar = settings.topBar;
        for (var bar = TopBar.Frontend; bar <= TopBar.PostRace; bar++)
            GetTopBar(bar)!.Node.SetActive(settings.showTopBar && bar == mActiveTopBar);
        if (settings.showTopBar) Active?.Setup(settings);
        bottomBar.Setup(settings);
        bottomBar.Node.SetActive(settings.showBottomBar);
    }

    /// <summary>Call when a dialog opens or closes. While a dialog covers the page, the bars can't be used.</summary>
    /// <param name="hidden">Whether the dialog takes the place of the bars, so that they are hidden.</param>
    internal void UpdateForDialog(bool isCovered, bool hidden)
    {
        mBarsCanvasGroup.Alpha = isCovered && hidden ? 0 : 1;
        mBarsCanvasGroup.CatchesTouches = mBarsCanvasGroup.Interactable = !isCovered;
    }

    public TopBar GetActiveTopBar() => mActiveTopBar;

    public UITopBar? GetTopBar(TopBar bar) => bar switch
    {
        TopBar.Frontend => frontendTopBar,
        TopBar.PreRace => preRaceTopBar,
        TopBar.PostRace => postRaceTopBar,
        _ => null,
    };

    private UITopBar? Active => GetTopBar(mActiveTopBar);

    // ---- Settings and presses for the top bar on screen ----

    public void SetContinueActive(bool on) => Active?.SetContinueActive(on);
    public void SetContinueInteractable(bool on) => Active?.SetContinueInteractable(on);
    public void SetBackActive(bool on) => Active?.SetBackActive(on);
    public void SetBackInteractable(bool on) => Active?.SetBackInteractable(on);
    public void SetHomeActive(bool on) => Active?.SetHomeActive(on);
    public void SetHomeInteractable(bool on) => Active?.SetHomeInteractable(on);
    public void SetCalendarActive(bool on) => Active?.SetCalendarActive(on);
    public void SetCalendarInteractable(bool on) => Active?.SetCalendarInteractable(on);
    public void OnBackButton() => Active?.OnBackButton();
    public bool IsBackActiveAndInteractable() => Active?.backButton is { Interactable: true, Node.IsSelfActive: true };

    public void ShowProgressErrorMessage(string? message) => postRaceTopBar.ShowProgressError(message);

    public void HideProgressError() => postRaceTopBar.HideProgressError();

    // These two methods do nothing on purpose: the bars have no such button and no such widgets.
    public void SetPlayerActionContinueInteractable(bool on) { }
    public void UpdateInProgressWidgets() { }

    public void SaveTutorialMasks()
    {
        TutorialMasks.Clear();
        Node.GetAllBelow(TutorialMasks);
    }
}

/// <summary>Animates the icons that fly from a reward to the wallet.</summary>
public sealed class UINavigationParticleEffects : UIElement
{
    public enum ParticleType
    {
        Money, Tokens, TournamentTokens, InstantResearchTokens, MaterialCommon1, MaterialCommon2, MaterialCommon3,
        MaterialRare1, MaterialRare2, MaterialRare3, MaterialLegendary1, MaterialLegendary2, MaterialLegendary3, Staff,
        Count,
    }

    /// <returns>The icon that flies for a currency; <see cref="ParticleType.Count"/> if it has none.</returns>
    public static ParticleType GetParticleType(CurrencyType currency) => currency switch
    {
        CurrencyType.Money => ParticleType.Money,
        CurrencyType.Tokens => ParticleType.Tokens,
        CurrencyType.TournamentTokens => ParticleType.TournamentTokens,
        CurrencyType.InstantResearchTokens => ParticleType.InstantResearchTokens,
        CurrencyType.Staff => ParticleType.Staff,
        _ => ParticleType.Count,
    };

    public sealed record TypedParticleSystem(ParticleType particleType, CanvasParticles particleSystem);

    public TypedParticleSystem[] particleSystems = [];
    private System.Numerics.Vector2 mOffset;

    private static readonly string[] Icons =
    [
        "CashIcon", "PassIcon", "EventCurrency", "InstantIcon", "TitaniumIcon", "SheetMetalIcon", "CogIcon",
        "AluminumIcon", "CircuitIcon", "CarbonFibreIcon", "SiliconeIcon", "MicroChipIcon", "GoldFoilIcon", "StaffIcon"
    ];

    protected override void Layout(UIBuilder ui) => particleSystems =
        ui.CreatePerEnumValue<ParticleType, TypedParticleSystem>(type =>
        {
            ui.Put($"{type}", out CanvasParticles particles).Centre(1, 1).Hidden();
            particles.Sprite = Content.InlineTextSpriteFinder!($"{Icons[(int)type]}");
            return new(type, particles);
        });

    /// <param name="target">The node to which the icons fly; null for their currency's box in the wallet.</param>
    public void EmitParticles(ParticleType type, Node start, Node? target = null)
    {
        foreach (var data in particleSystems)
            if (data.particleType == type)
                EmitIcons(data, start, target ?? FindParticleTarget(type));
    }

    /// <summary>
    /// The box in the wallet to which an icon flies. While a dialog shows a wallet of its own, the box there is used.
    /// </summary>
    private static Node FindParticleTarget(ParticleType type)
    {
        var bars = UIManager.instance.navigationBars;
        var dialogBar = UIManager.instance.dialogBoxManager.topBar.Node;
        var activeTopBar = dialogBar.Active ? dialogBar : bars.GetTopBar(bars.GetActiveTopBar())!.Node;
        var place = activeTopBar.GetAllBelow<UIWalletBox>()
                .FirstOrDefault(walletBox => GetParticleType(walletBox.Currency) == type)?.Node
            ?? activeTopBar.GetFirstBelow<UINavBarMaterials>()!.Node;
        // Show this currency's box in the dialog's wallet, even if the page below the dialog hides it.
        if (dialogBar.Active) place.SetActive(true);
        return place;
    }

    /// <summary>Despite its name, this method lets icons fly, like <see cref="EmitParticles"/>.</summary>
    public void SetParticleEmitterPos(ParticleType type, Node start, Node target) => EmitParticles(type, start, target);

    /// <summary>
    /// Redirects icons that are already flying to another node. Despite its name, it lets no new icons fly.
    /// </summary>
    public void EmitParticlesAfterSettingEmitterPos(ParticleType type, Node target)
    {
        foreach (var data in particleSystems)
            if (data.particleType == type)
                data.particleSystem.Target = target;
    }

    public void FinishParticleEmission()
    {
        foreach (var data in particleSystems) data.particleSystem.Node.SetActive(false);
    }

    private void EmitIcons(TypedParticleSystem data, Node start, Node? target)
    {
        // Removes icons that are still flying, which then count as
        // arrived. Otherwise the wallet would wait for them for ever.
        data.particleSystem.Node.SetActive(false);
        var scale = Node.FindInSelfOrAncestors<Canvas>()?.Scale ?? 1;
        mOffset = (start.Rect.Middle - data.particleSystem.Node.Rect.ScreenPosition) / scale;
        data.particleSystem.StartOffset = mOffset;
        data.particleSystem.Target = target;
        data.particleSystem.Tag = (int)data.particleType;
        // The icons begin to fly as soon as their node is active.
        data.particleSystem.Node.SetActive(true);
    }
}
