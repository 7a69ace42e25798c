using System.Collections.Concurrent;
using System.Security.Cryptography;
using Career;
using SimulationLibrary;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace MatchServer;

/// <summary>How long the stages of a match last, in seconds.</summary>
public sealed record MatchTimes
{
    /// <summary>Nobody waits longer than this for somebody who loads.</summary>
    public double Loading { get; init; } = 60;

    /// <summary>Nor longer than this once half of them are there: the others still have the time in which tyres are chosen.</summary>
    public double Stragglers { get; init; } = 20;
    public double Setup { get; init; } = 30;

    /// <summary>What is sent at the last moment is still on its way when the players' clocks have run out: so long it is waited for.</summary>
    public double LateChoice { get; init; } = 2;

    /// <summary>Once everybody has chosen his tyres the cars are still seen on their fast laps for so long.</summary>
    public double Qualifying { get; init; } = 6;
    public double Grid { get; init; } = 11;

    /// <summary>The grid's page fades out in it: the lamps come with the first picture of the race, which opens with them.</summary>
    public double BeforeLights { get; init; } = 0.7;

    /// <summary>Until the last lamp goes out.</summary>
    public double Lights { get; init; } = 5.5;

    /// <summary>After the flag, for those who still ask how it was.</summary>
    public double AfterRace { get; init; } = 60;

    /// <summary>Without a word for so long, a player's cars are driven by the computer.</summary>
    public double Silence { get; init; } = 15;
}

/// <summary>
/// One race between people, from loading to the flag: its timetable, its players, and the race itself. Each match keeps to
/// itself: when one breaks, its players get their fees back, and nobody else notices.
/// </summary>
public sealed class Match
{
    private enum Stage { Loading, Setup, Grid, Race, Over, Closing, Gone }

    private sealed class Place(int team, string player)
    {
        public int Team => team;
        public string Player => player;
        public volatile PlayerSession? Session;
        public double Heard;
        public bool HasLoaded, HasChosen, HasLeft, IsAway;
        public short[] Tyres = new short[2];
    }

    private readonly MatchServer _server;
    private readonly Hub _hub;
    private readonly MatchServerOptions _options;
    private readonly MatchPlan _plan;
    private readonly Simulation _race = new();
    private readonly SimContext _context;
    private readonly MessageMerger _merger = new();
    private readonly Place[] _places;
    private readonly ConcurrentQueue<(PlayerSession From, NetworkPacket Packet)> _inbox = [];
    private readonly (short Entry, double Time)[] _smileys = new (short, double)[PlayerManager.maxPlayers];
    private readonly double _opened;

    /// <summary>Players may send anything, as often as they like; that must not fill the disk.</summary>
    private readonly Allowance _complaints = new(0.1, 10);
    private volatile Stage _stage;
    private double _raceStart, _setupEnd, _ended, _pause, _halfLoaded = double.NaN;

    /// <summary>When this frame began: the race is driven up to then, however long that takes.</summary>
    private double _frame;
    private MSG_Response_ResourceData? _timetable;
    private RSPPlayerQualifyingData[]? _grid;
    private MSG_Wrapper_OnSetupTeams? _news;
    private bool _isBroughtForward, _isRunning;

    /// <summary>The backend has said who stands where, or that it can't.</summary>
    private volatile bool _isDrawn;

    private MatchTimes Times => _options.Times;

    /// <summary>Draws the race and sets up its circuit; that takes a moment.</summary>
    internal static Match Open(MatchServer server, Hub hub, MatchServerOptions options, MatchWish wish, string[] players)
    {
        var plan = new MatchPlan { Id = Guid.NewGuid().ToString("N"), Teams = [.. players.Select(player => new RSPPlayerData { playerPlayfabID = player })] };
        try
        {
            plan = options.Backend.Open(hub.Instance, plan.Id, wish, players);
            return new(server, hub, options, plan);
        }
        catch
        {
            // A backend that went away before it answered may have opened the match all the same.
            try
            {
                options.Backend.Cancel(plan);
            }
            catch (Exception)
            {
                server.Insist($"The end of match {plan.Id}", () => options.Backend.Cancel(plan), () => { });
            }
            throw;
        }
    }

