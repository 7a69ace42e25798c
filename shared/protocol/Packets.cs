using System.Buffers.Binary;

namespace VLTShared;

/// <summary>Encrypts the content of a packet, so that only the receiver can read it.</summary>
public delegate byte[] EncryptHandler(byte[] bytes);

/// <summary>
/// A packet: the sender's id, the message type and the message. Packets to the server also
/// contain a number before the type, by which the server recognises packets that were
/// recorded and sent again. Everything after the sender's id is encrypted as one block.
/// </summary>
public sealed class NetworkPacket
{
    public enum Mode
    {
        /// <summary>For packets within a match, which start with the sender's id.</summary>
        MatchSimulation,
        Client,
    }

    /// <summary>
    /// The largest datagram and the largest piece of a split message, in bytes. Larger
    /// datagrams may be fragmented on their way, and then get lost more easily.
    /// </summary>
    public const short maxUDPPacketSize = 508, maxUDPPacketSplitSize = 480;
    public const int playerIDLength = 16;
    public const short invalidMessageID = -1;
    public const long invalidPlayerID = -1;

    /// <summary>The number of bytes that contain a message's type and length.</summary>
    public const int HeaderLength = 4;

    private short mMessageType;
    private byte[]? mMessage;

    /// <summary>
    /// The ID of the packet's sender or receiver. Between a game and the server, this
    /// is the ID of the player's session. Between the server and the simulation of a
    /// match, it is the player's team, or one of the IDs in <c>MultiplayerServer</c>.
    /// </summary>
    public long mPlayerID { get; set; } = invalidPlayerID;

    public NetworkPacketMessage.MessageType GetNetworkMessageType() => (NetworkPacketMessage.MessageType)mMessageType;

    /// <exception cref="InvalidOperationException">The packet has no message.</exception>
    public byte[] GetInternalMessageByteArray() =>
        mMessage ?? throw new InvalidOperationException("The packet has no message.");

    public long GetPlayerID() => mPlayerID;
    public bool isValid() => mMessage != null;

    /// <returns>Whether the packet contained a message.</returns>
    internal bool Clear()
    {
        var hadMessage = Interlocked.Exchange(ref mMessage, null) != null;
        if (hadMessage)
        {
            mPlayerID = invalidPlayerID;
            mMessageType = 0;
        }
        return hadMessage;
    }

    public NetworkPacket Setup(long inPlayerID, NetworkPacketMessage.MessageType inType,
        NetworkPacketMessage inMessage) =>
        Setup(inPlayerID, inType,
            Serializer.Serialize(inMessage
                ?? throw new ArgumentNullException(nameof(inMessage), "Packet Setup -> Message is Null")));

    public NetworkPacket Setup(long inPlayerID, NetworkPacketMessage.MessageType inType, byte[] inMessage)
    {
        mMessage = inMessage ?? throw new ArgumentNullException(nameof(inMessage), "Packet Setup -> Message is Null");
        mPlayerID = inPlayerID;
        mMessageType = (short)inType;
        return this;
    }

    /// <summary>Reads the packet's message, including its envelope.</summary>
    /// <exception cref="InvalidDataException">The bytes hold no such message.</exception>
    /// <exception cref="EndOfStreamException">The bytes end too early.</exception>
    public T Read<T>() where T : NetworkPacketMessage, new() => Read(new T());

    /// <summary>Reads the packet's message, including its envelope, into an existing object.</summary>
    /// <inheritdoc cref="Read{T}()"/>
    public T Read<T>(T inMessage) where T : NetworkPacketMessage =>
        Serializer.Deserialize(inMessage, GetInternalMessageByteArray())!;

    /// <summary>Reads the body of the packet's message.</summary>
    /// <inheritdoc cref="Read{T}()"/>
    public T ReadBody<T>() where T : class, new() =>
        NetworkPacketMessage.DeserialiseBody<T>(Read<NetworkMessage>().message);

    public byte[] toBytes(EncryptHandler? inEncrypt, short inMessageID)
    {
        var payload = CreatePayload(inMessageID, mMessageType, GetInternalMessageByteArray(),
            inMessageID != invalidMessageID);
        return PacketUtility.PrependID(mPlayerID, inEncrypt == null ? payload : inEncrypt(payload));
    }

