namespace Career;

/// <summary>Somebody in a group, and what he may do there.</summary>
public sealed class GroupMember { public string EntityId = "", RoleId = ""; }

/// <summary>A lasting group of players.</summary>
public class Group { public string GroupId = "", GroupName = ""; public DateTime Created; }

/// <summary>A group with everybody in it, in the order in which they came.</summary>
public sealed class GroupWithRoles : Group
{
    public const string Admins = "admins", Members = "members";
    public const int MaxMembers = 10, LongestName = 128;

    public List<GroupMember> MemberList = [];
}

public sealed class GroupRole { public string RoleId = "", RoleName = ""; public List<string> Members = []; }

public sealed class GroupInvitation { public string GroupId = ""; }
