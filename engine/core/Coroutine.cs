/*
 * Runs an iterator one step at a time and uses the Wait it last yielded to decide when the next
 * step is due. FrameLoop asks Ready in the middle and at the end of a frame, and calls Step if the
 * answer is true. Step stores the new Wait for the next question. Once the iterator ends, throws
 * or is stopped, Done is set and the iterator is disposed.
 */
namespace Engine;

/// <summary>What a routine waits for before its next step.</summary>
public readonly struct Wait
{
    /// <summary>
    /// NextFrame must stay first: its value 0 is what makes default(Wait) mean the next frame.
    /// </summary>
    internal enum Kind { NextFrame, EndOfFrame, Seconds, Coroutine, Condition }

    internal Kind AwaitedEvent { get; private init; }
    internal float Time { get; private init; }
    internal object? Other { get; private init; }

    public static Wait NextFrame => default;

    /// <summary>Waits until this frame's layout is finished.</summary>
    public static Wait EndOfFrame => new() { AwaitedEvent = Kind.EndOfFrame };

    public static Wait Seconds(float seconds) => new() { AwaitedEvent = Kind.Seconds, Time = seconds };

    /// <summary>
    /// A routine that was stopped or threw an exception also counts as done, so the waiting one
    /// goes on.
    /// </summary>
    public static Wait Until(Coroutine coroutine) => new() { AwaitedEvent = Kind.Coroutine, Other = coroutine };

    public static Wait Until(Func<bool> condition) => new() { AwaitedEvent = Kind.Condition, Other = condition };
}

/// <summary>A sequence of steps that runs over several frames (a coroutine).</summary>
public sealed class Coroutine
{
    private readonly IEnumerator<Wait> _steps;
    private Wait _currentWait;
    private double _resumeTime;
    private long _lastStepFrameNumber;

    internal Coroutine(Component owner, IEnumerator<Wait> steps)
    {
        Owner = owner;
        _steps = steps;
    }

    internal Component Owner { get; }

    /// <summary>Whether the routine has ended, by itself or because it was stopped.</summary>
    public bool Done { get; private set; }

    public void Stop()
    {
        // A routine can stop itself during its own step. Its iterator is then still running and
        // can't be disposed here, so Step does it after MoveNext has returned.
        if (Done) return;
        Done = true;
        if (!_isStepping) _steps.Dispose();
    }

    private bool _isStepping;

    internal void Step()
    {
        _lastStepFrameNumber = Clock.FrameNumber;
        _isStepping = true;
        try
        {
            if (_steps.MoveNext())
            {
                _currentWait = _steps.Current;
                _resumeTime = Clock.Time + _currentWait.Time;
            }
            else
                Done = true;
        }
        catch (Exception error)
        {
            Done = true;
            Log.Exception(error);
        }
        _isStepping = false;
        if (Done) _steps.Dispose();
    }

    internal bool Ready(bool isEndOfFrame)
    {
        if (_currentWait.AwaitedEvent == Wait.Kind.EndOfFrame) return isEndOfFrame;
        // Without the frame check, a routine started by a frame callback would take a second step
        // in the same frame. The tolerance below absorbs rounding: a wait of 0.5 yielded at time 2
        // is ready at 2.4999995.
        if (isEndOfFrame || _lastStepFrameNumber == Clock.FrameNumber) return false;
        return _currentWait.AwaitedEvent switch
        {
            Wait.Kind.Seconds => Clock.Time >= _resumeTime - 1e-6,
            Wait.Kind.Coroutine => ((Coroutine)_currentWait.Other!).Done,
            Wait.Kind.Condition => ((Func<bool>)_currentWait.Other!)(),
            _ => true,
        };
    }
}
