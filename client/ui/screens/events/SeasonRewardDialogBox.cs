/*
 * Walks the player through the end-of-week rewards. Show reads the pending results, fills three
 * overlapping pages and opens the dialog, or returns false if nothing is to be collected. The tabs
 * switch pages through ShowLeaderboard, which also records the board whose winner is shown beside
 * them. The button starts the collection; OnCollectedAwards then puts in the amounts really paid,
 * sends them flying to the wallet and hands the cosmetics to another dialog. SeasonRewardPage
 * turns a position and a prize into text.
 */
using Career;

/// <summary>
/// Shows at the end of a week the player's place on each board, whether he changes leagues, the winners and the prizes.
/// </summary>
public class SeasonRewardDialogBox : UIDialogBox
{
    public Toggle leagueToggle, globalToggle, friendsToggle;
    public SeasonRewardPage leagueObject, globalObject, friendsObject;
    public LeaderboardLastSeasonWinner seasonWinner;
    public Label moneyTotal, tokensTotal;

    /// <summary>
    /// Set in ShowLeaderboard and read by ShowWinner, which also runs when LeaderboardsUpdated
    /// fires and then has no other way to know which tab is open.
    /// </summary>
    private LeaderboardType _shownLeaderboardType;

    private static EndSeasonRewards SeasonRewards => Game.instance.seasonRewardsManager;

    protected override void Layout(UIBuilder ui) => ui.LayoutWideDialog(912, 432, dialog =>
    {
        showFinanceTopBar = true;
        updateFinanceTopBar = false;
        dialog.Title(Texts.WeekIsOver);
        dialog.Panel.Tabs(tabs =>
        {
            tabs.Tab(out leagueToggle, Texts.League);
            tabs.Tab(out globalToggle, Texts.BoardGlobal);
            tabs.Tab(out friendsToggle, Texts.BoardFriends);
        }).At(24, 72, 440, 40).IgnoreLayout();
        // The three pages fill the same rectangle, so no more than one may be active at a time.
        // ShowLeaderboard sees to that.
        dialog.Panel.Add(out leagueObject).At(24, 124, 440, 214).IgnoreLayout();
        dialog.Panel.Add(out globalObject).At(24, 124, 440, 214).IgnoreLayout();
        dialog.Panel.Add(out friendsObject).At(24, 124, 440, 214).IgnoreLayout();
        dialog.Panel.Add(out seasonWinner).Right(24, 124, 408, 214).IgnoreLayout();
        dialog.Panel.Row(footer =>
        {
            footer.Text(out moneyTotal, "", TextStyles.NameLarge);
            footer.Text(out tokensTotal, "", TextStyles.NameLarge);
            footer.Space();
            footer.MainButton(out continueButton, Texts.Collect).MinSize(200);
        }, 20).AlongBottom(56, 20, 24, 24).IgnoreLayout();
    });

    protected override void OnCreate()
    {
        base.OnCreate();
        leagueToggle.Changed.AddPermanent(on => ShowLeaderboard(on, LeaderboardType.League));
        globalToggle.Changed.AddPermanent(on => ShowLeaderboard(on, LeaderboardType.Global));
        friendsToggle.Changed.AddPermanent(on => ShowLeaderboard(on, LeaderboardType.Friends));
    }

