/// <summary>
/// Takes the player from a wish to join, skip or cancel the queue to a match or an error status.
/// SetState receives the wish and starts the join or cancel request; the receive handlers turn the
/// server's replies into a status. SetStatus keeps the ping loop running while the player is queued
/// or a match is in progress, and reports the change to the current game state. Match details
/// arrive during that pinging, and AcceptMatch stores them before the status becomes inMatch. If
/// the server asks for a login while the player joins or waits, the manager goes idle, logs in
/// again and rejoins.
/// </summary>
public enum MPManagerQueueState { Iddle, JoinQueue, CancelQueue, SkipQueue }

public enum MPManagerQueueStatus
{
    Iddle, inQueue, inMatch, MatchInProgress, CancelQueue, InternalServer_Error, ServiceUnavailable_Error,
    InvalidGameMode_Error, InvalidGameModeSettings_Error, CancelQueue_InQueueError, CancelQueue_InvalidAuthCode,
    QueueReauth_LoginQueueError, InQueue_TimeOut, JoinQueue_TimeOut, CancelQueue_TimeOut, QueueReauth_TimeOut,
}

/// <summary>Waits in the match server's queue until there is a match.</summary>
public sealed class MultiplayerQueueManager : MatchServerRequester
{
    private const float MaxSecondsInQueue = 90;

    private readonly MultiplayerMessageLoop mPingLoop, mJoinRequestLoop, mCancelRequestLoop;
    /// <summary>
    /// Holds what was last asked for, whereas status tells how far it got. A refusal or timeout
    /// changes only the status, so a new try with JoinQueue has to pass through another state, such
    /// as Iddle, or SetState ignores it.
    /// </summary>
    private MPManagerQueueState mCurrentState;

    public MultiplayerQueueManager(MultiplayerClient client) : base(client)
    {
        // SetStatus starts this loop once the server has confirmed the join, or at once for
        // SkipQueue. Match details are listed only here, not in the join loop.
        mPingLoop = Loop(new()
        {
            clientMessageType = MessageType.PING_Queue,
            sendMessageIntervalSeconds = 1,
            timeoutMaxTimeSec = MaxSecondsInQueue,
            // A server that is about to stop refuses the players in its queue with a second HUB_response_JoinQueue.
            serverMessageTypes =
            [
                MessageType.PONG, MessageType.HUB_response_MatchDetails, MessageType.HUB_response_RequestAuth,
                MessageType.HUB_response_CancelQueue, MessageType.HUB_response_JoinQueue
            ],
            sendMessageHandler = OnSendMessageHandler,
            receivedMessageHandler = OnReceivedMessageHandler,
            timeoutHandler = () => StopWaitingForMatch(MPManagerQueueStatus.InQueue_TimeOut),
        });
        mJoinRequestLoop = Loop(new()
        {
            mode = MultiplayerLoopMode.UntilReceived,
            clientMessageType = MessageType.HUB_command_JoinQueue,
            timeoutMaxTimeSec = MaxSecondsInQueue,
            serverMessageTypes = [MessageType.HUB_response_JoinQueue, MessageType.HUB_response_RequestAuth],
            sendMessageHandler = OnSendMessageHandler,
            receivedMessageHandler = OnReceivedMessageHandler,
            timeoutHandler = () => StopWaitingForMatch(MPManagerQueueStatus.JoinQueue_TimeOut),
        });
        // This loop has a receive handler of its own because a login request means something else
        // here: the cancellation counts as done, and no new login is begun.
        mCancelRequestLoop = Loop(new()
        {
            mode = MultiplayerLoopMode.UntilReceived, clientMessageType = MessageType.HUB_command_CancelQueue,
            serverMessageTypes = [MessageType.HUB_response_CancelQueue, MessageType.HUB_response_RequestAuth],
            sendMessageHandler = OnSendMessageHandler, receivedMessageHandler = OnCancelQueueReceivedMessageHandler,
            timeoutHandler = () => StopWaitingForMatch(MPManagerQueueStatus.CancelQueue_TimeOut),
        });
    }

    public MPManagerQueueStatus status { get; private set; }

