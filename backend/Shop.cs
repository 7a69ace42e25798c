/*
 * Sells the items of two JSON store files and hands over what they contain. Purchase checks the
 * request against the loaded item and the player's state, takes the price, and then either
 * prolongs a timed item or grants a bundle. Grant also adds the item's id to the player's
 * "$bought" list. The functions that games call afterwards go through Bought, which answers only
 * for ids in that list, so they report contents and grant nothing. The stores are filled once by
 * the constructor, while all changes go to the player in the call.
 */
using Career;
using VLTShared;
using static Career.GlobalPlayerReward;

namespace Backend;

/// <summary>Stores, purchases and what they bring.</summary>
public sealed class Shop
{
    public const string DefaultStore = "Default", DealsStore = "DailyDeals", DailySlot = "Daily";

    private readonly Dictionary<string, List<ShopItem>> _stores;

    public Shop(string? contentFolder)
    {
        var folder = Path.Combine(contentFolder ?? ContentFolder.Root, "store");
        // Each id is both the key and the file name, and both files are read here, so a new store
        // needs an entry in this array and a file of that name.
        _stores = new[] { DefaultStore, DealsStore }
            .ToDictionary(id => id, id => Json.ReadFile<List<ShopItem>>(Path.Combine(folder, $"{id}.json")));
    }

    public List<StoreItem> Store(string id) => _stores.TryGetValue(id, out var items)
        ? [.. items.Select(item => new StoreItem
        {
            ItemId = item.ItemId, VirtualCurrencyPrices = item.Prices
                .ToDictionary(price => price.Key, price => (uint)price.Value), CustomData = Details(item),
        })]
        : throw new BackendFailure(BackendErrorCode.ItemNotFound, $"There is no store \"{id}\".");

    /// <summary>
    /// This is a copy, so leaving out nulls here doesn't change how Json.Options writes other data.
    /// </summary>
    private static readonly System.Text.Json.JsonSerializerOptions WithoutNulls =
        new(Json.Options) { DefaultIgnoreCondition = System.Text.Json.Serialization.JsonIgnoreCondition.WhenWritingNull };

    /// <summary>An amount that is absent differs from nought, so absent ones stay away.</summary>
    private static string Details(ShopItem item) => System.Text.Json.JsonSerializer.Serialize(item.Details, WithoutNulls);

    public List<CatalogItem> Catalogue() => [.. _stores.Values.SelectMany(items => items).Select(item => new CatalogItem
    {
        ItemId = item.ItemId, ItemClass = item.ItemClass, CustomData = Details(item),
        VirtualCurrencyPrices = item.Prices.ToDictionary(price => price.Key, price => (uint)price.Value),
    })];

    // ---- the deal of the day ----

    /// <summary>One deal, the same until the day turns.</summary>
    public List<StoreDeal> Deals(ServerCall call) =>
        [new() { SlotID = DailySlot, StoreID = DealsStore, ItemID = Deal(call), DaysRemaining = 1 }];

    /// <summary>
    /// The remainder picks the deal, and remainders 0 and 6 also depend on the player's series. Day
    /// 15 gives "daily_1"; day 13 in series 2 gives "daily_6_2". The deals file needs an item for
    /// each id that can arise, because Purchase looks it up there.
    /// </summary>
    private static string Deal(ServerCall call) =>
        (call.Day % 7) is var day && day is 0 or 6 ? $"daily_{day}_{call.Place.Series}" : $"daily_{day}";

    // ---- buying ----

