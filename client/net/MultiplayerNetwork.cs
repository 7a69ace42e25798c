using System.Collections.Concurrent;
using System.Net;
using System.Net.Sockets;

/// <summary>
/// The game's only connection to the match server. A thread receives the packets and queues them, and the game
/// processes about one per frame. Without a window, for example in tests, there is no such thread: each frame reads
/// the packets itself, because frames then pass so fast that a thread would deliver packets many frames too late.
/// </summary>
public sealed class MultiplayerNetwork
{
    private const int targetPort = 8000,
        socketBufferSize = 1 << 20,
        socketTimeOutMS = 500,
        socketTimeToLive = 255,
        MaxQueuedPackets = 2000,
        MaxDatagramBytes = 2048;

    private readonly MultiplayerClient mMultiplayerClient;
    private readonly MultiplayerMessagesProcessor messagesProcessor;
    private readonly ConcurrentQueue<(ServerPacket Packet, double Arrived)> mPacketQueue = [];

    /// <summary>
    /// The current time in seconds, to measure how long packets wait until they are processed. With a
    /// window, this is the machine's time, because a thread receives packets at any moment. Without a
    /// window, each frame receives the packets itself, and the time only advances from frame to frame.
    /// </summary>
    private readonly Func<double> mNow = Services.Current.HasGameWindow
        ? () => MonotonicTime.Now.TotalSeconds
        : () => Clock.RealTime;
    private Socket? mClient;
    private Thread? mListenerThread;
    private readonly byte[] mReceiveBuffer = new byte[MaxDatagramBytes];
    private volatile IPEndPoint? mTargetIP;
    private IPAddress? mServerPublicAddress;

    /// <summary>Why the last datagram was rejected. The listening thread can't log that itself.</summary>
    private string? mRejectionReason;
    private short mMessageCounter = 1, mSessionMessageCounter = 1;

    public readonly MultiplayerOrdersManager orders;
    public readonly NetworkStatusManager statusManager = new();
    public readonly MultiplayerSecurity security = new();
    public readonly TrafficLogger trafficLogger = new();
    public readonly MessagePooling messagePooling = new();

    /// <summary>Whether packets are processed. What arrives while this is false is dropped.</summary>
    public volatile bool mProcessPackets;

    public MultiplayerNetwork(MultiplayerClient inMultiplayerClient)
    {
        mMultiplayerClient = inMultiplayerClient;
        messagesProcessor = new(inMultiplayerClient);
        orders = new((type, body) => SendMessage(type, new NetworkMessage(body)));
    }

    /// <summary>Sets the server that the game talks to from now on.</summary>
    /// <param name="inPublicAddress">
    /// The address by which other players know the server, if this player reaches it by a different one.
    /// </param>
    public void SetTarget(IPAddress inAddress, IPAddress? inPublicAddress = null)
    {
        mTargetIP = new(inAddress, targetPort);
        mServerPublicAddress = inPublicAddress ?? inAddress;
        if (mClient?.AddressFamily != inAddress.AddressFamily) ForceStopClient(false);
    }

    /// <summary>
    /// Whether this is the address of the current server. Also true for 0.0.0.0, which the backend
    /// sends if it only knows the server's host name, because then there is no address to compare.
    /// </summary>
    public bool IsCurrentServer(string? address) =>
        IPAddress.TryParse(address, out var parsedAddress)
        && (parsedAddress.Equals(IPAddress.Any) || parsedAddress.Equals(mServerPublicAddress));

    // ---- The socket ----

