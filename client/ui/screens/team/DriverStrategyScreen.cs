/// <summary>Both cars side by side, each with its stats, its driver and its strategy.</summary>
public class DriverStrategyScreen : UIScreen
{
    public UICarAndDriverStatsWithStrategyToggles[] carDriverAndStrategyWidget;

    protected override void Layout(UIBuilder ui) => ui.LayoutTwoCarsPage(page =>
    {
        screenName = Texts.Strategies;
        navBarSettings = new() { showContinueButton = false };
        page.FooterHeight = 24;
        // The array has to exist before the two layout calls, which write their new panels
        // straight into its elements.
        carDriverAndStrategyWidget = new UICarAndDriverStatsWithStrategyToggles[2];
        page.LayoutFirstCar(carPanel => carPanel.Add(out carDriverAndStrategyWidget[0]).Fill());
        page.LayoutSecondCar(carPanel => carPanel.Add(out carDriverAndStrategyWidget[1]).Fill());
    });

    public override void Refresh()
    {
        base.Refresh();
        // The position in the array is also the car index, so element 0 must remain the panel of
        // the first car.
        for (var i = 0; i < carDriverAndStrategyWidget.Length; i++) carDriverAndStrategyWidget[i].Setup(i);
    }
}
