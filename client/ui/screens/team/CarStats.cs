/*
 * Shows the player's cars, as plain stat bars or on a page with tabs for strategy, driver and
 * stats. Setup takes a car index on both widgets; the tabbed one stores it and passes it on to its
 * UICarStatsWidget, which reads the values from the player's team. UICarStatBar gives the shared
 * stat bar a title and icon that can be changed, so one class serves several stats. Layout must
 * have run before Setup, since it creates the bars and pages that Setup fills.
 */
using Career;

/// <summary>One stat of a car, with its icon.</summary>
public class UICarStatBar : UIFrontendStatBar
{
    private Icon mIcon = null!;

    protected override string Icon => "speed";

    protected override void Layout(UIBuilder ui)
    {
        // The base layout has to come first, because it creates the icon that the next line
        // searches for.
        base.Layout(ui);
        mIcon = ui.Node.GetFirstBelow<Icon>()!;
    }

    /// <summary>
    /// Also switches on the display of the modified value, and returns the bar itself so that calls
    /// can be chained.
    /// </summary>
    public UICarStatBar SetTitleAndIcon(string text, string icon)
    {
        statTitle.SetLocalisedText(text);
        mIcon.Name = icon;
        showModifiedStatValue = true;
        return this;
    }
}

/// <summary>The stats of one of the player's cars, compared with what its championship demands.</summary>
public class UICarStatsWidget : UIElement, ICarStatsWidget
{
    private const int MaxQualifyingPower = 200;

    public UICarStatBar topSpeed, reliability, fuelEfficiency, qualifyingPower;
    public UIEngineerStatBar pitTime;
    /// <summary>
    /// Takes the place of the three bars that are hidden in the first tier, so that the remaining
    /// two don't stretch over the whole column.
    /// </summary>
    private Node mLockedStatsSpacer = null!;

    protected override void Layout(UIBuilder ui)
    {
        var column = ui.Node.Add<VerticalGroup>();
        column.ShouldStretchChildren = true;
        AddStatBar(ui, out topSpeed, Texts.TopSpeed, "speed");
        AddStatBar(ui, out reliability, Texts.Reliability, "spanner");
        AddStatBar(ui, out fuelEfficiency, Texts.FuelEfficiency, "fuel");
        AddStatBar(ui, out qualifyingPower, Texts.QualifyingPower, "stopwatch");
        AddStatBar(ui, out pitTime, Texts.PitStop, "pit");
        ui.Space().Grow(3).GetNode(out mLockedStatsSpacer);
        reliability.isPercentage = fuelEfficiency.isPercentage = true;
    }

    private static void AddStatBar<T>(UIBuilder ui, out T bar, string text, string icon) where T : UICarStatBar, new()
    {
        ui.Add(out bar).Grow();
        bar.SetTitleAndIcon(text, icon);
    }

    /// <summary>
    /// Fills the bars for one car. It can be called again for another car or after a change of
    /// tier, as it sets the visibility of the bars each time.
    /// </summary>
    public virtual void Setup(int car_index)
    {
        var game = Game.instance;
        var team = game.player.team;
        var progress = game.player.playerChampionshipData;
        // These two are shown in each tier, so they are filled before the early return below.
        ShowSpeedAndReliability(topSpeed, reliability, car_index);

        // Hides all stats but speed and reliability in the first tier,
        // where the others don't matter yet. Their space stays free.
        var shouldShowAllStats = progress.currentSeriesID >= 1;
        GameUtility.SetActive([fuelEfficiency, qualifyingPower, pitTime], shouldShowAllStats);
        mLockedStatsSpacer.SetActive(!shouldShowAllStats);
        // The hidden bars aren't filled. Once the series ID reaches 1, the next Setup shows and
        // fills them.
        if (!shouldShowAllStats) return;
        fuelEfficiency.Setup(team.GetStat(CarStat.FuelEfficiency, car_index), 0, 100, false,
            (int)CarStat.FuelEfficiency);
        fuelEfficiency.SetModifierActive(car_index);
        qualifyingPower.Setup(team.GetQualifyingPower(car_index), 0, MaxQualifyingPower, true);
        pitTime.ShowPitStopTime(car_index);
    }

    /// <summary>
    /// Shows a car's top speed, compared with the range that its championship allows, and its reliability.
    /// </summary>
    public static void ShowSpeedAndReliability(UICarStatBar topSpeed, UICarStatBar reliability, int car)
    {
        var player = Game.instance.player;
        // The scale of the bar comes from the championship, so without a current one there is no
        // range to set up. The modifier and the reliability are updated regardless.
        if (player.playerChampionshipData.currentChampionship is { } championship)
            topSpeed.Setup(player.team.GetStat(CarStat.Performance, car), championship.PerformanceMin,
                championship.PerformanceMax, true, (int)CarStat.Performance);
        topSpeed.SetModifierActive(car);
        reliability.Setup(player.team.GetStat(CarStat.Reliability, car), 0, 100, true, (int)CarStat.Reliability);
        reliability.SetModifierActive(car);
    }
}

