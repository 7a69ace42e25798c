/*
 * Runs an iterator in pieces, one for each call of Step. The Wait that a piece yields is kept
 * until Ready finds it fulfilled. Ready only answers; stepping is up to its caller. The endOfFrame
 * argument tells two passes apart, and a wait can be fulfilled in just one of them.
 */
namespace Engine;

/// <summary>What a routine waits for before its next step.</summary>
public readonly struct Wait
{
    /// <summary>
    /// Frame must stay first: a default Wait has kind zero, on which Wait.Frame and a routine
    /// before its first step rely.
    /// </summary>
    internal enum Kind { Frame, EndOfFrame, Seconds, Routine, Condition }

    internal Kind What { get; private init; }
    internal float Time { get; private init; }
    internal object? Other { get; private init; }

    public static Wait Frame => default;

    /// <summary>Waits until this frame's layout is finished.</summary>
    public static Wait EndOfFrame => new() { What = Kind.EndOfFrame };

    public static Wait Seconds(float seconds) => new() { What = Kind.Seconds, Time = seconds };

    public static Wait Until(Routine routine) => new() { What = Kind.Routine, Other = routine };

    public static Wait Until(Func<bool> condition) => new() { What = Kind.Condition, Other = condition };
}

/// <summary>A sequence of steps that runs over several frames (a coroutine).</summary>
public sealed class Routine
{
    private readonly IEnumerator<Wait> _steps;
    private Wait _wait;
    private double _due;
    private long _frame;

    internal Routine(Component owner, IEnumerator<Wait> steps)
    {
        Owner = owner;
        _steps = steps;
    }

    internal Component Owner { get; }

    /// <summary>Whether the routine has ended, by itself or because it was stopped.</summary>
    public bool Done { get; private set; }

    public void Stop()
    {
        if (Done) return;
        Done = true;
        // An iterator must not be disposed of while it runs. If a step stops its own routine, Step
        // disposes of it afterwards.
        if (!_stepping) _steps.Dispose();
    }

    private bool _stepping;

    internal void Step()
    {
        _frame = Clock.Frame;
        _stepping = true;
        try
        {
            if (_steps.MoveNext())
            {
                _wait = _steps.Current;
                _due = Clock.Time + _wait.Time;
            }
            else Done = true;
        }
        catch (Exception error)
        {
            Done = true;
            Log.Exception(error);
        }
        _stepping = false;
        if (Done) _steps.Dispose();
    }

    internal bool Ready(bool endOfFrame)
    {
        if (_wait.What == Wait.Kind.EndOfFrame) return endOfFrame;
        // The frame of the last step doesn't count, so even a condition that is already true waits
        // for a later frame.
        if (endOfFrame || _frame == Clock.Frame) return false;
        // The tolerance absorbs rounding: 0.1f is about 0.1000000015 as a double, yet a wait begun
        // at 2 ends at 2.1.
        return _wait.What switch
        {
            Wait.Kind.Seconds => Clock.Time >= _due - 1e-6,
            Wait.Kind.Routine => ((Routine)_wait.Other!).Done,
            Wait.Kind.Condition => ((Func<bool>)_wait.Other!)(),
            _ => true,
        };
    }
}