    public bool Show()
    {
        var results = SeasonRewards.results;
        // The caller gets false, and the dialog stays closed, unless rewards are waiting and the
        // stored tier can be parsed.
        if (results.RewardsToCollect != EndSeasonRewardsStatus.Available
            || !Enum.TryParse<LeaderboardTier>(results.PlayerLeagueTier, out var league))
            return false;
        var prizes = LeaderboardRewardsTables.GetLastSeasonPrizes();
        // These tokens replace cosmetics that the player already owns. They go both to the global
        // page and into the total, so that the two agree: 10 prize tokens and 5 of these make a
        // total of 15.
        var tokensInsteadOfOwned = Game.instance.userDataManager.GetTokensInsteadOfOwned(prizes.Cosmetics);
        continueButton?.Label.SetLocalisedText(prizes.IsEmpty ? Texts.Continue : Texts.Collect);
        leagueObject.Setup(LeaderboardType.League, league, results.PlayerLeaguePosition, prizes.League);
        // Without a global entry the first cosmetic entry stands in, so the page can still name
        // the range of places that won something. If both are missing, the prize is null, which
        // the page accepts.
        globalObject.Setup(LeaderboardType.Global, league, results.PlayerGlobalPosition,
            prizes.Global ?? prizes.CosmeticRewardEntries.FirstOrDefault(), tokensInsteadOfOwned);
        // This position is counted from 0, unlike the other two, and Setup wants it from 1. So 0
        // becomes first place, and -1 becomes 0, which the page shows as "-".
        friendsObject.Setup(LeaderboardType.Friends, league, results.PlayerFriendsPosition + 1, prizes.Friends);
        ShowTotalPrizes(prizes.Money, prizes.Tokens + tokensInsteadOfOwned);
        continueButtonInteractable = true;
        // Selects the league tab without running the handlers from OnCreate. The call to
        // ShowLeaderboard below does their work, even if that tab was already selected when the
        // dialog was last closed.
        foreach (var toggle in new[] { leagueToggle, globalToggle, friendsToggle })
            toggle.SetWithoutEvent(toggle == leagueToggle);
        seasonWinner.SetActive(false);
        ShowLeaderboard(true, LeaderboardType.League);
        Open();
        // Loads the leaderboards again, because they may still be last week's.
        Game.instance.leaderboards.GetLeaderboardsAsync(static _ => { }, force: true);
        return true;
    }

    protected override void OnActivate()
    {
        base.OnActivate();
        // Listens only while the dialog is active, so that the winner is drawn again when the
        // reload started in Show brings new boards.
        if (Game.IsActive()) Game.instance.leaderboards.LeaderboardsUpdated += ShowWinner;
    }

    protected override void OnDeactivate()
    {
        base.OnDeactivate();
        // The handler may already be gone, because OnContinueButton removes it too. Removing it a
        // second time does nothing.
        if (Game.IsActive()) Game.instance.leaderboards.LeaderboardsUpdated -= ShowWinner;
    }

    private void ShowTotalPrizes(int money, int tokens)
    {
        // A total of zero hides its label. OnCollectedAwards relies on this when it chooses the
        // label from which the payout flies.
        moneyTotal.SetActive(money > 0);
        moneyTotal.Text = GameUtility.Cash(money);
        tokensTotal.SetActive(tokens > 0);
        tokensTotal.Text = $"{UIConstants.TOKEN_ICON} {tokens:N0}";
    }

    private void ShowLeaderboard(bool on, LeaderboardType board)
    {
        // A toggle that is switched off passes false. The one switched on chooses the page.
        if (!on) return;
        _shownLeaderboardType = board;
        leagueObject.SetActive(board == LeaderboardType.League);
        globalObject.SetActive(board == LeaderboardType.Global);
        friendsObject.SetActive(board == LeaderboardType.Friends);
        ShowWinner();
    }

    private void ShowWinner() => seasonWinner.Setup(_shownLeaderboardType);

    public override void OnContinueButton()
    {
        // Stops a second press from starting another collection while the first is under way. Show
        // makes the button usable again.
        continueButtonInteractable = false;
        // Keeps showing the winner of the player's old league, although collecting the prizes may move the player to
        // another league.
        Game.instance.leaderboards.LeaderboardsUpdated -= ShowWinner;
        SeasonRewards.CollectSeasonEndAwards(OnCollectedAwards);
    }

