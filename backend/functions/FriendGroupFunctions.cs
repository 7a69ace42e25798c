/*
 * Lets players found, join, run and leave permanent groups. The group itself lies in its founder's
 * record, while each member's own record holds just the group's ID, and each invited player's
 * record a list of such IDs. FindGroup gets from an ID to the founder's record, locks it if it
 * belongs to somebody else, and returns it together with the group. Methods that change an
 * existing group check the player's rights, edit the member list in place and end with SaveGroup.
 * Joining and leaving must change both sides, the member list and the player's GroupMembership.
 */
using Career;

namespace Backend;

/// <summary>
/// The server functions for groups: permanent groups of up to ten players. A group is stored in the record
/// of its founder, even after he has left it, so his record is locked while the group is read or changed.
/// </summary>
public sealed class FriendGroupFunctions(ServerFunctionCall call) : IFriendGroupFunctions
{
    private const int MaxReceivedInvitations = 20;

    /// <summary>
    /// Keeps the group together with the record that holds it, because a change to Data is stored
    /// by saving that record.
    /// </summary>
    private sealed record StoredGroup(PlayerRecord FounderRecord, GroupWithRoles Data)
    {
        public GroupMember? FindMember(string player) => Data.MemberList.Find(member => member.EntityId == player);
        public bool HasAdmin => Data.MemberList.Exists(member => member.RoleId == GroupWithRoles.AdminsRoleID);
    }

    /// <returns>The group with this ID; null if it no longer exists.</returns>
    private static StoredGroup? FindGroup(ServerFunctionCall call, string id)
    {
        // The ID starts with the founder's ID, as Groups_CreateGroup builds it: "AB12-5000" leads
        // to player "AB12". This relies on player IDs that contain no hyphen.
        var founderId = id.Split('-')[0];
        // Locked before it is read, so that no other call can change the group between reading and
        // saving.
        if (founderId != call.Player.Id) call.Session.LockPlayerRecord(founderId);
        // For the player's own group this must be the call.Player object itself, not a second
        // copy, since SaveGroup compares the two by reference.
        var record = founderId == call.Player.Id ? call.Player : PlayerRecord.Find(call.Session, founderId, call.Now);
        // A missing record and a record without this group both give null.
        return record?.Has(PrivateDataKeys.Group(id)) == true
            ? new(record, record.Get(PrivateDataKeys.Group(id)))
            : null;
    }

    /// <summary>The group with this ID. If the player isn't a member, the call is refused.</summary>
    private StoredGroup GetGroupIfMember(string id) =>
        FindGroup(call, id) is { } group && group.FindMember(call.Player.Id) != null
            ? group
            : throw new RefusedException("You are not in that group.");

    /// <summary>
    /// An empty ID stands for no membership. Callers pass the result to FindGroup and go by whether
    /// a group is found.
    /// </summary>
    private static string GetGroupId(PlayerRecord player) =>
        player.Has(PrivateDataKeys.GroupMembership) ? player.Get(PrivateDataKeys.GroupMembership, () => "") : "";

    /// <summary>
    /// The list has one entry at most, because creating and accepting are both refused while the
    /// player's group exists.
    /// </summary>
    public List<GroupWithRoles> Groups_ListMembership() =>
        FindGroup(call, GetGroupId(call.Player)) is { } group ? [group.Data] : [];

    /// <summary>
    /// Invitations to groups that are gone are left out of the reply but stay in the stored list.
    /// </summary>
    public List<GroupInvitation> Groups_ListMembershipOpportunities() =>
        call.Player.Has(PrivateDataKeys.GroupInvitations)
            ?
            [
                .. call.Player.Get(PrivateDataKeys.GroupInvitations).Where(id => FindGroup(call, id) != null)
                    .Select(id => new GroupInvitation { GroupId = id })
            ]
            : [];

    /// <summary>The group's name and founding date, for members and for players who are invited.</summary>
    public Group Groups_GetGroup(RequestWithGroupId request)
    {
        // An invitation is enough here, as the reply holds no members; listing those takes
        // membership.
        if (FindGroup(call, request.GroupId) is not { } group
            || (group.FindMember(call.Player.Id) == null && !HasInvitationToGroup(request.GroupId)))
            throw new RefusedException("You are not in that group.");
        return new() { GroupId = group.Data.GroupId, GroupName = group.Data.GroupName, Created = group.Data.Created };
    }

    private bool HasInvitationToGroup(string id) => call.Player.Has(PrivateDataKeys.GroupInvitations)
        && call.Player.Get(PrivateDataKeys.GroupInvitations).Contains(id);

    /// <summary>
    /// Returns one entry for each of the two roles, with an empty member list if nobody has the
    /// role.
    /// </summary>
    public List<GroupRole> Groups_ListGroupMembers(RequestWithGroupId request)
    {
        var group = GetGroupIfMember(request.GroupId);
        return
        [
            .. new[] { GroupWithRoles.AdminsRoleID, GroupWithRoles.MembersRoleID }.Select(role => new GroupRole
            {
                RoleId = role,
                RoleName = role,
                Members =
                [
                    .. group.Data.MemberList.Where(member => member.RoleId == role).Select(member => member.EntityId)
                ],
            })
        ];
    }

