/// <summary>Plays the stages of the scripted race, with the steps of the tutorial between them.</summary>
public sealed class SessionTutorialManager(TutorialManager inManager)
{
    private readonly TutorialManager mTutorialManager = inManager;
    private SessionTutorialInstance? mSessionTutorialInstance;
    private int mAnimationSteps = -1;

    /// <summary>The number of the current stage, from 1; 0 before the first.</summary>
    public int currentAnimationStage { get; private set; }

    public void SetSessionTutorials(SessionTutorialInstance instance)
    {
        if (instance.sessionTutorialID != mTutorialManager.sessionTutorialId) return;
        mSessionTutorialInstance = instance;
        mAnimationSteps = instance.GetAnimationStepCount();
    }

    public void StartSessionTutorial()
    {
        if (mSessionTutorialInstance is not { } instance) return;
        instance.Setup();
        currentAnimationStage = 0;
        OnStageComplete();
    }

    /// <summary>
    /// Shows the tutorial step that follows the stage. The next stage starts
    /// when the step has been completed, or at once if there is no step.
    /// </summary>
    public void OnStageComplete()
    {
        if (!mTutorialManager.TryShowTutorial()) PlayNextAnimationStage();
    }

    public void PlayNextAnimationStage()
    {
        if (mSessionTutorialInstance is not { } instance) return;
        if (currentAnimationStage >= mAnimationSteps)
        {
            UIManager.instance.ChangeScreenFull(UIScreenType.FinishLineScreen, UIManager.ScreenTransition.Fade, 1);
            return;
        }
        instance.PrepareStage(++currentAnimationStage);
        instance.PlayCurrentState(OnStageComplete);
    }

    public bool IsPlayingAnimation() => mSessionTutorialInstance?.GetIsRunning() == true;
    public bool IsStageDone() => !IsPlayingAnimation();

    public void Reset()
    {
        mSessionTutorialInstance = null;
        currentAnimationStage = 0;
        mAnimationSteps = -1;
    }
}
