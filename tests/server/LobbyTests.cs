/*
 * Plays friends' lobbies from login to race result, with a match server, a backend in a temporary
 * folder and protocol clients in one process. Game time moves only in RunUntil, which shifts the
 * shared clock, steps the match server and updates the clients in _friends, in this order. A
 * friend who is taken off that list falls silent, which is how the tests simulate a lost
 * connection. Commands are only sent; a test then has to run time until the effect shows in a
 * client's copy of the lobby or in the backend. Many tests finally require an empty log, because
 * both servers write theirs into _logLines.
 */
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
    /// <summary>
    /// Records compare by value, including the JoinStatus field, but friends never equal each other
    /// because their IDs differ. Removing a friend from a list or excluding him by comparison
    /// therefore finds exactly him.
    /// </summary>
    private sealed record Friend(string Id, MatchServerClient Client)
    {
        /// <summary>
        /// The client's own copy of the lobby, as last received from the server. Use it only after
        /// the client has entered a room, since there is no data before.
        /// </summary>
        public RSPGroupData Lobby => Client.Room.Data!;
        /// <summary>
        /// Null until the server has answered; JoinLobby resets it before it asks again.
        /// </summary>
        public RSPJoinGroupStatus? JoinStatus;
    }

    /// <summary>
    /// A backend that can't store race results while <see cref="IsDiskFull"/> is set, as if its disk were full.
    /// </summary>
    private class FullDiskBackend : DispatchProxy
    {
        /// <summary>
        /// DispatchProxy creates the object through a constructor without parameters, so the real
        /// backend can only be set afterwards, before the first call.
        /// </summary>
        public IMatchServerBackend Backend = null!;
        public bool IsDiskFull;

        /// <summary>
        /// Passes each call on to the real backend, except Store while the disk is full. Without
        /// DoNotWrapExceptions, an exception of the backend would reach the match server as a
        /// TargetInvocationException and be handled differently.
        /// </summary>
        protected override object? Invoke(MethodInfo? method, object?[]? arguments) =>
            IsDiskFull && method!.Name == nameof(IMatchServerBackend.Store)
                ? throw new IOException("No space left.")
                : method!.Invoke(Backend, BindingFlags.DoNotWrapExceptions, null, arguments, null);
    }

    private readonly string _careerFolder = Directory.CreateTempSubdirectory("lobby-").FullName;
    private readonly GameClock _clock = new();
    private readonly List<string> _logLines = [];
    /// <summary>
    /// The players whose clients are updated and who are disposed at the end. A test that takes
    /// somebody off has to put him back or dispose his client itself.
    /// </summary>
    private readonly List<Friend> _friends = [];
    private readonly ReplyWaiter _replyWaiter = new();
    private readonly GameServer _backend;
    private readonly FullDiskBackend _fullDiskBackend;
    private readonly Server _matchServer;

    public LobbyTests()
    {
        // Time stands still until RunUntil shifts it, so dates and waiting times don't depend on
        // the speed of the computer.
        _clock.Hold(new DateTimeOffset(2026, 3, 4, 10, 0, 0, TimeSpan.Zero));
        _backend = new(new(_careerFolder) { Clock = _clock, Seed = 1, Log = _logLines.Add });
        var matchBackend = DispatchProxy.Create<IMatchServerBackend, FullDiskBackend>();
        // The created proxy implements the interface and derives from FullDiskBackend, so the same
        // object can be used as both.
        _fullDiskBackend = (FullDiskBackend)matchBackend;
        _fullDiskBackend.Backend = _backend.Matches;
        // The match server and the backend share the clock. With a manual clock, the match
        // server's own time advances through Step, and short stages keep the races brief.
        _matchServer = new(new(LoopbackAddressChooser.ChooseRandom(), matchBackend, _clock)
        {
            HasManualClock = true,
            LapCount = 2,
            Log = _logLines.Add,
            StageDurations = new() { Setup = 3, Grid = 1, Lights = 1, KeepOpenAfterRaceSeconds = 5 },
        });
    }

    /// <summary>
    /// Logs in with a device name of its own, which gives the player an account, then puts him into
    /// the given series and connects a client. Series 0 makes him a beginner who may not join
    /// lobbies.
    /// </summary>
    private Friend AddPlayer(string name, int series = 1)
    {
        string? ticket = null;
        var id = ((LoginReply)_backend.HandleRequest(new LoginRequest($"device-{name}"), ref ticket).Reply!).PlayerId;
        // The series is set before the client connects, so the match server never sees the player
        // with his initial progress.
        _backend.RunAs(id,
            account =>
            {
                account.CareerProgress.Series = series;
                account.CareerProgress.Championship = account.Content.Series(series)!.Championships[0];
            });
        var friend = new Friend(id,
            new(_matchServer.Address, _matchServer.Certificate, id, ticket!, GameModes.PlayWithFriends,
                seed: _friends.Count));
        // Keeps only the latest answer to a join request. A test that sets its own handler turns
        // this off for that friend, and JoinLobby would no longer work for him.
        friend.Client.OnMessageReceived = (type, packet) =>
        {
            if (type == MessageType.GROUP_response_JoinGroup)
                friend.JoinStatus = packet.ReadBody<RSPJoinGroup>().response;
        };
        // Has to come before RunUntil, which updates only the clients in this list; otherwise the
        // new one would never get anywhere.
        _friends.Add(friend);
        RunUntil(() => friend.Client.CurrentStage == MatchServerClient.Stage.InFriendsRoom);
        return friend;
    }

    private void SendMessage(Friend who, MessageType type, object body) =>
        who.Client.SendMessage(_matchServer.Now, type, body);

    private Friend Open(string name, int series = 1)
    {
        var host = AddPlayer(name, series);
        SendMessage(host, MessageType.GROUP_command_CreateGroup, new ORDCreateGroup());
        // The room gets its ID with the server's answer, so the code and the lobby can be used
        // from here on.
        RunUntil(() => host.Client.Room.Id > 0);
        return host;
    }

    /// <summary>
    /// Asks until an answer arrives, and repeats the request after five seconds of game time
    /// without one. The answer can also be that the player is in the lobby already, which is how a
    /// lost player returns.
    /// </summary>
    private RSPJoinGroupStatus JoinLobby(Friend who, string code)
    {
        who.JoinStatus = null;
        while (who.JoinStatus == null)
        {
            SendMessage(who, MessageType.GROUP_command_JoinGroup, new ORDJoinGroup { groupUniqueCode = code });
            var again = _matchServer.Now + 5;
            RunUntil(() => who.JoinStatus != null || _matchServer.Now > again);
        }
        return who.JoinStatus!.Value;
    }

    /// <summary>
    /// Only sends the message. Wait for the slot's isReady before the host starts, because a start
    /// with an unready member is refused.
    /// </summary>
    private void SayReady(Friend who) => SendMessage(who, MessageType.GROUP_command_Ready,
        new ORDReadyPlayerGroup { groupID = who.Client.Room.Id, isPlayerReady = true });

    private void StartRace(Friend host) => SendMessage(host, MessageType.GROUP_command_StartRace,
        new ORDStartRaceGroup { groupID = host.Client.Room.Id });

    /// <summary>
    /// The condition is tested before each step, so one that already holds costs no time. The limit
    /// is in seconds of game time, and a test that exceeds it fails with the stages of all friends
    /// and the log.
    /// </summary>
    private void RunUntil(Func<bool> condition, double seconds = 900)
    {
        for (var end = _matchServer.Now + seconds; !condition();)
        {
            // Messages travel in real time while the clock is simulated. Without this pause, game
            // time could run far ahead of replies that are still on their way.
            _replyWaiter.PauseForReplies(_friends.Select(friend => friend.Client));
            Assert.True(_matchServer.Now < end,
                $"{string.Join(", ", _friends.Select(friend => friend.Client.CurrentStage))}\n{string.Join('\n', _logLines)}");
            // The clock and the server move by the same thirtieth of a second, so the backend's
            // dates and the match server's time stay together.
            _clock.ShiftTime(TimeSpan.FromSeconds(1 / 30.0));
            _matchServer.Step(1 / 30.0);
            foreach (var friend in _friends) friend.Client.Update(_matchServer.Now);
        }
    }

    /// <summary>
    /// Uses RunUntil with its default limit, so the duration has to stay below 900 seconds.
    /// </summary>
    private void RunSeconds(double seconds)
    {
        var end = _matchServer.Now + seconds;
        RunUntil(() => _matchServer.Now >= end);
    }

    /// <summary>
    /// Runs code in the backend in the player's name and returns its result. It bypasses the match
    /// server, so it shows what is really stored.
    /// </summary>
    private T QueryBackend<T>(string player, Func<ServerFunctionCall, T> query) => _backend.RunAs(player, query);

    [Fact]
    public void Friends_race_each_other_return_to_their_lobby_and_race_again()
    {
        // The host is created first, so he is the first in _friends, and the guest gets slot 1
        // when he joins.
        var (host, guest) = (Open("host"), AddPlayer("guest"));
        Assert.Equal(8, host.Client.Room.Code.Length);
        Assert.Equal(RSPJoinGroupStatus.Success, JoinLobby(guest, host.Client.Room.Code));
        var lobbyId = host.Client.Room.Id;

        // The steps depend on each other. The race makes the two friends, which the invitation
        // needs, and RaceAgain leaves its race running for LoseHostDuringRace.
        AgreeOnRace();
        RaceWithoutCostOrPay();
        ReturnToLobby();
        InviteTwice();
        RaceAgain();
        LoseHostDuringRace();
        // The host is no longer in _friends by now, so Dispose wouldn't reach his client.
        host.Client.Dispose();
        Assert.Empty(_logLines);

        void AgreeOnRace()
        {
            SendMessage(host, MessageType.GROUP_command_LobbyOptions,
                new ORDLobbyOptionsGroup
                    { groupID = lobbyId, options = new() { friendsOnly = true, performanceNormalized = .3f } });
            // The second argument of Setup is the circuit and the last one the length: 7 and 1 are
            // found again in the match below.
            SendMessage(host, MessageType.GROUP_command_RaceDetails,
                new ORDRaceDetailsGroup
                    { groupID = lobbyId, raceDetails = new PWFRaceDetails().Setup(false, 7, 0, 0, 1) });
            SendMessage(guest, MessageType.GROUP_command_Chat,
                new ORDChatGroup { groupID = lobbyId, chatMessageID = 1, chatOption = 2 });
            // The host can't start a race while a member isn't ready.
            StartRace(host);
            RunSeconds(1);
            // Read from the guest's copy, so this also shows that the host's choices reached the
            // other member.
            Assert.Equal((GroupState.Lobby, 7, true),
                (guest.Lobby.state, guest.Lobby.raceDetails.circuitName, guest.Lobby.lobbyOptions.friendsOnly));
            Assert.True(host.Client.ReceivedMessageCounts.ContainsKey(MessageType.GROUP_response_sync_Chat));
        }

        void RaceWithoutCostOrPay()
        {
            var previousCareerSnapshot = QueryBackend(host.Id, GetCareerSnapshot);
            Race(2);
            Assert.Equal((7, 1), (host.Client.Match!.name, host.Client.Match.raceLength));
            Assert.True(host.Client.Match.weatherCurve >= 0);
            // The clients can be home before the result is stored, so wait for the backend.
            RunUntil(() =>
                QueryBackend(host.Id, account => account.Player.Has(PrivateDataKeys.UnprocessedRaceResult)));
            RaceOutcome[] results = [QueryBackend(host.Id, GetOutcome), QueryBackend(guest.Id, GetOutcome)];
            // Each friend has two drivers, and the four of them fill the places 1 to 4 without a
            // gap or a tie. Both results must therefore come from the same race.
            Assert.Equal([1, 2, 3, 4], results.SelectMany(result => new[] { result.D1Pos, result.D2Pos }).Order());

            // A race with friends costs and pays nothing, but counts in the player's statistics.
            QueryBackend(host.Id, RaceResultProcessor.SettleLastRace);
            // Compared after the result was settled, because that is the moment when a
            // championship race would change balances or contracts.
            Assert.Equal(previousCareerSnapshot, QueryBackend(host.Id, GetCareerSnapshot));
            Assert.Equal(1, QueryBackend(host.Id, account => account.Player.Statistics["Races"]));
            // Nobody added a friend here; having raced together is enough. Without this entry the
            // invitations below would be refused.
            Assert.Equal(guest.Id,
                Assert.Single(QueryBackend(host.Id, account => new FriendFunctions(account).Friends_GetFriendsData()))
                    .PlayfabID);
        }

        // The lobby reserves a slot for a player who hasn't returned
        // from the race yet, so that nobody else can take it.
        void ReturnToLobby()
        {
            // The host returns first and alone, so the guest's slot can be seen while it is only
            // reserved.
            host.Client.ReturnToRoom();
            RunUntil(() => host.Lobby.state == GroupState.Lobby && host.Lobby.slots[1] is
                { status: GroupSlotStatus.PlayerReserved, isReady: false });
            guest.Client.ReturnToRoom();
            RunUntil(() => host.Lobby.slots[1].status == GroupSlotStatus.Player);
        }

        // A friend can be invited twice into the same lobby. The invitations have different IDs.
        void InviteTwice()
        {
            var invitationTimes = new HashSet<long>();
            for (var i = 0; i < 2; i++)
            {
                QueryBackend(host.Id, account => Invite(account, guest.Id, host.Client.Room.Code));
                // Single requires that the second invitation takes the place of the first, and the
                // set shows that it was sent at another time.
                invitationTimes.Add(Assert.Single(QueryBackend(guest.Id,
                    account => new FriendFunctions(account).PushNotifications_GetGroupInvitations())).Sent);
                // Without this second on the held clock, both invitations would carry the same
                // time.
                RunSeconds(1);
            }
            Assert.Equal(2, invitationTimes.Count);
        }

        void RaceAgain()
        {
            var first = host.Client.Match!.matchUuid;
            // A fee record that is left over from a cancelled race doesn't mean that the next race was cancelled.
            _backend.RunAs(host.Id,
                account => account.Player.Set(PrivateDataKeys.EntryFee,
                    new PaidFee { Mode = GameModes.PlayWithFriends }));
            Race(0);
            Assert.NotEqual(first, host.Client.Match!.matchUuid);
            Assert.False(QueryBackend(host.Id,
                account => new RaceEntryFunctions(account).Championship_HasRaceFeesToRefund()));
        }

        // The host's connection is lost during the race. The other
        // player finishes it, and immediately becomes the host.
        void LoseHostDuringRace()
        {
            // The host says no goodbye: his client simply stops being updated, while the race goes
            // on.
            _friends.Remove(host);
            RunUntil(() => guest.Client.CurrentStage == MatchServerClient.Stage.Home);
            guest.Client.ReturnToRoom();
            // Ten seconds are the limit for the change of hosts. The new host moves to slot 0, and
            // the lost one is found in slot 1.
            RunUntil(() => guest.Lobby.slots[0].playfabID == guest.Id, seconds: 10);
            Assert.Equal(GroupSlotStatus.PlayerDisconnected, guest.Lobby.slots[1].status);
        }

        // A positive number runs the race until both players are home again; zero stops as soon as
        // both are racing. The number isn't used for anything else.
        void Race(int places)
        {
            SayReady(guest);
            // The guest's message has to arrive first, or the server would refuse the start.
            RunUntil(() => host.Lobby.slots[1].isReady);
            StartRace(host);
            RunUntil(() => _friends.TrueForAll(friend =>
                friend.Client.CurrentStage
                == (places > 0 ? MatchServerClient.Stage.Home : MatchServerClient.Stage.Racing)));
        }

        static RaceOutcome GetOutcome(ServerFunctionCall account) =>
            account.Player.Get(PrivateDataKeys.UnprocessedRaceResult);

        // Written as JSON so that two snapshots can be compared by content. It covers what a race
        // could cost or pay: balances, materials, parts, experience, contracts and prize money.
        static string GetCareerSnapshot(ServerFunctionCall account) => Json.Write(new
        {
            Balances = account.Player.GetBalances(), account.Materials, account.Parts,
            XP = account.CurrentTeam.Drivers.Select(driver => account.Driver(driver.ItemId).State.XP),
            Contracts = account.CurrentTeam.Drivers.Select(driver =>
                account.Driver(driver.ItemId).State.ContractRaceCount),
            Prizes = account.Player.Statistics["PrizeMoney"],
        });
    }

    [Fact]
    public void A_player_who_buys_a_membership_in_his_lobby_may_race_there_alone()
    {
        var host = Open("host");
        Start();
        // Without a membership, the request of a lone host changes nothing.
        Assert.Equal(GroupState.Lobby, host.Lobby.state);
        // Set directly in the backend while the host stays in his lobby, so the same request has
        // to succeed without a new connection.
        _backend.RunAs(host.Id,
            account => account.Player.Tag(VipTagSerializer.CreateTag(new() { PlayerTag = "GOLD" }, null), true));
        Start();
        Assert.Equal(GroupState.Queue, host.Lobby.state);

        void Start()
        {
            StartRace(host);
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
    public void A_race_follows_the_safety_car_option_of_its_lobby(int series, bool hasSafetyCar)
    {
        var host = Open("host", series);
        // The membership lets the host start without a second player.
        _backend.RunAs(host.Id,
            account => account.Player.Tag(VipTagSerializer.CreateTag(new() { PlayerTag = "GOLD" }, null), true));
        SendMessage(host, MessageType.GROUP_command_LobbyOptions,
            new ORDLobbyOptionsGroup
                { groupID = host.Client.Room.Id, options = new() { virtualSafetyCarEnabled = hasSafetyCar } });
        StartRace(host);
        // The stage alone isn't enough: the race is looked at only after its first state has
        // reached the client.
        RunUntil(() => host.Client.CurrentStage == MatchServerClient.Stage.Racing && host.Client.LatestState != null);
        // Looks into the server's own race, since the option's effect is read from its safety car
        // director and not from a message.
        var race = _matchServer.MessageRouter.GetPlayerLocation(host.Id).Race!.Race.sessionManager;
        Assert.Equal(hasSafetyCar, race.raceDirector.safetyCarDirector.state != SafetyCarDirector.State.InActive);
    }

    [Fact]
    public void Friends_who_take_a_break_after_a_race_find_their_lobby_open()
    {
        var (host, guest) = (Open("host"), AddPlayer("guest"));
        JoinLobby(guest, host.Client.Room.Code);
        SayReady(guest);
        RunUntil(() => host.Lobby.slots[1].isReady);
        StartRace(host);
        RunUntil(() => _friends.TrueForAll(friend => friend.Client.CurrentStage == MatchServerClient.Stage.Home));
        // Both clients stay connected for ten minutes but don't ask to return to their room.
        RunSeconds(600);
        // InGroup_InLobby instead of Success means that the guest never lost his membership.
        Assert.Equal(RSPJoinGroupStatus.InGroup_InLobby, JoinLobby(guest, host.Client.Room.Code));
    }

    [Fact]
    public void Players_return_to_their_lobby_after_a_race_even_if_its_result_cannot_be_stored_yet()
    {
        var (host, guest) = (Open("host"), AddPlayer("guest"));
        JoinLobby(guest, host.Client.Room.Code);
        Start();
        RunUntil(() => _friends.TrueForAll(friend => friend.Client.CurrentStage == MatchServerClient.Stage.Racing));
        // Set only while the race is running, so the start works normally and storing the result
        // is what fails.
        _fullDiskBackend.IsDiskFull = true;
        RunUntil(() => _friends.TrueForAll(friend => friend.Client.CurrentStage == MatchServerClient.Stage.Home));
        var first = host.Client.Match!.matchUuid;

        foreach (var friend in _friends) friend.Client.ReturnToRoom();
        // Ten seconds are enough only if the lobby doesn't wait for the result to be stored.
        RunUntil(() => _friends.TrueForAll(friend => friend.Lobby.state == GroupState.Lobby
            && friend.Lobby.slots.Take(2).All(slot => slot.status == GroupSlotStatus.Player)), seconds: 10);
        Assert.Equal(RSPJoinGroupStatus.InGroup_InLobby, JoinLobby(guest, host.Client.Room.Code));

        // The friends start another race at once, but the first race's result still counts.
        Start();
        // The short stages would normally have led into the race well before these 20 seconds are
        // over. The second race has to wait as long as the first one's result isn't stored.
        RunSeconds(20);
        Assert.All(_friends, friend => Assert.NotEqual(MatchServerClient.Stage.Racing, friend.Client.CurrentStage));
        _fullDiskBackend.IsDiskFull = false;
        RunUntil(() => host.Client.CurrentStage == MatchServerClient.Stage.Racing);
        Assert.NotEqual(first, host.Client.Match!.matchUuid);
        // The second race has only just begun, so the results found here must be those of the
        // first one.
        Assert.All(_friends,
            friend => Assert.True(QueryBackend(friend.Id,
                account => account.Player.Has(PrivateDataKeys.UnprocessedRaceResult))));

        void Start()
        {
            SayReady(guest);
            RunUntil(() => host.Lobby.slots[1].isReady);
            StartRace(host);
            // Waits until the host has seen the start, so that the steps after this call don't
            // mistake the old lobby state for a new one.
            RunUntil(() => host.Lobby.state != GroupState.Lobby);
        }
    }

    [Fact]
    public void Only_the_host_controls_a_lobby_whatever_a_modified_game_sends()
    {
        var (host, guest) = (Open("host"), AddPlayer("guest"));
        var code = host.Client.Room.Code;
        var roomId = host.Client.Room.Id;
        JoinLobby(guest, code);
        // The circuit before the forbidden messages, to compare with afterwards.
        var race = host.Lobby.raceDetails.circuitName;
        SendMessage(guest, MessageType.GROUP_command_KickMember,
            new ORDKickGroupMember { groupID = roomId, playerPlayfabID = host.Id });
        SendMessage(guest, MessageType.GROUP_command_BanMember,
            new ORDBanGroupMember { groupID = roomId, playerPlayfabID = host.Id });
        // Chooses another circuit, kept between 0 and 19 by the remainder, so only the sender
        // gives the server a reason to ignore it.
        SendMessage(guest, MessageType.GROUP_command_RaceDetails,
            new ORDRaceDetailsGroup
                { groupID = roomId, raceDetails = new PWFRaceDetails().Setup(false, (race + 1) % 20, 0, 1, 1) });
        // The guest is ready, so a lack of readiness can't be what stops his attempt to start the
        // race.
        SayReady(guest);
        StartRace(guest);
        // The host may change the race, but not to circuit 99: his rights don't replace the check
        // of the values.
        SendMessage(host, MessageType.GROUP_command_RaceDetails,
            new ORDRaceDetailsGroup { groupID = roomId, raceDetails = new PWFRaceDetails().Setup(false, 99, 0, 1, 1) });
        RunSeconds(2);
        // Slot 0 still holds the host, so neither the kick nor the ban had any effect.
        Assert.Equal((GroupState.Lobby, race, host.Id),
            (host.Lobby.state, host.Lobby.raceDetails.circuitName, host.Lobby.slots[0].playfabID));
        Assert.Empty(_logLines);
    }

    [Theory]
    [InlineData(RaceSessionLength.Short)]
    [InlineData(RaceSessionLength.Medium)]
    [InlineData(RaceSessionLength.Long)]
    public void The_host_can_choose_every_length(RaceSessionLength length)
    {
        var host = Open("host");
        SendMessage(host, MessageType.GROUP_command_RaceDetails, new ORDRaceDetailsGroup
        {
            groupID = host.Client.Room.Id, raceDetails = new PWFRaceDetails().Setup(false, 7, 0, 1, (int)length)
        });
        RunSeconds(1);
        // The length is sent as an int and comes back as a short; both sides have to agree on the
        // number behind each enum value.
        Assert.Equal((7, (short)length), (host.Lobby.raceDetails.circuitName, host.Lobby.raceDetails.raceLength));
    }

    [Fact]
    public void A_player_who_was_kicked_out_of_a_lobby_may_come_back_but_not_one_who_was_banned()
    {
        var (host, guest) = (Open("host"), AddPlayer("guest"));
        var code = host.Client.Room.Code;
        var roomId = host.Client.Room.Id;
        JoinLobby(guest, code);
        SendMessage(host, MessageType.GROUP_command_KickMember,
            new ORDKickGroupMember { groupID = roomId, playerPlayfabID = guest.Id });
        // The guest has to hear of it before he asks again, or his request could be mixed up with
        // his old membership.
        RunUntil(() => guest.Client.ReceivedMessageCounts.ContainsKey(MessageType.GROUP_response_Kicked));
        Assert.Equal(RSPJoinGroupStatus.Success, JoinLobby(guest, code));
        SendMessage(host, MessageType.GROUP_command_BanMember,
            new ORDBanGroupMember { groupID = roomId, playerPlayfabID = guest.Id });
        RunUntil(() => guest.Client.ReceivedMessageCounts.ContainsKey(MessageType.GROUP_response_Banned));
        // The code is the same that worked after the kick, so only the ban can be the reason.
        Assert.Equal(RSPJoinGroupStatus.Failed_Banned, JoinLobby(guest, code));
        Assert.Equal("", QueryBackend(guest.Id, account => MatchBackend.GetRoomCode(account.Player)));
        Assert.Empty(_logLines);
    }

    [Fact]
    public void A_player_who_guesses_room_codes_has_to_wait_for_a_minute()
    {
        var code = Open("host").Client.Room.Code;
        var codeGuesser = AddPlayer("guesser");
        for (var i = 0; i < 5; i++)
            Assert.Equal(RSPJoinGroupStatus.Failed_GroupNotFound, JoinLobby(codeGuesser, "AAAAAA" + code[6..]));
        // After five wrong guesses even the right code gets the same answer, so the player can't
        // tell that he has found it.
        Assert.Equal(RSPJoinGroupStatus.Failed_GroupNotFound, JoinLobby(codeGuesser, code));
        // One second more than the minute for which he has to wait.
        RunSeconds(61);
        Assert.Equal(RSPJoinGroupStatus.Success, JoinLobby(codeGuesser, code));
        Assert.Empty(_logLines);
    }

    [Fact]
    public void Strangers_cannot_be_invited_into_a_lobby_and_beginners_cannot_join_one()
    {
        var (host, stranger) = (Open("host"), AddPlayer("stranger"));
        var code = host.Client.Room.Code;
        // These two have never raced together and so aren't friends. The refusal comes out of
        // RunAs as an exception.
        Assert.Throws<RefusedException>(() => QueryBackend(host.Id, account => Invite(account, stranger.Id, code)));
        // Series 0 is what makes this player a beginner; the code itself is valid.
        Assert.Equal(RSPJoinGroupStatus.Failed_PlayfabError, JoinLobby(AddPlayer("beginner", series: 0), code));
        Assert.Empty(_logLines);
    }

    /// <summary>
    /// Returns a value only because QueryBackend needs one. A refused invitation throws instead of
    /// returning false.
    /// </summary>
    private static bool Invite(ServerFunctionCall account, string who, string code)
    {
        new FriendFunctions(account).PushNotifications_SendGroupInvitationNotification(new()
            { groupUniqueCode = code, targetPlayfabID = who });
        return true;
    }

    [Fact]
    public void A_player_keeps_the_twenty_latest_invitations()
    {
        var guest = AddPlayer("guest");
        // One host more than the limit of 20. ToArray opens all lobbies before the first
        // invitation is sent; otherwise each would be opened only when the loop reaches it.
        var hosts = Enumerable.Range(0, 21).Select(i => Open($"host{i}")).ToArray();
        foreach (var host in hosts)
            QueryBackend(host.Id, account =>
            {
                // Entered by hand, since these players haven't raced each other and the invitation
                // would be refused.
                MatchBackend.GetFriends(account.Player).Add(new() { Id = guest.Id });
                return Invite(account, guest.Id, host.Client.Room.Code);
            });
        // The first host's invitation has dropped out, and the others are listed from the oldest
        // to the newest.
        Assert.Equal(hosts.Skip(1).Select(host => host.Id), QueryBackend(guest.Id, account =>
            new FriendFunctions(account).PushNotifications_GetGroupInvitations()
                .ConvertAll(invitation => invitation.SenderPlayfabID)));
    }

    [Fact]
    public void A_lobby_survives_the_loss_of_its_host_or_of_a_connection_but_not_of_all_its_players()
    {
        var host = Open("host");
        var code = host.Client.Room.Code;
        var lobbyId = host.Client.Room.Id;
        // With the host these are nine of ten players, which leaves the one free place for the
        // next step.
        Friend[] guests = [.. Enumerable.Range(0, 8).Select(i => AddPlayer($"guest{i}"))];
        foreach (var guest in guests) JoinLobby(guest, code);
        // Two players try to join the lobby, which has one free place.
        var (one, two) = (AddPlayer("one"), AddPlayer("two"));
        // Sent without JoinLobby, which would wait for the first answer. Here both requests have
        // to be under way at the same time.
        SendMessage(one, MessageType.GROUP_command_JoinGroup, new ORDJoinGroup { groupUniqueCode = code });
        SendMessage(two, MessageType.GROUP_command_JoinGroup, new ORDJoinGroup { groupUniqueCode = code });
        RunUntil(() => one.JoinStatus != null && two.JoinStatus != null);
        // Sorted, because it isn't certain which of the two gets the place.
        Assert.Equal([RSPJoinGroupStatus.Success, RSPJoinGroupStatus.Failed_GroupFull],
            new[] { one.JoinStatus!.Value, two.JoinStatus!.Value }.Order());

        // One member isn't ready yet.
        foreach (var friend in _friends.Where(friend => friend != guests[0])) SayReady(friend);
        // The lobby is full, so the only slot that isn't ready is that of the first guest.
        RunUntil(() => host.Lobby.slots.Count(slot => !slot.isReady) == 1);
        StartRace(host);
        RunSeconds(1);
        Assert.Equal(GroupState.Lobby, host.Lobby.state);

        // The host leaves during the countdown, which goes on without him.
        SayReady(guests[0]);
        RunUntil(() => host.Lobby.slots.All(slot => slot.isReady));
        StartRace(host);
        RunUntil(() => guests[0].Lobby.state == GroupState.Queue);
        SendMessage(host, MessageType.GROUP_command_LeaveLobby, new ORDLeaveGroupLobby { groupID = lobbyId });
        // The first guest moves up to slot 0 and is the host from now on, while the countdown
        // continues.
        RunUntil(() => guests[0].Lobby.slots[0].playfabID == guests[0].Id);
        // All members but one leave the lobby, so the race is called off.
        foreach (var friend in _friends.Where(friend => friend != guests[0]))
            SendMessage(friend, MessageType.GROUP_command_LeaveLobby, new ORDLeaveGroupLobby { groupID = lobbyId });
        RunUntil(() => guests[0].Lobby.state == GroupState.Lobby);

        // He comes back into slot 1, the first one after the new host.
        JoinLobby(guests[1], code);
        _friends.Remove(guests[1]); // his connection is lost
        RunSeconds(20);
        // After 20 seconds of silence the place is marked but still kept for him.
        Assert.Equal(GroupSlotStatus.PlayerDisconnected, guests[0].Lobby.slots[1].status);
        _friends.Add(guests[1]);
        // He is recognised as a member, not admitted as a new one, and gets his slot back.
        Assert.Equal(RSPJoinGroupStatus.InGroup_InLobby, JoinLobby(guests[1], code));
        RunUntil(() => guests[0].Lobby.slots[1].status == GroupSlotStatus.Player);

        // All members fall silent at once, while the three other players stay connected. After 70
        // seconds the lobby is gone, and its code with it.
        _friends.RemoveAll(guests.Contains);
        RunSeconds(70);
        Assert.Equal(RSPJoinGroupStatus.Failed_GroupNotFound, JoinLobby(two, code));
        // The guests are no longer in _friends, so their clients have to be disposed here.
        foreach (var guest in guests) guest.Client.Dispose();
        Assert.Empty(_logLines);
    }

    /// <summary>
    /// The server's own connection fails for a while. When it works again, the guest is heard a moment before the host.
    /// </summary>
    [Fact]
    public void Nobody_is_blamed_for_the_silence_of_a_whole_lobby()
    {
        var (host, guest) = (Open("host"), AddPlayer("guest"));
        JoinLobby(guest, host.Client.Room.Code);
        RunUntil(() => guest.Lobby.slots[1].status == GroupSlotStatus.Player);
        // With an empty list only the server goes on running, which for the lobby looks the same
        // as a failed connection.
        _friends.Clear();
        RunSeconds(40);
        _friends.Add(guest);
        // 20 seconds of silence are enough elsewhere to mark a player as disconnected. Here the
        // host has been silent for over 40 and must still count as present, because nobody was
        // heard in that time.
        RunSeconds(3);
        Assert.Equal((host.Id, GroupSlotStatus.Player),
            (guest.Lobby.slots[0].playfabID, guest.Lobby.slots[0].status));

        // The host doesn't come back, so the guest takes over.
        RunUntil(() => guest.Lobby.slots[0].playfabID == guest.Id, 40);
        // Put back only so that Dispose reaches his client.
        _friends.Add(host);
    }

    [Fact]
    public void A_player_who_waits_for_another_race_no_longer_holds_up_his_lobby()
    {
        var host = Open("host");
        var guest = AddPlayer("guest");
        JoinLobby(guest, host.Client.Room.Code);
        RunUntil(() => host.Lobby.slots[1].playfabID == guest.Id);
        // The guest's game has lost the lobby without being able to say so.
        QueryBackend(guest.Id, account =>
        {
            new RaceEntryFunctions(account).Championship_PayForRace(new() { GameMode = (int)GameModes.Exhibition });
            new RaceEntryFunctions(account).Championship_GoRacing(new() { GameMode = (int)GameModes.Exhibition });
            return true;
        });
        SendMessage(guest, MessageType.HUB_command_JoinQueue,
            new ORDQueueJoin { gameMode = (short)GameModes.Exhibition });
        // The slot goes to a bot and not to a disconnected player, so the host no longer has to
        // wait for the guest.
        RunUntil(() => host.Lobby.slots[1].status == GroupSlotStatus.Bot, 60);
    }

    /// <summary>The match server receives both requests before the backend has answered the first one.</summary>
    [Fact]
    public void A_player_who_asks_for_two_lobbies_in_a_row_enters_the_second_one()
    {
        var (first, second, guest) = (Open("first"), Open("second"), AddPlayer("guest"));
        // Sent without waiting, so that the request for the second lobby follows before this one
        // is answered.
        SendMessage(guest, MessageType.GROUP_command_JoinGroup,
            new ORDJoinGroup { groupUniqueCode = first.Client.Room.Code });
        Assert.Equal(RSPJoinGroupStatus.Success, JoinLobby(guest, second.Client.Room.Code));
        RunSeconds(1);
        // A join answer only holds a status and doesn't say which lobby it belongs to, so the
        // slots of both lobbies are compared.
        Assert.Equal(["", guest.Id], new[] { first, second }.Select(host => host.Lobby.slots[1].playfabID ?? ""));
        Assert.Equal(second.Client.Room.Code,
            QueryBackend(guest.Id, account => MatchBackend.GetRoomCode(account.Player)));
    }

    [Fact]
    public void A_choice_in_a_lobby_does_not_replace_a_newer_one_that_has_overtaken_it()
    {
        var host = Open("host");
        // Sends choice 2 before choice 1, as if the two had overtaken each other. Only choice 2
        // sets friendsOnly, so the option stays true if the server ignores the lower number that
        // arrives later.
        foreach (var choice in new[] { 2, 1 })
            SendMessage(host, MessageType.GROUP_command_LobbyOptions,
                new ORDLobbyOptionsGroup
                {
                    groupID = host.Client.Room.Id, options = new() { friendsOnly = choice == 2 }, choiceID = choice
                });
        RunSeconds(2);
        Assert.True(host.Lobby.lobbyOptions.friendsOnly);
    }

    /// <summary>
    /// A game repeats a chat line until the server confirms it, also after it has returned to its lobby.
    /// </summary>
    [Fact]
    public void A_chat_line_whose_confirmation_was_lost_appears_only_once()
    {
        var (host, guest) = (Open("host"), AddPlayer("guest"));
        JoinLobby(guest, host.Client.Room.Code);
        var chatLineTimes = new HashSet<long>();
        // Replaces the handler that records join answers, which does no harm because the host
        // never joins a lobby here. Lines are told apart by their server time, and the set ignores
        // a line that is merely sent again.
        host.Client.OnMessageReceived = (type, packet) =>
        {
            if (type == MessageType.GROUP_response_sync_Chat)
                chatLineTimes.UnionWith(packet.ReadBody<RSPChatSyncGroup>().chatUpdates
                    .Select(line => line.serverTimeMS));
        };
        for (var i = 0; i < 2; i++)
        {
            // Both rounds use chatMessageID 1, by which the server can recognise the repetition,
            // even after the guest has joined again in between.
            SendMessage(guest, MessageType.GROUP_command_Chat,
                new ORDChatGroup { groupID = host.Client.Room.Id, chatMessageID = 1, chatOption = 2 });
            // Lets a second pass between the rounds, so that a line accepted twice would get a
            // second time and be counted.
            RunSeconds(1);
            JoinLobby(guest, host.Client.Room.Code);
        }
        Assert.Single(chatLineTimes);
    }

    /// <summary>
    /// A player whose address has changed logs in again, and then asks for the race of his lobby like for any other.
    /// </summary>
    [Fact]
    public void A_player_who_logs_in_again_during_the_countdown_is_not_turned_away()
    {
        var (host, guest) = (Open("host"), AddPlayer("guest"));
        JoinLobby(guest, host.Client.Room.Code);
        SayReady(guest);
        RunUntil(() => host.Lobby.slots[1].isReady);
        StartRace(host);
        // The guest has to know of the countdown first, since the request below is meant to arrive
        // in the middle of it.
        RunUntil(() => guest.Lobby.state == GroupState.Queue);
        SendMessage(guest, MessageType.HUB_command_JoinQueue,
            new ORDQueueJoin { gameMode = (short)GameModes.PlayWithFriends });
        RunUntil(() => guest.Client.CurrentStage == MatchServerClient.Stage.Racing);
        // An answer of this type would turn him away; without one, he simply gets into the race.
        Assert.DoesNotContain(MessageType.HUB_response_JoinQueue, guest.Client.ReceivedMessageCounts.Keys);
    }

    /// <summary>
    /// The host starts the race while two guests have no connection. Both return during the countdown.
    /// One was ready before; the other only says so now.
    /// </summary>
    [Fact]
    public void Guests_whose_connection_returns_during_the_countdown_still_get_into_the_race()
    {
        var (host, guest, readyGuest, lateGuest) =
            (Open("host"), AddPlayer("guest"), AddPlayer("ready"), AddPlayer("late"));
        // Skips the host, who is the first in the list and already in his lobby.
        foreach (var friend in _friends.Skip(1)) JoinLobby(friend, host.Client.Room.Code);
        SayReady(guest);
        SayReady(readyGuest);
        // The two guests and the host, whose slot counts as ready without a message from him.
        RunUntil(() => host.Lobby.slots.Count(slot => slot.isReady) == 3);
        _friends.RemoveAll(friend => friend == readyGuest || friend == lateGuest);
        // Long enough for the server to notice that the two guests are gone. Only then can the
        // host start although one of them never said that he was ready.
        RunSeconds(20);
        StartRace(host);
        RunUntil(() => host.Lobby.state == GroupState.Queue);
        _friends.AddRange([readyGuest, lateGuest]);
        RunSeconds(6);
        // The guest who was ready before is taken into the countdown at once; the other one still
        // sees an open lobby until he says that he is ready.
        Assert.Equal(GroupState.Queue, readyGuest.Lobby.state);
        Assert.Equal(GroupState.Lobby, lateGuest.Lobby.state);
        SayReady(lateGuest);
        RunUntil(() => _friends.TrueForAll(friend => friend.Client.CurrentStage == MatchServerClient.Stage.Racing), 30);
    }

    /// <summary>
    /// On a bad connection, a game may never hear that the player has entered a lobby. It then gives up.
    /// </summary>
    [Fact]
    public void A_player_whose_game_does_not_know_that_he_is_in_a_lobby_is_removed_from_it()
    {
        var (host, guest) = (Open("host"), AddPlayer("guest"));
        SendMessage(guest, MessageType.GROUP_command_JoinGroup,
            new ORDJoinGroup { groupUniqueCode = host.Client.Room.Code });
        // One update sends the request off. The client isn't updated again, so it never processes
        // the answer.
        guest.Client.Update(_matchServer.Now);
        _friends.Remove(guest);
        // The server has let him in, although his game doesn't know it.
        RunUntil(() => host.Lobby.slots[1].playfabID == guest.Id, 10);
        // The slot is given up completely and becomes a bot's, so others don't wait for him.
        RunUntil(() => host.Lobby.slots[1].status == GroupSlotStatus.Bot, 70);
        guest.Client.Dispose();
    }

    public void Dispose()
    {
        // The clients go first, then the match server that uses the backend, then the backend. The
        // folder comes last, because the backend keeps its data there.
        _friends.ForEach(friend => friend.Client.Dispose());
        _matchServer.Dispose();
        _backend.Dispose();
        Directory.Delete(_careerFolder, recursive: true);
    }
}
