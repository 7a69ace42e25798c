/// <summary>
/// Sells research tokens for the team's own engine. Each finishes
/// a research step at once, and the player can only hold a few.
/// </summary>
public class InstantResearchDialogBox : UIDialogBox
{
    /// <summary>
    /// The shop column shows at most this many token packs. Layout makes this many pack widgets and
    /// Fill takes no more packs than this from the store.
    /// </summary>
    private const int PackCount = 3;
    private const float WidthWithoutEngineCard = 560, ShopColumnHeight = 300, EngineCardHeight = 344;

    public Label instantResearchTokensText, purchaseUnavailable;
    public StoreScreenCurrencyItem[] instantResearch;
    public UIEngineSelectionWidget customEngine;
    private Node _panelNode = null!, _contentRow = null!, _tokenPackRow = null!;

    protected override void Layout(UIBuilder ui) => ui.LayoutWideDialog(
        WidthWithoutEngineCard + UIEngineSelectionWidget.Width + Theme.WideGap, 0, dialog =>
        {
            showFinanceTopBar = true;
            _panelNode = dialog.Panel.Node;
            dialog.Content.Row(row =>
            {
                row.Add(out customEngine).Size(UIEngineSelectionWidget.Width, EngineCardHeight);
                row.Column(shopColumn =>
                {
                    shopColumn.Row(head =>
                    {
                        head.Icon("instant", 40);
                        head.Title(Texts.InstantResearch).ShrinkToFit(22).Grow();
                        head.Title(out instantResearchTokensText);
                        head.Space(40);
                    }, 16).Height(44);
                    shopColumn.Body(Texts.ResearchTokensInfo);
                    // GetNode keeps the whole row, so that Fill can swap it for the
                    // purchaseUnavailable text when no pack fits.
                    shopColumn.Row(packsRow => instantResearch = packsRow.AddMany<StoreScreenCurrencyItem>(PackCount),
                        Theme.WideGap).Height(208).GetNode(out _tokenPackRow);
                    shopColumn.Body(out purchaseUnavailable);
                }, 12).Width(WidthWithoutEngineCard - 2 * Theme.Margin).Height(ShopColumnHeight);
            }, 24, Align.Start).GetNode(out _contentRow);
            dialog.Close(out var closeButton);
            backButtons = [closeButton];
        });

    /// <summary>
    /// Fills the dialog before opening it, so that it appears with current numbers. Each call adds
    /// one CustomEngineUpdated handler and OnDeactivate takes one off, so the two have to stay
    /// paired.
    /// </summary>
    public void Show()
    {
        Fill();
        Game.instance.customEngineManager.CustomEngineUpdated += ShowEngine;
        Open();
        if (Game.instance.raceQueueManager.isInQueue)
            UIManager.instance.dialogBoxManager.GetDialog<PurchasesDisabledDialogBox>()?.Show();
    }

    /// <summary>
    /// Runs from Fill and again on each CustomEngineUpdated event. Without an engine of the team's
    /// own, the card is hidden and the panel shrinks to 560; with one, the panel grows by the
    /// card's width plus 24, the gap between the columns of the content row.
    /// </summary>
    private void ShowEngine()
    {
        var own = Game.instance.inventoryManager.Engines.Find(static card => card.isCustomEngine);
        customEngine.SetActive(own != null);
        _contentRow.Rect.Height = own == null ? ShopColumnHeight : EngineCardHeight;
        _panelNode.Rect.Width =
            own == null ? WidthWithoutEngineCard : WidthWithoutEngineCard + UIEngineSelectionWidget.Width + 24;
        if (own == null) return;
        customEngine.Setup(own, "", true, () => { });
        customEngine.ShowCardWithoutButtons();
    }

    private void Fill()
    {
        ShowEngine();
        var tokenCount = Game.instance.financeManager.instantResearchTokens;
        var max = Game.instance.titleDataManager.balanceDataTable.maxInstantResearchTokens;
        var packs = Game.instance.storeManager.GetPacks(Career.GameEnums.StoreSections.InstantResearch).Take(PackCount)
            .ToList();
        var canBuyAnyTokenPack = false;
        // Goes through the widgets, not the packs, so that widgets left over when the store has
        // fewer packs are hidden.
        for (var i = 0; i < instantResearch.Length; i++)
        {
            // A pack is offered only if all its tokens fit under the limit. With 3 tokens and a
            // limit of 5, a pack of 2 is shown (5 <= 5) and a pack of 3 is not (6 > 5). A pack
            // without a bundle or token amount counts as 0.
            var canBuyPack = i < packs.Count && tokenCount + (packs[i].bundle?.IR ?? 0) <= max;
            canBuyAnyTokenPack |= canBuyPack;
            instantResearch[i].SetActive(canBuyPack);
            if (canBuyPack) instantResearch[i].Setup(packs[i], i, Hide);
        }
        instantResearchTokensText.Text = EngineLooks.ResearchTokensText;
        _tokenPackRow.SetActive(canBuyAnyTokenPack);
        purchaseUnavailable.SetActive(!canBuyAnyTokenPack);
        purchaseUnavailable.SetLocalisedText(Texts.ResearchTokensFull, max);
    }

    public override void Hide()
    {
        PurchasesDisabledDialogBox.HideUnlessPageSellsItems();
        base.Hide();
    }

    protected override void OnDeactivate()
    {
        // Game.instance is used only while the game is active, so nothing is unsubscribed during
        // shutdown.
        if (Game.IsActive()) Game.instance.customEngineManager.CustomEngineUpdated -= ShowEngine;
    }
}
