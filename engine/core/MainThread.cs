using System.Collections.Concurrent;

namespace Engine;

/// <summary>Runs actions from other threads on the game's thread, at the start of the next frame.</summary>
public static class MainThread
{
    public static void Post(Action action) => World.Current.Dispatcher.Post(action);
}

internal sealed class Dispatcher
{
    private readonly ConcurrentQueue<Action> _waitingActions = new();

    public void Post(Action action) => _waitingActions.Enqueue(action);

    public void RunWaitingActions()
    {
        // If an action posts another one, both run in this frame. Run 10,000 actions at most,
        // otherwise an action that always posts itself again would freeze the game.
        for (var i = 0; i < 10_000 && _waitingActions.TryDequeue(out var action); i++) ExceptionGuard.Run(action);
    }
}

/// <summary>Runs a callback and logs any exception, so that a fault in it doesn't end the whole frame.</summary>
internal static class ExceptionGuard
{
    public static void Run(Action action)
    {
        try
        {
            action();
        }
        catch (Exception error)
        {
            Log.Exception(error);
        }
    }
}
