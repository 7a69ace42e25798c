using Career;
using VLTShared;
using static Career.GlobalPlayerReward;

namespace Backend;

/// <summary>The shop: its stores, the daily deals, purchases and their contents.</summary>
public sealed class Shop
{
    private const string DefaultStore = ShopRules.DefaultStoreId, DealsStore = ShopRules.DealsStoreId;

    /// <summary>
    /// The slots in which bundles are sold one after the other, and for how many days each bundle is on sale.
    /// </summary>
    private static readonly (string Slot, GameEnums.StoreSections Section, int Days)[] BundleSlots =
    [
        ("DailyBundle", GameEnums.StoreSections.DailyBundles, 1),
        ("ConvertBundle", GameEnums.StoreSections.ConvertBundles, 1),
        ("LiveryBundle", GameEnums.StoreSections.LiveryBundles, 7),
    ];

    private readonly Dictionary<string, List<ShopItem>> _itemsByStore;

    public Shop(string? contentFolder)
    {
        var folder = Path.Combine(contentFolder ?? ContentFolder.Root, "store");
        _itemsByStore = new[] { DefaultStore, DealsStore, ShopRules.EventStoreId }
            .ToDictionary(id => id, id => Json.ReadFile<List<ShopItem>>(Path.Combine(folder, $"{id}.json")));
    }

    /// <summary>The items that a store sells. Of the deals, only those that this player can buy today.</summary>
    public List<StoreItem> GetStoreItems(ServerFunctionCall call, string id) =>
        _itemsByStore.TryGetValue(id, out var items)
            ?
            [
                .. items.Where(item => id != DealsStore || GetDeals(call).Exists(deal => deal.ItemID == item.ItemId))
                    .Select(item => new StoreItem
                    {
                        ItemId = item.ItemId, VirtualCurrencyPrices = item.Prices
                            .ToDictionary(price => price.Key, price => (uint)price.Value),
                        CustomData = SerializeDetails(item),
                    })
            ]
            : throw new BackendException(BackendErrorCode.ItemNotFound, $"There is no store \"{id}\".");

    private static readonly System.Text.Json.JsonSerializerOptions JsonOptionsWithoutNulls =
        new(Json.Options)
            { DefaultIgnoreCondition = System.Text.Json.Serialization.JsonIgnoreCondition.WhenWritingNull };

    /// <summary>
    /// An item's details as JSON. Amounts that the item doesn't have
    /// are left out, because the game would take a 0 for a real amount.
    /// </summary>
    private static string SerializeDetails(ShopItem item) =>
        System.Text.Json.JsonSerializer.Serialize(item.Details, JsonOptionsWithoutNulls);

    public List<CatalogItem> GetCatalogue() =>
    [
        .. _itemsByStore.Values.SelectMany(items => items).Select(item => new CatalogItem
        {
            ItemId = item.ItemId, ItemClass = item.ItemClass, CustomData = SerializeDetails(item),
            VirtualCurrencyPrices = item.Prices.ToDictionary(price => price.Key, price => (uint)price.Value),
        })
    ];

    // ---- deals ----

    /// <summary>
    /// Today's deals. A deal that was bought keeps its slot until
    /// it ends, so that the player can't buy another one there.
    /// </summary>
    public List<StoreDeal> GetDeals(ServerFunctionCall call)
    {
        var dealEndTimesBySlot = call.Player.Store.DealEndTimes;
        var deals = new List<StoreDeal>();
        Add(ShopRules.DailyDealSlotId, 1, ChooseDailyDeal(call));
        foreach (var (slot, section, days) in BundleSlots)
        {
            var items = _itemsByStore[DealsStore].FindAll(item =>
                item.Details.SS == section && item.Details.IsAvailableForRank(call.CareerProgress.Series));
            // In each period, start at the next item of the list, and offer the first one
            // whose contents are all new to the player. Count the items that he already
            // owns as well. Otherwise, each purchase would change which deals come later.
            Add(slot, days, Enumerable.Range(call.Day / days, items.Count)
                .Select(periodIndex => items[periodIndex % items.Count])
                .FirstOrDefault(item => IsEverythingNewToPlayer(call, item))?.ItemId);
        }
        return deals;

        void Add(string slot, int days, string? item)
        {
            if (dealEndTimesBySlot.TryGetValue(slot, out var boughtDeal) && boughtDeal.End > call.Now)
                item = boughtDeal.ItemID;
            if (item != null)
                deals.Add(new()
                    { SlotID = slot, StoreID = DealsStore, DaysRemaining = days - call.Day % days, ItemID = item });
        }
    }

