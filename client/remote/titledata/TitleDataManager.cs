using System.Globalization;
using Career;
using CareerCalendar = Career.DayAndWeekCalculator;

/// <summary>The liveries that the shop can sell, and today's selection.</summary>
public class LiveryStoreData
{
    public LiveryStoreSettings settings = new();
    public LiveryStoreEntry[] selections = [];

    public int[] GetTodaysStore() =>
        ShopRules.GetLiveriesOfDay(selections, Game.instance.titleDataManager.GetDailyIndex());
}

/// <summary>
/// The remote configuration: numbers, switches and calendars that change without a new version of the
/// game. It is parsed once at the start; values that depend on the date are loaded again when they change.
/// </summary>
public sealed partial class TitleDataManager : BackendJsonCache
{
    private const int TutorialOpponentCount = 9;

    public PerformanceBalanceData[]? performanceBalanceData;
    public readonly BalanceDataTable balanceDataTable;

    private List<StatsTraitBalanceData> mStatusTraitBalanceData = [];
    private TutorialTeamPrincipals? mFormulaETutorialData;
    private int mFormulaETutorialIndex, mDailyRewardIndex;
    private Dictionary<string, float[]>? mBalanceDataFloatArray;
    private DateTime mDailyRewardIndexServerTimestamp;
    private Dictionary<string, bool>? mFeatureToggle;
    private Dictionary<string, List<BotsAtChampionship>>? mTierBotData;
    private DevItemsStore? mDevelopmentItemsStore;
    private Dictionary<string, List<RealWorldTemporaryTrait>>? mRealWorldTraits;
    private List<TutorialSimTeamData>? mTutorialSimTeams;
    private VersionedTutorialData? mTutorialData;

    public TitleDataManager() : base(nameof(TitleDataManager)) => balanceDataTable = new(this);

    public bool isReady { get; private set; }
    public int numberOfOnlinePlayers { get; set; }
    public LiveryStoreData? liveryStore { get; private set; }
    public Dictionary<string, List<List<int>>>? UpsellPriorities { get; private set; }
    public DailyLoginRewardsData? dailyLoginRewardsData { get; private set; }
    public List<DriverRemovalGroup>? removedDrivers { get; set; }

    /// <summary>Whether the player has ever bought something. Requested from the backend at the start.</summary>
    public bool isPayer { get; set; }

    protected override string GetFallbackKey(string key) => GetVersionedKey(key);
    protected override void OnUnreadableValue(Exception error) => Debug.LogError(error);

    // ---- Loading ----

    public void LoadTitleData(Dictionary<string, string>? inResult, bool inParseData = false)
    {
        if (!Merge(inResult)) return;
        if (inParseData) ParseTitleData();
        isReady = true;
    }

    public void GetTitleData() =>
        PlayFabUtils.SendRequest(new GetTitleDataRequest(keysToFetch), reply => LoadTitleData(reply.Data));

