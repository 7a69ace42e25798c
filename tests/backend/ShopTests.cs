/*
 * Buys from the shop of a TestCareer and examines its content files, to check prices, limits,
 * offers and memberships. Most purchases go through Buy, which looks up the price in the store and
 * sends it along, so that a refusal has another cause than a wrong price. GetRefusalCode expects
 * that refusal and returns its code. EditAccount prepares what a purchase depends on, and moving
 * career.Clock brings new deals, ends weeks and lets memberships run out. The test for profits
 * needs no server, as it calculates with the store files alone.
 */
using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>
/// The shop: what players can buy, how often and at what price, and
/// that they can't make a profit by exchanging money and tokens.
/// </summary>
public class ShopTests
{
    /// <summary>
    /// Looks the item up in the store and pays the price shown there. The item must be listed with
    /// exactly one currency. If it isn't listed, this fails with another exception than
    /// RequestFailedException, so a test that expects a refusal also proves that the item is still
    /// on display.
    /// </summary>
    private static PurchaseReply Buy(TestCareer career, string id, string? store = null)
    {
        var item = career.SendRequest(new GetStoreItemsRequest(store ?? ShopRules.DefaultStoreId)).Store
            .Find(item => item.ItemId == id)!;
        var (currency, price) = item.VirtualCurrencyPrices.Single();
        return career.SendRequest(new PurchaseItemRequest(id, currency, (int)price, store));
    }

    /// <summary>
    /// Assert.Throws accepts this exact exception type, so a mistake in the test itself doesn't
    /// count as a refusal. Callers that ignore the code check merely that the purchase fails.
    /// </summary>
    private static int GetRefusalCode(Action purchase) => Assert.Throws<RequestFailedException>(purchase).Error.Code;

    /// <summary>
    /// Adds to the balances but overwrites the series, so a call without a series puts the account
    /// into series 0.
    /// </summary>
    private static void GiveMoneyAndTokens(TestCareer career, int series = 0) => career.EditAccount(account =>
    {
        account.CareerProgress.Series = series;
        account.Player.Earn(CurrencyType.Tokens, 2_000);
        account.Player.Earn(CurrencyType.Money, 100_000);
    });

    [Fact]
    public void Items_are_sold_only_at_the_price_shown_and_the_reply_contains_the_new_balance()
    {
        using var career = new TestCareer();
        Assert.Equal(BackendErrorCode.WrongPrice,
            GetRefusalCode(() => career.SendRequest(new PurchaseItemRequest("starter1", "PT", 1))));
        // A price of 0 is how the game requests free items, so it must be refused for an item that
        // costs something.
        Assert.Equal(BackendErrorCode.WrongPrice,
            GetRefusalCode(() => career.SendRequest(new PurchaseItemRequest("starter1", "PT", 0))));
        // A new team must be able to afford the starter pack.
        var reply = Buy(career, "starter1");
        // A new account has 300 money and 25 tokens. The pack costs 10 tokens and contains 500
        // money, which makes 800 and 15.
        Assert.Equal((800, 15, 500), (reply.MN, reply.PT, reply.Contents.Single().rewardValue));
        Assert.Equal((reply.MN, reply.PT), (career.Money, career.Tokens));
        GetRefusalCode(() => Buy(career, "starter1"));
    }

