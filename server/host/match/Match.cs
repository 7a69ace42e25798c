using System.Collections.Concurrent;
using System.Security.Cryptography;
using Career;
using SimulationLibrary;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace MatchServer;

/// <summary>
/// A match: one race between players, from loading to the finish. Matches are independent:
/// if one fails, its players get their entry fees back, and no other match is affected.
/// </summary>
public sealed class Match
{
    private enum Stage { Loading, Setup, Grid, Race, Over, Closing, Closed }

    private sealed class Participant(int team, string player)
    {
        public int Team => team;
        public string Player => player;
        public volatile PlayerSession? Session;
        public double LastMessageTime;
        public bool HasLoaded, HasChosenTyres, HasLeft, IsDisconnected;
        public short[] Tyres = new short[2];
    }

    /// <summary>After a silence of this length, orders that the player's game repeats may be outdated.</summary>
    private const double ShortSilenceSeconds = 3;

    private readonly MatchServer _server;
    private readonly MessageRouter _router;
    private readonly MatchServerOptions _options;
    private readonly MatchSetup _matchSetup;
    private readonly Simulation _simulation = new();
    private readonly SimContext _simulationContext;
    private readonly MessageMerger _splitMessageMerger = new();
    private readonly Participant[] _participants;
    private readonly ConcurrentQueue<(PlayerSession From, NetworkPacket Packet)> _receivedMessages = [];
    private readonly (short Entry, double Time)[] _latestSmileyByTeam = new (short, double)[PlayerManager.maxPlayers];
    private readonly double _openedTime;

    /// <summary>
    /// Limits how often the match writes to the log, because players can
    /// send any number of bad packets, and they mustn't fill the disk.
    /// </summary>
    private readonly TokenBucket _logLimit = new(0.1, 10);
    private volatile Stage _stage;
    private double _raceStartTime,
        _setupEndTime,
        _endTime,
        _framesSincePresenceCheck,
        _timeWhenHalfOfPlayersHadLoaded = double.NaN;

    /// <summary>
    /// The server's time at the start of this frame. The race is
    /// simulated up to this time, however long the simulation takes.
    /// </summary>
    private double _frameStartTime;
    private MSG_Response_ResourceData? _matchTimetableMessage;
    private RSPPlayerQualifyingData[]? _startingGrid;
    private MSG_Wrapper_OnSetupTeams? _teamsSetupMessage;
    private bool _isRaceStartEarlierThanPlanned, _areTeamsSetUp;

    /// <summary>Whether the backend has answered the request for the grid, even if it couldn't give one.</summary>
    private volatile bool _hasBackendStartingGridReply;

    private MatchStageDurations StageDurations => _options.StageDurations;

    /// <summary>
    /// Opens a match: the backend chooses the race, then its circuit is prepared. This takes a moment.
    /// </summary>
    internal static Match Open(MatchServer server, MessageRouter router, MatchServerOptions options,
        MatchCriteria criteria, string[] players)
    {
        var matchSetup = new MatchSetup
        {
            Id = Guid.NewGuid().ToString("N"),
            Teams = [.. players.Select(player => new RSPPlayerData { playerPlayfabID = player })]
        };
        try
        {
            matchSetup = options.Backend.Open(router.Instance, matchSetup.Id, criteria, players);
            return new(server, router, options, matchSetup);
        }
        catch
        {
            // Cancel the match, because the backend may have opened it even if no answer came.
            try
            {
                options.Backend.Cancel(matchSetup);
            }
            catch (Exception)
            {
                server.RunWithRetry($"The end of match {matchSetup.Id}", () => options.Backend.Cancel(matchSetup),
                    () => { });
            }
            throw;
        }
    }