    /// <exception cref="System.Text.Json.JsonException">
    /// A value can't be read. Values that were read before it stay in use.
    /// </exception>
    public void ParseTitleData()
    {
        balanceDataTable.LoadTitleData();
        ReadIfCached(BALANCE_DATA_FLOAT_ARRAY_TABLE, ref mBalanceDataFloatArray);
        ReadIfCached(STATS_TRAIT_TABLE, ref mStatusTraitBalanceData!);
        ReadIfCached(FORMULA_E_TUTORIAL, ref mFormulaETutorialData);
        removedDrivers = HasCachedKey(REMOVED_DRIVERS) ? GetData<List<DriverRemovalGroup>>(REMOVED_DRIVERS) : [];
        if (HasCachedKey(FORMULA_E_TUTORIAL_INDEX)) mFormulaETutorialIndex = Number(FORMULA_E_TUTORIAL_INDEX);
        if (Game.IsActive())
            Game.instance.vipManager?.LoadTitleData(HasCachedKey(VIP_BALANCE_DATA)
                ? GetCachedKey(VIP_BALANCE_DATA)
                : null);
        ReadIfCached(PERFORMANCE_BALANCE_DATA, ref performanceBalanceData);
        if (HasCachedKey(LIVERY_STORE_DATA))
            liveryStore = new()
            {
                selections = GetData<LiveryStoreEntry[]>(LIVERY_STORE_DATA),
                settings = HasCachedKey(LIVERY_STORE_SETTINGS)
                    ? GetData<LiveryStoreSettings>(LIVERY_STORE_SETTINGS)
                    : new(),
            };
        if (HasCachedKey(DAILY_REWARD_INDEX))
        {
            mDailyRewardIndex = Number(DAILY_REWARD_INDEX);
            // Store the time at which the day with this index began, not
            // the current time, because that day may already be over.
            mDailyRewardIndexServerTimestamp = CareerCalendar.GetDayStart(mDailyRewardIndex);
        }
        ReadIfCached(FEATURE_TOGGLE, ref mFeatureToggle);
        ReadIfCached(DEV_ITEMS_STORE, ref mDevelopmentItemsStore);
        if (HasCachedKey(UPSALE_PRIORITIES))
            UpsellPriorities = GetData<Dictionary<string, List<List<int>>>>(UPSALE_PRIORITIES);
        ReadIfCached(REAL_WORLD_TRAITS, ref mRealWorldTraits);
        ReadIfCached(TUTORIAL_SIM_TEAMS, ref mTutorialSimTeams);
        ReadIfCached(TUTORIAL_DATA, ref mTutorialData);
        TryParseTier7Data();
        if (HasCachedKey(DAILY_LOGIN_REWARDS))
            dailyLoginRewardsData = GetData<DailyLoginRewardsData>(DAILY_LOGIN_REWARDS);
        if (Game.IsActive())
            Game.instance.retentionRewards?.ParseRewardTitleData(HasCachedKey(RETENTION_REWARDS_TABLE)
                ? GetData<RetentionRewardData>(RETENTION_REWARDS_TABLE)
                : null);
        ReadIfCached(BOT_PLAYFAB_IDS, ref mTierBotData);
        ParseStrategyBanVotes();
        if (Game.IsActive()) Game.instance.seasonPassManager?.TryParseSeasonPassData();
        if (Game.IsActive()) Game.instance.tournamentManager?.ParseTitleData(this);
        numberOfOnlinePlayers = GetDataOrDefault(ONLINE_PLAYER_COUNT, RandomUtility.GetRandomInc(1024, 2047));
        isReady = true;
    }

    private void ParseStrategyBanVotes()
    {
        if (!Game.IsActive() || Game.instance.gmaManager is not { } body) return;
        if (HasCachedKey(GMA_VOTES_LIST)) body.SetupVotesList(GetData<GMAVoteOptionData[]>(GMA_VOTES_LIST));
        if (HasCachedKey(GMA_BALANCE_DATA)) body.SetupGmaBalanceData(GetData<GMABalanceData>(GMA_BALANCE_DATA));
        if (HasCachedKey(GMA_DATA)) body.SetupGmaData(GetData<GMAData>(GMA_DATA));
    }

    private void ReadIfCached<T>(string key, ref T? field) where T : class
    {
        if (HasCachedKey(key)) field = GetData<T>(key);
    }

    private int Number(string key) => int.Parse(GetCachedKey(key).Trim('"'), CultureInfo.InvariantCulture);

    // ---- Switches, days, segments ----

    public bool IsFeatureActive(FeatureToggle inFeature) =>
        mFeatureToggle?.GetValueOrDefault(inFeature.ToString()) == true;

    /// <summary>The first daily reset after the given time. Both are server time.</summary>
    public static DateTime GetNextDailyTickTime(DateTime fromServerTime) =>
        CareerCalendar.GetNextDailyTickTime(fromServerTime);

    /// <summary>The next daily reset, on the device's clock.</summary>
    public static DateTime GetNextDailyTickTime() =>
        ServerTime.GetCorrectedLocalTimeOffset(GetNextDailyTickTime(ServerTime.GetCurrentServerTime()));

