using System.Text.Json;
using Backend;
using Career;

/// <summary>Something that holds on every page and in every race, whatever was pressed.</summary>
/// <param name="Broken">Why it doesn't hold, or nothing.</param>
/// <param name="OnAnyLine">Much may wait for the line, but this doesn't.</param>
public sealed record Truth(string Says, Func<Watch, string?> Broken, bool OnAnyLine = false);

/// <summary>All that the game promises without a word. A new page is covered as soon as somebody comes there.</summary>
public static partial class Truths
{
    public static readonly Truth[] All =
    [
        new("Nothing breaks", watch => watch.Errors.FirstOrDefault(), OnAnyLine: true),
        new("Nothing goes wrong", _ => Open<PlayfabErrorDialogBox>() is { playfabErrorNormalHeader.Active: true } error ? error.playfabErrorText.VisibleText : null),
        new("What is open belongs to the page", LeftOver),
        new("What opened last is in front", Hidden),
        new("Nothing changes in every frame", Restless),
        new("Nothing stands there for a moment only", watch => watch.Momentary),
        new("Every text has room", static _ => Sight.CutOff),
        new("Every text stands out from its ground", Illegible),
        new("No text lies over another one", static _ => IsBetweenRaces ? Legibility.FindOverlap(ContactSheet.Root) : null),
        new("What the backend is asked about was on the page", watch => watch.Unseen.FirstOrDefault()),
        new("A press leads to what it stands beside", Misled),
        new("What is paid was on the page", Unpriced),
        new("What comes in is told", Untold),
        new("A press pays once", Twice),
        new("What is sent again is paid once", Resent),
        new("The game has what the backend has", Differing),
        new("The bars show what the wallet holds", Miscounted),
        new("What stands beside a name belongs to it", static _ => IsBetweenRaces ? Misnamed().FirstOrDefault() : null),
        new("A clock runs to something that happens then", Mistimed),
        new("Everybody sees his room as it is", AtHome(Misseen)),
        new("Whoever stands in a room is in it", AtHome(Uninvited)),
        new("No room counts on him who has left it", Expected),
        new("No race of friends runs without him who is in their room", AtHome(Missed)),
        new("A fee is out for a race only", AtHome(Unreturned)),
        new("Nobody waits for a race that isn't there", Stranded),
        new("Everybody has the same result", Misplaced),
        new("A car does what it was told", InRace(Misheard)),
        new("A console shows what its car does", InRace(Misshown)),
        new("What a race shows is what it knows", Misread),
        new("A car gets the tyres that were chosen", InRace(Misfitted)),
        new("Whoever is home or out has nothing to choose", InRace(Belated)),
        new("A choice stays open where it is", InRace(Lost)),
        new("What was chosen stays chosen", InRace(Undone)),
        new("Nothing covers a race", InRace(Covered)),
        new("Cars and camera move as they can", watch => watch.OddMoves.FirstOrDefault()),
        new("Behind what covers it a race stands still", Unwatched, OnAnyLine: true),
        new("What can be pressed does something", Dead),
    ];

    private static IReadOnlyList<UIDialogBox> Dialogs => UIManager.instance.dialogBoxManager.openDialogs;

    private static bool IsBetweenRaces => Game.IsActiveAndComplete() && App.instance.stateManager.currentState is PlayingAppState && Game.instance.stateManager.IsInState(EGameState.Frontend);

    private static T? Open<T>() where T : UIDialogBox => Dialogs.OfType<T>().FirstOrDefault();

    /// <summary>A countdown in a room goes on wherever its members are, and what people write is read first, above the dialog that led there.</summary>
    private static string? LeftOver(Watch watch) => watch.Page == UIManager.instance.currentScreen || Open<TweetDialogBox>() != null || !Game.IsActiveAndComplete() ? null
        : Dialogs.FirstOrDefault(dialog => watch.Dialogs.Contains(dialog) && !(dialog is RaceStartDialogBox && PlayWithFriends.IsPlayerInLobby())
            // All notices share one, and the next page may have its own.
            && !(dialog is GenericConfirmationDialogBox notice && !watch.HasSeen(notice.text.VisibleText))) is { } stays
            ? $"{stays.GetType().Name} came along from {watch.Page?.GetType().Name}" : null;

    private static string? Hidden(Watch watch) => Dialogs.FirstOrDefault(dialog => !dialog.Node.Active) is { } closed ? $"{closed.GetType().Name} can't be seen"
        : Dialogs.MaxBy(dialog => dialog.Node.Index) is { } front && front != Dialogs[^1] ? $"{front.GetType().Name} covers {Dialogs[^1].GetType().Name}" : null;

