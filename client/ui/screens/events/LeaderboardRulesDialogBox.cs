/*
 * Builds a dialog with two pages in the same box, one with the top prize of each league and one
 * with three written rules, and switches between them. Callers enter through Show, which sets the
 * tabs silently, shows the first page itself and then opens the dialog. Later clicks on a tab
 * reach the same ShowPageIfTabSelected through the handlers that OnCreate adds. The prize rows are
 * filled each time their page is shown. LeaderboardTierPanel, which names a board or league, is
 * also the heading of the leaderboard page's prizes panel.
 */
using Career;

/// <summary>Explains how the leaderboards work, and shows the prizes of each league.</summary>
public class LeaderboardRulesDialogBox : UIDialogBox
{
    /// <summary>
    /// What the dialog shows: the prizes of all leagues and the rules, or only the rules of another leaderboard.
    /// </summary>
    public enum Mode { Leagues, InfoOnly }

    public Label titleLabel;
    /// <summary>
    /// The infoContainer holds the prizes and the rulesContainer the written rules, so
    /// Mode.InfoOnly shows the rulesContainer, not the infoContainer.
    /// </summary>
    public Node toggleGroup, infoContainer, rulesContainer;
    public Toggle infoToggle, rulesToggle;
    public LeaderboardRulesPopupPrizeEntry[] prizeEntries;

    protected override void Layout(UIBuilder ui) => ui.LayoutWideDialog(560, 408, dialog =>
    {
        dialog.Title(out titleLabel);
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
        dialog.Content.Tabs(tabs =>
        {
            tabs.Tab(out infoToggle, Texts.FirstPrizes);
            tabs.Tab(out rulesToggle, Texts.Rules);
        }).Height(40).GetNode(out toggleGroup);
        dialog.Content.Box(pagesBox =>
        {
            // The numeric value of Platinum serves as the number of rows, so renumbering the enum
            // or adding a league changes how many are built here.
            pagesBox.Column(
                    leaguesColumn =>
                        prizeEntries =
                            leaguesColumn.AddMany<LeaderboardRulesPopupPrizeEntry>((int)LeaderboardTier.Platinum), 8)
                .Fill().GetNode(out infoContainer);
            pagesBox.Column(rulesColumn =>
            {
                LayoutRule(rulesColumn, "clock", Texts.BoardsRuleCounts);
                LayoutRule(rulesColumn, "up", Texts.BoardsRuleMoves);
                LayoutRule(rulesColumn, "gift", Texts.BoardsRulePrizes);
            }, 8).Fill().GetNode(out rulesContainer);
        }).Grow();
    });

    private static void LayoutRule(UIBuilder rulesColumn, string iconName, string text) => rulesColumn.Row(rule =>
    {
        rule.Icon(iconName, 24, TextColour.Soft);
        rule.Body(text).Grow();
    }, 16).Pad(16, 0, 16, 0).Height(72).On(Surface.SunkenArea);

    /// <summary>
    /// Switching tabs changes two toggles, so both handlers can run; ShowPageIfTabSelected ignores
    /// the one that was switched off.
    /// </summary>
    protected override void OnCreate()
    {
        base.OnCreate();
        infoToggle.Changed.AddPermanent(on => ShowPageIfTabSelected(on, isRulesPage: false));
        rulesToggle.Changed.AddPermanent(on => ShowPageIfTabSelected(on, isRulesPage: true));
    }

    /// <summary>
    /// In InfoOnly mode the tabs are hidden, so the player stays on the rules.
    /// </summary>
    public void Show(Mode mode)
    {
        toggleGroup.SetActive(mode == Mode.Leagues);
        var first = mode == Mode.Leagues ? infoToggle : rulesToggle;
        // Both toggles are set without events, because the page is shown explicitly below. Relying
        // on the event would fail when the wanted tab is already on from the last visit, since
        // nothing would change.
        foreach (var toggle in new[] { infoToggle, rulesToggle }) toggle.SetWithoutEvent(toggle == first);
        ShowPageIfTabSelected(true, mode == Mode.InfoOnly);
        Open();
    }

