/*
 * Runs a backend and a match server in one process and plays scripted network clients against them
 * under a clock that stands still between steps. The constructor sets up the backend and server
 * before a test. A test usually gets an ID and ticket from LogInAndPay, hands them to AddClient,
 * and calls RunUntil, which moves the clock, steps the server and updates the clients in _clients
 * until a condition holds. Results are read from what the clients received, from the server's
 * router, or from the player's stored data through RunAs. Start must replace _matchServer before
 * AddClient is called, because a client takes the address and certificate from that field.
 */
using System.Net;
using System.Net.Sockets;
using Backend;
using Career;
using MatchServer;
using ServiceTool;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;
using Server = MatchServer.MatchServer;

namespace Tests;

/// <summary>
/// Tests a match server and its backend with players who only speak the
/// network protocol, without a game. The tests move the clock in steps.
/// </summary>
public sealed class MatchTests : IDisposable
{
    /// <summary>
    /// Holds the backend's data and, in the restart test, the match server's keys too. Dispose
    /// deletes it with its contents.
    /// </summary>
    private readonly string _testFolder = Directory.CreateTempSubdirectory("match-").FullName;
    /// <summary>
    /// The backend and the match servers share this clock, so one call of ShiftTime moves time for
    /// both.
    /// </summary>
    private readonly GameClock _clock = new();
    /// <summary>
    /// The backend and the match servers both append here. Some tests require it to stay empty, and
    /// RunUntil prints it when time runs out.
    /// </summary>
    private readonly List<string> _logLines = [];
    private readonly GameServer _backend;
    /// <summary>
    /// RunUntil updates the clients in this list and Dispose closes them. Taking a client out makes
    /// it fall silent, as if the game had vanished, and also leaves closing it to the test.
    /// </summary>
    private readonly List<MatchServerClient> _clients = [];
    private readonly ReplyWaiter _replyWaiter = new();
    private Server _matchServer;

    public MatchTests()
    {
        // The clock is held before the backend and the server are created, so both begin at the
        // same fixed time.
        _clock.Hold(new DateTimeOffset(2026, 3, 4, 10, 0, 0, TimeSpan.Zero));
        _backend = new(new(_testFolder) { Clock = _clock, Seed = 1, Log = _logLines.Add });
        _matchServer = Start();
    }

    /// <summary>
    /// Creates a server but doesn't store it, so a test can replace _matchServer or run a second
    /// server beside it on the same backend. The short stages keep the number of steps low. A
    /// caller who passes stageDurations replaces the whole set: what he leaves out, such as
    /// KeepOpenAfterRaceSeconds, doesn't come from the values used here.
    /// </summary>
    private Server Start(bool hasManualClock = true, string? serverKeyFolder = null,
        MatchStageDurations? stageDurations = null, int maxPlayers = 100) => new(
        new(LoopbackAddressChooser.ChooseRandom(), _backend.Matches, _clock)
        {
            HasManualClock = hasManualClock,
            LapCount = 3,
            Log = _logLines.Add,
            StageDurations = stageDurations ?? new() { Setup = 3, Grid = 1, Lights = 1, KeepOpenAfterRaceSeconds = 5 },
            KeyFolder = serverKeyFolder,
            MaxPlayers = maxPlayers,
        });

