/*
 * Runs the pop-ups over the cars' consoles in a race: engine mode and driving style, energy, pit
 * work, the stop in progress, the crew's question and the radio message. A choice panel is handed
 * a car, fills its controls from the car's state and goes through ShowPanel, which closes whatever
 * must give way and then calls Open. Its buttons turn the choice into an order on the car's Orders
 * and hide the panel. The stop in progress opens itself when the car is served. Radio messages
 * stay outside the manager and keep their own mode and timer.
 */
using SkiaSharp;
using VLTShared;
using Compound = VLTShared.TyreSet.Compound;

/// <summary>Lets one choice be open at a time, for both cars together.</summary>
public class UIDriverPanelManager : Component
{
    public SessionHUD sessionHUD = null!;
    /// <summary>
    /// The first list holds what CloseAll and the back key may close. The second adds the
    /// pitProgressPanel of each console, which counts for isAnyOpen but stays up when a choice
    /// opens or closes.
    /// </summary>
    private readonly List<UIDriverPanel> mAutoHidePanels = [], mAllPanels = [];

    public bool isAnyOpen => mAllPanels.Exists(panel => panel.isOn);

    /// <summary>
    /// Run once, after the consoles have their panels: the lists are built here and not looked up
    /// again, and a second run would enter each panel twice.
    /// </summary>
    public void OnStart()
    {
        foreach (var console in sessionHUD.sessionDriverWidgets)
            mAutoHidePanels.AddRange([console.stylePanel, console.enginePanel, console.energyPanel, console.pitWidget, console.dilemmaPanel]);
        mAllPanels.AddRange(mAutoHidePanels);
        mAllPanels.AddRange(sessionHUD.sessionDriverWidgets.Select(console => console.pitProgressPanel));
        // SetActive is used in place of Hide so that the start makes no sound and leaves the
        // camera alone.
        mAllPanels.ForEach(panel => panel.SetActive(false));
    }

    /// <summary>A question never covers anything; the work on one car runs beside a choice for the other.</summary>
    public void ShowPanel(UIDriverPanel panel, ICarView car)
    {
        if (car.HasFinished) return;
        // isAnyOpen also counts a stop in progress, so a question is dropped, not queued, while
        // the crew works on either car.
        if (panel is UIDilemmaPanel && isAnyOpen) return;
        // A stop in progress removes just the questions. With the engine choice open for one car,
        // a stop on the other leaves both panels up; any other kind of panel first closes the
        // choices of both cars.
        if (panel is UIPitPanelInfoWidget)
            foreach (var dilemma in mAutoHidePanels.OfType<UIDilemmaPanel>().Where(dilemma => dilemma.isOn)) dilemma.Hide();
        else CloseAll();
        panel.Open(car);
    }

    public void CloseAll()
    {
        foreach (var panel in mAutoHidePanels) if (panel.isOn) panel.Hide();
    }

    protected override void OnFrame()
    {
        // UseBack comes last, so the back key is asked for only when there is a panel to close and
        // no tutorial runs. An open stop panel alone does not count.
        if (mAutoHidePanels.Exists(panel => panel.isOn) && !RaceDisplay.IsTutorial && Input.UseBack()) CloseAll();
    }
}

/// <summary>A pop-up over a car's console. The camera turns to the car that it speaks of.</summary>
public abstract class UIDriverPanel : UIElement
{
    /// <summary>
    /// The node's own active flag is the one record of being open, so there is no second flag to
    /// keep in step.
    /// </summary>
    public bool isOn => Node.ActiveSelf;

    /// <summary>
    /// Tells Open whether to make the camera follow the car. The look bias is set either way.
    /// </summary>
    protected virtual bool FocusesCamera => true;

    public void Open(ICarView car)
    {
        SetActive(true);
        UIGame.Current.PlaySound("screenTransition");
        // Follow comes before SetBias, which judges the camera by its target and kind and so must
        // see the state that Follow leaves.
        if (FocusesCamera && !car.IsFollowed) car.Follow();
        SetBias(car.CarOfTeam == 0 ? CarLockCameraBehaviour.LookBias.Down : CarLockCameraBehaviour.LookBias.Up);
    }

    public virtual void Hide()
    {
        // Without this test, hiding a closed panel would play the sound and clear the look bias
        // that an open one had set.
        if (!isOn) return;
        SetActive(false);
        UIGame.Current.PlaySound("screenTransition");
        SetBias(CarLockCameraBehaviour.LookBias.None);
    }

