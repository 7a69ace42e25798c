/// <summary>
/// Lists the player's strategies, and what each one is good for. He can't change his cars' strategies here.
/// </summary>
public class StrategyOverviewScreen : UIScreen
{
    public StrategyOverviewList strategies;

    protected override void Layout(UIBuilder ui) => ui.LayoutTablePage(page =>
    {
        screenName = Texts.Strategies;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.Box(panel => panel.Add(out strategies).Fill(24, 16, 16, 16)).Fill(24, 88, 24, 24).On(Surface.Panel);
    });

    public override void Refresh()
    {
        base.Refresh();
        List<StrategyInventoryItem> cards = [];
        Game.instance.inventoryManager.GetAllValidStrategyCards(cards);
        strategies.SetItems(cards);
    }
}

public class StrategyOverviewList : UIListView<StrategyInventoryItem, UICardInfoManagementStat>
{
    protected override void Show(UICardInfoManagementStat row, StrategyInventoryItem item, int index) =>
        row.Setup(item);
}
