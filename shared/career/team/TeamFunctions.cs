namespace Career;

/// <summary>Server functions for the selection of cards with which the player races.</summary>
public interface ITeamFunctions
{
    void Team_SubmitTeam(RequestSubmitTeam request);
    RaceStatsSerialized Team_SetRaceTeam();
    void Team_SetHideTeamInfo(RequestUpdateDisplayFBPic request);
}

public class RequestSubmitTeam : RequestBase
{
    public bool isRaceStart;
    public List<string> Drivers = [], Strategies = [], Engines = [];
}

public class RaceStatsSerialized
{
    public QualifyingPower RaceStats = new();
}

/// <summary>The qualifying powers of the first and the second car.</summary>
public class QualifyingPower
{
    public int Q1, Q2;
}
