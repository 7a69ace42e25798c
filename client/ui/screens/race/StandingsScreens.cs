/*
 * Drives the standings and tyre pages after a race, and the rows that lead from them to more
 * detail. A standings row keeps the result given to Setup and passes it to
 * StandingsDriverDialogBox when pressed. In the card breakdown, Create fills the team entries and
 * listens to their toggles; a toggle switched on calls back into the widget, which finds the
 * chosen team and shows its two cars. Create and Destroy belong together, since Destroy removes
 * the listeners that Create added.
 */
using Career;

// Pages and rows about standings that have no place in the game's flow yet.

/// <summary>Standings after a session: first the teams, then the drivers.</summary>
public class SessionStandingsScreen : UIScreen
{
    public Node seriesDetails;
    public Toggle driverStandingsToggle;
    /// <summary>
    /// Set once the drivers' list has been switched on during this visit; it decides whether
    /// Continue may leave the page.
    /// </summary>
    private bool mHasSeenDriverStandings;

    public override void OnStart()
    {
        base.OnStart();
        driverStandingsToggle.Changed.Wire(OnDriverStandings);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        // Each visit starts afresh, so the drivers' list has to be seen again before Continue
        // leaves.
        mHasSeenDriverStandings = false;
    }

    /// <summary>
    /// The |= makes the flag stick: switching back to the teams passes false and doesn't clear it.
    /// </summary>
    public void OnDriverStandings(bool isOn) => mHasSeenDriverStandings |= isOn;

    /// <summary>
    /// Takes two presses if only the teams have been seen. The first switches the toggle to the
    /// drivers and stays here; the second finds the toggle on and lets the game state move on.
    /// Checking the toggle as well as the flag covers a toggle that was already on when the page
    /// was entered.
    /// </summary>
    public override NavigationButtonEvent OnContinueButton()
    {
        if (mHasSeenDriverStandings || driverStandingsToggle.On) return NavigationButtonEvent.LetGameStateHandle;
        driverStandingsToggle.On = true;
        return NavigationButtonEvent.HandledByScreen;
    }

    public static void StateManagerContinueButton() => Game.instance.stateManager.OnContinueButton();
}

/// <summary>Standings at the line, until the race counts as over for everybody.</summary>
public class FinishLineStandingsScreen : UIScreen
{
    public override void OnUpdate()
    {
        base.OnUpdate();
        // Checked at every update, because the state can change while the page is open; until then
        // the button can't be pressed.
        continueButtonInteractable = Game.instance.stateManager.IsInState(EGameState.MultiplayerPostRaceState);
    }

    public override NavigationButtonEvent OnContinueButton()
    {
        PostRace.ChangeScreen(UIScreenType.RacePodiumScreen);
        // The page change has been made just above, so the press must not be passed on to the game
        // state as well.
        return NavigationButtonEvent.HandledByScreen;
    }
}

/// <summary>The tyres of all cars on a page of their own.</summary>
public class TyreHistoryScreen : UIScreen
{
    public UITyreHistoryWidget tyreHistoryWidget;
    /// <summary>
    /// Indexed by the tyre value that the circuit gives, not by its place in the list, so it needs
    /// a node at each value a circuit can name.
    /// </summary>
    public Node[] tyresAvailable = [];
    public Node toggles;

    public override void OnEnter()
    {
        base.OnEnter();
        tyreHistoryWidget.SetupEntries();
        Bars?.postRaceTopBar.SetSessionDataObjectsActive(false);
        toggles.SetActive(false);
        ShowAvailableTyres();
    }

    public void ShowAvailableTyres()
    {
        // Switches all nodes off first, so that none remain from an earlier circuit; without event
        // details they all stay off.
        GameUtility.SetActive(tyresAvailable, false);
        if (Game.instance.sessionManager.eventDetails?.circuit is not { } circuit) return;
        // The rules limit how many of the circuit's three values count: with 2, only the first two
        // are shown, and a number above 3 still gives three.
        foreach (var tyre in new[] { circuit.T1, circuit.T2, circuit.T3 }.Take(Game.instance.sessionManager.raceRules.tyreCompoundsAvailable)) tyresAvailable[tyre].SetActive(true);
    }
}

