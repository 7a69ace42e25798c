using Career;
using Clock = Engine.Clock;

/// <summary>
/// The current tournament: its day, circuits and shop, and what the player has
/// achieved in it. At the daily reset, the game moves on to the next day by itself. It
/// then asks the backend repeatedly, until the backend has begun the new day as well.
/// </summary>
public sealed class TournamentManager
{
    public const int NUMBER_RACES_PER_DAY = 2;
    private const float NewDayPollIntervalSeconds = 20;

    /// <summary>
    /// Raised when a tournament shop has new items: the first event for the shop that
    /// changes every two weeks, the second for the shop that changes every week.
    /// </summary>
    public event Action? storeLongRefreshOnDailyTick, storeShortRefreshOnDailyTick;

    private TournamentDataAsset? mBalanceData;
    private TournamentStoreEntry[] mShortStores = [], mLongStores = [];
    private TournamentStoreEntryCosts[] mStoreCosts = [];
    private TournamentRosterData[] mTournamentRosterData = [];
    private TournamentStoreData? mTournamentStoreData;
    private TournamentPlayerData? mTournamentPlayerData;
    private int mTournamentDays, mGlobalIndexServer, mTournamentIDServer;
    private DateTime mDailyTick = DateTime.MaxValue;
    private bool mLocalTick;
    private float mFetchDailyTickTimer;

    private static DateTime Now => Services.Current.Clock.UtcNow;
    private static BalanceDataTable BalancingData => Game.instance.titleDataManager.balanceDataTable;

    /// <summary>The ID of the current tournament; during the countdown, that of the next one.</summary>
    public int TournamentID { get; private set; }
    public int RosterID { get; private set; }

    /// <summary>The day of the tournament, counted from 0.</summary>
    public int DayIndex { get; private set; }
    public int GlobalDayIndex { get; private set; }
    public int CountdownDays { get; private set; }
    public int TotalDays { get; private set; }
    private bool mActive;

    /// <summary>Whether the tournament is running and has a circuit for today.</summary>
    public bool TournamentActive => mActive && GetCircuit(DayIndex) != null;

    // ---- Loading ----

    public void ParseTitleData(TitleDataManager title)
    {
        mTournamentRosterData = title.GetDataOrDefault(TitleDataManager.TOURNAMENT_ROSTER, mTournamentRosterData);
        if (title.HasCachedKey(TitleDataManager.TOURNAMENT_DATA))
            SetupTournamentData(title.GetData<TournamentData>(TitleDataManager.TOURNAMENT_DATA));
        mShortStores = title.GetDataOrDefault(TitleDataManager.TOURNAMENT_SHORT_STORE, mShortStores);
        mLongStores = title.GetDataOrDefault(TitleDataManager.TOURNAMENT_LONG_STORE, mLongStores);
        mStoreCosts = title.GetDataOrDefault(TitleDataManager.COSMETIC_COSTS, mStoreCosts);
        if (title.HasCachedKey(TitleDataManager.TOURNAMENT_STORE_DATA))
            mTournamentStoreData = title.GetData<TournamentStoreData>(TitleDataManager.TOURNAMENT_STORE_DATA);
    }

    public void OnResourcesLoaded()
    {
        mBalanceData =
            BalanceDataManager.LoadBalanceData<TournamentDataAsset>("TournamentData", AssetBundleNames.TOURNAMENT_DATA);
        mDailyTick = TitleDataManager.GetNextDailyTickTime();
        // If the tournament day that was loaded at the login is already over, let the daily reset happen now.
        if (TournamentSchedule.At(ServerTime.GetCurrentServerTime().AddDays(-1)) is var yesterdaysTournamentDay
            && (yesterdaysTournamentDay.ID, yesterdaysTournamentDay.GlobalIndex)
            == (mTournamentIDServer, mGlobalIndexServer))
            mDailyTick = mDailyTick.AddDays(-1);
    }

    public void SetupTournamentData(TournamentData data)
    {
        TournamentID = data.ID;
        mTournamentIDServer = data.ID;
        GlobalDayIndex = data.GlobalIndex;
        mGlobalIndexServer = data.GlobalIndex;
        DayIndex = data.DayIndex;
        RosterID = data.RosterID;
        mActive = data.Active;
        TotalDays = data.TotalDays;
        mTournamentDays = data.TournamentDays;
        CountdownDays = data.CountdownDays;
        ClearOldResults();
    }

