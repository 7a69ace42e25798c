/// <summary>Standings after a session: first the teams, then the drivers.</summary>
public class SessionStandingsScreen : UIScreen
{
    public Node seriesDetails;
    public RaceCardBreakdownWidget teams;
    public UIPostEventStandingsList drivers;
    public Toggle driverStandingsToggle;
    /// <summary>
    /// Whether the drivers' table has been switched on since the screen was entered.
    /// OnContinueButton needs it to let a player who has gone back to the teams continue.
    /// </summary>
    private bool mHasSeenDriverStandings;

    protected override void Layout(UIBuilder ui) => ui.LayoutTablePage(page =>
    {
        screenName = Texts.Classification;
        page.Ui.Row(head =>
        {
            head.TextLine(out _, "", TextColour.Soft).GetNode(out seriesDetails).Grow();
            head.TextLine(Texts.Drivers);
            head.Switch(out driverStandingsToggle);
        }, 12).AlongTop(44, 76, 24, 24);
        // Both tables fill the same area, so ShowDrivers must keep exactly one of them active.
        page.Ui.Add(out teams).Fill(24, 128, 24, 24);
        page.Ui.Add(out drivers).Fill(24, 128, 24, 24);
    });

    public override void OnStart()
    {
        base.OnStart();
        driverStandingsToggle.Changed.AddPermanent(OnDriverStandings);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        mHasSeenDriverStandings = false;
        seriesDetails.Get<Label>()!.SetLocalisedText(Game.instance.player.playerChampionshipData.currentChampionship
            ?.Name ?? "");
        teams.OnEnter();
        drivers.Setup();
        // The switch keeps its position from the last visit, so the tables are matched to it
        // directly.
        ShowDrivers(driverStandingsToggle.On);
    }

    public override void OnExit()
    {
        teams.OnExit();
        base.OnExit();
    }

    private void ShowDrivers(bool shouldShow)
    {
        drivers.SetActive(shouldShow);
        teams.SetActive(!shouldShow);
    }

    public void OnDriverStandings(bool isOn)
    {
        // Stays true once set; switching back to the teams doesn't clear it.
        mHasSeenDriverStandings |= isOn;
        ShowDrivers(isOn);
    }

    public override NavigationButtonEvent OnContinueButton()
    {
        // The first press only turns on the drivers' table if it hasn't been seen, and the second
        // one leaves. Turning the switch on relies on its Changed event to reach
        // OnDriverStandings.
        if (mHasSeenDriverStandings || driverStandingsToggle.On) return NavigationButtonEvent.LetGameStateHandle;
        driverStandingsToggle.On = true;
        return NavigationButtonEvent.HandledByScreen;
    }

    public static void StateManagerContinueButton() => Game.instance.stateManager.OnContinueButton();
}