    /// <summary>Logs in a player, and pays his entry fee for an exhibition race.</summary>
    private (string Id, string Ticket) LogInAndPay(string name)
    {
        // The login starts without a ticket and HandleRequest fills it in. CallBackend captures
        // the same variable, so the login must come before both calls. The device name is built
        // from the player's name, so a second call with the same name logs in from the same
        // device.
        string? ticket = null;
        var (reply, error) = _backend.HandleRequest(new LoginRequest($"device-{name}", IsSeasoned: true), ref ticket);
        Assert.Null(error);
        CallBackend(server => server.Championship_PayForRace(new() { GameMode = (int)GameModes.Exhibition }));
        CallBackend(server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Exhibition }));
        return (((LoginReply)reply!).PlayerId, ticket!);

        void CallBackend(Action<IServerFunctions> function)
        {
            // A call can go wrong in two ways: the request itself fails, or it succeeds and the
            // reply carries a refusal. Both are checked, otherwise a refused payment would only
            // show up much later as a client that never races.
            var (done, failure) =
                _backend.HandleRequest(ServerRequestBuilder.FromCall(function).ToRequest(), ref ticket);
            Assert.Null(failure);
            Assert.Null(((FunctionReply)done!).GetRefusalReason());
        }
    }

    /// <summary>
    /// The ID and ticket are passed on unchecked, which lets a test combine one player's ID with
    /// another's ticket. The seed is the current length of the list, so the first client gets 0 and
    /// the second 1, and a test run is repeatable.
    /// </summary>
    private MatchServerClient AddClient((string Id, string Ticket) who, NetworkFaults? faults = null)
    {
        var client = new MatchServerClient(_matchServer.Address, _matchServer.Certificate, who.Id, who.Ticket,
            faults: faults, seed: _clients.Count);
        _clients.Add(client);
        return client;
    }

    /// <summary>
    /// Checks the condition before each step, so nothing moves if it already holds. The limit
    /// counts server time, not real time: the default of 900 seconds allows about 27,000 steps of
    /// 1/30 second before the test fails.
    /// </summary>
    private void RunUntil(Func<bool> condition, double seconds = 900)
    {
        for (var end = _matchServer.Now + seconds; !condition();)
        {
            // The packets travel over real sockets, which don't follow the held clock. The pause
            // therefore comes before time moves on.
            _replyWaiter.PauseForReplies(_clients);
            // The message lists the stage of each client and the log, which shows where a test got
            // stuck.
            Assert.True(_matchServer.Now < end,
                $"{string.Join(", ", _clients.Select(client => client.CurrentStage))}\n{string.Join('\n', _logLines)}");
            // The clock and the server must advance by the same amount, and the clock goes first.
            // The clients are updated last, with the server's new time.
            _clock.ShiftTime(TimeSpan.FromSeconds(1 / 30.0));
            _matchServer.Step(1 / 30.0);
            foreach (var client in _clients) client.Update(_matchServer.Now);
        }
    }

    private T GetPlayerData<T>(string player, PlayerDataKey<T> key) where T : new() =>
        _backend.RunAs(player, account => account.Player.Get(key));

    /// <summary>
    /// Looks only at whether the entry exists. Tests read a state from that: an EntryFee that is
    /// present hasn't been spent, and a missing playerInRaceFlag means that the backend no longer
    /// sends the player back to a race.
    /// </summary>
    private bool HasPlayerData(string player, PlayerDataKey key) =>
        _backend.RunAs(player, account => account.Player.Has(key));

    [Fact]
    public void Two_players_race_each_other_over_a_bad_connection()
    {
        var first = LogInAndPay("first");
        var second = LogInAndPay("second");
        var one = AddClient(first);
        // Only the second client has network faults. The exact number of acknowledgements further
        // down is checked on the first client.
        var two = AddClient(second, new(0.1, 0.1, 0.1));
        RunUntil(() => _clients.TrueForAll(client => client.CurrentStage == MatchServerClient.Stage.Racing));
        // Both clients must be in the same match with 10 teams. Each team has two cars, so 20
        // distinct grid positions mean that no position is given out twice.
        Assert.Equal((one.Match!.matchUuid, 10, 20), (two.Match!.matchUuid, one.RaceScheduleAndTeams!.playerData.Length,
            two.Grid!.SelectMany(team => new[] { team.car1QualifyingPosition, team.car2QualifyingPosition }).Distinct()
                .Count()));
        // By the time the race runs, the fee must be used up and the flag set that leads the
        // player's game back to the race.
        Assert.False(HasPlayerData(first.Id, PrivateDataKeys.EntryFee));
        Assert.True(GetPlayerData(first.Id, PlayerDataKeys.playerInRaceFlag).raceFlag);

        RunUntil(() => one.LatestState != null);
        // Cars are numbered by team: team t has the cars 2t and 2t + 1, so team 3 has 6 and 7.
        // This order goes to the second car of the player's own team.
        one.SendMessage(_matchServer.Now, MessageType.MATCH_order_SetStrategy, new MSG_ORDER_SetStrategy
        {
            orderID = 1,
            vehicleID = (short)(2 * one.Team + 1), engineMode = (short)EngineMode.Low,
            drivingStyle = (short)DrivingStyle.Conserve
        });
        // This order names a car of the other player's team, so it must have no effect. That is
        // why exactly one acknowledgement is expected below, although two orders were sent.
        one.SendMessage(_matchServer.Now, MessageType.MATCH_order_SetStrategy,
            new MSG_ORDER_SetStrategy { orderID = 2, vehicleID = (short)(2 * two.Team) });
        one.SendMessage(_matchServer.Now, MessageType.DEBUG_command_EndSession);
        RunUntil(() => one.LatestState!.carStates[2 * one.Team + 1]!.drivingStyle == (int)DrivingStyle.Conserve, 10);
        Assert.Equal(1, one.ReceivedMessageCounts[MessageType.MATCH_order_Acknowledgement]);

        RunUntil(() => _clients.TrueForAll(client => client.CurrentStage == MatchServerClient.Stage.Home));
        // The lower bound makes sure that the race really produced long datagrams. Without it, the
        // upper bound could hold simply because little was sent.
        Assert.All(_clients, client => Assert.InRange(client.LongestReceivedDatagramLength, 300, 508));
        // A client can be back on the home screen before the backend has stored the result, so the
        // test waits until the flags are gone before it reads the results.
        RunUntil(() => !HasPlayerData(first.Id, PlayerDataKeys.playerInRaceFlag)
            && !HasPlayerData(second.Id, PlayerDataKeys.playerInRaceFlag));
        var a = GetPlayerData(first.Id, PrivateDataKeys.UnprocessedRaceResult);
        var b = GetPlayerData(second.Id, PrivateDataKeys.UnprocessedRaceResult);
        // Two players with two cars each must fill four different positions, which wouldn't be
        // assured if the results came from separate races.
        Assert.Equal(4, new[] { a.D1Pos, a.D2Pos, b.D1Pos, b.D2Pos }.Distinct().Count());
        Assert.Equal(GameModes.Exhibition, a.Mode);
        Assert.Empty(_logLines);
    }

    /// <summary>
    /// The match server receives all three messages before the backend has answered the first
    /// one. The player may not enter the first race, because he has only paid for the second.
    /// </summary>
    [Fact]
    public void A_late_answer_to_a_cancelled_request_does_not_keep_a_player_out_of_his_next_race()
    {
        var (id, ticket) = LogInAndPay("undecided");
        // In this mode, the client doesn't join a queue by itself.
        var client = new MatchServerClient(_matchServer.Address, _matchServer.Certificate, id, ticket,
            GameModes.PlayWithFriends);
        _clients.Add(client);
        RunUntil(() => client.CurrentStage == MatchServerClient.Stage.InFriendsRoom);
        var answers = new List<RSPQueueJoinStatus>();
        // The handler is set before the first request goes out, so no answer can be missed.
        client.OnMessageReceived = (type, packet) =>
        {
            if (type == MessageType.HUB_response_JoinQueue) answers.Add(packet.ReadBody<RSPQueueJoin>().response);
        };
        // The three messages are sent without a server step in between, so the first request is
        // still open when it is cancelled. The wait of one second afterwards leaves time for a
        // late answer to arrive.
        Join(GameModes.Event);
        client.SendMessage(_matchServer.Now, MessageType.HUB_command_CancelQueue);
        Join(GameModes.Exhibition);
        RunSeconds(1);
        // The refusal for the unpaid Event race must not reach the client at all. It carries no
        // hint here of which request it belongs to, so the client could take it for the answer to
        // his second one.
        Assert.Equal([RSPQueueJoinStatus.Successfull], answers);

        void Join(GameModes mode) => client.SendMessage(_matchServer.Now, MessageType.HUB_command_JoinQueue,
            new ORDQueueJoin { gameMode = (short)mode });
    }

    [Fact]
    public void A_player_who_takes_his_fee_back_at_the_last_moment_does_not_cancel_the_race_for_others()
    {
        var who = LogInAndPay("fickle");
        var leavingClient = AddClient(who);
        var other = AddClient(LogInAndPay("faithful"));
        RunUntil(() => _clients.TrueForAll(client => client.CurrentStage == MatchServerClient.Stage.Queueing));
        // The refund goes directly to the backend while the match server still has the player in
        // its queue. The server can only find out when it tries to start the race.
        _backend.RunAs(who.Id, account => new RaceEntryFunctions(account).Championship_RefundRaceFees());
        RunUntil(() => other.CurrentStage == MatchServerClient.Stage.Racing);
        // The player without a fee must fail alone, and no trace of the match may remain in his
        // data, while the other one races.
        Assert.Equal((MatchServerClient.Stage.Failed, false),
            (leavingClient.CurrentStage, HasPlayerData(who.Id, PrivateDataKeys.CurrentMatch)));
    }

    [Fact]
    public void A_player_who_cancels_his_match_search_while_it_begins_stays_on_the_home_screen_and_keeps_his_fee()
    {
        var who = LogInAndPay("hasty");
        var client = AddClient(who);
        RunUntil(() => client.CurrentStage == MatchServerClient.Stage.JoiningQueue);
        // The cancellation is sent before the client has reached the Queueing stage, so joining
        // and cancelling overlap.
        client.SendMessage(_matchServer.Now, MessageType.HUB_command_CancelQueue);
        RunUntil(() => client.ReceivedMessageCounts.ContainsKey(MessageType.HUB_response_CancelQueue));
        // Without updates the client can't react any more, so only the server decides what happens
        // next. A lone player gets a match within 3 seconds, as another test requires, so 5
        // seconds would be enough for a wrongly kept entry to start a race and use up the fee.
        _clients.Clear();
        RunSeconds(5);
        Assert.True(HasPlayerData(who.Id, PrivateDataKeys.EntryFee));
    }

    [Fact]
    public void A_full_match_server_lets_players_in_one_after_the_other_even_if_replies_get_lost()
    {
        _matchServer.Dispose();
        _matchServer = Start(maxPlayers: 1);
        var presentClient = AddClient(LogInAndPay("present"));
        // The only place on the server is now taken. The client then vanishes, so newcomers have
        // to wait until the server gives the place away.
        RunUntil(() => _matchServer.MessageRouter.PlayerCount == 1);
        _clients.Remove(presentClient);
        presentClient.Dispose();

        var first = AddClient(LogInAndPay("first"));
        // A type leaves this set once a message of that type has been dropped, so each of the two
        // replies gets lost once. The client can only get in if the server's answers are repeated.
        first.MessagesToLose.UnionWith([MessageType.AUTH_response_LoginQueue, MessageType.AUTH_response_Success]);
        // The count falls from 2 to 1 when the first reply is lost, which shows that the server
        // has dealt with this login. Only then does the second player arrive, so the order in the
        // queue is certain.
        RunUntil(() => first.MessagesToLose.Count == 1);
        var second = AddClient(LogInAndPay("second"));
        RunUntil(() => _clients.TrueForAll(client => client.CurrentStage == MatchServerClient.Stage.InLoginQueue));
        // Within 80 seconds the server must free the vanished player's place and let the first one
        // in, in spite of the lost replies. The second must go on waiting, because the limit is
        // still one player.
        RunUntil(() => first.CurrentStage == MatchServerClient.Stage.Queueing, 80);
        Assert.Equal(MatchServerClient.Stage.InLoginQueue, second.CurrentStage);
    }

    [Fact]
    public void Players_who_wait_for_a_full_match_server_are_refused_when_it_is_about_to_stop()
    {
        _matchServer.Dispose();
        _matchServer = Start(maxPlayers: 1);
        var racingClient = AddClient(LogInAndPay("present"));
        RunUntil(() => racingClient.CurrentStage == MatchServerClient.Stage.Racing);
        var waitingClient = AddClient(LogInAndPay("waiting"));
        RunUntil(() => waitingClient.CurrentStage == MatchServerClient.Stage.InLoginQueue);

        _matchServer.RefuseNewRaces();
        // The first refusal to the waiting player gets lost, so he must be told again within the
        // 10 seconds allowed below. The late player covers the other case: he arrives when the
        // server already refuses races.
        waitingClient.MessagesToLose.Add(MessageType.AUTH_response_Error);
        var lateClient = AddClient(LogInAndPay("late"));
        RunUntil(() => waitingClient.CurrentStage == MatchServerClient.Stage.Failed
            && lateClient.CurrentStage == MatchServerClient.Stage.Failed, 10);
        Assert.Equal(MatchServerClient.Stage.Racing, racingClient.CurrentStage);
    }

    [Fact]
    public void A_player_does_not_wait_for_others_if_nobody_else_is_online()
    {
        var client = AddClient(LogInAndPay("alone"));
        RunUntil(() => client.CurrentStage == MatchServerClient.Stage.Queueing);
        // The limit of 3 seconds is the point of this test: the default limit would also accept a
        // server that waits a long time for opponents.
        RunUntil(() => client.Match != null, 3);
    }

    [Fact]
    public void A_player_who_has_vanished_from_the_queue_does_not_keep_later_ones_from_racing_each_other()
    {
        foreach (var name in new[] { "first", "second", "third", "vanished" })
        {
            var client = AddClient(LogInAndPay(name));
            RunUntil(() => client.CurrentStage == MatchServerClient.Stage.Queueing);
            // The last player gets no extra seconds, so he is taken out of the list when he has
            // only just begun to queue.
            if (name != "vanished") RunSeconds(5);
        }
        var vanishedClient = _clients[^1];
        // He gets no more updates but is closed only at the end of the test, so meanwhile the
        // server faces a client that is silent.
        _clients.Remove(vanishedClient);
        RunUntil(() => _clients.TrueForAll(client => client.Match != null), 10);

        var one = AddClient(LogInAndPay("late"));
        // The two late players arrive 2 seconds apart. They must still end up in the same match,
        // so the first of them may not be sent off alone or paired with the vanished player.
        RunSeconds(2);
        var two = AddClient(LogInAndPay("later"));
        RunUntil(() => one.Match != null && two.Match != null);
        Assert.Equal(one.Match!.matchUuid, two.Match!.matchUuid);
        vanishedClient.Dispose();
    }

    [Fact]
    public void A_race_starts_early_if_all_players_have_chosen_their_tyres()
    {
        _matchServer.Dispose();
        // The setup stage is far longer than the test waits: 10 seconds after the first choice and
        // at most 20 after the second make 30 of 100. A race that starts in that time can't have
        // been started by the countdown.
        _matchServer = Start(stageDurations: new() { Setup = 100, Qualifying = 2, Grid = 1, Lights = 1 });
        var one = AddClient(LogInAndPay("first"));
        var two = AddClient(LogInAndPay("second"));
        RunUntil(() => one.RaceScheduleAndTeams != null && two.RaceScheduleAndTeams != null);
        one.SendMessage(_matchServer.Now, MessageType.MATCH_command_Setup, new MSG_ORDER_Setup());
        RunSeconds(10);
        // One choice out of two isn't enough: after 10 seconds there must be no starting grid.
        Assert.Null(one.Grid);

        two.SendMessage(_matchServer.Now, MessageType.MATCH_command_Setup, new MSG_ORDER_Setup());
        RunUntil(() => one.LatestState != null && two.LatestState != null, 20);
    }

    [Fact]
    public void A_restarted_game_is_told_the_players_own_tyre_choice_but_not_that_of_others()
    {
        var first = LogInAndPay("first");
        var second = LogInAndPay("second");
        var (one, two) = (AddClient(first), AddClient(second));
        RunUntil(() => one.RaceScheduleAndTeams != null && two.RaceScheduleAndTeams != null);
        var wets = (short)SessionStrategy.TyreOption.Wets;
        one.SendMessage(_matchServer.Now, MessageType.MATCH_command_Setup,
            new MSG_ORDER_Setup { car2TyreOption = wets });
        // The clients may only be closed once the server has confirmed the choice. Otherwise the
        // message could be lost with the connection.
        RunUntil(() => one.ReceivedMessageCounts.ContainsKey(MessageType.MATCH_response_Setup));
        _clients.ForEach(client => client.Dispose());
        _clients.Clear();
        one = AddClient(first);
        two = AddClient(second);
        RunUntil(() => one.RaceScheduleAndTeams != null && two.RaceScheduleAndTeams != null);
        // Both clients look at the same team in their own copy of the race data. The owner must
        // see the wets he chose, and his opponent 0, so that he can't learn the choice before the
        // race.
        Assert.Equal((wets, 0), (GetTyresOfFirstPlayer(one), GetTyresOfFirstPlayer(two)));

        int GetTyresOfFirstPlayer(MatchServerClient receivingClient) =>
            receivingClient.RaceScheduleAndTeams!.playerData.Single(team => team.playerPlayfabID == first.Id)
                .car2TyreOption;
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)] // the player was away, and comes back before the start lights
    public void Tyre_choices_that_arrive_after_the_countdown_are_still_fitted(bool hasReceivedStartingGrid)
    {
        var client = AddClient(LogInAndPay("slow"));
        // Without the starting grid, the test waits until 1.5 seconds after the setup stage. The
        // server's time is in seconds and setupEndTimeSynced in milliseconds, so an end at 63,000
        // means waiting until the server's time has passed 64.5.
        RunUntil(() =>
            hasReceivedStartingGrid
                ? client.Grid != null
                : client.RaceScheduleAndTeams is { } raceData
                && _matchServer.Now * 1000 > raceData.setupEndTimeSynced + 1500);
        client.SendMessage(_matchServer.Now, MessageType.MATCH_command_Setup,
            new MSG_ORDER_Setup
            {
                car1TyreOption = (short)SessionStrategy.TyreOption.Wets,
                car2TyreOption = (short)SessionStrategy.TyreOption.Intermediates
            });
        RunUntil(() => client.LatestState != null);
        // The choice and the fitted tyre use different enums, so the expected values are
        // compounds, not the options that were sent. Different tyres for the two cars would reveal
        // a mix-up between them.
        Assert.Equal([(int)TyreSet.Compound.Wet, (int)TyreSet.Compound.Intermediate],
            new[] { 0, 1 }.Select(car => client.LatestState!.carStates[2 * client.Team + car]!.tyreCompound));
    }

    [Fact]
    public void A_race_ends_at_once_if_all_players_have_left_it()
    {
        var first = LogInAndPay("first");
        var second = LogInAndPay("second");
        var (one, two) = (AddClient(first), AddClient(second));
        RunUntil(() => one.LatestState != null && two.LatestState != null);
        foreach (var (who, client) in new[] { (first, one), (second, two) })
        {
            // In the second round this also shows that the first player's departure hasn't taken
            // the other one out of the race.
            Assert.NotNull(_matchServer.MessageRouter.GetPlayerLocation(who.Id).Race);
            client.SendMessage(_matchServer.Now, MessageType.MATCH_order_QuitGame,
                new MSG_ORDER_QuitGame { orderID = 1 });
            // A player who has given up can enter another race at once.
            RunUntil(() => _matchServer.MessageRouter.GetPlayerLocation(who.Id).Race == null, 1);
        }
        // One second is far too short to drive the remaining laps, so the match must have been
        // dropped because nobody is left in it.
        RunUntil(() => _matchServer.MessageRouter.Matches.Count == 0, 1);
        // Players who gave up get no result.
        Assert.Equal((false, false),
            (HasPlayerData(first.Id, PrivateDataKeys.UnprocessedRaceResult),
                HasPlayerData(second.Id, PrivateDataKeys.CurrentMatch)));
    }

    [Fact]
    public void A_smiley_reaches_the_other_player_only_once()
    {
        var one = AddClient(LogInAndPay("first"));
        var two = AddClient(LogInAndPay("second"));
        RunUntil(() => _clients.TrueForAll(client => client.CurrentStage == MatchServerClient.Stage.Racing));
        one.SendMessage(_matchServer.Now, MessageType.CHAT_command_SetChatEntry,
            new MSG_Chat_SetChatEntry { chatEntry = 2 });
        // The second player may only ask once the smiley is known to the server, or his first
        // reply could be empty.
        RunUntil(() => one.ReceivedMessageCounts.ContainsKey(MessageType.CHAT_acknowledgement_SetChatEntry));
        var receivedSmileys = new List<(int, int)>();
        var last = 0L;
        var replyCount = 0;
        two.OnMessageReceived = (type, packet) =>
        {
            if (type != MessageType.CHAT_response_SyncChatData) return;
            var chatUpdate = packet.ReadBody<RSP_Chat_SyncChatData>();
            // The time of each reply is sent back with the next request. The first request sends 0
            // and gets the smiley. The second sends the time of the first reply, so it must bring
            // nothing new and the list keeps its single entry.
            last = chatUpdate.serverTime;
            replyCount++;
            receivedSmileys.AddRange(chatUpdate.chatData.Select(smiley => ((int)smiley.teamID, (int)smiley.chatEntry)));
        };
        for (var i = 1; i <= 2; i++)
        {
            two.SendMessage(_matchServer.Now, MessageType.CHAT_command_SyncChatData,
                new MSG_Chat_SyncChatData { lastServerTime = last });
            RunUntil(() => replyCount == i, 5);
            Assert.Equal([(one.Team, 2)], receivedSmileys);
        }
    }

    [Fact]
    public void A_player_who_comes_back_returns_to_his_race()
    {
        var who = LogInAndPay("alone");
        var firstClient = AddClient(who);
        RunUntil(() => firstClient.LatestState != null);
        _clients.Remove(firstClient);
        firstClient.Dispose();
        // The race goes on for 16 seconds without a client, long enough to show that a player's
        // absence doesn't end it.
        RunSeconds(16);

        // Deletes the entry that makes the player's game return to his race. The race is
        // still running, so the backend must say so when the game asks for the result, and
        // when the player wants to pay for another race. It must also restore the entry.
        _backend.RunAs(who.Id, account => account.Player.Remove(PlayerDataKeys.playerInRaceFlag));
        Assert.True(_backend.RunAs(who.Id, account => new PostRaceFunctions(account).PostRace_GetResultState())
            .IsInMatch);
        Assert.True(_backend.RunAs(who.Id,
            account => new RaceEntryFunctions(account).Championship_PayForRace(new()
                { GameMode = (int)GameModes.Exhibition })).IsInMatch);
        Assert.True(GetPlayerData(who.Id, PlayerDataKeys.playerInRaceFlag).raceFlag);

        var secondClient = AddClient(who);
        RunUntil(() => secondClient.LatestState != null);
        // While the player's game loads, the computer controls his cars.
        Assert.Equal(MatchServerClient.Stage.Racing, secondClient.CurrentStage);
        // The same match ID and a lap time above zero show that the player is back in the running
        // race and not in a new one.
        Assert.Equal(firstClient.Match!.matchUuid, secondClient.Match!.matchUuid);
        Assert.True(secondClient.LatestState!.carStates[0]!.currentLapTime > 0);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)] // the player gives up before the cars are set up
    public void A_player_who_gives_up_while_disconnected_from_the_match_server_is_not_sent_back_to_that_race(
        bool hasGivenUpBeforeCarSetup)
    {
        var who = LogInAndPay("torn");
        var firstClient = AddClient(who);
        var other = AddClient(LogInAndPay("faithful"));
        RunUntil(() => _clients.TrueForAll(client =>
            hasGivenUpBeforeCarSetup ? client.RaceScheduleAndTeams != null : client.LatestState != null));
        _clients.Remove(firstClient);
        firstClient.Dispose();
        // The player's game reports to the backend, but not to the match server, that he gives up.
        Assert.NotNull(_backend.RunAs(who.Id, MatchBackend.LeaveMatch));
        // The same name logs in the same player again and pays another fee. He must get a new
        // race, although his old one is still running for the opponent.
        var secondClient = AddClient(LogInAndPay("torn"));
        RunUntil(() => secondClient.LatestState != null && other.LatestState != null);
        Assert.NotEqual(firstClient.Match!.matchUuid, secondClient.Match!.matchUuid);
        RunSeconds(2);
        // The old match still exists, because the other player is in it. The first car of the team
        // that was given up must now be driven by the computer.
        var left = _matchServer.MessageRouter.Matches.Single(match =>
            match.RaceSettingsMessage.matchUuid == firstClient.Match.matchUuid);
        Assert.True(left.Race.vehicleManager.vehicles[2 * firstClient.Team].player.LetAIDecisionMaking());
    }

    [Fact]
    public void A_match_server_can_run_on_its_own_threads()
    {
        _matchServer.Dispose();
        // The clock must run freely before the new server starts, because that server advances by
        // itself. RunUntil can't be used here, since it shifts the clock and steps the server.
        _clock.Release();
        _matchServer = Start(hasManualClock: false);
        var client = AddClient(LogInAndPay("live"));
        // Nobody sets this event, so waiting on it is simply a pause of 5 milliseconds between two
        // updates of the client.
        using var neverSetEvent = new ManualResetEventSlim();
        for (var end = _matchServer.Now + 600; client.LatestState == null; neverSetEvent.Wait(5))
        {
            Assert.True(_matchServer.Now < end, $"{client.CurrentStage}\n{string.Join('\n', _logLines)}");
            client.Update(_matchServer.Now);
        }
        // Closing the match server runs the race to its end without the player. The computer then controls
        // his cars, and calls them to the pits. So the result must contain pit stops.
        _matchServer.Dispose();
        Assert.False(HasPlayerData(GetPlayerId(client), PlayerDataKeys.playerInRaceFlag));
        Assert.NotEqual(0,
            GetPlayerData(GetPlayerId(client), PrivateDataKeys.UnprocessedRaceResult).Pits);
        Assert.Empty(_logLines);
    }

    [Fact]
    public void A_match_server_that_is_closed_finishes_its_races()
    {
        (string Id, string Ticket)[] players = [LogInAndPay("first"), LogInAndPay("second")];
        // The second player logs in only when the first is already racing. So they get two
        // separate races, and closing the server has to finish both.
        foreach (var player in players)
        {
            var client = AddClient(player);
            RunUntil(() => client.LatestState != null);
        }
        Assert.Equal(2, _matchServer.MessageRouter.Matches.Distinct().Count());
        // The test takes no more steps after this, so the results must be written before Dispose
        // returns. The clean-up after the test disposes of the same server again, so a second call
        // must be harmless.
        _matchServer.Dispose();
        Assert.All(players,
            player => Assert.True(HasPlayerData(player.Id, PrivateDataKeys.UnprocessedRaceResult)));
    }

    [Fact]
    public void A_driver_who_is_signed_during_a_race_is_not_treated_as_having_driven_it()
    {
        var who = LogInAndPay("restless");
        var client = AddClient(who);
        RunUntil(() => client.LatestState != null);
        // The player has lost his connection and is back on the home screen, where he changes his team during the race.
        var (racingDriver, signed) = _backend.RunAs(who.Id, account =>
        {
            var drivers = new DriverFunctions(account);
            // The ID is read before the contract is signed, because afterwards the new driver is
            // in this place.
            var replacedDriver = account.CurrentTeam.Drivers[0].ItemId;
            account.Player.Earn(CurrencyType.Money, 100_000);
            // Picks a driver whom the player owns and has unlocked, and who isn't assigned to a
            // car yet. First throws if there is none, which fails the test here and not at the
            // signing.
            var free = account.Content.Cards.Drivers.First(driver => account.Player.HasItem(driver.ID)
                && account.CareerProgress.IsItemUnlocked(account.Content, driver)
                && !CarAssignments.IsCardAssignedToCar(account.CurrentTeam, driver.ID)).ID;
            account.Driver(free).State.DealPoint = 1;
            drivers.Driver_OfferContract(new() { DriverID = free, Option0 = 1, Option1 = 4, Option2 = 1 });
            drivers.Driver_HireDriver(new() { DriverID = free, DriverToReplaceID = replacedDriver });
            return (replacedDriver, free);
        });
        // The counts are taken after the signing, so that only the settling of the race can change
        // them.
        var previousContractRaceCounts = _backend.RunAs(who.Id,
            account => (Left: account.Driver(racingDriver).State.ContractRaceCount,
                account.Driver(signed).State.ContractRaceCount));
        RunUntil(() => HasPlayerData(who.Id, PrivateDataKeys.UnprocessedRaceResult));
        var result = _backend.RunAs(who.Id, RaceResultProcessor.SettleLastRace);
        Assert.Equal(racingDriver, result.DriverResults[0].ID);
        // The race must count against the contract of the driver who drove it, and only his. If
        // the counts were 5 and 4 before, they must be 4 and 4 afterwards.
        Assert.Equal((previousContractRaceCounts.Left - 1, previousContractRaceCounts.ContractRaceCount),
            _backend.RunAs(who.Id,
                account => (account.Driver(racingDriver).State.ContractRaceCount,
                    account.Driver(signed).State.ContractRaceCount)));
    }

    /// <summary>
    /// Returns the first team that isn't run by a bot. That is the client's own player only in a
    /// race with a single human, as in the test that calls it.
    /// </summary>
    private static string GetPlayerId(MatchServerClient client) =>
        client.RaceScheduleAndTeams!.playerData.First(team => !team.isBot).playerPlayfabID;

    /// <summary>
    /// Stops at the first step that lies beyond the given time, so it runs slightly longer than
    /// asked. It goes through RunUntil and its default limit, so it can't cover 900 seconds or
    /// more.
    /// </summary>
    private void RunSeconds(double seconds)
    {
        var startTime = _matchServer.Now;
        RunUntil(() => _matchServer.Now - startTime > seconds);
    }

    [Fact]
    public void A_failure_of_the_match_server_costs_no_player_his_fee()
    {
        var who = LogInAndPay("unlucky");
        var client = AddClient(who);
        RunUntil(() => client.CurrentStage == MatchServerClient.Stage.Racing);
        // The server's machine has slept for an hour, so the race has been paused.
        _clock.Hold(_clock.GetUtcNow().AddHours(1));
        Assert.False(_backend.RunAs(who.Id,
            account => new RaceEntryFunctions(account).Championship_HasRaceFeesToRefund()));
        // The match server is killed: it no longer reports to the backend, and another one takes over.
        _clock.ShiftTime(TimeSpan.FromSeconds(20));
        // From here on only this server is stepped, so the first one sends no more reports. Both
        // use the same backend, which is how the new one can clear up the race the old one left
        // behind.
        using var other = Start();
        // The reports may also be missing because the storage failed, so
        // the backend waits a moment for all servers to report again.
        for (var i = 0; i < 2; i++)
        {
            _clock.ShiftTime(TimeSpan.FromSeconds(8));
            other.Step(8);
        }
        Assert.True(_backend.RunAs(who.Id,
            account => new RaceEntryFunctions(account).Championship_HasRaceFeesToRefund()));
        Assert.False(HasPlayerData(who.Id, PlayerDataKeys.playerInRaceFlag));
    }

    [Fact]
    public void A_race_that_fails_is_refunded_and_does_not_disturb_other_races()
    {
        var who = LogInAndPay("unlucky");
        var client = AddClient(who);
        RunUntil(() => client.CurrentStage == MatchServerClient.Stage.Racing);
        // The second player joins when the first is already racing, so he gets a race of his own,
        // which must survive the failure of the other.
        var other = AddClient(LogInAndPay("lucky"));
        RunUntil(() => other.CurrentStage == MatchServerClient.Stage.Racing);
        // Breaks the first race from the inside, so that it fails in one of the next steps. The
        // player must be told within 20 seconds and get his fee back.
        _matchServer.MessageRouter.GetPlayerLocation(who.Id).Race!.Race.sessionManager.ClearReferences();
        RunUntil(() => client.CurrentStage == MatchServerClient.Stage.Failed, 20);
        Assert.True(_backend.RunAs(who.Id,
            account => new RaceEntryFunctions(account).Championship_HasRaceFeesToRefund()));
        RunUntil(() => other.CurrentStage == MatchServerClient.Stage.Home);
    }

    [Fact]
    public void A_match_server_without_players_writes_nothing_to_the_database()
    {
        var previousReport = Read();
        for (var i = 0; i < 3; i++)
        {
            // Three steps of 6 seconds give the server 18 seconds in which it could write a new
            // report. The stored text must be the same as before.
            _clock.ShiftTime(TimeSpan.FromSeconds(6));
            _matchServer.Step(6);
        }
        Assert.Equal(previousReport, Read());

        // Reads the raw stored value, so any change in the report would show. Single also requires
        // that there is exactly one such entry.
        string Read() => _backend.Storage.Transaction(session =>
            session.Query("SELECT value FROM meta WHERE key LIKE 'matchserver/%'", row => row.GetString(0))).Single();
    }

    [Fact]
    public void A_match_server_that_is_retiring_starts_no_race_but_finishes_the_running_ones()
    {
        var client = AddClient(LogInAndPay("early"));
        RunUntil(() => client.CurrentStage == MatchServerClient.Stage.Racing);
        _matchServer.RefuseNewRaces();
        var latePlayer = LogInAndPay("late");
        var refused = AddClient(latePlayer);
        RunUntil(() => refused.CurrentStage == MatchServerClient.Stage.Failed, 20);
        Assert.True(HasPlayerData(latePlayer.Id, PrivateDataKeys.EntryFee));
        // Also stops when the last race is gone, so if the player isn't brought home by then, the
        // next check fails at once and not after 900 seconds.
        RunUntil(() =>
            client.CurrentStage == MatchServerClient.Stage.Home || !_matchServer.MessageRouter.HasActiveRaces);
        Assert.Equal(MatchServerClient.Stage.Home, client.CurrentStage);
        RunUntil(() => !_matchServer.MessageRouter.HasActiveRaces, 30);
    }

    [Fact]
    public void Players_with_a_stolen_ID_are_rejected_and_random_packets_do_no_harm()
    {
        var honestPlayerLogin = LogInAndPay("honest");
        var thiefLogin = LogInAndPay("other");
        // A thief sends another player's ID with his own ticket.
        var thiefClient = AddClient((honestPlayerLogin.Id, thiefLogin.Ticket));
        RunUntil(() => thiefClient.CurrentStage == MatchServerClient.Stage.Failed, 10);
        _clients.Clear();

        var client = AddClient(honestPlayerLogin);
        RunUntil(() => client.CurrentStage == MatchServerClient.Stage.Racing);
        var random = new Random(1);
        for (var i = 0; i < 500; i++)
        {
            var randomBytes = new byte[random.Next(0, 600)];
            random.NextBytes(randomBytes);
            // The first byte is the packet type. Random types from 0 to 5, followed by a zero,
            // make the packets look like real ones at the start, so more than the first check is
            // exercised. Packets of 0 or 1 byte have no room for this and are sent as they are.
            if (randomBytes.Length > 1) (randomBytes[0], randomBytes[1]) = ((byte)random.Next(6), 0);
            client.Send(_matchServer.Now, randomBytes);
        }
        RunUntil(() => client.CurrentStage == MatchServerClient.Stage.Home);
        Assert.Empty(_logLines);
    }

    [Fact]
    public void A_player_who_sends_invalid_messages_neither_ends_a_race_nor_fills_the_log()
    {
        var client = AddClient(LogInAndPay("rubbish"));
        RunUntil(() => client.CurrentStage == MatchServerClient.Stage.Racing);
        // The match is remembered now, because the test needs it at the end, when the server may
        // no longer list it.
        var match = Assert.Single(_matchServer.MessageRouter.Matches);
        for (var i = 0; i < 300; i++)
        {
            // The messages are wrong in three ways: a body with a missing text and another type
            // inside, a body that belongs to a different order, and a request with no body.
            client.SendMessage(_matchServer.Now, MessageType.PING_Extended,
                new PingExtendedMessage { messageType = MessageType.PING_Resources, message = null! },
                shouldWrapInNetworkMessage: false);
            client.SendMessage(_matchServer.Now, MessageType.MATCH_order_PitVehicle, new MSG_ORDER_CancelPit());
            client.SendMessage(_matchServer.Now, MessageType.HUB_command_JoinQueue, shouldWrapInNetworkMessage: true);
            // The server gets time to work after every tenth round, which makes 30 pauses of 0.2
            // seconds, so the 900 messages arrive in batches while the race runs.
            if (i % 10 == 0) RunSeconds(.2);
        }
        RunUntil(() => client.CurrentStage == MatchServerClient.Stage.Home);
        // Invalid messages must leave a trace in the log, but 900 of them may not cause more than
        // 50 lines.
        Assert.InRange(_logLines.Count, 1, 50);
        RunUntil(() => match.IsClosed, 20);
    }

    [Fact]
    public void An_attacker_who_overhears_a_player_can_neither_play_as_him_nor_keep_others_out()
    {
        var overheardPackets = new List<byte[]>();
        var client = AddClient(LogInAndPay("overheard"));
        // Recording starts before the client connects, so that the handshake packets are included.
        client.OnDatagramSent = overheardPackets.Add;
        RunUntil(() => client.LatestState != null);

        // The first attacker has an IP address of his own. The second one shares his address with two
        // honest players: the one whose packets were overheard, and one who joins during the attack.
        using Socket socketAtOtherAddress = Attack(new([127, 0, 0, 66])),
            socketAtPlayersAddress = Attack(IPAddress.Loopback);
        var server = new IPEndPoint(_matchServer.Address, DatagramSocket.Port);
        byte[][] loginPackets = [.. overheardPackets.Where(bytes => bytes[0] == (byte)ClientPacketType.Handshake)];
        var messagePacket = overheardPackets.Last(bytes => bytes[0] == (byte)ClientPacketType.NetworkMessage);
        client.OnDatagramSent = null;
        var lateClient = AddClient(LogInAndPay("late"));
        var random = new Random(1);
        RunUntil(() =>
        {
            // The condition also does the sending. RunUntil checks it once per step, so the flood
            // goes on until the late player is racing or 60 seconds have passed.
            foreach (var loginPacket in loginPackets) socketAtOtherAddress.SendTo(loginPacket, server);
            var randomPacket = new byte[258];
            for (var i = 0; i < 20; i++)
            {
                random.NextBytes(randomPacket);
                (randomPacket[0], randomPacket[1]) = ((byte)ClientPacketType.Handshake, 0);
                socketAtPlayersAddress.SendTo(randomPacket, server);
                // Sends random data that seems to come from the player. The attacker can copy
                // the number of the player's session, because it isn't encrypted.
                messagePacket.AsSpan(0, 10).CopyTo(randomPacket);
                // The buffer is used twice per round, first as a handshake and then with the 10
                // copied bytes at its start. The first packet must therefore be sent before the
                // copy. The rest, 64 bytes, stays random.
                socketAtOtherAddress.SendTo(randomPacket.AsSpan(0, 10 + 64), server);
                // With 20 rounds this makes 400 health requests for each step, on top of the other
                // packets.
                for (var requestIndex = 0; requestIndex < 20; requestIndex++)
                    socketAtOtherAddress.SendTo([(byte)ClientPacketType.ServiceHealth, 0], server);
            }
            return lateClient.CurrentStage == MatchServerClient.Stage.Racing;
        }, 60);
        // If the forged packets had ended the player's session, the server would have asked his
        // client to log in again.
        Assert.DoesNotContain(MessageType.HUB_response_RequestAuth, client.ReceivedMessageCounts.Keys);
        RunUntil(() =>
        {
            // The attackers send so many packets that the player's order
            // may get lost, so it is repeated. The real game does the same.
            client.SendMessage(_matchServer.Now, MessageType.MATCH_order_SetStrategy,
                new MSG_ORDER_SetStrategy { orderID = 1, vehicleID = (short)(2 * client.Team) });
            return client.ReceivedMessageCounts.ContainsKey(MessageType.MATCH_order_Acknowledgement);
        }, 5);
        RunUntil(() => _clients.TrueForAll(client => client.CurrentStage == MatchServerClient.Stage.Home));
    }

    [Fact]
    public void An_overheard_login_does_not_work_after_a_restart_of_the_match_server()
    {
        var who = LogInAndPay("overheard");
        var overheardLogins = new List<byte[]>();
        for (var start = 0; start < 2; start++)
        {
            _matchServer.Dispose();
            // Both rounds use the same key folder, so the second server isn't protected merely by
            // having different keys from the first.
            _matchServer = Start(serverKeyFolder: _testFolder);
            using var attackSocket = Attack(IPAddress.Loopback);
            // The list is still empty in the first round, which only records a login. The second
            // round replays it to the restarted server, and after 3 seconds no player may be
            // counted.
            foreach (var loginPacket in overheardLogins)
                attackSocket.SendTo(loginPacket, new IPEndPoint(_matchServer.Address, DatagramSocket.Port));
            var endTime = _matchServer.Now + 3;
            RunUntil(() => _matchServer.Now > endTime);
            Assert.Equal(0, _matchServer.MessageRouter.PlayerCount);

            // The attacks don't keep the player himself from logging in.
            var client = AddClient(who);
            client.OnDatagramSent = bytes =>
            {
                if (bytes[0] == (byte)ClientPacketType.Handshake) overheardLogins.Add(bytes);
            };
            RunUntil(() => _matchServer.MessageRouter.PlayerCount == 1);
            // The client must be gone before the next round, where a count of 0 is expected as
            // long as only replayed packets arrive.
            _clients.Remove(client);
            client.Dispose();
        }
    }

    private static Socket Attack(IPAddress from)
    {
        var socket = new Socket(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp);
        // Port 0 lets the system choose a free port, so several of these sockets can be open at
        // the same address.
        socket.Bind(new IPEndPoint(from, 0));
        return socket;
    }

    public void Dispose()
    {
        // The order matters. Closing the match server finishes its races and stores the results,
        // so the backend must still be open. The folder goes last, because the backend keeps its
        // data there.
        _clients.ForEach(client => client.Dispose());
        _matchServer.Dispose();
        _backend.Dispose();
        Directory.Delete(_testFolder, recursive: true);
    }
}
