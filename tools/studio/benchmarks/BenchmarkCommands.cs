/// <summary>
/// Makes the benchmarks available as commands, each of which hands the arguments left after option
/// parsing to a benchmark class and returns its result as the exit code. The commands hold no state
/// and don't check the arguments themselves. Only the motion check also passes on a random seed.
/// </summary>
public sealed class MeasureFrameTimesCommand : IStudioCommand
{
    public string Usage => "bench-frames [PLACE...]";
    public string Summary => "Measures frame times on screens and circuits.";

    public string Details => """
        home                       the home screen and screens with a car
        pages                      while screens open
        4                          twenty cars on circuit 4, dry and wet
        Without a place, measures all of them and all circuits, which takes up to ten minutes.
        """;

    /// <summary>
    /// The benchmark takes "home" and "pages" out of this list and treats what remains as circuits:
    /// "pages 4" measures opening pages, then circuit 4 in both weathers. Exit code 1 means that
    /// frames were too slow.
    /// </summary>
    public int? Run(StudioOptions options) => FrameBenchmark.Run(options.Arguments);
}

public sealed class MeasureRaceFrameTimesCommand : IStudioCommand
{
    public string Usage => "bench-race [CIRCUIT...]";
    public string Summary => "Measures frame times throughout whole races.";

    public int? Run(StudioOptions options) => RaceBenchmark.Run(options.Arguments);
}

public sealed class CheckRaceMotionCommand : IStudioCommand
{
    public string Usage => "bench-motion [KIND...]";
    public string Summary => "Checks how cars and camera move in whole races, without a display.";

    public string Details => """
        Choose "alone" or "match", "dry" or "wet", "60fps", "20fps" or "uneven", and circuits. --seed 3 gives another race.
        """;

    /// <summary>
    /// Falls back to seed 1 instead of the changing tick count behind Seed, so that runs without
    /// --seed use the same one.
    /// </summary>
    public int? Run(StudioOptions options) => RaceMotionTest.Run(options.Arguments, options.GetSeedOrDefault(1));
}

public sealed class MeasureRaceMemoryCommand : IStudioCommand
{
    public string Usage => "bench-memory [CIRCUIT...]";
    public string Summary => "Measures how much memory races use, and how much isn't freed afterwards.";

    public int? Run(StudioOptions options) => RaceMemoryBenchmark.Run(options.Arguments);
}
