namespace Career;

/// <summary>Creates the race cars of a player's team from his cards and parts.</summary>
public static class RaceCarBuilder
{
    /// <summary>
    /// The IDs of a driver's active traits: the permanent one of his trait level, then the temporary ones.
    /// </summary>
    /// <param name="driverTraitsInAllTeams">
    /// Temporary traits that the calendar gives this driver in every player's team.
    /// </param>
    public static int[] GetActiveTraitIds(DriverBalanceData driver, DriverCardState card, DateTime now,
        IEnumerable<TemporaryTrait>? driverTraitsInAllTeams = null)
    {
        var traits = new List<int>();
        if (driver.TraitIds.Length > 0)
            traits.Add(driver.TraitIds[Math.Clamp(card.TraitLevel, 0, driver.TraitIds.Length - 1)]);
        foreach (var trait in card.TemporaryTraits.Concat(driverTraitsInAllTeams ?? []))
            if (trait.IsActive(now))
                traits.Add(trait.ID);
        return [.. traits];
    }

    /// <summary>
    /// The IDs of an engine's active traits. An upgrade switches a good trait on and a bad trait off.
    /// </summary>
    public static int[] GetActiveTraitIds(GameContent content, EngineBalanceData engine, EngineCardState card) =>
    [
        .. engine.Traits.Where((trait, index) =>
            card.UpgradedTraitIndices.Contains(index) != content.IsNegativeTrait(trait))
    ];

    /// <summary>The engine modes that a car can use: the player's choice for each slot.</summary>
    public static int[] Modes(EngineBalanceData engine, EngineCardState card, int car)
    {
        var chosenEngineModes = card.GetChosenModes(car);
        return
        [
            .. engine.EngineModes.Select((slot, i) => slot.Ids[
                i < chosenEngineModes.Count && chosenEngineModes[i] < slot.Ids.Length
                    ? chosenEngineModes[i]
                    : 0])
        ];
    }

    /// <summary>Puts the player's custom engine into a car, by copying its stats, modes and traits.</summary>
    public static void UseCustomEngine(RaceCar car, int index, CustomEngineData engine)
    {
        car.Engine = new()
        {
            ID = car.Engine.ID, IsCustom = true, TopSpeedBase = engine.Perf, ReliabilityBase = engine.Rel,
            FuelEfficiencyBase = engine.FE
        };
        car.EngineModes = [.. CustomEngineRules.GetCarEngineModes(engine, index)];
        car.EngineTraitIds = [.. engine.TraitsActive.OfType<int>()];
    }

    public static RaceCar Car(GameContent content, int index, DriverBalanceData driver, DriverCardState driverCard,
        StrategyBalanceData strategy, EngineBalanceData engine, EngineCardState engineCard, PartsData parts,
        float pitTime, DateTime now, IEnumerable<TemporaryTrait>? driverTraitsInAllTeams = null)
    {
        var fittedParts = parts.CarParts.GetParts(index);
        return new()
        {
            Driver = driver,
            DriverStatIncreases = driverCard.Stats,
            DriverTraitIds = GetActiveTraitIds(driver, driverCard, now, driverTraitsInAllTeams),
            StrategyCardTraitId = strategy.TraitID,
            StrategyCardID = strategy.ID,
            Engine = engine,
            TopSpeedLevel = engineCard.TopSpeedLevel,
            ReliabilityLevel = engineCard.ReliabilityLevel,
            FuelEfficiencyLevel = engineCard.FuelEfficiencyLevel,
            EngineTraitIds = GetActiveTraitIds(content, engine, engineCard),
            EngineModes = Modes(engine, engineCard, index),
            PartsPerformance = fittedParts.Sum(part => part.performance),
            PartsReliability = fittedParts.Sum(part => part.reliability),
            PitTime = pitTime,
        };
    }
}
