namespace Career;

/// <summary>Enumerations that content, server and client share.</summary>
public static class GameEnums
{
    public enum Rarity { Any = -1, Common, Uncommon, Great, Rare, Epic, Legendary, Count }

    public enum Difficulty { VeryEasy, Easy, Medium, Hard, VeryHard, Count }

    public enum PointsDistribution
    {
        FirstOnly, Top3, Top5, Top6, Top8, Top10, Top15, All, RankPoints, RankPointsCopper, RankPointsGold,
        RankPointsPlatinum, RankPointsMasters, RankPointsSilver
    }

    public enum Series { FE = 1 }

    /// <summary>
    /// The quality of the car that a driver's contract promises him, compared with the team's other car.
    /// </summary>
    public enum CarQuality { Worst, Equal, Best }

    public enum RankGroup { Copper, Bronze, Silver, Gold, Platinum, Master }

    public enum StoreSections
    {
        Daily, Weekly, Starter1, Subscrption, CardPacks, Tokens, Money, Cars, Liveries, PromotionDeals, LiveryTokens,
        FormulaE, Starter2, ClassicCar, HomeScreen, Event, SixtiesCar, SpecialEffect, InstantResearch, ConvertBundles,
        DailyBundles, LiveryBundles, Count
    }

    public enum StorePlatform { Universal, iOS, Android, Count }
}

/// <summary>
/// The currencies. In messages, the first five are called by
/// their abbreviations in <see cref="Currencies.CurrencyID"/>.
/// </summary>
public enum CurrencyType
{
    Money, Tokens, EventCurrency, TournamentTokens, InstantResearchTokens, Count, CardShards, Staff, ResearchPoints,
    TotalCount
}

public static class Currencies
{
    /// <summary>
    /// The abbreviations of the first five currencies, in the same order: money, tokens, event currency (stars),
    /// tournament tokens and instant research.
    /// </summary>
    public static readonly string[] CurrencyID = ["MN", "PT", "EC", "TT", "IR"];
}

/// <summary>The types of items. The first letter of an item's class gives its type.</summary>
public enum InventoryItemType
{
    None, Driver, Strategy, Engine, Livery, ItemToken, Vehicle, Bundle, Currency, CosmeticItem, RankDealToken, VIPToken,
    VIPTokenLifetime, VIPTokenSilver
}

/// <summary>
/// Finds the type and the rarity of an item by its class. An item class consists of two letters:
/// the first for the type, the second for the rarity. The IDs of cards begin with these letters.
/// </summary>
public static class ItemTypeAndRarityCodes
{
    public static InventoryItemType GetInventoryItemType(char letter) => letter switch
    {
        'D' => InventoryItemType.Driver,
        'M' => InventoryItemType.Strategy,
        'E' => InventoryItemType.Engine,
        'L' => InventoryItemType.Livery,
        'T' => InventoryItemType.ItemToken,
        'V' => InventoryItemType.Vehicle,
        'B' => InventoryItemType.Bundle,
        'R' => InventoryItemType.RankDealToken,
        'I' => InventoryItemType.VIPToken,
        'Z' => InventoryItemType.VIPTokenLifetime,
        'S' => InventoryItemType.VIPTokenSilver,
        _ => InventoryItemType.None,
    };

    public static InventoryItemType GetInventoryItemType(string? itemClass) =>
        string.IsNullOrEmpty(itemClass) ? InventoryItemType.None : GetInventoryItemType(itemClass[0]);

    public static GameEnums.Rarity GetInventoryItemRarity(string? itemClass) => itemClass is not { Length: > 1 }
        ? GameEnums.Rarity.Common
        : itemClass[1] switch
        {
            'U' => GameEnums.Rarity.Uncommon,
            'G' => GameEnums.Rarity.Great,
            'R' => GameEnums.Rarity.Rare,
            'E' => GameEnums.Rarity.Epic,
            'L' => GameEnums.Rarity.Legendary,
            _ => GameEnums.Rarity.Common,
        };

    public static bool IsInventoryItemACard(string? itemClass) =>
        GetInventoryItemType(itemClass) is InventoryItemType.Driver or InventoryItemType.Strategy
            or InventoryItemType.Engine;

    /// <summary>The letter of a rarity in item classes, from C for common (0) to L for legendary (5).</summary>
    public static char GetRarityLetter(int quality) => "CUGREL"[quality];
}
