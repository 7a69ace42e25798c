using Career;

/// <summary>The tournament's leaderboard, with the prizes for each range of places.</summary>
public class MastersLeaderboardScreen : UIScreen
{
    public LeaderboardPanel leaderboards;
    public MastersLeaderboardBracketWidget brackets;
    public LeaderboardRewardsPanel rewards;
    public Toggle globalToggle, friendsToggle, hallOfFameToggle;
    public Button prizesButton;
    public Label tournamentCountdownTitle, tournamentCountdown, maxPoints, noFriendsLabel;
    public Node maxAvailablePointsRow;
    private Label mScoreHeader = null!;
    private Node mSidePanel = null!;
    /// <summary>
    /// The leaderboard on screen. Its tab is selected again if the player presses Friends, but
    /// doesn't want to be visible to others: only players who are visible see their friends.
    /// </summary>
    private LeaderboardType mPreviousLeaderboard;
    private int mFetchedLeaderboardDay;

    /// <summary>The width to the right of the rows, which is reserved for the prizes.</summary>
    private const float Beside = 440;

    private static TournamentManager Tournament => Game.instance.tournamentManager;
    private static int CurrentDayIndex => DayAndWeekCalculator.DayIndex(ServerTime.GetCurrentServerTime());

    protected override void Layout(UIBuilder ui) => ui.LayoutTablePage(page =>
    {
        screenName = Texts.TournamentStandings;
        page.Tab(out globalToggle, Texts.BoardGlobal);
        page.Tab(out friendsToggle, Texts.BoardFriends);
        page.Tab(out hallOfFameToggle, Texts.HallOfFame);
        page.Ui.Box(headers => LeaderboardEntry.LayoutHeaders(headers, out mScoreHeader), "Heads")
            .AlongTop(32, 132, 24, Beside);
        page.RowList(out leaderboards).Fill(24, 168, Beside, 24);
        page.Ui.Text(out noFriendsLabel, Texts.TournamentNoFriends, TextStyles.Text, TextColour.Soft)
            .AlongTop(60, 232, 40, Beside + 24).Hidden();
        noFriendsLabel.Wrap = true;
        page.Ui.Column(side =>
        {
            side.Row(time =>
            {
                time.TextLine(out tournamentCountdownTitle).Grow();
                time.Icon("clock", 16, TextColour.Soft);
                time.Name(out tournamentCountdown);
            }).Height(28);
            side.Row(max =>
            {
                max.TextLine(Texts.MostPoints).Grow();
                max.Name(out maxPoints);
            }).Height(28).GetNode(out maxAvailablePointsRow);
            side.Space(4);
            side.Add(out brackets).Grow();
            side.Space(8);
            side.Button(out prizesButton, Texts.TournamentPrizes, "trophy").Height(48);
        }, 0).Pad(20, 16, 20, 16).AlongRight(392, 24, 88, 24).On(Surface.Panel).GetNode(out mSidePanel);
        page.Ui.Add(out rewards).Right(24, 88, 392, 0);
    });

    public override void OnStart()
    {
        base.OnStart();
        leaderboards.OnReconnected = FetchLeaderboard;
        prizesButton.Clicked.Add(() => UIManager.instance.dialogBoxManager.GetDialog<MastersPrizesDialogBox>()?.Show());
        globalToggle.Changed.Add(on => Switch(on, LeaderboardType.Masters));
        friendsToggle.Changed.Add(on =>
        {
            if (on)
                Game.instance.retentionRewards.facebookRewards.OpenFriendsPage(
                    () => Switch(true, LeaderboardType.MastersFriends),
                    () => ToggleOf(mPreviousLeaderboard).SetWithoutEvent(true));
        });
        hallOfFameToggle.Changed.Add(on => Switch(on, LeaderboardType.HallOfFame));
    }

    public override void OnEnter()
    {
        var isInFrontend = Game.instance.stateManager.IsInState(EGameState.Frontend);
        navBarSettings = isInFrontend
            ? new() { showContinueButton = false, showCalendarButton = false }
            : PostRace.GetNavigationBarSettings(title: true);
        base.OnEnter();

        mPreviousLeaderboard = LeaderboardType.Masters;
        globalToggle.SetWithoutEvent(true);
        FetchLeaderboard();
    }

    private void FetchLeaderboard()
    {
        mFetchedLeaderboardDay = CurrentDayIndex;
        Game.instance.tournamentLeaderboards.GetLeaderboardsAsync(null);
        // Load the other leaderboards as well, because the hall of fame is one of them and not one of the tournament's.
        Game.instance.leaderboards.GetLeaderboardsAsync(static _ => { });
        TalkingToPlayfabDialogBox.ShowWhile(static () => IsFetching);
    }

    /// <summary>Whether the leaderboards are still being loaded. They are hidden in the meantime.</summary>
    private static bool IsFetching =>
        Game.instance.tournamentLeaderboards.isRunning || Game.instance.leaderboards.isRunning;

