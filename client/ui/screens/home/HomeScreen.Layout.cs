/// <summary>
/// This part of the home screen lays out its widgets: the car in the
/// middle, the next race at the right, and the team at the bottom.
/// </summary>
public partial class HomeScreen
{
    /// <summary>
    /// Sets the length of both arrays of check marks, the one on the tournament's button in the
    /// week's row and the one on the race link, so that the same index means the same race in both.
    /// </summary>
    private const int TournamentRacesPerDay = 2;

    protected override void Layout(UIBuilder ui) => ui.LayoutMenuPage(page =>
    {
        navBarSettings = new()
        {
            showTitle = false, showBackButton = false, showContinueButton = false, showHomeButton = false,
            showCalendarButton = false, showSettingsButton = true, showBackground = false, showRaceCountdown = false,
            showAssistantButton = true, showNewsButton = true, showPlayersOnline = true,
        };
        page.Ui.Put<Graphic>("Shade", out var shade).AlongTop(230);
        // The shade covers the top 230 units, where the player's details and the week's buttons
        // are, so it must let touches through to them.
        shade.CatchesTouches = false;
        shade.Painter = static (canvas, rect) => canvas.Fill(rect,
            ShapeUtility.Down(rect, Theme.DarkestNavy.Alpha(.78f), Theme.DarkestNavy.Alpha(0)));
        page.Ui.Put("Car", out carImage).BottomLeft(256, 220, 632, 200);
        carImage.HasDriver = false;
        LayoutPlayer(page.Ui);
        page.LayoutShortcuts(row =>
        {
            row.Button(out GarageButton, Texts.Garage, "garage");
            row.Add(out storeButton);
            row.Button(out RewardsButton, Texts.DailyReward, "gift");
            // The negative offsets let the badge stick out 6 units beyond the button's corner.
            // IgnoreLayout keeps the button's own row from moving it in beside the icon and the
            // caption.
            new UIBuilder(RewardsButton.Node).Badge(out dailyRewardBadge).Right(-6, -6, 16, 16).IgnoreLayout();
            row.Add(out SeasonPassWidget).Height(48);
        });
        // All of the shop's offers are in one corner, so that the sky above the car stays free.
        page.Ui.Column(corner =>
        {
            corner.Add(out offers);
            corner.Add(out banner).Height(204);
        }, 8, Align.End, "Offers").AlongLeft(224, 24, 196, 206);
        // Lets the banner shrink from its height of 204 down to 160 when the offers above it need
        // the space in a low window.
        banner.Node.GetOrAdd<LayoutElement>().MinHeight = 160;
        LayoutWeek(page.Ui);
        page.LayoutLargestButton(entry => entry.Add(out careerRace).Fill());
        // These fields point at widgets inside the career button, so they can be set only after
        // the line above has created it. The node kept as the countdown is that of the calendar
        // button, not that of the clock.
        CareerRaceButton = careerRace.raceButton;
        CareerRaceCountdown = careerRace.calendarButton.Node;
        RaceTrackText = careerRace.trackName;
        page.LayoutNavigationButtons(LayoutPageLinks);
        page.LayoutTiles(LayoutTiles);
    });

    /// <summary>Lays out the player's name, picture and championship, which open his profile.</summary>
    private void LayoutPlayer(UIBuilder ui)
    {
        // The clickable box has no content of its own. The details are laid out over it as
        // separate widgets, so the box only supplies the area that reacts to a click.
        ui.ClickableBox(out playerButton, _ => { }).At(16, 8, 672, 72);
        ui.Add(out playerDetails).At(24, 16, 560, 56);
        new UIBuilder(playerDetails.Node).Add(out cosmeticNotifcation).At(40, -6, 20, 20);
        // A crown marks players with a membership. It has a background,
        // because the frame of the profile picture runs behind it.
        ui.Box(crownBackground =>
        {
            crownBackground.Icon(out var crown, "crown").Fill(2, 2, 2, 2);
            crown.Color = Theme.Gold;
        }).On(Surface.SunkenArea).At(14, 56, 22, 22).GetNode(out var vipCrown);
        playerDetails.Node.Add<UIVIPObject>().showWithVIP = [vipCrown];
        // The name starts 72 units into the details, which start at 24 themselves. This lines it
        // up with the championship below, at 24 + 72 = 96.
        playerDetails.teamName.Node.Rect.Fill(72, -2, 0, 14);
        ui.Add(out championshipWidget).At(96, 52, 600, 24);
    }

