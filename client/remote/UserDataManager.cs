/*
 * Holds the player's backend data twice: as raw JSON by key in a cache, and as typed properties
 * that the game reads. LoadUserData merges a reply into the cache, and ParseUserData turns the
 * cache into the properties, then has other managers process theirs. After that, single setters
 * and RefreshPlayerDeck keep the properties current between full loads. Parsing reaches into
 * Game.instance and its managers, so these must exist before it runs.
 */
using Career;
using static Career.PlayerDataKeys;

/// <summary>
/// The player's data, as the backend stores it. The game only reads it: changes come with the
/// replies of server functions, and are copied here, so that screens needn't request them again.
/// </summary>
public sealed partial class UserDataManager
{
    /// <summary>
    /// Setters such as SetHideTeamInfo change their property and leave this cache alone, so another
    /// ParseUserData puts back whatever was last merged here.
    /// </summary>
    private readonly BackendJsonCache mCachedUserData = new(nameof(UserDataManager));
    private bool mIsReady;
    private Action<TeamSerialized?>? mOnRefreshTeamData;
    /// <summary>
    /// Starts as an empty object, as the lists below do, so the event and gift methods can be
    /// called before anything was loaded.
    /// </summary>
    private LastPlayedEvent mEventData = new();
    private List<string> mClaimedCollectionIDs = [], mDeveloperGifts = [];

    public EngineUpgradeInProgress? engineUpgradeInProgress { get; set; }
    public TeamSerialized? playerDeck { get; private set; }
    public bool tutorialsFinished { get; set; }
    public int? tutorialCheckpoint { get; private set; }
    public bool hasPreviouslyLinkedFacebook { get; set; }

    /// <summary>Whether the player's name and profile picture are shown to players he has raced with.</summary>
    public bool isProfileShownToOthers { get; set; }
    /// <summary>
    /// Stays -1 until ParseUserData has run.
    /// </summary>
    public long adRefreshTimePlayfab { get; private set; } = -1;
    public StoreData? playerShopDeals { get; private set; }
    public SponsorPlayerData sponsorData { get; private set; } = new();
    public LiverySelections liverySelections { get; private set; } = new();
    public VehicleOwnership vehicleOwnership { get; private set; } = new();
    public int playerLiveryId { get; private set; } = -1;
    public int eventLiveryId { get; set; } = -1;

    /// <summary>When the special offers for the player's last promotion end, on the device's clock.</summary>
    public DateTime localRankDealEndTime { get; private set; }

    public PlayerAchievementLevels achievementLevels { get; set; } = new();
    /// <summary>The custom engine that a player in the top series can build.</summary>
    public CustomEngine? customEngine { get; set; }

    public HeadquartersData? headquartersData { get; private set; }
    public bool displayFacebookProfilePicture { get; set; } = true;
    public bool hideTeamInfo { get; private set; }
    public bool NewUser { get; private set; }
    public bool notifyFriendsOnline { get; private set; } = true;
    public List<int> tooltips { get; private set; } = [];
    public int removedDriversVersion { get; set; }
    public ExhbitionData exhibitionData { get; set; } = new();
    public LeaderboardTier leaderboardLeague { get; set; } = LeaderboardTier.Bronze;
    public DilemmaManager dilemmaManager { get; } = new();

    /// <summary>
    /// The player's data alone isn't enough: championship and parts are filled by their own
    /// managers, and all three must be done.
    /// </summary>
    public bool isReady => mIsReady && Game.instance.player.playerChampionshipData.isReady
        && Game.instance.partsManager.isReady;

    // ---- Loading ----

    public void LoadUserData(Dictionary<string, string>? inResult, int version = 0, bool inParseData = false)
    {
        // If Merge returns false, nothing is parsed and the ready flag keeps its value.
        if (!mCachedUserData.Merge(inResult)) return;
        // Without inParseData only the raw cache is renewed; the properties show their old values
        // until somebody calls ParseUserData.
        if (inParseData) ParseUserData();
        mIsReady = true;
    }

