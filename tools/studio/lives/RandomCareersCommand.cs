/*
 * Runs scripted careers against simulated players and turns each fault into a replayable step
 * file. Run prepares one template folder, then either replays a saved file or plays a number of
 * seeds in a row. Both ways go through Play, which copies the template to a fresh folder and
 * derives the starting time from the seed, so that a list of steps meets the same beginning again.
 * Steps are plain text, and a replay needs just them and the seed. When a random career fails, its
 * steps are saved, then shortened by replaying ever smaller lists and keeping those that still
 * show the same kind of fault.
 */
using System.Diagnostics;

/// <summary>
/// Plays random careers of up to four players, in which connections fail, and games and servers stop.
/// If something goes wrong, saves a short list of steps that leads to it.
/// </summary>
public sealed class RandomCareersCommand : IStudioCommand
{
    private static readonly DateTimeOffset FirstDay = new(2026, 3, 4, 10, 0, 0, TimeSpan.Zero);

    public string Usage => "lives COUNT DIR";
    public string Summary => "Plays random careers in which connections fail, and games and servers stop.";

    public string Details => """
        Saves the steps to each fault that it finds. With such a file in place of COUNT, repeats its steps.
        """;

    public int? Run(StudioOptions options)
    {
        if (options.Arguments is not [var careerCountOrStepsFile, var outputFolder]) return null;
        var savedSteps = Array.Empty<string>();
        var seed = options.Seed;
        if (!int.TryParse(careerCountOrStepsFile, out var careerCount))
        {
            // Anything that isn't a number is taken as the path of a steps file. The seed in its
            // first line replaces the one from the options, because the steps belong to that seed.
            savedSteps = File.ReadAllLines(careerCountOrStepsFile);
            if (savedSteps.FirstOrDefault()?.Split(' ') is not ["#", var savedSeed, ..]
                || !int.TryParse(savedSeed, out seed))
                throw new InvalidDataException(
                    $"{careerCountOrStepsFile} contains no steps that ./studio lives has saved.");
        }
        else if (careerCount < 1) return null;
        Directory.CreateDirectory(outputFolder);
        using var host = new World(new() { ContentFolder = ContentFolder.Root });
        // The process ID keeps runs that share an output folder from using the same template.
        var template = Path.Combine(outputFolder, $"template-{Environment.ProcessId}");
        SimulatedPlayerGroup.Prepare(template, FirstDay);
        try
        {
            if (savedSteps.Length > 0)
            {
                // Skips the header and other lines that start with #. The length is tested first,
                // because an empty line has no first character.
                Console.WriteLine(Repeat(template, seed, savedSteps.Where(line => line.Length > 0 && line[0] != '#'),
                    shouldPrintSteps: true) ?? "All held.");
                return 0;
            }
            var faultCount = 0;
            for (; careerCount > 0; careerCount--, seed++)
            {
                var steps = new List<string>();
                var stopwatch = Stopwatch.StartNew();
                var fault = PlayRandomSteps(template, seed, steps);
                Console.WriteLine($"{seed}: {steps.Count} steps, {stopwatch.Elapsed.TotalSeconds:0} s {fault}");
                if (fault == null) continue;
                faultCount++;
                var file = Path.Combine(outputFolder, $"{seed}.life");
                // Saves the full list before the search, which can take minutes, so that the steps
                // survive if it is interrupted. The fault must fit on one line, as further lines
                // would be read as steps.
                File.WriteAllLines(file, [$"# {seed} {fault.ReplaceLineEndings(" ")}", .. steps]);
                steps = ShortenFaultReproduction(template, seed, steps, fault);
                File.WriteAllLines(file, [$"# {seed} {fault.ReplaceLineEndings(" ")}", .. steps]);
                Console.WriteLine(string.Join('\n', steps.Prepend(file).Select(step => $"    {step}")));
            }
            return faultCount == 0 ? 0 : 1;
        }
        finally
        {
            Directory.Delete(template, recursive: true);
        }
    }

    /// <summary>
    /// The text of a fault without numbers and IDs. It is the same if the same fault happens in another run.
    /// </summary>
    private static string GetFaultKind(string fault) => string.Join(' ',
        fault.Split(':')[0].Split(' ').Where(word => !word.Any(char.IsAsciiDigit)));

