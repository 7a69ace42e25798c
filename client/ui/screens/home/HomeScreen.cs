/*
 * Drives the player's main page between races. OnStart wires the buttons once and fixes how the
 * car is shown; each OnEnter then shows the car, requests results and standings, and subscribes to
 * the race queue and the news, and OnExit undoes this. Refresh redraws the page from the managers
 * behind Game.instance, and those subscriptions call it again when the next race changes. OnUpdate
 * polls what changes with time, such as badges, offers and countdowns. Nearly all of this needs a
 * loaded game with championship data, so the entry points test for that first.
 */
using Career;
using Notification = PopupNotificationQueue.NotificationType;

/// <summary>The home screen: the player's car, the next race, and buttons to all pages about his team.</summary>
public partial class HomeScreen : UIScreen
{
    public const int tutorialStepFirstSandboxFinished = -1773540879;

    public UIPlayerProfileWidget playerDetails;
    public UIHomeScreenStore storeButton;
    public HomeScreenShopOffers offers;
    public UIHomeScreenDynamicBanner banner;
    /// <summary>
    /// Differs only in case from TournamentButton below. This one is shown if
    /// UIMastersTournamentRace.IsUnlocked, the other if RaceAvailability.ShouldShowTournament.
    /// </summary>
    public UIHomeScreenTournamentButton tournamentButton;
    public NotificationBadge voteBadge, dailyRewardBadge;
    public UIHomeScreenChampionshipWidget championshipWidget;
    public UIHomeScreenCosmeticNotification cosmeticNotifcation;
    public Button RewardsButton,
        GmaButton,
        GarageButton,
        CareerRaceButton,
        AllEventsButton,
        TournamentRaceButton,
        RaceWithFriendsButton,
        careerButton,
        leaderboardButton;
    public Node CareerRaceCountdown,
        AllEventsDevLock,
        AllEventsTierInfo,
        TournamentEvent,
        TournamentRaceCountdown,
        ExhibitionEvent,
        ExhibitionRaceCountdown,
        RWFDevLock,
        RWFTierInfo,
        LobbyActive;
    public Label RaceTrackText, FriendsCounter;
    public UITextCountdown tournamentTimer;
    public UIHomeScreenCareerButton careerRace;
    public UIHomeScreenRaceButton TournamentButton, ExhibitionButton;
    /// <summary>
    /// The two arrays run in parallel: SetupButtons indexes both by the length of the first, so the
    /// second must be at least as long. The first needs an element, because its parent node is
    /// looked up through index 0.
    /// </summary>
    public Node[] TournamentRacesResults, TournamentRacesResultsCountdown;
    public UIHomeScreenSeasonPassWidget SeasonPassWidget;
    public Tile driversTile, carTile, factoryTile, staffTile, scoutingTile, sponsorsTile;
    public UIHomeScreenDrivers drivers;
    public UIHomeScreenStrategies strategies;
    public UIHomeScreenScouting scoutingWidget;
    public UIHomeScreenSponsors sponsors;
    public UIHomeScreenHQWidget factoryTileWidget;
    public UIHomeScreenStaffButton staff;
    public UIHomeScreenCarButton carTileWidget;
    public CarPicture carImage;
    public Button playerButton, newsButton, eventButton;
    public Label headline, eventName;
    public UIHomeScreenLeaderboardController leaderboardController;
    /// <summary>
    /// These start as null and are used without null checks, so they must be assigned before
    /// SetupButtons first runs.
    /// </summary>
    private Label _allEventsButtonText = null!,
        _raceWithFriendsButtonText = null!,
        _careerButtonText = null!,
        _leaderboardButtonText = null!;
    private Node _leaderboardSeparator = null!, _raceButtons = null!, _racesSeparator = null!;

    /// <summary>
    /// Set once in OnStart, so that ShowCar and OnExit agree on whether the 3D studio or the image
    /// is in use.
    /// </summary>
    private bool _isCarIn3D;

