/*
 * Empties the race's input queue once per frame and turns packets into calls on the simulation
 * and, often, answers in its output queue. Update hands the packets one by one to ExecuteMessage,
 * which picks a handler by message type; the sender's id is checked before anything is done. A
 * packet that caused no error then goes to the two repeaters, which look for the host's
 * confirmation. The newest orders are remembered between frames, until ForgetOrders clears those
 * of a team. The output queue has no lock, so no other thread may empty it during Update.
 */
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace SimulationLibrary;

/// <summary>
/// Receives the messages that the host and the players send to the race, and does what they ask for.
/// Ignores messages that their sender isn't allowed to send.
/// </summary>
public sealed class MessageProcessor
{
    /// <summary>
    /// Bounds the work of one frame, so that a flood of messages can't hold up the race. The rest
    /// stays queued in its order: 250 waiting packets take three frames, with 100, 100 and 50.
    /// </summary>
    private const int MaxPacketsPerFrame = 100;

    private readonly Simulation mSimulation;
    private readonly MessageMerger mMessageMerger = new();

    /// <summary>
    /// The newest order and its confirmation, for each team, group of orders and car. A game repeats an order until
    /// it is confirmed. A repeated order gets the stored confirmation again and isn't carried out twice.
    /// </summary>
    private readonly
        Dictionary<(long Team, MultiplayerOrder.Group, short Car), (short Number, MSG_ORDER_Acknowledgement Answer)>
        mLatestOrders = [];

    /// <summary>
    /// Sends the results of the race to the host again and again, until the host confirms them.
    /// <see cref="ShutdownMessageRepeater"/> does the same with the message that the simulation is shutting down.
    /// </summary>
    internal MultiplayerMessageLoop EndSessionMessageRepeater { get; }
    internal MultiplayerMessageLoop ShutdownMessageRepeater { get; }

    private SimulationOutput Output => mSimulation.output;

    /// <summary>
    /// Runs inside the constructor of Simulation, when the queues exist but the vehicle data
    /// manager doesn't yet. So this only stores references and prepares the repeaters. OnEndRace
    /// and Shutdown start them later.
    /// </summary>
    public MessageProcessor(Simulation simulation)
    {
        mSimulation = simulation;
        EndSessionMessageRepeater = Loop(MessageType.WRAPPER_event_OnSessionEnd,
            MessageType.WRAPPER_response_OnSessionEnd, simulation.SendEndRaceResultsMessage);
        ShutdownMessageRepeater = Loop(MessageType.WRAPPER_event_OnShutdown, MessageType.WRAPPER_ack_OnShutdown,
            () => Output.SendMessage(MultiplayerServer.serverTeamID, MessageType.WRAPPER_event_OnShutdown,
                new(NetworkMessage.empty)));
    }

    /// <summary>
    /// Only a confirmation with the host's id, 100, is accepted. The same message type from a team,
    /// 0 to 9, makes the handler return false.
    /// </summary>
    private static MultiplayerMessageLoop
        Loop(MessageType sentType, MessageType confirmationType, Action sendMessage) => new(new()
    {
        mode = MultiplayerLoopMode.UntilReceived, clientMessageType = sentType, serverMessageTypes = [confirmationType],
        timeoutMessageMaxCounter = 0,
        sendMessageHandler = _ =>
        {
            sendMessage();
            return true;
        },
        receivedMessageHandler = (packet, _) => packet.GetPlayerID() == MultiplayerServer.serverTeamID,
    });

    public void Update(float inSecondsSinceLastUpdate)
    {
        // Input comes first, so that a confirmation that is already waiting reaches the repeaters
        // before they can send again.
        ProcessInputPackets();
        EndSessionMessageRepeater.OnUpdate(inSecondsSinceLastUpdate);
        ShutdownMessageRepeater.OnUpdate(inSecondsSinceLastUpdate);
    }

