using System.Buffers.Binary;
using System.Net;

/// <summary>
/// Checks whether data can be a packet of the match server. Each check returns what is wrong, or null.
/// </summary>
public static class PacketValidator
{
    private const int Header = 4;

    /// <summary>
    /// Logs why a packet was rejected. Each reason is logged only once, so that floods of junk can't fill the log.
    /// </summary>
    public static void Report(string reason) => Engine.Log.InfoOnce($"[Packet Validator] {reason}");

    /// <summary>
    /// Checks the length, the encryption mode and the sender of a received datagram. Returns
    /// what is wrong with it, or null. Called on the thread that receives the datagrams.
    /// </summary>
    public static string? ValidateServerPacket(ReadOnlySpan<byte> inDatagram, EndPoint inSender,
        IPEndPoint? serverAddress)
    {
        if (inDatagram.Length < 2) return "ValidateServerPacket - Invalid packet detected - Length is too short";
        if (BinaryPrimitives.ReadInt16LittleEndian(inDatagram) is < 0 or > (short)ServerPacketEncryptionMode.RSA)
            return "ValidateServerPacket - Invalid ServerPacketEncryptionMode - Enum not defined";
        return inSender.Equals(serverAddress) ? null : "ValidateServerPacket - Invalid IP Sender";
    }

    /// <summary>
    /// Checks a decrypted packet: its type, its length, and the envelope that
    /// belongs to the type. Returns what is wrong with the packet, or null.
    /// </summary>
    public static string? ValidatePacketData(ReadOnlySpan<byte> inBody)
    {
        if (inBody.Length < Header)
            return "ValidatePacketDataBytes - Invalid packet detected - Message bytes doesn't have minimum length";
        var type = BinaryPrimitives.ReadInt16LittleEndian(inBody);
        var length = BinaryPrimitives.ReadInt16LittleEndian(inBody[2..]);
        var unreadBytes = inBody[Header..];
        if (type < 0) return "ValidateMessageType - Message Type - Short is Negative";
        if (type == short.MaxValue) return "ValidateMessageType - Message Type - Short is too big";
        if (!Enum.IsDefined((MessageType)type)) return "ValidateMessageType - Message Type - Type not defined";
        if (length < 0 || length > unreadBytes.Length)
            return "ValidateMessageType - Message Length - Underflow Exception";
        var messageEnvelopeType = MessageTypeHeader.GetMessageTypeHeaderFromMessageType((MessageType)type);
        if (unreadBytes.Length == 0 || messageEnvelopeType == MessageTypeHeader.PingExtended) return null;

        // Each message begins with a list of the fields that are null. Check the length of this list, and skip it.
        if (unreadBytes.Length < 4) return "ValidateNullOccurrences - Null Counter - Underflow Exception";
        var nullFieldListLength = Math.Max(0L, BinaryPrimitives.ReadInt32LittleEndian(unreadBytes)) * 2;
        unreadBytes = unreadBytes[4..];
        if (nullFieldListLength > unreadBytes.Length)
            return "ValidateNullOccurrences - Null Counter Array - Length is Too Big";
        unreadBytes = unreadBytes[(int)nullFieldListLength..];
        return messageEnvelopeType switch
        {
            MessageTypeHeader.Ping => ValidatePong(unreadBytes),
            MessageTypeHeader.TimestampMessage when unreadBytes.Length < 8 =>
                "ValidateMessageContent - Timestamp Message - Server Time Stamp is too big",
            MessageTypeHeader.TimestampMessage => ValidateTime(unreadBytes, "Timestamp Message - Server Time")
                ?? ValidateBytes(unreadBytes[8..]),
            _ => ValidateBytes(unreadBytes),
        };
    }

    private static string? ValidatePong(ReadOnlySpan<byte> unreadBytes)
    {
        if (unreadBytes.Length < 2) return "ValidateMessageContent - Pong ID - Underflow Exception";
        return BinaryPrimitives.ReadInt16LittleEndian(unreadBytes) switch
        {
            < 0 => "ValidateMessageContent - Pong ID - Negative Value",
            short.MaxValue => "ValidateMessageContent - Pong ID - Is Too Big",
            _ when unreadBytes.Length < 10 => "ValidateMessageContent - Server Time - Underflow Exception",
            _ => ValidateTime(unreadBytes[2..], "Server Time"),
        };
    }

    private static string? ValidateTime(ReadOnlySpan<byte> unreadBytes, string valueName)
    {
        var time = BinaryPrimitives.ReadDoubleLittleEndian(unreadBytes);
        if (IsValidTime(time)) return null;
        return $"ValidateMessageContent - {valueName} - {(time < 0 ? "Negative Value" : "Is Too Big")}";
    }

    private static string? ValidateBytes(ReadOnlySpan<byte> unreadBytes)
    {
        if (unreadBytes.Length == 0) return null;
        if (unreadBytes.Length < 4) return "ValidateMessageContent - Network Message - Underflow Exception";
        return BinaryPrimitives.ReadInt32LittleEndian(unreadBytes) == unreadBytes.Length - 4
            ? null
            : "ValidateMessageContent - Network Message - Message Length does not match";
    }

    /// <summary>
    /// Whether the server sends this type of message without encryption. It does so only to
    /// players who aren't logged in; any other unencrypted message could be from anybody.
    /// </summary>
    public static bool CanBeUnencrypted(MessageType inType) => inType is MessageType.HUB_response_RequestAuth
        or MessageType.SERVICE_response_status
        or >= MessageType.AUTH_response_Success and <= MessageType.AUTH_response_LoginQueue;

    public static bool IsValidTime(double inTimeMS) => double.IsFinite(inTimeMS) && inTimeMS is >= 0 and < 1e15;
}