    [Fact]
    public void Every_deal_can_be_bought_once_and_one_of_them_is_free()
    {
        using var career = new TestCareer();
        GiveMoneyAndTokens(career, 6);
        // The end lies nine days ahead, beyond the eight days that are played through below.
        career.EditAccount(account => account.Player.Store.RankEndTime = account.FromNow(TimeSpan.FromDays(9)));
        Buy(career, "promotion_6");
        GetRefusalCode(() => Buy(career, "promotion_6"));

        var free = 0;
        var boughtItems = new List<string>();
        // Days 0 to 7 cover a whole week and the first day of the next one.
        for (var day = 0; day < 8; day++)
        {
            var deals = career.Call(server => server.Store_GetDailyDeals());
            // The function and the store must offer the same items. Both lists are sorted, because
            // their order may differ.
            Assert.Equal(deals.Select(deal => deal.ItemID).Order(),
                career.SendRequest(new GetStoreItemsRequest(ShopRules.DealsStoreId)).Store.Select(item => item.ItemId)
                    .Order());
            // The livery bundle stays on display for the week after it was bought, and a second
            // purchase would be refused. It is therefore bought on the first day and skipped
            // afterwards.
            foreach (var deal in deals.Where(deal => deal.SlotID != "LiveryBundle" || day == 0))
            {
                // The game requests a free item as a purchase with a price of 0, so the test does the same.
                if (career.SendRequest(new GetStoreItemsRequest(deal.StoreID))
                        .Store.Find(item => item.ItemId == deal.ItemID)!.VirtualCurrencyPrices.Values
                        .Sum(price => price)
                    == 0)
                {
                    // The sum above is 0 for an item without any price as well, for which Buy
                    // would fail at Single.
                    career.SendRequest(new PurchaseItemRequest(deal.ItemID, "MN", 0, deal.StoreID));
                    free++;
                }
                else
                    Buy(career, deal.ItemID, deal.StoreID);
                boughtItems.Add(deal.ItemID);
                GetRefusalCode(() => Buy(career, deal.ItemID, deal.StoreID));
            }
            // Purchases must not change the day's offer. This time the order counts, too.
            Assert.Equal(deals.Select(deal => deal.ItemID),
                career.Call(server => server.Store_GetDailyDeals()).Select(deal => deal.ItemID));
            // Earning the negative balance empties the purse of these tokens. With ten of them, an
            // account can't buy research_small, so what one day's deals leave behind could block
            // those of a later day.
            career.EditAccount(account => account.Player.Earn(CurrencyType.InstantResearchTokens,
                -account.Player[CurrencyType.InstantResearchTokens]));
            career.Clock.ShiftTime(TimeSpan.FromDays(1));
        }
        Assert.Equal(1, free);
        Assert.Single(boughtItems, "daily_5"); // it contains a badge, so it is offered only once
    }

    [Theory, InlineData(0), InlineData(1)]
    public void No_deal_contains_rare_materials_before_anything_can_be_built_with_them(int series)
    {
        using var career = new TestCareer(series);
        for (var day = 0; day < 7; day++)
        {
            var deals = career.SendRequest(new GetStoreItemsRequest(ShopRules.DealsStoreId)).Store;
            // Requiring one daily deal makes sure that the next check has something to examine.
            Assert.Single(deals, deal => deal.ItemId.StartsWith("daily_"));
            Assert.All(deals, deal => Assert.Null(Json.Read<StoreItemDetails>(deal.CustomData).B!.R1));
            career.Clock.ShiftTime(TimeSpan.FromDays(1));
        }
        // With an empty purse, the purchase would be refused for its price and prove nothing about
        // the series.
        career.EditAccount(account => account.Player.Earn(CurrencyType.EventCurrency, 70));
        GetRefusalCode(() => Buy(career, "event_rare", ShopRules.EventStoreId));
    }

    [Fact]
    public void Players_cannot_buy_what_they_already_own_or_cannot_use()
    {
        using var career = new TestCareer();
        GiveMoneyAndTokens(career, 6);
        // Earn adds to the balance, so the difference is passed to end at exactly 10: an account
        // with 3 earns 7, one with 12 loses 2.
        career.EditAccount(account => account.Player.Earn(CurrencyType.InstantResearchTokens,
            10 - account.Player[CurrencyType.InstantResearchTokens]));
        GetRefusalCode(() => Buy(career, "research_small"));
        // Without vehicle 0, the player has no use for this bundle and must not pay for it.
        career.EditAccount(account => account.Garage.vehicles.Remove(0));
        GetRefusalCode(() => Buy(career, "blackwingsbundle"));
        career.EditAccount(account => account.GiveVehicle(8));
        GetRefusalCode(() => Buy(career, "classiccar"));
        // The counterpart to the refusals: this car isn't owned yet and is sold, so money and
        // series were sufficient.
        Assert.Equal([6], Buy(career, "eightiescar").Vehicles);
    }

