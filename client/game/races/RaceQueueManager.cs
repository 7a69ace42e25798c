using Career;

/// <summary>
/// The queue for the next race. Races start at fixed times, and a player who has paid
/// the entry fee waits for the start here. Five seconds before it, a countdown appears.
/// </summary>
public sealed class RaceQueueManager : IGroupLeaveActionHandler
{
    public enum TournamentNotifyState { NotSet, Set, Notifying }

    private static readonly TimeSpan CountdownDuration = TimeSpan.FromSeconds(5);

    public event Action? OnNextRaceUpdated,
        OnNextExhibitionUpdated,
        OnNextEventRaceUpdated,
        OnNextMastersTournamentUpdated,
        OnMastersTournamentAutoJoined;
    public event Action<TournamentNotifyState>? OnMastersTournamentNotifyStateChanged;

    private bool mIsShowingCountdownDialog, mHasEventData = true, mWasClockSetBack;
    private DateTime mNextChampionshipTime, mNextExhibitionTime, mNextEventRaceTime, mNextMastersTournamentTime;
    private DateTime mShowCountdownTime, mRaceTime, mNotifyRaceTime, mLastUpdateTime;
    private Action? mOnRaceFeePaidAction, mOnLobbyLeft;

    private static DateTime Now => Services.Current.Clock.UtcNow;
    private static GameModes Mode => MultiplayerClient.instance.data.mGameMode;
    private static UIManager? UI => UIManager.InstanceExists ? UIManager.instance : null;
    private static UINavigationBars? NavigationBars =>
        UI?.navigationBars is { isReady: true } readyNavigationBars ? readyNavigationBars : null;

    public bool isInQueue { get; private set; }

    /// <summary>The kind of race that the player has entered and waits for.</summary>
    public GameModes? queuedMode => isInQueue ? Mode : null;

    public Circuit? GetCircuitOfEnteredRace() => queuedMode is { } mode ? GetNextCircuit(mode) : null;

    /// <summary>
    /// The circuit of the next race of this kind; null for an exhibition race, whose circuit is chosen when it begins.
    /// </summary>
    public Circuit? GetNextCircuit(GameModes mode) => mode switch
    {
        GameModes.Championship => Game.instance.player.playerChampionshipData.GetCurrentRace()
            ?? GetCircuitOfNextEnterableRace(),
        GameModes.Event => Game.instance.eventManager.GetCircuit(),
        GameModes.Tournament => Game.instance.tournamentManager.GetCircuit(Game.instance.tournamentManager.DayIndex),
        _ => null,
    };

    private int mScheduledRaceIndex;

    /// <summary>
    /// The index of the championship's next race. In an online series, the races start one
    /// after the other at fixed times. In any other series, the next race is the first that
    /// the player hasn't driven yet; after the last race, the first one follows again.
    /// </summary>
    public int nextRaceIndex => isInOfflineSeries && Game.instance.player.playerChampionshipData is
        { currentChampionship.Races.Count: > 0 and var count } progress
        ? progress.firstUndrivenRaceIndex ?? (progress.lastDrivenRaceIndex + 1) % count
        : mScheduledRaceIndex;
    public bool isInOfflineSeries => Game.instance.player?.playerChampionshipData is
        { currentSeriesOnlineEnabled: false };
    public int nextEventRaceIndex { get; private set; }
    public DateTime tournamentNextRaceTime => mNextMastersTournamentTime;
    public TournamentNotifyState notifyState { get; private set; }
    public bool isNotifySet => notifyState == TournamentNotifyState.Set;
    public bool isNotifyActive => notifyState != TournamentNotifyState.NotSet;
    public bool isNotifyTimeOld => Now > StartTimeOfAnnouncedRace;
    public bool isNotifyTimeUpcoming => Now < mNotifyRaceTime;
    public bool isNotifyTimeOccuring => Now > mNotifyRaceTime && Now < StartTimeOfAnnouncedRace;
    public DateTime GetTournamentNotifyTime() => mNotifyRaceTime;

    private DateTime StartTimeOfAnnouncedRace =>
        mNotifyRaceTime.AddSeconds(Game.instance.titleDataManager.balanceDataTable.tournamentNotificationTimeOffset);

    public void Start()
    {
        isInQueue = false;
        mIsShowingCountdownDialog = false;
        mHasEventData = true;
        notifyState = TournamentNotifyState.NotSet;
    }

