namespace VLTShared;

/// <summary>The frame times, which the host sets at the start of each frame.</summary>
public static class SimTime
{
    public static float time => 0;
    public static float timeSinceLevelLoad => 0;
    public static float deltaTime { get => CurrentFrameTimeSettings.DeltaTime; set => CurrentFrameTimeSettings.DeltaTime = value; }
    public static float fixedTime => 0;
    public static float unscaledTime => 0;
    public static float fixedUnscaledTime => 0;
    public static float unscaledDeltaTime { get => CurrentFrameTimeSettings.UnscaledDeltaTime; set => CurrentFrameTimeSettings.UnscaledDeltaTime = value; }
    public static float fixedUnscaledDeltaTime => 0;
    public static float fixedDeltaTime { get => CurrentFrameTimeSettings.FixedDeltaTime; set => CurrentFrameTimeSettings.FixedDeltaTime = value; }
    public static float maximumDeltaTime { get => CurrentFrameTimeSettings.MaximumDeltaTime; set => CurrentFrameTimeSettings.MaximumDeltaTime = value; }
    public static float smoothDeltaTime => 0;
    public static float maximumParticleDeltaTime { get => CurrentFrameTimeSettings.MaximumParticleDeltaTime; set => CurrentFrameTimeSettings.MaximumParticleDeltaTime = value; }
    public static float timeScale { get => CurrentFrameTimeSettings.TimeScale; set => CurrentFrameTimeSettings.TimeScale = value; }
    public static int frameCount => 0;
    public static int renderedFrameCount => 0;
    public static float realtimeSinceStartup => 0;
    public static int captureFramerate { get => CurrentFrameTimeSettings.ScreenCaptureFramerate; set => CurrentFrameTimeSettings.ScreenCaptureFramerate = value; }
    public static bool inFixedTimeStep => false;

    private static FrameTimeSettings CurrentFrameTimeSettings => SimContext.Current.FrameTimeSettings;
}

internal sealed class FrameTimeSettings
{
    public float DeltaTime, UnscaledDeltaTime, FixedDeltaTime, MaximumDeltaTime, MaximumParticleDeltaTime;
    public float TimeScale = 1;
    public int ScreenCaptureFramerate;
}

public sealed partial class SimContext
{
    internal FrameTimeSettings FrameTimeSettings { get; } = new();
}
