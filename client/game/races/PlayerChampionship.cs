/*
 * Keeps a local copy of the player's championship progress and the values derived from it, such as
 * points distribution and race payments. ProcessPlayerTitleData loads the stored progress, or
 * joins the initial series if there is none. Replies to join and interview requests are put in
 * mPlayfabResult, and ProcessPlayfabResult then spreads them over the inventory, parts, finance
 * and notification managers. RefreshCachedChampionshipData must run after the series or
 * championship in the data changes, because the cached fields don't follow by themselves. After a
 * race, StoreRaceResult has to come before SetPostRacePromotions, which reads the points it
 * stored.
 */
using Career;
using NotificationType = PopupNotificationQueue.NotificationType;

/// <summary>
/// The player's progress through the series and championships. The server
/// owns the data; results and promotions are also applied here at once.
/// </summary>
public sealed class PlayerChampionship
{
    public static string NEED_TO_SHOW_END_GAME => PreferenceKeys.WelcomeToEndgameDueKey;
    public static string HAS_SHOWN_END_GAME => PreferenceKeys.WelcomeToEndgameShownKey;

    /// <summary>
    /// Null until progress has been loaded or a reply has brought it. Most queries below then fall
    /// back to −1, 0, null or "locked".
    /// </summary>
    private PlayerChampionshipData? mChampionshipData;
    /// <summary>
    /// A reply that still has to be applied. It is set just before ProcessPlayfabResult, which
    /// clears it again.
    /// </summary>
    private PlayfabPlayerChampionshipResult? mPlayfabResult;
    /// <summary>
    /// This and the next two fields are caches that only RefreshCachedChampionshipData fills.
    /// </summary>
    private ChampionshipData? mCurrentChampionship;
    private PointsDistribution? mCurrentPointsDistribution;
    private List<int>? mCurrentPerRacePayment, mCurrentExhibitionRacePayment;
    /// <summary>
    /// Replaced by each reply that is processed, so a reply without an interview sets it to null.
    /// </summary>
    private DilemmaToRun? mJoinChampionshipInterview;

    /// <summary>
    /// Becomes true once progress is loaded or the reply to JoinInitialSeries is applied; nothing
    /// here sets it back to false.
    /// </summary>
    public bool isReady { get; private set; }
    public PlayerChampionshipData? data => mChampionshipData;
    public ChampionshipData? currentChampionship => mCurrentChampionship;
    /// <summary>The entry fee for the next race of the championship.</summary>
    public int entryFee => currentChampionship is { } championship
        ? EntryFees.Money(championship, Game.instance.financeManager.money, Game.instance.financeManager.tokens)
        : 0;
    /// <summary>
    /// −1 means that no championship is cached, either because there is no progress yet or because
    /// its ID wasn't found.
    /// </summary>
    public int currentChampionshipID => mCurrentChampionship?.ID ?? -1;
    public int currentSeriesID => mChampionshipData?.Series ?? -1;
    /// <summary>
    /// Looked up from the data at each call instead of being cached, so it follows a change of
    /// Series at once.
    /// </summary>
    public SeriesData? currentSeries => mChampionshipData == null
        ? null
        : Game.instance.seriesManager?.GetSeriesData(mChampionshipData.Series);
    public bool currentSeriesOnlineEnabled => currentSeries?.OnlineEnabled ?? false;
    public PointsDistribution? currentPointsDistribution => mCurrentPointsDistribution;
    public List<int>? perRacePayment => mCurrentPerRacePayment;
    public List<int>? exhibitionRacePayment => mCurrentExhibitionRacePayment;

    /// <summary>The index of the race that the player has entered; −1 if there is none.</summary>
    public int raceIndex { get; set; } = -1;

    /// <summary>
    /// The index of the championship race that the player drove last, even if that was before the game was started.
    /// </summary>
    public int lastDrivenRaceIndex => mChampionshipData?.RaceIndex ?? 0;

