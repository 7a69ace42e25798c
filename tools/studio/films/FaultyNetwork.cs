using System.Net;
using System.Net.Sockets;

/// <summary>
/// Simulates a bad connection to a match server: it loses, delays, duplicates
/// and reorders datagrams. Time only passes when <see cref="Step"/> is called.
/// </summary>
public sealed class FaultyNetwork : IDisposable
{
    private const int Port = 8000;
    private const double DuplicatedDatagramShare = 0.05, UnstableSecondsAfterFault = 10;

    private readonly Socket _listeningSocket;
    private IPEndPoint _serverAddress;
    private readonly Random _random = new(1);
    private readonly Dictionary<IPEndPoint, Socket> _playerSockets = [];
    private readonly List<Socket> _abandonedSockets = [];
    private readonly Queue<(Action SendDatagram, double Time)> _uploadQueue = [];
    private readonly PriorityQueue<Action, (double Time, long Number)> _delayedDatagrams = new();
    private readonly byte[] _buffer = new byte[2048];
    private double _elapsedSeconds, _lastFaultTime = -UnstableSecondsAfterFault;
    private long _datagramCount;

    public FaultyNetwork(IPAddress server)
    {
        _serverAddress = new(server, Port);
        // Uses the next address after the server's, such as 127.5.6.8 after 127.5.6.7. It is almost
        // certainly free, because each server on this machine chooses its address at random.
        var bytes = server.GetAddressBytes();
        ListeningAddress = new([127, bytes[1], bytes[2], (byte)(bytes[3] % 254 + 1)]);
        _listeningSocket = Open(new(ListeningAddress, Port));
    }

    public IPAddress ListeningAddress { get; }
    public int LostDatagramCount { get; private set; }
    public double LossShare { get; set; } = 0.05;

    /// <summary>Whether the connection has no faults: nothing is lost, delayed, duplicated or reordered.</summary>
    private bool IsFaultless => LossShare == 0 && DelaySeconds == 0 && UploadQueueSeconds == 0;

    /// <summary>
    /// Whether the connection was bad within the last ten seconds,
    /// so that some lost messages may not have been sent again yet.
    /// </summary>
    public bool IsUnstable => _elapsedSeconds - _lastFaultTime < UnstableSecondsAfterFault;

    /// <summary>Whether all datagrams are held back. When this ends, they all arrive at once.</summary>
    public bool IsHoldingDatagrams { get; set; }

    /// <summary>How long a datagram is delayed each way, in seconds.</summary>
    public double DelaySeconds { get; set; } = 0.15;

    /// <summary>
    /// How long a datagram to the server also has to wait because the player's machine is uploading
    /// something else, in seconds. When the upload ends, all waiting datagrams are sent at once.
    /// </summary>
    public double UploadQueueSeconds { get; set; }

    /// <summary>
    /// Sends the datagrams to another server address from now on. Call
    /// after a restart of the server, which gives it a new address.
    /// </summary>
    public void SetServerAddress(IPAddress server) => _serverAddress = new(server, Port);

    /// <summary>
    /// Gives each player a new port, as if his router had been
    /// restarted. What the server still sends to the old ports is lost.
    /// </summary>
    public void ChangePlayerPorts()
    {
        _lastFaultTime = _elapsedSeconds;
        _abandonedSockets.AddRange(_playerSockets.Values);
        _playerSockets.Clear();
    }

    private static Socket Open(IPEndPoint endPoint)
    {
        var socket = new Socket(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp)
            { Blocking = false, ReceiveBufferSize = 1 << 20 };
        // Shares the match servers' port with other programs, because a service on this machine may already
        // use this port. The system chooses all other ports. These aren't shared, because the system could
        // then choose one that another run of the game uses, and that run would get the server's answers.
        if (endPoint.Port == Port)
            socket.SetSocketOption(SocketOptionLevel.Socket, SocketOptionName.ReuseAddress, true);
        socket.Bind(endPoint);
        return socket;
    }

    public void Step(double seconds)
    {
        _elapsedSeconds += seconds;
        if (!IsFaultless || IsHoldingDatagrams) _lastFaultTime = _elapsedSeconds;
        while (_listeningSocket.Available > 0)
        {
            EndPoint from = new IPEndPoint(IPAddress.Any, 0);
            var bytes = _buffer[.._listeningSocket.ReceiveFrom(_buffer, ref from)];
            if (!_playerSockets.TryGetValue((IPEndPoint)from, out var playerSocket))
                _playerSockets[(IPEndPoint)from] = playerSocket = Open(new(IPAddress.Loopback, 0));
            _uploadQueue.Enqueue((() => playerSocket.SendTo(bytes, _serverAddress), _elapsedSeconds));
        }
        while (_uploadQueue.TryPeek(out var next) && next.Time + UploadQueueSeconds <= _elapsedSeconds)
            ForwardDatagram(_uploadQueue.Dequeue().SendDatagram);
        foreach (var (player, playerSocket) in _playerSockets)
            while (playerSocket.Available > 0)
            {
                var bytes = _buffer[..playerSocket.Receive(_buffer)];
                ForwardDatagram(() => _listeningSocket.SendTo(bytes, player));
            }
        while (!IsHoldingDatagrams && _delayedDatagrams.TryPeek(out var sendDatagram, out var sendTimeAndSequenceNumber)
            && sendTimeAndSequenceNumber.Time <= _elapsedSeconds)
        {
            _delayedDatagrams.Dequeue();
            sendDatagram();
        }
    }

    private void ForwardDatagram(Action sendDatagram)
    {
        for (var copiesToSend = !IsFaultless && _random.NextDouble() < DuplicatedDatagramShare ? 2 : 1;
            copiesToSend > 0;
            copiesToSend--)
            if (_random.NextDouble() < LossShare)
                LostDatagramCount++;
            else
                _delayedDatagrams.Enqueue(sendDatagram,
                    (_elapsedSeconds + DelaySeconds * (0.8 + 0.4 * _random.NextDouble()), ++_datagramCount));
    }

    public void Dispose()
    {
        _listeningSocket.Dispose();
        foreach (var playerSocket in _playerSockets.Values.Concat(_abandonedSockets)) playerSocket.Dispose();
    }
}
