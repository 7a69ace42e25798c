/// <summary>A team in the current race: two drivers and a colour.</summary>
public sealed class SimulationTeamData
{
    public const int mainDriverCount = 2;

    private const float StandingsChangeDisplaySeconds = 10;

    public struct TeamStandingsChangeData
    {
        public int standingsPosition;
        public bool hasMovedUp;

        /// <summary>The name of the team that this team has just overtaken in the team standings.</summary>
        public string rivalTeamName;

        /// <summary>
        /// The time, in seconds of <c>Clock.Time</c>, until which the standings show that the team has moved up.
        /// </summary>
        public float displayTimeOut;
    }

    public string name = "";

    private Driver[] mDrivers = new Driver[mainDriverCount];
    private TeamColor mTeamColor = new();
    private int mTeamID;
    private TeamStandingsChangeData mTeamStandingsChangeData;

    /// <summary>The team's index in the race's list of teams.</summary>
    public int teamID => mTeamID;

    public void Start(int inTeamID)
    {
        var colours = TeamColours.instance;
        mTeamID = inTeamID;
        mTeamColor = inTeamID == 0 ? colours.playerColour : colours.teamColours[inTeamID % colours.teamColours.Count];
        mTeamStandingsChangeData = new() { rivalTeamName = "" };
        for (var i = 0; i < mainDriverCount; i++)
        {
            mDrivers[i] = new Driver();
            mDrivers[i].SetName("Driver", $"Name {i}", $"D{i}");
            mDrivers[i].SetTeam(this, i);
        }
    }

    public void Destroy() => mDrivers = [];

    public void SetDriver(int inIndex, Driver inDriver) => mDrivers[inIndex] = inDriver;
    public Driver? GetSimulationDriver(int inIndex) => mDrivers.ElementAtOrDefault(inIndex);

    public TeamColor GetTeamColor() => mTeamColor;
    public void SetTeamColor(TeamColor color) => mTeamColor = color;

    /// <summary>
    /// Makes this the player's rival: the race display shows its cars in
    /// the rival's colour. The team's badge and people keep their colours.
    /// </summary>
    public void SetAsRival() => mTeamColor = new(mTeamColor) { carColor = TeamColours.instance.rivalColour.carColor };

    public void SetTeamStandingsPosition(int inPosition, string inRivalTeamName, bool inIsInitialUpdate)
    {
        ref var change = ref mTeamStandingsChangeData;
        if (inIsInitialUpdate)
            change.hasMovedUp = false;
        else if (inPosition < change.standingsPosition)
        {
            change.rivalTeamName = inRivalTeamName;
            change.hasMovedUp = true;
            change.displayTimeOut = (float)Clock.Time + StandingsChangeDisplaySeconds;
        }
        change.standingsPosition = inPosition;
    }

    public void ResetTeamStandingsFlag() => mTeamStandingsChangeData.hasMovedUp = false;
    public TeamStandingsChangeData GetTeamStandingsChangeData() => mTeamStandingsChangeData;
}

/// <summary>Ties a car of the race to its team.</summary>
public sealed class SimulationCar(SimulationTeamData inTeam)
{
    public readonly SimulationTeamData mTeam = inTeam;
}
