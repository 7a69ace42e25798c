/*
 * Builds the team's home page and keeps it current while it is open. OnStart wires the buttons to
 * their screens and decides once whether the car stands in the live studio or in a picture.
 * OnEnter fills the page and subscribes to the race queue's events; OnExit undoes both the
 * subscription and the studio setup. Between the two, RefreshButtons updates the race button and
 * the rows, called by those events or by the race button after leaving the queue. Numbers reach
 * the texts through static fields of StringVariableParser, so a text must be localised before the
 * next number is set.
 */
using System.Numerics;
using Career;
using GameModes = VLTShared.GameModes;

/// <summary>The hub: the player's car, the next race, and a way to everything that belongs to the team.</summary>
public class HomeScreen : UIScreen
{
    public LogoSign teamLogo;
    public Label teamName, tierName, tierPoints;
    public ClassBadge tierClass;
    public Bar tierProgress;
    public Button careerButton, leaderboardButton, GarageButton;
    public UIHomeScreenRaceButton careerRace;
    public InfoRow tournamentRow, allEventsRow, friendsRow;
    public Tile driversTile, carTile, factoryTile, scoutingTile, sponsorsTile;
    public Portrait[] driverPortraits;
    public CarPicture carPicture, carTilePicture;

    /// <summary>The car stands left of the next race.</summary>
    private static readonly Vector2 CarPlace = new(-.34f, 0);
    /// <summary>
    /// Set in OnStart and only read afterwards. True means that the car is rendered live behind the
    /// page, and ShowCar and OnExit then have to manage the shared display.
    /// </summary>
    private bool _studio;

    private static Game Live => Game.instance;
    private static PlayerChampionship Place => Live.player.playerChampionshipData;

    protected override void Layout(Ui ui) => ui.Hub(page =>
    {
        // Kept in a field because RefreshButtons passes the same settings to the bars again.
        navBarSettings = new()
        {
            showTitle = false, showBackButton = false, showContinueButton = false, showHomeButton = false, showCalendarButton = false, showSettingsButton = true,
            showBackground = false,
        };
        page.Ui.Put("Car", out carPicture).Foot(140, 220, 660, 200);
        page.Head(head =>
        {
            head.Put("Logo", out teamLogo).Size(56, 56);
            head.Column(names =>
            {
                names.Title(out teamName);
                teamName.Plain = true;
                names.Row(place =>
                {
                    place.Words(out tierName);
                    place.Put("Class", out tierClass).Size(28, 18);
                    place.Bar(out tierProgress).Wide(96);
                    place.Text(out tierPoints, "", Cut.NameS, Ink.Soft);
                });
            }, 0);
        });
        page.Shortcuts(row =>
        {
            row.Button(out careerButton, Texts.CareerLadder, "trophy");
            row.Button(out leaderboardButton, Texts.Leaderboard, "podium");
            row.Button(out GarageButton, Texts.Garage, "garage");
        });
        page.Entry(entry => entry.Add(out careerRace).Fill());
        page.Entries(rows =>
        {
            rows.Add(out tournamentRow).Tall(72);
            rows.Line();
            rows.Add(out allEventsRow).Tall(72);
            rows.Line();
            rows.Add(out friendsRow).Tall(72);
        });
        page.Tiles(tiles =>
        {
            tiles.Add(out driversTile).Wide(244).Grow(1.7f);
            driverPortraits = new Portrait[2];
            // A separate builder on the tile's picture, so that the portraits are placed inside
            // that and not in the row of tiles.
            var people = new Ui(driversTile.picture);
            for (var i = 0; i < 2; i++)
            {
                // Each portrait is 146 wide but only 94 further right than the last, so the two
                // overlap by 52: the first spans 3 to 149, the second starts at 97.
                people.Put("Driver", out driverPortraits[i]).Foot(3 + i * 94, 14, 146, 146);
                driverPortraits[i].Crop = Crop.Bust;
            }
            tiles.Add(out carTile).Grow();
            new Ui(carTile.picture).Put("Car", out carTilePicture).Fill(8, 14, 8, 58);
            tiles.Add(out factoryTile).Grow();
            tiles.Add(out scoutingTile).Grow();
            tiles.Add(out sponsorsTile).Grow();
        });
    });

