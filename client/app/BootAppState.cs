/*
 * Carries out the start of the game as an application state: OnEnter clears the previous run and
 * launches a data, a bundle and an interface machine, and Update polls them until all three are
 * Done. They meet at fixed points. The bundles wait until the data machine is past the login, and
 * the interface waits for the bundles before it loads the core screens. The data machine waits for
 * the bundles before it sets up the game, and for the interface before it opens the first page or
 * race. A step ends at once, through a callback, or when polling finds its condition met.
 */
using Career;

/// <summary>
/// Starts or restarts the game. Three state machines run side by side and
/// wait for each other: login and data, asset bundles, and the interface.
/// </summary>
public sealed class BootAppState : AppState
{
    /// <summary>
    /// The order of the values matters: UpdateAssetBundles compares with &gt;= to see whether the
    /// login is over, so a new step has to stand where it happens in time. None is the value before
    /// a start, and also tells SetPlayfabState to stop.
    /// </summary>
    public enum PlayfabState
    {
        None, LoginPlayerChoice, ConnectToPlayFab, VerifyClientVersion, CheckSelectLanguage, ValidateTitleDataPt1,
        ValidateTitleDataPt2, LoadPlayfabData, ShowTracking, InventorySync, ManagerSetups, ResourcesLoaded,
        CheckReconnect, WaitLoadUI, Finished_Frontend, Finished_InRace, Finished_PreTutorial, Done,
    }

    public enum AssetBundlesState { None, WaitLogin, Load, VerifyIntegrity, Downloading, Done }

    /// <summary>
    /// Ordered by time as well: from LoadLoginScreens on, a &gt;= comparison lets the loading bar
    /// replace the legal notice.
    /// </summary>
    public enum AssetsLoadState
    {
        None, LoadBootScreens, LoadLoginScreens, LoadCoreScreens, HQSceneLoad, CarSceneLoad, LoadFrontScreens, Done
    }

    public const string SHOW_LOGIN_BUTTONS_KEY = PreferenceKeys.ShowLoginButtons;

    /// <summary>How long the legal notice is shown before the loading bar takes its place.</summary>
    private const float LegalNoticeSeconds = 3;

    private PlayfabState mPlayfabState;
    private AssetBundlesState mAssetBundlesState;
    private AssetsLoadState mAssetsLoadState;
    /// <summary>
    /// What to do when everything is loaded. It is set by the answer about reconnecting and run by
    /// AdvanceLoginStateWhenReady, because that answer can arrive long before the screens are
    /// ready.
    /// </summary>
    private Action? mBootAction;
    private int mStatesComplete, mStatesTotal;
    private double mTimeOnEnter;
    private bool mIsRelogging, mBootFinished;
    /// <summary>
    /// Identifies the current run for callbacks. Unlike StartCount it goes up when the state is
    /// left, so a reply that arrives between two starts is already out of date.
    /// </summary>
    private int mBootCount;

    public override StateType stateType => StateType.Boot;
    public PlayfabState playfabState => mPlayfabState;
    public AssetBundlesState assetBundlesState => mAssetBundlesState;
    public AssetsLoadState assetsLoadState => mAssetsLoadState;

    /// <summary>How often the game has started or restarted since it was opened.</summary>
    public int StartCount { get; private set; }

    /// <summary>
    /// Before the first start both counters are 0, and the check for a total below 1 avoids
    /// dividing by zero. With 13 of 26 steps entered the result is 0.5. The clamp holds it at 1 if
    /// more steps are counted than the total, and mBootFinished gives 1 if a run skipped some.
    /// </summary>
    public float loadingProgress01 =>
        mBootFinished || mStatesTotal < 1 ? 1 : Math.Clamp((float)mStatesComplete / mStatesTotal, 0, 1);

    public void SetIsReloggingIn(bool inValue) => mIsRelogging = inValue;
    public void IncrementStateComplete() => mStatesComplete++;