    private void ProcessInputPackets()
    {
        for (var packetCount = 0; packetCount < MaxPacketsPerFrame; packetCount++)
        {
            // Returning here skips the log line at the end, which is therefore written only after
            // 100 packets in one frame, even if the queue is empty by then.
            if (!mSimulation.input.inputMessages.TryDequeue(out var packet)) return;
            // An error in a player's packet costs only that packet. The filter lets errors in the
            // host's packets through to the caller of Update, so a failed setup command isn't
            // passed over.
            try
            {
                ExecuteMessage(packet);
                EndSessionMessageRepeater.OnMessageReceived(packet);
                ShutdownMessageRepeater.OnMessageReceived(packet);
            }
            catch (Exception error) when (packet.GetPlayerID() != MultiplayerServer.serverTeamID)
            {
                // Only a warning, because players may send anything, and the race itself isn't at fault.
                Debug.LogWarning(
                    $"Message {packet.GetNetworkMessageType()} from team {packet.GetPlayerID()} was ignored: {error.Message}");
            }
        }
        Debug.Log("[Input Messages Process] Reached Maximum interations");
    }

    /// <summary>
    /// The host's id lies outside the range of team ids, so no packet can pass both this check and
    /// the one for players.
    /// </summary>
    private static bool ValidatePacketFromMatchServer(NetworkPacket packet)
    {
        if (packet.GetPlayerID() == MultiplayerServer.serverTeamID) return true;
        Debug.Log($"Invalid Packet From Match Server - {packet.GetNetworkMessageType()} - ID - {packet.GetPlayerID()}");
        return false;
    }

    /// <summary>
    /// Finds the player by the sender's id, not by anything in the message body. The range is
    /// checked before the cast, because an unchecked cast to int would turn 4294967297 into team 1.
    /// </summary>
    private Player? ValidatePacketFromPlayer(NetworkPacket packet)
    {
        if (packet.GetPlayerID() is >= 0 and < PlayerManager.maxPlayers
            && mSimulation.players.GetPlayerByTeamIndex((int)packet.GetPlayerID()) is { } player)
            return player;
        Debug.Log($"Invalid Packet From Player - {packet.GetNetworkMessageType()} - ID - {packet.GetPlayerID()}");
        return null;
    }

    /// <summary>
    /// The cases with ranges rely on the numeric order of MessageType: a type that is inserted
    /// between two bounds lands in that case without a change here. Types without a case are
    /// dropped silently.
    /// </summary>
    public void ExecuteMessage(NetworkPacket packet)
    {
        var type = packet.GetNetworkMessageType();
        switch (type)
        {
            case MessageType.SPLIT:
                if (!ValidatePacketFromMatchServer(packet)) return;
                // The merger passes a completed message to ReceiveMessage, which puts it at the
                // end of the input queue. It then comes through this switch again, and its sender
                // is checked again.
                mMessageMerger.ReceivePacket(packet, mSimulation.input.ReceiveMessage);
                mMessageMerger.RemoveOldMessages();
                return;
            case >= MessageType.WRAPPER_command_SetupDesignData and <= MessageType.WRAPPER_command_Shutdown:
                if (ValidatePacketFromMatchServer(packet)) ExecuteCommand(type, packet);
                return;
            case >= MessageType.MATCH_command_SyncRaceData and <= MessageType.MATCH_command_GameModeRegularData:
                SendRaceDataToPlayer(type, packet);
                return;
            case >= MessageType.MATCH_order_PitVehicle and <= MessageType.MATCH_order_SetFanBoost:
                ExecuteOrder(type, packet);
                return;
            case MessageType.MATCH_order_QuitGame:
                QuitGame(packet);
                return;
            // Although these types share their prefix with the host's messages, the packet must
            // bear the id of the team whose connection has changed.
            case MessageType.WRAPPER_event_OnPlayerDisconnect or MessageType.WRAPPER_event_OnPlayerReconnect:
                HandleConnectionChange(type == MessageType.WRAPPER_event_OnPlayerDisconnect, packet);
                return;
            // Match passes on the players' debug commands only if this is a development server.
            case MessageType.DEBUG_command_SetSimSpeed when ValidatePacketFromPlayer(packet) != null:
                MultiplayerDebug.SetSpeed((MultiplayerDebug.Speed)packet.Read<NetworkMessage>().ReadMessageAsShort());
                return;
            case MessageType.DEBUG_command_EndSession when ValidatePacketFromPlayer(packet) != null:
                MultiplayerDebug.EndSimulationSession();
                return;
        }
    }

