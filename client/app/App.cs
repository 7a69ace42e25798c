using System.Diagnostics;
using System.Globalization;
using Career;
using CVN.Utils;

/// <summary>
/// The application: owns everything that survives a restart of the game, runs the app states, and handles
/// pause, resume and quit. After the first error in the log it opens a dialog that ends the game.
/// </summary>
public sealed class App : Component
{
    public static App instance => Services.Current.App
        ?? throw new InvalidOperationException("The application has not been created yet.");
    public static bool IsActive() => Services.HasCurrent && Services.Current.App != null;

    /// <summary>Minutes that the game can be in the background. If the player comes back later, it restarts.</summary>
    public const double MaxBackgroundMinutes = 5;

    private const float MinRestartIntervalSeconds = 2;

    public FPSCounter? fpsCounter;
    public ANRSupervisorManager anrSupervisorManager { get; private set; } = null!;
    public AppStateManager stateManager { get; private set; } = null!;
    public ClientVersionManager clientVersionManager { get; private set; } = null!;
    public AtlasManager atlasManager { get; private set; } = null!;
    public MemoryManager memoryManager { get; private set; } = null!;
    public CameraManager sessionCameraManager { get; private set; } = null!;
    public PlayFabAccountManager playfabAccountManager { get; private set; } = null!;
    public AdvertisementManager adverts { get; private set; } = null!;
    public AnalyticsManager analyticsManager { get; private set; } = null!;
    public CarRenderManager carRenderManager { get; private set; } = null!;
    public PlayerProfileManager playerProfileManager { get; private set; } = null!;
    public CriteriaManager criteriaManager { get; private set; } = null!;
    public FramerateManager framerateManager { get; private set; } = null!;
    public AppNotifications notifications { get; private set; } = null!;
    public AppPushNotifications pushNotifications { get; private set; } = null!;
    public FacebookHelper facebookHelper { get; private set; } = null!;

    private bool mHasBeenOutOfFocus, mProcessPlayfabQueue = true, mIsBootingUp = true, mIsRestarting, mHasShownError;
    private TimeSpan mApplicationOutOfFocus;
    private Stopwatch? mStartupTimer;
    private SaveMonitor? mUnexpectedChangeMonitor;
    private readonly SleepInhibitor mSleepInhibitor =
        new(Services.Current.HasGameWindow ? DesktopNotifications.SessionBusAddress : null);
    private double mLastRestartGameTimeSec = -1;

    public override int FrameCallbackOrder => -20;

    public bool processPlayfabQueue => mProcessPlayfabQueue;
    public bool isBootingUp => mIsBootingUp;
    public bool isRestarting => mIsRestarting;

    /// <summary>
    /// Whether the current game is over and about to be closed for a new login.
    /// Its pages no longer update, and replies from the backend are ignored.
    /// </summary>
    public static bool IsUnloadingGameBeforeLogin => IsActive()
        && instance.stateManager?.currentState is LoadingAssetsState { isFollowedByLogin: true };

    public void MarkBootingUp(bool inValue) => mIsBootingUp = inValue;
    public void MarkRestarting(bool inValue) => mIsRestarting = inValue;

    // ---- Creation and updates ----

    protected override void OnCreate()
    {
        Services.Current.App = this;
        RequestBase.SenderProvider = static () =>
        {
            if (!Services.HasCurrent) return new("", "");
            var paidFee = Game.IsActive() ? Game.instance.raceQueueManager?.paidFee : null;
            return new(PlayFabUtils.GetClientVersion(), MultiplayerClient.instance.data.mPlayfabPlayerID,
                paidFee?.Number);
        };
        Log.Received += UnhandledExceptionTrapper;
        mStartupTimer = Stopwatch.StartNew();
        anrSupervisorManager = new();
        anrSupervisorManager.OnStart();

        fpsCounter = Get<FPSCounter>();
        memoryManager = Get<MemoryManager>()!;
        analyticsManager = new();
        atlasManager = new();
        atlasManager.OnStart();

        playerProfileManager = new();
        criteriaManager = new();
        framerateManager = new();
        stateManager = new();
        clientVersionManager = new();
        sessionCameraManager = new();
        sessionCameraManager.OnStart();
        playfabAccountManager = new();
        playfabAccountManager.OnStart();
        adverts = new();
        AdjustManager.Start();
        AchievementManager.instance.Authenticate();
        carRenderManager = new();
        GraphicsQualitySettings.Start();
        PreferencesScreen.Model = new RealPreferencesScreenModel();
        AudioManager.instance.ReloadFromPrefs(AudioBehaviour.AudioType.Music);
        AudioManager.instance.ReloadFromPrefs(AudioBehaviour.AudioType.Sfx);
        notifications = new();
        pushNotifications = new();
        facebookHelper = new();

        World.Current.Paused += OnApplicationPause;
        World.Current.Closing += OnApplicationQuit;
    }

