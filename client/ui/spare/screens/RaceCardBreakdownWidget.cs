/// <summary>
/// A team in the list. When the player selects it, its drivers, strategies and engines are shown next to the list.
/// </summary>
public class UIShowDeckTeamEntry : UIElement
{
    public UITeamLogo teamLogo;
    public Label teamName, position, points;
    public Graphic teamColorSash;
    public Toggle toggle;
    public Node rivalObject, playerHighlight;
    /// <summary>
    /// Held from Setup until OnExit, so a row that is no longer in use can't call back into the
    /// widget.
    /// </summary>
    private Action? mOnToggleListener;
    private int mTeamID = -1;
    private bool mIsTeamEntry;

    protected override void Layout(UIBuilder ui) => ui.SelectableItem(out toggle, SelectableItemGraphic.ControlKind.Row,
        row =>
        {
            row.Put("Team", out teamColorSash).AlongLeft(4);
            // The colour is read when the strip is painted, not when the row is laid out, so the
            // team colour that Setup assigns later is used.
            teamColorSash.Painter = (canvas, rect) => canvas.Fill(rect, teamColorSash.Color);
            row.Text(out position, "", TextStyles.NameSmall).AlongLeft(44, 14);
            // Both horizontal anchors are 0, so the paddings put the edges at 60 and 88. That
            // makes the logo 28 wide, and the name starts at 98, leaving a gap of 10.
            row.Add(out teamLogo).Anchor(0, .5f, 0, .5f, 28, paddingLeft: 60, paddingRight: -88);
            row.Name(out teamName).Fill(98, 0, 90);
            // The star and the flag below occupy the same place. Setup switches the star on for
            // the player's own team and the flag for a rival.
            row.Icon("star", 14, TextColour.Amber).AlongRight(14, 70).GetNode(out playerHighlight);
            row.Icon("flag", 14, TextColour.Bad).AlongRight(14, 70).GetNode(out rivalObject);
            row.Text(out points, "", TextStyles.SlantedNameMedium, alignment: Align.End).AlongRight(50, 14);
            teamName.IsPlainText = true;
        }).Fill();

    public int teamID => mTeamID;
    public bool isTeamEntry => mIsTeamEntry;

    /// <summary>
    /// Adds a listener to the toggle on every call, so each Setup needs an OnExit before the next
    /// one, or a selection would be reported twice. A team without simTeamData gets the ID -1.
    /// </summary>
    public void Setup(RaceResultTeamEntry inResult, int inPosition, Action? onSelected)
    {
        toggle.Changed.Add(OnToggle);
        var team = inResult.team;
        teamName.Text = team.teamName;
        position.Text = GameUtility.OrdinalString(inPosition);
        points.Text = $"{inResult.points}";
        teamColorSash.Color = TeamBadgesAndColours.GetTeamColours(team).primaryColor;
        teamLogo.Setup(team);
        (mTeamID, mIsTeamEntry, mOnToggleListener) = (team.simTeamData?.teamID ?? -1, team.isPlayersTeam, onSelected);
        playerHighlight.SetActive(mIsTeamEntry);
        rivalObject.SetActive(team.isRival);
    }

    public void OnToggle(bool isOn)
    {
        // Only switching on is passed on. A row that is switched off has nothing to show.
        if (isOn) mOnToggleListener?.Invoke();
    }

    public void OnExit()
    {
        mOnToggleListener = null;
        toggle.Changed.RemoveTemporaryListeners();
    }
}

/// <summary>Shows the drivers, strategies and engines with which each team has raced.</summary>
public class RaceCardBreakdownWidget : UIElement
{
    public UIDriver driver1, driver2;
    public UIStrategy strategy1, strategy2;
    public UIEngineName engine1, engine2;
    public Label car1Pos, car2Pos, selectedTeamText, selectedTeamRank;
    public UIShowDeckTeamEntry[] teamEntries = [];
    public Button reportPlayerName;
    private string mPlayfabID = "";

    private const int MaxTeams = 10;

    protected override void Layout(UIBuilder ui)
    {
        ui.Column(rows =>
        {
            teamEntries = rows.AddMany<UIShowDeckTeamEntry>(MaxTeams);
            foreach (var entry in teamEntries) new PlacedElement(entry.Node).Grow();
            UIBuilder.JoinGroup(rows.Node);
        }, 4).AlongLeft(480);
        ui.Column(cards =>
        {
            cards.Row(head =>
            {
                head.Heading(out selectedTeamText).Grow();
                head.Small(out selectedTeamRank);
                head.Button(out reportPlayerName, Texts.ReportName);
            }).Height(48);
            selectedTeamText.IsPlainText = true;
            (driver1, strategy1, engine1, car1Pos) = Car(cards);
            (driver2, strategy2, engine2, car2Pos) = Car(cards);
        }, 12).Fill(512);
    }

