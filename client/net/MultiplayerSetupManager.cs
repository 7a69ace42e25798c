public enum MPManagerSetupState { Iddle, SetupRace, SetupSend, SetupComplete }

public enum MPManagerSetupStatus
{
    Iddle, SetupRace, WaitingOthersSetup, SetupComplete, WaitGameModeData, InRace, RaceEnded, NoRaceFound, Setup_Error,
    Timeout
}

/// <summary>
/// Sends the player's choice of tyres for the start, and then
/// fetches the starting grid and the first updates of the race.
/// </summary>
public sealed class MultiplayerSetupManager : MatchServerRequester
{
    private readonly MultiplayerMessageLoop mSetupLoop, mPingSetupLoop, mPingPreRaceLoop;

    private MSG_ORDER_Setup mTyreChoice = new();

    public MultiplayerSetupManager(MultiplayerClient client) : base(client)
    {
        MessageType[] sharedReplyTypes =
        [
            MessageType.MATCH_response_MatchEnded, MessageType.MATCH_response_NoMatchFound,
            MessageType.HUB_response_RequestAuth, MessageType.PONG
        ];
        mSetupLoop = Loop(CreateSettings(MessageType.MATCH_command_Setup, 2, 0, [MessageType.MATCH_response_Setup]));
        mSetupLoop.settings.mode = MultiplayerLoopMode.UntilReceived;
        mPingSetupLoop = Loop(CreateSettings(MessageType.PING_Setup, 2, 90,
        [
            .. sharedReplyTypes, MessageType.MATCH_response_ResourceData,
            MessageType.MATCH_response_Setup_QualifyingResults,
            MessageType.MATCH_response_Setup_FrequentData, MessageType.MATCH_response_Setup_RegularData
        ]));
        mPingPreRaceLoop = Loop(CreateSettings(MessageType.PING_PreRace, 5, 60, sharedReplyTypes));

        MultiplayerMessageLoopSettings CreateSettings(MessageType requestType, float intervalSeconds, float limit,
            MessageType[] replyTypes) => new()
        {
            clientMessageType = requestType, sendMessageIntervalSeconds = intervalSeconds, timeoutMaxTimeSec = limit,
            serverMessageTypes = replyTypes,
            sendMessageHandler = OnSendMessageHandler, receivedMessageHandler = OnReceivedMessageHandler,
            timeoutHandler = OnTimeoutHandler,
            // No limit on attempts, because a player can still join the running race when his connection is back.
            timeoutMessageMaxCounter = 0,
        };
    }

    public MPManagerSetupState state { get; private set; }
    public MPManagerSetupStatus status { get; private set; }
    public PingSetupStage setupStage { get; private set; }

    public bool SetState(MPManagerSetupState inState)
    {
        if (state == inState) return false;
        state = inState;
        Debug.Log($"[Setup Manager] New State -> {inState}");
        if (inState != MPManagerSetupState.SetupComplete)
            SetStatus(inState switch
            {
                MPManagerSetupState.SetupRace => MPManagerSetupStatus.SetupRace,
                MPManagerSetupState.SetupSend => MPManagerSetupStatus.WaitingOthersSetup,
                _ => MPManagerSetupStatus.Iddle,
            });
        return true;
    }

    public bool SetStatus(MPManagerSetupStatus inStatus)
    {
        if (status == inStatus) return false;
        status = inStatus;
        Debug.Log($"[Setup Manager] New Status -> {inStatus}");
        switch (inStatus)
        {
            case MPManagerSetupStatus.Iddle:
                StopMessageLoops();
                break;
            case MPManagerSetupStatus.SetupRace:
                setupStage = PingSetupStage.QualifyingResults;
                mPingSetupLoop.Start();
                // Send the tyres again, because after a new login it is unknown whether they have arrived.
                if (state == MPManagerSetupState.SetupSend) mSetupLoop.Start();
                break;
            case MPManagerSetupStatus.WaitingOthersSetup:
                // Remember the player's choice, because the server's data for the starting
                // grid replaces it with other tyres if the server hasn't received it yet.
                mTyreChoice = new() { car1TyreOption = GetTyreChoice(0), car2TyreOption = GetTyreChoice(1) };
                mSetupLoop.Start();
                break;
            case MPManagerSetupStatus.SetupComplete or MPManagerSetupStatus.WaitGameModeData:
                mSetupLoop.Stop();
                break;
            case MPManagerSetupStatus.InRace or MPManagerSetupStatus.RaceEnded or MPManagerSetupStatus.NoRaceFound:
                // When the race page opens, keep sending tyres that aren't confirmed
                // yet: they can reach the server while the cars still stand on the grid.
                if (inStatus != MPManagerSetupStatus.InRace) mSetupLoop.Stop();
                mPingSetupLoop.Stop();
                mPingPreRaceLoop.Start();
                break;
        }
        PassToCurrentGameState(new MultiplayerStateMSG_Setup_OnStatusChange(inStatus));
        return true;
    }

