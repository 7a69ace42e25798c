/*
 * Gives the simulation its frame times and time scale through static properties. The settable ones
 * read and write the TimeStepSettings of the current SimContext, so their values belong to that
 * context and not to the whole process. The others are constants and hold no state.
 */
namespace VLTShared;

/// <summary>The frame times, which the host sets at the start of each frame.</summary>
public static class SimTime
{
    /// <summary>
    /// Constant, so the difference between two readings is 0; elapsed time has to be summed from
    /// deltaTime.
    /// </summary>
    public static float time => 0;
    public static float timeSinceLevelLoad => 0;
    /// <summary>
    /// The shorter SmoothDamp overloads of the vectors read this, so it must be set before they are
    /// called.
    /// </summary>
    public static float deltaTime
    {
        get => CurrentTimeStepSettings.DeltaTime;
        set => CurrentTimeStepSettings.DeltaTime = value;
    }
    public static float fixedTime => 0;
    public static float unscaledTime => 0;
    public static float fixedUnscaledTime => 0;
    public static float unscaledDeltaTime
    {
        get => CurrentTimeStepSettings.UnscaledDeltaTime;
        set => CurrentTimeStepSettings.UnscaledDeltaTime = value;
    }
    public static float fixedUnscaledDeltaTime => 0;
    public static float fixedDeltaTime
    {
        get => CurrentTimeStepSettings.FixedDeltaTime;
        set => CurrentTimeStepSettings.FixedDeltaTime = value;
    }
    public static float maximumDeltaTime
    {
        get => CurrentTimeStepSettings.MaximumDeltaTime;
        set => CurrentTimeStepSettings.MaximumDeltaTime = value;
    }
    public static float smoothDeltaTime => 0;
    public static float maximumParticleDeltaTime
    {
        get => CurrentTimeStepSettings.MaximumParticleDeltaTime;
        set => CurrentTimeStepSettings.MaximumParticleDeltaTime = value;
    }
    /// <summary>
    /// Only stored: setting it does not rescale deltaTime.
    /// </summary>
    public static float timeScale
    {
        get => CurrentTimeStepSettings.TimeScale;
        set => CurrentTimeStepSettings.TimeScale = value;
    }
    public static int frameCount => 0;
    public static int renderedFrameCount => 0;
    public static float realtimeSinceStartup => 0;
    public static int captureFramerate
    {
        get => CurrentTimeStepSettings.ScreenCaptureFramerate;
        set => CurrentTimeStepSettings.ScreenCaptureFramerate = value;
    }
    public static bool inFixedTimeStep => false;

    /// <summary>
    /// Looked up on each access, so a change of the current context takes effect at once.
    /// </summary>
    private static TimeStepSettings CurrentTimeStepSettings => SimContext.Current.TimeStepSettings;
}

internal sealed class TimeStepSettings
{
    public float DeltaTime, UnscaledDeltaTime, FixedDeltaTime, MaximumDeltaTime, MaximumParticleDeltaTime;
    /// <summary>
    /// The other fields start at 0.
    /// </summary>
    public float TimeScale = 1;
    public int ScreenCaptureFramerate;
}

public sealed partial class SimContext
{
    /// <summary>
    /// Created with the context and not replaced later; only its fields change.
    /// </summary>
    internal TimeStepSettings TimeStepSettings { get; } = new();
}
