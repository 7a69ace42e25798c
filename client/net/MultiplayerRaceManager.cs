/// <summary>Receives the updates of the match's race, from the start lights on.</summary>
public sealed class MultiplayerRaceManager : MatchServerRequester
{
    public enum State { Idle, Running }

    /// <summary>By how many seconds the game's clock may be behind the time of an update that arrives.</summary>
    private const double MaxClockLagSeconds = 1;

    private readonly MultiplayerMessageLoop mPingLoop;
    private State mCurrentState;

    public MultiplayerRaceManager(MultiplayerClient client) : base(client) => mPingLoop = Loop(new()
    {
        clientMessageType = MessageType.PING_Race,
        serverMessageTypes =
        [
            MessageType.PONG,
            MessageType.MATCH_update_FrequentUpdate,
            MessageType.MATCH_update_RegularUpdate,
            MessageType.MATCH_order_Acknowledgement,
            MessageType.MATCH_order_PitVehicle_Acknowledgement,
            MessageType.MATCH_response_NoMatchFound,
            MessageType.MATCH_response_MatchEnded,
            MessageType.HUB_response_RequestAuth,
        ],
        sendMessageHandler = type => Network.SendMessage(type, Network.statusManager.GetNewPingMessage()),
        receivedMessageHandler = OnReceivedMessageHandler,
    });

    public bool SetState(State inState)
    {
        if (mCurrentState == inState) return false;
        mCurrentState = inState;
        Debug.Log($"[Race Manager] New State -> {inState}");
        mPingLoop.Set(inState == State.Running);
        return true;
    }

    private bool OnReceivedMessageHandler(NetworkPacket inPacket, MessageType inType)
    {
        switch (inType)
        {
            case MessageType.HUB_response_RequestAuth:
                if (!ServerLogin.TryBeginRelogin()) return false;
                SetState(State.Idle);
                LogInAgain(() => SetState(State.Running), _ =>
                {
                    SetState(State.Running);
                    // The login has failed, perhaps because the match now runs on another server,
                    // which can't read this game's messages. Ask the backend where the match is.
                    (Game.instance.stateManager.currentState as MatchPhaseState)?.LostMatchCheck
                        .LeaveIfMatchIsOver(false);
                });
                break;
            case MessageType.MATCH_order_Acknowledgement:
                var acknowledgement = inPacket.Read<TimestampMessage>();
                Network.orders.ProcessAcknowledgement(acknowledgement.serverTimeStamp / 1000,
                    Serializer.Deserialize(new MSG_ORDER_Acknowledgement(), acknowledgement.message)!);
                break;
            case MessageType.MATCH_order_PitVehicle_Acknowledgement:
                var pitStopReply = inPacket.Read<TimestampMessage>();
                var pitStopAcknowledgement = Serializer.Deserialize(new MSG_ORDER_PitData_Acknowledgement(),
                    pitStopReply.message)!;
                if (!Network.orders.ProcessAcknowledgement(pitStopReply.serverTimeStamp / 1000, pitStopAcknowledgement)
                    || Game.instance.vehicleManager.GetVehicle(pitStopAcknowledgement.vehicleID) is not { } car
                    || !car.driver.IsPlayersDriver())
                    break;
                car.vehicleData.UpdatePitStop(pitStopAcknowledgement);
                if (pitStopAcknowledgement.totalPitTime < 0)
                    Game.instance.sessionManager.radioMessageManager.ReportRefusedPitCall(car.carID);
                break;
            case MessageType.MATCH_update_FrequentUpdate or MessageType.MATCH_update_RegularUpdate:
                var raceUpdate = inPacket.Read(MessagePooling.GetTimestampMessage());
                if (PacketValidator.IsValidTime(raceUpdate.serverTimeStamp))
                {
                    var updateTime = raceUpdate.serverTimeStamp / 1000;
                    CorrectSlowClock(updateTime);
                    MultiplayerGame.ProcessNetworkStates(raceUpdate.message,
                        inType == MessageType.MATCH_update_FrequentUpdate
                            ? NetworkState.NetworkStateType.FrequentData
                            : NetworkState.NetworkStateType.RegularData, updateTime);
                }
                MessagePooling.ReturnTimestampMessage(raceUpdate);
                break;
            case MessageType.MATCH_response_NoMatchFound:
                Game.instance.stateManager.GetState<MultiplayerRaceState>()?.OnMatchUnknownToServer();
                break;
        }
        return true;
    }