    /// <summary>
    /// Makes an action do nothing if the game has restarted in the meantime:
    /// late replies to the old start must not affect the new one.
    /// </summary>
    private Action IgnoreAfterRestart(Action action)
    {
        // The number is read when the callback is created, not when it runs. If it is created in
        // run 3 and the game restarts, mBootCount is 4 by the time the reply comes, and the action
        // is dropped.
        var run = mBootCount;
        return () =>
        {
            if (run == mBootCount) action();
        };
    }

    public override void OnExit(StateType inNextState)
    {
        base.OnExit(inNextState);
        mBootCount++;
        UIManager.instance.SetBackgroundColor(SkiaSharp.SKColors.Black);
    }

    public override void OnEnter(StateType inPreviousState)
    {
        base.OnEnter(inPreviousState);
        StartCount++;
        mBootFinished = false;
        mStatesComplete = 0;
        // The steps of a start that goes straight to ConnectToPlayFab and downloads bundles: 14
        // for data, 5 for bundles and 7 for the interface. Other routes differ a little:
        // LoginPlayerChoice adds one, and bundles that need no download save two. Adjust the
        // number when steps are added or removed.
        mStatesTotal = 26;
        mTimeOnEnter = Clock.Time;
        mBootAction = null;
        mPlayfabState = PlayfabState.None;
        mAssetBundlesState = AssetBundlesState.None;
        mAssetsLoadState = AssetsLoadState.None;
        // Has to come before the first step is entered below, otherwise the trace would miss it.
        BootTrace.StartTrace();
        // Must precede the login steps: when logging in again, SetPlayfabState creates the new
        // game immediately, and a later reset would destroy it.
        ResetAllData();
        App.instance.MarkBootingUp(true);
        App.instance.ResumeProcessingPlayfabQueueAfterRestart();

        // The request to log in again counts for one start. It is cleared before any step is
        // entered, so the next restart goes through the full login unless SetIsReloggingIn is
        // called again. When it is set, the account manager isn't reset and both login steps are
        // skipped.
        var isReloggingIn = mIsRelogging;
        mIsRelogging = false;
        if (isReloggingIn)
            SetPlayfabState(PlayfabState.VerifyClientVersion);
        else
        {
            App.instance.playfabAccountManager.Reset();
            GoToPlayFabLoginState();
        }
        SetAssetBundlesState(AssetBundlesState.WaitLogin);
        SetAssetsLoadState(AssetsLoadState.LoadBootScreens);
        UIManager.instance.SetBackgroundColor(UIConstants.bootUpColor);
        if (UIManager.instance.currentScreen == null) UIManager.instance.CoverPage();
    }

    private static void ResetAllData()
    {
        // At the first start no game exists yet, so there is nothing to destroy. The tutorial flag
        // has to be reset before Destroy, because it is reached through the game object.
        if (Game.IsActive())
        {
            if (Game.instance.tutorialManager is { tutorialsActive: true } tutorialManager)
                tutorialManager.tutorialHolder?.ResetTutorialIsOn();
            Game.instance.Destroy();
        }
        AssetBundleManager.DestroyInstance();
        App.instance.carRenderManager?.CleanupTextureCache(null);
    }

    public override void Update()
    {
        // Until the player is logged in, the login itself reports a lost connection, and he can try again.
        if (Game.IsActive()) NoInternetConnectionDialogBox.ShowIfOffline();
        // The order decides who sees a change in the same frame. The bundles come after the data,
        // so they can start in the frame in which the login is completed; a step that the bundles
        // finish here is noticed by the other two in the next frame.
        UpdateInterfaceLoading();
        AdvanceLoginStateWhenReady();
        UpdateAssetBundles();
        // Once true, this stays true until the next OnEnter, so the progress can't fall back from
        // 1.
        mBootFinished |= mPlayfabState == PlayfabState.Done && mAssetBundlesState == AssetBundlesState.Done
            && mAssetsLoadState == AssetsLoadState.Done;
        BootTrace.LogIfStuck(this);
    }

    // ---- Login and data ----