    /// <summary>
    /// Looked up anew on each use, so it follows a change of player. It needs a loaded game, and
    /// its data can still be null, which OnEnter and Refresh check.
    /// </summary>
    private static PlayerChampionship ChampionshipProgress => Game.instance.player.playerChampionshipData;

    public override void OnStart()
    {
        base.OnStart();
        RewardsButton.Clicked.Add(OnRewardsButton);
        GmaButton.Clicked.Add(OnGmaButton);
        GarageButton.Clicked.Add(OnGarageButton);
        AllEventsButton.Clicked.Add(UIHomeScreenExhibitionButton.OnButton);
        RaceWithFriendsButton.Clicked.Add(UIHomeScreenRaceButton.OpenRaceWithFriends);
        newsButton.Clicked.Add(() => Game.instance.newsManager.ShowNews(true, Game.instance.newsManager.Headline));
        // The lambda asks for the event's state at the moment of the click, so the target stays
        // right if an event starts or ends after OnStart.
        eventButton.Clicked.Add(() => UIManager.instance.ChangeScreen(Game.instance.eventManager.IsEventRunning()
            ? UIScreenType.EventsScreen
            : UIScreenType.RaceEventsScreen));
        OpenOnClick(playerButton, UIScreenType.PlayerScreen);
        // The top tier has ranks instead of a next tier, so the button then opens the page of ranks.
        careerButton.Clicked.Add(() => UIManager.instance.ChangeScreen(
            Game.instance.playerRank.IsInEndGame() && !ChampionshipProgress.wasTierPromoted
                ? UIScreenType.RankOverviewScreen
                : UIScreenType.SeriesSelectScreen));
        OpenOnClick(leaderboardButton, UIScreenType.LeaderboardScreen);
        OpenOnClick(driversTile.button, UIScreenType.DriverScreen);
        OpenOnClick(carTile.button, UIScreenType.CarScreen);
        OpenOnClick(factoryTile.button, UIScreenType.HQScreen);
        OpenOnClick(staffTile.button, UIScreenType.HireStaffScreen);
        OpenOnClick(scoutingTile.button, UIScreenType.ScoutingScreen);
        OpenOnClick(sponsorsTile.button, UIScreenType.SponsorsScreen);

        // Shows the car in the 3D studio if there is one, otherwise as an image.
        _isCarIn3D = CarShowcase.IsLive;
        if (_isCarIn3D) backgroundType = UIBackground.Type.Scene;
        carImage.SetActive(!_isCarIn3D);

        static void OpenOnClick(Button button, UIScreenType screen) =>
            button.Clicked.Add(() => UIManager.instance.ChangeScreen(screen));
    }

    public override void OnEnter()
    {
        base.OnEnter();
        // Without a complete game, the setup is skipped but the startup is still reported as
        // complete below. If a tutorial lesson resumes, TryEnterHomeScreen returns false and that
        // report is left out.
        if (Game.IsActiveAndComplete() && ChampionshipProgress.data != null && !TryEnterHomeScreen()) return;
        if (App.IsActive()) App.instance.OnStartupComplete();
    }

    /// <returns>False if an interrupted tutorial lesson continues, so that the player has to leave this page.</returns>
    private bool TryEnterHomeScreen()
    {
        ShowCar();
        RequestSeasonResultsAndStandings();
        banner.Setup();
        Game.instance.newsManager.RefreshHeadline();
        ShowNewCarNotice();
        // Subscribes before TryResumeTutorial, which can make the player leave this page: OnExit
        // then finds the handlers in place to remove. Each handler added here needs its
        // counterpart there.
        Game.instance.raceQueueManager.OnMastersTournamentAutoJoined += Refresh;
        Game.instance.raceQueueManager.OnNextRaceUpdated += Refresh;
        Game.instance.newsManager.HeadlineChanged += ShowHeadline;
        Game.instance.player.team.RefreshTraits();
        // Returns before the popup queue is told about the page, so that neither its notices nor
        // the consent question are started over a resumed lesson.
        if (Game.instance.tutorialManager.TryResumeTutorial()) return false;
        Game.instance.popupNotificationQueue.OnHomeScreenOpened(AskForTrackingOrNotificationConsent);
        return true;
    }

