using SimRace = VLTShared.RaceManager;

/// <summary>
/// This part of the invariants checks that cars follow the player's orders, and that the race display is right.
/// </summary>
public static partial class GameInvariants
{
    private delegate string? RaceCheck(SessionHUD hud, IReadOnlyRace race, RaceInputTracker playerOrders);

    /// <summary>
    /// Turns a check of a race into an invariant. Reports a fault only if it
    /// lasts, because cars and displays take a moment to follow an order.
    /// </summary>
    private static Func<InvariantChecker, string?> InRace(RaceCheck check) => checker =>
        checker.ReportLastingFault(check,
            UIManager.instance.currentScreen is SessionHUD hud && RaceHudUtility.Race is { } race && !IsTutorialRace
                ? check(hud, race, checker.Race)
                : null);

    /// <summary>
    /// Whether this is a tutorial race. Most checks of races skip it, because they expect that only the player
    /// gives orders and that the race goes on. Here, the tutorial also gives orders, and pauses the race.
    /// </summary>
    private static bool IsTutorialRace => RaceHudUtility.IsScriptedRace || Game.instance.localSimManager.isTutorialRace;

    private static bool IsRacing(ICarView car) => car is { IsOutOfRace: false, HasFinished: false };

    private static string? FindIgnoredOrder(SessionHUD hud, IReadOnlyRace race, RaceInputTracker playerOrders)
    {
        foreach (var car in race.GetPlayersCars().Where(IsRacing))
        {
            if (playerOrders.DrivingOrdersByTeamCarIndex.TryGetValue(car.TeamCarIndex, out var orders)
                && CarOrders.FromCar(car) is var currentOrders && currentOrders != orders
                && (!IsShortOfFuel(car) || currentOrders with { Engine = orders.Engine } != orders))
                return $"{car.LastName} was told {orders}, and does {currentOrders}";
            // Doesn't check the orders for pit stops after the winner has
            // finished, because no car drives into the pits any more.
            if (car.IsInPitLane || car.IsPenalised || race.Flag == RaceFlag.Chequered) continue;
            if (!playerOrders.PitStopOrdersByTeamCarIndex.TryGetValue(car.TeamCarIndex, out var pitOrder))
            {
                // Allows a pit stop that the player has cancelled, because
                // on a bad connection his cancellation may arrive too late.
                if (car.IsGoingToPit && !playerOrders.CarsWithCancelledPitStop.Contains(car.TeamCarIndex))
                    return $"{car.LastName} stops, and nobody has called him in";
            }
            else if (car.PitStopCount == pitOrder.PreviousStopCount
                && (!car.IsGoingToPit || (car.DriverOrderReceiver!.OrderedTyres ?? car.Tyres) != pitOrder.Tyres
                    || car.DriverOrderReceiver.IsRepairOrdered != pitOrder.Repair))
                return
                    $"{car.LastName} was called in for {pitOrder}, and {(car.IsGoingToPit ? $"stops for {car.DriverOrderReceiver!.OrderedTyres} {car.DriverOrderReceiver.IsRepairOrdered}" : "drives on")}";
        }
        return null;
    }

    /// <summary>
    /// Whether a car hardly has enough fuel to finish. It then changes to an engine
    /// mode that saves fuel, whatever the player has ordered.
    /// </summary>
    private static bool IsShortOfFuel(ICarView car) => car.FuelDelta < .01f;

    private static string? FindWrongDriverWidget(SessionHUD hud, IReadOnlyRace race, RaceInputTracker playerOrders)
    {
        foreach (var driverWidget in hud.sessionDriverWidgets)
        {
            if (driverWidget.vehicle is not { } car || !IsRacing(car)
                || SimulatedRace?.vehicleManager.GetVehicle(car.Number) is not { } simulatedCar)
                continue;
            // Skips the car while an order for it is still on its way to the match server.
            if (MultiplayerClient.instance.network.orders.GetMostRecentEntry(MultiplayerOrder.Group.Strategy,
                car.Number) != null)
                continue;
            var engine = simulatedCar.performance.fuel.engineMode;
            var style = simulatedCar.performance.drivingStyle.mode;
            if (!IsShortOfFuel(car)
                && HasDifferentText(driverWidget.engineButton, SimLocalisation.GetEningeModeID(engine)))
                return $"{car.LastName} {driverWidget.engineButton.Label.Text} for {engine}";
            if (HasDifferentText(driverWidget.styleButton, SimLocalisation.GetDrivingStyleID(style)))
                return $"{car.LastName} {driverWidget.styleButton.Label.Text} for {style}";
            if (driverWidget.driverPositionLabel.Text != $"{car.Position}")
                return $"{car.LastName} is on place {car.Position}, not {driverWidget.driverPositionLabel.Text}";
        }
        return null;

        static bool HasDifferentText(Button button, string name) =>
            button.Node.Active && button.Label.Text != Localisation.Localise(name);
    }

    /// <summary>
    /// The simulation of the current race, on this machine or on
    /// the match server in this process; null if there is none.
    /// </summary>
    private static SimRace? SimulatedRace => Game.instance.sessionManager.localRace != null
        ? Game.instance.localSimManager.localSimulation.raceManager
        : FaultyBackend.MatchServerHub?.Matches
            .FirstOrDefault(match => match.Players.Contains(MultiplayerClient.instance.data.mPlayfabPlayerID))?.Race;

