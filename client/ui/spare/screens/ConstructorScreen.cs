/*
 * Runs a player's group page as a state machine over requests to the server. Switch sets the
 * state, shows the widget for it and, for two of the states, sends the requests that load its
 * data; the replies then call Switch again. OnEnter starts with the player's membership, which
 * leads either to the group's data or to the choice of founding or joining one. The three widgets
 * hold the forms and lists and call back into ConstructorScreen, which keeps the current group and
 * sends the requests that change it.
 */
using System.Globalization;
using Career;

/// <summary>
/// The page for the player's permanent group: he can found one, accept an invitation, see the members, or leave.
/// </summary>
public class ConstructorScreen : UIScreen
{
    /// <summary>
    /// Three states have a widget of their own: CreateOrJoinGroup, CreateGroup and ManageGroup. The
    /// others stand for waiting and show the loading icon, except RequestLeaveGroup, which leaves
    /// the page as it was.
    /// </summary>
    public enum State
    {
        WaitingOnEntityToken, CreateOrJoinGroup, CreateGroup, RequestPlayerGroup, RequestGroupData, ManageGroup,
        RequestLeaveGroup, RequestCreateGroup, RequestAcceptInvite,
    }

    public const string adminRoleID = GroupWithRoles.AdminsRoleID, memberRoleID = GroupWithRoles.MembersRoleID;

    public Label groupNameLabel, playerIDLabel;
    public Node loadingIcon;
    public CreateOrJoinGroupWidget createOrJoinGroupWidget;
    public CreateGroupWidget createGroupWidget;
    public ManageGroupWidget manageGroupWidget;
    /// <summary>
    /// The player's ID, compared with the member IDs in the role lists to find out whether he is an
    /// admin and who else is in the group.
    /// </summary>
    private string mPlayerEntity = "";
    /// <summary>
    /// mHasGroup follows each membership list, mIsAdmin each member list.
    /// </summary>
    private bool mHasGroup, mIsAdmin;
    /// <summary>
    /// Never null: without a group it is an empty object, so its GroupId can still be read.
    /// </summary>
    private GroupWithRoles mCurrentGroupWithRoles = new();

