using System.Net;
using System.Security.Cryptography;
using Career;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace MatchServer;

/// <summary>A service that players use outside a running race: the rooms or the queue.</summary>
public interface IMatchmakingService
{
    /// <returns>Whether the message was for this service.</returns>
    bool TryHandleMessage(PlayerSession session, NetworkPacket packet);

    void Update(double now);

    /// <summary>Called when the player has gone, or has logged in again and got a new session.</summary>
    void OnSessionEnded(PlayerSession session);
}

/// <summary>Where a player is, as far as the server knows.</summary>
/// <param name="Room">The code of the player's room, and the room as he sees it; null if he is in none.</param>
/// <param name="Race">The player's match, also for a while after its end; null if there is none.</param>
public sealed record PlayerLocation((string Code, RSPGroupData State)? Room, Match? Race, bool IsInQueue);

/// <summary>
/// Receives all packets, and passes the messages of logged-in players on to the rooms, the
/// race queue or their match. Other senders can only log in or ask for the server's status.
/// </summary>
public sealed class MessageRouter
{
    private const double BackendReportIntervalSeconds = 5, SessionTimeoutSeconds = 60, MaxShutdownSeconds = 60;
    private const int MaxTrackedStatusRequesters = 10_000;

    private readonly MatchServer _server;
    private readonly MatchServerOptions _options;
    private readonly DatagramSocket _socket;
    private readonly string _instanceId = Convert.ToHexString(RandomNumberGenerator.GetBytes(8));
    private readonly Dictionary<long, PlayerSession> _sessions = [];
    private readonly Dictionary<string, PlayerSession> _sessionsByPlayer = [];
    private readonly Dictionary<string, Match> _matchesByPlayer = [];
    private readonly TokenBucket _replyLimitBeforeLogin = new(5000, 5000), _errorLogLimit = new(0.1, 10);

    /// <summary>Limits how often each address may ask for the server's status.</summary>
    private readonly Dictionary<IPAddress, TokenBucket> _statusRequestLimits = [];
    private readonly LoginHandler _loginHandler;
    private readonly RaceQueue _queue;
    private readonly LobbyService _lobbyService;
    private readonly List<IMatchmakingService> _services;
    private double _lastBackendReportTime;

    internal MessageRouter(MatchServer server, MatchServerOptions options, DatagramSocket socket, ServerKeyPair key)
    {
        _server = server;
        _options = options;
        _socket = socket;
        _loginHandler = new(this, server, options, socket, key);
        _queue = new(this, server, options);
        _lobbyService = new(this, server, options);
        // The rooms receive messages before the race queue. While a room's race is being set up, its players send the
        // same pings as players in the race queue, and the queue would answer that they aren't in it.
        _services = [_lobbyService, _queue];
    }

    public ServerLoad Load { get; } = new();
    public int PlayerCount => _sessions.Count;

    /// <summary>Matches that are not over yet.</summary>
    public IReadOnlyCollection<Match> Matches => [.. _matchesByPlayer.Values.Distinct().Where(match => !match.IsOver)];

    /// <summary>The number of matches that aren't over, updated every few seconds. Any thread may read it.</summary>
    public int MatchCount { get; private set; }

    /// <summary>
    /// Whether a race is running, or ended so recently that its players may still ask for the result.
    /// </summary>
    public bool HasActiveRaces { get; private set; }
    public string Instance => _instanceId;

    internal PlayerSession? FindSession(string player) => _sessionsByPlayer.GetValueOrDefault(player);

    /// <summary>The player's match, also for a while after its end; null if there is none.</summary>
    internal Match? FindMatch(string player) => _matchesByPlayer.GetValueOrDefault(player);

    public void Update()
    {
        while (_socket.TryTakeDatagram(out var bytes, out var from)) Receive(bytes, from);
        var now = _server.Now;
        _loginHandler.Update(now);
        foreach (var service in _services) service.Update(now);
        HasActiveRaces = _matchesByPlayer.Values.Any(match => !match.IsResultNoLongerNeeded);
        if (now - _lastBackendReportTime < BackendReportIntervalSeconds) return;
        SendServerStatusToBackend();
        foreach (var session in _sessions.Values.Where(session => now - session.LastPacketTime > SessionTimeoutSeconds
                && FindMatch(session.PlayerId) == null && !_lobbyService.Contains(session.PlayerId)).ToArray())
            Remove(session);
        foreach (var (player, match) in _matchesByPlayer.Where(entry => entry.Value.IsClosed).ToArray())
            _matchesByPlayer.Remove(player);
    }