    /// <summary>It stood beside one driver or engine, and the page there names only others.</summary>
    private static string? Misled(Watch watch)
    {
        if (watch.Meant is not var (meant, kind) || !IsBetweenRaces) return null;
        if (watch.Page == UIManager.instance.currentScreen || UIManager.instance.navigationType == UIManager.NavigationType.Back || Dialogs.Count > 0) return null;
        var there = NamesIn(UIManager.instance.currentScreen!.Node, kind);
        return there.Count > 0 && !there.Contains(meant) ? $"{meant} on {watch.Page?.GetType().Name}, {there.First()} on {UIManager.instance.currentScreenName}" : null;
    }

    /// <summary>The one driver or engine whom a press there is about.</summary>
    public static (string Name, int Kind)? NameBeside(Node? node)
    {
        for (; node != null && IsBetweenRaces; node = node.Parent)
            for (var kind = 0; kind < 2; kind++)
                if (NamesIn(node, kind) is { Count: > 0 } names) return names.Count == 1 ? (names.First(), kind) : null;
        return null;
    }

    private static HashSet<string> NamesIn(Node node, int kind)
    {
        var cards = Game.instance.inventoryManager;
        var known = (kind == 0 ? cards.Drivers.Select(driver => driver.data.LastName) : cards.Engines.Select(EngineLooks.NameOf)).ToHashSet(StringComparer.OrdinalIgnoreCase);
        return [.. node.Below<Label>(alsoInactive: false).Select(label => label.VisibleText).Where(known.Contains)];
    }

    private static string? Resent(Watch watch) =>
        watch.Paid.CountBy(paid => (paid.Call, paid.Sign)).Where(call => call.Value > 1).Select(call => $"{call.Key}").FirstOrDefault();

    /// <summary>Of what a call is about, that which the player doesn't know.</summary>
    public static IEnumerable<string> Unseen(Watch watch, object request)
    {
        // Nobody knows yet who applies next.
        if (!Game.IsActiveAndComplete() || request is not ExecuteFunctionRequest call || call.Function.StartsWith(nameof(IStaffFunctions.Engineer_FillApplicantSlot))) yield break;
        using var asked = JsonDocument.Parse(call.ArgumentJson);
        foreach (var field in asked.RootElement.EnumerateObject())
            if (NameOf(field, watch) is { Length: > 0 } name && !watch.HasSeen(name)) yield return $"{call.Function} is about {name} ({field.Name})";
    }

    /// <summary>By what the player knows that which a call names by its number.</summary>
    private static string? NameOf(JsonProperty field, Watch watch)
    {
        var (game, cars, value) = (Game.instance, CarRenderManager.instance, field.Value);
        if (value.ValueKind == JsonValueKind.String)
            return (field.Name, value.GetString()!) switch
            {
                ("DriverID" or "driverID" or "DriverToReplaceID" or "cardID", var id) => game.balanceDataManager.GetDriverBalanceData(id)?.LastName,
                ("CardID" or "ItemId", var id) => game.inventoryManager.GetEngineCard(id) is { } engine ? EngineLooks.NameOf(engine) : null,
                // The first names stand apart.
                ("Applicant", var name) => name.Split(' ')[^1],
                ("StratId", var id) => Localisation.Localise(game.balanceDataManager.GetStrategyBalanceData(id)?.trait?.name),
                _ => null,
            };
        if (value.ValueKind != JsonValueKind.Number || !value.TryGetInt32(out var number)) return null;
        return field.Name switch
        {
            // Whoever chooses a car, and no livery for it, gets it as it was painted last.
            "liveryID" or "livID" when cars.GetLivery(number) is { } livery => Localisation.Localise(
                cars.liveryData!.Exists(other => other.VehicleID == livery.VehicleID && watch.Saw(Localisation.Localise(other.NameCVNID))) ? livery.NameCVNID : cars.GetVehicle(livery.VehicleID)?.nameCVNID),
            "vehicleID" => Localisation.Localise(cars.GetVehicle(number)?.nameCVNID),
            "PartId" => Localisation.Localise(Workshop.NameOf((PartType)number)),
            "ProjectID" => Localisation.Localise(ProjectsManager.GetProject(number)?.name),
            _ => null,
        };
    }

    /// <summary>What the backend keeps of the player, or nothing while he has no career there.</summary>
    private static T? Kept<T>(Func<ServerCall, T> read) =>
        Game.IsActiveAndComplete() && MultiplayerClient.instance.data.mPlayfabPlayerID is { Length: > 0 } player ? Line.Server.Change(player, read) : default;

    /// <summary>The same wish, though not the same call: one that is only sent again costs nothing.</summary>
    private static string? Twice(Watch watch) => watch.Paid.Select(paid => paid.Call).Distinct().CountBy(call => call switch
    {
        ExecuteFunctionRequest asked => asked with { CallId = null },
        PurchaseItemRequest bought => bought with { CallId = null },
        _ => call,
    }).Where(wish => wish.Value > watch.Steps).Select(wish => $"{wish.Key}").FirstOrDefault();
}
