using Career;

/// <summary>
/// Asks the player questions (dilemmas) between races. The backend decides when to ask,
/// chooses the question, and calculates the effect of the answer. That effect is applied here.
/// </summary>
public sealed class DilemmaManager
{
    /// <summary>The number of races until the next question, and whether one is still unanswered.</summary>
    public sealed class HasDilemmaData
    {
        public int Races;
        public bool HasDilemma;
    }

    private HasDilemmaData mData = new() { Races = 1 };

    public void OnTitleDataLoaded()
    {
        if (Game.instance.player.loginData.data is not { } loginData) return;
        mData = new() { Races = loginData.Races, HasDilemma = loginData.HasDilemma };
        if (mData.HasDilemma)
            Game.instance.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType
                .Dilemma);
    }

    public bool ShouldShowDilemma() => mData.Races < 1;

    /// <summary>Whether the question that was open at the start of the game is still unanswered.</summary>
    public bool HasUnansweredDilemma => mData.HasDilemma;

    public void SetDilemmaRaces(int races) => mData.Races = races;

    /// <param name="onComplete">Called when the question has been answered.</param>
    public void ShowDilemma(Action? onComplete = null) =>
        FetchAndShowQuestion(server => server.Dilemmas_GetDilemma(), onComplete);

    /// <param name="onNoQuestion">
    /// Called if there is no question. It may have been answered before the game was closed, or couldn't be loaded.
    /// </param>
    public void ShowTutorialDilemma(Action onNoQuestion) =>
        FetchAndShowQuestion(server => server.Dilemmas_GetTutorialDilemma()!, null, onNoQuestion);

    /// <summary>
    /// Gets a question from the backend and shows it. If there is none, or the call fails,
    /// the player can go on, and the next question can only come after another race.
    /// </summary>
    private void FetchAndShowQuestion(Func<IServerFunctions, DilemmaToRun> function, Action? onComplete,
        Action? onNoQuestion = null)
    {
        BackendClient.Send(function, question =>
        {
            if (question.Dilemma.options.Count > 0)
                UIManager.instance.dialogBoxManager.GetDialog<DilemmaDialogBox>()?.Show(question, onComplete, false);
            else
                SkipQuestion();
        }, SkipQuestion, blocksInput: true);

        void SkipQuestion()
        {
            mData.Races = 1;
            onNoQuestion?.Invoke();
        }
    }

    /// <returns>Whether the question could be shown.</returns>
    public bool ShowInterview(DilemmaToRun interview, Action onDone)
    {
        if (UIManager.instance.dialogBoxManager.GetDialog<DilemmaInterviewDialogBox>() is not { } dialog) return false;
        dialog.Show(interview, onDone, true);
        return true;
    }

    public void SelectDilemmaOutcome(int option, DriverInventoryItem? driver, Action? onApplied, bool isInterview,
        Action? onFailed = null)
    {
        var request = new RequestDilemmaOutcome { outcome = option, driverID = driver?.itemInstanceId };
        BackendClient.Send(
            server => isInterview ? server.Dilemmas_InterviewOutcome(request) : server.Dilemmas_SelectOutcome(request),
            result =>
            {
                Apply(result);
                onApplied?.Invoke();
            }, onFailed, blocksInput: true);
    }

    private void Apply(SelectOutcomeData result)
    {
        mData.Races = result.Races ?? mData.Races;
        mData.HasDilemma = result.HasDilemma ?? mData.HasDilemma;
        if (result.HQ != null) Game.instance.headquarters.Setup(result.HQ);
        if (result.DC != null) Game.instance.userDataManager.SetDevCurrency(result.DC);
        if (result.MN is { } money)
            BackendClient.Pay(CurrencyType.Money, money, TallyhornManager.VCPurchaseEvent.DilemmaOutcome);
        if (result.PT is { } tokens)
            BackendClient.Pay(CurrencyType.Tokens, tokens, TallyhornManager.VCPurchaseEvent.DilemmaOutcome);
        if (result is { Traits: null, DriverXP: null }) return;

        DriverInventoryItem?[] drivers = [Game.instance.player.team.driver1, Game.instance.player.team.driver2];
        foreach (var (id, traits) in result.Traits ?? [])
            Array.Find(drivers, driver => driver?.itemInstanceId == id)?.UpdateTemporaryTraits(traits);
        if (result.Traits != null) Game.instance.player.team.RefreshTraits();
        foreach (var (id, xp) in result.DriverXP ?? []) Array.Find(drivers, driver => driver?.itemId == id)?.SetXP(xp);
    }
}
