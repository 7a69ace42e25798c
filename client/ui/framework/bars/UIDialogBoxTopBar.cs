/*
 * Shows a wallet strip and a race countdown above dialogs, choosing the boxes by the navigation
 * settings of the current screen. Layout builds each box once and keeps its node; Show switches
 * these nodes on or off and notes whether the player is queued for a race. While that note is set,
 * OnFrame rewrites the countdown. The wallet boxes refresh their own amounts, so no balance passes
 * through here.
 */
using Career;

/// <summary>The bar above the dialogs, which shows the wallet.</summary>
public sealed class UIDialogBoxTopBar : UIElement
{
    /// <summary>
    /// The boxes of the wallet: <c>widgets</c> has one for each
    /// currency, by its number, and <c>staffWidget</c> shows the staff.
    /// </summary>
    [IntentionallyNull("Event currency has no place in the bar.")]
    public UINavBarFinanceWidget?[] widgets;
    public UINavBarStaffWidget staffWidget;
    public Node moneyObject,
        tokensObject,
        tournamentTokensObject,
        instantResearchTokensObject,
        staffObject,
        materialsObject,
        background,
        raceCountdownObject;
    public Label raceCountdown;
    /// <summary>
    /// Set only by Show, so the countdown follows the queue state of that moment.
    /// </summary>
    private bool mIsInQueue;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.PlaceAlongTop(80);
        ui.Put<Graphic>("Shade", out var backgroundGradient).Fill().GetNode(out background);
        // The shade fills the whole bar and would otherwise catch touches meant for what lies
        // behind it.
        backgroundGradient.CatchesTouches = false;
        backgroundGradient.Painter = (canvas, rect) => canvas.Fill(rect,
            ShapeUtility.Down(rect, Theme.DarkestNavy.Alpha(.7f), Theme.DarkestNavy.Alpha(0)));
        // Must exist before AddWalletBox writes to it. Only the four currencies added that way get
        // an entry; the others stay null.
        widgets = new UINavBarFinanceWidget?[(int)CurrencyType.Count];
        ui.Row(row =>
        {
            row.Row(count =>
            {
                count.Icon("clock", 18, TextColour.Soft);
                count.Text(out raceCountdown, "", TextStyles.SlantedNameMedium);
            }).Pad(12, 0, 12, 0).Height(40).On(Surface.SunkenArea).GetNode(out raceCountdownObject);
            moneyObject = AddWalletBox(row, CurrencyType.Money, "cash");
            tokensObject = AddWalletBox(row, CurrencyType.Tokens, "token");
            tournamentTokensObject = AddWalletBox(row, CurrencyType.TournamentTokens, "tournament");
            instantResearchTokensObject = AddWalletBox(row, CurrencyType.InstantResearchTokens, "instant");
            row.Add(out staffWidget).GetNode(out staffObject);
            row.Add<UINavBarMaterials>(out _).GetNode(out materialsObject);
        }, Theme.Gap, Align.End).Right(24, 20, 760, 40).Node.Add<SlidingRows>();
    }

    private Node AddWalletBox(UIBuilder row, CurrencyType currency, string icon)
    {
        var element = row.Add<UINavBarFinanceWidget>(out var widget);
        // Setup writes to icons that the widget's Layout creates, so it must come after Add.
        widget.Setup(currency, icon);
        widgets[(int)currency] = widget;
        return element.Node;
    }

    public void Show(bool shouldHideBackground)
    {
        Node.SetActive(true);
        // Without a current screen or settings, the boxes keep their previous visibility.
        if (UIManager.instance.currentScreen?.navBarSettings is { } settings)
        {
            moneyObject.SetActive(settings.showMoney);
            tokensObject.SetActive(settings.showTokens);
            staffObject.SetActive(settings.showStaff);
            materialsObject.SetActive(settings.showMaterials);
            tournamentTokensObject.SetActive(settings.showTournamentToken);
            instantResearchTokensObject.SetActive(settings.showInstantResearchToken && Game.IsActive()
                && Game.instance.playerRank.IsInEndGame());
        }
        mIsInQueue = Game.IsActive() && Game.instance.raceQueueManager.isInQueue;
        raceCountdownObject.SetActive(mIsInQueue);
        background.SetActive(!shouldHideBackground);
    }

    public void Hide() => Node.SetActive(false);

    protected override void OnFrame()
    {
        // The game may have ended since Show, so check again before reading its queue.
        if (mIsInQueue && Game.IsActive())
            UITopBar.ShowTimeLeft(raceCountdown, Game.instance.raceQueueManager.GetTimeToRace());
    }
}
