using System.Collections.Concurrent;
using System.Runtime.CompilerServices;
using System.Runtime.ExceptionServices;
using Backend;

/// <summary>
/// Several complete games in one process that play with each other, each on its own thread. Only
/// one of them runs at a time. Before each frame of the active game, all other games run one
/// frame as well, so that their clocks agree and the same steps always have the same result.
/// </summary>
public sealed class GameInstanceGroup : IDisposable
{
    private const int Timeout = 60;

    private sealed class GameInstance
    {
        /// <summary>The actions that the game's own thread still has to run.</summary>
        public readonly BlockingCollection<Action> PendingActions = [];
        public RunningGame? Run;
    }

    private readonly List<GameInstance> _games = [new()];
    private FaultyNetwork? _network;
    private int _activeGameId = 1;
    private bool _shouldStepOnlyActiveGame;

    /// <param name="first">
    /// The first game. All others use its backend and match server. It runs on the current thread.
    /// </param>
    public GameInstanceGroup(World first)
    {
        RunOtherGamesAlongside(first);
        if (Services.Current is not { HasGameWindow: false } run) return;
        var configureMatchServer = run.ConfigureMatchServer;
        run.ConfigureMatchServer = options =>
        {
            options = configureMatchServer?.Invoke(options) ?? options;
            _network?.Dispose();
            _network = new(options.Address) { LossShare = 0, DelaySeconds = 0 };
            return options with { PublicHostName = $"{_network.ListeningAddress}" };
        };
    }

    public int Count => _games.Count;

    /// <summary>
    /// The connection between all games and the match server. It has no faults until a test script sets some.
    /// </summary>
    public FaultyNetwork Network
    {
        get
        {
            RunInGame(1, EmbeddedMatchServer.Open);
            return _network
                ?? throw new InvalidDataException(
                    "This game has no match server of its own, or the server started before the script.");
        }
    }

    /// <summary>Whether no datagram gets through between the games and the match server.</summary>
    public bool IsCutOffFromMatchServer => _network is { IsHoldingDatagrams: true } or { LossShare: 1 };

    public bool IsConnectionUnstable => _network is { IsUnstable: true };

    /// <summary>
    /// Runs a function on the thread of one game. For each frame that the
    /// function runs in this game, the other games run one frame as well.
    /// </summary>
    /// <param name="game">The game's number, counted from 1.</param>
    public T In<T>(int game, Func<T> function)
    {
        if (game < 1 || game > Count)
            throw new InvalidDataException($"There is no game {game}: join opens the next one.");
        if (game == _activeGameId) return function();
        // The games share a clipboard, as if they ran on one machine.
        var (result, clipboardText) = (default(T), Clipboard.Text);
        RunInGame(game, () =>
        {
            Clipboard.Text = clipboardText;
            result = function();
            clipboardText = Clipboard.Text;
        });
        Clipboard.Text = clipboardText;
        return result!;
    }

    public void In(int game, Action action) => In(game, () =>
    {
        action();
        return true;
    });

    public void RunInAllGames(Action action)
    {
        for (var game = 1; game <= Count; game++) RunInGame(game, action);
    }

    private void RunInGame(int game, Action action)
    {
        var own = _activeGameId;
        if (game == own)
        {
            action();
            return;
        }
        var (error, isDone) = ((Exception?)null, false);
        _games[game - 1].PendingActions.Add(() =>
        {
            _activeGameId = game;
            try
            {
                action();
            }
            catch (Exception exception)
            {
                error = exception;
            }
            _activeGameId = own;
            _games[own - 1].PendingActions.Add(() => isDone = true);
        });
        // While this game waits, it runs the actions that the other game sends it, such as its next frame.
        while (!isDone) _games[own - 1].PendingActions.Take()();
        if (error != null) ExceptionDispatchInfo.Throw(error);
    }

