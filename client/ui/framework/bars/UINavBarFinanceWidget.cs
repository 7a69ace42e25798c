using Career;

/// <summary>
/// A box in the wallet with one or more amounts. It grows for a moment when an amount begins to count up or down.
/// </summary>
public abstract class UIWalletBox : UIElement
{
    public Animator animator;
    private bool _isAmountAnimating;

    public abstract CurrencyType Currency { get; }
    protected abstract void ShowAmount();

    /// <summary>Lays out the box as a raised button, 40 high and as wide as its contents.</summary>
    protected Button LayoutWalletBox(UIBuilder ui, Action<UIBuilder> layoutContents)
    {
        var button = ui.Node.Add<Button>();
        button.EnterKeyRole = EnterKeyRole.Ignored;
        button.IsLastInTabOrder = true;
        ui.Node.Add<ButtonGraphic>().Kind = ButtonKind.Icon;
        var row = ui.Node.Add<HorizontalGroup>();
        row.PaddingLeft = 13;
        row.PaddingRight = 14;
        row.Spacing = 8;
        row.CrossAxisAlignment = Align.Centre;
        row.ShouldStretchChildren = false;
        ui.Node.Rect.Height = 40;
        layoutContents(ui);
        // Let the box grow for a moment when it is animated. The usual animation "Play" would fade it in again instead.
        animator = ui.Node.Add<Animator>().Add("Play", CommonNodeAnimations.Bulge);
        button.Clicked.AddPermanent(OnDialogButton);
        return button;
    }

    protected override void OnActivate() => _isAmountAnimating = DisplayedBalance.OfCurrency(Currency).IsAnimating;

    protected override void OnLateFrame()
    {
        if (_isAmountAnimating != (_isAmountAnimating = DisplayedBalance.OfCurrency(Currency).IsAnimating)
            && _isAmountAnimating)
            animator.SetTrigger("Play");
        ShowAmount();
    }

    public void OnDialogButton() => OpenCurrencyPage(Currency);

    /// <summary>Opens the shop or the explanation of a currency that the player has pressed in the wallet.</summary>
    internal static void OpenCurrencyPage(CurrencyType currency)
    {
        if (!Game.IsActive() || !Game.instance.stateManager.IsInState(EGameState.Frontend)
            || Game.instance.tutorialManager.isRingFenceMode)
            return;
        var dialogManager = UIManager.instance.dialogBoxManager;
        // If the player wants to buy money or tokens, open the shop. But if a dialog
        // is open, stay on the page, and offer them in a second dialog above the first.
        if (currency is CurrencyType.Money or CurrencyType.Tokens && !dialogManager.IsDialogOpen())
            StoreScreen.OpenSegment(currency == CurrencyType.Money
                ? StoreScreen.StoreSegment.Money
                : StoreScreen.StoreSegment.Tokens);
        else if (currency == CurrencyType.Money)
            dialogManager.GetDialog<MoneyDialogBox>()?.Show(MoneyDialogBox.Mode.Overview, 0);
        else if (currency == CurrencyType.Tokens)
            dialogManager.GetDialog<TokensDialogBox>()?.Show();
        else if (currency == CurrencyType.InstantResearchTokens)
            dialogManager.GetDialog<InstantResearchDialogBox>()?.Show();
        else if (currency == CurrencyType.Staff)
            dialogManager.GetDialog<StaffDialogBox>()?.Show(StaffDialogBox.State.Overview);
        else if (currency == CurrencyType.ResearchPoints)
            dialogManager.GetDialog<BuildPointsPopup>()?.Show(BuildPointsPopup.Mode.Overview, 0);
        else if (currency == CurrencyType.CardShards) dialogManager.GetDialog<PartMaterialsDialogBox>()?.Show();
    }
}

/// <summary>The box of one currency in the wallet.</summary>
public sealed class UINavBarFinanceWidget : UIWalletBox
{
    public CurrencyType currencyType;
    public Label amount;
    public Icon icon, plusIcon;
    public Button dialogButton;

    public override CurrencyType Currency => currencyType;

    protected override void Layout(UIBuilder ui) => dialogButton = LayoutWalletBox(ui, row =>
    {
        row.Icon(out icon);
        row.Name(out amount);
        row.Space(4);
        row.Icon(out plusIcon, "plus", 14, TextColour.Soft);
    });

    public void Setup(CurrencyType currency, string iconName)
    {
        currencyType = currency;
        icon.Name = iconName;
        icon.Color = CurrencyColours.GetCurrencyColour(currency);
        // Tournament tokens can't be bought, only won.
        plusIcon.SetActive(currency != CurrencyType.TournamentTokens);
    }

