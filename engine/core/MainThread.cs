using System.Collections.Concurrent;

namespace Engine;

/// <summary>Brings the results of other threads to the game's thread, at the start of the next frame.</summary>
public static class MainThread
{
    public static void Post(Action action) => World.Current.Dispatcher.Post(action);
}

internal sealed class Dispatcher
{
    private readonly ConcurrentQueue<Action> _waiting = new();

    public void Post(Action action) => _waiting.Enqueue(action);

    public void Drain()
    {
        // An action may post the next one; both belong to this frame. The cap keeps a self-posting one from hanging it.
        for (var i = 0; i < 10_000 && _waiting.TryDequeue(out var action); i++) Guard.Run(action);
    }
}

/// <summary>Runs a callback and logs its exception, so that a broken one doesn't end the whole frame.</summary>
internal static class Guard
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
