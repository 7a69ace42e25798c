using System.Numerics;

/// <summary>The orders that a car follows until the player changes them.</summary>
public sealed record CarOrders(EngineMode Engine, DrivingStyle Style, EnergyMode Energy, bool IsLettingTeamMateBy)
{
    public static CarOrders FromCar(ICarView car) =>
        new(car.EngineMode, car.DrivingStyle, car.EnergyMode, car.IsLettingTeamMateBy);
}

/// <summary>What the player has ordered for a car's pit stop.</summary>
/// <param name="PreviousStopCount">How many stops the car had made before.</param>
public sealed record PitStopOrder(Compound Tyres, bool Repair, int PreviousStopCount, float Condition);

/// <summary>
/// Remembers which orders the player has given in a race, and what the screen showed when he last pressed something.
/// </summary>
public sealed class RaceInputTracker
{
    private int _gameStateHashBeforeInput;
    private Game? _game;
    private bool _isChoosingTyres;

    /// <summary>The current orders, by the car's index in its team.</summary>
    public Dictionary<int, CarOrders> DrivingOrdersByTeamCarIndex { get; } = [];
    public Dictionary<int, PitStopOrder> PitStopOrdersByTeamCarIndex { get; } = [];

    /// <summary>
    /// The cars whose pit stop the player has cancelled in an online race. They
    /// may still stop, because the server may hear of it too late.
    /// </summary>
    public HashSet<int> CarsWithCancelledPitStop { get; } = [];

    /// <summary>The control that was pressed in the last step.</summary>
    public Control? PressedControl { get; private set; }

    /// <summary>
    /// Whether the player has pressed the row of the car that the camera already followed. A row next
    /// to it counts as well, because the two cars may just have changed places.
    /// </summary>
    public bool IsCameraAlreadyOnClickedCar { get; private set; }

    /// <summary>The panel that has been open since the last press, and its position on screen.</summary>
    public (UISessionDriverWidget Console, UIDriverPanel Panel, Vector2 At)? OpenedDriverPanel { get; private set; }

    /// <summary>
    /// What the last press has selected: the pressed toggle, whether it is on, and
    /// the car that the camera follows. This mustn't change by itself.
    /// </summary>
    public (Toggle? Switch, bool On, ICarView? Followed)? LastSelectionByPlayer { get; private set; }

    /// <summary>The page on which the player chose the tyres for this race; null if the crew chose them.</summary>
    public TyreSelectScreen? TyreSelectPage { get; private set; }

    public bool HasPressChangedAnything => ComputeGameStateHash() != _gameStateHashBeforeInput;

    /// <summary>
    /// Remembers which control the player is about to press, what he orders
    /// with it, and what is on screen. Call before the press.
    /// </summary>
    public void RecordPress(Control? control)
    {
        PressedControl = control;
        OpenedDriverPanel = null;
        LastSelectionByPlayer = null;
        IsCameraAlreadyOnClickedCar = control?.Node.Get<SessionHUDStandingsEntry>()?.vehicle is { } pressedCar
            && RaceHudUtility.Race?.Cars.Any(car =>
                car.IsFollowedByCamera && Math.Abs(car.Position - pressedCar.Position) <= 1) == true;
        if (UIManager.instance.currentScreen is SessionHUD hud && control != null)
            foreach (var driverWidget in hud.sessionDriverWidgets)
                RecordOrders(driverWidget, control, hud.driverStandingsWidget.strategyEntry);
        _gameStateHashBeforeInput = ComputeGameStateHash();
    }

    private void RecordOrders(UISessionDriverWidget driverWidget, Control control, SessionHUDStrategyEntry board)
    {
        if (driverWidget.vehicle is not { } car) return;
        // Records a cancelled pit stop even while the connection is
        // down, because the server may already know the order for it.
        if (control == driverWidget.driverActions.cancelButton && Game.instance.sessionManager.localRace == null)
            CarsWithCancelledPitStop.Add(car.TeamCarIndex);
        if (!DrivingOrdersByTeamCarIndex.TryGetValue(car.TeamCarIndex, out var orders)) return;
        var panel = driverWidget.strategyRollover;
        var pitWidget = driverWidget.pitWidget;
        if (Array.IndexOf(panel.strategyButtons, control) is >= 0 and var style)
            orders = orders with { Style = (DrivingStyle)style };
        if (Array.Find(panel.engineModeOptions, option => option.button == control) is { } engine)
            orders = orders with { Engine = engine.mode };
        if (driverWidget.ersWidget.FindMode(control) is { } energyMode) orders = orders with { Energy = energyMode };
        if (control == board.equalPriorityButton) orders = orders with { IsLettingTeamMateBy = false };
        if (control == board.driver1PriorityButton)
            orders = orders with { IsLettingTeamMateBy = car.TeamCarIndex == 1 };
        if (control == board.driver2PriorityButton)
            orders = orders with { IsLettingTeamMateBy = car.TeamCarIndex == 0 };
        DrivingOrdersByTeamCarIndex[car.TeamCarIndex] = orders;
        if (control == pitWidget.confirmPitButton)
            PitStopOrdersByTeamCarIndex[car.TeamCarIndex] =
                new(pitWidget.tyreWidget.chosenCompound ?? car.Tyres, pitWidget.carCondition.repairToggle.On,
                    car.PitStopCount, car.CarCondition);
        if (control == driverWidget.driverActions.cancelButton) PitStopOrdersByTeamCarIndex.Remove(car.TeamCarIndex);
    }

