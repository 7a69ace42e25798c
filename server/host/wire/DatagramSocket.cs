using System.Collections.Concurrent;
using System.Net;
using System.Net.Sockets;

namespace MatchServer;

/// <summary>
/// The socket of a match server. Its own thread receives datagrams and keeps them until
/// the server takes them. A server with a manual clock has no such thread and reads them
/// from the socket itself, because its time can pass faster than a thread could receive.
/// </summary>
public sealed class DatagramSocket : IDisposable
{
    /// <summary>The port of all match servers. Players' games are told only the address.</summary>
    public const int Port = 8000;

    private const int MaxWaitingDatagrams = 20_000, BufferSize = 4 << 20, MaxDatagramSize = 2048;

    private readonly Socket _socket;
    private readonly Thread? _listeningThread;
    private readonly byte[] _buffer = new byte[MaxDatagramSize];
    private readonly ConcurrentQueue<(byte[] Bytes, IPEndPoint From)> _receivedDatagrams = [];
    private volatile bool _isClosed;

    /// <exception cref="SocketException">The address is taken.</exception>
    public DatagramSocket(IPAddress address, bool hasManualClock = false)
    {
        // A public server can be reached over IPv4 and IPv6, because
        // some homes have an address of their own only in IPv6.
        var isDualStack = address.Equals(IPAddress.Any) && Socket.OSSupportsIPv6;
        _socket = new(isDualStack ? AddressFamily.InterNetworkV6 : address.AddressFamily, SocketType.Dgram,
            ProtocolType.Udp)
        {
            ReceiveBufferSize = BufferSize, SendBufferSize = BufferSize
        };
        if (isDualStack)
        {
            _socket.DualMode = true;
            AvoidTemporaryIPv6SourceAddress();
        }
        // A public server and one inside a game can share the port
        // on the same machine, because each has its own addresses.
        _socket.SetSocketOption(SocketOptionLevel.Socket, SocketOptionName.ReuseAddress, true);
        try
        {
            if (IsAddressTaken(address)) throw new SocketException((int)SocketError.AddressAlreadyInUse);
            _socket.Bind(new IPEndPoint(isDualStack ? IPAddress.IPv6Any : address, Port));
        }
        catch (SocketException socketError)
        {
            _socket.Dispose();
            throw new SocketException((int)socketError.SocketErrorCode,
                $"UDP port {Port} on {address} can't be used: {socketError.Message}.");
        }
        if (hasManualClock) return;
        _listeningThread = new(Listen) { Name = "MatchWire", IsBackground = true };
        _listeningThread.Start();
    }

    /// <summary>
    /// Makes the server answer from the address that its name leads to. Many Linux machines also take a
    /// new IPv6 address every day and answer from that one, which games don't accept as the server's.
    /// </summary>
    private void AvoidTemporaryIPv6SourceAddress()
    {
        const int ipv6OptionLevel = 41, addressPreferencesOption = 72, permanentAddressPreference = 2;
        try
        {
            if (OperatingSystem.IsLinux())
                _socket.SetRawSocketOption(ipv6OptionLevel, addressPreferencesOption,
                    BitConverter.GetBytes(permanentAddressPreference));
        }
        catch (SocketException)
        {
            // Some containers don't support the option to prefer a permanent address. The server then runs without it.
        }
    }

    /// <summary>
    /// Whether another server already answers at this address. The system would let both use it,
    /// and each would get half of the packets. Only checked for addresses where that can happen.
    /// </summary>
    private static bool IsAddressTaken(IPAddress address)
    {
        const int timeoutMilliseconds = 200;
        if (!address.Equals(IPAddress.Any) && !address.Equals(IPAddress.Loopback)) return false;
        using var probe = new Socket(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp)
            { ReceiveTimeout = timeoutMilliseconds };
        try
        {
            probe.SendTo(new VLTShared.ClientPacket(VLTShared.ClientPacketType.ServiceHealth, []).toBytes(),
                new IPEndPoint(IPAddress.Loopback, Port));
            return probe.Receive(new byte[MaxDatagramSize]) > 0;
        }
        catch (SocketException)
        {
            return false; // nobody answers
        }
    }

    /// <summary>Raised on the listening thread when a datagram has arrived.</summary>
    public event Action? DatagramArrived;

    private void Listen()
    {
        while (!_isClosed)
        {
            try
            {
                if (!CanReceive(_socket)) continue;
                var datagram = Receive();
                // Further datagrams are dropped, so that a flood can't fill the memory.
                if (_receivedDatagrams.Count >= MaxWaitingDatagrams) continue;
                _receivedDatagrams.Enqueue(datagram);
                DatagramArrived?.Invoke();
            }
            catch (SocketException)
            {
                // Ignores the error and waits for the next datagram. Either the received
                // datagram was too long, or the system reports that an earlier answer
                // couldn't be delivered, because the player's machine no longer listens.
            }
            catch (ObjectDisposedException)
            {
                return;
            }
        }
    }

    /// <summary>
    /// On a Mac, waits up to 50 ms for a datagram and returns whether there is one.
    /// A thread can't wait in the receiving call itself there, because closing the
    /// socket wouldn't wake it. On other systems it can, so this is always true.
    /// </summary>
    public static bool CanReceive(Socket socket) => !OperatingSystem.IsMacOS()
        || socket.Poll(TimeSpan.FromMilliseconds(50), SelectMode.SelectRead);

    private (byte[] Bytes, IPEndPoint From) Receive()
    {
        EndPoint from =
            new IPEndPoint(_socket.AddressFamily == AddressFamily.InterNetworkV6 ? IPAddress.IPv6Any : IPAddress.Any,
                0);
        var length = _socket.ReceiveFrom(_buffer, ref from);
        return (_buffer[..length], (IPEndPoint)from);
    }

    public bool TryTakeDatagram(out byte[] bytes, out IPEndPoint from)
    {
        while (_listeningThread == null && _socket.Poll(0, SelectMode.SelectRead))
            try
            {
                (bytes, from) = Receive();
                return true;
            }
            catch (SocketException)
            {
                // Goes on with the next datagram. Either this one was too long, or the error is
                // about a datagram that was sent to a player whose machine no longer listens.
            }
        var hasDatagram = _receivedDatagrams.TryDequeue(out var datagram);
        (bytes, from) = datagram;
        return hasDatagram;
    }

    /// <summary>
    /// Sends a datagram; any thread may call this. If it can't be sent, it is lost, as datagrams can be anyway.
    /// </summary>
    public void Send(byte[] bytes, IPEndPoint to)
    {
        try
        {
            if (!_isClosed) _socket.SendTo(bytes, to);
        }
        catch (Exception error) when (error is SocketException or ObjectDisposedException)
        {
        }
    }

    public void Dispose()
    {
        _isClosed = true;
        _socket.Dispose();
        _listeningThread?.Join(1000);
    }
}