    /// <summary>
    /// Enters the login step. The player only has to choose how to log in if there is more than one way.
    /// </summary>
    public void GoToPlayFabLoginState() =>
        SetPlayfabState(Preferences.GetInt(SHOW_LOGIN_BUTTONS_KEY, 1) == 1
            ? PlayfabState.LoginPlayerChoice
            : PlayfabState.ConnectToPlayFab);

    /// <summary>
    /// Enters a step of the login. If the step ends immediately, enters the next one, and so on.
    /// A reply may call this method while another step is still being entered.
    /// </summary>
    public void SetPlayfabState(PlayfabState inState)
    {
        // Steps that end at once are handled in this loop instead of by recursion. If a reply
        // comes while a step is still being entered, a nested call moves mPlayfabState ahead. The
        // outer loop must then get None, or it would overwrite the newer state. So a step whose
        // callback calls SetPlayfabState has to return None.
        for (var next = inState; next != PlayfabState.None;)
        {
            mPlayfabState = next;
            IncrementStateComplete();
            BootTrace.Step("data", next);
            next = EnterStateAndGetNext(next);
        }
    }

    /// <returns>The next step if this one ends at once, otherwise <c>None</c>.</returns>
    private PlayfabState EnterStateAndGetNext(PlayfabState state)
    {
        switch (state)
        {
            case PlayfabState.LoginPlayerChoice:
                // Falls through to the normal login if there is nothing to choose. Otherwise the
                // step lasts until a button of the login screen is pressed.
                return HasToChooseLogin ? PlayfabState.None : PlayfabState.ConnectToPlayFab;
            case PlayfabState.ConnectToPlayFab:
                App.instance.playfabAccountManager.DoInitialLogin(OnLogin);
                break;
            case PlayfabState.VerifyClientVersion:
                CreateGame();
                break;
            case PlayfabState.CheckSelectLanguage when !NeedToSelectLanguage():
                return PlayfabState.ValidateTitleDataPt1;
            case PlayfabState.CheckSelectLanguage:
                AskForLanguage();
                break;
            case PlayfabState.ValidateTitleDataPt1:
                Validate(server => server.Validate_TitleDataPart1(), PlayfabState.ValidateTitleDataPt2);
                break;
            case PlayfabState.ValidateTitleDataPt2:
                Validate(server => server.Validate_TitleDataPart2(), PlayfabState.LoadPlayfabData);
                break;
            case PlayfabState.LoadPlayfabData:
                ProcessLoginReply();
                break;
            case PlayfabState.ShowTracking:
                // Does no work of its own, but still counts as one step of the progress.
                return PlayfabState.InventorySync;
            case PlayfabState.InventorySync:
                Game.instance.titleDataManager.GetPlayerSegments();
                Game.instance.OnTitleDataLoaded();
                break;
            case PlayfabState.ManagerSetups:
                App.instance.analyticsManager.Initialize();
                App.instance.notifications.Initialize();
                App.instance.pushNotifications.Initialize();
                break;
            case PlayfabState.ResourcesLoaded:
                SetUpGame();
                break;
            case PlayfabState.CheckReconnect:
                // Can return WaitLoadUI at once, whether the answer is immediate or late, because
                // the callback merely stores mBootAction and doesn't change the state. WaitLoadUI
                // then lasts until the action is there.
                MultiplayerClient.instance.reconnect.GetReconnectionStatus(OnCheckPlayerIsReconnecting);
                return PlayfabState.WaitLoadUI;
            case PlayfabState.Finished_Frontend:
                MultiplayerManager.GoToFrontend();
                return PlayfabState.Done;
            case PlayfabState.Finished_InRace:
                App.instance.stateManager.SetState(StateType.ReconnectingGame);
                return PlayfabState.Done;
            case PlayfabState.Finished_PreTutorial:
                TutorialStartState.Load();
                return PlayfabState.Done;
        }
        return PlayfabState.None;
    }

    /// <summary>
    /// A missing setting counts as 1, so the player is asked at first. CreateGame stores 0 after a
    /// login, and from then on GoToPlayFabLoginState goes directly to ConnectToPlayFab.
    /// </summary>
    private static bool HasToChooseLogin => PlayFabAccountManager.ShouldAskHowToLogIn
        && Preferences.GetInt(SHOW_LOGIN_BUTTONS_KEY, 1) != 0;

