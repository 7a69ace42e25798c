/*
 * Plays whole races in memory and checks how the simulation answers messages from the match server
 * and from players. The constructor sets up a race of three laps and waits until the simulation
 * confirms the players, so a test starts with everything but the start of the session. Tests then
 * queue messages with SendMessage, advance time with Run or RunFrames, and examine the collected
 * replies or the cars themselves. A message has no visible effect until frames have been run after
 * it. Two tests use a HeadlessRace instead and execute orders directly on a player, without
 * messages.
 */
using SimulationLibrary;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace Tests;

/// <summary>Races on a match server that are controlled by players' messages, without a network.</summary>
public class MatchSimulationTests
{
    /// <summary>
    /// One frame is a thirtieth of a second of simulated time, so RunFrames(30) stands for one
    /// second.
    /// </summary>
    private const float FrameSeconds = 1 / 30f;

    /// <summary>
    /// Code that touches the simulation's surroundings runs inside a scope of this context. The
    /// constructor calls Run while its own scope is still open, so scopes have to nest.
    /// </summary>
    private readonly SimContext _context = new(3);
    private readonly Simulation _simulation;
    /// <summary>
    /// Keeps the parts of split messages between packets, so it has to live as long as the
    /// simulation does.
    /// </summary>
    private readonly MessageMerger _splitMessageMerger = new();
    /// <summary>
    /// Log lines in the form "level: text". Tests look for errors by the prefix "Error", so that
    /// form has to stay. Run also prints these lines when it gives up.
    /// </summary>
    private readonly List<string> _warnings = [];
    /// <summary>
    /// Replies in the order they left the simulation, with split ones already merged. The list is
    /// not cleared, so counts cover everything since the constructor, not just the latest step.
    /// </summary>
    private readonly List<(long To, MessageType Type, NetworkPacket Packet)> _receivedMessages = [];

    /// <summary>
    /// The test framework creates a new instance for each test case, so no race, order number or
    /// reply carries over from one case to another.
    /// </summary>
    public MatchSimulationTests()
    {
        using var scope = _context.Enter();
        Debug.minimumLevel = DebugLogLevel.Warning;
        _simulation = new();
        _simulation.Start((level, text) => _warnings.Add($"{level}: {text}"));
        var teams = new TeamGenerator(3).Create(new());
        // Teams 3 and 4 belong to players.
        var entries = Json.Read<PlayFabTeamStats.JsonEntry[]>(teams.playersJsonData);
        // The same indices serve as sender IDs in the tests: messages from 3 may control cars 6
        // and 7, while car 8 belongs to a rival.
        entries[3].B = entries[4].B = false;
        // The team data carries its players as JSON text, so the changed entries have to be
        // written back before the teams are sent.
        teams.playersJsonData = Json.Write(entries);
        SendMessage(MessageType.WRAPPER_command_SetupDesignData,
            RaceBalancingValues.CreateSimulationConfig(new(Circuit.ECircuit.Tondela, 0) { Laps = 3 }));
        SendMessage(MessageType.WRAPPER_command_SetupPlayers, teams);
        // The setup messages are handled while frames run. Waiting for the confirmation makes sure
        // that tests can use the players and vehicles at once.
        Run(() => _receivedMessages.Any(message => message.Type == MessageType.WRAPPER_event_OnSetupPlayers));
    }

    /// <summary>
    /// Queues a message as if it had come from the given sender, by default the match server.
    /// Without a body, an empty message is sent. The caller has to run frames before it looks for a
    /// result.
    /// </summary>
    private void SendMessage(MessageType type, object? body = null, long from = MultiplayerServer.serverTeamID)
    {
        var bytes = body == null ? NetworkMessage.empty : Serializer.Serialize(body);
        // Messages from the match server are split when they are too big for one packet, and the
        // parts travel as SPLIT packets that carry the real type inside. Players' messages go out
        // whole, whatever their size.
        if (from != MultiplayerServer.serverTeamID || !MessageSplitter.ShouldSplitMessage(bytes))
            _simulation.input.ReceiveMessage(new NetworkPacket().Setup(from, type, new NetworkMessage(bytes)));
        else
            foreach (var part in MessageSplitter.SplitMessage(bytes, type))
                _simulation.input.ReceiveMessage(new NetworkPacket().Setup(from, MessageType.SPLIT, part));
    }