    private Match(MatchServer server, Hub hub, MatchServerOptions options, MatchPlan plan)
    {
        (_server, _hub, _options, _plan, _opened) = (server, hub, options, plan, server.Now);
        _places = [.. plan.Teams.Where(team => !team.isBot).Select(team => new Place(team.playerTeamIndex, team.playerPlayfabID) { Heard = server.Now })];
        Details = new()
        {
            name = (short)plan.Circuit, layout = (short)plan.Layout, weatherCurve = (short)plan.WeatherCurve, raceLength = (short)plan.Length,
            rulesetID = (short)plan.Ruleset, matchUuid = plan.Id,
            // All see the same sky by it. Whoever knew the seed itself would know on which lap the safety car comes.
            matchID = BitConverter.ToInt64(SHA256.HashData(BitConverter.GetBytes(plan.Seed))),
        };
        _context = new((int)plan.Seed, options.Clock);
        using var scope = _context.Enter();
        Debug.minimumLevel = DebugLogLevel.Warning;
        _race.Start((level, text) => Complain(text));
        // Not as a message: races on one circuit share it, as long as it is the same in memory.
        _race.SetupDesignData(plan.CreateConfig(options.Laps));
    }

    public RSPMatchDetails Details { get; }

    /// <summary>As its cars are driven, for whoever compares what players see of it.</summary>
    public RaceManager Race => _race.raceManager;
    public MatchPlan Plan => _plan;
    public IEnumerable<string> Players => _places.Select(place => place.Player);

    /// <summary>None before the flag.</summary>
    public PlayfabPlayerResults? Results { get; private set; }

    /// <summary>The race has been run, and nobody is led back into it. Its result may still wait for the backend.</summary>
    public bool IsRun => IsOver || Results != null;

    /// <summary>Its result is stored, or there won't be one: its players may race elsewhere.</summary>
    public bool IsOver => _stage >= Stage.Over;

    /// <summary>Whoever was there at the flag has had the time to ask how it was.</summary>
    public bool IsToldOf => IsOver && _server.Now - _ended > Times.Silence;

    /// <summary>Nobody is answered any more.</summary>
    public bool IsGone => _stage == Stage.Gone;

    private void Complain(string text)
    {
        if (_complaints.Take(_server.Now)) _server.Note($"Match {_plan.Id}: {text}");
    }

    private void Command(MessageType type, object? body = null) =>
        _race.input.ReceiveMessage(new NetworkPacket().Setup(MultiplayerServer.serverTeamID, type, body == null ? new(NetworkMessage.empty) : NetworkMessage.Of(body)));

    private Place? PlaceOf(string player) => Array.Find(_places, place => place.Player == player && !place.HasLeft);

    // ---- Called by the hub ----

    internal void Receive(PlayerSession from, NetworkPacket packet) => _inbox.Enqueue((from, packet));

    /// <summary>The player is there, for the first time or again.</summary>
    internal void Return(PlayerSession session)
    {
        if (PlaceOf(session.PlayerId) is { } place) place.Session = session;
    }

    /// <summary>The player gave up while his line was dead: only the backend has heard of it.</summary>
    internal void Release(string player)
    {
        if (PlaceOf(player) is { } place) place.HasLeft = true;
        _hub.Free(this, player);
    }

    // ---- Frame by frame ----

    /// <summary>One frame. Only one thread at a time.</summary>
    /// <param name="maySetUp">When many races begin at once, those that run would fall behind if all of them set up their cars in one frame.</param>
    /// <returns>Whether this one did.</returns>
    public bool Update(float seconds, bool maySetUp = true)
    {
        if (IsGone) return false;
        var setsUp = maySetUp && _isDrawn && !_isRunning;
        try
        {
            using var scope = _context.Enter();
            _frame = _server.Now;
            while (_inbox.TryDequeue(out var message)) Hear(message.From, message.Packet);
            if (setsUp) SetUpTeams();
            Advance(_frame);
            if (_isRunning)
            {
                _race.UpdateSimulation(seconds);
                Tell();
            }
        }
        catch (Exception error)
        {
            _server.Note($"Match {_plan.Id} ended with an unexpected error: {error}");
            Break();
        }
        return setsUp;
    }

