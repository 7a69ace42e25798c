/// <summary>
/// The root object of the game: the managers, the player, the clock and the state
/// machine. Boot creates it and fills it as data arrives; a restart creates a new one.
/// </summary>
public sealed partial class Game
{
    /// <summary>
    /// Down to eventManager the fields are null until CreateGameData has run, although their types
    /// deny it. Code that may run earlier has to test them, as IsActiveAndComplete and Destroy do.
    /// </summary>
    public GameStateManager stateManager = null!;
    public TitleDataManager titleDataManager = null!;
    public UserDataManager userDataManager = null!;
    public InventoryManager inventoryManager = null!;
    public UserStatisticsManager userStatisticsManager = null!;
    public Player player = null!;
    public Championship championship = null!;
    public GameTimer time = null!;
    public WeatherManager weatherManager = null!;
    public CircuitManager circuitManager = null!;
    public TutorialManager tutorialManager = null!;
    public SessionManager sessionManager = null!;
    public VehicleManager vehicleManager = null!;
    public FinanceManager financeManager = null!;
    public BalanceDataManager balanceDataManager = null!;
    public TraitManager traitManager = null!;
    public DailyRewardManager dailyRewardManager = null!;
    public TeamManager teamManager = null!;
    public RaceDataManager raceDataManager = null!;
    public PlayerRank playerRank = null!;
    public StoreManager storeManager = null!;
    public RetentionRewardsManager retentionRewards = null!;
    public FacebookFriendsManager facebookFriendsManager = null!;
    public NewsManager newsManager = null!;
    public PopupNotificationQueue popupNotificationQueue = null!;
    public SponsorManager sponsorManager = null!;
    public Headquarters headquarters = null!;
    public PartsManager partsManager = null!;
    public SeriesManager seriesManager = null!;
    public TweetManager tweetManager = null!;
    public UpsellManager upsellManager = null!;
    public CustomEngineManager customEngineManager = null!;
    public TournamentManager tournamentManager = null!;
    public GmaManager gmaManager = null!;
    public DailyLoginManager dailyLoginManager = null!;
    public SeasonPassManager seasonPassManager = null!;
    public RaceQueueManager raceQueueManager = null!;
    public LocalSimManager localSimManager = null!;
    public VIPManager vipManager = null!;
    public EventManager eventManager = null!;
    /// <summary>
    /// These four are created with the object itself, so unlike the managers above they exist
    /// before CreateGameData and last as long as this game.
    /// </summary>
    public readonly Leaderboards leaderboards = new();
    public readonly EndSeasonRewards seasonRewardsManager = new();
    public readonly TournamentLeaderboards tournamentLeaderboards = new();
    public readonly EndTournamentRewards tournamentRewardsManager = new();

    /// <summary>
    /// Handles of the coroutines started through RunCoroutine. UIManager runs them, so Destroy
    /// needs this list to stop them.
    /// </summary>
    private readonly List<Coroutine> mRoutines = [];
    private bool mIsBeingDestroyed;

    /// <summary>
    /// The way to the player, his team and everything else in the game, for the interface, too. Code that
    /// also runs before the login, such as the navigation bars, asks <see cref="IsActive"/> first.
    /// </summary>
    public static Game instance =>
        Services.Current.Game ?? throw new InvalidOperationException("No game has been created yet.");

    /// <summary>Whether the game is being shut down.</summary>
    public bool isBeingDestroyed => mIsBeingDestroyed;

    /// <summary>
    /// Asks for Services first, because reading Current without one is not an option this early.
    /// True says only that a Game object is set: its managers may still be missing while
    /// CreateGameData runs.
    /// </summary>
    public static bool IsActive() => Services.HasCurrent && Services.Current.Game != null;

    /// <summary>
    /// The same as <see cref="IsActiveAndComplete"/>, but without a warning while no game is
    /// loaded. For code that runs in every frame, even while the game starts or restarts.
    /// </summary>
    public static bool IsLoaded => IsActive() && IsActiveAndComplete();

