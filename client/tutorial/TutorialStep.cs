using Career;

/// <summary>The actions that a step can run after the player has completed it. They run one after the other.</summary>
public enum OnCompleteAction
{
    None = 0, ChangeScreen = 3, GoToRace1 = 4, GoToRace2 = 5, GoToRace3 = 6, EndTutorialSession = 7,
    PlayNextAnimationClip = 8, AUTO_SubmitPlayFab = 9, SetTeamName = 10, SetupValidTeam = 12,
    AUTO_InvokeTutorialMaskButton = 13, OpenTutorialCardPackPlayFab = 15, SubmitTeam = 16,
    StartTutorialCardPackPlayFab = 17, BuildHQ = 18, OpenDilemma = 19, PromoteFromTutorialChampionship = 20,
    EnterSandboxState1 = 21, ExitSandboxState1 = 22, EnableSceneObject = 23, ShowTalkingToPlayfabDialog = 24,
}

/// <summary>The tier that the player has to complete before the step is shown.</summary>
public enum SandboxStateCompletionRequirement { None, CompleteTier1, CompleteTier2 }

/// <summary>
/// A step of the tutorial: when it can be shown, and which actions follow. The actions run one
/// by one; if one of them waits for the backend or for a page, the next one runs after that.
/// </summary>
public class TutorialStep : Tutorial
{
    public List<OnCompleteAction> optionalOnCompleteActions = [];
    public string screenToChangeTo = "";
    [IntentionallyNull("Only some steps bring something along.")]
    public Node? objectToEnable;
    public int animationStepID, minRankIndex;
    public bool mustHaveFinishedRace, mustWaitToCloseDialogBox;
    public TutorialManager.TutorialSessionEventTriggered sessionEvent;
    public SandboxStateCompletionRequirement sandboxStateRequirement;

    protected TutorialData mTutorialData = new();
    protected bool mCanMoveToNextShutdownState = true;
    private int currentShutdownStep = -1;

    /// <summary>
    /// The answer that the player chose; -1 until he has chosen one. Sent to the backend when the step is completed.
    /// </summary>
    public int optionChoiceId { get; set; } = -1;

    public TutorialData tutorialData => mTutorialData;

    /// <summary>Whether the step waits until the player has answered a question.</summary>
    public bool isPaused { get; private set; }

    protected static TutorialManager Manager => Game.instance.tutorialManager;

    // ---- Showing the step ----

    public override void Show(TutorialData inData)
    {
        base.Show(inData);
        var actions = optionalOnCompleteActions;
        if (!actions.Exists(action =>
            action is OnCompleteAction.OpenTutorialCardPackPlayFab or OnCompleteAction.StartTutorialCardPackPlayFab))
            AddOnCompleteAction(OnCompleteAction.AUTO_SubmitPlayFab,
                !actions.Exists(action =>
                    action is OnCompleteAction.SetTeamName or OnCompleteAction.ShowTalkingToPlayfabDialog));
        mTutorialData = inData;
        optionChoiceId = -1;
        TallyhornManager.OnTutorialStepStarted(inData);
    }

    public void AddOnCompleteAction(OnCompleteAction inAction, bool shouldRunFirst)
    {
        if (!optionalOnCompleteActions.Contains(inAction))
            optionalOnCompleteActions.Insert(shouldRunFirst ? 0 : optionalOnCompleteActions.Count, inAction);
    }

    /// <summary>Whether the step can be skipped, because the player has already done what it teaches.</summary>
    public virtual bool ShouldBeSkipped => false;

    /// <summary>
    /// Whether the player has completed the step. Its actions are
    /// then running, and the step closes by itself after them.
    /// </summary>
    public virtual bool IsRunningCompletionActions => false;

    public virtual bool CanShow(int inID) => MeetsConditionsToShow();