    internal void SendServerStatusToBackend()
    {
        _lastBackendReportTime = _server.Now;
        MatchCount = Matches.Count;
        var report = new MatchServerReport(_instanceId, _options.PublicHostName ?? _options.Address.ToString(),
            _server.Certificate, _server.IsClosedToNewRaces ? _options.MaxPlayers : _sessions.Count,
            _options.MaxPlayers, _options.HostPlayerId);
        _server.RunInBackground(() => _options.Backend.Report(report), (assignedRoomCodeSuffix, failure) =>
        {
            if (assignedRoomCodeSuffix != null) _lobbyService.RoomCodeSuffix = assignedRoomCodeSuffix;
            if (failure != null) _server.Log($"This match server can't register with the backend: {failure.Message}");
        });
    }

    // ---- Received packets ----

    private void Receive(byte[] bytes, IPEndPoint from)
    {
        if (ClientPacket.Read(bytes) is not { } packet) return;
        switch (packet.Type)
        {
            case ClientPacketType.ServiceHealth when packet.Message.Length == 0 && CanRequestStatus(from.Address):
                SendUnencrypted(from, MessageType.SERVICE_response_status,
                    NetworkMessage.FromBody(new RSPHealthPacket()));
                break;
            case ClientPacketType.Handshake:
                _loginHandler.Receive(packet.Message, from);
                break;
            case ClientPacketType.SessionMessage:
                _loginHandler.Ping(packet.Message, from);
                break;
            case ClientPacketType.NetworkMessage when packet.Message.Length > 8:
                Receive(packet.Message, BitConverter.ToInt64(packet.Message), from);
                break;
        }
    }

    private void Receive(byte[] bytes, long id, IPEndPoint from)
    {
        var now = _server.Now;
        if (!_sessions.TryGetValue(id, out var session))
        {
            // Asks for a new login, because the session is unknown, for example after a restart of the server.
            AskToLogIn(from);
            return;
        }
        var packet = session.Open(bytes.AsSpan(8), now, out var isGenuine);
        if (isGenuine && !session.Address.Equals(from))
            AskToLogIn(from);
        else if (packet != null)
        {
            session.LastPacketTime = now;
            try
            {
                ForwardMessage(session, packet);
            }
            catch (Exception error)
            {
                // Bad packets are skipped. Their log entries are limited, so that a flood of them can't fill the disk.
                if (_errorLogLimit.TryTakeToken(now))
                    _server.Log(
                        $"{packet.GetNetworkMessageType()} from player {session.PlayerId} was ignored: {error.Message}");
            }
        }
    }

    private void ForwardMessage(PlayerSession session, NetworkPacket packet)
    {
        var type = packet.GetNetworkMessageType();
        if (type is >= MessageType.PING_Queue and <= MessageType.PING_Race)
            SendPong(session, packet.Read<PingMessage>().id);
        else if (type == MessageType.PING_Extended) SendPong(session, packet.Read<PingExtendedMessage>().id);

        if (_services.Any(service => service.TryHandleMessage(session, packet))) return;
        if (FindMatch(session.PlayerId) is { IsClosed: false } match)
            match.Receive(session, packet);
        else if (type is >= MessageType.MATCH_command_Setup and < MessageType.MATCH_response_NoMatchFound
            or >= MessageType.PING_Resources and <= MessageType.PING_Extended
            or MessageType.CHAT_command_SetChatEntry or MessageType.CHAT_command_SyncChatData)
            session.Send(MessageType.MATCH_response_NoMatchFound, new NetworkMessage(NetworkMessage.empty));
    }

    /// <summary>Answers a ping at once, because players set their clocks by the answer.</summary>
    private void SendPong(PlayerSession session, short id) => session.Send(MessageType.PONG,
        new PongMessage { id = id, serverTime = _server.Now * 1000 });

