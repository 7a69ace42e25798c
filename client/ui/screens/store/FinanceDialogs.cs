/*
 * Puts dialogs between a price and its payment: a confirmation with a list of amounts, two
 * currency dialogs that sell packs, a purchase of missing materials, and two plain notices. Layout
 * builds the controls of a dialog, Show opens it and fills in what changes, and the buttons lead
 * to Hide. An action to go on with afterwards waits in a field until the payment is through.
 * Closing clears that field, so the code copies the action first, hides the dialog and only then
 * runs it.
 */
using Career;

/// <summary>One price or gain in the list of what is about to be paid.</summary>
public class UITransactionEntry : UIElement
{
    public Label title, amounts;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 52;
        ui.Row(row =>
        {
            row.Words(out title, "", Ink.Bone).Grow();
            row.Name(out amounts);
        }, 16).Fill();
    }

    public void Setup(Transaction transaction)
    {
        title.Say(transaction.title);
        var gain = transaction.transactionType == Transaction.Type.Credit;
        // A gain gets a plus right after the last space, so "$ 500" becomes "$ +500". Without a
        // space LastIndexOf gives -1, and the plus lands at the front.
        var parts = transaction.Amounts().Select(amount => gain ? amount.Text.Insert(amount.Text.LastIndexOf(' ') + 1, "+") : amount.Text).ToList();
        if (transaction.staff != 0) parts.Add($"{UIConstants.STAFF_ICON} {transaction.staff}");
        // Without an array the comparison with null is false, so the loop doesn't run.
        for (var kind = 0; kind < transaction.developmentItems?.Length; kind++)
            if (transaction.developmentItems[kind] != 0) parts.Add($"{DevelopmentItem.DevIcon[kind]} {transaction.developmentItems[kind]}");
        amounts.Text = string.Join("   ", parts);
    }
}

/// <summary>Asks once more before something is paid, and counts it down in the wallet.</summary>
public class FinanceDialogBox : UIDialogBox
{
    public UITransactionEntry[] transactionEntries;
    /// <summary>
    /// Show adds to this list and Hide empties it, so transactions shown without a Hide in between
    /// are listed and summed together.
    /// </summary>
    private readonly List<Transaction> mTransactions = [];
    private Action? mConfirmAction;
    /// <summary>
    /// True from the press on Pay until the next Show. It stops a second press from paying twice
    /// and keeps the back button from closing the dialog while the wallet counts down.
    /// </summary>
    private bool _paid;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        showFinanceTopBar = true;
        dialog.Title(Texts.Confirm);
        dialog.Rows(rows => transactionEntries = rows.Many<UITransactionEntry>(3));
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.Cancel).Button()];
            continueButton = buttons.Main(Texts.Pay).Button();
        });
    });

    public void Show(Transaction transaction, Action? onConfirm)
    {
        mTransactions.Add(transaction);
        Open();
        (mConfirmAction, _paid) = (onConfirm, false);
        for (var i = 0; i < transactionEntries.Length; i++)
        {
            transactionEntries[i].SetActive(i < mTransactions.Count);
            if (i < mTransactions.Count) transactionEntries[i].Setup(mTransactions[i]);
        }
        // OnContinueButton switches both off, so each Show has to bring them back.
        continueButtonInteractable = backButtonInteractable = true;
    }

    public override void OnContinueButton()
    {
        if (_paid) return;
        _paid = true;
        continueButtonInteractable = backButtonInteractable = false;
        // A debit counts as negative and anything else as positive: a debit of 500 and a credit of
        // 200 give -300.
        int Sum(Func<Transaction, int> amount) => mTransactions.Sum(each => each.transactionType == Transaction.Type.Debit ? -amount(each) : amount(each));
        var money = Sum(each => each.money);
        UIManager.instance.dialogBoxManager.topBar.AnimateFinanceWidgets(money, Sum(each => each.tokens), Sum(each => each.tournamentTokens), Sum(each => each.instantResearchTokens),
            Sum(each => each.staff), () => OnPaid(money), true);
    }

    /// <summary>
    /// Hide clears mConfirmAction and the transactions, so the action is copied first and the sum
    /// comes in as a parameter. The action runs once the dialog is closed, and may show it again.
    /// </summary>
    private void OnPaid(int money)
    {
        var action = mConfirmAction;
        Hide();
        action?.Invoke();
        // Only a net loss counts as spending. Subtracting the negative sum raises the total: -300
        // adds 300.
        if (money < 0) Game.instance.playerRank.moneySpent -= money;
    }

    public override void OnBackButton()
    {
        if (!_paid) Hide();
    }

    public override void Hide()
    {
        base.Hide();
        mTransactions.Clear();
        mConfirmAction = null;
    }
}

