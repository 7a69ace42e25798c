using System.Buffers.Binary;

namespace VLTShared;

/// <summary>Encrypts the end of a packet, so that only the other side can read it.</summary>
public delegate byte[] EncryptHandler(byte[] bytes);

/// <summary>
/// A message as it is sent: the sender's id, the type and the bytes. On its way to the server, a number stands before the
/// type, by which the server tells a copy from a new packet. Everything after the sender's id is one encrypted block.
/// </summary>
public sealed class NetworkPacket
{
    public enum Mode
    {
        /// <summary>The sender's id stands in front.</summary>
        MatchSimulation,
        Client,
    }

    /// <summary>A larger datagram may be torn apart on its way.</summary>
    public const short maxUDPPacketSize = 508, maxUDPPacketSplitSize = 480;
    public const int playerIDLength = 16;
    public const short invalidMessageID = -1;
    public const long invalidPlayerID = -1;

    /// <summary>Type and length.</summary>
    public const int HeadLength = 4;

    private short mMessageType;
    private byte[]? mMessage;

    /// <summary>
    /// On the network, the id of the player's session. Inside a match, his team,
    /// or one of the ids in <see cref="SimulationLibrary.MultiplayerServer"/>.
    /// </summary>
    public long mPlayerID { get; set; } = invalidPlayerID;

    public NetworkPacketMessage.MessageType GetNetworkMessageType() => (NetworkPacketMessage.MessageType)mMessageType;

    /// <exception cref="InvalidOperationException">The packet has no message.</exception>
    public byte[] GetInternalMessageByteArray() => mMessage ?? throw new InvalidOperationException("The packet has no message.");

    public long GetPlayerID() => mPlayerID;
    public bool isValid() => mMessage != null;

    /// <returns>Whether there was a message in it.</returns>
    internal bool Clear()
    {
        var held = Interlocked.Exchange(ref mMessage, null) != null;
        if (held) (mPlayerID, mMessageType) = (invalidPlayerID, 0);
        return held;
    }

    public NetworkPacket Setup(long inPlayerID, NetworkPacketMessage.MessageType inType, NetworkPacketMessage inMessage) =>
        Setup(inPlayerID, inType, Serializer.Serialize(inMessage ?? throw new ArgumentNullException(nameof(inMessage), "Packet Setup -> Message is Null")));

    public NetworkPacket Setup(long inPlayerID, NetworkPacketMessage.MessageType inType, byte[] inMessage)
    {
        mMessage = inMessage ?? throw new ArgumentNullException(nameof(inMessage), "Packet Setup -> Message is Null");
        (mPlayerID, mMessageType) = (inPlayerID, (short)inType);
        return this;
    }

    /// <summary>The message in its envelope.</summary>
    /// <exception cref="InvalidDataException">The bytes hold no such message.</exception>
    /// <exception cref="EndOfStreamException">The bytes end too early.</exception>
    public T Read<T>() where T : NetworkPacketMessage, new() => Read(new T());

    /// <inheritdoc cref="Read{T}()"/>
    public T Read<T>(T inMessage) where T : NetworkPacketMessage => Serializer.Deserialize(inMessage, GetInternalMessageByteArray())!;

    /// <summary>The body inside the envelope.</summary>
    /// <inheritdoc cref="Read{T}()"/>
    public T ReadBody<T>() where T : class, new() => NetworkPacketMessage.BodyOf<T>(Read<NetworkMessage>().message);

    public byte[] toBytes(EncryptHandler? inEncrypt, short inMessageID)
    {
        var tail = Tail(inMessageID, mMessageType, GetInternalMessageByteArray(), inMessageID != invalidMessageID);
        return PacketUtility.WithId(mPlayerID, inEncrypt == null ? tail : inEncrypt(tail));
    }

    internal static byte[] Tail(short messageID, short type, byte[] message, bool withID)
    {
        if (message.Length > short.MaxValue) throw new InvalidDataException($"A message of {message.Length} bytes is too long for a packet.");
        var head = withID ? 2 : 0;
        var tail = new byte[head + HeadLength + message.Length];
        if (withID) BinaryPrimitives.WriteInt16LittleEndian(tail, messageID);
        BinaryPrimitives.WriteInt16LittleEndian(tail.AsSpan(head), type);
        BinaryPrimitives.WriteInt16LittleEndian(tail.AsSpan(head + 2), (short)message.Length);
        message.CopyTo(tail, head + HeadLength);
        return tail;
    }

