public enum NetworkClientStatusType { Connected, Disconnected }

public enum NetworkConnectionStatusType { Poor, Okay, Great }

/// <summary>
/// Monitors the connection to the match server: the latency, and how long nothing
/// has been received. The player sees a warning while the connection is poor.
/// </summary>
public sealed class NetworkStatusManager
{
    private const int connectionLatencyMaxGreat = 100, connectionLatencyMaxOkay = 400;
    private const double clientTimeoutSecs = 20, latencyCalculationWindowSecs = 30;

    private readonly Dictionary<short, PingOperation> mOperations = [];
    private double mLastPacketReceivedTime = -1;
    private short mPingCounter = -1;
    private bool mActive;

    /// <summary>A ping, with the times in seconds at which it was sent and answered.</summary>
    private readonly record struct PingOperation(double sentTime, double? receivedTime = null)
    {
        public double? latencyMS => (receivedTime - sentTime) * 1000;
    }

    /// <summary>
    /// The game's own time in seconds. The match server's clock isn't used, because each
    /// reply corrects it, and a large correction would look like a lost connection.
    /// </summary>
    private static double Now => Clock.RealTime;

    public NetworkClientStatusType clientStatus { get; private set; }

    /// <summary>Raised once whenever the connection breaks or comes back.</summary>
    public event Action<NetworkClientStatusType>? OnClientStatusChange;

    public void Start()
    {
        mActive = true;
        mLastPacketReceivedTime = Now;
    }

    public void Stop(bool shouldResetStatusAndPings)
    {
        mActive = false;
        if (!shouldResetStatusAndPings) return;
        mOperations.Clear();
        clientStatus = NetworkClientStatusType.Connected;
        mLastPacketReceivedTime = -1;
        mPingCounter = -1;
    }

    public void UpdateLastPacketReceivedTime() => mLastPacketReceivedTime = Now;

    /// <returns>The number that the server's reply will contain: from 0 to 32766, then from 0 again.</returns>
    public short ReservePing()
    {
        mPingCounter = (short)((mPingCounter + 1) % short.MaxValue);
        mOperations[mPingCounter] = new(Now);
        return mPingCounter;
    }

    public PingMessage GetNewPingMessage() => new() { id = ReservePing() };

    /// <summary>Creates a ping that also contains a request.</summary>
    public PingExtendedMessage GetNewExtendedPingMessage(NetworkPacketMessage.MessageType inType, object inRequest) =>
        new() { id = ReservePing(), messageType = inType, message = Serializer.Serialize(inRequest) };

    /// <summary>
    /// How long the packet that is being read has waited in this game, in
    /// seconds. It doesn't count as latency: a slow game is no slow connection.
    /// </summary>
    public double SecondsPacketWaitedForProcessing { get; set; }

    /// <summary>Processes the reply to a ping, which also contains the server's time when it was sent.</summary>
    /// <param name="serverTime">The server's time in milliseconds.</param>
    public void ReceivePong(short id, double serverTime)
    {
        if (!mOperations.TryGetValue(id, out var ping)) return;
        var secondsInQueue = Math.Clamp(SecondsPacketWaitedForProcessing, 0, Now - ping.sentTime);
        ping = mOperations[id] = ping with { receivedTime = Now - secondsInQueue };
        // The reply also contains the server's time. If the reply took longer than usual, it is unknown
        // whether it was delayed on the way there or back, so this time may be wrong by half of the delay.
        var latency = ping.latencyMS!.Value;
        MultiplayerTime.instance.Synchronise(serverTime + latency / 2 + secondsInQueue * 1000,
            (latency - GetLatencies(double.PositiveInfinity).Min()) / 2);
    }

    // ---- Quality of the connection ----

    private List<double> GetLatencies(double window)
    {
        var now = Now;
        return
        [
            .. mOperations.Values.Where(ping => ping.receivedTime >= now - window && ping.receivedTime <= now)
                .Select(ping => ping.latencyMS!.Value)
        ];
    }

    /// <summary>
    /// The mean latency in milliseconds. Unusually fast or slow replies aren't counted,
    /// nor is the slowest of the rest. 0 while there are too few replies.
    /// </summary>
    public int GetStandardDeviationAverageMS(double window)
    {
        var latencies = GetLatencies(window);
        if (latencies.Count < 2) return 0;
        var average = Math.Round(latencies.Average());
        var standardDeviation =
            Math.Round(Math.Sqrt(latencies.Average(latency => (latency - average) * (latency - average))));
        var usualLatencies = latencies.FindAll(latency => Math.Abs(latency - average) <= standardDeviation);
        return usualLatencies.Count < 3
            ? 0
            : (int)Math.Round((usualLatencies.Sum() - usualLatencies.Max()) / (usualLatencies.Count - 1));
    }

    public NetworkConnectionStatusType GetConnectionStatus() =>
        GetStandardDeviationAverageMS(latencyCalculationWindowSecs) switch
        {
            <= connectionLatencyMaxGreat => NetworkConnectionStatusType.Great,
            <= connectionLatencyMaxOkay => NetworkConnectionStatusType.Okay,
            _ => NetworkConnectionStatusType.Poor,
        };

    public void CheckConnectionStatus()
    {
        if (!mActive) return;
        var secondsSincePacket = Now - mLastPacketReceivedTime;
        SetClientStatus(secondsSincePacket > clientTimeoutSecs
            ? NetworkClientStatusType.Disconnected
            : NetworkClientStatusType.Connected);
        var isConnectionLost = clientStatus == NetworkClientStatusType.Disconnected;
        var isConnectionSlow = GetConnectionStatus() == NetworkConnectionStatusType.Poor;
        if (isConnectionLost || isConnectionSlow)
            Debug.Log(
                $"[Poor Connection] {secondsSincePacket:0} seconds since last packet, latency {GetStandardDeviationAverageMS(latencyCalculationWindowSecs)} ms");
        if (!UIManager.InstanceExists) return;
        var dialogManager = UIManager.instance.dialogBoxManager;
        // Two games on this machine can race each other, on a match server inside one of them. If that
        // game was closed, the race is over. So don't show the dialog below, which says that the computer
        // drives the player's cars until he is back. Another message tells the player what has happened.
        var isHostingAppClosed = Services.Current is { IsOnline: false, Backend: BackendInOtherProcess };
        if ((isConnectionLost || isConnectionSlow) && !isHostingAppClosed)
            dialogManager.GetDialog<ConnectionStatusDialogBox>()?.Show(isConnectionLost);
        else
            dialogManager.TryGetCachedDialog<ConnectionStatusDialogBox>()?.Hide();
    }

    private void SetClientStatus(NetworkClientStatusType status)
    {
        if (status == clientStatus) return;
        clientStatus = status;
        OnClientStatusChange?.Invoke(status);
    }
}
