using System.Globalization;
using Career;
using static Career.PlayerDataKeys;

// This file handles the cosmetic items that the player owns, and those that he has chosen.
public sealed partial class UserDataManager
{
    /// <summary>
    /// The names of the types of cosmetic items, in the order of
    /// <see cref="CosmeticType"/>. Owned and chosen items are stored under these names.
    /// </summary>
    public static readonly string[] itemTypes = ["logo", "logobackground", "livery", "cardbacking", "banner", "motto"];

    private static readonly (PlayerDataKey<List<string>> Key, CosmeticType Type)[] OwnedCosmeticsStorageKeys =
    [
        (COSMETIC_LOGO, CosmeticType.logo), (COSMETIC_LOGOBACKGROUND, CosmeticType.logobackground),
        (COSMETIC_BANNERS, CosmeticType.banner), (COSMETIC_MOTTOS, CosmeticType.motto),
    ];

    public Dictionary<string, string> playerSelectedCosmetics { get; private set; } = [];
    public Dictionary<string, List<string>> unlockedCosmeticsList { get; private set; } = [];

    /// <summary>Items that the player has won but hasn't been shown yet.</summary>
    public List<Career.CosmeticItem> newCosmeticItems { get; } = [];

    private static string Name(CosmeticType type) => itemTypes[(int)type];

    private void ParseCosmetics()
    {
        playerSelectedCosmetics = GetDataOrDefault(COSMETICS_SELECTION, []);
        unlockedCosmeticsList = [];
        foreach (var (key, type) in OwnedCosmeticsStorageKeys)
            if (HasCachedKey(key))
                unlockedCosmeticsList[Name(type)] = GetData(key);
        if (unlockedCosmeticsList.Count == 0)
            BackendClient.Send(server => server.Cosmetics_SetupDefaultCosmetics(), OnDefaultCosmeticsCreated);
    }

    private void OnDefaultCosmeticsCreated(Dictionary<string, List<string>> owned)
    {
        foreach (var (key, type) in OwnedCosmeticsStorageKeys)
            unlockedCosmeticsList[Name(type)] = owned.GetValueOrDefault(key.Name) ?? [];
        playerSelectedCosmetics = StarterCosmetics.InitialSelection;
    }

    /// <param name="inData">The items that another player has chosen; null for the player's own.</param>
    public string GetCosmeticDataID(CosmeticType inType, Dictionary<string, string>? inData = null) =>
        (inData ?? playerSelectedCosmetics).GetValueOrDefault(Name(inType), "");

    public void SetCosmeticData(CosmeticType inType, string inCosmeticID) =>
        playerSelectedCosmetics[Name(inType)] = inCosmeticID;

    public void SetMultipleCosmeticData(int[] types, string[] cosmeticIDs) =>
        BackendClient.Send(server =>
            server.Cosmetics_SelectMultipleCosmetic(new() { cosmeticType = types, cosmeticID = cosmeticIDs }));

    public bool IsCosmeticOwned(CosmeticType inType, string inCosmeticID) => inType == CosmeticType.livery
        ? vehicleOwnership.IsLiveryOwned(int.Parse(inCosmeticID, CultureInfo.InvariantCulture))
        : unlockedCosmeticsList.GetValueOrDefault(Name(inType))?.Contains(inCosmeticID) == true;

    /// <summary>The tokens that the player gets instead of those prizes that he already has.</summary>
    public int GetTokensInsteadOfOwned(IEnumerable<(CosmeticType Type, string Id)> prizes) =>
        prizes.Where(prize => IsCosmeticOwned(prize.Type, prize.Id))
            .Sum(static prize => GlobalPlayerReward.GetTokensInsteadOf(prize.Type));

    public int GetCosmeticOwnedCount(CosmeticType inType) =>
        unlockedCosmeticsList.GetValueOrDefault(Name(inType))?.Count ?? 0;

    public void LocalAddCosmeticOwned(CosmeticType inType, string inCosmeticID) =>
        Owned(Name(inType)).Add(inCosmeticID);

    private List<string> Owned(string type)
    {
        if (unlockedCosmeticsList.GetValueOrDefault(type) is not { } list) unlockedCosmeticsList[type] = list = [];
        return list;
    }

    private void AddItemIfNew(string type, string id)
    {
        var list = Owned(type);
        if (!list.Contains(id)) list.Add(id);
    }

    /// <exception cref="InvalidOperationException">An item has an unknown type.</exception>
    public void ParseNewCosmeticItems(List<Career.CosmeticItem>? inItems, bool inAddToNewList)
    {
        if (inItems is not { Count: > 0 }) return;
        if (inAddToNewList) newCosmeticItems.AddRange(inItems.Where(item => !item.IsDuplicate));
        foreach (var item in inItems)
        {
            var type = Array.Find(itemTypes, type => type == item.ItemType.ToLowerInvariant())
                ?? throw new InvalidOperationException($"Could not find the correct key for item: {item.ItemType}");
            AddItemIfNew(type, item.ItemID);
            // Liveries are also added to another list, in which the garage looks for them.
            if (type == Name(CosmeticType.livery) && int.TryParse(item.ItemID, out var livery)
                && !vehicleOwnership.liveries.Contains(livery))
                vehicleOwnership.liveries.Add(livery);
        }
    }

    public bool TryAddRewardResult_Cosmetics(GlobalPlayerResult? inResult, object? inEventType = null)
    {
        var type = inResult?.rewardType switch
        {
            GlobalPlayerReward.RewardType.Banner => "banner",
            GlobalPlayerReward.RewardType.Motto => "motto",
            GlobalPlayerReward.RewardType.Logo => "logo",
            GlobalPlayerReward.RewardType.LogoBackground => "logobackground",
            _ => null,
        };
        if (type == null) return false;
        AddItemIfNew(type, inResult!.rewardItemID);
        return true;
    }
}
