/// <summary>
/// The introduction to a page: a longer text that the player reads paragraph
/// by paragraph. It opens when he visits the page for the first time.
/// </summary>
public class FullScreenTooltip : Tooltip
{
    [IntentionallyNull("Introductions that end by themselves have none.")]
    public Button? continueButton;
    [IntentionallyNull("Short ones fit on the page.")]
    public TutorialStagedScroll? stagedScroll;

    private const float FastAnimationSpeed = 5;
    private Animator? mAnimator;

    protected override void OnCreate()
    {
        mAnimator = Get<Animator>();
        continueButton?.Clicked.AddPermanent(OnContinueClicked);
    }

    public void Show()
    {
        Setup();
        mAnimator?.SetBool(AnimationHashes.RunOutroAnim, false);
        AudioManager.instance.rewardingJingle.Play();
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (mAnimator is { Speed: FastAnimationSpeed, Done: true }) mAnimator.Speed = 1;
        if (Node.IsSelfActive && !Manager.tutorialsActive && Manager.CanShowTooltip(ID) && Input.ConsumeBackKeyPress())
            Hide();
    }

    /// <summary>
    /// Speeds up the animation while the text is still appearing. After that,
    /// scrolls to the next paragraph, or closes the introduction after the last one.
    /// </summary>
    public void OnContinueClicked()
    {
        if (mAnimator is { Done: false })
            mAnimator.Speed = FastAnimationSpeed;
        else if (stagedScroll is { isComplete: false } scroll)
            scroll.GoToNextStage();
        else
            Hide();
    }

    public override void Hide()
    {
        Manager.OnTooltipSeen(ID);
        if (mAnimator == null)
            CloseAnimationFinished();
        else
            mAnimator.SetBool(AnimationHashes.RunOutroAnim, true);
    }

    protected void CloseAnimationFinished()
    {
        base.Hide();
        SetActive(false);
        Manager.TryShowFullScreenTooltip();
    }
}

/// <summary>A long text that scrolls from one paragraph to the next.</summary>
public sealed class TutorialStagedScroll : UIStagedScroll
{
    private const float MinReadingSeconds = 5, ScrollEndTolerance = .05f;

    public Node[] stages = [];
    private bool[] mCompleteStages = [];
    private int mCurrentStage;
    private float mCompletionDelayTimer;

    public bool isComplete => mCompleteStages is [.., true];

    protected override void OnActivate() => Reset();

    public override void Reset()
    {
        base.Reset();
        mCurrentStage = 0;
        mCompletionDelayTimer = 0;
        mCompleteStages = new bool[stages.Length];
        if (stages.Length > 0) mCompleteStages[0] = true;
    }

    public void GoToNextStage() => SetTarget(++mCurrentStage);

    /// <summary>Scrolls to this paragraph, or to the first one after it that isn't in view yet.</summary>
    public void SetTarget(int index)
    {
        for (; index < stages.Length; index++)
        {
            mCompleteStages[index] = true;
            if (!WillScrollDownToTarget(stages[index])) continue;
            SetTarget(stages[index]);
            return;
        }
    }

    /// <summary>
    /// Marks the text as read when the player has scrolled to its end himself. In the
    /// first five seconds this doesn't count, because nobody can read the text so fast.
    /// </summary>
    protected override void OnFrame()
    {
        base.OnFrame();
        mCompletionDelayTimer += Clock.Delta;
        if (mCompletionDelayTimer > MinReadingSeconds && !isComplete && scrollRect.NormalizedY < ScrollEndTolerance)
            Array.Fill(mCompleteStages, true);
    }
}
