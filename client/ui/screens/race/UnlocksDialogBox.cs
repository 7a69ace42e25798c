using Career;

/// <summary>The drivers and strategies that a class or a whole series unlocks.</summary>
public class UnlocksDialogBox : UIDialogBox
{
    public Node driversObject, strategiesObject;
    public Label driversTitle, strategiesTitle;
    public DriverCard[] drivers;
    public StrategyCard[] strategies;

    protected override void Layout(Ui ui) => ui.ListDialog(dialog =>
    {
        dialog.Title(Texts.NewCards);
        dialog.Close(out var close);
        backButtons = [close];
        dialog.Content.Scroll(out _, list =>
        {
            list.Column(column =>
            {
                column.Heading(out driversTitle);
                column.Grid(grid => drivers = grid.Many<DriverCard>(12), 224, 312, 2, 16).Fit();
            }, 12).As(out driversObject);
            list.Column(column =>
            {
                column.Heading(out strategiesTitle);
                column.Grid(grid => strategies = grid.Many<StrategyCard>(8), 236, 324, 2, 16).Fit();
            }, 12).As(out strategiesObject);
        }, 24).Grow();
    });

    public void Show(int series_id, int champ_class, bool inShowDataForWholeChampionship)
    {
        if (Game.instance.seriesManager.GetSeriesData(series_id) is not { } series) return;
        var place = (ChampionshipData.ChampionshipClass)champ_class;
        var driverList = (inShowDataForWholeChampionship ? series.GetAllDriversUnlocked() : series.GetDriversUnlockedAtClass(place)) ?? [];
        var strategyList = (inShowDataForWholeChampionship ? series.GetAllStrategiesUnlocked() : series.GetStrategiesUnlockedAtClass(place)) ?? [];
        Fill(driversObject, driversTitle, drivers, driverList.Count, Texts.NewDriver, Texts.NewDrivers);
        for (var i = 0; i < Math.Min(drivers.Length, driverList.Count); i++) drivers[i].Setup(DriverFace.Of(driverList[i]));
        Fill(strategiesObject, strategiesTitle, strategies, strategyList.Count, Texts.NewStrategy, Texts.NewStrategies);
        for (var i = 0; i < Math.Min(strategies.Length, strategyList.Count); i++) ShowStrategy(strategies[i], strategyList[i]);
        Open();
    }

    private static void ShowStrategy(StrategyCard card, StrategyBalanceData strategy)
    {
        if (strategy.trait is not { } trait) return;
        card.Setup(new(trait.name, Localisation.Localise(trait.cardDescription), "", Math.Min(strategy.UnlockSeries, 5), 0));
        card.picture.Sign = trait.iconName;
    }

    private static void Fill(Node block, Label title, Component[] cards, int count, string one, string many)
    {
        block.SetActive(count > 0);
        title.Text = Localisation.With(count == 1 ? one : many, count);
        for (var i = 0; i < cards.Length; i++) cards[i].SetActive(i < count);
    }

    public override void OnBackButton() => Hide();
}
