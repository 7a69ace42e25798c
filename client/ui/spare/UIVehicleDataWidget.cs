/// <summary>
/// Builds rows of toggles for a car's engine mode, driving style and team order, each toggle paired
/// with the value it stands for. In UIVehicleDataWidget, Layout makes the rows and Setup then ties
/// them to a car. A toggle that is switched on sends all three orders to the car's
/// DriverOrderReceiver, and OnExit removes the listeners. UIDriverInfoDrivingStyleEngineMode makes
/// its rows with the same static helpers, but its toggles only change the icons on its button.
/// </summary>
public readonly record struct EngineModeToggle(Toggle toggle, EngineMode engineMode);

public readonly record struct DrivingStyleToggle(Toggle toggle, DrivingStyle drivingStyle);

public readonly record struct TeamOrderToggle(Toggle toggle, TeamOrders teamOrder);

/// <summary>
/// A car's orders side by side: engine mode, driving style and
/// team order. A mode that its engine doesn't have is locked.
/// </summary>
public class UIVehicleDataWidget : UIElement
{
    private static readonly EngineMode[] Modes =
        [EngineMode.Low, EngineMode.Medium, EngineMode.High, EngineMode.Overtake, EngineMode.SuperOvertake];
    private static readonly DrivingStyle[] AllDrivingStyles =
        [DrivingStyle.Conserve, DrivingStyle.Neutral, DrivingStyle.Attack];

    public EngineModeToggle[] engineModeToggles = [];
    public DrivingStyleToggle[] drivingStyleToggles = [];
    public TeamOrderToggle[] teamOrderToggles = [];

    /// <summary>The locks on <see cref="engineModeToggles"/>, in the same order.</summary>
    public Node[] lockedEngineModeObjects = [];
    /// <summary>
    /// Set by Setup before it adds any listener, which is why the handlers can use it without a
    /// null check.
    /// </summary>
    private ICarView? _car;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 152;
        ui.Column(rows =>
        {
            engineModeToggles = EngineModes(rows, Modes);
            drivingStyleToggles = LayoutDrivingStyles(rows, AllDrivingStyles);
            teamOrderToggles = LayoutChoices<TeamOrders, TeamOrderToggle>(rows,
                [TeamOrders.Race, TeamOrders.AllowTeamMateThrough],
                order => order == TeamOrders.Race ? Texts.TeamOrderRace : Texts.TeamOrderLetThrough,
                (toggle, order) => new(toggle, order));
        }).Pad(8).Fill().On(Surface.Panel);
        // Has to follow the column, which fills engineModeToggles. Keeping the same order lets
        // Setup use one index for both arrays.
        lockedEngineModeObjects =
        [
            .. engineModeToggles.Select(entry =>
            {
                new UIBuilder(entry.toggle.Node).Icon("lock", 12, TextColour.Faint).Right(4, 4, 12, 12)
                    .GetNode(out var lockIcon);
                return lockIcon;
            })
        ];
    }

    internal static EngineModeToggle[] EngineModes(UIBuilder rows, EngineMode[] modes) =>
        LayoutChoices<EngineMode, EngineModeToggle>(rows, modes, SimLocalisation.GetEningeModeID,
            (toggle, mode) => new(toggle, mode));

    internal static DrivingStyleToggle[] LayoutDrivingStyles(UIBuilder rows, DrivingStyle[] styles) =>
        LayoutChoices<DrivingStyle, DrivingStyleToggle>(rows, styles, SimLocalisation.GetDrivingStyleID,
            (toggle, style) => new(toggle, style));

    /// <summary>A row of toggles of which one is on.</summary>
    private static T[] LayoutChoices<TValue, T>(UIBuilder rows, TValue[] values, Func<TValue, string> name,
        Func<Toggle, TValue, T> entry)
    {
        // Filled while the row is laid out, so Row has to run its lambda before it returns.
        var entries = new T[values.Length];
        rows.Row(row =>
        {
            for (var i = 0; i < values.Length; i++)
            {
                row.SelectableItem(out var toggle, SelectableItemGraphic.ControlKind.Option,
                    buttonContent =>
                        buttonContent.Text(out _, name(values[i]), TextStyles.NameSmall, alignment: Align.Centre)
                            .Fill(4, 0, 4).ShrinkToFit(10)).Height(40).Grow();
                entries[i] = entry(toggle, values[i]);
            }
            // Comes after the loop, so that the row already holds its toggles when JoinGroup runs.
            row.Node.Add<ToggleGroup>();
            UIBuilder.JoinGroup(row.Node);
        }).Height(40);
        return entries;
    }

    /// <summary>
    /// Can be called again for another car, because SetStateAndListener removes the earlier
    /// listeners first.
    /// </summary>
    public void Setup(ICarView car)
    {
        _car = car;
        for (var i = 0; i < engineModeToggles.Length; i++)
        {
            // These variables belong to one pass of the loop, so each listener keeps its own mode.
            // A listener that used i would see its value after the loop.
            var (toggle, mode) = engineModeToggles[i];
            // A car without a receiver gives null, which isn't equal to true, so all its modes are
            // locked.
            toggle.Interactable = car.DriverOrderReceiver?.EngineModes.Contains(mode) == true;
            lockedEngineModeObjects[i].SetActive(!toggle.Interactable);
            SetStateAndListener(toggle, car.EngineMode == mode, on => OnEngineModeChanged(on, mode));
        }
        foreach (var (toggle, style) in drivingStyleToggles)
            SetStateAndListener(toggle, car.DrivingStyle == style, on => OnDrivingStyleChanged(on, style));
        // Compares two booleans. For Race the right side is false, so that toggle is on while the
        // car isn't letting its team-mate by. For AllowTeamMateThrough it is true, so that toggle
        // is on while the car is.
        foreach (var (toggle, order) in teamOrderToggles)
            SetStateAndListener(toggle, car.IsLettingTeamMateBy == (order == TeamOrders.AllowTeamMateThrough),
                on => OnTeamOrderChanged(on, order));
    }

    /// <summary>
    /// The order matters. The old listeners go first, so that one click doesn't act for an earlier
    /// car too. The state is then set without an event, because showing a car's current orders must
    /// not send them again. The new listener comes last.
    /// </summary>
    internal static void SetStateAndListener(Toggle toggle, bool on, Action<bool> onChanged)
    {
        toggle.Changed.RemoveTemporaryListeners();
        toggle.SetWithoutEvent(on);
        toggle.Changed.Add(onChanged);
    }

    private void OnEngineModeChanged(bool on, EngineMode mode)
    {
        // The toggle that goes off reports a change as well, so only the one that goes on sends an
        // order. SetDrivingOrders takes all three values at once; the other two are read from the
        // car and so stay as they are.
        if (on) _car!.DriverOrderReceiver?.SetDrivingOrders(mode, _car.DrivingStyle, _car.IsLettingTeamMateBy);
    }

    private void OnDrivingStyleChanged(bool on, DrivingStyle style)
    {
        if (on) _car!.DriverOrderReceiver?.SetDrivingOrders(_car.EngineMode, style, _car.IsLettingTeamMateBy);
    }

    private void OnTeamOrderChanged(bool on, TeamOrders order)
    {
        // Here the order becomes a boolean: AllowTeamMateThrough sends true, Race sends false.
        if (on)
            _car!.DriverOrderReceiver?.SetDrivingOrders(_car.EngineMode, _car.DrivingStyle,
                order == TeamOrders.AllowTeamMateThrough);
    }

    /// <summary>
    /// After this, clicks no longer reach the car. Setup has to be called before the toggles can
    /// give orders again.
    /// </summary>
    public void OnExit()
    {
        foreach (var entry in engineModeToggles) entry.toggle.Changed.RemoveTemporaryListeners();
        foreach (var entry in drivingStyleToggles) entry.toggle.Changed.RemoveTemporaryListeners();
        foreach (var entry in teamOrderToggles) entry.toggle.Changed.RemoveTemporaryListeners();
    }
}

