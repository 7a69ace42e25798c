using Career;
using BoardEntry = Career.LeaderboardEntry;

/// <summary>
/// Special events: races that are held for only a few days, with rules, circuits and
/// sometimes teams of their own. The schedule comes with the remote configuration, the
/// rest from an asset bundle. The event's leaderboard is requested at most once a minute.
/// </summary>
public sealed class EventManager
{
    public const string EVENT_STAT_NAME = "EventPoints", LOCAL_EVENTS_PREF = "LocalEventRaces";
    public const double leaderboard_duration_interval_sec = 60;

    private const int MaxLeaderboardRows = 50;
    private static readonly TimeSpan RetryDelay = TimeSpan.FromMinutes(5);

    private EventData? mEventData;
    private EventDataAsset mLocalData = new();

    /// <summary>
    /// Dates on the backend's clock, so that they stay right if the device's clock is set while the game is open.
    /// </summary>
    private DateTime mNextRefreshTime = DateTime.MinValue, mStartTime, mEndTime;
    private List<BoardEntry> mLeaderboardEntries = [];
    private BoardEntry? mPlayerLeaderboard;
    private readonly LeaderboardRequests mLeaderboardRequests = new();
    private int mLeaderboardPlayerCount;
    private double mLastLeaderboardUpdateTime = -1;
    private int mSelectedRaceIndex;
    private bool mUpdating;

    private static DateTime Now => ServerTime.GetCurrentServerTime();

    public int selectedRaceIndex { get => mSelectedRaceIndex; set => mSelectedRaceIndex = value; }

    /// <summary>
    /// The ID of the team that the player has chosen for the event; -1 if he
    /// has chosen none. His choice holds until the next event that lends teams.
    /// </summary>
    public int selectedTeamID => FindChosenTeam(GetEventTeams())?.teamID ?? -1;

    /// <summary>
    /// Finds the team that the player has chosen. The backend stores the choice as the team's livery.
    /// </summary>
    private static EventSelectTeamData? FindChosenTeam(List<EventSelectTeamData> teams) =>
        teams.Find(team => team.liveryID == Game.instance.userDataManager.eventLiveryId);

    public IReadOnlyList<BoardEntry> leaderboardEntries => mLeaderboardEntries;
    public BoardEntry? leaderboardPlayer => mPlayerLeaderboard;
    public int leaderboardTeamCount => mLeaderboardPlayerCount;
    public bool IsUpdating => mUpdating;
    public bool IsSyncingLeaderboards => mLeaderboardRequests.isRunning;

    // ---- The schedule ----

    public void Start() => mLocalData =
        BalanceDataManager.LoadBalanceData<EventDataAsset>("EventData", AssetBundleNames.EVENT_DATA) ?? new();

    public void Update() => TryUpdateData(false);

    /// <summary>Requests the event schedule, at most once a day unless forced.</summary>
    public void TryUpdateData(bool force)
    {
        // Refresh now if the next refresh is more than a day away, because the device's clock must have been set. The
        // game's own backend uses this clock, too; the time of another backend is only known a moment later.
        if (!Game.IsActive() || mUpdating || (!force && Now < mNextRefreshTime && mNextRefreshTime <= Now.AddDays(1)))
            return;
        mUpdating = true;
        PlayFabUtils.SendRequest(new GetTitleDataRequest([TitleDataManager.EVENT_DATA]), reply =>
        {
            if (reply.Data.TryGetValue(TitleDataManager.EVENT_DATA, out var text))
                SetSchedule(Json.Read<EventData>(text));
            mNextRefreshTime = TitleDataManager.GetNextDailyTickTime(Now);
            mUpdating = false;
            QueueRewardNotification();
        }, error =>
        {
            Debug.LogWarning(error.Message);
            mNextRefreshTime = Now + RetryDelay;
            mUpdating = false;
        });
    }

    /// <summary>
    /// Applies a new event schedule. If it is for another event than before, the old leaderboard is dropped.
    /// </summary>
    public void SetSchedule(EventData eventData)
    {
        if (mEventData == null || EventSchedule.GetOccurrenceNumber(eventData)
            != EventSchedule.GetOccurrenceNumber(mEventData))
        {
            mLeaderboardEntries = [];
            mPlayerLeaderboard = null;
            mLastLeaderboardUpdateTime = -1;
        }
        mEventData = eventData;
        // The schedule says in how many days the event starts and ends, counted from today. Convert this into
        // dates at once: after the next daily reset, the same numbers would give dates that are a day too late.
        mStartTime =
            ServerTime.ConvertLocalTimeToServerTime(TitleDataManager.GetDailyResetTime(eventData.daysUntilStart));
        mEndTime = ServerTime.ConvertLocalTimeToServerTime(TitleDataManager.GetDailyResetTime(eventData.daysUntilEnd));
    }

