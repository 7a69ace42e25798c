/// <summary>
/// A banner that shows an event of the race for a while. The
/// widget itself is never removed during the race, only hidden.
/// </summary>
public abstract class UISessionEventWidget : UIElement
{
    public virtual void OnEnter() => SetActive(false);
    public virtual void OnExit() => SetActive(false);

    /// <summary>Called in each frame, even while the widget is hidden, to check if something has happened.</summary>
    public virtual void UpdateRaceControlMessage(IReadOnlyRace race) { }
}

/// <summary>
/// A one-line notice below the flags that stays for some seconds. If there is no room for it yet, it waits.
/// </summary>
public abstract class UISessionNoticeWidget : UISessionEventWidget
{
    /// <summary>
    /// After this many seconds on screen, the player has probably read a notice.
    /// If a more important one then takes its place, it isn't shown again.
    /// </summary>
    private const float MinSecondsToRead = 2;

    protected RaceControlMessage raceControlMessage = null!;
    private float mDisplayDurationSeconds, mSecondsSinceShown;

    /// <summary>Whether there is a notice that isn't on screen yet.</summary>
    public bool isWaitingForScreenSpace => mDisplayDurationSeconds > 0 && !Node.IsSelfActive;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 38;
        ui.Add(out raceControlMessage).Fill();
    }

    public override void OnEnter() => RemoveNotice();
    public override void OnExit() => RemoveNotice();

    protected void Show(float seconds)
    {
        mDisplayDurationSeconds = seconds;
        mSecondsSinceShown = 0;
    }

    /// <summary>Removes the notice, even if it is still waiting for room on the screen.</summary>
    protected void RemoveNotice()
    {
        mDisplayDurationSeconds = 0;
        SetActive(false);
    }

    /// <summary>
    /// Shows the notice if there is room for it on the screen; otherwise hides it. Call this method in each frame.
    /// </summary>
    /// <returns>Whether the notice is on the screen now, so that there is less room for others.</returns>
    public bool ShowNoticeIfItFits(bool hasRoom)
    {
        if (!hasRoom && mSecondsSinceShown > MinSecondsToRead) mDisplayDurationSeconds = 0;
        if (!hasRoom) mSecondsSinceShown = 0;
        SetActive(hasRoom && mDisplayDurationSeconds > 0);
        return Node.IsSelfActive;
    }

    protected override void OnFrame()
    {
        if ((mSecondsSinceShown += RaceHudUtility.UnpausedDeltaTime) >= mDisplayDurationSeconds) RemoveNotice();
    }
}

public class UISessionRemainingLapsWidget : UISessionNoticeWidget
{
    private const float Seconds = 8;

    private int mLastCheckedLap;

    public override void OnEnter()
    {
        base.OnEnter();
        mLastCheckedLap = 0;
    }

    public override void UpdateRaceControlMessage(IReadOnlyRace race)
    {
        if (race.Flag == RaceFlag.Chequered) RemoveNotice();
        if (race.LeaderLap == mLastCheckedLap || race.Flag is RaceFlag.None or RaceFlag.Chequered) return;
        mLastCheckedLap = race.LeaderLap;
        OnLeaderLapEnd();
    }

    public void OnLeaderLapEnd()
    {
        if (!RaceHudUtility.IsScriptedRace) Show();
    }

    public void Show()
    {
        // Add 1, because the lap that has just begun also counts as one of the laps that are left.
        var left = RaceHudUtility.Race!.LapCount - RaceHudUtility.Race.LeaderLap + 1;
        raceControlMessage.Setup(Theme.Bone, "lap",
            Localisation.Format(left == 1 ? Texts.OneLapLeft : Texts.LapsLeft, left), "");
        Show(Seconds);
    }
}

public class UISessionDriverEliminatedWidget : UISessionNoticeWidget
{
    private readonly HashSet<ICarView> mEliminatedCars = [];

    public override void OnEnter()
    {
        base.OnEnter();
        mEliminatedCars.Clear();
    }

    public override void UpdateRaceControlMessage(IReadOnlyRace race)
    {
        if (!race.Rules.IsRuleActive(RaceRules.RuleType.Elimination)) return;
        foreach (var car in race.Cars)
            if (car.Behaviour == AIBehaviourStateManager.Behaviour.Eliminated && mEliminatedCars.Add(car))
                OnDriverEliminated(car);
    }

    public void OnDriverEliminated(ICarView car)
    {
        raceControlMessage.Setup(Theme.Bad, "close", $"{car.FirstName} {car.LastName}",
            Localisation.Localise(Texts.Eliminated, car.Driver));
        Show(2);
    }
}

public class UISessionFastestLapWidget : UISessionNoticeWidget
{
    private float mFastestLapSeconds;

    public override void OnEnter()
    {
        base.OnEnter();
        mFastestLapSeconds = RaceHudUtility.Race?.FastestLapTime ?? 0;
    }

    /// <summary>
    /// Shows a new fastest lap, but not in the first laps, in which nearly every car is the fastest for a moment.
    /// </summary>
    public override void UpdateRaceControlMessage(IReadOnlyRace race)
    {
        if (race.FastestLapTime == mFastestLapSeconds) return;
        mFastestLapSeconds = race.FastestLapTime;
        if (race is { LeaderLap: > 2, FastestLapCar: { } car }) OnFastestLapChanged(car);
    }

    public void OnFastestLapChanged(ICarView car)
    {
        raceControlMessage.Setup(Theme.ColoursByRarity[3].Light, "stopwatch", Texts.FastestLap,
            $"{car.NameInRace}  {GameUtility.GetLapTimeText(mFastestLapSeconds)}");
        Show(4.5f);
    }
}

