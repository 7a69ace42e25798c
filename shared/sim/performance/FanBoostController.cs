/*
 * Lets a car spend a single timed boost and turns it into lap time. Start decides whether the
 * boost is available and picks a lap and gate for bot teams; OnEnterGate triggers it there, and
 * SimulationUpdate ends it when its time is up. FanBoostPerformance polls isActive on each update.
 */
namespace VLTShared;

/// <summary>Controls a car's fan boost, which it can use once per race, in races without pit stops.</summary>
public class FanBoostController
{
    public enum Mode { Disabled = 0, Available = 1, Activating = 2, Active = 3, Used = 4 }

    public const int FirstAllowedLap = 3;

    private RacingVehicle mVehicle = null!;
    private Mode mMode;
    private float mDuration;
    private float mTimer;
    /// <summary>
    /// Both stay −1 unless the team is a bot, so other cars aren't triggered at a gate.
    /// </summary>
    private int mActivationLap = -1;
    private int mActivationGate = -1;
    private SessionManager mSession = null!;

    public Mode mode => mMode;
    public bool isActive => mMode == Mode.Active;

    public void Start(RacingVehicle inVehicle)
    {
        mVehicle = inVehicle;
        mSession = RaceManager.instance.sessionManager;
        if (mVehicle.driver.GetTeam().isBot)
            (mActivationLap, mActivationGate) = AttackModeController.ChooseRandomActivation(mSession);
        mTimer = 0;
        mDuration = DesignData.instance.fanBoostDesignData.duration;
        // Set directly, because SetMode refuses changes before the first allowed lap.
        mMode = mSession.raceRules.IsRuleActive(RaceRules.RuleType.Pitting) ? Mode.Disabled : Mode.Available;
    }

    public void SetMode(Mode inMode)
    {
        // Disabled and Used are final until Start runs again, which limits the boost to one use.
        if (mSession.lap < FirstAllowedLap || mMode is Mode.Disabled or Mode.Used) return;

        // Activating turns into Active at once, so mMode never holds it.
        mMode = inMode == Mode.Activating ? Mode.Active : inMode;
        if (mMode == Mode.Active) mTimer = 0;
    }

    public void OnEnterGate(int inGateID, PathData.GateType inGateType)
    {
        if (mActivationLap == mSession.lap && mActivationGate == inGateID) SetMode(Mode.Active);
    }

    public void SimulationUpdate()
    {
        if (mMode != Mode.Active) return;
        mTimer += GameTimer.baseSimulationDeltaTime;
        if (mTimer >= mDuration) SetMode(Mode.Used);
    }

    /// <summary>
    /// Despite its name, how much of the active boost's time has
    /// passed, from 0 to 1. Also 1 while the boost isn't active.
    /// </summary>
    public float GetRemainingTime01() => mMode == Mode.Active ? SimMathf.Clamp01(mTimer / mDuration) : 1;
}

public class FanBoostPerformance : PerformanceImpact
{
    private FanBoostDesignData mFanBoostDesignData = null!;

    public override void Start(RacingVehicle inVehicle)
    {
        base.Start(inVehicle);
        mFanBoostDesignData = DesignData.instance.fanBoostDesignData;
    }

    public override void SimulationUpdate(float inDeltaTime)
    {
        base.SimulationUpdate(inDeltaTime);
        // Overwritten on every update, so the gain vanishes once the boost ends.
        mTimeCost = mVehicle.fanBoostController.isActive ? -mFanBoostDesignData.timeCostGain : 0;
    }
}
