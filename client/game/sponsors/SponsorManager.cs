/*
 * Looks up sponsor objectives and contract lengths in a balance table, which is empty-handed until
 * OnAssetBundlesLoaded has run.
 */
using Career;

/// <summary>The sponsors, their objectives, and how long their contracts last.</summary>
public sealed class SponsorManager
{
    private SponsorsDataAsset? mBalanceData;

    public void OnAssetBundlesLoaded() => mBalanceData =
        BalanceDataManager.LoadBalanceData<SponsorsDataAsset>("SponsorsData", AssetBundleNames.CARD_BALANCE_DATA);

    public SponsorObjective? GetSponsorByID(int id) => mBalanceData?.Objectives.Find(objective => objective.ID == id);

    /// <summary>
    /// Timings are in seconds: 3600 gives one hour. Both indexes must exist in the table.
    /// </summary>
    public TimeSpan GetSponsorLength(int tier, int seriesIndex) =>
        mBalanceData == null
            ? TimeSpan.Zero
            : TimeSpan.FromSeconds(mBalanceData.Timings[tier].seriesTimes[seriesIndex]);

    /// <summary>
    /// At the exact end time, the objective hasn't expired yet.
    /// </summary>
    public static bool HasObjectiveExpired(SponsorPlayerData data) =>
        data.state == SponsorState.InProgress
        && Services.Current.Clock.UtcNow > ServerTime.GetCorrectedLocalTimeOffset(data.endTime);
}