    /// <summary>
    /// Advances the race until the condition holds. The condition is checked before each frame, so
    /// if it is true at the start, no frame is run. The default limit is 18,000 frames, or 600
    /// simulated seconds; reaching it fails the test and shows the log.
    /// </summary>
    private void Run(Func<bool> condition, int maxFrames = 30 * 600)
    {
        using var scope = _context.Enter();
        for (var frame = 0; !condition(); frame++)
        {
            Assert.True(frame < maxFrames, string.Join('\n', _warnings));
            _simulation.UpdateSimulation(FrameSeconds);
            // The queue is emptied after every frame, so that the next check of the condition
            // already sees the replies to that frame. The merger passes a split message on to
            // StoreMessage.
            while (_simulation.output.outputMessages.TryDequeue(out var packet))
                if (packet.GetNetworkMessageType() == MessageType.SPLIT)
                    _splitMessageMerger.ReceivePacket(packet, StoreMessage);
                else
                    StoreMessage(packet);
        }
    }

    private void StoreMessage(NetworkPacket packet) =>
        _receivedMessages.Add((packet.GetPlayerID(), packet.GetNetworkMessageType(), packet));

    /// <summary>
    /// Runs exactly the given number of frames, because Run evaluates the condition once before
    /// each one. With 2, it sees 2, 1 and 0, and stops after two updates.
    /// </summary>
    private void RunFrames(int count)
    {
        var left = count;
        Run(() => left-- == 0);
    }

    private int Count(MessageType type) => _receivedMessages.Count(message => message.Type == type);

    [Fact]
    public void Only_the_match_server_can_start_a_race_and_players_control_only_their_own_cars()
    {
        // The sender is a player, so the race must not start: a second later there are still no
        // updates.
        SendMessage(MessageType.WRAPPER_command_StartSession, from: 3);
        RunFrames(30);
        Assert.Equal(0, Count(MessageType.MATCH_update_FrequentUpdate));

        SendMessage(MessageType.WRAPPER_command_StartSession);
        RunFrames(31);
        // The 31 frames are just over one simulated second, which yields six frequent updates and
        // one regular one.
        Assert.Equal((6, 1),
            (Count(MessageType.MATCH_update_FrequentUpdate), Count(MessageType.MATCH_update_RegularUpdate)));

        // Four orders follow, and one of them may be answered: the first is for a rival's car, the
        // third asks for a stop without any work, and the fourth names a car that does not exist.
        var orderForRivalCar = new MSG_ORDER_SetStrategy
            { orderID = 1, vehicleID = 8, drivingStyle = (short)DrivingStyle.Conserve };
        var own = new MSG_ORDER_PitVehicle { orderID = 2, vehicleID = 7, changeTyre = true, tyreOption = 2 };
        SendMessage(MessageType.MATCH_order_SetStrategy, orderForRivalCar, 3);
        SendMessage(MessageType.MATCH_order_PitVehicle, own, 3);
        SendMessage(MessageType.MATCH_order_PitVehicle, new MSG_ORDER_PitVehicle { orderID = 3, vehicleID = 7 }, 3);
        SendMessage(MessageType.MATCH_order_SetERSMode, new MSG_ORDER_SetERSMode { orderID = 4, vehicleID = -5 }, 3);
        RunFrames(2);
        // Both kinds of acknowledgement are searched, so a reply to any of the three invalid
        // orders would make this fail too.
        var (to, type, packet) = Assert.Single(_receivedMessages,
            message => message.Type is MessageType.MATCH_order_Acknowledgement
                or MessageType.MATCH_order_PitVehicle_Acknowledgement);
        Assert.Equal((3L, MessageType.MATCH_order_PitVehicle_Acknowledgement), (to, type));
        var done = packet.ReadBody<MSG_ORDER_PitData_Acknowledgement>();
        Assert.Equal((2, 7), (done.orderID, done.vehicleID));
        Assert.True(done.totalPitTime > 0);
        using (_context.Enter())
            Assert.True(((RacingVehicle)_simulation.raceManager.vehicleManager.GetVehicle(7)!).strategy.IsGoingToPit());
    }

