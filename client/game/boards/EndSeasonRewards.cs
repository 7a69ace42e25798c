/*
 * Asks the backend for last week's leaderboard results and keeps the latest reply in memory until
 * the next check replaces it. A check stores the reply, updates the player's league and queues a
 * notification if prizes are available. Collecting is a separate request that pays out the prizes
 * and marks them as gone in the stored results.
 */
using Career;
using Notification = PopupNotificationQueue.NotificationType;

/// <summary>
/// The player's results on last week's leaderboards, and his prizes, which are kept until he collects them.
/// </summary>
public sealed class EndSeasonRewards
{
    private bool mIsRunning;
    /// <summary>
    /// Null until the first check, so isOutOfDate stays false before it. Requested in week 41, the
    /// results are out of date once CurrentWeek is 42.
    /// </summary>
    private int? mRequestedWeek;

    /// <summary>
    /// Whether to request the results again, because a new week has begun or last week's prizes have been calculated.
    /// </summary>
    public bool isOutOfDate => !mIsRunning && mRequestedWeek != null && (mRequestedWeek != CurrentWeek
        || (results.RewardsToCollect == EndSeasonRewardsStatus.Calculating
            && ServerTime.GetCurrentServerTime()
            > DayAndWeekCalculator.GetLeaderboardPrizeTime(CurrentWeek - 1).AddSeconds(5)));

    public static int CurrentWeek => DayAndWeekCalculator.GetLeaderboardWeekIndex(ServerTime.GetCurrentServerTime());

    public EndSeasonResults results { get; private set; } = new();

    private static RequestCollectEndSeasonLeaderboardRewards Request => new()
        { PlayerFriendsPosition = -1, PlayerFriendsScore = -1, PlayerFriendsLeaderboardVersion = -1 };

    public void CheckForSeasonResults(Action<bool>? onRewardAvailabilityKnown = null)
    {
        // While a check is running, a second call returns without invoking its callback.
        if (mIsRunning) return;
        mIsRunning = true;
        mRequestedWeek = CurrentWeek;
        // Every outcome must reach OnRewardCheckDone, or the notification queue would stay paused.
        var resumeNotifications = Game.instance.popupNotificationQueue.PauseAndGetResumeAction();
        BackendClient.Send(server => server.Season_GetResults(Request), reply =>
        {
            results = reply;
            SetPlayerLeague(results.PlayerLeagueTier);
            var queue = Game.instance.popupNotificationQueue;
            var areRewardsAvailable = results.RewardsToCollect == EndSeasonRewardsStatus.Available;
            if (areRewardsAvailable && !queue.IsNotificationInQueue(Notification.SeasonRewards))
                queue.AddNotificationToQueue(Notification.SeasonRewards);
            OnRewardCheckDone(areRewardsAvailable);
        }, () => OnRewardCheckDone(false), onError: _ => OnRewardCheckDone(false));

        void OnRewardCheckDone(bool hasRewards)
        {
            // Cleared before the callback, so that the callback can start another check.
            mIsRunning = false;
            resumeNotifications();
            onRewardAvailabilityKnown?.Invoke(hasRewards);
        }
    }

    private static void SetPlayerLeague(string tier)
    {
        // A tier that can't be parsed leaves the league as it was.
        if (!Enum.TryParse<LeaderboardTier>(tier, out var league)) return;
        // Set this first, because ReloadIfLeagueChanged compares it with the league last
        // requested.
        Game.instance.userDataManager.leaderboardLeague = league;
        Game.instance.leaderboards.ReloadIfLeagueChanged();
    }

    /// <param name="onDone">Gets the prizes; null if they couldn't be collected.</param>
    public void CollectSeasonEndAwards(Action<Payout?, EndSeasonCosmeticRewards?> onDone,
        bool blocksInput = true) => BackendClient.Send(server => server.Season_CollectRewards(Request), reply =>
    {
        SetPlayerLeague(reply.PlayerLeagueTier);
        // Only the status changes; the other results stay readable.
        results.RewardsToCollect = EndSeasonRewardsStatus.NotAvailable;
        onDone(Payout.Apply(reply), reply);
    }, () => onDone(null, null), blocksInput);
}
