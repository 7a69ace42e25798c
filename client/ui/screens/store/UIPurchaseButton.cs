using Career;

/// <summary>
/// A button that costs something. It says what, shows at once what the player is short of, and leads there when pressed;
/// the price itself is taken by whoever does the work.
/// </summary>
public class UIPurchaseButton : UIElement
{
    private const int Slots = 2;

    public Button button;
    public Label title, currency, currency2, staff;
    public Node currency2Object, staffObject;
    public Label[] developmentItems;

    /// <summary>Materials say how many there are beside how many it takes.</summary>
    public bool showDevItemsOutOf = true;

    /// <summary>Asks once more before it is paid.</summary>
    public bool showFinanceDialogBox = true;

    private Transaction? mTransaction;
    private Action? mCanAffordAction;
    private bool mMakeUpDevItemShortfall;
    private ButtonFace _face = null!;

    protected virtual bool IsMain => false;

    private static Game Game => Game.instance;
    private static FinanceManager Wallet => Game.financeManager;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = IsMain ? 56 : 48;
        ui.Pay(out button, " ", IsMain).Fill().Label(out title).Part(out currency2, "Price").Part(out _face);
        var row = new Ui(button.Node);
        developmentItems = new Label[4];
        for (var i = 0; i < developmentItems.Length; i++) Amount(row, out developmentItems[i]).Hidden();
        Amount(row, out staff).As(out staffObject);
        Amount(row, out currency);
        currency2.Node.MoveTo(button.Node, button.Node.Children.Count - 1);
        currency2Object = currency2.Node;
        if (!IsMain) return;
        foreach (var label in button.Node.Below<Label>()) label.TintSprites = true;
    }

    private static Placed Amount(Ui row, out Label label) => row.Text(out label, "", Cut.Button);

    protected override void OnCreate() => button.Clicked.Wire(OnButton);

    protected override void OnActivate()
    {
        if (!global::Game.IsActive()) return;
        Wallet.OnFinanceManagerUpdated += Refresh;
        Game.headquarters.OnStaffUpdated += Refresh;
    }

    /// <summary>Whoever shows it again sets it up again.</summary>
    protected override void OnDeactivate()
    {
        if (!global::Game.IsActive()) return;
        Wallet.OnFinanceManagerUpdated -= Refresh;
        Game.headquarters.OnStaffUpdated -= Refresh;
    }

    /// <param name="makeUpDevItemShortfall">Missing materials can be bought with tokens on the way.</param>
    public void Setup(Transaction transaction, Action? onCanAfford, bool makeUpDevItemShortfall)
    {
        (mTransaction, mCanAffordAction, mMakeUpDevItemShortfall) = (transaction, onCanAfford, makeUpDevItemShortfall);
        title.Say(transaction.title);
        Refresh();
    }

    public void SetInteractable(bool on) => GameUtility.SetInteractable(button, on);
    public void OverrideShowFinanceDialogBox(bool show) => showFinanceDialogBox = show;
    public void CleanUp() => mCanAffordAction = null;

    public void Refresh()
    {
        if (mTransaction is not { } cost) return;
        staffObject.SetActive(cost.staff != 0);
        Write(staff, $"{UIConstants.STAFF_ICON} {cost.staff}", Game.headquarters.GetAvalibleStaff() >= cost.staff);

        var kinds = cost.developmentItems == null ? [] : Enumerable.Range(0, cost.developmentItems.Length).Where(kind => cost.developmentItems[kind] > 0).ToArray();
        for (var i = 0; i < developmentItems.Length; i++)
        {
            developmentItems[i].SetActive(i < kinds.Length);
            if (i >= kinds.Length) continue;
            var (owned, needed) = (Game.userDataManager.GetAmountOfDevelopmentItem(kinds[i]), cost.developmentItems![kinds[i]]);
            Write(developmentItems[i], $"{DevelopmentItem.DevIcon[kinds[i]]} {(showDevItemsOutOf ? $"{owned}/" : "")}{needed}", owned >= needed);
        }

        var amounts = cost.Amounts().Take(Slots).ToList();
        currency.SetActive(amounts.Count > 0 || !cost.HasCost());
        currency2Object.SetActive(amounts.Count > 1);
        if (!cost.HasCost()) Write(currency, Localisation.Localise(Texts.Free), true);
        for (var i = 0; i < amounts.Count; i++) Write(i == 0 ? currency : currency2, amounts[i].Text, Wallet.Get(amounts[i].Currency) >= amounts[i].Amount);
    }

    private void Write(Label label, string text, bool affordable)
    {
        label.Text = text;
        _face.Writes(label, affordable ? IsMain ? Theme.OnAmber : Theme.Bone : IsMain ? Theme.BadOnBone : Theme.Bad);
    }

    /// <summary>The first thing that is missing decides where the press leads.</summary>
    public void OnButton()
    {
        var (cost, dialogs) = (mTransaction ?? new(), UIManager.instance.dialogBoxManager);
        if (Wallet.money < cost.money) dialogs.GetDialog<MoneyDialogBox>()?.Show(MoneyDialogBox.Mode.InsufficientFunds, cost.money - Wallet.money, OnButton);
        else if (Wallet.tokens < cost.tokens) dialogs.GetDialog<TokensDialogBox>()?.Show(cost.tokens - Wallet.tokens, OnButton);
        else if (Wallet.tournamentTokens < cost.tournamentTokens) Notice(Texts.NotEnoughTournamentTokens);
        else if (Wallet.instantResearchTokens < cost.instantResearchTokens) Notice(Texts.NotEnoughMaterials);
        else if (Game.headquarters.GetAvalibleStaff() < cost.staff) Notice(Texts.NotEnoughStaffInfo);
        else if (Wallet.eventCurrency < cost.eventCurrency) Notice(Texts.NotEnoughEventCurrency);
        else if (IsShortOfMaterials(cost))
        {
            if (mMakeUpDevItemShortfall) dialogs.GetDialog<DevItemsShortfallDialogBox>()?.Show(cost, mCanAffordAction);
            else Notice(Texts.NotEnoughMaterials);
        }
        else if (showFinanceDialogBox && cost.HasCost()) dialogs.GetDialog<FinanceDialogBox>()?.Show(cost, mCanAffordAction);
        else
        {
            Game.playerRank.moneySpent += cost.money;
            mCanAffordAction?.Invoke();
        }

        void Notice(string text) => dialogs.GetDialog<GenericConfirmationDialogBox>()?.Show(null, null, null, Texts.Ok, text, Texts.NotEnoughTitle);
    }

    private static bool IsShortOfMaterials(Transaction cost) => cost.developmentItems != null
        && cost.developmentItems.Index().Any(item => Game.userDataManager.GetAmountOfDevelopmentItem(item.Index) < item.Item);
}

/// <summary>The one thing that a page is for, with its price.</summary>
public sealed class UIMainPurchaseButton : UIPurchaseButton
{
    protected override bool IsMain => true;
}
