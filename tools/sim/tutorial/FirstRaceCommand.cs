using Career;
using VLTShared;

namespace SimTool;

public sealed class FirstRaceCommand : ISimCommand
{
    public string Name => "tutorial film";
    public string Summary => "Drives the first race of every newcomer and writes it down for the game to show.";
    public string Usage => "--tries N      how many races to drive before the best one is taken (400)";

    public int Run(Arguments arguments)
    {
        var tries = arguments.Number("tries", 400);
        var trace = arguments.Number("trace", -1);
        arguments.RequireAllRead();
        if (trace >= 0) { Console.WriteLine(new FirstRaceFilm(trace) { Trace = true }.Shoot()); return 0; }
        var faults = new Dictionary<string, int>();
        Parallel.For(0, tries, new ParallelOptions { MaxDegreeOfParallelism = 3 }, seed =>
        {
            var film = new FirstRaceFilm(seed);
            var good = film.Shoot();
            lock (faults)
            {
                var fault = good ? "good" : film.Fault!;
                faults[fault.Split(':')[0]] = faults.GetValueOrDefault(fault.Split(':')[0]) + 1;
                if (good || film.Takes.Count >= 5)
                    Console.WriteLine($"{seed} {fault} {film.Takes.Sum(take => take.Seconds):0}  {string.Join("  ", film.Takes.Select(take => $"{take.Act.Name} {take.Seconds:0.0} {string.Join("", take.After)}"))}");
            }
        });
        foreach (var (fault, count) in faults.OrderByDescending(entry => entry.Value)) Console.WriteLine($"{count,5} {fault}");
        return 0;
    }
}
