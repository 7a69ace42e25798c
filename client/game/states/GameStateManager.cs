/*
 * Keeps one instance of each game state and moves between them. SetState looks up the target and
 * either enters it at once or lets SetStateAfterScreenFade start a screen change whose callback
 * enters it. Both ways end in SetStateNow, which leaves the old state, enters the new one and then
 * tells the listeners. Until then, mPendingState holds the target, and Update requests the change
 * again if the screen didn't accept it. Update also splits each frame of a race into simulation
 * steps. Start must run first, because it creates the states.
 */
using System.Diagnostics;

/// <summary>
/// The game's state machine: changes the state together with the screen, and updates the current state.
/// </summary>
public sealed class GameStateManager
{
    public enum StateChangeType
    {
        /// <summary>Fades to the state's first screen, and enters the state as soon as that screen appears.</summary>
        CheckForFadedScreenChange,
        /// <summary>
        /// Requests the first screen with a duration of 0 and enters the state in the same call.
        /// </summary>
        ChangeInstantly,
        /// <summary>
        /// Enters the state at once and leaves the current screen as it is.
        /// </summary>
        NoScreenChange,
        /// <summary>Shows the first screen of the requested state, but stays in the current state.</summary>
        ScreenChangeOnly,
    }

    /// <summary>
    /// Limits the time that a frame adds to a race before scaling. After a frame of 0.1 seconds,
    /// the race advances by 1/30 second at normal speed, so it slows down instead of taking a large
    /// step.
    /// </summary>
    private const float MaxStepSeconds = 1 / 30f;

    /// <summary>
    /// The instances are reused, so a state's fields keep their values from one visit to the next
    /// unless the state resets them.
    /// </summary>
    private readonly List<GameState> mGameStates = [];
    private readonly Stopwatch mStateTimer = new();
    /// <summary>
    /// The state that waits for its screen; null if none does. A later request replaces it.
    /// </summary>
    private GameState? mPendingState;

    public static event Action? OnStateChange
    {
        add => Services.Current.GameStateChanged += value;
        remove => Services.Current.GameStateChanged -= value;
    }

    public GameState? mCurrentState { get; private set; }
    public GameState? currentState => mCurrentState;
    /// <summary>
    /// Stays None until the first call of SetStateNow, because Start enters the null state
    /// directly.
    /// </summary>
    public EGameState previousState { get; private set; } = EGameState.None;
    /// <summary>
    /// True from the request for a fade until SetStateNow, including the time in which a refused
    /// change waits for its retry.
    /// </summary>
    public bool isChangingState { get; private set; }

    public void Start()
    {
        mGameStates.AddRange(
        [
            new NullState(),
            new FrontendState(),
            new MultiplayerJoinLobbyState(),
            new MultiplayerMatchmakingState(),
            new MultiplayerResourcesState(),
            new MultiplayerSetupState(),
            new MultiplayerPostQualifyingState(),
            new MultiplayerPreRaceState(),
            new MultiplayerRaceState(),
            new MultiplayerRaceEndState(),
            new MultiplayerPostRaceState(),
            new MultiplayerQuitGameState(),
            new TutorialStartState(),
            new TutorialSessionState(),
            new TutorialLocalSimMatchmakingState(),
            new TutorialLocalSimResourcesState(),
            new TutorialLocalSimSetupState(),
            new TutorialLocalSimPostQualifyingState(),
            new TutorialLocalSimPreRaceState(),
            new TutorialLocalSimRaceState(),
            new TutorialLocalSimRaceEndState(),
            new TutorialLocalSimPostRaceState(),
            new LocalSimMatchmakingState(),
            new LocalSimResourcesState(),
            new LocalSimSetupState(),
            new LocalSimPostQualifyingState(),
            new LocalSimPreRaceState(),
            new LocalSimRaceState(),
            new LocalSimRaceEndState(),
            new LocalSimPostRaceState(),
        ]);
        mCurrentState = GetState(EGameState.Null);
        mCurrentState!.OnEnter(false);
    }

    /// <summary>
    /// An unknown type is logged and gives null, in which case SetState changes nothing.
    /// </summary>
    public GameState? GetState(EGameState inType)
    {
        var state = mGameStates.Find(state => state.type == inType);
        if (state == null) Debug.LogError($"GameStateManager.GetState failed to find state with type: {inType}");
        return state;
    }

