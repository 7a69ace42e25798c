using Career;
using Reason = TallyhornManager.VCEarningEvent;

/// <summary>
/// Rewards that the backend has granted. The <c>Apply</c> methods add them to the player's
/// currencies, materials, cosmetics, liveries, cars and cards, and return what was new, so
/// that it can be shown. If the backend's reply contains a new balance, that is used.
/// </summary>
public sealed class Payout
{
    private readonly int[] _gainedCurrencies = new int[(int)CurrencyType.Count],
        _gainedMaterials = new int[(int)DevelopmentItem.Type.Count];

    /// <summary>The amount that was gained of each <see cref="CurrencyType"/>; money in thousands.</summary>
    public IReadOnlyList<int> Currencies => _gainedCurrencies;

    /// <summary>The amount that was gained of each <see cref="DevelopmentItem.Type"/>.</summary>
    public IReadOnlyList<int> Materials => _gainedMaterials;

    /// <summary>The cosmetics that were gained, including liveries.</summary>
    public List<(CosmeticType Type, string Id)> Cosmetics { get; } = [];
    public List<int> GainedVehicleIDs { get; } = [];
    public List<ItemInstance> Cards { get; } = [];

    private static UserDataManager UserData => Game.instance.userDataManager;

    public static Payout Apply(GlobalPlayerResult? granted, Reason? reason = null) => Apply([granted], reason);

    public static Payout Apply(IEnumerable<GlobalPlayerResult?>? granted, Reason? reason)
    {
        var payout = new Payout();
        foreach (var reward in granted ?? [])
            if (reward is { rewardAcquired: true })
                payout.Add(reward, reason);
        return payout;
    }

    public static Payout Apply(PlayerRewardResult? granted)
    {
        var payout = new Payout();
        if (granted != null) payout.Add(granted);
        return payout;
    }

    public static Payout Apply(PurchaseReply granted)
    {
        var payout = new Payout();
        payout.Add(granted);
        // Take the gained amounts from the purchased contents, because the balances have also changed by the price.
        Array.Clear(payout._gainedCurrencies);
        foreach (var vehicle in granted.Vehicles) payout.Add(vehicle);
        // Bought currencies aren't added twice: each of them contains the new balance, which replaces the current one.
        foreach (var reward in granted.Contents) payout.Add(reward, null);
        return payout;
    }

    public static Payout GrantVehicle(int vehicle)
    {
        var payout = new Payout();
        payout.Add(vehicle);
        return payout;
    }

    /// <summary>Applies the prizes of a season or a tournament.</summary>
    public static Payout Apply(EndSeasonCosmeticRewards granted)
    {
        var payout = new Payout();
        foreach (var (type, ids) in new[]
            {
                (CosmeticType.motto, granted.Mottos),
                (CosmeticType.logo, granted.Logos),
                (CosmeticType.logobackground, granted.LogoBackgrounds),
                (CosmeticType.banner, granted.Banners),
                (CosmeticType.livery, Array.ConvertAll(granted.Liveries, id => $"{id}")),
            })
        foreach (var id in ids)
            payout.Add(type, id);
        if (granted.Currencies != null) payout.Add(granted.Currencies);
        return payout;
    }

    public static Payout Apply(TournamentReward granted)
    {
        var payout = Apply((EndSeasonCosmeticRewards)granted);
        if (granted.DevelopmentCurrency is not { } materials) return payout;
        if (UserData.GetDevCurrencyChange(materials, out var gainedMaterials))
            gainedMaterials!.CopyTo(payout._gainedMaterials, 0);
        UserData.SetDevCurrency(materials);
        return payout;
    }

