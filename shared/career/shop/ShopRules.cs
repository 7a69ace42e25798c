namespace Career;

/// <summary>The rules on what the shop offers to which player. The game and the backend both use them.</summary>
public static class ShopRules
{
    public const string DefaultStoreId = "Default",
        DealsStoreId = "DailyDeals",
        EventStoreId = "Events",
        DailyDealSlotId = "Daily";

    /// <summary>The liveries on offer today. The list of days repeats when it ends.</summary>
    public static int[] GetLiveriesOfDay(LiveryStoreEntry[] days, int day) =>
        days.Length == 0 ? [] : days[(day % days.Length + days.Length) % days.Length].Liveries;

    /// <summary>The player's possessions that decide what the shop offers him.</summary>
    public sealed record OwnedItems(
        VehicleOwnership Garage,
        Func<int, LiveryPropertiesEntry?> Livery,
        Func<CosmeticType, string, bool> HasCosmetic,
        Func<string, bool> HasInventoryItem,
        int InstantResearchTokens,
        int MaxInstantResearchTokens);

    /// <summary>
    /// Whether everything in a bundle is new and useful to the player, so
    /// that he doesn't pay for things that he already has or can't use.
    /// </summary>
    public static bool IsWholeBundleUseful(StoreBundle? bundle, OwnedItems own)
    {
        if (bundle == null) return true;
        if (bundle.IR is > 0 and var research && own.InstantResearchTokens + research > own.MaxInstantResearchTokens)
            return false;
        if (bundle.Ve?.Exists(own.Garage.IsVehicleOwned) == true) return false;
        return (bundle.Li ?? []).TrueForAll(id => !own.Garage.IsLiveryOwned(id) && own.Livery(id) is { } livery
                && (own.Garage.IsVehicleOwned(livery.VehicleID) || bundle.Ve?.Contains(livery.VehicleID) == true))
            && AreAllNew(CosmeticType.banner, bundle.Ba) && AreAllNew(CosmeticType.logo, bundle.Lo)
            && AreAllNew(CosmeticType.logobackground, bundle.Bg)
            && AreAllNew(CosmeticType.motto, bundle.Mo)
            && (bundle.items ?? []).TrueForAll(card => card.I == null || !own.HasInventoryItem(card.I));

        bool AreAllNew(CosmeticType type, List<string>? ids) =>
            (ids ?? []).TrueForAll(id => !own.HasCosmetic(type, id));
    }
}