    public override void OnStart()
    {
        base.OnStart();
        Leads(careerButton, UIScreenType.SeriesSelectScreen);
        Leads(leaderboardButton, UIScreenType.LeaderboardScreen);
        Leads(GarageButton, UIScreenType.GarageScreen);
        Leads(driversTile.button, UIScreenType.DriverScreen);
        Leads(carTile.button, UIScreenType.ComparisonScreen);
        Leads(factoryTile.button, UIScreenType.HQScreen);
        Leads(scoutingTile.button, UIScreenType.ScoutingScreen);
        Leads(sponsorsTile.button, UIScreenType.SponsorsScreen);

        // The car stands in the studio where there is one, else in a picture.
        _studio = World.Current.HasWindow && Game.IsActive() && CarRenderManager.instance.isLoaded;
        if (_studio) backgroundType = UIBackground.Type.Scene;
        // The picture stands in for the studio, so exactly one of them shows the car.
        carPicture.SetActive(!_studio);

        static void Leads(Button button, UIScreenType screen) => button.Clicked.Add(() => UIManager.instance.ChangeScreen(screen));
    }

    public override void OnEnter()
    {
        base.OnEnter();
        // Without a complete game or a championship, the page is not filled and no events are
        // subscribed. OnExit may still unsubscribe, since removing a handler that was not added
        // does nothing.
        if (!Game.IsActiveAndComplete() || Place.currentChampionship is not { } championship) return;
        ShowCar();
        ShowTeam(championship);
        SetupButtons();
        ShowTiles();
        // Both subscriptions need their counterpart in OnExit. If one were left behind, the next
        // visit would add a second, and each event would refresh the page twice.
        Live.raceQueueManager.OnMastersTournamentAutoJoined += RefreshButtons;
        Live.raceQueueManager.OnNextRaceUpdated += RefreshButtons;
        Live.player.team.RefreshTraits();
        Live.popupNotificationQueue.ShowNextNotification();
    }

    public override void OnExit()
    {
        base.OnExit();
        // The display is shared with other screens, so the shift is taken back before it is
        // released. This stands ahead of the check for an active game, so that the car is also
        // released when the game has ended.
        if (_studio && CarRenderManager.instance is { carDisplay: { } display } cars)
        {
            display.camera.Shift = default;
            cars.Disable();
        }
        if (!Game.IsActive()) return;
        Live.raceQueueManager.OnMastersTournamentAutoJoined -= RefreshButtons;
        Live.raceQueueManager.OnNextRaceUpdated -= RefreshButtons;
    }

    /// <summary>
    /// Reports the event as handled and does nothing else, so that going back does not leave the
    /// hub.
    /// </summary>
    public override NavigationButtonEvent OnBackButton() => NavigationButtonEvent.HandledByScreen;

    private void ShowCar()
    {
        // Does nothing where the picture is used instead, or while there is no car display.
        if (!_studio || CarRenderManager.instance is not { carDisplay: { } display } cars) return;
        cars.Enable();
        display.ShowRealtime(FrontendCarDisplay.BackgroundType.Default, true, cars.GetPlayerLiveryWithTextures());
        display.camera.Shift = CarPlace;
    }

    private void ShowTeam(ChampionshipData championship)
    {
        teamName.Text = Live.player.teamName;
        teamLogo.Look = UICharacterPortraitBody.PlayersLogo();
        // Series IDs count from 0 and tiers from 1: series 0 is shown as tier 1.
        tierName.Say(Texts.Tier, Place.currentSeriesID + 1);
        tierClass.Class = (int)championship.Class;
        // The target is at least 1, so that a championship without points for promotion does not
        // lead to a division by zero below.
        var (points, target) = (Place.GetTotalChampionshipPoints(championship), Math.Max(1, championship.PointsForPromotion));
        // The cast keeps the fraction: 50 of 200 points gives .25, where a division of whole
        // numbers would give 0.
        tierProgress.Value = points / (float)target;
        tierPoints.Text = $"{points} / {target}";
    }

