namespace Career;

/// <summary>
/// The name under which a part of a player's data is stored, and the type that its JSON is read as.
/// If you change the type or its fields, they must still read what earlier versions have stored.
/// Otherwise the career counts as damaged at the next login: it is restored from a backup or starts over.
/// </summary>
public abstract record PlayerDataKey(string Name, Type Type);

/// <inheritdoc/>
/// <param name="Default">The value of a number or switch until one is stored.</param>
public sealed record PlayerDataKey<T>(string Name, T? Default = default) : PlayerDataKey(Name, typeof(T));

/// <summary>
/// The parts of a player's data that the game can read. Those that stay on the server are in
/// the backend's PrivateDataKeys. Never change a name, because careers are stored under it.
/// </summary>
public static class PlayerDataKeys
{
    // ---- Career ----

    public static readonly PlayerDataKey<PlayerChampionshipData> CHAMPIONSHIP_DATA = new("ChampionshipData");
    public static readonly PlayerDataKey<int> RANK_POINTS = new("RankPoints");
    public static readonly PlayerDataKey<bool> RACE_FINISHED_KEY = new("RaceFinished");
    public static readonly PlayerDataKey<ExhbitionData> EXHIBITION_INDEX = new("ExhibitionIndex");
    public static readonly PlayerDataKey<LastPlayedEvent> PLAYER_EVENT_DATA = new("EventData");
    public static readonly PlayerDataKey<TournamentPlayerData> TOURNAMENT_DATA = new("TournamentData");
    public static readonly PlayerDataKey<GMAPlayerData> GMA_DATA = new("GMAData");
    public static readonly PlayerDataKey<SponsorPlayerData> SPONSOR_DATA = new("PlayerSponsorData");
    public static readonly PlayerDataKey<int?> CHECKPOINT_DATA_KEY = new("CurrentTutorialStep");
    public static readonly PlayerDataKey<bool> TUTORIALS_FINISHED_FLAG = new("TutorialsFinished");
    public static readonly PlayerDataKey<List<int>> TOOLTIPS = new("Tooltips");

    // ---- Team ----

    public static readonly PlayerDataKey<TeamSerialized> DECK_NAME = new("Team");

    /// <summary>The team that an event has lent the player.</summary>
    public static readonly PlayerDataKey<TeamSerialized> EVENT_DECK_NAME = new("EventTeam");

    public static readonly PlayerDataKey<List<DriverCooldownData>> DRIVER_CONTRACT_COOLDOWN =
        new("DriverContractCooldown");
    public static readonly PlayerDataKey<int> REMOVED_DRIVERS = new("RemovedDrivers");
    public static readonly PlayerDataKey<EngineUpgradeInProgress> ENGINE_UPGRADE = new("EngineUpgrade");
    public static readonly PlayerDataKey<CustomEngine> CUSTOM_ENGINE = new("CustomEngine");
    public static readonly PlayerDataKey<PartsData> PARTS = new("Parts");
    public static readonly PlayerDataKey<HeadquartersData> HEADQUARTERS_DATA = new("Headquarters");
    public static readonly PlayerDataKey<DevelopmentCurency> DEVELOPMENT_CURRENCY = new("DevelopmentCurrency");

    // ---- Liveries and cosmetics ----

    public static readonly PlayerDataKey<VehicleOwnership> PLAYER_VEHICLE_OWNERSHIP = new("LiveriesOwned");
    public static readonly PlayerDataKey<LiverySelections> PLAYER_LIVERY_SELECTIONS = new("LiveriesSelected");
    public static readonly PlayerDataKey<int> PLAYER_LIVERY_ID = new("LiveryID"),
        PLAYER_EVENT_LIVERY_ID = new("EventLiveryID");
    public static readonly PlayerDataKey<Dictionary<string, string>> COSMETICS_SELECTION = new("CosmeticSelection");
    public static readonly PlayerDataKey<List<string>> COSMETIC_LOGO = new("CosmeticLogos"),
        COSMETIC_LOGOBACKGROUND = new("CosmeticLogoBackgrounds"),
        COSMETIC_BANNERS = new("CosmeticBanners"),
        COSMETIC_MOTTOS = new("CosmeticMottos");

    // ---- Shop and rewards ----

    public static readonly PlayerDataKey<StoreData> STORE_DATA = new("StoreData");
    public static readonly PlayerDataKey<PlayerSeasonPassData> SEASON_PASS_DATA = new("SeasonPassData");
    public static readonly PlayerDataKey<PlayerAchievementLevels> COSMETIC_REWARDS = new("PlayerAchievementLevels");
    public static readonly PlayerDataKey<List<string>> CLAIMED_COLLECTION_DATA = new("CollectionClaims");
    public static readonly PlayerDataKey<List<string>> DEVELOPER_GIFTS = new("DeveloperGifts");
    public static readonly PlayerDataKey<PlayerFreeRewardsData> FREE_REWARD_DATA = new("HourlyReward");
    public static readonly PlayerDataKey<PlayerAdvertRewardsData> AD_REWARD_DATA = new("AdRewardData");
    public static readonly PlayerDataKey<long> TIMED_REWARD_COOLDOWN = new("TimedRewardRefreshTimeMs", -1);

    /// <summary>For which day the membership last paid its reward: the number of days that it had left.</summary>
    public static readonly PlayerDataKey<int?> VIP = new("VIP");

    // ---- Account and friends ----

    public static readonly PlayerDataKey<bool> NEW_USER = new("NewUserFlag");
    public static readonly PlayerDataKey<UserVersionData> USER_VERSION_DATA = new("UserVersionData");
    public static readonly PlayerDataKey<long> SOFT_UPDATE_REWARD_DATE = new("SoftUpdateRewardDate");
    public static readonly PlayerDataKey<bool> HIDE_TEAM_INFO = new("HideTeamInfo");
    public static readonly PlayerDataKey<bool> NOTIFY_FRIENDS_ONLINE = new("NotifyFriendsOnline", true);
    public static readonly PlayerDataKey<bool> SHOW_FACEBOOK_PICTURE = new("ShowFacebookPicture", true);
    public static readonly PlayerDataKey<bool> PREVIOUSLY_LINKED_FACEBOOK = new("FBLinked");
    public static readonly PlayerDataKey<bool> SHOW_PROFILE_TO_OTHERS = new("FriendsLinked");

    /// <summary>The names of the friends who have joined through the player's referral, until he has seen them.</summary>
    public static readonly PlayerDataKey<List<string>> REFERRED_FRIENDS = new("FriendsBrought");

    // ---- Returning to a race or room ----

    public static readonly PlayerDataKey<LastEnteredRace> ChampionshipRaceDataKey = new("ChampionshipRaceData");
    public static readonly PlayerDataKey<PlayerReconnectNormalData> playerInRaceFlag = new("PlayerInRace");
    public static readonly PlayerDataKey<PlayerReconnectGroupData> groupFlag = new("GroupData");
}