    public void Destroy() { }

    /// <summary>The reason that is shown to the player with his next refund.</summary>
    public string refundReason { get; private set; } = Texts.RaceFeeReturned;

    /// <summary>The fee for the race that the team entered last; null once it was refunded.</summary>
    public PaidFee? paidFee { get; set; }

    // ---- Start times ----

    public TimeSpan GetCalendarCountdownSeconds() => mNextChampionshipTime - Now;
    public TimeSpan GetExhibitionCountdownSeconds() => mNextExhibitionTime - Now;
    public TimeSpan GetRaceEventCountdownSeconds() => mNextEventRaceTime - Now;
    public TimeSpan GetMastersTournamentCountdownSeconds() => mNextMastersTournamentTime - Now;

    public TimeSpan GetTimeToRace() => GetTimeToNextStart(Mode);

    /// <summary>The time until the next race of this game mode starts.</summary>
    public TimeSpan GetTimeToNextStart(GameModes mode) => mode switch
    {
        GameModes.Championship => GetCalendarCountdownSeconds(),
        GameModes.Event => GetRaceEventCountdownSeconds(),
        GameModes.Tournament => GetMastersTournamentCountdownSeconds(),
        _ => GetExhibitionCountdownSeconds(),
    };

    /// <summary>
    /// How many championship races start before the next one that the player may enter. The races of the
    /// championship start one after the other at fixed times, even those that he hasn't unlocked yet.
    /// </summary>
    public int numLockedRacesAhead
    {
        get
        {
            if (Game.instance.player.playerChampionshipData is not
                    { currentChampionship: { Races.Count: > 0 } championship } progress
                || championship.IsTutorialChampionship())
                return 0;
            return Enumerable.Range(0, championship.Races.Count)
                .FirstOrDefault(starts =>
                    !progress.IsRaceLockedInCurrentChampionship((nextRaceIndex + starts) % championship.Races.Count));
        }
    }

    /// <summary>The circuit of the next championship race that the player may enter.</summary>
    public Circuit? GetCircuitOfNextEnterableRace()
    {
        if (Game.instance.player.playerChampionshipData?.currentChampionship is not { Races.Count: > 0 } championship)
            return null;
        var next = championship.IsTutorialChampionship()
            ? Game.instance.tutorialManager.nextTutorialRaceIndex
            : nextRaceIndex + numLockedRacesAhead;
        var race = championship.Races[next % championship.Races.Count];
        return Game.instance.circuitManager.GetCircuitByLocationNameLayout(race.circuit, race.layout);
    }

    /// <summary>The time until the next championship race that the player may enter.</summary>
    public TimeSpan GetTimeToNextEnterableRace() => GetCalendarCountdownSeconds()
        + TimeSpan.FromSeconds((double)numLockedRacesAhead
            * (Game.instance.player.playerChampionshipData?.currentChampionship?.WaitTime ?? 0));

    /// <summary>
    /// Seconds until a race of this kind can be entered: 0 if one can be entered now, null if
    /// there are no more today. Races can't be entered in the last seconds before their start.
    /// </summary>
    public int? GetSecondsUntilEntryOpens(GameModes mode)
    {
        var left = GetTimeToNextStart(mode);
        var day = Game.instance.tournamentManager.TimeTillNextTick;
        switch (mode)
        {
            case GameModes.Championship when numLockedRacesAhead > 0
                || Game.instance.player.playerChampionshipData.currentChampionship?.IsTutorialChampionship() == true:
                return 0;
            // In the top tier, a race that starts after the daily reset can't be entered yet: the
            // circuits change at the reset, so it wouldn't be the race that the player sees.
            case GameModes.Championship when Game.instance.playerRank.IsInEndGame()
                && Game.instance.titleDataManager.GetNextTier7RefreshTimeSpan() is { Ticks: > 0 } change
                && change < left + TimeSpan.FromSeconds(1):
                return ToWholeSeconds(change);
            case GameModes.Event when !Game.instance.eventManager.HasRaceLeftToday():
                return Game.instance.eventManager.IsRunningTomorrow ? ToWholeSeconds(day) : null;
            case GameModes.Tournament when !Game.instance.tournamentManager.HasRaceLeftToday:
                return null;
        }
        return left.TotalSeconds > Game.instance.titleDataManager.balanceDataTable.enterRaceButtonDisableSeconds
            ? 0
            : ToWholeSeconds(left);

        // Returns at least 1, because 0 would mean that a race can be entered. Just after
        // a start, the time left may be 0 until the next start has been calculated.
        static int ToWholeSeconds(TimeSpan time) => (int)Math.Ceiling(Math.Max(1, time.TotalSeconds));
    }

