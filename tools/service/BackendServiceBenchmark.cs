/*
 * Compares the throughput of a service on SQLite with one, two and three processes that share a
 * PostgreSQL server. For each setup, MeasureService logs in its players, then measures small team
 * changes and whole races, and prints one row. Run starts the additional processes only between
 * measurements, so each row has just the processes it names.
 */
using System.Diagnostics;
using Backend;

namespace ServiceTool;

/// <summary>
/// Measures how many calls a service answers per second. Eight callers on the
/// same machine send them, each for many players in turn.
/// </summary>
public static class BackendServiceBenchmark
{
    private const int ServiceClientCount = 8, PlayersPerServiceClient = 25;

    public static async Task Run(double seconds)
    {
        Console.WriteLine(
            $"{ServiceClientCount} callers for {ServiceClientCount * PlayersPerServiceClient} players, {seconds:0} s each:");
        Console.WriteLine("storage                      changes/s   whole races/s");
        var folder = Directory.CreateTempSubdirectory("undercut-bench-").FullName;
        // The service is disposed at the end of this block, before its folder is deleted.
        using (var host = new BackendServiceProcess(folder, isClockAccelerated: true))
            await MeasureService("SQLite", [host], seconds);
        Directory.Delete(folder, recursive: true);

        using var postgres = PrivatePostgres.TryStart(Console.WriteLine, shouldWaitForDiskWrites: true);
        // Without a PostgreSQL server, the SQLite row is the only result.
        if (postgres == null) return;
        using var first = new BackendServiceProcess("", postgres.ConnectionString, isClockAccelerated: true);
        await MeasureService("PostgreSQL", [first], seconds);
        using var second = new BackendServiceProcess("", postgres.ConnectionString, isClockAccelerated: true);
        await MeasureService("PostgreSQL, two processes", [first, second], seconds);
        using var third = new BackendServiceProcess("", postgres.ConnectionString, isClockAccelerated: true);
        await MeasureService("PostgreSQL, three processes", [first, second, third], seconds);
    }

    private static async Task MeasureService(string name, BackendServiceProcess[] services, double seconds)
    {
        var playersByCaller = await Task.WhenAll(Enumerable.Range(0, ServiceClientCount).Select(async callerIndex =>
        {
            // Callers are dealt out to the services in turn. With three services, the eight
            // callers split 3, 3 and 2.
            var client = new BackendServiceClient(services[callerIndex % services.Length].Address);
            var players = new List<HeadlessPlayer>();
            for (var i = 0; i < PlayersPerServiceClient; i++)
            {
                // The setup's name is part of the ID because the PostgreSQL setups share a
                // database. Each thus gets its own players.
                players.Add(new($"bench-{name}-{callerIndex}-{i}", client));
                await players[^1].LogIn();
            }
            return players;
        }));
        // The strategies swap on each round through a caller's players, so a player's successive
        // calls submit different teams.
        var changesPerSecond = await Count((player, previousCallCount) => player.Call(server =>
            server.Team_SubmitTeam(new()
            {
                Drivers = ["DC18", "DC40"],
                Strategies = previousCallCount % 2 == 0 ? ["MC20", "MC4"] : ["MC4", "MC20"],
                Engines = ["EC0", "EC0"],
            })));
        var races = await Count((player, _) => player.Race());
        Console.WriteLine($"{name,-27} {changesPerSecond,10:0} {races,15:0}");

        async Task<double> Count(Func<HeadlessPlayer, int, Task> makeCall)
        {
            // The result of this shorter run is dropped.
            await Repeat(Math.Min(seconds, 2)); // warm-up
            return await Repeat(seconds);

            async Task<double> Repeat(double duration)
            {
                var stopwatch = Stopwatch.StartNew();
                var callCounts = await Task.WhenAll(playersByCaller.Select(async players =>
                {
                    var count = 0;
                    // A caller goes through its 25 players in turn: calls 0 to 24 are round 0, and
                    // call 25 returns to the first player as round 1.
                    for (; stopwatch.Elapsed.TotalSeconds < duration; count++)
                        await makeCall(players[count % players.Count], count / players.Count);
                    return count;
                }));
                // Calls under way at the deadline are finished and counted, so the sum is divided
                // by the time really taken, not by the requested duration.
                return callCounts.Sum() / stopwatch.Elapsed.TotalSeconds;
            }
        }
    }
}
