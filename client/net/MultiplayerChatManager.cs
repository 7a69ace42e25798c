/// <summary>The chat of an online match, in which the players send each other smileys.</summary>
public sealed class MultiplayerChatManager : MatchServerRequester
{
    public enum ChatState { Disabled, Enabled }

    private readonly MultiplayerMessageLoop mRequestChatLoop, mSetChatEntryLoop;
    private ChatState mState;
    /// <summary>
    /// The server time of the last reply. Each request sends it back, so that the server can tell
    /// which smileys are new; 0 after a change of state.
    /// </summary>
    private long mLastUpdateTime;

    public event Action<IReadOnlyList<ChatMessage>>? OnChatDataUpdated;

    public MultiplayerChatManager(MultiplayerClient client) : base(client)
    {
        // Loop() also registers the loop with the base class, which updates it, passes it messages
        // and stops it in StopMessageLoops().
        mRequestChatLoop = Loop(new()
        {
            clientMessageType = MessageType.CHAT_command_SyncChatData, sendMessageIntervalSeconds = 2,
            serverMessageTypes =
            [
                MessageType.CHAT_response_SyncChatData, MessageType.MATCH_response_NoMatchFound,
                MessageType.HUB_response_RequestAuth
            ],
            sendMessageHandler = type => Network.SendMessage(type,
                NetworkMessage.FromBody(new MSG_Chat_SyncChatData { lastServerTime = mLastUpdateTime })),
            receivedMessageHandler = (packet, type) =>
            {
                // The other two awaited types also reach this handler but have a different body,
                // so only the sync reply is read.
                if (type == MessageType.CHAT_response_SyncChatData)
                    ReceiveSmileys(packet.ReadBody<RSP_Chat_SyncChatData>());
                return true;
            },
        });
        // The entry is read when a message is sent, not when the loop starts, so a repeat carries
        // the latest pick.
        mSetChatEntryLoop = Loop(new()
        {
            mode = MultiplayerLoopMode.UntilReceived,
            clientMessageType = MessageType.CHAT_command_SetChatEntry,
            sendMessageIntervalSeconds = 1,
            timeoutMessageMaxCounter = 0,
            serverMessageTypes =
                [MessageType.CHAT_acknowledgement_SetChatEntry, MessageType.MATCH_response_NoMatchFound],
            sendMessageHandler = type => Network.SendMessage(type,
                NetworkMessage.FromBody(new MSG_Chat_SetChatEntry { chatEntry = (short)targetChatEntry })),
            receivedMessageHandler = (_, _) => true,
        });
    }

    /// <summary>The smiley that the player picked last.</summary>
    public int targetChatEntry { get; private set; }

    public bool SetState(ChatState inState)
    {
        if (mState == inState) return false;
        mState = inState;
        Debug.Log($"[Chat Manager] New State -> {inState}");
        mLastUpdateTime = 0;
        // Stops both loops, so a smiley that is still being repeated is dropped on any change of
        // state.
        StopMessageLoops();
        if (inState == ChatState.Enabled) mRequestChatLoop.Start();
        return true;
    }

    /// <summary>
    /// While the chat is disabled, the entry is only remembered. Enabling the chat later starts
    /// just the request loop and doesn't send it.
    /// </summary>
    public void SetChatEntry(int inEntry)
    {
        targetChatEntry = inEntry;
        if (mState == ChatState.Enabled) mSetChatEntryLoop.Start();
    }

    /// <summary>Receives the smileys that were sent since the last reply.</summary>
    public void ReceiveSmileys(RSP_Chat_SyncChatData reply)
    {
        // Set before the filter, so the time moves on even if no message in the reply is valid.
        mLastUpdateTime = reply.serverTime;
        // Entry 0, entries from Count up, and teams outside 0 to TEAM_COUNT - 1 are dropped, so
        // listeners can use both values without checking their range.
        ChatMessage[] messages =
        [
            .. reply.chatData.Where(message => message is
                { chatEntry: > 0 and < (short)SimChatEntry.Count, teamID: >= 0 and < TeamManager.TEAM_COUNT })
        ];
        if (messages.Length > 0) OnChatDataUpdated?.Invoke(messages);
    }
}
