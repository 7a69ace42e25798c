/*
 * Shows the new driver and strategy cards of one class or of a whole series in a scrollable
 * dialog. Show collects both lists, and for each of them Head sets the heading and hides an empty
 * block, while UIBuilder.Fill passes the entries to the cards. The dialog opens last, when its
 * contents are complete.
 */
using Career;

/// <summary>The drivers and strategies that a class or a whole series unlocks.</summary>
public class UnlocksDialogBox : UIDialogBox
{
    public Node driversObject, strategiesObject;
    public Label driversTitle, strategiesTitle;
    /// <summary>
    /// Passed by reference to UIBuilder.Fill, so don't keep a copy of this array elsewhere: Fill is
    /// able to replace it.
    /// </summary>
    public DriverCard[] drivers;
    public StrategyCard[] strategies;

    protected override void Layout(UIBuilder ui) => ui.LayoutListDialog(dialog =>
    {
        dialog.Title(Texts.NewCards);
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
        dialog.Content.ScrollableColumn(out _, list =>
        {
            list.Column(column =>
            {
                column.Heading(out driversTitle);
                column.Grid(grid => drivers = grid.AddMany<DriverCard>(6), 224, 312, 2, 16).FitToContent();
            }, 12).GetNode(out driversObject);
            list.Column(column =>
            {
                column.Heading(out strategiesTitle);
                column.Grid(grid => strategies = grid.AddMany<StrategyCard>(4), 236, 324, 2, 16).FitToContent();
            }, 12).GetNode(out strategiesObject);
        }, 24).Grow();
    });

    /// <summary>
    /// The class is ignored if the whole championship is requested. For an unknown series the
    /// method returns without opening the dialog.
    /// </summary>
    public void Show(int series_id, int champ_class, bool inShowDataForWholeChampionship)
    {
        if (Game.instance.seriesManager.GetSeriesData(series_id) is not { } series) return;
        var place = (ChampionshipData.ChampionshipClass)champ_class;
        var driverList = (inShowDataForWholeChampionship
            ? series.GetAllDriversUnlocked()
            : series.GetDriversUnlockedAtClass(place)) ?? [];
        var strategyList = (inShowDataForWholeChampionship
            ? series.GetAllStrategiesUnlocked()
            : series.GetStrategiesUnlockedAtClass(place)) ?? [];
        Head(driversObject, driversTitle, driverList.Count, Texts.NewDriver, Texts.NewDrivers);
        UIBuilder.Fill(ref drivers, driverList, static (card, driver) => card.Setup(DriverCardData.FromDriver(driver)));
        Head(strategiesObject, strategiesTitle, strategyList.Count, Texts.NewStrategy, Texts.NewStrategies);
        UIBuilder.Fill(ref strategies, strategyList, ShowStrategy);
        Open();
    }

    private static void ShowStrategy(StrategyCard card, StrategyBalanceData strategy)
    {
        // A strategy without a trait has nothing to put on the card, so the setup is skipped.
        if (strategy.trait is not { } trait) return;
        // Limits the series number to 5, so a strategy from series 7 is passed on as 5.
        card.Setup(new(trait.name, Localisation.Localise(trait.cardDescription, trait.SetupLocalisation()), "",
            Math.Min(strategy.UnlockSeries, 5), 0));
        card.picture.Sign = trait.iconName;
    }

    private static void Head(Node block, Label title, int count, string one, string pluralText)
    {
        // A count of 0 hides the block. The title is still written, using the plural, but cannot
        // be seen.
        block.SetActive(count > 0);
        title.Text = Localisation.Format(count == 1 ? one : pluralText, count);
    }
}
