/// <summary>The buttons that call a car to the pits and cancel that call.</summary>
public class UISessionDriverActionsWidget : UIElement
{
    private const float tyreConditionForPitLesson = .2f;

    public Button pitStrategyButton, cancelButton;
    public Label strategyButtonLabel;
    public UITyreIcon cancelButtonTyreIcon;
    public Icon cancelButtonRepairIcon;
    private ButtonGraphic mPitButtonGraphic = null!;
    private Icon mPitIcon = null!;
    private UIPitOptionsWidget mPitWidget = null!;
    private ICarView? mVehicle;

    protected override void Layout(UIBuilder ui)
    {
        ui.Order(out pitStrategyButton, Texts.Pit, "pit").Fill().GetLabel(out strategyButtonLabel).GetIcon(out mPitIcon)
            .GetComponent(out mPitButtonGraphic);
        ui.Order(out cancelButton, Texts.CancelStop, "close").Fill().Hidden();
        var cancelButtonContent = new UIBuilder(cancelButton.Node);
        cancelButtonContent.Add(out cancelButtonTyreIcon).At(8, 4, 18, 18);
        cancelButtonContent.Icon(out cancelButtonRepairIcon, "spanner", 14, TextColour.Soft).Right(8, 6, 14, 14);
    }

    public void OnStart(UIPitOptionsWidget pitWidget)
    {
        mPitWidget = pitWidget;
        pitStrategyButton.Clicked.Add(OnPitButton);
        cancelButton.Clicked.Add(OnCancelButton);
    }

    /// <summary>Sets the car. In races without pit stops, the pit button is hidden.</summary>
    public void SetVehicle(ICarView car)
    {
        mVehicle = car;
        SetActive(RaceHudUtility.Race is not { } race
            || (race.Rules.IsRuleActive(RuleType.Pitting) && !race.HasElectricCars));
    }

    protected override void OnFrame()
    {
        if (mVehicle is not { } car || RaceHudUtility.Race is not { } race) return;
        // Hide both buttons while the car is in the pits. Also hide the
        // cancel button when it is too late to cancel the pit stop.
        var running = race.Flag != RaceFlag.None && !car.HasFinished && !car.IsOutOfRace && !car.IsInPitLane;
        var isTooEarlyForPitStop = IsTooEarlyForPitLesson(race, car);
        cancelButton.SetActive(running && car.IsGoingToPit
            && (car.DriverOrderReceiver?.CanCancelPitStop == true || RaceHudUtility.IsScriptedRace));
        pitStrategyButton.SetActive(running && !car.IsGoingToPit);
        pitStrategyButton.Interactable = !mPitWidget.IsOpen && !car.IsPenalised && !isTooEarlyForPitStop
            && new NextPitStop(race, car).IsOpen;
        if (cancelButton.Node.IsSelfActive)
        {
            cancelButtonTyreIcon.SetActive(car.DriverOrderReceiver?.OrderedTyres != null);
            if (car.DriverOrderReceiver?.OrderedTyres is { } compound) cancelButtonTyreIcon.SetTyre(compound);
            cancelButtonRepairIcon.SetActive(car.DriverOrderReceiver?.IsRepairOrdered == true);
        }
        // A locked button mustn't be highlighted.
        var locked = isTooEarlyForPitStop || pitStrategyButton.Node.Get<CanvasGroup>() is { Interactable: false };

        // Highlight the button while a stop is due, until the car has passed
        // the pit entry. After that, the player has a whole lap left to decide.
        HighlightPitButton(!locked && !car.IsInPitLane && car.DriverOrderReceiver?.HasPassedPitEntry != true
            && race.PitAdvisor.GetAdvice(car).IsStopDue);
    }