    public bool MeetsConditionsToShow()
    {
        if (Manager.isRunningSessionTutorial)
            return !Manager.sessionTutorialController.IsPlayingAnimation()
                && Manager.sessionTutorialController.currentAnimationStage >= animationStepID;
        if (minRankIndex > 0 || (mustHaveFinishedRace && !Game.instance.playerRank.hasFinishedRace)) return false;
        // Notifications are only shown on the home page, so a step waits for them only there.
        if (mustWaitToCloseDialogBox && (UIManager.instance.dialogBoxManager.IsDialogOpen()
            || (UIManager.instance.currentScreen is HomeScreen
                && Game.instance.popupNotificationQueue.HasUnshownNotifications)))
            return false;
        if (sessionEvent != TutorialManager.TutorialSessionEventTriggered.None)
            return sessionEvent == Manager.sessionEventTriggered;
        var progress = Game.instance.player.playerChampionshipData;
        return sandboxStateRequirement == SandboxStateCompletionRequirement.None
            || (progress.currentSeriesID >= (int)sandboxStateRequirement && !progress.shouldShowSeriesSelect);
    }

    // ---- Completing the step ----

    protected static bool IsOnline => PlayFabUtils.Backend.IsReachable;

    /// <summary>Call when the player has completed the step. Runs the step's actions.</summary>
    public virtual void OnTutorialComplete()
    {
        if (!IsOnline || !mCanMoveToNextShutdownState) return;
        currentShutdownStep = -1;
        if (mTutorialData.isCheckpoint && optionalOnCompleteActions.Contains(OnCompleteAction.AUTO_SubmitPlayFab))
            Manager.tutorialHolder?.ShowLoadingScreen();
        GoToNextShutdownState();
    }

    public void GoToNextShutdownState()
    {
        if (!mCanMoveToNextShutdownState) return;
        if (++currentShutdownStep < optionalOnCompleteActions.Count)
            SetShutdownState(optionalOnCompleteActions[currentShutdownStep]);
        else
            FinishStep();
    }

    private void FinishStep()
    {
        if (Manager.nextTutorialIdNullable != mTutorialData.Id) return;
        Manager.SetTutorialSeen(mTutorialData.Id);
        TallyhornManager.OnTutorialStepFinished(mTutorialData);
        if (Manager.isRunningSessionTutorial && UIManager.instance.IsScreenOpen(UIScreenType.SessionHUD))
            AudioManager.instance.PlayCarsAmbience();
        Hide();
        // The next step isn't shown on a page that is being left.
        if (!UIManager.instance.isChangingScreen) Manager.TryShowTutorial();
        if (mTutorialData.stepID == Manager.finalTutorialStepID) UIManager.instance.RefreshCurrentPage();
    }

