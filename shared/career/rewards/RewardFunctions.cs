namespace Career;

/// <summary>Server functions for daily login rewards, free rewards and membership rewards.</summary>
public interface IRewardFunctions
{
    RetentionFreeClaimResponse Retention_ClaimFreeReward();
    FacebookLinkClaimResult Retention_ClaimFacebookLinkReward();
    DailyLoginCheckStatusResult DailyLogin_CheckStatus();
    DailyLoginDataClaimResult DailyLogin_Claim(DailyLoginDataClaimRequest request);
    DailyLoginCheckStatusResult Debug_DailyLogin_NextDay();
    MembershipReward VIP_CollectReward();
}

public class DailyLoginDataClaimRequest : RequestBase
{
    public int dayIndex;
    public DailyLoginPathType path;
}

public class MembershipReward
{
    public bool Success;
    public PlayerRewardResult Rewards = new();
    public int Day = -1;
}

public class RetentionFreeClaimResponse
{
    public bool claimed;
    public long nextCollectTimeUTCMS = -1;
    public List<GlobalPlayerResult> rewards = [];

    /// <summary>
    /// The item IDs of the team's drivers who are willing to renew their contracts; null if
    /// no reward was collected. If the player can't afford his next race, the backend gives
    /// him money together with the reward, and drivers who had refused are willing again.
    /// </summary>
    public List<string>? WillRenew;
    public List<DriverCooldownData>? DriverCooldown;
}

public class FacebookLinkClaimResult
{
    public bool claimed;
    public List<GlobalPlayerResult> rewards = [];
}

public class DailyLoginCheckStatusResult
{
    public bool readyToClaim, claimedDay;
    public int currentDailyIndex, currentAdsDailyIndex;
    public long lastCollectedTimeUTCMS = -1;
}

public class DailyLoginDataClaimResult
{
    public bool claimed;
    public int claimDayIndex, currentDailyIndex, currentDailyAdsIndex;
    public DailyLoginPathType claimPath;
    public GlobalPlayerResult? reward;
    public long lastCollectedTimeUTCMS = -1;
}
