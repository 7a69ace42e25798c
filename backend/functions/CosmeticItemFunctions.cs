/*
 * Sets up, selects, sells and awards the team's cosmetics, working on the player's ownership
 * lists, selection and achievement levels. Setup fills in missing lists from the starter items.
 * Selecting and buying then check ownership through call.GetCosmetics, while collecting compares
 * career statistics with reward thresholds and raises the achievement levels.
 */
using Career;

namespace Backend;

/// <summary>The server functions for the team's cosmetics: logos, banners and mottos.</summary>
public sealed class CosmeticItemFunctions(ServerFunctionCall call) : ICosmeticItemFunctions
{
    /// <summary>
    /// Writes just the keys that are missing, so a repeated call leaves owned items and the current
    /// selection alone.
    /// </summary>
    public Dictionary<string, List<string>> Cosmetics_SetupDefaultCosmetics()
    {
        foreach (var (type, key) in PlayerRewards.CosmeticStorageKeys)
            if (!call.Player.Has(key))
                call.Player.Set(key, [.. StarterCosmetics.All[type]]);
        if (!call.Player.Has(PlayerDataKeys.COSMETICS_SELECTION))
            call.Player.Set(PlayerDataKeys.COSMETICS_SELECTION, StarterCosmetics.InitialSelection);
        return PlayerRewards.CosmeticStorageKeys.ToDictionary(entry => entry.Key.Name,
            entry => call.GetCosmetics(entry.Type));
    }

    public void Cosmetics_SelectMultipleCosmetic(RequestSelectMultipleCosmetic request)
    {
        // Zip stops at the shorter array, so without this check surplus entries would be dropped
        // silently.
        if (request.cosmeticID.Length != request.cosmeticType.Length)
            throw new RefusedException("Each item needs its type.");
        var selection = call.Player.Cosmetics;
        foreach (var (type, id) in request.cosmeticType.Zip(request.cosmeticID))
        {
            // Liveries and card backs can't be chosen with this function.
            if ((CosmeticType)type is not (CosmeticType.logo or CosmeticType.logobackground or CosmeticType.banner
                or CosmeticType.motto))
                continue;
            if (!call.GetCosmetics((CosmeticType)type).Contains(id))
                throw new RefusedException("You don't own this item yet.");
            // The key is the name of the enum member, so renaming a member would change where its
            // selection is stored.
            selection[((CosmeticType)type).ToString()] = id;
        }
    }

    public PlayfabPurchaseCosmeticResult Cosmetics_PurchaseCosmetic(RequestPurchaseCosmetic request)
    {
        var type = (CosmeticType)request.cosmeticType;
        var name = type switch
        {
            CosmeticType.logo => "PlayerLogo",
            CosmeticType.motto => "Motto",
            _ => throw new RefusedException("That isn't for sale.")
        };
        var offer = Tournaments.FindOfferInOpenShops(call,
            entry => entry.type == name && $"{entry.cosmeticID}" == request.cosmeticID);
        // An item that is already owned is not charged again, so a request that arrives twice
        // costs the price once.
        if (!call.GetCosmetics(type).Contains(request.cosmeticID))
        {
            call.Player.Pay(CurrencyType.TournamentTokens, offer.cosmeticCost);
            call.GiveCosmetic(type, request.cosmeticID);
        }
        return new()
            { TT = call.Player[CurrencyType.TournamentTokens], ID = request.cosmeticID, CT = request.cosmeticType };
    }

    public AcheivementRewardResponse CosmeticRewards_CollectAllAchievements()
    {
        var levels = call.Player.Get(PlayerDataKeys.COSMETIC_REWARDS);
        var rewards = new List<StatReward>();
        foreach (var achievement in call.Content.Achievements.StatAchievementsRewards)
        {
            var achievementLevel = Array.Find(levels.achievements, entry => entry.stat == achievement.statType)!;
            // The level is both the count of rewards collected and the index of the next one. With
            // thresholds 10, 50 and 100, a statistic of 60 and level 0, the loop grants two
            // rewards and stops at level 2, because 60 is below 100.
            while (achievementLevel.level < achievement.levelRewards.Length
                && GetStatisticValue(achievement.statType) >= achievement.levelRewards[achievementLevel.level].amount)
            {
                var reward = achievement.levelRewards[achievementLevel.level++];
                // A reward is listed in the reply if this returns 0. Otherwise it shows up just in
                // the token balance sent below.
                if (call.GiveCosmeticOrTokens((CosmeticType)reward.rewardType, $"{reward.cosmeticID}") == 0)
                    rewards.Add(reward);
            }
        }
        return new() { levels = levels, rewards = [.. rewards], PT = call.Player.Tokens };
    }

    /// <summary>
    /// Statistics are stored under the enum member's name, apart from the cases mapped here:
    /// PolePositions, for example, is stored with a space.
    /// </summary>
    private int GetStatisticValue(CareerStat stat) => call.Player.Statistics[stat switch
    {
        CareerStat.PolePositions => "Pole Positions",
        CareerStat.MoneySpent => PlayerStatistics.MoneySpent,
        _ => stat.ToString(),
    }];
}
