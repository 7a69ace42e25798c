using System.Diagnostics;
using System.Globalization;
using Career;
using CVN.Utils;

/// <summary>
/// The application: owns what outlives a restart of the game, drives its state, and hears of pause, return and end. An
/// error in the log ends the session here, in a dialog.
/// </summary>
public sealed class App : Component
{
    public static App instance => Services.Current.App ?? throw new InvalidOperationException("The application has not been created yet.");
    public static bool IsActive() => Services.Exist && Services.Current.App != null;

    /// <summary>After so long away the game starts afresh.</summary>
    public const double RestartAfterMinutes = 5;

    private const float RestartGuardSeconds = 2;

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

    private bool mHasBeenOutOfFocus, mProcessPlayfabQueue = true, mIsBootingUp = true, mIsRestarting, mErrorShown;
    private TimeSpan mApplicationOutOfFocus;
    private Stopwatch? mStartupTimer;
    private SaveMonitor? mSaveMonitor;
    private readonly ScreenLight mScreenLight = new(Services.Current.HasWindow ? DesktopNotifications.UsualBus : null);
    private double mLastRestartGameTimeSec = -1;

    public override int FrameOrder => -20;

    public bool processPlayfabQueue => mProcessPlayfabQueue;
    public bool isBootingUp => mIsBootingUp;
    public bool isRestarting => mIsRestarting;

    /// <summary>The game that was played is over, and about to be taken apart: nobody hears of it any more.</summary>
    public static bool IsLeavingGame => IsActive() && instance.stateManager?.currentState is LoadingAssetsState { leadsToLogin: true };

    public void MarkBootingUp(bool inValue) => mIsBootingUp = inValue;
    public void MarkRestarting(bool inValue) => mIsRestarting = inValue;

    // ---- Life ----

    protected override void OnCreate()
    {
        Services.Current.App = this;
        RequestBase.Identity = static () => Services.Exist
            ? new(PlayFabUtils.GetClientVersion(), MultiplayerClient.instance.data.mPlayfabPlayerID, Game.IsActive() ? Game.instance.raceQueueManager?.paidFee?.Number : null) : new("", "");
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
        PreferencesScreen.Backend = new LivePreferences();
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
        ServerTime.Watch();
        TallyhornManager.Update();
        playfabAccountManager.Update();
        mScreenLight.Keep(Services.Current.HasWindow && World.Current.IsInFront);
    }

    protected override void OnLateFrame() => facebookHelper.OnLateUpdate();

    // ---- Pause, return, end ----

    /// <summary>A clock that is put right is no absence; one that a film moves is.</summary>
    private static TimeSpan Passed => MachineTime.Now + Services.Current.Clock.Moved;

    private void OnApplicationPause(bool paused)
    {
        if (paused) Pause();
        else Resume();
    }

    private void Pause()
    {
        mApplicationOutOfFocus = Passed - World.Current.Slept;
        mHasBeenOutOfFocus = true;
        mProcessPlayfabQueue = false;
        TallyhornManager.OnPause(true);
        if (!Game.IsActive()) return;
        notifications.ScheduleNotifications();
        Game.instance.tutorialManager?.UploadTooltipData();
        if (SaveMonitor.Enabled) mSaveMonitor = new(Game.instance);
    }

    private void Resume()
    {
        mSaveMonitor?.Dispose();
        mSaveMonitor = null;
        TallyhornManager.OnPause(false);
        if (mHasBeenOutOfFocus)
        {
            mHasBeenOutOfFocus = false;
            if ((Passed - mApplicationOutOfFocus).TotalMinutes >= RestartAfterMinutes)
            {
                notifications.KeepList();
                RestartGame(false, true);
                return;
            }
        }
        if (stateManager.currentState is BootAppState boot)
        {
            // One that has only just begun anew goes on.
            if (!HasJustRestarted && boot.playfabState is not (BootAppState.PlayfabState.LoginPlayerChoice or BootAppState.PlayfabState.ShowTracking))
            {
                RestartGame(true, false);
                return;
            }
        }
        else if (Game.IsActive() && Game.IsActiveAndComplete()) Game.instance.raceQueueManager?.CheckIfPlayerShouldBeRemovedFromQueue();

        mProcessPlayfabQueue = true;
        notifications.ClearAllNotifications();
        if (UIManager.InstanceExists && UIManager.instance.currentScreen is PreferencesScreen preferences) preferences.RefreshNotificationState();
        if (stateManager.IsCurrentState(AppState.StateType.Playing) && Game.IsActiveAndComplete() && Game.instance.stateManager.IsInState(EGameState.Frontend))
            notifications.Initialize();
    }

