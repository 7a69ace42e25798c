/// <summary>Lets the player choose the tyres on which his two cars start.</summary>
public class TyreSelectScreen : UIScreen, ITyreChoiceScreen
{
    /// <summary>
    /// The height of the area below the two cars. <c>Closed</c> has room for the buttons
    /// only, <c>Open</c> also for the list from which the player chooses a tyre.
    /// </summary>
    private const float Closed = 96, Open = 248;

    public UITyreScreenTyreWidget[] driverTyreWidgets;
    public UITyreScreenSelectionWidget selectionWidget;
    public UIDriver[] drivers;
    public UIStrategy[] strategies;
    public Button continueButton;
    private TwoCarsPage mPage = null!;
    private bool mAreTyresSubmitted;

    protected override void Layout(UIBuilder ui) => ui.LayoutTwoCarsPage(page =>
    {
        screenName = Texts.StartingTyres;
        navBarSettings = PreRace.GetNavigationBarSettings(timer: true);
        navBarSettings.showWeatherButton = true;
        mPage = page;
        page.FooterHeight = Closed;
        UITyreScreenTyreWidget first = null!, second = null!;
        page.LayoutFirstCar(panel => panel.Add(out first).Fill());
        page.LayoutSecondCar(panel => panel.Add(out second).Fill());
        driverTyreWidgets = [first, second];
        drivers = [first.driver, second.driver];
        strategies = [first.strategy, second.strategy];
        page.Ui.Add(out selectionWidget).AlongBottom(232, 16, 24, 268);
        page.MainButton(out continueButton, Texts.ToQualifying);
    });

    public override void OnStart()
    {
        base.OnStart();
        continueButton.Clicked.Add(() => Game.instance.stateManager.OnContinueButton());
        foreach (var widget in driverTyreWidgets) widget.tyreSelection = selectionWidget;
        selectionWidget.SetActive(false);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        mAreTyresSubmitted = false;
        var team = Game.instance.player.team;
        team.OnPreSession();
        for (var car = 0; car < 2; car++)
        {
            driverTyreWidgets[car].Setup(car, team.GetCar(car).driver);
            if (team.GetCar(car).strategy is { } strategy) strategies[car].Setup(strategy);
        }
    }

    public override bool TryHandleBackKey()
    {
        if (!selectionWidget.isOpen || Game.instance.tutorialManager.tutorialFirstCoreLoop) return false;
        selectionWidget.InitClose();
        return true;
    }

    /// <summary>Makes the part with the cars smaller while the player chooses a tyre.</summary>
    public override void OnUpdate()
    {
        base.OnUpdate();
        var open = selectionWidget.isOpen;
        foreach (var widget in driverTyreWidgets)
        {
            widget.SetCompactLayout(open);
            // Stops updating the qualifying power once the choice is submitted, because
            // the value that arrives with the starting grid already includes the tyres.
            if (!mAreTyresSubmitted) widget.ShowCarQualifyingPower();
        }
        if (mPage.FooterHeight != (open ? Open : Closed)) mPage.SetFooterHeight(open ? Open : Closed);
        // Disables the button that submits the tyres whenever the continue button in
        // the top bar is disabled. This happens in the last second of the countdown.
        continueButton.Interactable = CurrentNavigationBars?.preRaceTopBar.continueButton.Interactable ?? true;
    }

    /// <summary>Submits the tyres that are selected now. The cars start on them.</summary>
    public void SubmitChoices()
    {
        foreach (var widget in driverTyreWidgets) widget.DisableWidget();
        mAreTyresSubmitted = true;
        var results = Game.instance.sessionManager.eventResultsManager;
        results.playerCar1OptionIndex = (int)TyreSet.GetTyreOption(driverTyreWidgets[0].tyreCompound);
        results.playerCar2OptionIndex = (int)TyreSet.GetTyreOption(driverTyreWidgets[1].tyreCompound);
    }

    public void SubmitTyreSelection() => SubmitChoices();
}

/// <summary>
/// The half of the page for one car: its driver and strategy, its qualifying power, and the tyres on which it starts.
/// </summary>
public class UITyreScreenTyreWidget : UIElement
{
    public UIDriver driver;
    public UIStrategy strategy;
    public Label qualifyingPower;
    public Node qualifyingWidget;
    public Button changeTyresButton;
    public UITyreEntryFrontend tyre;
    private DriverInventoryItem? mDriver;
    private Compound mSelectedCompound, mRecommendedCompound;
    private int mCarId = -1;

