/// <summary>
/// Sells what the player can buy with the stars that he wins in events. He keeps his stars when an event ends.
/// </summary>
public class EventStoreDialogBox : UIDialogBox
{
    private const int MaxShownOffers = 5;

    public Label stars;
    public StoreScreenItem[] cards;

    protected override void Layout(UIBuilder ui) => ui.LayoutWideDialog(1208, 444, dialog =>
    {
        closesWithPage = true;
        dialog.Title(Texts.EventShop);
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
        dialog.Content.Row(row =>
        {
            row.Heading(out stars);
            row.TextLine(Texts.StarsStay).Grow();
        }, 16).Height(28);
        dialog.Content.Row(row =>
        {
            cards = row.AddMany<StoreScreenItem>(MaxShownOffers);
            foreach (var card in cards) new PlacedElement(card.Node).Grow();
        }, 12, hasFullHeightChildren: true).Grow();
    });

    public void Show()
    {
        Game.instance.storeManager.LoadEventStore();
        Refresh();
        Open();
    }

    protected override void OnActivate()
    {
        base.OnActivate();
        if (Game.IsActive()) Game.instance.storeManager.ItemsChanged += Refresh;
    }

    protected override void OnDeactivate()
    {
        if (!Game.IsActive()) return;
        Game.instance.storeManager.ItemsChanged -= Refresh;
        foreach (var card in cards) card.carRender.Release();
    }

    /// <summary>Shows the player's stars and all offers. Those that he already owns come last.</summary>
    private void Refresh()
    {
        stars.Text = $"{UIConstants.EVENT_CURRENCY_ICON} {Game.instance.financeManager.eventCurrency:N0}";
        var offers = Game.instance.storeManager.GetPacks(GameEnums.StoreSections.Event)
            .Select(static item => new StoreScreenBundleItem(item)).OrderBy(static offer => offer.Owned).ToArray();
        UIBuilder.Fill(cards, offers, (card, offer) => card.Setup(offer));
    }
}
