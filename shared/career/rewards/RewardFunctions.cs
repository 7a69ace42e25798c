namespace Career;

/// <summary>Rewards for coming back.</summary>
public interface IRewardFunctions
{
    RetentionFreeClaimResponse Retention_ClaimFreeReward();
    FacebookLinkClaimResult Retention_ClaimFacebookLinkReward();
    DailyLoginCheckStatusResult DailyLogin_CheckStatus();
    DailyLoginDataClaimResult DailyLogin_Claim(DailyLoginDataClaimRequest request);
    DailyLoginCheckStatusResult Debug_DailyLogin_NextDay();
    MembershipReward VIP_CollectReward();
}

public class DailyLoginDataClaimRequest : RequestBase { public int dayIndex; public DailyLoginPathType path; }

public class MembershipReward { public bool Success; public PlayerRewardResult Rewards = new(); public int Day = -1; }
