using Career;

/// <summary>
/// Manages the tutorial, which leads new players through their first races. Keeps
/// track of which step is due; the steps themselves define what they look like and do.
/// </summary>
public sealed partial class TutorialManager
{
    public delegate void TutorialStepCompleted(int tutorialID);

    public enum TutorialSessionEventTriggered { None, NeedTyres, Count }

    /// <summary>
    /// The stages of the tutorial, in which <see cref="sessionTutorialId"/> counts the player's progress:
    /// the introduction with a scripted race, two more races, free play, and the last steps after it.
    /// </summary>
    public const int TUTORIAL_INTRO = 0, RACE_1 = 1, RACE_2 = 2, SANDBOX_STATE = 3, SANDBOX_STATE_END = 4;

    private const int PartsLessonStepID = -111537291;

    public event TutorialStepCompleted? OnTutorialStepCompleted;

    private readonly Dictionary<int, TutorialData> mTutorials = [];
    private int? mNextTutorial;
    private TutorialScreen? mDialogBoxHolder;
    private int mFirstTutorialID = -1;

    public readonly SessionTutorialManager sessionTutorialController;

    /// <summary>
    /// How far the player has come: a value from <see cref="TUTORIAL_INTRO"/> to <see cref="SANDBOX_STATE_END"/>,
    /// or a much higher number if the tutorial was over before the game started.
    /// </summary>
    public int sessionTutorialId = int.MaxValue;

    /// <summary>The latest event of the race. Steps can wait for such an event.</summary>
    public TutorialSessionEventTriggered sessionEventTriggered;

    public bool hasBuiltHQ = true;

    public TutorialManager()
    {
        sessionTutorialController = new(this);
        if (UIManager.InstanceExists) UIManager.OnScreenChange += TryShowTutorialAction;
    }

    public void Destroy()
    {
        if (UIManager.InstanceExists) UIManager.OnScreenChange -= TryShowTutorialAction;
        mTutorials.Clear();
    }

    // ---- Used by other classes ----

    /// <summary>Whether any steps are left.</summary>
    public bool tutorialsActive => mNextTutorial != null;

    /// <summary>
    /// Whether the player must still follow the tutorial: from the choice of his first car until free play.
    /// </summary>
    public bool tutorialFirstCoreLoop => tutorialsActive && sessionTutorialId < SANDBOX_STATE;

    /// <summary>Whether the player is in free play while the last steps are still to come.</summary>
    public bool tutorialSandboxActive
    {
        get
        {
            var shownStep = currentTutorial is TutorialStep step ? GetTutorialByID(step.ID) as TutorialStep : null;
            return shownStep?.sandboxStateRequirement switch
            {
                SandboxStateCompletionRequirement.CompleteTier1 => isInFirstSandboxState,
                SandboxStateCompletionRequirement.CompleteTier2 => isInSecondSandboxState,
                _ => tutorialsActive && sessionTutorialId == SANDBOX_STATE,
            };
        }
    }

    public bool isInFirstSandboxState => IsTutorialPausedInSeries(0);
    public bool isInSecondSandboxState => IsTutorialPausedInSeries(1);

    /// <summary>Whether controls stay locked until a step of the tutorial unlocks them.</summary>
    public bool isRingFenceMode => tutorialsActive && !tutorialSandboxActive;

    public bool isRunningSessionTutorial => Game.instance.stateManager.IsInState(EGameState.TutorialSessionState);
    public bool isPassedFirstTutorialStep => mFirstTutorialID != nextTutorialId;
    public bool IsAnyTutorialShowing => currentTutorial != null;
    public int finalTutorialStepID { get; private set; }
    public int nextTutorialId => mNextTutorial ?? 0;
    public int? nextTutorialIdNullable => mNextTutorial;

    /// <summary>
    /// The driver and the strategy that the player received in earlier steps. The texts of later steps name them.
    /// </summary>
    public readonly StringVariableParser tutorialTextVariables = new();

    /// <summary>The step that is on screen; null if there is none.</summary>
    public Tutorial? currentTutorial { get; private set; }

    public TutorialScreenHolder? tutorialHolder { get; private set; }
    public TutorialTooltipHolder? tooltipHolder { get; private set; }

    private bool IsTutorialPausedInSeries(int series) =>
        tutorialsActive && sessionTutorialId == SANDBOX_STATE
        && Game.instance.player.playerChampionshipData.currentSeriesID == series;

