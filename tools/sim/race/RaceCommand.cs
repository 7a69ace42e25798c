/*
 * Turns the arguments into a setup, runs the race to its end while a RaceRecorder gathers events,
 * and prints both through a RaceReport. The recorder is needed because the finished race alone
 * doesn't tell which passes and boosts happened on the way.
 */
using System.Diagnostics;

namespace SimTool;

public sealed class RaceCommand : ISimCommand
{
    public string Name => "race";
    public string Summary => "Runs a race and prints its grid, laps, stops, overtakes and classification.";
    public string Usage => $"""
        {RaceCommandLineOptions.Usage}
        --seed N                   random seed: the same seed gives the same race (1)
        --lap-times                prints every lap time of every car
        """;

    public int Run(Arguments arguments)
    {
        var setup = arguments.ReadRaceSetup(out var mode);
        var seed = arguments.Number("seed", 1);
        var shouldPrintLapTimes = arguments.Flag("lap-times");
        // Must follow the last read, or an option that is read later would be rejected.
        arguments.RejectUnreadArguments();

        var stopwatch = Stopwatch.StartNew();
        var race = RaceMode.Start(setup, mode, seed);
        // Created before the race runs, because its constructor takes the grid from the current
        // standings.
        var recorder = new RaceRecorder(race);
        race.RunToEnd(() =>
        {
            RaceMode.LetTeamsVoteForBoostedCar(race);
            recorder.Update();
        });
        stopwatch.Stop();

        // The context stays entered until the method returns, so the whole report is printed
        // inside it.
        using var _ = race.Context.Enter();
        var report = new RaceReport(race, recorder);
        Console.WriteLine(TerminalColours.FormatBold($"\n{setup.DescribeSetup(race.Session.lapCount)}")
            + TerminalColours.FormatFaint($"   seed {seed}, computed in {stopwatch.Elapsed.TotalSeconds:0.00} s\n"));
        report.PrintGrid();
        report.PrintLaps();
        report.PrintRaceEvents();
        if (shouldPrintLapTimes) report.PrintLapTimes();
        report.PrintClassification();
        report.PrintSummary();
        // Logged problems go to the error stream and leave the exit code at 0.
        foreach (var problem in race.LoggedProblems) Console.Error.WriteLine(problem);
        return 0;
    }
}
