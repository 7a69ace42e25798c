/// <summary>The banner of race control while a flag is out.</summary>
public abstract class UISessionFlagWidget : UIElement
{
    public RaceFlag flag;

    /// <summary>Whether the widget disappears after a while although the flag is still out.</summary>
    public bool turnOffAutomaticly;
    public float stayOnDuration = 5;
    protected RaceControlMessage raceControlMessage = null!;
    private float mAnimationTimer;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 56;
        ui.Add(out raceControlMessage).Fill();
    }

    public virtual void FlagChange()
    {
        if (RaceHudUtility.Race?.Flag == flag && flag != RaceFlag.Green)
            Show();
        else
            Hide();
    }

    public virtual void Show()
    {
        mAnimationTimer = 0;
        SetActive(true);
    }

    public virtual void Hide() => SetActive(false);

    protected override void OnFrame()
    {
        if (turnOffAutomaticly && (mAnimationTimer += RaceHudUtility.UnpausedDeltaTime) >= stayOnDuration) Hide();
    }

    /// <summary>Shows how much of the flag's phase is left, as a bar at the bottom.</summary>
    protected void ShowTimeLeft()
    {
        var left = 1 - (RaceHudUtility.Race?.SafetyCarPhaseProgress ?? 0);
        raceControlMessage.timeLeftBar.SetActive(true);
        raceControlMessage.timeLeftBar.Value =
            float.Lerp(raceControlMessage.timeLeftBar.Value, left * left, Clock.CappedDelta);
        raceControlMessage.timeLeftBar.Color = Theme.Yellow;
    }
}

/// <summary>Shows the banner for the current flag.</summary>
public class UISessionFlagsControlWidget : UISessionEventWidget
{
    public UISessionFlagWidget[] flagWidgets = [];
    private RaceFlag mLastFlag;

    public override void OnEnter()
    {
        mLastFlag = RaceHudUtility.Race?.Flag ?? RaceFlag.None;
        OnFlagChange();
    }

    public override void OnExit()
    {
        foreach (var widget in flagWidgets) widget.Hide();
    }

    public override void UpdateRaceControlMessage(IReadOnlyRace race)
    {
        if (race.Flag == mLastFlag) return;
        mLastFlag = race.Flag;
        OnFlagChange();
    }

    public void OnFlagChange()
    {
        foreach (var widget in flagWidgets) widget.FlagChange();
    }
}

/// <summary>
/// The banner while the safety car is out. It has no bar for the
/// time left, because nobody knows how long this phase takes.
/// </summary>
public class UISessionSafetyCarWidget : UISessionFlagWidget
{
    public UISessionSafetyCarWidget() => flag = RaceFlag.SafetyCar;

    public override void Show()
    {
        base.Show();
        raceControlMessage.Setup(Theme.Yellow, "safetycar", Texts.SafetyCar, Texts.SafetyCarInfo, isStriped: true);
    }
}

/// <summary>
/// The banner for yellow flags, the virtual safety car, and the end of a
/// safety-car phase. After a yellow flag, it also says that the track is clear.
/// </summary>
public class UISessionVSCWidget : UISessionFlagWidget
{
    private const float greenFlagSeconds = 3;

    private RaceFlag mPreviousFlag;
    private float mGreenFlagSecondsLeft;

    public override void FlagChange()
    {
        var now = RaceHudUtility.Race?.Flag ?? RaceFlag.None;
        if (now is RaceFlag.Yellow or RaceFlag.VirtualSafetyCar or RaceFlag.SafetyCarEnding
            || (now == RaceFlag.Green && mPreviousFlag == RaceFlag.Yellow))
            Show();
        else
            Hide();
        mPreviousFlag = now;
    }

    /// <summary>
    /// Hides the banner and forgets the last flag. Otherwise, the green flag at
    /// the start of the next race could be taken for the end of a yellow flag.
    /// </summary>
    public override void Hide()
    {
        base.Hide();
        mPreviousFlag = RaceFlag.None;
    }

    public override void Show()
    {
        base.Show();
        mGreenFlagSecondsLeft = 0;
        raceControlMessage.timeLeftBar.Value = 1;
        switch (RaceHudUtility.Race!.Flag)
        {
            case RaceFlag.Yellow:
                raceControlMessage.Setup(Theme.Yellow, "flag", Texts.YellowFlag, Texts.YellowFlagInfo);
                break;
            case RaceFlag.VirtualSafetyCar:
                raceControlMessage.Setup(Theme.Yellow, "safetycar", Texts.VirtualSafetyCar, Texts.VirtualSafetyCarInfo,
                    isStriped: true);
                break;
            case RaceFlag.SafetyCarEnding:
                raceControlMessage.Setup(Theme.Yellow, "safetycar", Texts.SafetyCarEnding, Texts.SafetyCarEndingInfo);
                break;
            case RaceFlag.Green:
                raceControlMessage.Setup(Theme.Good, "flag", Texts.GreenFlag, Texts.TrackClear);
                raceControlMessage.timeLeftBar.SetActive(false);
                mGreenFlagSecondsLeft = greenFlagSeconds;
                break;
        }
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        if (mGreenFlagSecondsLeft <= 0)
            ShowTimeLeft();
        else if ((mGreenFlagSecondsLeft -= RaceHudUtility.UnpausedDeltaTime) <= 0) Hide();
    }
}

/// <summary>Tells how many cars are still racing after the race has been won.</summary>
public class UISessionEndingWidget : UISessionFlagWidget
{
    private const float Refresh = 2;

    private float mUpdateTimer;

    private static string Header => RaceHudUtility.Race is { IsQualifying: true } ? Texts.Qualifying : Texts.Finish;

    public UISessionEndingWidget() => flag = RaceFlag.Chequered;

    public override void Show()
    {
        base.Show();
        mUpdateTimer = 0;
        raceControlMessage.Setup(Theme.Bone, "chequered", Header, "");
        OnFrame();
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        if ((mUpdateTimer -= Clock.CappedDelta) > 0 || RaceHudUtility.Race is not { } race) return;
        mUpdateTimer = Refresh;
        // Don't count the cars that are still racing in the scripted first race, because it ends for all cars at once.
        if (RaceHudUtility.IsScriptedRace) return;
        var racingCarCount = 0;
        foreach (var car in race.Cars)
            if (!car.HasFinished && !car.IsOutOfRace)
                racingCarCount++;
        if (racingCarCount == 0)
        {
            Hide();
            return;
        }
        raceControlMessage.ShowTexts(Header,
            Localisation.Format(racingCarCount == 1 ? Texts.OneCarStillRacing : Texts.CarsStillRacing, racingCarCount));
    }
}