    /// <summary>Keeps the car in the free part of the picture.</summary>
    private static void SetBias(CarLockCameraBehaviour.LookBias bias)
    {
        // IsActive is tested before App.instance is touched, and a camera without a target has
        // nothing to keep in view, so the bias is then left as it is.
        if (RaceDisplay.Shown != null || !App.IsActive() || App.instance.sessionCameraManager?.target == null) return;
        var camera = App.instance.sessionCameraManager.cameraController;
        // The cast holds only for the CarLock behaviour; under any other camera type the call does
        // nothing.
        if (camera.type == SessionCameraController.Behaviour.CarLock)
            ((CarLockCameraBehaviour)camera.GetBehaviour(SessionCameraController.Behaviour.CarLock)).SetLookBias(bias);
    }

    /// <summary>Title at the left, a cross at the right.</summary>
    protected static Ui Head(Ui ui, string title, out Button close)
    {
        ui.Node.Add<SurfaceLook>().Kind = Surface.Panel;
        ui.Name(title).Along(28, 10, 16, 60);
        ui.IconButton(out close, "close", 32, ButtonKind.Bare).Right(8, 8, 32, 32);
        return ui;
    }
}

/// <summary>Driving styles or engine modes, each with what it gives and what it takes.</summary>
public class UISessionDriverStrategyPanel : UIDriverPanel
{
    public enum Mode { DrivingStyle, EngineMode }

    /// <summary>From the most careful to the hardest.</summary>
    private static readonly EngineMode[] defaultUIOrder =
    [
        EngineMode.EcoMode, EngineMode.SuperCharge, EngineMode.SuperLow, EngineMode.ERSDiverterLow, EngineMode.Low, EngineMode.Durable, EngineMode.Charge,
        EngineMode.Medium, EngineMode.High, EngineMode.SuperDurable, EngineMode.DurableOvertake, EngineMode.Overtake, EngineMode.ERSDiverter,
        EngineMode.SuperOvertake, EngineMode.Overcharge,
    ];

    public Label title;
    public Button closeButton;
    public UIModeOptionButton[] options = [];
    private UIDriverPanelManager _panels = null!;
    private ICarView? mVehicle;
    private Mode mMode;
    private float mUpdateTimer;

    protected override void Layout(Ui ui)
    {
        // The title here changes with the mode and Head does not hand out its label, so Head gets
        // an empty one and a label of the panel's own is laid in the same place.
        Head(ui, "", out closeButton);
        ui.Name(out title).Along(28, 10, 16, 60);
        ui.Row(row =>
        {
            options = row.Many<UIModeOptionButton>(5);
            foreach (var option in options) new Placed(option.Node).Grow();
        }, 8, stretch: true).Fill(10, 46, 10, 10);
    }

    public void OnStart(UIDriverPanelManager panels)
    {
        _panels = panels;
        closeButton.Clicked.Add(Close);
        // The handler holds the button, not a mode. Choose reads Value at the moment of the press,
        // so Refresh may give the button another meaning without a new handler.
        foreach (var option in options) option.button.Clicked.Add(() => Choose(option));
    }

    public bool IsOpen() => isOn;

    public void Open(ICarView car, Mode mode)
    {
        // ShowPanel refuses a finished car too, but testing here keeps the car, mode and title of
        // the last opening untouched.
        if (car.HasFinished || car.Orders == null) return;
        (mVehicle, mMode) = (car, mode);
        title.Say(mode == Mode.EngineMode ? Texts.ChooseEngineMode : Texts.ChooseDrivingStyle);
        Refresh();
        // ShowPanel calls the inherited Open with one argument, not this method, so the two do not
        // call each other in a circle.
        _panels.ShowPanel(this, car);
    }

    private void Refresh()
    {
        if (mVehicle?.Orders is not { } own) return;
        var race = RaceDisplay.Race!;
        // Counts the part of the lap already driven. With 50 laps, Lap 30 and LapProgress 0.25,
        // 19.75 laps are left.
        var lapsLeft = race.LapCount - mVehicle.Lap - mVehicle.LapProgress;
        if (mMode == Mode.DrivingStyle)
        {
            Fill(own.DrivingStyles, (option, style) =>
            {
                var wear = own.GetWearPerLap(style);
                // Wear is a share of the tyre, shown as a loss: 0.04 a lap reads "-4%". A
                // condition of 0.8 then lasts 20 laps, which covers 19.75, so the note says that
                // the tyres reach the end.
                option.Show(RaceDisplay.StyleIcon(style), SimLocalisation.GetDrivingStyleID(style), RaceDisplay.StyleColour(style), $"{wear * -100:0}%", mVehicle.DrivingStyle == style,
                    mVehicle.TyreCondition / wear >= lapsLeft ? Texts.ToRaceEnd : "");
                option.Value = (int)style;
            });
            return;
        }
        Fill([.. defaultUIOrder.Where(own.EngineModes.Contains)], (option, mode) =>
        {
            // The figure is what the mode saves against a use of 1 a lap: 0.9 gives 0.1 to the
            // good, 1.1 gives 0.1 to the bad.
            option.Show("engine", SimLocalisation.GetEningeModeID(mode), RaceDisplay.EngineColour(mode), RaceDisplay.Signed(1 - own.GetFuelPerLap(mode)), mVehicle.EngineMode == mode,
                SimLocalisation.GetEningeModePowerID(mode));
            option.Value = (int)mode;
        });
    }

