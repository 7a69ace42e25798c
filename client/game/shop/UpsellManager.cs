/*
 * Offers the player something from the shop unasked and remembers across restarts what was offered
 * last. Start and OnPostRace just queue a notification; the offer is chosen and shown when
 * TryShowPopup is called. That takes a section from GetUpsellSection, draws a random livery or
 * store item from it and stores the choice. mUpsellData carries the groups' turn from one offer to
 * the next, so Start has to read it before an offer is chosen.
 */
using Career;
using Notification = PopupNotificationQueue.NotificationType;
using Sections = Career.GameEnums.StoreSections;

/// <summary>The offer that was shown last. It is stored for the whole installation, not for each player.</summary>
public sealed class UpsellData
{
    /// <summary>
    /// The group that had the last turn. GetUpsellSection adds 1 before using it, so -1 makes the
    /// first search begin with group 0.
    /// </summary>
    public int lastUpsellIndex = -1;
    public string lastUpsellItemId = "", lastUpsellStoreId = "", lastUpsellSection = "";
    public bool lastUpsellIsItem = true;
    public DateTime lastUpsellDateUTC;
}

/// <summary>
/// Shows special offers that the player hasn't asked for: at each start
/// of the game, and after as many races as the remote configuration says.
/// </summary>
public sealed class UpsellManager
{
    /// <summary>
    /// GetUpsellSection casts configured values to this type, so the order matters: 4 has to remain
    /// DailyDeals.
    /// </summary>
    public enum ItemType
    {
        None, StarterPacks, ClassicCars, Liveries, DailyDeals, PromotionDeal, SixtiesCar, DailyBundles, ConvertBundles,
        LiveryBundles,
    }

    private const int MaxOfferSearchAttempts = 3;

    /// <summary>
    /// The sections of a type are searched in the order given here, so DailyDeals offers a weekly
    /// item before a daily one. A type without an entry, such as None, is skipped.
    /// </summary>
    private static readonly Dictionary<ItemType, Sections[]> StoreSectionsByItemType = new()
    {
        [ItemType.StarterPacks] = [Sections.Starter1, Sections.Starter2],
        [ItemType.ClassicCars] = [Sections.ClassicCar],
        [ItemType.Liveries] = [Sections.Liveries],
        [ItemType.DailyDeals] = [Sections.Weekly, Sections.HomeScreen, Sections.Daily],
        [ItemType.PromotionDeal] = [Sections.PromotionDeals],
        [ItemType.SixtiesCar] = [Sections.SixtiesCar],
        [ItemType.DailyBundles] = [Sections.DailyBundles],
        [ItemType.ConvertBundles] = [Sections.ConvertBundles],
        [ItemType.LiveryBundles] = [Sections.LiveryBundles],
    };

    private UpsellData mUpsellData = new();
    /// <summary>
    /// Races since the last offer after a race. It isn't stored, so a restart begins at 0 again.
    /// </summary>
    private int mRacesComplete;

    private static Random RandomSource => Services.Current.Random;

    public void Start()
    {
        mUpsellData = ReadLastShownOffer();
        // Don't queue a special offer if there is news to show: a
        // player who is shown news isn't shown an offer as well.
        if (CanShowOffer(true) && !Game.instance.popupNotificationQueue.IsNotificationInQueue(Notification.News))
            Queue(Notification.OpenAppBundle);
    }

    private static UpsellData ReadLastShownOffer()
    {
        if (Preferences.GetText(PreferenceKeys.LastShownShopOffer) is not { Length: > 0 } text) return new();
        try
        {
            return JsonHelper.FromJson<UpsellData>(text);
        }
        catch (System.Text.Json.JsonException error)
        {
            Debug.LogWarning($"The last offer can't be read and is discarded: {error.Message}");
            return new();
        }
    }

    /// <summary>
    /// At the start of the game, the number of races doesn't matter. After a race, an interval of 3
    /// refuses the first two races and allows the third.
    /// </summary>
    private bool CanShowOffer(bool isGameStart) => !Game.instance.tutorialManager.tutorialsActive
        && (isGameStart
            ? Game.instance.titleDataManager.balanceDataTable.upsellOnGameBoot
            : mRacesComplete >= Game.instance.titleDataManager.balanceDataTable.upsellRacesInterval);

    private static void Queue(Notification type)
    {
        if (!Game.instance.popupNotificationQueue.IsNotificationInQueue(type))
            Game.instance.popupNotificationQueue.AddNotificationToQueue(type);
    }

