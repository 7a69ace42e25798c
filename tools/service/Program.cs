using System.Globalization;
using ServiceTool;

// Numbers read the same on every machine.
CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;

switch (args)
{
    case ["host", var folder, var database, var hurry, var port]:
        return Host.Run(folder, database, hurry == "hurry", int.Parse(port));
    case ["bench", .. var rest]:
        await Bench.Run(rest is [var seconds] ? double.Parse(seconds) : 5);
        return 0;
    case ["kills", var count, .. var rest]:
        using (var postgres = rest is ["postgres"] ? PrivatePostgres.TryStart(Console.WriteLine, lasting: true) : null)
        {
            var report = await Kills.Run(int.Parse(count), (ulong)Environment.TickCount64, postgres);
            Console.WriteLine($"{count} kills, {report.Deeds} deeds, {report.Repeats} calls sent again, {report.Faults.Count} faults");
            report.Faults.ForEach(Console.WriteLine);
            return report.Faults.Count == 0 ? 0 : 1;
        }
    case ["siege", var minutes]:
        var siege = await Siege.Run(TimeSpan.FromMinutes(double.Parse(minutes)), (ulong)Environment.TickCount64);
        Console.WriteLine($"{siege.Attacks} attacks; the player beside them waited {siege.Middle:0.0} ms for an answer, {siege.Slowest:0.0} ms once in a hundred; {siege.Faults.Count} faults");
        siege.Faults.ForEach(Console.WriteLine);
        return siege.Faults.Count == 0 ? 0 : 1;
    default:
        Console.WriteLine("""
            servicetool bench [SECONDS]              how much a service does in a second, on SQLite and PostgreSQL
            servicetool kills COUNT [postgres]       kills it while players buy and race, and looks for what is lost or doubled
            servicetool siege MINUTES                everything that a hostile caller can send, with an honest player beside it
            """);
        return 2;
}
