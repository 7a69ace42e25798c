/*
 * Carries player lists, team powers and tyre choices in, and qualifying powers with grid places
 * out.
 */
namespace Career;

// What a race asks of the backend before it starts.

public class SimStatsPlayerEntry { public string id = ""; public bool isBot; }

public class PrepareTeamData
{
    public string PlayFabId = "";
    public short SkillLevel;
    public int Car1QPower, Car2QPower;
}

public class PlayfabQualifyingPlayerData { public string playfabID = ""; public short tyreA, tyreB; }

public class PlayfabQualifyingRequest : RequestBase
{
    public PlayfabQualifyingPlayerData[] players = [];
    public float wetness;
    public short championshipID, tierID, eventID, gameMode;
}

/// <summary>
/// QPower is a short but PrepareTeamData holds its powers as int, so above 32767 a cast would
/// change the value.
/// </summary>
public class PlayfabQualifyingPlayerResult { public string playfabID = ""; public short QPower, carID, gridPos; }
