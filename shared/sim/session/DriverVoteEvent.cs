namespace VLTShared;

/// <summary>
/// A player's vote for a car in a race between two groups of teams. He can only vote for cars
/// of his own group. As a reward for voting, one of his own cars gets a boost for a lap.
/// </summary>
public class DriverVoteEvent(string inVoterPlayerID, List<short> inVoteOptions, int inCarID)
{
    private short mVoteID = -1;
    private short mTriggerVoteLapStart = -1;
    private short mTriggerVoteLapEnd = -1;
    private short mBoostLap = -1;
    private readonly string mVoter = inVoterPlayerID;
    private readonly List<short> mVoteOptions = inVoteOptions;
    private readonly int mCarID = inCarID;
    private short mVote = -1;

    public short voteID => mVoteID;
    public short triggerVoteLapStart => mTriggerVoteLapStart;
    public short triggerVoteLapEnd => mTriggerVoteLapEnd;
    public short boostLap => mBoostLap;
    public string voter => mVoter;
    public List<short> voteOptions => mVoteOptions;
    public int carID => mCarID;
    public short vote => mVote;

    public void Setup(short inVoteID, short inFirstVoteLap, short inLastVoteLap, short inBoostLap)
    {
        mVoteID = inVoteID;
        mTriggerVoteLapStart = inFirstVoteLap;
        mTriggerVoteLapEnd = inLastVoteLap;
        mBoostLap = inBoostLap;
    }

    /// <summary>Stores the player's vote. Only his first valid vote counts.</summary>
    public void TryVote(string inVoterID, int inVehicleID)
    {
        if (mVote != -1 || inVoterID != mVoter || inVehicleID is < 0 or > short.MaxValue ||
            !mVoteOptions.Contains((short)inVehicleID))
            return;

        mVote = (short)inVehicleID;
        var race = RaceManager.instance;
        if (race.gameData.GetTeamByPlayFabId(mVoter) is not { } team) return;
        race.vehicleManager.GetVehiclesByTeam(team)[mCarID == 0 ? 0 : 1]
            .teamModeBoostController.SetupBoostActivationLap(mBoostLap);
    }

    public DriverVoteEventData GetData() => new()
    {
        voteID = mVoteID,
        triggerVoteStartLap = mTriggerVoteLapStart,
        triggerVoteEndLap = mTriggerVoteLapEnd,
        voter = mVoter,
        voteOptions = mVoteOptions,
    };
}
