/// <summary>Two tabs, one with a car's stats and one with its driver's.</summary>
public class UICarStatsWidgetWithStatsToggle : UIElement, ICarStatsWidget
{
    public UICarStatsWidget carStats;
    public UIFrontendDriverWidget driver;
    public Node carStatsObject, driverStatsObject;
    public Toggle carStatsToggle, driverStatsToggle;

    protected override void Layout(UIBuilder ui)
    {
        ui.Tabs(tabs =>
        {
            tabs.Tab(out driverStatsToggle, Texts.Driver);
            tabs.Tab(out carStatsToggle, Texts.Car);
        }).AlongTop(40);
        // Both pages fill the same area under the tabs, so one has to be hidden while the other is
        // visible.
        ui.Add(out carStats).Fill(0, 48).GetNode(out carStatsObject);
        ui.Add(out driver).Fill(0, 48).GetNode(out driverStatsObject);
    }

    protected override void OnCreate()
    {
        carStatsToggle.Changed.AddPermanent(OnCarStats);
        driverStatsToggle.Changed.AddPermanent(OnDriverStats);
    }

    protected override void OnActivate()
    {
        driverStatsToggle.On = true;
        // Called directly as well, so that the driver's page appears even if the tab was already
        // on and its setter raises no event.
        OnDriverStats(true);
    }

    public void OnCarStats(bool on) => Show(on, carStatsObject);
    public void OnDriverStats(bool on) => Show(on, driverStatsObject);

    private void Show(bool on, Node page)
    {
        // The tab that goes off reports a change too. It is ignored, and the tab that goes on sets
        // both pages.
        if (!on) return;
        carStatsObject.SetActive(page == carStatsObject);
        driverStatsObject.SetActive(page == driverStatsObject);
    }

    /// <summary>
    /// Fills both pages, including the hidden one, so changing tabs needs no new setup.
    /// Game.instance and its player must exist by now.
    /// </summary>
    public void Setup(int car_index)
    {
        carStats.Setup(car_index);
        driver.Setup(car_index);
        driverStatsToggle.Label.SetLocalisedText(Texts.Driver, Game.instance.player.team.GetCar(car_index).driver);
    }
}

/// <summary>The stats of one of the two cars, with tabs to choose the car.</summary>
public class UICarStatsWidgetWithToggle : UICarStatsWidget
{
    public Toggle car1Toggle, car2Toggle;

    protected override void Layout(UIBuilder ui)
    {
        ui.Tabs(tabs =>
        {
            tabs.Tab(out car1Toggle, Texts.Car1);
            tabs.Tab(out car2Toggle, Texts.Car2);
        }).AlongTop(40);
        // The inherited stats are laid out in a box below the tabs, so the base class needs no
        // knowledge of them.
        ui.Box(statsBox => base.Layout(statsBox)).Fill(0, 48);
        car1Toggle.Changed.AddPermanent(OnCar1);
        car2Toggle.Changed.AddPermanent(OnCar2);
    }

    protected override void OnActivate()
    {
        // If the first tab is already on, setting it again would change nothing, so the stats are
        // refreshed directly. Otherwise the change event leads to OnCar1, which does the same.
        if (car1Toggle.On)
            Setup(0);
        else
            car1Toggle.On = true;
    }

    public void OnCar1(bool on)
    {
        if (on) Setup(0);
    }

    public void OnCar2(bool on)
    {
        // Car indexes start at 0, so the second car is 1. The tab that goes off does nothing.
        if (on) Setup(1);
    }
}
