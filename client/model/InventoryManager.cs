using Career;

/// <summary>
/// The player's cards and other items, made from those that the backend stores.
/// Items that are granted later are added; only duplicates are ever removed.
/// </summary>
public sealed partial class InventoryManager
{
    private List<ItemInstance>? mResult;
    private Dictionary<string, int>? mCurrencyBalances;
    private readonly List<DriverInventoryItem> mDrivers = [];
    private readonly List<StrategyInventoryItem> mStrategies = [];
    private readonly List<EngineInventoryItem> mEngines = [];
    private readonly Dictionary<string, InventoryItem> mBundles = [];
    private readonly List<string> mPromotionDealTokens = [];
    private ItemInstance? mVIPToken;
    private int mNumDriverUpgradesAvailable;

    /// <summary>Whether the inventory has been loaded.</summary>
    public bool isReady { get; private set; }

    public List<DriverInventoryItem> Drivers => mDrivers;
    public List<EngineInventoryItem> Engines => mEngines;
    public List<StrategyInventoryItem> Strategies => mStrategies;

    private static PlayerChampionship ChampionshipProgress => Game.instance.player.playerChampionshipData;

    private DateTime mLastTraitUpdateTime;

    /// <summary>
    /// Updates the drivers' skills about once a minute, because
    /// temporary traits run out by themselves. Never during a race.
    /// </summary>
    public void Update()
    {
        var previousUpdateTime = mLastTraitUpdateTime;
        var now = ServerTime.GetCurrentServerTime();
        // Wait until a minute has passed since the last update. If the clock has been set back, the last update can
        // lie in the future. Duration() makes this difference positive, so that the game doesn't wait for that moment.
        if (!isReady || Game.instance.stateManager.currentState?.IsSimulation() == true
            || (now - previousUpdateTime).Duration() < TimeSpan.FromMinutes(1))
            return;
        mLastTraitUpdateTime = now;
        foreach (var driver in mDrivers) driver.RefreshTraits();
        Game.instance.player.team.RefreshTraits();
        if (UIManager.InstanceExists && mDrivers.Exists(driver => driver.HasTemporaryTraitEnded(previousUpdateTime)))
            UIManager.instance.RefreshCurrentPage();
    }

    // ---- Item codes ----

    public static InventoryItemType GetInventoryItemType(char card_type) =>
        ItemTypeAndRarityCodes.GetInventoryItemType(card_type);

    public static InventoryItemType GetInventoryItemType(string? inItemClass) =>
        ItemTypeAndRarityCodes.GetInventoryItemType(inItemClass);

    public static InventoryItemType GetInventoryItemType(ItemInstance item) =>
        ItemTypeAndRarityCodes.GetInventoryItemType(item.ItemClass);

    public static GameEnums.Rarity GetInventoryItemRarity(string? inItemClass) =>
        ItemTypeAndRarityCodes.GetInventoryItemRarity(inItemClass);

    public static bool IsInventoryItemACard(string? inItemClass) =>
        ItemTypeAndRarityCodes.IsInventoryItemACard(inItemClass);

    // ---- Loading ----

    public void LoadInventoryData(List<ItemInstance> inResult, Dictionary<string, int> currencies)
    {
        mResult = inResult;
        mCurrencyBalances = currencies;
        Debug.Log("Inventory Retrieved");
    }

    public void ParseInventoryData()
    {
        mDrivers.Clear();
        mStrategies.Clear();
        mEngines.Clear();
        if (mCurrencyBalances != null)
            Game.instance.financeManager.ParseVirturalCurrencyInventorySetup(mCurrencyBalances);

        // Duplicate cards are added here as well. ValidatePlayerCards removes them later.
        foreach (var item in mResult ?? []) Add(item, canAddDuplicates: true);
        mResult = null;
        mCurrencyBalances = null;
        isReady = true;
    }

    public void AddInventoryItems(List<ItemInstance>? inItems)
    {
        if (inItems == null) return;
        foreach (var item in inItems) Add(item, canAddDuplicates: false);
        CountAvailableUpgrades();
    }

