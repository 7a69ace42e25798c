/// <summary>
/// Lets the player choose whether the car is repaired at the pit stop, and shows the condition that it would have then.
/// </summary>
public class UICarConditionWidget : UIPitOption
{
    /// <summary>
    /// As a share of full condition. The warning shows below this limit, so .19 shows it and .2
    /// doesn't.
    /// </summary>
    private const float ConditionWarningLimit = .2f;

    public Toggle repairToggle;
    public Label repairToggleLabel, conditionLabel;
    public Node repairContainer, maxConditionContainer, warningContainer;
    private ICarView? mVehicle;
    /// <summary>
    /// The condition last shown, in whole percent, or -1 before the first Setup.
    /// </summary>
    private int mCondition = -1;

    protected override void Layout(UIBuilder ui) => ui.SelectableItem(out repairToggle,
        SelectableItemGraphic.ControlKind.Option, optionBox =>
        {
            optionBox.Icon("spanner", 20).At(12, 12, 20, 20);
            optionBox.Text(out repairToggleLabel, "", TextStyles.NameSmall).Fill(36, 0, 60).ShrinkToFit(11)
                .GetNode(out repairContainer);
            // Lies in the same place as the repair label. UpdateCarConditionLabel shows one of the
            // two, depending on whether a repair would gain anything.
            optionBox.Text(out _, Texts.AllMended, TextStyles.NameSmall, TextColour.Faint).Fill(36, 0, 60)
                .ShrinkToFit(11).GetNode(out maxConditionContainer);
            optionBox.Value(out conditionLabel).Right(10, 11, 44, 22);
            optionBox.Icon("warning", 14, TextColour.Bad).At(4, 4, 14, 14).GetNode(out warningContainer);
        }).Fill();

    protected override void OnCreate() => repairToggle.Changed.Add(OnRepairToggle);

    public void Setup(ICarView car)
    {
        mVehicle = car;
        mCondition = RaceHudUtility.ToWholePercent(car.CarCondition);
        warningContainer.SetActive(car.CarCondition < ConditionWarningLimit);
        // Drops the choice made for an earlier stop without raising Changed, so OnChanged isn't
        // called while the panel is still being set up.
        repairToggle.SetWithoutEvent(false);
        UpdateCarConditionLabel();
    }

    /// <summary>
    /// Compares whole percents, so a gain too small to be seen doesn't count as a repair. With a
    /// condition of 62 and 90 after the repair, the toggle offers +28%, and the label shows 90%
    /// while it is on and 62% while it is off.
    /// </summary>
    public void UpdateCarConditionLabel()
    {
        if (mVehicle?.DriverOrderReceiver is not { } orders) return;
        var percentAfterRepair = RaceHudUtility.ToWholePercent(orders.ConditionAfterRepair);
        var canBeRepaired = percentAfterRepair > mCondition;
        maxConditionContainer.SetActive(!canBeRepaired);
        repairContainer.SetActive(canBeRepaired);
        repairToggle.Interactable = canBeRepaired;
        repairToggleLabel.Text = $"{Localisation.Localise(Texts.Repair)} +{percentAfterRepair - mCondition}%";
        conditionLabel.Text = $"{(repairToggle.On ? percentAfterRepair : mCondition)}%";
    }

    protected override void OnFrame() => UpdateVehicleCondition();

    /// <summary>
    /// The condition can change while the panel is open. The texts are only rebuilt when the whole
    /// percentage differs.
    /// </summary>
    private void UpdateVehicleCondition()
    {
        if (mVehicle == null || RaceHudUtility.ToWholePercent(mVehicle.CarCondition) == mCondition) return;
        mCondition = RaceHudUtility.ToWholePercent(mVehicle.CarCondition);
        UpdateCarConditionLabel();
    }

    private void OnRepairToggle(bool on)
    {
        UpdateCarConditionLabel();
        OnChanged();
    }
}

/// <summary>
/// Lets the player choose for how many laps the car is refuelled, or says that refuelling isn't
/// allowed. While the player holds a button down, the number of laps goes on changing.
/// </summary>
public class UIFuelWidget : UIPitOption
{
    /// <summary>
    /// How many seconds a button must be held before the laps go on changing. A shorter press
    /// counts only as a click.
    /// </summary>
    private const float pressTriggerTimer = .5f;