    /// <summary>
    /// Whether the player can act: false while the game starts, or while it loads a race or the home
    /// screen. Pictures of single screens are made without an <see cref="App"/>, and need no loading.
    /// </summary>
    public static bool IsPlaying => IsActive()
        && (!App.IsActive() || App.instance.stateManager.currentState is PlayingAppState);

    /// <summary>
    /// Checks the five parts named below and no others, so true does not prove that title data or
    /// resources have arrived. Use IsLoaded in code that runs each frame, or the log fills with
    /// warnings.
    /// </summary>
    public static bool IsActiveAndComplete()
    {
        if (!IsActive())
        {
            Debug.LogWarning("Game instance is dead!");
            return false;
        }
        var game = instance;
        var complete = true;
        foreach (var (part, warning) in new (object?, string)[]
            {
                (game.stateManager, "State Manager is dead!"),
                (game.time, "time is dead!"),
                (game.weatherManager, "weatherManager is dead!"),
                (game.circuitManager, "circuitManager is dead!"),
                (game.tutorialManager, "tutorialManager is dead!"),
            })
        {
            // Goes on after a missing part, so that one call reports all five.
            if (part != null) continue;
            Debug.LogWarning(warning);
            complete = false;
        }
        return complete;
    }

    /// <summary>
    /// Starts a new game in place of the current one. The old game is destroyed first, which also
    /// empties the slot in Services, and the new one is put there before its managers are made, so
    /// that their constructors can reach Game.instance.
    /// </summary>
    public static void CreateGame()
    {
        if (IsActive()) instance.Destroy();
        Services.Current.Game = new Game();
        instance.CreateGameData();
    }

    /// <summary>
    /// A constructor that asks Game.instance for a manager finds only those assigned above its own
    /// line; the rest are still null. Mind this when moving a line or adding a manager, and leave
    /// work that needs other managers to Start.
    /// </summary>
    public void CreateGameData()
    {
        stateManager = new();
        player = new();
        time = new();
        championship = new();
        weatherManager = new();
        circuitManager = new();
        tutorialManager = new();
        sessionManager = new();
        vehicleManager = new();
        userDataManager = new();
        financeManager = new();
        balanceDataManager = new();
        inventoryManager = new();
        userStatisticsManager = new();
        titleDataManager = new();
        traitManager = new();
        teamManager = new();
        raceDataManager = new();
        playerRank = new();
        storeManager = new();
        retentionRewards = new();
        dailyRewardManager = new();
        facebookFriendsManager = new();
        newsManager = new();
        popupNotificationQueue = new();
        sponsorManager = new();
        headquarters = new();
        partsManager = new();
        tweetManager = new();
        raceQueueManager = new();
        upsellManager = new();
        customEngineManager = new();
        tournamentManager = new();
        gmaManager = new();
        dailyLoginManager = new();
        seasonPassManager = new();
        localSimManager = new();
        vipManager = new(new PlayerVipMembership());
        eventManager = new();
        seriesManager = new();
        // Comes last, so that a Start method may use any manager.
        StartManagers();
    }

    /// <summary>
    /// Not every manager with a Start method is listed: sessionManager waits for
    /// OnAssetBundlesLoaded and upsellManager for OnBootFinish.
    /// </summary>
    public void StartManagers()
    {
        player.Start();
        stateManager.Start();
        // Fills the table of speed multipliers and sets the speed to Slow, which is factor 3.
        // Before this GetSimulationTimeScale would index an empty array.
        time.Start();
        weatherManager.Start();
        championship.Start();
        vehicleManager.Start();
        raceQueueManager.Start();
        localSimManager.Start();
    }

    // ---- Called while the game starts ----

    public void OnTitleDataLoaded()
    {
        storeManager.OnTitleDataLoaded();
        dailyRewardManager.RestartTime();
        retentionRewards.OnTitleDataLoaded();
        gmaManager.OnTitleDataLoaded();
        seasonPassManager.OnTitleDataLoaded();
        userDataManager.dilemmaManager.OnTitleDataLoaded();
        partsManager.OnTitleDataLoaded();
    }

