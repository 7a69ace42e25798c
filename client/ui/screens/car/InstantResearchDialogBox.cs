/// <summary>Sells research tokens for the team's own engine. Each finishes a research step at once, and the player can only hold a few.</summary>
public class InstantResearchDialogBox : UIDialogBox
{
    private const int Packs = 3;
    private const float Width = 560, Height = 300, CardHeight = 344;

    public Label instantResearchTokensText, purchaseUnavailable;
    public StoreScreenCurrencyItem[] instantResearch;
    public UIEngineSelectionWidget customEngine;
    private Node mBox = null!, mRow = null!, mPacks = null!;

    protected override void Layout(Ui ui) => ui.WideDialog(Width + UIEngineSelectionWidget.Width + Theme.Space, 0, dialog =>
    {
        showFinanceTopBar = true;
        mBox = dialog.Panel.Node;
        dialog.Content.Row(row =>
        {
            row.Add(out customEngine).Size(UIEngineSelectionWidget.Width, CardHeight);
            row.Column(shop =>
            {
                shop.Row(head =>
                {
                    head.Icon("instant", 40);
                    head.Title(Texts.InstantResearch).ShrinkToFit(22).Grow();
                    head.Title(out instantResearchTokensText);
                    head.Space(40);
                }, 16).Tall(44);
                shop.Body(Texts.ResearchTokensInfo);
                shop.Row(packs => instantResearch = packs.Many<StoreScreenCurrencyItem>(Packs), Theme.Space).Tall(208).As(out mPacks);
                shop.Body(out purchaseUnavailable);
            }, 12).Wide(Width - 2 * Theme.Margin).Tall(Height);
        }, 24, Align.Start).As(out mRow);
        dialog.Close(out var close);
        backButtons = [close];
    });

    public void Show()
    {
        Fill();
        Game.instance.customEngineManager.Changed += ShowEngine;
        Open();
        if (Game.instance.raceQueueManager.isInQueue) UIManager.instance.dialogBoxManager.GetDialog<PurchasesDisabledDialogBox>()?.Show();
    }

    private void ShowEngine()
    {
        var own = Game.instance.inventoryManager.Engines.Find(static card => card.isCustomEngine);
        customEngine.SetActive(own != null);
        mRow.Rect.Height = own == null ? Height : CardHeight;
        mBox.Rect.Width = own == null ? Width : Width + UIEngineSelectionWidget.Width + 24;
        if (own == null) return;
        customEngine.Setup(own, "", true, () => { });
        customEngine.ShowOnlyCard();
    }

    private void Fill()
    {
        ShowEngine();
        var (held, max) = (Game.instance.financeManager.instantResearchTokens, Game.instance.titleDataManager.balanceDataTable.maxInstantResearchTokens);
        var packs = Game.instance.storeManager.GetPacks(Career.GameEnums.StoreSections.InstantResearch).Take(Packs).ToList();
        var any = false;
        for (var i = 0; i < instantResearch.Length; i++)
        {
            var fits = i < packs.Count && held + (packs[i].bundle?.IR ?? 0) <= max;
            any |= fits;
            instantResearch[i].SetActive(fits);
            if (fits) instantResearch[i].Setup(packs[i], i, Hide);
        }
        instantResearchTokensText.Text = EngineLooks.ResearchTokens;
        mPacks.SetActive(any);
        purchaseUnavailable.SetActive(!any);
        purchaseUnavailable.SetLocalisedText(Texts.ResearchTokensFull, max);
    }

    public override void OnBackButton() => Hide();

    public override void Hide()
    {
        PurchasesDisabledDialogBox.HideWith();
        base.Hide();
    }

    protected override void OnDeactivate()
    {
        if (Game.IsActive()) Game.instance.customEngineManager.Changed -= ShowEngine;
    }
}
