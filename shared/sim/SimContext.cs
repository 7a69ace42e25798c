namespace VLTShared;

/// <summary>
/// The state of one race. The simulation's static members read the context that the
/// current thread has entered, so races can run in parallel, each on its own thread.
/// </summary>
public sealed partial class SimContext
{
    [ThreadStatic] private static SimContext? _current;

    private static int _generatedSeedCount;

    /// <param name="seed">The same seed gives the same race; null takes one from the clock.</param>
    /// <param name="clock">The race's clock; null for the system time.</param>
    public SimContext(int? seed = null, TimeProvider? clock = null)
    {
        Clock = clock ?? new GameClock();
        Seed = seed ?? (int)MixBits((ulong)(Clock.GetUtcNow().Ticks + Interlocked.Increment(ref _generatedSeedCount)));
        Random = new Random((int)MixBits((ulong)Seed));
    }

    /// <exception cref="InvalidOperationException">The current thread hasn't entered a context.</exception>
    public static SimContext Current
    {
        get => _current ?? throw new InvalidOperationException(
            "No race belongs to this thread. Enter one first: using (context.Enter()) { … }");
        set => _current = value;
    }

    /// <summary>
    /// The current thread's context, or null outside races. For code that also runs outside races, such as the log.
    /// </summary>
    public static SimContext? CurrentOrNull => _current;

    /// <summary>The current race's clock, or the system clock outside races.</summary>
    public static TimeProvider CurrentClock => _current?.Clock ?? ClockOutsideRaces;
    private static readonly GameClock ClockOutsideRaces = new();

    public int Seed { get; }

    public Random Random { get; }

    public TimeProvider Clock { get; }

    /// <summary>Makes this the current thread's context until the returned scope is disposed of.</summary>
    public Scope Enter()
    {
        var scope = new Scope(_current);
        _current = this;
        return scope;
    }

    public readonly struct Scope(SimContext? previous) : IDisposable
    {
        public void Dispose() => _current = previous;
    }

    /// <summary>
    /// Mixes the bits of a seed, because similar seeds would otherwise start with similar random numbers.
    /// </summary>
    private static ulong MixBits(ulong value)
    {
        value += 0x9E3779B97F4A7C15;
        value = (value ^ (value >> 30)) * 0xBF58476D1CE4E5B9;
        value = (value ^ (value >> 27)) * 0x94D049BB133111EB;
        return value ^ (value >> 31);
    }
}