    /// <summary>
    /// The daily deal, one of seven. If the player already owns something in it,
    /// or it isn't sold in his series, he is offered the next day's deal.
    /// </summary>
    private string ChooseDailyDeal(ServerFunctionCall call)
    {
        for (var day = call.Day % 7;; day = (day + 1) % 7)
        {
            var id = day is 0 or 6 ? $"daily_{day}_{call.CareerProgress.Series}" : $"daily_{day}";
            var deal = _itemsByStore[DealsStore].Find(item => item.ItemId == id)!;
            if (deal.Details.IsAvailableForRank(call.CareerProgress.Series) && IsEverythingNewToPlayer(call, deal))
                return id;
        }
    }

    private static bool IsEverythingNewToPlayer(ServerFunctionCall call, ShopItem item) =>
        ShopRules.IsWholeBundleUseful(item.Details.B,
            new(call.Garage, call.Content.Livery, (type, id) => call.GetCosmetics(type).Contains(id),
                call.Player.HasItem,
                call.Player[CurrencyType.InstantResearchTokens], call.Number("MaxInstantResearchTokens")));

    // ---- buying ----

    public PurchaseReply PurchaseItem(ServerFunctionCall call, PurchaseItemRequest request)
    {
        var store = request.StoreId ?? DefaultStore;
        var item = _itemsByStore.GetValueOrDefault(store)?.Find(entry => entry.ItemId == request.ItemId)
            ?? throw new BackendException(BackendErrorCode.ItemNotFound, "That isn't for sale.");
        // Free items have no price in any currency.
        var isItemFree = item.Prices.Values.All(cost => cost == 0);
        if ((!item.Prices.TryGetValue(request.VirtualCurrency, out var price) && !isItemFree) || price != request.Price)
            throw new BackendException(BackendErrorCode.WrongPrice, "The price has changed.");
        if (!item.Details.IsAvailableForRank(call.CareerProgress.Series))
            throw new BackendException(BackendErrorCode.ItemNotFound, "This isn't on sale in your tier.");
        if (item.Details.NC && call.Player.HasItem(item.ItemId))
            throw new BackendException(BackendErrorCode.InvalidRequest, "You already have this.");
        if (store == DealsStore) MarkDealAsBought(call, item);
        if (!IsEverythingNewToPlayer(call, item))
            throw new BackendException(BackendErrorCode.InvalidRequest,
                "This contains something that you already have or can't use.");
        if (item.Days > 0 && !VipMembershipRules.IsForSale(item.ItemId, VipMemberships.FindVipMembership(call)))
            throw new BackendException(BackendErrorCode.InvalidRequest, "You already have a better one.");
        if (item.Details.SS == GameEnums.StoreSections.PromotionDeals
            && call.Player.Store.RankEndTime < call.NowMs)
            throw new BackendException(BackendErrorCode.ItemNotFound, "This offer has ended.");

        var currency = (CurrencyType)Array.IndexOf(Currencies.CurrencyID, request.VirtualCurrency);
        if (price > 0 && call.Player[currency] < price)
            throw new BackendException(BackendErrorCode.InsufficientFunds, "You don't have enough to pay for this.");
        if (price > 0) call.Player.Pay(currency, price);

        var reply = new PurchaseReply();
        if (item.Days > 0)
            reply.Items.Add(ExtendVipMembership(call, item, item.Days));
        else
            GiveContents(call, item, reply);
        reply.MN = call.Player.Money;
        reply.PT = call.Player.Tokens;
        reply.EC = call.Player[CurrencyType.EventCurrency];
        reply.TT = call.Player[CurrencyType.TournamentTokens];
        reply.IR = call.Player[CurrencyType.InstantResearchTokens];
        return reply;
    }

    private void MarkDealAsBought(ServerFunctionCall call, ShopItem item)
    {
        var deal = GetDeals(call).Find(deal => deal.ItemID == item.ItemId)
            ?? throw new BackendException(BackendErrorCode.ItemNotFound, "This isn't one of today's deals.");
        var dealEndTimesBySlot = call.Player.Store.DealEndTimes;
        if (dealEndTimesBySlot.TryGetValue(deal.SlotID, out var boughtDeal) && boughtDeal.End > call.Now)
            throw new BackendException(BackendErrorCode.InvalidRequest, "You have already bought this deal.");
        dealEndTimesBySlot[deal.SlotID] = new()
        {
            StoreID = DealsStore,
            ItemID = item.ItemId,
            End = DayAndWeekCalculator.GetNextDailyTickTime(call.Now).AddDays(deal.DaysRemaining - 1),
        };
    }