    private static (UIDriver, UIStrategy, UIEngineName, Label) Car(UIBuilder cards)
    {
        // Filled inside the lambda below and returned at the end, which works only because Row
        // runs its lambda before it returns.
        UIDriver driver = null!;
        Label place = null!;
        cards.Row(head =>
        {
            driver = head.Node.Add<UIDriver>();
            head.Put("Head", out driver.head).Size(72, 66);
            head.Name(out driver.fullName).Grow();
            head.Text(out place, "", TextStyles.NameLarge);
            driver.fullName.IsPlainText = true;
        }, 12).Height(66);
        cards.Add(out UIStrategy strategy);
        cards.Add(out UIEngineName engine).Height(40);
        return (driver, strategy, engine, place);
    }

    /// <summary>
    /// Not cleared by Destroy, so a reported player's button stays hidden when his team is selected
    /// again or the widget is reopened.
    /// </summary>
    private readonly HashSet<string> mPlayersReported = [];

    private static EventResultsManager Results => Game.instance.sessionManager.eventResultsManager;

    /// <summary>
    /// Added once as a permanent listener, unlike those of the rows, which Create adds and Destroy
    /// removes on each visit.
    /// </summary>
    protected override void OnCreate() => reportPlayerName.Clicked.AddPermanent(OnReportPlayerName);

    public void OnEnter() => Create();
    public void OnExit() => Destroy();

    public void Create()
    {
        var results = Results.teamResults;
        // Stops at the shorter of the two lists: with 12 results only the first 10 get a row. The
        // place shown is the index plus one, so it relies on the order of teamResults.
        for (var i = 0; i < Math.Min(teamEntries.Length, results.Count); i++)
        {
            // Set before Setup adds the listener and without an event, so marking the first row
            // doesn't trigger a selection. The details are filled by the explicit SelectTeam call
            // below.
            teamEntries[i].toggle.SetWithoutEvent(i == 0);
            teamEntries[i].Setup(results[i], i + 1, OnTeamToggleChanged);
        }
        if (results is [var first, ..]) SelectTeam(first.team.simTeamData?.teamID ?? -1, true);
    }

    public void Destroy()
    {
        foreach (var entry in teamEntries) entry.OnExit();
    }

    /// <summary>
    /// The callback doesn't say which row called it, so the rows are searched for the one that is
    /// switched on.
    /// </summary>
    public void OnTeamToggleChanged()
    {
        foreach (var entry in teamEntries)
            if (entry.toggle.On)
                SelectTeam(entry.teamID, false);
    }

    public void SelectTeam(int inTeamID, bool isInitialSelection)
    {
        // If no result has this ID, the details of the team selected before stay on display.
        if (Results.teamResults.Find(result => result.team.simTeamData?.teamID == inTeamID) is not { } selectedResult)
            return;
        // Kept for OnReportPlayerName, which acts on the team selected last.
        mPlayfabID = selectedResult.team.GetPlayfabID();
        // Names can be reported only for opponents who aren't bots, and once for each ID.
        reportPlayerName.SetActive(selectedResult.team is OpponentTeam { isBot: false }
            && !mPlayersReported.Contains(mPlayfabID));
        SetupTeam(selectedResult.team);
    }

    private void SetupTeam(Team team)
    {
        var (first, second) = (team.GetCar(0), team.GetCar(1));
        driver1.Setup(first.driver);
        driver2.Setup(second.driver);
        if (first.strategy != null) strategy1.Setup(first.strategy);
        if (second.strategy != null) strategy2.Setup(second.strategy);
        engine1.Setup(team, first.engine);
        engine2.Setup(team, second.engine);
        selectedTeamText.Text = team.teamName;
        selectedTeamRank.Text = "";
        // A car without a race result is passed on as place 0.
        car1Pos.Text = GameUtility.OrdinalString(Results.GetRaceResult(team, 0)?.racePosition ?? 0);
        car2Pos.Text = GameUtility.OrdinalString(Results.GetRaceResult(team, 1)?.racePosition ?? 0);
    }

    public void OnReportPlayerName()
    {
        ClientReports.ReportPlayerName(mPlayfabID);
        // Remembered as well as hidden, because SelectTeam decides anew whether to show the button
        // each time a team is selected.
        mPlayersReported.Add(mPlayfabID);
        reportPlayerName.SetActive(false);
    }
}
