namespace VLTShared;

public enum TeamType { Red = 0, Blue = 1 }

/// <summary>
/// Runs races between two sides: divides the teams into red and blue, and schedules the votes that give a car a boost.
/// </summary>
public class TeamModeDirector
{
    public enum RunMode { Disabled = 0, Teams2 = 1 }

    private readonly Dictionary<TeamType, TeamModeTeam> mTeams = [];
    private readonly List<DriverVoteEvent> mVotes = [];
    private RunMode mMode = RunMode.Disabled;

    public IReadOnlyList<DriverVoteEvent> votes => mVotes;

    public void OnSessionStarting()
    {
        var session = RaceManager.instance.sessionManager;
        if (session.raceRules.IsRuleActive(RaceRules.RuleType.TeamMode_2Teams))
        {
            if (session.endCondition == SessionManager.EndCondition.Time)
            {
                Debug.LogError("[TeamModeDirector] Can't activate Team Mode in Timed Races");
                return;
            }
            mMode = RunMode.Teams2;
            mTeams[TeamType.Red] = new TeamModeTeam(TeamType.Red, GetTeams(TeamType.Red));
            mTeams[TeamType.Blue] = new TeamModeTeam(TeamType.Blue, GetTeams(TeamType.Blue));
        }
        GenerateVotes();
    }

    public List<Team> GetTeams(TeamType inTeamType)
    {
        var side = new List<Team>();
        if (mMode != RunMode.Teams2) return side;
        foreach (var team in RaceManager.instance.gameData.teams)
            if (team.teamID % 2 == 1 == (inTeamType == TeamType.Red))
                side.Add(team);
        return side;
    }

    public void GenerateVotes()
    {
        var lapCount = RaceManager.instance.sessionManager.lapCount;
        if (mMode != RunMode.Teams2 || lapCount < 4) return;

        var maxVotesPerSide = (lapCount - 2) / 2;
        Debug.Log(
            $"TeamModeDirector - Generating {maxVotesPerSide} votes for each team - teams count - {mTeams.Count}");
        var redVotes = mTeams[TeamType.Red].GenerateVotes(maxVotesPerSide, true);
        var blueVotes = mTeams[TeamType.Blue].GenerateVotes(maxVotesPerSide, true);

        // Schedules one vote for each side every two laps, until the race is nearly over or one
        // side has no votes left. In a vote, a player chooses a car of another team on his side.
        for (var votePairIndex = 0; votePairIndex < Math.Min(redVotes.Count, blueVotes.Count); votePairIndex++)
        {
            var startLap = 2 + 2 * votePairIndex;
            if (startLap + 1 >= lapCount - 1) break;
            ScheduleBoostVote(redVotes[votePairIndex], 2 * votePairIndex, startLap);
            ScheduleBoostVote(blueVotes[votePairIndex], 2 * votePairIndex + 1, startLap);
        }
    }

    private void ScheduleBoostVote(DriverVoteEvent inVote, int inID, int inStartLap)
    {
        inVote.Setup((short)inID, (short)inStartLap, (short)(inStartLap + 1), (short)(inStartLap + 1));
        mVotes.Add(inVote);
    }

    public void OnNewLap() { }

    public GameModeSetupData? TryGetSetupData() => mMode != RunMode.Teams2
        ? null
        : new TeamModeSetupData
        {
            teams = [mTeams[TeamType.Red].GetData(), mTeams[TeamType.Blue].GetData()],
            votes = [.. mVotes.Select(vote => vote.GetData())],
        };

    public DriverVoteEvent? TryGetVote(int voteID) => mVotes.Find(vote => vote.voteID == voteID);

    public void Vote(int inVoteID, string inVoterPlayfabID, int inVoteVehicleID) =>
        TryGetVote(inVoteID)?.TryVote(inVoterPlayfabID, inVoteVehicleID);
}

/// <summary>One side in a race between two sides.</summary>
public class TeamModeTeam
{
    private readonly TeamType mTeamType;
    private readonly List<Team> mTeams;

    public TeamType teamType => mTeamType;
    public List<Team> teams => mTeams;

    public TeamModeTeam(TeamType inTeamType, List<Team> inTeams)
    {
        mTeamType = inTeamType;
        mTeams = inTeams;
        foreach (var team in inTeams) team.SetTeamModeTeam(this);
    }

    public TeamModeTeamData GetData() => new()
    {
        teamType = mTeamType,
        teamIndexes = [.. mTeams.Select(team => team.teamID)],
    };

    /// <summary>
    /// Creates the votes of this side. In each vote, one player chooses a car of
    /// another team on his side. In return, one of his own cars gets a boost. The votes
    /// are alternately about the teams' second and first cars. No player votes twice.
    /// </summary>
    public List<DriverVoteEvent> GenerateVotes(int inMaxVotes, bool inShuffle)
    {
        var votes = new List<DriverVoteEvent>();
        var voters = new List<Team>(mTeams);
        if (inMaxVotes > 0 && inShuffle) SimRandomUtility.Shuffle(voters);

        var vehicles = RaceManager.instance.vehicleManager;
        var carIndex = 1;
        foreach (var voter in voters)
        {
            if (votes.Count >= inMaxVotes) break;
            var options = new List<short>();
            foreach (var team in mTeams)
                if (team != voter && vehicles.TryGetVehicleByTeam(team, carIndex) is { } vehicle)
                    options.Add((short)vehicle.id);
            votes.Add(new DriverVoteEvent(voter.playfabID, options, carIndex));
            carIndex = 1 - carIndex;
        }
        return votes;
    }
}
