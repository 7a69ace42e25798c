using Career;
using Sections = Career.GameEnums.StoreSections;

/// <summary>
/// The shop, which sells items from the backend for the game's own currencies. Its stores are loaded in
/// the background, every half hour, after each daily reset and after a promotion into a new series. Until
/// then, the last known items are shown.
/// </summary>
public sealed class StoreManager
{
    private const double RefreshMinutes = 30, RetrySeconds = 5, MaxReplyWaitSeconds = 10;

    public readonly StoreDailyDealsManager dailyDeals = new();

    private readonly Dictionary<Sections, List<StoreItem>> mStoreItems = [];
    private readonly HashSet<string> mStoresThatFailedToLoad = [];
    private DateTimeOffset mNextRefreshTime = DateTimeOffset.MaxValue;
    private bool mIsPurchasing;
    private int mReplyCount, mDayIndexOfMaterialsForSale;
    private double mLoadStartTime;

    private static DateTimeOffset Now => Services.Current.Clock.UtcNow;

    /// <summary>
    /// Whether the requests for the shop's regular items and its special offers have ended, even with an error. Also
    /// true if the backend hasn't replied for a while, because missing items are requested again later.
    /// </summary>
    public bool isReady => mReplyCount > 1 || Clock.RealTime - mLoadStartTime > MaxReplyWaitSeconds;

    /// <summary>Whether a new day has begun whose materials aren't loaded yet.</summary>
    public bool isAwaitingMaterialsForSale =>
        mDayIndexOfMaterialsForSale != Game.instance.titleDataManager.GetDailyIndex();

    /// <summary>Whether the last attempt to load a store has failed.</summary>
    public bool isOutOfDate => mStoresThatFailedToLoad.Count > 0;

    /// <summary>Raised when the items for sale have changed, or one was bought.</summary>
    public event Action? ItemsChanged;

    /// <summary>
    /// Whether the shop shows all items, even those that the player owns, so that the whole catalogue can be seen.
    /// </summary>
    public static bool ShowAllItems() => Game.IsActive() && Game.instance.titleDataManager is var title
        && (title.IsFeatureActive(FeatureToggle.StoreShowAllItems)
            || title.IsFeatureActive(FeatureToggle.StoreShowAllItemsAndroid));

    public void OnTitleDataLoaded()
    {
        mStoreItems.Clear();
        mReplyCount = 0;
        mLoadStartTime = Clock.RealTime;
        mDayIndexOfMaterialsForSale = Game.instance.titleDataManager.GetDailyIndex();
        dailyDeals.OnStart();
        Load();
    }

    public void OnUpdate()
    {
        if (Now >= mNextRefreshTime) Load();
    }

    public void Load()
    {
        var regularRefreshTime = Now.AddMinutes(RefreshMinutes);
        var tick = (DateTimeOffset)DateTime.SpecifyKind(TitleDataManager.GetNextDailyTickTime(), DateTimeKind.Utc);
        mNextRefreshTime = tick > Now && tick < regularRefreshTime ? tick : regularRefreshTime;
        GetStoreData(ShopRules.DefaultStoreId, CountReply);
        dailyDeals.TryUpdateData(() => GetStoreData(ShopRules.DealsStoreId, CountReply));
        FetchMaterialsForSale();

        void CountReply() => mReplyCount++;
    }

    private void GetStoreData(string store, Action? onDone = null, bool shouldRepeatUntilSuccess = false) =>
        PlayFabUtils.SendRequest(new GetStoreItemsRequest(store), reply =>
        {
            mStoresThatFailedToLoad.Remove(store);
            // Remove all items of this store first, because deals that have ended are missing from the reply.
            foreach (var list in mStoreItems.Values) list.RemoveAll(item => item.storeID == reply.StoreId);
            foreach (var entry in reply.Store) Add(entry, reply.StoreId);
            // The default store's items come first, whichever store was loaded last.
            foreach (var (section, list) in mStoreItems)
                mStoreItems[section] = [.. list.OrderBy(item => item.storeID != ShopRules.DefaultStoreId)];
            ItemsChanged?.Invoke();
            onDone?.Invoke();
        }, shouldRepeatUntilSuccess
            ? null
            : error =>
            {
                Debug.LogWarning($"The store could not be read: {error}");
                mStoresThatFailedToLoad.Add(store);
                mNextRefreshTime = Now.AddSeconds(RetrySeconds);
                ItemsChanged?.Invoke();
                onDone?.Invoke();
            });

    private void Add(Career.StoreItem entry, string store)
    {
        try
        {
            var item = new StoreItem(entry, store);
            if (!item.IsValidOnPlatform()) return;
            if (!mStoreItems.TryGetValue(item.section, out var list)) mStoreItems[item.section] = list = [];
            list.RemoveAll(existingItem => existingItem.itemId == item.itemId);
            list.Add(item);
        }
        catch (System.Text.Json.JsonException error)
        {
            Debug.LogWarning($"{entry.ItemId} can't be sold: {error.Message}");
        }
    }

