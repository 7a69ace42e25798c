/*
 * Plays whole races by feeding serialised messages to a Simulation and checking what comes back.
 * The constructor sets a race up to the point where it can be started. Then each test queues
 * messages with SendMessage and steps time with Run or RunFrames, which also move the simulation's
 * output into _received, where the assertions look. A queued message has no effect until frames
 * are run. Two tests bypass the messages: they use a HeadlessRace and execute orders directly on a
 * car's player.
 */
using SimulationLibrary;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace Tests;

/// <summary>Races on a match server that are controlled by players' messages, without a network.</summary>
public class SimulationTests
{
    /// <summary>
    /// Seconds of race time for one step, so 30 frames make one second. The frame counts in the
    /// tests rely on this.
    /// </summary>
    private const float Frame = 1 / 30f;

    private readonly SimContext _context = new(3);
    private readonly Simulation _race;
    private readonly MessageMerger _merger = new();
    /// <summary>
    /// Holds log lines as "level: text", so tests can pick out errors by the prefix "Error". Run
    /// also prints them when it gives up waiting.
    /// </summary>
    private readonly List<string> _complaints = [];
    /// <summary>
    /// Grows through the whole test and is not cleared, so counts taken from it include everything
    /// since the constructor.
    /// </summary>
    private readonly List<(long To, MessageType Type, NetworkPacket Packet)> _received = [];

    /// <summary>
    /// xUnit creates a new instance for every test case, so each one starts with its own race that
    /// is set up but not yet started.
    /// </summary>
    public SimulationTests()
    {
        // The race and the log level are set inside the context. Run enters it again by itself, so
        // it also works nested in this scope.
        using var scope = _context.Enter();
        Debug.minimumLevel = DebugLogLevel.Warning;
        _race = new();
        _race.Start((level, text) => _complaints.Add($"{level}: {text}"));
        var teams = new TeamGenerator(3).Create(new());
        // Teams 3 and 4 belong to players.
        var entries = Json.Read<PlayFabTeamStats.JsonEntry[]>(teams.playersJsonData);
        entries[3].B = entries[4].B = false;
        // The entries are a deserialised copy, so the change counts only once it is written back
        // into the JSON.
        teams.playersJsonData = Json.Write(entries);
        // Three laps matter to the test about the last pit call, which expects the second lap to
        // be the last one with a chance to stop.
        SendMessage(MessageType.WRAPPER_command_SetupDesignData, SimContent.CreateConfig(new(Circuit.ECircuit.Tondela, 0) { Laps = 3 }));
        SendMessage(MessageType.WRAPPER_command_SetupPlayers, teams);
        // Players are set up while frames run, so this waits for the confirmation. Tests may then
        // use the players and vehicles at once.
        Run(() => _received.Any(message => message.Type == MessageType.WRAPPER_event_OnSetupPlayers));
    }

    /// <summary>
    /// Only queues the message. Without a sender it comes from the server's own ID, which stands
    /// for the host here; a team number makes it a player's message.
    /// </summary>
    private void SendMessage(MessageType type, object? body = null, long from = MultiplayerServer.serverTeamID)
    {
        var bytes = body == null ? NetworkMessage.empty : Serializer.Serialize(body);
        // Only the host's messages are split when they are too large; a player's message goes in
        // whole. The parts carry the type SPLIT, and the real type is handed to the splitter
        // instead.
        if (from != MultiplayerServer.serverTeamID || !MessageSplitter.ShouldSplitMessage(bytes)) _race.input.ReceiveMessage(new NetworkPacket().Setup(from, type, new NetworkMessage(bytes)));
        else
            foreach (var part in MessageSplitter.SplitMessage(bytes, type)) _race.input.ReceiveMessage(new NetworkPacket().Setup(from, MessageType.SPLIT, part));
    }

    /// <summary>
    /// Steps the race until the condition holds. The condition is checked before each frame, so
    /// nothing runs if it is already true. The default limit of 18000 frames is ten minutes of race
    /// time; reaching it fails the test and shows the complaints.
    /// </summary>
    private void Run(Func<bool> until, int frames = 30 * 600)
    {
        using var scope = _context.Enter();
        for (var frame = 0; !until(); frame++)
        {
            Assert.True(frame < frames, string.Join('\n', _complaints));
            _race.UpdateSimulation(Frame);
            // Empties the queue after every frame, so the next check of the condition sees all
            // that this frame sent. Split parts are not recorded themselves; the merger passes the
            // joined message on to Hear.
            while (_race.output.outputMessages.TryDequeue(out var packet))
                if (packet.GetNetworkMessageType() == MessageType.SPLIT) _merger.ReceivePacket(packet, Hear);
                else Hear(packet);
        }
    }

