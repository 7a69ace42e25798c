/*
 * Runs a car's energy recovery through a race and turns spent energy into lap time. Start must
 * come first: it reads the traits and rates, after which PrepareForSession can add starting
 * charge. From then on two paths share the mode and the charge: OnEnterGate moves the charge gate
 * by gate, while SimulationUpdate wears the car, reacts to flags and lets the AI pick modes. Mode
 * changes go through SetERSMode, which ignores a refused request without an error. ERSPerformance
 * reads the resulting mode on each update and writes the gain as a negative time cost.
 */
namespace VLTShared;

/// <summary>
/// Controls a car's energy recovery system. The car's race traits decide which modes it can
/// use. In harvesting mode, it charges at every track gate; all other modes use up the charge.
/// </summary>
public class ERSController
{
    public enum Mode
    {
        Harvest = 0, Hybrid = 1, Power = 2, BootstrapPower = 3, ExperimentalHybrid = 4, Defence = 5, PushToPass = 6,
        Off = 7, Count = 8,
    }

    private Mode mMode = Mode.Harvest;
    private float mCurrentCharge;
    private readonly float mMaxCharge = 100;
    private float mChargeRate;
    private float mHybridDrainRate, mPowerDrainRate, mBootStrapPowerDrainRate;
    /// <summary>
    /// Both are losses of car condition per second. The bootstrap one is scaled by the tick length
    /// too, although its name suggests a single hit.
    /// </summary>
    private float mBootStrapPowerModeReliabilityHit, mExperimentalHybridReliabilityDecayPerSecond;
    private float mExperimentalHybridModeRate, mDefendRate, mPushToPassRate;
    private float mActivationValueAI;
    private float mAIActionTimer;
    private RacingVehicle? mVehicle;
    private bool mIsActive;
    private readonly bool[] mEnabledERSModes = new bool[(int)Mode.Count];
    private SessionManager mSession = null!;

    /// <summary>
    /// Testing mIsActive first matters: it is false until Start has run, so the session, still null
    /// before that, isn't read.
    /// </summary>
    public bool isActive => mIsActive && mSession.sessionType == SessionDetails.SessionType.Race;
    public Mode mode => mMode;
    public RacingVehicle? vehicle => mVehicle;
    public float maxCharge => mMaxCharge;
    public bool isInHybridMode => mMode == Mode.Hybrid;
    public bool isInExperimentalHybrid => mMode == Mode.ExperimentalHybrid;
    public bool isInDefenceMode => mMode == Mode.Defence;
    public bool isInPushToPass => mMode == Mode.PushToPass;

    public bool IsSetup() => mVehicle != null;

    /// <summary>
    /// The range check keeps Count and undefined values from indexing outside the array; they count
    /// as not enabled.
    /// </summary>
    public bool IsModeEnabled(Mode inMode) => inMode is >= 0 and < Mode.Count && mEnabledERSModes[(int)inMode];

    public bool IsInDefaultMode() => mMode is Mode.Harvest or Mode.Off;

    public float GetCharge01() => mCurrentCharge / mMaxCharge;

    public void Start(RacingVehicle inVehicle)
    {
        mVehicle = inVehicle;
        mSession = RaceManager.instance.sessionManager;
        EnableModes(inVehicle.raceTraits);
        SetDefaultERSMode();
        // Needs EnableModes to have run. The charge is 100 with push-to-pass and 80 without.
        mCurrentCharge = IsModeEnabled(Mode.PushToPass) ? mMaxCharge : 0.8f * mMaxCharge;

        // The balancing values give each rate as the number of gates in which a mode fills or empties the whole charge.
        var data = DesignData.instance.ERSDesignData;
        // With a harvestModeRate of 20, for example, a gate adds 100 / 20 = 5 before bonuses.
        mChargeRate = mMaxCharge / data.harvestModeRate;
        mHybridDrainRate = mMaxCharge / data.hybridModeRate;
        mPowerDrainRate = mMaxCharge / data.powerModeRate;
        mBootStrapPowerDrainRate = mMaxCharge / data.bootStrapPowerModeRate;
        mExperimentalHybridModeRate = mMaxCharge / data.experimentalHybridModeRate;
        mDefendRate = mMaxCharge / data.defenceModeRate;
        mPushToPassRate = mMaxCharge / data.pushToPassRate;
        mBootStrapPowerModeReliabilityHit = data.bootStrapPowerModeReliabilityHit / 100;
        mExperimentalHybridReliabilityDecayPerSecond = data.experimentalHybridReliabilityDecayPerSecond / 100;

        // Drawn once per Start, so AI cars begin to spend at different charge levels, from 80% up
        // to full.
        mActivationValueAI = SimRandomUtility.GetRandom(0.8f, 1f);
        mAIActionTimer = SimRandomUtility.GetRandom(0.5f, 5f);
    }

