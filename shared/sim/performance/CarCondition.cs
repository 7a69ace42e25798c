namespace VLTShared;

/// <summary>
/// The car's mechanical condition. It starts at the car's reliability and decreases in steps during the
/// race, faster if the car's condition is in the red zone of its engine mode. At 0 the car retires.
/// </summary>
public class CarCondition : PerformanceImpact
{
    private float mCarConditionNormalized = 1;
    private float mMaxCondition = 1;
    private float mRandomRepairFactor = 0.5f;
    private float mConditionUpdateDistance;
    private float mNextConditionUpdateDistance;
    private float mPrevConditionUpdateDistance;
    private float mRaceDistance;
    private float mRedZoneDistanceSinceLastConditionUpdate;
    private float mPrevVehicleDistance;
    private CarConditionDesignData mCarConditionDesignData = null!;
    private bool mNoRedZone;
    private bool mNoRedZoneDuringERS;
    private int mCachedTraitsVersion;
    private PathController.Path mTrackPath = null!;
    private int mLastTrackPointId;

    public float carConditionNormalized => mCarConditionNormalized;
    public bool isAtMaxCondition => mCarConditionNormalized == mMaxCondition;

    public bool isAtMaxConditionUI =>
        SimMathf.RoundToInt(mCarConditionNormalized * 100) == SimMathf.RoundToInt(mMaxCondition * 100);

    public override void Start(RacingVehicle inVehicle)
    {
        base.Start(inVehicle);
        mMaxCondition = mCarConditionNormalized = inVehicle.car.GetStat(Car.Stat.Reliability);
        mRandomRepairFactor = 0.5f;
        mCarConditionDesignData = mCarPerformance.carCondition;
    }

    public override void PrepareForSession()
    {
        base.PrepareForSession();
        ClearTimeCost();
        mRaceDistance = mSession.circuit.GetTrackPath().data.length * mSession.lapCount;
        mRedZoneDistanceSinceLastConditionUpdate = 0;
        mPrevVehicleDistance = 0;
        mConditionUpdateDistance = mNextConditionUpdateDistance =
            mRaceDistance / Math.Max(1, mCarConditionDesignData.conditionTickCount);
        mTrackPath = mVehicle.pathController.GetPath(PathController.PathType.Track);
        RefreshTraitEffects();
    }

    public override void SimulationUpdate(float inDeltaTime)
    {
        base.SimulationUpdate(inDeltaTime);
        ClearTimeCost();
        if (mVehicle.behaviourManager.isOutOfRace) IncreaseTimeCost(mCarConditionDesignData.carFailureTimeCost);
    }

    /// <summary>Call once per simulation step. Applies the losses of condition that are due.</summary>
    public void SimulationUpdate()
    {
        if (mSession.sessionType != SessionDetails.SessionType.Race) return;

        if (mVehicle.raceTraits.refreshCount != mCachedTraitsVersion) RefreshTraitEffects();

        // Usually does nothing until the car has passed another gate, because its race distance
        // only changes there. But if the car was due to lose condition while it was in the pits,
        // checks in every step whether it is back on the track, and then applies the loss.
        var place = mTrackPath.nextGateId + (mVehicle.timer.lap << 16);
        if (place == mLastTrackPointId && mPrevVehicleDistance <= mNextConditionUpdateDistance) return;
        mLastTrackPointId = place;

        var distance = mVehicle.pathController.GetRaceDistanceUsingGates();
        if (distance == mPrevVehicleDistance && distance <= mNextConditionUpdateDistance) return;
        if (IsCarInRedZone()) mRedZoneDistanceSinceLastConditionUpdate += distance - mPrevVehicleDistance;

        if (distance > mNextConditionUpdateDistance &&
            mVehicle.pathController.currentPathType == PathController.PathType.Track)
        {
            DoEngineModeConditionLoss();
            mPrevConditionUpdateDistance = mNextConditionUpdateDistance;
            mNextConditionUpdateDistance =
                distance + mConditionUpdateDistance * (1 + 0.5f * SimRandomUtility.GetRandom01());
        }
        mPrevVehicleDistance = distance;
    }