    private Match(MatchServer server, MessageRouter router, MatchServerOptions options, MatchSetup matchSetup)
    {
        _server = server;
        _router = router;
        _options = options;
        _matchSetup = matchSetup;
        _openedTime = server.Now;
        _participants =
        [
            .. matchSetup.Teams.Where(team => !team.isBot)
                .Select(team => new Participant(team.playerTeamIndex, team.playerPlayfabID)
                    { LastMessageTime = server.Now })
        ];
        RaceSettingsMessage = new()
        {
            name = (short)matchSetup.Circuit, layout = (short)matchSetup.Layout,
            weatherCurve = (short)matchSetup.WeatherCurve, raceLength = (short)matchSetup.Length,
            rulesetID = (short)matchSetup.Ruleset, matchUuid = matchSetup.Id,
            // All players' games use this number as the seed for their clouds, so that
            // they show the same ones. It is a hash of the race's seed. The seed itself
            // stays secret, because it would reveal on which lap the safety car comes.
            matchID = BitConverter.ToInt64(SHA256.HashData(BitConverter.GetBytes(matchSetup.Seed))),
        };
        _simulationContext = new((int)matchSetup.Seed, options.Clock);
        using var scope = _simulationContext.Enter();
        Debug.minimumLevel = DebugLogLevel.Warning;
        _simulation.Start((level, text) => LogAtLimitedRate(text));
        // Passes the circuit's data on directly, because a message would copy it.
        // So all races on the same circuit share one set of prepared paths.
        _simulation.SetupDesignData(matchSetup.CreateSimulationConfig(options.LapCount));
    }

    public RSPMatchDetails RaceSettingsMessage { get; }

    /// <summary>The race itself, for tests that compare it with what players see.</summary>
    public RaceManager Race => _simulation.raceManager;
    public MatchSetup RaceSettingsAndTeams => _matchSetup;
    public IEnumerable<string> Players => _participants.Select(participant => participant.Player);

    /// <summary>The results of the race; null until it is over.</summary>
    public PlayfabPlayerResults? Results { get; private set; }

    /// <summary>
    /// Whether the race is over, so that players no longer return to it. Its result may still have to be stored.
    /// </summary>
    public bool IsRaceFinished => IsOver || Results != null;

    /// <summary>Whether the result is stored, or there won't be one. The players may then race elsewhere.</summary>
    public bool IsOver => _stage >= Stage.Over;

    /// <summary>
    /// Whether the match has been over for so long that its players have had time to ask for the result.
    /// </summary>
    public bool IsResultNoLongerNeeded => IsOver && _server.Now - _endTime > StageDurations.MaxPlayerSilenceSeconds;

    /// <summary>Whether the match no longer answers its players.</summary>
    public bool IsClosed => _stage == Stage.Closed;

    private void LogAtLimitedRate(string text)
    {
        if (_logLimit.TryTakeToken(_server.Now)) _server.Log($"Match {_matchSetup.Id}: {text}");
    }

    private void SendCommand(MessageType type, object? body = null) =>
        _simulation.input.ReceiveMessage(new NetworkPacket().Setup(MultiplayerServer.serverTeamID, type,
            body == null ? new(NetworkMessage.empty) : NetworkMessage.FromBody(body)));

    private Participant? FindParticipant(string player) => Array.Find(_participants,
        participant => participant.Player == player && !participant.HasLeft);

    // ---- Called by the hub ----

    internal void Receive(PlayerSession from, NetworkPacket packet) => _receivedMessages.Enqueue((from, packet));

    /// <summary>Connects a player to the match, for the first time or again.</summary>
    internal void Return(PlayerSession session)
    {
        if (FindParticipant(session.PlayerId) is { } participant) participant.Session = session;
    }

    /// <summary>
    /// Removes a player who gave up the race while he was disconnected
    /// from the match server, so that only the backend knew of it.
    /// </summary>
    internal void Release(string player)
    {
        if (FindParticipant(player) is { } participant) participant.HasLeft = true;
        _router.Free(this, player);
    }

    // ---- Frame by frame ----

