/// <summary>The keys of the remote configuration. Most values apply to one version of the game, which is part of their key.</summary>
public sealed partial class TitleDataManager
{
    public static string PLAYWITHFRIENDS_DATA => StorageKey("GroupsServerData");
    public static string SERVER_MAINTENANCE_DATA => StorageKey("ServerMaintenanceData");
    public static string RETENTION_REWARDS_TABLE => StorageKey("RetentionRewards");
    public static string BALANCE_DATA_TABLE => StorageKey("BalanceData");
    public static string BALANCE_DATA_ARRAY_TABLE => StorageKey("BalanceDataArray");
    public static string BALANCE_DATA_FLOAT_ARRAY_TABLE => StorageKey("BalanceDataFloatArray");
    public static string TUTORIAL_DATA => StorageKey("TutorialData");
    public static string STATS_TRAIT_TABLE => StorageKey("StatsTraits");
    public static string LEADERBOARD_REWARDS_TABLE => StorageKey("LeaderboardRewards");
    public static string HEADQUARTERS_BALANCE_DATA => StorageKey("HeadquartersBalanceData");
    public static string VIP_BALANCE_DATA => StorageKey("VIP");
    public static string PERFORMANCE_BALANCE_DATA => StorageKey("PerformanceBalanceData");
    public static string LIVERY_STORE_DATA => StorageKey("LiveryStore");
    public static string LIVERY_STORE_SETTINGS => StorageKey("LiveryStoreSettings");
    public static string FEATURE_TOGGLE => StorageKey("FeatureToggle");
    public static string DEV_ITEMS_STORE => StorageKey("DevelopmentItemsStore");
    public static string FORMULA_E_TUTORIAL => StorageKey("FormulaETutorial");
    public static string REMOVED_DRIVERS => StorageKey("RemovedDrivers");
    public static string UPSALE_PRIORITIES => StorageKey("UpsalePriority");
    public static string REAL_WORLD_TRAITS => StorageKey("RealWorldTraits");
    public static string TUTORIAL_SIM_TEAMS => StorageKey("TutorialSimTeams");
    public static string T7_RACES => StorageKey("ChampionshipsT7Races");
    public static string CUSTOM_ENGINE_BONUSES => StorageKey("CustomEngineBonuses");
    public static string CUSTOM_ENGINE_TECH_TREE => StorageKey("CustomEngineTechTree");
    public static string TOURNAMENT_ROSTER => StorageKey("TournamentRoster");
    public static string TOURNAMENT_SHORT_STORE => StorageKey("TournamentShortStore");
    public static string TOURNAMENT_LONG_STORE => StorageKey("TournamentLongStore");
    public static string COSMETIC_COSTS => StorageKey("CosmeticCosts");
    public static string BOT_PLAYFAB_IDS => StorageKey("BotPlayFabIds");
    public static string DAILY_LOGIN_REWARDS => StorageKey("DailyLoginRewards");

    public const string DAILY_REWARD_INDEX = "DailyRewardIndex", FORMULA_E_TUTORIAL_INDEX = "FormulaETutorialIndex",
        TOURNAMENT_DATA = "TournamentData", TOURNAMENT_STORE_DATA = "TournamentStoreData", GMA_VOTES_LIST = "GMAVotesList",
        GMA_DATA = "GMAData", GMA_BALANCE_DATA = "GMABalanceData", SEASON_PASS_DATA = "SeasonPassData", EVENT_DATA = "EventData",
        ONLINE_PLAYER_COUNT = "OnlinePlayerCount", VERSION_KEY = "VersionData";

    public static IReadOnlyList<string> keysToFetch =>
    [
        BALANCE_DATA_TABLE, LEADERBOARD_REWARDS_TABLE, STATS_TRAIT_TABLE, RETENTION_REWARDS_TABLE, TUTORIAL_DATA, BALANCE_DATA_ARRAY_TABLE,
        HEADQUARTERS_BALANCE_DATA, BALANCE_DATA_FLOAT_ARRAY_TABLE, VIP_BALANCE_DATA, PERFORMANCE_BALANCE_DATA, LIVERY_STORE_DATA,
        DAILY_REWARD_INDEX, LIVERY_STORE_SETTINGS, FEATURE_TOGGLE, DEV_ITEMS_STORE, FORMULA_E_TUTORIAL, FORMULA_E_TUTORIAL_INDEX,
        REMOVED_DRIVERS, UPSALE_PRIORITIES, REAL_WORLD_TRAITS, TUTORIAL_SIM_TEAMS, T7_RACES, CUSTOM_ENGINE_BONUSES, CUSTOM_ENGINE_TECH_TREE,
        TOURNAMENT_ROSTER, TOURNAMENT_DATA, TOURNAMENT_SHORT_STORE, TOURNAMENT_LONG_STORE, COSMETIC_COSTS, TOURNAMENT_STORE_DATA,
        GMA_VOTES_LIST, GMA_DATA, GMA_BALANCE_DATA, BOT_PLAYFAB_IDS, DAILY_LOGIN_REWARDS, SEASON_PASS_DATA, EVENT_DATA,
    ];

    private static string StorageKey(string key) => PlayFabUtils.SanitizeTitleDataKey(key);
}

/// <summary>The feature switches of the remote configuration. Each is off unless the configuration turns it on.</summary>
public enum FeatureToggle
{
    AdsDailyLogin, AdsSkipInitBoot, AdSponsor0, AdSponsor1, AdSponsor2, AdRushHQ, AdRushParts, AdRushProjects, AdTargetedIOS,
    AdTargetedIOSPromptBoot, AdTargetedIOSPromptAdShow, AzureAnalytics, Exhibition, FBPhotosOff, ForfeitRace, Interstitial,
    LanguageOptions, PlayWithFriends, RateUsAndroid, RateUsIOS, SingleCallPostRace, ShowEvent, StoreShowAllItems, StoreShowAllItemsAndroid,
    StoreShowAllItemsIOS, TurnOffCloudScriptQueue, WMC, WornParts,
}
