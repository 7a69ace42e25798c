/*
 * Follows the weekly cycle of both kinds of ban and answers which strategies are banned now. The
 * schedule arrives through SetupGmaData and SetupVotesList; RefreshBans then picks the current
 * events, derives the vote times and rebuilds the combined list that IsStratagyBanned reads.
 * Update moves each kind from PreVoting through InVoting to PostVoting and, when the ban ends, on
 * to the next event through Tick. If the schedule has run out, Tick loads it again. The player's
 * own record of submitted and observed bans keeps him from being asked or notified twice.
 */
using Career;
using NotificationType = PopupNotificationQueue.NotificationType;

/// <summary>
/// The governing body (GMA) bans strategies for a week at a time. A public vote decides
/// on one of them. In the top tier, some teams may each ban a further strategy. The
/// server decides; this class keeps the dates, the votes and the current bans.
/// </summary>
public sealed partial class GmaManager
{
    /// <summary>
    /// None is the state before an event is set up. UpdateVoteState does nothing in it.
    /// </summary>
    public enum VoteState { None, PreVoting, InVoting, PostVoting }

    /// <summary>
    /// Public and T7 are also the indexes into mStateData, so they must stay 0 and 1. None has no
    /// entry there.
    /// </summary>
    public enum BanType { Public, T7, None }

    /// <summary>
    /// Count is the size of the arrays that are indexed by type, so it has to stay last.
    /// </summary>
    public enum FetchType { TitleData, PlayerVote, VoteCounts, T7Profiles, Count }

    /// <summary>
    /// The dates and the current stage of a vote on which strategy is banned next. The dates are on the device's clock.
    /// </summary>
    public sealed class GmaStateData
    {
        /// <summary>
        /// VoteTickTime is the moment when the current ban ends and the next event takes over.
        /// </summary>
        public DateTime VoteOpenTime, VoteCloseTime, VoteTickTime;
        public VoteState VoteState;
    }

    private const int FirstSeriesWithStrategyBansByVote = 1, FirstSeriesWithStrategyBansByTeams = 6;

    private T7BanEvent[] mT7BanEvents = [];
    /// <summary>
    /// The next event is looked up when voting opens, and it is the one that the teams' choices go
    /// into.
    /// </summary>
    private T7BanEvent? mCurrentT7BanEvent, mNextT7BanEvent;
    private PublicBanEvent[] mPublicBanEvents = [];
    private PublicBanEvent? mCurrentPublicBanEvent;
    /// <summary>
    /// The option that the player voted for, 0 or 1; null if no vote is known.
    /// </summary>
    private int? mVoteCasted;
    private readonly int[] mPublicVoteCounts = new int[2];
    private readonly GmaStateData[] mStateData = [new(), new()];
    /// <summary>
    /// Null until ProcessPlayerTitleData has run or the player submits or observes a ban.
    /// </summary>
    private GMAPlayerData? mPlayerGmaData;
    private DateTime mLastFetchTime;
    private readonly List<string> mBannedStratsCombined = [];
    private GMABalanceData mBalanceData = new();
    private GMAVoteOptionData[] mPublicVotesList = [];
    private string[] mPublicVoteOptions = [];

    public event Action<VoteState>? PublicVoteStateChanged, T7VoteStateChanged;
    public event Action<int>? PlayerCastPublicVote;

    /// <summary>
    /// Raised when new vote counts have arrived. Passes the votes for the first option, the votes for the
    /// second option, and whether pages show them without an animation. The last value is always false.
    /// </summary>
    public event Action<int, int, bool>? PublicVoteCountsUpdated;

    private static DateTime Now => Services.Current.Clock.UtcNow;
    /// <summary>
    /// Without a player the result is -1, which is below both first series, so no ban applies.
    /// </summary>
    private static int Series => Game.instance.player?.playerChampionshipData?.currentSeriesID ?? -1;
    private static DateTime ToLocalTime(long serverTime) => ServerTime.GetCorrectedLocalTimeOffset(serverTime);

