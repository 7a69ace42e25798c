using SkiaSharp;
using VLTShared;

/// <summary>
/// One of the player's cars: how tyres, fuel and car hold out, and the orders it takes. Choices open above it, one at a
/// time for both cars.
/// </summary>
public class UISessionDriverWidget : UIElement
{
    public enum State { None, OnGrid, OnLap, OnTimedOutLap, OnTimedInLap, OnTimedPitExit, RacePitlane, Garage, SendingOut, Retired, GoingToPit, Eliminated, ChequeredFlag }

    public HeadPicture driverPortrait;
    public Button portraitButton, engineButton, styleButton;
    public Label driverNameLabel, driverPositionLabel, gapLabel, outOfRaceReasonLabel;
    public Bar lapAmountFill;
    public PlateLook positionBacking;
    public Node selectedFrame, tyreFuelContainer, outOfRaceContainer, orders, engineIcon, styleIcon;
    public UISessionTyreInfoWidget sessionTyreInfo;
    public UISessionFuelInfoWidget sessionFuelInfo;
    public UISessionDriverActionsWidget driverActions;
    public UISessionDriverStrategyPanel enginePanel, stylePanel;
    public UISessionEnergyPanel energyPanel;
    public Button energyButton;
    public Icon energyIcon;
    public Label energyLabel;
    public Bar energyCharge;
    public UIPitOptionsWidget pitWidget;
    public UIPitPanelInfoWidget pitProgressPanel;
    public UIRadioMessage radioMessage;
    public UIDilemmaPanel dilemmaPanel;

    private const float secondsOnWornTyres = 15;
    private SessionHUD _hud = null!;
    private int selectedDriverID, mPosition = -1;
    private float mTimeUntilNextRefresh, mShowDilemmaCooldown, mDilemmaCooldown;
    private bool mCanShowTyreConditionDilemma = true, mIsGoingToPit;
    private EngineMode mCachedEngineMode = EngineMode.Count;
    private DrivingStyle? mCachedDrivingStyle;
    private State mState;
    private ControlFace[] _faces = [];

    public ICarView? vehicle { get; private set; }

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>().Kind = Surface.Panel;
        ui.Put<Graphic>("Selected", out var frame).Fill(-3, -3, -3, -3).As(out selectedFrame).Hidden();
        frame.CatchesTouches = false;
        frame.Painter = static (canvas, rect) => canvas.Outline(rect, Theme.Bone, 2, Theme.PanelCorner + 2);
        ui.Bar(out lapAmountFill, 3).Along(3, 0, 8, 8);

        ui.Press(out portraitButton, portrait =>
        {
            portrait.Put("Head", out driverPortrait).Fill();
            portrait.Put("Position", out positionBacking).Foot(0, 0, 36, 28);
            portrait.Text(out driverPositionLabel, "", Cut.LiveM, Ink.OnBone, Align.Centre).Foot(0, 0, 36, 28);
        }).At(10, 10, 88, 96);
        ui.Row(head =>
        {
            head.Text(out driverNameLabel, "", Cut.NameL).Shrinks(16);
            head.Small(out gapLabel, "", Ink.Faint);
        }, 10).Fill(108, 8, 234, 82);
        driverNameLabel.Plain = true;

        ui.Box(info =>
        {
            info.Add(out sessionTyreInfo).At(0, 0, 96, 52);
            info.Add(out sessionFuelInfo).At(98, 0, 62, 52);
        }).Fill(108, 48, 234, 14).As(out tyreFuelContainer);
        ui.Box(reason => reason.Heading(out outOfRaceReasonLabel).Fill()).Fill(108, 48, 10, 14).As(out outOfRaceContainer).Hidden();

        ui.Row(row =>
        {
            row.Order(out energyButton, Texts.EnergyHarvest, "battery").Icon(out energyIcon).Label(out energyLabel);
            new Ui(energyButton.Node).Bar(out energyCharge, 4).AlongFoot(4, 8, 8, 8);
            row.Order(out engineButton, Texts.Medium, "engine").Part<Icon>(out var engine);
            row.Order(out styleButton, Texts.StyleNeutral, "neutral").Part<Icon>(out var style);
            (engineIcon, styleIcon) = (engine.Node, style.Node);
            row.Add(out driverActions).Size(64, 96);
        }, 8, Align.End).Right(10, 10, 284, 96).As(out orders);
        energyButton.SetActive(false);