    /// <summary>There will be no result. Everybody gets home with the fee.</summary>
    private void Break()
    {
        var hasResult = IsRun;
        _stage = Stage.Gone;
        if (!hasResult)
            _server.Insist($"The end of match {_plan.Id}", () => _options.Backend.Cancel(_plan), () => ToAll(MessageType.MATCH_response_NoMatchFound, new NetworkMessage(NetworkMessage.empty)));
        _server.Forget(this);
    }

    private void Advance(double now)
    {
        switch (_stage)
        {
            case Stage.Loading when HasLoaded(now):
                SetTimetable(now, now + Times.Setup);
                _stage = Stage.Setup;
                break;
            case Stage.Setup when now >= _setupEnd + (HaveAllChosen ? 0 : Times.LateChoice):
                _stage = Stage.Grid;
                Qualify();
                break;
            case Stage.Grid when now >= _raceStart && _news != null:
                Command(MessageType.WRAPPER_command_StartSession);
                _stage = Stage.Race;
                break;
            case Stage.Race when Array.TrueForAll(_places, place => place.HasLeft):
            case Stage.Over when now - _ended > Times.AfterRace:
                _stage = Stage.Closing;
                Command(MessageType.WRAPPER_command_Shutdown);
                break;
            case Stage.Closing:
                _stage = Stage.Gone;
                _server.Forget(this);
                break;
        }
        // Before its teams are there the race knows nobody who could be away.
        if (!_isRunning || (_pause += 1) < 30) return;
        _pause = 0;
        foreach (var place in _places) Watch(place, now);
    }

    private bool HasLoaded(double now)
    {
        var there = _places.Count(place => place.HasLoaded || place.HasLeft);
        if (2 * there >= _places.Length && double.IsNaN(_halfLoaded)) _halfLoaded = now;
        return there == _places.Length || now - _opened > Times.Loading || now - _halfLoaded > Times.Stragglers;
    }

    private void SetTimetable(double start, double setupEnd)
    {
        _setupEnd = setupEnd;
        var (grid, lights) = (_setupEnd + Times.Grid, _setupEnd + Times.Grid + Times.BeforeLights);
        _raceStart = lights + Times.Lights;
        _timetable = new()
        {
            setupStartTimeSynced = Milliseconds(start), setupEndTimeSynced = Milliseconds(_setupEnd), qualifyingEndTimeSynced = Milliseconds(grid),
            gridLightsStartTimeSynced = Milliseconds(lights), raceStartTimeSynced = Milliseconds(_raceStart), playerData = _plan.Teams,
        };

        static long Milliseconds(double time) => (long)(time * 1000);
    }

    private bool HaveAllChosen => Array.TrueForAll(_places, place => place.HasChosen || place.HasLeft);

    /// <summary>Nobody waits for a clock when all have chosen.</summary>
    private void BringForward(double now)
    {
        if (_stage != Stage.Setup || _setupEnd - now <= Times.Qualifying || !HaveAllChosen) return;
        SetTimetable(_timetable!.setupStartTimeSynced / 1000.0, now + Times.Qualifying);
        _isBroughtForward = true;
        foreach (var place in _places)
            if (place is { HasLeft: false, Session: { } session }) SendTimetable(place, session);
    }

    /// <summary>Tyres are chosen: who stands where?</summary>
    private void Qualify()
    {
        var tyres = Array.ConvertAll(_plan.Teams, team => Array.Find(_places, place => place.Team == team.playerTeamIndex)?.Tyres ?? new short[2]);
        var tread = TreadCosts.ForStart(DesignData.instance.GetLapCount(), Race.gameData.raceEventDetails.currentSession.sessionWeather.GetNormalizedTrackWaterAtNormalizedTime);
        _server.Ask(() => _options.Backend.Qualify(_plan, tyres, tread), (grid, failure) =>
        {
            if (grid == null) _server.Note($"Match {_plan.Id} got no starting grid from the backend: {failure}");
            (_grid, _isDrawn) = (grid, true);
        });
    }

