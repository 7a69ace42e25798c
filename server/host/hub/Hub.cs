using System.Net;
using System.Security.Cryptography;
using Career;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace MatchServer;

/// <summary>A service that players use outside a running race: the rooms or the queue.</summary>
public interface IHubService
{
    /// <returns>Whether the message was for this service.</returns>
    bool Receive(PlayerSession session, NetworkPacket packet);
    void Update(double now);

    /// <summary>Called when the player has gone, or has logged in again and got a new session.</summary>
    void Leave(PlayerSession session);
}

/// <summary>Where a player is, as far as the server knows.</summary>
/// <param name="Room">The code of the player's room, and the room as he sees it; null if he is in none.</param>
/// <param name="Race">The player's match, also for a while after its end; null if there is none.</param>
public sealed record PlayerLocation((string Code, RSPGroupData State)? Room, Match? Race, bool IsInQueue);

/// <summary>
/// Receives all packets, and passes the messages of logged-in players on to the rooms,
/// the race queue or their match. Other senders get the shortest possible answer.
/// </summary>
public sealed class Hub
{
    private const double ReportEvery = 5, ForgottenAfter = 60, LongestGoodbye = 60;
    private const int MaxCallers = 10_000;

    private readonly MatchServer _server;
    private readonly MatchServerOptions _options;
    private readonly DatagramSocket _socket;
    private readonly string _instance = Convert.ToHexString(RandomNumberGenerator.GetBytes(8));
    private readonly Dictionary<long, PlayerSession> _sessions = [];
    private readonly Dictionary<string, PlayerSession> _byPlayer = [];
    private readonly Dictionary<string, Match> _matches = [];
    private readonly TokenBucket _strangers = new(5000, 5000), _complaints = new(0.1, 10);

    /// <summary>Limits how often each address may ask for the server's status.</summary>
    private readonly Dictionary<IPAddress, TokenBucket> _callers = [];
    private readonly Logins _logins;
    private readonly RaceQueue _queue;
    private readonly LobbyService _lobbies;
    private readonly List<IHubService> _services;
    private double _reported;

    internal Hub(MatchServer server, MatchServerOptions options, DatagramSocket socket, ServerKey key)
    {
        (_server, _options, _socket) = (server, options, socket);
        _logins = new(this, server, options, socket, key);
        _queue = new(this, server, options);
        _lobbies = new(this, server, options);
        // The rooms receive messages first: while a room's race is being set up, its players send the same pings as those in the race queue.
        _services = [_lobbies, _queue];
    }

    public ServerLoad Load { get; } = new();
    public int PlayerCount => _sessions.Count;

    /// <summary>Matches that are not over yet.</summary>
    public IReadOnlyCollection<Match> Matches => [.. _matches.Values.Distinct().Where(match => !match.IsOver)];

    /// <summary>The number of matches a few seconds ago. Any thread may read it.</summary>
    public int MatchCount { get; private set; }

    /// <summary>Whether a race is running, or ended so recently that its players may still ask for the result.</summary>
    public bool IsBusy { get; private set; }
    public string Instance => _instance;

    internal PlayerSession? Find(string player) => _byPlayer.GetValueOrDefault(player);

    /// <summary>The player's match, also for a while after its end; null if there is none.</summary>
    internal Match? MatchOf(string player) => _matches.GetValueOrDefault(player);

    public void Update()
    {
        while (_socket.TryTake(out var bytes, out var from)) Receive(bytes, from);
        var now = _server.Now;
        _logins.Update(now);
        foreach (var service in _services) service.Update(now);
        IsBusy = _matches.Values.Any(match => !match.IsToldOf);
        if (now - _reported < ReportEvery) return;
        Report();
        foreach (var session in _sessions.Values.Where(session => now - session.LastHeard > ForgottenAfter && MatchOf(session.PlayerId) == null && !_lobbies.Contains(session.PlayerId)).ToArray()) Remove(session);
        foreach (var (player, match) in _matches.Where(entry => entry.Value.IsGone).ToArray()) _matches.Remove(player);
    }

    internal void Report()
    {
        (_reported, MatchCount) = (_server.Now, Matches.Count);
        var report = new MatchServerReport(_instance, _options.PublicName ?? _options.Address.ToString(), _server.Certificate, _server.IsRetiring ? _options.Capacity : _sessions.Count, _options.Capacity, _options.Host);
        _server.RunInBackground(() => _options.Backend.Report(report), (letters, failure) =>
        {
            if (letters != null) _lobbies.Letters = letters;
            if (failure != null) _server.Log($"This match server can't register with the backend: {failure.Message}");
        });
    }

    // ---- Received packets ----

    private void Receive(byte[] bytes, IPEndPoint from)
    {
        if (ClientPacket.Read(bytes) is not { } packet) return;
        switch (packet.Type)
        {
            case ClientPacketType.ServiceHealth when packet.Message.Length == 0 && IsModest(from.Address):
                Say(from, MessageType.SERVICE_response_status, NetworkMessage.Of(new RSPHealthPacket()));
                break;
            case ClientPacketType.Handshake: _logins.Receive(packet.Message, from); break;
            case ClientPacketType.SessionMessage: _logins.Ping(packet.Message, from); break;
            case ClientPacketType.NetworkMessage when packet.Message.Length > 8: Receive(packet.Message, BitConverter.ToInt64(packet.Message), from); break;
        }
    }