    public bool SetState(MPManagerQueueState inState)
    {
        if (mCurrentState == inState) return false;
        mCurrentState = inState;
        Debug.Log($"[Queue Manager] New State -> {inState}");
        // Resetting the status before a new request ends the pings of an earlier wait. It also
        // lets the same result be reported again: after JoinQueue_TimeOut a new attempt first
        // returns to Iddle, so a second JoinQueue_TimeOut is a change once more. SkipQueue sends
        // no join request and goes straight to the pings.
        SetStatus(inState == MPManagerQueueState.SkipQueue ? MPManagerQueueStatus.inQueue : MPManagerQueueStatus.Iddle);
        mJoinRequestLoop.Set(inState == MPManagerQueueState.JoinQueue);
        mCancelRequestLoop.Set(inState == MPManagerQueueState.CancelQueue);
        return true;
    }

    public bool SetStatus(MPManagerQueueStatus inStatus)
    {
        if (status == inStatus) return false;
        status = inStatus;
        Debug.Log($"[Queue Manager] New Status -> {inStatus}");
        mPingLoop.Set(inStatus is MPManagerQueueStatus.inQueue or MPManagerQueueStatus.MatchInProgress);
        // The game state is told last, when the new status is stored and the ping loop already
        // switched.
        PassToCurrentGameState(new MultiplayerStageMSG_Queue_OnStatusChange(inStatus));
        return true;
    }

    /// <summary>
    /// SetStatus switches only the ping loop, so a timeout must also stop the join and cancel loops
    /// here. The state stays as it was.
    /// </summary>
    private void StopWaitingForMatch(MPManagerQueueStatus reason)
    {
        if (SetStatus(reason)) StopMessageLoops();
    }

    private bool OnSendMessageHandler(MessageType inType)
    {
        switch (inType)
        {
            case MessageType.HUB_command_JoinQueue:
                return Network.SendMessage(inType, NetworkMessage.FromBody(GetQueueJoinMessage()));
            case MessageType.PING_Queue:
                return Network.SendMessage(inType, Network.statusManager.GetNewPingMessage());
            default:
                // Of the three loops' messages, only the cancel request gets here. A player who
                // isn't logged in sends nothing, and the cancellation is reported as done at once.
                if (ServerLogin.hasPlayerLoggedToServers) return Network.SendMessage(inType);
                SetStatus(MPManagerQueueStatus.CancelQueue);
                return true;
        }
    }

    /// <summary>
    /// The request to join the queue. The server only needs the game
    /// mode: the backend knows which race the player has paid for.
    /// </summary>
    private ORDQueueJoin GetQueueJoinMessage()
    {
        var mode = Client.data.mGameMode;
        var order = new ORDQueueJoin { gameMode = (short)mode };
        if (mode == GameModes.Championship)
            order.championshipID = (short)Game.instance.player.playerChampionshipData.currentChampionshipID;
        // A returning player's race already has its circuit, so only a new search names one. When
        // reconnecting, or when GetNextCircuit gives null, circuit and layout keep their initial
        // values.
        if (!Client.data.mIsReconnectingToRace && Game.instance.raceQueueManager.GetNextCircuit(mode) is { } circuit)
        {
            order.circuit = (short)circuit.CircuitEnum;
            order.layout = (short)circuit.Layout;
        }
        return order;
    }

