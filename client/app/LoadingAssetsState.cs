using System.Globalization;

/// <summary>
/// Leads from one big phase to the next: covers the screen, lets go of what is not needed any more, loads what is, and
/// enters the states that were set before.
/// </summary>
public sealed class LoadingAssetsState : AppState
{
    public enum GState { None, Unloading, WaitUnload, Resources, Loading, WaitLoad }
    public enum EState { None, Loading }

    private GState mState;
    private EState mCircuitLoadingState;
    private StateType mAppStateToSet;
    private EGameState mGameStateToSet;
    private UIScreenSet.Type mScreenSetToLoad = UIScreenSet.Type.NotSet;
    private bool mLoadCircuit, mLoadScreenSet, mLoadUIManager;
    private bool mWaitForMatchMakingState, mWaitForCircuitDetailsFromServer, mWaitForEventTeamReset, mWaitForUnloadLiveries;

    public override StateType stateType => StateType.LoadingAssets;
    public EGameState postLoadGameState => mGameStateToSet;
    public GState state => mState;

    public void SetPostLoadingStates(StateType app_state, EGameState game_state) => (mAppStateToSet, mGameStateToSet) = (app_state, game_state);
    public void SetWaitForMatchMakingState(bool inValue) => mWaitForMatchMakingState = inValue;
    public void SetWaitForCircuitDetailsFromServer(bool inValue) => mWaitForCircuitDetailsFromServer = inValue;

    private static UIManager? UI => UIManager.InstanceExists ? UIManager.instance : null;
    private static bool IsBooting => App.instance.isBootingUp;

    public override void OnEnter(StateType inPreviousState)
    {
        base.OnEnter(inPreviousState);
        mState = GState.Unloading;
        // A game that starts anew brings the player's own team along.
        if (mGameStateToSet == EGameState.None) mWaitForEventTeamReset = false;
        if (inPreviousState != StateType.Boot) AudioManager.instance.PlayNextMusicTrack();
        var toRace = mGameStateToSet is EGameState.MultiplayerResources or EGameState.TutorialLocalSimResourcesState or EGameState.LocalSimResourcesState
            || (mGameStateToSet == EGameState.TutorialStartState && Game.IsActive() && Game.instance.tutorialManager is { sessionTutorialId: 1 });

        // A restart out of an early boot has no loading screen yet, and what is shown then stays.
        if (UI is not { isReady: true } ui) return;
        if (toRace) ui.ChangeScreenFull(UIScreenType.SessionLoadingScreen, UIManager.ScreenTransition.FadeFrom, 1, inDeferredCheck: false);
        else if (inPreviousState != StateType.Boot && ui.GetScreen(UIScreenType.TitleLoadingScreen) != null)
            ui.ChangeScreenFull(UIScreenType.TitleLoadingScreen, UIManager.ScreenTransition.Wipe, 1, inDeferredCheck: false);
    }

    public override void OnExit(StateType inNextState)
    {
        base.OnExit(inNextState);
        UI?.ClearNavigationStacks();
    }

    public override void Update()
    {
        var step = mState;
        try
        {
            switch (step)
            {
                case GState.Unloading: Unload(); break;
                case GState.WaitUnload:
                    if (UI is { isUnloadingScreens: true } || mWaitForUnloadLiveries) break;
                    mState = GState.Resources;
                    break;
                case GState.Resources:
                    Content.Unload();
                    if (World.Current.HasWindow) SystemMemory.GiveBack();
                    mState = GState.Loading;
                    break;
                case GState.Loading: Load(); break;
                case GState.WaitLoad: WaitLoad(); break;
            }
        }
        catch (Exception error)
        {
            throw new InvalidOperationException($"Error - State - {step} - {error.Message}", error);
        }
    }

    // ---- Away with the old ----

    private void Unload()
    {
        UI?.ClearLoadingProgress();
        if (!mWaitForEventTeamReset && mGameStateToSet == EGameState.Frontend && Game.IsActive()
            && MultiplayerClient.instance.data.mGameMode == GameModes.Event)
        {
            // The team of an event race gives way to the player's own.
            MultiplayerClient.instance.data.SetGameMode(GameModes.NotSet);
            mWaitForEventTeamReset = true;
            // The login says what is wrong, and tries again.
            Game.instance.userDataManager.RefreshPlayerDeck(false, OnTeamReset, () => App.instance.RestartGame(false, true));
        }
        if (UI is not { isScreenFadeActive: false, isLoadingScreens: false } ui || mWaitForEventTeamReset) return;

        mLoadCircuit = false;
        mCircuitLoadingState = EState.None;
        if (Game.IsActive())
        {
            App.instance.sessionCameraManager.ClearReferences();
            Game.instance.sessionManager?.UnloadCircuitScene();
        }
        ChooseWhatToUnload(ui);
        mWaitForUnloadLiveries = true;
        App.instance.Run(UnloadLiveries());
        mState = GState.WaitUnload;
    }

    public void OnTeamReset(object? inTeam) => mWaitForEventTeamReset = false;