    /// <summary>Lays out the news and the week's event, tournament and vote.</summary>
    private void LayoutWeek(UIBuilder ui)
    {
        ui.Row(week =>
        {
            week.Button(out newsButton, Texts.NoNewsTitle, "news").Pad(12, 0, 14, 0).Height(32);
            week.Button(out eventButton, Texts.Event, "star").Pad(12, 0, 14, 0).Height(32);
            week.Add(out tournamentButton);
            // The check marks go into the button's own node, behind its caption, so the button has
            // to exist before this step.
            new UIBuilder(tournamentButton.button.Node).Row(
                today => TournamentRacesResults = LayoutTournamentRaceCheckMarks(today), 2);
            week.Button(out GmaButton, Texts.RulesVote, "contract").Pad(12, 0, 14, 0).Height(32);
            GmaButton.Label.Style = TextStyles.Small;
            new UIBuilder(GmaButton.Node).Badge(out voteBadge).Right(-6, -6, 16, 16).IgnoreLayout();
        }, 8, name: "Week").AlongTop(32, 156, 24, 408);
        // Lets the buttons for news, event and tournament become narrower.
        // Otherwise, they would cover the button for the next race.
        foreach (var (buttonNode, min) in new[]
            {
                (newsButton.Node, 120), (eventButton.Node, 236), (tournamentButton.Node, 180),
                (tournamentButton.button.Node, 180)
            })
            buttonNode.GetOrAdd<LayoutElement>().MinWidth = min;
        // Each button's caption is found by searching below its node, and First throws if there is
        // no label. Both buttons therefore need a caption when they are created, even though the
        // text is replaced later.
        headline = newsButton.Node.GetAllBelow<Label>().First();
        eventName = eventButton.Node.GetAllBelow<Label>().First();
        headline.Style = eventName.Style = TextStyles.Small;
        headline.IsPlainText = headline.ShouldAvoidAbbreviations = true;
    }

    /// <summary>
    /// Each tile is only a frame. A component that is added to the tile's node then fills it
    /// through LayoutTile, so the tile has to be created first. The sponsors are the exception:
    /// their component just receives the tile.
    /// </summary>
    private void LayoutTiles(UIBuilder tileRow)
    {
        tileRow.Add(out driversTile).Width(232);
        drivers = driversTile.Node.Add<UIHomeScreenDrivers>();
        drivers.LayoutTile(driversTile);
        new UIBuilder(driversTile.button.Node).Add(out strategies).BottomRight(12, 29, 140, 20);
        tileRow.Add(out carTile).Width(212).Grow(.5f);
        carTileWidget = carTile.Node.Add<UIHomeScreenCarButton>();
        carTileWidget.LayoutTile(carTile);
        // Tiles that show numbers instead of an image need only half the height.
        tileRow.Grid(smallTileGrid =>
        {
            smallTileGrid.Add(out factoryTile);
            smallTileGrid.Add(out scoutingTile);
            smallTileGrid.Add(out staffTile);
            smallTileGrid.Add(out sponsorsTile);
        }, 190, 56, 2, 8, true).Width(388).Grow();
        // The four small tiles get their low form before their components fill them in the lines
        // below.
        foreach (var tile in new[] { factoryTile, scoutingTile, staffTile, sponsorsTile }) tile.LayoutForHalfHeight();
        factoryTileWidget = factoryTile.Node.Add<UIHomeScreenHQWidget>();
        factoryTileWidget.LayoutTile(factoryTile);
        staff = staffTile.Node.Add<UIHomeScreenStaffButton>();
        staff.LayoutTile(staffTile);
        scoutingWidget = scoutingTile.Node.Add<UIHomeScreenScouting>();
        scoutingWidget.LayoutTile(scoutingTile);
        sponsors = sponsorsTile.Node.Add<UIHomeScreenSponsors>();
        sponsors.tile = sponsorsTile;
    }

