namespace VLTShared;

/// <summary>
/// The clock that client, backend and simulation share. It can be moved, and in films and tests it stands still until
/// the frames push it on, so that timers, daily ticks and seasons can be seen at will.
/// </summary>
public sealed class GameClock : TimeProvider
{
#pragma warning disable RS0030 // The only place that reads the machine's time.
    private static readonly TimeProvider Machine = System;
#pragma warning restore RS0030

    private TimeSpan _offset;
    private DateTimeOffset? _held;
    private TimeSpan _heldAt, _stood;

    /// <summary>How far it was moved since the start, frames of a film included.</summary>
    public TimeSpan Moved { get; private set; }

    /// <summary>For how long the clock has run. Leaves out the time in which the machine slept, and corrections of the system clock.</summary>
    public TimeSpan Elapsed => Moved - _stood + (_held == null ? GetElapsedTime(0) : _heldAt);

    /// <summary>Moves the clock, backwards too.</summary>
    public void Move(TimeSpan by)
    {
        Moved += by;
        if (_held is { } held) _held = held + by;
        else _offset += by;
    }

    /// <summary>Stops the clock at a moment; only <see cref="Move"/> carries it on.</summary>
    public void Hold(DateTimeOffset at)
    {
        if (_held == null) _heldAt = GetElapsedTime(0);
        _held = at;
    }

    /// <summary>Lets the clock run again from where it stands.</summary>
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
