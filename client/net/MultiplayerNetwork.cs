using System.Collections.Concurrent;
using System.Net;
using System.Net.Sockets;

/// <summary>
/// The game's only line to the match server. A thread of its own hears what comes and keeps what may be the server's; the
/// game takes one packet a frame. Where frames fly because nobody watches, each of them listens itself: a thread would be late.
/// </summary>
public sealed class MultiplayerNetwork
{
    private const int targetPort = 8000, socketBufferSize = 1 << 20, socketTimeOutMS = 500, socketTimeToLive = 255, MostWaiting = 2000, LongestDatagram = 2048;

    private readonly MultiplayerClient mOwner;
    private readonly MultiplayerMessagesProcessor messagesProcessor;
    private readonly ConcurrentQueue<(ServerPacket Packet, double Arrived)> mPacketQueue = [];

    /// <summary>In seconds. Where frames fly, time passes with them; the thread that listens has none.</summary>
    private readonly Func<double> mNow = Services.Current.HasWindow ? () => MachineTime.Now.TotalSeconds : () => Clock.RealTime;
    private Socket? mClient;
    private Thread? mListenerThread;
    private readonly byte[] mBuffer = new byte[LongestDatagram];
    private volatile IPEndPoint? mTargetIP;
    private IPAddress? mKnownAs;

    /// <summary>Why the last datagram was left out; the listening thread has no log.</summary>
    private string? mRefused;
    private short mMessageCounter = 1, mSessionMessageCounter = 1;

    public readonly MultiplayerOrdersManager orders;
    public readonly NetworkStatusManager statusManager = new();
    public readonly MultiplayerSecurity security = new();
    public readonly TrafficLogger traffic = new();
    public readonly MessagePooling messagePooling = new();

    /// <summary>What arrives in the meantime is nobody's.</summary>
    public volatile bool mProcessPackets;

    public MultiplayerNetwork(MultiplayerClient inOwner)
    {
        mOwner = inOwner;
        messagesProcessor = new(inOwner);
        orders = new((type, body) => SendMessage(type, new NetworkMessage(body)));
    }

    /// <summary>From now on this is the server.</summary>
    /// <param name="inKnownAs">The address by which others know it, where this player reaches it by another one.</param>
    public void SetTarget(IPAddress inAddress, IPAddress? inKnownAs = null)
    {
        (mTargetIP, mKnownAs) = (new(inAddress, targetPort), inKnownAs ?? inAddress);
        if (mClient?.AddressFamily != inAddress.AddressFamily) ForceStopClient(false);
    }

    /// <summary>Servers with a name have no address that could be compared; theirs is looked up at each start.</summary>
    public bool IsTarget(string? address) => IPAddress.TryParse(address, out var known) && (known.Equals(IPAddress.Any) || known.Equals(mKnownAs));

    // ---- The socket ----

    /// <returns>False without a server to talk to.</returns>
    public bool TryStartConnection()
    {
        if (mClient != null) return true;
        if (mTargetIP is not { } target) return false;
        var socket = new Socket(target.AddressFamily, SocketType.Dgram, ProtocolType.Udp)
        {
            SendTimeout = socketTimeOutMS, SendBufferSize = socketBufferSize, ReceiveBufferSize = socketBufferSize,
        };
        if (target.AddressFamily == AddressFamily.InterNetwork) socket.Ttl = socketTimeToLive;
        socket.Bind(new IPEndPoint(target.AddressFamily == AddressFamily.InterNetworkV6 ? IPAddress.IPv6Any : IPAddress.Any, 0));
        mClient = socket;
        if (Services.Current.HasWindow)
        {
            mListenerThread = new(() => Listen(socket)) { Name = "MatchListener", IsBackground = true };
            mListenerThread.Start();
        }
        Debug.Log("[Network] Socket is now listening");
        return true;
    }

    private void Listen(Socket socket)
    {
        while (true)
        {
            try
            {
                if (MatchServer.Wire.HasArrived(socket)) Hear(socket);
            }
            catch (ObjectDisposedException)
            {
                return;
            }
            catch (SocketException error) when (error.SocketErrorCode is SocketError.OperationAborted or SocketError.Interrupted or SocketError.Shutdown or SocketError.NotSocket)
            {
                return;    // closed
            }
            catch (SocketException)
            {
                // The server is away for a moment.
            }
        }
    }