    /// <summary>
    /// Lays out the buttons below the next race, from the top down: other races, career, leaderboard and races with
    /// friends.
    /// </summary>
    private void LayoutPageLinks(UIBuilder rows)
    {
        // The nodes of the box and of the lines between the links are kept, so that a link can be
        // hidden together with its line. Otherwise two lines would meet where a link is missing.
        rows.Box(LayoutRaceLinks).Grow().GetNode(out _raceButtons);
        rows.Line().GetNode(out _racesSeparator);
        LayoutPageLink(rows, out careerButton, out _careerButtonText, "trophy", "F2C14E", Texts.CareerLadder).Grow();
        rows.Line().GetNode(out _leaderboardSeparator);
        LayoutPageLink(rows, out leaderboardButton, out _leaderboardButtonText, "podium", "B48CFF", Texts.Leaderboard)
            .Grow();
        leaderboardController = leaderboardButton.Node.Add<UIHomeScreenLeaderboardController>();
        // The controller writes to the same label that is kept as the description of the
        // leaderboard button, so other code that sets this text competes with it.
        leaderboardController.place = _leaderboardButtonText;
        LayoutPageLink(rows, out RaceWithFriendsButton, out _raceWithFriendsButtonText, "friends", "8FD66B",
            Texts.RaceWithFriends).Grow();
        var friendsButtonUi = new UIBuilder(RaceWithFriendsButton.Node);
        friendsButtonUi.Row(end => end.Icon("lock", 18, TextColour.Faint).GetNode(out RWFDevLock), 0, Align.End).Fill();
        // Both fields hold the same node. Switching one switches the other too, so the last call
        // decides whether the lock is shown.
        RWFTierInfo = RWFDevLock;
        // The arrow is found by the name that LayoutPageLink gives it. If that name changes, Find
        // has no match and this line fails.
        RaceWithFriendsButton.Node.Find("Arrow")!.Add<HiddenWhileOtherIsShown>().Other = RWFDevLock;
        // The counter ends 24 units before the right edge. This leaves room for the lock, which is
        // 18 wide, or for the arrow in its place.
        friendsButtonUi
            .Row(end => end.Text(out FriendsCounter, "", TextStyles.NameMedium, TextColour.Soft), 0, Align.End)
            .Fill(0, 0, 24);
        // A second link with the same icon and colour, for the way back to the room. It starts
        // hidden, and LobbyActive holds the whole row, so showing that node is enough to offer it.
        LayoutPageLink(rows, out var backToRoomButton, out var buttonContent, "friends", "8FD66B",
            Texts.RaceWithFriends).Grow().Hidden().GetNode(out LobbyActive);
        buttonContent.SetLocalisedText(Texts.BackToRoom);
        // Uses the career button's handler, so that this link also does nothing while another page
        // is being opened. The field is read at the click, not during the layout.
        backToRoomButton.Clicked.AddPermanent(() => careerRace.OnViewLobbyButton());
    }

