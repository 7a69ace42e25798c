/// <summary>The room before a race with friends: who is in it, who is ready, and which race comes next.</summary>
public class LobbyScreen : UIScreen, IPWFLobbyEvents
{
    public const int MaxPlayers = PlayWithFriends_GroupManager.maxPlayers;
    private const float Fade = .5f;

    public UILobbyRaceDetails raceDetails;
    public UILobbyMembersDetails membersPanel;
    public UILobbyMembersReady readyMemberCount;
    public RoomCodeGraphic lobbyCode;
    public Button raceButton, chatButton, shareCodeButton;
    public Toggle readyToggle, friendsOnly, fillWithBotsToggle;
    public Label notReadyLabel;
    public Node hostOptions, readyObject;
    private IPWFLobbyManager? mLobbyManager;
    private bool playerWasHost, mIsStartingRace;

    private static Button? LeaveButton => CurrentNavigationBars?.frontendTopBar.lobbyCancelButton;
    private static PlayWithFriends FriendsLobby => PlayWithFriends.instance;
    private static UIDialogBoxManager DialogManager => UIManager.instance.dialogBoxManager;

    protected override void Layout(UIBuilder ui) => ui.LayoutStaggeredGridPage(page =>
    {
        screenName = Texts.RaceWithFriends;
        navBarSettings = new()
        {
            showContinueButton = false, showCalendarButton = false, showMoney = false, showTokens = false,
            showStoreButton = false
        };
        page.LayoutProgressRow(row =>
        {
            row.Put("Code", out lobbyCode).Size(420, 56);
            row.Button(out shareCodeButton, Texts.CopyLink, kind: ButtonKind.Outlined).Height(44);
            row.Button(out chatButton, Texts.SaySomething, "chat", ButtonKind.Outlined).Height(44);
            row.Space();
            row.Add(out readyMemberCount).Size(220, 64);
        });
        page.LayoutFeaturedItem(panel => panel.Add(out raceDetails).Fill());
        page.Ui.Add(out membersPanel).Fill(444, 176, 0, 96);
        page.Ui.Row(options =>
        {
            options.Switch(out friendsOnly);
            options.TextLine(Texts.FriendsOnly, TextColour.Bone).ShrinkToFit(13).Grow();
            options.Switch(out fillWithBotsToggle);
            options.TextLine(Texts.ComputerTeamsFillUp, TextColour.Bone).ShrinkToFit(13).Grow(2);
        }, name: "Options").AlongBottom(48, 20, 444, 370).GetNode(out hostOptions);
        page.Ui.MainButton(out raceButton, Texts.StartTheRace, "").BottomRight(24, 16, 330, 56);
        page.Ui.SelectableItem(out readyToggle, SelectableItemGraphic.ControlKind.Card,
                card => card.Text(out _, Texts.IAmReady, TextStyles.NameLarge, alignment: Align.Centre).Fill())
            .BottomRight(24, 16, 330, 56).Hidden().GetNode(out readyObject);
        page.Ui.Text(out notReadyLabel, "", TextStyles.Small, TextColour.Soft, Align.Centre)
            .BottomRight(24, 75, 330, 18).ShrinkToFit(11);
    });

    public override void OnStart()
    {
        base.OnStart();
        raceButton.Clicked.Add(OnRaceButton);
        chatButton.Clicked.Add(() => DialogManager.GetDialog<ChatDialogBox>()?.Show());
        shareCodeButton.Clicked.Add(() => ShareWrapper.ShareCurrentLobbyCode());
        readyToggle.Changed.Add(OnReadyToggle);
        friendsOnly.Changed.Add(OnFriendsOnlyToggle);
        fillWithBotsToggle.Changed.Add(on => OnFriendsOnlyToggle(!on));
        raceDetails.changeRaceButton.Clicked.Add(OnChangeRaceButton);
        raceDetails.infoButton.Clicked.Add(OnTrackInfoButton);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        // A friend's link leads directly here, so the player needn't be told about races with friends any more.
        Game.instance.popupNotificationQueue.RemoveNotification(PopupNotificationQueue.NotificationType.RWFAvailable);
        // Tests can open this page with sample data. It then isn't connected to a room.
        if (App.IsActive()) EnterRoom();
    }

