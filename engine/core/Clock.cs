namespace Engine;

/// <summary>
/// The time since the game was started, in seconds. It advances once
/// per frame. It isn't the time of day, for which the game has another clock.
/// </summary>
public static class Clock
{
    /// <summary>Seconds since the last frame, at most half a second, times <see cref="Scale"/>.</summary>
    public static float Delta => World.Current.Clock.Delta;

    /// <summary><see cref="Delta"/>, but never more than 1/15 s, so that nothing jumps after a long frame.</summary>
    public static float CappedDelta => Math.Min(World.Current.Clock.Delta, 1 / 15f);

    /// <summary>
    /// The real seconds since the last frame, without limit or scale. Use it for
    /// everything that goes on during a long frame, such as other players and servers.
    /// </summary>
    public static float RealDelta => World.Current.Clock.RealDelta;

    /// <summary>The seconds since the game was started, as a sum of <see cref="Delta"/>.</summary>
    public static double Time => World.Current.Clock.Time;

    public static double RealTime => World.Current.Clock.RealTime;

    public static long FrameNumber => World.Current.Clock.FrameNumber;

    public static float Scale
    {
        get => World.Current.Clock.Scale;
        set => World.Current.Clock.Scale = value;
    }
}

internal sealed class FrameClock
{
    private const float MaxDeltaSeconds = .5f;

    public float Delta, RealDelta, Scale = 1, InterpolationFactor = 1;
    public double Time, RealTime;
    public long FrameNumber;

    public void Advance(float seconds)
    {
        RealDelta = seconds;
        Delta = Math.Min(seconds, MaxDeltaSeconds) * Scale;
        RealTime += seconds;
        Time += Delta;
        FrameNumber++;
        InterpolationFactor = 1;
    }
}
