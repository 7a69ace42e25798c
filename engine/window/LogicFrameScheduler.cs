namespace Engine;

/// <summary>
/// Decides when a logic frame is due: 30 times a second, while frames are drawn as often as the display can show them.
/// </summary>
internal struct LogicFrameScheduler
{
    public const float LogicFrameSeconds = 1 / 30f;

    private float _unprocessedSeconds;

    /// <param name="seconds">The seconds since the last drawn frame.</param>
    /// <returns>
    /// The length in seconds of the logic frame that is due before the next frame is drawn; null if none is.
    /// </returns>
    public float? Pass(float seconds)
    {
        _unprocessedSeconds += seconds;
        if (_unprocessedSeconds < LogicFrameSeconds * 0.98f) return null;
        // If the machine is too slow for 30 logic frames a second,
        // make them longer instead, so that they don't pile up.
        var step = Math.Max(LogicFrameSeconds, seconds);
        _unprocessedSeconds -= step;
        return step;
    }

    /// <summary>
    /// Where to draw a moving object between its positions in the last two logic frames, from 0 for the earlier
    /// one to 1 for the later one. It is always drawn where it was 1/30 s ago, however long the last logic
    /// frame was. If the delay changed with the length of the logic frames, the object would stop and jump.
    /// </summary>
    /// <param name="last">The length of the last logic frame in seconds.</param>
    public readonly float GetProgressBetweenLogicFrames(float last) =>
        Math.Clamp(1 - (LogicFrameSeconds - _unprocessedSeconds) / last, 0, 1);
}
