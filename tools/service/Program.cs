using System.Globalization;
using ServiceTool;

// Writes numbers in the same format on every machine, whatever its language is.
CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;

switch (args)
{
    case ["host", var careerFolder, var database, var clockStartTime, var port]:
        return BackendServiceProcess.Run(careerFolder, database,
            clockStartTime == "" ? null : new DateTime(long.Parse(clockStartTime), DateTimeKind.Utc), int.Parse(port));
    case ["bench", .. var options]:
        await BackendServiceBenchmark.Run(options is [var seconds] ? double.Parse(seconds) : 5);
        return RunLoadTest(["1000", "100", "--hurry"]);
    case ["kills", var count, .. var options]:
        using (var postgres = options is ["postgres"]
            ? PrivatePostgres.TryStart(Console.WriteLine, shouldWaitForDiskWrites: true)
            : null)
        {
            var report = await BackendCrashTest.Run(int.Parse(count), (ulong)Environment.TickCount64, postgres);
            Console.WriteLine(
                $"{count} kills, {report.ActionCount} purchases and races, {report.RepeatedCallCount} calls sent again, {report.Faults.Count} faults");
            report.Faults.ForEach(Console.WriteLine);
            return report.Faults.Count == 0 ? 0 : 1;
        }
    case ["days", var days, var players, .. var options]:
        using (var postgres = options is ["postgres"]
            ? PrivatePostgres.TryStart(Console.WriteLine, shouldWaitForDiskWrites: true)
            : null)
        {
            var report = EnduranceTest.Run(int.Parse(players), int.Parse(days), postgres, Console.WriteLine);
            report.Faults.ForEach(Console.WriteLine);
            return report.Faults.Count == 0 ? 0 : 1;
        }
    case ["siege", var minutes, .. var options]:
        var attackReport = await ServiceAttackTest.Run(TimeSpan.FromMinutes(double.Parse(minutes)),
            (ulong)Environment.TickCount64,
            TimeSpan.FromMilliseconds(options is [var pauseMillisecondsText]
                ? double.Parse(pauseMillisecondsText)
                : 0));
        Console.WriteLine(
            $"{attackReport.AttackCount} attacks. The honest players finished {attackReport.Races} races and had to repeat {attackReport.RefusedCallCount} calls. Response time: median {attackReport.MedianResponseMilliseconds:0.0} ms, 99th percentile {attackReport.Percentile99ResponseMilliseconds:0.0} ms. {attackReport.Faults.Count} faults");
        attackReport.Faults.ForEach(Console.WriteLine);
        return attackReport.Faults.Count == 0 ? 0 : 1;
    // Refuses misspelt options. Otherwise, a misspelt "--loss" would
    // be ignored, and the test would run with a good connection.
    case ["matches", var players, .. var options] when int.TryParse(players, out var playerCount) && playerCount > 0
        && options.Index().All(option => IsLoadTestOption(options, option.Index)):
        return RunLoadTest([players, .. options]);
    default:
        Console.WriteLine("""
            servicetool bench [SECONDS]              measures calls and races a second, with SQLite and PostgreSQL
            servicetool kills COUNT [postgres]       kills the server COUNT times while players buy and race, and checks that nothing is lost or
                                                     doubled; with postgres, three servers share a database
            servicetool days DAYS PLAYERS [postgres] lets all players race each day while the server is killed and its database is damaged or
                                                     unreachable, and checks that nothing is lost
            servicetool matches PLAYERS [SECONDS] [--loss 5] [--delay 150] [--enemy] [--rooms] [--laps 3] [--hurry]
                                                     connects PLAYERS to a match server, nine in ten within one second, and measures its load.
                                                     --loss is in percent, --delay in milliseconds; --enemy adds a cheater
            servicetool siege MINUTES [PAUSE]        sends hostile requests while honest players play, and checks that they notice nothing; a PAUSE
                                                     in milliseconds after each attack uses less of the machine
            """);
        return 2;
}

static bool IsLoadTestOption(string[] options, int index) => options[index] switch
{
    "--enemy" or "--rooms" or "--hurry" => true,
    "--loss" or "--delay" => double.TryParse(options.ElementAtOrDefault(index + 1), out _),
    "--laps" => int.TryParse(options.ElementAtOrDefault(index + 1), out _),
    var number => double.TryParse(number, out _),
};

static int RunLoadTest(string[] arguments)
{
    string? Value(string name) =>
        Array.IndexOf(arguments, name) is >= 0 and var nameIndex && nameIndex + 1 < arguments.Length
            ? arguments[nameIndex + 1]
            : null;

    double Number(string name) => double.Parse(Value(name) ?? "0");
    Console.WriteLine($"{arguments[0]} players in races against each other:");
    var report = LoadTest.Run(new(int.Parse(arguments[0]),
        TimeSpan.FromSeconds(arguments.Length > 1 && double.TryParse(arguments[1], out var seconds) ? seconds : 120))
    {
        Line = new(Number("--loss") / 100, Number("--delay") / 1000, Number("--loss") / 100),
        HasAttacker = arguments.Contains("--enemy"),
        ShouldRaceInFriendsRooms = arguments.Contains("--rooms"),
        LapCount = Value("--laps") is { } laps ? int.Parse(laps) : null,
        PhaseDurations = arguments.Contains("--hurry") ? new() { Setup = 5, Grid = 2, Lights = 2 } : new(),
    }, Console.WriteLine);
    Console.WriteLine(report);
    report.Faults.ForEach(Console.WriteLine);
    return report.Faults.Count == 0 && report.FailedRaceAttemptCount == 0 ? 0 : 1;
}