    /// <summary>
    /// Tells the player if his last race was cancelled or has ended without him. All
    /// other messages that are waiting for him are only shown on the home screen.
    /// </summary>
    public override void OnUpdate()
    {
        base.OnUpdate();
        if (mLobbyManager == null)
        {
            // Sends the player to the home screen, because the room no longer existed when he entered it. Waits until
            // this page has finished opening, because the game can't change to another page before that.
            if (App.IsActive() && UIManager.instance is { isChangingScreen: false, canChangeScreen: true } ui)
                ui.ChangeScreenFull(UIScreenType.HomeScreen, UIManager.ScreenTransition.FadeFrom, Fade);
            return;
        }
        // Shows no messages if the player has been removed from the room. He gets them on the home screen.
        if (UIManager.instance is not { isChangingScreen: false, isScreenFadeActive: false }
            || !FriendsLobby.mIsPlayerInLobby)
            return;
        LobbyHostTierFetcher.Update();
        UpdateOptionsIfNewHost();
        if (DialogManager.IsDialogOpen()) return;
        var notifications = Game.instance.popupNotificationQueue;
        notifications.ShowSpecificNotification(PopupNotificationQueue.NotificationType.RaceRefund);
        notifications.ShowSpecificNotification(PopupNotificationQueue.NotificationType.RaceResults);
    }

    private void EnterRoom()
    {
        if (!FriendsLobby.mIsPlayerInLobby)
        {
            FriendsLobby.Reset();
            return;
        }
        EmbeddedMatchServer.Open();
        MultiplayerClient.instance.data.SetGameMode(GameModes.PlayWithFriends);
        MultiplayerClient.instance.StartData();
        mIsStartingRace = false;
        // Updates the list of friends, because the player can invite them from this page.
        Game.instance.facebookFriendsManager.GetFriends(onError: _ => { });
        mLobbyManager = FriendsLobby.lobbyManager.SetupListener(this);
        FriendsLobby.lobbyManager.Start();
        PickNewMysteryCircuit();
        Game.instance.player.playerChampionshipData.GoRacing();
        if (LeaveButton is { } leaveButton)
        {
            leaveButton.SetActive(true);
            leaveButton.Clicked.Add(() => FriendsLobby.lobbyManager.AskToConfirmLeaving());
        }
        CarRenderManager.instance?.Disable();
        // If the countdown to the race has begun while the player was on another page, joins the countdown now.
        if (mLobbyManager.GetRaceStartTimeRemainingSec() > 0) mLobbyManager.CheckLobbyStatus();
    }

    /// <summary>
    /// Chooses a new mystery circuit when the host comes back from a race, because everybody knows the previous one by
    /// now.
    /// </summary>
    private static void PickNewMysteryCircuit()
    {
        if (!FriendsLobby.lobbyManager.groupManager.IsPlayerHost() || FriendsLobby.lobbyManager.GetRaceDetails() is not
            { mysteryTrack: true } race)
            return;
        var (circuit, layout) = PlayWithFriendsTrackSetupScreen.PickRandomCircuit();
        FriendsLobby.lobbyManager.SetRaceDetails(new PWFRaceDetails().Setup(true, circuit, layout, race.weatherSetup,
            race.raceLength));
    }

    public override void OnExit()
    {
        base.OnExit();
        if (mLobbyManager == null) return;
        if (LeaveButton is { } leaveButton)
        {
            leaveButton.SetActive(false);
            leaveButton.Clicked.RemoveTemporaryListeners();
        }
        if (FriendsLobby.lobbyManager.listener == this) FriendsLobby.lobbyManager.RemoveListener();
        mLobbyManager = null;
    }

