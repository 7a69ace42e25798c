/// <summary>Decrypts packets from the match server and passes them on. Invalid packets are skipped.</summary>
public sealed class MultiplayerMessagesProcessor(MultiplayerClient client)
{
    /// <summary>
    /// Runs once for each packet that the network takes from its queue during a frame. A packet
    /// must pass decryption, validation and the check of its type, in this order, before its
    /// content has any effect.
    /// </summary>
    public void ProcessPacket(ServerPacket inPacket)
    {
        var isUnencrypted = inPacket.encryptionMode == ServerPacketEncryptionMode.None;
        var body = inPacket.encryptionMode switch
        {
            ServerPacketEncryptionMode.None => inPacket.message,
            ServerPacketEncryptionMode.AES => client.network.security.DecryptAES(inPacket.message),
            _ => null,
        };
        // An encryption mode other than the two above ends here too, without a report.
        if (body == null) return;
        if (PacketValidator.ValidatePacketData(body) is { } fault)
        {
            PacketValidator.Report(fault);
            return;
        }
        try
        {
            var packet = new NetworkPacket().ReadMessageByteArray(body, NetworkPacket.Mode.Client);
            var type = packet.GetNetworkMessageType();
            // The type is known only after parsing, so this check can't come earlier. It must
            // precede the processing, which already counts the packet as a sign of life from the
            // server.
            if (isUnencrypted && !PacketValidator.CanBeUnencrypted(type)) return;
            ProcessPacket(packet, type);
            if (TrafficLogger.Enabled)
                client.network.trafficLogger.LogMessageReceived(type, packet.GetInternalMessageByteArray());
        }
        catch (Exception error)
        {
            // Errors from the managers' handlers also end here, so one bad packet doesn't keep the
            // rest of the queue from being processed. Changes made before the error remain.
            Debug.LogWarning($"A packet from the match server was ignored: {error.Message}");
        }
    }

    private void ProcessPacket(NetworkPacket packet, MessageType type)
    {
        client.network.statusManager.UpdateLastPacketReceivedTime();
        switch (MessageTypeHeader.GetMessageTypeHeaderFromMessageType(type))
        {
            case MessageTypeHeader.Ping:
                var pong = packet.Read<PongMessage>();
                client.network.statusManager.ReceivePong(pong.id, pong.serverTime);
                break;
            case MessageTypeHeader.PingExtended:
                var extendedPong = packet.Read<PongExtendedMessage>();
                // Checks both values before using either, so a bad type also discards the time.
                if (!PacketValidator.IsValidTime(extendedPong.serverTime) || !Enum.IsDefined(extendedPong.messageType))
                    return;
                client.network.statusManager.ReceivePong(extendedPong.id, extendedPong.serverTime);
                // Unwraps the message that came with the pong, so that the managers receive it
                // like any other. The variable "type" keeps the outer type, which the log below
                // goes by.
                packet = new NetworkPacket().Setup(packet.GetPlayerID(), extendedPong.messageType,
                    extendedPong.message);
                break;
            case MessageTypeHeader.DebugMessage:
                Debug.Log(packet.Read<NetworkMessage>().ReadMessageAsString());
                return;
        }
        if (type != MessageType.PONG && NetworkPacketMessage.DisplayMessageInLogs(type))
            Debug.Log($"Received Message - Message Type {type}");
        client.managers.OnMessageReceived(packet);
    }
}
