namespace Career;

/// <summary>Server functions for the daily deals and for purchases.</summary>
public interface IShopFunctions
{
    List<StoreDeal> Store_GetDailyDeals();
    void Store_PurchasedDeal(RequestPurchasedDeal request);
    OpenPackResult Store_GetPurchasedItems(RequestGetPurchasedItems request);
    GiftResult DeveloperGift_Collect();
    BundleMaterialsData Store_RedeemPurchasedMaterials(RequestRedeemPurchasedCosmetics request);
    BundleCosmeticData Store_RedeemPurchasedCosmetics(RequestRedeemPurchasedCosmetics request);
}

public class RequestPurchasedDeal : RequestBase
{
    public string SlotID = "", ItemID = "", StoreID = "";
    public DateTime EndTime;
}

public class RequestGetPurchasedItems : RequestBase
{
    public string ItemID = "";
}

public class RequestRedeemPurchasedCosmetics : RequestBase
{
    public string ItemID = "";
}

public class OpenPackResult
{
    public List<ItemInstance> Items = [];
    public Dictionary<string, int> Currency = [];
}

public class GiftResult : PlayerRewardResult
{
    public List<string> gifts = [];
}

public class BundleMaterialsData
{
    /// <summary>The amounts of the nine materials: common, rare and legendary ones.</summary>
    public int? C1, C2, C3, R1, R2, R3, L1, L2, L3;
}

public class BundleCosmeticData
{
    /// <summary>The IDs of banners, logos, logo backgrounds and mottos.</summary>
    public List<string>? Ba, Lo, Bg, Mo;
    /// <summary>The IDs of vehicles and liveries.</summary>
    public List<int>? Ve, Li;
}

/// <summary>A daily deal: the item, its store, the slot that it fills, and how long it lasts.</summary>
public class StoreDeal
{
    public string SlotID = "", ItemID = "", StoreID = "";
    public int DaysRemaining;
    public DateTime RefreshTime;
}
