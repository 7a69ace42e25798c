namespace Career;

/// <summary>
/// A driver with the state of his card in one career, and the rules that depend on both: his rating, costs and levels.
/// </summary>
public readonly record struct CareerDriver(GameContent Content, string ID, DriverCardState State)
{
    public DriverBalanceData Data => Content.Driver(ID)!;

    /// <summary>
    /// The driver's contract terms, by his overall rating. Ratings beyond the table use its nearest row.
    /// </summary>
    public ContractBalanceData ContractTerms
    {
        get
        {
            var rows = Content.BalancingValues.ContractBalanceData;
            return rows[Math.Clamp(OverallRating - TitleBalanceDataAsset.MIN_BALANCE_LOOKUP_OVR, 0, rows.Length - 1)];
        }
    }

    /// <summary>The driver's overall rating: the mean of his six skills, with upgrades but without traits.</summary>
    public int OverallRating =>
        (int)MathF.Floor(Data.Stats.Zip(State.Stats, (stat, delta) => stat + delta).Sum() / 6f);

    // ---- costs ----

    public int GetSigningCost(int cost, DateTime now) => ApplyDiscount(cost,
        GetNonStackingTraitBonus("CONTRACT_COST_PCT", State.TemporaryTraits.Where(trait => trait.IsActive(now))));

    /// <summary>
    /// What it costs to renew the driver's contract. A trait can lower the price. This includes expired
    /// temporary traits, because they are only removed from the driver's card after the next race.
    /// </summary>
    public int RenewalCost =>
        ApplyDiscount(State.Contract?.Cost ?? 0, GetNonStackingTraitBonus("CONTRACTCOST", State.TemporaryTraits));

    private static int ApplyDiscount(int cost, int percent) =>
        (int)Math.Round(cost * (1 - percent / 100.0), MidpointRounding.ToEven);

    // ---- traits ----

    /// <summary>
    /// How much of a bonus the driver gets from his traits; 0 if none of them gives this bonus. Only one trait
    /// counts: his permanent trait if it gives the bonus, otherwise the first temporary trait that does.
    /// </summary>
    private int GetNonStackingTraitBonus(string bonus, IEnumerable<TemporaryTrait> temporaryTraits)
    {
        var permanentTraitID = Data.TraitIds[State.TraitLevel];
        foreach (var id in temporaryTraits.Select(trait => trait.ID).Prepend(permanentTraitID))
            if (Content.StatsTraitsById.TryGetValue(id, out var trait) && trait.B.TryGetValue(bonus, out var value)
                && value != 0)
                return value;
        return 0;
    }

    /// <summary>
    /// The IDs of the driver's active traits: the permanent one of his trait level, then the temporary ones.
    /// </summary>
    /// <param name="driverTraitsInAllTeams">
    /// Temporary traits that the calendar gives this driver in every player's team.
    /// </param>
    public int[] GetActiveTraitIds(DateTime now, IEnumerable<TemporaryTrait>? driverTraitsInAllTeams = null)
    {
        var traits = new List<int>();
        var permanentTraitIds = Data.TraitIds;
        if (permanentTraitIds.Length > 0)
            traits.Add(permanentTraitIds[Math.Clamp(State.TraitLevel, 0, permanentTraitIds.Length - 1)]);
        foreach (var trait in State.TemporaryTraits.Concat(driverTraitsInAllTeams ?? []))
            if (trait.IsActive(now))
                traits.Add(trait.ID);
        return [.. traits];
    }

    // ---- levels ----

    /// <summary>
    /// How much experience a boost gives the driver. It depends on the rating that
    /// he will have after taking all levels for which he already has the experience.
    /// </summary>
    public int ExperienceBoost => Content.BalancingValues
        .GetLevelCostsForOverallRating(OverallRating + GetReachableLevelCount())!.XPBoost;

    public int HighestLevel => DriverCareerRules.GetHighestLevel(Content, Data);

    /// <summary>
    /// Whether the driver can still use more experience. If not, he already has enough for his last level.
    /// </summary>
    public bool IsMoreExperienceUseful => State.Level + GetReachableLevelCount() < HighestLevel;

    /// <summary>
    /// How many more levels the driver could reach with his current experience plus <paramref name="extraExperience"/>.
    /// </summary>
    public int GetReachableLevelCount(int extraExperience = 0)
    {
        var overall = OverallRating;
        var highestLevel = HighestLevel;
        var reachableLevelCount = 0;
        var remainingExperience = State.XP + extraExperience;
        while (State.Level + reachableLevelCount < highestLevel
            && Content.BalancingValues.GetLevelCostsForOverallRating(overall + reachableLevelCount) is { } row
            && remainingExperience >= row.XP[State.Level + reachableLevelCount])
            remainingExperience -= row.XP[State.Level + reachableLevelCount++];
        return reachableLevelCount;
    }
}
