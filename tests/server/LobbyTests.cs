using System.Reflection;
using Backend;
using Career;
using ServiceTool;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;
using Server = MatchServer.MatchServer;

namespace Tests;

/// <summary>
/// Friends' lobbies on the match server. The test's players only speak the network protocol, so they can also send
/// messages that no game would.
/// </summary>
public sealed class LobbyTests : IDisposable
{
    private sealed record Friend(string Id, ProtocolClient Guest)
    {
        public RSPGroupData Room => Guest.Room.Data!;
        public RSPJoinGroupStatus? Answer;
    }

    /// <summary>A backend whose disk is full when the test says so, so that no race result can be stored.</summary>
    private class FullDisk : DispatchProxy
    {
        public IMatchBackend Backend = null!;
        public bool IsFull;

        protected override object? Invoke(MethodInfo? method, object?[]? wishes) => IsFull && method!.Name == nameof(IMatchBackend.Store)
            ? throw new IOException("No space left.") : method!.Invoke(Backend, BindingFlags.DoNotWrapExceptions, null, wishes, null);
    }

    private readonly string _folder = Directory.CreateTempSubdirectory("lobby-").FullName;
    private readonly GameClock _clock = new();
    private readonly List<string> _notes = [];
    private readonly List<Friend> _friends = [];
    private readonly ReplyWaiter _patience = new();
    private readonly GameServer _backend;
    private readonly FullDisk _disk;
    private readonly Server _server;

    public LobbyTests()
    {
        _clock.Hold(new DateTimeOffset(2026, 3, 4, 10, 0, 0, TimeSpan.Zero));
        _backend = new(new(_folder) { Clock = _clock, Seed = 1, Log = _notes.Add });
        var matches = DispatchProxy.Create<IMatchBackend, FullDisk>();
        _disk = (FullDisk)matches;
        _disk.Backend = _backend.Matches;
        _server = new(new(LoopbackAddress.Choose(), matches, _clock)
        {
            IsStepped = true, Laps = 2, Log = _notes.Add, Times = new() { Setup = 3, Grid = 1, Lights = 1, AfterRace = 5 },
        });
    }

    private Friend Enter(string name, int series = 1)
    {
        string? ticket = null;
        var id = ((LoginReply)_backend.Handle(new LoginRequest($"device-{name}"), ref ticket).Reply!).PlayerId;
        _backend.RunAs(id, call => { (call.CareerProgress.Series, call.CareerProgress.Championship) = (series, call.Content.Series(series)!.Championships[0]); });
        var friend = new Friend(id, new(_server.Address, _server.Certificate, id, ticket!, GameModes.PlayWithFriends, seed: _friends.Count));
        friend.Guest.OnReceived = (type, packet) =>
        {
            if (type == MessageType.GROUP_response_JoinGroup) friend.Answer = packet.ReadBody<RSPJoinGroup>().response;
        };
        _friends.Add(friend);
        RunUntil(() => friend.Guest.CurrentStage == ProtocolClient.Stage.InRoom);
        return friend;
    }

    private void SendMessage(Friend who, MessageType type, object body) => who.Guest.SendMessage(_server.Now, type, body);

    private Friend Open(string name, int series = 1)
    {
        var host = Enter(name, series);
        SendMessage(host, MessageType.GROUP_command_CreateGroup, new ORDCreateGroup());
        RunUntil(() => host.Guest.Room.Id > 0);
        return host;
    }

    private RSPJoinGroupStatus Join(Friend who, string code)
    {
        who.Answer = null;
        while (who.Answer == null)
        {
            SendMessage(who, MessageType.GROUP_command_JoinGroup, new ORDJoinGroup { groupUniqueCode = code });
            var again = _server.Now + 5;
            RunUntil(() => who.Answer != null || _server.Now > again);
        }
        return who.Answer!.Value;
    }

    private void RunUntil(Func<bool> condition, double seconds = 900)
    {
        for (var end = _server.Now + seconds; !condition();)
        {
            _patience.Wait(_friends.Select(friend => friend.Guest));
            Assert.True(_server.Now < end, $"{string.Join(", ", _friends.Select(friend => friend.Guest.CurrentStage))}\n{string.Join('\n', _notes)}");
            _clock.Move(TimeSpan.FromSeconds(1 / 30.0));
            _server.Step(1 / 30.0);
            foreach (var friend in _friends) friend.Guest.Update(_server.Now);
        }
    }

