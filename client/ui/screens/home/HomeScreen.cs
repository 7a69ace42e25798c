using Career;
using Notification = PopupNotificationQueue.NotificationType;

/// <summary>The hub: the player's car, the next race, and a way to everything that belongs to the team.</summary>
public partial class HomeScreen : UIScreen
{
    public const int tutorialStepFirstSandboxFinished = -1773540879;

    public UIPlayerProfileWidget playerDetails;
    public UIHomeScreenStore storeDoor;
    public HomeOffers offers;
    public UIHomeScreenDynamicBanner banner;
    public UIHomeScreenTournamentButton tournamentDoor;
    public Badge voteWaits, presentWaits;
    public UIHomeScreenChampionshipWidget championshipWidget;
    public UIHomeScreenCosmeticNotification cosmeticNotifcation;
    public Button RewardsButton, GmaButton, GarageButton, CareerRaceButton, AllEventsButton, TournamentRaceButton, RaceWithFriendsButton, careerButton, leaderboardButton;
    public Node CareerRaceCountdown, AllEventsDevLock, AllEventsTierInfo, TournamentEvent, TournamentRaceCountdown, ExhibitionEvent, ExhibitionRaceCountdown,
        RWFDevLock, RWFTierInfo, LobbyActive;
    public Label RaceTrackText, FriendsCounter;
    public UITextCountdown tournamentTimer;
    public UIHomeScreenCareerButton careerRace;
    public UIHomeScreenRaceButton TournamentButton, ExhibitionButton;
    public Node[] TournamentRacesResults, TournamentRacesResultsCountdown;
    public UIHomeScreenSeasonPassWidget SeasonPassWidget;
    public Tile driversTile, carTile, factoryTile, staffTile, scoutingTile, sponsorsTile;
    public UIHomeScreenDrivers drivers;
    public UIHomeScreenStrategies strategies;
    public UIHomeScreenScouting scouting;
    public UIHomeScreenSponsors sponsors;
    public UIHomeScreenHQWidget factory;
    public UIHomeScreenStaffButton staff;
    public UIHomeScreenCarButton cars;
    public CarPicture carPicture;
    public Button playerButton, newsLine, eventLine;
    public Label headline, eventName;
    public UIHomeScreenLeaderboardController boardPlaces;
    private Label _allEvents = null!, _friends = null!, _career = null!, _leaderboard = null!;
    private Node _leaderboardLine = null!, _races = null!, _racesLine = null!;

    private bool _studio;

    private static PlayerChampionship CareerProgress => Game.instance.player.playerChampionshipData;

    public override void OnStart()
    {
        base.OnStart();
        RewardsButton.Clicked.Add(OnRewardsButton);
        GmaButton.Clicked.Add(OnGmaButton);
        GarageButton.Clicked.Add(OnGarageButton);
        AllEventsButton.Clicked.Add(UIHomeScreenExhibitionButton.OnButton);
        RaceWithFriendsButton.Clicked.Add(UIHomeScreenRaceButton.EnterFriends);
        newsLine.Clicked.Add(() => Game.instance.newsManager.ShowNews(true, Game.instance.newsManager.Headline));
        eventLine.Clicked.Add(() => UIManager.instance.ChangeScreen(Game.instance.eventManager.IsEventRunning() ? UIScreenType.EventsScreen : UIScreenType.RaceEventsScreen));
        Leads(playerButton, UIScreenType.PlayerScreen);
        // In the top tier there is no higher one, so the button leads to the ranks.
        careerButton.Clicked.Add(() => UIManager.instance.ChangeScreen(Game.instance.playerRank.IsInEndGame() && !CareerProgress.wasTierPromoted ? UIScreenType.RankOverviewScreen : UIScreenType.SeriesSelectScreen));
        Leads(leaderboardButton, UIScreenType.LeaderboardScreen);
        Leads(driversTile.button, UIScreenType.DriverScreen);
        Leads(carTile.button, UIScreenType.CarScreen);
        Leads(factoryTile.button, UIScreenType.HQScreen);
        Leads(staffTile.button, UIScreenType.HireStaffScreen);
        Leads(scoutingTile.button, UIScreenType.ScoutingScreen);
        Leads(sponsorsTile.button, UIScreenType.SponsorsScreen);

        // Shows the car in the 3D studio if there is one, otherwise as an image.
        _studio = CarStage.IsLive;
        if (_studio) backgroundType = UIBackground.Type.Scene;
        carPicture.SetActive(!_studio);

        static void Leads(Button button, UIScreenType screen) => button.Clicked.Add(() => UIManager.instance.ChangeScreen(screen));
    }

