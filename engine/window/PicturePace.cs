namespace Engine;

/// <summary>Decides when a logic frame is due: 30 times a second, while pictures come as often as the display wants them.</summary>
internal struct PicturePace
{
    public const float LogicFrame = 1 / 30f;

    private float _waiting;

    /// <param name="seconds">Since the last picture.</param>
    /// <returns>The length in seconds of the logic frame that is due before this picture; null if none is.</returns>
    public float? Pass(float seconds)
    {
        _waiting += seconds;
        if (_waiting < LogicFrame * 0.98f) return null;
        // A machine that cannot keep up gets longer frames, never a backlog.
        var step = Math.Max(LogicFrame, seconds);
        _waiting -= step;
        return step;
    }

    /// <summary>
    /// How far this picture stands between the last two logic frames, 0 to 1. It is always
    /// 1/30 s late, however long the last frame was: otherwise what moves would stop and leap.
    /// </summary>
    /// <param name="last">Seconds of the last logic frame.</param>
    public readonly float Blend(float last) => Math.Clamp(1 - (LogicFrame - _waiting) / last, 0, 1);
}
