/*
 * Declares the calls about friends, referrals and notifications with the data that they carry; a
 * group in the invitation calls is a room for a race, identified by its code, and not a permanent
 * group of IFriendGroupFunctions.
 */
namespace Career;

/// <summary>Server functions for friends and invitations.</summary>
public interface IFriendFunctions
{
    List<FriendData> Friends_GetFriendsData();
    void PushNotifications_SendGroupInvitationNotification(PushInvitationRequest request);
    List<PWFInviteData> PushNotifications_GetGroupInvitations();
    void FB_ReferralReward(FacebookReferralRewardRequest request);
    ReferralRewardsReply Friends_CollectReferralPay();

    /// <summary>
    /// The attribute's name starts with PushNotifications_ where the method's starts with Notify_,
    /// so a search for one spelling misses the other.
    /// </summary>
    [WireName("PushNotifications_SetNotifyFriendsOnline")]
    void Notify_SetNotifyFriendsOnline(RequestUpdateNotifyFriendsOnline request);

    void PushNotifications_SetPlayerFirebaseToken(SetFirebaseTokenRequest request);
    void PushNotifications_SendLoginNotificationToFriends();
}

public class PushInvitationRequest : RequestBase
{
    public string groupUniqueCode = "", gameVersion = "", targetPlayfabID = "";
}

public class FacebookReferralRewardRequest : RequestBase
{
    public string playerID = "";
}

/// <summary>The friends who have joined through the player's referral, and his reward for them.</summary>
public class ReferralRewardsReply
{
    public List<string> Friends = [];
    public List<GlobalPlayerResult> Rewards = [];
}

public class RequestUpdateNotifyFriendsOnline : RequestBase
{
    public bool Notify;
}

public class SetFirebaseTokenRequest : RequestBase
{
    public string token = "";
}
