using System.Collections.Concurrent;
using System.Diagnostics;
using System.Net;
using Career;

namespace MatchServer;

public sealed record MatchServerOptions(IPAddress Address, IMatchServerBackend Backend, TimeProvider Clock)
{
    /// <summary>The name under which players reach the server; null to use its address.</summary>
    public string? PublicHostName { get; init; }

    /// <summary>The id of the player in whose game the server runs; null if it runs on its own.</summary>
    public string? HostPlayerId { get; init; }

    /// <summary>The folder in which the server keeps its key; null to make a new key for this run.</summary>
    public string? KeyFolder { get; init; }

    /// <summary>A key that was made in advance. The server takes it over and disposes of it.</summary>
    public ServerKeyPair? Key { get; init; }

    /// <summary>
    /// Whether the server's time only advances in calls of <see cref="MatchServer.Step"/>, which then do all the work.
    /// </summary>
    public bool HasManualClock { get; init; }

    /// <summary>How many players can be logged in at once. All further players wait in a queue.</summary>
    public int MaxPlayers { get; init; } = 4000;
    public int MatchThreadCount { get; init; } = Math.Max(1, Environment.ProcessorCount / 2);

    /// <summary>Lets players change a race's speed and end it.</summary>
    public bool Development { get; init; }

    /// <summary>For tests: how many laps every race has; null to go by the race's length.</summary>
    public int? LapCount { get; init; }
    public MatchStageDurations StageDurations { get; init; } = new();

    /// <summary>Receives the server's log messages.</summary>
    public Action<string> Log { get; init; } = _ => { };
}

/// <summary>
/// Runs races between players: logs them in, brings together those who want the same
/// race, and runs each match separately. It is part of a game or runs on its own.
/// </summary>
public sealed class MatchServer : IDisposable
{
    private const double FrameSeconds = 1 / 30.0, BackendRetryIntervalSeconds = 5;
    private const int WorkerThreadCount = 4;

    private readonly MatchServerOptions _options;
    private readonly DatagramSocket _socket;
    private readonly ServerKeyPair _key;
    private readonly AutoResetEvent _workSignal = new(false);
    private readonly BlockingCollection<Action> _workQueue = [], _loginWorkQueue = [];
    private readonly ConcurrentQueue<Action> _pendingCallbacks = [];
    private readonly List<Thread> _threads = [];
    private readonly long _startTimestamp = Stopwatch.GetTimestamp();
    private readonly double _startTime;
    private readonly List<Match>[] _matchesByThread;
    private double _manualClockSeconds;
    private volatile bool _isClosing, _isClosedToNewRaces;

    /// <exception cref="System.Net.Sockets.SocketException">The address is taken.</exception>
    public MatchServer(MatchServerOptions options)
    {
        _options = options;
        _startTime = (options.Clock.GetUtcNow() - DateTimeOffset.UnixEpoch).TotalSeconds;
        _socket = new(options.Address, options.HasManualClock);
        _key = options.Key ?? new(options.KeyFolder, options.Clock.GetUtcNow());
        _matchesByThread = [.. Enumerable.Range(0, options.MatchThreadCount).Select(_ => new List<Match>())];
        MessageRouter = new(this, options, _socket, _key);
        MessageRouter.SendServerStatusToBackend();
        if (options.HasManualClock) return;

        _socket.DatagramArrived += () => _workSignal.Set();
        Start("MatchHub", RunMessageLoop);
        for (var i = 0; i < WorkerThreadCount; i++) Start("MatchWork", () => Run(_workQueue));
        for (var i = 0; i < 2 * options.MatchThreadCount; i++) Start("MatchLogin", () => Run(_loginWorkQueue));
        foreach (var share in _matchesByThread) Start("Matches", () => RunMatches(share));
    }

    public MessageRouter MessageRouter { get; }

    /// <summary>Whether the server starts no new races. Running ones go on to their end.</summary>
    public bool IsClosedToNewRaces => _isClosedToNewRaces;

    public string Certificate => _key.Certificate;
    public IPAddress Address => _options.Address;

    /// <summary>The server's clock: seconds since 1970. It never jumps.</summary>
    public double Now => _startTime + (_options.HasManualClock
        ? _manualClockSeconds
        : Stopwatch.GetElapsedTime(_startTimestamp).TotalSeconds);

    private void Start(string name, Action run)
    {
        var thread = new Thread(() => run()) { Name = name, IsBackground = true };
        _threads.Add(thread);
        thread.Start();
    }

    /// <summary>
    /// Advances the server's time and does its work. Only for a
    /// server with <see cref="MatchServerOptions.HasManualClock"/>.
    /// </summary>
    public void Step(double seconds)
    {
        _manualClockSeconds += seconds;
        MessageRouter.Update();
        foreach (var share in _matchesByThread)
        foreach (var match in share.ToArray())
            match.Update((float)seconds);
        RunPendingCallbacks();
    }

    // ---- Threads ----

    private void RunMessageLoop()
    {
        while (!_isClosing)
        {
            // An arriving packet or a finished task ends the wait early.
            _workSignal.WaitOne(MessageRouter.PlayerCount > 0 ? 10 : 250);
            try
            {
                RunPendingCallbacks();
                MessageRouter.Update();
            }
            catch (Exception error)
            {
                // Skips only the packet or task that caused the error, so that all other players can go on.
                Log($"The match server had an unexpected error and goes on: {error}");
            }
        }
    }

