using SimRace = VLTShared.RaceManager;

/// <summary>Checks that cars follow the player's orders, and that the race display is right.</summary>
public static partial class Invariants
{
    private delegate string? RaceTruth(SessionHUD hud, IRaceView race, PitNotes notes);

    /// <summary>Makes an invariant about races count as broken only if that lasts, because orders and displays take a moment.</summary>
    private static Func<InvariantChecker, string?> InRace(RaceTruth broken) => checker =>
        checker.IfItLasts(broken, UIManager.instance.currentScreen is SessionHUD hud && RaceDisplay.Race is { } race && !IsGuided ? broken(hud, race, checker.Race) : null);

    /// <summary>Whether this is a newcomer's race. Its lessons give orders, too, and pause the race while the player answers.</summary>
    private static bool IsGuided => RaceDisplay.IsScripted || Game.instance.localSimManager.isTrial;

    private static bool IsRacing(ICarView car) => car is { IsOut: false, HasFinished: false };

    private static string? Misheard(SessionHUD hud, IRaceView race, PitNotes notes)
    {
        foreach (var car in race.PlayersCars().Where(IsRacing))
        {
            if (notes.Told.TryGetValue(car.TeamCarIndex, out var orders) && CarOrders.Of(car) is var does && does != orders
                && (!IsShortOfFuel(car) || does with { Engine = orders.Engine } != orders)) return $"{car.LastName} was told {orders}, and does {does}";
            // Once the winner has finished, no car makes another pit stop.
            if (car.IsInPitLane || car.IsPenalised || race.Flag == RaceFlag.Chequered) continue;
            if (!notes.Called.TryGetValue(car.TeamCarIndex, out var stop))
            {
                // Over a bad connection, a cancellation can have come too late.
                if (car.IsGoingToPit && !notes.CalledOff.Contains(car.TeamCarIndex)) return $"{car.LastName} stops, and nobody has called him in";
            }
            else if (car.Stops == stop.Stops && (!car.IsGoingToPit || (car.Orders!.OrderedTyres ?? car.Tyres) != stop.Tyres || car.Orders.OrderedRepair != stop.Repair))
                return $"{car.LastName} was called in for {stop}, and {(car.IsGoingToPit ? $"stops for {car.Orders!.OrderedTyres} {car.Orders.OrderedRepair}" : "drives on")}";
        }
        return null;
    }

    /// <summary>Whether a car's fuel only just lasts. Its engine then changes to a saving mode by itself again and again, locked or not.</summary>
    private static bool IsShortOfFuel(ICarView car) => car.FuelDelta < .01f;

    private static string? Misshown(SessionHUD hud, IRaceView race, PitNotes notes)
    {
        foreach (var console in hud.sessionDriverWidgets)
        {
            if (console.vehicle is not { } car || !IsRacing(car) || Driven?.vehicleManager.GetVehicle(car.Number) is not { } driven) continue;
            // Skips the car while an order for it is still on its way to the match server.
            if (MultiplayerClient.instance.network.orders.GetMostRecentEntry(MultiplayerOrder.Group.Strategy, car.Number) != null) continue;
            var (engine, style) = (driven.performance.fuel.engineMode, driven.performance.drivingStyle.mode);
            if (!IsShortOfFuel(car) && Differs(console.engineButton, SimLocalisation.GetEningeModeID(engine))) return $"{car.LastName} {console.engineButton.Label.Text} for {engine}";
            if (Differs(console.styleButton, SimLocalisation.GetDrivingStyleID(style))) return $"{car.LastName} {console.styleButton.Label.Text} for {style}";
            if (console.driverPositionLabel.Text != $"{car.Position}") return $"{car.LastName} is on place {car.Position}, not {console.driverPositionLabel.Text}";
        }
        return null;

        static bool Differs(Button button, string name) => button.Node.Active && button.Label.Text != Localisation.Localise(name);
    }

    /// <summary>The simulation of the current race, on this machine or on the match server in this process; null if there is none.</summary>
    private static SimRace? Driven => Game.instance.sessionManager.raceOrders != null ? Game.instance.localSimManager.localSimulation.raceManager
        : FaultyBackend.Matches?.Matches.FirstOrDefault(match => match.Players.Contains(MultiplayerClient.instance.data.mPlayfabPlayerID))?.Race;

