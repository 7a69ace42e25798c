using System.Diagnostics;
using Backend;

namespace ServiceTool;

/// <summary>Measures how many calls a service answers per second, with eight callers on the same machine that act for many players.</summary>
public static class ServiceBenchmark
{
    private const int Callers = 8, PlayersPerCaller = 25;

    public static async Task Run(double seconds)
    {
        Console.WriteLine($"{Callers} callers for {Callers * PlayersPerCaller} players, {seconds:0} s each:");
        Console.WriteLine("storage                      changes/s   whole races/s");
        var folder = Directory.CreateTempSubdirectory("undercut-bench-").FullName;
        using (var host = new ServiceProcess(folder, hurry: true)) await Measure("SQLite", [host], seconds);
        Directory.Delete(folder, recursive: true);

        using var postgres = PrivatePostgres.TryStart(Console.WriteLine, lasting: true);
        if (postgres == null) return;
        using var first = new ServiceProcess("", postgres.Address, hurry: true);
        await Measure("PostgreSQL", [first], seconds);
        using var second = new ServiceProcess("", postgres.Address, hurry: true);
        await Measure("PostgreSQL, two processes", [first, second], seconds);
        using var third = new ServiceProcess("", postgres.Address, hurry: true);
        await Measure("PostgreSQL, three processes", [first, second, third], seconds);
    }

    private static async Task Measure(string name, ServiceProcess[] hosts, double seconds)
    {
        var callers = await Task.WhenAll(Enumerable.Range(0, Callers).Select(async caller =>
        {
            var http = new ServiceClient(hosts[caller % hosts.Length].Address);
            var players = new List<PlayerClient>();
            for (var i = 0; i < PlayersPerCaller; i++)
            {
                players.Add(new($"bench-{name}-{caller}-{i}", http));
                await players[^1].LogIn();
            }
            return players;
        }));
        var changes = await Count((player, round) => player.Call(server => server.Team_SubmitTeam(new()
        {
            Drivers = ["DC18", "DC40"], Strategies = round % 2 == 0 ? ["MC20", "MC4"] : ["MC4", "MC20"], Engines = ["EC0", "EC0"],
        })));
        var races = await Count((player, _) => player.Race());
        Console.WriteLine($"{name,-27} {changes,10:0} {races,15:0}");

        async Task<double> Count(Func<PlayerClient, int, Task> act)
        {
            await Repeat(Math.Min(seconds, 2));    // warm-up
            return await Repeat(seconds);

            async Task<double> Repeat(double span)
            {
                var watch = Stopwatch.StartNew();
                var counts = await Task.WhenAll(callers.Select(async players =>
                {
                    var count = 0;
                    for (; watch.Elapsed.TotalSeconds < span; count++) await act(players[count % players.Count], count / players.Count);
                    return count;
                }));
                return counts.Sum() / watch.Elapsed.TotalSeconds;
            }
        }
    }
}