    /// <summary>Runs one frame. Only one thread may do so at a time.</summary>
    /// <param name="canCreateCars">
    /// Whether the match may set up its cars now. If many did so in one frame, the running races would fall behind.
    /// </param>
    /// <returns>Whether the match has set up its cars in this frame.</returns>
    public bool Update(float seconds, bool canCreateCars = true)
    {
        if (IsClosed) return false;
        var shouldCreateCars = canCreateCars && _hasBackendStartingGridReply && !_areTeamsSetUp;
        try
        {
            using var scope = _simulationContext.Enter();
            _frameStartTime = _server.Now;
            while (_receivedMessages.TryDequeue(out var message)) HandleMessage(message.From, message.Packet);
            if (shouldCreateCars) SetUpTeams();
            Advance(_frameStartTime);
            if (_areTeamsSetUp)
            {
                _simulation.UpdateSimulation(seconds);
                SendRaceMessages();
            }
        }
        catch (Exception error)
        {
            _server.Log($"Match {_matchSetup.Id} ended with an unexpected error: {error}");
            Break();
        }
        return shouldCreateCars;
    }

    /// <summary>
    /// Ends a match after an unexpected error. If it has no result, its players get their entry fees back.
    /// </summary>
    private void Break()
    {
        var hasResult = IsRaceFinished;
        _stage = Stage.Closed;
        if (!hasResult)
            _server.RunWithRetry($"The end of match {_matchSetup.Id}", () => _options.Backend.Cancel(_matchSetup),
                () => SendToAll(MessageType.MATCH_response_NoMatchFound, new NetworkMessage(NetworkMessage.empty)));
        _server.RemoveMatch(this);
    }

    private void Advance(double now)
    {
        switch (_stage)
        {
            case Stage.Loading when HaveEnoughPlayersLoaded(now):
                SetMatchTimetable(now, now + StageDurations.Setup);
                _stage = Stage.Setup;
                break;
            case Stage.Setup when now
                >= _setupEndTime + (HaveAllChosenTyres ? 0 : StageDurations.MaxWaitForLateTyreChoicesSeconds):
                _stage = Stage.Grid;
                Qualify();
                break;
            case Stage.Grid when now >= _raceStartTime && _teamsSetupMessage != null:
                SendCommand(MessageType.WRAPPER_command_StartSession);
                _stage = Stage.Race;
                break;
            case Stage.Race when Array.TrueForAll(_participants, participant => participant.HasLeft):
            case Stage.Over when now - _endTime > StageDurations.KeepOpenAfterRaceSeconds:
                _stage = Stage.Closing;
                SendCommand(MessageType.WRAPPER_command_Shutdown);
                break;
            case Stage.Closing:
                _stage = Stage.Closed;
                _server.RemoveMatch(this);
                break;
        }
        // Until the teams are set up, the race has no players who could be away.
        if (!_areTeamsSetUp || (_framesSincePresenceCheck += 1) < 30) return;
        _framesSincePresenceCheck = 0;
        foreach (var participant in _participants) UpdatePresence(participant, now);
    }

    private bool HaveEnoughPlayersLoaded(double now)
    {
        var loadedOrLeftCount = _participants.Count(participant => participant.HasLoaded || participant.HasLeft);
        if (2 * loadedOrLeftCount >= _participants.Length && double.IsNaN(_timeWhenHalfOfPlayersHadLoaded))
            _timeWhenHalfOfPlayersHadLoaded = now;
        return loadedOrLeftCount == _participants.Length || now - _openedTime > StageDurations.Loading
            || now - _timeWhenHalfOfPlayersHadLoaded > StageDurations.MaxWaitForLastPlayersSeconds;
    }

    private void SetMatchTimetable(double start, double setupEndTime)
    {
        _setupEndTime = setupEndTime;
        var grid = _setupEndTime + StageDurations.Grid;
        var lights = _setupEndTime + StageDurations.Grid + StageDurations.GridFadeOutSeconds;
        _raceStartTime = lights + StageDurations.Lights;
        _matchTimetableMessage = new()
        {
            setupStartTimeSynced = ToMilliseconds(start),
            setupEndTimeSynced = ToMilliseconds(_setupEndTime),
            qualifyingEndTimeSynced = ToMilliseconds(grid),
            gridLightsStartTimeSynced = ToMilliseconds(lights),
            raceStartTimeSynced = ToMilliseconds(_raceStartTime),
            playerData = _matchSetup.Teams,
        };

        static long ToMilliseconds(double time) => (long)(time * 1000);
    }

