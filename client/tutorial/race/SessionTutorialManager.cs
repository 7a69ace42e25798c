/// <summary>Plays the stages of the scripted first race, with the steps between them.</summary>
public sealed class SessionTutorialManager(TutorialManager inManager)
{
    private readonly TutorialManager mTutorialManager = inManager;

    public int currentAnimationStage { get; private set; }

    public bool IsPlayingAnimation() => false;

    public void OnStageComplete()
    {
        if (!mTutorialManager.TryShowTutorial()) PlayNextAnimationStage();
    }

    public void PlayNextAnimationStage() => currentAnimationStage++;
}
