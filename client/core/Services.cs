/// <summary>
/// All that lives as long as one run of the game. The static names (<c>Localisation</c>, <c>RandomUtility</c>, ...)
/// answer from the one of their thread, so tests run side by side. Each area adds what it owns in its own file.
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
    /// What the simulation's static names answer from: balance data from the start of the run on, later the player's own
    /// race. Each race brings a fresh one, so nothing of the last race is left in it.
    /// </summary>
    public SimContext Simulation
    {
        get => _simulation;
        set => SimContext.Current = _simulation = value;
    }

    private int Seed { get; } = seed ?? (clock ?? new GameClock()).UtcNow.Ticks.GetHashCode();

    /// <summary>The run's chance. The same seed repeats the run.</summary>
    public Random Random => field ??= new(Seed);

    /// <summary>
    /// Draws the field, the weather and the luck of races. Pages and pictures draw from the other one with every frame that
    /// passes, and how many do depends on the machine.
    /// </summary>
    public Random RaceRandom => field ??= new(~Seed);
}