/// <summary>Shows a car on three tabs: its strategy, its driver and its stats.</summary>
public class UICarAndDriverStatsWithStrategyToggles : UIElement, ICarStatsWidget
{
    public UICarStatsWidget carStats;
    public UIDriver driverCard;
    public UIPromisedBestCar promisedBestCar;
    public UIStrategyBanCard strategy;
    public Button changeStrategyButton;
    public Node carStatsObject, driverStatsObject, strategyObject;
    public Toggle carStatsToggle, driverStatsToggle, strategyToggle;
    /// <summary>
    /// Read when the change button is clicked, not when its handler is added, so the one handler
    /// follows the latest Setup.
    /// </summary>
    private int mCarIndex;

    protected override void Layout(UIBuilder ui)
    {
        // The driver card has no area of its own: it sits on this node, and its parts are spread
        // over the head, the driver tab and the car tab.
        driverCard = ui.Node.Add<UIDriver>();
        ui.Box(head =>
        {
            head.Put("Head", out driverCard.head).AlongLeft(108);
            driverCard.head.Corner = Theme.PanelCornerRadius;
            head.Tag(out driverCard.carNumber, "", Theme.NeutralBackgroundColour).FitToContent(true, false)
                .At(128, 16, 80, 26);
            head.Title(out driverCard.lastName).At(128, 44, 300, 44).ShrinkToFit(24);
            driverCard.lastName.IsPlainText = true;
            head.Text(out driverCard.overall, "", TextStyles.Title, alignment: Align.End).Right(24, 44, 80, 44);
        }).AlongTop(100);
        ui.Tabs(tabs =>
        {
            tabs.Tab(out strategyToggle, Texts.Strategy);
            tabs.Tab(out driverStatsToggle, Texts.Driver);
            tabs.Tab(out carStatsToggle, Texts.Car);
        }).AlongTop(40, 112, 20, 20);
        ui.Box(tabPage =>
        {
            // Leaves 64 free at the bottom: 48 for the button and a gap of 16 above it.
            tabPage.Add(out strategy).Fill(0, 0, 0, 64);
            tabPage.Button(out changeStrategyButton, Texts.Change, "swap").AlongBottom(48);
        }).Fill(24, 168, 24, 20).GetNode(out strategyObject);
        ui.Grid(grid => driverCard.driverStats = grid.AddMany<UIEditDeckDriverStatBar>(6), 200, 44, 2, 24, true)
            .With<GridGroup>(grid => grid.RowSpacing = 20)
            .Fill(24, 176, 24, 20).GetNode(out driverStatsObject);
        ui.Column(tabPage =>
        {
            tabPage.Add(out carStats).Grow();
            tabPage.Add(out promisedBestCar).Height(34);
        }, 8).Fill(24, 168, 24, 20).GetNode(out carStatsObject);
        driverCard.promisedBestCar = promisedBestCar;
    }

    protected override void OnCreate()
    {
        changeStrategyButton.Clicked.AddPermanent(() => DriverStrategyOptionsScreen.OpenWithCarIndex(mCarIndex));
        strategyToggle.Changed.AddPermanent(on => Show(on, strategyObject));
        driverStatsToggle.Changed.AddPermanent(on => Show(on, driverStatsObject));
        carStatsToggle.Changed.AddPermanent(on => Show(on, carStatsObject));
    }

    protected override void OnActivate()
    {
        // Each time the page is activated, it starts on the strategy tab. Show is also called
        // directly, so that the right page is visible even if the toggle was on already and
        // reports no change.
        strategyToggle.On = true;
        Show(true, strategyObject);
    }

    private void Show(bool on, Node selectedTabPage)
    {
        // A toggle reports being switched off too. Going from strategy to driver, the strategy
        // toggle's report is ignored here and the driver toggle's report swaps the pages.
        if (!on) return;
        foreach (var tabPage in new[] { strategyObject, driverStatsObject, carStatsObject })
            tabPage.SetActive(tabPage == selectedTabPage);
    }

    public void Setup(int car_index)
    {
        mCarIndex = car_index;
        var car = Game.instance.player.team.GetCar(car_index);
        driverCard.Setup(car.driver);
        driverStatsToggle.Label.SetLocalisedText(Texts.Driver, car.driver);
        carStats.Setup(car_index);
        if (car.strategy is { } card) strategy.Setup(card);
    }
}
