/*
 * Runs the leaderboard page: it chooses a board on entry, fetches the data and lays out rows,
 * headers, prizes and last week's winner for that board. OnEnter sets mPreviousLeaderboard and
 * starts the fetch; Refresh then draws that board, first through SetState and then through
 * SetupLeague, which depends on the state just set. A tab leads through Switch straight to
 * SetupLeague, without a new fetch. OnUpdate watches for the end of the week and of the event.
 * SeasonRewardsCalculatingPanel covers the time in which prizes are being calculated, and its
 * callback leads back to a fetch.
 */
using Career;

/// <summary>
/// Shows the leaderboards of the league, the world and the player's friends, and
/// the hall of fame, with the prizes for each place. If the player comes from an
/// event's page or from one of its races, only the event's leaderboard is shown.
/// </summary>
public class LeaderboardScreen : UIScreen
{
    /// <summary>
    /// The values serve as indexes into states and rewardStates, so their order matters.
    /// </summary>
    public enum State { Normal, Calculating }

    public static readonly string animatorPostRaceParameter = "PostRace";

    public Animator animator;
    /// <summary>
    /// SetState walks states and rewardStates with one index, so rewardStates needs at least as
    /// many elements as states.
    /// </summary>
    public Node[] states, rewardStates, hideOnLeaderboardFetching;
    public LeaderboardPanel leaderboards, hofLeaderboard;
    public LeaderboardRewardsPanel rewards;
    public LeaderboardLastSeasonWinner seasonWinner;
    public Node MainInfo, HofInfo, togglesObject;
    public SeasonRewardsCalculatingPanel calculatingRewardsPanel;
    public Toggle leagueToggle, globalToggle, friendsToggle, hallOfFameToggle;
    public Button infoButton;
    private Label mScoreHeader = null!;
    private Node mHeaders = null!;
    public Label noFriendsLabel;

    /// <summary>
    /// The width to the right of the rows, which is reserved for last season's winner and the prizes.
    /// </summary>
    private const float Beside = 464;

    /// <summary>
    /// Written by SetState and read by SetupLeague, which therefore must run second.
    /// </summary>
    private State mState;
    /// <summary>
    /// The board on show. SetupLeague updates it as its last step, so until then it still names the
    /// board before; OnEnter sets it ahead of the first drawing. Fetching, refreshing, the info
    /// button and a cancelled switch to the friends' board all go by it.
    /// </summary>
    private LeaderboardType mPreviousLeaderboard;

    /// <summary>
    /// The number of the event from whose page the player came;
    /// -1 if it is over by now, null if he came from elsewhere.
    /// </summary>
    private int? mEvent;

    /// <summary>
    /// Null while no event is running, which OnUpdate uses to notice that the event has ended.
    /// </summary>
    private static int? EventOccurrenceNumber => Game.instance.eventManager is var events && events.IsEventRunning()
        ? EventSchedule.GetOccurrenceNumber(events.GetEventData()!)
        : null;

    private static bool AreResultsBeingCalculated =>
        Game.instance.seasonRewardsManager.results.RewardsToCollect == EndSeasonRewardsStatus.Calculating;

