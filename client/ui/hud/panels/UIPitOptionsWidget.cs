/// <summary>Lets the player choose one kind of work for a pit stop, such as a repair.</summary>
public abstract class UIPitOption : UIElement
{
    /// <summary>Called when the player has changed something about the next stop.</summary>
    public Action OnChanged { get; set; } = () => { };
}

/// <summary>
/// The panel for planning a pit stop: tyres, fuel and repair, and how many laps the car can drive after it.
/// </summary>
public class UIPitOptionsWidget : UIElement
{
    /// <summary>
    /// How far before the last point for a pit call the panel begins to say
    /// that the car can stop now or only a lap later. As a share of a lap.
    /// </summary>
    private const float PitWarningDistanceInLaps = .04f;

    public UITyreSelectionWidget tyreWidget;
    public UICarConditionWidget carCondition;
    public UIFuelWidget fuelWidget;
    public Button confirmPitButton;
    public Button[] cancelPitButtons = new Button[1];
    public Label confirmButtonLabel, lapsRemainingLabel, lapsUntilLabel, pitTimeAndRejoinPlaceLabel;
    public Node lapsRemainingContainer, lastsUntilContainer, raceEndContainer;
    private UIDriverPanelManager mPanelManager = null!;
    private ICarView? mVehicle;
    private float mSecondsUntilPitForecastUpdate;