    public PurchaseReply Purchase(ServerCall call, PurchaseItemRequest request)
    {
        var store = request.StoreId ?? DefaultStore;
        // An unknown store and an unknown item end in the same refusal.
        var item = _stores.GetValueOrDefault(store)?.Find(entry => entry.ItemId == request.ItemId)
            ?? throw new BackendFailure(BackendErrorCode.ItemNotFound, "That isn't for sale.");
        // The game sends the price it showed, so nobody pays a price they haven't seen. A currency
        // in which the item isn't sold is refused here too.
        if (!item.Prices.TryGetValue(request.VirtualCurrency, out var price) || price != request.Price)
            throw new BackendFailure(BackendErrorCode.WrongPrice, "The price has changed.");
        if (!item.Details.IsAvailableForRank(call.Place.Series))
            throw new BackendFailure(BackendErrorCode.ItemNotFound, "That isn't for sale in your series.");
        if (item.Details.NC && call.Player.Owns(item.ItemId))
            throw new BackendFailure(BackendErrorCode.InvalidRequest, "You have that already.");
        if (store == DealsStore) CloseDeal(call, item);
        // An offer can still be bought when RankEndTime equals NowMs; both must be in the same
        // unit.
        if (item.Details.SS == GameEnums.StoreSections.PromotionDeals
            && call.Player.Get<StoreData>("StoreData").RankEndTime < call.NowMs)
            throw new BackendFailure(BackendErrorCode.ItemNotFound, "That offer is over.");

        // The position in CurrencyID is used as the enum value, so both must have the same order.
        // A currency used in a store file must be in that array, because IndexOf gives -1
        // otherwise.
        var currency = (CurrencyType)Array.IndexOf(Currencies.CurrencyID, request.VirtualCurrency);
        if (call.Player[currency] < price)
            throw new BackendFailure(BackendErrorCode.InsufficientFunds, "There isn't enough for that.");
        // Payment comes after the last refusal in this method and before anything is handed over.
        call.Player.Pay(currency, price);

        // The balances are filled in last, so they reflect both the price paid and any currency
        // from the bundle.
        var reply = new PurchaseReply();
        // Timed items skip Grant, so their ids don't enter "$bought" and Bought refuses them.
        if (item.Days > 0) reply.Items.Add(ExtendMembership(call, item));
        else Grant(call, item, reply);
        (reply.MN, reply.PT, reply.EC, reply.TT, reply.IR) = (call.Player.Money, call.Player.Tokens,
            call.Player[CurrencyType.EventCurrency], call.Player[CurrencyType.TournamentTokens], call.Player[CurrencyType.InstantResearchTokens]);
        return reply;
    }

    private static void CloseDeal(ServerCall call, ShopItem item)
    {
        var deals = call.Player.Get<StoreData>("StoreData").DealEndTimes;
        if (item.ItemId != Deal(call)) throw new BackendFailure(BackendErrorCode.ItemNotFound, "That isn't today's deal.");
        if (deals.TryGetValue(DailySlot, out var bought) && bought.End > call.Now && bought.ItemID == item.ItemId)
            throw new BackendFailure(BackendErrorCode.InvalidRequest, "You have had today's deal.");
        // The entry lapses by itself at the next daily tick, and the next deal overwrites it, so
        // nothing has to clear the slot.
        deals[DailySlot] = new() { StoreID = DealsStore, ItemID = item.ItemId, End = Calendar.GetNextDailyTickTime(call.Now) };
    }

    private static ItemInstance ExtendMembership(ServerCall call, ShopItem item)
    {
        var running = call.Player.Items.FirstOrDefault(token => token.ItemId == item.ItemId);
        // Remaining time is kept: with 5 days left, an item of 30 days ends 35 days from now. If
        // there is no token, or it has expired or has no expiry, the days count from now.
        var from = running?.Expiration > call.Now ? running.Expiration.Value : call.Now;
        // The old token's time is already in the new one, so it goes before the new one is
        // granted.
        if (running != null) call.Player.Revoke(running);
        var token = call.Player.Grant(item.ItemId, item.ItemClass, call.Now, expires: from.AddDays(item.Days));
        call.Player.Remove("VIP");
        call.RefreshTags();
        return token;
    }

    /// <summary>
    /// Contents are the player's with the purchase. Asking for them afterwards only tells what they were, so that no answer
    /// lost on the way costs anything.
    /// </summary>
    private static void Grant(ServerCall call, ShopItem item, PurchaseReply reply)
    {
        var bundle = item.Details.B ?? new();
        // GiveVehicle does the giving while the list is filtered, and only ids for which it
        // returns true are reported. Going through this query twice would give twice.
        reply.Vehicles.AddRange((bundle.Ve ?? []).Where(call.GiveVehicle));
        reply.Contents.AddRange(call.Give(Contents(bundle)));
        reply.Items.AddRange((bundle.items ?? []).Select(card => call.GiveCard(card.I!)).OfType<ItemInstance>());
        // Purchase asks Owns for this same id, so the item itself is granted besides its contents.
        if (item.Details.NC) reply.Items.Add(call.Player.Grant(item.ItemId, item.ItemClass, call.Now));
        var bought = call.Player.Get<List<string>>("$bought");
        if (!bought.Contains(item.ItemId)) bought.Add(item.ItemId);
    }

