using System.Net;
using System.Net.Sockets;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace ServiceTool;

/// <summary>
/// A player at a match server who does everything that is forbidden: he floods it, sends junk logins, repeats what he and
/// others have sent, and orders about other people's cars.
/// </summary>
public sealed class Enemy : IDisposable
{
    private static readonly IPAddress From = new([127, 0, 0, 66]);

    private readonly MatchServer.MatchServer _server;
    private readonly Func<(string Id, string Ticket)?> _pay;
    private readonly Thread _thread;
    private readonly List<byte[]> _recorded = [];
    private volatile bool _isOver;

    /// <param name="pay">Pays for a race that the enemy can disturb, and returns his ID and ticket; null as long as there is none.</param>
    public Enemy(MatchServer.MatchServer server, Func<(string Id, string Ticket)?> pay)
    {
        (_server, _pay) = (server, pay);
        _thread = new(Live) { IsBackground = true, Name = "Enemy" };
        _thread.Start();
    }

    public int Attacks { get; private set; }

    private void Live()
    {
        var luck = new Random(1);
        using var junk = new Socket(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp);
        junk.Bind(new IPEndPoint(From, 0));
        var server = new IPEndPoint(_server.Address, 8000);
        using var pause = new ManualResetEventSlim();
        MatchGuest? guest = null;
        while (!_isOver)
        {
            if (guest is not { At: not (MatchGuest.Stage.Home or MatchGuest.Stage.Lost) })
            {
                guest?.Dispose();
                guest = _pay() is { } who ? new(_server.Address, _server.Certificate, who.Id, who.Ticket, from: From) { OnSent = bytes => Record(luck, bytes) } : null;
            }
            guest?.Update(_server.Now);
            if (guest?.At == MatchGuest.Stage.Racing) Meddle(guest, luck);
            // Some 3,000 a second.
            for (var i = 0; i < 30; i++) Throw(junk, server, luck);
            pause.Wait(10);
        }
        guest?.Dispose();
    }

    private void Record(Random luck, byte[] bytes)
    {
        if (_recorded.Count < 200) _recorded.Add(bytes);
        else _recorded[luck.Next(200)] = bytes;
    }

    private void Throw(Socket socket, IPEndPoint server, Random luck)
    {
        byte[] bytes;
        if (_recorded.Count > 0 && luck.Next(3) == 0) bytes = _recorded[luck.Next(_recorded.Count)];
        else
        {
            // The length of a login, or anything.
            luck.NextBytes(bytes = new byte[luck.Next(2) == 0 ? 258 : luck.Next(2, 1400)]);
            (bytes[0], bytes[1]) = ((byte)luck.Next(6), 0);
        }
        try
        {
            socket.SendTo(bytes, server);
            Attacks++;
        }
        catch (SocketException)
        {
            // The system's send buffer is full.
        }
    }

    private void Meddle(MatchGuest guest, Random luck)
    {
        var now = _server.Now;
        guest.Say(now, MessageType.MATCH_order_PitVehicle, new MSG_ORDER_PitVehicle { orderID = 1, vehicleID = (short)luck.Next(-3, 25), changeTyre = true, tyreOption = (short)luck.Next(-1, 20), targetFuel = float.NaN });
        guest.Say(now, MessageType.MATCH_order_SetStrategy, new MSG_ORDER_SetStrategy { orderID = 2, vehicleID = (short)luck.Next(20), engineMode = (short)luck.Next(-5, 50) });
        guest.Say(now, luck.Next(4) switch
        {
            0 => MessageType.WRAPPER_command_Shutdown,
            1 => MessageType.WRAPPER_event_OnPlayerDisconnect,
            2 => MessageType.DEBUG_command_EndSession,
            _ => (MessageType)luck.Next(1200),
        });
    }

    public void Dispose()
    {
        _isOver = true;
        _thread.Join();
    }
}
