namespace VLTShared;

/// <summary>Holds the directors that act on the race as a whole and passes the session's events on to them.</summary>
public class RaceDirector
{
    public readonly RetirementDirector retirementDirector = new();
    public readonly PerformanceDirector performanceDirector = new();
    public readonly SafetyCarDirector safetyCarDirector = new();
    public readonly EliminationModeDirector eliminationModeDirector = new();
    public readonly TeamModeDirector teamModeDirector = new();

    public void Reset() => performanceDirector.Reset();

    public void CalculateDriverStats(Championship inChampionship) => performanceDirector.CalculateDriverStats(inChampionship);

    public void RegisterCarPerformanceStats(CarStats inStats) => performanceDirector.RegisterCarPerformanceStats(inStats);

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

/// <summary>Marks one or two cars whose crews will not nurse them. Cars retire by their condition alone.</summary>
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
