/// <summary>
/// The queue for the next race. Races start at fixed times, and a player who has paid
/// the entry fee waits for the start here. Five seconds before it, a countdown appears.
/// </summary>
public sealed partial class RaceQueueManager
{
    public enum TournamentNotifyState { NotSet, Set, Notifying }

    private static readonly TimeSpan CountdownDuration = TimeSpan.FromSeconds(5);

    public event Action? OnMastersTournamentAutoJoined;
    public event Action<TournamentNotifyState>? OnMastersTournamentNotifyStateChanged;

    private bool mIsShowingCountdownDialog, mWasClockSetBack;
    private DateTime mShowCountdownTime, mRaceTime, mNotifyRaceTime, mLastUpdateTime;

    private static GameModes Mode => MultiplayerClient.instance.data.mGameMode;
    private static UIManager? UI => UIManager.InstanceExists ? UIManager.instance : null;
    private static UITopBar? TopBar => UI?.navigationBars is { isReady: true } bars ? bars.frontendTopBar : null;

    public bool isInQueue { get; private set; }

    /// <summary>The kind of race that the player has entered and waits for.</summary>
    public GameModes? queuedMode => isInQueue ? Mode : null;

    public Circuit? GetCircuitOfEnteredRace() => queuedMode is { } mode ? GetNextCircuit(mode) : null;
    public TimeSpan GetTimeToRace() => GetTimeToNextStart(Mode);

    public void Start()
    {
        isInQueue = false;
        mIsShowingCountdownDialog = false;
        mHasEventData = true;
        notifyState = TournamentNotifyState.NotSet;
    }

    public void Destroy() { }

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
        if (isInQueue && !mWasClockSetBack && Now >= GetNextStart(Mode)) GoToRace();
        if (HasStartTimePassed(mNextChampionshipTime))
            UpdateNextStartTime(UpdateChampionshipData, OnNextRaceUpdated, "Race Queue Update");
        if (HasStartTimePassed(mNextExhibitionTime))
            UpdateNextStartTime(UpdateSeriesData, OnNextExhibitionUpdated, "Race Queue Exhibition Update");
        if (!mHasEventData)
            mHasEventData = HasEventRaces;
        else if (HasStartTimePassed(mNextEventRaceTime))
            UpdateNextStartTime(UpdateEventData, OnNextEventRaceUpdated, "Race Queue Event Update");
        if (HasStartTimePassed(mNextMastersTournamentTime))
            UpdateNextStartTime(UpdateMastersTournamentData, OnNextMastersTournamentUpdated,
                "Race Queue MastersTournament Update");
        if (isInQueue && mWasClockSetBack) ScheduleRaceCountdown();

        if (!isNotifyActive) return;
        if (isNotifyTimeOld)
            SetTournamentNotifyState(TournamentNotifyState.NotSet);
        else if (isNotifySet && mNotifyRaceTime < Now) SetTournamentNotifyState(TournamentNotifyState.Notifying);
    }

    private bool HasStartTimePassed(DateTime start) => mWasClockSetBack || Now >= start;

    private void UpdateNextStartTime(Action scheduleNextRace, Action? onUpdated, string logText)
    {
        scheduleNextRace();
        Debug.Log($"{logText} - next race {nextRaceIndex}");
        onUpdated?.Invoke();
    }

    // ---- Entering and leaving the queue ----

    /// <summary>Call when the fee is paid: from now on the team waits for the start.</summary>
    public void EnterRaceQueue(GameModes gameMode)
    {
        // All races except the championship's run on a match server.
        if (gameMode != GameModes.Championship) EmbeddedMatchServer.Open();
        MultiplayerClient.instance.data.SetGameMode(gameMode);
        Game.instance.player.playerChampionshipData.GoRacing();
        Game.instance.teamManager.ClearTeams();
        // Remove the notifications about an earlier race. The one about
        // its refund would take the player out of the race that he enters now.
        Game.instance.popupNotificationQueue.RemoveNotification(PopupNotificationQueue.NotificationType.RaceRefund);
        Game.instance.popupNotificationQueue.RemoveNotification(PopupNotificationQueue.NotificationType.UnfinishedRace);
        mRefundReason = Texts.RaceFeeReturned;
        AddToQueue();
    }

    public void AddToQueue()
    {
        isInQueue = true;
        TopBar?.ShowRaceCountdown();
        ScheduleRaceCountdown();
        SetTournamentNotifyTime(DateTime.MinValue);
    }

    private void ScheduleRaceCountdown()
    {
        if (GetNextStart(Mode) is not { } start) return;
        mRaceTime = start;
        mShowCountdownTime = start - CountdownDuration;
        mIsShowingCountdownDialog = false;
    }

    public void RemoveFromQueue(bool isQuitting)
    {
        // Reset the game mode, which also returns a team that an event has lent to the player.
        if (isInQueue) MultiplayerClient.instance.data.SetGameMode(GameModes.NotSet);
        isInQueue = false;
        mIsShowingCountdownDialog = false;
        if (isQuitting) return;
        TopBar?.HideRaceCountdown();
        if (UI?.dialogBoxManager is not { isReady: true } dialogManager) return;
        dialogManager.TryGetCachedDialog<RaceStartDialogBox>()?.Hide();
        ExplainRefund();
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
        TopBar?.HideRaceCountdown();
        isInQueue = false;
        mIsShowingCountdownDialog = false;
    }

    // ---- Entering tournament races automatically ----

    public TournamentNotifyState notifyState { get; private set; }
    public bool isNotifySet => notifyState == TournamentNotifyState.Set;
    public bool isNotifyActive => notifyState != TournamentNotifyState.NotSet;
    public bool isNotifyTimeOld => Now > StartTimeOfAnnouncedRace;
    public bool isNotifyTimeUpcoming => Now < mNotifyRaceTime;
    public bool isNotifyTimeOccuring => Now > mNotifyRaceTime && Now < StartTimeOfAnnouncedRace;
    public DateTime GetTournamentNotifyTime() => mNotifyRaceTime;

    private DateTime StartTimeOfAnnouncedRace =>
        mNotifyRaceTime.AddSeconds(Game.instance.titleDataManager.balanceDataTable.tournamentNotificationTimeOffset);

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
        if (state == TournamentNotifyState.NotSet && !isInQueue) TopBar?.HideRaceCountdown();
        if (state == TournamentNotifyState.Set)
        {
            MultiplayerClient.instance.data.SetGameMode(GameModes.Tournament);
            TopBar?.ShowRaceCountdownNotReady();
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
        EnterRaceQueue(GameModes.Tournament);
        MastersEventScreen.UpdatePageAfterAutomaticEntry();
        OnMastersTournamentAutoJoined?.Invoke();
    }
}
