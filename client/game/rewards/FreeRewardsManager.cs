/*
 * Lets the player collect a free reward and keeps the time from which the next one can be had.
 * ProcessPlayerTitleData loads that time, the cooldown methods compare it with the clock, and each
 * reply to ClaimFreeReward replaces it. GetFreeRewardState combines the cooldown with the race
 * queue.
 */
using Career;

public enum FreeRewardState { Unavailable, Ready, Collected }

/// <summary>A free reward that the player can collect again and again, after a wait that the backend sets.</summary>
public sealed class FreeRewardsManager
{
    public PlayerFreeRewardsData? playerData { get; private set; }

    public void ProcessPlayerTitleData() => playerData =
        Game.instance.userDataManager.GetDataOrDefault(PlayerDataKeys.FREE_REWARD_DATA, new PlayerFreeRewardsData());

    /// <summary>
    /// No data or a negative time gives DateTime.MinValue, which is in the past: a stored -1
    /// therefore means no cooldown.
    /// </summary>
    public DateTime GetNextCollectTime() => playerData is { nextCollectTimeUTCMS: >= 0 and var next }
        ? ServerTime.GetCorrectedLocalTimeOffset(next)
        : DateTime.MinValue;

    public bool IsInCooldown() => Services.Current.Clock.UtcNow < GetNextCollectTime();
    public bool CanClaim() => !IsInCooldown() && !Game.instance.raceQueueManager.isInQueue;

    /// <summary>
    /// The order matters: a running cooldown shows as Collected even while the player queues for a
    /// race. After that test, only the queue can make CanClaim false.
    /// </summary>
    public FreeRewardState GetFreeRewardState() => playerData == null ? FreeRewardState.Unavailable
        : IsInCooldown() ? FreeRewardState.Collected
        : CanClaim() ? FreeRewardState.Ready
        : FreeRewardState.Unavailable;

    /// <summary>The free rewards for players in the current series.</summary>
    public static IReadOnlyList<GlobalPlayerReward> GetRewards() =>
        Game.instance.retentionRewards.rewardsData?.freeRewards
            .GetValueOrDefault($"{Game.instance.player.playerChampionshipData.currentSeriesID}")?.rewards ?? [];

    /// <param name="onDone">Gets the reward; null if it couldn't be collected.</param>
    public void ClaimFreeReward(Action<Payout?> onDone) => BackendClient.Send(
        server => server.Retention_ClaimFreeReward(), reply =>
        {
            // A refused claim pays nothing, but its collect time is still stored below, so the
            // cooldown follows the backend either way.
            var payout = reply.claimed
                ? Payout.Apply(reply.rewards, TallyhornManager.VCEarningEvent.FreeRewards)
                : null;
            (playerData ??= new()).nextCollectTimeUTCMS = reply.nextCollectTimeUTCMS;
            foreach (var driver in reply.WillRenew ?? [])
                if (Game.instance.inventoryManager.GetDriverCard(driver) is { } card)
                    card.state.IsWillingToRenewContract = true;
            if (reply.DriverCooldown != null)
                Game.instance.userDataManager.UpdateDriverCooldownList(reply.DriverCooldown);
            // Runs last, so that the callback already sees the new cooldown and driver states.
            onDone(payout);
        }, () => onDone(null), blocksInput: true);
}