    private void EnableModes(SessionRaceTraits inTraits)
    {
        // FULL_ERS covers just hybrid and power; the other four spending modes each need their own
        // trait.
        var full = inTraits.GetBonusEnabled(RaceTraitShared.TraitBonus.FULL_ERS);
        Enable(Mode.Hybrid, full || inTraits.GetBonusEnabled(RaceTraitShared.TraitBonus.HYBRID_MODE));
        Enable(Mode.Power, full || inTraits.GetBonusEnabled(RaceTraitShared.TraitBonus.POWER_MODE));
        Enable(Mode.BootstrapPower, inTraits.GetBonusEnabled(RaceTraitShared.TraitBonus.BOOT_STRAP_POWER));
        Enable(Mode.ExperimentalHybrid, inTraits.GetBonusEnabled(RaceTraitShared.TraitBonus.EXPERIMENTAL_HYBRID));
        Enable(Mode.Defence, inTraits.GetBonusEnabled(RaceTraitShared.TraitBonus.DEFENCE_MODE));
        Enable(Mode.PushToPass, inTraits.GetBonusEnabled(RaceTraitShared.TraitBonus.PUSH_TO_PASS));

        // Finds the first enabled spending mode and relies on the enum order: push-to-pass comes
        // last, so it is reached only if no other is enabled. Power plus push-to-pass therefore
        // gives Harvest, while push-to-pass alone gives Off. With none enabled, mIsActive stays
        // false and SetERSMode refuses every change.
        for (var spendingMode = Mode.Hybrid; spendingMode <= Mode.PushToPass; spendingMode++)
        {
            if (!IsModeEnabled(spendingMode)) continue;
            // A car that only has push-to-pass never harvests. It starts fully charged.
            Enable(spendingMode == Mode.PushToPass ? Mode.Off : Mode.Harvest, true);
            mIsActive = true;
            break;
        }

        void Enable(Mode inMode, bool isEnabled) => mEnabledERSModes[(int)inMode] = isEnabled;
    }

    /// <summary>
    /// The trait's modifier is a percentage of the full charge: 10 lifts 80 to 90, and 30 stops at
    /// 100. Call this after Start, which overwrites the charge.
    /// </summary>
    public void PrepareForSession()
    {
        if (mVehicle?.raceTraits is not { } traits) return;
        var bonus = mMaxCharge * traits.GetBonusModifier(RaceTraitShared.TraitBonus.STARTING_CHARGE) / 100;
        mCurrentCharge = SimMathf.Clamp(mCurrentCharge + bonus, 0, mMaxCharge);
    }

    public void SetDefaultERSMode()
    {
        if (IsModeEnabled(Mode.Harvest))
            SetERSMode(Mode.Harvest);
        else if (IsModeEnabled(Mode.Off)) SetERSMode(Mode.Off);
    }

    public void SetERSMode(Mode inMode)
    {
        if (!mIsActive || !IsModeEnabled(inMode) || inMode == mMode) return;

        var timer = mVehicle!.timer;
        // Before lap 1 the mode can't change at all. After the chequered flag a car can still fall
        // back to Harvest or Off, but can't start spending.
        if (timer.lap < 1 || (timer.hasSeenChequeredFlag && inMode is not (Mode.Harvest or Mode.Off))) return;

        mMode = inMode;
        mVehicle.analytics?.OnERSMode(inMode);
    }

