using Engine;

public enum EGameStateGroup { None, Frontend, Simulation }

/// <summary>What the game is doing at the top: the menus, or one phase of a race.</summary>
public abstract class GameState
{
    private const float mCheckConnectionFrequency = 1;

    private bool mCheckConnection;
    private float mCheckConnectionTimer;

    public abstract EGameState type { get; }
    public virtual EGameStateGroup group => EGameStateGroup.None;
    public virtual UIScreenSet.Type screenSet => UIScreenSet.Type.NotSet;

    public bool IsSimulation() => group == EGameStateGroup.Simulation;
    public bool IsFrontend() => group == EGameStateGroup.Frontend;

    protected static UIManager? UI => UIManager.InstanceExists ? UIManager.instance : null;

    public virtual void OnEnter(bool fromSave)
    {
    }

    public virtual void OnExit(GameState inNextState) { }

    public virtual void Update()
    {
        if (mCheckConnection && (mCheckConnectionTimer += Clock.Delta) >= mCheckConnectionFrequency) mCheckConnectionTimer = 0;
        if (ProcessBackButtonInput() && Input.Back) GoBack();
    }

    /// <summary>One step of a race; several run in each frame.</summary>
    public virtual void SimulationUpdate() { }

    public virtual EGameState GetNextState() => EGameState.None;

    public virtual void GetFirstScreenForState(out UIScreenType screenType, out UIManager.ScreenTransition screenTransition,
        out float transitionDuration, bool fromSave) =>
        (screenType, screenTransition, transitionDuration) = (UIScreenType.None, UIManager.ScreenTransition.None, 0);

    public virtual void OnContinueButton() { }
    public virtual void OnCancelButton() { }
    public virtual void ProcessMessage(MultiplayerStageMSG inMessage) { }
    public virtual bool ProcessBackButtonInput() => false;

    public void StartConnectionCheck() => mCheckConnection = true;
    public void StopConnectionCheck() => mCheckConnection = false;

    private static void GoBack()
    {
        if (Game.IsActive() && Game.instance.tutorialManager is { tutorialsActive: true, isInSandbox: false }) return;
        if (UI is not { isReady: true } ui) return;

        // A dialog or a screen that closes something has used the key up by then.
        if (ui.dialogBoxManager.IsDialogOpen()) ui.dialogBoxManager.OnAndroidBackButton();
        else if (!ui.isChangingScreen && ui.navigationBars.IsBackActiveAndInteractable()) ui.navigationBars.OnBackButton();
        else return;
        Input.UseBack();
    }
}

/// <summary>Where the machine starts.</summary>
public sealed class NullState : GameState
{
    public override EGameState type => EGameState.Null;
}

/// <summary>A phase of a race after its set-up.</summary>
public abstract class MultiplayerSessionState : GameState
{
    private const float mStandingsRefreshRate = 1;

    private float mCurrentRefreshRate;

    public override EGameStateGroup group => EGameStateGroup.Simulation;
    public override bool ProcessBackButtonInput() => true;

    /// <summary>Where standings matter, they are sorted once a second.</summary>
    public virtual void UpdateStandings() { }

    protected void RefreshStandings()
    {
        mCurrentRefreshRate += Clock.Delta;
        if (mCurrentRefreshRate <= mStandingsRefreshRate) return;
        mCurrentRefreshRate = 0;
        Game.instance.sessionManager.UpdateStandings();
    }
}