public class TweetScreen : UIScreen;

/// <summary>A driver in a list of standings. A press tells more about him.</summary>
public class UIPostEventStandingsListEntry : UIElement
{
    public float alternativeBackingAlpha = .3f;
    public Graphic teamColor, backing;
    public Node playerHighlight, rivalHighlight;
    public Label positionText, driverNameText, teamNameText, gapToLeaderText, positionsGainedText, pointsText;
    public Button button;
    /// <summary>
    /// Null before Setup and after deactivation; a press then does nothing.
    /// </summary>
    private RaceResultDriverEntry? mDriverResults;

    public void Setup(RaceResultDriverEntry inResult)
    {
        mDriverResults = inResult;
        var team = inResult.teamFrontend;
        // Stripes the list: places 2, 4, 6 and so on get the alternative alpha.
        if (inResult.racePosition % 2 == 0) backing.Color = backing.Color.Alpha(alternativeBackingAlpha);
        rivalHighlight.SetActive(team.isRival);
        playerHighlight.SetActive(team.isPlayersTeam);
        positionText.Text = $"{inResult.racePosition}";
        teamColor.Color = TeamSigns.ColourOf(team).primaryColor;
        // Prefers the name on the driver's card and falls back to the simulated driver when there
        // is no card.
        driverNameText.Text = inResult.driverCard?.lastName ?? inResult.driver.lastName;
        teamNameText.Text = team.teamName;
        var car = Game.instance.vehicleManager.GetVehicle(inResult.driver);
        // Shows a dash for the winner, for a retired car and for a car that isn't found, since the
        // negated pattern also matches null.
        gapToLeaderText.Text = inResult.racePosition == 1 || car is not { vehicleData.isRetired: false } ? "-" : GameUtility.GetLapTimeText(car.timer.gapToLeader);
        // Positive when places were won: from 5th on the grid to 3rd gives "+2", from 3rd to 5th
        // "-2", and no change a dash.
        var gained = inResult.qualifyingPosition - inResult.racePosition;
        positionsGainedText.Text = gained == 0 ? "-" : $"{gained:+0;-0}";
        pointsText.Text = $"{inResult.racePoints}";
    }

    public void OnButton()
    {
        if (mDriverResults != null) UIManager.instance.dialogBoxManager.GetDialog<StandingsDriverDialogBox>()?.Show(mDriverResults);
    }

    protected override void OnDeactivate() => mDriverResults = null;
}

/// <summary>A team to choose in the breakdown of a race.</summary>
public class UIShowDeckTeamEntry : UIElement
{
    public LogoSign teamLogo;
    public Label teamName, position, points;
    public Graphic teamColorSash;
    public Toggle toggle;
    public Node rivalObject, playerHighlight;
    private Action? mOnToggleListener;
    /// <summary>
    /// Stays -1 for a team without simTeamData.
    /// </summary>
    private int mTeamID = -1;
    private bool mIsTeamEntry;

    public int teamID => mTeamID;
    public bool isTeamEntry => mIsTeamEntry;

    /// <summary>
    /// Adds a listener to the toggle, so each call needs an OnExit before the next one.
    /// </summary>
    public void Setup(RaceResultTeamEntry inResult, int inPosition, Action? inToggleAction)
    {
        toggle.Changed.Add(OnToggle);
        var team = inResult.team;
        teamName.Text = team.teamName;
        position.Text = GameUtility.OrdinalString(inPosition);
        points.Text = $"{inResult.points}";
        teamColorSash.Color = TeamSigns.ColourOf(team).primaryColor;
        teamLogo.Look = TeamSigns.LogoOf(team);
        (mTeamID, mIsTeamEntry, mOnToggleListener) = (team.simTeamData?.teamID ?? -1, team.isPlayersTeam, inToggleAction);
        playerHighlight.SetActive(mIsTeamEntry);
        rivalObject.SetActive(team.isRival);
    }

    public void OnToggle(bool isOn)
    {
        // Switching off is ignored, so a change of team is reported by the entry that was switched
        // on.
        if (isOn) mOnToggleListener?.Invoke();
    }

