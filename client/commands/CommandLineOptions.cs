/// <summary>
/// The command line, split into options such as <c>--seed 1</c> and the other arguments, which choose the command.
/// </summary>
public sealed class CommandLineOptions
{
    public const string Help = """
        --founded                  starts a new career without the introduction (the default without a window)
        --newcomer                 starts a new career with the introduction (the default in a window)

        --size 1280x720   --language German   --seed 1   --profile DIR   --clock +1d
        --backend ADDRESS          plays on a server; ./serve prints its address
        --serve                    runs a server instead of the game; see --serve --help
        --join=DIR                 joins the game that uses this profile
        --seasoned                 starts a new team in the second tier (not with --backend)
        --published DIR            reads news, events and other configuration from this folder
        --listen FILE.wav          records the sound, and prints commentary and radio messages (with --until or --film-game)
        --live                     runs --film-game in real time, for races against other games
        --trace-boot               prints what each part of the startup waits for
        --trace-match              prints the network traffic of a race when it is over
        --trace-events             prints the usage events that the game sends, if the player agreed
        --watch-pause              reports everything that changes in the career while the game is minimised
        """;

    private const string JoinOption = "--join=";

    /// <summary>Options that only have an effect together with one of the arguments beside them.</summary>
    private static readonly (string[] Options, string[] NeededArguments)[] DependentOptions =
    [
        (["--laps", "--weather"], ["--race"]),
        (["--live"], ["--film-game"]),
        (["--listen"], ["--until", "--film-game"]),
        (["--port", "--public", "--certificate", "--backup", "--restore", "--database"], ["--serve"]),
    ];

    private readonly string[] _args;
    private int _argumentIndex;
    private RunOptions _gameOptions = new();
    private DedicatedServerOptions _dedicatedServerOptions = new();
    private bool? _shouldPlayIntroduction;
    private string? _raceCircuit;
    private int _lapCount = 5;
    private QuickRaceWeather _weather = QuickRaceWeather.Any;

    /// <exception cref="InvalidDataException">An option has no value, or an invalid one.</exception>
    public CommandLineOptions(string[] args)
    {
        _args = args;
        if (args.Contains(JoinOption)) throw new InvalidDataException($"{JoinOption} needs a folder.");
        if (args is ["", ..]) throw new InvalidDataException("The first argument is empty.");
        if (Array.IndexOf(args, "") is > 0 and var emptyIndex)
            throw new InvalidDataException($"The argument after {args[emptyIndex - 1]} is empty.");
        try
        {
            for (; _argumentIndex < args.Length; _argumentIndex++) Read(args[_argumentIndex]);
        }
        catch (Exception error) when (error is FormatException or OverflowException or ArgumentException
            or IndexOutOfRangeException)
        {
            throw new InvalidDataException(_argumentIndex < args.Length
                ? $"{args[_argumentIndex]} isn't a valid value for {args[_argumentIndex - 1]}."
                : $"{args[^1]} needs a value.");
        }
    }

    /// <summary>The arguments that belong to no option.</summary>
    public List<string> Arguments { get; } = [];

    public int Width => _gameOptions.Width;
    public int Height => _gameOptions.Height;
    public int Seed => GetSeedOrDefault(Environment.TickCount);
    public int GetSeedOrDefault(int fallback) => _gameOptions.RandomSeed ?? fallback;
    public TimeSpan OffsetFromSystemClock => _gameOptions.OffsetFromSystemClock;

    /// <summary>Whether the command line sets the size of the window.</summary>
    public bool HasWindowSize { get; private set; }

    /// <summary>Whether a test script runs in real time instead of as fast as possible.</summary>
    public bool IsLive { get; private set; }

    /// <summary>The WAV file in which to record the sound; null for no recording.</summary>
    public string? SoundOutputFile { get; private set; }

    /// <summary>The race to start with; null to start with the career.</summary>
    public QuickRace? Race => _raceCircuit == null ? null : QuickRace.At(_raceCircuit, _lapCount, _weather);

    /// <summary>The folder for the game's settings and career.</summary>
    public string ProfileFolder => _gameOptions.Profile ?? (_gameOptions.FirstInstanceProfileFolder == null
        ? RunOptions.DefaultProfileFolder
        : RunOptions.SecondInstanceProfileFolder);

    public DedicatedServerOptions DedicatedServerOptions => _dedicatedServerOptions with
    {
        Profile = _gameOptions.Profile ?? DedicatedServer.DefaultProfileFolder,
        OffsetFromSystemClock = _gameOptions.OffsetFromSystemClock,
        ConfigOverridesFolder = _gameOptions.ConfigOverridesFolder,
    };

