using System.Net;
using System.Net.Sockets;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace ServiceTool;

/// <summary>
/// Attacks a match server: floods it, sends junk logins, repeats its own earlier packets, and sends orders for other players' cars.
/// </summary>
public sealed class HostileClient : IDisposable
{
    private static readonly IPAddress From = new([127, 0, 0, 66]);

    private readonly MatchServer.MatchServer _server;
    private readonly Func<(string Id, string Ticket)?> _pay;
    private readonly Thread _thread;
    private readonly List<byte[]> _recorded = [];
    private volatile bool _isOver;

    /// <param name="pay">Pays for the attacker's next race, and returns his player ID and ticket; returns null if he can't race yet.</param>
    public HostileClient(MatchServer.MatchServer server, Func<(string Id, string Ticket)?> pay)
    {
        (_server, _pay) = (server, pay);
        _thread = new(Live) { IsBackground = true, Name = "Enemy" };
        _thread.Start();
    }

    public int Attacks { get; private set; }

    private void Live()
    {
        var random = new Random(1);
        using var junk = new Socket(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp);
        junk.Bind(new IPEndPoint(From, 0));
        var server = new IPEndPoint(_server.Address, 8000);
        using var pause = new ManualResetEventSlim();
        ProtocolClient? client = null;
        while (!_isOver)
        {
            if (client is not { CurrentStage: not (ProtocolClient.Stage.Home or ProtocolClient.Stage.Lost) })
            {
                client?.Dispose();
                client = _pay() is { } who ? new(_server.Address, _server.Certificate, who.Id, who.Ticket, from: From) { OnSent = bytes => Record(random, bytes) } : null;
            }
            client?.Update(_server.Now);
            if (client?.CurrentStage == ProtocolClient.Stage.Racing) Meddle(client, random);
            // Sends about 3,000 packets a second.
            for (var i = 0; i < 30; i++) Throw(junk, server, random);
            pause.Wait(10);
        }
        client?.Dispose();
    }

    private void Record(Random random, byte[] bytes)
    {
        if (_recorded.Count < 200) _recorded.Add(bytes);
        else _recorded[random.Next(200)] = bytes;
    }

    private void Throw(Socket socket, IPEndPoint server, Random random)
    {
        byte[] bytes;
        if (_recorded.Count > 0 && random.Next(3) == 0) bytes = _recorded[random.Next(_recorded.Count)];
        else
        {
            // Random bytes, half of them with the length of a login.
            random.NextBytes(bytes = new byte[random.Next(2) == 0 ? 258 : random.Next(2, 1400)]);
            (bytes[0], bytes[1]) = ((byte)random.Next(6), 0);
        }
        try
        {
            socket.SendTo(bytes, server);
            Attacks++;
        }
        catch (SocketException)
        {
            // The packet isn't sent, because the system's send buffer is full.
        }
    }

    private void Meddle(ProtocolClient client, Random random)
    {
        var now = _server.Now;
        client.SendMessage(now, MessageType.MATCH_order_PitVehicle, new MSG_ORDER_PitVehicle { orderID = 1, vehicleID = (short)random.Next(-3, 25), changeTyre = true, tyreOption = (short)random.Next(-1, 20), targetFuel = float.NaN });
        client.SendMessage(now, MessageType.MATCH_order_SetStrategy, new MSG_ORDER_SetStrategy { orderID = 2, vehicleID = (short)random.Next(20), engineMode = (short)random.Next(-5, 50) });
        client.SendMessage(now, random.Next(4) switch
        {
            0 => MessageType.WRAPPER_command_Shutdown,
            1 => MessageType.WRAPPER_event_OnPlayerDisconnect,
            2 => MessageType.DEBUG_command_EndSession,
            _ => (MessageType)random.Next(1200),
        });
    }

    public void Dispose()
    {
        _isOver = true;
        _thread.Join();
    }
}
