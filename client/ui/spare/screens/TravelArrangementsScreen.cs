/*
 * Prepares the player's two cars for a race and charges the entry fee.
 * TravelArrangementsScreen.OnEnter shows what belongs to the game mode, sets up one
 * UITravelArrangementsDriverWidget per car, and only then the race button, which depends on
 * whether either widget reports an expired contract. A renewed contract travels back the same way:
 * the widget updates its own status and then asks the current screen to run SetupRaceButton again.
 * Pressing the race button calls Continue, which starts the tutorial or the race.
 * TravelArrangeCardSlot stands apart and just passes a selection to a callback.
 */
using Career;

/// <summary>The last page before the player enters a race: the circuit, both cars, and the entry fee.</summary>
public class TravelArrangementsScreen : UIScreen
{
    public UIHomeScreenCircuitDetails circuitDetails;
    public Node exhibitionMode, playWithFriendsMode, eventMode, wmcMode, NotRacedObject, RacedObject;
    public UITravelArrangementsDriverWidget[] travelArrangementsWidget;
    public UIPrimaryPurchaseButton raceButton;
    public Label points;
    public Label[] maxPoints;
    public ValueBar pointsSlider;
    private GameModes mGameMode;

    private static PlayerChampionship ChampionshipProgress => Game.instance.player.playerChampionshipData;

    protected override void Layout(UIBuilder ui) => ui.LayoutTwoCarsPage(page =>
    {
        screenName = Texts.NextRace;
        page.FooterHeight = 96;
        // The position in this array is the car index that OnEnter passes to each widget's Setup.
        var carWidgets = new UITravelArrangementsDriverWidget[2];
        page.LayoutFirstCar(panel => panel.Add(out carWidgets[0]).Fill(20, 20, 20, 20));
        page.LayoutSecondCar(panel => panel.Add(out carWidgets[1]).Fill(20, 20, 20, 20));
        travelArrangementsWidget = carWidgets;
        page.Ui.Row(race =>
        {
            race.Heading(out var name);
            circuitDetails = race.Node.Add<UIHomeScreenCircuitDetails>();
            // The heading is created in this row but handed to circuitDetails, which uses it as
            // its track name.
            circuitDetails.trackName = name;
            race.Icon("cash", 22).GetNode(out exhibitionMode);
            race.Icon("friends", 22).GetNode(out playWithFriendsMode);
            race.Icon("star", 22).GetNode(out eventMode);
            race.Icon("podium", 22).GetNode(out wmcMode);
            race.TextLine(Texts.PointsToWin).GetNode(out NotRacedObject);
            race.Name(out points).GetNode(out RacedObject);
            race.Bar(out pointsSlider).Width(120);
            race.Name(out var max);
            maxPoints = [max];
        }, 12).BottomLeft(24, 20, 700, 48);
        page.Ui.Add(out raceButton).BottomRight(24, 16, 380, 56);
    });

    public override void OnEnter()
    {
        base.OnEnter();
        // Read again on each visit, because the mode can differ from one race to the next. The
        // icons and the race button's price both follow from it.
        mGameMode = MultiplayerClient.instance.data.mGameMode;
        GameUtility.SetActive(circuitDetails.trackName, mGameMode == GameModes.Championship);
        exhibitionMode.SetActive(mGameMode == GameModes.Exhibition);
        playWithFriendsMode.SetActive(mGameMode == GameModes.PlayWithFriends);
        eventMode.SetActive(mGameMode == GameModes.Event);
        wmcMode.SetActive(mGameMode == GameModes.WMC);
        if (mGameMode == GameModes.Championship) ShowOwnBestResultAtCircuit();
        for (var i = 0; i < travelArrangementsWidget.Length; i++)
        {
            travelArrangementsWidget[i].Setup(i);
            // A player who comes from the calendar lands on the strategy tab of both cars.
            if (UIManager.instance.previousScreenName == nameof(CalendarScreen))
                travelArrangementsWidget[i].ShowStrategyTab();
        }
        // Has to follow the loop, since it reads hasContractExpired, which each widget works out
        // in its Setup.
        SetupRaceButton();
    }

