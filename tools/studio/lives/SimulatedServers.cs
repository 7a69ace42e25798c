using System.Net;
using System.Runtime.CompilerServices;
using Backend;
using Career;
using MatchServer;

/// <summary>The state of the connection to the service, which decides what happens to calls.</summary>
public enum ConnectionState
{
    Good,

    /// <summary>No call arrives.</summary>
    Silent,

    /// <summary>Each call takes a different time, so that calls can overtake each other.</summary>
    Uneven,

    /// <summary>Calls are carried out, but their answers get lost.</summary>
    Deaf,

    /// <summary>
    /// The first answer to each call that can cost something gets lost. The game notices that at
    /// once, and gets the answer when it repeats the call. All other calls are answered.
    /// </summary>
    Breaking,

    /// <summary>Each call fails at once, because the player's machine has no network.</summary>
    Offline,

    /// <summary>Half of the calls fail at once. When the game repeats them, they soon succeed.</summary>
    Flickering,

    /// <summary>Calls arrive only after the game has given up waiting for their answers.</summary>
    Late,

    /// <summary>For each call, one of the other states is chosen at random.</summary>
    Patchy,
}

/// <summary>One player's connections to the career server and to the match server.</summary>
public sealed class SimulatedPlayerConnections(FaultyNetwork network)
{
    public ConnectionState CareerServerConnection { get; set; }

    /// <summary>The connection to the match server.</summary>
    public FaultyNetwork Network { get; } = network;

    public PaymentChecker Payments { get; } = new();

    /// <summary>
    /// Raised after each of the player's calls, with the ID of the career that it was about, request and reply.
    /// Also raised, with null for all three, after each step of the match server and when a server stops.
    /// </summary>
    public event Action<string?, object?, object?>? CareerMayHaveChanged;

    /// <summary>
    /// The calls of server functions by their IDs: how many were sent before, and the career whose game made the call.
    /// The number is null if the game was closing. It then has no time to wait for replies,
    /// so that on a bad connection, its last calls can overtake each other.
    /// </summary>
    private readonly Dictionary<string, (int? Number, string CareerId)> _sentCalls = [];

    /// <summary>The career for which each game was loaded. One player can load several, one after the other.</summary>
    private readonly ConditionalWeakTable<Game, string> _careersByGame = [];

    public void RaiseCareerMayHaveChanged(string? careerId = null, object? request = null, object? reply = null) =>
        CareerMayHaveChanged?.Invoke(careerId, request, reply);

    /// <summary>Call whenever a game sends a call. Ignores repeated calls.</summary>
    /// <returns>Whether the call can cost something, and is sent for the first time.</returns>
    public bool RecordSentCall(object request)
    {
        RecordAttempt(request);
        var isNewPurchase = Payments.RecordSentCall(request);
        if (request is not ExecuteFunctionRequest { CallId: { } id }) return isNewPurchase;
        var careerId = Game.IsActive()
            ? _careersByGame.GetValue(Game.instance, _ => MultiplayerClient.instance.data.mPlayfabPlayerID)
            : "";
        if (_sentCalls.TryAdd(id, (World.Current.Quitting ? null : _sentCalls.Count, careerId))
            && ((ExecuteFunctionRequest)request).Function is var function
            && !function.Contains("_Get") && !function.Contains("_Has")
            && App.instance.stateManager.currentState is not BootAppState)
            _undeliveredCalls[id] = function;
        return isNewPurchase;
    }

    /// <summary>
    /// How often each request was sent since <see cref="ForgetAttempts"/> was called.
    /// A game that repeats a request sends the same object again.
    /// </summary>
    private readonly Dictionary<object, int> _attemptCounts = new(ReferenceEqualityComparer.Instance);

    /// <summary>
    /// The name of a request that was sent more than ten times since then; null if there is none.
    /// </summary>
    public string? OftenRepeatedRequest { get; private set; }

    private void RecordAttempt(object request)
    {
        _attemptCounts[request] = _attemptCounts.GetValueOrDefault(request) + 1;
        if (_attemptCounts[request] > 10)
            OftenRepeatedRequest = (request as ExecuteFunctionRequest)?.Function ?? request.GetType().Name;
    }