/// <summary>A pack of one currency for another.</summary>
public class StoreScreenCurrencyItem : UIElement
{
    public PrizePicture picture;
    public Label value, title;
    public UIPurchaseButton purchaseButton;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(160, 208);
        ui.Node.Add<SurfaceLook>().Kind = Surface.Well;
        ui.Put("Picture", out picture).Along(96);
        ui.Text(out value, "", Cut.NameM, align: Align.Centre).Along(22, 104, 8, 8);
        ui.Text(out title, "", Cut.Small, Ink.Soft, Align.Centre).Along(18, 128, 8, 8);
        ui.Add(out purchaseButton).AlongFoot(44, 8, 8, 8);
        purchaseButton.showFinanceDialogBox = false;
    }

    /// <summary>
    /// The size is the place of the pack in the row, counted from 0. The picture gets one more, so
    /// the first pack has an amount of 1. A bundle without money is shown as tokens.
    /// </summary>
    public void Setup(StoreItem item, int size, Action buy)
    {
        var money = item.bundle?.MN is > 0;
        (picture.Icon, picture.Colour, picture.Amount) = (money ? "cash" : "token", CurrencyColours.Of(money ? CurrencyType.Money : CurrencyType.Tokens), size + 1);
        // The bundle counts money in thousands, so 250 reads as 250,000. The long factor keeps the
        // product from overflowing an int.
        value.Text = money ? $"{UIConstants.CASH_ICON} {(item.bundle!.MN ?? 0) * 1000L:N0}" : $"{UIConstants.TOKEN_ICON} {item.bundle?.PT}";
        title.Say(item.CVN_ID);
        purchaseButton.Setup(new() { title = "", money = item.moneyPrice, tokens = item.tokensPrice, transactionType = Transaction.Type.Debit }, buy, true);
    }
}

/// <summary>
/// How much there is of a currency, or is missing, and packs of it to buy. Whoever came here because something was too dear
/// goes on with that as soon as there is enough.
/// </summary>
public abstract class CurrencyDialog : UIDialogBox
{
    private const int Packs = 3;

    public Label title, info;
    public StoreScreenCurrencyItem[] packs;
    private Action? mThen;
    /// <summary>
    /// The balance to reach, not the amount lacking, so that Missing shrinks as packs are bought.
    /// With 300 in the wallet and 200 lacking it is 500; after a pack of 150, Missing is 50. Zero
    /// means that nothing is lacking.
    /// </summary>
    private int mWanted;

    protected abstract CurrencyType Currency { get; }
    protected abstract GameEnums.StoreSections Section { get; }
    protected int Missing => Math.Max(0, mWanted - Game.instance.financeManager.Get(Currency));

    protected void Layout(Ui ui, string sign, Ink ink) => ui.FormDialog(dialog =>
    {
        showFinanceTopBar = true;
        sortOrder = 40;
        dialog.Content.Row(head =>
        {
            head.Icon(sign, 40, ink);
            head.Title(out title).Grow();
        }, 16).Tall(44);
        dialog.Body(out info);
        dialog.Content.Row(row => packs = row.Many<StoreScreenCurrencyItem>(Packs), Theme.Space).Tall(208);
        dialog.Close(out var close);
        backButtons = [close];
    });

