/// <summary>Shown while a race is loading: the circuit, what is at stake, and the progress.</summary>
public class SessionLoadingScreen : UIScreen
{
    /// <summary>
    /// Normally passed through in this order. UpdateStates goes back to Loading if the race stops
    /// being ready, for example while the player reconnects.
    /// </summary>
    public enum State { Loading, WaitingForPlayers, WaitingForPlayersLoadingIcon }

    public Label title, loadingHint, laps, currentPointsLabel, maxPointsLabel, waitingForPlayersTimer;
    public UISessionManagerTrackDetails trackDetails;
    public UIHomeScreenCircuitDetails circuitDetails;
    public UIChampionship championshipWidget;
    public Node NotRacedObject,
        RacedObject,
        championshipMode,
        exhibitionMode,
        playWithFriendsMode,
        eventMode,
        wmcMode,
        mastersTournamentMode;
    public Node loadingContainer, waitingForPlayersContainer, loadingIcon;
    public UIPlayWithFriendsPlayerGrid pwfFriendsGrid;
    public ValueBar progress;
    public LoadingScreenCarImage carImage;
    public CircuitsMap map;
    private Node mProgressRow = null!;
    /// <summary>
    /// The readiness seen last. UpdateStates compares it with the present one, so that the
    /// countdown starts only when it changes.
    /// </summary>
    private bool mIsDoneLoading;
    private float mQueueTimer;
    /// <summary>
    /// The whole second shown last, so that the text is set only when the number changes.
    /// </summary>
    private int mQueueTimerInt;
    private State mState;
    /// <summary>
    /// The circuit now on the page. ShowCircuit runs on each update and uses this to skip work
    /// already done.
    /// </summary>
    private Career.CircuitEntry? mShownCircuit;

    /// <summary>
    /// Takes the first wait time of the first game mode, and 7 if either list is empty.
    /// </summary>
    private static float StartDelaySeconds =>
        DesignDataManager.instance.matchmakingData.DesignData.GameModesWaitTimes.FirstOrDefault()?.WaitTimes
            .FirstOrDefault()?.MaxWaitIterations ?? 7;
    private static Career.ChampionshipData? Championship =>
        Game.instance.player.playerChampionshipData.currentChampionship;

    protected override void Layout(UIBuilder ui) => ui.LayoutLoadingPage(page =>
    {
        navBarSettings = new() { showTopBar = false };
        page.Ui.Add(out map).Fill();
        page.Ui.Add(out trackDetails).At(24, 24, 860, 40);
        page.Ui.Add(out carImage).BottomRight(8, 60, 384, 384);
        circuitDetails = page.Ui.Node.Add<UIHomeScreenCircuitDetails>();
        page.Ui.Box(place =>
        {
            place.TextLine(out laps).AlongTop(23, 16, 24, 24);
            // The outline belongs to trackDetails, which fills it in its Setup, but it is placed
            // in this panel. So trackDetails has to be added before.
            place.Put("Circuit", out trackDetails.trackImage).Fill(34, 56, 34, 30);
            trackDetails.trackImage.Next = true;
        }).BottomLeft(24, 140, 300, 250).On(Surface.Panel);
        page.Ui.Column(side =>
        {
            side.Column(LayoutChampionship, 8).Pad(24).FitToContent().On(Surface.Panel).GetNode(out championshipMode);
            exhibitionMode = Mode(side, "cash", Texts.ExhibitionRace);
            playWithFriendsMode = Mode(side, "friends", Texts.RaceWithFriends);
            side.Add(out pwfFriendsGrid);
            eventMode = Mode(side, "star", Texts.Event);
            wmcMode = Mode(side, "podium", Texts.RaceEvents);
            mastersTournamentMode = Mode(side, "tournament", Texts.Tournament);
            side.Column(factsColumn =>
            {
                factsColumn.Row(circuitDetails.LayoutWeather).Height(26);
                factsColumn.Body(out loadingHint);
            }, 8).Pad(24).FitToContent().On(Surface.Panel);
        }, 16).FitToContent().Right(24, 88, 352, 400);
        page.ProgressBar(out title, out progress).GetNode(out loadingContainer);
        page.Ui.Row(waitingForPlayersRow =>
        {
            waitingForPlayersRow.Put<LoadingSpinner>("Waiting", out _).Size(96, 40).GetNode(out loadingIcon);
            waitingForPlayersRow.TextLine(out waitingForPlayersTimer, "", TextColour.Bone);
        }).BottomLeft(24, 60, 800, 40).GetNode(out waitingForPlayersContainer);
    });