    private static DateTime GetNextStartTime(int seconds, out int slot)
    {
        (var start, slot) =
            DayAndWeekCalculator.GetNextTimeSlot(ServerTime.GetCurrentServerTime(), Math.Max(1, seconds));
        return ServerTime.GetCorrectedLocalTimeOffset(start);
    }

    private void UpdateChampionshipData()
    {
        if (Game.instance.player?.playerChampionshipData?.currentChampionship is not { Races.Count: > 0 } championship)
            return;
        mNextChampionshipTime = GetNextStartTime(championship.WaitTime, out var slot);
        mScheduledRaceIndex = slot % championship.Races.Count;
    }

    private void UpdateSeriesData()
    {
        if (Game.instance.player?.playerChampionshipData?.currentSeries is { } series)
            mNextExhibitionTime = GetNextStartTime(series.WaitTime, out _);
    }

    /// <summary>Whether there is an event with races now, not one that is only announced or already over.</summary>
    private static bool HasEventRaces => Game.instance.eventManager.IsEventRunning()
        && Game.instance.eventManager.GetEventChampionshipData() is { raceCount: > 0 };

    private void UpdateEventData()
    {
        mHasEventData = HasEventRaces;
        if (!mHasEventData) return;
        var data = Game.instance.eventManager.GetEventChampionshipData()!;
        mNextEventRaceTime = GetNextStartTime(data.waitTime, out var slot);
        nextEventRaceIndex = slot % data.raceCount;
    }

    private void UpdateMastersTournamentData()
    {
        var balance = Game.instance.titleDataManager.balanceDataTable;
        var raceIntervalSeconds = Math.Max(1, balance.tournamentWaitTime);
        mNextMastersTournamentTime = GetNextStartTime(raceIntervalSeconds, out _);

        // Skip start times close to the daily reset, because no tournament race may last beyond it.
        var tick = TitleDataManager.GetNextDailyTickTime();
        var earliestRaceStartToday = tick.AddDays(-1).AddSeconds(balance.tournamentCrossoverAfterTime);
        if (Now <= earliestRaceStartToday)
            while (mNextMastersTournamentTime <= earliestRaceStartToday)
                mNextMastersTournamentTime = mNextMastersTournamentTime.AddSeconds(raceIntervalSeconds);
        else
            while (mNextMastersTournamentTime >= tick.AddSeconds(-balance.tournamentCrossoverBeforeTime)
                && mNextMastersTournamentTime < tick.AddSeconds(balance.tournamentCrossoverAfterTime))
                mNextMastersTournamentTime = mNextMastersTournamentTime.AddSeconds(raceIntervalSeconds);
    }

    public void Update()
    {
        if (!Game.instance.stateManager.IsInState(EGameState.Frontend)) return;
        // If the clock was set back, compute the next starts again. Otherwise,
        // no race would start until the clock shows the old time again.
        mWasClockSetBack = mLastUpdateTime - Now > TimeSpan.FromSeconds(1);
        mLastUpdateTime = Now;
        if (isInQueue && !mIsShowingCountdownDialog && Now >= mShowCountdownTime)
        {
            mIsShowingCountdownDialog = true;
            Game.instance.popupNotificationQueue.RequeueShownNotification();
            UI?.dialogBoxManager.HideAll(false);
            UI?.dialogBoxManager.GetDialog<RaceStartDialogBox>()?.Show();
            return;
        }
        if (HasStartTimePassed(mNextChampionshipTime))
            UpdateNextStartTime(GameModes.Championship, UpdateChampionshipData, OnNextRaceUpdated, "Race Queue Update");
        if (HasStartTimePassed(mNextExhibitionTime))
            UpdateNextStartTime(GameModes.Exhibition, UpdateSeriesData, OnNextExhibitionUpdated,
                "Race Queue Exhibition Update");
        if (!mHasEventData)
            mHasEventData = HasEventRaces;
        else if (HasStartTimePassed(mNextEventRaceTime))
            UpdateNextStartTime(GameModes.Event, UpdateEventData, OnNextEventRaceUpdated, "Race Queue Event Update");
        if (HasStartTimePassed(mNextMastersTournamentTime))
            UpdateNextStartTime(GameModes.Tournament, UpdateMastersTournamentData, OnNextMastersTournamentUpdated,
                "Race Queue MastersTournament Update");

        if (!isNotifyActive) return;
        if (isNotifyTimeOld)
            SetTournamentNotifyState(TournamentNotifyState.NotSet);
        else if (isNotifySet && mNotifyRaceTime < Now) SetTournamentNotifyState(TournamentNotifyState.Notifying);
    }