    protected override void ShowAmount()
    {
        var animatedBalance = DisplayedBalance.OfCurrency(currencyType);
        if (currencyType == CurrencyType.Money)
            GameUtility.SetOptionalTextIntValue(amount, animatedBalance.ShownAmount, GameUtility.NumberMode.Money);
        else if (currencyType == CurrencyType.TournamentTokens)
            GameUtility.SetOptionalTextIntValue(amount, animatedBalance.ShownAmount,
                GameUtility.NumberMode.Abbreviation);
        else
            NumberLabelWriter.ShowNumber(amount, animatedBalance.ShownAmount);
        // While the amount is counting, the box only gets wider, so that the boxes beside it don't move to and fro.
        var layoutElement = amount.Node.GetOrAdd<LayoutElement>();
        layoutElement.MinWidth = animatedBalance.IsAnimating
            ? Math.Max(layoutElement.MinWidth, amount.PreferredWidth)
            : amount.PreferredWidth;
    }
}

/// <summary>The box in the wallet with the number of free staff and of those at work.</summary>
public sealed class UINavBarStaffWidget : UIWalletBox
{
    public Label amountText, busyText;

    public override CurrencyType Currency => CurrencyType.Staff;

    protected override void Layout(UIBuilder ui) => LayoutWalletBox(ui, row =>
    {
        row.Icon(out var icon, "staff");
        icon.Color = CurrencyColours.GetCurrencyColour(CurrencyType.Staff);
        row.Name(out amountText);
        row.Icon(out var busy, "staff");
        busy.Color = CurrencyColours.GetCurrencyColour(CurrencyType.Staff).Alpha(.45f);
        row.Name(out busyText, "", TextColour.Soft);
    });

    /// <summary>
    /// Shows how many staff are free and how many are at work. Both labels are wide enough for the
    /// number of all staff, so that the boxes beside them don't move when work begins or ends.
    /// </summary>
    protected override void ShowAmount()
    {
        var free = DisplayedBalance.OfCurrency(CurrencyType.Staff).ShownAmount;
        var busy = DisplayedBalance.BusyStaff.ShownAmount;
        var digits = 1 + (int)MathF.Log10(Math.Max(1, free + busy));
        ShowCount(amountText, free);
        ShowCount(busyText, busy);

        void ShowCount(Label label, int count)
        {
            NumberLabelWriter.ShowNumber(label, count);
            label.Node.GetOrAdd<LayoutElement>().MinWidth = label.PreferredWidth / label.Text.Length * digits;
        }
    }
}

/// <summary>The box in the wallet with the research points and their maximum.</summary>
public sealed class UINavBarResearchPointsWidget : UIWalletBox
{
    public Label currentBuildPoints, buildPointsCap;

    public override CurrencyType Currency => CurrencyType.ResearchPoints;

    protected override void Layout(UIBuilder ui) => LayoutWalletBox(ui, row =>
    {
        row.Icon(out var icon, "research");
        icon.Color = CurrencyColours.GetCurrencyColour(CurrencyType.ResearchPoints);
        row.Name(out currentBuildPoints);
        row.Text(out buildPointsCap, "/ 0", TextStyles.NameSmall, TextColour.Faint);
    });

    protected override void ShowAmount() => NumberLabelWriter.ShowNumber(currentBuildPoints,
        DisplayedBalance.OfCurrency(CurrencyType.ResearchPoints).ShownAmount);
}

/// <summary>The button that opens the list of the player's materials.</summary>
public sealed class UINavBarMaterials : UIElement
{
    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(40, 40);
        ui.Node.Add<ButtonGraphic>().Kind = ButtonKind.Icon;
        ui.Icon("carbon").Centre(20, 20);
        ui.Node.Add<Button>().Clicked.AddPermanent(static () =>
            UIWalletBox.OpenCurrencyPage(CurrencyType.CardShards));
    }
}

/// <summary>Writes whole numbers with separators between the thousands.</summary>
public static class NumberLabelWriter
{
    public static void ShowNumber(Label label, long value)
    {
        Span<char> text = stackalloc char[32];
        if (value.TryFormat(text, out var length, "N0", System.Globalization.CultureInfo.CurrentCulture))
            label.SetText(text[..length]);
    }
}

/// <summary>The colour of each currency, for icons and cards.</summary>
public static class CurrencyColours
{
    public static SkiaSharp.SKColor GetCurrencyColour(CurrencyType currency) => Theme.FromHex(currency switch
    {
        CurrencyType.Money => "8FD66B",
        CurrencyType.Tokens => "FF8F6B",
        CurrencyType.EventCurrency => "FFC65E",
        CurrencyType.TournamentTokens => "B48CFF",
        CurrencyType.InstantResearchTokens => "7FE0D2",
        CurrencyType.CardShards => "6CB6FF",
        CurrencyType.Staff => "B9C6FF",
        CurrencyType.ResearchPoints => "9FD0FF",
        CurrencyType.Count or CurrencyType.TotalCount => "F6EFE3",
    });
}
