/// <summary>
/// The progress of a pit stop: tyres, fuel and repair, one after the other, and the time that the stop takes.
/// </summary>
public class UIPitPanelInfoWidget : UIElement
{
    /// <summary>
    /// The order of the steps is the order along the bar, and the arrays passed to
    /// ShowPitStopProgress must follow it. Count gives the arrays their length and also stands for
    /// "no step".
    /// </summary>
    public enum UIPitStep { Tyres, Fuel, Repairing, Count }

    /// <summary>How many seconds the panel stays open after a stop, so that the time of the stop can be read.</summary>
    private const float SecondsOpenAfterPitStop = 2.5f;

    public ValueBar progressBar;
    public Label pitTimeText;
    public Icon completeObject;

    /// <summary>The picture of the car, which stands on the panel's upper edge.</summary>
    public PitCarImage carImage;

    /// <summary>The icons of the new tyres, shown at the car's wheels while they are fitted.</summary>
    public UITyreWearIcon[] tyreIcons = [];

    /// <summary>A label for each step of the pit stop, indexed by <see cref="UIPitStep"/>.</summary>
    public UIPitPanelStateLabel[] states = [];
    /// <summary>
    /// One divider for each step, placed where that step begins on the bar.
    /// </summary>
    public Image[] progressDivideSliders = [];