    /// <summary>
    /// Updates the remembered orders. The game may change some orders without the player, such as the
    /// engine mode of a car that is short of fuel. Remembers these changes, because the checks would
    /// otherwise report that the car ignores its orders. Call after each step.
    /// </summary>
    public void Update()
    {
        // Forgets the chosen tyres if the game has restarted while
        // the player was choosing, because his choice was never sent.
        if (Game.IsActive() && _game != (_game = Game.instance) && _isChoosingTyres) TyreSelectPage = null;
        _isChoosingTyres = UIManager.instance.currentScreen is TyreSelectScreen;
        if (UIManager.instance.currentScreen is not SessionHUD hud || RaceHudUtility.Race is not { } race)
        {
            var first = UIManager.instance.currentScreen as TyreSelectScreen
                ?? (Game.IsActive() && !Game.instance.stateManager.IsInState(EGameState.Frontend)
                    ? TyreSelectPage
                    : null);
            Clear();
            CarsWithCancelledPitStop.Clear();
            TyreSelectPage = first;
            return;
        }
        foreach (var car in race.GetPlayersCars())
        {
            var currentOrders = CarOrders.FromCar(car);
            if (!DrivingOrdersByTeamCarIndex.TryGetValue(car.TeamCarIndex, out var orders))
            {
                orders = currentOrders;
                if (car.IsGoingToPit)
                    PitStopOrdersByTeamCarIndex[car.TeamCarIndex] =
                        new(car.DriverOrderReceiver!.OrderedTyres ?? car.Tyres, car.DriverOrderReceiver.IsRepairOrdered,
                            car.PitStopCount, car.CarCondition);
            }
            if (car.IsEngineModeLocked) orders = orders with { Engine = currentOrders.Engine };
            // Accepts a new energy mode that the player hasn't ordered if the
            // battery may be empty, or if the engineer manages the energy.
            if (currentOrders.Energy is EnergyMode.Harvest or EnergyMode.Off
                || PreferencesScreen.autoManageERSPreference.Value)
                orders = orders with { Energy = currentOrders.Energy };
            DrivingOrdersByTeamCarIndex[car.TeamCarIndex] = orders;
            if (PitStopOrdersByTeamCarIndex.TryGetValue(car.TeamCarIndex, out var pitStopOrder)
                && car.PitStopCount > pitStopOrder.PreviousStopCount && !car.IsInPitLane)
                PitStopOrdersByTeamCarIndex.Remove(car.TeamCarIndex);
        }
        LastSelectionByPlayer ??= (PressedControl as Toggle, PressedControl is Toggle { On: true },
            race.Cars.FirstOrDefault(car => car.IsFollowedByCamera));
        PressedControl = null;
        if (OpenedDriverPanel == null
            && hud.sessionDriverWidgets
                .SelectMany(console => GetOpenChoicePanels(console).Select(panel => (console, panel)))
                .FirstOrDefault() is (not null, _) widgetAndOpenPanel)
            OpenedDriverPanel = (widgetAndOpenPanel.console, widgetAndOpenPanel.panel,
                widgetAndOpenPanel.panel.Node.Rect.ScreenPosition);
    }

    /// <summary>Call when the window's size has changed, because the open panel then has another position.</summary>
    public void ForgetOpenedDriverPanel() => OpenedDriverPanel = null;

    public void Clear()
    {
        DrivingOrdersByTeamCarIndex.Clear();
        PitStopOrdersByTeamCarIndex.Clear();
        PressedControl = null;
        OpenedDriverPanel = null;
        LastSelectionByPlayer = null;
        TyreSelectPage = null;
    }

    /// <summary>The open panels above a driver's controls in which the player has to choose something.</summary>
    public static IEnumerable<UIDriverPanel> GetOpenChoicePanels(UISessionDriverWidget driverWidget) => driverWidget
        .Node.GetAllBelow<UIDriverPanel>(shouldIncludeInactive: false)
        .Where(panel => panel != driverWidget.radioPanel && panel != driverWidget.dilemmaPanel
            && panel.Node != driverWidget.pitProgressPanel.Node);

    /// <summary>A hash of everything that a press can change.</summary>
    private static int ComputeGameStateHash()
    {
        var hash = new HashCode();
        hash.Add(UIManager.instance.currentScreen);
        foreach (var control in ScreenContentReader.RootNodes.SelectMany(root =>
            root.GetAllBelow<Control>(shouldIncludeInactive: false)))
        {
            hash.Add(control);
            hash.Add(control.AcceptsInput);
            hash.Add(control is Toggle { On: true });
        }
        // Leaves out the texts in a race, because they change all the time.
        if (UIManager.instance.currentScreen is not SessionHUD)
            foreach (var label in ScreenContentReader.VisibleLabels)
                hash.Add(label.Text);
        foreach (var car in RaceHudUtility.Race?.GetPlayersCars() ?? [])
            hash.Add((CarOrders.FromCar(car), car.IsGoingToPit, car.AttackMode, car.FanBoostMode));
        hash.Add(App.instance.sessionCameraManager?.target);
        hash.Add(App.instance.sessionCameraManager?.cameraController?.type);
        return hash.ToHashCode();
    }
}
