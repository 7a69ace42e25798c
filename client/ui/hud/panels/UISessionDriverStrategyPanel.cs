/// <summary>The panel to choose a car's driving style or engine mode, each with its advantages and costs.</summary>
public class UISessionDriverStrategyPanel : UIElement
{
    public enum Mode { DrivingStyle, EngineMode }

    private static readonly EngineMode[] defaultUIOrder = [.. EngineModeLook.InButtonOrder.Select(look => look.Mode)];

    /// <summary>The driving styles in the order of their buttons, from the most careful to the hardest.</summary>
    private static readonly DrivingStyle[] DrivingStylesInButtonOrder =
    [
        DrivingStyle.SuperConserve, DrivingStyle.Conserve, DrivingStyle.Neutral, DrivingStyle.Attack,
        DrivingStyle.SuperAttack
    ];

    /// <summary>The buttons of the driving styles, indexed by <see cref="DrivingStyle"/>.</summary>
    public Button[] strategyButtons = new Button[5];
    public Label[] strategyWearRateLabels = new Label[5], strategySpeedLabels = new Label[5];
    public Node[] lastsTillEndOfRaceContainer = new Node[5], strategyActiveContainer = new Node[5];
    public UIEngineModeOptionButton[] engineModeOptions = [];

    /// <summary>The pages of the panel, indexed by <see cref="Mode"/>.</summary>
    public Node[] containers = new Node[2];
    public Button[] closeButtons = new Button[2];
    public HeadPortrait[] characterPortraits = new HeadPortrait[2];

    /// <summary>
    /// The frames round the buttons for engine mode and driving style. Each is visible while its button's page is open.
    /// </summary>
    public Node engineModeMask = null!, drivingStyleMask = null!;

    public Label modeStateLabel;
    public Animator modeStateAnimator;

    /// <summary>
    /// Seconds between two updates of the driving styles. If they were updated all
    /// the time, the note that tyres last until the end of the race could flicker.
    /// </summary>
    private const float UpdateIntervalSeconds = .5f;

    private Node mStrategyChangeBanner = null!;
    private UISessionDriverWidget? mWidget;
    private UIDriverPanelManager mPanelManager = null!;
    private ICarView? mVehicle;
    private Mode mMode;
    private EngineMode mEngineMode;
    private DrivingStyle mDrivingStyle;
    private bool mSendMessage;
    private float mUpdateTimer, mPreviousCondition;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<VerticalGroup>().ShouldStretchChildren = true;
        ui.Row(banner =>
        {
            banner.Tag(out modeStateLabel, "", hasSlantedText: true).Height(30).GetNode(out var bannerBackground);
            modeStateAnimator = bannerBackground.Add<Animator>();
        }, 0, Align.Centre).Height(38).GetNode(out mStrategyChangeBanner).Hidden();

        ui.Box(optionsBox =>
        {
            Head(optionsBox, Mode.DrivingStyle, Texts.ChooseDrivingStyle);
            optionsBox.Row(row =>
            {
                foreach (var style in DrivingStylesInButtonOrder) Style(row, style);
            }, 8, hasFullHeightChildren: true).Fill(10, 44, 10, 10);
        }, "DrivingStyle").Height(170).GetNode(out containers[(int)Mode.DrivingStyle]);

