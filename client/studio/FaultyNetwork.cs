using System.Net;
using System.Net.Sockets;

/// <summary>
/// A bad connection to a match server, which loses, delays, doubles and reorders datagrams. Its time passes only in <see cref="Step"/>.
/// </summary>
public sealed class FaultyNetwork : IDisposable
{
    private const int Port = 8000;
    private const double Twice = 0.05, TroubledFor = 10;

    private readonly Socket _entrance;
    private IPEndPoint _server;
    private readonly Random _chance = new(1);
    private readonly Dictionary<IPEndPoint, Socket> _players = [];
    private readonly List<Socket> _left = [];
    private readonly PriorityQueue<Action, (double Time, long Number)> _underway = new();
    private readonly byte[] _buffer = new byte[2048];
    private double _now, _lastBad = -TroubledFor;
    private long _carried;

    public FaultyNetwork(IPAddress server)
    {
        _server = new(server, Port);
        // Uses the address next to the server's. Each run chooses its server's address at random, so the next one is free, too.
        var bytes = server.GetAddressBytes();
        Address = new([127, bytes[1], bytes[2], (byte)(bytes[3] % 254 + 1)]);
        _entrance = Open(new(Address, Port));
    }

    public IPAddress Address { get; }
    public int Lost { get; private set; }
    public double Loss { get; set; } = 0.05;

    /// <summary>Whether nothing is lost or delayed. Then nothing is doubled or reordered, either.</summary>
    private bool IsGood => Loss == 0 && Delay == 0;

    /// <summary>Whether the connection was bad a moment ago, so that some lost messages may not have been repeated yet.</summary>
    public bool IsTroubled => _now - _lastBad < TroubledFor;

    /// <summary>Whether all datagrams are held back. They arrive in a bunch afterwards.</summary>
    public bool IsHeld { get; set; }

    /// <summary>How long a datagram is delayed each way, in seconds.</summary>
    public double Delay { get; set; } = 0.15;

    /// <summary>
    /// Sends the datagrams to another server address from now on. Call
    /// when the server was restarted, because it has a new address then.
    /// </summary>
    public void LeadTo(IPAddress server) => _server = new(server, Port);

    /// <summary>
    /// From now on, the server sees each player at another port, as after a
    /// restart of the player's router. What it sends to the old ports is lost.
    /// </summary>
    public void MovePlayers()
    {
        _left.AddRange(_players.Values);
        _players.Clear();
    }

    private static Socket Open(IPEndPoint at)
    {
        var socket = new Socket(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp) { Blocking = false, ReceiveBufferSize = 1 << 20 };
        // A service on this machine may use the port at all addresses. It only shares it with sockets that set this option, too.
        socket.SetSocketOption(SocketOptionLevel.Socket, SocketOptionName.ReuseAddress, true);
        socket.Bind(at);
        return socket;
    }

    public void Step(double seconds)
    {
        _now += seconds;
        if (!IsGood || IsHeld) _lastBad = _now;
        while (_entrance.Available > 0)
        {
            EndPoint from = new IPEndPoint(IPAddress.Any, 0);
            var bytes = _buffer[.._entrance.ReceiveFrom(_buffer, ref from)];
            if (!_players.TryGetValue((IPEndPoint)from, out var way)) _players[(IPEndPoint)from] = way = Open(new(IPAddress.Loopback, 0));
            Carry(() => way.SendTo(bytes, _server));
        }
        foreach (var (player, way) in _players)
            while (way.Available > 0)
            {
                var bytes = _buffer[..way.Receive(_buffer)];
                Carry(() => _entrance.SendTo(bytes, player));
            }
        while (!IsHeld && _underway.TryPeek(out var deliver, out var due) && due.Time <= _now)
        {
            _underway.Dequeue();
            deliver();
        }
    }

    private void Carry(Action deliver)
    {
        for (var copies = !IsGood && _chance.NextDouble() < Twice ? 2 : 1; copies > 0; copies--)
            if (_chance.NextDouble() < Loss) Lost++;
            else _underway.Enqueue(deliver, (_now + Delay * (0.8 + 0.4 * _chance.NextDouble()), ++_carried));
    }

    public void Dispose()
    {
        _entrance.Dispose();
        foreach (var way in _players.Values.Concat(_left)) way.Dispose();
    }
}
