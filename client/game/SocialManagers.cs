using Career;

[NotYet("Daily rewards")]
public sealed class DailyRewardManager;

/// <summary>There is no friends' network on this machine.</summary>
[NotYet("Friends")]
public sealed class FacebookFriendsManager;
