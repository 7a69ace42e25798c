/*
 * Defines what is asked and answered when the data of the teams in a race is fetched: qualifying
 * stats, race stats, qualifying results and opponent profiles. Each method of the interface takes
 * one request derived from RequestBase and returns a list of records. PrepareTeamData,
 * PlayfabQualifyingPlayerResult and OpponentData carry the PlayFab ID of their team, so an entry
 * can be matched by ID instead of by its place in the list.
 */
using VLTShared;

namespace Career;

/// <summary>Server functions that provide the data of all teams for a race.</summary>
public interface IRaceFunctions
{
    List<PrepareTeamData> Servers_GetAllMatchPlayerQualifyingStats(RequestGetAllMatchPlayerQualifyingStats request);
    List<PlayFabTeamStats.JsonEntry> Servers_GetAllMatchPlayersSimStats(RequestGetAllMatchPlayersSimStats request);
    List<PlayfabQualifyingPlayerResult> Qualifying_GetQualifyingResults(PlayfabQualifyingRequest request);
    List<OpponentData> RaceSetup_FetchAllOpponentData(RequestFetchOpponentDecks request);
}

public class RequestGetAllMatchPlayerQualifyingStats : RequestBase
{
    public List<string> players = [];
    public int rulesetID;
}

public class RequestGetAllMatchPlayersSimStats : RequestBase
{
    public List<SimStatsPlayerEntry> players = [];
    public int rulesetID;
}

public class RequestFetchOpponentDecks : RequestBase
{
    public List<string> PlayFabIds = [];
    public bool isEvent;
}

public class SimStatsPlayerEntry
{
    public string id = "";
    public bool isBot;
}

public class PrepareTeamData
{
    public string PlayFabId = "";
    public short SkillLevel;
    public int Car1QPower, Car2QPower;
}

public class PlayfabQualifyingPlayerData
{
    public string playfabID = "";
    public short tyreA, tyreB;
}

public class PlayfabQualifyingRequest : RequestBase
{
    public PlayfabQualifyingPlayerData[] players = [];
    public float wetness;

    /// <summary>The best tread for the first laps. Only tyres with this tread give a bonus in qualifying.</summary>
    public TyreSet.Tread tread;
    public short championshipID, tierID, eventID, gameMode;
}

public class PlayfabQualifyingPlayerResult
{
    public string playfabID = "";
    /// <summary>
    /// These are shorts, while PrepareTeamData holds its qualifying powers as ints, so copying one
    /// over needs a cast and a value above 32,767 doesn't fit.
    /// </summary>
    public short QPower, carID, gridPos;
}

public class OpponentData
{
    public string PlayFabId = "";
    /// <summary>
    /// The nested objects start out empty instead of null, so an entry that was only partly filled
    /// in can still be read; its texts are then empty.
    /// </summary>
    public UserPlayfabData UserData = new();
    public TeamSerializedContainer TeamData = new();
    public UserProfileInfo ProfileInfo = new();
    public bool Reported, Hidden;
}

public class UserPlayfabData
{
    public string PlayFabId = "", DisplayName = "", FacebookId = "", AvatarUrl = "";
    public VIPStatus VIPStatus = VIPStatus.NotVIP;

    /// <summary>
    /// A shallow copy, which is enough while the reference fields are immutable strings. A list or
    /// another mutable object added to this class would be shared by both copies.
    /// </summary>
    public UserPlayfabData Clone() => (UserPlayfabData)MemberwiseClone();
}

public class UserProfileInfo
{
    public string PlayFabId = "";
    public Dictionary<string, string> ProfileSelectionData = [];
    public int LiveryID;
}

public class TeamSerializedContainer
{
    public TeamSerialized Team = new();
    public QualifyingPower QualifyingPower = new();
    public int Car1Perf, Car2Perf;
}