    /// <summary>
    /// Buttons beyond the values are hidden, and values beyond the five buttons are dropped without
    /// a word, so the order of the list decides which ones are seen.
    /// </summary>
    private void Fill<T>(IReadOnlyList<T> values, Action<UIModeOptionButton, T> show)
    {
        for (var i = 0; i < options.Length; i++)
        {
            options[i].SetActive(i < values.Count);
            if (i < values.Count) show(options[i], values[i]);
        }
    }

    protected override void OnFrame()
    {
        // The timer starts at zero, so the first frame refreshes and later ones wait half a
        // second. This keeps figures and highlight in step with the car while the panel is open.
        mUpdateTimer -= Clock.RealDelta;
        if (mUpdateTimer > 0) return;
        mUpdateTimer = .5f;
        Refresh();
    }

    /// <summary>One order for one opening; the mode that is on already needs none.</summary>
    private void Choose(UIModeOptionButton option)
    {
        if (mVehicle is { Orders: { } own } car)
        {
            // Drive takes engine and style together, so the one not being chosen is passed on as
            // the car has it now. Value is cast to the enum that Refresh stored under the same
            // mMode.
            var (engine, style) = mMode == Mode.EngineMode ? ((EngineMode)option.Value, car.DrivingStyle) : (car.EngineMode, (DrivingStyle)option.Value);
            if (engine != car.EngineMode || style != car.DrivingStyle) own.Drive(engine, style, car.LetsTeamMateBy);
        }
        Close();
    }

    public void Close() => Hide();
}

/// <summary>A style or mode: sign, name, what a lap costs, and a word on it.</summary>
public class UIModeOptionButton : UIElement
{
    public Button button;
    public Icon icon;
    public Label modeName, cost, note;
    public Node activeContainer;

    /// <summary>
    /// The enum value of the choice as a number, so that one kind of button serves styles, engine
    /// modes and energy modes. The panel that fills it must cast it back to the same enum.
    /// </summary>
    public int Value { get; set; }

    protected override void Layout(Ui ui) => ui.Press(out button, face =>
    {
        face.Put<Graphic>("Active", out var frame).Fill().As(out activeContainer);
        // The frame covers the whole face; if it caught touches, it would take the presses meant
        // for the button.
        frame.CatchesTouches = false;
        frame.Painter = static (canvas, rect) => canvas.Outline(rect, Theme.Bone, 2, Theme.Corner);
        face.Icon(out icon, "engine", 26).Along(26, 10);
        face.Text(out modeName, "", Cut.NameS, align: Align.Centre).Along(18, 42, 4, 4).Shrinks(11);
        face.Text(out cost, "", Cut.LiveM, align: Align.Centre).Along(22, 64, 4, 4);
        face.Small(out note, "", Ink.Faint).Along(18, 90, 4, 4).Shrinks(11);
        note.Horizontal = Align.Centre;
    }, ButtonKind.Normal).Fill();

    public void Show(string sign, string name, SKColor colour, string perLap, bool isActive, string word)
    {
        (icon.Name, icon.Color) = (sign, colour);
        modeName.Say(name);
        cost.Text = perLap;
        // The sign in the text picks the colour: "-4%" is bone, while a text without a leading
        // minus is good. An empty cost shows nothing, so its colour does not matter.
        cost.Color = perLap.StartsWith('-') ? Theme.Bone : Theme.Good;
        if (word.Length > 0) note.Say(word);
        note.SetActive(word.Length > 0);
        activeContainer.SetActive(isActive);
    }
}

/// <summary>Energy modes and attack mode.</summary>
public class UISessionEnergyPanel : UIDriverPanel
{
    public Button closeButton;
    public UIModeOptionButton[] options = [];
    public UIModeOptionButton attack;
    private UIDriverPanelManager? _panels;
    private ICarView? mVehicle;

