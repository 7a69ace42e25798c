namespace VLTShared;

public enum GameModeSetupDataType
{
    Invalid = -1,
    SkipData = 0,
    EliminationData = 1,
    TeamModeData = 2,
}

public enum GameModeRegularDataType
{
    Invalid = -1,
    SkipData = 0,
    EliminationData = 1,
}

/// <summary>Data about a special game mode, which players' games receive before the race.</summary>
public abstract class GameModeSetupData
{
    public abstract GameModeSetupDataType GetGameModeSetupDataType();
}

/// <summary>Data about a special game mode, which players' games receive during the race.</summary>
public abstract class GameModeRegularData
{
    public abstract GameModeRegularDataType GetGameModeRegularDataType();
}

public class EliminationModeSetupData : GameModeSetupData
{
    /// <summary>How many cars are left after each lap; -1 for laps without an elimination.</summary>
    public short[] eliminationLapThreshold = [];

    public override GameModeSetupDataType GetGameModeSetupDataType() => GameModeSetupDataType.EliminationData;
}

public class EliminationModeRegularData : GameModeRegularData
{
    /// <summary>The eliminated cars, in the order of their elimination.</summary>
    public List<short> vehicleIdsEliminated = [];

    public override GameModeRegularDataType GetGameModeRegularDataType() => GameModeRegularDataType.EliminationData;
}

public class TeamModeSetupData : GameModeSetupData
{
    /// <summary>The teams on each of the two sides: first the red side, then the blue one.</summary>
    public TeamModeTeamData[] teams = [];
    public DriverVoteEventData[] votes = [];

    public override GameModeSetupDataType GetGameModeSetupDataType() => GameModeSetupDataType.TeamModeData;
}

public class TeamModeTeamData
{
    public TeamType teamType;
    public List<int> teamIndexes = [];
}

public class DriverVoteEventData
{
    public short voteID, triggerVoteStartLap, triggerVoteEndLap;
    public string voter = "";
    public List<short> voteOptions = [];
}

public class MSG_Response_GameModeSetupData
{
    public short responseType;
    public byte[] responseData = [];

    public MSG_Response_GameModeSetupData()
    {
    }

    public MSG_Response_GameModeSetupData(short responseType, byte[] responseData) =>
        (this.responseType, this.responseData) = (responseType, responseData);
}

public class MSG_Response_GameModeRegularData
{
    public short responseType;
    public byte[] responseData = [];

    public MSG_Response_GameModeRegularData()
    {
    }

    public MSG_Response_GameModeRegularData(short responseType, byte[] responseData) =>
        (this.responseType, this.responseData) = (responseType, responseData);
}
