using Career;
using Notification = PopupNotificationQueue.NotificationType;

public enum DailyLoginFreeRewardState { Normal, Active, Locked, Complete }

public enum DailyLoginAdRewardState { Normal, Active, Locked, Complete, Unavailable }

/// <summary>The present of each day. The backend keeps the player's place in the row of seven; a day that is missed moves nothing.</summary>
public sealed class DailyLoginManager
{
    private const float checkIntervalSec = 360;

    private DailyLoginCheckStatusResult? mData;
    private double mLastCheck = -1;

    public bool hasRewards => GetDailyRewardsData()?.data.ContainsKey(Series) == true;
    /// <summary>As long as the backend hasn't said otherwise there is something to be had.</summary>
    public bool isReadyToClaim => mData?.readyToClaim != false;
    public DailyLoginCheckStatusResult? GetDailyLoginCheckStatusResult() => mData;

    public void ValidateData() => mData ??= new() { readyToClaim = true };

    private static string Series => $"{Game.instance.player.playerChampionshipData.currentSeriesID}";

    public static DailyLoginRewardsData? GetDailyRewardsData() => Game.instance.titleDataManager.dailyLoginRewardsData;

    /// <summary>What a day of the player's series brings. Some have nothing.</summary>
    public static GlobalPlayerReward? GetReward(int day, DailyLoginPathType path = DailyLoginPathType.Free) =>
        GetDailyRewardsData()?.data.GetValueOrDefault(Series)?.Find(entry => entry.path == path && entry.dayIndex == day)?.reward;

    public bool CanCheckStatus(bool force) => force || mLastCheck < 0 || Clock.Time - mLastCheck >= checkIntervalSec;

    public void TryCheckStatus(bool force = false, Action? done = null)
    {
        if (!CanCheckStatus(force)) return;
        mLastCheck = Clock.Time;
        var answered = Game.instance.popupNotificationQueue.Expect() + done;
        BackendCalls.Send(server => server.DailyLogin_CheckStatus(), status =>
        {
            mData = status;
            // Who has the row before him sees it there.
            if (UIManager.InstanceExists && UIManager.instance.dialogBoxManager?.TryGetCachedDialog<DailyLoginDialogBox>()?.IsActive() == true) ShowRewards();
            else if (status.readyToClaim && !Game.instance.popupNotificationQueue.IsNotificationInQueue(Notification.DailyLogin))
                Game.instance.popupNotificationQueue.AddNotificationToQueue(Notification.DailyLogin);
            answered();
        }, answered);
    }

    /// <param name="done">Gets what it brought; nothing when it could not be had.</param>
    public void Claim(Action<Payout?> done)
    {
        BackendCalls.Send(server => server.DailyLogin_Claim(new() { dayIndex = mData?.currentDailyIndex ?? 0 }), reply =>
        {
            Game.instance.popupNotificationQueue.RemoveNotification(Notification.DailyLogin);
            if (!reply.claimed)
            {
                // Somebody else has had it, or the day has turned in between: which one is next doesn't say what has become of this one.
                TryCheckStatus(true, () => done(null));
                return;
            }
            var payout = reply.reward is { } reward ? Payout.Take(reward, TallyhornManager.VCEarningEvent.DailyLoginRewards_Free) : null;
            mData ??= new();
            (mData.readyToClaim, mData.claimedDay) = (false, true);
            (mData.currentDailyIndex, mData.lastCollectedTimeUTCMS) = (reply.currentDailyIndex, reply.lastCollectedTimeUTCMS);
            done(payout);
        }, () => done(null), waits: true);
    }

    /// <summary>The second present of a day, for a sponsor's card; there are none unless a published configuration brings some.</summary>
    public DailyLoginAdRewardState GetAdRewardState(int day)
    {
        if (!HasAdRewards || Game.instance.raceQueueManager.isInQueue && day == (mData?.currentAdsDailyIndex ?? day)) return DailyLoginAdRewardState.Unavailable;
        return mData is not { } status ? DailyLoginAdRewardState.Normal
            : day < status.currentAdsDailyIndex ? DailyLoginAdRewardState.Complete
            : day == status.currentAdsDailyIndex && day <= status.currentDailyIndex ? DailyLoginAdRewardState.Active : DailyLoginAdRewardState.Locked;
    }

    public static bool HasAdRewards => Game.instance.titleDataManager.IsFeatureActive(FeatureToggle.AdsDailyLogin);

    /// <param name="done">Gets what it brought; nothing for who closed the card early.</param>
    public void WatchAndClaim(Action<Payout?> done) => App.instance.adverts.WatchAdvert(AdvertisementManager.AdPlacementType.RewardVideo, watched =>
    {
        if (!watched)
        {
            done(null);
            return;
        }
        BackendCalls.Send(server => server.DailyLogin_Claim(new() { dayIndex = mData?.currentAdsDailyIndex ?? 0, path = DailyLoginPathType.Ad }), reply =>
        {
            mData!.currentAdsDailyIndex = reply.currentDailyAdsIndex;
            done(reply is { claimed: true, reward: { } reward } ? Payout.Take(reward, TallyhornManager.VCEarningEvent.DailyLoginRewards_Ad) : null);
        }, () => done(null), waits: true);
    });

    public DailyLoginFreeRewardState GetFreeRewardState(int day) => mData is not { } status ? DailyLoginFreeRewardState.Normal
        : day < status.currentDailyIndex || day == status.currentDailyIndex && status.claimedDay ? DailyLoginFreeRewardState.Complete
        : day == status.currentDailyIndex && status.readyToClaim ? DailyLoginFreeRewardState.Active : DailyLoginFreeRewardState.Locked;

    /// <summary>Also when its present has been collected.</summary>
    public bool IsToday(int day) => mData is { } status && day == status.currentDailyIndex && (status.readyToClaim || status.claimedDay);

    public static bool ShowRewards()
    {
        if (UIManager.instance.dialogBoxManager.GetDialog<DailyLoginDialogBox>() is not { } presents) return false;
        presents.Show();
        return true;
    }

    /// <summary>The game may stay open overnight.</summary>
    public void Update()
    {
        if (mLastCheck < 0 || Game.instance.dailyRewardManager.GetTimeLeft() > TimeSpan.Zero) return;
        Game.instance.dailyRewardManager.RestartTime();
        TryCheckStatus(true);
    }
}
