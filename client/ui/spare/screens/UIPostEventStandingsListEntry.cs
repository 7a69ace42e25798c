/// <summary>A driver in a list of standings. A click shows more about him.</summary>
public class UIPostEventStandingsListEntry : UIElement
{
    public float alternativeBackingAlpha = .3f;
    public Graphic teamColor, backing;
    public Node playerHighlight, rivalHighlight;
    public Label positionText, driverNameText, teamNameText, gapToLeaderText, positionsGainedText, pointsText;
    public Button button;
    /// <summary>
    /// The result that the row shows now, set by Setup and cleared when the row is deactivated.
    /// While it is null, a click does nothing.
    /// </summary>
    private RaceResultDriverEntry? mDriverResults;

    protected override void Layout(UIBuilder ui) => ui.ClickableBox(out button, row =>
    {
        row.Put("Ground", out backing).Fill();
        backing.Color = Theme.NeutralBackgroundColour;
        // Reads the colour when it paints, not when the row is built, so Setup only has to assign
        // a new backing.Color.
        backing.Painter = (canvas, rect) => canvas.Fill(rect, backing.Color);
        row.Put("Team", out teamColor).AlongLeft(4);
        teamColor.Painter = (canvas, rect) => canvas.Fill(rect, teamColor.Color);
        row.Icon("star", 14, TextColour.Amber).AlongLeft(14, 10).GetNode(out playerHighlight);
        // Takes the same place as the star, so the two would overlap if a team were both the
        // player's and a rival.
        row.Icon("flag", 14, TextColour.Bad).AlongLeft(14, 10).GetNode(out rivalHighlight);
        row.Text(out positionText, "", TextStyles.SlantedNameMedium, alignment: Align.End).AlongLeft(32, 26);
        row.Name(out driverNameText).AlongLeft(230, 76);
        row.TextLine(out teamNameText).AlongLeft(230, 320);
        row.Text(out gapToLeaderText, "", TextStyles.SlantedNameMedium, alignment: Align.End).AlongRight(130, 260);
        row.Text(out positionsGainedText, "", TextStyles.SlantedNameMedium, alignment: Align.End).AlongRight(80, 140);
        row.Text(out pointsText, "", TextStyles.SlantedNameMedium, alignment: Align.End).AlongRight(80, 16);
        driverNameText.IsPlainText = teamNameText.IsPlainText = true;
        button.Clicked.AddPermanent(OnButton);
    }).Fill();

    public void Setup(RaceResultDriverEntry inResult)
    {
        mDriverResults = inResult;
        var team = inResult.teamFrontend;
        // Stripes the list by race position: position 2 gets alternativeBackingAlpha (0.3 by
        // default), and position 3 gets full opacity.
        backing.Color =
            Theme.NeutralBackgroundColour.Alpha(inResult.racePosition % 2 == 0 ? alternativeBackingAlpha : 1);
        rivalHighlight.SetActive(team.isRival);
        playerHighlight.SetActive(team.isPlayersTeam);
        positionText.Text = $"{inResult.racePosition}";
        teamColor.Color = TeamBadgesAndColours.GetTeamColours(team).primaryColor;
        // The name on the driver card wins. The driver's own last name is used if there is no card
        // or the card's name is null.
        driverNameText.Text = inResult.driverCard?.lastName ?? inResult.driver.lastName;
        teamNameText.Text = team.teamName;
        gapToLeaderText.Text = inResult.gap;
        // Positive if the driver moved forward: from 8th on the grid to 5th gives 3, shown as
        // "+3", while 5th to 8th gives "-3". No change is shown as "-".
        var placesGained = inResult.qualifyingPosition - inResult.racePosition;
        positionsGainedText.Text = placesGained == 0 ? "-" : $"{placesGained:+0;-0}";
        pointsText.Text = $"{inResult.racePoints}";
    }

    public void OnButton()
    {
        if (mDriverResults != null)
            UIManager.instance.dialogBoxManager.GetDialog<StandingsDriverDialogBox>()?.Show(mDriverResults);
    }

    /// <summary>
    /// Drops the old result with the row, so Setup must run again before a row that was switched
    /// off can open the dialog.
    /// </summary>
    protected override void OnDeactivate() => mDriverResults = null;
}

/// <summary>All drivers of a race, in the order in which they finished.</summary>
public class UIPostEventStandingsList : UIElement
{
    public UIGridList list;

    protected override void Layout(UIBuilder ui)
    {
        ui.Add(out list).Fill();
        var rows = list.Node.Add<VerticalGroup>();
        rows.Spacing = 1;
        rows.ShouldStretchChildren = true;
        // Builds a row whenever the list needs one that doesn't exist yet. The lambda is static,
        // so it can use nothing but the parent it is given.
        list.itemTemplate = new(static parent =>
        {
            var row = UIBuilder.Make<UIPostEventStandingsListEntry>(parent);
            new PlacedElement(row.Node).Grow();
            return row;
        });
    }

    /// <summary>
    /// Hides the old rows first, then fills one per result, so rows left over from a longer list
    /// stay hidden. The order is that of driverResults; nothing is sorted here, and the position in
    /// each row comes from the result itself.
    /// </summary>
    public void Setup()
    {
        list.HideListItems();
        foreach (var (i, result) in Game.instance.sessionManager.eventResultsManager.driverResults.Index())
            list.GetOrCreateItem<UIPostEventStandingsListEntry>(i)!.Setup(result);
    }
}
