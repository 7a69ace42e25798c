/*
 * Shows the owned cards of one of two kinds, and mTarget decides which. SetTarget changes it
 * without redrawing, while a click on a tab goes through ShowPage, which stores the page and calls
 * Refresh. Refresh then marks the matching tab and hands its cards to the grid.
 */
using Career;

/// <summary>All cards that the team owns: drivers on one tab, strategies and engines on the other.</summary>
public class CardInventoryScreen : UIScreen
{
    public enum State { Driver, Management }

    public Toggle driversToggle, strategiesAndEnginesToggle;
    public CardInventoryGridAdapter cards;
    private State mTarget;

    protected override void Layout(UIBuilder ui) => ui.LayoutTablePage(page =>
    {
        screenName = Texts.Team;
        page.Ui.Tabs(tabs =>
        {
            tabs.Tab(out driversToggle, Texts.Drivers);
            tabs.Tab(out strategiesAndEnginesToggle, Texts.Strategies);
        }).At(24, 88, 500, 48);
        page.Ui.Add(out cards).Fill(24, 152, 24, 96);
        driversToggle.Changed.Add(on => ShowPage(on, State.Driver));
        strategiesAndEnginesToggle.Changed.Add(on => ShowPage(on, State.Management));
    });

    /// <summary>Sets which cards the page opens with.</summary>
    public void SetTarget(InventoryItemType itemType) => mTarget = itemType switch
    {
        InventoryItemType.Driver => State.Driver,
        InventoryItemType.Strategy => State.Management,
        _ => mTarget,
    };

    public override void Refresh()
    {
        // The tab is set without an event, because its listener calls ShowPage, which would call
        // Refresh again.
        base.Refresh();
        (mTarget == State.Driver ? driversToggle : strategiesAndEnginesToggle).SetWithoutEvent(true);
        var owned = Game.instance.inventoryManager;
        cards.SetItems(mTarget == State.Driver ? owned.Drivers : [.. owned.Strategies, .. owned.Engines]);
    }

    private void ShowPage(bool on, State page)
    {
        // The tab that goes off reports a change too; only the one that goes on counts.
        if (!on) return;
        mTarget = page;
        cards.ScrollToTop();
        Refresh();
    }
}
