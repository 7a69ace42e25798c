using System.Collections.Concurrent;
using System.Diagnostics;
using System.Net;
using Career;

namespace MatchServer;

public sealed record MatchServerOptions(IPAddress Address, IMatchBackend Backend, TimeProvider Clock)
{
    /// <summary>The name by which players find the server; none is its address.</summary>
    public string? PublicName { get; init; }

    /// <summary>The player in whose game the server runs; none when it stands by itself.</summary>
    public string? Host { get; init; }

    /// <summary>Where the server keeps its key; none makes one for this run.</summary>
    public string? Folder { get; init; }

    /// <summary>A key that was made beforehand; it is the server's from then on.</summary>
    public ServerKey? Key { get; init; }

    /// <summary>The host moves the time itself, and everything happens on its thread.</summary>
    public bool IsStepped { get; init; }

    /// <summary>So many may be logged in; the others wait.</summary>
    public int Capacity { get; init; } = 4000;
    public int MatchThreads { get; init; } = Math.Max(1, Environment.ProcessorCount / 2);

    /// <summary>Lets players change a race's speed and end it.</summary>
    public bool Development { get; init; }

    /// <summary>Laps of every race, in place of what its length says; for tests.</summary>
    public int? Laps { get; init; }
    public MatchTimes Times { get; init; } = new();

    /// <summary>Takes the server's notes: what broke, and why.</summary>
    public Action<string> Log { get; init; } = _ => { };
}

/// <summary>
/// Runs races between people: lets them in, brings those together who want the same race, and runs each match by itself.
/// It lives inside a game or alone.
/// </summary>
public sealed class MatchServer : IDisposable
{
    private const double FrameTime = 1 / 30.0, AgainAfter = 5;
    private const int Workers = 4;

    private readonly MatchServerOptions _options;
    private readonly Wire _wire;
    private readonly ServerKey _key;
    private readonly AutoResetEvent _signal = new(false);
    private readonly BlockingCollection<Action> _work = [], _logins = [];
    private readonly ConcurrentQueue<Action> _done = [];
    private readonly List<Thread> _threads = [];
    private readonly long _started = Stopwatch.GetTimestamp();
    private readonly double _startTime;
    private readonly List<Match>[] _shares;
    private double _stepped;
    private volatile bool _isClosing, _isRetiring;

    /// <exception cref="System.Net.Sockets.SocketException">The address is taken.</exception>
    public MatchServer(MatchServerOptions options)
    {
        _options = options;
        _startTime = (options.Clock.GetUtcNow() - DateTimeOffset.UnixEpoch).TotalSeconds;
        _wire = new(options.Address, options.IsStepped);
        _key = options.Key ?? new(options.Folder, options.Clock.GetUtcNow());
        _shares = [.. Enumerable.Range(0, options.MatchThreads).Select(_ => new List<Match>())];
        Hub = new(this, options, _wire, _key);
        Hub.Report();
        if (options.IsStepped) return;

        _wire.Arrived += () => _signal.Set();
        Start("MatchHub", RunHub);
        for (var i = 0; i < Workers; i++) Start("MatchWork", () => Run(_work));
        for (var i = 0; i < 2 * options.MatchThreads; i++) Start("MatchLogin", () => Run(_logins));
        foreach (var share in _shares) Start("Matches", () => RunMatches(share));
    }

    public Hub Hub { get; }

    /// <summary>No race begins any more; those that run go on to their end.</summary>
    public bool IsRetiring => _isRetiring;

    public string Certificate => _key.Certificate;
    public IPAddress Address => _options.Address;

    /// <summary>The server's clock: seconds since 1970. It never jumps.</summary>
    public double Now => _startTime + (_options.IsStepped ? _stepped : Stopwatch.GetElapsedTime(_started).TotalSeconds);

    private void Start(string name, Action run)
    {
        var thread = new Thread(() => run()) { Name = name, IsBackground = true };
        _threads.Add(thread);
        thread.Start();
    }

    /// <summary>Moves the server's time on, where the host leads it.</summary>
    public void Step(double seconds)
    {
        _stepped += seconds;
        Hub.Update();
        foreach (var share in _shares)
            foreach (var match in share.ToArray()) match.Update((float)seconds);
        FinishWork();
    }

    // ---- Threads ----