    [Fact]
    public void An_order_is_carried_out_only_once_even_if_it_is_repeated_or_arrives_late()
    {
        SendMessage(MessageType.WRAPPER_command_StartSession);
        RunFrames(30);
        var car = (RacingVehicle)_simulation.raceManager.vehicleManager.GetVehicle(7)!;
        // Order 2 for car 7 comes before order 1 for car 6, and both must count. The latest order
        // number therefore has to be remembered per car, not per player.
        OrderPitStop(2);
        // The order for the other car was sent first, but arrives later.
        OrderPitStop(1, vehicle: 6);
        RunFrames(2);
        Assert.True(((RacingVehicle)_simulation.raceManager.vehicleManager.GetVehicle(6)!).strategy.IsGoingToPit());
        Run(() => car.timer.stops == 1);
        // The order is repeated after the stop, because its confirmation got
        // lost together with the connection. It must not call the car in again.
        OrderPitStop(2);
        RunFrames(2);
        // Three acknowledgements: for orders 2 and 1, and again for the repeated 2. A repeated
        // order is confirmed, so that the player's game can stop sending it, but it is not carried
        // out.
        Assert.Equal((3, false),
            (Count(MessageType.MATCH_order_PitVehicle_Acknowledgement), car.strategy.IsGoingToPit()));

        // The cancellation has number 4 and is handled before order 3. The stop is then older than
        // its cancellation, so it must not call the car in.
        SendMessage(MessageType.MATCH_order_CancelPit, new MSG_ORDER_CancelPit { orderID = 4, vehicleID = 7 }, 3);
        OrderPitStop(3);
        RunFrames(2);
        Assert.False(car.strategy.IsGoingToPit());

        // The player's game was restarted, so it numbers its orders from 1 again.
        _simulation.ForgetOrders(3);
        OrderPitStop(1);
        RunFrames(2);
        Assert.True(car.strategy.IsGoingToPit());

        void OrderPitStop(short number, short vehicle = 7) => SendMessage(MessageType.MATCH_order_PitVehicle,
            new MSG_ORDER_PitVehicle { orderID = number, vehicleID = vehicle, changeTyre = true, tyreOption = 2 }, 3);
    }

    /// <summary>
    /// In this race of three laps, the last moment to order a pit stop is near the end of the second lap.
    /// </summary>
    /// <param name="lapsAfterDeadline">
    /// How many laps after that moment the stop is ordered; negative if it is ordered earlier.
    /// </param>
    [Theory]
    [InlineData(-.9f, true)]
    [InlineData(-.05f, true)]
    [InlineData(.01f, false)]
    [InlineData(.5f, false)]
    public void No_car_can_be_called_in_at_the_end_of_the_last_lap(float lapsAfterDeadline, bool isPitStopAccepted)
    {
        SendMessage(MessageType.WRAPPER_command_StartSession);
        RunFrames(30);
        var car = (RacingVehicle)_simulation.raceManager.vehicleManager.GetVehicle(7)!;
        // Laps count from 0 here, so the 1 stands for the second lap. With -0.05, the order is
        // sent a twentieth of a lap before the deadline in that lap.
        Run(() => car.timer.lap + car.pathController.GetDistanceAlongPath01(PathController.PathType.Track)
            > 1 + _simulation.raceManager.sessionManager.circuit.maxLapProgressForPitCall + lapsAfterDeadline);
        SendMessage(MessageType.MATCH_order_PitVehicle,
            new MSG_ORDER_PitVehicle { orderID = 1, vehicleID = 7, changeTyre = true, tyreOption = 2 }, 3);
        RunFrames(2);
        // The order is acknowledged in either case. A refusal shows in the car not heading for the
        // pits, not in a missing reply.
        Assert.Equal((1, isPitStopAccepted),
            (Count(MessageType.MATCH_order_PitVehicle_Acknowledgement), car.strategy.IsGoingToPit()));
        // Being accepted is not enough: the car also has to make its stop before the frame limit.
        if (isPitStopAccepted) Run(() => car.timer.stops == 1);
    }