    private void ExecuteCommand(MessageType type, NetworkPacket packet)
    {
        switch (type)
        {
            case MessageType.WRAPPER_command_SetupDesignData:
                mSimulation.SetupDesignData(packet.ReadBody<MSG_Wrapper_SetupDesignDataConfig>());
                // Sent only once the design data is set up. If that throws, the host gets no
                // answer.
                Output.SendMessage(MultiplayerServer.serverTeamID, MessageType.WRAPPER_event_OnSetupDesignData,
                    new(NetworkMessage.empty));
                break;
            case MessageType.WRAPPER_command_SetupPlayers:
                // The arguments are evaluated before the call, so the cars already stand on the
                // grid when the answer is queued.
                Output.SendMessage(MultiplayerServer.serverTeamID, MessageType.WRAPPER_event_OnSetupPlayers,
                    mSimulation.SetupSimulationConfig(packet.ReadBody<MSG_Wrapper_SetupTeamsConfig>()));
                break;
            case MessageType.WRAPPER_command_StartSession:
                mSimulation.StartRace();
                Output.SendMessage(MultiplayerServer.allPlayersTeamID, MessageType.WRAPPER_event_OnSessionStart,
                    new(NetworkMessage.empty));
                break;
            case MessageType.WRAPPER_command_Shutdown:
                // Ends nothing at once: it stops the regular state updates and starts the shutdown
                // repeater. Update must still be called afterwards, or the host never gets the
                // message.
                mSimulation.Shutdown();
                break;
        }
    }

    /// <summary>
    /// Answers questions about the race: about its history once
    /// it is over, about its game mode as soon as it has started.
    /// </summary>
    private void SendRaceDataToPlayer(MessageType type, NetworkPacket packet)
    {
        // The history is an empty array until OnEndRace fills it, so a question that comes earlier
        // gets no answer instead of an empty one.
        var isAvailable = type == MessageType.MATCH_command_SyncRaceData
            ? mSimulation.state == SimulationState.EndRace
            : TutorialSimulation.hasSessionStarted;
        if (!isAvailable || ValidatePacketFromPlayer(packet) is not { } player) return;
        var session = mSimulation.raceManager.sessionManager;
        var (replyType, message) = type switch
        {
            MessageType.MATCH_command_SyncRaceData => (MessageType.MATCH_response_SyncRaceData,
                new NetworkMessage(mSimulation.tyreHistory)),
            MessageType.MATCH_command_GameModeSetupData => (MessageType.MATCH_response_GameModeSetupData,
                NetworkMessage.FromBody(session.GetGameModeSetupData(player))),
            _ => (MessageType.MATCH_response_GameModeRegularData,
                NetworkMessage.FromBody(session.GetGameModeRegularData(player))),
        };
        Output.SendMessage(packet.GetPlayerID(), replyType, message);
    }

