using PanelMode = UISessionDriverStrategyPanel.Mode;

/// <summary>
/// The race display: the standings, the controls for the player's cars, and the messages from race control
/// and the radio. It reads the state of the race and gives orders, but keeps none of that state itself.
/// </summary>
public class SessionHUD : UIScreen, IStartLightsDisplay
{
    public enum FullScreenAnimationState { RaceStart, LastLap, None }

    public SessionHUDOptionsMenu optionsMenu;
    public SessionHUDStandings driverStandingsWidget;
    public UISessionDriverTargetHUD infoHUD;
    public UISessionGridLights gridLights;
    public UICommentaryFeedWidget commentaryWidget;
    public UISessionDriverWidget[] sessionDriverWidgets = [];

    /// <summary>The node that holds the controls of both of the player's cars. The tutorial highlights it.</summary>
    public Node consoles => sessionDriverWidgets[0].Node.Parent!;

    public UISessionHeaderWidget header;
    public NewWeatherForecastWidget newWeatherWidget;
    public UIRivalStandings rivalTeamComparison;
    public UIFollowedCarWidget followedCarWidget;

    /// <summary>The banners of race control: flags first, then events.</summary>
    public UISessionEventWidget[] eventWidgets = [];
    public UISessionWinnerWidget sessionWinnerWidget;
    public UISessionTargetWidget sessionTargetWidget;
    public CircuitMap map;

    /// <summary>Covers the scene while the cars are moved to their positions.</summary>
    public Graphic sceneCover;
    public Node lastLapAnimation;
    public Label fullScreenTitle;
    public UIDriverPanelManager driverPanelManager;
    public Button ToggleDriverButton, CameraOptionsButton, MenuOptionsButton;

    /// <summary>
    /// Goes to the results at once. Shown in races without other players, when the player's cars have finished.
    /// </summary>
    public Button continueButton;
    public ChatWidget chat;

    /// <summary>
    /// Positions and sizes in canvas units. <c>ButtonsTop</c> is the top edge of the row of
    /// buttons, <c>ButtonsWidthBesideChat</c> the width of the buttons to the right of the chat
    /// button, and <c>WidgetsBelowMapY</c> the top edge of the first widget below the map.
    /// </summary>
    private const float ButtonsTop = 16, ButtonsWidthBesideChat = 3 * 56, WidgetsBelowMapY = 204;

    private Node mRaceControlMessages = null!, mWeatherAndCommentaryColumn = null!, mButtons = null!;
    private float mSecondsSinceCarStopped;
    private ICarView? mRetiredCarOnScreen;
    private int mLap;