    private void RunSeconds(double seconds)
    {
        var end = _server.Now + seconds;
        RunUntil(() => _server.Now >= end);
    }

    private T ReadRecord<T>(string player, Func<ServerCall, T> question) => _backend.RunAs(player, question);

    [Fact]
    public void Friends_race_each_other_come_back_and_go_again()
    {
        var (host, guest) = (Open("host"), Enter("guest"));
        Assert.Equal(8, host.Guest.Room.Code.Length);
        Assert.Equal(RSPJoinGroupStatus.Success, Join(guest, host.Guest.Room.Code));
        var room = host.Guest.Room.Id;
        SendMessage(host, MessageType.GROUP_command_LobbyOptions, new ORDLobbyOptionsGroup { groupID = room, options = new() { friendsOnly = true, performanceNormalized = .3f } });
        SendMessage(host, MessageType.GROUP_command_RaceDetails, new ORDRaceDetailsGroup { groupID = room, raceDetails = new PWFRaceDetails().Setup(false, 7, 0, 0, 1) });
        SendMessage(guest, MessageType.GROUP_command_Chat, new ORDChatGroup { groupID = room, chatMessageID = 1, chatOption = 2 });
        // The host can't start a race while a member isn't ready.
        SendMessage(host, MessageType.GROUP_command_StartRace, new ORDStartRaceGroup { groupID = room });
        RunSeconds(1);
        Assert.Equal((GroupState.Lobby, 7, true), (guest.Room.state, guest.Room.raceDetails.circuitName, guest.Room.lobbyOptions.friendsOnly));
        Assert.True(host.Guest.ReceivedCounts.ContainsKey(MessageType.GROUP_response_sync_Chat));

        var before = ReadRecord(host.Id, Purse);
        Race(2);
        Assert.Equal((7, 1), (host.Guest.Match!.name, host.Guest.Match.raceLength));
        Assert.True(host.Guest.Match.weatherCurve >= 0);
        RunUntil(() => ReadRecord(host.Id, call => call.Player.Has(RaceSettlement.OutcomeKey)));
        RaceOutcome[] results = [ReadRecord(host.Id, Outcome), ReadRecord(guest.Id, Outcome)];
        Assert.Equal([1, 2, 3, 4], results.SelectMany(result => new[] { result.D1Pos, result.D2Pos }).Order());

        // A race with friends costs and pays nothing, but counts in the player's statistics.
        ReadRecord(host.Id, RaceSettlement.Settle);
        Assert.Equal(before, ReadRecord(host.Id, Purse));
        Assert.Equal(1, ReadRecord(host.Id, call => call.Player.Statistics["Races"]));
        Assert.Equal(guest.Id, Assert.Single(ReadRecord(host.Id, call => new FriendFunctions(call).Friends_GetFriendsData())).PlayfabID);

        // The lobby keeps a place for a player who isn't back from the race yet.
        host.Guest.ReturnToRoom();
        RunUntil(() => host.Room.state == GroupState.Lobby && host.Room.slots[1] is { status: GroupSlotStatus.PlayerReserved, isReady: false });
        guest.Guest.ReturnToRoom();
        RunUntil(() => host.Room.slots[1].status == GroupSlotStatus.Player);

        // A friend can be invited twice into the same lobby. The invitations have different IDs.
        var invitations = new HashSet<long>();
        for (var i = 0; i < 2; i++)
        {
            ReadRecord(host.Id, call => Invite(call, guest.Id, host.Guest.Room.Code));
            invitations.Add(Assert.Single(ReadRecord(guest.Id, call => new FriendFunctions(call).PushNotifications_GetGroupInvitations())).Sent);
            RunSeconds(1);
        }
        Assert.Equal(2, invitations.Count);

        var first = host.Guest.Match!.matchUuid;
        // A fee record that is left from an earlier race that was called off doesn't mean that this race is called off.
        _backend.RunAs(host.Id, call => call.Player.Set(RaceEntryFunctions.FeeKey, new PaidFee { Mode = GameModes.PlayWithFriends }));
        Race(0);
        Assert.NotEqual(first, host.Guest.Match!.matchUuid);
        Assert.False(ReadRecord(host.Id, call => new RaceEntryFunctions(call).Championship_HasRaceFeesToRefund()));

        // The host's connection is lost during the race. The other player finishes it, and immediately becomes the host.
        _friends.Remove(host);
        RunUntil(() => guest.Guest.CurrentStage == ProtocolClient.Stage.Home);
        guest.Guest.ReturnToRoom();
        RunUntil(() => guest.Room.slots[0].playfabID == guest.Id, seconds: 10);
        Assert.Equal(GroupSlotStatus.PlayerDisconnected, guest.Room.slots[1].status);
        host.Guest.Dispose();
        Assert.Empty(_notes);

        void Race(int places)
        {
            SendMessage(guest, MessageType.GROUP_command_Ready, new ORDReadyPlayerGroup { groupID = room, isPlayerReady = true });
            RunUntil(() => host.Room.slots[1].isReady);
            SendMessage(host, MessageType.GROUP_command_StartRace, new ORDStartRaceGroup { groupID = room });
            RunUntil(() => _friends.TrueForAll(friend => friend.Guest.CurrentStage == (places > 0 ? ProtocolClient.Stage.Home : ProtocolClient.Stage.Racing)));
        }

        static RaceOutcome Outcome(ServerCall call) => call.Player.Get<RaceOutcome>(RaceSettlement.OutcomeKey);
        static string Purse(ServerCall call) => Json.Write(new
        {
            Balances = call.Player.Balances(), call.Materials, call.Parts, XP = call.Deck.Drivers.Select(driver => call.Driver(driver.ItemId).State.XP),
            Contracts = call.Deck.Drivers.Select(driver => call.Driver(driver.ItemId).State.ContractRaceCount), Prizes = call.Player.Statistics["PrizeMoney"],
        });
    }

