/// <summary>
/// Shows some values of one car, such as its fuel or its tyres. The panel that contains this widget has to call
/// <see cref="UpdateWidget"/>, which does nothing while the widget is hidden.
/// </summary>
public abstract class UISessionInfoWidget : UIElement
{
    protected ICarView? mVehicle;
    private UICanvasAlphaAsActive? mCanvasAlphaAsActive;

    protected override void OnCreate() => mCanvasAlphaAsActive = Get<UICanvasAlphaAsActive>();

    public virtual void SetVisibility(bool show) => SetActive(show);

    public virtual void Setup(ICarView vehicle)
    {
        mVehicle = vehicle;
        UpdateWidget();
    }

    public virtual void ClearReferences() => mVehicle = null;
    public virtual void CleanUpReferences() => mVehicle = null;
    protected virtual void UpdateWidgetImpl() { }

    public void UpdateWidget()
    {
        if (mVehicle != null && Node.IsSelfActive && mCanvasAlphaAsActive is null or { IsActive: true })
            UpdateWidgetImpl();
    }
}

/// <summary>
/// The current tyres of a car: compound, condition, how many
/// laps they last, and whether the driver saves or wears them.
/// </summary>
public class UISessionTyreInfoWidget : UISessionInfoWidget
{
    public readonly record struct DrivingStyleArrow(Node arrow, DrivingStyle drivingStyle);

    /// <summary>The condition below which tyres count as worn out, from 0 to 1.</summary>
    private const float WornOutCondition = .025f;

    public UITyreWearIcon tyreWearIcon;
    public Node tyreWarningIcon;

    /// <summary>Icons that warn of worn-out tyres, as long as a pit stop can still help.</summary>
    public Node[] tyreWarningIcons = [];
    public Label tyreWearLabel, lapsLabel;
    public DrivingStyleArrow[] drivingStyleArrows = [];
    private (int Compound, int Stops) mTyreSet = (-1, 0);

    protected override void Layout(UIBuilder ui)
    {
        ui.Put<Graphic>("Gone", out var field).Fill(-5, 0, -2, 2).GetNode(out var wornOutBackground).Hidden();
        field.CatchesTouches = false;
        field.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.Bad.Alpha(.25f), Theme.CornerRadius);
        tyreWarningIcons = [wornOutBackground];
        ui.Add(out tyreWearIcon).At(0, 4, 42, 42);
        ui.Icon("warning", 16, TextColour.Bad).At(31, -4, 16, 16).GetNode(out tyreWarningIcon).Hidden();
        drivingStyleArrows =
        [
            new(AddArrow(ui, true), DrivingStyle.SuperAttack), new(AddArrow(ui, true), DrivingStyle.Attack),
            new(AddArrow(ui, false), DrivingStyle.Conserve), new(AddArrow(ui, false), DrivingStyle.SuperConserve),
        ];
        ui.Name(out tyreWearLabel).At(47, 3, 46, 22);
        ui.Icon("lap", 12, TextColour.Faint).At(47, 29, 12, 12);
        ui.Small(out lapsLabel).At(62, 26, 33, 18).ShrinkToFit(10);
    }

    private static Node AddArrow(UIBuilder ui, bool isForHighWear)
    {
        ui.Box(arrowBox =>
        {
            arrowBox.Put<Graphic>("Disc", out var disc).Fill();
            disc.CatchesTouches = false;
            disc.Painter = static (canvas, rect) =>
                canvas.DrawDisc(rect.MidX, rect.MidY, rect.Width / 2, Theme.DarkerNavy);
            arrowBox.Icon(isForHighWear ? "up" : "down", 14, isForHighWear ? TextColour.Bad : TextColour.Good)
                .Centre(14, 14);
        }).At(24, 31, 18, 18).GetNode(out var arrow).Hidden();
        return arrow;
    }

    /// <summary>Whether the car has new tyres since the last update.</summary>
    public bool requiresUpdate => mVehicle is { } car && mTyreSet != ((int)car.Tyres, car.PitStopCount);

    protected override void UpdateWidgetImpl()
    {
        var car = mVehicle!;
        mTyreSet = ((int)car.Tyres, car.PitStopCount);
        tyreWearIcon.SetTyre(UITyreWearIcon.Mode.IconAndColor, (int)car.Tyres, car.TyreCondition);
        tyreWearLabel.Text = $"{(int)(car.TyreCondition * 100 + .5f)}%";
        UIDriverInformationHelper.SetColorToCondition(tyreWearLabel, car.TyreCondition);
        UpdateDrivingStyleArrows(car.DrivingStyle);
        var areWornOut = car.TyreCondition <= WornOutCondition;
        tyreWarningIcon.SetActive(areWornOut);
        GameUtility.SetActive(tyreWarningIcons,
            areWornOut && !car.IsGoingToPit && !car.IsInPitLane
            && car.CompletedLaps < RaceHudUtility.Race!.LapCount - 1);
        if (car.DriverOrderReceiver == null) return;
        lapsLabel.Text = RaceHudUtility.FormatTyreLifeRange(RaceHudUtility.GetTyreLapsLeft(car));
        var race = RaceHudUtility.Race!;
        lapsLabel.Color = !race.IsQualifying && race.Rules.IsRuleActive(RuleType.Pitting)
            && race.PitAdvisor.GetAdvice(car).AreTyresTooWornToFinish(race, car, car.DrivingStyle)
                ? Theme.PaleRed
                : Theme.SoftTextColour;
    }

    private void UpdateDrivingStyleArrows(DrivingStyle style)
    {
        foreach (var entry in drivingStyleArrows) entry.arrow.SetActive(entry.drivingStyle == style);
    }
}

