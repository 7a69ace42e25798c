/// <summary>Presses buttons at random, and reports each fault as a film that reproduces it.</summary>
public sealed class PressCommand : ICommand
{
    private static readonly Dictionary<string, Func<Walk>> Places = new() { ["pages"] = () => new PageWalk(), ["races"] = () => new RaceWalk(), ["rooms"] = () => new RoomWalk() };

    public string Help => """
        ./play --press 2000 pages           presses 2000 buttons at random, and saves a script for each fault that it finds. Also for
                                            "races" or "rooms", or for all three without a name
        """;

    public int? Run(Options options)
    {
        // At most one place may follow the count: "--press 2000 pages" gives 2000 and ["pages"],
        // while "--press 2000" leaves the list empty.
        if (options.Arguments is not ["--press", var count, .. var places] || !int.TryParse(count, out var presses) || places is not ([] or [_])) return null;
        // Checked before any walk starts, because the lookup in Places below would throw for an
        // unknown name.
        if (places is [var unknown] && !Places.ContainsKey(unknown)) return null;
        // Without --seed, the seed comes from the system's tick count and differs between runs.
        var walks = new Walks(options.Seed, Path.Combine(Path.GetTempPath(), "undercut-found"));
        // Each place gets the full count, not a share of it.
        var found = (places.Count == 0 ? [.. Places.Keys] : places).Sum(place => walks.Go(Places[place](), presses));
        Console.WriteLine(found == 0 ? $"No faults after {presses} presses." : $"{found} faults found.");
        return found == 0 ? 0 : 1;
    }
}