    /// <summary>Whether the player still has to choose a strategy that will be banned in the top tier.</summary>
    public bool mPlayerCanSelectT7Stat { get; private set; }

    // ---- Set-up ----

    public void SetupGmaData(GMAData data)
    {
        // This replaces just the schedule. The current events still come from the old one until
        // RefreshBans runs.
        mPublicBanEvents = data.PublicBanEvents;
        mT7BanEvents = data.T7BanEvents;
    }

    public void SetupVotesList(GMAVoteOptionData[] votes) => mPublicVotesList = votes;
    public void SetupGmaBalanceData(GMABalanceData balance) => mBalanceData = balance;

    public void ProcessPlayerTitleData() => mPlayerGmaData =
        Game.instance.userDataManager.GetDataOrDefault(PlayerDataKeys.GMA_DATA, new GMAPlayerData());

    public void OnTitleDataLoaded() => RefreshBans(true);

    public void RefreshBans(bool retrieveVotes)
    {
        // The combined list has to come last, since it is built from the current events that the
        // first two calls set.
        RefreshPublicVote(retrieveVotes);
        RefreshT7Vote();
        CalculateCombinedBannedStrats();
    }

    public void RefreshPublicVote(bool retrieveVotes)
    {
        SetupCurrentPublicBanEvent();
        if (!retrieveVotes) return;
        // If the schedule has no strategy ban for today, a new week
        // has begun since the login. Load the new week's bans first.
        if (mCurrentPublicBanEvent == null)
        {
            FetchData(FetchType.TitleData);
            return;
        }
        // Both requests pass the StatVersion of the current event, so that event must be set up
        // first.
        FetchData(FetchType.PlayerVote);
        FetchData(FetchType.VoteCounts);
    }

    public void RefreshT7Vote()
    {
        SetupCurrentT7BanEvent();
        if (mCurrentT7BanEvent is { } current && Array.Exists(current.BannedT7Strats, IsPlayerProfileMissing))
            FetchData(FetchType.T7Profiles);
    }

    /// <summary>
    /// A ban without a player ID doesn't count as missing, since there is nobody whose profile
    /// could be loaded.
    /// </summary>
    private static bool IsPlayerProfileMissing(GmaBannedT7Strat strategyBan) =>
        strategyBan is { PlayerId.Length: > 0, PlayerProfile: null };

    public void SetupCurrentPublicBanEvent()
    {
        // Takes the first event that hasn't ended, which relies on the schedule being in order of
        // time. If events end in 3 and in 10 days, the first of them is current.
        mCurrentPublicBanEvent = Array.Find(mPublicBanEvents,
            strategyBanEvent => ToLocalTime(strategyBanEvent.BanEndTime) > Now);
        // Without a current event, the vote options, times and stage keep their old values.
        if (mCurrentPublicBanEvent is not { } current) return;
        // A week outside the list gives no options, and GetPublicVoteOption then returns an empty
        // text.
        mPublicVoteOptions = mPublicVotesList.ElementAtOrDefault(current.WeekIndex)?.StratIds ?? [];
        SetupStrategyVoteTimes(BanType.Public, current, mBalanceData.GMAPublicVoteCloseOffset);
    }

    public void SetupCurrentT7BanEvent()
    {
        mCurrentT7BanEvent =
            Array.Find(mT7BanEvents, strategyBanEvent => ToLocalTime(strategyBanEvent.BanEndTime) > Now);
        mPlayerCanSelectT7Stat = false;
        // SetBanState ignores a state that is already set. Resetting it here makes the stage count
        // as new, so that the next event and the player's right to choose are worked out again.
        // Without a current event the state stays None, and Update leaves it alone.
        mStateData[(int)BanType.T7].VoteState = VoteState.None;
        if (mCurrentT7BanEvent is { } current)
            SetupStrategyVoteTimes(BanType.T7, current, mBalanceData.GMAT7VoteCloseOffset);
    }