    private void Hear(NetworkPacket packet) => _received.Add((packet.GetPlayerID(), packet.GetNetworkMessageType(), packet));

    private void RunFrames(int count)
    {
        // The condition is called once more than there are frames: for a count of 2 it sees 2, 1
        // and 0, and two frames run between these checks. The count must not be negative, because
        // the countdown would then miss 0.
        var left = count;
        Run(() => left-- == 0);
    }

    private int Count(MessageType type) => _received.Count(message => message.Type == type);

    [Fact]
    public void Only_the_host_leads_it_and_players_order_only_their_own_cars()
    {
        // Team 3 is a player and not the host, so a second later there must still be no update.
        SendMessage(MessageType.WRAPPER_command_StartSession, from: 3);
        RunFrames(30);
        Assert.Equal(0, Count(MessageType.MATCH_update_FrequentUpdate));

        SendMessage(MessageType.WRAPPER_command_StartSession);
        RunFrames(31);
        // In 31 frames, just over a second, six frequent updates and one regular update are due.
        // Another frame length or frame count would change these numbers.
        Assert.Equal((6, 1), (Count(MessageType.MATCH_update_FrequentUpdate), Count(MessageType.MATCH_update_RegularUpdate)));

        // Team 3 owns the vehicles 6 and 7, so vehicle 8 is another team's car.
        var foreign = new MSG_ORDER_SetStrategy { orderID = 1, vehicleID = 8, drivingStyle = (short)DrivingStyle.Conserve };
        var own = new MSG_ORDER_PitVehicle { orderID = 2, vehicleID = 7, changeTyre = true, tyreOption = 2 };
        SendMessage(MessageType.MATCH_order_SetStrategy, foreign, 3);
        SendMessage(MessageType.MATCH_order_PitVehicle, own, 3);
        // This order asks for no work at all on the car, and the next one names a vehicle that
        // does not exist. Neither may be acknowledged.
        SendMessage(MessageType.MATCH_order_PitVehicle, new MSG_ORDER_PitVehicle { orderID = 3, vehicleID = 7 }, 3);
        SendMessage(MessageType.MATCH_order_SetERSMode, new MSG_ORDER_SetERSMode { orderID = 4, vehicleID = -5 }, 3);
        RunFrames(2);
        // Of the four orders only the valid one may be answered, so a single message of either
        // acknowledgement type is allowed.
        var (to, type, packet) = Assert.Single(_received, message => message.Type is MessageType.MATCH_order_Acknowledgement or MessageType.MATCH_order_PitVehicle_Acknowledgement);
        Assert.Equal((3L, MessageType.MATCH_order_PitVehicle_Acknowledgement), (to, type));
        var done = packet.ReadBody<MSG_ORDER_PitData_Acknowledgement>();
        Assert.Equal((2, 7), (done.orderID, done.vehicleID));
        Assert.True(done.totalPitTime > 0);
        using (_context.Enter()) Assert.True(((RacingVehicle)_race.raceManager.vehicleManager.GetVehicle(7)!).strategy.IsGoingToPit());
    }

