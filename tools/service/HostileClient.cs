using System.Net;
using System.Net.Sockets;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace ServiceTool;

/// <summary>
/// Attacks a match server: floods it, sends junk logins, repeats its
/// own earlier packets, and sends orders for other players' cars.
/// </summary>
public sealed class HostileClient : IDisposable
{
    private static readonly IPAddress AttackerAddress = new([127, 0, 0, 66]);

    private readonly MatchServer.MatchServer _server;
    private readonly Func<(string Id, string Ticket)?> _payForRace;
    private readonly Thread _thread;
    private readonly List<byte[]> _recordedPackets = [];
    private volatile bool _isAttackOver;

    /// <param name="pay">
    /// Pays for the attacker's next race, and returns his player ID and ticket; returns null if he can't race yet.
    /// </param>
    public HostileClient(MatchServer.MatchServer server, Func<(string Id, string Ticket)?> pay)
    {
        _server = server;
        _payForRace = pay;
        _thread = new(AttackUntilDisposed) { IsBackground = true, Name = "Enemy" };
        _thread.Start();
    }

    public int AttackCount { get; private set; }

    private void AttackUntilDisposed()
    {
        var random = new Random(1);
        using var floodSocket = new Socket(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp);
        floodSocket.Bind(new IPEndPoint(AttackerAddress, 0));
        var server = new IPEndPoint(_server.Address, 8000);
        using var neverSetEvent = new ManualResetEventSlim();
        MatchServerClient? client = null;
        while (!_isAttackOver)
        {
            if (client is not { CurrentStage: not (MatchServerClient.Stage.Home or MatchServerClient.Stage.Failed) })
            {
                client?.Dispose();
                client = _payForRace() is { } who
                    ? new(_server.Address, _server.Certificate, who.Id, who.Ticket, from: AttackerAddress)
                    {
                        OnDatagramSent = bytes => SamplePacketForReplay(random, bytes)
                    }
                    : null;
            }
            client?.Update(_server.Now);
            if (client?.CurrentStage == MatchServerClient.Stage.Racing) SendOrdersForOtherCars(client, random);
            // Sends about 3,000 packets a second.
            for (var i = 0; i < 30; i++) SendHostilePacket(floodSocket, server, random);
            neverSetEvent.Wait(10);
        }
        client?.Dispose();
    }

    private void SamplePacketForReplay(Random random, byte[] bytes)
    {
        if (_recordedPackets.Count < 200)
            _recordedPackets.Add(bytes);
        else
            _recordedPackets[random.Next(200)] = bytes;
    }

    private void SendHostilePacket(Socket socket, IPEndPoint server, Random random)
    {
        byte[] bytes;
        if (_recordedPackets.Count > 0 && random.Next(3) == 0)
            bytes = _recordedPackets[random.Next(_recordedPackets.Count)];
        else
        {
            // Creates a packet of random bytes. Half of these packets are
            // as long as a login, so that the server tries to decrypt them.
            random.NextBytes(bytes = new byte[random.Next(2) == 0 ? 258 : random.Next(2, 1400)]);
            (bytes[0], bytes[1]) = ((byte)random.Next(6), 0);
        }
        try
        {
            socket.SendTo(bytes, server);
            AttackCount++;
        }
        catch (SocketException)
        {
            // The packet isn't sent, because the system's send buffer is full.
        }
    }

    private void SendOrdersForOtherCars(MatchServerClient client, Random random)
    {
        var now = _server.Now;
        client.SendMessage(now, MessageType.MATCH_order_PitVehicle, new MSG_ORDER_PitVehicle
        {
            orderID = 1, vehicleID = (short)random.Next(-3, 25),
            changeTyre = true, tyreOption = (short)random.Next(-1, 20), targetFuel = float.NaN
        });
        client.SendMessage(now, MessageType.MATCH_order_SetStrategy, new MSG_ORDER_SetStrategy
        {
            orderID = 2, vehicleID = (short)random.Next(20), engineMode = (short)random.Next(-5, 50)
        });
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
        _isAttackOver = true;
        _thread.Join();
    }
}