    /// <summary>The run ends. What was still to be sent leaves now, and the run waits a moment for the answers.</summary>
    private void OnApplicationQuit()
    {
        if (!Game.IsActive()) return;
        LeaveRace();
        PlayFabUtils.FlushQueuedRequests();
        analyticsManager.OnExit();
        TallyhornManager.OnPause(true);
        Game.instance.tutorialManager?.UploadTooltipData();
        notifications.ScheduleNotifications();
        if (Game.IsActiveAndComplete() && Game.instance.raceQueueManager is { isInQueue: true } queue) queue.RemoveFromQueue(true);
        // A start that is broken off has only asked.
        if (!isBootingUp) World.Current.ClosingWork.Add(() => Services.Current.BackendCalls.Open <= 0);
    }

    /// <summary>A race on this machine counts, however the player leaves the game. What a fault ended can't be raced on.</summary>
    private void LeaveRace()
    {
        if (!mErrorShown && Game.IsActiveAndComplete() && Game.instance.localSimManager.FinishWithoutPlayer()) PostRaceRewards.SendLocalSimRaceResults();
    }

    public static void QuitGame() => World.Current.Quit();

    private bool HasJustRestarted => mLastRestartGameTimeSec >= 0 && Clock.RealTime - mLastRestartGameTimeSec < RestartGuardSeconds;

    /// <summary>Loads everything anew, through the login.</summary>
    /// <param name="inCheckTimer">Not when it just did.</param>
    /// <param name="inMarkRestartingApp">Leaves out what only belongs to a first start.</param>
    public void RestartGame(bool inCheckTimer, bool inMarkRestartingApp)
    {
        if (inCheckTimer && HasJustRestarted) return;
        if (inMarkRestartingApp) mIsRestarting = true;
        mLastRestartGameTimeSec = Clock.RealTime;
        LeaveRace();
        if (UIManager.InstanceExists && UIManager.instance.dialogBoxManager is { isReady: true } dialogs) dialogs.HideAll(false);
        MultiplayerManager.instance?.OnRestartGame();
        OnReloadGame();
        stateManager.GetState<LoadingAssetsState>()!.SetPostLoadingStates(AppState.StateType.Boot, EGameState.None);
        stateManager.SetState(AppState.StateType.LoadingAssets);
    }

    public void OnReloadGame() => adverts.OnReset();

    public void ResumeProcessingPlayfabQueueAfterRestart()
    {
        PlayFabUtils.ClearQueuedRequests();
        // The picture that it waited for will not come any more.
        facebookHelper = new();
        mProcessPlayfabQueue = true;
        // A fault has ended with its game: what breaks in this one is told, and its races count.
        mErrorShown = false;
    }

    /// <summary>The bundles are there: what needs no game can load.</summary>
    public void OnPlayFabSync()
    {
        playerProfileManager.OnStart();
        carRenderManager.PrepareShapes();
    }

    /// <summary>The home screen stands; only the first time counts.</summary>
    public void OnStartupComplete()
    {
        if (mStartupTimer is not { } timer) return;
        timer.Stop();
        Debug.Log(string.Create(CultureInfo.InvariantCulture, $"OnStartupComplete -> Startup time - {timer.Elapsed.TotalMilliseconds}ms"));
        mStartupTimer = null;
        OwnMatchServer.PrepareKey();
        FrontendCarDisplay.PreloadVehicles();
    }

    // ---- Errors ----

    private void UnhandledExceptionTrapper(LogLine line)
    {
        // The first fault tells the story. Those that follow from it, the dialog's own among them, are only written.
        if (line.Level < LogLevel.Error || mErrorShown) return;
        mErrorShown = true;
        CrashReport.Write(line);
        Run(OnError(line));
    }

    private static IEnumerator<Wait> OnError(LogLine line)
    {
        while (!UIManager.InstanceExists || !UIManager.instance.isReady) yield return Wait.Frame;
        TriggerError(line);
    }

    private static void TriggerError(LogLine line) => UIManager.instance.dialogBoxManager.GetDialog<PlayfabErrorDialogBox>()?
        .Show($"{line.Text}\n{string.Join('\n', CallsOf(line))}", true, QuitGame, Localisation.Localise(Texts.Quit));

    /// <summary>Where it happened, the last call first, without those that only wrote it down.</summary>
    private static IEnumerable<string> CallsOf(LogLine line) => line.Stack.Split('\n').Select(call => call.Trim())
        .Where(call => call.StartsWith("at ") && !call.StartsWith("at System.Environment.") && !call.StartsWith("at Engine.Log.") && !call.StartsWith("at Debug."));
}

public sealed partial class Services
{
    public App? App { get; set; }
}
