using System.Text.Json;
using Backend;
using Career;

/// <summary>A rule that has to hold on every page and in every race, whatever the player presses.</summary>
/// <param name="FindViolation">Returns why the rule is broken; null if it holds.</param>
/// <param name="AppliesOnBadConnection">Whether the rule also has to hold on a bad connection.</param>
public sealed record Invariant(
    string Description,
    Func<InvariantChecker, string?> FindViolation,
    bool AppliesOnBadConnection = false);

/// <summary>All rules that are checked after each step of a test that presses random controls.</summary>
public static partial class GameInvariants
{
    public static readonly Invariant[] All =
    [
        new("The log has no errors", checker => checker.LoggedErrors.FirstOrDefault(), AppliesOnBadConnection: true),
        new("No error dialog opens",
            _ => Open<PlayfabErrorDialogBox>() is { playfabErrorNormalHeader.Active: true } error
                ? error.playfabErrorText.VisibleText
                : null),
        new("Open dialogs belong to the current screen", FindLeftOverDialog),
        new("The dialog that opened last is in front", Hidden),
        new("No control changes in every frame", FindAlternatingText),
        new("Nothing flickers", checker => checker.FirstFlicker),
        new("No text is cut off", static _ => ScreenContentReader.CutOffText),
        new("Every text is readable on its background", FindUnreadableText),
        new("Texts don't overlap",
            static _ => IsBetweenRaces ? LegibilityChecker.FindOverlappingTexts(PageThumbnailSheet.PageRoot) : null),
        new("Requests are only about things that were on screen",
            checker => checker.RequestsForItemsNotOnScreen.FirstOrDefault()),
        new("A button opens what it belongs to", FindWrongPageAfterPress),
        new("Every price was on screen before it was paid", FindPaidPriceNotShownOnScreen),
        new("Every gain is shown to the player", FindMoneyGainNotShownOnScreen),
        new("One press pays only once", FindDoublePayment),
        new("A repeated request pays only once", FindRepeatedPayment),
        new("Game and backend have the same data", FindCareerMismatchWithBackend),
        new("The bars show the right balances", FindWrongMoneyInNavigationBars),
        new("Data next to a name belongs to it",
            static _ => IsBetweenRaces ? FindWrongDriverAndCircuitDetails().FirstOrDefault() : null),
        new("Something happens at the end of every countdown", FindWrongCountdown),
        new("Every player sees the real state of his room", CreateCheckBetweenRaces(FindRoomMismatchWithServer)),
        new("A player on a room's screen is in that room", CreateCheckBetweenRaces(FindWronglyOpenLobbyScreen)),
        new("A room doesn't wait for a player who has left it", FindDepartedPlayerStillInRoom),
        new("A race with friends includes every player in the room", CreateCheckBetweenRaces(FindMemberOutsideRace)),
        new("An entry fee is only held for a race", CreateCheckBetweenRaces(FindUnreturnedFee)),
        new("No player waits for a race that doesn't exist", FindEndlessWait),
        new("All players get the same result", FindRaceResultMismatchWithServer),
        new("A car follows its orders", InRace(FindIgnoredOrder)),
        new("A car's panel shows its real state", InRace(FindWrongDriverWidget)),
        new("The race displays show the right values", FindWrongRaceDisplayValue),
        new("A car gets the chosen tyres", InRace(FindWrongTyres)),
        new("A car that has finished or retired has no open choices", InRace(FindOpenPanelOfFinishedCar)),
        new("An open choice doesn't move or close by itself", InRace(FindUnexpectedPanelChange)),
        new("Selections don't change by themselves", InRace(FindUnexpectedSelectionChange)),
        new("No dialog covers a race", InRace(FindDialogOverRace)),
        new("Cars and camera move plausibly", checker => checker.ImplausibleMovements.FirstOrDefault()),
        new("A covered race is paused", FindDialogOverUnpausedRace, AppliesOnBadConnection: true),
        new("Every enabled button does something", FindButtonWithoutEffect),
    ];

    private static IReadOnlyList<UIDialogBox> Dialogs => UIManager.instance.dialogBoxManager.openDialogs;

    private static bool IsBetweenRaces => Game.IsLoaded
        && App.instance.stateManager.currentState is PlayingAppState
        && Game.instance.stateManager.IsInState(EGameState.Frontend);