    /// <summary>
    /// Sets the player's current VIP membership. A membership that he has just received always
    /// becomes the current one, because it includes the remaining time of the old one. When
    /// the game loads all his memberships, the one that ends last becomes the current one.
    /// </summary>
    private void UpdateVIPMembership(ItemInstance token, bool isNew)
    {
        if (!isNew && mVIPToken != null
            && VipMembershipRules.End(mVIPToken.Expiration) > VipMembershipRules.End(token.Expiration))
            return;
        if (isNew)
            Game.instance.vipManager.RunWithoutResettingDailyReward(() => mVIPToken = token);
        else
            mVIPToken = token;
    }

    private void Add(ItemInstance item, bool canAddDuplicates)
    {
        try
        {
            switch (GetInventoryItemType(item))
            {
                case InventoryItemType.Driver:
                    AddCard(mDrivers, () => new(item));
                    break;
                case InventoryItemType.Strategy:
                    AddCard(mStrategies, () => new(item));
                    break;
                case InventoryItemType.Engine:
                    AddCard(mEngines, () => new(item));
                    break;
                case InventoryItemType.RankDealToken:
                    mPromotionDealTokens.Add(item.ItemId);
                    break;
                case InventoryItemType.VIPToken or InventoryItemType.VIPTokenLifetime
                    or InventoryItemType.VIPTokenSilver:
                    UpdateVIPMembership(item, isNew: !canAddDuplicates);
                    break;
                case InventoryItemType.Bundle when !mBundles.ContainsKey(item.ItemId):
                    var bundle = new InventoryItem();
                    bundle.Set(item);
                    mBundles.Add(item.ItemId, bundle);
                    break;
            }
        }
        catch (Exception error) when (error is System.Text.Json.JsonException or FormatException)
        {
            throw new InvalidDataException($"Failed Adding Card with ID - {item.ItemId}", error);
        }

        void AddCard<T>(List<T> cards, Func<T> createCard) where T : InventoryItem
        {
            if (canAddDuplicates || !cards.Exists(card => card.itemId == item.ItemId)) cards.Add(createCard());
        }
    }

    public void OnAssetBundlesLoaded() => CountAvailableUpgrades();

    private void CountAvailableUpgrades() => mNumDriverUpgradesAvailable =
        mDrivers.Count(driver => driver.canUpgradeForInventoryUpgradeCount);

    // ---- Replies that change a card ----

    public bool UpgradeCard(UpgradeResponse? upgrade_response)
    {
        if (upgrade_response == null || GetDriverCard(upgrade_response.ItemId) is not { } driver) return false;
        driver.OnUpgraded(upgrade_response);
        if (!driver.canUpgrade) mNumDriverUpgradesAvailable--;
        return true;
    }

    public bool RespecDriver(RespecResponse? respec_response)
    {
        if (respec_response == null || GetDriverCard(respec_response.ItemId) is not { } driver) return false;
        driver.OnRespecced(respec_response);
        return true;
    }

    public void UpdateDriverTraits(string itemId, List<TemporaryTrait>? driverTraits)
    {
        if (driverTraits != null) GetDriverCard(itemId)?.UpdateTemporaryTraits(driverTraits);
    }

    // ---- Single cards ----

    public DriverInventoryItem? GetDriverCard(string? item_id) => mDrivers.Find(card => card.itemId == item_id);
    public EngineInventoryItem? GetEngineCard(string? item_id) => mEngines.Find(card => card.itemId == item_id);

    public EngineInventoryItem? GetEngineCardByInstanceId(string inItemInstanceId) =>
        mEngines.Find(card => card.itemInstanceId == inItemInstanceId);

    // If the player doesn't own a card, GetStrategyCard and the methods with "OrDefault"
    // create it from the balance data, without an instance ID.

    public StrategyInventoryItem GetStrategyCard(string item_id) =>
        mStrategies.Find(card => card.itemId == item_id) ?? new(item_id);

