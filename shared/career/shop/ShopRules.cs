namespace Career;

/// <summary>What the shop has for whom. The game shows things by the same rules by which the backend sells them.</summary>
public static class ShopRules
{
    public const string DefaultStore = "Default", DealsStore = "DailyDeals", EventStore = "Events", DailySlot = "Daily";

    /// <summary>The liveries of the day: the authored days follow one another and begin again.</summary>
    public static int[] LiveriesOfDay(LiveryStoreEntry[] days, int day) =>
        days.Length == 0 ? [] : days[(day % days.Length + days.Length) % days.Length].Liveries;

    /// <summary>What a player has already, as far as the shop must know.</summary>
    public sealed record Belongings(VehicleOwnership Garage, Func<int, LiveryPropertiesEntry?> Livery, Func<CosmeticType, string, bool> HasLook,
        Func<string, bool> HasCard, int Research, int MostResearch);

    /// <summary>Whether everything in it would be new and of use: nobody pays for what he has or can't use.</summary>
    public static bool BringsAll(StoreBundle? bundle, Belongings own)
    {
        if (bundle == null) return true;
        if (bundle.IR is > 0 and var research && own.Research + research > own.MostResearch) return false;
        if (bundle.Ve?.Exists(own.Garage.IsVehicleOwned) == true) return false;
        return (bundle.Li ?? []).TrueForAll(id => !own.Garage.IsLiveryOwned(id) && own.Livery(id) is { } livery
                && (own.Garage.IsVehicleOwned(livery.VehicleID) || bundle.Ve?.Contains(livery.VehicleID) == true))
            && Fresh(CosmeticType.banner, bundle.Ba) && Fresh(CosmeticType.logo, bundle.Lo) && Fresh(CosmeticType.logobackground, bundle.Bg)
            && Fresh(CosmeticType.motto, bundle.Mo) && (bundle.items ?? []).TrueForAll(card => card.I == null || !own.HasCard(card.I));

        bool Fresh(CosmeticType type, List<string>? ids) => (ids ?? []).TrueForAll(id => !own.HasLook(type, id));
    }
}