    /// <summary>The teams take their places; from then on the race runs with the frames.</summary>
    private void SetUpTeams()
    {
        if (_grid == null) throw new InvalidOperationException("The backend gave no grid.");
        foreach (var (team, grid) in _plan.Teams.Zip(_grid))
            (team.car1TyreOption, team.car2TyreOption) = team.isBot ? default : (grid.car1SelectionTyre, grid.car2SelectionTyre);
        Command(MessageType.WRAPPER_command_SetupPlayers, new MSG_Wrapper_SetupTeamsConfig
        {
            playersJsonData = _plan.Decks, playersSkillLevel = _plan.Skills, playerData = _plan.Teams, qualifyingResults = _grid,
            gameModeID = (short)_plan.Wish.Mode, tier = (short)_plan.Wish.Series, championshipID = (short)_plan.Wish.Championship, eventID = -1,
        });
        _isRunning = true;
    }

    /// <summary>Who is silent for too long is driven by the computer until he is back, and who has left for good.</summary>
    private void Watch(Place place, double now)
    {
        var isAway = place.HasLeft || now - place.Heard > Times.Silence;
        if (place.IsAway == isAway) return;
        place.IsAway = isAway;
        _race.input.ReceiveMessage(new NetworkPacket().Setup(place.Team, isAway ? MessageType.WRAPPER_event_OnPlayerDisconnect : MessageType.WRAPPER_event_OnPlayerReconnect,
            NetworkMessage.Of(place.Player)));
    }

    // ---- What players say ----

    private void Hear(PlayerSession from, NetworkPacket packet)
    {
        if (PlaceOf(from.PlayerId) is not { } place)
        {
            from.Send(MessageType.MATCH_response_NoMatchFound, new NetworkMessage(NetworkMessage.empty));
            return;
        }
        // Whoever still loads sees nothing of the race: until he does, the computer drives on.
        if (_stage != Stage.Race || packet.GetNetworkMessageType() is not (MessageType.PING_Queue or MessageType.PING_Extended)) place.Heard = _server.Now;
        if (place.IsAway) Watch(place, _server.Now);
        try
        {
            Answer(place, from, packet);
        }
        catch (Exception error)
        {
            // One bad packet costs that packet, and never the race.
            Complain($"{packet.GetNetworkMessageType()} from player {place.Player} was ignored: {error.Message}");
        }
    }

    private void Answer(Place place, PlayerSession from, NetworkPacket packet)
    {
        var type = packet.GetNetworkMessageType();
        switch (type)
        {
            case MessageType.PING_Extended:
                var ping = packet.Read<PingExtendedMessage>();
                if (ping.messageType == MessageType.PING_Resources) Load(place, from, NetworkPacketMessage.BodyOf<MSG_PING_Resources>(ping.message));
                else if (ping.messageType == MessageType.PING_Setup) SendSetup(place, from, NetworkPacketMessage.BodyOf<MSG_PING_Setup>(ping.message).stage);
                break;
            case MessageType.MATCH_command_Setup:
                // The grid is being drawn just now; he says it again.
                if (_stage == Stage.Grid && _news == null) break;
                var choice = packet.ReadBody<MSG_ORDER_Setup>();
                if (_stage <= Stage.Setup || _stage == Stage.Grid && !place.HasChosen)
                {
                    (place.Tyres, place.HasChosen) = ([Known(choice.car1TyreOption), Known(choice.car2TyreOption)], true);
                    if (_stage == Stage.Grid) _race.ChangeFirstTyres(place.Team, place.Tyres);
                }
                from.Send(MessageType.MATCH_response_Setup, NetworkMessage.Of(new MSG_ACK_Setup()));
                BringForward(_server.Now);
                break;
            case MessageType.CHAT_command_SetChatEntry:
                var smiley = packet.ReadBody<MSG_Chat_SetChatEntry>().chatEntry;
                if (smiley is >= 0 and < (short)ChatEntry.Count) _smileys[place.Team] = (smiley, _server.Now);
                from.Send(MessageType.CHAT_acknowledgement_SetChatEntry, new NetworkMessage(NetworkMessage.empty));
                break;
            case MessageType.CHAT_command_SyncChatData: SendSmileys(from, packet.ReadBody<MSG_Chat_SyncChatData>().lastServerTime); break;
            case >= MessageType.MATCH_command_SyncRaceData and <= MessageType.MATCH_command_GameModeRegularData:
            case >= MessageType.MATCH_order_PitVehicle and <= MessageType.MATCH_order_QuitGame:
            case MessageType.DEBUG_command_SetSimSpeed or MessageType.DEBUG_command_EndSession when _options.Development:
                // Who asks follows from his session, never from the packet.
                packet.mPlayerID = place.Team;
                _race.input.ReceiveMessage(packet);
                break;
        }

        static short Known(short option) => Enum.IsDefined((SessionStrategy.TyreOption)option) ? option : (short)0;
    }

