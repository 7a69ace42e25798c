using Career;

namespace Backend;

/// <summary>The drivers, strategies and engines that are assigned to the player's two cars.</summary>
public static class CarAssignments
{
    public static bool IsUsingBannedStrategy(ServerFunctionCall call)
    {
        var bannedStrategies = call.GetBannedStrategies(call.CareerProgress.Series);
        return call.CurrentTeam.Strategies.Any(card => bannedStrategies.Contains(card.ItemId));
    }

    public static bool IsCardAssignedToCar(TeamSerialized deck, string id) =>
        deck.Drivers.Concat(deck.Strategies).Concat(deck.Engines).Any(card => card.ItemId == id);

    public static void Store(ServerFunctionCall call, List<string> drivers, List<string> strategies,
        List<string> engines)
    {
        var deck = new TeamSerialized();
        for (var car = 0; car < 2; car++)
        {
            var driver = call.Driver(drivers[car]).State;
            var engine = call.Engine(engines[car]).State;
            var engineData = call.Content.Engine(engines[car])!;
            // The team contains the IDs of the modes if the player has built the engine
            // himself. For other engines, it contains the index that is chosen in each slot.
            var engineModes = engineData.IsCustom
                ? CustomEngineRules.GetCarEngineModes(CustomBuiltEngines.GetCurrentEngine(call).Data, car)
                : engineData.EngineModes.Select((_, slot) => engine.GetChosenModes(car).ElementAtOrDefault(slot));
            deck.Drivers[car] = new() { ItemId = drivers[car], Level = driver.Level, Upgrades = [.. driver.Stats] };
            deck.Strategies[car] = new() { ItemId = strategies[car] };
            deck.Engines[car] = new()
            {
                ItemId = engines[car],
                Upgrades = [engine.TopSpeedLevel, engine.ReliabilityLevel, engine.FuelEfficiencyLevel],
                EngineTraitSlots = [.. engine.UpgradedTraitIndices],
                EngineModeChoices = [.. engineModes],
            };
        }
        call.Player.Set(PlayerDataKeys.DECK_NAME, deck);
    }

    /// <summary>
    /// Updates the player's stored team after his cards have changed. It contains the
    /// drivers, strategies and engines of his two cars, and other players can see it.
    /// </summary>
    public static void CopyCardUpgradesToTeam(ServerFunctionCall call)
    {
        var deck = call.CurrentTeam;
        Store(call, Ids(deck.Drivers), Ids(deck.Strategies), Ids(deck.Engines));

        static List<string> Ids(ItemSerialized[] cards) => [.. cards.Select(card => card.ItemId)];
    }
}