/// <summary>
/// Shows for how many laps the fuel lasts, and how many laps of fuel will be left or
/// missing at the end of the race. In races with refuelling, a fuel gauge takes the place
/// of the second number. An arrow tells whether the engine mode saves or spends fuel.
/// </summary>
public class UISessionFuelInfoWidget : UISessionInfoWidget
{
    /// <summary>The fuel gauge.</summary>
    public UIGauge fuelLevelWidget;
    public Icon fuelWarningIcon;
    public Label fuelDeltaLabel, fuelLevelLabel;
    public Node RefuelingContainer, NoRefuelingContainer, greenFuelArrow, redFuelArrow, extraFuelState;
    private Node mLock = null!, mFuelIcon = null!, mFuelRateIcons = null!, mLaps = null!, mLapIcon = null!;
    private float mCachedLapsRemaining = -1;

    protected override void Layout(UIBuilder ui)
    {
        ui.Box(iconBox =>
        {
            iconBox.Icon(out fuelWarningIcon, "fuel", 15, TextColour.Soft).At(0, 2, 15, 15);
            iconBox.Icon("plus", 9, TextColour.Good).At(9, -2, 9, 9).GetNode(out extraFuelState);
        }).At(0, 4, 18, 18).GetNode(out mFuelIcon);
        ui.Add(out fuelLevelWidget).At(18, 3, 40, 22).GetNode(out RefuelingContainer);
        ui.Name(out fuelDeltaLabel).At(17, 3, 46, 22).GetNode(out NoRefuelingContainer);
        ui.Box(rateBox =>
        {
            rateBox.Icon("down", 13, TextColour.Good).Fill().GetNode(out greenFuelArrow);
            rateBox.Icon("up", 13, TextColour.Bad).Fill().GetNode(out redFuelArrow);
            rateBox.Icon("lock", 13, TextColour.Bad).Fill().GetNode(out mLock);
        }).At(1, 29, 13, 13).GetNode(out mFuelRateIcons);
        ui.Box(laps =>
        {
            laps.Icon("lap", 12, TextColour.Faint).At(0, 3, 12, 12).GetNode(out mLapIcon);
            laps.Small(out fuelLevelLabel).Fill(15).ShrinkToFit(10);
        }).At(17, 26, 48, 18).GetNode(out mLaps);
    }

    /// <summary>If there is little room, puts the fuel icon below the number, in place of the lap icon.</summary>
    public void SetNarrowLayout(bool isNarrow)
    {
        mFuelIcon.Rect.PlaceTopLeft(isNarrow ? 5 : 0, isNarrow ? 26 : 4, 18, 18);
        RefuelingContainer.Rect.PlaceTopLeft(isNarrow ? 5 : 18, 3, 40, 22);
        NoRefuelingContainer.Rect.PlaceTopLeft(isNarrow ? 5 : 17, 3, 46, 22);
        mFuelRateIcons.Rect.PlaceTopLeft(isNarrow ? 17 : 1, isNarrow ? 32 : 29, 13, 13);
        mLaps.Rect.PlaceTopLeft(isNarrow ? 30 : 17, 26, isNarrow ? 28 : 48, 18);
        mLapIcon.SetActive(!isNarrow);
        fuelLevelLabel.Node.Rect.Fill(isNarrow ? 0 : 15);
    }

    public override void Setup(ICarView vehicle)
    {
        mCachedLapsRemaining = -1;
        base.Setup(vehicle);
    }