    /// <summary>
    /// Whether the tutorial still forbids a pit stop. Its lesson about pit stops
    /// only begins when the tyres are worn, or when they don't suit the weather.
    /// </summary>
    private static bool IsTooEarlyForPitLesson(IReadOnlyRace race, ICarView car) => Game.IsActive()
        && car.TeamCarIndex == 0 && car.TyreCondition > tyreConditionForPitLesson
        && Game.instance.tutorialManager.IsInTutorialQueue(unchecked((int)RadioMessagesManager.tutorialStepId), 1)
        && !race.PitAdvisor.GetAdvice(car).NeedsOtherTread(car);

    private void HighlightPitButton(bool isUrgent)
    {
        if (isUrgent == (mPitButtonGraphic.Kind == ButtonKind.Main)) return;
        mPitButtonGraphic.Kind = isUrgent ? ButtonKind.Main : ButtonKind.Normal;
        var colour = isUrgent ? Theme.TextOnAmber : Theme.Bone;
        mPitButtonGraphic.AddTintedGraphic(strategyButtonLabel, colour);
        mPitButtonGraphic.AddTintedGraphic(mPitIcon, colour);
    }

    public void OnPitButton()
    {
        if (mVehicle == null) return;
        mPitWidget.Show(mVehicle);
        pitStrategyButton.Interactable = false;
    }

    private void OnCancelButton()
    {
        if (mVehicle is { IsPenalised: false }) mVehicle.DriverOrderReceiver?.CancelPit();
    }
}

/// <summary>A group of toggles for the orders to drive to the pits, to stay out, or to go back to the track.</summary>
public class UIVehicleOrdersWidget : UIElement
{
    public enum DriverActions { Pit, Cancel, BringIn, SendOut, None }

    private static readonly (DriverActions Action, string Text, string Icon)[] OrderOptions =
    [
        (DriverActions.Pit, Texts.Pit, "pit"),
        (DriverActions.Cancel, Texts.CancelStop, "close"),
        (DriverActions.BringIn, Texts.CallIn, "garage"),
        (DriverActions.SendOut, Texts.OnTrack, "forward"),
        (DriverActions.None, Texts.DriveThrough, "minus"),
    ];

    /// <summary>The toggles, indexed by <see cref="DriverActions"/>.</summary>
    public Toggle[] driverActions = new Toggle[OrderOptions.Length];
    private DriverActions mActionChosen = DriverActions.None;
    private bool mCheckForAllTogglesUnselected;

    public DriverActions actionChosen => mActionChosen;

    protected override void Layout(UIBuilder ui) => ui.Row(row =>
    {
        foreach (var (action, text, icon) in OrderOptions)
        {
            row.SelectableItem(out driverActions[(int)action], SelectableItemGraphic.ControlKind.Row, content =>
            {
                content.Icon(icon, 20).Centre(20, 20, 0, -12);
                content.Text(out _, text, TextStyles.NameSmall, alignment: Align.Centre).AlongBottom(18, 8, 4, 4)
                    .ShrinkToFit(10);
            }).Grow();
        }
        row.Node.Add<ToggleGroup>().CanAllBeOff = true;
        UIBuilder.JoinGroup(row.Node);
    }, 8, hasFullHeightChildren: true).Fill();

    protected override void OnCreate()
    {
        foreach (var (action, _, _) in OrderOptions)
            driverActions[(int)action].Changed.Add(on => OnToggleValueChanged(on, action));
    }

    public void OnToggleValueChanged(bool on, DriverActions action)
    {
        mCheckForAllTogglesUnselected = !on;
        if (on) mActionChosen = action;
    }

    /// <summary>If no toggle is on, switches on the one for <see cref="DriverActions.None"/>.</summary>
    protected override void OnFrame()
    {
        if (!mCheckForAllTogglesUnselected) return;
        mCheckForAllTogglesUnselected = false;
        if (!Array.Exists(driverActions, toggle => toggle.On)) driverActions[(int)DriverActions.None].On = true;
    }

    public bool IsOrderAvailable(DriverActions action) => driverActions[(int)action].Node.Active;
}
