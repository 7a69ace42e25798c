/*
 * Simulates many seeded races in parallel, keeps the best one that follows the tutorial's story to
 * its end, and saves it as a film. Each seed gets its own FirstRaceFilm, while the tally of
 * outcomes and the best film so far are shared between threads under one lock.
 */
using VLTShared;

namespace SimTool;

public sealed class FirstRaceCommand : ISimCommand
{
    public string Name => "tutorial film";
    public string Summary => "Records the first race that the game shows to new players.";
    public string Usage => """
        --tries N      races to simulate; the one that fits the story in the shortest time is used (6000)
        --out FILE     where to save it (content/tutorial/FirstRace.json)
        Run this again whenever the circuit of the first race changes.
        """;

    public int Run(Arguments arguments)
    {
        var tries = arguments.Number("tries", 6000);
        var file = arguments.Text("out", ContentFolder.Path("tutorial", "FirstRace.json"));
        arguments.RequireAllRead();

        var ends = new SortedDictionary<string, int>();
        (FirstRaceFilm Film, int Seed)? best = null;
        Parallel.For(0, tries, new ParallelOptions { MaxDegreeOfParallelism = Math.Max(1, Environment.ProcessorCount / 2) }, seed =>
        {
            var film = new FirstRaceFilm(seed);
            var end = film.Shoot() ? "told" : $"lost in \"{film.Fault}\"";
            // Guards best as well as ends, since comparing and replacing the best film must happen
            // in one go.
            lock (ends)
            {
                ends[end] = ends.GetValueOrDefault(end) + 1;
                // The lowest score wins, and each second astray costs five: 60 seconds with 2
                // astray scores 70 and loses to 68 with none. Equal scores go to the lower seed,
                // so the choice doesn't depend on which thread finishes first.
                if (film.Fault == null && (best is not { } known || (film.Seconds + 5 * film.Astray, seed).CompareTo((known.Film.Seconds + 5 * known.Film.Astray, known.Seed)) < 0)) best = (film, seed);
            }
        });
        foreach (var (end, count) in ends) Console.WriteLine($"{count,5} {end}");
        // Thrown only after the tally is printed, which shows the acts where the races were lost.
        if (best is not { } chosen) throw new CommandException("None of these races is suitable. Try again with a higher --tries.");

        Console.WriteLine($"\nRace {chosen.Seed}, {chosen.Film.Seconds:0} seconds:");
        foreach (var take in chosen.Film.Takes)
            Console.WriteLine($"{take.Seconds,5:0.0} s  {take.Act.Name,-14} first car {take.Frames[0][0].Position} to {take.Frames[^1][0].Position}, second {take.Frames[0][1].Position} to {take.Frames[^1][1].Position}");
        FirstRaceWriter.Save(FirstRaceWriter.Write(chosen.Film), file);
        Console.WriteLine(file);
        return 0;
    }
}