    private bool HaveAllChosenTyres =>
        Array.TrueForAll(_participants, participant => participant.HasChosenTyres || participant.HasLeft);

    /// <summary>
    /// Once everybody has chosen tyres, lets the race start earlier than planned, and tells all players the new times.
    /// </summary>
    private void BringMatchTimetableForward(double now)
    {
        if (_stage != Stage.Setup || _setupEndTime - now <= StageDurations.Qualifying || !HaveAllChosenTyres) return;
        SetMatchTimetable(_matchTimetableMessage!.setupStartTimeSynced / 1000.0, now + StageDurations.Qualifying);
        _isRaceStartEarlierThanPlanned = true;
        foreach (var participant in _participants)
            if (participant is { HasLeft: false, Session: { } session })
                SendMatchTimetable(participant, session);
    }

    /// <summary>Asks the backend for the grid, now that the tyres are chosen.</summary>
    private void Qualify()
    {
        var tyres = Array.ConvertAll(_matchSetup.Teams,
            team => Array.Find(_participants, participant => participant.Team == team.playerTeamIndex)?.Tyres
                ?? new short[2]);
        var tread = WrongTreadTimeLosses.GetBestTreadForStart(DesignData.instance.GetLapCount(),
            Race.gameData.raceEventDetails.currentSession.sessionWeather.GetNormalizedTrackWaterAtNormalizedTime);
        _server.RunInBackground(() => _options.Backend.Qualify(_matchSetup, tyres, tread), (grid, failure) =>
        {
            if (grid == null) _server.Log($"Match {_matchSetup.Id} got no starting grid from the backend: {failure}");
            _startingGrid = grid;
            _hasBackendStartingGridReply = true;
        });
    }

    /// <summary>Places the teams on the grid. From then on the race is updated every frame.</summary>
    private void SetUpTeams()
    {
        if (_startingGrid == null) throw new InvalidOperationException("The backend gave no grid.");
        foreach (var (team, grid) in _matchSetup.Teams.Zip(_startingGrid))
            (team.car1TyreOption, team.car2TyreOption) =
                team.isBot ? default : (grid.car1SelectionTyre, grid.car2SelectionTyre);
        SendCommand(MessageType.WRAPPER_command_SetupPlayers, new MSG_Wrapper_SetupTeamsConfig
        {
            playersJsonData = _matchSetup.TeamsJson,
            playersSkillLevel = _matchSetup.ComputerTeamSkillLevels,
            playerData = _matchSetup.Teams,
            qualifyingResults = _startingGrid,
            gameModeID = (short)_matchSetup.Criteria.Mode,
            tier = (short)_matchSetup.Criteria.Series,
            championshipID = (short)_matchSetup.Criteria.Championship,
            eventID = -1,
        });
        _areTeamsSetUp = true;
    }

    /// <summary>
    /// Lets the computer control the cars of a player who has left or
    /// been silent for too long, and gives them back when he returns.
    /// </summary>
    private void UpdatePresence(Participant participant, double now)
    {
        var isPlayerAway = participant.HasLeft
            || now - participant.LastMessageTime > StageDurations.MaxPlayerSilenceSeconds;
        if (participant.IsDisconnected == isPlayerAway) return;
        participant.IsDisconnected = isPlayerAway;
        _simulation.input.ReceiveMessage(new NetworkPacket().Setup(participant.Team,
            isPlayerAway ? MessageType.WRAPPER_event_OnPlayerDisconnect : MessageType.WRAPPER_event_OnPlayerReconnect,
            NetworkMessage.FromBody(participant.Player)));
    }

    // ---- Messages from players ----

