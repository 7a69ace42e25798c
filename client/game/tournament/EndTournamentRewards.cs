using Career;
using Notification = PopupNotificationQueue.NotificationType;

/// <summary>
/// The player's result in his last tournament, and its prizes, which are kept until he collects them.
/// </summary>
public sealed class EndTournamentRewards
{
    /// <summary>Seconds until the results are requested again, while the last races are still being counted.</summary>
    private const float Pause = 60;

    private bool mIsRunning;
    private DateTime mNextCheckTime = DateTime.MaxValue;

    public EndTournamentResults results { get; private set; } = new();

    public void Update()
    {
        if (Services.Current.Clock.UtcNow >= mNextCheckTime) CheckForTournamentResults();
    }

    /// <param name="onRewardAvailabilityKnown">Called with whether there is a prize to collect.</param>
    public void CheckForTournamentResults(Action<bool>? onRewardAvailabilityKnown = null)
    {
        if (mIsRunning) return;
        mIsRunning = true;
        mNextCheckTime = DateTime.MaxValue;
        var resumeNotifications = Game.instance.popupNotificationQueue.PauseAndGetResumeAction();
        BackendClient.Send(server => server.Tournament_GetResults(), reply =>
        {
            results = reply;
            if (reply.RewardsToCollect == EndSeasonRewardsStatus.Calculating)
                mNextCheckTime = Services.Current.Clock.UtcNow.AddSeconds(Pause);
            if (reply.RewardsToCollect != EndSeasonRewardsStatus.Available)
            {
                OnRewardCheckDone(false);
                return;
            }
            // Load the leaderboards first, because the prizes are shown
            // next to the player's row. Notify him even if loading fails.
            Game.instance.tournamentLeaderboards.GetLeaderboardsAsync(_ =>
            {
                var queue = Game.instance.popupNotificationQueue;
                if (!queue.IsNotificationInQueue(Notification.TournamentReward))
                    queue.AddNotificationToQueue(Notification.TournamentReward);
                OnRewardCheckDone(true);
            });
        }, () => OnRewardCheckDone(false));

        void OnRewardCheckDone(bool hasPrize)
        {
            mIsRunning = false;
            resumeNotifications();
            onRewardAvailabilityKnown?.Invoke(hasPrize);
        }
    }

    /// <param name="onDone">Gets the prizes; null if they couldn't be collected.</param>
    public void CollectTournamentEndAwards(Action<Payout?> onDone) => BackendClient.Send(
        server => server.Tournament_CollectRewards(new()
            { PlayerFriendsPosition = -1, PlayerFriendsScore = -1, PlayerFriendsLeaderboardVersion = -1 }), reply =>
        {
            results.RewardsToCollect = EndSeasonRewardsStatus.NotAvailable;
            var prizes = Payout.Apply(reply);
            for (var type = CurrencyType.Money; type < CurrencyType.Count; type++)
                if (prizes.Currencies[(int)type] is > 0 and var amount)
                    TallyhornManager.OnVirtualCurrencyEarningEvent(TallyhornManager.VCEarningEvent.TournamentRewards,
                        type, amount);
            onDone(prizes);
        }, () => onDone(null), blocksInput: true);
}