    /// <summary>
    /// Tells open pages that the next race may be on another circuit. Call
    /// when the championship's circuits have changed.
    /// </summary>
    public void OnCircuitsChanged() => OnNextRaceUpdated?.Invoke();

    private bool HasStartTimePassed(DateTime start) => mWasClockSetBack || Now >= start;

    private void UpdateNextStartTime(GameModes mode, Action scheduleNextRace, Action? onUpdated, string logText)
    {
        if (queuedMode == mode && !mWasClockSetBack) GoToRace();
        scheduleNextRace();
        if (queuedMode == mode) ScheduleRaceCountdown();
        Debug.Log($"{logText} - next race {nextRaceIndex}");
        onUpdated?.Invoke();
    }

    // ---- Entering and leaving the queue ----

    /// <summary>Call when the fee is paid: from now on the team waits for the start.</summary>
    public void EnterRaceQueue(GameModes gameMode)
    {
        MultiplayerClient.instance.data.SetGameMode(gameMode);
        Game.instance.player.playerChampionshipData.GoRacing();
        Game.instance.teamManager.ClearTeams();
        // Remove the notification that an earlier race's fee was refunded.
        // It would take the player out of the race that he enters now.
        Game.instance.popupNotificationQueue.RemoveNotification(PopupNotificationQueue.NotificationType.RaceRefund);
        AddToQueue();
    }

    public void AddToQueue()
    {
        isInQueue = true;
        NavigationBars?.frontendTopBar.ShowRaceCountdown();
        ScheduleRaceCountdown();
        SetTournamentNotifyTime(DateTime.MinValue);
    }

    private void ScheduleRaceCountdown()
    {
        DateTime? slot = Mode switch
        {
            GameModes.Championship => mNextChampionshipTime,
            GameModes.Exhibition => mNextExhibitionTime,
            GameModes.Event => mNextEventRaceTime,
            GameModes.Tournament => mNextMastersTournamentTime,
            _ => null,
        };
        if (slot is { } time)
        {
            mRaceTime = time;
            mShowCountdownTime = time - CountdownDuration;
            mIsShowingCountdownDialog = false;
        }
    }

    public void RemoveFromQueue(bool isQuitting)
    {
        // Reset the game mode, which also returns a team that an event has lent to the player.
        if (isInQueue) MultiplayerClient.instance.data.SetGameMode(GameModes.NotSet);
        isInQueue = false;
        mIsShowingCountdownDialog = false;
        if (UI is not { } ui || isQuitting) return;
        NavigationBars?.frontendTopBar.HideRaceCountdown();
        if (ui.dialogBoxManager is not { isReady: true } dialogManager) return;
        dialogManager.TryGetCachedDialog<RaceStartDialogBox>()?.Hide();
        // Don't mention a refund when a free race is cancelled, because the player has paid no fee.
        var wasFreeRace = paidFee?.IsFree() == true;
        if (wasFreeRace && refundReason is Texts.EarlierFeeReturned or Texts.RaceLost)
            refundReason = Texts.RaceBrokenOff;
        if ((wasFreeRace && refundReason == Texts.RaceFeeReturned)
            || dialogManager.GetDialog<GenericConfirmationDialogBox>() is not { } dialog)
            GetRaceRefund();
        else
        {
            var reason = refundReason;
            dialog.Show(null, "", GetRaceRefund, Texts.Ok, reason, Texts.RaceCancelledTitle);
            dialog.OnDismissed = () => QueueRefundNotification(reason);
        }
        refundReason = Texts.RaceFeeReturned;
    }

    public void CheckIfPlayerShouldBeRemovedFromQueue()
    {
        if (isInQueue && Now > mRaceTime && Game.instance.stateManager.IsInState(EGameState.Frontend))
            RemoveFromQueue(false);
    }

