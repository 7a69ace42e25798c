using Engine;

namespace Tests;

/// <summary>
/// Runs two complete games in one process that race against each other, each on a
/// separate thread. Both run the same number of frames, so that neither clock gets ahead.
/// </summary>
/// <param name="startDelay">How long after <see cref="RaceTestFixture.StartTime"/> both games begin.</param>
public sealed class TwoGameInstances(TimeSpan startDelay = default) : IDisposable
{
    private const int MaxFramesPerWait = 40_000;

    private readonly string _profilesFolder = Directory.CreateTempSubdirectory("undercut-two-").FullName;
    private readonly Barrier _frameBarrier = new(2);
    private volatile int _runningGameCount = 2;
    private int _readyGameCount;
    private readonly DateTimeOffset _startTime = RaceTestFixture.StartTime + startDelay;

    /// <summary>
    /// One of the two games, as the test's script sees it. The script runs twice at the same time, once for each game.
    /// </summary>
    public sealed class Player(TwoGameInstances games, RunningGame run)
    {
        public List<string> LoggedWarnings { get; } = [];
        public World World => run.World;

        /// <summary>Called after each frame of this game.</summary>
        public Action? OnFrame { get; set; }

        public void RunUntil(Func<bool> condition)
        {
            for (var frame = 0; !condition(); frame++)
            {
                Assert.True(frame < MaxFramesPerWait,
                    $"{UIManager.instance.currentScreenName}, {(global::Game.IsActive() ? global::Game.instance.stateManager.currentState?.type : null)}\n{string.Join('\n', LoggedWarnings)}");
                RunFrame();
            }
        }

        public void RunFrame()
        {
            games._frameBarrier.SignalAndWait();
            run.World.RunFrames(1);
            OnFrame?.Invoke();
        }

        public void WaitForScreen(string name) => RunUntil(() =>
            UIManager.instance is { isChangingScreen: false, isScreenFadeActive: false } ui
            && ui.currentScreenName == name);
    }

    /// <summary>
    /// Runs the script in both games. The first game has the backend and the match server; the second connects to it.
    /// </summary>
    /// <param name="prepareFirstGame">Runs in the first game, before the script begins.</param>
    public void Play(Action prepareFirstGame, Action<Player> script)
    {
        var failures = new List<Exception>();
        Thread[] threads = [Start("first", null), Start("second", Path.Combine(_profilesFolder, "first"))];
        foreach (var thread in threads) thread.Join();
        if (failures.Count > 0) throw new AggregateException(failures);

        Thread Start(string name, string? hostProfileFolder)
        {
            var thread = new Thread(() =>
                {
                    try
                    {
                        using var run = new RunningGame(new()
                        {
                            Profile = Path.Combine(_profilesFolder, name),
                            RandomSeed = 5,
                            Language = "English",
                            ShouldNewTeamSkipFirstSeries = true,
                            FirstInstanceProfileFolder = hostProfileFolder,
                            OffsetFromSystemClock = _startTime - new VLTShared.GameClock().GetUtcNow()
                        });
                        // The clock advances with the frames. If it ran by itself, a slow machine
                        // would run too few frames per second. The match server would then report
                        // to the backend too rarely, and the backend would treat it as failed.
                        Services.Current.Clock.Hold(_startTime);
                        var player = new Player(this, run);
                        Log.Received += line =>
                        {
                            if (line.Level >= LogLevel.Warning) player.LoggedWarnings.Add(line.Text);
                        };
                        if (hostProfileFolder == null)
                        {
                            prepareFirstGame();
                            EmbeddedMatchServer.Open();
                        }
                        player.WaitForScreen("HomeScreen");
                        Interlocked.Increment(ref _readyGameCount);
                        player.RunUntil(() => Volatile.Read(ref _readyGameCount) == 2);
                        FrameDrivenClock.Start();
                        script(player);
                        Interlocked.Decrement(ref _runningGameCount);
                        // Keeps running frames until the other game has finished, because that game may need this one.
                        while (_runningGameCount > 0) player.RunFrame();
                    }
                    catch (Exception error)
                    {
                        lock (failures) failures.Add(error);
                        _runningGameCount = 0;
                    }
                    finally
                    {
                        _frameBarrier.RemoveParticipant();
                    }
                })
                { Name = name };
            thread.Start();
            return thread;
        }
    }

    public void Dispose()
    {
        _frameBarrier.Dispose();
        Directory.Delete(_profilesFolder, recursive: true);
    }
}