    [Fact]
    public void The_shop_sells_no_car_that_the_garage_sells()
    {
        using var career = new TestCareer();
        var soldByGarage = career.Server.Content.Vehicles.vehicleData.Where(car => !car.inStore).Select(car => car.id);
        // Items without details or without vehicles count as an empty list.
        var soldByShop = career.Server.Shop.GetCatalogue()
            .SelectMany(item => Json.Read<StoreItemDetails>(item.CustomData).B?.Ve ?? []);
        Assert.Empty(soldByShop.Intersect(soldByGarage));
    }

    /// <summary>On a slow connection, a request that was sent just before the end arrives after it.</summary>
    [Theory]
    [InlineData(-1, true)]
    [InlineData(30, true)]
    [InlineData(90, false)]
    public void A_membership_pays_for_its_last_day_even_if_the_request_arrives_a_little_late(int secondsAfterEnd,
        bool isPaid)
    {
        using var career = new TestCareer();
        // The membership lasts two days. The first reward is collected at once, so the one after
        // the shift is that of the last day.
        career.EditAccount(account => VipMemberships.GiveVipMembership(account, "viptoken_silver", "SC",
            account.Now.AddDays(2)));
        Assert.True(career.Call(server => server.VIP_CollectReward()).Success);
        // Two days are 172,800 seconds. With 30 the request arrives at 172,830 and is still paid,
        // with 90 it is refused, so the tolerance ends somewhere between.
        career.Clock.ShiftTime(TimeSpan.FromSeconds(2 * 24 * 60 * 60 + secondsAfterEnd));
        var money = career.Money;
        if (isPaid)
        {
            Assert.True(career.Call(server => server.VIP_CollectReward()).Success);
            // The tolerance must not pay the same day twice.
            Assert.False(career.Call(server => server.VIP_CollectReward()).Success);
        }
        else
            career.CallAndGetRefusal(server => server.VIP_CollectReward());
        Assert.Equal(isPaid, career.Money > money);
    }

    [Fact]
    public void Remaining_membership_days_keep_their_value_when_another_membership_is_bought()
    {
        using var career = new TestCareer();
        GiveMoneyAndTokens(career, 5);
        Buy(career, "viptoken_silver");
        Buy(career, "viptoken_silver");
        // Each silver membership lasts seven days, and the second one is added to the first
        // instead of replacing it.
        Assert.Equal([14], GetDaysLeft());
        // When a player with a silver membership buys a gold one, the
        // remaining silver days are converted by price: 14 of them into 11.
        Buy(career, "viptoken");
        // The gold membership brings 30 days of its own, and 30 + 11 = 41.
        Assert.Equal([41], GetDaysLeft());
        GetRefusalCode(() => Buy(career, "viptoken_silver"));

        // In earlier versions, a player could have two memberships at once. The server now combines them into one.
        career.EditAccount(account =>
            account.Player.Grant("viptoken_silver", "SC", account.Now, expiryTime: account.Now.AddDays(70)));
        career.RestartServer();
        // The 70 silver days became 58 gold ones, and 41 + 58 = 99. That is more than five times
        // the 11 days for 14, because the smaller conversion loses a larger share to rounding.
        Assert.Equal([99], GetDaysLeft());

        // A membership without an end leaves nothing to extend, so both purchases must be refused
        // without taking tokens.
        career.EditAccount(account => VipMemberships.GiveVipMembership(account, "viptoken_infinite", "ZC", null));
        var tokens = career.Tokens;
        foreach (var id in new[] { "viptoken", "viptoken_silver" }) GetRefusalCode(() => Buy(career, id));
        Assert.Equal(tokens, career.Tokens);
        // Starting a new career ends the membership that was won in the old one, but keeps one that was bought.
        career.Call(server => server.ResetProgress());
        // The 99 bought days were kept while the endless membership was in force.
        Assert.Equal([99], GetDaysLeft());

        // Returns one number per membership, so a comparison with a single number also proves that
        // there is just one. Asking for a minute earlier keeps the result away from the edge at
        // which a day is lost.
        int[] GetDaysLeft() =>
        [
            .. career.SendRequest(new GetInventoryRequest()).Inventory.Where(VipMembershipRules.IsMembership)
                .Select(token => VipMembershipRules.GetDaysLeft(token.Expiration, career.Clock.UtcNow.AddMinutes(-1)))
        ];
    }