    private void Load(Place place, PlayerSession from, MSG_PING_Resources ping)
    {
        place.HasLoaded |= ping.completionPercentage >= 100;
        _race.ForgetOrders(place.Team);
        if (_timetable != null) SendTimetable(place, from);
    }

    /// <summary>Whoever has started his game again learns which tyres he had chosen. Those of others are a secret until the grid.</summary>
    private void SendTimetable(Place place, PlayerSession to)
    {
        var own = Array.Find(_plan.Teams, team => team.playerTeamIndex == place.Team)!;
        (own.car1TyreOption, own.car2TyreOption) = (place.Tyres[0], place.Tyres[1]);
        to.Send(MessageType.MATCH_response_ResourceData, NetworkMessage.Of(_timetable!));
        (own.car1TyreOption, own.car2TyreOption) = (0, 0);
    }

    /// <summary>What the player says he still lacks, as it is now.</summary>
    private void SendSetup(Place place, PlayerSession to, PingSetupStage stage)
    {
        // Whoever has missed it would come late to the grid.
        if (_isBroughtForward) SendTimetable(place, to);
        if (_news == null) return;
        (_news.frequentUpdateData, _news.regularUpdateData) = (_race.GetNews(NetworkState.NetworkStateType.FrequentData), _race.GetNews(NetworkState.NetworkStateType.RegularData));
        var (type, body) = stage switch
        {
            PingSetupStage.QualifyingResults => (MessageType.MATCH_response_Setup_QualifyingResults, (object)new MSG_Response_Setup_QualifyingResults { qualifyingResults = _grid! }),
            PingSetupStage.FrequentData => (MessageType.MATCH_response_Setup_FrequentData, new MSG_Response_Setup_FrequentData { frequentUpdateData = _news.frequentUpdateData }),
            _ => (MessageType.MATCH_response_Setup_RegularData, new MSG_Response_Setup_RegularData { regularUpdateData = _news.regularUpdateData }),
        };
        to.Send(type, Stamp(Serializer.Serialize(body)));
    }

    /// <summary>Only what is new to the player.</summary>
    private void SendSmileys(PlayerSession to, long since)
    {
        to.Send(MessageType.CHAT_response_SyncChatData, NetworkMessage.Of(new RSP_Chat_SyncChatData
        {
            serverTime = (long)(_server.Now * 1000),
            chatData = [.. Enumerable.Range(0, _smileys.Length).Where(team => _smileys[team].Time * 1000 > since && _smileys[team].Time > 0)
                .Select(team => new ChatMessage { teamID = (short)team, chatEntry = _smileys[team].Entry })],
        }));
    }

    // ---- What the race says ----

    private TimestampMessage Stamp(byte[] body) => new() { serverTimeStamp = _frame * 1000, message = body };

    private void Tell()
    {
        while (_race.output.outputMessages.TryDequeue(out var packet))
        {
            if (packet.GetNetworkMessageType() == MessageType.SPLIT) _merger.ReceivePacket(packet, Deliver);
            else Deliver(packet);
            NetworkPacketPool.ReturnPacket(packet);
        }
    }

