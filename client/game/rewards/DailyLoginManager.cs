using Career;
using Notification = PopupNotificationQueue.NotificationType;

public enum DailyLoginFreeRewardState { Normal, Active, Locked, Complete }

public enum DailyLoginAdRewardState { Normal, Active, Locked, Complete, Unavailable }

/// <summary>
/// The rewards for opening the game every day. The backend stores which of the seven rewards the
/// player gets next. If he doesn't play for a day, he gets that reward later.
/// </summary>
public sealed class DailyLoginManager
{
    private const float checkIntervalSec = 360;

    /// <summary>
    /// What the backend last said; null until it has answered. <c>currentDailyIndex</c> is the
    /// day of today's reward, counted from 0, and stays the same when the player collects it.
    /// </summary>
    private DailyLoginCheckStatusResult? mData;
    private double mLastCheck = -1;

    public bool hasRewards => GetDailyRewardsData()?.data.ContainsKey(Series) == true;
    /// <summary>Whether a reward can be collected; true until the backend says otherwise.</summary>
    public bool isReadyToClaim => mData?.readyToClaim != false;
    public DailyLoginCheckStatusResult? GetDailyLoginCheckStatusResult() => mData;

    /// <summary>
    /// Until the backend has answered, assumes that the first day's reward can be collected. If
    /// that is wrong, the backend refuses it, and <see cref="Claim"/> asks for the status again.
    /// </summary>
    public void ValidateData() => mData ??= new() { readyToClaim = true };

    private static string Series => $"{Game.instance.player.playerChampionshipData.currentSeriesID}";

    public static DailyLoginRewardsData? GetDailyRewardsData() => Game.instance.titleDataManager.dailyLoginRewardsData;

    /// <summary>
    /// The reward for logging in on a day of the calendar, counted from 0. It depends on
    /// the racing series that the player has reached. Null if that day has no reward.
    /// </summary>
    public static GlobalPlayerReward? GetReward(int day, DailyLoginPathType path = DailyLoginPathType.Free) =>
        GetDailyRewardsData()?.data.GetValueOrDefault(Series)
            ?.Find(entry => entry.path == path && entry.dayIndex == day)?.reward;

    public bool CanCheckStatus(bool force) => force || mLastCheck < 0 || Clock.Time - mLastCheck >= checkIntervalSec;

    public void TryCheckStatus(bool force = false, Action? onDone = null)
    {
        if (!CanCheckStatus(force)) return;
        mLastCheck = Clock.Time;
        var onReply = Game.instance.popupNotificationQueue.PauseAndGetResumeAction() + onDone;
        BackendClient.Send(server => server.DailyLogin_CheckStatus(), status =>
        {
            mData = status;
            // If the page with the rewards is open, it shows the change; otherwise the player is notified.
            if (UIManager.InstanceExists
                && UIManager.instance.dialogBoxManager?.TryGetCachedDialog<DailyLoginDialogBox>()?.IsActive() == true)
                TryShowRewards();
            else if (status.readyToClaim
                && !Game.instance.popupNotificationQueue.IsNotificationInQueue(Notification.DailyLogin))
                Game.instance.popupNotificationQueue.AddNotificationToQueue(Notification.DailyLogin);
            onReply();
        }, onReply);
    }

    /// <param name="onDone">Gets the reward; null if it couldn't be collected.</param>
    public void Claim(Action<Payout?> onDone)
    {
        BackendClient.Send(server => server.DailyLogin_Claim(new() { dayIndex = mData?.currentDailyIndex ?? 0 }),
            reply =>
            {
                Game.instance.popupNotificationQueue.RemoveNotification(Notification.DailyLogin);
                if (!reply.claimed)
                {
                    // The reward was collected elsewhere, or a new day has begun
                    // meanwhile. The reply doesn't say which, so ask for the status again.
                    TryCheckStatus(true, () => onDone(null));
                    return;
                }
                var payout = reply.reward is { } reward
                    ? Payout.Apply(reward, TallyhornManager.VCEarningEvent.DailyLoginRewards_Free)
                    : null;
                mData ??= new();
                mData.readyToClaim = false;
                mData.claimedDay = true;
                mData.currentDailyIndex = reply.currentDailyIndex;
                mData.lastCollectedTimeUTCMS = reply.lastCollectedTimeUTCMS;
                onDone(payout);
            }, () => onDone(null), blocksInput: true);
    }

    /// <summary>
    /// The state of a day's second reward, for watching an advert.
    /// Only some remote configurations contain such rewards.
    /// </summary>
    public DailyLoginAdRewardState GetAdRewardState(int day)
    {
        if (!HasAdRewards || (Game.instance.raceQueueManager.isInQueue && day == (mData?.currentAdsDailyIndex ?? day)))
            return DailyLoginAdRewardState.Unavailable;
        return mData is not { } status ? DailyLoginAdRewardState.Normal
            : day < status.currentAdsDailyIndex ? DailyLoginAdRewardState.Complete
            : day == status.currentAdsDailyIndex && day <= status.currentDailyIndex ? DailyLoginAdRewardState.Active
            : DailyLoginAdRewardState.Locked;
    }

    public static bool HasAdRewards => Game.instance.titleDataManager.IsFeatureActive(FeatureToggle.AdsDailyLogin);

    /// <param name="onDone">
    /// Gets the reward; null if there is none, for example because the player closed the advert early.
    /// </param>
    public void WatchAdvertAndClaimReward(Action<Payout?> onDone) => App.instance.adverts.WatchAdvert(
        AdvertisementManager.AdPlacementType.RewardVideo, wasWatched =>
        {
            if (!wasWatched)
            {
                onDone(null);
                return;
            }
            BackendClient.Send(
                server => server.DailyLogin_Claim(new()
                    { dayIndex = mData?.currentAdsDailyIndex ?? 0, path = DailyLoginPathType.Ad }), reply =>
                {
                    mData!.currentAdsDailyIndex = reply.currentDailyAdsIndex;
                    onDone(reply is { claimed: true, reward: { } reward }
                        ? Payout.Apply(reward, TallyhornManager.VCEarningEvent.DailyLoginRewards_Ad)
                        : null);
                }, () => onDone(null), blocksInput: true);
        });

    public DailyLoginFreeRewardState GetFreeRewardState(int day)
    {
        if (mData is not { } status) return DailyLoginFreeRewardState.Normal;
        if (day < status.currentDailyIndex) return DailyLoginFreeRewardState.Complete;
        if (day > status.currentDailyIndex) return DailyLoginFreeRewardState.Locked;
        if (status.claimedDay) return DailyLoginFreeRewardState.Complete;
        return status.readyToClaim ? DailyLoginFreeRewardState.Active : DailyLoginFreeRewardState.Locked;
    }

    /// <summary>Whether this is today's reward, even if it has been collected.</summary>
    public bool IsTodaysReward(int day) => mData is { } status && day == status.currentDailyIndex
        && (status.readyToClaim || status.claimedDay);

    public static bool TryShowRewards()
    {
        if (UIManager.instance.dialogBoxManager.GetDialog<DailyLoginDialogBox>() is not { } dialog) return false;
        dialog.Show();
        return true;
    }

    /// <summary>Checks for new rewards after the daily reset, because the game may stay open overnight.</summary>
    public void Update()
    {
        // Despite its name, dailyRewardManager only knows the time of the next daily reset.
        if (mLastCheck < 0 || Game.instance.dailyRewardManager.GetTimeLeft() > TimeSpan.Zero) return;
        Game.instance.dailyRewardManager.RestartTime();
        TryCheckStatus(true);
    }
}
