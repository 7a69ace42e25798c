using Career;

/// <summary>The player's friends on this server: whoever has raced with him in a room.</summary>
public sealed class FacebookFriendsManager
{
    public const string FB_ReferralReward = "FB_ReferralReward_2024.1.0", Friends_GetFriendsData = "Friends_GetFriendsData_2024.1.0";

    public List<FriendData> Friends { get; private set; } = [];
    public bool isLoaded { get; private set; }

    public bool HasFriends() => Friends.Count > 0;
    public int GetFriendsCount() => Friends.Count;

    private static readonly TimeSpan StillHere = TimeSpan.FromMinutes(10);

    public static bool IsHere(FriendData friend) => ServerTime.GetCurrentServerTime() - friend.LastLogin <= StillHere;

    public void GetFriends(Action<List<FriendData>>? then = null, Action<BackendError>? otherwise = null) => PlayFabUtils.ExecuteCloudScript(Friends_GetFriendsData, reply =>
    {
        if (!PlayFabUtils.TryDeserializeCloudScriptResult<List<FriendData>>(reply, out var friends)) return;
        // Some have not named their teams yet.
        foreach (var friend in friends)
            if (string.IsNullOrWhiteSpace(friend.DisplayName)) friend.DisplayName = Localisation.Localise(Texts.DefaultTeamName);
        (Friends, isLoaded) = (friends, true);
        then?.Invoke(friends);
    }, otherwise ?? PlayFabUtils.OnErrorCallback);

    /// <summary>For each new player whom a friend brings along.</summary>
    public GlobalPlayerReward? GetReward() => Game.instance.retentionRewards.rewardsData?.facebookRewards
        .Find(entry => entry.type == RetentionRewardType.FacebookFriendReferral)?.rewards.FirstOrDefault();

    /// <summary>The backend decides whether this player is new.</summary>
    public static void NoteReferrer(string id) => PlayFabUtils.ExecuteCloudScript(FB_ReferralReward, new FacebookReferralRewardRequest { playerID = id }, null, PlayFabUtils.OnErrorCallback);
}