    protected override void OnRemove()
    {
        World.Current.Paused -= OnApplicationPause;
        World.Current.Closing -= OnApplicationQuit;
        Log.Received -= UnhandledExceptionTrapper;
        if (Services.Current.App == this) Services.Current.App = null;
    }

    protected override void OnBegin()
    {
        Localisation.Start();
        stateManager.Start();
    }

    protected override void OnFrame()
    {
        Services.Current.Backend?.Update();
        anrSupervisorManager.OnUpdate();
        analyticsManager.OnUpdate();
        stateManager.Update();
        if (mProcessPlayfabQueue) PlayFabUtils.ProcessQueuedCloudScriptRequests();
        adverts.OnUpdate();
        pushNotifications.Update();
        ServerTime.CheckClockChange();
        TallyhornManager.Update();
        playfabAccountManager.Update();
        mSleepInhibitor.KeepScreenOn(Services.Current.HasGameWindow && World.Current.HasWindowFocus);
    }

    protected override void OnLateFrame() => facebookHelper.OnLateUpdate();

    // ---- Pause, resume and quit ----

    /// <summary>
    /// The clock for measuring how long the player was away. Correcting the machine's
    /// clock doesn't change it, but a film (a script that plays the game) can move it.
    /// </summary>
    private static TimeSpan ShiftedMonotonicTime => MonotonicTime.Now + Services.Current.Clock.TotalManualAdjustment;

    private void OnApplicationPause(bool isPaused)
    {
        if (isPaused)
            Pause();
        else
            Resume();
    }

    private void Pause()
    {
        mApplicationOutOfFocus = ShiftedMonotonicTime - World.Current.JustEndedComputerSleepDuration;
        mHasBeenOutOfFocus = true;
        mProcessPlayfabQueue = false;
        TallyhornManager.OnAppPause(true);
        if (!Game.IsActive()) return;
        notifications.ScheduleNotifications();
        Game.instance.tutorialManager?.UploadTooltipData();
        if (SaveMonitor.Enabled) mUnexpectedChangeMonitor = new(Game.instance);
    }

    private void Resume()
    {
        mUnexpectedChangeMonitor?.Dispose();
        mUnexpectedChangeMonitor = null;
        TallyhornManager.OnAppPause(false);
        if (mHasBeenOutOfFocus)
        {
            mHasBeenOutOfFocus = false;
            if ((ShiftedMonotonicTime - mApplicationOutOfFocus).TotalMinutes >= MaxBackgroundMinutes)
            {
                notifications.PauseReminderPlanning();
                RestartGame(false, true);
                return;
            }
        }
        if (stateManager.currentState is BootAppState bootState)
        {
            // The window was minimised, or the machine slept, while the game was still starting. Begin the start
            // again, but not if that has happened only a moment ago, or if the player is choosing a login.
            if (!HasJustRestarted && bootState.playfabState is not (BootAppState.PlayfabState.LoginPlayerChoice
                or BootAppState.PlayfabState.ShowTracking))
            {
                RestartGame(true, false);
                return;
            }
        }
        else if (Game.IsLoaded) Game.instance.raceQueueManager?.CheckIfPlayerShouldBeRemovedFromQueue();

        mProcessPlayfabQueue = true;
        notifications.ClearAllNotifications();
        if (UIManager.InstanceExists && UIManager.instance.currentScreen is PreferencesScreen preferencesScreen)
            preferencesScreen.RefreshNotificationState();
        if (stateManager.IsCurrentState(AppState.StateType.Playing) && Game.IsActiveAndComplete()
            && Game.instance.stateManager.IsInState(EGameState.Frontend))
            notifications.Initialize();
    }

    /// <summary>
    /// Sends all waiting requests when the game closes. The game waits a moment for the replies, so that no change is
    /// lost. During a start, only the changes from before a restart matter, so the start itself doesn't go on.
    /// </summary>
    private void OnApplicationQuit()
    {
        SimulateLocalRaceToEnd();
        if (stateManager.currentState is BootAppState)
            PlayFabUtils.DetachRequestsFromGame();
        else
            PlayFabUtils.FlushQueuedRequests();
        World.Current.ReadyToQuitChecks.Add(PlayFabUtils.SendRemainingRequests);
        if (!Game.IsActive()) return;
        analyticsManager.OnExit();
        TallyhornManager.OnAppPause(true);
        Game.instance.tutorialManager?.UploadTooltipData();
        notifications.ScheduleNotifications();
        if (Game.IsActiveAndComplete() && Game.instance.raceQueueManager is { isInQueue: true } queue)
            queue.RemoveFromQueue(true);
    }

