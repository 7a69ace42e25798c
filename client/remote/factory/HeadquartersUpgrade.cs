using Career;

/// <summary>Sends requests about the factory. Each answer contains the whole state of the factory.</summary>
public static class HeadquartersUpgrade
{
    private const int SecondsBetweenChecks = 3;

    public static void InitializeHQ() => Ask(server => server.HQ_InitializeHQ(new() { EngineerCreationData = Json.Write(new EngineerCreationData().RollData()) }), null, blocks: false);
    public static void UpgradeHQ(Action? finished) => Ask(server => server.HQ_UpgradeHQLevel(), finished);
    public static void RushHQ(Action? finished = null) => Ask(server => server.HQ_RushHQ(new()), finished);
    public static void UpgradeStaff(int staff_multiplier, Action? finished) => Ask(server => server.HQ_UpgradeStaffLevel(new() { staffMultiplier = staff_multiplier }), finished);
    public static void BuildProject(int project_id, Action? finished) => Ask(server => server.Projects_StartProject(new() { ProjectID = project_id }), finished);
    public static void RushProject(Action? finished = null) => Ask(server => server.Projects_RushProject(new()), finished);

    public static void HireEngineer(int slot, string applicant, Action? finished) => Ask(server => server.Engineer_HireEngineer(new() { ApplicantSlot = slot, Applicant = applicant }), finished);
    public static void RejectEngineer(int slot, string applicant, Action? finished = null) => Ask(server => server.Engineer_RejectEngineer(new() { ApplicantSlot = slot, Applicant = applicant }), finished);
    public static void FillApplicantSlot(int slot, Action? finished = null) => Ask(server => server.Engineer_FillApplicantSlot(new() { ApplicantSlot = slot, EngineerCreationData = Json.Write(new EngineerCreationData().RollData()) }), finished);

    /// <summary>
    /// Call when something should be finished: asks the backend, at most every three seconds, and refreshes the page. Does
    /// nothing while a dialog for a payment is open or an answer is awaited, so that the player gets what he was shown.
    /// </summary>
    public static void OnTimerExpired()
    {
        var now = Services.Current.Clock.UtcNow;
        // The clock may have been set back since.
        if ((now - Services.Current.LastHeadquartersCheck).Duration() < TimeSpan.FromSeconds(SecondsBetweenChecks) || !Services.Current.IsOnline || UIManager.instance.dialogBoxManager.openDialogs.Any(dialog => dialog is FinanceDialogBox or TalkingToPlayfabDialogBox)) return;
        Services.Current.LastHeadquartersCheck = now;
        Check();
    }

    private static void Check() => Ask(server => server.HQ_CheckForHQUpdate(new() { EngineerCreationData = NewApplicants() }), UIManager.instance.RefreshCurrentPage, blocks: false);

    /// <summary>Asks the backend when applicants, an extension or a project have been due for three seconds. Not during a race.</summary>
    public static void CheckRefreshTimers()
    {
        if (!Game.IsActiveAndComplete() || !UIManager.InstanceExists || Game.instance.stateManager.currentState?.IsSimulation() == true || Game.instance.headquarters.data is not { } data) return;
        var latest = ServerTime.GetCurrentServerTimeUTCMS() - SettledAfter;
        if (data.ApplicantRefreshTime > 0 && data.ApplicantRefreshTime <= latest || data.IsUpgrading && data.UpgradeTime <= latest || data.ProjectInProgress?.EndTime <= latest)
            OnTimerExpired();
    }

    private const long SettledAfter = 3000;

    /// <summary>Without a race engineer's contract nothing can be built.</summary>
    public static void RenewEngineer(Action? finished = null) => Ask(server => server.Engineer_RenewEngineer(), finished);

    /// <summary>New applicants, which the game makes up; empty while the old ones still have time.</summary>
    private static string NewApplicants()
    {
        var factory = Game.instance.headquarters;
        return factory.engineerManager.GetApplicantRefreshTimespan() > TimeSpan.Zero ? "" : Json.Write(Enumerable.Range(0, factory.engineerManager.applicantSlots).Select(_ => new EngineerCreationData().RollData()).ToArray());
    }

    private static void Ask(Func<IServerFunctions, HeadquartersResponse> function, Action? finished, bool blocks = true) => BackendCalls.Send(function, result =>
    {
        var game = Game.instance;
        if (result.HQData != null) game.headquarters.Setup(result.HQData);
        if (result.MN is { } money) BackendCalls.Pay(CurrencyType.Money, money, TallyhornManager.VCPurchaseEvent.HQUpgrade);
        if (result.PT is { } tokens) BackendCalls.Pay(CurrencyType.Tokens, tokens, TallyhornManager.VCPurchaseEvent.HQUpgrade);
        if (result.ProjectBuiltData is { } built)
        {
            if (built.driver1_traits != null) game.player.team.driver1?.UpdateTemporaryTraits(built.driver1_traits);
            if (built.driver2_traits != null) game.player.team.driver2?.UpdateTemporaryTraits(built.driver2_traits);
            game.player.team.RefreshTraits();
        }
        finished?.Invoke();
    }, waits: blocks);
}

public sealed partial class Services
{
    internal DateTime LastHeadquartersCheck { get; set; }
}
