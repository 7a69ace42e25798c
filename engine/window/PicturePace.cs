namespace Engine;

/// <summary>Decides when a logic frame is due: 30 times a second, while frames are drawn as often as the display can show them.</summary>
internal struct PicturePace
{
    public const float LogicFrame = 1 / 30f;

    private float _waiting;

    /// <param name="seconds">The seconds since the last drawn frame.</param>
    /// <returns>The length in seconds of the logic frame that is due before the next frame is drawn; null if none is.</returns>
    public float? Pass(float seconds)
    {
        _waiting += seconds;
        if (_waiting < LogicFrame * 0.98f) return null;
        // On a machine that is too slow, frames become longer, so that none are left to catch up on.
        var step = Math.Max(LogicFrame, seconds);
        _waiting -= step;
        return step;
    }

    /// <summary>
    /// The position of the drawn frame between the last two logic frames, from 0 to 1. It is always
    /// 1/30 s behind, however long the last frame was: otherwise moving objects would stop and jump.
    /// </summary>
    /// <param name="last">The length of the last logic frame in seconds.</param>
    public readonly float Blend(float last) => Math.Clamp(1 - (LogicFrame - _waiting) / last, 0, 1);
}