    private void RunMatches(List<Match> share)
    {
        using var sleepEvent = new ManualResetEventSlim();
        for (var last = Now; !_isClosing;)
        {
            lock (share)
                for (; share.Count == 0 && !_isClosing; last = Now)
                    Monitor.Wait(share);
            var now = Now;
            var frame = now - last;
            var secondsToWait = last + FrameSeconds - now;
            if (secondsToWait > 0.0005)
            {
                sleepEvent.Wait(Math.Max(1, (int)(secondsToWait * 1000)));
                continue;
            }
            last = now;
            Match[] matches;
            lock (share) matches = [.. share];
            var hasCreatedCars = false;
            foreach (var match in matches) hasCreatedCars |= match.Update((float)frame, canCreateCars: !hasCreatedCars);
            MessageRouter.Load.RecordFrameDuration(frame, Now - now, matches.Length);
        }
    }

    private static void Run(BlockingCollection<Action> queue)
    {
        foreach (var work in queue.GetConsumingEnumerable()) work();
    }

    /// <summary>
    /// Runs something slow, such as a request to the backend, on a
    /// worker thread, then passes the answer on to the hub's thread.
    /// </summary>
    /// <param name="then">Receives the result of the work, or the exception if the work has failed.</param>
    internal void RunInBackground<T>(Func<T> work, Action<T?, Exception?> then) =>
        RunInBackground(_workQueue, work, then);

    /// <summary>
    /// Like <c>RunInBackground</c>, but for logins. They have their own threads, so that a thousand
    /// players can log in within a second without waiting for races that are being set up.
    /// </summary>
    internal void RunLoginInBackground<T>(Func<T> work, Action<T?, Exception?> then) =>
        RunInBackground(_loginWorkQueue, work, then);

    private void RunInBackground<T>(BlockingCollection<Action> queue, Func<T> work, Action<T?, Exception?> then)
    {
        if (_options.HasManualClock)
            RunWork();
        else
            try
            {
                queue.Add(RunWork);
            }
            catch (InvalidOperationException)
            {
                // Drops the work, because the server is closing.
            }

        void RunWork()
        {
            T? result = default;
            Exception? failure = null;
            try
            {
                result = work();
            }
            catch (Exception error)
            {
                failure = error;
            }
            _pendingCallbacks.Enqueue(() => then(result, failure));
            _workSignal.Set();
        }
    }

    private readonly List<(double Due, Action Work)> _pendingRetries = [];

    /// <summary>Makes a request to the backend, and repeats it every few seconds until it succeeds.</summary>
    internal void RunWithRetry(string description, Action work, Action then) => RunInBackground(() =>
    {
        work();
        return true;
    }, (_, failure) =>
    {
        if (failure == null)
            then();
        else
        {
            Log($"{description} couldn't be sent to the backend and will be sent again: {failure.Message}");
            _pendingRetries.Add((Now + BackendRetryIntervalSeconds, () => RunWithRetry(description, work, then)));
        }
    });

    private void RunPendingCallbacks()
    {
        while (_pendingCallbacks.TryDequeue(out var then)) then();
        for (var i = _pendingRetries.Count - 1; i >= 0; i--)
            if (_pendingRetries[i] is var (dueTime, work) && dueTime <= Now)
            {
                _pendingRetries.RemoveAt(i);
                work();
            }
    }

    internal void Run(Match match)
    {
        var share = _matchesByThread.MinBy(share => share.Count)!;
        lock (share)
        {
            share.Add(match);
            Monitor.Pulse(share);
        }
    }

    internal void RemoveMatch(Match match)
    {
        foreach (var share in _matchesByThread)
            lock (share)
                share.Remove(match);
    }

    internal void Log(string text) => _options.Log(text);

    public void RefuseNewRaces() => _isClosedToNewRaces = true;

    /// <summary>Closes the server. Running races are simulated to their end first, and their results stored.</summary>
    public void Dispose()
    {
        if (_isClosing) return;
        _isClosing = true;
        _workSignal.Set();
        _workQueue.CompleteAdding();
        _loginWorkQueue.CompleteAdding();
        foreach (var share in _matchesByThread)
            lock (share)
                Monitor.Pulse(share);
        foreach (var thread in _threads) thread.Join(5000);
        RunPendingCallbacks();
        MessageRouter.Close();
        _socket.Dispose();
        _key.Dispose();
    }
}

/// <summary>Measures the load of the server's match threads.</summary>
public sealed class ServerLoad
{
    private long _frameCount, _lateFrameCount;
    private double _busySeconds;

    /// <summary>
    /// The total number of frames on all match threads, the number of frames that
    /// were so late that races fell behind, and the working time in seconds.
    /// </summary>
    public (long Frames, long Late, double BusySeconds) TotalLoad
    {
        get
        {
            lock (this) return (_frameCount, _lateFrameCount, _busySeconds);
        }
    }

    internal void RecordFrameDuration(double frame, double workSeconds, int matchCount)
    {
        if (matchCount == 0) return;
        lock (this)
        {
            _frameCount++;
            _busySeconds += workSeconds;
            if (frame > 0.067) _lateFrameCount++;
        }
    }
}
