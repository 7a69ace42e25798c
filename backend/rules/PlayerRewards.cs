using Career;
using static Career.GlobalPlayerReward;

namespace Backend;

/// <summary>Gives players rewards: cosmetics, cards, currencies and materials.</summary>
public static class PlayerRewards
{
    public static readonly (CosmeticType Type, PlayerDataKey<List<string>> Key)[] CosmeticStorageKeys =
    [
        (CosmeticType.logo, PlayerDataKeys.COSMETIC_LOGO),
        (CosmeticType.logobackground, PlayerDataKeys.COSMETIC_LOGOBACKGROUND),
        (CosmeticType.banner, PlayerDataKeys.COSMETIC_BANNERS), (CosmeticType.motto, PlayerDataKeys.COSMETIC_MOTTOS),
    ];

    public static List<string> GetCosmetics(this ServerFunctionCall call, CosmeticType type) =>
        call.Player.Get(Array.Find(CosmeticStorageKeys, entry => entry.Type == type).Key
            ?? throw new RefusedException("This kind of item can't be collected."));

    /// <returns>Whether the player didn't have the item before.</returns>
    public static bool GiveCosmetic(this ServerFunctionCall call, CosmeticType type, string id)
    {
        if (type == CosmeticType.livery) return call.GiveLivery(int.Parse(id));
        var owned = call.GetCosmetics(type);
        if (owned.Contains(id)) return false;
        owned.Add(id);
        return true;
    }

    public static bool GiveLivery(this ServerFunctionCall call, int id)
    {
        if (call.Garage.IsLiveryOwned(id)) return false;
        call.Garage.liveries.Add(id);
        return true;
    }

    public static bool GiveVehicle(this ServerFunctionCall call, int id)
    {
        if (call.Garage.IsVehicleOwned(id)) return false;
        call.Garage.vehicles.Add(id);
        if (call.Content.Vehicle(id) is { } vehicle) call.GiveLivery(vehicle.defaultLiveryID);
        return true;
    }

    /// <summary>Gives the player a card at its initial level; null if he has it already.</summary>
    public static ItemInstance? GiveInventoryItem(this ServerFunctionCall call, string id)
    {
        if (call.Player.HasItem(id)) return null;
        var state = ItemTypeAndRarityCodes.GetInventoryItemType(id) switch
        {
            InventoryItemType.Driver => NewAccount.CreateDriverCardData(call.Content, id),
            InventoryItemType.Engine => new EngineCardState().ToItemCustomData(),
            _ => null,
        };
        return call.Player.Grant(id, id[..2], call.Now, state);
    }

    /// <summary>
    /// Gives the player every card that he has unlocked but doesn't own yet, for example after a promotion.
    /// </summary>
    public static List<ItemInstance> GiveUnlockedCards(this ServerFunctionCall call)
    {
        var cards = call.Content.Cards.Drivers.Cast<BalanceData>().Concat(call.Content.Cards.Strategies);
        return
        [
            .. cards.Where(card => call.CareerProgress.IsItemUnlocked(call.Content, card))
                .Select(card => call.GiveInventoryItem(card.ID)).OfType<ItemInstance>()
        ];
    }

    /// <summary>
    /// Gives the player a reward and returns what was added. Returns null if he already
    /// had it, because the game adds everything that is returned to its own data.
    /// </summary>
    public static GlobalPlayerResult? GiveReward(this ServerFunctionCall call, GlobalPlayerReward reward)
    {
        var (type, value) = (reward.rewardType, reward.rewardValue);
        switch (type)
        {
            case < RewardType.Material_Common1:
                var currency = (CurrencyType)type;
                if (currency == CurrencyType.InstantResearchTokens)
                    value = Math.Clamp(call.Number("MaxInstantResearchTokens") - call.Player[currency], 0, value);
                call.Player.Earn(currency, value);
                break;
            case >= RewardType.Material_Common1 and <= RewardType.Material_Legendary3:
                call.Materials.DevItems[type - RewardType.Material_Common1] += value;
                break;
            case RewardType.Livery:
                if (!call.GiveLivery(value)) return null;
                break;
            default:
                var kind = type switch
                {
                    RewardType.Banner => CosmeticType.banner,
                    RewardType.Motto => CosmeticType.motto,
                    RewardType.Logo => CosmeticType.logo,
                    _ => CosmeticType.logobackground,
                };
                if (!call.GiveCosmetic(kind, reward.rewardItemID)) return null;
                break;
        }
        return new()
        {
            rewardType = type, rewardValue = value, rewardItemID = reward.rewardItemID,
            rewardTotalValue = call.GetOwnedAmount(type)
        };
    }

