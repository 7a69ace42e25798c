/// <summary>
/// The career's balancing values that differ from those of the
/// simulation. All others are in <c>SimGameStatsConstants</c>.
/// </summary>
public static class GameStatsConstants
{
    /// <summary>
    /// This list and the next three are indexed by tier, and the minimum and maximum at one index
    /// belong together: index 0 spans -50 to 100 for performance, index 3 only 1 to 30.
    /// </summary>
    public static readonly IReadOnlyList<int> minPerformanceBonusForTier = [-50, -25, -20, 1];
    public static readonly IReadOnlyList<int> maxPerformanceBonusForTier = [100, 75, 50, 30];
    public static readonly IReadOnlyList<int> minReliabilityBonusForTier = [-15, -10, -5, 1];
    public static readonly IReadOnlyList<int> maxReliabilityBonusForTier = [20, 15, 10, 10];
    public static readonly IReadOnlyList<float> lerpingBaseWage = [0.03f, 0.1f, 0.2f, 0.4f, 1, 2];
    public const int minScoutingPoolSize = 15, minScoutingPoolDriversPerSeries = 5;
    public const int sponsorNegotiationPaymentEntries = 8;
    public const float sponsorContractDealLengthImpact = 0.2f, sponsorContractPerRaceImpact = 0.3f;
    public const float sponsorContractUpFrontImpact = 0.3f, sponsorContractTickboxImpact = 0.3f;
    public const int minRandomPlayerCrashesSeason = 1, maxRandomPlayerCrashesSeason = 3;

    /// <summary>
    /// Stays at 1 until SetPlayerCrashesSeason draws a value.
    /// </summary>
    public static int maxPlayerCrashesSeason { get; private set; } = 1;

    public static float GetPitStopAverageTimeLoss() => SimGameStatsConstants.GetPitStopAverageTimeLoss();

    /// <summary>Rates a title sponsor's initial payment from 1 to 4.</summary>
    public static int GetTitleSponsorUpFrontLevel(long amount) =>
        GetLevel((float)amount / SimGameStatsConstants.millionScalar, 5, 7, 9);

    /// <summary>
    /// Uses the same scale as the initial payment with limits ten times lower: 0.6 million reaches
    /// 0.5 but not 0.7, so it is level 2.
    /// </summary>
    public static int GetTitleSponsorPerRaceLevel(long amount) =>
        GetLevel((float)amount / SimGameStatsConstants.millionScalar, 0.5f, 0.7f, 0.9f);

    /// <summary>
    /// Up to 6 races give 1, 7 or 8 give 2, and 9 or more give 3. Unlike the payments, there is no
    /// level 4.
    /// </summary>
    public static int GetTitleSponsorDurationLevel(int races) => races <= 6 ? 1 : races <= 8 ? 2 : 3;

    public static void SetPlayerCrashesSeason() =>
        maxPlayerCrashesSeason = RandomUtility.GetRandom(minRandomPlayerCrashesSeason, maxRandomPlayerCrashesSeason);

    /// <summary>
    /// The first limit above the amount decides, so the limits must ascend. An amount equal to a
    /// limit gets the higher level: exactly 5 with limits 5, 7 and 9 is level 2.
    /// </summary>
    private static int GetLevel(float moneyInMillions, float minForLevel2, float minForLevel3, float minForLevel4) =>
        moneyInMillions < minForLevel2 ? 1
        : moneyInMillions < minForLevel3 ? 2
        : moneyInMillions < minForLevel4 ? 3
        : 4;
}