    /// <summary>
    /// True before the player has joined a series, and also after a promotion, when there is a new
    /// championship to choose.
    /// </summary>
    public bool shouldShowSeriesSelect =>
        mChampionshipData is { } progress && (!progress.HasJoinedSeries || progress.Promoted);
    public bool wasPromoted => mChampionshipData?.Promoted ?? false;
    /// <summary>
    /// A promotion to the next series raises Series and clears HasJoinedSeries. A new player hasn't
    /// joined either, but is still in series 0, which is why 0 is excluded.
    /// </summary>
    public bool wasTierPromoted => mChampionshipData is { HasJoinedSeries: false, Series: not 0 };

    /// <summary>
    /// Lower enum values are higher classes, so a promotion subtracts 1: a championship whose class
    /// has the value 3 gives 2 once Promoted is set. Without a joined series the lowest class of
    /// the current series counts, and Count stands for no series at all.
    /// </summary>
    public ChampionshipData.ChampionshipClass highestClass => mChampionshipData switch
    {
        { HasJoinedSeries: true } progress when mCurrentChampionship != null => mCurrentChampionship.Class
            - (progress.Promoted ? 1 : 0),
        _ => currentSeries?.LowestClass ?? ChampionshipData.ChampionshipClass.Count,
    };

    // ---- Requests to the server ----

    public void ProcessPlayerTitleData()
    {
        mChampionshipData =
            Game.instance.userDataManager.GetDataOrDefault(PlayerDataKeys.CHAMPIONSHIP_DATA);
        if (mChampionshipData == null)
        {
            // There is no stored progress, so isReady has to wait for the server's reply.
            JoinInitialSeries();
            return;
        }
        RefreshCachedChampionshipData();
        // The two IDs differ until the interview for the current championship has been finished.
        // The request runs in the background; isReady doesn't wait for it.
        if (mChampionshipData.Championship != mChampionshipData.ChampInterview)
            BackendClient.Send(server => server.Championship_GetJoinChampionshipInterview(),
                result => OnPlayerChampionshipCallback(result, null));
        isReady = true;
    }

    public void JoinInitialSeries() => BackendClient.Send(server => server.Championship_JoinInitialSeries(), result =>
    {
        mPlayfabResult = result;
        ProcessPlayfabResult();
        isReady = true;
    });

    public void JoinChampionship(ChampionshipData? championship, Action? callback)
    {
        // The callback isn't invoked in this case, so a caller can't rely on it when it passes
        // null.
        if (championship == null) return;
        BackendClient.Send(server => server.Championship_JoinChampionship(new() { ChampionshipID = championship.ID }),
            result => OnPlayerChampionshipCallback(result, callback), blocksInput: true);
    }

    private void OnPlayerChampionshipCallback(PlayfabPlayerChampionshipResult result, Action? callback)
    {
        mPlayfabResult = result;
        if (result.RankPoints is { } points) Game.instance.playerRank.SetEndGameRankPoints(points);
        ProcessPlayfabResult();
        // Runs last, so that the callback already sees the new progress and caches.
        callback?.Invoke();
    }

