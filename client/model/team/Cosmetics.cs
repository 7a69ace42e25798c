using Career;

/// <summary>All cosmetic items of one kind, such as logos, banners, mottos or liveries, by rarity.</summary>
public sealed class GenericCosmeticAsset
{
    public List<CosmeticContainer> commonDataContainer = [],
        uncommonDataContainer = [],
        greatDataContainer = [],
        rareDataContainer = [],
        epicDataContainer = [],
        legendaryDataContainer = [];

    private List<CosmeticContainer>? mAllEntries;

    public List<CosmeticContainer> GetAllItems() => mAllEntries ??=
    [
        .. commonDataContainer, .. uncommonDataContainer, .. greatDataContainer, .. rareDataContainer,
        .. epicDataContainer, .. legendaryDataContainer
    ];

    public CosmeticContainer? GetEntry(string inID) => GetAllItems().Find(item => item.ID == inID);
    public string GetDataObject(string inID) => GetEntry(inID)?.data ?? "";
    public string GetCosmeticIDFromData(string inData) => GetAllItems().Find(item => item.data == inData)?.ID ?? "";

    public string GetRandomID(Random inRandom) =>
        GetAllItems() is { Count: > 0 } items ? items[inRandom.Next(items.Count)].ID : "";
}

public sealed class CosmeticContainer
{
    public string ID = "";
    public int IntID;
    public GameEnums.Rarity rarity;

    /// <summary>The content of the item: the name of an image, a text, or the number of a livery.</summary>
    public string data = "";
    public bool isVisible;
}

/// <summary>
/// The rewards for career statistics, such as wins or money spent: each statistic has several levels,
/// and each level unlocks a cosmetic item. The player collects all rewards that are due at once.
/// </summary>
public sealed class PlayerCareerRewards
{
    private StatAchievementsRewardsAsset? mBalanceData;

    public void OnAssetBundlesLoaded() =>
        mBalanceData =
            BalanceDataManager.LoadBalanceData<StatAchievementsRewardsAsset>("CosmeticRewards",
                AssetBundleNames.CARD_BALANCE_DATA);

    public StatAchievementsRewards? GetAchievementRewardsByStat(CareerStat inStat) =>
        mBalanceData?.StatAchievementsRewards.Find(rewards => rewards.statType == inStat);

    public CosmeticUnlocks? GetCosmeticUnlocks(CosmeticType inCosmeticType) =>
        mBalanceData?.CosmeticUnlocks.Find(unlocks => unlocks.cosmeticType == inCosmeticType);

    /// <summary>
    /// The tokens that the player got in his last collection, instead of cosmetic items
    /// that he already had; null if he has collected nothing since the game was started.
    /// </summary>
    public Payout? payoutForDuplicates { get; private set; }

    public void CollectAllAchievements(Action<bool>? inAction) => BackendClient.Send(
        server => server.CosmeticRewards_CollectAllAchievements(), collected =>
        {
            var userData = Game.instance.userDataManager;
            userData.achievementLevels = collected.levels;
            foreach (var reward in collected.rewards)
            {
                userData.LocalAddCosmeticOwned((CosmeticType)reward.rewardType, $"{reward.cosmeticID}");
                Game.instance.player.cosmetics.QueueAddItem((CosmeticType)reward.rewardType, $"{reward.cosmeticID}");
            }
            payoutForDuplicates = Payout.Apply(new PlayerRewardResult { PT = collected.PT });
            inAction?.Invoke(true);
        }, () => inAction?.Invoke(false), blocksInput: true);
}

/// <summary>
/// Cosmetic items that the player has got since the game was started and hasn't tried on yet. Pages mark them as new.
/// </summary>
public sealed class PlayerCosmetics
{
    public readonly record struct CosmeticReveal(CosmeticType type, string id);

    private readonly List<CosmeticReveal> mQueue = [];

    public void QueueAddItem(CosmeticType inCosmeticType, string inCosmeticID) =>
        mQueue.Add(new(inCosmeticType, inCosmeticID));

    public void QueueRemoveItem(CosmeticType inCosmeticType, string inCosmeticID)
    {
        if (mQueue.LastIndexOf(new(inCosmeticType, inCosmeticID)) is >= 0 and var last) mQueue.RemoveAt(last);
    }

    public bool QueueHasItem(CosmeticType inCosmeticType, string inCosmeticID) =>
        mQueue.Contains(new(inCosmeticType, inCosmeticID));

    public int QueueCountForType(CosmeticType inCosmeticType) => mQueue.Count(item => item.type == inCosmeticType);
}