    public void OnExit()
    {
        mOnToggleListener = null;
        // Clears every listener of the toggle, not just the one added in Setup.
        toggle.Changed.RemoveAll();
    }
}

/// <summary>With which cards each team has raced.</summary>
public class RaceCardBreakdownWidget : UIElement
{
    public UIDriver driver1, driver2;
    public UIStrategy strategy1, strategy2;
    public UIEngineInfoWidget engine1, engine2;
    public Label car1Pos, car2Pos, selectedTeamText, selectedTeamRank;
    public UIShowDeckTeamEntry[] teamEntries = [];
    public Button reportPlayerName;
    private string mPlayfabID = "";
    /// <summary>
    /// Ids reported during this widget's lifetime; SelectTeam keeps the report button hidden for
    /// them when the player comes back to the team.
    /// </summary>
    private readonly HashSet<string> mPlayersReported = [];

    private static EventResultsManager Results => Game.instance.sessionManager.eventResultsManager;

    protected override void OnCreate() => reportPlayerName.Clicked.Wire(OnReportPlayerName);

    public void OnEnter() => Create();
    public void OnExit() => Destroy();

    public void Create()
    {
        var results = Results.teamResults;
        // Stops at the shorter of the two: with 10 entries and 8 results, only 8 are set up.
        for (var i = 0; i < Math.Min(teamEntries.Length, results.Count); i++)
        {
            // Set quietly so that preparing the toggles doesn't select a team; the first team is
            // selected explicitly after the loop.
            teamEntries[i].toggle.SetQuietly(i == 0);
            teamEntries[i].Setup(results[i], i + 1, OnTeamToggleChanged);
        }
        if (results is [var first, ..]) SelectTeam(first.team.simTeamData?.teamID ?? -1, true);
    }

    public void Destroy()
    {
        foreach (var entry in teamEntries) entry.OnExit();
    }

    /// <summary>
    /// The callback doesn't say which entry changed, so this looks for the toggle that is on.
    /// </summary>
    public void OnTeamToggleChanged()
    {
        foreach (var entry in teamEntries)
            if (entry.toggle.On) SelectTeam(entry.teamID, false);
    }

    public void SelectTeam(int inTeamID, bool inFirstSetup)
    {
        // An id that matches no result leaves the team on display as it was.
        if (Results.teamResults.Find(result => result.team.simTeamData?.teamID == inTeamID) is not { } chosen) return;
        mPlayfabID = chosen.team.GetPlayfabID();
        // Only a human opponent who hasn't been reported yet can be reported.
        reportPlayerName.SetActive(chosen.team is OpponentTeam { isBot: false } && !mPlayersReported.Contains(mPlayfabID));
        SetupTeam(chosen.team);
    }

    private void SetupTeam(Team team)
    {
        var (first, second) = (team.GetCar(0), team.GetCar(1));
        driver1.Setup(first.driver);
        driver2.Setup(second.driver);
        if (first.strategy != null) strategy1.Setup(first.strategy);
        if (second.strategy != null) strategy2.Setup(second.strategy);
        engine1.Setup(first.engine, false);
        engine2.Setup(second.engine, false);
        (selectedTeamText.Text, selectedTeamRank.Text) = (team.teamName, "");
        // Without a result for the car, 0 is passed on as its place.
        car1Pos.Text = GameUtility.OrdinalString(Results.GetRaceResult(team, 0)?.racePosition ?? 0);
        car2Pos.Text = GameUtility.OrdinalString(Results.GetRaceResult(team, 1)?.racePosition ?? 0);
    }

    public void OnReportPlayerName()
    {
        PlayFabUtils.ExecuteCloudScript(StandingsDriverDialogBox.Player_ReportName, new RequestReportPlayerName { ReportedPlayfabID = mPlayfabID }, null, PlayFabUtils.OnErrorCallback);
        // Recorded without waiting for the reply, so the button disappears at once and stays
        // hidden for this player; an error goes to OnErrorCallback.
        mPlayersReported.Add(mPlayfabID);
        reportPlayerName.SetActive(false);
    }
}