/// <summary>A pop-up that shows a car's driving style and engine mode. They can't be changed here.</summary>
public class UIDriverInfoDrivingStyleEngineMode : UIDriverInfoWidgetTab
{
    public UIDrivingStyleIcon drivingStyeIcon;
    public UIEngineModeIcon engineModeIcon;
    public DrivingStyleToggle[] drivingStyleToggles = [];
    public EngineModeToggle[] engineModeToggles = [];

    protected override void Layout(UIBuilder ui)
    {
        ui.ClickableBox(out openButton, buttonContent =>
        {
            buttonContent.Add(out drivingStyeIcon).At(12, 12, 24, 24);
            buttonContent.Add(out engineModeIcon).At(44, 12, 24, 24);
        }, ButtonKind.Icon).At(0, 0, 80, 48);
        ui.Column(rows =>
        {
            drivingStyleToggles = UIVehicleDataWidget.LayoutDrivingStyles(rows,
                [DrivingStyle.Conserve, DrivingStyle.Neutral, DrivingStyle.Attack]);
            // High and SuperOvertake have no toggle here. For a car in one of these modes, each
            // toggle is set to off, while the icon still gets the car's mode.
            engineModeToggles =
                UIVehicleDataWidget.EngineModes(rows, [EngineMode.Low, EngineMode.Medium, EngineMode.Overtake]);
        }).Pad(8).On(Surface.Panel).At(0, 56, 300, 104).GetNode(out tabContent);
    }

    public override void Setup(ICarView vehicle, UISessionDriverWidget? owner)
    {
        // Has to come first: the two toggle methods below read mVehicle, not the parameter.
        base.Setup(vehicle, owner);
        SetIcon(vehicle.DrivingStyle);
        SetIcon(vehicle.EngineMode);
        SetupDrivingStyleToggles();
        SetupEngineModeToggles();
    }

    private void SetupDrivingStyleToggles()
    {
        // The toggles start from the car's own state, set without an event, so the icons have to
        // be set separately in Setup.
        foreach (var (toggle, style) in drivingStyleToggles)
            UIVehicleDataWidget.SetStateAndListener(toggle, mVehicle!.DrivingStyle == style,
                on => OnDrivingStyleChanged(on, style));
    }

    private void SetupEngineModeToggles()
    {
        foreach (var (toggle, mode) in engineModeToggles)
            UIVehicleDataWidget.SetStateAndListener(toggle, mVehicle!.EngineMode == mode,
                on => OnEngineModeChanged(on, mode));
    }

    private void OnDrivingStyleChanged(bool on, DrivingStyle style)
    {
        // Changes the icon alone; no order goes to the car.
        if (on) SetIcon(style);
    }

    private void OnEngineModeChanged(bool on, EngineMode mode)
    {
        if (on) SetIcon(mode);
    }

    public void SetIcon(DrivingStyle style) => drivingStyeIcon.SetupIcon(style);
    public void SetIcon(EngineMode mode) => engineModeIcon.SetupIconSmallHUD(mode);
}