    /// <summary>
    /// Also matches derived classes; if several states fit, the first in the list is returned.
    /// </summary>
    public T? GetState<T>() where T : GameState => mGameStates.OfType<T>().FirstOrDefault();

    public bool IsInState(EGameState inType) => mCurrentState?.type == inType;

    /// <summary>
    /// Compares positions in the enum, so the tutorial's race states have to stay together there,
    /// between these two.
    /// </summary>
    public bool IsInTutorialState() => mCurrentState?.type is >= EGameState.TutorialLocalSimMatchmakingState
        and <= EGameState.TutorialLocalSimPostRaceState;

    public bool IsInLocalSimState() =>
        mCurrentState?.type is >= EGameState.LocalSimMatchmakingState and <= EGameState.LocalSimPostRaceState;

    /// <summary>
    /// The flag clear_back_stack matters just for ScreenChangeOnly; an instant change clears the
    /// navigation stacks regardless.
    /// </summary>
    public void SetState(EGameState inType,
        StateChangeType inStateChangeType = StateChangeType.CheckForFadedScreenChange, bool clear_back_stack = true)
    {
        if (mStateTimer.IsRunning)
            Debug.Log(
                $"GameStateManager -> state - {mCurrentState?.GetType().Name} - time -{mStateTimer.ElapsedMilliseconds}ms");
        // Measures the time between calls of SetState. A fade therefore counts towards the state
        // that is being entered.
        mStateTimer.Restart();

        if (GetState(inType) is not { } target) return;
        switch (inStateChangeType)
        {
            case StateChangeType.ChangeInstantly:
                ShowFirstScreen(target, UIManager.ScreenTransition.FadeFrom, 0, true);
                SetStateNow(target);
                break;
            case StateChangeType.ScreenChangeOnly:
                ShowFirstScreen(target, UIManager.ScreenTransition.Fade, 1.5f, clear_back_stack);
                break;
            case StateChangeType.NoScreenChange:
                SetStateNow(target);
                break;
            default:
                SetStateAfterScreenFade(target);
                break;
        }
    }

    /// <summary>
    /// Uses the caller's transition and duration instead of the state's own. Without a screen or a
    /// UI, the navigation stacks are left alone too.
    /// </summary>
    private static void ShowFirstScreen(GameState target, UIManager.ScreenTransition transition, float duration,
        bool clearNavigationStacks)
    {
        var screen = target.GetFirstScreenForState().Screen;
        if (screen == UIScreenType.None || !UIManager.InstanceExists) return;
        UIManager.instance.ChangeScreenFull(screen, transition, duration);
        if (clearNavigationStacks) UIManager.instance.ClearNavigationStacks();
    }

    public void SetStateAfterScreenFade(GameState inState)
    {
        isChangingState = true;
        // A retry asks for the screen again, so GetFirstScreenForState must tolerate repeated
        // calls. FrontendState, for example, checks the queue before it adds a notification.
        var (screen, duration, transition) = inState.GetFirstScreenForState();
        if (screen == UIScreenType.None || !UIManager.InstanceExists)
        {
            SetStateNow(inState);
            return;
        }
        // Set before the request, because the callback compares its state with this field.
        mPendingState = inState;
        UIManager.instance.ChangeScreenFull(screen, transition, duration,
            inScreenChangingAction: () => SetStateIfStillPending(inState), inDeferredCheck: true);
    }

    /// <summary>
    /// Ignores the callback of an outdated fade: if state B was requested while A was fading in, A
    /// no longer matches. After SetStateNow, the field is null, so a second callback for the same
    /// state does nothing either.
    /// </summary>
    private void SetStateIfStillPending(GameState inState)
    {
        if (mPendingState == inState) SetStateNow(inState);
    }

    public void SetStateNow(GameState inState)
    {
        // Cleared before OnExit and OnEnter, so that a new change requested by either isn't wiped
        // out here.
        mPendingState = null;
        if (mCurrentState != null)
        {
            previousState = mCurrentState.type;
            mCurrentState.OnExit(inState);
        }
        // OnExit still sees the old state as the current one, whereas OnEnter sees the new one.
        mCurrentState = inState;
        // Runs after the old state's OnExit, which may still need the race's data, and before the
        // menu's OnEnter.
        if (inState.IsFrontend()) CleanUpAfterRace();
        CrashReport.AddNote("GameState", inState.GetType().Name);
        // Reset before OnEnter, because that may start another fade, which sets it again.
        isChangingState = false;
        inState.OnEnter(false);
        Services.Current.RaiseGameStateChanged();
    }