    public void ForgetAttempts()
    {
        _attemptCounts.Clear();
        OftenRepeatedRequest = null;
    }

    public (int? Number, string CareerId) GetSentCall(string callId) => _sentCalls[callId];

    /// <summary>
    /// The calls of server functions that haven't reached the server yet: the functions by the calls' IDs.
    /// Leaves out those that only read and those of a starting game,
    /// because a restarted game makes them again instead of repeating them.
    /// </summary>
    private readonly Dictionary<string, string> _undeliveredCalls = [];

    /// <summary>The function of a call that hasn't reached the server; null if there is none.</summary>
    public string? UndeliveredFunction => _undeliveredCalls.Values.FirstOrDefault();

    /// <summary>Call when the server has answered, whether or not the answer reaches the game.</summary>
    public void RecordDeliveredCall(object request)
    {
        if (request is ExecuteFunctionRequest { CallId: { } id }) _undeliveredCalls.Remove(id);
    }

    /// <summary>Call when a game ends, or its login: it then doesn't repeat its calls any more.</summary>
    public void ForgetUndeliveredCalls() => _undeliveredCalls.Clear();
}

/// <summary>
/// Career server and match server in this process, with a clock that only moves in <see cref="Step"/>.
/// The service goes on when a game ends, can be stopped while a game runs, and can have bad connections.
/// </summary>
public sealed class SimulatedServers : IDisposable
{
    /// <summary>After how many seconds, at most, a game gives up waiting for an answer.</summary>
    private const int Timeout = 20;
    private const float FrameSeconds = 1 / 30f;
    private static readonly MatchStageDurations MatchDurations = new()
        { Setup = 12, Qualifying = 3, Grid = 3, KeepOpenAfterRaceSeconds = 20 };

    private readonly string _serverDataFolder;
    private readonly int _seed;
    private readonly Random _random;
    private readonly GameClock _clock = new();
    private readonly PriorityQueue<Action, (double Due, long Number)> _delayedActions = new();
    private readonly List<SimulatedPlayerConnections> _playerConnections = [];
    private GameServer? _careerServer;
    private MatchServer.MatchServer? _matchServer;
    private double _elapsedSeconds;
    private long _lastDelayedActionNumber;

    public SimulatedServers(string folder, int seed, DateTimeOffset now)
    {
        _serverDataFolder = folder;
        _seed = seed;
        _random = new(seed);
        _clock.Hold(now);
        Open();
    }

    public DateTimeOffset Now => _clock.GetUtcNow();
    public bool IsRunning => _careerServer != null && _matchServer != null;
    public GameServer? CareerServer => _careerServer;
    public MessageRouter? MatchServerHub => _matchServer?.MessageRouter;

    /// <summary>The log of both servers.</summary>
    public List<string> ServerLog { get; } = [];

    /// <summary>Raised after each step, with its length in seconds.</summary>
    public event Action<float>? SecondsPassed;

    /// <summary>
    /// The address at which the career server lets games find the match server. It is the address of the
    /// first player's simulated connection, because the match server's own address changes when it restarts.
    /// </summary>
    private string MatchServerAddress => $"{_playerConnections[0].Network.ListeningAddress}";

    private void Open()
    {
        _careerServer ??= new(new(_serverDataFolder)
        {
            Clock = _clock, RequiredClientVersion = VersionUtility.GetFullVersion(), Seed = (ulong)_seed,
            Log = ServerLog.Add
        });
        _matchServer ??= EmbeddedMatchServer.StartOnThisMachine(address =>
        {
            if (_playerConnections.Count == 0) AddPlayerAtNextAddress(address);
            foreach (var connections in _playerConnections) connections.Network.SetServerAddress(address);
            return new(address, _careerServer.Matches, _clock)
            {
                HasManualClock = true, MatchThreadCount = 1, LapCount = 4,
                StageDurations = MatchDurations, KeyFolder = _serverDataFolder, PublicHostName = MatchServerAddress,
                Log = ServerLog.Add
            };
        });
    }