    public void ProcessPlayerTitleData()
    {
        mTournamentPlayerData =
            Game.instance.userDataManager.GetDataOrDefault(PlayerDataKeys.TOURNAMENT_DATA);
        ClearOldResults();
    }

    private void ClearOldResults()
    {
        if (mActive && mTournamentPlayerData is { } own && own.LastPlayedTournamentID != TournamentID)
            own.RacesResults.Clear();
    }

    // ---- The daily reset ----

    /// <summary>
    /// Detects the daily reset, and then asks the backend regularly until it sends the new day.
    /// If the reset is only detected later, because the machine was asleep, asks at once.
    /// </summary>
    public void Update()
    {
        if (mDailyTick != DateTime.MaxValue && mDailyTick > Now.AddDays(1))
        {
            // If the device's clock was set back, load the tournament again, because it may be another day.
            mDailyTick = TitleDataManager.GetNextDailyTickTime();
            mLocalTick = false;
            FetchTournamentData();
        }
        if (Now < mDailyTick) return;
        if (!mLocalTick)
        {
            mLocalTick = true;
            mFetchDailyTickTimer = Now < mDailyTick.AddSeconds(BalancingData.tournamentCrossoverAfterTime)
                ? 0
                : NewDayPollIntervalSeconds;
            LocalDailyTick();
        }
        if ((mFetchDailyTickTimer += Clock.RealDelta) <= NewDayPollIntervalSeconds) return;
        mFetchDailyTickTimer = 0;
        FetchTournamentData();
    }

    private void LocalDailyTick()
    {
        GlobalDayIndex++;
        if (CountdownDays > 0)
            CountdownDays--;
        else if (++DayIndex == mTournamentDays)
        {
            DayIndex = 0;
            GlobalDayIndex = 0;
            CountdownDays = TotalDays - mTournamentDays;
            TournamentID++;
            RosterID = (RosterID + 1) % Math.Max(1, mTournamentRosterData.Length);
        }
        mActive = CountdownDays == 0;
        RefreshOpenPage();
    }

    /// <summary>
    /// Updates the open page for the new day, as soon as the backend has replied to
    /// all requests, because many pages show things that change daily, like the shop.
    /// </summary>
    private static void RefreshOpenPage()
    {
        if (UIManager.InstanceExists) Game.instance.RunCoroutine(RefreshWhenBackendIsIdle());

        static IEnumerator<Wait> RefreshWhenBackendIsIdle()
        {
            yield return Wait.Until(static () => UIManager.IsBackendIdle);
            UIManager.instance.OnScreenRegainingFocus();
        }
    }

    public void FetchTournamentData() =>
        PlayFabUtils.SendRequest(
            new GetTitleDataRequest([TitleDataManager.TOURNAMENT_DATA, TitleDataManager.TOURNAMENT_STORE_DATA]),
            OnFetchTournamentDataResponse);

    private void OnFetchTournamentDataResponse(ConfigOrPlayerDataReply reply)
    {
        if (reply.Data.TryGetValue(TitleDataManager.TOURNAMENT_DATA, out var text)
            && Json.Read<TournamentData>(text) is var data
            && (data.GlobalIndex != mGlobalIndexServer || data.ID != mTournamentIDServer))
        {
            mDailyTick = TitleDataManager.GetNextDailyTickTime();
            mLocalTick = false;
            var isNew = data.ID != mTournamentIDServer;
            SetupTournamentData(data);
            if (isNew) Game.instance.tournamentRewardsManager.CheckForTournamentResults();
            // Update the other daily data as well. Data that was requested just before the
            // backend began its new day would otherwise stay out of date all day.
            Game.instance.eventManager.TryUpdateData(true);
            Game.instance.seasonPassManager.TryUpdateSeasonPassData(true);
            Game.instance.titleDataManager.TryUpdateT7Data(true);
            Game.instance.newsManager.RefreshHeadline();
            RefreshOpenPage();
        }
        if (!reply.Data.TryGetValue(TitleDataManager.TOURNAMENT_STORE_DATA, out text)) return;
        var twoWeekShopIDBeforeUpdate = longStore?.storeID;
        var weeklyShopIDBeforeUpdate = shortStore?.storeID;
        mTournamentStoreData = Json.Read<TournamentStoreData>(text);
        if (longStore?.storeID != twoWeekShopIDBeforeUpdate) storeLongRefreshOnDailyTick?.Invoke();
        if (shortStore?.storeID != weeklyShopIDBeforeUpdate) storeShortRefreshOnDailyTick?.Invoke();
    }

    // ---- The player's races ----

