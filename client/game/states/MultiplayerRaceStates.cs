using Stage = MultiplayerTimeSyncStage;

/// <summary>A phase of an online race. The match server's clock says when the next one begins.</summary>
public abstract class MatchPhaseState(EGameState inType, ScreenChange? firstScreen = null)
    : MultiplayerSessionState(inType, firstScreen)
{
    /// <summary>Takes the player out of the phase if his match no longer exists.</summary>
    public LostMatchCheck LostMatchCheck => field ??= new(this, () => IsLeaving);

    protected static MultiplayerTimeSync TimeSync => MultiplayerTime.instance.sync;
    protected static MultiplayerManagers Managers => MultiplayerClient.instance.managers;

    public override void OnExit(GameState inNextState)
    {
        base.OnExit(inNextState);
        StopConnectionCheck();
    }

    public override void Update()
    {
        base.Update();
        LostMatchCheck.Update();
    }

    /// <summary>Whether the player has chosen to leave the match.</summary>
    protected virtual bool IsLeaving => false;

    public override void SimulationUpdate()
    {
        base.SimulationUpdate();
        Game.instance.sessionManager.SimulationUpdate();
        Game.instance.vehicleManager.SimulationUpdate();
    }

    /// <summary>
    /// Call if the player can't enter his match, for instance because he had no connection for too long. If the
    /// match was cancelled, he returns to the home screen. Otherwise the game restarts, and then takes him back
    /// into the match or shows its result. It does so only once, because it could otherwise restart for ever. After
    /// that, the player is asked on the home screen whether he wants to return.
    /// </summary>
    public static void ReturnToMatchOrShowHomeScreen()
    {
        var phase = Game.instance.stateManager.currentState;
        BackendClient.Send(server => server.Championship_HasRaceFeesToRefund(),
            hasFeeToRefund => Leave(!hasFeeToRefund && !MultiplayerClient.instance.data.mIsReconnectingToRace),
            () => Leave(false));

        void Leave(bool shouldReturn)
        {
            // The player may have left by himself before the reply arrived.
            if (Game.instance.stateManager.currentState != phase
                || !App.instance.stateManager.IsCurrentState(AppState.StateType.Playing))
                return;
            if (shouldReturn)
                App.instance.RestartGame(false, true);
            else
                ShowHomeScreen();
        }
    }

    /// <summary>
    /// Takes the player to the home screen, where he gets his fee back if the race was cancelled. If the
    /// race is running without him, he is asked whether he wants to return to it.
    /// </summary>
    public static void ShowHomeScreen()
    {
        var data = MultiplayerClient.instance.data;
        Game.instance.raceQueueManager.CheckForRaceRefund(
            data.mGameMode is GameModes.PlayWithFriends or GameModes.Tournament ? Texts.RaceBrokenOff
            : Game.instance.stateManager.currentState is MatchPhaseState || data.mIsReconnectingToRace ? Texts.RaceLost
            : Texts.EarlierFeeReturned);
        MultiplayerManager.GoToFrontend();
    }
}

/// <summary>The phase in which the circuit and the teams of an online race are loaded.</summary>
public sealed class MultiplayerResourcesState() : GameState(EGameState.MultiplayerResources, EGameStateGroup.Simulation)
{
    /// <summary>
    /// Seconds after which the player returns to the home screen if the other teams haven't been loaded.
    /// </summary>
    private const float MaxLoadingSeconds = 90;

    private float mSecondsWaited;

    private LostMatchCheck LostMatchCheck => field ??= new(this);
    private static MultiplayerResourcesManager Resources => MultiplayerClient.instance.managers.loadResourcesManager;

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        if (Game.instance.stateManager.previousState == EGameState.MultiplayerResources) return;
        mSecondsWaited = 0;
        Resources.SetState(MPManagerResourcesState.LoadingResources);
        StartConnectionCheck();
    }

    public override void OnExit(GameState inNextState)
    {
        base.OnExit(inNextState);
        if (inNextState.type != EGameState.MultiplayerResources) Resources.SetState(MPManagerResourcesState.Iddle);
        StopConnectionCheck();
    }

    public override void Update()
    {
        base.Update();
        LostMatchCheck.Update();
        if (Resources.state == MPManagerResourcesState.LoadingResources
            && App.instance.stateManager.IsCurrentState(AppState.StateType.Playing))
        {
            Game.instance.sessionManager.circuit?.PrepareWeatherShaders();
            Resources.SetState(MPManagerResourcesState.LoadingTeams);
        }
        else if (Resources.state == MPManagerResourcesState.LoadingTeams && Game.instance.teamManager.isReady)
            Resources.SetState(MPManagerResourcesState.LoadedAllResources);
        else if ((mSecondsWaited += Clock.RealDelta) > MaxLoadingSeconds)
            Resources.SetStatus(MPManagerResourcesStatus.Timeout);
    }

    public override void ProcessMessage(MultiplayerStageMSG inMessage)
    {
        base.ProcessMessage(inMessage);
        if (inMessage is not MultiplayerStageMSG_Resources_OnStatusChange message) return;
        if (message.status == MPManagerResourcesStatus.inSetup)
            Game.instance.stateManager.SetState(EGameState.MultiplayerSetupState);
        else if (message.status > MPManagerResourcesStatus.inSetup) MatchPhaseState.ReturnToMatchOrShowHomeScreen();
    }
}

