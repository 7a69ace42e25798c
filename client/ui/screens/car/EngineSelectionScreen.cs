using Career;

/// <summary>
/// All engines, the team's own one first. Engines that the team doesn't have show which tier unlocks them.
/// </summary>
public class EngineSelectionScreen : UIScreen
{
    public ScrollView scrollRect;
    public List<UIEngineSelectionWidget> engines;
    public Button swapButton, researchButton;
    public Label enginesUnlocked;
    private ComponentFactory<UIEngineSelectionWidget> _template = null!;

    /// <summary>The engine to scroll to when the page opens; null to begin with the first one.</summary>
    public EngineBalanceData? mEngineTarget { get; set; }

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        screenName = Texts.Engines;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.TextLine(out enginesUnlocked, "", TextColour.Bone).At(24, 92, 600, 24);
        page.Ui.ScrollableRow(out scrollRect, _ => { }, 16).Fill(24, 132, 0, 104);
        _template = ui.Template<UIEngineSelectionWidget>();
        engines = [_template.Create(scrollRect.Content)];
        page.Second(out swapButton, Texts.ChangeEngine, "swap");
        page.MainButton(out researchButton, Texts.ResearchPage);
    });

    public static void OpenAndScrollToEngine(EngineBalanceData? engine) => UIManager.instance.ChangeScreen(
        UIScreenType.EngineSelectionScreen, () =>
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
        if (mEngineTarget != null) Run(ScrollToTargetEngine());
        // Show the result of an upgrade that was bought on the previous page,
        // because the backend may have replied before this page opened.
        UpgradeEngine.ShowUpgradeResultUI();
    }

    /// <summary>
    /// Scrolls to the wanted engine at the end of the frame, because the row of engines isn't laid out before that.
    /// </summary>
    private IEnumerator<Wait> ScrollToTargetEngine()
    {
        yield return Wait.EndOfFrame;
        var visibleCards = engines.FindAll(card => card.Node.IsSelfActive);
        if (visibleCards.FindIndex(card => card.Data?.ID == mEngineTarget?.ID) is >= 0 and var index)
            scrollRect.NormalizedX = index / (float)Math.Max(1, visibleCards.Count - 1);
    }

    public override void OnExit()
    {
        mEngineTarget = null;
        base.OnExit();
    }

    public override void Refresh()
    {
        base.Refresh();
        var game = Game.instance;
        var series = Game.instance.player.playerChampionshipData.currentSeriesID;
        var allEngines = game.balanceDataManager.GetAllEngineBalanceData().Where(engine => !engine.Removed)
            .OrderByDescending(engine => engine.IsCustom && series >= engine.UnlockSeries).ToList();
        while (engines.Count < allEngines.Count) engines.Add(_template.Create(scrollRect.Content));
        for (var i = 0; i < engines.Count; i++)
        {
            engines[i].SetActive(i < allEngines.Count);
            if (i >= allEngines.Count) continue;
            engines[i].FitHeight(scrollRect);
            if (game.inventoryManager.GetEngineCard(allEngines[i].ID) is { } owned)
            {
                engines[i].Setup(owned, "", false, () => EngineUpgradeScreen.OpenWithEngine(owned));
                EngineLooks.SetupUpgradeButton(engines[i].upgradeButton, owned);
            }
            else
                engines[i].Setup(allEngines[i]);
        }
        enginesUnlocked.SetLocalisedText(Texts.EnginesOfField, game.inventoryManager.Engines.Count, allEngines.Count);
        swapButton.SetActive(game.inventoryManager.Engines.Count > 1);
        researchButton.SetActive(game.customEngineManager.customEngine != null);
    }
}