    protected override void Layout(UIBuilder ui) => ui.LayoutTablePage(page =>
    {
        screenName = Texts.Leaderboard;
        navBarSettings = new() { showContinueButton = false };
        page.Tab(out leagueToggle, Texts.League);
        page.Tab(out globalToggle, Texts.BoardGlobal);
        page.Tab(out friendsToggle, Texts.BoardFriends);
        page.Tab(out hallOfFameToggle, Texts.HallOfFame);
        togglesObject = leagueToggle.Node.Parent!;
        page.Ui.Box(headers => LeaderboardEntry.LayoutHeaders(headers, out mScoreHeader), "Heads")
            .AlongTop(32, 132, 24, Beside).GetNode(out mHeaders);
        page.RowList(out leaderboards).Fill(24, 168, Beside, 24).With(out animator);
        // Lies exactly over the other list. SetupLeague shows at most one of the two, and the hall
        // of fame keeps its own rows and scroll position.
        page.RowList(out hofLeaderboard).Fill(24, 168, Beside, 24);
        page.Ui.IconButton(out infoButton, "info", 40).Right(Beside, 84, 40, 40);
        infoButton.EnterKeyRole = EnterKeyRole.Ignored;
        page.Ui.Add(out seasonWinner).AlongRight(408, 24, 88, 418);
        page.Ui.Add(out rewards).BottomRight(24, 24, 408, 378);
        page.Ui.Add(out calculatingRewardsPanel).Centre(640, 170).Hidden();
        page.Ui.Text(out noFriendsLabel, Texts.NoFriendsYet, TextStyles.Text, TextColour.Soft)
            .AlongTop(60, 232, 40, Beside + 24).Hidden();
        noFriendsLabel.Wrap = true;
        // These two nodes belong to the prizes panel, so they exist only after it has been added
        // above. SetupLeague switches them from here, not the panel itself.
        MainInfo = rewards.seasonCountdownRow;
        HofInfo = rewards.hallOfFameInfo;
        // Each array holds an element for Normal only; Calculating has none, and so hides them
        // all.
        states = [leaderboards.Node];
        rewardStates = [rewards.Node];
        hideOnLeaderboardFetching = [leaderboards.Node];
    });

    /// <summary>
    /// Wires the page once its controls exist. Both lists and the calculating panel lead back to
    /// FetchLeaderboard when the connection or the prizes are there again.
    /// </summary>
    public override void OnStart()
    {
        base.OnStart();
        animator.Add(animatorPostRaceParameter, CommonNodeAnimations.SlideIn);
        calculatingRewardsPanel.OnSeasonRewardRefreshed = OnSeasonRewardRefreshed;
        leaderboards.OnReconnected = hofLeaderboard.OnReconnected = FetchLeaderboard;
        leagueToggle.Changed.Add(on => Switch(on, LeaderboardType.League));
        globalToggle.Changed.Add(on => Switch(on, LeaderboardType.Global));
        hallOfFameToggle.Changed.Add(on => Switch(on, LeaderboardType.HallOfFame));
        // The friends' tab doesn't call Switch directly, because the friends page may have to be
        // opened first.
        friendsToggle.Changed.Add(OnFriendsToggle);
        // The mode is chosen at the time of the click, so the dialog fits the board then on show:
        // leagues with prizes for League, and only the rules for the others.
        infoButton.Clicked.Add(() => UIManager.instance.dialogBoxManager.GetDialog<LeaderboardRulesDialogBox>()?.Show(
            mPreviousLeaderboard == LeaderboardType.League
                ? LeaderboardRulesDialogBox.Mode.Leagues
                : LeaderboardRulesDialogBox.Mode.InfoOnly));
    }

    /// <summary>
    /// Decides between an event's board and the ordinary ones. After a race the game mode tells; on
    /// the way back mEvent still holds the answer of the last entry; otherwise the previous screen
    /// does. After a race mEvent becomes null, so OnUpdate doesn't close the page when the event
    /// ends.
    /// </summary>
    public override void OnEnter()
    {
        var isInFrontend = !IsAfterRace;
        navBarSettings = isInFrontend
            ? new() { showContinueButton = false, showMenu = true }
            : PostRace.GetNavigationBarSettings(title: true);
        base.OnEnter();
        // A player who comes back, for example from the shop or the settings, sees the same board as before.
        bool isEventLeaderboard;
        if (!isInFrontend)
            isEventLeaderboard = MultiplayerClient.instance.data.mGameMode == GameModes.Event;
        else if (UIManager.instance.navigationType == UIManager.NavigationType.Back)
            isEventLeaderboard = mEvent != null;
        else
            isEventLeaderboard = UIManager.instance.previousScreenName == nameof(EventsScreen);
        // If the event is over by now, sets its number to -1, so that OnUpdate closes the page.
        mEvent = isInFrontend && isEventLeaderboard ? EventOccurrenceNumber ?? -1 : null;
        // Every entry without an event starts at League.
        mPreviousLeaderboard = isEventLeaderboard ? LeaderboardType.Event : LeaderboardType.League;
        // Set without an event, since Switch would otherwise draw the board before the fetch below
        // has begun. For Event, ToggleOf gives the league's tab, but the tabs are then hidden.
        ToggleOf(mPreviousLeaderboard).SetWithoutEvent(true);
        togglesObject.SetActive(!isEventLeaderboard);
        infoButton.SetActive(!isEventLeaderboard);
        animator.SetBool(animatorPostRaceParameter, !isInFrontend);
        FetchLeaderboard();
    }