    [Fact]
    public void Whoever_buys_a_membership_in_his_room_may_race_alone_there()
    {
        var host = Open("host");
        Start();
        Assert.Equal(GroupState.Lobby, host.Room.state);
        _backend.RunAs(host.Id, call => call.Player.Tag(MembershipTags.Write(new() { PlayerTag = "GOLD" }, null), true));
        Start();
        Assert.Equal(GroupState.Queue, host.Room.state);

        void Start()
        {
            SendMessage(host, MessageType.GROUP_command_StartRace, new ORDStartRaceGroup { groupID = host.Guest.Room.Id });
            RunSeconds(1);
        }
    }

    /// <summary>
    /// The lobby's options decide whether there is a safety car, even in a tier whose championship races have none.
    /// </summary>
    [Theory]
    [InlineData(1, true)]
    [InlineData(1, false)]
    [InlineData(4, true)]
    [InlineData(4, false)]
    public void A_race_keeps_to_what_its_room_has_settled(int series, bool hasSafetyCar)
    {
        var host = Open("host", series);
        _backend.RunAs(host.Id, call => call.Player.Tag(MembershipTags.Write(new() { PlayerTag = "GOLD" }, null), true));
        SendMessage(host, MessageType.GROUP_command_LobbyOptions, new ORDLobbyOptionsGroup { groupID = host.Guest.Room.Id, options = new() { virtualSafetyCarEnabled = hasSafetyCar } });
        SendMessage(host, MessageType.GROUP_command_StartRace, new ORDStartRaceGroup { groupID = host.Guest.Room.Id });
        RunUntil(() => host.Guest.CurrentStage == ProtocolClient.Stage.Racing && host.Guest.LatestState != null);
        var race = _server.Hub.WhereIs(host.Id).Race!.Race.sessionManager;
        Assert.Equal(hasSafetyCar, race.raceDirector.safetyCarDirector.state != SafetyCarDirector.State.InActive);
    }

