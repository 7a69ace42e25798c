/// <summary>
/// The objects of one run of the game. The static names (<c>Localisation</c>, <c>RandomUtility</c>, ...) use
/// those of their thread, so that tests can run in parallel. Each area adds its own objects in its own file.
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

    public static bool Exist => _current != null;

    public GameClock Clock { get; } = clock ?? new GameClock();

    private SimContext _simulation = new(seed, clock);

    /// <summary>
    /// The objects behind the simulation's static names: balance data from the start of the run, later
    /// also the player's current race. Each race gets a new one, so that nothing is left of the last race.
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
    /// The random numbers for the field, the weather and the luck of races. Pages and pictures must not
    /// use them: they draw numbers in every frame, and how many frames there are depends on the machine.
    /// </summary>
    public Random RaceRandom => field ??= new(~Seed);
}