    private void AddPlayerAtNextAddress(IPAddress previousAddress) =>
        _playerConnections.Add(new(new(previousAddress) { LossShare = 0, DelaySeconds = 0 }));

    /// <param name="player">The player's number, counted from 0.</param>
    public SimulatedPlayerConnections GetPlayerConnections(int player)
    {
        while (_playerConnections.Count <= player)
        {
            AddPlayerAtNextAddress(_playerConnections[^1].Network.ListeningAddress);
            if (_matchServer != null) _playerConnections[^1].Network.SetServerAddress(_matchServer.Address);
        }
        return _playerConnections[player];
    }

    /// <param name="shouldStopCareerServer">
    /// Whether to stop the career server, too. Otherwise, only the match server stops.
    /// </param>
    /// <param name="shouldAbortRaces">
    /// Whether running races are aborted without a result. Otherwise, they are simulated to their end first.
    /// </param>
    public void SimulateOutage(bool shouldStopCareerServer, bool shouldAbortRaces, double seconds)
    {
        if (!shouldAbortRaces) _matchServer?.Dispose();
        _matchServer = null;
        if (shouldStopCareerServer)
        {
            _careerServer?.Dispose();
            _careerServer = null;
        }
        foreach (var connections in _playerConnections) connections.RaiseCareerMayHaveChanged();
        RunAfter(seconds, Open);
    }

    public void Step(float seconds)
    {
        _elapsedSeconds += seconds;
        _clock.ShiftTime(TimeSpan.FromSeconds(seconds));
        while (_delayedActions.TryPeek(out var action, out var priority) && priority.Due <= _elapsedSeconds)
        {
            _delayedActions.Dequeue();
            action();
        }
        _matchServer?.Step(seconds);
        foreach (var connections in _playerConnections)
        {
            connections.Network.Step(seconds);
            if (_matchServer != null) connections.RaiseCareerMayHaveChanged();
        }
        SecondsPassed?.Invoke(seconds);
    }

    /// <summary>Lets time pass for the service alone: its races go on while the player's machine sleeps.</summary>
    public void Pass(TimeSpan time)
    {
        // Time passes in small steps while there are races, and for 30
        // s afterwards, because a match sends its results for a while.
        for (var secondsLeft = 30f;
            time.TotalSeconds > 1 && (secondsLeft -= FrameSeconds) > 0;
            time -= TimeSpan.FromSeconds(FrameSeconds))
        {
            if (MatchServerHub?.Matches.Count > 0 || !IsRunning) secondsLeft = 30;
            Step(FrameSeconds);
        }
        if (time > TimeSpan.Zero) Step((float)time.TotalSeconds);
    }

    public void RunAfter(double seconds, Action action) =>
        _delayedActions.Enqueue(action, (_elapsedSeconds + seconds, ++_lastDelayedActionNumber));

    /// <param name="isNewPurchase">Whether the call can cost something, and is sent for the first time.</param>
    /// <returns>Seconds until a call arrives, and until its answer is back; null if it gets lost.</returns>
    private (double? There, double? Back) ChooseRequestAndReplyDelays(ConnectionState state, bool isNewPurchase)
    {
        if (state == ConnectionState.Patchy) state = (ConnectionState)_random.Next((int)ConnectionState.Patchy);
        return state switch
        {
            ConnectionState.Silent or ConnectionState.Offline => (null, null),
            ConnectionState.Uneven => (_random.NextDouble() * 6, _random.NextDouble() * 3),
            ConnectionState.Deaf => (0, null),
            ConnectionState.Breaking => (0, isNewPurchase ? null : 0),
            ConnectionState.Flickering when _random.Next(2) == 0 => (null, null),
            ConnectionState.Late => (Timeout + _random.NextDouble() * 15, null),
            _ => (0, 0),
        };
    }

    public IGameBackend Connect(SimulatedPlayerConnections connections) => new GameConnection(this, connections);

