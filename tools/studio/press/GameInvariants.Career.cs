using System.Text.Json.Nodes;
using Backend;
using Career;

/// <summary>This part of the invariants checks that game and backend store the same career.</summary>
public static partial class GameInvariants
{
    private static string? FindCareerMismatchWithBackend(InvariantChecker checker)
    {
        // Skips pages on which the game may differ from the backend for a while. The
        // game adds a race's rewards only when the player has seen them, and on the
        // pages on which he chooses parts, it sends his choice only when he confirms it.
        if (!Game.IsActive() || !Game.instance.stateManager.IsInState(EGameState.Frontend)
            || PostRaceRewards.GetPostRaceRewards() != null
            || UIManager.instance.currentScreen is PostRaceRewardsScreen or PostRaceMaterialsScreen or FixPartsScreen
                or FitPartsScreen)
            return null;
        // Skips the comparison while calls are still under way, because game and backend may then differ.
        if (Services.Current.BackendCallTracker is not { Open: 0, mRequestQueue.Count: 0 }) return null;
        return ReadBackend(account => GetGameAndBackendValues(account)
            .Select(record => FindDifference(record.Name, record.Own, record.Kept))
            .FirstOrDefault(difference => difference != null));
    }

    /// <summary>
    /// Finds an amount of money in the navigation bars that differs from what the player has. Doesn't check while a
    /// dialog is open, because the bars may not yet include an amount that the dialog is about to pay out.
    /// </summary>
    private static string? FindWrongMoneyInNavigationBars(InvariantChecker checker) =>
        !IsBetweenRaces || Dialogs.Count > 0
            ? null
            : UIManager.instance.navigationBars.Node.GetAllBelow<UINavBarFinanceWidget>(shouldIncludeInactive: false)
                .Select(one => (one.currencyType, Shown: DisplayedBalance.OfCurrency(one.currencyType).ShownAmount,
                    Held: Game.instance.financeManager.Get(one.currencyType)))
                .Where(one => one.Shown != one.Held)
                .Select(one =>
                    $"{one.currencyType} is {one.Shown} on {UIManager.instance.currentScreenName}, {one.Held} in the wallet")
                .FirstOrDefault();

    private static IEnumerable<(string Name, object? Own, object? Kept)> GetGameAndBackendValues(
        ServerFunctionCall call)
    {
        var (game, deck) = (Game.instance, call.CurrentTeam);
        var userData = game.userDataManager;
        var team = game.player.team;
        for (var type = CurrencyType.Money; type < CurrencyType.Count; type++)
            yield return ($"{type}", game.financeManager.Get(type), call.Player[type]);
        yield return ("Factory", game.headquarters.data, call.Headquarters);
        yield return ("Parts", game.partsManager.partsData, call.Parts);
        // Compares only the current sponsor, not the sponsors' offers,
        // because the game loads the offers only when it needs them.
        var sponsor = userData.sponsorData;
        var storedSponsor = call.Sponsor;
        yield return ("Sponsor", new { sponsor.sponsorID, sponsor.endTime },
            new { storedSponsor.sponsorID, storedSponsor.endTime });
        yield return ("Materials", userData.GetDevelopmentItems(), call.Materials.DevItems);
        yield return ("Garage", userData.vehicleOwnership, call.Garage);
        yield return ("Place", game.player.playerChampionshipData.data, call.CareerProgress);
        yield return ("Drivers", new[] { team.driver1?.itemId, team.driver2?.itemId },
            deck.Drivers.Select(cardSlot => cardSlot.ItemId).ToArray());
        yield return ("Strategies", new[] { team.GetCar(0).strategy?.itemId, team.GetCar(1).strategy?.itemId },
            deck.Strategies.Select(cardSlot => cardSlot.ItemId).ToArray());
        yield return ("Engines", new[] { team.GetCar(0).engine?.itemId, team.GetCar(1).engine?.itemId },
            deck.Engines.Select(cardSlot => cardSlot.ItemId).ToArray());
        foreach (var driver in game.inventoryManager.Drivers)
            yield return (driver.itemId, driver.state, call.Player.Driver(driver.itemId)?.State);
        foreach (var engine in game.inventoryManager.Engines)
            yield return (engine.itemId, SelectLevels(engine.state),
                call.Player.Engine(engine.itemId) is { } storedCard ? SelectLevels(storedCard.State) : null);
        yield return ("Looks", userData.playerSelectedCosmetics, ReadPublicData("CosmeticSelection"));
        yield return ("Own engine", userData.customEngine, ReadPublicData("CustomEngine"));
        yield return ("Engine upgrade", userData.engineUpgradeInProgress, ReadPublicData("EngineUpgrade"));
        // Compares the season pass only if game and backend have the same one. The backend may still
        // have last season's, because it only starts a new pass when a call needs it.
        if (game.seasonPassManager.playerData is { } seasonPass
            && ReadPublicData("SeasonPassData") is { } storedSeasonPass
            && (int?)storedSeasonPass["seasonPassID"] == seasonPass.seasonPassID)
            yield return ("Season pass", seasonPass, storedSeasonPass);

        // Leaves out the unlocked engine modes, because the game doesn't keep them in the engine's state.
        static object SelectLevels(EngineCardState engine) => new
            { engine.TopSpeedLevel, engine.ReliabilityLevel, engine.FuelEfficiencyLevel, engine.UpgradedTraitIndices };

        JsonNode? ReadPublicData(string key) =>
            call.Player.GetPublicData().TryGetValue(key, out var text) ? JsonNode.Parse(text) : null;
    }

    private static string? FindDifference(string name, object? own, object? storedValue)
    {
        // Compares the whole texts first, because this is quick, and they are usually equal.
        var (game, backend) = (Text(own), Text(storedValue));
        if (game == backend) return null;
        var gameFields = FlattenJson(game);
        var backendFields = FlattenJson(backend);
        // Leaves out when a reward was claimed, because the game notes the time of the reply, which nothing uses.
        foreach (var key in gameFields.Keys.Union(backendFields.Keys).Where(key => !key.EndsWith(".timeUTCMS")))
            if (gameFields.GetValueOrDefault(key, "nothing") is var gameValue
                && backendFields.GetValueOrDefault(key, "nothing") is var backendValue && gameValue != backendValue)
                return $"{name}{key} is {gameValue} in the game, {backendValue} in the backend";
        return null;

        static string Text(object? value) => value is JsonNode node ? node.ToJsonString() : Json.Write(value);
    }

    /// <summary>
    /// All values in a JSON text, by their path. Leaves out empty values,
    /// because an empty field means the same as a missing one.
    /// </summary>
    private static Dictionary<string, string> FlattenJson(string text)
    {
        var valuesByPath = new Dictionary<string, string>();
        Add(JsonNode.Parse(text), "");
        return valuesByPath;

        void Add(JsonNode? node, string path)
        {
            if (node is JsonObject fields)
                foreach (var (field, child) in fields)
                    Add(child, $"{path}.{field}");
            else if (node is JsonArray list)
                for (var i = 0; i < list.Count; i++)
                    Add(list[i], $"{path}[{i}]");
            else if (node?.ToJsonString() is { } value and not ("0" or "false" or "\"\"")) valuesByPath[path] = value;
        }
    }
}
