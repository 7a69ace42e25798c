using Career;

/// <summary>There is no friends' network on this machine.</summary>
[NotYet("Friends")]
public sealed class FacebookFriendsManager;