    /// <summary>
    /// Reached after a successful login or when logging in again. From here on Game.instance
    /// exists, which the later data steps and the end of the bundle loading rely on. The login
    /// choice is switched off here and not earlier, so a failed login doesn't use it up.
    /// </summary>
    private void CreateGame()
    {
        Game.CreateGame();
        App.instance.playfabAccountManager.LoadUserData();
        Preferences.SetInt(SHOW_LOGIN_BUTTONS_KEY, 0);
        Preferences.Save();
        App.instance.clientVersionManager.CheckVersion(Continue(PlayfabState.CheckSelectLanguage));
    }

    private void AskForLanguage() => UIManager.instance.TryShowDialogWhenReady(
        () => UIManager.instance.dialogBoxManager.GetDialog<LanguageSelectDialogBox>()
            ?.Show(Continue(PlayfabState.ValidateTitleDataPt1)), () => App.instance.RestartGame(false, true));

    /// <summary>
    /// Starts or parses what the login needs and returns without waiting.
    /// AdvanceLoginStateWhenReady checks in each frame whether title data, player data, server time
    /// and login report are ready.
    /// </summary>
    private static void ProcessLoginReply()
    {
        ServerTime.GetServerTime();
        Game.instance.player.loginData.OnLogin();
        Game.instance.titleDataManager.ParseTitleData();
        Game.instance.userDataManager.ParseUserData();
        Game.instance.userStatisticsManager.ParseStatisticsData();
        DeletionRequest.CheckHasRequestedDeletion();
        SendLoginNotificationToFriends();
        PlayWithFriends_CodeResolver.LoadData();
    }

    /// <summary>
    /// Runs after the bundles are done. The inventory is parsed before its cards are validated, and
    /// the step ends when polling finds the cards validated and the headquarters ready.
    /// </summary>
    private static void SetUpGame()
    {
        Localisation.LoadData();
        Game.instance.OnPreResourcesLoaded();
        Game.instance.inventoryManager.ParseInventoryData();
        App.instance.adverts.PreInit();
        Game.instance.OnResourcesLoaded();
        Game.instance.inventoryManager.ValidatePlayerCards();
        Game.instance.popupNotificationQueue.LoadSeriesUnlockNotifications();

        // Apply the effects of the last race on drivers and parts only
        // now, because drivers and parts have only just been loaded.
        if (Game.instance.player.loginData.data is { } login)
        {
            PostRaceRewards.OnLogin(login);
            Game.instance.raceQueueManager.paidFee = login.Fee;
        }
    }

    private Action Continue(PlayfabState next) => IgnoreAfterRestart(() => SetPlayfabState(next));

    private void Validate(Action<IServerFunctions> function, PlayfabState next)
    {
        // Create the callback before sending. Inside the reply it would read the run number of
        // that moment, and a late reply from before a restart would count as current. The reply's
        // content isn't used: its arrival is what moves the login on.
        var go = Continue(next);
        BackendClient.Send(function, _ => go());
    }

