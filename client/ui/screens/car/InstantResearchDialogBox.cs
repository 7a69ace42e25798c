/// <summary>Research tokens to buy: each finishes a research at once, and only so many can be held.</summary>
public class InstantResearchDialogBox : UIDialogBox
{
    private const int Packs = 3;

    public Label instantResearchTokensText, purchaseUnavailable;
    public StoreScreenCurrencyItem[] instantResearch;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        showFinanceTopBar = true;
        sortOrder = 40;
        dialog.Content.Row(head =>
        {
            head.Icon("instant", 40);
            head.Title(Texts.InstantResearch).Shrinks(22).Grow();
            head.Title(out instantResearchTokensText);
            head.Space(40);
        }, 16).Tall(44);
        dialog.Body(Texts.ResearchTokensInfo);
        dialog.Content.Row(row => instantResearch = row.Many<StoreScreenCurrencyItem>(Packs), Theme.Space).Tall(208);
        dialog.Body(out purchaseUnavailable);
        dialog.Close(out var close);
        backButtons = [close];
    });

    public void Show()
    {
        Fill();
        Open();
        if (Game.instance.raceQueueManager.isInQueue) UIManager.instance.dialogBoxManager.GetDialog<PurchasesDisabledDialogBox>()?.Show();
    }

    private void Fill()
    {
        var (held, most) = (Game.instance.financeManager.instantResearchTokens, Game.instance.titleDataManager.balanceDataTable.maxInstantResearchTokens);
        var packs = Game.instance.storeManager.GetPacks(Career.GameEnums.StoreSections.InstantResearch).Take(Packs).ToList();
        var any = false;
        for (var i = 0; i < instantResearch.Length; i++)
        {
            var fits = i < packs.Count && held + (packs[i].bundle?.IR ?? 0) <= most;
            any |= fits;
            instantResearch[i].SetActive(fits);
            if (!fits) continue;
            var pack = packs[i];
            instantResearch[i].Setup(pack, i, () => Buy(pack));
        }
        instantResearchTokensText.Text = $"{held}/{most}";
        purchaseUnavailable.SetActive(!any);
        purchaseUnavailable.Say(Texts.ResearchTokensFull, most);
    }

    private void Buy(StoreItem pack)
    {
        TalkingToPlayfabDialogBox.ShowModal();
        Game.instance.storeManager.PurchaseItem(pack, _ =>
        {
            TalkingToPlayfabDialogBox.HideModal();
            AudioManager.instance.rewardingJingle.Play();
            Fill();
        }, TalkingToPlayfabDialogBox.HideModal);
    }

    public override void OnBackButton() => Hide();
}