    public StrategyInventoryItem GetStrategyOrDefaultCard(string item_id) => GetStrategyCard(item_id);
    public DriverInventoryItem GetDriverOrDefaultCard(string item_id) => GetDriverCard(item_id) ?? new(item_id);

    public EngineInventoryItem? GetEngineOrDefaultCard(string item_id) =>
        GetEngineCard(item_id) ?? (Game.instance.balanceDataManager.GetEngineBalanceData(item_id) is { } data
            ? new(data)
            : null);

    public InventoryItem? GetInventoryItem(string item_id) => GetInventoryItemType(item_id) switch
    {
        InventoryItemType.Driver => GetDriverCard(item_id),
        InventoryItemType.Strategy => GetStrategyCard(item_id),
        InventoryItemType.Engine => GetEngineCard(item_id),
        _ => null,
    };

    // ---- Lists and counts ----

    /// <summary>Whether the player has reached the series and class that unlock this card.</summary>
    public static bool IsUnlocked(BalanceData card) => Unlocks.IsItemUnlocked(card,
        ChampionshipProgress.currentSeriesID, (int)ChampionshipProgress.highestClass);

    private static bool IsInTeam(DriverInventoryItem driver) =>
        Game.instance.player.team is { } team
        && (driver.itemId == team.driver1?.itemId || driver.itemId == team.driver2?.itemId);

    public void GetAllValidUnhiredDrivers(List<DriverInventoryItem> drivers) =>
        drivers.AddRange(mDrivers.Where(driver =>
            driver.data.InventoryDriver && IsUnlocked(driver.data) && !IsInTeam(driver)));

    public int GetAllValidUnhiredDriversCount() =>
        mDrivers.Count(driver => IsUnlocked(driver.data) && !IsInTeam(driver));

    public void GetAllValidStrategyCards(List<StrategyInventoryItem> strategies) =>
        strategies.AddRange(mStrategies.Where(card => card.data is { } data && IsUnlocked(data)));

    public int GetAllValidStrategyCardsCount() => mStrategies.Count(card => card.data is { } data && IsUnlocked(data));

    public void GetAllValidEnginesCards(List<EngineInventoryItem> engines) =>
        engines.AddRange(mEngines.Where(card => IsUnlocked(card.data)));

    public int GetNumberOf(InventoryItemType filter_card_type) => filter_card_type switch
    {
        InventoryItemType.Driver => mDrivers.Count,
        InventoryItemType.Strategy => mStrategies.Count,
        InventoryItemType.Engine => mEngines.Count,
        _ => 0,
    };

    public int GetNumberOfCardsInInventory() => mDrivers.Count + mStrategies.Count;

    /// <summary>
    /// The number of drivers whose contract hasn't run out. Counts only the team's
    /// two drivers, because all others need a new contract before they can race.
    /// </summary>
    public int GetNumberOfDriversWithRacesLeft() =>
        mDrivers.Count(driver => !driver.contractRunOut && driver.team != null);

    public int GetNumberOfUpgradesAvailable(InventoryItemType item_type) =>
        item_type == InventoryItemType.Driver ? mNumDriverUpgradesAvailable : 0;

    public static int GetNumberOfNewCards(InventoryItemType item_type) => 0;

    // ---- Bundles, membership, cars and liveries ----

    public bool DoesPlayerOwnBundle(StoreItem? store_item) =>
        store_item != null && DoesPlayerOwnBundle(store_item.itemId);

    public bool DoesPlayerOwnBundle(string item_id) => mBundles.ContainsKey(item_id);
    public ItemInstance? GetVIPToken() => mVIPToken;

    private static VehicleOwnership OwnedVehicles => Game.instance.userDataManager.vehicleOwnership;
    public static bool IsLiveryOwned(int itemID) => OwnedVehicles.IsLiveryOwned(itemID);
    public static bool IsVehicleOwned(int vehicleID) => OwnedVehicles.IsVehicleOwned(vehicleID);
    public static bool IsAnyLiveryOwned(int[] inLiveries) => Array.Exists(inLiveries, IsLiveryOwned);
}