    private void ChooseWhatToUnload(UIManager ui)
    {
        switch (mGameStateToSet)
        {
            case EGameState.None:
                ui.Unload();
                foreach (var set in new[] { UIScreenSet.Type.Boot, UIScreenSet.Type.Login, UIScreenSet.Type.Core, UIScreenSet.Type.Simulation,
                    UIScreenSet.Type.Frontend, UIScreenSet.Type.Tutorial }) ui.UnloadScreenSet(set);
                break;

            case EGameState.TutorialStartState or EGameState.TutorialSessionState:
                mScreenSetToLoad = UIScreenSet.Type.Tutorial;
                mLoadCircuit = true;
                break;

            case EGameState.Frontend or EGameState.MultiplayerJoinLobbyState or EGameState.MultiplayerMatchmaking or EGameState.LocalSimMatchmakingState:
                MultiplayerClient.instance.data.SetGameMode(GameModes.NotSet);
                AppNotifications.RetrieveStoredRaceNotifyTime();
                if (!IsBooting) AudioManager.instance.StopAll();
                var left = Game.IsActive() ? Game.instance.stateManager.mCurrentState : null;
                if (left?.type is EGameState.TutorialSessionState or EGameState.TutorialStartState) ui.UnloadScreenSet(UIScreenSet.Type.Tutorial);
                else if (left?.type is EGameState.MultiplayerMatchmaking or EGameState.MultiplayerQuitGameState || left?.IsSimulation() == true)
                {
                    if (!IsBooting) ui.Unload();
                    ui.UnloadScreenSet(UIScreenSet.Type.Simulation);
                }
                ui.UnloadScreenSet(UIScreenSet.Type.Boot);
                if (!IsBooting)
                {
                    ui.UnloadScreenSet(UIScreenSet.Type.Frontend);
                    ui.UnloadScreenSet(UIScreenSet.Type.Login);
                }
                mScreenSetToLoad = IsBooting ? UIScreenSet.Type.NotSet : UIScreenSet.Type.Frontend;
                break;

            default:
                ui.Unload();
                ui.UnloadScreenSet(UIScreenSet.Type.Frontend);
                ui.UnloadScreenSet(UIScreenSet.Type.Login);
                mScreenSetToLoad = UIScreenSet.Type.Simulation;
                mLoadCircuit = true;
                break;
        }
    }

    private IEnumerator<Wait> UnloadLiveries()
    {
        App.instance.carRenderManager?.CleanupTextureCache(null);
        yield return Wait.Frame;
        mWaitForUnloadLiveries = false;
    }

    // ---- In with the new ----

    private void Load()
    {
        var ui = UIManager.instance;
        ui.ClearLoadingProgress();
        if (mLoadCircuit) App.instance.Run(LoadCircuit());
        mLoadUIManager = !ui.isReady && mAppStateToSet != StateType.Boot;
        if (mLoadUIManager) ui.Load();
        mLoadScreenSet = mScreenSetToLoad != UIScreenSet.Type.NotSet;
        if (mLoadScreenSet) ui.LoadScreenSet(mScreenSetToLoad);
        mState = GState.WaitLoad;
    }

    private IEnumerator<Wait> LoadCircuit()
    {
        mCircuitLoadingState = EState.Loading;
        while (mWaitForCircuitDetailsFromServer) yield return Wait.Frame;
        var session = Game.instance.sessionManager;
        session.SetChampionship(Game.instance.championship);
        var name = session.eventDetails.circuit.Scene;
        for (var load = Scenes.Load(name); !load.Done;) yield return Wait.Frame;
        if (Scenes.Find(name) is { } scene) session.SetCircuit(scene);
        else Debug.LogError($"The circuit {name} cannot be loaded.");
    }

    public bool IsScreenSetLoaded() => UI is { isReady: true } ui
        && (!mLoadScreenSet || mScreenSetToLoad == UIScreenSet.Type.NotSet || ui.IsScreenSetLoaded(mScreenSetToLoad, false));

    private void WaitLoad()
    {
        // On the way to the login there is nothing to wait for: it loads its own screens.
        if (mAppStateToSet != StateType.Boot && !IsScreenSetLoaded()) return;
        if (mCircuitLoadingState == EState.Loading)
        {
            if (!Game.instance.sessionManager.isCircuitLoaded || mWaitForMatchMakingState) return;
            mCircuitLoadingState = EState.None;
        }
        GoToNextStates();
    }

    public void GoToNextStates()
    {
        var (appState, gameState) = (mAppStateToSet, mGameStateToSet);
        mState = GState.None;
        (mAppStateToSet, mGameStateToSet, mScreenSetToLoad) = (StateType.None, EGameState.None, UIScreenSet.Type.NotSet);

        // Forgotten first: the next states may start the next transition.
        if (appState != StateType.None) App.instance.stateManager.SetState(appState);
        if (gameState != EGameState.None && Game.IsActive())
            Game.instance.stateManager.SetState(gameState, GameStateManager.StateChangeType.CheckForFadedScreenChange, false);
    }

    public float GetLoadingProgressNormalised01()
    {
        if (mState is not (GState.Loading or GState.WaitLoad)) return 0;
        var (sum, count) = (0f, 0);
        if (mLoadCircuit) (sum, count) = (mCircuitLoadingState == EState.Loading ? 0 : 1, 1);
        if (mLoadUIManager) (sum, count) = (sum + (UI is { isReady: true } ? 1 : 0), count + 1);
        if (mLoadScreenSet) (sum, count) = (sum + (UI?.GetLoadingProgressNormalised01() ?? 0), count + 1);
        return count == 0 ? 0 : Math.Clamp(sum / count, 0, 1);
    }

    public override string ToString() => string.Create(CultureInfo.InvariantCulture, $"{mState} for {mAppStateToSet}, {mGameStateToSet}");
}