    private void Deliver(NetworkPacket packet)
    {
        if (packet.GetPlayerID() == MultiplayerServer.serverTeamID)
        {
            HearRace(packet);
            return;
        }
        var type = packet.GetNetworkMessageType();
        var bytes = packet.GetInternalMessageByteArray();
        if (MessageTypeHeader.GetMessageTypeHeaderFromMessageType(type) == MessageTypeHeader.TimestampMessage)
            bytes = Serializer.Serialize(Stamp(packet.Read<NetworkMessage>().message));
        if (packet.GetPlayerID() == MultiplayerServer.allPlayersTeamID) ToAll(type, bytes);
        else Array.Find(_places, place => place.Team == packet.GetPlayerID())?.Session?.Send(type, bytes);
    }

    private void ToAll(MessageType type, NetworkMessage message) => ToAll(type, Serializer.Serialize(message));

    private void ToAll(MessageType type, byte[] message)
    {
        foreach (var place in _places)
            if (!place.HasLeft && !place.IsAway) place.Session?.Send(type, message);
    }

    private void HearRace(NetworkPacket packet)
    {
        switch (packet.GetNetworkMessageType())
        {
            case MessageType.WRAPPER_event_OnSetupPlayers: _news = packet.ReadBody<MSG_Wrapper_OnSetupTeams>(); break;
            case MessageType.WRAPPER_event_OnShutdown: Command(MessageType.WRAPPER_ack_OnShutdown); break;
            case MessageType.WRAPPER_event_OnPlayerQuit: Quit(packet.ReadBody<MSG_Wrapper_OnPlayerQuitGame>()); break;
            case MessageType.WRAPPER_event_OnSessionEnd when Results == null:
                Store(Json.Read<PlayfabPlayerResults>(packet.ReadBody<MSG_Wrapper_OnSessionEnd>().raceResultsJson));
                break;
        }
    }

    private void Store(PlayfabPlayerResults results)
    {
        Results = results;
        _server.Insist($"The result of match {_plan.Id}", () => _options.Backend.Store(_plan, results), () =>
        {
            if (IsOver) return;
            Command(MessageType.WRAPPER_response_OnSessionEnd);
            (_ended, _stage) = (_server.Now, Stage.Over);
        });
    }

    private void Quit(MSG_Wrapper_OnPlayerQuitGame order)
    {
        if (PlaceOf(order.playerID) is not { } place) return;
        place.HasLeft = true;
        _server.Insist($"The retirement of player {place.Player}", () => _options.Backend.Leave(_plan, place.Player), () => _hub.Free(this, place.Player));
        place.Session?.Send(MessageType.MATCH_order_Acknowledgement, Stamp(Serializer.Serialize(new MSG_ORDER_Acknowledgement { orderID = order.orderID })));
    }

    /// <summary>The server closes: a race that runs is driven to its end as fast as the machine can.</summary>
    /// <param name="until">So long its result may wait for the backend.</param>
    internal void Finish(double until)
    {
        if (IsOver) return;
        try
        {
            using var scope = _context.Enter();
            using var pause = new ManualResetEventSlim();
            // Nobody can call his cars in any more.
            foreach (var player in _race.players.players)
                if (player.isPlayerControlled) _race.players.DisconnectPlayer(player.playerID, player);
            for (var frame = 0; _stage == Stage.Race && _race.state == SimulationState.Race && frame < 200_000; frame++)
            {
                _race.UpdateSimulation(1 / 30f);
                _race.output.outputMessages.Clear();
            }
            var results = _race.state == SimulationState.EndRace ? _race.BuildRaceResults() : null;
            while (!IsSettled(results, isLast: _server.Now >= until)) pause.Wait(1000);
        }
        catch (Exception error)
        {
            _server.Note($"Match {_plan.Id} couldn't be finished: {error}");
        }
        _stage = Stage.Gone;
    }

    private bool IsSettled(PlayfabPlayerResults? results, bool isLast)
    {
        try
        {
            if (results != null) _options.Backend.Store(_plan, results);
            else _options.Backend.Cancel(_plan);
            return true;
        }
        catch (Exception error) when (!isLast && error is not ObjectDisposedException)
        {
            return false;
        }
    }
}