    /// <summary>
    /// Merges a silver and a gold membership into one. Earlier versions let
    /// both run side by side, and the one that ended later hid the other.
    /// </summary>
    public void MergeOverlappingVipMemberships(ServerFunctionCall call)
    {
        var running = _itemsByStore[DefaultStore]
            .FindAll(storeItem => storeItem.Days > 0 && call.Player.HasItem(storeItem.ItemId));
        if (running.Count > 1) ExtendVipMembership(call, running.MaxBy(GetPricePerDay)!, 0);
    }

    /// <summary>
    /// Gives the player a membership that lasts for the given days and for the remaining days of his
    /// current memberships. Days of a cheaper membership count less, in proportion to its price.
    /// </summary>
    private ItemInstance ExtendVipMembership(ServerFunctionCall call, ShopItem item, int days)
    {
        var left = TimeSpan.FromDays(days);
        foreach (var running in _itemsByStore[DefaultStore].Where(storeItem => storeItem.Days > 0))
            if (call.Player.Valid(call.Now).Find(token => token.ItemId == running.ItemId) is { Expiration: { } end })
                left += (end - call.Now) * (GetPricePerDay(running) / GetPricePerDay(item));
        return VipMemberships.GiveVipMembership(call, item.ItemId, item.ItemClass, call.Now + left);
    }

    private static double GetPricePerDay(ShopItem membership) =>
        membership.Prices.Values.Single() / (double)membership.Days;

    /// <summary>Gives the player the contents of a bought item, and lists them in the reply.</summary>
    private static void GiveContents(ServerFunctionCall call, ShopItem item, PurchaseReply reply)
    {
        var bundle = item.Details.B ?? new();
        reply.Vehicles.AddRange((bundle.Ve ?? []).Where(call.GiveVehicle));
        reply.Contents.AddRange(call.GiveReward(GetRewards(bundle)));
        reply.Items.AddRange(
            (bundle.items ?? []).Select(card => call.GiveInventoryItem(card.I!)).OfType<ItemInstance>());
        if (item.Details.NC) reply.Items.Add(call.Player.Grant(item.ItemId, item.ItemClass, call.Now));
        var boughtItemIds = call.Player.Get(PrivateDataKeys.BoughtItemIds);
        if (!boughtItemIds.Contains(item.ItemId)) boughtItemIds.Add(item.ItemId);
    }

    private static IEnumerable<GlobalPlayerReward> GetRewards(StoreBundle bundle)
    {
        static GlobalPlayerReward Amount(RewardType type, int? amount) =>
            new() { rewardType = type, rewardValue = amount ?? 0 };

        static IEnumerable<GlobalPlayerReward> CreateCosmeticRewards(RewardType type, List<string>? ids) =>
            (ids ?? []).Select(id => new GlobalPlayerReward { rewardType = type, rewardItemID = id });

        return new[]
            {
                Amount(RewardType.Money, bundle.MN),
                Amount(RewardType.PaddockTokens, bundle.PT),
                Amount(RewardType.InstantResearchTokens, bundle.IR),
            }
            .Concat(GetMaterials(bundle).Select((amount, kind) => Amount(RewardType.Material_Common1 + kind, amount)))
            .Concat((bundle.Li ?? []).Select(livery => Amount(RewardType.Livery, livery)))
            .Concat(CreateCosmeticRewards(RewardType.Banner, bundle.Ba))
            .Concat(CreateCosmeticRewards(RewardType.Logo, bundle.Lo))
            .Concat(CreateCosmeticRewards(RewardType.LogoBackground, bundle.Bg))
            .Concat(CreateCosmeticRewards(RewardType.Motto, bundle.Mo))
            .Where(reward => reward.rewardValue > 0 || reward.rewardItemID.Length > 0);
    }

    private static int?[] GetMaterials(StoreBundle bundle) =>
        [bundle.C1, bundle.C2, bundle.C3, bundle.R1, bundle.R2, bundle.R3, bundle.L1, bundle.L2, bundle.L3];

    public StoreBundle GetBoughtItemContents(ServerFunctionCall call, string id)
    {
        var item = _itemsByStore.Values.SelectMany(items => items).FirstOrDefault(entry => entry.ItemId == id);
        if (item == null || !call.Player.Get(PrivateDataKeys.BoughtItemIds).Contains(id))
            throw new RefusedException("This item hasn't been bought.");
        return item.Details.B ?? new();
    }
}