    /// <summary>
    /// Describes the first option that would have no effect, such as <c>--backup</c> without <c>--serve</c>,
    /// which would start the game instead of making a backup. Null if there is none.
    /// </summary>
    public string? FindOptionWithoutEffect()
    {
        foreach (var (options, neededArguments) in DependentOptions)
            if (Array.Find(options, _args.Contains) is { } option && !neededArguments.Any(_args.Contains))
                return $"{option} only works with {string.Join(" or ", neededArguments)}.";
        if (_gameOptions.BackendAddress == null) return null;
        if (Array.Find(["--seasoned", "--published"], _args.Contains) is { } ownBackendOption)
            return $"{ownBackendOption} doesn't work with --backend.";
        return _gameOptions.FirstInstanceProfileFolder != null ? "Use either --join or --backend." : null;
    }

    private string Next() => _args[++_argumentIndex];

    private void Read(string argument)
    {
        switch (argument)
        {
            case "--size":
                var size = Next().Split('x');
                if (size.Length != 2) throw new FormatException();
                _gameOptions = _gameOptions with
                {
                    Width = ReadPixelLength(size[0]), Height = ReadPixelLength(size[1])
                };
                HasWindowSize = true;
                break;
            case "--language":
                _gameOptions = _gameOptions with { Language = ReadLanguage(Next()) };
                break;
            case "--seed":
                _gameOptions = _gameOptions with { RandomSeed = int.Parse(Next()) };
                break;
            case "--profile":
                _gameOptions = _gameOptions with { Profile = Path.GetFullPath(Next()) };
                break;
            case "--clock":
                _gameOptions = _gameOptions with { OffsetFromSystemClock = ReadClockOffset(Next()) };
                break;
            case "--backend":
                _gameOptions = _gameOptions with { BackendAddress = ReadServerAddress(Next()) };
                break;
            case "--join":
                _gameOptions = _gameOptions with { FirstInstanceProfileFolder = RunOptions.DefaultProfileFolder };
                break;
            case var _ when argument.StartsWith(JoinOption):
                _gameOptions = _gameOptions with { FirstInstanceProfileFolder = argument[JoinOption.Length..] };
                break;
            case "--seasoned":
                _gameOptions = _gameOptions with { ShouldNewTeamSkipFirstSeries = true };
                break;
            case "--published":
                _gameOptions = _gameOptions with { ConfigOverridesFolder = Path.GetFullPath(Next()) };
                break;
            case "--founded":
                _shouldPlayIntroduction = false;
                break;
            case "--newcomer":
                _shouldPlayIntroduction = true;
                break;
            case "--race":
                _raceCircuit = Next();
                break;
            case "--laps":
                _lapCount = ReadLapCount(Next());
                break;
            case "--weather":
                _weather = Enum.Parse<QuickRaceWeather>(Next(), true);
                if (!Enum.IsDefined(_weather)) throw new FormatException();
                break;
            case "--live":
                IsLive = true;
                break;
            case "--listen":
                SoundOutputFile = Path.GetFullPath(Next());
                break;
            case "--trace-boot":
                BootTrace.Enabled = true;
                break;
            case "--trace-match":
                TrafficLogger.Enabled = true;
                break;
            case "--trace-events":
                TallyhornLogger.Enabled = true;
                break;
            case "--watch-pause":
                CVN.Utils.SaveMonitor.Enabled = true;
                break;
            // Older installations of the service pass the port directly after --serve.
            case "--serve" when _argumentIndex + 1 < _args.Length
                && ushort.TryParse(_args[_argumentIndex + 1], out var port):
                _dedicatedServerOptions = _dedicatedServerOptions with { Port = port };
                Arguments.Add(argument);
                _argumentIndex++;
                break;
            case "--port":
                _dedicatedServerOptions = _dedicatedServerOptions with { Port = ushort.Parse(Next()) };
                break;
            case "--public":
                _dedicatedServerOptions = _dedicatedServerOptions with { PublicHost = ReadHost(Next()) };
                break;
            case "--certificate":
                _dedicatedServerOptions = _dedicatedServerOptions with { CertificateFile = Next() };
                break;
            case "--backup":
                _dedicatedServerOptions = _dedicatedServerOptions with { BackupFileToWrite = Path.GetFullPath(Next()) };
                break;
            case "--restore":
                _dedicatedServerOptions =
                    _dedicatedServerOptions with { BackupFileToRestore = Path.GetFullPath(Next()) };
                break;
            case "--database":
                _dedicatedServerOptions = _dedicatedServerOptions with { DatabaseConnection = Next() };
                break;
            default:
                Arguments.Add(argument);
                break;
        }
    }