        ui.Add(out radioMessage).AlongFoot(60, 128).Hidden();
        ui.Add(out enginePanel).AlongFoot(176, 128).Hidden();
        ui.Add(out stylePanel).AlongFoot(176, 128).Hidden();
        ui.Add(out energyPanel).AlongFoot(128, 128).Hidden();
        ui.Add(out pitWidget).AlongFoot(264, 128).Hidden();
        ui.Add(out pitProgressPanel).AlongFoot(112, 128).Hidden();
        ui.Add(out dilemmaPanel).AlongFoot(120, 128).Hidden();
    }

    public void OnStart(SessionHUD hud, int driver)
    {
        (_hud, selectedDriverID) = (hud, driver);
        portraitButton.Clicked.Add(OnPortraitButton);
        engineButton.Clicked.Add(() => OpenChoice(UISessionDriverStrategyPanel.Mode.EngineMode, enginePanel));
        styleButton.Clicked.Add(() => OpenChoice(UISessionDriverStrategyPanel.Mode.DrivingStyle, stylePanel));
        energyButton.Clicked.Add(() => energyPanel.Toggle(this, _hud.driverPanelManager));
        enginePanel.OnStart(hud.driverPanelManager);
        stylePanel.OnStart(hud.driverPanelManager);
        driverActions.OnStart(this);
        pitWidget.OnStart(hud.driverPanelManager);
        dilemmaPanel.OnStart(hud.driverPanelManager, OnPitButton);
        radioMessage.OnStart(hud.driverPanelManager, driver);
    }

    public void OnEnter()
    {
        if (RaceDisplay.Race is { } race && race.PlayersCars().ElementAtOrDefault(selectedDriverID) is { } car) SetVehicle(car);
        if (RaceDisplay.Shown == null && Game.IsActive()) Game.instance.sessionManager.radioMessageManager.OnNewRadioMessage += OnNewRadioMessage;
    }

    public void OnExit()
    {
        if (RaceDisplay.Shown == null && Game.IsActive()) Game.instance.sessionManager.radioMessageManager.OnNewRadioMessage -= OnNewRadioMessage;
        pitProgressPanel.Close();
        vehicle = null;
    }

    public void SetVehicle(ICarView car)
    {
        (vehicle, mPosition, mTimeUntilNextRefresh, mState) = (car, -1, 0, State.None);
        (mCachedEngineMode, mCachedDrivingStyle, mCanShowTyreConditionDilemma, mShowDilemmaCooldown) = (EngineMode.Count, null, true, 0);
        driverNameLabel.Text = car.LastName;
        (driverPortrait.Look, driverPortrait.Team) = (car.Portrait, car.TeamColour);
        energyButton.SetActive(car.Orders is { } own && (own.EnergyModes.Count > 0 || own.HasAttackMode));
        var wide = energyButton.Node.ActiveSelf ? 306 : 234;
        driverNameLabel.Node.Parent!.Rect.Fill(108, 8, wide, 82);
        tyreFuelContainer.Rect.Fill(108, 48, wide, 14);
        driverActions.SetVehicle(car);
        pitProgressPanel.Setup(car, _hud.driverPanelManager);
        OnUpdate();
    }

    public void OnUpdate()
    {
        if (vehicle is not { } car || RaceDisplay.Race is not { } race) return;
        if (car.Position != mPosition)
        {
            mPosition = car.Position;
            driverPositionLabel.Text = mPosition.ToString(Localisation.numberFormatter);
        }
        mTimeUntilNextRefresh -= Clock.RealDelta;
        if (mTimeUntilNextRefresh < 0 || sessionTyreInfo.requiresUpdate(car) || car.EngineMode != mCachedEngineMode || car.DrivingStyle != mCachedDrivingStyle)
        {
            mTimeUntilNextRefresh = 1;
            sessionTyreInfo.Show(race, car);
            sessionFuelInfo.Show(race, car);
            UpdateModes(car);
            if (car.Position == 1) gapLabel.Say(Texts.Leader);
            else gapLabel.Say(Texts.SecondsBehind, 0, GameUtility.GetGapTimeText(car.GapToAhead, true)[1..]);
        }
        UpdateState(car);
        lapAmountFill.Value = car.IsOut || car.HasFinished || car.IsInPitLane ? 0 : car.LapProgress;
        var followed = car.IsFollowed;
        selectedFrame.SetActive(followed);
        portraitButton.Interactable = !followed;
        driverActions.OnUpdate(race, pitWidget.Node.ActiveSelf);
        if (energyButton.Node.ActiveSelf) UpdateEnergy(car);
        pitProgressPanel.OnUpdate();
        UpdateDilemma(race, car);
    }

    private void UpdateModes(ICarView car)
    {
        if (car.EngineMode != mCachedEngineMode)
        {
            mCachedEngineMode = car.EngineMode;
            Dress(engineButton, "engine", SimLocalisation.GetEningeModeID(car.EngineMode), RaceDisplay.EngineColour(car.EngineMode));
        }
        if (car.DrivingStyle == mCachedDrivingStyle) return;
        mCachedDrivingStyle = car.DrivingStyle;
        Dress(styleButton, RaceDisplay.StyleIcon(car.DrivingStyle), SimLocalisation.GetDrivingStyleID(car.DrivingStyle), RaceDisplay.StyleColour(car.DrivingStyle));
    }

    internal static void Dress(Button button, string icon, string name, SKColor colour)
    {
        var sign = button.Node.FirstBelow<Icon>()!;
        (sign.Name, sign.Color) = (icon, colour);
        button.Node.FirstBelow<Label>()!.Say(name);
    }

    private void UpdateEnergy(ICarView car)
    {
        energyCharge.Value = car.Orders!.EnergyModes.Count > 0 ? car.EnergyCharge : car.AttackModeCharge;
        energyCharge.Color = UISessionEnergyPanel.ColourOf(car.EnergyMode);
        energyIcon.Color = energyCharge.Color;
        energyLabel.Say(car.Orders.EnergyModes.Count == 0 ? Texts.StyleAttack : UISessionEnergyPanel.NameOf(car.EnergyMode));
        energyButton.Interactable = CanUseEnergy(car);
    }

    /// <summary>Nobody plays with energy behind a safety car.</summary>
    internal static bool CanUseEnergy(ICarView car) => RaceDisplay.Race is { } race && !car.HasFinished && !car.IsOut && !car.IsInPitLane
        && race.Lap > 1 && race.Flag is VLTShared.SessionManager.Flag.Green or VLTShared.SessionManager.Flag.SafetyCarEnding;

    private void UpdateState(ICarView car)
    {
        var state = car.IsOut ? car.Behaviour == AIBehaviourStateManager.Behaviour.Eliminated ? State.Eliminated : State.Retired
            : car.HasFinished ? State.ChequeredFlag : car.IsServed ? State.Garage : State.OnLap;
        if (state == mState) return;
        mState = state;
        var over = state is State.Retired or State.Eliminated or State.ChequeredFlag;
        tyreFuelContainer.SetActive(!over);
        orders.SetActive(!over);
        outOfRaceContainer.SetActive(over);
        gapLabel.SetActive(!over);
        outOfRaceReasonLabel.Say(state switch { State.Eliminated => Texts.Eliminated, State.Retired => Texts.Retired, _ => Texts.Finish });
        outOfRaceReasonLabel.Color = state == State.ChequeredFlag ? Theme.Bone2 : Theme.Bad;
        if (over) CloseAllPanels();
    }

    private void OpenChoice(UISessionDriverStrategyPanel.Mode mode, UISessionDriverStrategyPanel panel)
    {
        if (panel.IsOpen()) panel.Close();
        else if (vehicle != null) panel.Open(vehicle, mode);
    }

    private void CloseAllPanels()
    {
        foreach (var panel in new UIDriverPanel[] { enginePanel, stylePanel, energyPanel, pitWidget, dilemmaPanel })
            if (panel.isOn) panel.Hide();
    }

    public void OnPitButton()
    {
        if (vehicle != null) pitWidget.Show(vehicle);
    }

    private void OnPortraitButton()
    {
        vehicle?.Follow();
        UIGame.Current.PlaySound("cameraTransition");
    }

    /// <summary>Who drives on ruined tyres is asked once per set whether that is meant.</summary>
    private void UpdateDilemma(IRaceView race, ICarView car)
    {
        if (RaceDisplay.IsTutorial || !race.Rules.IsRuleActive(RaceRules.RuleType.Pitting)) return;
        if (car.IsGoingToPit && !mIsGoingToPit) mDilemmaCooldown = 1;
        mIsGoingToPit = car.IsGoingToPit;
        mDilemmaCooldown -= Clock.Delta;
        if (mDilemmaCooldown > 0) return;
        if (car.TyreCondition > 0)
        {
            mCanShowTyreConditionDilemma = true;
            return;
        }
        mShowDilemmaCooldown += Clock.Delta;
        if (!mCanShowTyreConditionDilemma || mShowDilemmaCooldown <= secondsOnWornTyres || race.LapCount - car.Lap <= 1
            || car.IsGoingToPit || car.IsInPitLane || car.IsOut || car.HasFinished || _hud.driverPanelManager.isAnyOpen) return;
        (mShowDilemmaCooldown, mCanShowTyreConditionDilemma) = (0, false);
        _hud.driverPanelManager.ShowPanel(dilemmaPanel, car);
    }

    private void OnNewRadioMessage(int carID, RadioMessagesManager.Category category, RadioMessagesManager.Source source, string text)
    {
        if (vehicle == null || vehicle.CarOfTeam != carID) return;
        var stops = RaceDisplay.Race?.Rules.IsRuleActive(RaceRules.RuleType.Pitting) == true;
        if (!stops && (category == RadioMessagesManager.Category.Tyres
            || source is RadioMessagesManager.Source.SafetyCarDilemma or RadioMessagesManager.Source.VSCDilemma)) return;
        radioMessage.SetupNewMessage(vehicle, text);
    }
}

