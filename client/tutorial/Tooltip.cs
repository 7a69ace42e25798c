/// <summary>A hint that is shown on each visit to its page until the player has closed it once.</summary>
public abstract class Tooltip : UIElement
{
    public int mID;

    /// <summary>
    /// The delay in seconds between the opening of the page and the appearance of the hint. 0 means no delay.
    /// </summary>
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

    /// <summary>Called in every frame by the page's part of the tutorial, even while the hint is hidden.</summary>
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

    public virtual void Hide() => StopCoroutines();

    /// <summary>Cancels the delayed hint if its page closes before the delay has passed.</summary>
    protected override void OnDeactivate() => mReadyForActivation &= Node.Parent!.Active;
}