    private void ExecuteOrder(MessageType type, NetworkPacket packet)
    {
        if (ValidatePacketFromPlayer(packet) is not { } player) return;
        // The last arm takes any type in the range that isn't named above it. A new order type
        // needs its own arm, or its body is read as a SetFanBoost order.
        MultiplayerOrder order = type switch
        {
            MessageType.MATCH_order_PitVehicle => packet.ReadBody<MSG_ORDER_PitVehicle_Extended>(),
            MessageType.MATCH_order_CancelPit => packet.ReadBody<MSG_ORDER_CancelPit_Extended>(),
            MessageType.MATCH_order_SetStrategy => packet.ReadBody<MSG_ORDER_SetStrategy_Extended>(),
            MessageType.MATCH_order_SetERSMode => packet.ReadBody<MSG_ORDER_SetERSMode_Extended>(),
            MessageType.MATCH_order_SetAttackMode => packet.ReadBody<MSG_ORDER_SetAttackMode_Extended>(),
            _ => packet.ReadBody<MSG_ORDER_SetFanBoost_Extended>(),
        };
        // A game repeats an order until it is answered, and orders can arrive in the wrong order. So a repeated
        // order only gets its answer again, and an order that is older than the newest one is ignored.
        var kind = (packet.GetPlayerID(), order.group, order.targetVehicleID);
        // Without an entry this gives number 0 and a null answer, so it is the null that marks the
        // first order of its kind.
        var (newestOrderNumber, done) = mLatestOrders.GetValueOrDefault(kind);
        // The cast keeps the comparison right when the numbers overflow: -32768 after 32767
        // differs by -65535, which becomes 1 and counts as newer. Order 5 after 7 gives -2 and is
        // older.
        if (done == null || (short)(order.ID - newestOrderNumber) > 0)
        {
            // An order without a confirmation isn't stored, so a repetition of it is tried afresh.
            if ((done = order.ExecuteOrder(player)) == null) return;
            mLatestOrders[kind] = (order.ID, done);
        }
        else if (order.ID != newestOrderNumber) return;
        // The class of the answer decides the message type, so a stored answer goes out under the
        // same type as the first time.
        Output.SendMessage(packet.GetPlayerID(), done is MSG_ORDER_PitData_Acknowledgement
            ? MessageType.MATCH_order_PitVehicle_Acknowledgement
            : MessageType.MATCH_order_Acknowledgement, NetworkMessage.FromBody(done));
    }

    /// <summary>
    /// Call when a team's game loads the race again, because it then numbers its orders from 1 again.
    /// </summary>
    internal void ForgetOrders(int team)
    {
        // If the old entries stayed, order 1 after order 40 would give -39 and be ignored as too
        // old. ToArray ends the search before the first removal changes the dictionary.
        foreach (var kind in mLatestOrders.Keys.Where(kind => kind.Team == team).ToArray()) mLatestOrders.Remove(kind);
    }

    private void QuitGame(NetworkPacket packet)
    {
        var isAllowed = mSimulation.CanPlayerQuitGame();
        Debug.Log($"Quit Game Order - {isAllowed}");
        if (!isAllowed || ValidatePacketFromPlayer(packet) is not { } player) return;
        // The body is read before the player's state changes, so an unreadable message leaves him
        // in the race.
        var order = packet.ReadBody<MSG_ORDER_QuitGame>();
        // QuitPlayer also returns true for a player who has already quit, so a repeated request is
        // reported to the host again.
        if (mSimulation.players.QuitPlayer(player))
            Output.SendMessage(MultiplayerServer.serverTeamID, MessageType.WRAPPER_event_OnPlayerQuit,
                NetworkMessage.FromBody(new MSG_Wrapper_OnPlayerQuitGame
                    { orderID = order.orderID, playerID = player.playerID }));
    }

    private void HandleConnectionChange(bool isConnectionLost, NetworkPacket packet)
    {
        if (ValidatePacketFromPlayer(packet) is not { } player) return;
        var id = packet.Read<NetworkMessage>().ReadMessageAsString();
        // The result says that a player with this id exists, not that his state has changed. So a
        // repeated message is acknowledged again, while an unknown id gets no acknowledgement.
        if (isConnectionLost
            ? mSimulation.players.DisconnectPlayer(id, player)
            : mSimulation.players.ReconnectPlayer(id, player))
            Output.SendMessage(MultiplayerServer.serverTeamID, isConnectionLost
                ? MessageType.WRAPPER_acknowledgement_OnPlayerDisconnect
                : MessageType.WRAPPER_acknowledgement_OnPlayerReconnect, NetworkMessage.FromBody(id));
    }
}