    /// <summary>
    /// Whether each step takes any time in the current stop. A step of zero seconds is skipped and
    /// its label hidden.
    /// </summary>
    private readonly bool[] mStepsActive = new bool[(int)UIPitStep.Count];
    /// <summary>
    /// Where each step begins on the bar, from 0 to 1. A skipped step has the same start as the
    /// step after it, so read this only together with mStepsActive.
    /// </summary>
    private readonly float[] mNormalizedStartPoints = new float[(int)UIPitStep.Count];
    private UIDriverPanelManager mPanelManager = null!;
    private ICarView? mVehicle;
    /// <summary>
    /// The timer and the duration are in seconds, while condition and fuel are shares from 0 to 1.
    /// mSecondsUntilClose is set when a stop begins but only runs down once isPitting is false.
    /// </summary>
    private float mCurrentPitTimer,
        mCurrentPitDuration = 10,
        mStartingCondition,
        mEndCondition = 1,
        mStartingFuel,
        mEndFuel = 1,
        mSecondsUntilClose;
    private UIPitStep mCurrentPitStep = UIPitStep.Count;
    /// <summary>
    /// mWasBeingServiced keeps the car's state from the previous OnUpdate, so that a stop is
    /// started once and not on every update.
    /// </summary>
    private bool isPitting, mWasBeingServiced;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 88;
        ui.Panel().focusCamera = false;
        ui.Add(out carImage).Right(10, -42, 170, 56);
        // Each icon is built inside a wheel's node, so it keeps its place on the car picture. The
        // icons stay hidden until ShowTyres shows them.
        tyreIcons = new UITyreWearIcon[carImage.wheels.Length];
        for (var i = 0; i < tyreIcons.Length; i++)
            new UIBuilder(carImage.wheels[i]).Add(out tyreIcons[i]).Fill().Hidden();
        ui.Row(row =>
        {
            states = row.AddMany<UIPitPanelStateLabel>((int)UIPitStep.Count);
            // The label picks its icon and name by its step, so this must be set before the first
            // SetState.
            for (var i = 0; i < states.Length; i++) states[i].step = (UIPitStep)i;
        }, 12).Fill(14, 12, 150, 30);
        ui.Icon(out completeObject, "check", 24, TextColour.Good).Right(118, 22, 24, 24);
        ui.Countdown(out pitTimeText).Right(16, 12, 96, 44);
        pitTimeText.Horizontal = Align.End;
        ui.Bar(out progressBar, 8).AlongBottom(8, 14, 14, 14);
        ui.Box(dividers =>
        {
            progressDivideSliders = dividers.AddMany<Image>((int)UIPitStep.Count);
            foreach (var divider in progressDivideSliders)
            {
                divider.Color = Theme.DarkNavy;
                divider.CatchesTouches = false;
            }
        }).AlongBottom(8, 14, 14, 14);
    }

    /// <summary>
    /// Must run before OnUpdate can do anything. Because mWasBeingServiced is cleared, a car that
    /// is already being serviced starts its progress at the next OnUpdate.
    /// </summary>
    public void Setup(ICarView car, UIDriverPanelManager panels)
    {
        mVehicle = car;
        mPanelManager = panels;
        isPitting = false;
        mWasBeingServiced = false;
    }

    protected override void OnActivate() => carImage.Setup((mVehicle?.TeamCarIndex ?? 0) + 1);

    /// <summary>
    /// Watches the car for the start of a stop, and closes the panel some time after the end. The
    /// end itself comes from the panel's own timer in OnFrame, not from the car.
    /// </summary>
    public void OnUpdate()
    {
        if (mVehicle is not { } car) return;
        if (car.IsBeingServiced && !mWasBeingServiced) QueuePitstop();
        mWasBeingServiced = car.IsBeingServiced;
        if (!isPitting && Node.IsSelfActive && (mSecondsUntilClose -= RaceHudUtility.UnpausedDeltaTime) < 0) Close();
    }

    /// <summary>
    /// Takes the car's condition and fuel at the start of the stop, since the labels count up from
    /// these values. If no new tyres are ordered, the icons show the ones already on the car.
    /// </summary>
    public void QueuePitstop()
    {
        if (mVehicle is not { DriverOrderReceiver: { } orders } car) return;
        var steps = orders.PitStepSeconds;
        (mStartingCondition, mEndCondition) = (car.CarCondition, orders.ConditionAfterRepair);
        mStartingFuel = car.FuelLevel;
        mEndFuel = 1;
        ShowPitStopProgress([steps.Tyres, steps.Fuel, steps.Repair], orders.PitTime,
            (int)(orders.OrderedTyres ?? car.Tyres));
    }

    /// <summary>
    /// Shows the scripted pit stop of the tutorial. The crew always changes the tyres, and can also repair the car.
    /// </summary>
    public void QueueTutorialPitstop(float tyreChangeSeconds, int compound, bool isRepairing, float repairSeconds,
        float carConditionBefore, float carConditionAfter)
    {
        // The starting fuel needn't be set here, because the fuel step gets zero seconds and is
        // therefore skipped.
        mStartingCondition = carConditionBefore;
        mEndCondition = carConditionAfter;
        ShowPitStopProgress([tyreChangeSeconds, 0, isRepairing ? repairSeconds : 0],
            tyreChangeSeconds + (isRepairing ? repairSeconds : 0), compound);
    }

    /// <summary>
    /// Resets the whole panel for a new stop, then opens it. For step times of 3, 0 and 5 seconds,
    /// the starts become 0, .375 and .375, and the fuel step is inactive.
    /// </summary>
    private void ShowPitStopProgress(float[] stepSeconds, float total, int compound)
    {
        isPitting = true;
        mCurrentPitTimer = 0;
        // With no current step, the next OnFrame sees a change of step and marks the first one as
        // in progress.
        mCurrentPitStep = UIPitStep.Count;
        mSecondsUntilClose = SecondsOpenAfterPitStop;
        // Divide the progress bar among the steps in proportion to their times. Don't use the times
        // themselves, because the whole stop takes a little more or less time than its steps together.
        var totalStepSeconds = stepSeconds.Sum();
        // The lower limit keeps OnFrame from dividing by zero when a stop takes no time.
        mCurrentPitDuration = Math.Max(total, .1f);
        var progressAtStepStart = 0f;
        for (var i = 0; i < stepSeconds.Length; i++)
        {
            mStepsActive[i] = stepSeconds[i] > 0;
            mNormalizedStartPoints[i] = progressAtStepStart;
            states[i].SetActive(mStepsActive[i]);
            states[i].SetState(UIPitPanelStateLabel.State.Ready);
            // The first active step begins at 0, where a divider would only cover the bar's left
            // end.
            progressDivideSliders[i].SetActive(mStepsActive[i] && progressAtStepStart > 0);
            new PlacedElement(progressDivideSliders[i].Node).Anchor(progressAtStepStart, 0, progressAtStepStart, 1,
                paddingLeft: -1, paddingRight: -1);
            // Dividing only for active steps also avoids a division by zero, because the sum is
            // above zero as soon as one step takes time.
            if (mStepsActive[i]) progressAtStepStart += stepSeconds[i] / totalStepSeconds;
        }
        states[(int)UIPitStep.Tyres].tyreIcon.SetTyre(UITyreWearIcon.Mode.IconAndColor, compound, 1);
        foreach (var icon in tyreIcons) icon.SetTyre(UITyreWearIcon.Mode.IconOnly, compound, 1);
        ShowTyres(false);
        completeObject.SetActive(false);
        progressBar.Value = 0;
        ShowPitTime();
        // Everything is reset before the panel is shown, so nothing of the previous stop appears
        // on it. Without a car, the progress is prepared but no panel is opened.
        if (mVehicle != null)
            mPanelManager.ShowPanel(UIDriverPanelManager.PanelType.PitProgress, mVehicle.TeamCarIndex);
    }

    private void ShowTyres(bool areBeingFitted)
    {
        // Without a car picture, the tyres would hang in the air, so they stay hidden.
        var areTyresVisible = areBeingFitted && carImage.picture.Sprite != null;
        foreach (var icon in tyreIcons) icon.SetActive(areTyresVisible);
    }

    private void ShowPitTime() => pitTimeText.Text = RaceHudUtility.Seconds(mCurrentPitTimer, "0.000");

    protected override void OnFrame()
    {
        if (!isPitting) return;
        // Capping the timer makes the last time shown equal to the duration, however long the last
        // frame was, and lets progress reach exactly 1.
        mCurrentPitTimer = Math.Min(mCurrentPitTimer + RaceHudUtility.DeltaTime, mCurrentPitDuration);
        ShowPitTime();
        var progress = mCurrentPitTimer / mCurrentPitDuration;
        progressBar.Value = progress;
        if (progress >= 1)
        {
            FinishPitStop();
            return;
        }
        var step = GetCurrentState(progress);
        if (step != mCurrentPitStep)
        {
            // Only the step that was current is completed here. If a long frame jumps over a whole
            // step, FinishPitStop completes it.
            CompleteStep(mCurrentPitStep);
            mCurrentPitStep = step;
            ShowTyres(step == UIPitStep.Tyres);
            if (step != UIPitStep.Count) states[(int)step].SetState(UIPitPanelStateLabel.State.InProgress);
        }
        if (step == UIPitStep.Count) return;
        // Converts progress on the whole bar into progress within the step. If the repair runs
        // from .375 to 1, a progress of .6875 is half of it, so a condition going from .4 to 1
        // shows as .7.
        var from = mNormalizedStartPoints[(int)step];
        var to = GetUIPitStepEndNormalized(step);
        var value = InterpolateConditionOrFuel(step, Math.Clamp((progress - from) / Math.Max(to - from, .001f), 0, 1));
        states[(int)step].UpdateState(value);
        if (step == UIPitStep.Tyres)
            foreach (var icon in tyreIcons)
                icon.UpdateCondition(value);
    }

    private float InterpolateConditionOrFuel(UIPitStep step, float share) => step switch
    {
        UIPitStep.Repairing => float.Lerp(mStartingCondition, mEndCondition, share),
        UIPitStep.Fuel => float.Lerp(mStartingFuel, mEndFuel, share),
        _ => share,
    };

    /// <summary>
    /// Searches from the last step backwards, so the latest active step that has begun wins. With
    /// starts of 0, .375 and .375 and no fuel step, a progress of .5 gives Repairing. Count is
    /// returned only if no step is active, because the first active one starts at 0.
    /// </summary>
    private UIPitStep GetCurrentState(float progress)
    {
        for (var i = mStepsActive.Length - 1; i >= 0; i--)
            if (mStepsActive[i] && mNormalizedStartPoints[i] <= progress)
                return (UIPitStep)i;
        return UIPitStep.Count;
    }

    /// <summary>
    /// A step ends where the next active one begins, passing over skipped steps. The last one ends
    /// at 1, whatever rounding errors the added shares contain.
    /// </summary>
    private float GetUIPitStepEndNormalized(UIPitStep step)
    {
        for (var i = (int)step + 1; i < mStepsActive.Length; i++)
            if (mStepsActive[i])
                return mNormalizedStartPoints[i];
        return 1;
    }

    /// <summary>
    /// Writes the final value first, because the last frame of a step rarely falls exactly on its
    /// end.
    /// </summary>
    private void CompleteStep(UIPitStep step)
    {
        if (step == UIPitStep.Count) return;
        states[(int)step].UpdateState(InterpolateConditionOrFuel(step, 1));
        states[(int)step].SetState(UIPitPanelStateLabel.State.Complete);
    }

    /// <summary>
    /// Completes all active steps, including those done before, which only get the same values
    /// again. The panel stays open, and with isPitting off, OnUpdate begins to count down to
    /// closing it.
    /// </summary>
    private void FinishPitStop()
    {
        isPitting = false;
        ShowTyres(false);
        for (var i = 0; i < mStepsActive.Length; i++)
            if (mStepsActive[i])
                CompleteStep((UIPitStep)i);
        completeObject.SetActive(true);
    }

    /// <summary>
    /// Also works in the middle of a stop. The same stop doesn't open the panel again, because
    /// mWasBeingServiced stays set until the car's service is over.
    /// </summary>
    public void Close()
    {
        isPitting = false;
        if (mVehicle != null) mPanelManager.ClosePitProgress(mVehicle.TeamCarIndex);
    }
}

