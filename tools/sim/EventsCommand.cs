/*
 * Prints how many usage events of each type, then of each hour, a career's database holds. Run
 * opens the storage in the profile's career folder itself, without a copy, reads the events in one
 * transaction and groups that list twice in memory.
 */
using Backend;
using VLTShared;

namespace SimTool;

/// <summary>What players let us know of their play.</summary>
public sealed class EventsCommand : ISimCommand
{
    public string Name => "events";
    public string Summary => "Prints the usage events that arrived at a career's backend, by kind and by hour.";
    public string Usage => """
        --profile DIR              the folder of the game or service
        """;

    public int Run(Arguments arguments)
    {
        var profile = arguments.Text("profile") ?? throw new CommandError("Say where: --profile DIR.");
        arguments.RequireAllRead();
        var folder = Path.Combine(profile, "career");
        if (!File.Exists(Path.Combine(folder, SqliteStorage.FileName))) throw new CommandError($"There is no career in {profile}.");

        using var storage = new SqliteStorage(folder, new GameClock(), Console.Error.WriteLine);
        var events = storage.Transaction(EventCollector.All);
        foreach (var kind in events.GroupBy(entry => entry.Type).OrderByDescending(kind => kind.Count())) Console.WriteLine($"{kind.Count(),7}  {kind.Key}");
        // The format cuts off the minutes, so an event at 14:37 counts for 14:00. Hours without
        // events are left out.
        foreach (var hour in events.GroupBy(entry => entry.At.ToString("yyyy-MM-dd HH:00"))) Console.WriteLine($"{hour.Key}  {hour.Count(),7}");
        return 0;
    }
}
