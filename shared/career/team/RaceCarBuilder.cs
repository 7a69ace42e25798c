namespace Career;

/// <summary>Creates the race cars of a player's team from his cards and parts.</summary>
public static class RaceCarBuilder
{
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

    public static RaceCar Car(int index, CareerDriver driver, StrategyBalanceData strategy,
        EngineBalanceData engine, EngineCardState engineCard, PartsData parts,
        float pitTime, DateTime now, IEnumerable<TemporaryTrait>? driverTraitsInAllTeams = null)
    {
        var fittedParts = parts.CarParts.GetParts(index);
        return new()
        {
            Driver = driver.Data,
            DriverStatIncreases = driver.State.Stats,
            DriverTraitIds = driver.GetActiveTraitIds(now, driverTraitsInAllTeams),
            StrategyCardTraitId = strategy.TraitID,
            StrategyCardID = strategy.ID,
            Engine = engine,
            TopSpeedLevel = engineCard.TopSpeedLevel,
            ReliabilityLevel = engineCard.ReliabilityLevel,
            FuelEfficiencyLevel = engineCard.FuelEfficiencyLevel,
            EngineTraitIds = GetActiveTraitIds(driver.Content, engine, engineCard),
            EngineModes = Modes(engine, engineCard, index),
            PartsPerformance = fittedParts.Sum(part => part.performance),
            PartsReliability = fittedParts.Sum(part => part.reliability),
            PitTime = pitTime,
        };
    }
}