    protected override void UpdateWidgetImpl()
    {
        var (car, race) = (mVehicle!, RaceHudUtility.Race!);
        var isRefuellingAllowed = race.Rules.IsRuleActive(RaceRules.RuleType.Refuelling);
        RefuelingContainer.SetActive(isRefuellingAllowed);
        NoRefuelingContainer.SetActive(!isRefuellingAllowed);
        UpdateLapRemaining(car);
        if (isRefuellingAllowed)
            SetupFuelLevel(race, car);
        else
            SetupFuelDelta(car);
        UpdateFuelArrows(car);
    }

    private void UpdateLapRemaining(ICarView car)
    {
        var laps = MathF.Round(car.FuelLapsLeft * 100, MidpointRounding.ToEven) / 100;
        if (laps == mCachedLapsRemaining) return;
        mCachedLapsRemaining = laps;
        fuelLevelLabel.Text = RaceHudUtility.FormatDecimal(Math.Max(0, laps), "0.00");
    }

    private void SetupFuelLevel(IReadOnlyRace race, ICarView car)
    {
        fuelLevelWidget.SetPinNormalizedRotation(car.FuelLevel);
        var hasEnoughFuel = car.FuelLapsLeft + car.CompletedLaps + car.LapProgress >= race.LapCount;
        ShowWarning(car.FuelLevel <= .15f && !hasEnoughFuel);
        extraFuelState.SetActive(hasEnoughFuel);
        fuelLevelLabel.Color = car.FuelLapsLeft <= 1 && !hasEnoughFuel ? Theme.Bad : Theme.SoftTextColour;
    }

    private void SetupFuelDelta(ICarView car)
    {
        var delta = car.FuelDelta;
        fuelDeltaLabel.Text = RaceHudUtility.Signed(delta);
        fuelDeltaLabel.Color = delta <= -.01f ? UIConstants.negativeColor : UIConstants.positiveColor;
        ShowWarning(delta < -1 || car.IsEngineModeLocked);
        extraFuelState.SetActive(delta > 1.5f);
    }

    private void ShowWarning(bool low) => fuelWarningIcon.Color = low ? Theme.Bad : Theme.SoftTextColour;

    /// <summary>
    /// Shows by an arrow whether the engine saves or spends fuel. A car that has to save fuel shows a lock instead.
    /// </summary>
    private void UpdateFuelArrows(ICarView car)
    {
        var fuelPerLap = car.DriverOrderReceiver?.GetFuelPerLap(car.EngineMode) ?? 1;
        mLock.SetActive(car.IsEngineModeLocked);
        greenFuelArrow.SetActive(fuelPerLap < .995f && !car.IsEngineModeLocked);
        redFuelArrow.SetActive(fuelPerLap > 1.005f && !car.IsEngineModeLocked);
    }
}

/// <summary>
/// Shows the battery charge of an electric car in per cent, and for how many laps there will be
/// charge left or missing at the end of the race. The colour of the lower icon shows the engine mode.
/// </summary>
public class UISessionBatteryInfoWidget : UISessionInfoWidget
{
    public Icon batteryImage, powerModeIcon;
    public ValueBar batterySlider;
    public Label chargeLabel, deltaLabel;

    protected override void Layout(UIBuilder ui)
    {
        ui.Icon(out batteryImage, "battery", 15).At(0, 6, 15, 15);
        ui.Name(out chargeLabel).At(17, 3, 46, 22);
        ui.Icon(out powerModeIcon, "instant", 13).At(1, 28, 13, 13);
        ui.Small(out deltaLabel).At(17, 26, 46, 18);
        ui.Bar(out batterySlider, 3).At(0, 47, 60, 3);
    }

    protected override void UpdateWidgetImpl()
    {
        var car = mVehicle!;
        batterySlider.Value = car.FuelLevel;
        chargeLabel.Text = $"{(int)(car.FuelLevel * 100 + .5f)}%";
        chargeLabel.Color = batteryImage.Color = batterySlider.Color = GetChargeColour(car.FuelDelta);
        deltaLabel.Text = RaceHudUtility.Signed(car.FuelDelta);
        powerModeIcon.Color = UIColors.instance.GetEngineModeColor(car.EngineMode);
    }

    /// <summary>The colour that shows whether the battery charge lasts until the end of the race.</summary>
    public static SkiaSharp.SKColor GetChargeColour(float chargeSurplusInLaps) => chargeSurplusInLaps switch
    {
        < -.3f => UIConstants.batteryChargeLow,
        > .1f => UIConstants.batteryChargeHigh,
        _ => UIConstants.batteryChargeNormal,
    };
}

