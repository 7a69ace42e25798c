/// <summary>This part of the manager decides when a step or a hint of the tutorial is shown.</summary>
public sealed partial class TutorialManager
{
    /// <summary>
    /// Shows the tutorial step that is due, if its page is open. Does nothing while a stage
    /// of the scripted race is playing, because its steps are shown between the stages.
    /// </summary>
    public void TryShowTutorialAction()
    {
        if (!sessionTutorialController.IsPlayingAnimation()) TryShowTutorial();
    }

    /// <returns>Whether a step was shown.</returns>
    public bool TryShowTutorial()
    {
        if (!Game.IsActive() || tutorialHolder is not { } tutorialOverlay) return false;
        SkipObsoleteSteps(tutorialOverlay);
        if (mNextTutorial is not { } next)
        {
            TryShowFullScreenTooltip();
            return false;
        }
        if (currentTutorial is TutorialStep { isPaused: true }) return false;

        var screen = tutorialOverlay.GetCurrentScreen();
        var isNextStepInDialog = mDialogBoxHolder?.ContainsTutorial(next) == true;
        if (mDialogBoxHolder != null && !isNextStepInDialog)
        {
            mDialogBoxHolder.TurnOff();
            screen?.TurnOn();
        }
        if (tutorialOverlay.GetTutorialByID(next) is not TutorialStep step || step.isOn) return false;

        if (screen?.ContainsTutorial(next) == true)
            return !UIManager.instance.dialogBoxManager.IsDialogOpen() && Show(step, next);
        if (isNextStepInDialog)
        {
            if (!Show(step, next)) return false;
            mDialogBoxHolder!.TurnOn();
            screen?.TurnOff();
            return true;
        }
        TryShowFullScreenTooltip();
        return false;
    }

    /// <summary>
    /// Skips steps that are no longer useful, and steps that the player
    /// has missed because he is already on the page of a later one.
    /// </summary>
    private void SkipObsoleteSteps(TutorialScreenHolder tutorialOverlay)
    {
        while (GetNextTutorialData() is { } row
            && GetTutorialByID(row.Id) is TutorialStep { isOn: false, ShouldBeSkipped: true })
            SetTutorialSeen(row.Id);
        if (UIManager.instance.isChangingScreen || Game.instance.stateManager.isChangingState
            || currentTutorial != null || tutorialOverlay.GetCurrentScreen() is not { } screen)
            return;
        // Skip no further steps while a dialog is open. When the player enters a race, this page can stay
        // open behind a dialog until the backend replies. If the tutorial continues on this page after
        // the race, the steps during the race would be skipped.
        if (UIManager.instance.dialogBoxManager.IsDialogOpen()) return;
        var optionalStepsAhead =
            Ahead().TakeWhile(row => GetTutorialByID(row.Id) is UITutorialStep { IsOptional: true }).ToList();
        if (optionalStepsAhead.Count == 0 || optionalStepsAhead.Exists(row => screen.ContainsTutorial(row.Id))) return;
        if (!screen.ContainsTutorial(GetTutorialData(optionalStepsAhead[^1].nextTutorialId)?.Id ?? 0)) return;
        foreach (var row in optionalStepsAhead) SetTutorialSeen(row.Id);
    }

    private bool Show(TutorialStep step, int id)
    {
        if (!step.CanShow(id)) return false;
        currentTutorial = step;
        step.Node.Parent!.SetActive(true);
        step.Show(GetTutorialData(id)!);
        return true;
    }

    /// <summary>
    /// If the tutorial was interrupted at a step on another page,
    /// opens that page and returns true. Call on the home page.
    /// </summary>
    public bool TryResumeTutorial()
    {
        if (!Game.IsActive() || tutorialHolder is not { } tutorialOverlay) return false;
        SkipObsoleteSteps(tutorialOverlay);
        if (mNextTutorial is not { } next) return false;
        var ui = UIManager.instance;
        if (tutorialOverlay.GetTutorialByID(next) is not TutorialStep { isOn: false } step
            || tutorialOverlay.GetCurrentScreen()?.ContainsTutorial(next) == true
            || ui.currentScreenName != nameof(UIScreenType.HomeScreen) || !step.MeetsConditionsToShow())
            return false;
        if (!ui.previousScreenName.Contains("Loading", StringComparison.Ordinal)
            && ui.previousScreenName != nameof(UIScreenType.PartDesignSelectionScreen))
            return false;
        if (!Enum.TryParse<UIScreenType>(tutorialOverlay.GetScreenNameForTutorial(next), out var page)
            || !UIScreenSet.GetScreens(UIScreenSet.Type.Frontend).Contains(page))
            return false;
        ui.ChangeScreen(page);
        return true;
    }

