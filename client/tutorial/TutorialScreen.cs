/// <summary>
/// What the tutorial shows on one page: its steps, an introduction, the engineer's tip,
/// and in a race the drivers' questions about worn tyres. Its node has the page's name.
/// </summary>
public sealed class TutorialScreen : Component
{
    public enum TutorialCommand { RefreshScreen, OnScreenChange, UpdateTutorialStage, GoToTutorialSession }

    /// <summary>The longest time in seconds that a closing step may take to disappear.</summary>
    private const float MaxClosingSeconds = 2;

    private const float mDilemmaCooldown = 2, StepCheckIntervalSeconds = .25f;

    public Node[] tutorialArrows = [];
    private readonly List<TutorialStep> mTutorialSteps = [];
    private readonly List<TutorialDilemma> mTutorialDilemmas = [];
    private float mDilemmaTimer, mSecondsSinceStepCheck;

    private static TutorialManager Manager => Game.instance.tutorialManager;
    private static BalanceDataTable BalancingValues => Game.instance.titleDataManager.balanceDataTable;

    public string screen => Node.Name;
    public IReadOnlyList<TutorialStep> tutorialSteps => mTutorialSteps;
    public FullScreenTooltip? fullScreenTooltip { get; private set; }
    public TutorialEngineerTip? engineerTip { get; private set; }

    public void CacheTutorialSteps()
    {
        mTutorialSteps.Clear();
        Node.GetAllBelow(mTutorialSteps);
        fullScreenTooltip = Node.GetFirstBelow<FullScreenTooltip>();
        engineerTip = Node.GetFirstBelow<TutorialEngineerTip>();
        fullScreenTooltip?.SetActive(false);
        engineerTip?.SetActive(false);
        foreach (var step in mTutorialSteps) step.SetActive(false);
    }

    public void CacheTutorialDilemmas()
    {
        mTutorialDilemmas.Clear();
        Node.GetAllBelow(mTutorialDilemmas);
        foreach (var dilemma in mTutorialDilemmas) dilemma.SetActive(false);
        mDilemmaTimer = 0;
    }

    public bool IsActiveScreen() => UIManager.instance.currentScreenName == screen;
    public bool ContainsTutorial(int inID) => GetTutorial(inID) != null;
    public TutorialStep? GetTutorial(int inID) => mTutorialSteps.Find(step => step.ID == inID);

    /// <summary>The driver's question that waits for an answer; null if there is none.</summary>
    public TutorialDilemma? openQuestion => mTutorialDilemmas.Find(dilemma => dilemma.IsEnabled());

    /// <summary>Whether a part of the tutorial is on screen. Tutorial races are paused during that time.</summary>
    public bool IsAnythingOn() => mTutorialSteps.Exists(step => step.isOn)
        || fullScreenTooltip is { Node.IsSelfActive: true }
        || engineerTip is { Node.IsSelfActive: true } || openQuestion != null;

    // ---- Showing and hiding ----

    public void ProcessCommand(TutorialCommand inCommand, bool inForce)
    {
        // Look for the next step in the next frame instead of now. If a dialog has just closed,
        // another one often opens at once, and the player has to answer that first.
        if (inCommand == TutorialCommand.RefreshScreen && (inForce || IsActiveScreen()))
            mSecondsSinceStepCheck = StepCheckIntervalSeconds;
    }

    public void OnScreenChange()
    {
        if (!IsActiveScreen())
        {
            TurnOff();
            return;
        }
        TurnOn();
        if (UIManager.instance.currentScreen is SessionHUD hud && Manager.tutorialFirstCoreLoop)
            TutorialControlFinder.LockCarControlButtons(hud);
        if (!UIManager.instance.dialogBoxManager.IsDialogOpen()) Manager.TryShowTutorialAction();
    }

    public void TurnOn()
    {
        if (mTutorialSteps.Count > 0) SetActive(true);
    }

    public void TurnOff()
    {
        if (!Node.IsSelfActive) return;
        // Close everything else on this page, because it would
        // cover the next step. Completed steps close by themselves.
        fullScreenTooltip?.SetActive(false);
        engineerTip?.SetActive(false);
        foreach (var step in mTutorialSteps)
            if (!step.IsRunningCompletionActions)
                step.SetActive(false);
        if (AreChildrenStillActive())
            Run(WaitForChildrenBeforeClose());
        else
            SetActive(false);
    }

    public bool AreChildrenStillActive() => Node.Children.Any(child => child.IsSelfActive);

