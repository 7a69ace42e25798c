using PanelMode = UISessionDriverStrategyPanel.Mode;

/// <summary>
/// The controls of one of the player's cars at the bottom of the screen: the state of its tyres, its fuel
/// and the car itself, and the buttons for its orders. Panels and messages about the car open above them.
/// </summary>
public class UISessionDriverWidget : UIElement
{
    public enum State
    {
        None, OnGrid, OnLap, OnTimedOutLap, OnTimedInLap, OnTimedPitExit, RacePitlane, Garage, SendingOut, Retired,
        GoingToPit, Eliminated, ChequeredFlag
    }

    private const float secondsOnWornTyresBeforePitPrompt = 15;

    /// <summary>
    /// The smallest step by which the lap progress bar moves, as a share of
    /// the lap. Smaller steps can't be seen, but would all have to be drawn.
    /// </summary>
    private const float MinLapProgressBarStep = 1 / 160f;

    /// <summary>The distance of the lap progress bar from the left and the right edge of this widget.</summary>
    private const float LapProgressBarMargin = 8;

    public HeadPortrait driverPortrait;
    public Button portraitButton, engineButton, styleButton, traitsButton;
    public Label driverNameLabel,
        driverPositionLabel,
        driverOverallRatingLabel,
        gapLabel,
        outOfRaceReasonLabel,
        resultPointsLabel,
        resultGapLabel;
    public ValueBar lapAmountFill;
    public Node selectedToggle, tyreFuelContainer, outOfRaceContainer, modesContainer, goingToPit, driverFinished;
    public Animator outOfRaceAnimator;
    public UIEliminatedWidget eliminatedDataContainer;
    public UISessionInGarageWidget inGarageWidget;
    public UIEngineModeIcon engineModeIcon;
    public UIDrivingStyleIcon drivingStyleIcon;
    public UIActiveTraitsIcon activeTraitsIcon;
    public UISessionTyreInfoWidget sessionTyreInfo;
    public UISessionFuelInfoWidget sessionFuelInfo;
    public UISessionBatteryInfoWidget sessionBatteryInfoFE;
    public UISessionPitLaneInfoWidget pitLaneInfo;
    public UISessionLapTimeInfoWidget lapTimeInfo;
    public UISessionReliabilityInfoWidget reliabilityInfo;
    public UISessionERSWidget ersWidget;
    public UISessionAttackModeWidget attackModeWidget;
    public UISessionDriverActionsWidget driverActions;

    // Panels that open above the car's controls.
    public UISessionDriverStrategyPanel strategyRollover;
    public UIPitOptionsWidget pitWidget;
    public UIPitPanelInfoWidget pitProgressPanel;
    public UISessionTraitsPanel traitsPanel;
    public UIPenaltyMessage penaltyMessage;
    public UIDriverPanel dilemmaPanel = null!, radioPanel = null!;
    public Button dilemmaIgnoreButton, dilemmaActionButton;
    public Label dilemmaTitle, dilemmaDescription;
    public UISessionTyreInfoWidget dilemmaTyreInfo;

    /// <summary>The radio messages, indexed by <see cref="RadioMessagesManager.Category"/>.</summary>
    public UIRadioMessage[] radioMessages = [];

    private SessionHUD mHud = null!;
    private int selectedDriverID, mPosition = -1;
    private float mTimeUntilNextRefresh, mShowDilemmaCooldown, mDilemmaCooldown, mWidth;
    private bool mCanShowTyreConditionDilemma = true, mIsGoingToPit, mWasPenalised, mIsNarrow;
    private EngineMode mCachedEngineMode = EngineMode.Count;
    private DrivingStyle? mCachedDrivingStyle;
    private State mState;
    private Node mHeader = null!,
        mPitEntryMarkOnLapBar = null!,
        mResultPoints = null!,
        mPanelsAboveControls = null!,
        mRadioRow = null!;

    public ICarView? vehicle { get; private set; }

