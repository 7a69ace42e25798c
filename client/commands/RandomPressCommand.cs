/// <summary>Presses buttons at random. For each fault that it finds, it saves a script of clicks that reproduces the fault.</summary>
public sealed class RandomPressCommand : ICommand
{
    /// <summary>
    /// The values are factories, so a new walk is made whenever an area is run. The keys double as
    /// the area names accepted on the command line.
    /// </summary>
    private static readonly Dictionary<string, Func<RandomWalk>> RandomWalkFactoriesByArea = new() { ["pages"] = () => new PageWalk(), ["races"] = () => new RaceWalk(), ["rooms"] = () => new RoomWalk() };

    public string Help => """
        ./play --press 2000 pages           presses 2000 buttons at random, and saves a script for each fault that it finds. Also for
                                            "races" or "rooms", or for all three without a name
        """;

    public int? Run(CommandLineOptions options)
    {
        // Null means that the arguments don't fit: the count must be an integer, and at most one
        // area may follow it.
        if (options.Arguments is not ["--press", var count, .. var places] || !int.TryParse(count, out var pressCount) || places is not ([] or [_])) return null;
        if (places is [var areaName] && !RandomWalkFactoriesByArea.ContainsKey(areaName)) return null;
        var walkRunner = new RandomWalkRunner(options.Seed, Path.Combine(Path.GetTempPath(), "undercut-found"));
        // Without a name, each area gets the full count, so 2000 is not divided among them. One
        // runner serves them all, and their faults are added up.
        var faultCount = (places.Count == 0 ? [.. RandomWalkFactoriesByArea.Keys] : places).Sum(place => walkRunner.FindFaults(RandomWalkFactoriesByArea[place](), pressCount));
        Console.WriteLine(faultCount == 0 ? $"No faults after {pressCount} presses." : $"{faultCount} faults found.");
        return faultCount == 0 ? 0 : 1;
    }
}
