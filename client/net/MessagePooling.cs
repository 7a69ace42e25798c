/// <summary>Pools of message objects, which are reused to read the updates of a race.</summary>
public sealed class MessagePooling
{
    private readonly MessagePool<NetworkMessage> networkMessagePool = new();
    private readonly MessagePool<TimestampMessage> timestampMessagePool = new();

    /// <summary>
    /// Looked up anew on each call, so a message goes back to the pool of the client that is
    /// current then, which need not be the one it came from.
    /// </summary>
    private static MessagePooling Current => MultiplayerClient.instance.network.messagePooling;

    public static NetworkMessage GetNetworkMessage() => Current.networkMessagePool.Get();
    public static void ReturnNetworkMessage(NetworkMessage inMessage) => Current.networkMessagePool.Return(inMessage);
    public static TimestampMessage GetTimestampMessage() => Current.timestampMessagePool.Get();

    public static void ReturnTimestampMessage(TimestampMessage inMessage) =>
        Current.timestampMessagePool.Return(inMessage);

    /// <summary>
    /// Resets the two pools of this object, whereas the static methods go through the current
    /// client.
    /// </summary>
    public void ResetData()
    {
        networkMessagePool.Reset();
        timestampMessagePool.Reset();
    }
}
