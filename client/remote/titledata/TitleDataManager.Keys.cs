// This file lists the keys of the remote configuration. Most values apply to a single
// version of the game, so their keys contain the version.

public sealed partial class TitleDataManager
{
    /// <summary>
    /// These keys are properties, not constants: each read passes the name through GetVersionedKey
    /// again. They therefore can't be used where C# demands a constant, such as in a case label.
    /// </summary>
    public static string PLAYWITHFRIENDS_DATA => GetVersionedKey("GroupsServerData");
    public static string SERVER_MAINTENANCE_DATA => GetVersionedKey("ServerMaintenanceData");
    public static string RETENTION_REWARDS_TABLE => GetVersionedKey("RetentionRewards");
    /// <summary>
    /// BalanceDataTable reads its single numbers from this table and its lists from
    /// BALANCE_DATA_ARRAY_TABLE. It refuses to load if a name is missing in either, so a new value
    /// there has to be configured before the game asks for it.
    /// </summary>
    public static string BALANCE_DATA_TABLE => GetVersionedKey("BalanceData");
    public static string BALANCE_DATA_ARRAY_TABLE => GetVersionedKey("BalanceDataArray");
    public static string BALANCE_DATA_FLOAT_ARRAY_TABLE => GetVersionedKey("BalanceDataFloatArray");
    public static string TUTORIAL_DATA => GetVersionedKey("TutorialData");
    public static string STATS_TRAIT_TABLE => GetVersionedKey("StatsTraits");
    public static string LEADERBOARD_REWARDS_TABLE => GetVersionedKey("LeaderboardRewards");
    public static string HEADQUARTERS_BALANCE_DATA => GetVersionedKey("HeadquartersBalanceData");
    public static string VIP_BALANCE_DATA => GetVersionedKey("VIP");
    public static string PERFORMANCE_BALANCE_DATA => GetVersionedKey("PerformanceBalanceData");
    public static string LIVERY_STORE_DATA => GetVersionedKey("LiveryStore");
    public static string LIVERY_STORE_SETTINGS => GetVersionedKey("LiveryStoreSettings");
    public static string FEATURE_TOGGLE => GetVersionedKey("FeatureToggle");
    public static string DEV_ITEMS_STORE => GetVersionedKey("DevelopmentItemsStore");
    public static string FORMULA_E_TUTORIAL => GetVersionedKey("FormulaETutorial");
    public static string REMOVED_DRIVERS => GetVersionedKey("RemovedDrivers");
    public static string UPSALE_PRIORITIES => GetVersionedKey("UpsalePriority");
    public static string REAL_WORLD_TRAITS => GetVersionedKey("RealWorldTraits");
    public static string TUTORIAL_SIM_TEAMS => GetVersionedKey("TutorialSimTeams");
    /// <summary>
    /// Besides being part of keysToFetch, this key is requested alone by TryUpdateT7Data when the
    /// circuits are due to change. TryParseTier7Data then reads the reply under the same key.
    /// </summary>
    public static string T7_RACES => GetVersionedKey("ChampionshipsT7Races");
    public static string CUSTOM_ENGINE_BONUSES => GetVersionedKey("CustomEngineBonuses");
    public static string CUSTOM_ENGINE_TECH_TREE => GetVersionedKey("CustomEngineTechTree");
    public static string TOURNAMENT_ROSTER => GetVersionedKey("TournamentRoster");
    public static string TOURNAMENT_SHORT_STORE => GetVersionedKey("TournamentShortStore");
    public static string TOURNAMENT_LONG_STORE => GetVersionedKey("TournamentLongStore");
    public static string COSMETIC_COSTS => GetVersionedKey("CosmeticCosts");
    public static string BOT_PLAYFAB_IDS => GetVersionedKey("BotPlayFabIds");
    public static string DAILY_LOGIN_REWARDS => GetVersionedKey("DailyLoginRewards");

