using System.Collections.Concurrent;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace SimulationLibrary;

/// <summary>The messages to the race that it hasn't read yet. Any thread may add a message.</summary>
public sealed class SimulationInput
{
    internal readonly ConcurrentQueue<NetworkPacket> inputMessages = [];

    /// <param name="inPacket">The packet; its id is that of the sender: a team or the host.</param>
    public void ReceiveMessage(NetworkPacket inPacket) => inputMessages.Enqueue(inPacket);
}

/// <summary>
/// The messages from the race. The host takes them between two frames; a packet's id says whom it is for.
/// </summary>
public sealed class SimulationOutput
{
    public readonly Queue<NetworkPacket> outputMessages = [];

    public void SendMessage(long inRecipientTeamID, MessageType inType, NetworkMessage inMessage)
    {
        if (NetworkPacketMessage.DisplayMessageInLogs(inType)) Debug.Log($"Sending message - {inType}");
        if (!MessageSplitter.ShouldSplitMessage(inMessage.message))
            outputMessages.Enqueue(NetworkPacketPool.GetPacket().Setup(inRecipientTeamID, inType, inMessage));
        else
            foreach (var part in MessageSplitter.SplitMessage(inMessage.message, inType))
                outputMessages.Enqueue(NetworkPacketPool.GetPacket().Setup(inRecipientTeamID, MessageType.SPLIT, part));
    }
}
