/// <summary>Lets the game's clock pass with the frames, so that a film waits for a race without anybody waiting for the film.</summary>
public sealed class FilmClock : Component
{
    public static void Start()
    {
        var clock = Services.Current.Clock;
        clock.Hold(clock.GetUtcNow());
        new Node("Film clock").Add<FilmClock>();
    }

    protected override void OnFrame() => Services.Current.Clock.Move(TimeSpan.FromSeconds(Clock.RealDelta));
}

/// <summary>Lets no frame pass before its time, for films in which others play along.</summary>
public sealed class RealTime : Component
{
    private readonly System.Diagnostics.Stopwatch _watch = System.Diagnostics.Stopwatch.StartNew();
    private readonly ManualResetEventSlim _pause = new();
    private double _passed;

    public static void Start() => new Node("Real time").Add<RealTime>();

    protected override void OnFrame()
    {
        _passed += Clock.RealDelta;
        var ahead = _passed - _watch.Elapsed.TotalSeconds;
        if (ahead > 0) _pause.Wait(TimeSpan.FromSeconds(ahead));
        // What a picture took is not made up for.
        else _passed -= ahead;
    }

    protected override void OnRemove() => _pause.Dispose();
}