    private void AdvanceLoginStateWhenReady()
    {
        // Null until CreateGame has run. The cases below that use game! belong to steps after
        // VerifyClientVersion, so the game exists by then.
        var game = Game.IsActive() ? Game.instance : null;
        switch (mPlayfabState)
        {
            case PlayfabState.LoadPlayfabData when game!.titleDataManager.isReady && game.userDataManager.isReady
                && ServerTime.isReady
                && game.player.loginData.isReady:
                SetPlayfabState(PlayfabState.ShowTracking);
                break;
            case PlayfabState.InventorySync:
                // The store is driven from here in each frame of this step, before its readiness
                // is checked.
                game!.storeManager.OnUpdate();
                if (game.playerRank.mPlayerStatisticsReady && game.storeManager.isReady)
                    SetPlayfabState(PlayfabState.ManagerSetups);
                break;
            // Here the data machine waits for the bundles. This can't lock up, because the bundles
            // need nothing from it beyond CheckSelectLanguage.
            case PlayfabState.ManagerSetups when mAssetBundlesState == AssetBundlesState.Done:
                SetPlayfabState(PlayfabState.ResourcesLoaded);
                break;
            case PlayfabState.ResourcesLoaded
                when game!.inventoryManager.mHasBeenValidated && game.headquarters.mIsReady:
                SetPlayfabState(PlayfabState.CheckReconnect);
                break;
            case PlayfabState.WaitLoadUI when mAssetsLoadState == AssetsLoadState.Done && mBootAction is { } action:
                Game.instance.OnBootFinish();
                // Cleared before the call, so that the action can't run a second time. It leads
                // through FinishLogin to one of the Finished steps and then to Done.
                mBootAction = null;
                action();
                break;
        }
    }

    /// <summary>
    /// Shared by the first login and the Facebook and Apple buttons. A failure leaves the state
    /// unchanged, so the data machine stays where it is until another attempt succeeds.
    /// </summary>
    public void OnLogin(PlayerLoginResponse inResponse)
    {
        if (inResponse.authSuccess)
        {
            Debug.Log("Logged In to PlayFab");
            SetPlayfabState(PlayfabState.VerifyClientVersion);
            return;
        }
        if (inResponse.error is { } error) PlayFabUtils.OnErrorCallback(error);
        Debug.LogError("Failed to connect to Playfab");
    }

    public void OnCheckPlayerIsReconnecting(MultiplayerReconnect.ReconnectStatus inStatus) =>
        mBootAction = () => FinishLogin(inStatus != MultiplayerReconnect.ReconnectStatus.None);

    /// <param name="isReconnecting">Whether the player returns to a match or to a room with friends.</param>
    private void FinishLogin(bool isReconnecting)
    {
        // The first matching case wins: a lost race gets the tournament text even if its fee was
        // free. Without a lost race, a free fee gives RaceBrokenOff, and a paid or missing one
        // RaceCutOff. If there is no login data, nothing is queued.
        var game = Game.instance;
        // Queue this message even if the player returns to a room with friends. The room
        // shows it as well, and the fee isn't refunded before the player has read it.
        if (game.player.loginData.data is { HasRaceFees: true } or { HasLostRace: true }
            && !PostRaceRewards.WasGameClosedBeforeResult)
        {
            game.raceQueueManager.QueueRefundNotification(game.player.loginData.data switch
            {
                { HasLostRace: true } => Texts.TournamentRaceCutOff,
                { Fee: { } fee } when fee.IsFree() => Texts.RaceBrokenOff,
                _ => Texts.RaceCutOff,
            });
        }
        // Returning to a race takes precedence over the tutorial. The tutorial opens only if
        // tutorials are active and the session's tutorial id is 0; in other cases, also without a
        // tutorial manager, the player gets to the frontend.
        if (isReconnecting)
            SetPlayfabState(PlayfabState.Finished_InRace);
        else
            SetPlayfabState(game.tutorialManager is { tutorialsActive: true, sessionTutorialId: 0 }
                ? PlayfabState.Finished_PreTutorial
                : PlayfabState.Finished_Frontend);
    }

    /// <summary>
    /// Whether to ask the player for a language, because the game isn't translated into the machine's language
    /// and he hasn't chosen another one yet. Never asks without a window, because nobody could answer.
    /// </summary>
    private static bool NeedToSelectLanguage() => Services.Current.HasGameWindow
        && !Preferences.Has(PreferenceKeys.HasSelectedLanguage)
        && !Preferences.Has(PreferenceKeys.Language) && !Localisation.IsValidLanguage(DeviceLanguages.Current);

    private static void SendLoginNotificationToFriends()
    {
        // Nothing waits for this call, so it can't hold up the start.
        if (SignInMethod.Current.IsLoggedInToExternalAccount)
            BackendClient.Send(server => server.PushNotifications_SendLoginNotificationToFriends());
    }