    private void ShowPageIfTabSelected(bool on, bool isRulesPage)
    {
        if (!on) return;
        titleLabel.SetLocalisedText(isRulesPage ? Texts.Rules : Texts.Information);
        infoContainer.SetActive(!isRulesPage);
        rulesContainer.SetActive(isRulesPage);
        // The texts of the rules are fixed in Layout; only the prizes have to be filled.
        if (isRulesPage) return;
        // Takes the first reward of each tier, in the order of the enum's values. A tier without
        // rewards, which may include None, adds no row, because Take(1) of an empty list is empty.
        var prizes = Enum.GetValues<LeaderboardTier>()
            .SelectMany(league => LeaderboardRewardsTables.GetLeagueRewards(league).Take(1)).ToArray();
        // The array is not passed by reference here, so Fill can't replace it: the rows built in
        // Layout have to suffice for the prizes.
        UIBuilder.Fill(prizeEntries, prizes, (entry, prize) => entry.Setup(prize));
    }
}

/// <summary>A league and its prizes.</summary>
public class LeaderboardRulesPopupPrizeEntry : UIElement
{
    public LeaderboardTierPanel tierPanel;
    public Label topPrizeCashLabel, topPrizeTokensLabel;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 56;
        ui.Box(row =>
        {
            row.Add(out tierPanel).Fill(16, 0, 250);
            row.Value(out topPrizeCashLabel).Right(96, 0, 180, 56);
            row.Value(out topPrizeTokensLabel).Right(16, 0, 72, 56);
        }).Fill().On(Surface.SunkenArea);
    }

    /// <summary>
    /// An amount of zero or less hides its label. Rows are refilled, so each label is also switched
    /// on again when its amount is positive.
    /// </summary>
    public void Setup(LeaderboardRewardEntry prize)
    {
        tierPanel.SetupLeagueTier(prize.tier);
        topPrizeCashLabel.SetActive(prize.money > 0);
        topPrizeCashLabel.Text = GameUtility.Cash(prize.money, true);
        topPrizeTokensLabel.SetActive(prize.paddockTokens > 0);
        topPrizeTokensLabel.Text = $"{UIConstants.TOKEN_ICON} +{prize.paddockTokens}";
    }
}

/// <summary>The name of a leaderboard or league, with its icon in its colour.</summary>
public class LeaderboardTierPanel : UIElement
{
    public Icon trophy;
    public Label label;

    protected override void Layout(UIBuilder ui) => ui.Row(row =>
    {
        row.Icon(out trophy, "trophy", 28);
        row.Name(out label).Grow().ShrinkToFit(13);
    }, 12).Fill();

    /// <summary>
    /// The league matters only for the League board. Types without a branch of their own are
    /// treated as an event: they show the name of the current event, or the general text if there
    /// is no event data or no name.
    /// </summary>
    public void Setup(LeaderboardType board, LeaderboardTier league)
    {
        if (board == LeaderboardType.League)
            SetupLeagueTier(league);
        else if (board == LeaderboardType.Global)
            Show("podium", Texts.BoardGlobal, UIColors.instance.leaderboardTypeColours[0]);
        else if (board == LeaderboardType.Friends)
            Show("friends", Texts.BoardFriends, UIColors.instance.leaderboardTypeColours[1]);
        else
            Show("trophy",
                board == LeaderboardType.HallOfFame
                    ? Texts.HallOfFame
                    : Game.instance.eventManager.GetEventLocalData()?.eventName ?? Texts.Event, Theme.Platinum);
    }

    public void SetupLeagueTier(LeaderboardTier league)
    {
        // None has no name or colour to show, so the panel keeps the icon and text that it had
        // before.
        if (league == LeaderboardTier.None) return;
        var (name, leagueColour) = Leaderboards.GetLeagueNameAndColour(league);
        Show("trophy", name, leagueColour);
    }

    private void Show(string iconName, string name, SkiaSharp.SKColor colour)
    {
        trophy.Name = iconName;
        trophy.Color = colour;
        label.SetLocalisedText(name);
    }
}
