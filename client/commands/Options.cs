/// <summary>The command line, split into options such as <c>--seed 1</c> and the other arguments, which choose the command.</summary>
public sealed class Options
{
    public const string Help = """
        --founded                  starts a new career without the introduction (the default without a window)
        --newcomer                 starts a new career with the introduction (the default in a window)

        --size 1280x720   --language German   --seed 1   --profile DIR   --clock +1d
        --backend ADDRESS          plays on a server; ./serve prints its address
        --serve                    runs a server instead of the game; see --serve --help
        --join=DIR                 joins the game that uses this profile
        --seasoned                 starts a new team in the second tier
        --published DIR            reads news, events and other configuration from this folder
        --listen FILE.wav          records the sound, and prints commentary and radio messages (with --until or --film-game)
        --live                     runs --film-game in real time, for races against other games
        --trace-boot               prints what each part of the startup waits for
        --trace-match              prints the network traffic of a race when it is over
        --trace-events             prints the usage events that the game sends, if the player agreed
        --watch-pause              reports everything that changes in the career while the game is minimised
        """;

    private const string Join = "--join=";

    private readonly string[] _args;
    private int _position;
    private RunOptions _game = new();
    private ServeOptions _service = new();
    private bool? _firstSteps;
    private string? _race;
    private int _laps = 5;
    private QuickRaceWeather _weather = QuickRaceWeather.Any;

    /// <exception cref="InvalidDataException">An option has no value, or an invalid one.</exception>
    public Options(string[] args)
    {
        _args = args;
        try
        {
            for (; _position < args.Length; _position++) Read(args[_position]);
        }
        catch (Exception error) when (error is FormatException or OverflowException or ArgumentException or IndexOutOfRangeException)
        {
            throw new InvalidDataException(_position < args.Length ? $"{args[_position]} isn't a valid value for {args[_position - 1]}." : $"{args[^1]} needs a value.");
        }
    }

    /// <summary>The arguments that belong to no option.</summary>
    public List<string> Arguments { get; } = [];

    public int Width => _game.Width;
    public int Height => _game.Height;
    public int Seed => SeedOr(Environment.TickCount);
    public int SeedOr(int fallback) => _game.Seed ?? fallback;
    public TimeSpan ClockAhead => _game.ClockAhead;

    /// <summary>Whether the command line sets the size of the window.</summary>
    public bool IsSized { get; private set; }

    /// <summary>Whether films run in real time.</summary>
    public bool IsLive { get; private set; }

    /// <summary>The WAV file in which to record the sound; null for no recording.</summary>
    public string? Heard { get; private set; }

    /// <summary>The race to start with; null to start with the career.</summary>
    public QuickRace? Race => _race == null ? null : QuickRace.At(_race, _laps, _weather);

    public ServeOptions Service => _service with
    {
        Profile = _game.Profile ?? ServiceRun.UsualProfile,
        ClockAhead = _game.ClockAhead,
        Published = _game.Published,
    };

    private string Next() => _args[++_position];

    private void Read(string word)
    {
        switch (word)
        {
            case "--size":
                var size = Next().Split('x');
                if (size.Length != 2) throw new FormatException();
                (_game, IsSized) = (_game with { Width = ReadLength(size[0]), Height = ReadLength(size[1]) }, true);
                break;
            case "--language": _game = _game with { Language = ReadLanguage(Next()) }; break;
            case "--seed": _game = _game with { Seed = int.Parse(Next()) }; break;
            case "--profile": _game = _game with { Profile = Path.GetFullPath(Next()) }; break;
            case "--clock": _game = _game with { ClockAhead = ReadTime(Next()) }; break;
            case "--backend":
                _game = _game with { Backend = Next() };
                Backend.ServiceAddress.Parse(_game.Backend);
                break;
            case "--join": _game = _game with { PeerProfile = RunOptions.UsualProfile }; break;
            case var _ when word.StartsWith(Join): _game = _game with { PeerProfile = word[Join.Length..] }; break;
            case "--seasoned": _game = _game with { IsSeasoned = true }; break;
            case "--published": _game = _game with { Published = Path.GetFullPath(Next()) }; break;
            case "--founded": _firstSteps = false; break;
            case "--newcomer": _firstSteps = true; break;
            case "--race": _race = Next(); break;
            case "--laps": _laps = Math.Clamp(int.Parse(Next()), 1, QuickRace.MaxLaps); break;
            case "--weather": _weather = Enum.Parse<QuickRaceWeather>(Next(), true); break;
            case "--live": IsLive = true; break;
            case "--listen": Heard = Path.GetFullPath(Next()); break;
            case "--trace-boot": BootTrace.Enabled = true; break;
            case "--trace-match": TrafficLogger.Enabled = true; break;
            case "--trace-events": TallyhornLogger.Enabled = true; break;
            case "--watch-pause": CVN.Utils.SaveMonitor.Enabled = true; break;
            // Older installations of the service pass the port directly after --serve.
            case "--serve" when _position + 1 < _args.Length && ushort.TryParse(_args[_position + 1], out var port):
                _service = _service with { Port = port };
                Arguments.Add(word);
                _position++;
                break;
            case "--port": _service = _service with { Port = ushort.Parse(Next()) }; break;
            case "--public": _service = _service with { Host = ReadHost(Next()) }; break;
            case "--certificate": _service = _service with { Certificate = Next() }; break;
            case "--backup": _service = _service with { Backup = Path.GetFullPath(Next()) }; break;
            case "--restore": _service = _service with { Restore = Path.GetFullPath(Next()) }; break;
            case "--database": _service = _service with { Database = Next() }; break;
            default: Arguments.Add(word); break;
        }
    }