/// <summary>
/// The phase before an online race in which the player sees the
/// circuit, chooses tyres and waits for the end of qualifying.
/// </summary>
public sealed class MultiplayerSetupState()
    : GameState(EGameState.MultiplayerSetupState, EGameStateGroup.Simulation), IQualifyingGameState
{
    /// <summary>
    /// The player can't choose tyres in the last seconds of this
    /// phase, because his choice may reach the server too late.
    /// </summary>
    private const float MinSecondsLeftToChooseTyres = 1;

    private bool mIsReady, mIsTimeUp;

    public QualifyingMapCars CarsOnMap { get; } = new();

    private LostMatchCheck LostMatchCheck => field ??= new(this);
    private static MultiplayerTimeSync TimeSync => MultiplayerTime.instance.sync;
    private static MultiplayerSetupManager Setup => MultiplayerClient.instance.managers.setupManager;

    public float GetPercentTime() => TimeSync.GetSecondsLeftToSetupEndAsPercentage();

    public override ScreenChange GetFirstScreenForState() => TimeSync.ShouldSkipStage(Stage.SetupEnd)
        ? ScreenChange.None
        : new(UIScreenType.CircuitOverviewScreen);

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        mIsReady = mIsTimeUp = false;
        Setup.SetState(MPManagerSetupState.SetupRace);
        StartConnectionCheck();
        CarsOnMap.CreateQualifyingVisuals();
    }

    public override void OnExit(GameState inNextState)
    {
        base.OnExit(inNextState);
        CarsOnMap.DestroyQualifyingVisuals();
        StopConnectionCheck();
    }

    public override void Update()
    {
        base.Update();
        LostMatchCheck.Update();
        CarsOnMap.Update();
        ShowTimeLeft();
        // If the player lets the time run out, he starts on the tyres that are selected.
        if (!mIsTimeUp && TimeSync.GetSecondsLeftToSetupEnd() < MinSecondsLeftToChooseTyres
            && UI?.currentScreen is ITyreChoiceScreen)
        {
            mIsTimeUp = true;
            SendTyreChoice();
        }
        // Wait until the screen can change, because the page with the starting grid wouldn't open during a fade.
        if (Game.instance.stateManager.isChangingState || UI is { canChangeScreen: false }
            || !TimeSync.IsStageComplete(Stage.SetupEnd))
            return;
        if (mIsReady)
            GoToGrid();
        else
            SendTyreChoice();
    }

    private static void ShowTimeLeft()
    {
        var left = TimeSync.GetSecondsLeftToSetupEnd();
        ShowSecondsLeft(left);
        if (UI is { } ui && (ui.IsScreenOpen(UIScreenType.TyreSelectScreen)
            || ui.IsScreenOpen(UIScreenType.QualifyingScreen)))
            ui.navigationBars.SetContinueInteractable(left >= MinSecondsLeftToChooseTyres);
    }

    public override void OnContinueButton()
    {
        if (UI is { currentScreenName: nameof(UIScreenType.CircuitOverviewScreen) } ui)
            ui.ChangeScreenFull(UIScreenType.TyreSelectScreen, UIManager.ScreenTransition.Fade, 1.5f);
        else
            SendTyreChoice();
    }

    private static void SendTyreChoice()
    {
        if (UI?.currentScreen is ITyreChoiceScreen screen) screen.SubmitTyreSelection();
        Setup.SetState(MPManagerSetupState.SetupSend);
    }

    private static void GoToGrid()
    {
        MultiplayerGame.PrepareSession();
        Game.instance.stateManager.SetState(EGameState.MultiplayerPostQualifyingState,
            GameStateManager.StateChangeType.ChangeInstantly);
    }

    public override void ProcessMessage(MultiplayerStageMSG inMessage)
    {
        base.ProcessMessage(inMessage);
        if (inMessage is not MultiplayerStateMSG_Setup_OnStatusChange message) return;
        switch (message.status)
        {
            case MPManagerSetupStatus.InRace:
                mIsReady = true;
                break;
            case MPManagerSetupStatus.WaitingOthersSetup when !mIsTimeUp && !TimeSync.IsStageComplete(Stage.SetupEnd):
                UI?.ChangeScreenFull(UIScreenType.QualifyingScreen, UIManager.ScreenTransition.Fade, 1.5f);
                break;
            case > MPManagerSetupStatus.InRace:
                MatchPhaseState.ReturnToMatchOrShowHomeScreen();
                break;
        }
    }
}

