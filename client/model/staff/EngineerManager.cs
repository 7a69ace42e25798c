using Career;

/// <summary>Manages the lead engineer, and the applicants for his post.</summary>
public sealed class EngineerManager
{
    private readonly FrontendBonuses mBonuses;
    private HeadquartersData mData = new();

    public EngineerManager(FrontendBonuses bonuses) => mBonuses = bonuses;

    private static EngineerBalanceData BalanceData => Game.instance.titleDataManager.careerBalancingTables.Engineers;

    public void Setup(HeadquartersData inData) => mData = inData;

    public Engineer? engineer => mData.Engineer;

    /// <summary>How many seconds the crew needs for a tyre change with this lead engineer.</summary>
    public float GetPitStopTime(Engineer? leadEngineer) => BalanceData.GetPitStopTime(leadEngineer, mBonuses);

    // ---- Applicants for his post ----

    public int applicantSlotCount => BalanceData.GetApplicantSlotCount(mBonuses);
    public int applicantCount => mData.Applicants.Count(applicant => applicant != null);
    public Engineer? GetApplicant(int slot) => mData.Applicants.ElementAtOrDefault(slot);

    /// <summary>
    /// The applicants' slots, the best applicant first. Of two equally good
    /// ones, the one without a drawback comes first; empty slots come last.
    /// </summary>
    public int[] GetApplicantSlotsBestFirst() =>
    [
        .. Enumerable.Range(0, applicantSlotCount).OrderByDescending(slot => GetApplicant(slot)?.ovr ?? 0)
            .ThenBy(slot =>
                GetApplicant(slot) is { } applicant && BalanceData.GetBonus(applicant.bonusID)?.isNegTrait == true)
    ];

    /// <summary>The time until there are new applicants; negative after that.</summary>
    public TimeSpan GetApplicantRefreshTimespan() =>
        TimeSpan.FromMilliseconds(mData.ApplicantRefreshTime - ServerTime.GetCurrentServerTimeUTCMS());
}
