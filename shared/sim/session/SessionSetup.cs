/*
 * Runs one car's pit stop, from the ordered work to the moment it takes effect. Setters record the
 * wanted tyres, fuel and repair as targets, and OnPitWorkChanged turns them into a duration, which
 * must be up to date before MakeSetupChanges starts the timer. SimulationUpdate then advances the
 * timer until it passes that duration, and SetState hands over to OnSetupChangesFinished, which
 * applies the targets to the car. MakeInstantChanges takes the same final step without the wait.
 * Start must run first, because the other methods rely on the vehicle, session and design data
 * that it stores.
 */
namespace VLTShared;

/// <summary>The car's current tyres, the tyres for its next stop, and the crew's work in the pit box.</summary>
public class SessionSetup
{
    public enum State { Setup = 0, ChangingSetup = 1 }

    public class SetupDetails
    {
        public TyreSet tyreSet = null!;
    }

    private State mState;
    private float mSetupTimer;
    private float mSetupDuration;
    private RacingVehicle mVehicle = null!;
    private readonly SetupDetails mCurrentSetup = new();
    private readonly SetupDetails mTargetSetup = new();
    private SetupDesignData mSetupDesignData = null!;
    /// <summary>
    /// Measured in laps of fuel.
    /// </summary>
    private float mTargetFuelLevel;
    private bool mWasQueuedBehindTeamMate;
    private bool mIsRefuelling;
    private bool mIsRepairingCar;
    private bool mHasPitMistake;
    /// <summary>
    /// Null until a stop is queued. Finishing the work clears it and cancelling doesn't, so a car
    /// that is called in again keeps its first value.
    /// </summary>
    private float? mPitTimeVariation;
    private SessionManager mSession = null!;

    public State state => mState;
    public TyreSet tyreSet => mCurrentSetup.tyreSet;
    public RacingVehicle vehicle => mVehicle;
    public SetupDetails currentSetup => mCurrentSetup;
    public SetupDetails targetSetup => mTargetSetup;
    public float targetFuelLaps => mTargetFuelLevel;

    public void Start(RacingVehicle inVehicle)
    {
        mVehicle = inVehicle;
        mSession = RaceManager.instance.sessionManager;
        mSetupDesignData = DesignData.instance.carPerformance.setup;
        mSetupTimer = mSetupDuration = 0;
        mState = State.Setup;
        mTargetFuelLevel = inVehicle.performance.fuel.GetFuelLapsRemaining();
        // The first tyres are set as the target and then fitted at once, so the car starts with no
        // tyre change pending.
        SetTargetTyres(inVehicle.strategy.GetNewTyre(SessionStrategy.TyreOption.First));
        InstantlyChangeTyres();
    }

    public void SimulationUpdate()
    {
        // Worn-out tyres puncture after a minute. Only updates the tyres of
        // cars with a critical issue, because worn-out tyres are such an issue.
        if (mVehicle.mPerformance.IsExperiencingCriticalIssue()) mCurrentSetup.tyreSet.SimulationUpdate();
        if (mState != State.ChangingSetup) return;

        mSetupTimer += GameTimer.baseSimulationDeltaTime;
        // The timer must exceed the duration, not just reach it. With a duration of 2 s and steps
        // of 0.5 s, the work continues at 2.0 and finishes at 2.5.
        if (mSetupDuration < mSetupTimer) SetState(State.Setup);
    }

    public void OnPitQueued()
    {
        mHasPitMistake = SimRandomUtility.GetRandom01() > 0.8f;
        // Outside races the variation is a stored 0, which also counts as chosen.
        mPitTimeVariation ??= mSession.sessionType == SessionDetails.SessionType.Race ? GetTimeVariation() : 0;
        OnPitWorkChanged();
    }

    /// <summary>
    /// Updates the duration of the pit stop when its work changes. The random part of the duration
    /// is chosen only once per stop, even if the player cancels the stop and calls the car in again.
    /// </summary>
    public void OnPitWorkChanged() => mSetupDuration = GetTotalTimeImpact(mPitTimeVariation ?? 0);

    /// <summary>
    /// Draws a new variation at each call if it is included, so two calls can differ.
    /// GetCachedTotalTimeImpact returns the duration that the stop really uses.
    /// </summary>
    public float GetTotalTimeImpact(bool shouldIncludeVariation) =>
        GetTotalTimeImpact(shouldIncludeVariation ? GetTimeVariation() : 0);

    /// <summary>
    /// Refuelling adds no time here. Only repairs, a tyre change and the variation count, before
    /// the car's traits are applied to their sum.
    /// </summary>
    private float GetTotalTimeImpact(float crewTimeVariationSeconds) =>
        PitStopTimeCost.GetCrewWorkSecondsWithTraits(
            GetRepairTimeImpact() + GetTyreTimeImpact() + crewTimeVariationSeconds, mVehicle.raceTraits);

    public float GetRepairTimeImpact() => mIsRepairingCar ? PitStopTimeCost.GetRepairSeconds(mVehicle.raceTraits) : 0;

    public float GetTyreTimeImpact() => IsChangingTyres()
        ? PitStopTimeCost.GetTyreChangeSeconds(GetCrewTyreChangeTime(), mVehicle.raceTraits)
        : 0;