    private void ShowOwnBestResultAtCircuit()
    {
        circuitDetails.Setup(ChampionshipProgress.GetCurrentRace());
        var max = Game.instance.seriesManager.GetMaxAvailablePointsForChampionship(ChampionshipProgress
            .currentChampionship);
        var best = ChampionshipProgress.GetBestResultForCurrentRace();
        // A best result of 0 is treated as not having raced here, so a race finished without
        // points looks the same as one never entered.
        NotRacedObject.SetActive(best == 0);
        RacedObject.SetActive(best != 0);
        points.Text = $"{best}";
        GameUtility.SetOptionalTextIntValue(maxPoints, max);
        // The cast keeps the fraction: 15 of 25 gives 0.6. With no points available the bar is
        // full and nothing is divided by zero.
        pointsSlider.Value = max == 0 ? 1 : best / (float)max;
    }

    /// <summary>
    /// Prices the button by game mode and locks it while a contract has run out. It can be called
    /// repeatedly; OnContractRenewed does so to unlock the button.
    /// </summary>
    public void SetupRaceButton()
    {
        // Each pair is money first, then tokens. Modes other than Championship and Exhibition, or
        // one of these without its current championship or series, give null, and the button's
        // price and action are then left as they were.
        var cost = mGameMode switch
        {
            GameModes.Championship when ChampionshipProgress.currentChampionship is { } championship => (
                ChampionshipProgress.entryFee, championship.RaceEntryFeeTokens),
            GameModes.Exhibition when ChampionshipProgress.currentSeries is { } series => (series.ExCost,
                series.ExCostTokens),
            _ => ((int Money, int Tokens)?)null,
        };
        if (cost is { } fee)
            raceButton.Setup(new() { title = Texts.EnterRace, money = fee.Money, tokens = fee.Tokens }, Continue, true);
        raceButton.OverrideShowFinanceDialogBox(false);
        // One expired contract is enough to block the race, and a car without a driver counts as
        // expired too.
        raceButton.SetInteractable(!Array.Exists(travelArrangementsWidget, car => car.hasContractExpired));
    }

    /// <summary>
    /// Runs as the race button's action. The tutorial championship returns early, so GoRacing is
    /// called neither on the championship data nor on the home screen.
    /// </summary>
    public void Continue()
    {
        if (ChampionshipProgress.currentChampionship?.IsTutorialChampionship() == true)
        {
            TutorialStartState.Load();
            return;
        }
        ChampionshipProgress.GoRacing();
        continueButtonInteractable = false;
        HomeScreen.GoRacing();
    }
}

/// <summary>
/// One of the player's cars before a race: its stats, driver, strategy and
/// qualifying power on tabs, and its driver's contract if that has run out.
/// </summary>
public class UITravelArrangementsDriverWidget : UICarStatsWidget
{
    public UIStrategy strategy;
    public UICarStatBar topSpeedQualifying, qualifyingPowerQualifying;
    public UIEditDeckDriverStatBar driverQualifying;
    public Node contractContainer,
        renewContract,
        renegotiateContract,
        wontSignContract,
        carStatsObject,
        driverStatsObject,
        strategyObject,
        qualifyingPowerObject;
    public Label wontSignDetailsText;
    public UIPurchaseButton renewContractButton;
    public Button changeStrategyButton, renegotiateContractButton, driverDetailsButton, carDetailsButton;
    public Toggle carStatsToggle, driverStatsToggle, strategyToggle, qualifyingPowerToggle;
    private int mCarIndex;
    /// <summary>
    /// Worked out by UpdateDriverContractStatus and then kept, so it is only as recent as the last
    /// call.
    /// </summary>
    private bool mHasContractExpired;

    public bool hasContractExpired => mHasContractExpired;

    /// <summary>
    /// Looked up afresh on each use, so it follows changes to the team. It is null when the car has
    /// no driver.
    /// </summary>
    private DriverInventoryItem? Driver => Game.instance.player.team.GetCar(mCarIndex).driver;