/// <summary>One step of a pit stop, which is waiting, under way or done.</summary>
public class UIPitPanelStateLabel : UIElement
{
    public enum State { Ready, InProgress, Complete }

    /// <summary>
    /// Count until the panel's Layout assigns the real step.
    /// </summary>
    public UIPitPanelInfoWidget.UIPitStep step = UIPitPanelInfoWidget.UIPitStep.Count;
    public UITyreWearIcon tyreIcon;
    public Icon icon;
    public Label name, percentageText;
    /// <summary>
    /// The strip under the label, shown only while the step is under way.
    /// </summary>
    public Node activateObject;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(96, 40);
        ui.Add(out tyreIcon).At(0, 2, 36, 36);
        ui.Icon(out icon, "spanner", 24).At(4, 8, 24, 24);
        ui.Text(out name, "", TextStyles.NameSmall).At(42, 2, 60, 18).ShrinkToFit(10);
        ui.Small(out percentageText).At(42, 20, 54, 18);
        ui.Put<Image>("Done", out var done).AlongBottom(2, -4).GetNode(out activateObject);
        done.Color = Theme.Bone;
        done.CatchesTouches = false;
    }

    /// <summary>
    /// Sets the icon and name anew from the step each time, so one label class serves all steps.
    /// Waiting steps are dimmed; finished ones keep full opacity and their last percentage.
    /// </summary>
    public void SetState(State state)
    {
        var tyres = step == UIPitPanelInfoWidget.UIPitStep.Tyres;
        tyreIcon.SetActive(tyres);
        icon.SetActive(!tyres);
        icon.Name = step == UIPitPanelInfoWidget.UIPitStep.Fuel ? "fuel" : "spanner";
        name.SetLocalisedText(step switch
        {
            UIPitPanelInfoWidget.UIPitStep.Tyres => Texts.Tyres,
            UIPitPanelInfoWidget.UIPitStep.Fuel => Texts.Fuel,
            _ => Texts.Repair,
        });
        activateObject.SetActive(state == State.InProgress);
        Node.Rect.Opacity = state == State.Ready ? .5f : 1;
        // Removes the percentage left over from the previous stop.
        if (state == State.Ready) percentageText.Text = "";
    }

    /// <param name="value">
    /// Progress of the tyre change, level of the tank, or condition of the car, from 0 to 1.
    /// </param>
    public void UpdateState(float value)
    {
        percentageText.Text = $"{RaceHudUtility.ToWholePercent(value)}%";
        if (step == UIPitPanelInfoWidget.UIPitStep.Tyres) tyreIcon.UpdateCondition(value);
    }
}