    private void HandleMessage(PlayerSession from, NetworkPacket packet)
    {
        if (FindParticipant(from.PlayerId) is not { } participant)
        {
            from.Send(MessageType.MATCH_response_NoMatchFound, new NetworkMessage(NetworkMessage.empty));
            return;
        }
        // During the race, these pings come from players who are still loading it.
        // They don't count as present, so the computer goes on controlling their cars.
        if (_stage != Stage.Race
            || packet.GetNetworkMessageType() is not (MessageType.PING_Queue or MessageType.PING_Extended))
        {
            if (_stage == Stage.Race)
                _simulation.OnPlayerHeard(participant.Team,
                    _server.Now - participant.LastMessageTime > ShortSilenceSeconds);
            participant.LastMessageTime = _server.Now;
        }
        if (participant.IsDisconnected) UpdatePresence(participant, _server.Now);
        try
        {
            ExecuteMessage(participant, from, packet);
        }
        catch (Exception error)
        {
            // A bad packet is skipped, and must not end the race.
            LogAtLimitedRate(
                $"{packet.GetNetworkMessageType()} from player {participant.Player} was ignored: {error.Message}");
        }
    }

    private void ExecuteMessage(Participant participant, PlayerSession from, NetworkPacket packet)
    {
        var type = packet.GetNetworkMessageType();
        switch (type)
        {
            case MessageType.PING_Extended:
                var ping = packet.Read<PingExtendedMessage>();
                if (ping.messageType == MessageType.PING_Resources)
                    Load(participant, from, NetworkPacketMessage.DeserialiseBody<MSG_PING_Resources>(ping.message));
                else if (ping.messageType == MessageType.PING_Setup)
                    ReplyToSetupPing(participant, from,
                        NetworkPacketMessage.DeserialiseBody<MSG_PING_Setup>(ping.message).stage);
                break;
            case MessageType.MATCH_command_Setup:
                // The backend is determining the grid, so the choice of tyres
                // can't be taken now. The player's game will send it again.
                if (_stage == Stage.Grid && _teamsSetupMessage == null) break;
                var tyreChoice = packet.ReadBody<MSG_ORDER_Setup>();
                if (_stage <= Stage.Setup || (_stage == Stage.Grid && !participant.HasChosenTyres))
                {
                    participant.Tyres =
                        [GetValidTyreOption(tyreChoice.car1TyreOption), GetValidTyreOption(tyreChoice.car2TyreOption)];
                    participant.HasChosenTyres = true;
                    if (_stage == Stage.Grid) _simulation.ChangeStartingTyres(participant.Team, participant.Tyres);
                }
                from.Send(MessageType.MATCH_response_Setup, NetworkMessage.FromBody(new MSG_ACK_Setup()));
                BringMatchTimetableForward(_server.Now);
                break;
            case MessageType.CHAT_command_SetChatEntry:
                var smiley = packet.ReadBody<MSG_Chat_SetChatEntry>().chatEntry;
                if (smiley is >= 0 and < (short)ChatEntry.Count)
                    _latestSmileyByTeam[participant.Team] = (smiley, _server.Now);
                from.Send(MessageType.CHAT_acknowledgement_SetChatEntry, new NetworkMessage(NetworkMessage.empty));
                break;
            case MessageType.CHAT_command_SyncChatData:
                SendSmileys(from, packet.ReadBody<MSG_Chat_SyncChatData>().lastServerTime);
                break;
            case >= MessageType.MATCH_command_SyncRaceData and <= MessageType.MATCH_command_GameModeRegularData:
            case >= MessageType.MATCH_order_PitVehicle and <= MessageType.MATCH_order_QuitGame:
            case MessageType.DEBUG_command_SetSimSpeed or MessageType.DEBUG_command_EndSession
                when _options.Development:
                // Sets the sender to the player of this session, because the packet itself could name another player.
                packet.mPlayerID = participant.Team;
                _simulation.input.ReceiveMessage(packet);
                break;
        }

        static short GetValidTyreOption(short option) =>
            Enum.IsDefined((SessionStrategy.TyreOption)option) ? option : (short)0;
    }

    private void Load(Participant participant, PlayerSession from, MSG_PING_Resources loadingProgress)
    {
        participant.HasLoaded |= loadingProgress.completionPercentage >= 100;
        _simulation.ForgetOrders(participant.Team);
        if (_matchTimetableMessage != null) SendMatchTimetable(participant, from);
    }

