using Career;

/// <summary>
/// How much there is of a currency, or is missing, and packs of it to buy. Whoever came here because something was too dear
/// goes on with that as soon as there is enough.
/// </summary>
public abstract class CurrencyDialog(CurrencyType currency, string sign, string name, string shortName, string info, string lacking) : UIDialogBox
{
    private const int Packs = 3;

    public Label title, balanceLabel, requiredMoneyLabel;
    public Node bankBalance, requiredMoney;
    public StoreScreenCurrencyItem[] offers;
    private Action? mThen;
    private int mWanted;

    private int Balance => Game.instance.financeManager.Get(currency);
    private int Missing => Math.Max(0, mWanted - Balance);
    private string Write(int amount) => currency == CurrencyType.Money ? ChampionshipLooks.Money(amount) : $"{UIConstants.TOKEN_ICON} {amount:N0}";

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        showFinanceTopBar = true;
        sortOrder = 40;
        dialog.Content.Row(head =>
        {
            head.Icon(sign, 40).Icon(out var coin);
            coin.Color = CurrencyColours.Of(currency);
            head.Title(out title).Grow();
        }, 16).Tall(44);
        dialog.Body(out balanceLabel).As(out bankBalance);
        dialog.Body(out requiredMoneyLabel).As(out requiredMoney);
        dialog.Content.Row(row => offers = row.Many<StoreScreenCurrencyItem>(Packs), Theme.Space).Tall(208);
        dialog.Close(out var close);
        backButtons = [close];
    });

    /// <param name="missing">What is lacking for the wish; none when the player only looks.</param>
    /// <param name="then">The wish.</param>
    protected void Open(int missing, Action? then)
    {
        (mWanted, mThen) = (missing > 0 ? Balance + missing : 0, then);
        var dialogs = UIManager.instance.dialogBoxManager;
        Open();
        Fill();
        if (Game.instance.raceQueueManager.isInQueue) dialogs.GetDialog<PurchasesDisabledDialogBox>()?.Show();
    }

    private void Fill()
    {
        bankBalance.SetActive(Missing == 0);
        requiredMoney.SetActive(Missing > 0);
        title.Say(Missing > 0 ? shortName : name);
        balanceLabel.Say(info, 0, Write(Balance));
        requiredMoneyLabel.Say(lacking, 0, Write(Missing));
        var packs = Game.instance.storeManager.GetPacks(currency == CurrencyType.Money ? GameEnums.StoreSections.Money : GameEnums.StoreSections.Tokens)
            .Take(offers.Length).ToList();
        for (var i = 0; i < offers.Length; i++)
        {
            offers[i].SetActive(i < packs.Count);
            if (i >= packs.Count) continue;
            var pack = packs[i];
            offers[i].Setup(pack, i, () => Buy(pack));
        }
    }

    private void Buy(StoreItem offer)
    {
        TalkingToPlayfabDialogBox.ShowModal();
        Game.instance.storeManager.PurchaseItem(offer, _ =>
        {
            TalkingToPlayfabDialogBox.HideModal();
            AudioManager.instance.rewardingJingle.Play();
            if (mThen is not { } wish || Missing > 0)
            {
                Fill();
                return;
            }
            Hide();
            wish();
        }, TalkingToPlayfabDialogBox.HideModal);
    }

    public override void OnBackButton() => Hide();

    public override void Hide()
    {
        mThen = null;
        base.Hide();
    }
}