    public Group Groups_CreateGroup(RequestCreateGroup request)
    {
        if (FindGroup(call, GetGroupId(call.Player)) != null) throw new RefusedException("You are in a group already.");
        // FindGroup depends on this format. The time tells apart the groups that one player founds
        // one after another.
        var id = $"{call.Player.Id}-{call.NowMs}";
        var group = new GroupWithRoles
        {
            GroupId = id,
            GroupName = PlayerChosenNameRules.ValidateAndNormalizeName(request.GroupName, 1,
                GroupWithRoles.MaxNameLength),
            Created = call.Now,
            MemberList = [new() { EntityId = call.Player.Id, RoleId = GroupWithRoles.AdminsRoleID }],
        };
        // Both entries go into the founder's own record, so SaveGroup isn't needed. The name has
        // been validated by now, before anything is stored.
        call.Player.Set(PrivateDataKeys.Group(id), group);
        call.Player.Set(PrivateDataKeys.GroupMembership, id);
        return new() { GroupId = id, GroupName = group.GroupName, Created = group.Created };
    }

    /// <summary>Invites a friend of the player to the group.</summary>
    public void Groups_InviteToGroup(RequestInviteFriendToGroup request)
    {
        // Called only for its refusal. Any member may invite, not just administrators.
        GetGroupIfMember(request.GroupId);
        if (!MatchBackend.GetFriends(call.Player).Exists(friendEntry => friendEntry.Id == request.EntityId))
            throw new RefusedException("Only friends can be invited.");
        // The friend's list is read, changed and saved below, so his record is locked first.
        call.Session.LockPlayerRecord(request.EntityId);
        if (PlayerRecord.Find(call.Session, request.EntityId, call.Now) is not { } friend) return;
        var invitations = friend.Get(PrivateDataKeys.GroupInvitations);
        // Removing the ID before adding it moves a repeated invitation to the end, where it counts
        // as the newest and takes up no second place.
        invitations.Remove(request.GroupId);
        invitations.Add(request.GroupId);
        // The oldest stands first. One is added per call, so dropping one is enough to get from 21
        // back to 20.
        if (invitations.Count > MaxReceivedInvitations) invitations.RemoveAt(0);
        friend.Save();
    }

    public void Groups_AcceptGroupInvitation(RequestWithGroupId request)
    {
        if (!HasInvitationToGroup(request.GroupId)) throw new RefusedException("Nobody has invited you to that group.");
        if (FindGroup(call, GetGroupId(call.Player)) != null) throw new RefusedException("You are in a group already.");
        // An invitation can outlive its group, so finding the ID in the player's list isn't
        // enough.
        var group = FindGroup(call, request.GroupId)
            ?? throw new RefusedException("This group doesn't exist any more.");
        // Counted after FindGroup has locked another founder's record, so two players can't both
        // take the last place.
        if (group.Data.MemberList.Count >= GroupWithRoles.MaxMemberCount)
            throw new RefusedException("That group is full.");
        group.Data.MemberList.Add(new() { EntityId = call.Player.Id, RoleId = GroupWithRoles.MembersRoleID });
        // The invitation is used up, and the membership is noted in the player's own record to
        // match the new entry in the member list.
        call.Player.Get(PrivateDataKeys.GroupInvitations).Remove(request.GroupId);
        call.Player.Set(PrivateDataKeys.GroupMembership, request.GroupId);
        SaveGroup(group);
    }

    public void Groups_ChangeMemberRole(RequestChangeGroupRole request)
    {
        var group = GetGroupIfMember(request.GroupId);
        // GetGroupIfMember has already made sure that the player is found.
        if (group.FindMember(call.Player.Id)!.RoleId != GroupWithRoles.AdminsRoleID)
            throw new RefusedException("Only an administrator can do that.");
        if (request.DestinationRoleId is not (GroupWithRoles.AdminsRoleID or GroupWithRoles.MembersRoleID))
            throw new RefusedException("There is no such role.");
        // The role that the game believes the member to have must still be right, so a request
        // based on an outdated list is refused.
        if (group.FindMember(request.EntityId) is not { } member || member.RoleId != request.OriginRoleId)
            throw new RefusedException("This player doesn't have that role in the group.");
        member.RoleId = request.DestinationRoleId;
        // Checked after the change, because the outcome counts: a sole administrator who makes
        // himself a plain member is refused before SaveGroup is reached.
        if (!group.HasAdmin) throw new RefusedException("The group needs at least one administrator.");
        SaveGroup(group);
    }

    /// <summary>
    /// Lets the player leave his group. Despite its name, this method can't remove other members. If the
    /// group has no administrator left, the member who joined first becomes one. An empty group is deleted.
    /// </summary>
    public void Groups_RemoveMembers(RequestWithGroupId request)
    {
        var group = GetGroupIfMember(request.GroupId);
        group.Data.MemberList.RemoveAll(member => member.EntityId == call.Player.Id);
        call.Player.Remove(PrivateDataKeys.GroupMembership);
        // The last to leave need not be the founder, so the group is removed from the founder's
        // record. Otherwise the list is in order of joining, as new members are added at the end:
        // if the only administrator leaves [A, B, C] as A, B takes over.
        if (group.Data.MemberList.Count == 0)
            group.FounderRecord.Remove(PrivateDataKeys.Group(request.GroupId));
        else if (!group.HasAdmin) group.Data.MemberList[0].RoleId = GroupWithRoles.AdminsRoleID;
        SaveGroup(group);
    }

    /// <summary>
    /// Only makes the player leave. The group disappears if he was its last member; otherwise it
    /// goes on for the others.
    /// </summary>
    public void Groups_DeleteGroup(RequestWithGroupId request) => Groups_RemoveMembers(request);

    private void SaveGroup(StoredGroup group)
    {
        // Only another player's record is saved here. No method of this class saves call.Player
        // explicitly, not even after changing it.
        if (group.FounderRecord != call.Player) group.FounderRecord.Save();
    }
}
