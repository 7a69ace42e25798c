/// <summary>
/// The objects that belong to one run of the game. Static classes such as
/// <c>Localisation</c> and <c>RandomUtility</c> use those of the current thread, so
/// that tests can run in parallel. Each area adds its own objects in a file of its own.
/// </summary>
public sealed partial class Services(GameClock? clock = null, int? seed = null)
{
    [ThreadStatic] private static Services? _current;

    public static Services Current
    {
        get => _current ?? throw new InvalidOperationException(
            "No game runs on this thread. Start one with Services.Current = new Services().");
        set
        {
            _current = value;
            SimContext.Current = value.Simulation;
        }
    }

    public static bool HasCurrent => _current != null;

    public GameClock Clock { get; } = clock ?? new GameClock();

    private SimContext _simulation = new(seed, clock);

    /// <summary>
    /// The objects that the simulation's static classes use: at first the balancing data, later also the
    /// player's current race. Each race gets a new context, so that nothing is left of the previous race.
    /// </summary>
    public SimContext Simulation
    {
        get => _simulation;
        set => SimContext.Current = _simulation = value;
    }

    private int Seed { get; } = seed ?? (clock ?? new GameClock()).UtcNow.Ticks.GetHashCode();

    /// <summary>The random numbers of this run. The same seed repeats the run.</summary>
    public Random Random => field ??= new(Seed);

    /// <summary>
    /// The random numbers for the starting field, the weather and chance events in races. Don't use them for anything
    /// that is drawn: the number of frames depends on the machine, so the same seed would no longer repeat the race.
    /// </summary>
    public Random RaceRandom => field ??= new(~Seed);
}