    public bool IsOpen => Node.IsSelfActive;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 340;
        ui.Panel(out _, out cancelPitButtons[0], Texts.ChoosePitWork);
        ui.Add(out tyreWidget).AlongTop(144, 44, 10, 10);
        ui.Row(row =>
        {
            row.Add(out carCondition).Size(186, 44);
            row.Add(out fuelWidget).Size(150, 44);
            row.Box(laps =>
            {
                laps.Text(out lapsRemainingLabel, "", TextStyles.Small, TextColour.Soft, Align.Centre).Fill()
                    .ShrinkToFit(11).GetNode(out lapsRemainingContainer);
                laps.Box(tyreLapsBox =>
                {
                    tyreLapsBox.Text(out lapsUntilLabel, "", TextStyles.Small, TextColour.Soft, Align.Centre).Fill()
                        .ShrinkToFit(11);
                    tyreLapsBox.Row(end =>
                    {
                        end.Icon("chequered", 16, TextColour.Good);
                        end.Small(Texts.ToRaceEnd).ShrinkToFit(10);
                    }, 5, Align.Centre).Fill().GetNode(out raceEndContainer);
                }).GetNode(out lastsUntilContainer);
            }).Height(44).Grow();
        }, 8).AlongBottom(44, 66, 10, 10);
        ui.Small(out pitTimeAndRejoinPlaceLabel, "", TextColour.Bone).AlongBottom(36, 113, 14, 14);
        ui.MainButton(out confirmPitButton, Texts.CallIn, "pit").GetLabel(out confirmButtonLabel)
            .AlongBottom(48, 10, 10, 6);
        foreach (var label in new[] { lapsRemainingLabel, lapsUntilLabel, pitTimeAndRejoinPlaceLabel })
        {
            label.Wrap = true;
            label.Vertical = Align.Centre;
        }
    }

    public void OnStart(UIDriverPanelManager panels)
    {
        mPanelManager = panels;
        cancelPitButtons[0].Clicked.Add(OnCancelPitButton);
        confirmPitButton.Clicked.Add(OnConfirmPitButton);
        tyreWidget.OnChanged = carCondition.OnChanged = fuelWidget.OnChanged = UpdateTexts;
    }

    public void Show(ICarView car)
    {
        if (car.DriverOrderReceiver == null) return;
        mVehicle = car;
        tyreWidget.Setup(car);
        carCondition.Setup(car);
        fuelWidget.Setup(car);
        UpdateTexts();
        mPanelManager.ShowPanel(UIDriverPanelManager.PanelType.PitSelection, car.TeamCarIndex);
    }

    public void Hide() => mPanelManager.CloseAll();
    public void OnCancelPitButton() => Hide();

    private void UpdateTexts()
    {
        if (mVehicle == null) return;
        mSecondsUntilPitForecastUpdate = 0;
        var tyres = tyreWidget.chosenCompound != null;
        var isRepairChosen = carCondition.repairToggle.On;
        var fuel = fuelWidget.HasFuelChange;
        confirmPitButton.Interactable = tyres || isRepairChosen || fuel;
        confirmButtonLabel.SetLocalisedText((tyres, isRepairChosen) switch
        {
            (true, true) => Texts.PitTyresAndRepair,
            (true, false) => Texts.PitTyres,
            (false, true) => Texts.PitRepair,
            _ => fuel ? Texts.CallIn : Texts.DriveThrough,
        });
        UpdateLapsRemainingLabel();
    }

    /// <summary>
    /// Shows after how many laps the next stop is due, if tyres are
    /// changed; otherwise how many laps the car still has to race.
    /// </summary>
    public void UpdateLapsRemainingLabel()
    {
        if (mVehicle is not { } car || RaceHudUtility.Race is not { } race) return;
        var left = race.LapCount - car.LapsBehindLeader - car.CompletedLaps;
        lapsRemainingContainer.SetActive(tyreWidget.chosenCompound == null && !RaceHudUtility.IsTutorialRace);
        lastsUntilContainer.SetActive(tyreWidget.chosenCompound != null && !RaceHudUtility.IsTutorialRace);
        if (tyreWidget.chosenCompound is not { } compound)
        {
            lapsRemainingLabel.SetLocalisedText(left == 1 ? Texts.OneLapLeft : Texts.LapsLeft, left);
            return;
        }
        var laps = RaceHudUtility.EstimateMaxTyreLife(car.DriverOrderReceiver!.GetTyreLifeInLaps(compound));
        var lapsAfterPitStop = new NextPitStop(race, car).LapsAfterStop;
        var advice = race.PitAdvisor.GetAdvice(car);
        var areTyresPlannedForOneLap = compound == advice.Tyres && advice.PlanAfterStop.FirstTyreSetLaps == 1
            && lapsAfterPitStop > 1;
        raceEndContainer.SetActive(laps >= lapsAfterPitStop && !areTyresPlannedForOneLap);
        lapsUntilLabel.SetActive(!raceEndContainer.IsSelfActive);
        if (areTyresPlannedForOneLap)
        {
            lapsUntilLabel.SetLocalisedText(Texts.OneLapThen,
                new StringVariableParser
                    { stringValue1 = TyreSet.GetNameKey(advice.PlanAfterStop.GetBestCompoundFrom(1)) });
            return;
        }
        if (laps >= lapsAfterPitStop) return;
        var lapOfTyreChange = car.CompletedLaps + left - lapsAfterPitStop;
        if (laps < 2)
            lapsUntilLabel.SetLocalisedText(Texts.TyresGoneByLap, lapOfTyreChange + laps);
        else
            lapsUntilLabel.SetLocalisedText(Texts.LastsUntilLaps,
                lapOfTyreChange + RaceHudUtility.EstimateMinTyreLife(laps), lapOfTyreChange + laps);
    }

    protected override void OnFrame()
    {
        tyreWidget.IsAutoSelectionPaused = confirmPitButton is
            { Interactable: true, VisualState: { Hovered: true } or { Focused: true } };
        if (mVehicle is { } car && RaceHudUtility.Race is { } race && !new NextPitStop(race, car).IsOpen)
            Hide();
        else
        {
            UpdateLapsRemainingLabel();
            UpdatePitStopForecast();
        }
    }

    /// <summary>
    /// Shows how much time the chosen work costs and where the car would
    /// rejoin. Updated only twice a second, so that the numbers can be read.
    /// </summary>
    private void UpdatePitStopForecast()
    {
        if ((mSecondsUntilPitForecastUpdate -= Clock.RealDelta) > 0
            || mVehicle is not { DriverOrderReceiver: { } orders } car || RaceHudUtility.Race is not { } race)
            return;
        mSecondsUntilPitForecastUpdate = .5f;
        pitTimeAndRejoinPlaceLabel.Text = GetPitStopForecastText(race, car, orders);
    }

    private string GetPitStopForecastText(IReadOnlyRace race, ICarView car, IDriverOrderReceiver orders)
    {
        var advice = race.PitAdvisor.GetAdvice(car);
        var isAnyWorkChosen = confirmPitButton.Interactable;
        if (!isAnyWorkChosen && advice.ShouldPostponeStop) return advice.GetPostponeStopText();
        var pitForecast = PitForecast.Create(race, car,
            isAnyWorkChosen
                ? orders.EstimatePitTime(tyreWidget.chosenCompound != null, carCondition.repairToggle.On)
                : null);
        // Shortly before the pit entry, tell the player that the car can stop now, or only a lap later.
        // Near the end of the race, don't say so, because the car couldn't stop a lap later any more.
        var isLastChanceToDecide = new NextPitStop(race, car).LapsAfterStop > 1
            && car.LapProgress > orders.MaxLapProgressForPitCall - PitWarningDistanceInLaps;
        var text = orders.HasPassedPitEntry ? Localisation.Localise(Texts.RadioNextLap)
            : isLastChanceToDecide ? Localisation.Localise(Texts.RadioNowOrNextLap)
            : pitForecast.ToRadioText(advice.ShouldRiskElimination);

        // If the recommended tyres don't suit the track yet, add when they
        // will. Otherwise the player would take them for a mistake.
        return !advice.ShouldPostponeStop && pitForecast is { SecondsWaitingForCrew: < 1, DelayedTeamMate: null }
            && advice.DescribeWhenTyresSuitTrack(race) is { } change
                ? $"{text} {change}"
                : text;
    }

    /// <summary>Sends the order for the pit stop, if any work has been chosen.</summary>
    public void SetPit()
    {
        if (mVehicle is not { DriverOrderReceiver: { } orders } || !confirmPitButton.Interactable) return;
        orders.Pit(tyreWidget.chosenCompound, carCondition.repairToggle.On,
            fuelWidget.HasFuelChange ? fuelWidget.TargetFuelLaps : null);
    }

    private void OnConfirmPitButton()
    {
        // Hide the panel before giving the order, because the radio
        // message that answers the order is shown in its place.
        Hide();
        SetPit();
    }
}
