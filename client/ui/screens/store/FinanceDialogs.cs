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
        var parts = transaction.Amounts().Select(amount => gain ? amount.Text.Insert(amount.Text.LastIndexOf(' ') + 1, "+") : amount.Text).ToList();
        if (transaction.staff != 0) parts.Add($"{UIConstants.STAFF_ICON} {transaction.staff}");
        for (var kind = 0; kind < transaction.developmentItems?.Length; kind++)
            if (transaction.developmentItems[kind] != 0) parts.Add($"{DevelopmentItem.DevIcon[kind]} {transaction.developmentItems[kind]}");
        amounts.Text = string.Join("   ", parts);
    }
}

/// <summary>Asks once more before something is paid, and counts it down in the wallet.</summary>
public class FinanceDialogBox : UIDialogBox
{
    public UITransactionEntry[] transactionEntries;
    private readonly List<Transaction> mTransactions = [];
    private Action? mConfirmAction;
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
        continueButtonInteractable = backButtonInteractable = true;
    }

    public override void OnContinueButton()
    {
        if (_paid) return;
        _paid = true;
        continueButtonInteractable = backButtonInteractable = false;
        int Sum(Func<Transaction, int> amount) => mTransactions.Sum(each => each.transactionType == Transaction.Type.Debit ? -amount(each) : amount(each));
        var money = Sum(each => each.money);
        UIManager.instance.dialogBoxManager.topBar.AnimateFinanceWidgets(money, Sum(each => each.tokens), Sum(each => each.tournamentTokens), Sum(each => each.instantResearchTokens),
            Sum(each => each.staff), () => OnPaid(money), true);
    }

    private void OnPaid(int money)
    {
        var action = mConfirmAction;
        Hide();
        action?.Invoke();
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

/// <summary>How much money there is, or is missing, and where it comes from.</summary>
public class MoneyDialogBox : UIDialogBox
{
    public enum Mode { Overview, InsufficientFunds }

    public Label title, info;

    protected override void Layout(Ui ui) => ui.Notice(dialog =>
    {
        sortOrder = 40;
        dialog.Sign("cash", Ink.Good);
        dialog.Title(out title);
        dialog.Body(out info);
        dialog.Buttons(buttons => backButtons = [buttons.Second(Texts.Ok).Button()]);
    });

    public void Show(Mode mode, int requiredMoney)
    {
        Open();
        var missing = mode == Mode.InsufficientFunds;
        title.Say(missing ? Texts.MoneyShortTitle : Texts.Money);
        info.Say(missing ? Texts.MoneyMissing : Texts.MoneyInfo, 0, ChampionshipLooks.Money(missing ? requiredMoney : Game.instance.financeManager.money));
    }

    public override void OnBackButton() => Hide();
}

/// <summary>The same for tokens.</summary>
public class TokensDialogBox : UIDialogBox
{
    public Label title, info;

    protected override void Layout(Ui ui) => ui.Notice(dialog =>
    {
        sortOrder = 40;
        dialog.Sign("token", Ink.Amber);
        dialog.Title(out title, Texts.Tokens);
        dialog.Body(out info);
        dialog.Buttons(buttons => backButtons = [buttons.Second(Texts.Ok).Button()]);
    });

    public void Show()
    {
        Open();
        info.Say(Texts.TokensInfo, 0, $"{UIConstants.TOKEN_ICON} {Game.instance.financeManager.tokens:N0}");
    }

    public override void OnBackButton() => Hide();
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

    public void Show(Transaction cost, Action? action)
    {
        Open();
        mAction = action;
        var (needed, price, missing) = ((int[])cost.developmentItems!.Clone(), 0f, new List<string>());
        for (var kind = 0; kind < needed.Length; kind++)
        {
            var lacking = needed[kind] - Game.instance.userDataManager.GetAmountOfDevelopmentItem(kind);
            if (lacking <= 0) continue;
            needed[kind] -= lacking;
            price += Game.instance.titleDataManager.GetDevelopmentItemTokenCost(kind) * lacking;
            missing.Add($"{DevelopmentItem.DevIcon[kind]} {lacking}");
        }
        devItems.Text = string.Join("   ", missing);
        var tokens = (int)MathF.Round(price, MidpointRounding.ToEven);
        descriptionText.Say(Texts.BuyMissingMaterials, tokens);
        var whole = new Transaction(cost, false) { developmentItems = needed };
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
                var at = i;
                grid.Row(cell => cell.Heading(out devItems[at]), 0, Align.Centre).On(Surface.Well);
            }
        }, 160, 64, 3, 12, true).Tall(216);
        dialog.Buttons(buttons => backButtons = [buttons.Second(Texts.Ok).Button()]);
    });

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
        sortOrder = 45;
        dialog.Sign("lock", Ink.Bad);
        dialog.Title(Texts.PurchasesWaitTitle);
        dialog.Body(Texts.PurchasesWait);
        dialog.Buttons(buttons => backButtons = [buttons.Second(Texts.Ok).Button()]);
    });

    public void Show() => Open();
    public override void OnBackButton() => Hide();
}
