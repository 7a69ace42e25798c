using SimRace = VLTShared.RaceManager;

/// <summary>A race does what the player orders, and its displays tell him the truth.</summary>
public static partial class Truths
{
    private delegate string? RaceTruth(SessionHUD hud, IRaceView race, PitNotes notes);

    /// <summary>What is wrong for a moment only is on its way.</summary>
    private static Func<Watch, string?> InRace(RaceTruth broken) => watch =>
        watch.IfItLasts(broken, UIManager.instance.currentScreen is SessionHUD hud && RaceDisplay.Race is { } race && !IsGuided ? broken(hud, race, watch.Race) : null);

    /// <summary>A newcomer's lessons give orders, too, and hold the race while he answers.</summary>
    private static bool IsGuided => RaceDisplay.IsScripted || Game.instance.localSimManager.isTrial;

    private static bool IsRacing(ICarView car) => car is { IsOut: false, HasFinished: false };

    private static string? Misheard(SessionHUD hud, IRaceView race, PitNotes notes)
    {
        foreach (var car in race.PlayersCars().Where(IsRacing))
        {
            if (notes.Told.TryGetValue(car.CarOfTeam, out var told) && CarOrders.Of(car) is var does && does != told
                && (!IsShortOfFuel(car) || does with { Engine = told.Engine } != told)) return $"{car.LastName} was told {told}, and does {does}";
            // With the winner home nobody stops any more.
            if (car.IsInPitLane || car.IsPenalised || race.Flag == RaceFlag.Chequered) continue;
            if (!notes.Called.TryGetValue(car.CarOfTeam, out var stop))
            {
                // Over a bad line that can have come too late.
                if (car.IsGoingToPit && !notes.CalledOff.Contains(car.CarOfTeam)) return $"{car.LastName} stops, and nobody has called him in";
            }
            else if (car.Stops == stop.Stops && (!car.IsGoingToPit || (car.Orders!.OrderedTyres ?? car.Tyres) != stop.Tyres || car.Orders.OrderedRepair != stop.Repair))
                return $"{car.LastName} was called in for {stop}, and {(car.IsGoingToPit ? $"stops for {car.Orders!.OrderedTyres} {car.Orders.OrderedRepair}" : "drives on")}";
        }
        return null;
    }

    /// <summary>Whose fuel only just lasts goes back to saving it again and again, lock or no lock.</summary>
    private static bool IsShortOfFuel(ICarView car) => car.FuelDelta < .01f;

    private static string? Misshown(SessionHUD hud, IRaceView race, PitNotes notes)
    {
        foreach (var console in hud.sessionDriverWidgets)
        {
            if (console.vehicle is not { } car || !IsRacing(car) || Driven?.vehicleManager.GetVehicle(car.Number) is not { } driven) continue;
            // A match server hears of it later.
            if (MultiplayerClient.instance.network.orders.GetMostRecentEntry(MultiplayerOrder.Group.Strategy, car.Number) != null) continue;
            var (engine, style) = (driven.performance.fuel.engineMode, driven.performance.drivingStyle.mode);
            if (!IsShortOfFuel(car) && Differs(console.engineButton, SimLocalisation.GetEningeModeID(engine))) return $"{car.LastName} {console.engineButton.Label.Text} for {engine}";
            if (Differs(console.styleButton, SimLocalisation.GetDrivingStyleID(style))) return $"{car.LastName} {console.styleButton.Label.Text} for {style}";
            if (console.driverPositionLabel.Text != $"{car.Position}") return $"{car.LastName} is on place {car.Position}, not {console.driverPositionLabel.Text}";
        }
        return null;

        static bool Differs(Button button, string name) => button.Node.Active && button.Label.Text != Localisation.Localise(name);
    }

    /// <summary>The race as it is driven, on this machine or on the match server inside the game.</summary>
    private static SimRace? Driven => Game.instance.sessionManager.raceOrders != null ? Game.instance.localSimManager.localSimulation.raceManager
        : Line.Matches?.Matches.FirstOrDefault(match => match.Players.Contains(MultiplayerClient.instance.data.mPlayfabPlayerID))?.Race;

