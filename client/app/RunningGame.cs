using System.Diagnostics.CodeAnalysis;
using Backend;
using Career;

/// <summary>The command-line options of the game.</summary>
public sealed record RunOptions
{
    public int Width { get; init; } = 1280;
    public int Height { get; init; } = 720;
    public string? Language { get; init; }
    public int? RandomSeed { get; init; }

    /// <summary>Folder for settings and career; null for the player's usual one.</summary>
    public string? Profile { get; init; }

    /// <summary>How far the game's clock runs ahead of the machine's.</summary>
    public TimeSpan OffsetFromSystemClock { get; init; }

    /// <summary>
    /// Folder with configuration that is newer than the game: see <see cref="BackendOptions.ConfigOverridesFolder"/>.
    /// </summary>
    public string? ConfigOverridesFolder { get; init; }

    /// <summary>Address of a backend that several games share; null to use the game's own backend.</summary>
    public string? BackendAddress { get; init; }

    /// <summary>
    /// Whether the game plays on the server on which the player has played last. A friend's link
    /// needs this: it names a room, which no other server has, but not the server.
    /// </summary>
    public bool StartsOnLastServer { get; init; }

    /// <summary>Connects the game to a service that runs in the same process; null if there is none.</summary>
    public Func<IGameBackend>? CreateBackend { get; init; }

    /// <summary>
    /// The profile folder of another game on this machine, if this game uses its backend; otherwise null.
    /// </summary>
    public string? FirstInstanceProfileFolder { get; init; }

    /// <summary>Whether a new team has already completed the tutorial and the first series.</summary>
    public bool ShouldNewTeamSkipFirstSeries { get; init; }

    /// <summary>Whether a new career begins with the tutorial; otherwise its team already exists.</summary>
    public bool StartsWithTutorial { get; init; }

    /// <summary>
    /// Whether the game has a window and runs in real time. Without a window,
    /// its clock only advances when a frame is calculated.
    /// </summary>
    public bool HasWindow { get; init; }

    /// <summary>The folder for the settings and career of a second game on this machine.</summary>
    public static string SecondInstanceProfileFolder => $"{DefaultProfileFolder}-second";

    public static string DefaultProfileFolder => Path.Combine(
        Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData,
            Environment.SpecialFolderOption.DoNotVerify), "undercut");

    /// <summary>Whether the player has a career on this machine.</summary>
    public static bool HasCareer => Directory.Exists(GetCareerFolder(DefaultProfileFolder));

    public static string GetCareerFolder(string profile) => Path.Combine(profile, "career");
}

/// <summary>The whole game, normally with its own backend in the same process. It needs no window.</summary>
public sealed class RunningGame : IDisposable
{
    private readonly RunOptions _options;
    private IGameBackend _backend;

    /// <summary>
    /// A lock that keeps a second game from opening the same profile. Null if this game
    /// runs its own backend, because that already locks the career in the profile.
    /// </summary>
    private FileStream? _profileLock;

    /// <exception cref="StorageException">
    /// The profile is in use or can't be written; the message is for the player.
    /// </exception>
    public RunningGame(RunOptions options)
    {
        _options = options;
        if (options.StartsOnLastServer) CheckThatCareerIsNotOpen(options.Profile ?? RunOptions.DefaultProfileFolder);
        Start(options);
    }

    /// <summary>Closes the game and starts it again, with its clock at the same time as before.</summary>
    public void Restart()
    {
        var now = Services.Current.Clock.UtcNow;
        var pace = World.FrameLengthAdjuster;
        World.Quit();
        // Before closing the game, run it until it has sent all waiting requests.
        World.RunUntil(() => World.ReadyToQuitChecks.TrueForAll(isDone => isDone()), 60);
        Dispose();
        Start(_options with { OffsetFromSystemClock = now - new GameClock().UtcNow });
        World.FrameLengthAdjuster = pace;
    }