    protected override void Layout(Ui ui)
    {
        Head(ui, Texts.EnergyHarvest, out closeButton);
        ui.Row(row =>
        {
            options = row.Many<UIModeOptionButton>(7);
            row.Add(out attack);
            foreach (var option in options.Append(attack)) new Placed(option.Node).Grow();
        }, 8, stretch: true).Fill(10, 42, 10, 10);
        // Handlers are added here because this panel has no OnStart. They use the car and manager
        // that Toggle stores before the panel can open.
        closeButton.Clicked.Add(Hide);
        foreach (var option in options) option.button.Clicked.Add(() => Choose((ERSController.Mode)option.Value));
        attack.button.Clicked.Add(Arm);
    }

    /// <summary>
    /// Harvest has no line of its own and falls to the default, as would any mode added to the enum
    /// later.
    /// </summary>
    public static string NameOf(ERSController.Mode mode) => mode switch
    {
        ERSController.Mode.Hybrid => Texts.EnergyHybrid, ERSController.Mode.Power => Texts.EnergyPower,
        ERSController.Mode.BootstrapPower => Texts.EnergyBootstrapPower, ERSController.Mode.ExperimentalHybrid => Texts.EnergyExperimentalHybrid,
        ERSController.Mode.Defence => Texts.EnergyDefence, ERSController.Mode.PushToPass => Texts.EnergyPushToPass,
        ERSController.Mode.Off => Texts.EnergyOff, _ => Texts.EnergyHarvest,
    };

    public static SKColor ColourOf(ERSController.Mode mode) => mode switch
    {
        ERSController.Mode.Harvest => Theme.Good,
        ERSController.Mode.Off => Theme.Bone3,
        ERSController.Mode.Hybrid or ERSController.Mode.ExperimentalHybrid or ERSController.Mode.Defence => Theme.Qualities[2].Light,
        _ => Theme.Qualities[4].Light,
    };

    public void Toggle(UISessionDriverWidget owner, UIDriverPanelManager panels)
    {
        // A second press on the same control closes the panel, before the vehicle is looked at, so
        // it works even if the owner has no car to give.
        if (isOn)
        {
            Hide();
            return;
        }
        if (owner.vehicle is not { Orders: not null } car) return;
        (mVehicle, _panels) = (car, panels);
        Refresh();
        _panels.ShowPanel(this, car);
    }

    private void Refresh()
    {
        if (mVehicle?.Orders is not { } own) return;
        for (var i = 0; i < options.Length; i++)
        {
            options[i].SetActive(i < own.EnergyModes.Count);
            // Slots past the end of the list are hidden above and must be skipped here, or the
            // index below would run out of range. Modes past the seventh get no button.
            if (i >= own.EnergyModes.Count) continue;
            var mode = own.EnergyModes[i];
            options[i].Show(mode == ERSController.Mode.Harvest ? "battery" : "instant", NameOf(mode), ColourOf(mode), "", mVehicle.EnergyMode == mode, "");
            options[i].Value = (int)mode;
        }
        // A depleted attack mode removes the button. Otherwise it can be pressed in the Disabled
        // state alone, so an armed or active one shows its state but takes no second order.
        attack.SetActive(own.HasAttackMode && mVehicle.AttackMode != AttackModeController.Mode.Depleted);
        attack.Show("attack", Texts.StyleAttack, Theme.Qualities[3].Light, "", mVehicle.AttackMode == AttackModeController.Mode.Active,
            mVehicle.AttackMode is AttackModeController.Mode.ArmOnNextAttackZone or AttackModeController.Mode.Arming ? Texts.AttackArmed : "");
        attack.button.Interactable = mVehicle.AttackMode == AttackModeController.Mode.Disabled;
    }

    protected override void OnFrame()
    {
        // The right to use energy can end while the panel is open, so it is tested on each frame
        // before the buttons are filled again.
        if (mVehicle != null && !UISessionDriverWidget.CanUseEnergy(mVehicle)) Hide();
        else Refresh();
    }

    private void Choose(ERSController.Mode mode)
    {
        // Pressing the mode that is already on sends no order and just closes the panel.
        if (mVehicle is { Orders: { } own } && mVehicle.EnergyMode != mode) own.SetEnergyMode(mode);
        Hide();
    }

    private void Arm()
    {
        mVehicle?.Orders?.SetAttackMode(AttackModeController.Mode.ArmOnNextAttackZone);
        UIGame.Current.PlaySound("attackModeActivation");
        Hide();
    }
}

/// <summary>What the crew does at the next stop.</summary>
public class UIPitOptionsWidget : UIDriverPanel
{
    public Button closeButton, confirmPitButton;
    public Label confirmButtonLabel, lapsRemainingLabel, conditionLabel, repairToggleLabel;
    public Toggle repairToggle;
    public UITyreEntry[] tyreWidgets = [];
    private UIDriverPanelManager _panels = null!;
    private ICarView? mVehicle;