    private void SetupStrategyVoteTimes(BanType kind, BanEvent strategyBanEvent, long secondsFromVoteCloseToBanEnd)
    {
        var state = mStateData[(int)kind];
        state.VoteOpenTime = ToLocalTime(strategyBanEvent.BanVoteOpenTime);
        state.VoteTickTime = ToLocalTime(strategyBanEvent.BanEndTime);
        // The closing time is counted back from the end of the ban: with 7200 seconds, voting
        // closes two hours before it.
        state.VoteCloseTime = state.VoteTickTime.AddSeconds(-secondsFromVoteCloseToBanEnd);
        // At the exact opening time voting is open, and at the exact closing time it is closed.
        var voteState = Now < state.VoteOpenTime ? VoteState.PreVoting
            : Now < state.VoteCloseTime ? VoteState.InVoting
            : VoteState.PostVoting;
        SetBanState(kind, voteState);
    }

    // ---- The stages of a vote ----

    public void SetBanState(BanType kind, VoteState state)
    {
        // Listeners hear of a stage just once, although refreshes may set it repeatedly.
        if (mStateData[(int)kind].VoteState == state) return;
        mStateData[(int)kind].VoteState = state;
        if (kind == BanType.Public)
        {
            PublicVoteStateChanged?.Invoke(state);
            return;
        }
        if (state == VoteState.PostVoting) mPlayerCanSelectT7Stat = false;
        if (state == VoteState.InVoting)
        {
            // FindLast takes the latest event that hasn't ended, apart from the current one. It is
            // null if the schedule ends with the current week.
            mNextT7BanEvent = Array.FindLast(mT7BanEvents,
                strategyBanEvent =>
                    strategyBanEvent != mCurrentT7BanEvent && ToLocalTime(strategyBanEvent.BanEndTime) > Now);
            // Needs mNextT7BanEvent, so it has to follow the assignment above.
            CheckCanSelectStratToBan();
        }
        // Raised last, so that listeners already see the updated mPlayerCanSelectT7Stat.
        T7VoteStateChanged?.Invoke(state);
    }

    public void Update()
    {
        UpdateVoteState(BanType.Public);
        UpdateVoteState(BanType.T7);
    }

    /// <summary>
    /// Each call moves a vote by one stage at most. The changes that rely on the schedule wait
    /// until no data is being loaded; closing a vote doesn't.
    /// </summary>
    public void UpdateVoteState(BanType kind)
    {
        var state = mStateData[(int)kind];
        switch (state.VoteState)
        {
            // A T7 vote opens only if the schedule already holds another event that hasn't ended,
            // because the choices are made for that one. Until then the vote stays in PreVoting,
            // and Tick loads the schedule again.
            case VoteState.PreVoting when Now > state.VoteOpenTime && !IsFetchingData:
                if (kind == BanType.Public
                    || Array.Exists(mT7BanEvents,
                        strategyBanEvent => strategyBanEvent != mCurrentT7BanEvent
                            && ToLocalTime(strategyBanEvent.BanEndTime) > Now))
                    SetBanState(kind, VoteState.InVoting);
                else
                    Tick(kind, true);
                break;
            case VoteState.InVoting when Now > state.VoteCloseTime:
                SetBanState(kind, VoteState.PostVoting);
                break;
            // For the public vote, any event that hasn't ended is good enough to move on. The T7
            // event must also pass IsValid; otherwise the schedule is loaded again.
            case VoteState.PostVoting when Now > state.VoteTickTime && !IsFetchingData:
                if (kind == BanType.Public)
                {
                    // The counts and the player's vote belong to the week that has just ended, so
                    // they must be gone before the next one starts.
                    Array.Clear(mPublicVoteCounts);
                    mVoteCasted = null;
                    Tick(kind,
                        !Array.Exists(mPublicBanEvents,
                            strategyBanEvent => ToLocalTime(strategyBanEvent.BanEndTime) > Now));
                }
                else
                    Tick(kind,
                        !IsValid(Array.Find(mT7BanEvents,
                            strategyBanEvent => ToLocalTime(strategyBanEvent.BanEndTime) > Now)));
                break;
        }
    }

