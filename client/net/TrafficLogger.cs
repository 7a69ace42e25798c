/// <summary>A message between the game and the match server.</summary>
/// <param name="timeLog">The time of the message, in seconds since 1970.</param>
/// <param name="size">The size of the message's body in bytes.</param>
public sealed record MessageLogData(
    MessageType messageType,
    MessageLogData.LoggedState logState,
    double timeLog,
    int size,
    string jsonMessage)
{
    public enum LoggedState { Sent, Received }

    public enum MessageFilter { AllMessages, SentMessages, ReceivedMessages, Count }

    public bool PassMessageFilter(MessageFilter inFilter) =>
        inFilter == MessageFilter.AllMessages || (int)inFilter - 1 == (int)logState;
}

/// <summary>
/// Records the messages between the game and the match server, with their number
/// and size, for developers. Off unless <c>./studio</c> starts the game with <c>--trace-match</c>.
/// </summary>
public sealed class TrafficLogger
{
    private const int MAX_MESSAGES = 200;

    private readonly Queue<MessageLogData> mLoggedMessages = [];
    private readonly Dictionary<(MessageType Type, MessageLogData.LoggedState State), (int Count, long Size)>
        mTotalsByMessageType = [];

    public static bool Enabled { get; set; }

    /// <summary>The newest messages, the oldest of them first.</summary>
    public IReadOnlyCollection<MessageLogData> loggedMessages => mLoggedMessages;

    public void LogMessageSent(MessageType inType, byte[] messageBytes) =>
        Log(inType, messageBytes, MessageLogData.LoggedState.Sent);

    public void LogMessageReceived(MessageType inType, byte[] messageBytes) =>
        Log(inType, messageBytes, MessageLogData.LoggedState.Received);

    private void Log(MessageType type, byte[] bytes, MessageLogData.LoggedState state)
    {
        // A login contains the player's secret ticket, which doesn't belong in a log.
        if (!Enabled || type == MessageType.AUTH_request) return;
        if (mLoggedMessages.Count >= MAX_MESSAGES) mLoggedMessages.Dequeue();
        mLoggedMessages.Enqueue(new(type, state, MultiplayerTime.instance.time, bytes.Length, Read(type, bytes)));
        var (count, size) = mTotalsByMessageType.GetValueOrDefault((type, state));
        mTotalsByMessageType[(type, state)] = (count + 1, size + bytes.Length);
    }

    /// <summary>
    /// Converts a message to JSON for the log. Returns an empty text for the types that aren't listed here.
    /// </summary>
    private static string Read(MessageType type, byte[] bytes)
    {
        object? container = type switch
        {
            MessageType.HUB_command_JoinQueue => new ORDQueueJoin(),
            MessageType.HUB_response_JoinQueue => new RSPQueueJoin(),
            MessageType.HUB_response_CancelQueue => new RSPQueueCancel(),
            MessageType.HUB_response_MatchDetails => new RSPMatchDetails(),
            MessageType.MATCH_order_PitVehicle => new MSG_ORDER_PitVehicle(),
            MessageType.MATCH_order_CancelPit => new MSG_ORDER_CancelPit(),
            MessageType.MATCH_order_SetStrategy => new MSG_ORDER_SetStrategy(),
            _ => null,
        };
        return container == null
            ? ""
            : Json.Write(
                Serializer.Deserialize(container, Serializer.Deserialize(new NetworkMessage(), bytes)!.message));
    }

    /// <summary>The total size of the newest messages in kilobytes. Older ones aren't kept.</summary>
    public float GetTotalTraffic(MessageLogData.MessageFilter inFilter) =>
        mLoggedMessages.Where(message => message.PassMessageFilter(inFilter)).Sum(message => message.size) / 1024f;

    /// <summary>A table of all messages so far, by type, those with the most traffic first.</summary>
    public override string ToString() => string.Join('\n',
        mTotalsByMessageType.OrderByDescending(total => total.Value.Size)
            .Select(total =>
                $"{total.Key.State,-8} {total.Key.Type,-40} {total.Value.Count,6} × {total.Value.Size / total.Value.Count,4} bytes"));

    public void Reset()
    {
        mLoggedMessages.Clear();
        mTotalsByMessageType.Clear();
    }
}