    /// <summary>
    /// Charge is counted per gate, not per second, so a slow lap costs as much as a fast one. The
    /// clamp comes last because the helpers may overshoot: 3 − 5 gives −2, which UseCharge treats
    /// as empty before it becomes 0 here.
    /// </summary>
    public void OnEnterGate(int inGateID, PathData.GateType inGateType)
    {
        if (!isActive || mVehicle!.HasStopped()) return;

        if (mMode == Mode.Harvest)
            Harvest();
        else if (mMode != Mode.Off) UseCharge();
        mCurrentCharge = SimMathf.Clamp(mCurrentCharge, 0, mMaxCharge);
    }

    private void Harvest()
    {
        // The bonus is a percentage: a charge rate of 5, a bonus of 10 and an engine harvest rate
        // of 1 yield 5.5. The chosen engine mode therefore affects charging as well as fuel.
        var bonus = mVehicle!.raceTraits?.GetBonusModifier(RaceTraitShared.TraitBonus.ERS_HARVEST) ?? 0;
        mCurrentCharge += mChargeRate * (1 + bonus / 100) * mVehicle.performance.fuel.engineModeData.harvestRate;
    }

    private void UseCharge()
    {
        // Off the track, no charge is taken, but the spending mode ends at the first gate there.
        var isOnTrack = mVehicle!.pathController.currentPathType == PathController.PathType.Track;
        if (isOnTrack) mCurrentCharge -= GetDrainRate();
        if (!isOnTrack || mCurrentCharge <= 0) SetDefaultERSMode();
    }

    private float GetDrainRate() => mMode switch
    {
        Mode.Hybrid => mHybridDrainRate,
        Mode.Power => mPowerDrainRate,
        Mode.BootstrapPower => mBootStrapPowerDrainRate,
        Mode.ExperimentalHybrid => mExperimentalHybridModeRate,
        Mode.Defence => mDefendRate,
        Mode.PushToPass => mPushToPassRate,
        _ => 0,
    };

    public void SimulationUpdate()
    {
        if (mVehicle!.behaviourManager.isOutOfRace && !IsInDefaultMode())
        {
            SetDefaultERSMode();
            return;
        }

        var condition = mVehicle.performance.carCondition;
        if (mMode == Mode.ExperimentalHybrid)
            condition.ReduceCarCondition(mExperimentalHybridReliabilityDecayPerSecond
                * GameTimer.baseSimulationDeltaTime);
        if (mMode == Mode.BootstrapPower)
            condition.ReduceCarCondition(mBootStrapPowerModeReliabilityHit * GameTimer.baseSimulationDeltaTime);

        // Repeated on every tick, so a spending mode chosen under one of these flags ends at the
        // next update.
        if (mSession.flag is SessionManager.Flag.Yellow or SessionManager.Flag.SafetyCar
            or SessionManager.Flag.VirtualSafetyCar)
            SetDefaultERSMode();
        UpdateAI();
    }

    public void OnFlagChanged(SessionManager.Flag inFlag)
    {
        // Each "or" joins patterns, so all three conditions must hold. Unlike the check in
        // SimulationUpdate, this one includes SafetyCarEnding, but it ends just the two power
        // modes.
        if (isActive && mMode is Mode.Power or Mode.BootstrapPower && inFlag is SessionManager.Flag.Yellow or
            SessionManager.Flag.SafetyCar or SessionManager.Flag.VirtualSafetyCar
            or SessionManager.Flag.SafetyCarEnding)
            SetDefaultERSMode();
    }