    [Fact]
    public void An_order_is_carried_out_once_however_often_and_late_it_comes()
    {
        SendMessage(MessageType.WRAPPER_command_StartSession);
        RunFrames(30);
        var car = (RacingVehicle)_race.raceManager.vehicleManager.GetVehicle(7)!;
        // Number 2 goes first on purpose, so that number 1 for the other car arrives out of order.
        // A lower number alone must not get an order refused.
        Call(2);
        // The order for the other car was sent first, but arrives later.
        Call(1, vehicle: 6);
        RunFrames(2);
        Assert.True(((RacingVehicle)_race.raceManager.vehicleManager.GetVehicle(6)!).strategy.IsGoingToPit());
        // Waits for the real stop, because only then can a repeated order be told apart from the
        // first one still being pending.
        Run(() => car.timer.stops == 1);
        // The order is repeated after the stop, because its confirmation got lost together with the connection. It must not call the car in again.
        Call(2);
        RunFrames(2);
        // The three confirmations are for order 2, order 1 and the repeated order 2. A repetition
        // is confirmed again, so that the sender stops asking, but it is not carried out again.
        Assert.Equal((3, false), (Count(MessageType.MATCH_order_PitVehicle_Acknowledgement), car.strategy.IsGoingToPit()));

        // The cancellation has number 4 and overtakes the pit order with number 3. As the older
        // order for the same car, number 3 must not undo it.
        SendMessage(MessageType.MATCH_order_CancelPit, new MSG_ORDER_CancelPit { orderID = 4, vehicleID = 7 }, 3);
        Call(3);
        RunFrames(2);
        Assert.False(car.strategy.IsGoingToPit());

        // The player's game was restarted, so it numbers its orders from 1 again.
        _race.ForgetOrders(3);
        Call(1);
        RunFrames(2);
        Assert.True(car.strategy.IsGoingToPit());

        // Only queues the order, so frames have to be run before its effect can be checked.
        void Call(short number, short vehicle = 7) => SendMessage(MessageType.MATCH_order_PitVehicle, new MSG_ORDER_PitVehicle { orderID = number, vehicleID = vehicle, changeTyre = true, tyreOption = 2 }, 3);
    }