    public override void Refresh()
    {
        base.Refresh();
        // Refresh is also an event handler, so it can't rely on the check in OnEnter. Much of what
        // follows reads the championship's data.
        if (!Game.IsActiveAndComplete() || ChampionshipProgress.data == null) return;
        TournamentButton.Refresh();
        ExhibitionButton.Refresh();
        SetupButtons();
        playerDetails.SetupPlayer();
        RefreshCareerWidgets();
        ShowTiles();
        ShowHeadline();
        if (!Game.instance.tutorialManager.tutorialFirstCoreLoop) SeasonPassWidget.Setup();
    }

    /// <summary>
    /// Called on entering the page, and from OnUpdate when the season's results are out of date.
    /// The first call comes regardless of that flag, hence the check inside.
    /// </summary>
    private void RequestSeasonResultsAndStandings()
    {
        if (Game.instance.seasonRewardsManager.isOutOfDate) Game.instance.seasonRewardsManager.CheckForSeasonResults();
        // The career widgets are passed as a callback, so that they are drawn again once the
        // statistics have been refreshed.
        CareerStatistics.Refresh(RefreshCareerWidgets);
        leaderboardController.OnEnter();
    }

    private void RefreshCareerWidgets()
    {
        cosmeticNotifcation.Setup();
        championshipWidget.Refresh();
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (!Game.IsActive()) return;
        // If a week of the leaderboards ends while the player is on this page, requests the week's results.
        if (Game.instance.seasonRewardsManager.isOutOfDate) RequestSeasonResultsAndStandings();
        // The popup queue is advanced from here, frame by frame, while this page is updated.
        Game.instance.popupNotificationQueue.Update();
        dailyRewardBadge.Waiting = Game.instance.dailyLoginManager.isReadyToClaim;
        leaderboardController.OnUpdate();
        // The offers set the pace for the rest: as long as their OnUpdate returns false, the store
        // button, banner, event and season pass stay as they are. Anything that must react in each
        // frame belongs above this line.
        if (!offers.OnUpdate()) return;
        storeButton.Setup();
        ShowOffer();
        // Updates the buttons for the tournament and the event, because they show remaining times.
        tournamentButton.Refresh();
        ShowEvent(RaceAvailability.GetCurrent().AreRacesWithFriendsLocked);
        if (!Game.instance.tutorialManager.tutorialFirstCoreLoop) SeasonPassWidget.Setup();
    }

    /// <summary>
    /// Asks whether the game may record how it is played or, if
    /// the player has answered that, whether it may notify him.
    /// </summary>
    private static void AskForTrackingOrNotificationConsent()
    {
        if (!App.IsActive()) return;
        // Asks at most one question per call. Consent to recording comes first; permission to
        // notify is requested only if that needs no asking and the player's series ID is above 0,
        // so not in series 0.
        if (UsageConsent.ShouldAskForConsent)
            UIManager.instance.dialogBoxManager.GetDialog<UsageConsentDialogBox>()?.Show();
        else if (ChampionshipProgress.currentSeriesID > 0) App.instance.notifications.AskForPermission();
    }

    public override void OnExit()
    {
        base.OnExit();
        // The pattern matches only if both the render manager and its car display exist. The sign
        // textures that ShowCar applied are cleared before the manager is disabled.
        if (_isCarIn3D && CarRenderManager.instance is { carDisplay: { } carDisplay } carRenderManager)
        {
            carDisplay.ApplySignUITextures(null);
            carRenderManager.Disable();
        }
        // Released before the check below, so that it also happens when no game is active any
        // more.
        banner.carRender.Release();
        if (!Game.IsActive()) return;
        // Handlers left behind would make Refresh run twice per event after the next visit.
        // Removing one that was never added does nothing, so this also suits an OnEnter that
        // skipped the setup.
        Game.instance.raceQueueManager.OnMastersTournamentAutoJoined -= Refresh;
        Game.instance.raceQueueManager.OnNextRaceUpdated -= Refresh;
        Game.instance.newsManager.HeadlineChanged -= ShowHeadline;
    }

