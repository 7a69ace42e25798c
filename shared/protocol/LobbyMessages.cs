namespace VLTShared;

// The messages for rooms, in which friends meet before they race each other.

public enum RSPCreateGroupStatus
{
    Success, Failed_ServiceFull, Failed_Playfab, Failed_ServerInternalError,

    /// <summary>This value and those after it are never sent: the game uses them for its own failures.</summary>
    Failed_Client_LoginTimeout, Failed_Client_ResolveTimeout,
}

public enum RSPJoinGroupStatus
{
    Success, InGroup_InLobby, InGroup_InRace, Failed_GroupNotFound, Failed_PlayfabError, Failed_GroupFull,
    Failed_GroupInRace, Failed_Banned,
    Failed_ServerInternalError,

    /// <summary>
    /// The values from here on are never sent by the server. The game uses them for failures that it notices itself.
    /// </summary>
    Failed_Client_InvalidCode, Failed_Client_JoinTimeout, Failed_Client_ResolveTimeout,
}

public enum GroupState { Lobby, Queue, InQueue, Race, Disbanded }

public enum GroupSlotStatus
{
    Bot, Player, PlayerDisconnected,

    /// <summary>The player is in a race, waits for one, or hasn't returned from the last one yet.</summary>
    PlayerReserved,
}

public class ORDCreateGroup;

public class ORDJoinGroup
{
    public string groupUniqueCode = "";
}

public class RSPCreateGroup
{
    public long groupID;
    public RSPCreateGroupStatus response = RSPCreateGroupStatus.Failed_ServerInternalError;
    public string groupUniqueCode = "";
    public RSPGroupData? groupData = new();
}

public class RSPJoinGroup
{
    public long groupID;
    public RSPJoinGroupStatus response = RSPJoinGroupStatus.Failed_ServerInternalError;
    public RSPGroupData? groupData = new();
    public long lastChatUpdateTimeMS = -1;
}

/// <summary>Asks for the state of the room, and for the chat lines since the given time.</summary>
public class PINGGroup
{
    public long groupID, lastChatUpdateTimeMS = -1;
    public short pingID;
}

/// <summary>The state of a room. The first slot is the host's.</summary>
public class RSPGroupData
{
    public short id = -1;
    public RSPGroupDataSlot[] slots = [];
    public GroupState state;
    public PWFRaceDetails raceDetails = new();
    public PWFLobbyOptions lobbyOptions = new();
    public long serverTimeUTCMS = -1, startRaceTimeUTCMS = -1;
}

public class RSPGroupDataSlot
{
    public string playfabID = "";
    public GroupSlotStatus status;
    public bool isReady;
}

// ---- Members' requests ----

// A player can change his race, his options and whether he is ready again at any time. His game numbers these choices,
// because packets can overtake each other. The replies say which choice they confirm.

public class ORDRaceDetailsGroup
{
    public long groupID;
    public PWFRaceDetails raceDetails = new();
    public int choiceID;
}

public class ORDLobbyOptionsGroup
{
    public long groupID;
    public PWFLobbyOptions options = new();
    public int choiceID;
}

public class ORDBanGroupMember
{
    public long groupID;
    public string playerPlayfabID = "";
}

public class ORDKickGroupMember
{
    public long groupID;
    public string playerPlayfabID = "";
}

public class ORDLeaveGroupLobby
{
    public long groupID;
}

public class ORDStartRaceGroup
{
    public long groupID;
}

public class ORDReadyPlayerGroup
{
    public long groupID;
    public bool isPlayerReady;
    public int choiceID;
}

/// <summary>
/// Confirms a member's request. Packets can overtake each other, so his game then ignores
/// all states of the room that are older than this reply: they don't contain his change yet.
/// </summary>
public abstract class RSPGroupConfirmation
{
    public long serverTimeUTCMS = -1;
}

public class RSPBanGroupMember : RSPGroupConfirmation
{
    public string playerPlayfabID = "";
}

public class RSPKickGroupMember : RSPGroupConfirmation
{
    public string playerPlayfabID = "";
}

public class RSPChoiceGroup : RSPGroupConfirmation
{
    public int choiceID;
}

public class RSPRaceDetailsGroup : RSPChoiceGroup;

public class RSPLobbyOptionsGroup : RSPChoiceGroup;

public class RSPReadyPlayerGroup : RSPChoiceGroup;

public class RSPLeaveGroupLobby;

public class RSPStartRaceGroup : RSPGroupConfirmation;

// ---- Chat ----

public class PWFChatEntry
{
    public string authorPlayfabID = "";

    /// <summary>The number of the chat line in the fixed list of lines that players can send.</summary>
    public short chatOption;
    public long serverTimeMS;

    public PWFChatEntry Clone() => (PWFChatEntry)MemberwiseClone();
}

public class ORDChatGroup
{
    public long groupID;
    public int chatMessageID;
    public short chatOption;
}

public class RSPChatGroup
{
    public int chatMessageID;
}

public class RSPChatSyncGroup
{
    public List<PWFChatEntry> chatUpdates = [];
    public long lastChatUpdateTimeMS = -1;
}
