namespace VLTShared;

/// <summary>
/// Controls a car's attack mode: the car loses time by driving through
/// a zone off the racing line, and is faster for a while afterwards.
/// </summary>
public class AttackModeController
{
    public enum Mode
    {
        /// <summary>The car isn't using its attack mode at the moment, for example between two uses.</summary>
        Disabled = 0,
        ArmOnNextAttackZone = 1, Arming = 2, Active = 3, Depleted = 4,
    }

    private bool mIsActive;
    private RacingVehicle mVehicle = null!;
    private Mode mMode;
    private float mTimeRemaining;
    private int mArmedCount = 2;
    private int mArmingGate;
    private PathData.AttackMode? mTargetZone;
    private bool mPushVehicleToSide;
    private int mActivationLap = -1;
    private int mActivationGate = -1;

    private SessionManager mSession = null!;
    private AttackModeDesignData mDesignData = null!;
    private PathData mTrack = null!;

    public Mode mode => mMode;
    public bool isActive => mIsActive;
    public bool pushVehicleToSide => mPushVehicleToSide;
    public int armedCount => mArmedCount;

    public void Start(RacingVehicle inVehicle)
    {
        mVehicle = inVehicle;
        mSession = RaceManager.instance.sessionManager;
        mDesignData = DesignData.instance.attackModeDesignData;
        mTrack = mSession.circuit.GetTrackPath().data;

        mIsActive = !mSession.raceRules.IsRuleActive(RaceRules.RuleType.Pitting) ||
            inVehicle.raceTraits.GetBonusEnabled(RaceTraitShared.TraitBonus.ATTACK_MODE);
        if (mIsActive)
        {
            mArmedCount = mDesignData.armCount;
            inVehicle.steeringManager.GetBehaviour<AttackModeSteeringBehaviour>()?.SetActive(true);
            if (mTrack.attackModeData.Length == 0)
            {
                Debug.LogError("No Attack Mode Zones set for this track.");
                mIsActive = false;
            }
        }
        if (inVehicle.driver.GetTeam().isBot) (mActivationLap, mActivationGate) = ChooseRandomActivation(mSession);
    }

    /// <summary>
    /// Chooses at random the lap and track gate at which a computer-driven car uses its attack mode
    /// or fan boost: from the third lap on, and not directly after the start line.
    /// </summary>
    internal static (int Lap, int Gate) ChooseRandomActivation(SessionManager inSession) =>
        (SimRandomUtility.GetRandom(3, inSession.lapCount), SimRandomUtility.GetRandom(5, 40));

    public void SetMode(Mode inMode)
    {
        if (mSession.lap < 2 || !mIsActive) return;

        mMode = inMode;
        if (inMode != Mode.Arming) mPushVehicleToSide = false;
        switch (inMode)
        {
            case Mode.Disabled when mArmedCount <= 0:
                SetMode(Mode.Depleted);
                break;
            case Mode.ArmOnNextAttackZone:
                FindNextAttackZone();
                break;
            case Mode.Arming:
                mArmedCount--;
                break;
            case Mode.Active:
                mTimeRemaining = mDesignData.armedDuration;
                break;
        }
    }

    private void FindNextAttackZone()
    {
        var path = mVehicle.pathController.GetPath(PathController.PathType.Track);
        var gate = path.nextGateId;
        for (var i = 0; i < mTrack.gateCount; i++, gate = (gate + 1) % mTrack.gateCount)
        {
            foreach (var zone in mTrack.attackModeData)
            {
                if (GetGateIDWhereApproachStarts(zone) != gate) continue;
                mTargetZone = zone;
                mArmingGate = gate;
                return;
            }
        }
    }

    private int GetGateIDWhereApproachStarts(PathData.AttackMode attackZone)
    {
        var gate = attackZone.startGateID - mDesignData.gateOffset;
        return gate < 0 ? gate + mTrack.gateCount : gate;
    }

    public void OnEnterGate(int inGateID, PathData.GateType inGateType)
    {
        if (!mIsActive) return;

        switch (mMode)
        {
            case Mode.Disabled when mActivationLap == mSession.lap && mActivationGate == inGateID:
                SetMode(Mode.ArmOnNextAttackZone);
                break;
            case Mode.ArmOnNextAttackZone when mTargetZone is { } zone:
                mPushVehicleToSide = IsBetween(mArmingGate, zone.endGateID, inGateID);
                if (IsBetween(zone.startGateID, zone.endGateID, inGateID)) SetMode(Mode.Arming);
                break;
            case Mode.Arming when inGateID >= mTargetZone!.endGateID:
                SetMode(Mode.Active);
                break;
        }
    }

    /// <summary>
    /// Whether a gate lies in a range. The end gate isn't included, and the range can cross the start line.
    /// </summary>
    private static bool IsBetween(int firstGate, int endGate, int inGate) =>
        firstGate <= endGate ? inGate >= firstGate && inGate < endGate : inGate >= firstGate || inGate < endGate;

    public void SimulationUpdate()
    {
        if (mMode != Mode.Active) return;
        mTimeRemaining -= GameTimer.baseSimulationDeltaTime;
        if (mTimeRemaining <= 0) SetMode(Mode.Disabled);
    }

    /// <summary>
    /// The index of the steering slot in which the attack-mode zone lies. The slots divide the road from left to right.
    /// </summary>
    public int GetTargetSlot() => mTargetZone is { side: > 0 } ? 0 : SteeringContextMap.slotCount - 1;

    public float GetCharge01() => mMode == Mode.Active ? mTimeRemaining / mDesignData.armedDuration : 0;
}

public class AttackModePerformance : PerformanceImpact
{
    private AttackModeDesignData mAttackModeDesignData = null!;

    public override void Start(RacingVehicle inVehicle)
    {
        base.Start(inVehicle);
        mAttackModeDesignData = DesignData.instance.attackModeDesignData;
    }

    public override void SimulationUpdate(float inDeltaTime)
    {
        base.SimulationUpdate(inDeltaTime);
        var attackMode = mVehicle.attackModeController;
        mTimeCost = !attackMode.isActive
            ? 0
            : attackMode.mode switch
            {
                AttackModeController.Mode.ArmOnNextAttackZone or AttackModeController.Mode.Arming
                    when attackMode.pushVehicleToSide => mAttackModeDesignData.armingTimeCost,
                AttackModeController.Mode.Active => -mAttackModeDesignData.armedTimeCost,
                _ => 0,
            };
    }
}