/// <summary>The fitted set: compound, condition, and how many laps it still has.</summary>
public class UISessionTyreInfoWidget : UIElement
{
    public TyreSign tyreWearIcon;
    public Label tyreWearLabel, lapsLabel;
    private (int Compound, int Stops) mTyreSet;

    protected override void Layout(Ui ui)
    {
        ui.Put("Tyre", out tyreWearIcon).At(0, 2, 46, 46);
        ui.Name(out tyreWearLabel).At(51, 3, 46, 22);
        ui.Small(out lapsLabel).At(51, 26, 44, 18).Shrinks(11);
    }

    /// <summary>There is another set on the car than the one shown.</summary>
    public bool requiresUpdate(ICarView car) => mTyreSet != ((int)car.Tyres, car.Stops);

    public void Show(IRaceView race, ICarView car)
    {
        mTyreSet = ((int)car.Tyres, car.Stops);
        (tyreWearIcon.Compound, tyreWearIcon.Left) = ((int)car.Tyres, car.TyreCondition);
        tyreWearLabel.Text = $"{(int)(car.TyreCondition * 100 + .5f)}%";
        tyreWearLabel.Color = RaceDisplay.ConditionInk(car.TyreCondition);
        var laps = car.Orders is { } own ? (int)(car.TyreCondition / Math.Max(own.GetWearPerLap(car.DrivingStyle), .001f)) : 0;
        if (laps == 1) lapsLabel.Say(Texts.OneLapBehind);
        else lapsLabel.Say(Texts.LapCount, laps);
    }
}

