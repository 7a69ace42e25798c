namespace VLTShared;

public enum MultiplayerLoopMode
{
    /// <summary>The message is sent again and again, even after an answer, like a ping.</summary>
    Infinite,
    UntilReceived,
}

/// <summary>
/// The settings of a <see cref="MultiplayerMessageLoop"/>: the
/// message to repeat, which packets answer it, and when to give up.
/// </summary>
public sealed class MultiplayerMessageLoopSettings
{
    public MultiplayerLoopMode mode;
    public NetworkPacketMessage.MessageType clientMessageType = NetworkPacketMessage.MessageType.HUB_command_JoinQueue;
    public NetworkPacketMessage.MessageType[] serverMessageTypes = [];

    /// <returns>Whether the message was sent.</returns>
    public Func<NetworkPacketMessage.MessageType, bool>? sendMessageHandler;

    /// <returns>Whether the received packet answers the message.</returns>
    public Func<NetworkPacket, NetworkPacketMessage.MessageType, bool>? receivedMessageHandler;

    /// <summary>
    /// Called when the time limit or the limit for unanswered messages
    /// is reached, and then again and again until the loop is stopped.
    /// </summary>
    public Action? timeoutHandler;

    /// <summary>The time limit in seconds from the start; 0 for no limit.</summary>
    public float timeoutMaxTimeSec;

    /// <summary>How many attempts in a row may go unanswered; 0 for no limit.</summary>
    public int timeoutMessageMaxCounter = 5;
    public float sendMessageIntervalSeconds = 5;
}

/// <summary>Sends a message again and again until it is answered, because datagrams get lost.</summary>
public sealed class MultiplayerMessageLoop(MultiplayerMessageLoopSettings inSettings)
{
    private float mCurrentTime, mLastSentTime, mLastReceivedTime;

    public MultiplayerMessageLoopSettings settings => inSettings;
    public bool isRunning { get; private set; }
    public int loopSentCounter { get; private set; }
    public int loopTimeoutCounter { get; private set; }
    public bool isTimingOut => loopTimeoutCounter >= settings.timeoutMessageMaxCounter;

    /// <summary>Starts or restarts the loop. The first message is sent with the next update.</summary>
    public void Start()
    {
        mLastSentTime = 0;
        mLastReceivedTime = 0;
        mCurrentTime = settings.sendMessageIntervalSeconds;
        loopSentCounter = 0;
        loopTimeoutCounter = 0;
        isRunning = true;
    }

    public void Stop() => isRunning = false;

    public void Set(bool running)
    {
        if (running)
            Start();
        else
            Stop();
    }

    /// <param name="inSecondsSinceLastUpdate">Real seconds since the last update.</param>
    public void OnUpdate(float inSecondsSinceLastUpdate)
    {
        if (!isRunning) return;
        // If the game itself was frozen for a while, the server isn't to blame for the missing answer.
        // So at most one interval is counted, and the message is sent once more before a timeout.
        mCurrentTime += Math.Min(inSecondsSinceLastUpdate, settings.sendMessageIntervalSeconds);
        if (settings.timeoutMaxTimeSec > 0
            && mCurrentTime - settings.sendMessageIntervalSeconds >= settings.timeoutMaxTimeSec)
        {
            settings.timeoutHandler?.Invoke();
            if (!isRunning) return;
        }
        if (mCurrentTime >= mLastSentTime + settings.sendMessageIntervalSeconds) SendPacket();
    }

    private void SendPacket()
    {
        if (settings.sendMessageHandler?.Invoke(settings.clientMessageType) != true) return;
        loopSentCounter++;
        mLastSentTime = mCurrentTime;
        if (settings.timeoutMessageMaxCounter < 1
            || mCurrentTime < mLastReceivedTime + 2 * settings.sendMessageIntervalSeconds)
            loopTimeoutCounter = 0;
        else if (++loopTimeoutCounter >= settings.timeoutMessageMaxCounter) settings.timeoutHandler?.Invoke();
    }

    public bool isMessageMatched(NetworkPacketMessage.MessageType inType) =>
        settings.serverMessageTypes.Contains(inType);

    public void OnMessageReceived(NetworkPacket inPacket)
    {
        var type = inPacket.GetNetworkMessageType();
        if (!isRunning || !isMessageMatched(type)) return;
        var isAnswered = settings.receivedMessageHandler?.Invoke(inPacket, type) == true;
        if (isAnswered && settings.mode == MultiplayerLoopMode.UntilReceived) Stop();
        mLastReceivedTime = mCurrentTime;
    }
}
