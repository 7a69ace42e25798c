/// <summary>
/// One of the three boxes (low, medium, high) that show how
/// demanding a circuit is. Only the box that applies is bright.
/// </summary>
public sealed class LevelHighlight
{
    private const float InactiveAlpha = .2f;

    public CanvasGroup textCanvas = null!;
    public Node onBackground = null!, offBackground = null!;

    public void SetEnabled(bool on)
    {
        textCanvas.Alpha = on ? 1 : InactiveAlpha;
        onBackground.SetActive(on);
        offBackground.SetActive(!on);
    }

    /// <summary>
    /// 0 for low, 1 for medium and 2 for high, from a level of 0 to 4. Any other level counts as medium.
    /// </summary>
    public static int GetEnabledIndex(int level) => level switch { 0 or 1 => 0, 3 or 4 => 2, _ => 1 };
}

/// <summary>
/// Shows how much full throttle a circuit needs, how many corners it has, and how demanding they are.
/// </summary>
public class UICircuitDetailsWidget : UIElement
{
    public LevelHighlight[] throttleLevelLowMedHigh, cornersLevelLowMedHigh;
    public Label cornerCount;
    public UICircuitImage circuitImage;

    protected override void Layout(UIBuilder ui)
    {
        ui.Add(out circuitImage).Fill(0, 0, 0, 118);
        ui.Column(levels =>
        {
            levels.ValueRow(out cornerCount, Texts.Corners);
            cornersLevelLowMedHigh = LayoutLowMediumHighBoxes(levels);
            levels.TextLine(Texts.FullThrottle);
            throttleLevelLowMedHigh = LayoutLowMediumHighBoxes(levels);
        }, 4).AlongBottom(110);
    }

    private static LevelHighlight[] LayoutLowMediumHighBoxes(UIBuilder column)
    {
        string[] levelNames = [Texts.Low, Texts.Medium, Texts.High];
        var highlights = new LevelHighlight[levelNames.Length];
        column.Row(row =>
        {
            for (var i = 0; i < highlights.Length; i++)
            {
                var level = highlights[i] = new();
                row.Box(box =>
                {
                    box.Box().Fill().On(Surface.Row).GetNode(out level.onBackground);
                    box.Box().Fill().On(Surface.SunkenArea).GetNode(out level.offBackground);
                    box.Box(text => text.Text(out _, levelNames[i], TextStyles.NameSmall, alignment: Align.Centre)
                            .Fill()).Fill()
                        .With<CanvasGroup>(out level.textCanvas);
                }).Grow();
            }
        }, 4, hasFullHeightChildren: true).Height(24);
        return highlights;
    }

    /// <param name="throttle">How much full throttle the circuit needs, from 0 to 4.</param>
    /// <param name="corners">How demanding its corners are, from 0 to 4.</param>
    public void SetupForCircuit(Circuit circuit, int throttle = 2, int corners = 2)
    {
        circuitImage?.SetCircuitIcon(circuit);
        cornerCount.Text = $"{circuit.NumCorners}";
        for (var i = 0; i < 3; i++)
        {
            throttleLevelLowMedHigh[i].SetEnabled(i == GetEnabledIndex(throttle));
            cornersLevelLowMedHigh[i].SetEnabled(i == GetEnabledIndex(corners));
        }
    }

    public static int GetEnabledIndex(int level) => LevelHighlight.GetEnabledIndex(level);
}

/// <summary>A short summary of the circuit: its name, flag and layout.</summary>
public class UITrackSummaryWidget : UIElement
{
    public Flag trackFlag;
    public Label gpName;
    public UITrackLayout circuitImage;

    protected override void Layout(UIBuilder ui)
    {
        ui.Flag(out trackFlag, 30).At(0, 0, 30, 21);
        ui.Heading(out gpName).AlongTop(26, 0, 42);
        ui.Add(out circuitImage).Fill(0, 34, 0, 0);
    }

    public void Setup()
    {
        if (Game.instance.sessionManager.mEventDetails?.circuit is { } entry
            && Game.instance.circuitManager.GetCircuitByLocationNameLayout(entry.CircuitEnum, entry.Layout) is
                { } circuit)
            SetupForCircuit(circuit);
    }

