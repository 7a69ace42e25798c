using System.Diagnostics.CodeAnalysis;
using Backend;
using Career;

/// <summary>What a run of the game can be told from outside.</summary>
public sealed record RunOptions
{
    public int Width { get; init; } = 1280;
    public int Height { get; init; } = 720;
    public string? Language { get; init; }
    public int? Seed { get; init; }

    /// <summary>Where settings and career are kept; none is the player's own place.</summary>
    public string? Profile { get; init; }

    /// <summary>How far the game's clock runs ahead of the machine's.</summary>
    public TimeSpan ClockAhead { get; init; }

    /// <summary>What came out after the game: see <see cref="BackendOptions.PublishedFolder"/>.</summary>
    public string? Published { get; init; }

    /// <summary>Address of a backend that several games share; none is the game's own.</summary>
    public string? Backend { get; init; }

    /// <summary>Makes the way to a service that runs in this process.</summary>
    public Func<IGameBackend>? Connect { get; init; }

    /// <summary>Profile of another game on this machine that keeps this one's team.</summary>
    public string? Neighbour { get; init; }

    /// <summary>A new team has the first steps and the first series behind it.</summary>
    public bool IsSeasoned { get; init; }

    /// <summary>A new career begins with the first steps; otherwise its team is founded already.</summary>
    public bool FirstSteps { get; init; }

    /// <summary>Somebody watches, so time passes by itself and not with the frames.</summary>
    public bool HasWindow { get; init; }

    /// <summary>Of a second game on this machine.</summary>
    public static string SecondProfile => $"{UsualProfile}-second";

    public static string UsualProfile => Path.Combine(
        Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.DoNotVerify), "undercut");

    /// <summary>Somebody has played here before.</summary>
    public static bool HasCareer => Directory.Exists(CareerIn(UsualProfile));

    public static string CareerIn(string profile) => Path.Combine(profile, "career");
}

/// <summary>The whole game, with its own backend in the same process. It needs no window.</summary>
public sealed class GameRun : IDisposable
{
    private readonly RunOptions _options;
    private IGameBackend _backend;

    /// <summary>Keeps a second window off the career. The game's own backend does so itself; a service would let both in.</summary>
    private FileStream? _lock;

    /// <exception cref="StorageException">The profile is in use or can't be written; the message is for the player.</exception>
    public GameRun(RunOptions options)
    {
        _options = options;
        Start(options);
    }

    /// <summary>The player closes the game and opens it once more, at the same moment by its clock.</summary>
    public void StartAgain()
    {
        var (now, pace) = (Services.Current.Clock.UtcNow, World.Pace);
        World.Quit();
        // What it has to send still leaves.
        World.Until(() => World.ClosingWork.TrueForAll(ended => ended()), 60);
        Dispose();
        Start(_options with { ClockAhead = now - new GameClock().UtcNow });
        World.Pace = pace;
    }

    [MemberNotNull(nameof(World), nameof(_backend))]
    private void Start(RunOptions options)
    {
        var profile = options.Profile ?? RunOptions.UsualProfile;
        MakeFolder(profile);
        if (options is not { Backend: null, Neighbour: null }) _lock = SqliteStorage.TakeLock(profile);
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
            HasWindow = options.HasWindow, IsSeasoned = options.IsSeasoned || options.Neighbour != null, StartsWithFirstSteps = options.FirstSteps,
        };
        if (options.HasWindow) ReportTheEnd(World, Services.Current);
        Localisation.Start();
        if (options.Language is { } language) Localisation.SetCurrentLanguage(Enum.Parse<DeviceLanguage>(language, true), true);
        Services.Current.Backend = _backend = options switch
        {
            { Connect: { } connect } => connect(),
            { Neighbour: { } neighbour } => new NeighbourBackend(neighbour, !options.HasWindow),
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
        if (_backend is NeighbourBackend waiting) UIManager.instance.Run(waiting.Explain());
        if (_backend is EmbeddedBackend { Server.Notice: { } notice }) UIManager.instance.Run(Tell(() => StorageWords.Of(notice)));
    }

    /// <summary>Where nobody catches a fault the window just goes. Its player has something to send all the same.</summary>
    private static void ReportTheEnd(World world, Services services) => AppDomain.CurrentDomain.UnhandledException += (_, fault) =>
    {
        // It may have come on any thread.
        (World.Current, Services.Current) = (world, services);
        CrashReport.Write(new(LogLevel.Exception, "The game ended.", $"{fault.ExceptionObject}"));
        Platform.Tell(Localisation.With(Texts.SupportPage, CrashReport.File ?? CrashReport.FileName));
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

    /// <summary>What happened to the storage is told once, when the player has arrived.</summary>
    public static IEnumerator<Wait> Tell(Func<string> notice)
    {
        yield return Wait.Until(() => Stands(nameof(UIScreenType.HomeScreen)) && !UIManager.instance.dialogBoxManager.IsDialogOpen());
        GenericConfirmationDialogBox.Tell(Texts.StorageNoticeTitle, notice(), Texts.Ok);
    }

    public World World { get; private set; }

    /// <summary>Lets frames pass until a screen stands.</summary>
    /// <param name="patience">In seconds of game time.</param>
    public bool Until(string screen, float patience = 120) => World.Until(() => Stands(screen), (int)(patience * 30));

    /// <summary>From the home screen straight to the grid, on the tyres that the crew recommends.</summary>
    /// <param name="alone">Presses through the pages before the race too.</param>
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
        // Its races are driven to their end, and the backend takes their results.
        Services.Current.OwnMatchServer?.Dispose();
        _backend.Dispose();
        _lock?.Dispose();
    }
}
