/// <summary>A hint that is offered until the player has closed it once.</summary>
public abstract class Tooltip : UIElement
{
    public int mID;

    /// <summary>In seconds; 0 shows it at once.</summary>
    public float showDelay;
    public bool delayUseSimulationTime;
    private float mTimer;
    private bool mReadyForActivation;

    public int ID => mID;
    protected static TutorialManager Manager => Game.instance.tutorialManager;

    public virtual void Setup()
    {
        mReadyForActivation = showDelay > 0;
        mTimer = showDelay;
        SetActive(!mReadyForActivation);
    }

    /// <summary>Called by its owner, also while it is hidden.</summary>
    public virtual void OnUpdate()
    {
        if (!mReadyForActivation) return;
        if (mTimer > 0)
        {
            mTimer -= delayUseSimulationTime ? GameTimer.frameSimulationDeltaTime : Clock.RealDelta;
            return;
        }
        mReadyForActivation = false;
        SetActive(true);
    }

    public virtual void Hide() => StopRoutines();

    /// <summary>A hint that waits for its delay to pass is dropped when its page closes.</summary>
    protected override void OnDeactivate() => mReadyForActivation &= Node.Parent!.Active;
}
