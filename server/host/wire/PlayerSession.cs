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
    private const int PacketsPerSecond = 30, Window = 1024;

    private readonly Aes _cipher = CreateCipher(key);
    private readonly Lock _lock = new();
    private readonly bool[] _seen = new bool[Window];
    private readonly TokenBucket _allowance = new(PacketsPerSecond, 3 * PacketsPerSecond);
    private short _newest;

    /// <summary>
    /// Takes over from the player's earlier session. If the key is still
    /// the same, packets that arrived before can't be used a second time.
    /// </summary>
    public void GoOnFrom(PlayerSession before)
    {
        if (!before.HasKey(key)) return;
        _newest = before._newest;
        before._seen.CopyTo(_seen, 0);
    }

    public bool HasKey(byte[] other) => CryptographicOperations.FixedTimeEquals(key, other);

    public long Id => id;
    public string PlayerId => playerId;
    public IPEndPoint Address => address;

    /// <summary>When the last packet from the player arrived, in seconds by the server's clock.</summary>
    public double LastHeard { get; set; }

    private static Aes CreateCipher(byte[] key)
    {
        var cipher = Aes.Create();
        cipher.Key = key;
        return cipher;
    }

    /// <returns>The decrypted packet; null if it isn't from the player, is a repeated one, or exceeds his limit.</returns>
    public NetworkPacket? Open(ReadOnlySpan<byte> bytes, double now, out bool isGenuine)
    {
        isGenuine = false;
        if (bytes.Length is 0 or > 1024 || bytes.Length % 16 != 0) return null;
        byte[] tail;
        lock (_lock) tail = _cipher.DecryptEcb(bytes, PaddingMode.None);
        var length = LengthWithin(tail);
        if (length < 2 + NetworkPacket.HeadLength) return null;
        try
        {
            var number = BitConverter.ToInt16(tail);
            var packet = new NetworkPacket().ReadMessageByteArray(tail.AsSpan(2, length - 2), NetworkPacket.Mode.Client);
            // Random data from other senders can look like a packet by chance, but its length is then wrong.
            if (packet.GetInternalMessageByteArray().Length != length - 2 - NetworkPacket.HeadLength || !Enum.IsDefined(packet.GetNetworkMessageType())) return null;
            if (!_allowance.Take(now)) return null;
            packet.mPlayerID = id;
            isGenuine = true;
            return IsNew(number) ? packet : null;
        }
        catch (InvalidDataException)
        {
            return null;
        }
    }

    /// <summary>
    /// The length without padding; -1 if the padding is wrong. Exceptions would be too slow, because junk can come by the thousands.
    /// </summary>
    private static int LengthWithin(ReadOnlySpan<byte> padded)
    {
        int padding = padded[^1];
        return padding is > 0 and <= 16 && !padded[^padding..].ContainsAnyExcept((byte)padding) ? padded.Length - padding : -1;
    }

    /// <summary>
    /// Marks a packet's number as used. Returns false if it was used before, so that a packet
    /// that was recorded and sent again is ignored. Numbers run from 1 to 32767, then start over.
    /// </summary>
    private bool IsNew(short number)
    {
        if (number < 1) return false;
        if (_newest == 0) _newest = (short)(number == 1 ? short.MaxValue : number - 1);
        var ahead = (number - _newest + short.MaxValue) % short.MaxValue;
        if (ahead is > 0 and < short.MaxValue / 2)
        {
            for (var i = 1; i <= Math.Min(ahead, Window); i++) _seen[(_newest + i) % short.MaxValue % Window] = false;
            _newest = number;
        }
        else if (ahead != 0 && short.MaxValue - ahead >= Window - 1) return false;
        ref var seen = ref _seen[number % short.MaxValue % Window];
        if (seen) return false;
        return seen = true;
    }

    /// <summary>Sends the player a message; any thread may call this.</summary>
    public void Send(MessageType type, NetworkPacketMessage message) => Send(type, Serializer.Serialize(message));

    public void Send(MessageType type, byte[] message)
    {
        byte[] body;
        lock (_lock) body = _cipher.EncryptEcb(ServerPacket.BodyOf(type, message), PaddingMode.PKCS7);
        socket.Send(new ServerPacket(ServerPacketEncryptionMode.AES, body).toBytes(), address);
    }
}

/// <summary>Limits something to <paramref name="perSecond"/> times a second, with up to <paramref name="max"/> at once after a pause.</summary>
public sealed class TokenBucket(double perSecond, double max)
{
    private double _used, _updatedAt = double.NaN;

    public bool Take(double now)
    {
        if (!double.IsNaN(_updatedAt)) _used = Math.Max(0, _used - Math.Max(0, now - _updatedAt) * perSecond);
        _updatedAt = now;
        if (_used + 1 > max) return false;
        _used++;
        return true;
    }
}