    /// <summary>
    /// An event's board and the others come from different services. Neither call is given a
    /// callback that draws anything; the new rows appear when Refresh or a tab runs SetupLeague.
    /// </summary>
    private void FetchLeaderboard()
    {
        if (mPreviousLeaderboard == LeaderboardType.Event)
            Game.instance.eventManager.TryRefreshLeaderboardsAsync(null, IsAfterRace);
        else
            Game.instance.leaderboards.GetLeaderboardsAsync(static _ => { });
        TalkingToPlayfabDialogBox.ShowWhile(static () => IsFetching);
    }

    /// <summary>
    /// Covers both sources, so the waiting dialog needn't know which of them was asked.
    /// </summary>
    private static bool IsFetching =>
        Game.instance.eventManager.IsSyncingLeaderboards || Game.instance.leaderboards.isRunning;
    /// <summary>
    /// Any state other than the frontend counts as after a race.
    /// </summary>
    private static bool IsAfterRace => !Game.instance.stateManager.IsInState(EGameState.Frontend);

    /// <summary>
    /// The order matters: SetupLeague reads the state that SetState stores, and it switches the
    /// list on, so hiding the list during a fetch has to come last. An event's board never enters
    /// Calculating, because the weekly results don't concern it.
    /// </summary>
    public override void Refresh()
    {
        base.Refresh();
        SetState(mPreviousLeaderboard != LeaderboardType.Event && AreResultsBeingCalculated
            ? State.Calculating
            : State.Normal);
        SetupLeague(mPreviousLeaderboard);
        // After a race, hides the leaderboard until it includes that race.
        if (IsAfterRace && IsFetching) GameUtility.SetActive(hideOnLeaderboardFetching, false);
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        // If the leaderboards' week ends while this page is open, requests the week's results.
        if (Game.instance.seasonRewardsManager.isOutOfDate)
            Game.instance.seasonRewardsManager.CheckForSeasonResults(_ => OnSeasonRewardRefreshed());
        // When the event ends, closes the page with its leaderboard.
        if (mEvent != null && mEvent != EventOccurrenceNumber) ReturnToPreviousPage();
    }

    private void OnSeasonRewardRefreshed()
    {
        // The answer may arrive after the player has left the page; then there is nothing to
        // fetch, nor a waiting dialog to show.
        if (UIManager.instance.currentScreen == this) FetchLeaderboard();
    }

    private void Switch(bool on, LeaderboardType type)
    {
        // The tab that is switched off raises the event too, and must not draw its board.
        if (!on) return;
        (type == LeaderboardType.HallOfFame ? hofLeaderboard : leaderboards).entries.ScrollToTop();
        SetupLeague(type);
    }

    /// <summary>
    /// The first callback shows the friends' board. The second selects the former tab again,
    /// silently; mPreviousLeaderboard still names it, because SetupLeague hasn't run for Friends.
    /// </summary>
    private void OnFriendsToggle(bool on)
    {
        if (on)
            Game.instance.retentionRewards.facebookRewards.OpenFriendsPage(() => Switch(true, LeaderboardType.Friends),
                () => ToggleOf(mPreviousLeaderboard).SetWithoutEvent(true));
    }

    /// <summary>
    /// Event and the types without a tab fall back to the league's tab.
    /// </summary>
    private Toggle ToggleOf(LeaderboardType type) => type switch
    {
        LeaderboardType.Global => globalToggle,
        LeaderboardType.Friends => friendsToggle,
        LeaderboardType.HallOfFame => hallOfFameToggle,
        _ => leagueToggle,
    };

    public void SetState(State state)
    {
        mState = state;
        mHeaders.SetActive(state == State.Normal);
        calculatingRewardsPanel.SetActive(state == State.Calculating);
        // Shows the element whose index equals the state. Normal is 0 and shows the first element;
        // Calculating is 1, which no element has, so both the rows and the prizes disappear.
        for (var i = 0; i < states.Length; i++)
        {
            states[i].SetActive(i == (int)state);
            rewardStates[i].SetActive(i == (int)state);
        }
    }