    /// <exception cref="System.Text.Json.JsonException">
    /// The player's data can't be read, and would be lost if the game went on.
    /// </exception>
    public void ParseUserData()
    {
        var game = Game.instance;
        ParseCosmetics();
        engineUpgradeInProgress = GetDataOrDefault(ENGINE_UPGRADE);
        mDriverContractCooldown = GetDataOrDefault(DRIVER_CONTRACT_COOLDOWN, []);
        displayFacebookProfilePicture = GetDataOrDefault(SHOW_FACEBOOK_PICTURE);
        hideTeamInfo = GetDataOrDefault(HIDE_TEAM_INFO);
        NewUser = GetDataOrDefault(NEW_USER);
        notifyFriendsOnline = GetDataOrDefault(NOTIFY_FRIENDS_ONLINE);
        ParseLiveries();
        playerDeck = GetDataOrDefault(DECK_NAME);
        hasPreviouslyLinkedFacebook = GetDataOrDefault(PREVIOUSLY_LINKED_FACEBOOK);
        isProfileShownToOthers = GetDataOrDefault(SHOW_PROFILE_TO_OTHERS);
        // Needs both flags, so it must come after the two reads of displayFacebookProfilePicture
        // and isProfileShownToOthers above.
        if (isProfileShownToOthers && displayFacebookProfilePicture) Game.instance.player.FetchProfileImage();
        adRefreshTimePlayfab = GetDataOrDefault(TIMED_REWARD_COOLDOWN);
        // The key is checked first so that a missing one leaves the rank's flag as it is, where a
        // plain read would overwrite it with the default.
        if (HasCachedKey(RACE_FINISHED_KEY)) game.playerRank.hasFinishedRace = GetDataOrDefault(RACE_FINISHED_KEY);
        tutorialsFinished = GetDataOrDefault(TUTORIALS_FINISHED_FLAG);
        tutorialCheckpoint = GetDataOrDefault(CHECKPOINT_DATA_KEY);
        headquartersData = GetDataOrDefault(HEADQUARTERS_DATA);
        customEngine = GetDataOrDefault(CUSTOM_ENGINE);
        // GetDataOrNew is used for things the player has gathered: a missing key gives an empty
        // list, but an unreadable value stops the parse.
        mClaimedCollectionIDs = GetDataOrNew(CLAIMED_COLLECTION_DATA);
        sponsorData = GetDataOrDefault(SPONSOR_DATA, new SponsorPlayerData());
        achievementLevels = GetDataOrNew(COSMETIC_REWARDS);
        mEventData = GetDataOrNew(PLAYER_EVENT_DATA);
        playerShopDeals = GetDataOrDefault(STORE_DATA);
        // Passes false because the time has just come out of playerShopDeals and needn't be
        // written back. Without deals, localRankDealEndTime keeps its earlier value.
        if (playerShopDeals != null) SetRankDealEndTime(playerShopDeals.RankEndTime, false);

        game.partsManager.ProcessPlayerTitleData();
        game.player.playerChampionshipData.ProcessPlayerTitleData();
        game.vipManager.LoadPlayerTitleData(GetDataOrDefault(VIP));
        // A missing key is taken as a player who has yet to get his starting currency. An
        // unreadable value throws in GetData instead, so it doesn't lead to a second grant.
        if (HasCachedKey(DEVELOPMENT_CURRENCY))
            mDevelopmentCurrency = GetData(DEVELOPMENT_CURRENCY);
        else
            DevelopmentItems.GiveInitialDevCurrency();
        exhibitionData = GetDataOrNew(EXHIBITION_INDEX);
        tooltips = GetDataOrNew(TOOLTIPS);
        mDeveloperGifts = GetDataOrNew(DEVELOPER_GIFTS);
        removedDriversVersion = GetDataOrDefault(REMOVED_DRIVERS);
        game.playerRank.ProcessPlayerTitleData();
        // These last managers may be null, and are then skipped.
        game.gmaManager?.ProcessPlayerTitleData();
        game.retentionRewards?.ProcessPlayerTitleData();
        game.seasonPassManager?.ProcessPlayerTitleData();
        game.tournamentManager?.ProcessPlayerTitleData();
        // Comes last, so an exception on the way leaves the flag as it was.
        mIsReady = true;
    }

