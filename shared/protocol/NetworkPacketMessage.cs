using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace VLTShared;

/// <summary>
/// The base class of all messages in packets. A message consists of a
/// body and an envelope; the packet's type determines which envelope.
/// </summary>
public class NetworkPacketMessage
{
    /// <summary>The type of a message. Packets store it in 16 bits.</summary>
    public enum MessageType
    {
        Invalid = 0, HUB_command_JoinQueue = 1, HUB_command_CancelQueue = 2, HUB_response_JoinQueue = 10,
        HUB_response_CancelQueue = 12, HUB_response_MatchDetails = 20, HUB_response_RequestAuth = 30,
        HUB_response_LoginQueue = 40, MATCH_response_ResourceData = 50, MATCH_command_Setup = 100,
        MATCH_response_Setup = 150, MATCH_response_Setup_QualifyingResults, MATCH_response_Setup_FrequentData,
        MATCH_response_Setup_RegularData, MATCH_command_GetResults = 200, MATCH_response_GetResults = 250,
        MATCH_command_SyncRaceData = 300, MATCH_command_GameModeSetupData, MATCH_command_GameModeRegularData,
        MATCH_response_SyncRaceData = 350, MATCH_response_GameModeSetupData, MATCH_response_GameModeRegularData,
        MATCH_order_PitVehicle = 400, MATCH_order_CancelPit, MATCH_order_SetStrategy, MATCH_order_SetERSMode,
        MATCH_order_SetAttackMode, MATCH_order_SetFanBoost, MATCH_order_QuitGame = 420,
        MATCH_order_Acknowledgement = 450, MATCH_order_PitVehicle_Acknowledgement = 451,
        MATCH_update_FrequentUpdate = 500, MATCH_update_RegularUpdate, MATCH_update_LapUpdate,
        MATCH_response_NoMatchFound = 580, MATCH_response_MatchEnded = 581, WRAPPER_command_SetupDesignData = 600,
        WRAPPER_command_SetupPlayers, WRAPPER_command_StartSession, WRAPPER_command_EndSession,
        WRAPPER_command_Shutdown, WRAPPER_event_OnWrapperConnected = 650, WRAPPER_event_OnSessionStart,
        WRAPPER_event_OnSetupDesignData, WRAPPER_event_OnSetupPlayers, WRAPPER_event_OnPlayerDisconnect,
        WRAPPER_event_OnPlayerReconnect, WRAPPER_event_OnPlayerQuit, WRAPPER_event_OnSessionEnd,
        WRAPPER_event_OnShutdown, WRAPPER_event_OnError, WRAPPER_ack_OnShutdown = 670, WRAPPER_ack_OnError = 671,
        WRAPPER_response_WrapperConnected = 680, WRAPPER_response_OnSessionEnd = 681, WRAPPER_Ping = 690,
        WRAPPER_Pong = 691, WRAPPER_acknowledgement_OnPlayerDisconnect = 700,
        WRAPPER_acknowledgement_OnPlayerReconnect = 701, DEBUG_event_LOG = 900, DEBUG_command_SetSimSpeed = 920,
        DEBUG_command_EndSession = 921, PING_Queue = 1000, PING_Resources, PING_Setup, PING_PreRace, PING_Race,
        PING_LoginQueue, PING_Extended = 1040, PONG = 1050, PONG_Extended = 1060, SPLIT = 1100,
        CHAT_command_SetChatEntry = 1200, CHAT_acknowledgement_SetChatEntry, CHAT_command_SyncChatData,
        CHAT_response_SyncChatData, SERVICE_status = 2000, SERVICE_response_status = 2001, AUTH_request = 3000,
        AUTH_response_Success = 3010, AUTH_response_Error, AUTH_response_LoginQueue, GROUP_command_CreateGroup = 4000,
        GROUP_response_CreateGroup, GROUP_command_JoinGroup, GROUP_response_JoinGroup, GROUP_command_RaceDetails = 4100,
        GROUP_response_RaceDetails, GROUP_PING, GROUP_response_GroupData, GROUP_response_Banned,
        GROUP_command_KickMember, GROUP_response_KickMember, GROUP_command_BanMember, GROUP_response_BanMember,
        GROUP_command_LeaveLobby, GROUP_response_LeaveLobby, GROUP_command_StartRace, GROUP_response_StartRace,
        GROUP_command_Ready, GROUP_response_Ready, GROUP_command_Chat, GROUP_response_Chat, GROUP_response_sync_Chat,
        GROUP_command_LobbyOptions, GROUP_response_LobbyOptions, GROUP_response_Kicked, INT_sync_Player = 5000,
        INT_groups_Queue_Request, INT_groups_Queue_Response, INT_groups_Match_Confirmed, INT_groups_Match_Complete,
    }