    public void AddRaceResults(int tournamentID, int dayIndex, TournamentRaceResult result)
    {
        if (tournamentID != TournamentID) return;
        var own = mTournamentPlayerData ??= new();
        if (own.LastPlayedTournamentID != tournamentID) own.RacesResults.Clear();
        own.LastPlayedTournamentID = tournamentID;
        if (!own.RacesResults.TryGetValue($"{dayIndex}", out var day)) own.RacesResults[$"{dayIndex}"] = day = [];
        day.Add(result);
    }

    public IReadOnlyList<TournamentRaceResult> GetResults(int dayIndex) =>
        mTournamentPlayerData is { } own && own.LastPlayedTournamentID == TournamentID
            ? own.RacesResults.GetValueOrDefault($"{dayIndex}") ?? []
            : [];

    public int RacePoints => Enumerable.Range(0, TournamentLength).SelectMany(GetResults)
        .Sum(static result => result.points ?? 0);

    public int RacesCompletedToday => GetResults(DayIndex).Count(static result => result.HasResults);
    public bool RaceAvailable => RacesCompletedToday < NUMBER_RACES_PER_DAY;
    public bool HasParticipatedInTournament => HasRacedInTournament(TournamentID);

    /// <summary>
    /// Whether the player has raced in the current tournament, or during the countdown, in the one that has just ended.
    /// </summary>
    public bool HasParticipatedInLastTournament => HasRacedInTournament(mActive ? TournamentID : TournamentID - 1);

    /// <summary>
    /// Whether the player has raced in a tournament. Includes a race whose result he is still
    /// looking at: it isn't among the results yet, but the leaderboards already count it.
    /// </summary>
    private bool HasRacedInTournament(int tournament) => (mTournamentPlayerData is { RacesResults.Count: > 0 } own
            && own.LastPlayedTournamentID == tournament)
        || (PostRaceRewards.GetPostRaceRewards() is { GM: (int)GameModes.Tournament } race
            && race.TournamentID == tournament);

    // ---- Days and points ----

    public TournamentRosterData? Roster => mTournamentRosterData.ElementAtOrDefault(RosterID);
    public int TournamentLength => Roster?.races.Count ?? 0;
    public int TournamentRuleset => Roster?.ruleset ?? 0;

    public Circuit? GetCircuit(int dayIndex) => Roster?.races.ElementAtOrDefault(dayIndex) is { } race
        ? Game.instance.circuitManager.GetCircuitByLocationNameLayout(race.circuit, race.layout)
        : null;

    private PointsDistribution? Points => Roster is { } roster
        ? Game.instance.seriesManager.GetPointsDistribution((GameEnums.PointsDistribution)roster.pointsDistribution)
        : null;

    /// <param name="position">The place in the race, counted from 1.</param>
    public int GetPointsForPosition(int position) => Points?.GetPoints(position) ?? 0;

    public int GetLowestPointsPosition() => Points?.Points.Count ?? 20;

    /// <summary>The most points that a team can score in a race, with its cars in the first two places.</summary>
    public int GetBestResult() => GetPointsForPosition(1) + GetPointsForPosition(2);

    public int GetMaxAvailablePointsToCurrentDay() => GetBestResult() * (DayIndex + 1) * NUMBER_RACES_PER_DAY;

    // ---- The player's points and place ----

    private static TournamentLeaderboards LatestLeaderboards => Game.instance.tournamentLeaderboards;

    /// <summary>
    /// The player's points. The leaderboard may not include his last race yet, so his results count if they are higher.
    /// </summary>
    public int PlayerPoints => Math.Max(LatestLeaderboards.NewestLeaderboard.PlayerEntry?.StatValue ?? 0, RacePoints);

    public TournamentLeaderboardRewardData[] GetTournamentLeaderboardRewards() =>
        mBalanceData?.LeaderboardRewards ?? [];

    /// <summary>
    /// The player's place in the current tournament, as a range with its prizes,
    /// such as the best 5 %. Null until he has a place on the leaderboard.
    /// </summary>
    public TournamentLeaderboardRewardData? PlayerPosition => HasParticipatedInTournament
        ? GetPlayerRewardTier(LatestLeaderboards.NewestLeaderboard)
        : null;

    /// <summary>The player's place in words; "-" if he has none.</summary>
    public string PlayerPlaceText =>
        PlayerPosition is { } place ? Localisation.Localise(GetPlaceRangeName(place.bracket)) : "-";