    private void Tick(BanType kind, bool isBanScheduleOutdated)
    {
        if (isBanScheduleOutdated)
        {
            // The schedule of strategy bans lacks a valid entry for this week or the next.
            // Load the schedule again, but at most once a minute, not in every frame.
            if ((Now - mLastFetchTime).Duration() < TimeSpan.FromMinutes(1)) return;
            // Both kinds share this time. Duration ignores the sign of the difference, so a device
            // clock set back by an hour doesn't block loading for an hour.
            mLastFetchTime = Now;
            FetchData(FetchType.TitleData);
            return;
        }
        // RefreshT7Vote may start to load profiles, which is why IsFetchingData is checked again
        // below.
        if (kind == BanType.Public)
            SetupCurrentPublicBanEvent();
        else
            RefreshT7Vote();
        CalculateCombinedBannedStrats();
        // FetchComplete announces the ban once the load ends, so it isn't announced here without
        // its profiles.
        if (IsFetchingData) return;
        AttemptToShowNewBanNotification();
        CurrentVotingPage?.Refresh();
    }

    /// <summary>The page with the votes; null if it isn't open.</summary>
    private static GMAOverviewScreen? CurrentVotingPage =>
        UIManager.InstanceExists ? UIManager.instance.currentScreen as GMAOverviewScreen : null;

    // ---- Banned strategies ----

    private static bool IsValid(PublicBanEvent? strategyBanEvent) =>
        strategyBanEvent is { BannedPublicStratId.Length: > 0 };

    /// <summary>
    /// One entry without a strategy makes the whole event invalid, as do an empty list and a
    /// reached limit. None of its bans apply then.
    /// </summary>
    private static bool IsValid(T7BanEvent? strategyBanEvent) =>
        strategyBanEvent is { LimitHit: false, BannedT7Strats.Length: > 0 }
        && Array.TrueForAll(strategyBanEvent.BannedT7Strats,
            strategyBan => strategyBan.BannedStratId is { Length: > 0 });

    public void CalculateCombinedBannedStrats()
    {
        // In series 3 the list gets just the public ban, in series 6 and above also those of the
        // teams. A strategy banned both ways is listed once.
        mBannedStratsCombined.Clear();
        if (Series >= FirstSeriesWithStrategyBansByVote && IsValid(mCurrentPublicBanEvent))
            mBannedStratsCombined.Add(mCurrentPublicBanEvent!.BannedPublicStratId);
        if (Series < FirstSeriesWithStrategyBansByTeams || !IsValid(mCurrentT7BanEvent)) return;
        foreach (var strategyBan in mCurrentT7BanEvent!.BannedT7Strats)
            if (!mBannedStratsCombined.Contains(strategyBan.BannedStratId))
                mBannedStratsCombined.Add(strategyBan.BannedStratId);
    }

    public bool IsStratagyBanned(string stratId) => mBannedStratsCombined.Contains(stratId);
    public bool AreStratagiesBanned() => mBannedStratsCombined.Count > 0;

    /// <summary>
    /// The public ban takes precedence if a strategy is banned both ways. The first check reads the
    /// combined list, so bans that don't apply in the player's series give None.
    /// </summary>
    public BanType GetBannedStrategyType(string stratId)
    {
        if (!IsStratagyBanned(stratId)) return BanType.None;
        if (mCurrentPublicBanEvent?.BannedPublicStratId == stratId) return BanType.Public;
        return mCurrentT7BanEvent != null && Series >= FirstSeriesWithStrategyBansByTeams ? BanType.T7 : BanType.None;
    }