    internal static byte[] CreatePayload(short messageID, short type, byte[] message, bool hasMessageID)
    {
        if (message.Length > short.MaxValue)
            throw new InvalidDataException($"A message of {message.Length} bytes is too long for a packet.");
        var head = hasMessageID ? 2 : 0;
        var payload = new byte[head + HeaderLength + message.Length];
        if (hasMessageID) BinaryPrimitives.WriteInt16LittleEndian(payload, messageID);
        BinaryPrimitives.WriteInt16LittleEndian(payload.AsSpan(head), type);
        BinaryPrimitives.WriteInt16LittleEndian(payload.AsSpan(head + 2), (short)message.Length);
        message.CopyTo(payload, head + HeaderLength);
        return payload;
    }

    /// <exception cref="InvalidDataException">The bytes aren't a valid packet.</exception>
    public NetworkPacket ReadMessageByteArray(ReadOnlySpan<byte> inBytes, Mode inMode)
    {
        if (inMode == Mode.MatchSimulation)
        {
            if (inBytes.Length < 8) throw new InvalidDataException("The packet is too short.");
            mPlayerID = BinaryPrimitives.ReadInt64LittleEndian(inBytes);
            inBytes = inBytes[8..];
        }
        if (inBytes.Length < HeaderLength) throw new InvalidDataException("The packet is too short.");
        mMessageType = BinaryPrimitives.ReadInt16LittleEndian(inBytes);
        var length = BinaryPrimitives.ReadInt16LittleEndian(inBytes[2..]);
        if (length < 0 || length > inBytes.Length - HeaderLength)
            throw new InvalidDataException($"The packet is too short for a message of {length} bytes.");
        mMessage = inBytes.Slice(HeaderLength, length).ToArray();
        return this;
    }
}

/// <summary>
/// A packet from a player in the login queue. It starts with his ticket for the queue, because he has no session yet.
/// </summary>
public sealed class SessionPacket(long ticket, NetworkPacketMessage.MessageType type, NetworkPacketMessage message)
{
    public const long invalidPlayerSessionTicket = -1;

    public byte[] toBytes(short inMessageID, EncryptHandler? inEncrypt)
    {
        var payload = NetworkPacket.CreatePayload(inMessageID, (short)type, Serializer.Serialize(message), true);
        return PacketUtility.PrependID(ticket, inEncrypt == null ? payload : inEncrypt(payload));
    }
}

public enum ClientPacketType : short { NetworkMessage, Handshake, ServiceHealth, DevMessage, SessionMessage }

/// <summary>A datagram from a player to the server, before it is decrypted.</summary>
public readonly record struct ClientPacket(ClientPacketType Type, byte[] Message)
{
    public static ClientPacketType GetPacketType(NetworkPacketMessage.MessageType message) => message switch
    {
        NetworkPacketMessage.MessageType.PING_LoginQueue => ClientPacketType.SessionMessage,
        NetworkPacketMessage.MessageType.SERVICE_status => ClientPacketType.ServiceHealth,
        NetworkPacketMessage.MessageType.AUTH_request => ClientPacketType.Handshake,
        _ => ClientPacketType.NetworkMessage,
    };

    public byte[] toBytes() => PacketUtility.PrependPacketKind((short)Type, Message);

    /// <returns>The packet; null if the datagram is too short.</returns>
    public static ClientPacket? Read(ReadOnlySpan<byte> datagram) => datagram.Length < 2
        ? null
        : new((ClientPacketType)BinaryPrimitives.ReadInt16LittleEndian(datagram), datagram[2..].ToArray());
}

public enum ServerPacketEncryptionMode : short { None, AES, RSA }

/// <summary>A datagram from the server to a player, before it is decrypted.</summary>
public readonly record struct ServerPacket(ServerPacketEncryptionMode encryptionMode, byte[] message)
{
    public byte[] toBytes() => PacketUtility.PrependPacketKind((short)encryptionMode, message);

    public static ServerPacket Read(ReadOnlySpan<byte> datagram) =>
        new((ServerPacketEncryptionMode)BinaryPrimitives.ReadInt16LittleEndian(datagram), datagram[2..].ToArray());

    /// <summary>The unencrypted content of a datagram: message type, length and message.</summary>
    public static byte[] CreateBody(NetworkPacketMessage.MessageType type, byte[] message) =>
        NetworkPacket.CreatePayload(0, (short)type, message, false);
}

internal static class PacketUtility
{
    public static byte[] PrependPacketKind(short kind, byte[] content)
    {
        var bytes = new byte[2 + content.Length];
        BinaryPrimitives.WriteInt16LittleEndian(bytes, kind);
        content.CopyTo(bytes, 2);
        return bytes;
    }

    public static byte[] PrependID(long id, byte[] content)
    {
        var bytes = new byte[8 + content.Length];
        BinaryPrimitives.WriteInt64LittleEndian(bytes, id);
        content.CopyTo(bytes, 8);
        return bytes;
    }
}
