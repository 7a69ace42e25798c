/*
 * Carries invitations to rooms in both directions. OnInvitationReceived parses and checks a
 * notification and puts it in mQueue; OnUpdate, which has to run regularly, shows the oldest one
 * on the home screen and holds back the next until InvitationClosed is called. InviteFriend lists
 * a sent invitation in mSentInvites until a minute has passed, the request fails or the friend
 * takes a slot in the room. OnStart and Destroy belong together, because the static event would
 * otherwise keep calling this object.
 */
using Career;

/// <summary>An invitation that has been sent; the room shows it for a minute.</summary>
public sealed record PWFInviteSentEntry(FriendData data, long sentDateUTCMS)
{
    public const int expirationTimeMS = 60000;

    /// <summary>
    /// The limit itself counts as expired: an entry sent at 5000 is still valid at 64999 and
    /// expires at 65000.
    /// </summary>
    public bool HasExpired(long now) => now >= sentDateUTCMS + expirationTimeMS;
}

/// <summary>Invites friends into the player's room, and shows him their invitations, one at a time.</summary>
public sealed class PlayWithFriends_InvitesManager(PlayWithFriends manager)
{
    private readonly List<PWFInviteData> mQueue = [];
    private readonly List<PWFInviteSentEntry> mSentInvites = [];
    /// <summary>
    /// Set by OnUpdate when it takes an invitation from the queue, and cleared only by
    /// InvitationClosed.
    /// </summary>
    private bool mInvitationBeingShowed;

    private static long NowMilliseconds => DayAndWeekCalculator.ToMilliseconds(Services.Current.Clock.UtcNow);

    public void OnStart() => AppPushNotifications.OnGroupInvitationReceived += OnInvitationReceived;
    public void Destroy() => AppPushNotifications.OnGroupInvitationReceived -= OnInvitationReceived;

    public List<PWFInviteData> GetQueue() => mQueue;
    public List<PWFInviteSentEntry> GetInvitesSent() => mSentInvites;

    public void OnUpdate()
    {
        // If any condition fails, even just a null dialogBoxManager, the invitation stays queued
        // and is tried again on the next call.
        if (!mInvitationBeingShowed && mQueue.Count > 0 && DeeplinkListener.ValidState() && UIManager.InstanceExists
            && UIManager.instance is
                { isChangingScreen: false, currentScreen: HomeScreen, dialogBoxManager: { } dialogManager })
        {
            mInvitationBeingShowed = true;
            var next = mQueue[0];
            mQueue.RemoveAt(0);
            if (dialogManager.GetDialog<FriendsInviteDialogBox>() is { } dialog)
            {
                dialog.Setup(next);
                dialog.Show();
            }
        }
        if (mSentInvites.Count > 0) mSentInvites.RemoveAll(entry => entry.HasExpired(NowMilliseconds));
    }

    public void InviteFriend(FriendData friend, Action<FunctionReply>? onResult, Action<BackendError>? onError)
    {
        // Listed before the reply arrives, so that the room can show it at once; the error handler
        // takes it back.
        mSentInvites.Add(new(friend, NowMilliseconds));
        BackendClient.Send(server => server.PushNotifications_SendGroupInvitationNotification(new()
        {
            groupUniqueCode = manager.dataManager.GetUniqueCode(),
            gameVersion = PlayFabUtils.GetClientFullVersion(),
            targetPlayfabID = friend.PlayfabID,
        }), onResult, onError: error =>
        {
            // The room must not show a friend as invited who hasn't got the invitation.
            TryRemoveInvitedFriend(friend.PlayfabID);
            onError?.Invoke(error);
        });
    }

    public void OnInvitationReceived(string json)
    {
        PWFInviteData invitation;
        try
        {
            invitation = Json.Read<PWFInviteData>(json);
        }
        catch (System.Text.Json.JsonException)
        {
            Debug.Log("[PlayWithFriends_InvitesManager] OnInvitationReceived -> Invalid Invitation Data");
            return;
        }
        invitation.SenderDisplayName = GameUtility.TeamName(invitation.SenderDisplayName);
        if (invitation.GameVersion != PlayFabUtils.GetClientFullVersion())
            Debug.Log(
                $"[PlayWithFriends_InvitesManager] OnInvitationReceived -> Invalid Game Version - {invitation.GameVersion}/{PlayFabUtils.GetClientFullVersion()}");
        else if (!PlayWithFriends_CodeResolver.IsUniqueCodeValid(invitation.GroupUniqueCode))
            Debug.Log("[PlayWithFriends_InvitesManager] OnInvitationReceived -> Invalid Group Unique Code");
        else
            mQueue.Add(invitation);
    }

    public void InvitationClosed() => mInvitationBeingShowed = false;
    /// <summary>
    /// Doesn't affect an invitation already on screen, because OnUpdate has taken it out of the
    /// queue.
    /// </summary>
    public void ClearQueue() => mQueue.Clear();

    /// <summary>
    /// Call when the player has entered a room, however he got there, or when it has turned out to be closed.
    /// </summary>
    public void RemoveInvitationsTo(string code) => mQueue.RemoveAll(invitation => invitation.GroupUniqueCode == code);

    /// <summary>
    /// The group manager calls this after each sync of the slots, once the members' names are
    /// known.
    /// </summary>
    public void TryRemoveInvitedFriends()
    {
        foreach (var slot in manager.lobbyManager.groupManager.GetSlots_Real())
            if (slot.isPlayer)
                TryRemoveInvitedFriend(slot.playfabID);
    }

    /// <summary>
    /// Removes every entry with this id, because inviting a friend twice adds two. An unknown id
    /// changes nothing.
    /// </summary>
    public void TryRemoveInvitedFriend(string id) => mSentInvites.RemoveAll(entry => entry.data.PlayfabID == id);
}
