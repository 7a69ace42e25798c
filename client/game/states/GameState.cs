public enum EGameStateGroup { None, Frontend, Simulation }

/// <summary>The first screen of a state, and its transition.</summary>
public readonly record struct ScreenChange(
    UIScreenType Screen,
    float TransitionSeconds = 1.5f,
    UIManager.ScreenTransition Transition = UIManager.ScreenTransition.Fade)
{
    public static readonly ScreenChange None = new(UIScreenType.None, 0, UIManager.ScreenTransition.None);
}

/// <summary>A state of the game: the menus, or one phase of a race.</summary>
/// <param name="isBackKeyEnabled">Whether the back key works on the pages of this state.</param>
public abstract class GameState(
    EGameState inType,
    EGameStateGroup inGroup = EGameStateGroup.None,
    ScreenChange? firstScreen = null,
    bool isBackKeyEnabled = false)
{
    private const float mCheckConnectionFrequency = 1;

    private bool mCheckConnection;
    private float mCheckConnectionTimer;

    public EGameState type => inType;
    public EGameStateGroup group => inGroup;

    public bool IsSimulation() => group == EGameStateGroup.Simulation;
    public bool IsFrontend() => group == EGameStateGroup.Frontend;

    protected static UIManager? UI => UIManager.InstanceExists ? UIManager.instance : null;

    public virtual void OnEnter(bool fromSave) { }
    public virtual void OnExit(GameState inNextState) { }

    public virtual void Update()
    {
        if (mCheckConnection && (mCheckConnectionTimer += Clock.Delta) >= mCheckConnectionFrequency)
        {
            mCheckConnectionTimer = 0;
            MultiplayerClient.instance.network.statusManager.CheckConnectionStatus();
        }
    }

    /// <summary>Runs one simulation step of a race. There may be several in each frame.</summary>
    public virtual void SimulationUpdate() { }

    /// <summary>Called once a frame, after all simulation steps.</summary>
    public virtual void UpdateAfterSimulation() { }

    public virtual ScreenChange GetFirstScreenForState() => firstScreen ?? ScreenChange.None;
    public virtual void OnContinueButton() { }
    public virtual void ProcessMessage(MultiplayerStageMSG inMessage) { }
    public bool ProcessBackButtonInput() => isBackKeyEnabled;

    /// <summary>
    /// Shows how many seconds are left to choose tyres. Call in every frame before the race, even while the page with
    /// the circuit shows its own countdown. Otherwise, the next page would begin with an outdated number.
    /// </summary>
    protected static void ShowSecondsLeft(float inSeconds) =>
        UI?.navigationBars?.preRaceTopBar.SetTimerValue(Math.Max(0, inSeconds));

    public void StartConnectionCheck() => mCheckConnection = true;

    public void StopConnectionCheck()
    {
        mCheckConnection = false;
        // Hide the notice about the lost connection. Nothing else
        // would hide it once the connection isn't checked any more.
        UI?.dialogBoxManager?.TryGetCachedDialog<ConnectionStatusDialogBox>()?.Hide();
    }
}

/// <summary>The state in which the state machine begins.</summary>
public sealed class NullState() : GameState(EGameState.Null, isBackKeyEnabled: true);

/// <summary>A phase of a race, from the starting grid to the results.</summary>
public abstract class MultiplayerSessionState(EGameState inType, ScreenChange? firstScreen = null)
    : GameState(inType, EGameStateGroup.Simulation, firstScreen, true)
{
    private const float mStandingsRefreshRate = 1;

    private float mCurrentRefreshRate;

    /// <summary>A race begins on the page that has just shown the start lights, so it needs no other screen.</summary>
    public override ScreenChange GetFirstScreenForState() =>
        this is IRaceInProgressState && UI?.currentScreenName == nameof(UIScreenType.SessionHUD)
            ? ScreenChange.None
            : base.GetFirstScreenForState();

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        if (this is not IRaceInProgressState) return;
        AudioManager.instance.music.FadeOut(1.5f);
        AudioManager.instance.PlayCarsAmbience();
    }

    public override void OnExit(GameState inNextState)
    {
        base.OnExit(inNextState);
        if (this is not IRaceInProgressState) return;
        AudioManager.instance.StopCarsAmbience();
        // Play the next piece of music, unless it is already playing because the player has left the race early.
        if (AudioManager.instance.music is not { isPlaying: true, isFadingOut: false })
            AudioManager.instance.PlayNextMusicTrack();
    }

    /// <summary>Sorts the standings once a second. Call in each frame in which they are needed.</summary>
    public void UpdateStandings()
    {
        mCurrentRefreshRate += Clock.Delta;
        if (mCurrentRefreshRate <= mStandingsRefreshRate) return;
        mCurrentRefreshRate = 0;
        Game.instance.sessionManager.UpdateStandings();
    }
}