    private static string? Misfitted(SessionHUD hud, IRaceView race, PitNotes notes)
    {
        var first = notes.FirstTyres?.driverTyreWidgets;
        foreach (var car in race.PlayersCars().Where(car => IsRacing(car) && !car.IsInPitLane))
        {
            if (first != null && car.Stops == 0 && car.Tyres != first[car.TeamCarIndex].tyreCompound) return $"{car.LastName} starts on {car.Tyres}, chosen was {first[car.TeamCarIndex].tyreCompound}";
            if (!notes.Called.TryGetValue(car.TeamCarIndex, out var stop) || car.Stops == stop.Stops) continue;
            if (car.Tyres != stop.Tyres || stop.Repair && car.CarCondition < stop.Condition) return $"{car.LastName} was to get {stop}, has {car.Tyres} {car.CarCondition}";
        }
        return null;
    }

    private static string? Belated(SessionHUD hud, IRaceView race, PitNotes notes)
    {
        foreach (var console in hud.sessionDriverWidgets)
            // The panel with the driver's traits can be read at any time.
            if (console.vehicle is { } car && !IsRacing(car) && PitNotes.ChoicesOf(console).FirstOrDefault(panel => panel != console.traitsPanel.panel) is { } open) return $"{open.Node.Name} of {car.LastName}";
        return null;
    }

    private static string? Lost(SessionHUD hud, IRaceView race, PitNotes notes)
    {
        if (notes.Open is not var (console, panel, at) || console.vehicle is not { } car || !IsRacing(car)) return null;
        if (panel.isOn) return panel.Node.Rect.ScreenPosition is var now && (now - at).Length() > 1 ? $"{panel.Node.Name} was at {at}, is at {now}" : null;
        // These panels close by themselves: the one for energy under a flag, the one for stops once the car can't get into the pits any more.
        return panel == console.ersWidget.panel || panel.Node == console.pitWidget.Node && !new NextStop(race, car).IsOpen ? null : $"{panel.Node.Name} of {car.LastName} has closed by itself";
    }

    private static string? Undone(SessionHUD hud, IRaceView race, PitNotes notes)
    {
        if (notes.Chosen is not var (chosen, on, followed)) return null;
        if (chosen != null && chosen.IsAlive() && chosen.Node.Active && chosen.On != on && !hud.sessionDriverWidgets.Any(console => console.ersWidget.ModeOf(chosen) != null))
            return $"{ScreenInspector.PathOf(chosen.Node)} \"{ScreenInspector.TextOf(chosen.Node)}\" was {(on ? "on" : "off")}";
        // The camera may leave a car that is out of the race, and shows the winner once both cars have finished.
        return followed is { IsOut: false, IsFollowed: false } && race.Flag != RaceFlag.Chequered ? $"the camera has left {followed.LastName}" : null;
    }

    private static string? Covered(SessionHUD hud, IRaceView race, PitNotes notes) => Dialogs.FirstOrDefault(dialog => dialog is not (WeatherForecastDialogBox or ConnectionStatusDialogBox))?.GetType().Name;

    /// <summary>
    /// Finds a dialog that covers a race while it goes on. Only checked in races without other
    /// players, because others can't wait, and not after the end, when the cars only roll home.
    /// </summary>
    private static string? Unwatched(InvariantChecker checker)
    {
        if (UIManager.instance?.currentScreen is not SessionHUD hud || Game.instance.sessionManager is { raceOrders: null } or { hasSessionEnded: true } || RaceDisplay.Race is not { } race || Covered(hud, race, checker.Race) is not { } cover) return null;
        var before = race.Cars.Sum(car => car.LapProgress);
        World.Current.RunFrames(5);
        return race.Cars.Sum(car => car.LapProgress) == before ? null : cover;
    }

    private static string? Dead(InvariantChecker checker)
    {
        if (checker.Race is not { Pressed: { } control, HasChanged: false } || !control.IsAlive() || !Game.IsActive() || IsGuided || Game.instance.stateManager.IsInState(EGameState.Frontend)) return null;
        var race = RaceDisplay.Race;
        // A press needn't do anything if its choice is already made, or if the camera is
        // already with that car. Once both cars have finished, it stays with the winner.
        var isChosen = control is Slider or Toggle { On: true } || checker.Race.WasAtCar || race is { Flag: RaceFlag.Chequered } && !race.PlayersCars().Any(IsRacing);
        return isChosen ? null : $"{ScreenInspector.PathOf(control.Node)} \"{ScreenInspector.TextOf(control.Node)}\"";
    }
}