    public void UpdateAI()
    {
        if (!mVehicle!.player.LetAIDecisionMaking()) return;
        if (mAIActionTimer > 0)
        {
            mAIActionTimer -= GameTimer.baseSimulationDeltaTime;
            return;
        }
        // Waits up to five seconds before deciding again, which keeps the AI from switching on
        // every tick.
        mAIActionTimer = SimRandomUtility.GetRandom(0f, 5f);

        var charge = GetCharge01();
        var completedRaceShare = mVehicle.pathController.GetRaceDistanceTraveled01();
        var condition = mVehicle.performance.carCondition.carConditionNormalized;
        var isReady = charge >= mActivationValueAI;
        // The condition needed falls as the race goes on: above 0.4 at 60% of the distance, but
        // never 0.2 or less, even at 90%.
        var canAffordConditionLoss = isReady && condition > 0.2f && condition > 1 - completedRaceShare;

        // If several modes are suitable at the moment, the last one wins.
        for (var candidate = Mode.Hybrid; candidate <= Mode.PushToPass; candidate++)
        {
            if (!mEnabledERSModes[(int)candidate]) continue;
            switch (candidate)
            {
                // Each "when" guards its own label. Late in the race a tenth of the charge is
                // enough, so that energy isn't left unused.
                case Mode.Hybrid or Mode.Power when isReady || (completedRaceShare > 0.7f && charge >= 0.1f):
                case Mode.BootstrapPower when (isReady && condition > 0.4f) || canAffordConditionLoss:
                    SetERSMode(candidate);
                    break;
                case Mode.ExperimentalHybrid when mMode != candidate:
                    if (mVehicle.performance.carCondition.IsConditionGoingToRunOutBeforeSessionEnd())
                        SetERSMode(Mode.Harvest);
                    else if (canAffordConditionLoss) SetERSMode(candidate);
                    break;
                // Defends only against a car less than a second behind; otherwise it returns to
                // harvesting, even from a mode chosen earlier in this loop.
                case Mode.Defence:
                    if (mVehicle.timer.gapToBehind >= 1)
                        SetERSMode(Mode.Harvest);
                    else if (charge >= 0.1f) SetERSMode(candidate);
                    break;
                // A gap from 1.5 to 2 changes nothing, which prevents flicker around a single
                // limit. After 80% of the race the gap no longer matters.
                case Mode.PushToPass:
                    if (completedRaceShare > 0.8f || mVehicle.timer.gapToAhead < 1.5f)
                        SetERSMode(candidate);
                    else if (mVehicle.timer.gapToAhead > 2) SetERSMode(Mode.Off);
                    break;
            }
        }
    }

    /// <summary>How many more track gates the charge lasts in hybrid mode; −1 for a negative charge.</summary>
    public int GetGatesRemaininginHybridMode() =>
        mCurrentCharge < 0 ? -1 : SimMathf.FloorToInt(mCurrentCharge / mHybridDrainRate);
}

/// <summary>The lap time that a car gains by using its energy.</summary>
public class ERSPerformance : PerformanceImpact
{
    public override void SimulationUpdate(float inDeltaTime)
    {
        base.SimulationUpdate(inDeltaTime);

        var secondsGainedPerLap = GetSecondsGainedPerLap();
        // mTimeCost still holds the previous value here, so a steady gain is logged once.
        // Assigning it earlier would silence the log.
        if (secondsGainedPerLap != 0 && mTimeCost != -secondsGainedPerLap)
            Debug.Log($"Added Perf Boost of: {secondsGainedPerLap}s for mode: {mVehicle.ERSController.mode}");
        mTimeCost = -secondsGainedPerLap;
    }

    private float GetSecondsGainedPerLap()
    {
        var ers = mVehicle.ERSController;
        // A car that leaves the track loses the gain at once, although its mode lasts until the
        // next gate.
        if (!ers.isActive || mVehicle.pathController.currentPathType != PathController.PathType.Track) return 0;
        // The hybrid modes gain no time here; Fuel lowers the burn rate for them instead.
        return ers.mode switch
        {
            ERSController.Mode.Power => mERSDesignData.powerModeTimeCostGain,
            ERSController.Mode.BootstrapPower => mERSDesignData.bootStrapPowerModeTimeCostGain,
            ERSController.Mode.PushToPass => mERSDesignData.pushToPassModeTimeCostGain,
            _ => 0,
        };
    }
}
