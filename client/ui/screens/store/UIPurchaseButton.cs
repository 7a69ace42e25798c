using System.Text;
using Career;
using SkiaSharp;

/// <summary>
/// A button that shows a price. Amounts that the player can't afford are red, and a click then opens a dialog
/// about what is missing. The button itself doesn't charge the player: that is up to the action that it runs.
/// </summary>
public class UIPurchaseButton : UIElement
{
    private const int MaxShownCurrencies = 2, Materials = (int)DevelopmentItem.Type.Count;

    public Button button;
    public Label title, currency, currency2, staff, eventCurrency, races;
    public Node currency2Object, staffObject;
    public Label[] developmentItems;
    public SKColor canAffordCurrency = Theme.Bone, cannotAffordCurrency = Theme.Bad;
    public bool addStaffIcon = true, showZeroStaff, canDisableStaffObject = true, addEventCurrencyIcon = true;

    /// <summary>
    /// Whether the button shows how much of each material the player has, next to the amount that he needs.
    /// </summary>
    public bool showDevItemsOutOf = true;

    /// <summary>Whether the player has to confirm the price.</summary>
    public bool showFinanceDialogBox = true;

    private bool mCanAffordMoney,
        mCanAffordTokens,
        mCanAffordTournamentTokens,
        mCanAffordInstantResearchTokens,
        mCanAffordStaff,
        mCanAffordEventCurrency,
        mCanAffordDevelopmentItems;
    private Transaction? mTransaction;
    private Action? mPurchaseAction;
    private bool mMakeUpDevItemShortfall, mIsStoreItem;
    private ButtonGraphic mButtonGraphic = null!;
    private const double DoubleClickSeconds = .4;

    /// <summary>
    /// The style of a material's amount, which stands below its icon, so that all nine materials fit side by side.
    /// </summary>
    private static readonly TextStyle MaterialAmountStyle = TextStyles.NameSmall with { LineHeight = 17 };
    private double mIgnoreClicksUntil;

    protected virtual bool IsMainButton => false;