    /// <summary>
    /// Checks cars 0 and 1. A car without a strategy counts as valid.
    /// </summary>
    public bool AreEquippedStratsValid() => !Enumerable.Range(0, 2).Any(HasBannedStrategy);

    /// <summary>
    /// Cards from earlier series qualify unless they are banned. Within the current series,
    /// UnlockClass must be greater than the number of highestClass: if that is 1, a card with 2
    /// qualifies and a card with 1 doesn't.
    /// </summary>
    public List<StrategyBalanceData> GetAvailableUnbannedStrats()
    {
        var progress = Game.instance.player.playerChampionshipData;
        return
        [
            .. Game.instance.balanceDataManager.GetAllValidStrategyCards().Where(card => !IsStratagyBanned(card.ID)
                && (card.UnlockSeries < Series
                    || (card.UnlockSeries == Series && card.UnlockClass > (int)progress.highestClass)))
        ];
    }

    // ---- Data for the pages ----

    public bool IsCurrentBanValid(BanType kind) =>
        kind == BanType.Public ? IsValid(mCurrentPublicBanEvent) : IsValid(mCurrentT7BanEvent);

    public VoteState GetCurrentVoteState(BanType kind) => mStateData[(int)kind].VoteState;
    public bool IsInPublicVoting => GetCurrentVoteState(BanType.Public) == VoteState.InVoting;
    public bool IsPublicVotingClosed => GetCurrentVoteState(BanType.Public) == VoteState.PostVoting;
    /// <summary>
    /// The countdowns turn negative once their time has passed.
    /// </summary>
    public TimeSpan GetVoteOpenCountdown(BanType kind) => mStateData[(int)kind].VoteOpenTime - Now;
    public TimeSpan GetVoteCloseCountdown(BanType kind) => mStateData[(int)kind].VoteCloseTime - Now;
    public TimeSpan GetVoteTickCountdown(BanType kind) => mStateData[(int)kind].VoteTickTime - Now;

    /// <summary>
    /// Without a current event the stored times may be left over from an earlier one, so the result
    /// is zero instead.
    /// </summary>
    public TimeSpan GetTimeRemainingOnBanType(BanType kind) =>
        GetThisWeeksStrategyBans(kind) == null ? TimeSpan.Zero : GetVoteTickCountdown(kind);

    private BanEvent? GetThisWeeksStrategyBans(BanType kind) =>
        kind == BanType.Public ? mCurrentPublicBanEvent : mCurrentT7BanEvent;

    /// <summary>
    /// An index without an option gives an empty text. GetPublicVoteCount, in contrast, throws for
    /// anything but 0 and 1.
    /// </summary>
    public string GetPublicVoteOption(int i) => mPublicVoteOptions.ElementAtOrDefault(i) ?? "";
    public int GetPublicVoteCount(int i) => mPublicVoteCounts[i];
    public int? CurrentStratVoted => mVoteCasted;
    public string PublicBannedStrat => mCurrentPublicBanEvent?.BannedPublicStratId ?? "";
    public int PublicBannedStratPercent => mCurrentPublicBanEvent?.BannedPublicStratPerc ?? 0;
    /// <summary>
    /// Zero is also the index of the first option, so IsCurrentBanValid has to tell whether there
    /// is a ban at all.
    /// </summary>
    public int PublicBannedStratOptionIndex => mCurrentPublicBanEvent?.BannedPublicStratOptionIndex ?? 0;
    public GmaBannedT7Strat[] Tier7BannedStrats => mCurrentT7BanEvent?.BannedT7Strats ?? [];
    public bool PlayerHasUnassignedStrat => mPlayerCanSelectT7Stat;