    public void ProcessPlayfabResult()
    {
        // With no reply waiting, a call only refreshes the caches.
        if (mPlayfabResult is not { } result)
        {
            RefreshCachedChampionshipData();
            return;
        }
        // Items go in before the notifications are queued, because QueueUnlockNotifications
        // searches the inventory's engines.
        Game.instance.inventoryManager.AddInventoryItems(result.Items);
        // Every reply should contain the car's parts. If one doesn't,
        // keep the old parts; otherwise, the player would have none.
        if (result.CarParts != null) Game.instance.partsManager.SetPartsData(result.CarParts);

        // Must be read before the data is replaced, since the comparison below detects that the
        // joined state has changed. Missing progress counts as not joined.
        var hadJoinedSeries = mChampionshipData?.HasJoinedSeries ?? false;
        if (result.Data != null) mChampionshipData = result.Data;
        mJoinChampionshipInterview = result.Interview;
        RefreshCachedChampionshipData();
        if (result.CustomEngine != null) Game.instance.customEngineManager.SetCustomEngine(result.CustomEngine);
        if (result.IR is { } research) Game.instance.financeManager.SetInstantResearchTokens(research, false);
        // Cleared so that another call can't add the same items a second time.
        mPlayfabResult = null;

        // If the reply had no data, both sides are equal and none of this runs. Joining another
        // championship within a joined series doesn't trigger it either.
        if (mChampionshipData is { } progress && progress.HasJoinedSeries != hadJoinedSeries)
        {
            QueueUnlockNotifications(progress.Series);
            Game.instance.gmaManager.CalculateCombinedBannedStrats();
            if (currentSeries is { EndGame: true })
            {
                EndGameDialogBox.ScheduleIfNotSeen();
                Game.instance.gmaManager.FetchData(GmaManager.FetchType.TitleData);
                // Load the top tier's circuits again, because they may have changed since the game was started.
                Game.instance.titleDataManager.TryUpdateT7Data(true);
            }
        }
        if (mJoinChampionshipInterview != null) Queue(NotificationType.JoinChampionshipInterview);
        Game.instance.titleDataManager.CalculateT7NextRefreshTime();
    }

    private static void Queue(NotificationType type) =>
        Game.instance.popupNotificationQueue.AddNotificationToQueue(type);

    private static void QueueUnlockNotifications(int series)
    {
        var balance = Game.instance.titleDataManager.balanceDataTable;
        // Engines can unlock in several series, so from the first such series on, the inventory is
        // searched for one that belongs to exactly this series. The other features unlock once,
        // hence the equality tests below.
        if (series >= balance.engineDevUnlockRank
            && Game.instance.inventoryManager.Engines.Exists(engine => engine.balanceData.UnlockSeries == series))
            Queue(NotificationType.OnEngineUnlocked);
        if (series == balance.sponsorsUnlockTier) Queue(NotificationType.OnSponsorsUnlocked);
        if (series == RaceAvailability.RacesWithFriendsUnlockTier) Queue(NotificationType.RWFAvailable);
        if (series == balance.GetTierForPartDev(PartType.Suspension)
            || series == balance.GetTierForPartDev(PartType.Gearbox))
            Queue(NotificationType.OnPartUnlocked);
    }

    /// <summary>Tells the server that the player's race starts. Calling this twice does no harm.</summary>
    public void GoRacing() => BackendClient.Send(server => server.Championship_GoRacing(new()
    {
        ChampionshipID = currentChampionshipID,
        TierID = currentSeriesID,
        RaceIndex = raceIndex,
        GameMode = (int)MultiplayerClient.instance.data.mGameMode,
    }), priority: PlayFabUtils.Priority.High);

    /// <summary>
    /// Ends the tutorial races, so that the player can join the first series. The
    /// entry fee for the tutorial races is only paid now.
    /// </summary>
    public void LeaveTutorialChampionship(Action? callback) => BackendClient.Send(
        server => server.Championship_JoinPostTutorialChampionship(), result =>
        {
            if (result.MN is { } money)
            {
                // The reply holds the new balance, not the fee, so the fee is the difference: 1000
                // before and 400 after gives 600. It has to be worked out before SetMoney
                // overwrites the old balance.
                var entryFeePaid = Game.instance.financeManager.money - money;
                Game.instance.financeManager.SetMoney(money);
                TallyhornManager.OnVirtualCurrencyPurchaseEvent(TallyhornManager.VCPurchaseEvent.RaceEntryFee,
                    CurrencyType.Money, entryFeePaid);
            }
            OnPlayerChampionshipCallback(result, callback);
        });

    public void ShowJoinChampionshipInterview()
    {
        // Does nothing if the last processed reply had no interview.
        if (mJoinChampionshipInterview is { } interview)
            Game.instance.userDataManager.dilemmaManager.ShowInterview(interview, OnInterviewFinished);
    }

