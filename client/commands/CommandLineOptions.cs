/// <summary>
/// The command line, split into options such as <c>--seed 1</c> and the other arguments, which choose the command.
/// </summary>
public class CommandLineOptions
{
    public const string Help = """
        --founded                  starts a new career without the introduction
        --profile DIR              plays the career in this folder
        --join=DIR                 joins the game that plays the career in this folder
        --backend ADDRESS          plays on a server; ./serve prints its address
        --serve                    runs a server instead of the game; see --serve --help
        --size 1280x720            sets the size of the window
        --language German          sets the language
        """;

    private const string JoinOption = "--join=";

    /// <summary>Options that only have an effect together with one of the arguments beside them.</summary>
    private static readonly (string[] Options, string[] NeededArguments)[] DependentOptions =
    [
        (["--laps", "--weather"], ["--race"]),
        (["--port", "--public", "--certificate", "--backup", "--restore", "--database"], ["--serve"]),
    ];

    private readonly string[] _args;
    private int _argumentIndex;
    private DedicatedServerOptions _dedicatedServerOptions = new();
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

    /// <summary>The options with which the game starts.</summary>
    protected RunOptions GameOptions { get; set; } = new();

    /// <summary>Whether a new career begins with the introduction; null if the command decides.</summary>
    protected bool? ShouldPlayIntroduction { get; set; }

    public TimeSpan OffsetFromSystemClock => GameOptions.OffsetFromSystemClock;

    /// <summary>Whether the command line sets the size of the window.</summary>
    public bool HasWindowSize { get; private set; }

    /// <summary>The race to start with; null to start with the career.</summary>
    public QuickRace? Race => _raceCircuit == null ? null : QuickRace.At(_raceCircuit, _lapCount, _weather);

    /// <summary>The folder for the game's settings and career.</summary>
    public string ProfileFolder => GameOptions.Profile ?? (GameOptions.FirstInstanceProfileFolder == null
        ? RunOptions.DefaultProfileFolder
        : RunOptions.SecondInstanceProfileFolder);

    public DedicatedServerOptions DedicatedServerOptions => _dedicatedServerOptions with
    {
        Profile = GameOptions.Profile ?? DedicatedServer.DefaultProfileFolder,
        OffsetFromSystemClock = GameOptions.OffsetFromSystemClock,
        ConfigOverridesFolder = GameOptions.ConfigOverridesFolder,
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
        if (GameOptions.BackendAddress == null) return null;
        if (_args.Contains("--published")) return "--published doesn't work with --backend.";
        return GameOptions.FirstInstanceProfileFolder != null ? "Use either --join or --backend." : null;
    }

    private string Next() => _args[++_argumentIndex];

    private void Read(string argument)
    {
        switch (argument)
        {
            case "--size":
                var size = Next().Split('x');
                if (size.Length != 2) throw new FormatException();
                GameOptions = GameOptions with
                {
                    Width = ReadPixelLength(size[0]), Height = ReadPixelLength(size[1])
                };
                HasWindowSize = true;
                break;
            case "--language":
                GameOptions = GameOptions with { Language = ReadLanguage(Next()) };
                break;
            case "--seed":
                GameOptions = GameOptions with { RandomSeed = int.Parse(Next()) };
                break;
            case "--profile":
                GameOptions = GameOptions with { Profile = Path.GetFullPath(Next()) };
                break;
            case "--clock":
                GameOptions = GameOptions with { OffsetFromSystemClock = ReadClockOffset(Next()) };
                break;
            case "--backend":
                GameOptions = GameOptions with { BackendAddress = ReadServerAddress(Next()) };
                break;
            case "--join":
                GameOptions = GameOptions with { FirstInstanceProfileFolder = RunOptions.DefaultProfileFolder };
                break;
            case var _ when argument.StartsWith(JoinOption):
                GameOptions = GameOptions with { FirstInstanceProfileFolder = argument[JoinOption.Length..] };
                break;
            case "--published":
                GameOptions = GameOptions with { ConfigOverridesFolder = Path.GetFullPath(Next()) };
                break;
            case "--founded":
                ShouldPlayIntroduction = false;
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
        if (GameOptions.Profile != null) return;
        var temporaryFolder = Directory.CreateTempSubdirectory("undercut-");
        GameOptions = GameOptions with { Profile = temporaryFolder.FullName };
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
        if (!hasWindow && GameOptions is { BackendAddress: null, FirstInstanceProfileFolder: null }
            && !RunOptions.HasCareer)
            UseTemporaryCareer();
        return new(GameOptions with
        {
            HasWindow = hasWindow,
            Profile = ProfileFolder,
            StartsOnLastServer = GameOptions is { BackendAddress: null, FirstInstanceProfileFolder: null }
            && Arguments.Exists(DeeplinkListener.IsLink),
            StartsWithTutorial = ShouldPlayIntroduction
            ?? hasWindow && _raceCircuit == null && GameOptions.FirstInstanceProfileFolder == null
            && !GameOptions.ShouldNewTeamSkipFirstSeries,
        });
    }
}
