using VLTShared;

/// <summary>A read-out of one car. Its owner says when it is drawn; while it is hidden it costs nothing.</summary>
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
        if (mVehicle != null && Node.ActiveSelf && mCanvasAlphaAsActive is null or { IsActive: true }) UpdateWidgetImpl();
    }
}

/// <summary>The fitted set: compound, condition, and how many laps it still has.</summary>
public class UISessionTyreInfoWidget : UISessionInfoWidget
{
    /// <summary>From here on a tyre has nothing left to give.</summary>
    private const float Gone = .025f;

    public UITyreWearIcon tyreWearIcon;
    public Icon tyreWarningIcon;
    public Label tyreWearLabel, lapsLabel;
    private (int Compound, int Stops) mTyreSet = (-1, 0);

    protected override void Layout(Ui ui)
    {
        ui.Add(out tyreWearIcon).At(0, 2, 46, 46);
        ui.Icon(out tyreWarningIcon, "warning", 20, Ink.Bad).At(29, 0, 20, 20).Hidden();
        ui.Name(out tyreWearLabel).At(51, 3, 46, 22);
        ui.Small(out lapsLabel).At(51, 26, 46, 18).Shrinks(10);
    }

    /// <summary>There is another set on the car than the one shown.</summary>
    public bool requiresUpdate => mVehicle is { } car && mTyreSet != ((int)car.Tyres, car.Stops);

    protected override void UpdateWidgetImpl()
    {
        var car = mVehicle!;
        mTyreSet = ((int)car.Tyres, car.Stops);
        tyreWearIcon.SetTyre(UITyreWearIcon.Mode.IconAndColor, (int)car.Tyres, car.TyreCondition);
        tyreWearLabel.Text = $"{(int)(car.TyreCondition * 100 + .5f)}%";
        UIDriverInformationHelper.SetColorToCondition(tyreWearLabel, car.TyreCondition);
        tyreWarningIcon.SetActive(car.TyreCondition <= Gone && !car.IsGoingToPit && !car.IsInPitLane);
        if (car.Orders is { } own) RaceDisplay.SayLaps(lapsLabel, car.TyreCondition / Math.Max(own.GetWearPerLap(car.DrivingStyle), .001f));
    }
}

/// <summary>Laps of fuel that will be left, or missing, at the flag; those in the tank where it can be filled up.</summary>
public class UISessionFuelInfoWidget : UISessionInfoWidget
{
    public Icon fuelWarningIcon, extraFuelState;
    public Label fuelDeltaLabel, fuelLevelLabel;
    private float mCachedLapsRemaining = -1;

    protected override void Layout(Ui ui)
    {
        ui.Icon(out fuelWarningIcon, "fuel", 15, Ink.Soft).At(0, 6, 15, 15);
        ui.Name(out fuelDeltaLabel).At(17, 3, 46, 22);
        ui.Icon(out extraFuelState, "chequered", 14, Ink.Soft).At(0, 28, 14, 14);
        ui.Small(out fuelLevelLabel, Texts.Laps).At(18, 26, 44, 18).Shrinks(10);
    }

    /// <summary>Where there is little room the figure has to do.</summary>
    public void ShowSign(bool show)
    {
        fuelWarningIcon.SetActive(show);
        fuelDeltaLabel.Node.Rect.TopLeft(show ? 17 : 1, 3, 46, 22);
        fuelLevelLabel.SetActive(show);
    }

    public override void Setup(ICarView vehicle)
    {
        mCachedLapsRemaining = -1;
        base.Setup(vehicle);
    }

    protected override void UpdateWidgetImpl()
    {
        var (car, race) = (mVehicle!, RaceDisplay.Race!);
        if (race.Rules.IsRuleActive(RaceRules.RuleType.Refuelling)) UpdateLapRemaining(race, car);
        else SetupFuelDelta(car);
    }