    /// <summary>
    /// Whether a prize is waiting: the player took part in an event that
    /// has ended and that has prizes for places on its leaderboard.
    /// </summary>
    public bool HasUnclaimedPrize => Game.instance.userDataManager is var userData && userData.IsWaitingOnEventReward()
        && GetLeaderboardRewardTiers(userData.GetLastPlayedEventID()) != null
        && !(IsEventRunning()
            && EventSchedule.GetOccurrenceNumber(mEventData!) == userData.GetLastPlayedEventVerison());

    private void QueueRewardNotification()
    {
        if (!HasUnclaimedPrize) return;
        var userData = Game.instance.userDataManager;
        var queue = Game.instance.popupNotificationQueue;
        var brackets = GetLeaderboardRewardTiers(userData.GetLastPlayedEventID())!;
        var resumeNotifications = queue.PauseAndGetResumeAction();
        var version = userData.GetLastPlayedEventVerison();
        PlayFabUtils.SendRequest(new GetLeaderboardAroundPlayerRequest(EVENT_STAT_NAME, Version: version), own =>
            PlayFabUtils.SendRequest(new GetLeaderboardAroundPlayerRequest(EVENT_STAT_NAME,
                PlayerId: ReservedLeaderboardEntryIDs.TotalPlayersEntryID, Version: version), playerCountReply =>
            {
                placeInLastEvent = own.Leaderboard.FirstOrDefault()?.Position ?? 0;
                lastEventTeamCount = playerCountReply.Leaderboard.FirstOrDefault()?.Position ?? 0;
                rewardTierInLastEvent =
                    LeaderboardPrizeBrackets.GetBracket(brackets, placeInLastEvent, lastEventTeamCount);
                queue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.EventReward);
                resumeNotifications();
            }, _ => resumeNotifications()), _ => resumeNotifications());
    }

    /// <summary>The player's place in the last event, counted from 0.</summary>
    public int placeInLastEvent { get; private set; }
    public int lastEventTeamCount { get; private set; }
    public EventLeaderboardBracket? rewardTierInLastEvent { get; private set; }

    public static string GetPlaceRangeName(EventBracketPercentage bracket) =>
        bracket == EventBracketPercentage.Bottom25
            ? Localisation.Localise(Texts.Bottom25)
            : Localisation.Format(Texts.TopPercent, LeaderboardPrizeBrackets.GetTopPercentageOfTeams(bracket));

    /// <param name="onDone">Gets the rewards; null if they couldn't be collected.</param>
    public static void CollectRewards(Action<EventCosmeticRewards?> onDone) => BackendClient.Send(
        server => server.Event_CollectRewards(), granted =>
        {
            Game.instance.userDataManager.SetEventRewardCollected();
            onDone(granted);
        }, () => onDone(null), blocksInput: true);

    /// <summary>
    /// Call when the player has driven a race. It counts for the
    /// event in which it began, even if that has ended meanwhile.
    /// </summary>
    public void MarkEventAsPlayed(int eventID, int number, int day)
    {
        Game.instance.userDataManager.MarkEventAsPlayed(eventID, number, day);
        mLastLeaderboardUpdateTime = -1;
        QueueRewardNotification();
    }

    /// <param name="onDone">Called when the backend has stored the player's choice.</param>
    public void SelectTeam(EventSelectTeamData team, Action onDone) =>
        BackendClient.Send(
            server => server.Event_SelectTeam(new()
                { teamIndex = Array.IndexOf(GetEventChampionshipData()?.teamIds ?? [], team.teamID) }), _ =>
            {
                Game.instance.userDataManager.eventLiveryId = team.liveryID;
                onDone();
            }, blocksInput: true);

    /// <summary>
    /// Finds the driver of a car in a finished race. A driver lent by an event is looked up in the event's
    /// team, because after a restart of the game the player's own drivers are back in the cars.
    /// </summary>
    public DriverInventoryItem? FindRaceDriver(RewardsResult race, int car, out bool isEventDriver)
    {
        var eventTeam = GetEventChampionshipData(race.EventID) is { hasTeamSelect: true }
            ? FindChosenTeam(GetEventTeams(race.EventID))
            : null;
        isEventDriver = eventTeam != null;
        if (eventTeam == null) return PostRaceRewards.GetDriverInLastRace(car);
        var drivers = car == 0 ? eventTeam.driversCar1 : eventTeam.driversCar2;
        return Game.instance.inventoryManager.GetDriverOrDefaultCard(drivers[0]);
    }

    public EventData? GetEventData() => mEventData;
    public bool IsEventRunning() => mEventData?.state == EventData.State.Running;

    /// <summary>
    /// Whether the player can still start in a race today. He can't enter one that starts after the daily reset.
    /// </summary>
    public bool HasRaceLeftToday() => mEventData is { } eventData && GetEventChampionshipData() is { } championship
        && EventSchedule.HasRaceLeft(eventData, championship.waitTime,
            Game.instance.titleDataManager.balanceDataTable.enterRaceButtonDisableSeconds,
            Game.instance.titleDataManager.balanceDataTable.tournamentCrossoverBeforeTime,
            ServerTime.GetCurrentServerTime());

    public bool IsRunningTomorrow => mEventData is { } eventData
        && EventSchedule.IsRunningTomorrow(eventData, ServerTime.GetCurrentServerTime());

    /// <summary>
    /// The time until the next race that the player can still enter; null if the event ends before that.
    /// </summary>
    public TimeSpan? GetTimeToNextRace()
    {
        if (HasRaceLeftToday()) return Game.instance.raceQueueManager.GetRaceEventCountdownSeconds();
        if (!IsRunningTomorrow || GetEventChampionshipData() is not { } championship) return null;
        var now = ServerTime.GetCurrentServerTime();
        return DayAndWeekCalculator
                .GetNextTimeSlot(DayAndWeekCalculator.GetNextDailyTickTime(now), Math.Max(1, championship.waitTime))
                .Start
            - now;
    }

    /// <summary>When the event starts; <see cref="DateTime.MinValue"/> if it is running or there is none.</summary>
    public DateTime GetEventStartTime() => mEventData is { state: not EventData.State.Running }
        ? ServerTime.GetCorrectedLocalTimeOffset(mStartTime)
        : DateTime.MinValue;

    public DateTime GetEventEndTime() => mEventData is { state: not EventData.State.Finished }
        ? ServerTime.GetCorrectedLocalTimeOffset(mEndTime)
        : DateTime.MinValue;

    public TimeSpan GetEventStartTimeSpan() => DateTimeUtility.GetTimeUntil(GetEventStartTime());
    public TimeSpan GetEventEndTimeSpan() => DateTimeUtility.GetTimeUntil(GetEventEndTime());

    // ---- Rules, teams and prizes ----

    public EventChampionshipData? GetEventChampionshipData() =>
        mEventData == null ? null : GetEventChampionshipData(mEventData.data.id);

    public EventChampionshipData? GetEventChampionshipData(int eventID) =>
        Array.Find(mLocalData.EventsChampionshipData, entry => entry.id == eventID);

    public EventLocalDataEntry? GetEventLocalData() =>
        mEventData == null ? null : GetEventLocalData(mEventData.data.id);

    /// <summary>Shows the event's own icon and name on an element that otherwise only says "Event".</summary>
    public void ShowEventName(Node element)
    {
        if (GetEventLocalData() is not { } eventData) return;
        element.GetFirstBelow<Icon>()!.Name = eventData.logo;
        element.GetFirstBelow<Label>()!.SetLocalisedText(eventData.eventName);
    }

    public EventLocalDataEntry? GetEventLocalData(int eventID) =>
        Array.Find(mLocalData.EventsLocalData, entry => entry.eventID == eventID);

    public EventLocalTeamDataEntry? GetEventLocalTeamData(int teamID) =>
        Array.Find(mLocalData.EventsLocalTeamData, entry => entry.teamID == teamID);

    public EventSelectTeamData? GetEventTeamData(int teamID) =>
        Array.Find(mLocalData.EventsTeamsData, team => team.teamID == teamID);

    public List<EventSelectTeamData> GetEventTeams() => mEventData == null ? [] : GetEventTeams(mEventData.data.id);

    public List<EventSelectTeamData> GetEventTeams(int eventID) =>
    [
        .. (GetEventChampionshipData(eventID)?.teamIds ?? []).SelectMany(id =>
            mLocalData.EventsTeamsData.Where(team => team.teamID == id))
    ];

    /// <summary>The prize money for each place in an event race, the winner's first.</summary>
    public List<int> GetPrizeMoney() => GetEventChampionshipData() is { } eventData
        && Game.instance.player.playerChampionshipData.currentSeries is { } series
            ? Game.instance.seriesManager.GetPerRacePayments(eventData, series) ?? []
            : [];

    /// <returns>Null if the event has no prizes for places on its leaderboard.</returns>
    public EventLeaderboardBracket[]? GetLeaderboardRewardTiers(int eventID) => GetEventChampionshipData(eventID)
        is { rewardStructure: EventRewardStructureType.Leaderboard } championship
        ? Array.Find(mLocalData.LeaderboardRewards, rewards => rewards.id == championship.rewardID)?.brackets ?? []
        : null;

    /// <returns>Null if the event's rewards don't depend on points.</returns>
    public EventLadderRewardData? GetRewardLadder(int eventID) => GetEventChampionshipData(eventID) is
        { rewardStructure: EventRewardStructureType.Ladder } championship
        ? Array.Find(mLocalData.LadderRewards, ladder => ladder.id == championship.rewardID)
        : null;

    /// <summary>
    /// The livery that is the event's main prize: at the end of its reward
    /// ladder, for the best places on its leaderboard, or in its shop.
    /// </summary>
    public LiveryPropertiesEntry? GetMainPrize()
    {
        if (mEventData is not { data.id: var id }) return null;
        var prizeLiveryID = GetRewardLadder(id)?.levels
                .LastOrDefault(level => level.rewardType == EventRewardType.Livery)?.value
            ?? GetLeaderboardRewardTiers(id)?.SelectMany(bracket => bracket.rewards)
                .FirstOrDefault(item => item.type == EventRewardType.Livery)?.value;
        int[] liveries = prizeLiveryID != null
            ? [int.Parse(prizeLiveryID)]
            : [.. LiveryOffers.Select(item => item.bundle!.Li![0])];
        return CarRenderManager.instance.GetLivery(
            liveries.FirstOrDefault(livery => !InventoryManager.IsLiveryOwned(livery), liveries.FirstOrDefault(-1)));
    }

    /// <summary>What the livery costs in stars, the event's currency; null if it isn't for sale.</summary>
    public static int? GetPriceInStars(LiveryPropertiesEntry? livery) => LiveryOffers
        .FirstOrDefault(item => item.bundle!.Li!.Contains(livery?.ID ?? -1))?.eventCurrencyPrice;

    private static IEnumerable<StoreItem> LiveryOffers => Game.instance.storeManager
        .GetStoreItems(GameEnums.StoreSections.Event).Where(item => item.bundle?.Li is { Count: > 0 });

    /// <summary>The circuits of an event that changes its circuit every day; empty for any other event.</summary>
    public List<Circuit> GetCircuits() => GetEventChampionshipData() is
        { raceRotation: EventRaceRotationType.Daily } championship
        ?
        [
            .. championship.races
                .Select(race => Game.instance.circuitManager.GetCircuitByLocationNameLayout(race.circuit, race.layout))
                .OfType<Circuit>()
        ]
        : [];

    /// <exception cref="NotSupportedException">
    /// The event changes its circuits in a way that this version does not know.
    /// </exception>
    public Circuit? GetCircuit()
    {
        if (GetEventChampionshipData() is not { } championship) return null;
        var race = championship.raceRotation switch
        {
            EventRaceRotationType.Static => championship.races.FirstOrDefault(),
            EventRaceRotationType.Daily => championship.races.ElementAtOrDefault(mEventData!.raceIndex),
            _ => throw new NotSupportedException($"Circuits that change by {championship.raceRotation}"),
        };
        return race == null
            ? null
            : Game.instance.circuitManager.GetCircuitByLocationNameLayout(race.circuit, race.layout);
    }

    // ---- The leaderboard ----

    public bool CanUpdateLeaderboards(bool force) =>
        force || mLastLeaderboardUpdateTime < 0
        || Clock.RealTime - mLastLeaderboardUpdateTime >= leaderboard_duration_interval_sec;

    /// <param name="action">Gets whether the leaderboard was updated.</param>
    public void TryRefreshLeaderboardsAsync(Action<bool>? action, bool force)
    {
        if (IsSyncingLeaderboards)
            Debug.Log(
                "TryRefreshLeaderboardsAsync -> Another Request is Running - Check IsSyncingLeaderboards Beforehand");
        if (IsSyncingLeaderboards || !CanUpdateLeaderboards(force))
        {
            action?.Invoke(false);
            return;
        }
        mLeaderboardRequests.StartBatch(isComplete =>
        {
            if (isComplete) mLastLeaderboardUpdateTime = Clock.RealTime;
            action?.Invoke(isComplete);
        });
        mLeaderboardRequests.SendWithRetry(
            new GetLeaderboardRequest(EVENT_STAT_NAME, MaxResultsCount: MaxLeaderboardRows),
            reply => mLeaderboardEntries = Leaderboards.FillLeaderboardTable(reply));
        mLeaderboardRequests.SendWithRetry(
            new GetLeaderboardAroundPlayerRequest(EVENT_STAT_NAME,
                PlayerId: ReservedLeaderboardEntryIDs.TotalPlayersEntryID), reply =>
            {
                mLeaderboardPlayerCount = reply.Leaderboard.FirstOrDefault()?.Position ?? 0;
                mLeaderboardRequests.SendWithRetry(new GetLeaderboardAroundPlayerRequest(EVENT_STAT_NAME),
                    SetPlayerLeaderboardEntry);
            });
    }

    /// <summary>Finds the player's row on the event's leaderboard. If he isn't on it, he is placed last.</summary>
    private void SetPlayerLeaderboardEntry(LeaderboardReply reply)
    {
        var player = MultiplayerClient.instance.data;
        mPlayerLeaderboard = reply.Leaderboard is [var ownEntry]
            ? ownEntry
            : new()
            {
                PlayerId = player.mPlayfabPlayerID, DisplayName = player.mPlayerName, Position = mLeaderboardPlayerCount
            };
    }

    /// <summary>The rows of the event's leaderboard: its top, and the player, who may be far below.</summary>
    public IReadOnlyList<LeaderboardTableEntry> GetLeaderboardRows()
    {
        var rows = mLeaderboardEntries.ConvertAll(Leaderboards.CreateRow);
        if (mPlayerLeaderboard is { } ownEntry) Leaderboards.AddPlayer(rows, Leaderboards.CreateRow(ownEntry));
        return rows;
    }

    /// <summary>
    /// The rewards for places on the event's leaderboard, or for
    /// points; empty for an event whose rewards are bought with stars.
    /// </summary>
    public IReadOnlyList<PlaceRangePrize> GetPrizeBrackets()
    {
        if (mEventData is not { data.id: var id }) return [];
        if (GetRewardLadder(id) is { } ladder)
        {
            var reachedLevel = ladder.GetCompletedLevelForPoints(mPlayerLeaderboard?.StatValue ?? 0);
            return
            [
                .. ladder.levels.Select((step, index) =>
                    new PlaceRangePrize(Localisation.Format(Texts.PointsTotal, step.pointsRequired), 0,
                            index == reachedLevel, 0)
                        { CosmeticsText = EventPrizesDialogBox.FormatReward(step.rewardType, step.value) })
            ];
        }
        if (GetLeaderboardRewardTiers(id) is not { } brackets) return [];
        var playerBracket = mPlayerLeaderboard is { StatValue: > 0 } ownEntry
            ? LeaderboardPrizeBrackets.GetBracket(brackets, ownEntry.Position, mLeaderboardPlayerCount)
            : null;
        return
        [
            .. brackets.OrderByDescending(bracket => bracket.bracketType)
                .Select(bracket => new PlaceRangePrize(GetPlaceRangeName(bracket.bracketType), bracket.money,
                    bracket == playerBracket, 0, bracket.tokens)
                {
                    CosmeticsText = string.Join(", ",
                        bracket.rewards.Select(item => EventPrizesDialogBox.GetRewardTypeName(item.type))),
                })
        ];
    }
}

/// <summary>The points for places in an event race.</summary>
public static class EventChampionshipDataExtensions
{
    private const int CarCount = 20;

    /// <param name="position">The place in the race, counted from 1.</param>
    public static int GetPointsForPosition(this EventChampionshipData data, int position) =>
        GetPointsTable(data)?.GetPoints(position) ?? 0;

    public static int GetLowestPointsPosition(this EventChampionshipData data) =>
        GetPointsTable(data)?.Points.Count ?? CarCount;

    private static PointsDistribution? GetPointsTable(EventChampionshipData data) =>
        Game.instance.seriesManager.GetPointsDistribution(data.pointDist);
}
