using Career;

/// <summary>
/// Stores a copy of usage events with the career, several at a time every
/// few seconds. Needs a feature switch as well as the player's consent.
/// </summary>
public sealed class AnalyticsManager
{
    private const int maxLogs = 100;
    private const double intervalSec = 10;

    private readonly List<AnalyticsLog> mPendingLogs = [];
    private double mNextCheckTime = -1;
    private bool mHasInitialised, mIsActive;

    public void Initialize()
    {
        mNextCheckTime = Clock.RealTime + intervalSec;
        mIsActive = Game.IsActive() && Game.instance.titleDataManager.IsFeatureActive(FeatureToggle.AzureAnalytics);
        mHasInitialised = true;
        if (!mIsActive) mPendingLogs.Clear();
    }

    public void OnUpdate() => TrySendLogs(false);
    public void OnExit() => TrySendLogs(true);

    /// <summary>
    /// Adds an event to those to be sent. It waits if the state of the feature switch isn't known yet.
    /// </summary>
    public void TryAddLog(string category, string json)
    {
        if ((!mHasInitialised || mIsActive) && mPendingLogs.Count <= maxLogs)
            mPendingLogs.Add(new() { category = category, json = json });
    }

    private void TrySendLogs(bool force)
    {
        if (!mIsActive || !Game.IsActive() || mPendingLogs.Count == 0 || (!force && Clock.RealTime <= mNextCheckTime))
            return;
        mNextCheckTime = Clock.RealTime + intervalSec;
        if (UsageConsent.Source is { } source)
            BackendClient.Send(server => server.Analytics_Log(new() { source = source, logs = [.. mPendingLogs] }),
                onError: _ => { });
        mPendingLogs.Clear();
    }
}