    /// <summary>What was ordered last, for the button that calls it off.</summary>
    public Compound? chosen { get; private set; }

    protected override void Layout(Ui ui)
    {
        Head(ui, Texts.ChoosePitWork, out closeButton);
        ui.Row(row =>
        {
            tyreWidgets = row.Many<UITyreEntry>(5);
            foreach (var entry in tyreWidgets) new Placed(entry.Node).Grow();
            row.Node.Add<ToggleGroup>().AllowOff = true;
            Ui.JoinGroup(row.Node);
        }, 8, stretch: true).Along(132, 44, 10, 10);
        ui.Row(row =>
        {
            row.Choice(out repairToggle, ChoiceFace.Form.Row, repair =>
            {
                repair.Icon("spanner", 20).At(12, 14, 20, 20);
                repair.Text(out repairToggleLabel, "", Cut.NameS).Fill(40, 0, 56).Shrinks(12);
                repair.Value(out conditionLabel).Right(10, 13, 50, 22);
            }).Tall(48).AtLeast(176);
            row.Small(out lapsRemainingLabel).Grow().Shrinks(11);
            row.Main(out confirmPitButton, Texts.CallIn, "pit").Tall(48).Label(out confirmButtonLabel).Grow(1.4f);
        }, 12).AlongFoot(48, 14, 10, 6);
    }

    public void OnStart(UIDriverPanelManager panels)
    {
        _panels = panels;
        closeButton.Clicked.Add(Hide);
        confirmPitButton.Clicked.Add(OnConfirmPitButton);
        repairToggle.Changed.Add(_ => UpdateWords());
        foreach (var entry in tyreWidgets) entry.toggle.Changed.Add(_ => UpdateWords());
    }

    /// <summary>
    /// A hidden card may still be switched on from an earlier car, since Show resets just the cards
    /// it fills. Without the ActiveSelf test such a card could be ordered.
    /// </summary>
    private UITyreEntry? Tyres => Array.Find(tyreWidgets, entry => entry.Node.ActiveSelf && entry.toggle.On);

    public void Show(ICarView car)
    {
        if (car.Orders is not { } own) return;
        mVehicle = car;
        var race = RaceDisplay.Race!;
        // Judges the water one and a half laps ahead, as a stop comes later than the choice. With
        // 50 laps, Progress 0.4 becomes 0.43. Min stops at the end of the race and Max avoids a
        // division by zero.
        var best = TreadFor(race.GetTrackWaterAt(Math.Min(1, race.Progress + 1.5f / Math.Max(1, race.LapCount))));
        for (var i = 0; i < tyreWidgets.Length; i++)
        {
            tyreWidgets[i].SetActive(i < own.TyreOffer.Count);
            if (i >= own.TyreOffer.Count) continue;
            var compound = own.TyreOffer[i];
            tyreWidgets[i].Setup(compound, own.GetTyreLaps(compound), race.LapCount - car.Lap, TreadOf(compound) == best);
            tyreWidgets[i].toggle.SetQuietly(false);
        }

        // A fresh set of what suits the track is what most stops are for.
        Array.Find(tyreWidgets, entry => entry.Node.ActiveSelf && entry.isRecommended)?.toggle.SetQuietly(true);
        repairToggle.SetQuietly(false);
        // The toggles were set quietly, so the words are written once here, when all of them are
        // in place and before the panel is seen.
        UpdateWords();
        _panels.ShowPanel(this, car);
    }

    private static int TreadOf(Compound compound) => compound switch { Compound.Intermediate => 1, Compound.Wet => 2, _ => 0 };

    private static int TreadFor(float water)
    {
        var tyres = DesignData.instance.tyreData;
        // The higher demand is tested first: 2 stands for wet, 1 for intermediate and 0 for the
        // rest, as in TreadOf. Water exactly at a limit still counts for the lower tread.
        return water > tyres.lightTreadSurfaceWaterRangeCurvePoint4 ? 2 : water > tyres.slickTreadSurfaceWaterRangeCurvePoint4 ? 1 : 0;
    }