    /// <summary>The strategy that the player has chosen to ban next week; empty if he hasn't chosen yet.</summary>
    public string StrategyBannedByPlayer =>
        mNextT7BanEvent is { } next && mPlayerGmaData is { } own && own.LastSubmittedT7BanEnd == next.BanEndTime
            ? own.LastSubmittedT7Strat
            : "";

    // ---- The player's votes ----

    public void CheckCanSelectStratToBan()
    {
        if (mNextT7BanEvent is not { } next) return;
        var playerID = MultiplayerClient.instance.data.mPlayfabPlayerID;
        // Continues only if the next event has an entry for this player and its strategy is still
        // empty. A player without an entry may not ban anything.
        if (Array.Find(next.BannedT7Strats, strategyBan => strategyBan.PlayerId == playerID) is not
            { BannedStratId: null or "" })
            return;
        // The loaded schedule may not show his choice yet, but his own record does. This keeps him
        // from being asked again for the same week.
        if (mPlayerGmaData?.LastSubmittedT7BanEnd == next.BanEndTime) return;
        // If the limit is reached, he gets a notice instead of a choice. Confirming it submits an
        // empty choice through ShowT7BanLimitPopup.
        if (!next.LimitHit)
            mPlayerCanSelectT7Stat = true;
        else if (!Game.instance.popupNotificationQueue.IsNotificationInQueue(NotificationType.GMAT7BanLimit))
            Game.instance.popupNotificationQueue.AddNotificationToQueue(NotificationType.GMAT7BanLimit);
    }

    /// <summary>
    /// A null strategy means that the player bans nothing, as when the limit has been reached.
    /// </summary>
    public void SubmitStratToBan(string? stratId)
    {
        BackendClient.Send(server => server.GMA_SUBMIT_BANNED_STRAT(new() { StratId = stratId }), reply =>
        {
            if (WasVoteRefused(reply))
            {
                // Other players have banned strategies in the meantime, and no more can be banned for
                // next week. Load the schedule of bans again, so that the game learns this. Otherwise
                // it would ask the player to ban a strategy each time that he wants to race.
                FetchData(FetchType.TitleData);
                return;
            }
            mPlayerGmaData ??= new();
            // The end of the ban identifies the week. StrategyBannedByPlayer and
            // CheckCanSelectStratToBan compare it with the next event, so both know of the choice
            // before the schedule is loaded again.
            mPlayerGmaData.LastSubmittedT7BanEnd = mNextT7BanEvent?.BanEndTime ?? 0;
            mPlayerGmaData.LastSubmittedT7Strat = stratId ?? "";
            mPlayerCanSelectT7Stat = false;
            CurrentVotingPage?.Refresh();
        }, blocksInput: true);
    }

    public void CastPublicVote(int option)
    {
        // One vote per week: mVoteCasted goes back to null when the public ban ends.
        if (mVoteCasted != null) return;
        BackendClient.Send(server => server.GMA_CAST_PUBLIC_VOTE(new() { ChoiceIndex = option }), reply =>
        {
            if (WasVoteRefused(reply)) return;
            // Set only once the server has accepted the vote, so the player can try again after a
            // refusal.
            mVoteCasted = option;
            PlayerCastPublicVote?.Invoke(option);
        }, blocksInput: true);
    }

    /// <summary>
    /// Remembers the end of the current ban as seen, which stops AttemptToShowNewBanNotification
    /// from announcing it again. The local record changes at once, without waiting for the server;
    /// without a current ban it becomes 0.
    /// </summary>
    public void SetBanObserved(BanType kind)
    {
        mPlayerGmaData ??= new();
        var end = GetThisWeeksStrategyBans(kind)?.BanEndTime ?? 0;
        if (kind == BanType.Public)
            mPlayerGmaData.LastObservedPublicBanEnd = end;
        else
            mPlayerGmaData.LastObservedT7BanEnd = end;
        BackendClient.Send(
            server => server.GMA_MARK_BAN_TYPE_OBSERVED(new()
                { ObservedbanEndTime = end, IsPublicBan = kind == BanType.Public }), blocksInput: true);
    }

