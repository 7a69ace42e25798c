namespace VLTShared;

/// <summary>A car's statistics for the session.</summary>
public class SessionStats
{
    public int qualifyingPosition;
    public int overtakes;
    public int overtakesComplete;
    public int pitsCancelled;
    public int stackedPit;

    public void Start(RacingVehicle vehicle) { }
}