    /// <param name="missing">What is lacking for the wish; none when the player only looks.</param>
    /// <param name="then">The wish.</param>
    protected void Open(int missing, Action? then)
    {
        (mWanted, mThen) = (missing > 0 ? Game.instance.financeManager.Get(Currency) + missing : 0, then);
        var dialogs = UIManager.instance.dialogBoxManager;
        Open();
        Fill();
        if (Game.instance.raceQueueManager.isInQueue) dialogs.GetDialog<PurchasesDisabledDialogBox>()?.Show();
    }

    /// <summary>
    /// Runs on opening and again after a purchase that leaves the dialog open, so that the text
    /// follows the balance. Places without an offer are switched off.
    /// </summary>
    private void Fill()
    {
        Say(Missing > 0);
        var offers = Game.instance.storeManager.GetPacks(Section).Take(packs.Length).ToList();
        for (var i = 0; i < packs.Length; i++)
        {
            packs[i].SetActive(i < offers.Count);
            if (i >= offers.Count) continue;
            var offer = offers[i];
            packs[i].Setup(offer, i, () => Buy(offer));
        }
    }

    protected abstract void Say(bool missing);

    /// <summary>
    /// The waiting notice stays up while the purchase runs. The second callback only hides it, so
    /// the dialog stays open and keeps its wish.
    /// </summary>
    private void Buy(StoreItem offer)
    {
        var waiting = UIManager.instance.dialogBoxManager.GetDialog<TalkingToPlayfabDialogBox>();
        waiting?.Show();
        Game.instance.storeManager.PurchaseItem(offer, () =>
        {
            waiting?.Hide();
            AudioManager.instance.rewardingJingle.Play();
            // Without a wish, or with still too little for it, the dialog stays and shows the new
            // numbers. Otherwise the local wish keeps the action, since Hide sets mThen to null.
            if (mThen is not { } wish || Missing > 0)
            {
                Fill();
                return;
            }
            Hide();
            wish();
        }, () => waiting?.Hide());
    }

    public override void OnBackButton() => Hide();

    public override void Hide()
    {
        // A purchase that finishes after the player has closed the dialog finds no wish here, and
        // so doesn't start it.
        mThen = null;
        base.Hide();
    }
}

public class MoneyDialogBox : CurrencyDialog
{
    public enum Mode { Overview, InsufficientFunds }

    protected override CurrencyType Currency => CurrencyType.Money;
    protected override GameEnums.StoreSections Section => GameEnums.StoreSections.Money;

    protected override void Layout(Ui ui) => Layout(ui, "cash", Ink.Good);

    /// <summary>
    /// The number is what is lacking, not the full price, because Open adds it to the balance.
    /// Overview ignores it and passes 0.
    /// </summary>
    public void Show(Mode mode, int requiredMoney, Action? then = null) => Open(mode == Mode.InsufficientFunds ? requiredMoney : 0, then);

    protected override void Say(bool missing)
    {
        title.Say(missing ? Texts.MoneyShortTitle : Texts.Money);
        info.Say(missing ? Texts.MoneyMissing : Texts.MoneyInfo, 0, ChampionshipLooks.Money(missing ? Missing : Game.instance.financeManager.money));
    }
}

/// <summary>The same for tokens.</summary>
public class TokensDialogBox : CurrencyDialog
{
    protected override CurrencyType Currency => CurrencyType.Tokens;
    protected override GameEnums.StoreSections Section => GameEnums.StoreSections.Tokens;

    protected override void Layout(Ui ui) => Layout(ui, "token", Ink.Amber);

    public void Show(int requiredTokens = 0, Action? then = null) => Open(requiredTokens, then);

    protected override void Say(bool missing)
    {
        title.Say(missing ? Texts.TokensShortTitle : Texts.Tokens);
        info.Say(missing ? Texts.TokensMissing : Texts.TokensInfo, 0, $"{UIConstants.TOKEN_ICON} {(missing ? Missing : Game.instance.financeManager.tokens):N0}");
    }
}

