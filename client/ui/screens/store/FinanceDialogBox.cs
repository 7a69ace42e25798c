/*
 * Asks for confirmation of a transaction and runs the caller's action once the payment animation
 * has ended. Show calculates signed totals, fills the row with the price and the row with the
 * remaining balance, and picks the columns that both need. While the dialog waits, OnFrame keeps
 * the price up to date; after OnContinueButton it watches the animations instead and then calls
 * OnPaid. A value in mPaymentAnimations means that a payment is running, which blocks a second
 * confirmation and the back button. TransactionColumns keeps the headers and the rows in line.
 */
using Career;

/// <summary>
/// The column widths in the dialog that asks the player to confirm
/// a payment, and the format of the amounts in these columns.
/// </summary>
public static class TransactionColumns
{
    public const float Money = 128, WideColumnWidth = 104, NarrowColumnWidth = 58;
    public const int MaterialTypeCount = (int)DevelopmentItem.Type.Count;

    /// <summary>
    /// Writes the amount without its sign, since only isIncome decides whether a plus appears: an
    /// income of 1500 tokens reads "+1,500" after the icon in English number format, and a cost
    /// reads "1,500". An amount of zero hides the label but not its column, so the columns stay
    /// aligned. A null label is skipped.
    /// </summary>
    public static void ShowAmount(Label? label, int amount, string icon, bool isIncome, bool money = false)
    {
        if (label == null) return;
        label.SetActive(amount != 0);
        amount = Math.Abs(amount);
        var sign = isIncome ? "+" : "";
        var amountText = money ? GameUtility.Money(amount)
            : icon == UIConstants.TOURNAMENT_TOKEN_ICON ? UIPurchaseButton.Short(amount)
            : $"{amount:N0}";
        label.Text = $"{icon} {sign}{amountText}";
    }
}

/// <summary>
/// One row in the dialog that asks the player to confirm a
/// payment: a price or a balance, with a column for each currency.
/// </summary>
public class UITransactionEntry : UIElement
{
    public Label title, money, tokens, staff, tournamentTokens, eventCurrency;
    public Label[] developmentItems;
    public Node moneyObject, tokensObject, staffObject, tournamentTokensObject, eventCurrencyObject;
    public Node[] developmentItemsObjects;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 52;
        ui.Row(row =>
        {
            row.TextLine(out title, "", TextColour.Bone).Grow().ShrinkToFit(12);
            moneyObject = LayoutColumn(row, out money, TransactionColumns.Money);
            tokensObject = LayoutColumn(row, out tokens);
            tournamentTokensObject = LayoutColumn(row, out tournamentTokens);
            eventCurrencyObject = LayoutColumn(row, out eventCurrency);
            staffObject = LayoutColumn(row, out staff);
            developmentItems = new Label[TransactionColumns.MaterialTypeCount];
            developmentItemsObjects = new Node[TransactionColumns.MaterialTypeCount];
            for (var i = 0; i < developmentItems.Length; i++)
                developmentItemsObjects[i] =
                    LayoutColumn(row, out developmentItems[i], TransactionColumns.NarrowColumnWidth);
        }, 8).Fill();
    }

    /// <summary>
    /// Returns the node of the whole column apart from its label. Setup can thus blank a single
    /// amount, while ShowCustomTransaction removes the column and its space.
    /// </summary>
    internal static Node LayoutColumn(UIBuilder row, out Label label, float width = TransactionColumns.WideColumnWidth)
    {
        row.Box(static cell => cell.Value(out _).Fill()).Size(width, 40).GetLabel(out label).GetNode(out var column);
        return column;
    }

    /// <summary>
    /// Fills in the amounts only. Which columns are visible is decided afterwards by one of the
    /// three methods below.
    /// </summary>
    public void Setup(Transaction transaction)
    {
        var isIncome = transaction.transactionType == Transaction.Type.Credit;
        title.SetLocalisedText(transaction.itemName.Length > 0 ? transaction.itemName : transaction.title);
        TransactionColumns.ShowAmount(money, transaction.money, UIConstants.CASH_ICON, isIncome, true);
        TransactionColumns.ShowAmount(tokens, transaction.tokens, UIConstants.TOKEN_ICON, isIncome);
        TransactionColumns.ShowAmount(staff, transaction.staff, UIConstants.STAFF_ICON, isIncome);
        TransactionColumns.ShowAmount(eventCurrency, transaction.eventCurrency, UIConstants.EVENT_CURRENCY_ICON,
            isIncome);
        TransactionColumns.ShowAmount(tournamentTokens, transaction.tournamentTokens, UIConstants.TOURNAMENT_TOKEN_ICON,
            isIncome);
        // Amounts move to the left past the kinds that aren't needed: 0, 3, 0, 2 puts 3 in the
        // first label and 2 in the second. ShowCostColumnsFor packs the header icons in the same
        // order, so both must change together.
        var next = 0;
        foreach (var count in transaction.developmentItems ?? [])
            if (count > 0)
                developmentItems[next++].Text = $"{(isIncome ? "+" : "")}{count}";
    }

    /// <summary>
    /// These columns appear even if their amount is zero; ShowAmount then leaves the cell empty.
    /// </summary>
    public void ShowStandardTransaction() => ShowCustomTransaction(true, true, true, false, []);
    public void ShowTournamentTransaction() => ShowCustomTransaction(false, false, false, true, []);

    public void ShowCustomTransaction(bool showMoney, bool showTokens, bool showStaff, bool showTournamentTokens,
        int[] materialAmountsByKind)
    {
        moneyObject.SetActive(showMoney);
        tokensObject.SetActive(showTokens);
        staffObject.SetActive(showStaff);
        tournamentTokensObject.SetActive(showTournamentTokens);
        // Counts kinds, not pieces, and compares with zero because the totals of a cost are
        // negative. Totals of 0, -3, 0, -2 give two visible columns.
        var materialKindCount = materialAmountsByKind.Count(total => total != 0);
        for (var i = 0; i < developmentItemsObjects.Length; i++)
            developmentItemsObjects[i].SetActive(i < materialKindCount);
    }
}

