using Career;

/// <summary>Every strategy there is. The chosen one goes onto the car in view, or the cars exchange theirs.</summary>
public class DriverStrategyOptionsScreen : UIScreenLHSToggleableCarStats
{
    public StrategyListAdapter osaList;
    public Label car1Label, car2Label;
    public UIDriver driver;
    public StrategyCard card;
    public Button useButton, swapButton, viewEnginesButton;
    private bool mHasInitialisedOptions, mDirtyFlag;

    private static PlayerTeam Team => Game.instance.player.team;

    public static void OpenWithCarIndex(int inCarIndex) => UIManager.instance.ChangeScreen(UIScreenType.DriverStrategyOptionsScreen,
        () => UIManager.instance.GetScreen<DriverStrategyOptionsScreen>()?.SetCarIndex(inCarIndex));

    protected override void Layout(Ui ui) => ui.ListAndDetail(page =>
    {
        screenName = Texts.Strategies;
        navBarSettings = new() { showContinueButton = false };
        page.Tab(out car1Toggle, Texts.Car1).Label(out car1Label);
        page.Tab(out car2Toggle, Texts.Car2).Label(out car2Label);
        page.List(out osaList);
        osaList.Node.Rect.Fill(24, 140, 496, 32);
        page.Detail(panel =>
        {
            driver = panel.Node.Add<UIDriver>();
            panel.Box(head =>
            {
                head.Put("Head", out driver.head).AlongLeft(92);
                head.Title(out driver.lastName).At(108, 8, 300, 44).Shrinks(24);
                head.Words(out driver.firstName, "", Ink.Bone).At(108, 48, 280, 23);
                driver.lastName.Plain = driver.firstName.Plain = true;
            }).Along(84, 24, 24, 24);
            panel.Add(out card).Along(324, 132, 24, 24);
        });
        page.Second(out viewEnginesButton, Texts.EngineModes);
        page.Second(out swapButton, Texts.Swap, "swap");
        page.Main(out useButton, Texts.Use, "check");
    });

    public override void OnStart()
    {
        base.OnStart();
        viewEnginesButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.EngineSelectionScreen));
        useButton.Clicked.Add(OnUse);
        swapButton.Clicked.Add(OnSwap);
        osaList.Chosen = ShowChosen;
    }

    public override void OnEnter()
    {
        (mHasInitialisedOptions, mDirtyFlag) = (false, false);
        car1Label.Text = Team.driver1?.lastName ?? "";
        car2Label.Text = Team.driver2?.lastName ?? "";
        base.OnEnter();
    }

    /// <summary>The team is told once, however often somebody changed his mind.</summary>
    public override void OnExit()
    {
        base.OnExit();
        if (mDirtyFlag) Team.SubmitTeamToPlayfab(false);
        mDirtyFlag = false;
    }

    public override void OnLateUpdate()
    {
        base.OnLateUpdate();
        if (mHasInitialisedOptions || !osaList.IsInitialized) return;
        mHasInitialisedOptions = true;

        // In the order in which a career opens them.
        osaList.SetItems(Game.instance.balanceDataManager.GetAllValidStrategyCards()
            .OrderBy(strategy => strategy.UnlockSeries).ThenByDescending(strategy => strategy.UnlockClass));
        Setup();
    }

    protected override void Setup()
    {
        base.Setup();
        var car = Team.GetCar(GetCarIndex());
        driver.Setup(car.driver);
        if (!mHasInitialisedOptions) return;
        osaList.CarIndex = GetCarIndex();
        osaList.Select(car.strategy?.data);
    }

    private void ShowChosen(StrategyBalanceData strategy)
    {
        if (strategy.trait is not { } trait) return;
        card.Setup(new(trait.name, Localisation.Localise(trait.description), UIStrategyOption.Place(strategy, GetCarIndex()), Math.Min(strategy.UnlockSeries, 5), 0));
        card.picture.Sign = trait.iconName;
        var (here, other) = (Team.GetCar(GetCarIndex()).strategy?.itemId, Team.GetOtherCar(GetCarIndex()).strategy?.itemId);
        useButton.Interactable = InventoryManager.IsUnlocked(strategy) && strategy.ID != here;
        GameUtility.SetActive(swapButton, strategy.ID == other && other != here);
    }

    private void OnUse()
    {
        if (osaList.Selected is not { } strategy || !InventoryManager.IsUnlocked(strategy)) return;
        Team.GetCar(GetCarIndex()).SetStrategy(Game.instance.inventoryManager.GetStrategyCard(strategy.ID));
        SetDirtyFlag();
    }

    private void OnSwap()
    {
        var (first, second) = (Team.GetCar(0), Team.GetCar(1));
        var strategy = first.strategy;
        first.SetStrategy(second.strategy);
        second.SetStrategy(strategy);
        SetDirtyFlag();
    }

    public void SetDirtyFlag()
    {
        mDirtyFlag = true;
        Setup();
    }
}

public class StrategyListAdapter : UIListView<StrategyBalanceData, UIStrategyOption>
{
    public int CarIndex { get; set; }
    public Action<StrategyBalanceData> Chosen { get; set; } = _ => { };
    public StrategyBalanceData? Selected { get; private set; }

    protected override void Show(UIStrategyOption row, StrategyBalanceData item, int index)
    {
        row.Setup(item, CarIndex);
        row.selectToggle.SetQuietly(item == Selected);
        row.Pressed = pressed => Select(pressed.data);
    }

    public void Select(StrategyBalanceData? strategy)
    {
        Selected = strategy;
        RefreshItems();
        if (strategy != null) Chosen(strategy);
    }
}