    /// <summary>Whether the next step belongs to the page that is open.</summary>
    public bool IsNextTutorialOnCurrentScreen()
    {
        var next = IsAnyTutorialShowing ? GetNextTutorialData()?.nextTutorialId : mNextTutorial;
        return next is { } id && tutorialHolder?.GetCurrentScreen()?.ContainsTutorial(id) == true;
    }

    public void OnTutorialHidden(int inID)
    {
        if (currentTutorial?.ID == inID) currentTutorial = null;
    }

    public void ProcessCommand(TutorialScreen.TutorialCommand inCommand) => tutorialHolder?.ProcessCommand(inCommand);
    public void DisableTutorialArrows() => tutorialHolder?.GetCurrentScreen()?.DisableTutorialArrows();

    // ---- Hints ----

    private List<int> SeenTooltipIds => Game.instance.userDataManager.tooltips;

    /// <summary>Shows the current page's introduction on the first visit, and after that the engineer's tip.</summary>
    public void TryShowFullScreenTooltip()
    {
        if (tutorialHolder?.GetCurrentScreen() is not { } screen || UIManager.instance.dialogBoxManager.IsDialogOpen())
            return;
        if (screen.fullScreenTooltip is { } tooltip)
        {
            if (CanShowTooltip(tooltip.ID) && !tooltip.Node.IsSelfActive)
            {
                screen.SetActive(true);
                tooltip.Show();
                HideAllTooltips();
            }
            if (tooltip.Node.IsSelfActive || CanShowTooltip(tooltip.ID)) return;
        }
        if (screen.engineerTip is not { } tip || !CanShowTooltip(tip.ID) || tip.Node.IsSelfActive) return;
        screen.SetActive(true);
        tip.Show();
        HideAllTooltips();
    }

    public bool IsFullscreenTooltipOpen() => tutorialHolder?.GetCurrentScreen()?.fullScreenTooltip is
        { Node.IsSelfActive: true };

    /// <summary>
    /// Whether an introduction or the engineer's tip is open. Small hints then wait for the next visit.
    /// </summary>
    public bool IsIntroductionOrTipOpen() => IsFullscreenTooltipOpen() || tutorialHolder?.GetCurrentScreen() is
        { engineerTip.Node.IsSelfActive: true };

    public bool CanShowTooltip(int inID) => !SeenTooltipIds.Contains(inID) && !IsAnyTutorialShowing;

    public void OnTooltipSeen(int inID)
    {
        if (SeenTooltipIds.Contains(inID)) return;
        SeenTooltipIds.Add(inID);
        UploadTooltipData();
    }

    /// <returns>Whether a hint was open, which the back key has closed.</returns>
    public bool TryHandleBackKey() => tooltipHolder?.GetCurrentScreen()?.TryCloseOpenTooltip() == true
        || tutorialHolder?.GetCurrentScreen()?.engineerTip?.TryHandleBackKey() == true;

    public void OnTooltipOpened() => HideAllTooltips();
    public void HideAllTooltips() => tooltipHolder?.GetCurrentScreen()?.HideAllTooltips();

    public void ResetSeenTooltips()
    {
        SeenTooltipIds.Clear();
        UploadTooltipData();
    }

    /// <summary>
    /// Stores with the account which hints the player has read. Called after each hint, because
    /// the game may crash, and when the player closes the game or switches to another program.
    /// </summary>
    public void UploadTooltipData()
    {
        if (Game.instance.userDataManager is { isReady: true } data)
            BackendClient.Send(server => server.Tutorials_OnTooltipSeen(new() { tooltips = [.. data.tooltips] }),
                priority: PlayFabUtils.Priority.High);
    }
}