    private (object? Reply, BackendError? Error) HandleRequest(object request, ref string? ticket,
        SimulatedPlayerConnections connections)
    {
        if (_careerServer is not { } careerServer) return (null, ServiceUnavailable);
        var result = connections.Payments.HandleRequest(careerServer, request, ref ticket);
        connections.RecordDeliveredCall(request);
        connections.RaiseCareerMayHaveChanged(careerServer.FindLoginTicketOwner(ticket), request, result.Reply);
        // The reply contains the address at which the first player reaches the match server. Replaces it for every
        // other player, because each one has an address of his own, so that his connection can fail independently.
        if (result.Reply is ConfigOrPlayerDataReply reply && connections != _playerConnections[0])
            reply.Data = reply.Data.ToDictionary(entry => entry.Key,
                entry => entry.Value?.Replace($"\"{MatchServerAddress}\"",
                    $"\"{connections.Network.ListeningAddress}\"")!);
        return result;
    }

    private static BackendError ServiceUnavailable => new()
        { Code = BackendErrorCode.ServiceUnavailable, Message = "The server doesn't answer." };

    /// <summary>
    /// A game's connection to the career server. Calls that were sent arrive even if the game has been killed since.
    /// </summary>
    private sealed class GameConnection(SimulatedServers servers, SimulatedPlayerConnections connections) : IGameBackend
    {
        private readonly Queue<Action> _undeliveredReplies = [];
        private string? _loginTicket;

        /// <summary>The login that was sent last. As in the real game, only its reply opens a session.</summary>
        private object? _lastLoginRequest;
        private int _loginSessionNumber;
        private double _lastPingTime;

        public bool IsReachable { get; private set; } = true;

        public void Send<TReply>(BackendRequest<TReply> request, Action<TReply> onReply, Action<BackendError> onError)
            where TReply : class
        {
            if (request is LoginRequest) _lastLoginRequest = request;
            var isNewPurchase = connections.RecordSentCall(request);
            var ticket = request is LoginRequest ? null : _loginTicket;
            var session = _loginSessionNumber;
            var state = connections.CareerServerConnection;
            var (arrivalDelay, replyDelay) = servers.ChooseRequestAndReplyDelays(state, isNewPurchase);
            if (replyDelay == null)
            {
                var failsAtOnce =
                    state is ConnectionState.Breaking or ConnectionState.Offline or ConnectionState.Flickering;
                servers.RunAfter(failsAtOnce ? 0 : servers._random.NextDouble() * Timeout,
                    () => QueueReply(null, ServiceUnavailable));
            }
            if (arrivalDelay is { } secondsUntilArrival)
                servers.RunAfter(secondsUntilArrival, () =>
                {
                    var (reply, error) = servers.HandleRequest(request, ref ticket, connections);
                    if (replyDelay is { } secondsUntilReply)
                        servers.RunAfter(secondsUntilReply, () => QueueReply((TReply?)reply, error));
                });

            void QueueReply(TReply? reply, BackendError? error) => _undeliveredReplies.Enqueue(() =>
            {
                IsReachable = error?.Code != BackendErrorCode.ServiceUnavailable;
                if (session != _loginSessionNumber) return;
                if (reply == null)
                {
                    onError(error!);
                    return;
                }
                if (ReferenceEquals(request, _lastLoginRequest)) _loginTicket = ticket;
                onReply(reply);
            });
        }

        public void Update()
        {
            if (!IsReachable && servers._elapsedSeconds - _lastPingTime > 1)
            {
                _lastPingTime = servers._elapsedSeconds;
                Send(new GetServerTimeRequest(), _ => { }, _ => { });
            }
            for (var count = _undeliveredReplies.Count;
                count > 0 && _undeliveredReplies.TryDequeue(out var deliverReply);
                count--)
                deliverReply();
        }

        public void EndLoginSession()
        {
            _loginSessionNumber++;
            _loginTicket = null;
            connections.ForgetUndeliveredCalls();
        }

        public void Dispose() { }
    }

    public void Dispose()
    {
        _matchServer?.Dispose();
        _careerServer?.Dispose();
        foreach (var connections in _playerConnections) connections.Network.Dispose();
    }
}