    /// <summary>
    /// Reports the press as handled without doing anything itself.
    /// </summary>
    public override NavigationButtonEvent OnBackButton() => NavigationButtonEvent.HandledByScreen;

    private void ShowCar()
    {
        // Image mode: if there is no livery data, the picture keeps the look it had.
        if (!_isCarIn3D && CarRenderManager.instance.GetPlayerLiveryData() is { } playerLivery)
            carImage.Livery = CarAppearanceLookup.GetLiveryLook(playerLivery);
        // From here on only the 3D studio is meant. Image mode leaves here, as does a studio whose
        // manager or display is missing.
        if (!_isCarIn3D || CarRenderManager.instance is not { carDisplay: { } carDisplay } carRenderManager) return;
        carRenderManager.ShowPlayersCar();
        carDisplay.SetBackdrop((int)FrontendCarDisplay.GetBackdropOfSeries(ChampionshipProgress.currentSeriesID));
        carDisplay.SetWeather(0);
        // Without a current championship this passes null, the same value with which OnExit clears
        // the signs.
        carDisplay.ApplySignUITextures(ChampionshipProgress.currentChampionship?.GetLogoSprite());
    }

    /// <summary>
    /// Tells the player about a car that he can now get for free, because he has enough career points. If there are
    /// several such cars, he hears about the next one when he returns to this page.
    /// </summary>
    private static void ShowNewCarNotice()
    {
        var queue = Game.instance.popupNotificationQueue;
        // One waiting notice is enough. Without this check, each visit to the page could add
        // another.
        if (queue.IsNotificationInQueue(Notification.OnVehicleUnlocked)) return;
        // Looks for one car that is not owned and whose points the player has reached; the search
        // stops at the first. If the vehicle list is null, the comparison with true makes the
        // condition false and no notice is queued.
        if (CarRenderManager.instance.vehicleData?.Exists(car => !InventoryManager.IsVehicleOwned(car.id)
            && Game.instance.playerRank.HasUnlockedNewVehicle(car.racePoints)) == true)
            queue.AddNotificationToQueue(Notification.OnVehicleUnlocked);
    }

    // ---- What the buttons open ----

    public static void OnRewardsButton() => DailyLoginManager.TryShowRewards();

    public static void OnGmaButton() => GmaManager.GotoBanSelectionScreen();

    public static void OnGarageButton() => GarageScreen.OpenWithMode(GarageScreen.Mode.Frontend);

    /// <summary>Goes straight to the search for opponents, without the calendar.</summary>
    public void TryAndGoRacing(GameModes inGameMode)
    {
        if (!RaceEventsScreen.AreBothCarsReadyToRace()) return;
        // The mode has to be set before GoRacing, which switches straight to matchmaking.
        MultiplayerClient.instance.data.SetGameMode(inGameMode);
        GoRacing();
    }

    /// <summary>
    /// Checks neither the cars nor the game mode, so callers have to settle both beforehand, as
    /// TryAndGoRacing does.
    /// </summary>
    public static void GoRacing()
    {
        Game.instance.teamManager.ClearTeams();
        Game.instance.stateManager.SetState(EGameState.MultiplayerMatchmaking);
    }

    // ---- Which buttons are shown and enabled ----

