/*
 * Draws friends as rows of equal height, for two lists that differ in their buttons. UIFriend lays
 * out and fills the common part, and its subclasses add buttons in LayoutButton and set their
 * state in Setup after calling the base. FriendsListAdapter binds friends to rows: CreateRows must
 * choose the kind of row before SetItems has any effect. A row can be given another friend later,
 * so Setup has to reset whatever depends on the friend.
 */
using Career;

/// <summary>One friend: his badge, his tier, and when he was last online.</summary>
public abstract class UIFriend : UIElement
{
    /// <summary>
    /// Used both by the row's own layout and by the scrolling list, which places rows by it. The
    /// two must agree, or rows would overlap or leave gaps.
    /// </summary>
    public const float RowHeight = 66;

    public UITeamLogo logo;
    public Label displayName, lastLogin;
    public Icon onlineIcon, recentlyOnlineIcon;
    /// <summary>
    /// Starts as an empty friend and not as null, so that OnFrame in a subclass can read the ID
    /// before the first Setup.
    /// </summary>
    protected FriendData mFriendData { get; private set; } = new();

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = RowHeight;
        ui.Put<UIElementBackground>("Back", out var back).Fill(-12, 3, -12, 3).GetNode(out var background);
        back.Kind = Surface.SunkenArea;
        InvitationBackground = background;
        ui.Row(row =>
        {
            row.Add(out logo).Size(44, 44);
            row.Column(texts =>
            {
                texts.Name(out displayName);
                texts.Row(factsRow =>
                {
                    factsRow.Icon(out onlineIcon, "person", 14, TextColour.Good);
                    factsRow.Icon(out recentlyOnlineIcon, "clock", 14, TextColour.Soft);
                    factsRow.Small(out lastLogin);
                }, 6).Height(18);
            }, -1).Grow();
            // Runs while the row is being built, so the subclass's buttons come after the texts,
            // whose column takes up the spare width.
            LayoutButton(row);
        }, 14).Fill();
        // The name comes from another person, so it is shown literally and not read as markup.
        displayName.IsPlainText = true;
    }

    /// <summary>The background of a friend who has invited the player.</summary>
    protected Node InvitationBackground { get; private set; } = null!;

    protected abstract void LayoutButton(UIBuilder row);

    public virtual void Setup(FriendData friend)
    {
        mFriendData = friend;
        displayName.Text = friend.DisplayName;
        logo.badge.Look = CosmeticLooks.GetTeamLogo(friend.PlayfabID, friend.DisplayName, friend.Cosmetics);
        logo.Setup(friend.PlayfabID, friend.AvatarUrl, (VIPStatus)friend.VIPStatus);
        // Measured against the server's time, so a wrong clock on the device doesn't distort it.
        var timeSinceLogin = ServerTime.GetCurrentServerTime() - friend.LastLogin;
        var isOnline = FacebookFriendsManager.IsOnline(friend);
        onlineIcon.SetActive(isOnline);
        // Shown for any friend who isn't online, however long ago he was last there.
        recentlyOnlineIcon.SetActive(!isOnline);
        // The first match wins, and fractions are cut off: 50 hours give 2 days, 47 hours still
        // give one day, and 90 minutes give 1 hour. Anything under a minute is raised to 1 minute.
        var lastLoginText = timeSinceLogin switch
        {
            { TotalDays: >= 2 } => Localisation.Format(Texts.DaysAgo, (int)timeSinceLogin.TotalDays),
            { TotalDays: >= 1 } => Localisation.Localise(Texts.OneDayAgo),
            { TotalHours: >= 1 } => Localisation.Format(Texts.HoursAgo, (int)timeSinceLogin.TotalHours),
            _ => Localisation.Format(Texts.MinutesAgo, Math.Max(1, (int)timeSinceLogin.TotalMinutes)),
        };
        // Series is counted from 0 but shown from 1.
        lastLogin.Text = $"{Localisation.Format(Texts.Tier, friend.Series + 1)} · {lastLoginText}";
        // Clears the mark of the friend shown before. A subclass that wants it turns it on after
        // calling this method.
        InvitationBackground.SetActive(false);
    }
}