    private void RunHub()
    {
        while (!_isClosing)
        {
            // Whoever comes gives the signal.
            _signal.WaitOne(Hub.PlayerCount > 0 ? 10 : 250);
            try
            {
                FinishWork();
                Hub.Update();
            }
            catch (Exception error)
            {
                // Whatever it was about is lost; everybody else plays on.
                Note($"The match server had an unexpected error and goes on: {error}");
            }
        }
    }

    private void RunMatches(List<Match> share)
    {
        using var pause = new ManualResetEventSlim();
        for (var last = Now; !_isClosing;)
        {
            lock (share)
                for (; share.Count == 0 && !_isClosing; last = Now) Monitor.Wait(share);
            var now = Now;
            var (frame, waits) = (now - last, last + FrameTime - now);
            if (waits > 0.0005)
            {
                pause.Wait(Math.Max(1, (int)(waits * 1000)));
                continue;
            }
            last = now;
            Match[] matches;
            lock (share) matches = [.. share];
            var hasSetUp = false;
            foreach (var match in matches) hasSetUp |= match.Update((float)frame, maySetUp: !hasSetUp);
            Hub.Load.Note(frame, Now - now, matches.Length);
        }
    }

    private static void Run(BlockingCollection<Action> queue)
    {
        foreach (var work in queue.GetConsumingEnumerable()) work();
    }

    /// <summary>Asks the backend, or does what else takes long, and goes on with the answer on the hub's thread.</summary>
    /// <param name="then">Takes the answer, or what went wrong.</param>
    internal void Ask<T>(Func<T> work, Action<T?, Exception?> then) => Ask(_work, work, then);

    /// <summary>The same for whoever stands at the door: a thousand may come in the same second, and races that are being set up keep nobody out.</summary>
    internal void AskAtDoor<T>(Func<T> work, Action<T?, Exception?> then) => Ask(_logins, work, then);

    private void Ask<T>(BlockingCollection<Action> queue, Func<T> work, Action<T?, Exception?> then)
    {
        if (_options.IsStepped) Do();
        else
            try
            {
                queue.Add(Do);
            }
            catch (InvalidOperationException)
            {
                // The server closes.
            }

        void Do()
        {
            T? answer = default;
            Exception? failure = null;
            try
            {
                answer = work();
            }
            catch (Exception error)
            {
                failure = error;
            }
            _done.Enqueue(() => then(answer, failure));
            _signal.Set();
        }
    }

    private readonly List<(double Due, Action Work)> _again = [];

    /// <summary>Tells the backend what it has to know. While it can't be reached, that waits.</summary>
    internal void Insist(string what, Action work, Action then) => Ask(() =>
    {
        work();
        return true;
    }, (_, failure) =>
    {
        if (failure == null) then();
        else
        {
            Note($"{what} couldn't be sent to the backend and will be sent again: {failure.Message}");
            _again.Add((Now + AgainAfter, () => Insist(what, work, then)));
        }
    });

    private void FinishWork()
    {
        while (_done.TryDequeue(out var then)) then();
        for (var i = _again.Count - 1; i >= 0; i--)
            if (_again[i] is var (due, work) && due <= Now)
            {
                _again.RemoveAt(i);
                work();
            }
    }

    internal void Run(Match match)
    {
        var share = _shares.MinBy(share => share.Count)!;
        lock (share)
        {
            share.Add(match);
            Monitor.Pulse(share);
        }
    }

    internal void Forget(Match match)
    {
        foreach (var share in _shares)
            lock (share) share.Remove(match);
    }

    internal void Note(string text) => _options.Log(text);

    public void Retire() => _isRetiring = true;

    /// <summary>Races that run are driven to their end, and their results stored.</summary>
    public void Dispose()
    {
        if (_isClosing) return;
        _isClosing = true;
        _signal.Set();
        _work.CompleteAdding();
        _logins.CompleteAdding();
        foreach (var share in _shares)
            lock (share) Monitor.Pulse(share);
        foreach (var thread in _threads) thread.Join(5000);
        FinishWork();
        Hub.Close();
        _wire.Dispose();
        _key.Dispose();
    }
}

/// <summary>How hard the server works.</summary>
public sealed class ServerLoad
{
    private long _frames, _late;
    private double _busy;

    /// <summary>Frames of all match threads, and how many of them came so late that races fell behind.</summary>
    public (long Frames, long Late, double BusySeconds) Total
    {
        get { lock (this) return (_frames, _late, _busy); }
    }

    internal void Note(double frame, double work, int matches)
    {
        if (matches == 0) return;
        lock (this)
        {
            _frames++;
            _busy += work;
            if (frame > 0.067) _late++;
        }
    }
}
