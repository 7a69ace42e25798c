/// <summary>
/// Moves the game's clock by the length of each frame instead of in real time. A test
/// script that waits for a race then takes only as long as drawing the frames.
/// </summary>
public sealed class FrameDrivenClock : Component
{
    /// <param name="shouldRoundStartTime">
    /// Whether to start the clock at a multiple of ten seconds, so that a test script
    /// always begins at the same second, however long the game took to open.
    /// </param>
    public static void Start(bool shouldRoundStartTime = false)
    {
        var clock = Services.Current.Clock;
        var step = TimeSpan.FromSeconds(10);
        var now = clock.GetUtcNow();
        clock.Hold(shouldRoundStartTime ? now.AddTicks(step.Ticks - now.Ticks % step.Ticks) : now);
        new Node("Film clock").Add<FrameDrivenClock>();
    }

    protected override void OnFrame() => Services.Current.Clock.ShiftTime(TimeSpan.FromSeconds(Clock.RealDelta));
}

/// <summary>Makes the frames run in real time, for test scripts in which other players take part.</summary>
public sealed class RealTimePacer
{
    private readonly System.Diagnostics.Stopwatch _stopwatch = System.Diagnostics.Stopwatch.StartNew();
    private readonly ManualResetEventSlim _neverSetEvent = new();
    private TimeSpan _lastFrameTime;

    public static void Start() => World.Current.FrameLengthAdjuster = new RealTimePacer().WaitAndMeasureFrameSeconds;

    private float WaitAndMeasureFrameSeconds(float seconds)
    {
        var timeToWait = _lastFrameTime + TimeSpan.FromSeconds(seconds) - _stopwatch.Elapsed;
        if (timeToWait > TimeSpan.Zero) _neverSetEvent.Wait(timeToWait);
        var previousFrameTime = _lastFrameTime;
        var now = _stopwatch.Elapsed;
        _lastFrameTime = now;
        return (float)(now - previousFrameTime).TotalSeconds;
    }
}
