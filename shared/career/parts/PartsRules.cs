namespace Career;

public static class PartsRules
{
    /// <summary>The parts of a new team: level 0 on both cars, and nothing built in the departments.</summary>
    public static PartsData CreateBasicParts(GameContent content)
    {
        return new()
        {
            Version = content.RemoteConfigInts["PartsVersion"],
            CarParts = new() { Car1 = Set(), Car2 = Set() },
            PartBuilder = [.. AllPartTypes.Select(type => new PartManagerBuilderData { Part = type })],
            Building = [null, null, null],
        };

        List<Part> Set() => [.. AllPartTypes.Select(type => CreatePart(content, type, 0, null))];
    }

    private static readonly PartType[] AllPartTypes = [PartType.Brakes, PartType.Gearbox, PartType.Suspension];

    /// <summary>Whether the department for this type of part is open in this series.</summary>
    public static bool IsOpen(GameContent content, PartType type, int series) =>
        series >= content.RemoteConfigIntLists["PartDevUnlock"][(int)type];

    /// <summary>Creates a new part of this type and level.</summary>
    public static Part CreatePart(GameContent content, PartType type, int level, FrontendBonuses? bonuses)
    {
        var row = content.Parts.GetPartBalanceData(type, level)!;
        var performance = row.Perf + (bonuses?.GetPerformanceBonus(type) ?? 0);
        return new()
        {
            partType = type, level = level, performance = performance, maxPerformance = performance,
            reliability = row.Rel
        };
    }

    /// <summary>
    /// The factor by which a part's reliability and performance are multiplied when
    /// the part wears. It depends on the part's type and on the player's bonuses.
    /// </summary>
    public static float GetWearFactor(GameContent content, PartType type, FrontendBonuses bonuses) => Math.Min(1,
        content.RemoteConfigFloatLists["WornPartMultiplier"][(int)type]
        + (bonuses.GetBonus(FrontendBonuses.Type.Worn_Damage) + bonuses.GetDurabilityBonus(type)) / 100f);

    /// <summary>The price of the materials that the player lacks, in tokens.</summary>
    public static int GetMissingMaterialsPrice(GameContent content, int[] price, int[] ownedMaterials)
    {
        var tokens = 0f;
        for (var type = 0; type < price.Length; type++)
            tokens += Math.Max(0, price[type] - ownedMaterials[type])
                * content.BalancingValues.DevelopmentItemBalance[type].tokenCost;
        return (int)MathF.Round(tokens, MidpointRounding.ToEven);
    }
}