        ui.Box(optionsBox =>
        {
            Head(optionsBox, Mode.EngineMode, Texts.ChooseEngineMode);
            optionsBox.Row(row =>
            {
                engineModeOptions = row.AddMany<UIEngineModeOptionButton>(5);
                foreach (var option in engineModeOptions) new PlacedElement(option.Node).Grow();
            }, 8, hasFullHeightChildren: true).Fill(10, 44, 10, 10);
        }, "EngineMode").Height(186).GetNode(out containers[(int)Mode.EngineMode]);
    }

    /// <summary>Lays out the header of one of the panel's pages: the driver's portrait and a title.</summary>
    private void Head(UIBuilder optionsBox, Mode mode, string text)
    {
        optionsBox.Panel(out var title, out closeButtons[(int)mode], text);
        title.Node.Rect.PlaceAlongTop(28, 10, 56, 60);
        optionsBox.Put("Head", out characterPortraits[(int)mode]).At(10, 4, 38, 38);
    }

    private void Style(UIBuilder row, DrivingStyle style)
    {
        var i = (int)style;
        row.ClickableBox(out strategyButtons[i], content =>
        {
            content.Active(out strategyActiveContainer[i]);
            content.Add(out UIDrivingStyleIcon icon).AlongTop(26, 8);
            icon.SetupIcon(style);
            content.Text(out _, SimLocalisation.GetDrivingStyleID(style), TextStyles.NameSmall, alignment: Align.Centre)
                .AlongTop(18, 36, 4, 4).ShrinkToFit(11);
            content.Cost("speed", out strategySpeedLabels[i]).AlongTop(18, 56, 2, 2);
            content.Cost("tyre", out strategyWearRateLabels[i]).AlongTop(18, 75, 2, 2);
            content.Text(out _, Texts.ToRaceEnd, TextStyles.Small, TextColour.Good, Align.Centre)
                .AlongTop(18, 94, 4, 4).ShrinkToFit(10).GetNode(out lastsTillEndOfRaceContainer[i]);
        }, ButtonKind.Normal).Grow();
    }

    public void OnStart(UIDriverPanelManager panels, UISessionDriverWidget owner)
    {
        mPanelManager = panels;
        mWidget = owner;
        for (var i = 0; i < strategyButtons.Length; i++)
        {
            var style = (DrivingStyle)i;
            strategyButtons[i].Clicked.Add(() => OnDriverStrategyModeChange(style));
        }
        foreach (var button in closeButtons) button.Clicked.Add(() => CloseFast(true));
    }

    public bool IsOpen() => Array.Exists(containers, container => container.IsSelfActive);
    public Mode mode => mMode;

    public void Open(ICarView car, Mode mode)
    {
        if (car.HasFinished || car.DriverOrderReceiver is not { } orders) return;
        mVehicle = car;
        mMode = mode;
        mSendMessage = false;
        mUpdateTimer = UpdateIntervalSeconds;
        (mEngineMode, mDrivingStyle) = (car.EngineMode, car.DrivingStyle);
        foreach (var head in characterPortraits) (head.Look, head.Team) = (car.Portrait, car.TeamColour);
        if (mode == Mode.EngineMode)
            SetupEngineModes(car, orders);
        else
            SetupDrivingStyleValues(car);
        mPanelManager.ShowPanel(
            mode == Mode.EngineMode
                ? UIDriverPanelManager.PanelType.EngineMode
                : UIDriverPanelManager.PanelType.DrivingStyle, car.TeamCarIndex);
        UpdateActiveContainers();
    }

    private void SetupEngineModes(ICarView car, IDriverOrderReceiver orders)
    {
        EngineMode[] modes = [.. orders.EngineModes.OrderBy(mode => Array.IndexOf(defaultUIOrder, mode))];
        for (var i = 0; i < engineModeOptions.Length; i++)
        {
            engineModeOptions[i].SetActive(i < modes.Length);
            if (i >= modes.Length) continue;
            engineModeOptions[i].Setup(car, modes[i], i, OnEngineModeChange);
            engineModeOptions[i].SetReliabilityData(car);
        }
    }

    private void SetupDrivingStyleValues(ICarView car)
    {
        if (car.DriverOrderReceiver is not { } orders) return;
        mPreviousCondition = car.TyreCondition;
        var lapsLeft = RaceHudUtility.Race!.LapCount - car.CompletedLaps - car.LapProgress;
        for (var i = 0; i < strategyButtons.Length; i++)
        {
            var style = (DrivingStyle)i;
            strategyButtons[i].SetActive(orders.DrivingStyles.Contains(style));
            if (!strategyButtons[i].Node.IsSelfActive) continue;
            var wear = orders.GetWearPerLap(style);
            strategySpeedLabels[i]
                .SetLocalisedText(SimLocalisation.GetHighOrLowTextKey(GetSpeedLevel(style)), Texts.Speed);
            if (RaceHudUtility.ShowsValuesAsWords)
                strategyWearRateLabels[i].SetLocalisedText(SimLocalisation.GetHighOrLowTextKey(GetSpeedLevel(style)),
                    Texts.ModeWear);
            else
                strategyWearRateLabels[i].Text =
                    $"{RaceHudUtility.FormatDecimal(-100 * wear, "+0;-0;+0")}% {Localisation.Localise(Texts.PerLap)}";
            lastsTillEndOfRaceContainer[i].SetActive(car.TyreCondition / wear > lapsLeft);
        }
    }

    private static int GetSpeedLevel(DrivingStyle style)
    {
        var data = DesignData.instance.carPerformance.drivingStyle;
        return style switch
        {
            DrivingStyle.Attack => data.attackRateLevelEnum,
            DrivingStyle.Neutral => data.neutralRateLevelEnum,
            DrivingStyle.Conserve => data.conserveRateLevelEnum,
            DrivingStyle.SuperConserve => data.superConserveRateLevelEnum,
            _ => (int)QualityLevel.VeryHigh,
        };
    }

    /// <summary>Updates the tyre wear and the car's condition while the panel is open.</summary>
    public void OnUpdate()
    {
        // Hide the banner at once if another panel has opened above it. If the banner disappeared
        // later, the panel would move down, and the player might press the wrong button on it.
        if (mPanelManager.isAnyClosablePanelOpen) mStrategyChangeBanner.SetActive(false);
        engineModeMask.SetActive(containers[(int)Mode.EngineMode].IsSelfActive);
        drivingStyleMask.SetActive(containers[(int)Mode.DrivingStyle].IsSelfActive);
        if (mVehicle is { } vehicle && containers[(int)Mode.EngineMode].IsSelfActive)
            foreach (var option in engineModeOptions)
                if (option.Node.IsSelfActive)
                    option.SetReliabilityData(vehicle);
        if (mVehicle is not { } car || !containers[(int)Mode.DrivingStyle].IsSelfActive) return;
        if ((mUpdateTimer -= Clock.RealDelta) >= 0 || car.TyreCondition == mPreviousCondition) return;
        SetupDrivingStyleValues(car);
        mUpdateTimer = UpdateIntervalSeconds;
    }

    public void UpdateActiveContainers()
    {
        for (var i = 0; i < strategyActiveContainer.Length; i++)
            strategyActiveContainer[i].SetActive(i == (int)mDrivingStyle);
        foreach (var option in engineModeOptions) option.activeContainer.SetActive(option.mode == mEngineMode);
    }

    public void OnDriverStrategyModeChange(DrivingStyle style)
    {
        mDrivingStyle = style;
        Reveal(SimLocalisation.GetDrivingStyleID(style), UIDrivingStyleIcon.GetModeColor(style));
        UpdateActiveContainers();
        mSendMessage = true;
        Close();
    }

    public void OnEngineModeChange(EngineMode mode)
    {
        mEngineMode = mode;
        // While the engine mode is locked, the car keeps its own, and the engineer tells the player why.
        if (mVehicle is not { IsEngineModeLocked: true } car || mode == car.EngineMode)
            Reveal(SimLocalisation.GetEningeModeID(mode), UIColors.instance.GetEngineModeColor(mode));
        UpdateActiveContainers();
        mSendMessage = true;
        Close();
    }

    /// <summary>Shows the name of the new mode for a moment, in a banner above the car's controls.</summary>
    private void Reveal(string name, SkiaSharp.SKColor colour)
    {
        modeStateLabel.SetLocalisedText(name);
        modeStateLabel.Color = Theme.GetTextColourOn(colour);
        modeStateLabel.Node.FindInSelfOrAncestors<SlantedBackground>()!.Color = colour;
        mStrategyChangeBanner.SetActive(true);
        modeStateAnimator.Play("Reveal");
        StopCoroutines();
        Run(Hide());

        IEnumerator<Wait> Hide()
        {
            yield return Wait.Seconds(2);
            mStrategyChangeBanner.SetActive(false);
        }
    }

    public void Close() => CloseFast(true);

    /// <param name="disable">
    /// Whether to update the car's controls in the next frame. Otherwise they are updated within a second.
    /// </param>
    public void CloseFast(bool disable)
    {
        mPanelManager.CloseAll();
        CheckSetStrategy();
        if (disable) mWidget?.DisableBothStrategyToggles();
    }

    /// <summary>Sends the order for the chosen mode when the panel closes, if the mode has changed.</summary>
    private void CheckSetStrategy()
    {
        if (!mSendMessage || mVehicle is not { DriverOrderReceiver: { } orders } car) return;
        mSendMessage = false;
        // The engine may have been locked while the player chose a driving style. Don't order its old mode then.
        if (mMode == Mode.DrivingStyle) mEngineMode = car.EngineMode;
        if (mEngineMode != car.EngineMode || mDrivingStyle != car.DrivingStyle)
            orders.SetDrivingOrders(mEngineMode, mDrivingStyle, car.IsLettingTeamMateBy);
    }
}