    /// <summary>
    /// Sends a player the times at which the grid and the race begin, with the tyres that he has chosen, in case his
    /// game was restarted. The other players' tyres stay secret until the grid.
    /// </summary>
    private void SendMatchTimetable(Participant participant, PlayerSession to)
    {
        var own = Array.Find(_matchSetup.Teams, team => team.playerTeamIndex == participant.Team)!;
        own.car1TyreOption = participant.Tyres[0];
        own.car2TyreOption = participant.Tyres[1];
        to.Send(MessageType.MATCH_response_ResourceData, NetworkMessage.FromBody(_matchTimetableMessage!));
        own.car1TyreOption = 0;
        own.car2TyreOption = 0;
    }

    /// <summary>Sends a player the data that his game still needs for the start, in its current state.</summary>
    private void ReplyToSetupPing(Participant participant, PlayerSession to, PingSetupStage stage)
    {
        // If the race starts earlier than planned, sends the new times again,
        // because a player who has missed them would be late for the grid.
        if (_isRaceStartEarlierThanPlanned) SendMatchTimetable(participant, to);
        if (_teamsSetupMessage == null) return;
        _teamsSetupMessage.frequentUpdateData = _simulation.GetRaceState(NetworkState.NetworkStateType.FrequentData);
        _teamsSetupMessage.regularUpdateData = _simulation.GetRaceState(NetworkState.NetworkStateType.RegularData);
        var (type, body) = stage switch
        {
            PingSetupStage.QualifyingResults => (MessageType.MATCH_response_Setup_QualifyingResults,
                (object)new MSG_Response_Setup_QualifyingResults { qualifyingResults = _startingGrid! }),
            PingSetupStage.FrequentData => (MessageType.MATCH_response_Setup_FrequentData,
                new MSG_Response_Setup_FrequentData { frequentUpdateData = _teamsSetupMessage.frequentUpdateData }),
            _ => (MessageType.MATCH_response_Setup_RegularData,
                new MSG_Response_Setup_RegularData { regularUpdateData = _teamsSetupMessage.regularUpdateData }),
        };
        to.Send(type, AddTimestamp(Serializer.Serialize(body)));
    }

    /// <summary>Sends a player the smileys that his game doesn't have yet.</summary>
    private void SendSmileys(PlayerSession to, long sinceTimeMs)
    {
        to.Send(MessageType.CHAT_response_SyncChatData, NetworkMessage.FromBody(new RSP_Chat_SyncChatData
        {
            serverTime = (long)(_server.Now * 1000),
            chatData =
            [
                .. Enumerable.Range(0, _latestSmileyByTeam.Length).Where(team =>
                        _latestSmileyByTeam[team].Time * 1000 > sinceTimeMs && _latestSmileyByTeam[team].Time > 0)
                    .Select(team => new ChatMessage
                        { teamID = (short)team, chatEntry = _latestSmileyByTeam[team].Entry })
            ],
        }));
    }

    // ---- Messages from the race ----

    private TimestampMessage AddTimestamp(byte[] body) =>
        new() { serverTimeStamp = _frameStartTime * 1000, message = body };

    private void SendRaceMessages()
    {
        while (_simulation.output.outputMessages.TryDequeue(out var packet))
        {
            if (packet.GetNetworkMessageType() == MessageType.SPLIT)
                _splitMessageMerger.ReceivePacket(packet, RouteRaceMessage);
            else
                RouteRaceMessage(packet);
            NetworkPacketPool.ReturnPacket(packet);
        }
    }

    private void RouteRaceMessage(NetworkPacket packet)
    {
        if (packet.GetPlayerID() == MultiplayerServer.serverTeamID)
        {
            HandleRaceMessage(packet);
            return;
        }
        var type = packet.GetNetworkMessageType();
        var bytes = packet.GetInternalMessageByteArray();
        if (MessageTypeHeader.GetMessageTypeHeaderFromMessageType(type) == MessageTypeHeader.TimestampMessage)
            bytes = Serializer.Serialize(AddTimestamp(packet.Read<NetworkMessage>().message));
        if (packet.GetPlayerID() == MultiplayerServer.allPlayersTeamID)
            SendToAll(type, bytes);
        else
            Array.Find(_participants, participant => participant.Team == packet.GetPlayerID())?.Session
                ?.Send(type, bytes);
    }