    /// <exception cref="InvalidDataException">The bytes are no packet.</exception>
    public NetworkPacket ReadMessageByteArray(ReadOnlySpan<byte> inBytes, Mode inMode)
    {
        if (inMode == Mode.MatchSimulation)
        {
            if (inBytes.Length < 8) throw new InvalidDataException("The packet is too short.");
            mPlayerID = BinaryPrimitives.ReadInt64LittleEndian(inBytes);
            inBytes = inBytes[8..];
        }
        if (inBytes.Length < HeadLength) throw new InvalidDataException("The packet is too short.");
        mMessageType = BinaryPrimitives.ReadInt16LittleEndian(inBytes);
        var length = BinaryPrimitives.ReadInt16LittleEndian(inBytes[2..]);
        if (length < 0 || length > inBytes.Length - HeadLength) throw new InvalidDataException($"The packet is too short for a message of {length} bytes.");
        mMessage = inBytes.Slice(HeadLength, length).ToArray();
        return this;
    }
}

/// <summary>A packet from a player who waits in the login queue. The ticket for his place there stands in for a session id.</summary>
public sealed class SessionPacket(long ticket, NetworkPacketMessage.MessageType type, NetworkPacketMessage message)
{
    public const long invalidPlayerSessionTicket = -1;

    public byte[] toBytes(short inMessageID, EncryptHandler? inEncrypt)
    {
        var tail = NetworkPacket.Tail(inMessageID, (short)type, Serializer.Serialize(message), true);
        return PacketUtility.WithId(ticket, inEncrypt == null ? tail : inEncrypt(tail));
    }
}

public enum ClientPacketType : short { NetworkMessage, Handshake, ServiceHealth, DevMessage, SessionMessage }

/// <summary>A datagram on its way to the server.</summary>
public readonly record struct ClientPacket(ClientPacketType Type, byte[] Message)
{
    public static ClientPacketType TypeOf(NetworkPacketMessage.MessageType message) => message switch
    {
        NetworkPacketMessage.MessageType.PING_LoginQueue => ClientPacketType.SessionMessage,
        NetworkPacketMessage.MessageType.SERVICE_status => ClientPacketType.ServiceHealth,
        NetworkPacketMessage.MessageType.AUTH_request => ClientPacketType.Handshake,
        _ => ClientPacketType.NetworkMessage,
    };

    public byte[] toBytes() => PacketUtility.WithKind((short)Type, Message);

    /// <returns>Null if the datagram is too short.</returns>
    public static ClientPacket? Read(ReadOnlySpan<byte> datagram) => datagram.Length < 2 ? null
        : new((ClientPacketType)BinaryPrimitives.ReadInt16LittleEndian(datagram), datagram[2..].ToArray());
}

public enum ServerPacketEncryptionMode : short { None, AES, RSA }

/// <summary>A datagram on its way to a player.</summary>
public readonly record struct ServerPacket(ServerPacketEncryptionMode encryptionMode, byte[] message)
{
    public byte[] toBytes() => PacketUtility.WithKind((short)encryptionMode, message);

    public static ServerPacket Read(ReadOnlySpan<byte> datagram) =>
        new((ServerPacketEncryptionMode)BinaryPrimitives.ReadInt16LittleEndian(datagram), datagram[2..].ToArray());

    /// <summary>Type, length and message, before any encryption.</summary>
    public static byte[] BodyOf(NetworkPacketMessage.MessageType type, byte[] message) => NetworkPacket.Tail(0, (short)type, message, false);
}

internal static class PacketUtility
{
    public static byte[] WithKind(short kind, byte[] rest)
    {
        var bytes = new byte[2 + rest.Length];
        BinaryPrimitives.WriteInt16LittleEndian(bytes, kind);
        rest.CopyTo(bytes, 2);
        return bytes;
    }

    public static byte[] WithId(long id, byte[] rest)
    {
        var bytes = new byte[8 + rest.Length];
        BinaryPrimitives.WriteInt64LittleEndian(bytes, id);
        rest.CopyTo(bytes, 8);
        return bytes;
    }
}
