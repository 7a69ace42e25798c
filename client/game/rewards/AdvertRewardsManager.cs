using Career;

public enum AdvertRewardState { Unavailable, Ready, Locked, Collected }

/// <summary>
/// The rewards for watching adverts, one after the other. They begin again some time after the first one was collected.
/// </summary>
public sealed class AdvertRewardsManager
{
    private static string Series => $"{Game.instance.player.playerChampionshipData.currentSeriesID}";
    private static bool IsInRaceQueue => Game.instance.raceQueueManager.isInQueue;

    public PlayerAdvertRewardsData? playerData { get; private set; }

    public void ProcessPlayerTitleData() => playerData =
        Game.instance.userDataManager.GetDataOrDefault(PlayerDataKeys.AD_REWARD_DATA, new PlayerAdvertRewardsData());

    private DateTime NextRewardResetTime => playerData is { nextResetTimeUTCMS: > 0 and var next }
        ? ServerTime.GetCorrectedLocalTimeOffset(next)
        : DateTime.MinValue;

    public bool IsResetComplete() => NextRewardResetTime != DateTime.MinValue
        && Services.Current.Clock.UtcNow >= NextRewardResetTime;

    public bool IsResetting() => Services.Current.Clock.UtcNow < NextRewardResetTime;
    public DateTime GetNextRewardResetTime() => NextRewardResetTime;
    public int GetNextAdIndex() => playerData == null || IsResetComplete() ? 0 : playerData.adIndex;

    public static RetentionRewardDataEntry? TryGetAdvertRewardDataEntry(int index) =>
        Game.instance.retentionRewards.rewardsData?.advertRewards.GetValueOrDefault(Series)
            ?.Find(entry => entry.index == index);

    public RetentionRewardDataEntry? TryGetNextAdvertRewardDataEntry() => TryGetAdvertRewardDataEntry(GetNextAdIndex());

    public AdvertRewardState GetAdRewardState(int index)
    {
        var next = GetNextAdIndex();
        return playerData == null ? AdvertRewardState.Unavailable
            : index < next ? AdvertRewardState.Collected
            : IsInRaceQueue ? AdvertRewardState.Unavailable
            : index == next ? AdvertRewardState.Ready
            : AdvertRewardState.Locked;
    }

    /// <summary>
    /// Whether there is still a reward for watching an advert.
    /// If the remote configuration has no such rewards, no page offers adverts.
    /// </summary>
    public bool IsAnyAdRewardAvailable() => TryGetNextAdvertRewardDataEntry() != null;

    public bool CanWatchAdvert() => IsAnyAdRewardAvailable() && !IsInRaceQueue;

    /// <summary>Shows the next advert and collects its reward.</summary>
    /// <param name="onDone">
    /// Gets the reward; null if there is none, for example because the player closed the advert early.
    /// </param>
    public void WatchAdvertAndClaimReward(Action<Payout?> onDone) => App.instance.adverts.WatchAdvert(
        AdvertisementManager.AdPlacementType.RewardVideo, wasWatched =>
        {
            if (wasWatched)
                ClaimAdvertReward(GetNextAdIndex(), onDone);
            else
                onDone(null);
        });

    private void ClaimAdvertReward(int index, Action<Payout?> onDone) => BackendClient.Send(
        server => server.Retention_OnRewardAdvertWatched(new() { adIndex = index }), reply =>
        {
            (playerData ??= new()).adIndex = reply.adIndex;
            playerData.nextResetTimeUTCMS = reply.nextResetTimeUTCMS;
            onDone(reply.claimed ? Payout.Apply(reply.rewards, TallyhornManager.VCEarningEvent.AdRewards) : null);
        }, () => onDone(null), blocksInput: true);
}
