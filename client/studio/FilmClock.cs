/// <summary>
/// Moves the game's clock with the frames instead of in real time, so
/// that a film that waits for a race takes only as long as its frames.
/// </summary>
public sealed class FilmClock : Component
{
    /// <param name="repeats">
    /// Whether to begin at a full ten seconds, so that a film always begins at the same time, however long the game took to open.
    /// </param>
    public static void Start(bool repeats = false)
    {
        var (clock, step) = (Services.Current.Clock, TimeSpan.FromSeconds(10));
        var now = clock.GetUtcNow();
        clock.Hold(repeats ? now.AddTicks(step.Ticks - now.Ticks % step.Ticks) : now);
        new Node("Film clock").Add<FilmClock>();
    }

    protected override void OnFrame() => Services.Current.Clock.Move(TimeSpan.FromSeconds(Clock.RealDelta));
}

/// <summary>Runs the frames in real time, for films in which other players take part.</summary>
public sealed class RealTime
{
    private readonly System.Diagnostics.Stopwatch _watch = System.Diagnostics.Stopwatch.StartNew();
    private readonly ManualResetEventSlim _pause = new();
    private TimeSpan _last;

    public static void Start() => World.Current.Pace = new RealTime().Wait;

    private float Wait(float seconds)
    {
        var early = _last + TimeSpan.FromSeconds(seconds) - _watch.Elapsed;
        if (early > TimeSpan.Zero) _pause.Wait(early);
        var (before, now) = (_last, _watch.Elapsed);
        _last = now;
        return (float)(now - before).TotalSeconds;
    }
}