    private static string ReadLanguage(string name) => Enum.TryParse<DeviceLanguage>(name, true, out var language)
        && Localisation.IsValidLanguage(language)
            ? name
            : throw new InvalidDataException(
                $"The game isn't available in {name}. Choose from {string.Join(", ", Localisation.supportedLanguages)}.");

    /// <summary>Reads a width or height in pixels, up to 16,384: larger pictures can't be saved.</summary>
    private static int ReadPixelLength(string text) =>
        int.Parse(text) is > 0 and <= 16_384 and var length ? length : throw new FormatException();

    private static int ReadLapCount(string text) => int.Parse(text) is > 0 and <= QuickRace.MaxLaps and var laps
        ? laps
        : throw new InvalidDataException($"{text} isn't valid for --laps: a race has 1 to {QuickRace.MaxLaps} laps.");

    private static string ReadServerAddress(string address)
    {
        try
        {
            Backend.ServiceAddress.Parse(address);
            return address;
        }
        catch (FormatException error)
        {
            // This message shows what an address looks like.
            throw new InvalidDataException(error.Message);
        }
    }

    private static string ReadHost(string name) => Uri.CheckHostName(name) != UriHostNameType.Unknown
        ? name
        : throw new InvalidDataException(
            $"{name} isn't valid for --public: give only a host name or an IP address, like host.example.");

    /// <summary>
    /// Reads how far the game's clock should run ahead of the real one, from a
    /// time span like +1w, +1d, +12h or +90m, or a moment like 2027-03-02T14:05:00.
    /// </summary>
    private static TimeSpan ReadClockOffset(string text)
    {
        if (DateTime.TryParseExact(text, "s", null,
            System.Globalization.DateTimeStyles.AdjustToUniversal | System.Globalization.DateTimeStyles.AssumeUniversal,
            out var moment))
            return moment - new VLTShared.GameClock().UtcNow;
        var time = double.Parse(text[..^1]) * (text[^1] switch
        {
            'w' => TimeSpan.FromDays(7),
            'd' => TimeSpan.FromDays(1),
            'h' => TimeSpan.FromHours(1),
            'm' => TimeSpan.FromMinutes(1),
            _ => throw new FormatException(),
        });
        // Don't let the clock run before 1970, because a career can't store such times.
        return (new VLTShared.GameClock().UtcNow + time).Year is >= 1970 and < 3000
            ? time
            : throw new FormatException();
    }

    /// <summary>
    /// Uses a temporary career instead of the player's own, unless a profile was named. For
    /// commands that need a new career, or that press buttons and spend money at random.
    /// </summary>
    public void UseTemporaryCareer()
    {
        if (_gameOptions.Profile != null) return;
        var temporaryFolder = Directory.CreateTempSubdirectory("undercut-");
        _gameOptions = _gameOptions with { Profile = temporaryFolder.FullName };
        AppDomain.CurrentDomain.ProcessExit += (_, _) =>
        {
            try
            {
                temporaryFolder.Delete(recursive: true);
            }
            catch (Exception error) when (error is IOException or UnauthorizedAccessException)
            {
                // If another program is using the temporary folder, don't delete
                // it here: the system cleans up temporary folders by itself.
            }
        };
    }

    public RunningGame StartGame(bool hasWindow = false)
    {
        // If the player has no career yet, a command without a window uses a temporary career. Otherwise,
        // the command would begin the player's own career, and he would miss the introduction.
        if (!hasWindow && _gameOptions is { BackendAddress: null, FirstInstanceProfileFolder: null }
            && !RunOptions.HasCareer)
            UseTemporaryCareer();
        return new(_gameOptions with
        {
            HasWindow = hasWindow,
            Profile = ProfileFolder,
            StartsWithTutorial = _shouldPlayIntroduction
            ?? hasWindow && _raceCircuit == null && _gameOptions.FirstInstanceProfileFolder == null
            && !_gameOptions.ShouldNewTeamSkipFirstSeries,
        });
    }

    /// <summary>Starts only the interface, with sample data instead of a game.</summary>
    public StandaloneUserInterface StartInterface(bool isRealTime = false) =>
        new(Width, Height, _gameOptions.Language, _gameOptions.RandomSeed ?? 1, _gameOptions.Profile, isRealTime);
}