    /// <summary>
    /// All three links fill the same box and so lie on top of each other, which means that showing
    /// one requires hiding the others. HomeEntries fits this: its AllEventsShown and
    /// TournamentShown are never true together, because the first needs that no tournament is
    /// running and that the player waits for no event.
    /// </summary>
    private void LayoutRaceLinks(UIBuilder races)
    {
        LayoutPageLink(races, out AllEventsButton, out _allEventsButtonText, "flag", "6CB6FF", Texts.AllEvents)
            .Fill();
        var buttonContent = new UIBuilder(AllEventsButton.Node);
        buttonContent.Row(end => end.Icon("lock", 18, TextColour.Faint).GetNode(out AllEventsDevLock), 0, Align.End)
            .Fill();
        AllEventsButton.Node.Find("Arrow")!.Add<HiddenWhileOtherIsShown>().Other = AllEventsDevLock;
        AllEventsTierInfo = AllEventsDevLock;
        races.Add(out ExhibitionButton).Fill();
        races.Add(out TournamentButton).Fill();
        // Without these two lines, both buttons would keep the default mode, Championship. A click
        // would then open the calendar instead of the page with the events, and Refresh would hide
        // the buttons while the player is in a queue.
        ExhibitionButton.raceMode = GameModes.Exhibition;
        TournamentButton.raceMode = GameModes.Tournament;
        // On these small buttons, the countdown node is just the row with the flag, which is shown
        // while the player is in a queue. It holds no clock.
        ExhibitionRaceCountdown = ExhibitionButton.raceCountdownObject;
        TournamentRaceButton = TournamentButton.raceButton;
        TournamentRaceCountdown = TournamentButton.raceCountdownObject;
        races.Icon("star", 16, TextColour.Soft).Right(0, 0, 16, 16).Hidden().GetNode(out ExhibitionEvent);
        // This row lies over the right end of the tournament's button. Its group lets touches
        // through, so that a click on the timer or the arrow still reaches the button below.
        new UIBuilder(TournamentButton.Node).Row(tournament =>
            {
                tournament.Icon(out var icon, "tournament", 16);
                icon.Color = Theme.FromHex("B48CFF");
                tournament.Text(out _, "", TextStyles.NameSmall, TextColour.Soft).With(out tournamentTimer);
                tournament.Space(2);
                tournament.Icon("forward", 14, TextColour.Soft);
            }, 4, Align.End).AlongRight(170).With<CanvasGroup>(static group => group.CatchesTouches = false)
            .Hidden()
            .GetNode(out TournamentEvent);
        // These marks are children of the row with the flag, so they can be seen only while that
        // row is shown, whatever their own state is.
        TournamentRacesResultsCountdown = LayoutTournamentRaceCheckMarks(new(TournamentRaceCountdown));
    }

    /// <summary>
    /// Creates the marks hidden and returns them in the order of the races. The caller keeps the
    /// array and shows a mark by its index.
    /// </summary>
    private static Node[] LayoutTournamentRaceCheckMarks(UIBuilder row)
    {
        var checkMarks = new Node[TournamentRacesPerDay];
        for (var i = 0; i < checkMarks.Length; i++)
            row.Icon("check", 16, TextColour.Good).Hidden().GetNode(out checkMarks[i]);
        return checkMarks;
    }

    /// <summary>
    /// Builds one link with icon, title, description and arrow. The label handed out is the
    /// description, which starts empty, while the title is fixed by the name. The returned element
    /// isn't placed yet, so the caller chooses between Grow in a column and Fill in a box.
    /// </summary>
    private static PlacedElement LayoutPageLink(UIBuilder ui, out Button button, out Label text, string icon,
        string colour, string name)
    {
        (Icon iconWidget, Label title, Label description) = (null!, null!, null!);
        var row = ui.ClickableBox(out button, press => press.Row(contentRow =>
        {
            contentRow.Icon(out iconWidget, icon, 26);
            contentRow.Space(10);
            contentRow.Column(texts =>
            {
                texts.Name(out title, name);
                texts.Small(out description);
            }, -2).Grow();
            // The name is part of the contract with the callers: those that add a lock look the
            // arrow up by it to hide it.
            contentRow.Icon("forward", 14, TextColour.Soft).Named("Arrow");
        }, 6).Fill());
        var buttonFace = row.Node.Get<ButtonGraphic>()!;
        buttonFace.SideMargin = 12;
        // While the button is disabled, its icon and title are paler.
        buttonFace.AddTintedGraphic(iconWidget, Theme.FromHex(colour));
        buttonFace.AddTintedGraphic(title, Theme.Bone);
        // The lambda has filled the local by now. It couldn't assign the out parameter itself.
        text = description;
        return row;
    }
}

/// <summary>Hides its node while another one is shown at the same position, such as a lock.</summary>
public sealed class HiddenWhileOtherIsShown : Component
{
    /// <summary>
    /// Has to be set right after the component is added, because each update reads it without a
    /// check for null.
    /// </summary>
    public Node Other { get; set; } = null!;

    protected override void OnActivate() => UpdateVisibility();
    /// <summary>
    /// Nothing announces a change of the other node, so its state is checked again in every frame.
    /// </summary>
    protected override void OnLateFrame() => UpdateVisibility();

    /// <summary>
    /// Changes the opacity instead of deactivating the node, because this component sits on that
    /// node and has to keep running to show it again. The node also keeps its space in the row, so
    /// the text beside it doesn't shift.
    /// </summary>
    private void UpdateVisibility() => Node.Rect.Opacity = Other.IsSelfActive ? 0 : 1;
}
