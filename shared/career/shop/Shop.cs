using System.Text.Json.Serialization;

namespace Career;

/// <summary>An item for sale, as stored in the shop's files.</summary>
public class ShopItem
{
    public string ItemId = "", ItemClass = "";
    public Dictionary<string, int> Prices = [];
    public StoreItemDetails Details = new();
    /// <summary>For how many days the item lasts after the purchase; 0 for ever.</summary>
    public int Days;
}

/// <summary>
/// What the shop stores about an item besides its ID and price, such as its contents, its section in the shop and its
/// discount. The short names are those in the shop's files.
/// </summary>
public class StoreItemDetails
{
    public char C; // the first letter of the item's class
    public StoreBundle? B; // the contents; null for an item that is no bundle
    public GameEnums.StoreSections SS = GameEnums.StoreSections.Count;
    public string? P; // the key of the name's text
    public string? CP; // the ID of a card pack; no item has one at the moment
    public bool NC; // whether each player can buy the item only once
    public bool OS; // whether the item is on sale
    public int L, LM; // the lowest and the highest series in which the item is offered; a highest series of 0 means all
    public int RI; // the rank of the card pack
    public int XV; // how many times the usual amount the item contains, to be shown as "x3"; 0 shows nothing
    public int Per; // the discount in per cent
    public DateTime? SaleEndTime;
    public GameEnums.StorePlatform Platform;

    // Some catalogues contain the store section, the platform and the end of the sale under these shorter names.
    public GameEnums.StoreSections S { set => SS = value; }
    public GameEnums.StorePlatform SP { set => Platform = value; }

    /// <summary>When the sale ends, in milliseconds since 1970.</summary>
    public long SET { set => SaleEndTime = DateTimeOffset.FromUnixTimeMilliseconds(value).UtcDateTime; }

    public bool IsAvailableForRank(int series) => L <= series && (LM == 0 || series <= LM);
}

public class StoreBundle
{
    public class StoreBundleItem
    {
        public string? I; // the item's ID
        public string? CP; // the ID of a card pack; null for a single card
        public char C; // the first letter of the item's class
        public int A = 1; // the amount
        public int RI; // the rank of the card pack
    }

    /// <summary>Money, tokens, livery tokens and instant research.</summary>
    public int? MN, PT, LT, IR;
    public List<StoreBundleItem>? items;

    /// <summary>
    /// Only reads the bundle's items from catalogues, which call them "I", and stores them in <see cref="items"/>.
    /// The getter always returns null. It is needed because the JSON reader ignores a list without a getter.
    /// </summary>
    [JsonIgnore(Condition = JsonIgnoreCondition.WhenWritingNull)]
    public List<StoreBundleItem>? I { get => null; set => items = value; }

    /// <summary>The IDs of banners, logos, logo backgrounds and mottos.</summary>
    public List<string>? Ba, Lo, Bg, Mo;
    /// <summary>The IDs of liveries and vehicles.</summary>
    public List<int>? Li, Ve;
    /// <summary>The amounts of the nine materials: common, rare and legendary ones.</summary>
    public int? C1, C2, C3, R1, R2, R3, L1, L2, L3;
}

public class StoreData
{
    public long RankEndTime = -1;
    public Dictionary<string, DealEndTime> DealEndTimes = [];
}

public class DealEndTime
{
    public string StoreID = "", ItemID = "";
    public DateTime End;
}

public class LiveryStoreEntry
{
    public int ID;
    public int[] Liveries = [];
}

public class LiveryStoreSettings
{
    public bool showLockedItems;
}

/// <summary>
/// A gift from the developers to all players. Each player gets it once per version, so a new version means a new gift.
/// </summary>
public static class DeveloperGift
{
    public const string CurrentGiftId = "1.05";
}
