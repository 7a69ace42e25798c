using Career;
using VLTShared;

namespace SimTool;

// These methods let the simulated player buy things in the shop.
public sealed partial class CareerRun
{
    private const int MinTokenReserve = 10;

    /// <summary>
    /// Collects what the membership pays, buys the day's deals and the materials at
    /// half price, and renews the membership. Call once a day.
    /// </summary>
    private void VisitShop(PlayerChampionshipData progress)
    {
        TryCall(server => server.VIP_CollectReward());
        Refresh();
        foreach (var dailyDeal in CallOrThrow(server => server.Store_GetDailyDeals()))
            Buy(dailyDeal.ItemID, dailyDeal.StoreID);
        var championship = _content.Championship(progress.Championship)!.IDString;
        var offers = _backend.Server.TitleData.CreateMaterialOffers(DayAndWeekCalculator.DayIndex(_clock.UtcNow))
            .DevItems.GetValueOrDefault(championship) ?? [];
        for (var i = 0; i + 1 < offers.Length; i += 2)
            if (_currencyBalances["PT"] > 2 * MinTokenReserve
                && TryCall(server =>
                    server.DevItems_PurchaseDevItem(new() { DevItem = offers[i], Amount = offers[i + 1] })))
                Refresh();
        if (!_ownedItems.Exists(item => item.ItemId.StartsWith("viptoken") && item.Expiration > _clock.UtcNow))
        {
            Buy("viptoken", ShopRules.DefaultStoreId);
            Buy("viptoken_silver", ShopRules.DefaultStoreId);
        }
    }

    /// <summary>
    /// Buys tokens with spare money. The player later uses tokens in place of materials that he lacks to improve parts.
    /// </summary>
    private void BuyTokensWithSpareMoney(int series)
    {
        var tokenPack = Json.ReadFile<List<ShopItem>>(ContentFolder.Path("store", "Default.json"))
            .Where(item => item.Details.B?.PT > 0 && item.Prices.ContainsKey("MN")
                && item.Details.IsAvailableForRank(series)).MaxBy(item => item.Prices["MN"])!;
        while (CanSpend(tokenPack.Prices["MN"] + UnspentWinPrizesBeforeShopping * PrizeForWin))
        {
            SendRequest(new PurchaseItemRequest(tokenPack.ItemId, "MN", tokenPack.Prices["MN"]));
            Count("tokens for money");
        }
    }

    private void Buy(string id, string store)
    {
        if (SendRequest(new GetStoreItemsRequest(store)).Store.Find(item => item.ItemId == id) is { } item)
            Buy(item, store);
    }

    private bool Buy(StoreItem item, string store)
    {
        var (currency, price) = item.VirtualCurrencyPrices.FirstOrDefault();
        if (currency is not ("PT" or "EC")
            || _currencyBalances[currency] - price < (currency == "PT" ? MinTokenReserve : 0))
            return false;
        // Tries to buy an item. The shop refuses it if the player can't use it, or has no right to it yet.
        var hasBought = false;
        _backend.Send(new PurchaseItemRequest(item.ItemId, currency, (int)price, store), _ => hasBought = true,
            _ => { });
        _backend.Update();
        if (hasBought) Count(currency == "PT" ? "bought" : item.ItemId);
        Refresh();
        return hasBought;
    }
}
