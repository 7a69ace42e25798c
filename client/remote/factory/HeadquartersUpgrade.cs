using Career;

/// <summary>Asks the factory for something. Each answer brings it whole.</summary>
public static class HeadquartersUpgrade
{
    public const string Engineer_RenewEngineer = "Engineer_RenewEngineer_2024.1.0", Engineer_HireEngineer = "Engineer_HireEngineer_2024.1.0",
        Engineer_RejectEngineer = "Engineer_RejectEngineer_2024.1.0", Engineer_FillApplicantSlot = "Engineer_FillApplicantSlot_2024.1.0",
        HQ_UpgradeHQLevel = "HQ_UpgradeHQLevel_2024.1.0", HQ_RushHQ = "HQ_RushHQ_2024.1.0",
        HQ_UpgradeStaffLevel = "HQ_UpgradeStaffLevel_2024.1.0", HQ_CheckForHQUpdate = "HQ_CheckForHQUpdate_2024.1.0",
        Projects_StartProject = "Projects_StartProject_2024.1.0", Projects_RushProject = "Projects_RushProject_2024.1.0";

    private const int SecondsBetweenChecks = 3;

    public static void UpgradeHQ(Action? finished) => Ask(HQ_UpgradeHQLevel, new RequestBase(), finished);
    public static void RushHQ(Action? finished) => Ask(HQ_RushHQ, new RequestRushProject(), finished);
    public static void UpgradeStaff(int staff_multiplier, Action? finished) => Ask(HQ_UpgradeStaffLevel, new RequestUpgradeStaff { staffMultiplier = staff_multiplier }, finished);
    public static void BuildProject(int project_id, Action? finished) => Ask(Projects_StartProject, new RequestStartProject { ProjectID = project_id }, finished);
    public static void RushProject(Action? finished) => Ask(Projects_RushProject, new RequestRushProject(), finished);

    public static void HireEngineer(int slot, Action? finished) => Ask(Engineer_HireEngineer, new RequestHireEngineer { ApplicantSlot = slot }, finished);
    public static void RejectEngineer(int slot, Action? finished) => Ask(Engineer_RejectEngineer, new RequestRejectEngineer { ApplicantSlot = slot }, finished);
    public static void FillApplicantSlot(int slot, Action? finished) => Ask(Engineer_FillApplicantSlot,
        new RequestFillApplicantSlot { ApplicantSlot = slot, EngineerCreationData = Json.Write(new EngineerCreationData().RollData()) }, finished);

    /// <summary>Something should be finished: asks the backend, though not in every frame.</summary>
    public static void OnTimerExpired(Action? finished)
    {
        var now = Services.Current.Clock.UtcNow;
        if (now < Services.Current.NextHeadquartersCheck) return;
        Services.Current.NextHeadquartersCheck = now.AddSeconds(SecondsBetweenChecks);
        Ask(HQ_CheckForHQUpdate, new RequestCheckForHQUpdate { EngineerCreationData = NewApplicants() }, finished, blocks: false);
    }

    /// <summary>Settles with the server what ended a moment ago: applicants, an extension, research.</summary>
    public static void CheckRefreshTimers(Action? finished)
    {
        if (Game.instance.headquarters.data is not { } data) return;
        var latest = ServerTime.GetCurrentServerTimeUTCMS() - SettledAfter;
        if (data.ApplicantRefreshTime > 0 && data.ApplicantRefreshTime <= latest || data.IsUpgrading && data.UpgradeTime <= latest || data.ProjectInProgress?.EndTime <= latest)
            OnTimerExpired(finished);
    }

    private const long SettledAfter = 3000;

    /// <summary>Without a race engineer's contract nothing can be built.</summary>
    public static void RenewEngineer(Action? finished) => Ask(Engineer_RenewEngineer, new RequestBase(), finished);

    /// <summary>Applicants are invented here, as soon as the backend takes new ones.</summary>
    private static string NewApplicants()
    {
        var factory = Game.instance.headquarters;
        return factory.engineerManager.GetApplicantRefreshTimespan() > TimeSpan.Zero ? "" : Json.Write(Enumerable.Range(0, factory.engineerManager.applicantSlots).Select(_ => new EngineerCreationData().RollData()).ToArray());
    }

    private static void Ask(string function, RequestBase request, Action? finished, bool blocks = true) =>
        BackendCalls.Send<HeadquartersResponse>(function, request, result =>
        {
            var game = Game.instance;
            if (result.HQData != null) game.headquarters.Setup(result.HQData);
            if (result.MN is { } money) BackendCalls.Pay(CurrencyType.Money, money, TallyhornManager.VCPurchaseEvent.HQUpgrade);
            if (result.PT is { } tokens) BackendCalls.Pay(CurrencyType.Tokens, tokens, TallyhornManager.VCPurchaseEvent.HQUpgrade);
            if (result.ProjectBuiltData is { } built)
            {
                if (built.driver1_traits != null) game.player.team.driver1?.UpdateTemporaryTraits(built.driver1_traits);
                if (built.driver2_traits != null) game.player.team.driver2?.UpdateTemporaryTraits(built.driver2_traits);
            }
            finished?.Invoke();
        }, waits: blocks);
}

public sealed partial class Services
{
    internal DateTime NextHeadquartersCheck { get; set; }
}
