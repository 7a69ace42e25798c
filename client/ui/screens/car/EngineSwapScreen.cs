/// <summary>Lets the player choose the engine of each car.</summary>
public class EngineSwapScreen : UIScreenLHSToggleableCarStats
{
    /// <summary>
    /// Used for the picture and for the start of the statistics below it, at 176 + 8 = 184, so both
    /// move together.
    /// </summary>
    private const float CarPictureHeight = 176;

    public UICarAndDriver car;
    public ScrollView scrollRect;
    public List<UIEngineSelectionWidget> engineWidgets;
    public Button doneButton;
    private ComponentFactory<UIEngineSelectionWidget> mTemplate = null!;

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        screenName = Texts.ChooseEngine;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.Tabs(tabs =>
        {
            tabs.Tab(out car1Toggle, Texts.Car1);
            tabs.Tab(out car2Toggle, Texts.Car2);
        }).At(30, 88, 352, 40);
        page.Ui.Box(side =>
        {
            side.Add(out car).AlongTop(CarPictureHeight);
            side.Add(out UICarStatsWidget statsWidget).Fill(24, CarPictureHeight + 8, 24, 12);
            carStatsWidget = statsWidget;
        }).AlongLeft(364, 24, 140, 24).On(Surface.Panel);
        page.Ui.ScrollableRow(out scrollRect, _ => { }, 16).Fill(412, 140, 0, 104);
        mTemplate = ui.Template<UIEngineSelectionWidget>();
        // The first card is made here; Refresh adds more when there are more engines, and hides
        // those it doesn't need.
        engineWidgets = [mTemplate.Create(scrollRect.Content)];
        page.MainButton(out doneButton, Texts.Continue);
    });

    public static void OpenWithCarIndex(int car) =>
        UIManager.instance.ChangeScreen(UIScreenType.EngineSwapScreen,
            () => UIManager.instance.GetScreen<EngineSwapScreen>()?.SetCarIndex(car));

    public override void OnStart()
    {
        base.OnStart();
        // Only goes back, because FitEngine has already submitted each change.
        doneButton.Clicked.Add(() => UIManager.instance.OnBackButton());
    }

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
    }

    public override void Refresh()
    {
        base.Refresh();
        // Drawn again on each refresh, so that the picture follows the selected car.
        car.Setup(GetCarIndex(), SideCamera.Angles.RightSide);
        var team = Game.instance.player.team;
        var engines = new List<EngineInventoryItem>();
        Game.instance.inventoryManager.GetAllValidEnginesCards(engines);
        // The engine that the team has built itself comes first.
        engines = [.. engines.OrderByDescending(static engine => engine.isCustomEngine)];
        while (engineWidgets.Count < engines.Count) engineWidgets.Add(mTemplate.Create(scrollRect.Content));
        for (var i = 0; i < engineWidgets.Count; i++)
        {
            engineWidgets[i].SetActive(i < engines.Count);
            if (i >= engines.Count) continue;
            engineWidgets[i].FitHeight(scrollRect);
            var engine = engines[i];
            // Compares item IDs, so the match doesn't depend on both being the same object. A car
            // without an engine gives null on the left.
            var isFitted = team.GetCar(GetCarIndex()).engine?.itemId == engine.itemId;
            // The fitted engine is passed as chosen, which disables its button. The action
            // captures the local engine and so keeps the one from its own pass.
            engineWidgets[i].Setup(engine, isFitted ? Texts.EngineFitted : Texts.FitEngine, isFitted,
                () => FitEngine(engine));
        }
    }

    /// <summary>
    /// Submits the team with each press, after the engine and the traits are updated, so that the
    /// new state is what goes out. Refresh then marks the new choice and moves the drivers' faces.
    /// </summary>
    private void FitEngine(EngineInventoryItem engine)
    {
        var team = Game.instance.player.team;
        team.GetCar(GetCarIndex()).engine = engine;
        team.RefreshTraits();
        team.SubmitTeamToPlayfab(false);
        Refresh();
    }
}
