/// <summary>
/// Links a step of the tutorial to a node on a page. While the node is hidden,
/// the step is hidden, too. The step can also take its position from the node.
/// </summary>
public class TutorialTransform : Component
{
    public enum Mode { SetEnabledStateAndPosition, SetSizeAndPosition, SetEnabledOnly }

    public int tutorialID = -1;
    public Mode mode;
    private Tutorial? mTutorial;
    private bool mEnableTutorialWhenActivated, mIsActive = true;

    public void OnStart() =>
        mTutorial = Game.IsActive() ? Game.instance.tutorialManager.GetTutorialByID(tutorialID) : null;

    public void OnLateUpdate()
    {
        if (!mIsActive || mTutorial == null) return;
        if (mode != Mode.SetSizeAndPosition)
        {
            if (!Node.Active && mTutorial.Node.Active)
            {
                mEnableTutorialWhenActivated = true;
                mTutorial.Node.Rect.Opacity = 0;
            }
            else if (Node.Active && mEnableTutorialWhenActivated)
            {
                mEnableTutorialWhenActivated = false;
                mTutorial.Node.Rect.Opacity = 1;
            }
        }
        if (mode != Mode.SetEnabledOnly) mTutorial.Node.Rect.ScreenPosition = Node.Rect.ScreenPosition;
    }

    public void ForceRefresh()
    {
        var active = mIsActive;
        mIsActive = true;
        OnLateUpdate();
        mIsActive = active;
    }

    public new void SetActive(bool inActive) => mIsActive = inActive;
}

/// <summary>The lock on a button. The button can't be pressed until the factory has been built.</summary>
public class TutorialRingFencer : Component
{
    public enum Conditional { None, UnlockedAfterHQBuilt }

    public int unlockForTutorialID;
    public Conditional conditional;
    public Node[] toggleObjects = [];

    public void Setup()
    {
        var locked = conditional == Conditional.UnlockedAfterHQBuilt && Game.IsActive()
            && Game.instance.tutorialManager is { hasBuiltHQ: false } manager
            && manager.GetTutorialByID(unlockForTutorialID) is not { Node.Active: true };
        if (Node.FindInSelfOrAncestors<Button>() is { } button) button.Interactable = !locked;
        GameUtility.SetActive(toggleObjects, !locked);
        Node.SetActive(locked);
    }
}

/// <summary>Hides its node from players who haven't come far enough in the tutorial to understand it.</summary>
public class TutorialSessionObjectDisabler : Component
{
    public int sessionTutorialIDToBeEnabled;

    protected override void OnActivate()
    {
        if (Game.IsActive() && Game.instance.tutorialManager is { tutorialsActive: true } tutorialManager
            && tutorialManager.sessionTutorialId < sessionTutorialIDToBeEnabled)
            Node.SetActive(false);
    }
}

/// <summary>Locks a control of the race display until the tutorial has reached the step that explains it.</summary>
public class TutorialSessionButtonBlocker : Component
{
    private const int Ahead = 20;

    public bool unblockOnTutorialStepCompletion;
    public int sessionTutorialIDToBeEnabled = 2, tutorialStepId;
    private CanvasGroup canvasToManipulate = null!;

    private static TutorialManager Manager => Game.instance.tutorialManager;

    protected override void OnCreate()
    {
        canvasToManipulate = Node.GetOrAdd<CanvasGroup>();
        if (Game.IsActive()) Manager.OnTutorialStepCompleted += OnStepCompleted;
    }

    protected override void OnRemove()
    {
        if (Game.IsActive()) Manager.OnTutorialStepCompleted -= OnStepCompleted;
    }

    /// <summary>
    /// Unlocks the control while a step points at it. Call when a
    /// marker is added to a control that may already be locked.
    /// </summary>
    public void UnlockWhileHighlighted(TutorialButtonMaskTarget maskTarget)
    {
        maskTarget.OnMaskEnabled += () => SetActive(true);
        if (!unblockOnTutorialStepCompletion) maskTarget.OnMaskDisabled += () => SetActive(false);
    }

    protected override void OnActivate()
    {
        if (!Game.IsActive()) return;
        var stage = Manager.sessionTutorialId;
        SetActive(!(Manager.isRunningSessionTutorial || stage < sessionTutorialIDToBeEnabled
            || (stage == sessionTutorialIDToBeEnabled && tutorialStepId != 0
                && Manager.IsInTutorialQueue(tutorialStepId, Ahead))));
    }

    private void OnStepCompleted(int inID)
    {
        if (unblockOnTutorialStepCompletion && inID == tutorialStepId) SetActive(true);
    }

    public new void SetActive(bool isUnblocked)
    {
        canvasToManipulate.Interactable = isUnblocked;
        canvasToManipulate.Alpha = isUnblocked ? 1 : .45f;
    }
}
