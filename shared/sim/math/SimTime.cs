namespace VLTShared;

/// <summary>The frame times, which the host sets at the start of each frame.</summary>
public static class SimTime
{
    public static float time => 0;
    public static float timeSinceLevelLoad => 0;
    public static float deltaTime { get => Times.DeltaTime; set => Times.DeltaTime = value; }
    public static float fixedTime => 0;
    public static float unscaledTime => 0;
    public static float fixedUnscaledTime => 0;
    public static float unscaledDeltaTime { get => Times.UnscaledDeltaTime; set => Times.UnscaledDeltaTime = value; }
    public static float fixedUnscaledDeltaTime => 0;
    public static float fixedDeltaTime { get => Times.FixedDeltaTime; set => Times.FixedDeltaTime = value; }
    public static float maximumDeltaTime { get => Times.MaximumDeltaTime; set => Times.MaximumDeltaTime = value; }
    public static float smoothDeltaTime => 0;
    public static float maximumParticleDeltaTime { get => Times.MaximumParticleDeltaTime; set => Times.MaximumParticleDeltaTime = value; }
    public static float timeScale { get => Times.TimeScale; set => Times.TimeScale = value; }
    public static int frameCount => 0;
    public static int renderedFrameCount => 0;
    public static float realtimeSinceStartup => 0;
    public static int captureFramerate { get => Times.CaptureFramerate; set => Times.CaptureFramerate = value; }
    public static bool inFixedTimeStep => false;

    private static FrameTimes Times => SimContext.Current.FrameTimes;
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