    public void GoToRace()
    {
        App.instance.carRenderManager?.CleanupTextureCache(null);
        App.instance.memoryManager?.ResetWarningCount();
        var next = EGameState.MultiplayerMatchmaking;
        var progress = Game.instance.player.playerChampionshipData;
        if (Mode == GameModes.Championship && !progress.currentSeriesOnlineEnabled
            && progress.GetCurrentRace() is { } circuit)
        {
            MultiplayerGame.LoadDataForCircuit(circuit, progress.currentChampionship!.RaceLength,
                progress.currentChampionship.Ruleset);
            progress.GoRacing();
            Game.instance.teamManager.ClearTeams();
            next = EGameState.LocalSimMatchmakingState;
        }
        Game.instance.stateManager.SetState(next);
        NavigationBars?.frontendTopBar.HideRaceCountdown();
        isInQueue = false;
        mIsShowingCountdownDialog = false;
    }

    // ---- Fees ----

    public void PayForRace(GameModes gameMode, Action? onPaid)
    {
        // Members of a lobby can only race against each other, so the player has to leave it first.
        if (PlayWithFriends.IsPlayerInLobby())
        {
            mOnLobbyLeft = () => PayForRace(gameMode, onPaid);
            PlayWithFriends.instance.lobbyManager.AskToConfirmLeaving(this);
            return;
        }
        // Check that the player's own drivers have contracts, even if the game enters
        // the race by itself. Events that lend a team don't need the player's drivers.
        var usesEventTeam = gameMode == GameModes.Event && Game.instance.eventManager.GetEventChampionshipData() is
            { hasTeamSelect: true };
        if (!usesEventTeam && !UIHomeScreenRaceButton.IsTeamReady()) return;
        PostRaceRewards.ShowPendingResult(() =>
        {
            mOnRaceFeePaidAction = onPaid;
            BackendClient.Send(server => server.Championship_PayForRace(new() { GameMode = (int)gameMode }),
                OnPayForRaceCallback, blocksInput: true, priority: PlayFabUtils.Priority.High);
            // Load the event schedule again, because another event may
            // have begun meanwhile. The pages then show the new event.
            if (gameMode == GameModes.Event) Game.instance.eventManager.TryUpdateData(true);
            if (gameMode == GameModes.Exhibition)
                Game.instance.userDataManager.exhibitionData.Index = Game.instance.titleDataManager.GetDailyIndex();
        });
    }

    public void OnGroupLeaveComplete() => mOnLobbyLeft?.Invoke();

    /// <summary>
    /// Offers to take the player back into a running match, in which the computer drives for him
    /// at the moment. If he accepts, the game restarts, finds the match at the login, and enters it.
    /// </summary>
    public static void OfferReturnToMatch() =>
        GenericConfirmationDialogBox.Confirm(Texts.RaceStillOnTitle, Texts.MatchStillOn, Texts.BackToRace,
            () => App.instance.RestartGame(false, true));

    /// <summary>
    /// Whether the player is in a room with friends, or on his way into one, so that he
    /// can't wait for the race for which he has just paid. This happens if he follows a
    /// link to the room while the game waits for the backend to confirm the payment.
    /// </summary>
    private static bool IsInOrEnteringLobby => Game.instance.stateManager is not
            { currentState: FrontendState, isChangingState: false }
        || PlayWithFriends.IsPlayerInLobby() || (PlayWithFriends.instance.loginManager is var loginManager
            && (loginManager.IsCreatingGroup() || loginManager.IsJoiningGroup()));

    private void OnPayForRaceCallback(PayForRaceResult result)
    {
        ApplyPayment(result);
        if (result.UsingBannedStrats)
        {
            // The strategy was banned after the game had loaded the bans, so load them again.
            Game.instance.gmaManager.FetchData(GmaManager.FetchType.TitleData);
            GmaManager.ShowBannedStratEquippedPopup();
            return;
        }
        if (result.IsInMatch)
        {
            OfferReturnToMatch();
            return;
        }
        if (result.RaceStillOn > 0)
        {
            GenericConfirmationDialogBox.ExplainUnavailableAction(Texts.RaceStillOnTitle,
                Localisation.Format(Texts.RaceStillOn, result.RaceStillOn), Texts.Ok);
            return;
        }
        var paid = mOnRaceFeePaidAction;
        mOnRaceFeePaidAction = null;
        if (IsInOrEnteringLobby)
        {
            QueueRefundNotification(Texts.RaceFeeReturned);
            return;
        }
        paid?.Invoke();
        if (result.HadRefund)
            GenericConfirmationDialogBox.ShowMessage(Texts.RaceCancelledTitle, Texts.EarlierFeeReturned, Texts.Ok,
                GetRaceRefund);
    }

