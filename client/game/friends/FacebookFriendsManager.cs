using Career;

/// <summary>
/// The player's friends on this server. These are the players against whom
/// he has most recently raced in a private lobby.
/// </summary>
public sealed class FacebookFriendsManager
{
    public List<FriendData> Friends { get; private set; } = [];
    public bool isLoaded { get; private set; }

    public bool HasFriends() => Friends.Count > 0;
    public int GetFriendsCount() => Friends.Count;

    private static readonly TimeSpan TimeUntilFriendIsOffline = TimeSpan.FromMinutes(10);

    public static bool IsOnline(FriendData friend) =>
        ServerTime.GetCurrentServerTime() - friend.LastLogin <= TimeUntilFriendIsOffline;

    public void GetFriends(Action<List<FriendData>>? then = null, Action<BackendError>? onError = null) =>
        BackendClient.Send(server => server.Friends_GetFriendsData(), friends =>
        {
            foreach (var friend in friends) friend.DisplayName = GameUtility.TeamName(friend.DisplayName);
            Friends = friends;
            isLoaded = true;
            then?.Invoke(friends);
        }, onError: onError);

    /// <summary>The reward for inviting a new player; null if there is none.</summary>
    public GlobalPlayerReward? GetReward() => Game.instance.retentionRewards.rewardsData?.facebookRewards
        .Find(entry => entry.type == RetentionRewardType.FacebookFriendReferral)?.rewards.FirstOrDefault();

    /// <summary>
    /// Notifies the player if he has earned rewards for inviting other players and hasn't collected them yet.
    /// </summary>
    public static void CheckForReferralRewards()
    {
        if (Game.instance.userDataManager.GetDataOrDefault(PlayerDataKeys.REFERRED_FRIENDS, [])
            .Count > 0)
            Queue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.ReferralReward);
    }

    private static PopupNotificationQueue Queue => Game.instance.popupNotificationQueue;

    public static void CollectReferralRewards() => BackendClient.Send(server => server.Friends_CollectReferralPay(),
        pay =>
        {
            if (pay.Rewards.Count == 0 || !UIManager.InstanceExists
                || UIManager.instance.dialogBoxManager.GetDialog<PurchaseCompleteDialogBox>() is not { } dialog)
                return;
            dialog.Show(Payout.Apply(pay.Rewards, null),
                Localisation.Format(Texts.ForBringingFriend, string.Join(", ", pay.Friends)));
        }, blocksInput: true);

    /// <summary>
    /// Tells the backend which player invited this one. The backend decides whether this player counts as new.
    /// </summary>
    public static void ReportReferrer(string id) =>
        BackendClient.Send(server => server.FB_ReferralReward(new() { playerID = id }));
}