/// <summary>
/// An engine mode to choose. Shows its power, its fuel consumption,
/// and how worn the car may be before this mode damages it.
/// </summary>
public class UIEngineModeOptionButton : UIElement
{
    private static readonly float[] DialFillShares = [1 / 3f, 2 / 3f, 1, 1];

    public Button button;
    public UIEngineModeIcon engineModeIcon;
    public Label modeName, fuelBurnRate, fuelBurnRateEnum;
    public UIReliabilityWidget reliabilityWidget;
    public Node activeContainer;
    public Graphic dial;
    private Action<EngineMode>? mOnclickedAction;
    private EngineMode mMode = EngineMode.Count;
    private float mDialFillShare;

    public EngineMode mode => mMode;

    protected override void Layout(UIBuilder ui) => ui.ClickableBox(out button, content =>
    {
        content.Active(out activeContainer);
        content.Put("Dial", out dial).Centre(38, 38, 0, -41);
        dial.CatchesTouches = false;
        dial.Painter = (canvas, rect) =>
        {
            using var linePaint = new SkiaSharp.SKPaint
            {
                IsAntialias = true, Style = SkiaSharp.SKPaintStyle.Stroke, StrokeWidth = 3, Color = Theme.DarkestNavy
            };
            var ringBounds = rect.Inset(2, 2);
            canvas.DrawArc(ringBounds, 135, 270, false, linePaint);
            linePaint.Color = dial.Color;
            canvas.DrawArc(ringBounds, 135, 270 * mDialFillShare, false, linePaint);
        };
        content.Add(out engineModeIcon).Centre(20, 20, 0, -41);
        content.Text(out modeName, "", TextStyles.NameSmall, alignment: Align.Centre).AlongTop(18, 46, 4, 4)
            .ShrinkToFit(11);
        content.Cost("speed", out fuelBurnRateEnum).AlongTop(18, 66, 2, 2);
        content.Cost("fuel", out fuelBurnRate).AlongTop(18, 85, 2, 2);
        content.Box(car => car.Add(out reliabilityWidget).Centre(58, 22)).AlongBottom(22, 4);
    }, ButtonKind.Normal).Fill();

