using System.Buffers.Binary;
using System.Net;

/// <summary>Tells what may be a packet of the match server from what can't be one.</summary>
public static class PacketValidator
{
    /// <summary>The cheap checks, on the listening thread.</summary>
    public static bool ValidateServerPacket(ReadOnlySpan<byte> inDatagram, EndPoint inSender, IPEndPoint? inTarget) => inDatagram.Length >= 2
        && BinaryPrimitives.ReadInt16LittleEndian(inDatagram) is >= 0 and <= (short)ServerPacketEncryptionMode.RSA && inSender.Equals(inTarget);

    /// <summary>In clear the server says only what it says to strangers. The rest could be anybody's.</summary>
    public static bool MayBeClear(MessageType inType) => inType is MessageType.HUB_response_RequestAuth or MessageType.SERVICE_response_status
        or >= MessageType.AUTH_response_Success and <= MessageType.AUTH_response_LoginQueue;

    public static bool IsTime(double inMilliseconds) => double.IsFinite(inMilliseconds) && inMilliseconds is >= 0 and < 1e15;
}

/// <summary>Opens packets of the match server and hands them round. One bad packet costs that packet and nothing else.</summary>
public sealed class MultiplayerMessagesProcessor(MultiplayerClient client)
{
    public void ProcessPacket(ServerPacket inPacket)
    {
        var isClear = inPacket.encryptionMode == ServerPacketEncryptionMode.None;
        if ((isClear ? inPacket.message : inPacket.encryptionMode == ServerPacketEncryptionMode.AES ? client.network.security.DecryptAES(inPacket.message) : null) is not { } body) return;
        try
        {
            var packet = new NetworkPacket().ReadMessageByteArray(body, NetworkPacket.Mode.Client);
            var type = packet.GetNetworkMessageType();
            if (!Enum.IsDefined(type) || isClear && !PacketValidator.MayBeClear(type)) return;
            ProcessPacket(packet, type);
            if (TrafficLogger.Enabled) client.network.traffic.LogMessageReceived(type, packet.GetInternalMessageByteArray());
        }
        catch (Exception error) when (error is InvalidDataException or EndOfStreamException or ArgumentException or IndexOutOfRangeException or NullReferenceException)
        {
            Debug.LogWarning($"A packet of the match server is left out: {error.Message}");
        }
    }

    private void ProcessPacket(NetworkPacket packet, MessageType type)
    {
        client.network.statusManager.UpdateLastPacketReceivedTime();
        switch (MessageTypeHeader.GetMessageTypeHeaderFromMessageType(type))
        {
            case MessageTypeHeader.Ping:
                var pong = packet.Read<PongMessage>();
                if (!PacketValidator.IsTime(pong.serverTime)) return;
                client.network.statusManager.ReceivePong(pong.id, pong.serverTime);
                break;
            case MessageTypeHeader.PingExtended:
                var extended = packet.Read<PongExtendedMessage>();
                if (!PacketValidator.IsTime(extended.serverTime) || !Enum.IsDefined(extended.messageType)) return;
                client.network.statusManager.ReceivePong(extended.id, extended.serverTime);
                packet = new NetworkPacket().Setup(packet.GetPlayerID(), extended.messageType, extended.message);
                break;
            case MessageTypeHeader.DebugMessage:
                Debug.Log(packet.Read<NetworkMessage>().ReadMessageAsString());
                return;
        }
        if (type != MessageType.PONG && NetworkPacketMessage.DisplayMessageInLogs(type)) Debug.Log($"Received Message - Message Type {type}");
        client.managers.OnMessageReceived(packet);
    }
}