    private void OnTimeoutHandler()
    {
        // Ignore a timeout once the race page is open, because everything has arrived
        // by then. NetworkStatusManager notices if the connection is lost later.
        if (status != MPManagerSetupStatus.InRace && SetStatus(MPManagerSetupStatus.Timeout)) StopMessageLoops();
    }

    private bool OnSendMessageHandler(MessageType inType) => inType switch
    {
        MessageType.PING_Setup => SendPing(),
        MessageType.MATCH_command_Setup => Network.SendMessage(inType, NetworkMessage.FromBody(mTyreChoice)),
        _ => Network.SendMessage(inType, Network.statusManager.GetNewPingMessage()),
    };

    /// <summary>
    /// The tyres for one of the player's cars. If he was away when he
    /// had to choose them, the car gets those that the game recommends.
    /// </summary>
    private static short GetTyreChoice(int car) =>
        (short)(Game.instance.sessionManager.eventResultsManager.GetTyreOptionChoice(car)
            is not (int)TyreOption.AutoPick and var chosenOption
            ? chosenOption
            : (int)TyreSet.GetTyreOption(RaceTyrePlanner.RecommendStartCompound(car)));

    private bool SendPing() => Network.SendMessage(MessageType.PING_Extended,
        Network.statusManager.GetNewExtendedPingMessage(MessageType.PING_Setup,
            new MSG_PING_Setup { stage = setupStage }));

    /// <summary>Requests the data of this setup stage at once, without waiting for the next regular ping.</summary>
    private void Request(PingSetupStage stage)
    {
        setupStage = stage;
        SendPing();
    }

    private bool OnReceivedMessageHandler(NetworkPacket inPacket, MessageType inType)
    {
        if (state == MPManagerSetupState.Iddle) return false;
        switch (inType)
        {
            case MessageType.HUB_response_RequestAuth:
                if (!ServerLogin.TryBeginRelogin()) return false;
                SetStatus(MPManagerSetupStatus.Iddle);
                LogInAgain(() => SetStatus(MPManagerSetupStatus.SetupRace),
                    _ => SetStatus(MPManagerSetupStatus.Setup_Error));
                break;
            case MessageType.MATCH_response_Setup:
                if (status <= MPManagerSetupStatus.WaitGameModeData) SetStatus(MPManagerSetupStatus.SetupComplete);
                break;
            // All players have chosen their tyres, so the server starts the race earlier. Store the new times.
            case MessageType.MATCH_response_ResourceData:
                Client.time.sync.SetupSyncedTime(inPacket.ReadBody<MSG_Response_ResourceData>());
                break;
            case MessageType.MATCH_response_Setup_QualifyingResults:
                Game.instance.teamManager.SetupQualifyingData(Read<MSG_Response_Setup_QualifyingResults>(inPacket)
                    .qualifyingResults);
                // If the server hasn't confirmed the player's tyres yet, send them
                // before the next request, so that its reply already includes them.
                if (mSetupLoop.isRunning) OnSendMessageHandler(MessageType.MATCH_command_Setup);
                Request(PingSetupStage.FrequentData);
                break;
            case MessageType.MATCH_response_Setup_FrequentData:
                Client.data.SetFrequentData(Read<MSG_Response_Setup_FrequentData>(inPacket).frequentUpdateData);
                Request(PingSetupStage.RegularData);
                break;
            case MessageType.MATCH_response_Setup_RegularData:
                Client.data.SetRegularData(Read<MSG_Response_Setup_RegularData>(inPacket).regularUpdateData);
                SetStatus(MPManagerSetupStatus.InRace);
                break;
            case MessageType.MATCH_response_NoMatchFound:
                SetStatus(MPManagerSetupStatus.NoRaceFound);
                break;
            case MessageType.MATCH_response_MatchEnded:
                SetStatus(MPManagerSetupStatus.RaceEnded);
                break;
        }
        return true;

        static T Read<T>(NetworkPacket packet) where T : class, new() =>
            Serializer.Deserialize(new T(), packet.Read<TimestampMessage>().message)!;
    }
}