    internal void AskToLogIn(IPEndPoint who) => ReplyToUnauthenticatedSender(who, MessageType.HUB_response_RequestAuth,
        new NetworkMessage(NetworkMessage.empty));

    /// <summary>
    /// Whether this address may ask for the server's status again. The limit is high, because players ask every two
    /// seconds and many may share an address. It only stops floods that would use up the answers for everybody else.
    /// </summary>
    private bool CanRequestStatus(IPAddress who)
    {
        if (_statusRequestLimits.Count >= MaxTrackedStatusRequesters) _statusRequestLimits.Clear();
        if (!_statusRequestLimits.TryGetValue(who, out var requestLimit))
            _statusRequestLimits[who] = requestLimit = new(100, 200);
        return requestLimit.TryTakeToken(_server.Now);
    }

    /// <summary>
    /// Answers a sender who isn't logged in. The number of answers
    /// is limited, because the sender's address may be forged.
    /// </summary>
    internal void ReplyToUnauthenticatedSender(IPEndPoint who, MessageType type, NetworkPacketMessage message)
    {
        if (_replyLimitBeforeLogin.TryTakeToken(_server.Now)) SendUnencrypted(who, type, message);
    }

    /// <summary>Sends a message without encryption.</summary>
    internal void SendUnencrypted(IPEndPoint who, MessageType type, NetworkPacketMessage message) =>
        _socket.Send(
            new ServerPacket(ServerPacketEncryptionMode.None,
                ServerPacket.CreateBody(type, Serializer.Serialize(message))).toBytes(), who);

    // ---- Sessions and matches ----

    internal void Add(PlayerSession session)
    {
        session.LastPacketTime = _server.Now;
        if (_sessionsByPlayer.TryGetValue(session.PlayerId, out var previousSession))
        {
            session.CopyUsedPacketNumbers(previousSession);
            _sessions.Remove(previousSession.Id);
            foreach (var service in _services) service.OnSessionEnded(previousSession);
        }
        _sessions[session.Id] = session;
        _sessionsByPlayer[session.PlayerId] = session;
        FindMatch(session.PlayerId)?.Return(session);
    }

    private void Remove(PlayerSession session)
    {
        _sessions.Remove(session.Id);
        if (_sessionsByPlayer.GetValueOrDefault(session.PlayerId) == session)
            _sessionsByPlayer.Remove(session.PlayerId);
        foreach (var service in _services) service.OnSessionEnded(session);
    }

    internal bool IsInQueue(string player) => _queue.Contains(player);
    internal void RemoveFromRoom(string player) => _lobbyService.Remove(player);

    /// <summary>
    /// Whether a player is in a room, in a match or in the race queue. Only call this between two calls of
    /// <see cref="MatchServer.Step"/>, because a server that runs by itself could change the data at the same time.
    /// </summary>
    public PlayerLocation GetPlayerLocation(string player) =>
        new(_lobbyService.FindRoom(player), FindMatch(player), IsInQueue(player));

    /// <summary>Starts a match, which receives its players' messages from now on.</summary>
    internal void Start(Match match)
    {
        foreach (var player in match.Players)
        {
            _matchesByPlayer[player] = match;
            if (FindSession(player) is { } session) match.Return(session);
        }
        _server.Run(match);
    }

    /// <summary>Releases a player from his match, so that he can race elsewhere.</summary>
    internal void Free(Match match, string player)
    {
        if (_matchesByPlayer.GetValueOrDefault(player) == match) _matchesByPlayer.Remove(player);
    }

    internal void Close()
    {
        // Storing the last results can take long, for example if the disk is full. A match
        // server inside a game doesn't wait for that, because the player is closing his game.
        var deadline = _options.HasManualClock || _options.HostPlayerId != null ? 0 : _server.Now + MaxShutdownSeconds;
        Parallel.ForEach(_matchesByPlayer.Values.Distinct().ToArray(), match => match.FinishAndStoreResults(deadline));
        _sessions.Clear();
        try
        {
            _options.Backend.Close(_instanceId);
        }
        catch (Exception error)
        {
            // Only logs the error, because the backend notices by itself when a server no longer reports.
            _server.Log($"This match server couldn't tell the backend that it is closing: {error.Message}");
        }
    }
}