    private void UpdateWords()
    {
        if (mVehicle?.Orders is not { } own) return;
        // The present condition is cut to whole percent and the repaired one rounded: 0.456 and
        // 0.8 become 45 and 80, shown as "+35%". With no gain the toggle is locked and the label
        // says that nothing needs mending.
        var (now, after) = ((int)(mVehicle.CarCondition * 100), (int)MathF.Round(own.RepairedCondition * 100));
        repairToggle.Interactable = after > now;
        repairToggleLabel.Text = after > now ? $"{Localisation.Localise(Texts.Repair)} +{after - now}%" : Localisation.Localise(Texts.AllMended);
        conditionLabel.Text = $"{(repairToggle.On ? after : now)}%";
        conditionLabel.Color = repairToggle.On ? Theme.GoodOnBone : now < 20 ? Theme.Bad : Theme.Bone;

        var (race, tyres) = (RaceDisplay.Race!, Tyres);
        // A stop needs some work to do. OnConfirmPitButton tests the same again before it sends
        // the order.
        confirmPitButton.Interactable = tyres != null || repairToggle.On;
        confirmButtonLabel.Say((tyres != null, repairToggle.On) switch
        {
            (true, true) => Texts.PitTyresAndRepair, (true, false) => Texts.PitTyres, (false, true) => Texts.PitRepair, _ => Texts.CallIn,
        });
        var left = race.LapCount - mVehicle.Lap;
        if (tyres == null)
        {
            if (left <= 1) lapsRemainingLabel.Say(Texts.LastLap);
            else lapsRemainingLabel.Say(Texts.LapsLeft, left);
        }
        else if (own.GetTyreLaps(tyres.compound) is var laps && laps < left)
        {
            // The end of the new tyres as a race lap: 14.6 laps fitted on lap 20 of 50 give 15 +
            // 20 = 35, so the text offers laps 33 to 35. Min keeps it within the race.
            var last = Math.Min((int)MathF.Round(laps) + race.Lap, race.LapCount);
            (StringVariableParser.intValue1, StringVariableParser.intValue2) = (last - 2, last);
            lapsRemainingLabel.Text = Localisation.Localise(Texts.NextStopBetweenLaps);
        }
        else lapsRemainingLabel.Say(Texts.ToRaceEnd);
    }

    protected override void OnFrame()
    {
        // Once the car is in the pit lane, out or finished, the choice has no more use and the
        // panel leaves by itself.
        if (mVehicle is { HasFinished: true } or { IsOut: true } or { IsInPitLane: true }) Hide();
    }

    private void OnConfirmPitButton()
    {
        // Null when no card is on, which makes the order one for repair alone.
        var tyres = Tyres?.compound;
        if (mVehicle?.Orders is { } own && (tyres != null || repairToggle.On))
        {
            own.Pit(tyres, repairToggle.On, null);
            chosen = tyres;
        }
        Hide();
    }
}

/// <summary>One set that the crew can fit.</summary>
public class UITyreEntry : UIElement
{
    public Toggle toggle;
    public TyreSign tyreIcon;
    public Label tyreSetName, estimatedLapsText, isRecommendedObject;

    public Compound compound { get; private set; }
    public bool isRecommended { get; private set; }

    protected override void Layout(Ui ui) => ui.Choice(out toggle, ChoiceFace.Form.Row, card =>
    {
        card.Put("Tyre", out tyreIcon).Middle(50, 50, 0, -30);
        card.Text(out tyreSetName, "", Cut.NameS, align: Align.Centre).AlongFoot(18, 42, 4, 4).Shrinks(11);
        card.Small(out estimatedLapsText).AlongFoot(18, 24, 4, 4).Shrinks(11);
        card.Text(out isRecommendedObject, Texts.Recommended, Cut.Small, Ink.Good).AlongFoot(16, 6, 4, 4).Shrinks(10);
        estimatedLapsText.Horizontal = isRecommendedObject.Horizontal = Align.Centre;
    }).Fill();

    /// <summary>
    /// Must run before the card is read: compound and isRecommended keep the values of the previous
    /// car until then.
    /// </summary>
    public void Setup(Compound what, float laps, int lapsLeft, bool suitsTheTrack)
    {
        (compound, tyreIcon.Compound, tyreIcon.Left) = (what, (int)what, 1);
        tyreSetName.Say(TyreSet.GetNameKey(what));
        // Whole laps, rounded down: 14.6 gives 14, shown as 12 to 14. If that covers the laps
        // left, the card says so instead. The lower figure does not go below 1, so 2 laps read as
        // 1 to 2.
        var most = (int)laps;
        if (most >= lapsLeft) estimatedLapsText.Say(Texts.ToRaceEnd);
        else
        {
            (StringVariableParser.intValue1, StringVariableParser.intValue2) = (Math.Max(1, most - 2), most);
            estimatedLapsText.Text = Localisation.Localise(Texts.LapsFromTo);
        }
        isRecommended = suitsTheTrack;
        isRecommendedObject.SetActive(suitsTheTrack);
    }
}