    private static T? Open<T>() where T : UIDialogBox => Dialogs.OfType<T>().FirstOrDefault();

    /// <summary>
    /// Finds a dialog that should have closed with the previous page. Allows the countdown
    /// to a race with friends, because it stays open on every page. Checks nothing while a
    /// social media post is open, because the player reads the post first.
    /// </summary>
    private static string? FindLeftOverDialog(InvariantChecker checker)
    {
        if (checker.Page == UIManager.instance.currentScreen || Open<TweetDialogBox>() != null
            || !Game.IsLoaded)
            return null;
        return Dialogs.FirstOrDefault(IsLeftOver) is { } leftOverDialog
            ? $"{leftOverDialog.GetType().Name} came along from {checker.Page?.GetType().Name}"
            : null;

        bool IsLeftOver(UIDialogBox dialog)
        {
            if (!checker.PreviousDialogs.Contains(dialog)) return false;
            if (dialog is RaceStartDialogBox && PlayWithFriends.IsPlayerInLobby()) return false;
            // All notices use the same dialog. If its text is new, it shows a
            // new notice, and hasn't just stayed open from the previous page.
            return dialog is not GenericConfirmationDialogBox noticeDialog
                || checker.WasVisibleBeforeLastPress(noticeDialog.text.VisibleText);
        }
    }

    private static string? Hidden(InvariantChecker checker)
    {
        if (Dialogs.FirstOrDefault(dialog => !dialog.Node.Active) is { } hiddenDialog)
            return $"{hiddenDialog.GetType().Name} can't be seen";
        return Dialogs.MaxBy(dialog => dialog.Node.Index) is { } front && front != Dialogs[^1]
            ? $"{front.GetType().Name} covers {Dialogs[^1].GetType().Name}"
            : null;
    }

    /// <summary>
    /// Finds a press that has opened the wrong page: the control was beside the
    /// name of a driver or engine, but the page is about others.
    /// </summary>
    private static string? FindWrongPageAfterPress(InvariantChecker checker)
    {
        if (checker.ClickedDriverOrEngine is not var (nameNearPressedControl, kind) || !IsBetweenRaces) return null;
        if (checker.Page == UIManager.instance.currentScreen
            || UIManager.instance.navigationType == UIManager.NavigationType.Back || Dialogs.Count > 0)
            return null;
        var shownNames = FindVisibleDriverOrEngineNames(UIManager.instance.currentScreen!.Node, kind);
        return shownNames.Count > 0 && !shownNames.Contains(nameNearPressedControl)
            ? $"{nameNearPressedControl} on {checker.Page?.GetType().Name}, {shownNames.First()} on {UIManager.instance.currentScreenName}"
            : null;
    }

    /// <summary>
    /// The driver or engine whose name is shown nearest to a control; null
    /// if there is none, or several are equally near.
    /// </summary>
    public static (string Name, int Kind)? FindDriverOrEngineName(Node? node)
    {
        for (; node != null && IsBetweenRaces; node = node.Parent)
        for (var kind = 0; kind < 2; kind++)
            if (FindVisibleDriverOrEngineNames(node, kind) is { Count: > 0 } names)
                return names.Count == 1 ? (names.First(), kind) : null;
        return null;
    }

    private static HashSet<string> FindVisibleDriverOrEngineNames(Node node, int kind)
    {
        var cards = Game.instance.inventoryManager;
        var cardNames =
            (kind == 0
                ? cards.Drivers.Select(driver => driver.data.LastName)
                : cards.Engines.Select(EngineLooks.GetName)).ToHashSet(StringComparer.OrdinalIgnoreCase);
        return
        [
            .. node.GetAllBelow<Label>(shouldIncludeInactive: false).Select(label => label.VisibleText)
                .Where(cardNames.Contains)
        ];
    }

    private static string? FindRepeatedPayment(InvariantChecker checker) =>
        checker.Payments.CountBy(paid => (paid.Call, paid.Sign)).Where(paymentWithCount => paymentWithCount.Value > 1)
            .Select(paymentWithCount => $"{paymentWithCount.Key}").FirstOrDefault();