    public bool HasCachedKey(PlayerDataKey key) => mCachedUserData.HasCachedKey(key.Name);
    public T GetData<T>(PlayerDataKey<T> key) => mCachedUserData.GetData<T>(key.Name);

    /// <summary>
    /// Falls back on the default that the key itself carries; the overload below takes the caller's
    /// instead.
    /// </summary>
    public T? GetDataOrDefault<T>(PlayerDataKey<T> key) =>
        mCachedUserData.GetDataOrDefault(key.Name, key.Default);

    public T GetDataOrDefault<T>(PlayerDataKey<T> key, T defaultValue) =>
        mCachedUserData.GetDataOrDefault(key.Name, defaultValue);

    /// <summary>
    /// Reads a value of the player's data, such as what he owns. A new player doesn't have the value yet and gets
    /// an empty one. If there is a value that can't be read, this throws, so that an empty one doesn't replace it.
    /// </summary>
    private T GetDataOrNew<T>(PlayerDataKey<T> key) where T : new() => HasCachedKey(key) ? GetData<T>(key) : new T();

    /// <summary>Loads the player's team from the backend again, and applies it to his cars.</summary>
    /// <param name="onFailed">Called if there is no reply; if null, the player is notified.</param>
    public void RefreshPlayerDeck(bool isEvent, Action<TeamSerialized?>? inCallback, Action? onFailed = null)
    {
        mOnRefreshTeamData = inCallback;
        // Asks for a single key, chosen by isEvent, so the reply handler can tell by the key it
        // finds which team came.
        PlayFabUtils.SendRequest(new GetReadOnlyDataRequest([(isEvent ? EVENT_DECK_NAME : DECK_NAME).Name]), reply =>
        {
            TeamSerialized? deck = null;
            if (reply.Data.TryGetValue(EVENT_DECK_NAME.Name, out var text)
                || reply.Data.TryGetValue(DECK_NAME.Name, out text))
            {
                // An event team lands in playerDeck too, replacing the normal one there until the
                // next refresh or parse.
                deck = playerDeck = Json.Read<TeamSerialized>(text);
                Game.instance.player.team.Setup(deck, isEvent);
            }
            // If the reply has neither key, the callback gets null, while playerDeck and the cars
            // keep the team they had.
            mOnRefreshTeamData?.Invoke(deck);
        }, onFailed == null ? null : _ => onFailed());
    }

    // ---- Deals and events ----

    public bool HasPlayerPurchasedDeal(string slot_id, string store_id) =>
        playerShopDeals?.DealEndTimes.GetValueOrDefault(slot_id) is { } purchasedDeal
        && purchasedDeal.StoreID == store_id && ServerTime.GetCurrentServerTime() < purchasedDeal.End;

    /// <summary>
    /// A slot holds one deal, so a new purchase replaces the old. HasPlayerPurchasedDeal then says
    /// yes for the same store while the server's time is before inEndTime.
    /// </summary>
    public void SetPlayerPurchasedDeal(string inSlotID, string inItemID, string inStoreID, DateTime inEndTime) =>
        (playerShopDeals ??= new()).DealEndTimes[inSlotID] =
        new() { ItemID = inItemID, StoreID = inStoreID, End = inEndTime };

    /// <summary>
    /// With store set, the raw time is also kept in playerShopDeals, provided there is one; the
    /// local end time is set either way.
    /// </summary>
    public void SetRankDealEndTime(long time, bool store)
    {
        localRankDealEndTime = ServerTime.GetCorrectedLocalTimeOffset(time);
        if (store && playerShopDeals != null) playerShopDeals.RankEndTime = time;
    }

