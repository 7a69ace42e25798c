/*
 * Tests friends and groups by calling the server functions directly as one player or another.
 * RunAs supplies the call context of a player, and the functions under test are created anew
 * around it, so whatever must survive between two steps has to come from the career's storage. The
 * group test is one long story whose three steps must run in their order, since each relies on the
 * members that the step before has left.
 */
using Backend;
using Career;

namespace Tests;

/// <summary>Permanent groups of players, to which members invite their friends.</summary>
public class FriendGroupTests
{
    private static T RunAs<T>(TestCareer career, string player, Func<ServerFunctionCall, T> action) =>
        career.Server.RunAs(player, action);

    private static string CreatePlayer(TestCareer career, string deviceId)
    {
        // Starting without a ticket and with another device ID gives a player other than
        // career.Login, who is the founder or the befriended player in these tests.
        string? ticket = null;
        return ((LoginReply)career.Server.HandleRequest(new LoginRequest(deviceId), ref ticket).Reply!).PlayerId;
    }

    [Fact]
    public void A_friend_who_still_plays_long_after_his_login_was_seen_just_now()
    {
        using var career = new TestCareer();
        var friend = CreatePlayer(career, "device-of-a-friend");
        var player = career.Login.PlayerId;
        career.Clock.ShiftTime(TimeSpan.FromMinutes(30));
        // Moves the friend's session along with the clock, as if he had made a request just now:
        // 30 minutes are 1,800,000 milliseconds. Without this, his last sign of life would be half
        // an hour old and the range below would fail.
        career.ExecuteSql($"UPDATE sessions SET used = used + {(long)30 * 60_000} WHERE player = '{friend}'");
        RunAs(career, player, call =>
        {
            call.Player.Set(PrivateDataKeys.Friends, new List<Friend> { new() { Id = friend } });
            return true;
        });
        var seen = Assert.Single(RunAs(career, player, call => new FriendFunctions(call).Friends_GetFriendsData()));
        Assert.InRange(career.Server.Clock.UtcNow - seen.LastLogin, TimeSpan.Zero, TimeSpan.FromMinutes(1));
    }

    [Fact]
    public void Only_invited_friends_join_a_group_which_continues_without_its_founder_until_the_last_member_leaves()
    {
        using var career = new TestCareer();
        var founder = career.Login.PlayerId;
        var friend = CreatePlayer(career, "device-of-a-friend");
        var stranger = CreatePlayer(career, "device-of-a-stranger");
        RunAs(career, founder, call =>
        {
            call.Player.Set(PrivateDataKeys.Friends, new List<Friend> { new() { Id = friend } });
            return true;
        });
        var group = RunAs(career, founder,
            call => new FriendGroupFunctions(call).Groups_CreateGroup(new() { GroupName = "Night shift" })).GroupId;
        // A founder who is already in a group can't create a second one.
        Assert.Throws<RefusedException>(() => RunAs(career, founder,
            call => new FriendGroupFunctions(call).Groups_CreateGroup(new() { GroupName = "Another" })));

        InviteFriendAndRefuseStranger();
        RefuseWhatMembersAndStrangersMayNotDo();
        LeaveOneAfterTheOther();

        void InviteFriendAndRefuseStranger()
        {
            // The stranger is refused twice for different reasons: the founder can't invite him
            // because he isn't in the founder's friend list, and he can't accept an invitation
            // that he never got.
            Assert.Throws<RefusedException>(() => RunAs(career, founder, call => Invite(call, stranger)));
            Assert.Throws<RefusedException>(() => RunAs(career, stranger, call => AcceptInvitation(call)));
            RunAs(career, founder, call => Invite(call, friend));
            Assert.Equal(group,
                Assert.Single(RunAs(career, friend,
                    call => new FriendGroupFunctions(call).Groups_ListMembershipOpportunities())).GroupId);
            RunAs(career, friend, AcceptInvitation);
        }

        void RefuseWhatMembersAndStrangersMayNotDo()
        {
            // The friend is a member by now but no admin, so he may not demote the founder. The
            // stranger may not even read the member list.
            Assert.Throws<RefusedException>(() =>
                RunAs(career, friend, call => ChangeRole(call, founder, "admins", "members")));
            Assert.Throws<RefusedException>(() => RunAs(career, stranger,
                call => new FriendGroupFunctions(call).Groups_ListGroupMembers(new() { GroupId = group })));
        }

        void LeaveOneAfterTheOther()
        {
            // The founder must leave first: only then does the list of remaining members show that
            // the group outlives him.
            RunAs(career, founder, LeaveGroup);
            Assert.Empty(RunAs(career, founder, call => new FriendGroupFunctions(call).Groups_ListMembership()));
            Assert.Equal([friend],
                RunAs(career, friend, call => new FriendGroupFunctions(call).Groups_ListGroupMembers(new()
                    { GroupId = group }))[0].Members);
            RunAs(career, friend, LeaveGroup);
            Assert.Empty(RunAs(career, friend, call => new FriendGroupFunctions(call).Groups_ListMembership()));
        }

        bool Invite(ServerFunctionCall call, string player) =>
            RunAndReturnTrue(() =>
                new FriendGroupFunctions(call).Groups_InviteToGroup(new() { GroupId = group, EntityId = player }));

        bool AcceptInvitation(ServerFunctionCall call) => RunAndReturnTrue(() =>
            new FriendGroupFunctions(call).Groups_AcceptGroupInvitation(new() { GroupId = group }));

        // The request names no members, and the caller himself is the one who leaves.
        bool LeaveGroup(ServerFunctionCall call) => RunAndReturnTrue(() =>
            new FriendGroupFunctions(call).Groups_RemoveMembers(new() { GroupId = group }));

        bool ChangeRole(ServerFunctionCall call, string who, string from, string to) =>
            RunAndReturnTrue(() => new FriendGroupFunctions(call).Groups_ChangeMemberRole(new()
                { GroupId = group, EntityId = who, OriginRoleId = from, DestinationRoleId = to }));
    }

    /// <summary>
    /// RunAs needs a result, which these group functions are not asked for. An exception passes
    /// through, so Assert.Throws still sees the refusal.
    /// </summary>
    private static bool RunAndReturnTrue(Action action)
    {
        action();
        return true;
    }
}