    public virtual void SetShutdownState(OnCompleteAction inAction)
    {
        var team = Game.instance.player.team;
        switch (inAction)
        {
            case OnCompleteAction.ChangeScreen:
                UIManager.instance.dialogBoxManager.HideAll(true);
                UIManager.instance.ChangeScreen(Enum.Parse<UIScreenType>(screenToChangeTo));
                ContinueActionQueueWhen(() =>
                    UIManager.instance is { isChangingScreen: false } ui && ui.currentScreenName == screenToChangeTo);
                return;

            case OnCompleteAction.GoToRace1:
                Manager.sessionTutorialId = TutorialManager.TUTORIAL_INTRO;
                Game.instance.player.playerChampionshipData.JoinChampionship(
                    Game.instance.seriesManager.GetChampionship(ChampionshipData.TutorialChampionshipID), null);
                team.SetupTutorialTeam(true);
                ContinueActionQueueWhen(() => !team.isSubmittingTeam,
                    () => Game.instance.stateManager.SetState(EGameState.TutorialSessionState));
                return;

            case OnCompleteAction.GoToRace2:
                GoRacing(TutorialManager.RACE_1, 0);
                break;
            case OnCompleteAction.GoToRace3:
                GoRacing(TutorialManager.RACE_2, 2);
                break;

            case OnCompleteAction.EndTutorialSession:
                if (Manager.sessionTutorialId == TutorialManager.TUTORIAL_INTRO)
                    Manager.PostTutorialRaceChampiosnhipSetup();
                App.instance.stateManager.LoadAssetsAndSetStates(AppState.StateType.Playing, EGameState.Frontend);
                break;

            case OnCompleteAction.PlayNextAnimationClip:
                if (!Manager.sessionTutorialController.IsPlayingAnimation())
                    Manager.sessionTutorialController.PlayNextAnimationStage();
                break;

            case OnCompleteAction.AUTO_SubmitPlayFab when mTutorialData.isCheckpoint:
                Report();
                return;

            case OnCompleteAction.SetupValidTeam:
                Manager.tutorialHolder?.ShowLoadingScreen();
                team.SetupTutorialTeam(true);
                break;

            // The tutorial's card packs are empty, so there is nothing to open or to wait for.
            case OnCompleteAction.OpenTutorialCardPackPlayFab or OnCompleteAction.StartTutorialCardPackPlayFab:
                break;

            case OnCompleteAction.SubmitTeam:
                team.SubmitTeam();
                ContinueActionQueueWhen(() => !team.isSubmittingTeam);
                return;

            case OnCompleteAction.BuildHQ:
                Manager.hasBuiltHQ = true;
                if (UIManager.instance.currentScreen is HQScreen) UIManager.instance.RefreshCurrentPage();
                break;

            case OnCompleteAction.OpenDilemma:
                PauseForQuestion();
                return;

            case OnCompleteAction.PromoteFromTutorialChampionship:
                Manager.PromoteFromTutorialChampionship(GoToNextShutdownState);
                return;

            case OnCompleteAction.EnterSandboxState1:
                Manager.sessionTutorialId = TutorialManager.SANDBOX_STATE;
                GoToNextShutdownState();
                UIManager.instance.RefreshCurrentPage();
                return;

            case OnCompleteAction.ExitSandboxState1:
                Manager.sessionTutorialId = TutorialManager.SANDBOX_STATE_END;
                break;
            case OnCompleteAction.EnableSceneObject:
                objectToEnable?.SetActive(true);
                break;
            case OnCompleteAction.ShowTalkingToPlayfabDialog:
                TalkingToPlayfabDialogBox.ShowWhile(() => currentShutdownStep < optionalOnCompleteActions.Count);
                break;
        }
        GoToNextShutdownState();
    }

    private static void GoRacing(int stage, int race)
    {
        Manager.sessionTutorialId = stage;
        Game.instance.player.playerChampionshipData.raceIndex = race;
        Manager.LoadTutorialRace();
        Manager.tutorialHolder?.HideLoadingScreen();
    }

    /// <summary>
    /// Waits until the condition holds, then runs the next action,
    /// even if the page under the step has been closed meanwhile.
    /// </summary>
    private void ContinueActionQueueWhen(Func<bool> condition, Action? then = null)
    {
        Game.instance.RunCoroutine(WaitForConditionAndContinue());

        IEnumerator<Wait> WaitForConditionAndContinue()
        {
            yield return Wait.NextFrame;
            yield return Wait.Until(condition);
            GoToNextShutdownState();
            then?.Invoke();
        }
    }

    // ---- Reporting the step to the backend ----

    /// <summary>
    /// Reports the completed step to the backend, once in each run of the game. The tutorial also goes on if
    /// the backend refuses the report. If there is no reply, the player has to complete the step again.
    /// </summary>
    private void Report()
    {
        if (mTutorialData.isSeen)
        {
            GoToNextShutdownState();
            return;
        }
        mTutorialData.isSeen = true;
        mCanMoveToNextShutdownState = false;
        BackendClient.Send(
            server => server.Tutorials_OnTutorialSeen(new()
                { tutorialID = mTutorialData.Id, itemChoiceId = optionChoiceId }), response =>
            {
                mCanMoveToNextShutdownState = true;
                Apply(response);
                GoToNextShutdownState();
            }, () =>
            {
                mCanMoveToNextShutdownState = true;
                GoToNextShutdownState();
            }, onError: error =>
            {
                mCanMoveToNextShutdownState = true;
                mTutorialData.isSeen = false;
                Manager.tutorialHolder?.HideLoadingScreen();
                OnRequestFailed();
                PlayFabUtils.OnErrorCallback(error);
            }, priority: PlayFabUtils.Priority.High);
    }