    // ---- Buttons of the login screen ----

    public void OnPlayerChoiceDevice() => SetPlayfabState(PlayfabState.ConnectToPlayFab);

    /// <summary>
    /// Unlike the device button, the Facebook and Apple buttons don't enter ConnectToPlayFab. The
    /// state remains as it is while the account manager works, and OnLogin then goes directly to
    /// VerifyClientVersion.
    /// </summary>
    public void OnPlayerChoiceFacebookLoginOrCreate(Action inOnFail, Action inOnCancel) =>
        App.instance.playfabAccountManager.LoginOrCreateFacebookAccount(OnLogin, inOnFail, inOnCancel);

    public void OnPlayerChoiceFacebook(Action inOnFail, Action inOnCancel) =>
        App.instance.playfabAccountManager.RecoverFacebookAccount(OnLogin, inOnFail, inOnCancel);

    public void OnPlayerChoiceSignInWithApple(Action inOnFail, Action inOnCancel) =>
        App.instance.playfabAccountManager.RecoverSignInWithAppleAccount(OnLogin, inOnFail, inOnCancel);

    public void OnPlayerChoiceSignInWithAppleLoginOrCreate(Action inOnFail, Action inOnCancel) =>
        App.instance.playfabAccountManager.LoginOrCreateSignInWithAppleAccount(OnLogin, inOnFail, inOnCancel);

    // ---- Asset bundles ----

    public void SetAssetBundlesState(AssetBundlesState inState)
    {
        for (var next = inState; next != AssetBundlesState.None;)
        {
            mAssetBundlesState = next;
            IncrementStateComplete();
            BootTrace.Step("bundles", next);
            switch (next)
            {
                case AssetBundlesState.Load:
                    AssetBundleManager.instance.OnPlayFabConnected();
                    break;
                case AssetBundlesState.VerifyIntegrity:
                    AssetBundleManager.instance.DownloadAssetBundles(AssetBundleNames.assetBundlesToLoad);
                    // The download is under way, so Downloading is entered in the same call. The
                    // continue is needed to skip the line after the switch, which would end the
                    // loop.
                    next = AssetBundlesState.Downloading;
                    continue;
                case AssetBundlesState.Done:
                    App.instance.OnPlayFabSync();
                    // The game exists here, because the bundles leave WaitLogin only after the
                    // data machine has passed VerifyClientVersion.
                    Game.instance.OnAssetBundlesLoaded();
                    break;
            }
            next = AssetBundlesState.None;
        }
    }

    private void UpdateAssetBundles()
    {
        switch (mAssetBundlesState)
        {
            case AssetBundlesState.WaitLogin when mPlayfabState >= PlayfabState.CheckSelectLanguage:
                SetAssetBundlesState(AssetBundlesState.Load);
                break;
            // If the manager is already finished, nothing has to be downloaded, and both download
            // steps are left out.
            case AssetBundlesState.Load when AssetBundleManager.instance.state == AssetBundleManager.State.Finished:
                SetAssetBundlesState(AssetBundlesState.Done);
                break;
            case AssetBundlesState.Load
                when AssetBundleManager.instance.state == AssetBundleManager.State.ReadyToDownload:
                SetAssetBundlesState(AssetBundlesState.VerifyIntegrity);
                break;
            case AssetBundlesState.Downloading
                when AssetBundleManager.instance.state == AssetBundleManager.State.Finished:
                SetAssetBundlesState(AssetBundlesState.Done);
                break;
        }
    }

    // ---- Interface ----

