/// <summary>Passes events from one part of the game to subscribers in other parts.</summary>
public sealed class EventDispatcher
{
    private readonly Dictionary<string, Dictionary<object, Action<object?>>> eventsToSubscribers = [];

    public static EventDispatcher GlobalInstance => Services.Current.GlobalEventDispatcher;

    /// <param name="subscriber">
    /// The object with which <see cref="RemoveSubscriber"/> removes the callback again.
    /// </param>
    public void AddSubscriber(string key, Action<object?> callback, object subscriber)
    {
        if (!eventsToSubscribers.TryGetValue(key, out var listeners)) eventsToSubscribers[key] = listeners = [];
        listeners[subscriber] = callback;
    }

    public void RemoveSubscriber(object subscriber)
    {
        foreach (var listeners in eventsToSubscribers.Values) listeners.Remove(subscriber);
    }

    public void Publish(string key, object? eventData = null)
    {
        foreach (var callback in eventsToSubscribers.GetValueOrDefault(key)?.Values.ToArray() ?? [])
            callback(eventData);
    }
}

public sealed partial class Services
{
    public EventDispatcher GlobalEventDispatcher { get; } = new();
}
