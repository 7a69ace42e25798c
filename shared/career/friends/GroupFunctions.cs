/*
 * Declares the calls that list, create, change and delete permanent groups; calls that need only a
 * group share RequestWithGroupId, while the others with a request have a type of their own.
 */
namespace Career;

/// <summary>Server functions for permanent groups of players.</summary>
public interface IFriendGroupFunctions
{
    List<GroupWithRoles> Groups_ListMembership();
    List<GroupInvitation> Groups_ListMembershipOpportunities();
    Group Groups_GetGroup(RequestWithGroupId request);
    List<GroupRole> Groups_ListGroupMembers(RequestWithGroupId request);
    Group Groups_CreateGroup(RequestCreateGroup request);
    void Groups_InviteToGroup(RequestInviteFriendToGroup request);
    void Groups_AcceptGroupInvitation(RequestWithGroupId request);
    void Groups_ChangeMemberRole(RequestChangeGroupRole request);
    /// <summary>
    /// The request adds only the group's ID to RequestBase and names no member, unlike that of
    /// Groups_ChangeMemberRole.
    /// </summary>
    void Groups_RemoveMembers(RequestWithGroupId request);
    void Groups_DeleteGroup(RequestWithGroupId request);
}

public sealed class RequestWithGroupId : RequestBase
{
    public string GroupId = "";
}

public sealed class RequestCreateGroup : RequestBase
{
    public string GroupName = "";
}

public sealed class RequestInviteFriendToGroup : RequestBase
{
    public string GroupId = "", EntityId = "";
}

public sealed class RequestChangeGroupRole : RequestBase
{
    /// <summary>
    /// The role IDs are constants in GroupWithRoles: a promotion goes from "members" to "admins".
    /// </summary>
    public string GroupId = "", EntityId = "", OriginRoleId = "", DestinationRoleId = "";
}