    /// <summary>
    /// Draws a board from data already held, without fetching. Call it after SetState, and again
    /// whenever the state or the data changes.
    /// </summary>
    public void SetupLeague(LeaderboardType type)
    {
        var isHallOfFame = type == LeaderboardType.HallOfFame;
        var areResultsBeingCalculated = mState == State.Calculating;
        leaderboards.SetActive(!isHallOfFame && !areResultsBeingCalculated);
        // All is also true for an empty list, so the hint appears both when there are no rows and
        // when the player's own team is the only one.
        noFriendsLabel.SetActive(!areResultsBeingCalculated && type == LeaderboardType.Friends
            && Game.instance.leaderboards.GetRows(type).All(static row => row.IsOwnTeam));
        hofLeaderboard.SetActive(isHallOfFame && !areResultsBeingCalculated);
        HofInfo.SetActive(isHallOfFame);
        mScoreHeader.SetLocalisedText(type switch
        {
            LeaderboardType.HallOfFame => Texts.CareerPoints,
            LeaderboardType.Event => Texts.PointsHead,
            _ => Texts.WonThisWeek,
        });
        MainInfo.SetActive(!isHallOfFame);
        (isHallOfFame ? hofLeaderboard : leaderboards).Setup(type);
        // Has to run before the panel is placed, because it calculates ContentHeight. With a
        // winner above, the offset from the bottom is 402 less the height, so the top edge stays
        // put while the height varies: 378 gives an offset of 24, and 281 gives 121.
        rewards.Setup(type);
        rewards.SetActive(mState == State.Normal);
        // If last week's winner isn't shown, the prizes move up to the top.
        if (Game.instance.leaderboards.GetLastWeeksWinner(type) == null)
            new PlacedElement(rewards.Node).Right(24, 88, 408, rewards.ContentHeight);
        else
            new PlacedElement(rewards.Node).BottomRight(24, 402 - rewards.ContentHeight, 408, rewards.ContentHeight);
        seasonWinner.Setup(type);
        // Comes after the winner's own Setup, so that hiding has the last word while results are
        // calculated.
        if (areResultsBeingCalculated) seasonWinner.SetActive(false);
        mPreviousLeaderboard = type;
    }
}

/// <summary>
/// Shows how long the backend still needs to calculate last week's prizes. When that time is over, requests the prizes
/// again.
/// </summary>
public sealed class SeasonRewardsCalculatingPanel : UIElement
{
    public UITextCountdown countdown;

    /// <summary>
    /// Starts as an empty action, so OnFrame can call it without a null check before the page sets
    /// its own.
    /// </summary>
    public Action OnSeasonRewardRefreshed { get; set; } = () => { };

    protected override void Layout(UIBuilder ui) => ui.Column(column =>
    {
        column.Icon("clock", 44, TextColour.Soft);
        column.Text(out _, Texts.SeasonCounted, TextStyles.Title, alignment: Align.Centre);
        column.Text(out _, Texts.PrizesReadyIn, TextStyles.Text, TextColour.Soft, Align.Centre);
        column.Text(out _, "", TextStyles.SlantedNameLarge, alignment: Align.Centre).With(out countdown);
    }, 12).Fill();

    /// <summary>
    /// The prizes being calculated belong to the week before the current one, hence the index less
    /// 1: in week 57 it counts down to the prize time of week 56. It is set anew each time the
    /// panel appears.
    /// </summary>
    protected override void OnActivate() =>
        countdown.Set(ServerTime.GetCorrectedLocalTimeOffset(Career.DayAndWeekCalculator.GetLeaderboardPrizeTime(
                Career.DayAndWeekCalculator.GetLeaderboardWeekIndex(ServerTime.GetCurrentServerTime()) - 1)),
            UITextCountdown.TextUpdateRate.Seconds);

    protected override void OnFrame()
    {
        if (!countdown.isFinished) return;
        // Cleared before the request, so that the next frame doesn't send it again; only a
        // countdown that finishes anew leads to another one.
        countdown.isFinished = false;
        Game.instance.seasonRewardsManager.CheckForSeasonResults(_ => OnSeasonRewardRefreshed());
    }
}