/// <summary>Missing materials can be had for tokens.</summary>
public class DevItemsShortfallDialogBox : UIDialogBox
{
    public Label descriptionText, devItems;
    public UIMainPurchaseButton purchaseButton;
    private Action? mAction;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        dialog.Sign("cog", Ink.Bad);
        dialog.Title(Texts.NotEnoughTitle);
        dialog.Body(out descriptionText);
        dialog.Content.Heading(out devItems);
        dialog.Close(out var close);
        backButtons = [close];
        dialog.Content.Add(out purchaseButton);
    });

    /// <summary>
    /// Splits the cost into materials that the player has and a token price for the rest. The cost
    /// must have its array of materials; it is cloned so that the caller's counts stay unchanged.
    /// </summary>
    public void Show(Transaction cost, Action? action)
    {
        Open();
        mAction = action;
        var (needed, price, missing) = ((int[])cost.developmentItems!.Clone(), 0f, new List<string>());
        for (var kind = 0; kind < needed.Length; kind++)
        {
            var lacking = needed[kind] - Game.instance.userDataManager.GetAmountOfDevelopmentItem(kind);
            if (lacking <= 0) continue;
            // What remains is exactly what the player owns: 5 needed with 2 owned lacks 3 and
            // leaves 2.
            needed[kind] -= lacking;
            price += Game.instance.titleDataManager.GetDevelopmentItemTokenCost(kind) * lacking;
            missing.Add($"{DevelopmentItem.DevIcon[kind]} {lacking}");
        }
        devItems.Text = string.Join("   ", missing);
        // The sum is rounded once, not each kind, and halves go to the even number: 3 lacking at
        // 0.5 make 1.5 and cost 2, while 5 make 2.5 and also cost 2.
        var tokens = (int)MathF.Round(price, MidpointRounding.ToEven);
        descriptionText.Say(Texts.BuyMissingMaterials, tokens);
        var whole = new Transaction(cost, false) { developmentItems = needed };
        // Added rather than set, so that tokens already in the cost are charged as well.
        whole.tokens += tokens;
        purchaseButton.Setup(whole, OnPurchase, true);
    }

    private void OnPurchase()
    {
        var action = mAction;
        Hide();
        action?.Invoke();
    }

    protected override void OnDeactivate() => mAction = null;
    public override void OnBackButton() => Hide();
}

/// <summary>All nine materials with what the player has of each.</summary>
public class PartMaterialsDialogBox : UIDialogBox
{
    public Label[] devItems;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        dialog.Title(Texts.Materials);
        devItems = new Label[9];
        dialog.Content.Grid(grid =>
        {
            for (var i = 0; i < devItems.Length; i++)
            {
                // The lambda needs its own copy, because the loop shares one i between its rounds
                // and a cell built later would see a changed index.
                var at = i;
                grid.Row(cell => cell.Heading(out devItems[at]), 0, Align.Centre).On(Surface.Well);
            }
        }, 160, 64, 3, 12, true).Tall(216);
        dialog.Buttons(buttons => backButtons = [buttons.Second(Texts.Ok).Button()]);
    });

    /// <summary>
    /// The counts are read at each Show and not again while the dialog is open. The place of a
    /// label is also the kind of material, so DevIcon needs an entry for each label.
    /// </summary>
    public void Show()
    {
        Open();
        for (var kind = 0; kind < devItems.Length; kind++)
            devItems[kind].Text = $"{DevelopmentItem.DevIcon[kind]} {Game.instance.userDataManager.GetAmountOfDevelopmentItem(kind)}";
    }

    public override void OnBackButton() => Hide();
}

/// <summary>Nothing is sold to somebody who waits for a race.</summary>
public class PurchasesDisabledDialogBox : UIDialogBox
{
    protected override void Layout(Ui ui) => ui.Notice(dialog =>
    {
        // Higher than the 40 of CurrencyDialog, which shows this notice after it has opened
        // itself.
        sortOrder = 45;
        dialog.Sign("lock", Ink.Bad);
        dialog.Title(Texts.PurchasesWaitTitle);
        dialog.Body(Texts.PurchasesWait);
        dialog.Buttons(buttons => backButtons = [buttons.Second(Texts.Ok).Button()]);
    });

    public void Show() => Open();
    public override void OnBackButton() => Hide();
}
