namespace VLTShared;

/// <summary>
/// A car's fuel, measured in the metres that it lasts at a burn rate of 1. Fuel costs time by
/// its weight, engine modes trade it for speed, and a car with an empty tank is hopelessly slow.
/// </summary>
public partial class Fuel : PerformanceImpact
{
    private float mCircuitLapDistance;
    private float mFuelLapDistance;
    private float mTargetFuelLapDistance;
    private float mFuelTankLapDistanceCapacity;
    private float mFuelTankLapCountCapacity;
    private float mTotalFuelBurnt;
    private float mScaledTimeCostPerLap = 0.3f;
    private bool mIsRefuellingAllowed;

    private FuelDesignData mFuelDesignData = null!;
    private float mBurnRateReduction;

    public float fuelTankLapCountCapacity => mFuelTankLapCountCapacity;
    public float fuelTankLapDistanceCapacity => mFuelTankLapDistanceCapacity;
    public float scaledTimeCostPerLap => mScaledTimeCostPerLap;

    public override void Start(RacingVehicle inVehicle)
    {
        base.Start(inVehicle);
        mFuelDesignData = mCarPerformance.fuel;
        mIsRefuellingAllowed = mSession.raceRules.IsRuleActive(RaceRules.RuleType.Refuelling);
        mIsEngineModeLocked = false;

        SetTankCapacity();
        mScaledTimeCostPerLap = GetLapTimeCostOfFuelWeight();
        mBurnRateReduction = mFuelDesignData.GetFuelSavedPerLap(inVehicle.car.GetStat(Car.Stat.FuelEfficiency));
        UnlockEngineModes();
    }

    private void SetTankCapacity()
    {
        var track = mSession.circuit.GetTrackPath().data;
        mCircuitLapDistance = track.length;

        // If the grid lies far before the start line, the fuel has to last for that distance too.
        float laps = mSession.lapCount;
        if (track.startGateID != 0) laps += (float)(track.gateCount - track.startGateID) / track.gateCount;

        mFuelTankLapCountCapacity = laps * mSession.raceRules.GetFuelTankSize01();
        mFuelTankLapDistanceCapacity = mFuelTankLapCountCapacity * mCircuitLapDistance;
    }

    /// <summary>
    /// How much time one lap's fuel costs the car by its weight.
    /// It is more on longer laps, because they need more fuel.
    /// </summary>
    private float GetLapTimeCostOfFuelWeight()
    {
        var cost = mFuelDesignData.timeCostPerLapOfFuel;
        if (mSession.eventDetails is not { } details) return cost;
        return SimMathf.Clamp(cost * (details.circuit.trackLengthMiles / 2.53f), cost - 0.1f, cost + 0.1f);
    }

    public override void SimulationUpdate(float inDeltaTime)
    {
        base.SimulationUpdate(inDeltaTime);
        BurnFuel();
        UpdateEngineModeLock();
        UpdateLapTimeCostOfEngineMode();

        if (!mVehicle.timer.hasSeenChequeredFlag && IsOutOfFuel() && !mVehicle.pathState.IsInPitlaneArea())
        {
            IncreaseTimeCost(mFuelDesignData.outOfFuelTimeCost);
            SetIsExperiencingCriticalIssue(true);
        }
        else if (mSession.sessionType == SessionDetails.SessionType.Race)
        {
            IncreaseTimeCost(mScaledTimeCostPerLap * Math.Max(0, GetFuelLapsRemaining()));
        }
    }

    private void BurnFuel()
    {
        var distance = mVehicle.pathController.distanceSinceLastGate;
        var burntFuel = distance * GetFuelBurnRate();
        if (mVehicle.behaviourManager.currentBehaviour is AISafetyFlagBehaviour { isInSafetyTrain: true })
            burntFuel *= 0.5f;
        if (mVehicle.raceTraits.GetBonusEnabled(RaceTraitShared.TraitBonus.NO_FUEL_USE)) burntFuel = 0;

        mTotalFuelBurnt += burntFuel;
        mFuelLapDistance = Math.Max(mFuelLapDistance - burntFuel, 0);
        mTargetFuelLapDistance = Math.Max(mTargetFuelLapDistance - distance, 0);
    }

