namespace VLTShared;

// The messages between a match and its players, up to the start of the race.

/// <summary>The timetable of a match and who races in it. Times are the server's, in milliseconds since 1970.</summary>
public class MSG_Response_ResourceData
{
    public long setupStartTimeSynced,
        setupEndTimeSynced,
        qualifyingEndTimeSynced,
        gridLightsStartTimeSynced,
        raceStartTimeSynced;
    public RSPPlayerData[] playerData = [];
}

public class MSG_PING_Resources
{
    /// <summary>
    /// How much of the race the player's game has loaded, in per cent: 0 until everything is loaded, then 100.
    /// </summary>
    public short completionPercentage;
}

/// <summary>The data that a player's game still needs before it can show the race.</summary>
public enum PingSetupStage { QualifyingResults, FrequentData, RegularData }

public class MSG_PING_Setup
{
    public PingSetupStage stage = PingSetupStage.FrequentData;
}

/// <summary>
/// The player's choice of first tyres for his two cars; each is a <see cref="SessionStrategy.TyreOption"/>.
/// </summary>
public class MSG_ORDER_Setup
{
    public short car1TyreOption = -1, car2TyreOption = -1;
}

public class MSG_ACK_Setup;

public class MSG_Response_Setup_QualifyingResults
{
    public RSPPlayerQualifyingData[] qualifyingResults = [];
}

public class MSG_Response_Setup_FrequentData
{
    public byte[] frequentUpdateData = [];
}

public class MSG_Response_Setup_RegularData
{
    public byte[] regularUpdateData = [];
}

// ---- Between the race and its host ----

/// <summary>The state of all cars on the grid. The bytes have the same form as the updates during the race.</summary>
public class MSG_Wrapper_OnSetupTeams
{
    public byte[] frequentUpdateData = [], regularUpdateData = [];
}

public class MSG_Wrapper_OnPlayerQuitGame
{
    public short orderID = -1;
    public string playerID = "";
}

/// <summary>The results of the race: <see cref="PlayfabPlayerResults"/> as JSON.</summary>
public class MSG_Wrapper_OnSessionEnd
{
    public string raceResultsJson = "";
}

// ---- Smileys ----

/// <summary>The smileys that teams of a match can send each other.</summary>
public enum ChatEntry
{
    None, SmileyAngry, SmileyHappy, SmileySad, SmileyVeryHappy, SmileyBorderlineAngry, SmileyHappyCry, SmileySunglasses,
    SmileyCheeky, SmileyWideSmile, SmileyDunno, Count,
}

public class MSG_Chat_SetChatEntry
{
    public short chatEntry;
}

public class MSG_Chat_SyncChatData
{
    /// <summary>
    /// The time of the server's last answer, in milliseconds since 1970. The game sends
    /// it back, so that the server returns only smileys that have been sent since then.
    /// </summary>
    public long lastServerTime;
}

public class RSP_Chat_SyncChatData
{
    public ChatMessage[] chatData = [];
    public long serverTime;
}

/// <summary>A team's latest smiley.</summary>
public class ChatMessage
{
    /// <summary>The smiley; a <see cref="ChatEntry"/>.</summary>
    public short chatEntry;
    public short teamID;
}