    public State mScreenState { get; private set; }

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        screenName = Texts.GroupTitle;
        navBarSettings = new()
        {
            showMoney = false, showTokens = false, showStoreButton = false, showCalendarButton = false,
            defaultContinueButtonLabel = Texts.Continue
        };
        page.Ui.Box(panel =>
        {
            panel.Title(out groupNameLabel).AlongTop(44, 20, 24, 24).ShrinkToFit(20);
            panel.Small(out playerIDLabel).AlongTop(18, 64, 24, 24);
            panel.Icon("clock", 64, TextColour.Soft).Fill(0, 96).GetNode(out loadingIcon);
            panel.Add(out createOrJoinGroupWidget).Fill(24, 96, 24, 20);
            panel.Add(out createGroupWidget).Fill(24, 96, 24, 20);
            panel.Add(out manageGroupWidget).Fill(24, 96, 24, 20);
        }, "Group").Centre(560, 560, 0, 32).On(Surface.Panel);
        // Players choose these names, so they are shown as plain text.
        groupNameLabel.IsPlainText = true;
    });

    public override void OnStart()
    {
        base.OnStart();
        // Setup adds click listeners, so calling it twice on a widget would make each click act
        // twice.
        createOrJoinGroupWidget.Setup(this);
        createGroupWidget.Setup(this);
        manageGroupWidget.Setup(this);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        Switch(State.WaitingOnEntityToken);
        // Goes on at once instead of waiting for the player's ID, because he is logged in already.
        playerIDLabel.Text = mPlayerEntity = MultiplayerClient.instance.data.mPlayfabPlayerID;
        // The player's ID has to be stored by now, because the member list that this leads to is
        // checked against it.
        Switch(State.RequestPlayerGroup);
    }

    /// <summary>
    /// Switching to RequestPlayerGroup or RequestGroupData also sends the requests, so other
    /// methods reload the page by switching to one of them. The other request states only change
    /// what is shown; their callers send the request themselves.
    /// </summary>
    public void Switch(State state)
    {
        mScreenState = state;
        // While the player is leaving, the group stays visible without a loading icon. The last
        // reply then switches to RequestPlayerGroup.
        if (state == State.RequestLeaveGroup) return;
        createOrJoinGroupWidget.SetActive(state == State.CreateOrJoinGroup);
        createGroupWidget.SetActive(state == State.CreateGroup);
        manageGroupWidget.SetActive(state == State.ManageGroup);
        loadingIcon.SetActive(state is not (State.CreateOrJoinGroup or State.CreateGroup or State.ManageGroup));
        // The two replies can come in either order. The membership list decides the next state,
        // while the invitations only fill their own widget, which may be hidden.
        if (state == State.RequestPlayerGroup)
        {
            RequestPlayerGroup();
            RequestOutstandingInvites();
        }
        else if (state == State.RequestGroupData)
        {
            // Only the reply with the group switches to ManageGroup. The member list fills its
            // rows whenever it arrives, before or after that.
            RequestPlayerGroupData();
            RequestMemberList();
        }
    }

    // ---- Requests ----

    internal void SendRequest<T>(Func<IServerFunctions, T> function, Action<T> then) =>
        BackendClient.Send(function, then, OnRequestRefused, onError: OnError);

    /// <summary>
    /// For server functions whose reply matters only for its error: then runs only if there is
    /// none.
    /// </summary>
    private void Send(Action<IServerFunctions> function, Action then) => BackendClient.Send(function, reply =>
    {
        if (PlayFabUtils.CheckForError(reply))
            OnRequestRefused();
        else
            then();
    }, onError: OnError);

    /// <summary>
    /// A refusal brings no BackendError, so one is made here and both kinds of failure end in
    /// OnError.
    /// </summary>
    private void OnRequestRefused() => OnError(new() { Message = "The group request was refused." });

    private void OnError(BackendError error)
    {
        Debug.Log(error.Message);
        // A failed acceptance brings the player back to his invitations. Other failures go to the
        // shared handler.
        if (mScreenState == State.RequestAcceptInvite)
            Switch(State.CreateOrJoinGroup);
        else
            PlayFabUtils.OnErrorCallback(error);
    }

    /// <summary>
    /// Built anew on each read, so a request names the group that is current at that moment.
    /// </summary>
    private RequestWithGroupId RequestForCurrentGroup => new() { GroupId = mCurrentGroupWithRoles.GroupId };

    public void RequestPlayerGroup() => SendRequest(server => server.Groups_ListMembership(), groups =>
    {
        SetJoinedGroupFromList(groups);
        Switch(mHasGroup ? State.RequestGroupData : State.CreateOrJoinGroup);
    });

    /// <summary>
    /// Only the first group in the list counts. For an empty list, the current group becomes an
    /// empty object and the label shows the page's title instead of a name.
    /// </summary>
    private void SetJoinedGroupFromList(List<GroupWithRoles> groups)
    {
        mHasGroup = groups.Count > 0;
        mCurrentGroupWithRoles = groups.FirstOrDefault() ?? new();
        groupNameLabel.Text = mHasGroup ? mCurrentGroupWithRoles.GroupName : Localisation.Localise(Texts.GroupTitle);
    }

    public void RequestOutstandingInvites() => SendRequest(server => server.Groups_ListMembershipOpportunities(),
        createOrJoinGroupWidget.PopulateInvites);

    public void RequestPlayerGroupData() => SendRequest(server => server.Groups_GetGroup(RequestForCurrentGroup),
        group =>
        {
            manageGroupWidget.ShowGroup(group);
            Switch(State.ManageGroup);
        });

    public void RequestMemberList() => SendRequest(server => server.Groups_ListGroupMembers(RequestForCurrentGroup),
        rolesWithMembers =>
        {
            // Worked out from the fresh list, as roles can change between two requests.
            mIsAdmin = IsPlayerAdmin(rolesWithMembers);
            manageGroupWidget.ShowMembers(rolesWithMembers);
        });

    /// <summary>
    /// Doesn't check the name; CreateGroupWidget does so before it calls this.
    /// </summary>
    public void RequestCreateGroup(string name)
    {
        Switch(State.RequestCreateGroup);
        SendRequest(server => server.Groups_CreateGroup(new() { GroupName = name }), group =>
        {
            groupNameLabel.Text = group.GroupName;
            // Loads the membership again, so that the new group reaches mCurrentGroupWithRoles in
            // the same way as an existing one.
            Switch(State.RequestPlayerGroup);
        });
    }

    /// <summary>Accepts an invitation, unless the player has joined a group in the meantime.</summary>
    public void RequestAcceptInvite(string group) => SendRequest(server => server.Groups_ListMembership(), groups =>
    {
        // This list is newer than the one the page opened with, so the group and the label are
        // updated even if no invitation is accepted.
        SetJoinedGroupFromList(groups);
        if (mHasGroup)
        {
            Switch(State.RequestGroupData);
            return;
        }
        // Set only now, just before the acceptance is sent. If the membership request above fails,
        // OnError therefore uses the shared handler, but if the acceptance fails, it returns to
        // the invitations.
        Switch(State.RequestAcceptInvite);
        Send(server => server.Groups_AcceptGroupInvitation(new() { GroupId = group }),
            () => Switch(State.RequestPlayerGroup));
    });

    /// <summary>If the player is the only admin of the group, another member becomes admin before he leaves.</summary>
    public void RequestLeaveGroup()
    {
        if (!mHasGroup) return;
        Switch(State.RequestLeaveGroup);
        // Asks for the members again, because the decision below depends on who is in the group
        // now, not when the page was opened.
        SendRequest(server => server.Groups_ListGroupMembers(RequestForCurrentGroup), rolesWithMembers =>
        {
            mIsAdmin = IsPlayerAdmin(rolesWithMembers);
            var isLastMember = GetTotalMemberCount(rolesWithMembers) == 1;
            // With one admin and two ordinary members, the total is 3 and the admin count is 1, so
            // another member is promoted first. With two admins, the player leaves at once.
            // LeaveGroup is passed as the next step and runs only after the change of role has
            // succeeded, so a failed promotion doesn't leave the group without an admin.
            if (mIsAdmin && !isLastMember && GetRoleMemberCount(adminRoleID, rolesWithMembers) <= 1)
                RequestChangeRole(GetNextAdminPlayer(rolesWithMembers), memberRoleID, adminRoleID, LeaveGroup);
            else
                LeaveGroup();

            void LeaveGroup()
            {
                // The last member deletes the group instead of leaving it empty. In both cases the
                // membership is then loaded again, which leads back to the choice of founding or
                // joining a group.
                if (isLastMember)
                    Send(server => server.Groups_DeleteGroup(RequestForCurrentGroup),
                        () => Switch(State.RequestPlayerGroup));
                else
                    Send(server => server.Groups_RemoveMembers(RequestForCurrentGroup),
                        () => Switch(State.RequestPlayerGroup));
            }
        });
    }

    /// <summary>
    /// The member's present role has to be given along with the new one. If the server reports an
    /// error, then isn't called.
    /// </summary>
    public void RequestChangeRole(string memberID, string current, string next, Action then) => Send(
        server => server.Groups_ChangeMemberRole(new()
        {
            GroupId = mCurrentGroupWithRoles.GroupId, EntityId = memberID, OriginRoleId = current,
            DestinationRoleId = next
        }), then);

    /// <summary>
    /// Success changes nothing on the page; a failure goes through OnError.
    /// </summary>
    public void RequestInviteToGroup(string invitedPlayerID) =>
        Send(
            server => server.Groups_InviteToGroup(new()
                { GroupId = mCurrentGroupWithRoles.GroupId, EntityId = invitedPlayerID }), static () => { });

    // ---- Members and their roles ----

    public bool IsPlayerAdmin(List<GroupRole> roles) =>
        roles.Exists(role => role.RoleId == adminRoleID && role.Members.Contains(mPlayerEntity));

    /// <summary>
    /// Adds up the lists of all roles, so a member who stood in two of them would count twice.
    /// </summary>
    public static int GetTotalMemberCount(List<GroupRole> roles) => roles.Sum(role => role.Members.Count);

    /// <summary>
    /// A role that isn't in the list counts as having no members.
    /// </summary>
    public static int GetRoleMemberCount(string id, List<GroupRole> roles) =>
        roles.Find(role => role.RoleId == id)?.Members.Count ?? 0;

    /// <summary>
    /// First throws if the player is alone, so isLastMember has to be ruled out before the call. As
    /// the player is the only admin at that point, the member found is not one.
    /// </summary>
    public string GetNextAdminPlayer(List<GroupRole> roles) =>
        roles.SelectMany(role => role.Members).First(member => member != mPlayerEntity);

    /// <summary>
    /// Leads to the home screen whatever state the page is in.
    /// </summary>
    public override NavigationButtonEvent OnContinueButton()
    {
        UIManager.instance.ChangeScreen(UIScreenType.HomeScreen);
        return NavigationButtonEvent.HandledByScreen;
    }
}