    protected override void Layout(UIBuilder ui)
    {
        backgroundType = UIBackground.Type.Race;
        navBarSettings = new() { showTopBar = false, showMenu = false, showBottomBar = false, showBackground = false };
        canEnterPreferencesScreen = false;
        ui.Add(out infoHUD).Fill();
        ui.Put("Cover", out sceneCover).Fill().Hidden();
        sceneCover.CatchesTouches = false;
        sceneCover.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.DarkestNavy);
        ui.LayoutRaceHudPage(page =>
        {
            page.LayoutStandings(board => board.Add(out driverStandingsWidget).Fill().On(Surface.Panel));
            page.LayoutHeaderRow(head => head.Add(out header).Size(600, 48));
            page.LayoutButtons(buttons =>
            {
                buttons.Add(out chat);
                buttons.Add(out UINavBarToggleDriverButton nextCarButton);
                buttons.Add(out UINavBarCameraModeToggle view);
                ToggleDriverButton = nextCarButton.button;
                CameraOptionsButton = view.button;
                buttons.IconButton(out MenuOptionsButton, "menu");
                mButtons = buttons.Node;
            });
            page.Ui.Add(out map).Right(16, 72, 160, 124);
            page.Ui.Add(out followedCarWidget);
            page.Ui.Add(out rivalTeamComparison).Right(16, WidgetsBelowMapY, 244, 76);
            page.Ui.Column(messageColumn =>
            {
                messageColumn.Add(out newWeatherWidget);
                messageColumn.Add(out commentaryWidget);
                messageColumn.Add<TeamStandingsCommentaryWidget>();
            }, 6).At(264, 72, 264, 280).GetNode(out mWeatherAndCommentaryColumn);
            mWeatherAndCommentaryColumn.Add<SlidingRows>();
            page.LayoutRaceControlMessages(LayoutRaceControlMessages);
            page.LayoutCarControls(controlsRow =>
            {
                sessionDriverWidgets = controlsRow.AddMany<UISessionDriverWidget>(2);
                foreach (var driverWidget in sessionDriverWidgets) new PlacedElement(driverWidget.Node).Grow();
            });
            // Draw the row of buttons in front. In narrow windows, the smileys of its chat button
            // open over the lap and the weather, and would otherwise be hidden behind them.
            mButtons.MoveToFront();
        });
        ui.Box(banner => banner.Text(out fullScreenTitle, "", TextStyles.Banner, alignment: Align.Centre).Fill())
            .Centre(900, 120, 116, -150).GetNode(out lastLapAnimation).Hidden();
        fullScreenTitle.CatchesTouches = false;
        // Place the button higher than the radio message about the
        // second car's result, so that it doesn't cover the message.
        ui.MainButton(out continueButton, Texts.Continue).BottomRight(16, 212, 240, 56).Hidden();
        ui.Box(gridLightsBox => gridLightsBox.Add(out gridLights).Centre(330, 84)).AlongTop(84, 76, 264, 16);
        ui.Add(out optionsMenu).Fill().Hidden();
        driverPanelManager = ui.Node.Add<UIDriverPanelManager>();
        driverPanelManager.sessionHUD = this;
    }

    private void LayoutRaceControlMessages(UIBuilder column)
    {
        mRaceControlMessages = column.Node;
        mRaceControlMessages.Add<SlidingRows>();
        column.Add(out UISessionFlagsControlWidget flagsWidget);
        var safetyCarWidget = UIBuilder.Make<UISessionSafetyCarWidget>(column.Node);
        var virtualSafetyCarWidget = UIBuilder.Make<UISessionVSCWidget>(column.Node);
        var endingWidget = UIBuilder.Make<UISessionEndingWidget>(column.Node);
        flagsWidget.flagWidgets = [safetyCarWidget, virtualSafetyCarWidget, endingWidget];
        column.Add(out sessionWinnerWidget);
        column.Add(out UISessionFastestLapWidget fastestLapWidget);
        column.Add(out UISessionDriverEliminatedWidget eliminatedWidget);
        column.Add(out sessionTargetWidget);
        column.Add(out UISessionRemainingLapsWidget remainingLapsWidget);
        eventWidgets =
        [
            flagsWidget, sessionWinnerWidget, fastestLapWidget, eliminatedWidget, sessionTargetWidget,
            remainingLapsWidget
        ];
    }

    public override void OnStart()
    {
        base.OnStart();
        optionsMenu.OnStart();
        gridLights.OnStart();
        commentaryWidget.OnStart();
        var driverWidgets = sessionDriverWidgets;
        var panels = driverPanelManager;
        panels.drivingStylePanel =
        [
            .. driverWidgets.Select(driverWidget =>
                driverWidget.strategyRollover.containers[(int)PanelMode.DrivingStyle].Get<UIDriverPanel>()!)
        ];
        panels.engineModePanel =
        [
            .. driverWidgets.Select(driverWidget =>
                driverWidget.strategyRollover.containers[(int)PanelMode.EngineMode].Get<UIDriverPanel>()!)
        ];
        panels.radioMessagePanel = [.. driverWidgets.Select(driverWidget => driverWidget.radioPanel)];
        panels.pitSelectionPanel =
            [.. driverWidgets.Select(driverWidget => driverWidget.pitWidget.Get<UIDriverPanel>()!)];
        panels.pitProgressPanel =
            [.. driverWidgets.Select(driverWidget => driverWidget.pitProgressPanel.Get<UIDriverPanel>()!)];
        panels.dilemmaPanel = [.. driverWidgets.Select(driverWidget => driverWidget.dilemmaPanel)];
        panels.energyAndTraitsPanels =
        [
            .. driverWidgets.SelectMany(driverWidget =>
                new[] { driverWidget.ersWidget.panel, driverWidget.traitsPanel.panel })
        ];
        for (var i = 0; i < driverWidgets.Length; i++) driverWidgets[i].OnStart(this, i);
        panels.OnStart();
        infoHUD.NodesInFrontOfLabels =
        [
            driverStandingsWidget.Node, header.Node, gridLights.Node, lastLapAnimation, mButtons, map.Node,
            followedCarWidget.Node,
            .. driverWidgets.Select(driverWidget => driverWidget.Node),
            .. rivalTeamComparison.Node.Children, .. chat.playerChatEntryOptionsRoot.Children,
            .. mRaceControlMessages.Children,
            .. mWeatherAndCommentaryColumn.Children, .. driverWidgets.SelectMany(driverWidget => driverWidget.panels)
        ];
        MenuOptionsButton.Clicked.Add(optionsMenu.Show);
        continueButton.Clicked.Add(() => Game.instance.stateManager.OnContinueButton());
        chat.ReceivedSmileysOffset = (WidgetsBelowMapY - ButtonsTop, ButtonsWidthBesideChat);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        // Don't add the race to the back stack. Otherwise, a player who has left a
        // race with friends could go back from the lobby to an empty race display.
        dontAddToBackStack = true;
        if (!RaceHudUtility.IsSampleRace)
        {
            Game.instance.sessionManager.SetCircuitActive(true);
            (Game.instance.stateManager.currentState as MultiplayerSessionState)?.UpdateStandings();
            AudioManager.instance.pitlaneTannoy.Stop();
            if (MultiplayerClient.instance.data.mIsReconnectingToRace)
                Game.instance.sessionManager.radioMessageManager.OnReconnect();
        }
        mButtons.SetActive(CanUseButtons);
        chat.SetActive(ChatWidget.IsOpen);
        SetFullScreenAnimationState(FullScreenAnimationState.None);
        SetStandingsAndWeatherVisible(true);
        foreach (var widget in eventWidgets) widget.OnEnter();
        commentaryWidget.OnEnter();
        driverStandingsWidget.OnEnter();
        foreach (var driverWidget in sessionDriverWidgets) driverWidget.OnEnter();
        mLap = RaceHudUtility.Race?.LeaderLap ?? 0;
        newWeatherWidget.Setup();
    }

    /// <summary>
    /// Whether the player can use the buttons for chat, camera and menu. He
    /// can't before his first championship, while the tutorial guides him.
    /// </summary>
    private static bool CanUseButtons => RaceHudUtility.IsSampleRace
        || Game.instance.localSimManager.quickRace != null
        || Game.instance.player.playerChampionshipData.currentChampionshipID
        != Career.ChampionshipData.TutorialChampionshipID;

    public override void OnExit()
    {
        base.OnExit();
        AudioManager.instance.ambienceCars.Stop();
        AudioManager.instance.driveBy.Stop();
        foreach (var widget in eventWidgets) widget.OnExit();
        commentaryWidget.OnExit();
        driverPanelManager.CloseAll();
        foreach (var driverWidget in sessionDriverWidgets) driverWidget.OnExit();
        optionsMenu.Hide();
        if (UIManager.instance.dialogBoxManager.TryGetCachedDialog<WeatherForecastDialogBox>() is { } forecastDialog
            && forecastDialog.IsActive())
            forecastDialog.Hide();
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (RaceHudUtility.Race is not { } race) return;
        var coverOpacity = MultiplayerGame.instance.resyncSceneFade.CoverOpacity;
        sceneCover.SetActive(coverOpacity > 0);
        sceneCover.Node.Rect.Opacity = coverOpacity;
        map.Node.Rect.Opacity = 1 - coverOpacity;
        continueButton.SetActive(Game.IsActive()
            && Game.instance.stateManager?.currentState is LocalSimRaceState { CanSkipRemainingRace: true });

        // The static camera shows the whole track, and names on it, so neither the map nor the name labels are needed.
        var isCameraMoving = Camera is not { type: SessionCameraController.Behaviour.Static };
        map.SetActive(isCameraMoving);
        infoHUD.SetActive(isCameraMoving && !ShowsPlacesAboveCars);
        optionsMenu.OnUpdate();
        driverStandingsWidget.OnUpdate();
        // Hide the points of the player's team and its rival while the panel for
        // the second car's stop is open, because it would cover half of them.
        var areRivalStandingsHidden = driverPanelManager.pitSelectionPanel[^1].isOn;
        // Update the points as soon as they appear again, because otherwise they are only updated once a second.
        if (!areRivalStandingsHidden && rivalTeamComparison.Node.Rect.Opacity == 0) rivalTeamComparison.UpdateUI();
        rivalTeamComparison.Node.Rect.Opacity = areRivalStandingsHidden ? 0 : 1;
        var widgetColumnBottom = rivalTeamComparison.isChoosingSmiley ? 326
            : rivalTeamComparison.isShown ? 288
            : WidgetsBelowMapY;
        followedCarWidget.OnUpdate(widgetColumnBottom);
        chat.ReceivedSmileysOffset = (widgetColumnBottom + (followedCarWidget.Node.IsSelfActive ? 96 : 0) - ButtonsTop,
            ButtonsWidthBesideChat);
        commentaryWidget.OnUpdate();
        foreach (var driverWidget in sessionDriverWidgets) driverWidget.OnUpdate();
        foreach (var widget in eventWidgets) widget.UpdateRaceControlMessage(race);
        // Show the announcement of the last lap before calling LimitBannerCount,
        // because only two banners fit on the screen beside the announcement.
        if (race.LeaderLap != mLap && race.Flag != RaceFlag.None) OnNewLap(race);
        LimitBannerCount();
        SetTargetToWinnerVehicle(race);
        MoveCameraFromStoppedCar(race);
        newWeatherWidget.UpdateWeather();
    }

    /// <summary>
    /// Shows three banners at most, because a fourth would cover the followed car. Flags come first, then notices that
    /// are already on screen. New notices wait until there is room. While the start lights are on, no banner is shown.
    /// </summary>
    private void LimitBannerCount()
    {
        var freeBannerSlots = gridLights.Node.IsSelfActive ? 0 : lastLapAnimation.IsSelfActive ? 2 : 3;
        foreach (var banner in mRaceControlMessages.Children)
            if (banner is { IsSelfActive: true, Rect.Height: > 0 } && banner.Get<UISessionNoticeWidget>() == null
                && --freeBannerSlots < 0)
                banner.SetActive(false);
        foreach (var wasAlreadyShown in (ReadOnlySpan<bool>)[true, false])
        foreach (var widget in eventWidgets)
            if (widget is UISessionNoticeWidget notice && notice.Node.IsSelfActive == wasAlreadyShown
                && notice.ShowNoticeIfItFits(freeBannerSlots > 0))
                freeBannerSlots--;
    }

    private void OnNewLap(IReadOnlyRace race)
    {
        mLap = race.LeaderLap;
        SetFullScreenAnimationState(mLap == race.LapCount && !RaceHudUtility.IsScriptedRace
            ? FullScreenAnimationState.LastLap
            : FullScreenAnimationState.None);
    }

    /// <summary>Shows an announcement that crosses the screen once and then disappears.</summary>
    public void SetFullScreenAnimationState(FullScreenAnimationState state)
    {
        lastLapAnimation.SetActive(state != FullScreenAnimationState.None);
        if (state == FullScreenAnimationState.None) return;
        fullScreenTitle.SetLocalisedText(state == FullScreenAnimationState.LastLap ? Texts.LastLap : Texts.RaceStart);
        lastLapAnimation.Rect.Width = fullScreenTitle.PreferredWidth;
        Run(Cross());

        IEnumerator<Wait> Cross()
        {
            for (float elapsedSeconds = 0; elapsedSeconds < 3; elapsedSeconds += Clock.RealDelta)
            {
                var share = elapsedSeconds / 3;
                lastLapAnimation.Rect.Opacity = Math.Clamp(MathF.Min(share * 8, (1 - share) * 5), 0, 1);
                lastLapAnimation.Rect.Shift = new(float.Lerp(60, -60, share), 0);
                yield return Wait.NextFrame;
            }
            lastLapAnimation.SetActive(false);
        }
    }

    // ---- Keyboard ----

    /// <summary>Closes all open panels and radio messages. If nothing is open, opens the menu.</summary>
    public override bool TryHandleBackKey()
    {
        if (RaceHudUtility.IsTutorialRace) return true;
        // Don't close messages that are hidden while a stop is being planned, because the player hasn't seen them yet.
        var openMessages = sessionDriverWidgets.SelectMany(driverWidget => driverWidget.radioMessages)
            .Where(message => message.Node.IsSelfActive).ToArray();
        if (optionsMenu.Node.IsSelfActive)
            optionsMenu.GoBack();
        else if (!driverPanelManager.isPlayerDeciding && openMessages.Length == 0)
            optionsMenu.Show();
        else
        {
            driverPanelManager.CloseAll();
            foreach (var message in openMessages) message.OnCloseButton();
        }
        return true;
    }

    // ---- Sound and camera ----

    internal static SessionCameraController? Camera =>
        RaceHudUtility.DisplayedRaceOverride == null && App.IsActive()
        && App.instance.sessionCameraManager?.target != null
            ? App.instance.sessionCameraManager.cameraController
            : null;

    /// <summary>The camera that follows a car; null while another camera is on.</summary>
    internal static CarLockCameraBehaviour? CarLock =>
        Camera is { type: SessionCameraController.Behaviour.CarLock } camera
            ? (CarLockCameraBehaviour)camera.GetBehaviour(SessionCameraController.Behaviour.CarLock)
            : null;

    /// <summary>
    /// Whether only the cars' places are shown above them, and not their names, because the camera is far away.
    /// </summary>
    private static bool ShowsPlacesAboveCars => Camera != null
        && Game.instance.vehicleManager.GetVisualVehicleManager is { isShowingCarMarkers: true };

    /// <summary>The zoom of the camera that follows a car: 0 is close to the car, 1 far away.</summary>
    public static float GetNormalizedSliderValue() => CarLock?.GetNormalizedZoom() ?? 1;

    private static void SetTargetToWinnerVehicle(IReadOnlyRace race)
    {
        if (race.GetWinnerToShow() is not { IsFollowedByCamera: false } winner) return;
        winner.FollowWithCamera();
        AudioManager.instance.cameraTransition.Play();
    }

    /// <summary>
    /// Moves the camera to another car when the followed one has
    /// stopped for good, because there is nothing more to see of it.
    /// </summary>
    private void MoveCameraFromStoppedCar(IReadOnlyRace race)
    {
        const float maxSecondsOnStoppedCar = 2;
        var stoppedCar =
            race.Cars.FirstOrDefault(car => car is { IsOutOfRace: true, IsFollowedByCamera: true, Speed: < 1 });
        // Restart the timer if the camera now follows a different stopped
        // car, so that each stopped car is shown for two seconds.
        if (stoppedCar != mRetiredCarOnScreen)
        {
            mRetiredCarOnScreen = stoppedCar;
            mSecondsSinceCarStopped = 0;
        }
        else if (stoppedCar != null && (mSecondsSinceCarStopped += Clock.CappedDelta) > maxSecondsOnStoppedCar)
            (race.GetPlayersCars().FirstOrDefault(car => !car.IsOutOfRace) ?? race.Standings[0]).FollowWithCamera();
    }

    // ---- Called by other classes ----

    /// <summary>Whether the menu is open, which pauses a race without other players.</summary>
    public bool isPaused => optionsMenu.Node.IsSelfActive;

    /// <summary>Opens the panel in which the player chooses the engine mode of a car.</summary>
    public void OpenEngineModePanelForVehicle(ICarView vehicle)
    {
        foreach (var driverWidget in sessionDriverWidgets)
            if (driverWidget.vehicle == vehicle)
                driverWidget.engineButton.Click();
    }

    public void SetStandingsAndWeatherVisible(bool visible)
    {
        var alpha = visible ? 1 : 0;
        if (MathF.Abs(driverStandingsWidget.Node.Rect.Opacity - alpha) > .01f)
            driverStandingsWidget.Node.Rect.Opacity = alpha;
    }

    public void PlayStartLights(float from = 0) => gridLights.PlayAnimation(from);
}
