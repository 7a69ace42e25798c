namespace Career;

/// <summary>A member of a group, and his role in it.</summary>
public sealed class GroupMember
{
    public string EntityId = "", RoleId = "";
}

/// <summary>A permanent group of players.</summary>
public class Group
{
    public string GroupId = "", GroupName = "";
    public DateTime Created;
}

/// <summary>A group with all its members, in the order in which they joined.</summary>
public sealed class GroupWithRoles : Group
{
    public const string AdminsRoleID = "admins", MembersRoleID = "members";
    public const int MaxMemberCount = 10, MaxNameLength = 128;

    public List<GroupMember> MemberList = [];
}

public sealed class GroupRole
{
    public string RoleId = "", RoleName = "";
    public List<string> Members = [];
}

public sealed class GroupInvitation
{
    public string GroupId = "";
}