    private void UpdateLapRemaining(IRaceView race, ICarView car)
    {
        var reaches = car.FuelLaps + car.Lap + car.LapProgress >= race.LapCount;
        extraFuelState.SetActive(reaches);
        fuelWarningIcon.Color = car.FuelLevel <= .15f && !reaches ? Theme.Bad : Theme.Bone2;
        var laps = MathF.Round(car.FuelLaps * 100, MidpointRounding.ToEven) / 100;
        if (laps == mCachedLapsRemaining) return;
        mCachedLapsRemaining = laps;
        fuelDeltaLabel.Text = RaceDisplay.Decimal(Math.Max(0, laps), "0.0");
        fuelDeltaLabel.Color = car.FuelLaps <= 1 && !reaches ? Theme.Bad : Theme.Bone;
    }

    /// <summary>A car that saves fuel on its own wears a lock.</summary>
    private void SetupFuelDelta(ICarView car)
    {
        var delta = car.FuelDelta;
        fuelDeltaLabel.Text = RaceDisplay.Signed(delta);
        fuelDeltaLabel.Color = delta <= -.01f ? UIConstants.negativeColor : UIConstants.positiveColor;
        fuelWarningIcon.Color = delta < -1 || car.IsFuelLocked ? Theme.Bad : Theme.Bone2;
        (extraFuelState.Name, extraFuelState.Color) = car.IsFuelLocked ? ("lock", Theme.Bad) : ("chequered", Theme.Bone2);
    }
}

/// <summary>What is left in the battery of an electric car.</summary>
public class UISessionBatteryInfoWidget : UISessionInfoWidget
{
    public Icon batteryImage;
    public Label chargeLabel, deltaLabel;

    protected override void Layout(Ui ui)
    {
        ui.Icon(out batteryImage, "battery", 15).At(0, 6, 15, 15);
        ui.Name(out chargeLabel).At(17, 3, 46, 22);
        ui.Small(out deltaLabel).At(1, 26, 62, 18);
    }

    protected override void UpdateWidgetImpl()
    {
        var car = mVehicle!;
        chargeLabel.Text = $"{(int)(car.FuelLevel * 100 + .5f)}%";
        chargeLabel.Color = batteryImage.Color = ColourOf(car.FuelDelta);
        deltaLabel.Text = RaceDisplay.Signed(car.FuelDelta);
    }

    /// <summary>Whether the charge lasts.</summary>
    public static SkiaSharp.SKColor ColourOf(float lapDelta) =>
        lapDelta < -.3f ? UIConstants.batteryChargeLow : lapDelta > .1f ? UIConstants.batteryChargeHigh : UIConstants.batteryChargeNormal;
}

/// <summary>Seconds to the cars before and behind.</summary>
public class UISessionLapTimeInfoWidget : UISessionInfoWidget
{
    public Label firstTimeLabel, secondTimeLabel;

    protected override void Layout(Ui ui)
    {
        ui.Icon("up", 12, Ink.Faint).At(0, 8, 12, 12);
        ui.Text(out firstTimeLabel, "", Cut.LiveS).At(16, 5, 46, 18);
        ui.Icon("down", 12, Ink.Faint).At(0, 29, 12, 12);
        ui.Text(out secondTimeLabel, "", Cut.LiveS, Ink.Soft).At(16, 26, 46, 18);
    }

    protected override void UpdateWidgetImpl() => UpdateRaceTimings(mVehicle!);

    private void UpdateRaceTimings(ICarView car)
    {
        firstTimeLabel.Text = car.Position == 1 ? "-" : RaceDisplay.Decimal(car.GapToAhead, "0.0");
        secondTimeLabel.Text = car.GapToBehind == 0 ? "-" : RaceDisplay.Decimal(car.GapToBehind, "0.0");
    }
}

/// <summary>How whole the car is, and how much of that its engine mode asks for.</summary>
public class UISessionReliabilityInfoWidget : UISessionInfoWidget
{
    private const float Worrying = .2f;

    public UIReliabilityWidget widget;
    public Node warningState;

