namespace Engine;

/// <summary>
/// An event of a control. Its listeners are in two lists: those added by the
/// layout are permanent, those added by screens can be removed all at once.
/// </summary>
public sealed class SubscribableEvent
{
    private readonly List<Action> _permanentListeners = [], _temporaryListeners = [];

    public void AddPermanent(Action listener) => _permanentListeners.Add(listener);
    public void Add(Action listener) => _temporaryListeners.Add(listener);
    public void Remove(Action listener) => _temporaryListeners.Remove(listener);

    /// <summary>Removes all listeners except the permanent ones.</summary>
    public void RemoveTemporaryListeners() => _temporaryListeners.Clear();

    public void Raise()
    {
        Raise(_permanentListeners);
        Raise(_temporaryListeners);
    }

    private static void Raise(List<Action> listeners)
    {
        if (listeners.Count == 0) return;

        // Copy the list first, because a listener may remove itself or
        // others. All listeners that were there at the start are called.
        var listenersToCall = System.Buffers.ArrayPool<Action>.Shared.Rent(listeners.Count);
        var count = listeners.Count;
        listeners.CopyTo(listenersToCall);
        for (var i = 0; i < count; i++) ExceptionGuard.Run(listenersToCall[i]);
        System.Buffers.ArrayPool<Action>.Shared.Return(listenersToCall, clearArray: true);
    }
}

/// <summary>
/// An event of a control that passes a value to its listeners. Listeners that were added by
/// the layout are permanent; those that were added by screens can be removed all at once.
/// </summary>
public sealed class SubscribableEvent<T>
{
    private readonly List<Action<T>> _permanentListeners = [], _temporaryListeners = [];

    public void AddPermanent(Action<T> listener) => _permanentListeners.Add(listener);
    public void Add(Action<T> listener) => _temporaryListeners.Add(listener);
    public void Remove(Action<T> listener) => _temporaryListeners.Remove(listener);
    public void RemoveTemporaryListeners() => _temporaryListeners.Clear();

    public void Raise(T value)
    {
        Raise(_permanentListeners, value);
        Raise(_temporaryListeners, value);
    }

    private static void Raise(List<Action<T>> listeners, T value)
    {
        if (listeners.Count == 0) return;
        var listenersToCall = System.Buffers.ArrayPool<Action<T>>.Shared.Rent(listeners.Count);
        var count = listeners.Count;
        listeners.CopyTo(listenersToCall);
        for (var i = 0; i < count; i++)
        {
            try
            {
                listenersToCall[i](value);
            }
            catch (Exception error)
            {
                Log.Exception(error);
            }
        }
        System.Buffers.ArrayPool<Action<T>>.Shared.Return(listenersToCall, clearArray: true);
    }
}
