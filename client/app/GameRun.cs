using System.Diagnostics.CodeAnalysis;
using Backend;
using Career;

/// <summary>The command-line options of the game.</summary>
public sealed record RunOptions
{
    public int Width { get; init; } = 1280;
    public int Height { get; init; } = 720;
    public string? Language { get; init; }
    public int? Seed { get; init; }

    /// <summary>Folder for settings and career; null for the player's usual one.</summary>
    public string? Profile { get; init; }

    /// <summary>How far the game's clock runs ahead of the machine's.</summary>
    public TimeSpan ClockAhead { get; init; }

    /// <summary>Folder with configuration that is newer than the game: see <see cref="BackendOptions.PublishedFolder"/>.</summary>
    public string? Published { get; init; }

    /// <summary>Address of a backend that several games share; null for the game's own.</summary>
    public string? Backend { get; init; }

    /// <summary>Connects the game to a service that runs in the same process; null if there is none.</summary>
    public Func<IGameBackend>? Connect { get; init; }

    /// <summary>Profile of another game on this machine, whose backend this one uses; null for none.</summary>
    public string? PeerProfile { get; init; }

    /// <summary>Whether a new team has already completed the tutorial and the first series.</summary>
    public bool IsSeasoned { get; init; }

    /// <summary>Whether a new career begins with the tutorial; otherwise its team already exists.</summary>
    public bool FirstSteps { get; init; }

    /// <summary>Whether the game runs in a window, in real time. Otherwise time passes with the frames.</summary>
    public bool HasWindow { get; init; }

    /// <summary>The profile of a second game on this machine.</summary>
    public static string SecondProfile => $"{UsualProfile}-second";

    public static string UsualProfile => Path.Combine(
        Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.DoNotVerify), "undercut");

    /// <summary>Whether the player has a career on this machine.</summary>
    public static bool HasCareer => Directory.Exists(CareerIn(UsualProfile));

    public static string CareerIn(string profile) => Path.Combine(profile, "career");
}

/// <summary>The whole game, normally with its own backend in the same process. It needs no window.</summary>
public sealed class GameRun : IDisposable
{
    private readonly RunOptions _options;
    private IGameBackend _backend;

    /// <summary>
    /// A lock that keeps a second game from opening the same profile. Null with the game's
    /// own backend, which locks the career itself; a shared service would accept both games.
    /// </summary>
    private FileStream? _lock;

    /// <exception cref="StorageException">The profile is in use or can't be written; the message is for the player.</exception>
    public GameRun(RunOptions options)
    {
        _options = options;
        Start(options);
    }

    /// <summary>Closes the game and starts it again, with its clock at the same time as before.</summary>
    public void StartAgain()
    {
        var (now, pace) = (Services.Current.Clock.UtcNow, World.Pace);
        World.Quit();
        // Let the game send its waiting requests first.
        World.RunUntil(() => World.ClosingWork.TrueForAll(ended => ended()), 60);
        Dispose();
        Start(_options with { ClockAhead = now - new GameClock().UtcNow });
        World.Pace = pace;
    }

