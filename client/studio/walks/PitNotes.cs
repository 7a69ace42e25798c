using System.Numerics;

/// <summary>The orders that a car follows until the player changes them.</summary>
public sealed record CarOrders(EngineMode Engine, DrivingStyle Style, EnergyMode Energy, bool LetsMateBy)
{
    public static CarOrders Of(ICarView car) => new(car.EngineMode, car.DrivingStyle, car.EnergyMode, car.LetsTeamMateBy);
}

/// <summary>What the player has ordered for a car's pit stop.</summary>
/// <param name="Stops">How many stops the car had made before.</param>
public sealed record StopOrders(Compound Tyres, bool Repair, int Stops, float Condition);

/// <summary>Remembers which orders the player has given in a race, and what the screen showed when he last pressed something.</summary>
public sealed class PitNotes
{
    private int _before;
    private Game? _game;
    private bool _isChoosing;

    /// <summary>The current orders, by the car's index in its team.</summary>
    public Dictionary<int, CarOrders> Told { get; } = [];
    public Dictionary<int, StopOrders> Called { get; } = [];

    /// <summary>The cars whose stop the player has cancelled in a race on a match server.</summary>
    public HashSet<int> CalledOff { get; } = [];

    /// <summary>The control that was pressed in the last step.</summary>
    public Control? Pressed { get; private set; }

    /// <summary>
    /// Whether the pressed row of the standings was that of the followed
    /// car, or next to it: another car may have taken that place since.
    /// </summary>
    public bool WasAtCar { get; private set; }

    /// <summary>The panel that has been open since the last press, and its position on screen.</summary>
    public (UISessionDriverWidget Console, UIDriverPanel Panel, Vector2 At)? Open { get; private set; }

    /// <summary>The toggle that was pressed, its state afterwards, and the car that the camera has followed since.</summary>
    public (Toggle? Switch, bool On, ICarView? Followed)? Chosen { get; private set; }

    /// <summary>The page on which the player chose the tyres for this race; null if the crew chose them.</summary>
    public TyreSelectScreen? FirstTyres { get; private set; }

    public bool HasChanged => Look() != _before;

    /// <summary>Call before a control is pressed.</summary>
    public void Press(Control? control)
    {
        (Pressed, Open, Chosen) = (control, null, null);
        WasAtCar = control?.Node.Get<SessionHUDStandingsEntry>()?.vehicle is { } pressed && RaceDisplay.Race?.Cars.Any(car => car.IsFollowed && Math.Abs(car.Position - pressed.Position) <= 1) == true;
        if (UIManager.instance.currentScreen is SessionHUD hud && control != null)
            foreach (var console in hud.sessionDriverWidgets) Hear(console, control, hud.driverStandingsWidget.strategyEntry);
        _before = Look();
    }

    private void Hear(UISessionDriverWidget console, Control control, SessionHUDStrategyEntry board)
    {
        if (console.vehicle is not { } car) return;
        // Records a cancellation even while the connection is down, because the order to stop may arrive before it.
        if (control == console.driverActions.cancelButton && Game.instance.sessionManager.raceOrders == null) CalledOff.Add(car.TeamCarIndex);
        if (!Told.TryGetValue(car.TeamCarIndex, out var orders)) return;
        var (panel, crew) = (console.strategyRollover, console.pitWidget);
        if (Array.IndexOf(panel.strategyButtons, control) is >= 0 and var style) orders = orders with { Style = (DrivingStyle)style };
        if (Array.Find(panel.engineModeOptions, option => option.button == control) is { } engine) orders = orders with { Engine = engine.mode };
        if (console.ersWidget.ModeOf(control) is { } energy) orders = orders with { Energy = energy };
        if (control == board.equalPriorityButton) orders = orders with { LetsMateBy = false };
        if (control == board.driver1PriorityButton) orders = orders with { LetsMateBy = car.TeamCarIndex == 1 };
        if (control == board.driver2PriorityButton) orders = orders with { LetsMateBy = car.TeamCarIndex == 0 };
        Told[car.TeamCarIndex] = orders;
        if (control == crew.confirmPitButton) Called[car.TeamCarIndex] = new(crew.tyreWidget.chosen ?? car.Tyres, crew.carCondition.repairToggle.On, car.Stops, car.CarCondition);
        if (control == console.driverActions.cancelButton) Called.Remove(car.TeamCarIndex);
    }