/// <summary>The stop as it happens: tyres, fuel, repair, one after the other.</summary>
public class UIPitPanelInfoWidget : UIDriverPanel
{
    public Bar progressBar;
    public Label pitTimeText, stepLabel;
    public TyreSign tyreIcon;
    public Graphic dividers;
    private UIDriverPanelManager? _panels;
    private ICarView? mVehicle;
    /// <summary>
    /// Lengths of the three steps, not points in time. They run in this order, so repair begins at
    /// Tyres + Fuel.
    /// </summary>
    private (float Tyres, float Fuel, float Repair) _steps;
    /// <summary>
    /// The duration divides both the bar and the dividers, so it must be above zero once a stop has
    /// begun.
    /// </summary>
    private float mCurrentPitTimer, mCurrentPitDuration, _closesIn;
    private bool isPitting;

    /// <summary>
    /// This panel opens when a stop begins, not at a press, so the camera stays with the car that
    /// it follows.
    /// </summary>
    protected override bool FocusesCamera => false;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>().Kind = Surface.Panel;
        ui.Put("Tyre", out tyreIcon).At(16, 16, 56, 56);
        ui.Name(out stepLabel).Fill(88, 14, 130, 60);
        ui.Clock(out pitTimeText).Right(16, 14, 160, 44);
        pitTimeText.Horizontal = Align.End;
        ui.Bar(out progressBar, 10).AlongFoot(10, 18, 16, 16);
        ui.Put("Dividers", out dividers).AlongFoot(10, 18, 16, 16);
        dividers.CatchesTouches = false;
        dividers.Painter = (canvas, rect) =>
        {
            // Marks where tyres and fuel end, leaving out marks at either end of the bar. On a bar
            // 260 wide, 2.5 of 6.5 seconds falls at 100, and the 2 wide mark runs from 99 to 101.
            foreach (var at in new[] { _steps.Tyres, _steps.Tyres + _steps.Fuel })
                if (at > 0 && at < mCurrentPitDuration - .01f) canvas.Fill(Shapes.At(rect.Left + rect.Width * at / mCurrentPitDuration - 1, rect.Top, 2, rect.Height), Theme.Ink2);
        };
    }

    /// <summary>
    /// Gives the panel its car; until then OnUpdate and OnFrame return at once. Clearing isPitting
    /// drops any stop still being shown for the car before.
    /// </summary>
    public void Setup(ICarView car, UIDriverPanelManager panels) => (mVehicle, _panels, isPitting) = (car, panels, false);

    public void OnUpdate()
    {
        if (mVehicle is not { } car) return;
        if (car.IsServed && !isPitting) QueuePitstop(car);
        // The countdown sits behind the other two tests, so it runs only after the stop is over
        // and while the panel is open. The full time therefore stays readable for 1.2 seconds.
        if (!isPitting && isOn && (_closesIn -= Clock.RealDelta) < 0) Close();
    }

    private void QueuePitstop(ICarView car)
    {
        if (car.Orders is not { } own) return;
        (isPitting, mCurrentPitTimer, _closesIn) = (true, 0, 1.2f);
        _steps = own.PitSteps;
        // The longer of the stop's own time and the sum of its steps, so that each step fits on
        // the bar: steps of 2.5, 0 and 4 with a PitTime of 6 give 6.5.
        mCurrentPitDuration = Math.Max(own.PitTime, _steps.Tyres + _steps.Fuel + _steps.Repair);
        if (mCurrentPitDuration <= 0) mCurrentPitDuration = .1f;
        // The painter reads the step lengths and the duration, so both must be set before it is
        // asked to draw again.
        dividers.Repaint();
        _panels?.ShowPanel(this, car);
    }

    protected override void OnFrame()
    {
        if (!isPitting || mVehicle is not { } car) return;
        mCurrentPitTimer += Clock.Delta * DesignData.instance.sessionData.timeScale;
        // A car let go early ends the clock as well. The timer then jumps to the full duration, so
        // the lines below write the final time and a full bar once more before the updates stop.
        if (mCurrentPitTimer >= mCurrentPitDuration || !car.IsServed)
        {
            mCurrentPitTimer = mCurrentPitDuration;
            isPitting = false;
        }
        pitTimeText.Text = mCurrentPitTimer.ToString(Localisation.GetLapTimeFormatting(true).Contains(',') ? "0','0" : "0.0", Localisation.numberFormatter);
        progressBar.Value = mCurrentPitTimer / mCurrentPitDuration;
        (tyreIcon.Compound, tyreIcon.Left) = ((int)car.Tyres, car.TyreCondition);
        // Steps of no length are passed over: with 2.5, 0 and 4, the word changes from tyres to
        // repair at 2.5. Time beyond the steps with no repair to do shows tyres.
        stepLabel.Say(mCurrentPitTimer < _steps.Tyres ? Texts.Tyres : mCurrentPitTimer < _steps.Tyres + _steps.Fuel ? Texts.Fuel : _steps.Repair > 0 ? Texts.Repair : Texts.Tyres);
    }

    public void Close()
    {
        // Hide alone would leave isPitting set, and OnUpdate would then not begin the next stop.
        isPitting = false;
        if (isOn) Hide();
    }
}