/// <summary>The gaps to the cars ahead and behind, in seconds. In qualifying, only the gap to the leader.</summary>
public class UISessionLapTimeInfoWidget : UISessionInfoWidget
{
    public Label firstTimeLabel, secondTimeLabel;

    protected override void Layout(UIBuilder ui)
    {
        ui.Icon("up", 12, TextColour.Faint).At(0, 8, 12, 12);
        ui.Text(out firstTimeLabel, "", TextStyles.SlantedNameSmall).At(16, 5, 46, 18).ShrinkToFit(12);
        ui.Icon("down", 12, TextColour.Faint).At(0, 29, 12, 12);
        ui.Text(out secondTimeLabel, "", TextStyles.SlantedNameSmall, TextColour.Soft).At(16, 26, 46, 18)
            .ShrinkToFit(12);
    }

    protected override void UpdateWidgetImpl()
    {
        if (RaceHudUtility.Race is { IsQualifying: true })
            UpdateQualifyingTimings(mVehicle!);
        else
            UpdateRaceTimings(mVehicle!);
    }

    /// <summary>
    /// Shows only the gap to the leader. The gaps to the cars ahead and behind don't matter in qualifying.
    /// </summary>
    private void UpdateQualifyingTimings(ICarView car)
    {
        firstTimeLabel.Text = "";
        secondTimeLabel.Text = RaceHudUtility.FormatGap(car.GapToLeader);
    }

    private void UpdateRaceTimings(ICarView car)
    {
        firstTimeLabel.Text = RaceHudUtility.FormatGap(car.GapToCarAhead, showsThousandths: true);
        secondTimeLabel.Text = RaceHudUtility.FormatGap(car.GapToCarBehind, showsThousandths: true);
    }
}

/// <summary>The car's condition, and below which condition its engine mode harms the car.</summary>
public class UISessionReliabilityInfoWidget : UISessionInfoWidget
{
    public const float ConditionWarningLimit = .2f;

    public UIReliabilityWidget widget;
    public Node warningState;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put<Graphic>("Warning", out var warning).Fill().GetNode(out warningState).Hidden();
        warning.CatchesTouches = false;
        warning.Painter = static (canvas, rect) => canvas.Outline(rect, Theme.Bad, 1.5f, Theme.CornerRadius);
        ui.Add(out widget).Fill();
    }

    protected override void UpdateWidgetImpl()
    {
        var car = mVehicle!;
        widget.SetData(car.CarCondition, car.EngineMode, car);
        warningState.SetActive(car.CarCondition < ConditionWarningLimit);
    }
}

/// <summary>The car's condition, on a background whose colour depends on it.</summary>
public class UISessionCarConditionInfoWidget : UISessionInfoWidget
{
    public Image carConditionColor;
    public Icon carIcon;
    public Label carConditionLabel;
    public Node warningState;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Colour", out carConditionColor).Fill();
        ui.Icon(out carIcon, "spanner", 14).At(5, 4, 14, 14);
        ui.Text(out carConditionLabel, "", TextStyles.NameSmall, alignment: Align.End).Fill(20, 0, 6);
        ui.Icon("warning", 14, TextColour.Bad).Right(-7, -7, 14, 14).GetNode(out warningState);
    }

    protected override void UpdateWidgetImpl()
    {
        var condition = mVehicle!.CarCondition;
        carConditionLabel.Text = $"{RaceHudUtility.ToWholePercent(condition)}%";
        carConditionColor.Color = MultiplayerVehicleData.GetCarConditionColor(condition);
        carConditionLabel.Color = carIcon.Color = MultiplayerVehicleData.GetCarConditionTextColor(condition);
        warningState.SetActive(condition <= UISessionReliabilityInfoWidget.ConditionWarningLimit);
    }
}

/// <summary>
/// How long a car has been in the pit lane, and how long its crew has worked on it. Update the widget every frame.
/// </summary>
public class UISessionPitLaneInfoWidget : UISessionInfoWidget
{
    public Label pitlaneTime, pitStopTime;
    private float mElapsedPitLaneSeconds, mElapsedPitStopSeconds;

    protected override void Layout(UIBuilder ui)
    {
        ui.Icon("pit", 14, TextColour.Soft).At(0, 7, 14, 14);
        ui.Text(out pitlaneTime, "", TextStyles.SlantedNameSmall).At(19, 5, 44, 18);
        ui.Icon("spanner", 14, TextColour.Soft).At(0, 28, 14, 14);
        ui.Text(out pitStopTime, "", TextStyles.SlantedNameSmall, TextColour.Soft).At(19, 26, 44, 18);
    }