/// <summary>Tells the player when his cars reach the place that the sponsor asks for, and when they lose it.</summary>
public class UISessionTargetWidget : UISessionNoticeWidget
{
    public enum TargetState { None, OnTarget, OffTarget }

    /// <summary>
    /// How many seconds the player's cars have to hold or miss the sponsor's target before a notice says
    /// so. Otherwise two cars that keep overtaking each other would cause a new notice every few corners.
    /// </summary>
    private const float TargetNoticeDelaySeconds = 6;

    private TargetState mTargetState, mLastShownTargetState, mNow;
    private float mSecondsSinceStateChange;

    public override void OnEnter()
    {
        base.OnEnter();
        mTargetState = mLastShownTargetState = mNow = TargetState.None;
    }

    protected override void OnActivate() => mLastShownTargetState = mTargetState;

    public override void UpdateRaceControlMessage(IReadOnlyRace race)
    {
        if (race.LeaderLap <= 1 || race.SponsorTargetPlace <= 0 || race.Flag == RaceFlag.Chequered
            || RaceHudUtility.Mode == GameModes.PlayWithFriends)
        {
            RemoveNotice();
            return;
        }
        if (Node.IsSelfActive) return;
        // Count retired cars as well, because the sponsor also pays for their places.
        var on = race.GetPlayersCars().Any(car => car.Position <= race.SponsorTargetPlace);
        var state = on ? TargetState.OnTarget : TargetState.OffTarget;
        if (state != mNow)
        {
            mNow = state;
            mSecondsSinceStateChange = 0;
        }
        mSecondsSinceStateChange += RaceHudUtility.UnpausedDeltaTime;
        // Show nothing if the player already knows whether his cars
        // are on target, or if that has changed only a moment ago.
        if (state == mLastShownTargetState || mSecondsSinceStateChange < TargetNoticeDelaySeconds)
            RemoveNotice();
        else if (state != mTargetState || !isWaitingForScreenSpace) SetIsOnTarget(on);
    }

    public void SetIsOnTarget(bool on)
    {
        mTargetState = on ? TargetState.OnTarget : TargetState.OffTarget;
        raceControlMessage.Setup(on ? Theme.Good : Theme.Bad, "target", on ? Texts.OnTarget : Texts.OffTarget,
            $"{Localisation.Localise(Texts.SponsorTarget)} {GameUtility.OrdinalString(RaceHudUtility.Race!.SponsorTargetPlace)}");
        Show(5);
    }
}

/// <summary>
/// Announces the team that scores the most points in the race, as soon as no other team can catch up.
/// </summary>
public class UISessionWinnerWidget : UISessionEventWidget
{
    /// <summary>
    /// How many seconds a team has to remain the certain winner before it is shown. The first
    /// result after the chequered flag can be wrong, because the places are updated a moment later.
    /// </summary>
    private const float SecondsBeforeWinnerNotice = 1.5f;

    public UIPlayerProfileCard profileWidget;
    private int mTeam = -1;
    private double mWinnerKnownSince;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = UIPlayerProfileStrip.Height + 26;
        ui.Node.Add<UIElementBackground>().Kind = Surface.Row;
        ui.Add(out UIPlayerProfileStrip card).AlongTop(UIPlayerProfileStrip.Height);
        profileWidget = card;
        ui.Small(Texts.CannotBeCaught).AlongBottom(18, 4, 12, 12);
    }

    /// <summary>
    /// The better car of the team that would win on points if the race ended
    /// now. If two teams have equal points, the one with the better car wins.
    /// </summary>
    public static ICarView? GetVehicleOfPointsLeader(IReadOnlyRace race)
    {
        var (leader, max) = ((ICarView?)null, -1);
        foreach (var car in race.Standings)
        {
            var points = GetPointsOf(race, car.Team);
            if (points > max)
            {
                leader = car;
                max = points;
            }
        }
        return leader;
    }

    private static int GetPointsOf(IReadOnlyRace race, int team)
    {
        var points = 0;
        foreach (var car in race.Cars)
            if (car.Team == team)
                points += race.GetPoints(car.Position);
        return points;
    }

    private static bool IsRunning(ICarView car) => !car.HasFinished && !car.IsOutOfRace;

    /// <summary>
    /// The most points that a team can still get, if its cars that are still racing finish ahead of all others.
    /// </summary>
    private static int GetMaxReachablePoints(IReadOnlyRace race, int team)
    {
        var points = 0;
        var next = race.Standings.FirstOrDefault(IsRunning)?.Position ?? 0;
        foreach (var car in race.Cars)
            if (car.Team == team)
                points += race.GetPoints(IsRunning(car) ? next++ : car.Position);
        return points;
    }

    public override void UpdateRaceControlMessage(IReadOnlyRace race)
    {
        if (Node.IsSelfActive) return;
        var leader = race.Flag == RaceFlag.Chequered && race.GetPoints(1) > 0 ? GetVehicleOfPointsLeader(race) : null;
        if (leader == null || leader.Team != mTeam
            || race.Cars.Any(car => IsRunning(car) && (car.Team == leader.Team
                || GetMaxReachablePoints(race, car.Team) >= GetPointsOf(race, leader.Team))))
        {
            mTeam = leader?.Team ?? -1;
            mWinnerKnownSince = Clock.Time;
        }
        if (leader == null || Clock.Time < mWinnerKnownSince + SecondsBeforeWinnerNotice) return;
        profileWidget.Setup(CosmeticLooks.GetTeamProfileCard(leader));
        SetActive(true);
    }
}