    private void LayoutChampionship(UIBuilder championshipPanel)
    {
        // Added before the rows, because they store their labels and bars in its fields for its
        // Setup to fill.
        var card = championshipWidget = championshipPanel.Node.Add<UIChampionship>();
        championshipPanel.Row(row =>
        {
            row.ChampionshipLogo(out card.championshipLogo).Size(28, 28);
            row.Put("Class", out card.classBackground).Size(34, 24);
            row.Heading(out card.championshipName).Grow().ShrinkToFit(16);
        }, 12).Height(28);
        championshipPanel.Row(row =>
        {
            row.Bar(out card.pointsSlider).Grow();
            row.Text(out card.pointsLabel, "", TextStyles.NameSmall, TextColour.Soft);
        }, 12).Height(24).GetNode(out mProgressRow);
        championshipPanel.Row(best =>
        {
            best.TextLine(Texts.BestHere).Grow();
            best.Name(out currentPointsLabel);
        }).Height(24).GetNode(out RacedObject);
        championshipPanel.Row(max =>
        {
            max.TextLine(Texts.PointsToWin).Grow();
            max.Name(out maxPointsLabel);
        }).Height(24).GetNode(out NotRacedObject);
    }

    /// <summary>
    /// Returns the node of the whole panel, so that OnEnter can show just the one for the current
    /// mode.
    /// </summary>
    private static Node Mode(UIBuilder side, string iconName, string name)
    {
        side.Row(row =>
        {
            row.Icon(iconName, 26);
            row.Heading(name).Grow();
        }, 12).Pad(24, 16, 24, 16).FitToContent().On(Surface.Panel).GetNode(out var mode);
        return mode;
    }