    /// <summary>
    /// Offers a reward to each manager that stores rewards. The first one that accepts its type keeps it.
    /// </summary>
    private void Add(GlobalPlayerResult reward, Reason? reason)
    {
        var cosmetic = GetCosmetic(reward.rewardType, reward.rewardValue, reward.rewardItemID);
        // Check this first, because the managers below store the cosmetic as owned.
        var isNew = cosmetic is { } one && !UserData.IsCosmeticOwned(one.Type, one.Id);
        // The first reward types are the currencies, in the order of CurrencyType.
        if (Game.instance.financeManager.TryAddRewardResult_Finances(reward, reason))
            _gainedCurrencies[(int)reward.rewardType] += reward.rewardValue;
        else if (UserData.TryAddRewardResult_DevCurrency(reward))
            _gainedMaterials[reward.rewardType - GlobalPlayerReward.RewardType.Material_Common1] += reward.rewardValue;
        else if ((UserData.TryAddRewardResult_Cosmetics(reward)
                || UserData.vehicleOwnership.TryAddRewardResult_Liveries(reward)) && isNew)
            RecordNewCosmetic(cosmetic!.Value);
    }

    private static (CosmeticType Type, string Id)? GetCosmetic(GlobalPlayerReward.RewardType type, int value,
        string id) => type switch
    {
        GlobalPlayerReward.RewardType.Livery => (CosmeticType.livery, $"{value}"),
        GlobalPlayerReward.RewardType.Banner => (CosmeticType.banner, id),
        GlobalPlayerReward.RewardType.Motto => (CosmeticType.motto, id),
        GlobalPlayerReward.RewardType.Logo => (CosmeticType.logo, id),
        GlobalPlayerReward.RewardType.LogoBackground => (CosmeticType.logobackground, id),
        _ => null,
    };

    /// <summary>Whether the player would get this prize. Otherwise, the backend gives him tokens instead.</summary>
    public static bool IsUseful(GlobalPlayerReward prize)
    {
        if (!prize.HasRoomFor(Game.instance.financeManager.instantResearchTokens,
            Game.instance.titleDataManager.balanceDataTable.maxInstantResearchTokens))
            return false;
        return GetCosmetic(prize.rewardType, prize.rewardValue, prize.rewardItemID) is not var (type, id)
            || !UserData.IsCosmeticOwned(type, id);
    }

    private void Add(PlayerRewardResult result)
    {
        var finances = Game.instance.financeManager;
        var previousBalances =
            Array.ConvertAll(Enum.GetValues<CurrencyType>()[..(int)CurrencyType.Count], finances.Get);
        finances.ParsePlayerRewardResult(result);
        for (var type = 0; type < _gainedCurrencies.Length; type++)
            _gainedCurrencies[type] += finances.Get((CurrencyType)type) - previousBalances[type];
        Game.instance.inventoryManager.AddInventoryItems(result.Items);
        Cards.AddRange(result.Items);
        foreach (var item in result.CosmeticItems)
            if (Enum.TryParse<CosmeticType>(item.ItemType, true, out var type))
                Add(type, item.ItemID);
    }

    private void Add(CosmeticType type, string id)
    {
        if (id.Length == 0 || UserData.IsCosmeticOwned(type, id)) return;
        if (type == CosmeticType.livery)
            UserData.vehicleOwnership.liveries.Add(int.Parse(id));
        else
            UserData.LocalAddCosmeticOwned(type, id);
        RecordNewCosmetic((type, id));
    }

    private void RecordNewCosmetic((CosmeticType Type, string Id) cosmetic)
    {
        Cosmetics.Add(cosmetic);
        Game.instance.player.cosmetics.QueueAddItem(cosmetic.Type, cosmetic.Id);
    }

    /// <summary>Adds a car with its default livery.</summary>
    private void Add(int vehicle)
    {
        if (UserData.vehicleOwnership.IsVehicleOwned(vehicle)) return;
        UserData.vehicleOwnership.vehicles.Add(vehicle);
        if (CarRenderManager.instance.GetVehicle(vehicle) is { } car
            && !UserData.vehicleOwnership.IsLiveryOwned(car.defaultLiveryID))
            UserData.vehicleOwnership.liveries.Add(car.defaultLiveryID);
        GainedVehicleIDs.Add(vehicle);
    }
}