    private static string? Misfitted(SessionHUD hud, IRaceView race, PitNotes notes)
    {
        var first = notes.FirstTyres?.driverTyreWidgets;
        foreach (var car in race.PlayersCars().Where(car => IsRacing(car) && !car.IsInPitLane))
        {
            if (first != null && car.Stops == 0 && car.Tyres != first[car.CarOfTeam].tyreCompound) return $"{car.LastName} starts on {car.Tyres}, chosen was {first[car.CarOfTeam].tyreCompound}";
            if (!notes.Called.TryGetValue(car.CarOfTeam, out var stop) || car.Stops == stop.Stops) continue;
            if (car.Tyres != stop.Tyres || stop.Repair && car.CarCondition < stop.Condition) return $"{car.LastName} was to get {stop}, has {car.Tyres} {car.CarCondition}";
        }
        return null;
    }

    private static string? Belated(SessionHUD hud, IRaceView race, PitNotes notes)
    {
        foreach (var console in hud.sessionDriverWidgets)
            // What somebody is good at can be read all the time.
            if (console.vehicle is { } car && !IsRacing(car) && PitNotes.ChoicesOf(console).FirstOrDefault(panel => panel != console.traitsPanel.panel) is { } open) return $"{open.Node.Name} of {car.LastName}";
        return null;
    }

    private static string? Lost(SessionHUD hud, IRaceView race, PitNotes notes)
    {
        if (notes.Open is not var (console, panel, at) || console.vehicle is not { } car || !IsRacing(car)) return null;
        if (panel.isOn) return panel.Node.Rect.ScreenPosition is var now && (now - at).Length() > 1 ? $"{panel.Node.Name} was at {at}, is at {now}" : null;
        // Under a flag there is no energy to play with, and past the last way into the pits no stop.
        return panel == console.ersWidget.panel || panel.Node == console.pitWidget.Node && !new NextStop(race, car).IsOpen ? null : $"{panel.Node.Name} of {car.LastName} has closed by itself";
    }

    private static string? Undone(SessionHUD hud, IRaceView race, PitNotes notes)
    {
        if (notes.Chosen is not var (chosen, on, followed)) return null;
        if (chosen != null && chosen.IsAlive() && chosen.Node.Active && chosen.On != on && !hud.sessionDriverWidgets.Any(console => console.ersWidget.ModeOf(chosen) != null))
            return $"{Sight.PathOf(chosen.Node)} \"{Sight.TextOf(chosen.Node)}\" was {(on ? "on" : "off")}";
        // Nobody looks at an empty garage, and with both cars home the winner is what there is to see.
        return followed is { IsOut: false, IsFollowed: false } && race.Flag != RaceFlag.Chequered ? $"the camera has left {followed.LastName}" : null;
    }

    private static string? Covered(SessionHUD hud, IRaceView race, PitNotes notes) => Dialogs.FirstOrDefault(dialog => dialog is not (WeatherForecastDialogBox or ConnectionStatusDialogBox))?.GetType().Name;

    /// <summary>Where nobody else drives in it, it can wait. Once it has ended, the cars only roll home.</summary>
    private static string? Unwatched(Watch watch)
    {
        if (UIManager.instance?.currentScreen is not SessionHUD hud || Game.instance.sessionManager is { raceOrders: null } or { hasSessionEnded: true } || RaceDisplay.Race is not { } race || Covered(hud, race, watch.Race) is not { } cover) return null;
        var before = race.Cars.Sum(car => car.LapProgress);
        World.Current.Frames(5);
        return race.Cars.Sum(car => car.LapProgress) == before ? null : cover;
    }

    private static string? Dead(Watch watch)
    {
        if (watch.Race is not { Pressed: { } control, HasChanged: false } || !control.IsAlive() || !Game.IsActive() || IsGuided || Game.instance.stateManager.IsInState(EGameState.Frontend)) return null;
        var race = RaceDisplay.Race;
        // What is chosen already stays so, and the camera with the car that it follows; with both cars home that is the winner.
        var isChosen = control is Slider or Toggle { On: true } || watch.Race.WasAtCar || race is { Flag: RaceFlag.Chequered } && !race.PlayersCars().Any(IsRacing);
        return isChosen ? null : $"{Sight.PathOf(control.Node)} \"{Sight.TextOf(control.Node)}\"";
    }
}
