using System.Collections.Concurrent;

namespace VLTShared;

/// <summary>
/// A pool of used objects, because a race needs many of them every second. Any thread may take and return objects.
/// </summary>
public class MessagePool<T> where T : class, new()
{
    private ConcurrentBag<T> mPool = [];

    public T Get() => mPool.TryTake(out var pooledObject) ? pooledObject : new();
    public void Return(T inMessage) => mPool.Add(inMessage);
    public void Reset() => mPool = [];
}

public static class NetworkPacketPool
{
    private static readonly MessagePool<NetworkPacket> mPool = new();

    public static NetworkPacket GetPacket() => mPool.Get();

    /// <summary>
    /// Returns a packet to the pool. If it is returned twice by mistake, the
    /// second time is ignored; otherwise two callers would get the same packet.
    /// </summary>
    public static void ReturnPacket(NetworkPacket inPacket)
    {
        if (inPacket.Clear()) mPool.Return(inPacket);
    }
}

public static class NetworkStatePool<T> where T : NetworkState, new()
{
    private static readonly MessagePool<T> mPool = new();

    public static T Get() => mPool.Get();

    public static void Return(T inState, bool inShouldReset)
    {
        if (inShouldReset) inState.Reset();
        mPool.Return(inState);
    }
}

/// <summary>
/// A pool of update messages that already contain a state object
/// for every car, so that received data can be read into them.
/// </summary>
public static class FrequentUpdateMessagePool
{
    private static readonly MessagePool<MSG_Update_FrequentState> mPool = new();

    public static MSG_Update_FrequentState Get()
    {
        var message = mPool.Get();
        foreach (ref var state in message.carStates.AsSpan()) state ??= new();
        return message;
    }

    public static void Return(MSG_Update_FrequentState inMessage, bool inShouldReset)
    {
        if (inShouldReset) inMessage.Reset();
        mPool.Return(inMessage);
    }
}

/// <summary>
/// A pool of update messages that already contain a state object for
/// every car, so that received data can be read into them.
/// </summary>
public static class RegularUpdateMessagePool
{
    private static readonly MessagePool<MSG_Update_RegularState> mPool = new();

    public static MSG_Update_RegularState Get()
    {
        var message = mPool.Get();
        foreach (ref var state in message.carStates.AsSpan()) state ??= new();
        return message;
    }

    public static void Return(MSG_Update_RegularState inMessage, bool inShouldReset)
    {
        if (inShouldReset) inMessage.Reset();
        mPool.Return(inMessage);
    }
}