    /// <summary>Sets up all buttons from the current state of the career.</summary>
    public void SetupButtons()
    {
        // Fetched once and handed on to ShowEvent and ShowRaceKinds, so that all buttons are set
        // from the same object.
        var availableRaces = RaceAvailability.GetCurrent();
        GameUtility.SetActive([AllEventsDevLock, AllEventsTierInfo, RWFDevLock, RWFTierInfo],
            availableRaces.AreRacesWithFriendsLocked);
        GameUtility.SetActive(RewardsButton,
            !Game.instance.tutorialManager.tutorialFirstCoreLoop && Game.instance.dailyLoginManager.hasRewards);
        GameUtility.SetInteractable(CareerRaceButton, availableRaces.CanRaceInCareer);
        careerRace.Refresh();
        GameUtility.SetInteractable(RaceWithFriendsButton, availableRaces.CanRaceWithFriends);
        GameUtility.SetInteractable(AllEventsButton, availableRaces.CanOpenEventsPage);
        GameUtility.SetInteractable(TournamentRaceButton, availableRaces.CanRaceInTournament);
        // Visibility and interactivity are separate answers: the button can be visible and yet
        // disabled.
        GameUtility.SetActive(AllEventsButton, availableRaces.ShouldShowEventsPageButton);
        TournamentButton.SetActive(availableRaces.ShouldShowTournament);
        tournamentButton.SetActive(UIMastersTournamentRace.IsUnlocked);
        tournamentButton.Refresh();
        ExhibitionButton.SetActive(availableRaces.IsQueuedFor(GameModes.Exhibition));
        // Hides these buttons if the player waits for a race of an
        // event, because the large button already shows that race.
        _raceButtons.SetActive(availableRaces.ShouldShowEventsPageButton || availableRaces.ShouldShowTournament
            || availableRaces.IsQueuedFor(GameModes.Exhibition));
        // Reads back the state just set, so it must stay below the line that sets _raceButtons.
        // The exhibition countdown further down depends on ExhibitionButton in the same way.
        _racesSeparator.SetActive(_raceButtons.IsSelfActive);
        LobbyActive.SetActive(availableRaces.Lobby);
        GameUtility.SetActive(RaceWithFriendsButton, !availableRaces.Lobby);
        TournamentRaceCountdown.SetActive(availableRaces.IsQueuedFor(GameModes.Tournament));
        ExhibitionRaceCountdown.SetActive(ExhibitionButton.Node.IsSelfActive);
        CareerRaceCountdown.SetActive(availableRaces.IsQueuedFor(GameModes.Championship));
        // Shown whenever auto entry is on. Otherwise it needs a tournament for which the player is
        // not queued yet; once he is queued, TournamentRaceCountdown takes over.
        TournamentEvent.SetActive(availableRaces.IsAutoEntryOn
            || (availableRaces.Tournament && !availableRaces.IsQueuedFor(GameModes.Tournament)));
        ExhibitionEvent.SetActive(false);
        // The timer takes an end time, not a duration, so the remaining time is added to the
        // current UTC time: at 10:00 with 2.5 hours left, it is set to 12:30.
        if (availableRaces.Tournament)
            tournamentTimer.Set(
                Services.Current.Clock.UtcNow + Game.instance.tournamentManager.GetTournamentEndCountdown(),
                UITextCountdown.TextUpdateRate.Minutes);
        if (availableRaces.Tournament)
            for (var i = 0; i < TournamentRacesResults.Length; i++)
            {
                // With two races completed today, the nodes at index 0 and 1 are shown and the
                // rest hidden. More completed races than nodes simply show all nodes.
                TournamentRacesResults[i].SetActive(i < Game.instance.tournamentManager.RacesCompletedToday);
                TournamentRacesResultsCountdown[i].SetActive(i < Game.instance.tournamentManager.RacesCompletedToday);
            }
        // Hides the node that holds the first result when there is nothing to show, which is why
        // the loop above can be skipped without a tournament.
        TournamentRacesResults[0].Parent!.SetActive(availableRaces.Tournament
            && Game.instance.tournamentManager.RacesCompletedToday > 0);
        GameUtility.SetActive(GmaButton, !availableRaces.AreRacesWithFriendsLocked);
        // Waiting only while a public vote is on and the player hasn't voted. A missing manager
        // fails the pattern and gives false.
        voteBadge.Waiting = Game.instance.gmaManager is { IsInPublicVoting: true, CurrentStratVoted: null };
        GameUtility.SetOptionalTextIntValue(FriendsCounter, Game.instance.facebookFriendsManager.GetFriendsCount());
        // Comes after the count is written, so that the tier lock has the last word on whether the
        // counter is visible.
        FriendsCounter.SetActive(!availableRaces.AreRacesWithFriendsLocked);

        // The lock is tested first, so that a player below the required tier reads when the races
        // open rather than that he is in another race.
        var raceWithFriendsText = availableRaces.AreRacesWithFriendsLocked ? Texts.HomeOpensInTier
            : availableRaces.CanRaceWithFriends ? Texts.FriendsRow
            : Texts.InAnotherRace;
        // Tiers count from 0 in the code and from 1 on the page, so an unlock tier of 1 is shown
        // as 2.
        _raceWithFriendsButtonText.SetLocalisedText(raceWithFriendsText,
            RaceAvailability.RacesWithFriendsUnlockTier + 1);
        _allEventsButtonText.SetLocalisedText(
            availableRaces.AreRacesWithFriendsLocked ? Texts.HomeOpensInTier : Texts.AllKindsOfRaces,
            RaceAvailability.RacesWithFriendsUnlockTier + 1);
        ShowEvent(availableRaces.AreRacesWithFriendsLocked);
        ShowRaceKinds(availableRaces);
        ShowCareerProgress();
    }