    /// <summary>Call after each step. Takes over the orders that the cars have changed by themselves.</summary>
    public void Follow()
    {
        // If the game has restarted while the tyres were being chosen, the choice was never sent.
        if (Game.IsActive() && _game != (_game = Game.instance) && _isChoosing) FirstTyres = null;
        _isChoosing = UIManager.instance.currentScreen is TyreSelectScreen;
        if (UIManager.instance.currentScreen is not SessionHUD hud || RaceDisplay.Race is not { } race)
        {
            var first = UIManager.instance.currentScreen as TyreSelectScreen ?? (Game.IsActive() && !Game.instance.stateManager.IsInState(EGameState.Frontend) ? FirstTyres : null);
            Forget();
            CalledOff.Clear();
            FirstTyres = first;
            return;
        }
        foreach (var car in race.PlayersCars())
        {
            var does = CarOrders.Of(car);
            if (!Told.TryGetValue(car.TeamCarIndex, out var orders))
            {
                orders = does;
                if (car.IsGoingToPit) Called[car.TeamCarIndex] = new(car.Orders!.OrderedTyres ?? car.Tyres, car.Orders.OrderedRepair, car.Stops, car.CarCondition);
            }
            if (car.IsFuelLocked) orders = orders with { Engine = does.Engine };
            // The energy mode changes by itself when the battery is empty, or if the player lets the engineer manage it.
            if (does.Energy is EnergyMode.Harvest or EnergyMode.Off || Preferences.GetInt(PreferencesScreen.autoManageERSPreference) == 1) orders = orders with { Energy = does.Energy };
            Told[car.TeamCarIndex] = orders;
            if (Called.TryGetValue(car.TeamCarIndex, out var stop) && car.Stops > stop.Stops && !car.IsInPitLane) Called.Remove(car.TeamCarIndex);
        }
        Chosen ??= (Pressed as Toggle, Pressed is Toggle { On: true }, race.Cars.FirstOrDefault(car => car.IsFollowed));
        Pressed = null;
        if (Open == null && hud.sessionDriverWidgets.SelectMany(console => ChoicesOf(console).Select(panel => (console, panel))).FirstOrDefault() is (not null, _) open)
            Open = (open.console, open.panel, open.panel.Node.Rect.ScreenPosition);
    }

    /// <summary>Call when the window's size has changed: the open panel is then somewhere else.</summary>
    public void Measure() => Open = null;

    public void Forget()
    {
        Told.Clear();
        Called.Clear();
        (Pressed, Open, Chosen, FirstTyres) = (null, null, null, null);
    }

    /// <summary>The open panels above a driver's console in which the player has to choose something.</summary>
    public static IEnumerable<UIDriverPanel> ChoicesOf(UISessionDriverWidget console) => console.Node.Below<UIDriverPanel>(alsoInactive: false)
        .Where(panel => panel != console.radioPanel && panel != console.dilemmaPanel && panel.Node != console.pitProgressPanel.Node);

    /// <summary>A hash of everything that a press can change.</summary>
    private static int Look()
    {
        var look = new HashCode();
        look.Add(UIManager.instance.currentScreen);
        foreach (var control in ScreenInspector.Roots.SelectMany(root => root.Below<Control>(alsoInactive: false)))
        {
            look.Add(control);
            look.Add(control.AcceptsInput);
            look.Add(control is Toggle { On: true });
        }
        // In a race, the texts change all the time.
        if (UIManager.instance.currentScreen is not SessionHUD) foreach (var label in ScreenInspector.Labels) look.Add(label.Text);
        foreach (var car in RaceDisplay.Race?.PlayersCars() ?? []) look.Add((CarOrders.Of(car), car.IsGoingToPit, car.AttackMode, car.FanBoost));
        look.Add(App.instance.sessionCameraManager?.target);
        look.Add(App.instance.sessionCameraManager?.cameraController?.type);
        return look.ToHashCode();
    }
}
