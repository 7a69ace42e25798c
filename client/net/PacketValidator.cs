using System.Buffers.Binary;
using System.Net;

/// <summary>Checks whether data can be a packet of the match server. Each check returns what is wrong, or null.</summary>
public static class PacketValidator
{
    private const int Header = 4;

    /// <summary>Logs why a packet was rejected. Each reason is logged only once, so that floods of junk can't fill the log.</summary>
    public static void Report(string reason) => Engine.Log.InfoOnce($"[Packet Validator] {reason}");

    /// <summary>Makes a few quick checks of a received datagram. Called on the listening thread.</summary>
    public static string? ValidateServerPacket(ReadOnlySpan<byte> inDatagram, EndPoint inSender, IPEndPoint? inTarget)
    {
        if (inDatagram.Length < 2) return "ValidateServerPacket - Invalid packet detected - Length is too short";
        if (BinaryPrimitives.ReadInt16LittleEndian(inDatagram) is < 0 or > (short)ServerPacketEncryptionMode.RSA)
            return "ValidateServerPacket - Invalid ServerPacketEncryptionMode - Enum not defined";
        return inSender.Equals(inTarget) ? null : "ValidateServerPacket - Invalid IP Sender";
    }

    /// <summary>Checks a decrypted packet: its type, its length, and the envelope that belongs to the type.</summary>
    public static string? ValidatePacketData(ReadOnlySpan<byte> inBody)
    {
        if (inBody.Length < Header) return "ValidatePacketDataBytes - Invalid packet detected - Message bytes doesn't have minimum length";
        var (type, length) = (BinaryPrimitives.ReadInt16LittleEndian(inBody), BinaryPrimitives.ReadInt16LittleEndian(inBody[2..]));
        var rest = inBody[Header..];
        if (type < 0) return "ValidateMessageType - Message Type - Short is Negative";
        if (type == short.MaxValue) return "ValidateMessageType - Message Type - Short is too big";
        if (!Enum.IsDefined((MessageType)type)) return "ValidateMessageType - Message Type - Type not defined";
        if (length < 0 || length > rest.Length) return "ValidateMessageType - Message Length - Underflow Exception";
        var envelope = MessageTypeHeader.GetMessageTypeHeaderFromMessageType((MessageType)type);
        if (rest.Length == 0 || envelope == MessageTypeHeader.PingExtended) return null;

        // The message begins with a list of the fields that are null.
        if (rest.Length < 4) return "ValidateNullOccurrences - Null Counter - Underflow Exception";
        var missing = Math.Max(0L, BinaryPrimitives.ReadInt32LittleEndian(rest)) * 2;
        rest = rest[4..];
        if (missing > rest.Length) return "ValidateNullOccurrences - Null Counter Array - Length is Too Big";
        rest = rest[(int)missing..];
        return envelope switch
        {
            MessageTypeHeader.Ping => ValidatePong(rest),
            MessageTypeHeader.TimestampMessage when rest.Length < 8 => "ValidateMessageContent - Timestamp Message - Server Time Stamp is too big",
            MessageTypeHeader.TimestampMessage => ValidateTime(rest, "Timestamp Message - Server Time") ?? ValidateBytes(rest[8..]),
            _ => ValidateBytes(rest),
        };
    }

    private static string? ValidatePong(ReadOnlySpan<byte> rest)
    {
        if (rest.Length < 2) return "ValidateMessageContent - Pong ID - Underflow Exception";
        return BinaryPrimitives.ReadInt16LittleEndian(rest) switch
        {
            < 0 => "ValidateMessageContent - Pong ID - Negative Value",
            short.MaxValue => "ValidateMessageContent - Pong ID - Is Too Big",
            _ when rest.Length < 10 => "ValidateMessageContent - Server Time - Underflow Exception",
            _ => ValidateTime(rest[2..], "Server Time"),
        };
    }

    private static string? ValidateTime(ReadOnlySpan<byte> rest, string what)
    {
        var time = BinaryPrimitives.ReadDoubleLittleEndian(rest);
        return IsTime(time) ? null : $"ValidateMessageContent - {what} - {(time < 0 ? "Negative Value" : "Is Too Big")}";
    }

    private static string? ValidateBytes(ReadOnlySpan<byte> rest)
    {
        if (rest.Length == 0) return null;
        if (rest.Length < 4) return "ValidateMessageContent - Network Message - Underflow Exception";
        return BinaryPrimitives.ReadInt32LittleEndian(rest) == rest.Length - 4 ? null : "ValidateMessageContent - Network Message - Message Length does not match";
    }

    /// <summary>
    /// Whether the server sends this type of message without encryption. It does so only to
    /// players who aren't logged in; any other unencrypted message could be from anybody.
    /// </summary>
    public static bool MayBeClear(MessageType inType) => inType is MessageType.HUB_response_RequestAuth or MessageType.SERVICE_response_status
        or >= MessageType.AUTH_response_Success and <= MessageType.AUTH_response_LoginQueue;

    public static bool IsTime(double inMilliseconds) => double.IsFinite(inMilliseconds) && inMilliseconds is >= 0 and < 1e15;
}
