using Career;
using Sections = Career.GameEnums.StoreSections;

/// <summary>
/// Which items of the catalogue the player can buy now, depending on his series, what he owns and today's deals.
/// </summary>
public static class StoreItemAvailability
{
    private static StoreManager Store => Game.instance.storeManager;
    private static int Series => Game.instance.player.playerChampionshipData.currentSeriesID;
    private static DateTime Now => Services.Current.Clock.UtcNow;

    /// <summary>The items in a section of the shop that the player can buy now.</summary>
    public static IEnumerable<StoreItem> Available(Sections section) => Store.GetStoreItems(section).Where(IsAvailable);

    public static bool IsAvailable(StoreItem item) => StoreManager.ShowAllItems()
        || (IsOffered(item) && !IsOwnedOrBought(item) && IsWholeBundleUsefulToPlayer(item));

    /// <summary>Whether the player owns the item, or has bought it as today's deal.</summary>
    public static bool IsOwnedOrBought(StoreItem item) => Game.instance.inventoryManager.DoesPlayerOwnBundle(item)
        || Store.dailyDeals.HasPlayerPurchasedDeal(item);

    public static bool IsOffered(StoreItem item) => item.IsAvailableForRank(Series) && item.section switch
    {
        Sections.PromotionDeals => item.minRank == Series && Now < Game.instance.userDataManager.localRankDealEndTime,
        Sections.HomeScreen or Sections.DailyBundles => Store.dailyDeals.IsItemPartOfDealActive(item),
        Sections.ConvertBundles => !Game.instance.titleDataManager.isPayer
            && Store.dailyDeals.IsItemPartOfDealActive(item),
        Sections.LiveryBundles => item.storeID == ShopRules.DefaultStoreId
            || Store.dailyDeals.IsItemPartOfDealActive(item),
        _ => true,
    };

    private static bool IsWholeBundleUsefulToPlayer(StoreItem item)
    {
        var userData = Game.instance.userDataManager;
        return ShopRules.IsWholeBundleUseful(item.bundle,
            new(userData.vehicleOwnership, CarRenderManager.instance.GetLivery, userData.IsCosmeticOwned,
                id => Game.instance.inventoryManager.GetInventoryItem(id) != null,
                Game.instance.financeManager.instantResearchTokens,
                Game.instance.titleDataManager.balanceDataTable.maxInstantResearchTokens));
    }

    /// <summary>
    /// Today's liveries in the shop, those for the player's own cars first, then by currency and price.
    /// </summary>
    public static List<LiveryPropertiesEntry> GetTodaysLiveries() =>
    [
        .. (Game.instance.titleDataManager.liveryStore?.GetTodaysStore() ?? [])
        .Select(id => CarRenderManager.instance.GetLivery(id)).OfType<LiveryPropertiesEntry>()
        .Where(livery => livery.CostMoney > 0 || livery.PaddockTokens > 0)
        .OrderByDescending(livery => InventoryManager.IsVehicleOwned(livery.VehicleID))
        .ThenByDescending(livery => livery.CostMoney > 0)
        .ThenBy(livery => livery.CostMoney > 0 ? livery.CostMoney : livery.PaddockTokens),
    ];

    /// <summary>The bundle that contains a livery that isn't sold alone; null if there is none.</summary>
    public static StoreItem? FindBundleWithLivery(int livery) =>
        ShopBundles.FirstOrDefault(item => item.bundle?.Li?.Contains(livery) == true);

    /// <summary>The bundle that contains a car; null if there is none.</summary>
    public static StoreItem? FindBundleWithVehicle(int vehicle) =>
        ShopBundles.FirstOrDefault(item => item.bundle?.Ve?.Contains(vehicle) == true);

    private static IEnumerable<StoreItem> ShopBundles =>
        new[] { Sections.LiveryBundles, Sections.ClassicCar, Sections.SixtiesCar, Sections.FormulaE, Sections.Starter2 }
            .SelectMany(Store.GetStoreItems);
}
