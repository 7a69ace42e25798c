namespace Engine;

/// <summary>Logic frames at 30 a second below pictures that come as often as the display wants them.</summary>
internal struct PicturePace
{
    public const float LogicFrame = 1 / 30f;

    private float _waiting;

    /// <param name="seconds">Since the last picture.</param>
    /// <returns>How long the logic frame is that is due before this one; none while the last one still serves.</returns>
    public float? Pass(float seconds)
    {
        _waiting += seconds;
        if (_waiting < LogicFrame * 0.98f) return null;
        // A machine that cannot keep up gets longer frames, never a backlog.
        var step = Math.Max(LogicFrame, seconds);
        _waiting -= step;
        return step;
    }

    /// <summary>The picture is one usual frame late, however long the last one was: else what moves would stop and leap.</summary>
    /// <param name="last">Seconds of the last logic frame.</param>
    public readonly float Blend(float last) => Math.Clamp(1 - (LogicFrame - _waiting) / last, 0, 1);
}