    /// <returns>False if no server has been set.</returns>
    public bool TryStartConnection()
    {
        if (mClient != null) return true;
        if (mTargetIP is not { } target) return false;
        var socket = new Socket(target.AddressFamily, SocketType.Dgram, ProtocolType.Udp)
        {
            SendTimeout = socketTimeOutMS, SendBufferSize = socketBufferSize, ReceiveBufferSize = socketBufferSize,
        };
        if (target.AddressFamily == AddressFamily.InterNetwork) socket.Ttl = socketTimeToLive;
        socket.Bind(
            new IPEndPoint(target.AddressFamily == AddressFamily.InterNetworkV6 ? IPAddress.IPv6Any : IPAddress.Any,
                0));
        mClient = socket;
        if (Services.Current.HasGameWindow)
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
                if (MatchServer.DatagramSocket.CanReceive(socket)) ReceivePacket(socket);
            }
            catch (ObjectDisposedException)
            {
                return;
            }
            catch (SocketException error) when (error.SocketErrorCode is SocketError.OperationAborted
                or SocketError.Interrupted or SocketError.Shutdown or SocketError.NotSocket)
            {
                return; // The socket was closed.
            }
            catch (SocketException)
            {
                // The server can't be reached at the moment, so keep listening.
            }
        }
    }

    private void ReceiveAllPackets(Socket socket)
    {
        while (socket.Poll(0, SelectMode.SelectRead))
            try
            {
                ReceivePacket(socket);
            }
            catch (SocketException)
            {
                // The server can't be reached at the moment. Try again in the next frame.
            }
    }

    private void ReceivePacket(Socket socket)
    {
        EndPoint from =
            new IPEndPoint(socket.AddressFamily == AddressFamily.InterNetworkV6 ? IPAddress.IPv6Any : IPAddress.Any, 0);
        var length = socket.ReceiveFrom(mReceiveBuffer, ref from);
        if (!mProcessPackets || mPacketQueue.Count >= MaxQueuedPackets) return;
        if (PacketValidator.ValidateServerPacket(mReceiveBuffer.AsSpan(0, length), from, mTargetIP) is { } fault)
            mRejectionReason = fault;
        else
            mPacketQueue.Enqueue((ServerPacket.Read(mReceiveBuffer.AsSpan(0, length)), mNow()));
    }

    public void ForceStopClient(bool inStopStatusManager)
    {
        // Closing the socket wakes the listening thread, which then ends.
        mClient?.Dispose();
        mListenerThread?.Join(1000);
        mClient = null;
        mListenerThread = null;
        if (inStopStatusManager) statusManager.Stop(true);
    }

    // ---- Frame by frame ----

    public void OnUpdate()
    {
        if (mListenerThread == null && mClient is { } socket) ReceiveAllPackets(socket);
        if (Interlocked.Exchange(ref mRejectionReason, null) is { } fault) PacketValidator.Report(fault);
        if (mMultiplayerClient.data.isSessionValid && mProcessPackets) orders.OnUpdate();
        // Usually one packet per frame is enough. Process more after a long
        // frame or a pause, because the game would otherwise never catch up.
        for (var count = Math.Max(1, (int)(Clock.RealDelta * 30)) + mPacketQueue.Count / 4;
            count > 0 && mPacketQueue.TryDequeue(out var next);
            count--)
        {
            statusManager.SecondsPacketWaitedForProcessing = mNow() - next.Arrived;
            messagesProcessor.ProcessPacket(next.Packet);
        }
    }

    public void ResetData()
    {
        orders.ResetData();
        messagePooling.ResetData();
        mPacketQueue.Clear();
    }

    // ---- Sending ----

    /// <returns>
    /// False without a server or a login. True only means that the message was sent, not that it arrives.
    /// </returns>
    public bool SendMessage(MessageType inType, NetworkPacketMessage? inMessage = null)
    {
        var data = mMultiplayerClient.data;
        inMessage ??= new NetworkMessage(NetworkMessage.empty);
        if (TrafficLogger.Enabled) trafficLogger.LogMessageSent(inType, Serializer.Serialize(inMessage));
        if (inType == MessageType.PING_LoginQueue)
        {
            if (!data.isLoginQueueSessionTicketValid) return false;
            return Send(inType,
                new SessionPacket(data.mLoginQueueSessionTicket, inType, inMessage).toBytes(
                    Next(ref mSessionMessageCounter), security.EncryptAES));
        }
        if (!data.isSessionValid) return false;
        var packet = NetworkPacketPool.GetPacket().Setup(data.mSessionID, inType, inMessage);
        var bytes = packet.toBytes(security.EncryptAES, Next(ref mMessageCounter));
        NetworkPacketPool.ReturnPacket(packet);
        return Send(inType, bytes);
    }

    /// <summary>Returns the next message number: from 1 to 32767, then from 1 again.</summary>
    private static short Next(ref short counter)
    {
        var next = counter;
        counter = counter == short.MaxValue ? (short)1 : (short)(counter + 1);
        return next;
    }

    public bool SendAuthRequest(ORDAuthRequest authRequest) =>
        authRequest.isValid() && security.EncryptRSA(Serializer.Serialize(authRequest)) is { } request
        && Send(MessageType.AUTH_request, request);

    public bool SendServiceHealthMessage() => Send(MessageType.SERVICE_status, []);

    private bool Send(MessageType type, byte[] payload)
    {
        if (!TryStartConnection()) return false;
        try
        {
            mClient!.SendTo(new ClientPacket(ClientPacket.GetPacketType(type), payload).toBytes(), mTargetIP!);
        }
        catch (SocketException error)
        {
            // Treat an error like a message that got lost on its way: the
            // caller repeats the message, and gives up after a while.
            Debug.Log($"Socket Error Code - {error.SocketErrorCode} - {error.Message}");
        }
        return true;
    }
}