    public static MessageType GetMessageType(short inType) => (MessageType)inType;

    /// <exception cref="InvalidDataException">The message has no body, or one of another type.</exception>
    public static T DeserialiseBody<T>(byte[]? inBytes) where T : class, new() =>
        Serializer.Deserialize(new T(), inBytes) ?? throw new InvalidDataException("The message has no body.");

    /// <summary>
    /// Whether messages of this type are logged. Those that come several
    /// times a second aren't, because they would hide everything else.
    /// </summary>
    public static bool DisplayMessageInLogs(MessageType inType) =>
        inType is not (MessageType.MATCH_update_FrequentUpdate or MessageType.MATCH_update_RegularUpdate
            or MessageType.DEBUG_event_LOG);
}

/// <summary>A message that consists only of a body and has no envelope.</summary>
public class NetworkMessage : NetworkPacketMessage
{
    /// <summary>The body of messages that need no content besides their type.</summary>
    public static readonly byte[] empty = [0];

    public byte[] message = [];

    public NetworkMessage() { }
    public NetworkMessage(byte[] inMessage) => message = inMessage;

    /// <summary>Creates a message with this body.</summary>
    public static NetworkMessage FromBody(object inBody) => new(Serializer.Serialize(inBody));

    public int ReadMessageAsInt() => Serializer.Deserialize(0, message);
    public short ReadMessageAsShort() => Serializer.Deserialize((short)0, message);
    public string ReadMessageAsString() => Serializer.Deserialize("", message) ?? "";
}

/// <summary>A message with the server's time, for data that soon becomes outdated.</summary>
public class TimestampMessage : NetworkMessage
{
    /// <summary>The server's time to which the message's data belongs, in milliseconds since 1970.</summary>
    public double serverTimeStamp;

    /// <summary>The server's time to which the message's data belongs.</summary>
    public MultiplayerTimeStamp GetTimeStamp() => new(serverTimeStamp / 1000);
}

public class PingMessage : NetworkPacketMessage
{
    public short id;
}

public class PongMessage : NetworkPacketMessage
{
    public short id;

    /// <summary>The server's time at which the ping was answered, in milliseconds since 1970.</summary>
    public double serverTime;
}

/// <summary>
/// A ping that also carries a request, so that the request needs no packet of its own.
/// <c>messageType</c> is the type of the request, and <c>message</c> its content.
/// </summary>
public class PingExtendedMessage : NetworkPacketMessage
{
    public short id;
    public MessageType messageType;
    public byte[] message = [];
}

/// <summary>
/// The answer to a ping that also carries another message. The game accepts it, but the match server never
/// sends it: the server answers pings with a <see cref="PongMessage"/>, and sends other messages separately.
/// </summary>
public class PongExtendedMessage : NetworkPacketMessage
{
    public short id;

    /// <summary>The server's time at which the ping was answered, in milliseconds since 1970.</summary>
    public double serverTime;
    public MessageType messageType;
    public byte[] message = [];
}

/// <summary>
/// Determines from a message's type in which envelope it is sent. The envelope adds data
/// to the message, such as the server's time in a <see cref="TimestampMessage"/>.
/// </summary>
public static class MessageTypeHeader
{
    public const short Ping = 0,
        NetworkMessage = 1,
        TimestampMessage = 2,
        DebugMessage = 3,
        PingExtended = 4,
        Count = 5;

    public static short GetMessageTypeHeaderFromMessageType(MessageType inType) => inType switch
    {
        MessageType.MATCH_response_Setup_QualifyingResults or MessageType.MATCH_response_Setup_FrequentData
            or MessageType.MATCH_response_Setup_RegularData
            or MessageType.MATCH_order_Acknowledgement or MessageType.MATCH_order_PitVehicle_Acknowledgement
            or MessageType.MATCH_update_FrequentUpdate or MessageType.MATCH_update_RegularUpdate
            or MessageType.MATCH_update_LapUpdate => TimestampMessage,
        MessageType.DEBUG_event_LOG or MessageType.DEBUG_command_SetSimSpeed => DebugMessage,
        MessageType.PING_Queue or MessageType.PING_Resources or MessageType.PING_Setup or MessageType.PING_PreRace
            or MessageType.PING_Race or MessageType.PING_LoginQueue or MessageType.PONG => Ping,
        MessageType.PING_Extended or MessageType.PONG_Extended => PingExtended,
        _ => NetworkMessage,
    };
}