    private IEnumerator<Wait> WaitForChildrenBeforeClose()
    {
        var startTime = Clock.Time;
        yield return Wait.Until(() =>
            IsActiveScreen() || !AreChildrenStillActive() || Clock.Time - startTime >= MaxClosingSeconds);
        if (!IsActiveScreen()) SetActive(false);
    }

    public void DisableTutorialArrows() => GameUtility.SetActive(tutorialArrows, false);

    // ---- Drivers' questions about worn tyres ----

    protected override void OnFrame()
    {
        // Does nothing while the game restarts, because its objects don't exist then.
        if (!Game.IsActive() || Game.instance.tutorialManager == null || !UIManager.instance.isReady) return;
        fullScreenTooltip?.OnUpdate();
        engineerTip?.OnUpdate();
        // Some steps wait for something that raises no event, so check regularly if one can be shown.
        if (IsActiveScreen() && !UIManager.instance.isChangingScreen
            && (mSecondsSinceStepCheck += Clock.RealDelta) >= StepCheckIntervalSeconds)
        {
            mSecondsSinceStepCheck = 0;
            if (Manager.tutorialsActive && !UIManager.instance.dialogBoxManager.IsDialogOpen())
                Manager.TryShowTutorialAction();
        }
        if (Manager.sessionTutorialId is not (TutorialManager.RACE_1 or TutorialManager.RACE_2)
            || UIManager.instance.currentScreen is not SessionHUD hud || screen != nameof(SessionHUD))
            return;
        var first = hud.sessionDriverWidgets.ElementAtOrDefault(0);
        var second = hud.sessionDriverWidgets.ElementAtOrDefault(1);
        if (first?.vehicle is not { } car || RaceHudUtility.Race is not { } race || race.LeaderLap == 0) return;
        // The lesson about worn tyres only comes while the car can be called in.
        var isPitLessonDue = Manager.sessionTutorialId == TutorialManager.RACE_1
            && car.TyreCondition < BalancingValues.TutorialD1TyresWarningPercentage
            && first.driverActions.pitStrategyButton is { Node.IsSelfActive: true, Interactable: true }
            && !first.pitWidget.IsOpen && second?.pitWidget.IsOpen != true;
        Manager.sessionEventTriggered = isPitLessonDue
            ? TutorialManager.TutorialSessionEventTriggered.NeedTyres
            : TutorialManager.TutorialSessionEventTriggered.None;
        if (isPitLessonDue) Manager.TryShowTutorial();
        if (second != null && !IsAnythingOn() && race.LeaderLap < race.LapCount)
            UpdateTyreChangePrompts(first, second);
        else
            mDilemmaTimer = 0;
    }

    /// <summary>
    /// Lets a driver ask for fresh tyres when his tyres have been worn for
    /// two seconds. If both drivers have worn tyres, the first one asks first.
    /// </summary>
    private void UpdateTyreChangePrompts(UISessionDriverWidget first, UISessionDriverWidget second)
    {
        var low = Manager.sessionTutorialId == TutorialManager.RACE_1
            && FindDilemma(TutorialDilemma.SessionDilemma.Driver2TyresLow) is { TimesShown: 0 }
            && NeedsNewTyres(second, BalancingValues.TutorialD2TyresDilemmaPercentage);
        var (kind, widget) = AreTyresWornOut(first) ? (TutorialDilemma.SessionDilemma.Driver1TyresAt0, first)
            : AreTyresWornOut(second) ? (TutorialDilemma.SessionDilemma.Driver2TyresAt0, second)
            : low ? (TutorialDilemma.SessionDilemma.Driver2TyresLow, second)
            : (TutorialDilemma.SessionDilemma.Count, null);
        if (widget == null || first.pitWidget.IsOpen || second.pitWidget.IsOpen)
        {
            mDilemmaTimer = 0;
            return;
        }
        if ((mDilemmaTimer += Clock.RealDelta) < mDilemmaCooldown) return;
        mDilemmaTimer = 0;
        FindDilemma(kind)?.Show(widget.vehicle!);

        static bool AreTyresWornOut(UISessionDriverWidget widget) =>
            NeedsNewTyres(widget, BalancingValues.TutorialTyresDilemmaPercentage);

        static bool NeedsNewTyres(UISessionDriverWidget widget, float tyreConditionThreshold) =>
            widget.vehicle is { IsGoingToPit: false, IsInPitLane: false, IsOutOfRace: false, HasFinished: false } car
            && car.TyreCondition <= tyreConditionThreshold;
    }

    private TutorialDilemma? FindDilemma(TutorialDilemma.SessionDilemma kind) =>
        mTutorialDilemmas.Find(dilemma => dilemma.dilemmaType == kind);
}