    protected override void Layout(Ui ui)
    {
        ui.Put<Graphic>("Warning", out var warning).Fill().As(out warningState).Hidden();
        warning.CatchesTouches = false;
        warning.Painter = static (canvas, rect) => canvas.Outline(rect, Theme.Bad, 1.5f, Theme.Corner);
        ui.Add(out widget).Fill();
    }

    protected override void UpdateWidgetImpl()
    {
        var car = mVehicle!;
        widget.SetData(car.CarCondition, car.EngineMode, car);
        warningState.SetActive(car.CarCondition < Worrying);
    }
}

/// <summary>A car's condition in percent and as a bar, with the part in which an engine mode would harm it.</summary>
public class UIReliabilityWidget : UIElement
{
    public Label reliabilityPercentagelabel;
    public Bar greenSlider, redSlider;
    public Icon greenZoneArrow, redZoneArrow;

    protected override void Layout(Ui ui)
    {
        ui.Put<Graphic>("Backing", out var backing).Fill();
        backing.CatchesTouches = false;
        backing.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.Ink1.Alpha(.88f), 3);
        ui.Icon(out greenZoneArrow, "spanner", 11, Ink.Soft).At(4, 4, 11, 11);
        ui.Icon(out redZoneArrow, "warning", 11, Ink.Bad).At(4, 4, 11, 11).Hidden();
        ui.Text(out reliabilityPercentagelabel, "", Cut.Small, align: Align.End).Along(16, 1, 14, 4);
        ui.Bar(out greenSlider, 2).AlongFoot(2, 2, 4, 4);
        ui.Bar(out redSlider, 2).AlongFoot(2, 2, 4, 4);
        redSlider.Color = Theme.Bad;
        redSlider.HasGroove = false;
    }

    public void SetData(float condition, EngineMode mode, ICarView? vehicle)
    {
        var redZone = Math.Min(vehicle?.Orders?.GetRedZone(mode) ?? 0, condition);
        reliabilityPercentagelabel.Text = $"{Math.Clamp((int)MathF.Round(condition * 100), 0, 100)}%";
        greenSlider.Value = condition;
        redSlider.Value = redZone;
        greenZoneArrow.SetActive(redZone < condition);
        redZoneArrow.SetActive(condition <= redZone);
    }
}

/// <summary>A needle between two ends.</summary>
public class UIGauge : UIElement
{
    private const float Least = 0, Most = 180;

    public float pinOffsetFactor = 11;
    public bool clockWiseRotation = true;
    public Graphic pin;
    private Graphic _scale = null!;

    protected override void Layout(Ui ui)
    {
        ui.Put("Scale", out _scale).Fill();
        _scale.CatchesTouches = false;
        _scale.Painter = static (canvas, rect) =>
        {
            using var paint = new SkiaSharp.SKPaint { IsAntialias = true, Style = SkiaSharp.SKPaintStyle.Stroke, StrokeWidth = 4, Color = Theme.Bone.Alpha(.3f) };
            canvas.DrawArc(Shapes.At(4, 4, rect.Width - 8, (rect.Height - 6) * 2), 180, 180, false, paint);
        };
        ui.Put("Pin", out pin).Fill();
        pin.CatchesTouches = false;
        pin.Node.Rect.Pivot = new(.5f, 0);
        pin.Painter = static (canvas, rect) =>
        {
            canvas.Fill(Shapes.At(6, rect.Height - 4, rect.MidX - 6, 3), Theme.Bone, 1.5f);
            canvas.Disc(rect.MidX, rect.Height - 2.5f, 4, Theme.Bone);
        };
    }

    /// <param name="value">0 at the left end, 1 at the right one.</param>
    public void SetPinNormalizedRotation(float value)
    {
        var (from, to) = (Least + pinOffsetFactor, Most - pinOffsetFactor);
        var angle = from + (to - from) * Math.Clamp(value, 0, 1);
        pin.Node.Rect.Rotation = clockWiseRotation ? -angle : angle;
    }
}