    public bool IsOutOfFuel() => SimMathf.Approximately(mFuelLapDistance, 0);

    /// <summary>Whether the fuel won't last to the end even in the most economical engine mode.</summary>
    public bool IsAtPointOfNoReturn() => GetTargetFuelLapDelta(GetFuelBurnRate(mBestFuelSavingMode)) <= 0;

    /// <summary>
    /// How many laps of fuel will be left at the end of the race at this burn rate; negative if the fuel won't last.
    /// </summary>
    public float GetTargetFuelLapDelta(float inFuelBurnRate)
    {
        if (inFuelBurnRate <= 0) return mFuelLapDistance / mCircuitLapDistance;

        var target = mTargetFuelLapDistance;
        if (mSession.sessionType == SessionDetails.SessionType.Race && mSession.lap > 1)
            target = Math.Min(GetDistanceToFinish(), target);
        return (mFuelLapDistance / inFuelBurnRate - target) / mCircuitLapDistance;
    }

    private float GetDistanceToFinish()
    {
        var timer = mVehicle.timer;
        if (timer.hasSeenChequeredFlag) return 0;
        var laps = mSession.lapCount - timer.lap - mVehicle.GetLapsBehindLeader() + 0.05f;
        return mCircuitLapDistance
            * (laps - mVehicle.pathController.GetDistanceAlongPath01(PathController.PathType.Track));
    }

    public float GetFuelDistance() => mFuelLapDistance;

    // Rounded up: fuel for 2.3 laps costs as much time as fuel for 3.
    public int GetFuelLapsRemaining()
    {
        if (mCircuitLapDistance <= 0)
        {
            Debug.LogError("Cannot Get Laps Remaining Decimal");
            return 0;
        }
        var laps = mFuelLapDistance / mCircuitLapDistance;
        var roundedLaps = SimMathf.RoundToInt(laps);
        return SimMathf.Approximately(laps, roundedLaps) ? roundedLaps : SimMathf.CeilToInt(laps);
    }

    public float GetFuelLapsRemainingDecimal()
    {
        if (mCircuitLapDistance > 0) return mFuelLapDistance / mCircuitLapDistance;
        Debug.LogError("Cannot Get Laps Remaining Decimal");
        return 0;
    }

    public float GetFuelLapsRemainingFloat() => mCircuitLapDistance > 0 ? mFuelLapDistance / mCircuitLapDistance : 0;

    /// <summary>How many laps of fuel will be left when the car next reaches its pit box.</summary>
    public float GetFuelLapsRemainingAtPit()
    {
        var distance = 1f;
        if (mVehicle.timer.hasCrossedStartLine)
        {
            distance = 1 - mVehicle.pathController.GetDistanceAlongPath01(PathController.PathType.Track);
            if (distance < 0.5f && mVehicle.timer.hasGonePastPitLaneEntry) distance += 1;
        }
        return (mFuelLapDistance - GetFuelBurnRate() * distance * mCircuitLapDistance) / mCircuitLapDistance;
    }

    public float GetFuelLapsForFullTank() =>
        SimMathf.Clamp(mFuelTankLapCountCapacity - GetFuelLapsRemaining(), 0, mFuelTankLapCountCapacity);

    public float GetNormalisedFuelLevel()
    {
        if (SimMathf.ApproximatelyZero(mFuelTankLapDistanceCapacity))
            mFuelTankLapDistanceCapacity = Math.Max(mSession.lapCount, 1);
        return SimMathf.Clamp01(mFuelLapDistance / mFuelTankLapDistanceCapacity);
    }

    public void SetFuelLevel(float inLaps, float inTargetLaps)
    {
        var laps = SimMathf.Clamp(inLaps, 0, mFuelTankLapCountCapacity);
        mFuelLapDistance = laps * mCircuitLapDistance;
        mTargetFuelLapDistance = (inTargetLaps == 0 ? laps : inTargetLaps) * mCircuitLapDistance;
    }

    public void ModifyFuelLevel(float inValue) => mFuelLapDistance += inValue;
}
