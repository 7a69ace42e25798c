namespace VLTShared;

/// <summary>
/// Holds the directors, each of which controls one aspect of the whole race, and forwards the session's events to them.
/// </summary>
public class RaceDirector
{
    public readonly RetirementDirector retirementDirector = new();
    public readonly PerformanceDirector performanceDirector = new();
    public readonly SafetyCarDirector safetyCarDirector = new();
    public readonly EliminationModeDirector eliminationModeDirector = new();
    public readonly TeamModeDirector teamModeDirector = new();

    public void Reset() => performanceDirector.Reset();

    public void CalculateDriverStats(Championship inChampionship) =>
        performanceDirector.CalculateDriverStats(inChampionship);

    public void RegisterCarPerformanceStats(CarStats inStats) =>
        performanceDirector.RegisterCarPerformanceStats(inStats);

    public void OnSessionStarting()
    {
        retirementDirector.OnSessionStarting();
        safetyCarDirector.OnSessionStarting();
        eliminationModeDirector.OnSessionStarting();
        teamModeDirector.OnSessionStarting();
    }

    public void SimulationUpdate()
    {
        safetyCarDirector.SimulationUpdate();
        eliminationModeDirector.SimulationUpdate();
    }

    public void OnNewLap() => teamModeDirector.OnNewLap();

    public void ResumeGreenFlag() { }

    public void ClearReferences()
    {
        retirementDirector.ClearReferences();
        performanceDirector.ClearReferences();
    }
}

/// <summary>
/// Chooses one or two computer-driven cars at random that are meant never to be repaired. Nothing uses this
/// choice. Don't remove it: it draws random numbers, so without it, the same seed would lead to another race.
/// </summary>
public class RetirementDirector
{
    private readonly List<RacingVehicle> mVehicles = [];

    public void OnSessionStarting()
    {
        var candidates = new List<RacingVehicle>(RaceManager.instance.sessionManager.standings);
        mVehicles.Clear();
        if (RaceManager.instance.AICount < 1) return;

        var count = SimRandomUtility.GetRandom(1, 3);
        while (mVehicles.Count < count && candidates.Count > 0)
        {
            var index = SimRandomUtility.GetRandom(0, candidates.Count);
            var vehicle = candidates[index];
            candidates.RemoveAt(index);
            if (vehicle.player.LetAIDecisionMaking()) mVehicles.Add(vehicle);
        }
    }

    public bool IsVehicleFixingCarCondition(RacingVehicle inVehicle) => !mVehicles.Contains(inVehicle);

    public void ClearReferences() => mVehicles.Clear();
}