    public override void Refresh()
    {
        base.Refresh();
        ShowLeaderboard(mPreviousLeaderboard);
    }

    private Toggle ToggleOf(LeaderboardType type) => type switch
    {
        LeaderboardType.MastersFriends => friendsToggle,
        LeaderboardType.HallOfFame => hallOfFameToggle,
        _ => globalToggle,
    };

    private void Switch(bool on, LeaderboardType type)
    {
        if (!on) return;
        leaderboards.entries.ScrollToTop();
        ShowLeaderboard(type);
    }

    private void ShowLeaderboard(LeaderboardType type)
    {
        var isHallOfFame = type == LeaderboardType.HallOfFame;
        mPreviousLeaderboard = type;
        leaderboards.SetActive(!IsFetching);
        leaderboards.Setup(type);
        noFriendsLabel.SetActive(type == LeaderboardType.MastersFriends
            && Game.instance.leaderboards.GetRows(type).All(static row => row.IsOwnTeam));
        mScoreHeader.SetLocalisedText(isHallOfFame ? Texts.CareerPoints : Texts.PointsHead);
        brackets.Setup();
        rewards.SetActive(isHallOfFame);
        rewards.seasonCountdownRow.SetActive(false);
        rewards.Setup(type);
        // Leaves room at the bottom for the button to continue, which the page has after a race.
        var bottomMargin = navBarSettings.showContinueButton ? 96 : 24;
        new PlacedElement(rewards.Node).BottomRight(24, bottomMargin, 392, rewards.ContentHeight);
        new PlacedElement(mSidePanel).AlongRight(392, 24, 88,
            isHallOfFame ? bottomMargin + rewards.ContentHeight + 16 : bottomMargin);
        maxAvailablePointsRow.SetActive(!isHallOfFame && Tournament.TournamentActive);
        maxPoints.SetLocalisedText(Texts.PointsTotal, Tournament.GetMaxAvailablePointsToCurrentDay());
        tournamentCountdownTitle.SetLocalisedText(Tournament.TournamentActive
            ? Texts.TournamentEndsIn
            : Texts.TournamentStartsIn);
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        // Loads the leaderboards again when a new day begins, because the last races of the previous day were only
        // counted at its end.
        if (mFetchedLeaderboardDay != CurrentDayIndex) FetchLeaderboard();
        GameUtility.FormatTimeSpan(
            Tournament.TournamentActive
                ? Tournament.GetTournamentEndCountdown()
                : Tournament.GetTournamentStartCountdown(), tournamentCountdown);
    }
}

/// <summary>The prizes for each range of places, the best first, and the range that the player is in.</summary>
public class MastersLeaderboardBracketWidget : UIElement
{
    public MastersLeaderboardBracketEntry[] entries;
    private ScrollView mView = null!;

    private float Min => entries.Length * 34;

    protected override void Layout(UIBuilder ui)
    {
        ui.ScrollableArea(out mView).Fill();
        new UIBuilder(mView.Content)
            .Column(
                list => entries = list.AddMany<MastersLeaderboardBracketEntry>((int)TournamentBracketPercentage.Count),
                3).Fill();
    }

    /// <summary>
    /// Lets the rows share the height of the panel. If it is too small for all rows, the player can scroll them.
    /// </summary>
    protected override void OnLateFrame() => mView.Content.Rect.Height = Math.Max(mView.Node.Rect.Height, Min);

    public void Setup()
    {
        var rewards = Game.instance.tournamentManager.GetTournamentLeaderboardRewards();
        var playersPlaceRange = Game.instance.tournamentManager.CurrentOrLastPlayerPosition;
        UIBuilder.Fill(entries, rewards, (entry, reward) => entry.Setup(reward, reward == playersPlaceRange));
    }
}

public class MastersLeaderboardBracketEntry : UIElement
{
    public Label placeRangeLabel, prize;
    public Toggle achieved;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 32;
        ui.SelectableItem(out achieved, SelectableItemGraphic.ControlKind.Option, row =>
        {
            row.Text(out placeRangeLabel, "", TextStyles.NameSmall).Fill(12, 0, 160);
            row.Text(out prize, "", TextStyles.NameSmall, alignment: Align.End).Fill(120, 0, 12);
        }).Fill().With<CanvasGroup>(static group => group.CatchesTouches = false);
        new PlacedElement(Node).Grow();
    }

    public void Setup(TournamentLeaderboardRewardData placeRange, bool isPlayersPlaceRange)
    {
        placeRangeLabel.SetLocalisedText(TournamentManager.GetPlaceRangeName(placeRange.bracket));
        prize.Text = string.Join("   ", placeRange.rewards.types.Zip(placeRange.rewards.values)
            .Where(static reward => reward.First is TournamentRewardType.Cash or TournamentRewardType.TournamentTokens)
            .Select(static reward => UITournamentRewardItem.FormatReward(reward.First, reward.Second)));
        achieved.SetWithoutEvent(isPlayersPlaceRange);
        achieved.VisualState.FinishTransitions();
    }
}
