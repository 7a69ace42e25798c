using System.Globalization;

/// <summary>
/// A test that presses random controls. Defines where the test
/// begins, and which steps it takes besides pressing controls.
/// </summary>
public abstract class RandomInputTest
{
    /// <summary>
    /// The steps that lead to the page where the test begins, as text that a <see cref="ClickScriptRunner"/> can run.
    /// </summary>
    public abstract IEnumerable<string> GetFirstSteps(Random random);

    /// <returns>The next step; null if the test ends here.</returns>
    public abstract string? Next(World world, RandomPresser randomControlChooser);
}

/// <summary>
/// Runs tests that press random controls, each in a new career, until enough controls have been
/// pressed. For each fault, saves the steps that lead to it as a script, which can be played again.
/// </summary>
public sealed class RandomInputTestRunner(int seed, string outputFolder)
{
    /// <summary>The number of steps after which a test is ended.</summary>
    private const int MaxSteps = 500;

    private const int MaxTriesToShortenTest = 40;

    /// <summary>
    /// In the text of a fault, stands between the kind of fault and an example
    /// of it. The example may differ from test to test.
    /// </summary>
    public const string ExampleSeparator = ", e.g. ";

    /// <summary>In seconds: how long to look for a shorter list of steps that shows the same fault.</summary>
    private const int MaxSecondsToFindShorterTest = 60;

    /// <summary>Window sizes to test, from the smallest possible one to wide screens and halves of them.</summary>
    private static readonly (int Width, int Height)[] WindowSizes =
        [(800, 450), (1024, 576), (1280, 720), (1366, 768), (1920, 1080), (2340, 1080), (2560, 1080), (960, 1080)];

    /// <summary>
    /// The start of the year in which the tests that press random controls take place.
    /// Each test begins at a random minute of this year, and the minute decides the
    /// language. So together, the tests cover every week's event and every language.
    /// </summary>
    private static readonly DateTime Year = new(2027, 1, 4, 6, 0, 0, DateTimeKind.Utc);

    /// <summary>
    /// The language of a test, which depends on the minute at which it begins. If it
    /// depended on the day, each weekday would always have the same one of the seven languages.
    /// </summary>
    private static DeviceLanguage ChooseTestLanguage(DateTime day) =>
        Localisation.supportedLanguages[day.Minute % Localisation.supportedLanguages.Count];

    private readonly RandomPresser _randomPresser = new(new(seed));
    private readonly HashSet<string> _knownFaults = [];

    /// <returns>How many faults were found.</returns>
    public int FindFaults(RandomInputTest test, int pressCount)
    {
        var faultCount = 0;
        var last = _randomPresser.PressCount + pressCount;
        while (_randomPresser.PressCount < last)
        {
            var day = Year.AddMinutes(_randomPresser.RandomNumbers.Next(365 * 24 * 60));
            var steps = new List<string>();
            if (FindFaults(test, day, steps, last) is not { } fault) continue;
            faultCount++;
            Report(fault, day, ShortenSteps(steps, fault, day));
        }
        return faultCount;
    }

    private string? FindFaults(RandomInputTest test, DateTime day, List<string> steps, int last) => Play(day,
        scriptRunner =>
        {
            foreach (var step in test.GetFirstSteps(_randomPresser.RandomNumbers).Prepend(ChooseWindowSize()))
            {
                steps.Add(step);
                if (scriptRunner.Step(step) is { } failure) return failure;
            }
            while (_randomPresser.PressCount < last && steps.Count < MaxSteps
                && Next(test, scriptRunner.Games) is { } step)
            {
                steps.Add(step);
                if (scriptRunner.Step(step) is { } fault && _knownFaults.Add(GetFaultKind(fault))) return fault;
            }
            return null;
        });

    /// <summary>Returns a step that gives the window a random size, or the size of a common screen.</summary>
    private string ChooseWindowSize()
    {
        var random = _randomPresser.RandomNumbers;
        var (width, height) = random.Next(3) == 0
            ? (random.Next(800, 2561), random.Next(450, 1081))
            : WindowSizes[random.Next(WindowSizes.Length)];
        return $"size {width} {height}";
    }