    public override void PlayScreenTransition() { }

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        if (World.Current.HasWindow && CarRenderManager.instance is { isLoaded: true, carDisplay: { } carDisplay }
            && Game.instance.player.team.GetLiveryData() is { } livery)
            carDisplay.PrerenderCarsForRacePages(livery);
        // Forgets the last circuit, so that ShowCircuit fills the page even if the next race is on
        // the same one. The bar is reset too, as OnUpdate only lets it rise.
        mShownCircuit = null;
        progress.Value = 0;
        var mode = MultiplayerClient.instance.data.mGameMode;
        // Also checks that there is a championship, which is what allows the call further down to
        // treat it as not null.
        championshipMode.SetActive(mode == GameModes.Championship && Championship != null);
        exhibitionMode.SetActive(mode == GameModes.Exhibition);
        playWithFriendsMode.SetActive(mode == GameModes.PlayWithFriends);
        pwfFriendsGrid.SetActive(mode == GameModes.PlayWithFriends && PlayWithFriends.IsPlayerInLobby());
        if (pwfFriendsGrid.Node.IsSelfActive) pwfFriendsGrid.Setup();
        // Makes the car smaller if the list of friends is shown next to it.
        if (pwfFriendsGrid.Node.IsSelfActive)
            carImage.Node.Rect.PlaceBottomRight(50, 36, 300, 300);
        else
            carImage.Node.Rect.PlaceBottomRight(8, 60, 384, 384);
        eventMode.SetActive(mode == GameModes.Event);
        if (mode == GameModes.Event) Game.instance.eventManager.ShowEventName(eventMode);
        wmcMode.SetActive(mode == GameModes.WMC);
        mastersTournamentMode.SetActive(mode == GameModes.Tournament);
        title.SetLocalisedText(mode == GameModes.Championship ? Texts.ToChampionshipRace : Texts.LoadingRace);
        if (championshipMode.IsSelfActive) ShowChampionshipProgress(Championship!);
        ShowCircuit();
        SetState(State.Loading);
        // Forced, because the readiness may be the same as on the last visit. Without this, a race
        // that is already loaded would not start a new countdown.
        UpdateStates(true);
    }

    private void ShowChampionshipProgress(Career.ChampionshipData championship)
    {
        championshipWidget.Setup(championship);
        // The tutorial's championship ends after its races, not at a number of points, so there is no progress to show.
        mProgressRow.SetActive(!championship.IsTutorialChampionship());
        var progress = Game.instance.player.playerChampionshipData;
        // Hides the player's best result in this race if he is in the top tier,
        // because its circuits change every day, and his rank is more important there.
        var isInTopTier = Game.instance.playerRank.IsInEndGame();
        // The race index starts at 0, so a result exists only if the list is longer than it: two
        // results cover index 1 but not 2. Without a list, the comparison is false.
        var hasResultForCurrentRace = progress.GetChampionshipResultsList(championship)?.Count > progress.raceIndex;
        RacedObject.SetActive(hasResultForCurrentRace && !isInTopTier);
        // Outside the top tier, exactly one of the two rows is visible. In the top tier, both are
        // hidden.
        NotRacedObject.SetActive(!hasResultForCurrentRace && !isInTopTier);
        maxPointsLabel.Text = $"{Game.instance.seriesManager.GetMaxAvailablePointsForChampionship(championship)}";
        // Reuses the text of the label above, so that one has to be set first.
        currentPointsLabel.Text = $"{progress.GetBestResultForCurrentRace()} / {maxPointsLabel.Text}";
    }

    /// <summary>
    /// Shows the circuit as soon as the match server has named it, which may be while the race already loads.
    /// </summary>
    private void ShowCircuit()
    {
        var details = Game.instance.sessionManager.mEventDetails;
        // Returns early while the circuit isn't known, and later while it is unchanged, which
        // makes the call on each update cheap.
        if (details?.circuit is not { } circuit || circuit == mShownCircuit) return;
        mShownCircuit = circuit;
        map.Show((int)circuit.CircuitEnum, false);
        trackDetails.Setup();
        var mode = MultiplayerClient.instance.data.mGameMode;
        // The event's championship is passed only in an event, and the chance of rain only in a
        // lobby with friends. In other modes both are null.
        circuitDetails.Setup(
            Game.instance.circuitManager.GetCircuitByLocationNameLayout(circuit.CircuitEnum, circuit.Layout),
            mode == GameModes.Event ? Game.instance.eventManager.GetEventChampionshipData() : null,
            mode == GameModes.PlayWithFriends && PlayWithFriends.IsPlayerInLobby()
                ? LobbyTexts.GetRainChance(PlayWithFriends.instance.lobbyManager.dataManager.GetRaceDetails()
                    .GetWeatherSetupType())
                : null);
        laps.SetLocalisedText(Texts.LapCount, details.lapCount);
        loadingHint.SetLocalisedText(circuit.Tip);
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (!Game.IsActive()) return;
        ShowCircuit();
        UpdateStates(false);
        // Once the app has left the loading state there is no progress to ask for, so the bar
        // heads for its end.
        var target = App.IsActive() && App.instance.stateManager.currentState is LoadingAssetsState loadingState
            ? loadingState.GetLoadingProgressNormalised01()
            : 1;
        // The bar rises by at most Clock.Delta per update and doesn't fall. From .4 with a target
        // of .9 and a delta of .02 it goes to .42; if the target drops to .1, it stays at .4.
        progress.Value = Math.Max(progress.Value, Math.Min(target, progress.Value + Clock.Delta));
    }

    /// <summary>
    /// Shows the progress of loading, then the seconds until the start.
    /// If other players take longer, an icon shows that the game waits.
    /// </summary>
    public void UpdateStates(bool force)
    {
        if (!App.IsActive()) return;
        var done = RaceLoader.instance.IsReady && !MultiplayerClient.instance.data.mIsReconnectingToRace;
        if (force || done != mIsDoneLoading)
        {
            mIsDoneLoading = done;
            if (done)
            {
                mQueueTimer = StartDelaySeconds;
                // Differs from the first second of the countdown, so the text is set at once and
                // doesn't keep the number of the last race.
                mQueueTimerInt = -1;
            }
            SetState(done ? State.WaitingForPlayers : State.Loading);
        }
        if (!mIsDoneLoading || mState == State.WaitingForPlayersLoadingIcon) return;
        // Tested before the time is subtracted, so the icon appears one update after the countdown
        // has run out. The rest of the method still runs this once, and the return above stops it
        // from then on.
        if (mQueueTimer <= 0) SetState(State.WaitingForPlayersLoadingIcon);
        mQueueTimer -= Clock.RealDelta;
        // The cast cuts off the fraction, so a delay of 7 shows 6 as soon as any time has passed,
        // and 0 during the last second.
        if ((int)mQueueTimer == mQueueTimerInt) return;
        mQueueTimerInt = (int)mQueueTimer;
        waitingForPlayersTimer.SetLocalisedText(Texts.StartingIn, Math.Max(0, mQueueTimerInt));
    }

    /// <summary>
    /// Sets all four nodes from the state alone, so it can be called in any order and repeatedly.
    /// The two containers are never visible together, nor are the icon and the countdown.
    /// </summary>
    public void SetState(State inState)
    {
        mState = inState;
        loadingContainer.SetActive(inState == State.Loading);
        waitingForPlayersContainer.SetActive(inState != State.Loading);
        loadingIcon.SetActive(inState == State.WaitingForPlayersLoadingIcon);
        waitingForPlayersTimer.SetActive(inState != State.WaitingForPlayersLoadingIcon);
    }
}

/// <summary>The circuit of the current race.</summary>
public class UISessionManagerTrackDetails : UIElement
{
    public Label trackName;
    public Flag trackFlag;
    [IntentionallyNull("The page places it.")]
    public CircuitOutlineGraphic trackImage;

    protected override void Layout(UIBuilder ui)
    {
        ui.Flag(out trackFlag, 36).At(0, 8, 36, 25);
        ui.Title(out trackName).Fill(48);
    }

    public void Setup()
    {
        // Without a circuit, the name, flag and outline keep what they showed before. ShowCircuit
        // calls this only once the circuit is known.
        if (Game.instance.sessionManager.mEventDetails?.circuit is not { } circuit) return;
        trackName.SetLocalisedText(circuit.Name);
        trackFlag?.SetNationality(circuit.Country);
        // The outline is placed by the page and not by Layout here, so it may be missing.
        if (trackImage != null) trackImage.Outline = CircuitDetailsLookup.GetOutline(circuit);
    }
}
