namespace VLTShared;

/// <summary>What a car did in the session, counted.</summary>
public class SessionStats
{
    public int qualifyingPosition;
    public int overtakes;
    public int overtakesComplete;
    public int pitsCancelled;
    public int stackedPit;

    public void Start(RacingVehicle vehicle) { }
}
