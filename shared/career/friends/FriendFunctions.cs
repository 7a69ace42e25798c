namespace Career;

/// <summary>Friends and their invitations.</summary>
public interface IFriendFunctions
{
    List<FriendData> Friends_GetFriendsData();
    void PushNotifications_SendGroupInvitationNotification(PushInvitationRequest request);
    List<PWFInviteData> PushNotifications_GetGroupInvitations();
    void FB_ReferralReward(FacebookReferralRewardRequest request);
    ReferralPay Friends_CollectReferralPay();
    [WireName("PushNotifications_SetNotifyFriendsOnline")] void Notify_SetNotifyFriendsOnline(RequestUpdateNotifyFriendsOnline request);
    void PushNotifications_SetPlayerFirebaseToken(SetFirebaseTokenRequest request);
    void PushNotifications_SendLoginNotificationToFriends();
}

public class PushInvitationRequest : RequestBase { public string groupUniqueCode = "", gameVersion = "", targetPlayfabID = ""; }
public class FacebookReferralRewardRequest : RequestBase { public string playerID = ""; }

/// <summary>Whom the player has brought along, and what he got for them.</summary>
public class ReferralPay
{
    /// <summary>The key under which the names are kept until the player has been told.</summary>
    public const string Key = "FriendsBrought";

    public List<string> Friends = [];
    public List<GlobalPlayerResult> Rewards = [];
}

public class RequestUpdateNotifyFriendsOnline : RequestBase { public bool Notify; }
public class SetFirebaseTokenRequest : RequestBase { public string token = ""; }