    private static void GoToHomeScreen() =>
        UIManager.instance.ChangeScreenFull(UIScreenType.HomeScreen, UIManager.ScreenTransition.Fade, Fade);

    public override void Refresh()
    {
        base.Refresh();
        if ((App.IsActive() && mLobbyManager == null) || LobbyView.FromCurrentRoom() is not { } lobby) return;
        lobbyCode.Text = lobby.RoomCode;
        var players = lobby.Slots.Where(lobbySlot =>
                lobbySlot.State is LobbySlotState.Player or LobbySlotState.Disconnected or LobbySlotState.Reserved)
            .ToArray();
        var host = players.Any(lobbySlot => lobbySlot is { IsLocalPlayersSlot: true, IsHost: true });
        raceDetails.Setup(lobby, host);
        membersPanel.Setup(lobby, host);
        readyMemberCount.Setup(
            players.Count(static lobbySlot => lobbySlot is { Ready: true, State: LobbySlotState.Player }),
            players.Length);

        hostOptions.SetActive(host);
        raceButton.SetActive(host);
        readyObject.SetActive(!host);
        friendsOnly.SetWithoutEvent(lobby.FriendsOnly);
        fillWithBotsToggle.SetWithoutEvent(!lobby.FriendsOnly);
        readyToggle.SetWithoutEvent(players.Any(lobbySlot => lobbySlot is { IsLocalPlayersSlot: true, Ready: true }));
        homeButtonInteractable = backButtonInteractable = host || !readyToggle.On;
        var awaitedPlayers = players
            .Where(lobbySlot => !lobbySlot.Ready && lobbySlot.State != LobbySlotState.Disconnected).ToArray();
        raceButton.Interactable = awaitedPlayers.Length == 0;
        // Once everyone is ready, guests wait for the host, who may still be choosing a circuit.
        if (!host && awaitedPlayers.Length == 0) awaitedPlayers = Array.FindAll(players, lobbySlot => lobbySlot.IsHost);
        notReadyLabel.SetActive(!host && awaitedPlayers.Length > 0);
        ShowAwaitedPlayers(host ? raceButton.Label : notReadyLabel, awaitedPlayers);
    }

    /// <summary>
    /// Says which team the room waits for or, if there are several,
    /// how many. The host sees this on his button to start the race.
    /// </summary>
    private static void ShowAwaitedPlayers(Label label, LobbySlot[] awaitedPlayers)
    {
        if (awaitedPlayers is [{ IsLocalPlayersSlot: true }])
            label.SetLocalisedText(Texts.WaitingForYou);
        else if (awaitedPlayers is [var last])
            label.Text = Localisation.Format(Texts.WaitingForTeam, last.Name);
        else
            label.SetLocalisedText(awaitedPlayers.Length > 0 ? Texts.WaitingForTeams : Texts.StartTheRace,
                awaitedPlayers.Length);
    }

    /// <summary>
    /// If the player has just become the host, sets the gap in lap time between the best and the worst
    /// car to that of his tier. Changes nothing if the previous host had chosen the gap himself.
    /// </summary>
    private void UpdateOptionsIfNewHost()
    {
        var isHost = FriendsLobby.lobbyManager.groupManager.IsPlayerHost();
        if (isHost && !playerWasHost && mLobbyManager?.GetLobbyOptions() is { performanceEnabled: false } options)
        {
            options.performanceNormalized = LobbyTexts.SecondsLostPerLapBySlowestCar;
            mLobbyManager.SetLobbyOptions(options);
        }
        playerWasHost = isHost;
    }

    // ---- Buttons and switches ----

    private void OnRaceButton()
    {
        if (mLobbyManager is not { } lobbyManager) return;
        if (!lobbyManager.CanStartRace())
            DialogManager.GetDialog<FriendsPlayersRequiredDialogBox>()?.Show();
        else
        {
            DialogManager.HideAll(true);
            mIsStartingRace = true;
            lobbyManager.StartRace();
            TalkingToPlayfabDialogBox.ShowWhile(static () =>
                FriendsLobby.lobbyManager.actionManager.startRaceAction.IsRunning);
        }
    }

