using Career;
using Notification = PopupNotificationQueue.NotificationType;

/// <summary>How the player's last tournament ended, and its prizes. They wait until he comes back.</summary>
public sealed class EndTournamentRewards
{
    /// <summary>The last races are still being counted: the game looks again after so many seconds.</summary>
    private const float Pause = 60;

    private bool mIsRunning;
    private DateTime mLooksAgain = DateTime.MaxValue;

    public EndTournamentResults results { get; private set; } = new();

    public void Update()
    {
        if (Services.Current.Clock.UtcNow >= mLooksAgain) CheckForTournamentResults();
    }

    /// <param name="onDone">Hears whether there is something to collect.</param>
    public void CheckForTournamentResults(Action<bool>? onDone = null)
    {
        if (mIsRunning) return;
        (mIsRunning, mLooksAgain) = (true, DateTime.MaxValue);
        var onAnswered = Game.instance.popupNotificationQueue.Expect();
        BackendCalls.Send(server => server.Tournament_GetResults(), ended =>
        {
            results = ended;
            if (ended.RewardsToCollect == EndSeasonRewardsStatus.Calculating) mLooksAgain = Services.Current.Clock.UtcNow.AddSeconds(Pause);
            if (ended.RewardsToCollect != EndSeasonRewardsStatus.Available)
            {
                Finish(false);
                return;
            }
            // Prizes are announced beside the player's row; without a board they are announced all the same.
            Game.instance.tournamentLeaderboards.GetLeaderboardsAsync(_ =>
            {
                var queue = Game.instance.popupNotificationQueue;
                if (!queue.IsNotificationInQueue(Notification.TournamentReward)) queue.AddNotificationToQueue(Notification.TournamentReward);
                Finish(true);
            });
        }, () => Finish(false));

        void Finish(bool found)
        {
            mIsRunning = false;
            onAnswered();
            onDone?.Invoke(found);
        }
    }

    /// <param name="onDone">Gets the prizes; null if they couldn't be collected.</param>
    public void CollectTournamentEndAwards(Action<Payout?> onDone) => BackendCalls.Send(
        server => server.Tournament_CollectRewards(new() { PlayerFriendsPosition = -1, PlayerFriendsScore = -1, PlayerFriendsLeaderboardVersion = -1 }), reply =>
        {
            results.RewardsToCollect = EndSeasonRewardsStatus.NotAvailable;
            var prizes = Payout.Apply(reply);
            for (var type = CurrencyType.Money; type < CurrencyType.Count; type++)
                if (prizes.Currencies[(int)type] is > 0 and var amount) TallyhornManager.OnVirtualCurrencyEarningEvent(TallyhornManager.VCEarningEvent.TournamentRewards, type, amount);
            onDone(prizes);
        }, () => onDone(null), blocksInput: true);
}