    [Fact]
    public void A_race_is_over_at_the_flag_however_long_its_result_waits()
    {
        var (host, guest) = (Open("host"), Enter("guest"));
        var room = host.Guest.Room.Id;
        Join(guest, host.Guest.Room.Code);
        Start();
        RunUntil(() => _friends.TrueForAll(friend => friend.Guest.CurrentStage == ProtocolClient.Stage.Racing));
        _disk.IsFull = true;
        RunUntil(() => _friends.TrueForAll(friend => friend.Guest.CurrentStage == ProtocolClient.Stage.Home));
        var first = host.Guest.Match!.matchUuid;

        foreach (var friend in _friends) friend.Guest.ReturnToRoom();
        RunUntil(() => _friends.TrueForAll(friend => friend.Room.state == GroupState.Lobby && friend.Room.slots.Take(2).All(slot => slot.status == GroupSlotStatus.Player)), seconds: 10);
        Assert.Equal(RSPJoinGroupStatus.InGroup_InLobby, Join(guest, host.Guest.Room.Code));

        // The friends start another race at once, but the first race's result still counts.
        Start();
        RunSeconds(20);
        Assert.All(_friends, friend => Assert.NotEqual(ProtocolClient.Stage.Racing, friend.Guest.CurrentStage));
        _disk.IsFull = false;
        RunUntil(() => host.Guest.CurrentStage == ProtocolClient.Stage.Racing);
        Assert.NotEqual(first, host.Guest.Match!.matchUuid);
        Assert.All(_friends, friend => Assert.True(ReadRecord(friend.Id, call => call.Player.Has(RaceSettlement.OutcomeKey))));

        void Start()
        {
            SendMessage(guest, MessageType.GROUP_command_Ready, new ORDReadyPlayerGroup { groupID = room, isPlayerReady = true });
            RunUntil(() => host.Room.slots[1].isReady);
            SendMessage(host, MessageType.GROUP_command_StartRace, new ORDStartRaceGroup { groupID = room });
            RunUntil(() => host.Room.state != GroupState.Lobby);
        }
    }

    [Fact]
    public void Whatever_a_changed_game_says_the_host_alone_rules()
    {
        var (host, guest) = (Open("host"), Enter("guest"));
        var (code, room) = (host.Guest.Room.Code, host.Guest.Room.Id);
        Join(guest, code);
        var race = host.Room.raceDetails.circuitName;
        SendMessage(guest, MessageType.GROUP_command_KickMember, new ORDKickGroupMember { groupID = room, playerPlayfabID = host.Id });
        SendMessage(guest, MessageType.GROUP_command_BanMember, new ORDBanGroupMember { groupID = room, playerPlayfabID = host.Id });
        SendMessage(guest, MessageType.GROUP_command_RaceDetails, new ORDRaceDetailsGroup { groupID = room, raceDetails = new PWFRaceDetails().Setup(false, (race + 1) % 20, 0, 1, 1) });
        SendMessage(guest, MessageType.GROUP_command_Ready, new ORDReadyPlayerGroup { groupID = room, isPlayerReady = true });
        SendMessage(guest, MessageType.GROUP_command_StartRace, new ORDStartRaceGroup { groupID = room });
        SendMessage(host, MessageType.GROUP_command_RaceDetails, new ORDRaceDetailsGroup { groupID = room, raceDetails = new PWFRaceDetails().Setup(false, 99, 0, 1, 1) });
        RunSeconds(2);
        Assert.Equal((GroupState.Lobby, race, host.Id), (host.Room.state, host.Room.raceDetails.circuitName, host.Room.slots[0].playfabID));

        SendMessage(host, MessageType.GROUP_command_BanMember, new ORDBanGroupMember { groupID = room, playerPlayfabID = guest.Id });
        RunUntil(() => guest.Guest.ReceivedCounts.ContainsKey(MessageType.GROUP_response_Banned));
        Assert.Equal(RSPJoinGroupStatus.Failed_Banned, Join(guest, code));
        Assert.Equal("", ReadRecord(guest.Id, call => MatchBackend.RoomOf(call.Player)));

        var guesser = Enter("guesser");
        for (var i = 0; i < 5; i++) Assert.Equal(RSPJoinGroupStatus.Failed_GroupNotFound, Join(guesser, "AAAAAA" + code[6..]));
        Assert.Equal(RSPJoinGroupStatus.Failed_GroupNotFound, Join(guesser, code));
        RunSeconds(61);
        Assert.Equal(RSPJoinGroupStatus.Success, Join(guesser, code));

        // A player can't invite strangers, nor friends into a lobby that he isn't in.
        Assert.Throws<RefusedException>(() => ReadRecord(host.Id, call => Invite(call, guest.Id, code)));
        Assert.Equal(RSPJoinGroupStatus.Failed_PlayfabError, Join(Enter("beginner", series: 0), code));
        Assert.Empty(_notes);
    }