    private float GetCrewTyreChangeTime()
    {
        var team = mVehicle.driver.GetTeam();
        return (mVehicle.carID == 0 ? team.car1Stats : team.car2Stats).PIT;
    }

    /// <summary>The expected duration of the crew's work in seconds, whether or not a stop is ordered.</summary>
    public float EstimateCrewWorkTime(bool isChangingTyres, bool isRepairing) =>
        PitStopTimeCost.EstimateCrewWorkSeconds(GetCrewTyreChangeTime(), isChangingTyres, isRepairing,
            mVehicle.raceTraits);

    public float GetTimeVariation() =>
        SimRandomUtility.GetRandom(mSetupDesignData.pitstopVariationMin, mSetupDesignData.pitstopVariationMax);

    public void MakeSetupChanges() => SetState(State.ChangingSetup);

    public void MakeInstantChanges() => SetState(State.Setup);

    /// <summary>
    /// Entering Setup always applies the pending work, even if no stop was running. Code that only
    /// wants to leave ChangingSetup must set mState itself, as CancelSetup does.
    /// </summary>
    public void SetState(State inState)
    {
        mState = inState;
        if (inState == State.ChangingSetup)
        {
            Debug.Log($"Pit time: {mSetupDuration}");
            mSetupTimer = 0;
            mVehicle.strategy.SetStatus(SessionStrategy.Status.WaitingForSetupCompletion);
            // Without any work time the stop ends within this call, instead of waiting for the
            // next simulation update.
            if (mSetupDuration != 0) return;
            mState = State.Setup;
        }
        OnSetupChangesFinished();
    }

    /// <summary>
    /// The tyres are swapped first, so that the strategy gets the tyre life of the new set.
    /// OnPitComplete comes last, after any repair.
    /// </summary>
    public void OnSetupChangesFinished()
    {
        InstantlyChangeTyres();
        mVehicle.strategy.UpdateTyreLife(mCurrentSetup.tyreSet);
        mHasPitMistake = false;
        mPitTimeVariation = null;

        var condition = mVehicle.performance.carCondition;
        if (mIsRefuelling && (mSession.raceRules.IsRuleActive(RaceRules.RuleType.Refuelling) ||
            mSession.flag == SessionManager.Flag.None))
        {
            mIsRefuelling = false;
            mVehicle.performance.fuel.SetFuelLevel(mTargetFuelLevel, mSession.GetLapsRemaining());
        }
        if (mIsRepairingCar)
        {
            mIsRepairingCar = false;
            condition.RepairVehicle();
        }
        condition.OnPitComplete();
    }

    /// <summary>
    /// Leaves the ordered tyres, fuel and repair as they are. ResetChanges is what drops them.
    /// </summary>
    public void CancelSetup()
    {
        mState = State.Setup;
        mVehicle.stats.pitsCancelled++;
    }

    public void InstantlyChangeTyres() => mCurrentSetup.tyreSet = mTargetSetup.tyreSet;

    /// <summary>
    /// Like the other target setters, this only records the order. The duration stays the same
    /// until OnPitWorkChanged is called.
    /// </summary>
    public void SetTargetTyres(TyreSet inTyres) => mTargetSetup.tyreSet = inTyres;

    public void SetTargetCarRepair(bool shouldRepair) => mIsRepairingCar = shouldRepair;

    public void SetTargetFuelLevel(float inLaps)
    {
        mTargetFuelLevel = inLaps;
        mIsRefuelling = true;
    }

    /// <summary>
    /// Makes the current tyres the target again, so that IsChangingTyres and therefore IsChanging
    /// return false.
    /// </summary>
    public void ResetChanges()
    {
        SetTargetTyres(mCurrentSetup.tyreSet);
        mIsRepairingCar = false;
        ResetFuelChanges();
    }

    public void ResetFuelChanges()
    {
        mIsRefuelling = false;
        mTargetFuelLevel = mVehicle.performance.fuel.GetFuelLapsRemaining();
    }

    public bool IsChanging() => IsRefueling() || IsRepairingCar() || IsChangingTyres();

    public bool IsChangingTyres() => mTargetSetup.tyreSet != mCurrentSetup.tyreSet;

    public bool IsRefueling() => mIsRefuelling;

    public bool IsRepairingCar() => mIsRepairingCar;

    public float GetNormalizedProgress() => SimMathf.Clamp01(mSetupTimer / mSetupDuration);

    public float GetSetupProgressTimeLeft() => mSetupDuration - mSetupTimer;

    public float GetCachedTotalTimeImpact() => mSetupDuration;

    /// <summary>
    /// Each call with true adds to the stacked stops in the stats, so it should be made once per
    /// stop.
    /// </summary>
    public void SetQueuedBehindTeamMate(bool isQueued)
    {
        mWasQueuedBehindTeamMate = isQueued;
        if (isQueued) mVehicle.stats.stackedPit++;
    }

    public bool WasQueuedBehindTeamMate() => mWasQueuedBehindTeamMate;

    /// <summary>
    /// For example, 30 laps in a tank for 60 give 0.5, and a target above the capacity gives 1.
    /// </summary>
    public float GetNormalisedTargetFuelLevel() =>
        SimMathf.Clamp01(mTargetFuelLevel / mVehicle.performance.fuel.fuelTankLapCountCapacity);
}
