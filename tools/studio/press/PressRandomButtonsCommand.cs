/// <summary>
/// Presses buttons at random. For each fault that it finds, it saves a script of clicks that reproduces the fault.
/// </summary>
public sealed class PressRandomButtonsCommand : IStudioCommand
{
    /// <summary>
    /// The keys are the accepted PLACE names, matched with case, so "Pages" is refused.
    /// </summary>
    private static readonly Dictionary<string, Func<RandomInputTest>> RandomInputTestFactoriesByArea = new()
    {
        ["pages"] = () => new GamePageRandomInputTest(),
        ["races"] = () => new RaceRandomInputTest(),
        ["rooms"] = () => new FriendsRoomRandomInputTest()
    };

    public string Usage => "press COUNT [PLACE]";
    public string Summary => "Presses buttons at random, and saves a script for each fault that it finds.";

    public string Details => """
        PLACE is "pages", "races" or "rooms". Without it, COUNT buttons are pressed in each of them.
        """;

    /// <summary>
    /// Returns null if the arguments don't fit, otherwise 0 without faults and 1 with at least one.
    /// </summary>
    public int? Run(StudioOptions options)
    {
        // Needs a count of at least 1 and at most one name: "0" and "50 pages races" both give
        // null.
        if (options.Arguments is not [var count, .. var testNames]
            || !int.TryParse(count, out var pressCount) || pressCount < 1 || testNames is not ([] or [_]))
            return null;
        // Without this check, an unknown name would throw at the dictionary lookup below.
        if (testNames is [var testName] && !RandomInputTestFactoriesByArea.ContainsKey(testName)) return null;
        // The areas share one runner, so a kind of fault met during random steps in one area isn't
        // reported again in the next.
        var testRunner = new RandomInputTestRunner(options.Seed, Path.Combine(Path.GetTempPath(), "undercut-found"));
        // Each area gets the full count: 200 without a place means 200 in each of three areas, 600
        // in all.
        var faultCount = (testNames.Count == 0 ? [.. RandomInputTestFactoriesByArea.Keys] : testNames)
            .Sum(area => testRunner.FindFaults(RandomInputTestFactoriesByArea[area](), pressCount));
        Console.WriteLine(faultCount == 0 ? $"No faults after {pressCount} presses." : $"{faultCount} faults found.");
        return faultCount == 0 ? 0 : 1;
    }
}
