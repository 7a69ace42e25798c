/// <summary>One car of the race at a glance: place, tyres, fuel, condition and how hard it is driven.</summary>
public class UIDriverCurrentSessionDetails : UIElement
{
    public Label driverPositionLabel, driverStatus, carNumber;
    public UISessionTyreInfoWidget tyreInfo;
    public UISessionFuelInfoWidget fuelInfo;
    public UISessionCarConditionInfoWidget carConditionInfo;
    public UISessionLapTimeInfoWidget lapTimeInfo;
    public UISessionStaminaWidget staminaWidget;
    public UIEngineModeIcon engineModeIcon;
    public UIDrivingStyleIcon drivingStyleIcon;

    /// <summary>The car's time in the pit lane. In qualifying, the car's set-up is shown instead.</summary>
    public UISessionPitLaneInfoWidget pitInfoContainer;
    /// <summary>
    /// Lies with sendingCarOutWidget inside setupInfoContainer, so showing or hiding that node
    /// covers both.
    /// </summary>
    public UISessionSetupImpactWidget bodyWorkTimeCost;
    public UISessionSendingOutInfoWidget sendingCarOutWidget;
    public Node setupInfoContainer;
    /// <summary>
    /// Null until Setup runs. Until then RefreshStrategyIcons does nothing and SetupDriverStatus
    /// writes the on-track text.
    /// </summary>
    private ICarView? mVehicle;

    protected override void Layout(UIBuilder ui) => ui.Row(row =>
    {
        row.Text(out driverPositionLabel, "", TextStyles.Title).Width(72);
        row.Column(nameColumn =>
        {
            nameColumn.Name(out carNumber);
            nameColumn.Small(out driverStatus);
        }, 0, Align.Centre).Width(90);
        row.Add(out tyreInfo).Size(96, 52);
        row.Add(out fuelInfo).Size(96, 52);
        row.Add(out carConditionInfo).Size(64, 22);
        row.Add(out lapTimeInfo).Size(96, 52);
        row.Box(icons =>
        {
            icons.Add(out engineModeIcon).At(0, 4, 22, 22);
            icons.Add(out drivingStyleIcon).At(0, 30, 22, 22);
        }).Size(24, 56);
        row.Add(out pitInfoContainer).Size(64, 52);
        row.Box(setup =>
        {
            setup.Add(out bodyWorkTimeCost).AlongTop(24);
            setup.Add(out sendingCarOutWidget).AlongBottom(26);
        }).Size(64, 52).GetNode(out setupInfoContainer);
        row.Add(out staminaWidget).Size(96, 20).Hidden();
    }, 12).Pad(16, 0, 16, 0).Fill().On(Surface.Panel);

    /// <param name="isSetup">
    /// Whether to show the car's set-up instead of fuel, condition and modes, which don't matter in qualifying.
    /// </param>
    public void Setup(ICarView vehicle, bool isSetup)
    {
        // Has to come before the calls below, because RefreshStrategyIcons and SetupDriverStatus
        // take the car from this field.
        mVehicle = vehicle;
        carNumber.SetLocalisedText(vehicle.TeamCarIndex == 0 ? Texts.Car1 : Texts.Car2);
        // No other method here writes the place, so Setup has to run again when the car gains or
        // loses one.
        driverPositionLabel.Text = GameUtility.OrdinalString(vehicle.Position);
        // Comes before the loop because Setup of a UISessionInfoWidget ends in UpdateWidget, which
        // skips a hidden widget. In the reverse order, a widget that is just being shown would
        // keep its old values until its next update.
        RefreshVisibility(isSetup);
        foreach (var infoWidget in new UISessionInfoWidget[]
            {
                tyreInfo, fuelInfo, carConditionInfo, lapTimeInfo,
                pitInfoContainer, bodyWorkTimeCost, sendingCarOutWidget, staminaWidget
            })
            infoWidget.Setup(vehicle);
        RefreshStrategyIcons();
        SetupDriverStatus();
    }

    /// <summary>
    /// Can also be called alone to switch the view. Leaving the set-up view restarts the pit lane
    /// times at zero, because pitInfoContainer clears them when it goes from hidden to shown;
    /// repeating a call with the same value keeps them.
    /// </summary>
    public void RefreshVisibility(bool isSetup)
    {
        engineModeIcon.SetActive(!isSetup);
        drivingStyleIcon.SetActive(!isSetup);
        pitInfoContainer.SetVisibility(!isSetup);
        setupInfoContainer.SetActive(isSetup);
        staminaWidget.SetVisibility(false);
        fuelInfo.SetVisibility(!isSetup);
        carConditionInfo.SetVisibility(!isSetup);
        lapTimeInfo.SetVisibility(true);
        tyreInfo.SetVisibility(true);
    }

    public void RefreshStrategyIcons()
    {
        if (mVehicle is not { } car) return;
        engineModeIcon.SetupIconSmallHUD(car.EngineMode);
        drivingStyleIcon.SetupIcon(car.DrivingStyle);
    }

    /// <summary>
    /// Needs both conditions for the garage text: in the pit lane, a car at speed .5 is in the
    /// garage, but one at speed 20 is on track.
    /// </summary>
    public void SetupDriverStatus() =>
        driverStatus.SetLocalisedText(mVehicle is { IsInPitLane: true, Speed: < 1 }
            ? Texts.InTheGarage
            : Texts.OnTrack);
}

/// <summary>The stamina of a driver. Always hidden, because drivers don't tire.</summary>
public class UIDriverStaminaWidget : UIElement
{
    public ValueBar maximumStaminaSlider, currentStaminaSlider;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(96, 20);
        ui.Bar(out maximumStaminaSlider).AlongTop(6);
        // Takes the same strip as maximumStaminaSlider, so the two bars overlap.
        ui.Bar(out currentStaminaSlider).AlongTop(6);
    }
}
