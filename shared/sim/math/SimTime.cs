namespace VLTShared;

/// <summary>The frame times, which the host sets at the start of each frame.</summary>
public static class SimTime
{
    public static float time => 0;
    public static float timeSinceLevelLoad => 0;
    public static float deltaTime { get => CurrentFrameTimes.DeltaTime; set => CurrentFrameTimes.DeltaTime = value; }
    public static float fixedTime => 0;
    public static float unscaledTime => 0;
    public static float fixedUnscaledTime => 0;
    public static float unscaledDeltaTime { get => CurrentFrameTimes.UnscaledDeltaTime; set => CurrentFrameTimes.UnscaledDeltaTime = value; }
    public static float fixedUnscaledDeltaTime => 0;
    public static float fixedDeltaTime { get => CurrentFrameTimes.FixedDeltaTime; set => CurrentFrameTimes.FixedDeltaTime = value; }
    public static float maximumDeltaTime { get => CurrentFrameTimes.MaximumDeltaTime; set => CurrentFrameTimes.MaximumDeltaTime = value; }
    public static float smoothDeltaTime => 0;
    public static float maximumParticleDeltaTime { get => CurrentFrameTimes.MaximumParticleDeltaTime; set => CurrentFrameTimes.MaximumParticleDeltaTime = value; }
    public static float timeScale { get => CurrentFrameTimes.TimeScale; set => CurrentFrameTimes.TimeScale = value; }
    public static int frameCount => 0;
    public static int renderedFrameCount => 0;
    public static float realtimeSinceStartup => 0;
    public static int captureFramerate { get => CurrentFrameTimes.CaptureFramerate; set => CurrentFrameTimes.CaptureFramerate = value; }
    public static bool inFixedTimeStep => false;

    private static FrameTimes CurrentFrameTimes => SimContext.Current.FrameTimes;
}

internal sealed class FrameTimes
{
    public float DeltaTime, UnscaledDeltaTime, FixedDeltaTime, MaximumDeltaTime, MaximumParticleDeltaTime;
    public float TimeScale = 1;
    public int CaptureFramerate;
}

public sealed partial class SimContext
{
    internal FrameTimes FrameTimes { get; } = new();
}