/// <summary>Fuel against what the rest of the race needs.</summary>
public class UISessionFuelInfoWidget : UIElement
{
    public Icon icon;
    public Label fuelDeltaLabel, infoLabel;

    protected override void Layout(Ui ui)
    {
        ui.Icon(out icon, "fuel", 15, Ink.Soft).At(0, 6, 15, 15);
        ui.Name(out fuelDeltaLabel).At(17, 3, 46, 22);
        ui.Small(out infoLabel).At(1, 26, 60, 18).Shrinks(10);
    }

    public void Show(IRaceView race, ICarView car)
    {
        var refuelling = race.Rules.IsRuleActive(RaceRules.RuleType.Refuelling);
        if (refuelling)
        {
            fuelDeltaLabel.Text = Math.Max(0, car.FuelLaps).ToString("0.0", Localisation.numberFormatter);
            fuelDeltaLabel.Color = car.FuelLaps <= 1 ? Theme.Bad : Theme.Bone;
            infoLabel.Say(car.FuelLaps + car.Lap + car.LapProgress >= race.LapCount ? Texts.FuelToFinish : car.FuelLaps <= 1 ? Texts.FuelLow : Texts.Laps);
            return;
        }
        fuelDeltaLabel.Text = RaceDisplay.Signed(car.FuelDelta);
        fuelDeltaLabel.Color = car.FuelDelta <= -.01f ? Theme.Bad : Theme.Good;
        infoLabel.Say(car.IsFuelLocked ? Texts.FuelLow : Texts.FuelToFinish);
    }
}

