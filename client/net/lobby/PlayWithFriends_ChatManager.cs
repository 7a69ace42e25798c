/// <summary>A chat line that the server hasn't confirmed yet.</summary>
public sealed record PWFChatSendEntry(int chatMessageID, PWFChatEntry data);

/// <summary>
/// The chat of a room's members. It has six lines to choose from, which every game shows in its own language.
/// </summary>
public sealed class PlayWithFriends_ChatManager(MultiplayerClient client, PlayWithFriends_LobbyManager manager)
{
    public const float sendChatInterval = 2, lobbyChatDisplayTimeSec = 5;

    public static readonly string[] chatOptions =
        [Texts.Chat1, Texts.Chat2, Texts.Chat3, Texts.Chat4, Texts.Chat5, Texts.Chat6];

    private readonly List<PWFChatEntry> mChat = [];
    private readonly List<PWFChatSendEntry> mSendQueue = [];

    /// <summary>
    /// The number of the player's last chat line. Begins with the current time in seconds, because the
    /// server passes on each number only once, even if the game has been restarted since.
    /// </summary>
    private int mChatMessageIDCounter =
        (int)new DateTimeOffset(Services.Current.Clock.UtcNow).ToUnixTimeSeconds();
    private long mCurrentChatTimeMS = -1;
    private float mTimer;

    public long lastChatUpdateTimeMS { get; private set; } = -1;

    public void Reset()
    {
        mChat.Clear();
        mSendQueue.Clear();
        lastChatUpdateTimeMS = -1;
        mCurrentChatTimeMS = -1;
        mTimer = 0;
    }

    /// <summary>Sends a chat line. The player sees it at once; the server gets it within two seconds.</summary>
    public void Chat(int chatOption)
    {
        if (!manager.manager.mIsPlayerInLobby) return;
        var entry = new PWFChatEntry
        {
            authorPlayfabID = client.data.mPlayfabPlayerID, chatOption = (short)chatOption,
            serverTimeMS = mCurrentChatTimeMS
        };
        mSendQueue.Add(new(++mChatMessageIDCounter, entry));
        manager.listener?.OnNewChatMessage(entry.Clone());
    }

    private void Send(PWFChatSendEntry entry) => client.network.SendMessage(MessageType.GROUP_command_Chat,
        NetworkMessage.FromBody(new ORDChatGroup
        {
            groupID = manager.manager.dataManager.GetGroupID(),
            chatMessageID = entry.chatMessageID,
            chatOption = entry.data.chatOption,
        }));

    public void OnUpdate()
    {
        if ((mTimer += Clock.Delta) >= sendChatInterval)
        {
            mTimer = 0;
            mSendQueue.ForEach(Send);
        }
        if (mCurrentChatTimeMS < 0) return;
        mCurrentChatTimeMS += (long)Math.Round(Clock.Delta * 1000);
        for (var i = mChat.Count - 1; i >= 0; i--)
        {
            if (mChat[i].serverTimeMS > mCurrentChatTimeMS) continue;
            var chatEntry = mChat[i];
            mChat.RemoveAt(i);
            manager.listener?.OnNewChatMessage(chatEntry.Clone());
        }
    }

    public void OnMessageReceived(NetworkPacket packet)
    {
        switch (packet.GetNetworkMessageType())
        {
            case MessageType.GROUP_response_sync_Chat:
                SyncChat(packet.ReadBody<RSPChatSyncGroup>());
                break;
            case MessageType.GROUP_response_Chat:
                var id = packet.ReadBody<RSPChatGroup>().chatMessageID;
                mSendQueue.RemoveAll(entry => entry.chatMessageID == id);
                break;
        }
    }

    /// <summary>
    /// Adds new chat lines from the server. The server repeats recent
    /// ones in case they were lost, so known ones are left out.
    /// </summary>
    private void SyncChat(RSPChatSyncGroup reply)
    {
        mChat.AddRange(reply.chatUpdates.Where(chatEntry => chatEntry != null
            && chatEntry.serverTimeMS > lastChatUpdateTimeMS
            && chatEntry.authorPlayfabID != client.data.mPlayfabPlayerID
            && (uint)chatEntry.chatOption < (uint)chatOptions.Length));
        lastChatUpdateTimeMS = mCurrentChatTimeMS = Math.Max(lastChatUpdateTimeMS, reply.lastChatUpdateTimeMS);
    }
}
