using System.Text.Json.Nodes;
using Backend;
using Career;

/// <summary>Checks that game and backend store the same career.</summary>
public static partial class Invariants
{
    private static string? Differing(InvariantChecker checker)
    {
        // On these pages, game and backend may differ: a race counts when the player has seen its
        // rewards, a worn part is chosen before it is applied, and new parts are only previewed.
        if (!Game.IsActive() || !Game.instance.stateManager.IsInState(EGameState.Frontend) || UIManager.instance.currentScreen is PostRaceRewardsScreen or PostRaceMaterialsScreen or PartsDecayScreen or FitPartsScreen) return null;
        // While calls are still under way, game and backend may differ.
        if (Services.Current.BackendCalls is not { Open: 0, mRequestQueue.Count: 0 }) return null;
        return FromBackend(call => Records(call).Select(record => Difference(record.Name, record.Own, record.Kept)).FirstOrDefault(difference => difference != null));
    }

    /// <summary>
    /// Finds an amount in the navigation bars that differs from the wallet. Behind a
    /// dialog it may differ, because it waits for what is about to be paid out there.
    /// </summary>
    private static string? Miscounted(InvariantChecker checker) => !IsBetweenRaces || Dialogs.Count > 0 ? null
        : UIManager.instance.navigationBars.Node.Below<UINavBarFinanceWidget>(alsoInactive: false)
            .Select(one => (one.currencyType, Shown: WalletFigure.Of(one.currencyType).Shown, Held: Game.instance.financeManager.Get(one.currencyType))).Where(one => one.Shown != one.Held)
            .Select(one => $"{one.currencyType} is {one.Shown} on {UIManager.instance.currentScreenName}, {one.Held} in the wallet").FirstOrDefault();

    private static IEnumerable<(string Name, object? Own, object? Kept)> Records(ServerCall call)
    {
        var (game, deck) = (Game.instance, call.Deck);
        var (user, team) = (game.userDataManager, game.player.team);
        for (var type = CurrencyType.Money; type < CurrencyType.Count; type++) yield return ($"{type}", game.financeManager.Get(type), call.Player[type]);
        yield return ("Factory", game.headquarters.data, call.Headquarters);
        yield return ("Parts", game.partsManager.partsData, call.Parts);
        // Only the current sponsor: the game loads the offers when it needs them, and the backend ends a contract only with the next call.
        var (sponsor, signed) = (user.sponsorData, call.Sponsor);
        yield return ("Sponsor", new { sponsor.sponsorID, sponsor.endTime }, new { signed.sponsorID, signed.endTime });
        yield return ("Materials", user.GetDevelopmentItems(), call.Materials.DevItems);
        yield return ("Garage", user.vehicleOwnership, call.Garage);
        yield return ("Place", game.player.playerChampionshipData.data, call.CareerProgress);
        yield return ("Drivers", new[] { team.driver1?.itemId, team.driver2?.itemId }, deck.Drivers.Select(seat => seat.ItemId).ToArray());
        yield return ("Strategies", new[] { team.GetCar(0).strategy?.itemId, team.GetCar(1).strategy?.itemId }, deck.Strategies.Select(seat => seat.ItemId).ToArray());
        yield return ("Engines", new[] { team.GetCar(0).engine?.itemId, team.GetCar(1).engine?.itemId }, deck.Engines.Select(seat => seat.ItemId).ToArray());
        foreach (var driver in game.inventoryManager.Drivers) yield return (driver.itemId, driver.state, call.Player.Driver(driver.itemId)?.State);
        foreach (var engine in game.inventoryManager.Engines) yield return (engine.itemId, Levels(engine.state), call.Player.Engine(engine.itemId) is { } kept ? Levels(kept.State) : null);
        yield return ("Looks", user.playerSelectedCosmetics, Published("CosmeticSelection"));
        yield return ("Own engine", user.customEngine, Published("CustomEngine"));
        yield return ("Engine upgrade", user.engineUpgradeInProgress, Published("EngineUpgrade"));
        // In the backend, the next season pass begins only when something is done for it.
        if (game.seasonPassManager.playerData is { } pass && Published("SeasonPassData") is { } reached && (int?)reached["seasonPassID"] == pass.seasonPassID) yield return ("Season pass", pass, reached);

        // Leaves out the unlocked modes, because the game doesn't keep them in this state.
        static object Levels(EngineCardState engine) => new { engine.TSLevel, engine.RelLevel, engine.FELevel, engine.UpTraitIdxs };
        JsonNode? Published(string key) => call.Player.PublicData().TryGetValue(key, out var text) ? JsonNode.Parse(text) : null;
    }

    private static string? Difference(string name, object? own, object? kept)
    {
        // Mostly there is no difference, and comparing the texts is quick.
        var (game, backend) = (Text(own), Text(kept));
        if (game == backend) return null;
        var (here, there) = (FlattenJson(game), FlattenJson(backend));
        foreach (var key in here.Keys.Union(there.Keys))
            if (here.GetValueOrDefault(key, "nothing") is var has && there.GetValueOrDefault(key, "nothing") is var holds && has != holds)
                return $"{name}{key} is {has} in the game, {holds} in the backend";
        return null;

        static string Text(object? value) => value is JsonNode node ? node.ToJsonString() : Json.Write(value);
    }

    /// <summary>All fields, by their path. Empty ones are left out, because an empty field is as good as a missing one.</summary>
    private static Dictionary<string, string> FlattenJson(string text)
    {
        var flat = new Dictionary<string, string>();
        Add(JsonNode.Parse(text), "");
        return flat;

        void Add(JsonNode? at, string path)
        {
            if (at is JsonObject fields)
                foreach (var (field, inside) in fields) Add(inside, $"{path}.{field}");
            else if (at is JsonArray list)
                for (var i = 0; i < list.Count; i++) Add(list[i], $"{path}[{i}]");
            else if (at?.ToJsonString() is { } value and not ("0" or "false" or "\"\"")) flat[path] = value;
        }
    }
}
