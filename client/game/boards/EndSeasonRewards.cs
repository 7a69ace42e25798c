using Career;
using Notification = PopupNotificationQueue.NotificationType;

/// <summary>The player's results on last week's leaderboards, and his prizes, which are kept until he collects them.</summary>
public sealed class EndSeasonRewards
{
    private bool mIsRunning;
    private int? _askedWeek;

    /// <summary>Whether the results have to be requested again, because another week has ended or the last one has now been counted.</summary>
    public bool isOutOfDate => !mIsRunning && _askedWeek != null && (_askedWeek != ThisWeek
        || results.RewardsToCollect == EndSeasonRewardsStatus.Calculating && ServerTime.GetCurrentServerTime() > Calendar.BoardCounted(ThisWeek - 1).AddSeconds(5));

    public static int ThisWeek => Calendar.BoardWeek(ServerTime.GetCurrentServerTime());

    public EndSeasonResults results { get; private set; } = new();

    private static RequestCollectEndSeasonLeaderboardRewards Request => new() { PlayerFriendsPosition = -1, PlayerFriendsScore = -1, PlayerFriendsLeaderboardVersion = -1 };

    public void CheckForSeasonResults(Action<bool>? onDone = null)
    {
        if (mIsRunning) return;
        mIsRunning = true;
        _askedWeek = ThisWeek;
        var onAnswered = Game.instance.popupNotificationQueue.Expect();
        BackendCalls.Send(server => server.Season_GetResults(Request), ended =>
        {
            results = ended;
            Follow(results.PlayerLeagueTier);
            var (queue, waits) = (Game.instance.popupNotificationQueue, results.RewardsToCollect == EndSeasonRewardsStatus.Available);
            if (waits && !queue.IsNotificationInQueue(Notification.SeasonRewards)) queue.AddNotificationToQueue(Notification.SeasonRewards);
            Finish(waits);
        }, () => Finish(false), onError: _ => Finish(false));

        void Finish(bool found)
        {
            mIsRunning = false;
            onAnswered();
            onDone?.Invoke(found);
        }
    }

    private static void Follow(string tier)
    {
        if (!Enum.TryParse<LeaderboardTier>(tier, out var league)) return;
        Game.instance.userDataManager.leaderboardLeague = league;
        Game.instance.leaderboards.FollowLeague();
    }

    /// <param name="onDone">Gets the prizes; null if they couldn't be collected.</param>
    public void CollectSeasonEndAwards(Action<Payout?, EndSeasonCosmeticRewards?> onDone, bool waits = true) => BackendCalls.Send(server => server.Season_CollectRewards(Request), reply =>
    {
        Follow(reply.PlayerLeagueTier);
        results.RewardsToCollect = EndSeasonRewardsStatus.NotAvailable;
        onDone(Payout.Apply(reply), reply);
    }, () => onDone(null, null), waits);
}
