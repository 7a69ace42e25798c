using Career;

/// <summary>The columns in the list of what is about to be paid, and how amounts are written in them.</summary>
public static class TransactionColumns
{
    public const float Money = 128, Wide = 104, Narrow = 58;
    public const int Kinds = (int)DevelopmentItem.Type.Count;

    public static void Write(Label? label, int amount, string icon, bool credit, bool money = false)
    {
        if (label == null) return;
        label.SetActive(amount != 0);
        amount = Math.Abs(amount);
        label.Text = $"{icon} {(credit ? "+" : "")}{(money ? GameUtility.Money(amount) : icon == UIConstants.TOURNAMENT_TOKEN_ICON ? UIPurchaseButton.Short(amount) : $"{amount:N0}")}";
    }
}

/// <summary>One price or gain in the list of what is about to be paid, each currency in its column.</summary>
public class UITransactionEntry : UIElement
{
    public Label title, money, tokens, staff, tournamentTokens, eventCurrency;
    public Label[] developmentItems;
    public Node moneyObject, tokensObject, staffObject, tournamentTokensObject, eventCurrencyObject;
    public Node[] developmentItemsObjects;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 52;
        ui.Row(row =>
        {
            row.TextLine(out title, "", TextColour.Bone).Grow().ShrinkToFit(12);
            moneyObject = Column(row, out money, TransactionColumns.Money);
            tokensObject = Column(row, out tokens);
            tournamentTokensObject = Column(row, out tournamentTokens);
            eventCurrencyObject = Column(row, out eventCurrency);
            staffObject = Column(row, out staff);
            (developmentItems, developmentItemsObjects) = (new Label[TransactionColumns.Kinds], new Node[TransactionColumns.Kinds]);
            for (var i = 0; i < developmentItems.Length; i++) developmentItemsObjects[i] = Column(row, out developmentItems[i], TransactionColumns.Narrow);
        }, 8).Fill();
    }

    internal static Node Column(Ui row, out Label label, float width = TransactionColumns.Wide)
    {
        row.Box(static cell => cell.Value(out _).Fill()).Size(width, 40).Label(out label).As(out var column);
        return column;
    }

    public void Setup(Transaction transaction)
    {
        var credit = transaction.transactionType == Transaction.Type.Credit;
        title.SetLocalisedText(transaction.itemName.Length > 0 ? transaction.itemName : transaction.title);
        TransactionColumns.Write(money, transaction.money, UIConstants.CASH_ICON, credit, true);
        TransactionColumns.Write(tokens, transaction.tokens, UIConstants.TOKEN_ICON, credit);
        TransactionColumns.Write(staff, transaction.staff, UIConstants.STAFF_ICON, credit);
        TransactionColumns.Write(eventCurrency, transaction.eventCurrency, UIConstants.EVENT_CURRENCY_ICON, credit);
        TransactionColumns.Write(tournamentTokens, transaction.tournamentTokens, UIConstants.TOURNAMENT_TOKEN_ICON, credit);
        var next = 0;
        foreach (var count in transaction.developmentItems ?? [])
            if (count > 0) developmentItems[next++].Text = $"{(credit ? "+" : "")}{count}";
    }

    public void ShowStandardTransaction() => ShowCustomTransaction(true, true, true, false, []);
    public void ShowTournamentTransaction() => ShowCustomTransaction(false, false, false, true, []);

    public void ShowCustomTransaction(bool showMoney, bool showTokens, bool showStaff, bool showTournamentTokens, int[] developmentItemTotals)
    {
        moneyObject.SetActive(showMoney);
        tokensObject.SetActive(showTokens);
        staffObject.SetActive(showStaff);
        tournamentTokensObject.SetActive(showTournamentTokens);
        var kinds = developmentItemTotals.Count(total => total != 0);
        for (var i = 0; i < developmentItemsObjects.Length; i++) developmentItemsObjects[i].SetActive(i < kinds);
    }
}

/// <summary>Asks the player to confirm a price, and then counts it down in the wallet.</summary>
public class FinanceDialogBox : UIDialogBox
{
    public UITransactionEntry transactionEntry, leftAfterwards;
    public Node moneyHeader, tokensHeader, tournamentTokensHeader, instantResearchTokensHeader, staffHeader, eventCurrencyHeader;
    public Node[] developmentItemsHeaders;
    public Label[] developmentItemTitles;