    public void OnPostRace()
    {
        // Don't count races during the tutorial. Otherwise, an offer would open right after its last step.
        if (Game.instance.tutorialManager.tutorialsActive) return;
        mRacesComplete++;
        if (!CanShowOffer(false)) return;
        mRacesComplete = 0;
        Queue(Notification.PostRaceBundle);
    }

    /// <summary>
    /// Chooses the shop section for the next special offer. Groups of sections take turns,
    /// and the section within a group is random. <c>Count</c> if nothing is for sale.
    /// </summary>
    public Sections GetUpsellSection(bool isGameStart)
    {
        // An empty list has to be refused here too, because its length is the divisor below.
        if (Game.instance.titleDataManager.UpsellPriorities?.GetValueOrDefault(isGameStart ? "Boot" : "Post Race") is
            not { Count: > 0 } offerPriorities)
            return Sections.Count;
        for (var attempt = 0; attempt < MaxOfferSearchAttempts; attempt++)
        {
            // With four groups and a last index of 2, the attempts try groups 3, 0 and 1. The
            // remainder also keeps a stored index valid if the configured list has become shorter.
            mUpsellData.lastUpsellIndex = (mUpsellData.lastUpsellIndex + 1) % offerPriorities.Count;
            var group = offerPriorities[mUpsellData.lastUpsellIndex];
            // This shuffles the configured list itself, not a copy. The span points into the
            // list's storage, so the list must not grow or shrink meanwhile.
            RandomSource.Shuffle(System.Runtime.InteropServices.CollectionsMarshal.AsSpan(group));
            foreach (var section in group.SelectMany(type =>
                StoreSectionsByItemType.GetValueOrDefault((ItemType)type) ?? []))
                if ((section == Sections.Liveries && TryGetRandomLiveryToUpsell() != null)
                    || StoreItemAvailability.Available(section).Any())
                    return section;
        }
        return Sections.Count;
    }

    /// <summary>
    /// Picks among today's liveries for cars that the player owns, without those he already has.
    /// Each call draws anew, so the livery found by GetUpsellSection needn't be the one shown.
    /// </summary>
    public static LiveryPropertiesEntry? TryGetRandomLiveryToUpsell() => ChooseRandom(StoreItemAvailability
        .GetTodaysLiveries()
        .FindAll(livery =>
            InventoryManager.IsVehicleOwned(livery.VehicleID) && !InventoryManager.IsLiveryOwned(livery.ID)));

    public static StoreItem? TryGetUpsellItem(Sections section) =>
        ChooseRandom([.. StoreItemAvailability.Available(section)]);

    /// <summary>
    /// Returns null for an empty list, which has no element at index 0.
    /// </summary>
    private static T? ChooseRandom<T>(List<T> items) where T : class =>
        items.Count == 0 ? null : items[RandomSource.Next(items.Count)];

    public void TryShowPopup(bool isGameStart) => TryShowPopup(GetUpsellSection(isGameStart));

    public void TryShowPopup(Sections section)
    {
        var dialog = UIManager.instance.dialogBoxManager.GetDialog<OpenAppBundleDialogBox>();
        if (section == Sections.Count || dialog == null) return;
        // A livery takes precedence in this section; its store items are offered if no livery
        // fits.
        if (section == Sections.Liveries && TryGetRandomLiveryToUpsell() is { } livery)
        {
            dialog.Show(livery);
            RecordShownOffer(section, $"{livery.ID}", livery.LiveryID, false);
        }
        else if (TryGetUpsellItem(section) is { } item)
        {
            dialog.Show(item);
            RecordShownOffer(section, item.itemId, item.storeID, true);
        }
    }

    /// <summary>
    /// For a livery, item holds its ID and store its LiveryID, so both can only be understood
    /// together with isStoreItem.
    /// </summary>
    private void RecordShownOffer(Sections section, string item, string store, bool isStoreItem)
    {
        mUpsellData.lastUpsellSection = $"{section}";
        mUpsellData.lastUpsellItemId = item;
        mUpsellData.lastUpsellStoreId = store;
        mUpsellData.lastUpsellIsItem = isStoreItem;
        SaveLastShownOffer();
    }

    /// <summary>
    /// Writes the whole record, including the group index, so the turns continue after a restart.
    /// An index that moved on without an offer being shown isn't saved until the next one is.
    /// </summary>
    private void SaveLastShownOffer()
    {
        mUpsellData.lastUpsellDateUTC = Services.Current.Clock.UtcNow;
        Preferences.SetText(PreferenceKeys.LastShownShopOffer, PlayFabUtils.ToJSON(mUpsellData));
        Preferences.Save();
    }
}
