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
    private readonly string _folder = Directory.CreateTempSubdirectory("match-").FullName;
    private readonly GameClock _clock = new();
    private readonly List<string> _notes = [];
    private readonly GameServer _backend;
    private readonly List<ProtocolClient> _clients = [];
    private readonly ReplyWaiter _patience = new();
    private Server _server;

    public MatchTests()
    {
        _clock.Hold(new DateTimeOffset(2026, 3, 4, 10, 0, 0, TimeSpan.Zero));
        _backend = new(new(_folder) { Clock = _clock, Seed = 1, Log = _notes.Add });
        _server = Start();
    }

    private Server Start(bool isStepped = true, string? folder = null, MatchTimes? times = null) => new(new(LoopbackAddress.Choose(), _backend.Matches, _clock)
    {
        IsStepped = isStepped, Laps = 3, Log = _notes.Add, Times = times ?? new() { Setup = 3, Grid = 1, Lights = 1, AfterRace = 5 }, Folder = folder,
    });

    /// <summary>Logs in a player who has paid for an exhibition race.</summary>
    private (string Id, string Ticket) Pay(string name)
    {
        string? ticket = null;
        var (reply, error) = _backend.Handle(new LoginRequest($"device-{name}", IsSeasoned: true), ref ticket);
        Assert.Null(error);
        Call(server => server.Championship_PayForRace(new() { GameMode = (int)GameModes.Exhibition }));
        Call(server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Exhibition }));
        return (((LoginReply)reply!).PlayerId, ticket!);

        void Call(Action<IServerFunctions> function)
        {
            var (done, failure) = _backend.Handle(FunctionCall.Of(function).AsRequest(), ref ticket);
            Assert.Null(failure);
            Assert.Null(((FunctionReply)done!).GetRefusal());
        }
    }

    private ProtocolClient AddClient((string Id, string Ticket) who, NetworkFaults? faults = null)
    {
        var client = new ProtocolClient(_server.Address, _server.Certificate, who.Id, who.Ticket, faults: faults, seed: _clients.Count);
        _clients.Add(client);
        return client;
    }

    private void RunUntil(Func<bool> condition, double seconds = 900)
    {
        for (var end = _server.Now + seconds; !condition();)
        {
            _patience.Wait(_clients);
            Assert.True(_server.Now < end, $"{string.Join(", ", _clients.Select(client => client.CurrentStage))}\n{string.Join('\n', _notes)}");
            _clock.Move(TimeSpan.FromSeconds(1 / 30.0));
            _server.Step(1 / 30.0);
            foreach (var client in _clients) client.Update(_server.Now);
        }
    }

    private T GetRecord<T>(string player, string key) where T : class, new() => _backend.RunAs(player, call => call.Player.Get<T>(key));
    private bool HasRecord(string player, string key) => _backend.RunAs(player, call => call.Player.Has(key));

    [Fact]
    public void Two_people_race_each_other_over_a_bad_line()
    {
        var (first, second) = (Pay("first"), Pay("second"));
        var (one, two) = (AddClient(first), AddClient(second, new(0.1, 0.1, 0.1)));
        RunUntil(() => _clients.TrueForAll(client => client.CurrentStage == ProtocolClient.Stage.Racing));
        Assert.Equal((one.Match!.matchUuid, 10, 20), (two.Match!.matchUuid, one.Timetable!.playerData.Length,
            two.Grid!.SelectMany(team => new[] { team.car1QualifyingPosition, team.car2QualifyingPosition }).Distinct().Count()));
        Assert.False(HasRecord(first.Id, RaceEntryFunctions.FeeKey));
        Assert.True(GetRecord<PlayerInRace>(first.Id, "PlayerInRace").raceFlag);

        RunUntil(() => one.LatestState != null);
        one.SendMessage(_server.Now, MessageType.MATCH_order_SetStrategy, new MSG_ORDER_SetStrategy { orderID = 1, vehicleID = (short)(2 * one.Team + 1), engineMode = (short)EngineMode.Low, drivingStyle = (short)DrivingStyle.Conserve });
        one.SendMessage(_server.Now, MessageType.MATCH_order_SetStrategy, new MSG_ORDER_SetStrategy { orderID = 2, vehicleID = (short)(2 * two.Team) });
        one.SendMessage(_server.Now, MessageType.DEBUG_command_EndSession);
        RunUntil(() => one.LatestState!.carStates[2 * one.Team + 1]!.drivingStyle == (int)DrivingStyle.Conserve, 10);
        Assert.Equal(1, one.ReceivedCounts[MessageType.MATCH_order_Acknowledgement]);

        RunUntil(() => _clients.TrueForAll(client => client.CurrentStage == ProtocolClient.Stage.Home));
        Assert.All(_clients, client => Assert.InRange(client.LongestDatagram, 300, 508));
        RunUntil(() => !HasRecord(first.Id, "PlayerInRace") && !HasRecord(second.Id, "PlayerInRace"));
        var (a, b) = (GetRecord<RaceOutcome>(first.Id, RaceSettlement.OutcomeKey), GetRecord<RaceOutcome>(second.Id, RaceSettlement.OutcomeKey));
        Assert.Equal(4, new[] { a.D1Pos, a.D2Pos, b.D1Pos, b.D2Pos }.Distinct().Count());
        Assert.Equal(GameModes.Exhibition, a.Mode);
        Assert.Empty(_notes);
    }

    [Fact]
    public void Whoever_takes_his_fee_back_at_the_last_moment_costs_nobody_else_the_race()
    {
        var who = Pay("fickle");
        var (fickle, other) = (AddClient(who), AddClient(Pay("faithful")));
        RunUntil(() => _clients.TrueForAll(client => client.CurrentStage == ProtocolClient.Stage.Queueing));
        _backend.RunAs(who.Id, call => new RaceEntryFunctions(call).Championship_RefundRaceFees());
        RunUntil(() => other.CurrentStage == ProtocolClient.Stage.Racing);
        Assert.Equal((ProtocolClient.Stage.Lost, false), (fickle.CurrentStage, HasRecord(who.Id, MatchBackend.MatchKey)));
    }

    [Fact]
    public void Whoever_calls_his_search_off_while_it_begins_stays_at_home_and_keeps_his_fee()
    {
        var who = Pay("hasty");
        var client = AddClient(who);
        RunUntil(() => client.CurrentStage == ProtocolClient.Stage.Joining);
        client.SendMessage(_server.Now, MessageType.HUB_command_CancelQueue);
        RunUntil(() => client.ReceivedCounts.ContainsKey(MessageType.HUB_response_CancelQueue));
        _clients.Clear();
        RunUntil(() => Elapsed(5));
        Assert.True(HasRecord(who.Id, RaceEntryFunctions.FeeKey));
    }

    [Fact]
    public void Nobody_waits_for_the_clock_when_all_have_chosen_their_tyres()
    {
        _server.Dispose();
        _server = Start(times: new() { Setup = 100, Qualifying = 2, Grid = 1, Lights = 1 });
        var (one, two) = (AddClient(Pay("first")), AddClient(Pay("second")));
        RunUntil(() => one.Timetable != null && two.Timetable != null);
        one.SendMessage(_server.Now, MessageType.MATCH_command_Setup, new MSG_ORDER_Setup());
        RunUntil(() => Elapsed(10));
        Assert.Null(one.Grid);

        two.SendMessage(_server.Now, MessageType.MATCH_command_Setup, new MSG_ORDER_Setup());
        RunUntil(() => one.LatestState != null && two.LatestState != null, 20);
    }

    [Fact]
    public void Whoever_starts_his_game_again_is_told_the_tyres_that_he_chose_and_nobody_elses()
    {
        var (first, second) = (Pay("first"), Pay("second"));
        var (one, two) = (AddClient(first), AddClient(second));
        RunUntil(() => one.Timetable != null && two.Timetable != null);
        var wets = (short)SessionStrategy.TyreOption.Wets;
        one.SendMessage(_server.Now, MessageType.MATCH_command_Setup, new MSG_ORDER_Setup { car2TyreOption = wets });
        RunUntil(() => one.ReceivedCounts.ContainsKey(MessageType.MATCH_response_Setup));
        _clients.ForEach(client => client.Dispose());
        _clients.Clear();
        (one, two) = (AddClient(first), AddClient(second));
        RunUntil(() => one.Timetable != null && two.Timetable != null);
        Assert.Equal((wets, 0), (TyresOfFirst(one), TyresOfFirst(two)));

        int TyresOfFirst(ProtocolClient told) => told.Timetable!.playerData.Single(team => team.playerPlayfabID == first.Id).car2TyreOption;
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]    // the player was away, and comes back before the start lights
    public void Tyres_that_are_still_on_their_way_when_the_clock_runs_out_are_fitted(bool isGridDrawn)
    {
        var client = AddClient(Pay("slow"));
        RunUntil(() => isGridDrawn ? client.Grid != null : client.Timetable is { } times && _server.Now * 1000 > times.setupEndTimeSynced + 1500);
        client.SendMessage(_server.Now, MessageType.MATCH_command_Setup, new MSG_ORDER_Setup { car1TyreOption = (short)SessionStrategy.TyreOption.Wets, car2TyreOption = (short)SessionStrategy.TyreOption.Intermediates });
        RunUntil(() => client.LatestState != null);
        Assert.Equal([(int)TyreSet.Compound.Wet, (int)TyreSet.Compound.Intermediate], new[] { 0, 1 }.Select(car => client.LatestState!.carStates[2 * client.Team + car]!.tyreCompound));
    }

    [Fact]
    public void A_race_that_everybody_has_left_takes_no_time()
    {
        var (first, second) = (Pay("first"), Pay("second"));
        var (one, two) = (AddClient(first), AddClient(second));
        RunUntil(() => one.LatestState != null && two.LatestState != null);
        foreach (var (who, client) in new[] { (first, one), (second, two) })
        {
            Assert.NotNull(_server.Hub.WhereIs(who.Id).Race);
            client.SendMessage(_server.Now, MessageType.MATCH_order_QuitGame, new MSG_ORDER_QuitGame { orderID = 1 });
            // A player who has given up can enter another race at once.
            RunUntil(() => _server.Hub.WhereIs(who.Id).Race == null, 1);
        }
        RunUntil(() => _server.Hub.Matches.Count == 0, 1);
        // Players who gave up get no result.
        Assert.Equal((false, false), (HasRecord(first.Id, RaceSettlement.OutcomeKey), HasRecord(second.Id, MatchBackend.MatchKey)));
    }

    [Fact]
    public void A_smiley_reaches_the_others_once()
    {
        var (one, two) = (AddClient(Pay("first")), AddClient(Pay("second")));
        RunUntil(() => _clients.TrueForAll(client => client.CurrentStage == ProtocolClient.Stage.Racing));
        one.SendMessage(_server.Now, MessageType.CHAT_command_SetChatEntry, new MSG_Chat_SetChatEntry { chatEntry = 2 });
        RunUntil(() => one.ReceivedCounts.ContainsKey(MessageType.CHAT_acknowledgement_SetChatEntry));
        var (seen, last, answers) = (new List<(int, int)>(), 0L, 0);
        two.OnReceived = (type, packet) =>
        {
            if (type != MessageType.CHAT_response_SyncChatData) return;
            var news = packet.ReadBody<RSP_Chat_SyncChatData>();
            (last, answers) = (news.serverTime, answers + 1);
            seen.AddRange(news.chatData.Select(smiley => ((int)smiley.teamID, (int)smiley.chatEntry)));
        };
        for (var i = 1; i <= 2; i++)
        {
            two.SendMessage(_server.Now, MessageType.CHAT_command_SyncChatData, new MSG_Chat_SyncChatData { lastServerTime = last });
            RunUntil(() => answers == i, 5);
            Assert.Equal([(one.Team, 2)], seen);
        }
    }

    [Fact]
    public void Whoever_comes_back_finds_his_race()
    {
        var who = Pay("alone");
        var before = AddClient(who);
        RunUntil(() => before.LatestState != null);
        _clients.Remove(before);
        before.Dispose();
        RunUntil(() => Elapsed(16));

        // The player's game has given up the race, but if he enters another one while it is still running, he is led back into it.
        _backend.RunAs(who.Id, call => call.Player.Remove("PlayerInRace"));
        Assert.True(_backend.RunAs(who.Id, call => new RaceEntryFunctions(call).Championship_PayForRace(new() { GameMode = (int)GameModes.Exhibition })).IsInMatch);
        Assert.True(GetRecord<PlayerInRace>(who.Id, "PlayerInRace").raceFlag);

        var after = AddClient(who);
        RunUntil(() => after.LatestState != null);
        // The computer controls his cars while his game loads.
        Assert.Equal(ProtocolClient.Stage.Racing, after.CurrentStage);
        Assert.Equal(before.Match!.matchUuid, after.Match!.matchUuid);
        Assert.True(after.LatestState!.carStates[0]!.currentLapTime > 0);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]    // the player gives up before the cars are set up
    public void Whoever_gave_a_race_up_behind_a_dead_line_is_not_led_back_into_it_by_the_next_one(bool isEarly)
    {
        var who = Pay("torn");
        var (before, other) = (AddClient(who), AddClient(Pay("faithful")));
        RunUntil(() => _clients.TrueForAll(client => isEarly ? client.Timetable != null : client.LatestState != null));
        _clients.Remove(before);
        before.Dispose();
        // The player's game reports to the backend, but not to the match server, that he gives up.
        Assert.NotNull(_backend.RunAs(who.Id, MatchBackend.Leave));
        var after = AddClient(Pay("torn"));
        RunUntil(() => after.LatestState != null && other.LatestState != null);
        Assert.NotEqual(before.Match!.matchUuid, after.Match!.matchUuid);
        RunUntil(() => Elapsed(2));
        var left = _server.Hub.Matches.Single(match => match.Details.matchUuid == before.Match.matchUuid);
        Assert.True(left.Race.vehicleManager.vehicles[2 * before.Team].player.LetAIDecisionMaking());
    }

    [Fact]
    public void It_runs_by_itself_on_threads_of_its_own()
    {
        _server.Dispose();
        _clock.Release();
        _server = Start(isStepped: false);
        var client = AddClient(Pay("live"));
        using var pause = new ManualResetEventSlim();
        for (var end = _server.Now + 600; client.LatestState == null; pause.Wait(5))
        {
            Assert.True(_server.Now < end, $"{client.CurrentStage}\n{string.Join('\n', _notes)}");
            client.Update(_server.Now);
        }
        // Closing the match server runs the race to its end. The computer calls the player's cars in.
        _server.Dispose();
        Assert.False(HasRecord(GetRecord(client), "PlayerInRace"));
        Assert.NotEqual(0, GetRecord<RaceOutcome>(GetRecord(client), RaceSettlement.OutcomeKey).Pits);
        Assert.Empty(_notes);
    }

    [Fact]
    public void A_server_that_closes_loses_none_of_its_races()
    {
        (string Id, string Ticket)[] players = [Pay("first"), Pay("second")];
        foreach (var player in players)
        {
            var client = AddClient(player);
            RunUntil(() => client.LatestState != null);
        }
        Assert.Equal(2, _server.Hub.Matches.Distinct().Count());
        _server.Dispose();
        Assert.All(players, player => Assert.True(HasRecord(player.Id, RaceSettlement.OutcomeKey)));
    }

    [Fact]
    public void Who_signs_while_a_race_runs_has_not_driven_it()
    {
        var who = Pay("restless");
        var client = AddClient(who);
        RunUntil(() => client.LatestState != null);
        // The player has lost his connection and is back on the home screen, where he changes his team during the race.
        var (drove, signed) = _backend.RunAs(who.Id, call =>
        {
            var (drivers, seat) = (new DriverFunctions(call), call.Deck.Drivers[0].ItemId);
            call.Player.Earn(CurrencyType.Money, 100_000);
            var free = call.Content.Cards.Drivers.First(driver => call.Player.Owns(driver.ID) && call.CareerProgress.IsUnlocked(call.Content, driver) && !TeamFunctions.IsOnCar(call.Deck, driver.ID)).ID;
            call.Driver(free).State.DealPoint = 1;
            drivers.Driver_OfferContract(new() { DriverID = free, Option0 = 1, Option1 = 4, Option2 = 1 });
            drivers.Driver_HireDriver(new() { DriverID = free, DriverToReplaceID = seat });
            return (seat, free);
        });
        var before = _backend.RunAs(who.Id, call => (Left: call.Driver(drove).State.ContractRaceCount, call.Driver(signed).State.ContractRaceCount));
        RunUntil(() => HasRecord(who.Id, RaceSettlement.OutcomeKey));
        var result = _backend.RunAs(who.Id, RaceSettlement.Settle);
        Assert.Equal(drove, result.DriverResults[0].ID);
        Assert.Equal((before.Left - 1, before.ContractRaceCount), _backend.RunAs(who.Id, call => (call.Driver(drove).State.ContractRaceCount, call.Driver(signed).State.ContractRaceCount)));
    }

    private static string GetRecord(ProtocolClient client) => client.Timetable!.playerData.First(team => !team.isBot).playerPlayfabID;

    private double _since = double.NaN;

    private bool Elapsed(double seconds)
    {
        if (double.IsNaN(_since)) _since = _server.Now;
        return _server.Now - _since > seconds;
    }

    [Fact]
    public void A_server_that_goes_down_costs_nobody_his_fee()
    {
        var who = Pay("unlucky");
        var client = AddClient(who);
        RunUntil(() => client.CurrentStage == ProtocolClient.Stage.Racing);
        // The server's machine has slept for an hour, so the race has been paused.
        _clock.Hold(_clock.GetUtcNow().AddHours(1));
        Assert.False(_backend.RunAs(who.Id, call => new RaceEntryFunctions(call).Championship_HasRaceFeesToRefund()));
        // The match server is killed: it no longer reports to the backend, and another one takes over.
        _clock.Move(TimeSpan.FromSeconds(20));
        using var other = Start();
        // The reports may also be missing because the storage failed, so the backend waits a moment for all servers to report again.
        for (var i = 0; i < 2; i++)
        {
            _clock.Move(TimeSpan.FromSeconds(8));
            other.Step(8);
        }
        Assert.True(_backend.RunAs(who.Id, call => new RaceEntryFunctions(call).Championship_HasRaceFeesToRefund()));
        Assert.False(HasRecord(who.Id, "PlayerInRace"));
    }

    [Fact]
    public void Where_nobody_comes_nothing_is_written()
    {
        var before = Read();
        for (var i = 0; i < 3; i++)
        {
            _clock.Move(TimeSpan.FromSeconds(6));
            _server.Step(6);
        }
        Assert.Equal(before, Read());

        string Read() => _backend.Storage.Transaction(session => session.Query("SELECT value FROM meta WHERE key LIKE 'matchserver/%'", row => row.GetString(0))).Single();
    }

    [Fact]
    public void A_server_that_retires_begins_no_race_and_waits_for_those_that_run()
    {
        var client = AddClient(Pay("early"));
        RunUntil(() => client.CurrentStage == ProtocolClient.Stage.Racing);
        _server.Retire();
        var late = Pay("late");
        var refused = AddClient(late);
        RunUntil(() => refused.CurrentStage == ProtocolClient.Stage.Lost, 20);
        Assert.True(HasRecord(late.Id, RaceEntryFunctions.FeeKey));
        RunUntil(() => client.CurrentStage == ProtocolClient.Stage.Home || !_server.Hub.IsBusy);
        Assert.Equal(ProtocolClient.Stage.Home, client.CurrentStage);
        RunUntil(() => !_server.Hub.IsBusy, 30);
    }

    [Fact]
    public void Strangers_and_thieves_get_nothing()
    {
        var (honest, other) = (Pay("honest"), Pay("other"));
        // A thief sends another player's ID with his own ticket.
        var thief = AddClient((honest.Id, other.Ticket));
        RunUntil(() => thief.CurrentStage == ProtocolClient.Stage.Lost, 10);
        _clients.Clear();

        var client = AddClient(honest);
        RunUntil(() => client.CurrentStage == ProtocolClient.Stage.Racing);
        var random = new Random(1);
        for (var i = 0; i < 500; i++)
        {
            var junk = new byte[random.Next(0, 600)];
            random.NextBytes(junk);
            if (junk.Length > 1) (junk[0], junk[1]) = ((byte)random.Next(6), 0);
            client.Send(_server.Now, junk);
        }
        RunUntil(() => client.CurrentStage == ProtocolClient.Stage.Home);
        Assert.Empty(_notes);
    }

    [Fact]
    public void A_player_who_talks_rubbish_ends_nobodys_race_and_fills_no_log()
    {
        var client = AddClient(Pay("rubbish"));
        RunUntil(() => client.CurrentStage == ProtocolClient.Stage.Racing);
        var match = Assert.Single(_server.Hub.Matches);
        for (var i = 0; i < 300; i++)
        {
            client.SendMessage(_server.Now, MessageType.PING_Extended, new PingExtendedMessage { messageType = MessageType.PING_Resources, message = null! }, inEnvelope: false);
            client.SendMessage(_server.Now, MessageType.MATCH_order_PitVehicle, new MSG_ORDER_CancelPit());
            client.SendMessage(_server.Now, MessageType.HUB_command_JoinQueue, inEnvelope: true);
            if (i % 10 == 0) RunUntil(() => Elapsed(.2));
        }
        RunUntil(() => client.CurrentStage == ProtocolClient.Stage.Home);
        Assert.InRange(_notes.Count, 1, 50);
        RunUntil(() => match.IsGone, 20);
    }

    [Fact]
    public void Whoever_overhears_a_player_can_neither_take_his_place_nor_keep_others_out()
    {
        var overheard = new List<byte[]>();
        var client = AddClient(Pay("overheard"));
        client.OnSent = overheard.Add;
        RunUntil(() => client.LatestState != null);

        // One attacker has another address, the other one shares the player's address, from which another player wants to join.
        using Socket elsewhere = Attack(new([127, 0, 0, 66])), athome = Attack(IPAddress.Loopback);
        var server = new IPEndPoint(_server.Address, DatagramSocket.Port);
        byte[][] logins = [.. overheard.Where(bytes => bytes[0] == (byte)ClientPacketType.Handshake)];
        var said = overheard.Last(bytes => bytes[0] == (byte)ClientPacketType.NetworkMessage);
        client.OnSent = null;
        var late = AddClient(Pay("late"));
        var random = new Random(1);
        RunUntil(() =>
        {
            foreach (var login in logins) elsewhere.SendTo(login, server);
            var junk = new byte[258];
            for (var i = 0; i < 20; i++)
            {
                random.NextBytes(junk);
                (junk[0], junk[1]) = ((byte)ClientPacketType.Handshake, 0);
                athome.SendTo(junk, server);
                // Sends junk in the player's name, with the number of his session, which isn't encrypted and so can be copied.
                said.AsSpan(0, 10).CopyTo(junk);
                elsewhere.SendTo(junk.AsSpan(0, 10 + 64), server);
                for (var question = 0; question < 20; question++) elsewhere.SendTo([(byte)ClientPacketType.ServiceHealth, 0], server);
            }
            return late.CurrentStage == ProtocolClient.Stage.Racing;
        }, 60);
        Assert.DoesNotContain(MessageType.HUB_response_RequestAuth, client.ReceivedCounts.Keys);
        RunUntil(() =>
        {
            // A packet may get lost in the flood, so the order is repeated, as games do.
            client.SendMessage(_server.Now, MessageType.MATCH_order_SetStrategy, new MSG_ORDER_SetStrategy { orderID = 1, vehicleID = (short)(2 * client.Team) });
            return client.ReceivedCounts.ContainsKey(MessageType.MATCH_order_Acknowledgement);
        }, 5);
        RunUntil(() => _clients.TrueForAll(client => client.CurrentStage == ProtocolClient.Stage.Home));
    }

    [Fact]
    public void A_login_that_was_overheard_opens_nothing_after_a_restart_either()
    {
        var who = Pay("overheard");
        var overheard = new List<byte[]>();
        for (var start = 0; start < 2; start++)
        {
            _server.Dispose();
            _server = Start(folder: _folder);
            using var elsewhere = Attack(IPAddress.Loopback);
            foreach (var login in overheard) elsewhere.SendTo(login, new IPEndPoint(_server.Address, DatagramSocket.Port));
            var until = _server.Now + 3;
            RunUntil(() => _server.Now > until);
            Assert.Equal(0, _server.Hub.PlayerCount);

            // The attacks don't keep the player himself from logging in.
            var client = AddClient(who);
            client.OnSent = bytes =>
            {
                if (bytes[0] == (byte)ClientPacketType.Handshake) overheard.Add(bytes);
            };
            RunUntil(() => _server.Hub.PlayerCount == 1);
            _clients.Remove(client);
            client.Dispose();
        }
    }

    private static Socket Attack(IPAddress from)
    {
        var socket = new Socket(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp);
        socket.Bind(new IPEndPoint(from, 0));
        return socket;
    }

    public void Dispose()
    {
        _clients.ForEach(client => client.Dispose());
        _server.Dispose();
        _backend.Dispose();
        Directory.Delete(_folder, recursive: true);
    }
}