    [MemberNotNull(nameof(World), nameof(_backend))]
    private void Start(RunOptions options)
    {
        if (options.FirstInstanceProfileFolder is { } firstProfile) CheckThatGamePlaysOnNoServer(firstProfile);
        var profile = options.Profile ?? RunOptions.DefaultProfileFolder;
        CreateProfileFolder(profile);
        if (options is not { BackendAddress: null, FirstInstanceProfileFolder: null, StartsOnLastServer: false })
            _profileLock = SqliteStorage.TakeLock(profile);
        var clock = new GameClock();
        if (options.OffsetFromSystemClock != default) clock.ShiftTime(options.OffsetFromSystemClock);
        World = new World(new WorldOptions
        {
            Width = options.Width,
            Height = options.Height,
            SaveDataFolder = profile,
            ContentFolder = ContentFolder.Root,
            Seed = options.RandomSeed ?? Environment.TickCount,
        });
        if (options.StartsOnLastServer) options = options with { BackendAddress = ReadLastServer() };
        CrashReport.AddNote("Build", VersionUtility.GetFullVersion());
        CrashReport.AddNote("System", TallyhornDefaults.OsVersion);
        Services.Current = new Services(clock, options.RandomSeed)
        {
            HasGameWindow = options.HasWindow,
            ShouldNewTeamStartInSecondTier =
                options.ShouldNewTeamSkipFirstSeries || options.FirstInstanceProfileFolder != null,
            NewCareersStartWithTutorial = options.StartsWithTutorial,
        };
        if (options.HasWindow) ReportCrashes(World, Services.Current);
        Localisation.Start();
        if (options.Language is { } language)
            Localisation.SetCurrentLanguage(Enum.Parse<DeviceLanguage>(language, true), true);
        Services.Current.Backend = _backend = options switch
        {
            { CreateBackend: { } createBackend } => createBackend(),
            { FirstInstanceProfileFolder: { } hostProfileFolder } => new BackendInOtherProcess(hostProfileFolder,
                !options.HasWindow),
            { BackendAddress: { } address } => new RemoteBackend(address, !options.HasWindow),
            _ => new EmbeddedBackend(new BackendOptions(RunOptions.GetCareerFolder(profile))
            {
                Clock = clock,
                RequiredClientVersion = VersionUtility.GetFullVersion(),
                Seed = (ulong?)options.RandomSeed,
                Log = text => Debug.LogWarning(text),
                ConfigOverridesFolder = options.ConfigOverridesFolder,
            }),
        };

        if (_backend is not EmbeddedBackend) Services.Current.SignIn = new RecoveryKeySignIn();

        UIManager.Create();
        Services.Current.GameValuesForTexts = new LiveGameValuesForTexts();
        var app = new Node("App");
        app.Add<MultiplayerManager>();
        app.Add<MemoryManager>();
        app.Add<App>();
        app.Add<DeeplinkListener>();
        if (_backend is BackendInOtherProcess sharedBackend) UIManager.instance.Run(sharedBackend.ShowWaitingDialog());
        if (_backend is EmbeddedBackend { Server.StorageProblemNotice: { } notice })
            UIManager.instance.Run(ShowStorageNotice(() => StorageProblemTexts.GetProblemText(notice),
                isCareerLost: notice.BackupAgeHours == null));
    }

    /// <summary>
    /// Writes a report after an unhandled exception, and tells the
    /// player where it is. Otherwise the window would just disappear.
    /// </summary>
    private static void ReportCrashes(World world, Services services) => AppDomain.CurrentDomain.UnhandledException +=
        (_, error) =>
        {
            // Set the current world and services, which are stored per
            // thread, because the exception may come from any thread.
            World.Current = world;
            Services.Current = services;
            CrashReport.WriteReport(new(LogLevel.Exception, "The game ended.", $"{error.ExceptionObject}"));
            Platform.ShowError(Localisation.Format(Texts.SupportPage, CrashReport.FilePath ?? CrashReport.FileName));
        };