/// <summary>Shown to a player without a group. He can found one or accept an invitation.</summary>
public class CreateOrJoinGroupWidget : UIElement
{
    /// <summary>
    /// Limits how many group names are loaded for one list. Of seven invitations, the first five
    /// get their group's name; the last two keep the general text but can still be chosen and
    /// accepted.
    /// </summary>
    public const int maxInviteAPIRequests = 5;

    public Button createGroupButton, acceptInviteButton;
    public ScrollView receivedInviteList;
    private readonly List<GroupInviteEntry> mInvites = [];
    /// <summary>
    /// Null while nothing is chosen. SelectInvite sets it together with the accept button, so the
    /// button can be used only when there is a choice.
    /// </summary>
    private GroupInviteEntry? mSelectedInvite;
    private ConstructorScreen mScreen = null!;

    protected override void Layout(UIBuilder ui)
    {
        // Starts empty; PopulateInvites adds the rows to its Content.
        ui.ScrollableColumn(out receivedInviteList, _ => { }, 8).Fill(0, 0, 0, 72);
        ui.Row(row =>
        {
            row.Button(out acceptInviteButton, Texts.AcceptInvitation).Grow();
            row.Button(out createGroupButton, Texts.FoundGroup).Grow();
        }, 16).AlongBottom(52);
    }