/// <summary>
/// A friend on the page of rooms. The player can accept his
/// invitation or, if there is none, open a room and invite him.
/// </summary>
public class UIFriendListEntry : UIFriend
{
    public Button joinButton, challengeButton;

    protected override void LayoutButton(UIBuilder row)
    {
        row.Button(out joinButton, Texts.JoinRoom).MinSize(92).Height(44);
        row.Button(out challengeButton, Texts.ChallengeFriend, kind: ButtonKind.Outlined).MinSize(92).Height(44);
        joinButton.Clicked.AddPermanent(OnJoinButton);
        challengeButton.Clicked.AddPermanent(OnChallengeButton);
    }

    public override void Setup(FriendData friend)
    {
        base.Setup(friend);
        // A non-empty code is the sign of an invitation. It decides which of the two buttons is
        // visible, so they never appear together.
        var hasInvitationFromFriend = friend.GroupUniqueCodeInvitationPending.Length > 0;
        joinButton.SetActive(hasInvitationFromFriend);
        challengeButton.SetActive(!hasInvitationFromFriend);
        InvitationBackground.SetActive(hasInvitationFromFriend);
    }

    /// <summary>
    /// Null while another screen is open; the buttons then do nothing.
    /// </summary>
    private static CreateLobbyScreen? Page => UIManager.instance.currentScreen as CreateLobbyScreen;

    private void OnJoinButton() => Page?.AcceptInvitation(mFriendData);

    private void OnChallengeButton()
    {
        // Keeps the friend for the callback, which runs once the room exists. By then this row may
        // have been given someone else.
        var friend = mFriendData;
        Page?.CreateLobby(() =>
            PlayWithFriends.instance.invitesManager.InviteFriend(friend, null, PlayFabUtils.OnErrorCallback));
    }
}

/// <summary>
/// A friend in the list of those whom the player can invite into his room. Each can be invited once a minute.
/// </summary>
public class UIFriendAddPlayersPopup : UIFriend
{
    public Button inviteButton;

    protected override void LayoutButton(UIBuilder row)
    {
        row.Button(out inviteButton, Texts.InviteToPlace).MinSize(92).Height(44);
        inviteButton.Clicked.AddPermanent(OnInviteButton);
    }

    public override void Setup(FriendData friend)
    {
        base.Setup(friend);
        // Sets the button at once, so that it doesn't keep the state of the row's previous friend
        // until the next frame.
        OnFrame();
    }

    /// <summary>Enables the button again as soon as the minute is over, even while the list is open.</summary>
    protected override void OnFrame()
    {
        var playWithFriends = PlayWithFriends.instance;
        // No timer is kept here. The button comes back once GetInvitesSent no longer lists the
        // friend, provided that he hasn't joined the group meanwhile.
        inviteButton.Interactable = !playWithFriends.lobbyManager.groupManager.IsPlayerInGroup(mFriendData.PlayfabID)
            && !playWithFriends.invitesManager.GetInvitesSent()
                .Exists(invitation => invitation.data.PlayfabID == mFriendData.PlayfabID);
    }

    private void OnInviteButton() => PlayWithFriends.instance.invitesManager.InviteFriend(mFriendData,
        _ => UIManager.instance.RefreshCurrentPage(), PlayFabUtils.OnErrorCallback);
}

/// <summary>A list of friends that scrolls.</summary>
public class FriendsListAdapter : UIElement
{
    public ScrollView view;
    /// <summary>
    /// Null until CreateRows is called. Until then SetItems drops its friends without an error.
    /// </summary>
    private RecyclingList<FriendData, UIFriend>? _list;

    protected override void Layout(UIBuilder ui) => ui.ScrollableArea(out view).Fill();

    /// <summary>
    /// The type argument decides which buttons the rows have. Calling this again would start a new
    /// list without the friends set before.
    /// </summary>
    public void CreateRows<T>() where T : UIFriend, new() =>
        _list = new(view, new(static parent => UIBuilder.Make<T>(parent)), UIFriend.RowHeight,
            static (row, friend, _) => row.Setup(friend), 0);

    public void SetItems(IReadOnlyList<FriendData> friends) => _list?.SetItems(friends);

    protected override void OnLateFrame() => _list?.Update();
}