    /// <summary>Called when a request for the step has failed, so that the player can finish the step again.</summary>
    protected virtual void OnRequestFailed() { }

    /// <summary>Adds what the backend has given for the step to the player's cards, items and money.</summary>
    private static void Apply(TutorialSeenResponse response)
    {
        var inventory = Game.instance.inventoryManager;
        inventory.AddInventoryItems(response.UserItemResponse);
        foreach (var item in response.UserItemResponse)
        {
            if (item.ItemId.StartsWith("DC", StringComparison.Ordinal))
                Manager.tutorialTextVariables.selectedDriver = inventory.GetDriverCard(item.ItemId);
            else if (item.ItemId.StartsWith("MC", StringComparison.Ordinal))
                Manager.tutorialTextVariables.selectedManager = inventory.GetStrategyCard(item.ItemId);
        }
        foreach (var reward in response.Rewards)
        {
            if (reward.RewardID is "D1XP" or "D2XP")
            {
                var driver = reward.RewardID == "D1XP"
                    ? Game.instance.player.team.driver1
                    : Game.instance.player.team.driver2;
                driver?.SetXP(driver.XP + reward.Amount);
            }
            else if (reward.RewardID is ['D', 'I', >= '0' and <= '8'])
                Game.instance.userDataManager.UpdateDevCurrencyWithRecycledItem(new()
                    { DevItem = reward.RewardID[2] - '0', Amount = reward.Amount });
        }
        Game.instance.userDataManager.ParseNewCosmeticItems([
            .. response.CosmeticsGranted.Select(cosmetic => cosmetic.Split(':'))
                .Where(parts => parts.Length == 2).Select(parts => new Career.CosmeticItem
                    { ItemType = parts[0], ItemID = parts[1] })
        ], false);
        if (response.MoneyData.PT != 0) Game.instance.financeManager.SetTokens(response.MoneyData.PT, true);
        if (response.MoneyData.MN != 0) Game.instance.financeManager.SetMoney(response.MoneyData.MN, true);
    }

    // ---- Pausing the step for a question ----

    private void PauseForQuestion()
    {
        isPaused = true;
        Game.instance.userDataManager.dilemmaManager.ShowTutorialDilemma(UnPause);
        Node.SetActive(false);
        Manager.tutorialHolder?.HideLoadingScreen();
        Game.instance.RunCoroutine(WaitForPlayerAnswer());
    }

    /// <summary>
    /// Waits until the player has closed the question and the social media post that
    /// follows it. If one of them doesn't open within some seconds, it is skipped.
    /// </summary>
    private IEnumerator<Wait> WaitForPlayerAnswer()
    {
        const float timeoutSeconds = 8;
        var dialogManager = UIManager.instance.dialogBoxManager;
        foreach (var type in new[] { typeof(DilemmaDialogBox), typeof(TweetDialogBox) })
        {
            var startTime = Clock.Time;
            yield return Wait.Until(() =>
                IsOpen(type) || Clock.Time - startTime > (type == typeof(TweetDialogBox) ? 1.5f : timeoutSeconds));
            yield return Wait.Until(() =>
                !IsOpen(type) && dialogManager.TryGetCachedDialog<TalkingToPlayfabDialogBox>()?.IsActive() != true);
        }
        UnPause();

        bool IsOpen(Type type) =>
            dialogManager.openDialogs.Any(dialog => dialog.GetType() == type && dialog.IsActive());
    }

    public void UnPause()
    {
        if (!isPaused) return;
        isPaused = false;
        GoToNextShutdownState();
    }
}
