namespace VLTShared;

/// <summary>
/// The clock that client, backend and simulation share. Developers can move it to test timers, daily
/// changes and seasons. In tests and scripted games, the clock is stopped and advances frame by frame.
/// </summary>
public sealed class GameClock : TimeProvider
{
#pragma warning disable RS0030    // The only place that may read the system time.
    private static readonly TimeProvider SystemClock = System;
#pragma warning restore RS0030

    private TimeSpan _offset;
    private DateTimeOffset? _stoppedTime;
    private TimeSpan _elapsedWhenStopped, _totalStoppedTime;

    /// <summary>
    /// By how much <see cref="Move"/> has changed the clock since
    /// the start. Tests and scripted games move it with every frame.
    /// </summary>
    public TimeSpan TotalShift { get; private set; }

    /// <summary>
    /// How long the clock has been running. The time in which the computer slept
    /// doesn't count, and corrections of the system clock change nothing.
    /// </summary>
    public TimeSpan Elapsed => TotalShift - _totalStoppedTime + (_stoppedTime == null ? GetElapsedTime(0) : _elapsedWhenStopped);

    /// <summary>Moves the clock forwards or backwards.</summary>
    public void Move(TimeSpan by)
    {
        TotalShift += by;
        if (_stoppedTime is { } stoppedTime) _stoppedTime = stoppedTime + by;
        else _offset += by;
    }

    /// <summary>Stops the clock at a given time. From then on, only <see cref="Move"/> changes it.</summary>
    public void Hold(DateTimeOffset time)
    {
        if (_stoppedTime == null) _elapsedWhenStopped = GetElapsedTime(0);
        _stoppedTime = time;
    }

    /// <summary>Lets a stopped clock continue from its current time.</summary>
    public void Release()
    {
        if (_stoppedTime is not { } stoppedTime) return;
        _offset = stoppedTime - SystemClock.GetUtcNow();
        _totalStoppedTime += GetElapsedTime(0) - _elapsedWhenStopped;
        _stoppedTime = null;
    }

    public DateTime UtcNow => GetUtcNow().UtcDateTime;

    public override DateTimeOffset GetUtcNow() => _stoppedTime ?? SystemClock.GetUtcNow() + _offset;
}
