/*
 * Times headless races in one process and prints speed, step cost and allocations as a table or as
 * JSON. Run goes through cold, warm-up, single-core and parallel phases, and their order matters
 * because each phase relies on how much code the earlier ones have already got compiled.
 * MeasureRace does the work in each phase, but only the single-core phase keeps its results,
 * summed into one Measurement.
 */
using System.Diagnostics;
using VLTShared;

namespace SimTool;

public sealed class SimulationBenchmarkCommand : ISimCommand
{
    private const int Races = 50;
    private const int RacesMeasuredBeforeWarmUp = 10;

    /// <summary>How many races a new process needs until all code that runs often has been fully optimised.</summary>
    private const int WarmUpRaceCount = 60;

    public string Name => "bench";
    public string Summary => "Measures how many races a second this machine simulates, on one core and on all.";
    public string Usage => """
        --json     firstRaceSeconds, racesPerSecondCold, racesPerSecond, racesPerSecondAllCores, nsPerCarStep and more
        Always simulates the same races: circuit 4, layout 0, dry, ten laps, seeds 1 to 50. The first ten count as cold,
        those after the first sixty as warm. For one core, processor time is measured, so that other programs hardly matter.
        """;

    public int Run(Arguments arguments)
    {
        var shouldPrintJson = arguments.Flag("json");
        arguments.RejectUnreadArguments();

        // Must come before any race, as the first one also pays for loading and compiling code.
        // The start isn't reset after that race, so the cold figure covers all ten races including
        // the first.
        var start = ProcessorSeconds;
        MeasureRace(1000);
        var firstRaceProcessorSeconds = ProcessorSeconds - start;
        for (var i = 1; i < RacesMeasuredBeforeWarmUp; i++) MeasureRace(1000 + i);
        var coldStartSeconds = ProcessorSeconds - start;
        for (var i = RacesMeasuredBeforeWarmUp; i < WarmUpRaceCount; i++) MeasureRace(1000 + i);

        // This total includes setting up the races, so racesPerSecond does too. The step figures
        // below use only RunSeconds.
        start = ProcessorSeconds;
        var oneCoreMeasurement = new Measurement();
        for (var seed = 1; seed <= Races; seed++) oneCoreMeasurement += MeasureRace(seed);
        var sequentialRunSeconds = ProcessorSeconds - start;

        // Runs only half as many races per core as in the measurement with a single core, to save time.
        var cores = Environment.ProcessorCount;
        var stopwatch = Stopwatch.StartNew();
        // With 8 cores this runs 200 races, and the remainder maps them to seeds 1 to 50, four
        // times each. Elapsed time is needed here, because processor time adds up over all threads
        // and would hide the gain from running in parallel.
        Parallel.For(0, Races * cores / 2, new ParallelOptions { MaxDegreeOfParallelism = cores },
            i => MeasureRace(1 + i % Races));
        var parallelRunSeconds = stopwatch.Elapsed.TotalSeconds;

        // Usage lists some of these names for the JSON output, so rename them in both places. Two
        // seconds for 100,000 steps would be 20,000 ns a step, which nsPerCarStep then divides by
        // the maximum number of vehicles.
        var result = new
        {
            firstRaceSeconds = Math.Round(firstRaceProcessorSeconds, 2),
            racesPerSecondCold = Math.Round(RacesMeasuredBeforeWarmUp / coldStartSeconds, 2),
            racesPerSecond = Math.Round(Races / sequentialRunSeconds, 2),
            racesPerSecondAllCores = Math.Round(Races * cores / 2 / parallelRunSeconds, 2),
            cores,
            stepsPerSecond = Math.Round(oneCoreMeasurement.StepCount / oneCoreMeasurement.RunSeconds),
            nsPerCarStep = Math.Round(oneCoreMeasurement.RunSeconds * 1e9 / oneCoreMeasurement.StepCount
                / VehicleManager.maxVehicleCount),
            bytesPerStep = Math.Round((double)oneCoreMeasurement.AllocatedBytes / oneCoreMeasurement.StepCount, 1),
            setupMs = Math.Round(oneCoreMeasurement.SetupSeconds * 1000 / Races, 1),
        };
        if (shouldPrintJson)
        {
            Console.WriteLine(Json.Write(result));
            return 0;
        }
        Console.WriteLine($"""
            cold        {result.racesPerSecondCold,8:0.00} races/s   {result.firstRaceSeconds,10:0.00} s for the first
            warm        {result.racesPerSecond,8:0.00} races/s   {result.stepsPerSecond,10:0} steps/s
            {cores} cores     {result.racesPerSecondAllCores,8:0.00} races/s   {result.racesPerSecondAllCores / result.racesPerSecond,10:0.0} times as many
            per car and step  {result.nsPerCarStep:0} ns
            per step          {result.bytesPerStep} bytes allocated
            set-up            {result.setupMs} ms
            """);
        return 0;
    }

    /// <summary>
    /// Covers all threads of the process, so the times that MeasureRace returns from the parallel
    /// phase would include other races; they are discarded there.
    /// </summary>
    private static double ProcessorSeconds => Environment.CpuUsage.TotalTime.TotalSeconds;

    private static Measurement MeasureRace(int seed)
    {
        var start = ProcessorSeconds;
        var race = new HeadlessRace(new RaceDefinition(Circuit.ECircuit.Tondela) { Laps = 10 },
            new TeamGeneratorOptions(), seed);
        var setup = ProcessorSeconds - start;

        start = ProcessorSeconds;
        // Counts only what this thread allocates, and starts after the set-up so that bytesPerStep
        // covers just the run.
        var allocatedBytesAtStart = GC.GetAllocatedBytesForCurrentThread();
        race.RunToEnd();
        return new(setup, ProcessorSeconds - start, race.StepCount,
            GC.GetAllocatedBytesForCurrentThread() - allocatedBytesAtStart);
    }

    private readonly record struct Measurement(
        double SetupSeconds,
        double RunSeconds,
        long StepCount,
        long AllocatedBytes)
    {
        /// <summary>
        /// Adds up totals rather than averages, so that a race with more steps weighs more in the
        /// figures per step.
        /// </summary>
        public static Measurement operator +(Measurement a, Measurement b) =>
            new(a.SetupSeconds + b.SetupSeconds, a.RunSeconds + b.RunSeconds, a.StepCount + b.StepCount,
                a.AllocatedBytes + b.AllocatedBytes);
    }
}