    public void RegisterTutorialHolder(TutorialScreenHolder tutorialOverlay) => tutorialHolder = tutorialOverlay;
    public void RegisterTooltipHolder(TutorialTooltipHolder inHolder) => tooltipHolder = inHolder;

    // ---- The list of steps ----

    /// <summary>
    /// Call at the end of the game's start-up. Loads the list of steps, and goes on where the player left off.
    /// </summary>
    public void OnPreBoot()
    {
        tutorialHolder?.CacheTutorialScreens();
        tooltipHolder?.CacheTutorialScreens();
        mDialogBoxHolder = tutorialHolder?.GetDialogBoxHolder();
        mNextTutorial = null;
        LoadTutorialsFromTitleData();

        var data = Game.instance.userDataManager;
        sessionEventTriggered = TutorialSessionEventTriggered.None;
        if (data.tutorialsFinished)
            SetNextTutorial(null);
        else if (data.tutorialCheckpoint is { } lastSeenStepId)
            SetNextTutorial(GetTutorialData(lastSeenStepId)?.nextTutorialId);
        VerifyValidTutorial();
        SetupTutorialRaceData();
        FindUpcomingStates();
    }

    /// <summary>
    /// Loads the tutorial's steps. They are shown in the order in which the
    /// data lists them. The next step that each of them names is ignored.
    /// </summary>
    public void LoadTutorialsFromTitleData()
    {
        mTutorials.Clear();
        var rows = Game.instance.titleDataManager.tutorialData;
        if (rows.Count == 0) return;
        var number = 1;
        for (var i = 0; i < rows.Count; i++)
        {
            rows[i].nextTutorialId = i + 1 < rows.Count ? rows[i + 1].Id : null;
            if (rows[i].isActive) rows[i].stepID = finalTutorialStepID = number++;
            mTutorials[rows[i].Id] = rows[i];
        }
        mFirstTutorialID = rows[0].Id;
        SetNextTutorial(mFirstTutorialID);
    }

    public void SetNextTutorial(int? inID) => mNextTutorial = inID;

    /// <summary>
    /// Marks a step as seen and moves on to the next one, if it is the step that is due. Otherwise does nothing.
    /// </summary>
    public void SetTutorialSeen(int inID)
    {
        if (mNextTutorial != inID) return;
        OnTutorialStepCompleted?.Invoke(inID);
        SetNextTutorial(GetTutorialData(inID)?.nextTutorialId);
        VerifyValidTutorial();
    }

    public void VerifyValidTutorial()
    {
        if (mNextTutorial is not { } next) return;
        if (GetTutorialData(next) is not { } row)
        {
            Debug.LogWarning($"Could not find tutorial ID {next} as requested!");
            SetNextTutorial(null);
        }
        else if (!row.isActive) SetTutorialSeen(next);
    }

    /// <summary>
    /// Sets <see cref="hasBuiltHQ"/>: the factory has been built if no remaining step is about building it.
    /// </summary>
    public void FindUpcomingStates() => hasBuiltHQ = !Ahead().Any(row =>
        GetTutorialByID(row.Id) is TutorialStep step
        && step.optionalOnCompleteActions.Contains(OnCompleteAction.BuildHQ));

    /// <summary>The remaining steps, beginning with the one that is due.</summary>
    public IEnumerable<TutorialData> Ahead()
    {
        for (var row = GetNextTutorialData(); row != null; row = GetTutorialData(row.nextTutorialId)) yield return row;
    }

    public TutorialData? GetTutorialData(int inID) => mTutorials.GetValueOrDefault(inID);
    public TutorialData? GetTutorialData(int? inID) => inID is { } id ? GetTutorialData(id) : null;
    public TutorialData? GetNextTutorialData() => GetTutorialData(mNextTutorial);
    public Tutorial? GetTutorialByID(int inID) => tutorialHolder?.GetTutorialByID(inID);

    public int GetIndexOfTutorial(int inID) =>
        Game.instance.titleDataManager.tutorialData.FindIndex(row => row.Id == inID);

    /// <summary>Whether the lesson about parts comes next.</summary>
    public bool isPartsLessonDue => mNextTutorial == PartsLessonStepID;

    /// <summary>Whether a step is among the next ones.</summary>
    /// <param name="stepCount">How many steps to check, beginning with the one that is due.</param>
    public bool IsInTutorialQueue(int inID, int stepCount) => Ahead().Take(stepCount).Any(row => row.Id == inID);
}

public sealed partial class Services
{
    /// <summary>Whether a new career begins with the tutorial.</summary>
    public bool NewCareersStartWithTutorial { get; init; }
}