    /// <summary>
    /// Serves as the handler for both queue events, and UIHomeScreenRaceButton calls it after the
    /// player leaves the queue. The bars are skipped if there are none.
    /// </summary>
    public void RefreshButtons()
    {
        SetupButtons();
        Bars?.SetupNavigationBars(navBarSettings);
    }

    /// <summary>Everything is read anew each time; nothing here remembers how things stood.</summary>
    public void SetupButtons()
    {
        careerRace.Refresh();
        var table = Live.titleDataManager.balanceDataTable;
        tournamentRow.Setup("tournament", Theme.Hex("B48CFF"), Texts.Tournament, WhenOpen(table.tournamentUnlockTier));
        allEventsRow.Setup("flag", Theme.Hex("6CB6FF"), Texts.AllEvents, WhenOpen(1));
        friendsRow.Setup("friends", Theme.Hex("8FD66B"), Texts.RaceWithFriends, WhenOpen(1));
    }

    /// <summary>
    /// The argument is a zero-based series, and the text names the tier, one higher. WhenOpen(1)
    /// tells a player in series 0 that it opens in tier 2; from series 1 on he gets the text for
    /// nothing new.
    /// </summary>
    private static string WhenOpen(int series) =>
        Place.currentSeriesID < series ? Words(Texts.HomeOpensInTier, series + 1) : Localisation.Localise(Texts.HomeNothingNow);

    private void ShowTiles()
    {
        factoryTile.SetActive(UIScenes.HasClass(UIScreenType.HQScreen));
        sponsorsTile.SetActive(UIScenes.HasClass(UIScreenType.SponsorsScreen));
        var team = Live.player.team;
        var (first, second) = (team.driver1, team.driver2);
        // Both numbers go into the drivers' text below, which is localised before Words overwrites
        // intValue1 for the car tile. A missing driver counts as 0 races left.
        StringVariableParser.intValue2 = second?.contractRaceCount ?? 0;
        StringVariableParser.intValue1 = first?.contractRaceCount ?? 0;
        var (over, ready) = UIHomeScreenDrivers.State();
        // An expired contract changes the text. The last argument is 1 if either flag is set, and
        // stays 1 if both are.
        driversTile.Setup("", default, Texts.Drivers, Localisation.Localise(over ? Texts.ContractsOver : Texts.HomeContracts), over || ready ? 1 : 0);
        // If a car has no driver, its portrait keeps the look it had.
        for (var i = 0; i < 2; i++)
            if (team.GetCar(i).driver is { } driver) driverPortraits[i].Look = DriverFaces.Of(driver).Portrait;

        // The mean of both cars' performance in whole numbers, rounded down: 71 and 74 give 72.
        carTile.Setup("", default, Texts.Car, Words(Texts.LevelOfCar, (team.GetStat(CarStat.Performance, 0) + team.GetStat(CarStat.Performance, 1)) / 2));
        // A negative number of free staff is shown as 0.
        factoryTile.Setup("building", Theme.Hex("8A9CF0"), Texts.Factory, Words(Texts.HomeStaffFree, Math.Max(0, Live.headquarters.GetAvalibleStaff())));
        scoutingTile.Setup("search", Theme.Hex("D9B98A"), Texts.Scouting, Words(Texts.HomeOpenToTalks, Live.inventoryManager.GetAllValidUnhiredDriversCount()));
        sponsorsTile.Setup("contract", Theme.Hex("8FD66B"), Texts.Sponsors, "");
    }

    /// <summary>
    /// Sets the shared number and localises at once, so that no other text can change it in
    /// between. The number stays set afterwards, so a text with its own number must set it again.
    /// </summary>
    private static string Words(string text, int number)
    {
        StringVariableParser.intValue1 = number;
        return Localisation.Localise(text);
    }
}
