/*
 * Simulates many races in parallel, one for each seed, and saves the best of those in which no
 * stage failed. Each attempt adds its outcome to a tally and compares itself with the best race so
 * far, both under one lock. After the loop, the tally and the stages of the winner are printed,
 * and the winner is converted and written. If no race qualifies, an exception ends the command
 * before the file is touched.
 */
using VLTShared;

namespace SimTool;

public sealed class RecordTutorialRaceCommand : ISimCommand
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
        var maxAttempts = arguments.Number("tries", 6000);
        var file = arguments.Text("out", ContentFolder.Path("tutorial", "FirstRace.json"));
        arguments.RejectUnreadArguments();

        // This dictionary is also the lock for "best", so neither may be used in the loop outside
        // the lock.
        var attemptCountByOutcome = new SortedDictionary<string, int>();
        (FirstRaceRecorder Film, int Seed)? best = null;
        Parallel.For(0, maxAttempts,
            new ParallelOptions { MaxDegreeOfParallelism = Math.Max(1, Environment.ProcessorCount / 2) }, seed =>
            {
                var recording = new FirstRaceRecorder(seed);
                var end = recording.TryRecord() ? "told" : $"lost in \"{recording.FailedStageName}\"";
                lock (attemptCountByOutcome)
                {
                    attemptCountByOutcome[end] = attemptCountByOutcome.GetValueOrDefault(end) + 1;
                    // The lowest score wins: 60 seconds with 2 seconds of unplanned order score 70
                    // and lose to 65 seconds with none. Equal scores go to the lower seed, so the
                    // result doesn't depend on which thread finishes first.
                    if (recording.FailedStageName == null
                        && (best is not { } previousBest
                            || (recording.Seconds + 5 * recording.SecondsWithUnplannedRaceOrder, seed)
                            .CompareTo((previousBest.Film.Seconds + 5 * previousBest.Film.SecondsWithUnplannedRaceOrder,
                                previousBest.Seed)) < 0))
                        best = (recording, seed);
                }
            });
        foreach (var (end, count) in attemptCountByOutcome) Console.WriteLine($"{count,5} {end}");
        if (best is not { } bestRecording)
            throw new CommandException("None of these races is suitable. Try again with a higher --tries.");

        Console.WriteLine($"\nRace {bestRecording.Seed}, {bestRecording.Film.Seconds:0} seconds:");
        foreach (var recordedStage in bestRecording.Film.RecordedRaceStages)
            Console.WriteLine(
                $"{recordedStage.Seconds,5:0.0} s  {recordedStage.PlannedStage.Name,-14} first car {recordedStage.Frames[0][0].Position} to {recordedStage.Frames[^1][0].Position}, second {recordedStage.Frames[0][1].Position} to {recordedStage.Frames[^1][1].Position}");
        FirstRaceScriptWriter.Save(FirstRaceScriptWriter.Convert(bestRecording.Film), file);
        Console.WriteLine(file);
        return 0;
    }
}