    private static FinanceManager Finances => Game.instance.financeManager;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = IsMainButton ? 56 : 48;
        ui.Pay(out button, " ", IsMainButton).Fill().GetLabel(out title).GetComponent(out currency2, "Price")
            .GetComponent(out mButtonGraphic);
        new PlacedElement(title.Node).ShrinkToFit(12);
        var row = new UIBuilder(button.Node);
        row.Text(out races, "", TextStyles.Button, TextColour.Soft).Hidden();
        developmentItems = new Label[Materials];
        for (var i = 0; i < developmentItems.Length; i++)
            row.Text(out developmentItems[i], "", MaterialAmountStyle, alignment: Align.Centre).Hidden();
        row.Text(out staff, "", TextStyles.Button).GetNode(out staffObject);
        row.Text(out eventCurrency, "", TextStyles.Button).Hidden();
        row.Text(out currency, "", TextStyles.Button);
        currency2.Node.MoveTo(button.Node, button.Node.Children.Count - 1);
        currency2Object = currency2.Node;
        if (IsMainButton) SetIsMainButton(true);
    }

    public void SetIsMainButton(bool isMainButton)
    {
        (canAffordCurrency, cannotAffordCurrency) =
            isMainButton ? (Theme.TextOnAmber, Theme.RedTextOnLight) : (Theme.Bone, Theme.Bad);
        mButtonGraphic.SetIsMainButton(isMainButton);
        Refresh();
    }

    protected override void OnCreate() => button.Clicked.AddPermanent(OnButton);

    protected override void OnActivate()
    {
        if (!Game.IsActive()) return;
        Finances.OnFinanceManagerUpdated += Refresh;
        Game.instance.headquarters.OnStaffUpdated += Refresh;
    }

    protected override void OnFrame()
    {
        if (Clock.FrameNumber % 30 == 0 && mTransaction?.recalculateTransaction != null) Refresh();
    }

    /// <summary>
    /// Stops updating the price while the button is hidden. Call <c>Setup</c> when it is shown again.
    /// </summary>
    protected override void OnDeactivate()
    {
        if (!Game.IsActive()) return;
        Finances.OnFinanceManagerUpdated -= Refresh;
        Game.instance.headquarters.OnStaffUpdated -= Refresh;
    }

    /// <param name="canBuyMissingMaterials">Whether the player can buy missing materials with tokens.</param>
    public void Setup(Transaction transaction, Action? onPurchase, bool canBuyMissingMaterials)
    {
        mTransaction = transaction;
        mPurchaseAction = onPurchase;
        mMakeUpDevItemShortfall = canBuyMissingMaterials;
        mIsStoreItem = false;
        title.SetLocalisedText(transaction.title);
        Refresh();
    }

    /// <summary>Sells an item of the shop. The button is disabled while the player waits for a race.</summary>
    public void Setup(StoreItem item, Action? onPurchase)
    {
        Setup(
            new Transaction
            {
                title = item.CVN_ID, money = item.moneyPrice, tokens = item.tokensPrice,
                eventCurrency = item.eventCurrencyPrice
            }, onPurchase, false);
        mIsStoreItem = true;
        SetInteractable(!Game.instance.raceQueueManager.isInQueue);
    }

    public void SetInteractable(bool on)
    {
        GameUtility.SetInteractable(button, on && !(mIsStoreItem && Game.instance.raceQueueManager.isInQueue));
        Refresh();
    }

    public void ShowRaceEntryState(GameModes mode) =>
        SetInteractable(RaceCountdownTexts.ShowWhetherRaceCanBeEntered(title, mode));

    public void OverrideShowFinanceDialogBox(bool show) => showFinanceDialogBox = show;
    public void CleanUp() => mPurchaseAction = null;

    public void SetNumRaces(int count)
    {
        races.SetActive(true);
        races.SetLocalisedText(Texts.Races, count);
    }

    // ---- Displayed price ----

    public void Refresh()
    {
        if (mTransaction?.recalculateTransaction is { } getCurrentTransaction) mTransaction = getCurrentTransaction();
        if (mTransaction is not { } cost) return;
        mCanAffordMoney = Finances.money >= cost.money;
        mCanAffordTokens = Finances.tokens >= cost.tokens;
        mCanAffordTournamentTokens = Finances.tournamentTokens >= cost.tournamentTokens;
        mCanAffordInstantResearchTokens = Finances.instantResearchTokens >= cost.instantResearchTokens;
        mCanAffordStaff = Game.instance.headquarters.GetAvalibleStaff() >= cost.staff;
        mCanAffordEventCurrency = Finances.eventCurrency >= cost.eventCurrency;

        if (cost.staff != 0 || showZeroStaff)
        {
            staffObject.SetActive(true);
            SetText(staff, $"{(addStaffIcon ? UIConstants.STAFF_ICON + " " : "")}{cost.staff}", mCanAffordStaff);
        }
        else if (canDisableStaffObject) staffObject.SetActive(false);
        eventCurrency.SetActive(cost.eventCurrency != 0);
        SetText(eventCurrency,
            $"{(addEventCurrencyIcon ? UIConstants.EVENT_CURRENCY_ICON + " " : "")}{cost.eventCurrency}",
            mCanAffordEventCurrency);
        ShowMaterials(cost.developmentItems ?? []);
        ShowAmounts(cost);
    }

    private void ShowMaterials(int[] neededAmounts)
    {
        mCanAffordDevelopmentItems = true;
        var next = 0;
        var separator = neededAmounts.Count(static count => count > 0) > 6 ? "/" : " / ";
        for (var kind = 0; kind < neededAmounts.Length; kind++)
        {
            if (neededAmounts[kind] <= 0) continue;
            var owned = Game.instance.userDataManager.GetAmountOfDevelopmentItem(kind);
            mCanAffordDevelopmentItems &= owned >= neededAmounts[kind];
            ShowMaterial(developmentItems[next++], DevelopmentItem.DevIcon[kind], owned, neededAmounts[kind],
                separator);
        }
        // Moves the materials closer together if there are more than
        // two, because they share one row with the button's text.
        if (next > 2 && button.Node.Get<HorizontalGroup>() is { } row)
        {
            row.Spacing = next > 6 ? 5 : showDevItemsOutOf ? 14 : Theme.Gap;
            row.PaddingLeft = 12;
            row.PaddingRight = IsMainButton ? 24 : 12;
        }
        for (; next < developmentItems.Length; next++) developmentItems[next].SetActive(false);
    }

    private void ShowMaterial(Label label, string iconName, int owned, int neededAmount, string separator)
    {
        label.SetActive(true);
        var hasEnoughMaterial = owned >= neededAmount;
        if (showDevItemsOutOf)
            SetText(label, $"{iconName}\n{Owned(owned, hasEnoughMaterial)}{separator}{Short(neededAmount)}", true);
        else
            SetText(label, $"{iconName}\n{Short(neededAmount)}", hasEnoughMaterial);
    }

    /// <summary>
    /// Returns a text with the amount of a material that the player has. The
    /// text is red if he needs more, except on a button that is disabled.
    /// </summary>
    private string Owned(int amount, bool hasEnoughMaterial) => hasEnoughMaterial || !button.Interactable
        ? Short(amount)
        : $"<color=#{cannotAffordCurrency.Red:X2}{cannotAffordCurrency.Green:X2}{cannotAffordCurrency.Blue:X2}>{Short(amount)}</color>";

    public static string Short(int amount)
    {
        var text = new StringBuilder();
        GameUtility.AppendAbbreviation(text, amount);
        return text.ToString();
    }

    /// <summary>Shows up to two currencies, the most valuable one first.</summary>
    private void ShowAmounts(Transaction cost)
    {
        var slot = 0;
        if (cost.tokens >= 1) Amount($"{UIConstants.TOKEN_ICON} {cost.tokens:N0}", mCanAffordTokens);
        if (cost.money >= 1) Amount(GameUtility.Cash(cost.money), mCanAffordMoney);
        if (cost.instantResearchTokens > 0)
            Amount($"{UIConstants.INSTANT_RESEARCH_TOKEN_ICON} {cost.instantResearchTokens:N0}",
                mCanAffordInstantResearchTokens);
        if (cost.tournamentTokens > 0)
            Amount($"{UIConstants.TOURNAMENT_TOKEN_ICON} {Short(cost.tournamentTokens)}", mCanAffordTournamentTokens);
        if (!cost.HasCost()) Amount(Localisation.Localise(Texts.Free), true);
        currency.SetActive(slot > 0);
        currency2Object.SetActive(slot > 1);

        void Amount(string text, bool isAffordable)
        {
            if (slot < MaxShownCurrencies) SetText(slot++ == 0 ? currency : currency2, text, isAffordable);
        }
    }

    /// <summary>
    /// Whether the tutorial currently guides the player. He then doesn't
    /// have to confirm prices, because the tutorial explains them.
    /// </summary>
    private static bool IsGuidedByTutorial => Game.instance.tutorialManager is { isRingFenceMode: true };

    private void SetText(Label label, string text, bool canAfford)
    {
        label.Text = text;
        mButtonGraphic.AddTintedGraphic(label, canAfford ? canAffordCurrency : cannotAffordCurrency);
    }

    // ---- Clicks on the button ----

    /// <summary>
    /// Runs the action if the player can afford it. Otherwise, opens the dialog for the first thing that he lacks.
    /// </summary>
    public void OnButton()
    {
        Refresh();
        var cost = mTransaction ?? new();
        var dialogManager = UIManager.instance.dialogBoxManager;
        if (mTransaction == null)
            Confirm();
        else if (!mCanAffordMoney)
            dialogManager.GetDialog<MoneyDialogBox>()
                ?.Show(MoneyDialogBox.Mode.InsufficientFunds, cost.money - Finances.money);
        else if (!mCanAffordTokens)
            dialogManager.GetDialog<TokensDialogBox>()?.Show(cost.tokens - Finances.tokens);
        else if (!mCanAffordTournamentTokens)
            ShowReason(Texts.NotEnoughTournamentTokens);
        else if (!mCanAffordInstantResearchTokens)
            dialogManager.GetDialog<InstantResearchDialogBox>()?.Show();
        else if (!mCanAffordStaff)
            dialogManager.GetDialog<StaffDialogBox>()?.Show(StaffDialogBox.State.InsufficientStaff);
        else if (!mCanAffordEventCurrency)
            ShowReason(Texts.NotEnoughEventCurrency);
        else if (!mCanAffordDevelopmentItems)
        {
            if (mMakeUpDevItemShortfall)
                dialogManager.GetDialog<DevItemsShortfallDialogBox>()
                    ?.Show(cost.developmentItems!, cost, mPurchaseAction);
            else
                ShowReason(Texts.NotEnoughMaterials);
        }
        else
            Confirm();

        void Confirm()
        {
            // Ignores the second press of a double click, because the first one may change the price and the button.
            if (Clock.RealTime < mIgnoreClicksUntil) return;
            mIgnoreClicksUntil = Clock.RealTime + DoubleClickSeconds;
            if (showFinanceDialogBox && cost.HasCost() && !IsGuidedByTutorial)
            {
                dialogManager.GetDialog<FinanceDialogBox>()?.Show(cost, mPurchaseAction);
                return;
            }
            Game.instance.playerRank.moneySpent += cost.money;
            mPurchaseAction?.Invoke();
        }

        static void ShowReason(string text) =>
            GenericConfirmationDialogBox.ExplainUnavailableAction(Texts.NotEnoughTitle, text, Texts.Ok);
    }
}

/// <summary>The main button of a page or dialog, with a price.</summary>
public sealed class UIPrimaryPurchaseButton : UIPurchaseButton
{
    protected override bool IsMainButton => true;
}