    private static void ApplyPayment(PayForRaceResult result)
    {
        Game.instance.raceQueueManager.paidFee = result.Fee;
        Game.instance.financeManager.ParsePlayerRewardResult(result);
        if (result.ExhibitionIndex != null) Game.instance.userDataManager.exhibitionData = result.ExhibitionIndex;
    }

    public void GetRaceRefund()
    {
        if (isInQueue) return;
        mOnRaceFeePaidAction = null;
        BackendClient.Send(server => server.Championship_RefundRaceFees(), OnGetRaceRefundCallback, blocksInput: true);
    }

    private void OnGetRaceRefundCallback(PayForRaceResult result)
    {
        ApplyPayment(result);
        (var onPaid, mOnRaceFeePaidAction) = (mOnRaceFeePaidAction, null);
        onPaid?.Invoke();
    }

    public void CheckForRaceRefund(string reason) => BackendClient.Send(
        server => server.Championship_HasRaceFeesToRefund(), hasFeeToRefund =>
        {
            if (hasFeeToRefund) QueueRefundNotification(reason);
        });

    /// <summary>
    /// Tells the player why there is no race, and refunds his fee, as soon as he is on the home screen.
    /// </summary>
    public void QueueRefundNotification(string reason)
    {
        refundReason = reason;
        Game.instance.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.RaceRefund);
    }

    // ---- Entering tournament races automatically ----

    public void SetTournamentNotifyTime(DateTime time)
    {
        mNotifyRaceTime = time;
        var isReminderSet = time != DateTime.MinValue && !isNotifyTimeOld;
        AppNotifications.StoreTournamentNotificationTime(isReminderSet ? time : null);
        SetTournamentNotifyState(isReminderSet ? TournamentNotifyState.Set : TournamentNotifyState.NotSet);
    }

    public void SetTournamentNotifyState(TournamentNotifyState state)
    {
        if (state == notifyState) return;
        notifyState = state;
        EnterTournamentRaceIfDue();
        if (state == TournamentNotifyState.NotSet && !isInQueue) NavigationBars?.frontendTopBar.HideRaceCountdown();
        if (state == TournamentNotifyState.Set)
        {
            MultiplayerClient.instance.data.SetGameMode(GameModes.Tournament);
            NavigationBars?.frontendTopBar.ShowRaceCountdownNotReady();
        }
        OnMastersTournamentNotifyStateChanged?.Invoke(state);
    }

    /// <summary>
    /// Enters the tournament race for which the player has set a reminder, unless he is in a lobby with friends.
    /// </summary>
    public void EnterTournamentRaceIfDue()
    {
        if (notifyState == TournamentNotifyState.Notifying && Game.instance.player.team != null && Team.IsReadyToRace()
            && !PlayWithFriends.IsPlayerInLobby())
            PayForRace(GameModes.Tournament, OnPaidForTournamentRace);
    }

    private void OnPaidForTournamentRace()
    {
        EmbeddedMatchServer.Open();
        EnterRaceQueue(GameModes.Tournament);
        if (UI is { } ui)
        {
            // Close the tournament calendar and the page for creating a lobby. In a lobby,
            // the player couldn't drive the race that he has entered.
            if (ui.IsScreenOpen(UIScreenType.MastersCalendarScreen) || ui.IsScreenOpen(UIScreenType.CreateLobbyScreen))
            {
                ui.dialogBoxManager.CloseAll();
                ui.OnBackButton();
            }
            else if (ui.currentScreen is StoreScreen or MastersStoreScreen or LiveryStoreScreen)
            {
                ui.RefreshCurrentPage();
                GameAccessForUI.Current.SetPurchasesDisabledWarningVisible(ui.currentScreen.navBarSettings
                    .showPurchaseDisabledWarning);
            }
        }
        OnMastersTournamentAutoJoined?.Invoke();
    }
}
