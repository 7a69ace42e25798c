/*
 * Runs the application as a state machine in which one state at a time receives the updates. Start
 * enters the boot state, Update passes each call on to the current state, and SetState leaves the
 * old state and enters the new one within the same call. LoadAssetsAndSetStates goes by way of the
 * loading state, which is told beforehand what is to follow it. The state objects are created once
 * with the manager and used again on later visits, so what they keep in fields outlasts OnExit.
 */
using System.Diagnostics;
using System.Globalization;

/// <summary>A state of the application: booting, loading, reconnecting to a race, or playing.</summary>
public abstract class AppState
{
    public enum StateType { None, Boot, LoadingAssets, ReconnectingGame, Playing }

    public virtual StateType stateType => StateType.None;
    public virtual void OnEnter(StateType inPreviousState) => Debug.Log($"App State Entered: {stateType}");
    public virtual void OnExit(StateType inNextState) { }
    public virtual void Update() { }
}

public sealed class AppStateManager
{
    /// <summary>
    /// GetState searches this list by stateType, so a new kind of state must be added here with a
    /// type of its own, or SetState throws.
    /// </summary>
    private readonly AppState[] mStates =
        [new BootAppState(), new LoadingAssetsState(), new ReconnectingGameAppState(), new PlayingAppState()];
    private Stopwatch? mStateTimer;

    public AppState? currentState { get; private set; }
    public AppState.StateType currentStateType => currentState?.stateType ?? AppState.StateType.None;
    public AppState.StateType previousStateType { get; private set; }

    public void Start() => SetState(AppState.StateType.Boot);
    public void Update() => currentState?.Update();
    public bool IsCurrentState(AppState.StateType state) => currentStateType == state;
    public AppState? GetState(AppState.StateType inState) => Array.Find(mStates, state => state.stateType == inState);
    public T? GetState<T>() where T : AppState => mStates.OfType<T>().FirstOrDefault();
    public void ChangeState(AppState.StateType inState) => SetState(inState);

    /// <summary>Loads what the given states need, and then enters them.</summary>
    public void LoadAssetsAndSetStates(AppState.StateType appState, EGameState gameState)
    {
        // The targets must be set first, because SetState enters the loading state before it
        // returns.
        GetState<LoadingAssetsState>()!.SetPostLoadingStates(appState, gameState);
        SetState(AppState.StateType.LoadingAssets);
    }

    /// <summary>If the state is already the current one, it is left and entered again.</summary>
    public void SetState(AppState.StateType inState)
    {
        // The timer is null only on the first call. After that it shows how long the state now
        // being left has lasted.
        if (mStateTimer != null)
            Debug.Log(string.Create(CultureInfo.InvariantCulture,
                $"AppStateManager -> state - {currentState?.stateType.ToString()} - time -{mStateTimer.Elapsed.TotalMilliseconds}ms"));
        mStateTimer ??= new();
        mStateTimer.Restart();

        // The lookup comes before OnExit, so an unknown type such as None throws while the current
        // state is still entered.
        var next = GetState(inState)
            ?? throw new ArgumentOutOfRangeException(nameof(inState), inState, "No such state.");
        if (currentState is { } left)
        {
            left.OnExit(inState);
            previousStateType = left.stateType;
        }
        // The new state becomes current before its OnEnter runs. So a state change from within
        // OnEnter leaves this state properly, and previousStateType then names it.
        currentState = next;
        CrashReport.AddNote("AppState", inState.ToString());
        next.OnEnter(previousStateType);
    }
}

public sealed class PlayingAppState : AppState
{
    public override StateType stateType => StateType.Playing;

    public override void Update()
    {
        if (!NoInternetConnectionDialogBox.IsOnline)
        {
            // Don't report a lost connection in a lobby, because the lobby shows a message of its own.
            if (Game.IsActive() && Game.instance.stateManager.mCurrentState is { } state && state.IsFrontend()
                && PlayWithFriends.sInstance is { mIsPlayerInLobby: true })
                return;
            // The game below goes on updating while the dialog is open.
            NoInternetConnectionDialogBox.ShowIfOffline();
        }
        Clock.Scale = 1;
        if (Game.IsActive()) Game.instance.Update();
    }
}

/// <summary>Takes the player back into the race or lobby from which he was disconnected.</summary>
public sealed class ReconnectingGameAppState : AppState
{
    public override StateType stateType => StateType.ReconnectingGame;

    public override void OnEnter(StateType inPreviousState)
    {
        base.OnEnter(inPreviousState);
        var reconnect = MultiplayerClient.instance.reconnect;
        // A status that needs no attempt counts as success. Only a failed attempt sends the player
        // to the frontend.
        var canReconnect = reconnect.mReconnectStatus switch
        {
            MultiplayerReconnect.ReconnectStatus.GroupReconnect => reconnect.TryTriggerGroupReconnect(),
            MultiplayerReconnect.ReconnectStatus.NormalReconnect => reconnect.TryTriggerNormalReconnect(),
            _ => true,
        };
        if (!canReconnect) MultiplayerManager.GoToFrontend();
    }

    public override void Update()
    {
        if (Game.IsActive()) Game.instance.Update();
        NoInternetConnectionDialogBox.ShowIfOffline();
    }
}
