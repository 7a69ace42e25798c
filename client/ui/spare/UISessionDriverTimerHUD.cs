/// <summary>
/// Shows how much time a car has lost: to the leader in qualifying, and to its own fastest lap
/// in a race. Also shows its gap to the car in the place that the sponsor asks for.
/// </summary>
public class UISessionDriverTimerHUD : UIElement
{
    public Label leaderDeltaPositionLabel,
        leaderDeltaTimeLabel,
        objectiveDeltaPositionLabel,
        objectiveDeltaTimeLabel,
        paceTimeLabel;
    public Node leaderDelta, objectiveDelta, pace;
    /// <summary>
    /// Null until Setup is called; until then OnFrame does nothing.
    /// </summary>
    private ICarView? mCar;

    protected override void Layout(UIBuilder ui) => ui.Column(rows =>
    {
        Delta(rows, out leaderDeltaPositionLabel, out leaderDeltaTimeLabel).GetNode(out leaderDelta);
        Delta(rows, out objectiveDeltaPositionLabel, out objectiveDeltaTimeLabel).GetNode(out objectiveDelta);
        Delta(rows, out var lapTimesCaption, out paceTimeLabel).GetNode(out pace);
        lapTimesCaption.SetLocalisedText(Texts.LapTimes);
    }, 4).Fill();

    private static PlacedElement Delta(UIBuilder rows, out Label position, out Label time)
    {
        // C# doesn't let a lambda assign out parameters, so the labels go through locals. This
        // needs Row to run its lambda before it returns.
        Label left = null!, right = null!;
        var row = rows.Row(rowContent =>
        {
            rowContent.Text(out left, "", TextStyles.Small, TextColour.Soft).Grow();
            rowContent.Text(out right, "", TextStyles.SlantedNameSmall);
        }).Pad(8, 0, 8, 0).Height(26).On(Surface.Row);
        position = left;
        time = right;
        return row;
    }

    /// <summary>
    /// Needs a running race. Which rows are visible is decided here from the leader's lap and holds
    /// until the next call; OnFrame only changes the times.
    /// </summary>
    public void Setup(ICarView car)
    {
        mCar = car;
        var race = RaceHudUtility.Race!;
        leaderDelta.SetActive(race.LeaderLap == 0);
        pace.SetActive(race.LeaderLap > 0);
        objectiveDelta.SetActive(race.SponsorTargetPlace > 0);
        GameUtility.OrdinalStringSetRichText(1, leaderDeltaPositionLabel);
        // A target place of 0 means that there is none. Its row is hidden then, and Max still
        // gives the label a valid place.
        GameUtility.OrdinalStringSetRichText(Math.Max(1, race.SponsorTargetPlace), objectiveDeltaPositionLabel);
    }

    protected override void OnFrame()
    {
        if (mCar is not { } car || RaceHudUtility.Race is not { } race) return;
        if (car.GapToLeader is { } gap) Show(gap, leaderDeltaTimeLabel);
        // Places count from 1, the standings from 0. If either gap is null, the difference is null
        // too and the label keeps its text. A car 12.5 behind the leader, with the target car 10
        // behind, shows 2.5; a negative result means that it is ahead of the target.
        if (race.SponsorTargetPlace > 0 && car.GapToLeader - race.Standings[race.SponsorTargetPlace - 1].GapToLeader is
            { } gapToTarget)
            Show(gapToTarget, objectiveDeltaTimeLabel);
        // No lap time is shown before the first lap is complete. If the last lap was the fastest,
        // the difference is 0.
        if (car.LastLapTime > 0) Show(car.LastLapTime - car.FastestLapTime, paceTimeLabel);
    }

    private static void Show(float seconds, Label label)
    {
        UIDriverInformationHelper.SetLabelTime(seconds, label);
        // Exactly 0 counts as good.
        label.Color = seconds > 0 ? Theme.Bad : Theme.Good;
    }
}

/// <summary>
/// A button for online races. Before the start, it opens the qualifying page; during the race, the race display.
/// </summary>
public class UIDataCenterButton : UIElement
{
    public UIScreenType goToScreenQualifying = UIScreenType.QualifyingScreen, goToScreenRace = UIScreenType.SessionHUD;
    private Button mButton = null!;

    protected override void Layout(UIBuilder ui) => ui.IconButton(out mButton, "info").Fill();

    protected override void OnCreate() => mButton.Clicked.Add(OnButton);

    private void OnButton()
    {
        // Game.instance is read only while a game is active. Otherwise the state is null, matches
        // neither case, and the click does nothing.
        var state = Game.IsActive() ? Game.instance.stateManager.currentState?.type : null;
        if (state == EGameState.MultiplayerSetupState)
            UIManager.instance.ChangeScreen(goToScreenQualifying);
        else if (state == EGameState.MultiplayerRaceState) UIManager.instance.ChangeScreen(goToScreenRace);
    }
}