    private void SendToAll(MessageType type, NetworkMessage message) => SendToAll(type, Serializer.Serialize(message));

    private void SendToAll(MessageType type, byte[] message)
    {
        foreach (var participant in _participants)
            if (!participant.HasLeft && !participant.IsDisconnected)
                participant.Session?.Send(type, message);
    }

    private void HandleRaceMessage(NetworkPacket packet)
    {
        switch (packet.GetNetworkMessageType())
        {
            case MessageType.WRAPPER_event_OnSetupPlayers:
                _teamsSetupMessage = packet.ReadBody<MSG_Wrapper_OnSetupTeams>();
                break;
            case MessageType.WRAPPER_event_OnShutdown:
                SendCommand(MessageType.WRAPPER_ack_OnShutdown);
                break;
            case MessageType.WRAPPER_event_OnPlayerQuit:
                Quit(packet.ReadBody<MSG_Wrapper_OnPlayerQuitGame>());
                break;
            case MessageType.WRAPPER_event_OnSessionEnd when Results == null:
                Store(Json.Read<PlayfabPlayerResults>(packet.ReadBody<MSG_Wrapper_OnSessionEnd>().raceResultsJson));
                break;
        }
    }

    private void Store(PlayfabPlayerResults results)
    {
        Results = results;
        _server.RunWithRetry($"The result of match {_matchSetup.Id}",
            () => _options.Backend.Store(_matchSetup, results), () =>
            {
                if (IsOver) return;
                SendCommand(MessageType.WRAPPER_response_OnSessionEnd);
                _endTime = _server.Now;
                _stage = Stage.Over;
            });
    }

    private void Quit(MSG_Wrapper_OnPlayerQuitGame order)
    {
        if (FindParticipant(order.playerID) is not { } participant) return;
        participant.HasLeft = true;
        _server.RunWithRetry($"The retirement of player {participant.Player}",
            () => _options.Backend.RemovePlayer(_matchSetup, participant.Player),
            () => _router.Free(this, participant.Player));
        participant.Session?.Send(MessageType.MATCH_order_Acknowledgement,
            AddTimestamp(Serializer.Serialize(new MSG_ORDER_Acknowledgement { orderID = order.orderID })));
    }

    /// <summary>
    /// Ends the match when the server closes. A running race is simulated to its end as fast as the machine can.
    /// </summary>
    /// <param name="deadlineForStoringResults">
    /// The server's time after which the match stops trying to store its result.
    /// </param>
    internal void FinishAndStoreResults(double deadlineForStoringResults)
    {
        if (IsOver) return;
        try
        {
            using var scope = _simulationContext.Enter();
            using var sleepEvent = new ManualResetEventSlim();
            // Players can't order pit stops any more, so the computer takes over their cars.
            foreach (var player in _simulation.players.players)
                if (player.isPlayerControlled)
                    _simulation.players.DisconnectPlayer(player.playerID, player);
            for (var frame = 0;
                _stage == Stage.Race && _simulation.state == SimulationState.Race && frame < 200_000;
                frame++)
            {
                _simulation.UpdateSimulation(1 / 30f);
                _simulation.output.outputMessages.Clear();
            }
            var results = _simulation.state == SimulationState.EndRace ? _simulation.BuildRaceResults() : null;
            while (!TryStoreResultsOrCancelMatch(results, isLastAttempt: _server.Now >= deadlineForStoringResults))
                sleepEvent.Wait(1000);
        }
        catch (Exception error)
        {
            _server.Log($"Match {_matchSetup.Id} couldn't be finished: {error}");
        }
        _stage = Stage.Closed;
    }

    private bool TryStoreResultsOrCancelMatch(PlayfabPlayerResults? results, bool isLastAttempt)
    {
        try
        {
            if (results != null)
                _options.Backend.Store(_matchSetup, results);
            else
                _options.Backend.Cancel(_matchSetup);
            return true;
        }
        catch (Exception error) when (!isLastAttempt && error is not ObjectDisposedException)
        {
            return false;
        }
    }
}
