namespace Engine;

/// <summary>The quality of the 3D picture: 0 low, 1 medium, 2 high, 3 very high.</summary>
public static class Quality
{
    public static int Level
    {
        get => World.Current.QualityLevel;
        set => World.Current.QualityLevel = Math.Clamp(value, 0, 3);
    }

    /// <summary>
    /// What is left out of the picture because frames have been slow. 1: reflections.
    /// 2: also the finest levels of detail. 3: also distant trees and the like. 4:
    /// also sun shadows, so that only the soft dark patches under the cars remain.
    /// </summary>
    public static int DetailReductionLevel => World.Current.QualityGovernor.Level;

    /// <summary>
    /// Whether everything is drawn in full size and detail, however
    /// slow that is. Set while the game measures how fast it can draw.
    /// </summary>
    public static bool IsFullDetailForced
    {
        get => World.Current.IsFullDetailForced;
        set => World.Current.IsFullDetailForced = value;
    }

    /// <summary>For how many seconds in a row frames have been too slow.</summary>
    public static float SecondsWithOnlySlowFrames => World.Current.QualityGovernor.SecondsWithOnlySlowFrames;

    internal static int ShadowMapSize => Level switch { 0 => 768, 1 => 1024, 3 => 4096, _ => 2048 };

    internal static (int Width, int Height) GetReflectionTextureSize(int width, int height) => Level switch
    {
        0 => (0, 0),
        _ when DetailReductionLevel >= 1 => (0, 0),
        1 => (512, 288),
        _ => (width / 2, height / 2),
    };

    /// <summary>The width and height of the 3D picture, as a share of the window's.</summary>
    /// <param name="hasAntialiasedObject">Whether the camera asks for smooth edges.</param>
    internal static float Scale(int height, bool hasAntialiasedObject)
    {
        var scale = Level switch
        {
            0 => Math.Min(1, 720f / height),
            1 => Math.Min(1, 1080f / height),
            3 => 1.5f,
            _ => 1,
        };
        if (IsFullDetailForced) return scale;
        var scaler = World.Current.ResolutionScaler;
        return scale * (hasAntialiasedObject ? scaler.ResolutionScaleWithAntialiasing : scaler.Scale);
    }

    /// <summary>
    /// Whether frames are fast enough to smooth the edges of the object in
    /// <see cref="Camera.AntialiasedObjectBounds"/>. Without a graphics card,
    /// smoothing the edges of one car takes a third of the time for the whole picture.
    /// </summary>
    internal static bool HasTimeForSmoothEdges =>
        IsFullDetailForced || World.Current.ResolutionScaler.HasTimeForSmoothEdges;

    /// <summary>How far away instanced objects are still drawn, compared with medium quality.</summary>
    internal static float DrawDistanceFactor => Level switch { 0 => 0.5f, 1 => 1, 2 => 1.7f, _ => 4 }
        * (DetailReductionLevel >= 3 ? 0.5f : 1);
}

/// <summary>
/// Reduces the resolution of the 3D picture while frames take long. Only if that isn't enough, shadows
/// and other details are left out of the picture. The interface keeps the full resolution of the window.
/// </summary>
internal sealed class ResolutionScaler
{
    private const float Slow = 0.025f,
        Fast = 0.0185f,
        MaxFrameSeconds = 0.25f,
        SecondsBeforeResolutionRaise = 4,
        MaxSecondsBeforeResolutionRaise = 60;
    private static readonly float[] ResolutionScales = [1, 0.88f, 0.78f, 0.7f];

    private int _scaleIndex;
    private float _averageFrameSeconds,
        _secondsSinceScaleChange,
        _secondsBeforeResolutionRaise = SecondsBeforeResolutionRaise;
    private bool _wasResolutionRaised;

    public float Scale => ResolutionScales[_scaleIndex];

    /// <summary>
    /// The resolution scale for cameras that ask for smooth edges. If frames are slow, such a
    /// camera first stops smoothing edges. Only if that isn't enough, its resolution is reduced.
    /// </summary>
    public float ResolutionScaleWithAntialiasing => ResolutionScales[Math.Max(0, _scaleIndex - 1)];
    public bool HasTimeForSmoothEdges => _scaleIndex == 0;

    /// <summary>Whether frames take so long that there is no time for extra work.</summary>
    public bool HasNoSpareFrameTime => _averageFrameSeconds > Fast;

    /// <param name="displayRefreshInterval">
    /// The time between two refreshes of the display, in seconds. No
    /// frame can be shorter than that, however low its resolution is.
    /// </param>
    public void Count(float seconds, float displayRefreshInterval)
    {
        // Ignore very long frames: they come from loading, not from drawing.
        if (seconds > MaxFrameSeconds) return;
        _averageFrameSeconds += (seconds - _averageFrameSeconds) * 0.2f;
        _secondsSinceScaleChange += seconds;
        if (_averageFrameSeconds > Math.Max(Slow, displayRefreshInterval * 1.2f) && _secondsSinceScaleChange > 0.2f
            && _scaleIndex < ResolutionScales.Length - 1)
        {
            // If the resolution has to be reduced soon after it was raised, wait
            // longer before raising it again, otherwise it would keep changing.
            if (_wasResolutionRaised)
                _secondsBeforeResolutionRaise = _secondsSinceScaleChange < SecondsBeforeResolutionRaise
                    ? Math.Min(_secondsBeforeResolutionRaise * 2, MaxSecondsBeforeResolutionRaise)
                    : SecondsBeforeResolutionRaise;
            Step(1);
        }
        else if (_averageFrameSeconds < Math.Max(Fast, displayRefreshInterval * 1.1f)
            && _secondsSinceScaleChange > _secondsBeforeResolutionRaise && _scaleIndex > 0)
            Step(-1);
    }

    private void Step(int by)
    {
        _scaleIndex += by;
        _secondsSinceScaleChange = 0;
        _wasResolutionRaised = by < 0;
    }
}

/// <summary>Measures how long frames take and decides what to leave out of the 3D picture.</summary>
internal sealed class RenderQualityGovernor
{
    private const float Slow = 1 / 28f, Fast = 0.018f;
    private float _secondsSinceLevelChange, _secondsWithOnlyFastFrames;

    public int Level { get; private set; }
    public float SecondsWithOnlySlowFrames { get; private set; }

    public void Count(float seconds, float refreshInterval)
    {
        SecondsWithOnlySlowFrames = seconds > Slow ? SecondsWithOnlySlowFrames + seconds : 0;
        _secondsWithOnlyFastFrames =
            seconds < Math.Max(Fast, refreshInterval * 1.05f) ? _secondsWithOnlyFastFrames + seconds : 0;
        _secondsSinceLevelChange += seconds;
        if (Math.Min(SecondsWithOnlySlowFrames, _secondsSinceLevelChange) > 0.3f && Level < 4)
            Step(1);
        else if (_secondsWithOnlyFastFrames > 4 && Level > 0) Step(-1);
    }

    public void Reset()
    {
        Level = 0;
        SecondsWithOnlySlowFrames = _secondsSinceLevelChange = _secondsWithOnlyFastFrames = 0;
    }

    private void Step(int by)
    {
        Level += by;
        _secondsSinceLevelChange = _secondsWithOnlyFastFrames = 0;
    }
}