    private bool OnReceivedMessageHandler(NetworkPacket inPacket, MessageType inType)
    {
        // A late reply mustn't bring a manager that has gone idle back into the queue.
        if (mCurrentState == MPManagerQueueState.Iddle) return false;
        switch (inType)
        {
            case MessageType.HUB_response_JoinQueue:
                // AlreadyInQueue counts as success, so asking again for a place the player still
                // has does no harm. If a refusal arrives during the wait, the error status
                // replaces inQueue and thereby stops the pings. Unlisted responses become
                // InternalServer_Error.
                SetStatus(inPacket.ReadBody<RSPQueueJoin>().response switch
                {
                    RSPQueueJoinStatus.Successfull or RSPQueueJoinStatus.AlreadyInQueue => MPManagerQueueStatus.inQueue,
                    RSPQueueJoinStatus.MatchInProgress => MPManagerQueueStatus.MatchInProgress,
                    RSPQueueJoinStatus.ServiceUnavailable => MPManagerQueueStatus.ServiceUnavailable_Error,
                    RSPQueueJoinStatus.InvalidGameMode => MPManagerQueueStatus.InvalidGameMode_Error,
                    RSPQueueJoinStatus.InvalidGameModeSettings => MPManagerQueueStatus.InvalidGameModeSettings_Error,
                    _ => MPManagerQueueStatus.InternalServer_Error,
                });
                break;
            case MessageType.HUB_response_CancelQueue:
                // The word "or" joins two patterns, so NotInQueue is required for both statuses.
                // The game believes it is waiting while the server says it isn't; the player is
                // therefore marked for a new login and the wait ends with an error.
                if (inPacket.ReadBody<RSPQueueCancel>().response == RSPQueueCancelStatus.NotInQueue
                    && status is MPManagerQueueStatus.inQueue or MPManagerQueueStatus.MatchInProgress)
                {
                    ServerLogin.SetPlayerToReauth();
                    SetStatus(MPManagerQueueStatus.CancelQueue_InQueueError);
                }
                break;
            case MessageType.HUB_response_MatchDetails:
                AcceptMatch(inPacket.ReadBody<RSPMatchDetails>());
                break;
            case MessageType.HUB_response_RequestAuth:
                if (!ServerLogin.TryBeginRelogin()) return false;
                // Going idle first stops the loops and makes the later JoinQueue a real change. If
                // the state stayed JoinQueue, SetState would return false after the login and no
                // request would be sent.
                SetState(MPManagerQueueState.Iddle);
                // The server forgets players who haven't raced for a while. If it
                // is full when they return, they wait like all others.
                LogInAgain(() => SetState(MPManagerQueueState.JoinQueue),
                    reason => SetStatus(reason == ServerLoginErrorStatus.ServiceUnavailable
                        ? MPManagerQueueStatus.ServiceUnavailable_Error
                        : MPManagerQueueStatus.QueueReauth_TimeOut), MatchmakingScreen.OnQueueUpdate);
                break;
        }
        return true;
    }

    private void AcceptMatch(RSPMatchDetails match)
    {
        // Details of a match that is already known are dropped, so a repeated packet doesn't set
        // the circuit again. A match with an unknown circuit or race length is refused below
        // without a change of status, so the pings go on.
        if (!Game.instance.sessionManager.isDifferentMatchUniqueID(match.matchUuid)) return;
        if (Game.instance.circuitManager.GetCircuitByLocationNameLayout(match.name, match.layout) == null
            || !Enum.IsDefined((RaceSessionLength)match.raceLength))
        {
            Debug.LogWarning($"This game has no circuit {match.name} with layout {match.layout}.");
            return;
        }
        Client.game.SetCircuitDetails(match);
        Game.instance.sessionManager.SetMatchUniqueID(match.matchUuid);
        // This comes after the circuit and match ID are stored, because SetStatus tells the game
        // state, which may need them. It also ends the pings.
        SetStatus(MPManagerQueueStatus.inMatch);
    }

    private bool OnCancelQueueReceivedMessageHandler(NetworkPacket inPacket, MessageType inType)
    {
        if (mCurrentState == MPManagerQueueState.Iddle) return false;
        if (inType == MessageType.HUB_response_RequestAuth)
            SetStatus(MPManagerQueueStatus.CancelQueue);
        else
            switch (inPacket.ReadBody<RSPQueueCancel>().response)
            {
                case RSPQueueCancelStatus.Successfull:
                    SetStatus(MPManagerQueueStatus.CancelQueue);
                    break;
                case RSPQueueCancelStatus.InvalidAuthCode:
                    SetStatus(MPManagerQueueStatus.CancelQueue_InvalidAuthCode);
                    break;
                // It is too late to leave the queue: the match has begun, and the player is in it.
                default:
                    // Coming from CancelQueue, this is a real change: the cancel loop stops and a
                    // join request goes out. A reply of AlreadyInQueue or MatchInProgress then
                    // restarts the pings.
                    SetState(MPManagerQueueState.JoinQueue);
                    break;
            }
        return true;
    }
}