/// <summary>The crew asks whether a car should really go on.</summary>
public class UIDilemmaPanel : UIDriverPanel
{
    public Button dilemmaIgnoreButton, dilemmaActionButton;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>().Kind = Surface.Panel;
        ui.Name(Texts.RadioDecision).Along(24, 10, 16, 16);
        ui.Small(Texts.RadioTyresGone1).Along(20, 34, 16, 16);
        ui.Row(row =>
        {
            row.Button(out dilemmaIgnoreButton, Texts.CancelStop).Tall(44).Grow();
            row.Main(out dilemmaActionButton, Texts.CallIn, "pit").Tall(44).Grow();
        }, 12).AlongFoot(44, 12, 12, 12);
    }

    public void OnStart(UIDriverPanelManager panels, Action pit)
    {
        // Refusing closes through the manager, which also hides any other choice. The action
        // button runs just the given pit; if that opens a choice through ShowPanel, the question
        // is closed on the way.
        dilemmaIgnoreButton.Clicked.Add(panels.CloseAll);
        dilemmaActionButton.Clicked.Add(pit);
    }
}

/// <summary>A word from the cockpit. A press turns the camera to who spoke; unheard it goes after a while.</summary>
public class UIRadioMessage : UIElement
{
    public enum MessageMode { IconVisible, Open, Hidden }

    public HeadPicture head;
    public Label messageText;
    public Button openButton, closeButton;
    public Bar closeDownFill;
    private MessageMode mMode = MessageMode.Hidden;
    /// <summary>
    /// The total starts at 1 so that the bar has a valid divisor before the first message.
    /// </summary>
    private float mTimer, mTimerTotal = 1;
    private ICarView? mRacingVehicle;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>().Kind = Surface.Panel;
        ui.Press(out openButton, message =>
        {
            message.Put("Head", out head).AlongLeft(60);
            message.Body(out messageText, "", Ink.Bone).Fill(74, 7, 44, 6);
            messageText.Vertical = Align.Centre;
        }).Fill();
        ui.IconButton(out closeButton, "close", 32, ButtonKind.Bare).Right(6, 14, 32, 32);
        ui.Bar(out closeDownFill, 2).AlongFoot(2, 0, 60);
    }

    public void OnStart(UIDriverPanelManager panels, int car)
    {
        openButton.Clicked.Add(() => SetMode(MessageMode.Open));
        closeButton.Clicked.Add(() => SetMode(MessageMode.Hidden));
    }

    /// <summary>A message during another replaces its words, not its time.</summary>
    public void SetupNewMessage(ICarView car, string text)
    {
        (mRacingVehicle, head.Look, head.Team) = (car, car.Portrait, car.TeamColour);
        messageText.Text = text;
        // A visible message keeps its mode and timer: one that comes with 3 seconds left is shown
        // for those 3. The car has changed above, so a press now follows the new speaker.
        if (mMode != MessageMode.Hidden) return;
        UIGame.Current.PlaySound("radioMessage");
        SetMode(MessageMode.IconVisible);
    }

    /// <summary>
    /// The one place that changes the mode, so that visibility and timer follow it. A press on an
    /// open message sets Open again and starts its 15 seconds anew.
    /// </summary>
    public void SetMode(MessageMode mode)
    {
        mMode = mode;
        SetActive(mode != MessageMode.Hidden);
        // Hiding leaves the timer values alone; the total stays above zero for the division in
        // OnFrame.
        if (mode == MessageMode.Hidden) return;
        mTimer = mTimerTotal = mode == MessageMode.Open ? 15 : 10;
        if (mode == MessageMode.Open) mRacingVehicle?.Follow();
    }

    protected override void OnFrame()
    {
        mTimer -= Clock.Delta;
        closeDownFill.Value = mTimer / mTimerTotal;
        // The "and" binds before the "or": a run-out timer hides the message in any mode, while a
        // finished car ends it early only if it was opened. With 2.5 of 10 seconds left, the bar
        // stands at a quarter.
        if (mTimer <= 0 || mRacingVehicle?.HasFinished == true && mMode == MessageMode.Open) SetMode(MessageMode.Hidden);
    }
}