    /// <summary>How much the player has of a currency or a material; 0 for rewards that have no amount.</summary>
    public static int GetOwnedAmount(this ServerFunctionCall call, RewardType type) => type switch
    {
        < RewardType.Material_Common1 => call.Player[(CurrencyType)type],
        >= RewardType.Material_Common1 and <= RewardType.Material_Legendary3 => call.Materials.DevItems[
            type - RewardType.Material_Common1],
        _ => 0,
    };

    public static List<GlobalPlayerResult> GiveReward(this ServerFunctionCall call,
        IEnumerable<GlobalPlayerReward> rewards) =>
        [.. rewards.Select(call.GiveReward).OfType<GlobalPlayerResult>()];

    // ---- prizes ----

    /// <summary>Gives the player a prize, or tokens if he has it already or has no room for all of it.</summary>
    public static GlobalPlayerResult GivePrize(this ServerFunctionCall call, GlobalPlayerReward prize)
    {
        var hasRoom = prize.HasRoomFor(call.Player[CurrencyType.InstantResearchTokens],
            call.Number("MaxInstantResearchTokens"));
        return (hasRoom ? call.GiveReward(prize) : null) ?? call.GiveReward(prize.CreateReplacement())!;
    }

    public static List<GlobalPlayerResult> GivePrize(this ServerFunctionCall call,
        IEnumerable<GlobalPlayerReward> prizes) => [.. prizes.Select(call.GivePrize)];

    /// <returns>The tokens that the player got instead; 0 if the cosmetic item is new to him.</returns>
    public static int GiveCosmeticOrTokens(this ServerFunctionCall call, CosmeticType type, string id)
    {
        var tokens = call.GiveCosmetic(type, id) ? 0 : GlobalPlayerReward.GetTokensInsteadOf(type);
        call.Player.Earn(CurrencyType.Tokens, tokens);
        return tokens;
    }

    /// <summary>
    /// Gives the player the prizes for his place on a leaderboard,
    /// and records in <paramref name="replyToFill"/> what he really received.
    /// </summary>
    public static void GivePrize(this ServerFunctionCall call, EndSeasonCosmeticRewards replyToFill, int money,
        int tokens, IEnumerable<(CosmeticType Type, string Id)> cosmetics)
    {
        call.Player.Earn(CurrencyType.Money, money);
        call.Player.Earn(CurrencyType.Tokens, tokens);
        var newCosmetics = new List<(CosmeticType Type, string Id)>();
        foreach (var cosmetic in cosmetics)
            if (call.GiveCosmeticOrTokens(cosmetic.Type, cosmetic.Id) is > 0 and var replacementTokens)
                tokens += replacementTokens;
            else
                newCosmetics.Add(cosmetic);
        replyToFill.Currencies = new() { MN = call.Player.Money, PT = call.Player.Tokens };
        replyToFill.CurrenciesDelta = new() { MN = money, PT = tokens };
        replyToFill.Mottos = GetNewIds(CosmeticType.motto);
        replyToFill.Logos = GetNewIds(CosmeticType.logo);
        replyToFill.LogoBackgrounds = GetNewIds(CosmeticType.logobackground);
        replyToFill.Banners = GetNewIds(CosmeticType.banner);
        replyToFill.Liveries = Array.ConvertAll(GetNewIds(CosmeticType.livery), int.Parse);

        string[] GetNewIds(CosmeticType type) =>
        [
            .. newCosmetics.Where(cosmetic => cosmetic.Type == type).Select(cosmetic => cosmetic.Id)
        ];
    }

    /// <summary>Charges the player materials. He pays for missing ones in tokens.</summary>
    /// <returns>Whether tokens were paid.</returns>
    public static bool ChargeMaterials(this ServerFunctionCall call, int[] price)
    {
        var owned = call.Materials.DevItems;
        var tokens = PartsRules.GetMissingMaterialsPrice(call.Content, price, owned);
        call.Player.Pay(CurrencyType.Tokens, tokens);
        for (var type = 0; type < price.Length; type++) owned[type] = Math.Max(0, owned[type] - price[type]);
        return tokens > 0;
    }

    /// <summary>
    /// Gives the player the cosmetics of all achievement levels that he has reached.
    /// An update may have added cosmetics to a level, and he can't reach that level a second time.
    /// </summary>
    public static void GiveAchievementCosmetics(this ServerFunctionCall call)
    {
        var levels = call.Player.Get(PlayerDataKeys.COSMETIC_REWARDS);
        foreach (var achievement in call.Content.Achievements.StatAchievementsRewards)
        foreach (var reward in achievement.levelRewards.Take(levels.GetLevelByStat(achievement.statType)))
            call.GiveCosmetic((CosmeticType)reward.rewardType, $"{reward.cosmeticID}");
    }
}