    private void OnInterviewFinished()
    {
        // Makes the IDs equal, which is the state in which ProcessPlayerTitleData requests no
        // interview. Only the local data changes; nothing is sent from here.
        if (mChampionshipData != null) mChampionshipData.ChampInterview = mChampionshipData.Championship;
    }

    private void RefreshCachedChampionshipData()
    {
        // IsActive is tested before Game.instance is used. On this early return the caches keep
        // their old values.
        if (mChampionshipData == null || !Game.IsActive() || Game.instance.seriesManager is not { } seriesManager)
            return;
        mCurrentChampionship = seriesManager.GetChampionship(mChampionshipData.Championship);
        // If the ID isn't found, mCurrentChampionship is null, but the points distribution and
        // race payments stay those of the previous championship.
        if (mCurrentChampionship != null)
        {
            mCurrentPointsDistribution = seriesManager.GetPointsDistribution(mCurrentChampionship.PointsDist);
            mCurrentPerRacePayment = seriesManager.GetPerRacePayments(mCurrentChampionship);
        }
        // Exhibition payments depend on the series alone, so they are updated even without a
        // championship.
        if (currentSeries is { } series) mCurrentExhibitionRacePayment = seriesManager.GetPerRacePayments(series);
    }

    // ---- After a race ----

    public void StoreRaceResult(int racePoints, int championshipPoints)
    {
        // A raceIndex of −1 means that no race was entered, so there is no result to store.
        if (mChampionshipData == null || raceIndex == -1 || mCurrentChampionship == null) return;
        mChampionshipData.RaceIndex = raceIndex;
        var key = mCurrentChampionship.IDString;
        // The total replaces the stored one; it isn't added to it.
        mChampionshipData.ChampionshipPoints[key] = championshipPoints;
        if (!mChampionshipData.Results.TryGetValue(key, out var results)) mChampionshipData.Results[key] = results = [];
        // A repeated race keeps its best result: with [10, 6], 8 points in race 1 give [10, 8]. A
        // new race is appended, which relies on races being driven in order, so that the list
        // position matches the race index.
        if (raceIndex < results.Count)
            results[raceIndex] = Math.Max(results[raceIndex], racePoints);
        else
            results.Add(racePoints);
    }

    /// <summary>
    /// The parameter hides the property of the same name, so inside this method wasPromoted is the
    /// caller's value, not the stored flag.
    /// </summary>
    public void SetPostRacePromotions(bool wasPromoted, bool forcePromotion)
    {
        if (!wasPromoted || mChampionshipData == null || mCurrentChampionship == null) return;
        // Reaching the required points exactly is enough: with 100 required, 99 returns here and
        // 100 goes on.
        if (!forcePromotion
            && GetTotalChampionshipPoints(mCurrentChampionship) < mCurrentChampionship.PointsForPromotion)
            return;
        mChampionshipData.Promoted = true;
        // From class B or a higher enum value the player stays in the series. Promoted alone then
        // moves highestClass one class up.
        if (mCurrentChampionship.Class >= ChampionshipData.ChampionshipClass.B)
        {
            Queue(NotificationType.ChampionshipPromotion);
            return;
        }
        // From a class above B the next series begins. It counts as not joined, so highestClass
        // falls back to that series' lowest class, and the refresh below fetches its exhibition
        // payments.
        mChampionshipData.Series++;
        mChampionshipData.HasJoinedSeries = false;
        RefreshCachedChampionshipData();
        // Find the banned strategies again, because the new series has its own.
        Game.instance.gmaManager.CalculateCombinedBannedStrats();
        // Load the shop's deals again, because some are different in each series.
        Game.instance.storeManager.Load();
        Queue(NotificationType.SeriesPromotion);
        Queue(NotificationType.RankUpBundle);
    }