    public override void OnEnter()
    {
        base.OnEnter();
        if (Game.IsActiveAndComplete() && CareerProgress.data != null && !Arrive()) return;
        if (App.IsActive()) App.instance.OnStartupComplete();
    }

    /// <returns>Whether the player stays on this page; false if an interrupted tutorial lesson continues on another one.</returns>
    private bool Arrive()
    {
        ShowCar();
        AskAboutWeek();
        banner.Setup();
        Game.instance.newsManager.RefreshHeadline();
        ShowNewCarNotice();
        Game.instance.raceQueueManager.OnMastersTournamentAutoJoined += Refresh;
        Game.instance.raceQueueManager.OnNextRaceUpdated += Refresh;
        Game.instance.newsManager.HeadlineChanged += ShowHeadline;
        Game.instance.player.team.RefreshTraits();
        if (Game.instance.tutorialManager.TryResumeTutorial()) return false;
        Game.instance.popupNotificationQueue.ComeHome(AskInPassing);
        return true;
    }

    public override void Refresh()
    {
        base.Refresh();
        if (!Game.IsActiveAndComplete() || CareerProgress.data == null) return;
        TournamentButton.Refresh();
        ExhibitionButton.Refresh();
        SetupButtons();
        playerDetails.SetupPlayer();
        ShowCounts();
        ShowTiles();
        ShowHeadline();
        if (!Game.instance.tutorialManager.tutorialFirstCoreLoop) SeasonPassWidget.Setup();
    }

    private void AskAboutWeek()
    {
        if (Game.instance.endSeasonRewards.isOutOfDate) Game.instance.endSeasonRewards.CheckForSeasonResults();
        CareerCounts.Refresh(ShowCounts);
        boardPlaces.OnEnter();
    }

    private void ShowCounts()
    {
        cosmeticNotifcation.Setup();
        championshipWidget.Refresh();
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (!Game.IsActive()) return;
        // If the leaderboards' week ends while the player is on this page, its results and the new counts are loaded.
        if (Game.instance.endSeasonRewards.isOutOfDate) AskAboutWeek();
        Game.instance.popupNotificationQueue.Update();
        presentWaits.Waiting = Game.instance.dailyLoginManager.isReadyToClaim;
        boardPlaces.OnUpdate();
        if (!offers.OnUpdate()) return;
        storeDoor.Setup();
        ShowOffer();
        // The buttons for the tournament and the event show remaining times, so they are updated.
        tournamentDoor.Refresh();
        ShowEvent(HomeEntries.Now().Newcomer);
        if (!Game.instance.tutorialManager.tutorialFirstCoreLoop) SeasonPassWidget.Setup();
    }

    /// <summary>Asks the player for his consent and for permissions. This waits until there is nothing else to show.</summary>
    private static void AskInPassing()
    {
        if (!App.IsActive()) return;
        if (UsageConsent.IsDue) UIManager.instance.dialogBoxManager.GetDialog<UsageDialogBox>()?.Show();
        else if (CareerProgress.currentSeriesID > 0) App.instance.notifications.AskForPermission();
    }

    public override void OnExit()
    {
        base.OnExit();
        if (_studio && CarRenderManager.instance is { carDisplay: { } display } cars)
        {
            display.ApplySignUITextures(null);
            cars.Disable();
        }
        banner.carRender.Release();
        if (!Game.IsActive()) return;
        Game.instance.raceQueueManager.OnMastersTournamentAutoJoined -= Refresh;
        Game.instance.raceQueueManager.OnNextRaceUpdated -= Refresh;
        Game.instance.newsManager.HeadlineChanged -= ShowHeadline;
    }

    public override NavigationButtonEvent OnBackButton() => NavigationButtonEvent.HandledByScreen;

    private void ShowCar()
    {
        if (!_studio && CarRenderManager.instance.GetPlayerLiveryData() is { } worn) (carPicture.Livery, carPicture.Series) = (CarLooks.Of(worn), CarLooks.Shape(worn));
        if (!_studio || CarRenderManager.instance is not { carDisplay: { } display } cars) return;
        cars.ShowPlayersCar();
        display.SetBackdrop((int)FrontendCarDisplay.BackdropOf(CareerProgress.currentSeriesID));
        display.SetWeather(0);
        display.ApplySignUITextures(CareerProgress.currentChampionship?.GetLogoSprite());
    }