/// <summary>
/// Asks the player to confirm a price, shows how his balance falls by this price, and then completes the purchase.
/// </summary>
public class FinanceDialogBox : UIDialogBox
{
    public UITransactionEntry transactionEntry, remainingBalanceEntry;
    public Node moneyHeader,
        tokensHeader,
        tournamentTokensHeader,
        instantResearchTokensHeader,
        staffHeader,
        eventCurrencyHeader;
    public Node[] developmentItemsHeaders;
    public Label[] developmentItemTitles;

    /// <summary>
    /// <c>MinWidth</c> is the minimum width of the dialog. <c>NameWidth</c> is
    /// the width of the texts at the left that say what each row contains.
    /// </summary>
    private const float MinWidth = 560, NameWidth = 210;

    /// <summary>
    /// Totals carry a sign: negative for what the player pays, positive for what he receives.
    /// CalculateTotals sets them, and the columns, the remaining balance and the animations all
    /// depend on this sign.
    /// </summary>
    private readonly int[] mDevItemsTotal = new int[TransactionColumns.MaterialTypeCount];
    private int mMoneyTotal,
        mTokensTotal,
        mTournamentTokensTotal,
        mInstantResearchTokensTotal,
        mStaffTotal,
        mEventCurrencyTotal;
    /// <summary>
    /// Null as long as no payment is running. OnFrame, OnContinueButton and OnBackButton use this
    /// as their only test.
    /// </summary>
    private WalletAmountAnimation[]? mPaymentAnimations;
    private Node mPanel = null!;
    private Action? mConfirmAction;
    /// <summary>
    /// Null if the transaction has a fixed price, in which case OnFrame leaves the price alone.
    /// </summary>
    private Func<Transaction>? mGetCurrentPrice;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        showFinanceTopBar = true;
        updateFinanceTopBar = false;
        closesWithPage = true;
        mPanel = dialog.Panel.Node;
        dialog.Title(Texts.Confirm);
        dialog.Content.Row(headers =>
        {
            headers.Space();
            moneyHeader = Head(headers, Texts.Money, TransactionColumns.Money);
            tokensHeader = Head(headers, Texts.Tokens);
            tournamentTokensHeader = Head(headers, Texts.Tournament);
            instantResearchTokensHeader = Head(headers, Texts.InstantResearch);
            eventCurrencyHeader = Head(headers, Texts.Stars);
            staffHeader = Head(headers, Texts.Staff);
            developmentItemsHeaders = new Node[TransactionColumns.MaterialTypeCount];
            developmentItemTitles = new Label[TransactionColumns.MaterialTypeCount];
            for (var i = 0; i < developmentItemTitles.Length; i++)
                headers.Value(out developmentItemTitles[i]).Width(TransactionColumns.NarrowColumnWidth)
                    .GetNode(out developmentItemsHeaders[i]);
        }, 8).Height(22);
        dialog.RowsWithoutGaps(rows =>
        {
            rows.Add(out transactionEntry);
            rows.Line();
            rows.Add(out remainingBalanceEntry).Height(44);
            remainingBalanceEntry.title.SetLocalisedText(Texts.LeftAfterwards);
            remainingBalanceEntry.title.Color = Theme.SoftTextColour;
        });
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.Cancel).GetFirstButton()];
            continueButton = buttons.MainButton(Texts.Pay).Grow().GetFirstButton();
        });
    });

    private static Node Head(UIBuilder headers, string text, float width = TransactionColumns.WideColumnWidth)
    {
        headers.Small(out var label, text, TextColour.Faint).Width(width).GetNode(out var head);
        label.Horizontal = Align.End;
        return head;
    }

    /// <summary>
    /// Asks the player to confirm a transaction. If the dialog is still open for another
    /// transaction, that one is cancelled, so that the player can't pay for both with one answer.
    /// </summary>
    public void Show(Transaction transaction, Action? onConfirm)
    {
        // Must run before the new action is stored, while the fields still belong to the previous
        // payment.
        CancelPaymentInProgress();
        mConfirmAction = onConfirm;
        ShowPrice(transaction);
        Open();
        // The previous payment disabled both buttons in OnContinueButton, so they have to be
        // enabled again here.
        continueButtonInteractable = backButtonInteractable = true;
        // During a tutorial the player gets no back button.
        backButtonActive = Game.instance.tutorialManager.currentTutorial == null;

        // Lets the player pay with the Enter key. The Escape key cancels.
        Input.FocusedControl = continueButton;
    }

    /// <summary>
    /// The totals come first, because the columns and the remaining balance are derived from them.
    /// It also runs for each recalculated price, so it must not touch the action or the buttons.
    /// </summary>
    private void ShowPrice(Transaction transaction)
    {
        mGetCurrentPrice = transaction.recalculateTransaction;
        CalculateTotals(transaction);
        transactionEntry.Setup(transaction);
        ShowCostColumnsFor(transaction);
        ShowRemainingBalance();
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        // During the animation the price is frozen, so that the player pays the amount he
        // confirmed. Before that it is recalculated every 30 frames, about twice a second at 60
        // frames per second.
        if (mPaymentAnimations != null)
        {
            if (Array.TrueForAll(mPaymentAnimations, static count => count.IsFinished)) OnPaid();
        }
        else if (Clock.FrameNumber % 30 == 0 && mGetCurrentPrice != null) ShowPrice(mGetCurrentPrice());
    }

    private void CalculateTotals(Transaction transaction)
    {
        // A debit of 500 becomes -500; any other type stays positive.
        var factor = transaction.transactionType == Transaction.Type.Debit ? -1 : 1;
        mMoneyTotal = factor * transaction.money;
        mTokensTotal = factor * transaction.tokens;
        mTournamentTokensTotal = factor * transaction.tournamentTokens;
        mInstantResearchTokensTotal = factor * transaction.instantResearchTokens;
        mStaffTotal = factor * transaction.staff;
        mEventCurrencyTotal = factor * transaction.eventCurrency;
        // A missing or short array counts as zero for the remaining kinds, so no amount from an
        // earlier transaction survives.
        for (var kind = 0; kind < mDevItemsTotal.Length; kind++)
            mDevItemsTotal[kind] = factor * (transaction.developmentItems?.ElementAtOrDefault(kind) ?? 0);
    }

    /// <summary>
    /// Shows only the columns that the transaction needs. They differ for
    /// payments with materials, payments in tournament tokens, and all others.
    /// </summary>
    private void ShowCostColumnsFor(Transaction transaction)
    {
        var materials = transaction.HasDevItems();
        var tournament = mTournamentTokensTotal != 0;

        // Both rows get the same columns, otherwise the balance wouldn't stand below the price it
        // belongs to.
        foreach (var entry in new[] { transactionEntry, remainingBalanceEntry })
        {
            if (materials)
                entry.ShowCustomTransaction(mMoneyTotal != 0, mTokensTotal != 0, mStaffTotal != 0, tournament,
                    mDevItemsTotal);
            else if (tournament)
                entry.ShowTournamentTransaction();
            else
                entry.ShowStandardTransaction();
            // Set separately, because none of the three methods above changes this column.
            entry.eventCurrencyObject.SetActive(mEventCurrencyTotal != 0);
        }
        // The headers repeat the rules that the rows follow: with materials a column needs an
        // amount, while without them money, tokens and staff appear together unless the price is
        // in tournament tokens.
        moneyHeader.SetActive(materials ? mMoneyTotal != 0 : !tournament);
        tokensHeader.SetActive(materials ? mTokensTotal != 0 : !tournament);
        staffHeader.SetActive(materials ? mStaffTotal != 0 : !tournament);
        tournamentTokensHeader.SetActive(tournament);
        instantResearchTokensHeader.SetActive(materials && mInstantResearchTokensTotal != 0);
        eventCurrencyHeader.SetActive(mEventCurrencyTotal != 0);
        var next = 0;
        // Without materials the loop doesn't run and next stays 0, which hides all the material
        // headers and adds nothing to the width.
        for (var kind = 0; materials && kind < mDevItemsTotal.Length; kind++)
            if (mDevItemsTotal[kind] != 0)
                developmentItemTitles[next++].Text = DevelopmentItem.DevIcon[kind];
        for (var i = 0; i < developmentItemsHeaders.Length; i++) developmentItemsHeaders[i].SetActive(i < next);

        // The dialog grows with its columns, because research for an engine can cost all nine materials.
        var wideColumnCount = new[]
            {
                moneyHeader, tokensHeader, tournamentTokensHeader, instantResearchTokensHeader, eventCurrencyHeader,
                staffHeader
            }
            .Count(head => head.IsSelfActive);
        // Each column counts with a gap of 8. Three wide columns need 210 + 3 * 112 = 546, so the
        // minimum of 560 applies; two materials more make it 546 + 2 * 66 = 678.
        mPanel.Rect.Width = Math.Max(MinWidth,
            NameWidth + wideColumnCount * (TransactionColumns.WideColumnWidth + 8)
            + next * (TransactionColumns.NarrowColumnWidth + 8));
    }

    private void ShowRemainingBalance()
    {
        var finances = Game.instance.financeManager;
        // A price without money or tokens, such as one in tournament tokens alone, has no line for
        // what is left.
        remainingBalanceEntry.SetActive(mMoneyTotal < 0 || mTokensTotal < 0);
        // The total is negative, so adding it subtracts the price: 1000 with a total of -300
        // leaves 700.
        remainingBalanceEntry.money.Text = mMoneyTotal < 0 ? GameUtility.Cash(finances.money + mMoneyTotal) : "";
        remainingBalanceEntry.tokens.Text =
            mTokensTotal < 0 ? $"{UIConstants.TOKEN_ICON} {finances.tokens + mTokensTotal:N0}" : "";
    }

    public override void OnContinueButton()
    {
        // A second press during the animation would start the payment again.
        if (mPaymentAnimations != null) return;
        continueButtonInteractable = backButtonInteractable = false;
        // Pay gets the cost as a positive number, hence the minus signs. Busy staff gets the
        // opposite amount: with a staff total of -2, the available staff pays 2 and the busy staff
        // pays -2, so the people move from one count to the other.
        mPaymentAnimations =
        [
            DisplayedBalance.OfCurrency(CurrencyType.Money).Pay(-mMoneyTotal),
            DisplayedBalance.OfCurrency(CurrencyType.Tokens).Pay(-mTokensTotal),
            DisplayedBalance.OfCurrency(CurrencyType.TournamentTokens).Pay(-mTournamentTokensTotal),
            DisplayedBalance.OfCurrency(CurrencyType.InstantResearchTokens).Pay(-mInstantResearchTokensTotal),
            DisplayedBalance.OfCurrency(CurrencyType.Staff).Pay(-mStaffTotal),
            DisplayedBalance.BusyStaff.Pay(mStaffTotal),
        ];
    }

    private void OnPaid()
    {
        // Copied before anything else, because Hide clears the action, and the action itself may
        // open this dialog again and overwrite the total.
        var (action, money) = (mConfirmAction, mMoneyTotal);
        // Cleared before Hide, so that OnDeactivate doesn't treat the completed payment as a
        // cancelled one.
        mPaymentAnimations = null;
        Hide();
        action?.Invoke();
        // The total is negative, so subtracting it raises the sum spent: -500 adds 500. Income and
        // payments without an action don't count.
        if (action != null && money < 0) Game.instance.playerRank.moneySpent -= money;
    }

    public override void OnBackButton()
    {
        // Once the payment is running, the player can't go back.
        if (mPaymentAnimations == null) Hide();
    }

    public override void Hide()
    {
        base.Hide();
        // A closed dialog must not keep the action, or a later payment could run it.
        mConfirmAction = null;
    }

    /// <summary>
    /// Cancels the payment if the dialog closes before the animation of the
    /// price has ended, for example because the player's race begins.
    /// </summary>
    protected override void OnDeactivate() => CancelPaymentInProgress();

    private void CancelPaymentInProgress()
    {
        // Ends the running animations so that the displayed balances don't stay halfway. With the
        // field null, OnFrame no longer reaches OnPaid, and the caller's action isn't run.
        if (mPaymentAnimations != null) DisplayedBalance.FinishAllAmountAnimations();
        mPaymentAnimations = null;
    }

    public bool IsAnythingAnimating() => false;
}