    public void SetupForCircuit(Circuit circuit)
    {
        circuitImage.SetCircuitIcon(circuit);
        trackFlag.SetNationality(circuit.Country);
        gpName.SetLocalisedText(circuit.Name);
    }

    public static int GetEnabledIndex(int level) => LevelHighlight.GetEnabledIndex(level);
}

/// <summary>One of the player's cars before the start: its driver, place on the grid, tyres and fuel.</summary>
public class UIPreRaceDriverDetails : UIElement
{
    public HeadPortrait driverPortrait;
    public Label driverName, driverPosition, tyreCompound, lapsOfFuelLabel;
    public TyreIcon tyreWearIcon;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(600, 190);
        ui.Node.Add<UIElementBackground>();
        ui.Put("Head", out driverPortrait).At(24, 24, 72, 72);
        ui.Heading(out driverName).At(112, 30, 320, 30).ShrinkToFit(16);
        ui.Text(out driverPosition, "", TextStyles.Clock, alignment: Align.End).Right(24, 28, 120, 40);
        ui.Put("Tyre", out tyreWearIcon).BottomLeft(24, 24, 40, 40);
        ui.Name(out tyreCompound).BottomLeft(76, 33, 200, 22);
        ui.Name(out lapsOfFuelLabel).BottomRight(24, 33, 200, 22);
        driverName.IsPlainText = true;
        lapsOfFuelLabel.Horizontal = Align.End;
    }

    public void Setup(int car)
    {
        var team = Game.instance.player.team;
        var session = Game.instance.sessionManager;
        var compound = TyreSet.GetTyreCompound((TyreOption)session.eventResultsManager.GetTyreOptionChoice(car));
        driverPortrait.Show(team, team.GetCar(car).driver);
        driverName.Text = team.GetCar(car).driver?.name ?? "";
        driverPosition.Text = session.eventResultsManager.GetQualifyingPosition(team, car) is > 0 and var place
            ? GameUtility.OrdinalString(place)
            : "-";
        tyreWearIcon.Compound = (int)compound;
        tyreCompound.SetLocalisedText(TyreSet.GetNameKey(compound));
        lapsOfFuelLabel.SetLocalisedText(Texts.LapCount, session.lapCount);
    }
}

/// <summary>
/// A page to prepare the cars for the race in two steps. Nothing
/// opens it, because the player prepares his cars on other pages.
/// </summary>
public class PreRaceSessionScreen : UIScreen
{
    public enum SetupStep { CarSetup, MechanicBonus }

    public UIPreRaceDriverDetails[] driversDetails;
    public UIPreRaceSessionScreenStagedScroll scroll;

    protected override void Layout(UIBuilder ui) => ui.LayoutTwoCarsPage(page =>
    {
        screenName = Texts.BeforeTheRace;
        page.Ui.ScrollableRow(out var view, steps =>
        {
            steps.Column(carsColumn => driversDetails = carsColumn.AddMany<UIPreRaceDriverDetails>(2), 16,
                name: nameof(SetupStep.CarSetup)).Size(600, 400);
            steps.Box(name: nameof(SetupStep.MechanicBonus)).Size(600, 400);
        }).Fill(24, 88, 24, 96);
        scroll = view.Node.Add<UIPreRaceSessionScreenStagedScroll>();
        scroll.scrollRect = view;
        scroll.objects = [.. view.Content.Children];
    });

    public override void OnEnter()
    {
        base.OnEnter();
        scroll.Reset();
        for (var car = 0; car < driversDetails.Length; car++) driversDetails[car].Setup(car);
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        CurrentNavigationBars?.HideProgressError();
    }

    public override void OnExit()
    {
        CurrentNavigationBars?.HideProgressError();
        base.OnExit();
    }

    public static bool IsFinished() => true;
}

public class UIPreRaceSessionScreenStagedScroll : UIStagedScrollHorizontal
{
    public Node[] objects = [];

    public void SetTarget(PreRaceSessionScreen.SetupStep step) => SetTarget(objects[(int)step]);
}