    private void Receive(byte[] bytes, long id, IPEndPoint from)
    {
        var now = _server.Now;
        if (!_sessions.TryGetValue(id, out var session))
        {
            // The session is unknown, for example because the server was restarted.
            AskToLogIn(from);
            return;
        }
        var packet = session.Open(bytes.AsSpan(8), now, out var isGenuine);
        if (isGenuine && !session.Address.Equals(from)) AskToLogIn(from);
        else if (packet != null)
        {
            session.LastHeard = now;
            try
            {
                Dispatch(session, packet);
            }
            catch (Exception error)
            {
                // Bad packets are skipped. Their log entries are limited, so that a flood of them can't fill the disk.
                if (_complaints.Take(now)) _server.Log($"{packet.GetNetworkMessageType()} from player {session.PlayerId} was ignored: {error.Message}");
            }
        }
    }

    private void Dispatch(PlayerSession session, NetworkPacket packet)
    {
        var type = packet.GetNetworkMessageType();
        if (type is >= MessageType.PING_Queue and <= MessageType.PING_Race) Pong(session, packet.Read<PingMessage>().id);
        else if (type == MessageType.PING_Extended) Pong(session, packet.Read<PingExtendedMessage>().id);

        if (_services.Any(service => service.Receive(session, packet))) return;
        if (MatchOf(session.PlayerId) is { IsGone: false } match) match.Receive(session, packet);
        else if (type is >= MessageType.MATCH_command_Setup and < MessageType.MATCH_response_NoMatchFound or >= MessageType.PING_Resources and <= MessageType.PING_Extended
            or MessageType.CHAT_command_SetChatEntry or MessageType.CHAT_command_SyncChatData)
            session.Send(MessageType.MATCH_response_NoMatchFound, new NetworkMessage(NetworkMessage.empty));
    }

    /// <summary>Answers a ping at once, because players set their clocks by the answer.</summary>
    private void Pong(PlayerSession session, short id) => session.Send(MessageType.PONG, new PongMessage { id = id, serverTime = _server.Now * 1000 });

    internal void AskToLogIn(IPEndPoint who) => AnswerStranger(who, MessageType.HUB_response_RequestAuth, new NetworkMessage(NetworkMessage.empty));

    /// <summary>
    /// Whether this address may ask for the server's status again. The limit is high, because players ask every two
    /// seconds and many may share an address. It only stops floods that would use up the answers for everybody else.
    /// </summary>
    private bool IsModest(IPAddress who)
    {
        if (_callers.Count >= MaxCallers) _callers.Clear();
        if (!_callers.TryGetValue(who, out var bucket)) _callers[who] = bucket = new(100, 200);
        return bucket.Take(_server.Now);
    }

    /// <summary>Answers a sender who isn't logged in. The number of answers is limited, because the sender's address may be forged.</summary>
    internal void AnswerStranger(IPEndPoint who, MessageType type, NetworkPacketMessage message)
    {
        if (_strangers.Take(_server.Now)) Say(who, type, message);
    }

    /// <summary>Sends a message without encryption.</summary>
    internal void Say(IPEndPoint who, MessageType type, NetworkPacketMessage message) =>
        _socket.Send(new ServerPacket(ServerPacketEncryptionMode.None, ServerPacket.BodyOf(type, Serializer.Serialize(message))).toBytes(), who);

    // ---- Sessions and matches ----

    internal void Add(PlayerSession session)
    {
        session.LastHeard = _server.Now;
        if (_byPlayer.TryGetValue(session.PlayerId, out var before))
        {
            session.GoOnFrom(before);
            _sessions.Remove(before.Id);
            foreach (var service in _services) service.Leave(before);
        }
        _sessions[session.Id] = session;
        _byPlayer[session.PlayerId] = session;
        MatchOf(session.PlayerId)?.Return(session);
    }

    private void Remove(PlayerSession session)
    {
        _sessions.Remove(session.Id);
        if (_byPlayer.GetValueOrDefault(session.PlayerId) == session) _byPlayer.Remove(session.PlayerId);
        foreach (var service in _services) service.Leave(session);
    }

    internal bool IsInQueue(string player) => _queue.Contains(player);

    /// <summary>
    /// Whether a player is in a room, in a match or in the race queue. Only for a server
    /// that is advanced by <see cref="MatchServer.Step"/>, and only between two steps.
    /// </summary>
    public PlayerLocation WhereIs(string player) => new(_lobbies.Look(player), MatchOf(player), IsInQueue(player));

    /// <summary>Starts a match, which receives its players' messages from now on.</summary>
    internal void Start(Match match)
    {
        foreach (var player in match.Players)
        {
            _matches[player] = match;
            if (Find(player) is { } session) match.Return(session);
        }
        _server.Run(match);
    }

    /// <summary>Releases a player from his match, so that he can race elsewhere.</summary>
    internal void Free(Match match, string player)
    {
        if (_matches.GetValueOrDefault(player) == match) _matches.Remove(player);
    }

    internal void Close()
    {
        // Storing the last results can take long, for example if the disk is full. A match
        // server inside a game doesn't wait for that, because the player is closing his game.
        var until = _options.IsStepped || _options.Host != null ? 0 : _server.Now + LongestGoodbye;
        Parallel.ForEach(_matches.Values.Distinct().ToArray(), match => match.Finish(until));
        _sessions.Clear();
        try
        {
            _options.Backend.Close(_instance);
        }
        catch (Exception error)
        {
            // The backend will notice by itself that this server no longer reports.
            _server.Log($"This match server couldn't tell the backend that it is closing: {error.Message}");
        }
    }
}