    private static bool Invite(ServerCall call, string who, string code)
    {
        new FriendFunctions(call).PushNotifications_SendGroupInvitationNotification(new() { groupUniqueCode = code, targetPlayfabID = who });
        return true;
    }

    [Fact]
    public void A_room_outlives_its_host_and_a_broken_line_but_not_everybody()
    {
        var host = Open("host");
        var (code, room) = (host.Guest.Room.Code, host.Guest.Room.Id);
        Friend[] guests = [.. Enumerable.Range(0, 8).Select(i => Enter($"guest{i}"))];
        foreach (var guest in guests) Join(guest, code);
        // Two players try to join the lobby, which has one free place.
        var (one, two) = (Enter("one"), Enter("two"));
        SendMessage(one, MessageType.GROUP_command_JoinGroup, new ORDJoinGroup { groupUniqueCode = code });
        SendMessage(two, MessageType.GROUP_command_JoinGroup, new ORDJoinGroup { groupUniqueCode = code });
        RunUntil(() => one.Answer != null && two.Answer != null);
        Assert.Equal([RSPJoinGroupStatus.Success, RSPJoinGroupStatus.Failed_GroupFull], new[] { one.Answer!.Value, two.Answer!.Value }.Order());

        // One member isn't ready yet.
        foreach (var friend in _friends.Where(friend => friend != guests[0])) SendMessage(friend, MessageType.GROUP_command_Ready, new ORDReadyPlayerGroup { groupID = room, isPlayerReady = true });
        RunUntil(() => host.Room.slots.Count(slot => !slot.isReady) == 1);
        SendMessage(host, MessageType.GROUP_command_StartRace, new ORDStartRaceGroup { groupID = room });
        RunSeconds(1);
        Assert.Equal(GroupState.Lobby, host.Room.state);

        // The host leaves during the countdown, which goes on without him.
        SendMessage(guests[0], MessageType.GROUP_command_Ready, new ORDReadyPlayerGroup { groupID = room, isPlayerReady = true });
        RunUntil(() => host.Room.slots.All(slot => slot.isReady));
        SendMessage(host, MessageType.GROUP_command_StartRace, new ORDStartRaceGroup { groupID = room });
        RunUntil(() => guests[0].Room.state == GroupState.Queue);
        SendMessage(host, MessageType.GROUP_command_LeaveLobby, new ORDLeaveGroupLobby { groupID = room });
        RunUntil(() => guests[0].Room.slots[0].playfabID == guests[0].Id);
        // All members but one leave the lobby, so the race is called off.
        foreach (var friend in _friends.Where(friend => friend != guests[0])) SendMessage(friend, MessageType.GROUP_command_LeaveLobby, new ORDLeaveGroupLobby { groupID = room });
        RunUntil(() => guests[0].Room.state == GroupState.Lobby);

        Join(guests[1], code);
        _friends.Remove(guests[1]);    // his connection is lost
        RunSeconds(20);
        Assert.Equal(GroupSlotStatus.PlayerDisconnected, guests[0].Room.slots[1].status);
        _friends.Add(guests[1]);
        Assert.Equal(RSPJoinGroupStatus.InGroup_InLobby, Join(guests[1], code));
        RunUntil(() => guests[0].Room.slots[1].status == GroupSlotStatus.Player);

        _friends.RemoveAll(guests.Contains);
        RunSeconds(70);
        Assert.Equal(RSPJoinGroupStatus.Failed_GroupNotFound, Join(two, code));
        foreach (var guest in guests) guest.Guest.Dispose();
        Assert.Empty(_notes);
    }

    public void Dispose()
    {
        _friends.ForEach(friend => friend.Guest.Dispose());
        _server.Dispose();
        _backend.Dispose();
        Directory.Delete(_folder, recursive: true);
    }
}