    /// <summary>
    /// Tells the player about a car that career points have made free. If there are several, the next one follows when he comes back.
    /// </summary>
    private static void ShowNewCarNotice()
    {
        var queue = Game.instance.popupNotificationQueue;
        if (queue.IsNotificationInQueue(Notification.OnVehicleUnlocked)) return;
        if (CarRenderManager.instance.vehicleData?.Exists(car => !InventoryManager.IsVehicleOwned(car.id) && Game.instance.playerRank.HasUnlockedNewVehicle(car.racePoints)) == true)
            queue.AddNotificationToQueue(Notification.OnVehicleUnlocked);
    }

    // ---- What the buttons open ----

    public static void OnRewardsButton() => DailyLoginManager.ShowRewards();

    public static void OnGmaButton()
    {
        if (Game.instance.gmaManager.mPlayerCanSelectT7Stat) GmaManager.GotoBanSelectionScreen();
        else UIManager.instance.ChangeScreen(UIScreenType.GMAOverviewScreen);
    }

    public static void OnGarageButton() => GarageScreen.OpenWithMode(GarageScreen.Mode.Frontend);

    /// <summary>Goes straight to the search for opponents, without the calendar.</summary>
    public void TryAndGoRacing(GameModes inGameMode)
    {
        if (!RaceEventsScreen.HasTeam()) return;
        MultiplayerClient.instance.data.SetGameMode(inGameMode);
        GoRacing();
    }

    public static void GoRacing()
    {
        Game.instance.teamManager.ClearTeams();
        Game.instance.stateManager.SetState(EGameState.MultiplayerMatchmaking);
    }

    // ---- What can be entered ----

    /// <summary>Sets up all buttons from the current state of the career.</summary>
    public void SetupButtons()
    {
        var rules = HomeEntries.Now();
        GameUtility.SetActive([AllEventsDevLock, AllEventsTierInfo, RWFDevLock, RWFTierInfo], rules.Newcomer);
        GameUtility.SetActive(RewardsButton, !Game.instance.tutorialManager.tutorialFirstCoreLoop && Game.instance.dailyLoginManager.hasRewards);
        GameUtility.SetInteractable(CareerRaceButton, rules.CareerOpen);
        careerRace.Refresh();
        GameUtility.SetInteractable(RaceWithFriendsButton, rules.FriendsOpen);
        GameUtility.SetInteractable(AllEventsButton, rules.AllEventsOpen);
        GameUtility.SetInteractable(TournamentRaceButton, rules.TournamentOpen);
        GameUtility.SetActive(AllEventsButton, rules.AllEventsShown);
        TournamentButton.SetActive(rules.TournamentShown);
        tournamentDoor.SetActive(UIMastersTournamentRace.IsUnlocked);
        tournamentDoor.Refresh();
        ExhibitionButton.SetActive(rules.WaitsFor(GameModes.Exhibition));
        // If the player waits for an event, only the large entry shows it.
        _races.SetActive(rules.AllEventsShown || rules.TournamentShown || rules.WaitsFor(GameModes.Exhibition));
        _racesLine.SetActive(_races.ActiveSelf);
        LobbyActive.SetActive(rules.Lobby);
        GameUtility.SetActive(RaceWithFriendsButton, !rules.Lobby);
        TournamentRaceCountdown.SetActive(rules.WaitsFor(GameModes.Tournament));
        ExhibitionRaceCountdown.SetActive(ExhibitionButton.Node.ActiveSelf);
        CareerRaceCountdown.SetActive(rules.WaitsFor(GameModes.Championship));
        TournamentEvent.SetActive(rules.Notified || rules.Tournament && !rules.WaitsFor(GameModes.Tournament));
        ExhibitionEvent.SetActive(false);
        if (rules.Tournament) tournamentTimer.Set(Services.Current.Clock.UtcNow + Game.instance.tournamentManager.GetTournamentEndCountdown(), UITextCountdown.TextUpdateRate.Minutes);
        if (rules.Tournament)
            for (var i = 0; i < TournamentRacesResults.Length; i++)
            {
                TournamentRacesResults[i].SetActive(i < Game.instance.tournamentManager.RacesCompletedToday);
                TournamentRacesResultsCountdown[i].SetActive(i < Game.instance.tournamentManager.RacesCompletedToday);
            }
        TournamentRacesResults[0].Parent!.SetActive(rules.Tournament && Game.instance.tournamentManager.RacesCompletedToday > 0);
        GameUtility.SetActive(GmaButton, !rules.Newcomer);
        voteWaits.Waiting = Game.instance.gmaManager is { IsInPublicVoting: true, CurrentStratVoted: null };
        GameUtility.SetOptionalTextIntValue(FriendsCounter, Game.instance.facebookFriendsManager.GetFriendsCount());
        FriendsCounter.SetActive(!rules.Newcomer);

        _friends.SetLocalisedText(rules.Newcomer ? Texts.HomeOpensInTier : rules.FriendsOpen ? Texts.FriendsRow : Texts.InAnotherRace, HomeEntries.FriendsTier + 1);
        _allEvents.SetLocalisedText(rules.Newcomer ? Texts.HomeOpensInTier : Texts.AllKindsOfRaces, HomeEntries.FriendsTier + 1);
        ShowEvent(rules.Newcomer);
        ShowRaceKinds(rules);
        ShowCareer();
    }