    protected override void Layout(UIBuilder ui)
    {
        ui.Tabs(tabs =>
        {
            tabs.Tab(out carStatsToggle, Texts.Car);
            tabs.Tab(out driverStatsToggle, Texts.Driver);
            tabs.Tab(out strategyToggle, Texts.Strategy);
            tabs.Tab(out qualifyingPowerToggle, Texts.InQualifying);
        }).AlongTop(40);
        // The inherited car stats become the first tab page. All four pages fill the same area,
        // and Show keeps one of them active.
        ui.Box(tabPage => base.Layout(tabPage)).Fill(0, 56, 0, 120).GetNode(out carStatsObject);
        ui.Box(tabPage =>
        {
            tabPage.Add(out driverQualifying).AlongTop(44);
            tabPage.Button(out driverDetailsButton, Texts.DriverDetails).AlongBottom(48);
        }).Fill(0, 56, 0, 120).GetNode(out driverStatsObject);
        ui.Box(tabPage =>
        {
            tabPage.Add(out strategy).AlongTop(66);
            tabPage.Button(out changeStrategyButton, Texts.Change, "swap").AlongBottom(48);
        }).Fill(0, 56, 0, 120).GetNode(out strategyObject);
        ui.Column(tabPage =>
        {
            tabPage.Add(out topSpeedQualifying);
            tabPage.Add(out qualifyingPowerQualifying);
            topSpeedQualifying.SetTitleAndIcon(Texts.TopSpeed, "speed");
            qualifyingPowerQualifying.SetTitleAndIcon(Texts.QualifyingPower, "stopwatch");
            tabPage.Button(out carDetailsButton, Texts.ViewCars);
        }).Fill(0, 56, 0, 120).GetNode(out qualifyingPowerObject);
        ui.Box(contract =>
        {
            // The renewal button, the talks button and the refusal text share one place at the
            // bottom; UpdateDriverContractStatus picks which is seen.
            contract.Add(out renewContractButton).AlongBottom(48).GetNode(out renewContract);
            contract.Button(out renegotiateContractButton, Texts.ContractTalks).AlongBottom(48)
                .GetNode(out renegotiateContract);
            contract.Body(out wontSignDetailsText, "", TextColour.Bad).AlongBottom(48).GetNode(out wontSignContract);
        }).AlongBottom(100).GetNode(out contractContainer);
    }

    protected override void OnCreate()
    {
        // The lambda reads mCarIndex at the time of the click, so it opens the right car although
        // Setup runs later than this.
        changeStrategyButton.Clicked.AddPermanent(() => DriverStrategyOptionsScreen.OpenWithCarIndex(mCarIndex));
        renegotiateContractButton.Clicked.AddPermanent(OnRenegotiateButton);
        driverDetailsButton.Clicked.AddPermanent(OnDriverDetailsButton);
        carDetailsButton.Clicked.AddPermanent(OnCarDetailsButton);
        carStatsToggle.Changed.AddPermanent(OnCarStats);
        driverStatsToggle.Changed.AddPermanent(OnDriverStats);
        strategyToggle.Changed.AddPermanent(OnStrategy);
        qualifyingPowerToggle.Changed.AddPermanent(OnQualifying);
        // Chooses the first page directly, without waiting for a toggle to change; otherwise all
        // four pages would lie on top of each other.
        OnCarStats(true);
    }

    public override void Setup(int car_index)
    {
        base.Setup(car_index);
        // Must be set before Driver is used below, because that property looks up the car by this
        // index.
        mCarIndex = car_index;
        driverStatsToggle.Label.SetLocalisedText(Texts.Driver, Driver);
        var team = Game.instance.player.team;
        var championship = Game.instance.player.playerChampionshipData.currentChampionship ?? new();
        // A car without a strategy leaves the widget with what it showed before.
        if (team.GetCar(car_index).strategy is { } card) strategy.Setup(card);
        // The bar runs over the championship's performance range, so the same car can look strong
        // in one championship and weak in another.
        topSpeedQualifying.Setup(team.GetStat(CarStat.Performance, car_index), championship.PerformanceMin,
            championship.PerformanceMax, true, (int)CarStat.Performance);
        topSpeedQualifying.SetCarStatModifierActive(car_index);
        if (Driver is { } driver)
            driverQualifying.SetupDriverStat(driver.GetStat(DriverBalanceData.DriverStats.Qualifying),
                DriverBalanceData.DriverStats.Qualifying);
        qualifyingPowerQualifying.Setup(team.GetQualifyingPower(car_index), 0, 200);
        UpdateDriverContractStatus();
    }