    private static IEnumerable<GlobalPlayerReward> Contents(StoreBundle bundle)
    {
        // An absent amount becomes 0 and is dropped by the last filter. That filter then reads
        // rewardItemID.Length, so a new reward must start with an id that isn't null.
        static GlobalPlayerReward Amount(RewardType type, int? amount) => new() { rewardType = type, rewardValue = amount ?? 0 };
        static IEnumerable<GlobalPlayerReward> Looks(RewardType type, List<string>? ids) => (ids ?? []).Select(id => new GlobalPlayerReward { rewardType = type, rewardItemID = id });

        return new[]
        {
            Amount(RewardType.Money, bundle.MN), Amount(RewardType.PaddockTokens, bundle.PT), Amount(RewardType.InstantResearchTokens, bundle.IR),
        }
            .Concat(Materials(bundle).Select((amount, kind) => Amount(RewardType.Material_Common1 + kind, amount)))
            .Concat((bundle.Li ?? []).Select(livery => Amount(RewardType.Livery, livery)))
            .Concat(Looks(RewardType.Banner, bundle.Ba)).Concat(Looks(RewardType.Logo, bundle.Lo))
            .Concat(Looks(RewardType.LogoBackground, bundle.Bg)).Concat(Looks(RewardType.Motto, bundle.Mo))
            .Where(reward => reward.rewardValue > 0 || reward.rewardItemID.Length > 0);
    }

    /// <summary>
    /// Contents adds the position here to Material_Common1, so R1 at position 3 becomes
    /// Material_Common1 + 3. The order must match nine consecutive values of RewardType.
    /// </summary>
    private static int?[] Materials(StoreBundle bundle) =>
        [bundle.C1, bundle.C2, bundle.C3, bundle.R1, bundle.R2, bundle.R3, bundle.L1, bundle.L2, bundle.L3];

    public StoreBundle Bought(ServerCall call, string id)
    {
        var item = _stores.Values.SelectMany(items => items).FirstOrDefault(entry => entry.ItemId == id);
        if (item == null || !call.Player.Get<List<string>>("$bought").Contains(id)) throw new Refusal("That wasn't bought.");
        // This is the store's own bundle, shared by all players, so callers must only read it.
        return item.Details.B ?? new();
    }
}

public static class StoreFunctions
{
    [ServerFunction("Store_GetDailyDeals")]
    public static List<StoreDeal> Deals(ServerCall call) => call.Server.Shop.Deals(call);

    /// <summary>The purchase itself has noted it.</summary>
    [ServerFunction("Store_PurchasedDeal")]
    public static void PurchasedDeal(ServerCall call) { }

    public sealed class OpenPackResult { public List<ItemInstance> Items = []; public Dictionary<string, int> Currency = []; }

    /// <summary>
    /// Looks up the bundle's cards among the items the player holds now; cards no longer held are
    /// left out.
    /// </summary>
    [ServerFunction("Store_GetPurchasedItems")]
    public static OpenPackResult PurchasedItems(ServerCall call, RequestGetPurchasedItems request) => new()
    {
        Items = [.. (call.Server.Shop.Bought(call, request.ItemID).items ?? [])
            .Select(card => call.Player.Items.FirstOrDefault(item => item.ItemId == card.I)).OfType<ItemInstance>()],
    };

    /// <summary>
    /// The amounts stay nullable, so that an absent one isn't reported as 0.
    /// </summary>
    public sealed class BundleMaterialsData { public int? C1, C2, C3, R1, R2, R3, L1, L2, L3; }
    public sealed class BundleCosmeticData { public List<string>? Ba, Lo, Bg, Mo; public List<int>? Ve, Li; }

    [ServerFunction("Store_RedeemPurchasedMaterials")]
    public static BundleMaterialsData RedeemMaterials(ServerCall call, RequestRedeemPurchasedCosmetics request)
    {
        var bundle = call.Server.Shop.Bought(call, request.ItemID);
        return new() { C1 = bundle.C1, C2 = bundle.C2, C3 = bundle.C3, R1 = bundle.R1, R2 = bundle.R2, R3 = bundle.R3,
            L1 = bundle.L1, L2 = bundle.L2, L3 = bundle.L3 };
    }

    [ServerFunction("Store_RedeemPurchasedCosmetics")]
    public static BundleCosmeticData RedeemCosmetics(ServerCall call, RequestRedeemPurchasedCosmetics request)
    {
        var bundle = call.Server.Shop.Bought(call, request.ItemID);
        // The lists are passed on without copying, so changing one would change the store's item.
        return new() { Ba = bundle.Ba, Lo = bundle.Lo, Bg = bundle.Bg, Mo = bundle.Mo, Ve = bundle.Ve, Li = bundle.Li };
    }
}
