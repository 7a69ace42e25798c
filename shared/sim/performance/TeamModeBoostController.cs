/*
 * Grants a car one boost lap and turns it into a time gain. Start decides once whether the team
 * rule applies, SetupBoostActivationLap stores the lap, and OnEnterGate then moves the mode
 * forward as the car passes gates. TeamModeBoostPerformance only reads isActive, so a gate has to
 * switch the mode before the gain counts.
 */
namespace VLTShared;

/// <summary>
/// Controls a car's boost in races between two groups of teams. A player earns the
/// boost for his car by voting for a car of his group. It lasts a whole lap.
/// </summary>
public class TeamModeBoostController
{
    public enum Mode { Disabled = 0, Inactive = 1, Active = 2, Used = 3 }

    private RacingVehicle mVehicle = null!;
    private Mode mMode;
    /// <summary>
    /// Negative means that no lap has been chosen, and OnEnterGate then does nothing.
    /// </summary>
    private int mActivationLap = -1;

    public Mode mode => mMode;
    public bool isActive => mMode == Mode.Active;

    public void Start(RacingVehicle inVehicle)
    {
        mVehicle = inVehicle;
        mMode = IsTeamModeActive() ? Mode.Inactive : Mode.Disabled;
    }

    private static bool IsTeamModeActive() =>
        RaceManager.instance.sessionManager.raceRules.IsRuleActive(RaceRules.RuleType.TeamMode_2Teams);

    public void SetupBoostActivationLap(int inLap)
    {
        if (IsTeamModeActive()) mActivationLap = inLap;
    }

    public void SetMode(Mode inMode)
    {
        // Disabled and Used are final: only Start can leave them, so a boost can't be used twice.
        if (mMode is not (Mode.Disabled or Mode.Used)) mMode = inMode;
    }

    public void OnEnterGate(int inGateID, PathData.GateType inGateType)
    {
        if (mActivationLap < 0 || mMode is Mode.Disabled or Mode.Used) return;

        var lap = mVehicle.timer.lap;
        // With activation lap 5, gates on lap 5 give Active on the track and Inactive elsewhere,
        // such as in the pit lane. The first gate on lap 6 gives Used.
        if (lap == mActivationLap)
            SetMode(mVehicle.pathController.currentPathType == PathController.PathType.Track
                ? Mode.Active
                : Mode.Inactive);
        else if (lap > mActivationLap) SetMode(Mode.Used);
    }

    public float GetUseNormalized01() => mMode switch
    {
        Mode.Active => mVehicle.pathController.GetDistanceAlongPath01(PathController.PathType.Track),
        Mode.Used => 1,
        _ => 0,
    };
}

public class TeamModeBoostPerformance : PerformanceImpact
{
    private TeamModeBoostDesignData mTeamModeBoostDesignData = null!;

    public override void Start(RacingVehicle inVehicle)
    {
        base.Start(inVehicle);
        mTeamModeBoostDesignData = DesignData.instance.teamModeBoostDesignData;
    }

    public override void SimulationUpdate(float inDeltaTime)
    {
        base.SimulationUpdate(inDeltaTime);
        // A negative cost offsets other losses: 2 s of them and a gain of 0.5 leave 1.5 s.
        mTimeCost = mVehicle.teamModeBoostController.isActive ? -mTeamModeBoostDesignData.timeCostGain : 0;
    }
}