    /// <param name="steps">The steps are added to this list.</param>
    /// <returns>What went wrong; null if nothing has.</returns>
    private static string? PlayRandomSteps(string template, int seed, List<string> steps) =>
        Play(template, seed, (players, random) =>
        {
            var count = random.Next(10, 80);
            for (var i = 0; i < count + players.LastSteps.Length; i++)
            {
                // Added before it runs, so that the step that shows the fault is the last in the
                // list.
                steps.Add(i switch
                {
                    0 => "home",
                    _ when i < count => players.Next(random),
                    _ => players.LastSteps[i - count],
                });
                if (players.RunStep(steps[^1]) is { } fault) return fault;
            }
            // Has the same format as a file with a fault, so a career that went well can be
            // repeated too.
            File.WriteAllLines(Path.Combine(Path.GetDirectoryName(template)!, $"{seed}.held"), [$"# {seed}", .. steps]);
            Console.Write($"[{players.RaceSummary}] ");
            return null;
        });

    /// <returns>What went wrong; null if nothing has.</returns>
    private static string? Repeat(string template, int seed, IEnumerable<string> steps,
        bool shouldPrintSteps = false) =>
        Play(template, seed, (players, _) =>
        {
            var stopwatch = Stopwatch.StartNew();
            foreach (var step in steps)
            {
                var fault = players.RunStep(step);
                // Prints before the fault is returned, so that the failing step is shown as well.
                if (shouldPrintSteps)
                    Console.WriteLine(
                        $"{step,-40} {players.ActiveScreenDescription} {stopwatch.ElapsedMilliseconds}");
                if (fault != null) return fault;
            }
            return null;
        });

    private static string? Play(string template, int seed, Func<SimulatedPlayerGroup, Random, string?> play)
    {
        var folder = Directory.CreateTempSubdirectory("undercut-life-").FullName;
        try
        {
            Copy(template, folder);
            // Without the multiplication, neighbouring seeds would give similar first numbers.
            var random = new Random(seed * 48271 % 1_000_003);
            // Starts 1 to 312 hours after the first day. This is the first number drawn, before
            // any step is chosen, so a replay gets the same time. The players are disposed of
            // before the folder is deleted below.
            using var players = new SimulatedPlayerGroup(folder, seed, FirstDay.AddHours(1 + random.Next(24 * 13)));
            return play(players, random);
        }
        finally
        {
            Directory.Delete(folder, recursive: true);
        }
    }

    private static void Copy(string from, string to)
    {
        foreach (var file in Directory.EnumerateFiles(from, "*", SearchOption.AllDirectories))
        {
            var copy = Path.Combine(to, Path.GetRelativePath(from, file));
            Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
            File.Copy(file, copy);
        }
    }

    private static List<string> ShortenFaultReproduction(string template, int seed, List<string> steps, string fault)
    {
        var searchStopwatch = Stopwatch.StartNew();
        // Without a fault that recurs, no shorter list could be judged, so the full one is kept.
        // The added line is skipped in a replay.
        if (!ShowsSameFault(steps)) return ["# It didn't happen again.", .. steps];
        // Tries to leave out blocks of steps, from the back, and halves their size after each
        // pass. The last step stays, because it showed the fault: with 10 steps and size 5, the
        // first trial drops indexes 4 to 8 and keeps 9. After 120 seconds no new trial begins, and
        // the shortest list so far is returned.
        for (var size = steps.Count / 2; size > 0; size /= 2)
        for (var from = steps.Count - 1 - size; from >= 0 && searchStopwatch.Elapsed.TotalSeconds < 120; from -= size)
        {
            List<string> fewerSteps = [.. steps[..from], .. steps[(from + size)..]];
            if (ShowsSameFault(fewerSteps)) steps = fewerSteps;
        }
        return steps;

        // Another kind of fault doesn't count, or the search could drift to a different problem.
        // Only the text before the first colon is compared, without words that contain digits.
        bool ShowsSameFault(List<string> fewerSteps) => Repeat(template, seed, fewerSteps) is { } shownFault
            && GetFaultKind(shownFault) == GetFaultKind(fault);
    }
}