    /// <summary>The time of a future daily reset, on the device's clock; 1 is the next one.</summary>
    public static DateTime GetDailyResetTime(int days) => GetNextDailyTickTime().AddDays(Math.Max(1, days) - 1);

    /// <summary>
    /// The index of the current day. The backend sends it at the start; after that, it is counted here.
    /// </summary>
    public int GetDailyIndex()
    {
        var now = ServerTime.GetCurrentServerTime();
        var tick = GetNextDailyTickTime(mDailyRewardIndexServerTimestamp);
        if (now < tick) return mDailyRewardIndex;
        mDailyRewardIndex += 1 + (int)(now - tick).TotalDays;
        mDailyRewardIndexServerTimestamp = now;
        return mDailyRewardIndex;
    }

    public void GetPlayerSegments() => PlayFabUtils.SendRequest(new GetPlayerSegmentsRequest(), ProcessPlayerSegments);

    public void ProcessPlayerSegments(PlayerCategoriesReply? result) =>
        isPayer |= result?.Names.Contains("Payers") == true;

    // ---- Lookups ----

    public StatsTraitBalanceData? GetBalanceDataForTrait(int inTraitID) =>
        mStatusTraitBalanceData.Find(trait => trait.ID == inTraitID);

    /// <summary>
    /// The factor, from 0 to 1, by which a part's performance is multiplied when
    /// the part wears. The bonus of the headquarters is already included.
    /// </summary>
    public float GetWornPartMultiplier(int part_type)
    {
        if (mBalanceDataFloatArray?.GetValueOrDefault("WornPartMultiplier") is not { } values
            || (uint)part_type >= (uint)values.Length)
            return 1;
        var wearBonus = Game.instance.headquarters.bonuses.GetBonus(FrontendBonuses.Type.Worn_Damage);
        return wearBonus < 1 ? values[part_type] : Math.Min(values[part_type] + wearBonus / 100f, 1);
    }

    /// <summary>The steps of the tutorial, in the order of play.</summary>
    public List<TutorialData> tutorialData => mTutorialData?.Data ?? [];

    public Dictionary<string, List<BotsAtChampionship>>? GetAllBotIds() => mTierBotData;

    public List<string>? GetBotIds(int series, int championship) =>
        mTierBotData?.GetValueOrDefault($"{series}")?.Find(botGroup => botGroup.championshipID == championship)
            ?.playfabIds;

    public int[]? GetDevItemStore() =>
        Game.instance.player.playerChampionshipData?.currentChampionship is { } current
            ? mDevelopmentItemsStore?.DevItems.GetValueOrDefault(current.IDString)
            : null;

    public int GetDevItemStoreRefreshId() => mDevelopmentItemsStore?.RefreshID ?? -1;
    public void SetDevItemsStore(DevItemsStore devItemsStore) => mDevelopmentItemsStore = devItemsStore;

    public string GetFormulaETeamPrincipal() => mFormulaETutorialData?.GetTeamPrincipal(mFormulaETutorialIndex) ?? "";
    public string GetFormulaETeam() => mFormulaETutorialData?.GetTeam(mFormulaETutorialIndex) ?? "";

    public string GetFormulaETeamPrincipalSpriteName() =>
        mFormulaETutorialData?.GetTeamPrincipalSprite(mFormulaETutorialIndex) ?? "";

    public List<RealWorldTemporaryTrait>? GetRealWorldTemporaryTraits(DriverInventoryItem driver) =>
        mRealWorldTraits?.GetValueOrDefault(driver.itemId);

    /// <param name="race">The number of the tutorial race, counted from 1.</param>
    /// <exception cref="ArgumentException">There are fewer teams than the race needs.</exception>
    public List<TutorialSimTeamData> GetTutorialSimTeams(int race) =>
        (mTutorialSimTeams ?? []).GetRange(TutorialOpponentCount * (race - 1), TutorialOpponentCount);
}