    /// <summary>
    /// These names don't pass through GetVersionedKey and are requested exactly as written, so the
    /// same entry serves whichever version of the game asks.
    /// </summary>
    public const string DAILY_REWARD_INDEX = "DailyRewardIndex",
        FORMULA_E_TUTORIAL_INDEX = "FormulaETutorialIndex",
        TOURNAMENT_DATA = "TournamentData",
        TOURNAMENT_STORE_DATA = "TournamentStoreData",
        GMA_VOTES_LIST = "GMAVotesList",
        GMA_DATA = "GMAData",
        GMA_BALANCE_DATA = "GMABalanceData",
        SEASON_PASS_DATA = "SeasonPassData",
        EVENT_DATA = "EventData",
        ONLINE_PLAYER_COUNT = "OnlinePlayerCount",
        VERSION_KEY = "VersionData";

    /// <summary>
    /// Builds a new list on each access. PLAYWITHFRIENDS_DATA, SERVER_MAINTENANCE_DATA,
    /// ONLINE_PLAYER_COUNT and VERSION_KEY aren't in it, so a request made from this list doesn't
    /// bring their values. A new key has to be added here too, unless its value is requested
    /// separately.
    /// </summary>
    public static IReadOnlyList<string> keysToFetch =>
    [
        BALANCE_DATA_TABLE, LEADERBOARD_REWARDS_TABLE, STATS_TRAIT_TABLE, RETENTION_REWARDS_TABLE, TUTORIAL_DATA,
        BALANCE_DATA_ARRAY_TABLE, HEADQUARTERS_BALANCE_DATA, BALANCE_DATA_FLOAT_ARRAY_TABLE, VIP_BALANCE_DATA,
        PERFORMANCE_BALANCE_DATA, LIVERY_STORE_DATA, DAILY_REWARD_INDEX, LIVERY_STORE_SETTINGS, FEATURE_TOGGLE,
        DEV_ITEMS_STORE, FORMULA_E_TUTORIAL, FORMULA_E_TUTORIAL_INDEX, REMOVED_DRIVERS, UPSALE_PRIORITIES,
        REAL_WORLD_TRAITS, TUTORIAL_SIM_TEAMS, T7_RACES, CUSTOM_ENGINE_BONUSES, CUSTOM_ENGINE_TECH_TREE,
        TOURNAMENT_ROSTER, TOURNAMENT_DATA, TOURNAMENT_SHORT_STORE, TOURNAMENT_LONG_STORE, COSMETIC_COSTS,
        TOURNAMENT_STORE_DATA, GMA_VOTES_LIST, GMA_DATA, GMA_BALANCE_DATA, BOT_PLAYFAB_IDS, DAILY_LOGIN_REWARDS,
        SEASON_PASS_DATA, EVENT_DATA,
    ];

    /// <summary>
    /// The one place where a short name becomes the key used in requests and lookups. Both sides
    /// have to go through it: a value stored under the converted key isn't found under the short
    /// name.
    /// </summary>
    private static string GetVersionedKey(string key) => PlayFabUtils.SanitizeTitleDataKey(key);
}

/// <summary>
/// The feature switches of the remote configuration. Each is off unless the configuration turns it on.
/// </summary>
public enum FeatureToggle
{
    /// <summary>
    /// The members have no explicit numbers, so they count up from 0: AdsDailyLogin is 0,
    /// AdsSkipInitBoot 1, AdSponsor0 2. Inserting a name shifts the numbers of those after it,
    /// which matters wherever a toggle is kept as a number.
    /// </summary>
    AdsDailyLogin, AdsSkipInitBoot, AdSponsor0, AdSponsor1, AdSponsor2, AdRushHQ, AdRushParts, AdRushProjects,
    AdTargetedIOS, AdTargetedIOSPromptBoot, AdTargetedIOSPromptAdShow, AzureAnalytics, Exhibition, FBPhotosOff,
    ForfeitRace, Interstitial, LanguageOptions, PlayWithFriends, RateUsAndroid, RateUsIOS, SingleCallPostRace,
    ShowEvent, StoreShowAllItems, StoreShowAllItemsAndroid, StoreShowAllItemsIOS, TurnOffCloudScriptQueue, WMC,
    WornParts,
}