    private void ShowRaceKinds(HomeEntries rules)
    {
        // If the player waits for a tournament race, this button shows the tournament; otherwise, it leads to all races.
        if (rules.WaitsFor(GameModes.Tournament)) TournamentButton.Node.Get<RaceKindWords>()?.Say("tournament", Theme.Hex("B48CFF"), Texts.Tournament, Texts.YourRaceStarts);
        else TournamentButton.Node.Get<RaceKindWords>()?.Say("flag", Theme.Hex("6CB6FF"), Texts.AllEvents, Texts.AllKindsOfRaces);
        ExhibitionButton.Node.Get<RaceKindWords>()?.Say("cash", Theme.Hex("8FD66B"), Texts.ExhibitionRace, Texts.ExhibitionInfo);
    }

    private void ShowCareer()
    {
        if (CareerProgress.wasPromoted || CareerProgress.wasTierPromoted) _career.SetLocalisedText(Texts.PromotedTitle);
        else if (CareerProgress.currentChampionship is not { } championship) return;
        else if (championship.IsTutorialChampionship()) _career.SetLocalisedText(championship.Name);
        else if (Game.instance.playerRank.PointsToNextRank is { } rise) _career.SetLocalisedText(Texts.PointsToPromotion, rise);
        else if (Game.instance.playerRank.IsInEndGame()) _career.SetLocalisedText(Texts.EndGameTitle);
        else _career.SetLocalisedText(Texts.PointsToPromotion, Math.Max(0, championship.PointsForPromotion - CareerProgress.GetTotalChampionshipPoints(championship)));
    }

    /// <summary>
    /// Shows the button for this week's event. It stays visible during a tournament, whose button replaces the one for all other races.
    /// </summary>
    private void ShowEvent(bool newcomer)
    {
        var (events, running) = (Game.instance.eventManager, Game.instance.eventManager.IsEventRunning());
        var about = !newcomer && (running || events.GetEventData() is { state: EventData.State.Announcement }) && Game.instance.titleDataManager.IsFeatureActive(FeatureToggle.ShowEvent) ? events.GetEventLocalData() : null;
        eventLine.SetActive(about != null);
        if (about == null) return;
        eventLine.Node.FirstBelow<Icon>()!.Name = about.logo;
        var left = GameUtility.FormatTimeSpan(running ? events.GetEventEndTimeSpan() : events.GetEventStartTimeSpan());
        eventName.Text = $"{Localisation.Localise(about.eventName)}   <color=#BFBAC6>{Localisation.Localise(running ? Texts.EndsIn : Texts.StartsIn)} {left}</color>";
    }

    private void ShowHeadline()
    {
        newsLine.SetActive(Game.instance.newsManager.Headline != null);
        if (Game.instance.newsManager.Headline is { } newest) headline.Text = newest.Title;
    }

    private void ShowOffer() => banner.SetActive(!Game.instance.tutorialManager.tutorialFirstCoreLoop && banner.UpdateState());

    private void ShowTiles()
    {
        // The tutorial's championship has neither a promotion nor leaderboards, so their buttons are hidden.
        var isTrial = CareerProgress.currentChampionship?.IsTutorialChampionship() == true;
        championshipWidget.SetActive(!isTrial);
        careerButton.SetActive(!isTrial);
        leaderboardButton.SetActive(!isTrial);
        _leaderboardLine.SetActive(!isTrial);
        storeDoor.Setup();
        offers.UpdateState();

        // Until the guided part of the tutorial is over, the page only shows the next race and the team.
        var isLed = Game.instance.tutorialManager.tutorialFirstCoreLoop;
        storeDoor.SetActive(!isLed);
        offers.SetActive(!isLed);
        ShowOffer();
        SeasonPassWidget.SetActive(!isLed);
        drivers.Refresh();
        strategies.SetActive(!isLed);
        strategies.Refresh();
        cars.Refresh();
        factory.Refresh();
        staff.Refresh();
        scoutingTile.Setup("search", Theme.Hex("D9B98A"), Texts.Scouting, "");
        scouting.Refresh();
        sponsors.Refresh();
    }
}