    /// <summary>
    /// After an interruption, an order for a pit stop and its cancellation can arrive together. If the car
    /// has just passed the pit entry by then, it has a whole lap left until the stop.
    /// </summary>
    /// <param name="isCarTurningIn">
    /// Whether the stop was ordered early enough, so that the car is already turning into the pit lane.
    /// </param>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void At_the_pit_entry_only_a_stop_on_the_next_lap_can_still_be_cancelled(bool isCarTurningIn)
    {
        SendMessage(MessageType.WRAPPER_command_StartSession);
        RunFrames(30);
        var car = (RacingVehicle)_simulation.raceManager.vehicleManager.GetVehicle(7)!;
        if (isCarTurningIn) OrderPitStop();
        // On the grid behind the start line, a car's distance along the track is already close to
        // a full lap. Without the check for the line, the wait could end right after the start.
        Run(() => car.timer.hasCrossedStartLine
            && car.pathController.GetDistanceAlongPath01(PathController.PathType.Track)
            > _simulation.raceManager.sessionManager.circuit.maxLapProgressForPitCall);
        // No frame runs between this order and the cancellation, so the simulation receives both
        // together.
        if (!isCarTurningIn) OrderPitStop();
        SendMessage(MessageType.MATCH_order_CancelPit, new MSG_ORDER_CancelPit { orderID = 2, vehicleID = 7 }, 3);
        RunFrames(2);
        // A car that is already turning in keeps its stop despite the cancellation; otherwise the
        // stop a lap later is dropped.
        Assert.Equal(isCarTurningIn, car.strategy.IsGoingToPit());

        void OrderPitStop() => SendMessage(MessageType.MATCH_order_PitVehicle,
            new MSG_ORDER_PitVehicle { orderID = 1, vehicleID = 7, changeTyre = true, tyreOption = 2 }, 3);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_late_pit_order_is_ignored_if_the_computer_has_called_in_the_car_since_then(
        bool hasPlayerRestartedGame)
    {
        SendMessage(MessageType.WRAPPER_command_StartSession);
        RunFrames(30);
        var car = (RacingVehicle)_simulation.raceManager.vehicleManager.GetVehicle(7)!;
        SendMessage(MessageType.WRAPPER_event_OnPlayerDisconnect, car.player.playerID, 3);
        // Waits until the computer has made a stop for the absent player and the car has left the
        // pit area, so that a new call would mean a second stop.
        Run(() => car.timer.stops == 1 && !car.pathState.IsInPitlaneArea());
        // After a restart, the game numbers its orders from 1 again.
        if (hasPlayerRestartedGame) _simulation.ForgetOrders(3);
        SendMessage(MessageType.WRAPPER_event_OnPlayerReconnect, car.player.playerID, 3);
        OrderPitStop(1);
        // The late order is acknowledged in both cases, but it calls the car in only after the
        // player's orders were forgotten.
        Assert.Equal((1, hasPlayerRestartedGame),
            (Count(MessageType.MATCH_order_PitVehicle_Acknowledgement), car.strategy.IsGoingToPit()));

        // Four seconds later, a player who did not restart can call the car in again, so his
        // earlier refusal was not lasting.
        RunFrames(120);
        OrderPitStop(2);
        Assert.True(car.strategy.IsGoingToPit());

        void OrderPitStop(short number)
        {
            SendMessage(MessageType.MATCH_order_PitVehicle,
                new MSG_ORDER_PitVehicle { orderID = number, vehicleID = 7, changeTyre = true, tyreOption = 2 }, 3);
            RunFrames(2);
        }
    }

    /// <summary>
    /// A player changes his order while his connection is dead, and his game sends it once the connection is back.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void An_order_changed_during_a_silence_is_refused_only_if_the_stop_has_been_made(bool isDriveThrough)
    {
        SendMessage(MessageType.WRAPPER_command_StartSession);
        RunFrames(30);
        var car = (RacingVehicle)_simulation.raceManager.vehicleManager.GetVehicle(7)!;
        if (isDriveThrough)
            car.strategy.PitLaneDriveTrough();
        else
            OrderPitStop(1);
        // Marks the last sign of life before the silence. It has to come before the stop, so that
        // the stop falls between the two calls.
        _simulation.OnPlayerHeard(3, isAfterSilence: false);
        // A drive-through counts in the timer's stops as well, but no work is done in it. For a
        // real stop, the wait ends as the car leaves its pit box.
        Run(() => isDriveThrough
            ? car.timer.stops == 1
            : car.pathState.IsInState(PathStateManager.StateType.PitboxExit));
        _simulation.OnPlayerHeard(3, isAfterSilence: true);
        OrderPitStop(2);
        // The last reply is needed because order 1, where it was sent, has been acknowledged too.
        var reply = _receivedMessages
            .Last(message => message.Type == MessageType.MATCH_order_PitVehicle_Acknowledgement)
            .Packet.ReadBody<MSG_ORDER_PitData_Acknowledgement>();
        // A negative total pit time marks a refusal. After a drive-through, the changed order is
        // still accepted, as the stop it asks for has not been made.
        Assert.Equal((2, isDriveThrough), (reply.orderID, reply.totalPitTime >= 0));

        void OrderPitStop(short number)
        {
            SendMessage(MessageType.MATCH_order_PitVehicle,
                new MSG_ORDER_PitVehicle { orderID = number, vehicleID = 7, changeTyre = true, tyreOption = 2 }, 3);
            RunFrames(2);
        }
    }

    [Fact]
    public void A_player_who_comes_back_finds_his_cars_driving_as_he_had_ordered()
    {
        SendMessage(MessageType.WRAPPER_command_StartSession);
        RunFrames(30);
        var player = _simulation.players.players[3];
        var car = (RacingVehicle)_simulation.raceManager.vehicleManager.GetVehicle(7)!;
        SendMessage(MessageType.MATCH_order_SetStrategy, new MSG_ORDER_SetStrategy
        {
            orderID = 1, vehicleID = 7,
            engineMode = (short)car.performance.fuel.GetBestEngineModeForFuelRecovery(),
            drivingStyle = (short)DrivingStyle.Conserve
        }, 3);
        RunFrames(2);
        var own = GetOrders();

        SendMessage(MessageType.WRAPPER_event_OnPlayerDisconnect, player.playerID, 3);
        // Both settings have to differ from the player's at the same moment. Otherwise the final
        // comparison could pass without anything having been restored.
        Run(() => GetOrders() is var now && now.Engine != own.Engine && now.Style != own.Style);
        SendMessage(MessageType.WRAPPER_event_OnPlayerReconnect, player.playerID, 3);
        RunFrames(2);
        Assert.Equal(own, GetOrders());

        (EngineMode Engine, DrivingStyle Style) GetOrders() =>
            (car.performance.fuel.engineMode, car.performance.drivingStyle.mode);
    }

    [Fact]
    public void A_player_can_request_a_boost_but_not_activate_it_directly()
    {
        var race = new HeadlessRace(new RaceDefinition(Circuit.ECircuit.Tondela) { RuleSet = "Electric", Laps = 6 },
            new TeamGeneratorOptions { PlayerCount = 1 }, seed: 1);
        using var scope = race.Context.Enter();
        var car = race.Race.vehicleManager.vehicles[0];
        while (race.Session.lap < 3) race.RunFrame();
        // Every other mode is requested, including Active, and none of them may change the
        // controller. The permitted request then arms the boost, which becomes active during the
        // race.
        foreach (var mode in Enum.GetValues<AttackModeController.Mode>()
            .Where(mode => mode != AttackModeController.Mode.ArmOnNextAttackZone))
            RequestAttackMode(mode);
        Assert.Equal(AttackModeController.Mode.Disabled, car.attackModeController.mode);
        RequestAttackMode(AttackModeController.Mode.ArmOnNextAttackZone);
        while (car.attackModeController.mode != AttackModeController.Mode.Active) race.RunFrame();

        RequestFanBoost(FanBoostController.Mode.Activating);
        while (car.fanBoostController.GetRemainingTime01() < 0.5f) race.RunFrame();
        // Asking for Available while the boost is running must not reset it.
        RequestFanBoost(FanBoostController.Mode.Available);
        Assert.Equal(FanBoostController.Mode.Active, car.fanBoostController.mode);

        // The vehicle ID is left unset in these two helpers; to order another car, it would have
        // to be filled in.
        void RequestAttackMode(AttackModeController.Mode mode) =>
            new MSG_ORDER_SetAttackMode { attackMode = (short)mode }.ExecuteOrder(car.player);

        void RequestFanBoost(FanBoostController.Mode mode) =>
            new MSG_ORDER_SetFanBoost { fanBoostMode = (short)mode }.ExecuteOrder(car.player);
    }

    [Theory]
    [InlineData("Refuelling")]
    [InlineData("Electric")]
    [InlineData("Elimination")]
    public void No_order_from_a_player_can_stop_a_race(string ruleSet)
    {
        var race = new HeadlessRace(new RaceDefinition(Circuit.ECircuit.Tondela) { RuleSet = ruleSet, Laps = 5 },
            new TeamGeneratorOptions { PlayerCount = 10 }, seed: 1);
        using var scope = race.Context.Enter();
        // Both the race and the orders have fixed seeds, so a failure can be repeated.
        var random = new Random(1);
        race.RunToEnd(() =>
        {
            // With ten players, all 20 cars take orders from a player, and each order is executed
            // for the car's own player.
            var car = race.Race.vehicleManager.vehicles[random.Next(20)];
            CreateRandomOrder((short)car.id).ExecuteOrder(car.player);
        });
        Assert.DoesNotContain(race.LoggedProblems, line => line.StartsWith("Error"));

        // Values are deliberately not checked against what the car or the rules allow. The target
        // fuel, for example, ranges from -1 to 16 billion.
        MultiplayerOrder CreateRandomOrder(short car) => random.Next(6) switch
        {
            0 => new MSG_ORDER_PitVehicle
            {
                vehicleID = car, changeTyre = random.Next(2) == 0, tyreOption = Any(),
                fixCarCondition = random.Next(2) == 0, changeFuel = random.Next(2) == 0, targetFuel = Any() * 1e9f
            },
            1 => new MSG_ORDER_CancelPit { vehicleID = car },
            2 => new MSG_ORDER_SetStrategy
                { vehicleID = car, engineMode = Any(), drivingStyle = Any(), teamOrder = Any() },
            3 => new MSG_ORDER_SetERSMode { vehicleID = car, ERSMode = Any() },
            4 => new MSG_ORDER_SetAttackMode { vehicleID = car, attackMode = Any() },
            _ => new MSG_ORDER_SetFanBoost { vehicleID = car, fanBoostMode = Any() },
        };

        // The upper bound is exclusive, so this gives -1 to 16, which includes numbers below the
        // first value of an enum.
        short Any() => (short)random.Next(-1, 17);
    }

    [Fact]
    public void The_state_of_a_race_can_be_written_to_its_log()
    {
        SendMessage(MessageType.WRAPPER_command_StartSession);
        RunFrames(30);
        using var scope = _context.Enter();
        // The constructor lets through warnings and worse. The status is logged at a lower level,
        // so without this line the list would stay without it.
        Debug.minimumLevel = DebugLogLevel.Log;
        _simulation.Debug_PrintSimStatus();
        Assert.Equal(20, _warnings.Count(line => line.Contains("[ Vehicle ]")));
        Assert.DoesNotContain(_warnings, line => line.StartsWith("Error"));
    }

    [Fact]
    public void The_result_of_a_race_is_sent_repeatedly_until_the_match_server_confirms_it()
    {
        SendMessage(MessageType.WRAPPER_command_StartSession);
        SendMessage(MessageType.WRAPPER_event_OnPlayerDisconnect, _simulation.players.players[3].playerID, 3);
        // The race's history is sent only after the end of the race.
        RunFrames(30);
        SendMessage(MessageType.MATCH_command_SyncRaceData, from: 4);
        // The second copy proves the repetition, since nothing has confirmed the first one yet.
        Run(() => Count(MessageType.WRAPPER_event_OnSessionEnd) == 2);
        SendMessage(MessageType.WRAPPER_response_OnSessionEnd);
        SendMessage(MessageType.MATCH_command_SyncRaceData, from: 4);
        RunFrames(30 * 11);
        // In the 11 seconds after the confirmation, no third result may follow. The single history
        // reply belongs to the second request; the one made during the race stays unanswered.
        Assert.Equal((2, 1),
            (Count(MessageType.WRAPPER_event_OnSessionEnd), Count(MessageType.MATCH_response_SyncRaceData)));

        var results = Json.Read<PlayfabPlayerResults>(_receivedMessages
            .Last(message => message.Type == MessageType.WRAPPER_event_OnSessionEnd).Packet
            .ReadBody<MSG_Wrapper_OnSessionEnd>().raceResultsJson).Results;
        // Sorting the positions of both cars of every team must give 1 to 20, so a missing or
        // doubled position fails.
        Assert.Equal(Enumerable.Range(1, 20), results.SelectMany(team => new[] { team.D1Pos, team.D2Pos }).Order());
        Assert.Equal((1, false, true), (results[3].PS, results[3].B, results[5].B));
        Assert.Empty(_warnings);
    }
}