    public void SetAssetsLoadState(AssetsLoadState inState)
    {
        // Set the state before starting the work, because a callback may come at once and enter
        // the next step from within this call. For the same reason nothing after the switch may
        // touch the state.
        mAssetsLoadState = inState;
        IncrementStateComplete();
        BootTrace.Step("interface", inState);
        var ui = UIManager.instance;
        switch (inState)
        {
            case AssetsLoadState.LoadBootScreens:
                // The interface can outlive a restart, so it is loaded only if it isn't ready. The
                // boot, login and core sets are loaded without a callback, and
                // UpdateInterfaceLoading polls for them.
                if (!ui.isReady) ui.Load();
                ui.LoadScreenSet(UIScreenSet.Type.Boot);
                break;
            case AssetsLoadState.LoadLoginScreens:
                ui.LoadScreenSet(UIScreenSet.Type.Login);
                break;
            case AssetsLoadState.LoadCoreScreens:
                ui.LoadScreenSet(UIScreenSet.Type.Core);
                break;
            case AssetsLoadState.HQSceneLoad:
                // From here to Done, callbacks drive the interface instead of polling. They are
                // bound to the current run, so a scene that finishes after a restart doesn't
                // advance the new one.
                ui.LoadHQScene(Continue(AssetsLoadState.CarSceneLoad));
                break;
            case AssetsLoadState.CarSceneLoad:
                App.instance.carRenderManager.Load(Continue(AssetsLoadState.LoadFrontScreens));
                break;

            // Continue at once if the screen set is already loaded, because LoadScreenSet wouldn't call back.
            case AssetsLoadState.LoadFrontScreens when ui.IsScreenSetLoaded(UIScreenSet.Type.Frontend, true):
                SetAssetsLoadState(AssetsLoadState.Done);
                break;
            case AssetsLoadState.LoadFrontScreens:
                ui.LoadScreenSet(UIScreenSet.Type.Frontend, Continue(AssetsLoadState.Done));
                break;
        }
    }

    private Action Continue(AssetsLoadState next) => IgnoreAfterRestart(() => SetAssetsLoadState(next));

    private void UpdateInterfaceLoading()
    {
        var ui = UIManager.instance;
        // Checked before the switch and in all later steps too, because the notice may have to
        // stay while loading goes on behind it.
        if (mAssetsLoadState >= AssetsLoadState.LoadLoginScreens) CheckChangeLoginScreen();
        switch (mAssetsLoadState)
        {
            case AssetsLoadState.LoadBootScreens when ui.isReady && ui.IsScreenSetLoaded(UIScreenSet.Type.Boot, false)
                && !ui.isChangingScreen:
                // Show the legal notice when the player opens the game, but not when the game restarts. If no page
                // is open, show it after a restart as well, because the window stays covered until a page opens.
                if (!App.instance.isRestarting || ui.currentScreen == null) ui.ChangeScreen(UIScreenType.LegalScreen);
                AudioManager.instance.StartMusic();
                SetAssetsLoadState(AssetsLoadState.LoadLoginScreens);
                break;
            // Here the interface waits for the other two machines: the data machine must have
            // created the game, and the bundles must be done.
            case AssetsLoadState.LoadLoginScreens when ui.IsScreenSetLoaded(UIScreenSet.Type.Login, false)
                && Game.IsActive()
                && mAssetBundlesState == AssetBundlesState.Done:
                SetAssetsLoadState(AssetsLoadState.LoadCoreScreens);
                break;
            case AssetsLoadState.LoadCoreScreens when ui.IsScreenSetLoaded(UIScreenSet.Type.Core, false):
                SetAssetsLoadState(AssetsLoadState.HQSceneLoad);
                break;
        }
    }

    /// <summary>Replaces the legal notice with the loading bar once its time is over.</summary>
    private void CheckChangeLoginScreen()
    {
        var ui = UIManager.instance;
        // The time runs from OnEnter, not from the moment the notice appears. If the start began
        // at 10.0, the notice still stays at 13.0, and the first frame after that may replace it.
        // A restart doesn't wait at all.
        if (!App.instance.isRestarting && Clock.Time - mTimeOnEnter <= LegalNoticeSeconds) return;
        // While the login screens are loading or another page is changing, this is simply tried
        // again in the next frame. Once the login screen is open, nothing is left to do.
        if (!ui.IsScreenSetLoaded(UIScreenSet.Type.Login, false) || ui.isChangingScreen
            || ui.currentScreen is LoginScreen)
            return;
        ui.ChangeScreen(UIScreenType.LoginScreen);
    }
}