    /// <summary>The minimum width of the dialog, and the width of the names before the columns.</summary>
    private const float UsualWidth = 560, WhatWidth = 210;

    private readonly int[] mDevItemsTotal = new int[TransactionColumns.Kinds];
    private int mMoneyTotal, mTokensTotal, mTournamentTokensTotal, mInstantResearchTokensTotal, mStaffTotal, mEventCurrencyTotal;
    private WalletCount[]? mPaying;
    private Node mBox = null!;
    private Action? mConfirmAction;
    private Func<Transaction>? mByNow;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        (showFinanceTopBar, updateFinanceTopBar, closesWithPage) = (true, false, true);
        mBox = dialog.Panel.Node;
        dialog.Title(Texts.Confirm);
        dialog.Content.Row(heads =>
        {
            heads.Space();
            moneyHeader = Head(heads, Texts.Money, TransactionColumns.Money);
            tokensHeader = Head(heads, Texts.Tokens);
            tournamentTokensHeader = Head(heads, Texts.Tournament);
            instantResearchTokensHeader = Head(heads, Texts.InstantResearch);
            eventCurrencyHeader = Head(heads, Texts.Stars);
            staffHeader = Head(heads, Texts.Staff);
            (developmentItemsHeaders, developmentItemTitles) = (new Node[TransactionColumns.Kinds], new Label[TransactionColumns.Kinds]);
            for (var i = 0; i < developmentItemTitles.Length; i++)
                heads.Value(out developmentItemTitles[i]).Wide(TransactionColumns.Narrow).As(out developmentItemsHeaders[i]);
        }, 8).Tall(22);
        dialog.Rows(rows =>
        {
            rows.Add(out transactionEntry);
            rows.Line();
            rows.Add(out leftAfterwards).Tall(44);
            leftAfterwards.title.SetLocalisedText(Texts.LeftAfterwards);
            leftAfterwards.title.Color = Theme.Bone2;
        });
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.Cancel).Button()];
            continueButton = buttons.Main(Texts.Pay).Grow().Button();
        });
    });

    private static Node Head(Ui heads, string text, float width = TransactionColumns.Wide)
    {
        heads.Small(out var label, text, TextColour.Faint).Wide(width).As(out var head);
        label.Horizontal = Align.End;
        return head;
    }

    /// <summary>
    /// Asks the player to confirm a transaction. If the dialog is still open for another
    /// transaction, that one is cancelled, so that the player can't pay for both with one answer.
    /// </summary>
    public void Show(Transaction transaction, Action? onConfirm)
    {
        StopPaying();
        mConfirmAction = onConfirm;
        ShowPrice(transaction);
        Open();
        continueButtonInteractable = backButtonInteractable = true;
        backButtonActive = Game.instance.tutorialManager.currentTutorial == null;

        // Lets the player pay with the Enter key. The Escape key cancels.
        Input.Focus = continueButton;
    }

    private void ShowPrice(Transaction transaction)
    {
        mByNow = transaction.byNow;
        AddUp(transaction);
        transactionEntry.Setup(transaction);
        ShowColumns(transaction);
        ShowWhatIsLeft();
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        if (mPaying != null)
        {
            if (Array.TrueForAll(mPaying, static count => count.IsOver)) OnPaid();
        }
        else if (Clock.Frame % 30 == 0 && mByNow != null) ShowPrice(mByNow());
    }

    private void AddUp(Transaction transaction)
    {
        var sign = transaction.transactionType == Transaction.Type.Debit ? -1 : 1;
        (mMoneyTotal, mTokensTotal, mTournamentTokensTotal) = (sign * transaction.money, sign * transaction.tokens, sign * transaction.tournamentTokens);
        (mInstantResearchTokensTotal, mStaffTotal, mEventCurrencyTotal) = (sign * transaction.instantResearchTokens, sign * transaction.staff, sign * transaction.eventCurrency);
        for (var kind = 0; kind < mDevItemsTotal.Length; kind++) mDevItemsTotal[kind] = sign * (transaction.developmentItems?.ElementAtOrDefault(kind) ?? 0);
    }

    /// <summary>Transactions with materials, those in tournament tokens and all others have different columns.</summary>
    private void ShowColumns(Transaction transaction)
    {
        var (materials, tournament) = (transaction.HasDevItems(), mTournamentTokensTotal != 0);

        foreach (var entry in new[] { transactionEntry, leftAfterwards })
        {
            if (materials) entry.ShowCustomTransaction(mMoneyTotal != 0, mTokensTotal != 0, mStaffTotal != 0, tournament, mDevItemsTotal);
            else if (tournament) entry.ShowTournamentTransaction();
            else entry.ShowStandardTransaction();
            entry.eventCurrencyObject.SetActive(mEventCurrencyTotal != 0);
        }
        moneyHeader.SetActive(materials ? mMoneyTotal != 0 : !tournament);
        tokensHeader.SetActive(materials ? mTokensTotal != 0 : !tournament);
        staffHeader.SetActive(materials ? mStaffTotal != 0 : !tournament);
        tournamentTokensHeader.SetActive(tournament);
        instantResearchTokensHeader.SetActive(materials && mInstantResearchTokensTotal != 0);
        eventCurrencyHeader.SetActive(mEventCurrencyTotal != 0);
        var next = 0;
        for (var kind = 0; materials && kind < mDevItemsTotal.Length; kind++)
            if (mDevItemsTotal[kind] != 0) developmentItemTitles[next++].Text = DevelopmentItem.DevIcon[kind];
        for (var i = 0; i < developmentItemsHeaders.Length; i++) developmentItemsHeaders[i].SetActive(i < next);

        // The dialog grows with its columns, because research for an engine can cost all nine materials.
        var wide = new[] { moneyHeader, tokensHeader, tournamentTokensHeader, instantResearchTokensHeader, eventCurrencyHeader, staffHeader }.Count(head => head.ActiveSelf);
        mBox.Rect.Width = Math.Max(UsualWidth, WhatWidth + wide * (TransactionColumns.Wide + 8) + next * (TransactionColumns.Narrow + 8));
    }

    private void ShowWhatIsLeft()
    {
        var wallet = Game.instance.financeManager;
        leftAfterwards.SetActive(mMoneyTotal < 0 || mTokensTotal < 0);
        leftAfterwards.money.Text = mMoneyTotal < 0 ? GameUtility.Cash(wallet.money + mMoneyTotal) : "";
        leftAfterwards.tokens.Text = mTokensTotal < 0 ? $"{UIConstants.TOKEN_ICON} {wallet.tokens + mTokensTotal:N0}" : "";
    }

    public override void OnContinueButton()
    {
        if (mPaying != null) return;
        continueButtonInteractable = backButtonInteractable = false;
        mPaying =
        [
            WalletFigure.Of(CurrencyType.Money).Pay(-mMoneyTotal),
            WalletFigure.Of(CurrencyType.Tokens).Pay(-mTokensTotal),
            WalletFigure.Of(CurrencyType.TournamentTokens).Pay(-mTournamentTokensTotal),
            WalletFigure.Of(CurrencyType.InstantResearchTokens).Pay(-mInstantResearchTokensTotal),
            WalletFigure.Of(CurrencyType.Staff).Pay(-mStaffTotal),
            WalletFigure.Busy.Pay(mStaffTotal),
        ];
    }

    private void OnPaid()
    {
        var (action, money) = (mConfirmAction, mMoneyTotal);
        mPaying = null;
        Hide();
        action?.Invoke();
        if (action != null && money < 0) Game.instance.playerRank.moneySpent -= money;
    }

    public override void OnBackButton()
    {
        if (mPaying == null) Hide();
    }

    public override void Hide()
    {
        base.Hide();
        mConfirmAction = null;
    }

    /// <summary>
    /// If the dialog closes while the price is still being counted down, for example because the player's race begins, nothing is paid.
    /// </summary>
    protected override void OnDeactivate() => StopPaying();

    private void StopPaying()
    {
        if (mPaying != null) WalletFigure.SettleAll();
        mPaying = null;
    }

    public bool IsAnythingAnimating() => false;
}
