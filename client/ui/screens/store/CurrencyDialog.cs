/*
 * Fills and opens a dialog that offers packs of one currency; subclasses pass in the currency, its
 * icon and its texts. Open(int) is the way in: it lets Fill write the texts and packs before the
 * dialog appears. Fill reads the balance and the packs from the game's managers and reuses the
 * cells that Layout created, so Layout must have run first. The missing amount decides which title
 * and which lines the player sees.
 */
using Career;

/// <summary>Shows how much of a currency the player has or lacks, and sells packs of it.</summary>
public abstract class CurrencyDialog(
    CurrencyType currency,
    string iconName,
    string name,
    string shortName,
    string info,
    string infoBeforeSponsors,
    string missingAmountMessage) : UIDialogBox
{
    /// <summary>
    /// Fill calculates the height for at most two rows, so MaxPacks must stay within twice
    /// PacksPerRow.
    /// </summary>
    private const int MaxPacks = 6, PacksPerRow = 3;
    private const float PackHeight = 208;

    public Label title, balanceLabel, requiredMoneyLabel;
    public Node bankBalance, requiredMoney;
    public StoreScreenCurrencyItem[] offers;
    private Node _packGrid = null!;

    private string FormatAmount(int amount) => currency == CurrencyType.Money
        ? GameUtility.Cash(amount)
        : $"{UIConstants.TOKEN_ICON} {amount:N0}";

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        showFinanceTopBar = closesWithPage = true;
        dialog.Content.Row(head =>
        {
            head.Icon(iconName, 40).GetIcon(out var currencyIcon);
            currencyIcon.Color = CurrencyColours.GetCurrencyColour(currency);
            head.Title(out title).Grow();
        }, 16).Height(44);
        dialog.Body(out balanceLabel).GetNode(out bankBalance);
        dialog.Body(out requiredMoneyLabel).GetNode(out requiredMoney);
        dialog.Content
            .Grid(grid => offers = grid.AddMany<StoreScreenCurrencyItem>(MaxPacks), 160, PackHeight, PacksPerRow,
                Theme.WideGap).GetNode(out _packGrid);
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
    });

    /// <param name="missingAmount">
    /// How much money or how many tokens the player lacks for a purchase; 0 if he opens the dialog without one.
    /// </param>
    protected void Open(int missingAmount)
    {
        Fill(missingAmount);
        Open();
        if (Game.instance.raceQueueManager.isInQueue)
            UIManager.instance.dialogBoxManager.GetDialog<PurchasesDisabledDialogBox>()?.Show();
    }

    private void Fill(int missingAmount)
    {
        // If 500 tokens are missing, the balance and the missing amount both appear; if 500 money
        // is missing, only the missing amount does.
        bankBalance.SetActive(missingAmount == 0 || currency == CurrencyType.Tokens);
        requiredMoney.SetActive(missingAmount > 0);
        title.SetLocalisedText(missingAmount > 0 ? shortName : name);
        var areSponsorsUnlocked = Game.instance.player.playerChampionshipData.currentSeriesID
            >= Game.instance.titleDataManager.balanceDataTable.sponsorsUnlockTier;
        balanceLabel.Text = Localisation.Format(areSponsorsUnlocked ? info : infoBeforeSponsors,
            FormatAmount(Game.instance.financeManager.Get(currency)));
        requiredMoneyLabel.Text = Localisation.Format(missingAmountMessage, FormatAmount(missingAmount));
        // Take limits the packs to the cells that exist, and ToList fixes the result, which is
        // counted and indexed below.
        var packs = Game.instance.storeManager.GetPacks(currency == CurrencyType.Money
                ? GameEnums.StoreSections.Money
                : GameEnums.StoreSections.Tokens)
            .Take(offers.Length).ToList();
        // Three packs fit in one row of 208; a fourth needs two rows and the gap between them.
        _packGrid.Rect.Height = packs.Count > PacksPerRow ? 2 * PackHeight + Theme.WideGap : PackHeight;
        for (var i = 0; i < offers.Length; i++)
        {
            // Cells without a pack are hidden, because they could still show one from an earlier
            // opening.
            offers[i].SetActive(i < packs.Count);
            if (i < packs.Count) offers[i].Setup(packs[i], i, Hide);
        }
    }

    public override void Hide()
    {
        PurchasesDisabledDialogBox.HideUnlessPageSellsItems();
        base.Hide();
    }
}
