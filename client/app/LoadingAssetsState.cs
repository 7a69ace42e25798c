using System.Globalization;

/// <summary>
/// Loads and unloads assets between two phases of the game. Then enters the states that were passed to
/// <see cref="SetPostLoadingStates"/>. This rarely takes long: the menus stay loaded, and <see cref="RaceLoader"/>
/// loads a race's assets while the player waits for the other teams.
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
    private bool mWaitForMatchMakingState,
        mWaitForCircuitDetailsFromServer,
        mWaitForEventTeamReset,
        mWaitForUnloadLiveries;

    public override StateType stateType => StateType.LoadingAssets;
    public EGameState postLoadGameState => mGameStateToSet;
    public GState state => mState;
    public bool isFollowedByLogin => mAppStateToSet == StateType.Boot;

    public void SetPostLoadingStates(StateType app_state, EGameState game_state)
    {
        mAppStateToSet = app_state;
        mGameStateToSet = game_state;
    }

    public void SetWaitForMatchMakingState(bool inValue) => mWaitForMatchMakingState = inValue;
    public void SetWaitForCircuitDetailsFromServer(bool inValue) => mWaitForCircuitDetailsFromServer = inValue;

    private static UIManager? UI => UIManager.InstanceExists ? UIManager.instance : null;
    private static bool IsBooting => App.instance.isBootingUp;

    public override void OnEnter(StateType inPreviousState)
    {
        base.OnEnter(inPreviousState);
        mState = GState.Unloading;
        // Before a restart, don't wait until the player's own team is loaded, because the next login loads it anyway.
        if (mGameStateToSet == EGameState.None) mWaitForEventTeamReset = false;
        if (inPreviousState != StateType.Boot) AudioManager.instance.PlayNextMusicTrack();
        // Keep the current page if the game restarts so early that it has no loading screen yet.
        if (UI is not { isReady: true } ui) return;
        if (mGameStateToSet is EGameState.MultiplayerResources or EGameState.TutorialLocalSimResourcesState
                or EGameState.LocalSimResourcesState
            || (mGameStateToSet == EGameState.TutorialStartState && Game.IsActive()
                && Game.instance.tutorialManager is { sessionTutorialId: 1 }))
            ui.ChangeScreenFull(UIScreenType.SessionLoadingScreen, UIManager.ScreenTransition.FadeFrom, 1,
                inDeferredCheck: false);
        // Show the title page even if another page is still fading in.
        // Otherwise, that page would stay open during the restart.
        else if (inPreviousState != StateType.Boot && !AreMenusReady
            && ui.GetScreen(UIScreenType.TitleLoadingScreen) is { } title)
            ui.ChangeScreen(UIManager.CreateNavigationData(title), UIManager.ScreenTransition.Wipe, 1,
                UIManager.NavigationType.Normal);
    }

    private bool IsGoingToMenus => mGameStateToSet is EGameState.Frontend or EGameState.MultiplayerJoinLobbyState
        or EGameState.MultiplayerMatchmaking or EGameState.LocalSimMatchmakingState;

    /// <summary>Whether the game can return to the home screen without a loading page.</summary>
    private bool AreMenusReady => IsGoingToMenus && UI is { isReady: true } ui
        && ui.IsScreenSetLoaded(UIScreenSet.Type.Frontend, false);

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
                case GState.Unloading:
                    Unload();
                    break;
                case GState.WaitUnload:
                    if (UI is { isUnloadingScreens: true } || mWaitForUnloadLiveries) break;
                    mState = GState.Resources;
                    break;
                case GState.Resources:
                    Content.Unload();
                    if (World.Current.HasWindow) SystemMemory.ReturnUnusedMemory();
                    mState = GState.Loading;
                    break;
                case GState.Loading:
                    Load();
                    break;
                case GState.WaitLoad:
                    WaitLoad();
                    break;
            }
        }
        catch (Exception error)
        {
            throw new InvalidOperationException($"Error - State - {step} - {error.Message}", error);
        }
    }

    // ---- Unloading ----

    private void Unload()
    {
        UI?.ClearLoadingProgress();
        if (!mWaitForEventTeamReset && mGameStateToSet == EGameState.Frontend && Game.IsActive()
            && MultiplayerClient.instance.data.mGameMode == GameModes.Event)
        {
            // An event may have lent the player a team, so load his own again.
            MultiplayerClient.instance.data.SetGameMode(GameModes.NotSet);
            mWaitForEventTeamReset = true;
            // If the player's team can't be loaded, restart the game:
            // the login then reports the problem and tries again.
            Game.instance.userDataManager.RefreshPlayerDeck(false, OnTeamReset,
                () => App.instance.RestartGame(false, true));
            TalkingToPlayfabDialogBox.ShowWhile(() => mWaitForEventTeamReset);
        }
        if (UI is not { isLoadingScreens: false, isUnloadingScreens: false } ui || mWaitForEventTeamReset) return;
        // Wait until the loading page covers the screen, before other pages are unloaded. Not needed on the
        // way to a race, where no page is unloaded, nor before the first page, when the screen is covered anyway.
        if (ui.isScreenFadeActive && ui.currentScreen is not (null or SessionLoadingScreen) && !AreMenusReady) return;

        mLoadCircuit = false;
        mCircuitLoadingState = EState.None;
        if (mGameStateToSet == EGameState.None)
            UnloadEverything(ui);
        else
            ChooseWhatToLoad(ui);
    }

    public void OnTeamReset(object? inTeam) => mWaitForEventTeamReset = false;

    private void UnloadEverything(UIManager ui)
    {
        if (Game.IsActive()) RaceLoader.instance.UnloadRace();
        ui.Unload();
        UIScreenSet.Type[] screenSets =
        [
            UIScreenSet.Type.Boot, UIScreenSet.Type.Login, UIScreenSet.Type.Core, UIScreenSet.Type.Simulation,
            UIScreenSet.Type.Frontend, UIScreenSet.Type.Tutorial
        ];
        // The loading page stays open until the game has started again.
        foreach (var set in screenSets)
            ui.StartScreenUnloading(null,
                [.. UIScreenSet.GetScreens(set).Where(type => ui.currentScreenName != type.ToString())]);
        mWaitForUnloadLiveries = true;
        App.instance.Run(UnloadLiveries());
        mState = GState.WaitUnload;
    }

    private void ChooseWhatToLoad(UIManager ui)
    {
        ui.ClearBackStackAction();
        if (!IsBooting && ui.isReady) ui.dialogBoxManager.HideAll(true);
        if (IsGoingToMenus)
        {
            MultiplayerClient.instance.data.SetGameMode(GameModes.NotSet);
            AppNotifications.RetrieveStoredRaceNotifyTime();
            if (!IsBooting) AudioManager.instance.StopAll();
            mScreenSetToLoad = UIScreenSet.Type.Frontend;
            mState = GState.Loading;
            return;
        }
        mScreenSetToLoad = mGameStateToSet is EGameState.TutorialStartState or EGameState.TutorialSessionState
            ? UIScreenSet.Type.Tutorial
            : UIScreenSet.Type.Simulation;
        mLoadCircuit = true;
        mState = GState.Resources;
    }

    private IEnumerator<Wait> UnloadLiveries()
    {
        App.instance.carRenderManager?.CleanupTextureCache(null);
        yield return Wait.NextFrame;
        mWaitForUnloadLiveries = false;
    }

    // ---- Loading ----

    private void Load()
    {
        var ui = UIManager.instance;
        ui.ClearLoadingProgress();
        if (mLoadCircuit) App.instance.Run(LoadCircuit());
        mLoadUIManager = !ui.isReady && mAppStateToSet != StateType.Boot;
        if (mLoadUIManager) ui.Load();
        mLoadScreenSet = mScreenSetToLoad != UIScreenSet.Type.NotSet;
        if (mLoadScreenSet && !mLoadCircuit) ui.LoadScreenSet(mScreenSetToLoad);
        mState = GState.WaitLoad;
    }

    private IEnumerator<Wait> LoadCircuit()
    {
        mCircuitLoadingState = EState.Loading;
        RaceLoader.instance.LoadRace(null, mScreenSetToLoad);
        while (mWaitForCircuitDetailsFromServer) yield return Wait.NextFrame;
        Game.instance.sessionManager.SetChampionship(Game.instance.championship);
        RaceLoader.instance.LoadRace(Game.instance.sessionManager.eventDetails.circuit, mScreenSetToLoad);
    }

    public bool IsScreenSetLoaded() => UI is { isReady: true } ui
        && (!mLoadScreenSet || mScreenSetToLoad == UIScreenSet.Type.NotSet
            || ui.IsScreenSetLoaded(mScreenSetToLoad, false));

    private void WaitLoad()
    {
        // Before a login, don't wait for a screen set: the login loads its own screens.
        if (mAppStateToSet != StateType.Boot && !IsScreenSetLoaded()) return;
        if (mCircuitLoadingState == EState.Loading)
        {
            if (!RaceLoader.instance.IsReady || mWaitForMatchMakingState) return;
            mCircuitLoadingState = EState.None;
        }
        GoToNextStates();
    }

    public void GoToNextStates()
    {
        var appState = mAppStateToSet;
        var gameState = mGameStateToSet;
        mState = GState.None;
        mAppStateToSet = StateType.None;
        mGameStateToSet = EGameState.None;
        mScreenSetToLoad = UIScreenSet.Type.NotSet;

        // Enter the next states only after the fields have been reset. These states may set the fields
        // again to load other assets, and resetting the fields later would cancel that.
        if (appState != StateType.None) App.instance.stateManager.SetState(appState);
        if (gameState == EGameState.None || !Game.IsActive()) return;
        var page = UI?.currentScreen;
        Game.instance.stateManager.SetState(gameState, GameStateManager.StateChangeType.CheckForFadedScreenChange,
            false);
        // If the same page is still open, close it and open it again. A lobby's page stops asking the
        // server for news when a race is about to start, and only begins again when it is opened.
        if (gameState == EGameState.Frontend && page != null && UI is { isChangingScreen: false } ui
            && ui.currentScreen == page)
            ui.ChangeScreen(page.screenType, static () => { });
    }

    public float GetLoadingProgressNormalised01()
    {
        if (mState is not (GState.Loading or GState.WaitLoad)) return 0;
        var (sum, count) = (0f, 0);
        if (mLoadCircuit)
        {
            sum = mCircuitLoadingState == EState.Loading ? 0 : 1;
            count = 1;
        }
        if (mLoadUIManager)
        {
            sum += UI is { isReady: true } ? 1 : 0;
            count++;
        }
        if (mLoadScreenSet)
        {
            sum += UI?.GetLoadingProgressNormalised01() ?? 0;
            count++;
        }
        return count == 0 ? 0 : Math.Clamp(sum / count, 0, 1);
    }

    public override string ToString() =>
        string.Create(CultureInfo.InvariantCulture, $"{mState} for {mAppStateToSet}, {mGameStateToSet}");
}