    public void UpdateDriverContractStatus()
    {
        // No driver, or no races left, counts as expired: a count of 1 is still valid, 0 isn't.
        mHasContractExpired = Driver is null or { contractRaceCount: <= 0 };
        contractContainer.SetActive(mHasContractExpired);
        // Without a driver the container is shown, but its contents stay unchanged because there
        // is nobody to sign.
        if (!mHasContractExpired || Driver is not { } driver) return;
        var refusesToSign = driver.WillDriverNotSign();
        wontSignContract.SetActive(refusesToSign);
        if (refusesToSign) wontSignDetailsText.Text = ContractFormatter.GetRefusalText(driver);
        // With the refusal above, these conditions exclude each other, so exactly one of the three
        // choices is visible. Refusal comes first, even if willRenewContract is true.
        renewContract.SetActive(!refusesToSign && driver.willRenewContract);
        renegotiateContract.SetActive(!refusesToSign && !driver.willRenewContract);
        renewContractButton.Setup(driver.renewalPurchase, OnRenewContract, false);
    }

    /// <summary>
    /// Driver is assumed to be present: the button receives this action only after
    /// UpdateDriverContractStatus has found one.
    /// </summary>
    public void OnRenewContract() => DriverContracts.RenewDriverContract(Driver!, OnContractRenewed, blocksInput: true);

    /// <summary>
    /// The status has to be updated first, because SetupRaceButton reads it. If the player has
    /// moved to another screen meanwhile, the cast gives null and only this widget is updated.
    /// </summary>
    public void OnContractRenewed()
    {
        UpdateDriverContractStatus();
        (UIManager.instance.currentScreen as TravelArrangementsScreen)?.SetupRaceButton();
    }

    public void OnRenegotiateButton()
    {
        if (Driver is { } driver) ContractNegotiationScreen.OpenWithDriver(driver);
    }

    public void OnDriverDetailsButton() => DriverDetailsScreen.OpenWithCarIndex(mCarIndex);
    public static void OnCarDetailsButton() => MyTeamScreen.OpenAsCarScreen();

    public void OnCarStats(bool on) => Show(on, carStatsObject);
    public void OnDriverStats(bool on) => Show(on, driverStatsObject);
    public void OnStrategy(bool on) => Show(on, strategyObject);
    public void OnQualifying(bool on) => Show(on, qualifyingPowerObject);

    /// <summary>
    /// Changing tabs can raise two events, off for the old tab and on for the new one. Only the
    /// second is acted on, so their order doesn't matter.
    /// </summary>
    private void Show(bool on, Node selectedTabPage)
    {
        if (!on) return;
        foreach (var tabPage in new[] { carStatsObject, driverStatsObject, strategyObject, qualifyingPowerObject })
            tabPage.SetActive(tabPage == selectedTabPage);
    }

    public void ShowStrategyTab()
    {
        // If the toggle is already on, setting it again would be no change to report, so the page
        // is shown directly. Otherwise its Changed event leads to OnStrategy.
        if (strategyToggle.On)
            OnStrategy(true);
        else
            strategyToggle.On = true;
    }
}

/// <summary>A card that can be selected, which then calls the action given to <see cref="Setup"/>.</summary>
public class TravelArrangeCardSlot : UIElement
{
    public Toggle toggle;
    /// <summary>
    /// Null until Setup has been called; a selection before then does nothing.
    /// </summary>
    private Action<TravelArrangeCardSlot>? mOnSelect;

    protected override void Layout(UIBuilder ui)
    {
        // The item's own callback is left empty because the selection is handled through Changed,
        // which calls OnChecked.
        ui.SelectableItem(out toggle, SelectableItemGraphic.ControlKind.Card, _ => { }).Fill();
        toggle.Changed.AddPermanent(OnChecked);
    }

    /// <summary>
    /// Replaces any earlier action, so a slot can be set up again without calling the old one as
    /// well.
    /// </summary>
    public void Setup(InventoryItem item, Action<TravelArrangeCardSlot> inOnSelect) => mOnSelect = inOnSelect;

    public void OnChecked(bool enable)
    {
        // Only selecting is reported, with the slot itself as the argument so that one action can
        // serve several slots. Deselecting is ignored.
        if (enable) mOnSelect?.Invoke(this);
    }
}