    /// <summary>
    /// Clears all that is left of a race. Called whenever the menus open or
    /// the game restarts, however the race ended and even if there was none.
    /// </summary>
    private static void CleanUpAfterRace()
    {
        // Let animations follow the frame time again. During a race, they follow its simulation steps.
        Services.Current.RaceSimulationStepSeconds = null;
        // Race states stop this sound in OnExit, but Destroy gets here without calling OnExit.
        Services.Current.Audio?.StopCarsAmbience();
        // Report how the race went before the race's data is cleared below.
        TallyhornManager.OnMatchEnd();
        var game = Game.instance;
        game.raceDataManager.Reset();
        game.sessionManager.OnReturnToFrontEnd();
        game.localSimManager.OnPlayerLeftRace();
    }

    public void Update()
    {
        if (mCurrentState == null) return;
        // Comes first because it can replace the current state, which the lines below then use.
        RetryRefusedStateChange();
        if (IsRaceShuttingDown) return;
        // Read before Update, which may change the state. A race entered during Update thus gets
        // its first simulation step in the next frame.
        var group = mCurrentState.group;
        mCurrentState.Update();
        if (group != EGameStateGroup.Simulation) return;

        var time = Game.instance.time;
        var step = Math.Min(GameTimer.deltaTime, MaxStepSeconds);
        var scale = time.GetSimulationTimeScale();
        // Rounding up keeps each step no longer than the limited frame time. At a scale of 2.5 and
        // 60 frames a second, three steps of about 0.0139 seconds add up to 0.0417, which is 2.5
        // frames.
        var count = (int)MathF.Ceiling(scale);
        GameTimer.baseSimulationDeltaTime = step * scale / count;
        GameTimer.frameSimulationDeltaTime = 0;
        // The current state is read again for each step, so if one step changes the state, the
        // remaining steps go to the new one.
        for (var i = 0; i < count; i++) mCurrentState.SimulationUpdate();
        mCurrentState.UpdateAfterSimulation();
    }

    /// <summary>
    /// Whether the race must not be updated any more: the game is closing, or
    /// the circuit has been unloaded and the screen is still fading to the next page.
    /// </summary>
    private bool IsRaceShuttingDown => mCurrentState!.IsSimulation()
        && (World.Current.Quitting || (mPendingState != null && !Game.instance.sessionManager.isCircuitLoaded));

    /// <summary>Repeats a change of state that failed because the screen was still fading to another page.</summary>
    private void RetryRefusedStateChange()
    {
        // A pending state is normal while its fade runs. If it is still there once the screen is
        // idle, its callback hasn't entered it, so the change is requested again.
        if (mPendingState is not { } pendingState || UIManager.instance is { isChangingScreen: true } or
            { isScreenFadeActive: true } or { canChangeScreen: false })
            return;
        SetStateAfterScreenFade(pendingState);
    }

    /// <summary>
    /// During a fade, messages still go to the old state, because the new one isn't current yet.
    /// </summary>
    public void ProcessMessage(MultiplayerStageMSG inMessage)
    {
        if (mCurrentState == null) return;
        Debug.Log(
            $"<color=blue>[GAMESTATE-MESSAGE]</color> - {mCurrentState.GetType().Name} - {inMessage.LogContent()}");
        mCurrentState.ProcessMessage(inMessage);
    }

    public void OnContinueButton() => mCurrentState?.OnContinueButton();

    /// <summary>
    /// The listeners are stored in Services rather than here, so they would outlive this object if
    /// they weren't removed.
    /// </summary>
    public void Destroy()
    {
        CleanUpAfterRace();
        Services.Current.RemoveGameStateListeners();
    }
}

public sealed partial class Services
{
    /// <summary>
    /// Belongs to one Services instance. Listeners must unsubscribe while the same instance is
    /// current, because OnStateChange forwards to Services.Current.
    /// </summary>
    internal event Action? GameStateChanged;

    internal void RaiseGameStateChanged() => GameStateChanged?.Invoke();
    internal void RemoveGameStateListeners() => GameStateChanged = null;
}