    public UITyreScreenSelectionWidget tyreSelection { get; set; } = null!;
    public Compound tyreCompound => mSelectedCompound;
    public int carID => mCarId;
    public string DriverName => mDriver?.lastName ?? "";
    public static bool ArePitStopsAllowed => Game.instance.sessionManager.raceRules.IsRuleActive(RuleType.Pitting);

    protected override void Layout(UIBuilder ui)
    {
        driver = ui.Node.Add<UIDriver>();
        ui.Column(column =>
        {
            column.Row(row =>
            {
                row.Put("Head", out driver.head).Size(52, 52);
                row.Heading(out driver.lastName).Grow().ShrinkToFit(16);
                row.Column(powerColumn =>
                {
                    powerColumn.Text(out _, Texts.QualifyingPower, TextStyles.Small, TextColour.Soft, Align.End);
                    powerColumn.Text(out qualifyingPower, "", TextStyles.NameLarge, alignment: Align.End);
                }, -2).Width(150).GetNode(out qualifyingWidget);
                row.Tag(out driver.carNumber, "", Theme.NeutralBackgroundColour);
            }, 16).Height(52);
            driver.lastName.IsPlainText = true;
            column.Add(out strategy);
            column.Add(out tyre).Grow();
            column.Button(out changeTyresButton, Texts.ChangeTyres, "swap").Height(48);
        }, 14).Fill(24, 20, 24, 20);
        changeTyresButton.Clicked.AddPermanent(OnChangeTyreButton);
    }

    public void Setup(int inCarId, DriverInventoryItem? inDriver)
    {
        mCarId = inCarId;
        mDriver = inDriver;
        driver.Setup(inDriver);
        driver.head.Show(Game.instance.player.team, inDriver);
        var tutorialCompound =
            Game.instance.tutorialManager.GetNextTutorialData()?.recommendedTyres is { Length: 2 } tyres
                ? tyres[inCarId]
                : (Compound?)null;
        mRecommendedCompound = tutorialCompound ?? GetRecommendedTyre(inCarId);
        SetTyre(tutorialCompound ?? RaceTyrePlanner.GetChosenStartCompound(inCarId) ?? mRecommendedCompound);
        SetCompactLayout(false);
        changeTyresButton.SetActive(ArePitStopsAllowed);
        changeTyresButton.Node.Rect.Opacity = 1;
        changeTyresButton.Interactable = true;
    }

    public static Compound GetRecommendedTyre(int inCarId) => RaceTyrePlanner.RecommendStartCompound(inCarId);

    public void SetTyre(Compound inCompound)
    {
        mSelectedCompound = inCompound;
        tyre.Setup(mCarId, inCompound, ArePitStopsAllowed && inCompound == mRecommendedCompound);
        ShowCarQualifyingPower();
    }

    /// <summary>Shows the qualifying power, which may only arrive after the page has opened.</summary>
    public void ShowCarQualifyingPower()
    {
        var team = Game.instance.player.team;
        var power = mCarId == 0 ? team.Q1 : team.Q2;
        qualifyingPower.Text = $"{power + Game.instance.sessionManager.GetTyreQualifyingBoost(mSelectedCompound)}";
        if (TeamBadgesAndColours.CurrentRaceRules is { } rules)
            qualifyingWidget.SetActive(rules.RewardsQualifyingPower() && power > 0);
    }

    /// <summary>
    /// Hides the strategy and the recommendation while the player chooses a tyre, because there is less room.
    /// </summary>
    public void SetCompactLayout(bool isCompact)
    {
        strategy.SetActive(!isCompact);
        tyre.isRecommendedObject.SetActive(!isCompact && tyre.IsRecommendedCompound());
    }

    public void OnChangeTyreButton()
    {
        tyreSelection.Open(this);
        tyreSelection.SetRecommended(mRecommendedCompound);
        AudioManager.instance.screenTransition.Play();
    }

    public void DisableWidget()
    {
        tyreSelection.ForceClose();
        // Makes the button invisible, but leaves its space empty; otherwise, the tyre above it would move.
        changeTyresButton.Node.Rect.Opacity = 0;
        changeTyresButton.Interactable = false;
    }
}