    protected override void OnCreate() => button.Clicked.Add(OnButtonClicked);

    public void OnButtonClicked() => mOnclickedAction?.Invoke(mMode);

    public void Setup(ICarView car, EngineMode mode, int entryIndex, Action<EngineMode> onClicked)
    {
        mMode = mode;
        mOnclickedAction = onClicked;
        modeName.SetLocalisedText(SimLocalisation.GetEningeModeID(mode));
        if (entryIndex < DialFillShares.Length) mDialFillShare = DialFillShares[entryIndex];
        dial.Color = fuelBurnRate.Color = UIColors.instance.GetEngineModeColor(mode);
        dial.Repaint();
        engineModeIcon.SetupIconSmallHUD(mode);
        fuelBurnRate.Node.Parent!.GetFirstBelow<Icon>()!.Name =
            RaceHudUtility.Race is { HasElectricCars: true } ? "battery" : "fuel";
        var level = DesignData.instance.carPerformance.fuel.engineModes.GetEngineModeData(mode)?.rateLevelEnum ?? 2;
        fuelBurnRateEnum.SetLocalisedText(SimLocalisation.GetEningeModePowerID(mode), Texts.ModePower);
        if (RaceHudUtility.ShowsValuesAsWords)
            fuelBurnRate.SetLocalisedText(SimLocalisation.GetHighOrLowTextKey(level), Texts.Fuel);
        else
            fuelBurnRate.Text =
                $"{RaceHudUtility.Signed(1 - car.DriverOrderReceiver!.GetFuelPerLap(mode))} {Localisation.Localise(Texts.PerLap)}";
    }

    public void SetReliabilityData(ICarView car) => reliabilityWidget.SetData(car.CarCondition, mMode, car);
}

internal static class StrategyOptionExtensions
{
    /// <summary>Adds a light frame, which is shown round the current mode.</summary>
    internal static void Active(this UIBuilder content, out Node container)
    {
        content.Put<Graphic>("Active", out var frame).Fill().GetNode(out container);
        frame.CatchesTouches = false;
        frame.Painter = static (canvas, rect) => canvas.Outline(rect, Theme.Bone, 2, Theme.CornerRadius);
    }

    /// <summary>Adds an icon and a value beside it, such as the fuel that an engine mode takes.</summary>
    internal static PlacedElement Cost(this UIBuilder content, string iconName, out Label value) => content.Row(
        valueRow =>
        {
            valueRow.Icon(iconName, 14, TextColour.Faint);
            valueRow.Text(out _, "", TextStyles.Small).MinSize(20).ShrinkToFit(10)
                .With<FontSizeFitter>(static text => text.ShouldKeepLabelWidth = true);
        }, 4, Align.Centre).GetLabel(out value);
}
