/// <summary>The layout of the home screen: the car in the middle, the next race at the right, the team at the bottom.</summary>
public partial class HomeScreen
{
    private const int TournamentRacesPerDay = 2;

    protected override void Layout(Ui ui) => ui.Hub(page =>
    {
        navBarSettings = new()
        {
            showTitle = false, showBackButton = false, showContinueButton = false, showHomeButton = false, showCalendarButton = false, showSettingsButton = true,
            showBackground = false, showRaceCountdown = false, showAssistantButton = true,
            showNewsButton = true, showPlayersOnline = true,
        };
        page.Ui.Put<Graphic>("Shade", out var shade).AlongTop(230);
        shade.CatchesTouches = false;
        shade.Painter = static (canvas, rect) => canvas.Fill(rect, Shapes.Down(rect, Theme.Dark0.Alpha(.78f), Theme.Dark0.Alpha(0)));
        page.Ui.Put("Car", out carPicture).BottomLeft(256, 220, 632, 200);
        carPicture.Driven = false;
        page.Ui.ClickableBox(out playerButton, _ => { }).At(16, 8, 672, 72);
        page.Ui.Add(out playerDetails).At(24, 16, 560, 56);
        new Ui(playerDetails.Node).Add(out cosmeticNotifcation).At(40, -6, 20, 20);
        // The crown has a background, because the frame that members have runs behind it.
        page.Ui.Box(plate =>
        {
            plate.Icon(out var crown, "crown").Fill(2, 2, 2, 2);
            crown.Color = Theme.Gold;
        }).On(Surface.Well).At(14, 56, 22, 22).As(out var member);
        playerDetails.Node.Add<UIVIPObject>().showWithVIP = [member];
        playerDetails.teamName.Node.Rect.Fill(72, -2, 0, 14);
        page.Ui.Add(out championshipWidget).At(96, 52, 600, 24);
        page.Shortcuts(row =>
        {
            row.Button(out GarageButton, Texts.Garage, "garage");
            row.Add(out storeDoor);
            row.Button(out RewardsButton, Texts.DailyReward, "gift");
            new Ui(RewardsButton.Node).Badge(out presentWaits).Right(-6, -6, 16, 16).IgnoreLayout();
            row.Add(out SeasonPassWidget).Tall(48);
        });
        // All of the shop's offers are in one corner, so that the sky above the car stays free.
        page.Ui.Column(corner =>
        {
            corner.Add(out offers);
            corner.Add(out banner).Tall(204);
        }, 8, Align.End, "Offers").AlongLeft(224, 24, 196, 206);
        banner.Node.GetOrAdd<LayoutElement>().MinHeight = 160;
        page.Ui.Row(week =>
        {
            week.Button(out newsLine, Texts.NoNewsTitle, "news").Pad(12, 0, 14, 0).Tall(32);
            week.Button(out eventLine, Texts.Event, "star").Pad(12, 0, 14, 0).Tall(32);
            week.Add(out tournamentDoor);
            new Ui(tournamentDoor.button.Node).Row(today => TournamentRacesResults = Marks(today), 2);
            week.Button(out GmaButton, Texts.RulesVote, "contract").Pad(12, 0, 14, 0).Tall(32);
            GmaButton.Label.Style = TextStyles.Small;
            new Ui(GmaButton.Node).Badge(out voteWaits).Right(-6, -6, 16, 16).IgnoreLayout();
        }, 8, name: "Week").AlongTop(32, 156, 24, 408);
        // Lets these buttons become narrower if all of them are shown; otherwise they would cover the next race.
        foreach (var (line, min) in new[] { (newsLine.Node, 120), (eventLine.Node, 236), (tournamentDoor.Node, 180), (tournamentDoor.button.Node, 180) })
            line.GetOrAdd<LayoutElement>().MinWidth = min;
        (headline, eventName) = (newsLine.Node.Below<Label>().First(), eventLine.Node.Below<Label>().First());
        headline.Style = eventName.Style = TextStyles.Small;
        headline.Plain = headline.KeepsWords = true;
        page.Entry(entry => entry.Add(out careerRace).Fill());
        (CareerRaceButton, CareerRaceCountdown, RaceTrackText) = (careerRace.raceButton, careerRace.calendarButton.Node, careerRace.trackName);
        page.Entries(LayOutEntries);
        page.Tiles(tiles =>
        {
            tiles.Add(out driversTile).Wide(232);
            drivers = driversTile.Node.Add<UIHomeScreenDrivers>();
            drivers.Lay(driversTile);
            new Ui(driversTile.button.Node).Add(out strategies).BottomRight(12, 29, 140, 20);
            tiles.Add(out carTile).Wide(212).Grow(.5f);
            cars = carTile.Node.Add<UIHomeScreenCarButton>();
            cars.Lay(carTile);
            // Tiles with numbers instead of an image are only half as high.
            tiles.Grid(four =>
            {
                four.Add(out factoryTile);
                four.Add(out scoutingTile);
                four.Add(out staffTile);
                four.Add(out sponsorsTile);
            }, 190, 56, 2, 8, true).Wide(388).Grow();
            foreach (var tile in new[] { factoryTile, scoutingTile, staffTile, sponsorsTile }) tile.Flatten();
            factory = factoryTile.Node.Add<UIHomeScreenHQWidget>();
            factory.Lay(factoryTile);
            staff = staffTile.Node.Add<UIHomeScreenStaffButton>();
            staff.Lay(staffTile);
            scouting = scoutingTile.Node.Add<UIHomeScreenScouting>();
            scouting.Lay(scoutingTile);
            sponsors = sponsorsTile.Node.Add<UIHomeScreenSponsors>();
            sponsors.tile = sponsorsTile;
        });
    });

