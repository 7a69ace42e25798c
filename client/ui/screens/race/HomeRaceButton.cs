/*
 * Shows the next championship race with a button to enter it or, once the player is queued,
 * buttons to leave the queue and open the calendar. Refresh reads the queue and the championship
 * and fills the controls. It must run once before OnFrame does anything. From then on OnFrame
 * keeps the countdown current and calls Refresh itself when the queue state has changed.
 */
using Career;
using GameModes = VLTShared.GameModes;
using Notification = PopupNotificationQueue.NotificationType;

/// <summary>
/// The next race of the championship and the way to it. Once the player is on its list, it counts down to the start.
/// </summary>
public class UIHomeScreenRaceButton : UIElement
{
    public Button raceButton, cancelButton, calendarButton;
    public Label raceCountdown, trackName, details, prizeMoney;
    public Flag flag;
    public CircuitSign circuit;
    public Node raceCountdownObject;
    /// <summary>
    /// mIsInQueue is the state last shown, not the live one; OnFrame compares the two to notice a
    /// change. _ready stays false until the first Refresh.
    /// </summary>
    private bool mIsInQueue, _ready;
    /// <summary>
    /// The whole second last written to the countdown. Refresh sets it to -1 so that the text is
    /// written anew.
    /// </summary>
    private int mLastSecond = -1;

    private static Game Live => Game.instance;
    private static RaceQueueManager Queue => Live.raceQueueManager;
    private static PlayerChampionship Place => Live.player.playerChampionshipData;

    protected override void Layout(Ui ui)
    {
        ui.Row(place =>
        {
            place.Flag(out flag, 24);
            place.Words(out details);
        }).Along(23, 15, 24, 24);
        ui.Title(out trackName).Along(40, 42, 24, 24).Shrinks(24);
        ui.Put("Circuit", out circuit).Fill(80, 88, 80, 140).Drops();
        circuit.Next = true;
        ui.Small(Texts.StartsIn).Foot(24, 127, 140, 18);
        ui.Clock(out raceCountdown).Foot(24, 88, 200, 40);
        ui.Small(out var first, Texts.FirstPlace).FootRight(24, 127, 140, 18);
        first.Horizontal = Align.End;
        ui.Value(out prizeMoney).FootRight(24, 97, 180, 22);
        ui.Main(out raceButton, Texts.Race).AlongFoot(56, 16, 16, 7);
        ui.Row(waiting =>
        {
            waiting.Button(out cancelButton, Texts.LeaveQueue).Grow();
            waiting.Button(out calendarButton, Texts.Calendar).Grow();
        }, 12, stretch: true).AlongFoot(56, 16, 16, 16).As(out raceCountdownObject);
        raceButton.Clicked.Wire(OnRaceButton);
        cancelButton.Clicked.Wire(OnCancelButton);
        calendarButton.Clicked.Wire(() => UIManager.instance.ChangeScreen(UIScreenType.CalendarScreen));
    }

    /// <summary>
    /// Without a championship or races, only the choice of buttons is updated. That check also
    /// protects the remainder below from a division by zero.
    /// </summary>
    public void Refresh()
    {
        (mIsInQueue, mLastSecond, _ready) = (Queue.isInQueue, -1, true);
        raceButton.SetActive(!mIsInQueue);
        raceCountdownObject.SetActive(mIsInQueue);
        if (Place.currentChampionship is not { Races.Count: > 0 } championship) return;

        // A queued player sees his own race if its index is known (not negative), else the queue's
        // next one. The remainder wraps around the calendar: with 10 races, index 12 gives race 2.
        var race = championship.Races[mIsInQueue && Place.raceIndex >= 0 ? Place.raceIndex % championship.Races.Count : Queue.nextRaceIndex % championship.Races.Count];
        if (Live.circuitManager.GetCircuitByLocationNameLayout(race.circuit, race.layout) is { } place)
        {
            trackName.Say(place.Name);
            flag.SetNationality(Countries.ByIndex(place.Country));
            circuit.Outline = CircuitLooks.OutlineOf(place);
            details.Say(mIsInQueue ? Texts.YourRaceLaps : Texts.NextRaceLaps, CircuitLooks.Laps(place, championship.RaceLength));
        }
        prizeMoney.Text = ChampionshipLooks.Money(ChampionshipLooks.FirstPrize(championship), true);
        OnFrame();
    }

    protected override void OnFrame()
    {
        if (!_ready || !Game.IsActive()) return;
        var left = mIsInQueue ? Queue.GetTimeToRace() : Queue.GetCalendarCountdownSeconds();
        // The fraction is cut off, so 61.9 and 61.2 both count as 61 and the text changes once a
        // second. The queue check below runs at the same pace.
        if ((int)left.TotalSeconds == mLastSecond) return;
        mLastSecond = (int)left.TotalSeconds;
        raceCountdown.Text = RaceClock.Text(left);
        if (mIsInQueue != Queue.isInQueue) Refresh();
    }

    /// <summary>What must be settled first, the most pressing before the others. Each of these leads back here.</summary>
    public void OnRaceButton()
    {
        // The first case that applies ends the chain. A missing driver counts as one out of
        // contract. The respec case has an empty body because the call in its condition does the
        // work.
        var (team, dialogs) = (Live.player.team, UIManager.instance.dialogBoxManager);
        if (Live.popupNotificationQueue.IsNotificationInQueue(Notification.RaceRefund)) Live.popupNotificationQueue.ShowSpecificNotification(Notification.RaceRefund);
        else if (team.driver1 is not { contractRunOut: false } || team.driver2 is not { contractRunOut: false }) dialogs.GetDialog<MyDriversDialogBox>()?.ShowDriversOutOfContract();
        else if (UpgradeCard.RespecDriverIfRequired(team.driver1, team.driver2, false, TalkingToPlayfabDialogBox.HideModal)) { }
        else UIManager.instance.GetScreen<RaceEventsScreen>()?.TryAndGoRacing(GameModes.Championship);
    }

    public void OnCancelButton()
    {
        if (!mIsInQueue) return;
        Queue.RemoveFromQueue(false);
        // Must follow the removal, since it reads the queue state anew.
        Refresh();
        (UIManager.instance.currentScreen as HomeScreen)?.RefreshButtons();
    }
}