    public void Setup(ConstructorScreen screen)
    {
        mScreen = screen;
        createGroupButton.Clicked.Add(() => mScreen.Switch(ConstructorScreen.State.CreateGroup));
        acceptInviteButton.Clicked.Add(() =>
        {
            // Read at the time of the click, so it is the latest choice that is accepted.
            if (mSelectedInvite != null) mScreen.RequestAcceptInvite(mSelectedInvite.invite.GroupId);
        });
        acceptInviteButton.Interactable = false;
    }

    public void PopulateInvites(List<GroupInvitation> invitations)
    {
        // Replaces the whole list. The selection is cleared as well, or it would still point to a
        // row that has been destroyed. The list is emptied before that, because SelectInvite
        // recolours each row in it.
        foreach (var row in mInvites) row.Node.Destroy();
        mInvites.Clear();
        SelectInvite(null);
        for (var i = 0; i < invitations.Count; i++)
        {
            // Declared inside the loop, so the click listener and the later reply each refer to
            // their own row.
            var row = UIBuilder.Make<GroupInviteEntry>(receivedInviteList.Content);
            mInvites.Add(row);
            row.invite = invitations[i];
            row.button.Clicked.Add(() => SelectInvite(row));
            if (i < maxInviteAPIRequests)
                mScreen.SendRequest(server => server.Groups_GetGroup(new() { GroupId = row.invite.GroupId }),
                    group => row.label.Text = group.GroupName);
        }
    }

    private void SelectInvite(GroupInviteEntry? row)
    {
        mSelectedInvite = row;
        acceptInviteButton.Interactable = row != null;
        // Goes through all rows, which also takes the highlight from the one chosen before.
        foreach (var other in mInvites) other.label.Color = other == row ? Theme.Amber : Theme.Bone;
    }
}

/// <summary>A row for an invitation to a group. Shows the group's name once it has been loaded.</summary>
public class GroupInviteEntry : UIElement
{
    public Label label;
    public Button button;
    /// <summary>
    /// An empty invitation until PopulateInvites puts the real one in, right after making the row.
    /// </summary>
    public GroupInvitation invite = new();

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 48;
        ui.Node.Add<UIElementBackground>().Kind = Surface.SunkenArea;
        // The general text stays until the group's name arrives, or for good if the name isn't
        // requested.
        ui.ClickableBox(out button, row => row.Name(out label, Texts.InviteRow).Fill(16, 0, 16)).Fill();
        label.IsPlainText = label.ShouldAvoidAbbreviations = true;
    }
}

/// <summary>A form in which the player names a new group and founds it.</summary>
public class CreateGroupWidget : UIElement
{
    public Button createButton, cancelButton;
    public TextInput groupNameInput;