    private void ShowRaceKinds(RaceAvailability availableRaces)
    {
        // TournamentButton opens the page with all events, and usually says so. While the player waits for a tournament
        // race, the button shows this race instead.
        if (availableRaces.IsQueuedFor(GameModes.Tournament))
            TournamentButton.Node.Get<RaceButtonContent>()?.ShowRaceKind("tournament", Theme.FromHex("B48CFF"),
                Texts.Tournament, Texts.YourRaceStarts);
        else
            TournamentButton.Node.Get<RaceButtonContent>()?.ShowRaceKind("flag", Theme.FromHex("6CB6FF"),
                Texts.AllEvents, Texts.AllKindsOfRaces);
        // Set even while the button is hidden, so its content is ready when the player is queued
        // for an exhibition race.
        ExhibitionButton.Node.Get<RaceButtonContent>()?.ShowRaceKind("cash", Theme.FromHex("8FD66B"),
            Texts.ExhibitionRace, Texts.ExhibitionInfo);
    }

    /// <summary>
    /// The first case that fits wins. A promotion hides any points; without a championship the old
    /// text stays; the tutorial shows its name. Then come the points to the next rank, the end game
    /// without a next rank, and last the points missing in the championship: 100 needed and 70
    /// scored gives 30, while 110 scored gives 0 instead of -10.
    /// </summary>
    private void ShowCareerProgress()
    {
        if (ChampionshipProgress.wasPromoted || ChampionshipProgress.wasTierPromoted)
            _careerButtonText.SetLocalisedText(Texts.PromotedTitle);
        else if (ChampionshipProgress.currentChampionship is not { } championship)
            return;
        else if (championship.IsTutorialChampionship())
            _careerButtonText.SetLocalisedText(championship.Name);
        else if (Game.instance.playerRank.PointsToNextRank is { } pointsToNextRank)
            _careerButtonText.SetLocalisedText(Texts.PointsToPromotion, pointsToNextRank);
        else if (Game.instance.playerRank.IsInEndGame())
            _careerButtonText.SetLocalisedText(Texts.EndGameTitle);
        else
            _careerButtonText.SetLocalisedText(Texts.PointsToPromotion,
                Math.Max(0,
                    championship.PointsForPromotion - ChampionshipProgress.GetTotalChampionshipPoints(championship)));
    }