    public Button addFuel, removeFuel;
    public Label totalLapsLabel;
    public Node refuellingEnabledObject, refuellingBanObject;
    private ICarView? mCar;
    private float currentTriggerTimer;
    /// <summary>
    /// The laps to add, or to take out if negative, relative to the fuel on board. The target
    /// therefore moves along as the car burns fuel.
    /// </summary>
    private int mFuelChange;

    protected override void Layout(UIBuilder ui)
    {
        ui.Row(row =>
        {
            row.IconButton(out removeFuel, "minus", 40);
            row.Icon("fuel", 16, TextColour.Soft);
            row.Text(out totalLapsLabel, "", TextStyles.NameMedium, alignment: Align.Centre).Grow();
            row.IconButton(out addFuel, "plus", 40);
        }, 6).Fill().GetNode(out refuellingEnabledObject);
        ui.Row(row =>
        {
            row.Icon("fuel", 16, TextColour.Faint);
            row.Small(Texts.NoRefuelling, TextColour.Faint).ShrinkToFit(10);
        }, 6, Align.Centre).Fill().GetNode(out refuellingBanObject);
    }

    protected override void OnCreate()
    {
        addFuel.Clicked.Add(AddFuel);
        removeFuel.Clicked.Add(RemoveFuel);
    }

    /// <summary>
    /// Rounds a started lap up, so fuel for 7.2 laps counts as 8. Without a car it is 0.
    /// </summary>
    private int CurrentFuelLaps => (int)MathF.Ceiling(mCar?.FuelLapsLeft ?? 0);

    public int TargetFuelLaps => CurrentFuelLaps + mFuelChange;
    /// <summary>
    /// When this is false, UIPitOptionsWidget orders the stop without a fuel target.
    /// </summary>
    public bool HasFuelChange => mFuelChange != 0;

    /// <summary>Suggests enough fuel to reach the finish, as far as the tank can hold it.</summary>
    public void Setup(ICarView car)
    {
        mCar = car;
        // Needs a running race and, if refuelling is allowed, a car that takes orders.
        // UIPitOptionsWidget.Show turns away cars that don't.
        var race = RaceHudUtility.Race!;
        var isRefuellingAllowed = race.Rules.IsRuleActive(RaceRules.RuleType.Refuelling);
        refuellingEnabledObject.SetActive(isRefuellingAllowed);
        refuellingBanObject.SetActive(!isRefuellingAllowed);
        // With room for 20 laps and 15 laps to go, 15 are suggested. If refuelling is banned, the
        // suggestion equals the fuel on board, which leaves no change.
        var suggestedFuelLaps = isRefuellingAllowed
            ? Math.Min(car.DriverOrderReceiver!.MaxFuelLaps, race.LapCount - car.CompletedLaps)
            : CurrentFuelLaps;
        // Never suggests taking fuel out. With 8 laps on board, a suggestion of 15 gives +7, but
        // one of 5 gives 0.
        mFuelChange = Math.Max(0, suggestedFuelLaps - CurrentFuelLaps);
        UpdateButtonsInteractability();
    }

    public void AddFuel() => ChangeFuelBy(1);
    public void RemoveFuel() => ChangeFuelBy(-1);

    private void ChangeFuelBy(int laps)
    {
        // Limits the change so that the target stays between 0 and the tank's maximum. With 8 laps
        // on board and a maximum of 20, the change can go from -8 to +12.
        mFuelChange = Math.Clamp(mFuelChange + laps, -CurrentFuelLaps,
            (mCar?.DriverOrderReceiver?.MaxFuelLaps ?? 0) - CurrentFuelLaps);
        UpdateButtonsInteractability();
        OnChanged();
    }

    private void UpdateButtonsInteractability()
    {
        totalLapsLabel.Text = TargetFuelLaps.ToString(Localisation.numberFormatter);
        // Each button is turned off at its own limit, judged by the target and not by the fuel on
        // board.
        removeFuel.Interactable = TargetFuelLaps > 0;
        addFuel.Interactable = TargetFuelLaps < (mCar?.DriverOrderReceiver?.MaxFuelLaps ?? 0);
    }

    protected override void OnFrame()
    {
        if (!addFuel.VisualState.Pressed && !removeFuel.VisualState.Pressed)
        {
            // Letting go restarts the wait, so separate short presses don't add up to a long one.
            currentTriggerTimer = 0;
            return;
        }
        currentTriggerTimer += Clock.RealDelta;
        if (currentTriggerTimer < pressTriggerTimer) return;
        // If both buttons are down, adding wins. ChangeFuelBy stops the number at its limits.
        ChangeFuelBy(addFuel.VisualState.Pressed ? 1 : -1);
    }
}