    /// <summary>
    /// The player's place in the current tournament, or during the
    /// countdown, in the one that has just ended; null if he has none.
    /// </summary>
    public TournamentLeaderboardRewardData? CurrentOrLastPlayerPosition => HasParticipatedInLastTournament
        ? GetPlayerRewardTier(LatestLeaderboards.ShownLeaderboard)
        : null;

    private TournamentLeaderboardRewardData? GetPlayerRewardTier(LeaderboardTables.Board board) =>
        board.PlayerEntry is { StatValue: > 0 } ownEntry
            ? GetLeaderboardRewardTier(ownEntry.Position, board.Count)
            : null;

    /// <param name="playerPos">The player's place on the leaderboard, counted from 0.</param>
    public TournamentLeaderboardRewardData? GetLeaderboardRewardTier(int playerPos, int leaderboardCount) =>
        GetTournamentLeaderboardRewards() is { Length: > 0 } rewards
            ? LeaderboardPrizeBrackets.GetBracket(rewards, playerPos, leaderboardCount)
            : null;

    public static string GetPlaceRangeName(TournamentBracketPercentage bracket) => bracket switch
    {
        TournamentBracketPercentage.First => Texts.First,
        TournamentBracketPercentage.Second => Texts.Second,
        TournamentBracketPercentage.Third => Texts.Third,
        TournamentBracketPercentage.Top5 => Texts.Top5,
        TournamentBracketPercentage.Top10 => Texts.Top10,
        TournamentBracketPercentage.Top20 => Texts.Top20,
        TournamentBracketPercentage.Top30 => Texts.Top30,
        TournamentBracketPercentage.Top40 => Texts.Top40,
        TournamentBracketPercentage.Top50 => Texts.Top50,
        TournamentBracketPercentage.Top75 => Texts.Top75,
        _ => Texts.Bottom25,
    };

    // ---- Time ----

    public TimeSpan TimeTillNextTick => TitleDataManager.GetNextDailyTickTime() - Now;
    public TimeSpan GetTournamentEndCountdown() => TimeTillNextTick + TimeSpan.FromDays(mTournamentDays - DayIndex - 1);

    public TimeSpan GetTournamentStartCountdown() =>
        TimeTillNextTick + TimeSpan.FromDays(Math.Max(0, CountdownDays - 1));

    /// <summary>Whether the player can still start in a tournament race today.</summary>
    public bool HasRaceLeftToday => TournamentActive && RaceAvailable
        && Game.instance.raceQueueManager.GetMastersTournamentCountdownSeconds() < TimeTillNextTick;

    /// <summary>
    /// The text for the countdown to the daily reset: the next day begins, or on the last day, the tournament ends.
    /// </summary>
    public string DayEndCountdownText => DayIndex + 1 < mTournamentDays ? Texts.NextDayIn : Texts.TournamentEndsIn;

    /// <summary>How many tournament races still start before the daily reset.</summary>
    public int RacesRemaining => BalancingData.tournamentWaitTime is > 0 and var raceIntervalSeconds
        ? (int)Math.Ceiling(Math.Max(0,
            (TimeTillNextTick - Game.instance.raceQueueManager.GetMastersTournamentCountdownSeconds()).TotalSeconds
            - BalancingData.tournamentCrossoverBeforeTime) / raceIntervalSeconds)
        : 0;

    // ---- The tournament's shop ----

    public TournamentStoreEntry? longStore =>
        mTournamentStoreData is { } now ? mLongStores.ElementAtOrDefault(now.longStoreID) : null;
    public TournamentStoreEntry? shortStore =>
        mTournamentStoreData is { } now ? mShortStores.ElementAtOrDefault(now.shortStoreID) : null;
    public IReadOnlyList<TournamentStoreEntryCosts> storeCosts => mStoreCosts;

    /// <summary>
    /// The time on the device's clock at which a tournament shop gets new items.
    /// <paramref name="days"/> is the number of daily resets until then. After a reset,
    /// this number is one too high until the backend has sent the data of the new day.
    /// </summary>
    private DateTime GetStoreChangeTime(int days) =>
        TitleDataManager.GetDailyResetTime(days).AddDays(mLocalTick ? -1 : 0);

    public DateTime GetServerTimeNextLongStoreUpdate() =>
        GetStoreChangeTime(mTournamentStoreData is { } now ? now.longStoreLength - now.longStoreDayIndex : 1);

    public DateTime GetServerTimeNextShortStoreUpdate() =>
        GetStoreChangeTime(mTournamentStoreData is { } now ? now.shortStoreLength - now.shortStoreDayIndex : 1);
}