    /// <summary>
    /// Sets the game's clock forward if an update seems to come from the future. The clock may have stood still
    /// while the player's machine slept. All cars would then be late until the server's next reply to a ping.
    /// </summary>
    /// <param name="inUpdateTime">When the server sent the update, in seconds by its clock.</param>
    private void CorrectSlowClock(double inUpdateTime)
    {
        // Packets are processed before the length of the current frame is added to the clock.
        var now = inUpdateTime - Clock.RealDelta;
        if (now - Client.time.time > MaxClockLagSeconds) Client.time.UpdateNetworkTime(now * 1000);
    }
}

/// <summary>
/// Requests the tyre history of all cars after the end of a race, before the pages with the result are shown.
/// </summary>
public sealed class MultiplayerRaceEndManager : MatchServerRequester
{
    public enum RaceEndState { Idle, Running }

    /// <summary>
    /// Seconds to wait for the history of tyres. After that, the player gets to the podium without it.
    /// </summary>
    private const float Timeout = 20;

    private readonly MultiplayerMessageLoop mPingLoop, mSyncLapDataLoop;
    private RaceEndState mCurrentState;
    private RaceEndStatus mCurrentStatus;

    public MultiplayerRaceEndManager(MultiplayerClient client) : base(client)
    {
        mPingLoop = Loop(new()
        {
            clientMessageType = MessageType.PING_Race,
            serverMessageTypes =
            [
                MessageType.PONG, MessageType.MATCH_response_MatchEnded, MessageType.MATCH_response_NoMatchFound,
                MessageType.HUB_response_RequestAuth
            ],
            sendMessageHandler = type => Network.SendMessage(type, Network.statusManager.GetNewPingMessage()),
            receivedMessageHandler = OnReceivedMessageHandler,
        });
        mSyncLapDataLoop = Loop(new()
        {
            mode = MultiplayerLoopMode.UntilReceived,
            clientMessageType = MessageType.MATCH_command_SyncRaceData,
            sendMessageIntervalSeconds = 1,
            timeoutMessageMaxCounter = 0,
            serverMessageTypes = [MessageType.MATCH_response_SyncRaceData, MessageType.MATCH_response_NoMatchFound],
            timeoutMaxTimeSec = Timeout,
            sendMessageHandler = type => Network.SendMessage(type),
            receivedMessageHandler = OnReceivedMessageHandler,
            timeoutHandler = () => SetStatus(RaceEndStatus.InPostRace),
        });
    }

    public bool SetState(RaceEndState inState)
    {
        if (mCurrentState == inState) return false;
        mCurrentState = inState;
        Debug.Log($"[Race End Manager] New State -> {inState}");
        SetStatus(inState == RaceEndState.Running ? RaceEndStatus.WaitingLapData : RaceEndStatus.Idle);
        return true;
    }

    public bool SetStatus(RaceEndStatus inStatus)
    {
        if (mCurrentStatus == inStatus) return false;
        mCurrentStatus = inStatus;
        Debug.Log($"[Race End Manager] New Status -> {inStatus}");
        mPingLoop.Set(inStatus == RaceEndStatus.WaitingLapData);
        mSyncLapDataLoop.Set(inStatus == RaceEndStatus.WaitingLapData);
        PassToCurrentGameState(new MultiplayerStateMSG_RaceEnd_OnStatusChange(inStatus));
        return true;
    }

    private bool OnReceivedMessageHandler(NetworkPacket inPacket, MessageType inType)
    {
        switch (inType)
        {
            case MessageType.HUB_response_RequestAuth:
                if (!ServerLogin.TryBeginRelogin()) return false;
                SetStatus(RaceEndStatus.Idle);
                LogInAgain(() => SetStatus(RaceEndStatus.WaitingLapData));
                break;
            case MessageType.MATCH_response_SyncRaceData:
                var envelope = inPacket.Read(MessagePooling.GetNetworkMessage());
                var raceHistory = BitSerializer.Deserialize(new MSG_Update_RaceHistory(), envelope.message)!;
                MessagePooling.ReturnNetworkMessage(envelope);
                Game.instance.raceDataManager.OnTyreHistory(raceHistory);
                // Correct the number of pit stops: updates only contain a car's
                // last stop, so a player who was away has missed earlier ones.
                foreach (var car in raceHistory.vehicleRaceHistory.OfType<VehicleRaceHistory>())
                    if (Game.instance.vehicleManager.GetVehicle(car.vehicleID)?.vehicleData is { } data)
                        data.stops = Math.Max(data.stops, car.tyreHistory.Length - 1);
                SetStatus(RaceEndStatus.InPostRace);
                break;
            case MessageType.MATCH_response_NoMatchFound:
                SetStatus(RaceEndStatus.InPostRace);
                break;
        }
        return true;
    }
}
