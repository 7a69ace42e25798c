/// <summary>Lets the player choose the engine of each car.</summary>
public class EngineSwapScreen : UIScreenLHSToggleableCarStats
{
    private const float CarHeight = 176;

    public UICarBay car;
    public ScrollView scrollRect;
    public List<UIEngineSelectionWidget> engineWidgets;
    public Button doneButton;
    private Template<UIEngineSelectionWidget> mTemplate = null!;

    protected override void Layout(Ui ui) => ui.Showcase(page =>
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
            side.Add(out car).AlongTop(CarHeight);
            side.Add(out UICarStatsWidget figures).Fill(24, CarHeight + 8, 24, 12);
            carStatsWidget = figures;
        }).AlongLeft(364, 24, 140, 24).On(Surface.Panel);
        page.Ui.ScrollRow(out scrollRect, _ => { }, 16).Fill(412, 140, 0, 104);
        mTemplate = ui.Template<UIEngineSelectionWidget>();
        engineWidgets = [mTemplate.Make(scrollRect.Content)];
        page.Main(out doneButton, Texts.Continue);
    });

    public static void OpenWithCarIndex(int car) => UIManager.instance.ChangeScreen(UIScreenType.EngineSwapScreen, () => UIManager.instance.GetScreen<EngineSwapScreen>()?.SetCarIndex(car));

    public override void OnStart()
    {
        base.OnStart();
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
        car.Setup(GetCarIndex(), SideCamera.Angles.RightSide);
        var (team, engines) = (Game.instance.player.team, new List<EngineInventoryItem>());
        Game.instance.inventoryManager.GetAllValidEnginesCards(engines);
        // The engine that the team has built itself comes first.
        engines = [.. engines.OrderByDescending(static engine => engine.isCustomEngine)];
        while (engineWidgets.Count < engines.Count) engineWidgets.Add(mTemplate.Make(scrollRect.Content));
        for (var i = 0; i < engineWidgets.Count; i++)
        {
            engineWidgets[i].SetActive(i < engines.Count);
            if (i >= engines.Count) continue;
            engineWidgets[i].Fit(scrollRect);
            var engine = engines[i];
            var fitted = team.GetCar(GetCarIndex()).engine?.itemId == engine.itemId;
            engineWidgets[i].Setup(engine, fitted ? Texts.EngineFitted : Texts.FitEngine, fitted, () => Fit(engine));
        }
    }

    private void Fit(EngineInventoryItem engine)
    {
        var team = Game.instance.player.team;
        team.GetCar(GetCarIndex()).engine = engine;
        team.RefreshTraits();
        team.SubmitTeamToPlayfab(false);
        Refresh();
    }
}