/// <summary>Calls the car in, or lets it stay out after all.</summary>
public class UISessionDriverActionsWidget : UIElement
{
    /// <summary>From here on the stop is the thing to do, and its button amber.</summary>
    private const float wornTyres = .25f;

    public Button pitStrategyButton, urgentPitButton, cancelButton;
    public TyreSign cancelButtonTyreIcon;
    private UISessionDriverWidget _owner = null!;
    private ICarView? mVehicle;

    protected override void Layout(Ui ui)
    {
        ui.Order(out pitStrategyButton, Texts.Pit, "pit").Fill();
        ui.Order(out urgentPitButton, Texts.Pit, "pit", ButtonKind.Main).Fill().Hidden();
        ui.Order(out cancelButton, Texts.CancelStop, "close").Fill().Hidden();
        new Ui(cancelButton.Node).Put("Tyre", out cancelButtonTyreIcon).At(22, 4, 20, 20);
    }

    public void OnStart(UISessionDriverWidget owner)
    {
        _owner = owner;
        pitStrategyButton.Clicked.Add(owner.OnPitButton);
        urgentPitButton.Clicked.Add(owner.OnPitButton);
        cancelButton.Clicked.Add(() => mVehicle?.Orders?.CancelPit());
    }

    /// <summary>Races without stops have no button for them.</summary>
    public void SetVehicle(ICarView car)
    {
        mVehicle = car;
        SetActive(RaceDisplay.Race?.Rules.IsRuleActive(RaceRules.RuleType.Pitting) != false);
    }

    public void OnUpdate(IRaceView race, bool optionsOpen)
    {
        if (mVehicle is not { } car) return;
        var running = race.Flag != VLTShared.SessionManager.Flag.None && !car.HasFinished && !car.IsOut;
        cancelButton.SetActive(running && car.IsGoingToPit);
        cancelButton.Interactable = car.Orders?.CanCancelPit == true;
        var urgent = car.TyreCondition < wornTyres && race.LapCount - car.Lap > 1;
        pitStrategyButton.SetActive(!car.IsGoingToPit && !urgent);
        urgentPitButton.SetActive(!car.IsGoingToPit && urgent);
        pitStrategyButton.Interactable = urgentPitButton.Interactable = running && !optionsOpen && !car.IsInPitLane && !_owner.pitProgressPanel.isOn;
        if (cancelButton.Node.ActiveSelf && _owner.pitWidget.chosen is { } compound) cancelButtonTyreIcon.Compound = (int)compound;
        cancelButtonTyreIcon.SetActive(_owner.pitWidget.chosen != null);
    }
}