    public void OnAssetBundlesLoaded()
    {
        // Title data comes first because the rank below is looked up in a list that this call
        // loads.
        titleDataManager.OnAssetBundlesLoaded();
        // Find the player's rank now, because the list of ranks has only just been loaded.
        playerRank.CacheCurrentEndGameRank();
        inventoryManager.OnAssetBundlesLoaded();
        balanceDataManager.OnAssetBundlesLoaded();
        circuitManager.OnAssetBundlesLoaded();
        sessionManager.Start();
        seriesManager.OnAssetBundlesLoaded();
        player.OnAssetBundlesLoaded();
        sponsorManager.OnAssetBundlesLoaded();
        partsManager.OnAssetBundlesLoaded();
        eventManager.Start();
    }

    /// <summary>
    /// OnResourcesLoaded makes the same call again, so the trait manager's handler has to bear
    /// running twice.
    /// </summary>
    public void OnPreResourcesLoaded() => traitManager.OnResourcesLoaded();

    public void OnResourcesLoaded()
    {
        // Builds the team from the player's deck, which must therefore be filled before this step
        // of the boot.
        player.team.Setup(userDataManager.playerDeck, false);
        player.playerChampionshipData.ProcessPlayfabResult();
        headquarters.OnResourcesLoaded();
        traitManager.OnResourcesLoaded();
        tournamentManager.OnResourcesLoaded();
        balanceDataManager.ProcessAllCardsForSeriesUnlocks();
        newsManager.ShowNews(false);
        RemovedDrivers.CheckForRemovedDrivers();
    }

    public void OnBootFinish()
    {
        tutorialManager.OnPreBoot();
        upsellManager.Start();
        userDataManager.CheckForDevGift();
        FacebookFriendsManager.CheckForReferralRewards();
    }

    // ---- Every frame ----

    public void Update()
    {
        // The state goes first, so the managers below see what it did in this frame. The session
        // and vehicle managers are not in this list: the race states drive them from their own
        // Update and SimulationUpdate.
        stateManager.Update();
        titleDataManager.Update();
        storeManager.OnUpdate();
        raceQueueManager.Update();
        customEngineManager.Update();
        partsManager.Update();
        inventoryManager.Update();
        HeadquartersUpgrade.CheckRefreshTimers();
        tournamentManager.Update();
        tournamentRewardsManager.Update();
        gmaManager.Update();
        dailyLoginManager.Update();
        eventManager.Update();
    }

    /// <summary>Runs a coroutine that is stopped when this game is destroyed.</summary>
    public void RunCoroutine(IEnumerator<Wait> steps)
    {
        // Drops finished coroutines on each call, or the list would grow for as long as the game
        // lives.
        mRoutines.RemoveAll(static coroutine => coroutine.Done);
        mRoutines.Add(UIManager.instance.Run(steps));
    }

    /// <summary>
    /// Takes the game down in any condition, even half built, hence the null checks on the
    /// managers. Game.instance still returns this game until the slot is emptied near the end, so
    /// the managers' Destroy methods can use it.
    /// </summary>
    public void Destroy()
    {
        mIsBeingDestroyed = true;
        // Coroutines stop before the managers go, so that none resumes on a manager that is
        // already destroyed.
        mRoutines.ForEach(static coroutine => coroutine.Stop());
        if (App.IsActive()) App.instance.sessionCameraManager?.ClearReferences();
        stateManager?.Destroy();
        championship?.Destroy();
        weatherManager?.Destroy();
        tutorialManager?.Destroy();
        sessionManager?.Destroy();
        vehicleManager?.Destroy();
        tweetManager?.Destroy();
        raceQueueManager?.Destroy();
        // Empties the slot only if this game is still the current one; a newer game stays in
        // place.
        if (Services.Current.Game == this) Services.Current.Game = null;
        // The flag is true only during this method, so it cannot tell later whether a game has
        // been destroyed.
        mIsBeingDestroyed = false;
    }

    /// <summary>
    /// Both have to hold: the friends-only setting counts for nothing in another game mode.
    /// </summary>
    public bool IsUsingNoPlayWithFriendsBots() => MultiplayerClient.instance.data.mGameMode == GameModes.PlayWithFriends
        && MultiplayerClient.instance.playWithFriends.isFriendsOnlyRace;
}

public sealed partial class Services
{
    public Game? Game { get; set; }
}
