namespace Career;

/// <summary>From the chequered flag to the rewards.</summary>
public interface IPostRaceFunctions
{
    void PostRace_LocalSimPlayerResult(RequestPostRaceResults request);
    void PostRace_SinglePlayerResult(SinglePlayerResultRequest request);
    PostRaceResultState PostRace_GetResultState();
    PostRaceProcessingResult PostRace_ProcessResults();
    RewardsResult PostRace_DoPostRaceStatsAndRewards();
    List<PostRaceDriverResult> PostRace_ProcessDrivers();
    TicksAndParts PostRace_DoPostRaceTicks();
    void PostRace_SetResultStateToProcessed();
    PostRaceTicksResult PostRace_ForfeitRace();
}

public class RequestPostRaceResults : RequestBase { public string message = ""; }
public class SinglePlayerResultRequest : RequestBase { public int D1Pos, D2Pos, Q1, Q2, SP, FL, P, Pits; }

/// <summary>Read by two readers: one takes the counters, the other the parts with their balances.</summary>
public class TicksAndParts : PostRaceTicksResult { public int? MN, PT; }