    private static string ReadLanguage(string name) => Enum.TryParse<DeviceLanguage>(name, true, out var known) && Localisation.IsValidLanguage(known) ? name
        : throw new InvalidDataException($"The game isn't available in {name}. Choose from {string.Join(", ", Localisation.supportedLanguages)}.");

    /// <summary>Reads a width or height in pixels, up to 16,384: larger pictures can't be saved.</summary>
    private static int ReadLength(string text) => int.Parse(text) is > 0 and <= 16_384 and var length ? length : throw new FormatException();

    private static string ReadHost(string name) => Uri.CheckHostName(name) != UriHostNameType.Unknown ? name
        : throw new InvalidDataException($"{name} isn't valid for --public: give only a host name or an IP address, like host.example.");

    /// <summary>
    /// Reads how far the game's clock should run ahead of the real one, from a
    /// time span like +1w, +1d, +12h or +90m, or a moment like 2027-03-02T14:05:00.
    /// </summary>
    private static TimeSpan ReadTime(string text)
    {
        if (DateTime.TryParseExact(text, "s", null, System.Globalization.DateTimeStyles.AdjustToUniversal | System.Globalization.DateTimeStyles.AssumeUniversal, out var moment))
            return moment - new VLTShared.GameClock().UtcNow;
        var time = double.Parse(text[..^1]) * (text[^1] switch
        {
            'w' => TimeSpan.FromDays(7),
            'd' => TimeSpan.FromDays(1),
            'h' => TimeSpan.FromHours(1),
            'm' => TimeSpan.FromMinutes(1),
            _ => throw new FormatException(),
        });
        // Times before 1970 can't be stored in a career.
        return (new VLTShared.GameClock().UtcNow + time).Year is >= 1970 and < 3000 ? time : throw new FormatException();
    }

    /// <summary>
    /// Uses a temporary career instead of the player's own, unless a profile was named. For
    /// commands that need a new career, or that press buttons and spend money at random.
    /// </summary>
    public void LeaveCareerAlone()
    {
        if (_game.Profile != null) return;
        var passing = Directory.CreateTempSubdirectory("undercut-");
        _game = _game with { Profile = passing.FullName };
        AppDomain.CurrentDomain.ProcessExit += (_, _) =>
        {
            try
            {
                passing.Delete(recursive: true);
            }
            catch (Exception error) when (error is IOException or UnauthorizedAccessException)
            {
                // Another program is using the folder. The system will delete it some day.
            }
        };
    }

    public GameRun StartGame(bool hasWindow = false)
    {
        // A command without a window must not create the player's own career: it would begin without the introduction.
        if (!hasWindow && _game is { Backend: null, PeerProfile: null } && !RunOptions.HasCareer) LeaveCareerAlone();
        return new(_game with
        {
            HasWindow = hasWindow,
            Profile = _game.Profile ?? (_game.PeerProfile == null ? null : RunOptions.SecondProfile),
            FirstSteps = _firstSteps ?? hasWindow && _race == null && _game.PeerProfile == null && !_game.IsSeasoned,
        });
    }

    /// <summary>Starts only the interface, with sample data instead of a game.</summary>
    public InterfaceRun StartInterface(bool live = false) => new(Width, Height, _game.Language, _game.Seed ?? 1, _game.Profile, live);
}