    private static string? FindWrongTyres(SessionHUD hud, IReadOnlyRace race, RaceInputTracker playerOrders)
    {
        var first = playerOrders.TyreSelectPage?.driverTyreWidgets;
        foreach (var car in race.GetPlayersCars().Where(car => IsRacing(car) && !car.IsInPitLane))
        {
            if (first != null && car.PitStopCount == 0 && car.Tyres != first[car.TeamCarIndex].tyreCompound)
                return $"{car.LastName} starts on {car.Tyres}, chosen was {first[car.TeamCarIndex].tyreCompound}";
            if (!playerOrders.PitStopOrdersByTeamCarIndex.TryGetValue(car.TeamCarIndex, out var pitOrder)
                || car.PitStopCount == pitOrder.PreviousStopCount)
                continue;
            if (car.Tyres != pitOrder.Tyres || (pitOrder.Repair && car.CarCondition < pitOrder.Condition))
                return $"{car.LastName} was to get {pitOrder}, has {car.Tyres} {car.CarCondition}";
        }
        return null;
    }

    private static string? FindOpenPanelOfFinishedCar(SessionHUD hud, IReadOnlyRace race, RaceInputTracker playerOrders)
    {
        foreach (var driverWidget in hud.sessionDriverWidgets)
            // Ignores the panel with the driver's traits, because it may stay open after the finish.
            if (driverWidget.vehicle is { } car && !IsRacing(car)
                && RaceInputTracker.GetOpenChoicePanels(driverWidget)
                    .FirstOrDefault(panel => panel != driverWidget.traitsPanel.panel) is { } openPanel)
                return $"{openPanel.Node.Name} of {car.LastName}";
        return null;
    }

    private static string? FindUnexpectedPanelChange(SessionHUD hud, IReadOnlyRace race, RaceInputTracker playerOrders)
    {
        if (playerOrders.OpenedDriverPanel is not var (driverWidget, panel, previousPosition)
            || driverWidget.vehicle is not { } car || !IsRacing(car))
            return null;
        if (panel.isOn)
            return panel.Node.Rect.ScreenPosition is var now && (now - previousPosition).Length() > 1
                ? $"{panel.Node.Name} was at {previousPosition}, is at {now}"
                : null;
        // Two panels may close by themselves: the one for energy while a flag is shown,
        // and the one for pit stops once it is too late to stop.
        return panel == driverWidget.ersWidget.panel
            || (panel.Node == driverWidget.pitWidget.Node && !new NextPitStop(race, car).IsOpen)
                ? null
                : $"{panel.Node.Name} of {car.LastName} has closed by itself";
    }

    private static string? FindUnexpectedSelectionChange(SessionHUD hud, IReadOnlyRace race,
        RaceInputTracker playerOrders)
    {
        if (playerOrders.LastSelectionByPlayer is not var (chosenToggle, on, followedCar)) return null;
        if (chosenToggle != null && chosenToggle.IsAlive() && chosenToggle.Node.Active && chosenToggle.On != on
            && !hud.sessionDriverWidgets.Any(driverWidget => driverWidget.ersWidget.FindMode(chosenToggle) != null))
            return
                $"{ScreenContentReader.GetPath(chosenToggle.Node)} \"{ScreenContentReader.GetText(chosenToggle.Node)}\" was {(on ? "on" : "off")}";
        // Allows the camera to leave a car that is out of the race, and to show the winner at the end.
        return followedCar is { IsOutOfRace: false, IsFollowedByCamera: false } && race.Flag != RaceFlag.Chequered
            ? $"the camera has left {followedCar.LastName}"
            : null;
    }

    private static string? FindDialogOverRace(SessionHUD hud, IReadOnlyRace race, RaceInputTracker playerOrders) =>
        Dialogs.FirstOrDefault(dialog => dialog is not (WeatherForecastDialogBox or ConnectionStatusDialogBox))
            ?.GetType().Name;

    /// <summary>
    /// Finds a dialog that covers a race without pausing it. Doesn't check races
    /// against other players, which can't be paused, or races that have ended.
    /// </summary>
    private static string? FindDialogOverUnpausedRace(InvariantChecker checker)
    {
        if (UIManager.instance?.currentScreen is not SessionHUD hud
            || Game.instance.sessionManager is { localRace: null } or { hasSessionEnded: true }
            || RaceHudUtility.Race is not { } race
            || FindDialogOverRace(hud, race, checker.Race) is not { } coveringDialog)
            return null;
        var previousProgress = race.Cars.Sum(car => car.LapProgress);
        World.Current.RunFrames(5);
        return race.Cars.Sum(car => car.LapProgress) == previousProgress ? null : coveringDialog;
    }

    private static string? FindButtonWithoutEffect(InvariantChecker checker)
    {
        if (checker.Race is not { PressedControl: { } control, HasPressChangedAnything: false }
            || !control.IsAlive() || !Game.IsActive() || IsTutorialRace
            || Game.instance.stateManager.IsInState(EGameState.Frontend))
            return null;
        var race = RaceHudUtility.Race;
        // A press needn't change anything if the option was already chosen, or if the camera was already
        // following the chosen car. Once both of the player's cars have finished, the camera stays with the winner.
        var isMissingEffectAllowed = control is Slider or Toggle { On: true }
            || checker.Race.IsCameraAlreadyOnClickedCar
            || (race is { Flag: RaceFlag.Chequered } && !race.GetPlayersCars().Any(IsRacing));
        return isMissingEffectAllowed
            ? null
            : $"{ScreenContentReader.GetPath(control.Node)} \"{ScreenContentReader.GetText(control.Node)}\"";
    }
}
