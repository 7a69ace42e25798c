using Career;

/// <summary>All engines, the team's own first. Those that the team doesn't have say which tier unlocks them.</summary>
public class EngineSelectionScreen : UIScreen
{
    public ScrollView scrollRect;
    public List<UIEngineSelectionWidget> engines;
    public Button swapButton, researchButton;
    public Label enginesUnlocked;
    private Template<UIEngineSelectionWidget> _template = null!;

    /// <summary>The engine to show first.</summary>
    public EngineBalanceData? mEngineTarget { get; set; }

    protected override void Layout(Ui ui) => ui.Showcase(page =>
    {
        screenName = Texts.Engines;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.TextLine(out enginesUnlocked, "", TextColour.Bone).At(24, 92, 600, 24);
        page.Ui.ScrollRow(out scrollRect, _ => { }, 16).Fill(24, 132, 0, 104);
        _template = ui.Template<UIEngineSelectionWidget>();
        engines = [_template.Make(scrollRect.Content)];
        page.Second(out swapButton, Texts.ChangeEngine, "swap");
        page.Main(out researchButton, Texts.ResearchPage);
    });

    public static void OpenAt(EngineBalanceData? engine) => UIManager.instance.ChangeScreen(UIScreenType.EngineSelectionScreen, () =>
    {
        if (UIManager.instance.GetScreen<EngineSelectionScreen>() is { } screen) screen.mEngineTarget = engine;
    });

    public override void OnStart()
    {
        base.OnStart();
        swapButton.Clicked.Add(() => EngineSwapScreen.OpenWithCarIndex(0));
        researchButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.PowertrainDevelopmentScreen));
    }

    public override void OnEnter()
    {
        base.OnEnter();
        if (mEngineTarget != null) Run(ScrollToTarget());
        // Show the result of an upgrade that was bought on the previous page, because the backend may have replied before this
        // page opened.
        UpgradeEngine.ShowUpgradeResultUI();
    }

    /// <summary>Waits for the end of the frame, because the row has no length before it is laid out.</summary>
    private IEnumerator<Wait> ScrollToTarget()
    {
        yield return Wait.EndOfFrame;
        var shown = engines.FindAll(card => card.Node.ActiveSelf);
        if (shown.FindIndex(card => card.Data?.ID == mEngineTarget?.ID) is >= 0 and var at) scrollRect.NormalizedX = at / (float)Math.Max(1, shown.Count - 1);
    }

    public override void OnExit()
    {
        mEngineTarget = null;
        base.OnExit();
    }

    public override void Refresh()
    {
        base.Refresh();
        var (game, series) = (Game.instance, Game.instance.player.playerChampionshipData.currentSeriesID);
        var all = game.balanceDataManager.GetAllEngineBalanceData().Where(engine => !engine.Removed)
            .OrderByDescending(engine => engine.IsCustom && series >= engine.UnlockSeries).ToList();
        while (engines.Count < all.Count) engines.Add(_template.Make(scrollRect.Content));
        for (var i = 0; i < engines.Count; i++)
        {
            engines[i].SetActive(i < all.Count);
            if (i >= all.Count) continue;
            engines[i].Fit(scrollRect);
            if (game.inventoryManager.GetEngineCard(all[i].ID) is { } owned)
            {
                engines[i].Setup(owned, "", false, () => EngineUpgradeScreen.OpenWithEngine(owned));
                EngineLooks.ShowDevelopment(engines[i].upgradeButton, owned);
            }
            else engines[i].Setup(all[i]);
        }
        enginesUnlocked.SetLocalisedText(Texts.EnginesOfField, game.inventoryManager.Engines.Count, all.Count);
        swapButton.SetActive(game.inventoryManager.Engines.Count > 1);
        researchButton.SetActive(game.customEngineManager.customEngine != null);
    }
}