    /// <summary>
    /// Finds drivers, cars and other items that a backend call is about,
    /// although the player hasn't seen their names on any recent page.
    /// </summary>
    public static IEnumerable<string> FindFaultsInRequest(InvariantChecker checker, object request)
    {
        // Skips the call that creates a new applicant, because the player can only see his name after this call. In all
        // other calls, the player has to have seen the name of the driver, car or other item before he could choose it.
        if (!Game.IsLoaded || request is not ExecuteFunctionRequest call
            || call.Function.StartsWith(nameof(IEngineerHiringFunctions.Engineer_FillApplicantSlot)))
            yield break;
        using var arguments = JsonDocument.Parse(call.ArgumentJson);
        foreach (var field in arguments.RootElement.EnumerateObject())
            if (FindItemNameFromId(field, checker) is { Length: > 0 } name && !checker.WasOnRecentPage(name))
                yield return $"{call.Function} is about {name} ({field.Name})";
    }

    /// <summary>
    /// Returns the name that the player sees for the driver, car or part whose ID
    /// this argument of a backend call contains; null if there is none.
    /// </summary>
    private static string? FindItemNameFromId(JsonProperty field, InvariantChecker checker)
    {
        var game = Game.instance;
        var carRenderManager = CarRenderManager.instance;
        var value = field.Value;
        if (value.ValueKind == JsonValueKind.String)
            return (field.Name, value.GetString()!) switch
            {
                ("DriverID" or "driverID" or "DriverToReplaceID" or "cardID", var id) => game.balanceDataManager
                    .GetDriverBalanceData(id)?.LastName,
                ("CardID" or "ItemId", var id) => game.inventoryManager.GetEngineCard(id) is { } engine
                    ? EngineLooks.GetName(engine)
                    : null,
                // Looks only for the last name, because first names are shown as separate texts.
                ("Applicant", var name) => name.Split(' ')[^1],
                ("StratId", var id) => Localisation.Localise(game.balanceDataManager.GetStrategyBalanceData(id)?.trait
                    ?.name),
                _ => null,
            };
        if (value.ValueKind != JsonValueKind.Number || !value.TryGetInt32(out var number)) return null;
        return field.Name switch
        {
            // If the player chooses only a car, the game adds the livery that this
            // car had last. So returns the livery's name only if the last page showed
            // names of this car's liveries. Otherwise, returns the car's name.
            "liveryID" or "livID" when carRenderManager.GetLivery(number) is { } livery => Localisation.Localise(
                carRenderManager.liveryData!.Exists(other => other.VehicleID == livery.VehicleID
                    && checker.WasVisibleBeforeLastPress(Localisation.Localise(other.NameCVNID)))
                    ? livery.NameCVNID
                    : carRenderManager.GetVehicle(livery.VehicleID)?.nameCVNID),
            "vehicleID" => Localisation.Localise(carRenderManager.GetVehicle(number)?.nameCVNID),
            "PartId" => Localisation.Localise(CarPartInfo.NameOf((PartType)number)),
            "ProjectID" => Localisation.Localise(ProjectsManager.GetProject(number)?.name),
            _ => null,
        };
    }

    /// <summary>Reads the player's record in the backend; null while he has no career there.</summary>
    private static T? ReadBackend<T>(Func<ServerFunctionCall, T> readValue) =>
        Game.IsLoaded && MultiplayerClient.instance.data.mPlayfabPlayerID is { Length: > 0 } player
            ? FaultyBackend.Server.RunAs(player, readValue)
            : default;

    /// <summary>
    /// Finds a press for which the player has paid twice, in two calls that differ only in their ID.
    /// A call that is merely sent again keeps its ID, and must not cost anything.
    /// </summary>
    private static string? FindDoublePayment(InvariantChecker checker) => checker.Payments.Select(paid => paid.Call)
        .Distinct().CountBy(call => call switch
        {
            ExecuteFunctionRequest functionRequest => functionRequest with { CallId = null },
            PurchaseItemRequest purchaseRequest => purchaseRequest with { CallId = null },
            _ => call,
        }).Where(requestWithCount => requestWithCount.Value > checker.StepsSinceCheck)
        .Select(requestWithCount => $"{requestWithCount.Key}").FirstOrDefault();
}