    public void SetEndgameChampionship(int championshipId)
    {
        // Only has an effect while the current series is an end-game one.
        if (currentSeries is not { EndGame: true } || mChampionshipData == null) return;
        mChampionshipData.Championship = championshipId;
        // Drops the race results of every championship, not just the one being entered.
        mChampionshipData.Results.Clear();
        RefreshCachedChampionshipData();
    }

    // ---- Queries ----

    public bool IsChampionshipLocked(int series, ChampionshipData.ChampionshipClass championshipClass)
    {
        // Only the player's own series can be open, so earlier series are locked as well as later
        // ones.
        if (mChampionshipData is not { } progress || series != progress.Series) return true;
        // Exactly one class is open, not all up to the highest: after a promotion from value 3 to
        // 2, class 3 is locked.
        if (progress.HasJoinedSeries) return mCurrentChampionship == null || championshipClass != highestClass;
        return championshipClass != currentSeries?.LowestClass;
    }

    /// <summary>
    /// Whether a race can't be entered yet. The races that the player has driven and the next one are open.
    /// </summary>
    public bool IsRaceLockedInCurrentChampionship(int index) =>
        mChampionshipData == null || mCurrentChampionship == null
        || !mChampionshipData.IsOpen(mCurrentChampionship, index);

    /// <summary>
    /// The index of the first race that the player hasn't driven
    /// yet; null if he has driven all of them, and in the tutorial.
    /// </summary>
    public int? firstUndrivenRaceIndex => mChampionshipData != null && mCurrentChampionship is { } championship
        && !championship.IsTutorialChampionship()
        && mChampionshipData.GetDrivenRaceCount(championship) is var next && next < championship.Races.Count
            ? next
            : null;

    /// <summary>Whether the player has driven no race yet in the championship that he has joined.</summary>
    public bool isNewInChampionship => firstUndrivenRaceIndex == 0;

    /// <summary>
    /// Null if there is no progress or no race result is stored for this championship.
    /// </summary>
    public List<int>? GetChampionshipResultsList(ChampionshipData championship) =>
        mChampionshipData?.Results.GetValueOrDefault(championship.IDString);

    public int GetTotalChampionshipPoints(ChampionshipData championship) =>
        mChampionshipData?.ChampionshipPoints.GetValueOrDefault(championship.IDString) ?? 0;

    /// <summary>
    /// An index outside the list, including −1, gives 0, the same as a race without points.
    /// </summary>
    public int GetBestResultForRace(ChampionshipData championship, int index) =>
        GetChampionshipResultsList(championship)?.ElementAtOrDefault(index) ?? 0;

    public int GetBestResultForCurrentRace() =>
        mCurrentChampionship == null ? 0 : GetBestResultForRace(mCurrentChampionship, raceIndex);

    public int GetPointsForPosition(int position) => mCurrentPointsDistribution?.GetPoints(position) ?? 0;
    /// <summary>
    /// The number of entries in the distribution; 20 is used while none is cached.
    /// </summary>
    public int GetLowestPointsPosition() => mCurrentPointsDistribution?.Points.Count ?? 20;

    /// <summary>
    /// ElementAtOrDefault accepts a raceIndex of −1, where an indexer would throw.
    /// </summary>
    public Circuit? GetCurrentRace() => mCurrentChampionship?.Races.ElementAtOrDefault(raceIndex) is { } race
        ? Game.instance.circuitManager.GetCircuitByLocationNameLayout(race.circuit, race.layout)
        : null;

    /// <summary>
    /// Since −1 stands for no championship, passing −1 returns true when there is none.
    /// IsCurrentSeries behaves the same way.
    /// </summary>
    public bool IsCurrentChampionship(int id) => currentChampionshipID == id;
    public bool IsCurrentSeries(int id) => currentSeriesID == id;
    /// <summary>
    /// Needs loaded progress: while the data is null this is false, not true.
    /// </summary>
    public bool IsNewGame() => mChampionshipData is { Series: 0 } && mCurrentChampionship == null;
}
