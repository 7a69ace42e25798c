namespace Engine;

/// <summary>
/// An event of a control. Its listeners are in two lists: those added by the
/// layout are permanent, those added by screens can be removed all at once.
/// </summary>
public sealed class Signal
{
    private readonly List<Action> _permanent = [], _added = [];

    public void AddPermanent(Action listener) => _permanent.Add(listener);
    public void Add(Action listener) => _added.Add(listener);
    public void Remove(Action listener) => _added.Remove(listener);

    /// <summary>Removes all listeners except the permanent ones.</summary>
    public void RemoveAll() => _added.Clear();

    public void Raise()
    {
        Raise(_permanent);
        Raise(_added);
    }

    private static void Raise(List<Action> listeners)
    {
        if (listeners.Count == 0) return;

        // Copy the list first, because a listener may remove itself or others. All listeners that were there at the start are called.
        var calls = System.Buffers.ArrayPool<Action>.Shared.Rent(listeners.Count);
        var count = listeners.Count;
        listeners.CopyTo(calls);
        for (var i = 0; i < count; i++) Guard.Run(calls[i]);
        System.Buffers.ArrayPool<Action>.Shared.Return(calls, clearArray: true);
    }
}

/// <inheritdoc cref="Signal"/>
public sealed class Signal<T>
{
    private readonly List<Action<T>> _permanent = [], _added = [];

    public void AddPermanent(Action<T> listener) => _permanent.Add(listener);
    public void Add(Action<T> listener) => _added.Add(listener);
    public void Remove(Action<T> listener) => _added.Remove(listener);
    public void RemoveAll() => _added.Clear();

    public void Raise(T value)
    {
        Raise(_permanent, value);
        Raise(_added, value);
    }

    private static void Raise(List<Action<T>> listeners, T value)
    {
        if (listeners.Count == 0) return;
        var calls = System.Buffers.ArrayPool<Action<T>>.Shared.Rent(listeners.Count);
        var count = listeners.Count;
        listeners.CopyTo(calls);
        for (var i = 0; i < count; i++)
        {
            try
            {
                calls[i](value);
            }
            catch (Exception error)
            {
                Log.Exception(error);
            }
        }
        System.Buffers.ArrayPool<Action<T>>.Shared.Return(calls, clearArray: true);
    }
}