    private void HearWhatIsThere(Socket socket)
    {
        while (socket.Poll(0, SelectMode.SelectRead))
            try
            {
                Hear(socket);
            }
            catch (SocketException)
            {
                // The server is away for a moment.
            }
    }

    private void Hear(Socket socket)
    {
        EndPoint from = new IPEndPoint(socket.AddressFamily == AddressFamily.InterNetworkV6 ? IPAddress.IPv6Any : IPAddress.Any, 0);
        var length = socket.ReceiveFrom(mBuffer, ref from);
        if (!mProcessPackets || mPacketQueue.Count >= MostWaiting) return;
        if (PacketValidator.ValidateServerPacket(mBuffer.AsSpan(0, length), from, mTargetIP) is { } wrong) mRefused = wrong;
        else mPacketQueue.Enqueue((ServerPacket.Read(mBuffer.AsSpan(0, length)), mNow()));
    }

    public void ForceStopClient(bool inStopStatusManager)
    {
        // Closing it wakes the thread that listens.
        mClient?.Dispose();
        mListenerThread?.Join(1000);
        (mClient, mListenerThread) = (null, null);
        if (inStopStatusManager) statusManager.Stop(true);
    }

    // ---- Frame by frame ----

    public void OnUpdate()
    {
        if (mListenerThread == null && mClient is { } socket) HearWhatIsThere(socket);
        if (Interlocked.Exchange(ref mRefused, null) is { } wrong) PacketValidator.Report(wrong);
        if (mOwner.data.isSessionValid && mProcessPackets) orders.OnUpdate();
        // One a frame is enough; in long frames and after a pause more, or the game would stay behind for good.
        for (var count = Math.Max(1, (int)(Clock.RealDelta * 30)) + mPacketQueue.Count / 4; count > 0 && mPacketQueue.TryDequeue(out var next); count--)
        {
            statusManager.Waited = mNow() - next.Arrived;
            messagesProcessor.ProcessPacket(next.Packet);
        }
    }

    public void ResetData()
    {
        orders.ResetData();
        messagePooling.ResetData();
        mPacketQueue.Clear();
    }

    // ---- Out ----

    /// <returns>False without a server or a login. Else it counts as sent: nobody knows whether it arrives.</returns>
    public bool SendMessage(MessageType inType, NetworkPacketMessage? inMessage = null)
    {
        var data = mOwner.data;
        inMessage ??= new NetworkMessage(NetworkMessage.empty);
        if (TrafficLogger.Enabled) traffic.LogMessageSent(inType, Serializer.Serialize(inMessage));
        if (inType == MessageType.PING_LoginQueue)
        {
            if (!data.isLoginQueueSessionTicketValid) return false;
            return Send(inType, new SessionPacket(data.mLoginQueueSessionTicket, inType, inMessage).toBytes(Next(ref mSessionMessageCounter), security.EncryptAES));
        }
        if (!data.isSessionValid) return false;
        var packet = NetworkPacketPool.GetPacket().Setup(data.mSessionID, inType, inMessage);
        var bytes = packet.toBytes(security.EncryptAES, Next(ref mMessageCounter));
        NetworkPacketPool.ReturnPacket(packet);
        return Send(inType, bytes);
    }

    /// <summary>From 1 to 32767 and round.</summary>
    private static short Next(ref short counter)
    {
        var next = counter;
        counter = counter == short.MaxValue ? (short)1 : (short)(counter + 1);
        return next;
    }

    public bool SendAuthRequest(ORDAuthRequest inOrder) =>
        inOrder.isValid() && security.EncryptRSA(Serializer.Serialize(inOrder)) is { } request && Send(MessageType.AUTH_request, request);

    public bool SendServiceHealthMessage() => Send(MessageType.SERVICE_status, []);

    private bool Send(MessageType type, byte[] payload)
    {
        if (!TryStartConnection()) return false;
        try
        {
            mClient!.SendTo(new ClientPacket(ClientPacket.TypeOf(type), payload).toBytes(), mTargetIP!);
        }
        catch (SocketException error)
        {
            // Lost like any other on its way. Whoever waits for an answer asks again, and gives up in his time.
            Debug.Log($"Socket Error Code - {error.SocketErrorCode} - {error.Message}");
        }
        return true;
    }
}
