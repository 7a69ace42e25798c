namespace Career;

/// <summary>Server functions for permanent groups of players.</summary>
public interface IGroupFunctions
{
    List<GroupWithRoles> Groups_ListMembership();
    List<GroupInvitation> Groups_ListMembershipOpportunities();
    Group Groups_GetGroup(RequestGroup request);
    List<GroupRole> Groups_ListGroupMembers(RequestGroup request);
    Group Groups_CreateGroup(RequestCreateGroup request);
    void Groups_InviteToGroup(RequestGroupMember request);
    void Groups_AcceptGroupInvitation(RequestGroup request);
    void Groups_ChangeMemberRole(RequestGroupRole request);
    void Groups_RemoveMembers(RequestGroup request);
    void Groups_DeleteGroup(RequestGroup request);
}

public sealed class RequestGroup : RequestBase { public string GroupId = ""; }
public sealed class RequestCreateGroup : RequestBase { public string GroupName = ""; }
public sealed class RequestGroupMember : RequestBase { public string GroupId = "", EntityId = ""; }
public sealed class RequestGroupRole : RequestBase { public string GroupId = "", EntityId = "", OriginRoleId = "", DestinationRoleId = ""; }