    private void OnReadyToggle(bool on)
    {
        if (mLobbyManager is not { } lobbyManager) return;
        lobbyManager.SetReady(on);
        TalkingToPlayfabDialogBox.ShowWhile(static () => FriendsLobby.lobbyManager.actionManager.readyAction.IsRunning);
    }

    /// <summary>
    /// Sets whether only friends race, or whether computer teams fill the free slots. The page has a switch for
    /// each of the two options. Both switches call this method, because one is always the opposite of the other.
    /// </summary>
    private void OnFriendsOnlyToggle(bool on)
    {
        if (mLobbyManager is not { } lobbyManager) return;
        var options = lobbyManager.GetLobbyOptions();
        options.friendsOnly = on;
        lobbyManager.SetLobbyOptions(options);
    }

    private static void OnChangeRaceButton()
    {
        if (FriendsLobby.lobbyManager.groupManager.IsPlayerHost())
            UIManager.instance.ChangeScreenFull(UIScreenType.PlayWithFriendsTrackSetupScreen,
                UIManager.ScreenTransition.Fade, Fade);
    }

    private void OnTrackInfoButton()
    {
        if (mLobbyManager?.GetRaceDetails() is { mysteryTrack: false } race
            && Game.instance.circuitManager.GetCircuitByLocationNameLayout(race.circuitName, race.circuitLayout) is
                { } circuit)
            DialogManager.GetDialog<TrackInfoDialogBox>()?.Show(circuit,
                LobbyTexts.GetRainChance((PlayWithFriends_RaceDetails.WeatherSetup)race.weatherSetup));
    }

    // ---- Changes in the room ----

    public void OnUIUpdateRequest()
    {
        Refresh();
        if (FriendsLobby.lobbyManager.dataManager.mState != GroupState.Lobby) return;
        // Finds out whether a race was about to start. If so, it has
        // been cancelled, because the room is back in its normal state.
        var isRaceCancelled = false;
        if (DialogManager.TryGetCachedDialog<RaceStartDialogBox>() is { } countdown && countdown.IsActive())
        {
            isRaceCancelled = true;
            countdown.Hide();
        }
        if (mIsStartingRace && !FriendsLobby.lobbyManager.actionManager.startRaceAction.IsRunning)
        {
            isRaceCancelled = true;
            mIsStartingRace = false;
        }
        // Tells the player that the race was cancelled, unless a
        // message is already open that says who has left the room.
        if (isRaceCancelled && DialogManager.GetDialog<FriendsLobbyPlayerStatusDialogBox>() is { } statusDialog
            && !statusDialog.IsActive())
            statusDialog.ShowMessage(Texts.RaceCancelledTitle, false);
    }

    public void OnNewChatMessage(PWFChatEntry chatEntry) => membersPanel.OnNewChatMessage(chatEntry);
    public void OnRaceDetailsUpdate(PWFRaceDetails details) => Refresh();
    public void OnLobbyOptionsUpdate(PWFLobbyOptions options) => Refresh();

    public void OnPlayerJoin(bool isClient, PWFGroupSlot slot)
    {
        if (!isClient)
            DialogManager.GetDialog<FriendsLobbyPlayerStatusDialogBox>()
                ?.Show(slot, FriendsLobbyPlayerStatusDialogBox.EventType.JoinLobby);
    }

    public void OnPlayerLeft(bool isClient, PWFGroupSlot? slot)
    {
        if (isClient)
        {
            App.instance.facebookHelper.RemoveRaceImages();
            GoToHomeScreen();
        }
        else if (slot != null)
            DialogManager.GetDialog<FriendsLobbyPlayerStatusDialogBox>()
                ?.Show(slot, FriendsLobbyPlayerStatusDialogBox.EventType.LeftLobby);
    }

    /// <summary>
    /// While the player is ready, <c>Refresh</c> disables the buttons that
    /// lead away from this page, because the race may start at any moment.
    /// </summary>
    public void OnClientReady() => Refresh();

