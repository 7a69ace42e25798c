using System.Net;
using System.Security.Cryptography;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace MatchServer;

/// <summary>
/// A logged-in player, with the key that only he and the server have. Who sent
/// a packet follows from the key that decrypts it, never from its content.
/// </summary>
public sealed class PlayerSession(long id, string playerId, byte[] key, IPEndPoint address, DatagramSocket socket)
{
    private const int MaxPacketsPerSecond = 30, PacketNumberWindow = 1024;

    private readonly Aes _cipher = CreateCipher(key);
    private readonly Lock _lock = new();
    private readonly bool[] _isPacketNumberUsed = new bool[PacketNumberWindow];
    private readonly TokenBucket _packetLimit = new(MaxPacketsPerSecond, 3 * MaxPacketsPerSecond);
    private readonly Dictionary<MessageType, int> _newestChoices = [];
    private short _newestPacketNumber;

    /// <summary>
    /// Takes over the list of used packet numbers from the player's earlier session. Otherwise packets that
    /// somebody recorded then could be sent again now. This is only needed if both sessions have the same key.
    /// </summary>
    public void CopyUsedPacketNumbers(PlayerSession previousSession)
    {
        if (!previousSession.HasKey(key)) return;
        _newestPacketNumber = previousSession._newestPacketNumber;
        previousSession._isPacketNumberUsed.CopyTo(_isPacketNumberUsed, 0);
    }

    public bool HasKey(byte[] other) => CryptographicOperations.FixedTimeEquals(key, other);

    public long Id => id;
    public string PlayerId => playerId;
    public IPEndPoint Address => address;

    /// <summary>When the last packet from the player arrived, in seconds by the server's clock.</summary>
    public double LastPacketTime { get; set; }

    private static Aes CreateCipher(byte[] key)
    {
        var cipher = Aes.Create();
        cipher.Key = key;
        return cipher;
    }

    /// <returns>
    /// The decrypted packet; null if it isn't from the player, is a repeated one, or exceeds his limit.
    /// </returns>
    public NetworkPacket? Open(ReadOnlySpan<byte> bytes, double now, out bool isGenuine)
    {
        isGenuine = false;
        if (bytes.Length is 0 or > 1024 || bytes.Length % 16 != 0) return null;
        byte[] decryptedBytes;
        lock (_lock) decryptedBytes = _cipher.DecryptEcb(bytes, PaddingMode.None);
        var length = GetLengthWithoutPadding(decryptedBytes);
        if (length < 2 + NetworkPacket.HeaderLength) return null;
        try
        {
            var number = BitConverter.ToInt16(decryptedBytes);
            var packet =
                new NetworkPacket().ReadMessageByteArray(decryptedBytes.AsSpan(2, length - 2),
                    NetworkPacket.Mode.Client);
            // Random data from other senders can look like a packet by chance, but its length is then wrong.
            if (packet.GetInternalMessageByteArray().Length != length - 2 - NetworkPacket.HeaderLength
                || !Enum.IsDefined(packet.GetNetworkMessageType()))
                return null;
            if (!_packetLimit.TryTakeToken(now)) return null;
            packet.mPlayerID = id;
            isGenuine = true;
            return TryMarkPacketAsReceived(number) ? packet : null;
        }
        catch (InvalidDataException)
        {
            return null;
        }
    }

    /// <summary>
    /// The length without padding; -1 if the padding is wrong. Throws no exception,
    /// because that would be too slow if thousands of forged packets arrive.
    /// </summary>
    private static int GetLengthWithoutPadding(ReadOnlySpan<byte> paddedBytes)
    {
        int paddingLength = paddedBytes[^1];
        return paddingLength is > 0 and <= 16 && !paddedBytes[^paddingLength..].ContainsAnyExcept((byte)paddingLength)
            ? paddedBytes.Length - paddingLength
            : -1;
    }

    /// <summary>
    /// Marks a packet's number as used. Returns false if it was used before, so that a packet
    /// that was recorded and sent again is ignored. Numbers run from 1 to 32767, then start over.
    /// </summary>
    private bool TryMarkPacketAsReceived(short number)
    {
        if (number < 1) return false;
        if (_newestPacketNumber == 0) _newestPacketNumber = (short)(number == 1 ? short.MaxValue : number - 1);
        var ahead = (number - _newestPacketNumber + short.MaxValue) % short.MaxValue;
        if (ahead is > 0 and < short.MaxValue / 2)
        {
            for (var i = 1; i <= Math.Min(ahead, PacketNumberWindow); i++)
                _isPacketNumberUsed[(_newestPacketNumber + i) % short.MaxValue % PacketNumberWindow] = false;
            _newestPacketNumber = number;
        }
        else if (ahead != 0 && short.MaxValue - ahead >= PacketNumberWindow - 1) return false;
        ref var isNumberUsed = ref _isPacketNumberUsed[number % short.MaxValue % PacketNumberWindow];
        if (isNumberUsed) return false;
        return isNumberUsed = true;
    }

    /// <summary>
    /// Records a choice that the player can change again, such as the circuit of the next race. His
    /// game numbers these choices. After a restart it counts from 1 again, but then has a new session.
    /// </summary>
    /// <returns>False if a newer choice of the same kind has overtaken this one.</returns>
    public bool TryMakeChoice(MessageType kind, int choiceID)
    {
        if (choiceID < _newestChoices.GetValueOrDefault(kind)) return false;
        _newestChoices[kind] = choiceID;
        return true;
    }

    /// <summary>Sends the player a message; any thread may call this.</summary>
    public void Send(MessageType type, NetworkPacketMessage message) => Send(type, Serializer.Serialize(message));

    public void Send(MessageType type, byte[] message)
    {
        byte[] body;
        lock (_lock) body = _cipher.EncryptEcb(ServerPacket.CreateBody(type, message), PaddingMode.PKCS7);
        socket.Send(new ServerPacket(ServerPacketEncryptionMode.AES, body).toBytes(), address);
    }
}

/// <summary>
/// Limits how often something may happen: a certain number of
/// times a second, and more often for a moment after a pause.
/// </summary>
public sealed class TokenBucket(double tokensPerSecond, double max)
{
    private double _usedTokens, _lastUpdateTime = double.NaN;

    public bool TryTakeToken(double now)
    {
        if (!double.IsNaN(_lastUpdateTime))
            _usedTokens = Math.Max(0, _usedTokens - Math.Max(0, now - _lastUpdateTime) * tokensPerSecond);
        _lastUpdateTime = now;
        if (_usedTokens + 1 > max) return false;
        _usedTokens++;
        return true;
    }
}
