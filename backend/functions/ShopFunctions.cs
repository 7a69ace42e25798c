using Career;

namespace Backend;

/// <summary>The server functions for the shop: the daily deals and the contents of purchases.</summary>
public sealed class ShopFunctions(ServerFunctionCall call) : IShopFunctions
{
    public List<StoreDeal> Store_GetDailyDeals() => call.Server.Shop.GetDeals(call);

    /// <summary>Does nothing, because the purchase itself has already stored that the deal was used.</summary>
    public void Store_PurchasedDeal(RequestPurchasedDeal request) { }

    public OpenPackResult Store_GetPurchasedItems(RequestGetPurchasedItems request) => new()
    {
        Items =
        [
            .. (call.Server.Shop.GetBoughtItemContents(call, request.ItemID).items ?? [])
            .Select(card => call.Player.Items.FirstOrDefault(item => item.ItemId == card.I)).OfType<ItemInstance>()
        ],
    };

    /// <summary>Pays the player the developers' gift: money that everybody gets once.</summary>
    public GiftResult DeveloperGift_Collect()
    {
        var gifts = call.Player.Get(PlayerDataKeys.DEVELOPER_GIFTS);
        if (!gifts.Contains(DeveloperGift.CurrentGiftId))
        {
            call.Player.Earn(CurrencyType.Money, call.Number("GlobalRefund"));
            gifts.Add(DeveloperGift.CurrentGiftId);
        }
        return new() { MN = call.Player.Money, gifts = gifts };
    }

    public BundleMaterialsData Store_RedeemPurchasedMaterials(RequestRedeemPurchasedCosmetics request)
    {
        var bundle = call.Server.Shop.GetBoughtItemContents(call, request.ItemID);
        return new()
        {
            C1 = bundle.C1, C2 = bundle.C2, C3 = bundle.C3, R1 = bundle.R1, R2 = bundle.R2, R3 = bundle.R3,
            L1 = bundle.L1, L2 = bundle.L2, L3 = bundle.L3
        };
    }

    public BundleCosmeticData Store_RedeemPurchasedCosmetics(RequestRedeemPurchasedCosmetics request)
    {
        var bundle = call.Server.Shop.GetBoughtItemContents(call, request.ItemID);
        return new() { Ba = bundle.Ba, Lo = bundle.Lo, Bg = bundle.Bg, Mo = bundle.Mo, Ve = bundle.Ve, Li = bundle.Li };
    }
}