    /// <summary>Lays out the other races first, then the career, the leaderboard and the races with friends.</summary>
    private void LayOutEntries(Ui rows)
    {
        rows.Box(races =>
        {
            Row(races, out AllEventsButton, out _allEvents, "flag", "6CB6FF", Texts.AllEvents).Fill();
            var about = new Ui(AllEventsButton.Node);
            about.Row(end => end.Icon("lock", 18, TextColour.Faint).As(out AllEventsDevLock), 0, Align.End).Fill();
            AllEventsButton.Node.Find("Arrow")!.Add<ShownWithout>().Other = AllEventsDevLock;
            AllEventsTierInfo = AllEventsDevLock;
            races.Add(out ExhibitionButton).Fill();
            races.Add(out TournamentButton).Fill();
            (ExhibitionButton.raceMode, TournamentButton.raceMode) = (GameModes.Exhibition, GameModes.Tournament);
            ExhibitionRaceCountdown = ExhibitionButton.raceCountdownObject;
            (TournamentRaceButton, TournamentRaceCountdown) = (TournamentButton.raceButton, TournamentButton.raceCountdownObject);
            races.Icon("star", 16, TextColour.Soft).Right(0, 0, 16, 16).Hidden().As(out ExhibitionEvent);
            new Ui(TournamentButton.Node).Row(tournament =>
            {
                tournament.Icon(out var icon, "tournament", 16);
                icon.Color = Theme.Hex("B48CFF");
                tournament.Text(out _, "", TextStyles.NameS, TextColour.Soft).With(out tournamentTimer);
                tournament.Space(2);
                tournament.Icon("forward", 14, TextColour.Soft);
            }, 4, Align.End).AlongRight(170).With<CanvasGroup>(static shown => shown.CatchesTouches = false).Hidden().As(out TournamentEvent);
            TournamentRacesResultsCountdown = Marks(new(TournamentRaceCountdown));
        }).Grow().As(out _races);
        rows.Line().As(out _racesLine);
        Row(rows, out careerButton, out _career, "trophy", "F2C14E", Texts.CareerLadder).Grow();
        rows.Line().As(out _leaderboardLine);
        Row(rows, out leaderboardButton, out _leaderboard, "podium", "B48CFF", Texts.Leaderboard).Grow();
        boardPlaces = leaderboardButton.Node.Add<UIHomeScreenLeaderboardController>();
        boardPlaces.place = _leaderboard;
        Row(rows, out RaceWithFriendsButton, out _friends, "friends", "8FD66B", Texts.RaceWithFriends).Grow();
        var room = new Ui(RaceWithFriendsButton.Node);
        room.Row(end => end.Icon("lock", 18, TextColour.Faint).As(out RWFDevLock), 0, Align.End).Fill();
        RWFTierInfo = RWFDevLock;
        RaceWithFriendsButton.Node.Find("Arrow")!.Add<ShownWithout>().Other = RWFDevLock;
        room.Row(end => end.Text(out FriendsCounter, "", TextStyles.NameM, TextColour.Soft), 0, Align.End).Fill(0, 0, 24);
        Row(rows, out var lobby, out var about, "friends", "8FD66B", Texts.RaceWithFriends).Grow().Hidden().As(out LobbyActive);
        about.SetLocalisedText(Texts.BackToRoom);
        lobby.Clicked.AddPermanent(() => careerRace.OnViewLobbyButton());
    }

    private static Node[] Marks(Ui row)
    {
        var marks = new Node[TournamentRacesPerDay];
        for (var i = 0; i < marks.Length; i++) row.Icon("check", 16, TextColour.Good).Hidden().As(out marks[i]);
        return marks;
    }

    private static Placed Row(Ui ui, out Button button, out Label text, string icon, string colour, string name)
    {
        (Icon iconWidget, Label title, Label about) = (null!, null!, null!);
        var row = ui.ClickableBox(out button, press => press.Row(line =>
        {
            line.Icon(out iconWidget, icon, 26);
            line.Space(10);
            line.Column(words =>
            {
                words.Name(out title, name);
                words.Small(out about);
            }, -2).Grow();
            line.Icon("forward", 14, TextColour.Soft).Named("Arrow");
        }, 6).Fill());
        var face = row.Node.Get<ButtonFace>()!;
        face.Bleed = 12;
        // The icon and the title fade while the button is disabled.
        face.AddTinted(iconWidget, Theme.Hex(colour));
        face.AddTinted(title, Theme.Bone);
        text = about;
        return row;
    }
}

/// <summary>Hides its node while another one is shown at the same position, such as a lock.</summary>
public sealed class ShownWithout : Component
{
    public Node Other { get; set; } = null!;

    protected override void OnActivate() => Place();
    protected override void OnLateFrame() => Place();

    private void Place() => Node.Rect.Fade = Other.ActiveSelf ? 0 : 1;
}