    /// <summary>
    /// Opens the next game, with a new team in the second series, and waits until it shows the home screen.
    /// </summary>
    public void StartGameInstance()
    {
        var (options, server, matchServer, now) = In(1, PrepareAdditionalGame);
        var game = new GameInstance();
        _games.Add(game);
        new Thread(() =>
            {
                foreach (var step in game.PendingActions.GetConsumingEnumerable()) step();
            })
            { IsBackground = true, Name = $"Game {Count}" }.Start();
        // Stops the other games while the new one starts. How many frames a start takes depends on the machine, and
        // the other games would run just as many. The same script would then have a different result each time.
        _shouldStepOnlyActiveGame = true;
        try
        {
            RunInGame(Count, () => Start(game, options, server, matchServer, now));
        }
        finally
        {
            _shouldStepOnlyActiveGame = false;
        }
    }

    private (RunOptions Options, GameServer Server, MatchServer.MessageRouter Matches, DateTimeOffset Now)
        PrepareAdditionalGame()
    {
        var (run, world) = (Services.Current, World.Current);
        if (!run.HasGameWindow) EmbeddedMatchServer.Open();
        if (run.HasGameWindow || run.EmbeddedMatchServer == null || world.Options.SaveDataFolder is not { } profile)
            throw new InvalidDataException(
                "Other games can only join without --backend and without --live.");
        return (new()
        {
            Profile = Path.Combine(profile, $"game-{Count + 1}"),
            FirstInstanceProfileFolder = profile,
            RandomSeed = world.Options.Seed + Count,
            Language = $"{Localisation.currentLanguage}",
            Width = world.Width,
            Height = world.Height,
        }, FaultyBackend.Server, run.EmbeddedMatchServer.MessageRouter, run.Clock.GetUtcNow());
    }

    private void Start(GameInstance game, RunOptions options, GameServer server, MatchServer.MessageRouter matchServer,
        DateTimeOffset now)
    {
        var run = game.Run = new(options);
        SharedServers.Current.CareerServer = server;
        SharedServers.Current.MatchServerHub = matchServer;
        Services.Current.Clock.Hold(now);
        var stopwatch = System.Diagnostics.Stopwatch.StartNew();
        while (!run.RunUntil(nameof(UIScreenType.HomeScreen)))
            if (stopwatch.Elapsed.TotalSeconds > Timeout)
                throw new InvalidDataException($"The new game is stuck on {UIManager.instance.currentScreenName}.");
        FrameDrivenClock.Start();
        RunOtherGamesAlongside(run.World);
    }

    private void RunOtherGamesAlongside(World world)
    {
        var pace = world.FrameLengthAdjuster;
        world.FrameLengthAdjuster = seconds =>
        {
            StepOtherGames(seconds);
            return pace?.Invoke(seconds) ?? seconds;
        };
    }

    private void StepOtherGames(float seconds)
    {
        if (_shouldStepOnlyActiveGame) return;
        _shouldStepOnlyActiveGame = true;
        try
        {
            _network?.Step(seconds);
            var activeGameNumber = _activeGameId;
            for (var game = 1; game <= Count; game++)
                if (game != activeGameNumber)
                    RunInGame(game, () => World.Current.RunFrame(seconds));
        }
        finally
        {
            _shouldStepOnlyActiveGame = false;
        }
    }

    public void Dispose()
    {
        for (; Count > 1; _games.RemoveAt(Count - 1))
        {
            RunInGame(Count, () => _games[^1].Run?.Dispose());
            _games[^1].PendingActions.CompleteAdding();
        }
        _network?.Dispose();
        _network = null;
    }
}

/// <summary>The servers that a game uses although another game or a test in the same process owns them.</summary>
public sealed class SharedServers
{
    private static readonly ConditionalWeakTable<Services, SharedServers> ServersByGame = [];

    /// <summary>The servers that the current thread's game uses.</summary>
    public static SharedServers Current => ServersByGame.GetOrCreateValue(Services.Current);

    /// <summary>
    /// The backend that stores this game's career. In a <see cref="GameInstanceGroup"/>, the first game's backend
    /// stores the careers of all games. Null if this game has its own backend, as the first game does.
    /// </summary>
    public GameServer? CareerServer { get; set; }

    /// <summary>
    /// The match server of the first game in a <see cref="GameInstanceGroup"/>; null in the first game itself.
    /// </summary>
    public MatchServer.MessageRouter? MatchServerHub { get; set; }
}
