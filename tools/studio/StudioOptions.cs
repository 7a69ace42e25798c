using CVN.Utils;

/// <summary>The command line of <c>./studio</c>: the options of the game, and some that only developers need.</summary>
public sealed class StudioOptions : CommandLineOptions
{
    public const string HelpText = """
        Options:
          --size 1280x720   --language German   --seed 1   --profile DIR
          --clock +1d                sets the game's clock ahead, or to a time like 2027-03-02T14:05:00

        Options of the real game, besides those of ./play:
          --newcomer                 starts a new career with the introduction, even without a window
          --seasoned                 starts a new team in the second tier (not with --backend)
          --published DIR            reads news, events and other configuration from this folder
          --trace-boot               prints what each part of the startup waits for
          --trace-match              prints the network traffic of a race when it is over
          --trace-events             prints the usage events that the game sends, if the player agreed
          --watch-pause              reports everything that changes in the career while the game is minimised
        """;

    /// <exception cref="InvalidDataException">An option has no value, or an invalid one.</exception>
    public StudioOptions(string[] args) : base(args)
    {
        if (Flag("--newcomer")) ShouldPlayIntroduction = true;
        if (Flag("--seasoned")) GameOptions = GameOptions with { ShouldNewTeamSkipFirstSeries = true };
        if (GameOptions is { ShouldNewTeamSkipFirstSeries: true, BackendAddress: not null })
            throw new InvalidDataException("--seasoned doesn't work with --backend.");
        BootTrace.Enabled = Flag("--trace-boot");
        TrafficLogger.Enabled = Flag("--trace-match");
        TallyhornLogger.Enabled = Flag("--trace-events");
        SaveMonitor.Enabled = Flag("--watch-pause");
    }

    public int Width => GameOptions.Width;
    public int Height => GameOptions.Height;
    public int Seed => GetSeedOrDefault(Environment.TickCount);
    public int GetSeedOrDefault(int fallback) => GameOptions.RandomSeed ?? fallback;

    /// <summary>Reads an option without a value. Returns whether it was given.</summary>
    public bool Flag(string name) => Arguments.Remove(name);

    /// <summary>Reads the option for the WAV file in which to record the sound; null for no recording.</summary>
    public string? ReadSoundOutputFile()
    {
        var index = Arguments.IndexOf("--listen");
        if (index < 0) return null;
        if (index + 1 == Arguments.Count) throw new InvalidDataException("--listen needs a value.");
        var file = Path.GetFullPath(Arguments[index + 1]);
        Arguments.RemoveRange(index, 2);
        return file;
    }

    /// <summary>Starts only the interface, with sample data instead of a game.</summary>
    public StandaloneUserInterface StartInterface(bool isRealTime = false) =>
        new(Width, Height, GameOptions.Language, GetSeedOrDefault(1), GameOptions.Profile, isRealTime);
}