    /// <summary>Gets the materials that are for sale today, which are part of the remote configuration.</summary>
    private void FetchMaterialsForSale()
    {
        var key = TitleDataManager.DEV_ITEMS_STORE;
        var day = Game.instance.titleDataManager.GetDailyIndex();
        PlayFabUtils.SendRequest(new GetTitleDataRequest([key]), reply =>
        {
            if (reply.Data.GetValueOrDefault(key) is not { } text) return;
            Game.instance.titleDataManager.SetDevItemsStore(JsonHelper.FromJson<DevItemsStore>(text));
            mDayIndexOfMaterialsForSale = day;
            ItemsChanged?.Invoke();
        }, error =>
        {
            Debug.LogWarning($"The materials of the day could not be read: {error}");
            mNextRefreshTime = Now.AddSeconds(RetrySeconds);
        });
    }

    /// <summary>Loads the event's store, which is only needed once a player opens it.</summary>
    public void LoadEventStore()
    {
        // Repeat the request until it succeeds, because the event's
        // store, unlike the other stores, isn't loaded again later.
        if (!mStoreItems.ContainsKey(Sections.Event))
            GetStoreData(ShopRules.EventStoreId, shouldRepeatUntilSuccess: true);
    }

    public IReadOnlyList<StoreItem> GetStoreItems(Sections section) => mStoreItems.GetValueOrDefault(section) ?? [];

    public StoreItem? GetStoreItem(string itemId) =>
        mStoreItems.Values.SelectMany(list => list).FirstOrDefault(item => item.itemId == itemId);

    /// <summary>The packs in a section of the shop for the player's current series.</summary>
    public IEnumerable<StoreItem> GetPacks(Sections section) =>
        GetStoreItems(section).Where(item =>
            item.IsAvailableForRank(Game.instance.player.playerChampionshipData.currentSeriesID));

    /// <summary>
    /// Updates the shop's page. Call when something on it was bought or collected without <see cref="PurchaseItem"/>.
    /// </summary>
    public void RefreshStoreScreen() => ItemsChanged?.Invoke();

    /// <summary>
    /// Buys an item. A second press is ignored until the backend has replied.
    /// The reply contains the new balances and everything that was bought.
    /// </summary>
    public void PurchaseItem(StoreItem item, Action<Payout>? onBought = null)
    {
        if (mIsPurchasing) return;
        mIsPurchasing = true;
        var (currency, price) = item.price;
        PlayFabUtils.SendRequest(
            new PurchaseItemRequest(item.itemId, Currencies.CurrencyID[(int)currency], price, item.storeID,
                Guid.NewGuid().ToString("N")), reply =>
            {
                mIsPurchasing = false;
                var payout = Payout.Apply(reply);
                TallyhornManager.OnVirtualCurrencyStorePurchase(item);
                for (var type = CurrencyType.Money; type < CurrencyType.Count; type++)
                    if (payout.Currencies[(int)type] is > 0 and var amount)
                        TallyhornManager.OnVirtualCurrencyEarningEvent(item, type, amount);
                dailyDeals.MarkPurchased(item);
                ItemsChanged?.Invoke();
                onBought?.Invoke(payout);
            }, error =>
            {
                mIsPurchasing = false;
                // The price has probably changed, or the deal has ended. Load the store again to see the current offers.
                if (error.Code is BackendErrorCode.WrongPrice or BackendErrorCode.ItemNotFound
                        or BackendErrorCode.InvalidRequest or BackendErrorCode.InsufficientFunds
                    && UIManager.InstanceExists)
                    GetStoreData(item.storeID, () => OfferNewPrice(item, onBought));
                else
                {
                    PlayFabUtils.OnErrorCallback(error);
                    Load();
                }
            }, blocksInput: true);
    }

    /// <summary>
    /// Call when a purchase has failed without being paid. If the item is still for sale, offers it at its new price.
    /// </summary>
    private void OfferNewPrice(StoreItem itemAtOldPrice, Action<Payout>? onBought)
    {
        var dialogManager = UIManager.instance.dialogBoxManager;
        if (GetStoreItem(itemAtOldPrice.itemId) is not { } item || item.price == itemAtOldPrice.price
            || !StoreItemAvailability.IsAvailable(item))
        {
            GenericConfirmationDialogBox.ShowMessage(Texts.OfferChangedTitle, Texts.OfferChanged, Texts.Ok);
            return;
        }
        GenericConfirmationDialogBox.Confirm(Texts.OfferChangedTitle, Texts.OfferHasNewPrice,
            $"{Localisation.Localise(Texts.Buy)}  {FormatPrice(item)}", Confirm);

        // The price has changed since the player pressed the button, so check again whether he can afford the item.
        void Confirm()
        {
            var (finances, (currency, price)) = (Game.instance.financeManager, item.price);
            var missingAmount = price - finances.Get(currency);
            if (missingAmount <= 0)
                PurchaseItem(item, onBought);
            else if (currency == CurrencyType.Money)
                dialogManager.GetDialog<MoneyDialogBox>()?.Show(MoneyDialogBox.Mode.InsufficientFunds, missingAmount);
            else if (currency == CurrencyType.Tokens) dialogManager.GetDialog<TokensDialogBox>()?.Show(missingAmount);
        }
    }

    private static string FormatPrice(StoreItem item) => item.price switch
    {
        (CurrencyType.Money, var money) => GameUtility.Cash(money),
        (CurrencyType.Tokens, var tokens) => $"{UIConstants.TOKEN_ICON} {tokens:N0}",
        var (_, amount) => $"{UIConstants.EVENT_CURRENCY_ICON} {amount:N0}",
    };
}