    /// <summary>
    /// Sends a pit order at this many laps after the last moment for it, which is near the end of the second of three
    /// laps.
    /// </summary>
    [Theory]
    [InlineData(-.9f, true)]
    [InlineData(-.05f, true)]
    [InlineData(.01f, false)]
    [InlineData(.5f, false)]
    public void Nobody_is_called_in_for_the_end_of_the_last_lap(float way, bool isCalled)
    {
        SendMessage(MessageType.WRAPPER_command_StartSession);
        RunFrames(30);
        var car = (RacingVehicle)_race.raceManager.vehicleManager.GetVehicle(7)!;
        // Laps count from 0, so the 1 stands for the second lap. If the last call were at 0.9 of a
        // lap, -.9 would wait until 1.0, the start of that lap, and .5 until 2.4, well into the
        // last one.
        Run(() => car.timer.lap + car.pathController.GetDistanceAlongPath01(PathController.PathType.Track) > 1 + _race.raceManager.sessionManager.circuit.lastPitCall01 + way);
        SendMessage(MessageType.MATCH_order_PitVehicle, new MSG_ORDER_PitVehicle { orderID = 1, vehicleID = 7, changeTyre = true, tyreOption = 2 }, 3);
        RunFrames(2);
        // The order is confirmed in all cases. Being too late shows only in the car not heading
        // for the pits.
        Assert.Equal((1, isCalled), (Count(MessageType.MATCH_order_PitVehicle_Acknowledgement), car.strategy.IsGoingToPit()));
        // A car that is called just before the limit must also manage to stop, not only plan to.
        if (isCalled) Run(() => car.timer.stops == 1);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_call_that_nobody_heard_before_the_computer_stopped_the_car_calls_it_in_no_more(bool isNewGame)
    {
        SendMessage(MessageType.WRAPPER_command_StartSession);
        RunFrames(30);
        var car = (RacingVehicle)_race.raceManager.vehicleManager.GetVehicle(7)!;
        SendMessage(MessageType.WRAPPER_event_OnPlayerDisconnect, car.player.playerID, 3);
        // Waits until the car has also left the pit lane, so that what is checked later cannot
        // come from the computer's own stop.
        Run(() => car.timer.stops == 1 && !car.pathState.IsInPitlaneArea());
        // After a restart, the game numbers its orders from 1 again.
        if (isNewGame) _race.ForgetOrders(3);
        SendMessage(MessageType.WRAPPER_event_OnPlayerReconnect, car.player.playerID, 3);
        Call(1);
        // The call is confirmed either way. From the same game it counts as outdated by the
        // computer's stop, while a restarted game has its call obeyed.
        Assert.Equal((1, isNewGame), (Count(MessageType.MATCH_order_PitVehicle_Acknowledgement), car.strategy.IsGoingToPit()));

        // 120 frames are four seconds. A new order after that is obeyed in both cases.
        RunFrames(120);
        Call(2);
        Assert.True(car.strategy.IsGoingToPit());

        // Runs two frames itself, so the effect can be checked right after the call.
        void Call(short number)
        {
            SendMessage(MessageType.MATCH_order_PitVehicle, new MSG_ORDER_PitVehicle { orderID = number, vehicleID = 7, changeTyre = true, tyreOption = 2 }, 3);
            RunFrames(2);
        }
    }

    [Fact]
    public void Whoever_comes_back_finds_his_cars_as_he_had_ordered_them()
    {
        SendMessage(MessageType.WRAPPER_command_StartSession);
        RunFrames(30);
        var player = _race.players.players[3];
        var car = (RacingVehicle)_race.raceManager.vehicleManager.GetVehicle(7)!;
        // Chooses settings that the computer is expected to change while it drives, as the wait
        // below needs both of them to differ.
        SendMessage(MessageType.MATCH_order_SetStrategy, new MSG_ORDER_SetStrategy { orderID = 1, vehicleID = 7, engineMode = (short)car.performance.fuel.GetBestEngineModeForFuelRecovery(), drivingStyle = (short)DrivingStyle.Conserve }, 3);
        RunFrames(2);
        var own = Orders();

        SendMessage(MessageType.WRAPPER_event_OnPlayerDisconnect, player.playerID, 3);
        // Waits until both settings have changed; otherwise the last check would pass without
        // anything being restored. The pattern "is var now" always matches and just keeps one
        // reading for both comparisons.
        Run(() => Orders() is var now && now.Engine != own.Engine && now.Style != own.Style);
        SendMessage(MessageType.WRAPPER_event_OnPlayerReconnect, player.playerID, 3);
        RunFrames(2);
        Assert.Equal(own, Orders());

        (EngineMode Engine, DrivingStyle Style) Orders() => (car.performance.fuel.engineMode, car.performance.drivingStyle.mode);
    }

    [Fact]
    public void A_boost_can_be_asked_for_but_not_taken()
    {
        var race = new HeadlessRace(new RaceSetup(Circuit.ECircuit.Tondela) { RuleSet = "Electric", Laps = 6 }, new FieldOfTeams { Players = 1 }, seed: 1);
        using var scope = race.Context.Enter();
        var car = race.Race.vehicleManager.vehicles[0];
        while (race.Session.lap < 3) race.RunFrame();
        // Every mode except arming is requested in turn, and none of them may have switched the
        // boost on.
        foreach (var mode in Enum.GetValues<AttackModeController.Mode>().Where(mode => mode != AttackModeController.Mode.ArmOnNextAttackZone)) AskForAttack(mode);
        Assert.Equal(AttackModeController.Mode.Disabled, car.attackModeController.mode);
        // Arming is the one request that is granted. The mode becomes active only while the race
        // goes on.
        AskForAttack(AttackModeController.Mode.ArmOnNextAttackZone);
        while (car.attackModeController.mode != AttackModeController.Mode.Active) race.RunFrame();

        // The loop below ends once at least half of the boost's time remains. The request for
        // another mode then comes during the boost and must not end it.
        AskForCheers(FanBoostController.Mode.Activating);
        while (car.fanBoostController.GetRemainingTime01() < 0.5f) race.RunFrame();
        AskForCheers(FanBoostController.Mode.Available);
        Assert.Equal(FanBoostController.Mode.Active, car.fanBoostController.mode);

        // Executes the order directly, without a message, an order number or a vehicle ID, which
        // stays 0.
        void AskForAttack(AttackModeController.Mode mode) => new MSG_ORDER_SetAttackMode { attackMode = (short)mode }.ExecuteOrder(car.player);
        void AskForCheers(FanBoostController.Mode mode) => new MSG_ORDER_SetFanBoost { fanBoostMode = (short)mode }.ExecuteOrder(car.player);
    }

    [Theory]
    [InlineData("Refuelling")]
    [InlineData("Electric")]
    [InlineData("Elimination")]
    public void Whatever_players_order_the_race_goes_on(string rules)
    {
        // Ten player teams own all 20 cars, so the random index below can pick any of them. Fixed
        // seeds for the race and the orders make a failure repeatable.
        var race = new HeadlessRace(new RaceSetup(Circuit.ECircuit.Tondela) { RuleSet = rules, Laps = 5 }, new FieldOfTeams { Players = 10 }, seed: 1);
        using var scope = race.Context.Enter();
        var random = new Random(1);
        race.RunToEnd(() =>
        {
            var car = race.Race.vehicleManager.vehicles[random.Next(20)];
            AnyOrder((short)car.id).ExecuteOrder(car.player);
        });
        // Warnings are allowed here, because senseless orders may well cause them. Only errors
        // fail the test.
        Assert.DoesNotContain(race.Complaints, line => line.StartsWith("Error"));

        MultiplayerOrder AnyOrder(short car) => random.Next(6) switch
        {
            0 => new MSG_ORDER_PitVehicle { vehicleID = car, changeTyre = random.Next(2) == 0, tyreOption = Any(), fixCarCondition = random.Next(2) == 0, changeFuel = random.Next(2) == 0, targetFuel = Any() * 1e9f },
            1 => new MSG_ORDER_CancelPit { vehicleID = car },
            2 => new MSG_ORDER_SetStrategy { vehicleID = car, engineMode = Any(), drivingStyle = Any(), teamOrder = Any() },
            3 => new MSG_ORDER_SetERSMode { vehicleID = car, ERSMode = Any() },
            4 => new MSG_ORDER_SetAttackMode { vehicleID = car, attackMode = Any() },
            _ => new MSG_ORDER_SetFanBoost { vehicleID = car, fanBoostMode = Any() },
        };
        // The upper bound is exclusive, so this gives -1 to 16, including a negative number that
        // is no sensible choice. As a fuel target it is multiplied to between -1 billion and 16
        // billion.
        short Any() => (short)random.Next(-1, 17);
    }

    [Fact]
    public void How_a_race_stands_can_be_read_in_its_log()
    {
        SendMessage(MessageType.WRAPPER_command_StartSession);
        RunFrames(30);
        using var scope = _context.Enter();
        // The constructor lets only warnings and worse through, so the level is lowered for the
        // status lines to reach _complaints.
        Debug.minimumLevel = DebugLogLevel.Log;
        _race.Debug_PrintSimStatus();
        // One line is expected for each of the 20 cars.
        Assert.Equal(20, _complaints.Count(line => line.Contains("[ Vehicle ]")));
        Assert.DoesNotContain(_complaints, line => line.StartsWith("Error"));
    }

    [Fact]
    public void Its_result_is_told_until_the_host_has_it()
    {
        SendMessage(MessageType.WRAPPER_command_StartSession);
        SendMessage(MessageType.WRAPPER_event_OnPlayerDisconnect, _race.players.players[3].playerID, 3);
        // The race's history is sent only once it is over.
        RunFrames(30);
        SendMessage(MessageType.MATCH_command_SyncRaceData, from: 4);
        // A second announcement proves the repetition, as the host has not answered the first one
        // yet.
        Run(() => Count(MessageType.WRAPPER_event_OnSessionEnd) == 2);
        SendMessage(MessageType.WRAPPER_response_OnSessionEnd);
        SendMessage(MessageType.MATCH_command_SyncRaceData, from: 4);
        // Eleven seconds leave time for another announcement, which must not come after the host's
        // answer.
        RunFrames(30 * 11);
        // Team 4 asked for the history twice, but only the request after the end is answered.
        Assert.Equal((2, 1), (Count(MessageType.WRAPPER_event_OnSessionEnd), Count(MessageType.MATCH_response_SyncRaceData)));

        var results = Json.Read<PlayfabPlayerResults>(_received.Last(message => message.Type == MessageType.WRAPPER_event_OnSessionEnd).Packet
            .ReadBody<MSG_Wrapper_OnSessionEnd>().raceResultsJson).Results;
        // Sorting both cars' positions of all teams must give 1 to 20, so no place is missing or
        // given twice.
        Assert.Equal(Enumerable.Range(1, 20), results.SelectMany(team => new[] { team.D1Pos, team.D2Pos }).Order());
        Assert.Equal((1, false, true), (results[3].PS, results[3].B, results[5].B));
        // Warnings are recorded as well, so the race must run without even one.
        Assert.Empty(_complaints);
    }
}