    [MemberNotNull(nameof(World), nameof(_backend))]
    private void Start(RunOptions options)
    {
        var profile = options.Profile ?? RunOptions.UsualProfile;
        MakeFolder(profile);
        if (options is not { Backend: null, PeerProfile: null }) _lock = SqliteStorage.TakeLock(profile);
        var clock = new GameClock();
        if (options.ClockAhead != default) clock.Move(options.ClockAhead);
        World = new World(new WorldOptions
        {
            Width = options.Width, Height = options.Height, DataFolder = profile, ContentFolder = ContentFolder.Root,
            Seed = options.Seed ?? Environment.TickCount,
        });
        CrashReport.Note("Build", VersionUtility.GetFullVersion());
        CrashReport.Note("System", TallyhornDefaults.OsVersion);
        Services.Current = new Services(clock, options.Seed)
        {
            HasWindow = options.HasWindow, IsSeasoned = options.IsSeasoned || options.PeerProfile != null, StartsWithFirstSteps = options.FirstSteps,
        };
        if (options.HasWindow) ReportTheEnd(World, Services.Current);
        Localisation.Start();
        if (options.Language is { } language) Localisation.SetCurrentLanguage(Enum.Parse<DeviceLanguage>(language, true), true);
        Services.Current.Backend = _backend = options switch
        {
            { Connect: { } connect } => connect(),
            { PeerProfile: { } neighbour } => new PeerBackend(neighbour, !options.HasWindow),
            { Backend: { } address } => new HttpBackend(address, !options.HasWindow),
            _ => new EmbeddedBackend(new BackendOptions(RunOptions.CareerIn(profile))
            {
                Clock = clock, ClientVersion = VersionUtility.GetFullVersion(), Seed = (ulong?)options.Seed, Log = text => Debug.LogWarning(text),
                PublishedFolder = options.Published,
            }),
        };

        if (_backend is not EmbeddedBackend) Services.Current.SignIn = new RecoveryKeySignIn();

        UIManager.Create();
        LiveGame.Connect();
        Services.Current.Narrative = new LiveNarrative();
        var app = new Node("App");
        app.Add<MultiplayerManager>();
        app.Add<MemoryManager>();
        app.Add<App>();
        app.Add<DeeplinkListener>();
        if (_backend is PeerBackend waiting) UIManager.instance.Run(waiting.Explain());
        if (_backend is EmbeddedBackend { Server.Notice: { } notice }) UIManager.instance.Run(Tell(() => StorageMessages.Of(notice)));
    }

    /// <summary>Writes a report after an unhandled exception, and tells the player where it is. Otherwise the window would just disappear.</summary>
    private static void ReportTheEnd(World world, Services services) => AppDomain.CurrentDomain.UnhandledException += (_, fault) =>
    {
        // Set the current world and services, which are stored per thread, because the exception may come from any thread.
        (World.Current, Services.Current) = (world, services);
        CrashReport.Write(new(LogLevel.Exception, "The game ended.", $"{fault.ExceptionObject}"));
        Platform.Tell(Localisation.Format(Texts.SupportPage, CrashReport.File ?? CrashReport.FileName));
    };

    private static void MakeFolder(string profile)
    {
        if (OperatingSystem.IsWindows() || Directory.Exists(profile)) return;
        try
        {
            Directory.CreateDirectory(profile, UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute);
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            throw new StorageException($"Can't create the folder {profile}.", BackendErrorCode.StorageFull, error);
        }
    }

    /// <summary>Tells the player what happened to the storage, as soon as the home screen is open.</summary>
    public static IEnumerator<Wait> Tell(Func<string> notice)
    {
        yield return Wait.Until(() => Stands(nameof(UIScreenType.HomeScreen)) && !UIManager.instance.dialogBoxManager.IsDialogOpen());
        GenericConfirmationDialogBox.ShowMessage(Texts.StorageNoticeTitle, notice(), Texts.Ok);
    }

    public World World { get; private set; }

    /// <summary>Runs frames until a screen is open. Returns false if that takes too long.</summary>
    /// <param name="timeout">In seconds of game time.</param>
    public bool RunUntil(string screen, float timeout = 120) => World.RunUntil(() => Stands(screen), (int)(timeout * 30));

    /// <summary>Takes the player from the home screen straight to the grid, on the recommended tyres.</summary>
    /// <param name="alone">Whether to continue through the pages before the race, too. Otherwise that is left to the player.</param>
    public void RaceAtOnce(QuickRace race, bool alone = true)
    {
        UIManager.instance.Run(Steps());
        IEnumerator<Wait> Steps()
        {
            yield return Wait.Until(() => Stands(nameof(UIScreenType.HomeScreen)));
            race.Start();
            if (!alone) yield break;
            yield return Wait.Until(() => Stands(nameof(UIScreenType.CircuitOverviewScreen)));
            Game.instance.stateManager.OnContinueButton();
            yield return Wait.Until(() => Stands(nameof(UIScreenType.TyreSelectScreen)));
            Game.instance.stateManager.OnContinueButton();
        }
    }

    private static bool Stands(string screen) => UIManager.instance is { isChangingScreen: false, isScreenFadeActive: false } ui && ui.currentScreenName == screen;

    public void Dispose()
    {
        World.Dispose();
        // The match server finishes its races, so it has to stop while the backend can still store their results.
        Services.Current.EmbeddedMatchServer?.Dispose();
        _backend.Dispose();
        _lock?.Dispose();
    }
}
