using System.Net;
using System.Security.Cryptography;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace MatchServer;

/// <summary>
/// A player who has logged in, with the key that only he and the server have. Who speaks follows from the key that opens a
/// packet, never from what the packet says.
/// </summary>
public sealed class PlayerSession(long id, string playerId, byte[] key, IPEndPoint address, Wire wire)
{
    private const int PacketsPerSecond = 30, Window = 1024;

    private readonly Aes _cipher = CreateCipher(key);
    private readonly Lock _turn = new();
    private readonly bool[] _seen = new bool[Window];
    private readonly Allowance _allowance = new(PacketsPerSecond, 3 * PacketsPerSecond);
    private short _newest;

    /// <summary>Logs in again under the same key: what was heard before still counts as heard.</summary>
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

    /// <summary>By the server's clock, in seconds.</summary>
    public double LastHeard { get; set; }

    private static Aes CreateCipher(byte[] key)
    {
        var cipher = Aes.Create();
        cipher.Key = key;
        return cipher;
    }

    /// <returns>None for what the player did not send just now.</returns>
    public NetworkPacket? Open(ReadOnlySpan<byte> bytes, double now, out bool isGenuine)
    {
        isGenuine = false;
        if (bytes.Length is 0 or > 1024 || bytes.Length % 16 != 0) return null;
        byte[] tail;
        lock (_turn) tail = _cipher.DecryptEcb(bytes, PaddingMode.None);
        var length = LengthWithin(tail);
        if (length < 2 + NetworkPacket.HeadLength) return null;
        try
        {
            var number = BitConverter.ToInt16(tail);
            var packet = new NetworkPacket().ReadMessageByteArray(tail.AsSpan(2, length - 2), NetworkPacket.Mode.Client);
            // Of the junk that others send in his name, some reads like a packet by chance. His own are full to the last byte.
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

    /// <summary>Without its padding; -1 where that is wrong. Junk comes by the thousands, too many for as many exceptions.</summary>
    private static int LengthWithin(ReadOnlySpan<byte> padded)
    {
        int padding = padded[^1];
        return padding is > 0 and <= 16 && !padded[^padding..].ContainsAnyExcept((byte)padding) ? padded.Length - padding : -1;
    }

    /// <summary>A packet that is recorded and sent again changes nothing. Numbers run from 1 to 32767 and round.</summary>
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

    /// <summary>From any thread.</summary>
    public void Send(MessageType type, NetworkPacketMessage message) => Send(type, Serializer.Serialize(message));

    public void Send(MessageType type, byte[] message)
    {
        byte[] body;
        lock (_turn) body = _cipher.EncryptEcb(ServerPacket.BodyOf(type, message), PaddingMode.PKCS7);
        wire.Send(new ServerPacket(ServerPacketEncryptionMode.AES, body).toBytes(), address);
    }
}

/// <summary>So many a second, and a few more after a pause.</summary>
public sealed class Allowance(double perSecond, double most)
{
    private double _taken, _at = double.NaN;

    public bool Take(double now)
    {
        if (!double.IsNaN(_at)) _taken = Math.Max(0, _taken - Math.Max(0, now - _at) * perSecond);
        _at = now;
        if (_taken + 1 > most) return false;
        _taken++;
        return true;
    }
}