    /// <summary>Whether the server has refused a vote. If it accepts one, its reply is empty.</summary>
    private static bool WasVoteRefused(FunctionReply reply) => (reply.Error != null || reply.FunctionResult != null)
        && PlayFabUtils.CheckForError(reply);

    public static void DebugTick() => BackendClient.Send(server => server.GMA_TICK(), blocksInput: true);
    public static void DebugValidateT7() => BackendClient.Send(server => server.GMA_VALIDATE_T7(), blocksInput: true);

    // ---- Messages to the player ----

    public static void ShowBannedStratEquippedPopup() =>
        GenericConfirmationDialogBox.ExplainUnavailableAction(Texts.BannedStrategyTitle, Texts.BannedStrategyInfo,
            Texts.Ok);

    /// <summary>
    /// False if the player has no team or the car has no strategy.
    /// </summary>
    public bool HasBannedStrategy(int car) => Game.instance.player.team?.GetCar(car).strategy is { } strategy
        && IsStratagyBanned(strategy.itemId);

    public static void ShowSelectT7StratPopup() =>
        ShowMessage(Texts.ChooseBanTitle, Texts.ChooseBanInfo, GotoBanSelectionScreen);

    public void ShowT7BanLimitPopup() =>
        ShowMessage(Texts.BanLimitTitle, Texts.BanLimitInfo, () => SubmitStratToBan(null));

    /// <summary>
    /// Opens the page on which the player chooses a strategy to ban. If he can't do that,
    /// for example because the vote has closed meanwhile, opens the page with the votes.
    /// </summary>
    public static void GotoBanSelectionScreen()
    {
        if (Game.instance.gmaManager.PlayerHasUnassignedStrat)
            DriverStrategyOptionsScreen.OpenWithOpeningState(DriverStrategyOptionsScreen.StrategyScreenOpeningState
                .BanSelection);
        else
            UIManager.instance.ChangeScreen(UIScreenType.GMAOverviewScreen);
    }

    /// <summary>
    /// False if the dialog box isn't available; otherwise the dialog box decides.
    /// </summary>
    public static bool ShowNewBanPopup(BanType kind) =>
        UIManager.instance.dialogBoxManager.GetDialog<GmaNewBanDialogBox>() is { } dialog && dialog.Show(kind);

    private static void ShowMessage(string title, string text, Action onConfirm) =>
        GenericConfirmationDialogBox.ShowMessage(title, text, Texts.Ok, onConfirm);

    public void AttemptToShowNewBanNotification()
    {
        // Until the player's record is loaded, it is unknown which bans he has seen, so nothing is
        // announced.
        if (mPlayerGmaData is not { } player || Game.instance.popupNotificationQueue is not { } queue) return;
        QueueNotification(NotificationType.GMAPublicBan, FirstSeriesWithStrategyBansByVote,
            IsValid(mCurrentPublicBanEvent), player.LastObservedPublicBanEnd, mCurrentPublicBanEvent);
        QueueNotification(NotificationType.GMAT7Ban, FirstSeriesWithStrategyBansByTeams, IsValid(mCurrentT7BanEvent),
            player.LastObservedT7BanEnd, mCurrentT7BanEvent);

        void QueueNotification(NotificationType type, int from, bool hasBannedStrategies, long endOfLastSeenBan,
            BanEvent? strategyBanEvent)
        {
            // A ban is new if its end differs from the last one seen. IsValid is false for null,
            // so the event exists whenever its end is read. The queue is checked because this
            // method runs after several loads and ticks, and the notice should be queued once.
            if (hasBannedStrategies && Series >= from && strategyBanEvent!.BanEndTime != endOfLastSeenBan
                && !queue.IsNotificationInQueue(type))
                queue.AddNotificationToQueue(type);
        }
    }
}
