namespace Career;

/// <summary>What a driver values most in a contract offer.</summary>
public enum ContractPriority { Pay, Staff, ShortContract }

/// <summary>The rules for drivers: contract terms, how they rate an offer, experience and levels.</summary>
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

    /// <summary>Whether the driver races for the team: his contract has races left.</summary>
    public static bool IsUnderContract(DriverCardState card) => card.ContractRaceCount > 0;

    /// <summary>
    /// The contract terms for a driver, by his overall rating. Ratings beyond the table use its nearest row.
    /// </summary>
    public static ContractBalanceData GetContractTerms(GameContent content, string driver, DriverCardState card)
    {
        var rows = content.BalancingValues.ContractBalanceData;
        return rows[
            Math.Clamp(GetOverallRating(content, driver, card) - TitleBalanceDataAsset.MIN_BALANCE_LOOKUP_OVR, 0,
                rows.Length - 1)];
    }

    public static int GetSigningCost(GameContent content, string driver, DriverCardState card, int cost,
        DateTime now) =>
        ApplyDiscount(cost,
            GetNonStackingTraitBonus(content, driver, card, "CONTRACT_COST_PCT",
                card.TemporaryTraits.Where(trait => trait.IsActive(now))));

    /// <summary>
    /// What it costs to renew the driver's contract. A trait can lower the price. This includes expired
    /// temporary traits, because they are only removed from the driver's card after the next race.
    /// </summary>
    public static int GetRenewalCost(GameContent content, string driver, DriverCardState card) =>
        ApplyDiscount(card.Contract?.Cost ?? 0,
            GetNonStackingTraitBonus(content, driver, card, "CONTRACTCOST", card.TemporaryTraits));

    private static int ApplyDiscount(int cost, int percent) =>
        (int)Math.Round(cost * (1 - percent / 100.0), MidpointRounding.ToEven);

    /// <summary>
    /// How much of a bonus the driver gets from his traits; 0 if none of them gives this bonus. Only one trait
    /// counts: his permanent trait if it gives the bonus, otherwise the first temporary trait that does.
    /// </summary>
    private static int GetNonStackingTraitBonus(GameContent content, string driver, DriverCardState card, string bonus,
        IEnumerable<TemporaryTrait> temporaryTraits)
    {
        var permanentTraitID = content.Driver(driver)!.TraitIds[card.TraitLevel];
        foreach (var id in temporaryTraits.Select(trait => trait.ID).Prepend(permanentTraitID))
            if (content.StatsTraitsById.TryGetValue(id, out var trait) && trait.B.TryGetValue(bonus, out var value)
                && value != 0)
                return value;
        return 0;
    }

    /// <summary>The driver's overall rating: the mean of his six skills, with upgrades but without traits.</summary>
    public static int GetOverallRating(GameContent content, string driver, DriverCardState card) =>
        (int)MathF.Floor(content.Driver(driver)!.Stats.Zip(card.Stats, (stat, delta) => stat + delta).Sum() / 6f);

    /// <summary>The chance, in per cent, that the driver's trait improves when he reaches a level.</summary>
    /// <param name="traitLevel">The current level of the trait, from 0.</param>
    public static int GetTraitUpgradeChance(GameContent content, int traitLevel, int level, FrontendBonuses bonuses)
    {
        var chances =
            content.RemoteConfigIntLists[traitLevel == 0 ? "TraitLevel1UpgadeChance" : "TraitLevel2UpgadeChance"];
        return chances[Math.Min(level, chances.Length - 1)] + bonuses.GetTraitUpgradeBonus();
    }

    /// <summary>
    /// How much experience a boost gives the driver. It depends on the rating that
    /// he will have after taking all levels for which he already has the experience.
    /// </summary>
    public static int GetExperienceBoost(GameContent content, string driver, DriverCardState card) =>
        content.BalancingValues.GetLevelCostsForOverallRating(GetOverallRating(content, driver, card)
            + GetReachableLevelCount(content, driver, card))!.XPBoost;

    /// <summary>
    /// The highest level that the driver can reach. Each level brings points to improve
    /// his skills, so there are no further levels once all his skills are at their maximum.
    /// </summary>
    public static int GetHighestLevel(GameContent content, DriverBalanceData driver) => Math.Min(
        content.BalancingValues.DriverLevelCostAndXP[0].XP.Length,
        driver.Stats.Sum(static stat => DriverBalanceData.MAX_DRIVER_STAT_VALUE - stat)
        / content.RemoteConfigInts["UpgradePointsPerLevel"]);

    /// <summary>
    /// Whether the driver can still use more experience. If not, he already has enough for his last level.
    /// </summary>
    public static bool IsMoreExperienceUseful(GameContent content, string driver, DriverCardState card) =>
        card.Level + GetReachableLevelCount(content, driver, card) < GetHighestLevel(content, content.Driver(driver)!);

    /// <summary>
    /// How many more levels the driver could reach with his current experience plus <paramref name="extraExperience"/>.
    /// </summary>
    public static int GetReachableLevelCount(GameContent content, string driver, DriverCardState card,
        int extraExperience = 0)
    {
        var overall = GetOverallRating(content, driver, card);
        var highestLevel = GetHighestLevel(content, content.Driver(driver)!);
        var reachableLevelCount = 0;
        var remainingExperience = card.XP + extraExperience;
        while (card.Level + reachableLevelCount < highestLevel
            && content.BalancingValues.GetLevelCostsForOverallRating(overall + reachableLevelCount) is { } row
            && remainingExperience >= row.XP[card.Level + reachableLevelCount])
            remainingExperience -= row.XP[card.Level + reachableLevelCount++];
        return reachableLevelCount;
    }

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
