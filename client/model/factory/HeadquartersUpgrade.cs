using Career;

/// <summary>Sends requests about the factory. Each reply contains the whole state of the factory.</summary>
public static class HeadquartersUpgrade
{
    private const int SecondsBetweenChecks = 3;

    public static void InitializeHQ() => CallBackend(
        server => server.HQ_InitializeHQ(new()
            { EngineerCreationData = Json.Write(new EngineerCreationData().RollData()) }), null, blocksInput: false);

    public static void UpgradeHQ(Action? onFinished) => CallBackend(server => server.HQ_UpgradeHQLevel(), onFinished);
    public static void RushHQ(Action? onFinished = null) => CallBackend(server => server.HQ_RushHQ(new()), onFinished);

    public static void UpgradeStaff(int levelsToAdd, Action? onFinished) =>
        CallBackend(server => server.HQ_UpgradeStaffLevel(new() { staffMultiplier = levelsToAdd }), onFinished);

    public static void BuildProject(int project_id, Action? onFinished) =>
        CallBackend(server => server.Projects_StartProject(new() { ProjectID = project_id }), onFinished);

    public static void RushProject(Action? onFinished = null) =>
        CallBackend(server => server.Projects_RushProject(new()), onFinished);

    public static void HireEngineer(int slot, string applicant, Action? onFinished) =>
        CallBackend(server => server.Engineer_HireEngineer(new() { ApplicantSlot = slot, Applicant = applicant }),
            onFinished);

    public static void RejectEngineer(int slot, string applicant, Action? onFinished = null) =>
        CallBackend(server => server.Engineer_RejectEngineer(new() { ApplicantSlot = slot, Applicant = applicant }),
            onFinished);

    public static void FillApplicantSlot(int slot, Action? onFinished = null) =>
        CallBackend(server => server.Engineer_FillApplicantSlot(new()
        {
            ApplicantSlot = slot,
            EngineerCreationData = Json.Write(new EngineerCreationData().RollData())
        }), onFinished);

    /// <summary>
    /// Call when a countdown in the factory has ended. Asks the backend for the factory's new state, at most every
    /// three seconds, and refreshes the page. Does nothing while the player is confirming a payment or waiting for
    /// a reply, because the price or the item in the open dialog could otherwise change.
    /// </summary>
    public static void OnTimerExpired()
    {
        var now = Services.Current.Clock.UtcNow;
        // Use the absolute value of the time since the last check, because it is negative if the clock was set back.
        if ((now - Services.Current.LastFactoryStateRequestTime).Duration() < TimeSpan.FromSeconds(SecondsBetweenChecks)
            || !Services.Current.IsOnline
            || UIManager.instance.dialogBoxManager.openDialogs.Any(dialog =>
                dialog is FinanceDialogBox or TalkingToPlayfabDialogBox))
            return;
        Services.Current.LastFactoryStateRequestTime = now;
        RequestFactoryState();
    }

    private static void RequestFactoryState() =>
        CallBackend(
            server => server.HQ_CheckForHQUpdate(new() { EngineerCreationData = CreateEngineerApplicantsJson() }),
            UIManager.instance.RefreshCurrentPage, blocksInput: false);

    /// <summary>
    /// Asks the backend for the factory's new state if one of its countdowns ended at least three seconds ago. There
    /// are countdowns to new applicants, and to the end of an extension or a project. Does nothing during a race.
    /// </summary>
    public static void CheckRefreshTimers()
    {
        if (!Game.IsActiveAndComplete() || !UIManager.InstanceExists
            || Game.instance.stateManager.currentState?.IsSimulation() == true
            || Game.instance.headquarters.data is not { } data)
            return;
        var delayedServerTime = ServerTime.GetCurrentServerTimeUTCMS() - RefreshDelayMilliseconds;
        if ((data.ApplicantRefreshTime > 0 && data.ApplicantRefreshTime <= delayedServerTime)
            || (data.IsUpgrading && data.UpgradeTime <= delayedServerTime)
            || data.ProjectInProgress?.EndTime <= delayedServerTime)
            OnTimerExpired();
    }

    private const long RefreshDelayMilliseconds = 3000;

    /// <summary>Renews the race engineer's contract, without which nothing can be built.</summary>
    public static void RenewEngineer(Action? onFinished = null) =>
        CallBackend(server => server.Engineer_RenewEngineer(), onFinished);

    /// <summary>
    /// Creates new applicants for the job of race engineer, as JSON. Returns an
    /// empty text if the countdown to new applicants is still running.
    /// </summary>
    private static string CreateEngineerApplicantsJson()
    {
        var factory = Game.instance.headquarters;
        return factory.engineerManager.GetApplicantRefreshTimespan() > TimeSpan.Zero
            ? ""
            : Json.Write(Enumerable.Range(0, factory.engineerManager.applicantSlotCount)
                .Select(_ => new EngineerCreationData().RollData()).ToArray());
    }

    private static void CallBackend(Func<IServerFunctions, HeadquartersResponse> function, Action? onFinished,
        bool blocksInput = true) => BackendClient.Send(function, result =>
    {
        var game = Game.instance;
        if (result.HQData != null) game.headquarters.Setup(result.HQData);
        if (result.MN is { } money)
            BackendClient.Pay(CurrencyType.Money, money, TallyhornManager.VCPurchaseEvent.HQUpgrade);
        if (result.PT is { } tokens)
            BackendClient.Pay(CurrencyType.Tokens, tokens, TallyhornManager.VCPurchaseEvent.HQUpgrade);
        if (result.ProjectBuiltData is { } builtProject)
        {
            if (builtProject.driver1_traits != null)
                game.player.team.driver1?.UpdateTemporaryTraits(builtProject.driver1_traits);
            if (builtProject.driver2_traits != null)
                game.player.team.driver2?.UpdateTemporaryTraits(builtProject.driver2_traits);
            game.player.team.RefreshTraits();
        }
        onFinished?.Invoke();
    }, blocksInput: blocksInput);
}

public sealed partial class Services
{
    internal DateTime LastFactoryStateRequestTime { get; set; }
}
