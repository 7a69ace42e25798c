using Career;

namespace Backend;

/// <summary>
/// The server functions for friends: players who have raced each other from the
/// same room. They can see each other and invite each other to the next race.
/// </summary>
public sealed class FriendFunctions(ServerFunctionCall call) : IFriendFunctions
{
    private const int MaxReceivedInvitations = 20;

    /// <summary>An invitation to a room. It is open as long as its sender is in that room.</summary>
    public sealed class Invitation
    {
        public string Code = "", Sender = "";

        /// <summary>The version of the sender's server. Games of another version can't enter the room.</summary>
        public string GameVersion = "";
        public long Sent;
    }

    public List<FriendData> Friends_GetFriendsData()
    {
        // Prepare all queries before the first result is needed, because a player may have 200 friends.
        var queries = MatchBackend.GetFriends(call.Player).ConvertAll(friend => (
            Find: PlayerRecord.FindDeferred(call.Session, friend.Id, call.Now, PlayerDataKeys.CHAMPIONSHIP_DATA,
                PlayerDataKeys.COSMETICS_SELECTION),
            GetLastSessionUse: call.Session.QueryDeferred(
                "SELECT used FROM sessions WHERE player = $1 ORDER BY used DESC LIMIT 1", row => row.GetTime(0),
                friend.Id)));
        var friends = new List<FriendData>();
        foreach (var (find, getLastSessionUse) in queries)
            if (find() is { } friend)
                friends.Add(new()
                {
                    PlayfabID = friend.Id,
                    DisplayName = friend.NameForOthers,
                    AvatarUrl = friend.AvatarUrl,
                    VIPStatus = (int)friend.Membership,
                    Series = friend.CareerProgress.Series,
                    LastLogin = GetLastSeenTime(friend, getLastSessionUse().FirstOrDefault()),
                    FacebookID = friend.Id,
                    Cosmetics = friend.Cosmetics,
                });
        return friends;
    }

    private static DateTime GetLastSeenTime(PlayerRecord player, DateTime lastSessionUseTime)
    {
        var lastLogin = player.LastLogin ?? player.CreationTime;
        return lastSessionUseTime > lastLogin ? lastSessionUseTime : lastLogin;
    }

    /// <summary>Invites a friend into the room that the player is in.</summary>
    public void PushNotifications_SendGroupInvitationNotification(PushInvitationRequest request)
    {
        if (request.groupUniqueCode.Length == 0 || MatchBackend.GetRoomCode(call.Player) != request.groupUniqueCode)
            throw new RefusedException("You aren't in a room with that code.");
        if (!MatchBackend.GetFriends(call.Player).Exists(entry => entry.Id == request.targetPlayfabID))
            throw new RefusedException("Only friends can be invited.");
        call.Session.LockPlayerRecord(request.targetPlayfabID);
        if (PlayerRecord.Find(call.Session, request.targetPlayfabID, call.Now) is not { } friend) return;
        var invitations = friend.Get(PrivateDataKeys.RoomInvitations);
        invitations.RemoveAll(entry => entry.Sender == call.Player.Id);
        invitations.Add(new()
        {
            Code = request.groupUniqueCode, Sender = call.Player.Id, GameVersion = call.Server.GameVersion,
            Sent = call.NowMs,
        });
        if (invitations.Count > MaxReceivedInvitations) invitations.RemoveAt(0);
        friend.Save();
    }

    /// <summary>The player's open invitations. Those whose sender has left the room are deleted.</summary>
    public List<PWFInviteData> PushNotifications_GetGroupInvitations()
    {
        if (!call.Player.Has(PrivateDataKeys.RoomInvitations)) return [];
        var invitations = call.Player.Get(PrivateDataKeys.RoomInvitations);
        var open = new List<PWFInviteData>();
        foreach (var invitation in invitations.ToArray())
            if (PlayerRecord.Find(call.Session, invitation.Sender, call.Now) is { } sender
                && MatchBackend.GetRoomCode(sender) == invitation.Code)
                open.Add(new()
                {
                    GroupUniqueCode = invitation.Code,
                    GameVersion = invitation.GameVersion,
                    SenderPlayfabID = sender.Id,
                    SenderDisplayName = sender.NameForOthers,
                    AvatarURL = sender.AvatarUrl,
                    VIPStatus = (int)sender.Membership,
                    Cosmetics = sender.Cosmetics,
                    Sent = invitation.Sent,
                });
            else
                invitations.Remove(invitation);
        return open;
    }

    /// <summary>
    /// Stores which friend's link brought the player to the game.
    /// Only the first friend counts, and only while the team is new.
    /// </summary>
    public void FB_ReferralReward(FacebookReferralRewardRequest request)
    {
        if (call.CareerProgress.Series >= EventSchedule.FirstSeriesWithEvents
            || call.Player.Has(PrivateDataKeys.Referrer)
            || request.playerID == call.Player.Id
            || PlayerRecord.Find(call.Session, request.playerID, call.Now) == null)
            return;
        call.Player.Set(PrivateDataKeys.Referrer, request.playerID);
    }

    /// <summary>Pays the player for the friends whom he has brought to the game, and tells him who they are.</summary>
    public ReferralRewardsReply Friends_CollectReferralPay()
    {
        var referredNames = call.Player.Get(PlayerDataKeys.REFERRED_FRIENDS);
        var pay = new ReferralRewardsReply { Friends = [.. referredNames] };
        referredNames.Clear();
        var reward = call.Server.TitleData.GetData<RetentionRewardData>("RetentionRewards").facebookRewards
            .Find(entry => entry.type == RetentionRewardType.FacebookFriendReferral);
        if (reward != null) pay.Rewards = [.. pay.Friends.SelectMany(_ => call.GivePrize(reward.rewards))];
        return pay;
    }

    public void Notify_SetNotifyFriendsOnline(RequestUpdateNotifyFriendsOnline request) =>
        call.Player.Set(PlayerDataKeys.NOTIFY_FRIENDS_ONLINE, request.Notify);

    // ---- calls that do nothing here ----

    /// <summary>
    /// Does nothing, because desktops have no push service. Games ask for
    /// invitations instead, and the friends list shows who is online.
    /// </summary>
    public void PushNotifications_SetPlayerFirebaseToken(SetFirebaseTokenRequest request) { }

    public void PushNotifications_SendLoginNotificationToFriends() { }
}
