/// <summary>The layer of the tutorial's steps over all pages. It has a part for each page with steps.</summary>
public sealed class TutorialScreenHolder : Component
{
    private const string DialogBoxes = "DialogBoxes";

    public Canvas? canvas;
    public int screenSortOrder = UIScenes.TutorialLayer;
    public TutorialLoadingScreen loadingScreen = null!;
    private readonly List<TutorialScreen> mTutorialScreens = [];
    private bool mWasDialogOpen;

    private static TutorialManager? Manager => Game.IsActive() ? Game.instance.tutorialManager : null;

    protected override void OnCreate()
    {
        if (Manager != null) RegisterWithManager();
        UIManager.OnScreenChange += OnScreenChange;
    }

    protected override void OnRemove()
    {
        if (UIManager.InstanceExists) UIManager.OnScreenChange -= OnScreenChange;
    }

    protected override void OnBegin()
    {
        if (canvas != null) canvas.SortingOrder = screenSortOrder;
        loadingScreen.Hide();
    }

    /// <summary>When a dialog has closed, shows the tip that couldn't be shown while the dialog was open.</summary>
    protected override void OnFrame()
    {
        if (!AreDialogsReady) return;
        var isDialogOpen = IsDialogOpen();
        if (mWasDialogOpen && !isDialogOpen && !UIManager.instance.isChangingScreen
            && Manager?.IsNextTutorialOnCurrentScreen() == false)
            Manager.TryShowFullScreenTooltip();
        mWasDialogOpen = isDialogOpen;
    }

    /// <summary>
    /// Hides the tutorial while a dialog is open, which has to be answered first. Does so at the end of the frame in
    /// which the dialog opens or closes. One frame later, the page would flash up, and its buttons could be pressed.
    /// </summary>
    protected override void OnLateFrame()
    {
        if (canvas != null && AreDialogsReady) canvas.Enabled = !IsDialogOpen();
    }

    private static bool AreDialogsReady => UIManager.instance.dialogBoxManager is { isReady: true };

    /// <summary>Whether a dialog is open that the tutorial doesn't explain.</summary>
    private bool IsDialogOpen() => GetDialogBoxHolder() is not { Node.IsSelfActive: true }
        && UIManager.instance.dialogBoxManager.openDialogs.Any(dialog =>
            dialog is not TalkingToPlayfabDialogBox && dialog.IsActive());

    public void RegisterWithManager()
    {
        Manager!.RegisterTutorialHolder(this);
        CacheTutorialScreens();
    }

    public void CacheTutorialScreens()
    {
        mTutorialScreens.Clear();
        Node.GetAllBelow(mTutorialScreens);
        foreach (var screen in mTutorialScreens)
        {
            screen.CacheTutorialSteps();
            screen.CacheTutorialDilemmas();
        }
        TurnOffEverything();
    }

    public void TurnOffEverything()
    {
        foreach (var screen in mTutorialScreens) screen.SetActive(false);
    }

    // ---- Finding steps and pages ----

    public TutorialScreen? GetDialogBoxHolder() => mTutorialScreens.Find(screen => screen.Node.Name == DialogBoxes);
    public Tutorial? GetTutorialByID(int inID) => FindScreenOfStep(inID)?.GetTutorial(inID);
    public Tutorial? GetTutorialByID(int? inID) => inID is { } id ? GetTutorialByID(id) : null;
    public string? GetScreenNameForTutorial(int inID) => FindScreenOfStep(inID)?.Node.Name;
    public TutorialScreen? GetCurrentScreen() => mTutorialScreens.Find(screen => screen.IsActiveScreen());

    public bool AnyFullScreenTutorialActive() =>
        mTutorialScreens.Exists(screen => screen.tutorialSteps.Any(step => step.Node.Active));

    private TutorialScreen? FindScreenOfStep(int id) => mTutorialScreens.Find(screen => screen.ContainsTutorial(id));

    // ---- Events ----

    public void ProcessCommand(TutorialScreen.TutorialCommand inCommand)
    {
        foreach (var screen in mTutorialScreens) screen.ProcessCommand(inCommand, false);
    }

    public void OnScreenChange()
    {
        if (!Game.IsActive()) return;
        foreach (var screen in mTutorialScreens) screen.OnScreenChange();
    }

    public void OnTutorialHidden(int inID)
    {
        Manager?.OnTutorialHidden(inID);
        HideLoadingScreen();
    }

    public void ShowLoadingScreen() => loadingScreen.Show();
    public void HideLoadingScreen() => loadingScreen.Hide();

    public void ResetTutorialIsOn()
    {
        foreach (var step in mTutorialScreens.SelectMany(screen => screen.tutorialSteps)) step.Reset();
    }
}
