namespace VLTShared;

/// <summary>
/// The clock that client, backend and simulation share. Developers can move it to test timers, daily
/// changes and seasons. In tests and scripted games, the clock is stopped and advances frame by frame.
/// </summary>
public sealed class GameClock : TimeProvider
{
#pragma warning disable RS0030 // The only place that may read the system time.
    private static readonly TimeProvider SystemClock = System;
#pragma warning restore RS0030

    private TimeSpan _offsetFromSystemClock;
    private DateTimeOffset? _stoppedClockTime;
    private TimeSpan _elapsedTimeAtStop, _totalStoppedTime;

    /// <summary>
    /// By how much <see cref="ShiftTime"/> has changed the clock since
    /// the start. Tests and scripted games move it with every frame.
    /// </summary>
    public TimeSpan TotalManualAdjustment { get; private set; }

    /// <summary>
    /// How long the clock has been running. The time in which the computer slept
    /// doesn't count, and corrections of the system clock change nothing.
    /// </summary>
    public TimeSpan Elapsed => TotalManualAdjustment - _totalStoppedTime
        + (_stoppedClockTime == null ? GetElapsedTime(0) : _elapsedTimeAtStop);

    /// <summary>Moves the clock forwards or backwards.</summary>
    public void ShiftTime(TimeSpan by)
    {
        TotalManualAdjustment += by;
        if (_stoppedClockTime is { } timeOnStoppedClock)
            _stoppedClockTime = timeOnStoppedClock + by;
        else
            _offsetFromSystemClock += by;
    }

    /// <summary>Stops the clock at a given time. From then on, only <see cref="ShiftTime"/> changes it.</summary>
    public void Hold(DateTimeOffset time)
    {
        if (_stoppedClockTime == null) _elapsedTimeAtStop = GetElapsedTime(0);
        _stoppedClockTime = time;
    }

    /// <summary>Lets a stopped clock continue from its current time.</summary>
    public void Release()
    {
        if (_stoppedClockTime is not { } timeOnStoppedClock) return;
        _offsetFromSystemClock = timeOnStoppedClock - SystemClock.GetUtcNow();
        _totalStoppedTime += GetElapsedTime(0) - _elapsedTimeAtStop;
        _stoppedClockTime = null;
    }

    public DateTime UtcNow => GetUtcNow().UtcDateTime;

    public override DateTimeOffset GetUtcNow() => _stoppedClockTime ?? SystemClock.GetUtcNow() + _offsetFromSystemClock;
}
