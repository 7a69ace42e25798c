/// <summary>
/// A page to plan one car's pit stop step by step. The game never opens it, because
/// the panel with the car's controls offers the same choices during the race.
/// </summary>
public class DriverStrategyScreen_KRD3 : UIScreenGatedFlow
{
    /// <summary>
    /// The values from DriverSwap to Fuel are indexes into pitStagesComplete and
    /// mPitPlanningStepNodes, and Count gives both arrays their length, so it has to stay last.
    /// None is -1 and must not be used as an index.
    /// </summary>
    public enum PitStep { None = -1, DriverSwap, Tyres, Condition, Fuel, Count }

    /// <summary>
    /// Static, so that SetVehicle can choose the car before the page is entered. OnExit clears it,
    /// so a choice lasts for one visit.
    /// </summary>
    private static ICarView? mVehicle;

    public UIDriverCurrentSessionDetails driverDetailsWidget;
    public UITyreSelectionWidget tyreSelectionWidget;
    public UICarConditionWidget carConditionWidget;
    public UIFuelWidget fuelWidget;
    public UIStagedScroll stagedScroll;
    public Label pitStopTime;
    public Button continueButton, cancelButton;
    /// <summary>
    /// True means that GoToNextPitState need not stop at the step: it was shown, its option was
    /// changed, or it doesn't apply.
    /// </summary>
    private readonly bool[] pitStagesComplete = new bool[(int)PitStep.Count];
    /// <summary>
    /// The entry for DriverSwap stays null because Layout builds no widget for it. OnEnter marks
    /// that step complete, which keeps it from becoming a scroll target.
    /// </summary>
    private readonly Node[] mPitPlanningStepNodes = new Node[(int)PitStep.Count];
    private Label mContinueLabel = null!;
    private bool mPitReady;

    public static void SetVehicle(ICarView vehicle) => mVehicle = vehicle;

    protected override void Layout(UIBuilder ui)
    {
        navBarSettings = new() { showTopBar = false, showBottomBar = false, showMenu = false };
        ui.Box(pageBox =>
        {
            pageBox.Add(out driverDetailsWidget).AlongTop(72);
            pageBox.ScrollableColumn(out var scroll, steps =>
            {
                steps.Add(out tyreSelectionWidget).Height(144).GetNode(out mPitPlanningStepNodes[(int)PitStep.Tyres]);
                steps.Add(out carConditionWidget).Height(48).GetNode(out mPitPlanningStepNodes[(int)PitStep.Condition]);
                steps.Add(out fuelWidget).Height(48).GetNode(out mPitPlanningStepNodes[(int)PitStep.Fuel]);
                steps.Space(260);
            }, 24).Fill(0, 96, 0, 84);
            stagedScroll = scroll.Node.Add<UIStagedScroll>();
            pageBox.Text(out pitStopTime, "", TextStyles.SlantedNameLarge).BottomLeft(16, 12, 240, 44);
            pageBox.Row(row =>
            {
                row.Button(out cancelButton, Texts.Cancel).Size(200, 56);
                row.MainButton(out continueButton, Texts.Confirm).Size(240, 56).GetLabel(out mContinueLabel);
            }, 12).BottomRight(0, 8, 452, 56);
        }).Centre(900, 640);
    }

    public override void OnStart()
    {
        base.OnStart();
        continueButton.Clicked.Add(() => OnContinueButton());
        cancelButton.Clicked.Add(ReturnToRace);
        tyreSelectionWidget.OnChanged = () => OnPitOptionChanged(PitStep.Tyres);
        carConditionWidget.OnChanged = () => OnPitOptionChanged(PitStep.Condition);
        fuelWidget.OnChanged = () => OnPitOptionChanged(PitStep.Fuel);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        if (RaceHudUtility.Race is not { } race) return;
        // Falls back to the player's first car if SetVehicle wasn't called, and stores it, because
        // the label and the continue button read the field later.
        var car = mVehicle ??= race.GetPlayersCars().First();
        driverDetailsWidget.Setup(car, race.IsQualifying);
        tyreSelectionWidget.Setup(car);
        carConditionWidget.Setup(car);
        fuelWidget.Setup(car);
        // Everything starts as complete, then only the steps to visit are reopened. With
        // refuelling the array is true, false, true, false: the call below scrolls to Tyres, the
        // first press of continue to Fuel, and the second gives the order. Without refuelling
        // Tyres is the only stop, so the first press gives the order.
        Array.Fill(pitStagesComplete, true);
        pitStagesComplete[(int)PitStep.Tyres] = false;
        pitStagesComplete[(int)PitStep.Fuel] = !race.Rules.IsRuleActive(RuleType.Refuelling);
        mPitReady = false;
        stagedScroll.Reset();
        GoToNextPitState();
    }

    /// <summary>
    /// Counts a changed option as seen, so the continue button won't scroll to that step
    /// afterwards. The displayed pit time is read again too.
    /// </summary>
    public void OnPitOptionChanged(PitStep step)
    {
        pitStagesComplete[(int)step] = true;
        UpdateContinueLabel();
    }

    /// <summary>
    /// Scrolls to the next step of planning the pit stop, such as tyres or fuel, that the player hasn't seen yet.
    /// </summary>
    /// <returns>False if he has already seen all steps.</returns>
    public bool GoToNextPitState()
    {
        var next = Array.IndexOf(pitStagesComplete, false);
        if (next >= 0)
        {
            stagedScroll.SetTarget(mPitPlanningStepNodes[next]);
            pitStagesComplete[next] = true;
        }
        // Checked after the step above was marked, so it is already true while the last step is on
        // display, and the label can then offer the pit stop.
        mPitReady = Array.IndexOf(pitStagesComplete, false) < 0;
        UpdateContinueLabel();
        return next >= 0;
    }

    private void UpdateContinueLabel()
    {
        mContinueLabel.SetLocalisedText(mVehicle is { IsGoingToPit: true } ? Texts.Cancel
            : mPitReady ? Texts.Pit
            : Texts.Confirm);
        pitStopTime.Text = GameUtility.FormatSeconds(mVehicle?.DriverOrderReceiver?.PitTime ?? 0);
    }

    public override NavigationButtonEvent OnContinueButton()
    {
        // The order of the tests matters, as GoToNextPitState scrolls and marks a step. It runs
        // only if there is a car that can take orders, and a true result means this press was used
        // up by scrolling.
        if (mVehicle is not { DriverOrderReceiver: { } orders } car || GoToNextPitState())
            return NavigationButtonEvent.HandledByScreen;
        // With no steps left, the same button withdraws a stop that is already ordered or orders a
        // new one. Fuel is passed as null when the player left it unchanged.
        if (car.IsGoingToPit)
            orders.CancelPit();
        else
            orders.Pit(tyreSelectionWidget.chosenCompound, carConditionWidget.repairToggle.On,
                fuelWidget.HasFuelChange ? fuelWidget.TargetFuelLaps : null);
        ReturnToRace();
        return NavigationButtonEvent.HandledByScreen;
    }

    private static void ReturnToRace()
    {
        if (!RaceHudUtility.IsSampleRace) UIManager.instance.ChangeScreen(UIScreenType.SessionHUD);
    }

    public override void OnExit()
    {
        base.OnExit();
        mVehicle = null;
    }
}