/// <summary>The phase in which the grid of an online race is shown.</summary>
public sealed class MultiplayerPostQualifyingState() : MatchPhaseState(EGameState.MultiplayerPostQualifyingState)
{
    public override ScreenChange GetFirstScreenForState() => TimeSync.ShouldSkipStage(Stage.QualifyingEnd)
        ? ScreenChange.None
        : new(UIScreenType.GridScreen);

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        UI?.ClearBackStack();
        Game.instance.sessionManager.circuit?.PrepareWeatherShaders();
        if (TimeSync.ShouldSkipStage(Stage.QualifyingEnd))
            Game.instance.stateManager.SetState(EGameState.MultiplayerPreRaceState,
                GameStateManager.StateChangeType.ChangeInstantly);
        else
            StartConnectionCheck();
    }

    public override void OnExit(GameState inNextState)
    {
        base.OnExit(inNextState);
        Managers.setupManager.SetState(MPManagerSetupState.Iddle);
    }

    public override void Update()
    {
        base.Update();
        if (!Game.instance.stateManager.isChangingState && TimeSync.HasStageStarted(Stage.QualifyingEnd))
            Game.instance.stateManager.SetState(EGameState.MultiplayerPreRaceState);
    }
}

/// <summary>The phase in which the start lights of an online race are shown.</summary>
public sealed class MultiplayerPreRaceState()
    : MatchPhaseState(EGameState.MultiplayerPreRaceState, new(UIScreenType.SessionHUD))
{
    private bool mLightsOut, mSkipped;

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        mLightsOut = false;
        mSkipped = false;
        Managers.raceManager.SetState(MultiplayerRaceManager.State.Running);
        Managers.chatManager.SetState(MultiplayerChatManager.ChatState.Enabled);
        if (TimeSync.ShouldSkipStage(Stage.GridLightsStart))
        {
            GoToRace();
            return;
        }
        Game.instance.RunCoroutine(PlayStartSound());
        StartConnectionCheck();
    }

    /// <summary>
    /// Plays the sound of the start lights one second late, so that the sound ends when the lights go out.
    /// </summary>
    private static IEnumerator<Wait> PlayStartSound()
    {
        yield return Wait.Seconds(1);
        AudioManager.instance.raceStart.Play();
    }

    private void GoToRace()
    {
        mSkipped = true;
        Game.instance.stateManager.SetState(EGameState.MultiplayerRaceState);
    }

    public override void Update()
    {
        base.Update();
        if (mSkipped) return;
        UpdateStandings();
        Game.instance.sessionManager.OnUpdate();
        if (!mLightsOut && TimeSync.HasStageStarted(Stage.GridLightsStart)
            && UI?.currentScreen is IStartLightsDisplay display)
        {
            Game.instance.sessionManager.circuit?.CalculateGridPositions();
            mLightsOut = true;
            display.PlayStartLights(TimeSync.GetGridLightsPositionNormalized());
        }
        if (TimeSync.HasStageStarted(Stage.RaceStart)) GoToRace();
    }

    public override void UpdateAfterSimulation() => Game.instance.vehicleManager.Update();
}