    protected override void Layout(UIBuilder ui)
    {
        // The input gets the same length limit that the create button checks.
        ui.Input(out groupNameInput, "", GroupWithRoles.MaxNameLength).AlongTop(60);
        groupNameInput.TypedTextLabel!.IsPlainText = true;
        ui.Row(row =>
        {
            row.Button(out cancelButton, Texts.Cancel).Grow();
            row.Button(out createButton, Texts.FoundGroup).Grow();
        }, 16).AlongBottom(52);
    }

    public void Setup(ConstructorScreen screen)
    {
        createButton.Clicked.Add(() =>
        {
            // With an empty or too long name, the click does nothing and the form stays open.
            if (groupNameInput.Text.Length is > 0 and <= GroupWithRoles.MaxNameLength)
                screen.RequestCreateGroup(groupNameInput.Text);
        });
        // Goes back without sending a request; the invitations loaded earlier are still listed.
        cancelButton.Clicked.Add(() => screen.Switch(ConstructorScreen.State.CreateOrJoinGroup));
    }
}

/// <summary>The player's group with its members.</summary>
public class ManageGroupWidget : UIElement
{
    public const int maxGroupMembers = GroupWithRoles.MaxMemberCount;

    public Label groupName, memberCount;
    public Button leaveButton, inviteButton;
    public TextInput inviteeName;
    /// <summary>
    /// One row for each possible member, made once in Layout and filled again by each ShowMembers.
    /// </summary>
    private GroupMemberButton[] mMemberButton = null!;

    protected override void Layout(UIBuilder ui)
    {
        ui.Name(out groupName).AlongTop(24, 0, 0, 80);
        ui.Text(out memberCount, "", TextStyles.NameMedium, alignment: Align.End).Right(0, 0, 76, 24);
        ui.Column(rows => mMemberButton = rows.AddMany<GroupMemberButton>(maxGroupMembers), 2).Fill(0, 32, 0, 128);
        ui.Row(row =>
        {
            row.Input(out inviteeName, "", 16).Grow();
            row.Button(out inviteButton, Texts.InviteToPlace).MinSize(112);
        }, 12).AlongBottom(48, 64);
        ui.Button(out leaveButton, Texts.LeaveLobby).AlongBottom(48);
        groupName.IsPlainText = inviteeName.TypedTextLabel!.IsPlainText = true;
    }

    public void Setup(ConstructorScreen screen)
    {
        // Leaving starts at once, with no question to the player.
        leaveButton.Clicked.Add(screen.RequestLeaveGroup);
        // Finds the friend by the name of his team, because players know each other by their teams.
        inviteButton.Clicked.Add(() => Game.instance.facebookFriendsManager.GetFriends(friends =>
        {
            // Spaces around the typed name and differences in case are ignored, so " blue arrows "
            // finds "Blue Arrows". If several friends share a name, the first is taken. Without a
            // match nothing is sent, and the typed name stays for the player to correct.
            if (friends.Find(friend => string.Equals(friend.DisplayName, inviteeName.Text.Trim(),
                    StringComparison.CurrentCultureIgnoreCase)) is not { } friend)
                return;
            inviteeName.Text = "";
            // The invitation goes out with the friend's ID; the name serves only to find him.
            screen.RequestInviteToGroup(friend.PlayfabID);
        }));
    }

    /// <summary>
    /// The date has the short form of the player's own culture.
    /// </summary>
    public void ShowGroup(Group group) =>
        groupName.Text = string.Format(CultureInfo.CurrentCulture, "{0} - Started {1}", group.GroupName,
            group.Created.ToString("d", CultureInfo.CurrentCulture));

    public void ShowMembers(List<GroupRole> roles)
    {
        // Joins the members of all roles into one list, role by role. A member "A1" whose role is
        // named "Admins" becomes "A1(Admins)".
        var memberTexts = roles.SelectMany(role => role.Members.Select(member => $"{member}({role.RoleName})"))
            .ToList();
        // Counts the same texts that fill the rows, so the number matches the list.
        memberCount.Text = $"{memberTexts.Count}/{maxGroupMembers}";
        UIBuilder.Fill(mMemberButton, memberTexts, (button, name) => button.nameLabel.Text = name);
    }
}

public class GroupMemberButton : UIElement
{
    /// <summary>
    /// ShowMembers writes the member's ID and role here.
    /// </summary>
    public Label nameLabel;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 28;
        ui.Name(out nameLabel).Fill();
    }
}