    public override void SetVisibility(bool show)
    {
        if (show && !Node.IsSelfActive) mElapsedPitLaneSeconds = mElapsedPitStopSeconds = 0;
        base.SetVisibility(show);
    }

    protected override void UpdateWidgetImpl()
    {
        mElapsedPitLaneSeconds += RaceHudUtility.DeltaTime;
        var totalPitStopSeconds = mVehicle!.DriverOrderReceiver?.PitTime ?? float.MaxValue;
        if (mVehicle.IsBeingServiced)
            mElapsedPitStopSeconds = Math.Min(mElapsedPitStopSeconds + RaceHudUtility.DeltaTime, totalPitStopSeconds);
        else if (mElapsedPitStopSeconds > 0) mElapsedPitStopSeconds = totalPitStopSeconds;
        pitlaneTime.Text = RaceHudUtility.Seconds(mElapsedPitLaneSeconds);
        pitStopTime.Text = RaceHudUtility.Seconds(mElapsedPitStopSeconds);
    }
}

/// <summary>
/// A car's condition as a percentage and as a bar. The red part of the bar is where the engine mode harms the car.
/// </summary>
public class UIReliabilityWidget : UIElement
{
    public Label reliabilityPercentagelabel;
    public ValueBar greenSlider, redSlider;
    public Icon greenZoneArrow, redZoneArrow;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put<Graphic>("Backing", out var backing).Fill();
        backing.CatchesTouches = false;
        backing.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.DarkerNavy.Alpha(.88f), 3);
        ui.Icon(out greenZoneArrow, "spanner", 11, TextColour.Soft).At(4, 4, 11, 11);
        ui.Icon(out redZoneArrow, "warning", 11, TextColour.Bad).At(4, 4, 11, 11).Hidden();
        ui.Text(out reliabilityPercentagelabel, "", TextStyles.Small, alignment: Align.End).AlongTop(16, 1, 14, 4);
        ui.Bar(out greenSlider, 2).AlongBottom(2, 2, 4, 4);
        ui.Bar(out redSlider, 2).AlongBottom(2, 2, 4, 4);
        redSlider.Color = Theme.Bad;
        redSlider.GrooveColour = default;
    }

    public void SetData(float condition, EngineMode mode, ICarView? vehicle)
    {
        var redZone = Math.Min(vehicle?.DriverOrderReceiver?.GetMinSafeCarCondition(mode) ?? 0, condition);
        reliabilityPercentagelabel.Text = $"{RaceHudUtility.ToWholePercent(condition)}%";
        greenSlider.Value = condition;
        redSlider.Value = redZone;
        greenZoneArrow.SetActive(redZone < condition);
        redZoneArrow.SetActive(condition <= redZone);
    }
}

/// <summary>A gauge with a needle.</summary>
public class UIGauge : UIElement
{
    private const float Min = 0, Max = 180;

    public float pinOffsetFactor = 11;
    public bool clockWiseRotation = true;
    public Graphic pin;
    private Graphic mDialGraphic = null!;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Scale", out mDialGraphic).Fill();
        mDialGraphic.CatchesTouches = false;
        mDialGraphic.Painter = static (canvas, rect) =>
        {
            using var arcPaint = new SkiaSharp.SKPaint
            {
                IsAntialias = true, Style = SkiaSharp.SKPaintStyle.Stroke, StrokeWidth = 4,
                Color = Theme.Bone.Alpha(.3f)
            };
            canvas.DrawArc(ShapeUtility.At(4, 4, rect.Width - 8, (rect.Height - 6) * 2), 180, 180, false, arcPaint);
        };
        ui.Put("Pin", out pin).Fill();
        pin.CatchesTouches = false;
        pin.Node.Rect.Pivot = new(.5f, 0);
        pin.Painter = static (canvas, rect) =>
        {
            canvas.Fill(ShapeUtility.At(6, rect.Height - 4, rect.MidX - 6, 3), Theme.Bone, 1.5f);
            canvas.DrawDisc(rect.MidX, rect.Height - 2.5f, 4, Theme.Bone);
        };
    }

    /// <param name="value">
    /// The value to which the needle points, from 0 at the left end of the gauge to 1 at the right end.
    /// </param>
    public void SetPinNormalizedRotation(float value)
    {
        var from = Min + pinOffsetFactor;
        var to = Max - pinOffsetFactor;
        var angle = from + (to - from) * Math.Clamp(value, 0, 1);
        pin.Node.Rect.Rotation = clockWiseRotation ? -angle : angle;
    }
}
