using Career;

/// <summary>
/// Notifies the player of friends' invitations, and when a friend comes online. There is no push
/// service for desktops, so the game asks the backend regularly while the player could accept an
/// invitation. Invitations that came while the game was closed are shown after its next start.
/// </summary>
public sealed class AppPushNotifications
{
    private const float InvitationPollSeconds = 5, FriendPollSeconds = 60;

    /// <summary>The invitations about which the player has been notified, so that each is shown only once.</summary>
    private readonly HashSet<(string Sender, long Sent)> _notifiedInvitations = [];
    private float _secondsSinceInvitationPoll = InvitationPollSeconds, _secondsSinceFriendPoll = FriendPollSeconds;
    private bool _isFetchingLobbyInvitations;

    /// <summary>The friends who were online when the game last asked; null before the first time.</summary>
    private HashSet<string>? _onlineFriends;

    /// <summary>Raised for each new invitation, which is passed as JSON.</summary>
    public static event Action<string>? OnGroupInvitationReceived
    {
        add => Services.Current.GroupInvitationReceived += value;
        remove => Services.Current.GroupInvitationReceived -= value;
    }

    /// <summary>
    /// Forgets open requests and which friends were online. Call when the game has
    /// started or restarted, because replies to earlier requests won't arrive any more.
    /// </summary>
    public void Initialize()
    {
        _secondsSinceInvitationPoll = InvitationPollSeconds;
        _secondsSinceFriendPoll = FriendPollSeconds;
        _onlineFriends = null;
        _isFetchingLobbyInvitations = false;
    }

    /// <summary>
    /// Call when the player invites friends. Asks him for permission to show notifications, even if he has
    /// refused recently, because without them he wouldn't learn of his friends' invitations.
    /// </summary>
    public void AskForPermission() => App.instance.notifications.AskForPermission(again: true);

    public void Update()
    {
        CheckForOnlineFriends();
        if (_isFetchingLobbyInvitations || (_secondsSinceInvitationPoll += Clock.RealDelta) < InvitationPollSeconds
            || !CanReceiveInvitations())
            return;
        _secondsSinceInvitationPoll = 0;
        _isFetchingLobbyInvitations = true;
        // BackendClient would repeat the request twice a second while the backend can't be reached.
        var request = ServerRequestBuilder.FromCall(server => server.PushNotifications_GetGroupInvitations());
        PlayFabUtils.SendRequest(request.ToRequest(), reply =>
        {
            _isFetchingLobbyInvitations = false;
            if (PlayFabUtils.TryDeserializeCloudScriptResult<List<PWFInviteData>>(reply, out var open))
                open.ForEach(NotifyOfInvitation);
        }, _ => _isFetchingLobbyInvitations = false);
    }

    private void CheckForOnlineFriends()
    {
        if ((_secondsSinceFriendPoll += Clock.RealDelta) < FriendPollSeconds
            || !CanReceiveInvitations() || !AppNotifications.IsEnabled()
            || !Game.instance.userDataManager.notifyFriendsOnline)
            return;
        _secondsSinceFriendPoll = 0;
        Game.instance.facebookFriendsManager.GetFriends(friends =>
        {
            foreach (var friend in GetNewlyOnlineFriends(friends))
                App.instance.notifications.ShowNotificationNow(Localisation.Format(Texts.FriendHasCome,
                    friend.DisplayName));
        }, _ => { });
    }

    /// <summary>The friends who have come online since the last call; none at the first call.</summary>
    public List<FriendData> GetNewlyOnlineFriends(List<FriendData> friends)
    {
        var previouslyOnlineFriendIds = _onlineFriends;
        var onlineFriends = friends.FindAll(FacebookFriendsManager.IsOnline);
        _onlineFriends = [.. onlineFriends.Select(friend => friend.PlayfabID)];
        return previouslyOnlineFriendIds == null
            ? []
            : onlineFriends.FindAll(friend => !previouslyOnlineFriendIds.Contains(friend.PlayfabID));
    }

    private static bool CanReceiveInvitations() => Game.IsActive()
        && Game.instance.player?.playerChampionshipData?.currentSeriesID >= RaceAvailability.RacesWithFriendsUnlockTier
        && UIManager.InstanceExists
        && UIManager.instance.currentScreen is HomeScreen or CreateLobbyScreen or LobbyScreen;

    private void NotifyOfInvitation(PWFInviteData invitation)
    {
        if (!_notifiedInvitations.Add((invitation.SenderPlayfabID, invitation.Sent))) return;
        Services.Current.GroupInvitationReceived?.Invoke(Json.Write(invitation));
        if (World.Current.HasWindowFocus) return;
        App.instance.notifications.ShowNotificationNow(Localisation.Format(Texts.LobbyInvite,
            GameUtility.TeamName(invitation.SenderDisplayName)));
    }
}

public sealed partial class Services
{
    internal Action<string>? GroupInvitationReceived { get; set; }
}