    public void OnClientUnready() => Refresh();

    public void OnRaceStart()
    {
        DialogManager.HideAll(true);
        DialogManager.GetDialog<RaceStartDialogBox>()?.Show();
    }

    public void RaceStarted()
    {
        mLobbyManager?.Stop();
        FriendsLobby.lobbyManager.groupManager.ResetReadiness();
        DialogManager.GetDialog<RaceStartDialogBox>()?.ShowPlayWithFriendsRaceStart();
        Game.instance.teamManager.ClearTeams();
        Game.instance.stateManager.SetState(EGameState.MultiplayerMatchmaking);
    }
}

/// <summary>The circuit, length and weather of the next race; the host can change them.</summary>
public class UILobbyRaceDetails : UIElement
{
    public Label trackName, layout, weather, raceLength, performance, virtualSafetyCar;
    public UIHomeScreenCircuitDetails circuitDetails;
    public CircuitOutlineGraphic circuit;
    public Flag flag;
    public Button changeRaceButton, infoButton;
    private Icon mMysteryCircuitIcon = null!;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put<PanelGradientBackground>("Sky", out var sky).Fill(0, 0, 0, 212);
        sky.Kind = PanelGradientKind.Dusk;
        sky.Head = true;
        sky.FadeHeight = 90;
        sky.SunY = .7f;
        ui.Put("Circuit", out circuit).Fill(36, 28, 36, 268);
        circuit.Next = true;
        circuitDetails = ui.Node.Add<UIHomeScreenCircuitDetails>();
        ui.Icon(out mMysteryCircuitIcon, "help", 120, TextColour.Faint).Fill(36, 28, 36, 268);
        ui.Column(details =>
        {
            details.Title(out trackName).ShrinkToFit(24);
            details.Row(row =>
            {
                row.Flag(out flag, 24);
                row.TextLine(out layout);
            });
            details.Space(14);
            circuitDetails.LayoutRainChance(new(details.ValueRow(out weather, Texts.Weather, "cloud").Height(29).Node));
            details.ValueRow(out raceLength, Texts.RaceLength, "lap").Height(29);
            details.ValueRow(out performance, Texts.FieldOfTeams, "stopwatch").Height(29);
            details.ValueRow(out virtualSafetyCar, Texts.VirtualSafetyCar, "flag").Height(29);
        }, 0).AlongBottom(196, 20, 24, 24);
        ui.IconButton(out infoButton, "info", kind: ButtonKind.Borderless).Right(12, 12, 48, 48);
        ui.IconButton(out changeRaceButton, "edit").BottomRight(24, 180, 48, 48);
    }

    /// <param name="isHost">Whether the player is the host, who alone can change the race.</param>
    public void Setup(LobbyView lobby, bool isHost)
    {
        var isCircuitKnown = lobby.Circuit != null;
        changeRaceButton.SetActive(isHost);
        infoButton.SetActive(isCircuitKnown);
        trackName.SetLocalisedText(lobby.Circuit?.Name ?? Texts.MysteryCircuit);
        circuit.SetActive(isCircuitKnown);
        mMysteryCircuitIcon.SetActive(!isCircuitKnown);
        flag.SetActive(isCircuitKnown);
        if (lobby.Circuit is { } place)
        {
            circuit.Outline = CircuitDetailsLookup.GetOutline(place);
            flag.SetNationality(place.Country);
        }
        circuitDetails.Setup(lobby.Circuit, rain: lobby.RainChance);
        circuitDetails.chanceOfRainContainer.SetActive(isCircuitKnown && lobby.RainChance != 100);
        layout.SetLocalisedText(lobby.Layout);
        weather.Text = lobby.Weather;
        raceLength.Text = lobby.Length;
        performance.Text = lobby.Field;
        virtualSafetyCar.SetLocalisedText(lobby.SafetyCar ? Texts.On : Texts.Off);
    }
}