    /// <summary>
    /// Finishes the race that this machine is simulating, if there is one: the computer
    /// takes over the player's cars. So the race counts although the player closes or
    /// restarts the game. After an error, the race can't be continued and doesn't count.
    /// </summary>
    private void SimulateLocalRaceToEnd()
    {
        if (!mHasShownError && Game.IsLoaded && Game.instance.localSimManager.TrySimulateRestOfRace())
            PostRaceRewards.SendLocalSimRaceResults();
    }

    public static void QuitGame() => World.Current.Quit();

    private bool HasJustRestarted => mLastRestartGameTimeSec >= 0
        && Clock.RealTime - mLastRestartGameTimeSec < MinRestartIntervalSeconds;

    /// <summary>Restarts the game: logs in again and reloads all data.</summary>
    /// <param name="inCheckTimer">Whether to do nothing if the game has only just restarted.</param>
    /// <param name="inMarkRestartingApp">
    /// Whether to leave out what belongs only to a first start, like the legal notice.
    /// </param>
    public void RestartGame(bool inCheckTimer, bool inMarkRestartingApp)
    {
        if (inCheckTimer && HasJustRestarted) return;
        if (inMarkRestartingApp) mIsRestarting = true;
        mLastRestartGameTimeSec = Clock.RealTime;
        SimulateLocalRaceToEnd();
        PlayFabUtils.DetachRequestsFromGame();
        // The login screen stays open, so show it again if a dialog has hidden it. All other pages are about to close.
        if (UIManager.InstanceExists && UIManager.instance.dialogBoxManager is { isReady: true } dialogManager)
            dialogManager.HideAll(UIManager.instance.currentScreen is LoginScreen);
        MultiplayerManager.instance?.OnRestartGame();
        OnReloadGame();
        stateManager.LoadAssetsAndSetStates(AppState.StateType.Boot, EGameState.None);
    }

    public void OnReloadGame() => adverts.OnReset();

    public void ResumeProcessingPlayfabQueueAfterRestart()
    {
        PlayFabUtils.DetachRequestsFromGame();
        // Create a new FacebookHelper, because the old one would wait
        // for ever for a picture that was requested before the restart.
        facebookHelper = new();
        mProcessPlayfabQueue = true;
        // Forget that an error was shown before the restart. While this field is true, the game
        // shows no further errors, and doesn't finish the player's race when he closes the game.
        mHasShownError = false;
    }

    /// <summary>
    /// Call once the asset bundles are loaded. Loads the cosmetics
    /// for player profiles, and prepares the player's car models.
    /// </summary>
    public void OnPlayFabSync()
    {
        playerProfileManager.OnStart();
        carRenderManager.PreparePlayerCarMeshes();
    }

    /// <summary>
    /// Call when the home screen opens. The first call logs how long the start
    /// took, and prepares the match server and the car models.
    /// </summary>
    public void OnStartupComplete()
    {
        if (mStartupTimer is not { } timer) return;
        timer.Stop();
        Debug.Log(string.Create(CultureInfo.InvariantCulture,
            $"OnStartupComplete -> Startup time - {timer.Elapsed.TotalMilliseconds}ms"));
        mStartupTimer = null;
        EmbeddedMatchServer.PrepareServerKey();
        FrontendCarDisplay.PreloadVehicles();
    }

    // ---- Errors ----

    private void UnhandledExceptionTrapper(LogLine logLine)
    {
        // Only the first error is shown. Those after it often follow
        // from it, even from its dialog, and are only logged.
        if (logLine.Level < LogLevel.Error || mHasShownError) return;
        mHasShownError = true;
        CrashReport.WriteReport(logLine);
        Run(OnError(logLine));
    }

    private static IEnumerator<Wait> OnError(LogLine logLine)
    {
        while (!UIManager.InstanceExists || !UIManager.instance.isReady) yield return Wait.NextFrame;
        TriggerError(logLine);
    }

    private static void TriggerError(LogLine logLine) => UIManager.instance.dialogBoxManager
        .GetDialog<PlayfabErrorDialogBox>()?
        .Show($"{logLine.Text}\n{string.Join('\n', GetStackTraceLines(logLine))}", true, QuitGame,
            Localisation.Localise(Texts.Quit), isGameBroken: true);

    /// <summary>The calls that led to the error, the latest first, without those that only logged it.</summary>
    private static IEnumerable<string> GetStackTraceLines(LogLine logLine) => logLine.StackTrace.Split('\n')
        .Select(call => call.Trim())
        .Where(call => call.StartsWith("at ") && !call.StartsWith("at System.Environment.")
            && !call.StartsWith("at Engine.Log.") && !call.StartsWith("at Debug."));
}

public sealed partial class Services
{
    public App? App { get; set; }
}
