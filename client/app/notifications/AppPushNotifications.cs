using Career;

/// <summary>
/// Notifies the player of friends' invitations, and when a friend comes online. There is no push
/// service for desktops, so the game asks the backend regularly while the player could accept an
/// invitation. Invitations that came while the game was closed are shown after its next start.
/// </summary>
public sealed class AppPushNotifications
{
    private const float AsksEvery = 5, LooksEvery = 60;

    /// <summary>The invitations about which the player has been notified, so that each is shown only once.</summary>
    private readonly HashSet<(string Sender, long Sent)> _told = [];
    private float _time = AsksEvery, _sinceLook = LooksEvery;
    private bool _isAsking;

    /// <summary>The friends who were online when the game last asked; null before the first time.</summary>
    private HashSet<string>? _onlineFriends;

    /// <summary>Raised for each new invitation, which is passed as JSON.</summary>
    public static event Action<string>? OnGroupInvitationReceived
    {
        add => Services.Current.GroupInvitation += value;
        remove => Services.Current.GroupInvitation -= value;
    }

    /// <summary>Call when the game has started or restarted: replies to earlier requests won't arrive any more.</summary>
    public void Initialize() => (_time, _sinceLook, _onlineFriends, _isAsking) = (AsksEvery, LooksEvery, null, false);

    /// <summary>
    /// Asks a player who invites others for permission to notify him. Asks
    /// each time, because without it he wouldn't learn of their invitations.
    /// </summary>
    public void AskForPermission() => App.instance.notifications.AskForPermission(again: true);

    public void Update()
    {
        LookForFriends();
        if (_isAsking || (_time += Clock.RealDelta) < AsksEvery || !IsWanted()) return;
        (_time, _isAsking) = (0, true);
        BackendCalls.Send(server => server.PushNotifications_GetGroupInvitations(), open =>
        {
            _isAsking = false;
            open.ForEach(Receive);
        }, () => _isAsking = false, onError: _ => _isAsking = false, skip_queue: true);
    }

    private void LookForFriends()
    {
        if ((_sinceLook += Clock.RealDelta) < LooksEvery || !IsWanted() || !AppNotifications.IsEnabled() || !Game.instance.userDataManager.notifyFriendsOnline) return;
        _sinceLook = 0;
        Game.instance.facebookFriendsManager.GetFriends(friends =>
        {
            foreach (var friend in Arrived(friends)) App.instance.notifications.TellNow(Localisation.Format(Texts.FriendHasCome, friend.DisplayName));
        }, _ => { });
    }

    /// <summary>The friends who have come online since the last call; none at the first call.</summary>
    public List<FriendData> Arrived(List<FriendData> friends)
    {
        var (before, here) = (_onlineFriends, friends.FindAll(FacebookFriendsManager.IsHere));
        _onlineFriends = [.. here.Select(friend => friend.PlayfabID)];
        return before == null ? [] : here.FindAll(friend => !before.Contains(friend.PlayfabID));
    }

    private static bool IsWanted() => Game.IsActive() && Game.instance.player?.playerChampionshipData?.currentSeriesID >= HomeEntries.FriendsTier
        && UIManager.InstanceExists && UIManager.instance.currentScreen is HomeScreen or CreateLobbyScreen or LobbyScreen;

    private void Receive(PWFInviteData invitation)
    {
        if (!_told.Add((invitation.SenderPlayfabID, invitation.Sent))) return;
        Services.Current.GroupInvitation?.Invoke(Json.Write(invitation));
        if (World.Current.IsInFront) return;
        App.instance.notifications.TellNow(Localisation.Format(Texts.LobbyInvite, GameUtility.TeamName(invitation.SenderDisplayName)));
    }
}

public sealed partial class Services
{
    internal Action<string>? GroupInvitation { get; set; }
}
