using Career;

/// <summary>
/// The countdown to the next race of a tournament. After that, a button that opens the tournament's page.
/// </summary>
public class UITournamentTimer : UIElement
{
    public enum ReminderState { NotSet, Set, Notifying }

    public Node tournamentNotifyObject, tournamentNotifyNotReadyObject;
    public Node[] hideOnShowObjects = [];
    public Button tournamentNotifyReadyButton;
    public Label tournamentNotifyText;
    private ReminderState _shownReminderState = (ReminderState)(-1);

    /// <summary>
    /// Whether the player has set a reminder for the tournament's next race, and the time until that race.
    /// </summary>
    private static (ReminderState State, TimeSpan Left) Queue =>
        !Game.IsActive() || Game.instance.raceQueueManager is not { } queue
            ? default
            : ((ReminderState)queue.notifyState, queue.GetMastersTournamentCountdownSeconds());

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<HorizontalGroup>();
        ui.Row(row =>
        {
            row.Icon("tournament", 18).GetComponent<Icon>(out var icon);
            icon.Color = CurrencyColours.GetCurrencyColour(CurrencyType.TournamentTokens);
            row.Row(countdownRow => countdownRow.Text(out tournamentNotifyText, "", TextStyles.SlantedNameMedium))
                .GetNode(out tournamentNotifyNotReadyObject);
            row.Button(out tournamentNotifyReadyButton, Texts.Tournament).Height(40);
        }).Pad(12, 0, 12, 0).Height(40).On(Surface.SunkenArea).Hidden().GetNode(out tournamentNotifyObject);
        // This button appears if the race is due but the team can't enter it. It opens the page that says why.
        tournamentNotifyReadyButton.Clicked.AddPermanent(() =>
            UIManager.instance.ChangeScreen(UIScreenType.MastersEventScreen));
    }

    protected override void OnFrame()
    {
        var (state, left) = Queue;
        if (state != _shownReminderState)
        {
            _shownReminderState = state;
            tournamentNotifyObject.SetActive(state != ReminderState.NotSet);
            tournamentNotifyNotReadyObject.SetActive(state == ReminderState.Set);
            tournamentNotifyReadyButton.SetActive(state == ReminderState.Notifying);
            GameUtility.SetActive(hideOnShowObjects, state == ReminderState.NotSet);
        }
        if (state == ReminderState.Set) GameUtility.FormatTimeSpan(left, tournamentNotifyText);
    }
}