    /// <summary>
    /// Call before joining another game on this machine. If that game plays on a server, it never opens
    /// to others, and this one would wait in vain. Only such a game locks its profile folder.
    /// </summary>
    /// <exception cref="InvalidDataException">The other game plays on a server.</exception>
    private static void CheckThatGamePlaysOnNoServer(string profile)
    {
        if (!Directory.Exists(profile)) return;
        try
        {
            SqliteStorage.TakeLock(profile).Dispose();
        }
        catch (StorageException error) when (error.Code == BackendErrorCode.ServiceUnavailable)
        {
            throw new InvalidDataException(
                $"The other game plays on a server. Start this one there, too, with a career of its own: {GameLauncher.GameCommand} --backend ADDRESS --profile DIR");
        }
    }

    /// <summary>
    /// Call before following a friend's link to the last server. If
    /// the player's own career is open, that game gets the link instead.
    /// </summary>
    /// <exception cref="StorageException">A game has the career open.</exception>
    private static void CheckThatCareerIsNotOpen(string profile)
    {
        var careerFolder = RunOptions.GetCareerFolder(profile);
        if (Directory.Exists(careerFolder)) SqliteStorage.TakeLock(careerFolder).Dispose();
    }

    private static string ReadLastServer() => Preferences.GetText(PreferenceKeys.LastServer) is { Length: > 0 } address
        ? address
        : throw new InvalidDataException(
            $"This link leads to a room on a server. Start the game with this server's address, too: {GameLauncher.GameCommand} --backend ADDRESS \"LINK\"");

    private static void CreateProfileFolder(string profile)
    {
        if (OperatingSystem.IsWindows() || Directory.Exists(profile)) return;
        try
        {
            Directory.CreateDirectory(profile,
                UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute);
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            throw new StorageException($"Can't create the folder {profile}.", BackendErrorCode.StorageFull, error);
        }
    }

    /// <summary>
    /// Tells the player that stored data was lost or restored. Waits until the home screen
    /// or, if a new career begins, the first page of the introduction is open.
    /// </summary>
    public static IEnumerator<Wait> ShowStorageNotice(Func<string> getText, bool isCareerLost)
    {
        yield return Wait.Until(() =>
            (IsOnScreen(nameof(UIScreenType.HomeScreen)) || IsOnScreen(nameof(UIScreenType.TutorialChooseCarScreen)))
            && !UIManager.instance.dialogBoxManager.IsDialogOpen());
        GenericConfirmationDialogBox.ShowMessage(isCareerLost ? Texts.ErrorTitle : Texts.StorageNoticeTitle, getText(),
            Texts.Ok);
    }

    public World World { get; private set; }

    /// <summary>Runs frames until a screen is open. Returns false if that takes too long.</summary>
    /// <param name="timeoutSeconds">In seconds of game time.</param>
    public bool RunUntil(string screen, float timeoutSeconds = 120) =>
        World.RunUntil(() => IsOnScreen(screen), (int)(timeoutSeconds * 30));

    /// <summary>Starts a quick race as soon as the home screen is open.</summary>
    /// <param name="shouldSkipPages">
    /// Whether to skip the pages about the circuit and the tyres.
    /// The player's cars then start on the recommended tyres.
    /// </param>
    public void StartRaceAtOnce(QuickRace race, bool shouldSkipPages = true)
    {
        UIManager.instance.Run(RunSteps());

        IEnumerator<Wait> RunSteps()
        {
            yield return Wait.Until(() => IsOnScreen(nameof(UIScreenType.HomeScreen)));
            race.Start();
            if (!shouldSkipPages) yield break;
            yield return Wait.Until(() => IsOnScreen(nameof(UIScreenType.CircuitOverviewScreen)));
            Game.instance.stateManager.OnContinueButton();
            yield return Wait.Until(() => IsOnScreen(nameof(UIScreenType.TyreSelectScreen)));
            Game.instance.stateManager.OnContinueButton();
        }
    }

    private static bool IsOnScreen(string screen) =>
        UIManager.instance is { isChangingScreen: false, isScreenFadeActive: false } ui
        && ui.currentScreenName == screen;

    public void Dispose()
    {
        World.Dispose();
        // Close the match server before the backend. The match server finishes its races
        // first, and the backend has to store their results.
        Services.Current.EmbeddedMatchServer?.Dispose();
        _backend.Dispose();
        _profileLock?.Dispose();
    }
}