    [Fact]
    public void The_weekly_livery_bundle_changes_only_after_it_was_bought_and_the_week_is_over()
    {
        using var career = new TestCareer();
        GiveMoneyAndTokens(career, 1);
        career.EditAccount(account => account.GiveVehicle(5));
        var liveryBundles = Json.ReadFile<List<ShopItem>>(ContentFolder.Path("store", $"{ShopRules.DealsStoreId}.json"))
            .FindAll(item => item.Details.SS == Career.GameEnums.StoreSections.LiveryBundles);
        var boughtBundles = new HashSet<string>();
        // Each round must buy a bundle that wasn't bought before, as the assertion on Add checks.
        // The loop thus ends after as many rounds as there are bundles.
        while (boughtBundles.Count < liveryBundles.Count)
        {
            var offered = GetOfferedBundle()!;
            // Owning the liveries of any other bundle must not change the offer in the middle of
            // the week.
            foreach (var other in liveryBundles.Where(bundle => bundle.ItemId != offered))
            {
                var garage = new List<int>();
                career.EditAccount(account =>
                {
                    // AddRange changes the account's list in place, so a copy is needed to restore
                    // it afterwards.
                    garage = [.. account.Garage.liveries];
                    account.Garage.liveries.AddRange(other.Details.B!.Li!);
                });
                Assert.Equal(offered, GetOfferedBundle());
                career.EditAccount(account => account.Garage.liveries = garage);
            }
            Buy(career, offered, ShopRules.DealsStoreId);
            // Until the week is over, no other bundle takes its place, even after a restart.
            career.RestartServer();
            Assert.Equal(offered, GetOfferedBundle());
            Assert.True(boughtBundles.Add(offered));
            career.Clock.ShiftTime(TimeSpan.FromDays(7));
        }
        // Once each bundle was bought, the slot stays empty instead of starting again.
        Assert.Null(GetOfferedBundle());

        string? GetOfferedBundle() => career.Call(server => server.Store_GetDailyDeals())
            .Find(deal => deal.SlotID == "LiveryBundle")?.ItemID;
    }

    /// <summary>
    /// A player who buys money with tokens, and tokens with that money, always ends up with fewer tokens.
    /// </summary>
    [Theory, InlineData(0), InlineData(1), InlineData(2), InlineData(3), InlineData(4), InlineData(5), InlineData(6)]
    public void Buying_money_and_tokens_in_turn_never_makes_a_profit(int series)
    {
        var items = new[] { ShopRules.DefaultStoreId, ShopRules.DealsStoreId }.SelectMany(store =>
                Json.ReadFile<List<ShopItem>>(ContentFolder.Path("store", $"{store}.json")))
            .Where(item => item.Details.IsAvailableForRank(series)).ToList();
        // The best rate at which money buys tokens. If 10 tokens cost 1,000 money in one item and
        // 1,500 in another, the rate is 100 money per token. Min fails if no item sells tokens for
        // money.
        var moneyPerToken = items.Where(item => item.Details.B?.PT > 0 && item.Prices.GetValueOrDefault("MN") > 0)
            .Min(item => item.Prices["MN"] / (double)item.Details.B!.PT!);
        var memberships = Json.ReadFile<Dictionary<string, VIPData>>(ContentFolder.Path("titledata", "VIP.json"))
            .Values;
        foreach (var item in items.Where(item => item.Prices.GetValueOrDefault("PT") > 0))
        {
            // Any item but viptoken counts as silver here. This matters only for items with a
            // number of days, since the others get no membership.
            var membershipType = item.ItemId == "viptoken" ? VIPType.Gold : VIPType.Silver;
            var membership = item.Days > 0 ? memberships.Single(data => data.Type == membershipType) : null;
            // What the purchase brings in money: the item's own content, or else the total that
            // its membership pays out, or else nothing. The tokens below follow the same order.
            var money = item.Details.B?.MN ?? membership?.TotalMoney ?? 0;
            var tokens = item.Details.B?.PT ?? membership?.TotalTokens ?? 0;
            // Tokens in the item lower its price. If it costs 10 tokens and returns 3, the player
            // has spent 7. At 100 money per token he could buy these back for 700, so the item
            // must bring less than that. Breaking even is already too much.
            Assert.True(money < (item.Prices["PT"] - tokens) * moneyPerToken,
                $"{item.ItemId} earns in series {series}.");
        }
    }
}
