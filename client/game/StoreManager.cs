/*
 * Loads the default store from the backend, sorts its items by section and sends the player's
 * purchases. OnTitleDataLoaded empties the lists and makes the first request; from then on
 * OnUpdate repeats it on a timer. Replies come through callbacks, so the getters return what has
 * arrived so far, which may be nothing. PurchaseItem takes currency and price from the StoreItem
 * and passes the reply to Payout.
 */
using Career;
using Sections = Career.GameEnums.StoreSections;

/// <summary>Something for sale: what it costs and what is in it.</summary>
public sealed class StoreItem(Career.StoreItem item, string store)
{
    private readonly StoreItemDetails _details = JsonHelper.FromJson<StoreItemDetails>(item.CustomData);

    public string itemId => item.ItemId;
    public string storeID => store;
    public Sections section => _details.SS;
    public StoreBundle? bundle => _details.B;

    /// <summary>A text key.</summary>
    public string CVN_ID => _details.P ?? "";
    public int minRank => _details.L;
    public int maxRank => _details.LM;

    public int moneyPrice => Price(CurrencyType.Money);
    public int tokensPrice => Price(CurrencyType.Tokens);
    public int eventCurrencyPrice => Price(CurrencyType.EventCurrency);

    /// <summary>
    /// A currency in which the item has no price gives 0, and PurchaseItem relies on that to pick
    /// the currency.
    /// </summary>
    private int Price(CurrencyType currency) => (int)item.VirtualCurrencyPrices.GetValueOrDefault(Currencies.CurrencyID[(int)currency]);
}

/// <summary>What the backend sells for the game's own currencies, and how it is bought.</summary>
public sealed class StoreManager
{
    public const string Default_Store = "Default";

    private const double RefreshMinutes = 30;

    private readonly Dictionary<Sections, List<StoreItem>> mStoreItems = [];
    /// <summary>
    /// The maximum keeps OnUpdate from loading anything before OnTitleDataLoaded has run.
    /// </summary>
    private DateTimeOffset mNextRefreshTime = DateTimeOffset.MaxValue;

    private static DateTimeOffset Now => Services.Current.Clock.UtcNow;

    /// <summary>Nobody has to wait for it: what is not there yet is asked for again.</summary>
    public bool isReady => true;

    public void OnTitleDataLoaded()
    {
        mStoreItems.Clear();
        Load();
    }

    public void OnUpdate()
    {
        if (Now >= mNextRefreshTime) Load();
    }

    private void Load()
    {
        // Set before the request goes out, so OnUpdate doesn't send another while the reply is
        // pending. After a failure, too, the next try waits the full 30 minutes.
        mNextRefreshTime = Now.AddMinutes(RefreshMinutes);
        PlayFabUtils.Ask(new GetStoreItemsRequest(Default_Store), reply =>
        {
            foreach (var entry in reply.Store) Add(new StoreItem(entry, reply.StoreId));
        }, error => Debug.LogWarning($"The store could not be read: {error}"));
    }

    /// <summary>What is loaded later takes the place of the same thing loaded before.</summary>
    private void Add(StoreItem item)
    {
        if (!mStoreItems.TryGetValue(item.section, out var list)) mStoreItems[item.section] = list = [];
        list.RemoveAll(known => known.itemId == item.itemId);
        list.Add(item);
    }

    public IReadOnlyList<StoreItem> GetStoreItems(Sections section) => mStoreItems.GetValueOrDefault(section) ?? [];
    public StoreItem? GetStoreItem(string itemId) => mStoreItems.Values.SelectMany(list => list).FirstOrDefault(item => item.itemId == itemId);

    /// <summary>The packs of one kind for the series in which the player races.</summary>
    public IEnumerable<StoreItem> GetPacks(Sections section)
    {
        var series = Game.instance.player.playerChampionshipData.currentSeriesID;
        // A maxRank of 0 means no upper limit: ranks 3 and 0 fit series 3 and above, ranks 3 and 5
        // only series 3 to 5.
        return GetStoreItems(section).Where(item => series >= item.minRank && (item.maxRank == 0 || series <= item.maxRank));
    }

    public void PurchaseItem(StoreItem item, Action? bought = null, Action? failed = null)
    {
        // The first price above 0 decides, in the order money, tokens, event currency. An item
        // with 0 money and 50 tokens is bought for 50 tokens; one without any price is sent as 0
        // money.
        var (currency, price) = item.moneyPrice > 0 ? (CurrencyType.Money, item.moneyPrice)
            : item.tokensPrice > 0 ? (CurrencyType.Tokens, item.tokensPrice)
            : item.eventCurrencyPrice > 0 ? (CurrencyType.EventCurrency, item.eventCurrencyPrice) : (CurrencyType.Money, 0);
        PlayFabUtils.Ask(new PurchaseItemRequest(item.itemId, Currencies.CurrencyID[(int)currency], price, item.storeID, Guid.NewGuid().ToString("N")), reply =>
        {
            // The payout is taken first, so the navigation bar and the caller's callback run after
            // it.
            Payout.Take(reply);
            if (UIManager.InstanceExists) UIManager.instance.navigationBars?.RefrashNavBarCurrencyValues(true);
            bought?.Invoke();
        }, error =>
        {
            PlayFabUtils.OnErrorCallback(error);
            failed?.Invoke();
        });
    }
}

[NotYet("Special offers")]
public sealed class UpsellManager
{
    public void Start() { }
    public void OnPostRace() { }
}
