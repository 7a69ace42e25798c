using System.Net;
using Backend;
using Career;
using MatchServer;

/// <summary>The state of the connection to the service, which decides what happens to calls.</summary>
public enum Post
{
    Good,

    /// <summary>No call arrives.</summary>
    Silent,

    /// <summary>Each call takes another time, so that calls overtake each other.</summary>
    Uneven,

    /// <summary>Calls are carried out, but their answers get lost.</summary>
    Deaf,

    /// <summary>For each call, one of the above is chosen at random.</summary>
    Patchy,
}

/// <summary>A player's connections to the service.</summary>
public sealed class Line(FaultyNetwork network)
{
    public Post Post { get; set; }

    /// <summary>The connection to the match server.</summary>
    public FaultyNetwork Network { get; } = network;

    /// <summary>
    /// Raised after each of the player's calls, with request and reply. Also raised, with
    /// null for both, after each step of the match server and when a server stops.
    /// </summary>
    public event Action<object?, object?>? Happened;

    public void Tell(object? request = null, object? reply = null) => Happened?.Invoke(request, reply);
}

/// <summary>
/// Career server and match server in this process, with a clock that only moves in <see cref="Step"/>.
/// The service goes on when a game ends, can be stopped while a game runs, and can have bad connections.
/// </summary>
public sealed class StagedService : IDisposable
{
    /// <summary>After how many seconds, at most, a game gives up waiting for an answer.</summary>
    private const int Timeout = 20;
    private const float Frame = 1 / 30f;
    private static readonly MatchTimes Times = new() { Setup = 12, Qualifying = 3, Grid = 3, AfterRace = 20 };

    private readonly string _folder;
    private readonly int _seed;
    private readonly Random _luck;
    private readonly GameClock _clock = new();
    private readonly PriorityQueue<Action, (double Due, long Number)> _underway = new();
    private readonly List<Line> _lines = [];
    private GameServer? _careers;
    private MatchServer.MatchServer? _matches;
    private double _now;
    private long _sent;

    public StagedService(string folder, int seed, DateTimeOffset now)
    {
        (_folder, _seed, _luck) = (folder, seed, new(seed));
        _clock.Hold(now);
        Open();
    }

    public DateTimeOffset Now => _clock.GetUtcNow();
    public bool IsUp => _careers != null && _matches != null;
    public GameServer? Careers => _careers;
    public Hub? Matches => _matches?.Hub;

    /// <summary>The log of both servers.</summary>
    public List<string> Notes { get; } = [];

    /// <summary>Raised after each step, with its length in seconds.</summary>
    public event Action<float>? Stepped;

    /// <summary>The address by which the career server knows the match server, however often that restarts. It belongs to the first line.</summary>
    private string PublicName => $"{_lines[0].Network.Address}";

    private void Open()
    {
        _careers ??= new(new(_folder) { Clock = _clock, ClientVersion = VersionUtility.GetFullVersion(), Seed = (ulong)_seed, Log = Notes.Add });
        _matches ??= EmbeddedMatchServer.StartHere(address =>
        {
            if (_lines.Count == 0) AddLine(address);
            foreach (var line in _lines) line.Network.LeadTo(address);
            return new(address, _careers.Matches, _clock) { IsStepped = true, MatchThreads = 1, Laps = 4, Times = Times, Folder = _folder, PublicName = PublicName, Log = Notes.Add };
        });
    }

    private void AddLine(IPAddress neighbour) => _lines.Add(new(new(neighbour) { Loss = 0, Delay = 0 }));

    /// <param name="player">The player's number, counted from 0.</param>
    public Line LineOf(int player)
    {
        while (_lines.Count <= player)
        {
            AddLine(_lines[^1].Network.Address);
            if (_matches != null) _lines[^1].Network.LeadTo(_matches.Address);
        }
        return _lines[player];
    }

    /// <param name="whole">Whether the career server stops, too, and not only the match server.</param>
    /// <param name="isKilled">Whether the races are lost. Otherwise, they are simulated to their end first.</param>
    public void GoDown(bool whole, bool isKilled, double seconds)
    {
        if (!isKilled) _matches?.Dispose();
        _matches = null;
        if (whole)
        {
            _careers?.Dispose();
            _careers = null;
        }
        foreach (var line in _lines) line.Tell();
        After(seconds, Open);
    }