public sealed class MultiplayerRaceState()
    : MatchPhaseState(EGameState.MultiplayerRaceState, new(UIScreenType.SessionHUD)), IRaceInProgressState
{
    /// <summary>
    /// Seconds after which the player may leave the match even if the match server hasn't confirmed it.
    /// </summary>
    private const float LeaveRequestTimeoutSeconds = 15;

    private bool mIsMatchOver;
    private float mSecondsSinceLeaving = -1;

    protected override bool IsLeaving => mSecondsSinceLeaving >= 0;

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        mIsMatchOver = false;
        mSecondsSinceLeaving = -1;
        Managers.chatManager.SetState(MultiplayerChatManager.ChatState.Enabled);
        StartConnectionCheck();
    }

    public override void OnExit(GameState inNextState)
    {
        base.OnExit(inNextState);
        Managers.raceManager.SetState(MultiplayerRaceManager.State.Idle);
    }

    public override void Update()
    {
        base.Update();
        if (mIsMatchOver) return;
        if (IsLeaving && (mSecondsSinceLeaving += Clock.RealDelta) > LeaveRequestTimeoutSeconds)
        {
            FinishLeaving();
            return;
        }
        UpdateStandings();
        Game.instance.sessionManager.OnUpdate();
    }

    public override void UpdateAfterSimulation() => Game.instance.vehicleManager.Update();

    public void OnSessionEnd() => Game.instance.stateManager.SetState(EGameState.MultiplayerRaceEndState);

    /// <summary>
    /// Gives up the race. The player loses the entry fee, and the computer takes over his cars. He returns
    /// to the home screen as soon as the match server has confirmed that he has left.
    /// </summary>
    public void LeaveRace()
    {
        if (IsLeaving) return;
        mSecondsSinceLeaving = 0;
        ForfeitRace.OnForfeitRace();
        MultiplayerClient.instance.network.orders.AddOrder(new ORDQuitGame());
        // The order to quit is lost if the connection is down. So make the game log in to
        // the match server again before the next race. At a login, the match server asks
        // the backend for the player's match, and so learns that he has left this one.
        MultiplayerClient.instance.managers.serverLoginManager.SetPlayerToReauth();
        TalkingToPlayfabDialogBox.ShowWhile(() => Game.instance.stateManager.IsInState(type));
    }

    private void FinishLeaving()
    {
        mIsMatchOver = true;
        PlayWithFriends.instance.lobbyManager.dataManager.LeaveRaceAndTellServerLater();
        Game.instance.stateManager.SetState(EGameState.MultiplayerQuitGameState);
    }

    /// <summary>
    /// Call when the match server doesn't know the match any more. If the race is about to end, it ends
    /// at once. Otherwise, asks the backend whether the match still exists.
    /// </summary>
    public void OnMatchUnknownToServer()
    {
        if (mIsMatchOver || !Game.instance.stateManager.IsInState(type)) return;
        // If the player has chosen to leave the race, take him to the home screen now. The match
        // server has already removed him from the match, but its confirmation never arrived.
        if (IsLeaving)
        {
            FinishLeaving();
            return;
        }
        if (!Game.instance.sessionManager.IsSessionEnding())
        {
            LostMatchCheck.LeaveIfMatchIsOver(true);
            return;
        }
        mIsMatchOver = true;
        OnSessionEnd();
    }
}

/// <summary>Waits for the last messages of an online race after its end.</summary>
public sealed class MultiplayerRaceEndState() : MatchPhaseState(EGameState.MultiplayerRaceEndState)
{
    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        Managers.raceEndManager.SetState(MultiplayerRaceEndManager.RaceEndState.Running);
        StartConnectionCheck();
    }

    public override void OnExit(GameState inNextState)
    {
        base.OnExit(inNextState);
        Managers.raceEndManager.SetState(MultiplayerRaceEndManager.RaceEndState.Idle);
        UI?.dialogBoxManager.TryGetCachedDialog<ConnectionStatusDialogBox>()?.Hide();
    }

    public override void UpdateAfterSimulation() => Game.instance.vehicleManager.Update();

    public override void ProcessMessage(MultiplayerStageMSG inMessage)
    {
        base.ProcessMessage(inMessage);
        if (inMessage is not MultiplayerStateMSG_RaceEnd_OnStatusChange { status: RaceEndStatus.InPostRace }) return;
        // Apply the final places now, because on a slow connection
        // they may have arrived only after the end of the race.
        Game.instance.sessionManager.ApplyLastReportedPlaces();
        Game.instance.stateManager.SetState(EGameState.MultiplayerPostRaceState);
    }
}

public sealed class MultiplayerPostRaceState()
    : MatchPhaseState(EGameState.MultiplayerPostRaceState, new(UIScreenType.RacePodiumScreen))
{
    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        Managers.chatManager.SetState(MultiplayerChatManager.ChatState.Enabled);
    }

    public override void SimulationUpdate() { }

    public override void OnContinueButton()
    {
        base.OnContinueButton();
        PostRaceRewards.ProcessRewards();
        MultiplayerManager.GoToFrontend();
    }
}

/// <summary>
/// Takes the player to the home screen after he has left an online race and the match server has confirmed it.
/// </summary>
public sealed class MultiplayerQuitGameState() : GameState(EGameState.MultiplayerQuitGameState, isBackKeyEnabled: true)
{
    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        MultiplayerClient.instance.managers.raceManager.SetState(MultiplayerRaceManager.State.Idle);
        MultiplayerManager.GoToFrontend();
    }
}