    /// <summary>All panels and messages that can open above the car's controls.</summary>
    public IEnumerable<Node> panels => mPanelsAboveControls.Children.Where(panel => panel != mRadioRow)
        .Concat(radioMessages.Select(static message => message.Node));

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>().Kind = Surface.Panel;
        ui.Put<Graphic>("Selected", out var frame).Fill(-3, -3, -3, -3).GetNode(out selectedToggle).Hidden();
        frame.CatchesTouches = false;
        frame.Painter = static (canvas, rect) => canvas.Outline(rect, Theme.Bone, 2, Theme.PanelCornerRadius + 2);
        ui.Bar(out lapAmountFill, 3).AlongTop(3, 0, LapProgressBarMargin, LapProgressBarMargin);
        ui.Put<Graphic>("PitEntry", out var entry).At(0, 0, 3, 7).GetNode(out mPitEntryMarkOnLapBar).Hidden();
        entry.CatchesTouches = false;
        entry.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.Amber);

        ui.ClickableBox(out portraitButton, portrait =>
        {
            portrait.Put("Head", out driverPortrait).Fill();
            portrait.Text(out driverOverallRatingLabel, "", TextStyles.NameSmall).At(6, 3, 30, 18);
            portrait.Put<SlantedBackground>("Position", out _).BottomLeft(0, 0, 36, 28);
            portrait.Text(out driverPositionLabel, "", TextStyles.SlantedNameMedium, TextColour.OnLightBackground,
                Align.Centre).BottomLeft(0, 0, 36, 28);
            portrait.Add(out reliabilityInfo).BottomLeft(39, 3, 46, 22);
            reliabilityInfo.Node.Add(new TutorialSessionObjectDisabler
                { sessionTutorialIDToBeEnabled = TutorialManager.RACE_2 });
        }).At(10, 10, 88, 96);
        ui.ClickableBox(out traitsButton, traitsBox => traitsBox.Add(out activeTraitsIcon).Centre(16, 16),
            ButtonKind.Icon).At(72, 12, 24, 24);
        ui.Icon("radio", 16).At(15, 34, 16, 16).GetNode(out var radioIcon);
        radioPanel = radioIcon.Add<UIDriverPanel>();
        ui.Row(head =>
        {
            head.Text(out driverNameLabel, "", TextStyles.NameLarge).MinSize(60).ShrinkToFit(14)
                .With<FontSizeFitter>(static text => text.ShouldKeepLabelWidth = true);
            head.Icon("pit", 14).GetNode(out goingToPit).Hidden();
            head.Small(out gapLabel, "", TextColour.Soft);
        }, 8).Fill(108, 8, 234, 82).GetNode(out mHeader);
        driverNameLabel.IsPlainText = true;

        ui.Box(info =>
        {
            info.Add(out sessionTyreInfo).At(0, 0, 93, 52);
            info.Add(out sessionFuelInfo).At(97, 0, 62, 52);
            info.Add(out sessionBatteryInfoFE).At(97, 0, 62, 52).Hidden();
            info.Add(out pitLaneInfo).At(97, 0, 62, 52).Hidden();
            info.Add(out lapTimeInfo).At(168, 0, 60, 52);
        }).Fill(108, 48, 234, 14).GetNode(out tyreFuelContainer);
        ui.Row(result =>
        {
            result.Icon("chequered", 22).GetNode(out driverFinished);
            result.Add(out eliminatedDataContainer).Size(200, 32).Hidden();
            result.Heading(out outOfRaceReasonLabel).ShrinkToFit(14);
            result.Tag(out resultPointsLabel, "", hasSlantedText: true).Height(24).GetNode(out mResultPoints);
            result.Text(out resultGapLabel, "", TextStyles.SlantedNameMedium, TextColour.Soft);
        }, 12).Fill(108, 48, 10, 14).GetNode(out outOfRaceContainer).Hidden();
        outOfRaceAnimator = outOfRaceContainer.Add<Animator>();
        outOfRaceAnimator.Add("Highlight", CommonNodeAnimations.Pop);

        ui.Row(row =>
        {
            row.Add(out ersWidget).Size(64, 96);
            row.Order(out engineButton, Texts.Medium, "").With<UIEngineModeIcon>(out engineModeIcon)
                .GetIcon(out engineModeIcon.engineModeIcon);
            row.Order(out styleButton, Texts.StyleNeutral, "").With<UIDrivingStyleIcon>(out drivingStyleIcon)
                .GetIcon(out drivingStyleIcon.drivingStyleIcon);
            row.Add(out driverActions).Size(64, 96);
            // Cover the pit button while the car is in its garage,
            // because a car in the garage can't be called to the pits.
            new UIBuilder(driverActions.Node).Add(out inGarageWidget).Fill().Hidden();
        }, 8, Align.End).Right(10, 10, 284, 96).GetNode(out modesContainer);

        ui.Column(LayoutPanelsAboveControls, 6, Align.End).AlongBottom(560, 122).GetNode(out mPanelsAboveControls);
        Mask(engineButton, out strategyRollover.engineModeMask);
        Mask(styleButton, out strategyRollover.drivingStyleMask);
    }

    private static void Mask(Button button, out Node mask) => new UIBuilder(button.Node).Active(out mask);

    private void LayoutPanelsAboveControls(UIBuilder column)
    {
        column.Add(out penaltyMessage);
        column.Row(radioRow => radioMessages = radioRow.AddMany<UIRadioMessage>(4), 6).GetNode(out mRadioRow);
        column.Add(out attackModeWidget).Hidden();
        column.Add(out pitProgressPanel);
        column.Box(dilemma =>
        {
            dilemmaPanel = dilemma.Panel();

            // This panel opens by itself, so it mustn't move the camera: the player may be watching his other car.
            dilemmaPanel.focusCamera = false;
            dilemma.Add(out dilemmaTyreInfo).At(16, 8, 95, 52);
            dilemma.Name(out dilemmaTitle, Texts.RadioDecision).AlongTop(24, 10, 128, 16);
            dilemma.Small(out dilemmaDescription, Texts.RadioDecisionInfo).AlongTop(20, 34, 128, 16);
            dilemma.Row(row =>
            {
                row.Button(out dilemmaIgnoreButton, Texts.CancelStop).Height(44).Grow();
                row.MainButton(out dilemmaActionButton, Texts.ChooseTyres, "pit").Height(44).Grow();
                dilemmaIgnoreButton.AppearsByItself = true;
                dilemmaActionButton.AppearsByItself = true;
            }, 12).AlongBottom(44, 12, 12, 12);
        }, "Dilemma").Height(128);
        column.Add(out traitsPanel);
        ersWidget.LayoutModePanel(column);
        column.Add(out pitWidget);
        column.Add(out strategyRollover);
    }

    // ---- Set-up and updates ----

    public void OnStart(SessionHUD hud, int driver)
    {
        mHud = hud;
        selectedDriverID = driver;
        var panels = hud.driverPanelManager;
        portraitButton.Clicked.Add(OnPortraitButton);
        engineButton.Clicked.Add(() => ToggleModePanel(PanelMode.EngineMode));
        styleButton.Clicked.Add(() => ToggleModePanel(PanelMode.DrivingStyle));
        traitsButton.Clicked.Add(ToggleTraitsPanel);
        foreach (var button in new[] { engineButton, styleButton, traitsButton, ersWidget.openButton })
            button.IsSwitch = true;
        dilemmaIgnoreButton.Clicked.Add(OnIgnoreDilemma);
        dilemmaActionButton.Clicked.Add(OnDilemmaAction);
        strategyRollover.OnStart(panels, this);
        ersWidget.OnStart(panels, attackModeWidget);
        driverActions.OnStart(pitWidget);
        pitWidget.OnStart(panels);
        traitsPanel.OnStart(panels);
        for (var i = 0; i < radioMessages.Length; i++)
        {
            radioMessages[i].OnStart(panels, driver, radioMessages);
            // Keep general messages on screen after the chequered flag, because some of them are about the result.
            radioMessages[i].hideWhenSeenChequeredFlag = i != (int)RadioMessagesManager.Category.Generic;
        }
    }

    public void OnEnter()
    {
        if (RaceHudUtility.Race is { } race && race.GetPlayersCars().ElementAtOrDefault(selectedDriverID) is { } car)
            SetVehicle(car);
        if (!RaceHudUtility.IsSampleRace)
            Game.instance.sessionManager.radioMessageManager.OnNewRadioMessage += OnNewRadioMessage;
    }

    public void OnExit()
    {
        if (!RaceHudUtility.IsSampleRace)
            Game.instance.sessionManager.radioMessageManager.OnNewRadioMessage -= OnNewRadioMessage;
        pitProgressPanel.Close();
        vehicle = null;
    }

    public void SetVehicle(ICarView car)
    {
        vehicle = car;
        mPosition = -1;
        mTimeUntilNextRefresh = 0;
        mCachedEngineMode = EngineMode.Count;
        mCachedDrivingStyle = null;
        mCanShowTyreConditionDilemma = true;
        mShowDilemmaCooldown = 0;
        mWasPenalised = false;
        SetState(State.None, true);
        driverNameLabel.Text = car.LastName;
        driverOverallRatingLabel.Text = car.DriverOrderReceiver is { DriverRating: > 0 and var rating }
            ? rating.ToString(Localisation.numberFormatter)
            : "";
        (driverPortrait.Look, driverPortrait.Team) = (car.Portrait, car.TeamColour);
        foreach (var widget in new UISessionInfoWidget[]
            {
                sessionTyreInfo, sessionFuelInfo, sessionBatteryInfoFE,
                pitLaneInfo, lapTimeInfo, reliabilityInfo, ersWidget
            })
            widget.Setup(car);
        activeTraitsIcon.Setup(car);
        eliminatedDataContainer.Setup(car);
        inGarageWidget.Setup(car);
        penaltyMessage.Setup(car, this);
        driverActions.SetVehicle(car);
        pitProgressPanel.Setup(car, mHud.driverPanelManager);
        attackModeWidget.SetActive(false);
        radioMessages[(int)RadioMessagesManager.Category.Fuel].iconName = IsElectric ? "battery" : "fuel";
        radioMessages[(int)RadioMessagesManager.Category.Condition].iconName = "spanner";
        mWidth = 0;
        OnUpdate();
    }

    /// <summary>
    /// Lays out the car's controls. If a car has many buttons, they get narrower, and its lap times may be hidden.
    /// </summary>
    private void LayoutControls()
    {
        mWidth = Node.Rect.Width;
        const float head = 108, readOutsWidth = 156, lapTimesWidth = 60, margin = 16, iconColumnWidth = 44;
        // If each energy mode has a button, the energy column contains only icons, so it can be narrow.
        var energyColumnWidth = ersWidget.Node.IsSelfActive && ersWidget.hasButtonForEachMode ? iconColumnWidth + 8 : 0;
        var orders = modesContainer.Children.Count(child => child.IsSelfActive) - (energyColumnWidth > 0 ? 1 : 0);
        var order = MathF.Floor(Math.Clamp((mWidth - head - readOutsWidth - margin - energyColumnWidth) / orders - 8,
            52, 64));
        mIsNarrow = order < 58;
        var gap = mIsNarrow ? 6 : 8;
        var right = (order + gap) * orders + energyColumnWidth + margin;
        lapTimeInfo.SetVisibility(mWidth - head - right >= readOutsWidth + lapTimesWidth);
        // The lap times weren't updated while they were hidden, so refresh them now.
        mTimeUntilNextRefresh = 0;
        mHeader.Rect.Fill(head, 8, right, 82);
        tyreFuelContainer.Rect.Fill(head, 48, right, 14);
        foreach (var child in modesContainer.Children)
            child.Rect.Width = energyColumnWidth > 0 && child == ersWidget.Node ? iconColumnWidth : order;
        modesContainer.Get<HorizontalGroup>()!.Spacing = gap;
        sessionFuelInfo.SetNarrowLayout(mIsNarrow);
        mPitEntryMarkOnLapBar.Rect.PlaceTopLeft(LapProgressBarMargin
            + (mWidth - 2 * LapProgressBarMargin) * (vehicle?.DriverOrderReceiver?.MaxLapProgressForPitCall ?? 1), 0, 3,
            7);
    }

    public void OnUpdate()
    {
        if (vehicle is not { } car || RaceHudUtility.Race is not { } race) return;
        if (Node.Rect.Width != mWidth) LayoutControls();
        if (car.Position != mPosition)
        {
            mPosition = car.Position;
            driverPositionLabel.Text = mPosition.ToString(Localisation.numberFormatter);
            // The gap is now measured to another car, so show the new gap at once.
            mTimeUntilNextRefresh = 0;
        }
        mTimeUntilNextRefresh -= Clock.Delta;
        if (mTimeUntilNextRefresh <= 0 || sessionTyreInfo.requiresUpdate || car.EngineMode != mCachedEngineMode
            || car.DrivingStyle != mCachedDrivingStyle)
            Refresh(race, car);
        ShowEnergyOrPitLane(car.IsInPitLane);
        var wasEnergyShown = ersWidget.isActive;
        ersWidget.UpdateWidget();
        // Lay out the buttons again, because the one for energy modes has appeared or disappeared.
        if (ersWidget.isActive != wasEnergyShown) mWidth = 0;
        pitProgressPanel.OnUpdate();

        var isFollowed = car.IsFollowedByCamera;
        selectedToggle.SetActive(isFollowed);
        portraitButton.Interactable = !isFollowed;
        var lap = ShouldShowLapFill(car) ? car.LapProgress : 0;
        if (MathF.Abs(lap - lapAmountFill.Value) > MinLapProgressBarStep) lapAmountFill.Value = lap;
        mPitEntryMarkOnLapBar.SetActive(driverActions.Node.IsSelfActive && new NextPitStop(race, car).IsOpen);
        UpdateState(car);
        // Radio messages that can wait are hidden while a pit stop is being planned:
        // above the planning panel, they would cover race control's messages.
        var isPlanningPitStop = mHud.driverPanelManager.pitSelectionPanel[selectedDriverID].isOn;
        foreach (var message in radioMessages)
            message.SetActive(message.isShown && !(isPlanningPitStop && message.canHideDuringPitPlanning));
        if (car.IsPenalised && !mWasPenalised) penaltyMessage.ShowTab();
        mWasPenalised = car.IsPenalised;
        if (!RaceHudUtility.IsScriptedRace && race.Rules.IsRuleActive(RaceRules.RuleType.Pitting))
            UpdateDilemma(race, car);
        // Update this panel last, so that its banner disappears as soon as another panel opens and needs the room.
        strategyRollover.OnUpdate();
    }

    /// <summary>In the pit lane, shows the time spent there in place of fuel or battery.</summary>
    private void ShowEnergyOrPitLane(bool isInPitLane)
    {
        pitLaneInfo.SetVisibility(isInPitLane);
        pitLaneInfo.UpdateWidget();
        sessionFuelInfo.SetVisibility(!isInPitLane && !IsElectric && !IsQualifying);
        sessionBatteryInfoFE.SetVisibility(!isInPitLane && IsElectric && !IsQualifying);
    }

    private static bool IsElectric => RaceHudUtility.Race is { HasElectricCars: true };

    /// <summary>
    /// Whether this is qualifying. The player gives no orders there, because tyres, fuel and car needn't last.
    /// </summary>
    private static bool IsQualifying => RaceHudUtility.Race is { IsQualifying: true };

    private static bool ShouldShowLapFill(ICarView car) => !car.IsOutOfRace && !car.HasFinished && !car.IsInPitLane;

    private void Refresh(IReadOnlyRace race, ICarView car)
    {
        mTimeUntilNextRefresh = 1;
        sessionTyreInfo.UpdateWidget();
        sessionFuelInfo.UpdateWidget();
        sessionBatteryInfoFE.UpdateWidget();
        lapTimeInfo.UpdateWidget();
        reliabilityInfo.UpdateWidget();
        UpdateModes(car);
        if (mState == State.ChequeredFlag) ShowRaceResult();
        goingToPit.SetActive(car.IsGoingToPit && modesContainer.IsSelfActive);
        gapLabel.SetLocalisedText(Texts.LapNumber, Math.Clamp(car.CompletedLaps + 1, 1, race.LapCount));
        var lap = gapLabel.Text;
        if (car.GapToCarAhead is { } gap) gapLabel.Text = $"{lap}  {RaceHudUtility.Seconds(gap, "+0.0")}";
        // If there isn't enough room for both the driver's name and the gap, show only the lap number, without the gap.
        if (driverNameLabel.PreferredWidth + 8 + (goingToPit.IsSelfActive ? 22 : 0) + gapLabel.PreferredWidth
            > mHeader.Rect.Width + 8)
            gapLabel.Text = lap;
    }

    private void UpdateModes(ICarView car)
    {
        if (car.EngineMode != mCachedEngineMode)
        {
            mCachedEngineMode = car.EngineMode;
            engineModeIcon.SetupIconSmallHUD(car.EngineMode);
            engineButton.Label.SetLocalisedText(SimLocalisation.GetEningeModeID(car.EngineMode));
        }
        if (car.DrivingStyle == mCachedDrivingStyle) return;
        mCachedDrivingStyle = car.DrivingStyle;
        drivingStyleIcon.SetupIcon(car.DrivingStyle);
        styleButton.Label.SetLocalisedText(SimLocalisation.GetDrivingStyleID(car.DrivingStyle));
    }

    // ---- Whether the car is racing, has finished or is out ----

    private void UpdateState(ICarView car)
    {
        var state = car switch
        {
            { IsOutOfRace: true, Behaviour: AIBehaviourStateManager.Behaviour.Eliminated } => State.Eliminated,
            { IsOutOfRace: true } => State.Retired,
            { HasFinished: true } => State.ChequeredFlag,
            { IsBeingServiced: true } => State.Garage,
            _ => State.OnLap,
        };
        SetState(state, false);
    }

    public void SetState(State state, bool isReset)
    {
        if (state == mState && !isReset) return;
        mState = state;
        var hasStoppedRacing = state is State.Retired or State.Eliminated or State.ChequeredFlag;
        tyreFuelContainer.SetActive(!hasStoppedRacing);
        modesContainer.SetActive(!hasStoppedRacing && !IsQualifying);
        gapLabel.SetActive(!hasStoppedRacing);
        inGarageWidget.SetActive(state == State.Garage);
        reliabilityInfo.SetVisibility(!hasStoppedRacing && !IsQualifying);
        ersWidget.SetVisibility(!hasStoppedRacing && !IsQualifying);
        outOfRaceContainer.SetActive(hasStoppedRacing);
        if (!hasStoppedRacing) return;
        goingToPit.SetActive(false);
        ShowRaceResult();
        if (!isReset) outOfRaceAnimator.Play("Highlight");
        mHud.driverPanelManager.ClosePanelsOfCar(selectedDriverID);
    }

    /// <summary>
    /// Shows the car's place, or that it is out of the race. The place is updated even after the finish, because
    /// the standings are only sorted about once a second, and may be out of date when the car crosses the line.
    /// </summary>
    private void ShowRaceResult()
    {
        var car = vehicle!;
        var race = RaceHudUtility.Race!;
        var finished = mState == State.ChequeredFlag;
        driverFinished.SetActive(finished);
        resultPointsLabel.Text = finished ? RaceHudUtility.FormatPrizeOrPoints(race, car.Position) : "";
        mResultPoints.SetActive(resultPointsLabel.Text.Length > 0);
        resultGapLabel.SetActive(finished);
        outOfRaceReasonLabel.Color = finished ? Theme.Bone : Theme.Bad;
        outOfRaceReasonLabel.SetActive(mState != State.Eliminated);
        eliminatedDataContainer.SetActive(mState == State.Eliminated);
        if (!finished)
        {
            outOfRaceReasonLabel.SetLocalisedText(Texts.Retired);
            return;
        }
        GameUtility.OrdinalStringSetRichText(car.Position, outOfRaceReasonLabel);
        resultGapLabel.Text = car.Position == 1 ? "" : RaceHudUtility.FormatGap(race, car);
    }

    // ---- Panels and radio messages ----

    private void ToggleModePanel(PanelMode mode)
    {
        if (strategyRollover.containers[(int)mode].IsSelfActive)
            strategyRollover.Close();
        else if (vehicle != null) strategyRollover.Open(vehicle, mode);
    }

    /// <summary>
    /// Updates the car's controls in the next frame, so that they show a new driving
    /// style or engine mode. Despite its name, this method disables nothing.
    /// </summary>
    public void DisableBothStrategyToggles() => mTimeUntilNextRefresh = 0;

    private void ToggleTraitsPanel()
    {
        if (traitsPanel.panel.isOn)
            traitsPanel.Close();
        else if (vehicle != null) traitsPanel.Open(vehicle);
    }

    public void OnPitButton()
    {
        if (vehicle != null) pitWidget.Show(vehicle);
    }

    private void OnPortraitButton()
    {
        vehicle?.FollowWithCamera();
        AudioManager.instance.cameraTransition.Play();
    }

    /// <summary>
    /// Asks the player whether to call in a car that has been on worn-out tyres for a while. Asks once for each set.
    /// </summary>
    private void UpdateDilemma(IReadOnlyRace race, ICarView car)
    {
        if (car.IsGoingToPit && !mIsGoingToPit) mDilemmaCooldown = 1;
        mIsGoingToPit = car.IsGoingToPit;
        if ((mDilemmaCooldown -= RaceHudUtility.UnpausedDeltaTime) > 0) return;

        var isPitStopWorthwhile = car.TyreCondition <= 0 && !car.IsGoingToPit && !car.IsInPitLane && !car.IsOutOfRace
            && !car.HasFinished
            && !race.PitAdvisor.GetAdvice(car).ShouldPostponeStop;
        if (dilemmaPanel.isOn && !isPitStopWorthwhile) dilemmaPanel.Hide();
        if (car.TyreCondition > 0)
        {
            mCanShowTyreConditionDilemma = true;
            mShowDilemmaCooldown = 0;
            return;
        }
        mShowDilemmaCooldown += RaceHudUtility.UnpausedDeltaTime;
        if (!mCanShowTyreConditionDilemma || !isPitStopWorthwhile
            || mShowDilemmaCooldown <= secondsOnWornTyresBeforePitPrompt || mHud.driverPanelManager.isAnyPanelOpen)
            return;
        mShowDilemmaCooldown = 0;
        mCanShowTyreConditionDilemma = false;
        dilemmaTyreInfo.Setup(car);
        mHud.driverPanelManager.ShowPanel(UIDriverPanelManager.PanelType.Dilemma, car.TeamCarIndex);
    }

    private void OnIgnoreDilemma() => mHud.driverPanelManager.CloseAll();
    private void OnDilemmaAction() => driverActions.OnPitButton();

    private void OnNewRadioMessage(int carID, RadioMessagesManager.Category category,
        RadioMessagesManager.Source source, string text)
    {
        if (vehicle == null || vehicle.TeamCarIndex != carID || mState == State.Eliminated) return;
        var isAboutPitStop = RadioMessagesManager.IsAboutPitStop(source);
        if (isAboutPitStop && RaceHudUtility.Race?.Rules.IsRuleActive(RaceRules.RuleType.Pitting) != true) return;

        // Show each call to the pits in the slot for messages about tyres. In the slot for general messages,
        // the call would replace the weather message that comes at the same moment when the rain ends.
        radioMessages[(int)(isAboutPitStop ? RadioMessagesManager.Category.Tyres : category)]
            .SetupNewMessage(vehicle, text, GetMessageSubject(category, source), isAboutPitStop,
                isReplyToOrder: IsReplyToPitOrder(source)
                || source == RadioMessagesManager.Source.EngineModeRefused);
    }

    private static bool IsReplyToPitOrder(RadioMessagesManager.Source source) => source
        is RadioMessagesManager.Source.PitCallTooLate or RadioMessagesManager.Source.PitCallRefused
        or RadioMessagesManager.Source.PitStopDelayed or RadioMessagesManager.Source.PitCancellationTooLate;

    private static string
        GetMessageSubject(RadioMessagesManager.Category category, RadioMessagesManager.Source source) =>
        (category, source) switch
        {
            (RadioMessagesManager.Category.Fuel, _) => IsElectric ? Texts.Battery : Texts.Fuel,
            (RadioMessagesManager.Category.Condition, _)
                or (_, RadioMessagesManager.Source.TeamOrdersTellDriverToRetire) => Texts.Car,
            (_, RadioMessagesManager.Source.WeatherChangeToRainy or RadioMessagesManager.Source.WeatherChangeRainStops)
                => Texts.Weather,
            _ when IsReplyToPitOrder(source) => Texts.Pit,
            // Use the subject "Team" for the message that a car had to wait for its
            // team-mate in the pits (PostPitStopQueuedCars). It comes right after the
            // pit stop, so the subject "Pit" would look like another call to the pits.
            (_, RadioMessagesManager.Source.TeamOrdersLetTeammateThrough
                or RadioMessagesManager.Source.TeamOrdersTeammateOvertaken
                or RadioMessagesManager.Source.PostPitStopQueuedCars) => Texts.Team,
            (_, RadioMessagesManager.Source.RaceEndP1 or RadioMessagesManager.Source.RaceEndPodium
                or RadioMessagesManager.Source.RaceEndBeatRival) => Texts.Finish,
            _ => Texts.Tyres,
        };
}