    public void Step(float seconds)
    {
        _now += seconds;
        _clock.Move(TimeSpan.FromSeconds(seconds));
        while (_underway.TryPeek(out var action, out var due) && due.Due <= _now)
        {
            _underway.Dequeue();
            action();
        }
        _matches?.Step(seconds);
        foreach (var line in _lines)
        {
            line.Network.Step(seconds);
            if (_matches != null) line.Tell();
        }
        Stepped?.Invoke(seconds);
    }

    /// <summary>Lets time pass for the service alone: its races go on while the player's machine sleeps.</summary>
    public void Pass(TimeSpan time)
    {
        // Time passes in small steps while there are races, and for 30 s afterwards, because a match sends its results for a while.
        for (var rest = 30f; time.TotalSeconds > 1 && (rest -= Frame) > 0; time -= TimeSpan.FromSeconds(Frame))
        {
            if (Matches?.Matches.Count > 0 || !IsUp) rest = 30;
            Step(Frame);
        }
        if (time > TimeSpan.Zero) Step((float)time.TotalSeconds);
    }

    private void After(double seconds, Action action) => _underway.Enqueue(action, (_now + seconds, ++_sent));

    /// <returns>Seconds until a call arrives, and until its answer is back; null if it gets lost.</returns>
    private (double? There, double? Back) Weigh(Post post) => (post == Post.Patchy ? (Post)_luck.Next((int)Post.Patchy) : post) switch
    {
        Post.Silent => (null, null),
        Post.Uneven => (_luck.NextDouble() * 6, _luck.NextDouble() * 3),
        Post.Deaf => (0, null),
        _ => (0, 0),
    };

    public IGameBackend Connect(Line line) => new Wire(this, line);

    private (object? Reply, BackendError? Error) Handle(object request, ref string? ticket, Line line)
    {
        if (_careers is not { } careers) return (null, Gone);
        var answer = careers.Handle(request, ref ticket);
        line.Tell(request, answer.Reply);
        // The player reaches the match server only by his own line.
        if (answer.Reply is DataReply reply && line != _lines[0]) reply.Data = reply.Data.ToDictionary(entry => entry.Key, entry => entry.Value?.Replace($"\"{PublicName}\"", $"\"{line.Network.Address}\"")!);
        return answer;
    }

    private static BackendError Gone => new() { Code = BackendErrorCode.ServiceUnavailable, Message = "The server doesn't answer." };

    /// <summary>A game's connection to the career server. Calls that were sent arrive even if the game was killed since.</summary>
    private sealed class Wire(StagedService service, Line line) : IGameBackend
    {
        private readonly Queue<Action> _answers = [];
        private string? _ticket;
        private int _session;
        private double _asked;

        public bool IsReachable { get; private set; } = true;

        public void Send<TReply>(BackendRequest<TReply> request, Action<TReply> onReply, Action<BackendError> onError) where TReply : class
        {
            var (ticket, session, way) = (request is LoginRequest ? null : _ticket, _session, service.Weigh(line.Post));
            if (way.There is not { } there) service.After(service._luck.NextDouble() * Timeout, () => Answer(null, Gone));
            else
                service.After(there, () =>
                {
                    var (reply, error) = service.Handle(request, ref ticket, line);
                    if (way.Back is { } back) service.After(back, () => Answer((TReply?)reply, error));
                    else service.After(service._luck.NextDouble() * Timeout, () => Answer(null, Gone));
                });

            void Answer(TReply? reply, BackendError? error) => _answers.Enqueue(() =>
            {
                IsReachable = error?.Code != BackendErrorCode.ServiceUnavailable;
                if (session != _session) return;
                if (reply == null)
                {
                    onError(error!);
                    return;
                }
                if (request is LoginRequest) _ticket = ticket;
                onReply(reply);
            });
        }

        public void Update()
        {
            if (!IsReachable && service._now - _asked > 1)
            {
                _asked = service._now;
                Send(new GetServerTimeRequest(), _ => { }, _ => { });
            }
            for (var count = _answers.Count; count > 0 && _answers.TryDequeue(out var answer); count--) answer();
        }

        public void ForgetSession()
        {
            _session++;
            _ticket = null;
        }

        public void Dispose() { }
    }

    public void Dispose()
    {
        _matches?.Dispose();
        _careers?.Dispose();
        foreach (var line in _lines) line.Network.Dispose();
    }
}