    /// <summary>
    /// Shows the button for this week's event if an event is running
    /// or announced. Players in the first tier don't see it.
    /// </summary>
    private void ShowEvent(bool areEventsLocked)
    {
        var events = Game.instance.eventManager;
        var running = Game.instance.eventManager.IsEventRunning();
        // Null hides the button. That happens if events are locked for the player's tier, if none
        // is running or announced, if the feature is switched off, or if there is no local data
        // for the event.
        var currentEvent = !areEventsLocked
            && (running || events.GetEventData() is { state: EventData.State.Announcement })
            && Game.instance.titleDataManager.IsFeatureActive(FeatureToggle.ShowEvent)
                ? events.GetEventLocalData()
                : null;
        eventButton.SetActive(currentEvent != null);
        if (currentEvent == null) return;
        eventButton.Node.GetFirstBelow<Icon>()!.Name = currentEvent.logo;
        // A running event counts down to its end, an announced one to its start. OnUpdate repeats
        // this method, which keeps the time current.
        var left = GameUtility.FormatTimeSpan(running ? events.GetEventEndTimeSpan() : events.GetEventStartTimeSpan());
        eventName.Text =
            $"{Localisation.Localise(currentEvent.eventName)}   <color=#BFBAC6>{Localisation.Localise(running ? Texts.EndsIn : Texts.StartsIn)} {left}</color>";
    }

    /// <summary>
    /// Runs on Refresh and whenever the headline changes. Without a headline the button is hidden
    /// and the label keeps its previous text.
    /// </summary>
    private void ShowHeadline()
    {
        newsButton.SetActive(Game.instance.newsManager.Headline != null);
        if (Game.instance.newsManager.Headline is { } newestNewsItem) headline.Text = newestNewsItem.Title;
    }

    /// <summary>
    /// During the first lessons the &amp;&amp; stops before banner.UpdateState, so the banner is
    /// hidden without being updated. Later, the result of that call decides.
    /// </summary>
    private void ShowOffer() =>
        banner.SetActive(!Game.instance.tutorialManager.tutorialFirstCoreLoop && banner.UpdateState());

    private void ShowTiles()
    {
        // The tutorial's championship has neither a promotion nor leaderboards, so their buttons are hidden.
        var isTutorialChampionship = ChampionshipProgress.currentChampionship?.IsTutorialChampionship() == true;
        // If there is no current championship, the comparison above yields false, and these
        // widgets are shown as in a normal career.
        championshipWidget.SetActive(!isTutorialChampionship);
        careerButton.SetActive(!isTutorialChampionship);
        leaderboardButton.SetActive(!isTutorialChampionship);
        _leaderboardSeparator.SetActive(!isTutorialChampionship);
        storeButton.Setup();
        offers.UpdateState();

        // During the first lessons of the tutorial, the page only shows the next race and the team.
        var isInFirstTutorialLessons = Game.instance.tutorialManager.tutorialFirstCoreLoop;
        storeButton.SetActive(!isInFirstTutorialLessons);
        offers.SetActive(!isInFirstTutorialLessons);
        ShowOffer();
        SeasonPassWidget.SetActive(!isInFirstTutorialLessons);
        // The tiles for drivers, car and staff also poll their own state between refreshes, and
        // the factory's updates its timers. Strategies and scouting have no such check, so they
        // depend on this call.
        drivers.Refresh();
        strategies.SetActive(!isInFirstTutorialLessons);
        // Refreshed even while hidden, so that the cards are up to date when the first lessons
        // end.
        strategies.Refresh();
        carTileWidget.Refresh();
        factoryTileWidget.Refresh();
        staff.Refresh();
        // This tile is set up here because scoutingWidget.Refresh writes just the label with the
        // number of drivers. The drivers, car, factory and staff widgets set up their tiles in
        // their own Refresh.
        scoutingTile.Setup("search", Theme.FromHex("D9B98A"), Texts.Scouting, "");
        scoutingWidget.Refresh();
        sponsors.Refresh();
    }
}
