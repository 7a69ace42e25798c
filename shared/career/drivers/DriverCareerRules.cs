namespace Career;

/// <summary>What a driver values most in a contract offer.</summary>
public enum ContractPriority { Pay, Staff, ShortContract }

/// <summary>
/// The rules for drivers that don't depend on the state of a card: how they rate
/// a contract offer, and what levels there are. The others are in <see cref="CareerDriver"/>.
/// </summary>
public static class DriverCareerRules
{
    /// <summary>
    /// How much pay, staff, a short contract and the quality of the car
    /// count in an offer. One row for each <see cref="ContractPriority"/>.
    /// </summary>
    private static readonly (int Pay, int Staff, int Freedom, int Car)[] OfferWeightsByContractPriority =
    [
        (45, 20, 25, 10), (30, 35, 25, 10),
        (30, 15, 45, 10)
    ];

    public static ContractPriority GetMostValuedContractTerm(string driver) =>
        (ContractPriority)(int.Parse(driver.AsSpan(2)) % OfferWeightsByContractPriority.Length);

    /// <summary>
    /// A driver's rating of a contract offer, 0 to 100. He signs if it reaches the minimum that he demands.
    /// </summary>
    public static int RateOffer(string driver, OfferTerms terms)
    {
        var weights = OfferWeightsByContractPriority[(int)GetMostValuedContractTerm(driver)];
        return (int)Math.Round(
            weights.Pay * terms.Cost / 4.0 + weights.Staff * terms.Staff / 3.0
            + weights.Freedom * (1 - terms.Length / 4.0) + weights.Car * terms.CarQuality / 2.0,
            MidpointRounding.ToEven);
    }

    /// <summary>
    /// The part of an offer that the player should improve by one step to please
    /// the driver most. Parts that are already at their best don't count.
    /// </summary>
    public static ContractPriority GetMostWantedOfferImprovement(string driver, OfferTerms terms)
    {
        var weights = OfferWeightsByContractPriority[(int)GetMostValuedContractTerm(driver)];
        (ContractPriority Wish, double Worth)[] steps =
        [
            (ContractPriority.Pay, terms.Cost < 4 ? weights.Pay / 4.0 : 0),
            (ContractPriority.Staff, terms.Staff < 3 ? weights.Staff / 3.0 : 0),
            (ContractPriority.ShortContract, terms.Length > 0 ? weights.Freedom / 4.0 : 0),
        ];
        return steps.MaxBy(static step => step.Worth).Wish;
    }

    /// <summary>The chance, in per cent, that the driver's trait improves when he reaches a level.</summary>
    /// <param name="traitLevel">The current level of the trait, from 0.</param>
    public static int GetTraitUpgradeChance(GameContent content, int traitLevel, int level, FrontendBonuses bonuses)
    {
        var chances =
            content.RemoteConfigIntLists[traitLevel == 0 ? "TraitLevel1UpgadeChance" : "TraitLevel2UpgadeChance"];
        return chances[Math.Min(level, chances.Length - 1)] + bonuses.GetTraitUpgradeBonus();
    }

    /// <summary>
    /// The highest level that the driver can reach. Each level brings points to improve
    /// his skills, so there are no further levels once all his skills are at their maximum.
    /// </summary>
    public static int GetHighestLevel(GameContent content, DriverBalanceData driver) => Math.Min(
        content.BalancingValues.DriverLevelCostAndXP[0].XP.Length,
        driver.Stats.Sum(static stat => DriverBalanceData.MAX_DRIVER_STAT_VALUE - stat)
        / content.RemoteConfigInts["UpgradePointsPerLevel"]);

    /// <summary>
    /// How many tokens a player gets for his drivers who are removed from the game. They are worth the money for
    /// all their levels, and the experience boosts that would give them the experience for these levels.
    /// </summary>
    public static int GetCompensationForRemovedDrivers(GameContent content,
        IEnumerable<(string ID, int Level)> removedDrivers, FrontendBonuses bonuses)
    {
        int money = 0, experienceBoostCount = 0;
        foreach (var (id, reachedLevel) in removedDrivers)
        {
            if (content.Driver(id)?.GetOverallStat() is not { } overall) continue;
            var experience = 0;
            for (var level = 0; level < reachedLevel; level++)
            {
                var row = content.BalancingValues.GetLevelCostsForOverallRating(overall + level)!;
                if (experience < row.XP[level])
                {
                    experienceBoostCount++;
                    experience += row.XPBoost;
                }
                experience -= row.XP[level];
                money += bonuses.ModifyDriverUpgradeCost(row.Price[level]);
            }
        }
        return (int)MathF.Floor(money / (float)content.RemoteConfigInts["CashToTokens"]
            + experienceBoostCount * content.RemoteConfigInts["DriverXPPurchaseTokensCost"]);
    }
}