    /// <summary>
    /// Compares for difference, not order. Example: with 2 collected, MarkEventAsPlayed with
    /// version 3 makes this true, and SetEventRewardCollected copies the 3 and makes it false
    /// again.
    /// </summary>
    public bool IsWaitingOnEventReward() =>
        mEventData.collectedLeaderboardVersion != mEventData.lastPlayedLeaderboardVersion;

    public void SetEventRewardCollected() =>
        mEventData.collectedLeaderboardVersion = mEventData.lastPlayedLeaderboardVersion;

    /// <summary>
    /// Leaves collectedLeaderboardVersion alone, since the gap between the two versions is what
    /// marks a reward as outstanding.
    /// </summary>
    public void MarkEventAsPlayed(int id, int version, int day)
    {
        mEventData.lastPlayedEventID = id;
        mEventData.lastPlayedLeaderboardVersion = version;
        mEventData.lastPlayedDay = day;
    }

    /// <summary>
    /// Today is counted on the server's clock, so the day given to MarkEventAsPlayed has to be a
    /// DayIndex of server time as well.
    /// </summary>
    public bool HasRacedInEventToday() => mEventData.lastPlayedDay == TodayIndex;
    private static int TodayIndex => DayAndWeekCalculator.DayIndex(ServerTime.GetCurrentServerTime());
    public int GetLastPlayedEventID() => mEventData.lastPlayedEventID;
    public int GetLastPlayedEventVerison() => mEventData.lastPlayedLeaderboardVersion;

    public bool IsCollectionClaimed(string id) => mClaimedCollectionIDs.Contains(id);
    /// <summary>
    /// Doesn't look for duplicates; a repeated ID makes no difference to IsCollectionClaimed.
    /// </summary>
    public void AddClaimCollection(string claimID) => mClaimedCollectionIDs.Add(claimID);
    public void SetSponsorData(SponsorPlayerData inSponsorData) => sponsorData = inSponsorData;

    /// <summary>
    /// Queues the notice but doesn't record the gift. The condition holds until SetDevGifts or a
    /// new parse brings a list with the current ID.
    /// </summary>
    public void CheckForDevGift()
    {
        if (!Game.instance.tutorialManager.tutorialFirstCoreLoop
            && !mDeveloperGifts.Contains(DeveloperGift.CurrentGiftId))
            Game.instance.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType
                .DeveloperGift);
    }

    /// <summary>
    /// Replaces the whole list, so gifts must contain the earlier IDs too.
    /// </summary>
    public void SetDevGifts(List<string> gifts) => mDeveloperGifts = gifts;

    // ---- Choices that the backend keeps ----

    public void SetHideTeamInfo(bool hide)
    {
        // Changed before the request goes out, so screens show the choice without waiting for a
        // reply. The two setters below do the same.
        hideTeamInfo = hide;
        BackendClient.Send(server => server.Team_SetHideTeamInfo(new() { Display = hide }));
    }

    public void SetNotifyFriendsOnline(bool notify)
    {
        notifyFriendsOnline = notify;
        BackendClient.Send(server => server.Notify_SetNotifyFriendsOnline(new() { Notify = notify }));
    }

    public void SetNewUserFlag()
    {
        NewUser = true;
        BackendClient.Send(server => server.NewUser_SetNewUserFlag(new() { NewUser = true }));
    }

    /// <summary>
    /// Leaves displayFacebookProfilePicture out on purpose of its caller:
    /// SetDisplayFacebookProfilePicture asks this after changing that flag. If the flag counted
    /// here, switching the picture off would return early and the upload that removes it would not
    /// be sent.
    /// </summary>
    public static bool UsesFacebookPicture() =>
        Game.IsActive() && Game.instance.userDataManager is { isProfileShownToOthers: true };
}
