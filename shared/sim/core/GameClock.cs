namespace VLTShared;

/// <summary>
/// The clock that client, backend and simulation share. It can be moved to test timers,
/// daily changes and seasons. In films and tests it is stopped and advances frame by frame.
/// </summary>
public sealed class GameClock : TimeProvider
{
#pragma warning disable RS0030    // The only place that may read the system time.
    private static readonly TimeProvider Machine = System;
#pragma warning restore RS0030

    private TimeSpan _offset;
    private DateTimeOffset? _held;
    private TimeSpan _heldAt, _stood;

    /// <summary>How far the clock has been moved since the start, including the frames of films.</summary>
    public TimeSpan Moved { get; private set; }

    /// <summary>
    /// How long the clock has been running, without the time in which the computer slept and without corrections of the system clock.
    /// </summary>
    public TimeSpan Elapsed => Moved - _stood + (_held == null ? GetElapsedTime(0) : _heldAt);

    /// <summary>Moves the clock forwards or backwards.</summary>
    public void Move(TimeSpan by)
    {
        Moved += by;
        if (_held is { } held) _held = held + by;
        else _offset += by;
    }

    /// <summary>Stops the clock at a given time. From then on, only <see cref="Move"/> changes it.</summary>
    public void Hold(DateTimeOffset at)
    {
        if (_held == null) _heldAt = GetElapsedTime(0);
        _held = at;
    }

    /// <summary>Lets a stopped clock continue from its current time.</summary>
    public void Release()
    {
        if (_held is not { } held) return;
        _offset = held - Machine.GetUtcNow();
        _stood += GetElapsedTime(0) - _heldAt;
        _held = null;
    }

    public DateTime UtcNow => GetUtcNow().UtcDateTime;

    public override DateTimeOffset GetUtcNow() => _held ?? Machine.GetUtcNow() + _offset;
}