    private void OnCollectedAwards(Payout? payout, EndSeasonCosmeticRewards? granted)
    {
        // Without both results there is nothing to animate or award, so the dialog just closes.
        if (payout == null || granted == null)
        {
            Hide();
            return;
        }
        // Replaces the totals worked out in Show with the amounts paid. A null amount counts as 0
        // and hides its label; without any delta the earlier totals stay.
        if (granted.CurrenciesDelta is { } paid) ShowTotalPrizes(paid.MN ?? 0, paid.PT ?? 0);
        // Starts from the money label if it is visible, otherwise from the tokens label. The
        // dialog is hidden in the callback and not here, so that the labels are still there when
        // the flight begins.
        payout.FlyToWallet((moneyTotal.Node.IsSelfActive ? moneyTotal : tokensTotal).Node, () => ShowCosmetics(granted),
            moneyTotal, tokensTotal);
    }

    /// <summary>Shows the cosmetic prizes of the season in a dialog of their own.</summary>
    private void ShowCosmetics(EndSeasonCosmeticRewards granted)
    {
        Hide();
        UIManager.instance.dialogBoxManager.GetDialog<CosmeticAwardedDialogBox>()?.Show(granted);
    }
}

/// <summary>
/// The player's result of the week on one leaderboard: that of his league, of all players or of his friends.
/// </summary>
public class SeasonRewardPage : UIElement
{
    public LeaderboardTierPanel tierPanel;
    public Label positionLabel, placeRangeLabel, prizeLabel, leagueChangeLabel;

    protected override void Layout(UIBuilder ui) => ui.Box(page =>
    {
        page.Add(out tierPanel).At(20, 14, 400, 32);
        page.Title(out positionLabel).At(20, 62, 400, 40).ShrinkToFit(18);
        page.Text(out placeRangeLabel, "", TextStyles.Text, TextColour.Soft).At(20, 104, 400, 44);
        placeRangeLabel.Wrap = true;
        page.Text(out prizeLabel, "", TextStyles.NameLarge).At(20, 142, 400, 28);
        page.Text(out leagueChangeLabel, "", TextStyles.NameSmall).At(20, 176, 400, 24);
    }).Fill().On(Surface.SunkenArea);

    /// <param name="position">Counted from 1; less than 1 if the player isn't on the board.</param>
    /// <param name="tokensInsteadOfOwned">The tokens for cosmetics that the player already has.</param>
    public void Setup(LeaderboardType board, LeaderboardTier league, int position, LeaderboardRewardEntry? prize,
        int tokensInsteadOfOwned = 0)
    {
        tierPanel.Setup(board, league);
        // Only the place and its range depend on this check. The prize and the change of league
        // below are filled in either way.
        if (position < 1)
        {
            positionLabel.Text = "-";
            placeRangeLabel.SetLocalisedText(Texts.NoFriendsYet);
        }
        else
        {
            positionLabel.Text = GameUtility.OrdinalString(position);
            // Shows the range of places that gets this prize, unless it
            // is only the player's own place, which is already shown.
            placeRangeLabel.Text =
                prize != null && Leaderboards.GetName(prize) is var bracket && bracket != positionLabel.Text
                    ? bracket
                    : "";
        }
        // A missing prize counts as 0 tokens, so tokens for owned cosmetics are shown even without
        // one.
        var tokens = (prize?.paddockTokens ?? 0) + tokensInsteadOfOwned;
        // Drops empty amounts before joining, so the gap appears only between two amounts. A null
        // prize fails the comparison with 0 and adds no money.
        prizeLabel.Text = string.Join("   ", new[]
        {
            prize?.money > 0 ? GameUtility.Cash(prize.money) : "",
            tokens > 0 ? $"{UIConstants.TOKEN_ICON} {tokens:N0}" : "",
        }.Where(text => text.Length > 0));
        // A null prize, like any other action, leaves the label blank, so the colour chosen below
        // doesn't matter then.
        leagueChangeLabel.SetLocalisedText(prize?.action switch
        {
            LeaderboardRewardAction.Promote => Texts.SeasonMovesUp,
            LeaderboardRewardAction.Demote => Texts.SeasonMovesDown,
            _ => ""
        });
        leagueChangeLabel.Color = prize?.action == LeaderboardRewardAction.Demote ? Theme.Bad : Theme.Good;
    }
}