    private void RefreshTraitEffects()
    {
        mCachedTraitsVersion = mVehicle.raceTraits.refreshCount;
        mNoRedZone = mVehicle.raceTraits.GetBonusEnabled(RaceTraitShared.TraitBonus.RED_ZONE);
        mNoRedZoneDuringERS = mVehicle.raceTraits.GetBonusEnabled(RaceTraitShared.TraitBonus.RED_ZONE_UNDER_ERS);
    }

    public bool IsCarInRedZone()
    {
        if (mNoRedZone) return false;
        if (mNoRedZoneDuringERS && mVehicle.ERSController.isActive && !mVehicle.ERSController.IsInDefaultMode())
            return false;
        return mCarConditionNormalized < mVehicle.performance.fuel.engineModeData.redZone;
    }

    private void DoEngineModeConditionLoss()
    {
        if (mVehicle.timer.hasSeenChequeredFlag) return;

        var distanceShareInRedZone = 0f;
        if (mRedZoneDistanceSinceLastConditionUpdate > 0)
        {
            var distanceBetweenUpdates = mNextConditionUpdateDistance - mPrevConditionUpdateDistance;
            distanceShareInRedZone = SimMathf.Round(
                SimMathf.Clamp01(mRedZoneDistanceSinceLastConditionUpdate / distanceBetweenUpdates) * 100) / 100;
        }

        var data = mCarConditionDesignData;
        var lossAtLowCondition = SimRandomUtility.GetRandom(data.minRedZoneConditionLoss, data.maxRedZoneConditionLoss);
        var lossAtGoodCondition =
            SimRandomUtility.GetRandom(data.minGreenZoneConditionLoss, data.maxGreenZoneConditionLoss);
        var loss = distanceShareInRedZone * lossAtLowCondition + (1 - distanceShareInRedZone) * lossAtGoodCondition;
        ReduceCarCondition(loss * (1 + DesignData.instance.trackLayoutDesignData.TrackData.realibilityTickRate));
        mRedZoneDistanceSinceLastConditionUpdate = 0;
    }

    public void ReduceCarCondition(float inLoss)
    {
        if (mCarConditionNormalized > 0 && mCarConditionNormalized - inLoss < 0.01f)
        {
            mCarConditionNormalized = 0;
            RetireVehicle();
        }
        mCarConditionNormalized = SimMathf.Clamp01(mCarConditionNormalized - inLoss);
    }

    public void RetireVehicle()
    {
        if (mVehicle.timer.hasSeenChequeredFlag) return;
        mVehicle.behaviourManager.ChangeBehaviour(AIBehaviourStateManager.Behaviour.Retired);
        SetIsExperiencingCriticalIssue(true);
    }

    public void RepairVehicle() => mCarConditionNormalized = GetTargetCarConditionRepaired();

    public void OnPitComplete() => mCarConditionNormalized = GetTargetCarConditionPassiveRepair();

    public float GetTargetCarConditionRepaired() =>
        Math.Min(mMaxCondition, SimMathf.Clamp01(mCarConditionNormalized + mRandomRepairFactor));

    public float GetTargetCarConditionPassiveRepair()
    {
        var conditionGain = mVehicle.raceTraits.GetBonusModifier(RaceTraitShared.TraitBonus.PASSIVE_PIT_REPAIR) / 100;
        return Math.Min(mMaxCondition, SimMathf.Clamp01(mCarConditionNormalized + conditionGain));
    }

    public bool IsConditionGoingToRunOutBeforeSessionEnd()
    {
        var remainingConditionDropCount =
            SimMathf.Round((mRaceDistance - mNextConditionUpdateDistance) / mConditionUpdateDistance);
        return mCarConditionNormalized - GetAverageConditionLoss() * remainingConditionDropCount < 0;
    }

    // Despite its name, this doesn't return the average loss of condition. It returns half
    // the difference between the highest and the lowest possible loss, which is less.
    // Computer-driven teams rely on it, so they expect a car to last longer than it does.
    public float GetAverageConditionLoss()
    {
        var data = mCarConditionDesignData;
        return IsCarInRedZone()
            ? (data.maxRedZoneConditionLoss - data.minRedZoneConditionLoss) * 0.5f
            : (data.maxGreenZoneConditionLoss - data.minGreenZoneConditionLoss) * 0.5f;
    }

    public float GetMaxCondition() => mMaxCondition;
}
