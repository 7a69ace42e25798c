namespace VLTShared;

/// <summary>
/// All that one race keeps. The static names of the simulation answer from the context that the current thread has
/// entered, so races run side by side, each on its own thread.
/// </summary>
public sealed partial class SimContext
{
    [ThreadStatic] private static SimContext? _current;

    private static int _seedsDrawn;

    /// <param name="seed">The same seed gives the same race; null takes one from the clock.</param>
    /// <param name="clock">Null for the machine's own time.</param>
    public SimContext(int? seed = null, TimeProvider? clock = null)
    {
        Clock = clock ?? new GameClock();
        Seed = seed ?? (int)Mix((ulong)(Clock.GetUtcNow().Ticks + Interlocked.Increment(ref _seedsDrawn)));
        Random = new Random((int)Mix((ulong)Seed));
    }

    /// <exception cref="InvalidOperationException">This thread has entered no context.</exception>
    public static SimContext Current
    {
        get => _current ?? throw new InvalidOperationException(
            "No race belongs to this thread. Enter one first: using (context.Enter()) { … }");
        set => _current = value;
    }

    /// <summary>For code that also runs where there is no race, such as the log and the message codecs.</summary>
    public static SimContext? CurrentOrNone => _current;

    /// <summary>The race's clock, or the machine's where there is no race.</summary>
    public static TimeProvider ClockHere => _current?.Clock ?? OutsideRaces;
    private static readonly GameClock OutsideRaces = new();

    public int Seed { get; }

    public Random Random { get; }

    public TimeProvider Clock { get; }

    /// <summary>Makes this the thread's race until the scope is disposed; then the one before is back.</summary>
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

    /// <summary>Spreads neighbouring seeds, with which the generator would otherwise start on neighbouring numbers.</summary>
    private static ulong Mix(ulong value)
    {
        value += 0x9E3779B97F4A7C15;
        value = (value ^ (value >> 30)) * 0xBF58476D1CE4E5B9;
        value = (value ^ (value >> 27)) * 0x94D049BB133111EB;
        return value ^ (value >> 31);
    }
}