    /// <summary>The next step, in a game chosen at random; null if the test ends.</summary>
    private string? Next(RandomInputTest test, GameInstanceGroup games)
    {
        var game = _randomPresser.RandomNumbers.Next(games.Count) + 1;
        var step = games.In(game, ChooseStep);
        return game == 1 || step == null ? step : $"{game}: {step}";

        string? ChooseStep()
        {
            if (World.Current.Quitting) return null;
            return _randomPresser.RandomNumbers.Next(25) == 0
                ? ChooseWindowSize()
                : test.Next(World.Current, _randomPresser);
        }
    }

    /// <summary>
    /// Plays a new game that always begins in the same way, so that the same steps have the same result.
    /// </summary>
    private string? Play(DateTime day, Func<ClickScriptRunner, string?> play)
    {
        var profile = Directory.CreateTempSubdirectory("undercut-press-");
        try
        {
            using var run = new RunningGame(new()
            {
                Profile = profile.FullName, RandomSeed = seed,
                OffsetFromSystemClock = day - new GameClock().UtcNow, Language = $"{ChooseTestLanguage(day)}"
            });
            FrameDrivenClock.Start(shouldRoundStartTime: true);
            var scriptRunner = new ClickScriptRunner(run, outputFolder);
            using var gameInstances = scriptRunner.Games;
            return play(scriptRunner);
        }
        finally
        {
            profile.Delete(recursive: true);
        }
    }

    /// <summary>
    /// The text of a fault without its example and without numbers. Faults with the same text count as the same fault.
    /// </summary>
    private static string GetFaultKind(string fault) => RandomPresser.RemoveDigits(fault.Split(ExampleSeparator)[0]);

    /// <summary>Leaves out the steps that aren't needed to see a fault, as far as they can be found quickly.</summary>
    private List<string> ShortenSteps(List<string> steps, string fault, DateTime day)
    {
        var searchStopwatch = System.Diagnostics.Stopwatch.StartNew();
        if (!ShowsSameFault(steps)) return ["# This fault didn't happen again.", .. steps];
        // First tries the last steps alone, because one of them has usually caused the fault.
        var firstRandomStepIndex = steps.IndexOf("watch") + 1;
        for (var last = 4;
            last < steps.Count - firstRandomStepIndex
            && searchStopwatch.Elapsed.TotalSeconds < MaxSecondsToFindShorterTest;
            last *= 2)
        {
            List<string> fewerSteps = [.. steps[..firstRandomStepIndex], .. steps[^last..]];
            if (!ShowsSameFault(fewerSteps)) continue;
            steps = fewerSteps;
            break;
        }
        var tryCount = 0;
        for (var size = (steps.Count - firstRandomStepIndex) / 2; size > 0; size /= 2)
        for (var from = steps.Count - 1 - size;
            from >= firstRandomStepIndex && tryCount < MaxTriesToShortenTest
            && searchStopwatch.Elapsed.TotalSeconds < MaxSecondsToFindShorterTest;
            from -= size, tryCount++)
        {
            List<string> fewerSteps = [.. steps[..from], .. steps[(from + size)..]];
            if (ShowsSameFault(fewerSteps)) steps = fewerSteps;
        }
        return steps;

        bool ShowsSameFault(List<string> steps) =>
            Play(day, scriptRunner => steps.Select(scriptRunner.Step).FirstOrDefault(failure => failure != null)) is
                { } shownFault
            && GetFaultKind(shownFault) == GetFaultKind(fault);
    }

    private void Report(string fault, DateTime day, List<string> steps)
    {
        Directory.CreateDirectory(outputFolder);
        var scriptPath = Path.Combine(outputFolder, $"{seed}-{_knownFaults.Count}.film");
        var again = string.Create(CultureInfo.InvariantCulture,
            $"./studio play {scriptPath} {outputFolder} --seed {seed} --clock {day:s} --language {ChooseTestLanguage(day)}");
        File.WriteAllLines(scriptPath,
            [$"# {fault.ReplaceLineEndings(" ")}", $"# {again}", .. steps]);
        Console.WriteLine($"{fault}\n    {again}");
    }
}
