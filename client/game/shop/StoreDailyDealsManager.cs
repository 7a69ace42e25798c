using Career;

/// <summary>Today's special offers in the shop, when they end, and which of them the player has bought.</summary>
public sealed class StoreDailyDealsManager
{
    private static readonly DateTime NoEndTime = new(3000, 1, 1, 0, 0, 0, DateTimeKind.Utc);

    private List<StoreDeal> mStoreDeals = [];
    private bool mUpdating;

    public bool IsReady => !mUpdating;
    private static int DayIndex => Game.instance.titleDataManager.GetDailyIndex();

    public void OnStart() => Apply(Game.instance.player.loginData?.data?.StoreDeals ?? []);

    private void Apply(List<StoreDeal> deals)
    {
        mStoreDeals = deals.FindAll(deal => deal is { ItemID.Length: > 0, StoreID.Length: > 0 });
        var tick = TitleDataManager.GetNextDailyTickTime();
        foreach (var deal in mStoreDeals) deal.RefreshTime = tick.AddDays(deal.DaysRemaining - 1);
    }

    /// <param name="onDone">
    /// Called after the update, even if it failed and the old offers stay. Not called if an update is already running.
    /// </param>
    public void TryUpdateData(Action? onDone = null)
    {
        if (mUpdating) return;
        mUpdating = true;
        BackendClient.Send(server => server.Store_GetDailyDeals(), deals =>
        {
            if (deals.Count > 0) Apply(deals);
            FinishUpdate();
        }, FinishUpdate, onError: error =>
        {
            Debug.LogWarning($"Today's deals could not be read: {error}");
            FinishUpdate();
        });

        void FinishUpdate()
        {
            mUpdating = false;
            onDone?.Invoke();
        }
    }

    private StoreDeal? FindDeal(StoreItem? item) => item == null
        ? null
        : mStoreDeals.Find(deal => deal.ItemID == item.itemId && deal.StoreID == item.storeID);

    public string GetStoreIDFromSlotID(string slot) => mStoreDeals.Find(deal => deal.SlotID == slot)?.StoreID ?? "";

    /// <summary>
    /// Whether an item is part of an offer that hasn't ended. Offers end
    /// on time, even while the backend can't be reached for new ones.
    /// </summary>
    public bool IsItemPartOfDealActive(StoreItem? item) => FindDeal(item)?.RefreshTime > Services.Current.Clock.UtcNow;

    public bool HasPlayerPurchasedDeal(StoreItem? item) => FindDeal(item) is { } deal
        && Game.instance.userDataManager.HasPlayerPurchasedDeal(deal.SlotID, deal.StoreID);

    public DateTime GetDealEndTime(StoreItem? item) =>
        mStoreDeals.Find(deal => deal.ItemID == item?.itemId)?.RefreshTime ?? NoEndTime;

    /// <summary>How many new offers the player can buy; 0 once he has opened the shop that day.</summary>
    public int GetNewDealsCount() => Preferences.GetInt(PreferenceKeys.LastSeenDealsDay, -1) == DayIndex
        ? 0
        : mStoreDeals.Select(deal => Game.instance.storeManager.GetStoreItem(deal.ItemID))
            .Count(item => item != null && IsItemPartOfDealActive(item) && StoreItemAvailability.IsAvailable(item));

    public void MarkDealsSeen() => Preferences.SetInt(PreferenceKeys.LastSeenDealsDay, DayIndex);

    internal void MarkPurchased(StoreItem item)
    {
        if (FindDeal(item) is { } deal)
            Game.instance.userDataManager.SetPlayerPurchasedDeal(deal.SlotID, deal.ItemID, deal.StoreID,
                ServerTime.ConvertLocalTimeToServerTime(deal.RefreshTime));
    }
}
