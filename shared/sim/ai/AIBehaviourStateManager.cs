namespace VLTShared;

/// <summary>A message from one car to another.</summary>
public class AIMessage
{
    public enum Type { None, HardBraking, HardBrakingInCorner, DefendOvertake }
}

/// <summary>Manages a car's current behaviour, and whether the car may attack and defend.</summary>
public class AIBehaviourStateManager
{
    // The numbers are sent to clients, so they must not change. SafetyFlag is the behaviour of race cars
    // while a real or virtual safety car is out; SafetyCar and SafetyCarIdle are those of the safety car
    // itself. No car ever changes to BlueFlag or NoOverTaking.
    public enum Behaviour
    {
        Racing = 0,
        Overtaking = 1,
        Defending = 2,
        Retired = 3,
        Eliminated = 4,
        InOutLap = 5,
        BlueFlag = 6,
        NoOverTaking = 7,
        SafetyFlag = 8,
        RaceStart = 9,
        CriticalIssue = 10,
        TeamOrder = 11,
        SafetyCar = 12,
        SafetyCarIdle = 13,
        Count = 14,
    }

    public Action? OnBehaviourChange;

    internal readonly AIRacingBehaviour mRacingBehaviour = new();
    internal readonly AIOvertakingBehaviour mOvertakingBehaviour = new();
    internal readonly AIDefendingBehaviour mDefendingBehaviour = new();
    internal readonly AIRetiredBehaviour mRetiredBehaviour = new();
    internal readonly AIEliminatedBehaviour mEliminatedBehaviour = new();
    internal readonly AIInOutLapBehaviour mInOutlapBehaviour = new();
    internal readonly AIBlueFlagBehaviour mBlueFlagBehaviour = new();
    internal readonly AINoOvertakingBehaviour mNoOvertakingBehaviour = new();
    internal readonly AIRaceStartBehaviour mRaceStartBehaviour = new();
    internal readonly AISafetyFlagBehaviour mSafetyFlagBehaviour = new();
    internal readonly AICriticalIssueBehaviour mCriticalIssueBehaviour = new();
    internal readonly AITeamOrderBehaviour mTeamOrderBehaviour = new();
    internal readonly AISafetyCarBehaviour mSafetyCarBehaviour = new();
    internal readonly AISafetyCarIdleBehaviour mSafetyCarIdleBehaviour = new();

    internal RacingVehicle? mRacingVehicle;
    internal SafetyVehicle? mSafetyVehicle;
    internal Vehicle mVehicle = null!;
    internal readonly List<AIBehaviour> mBehaviours = [];
    internal AIBehaviour? mCurrentBehaviour;
    internal AIBehaviour? mPreviousBehaviour;
    internal bool mCanAttackVehicle = true;
    internal bool mCanDefendVehicle = true;

    public RacingVehicle? racingVehicle => mRacingVehicle;
    public SafetyVehicle? safetyVehicle => mSafetyVehicle;
    public AIBehaviour? currentBehaviour => mCurrentBehaviour;
    public AIBehaviour? previousBehaviour => mPreviousBehaviour;

    /// <summary>
    /// The type of the current behaviour; Count if there is none. Cached, because every step reads it.
    /// </summary>
    public Behaviour currentBehaviourType { get; private set; } = Behaviour.Count;

    public bool isOutOfRace => currentBehaviourType is Behaviour.Retired or Behaviour.Eliminated;
    public bool isEliminated => currentBehaviourType == Behaviour.Eliminated;
    /// <summary>
    /// Whether the car has broken down. Its condition is then 0, because cars retire for no other reason.
    /// </summary>
    public bool isRetired => currentBehaviourType == Behaviour.Retired
        && mVehicle.mPerformance.carCondition.carConditionNormalized == 0f;

    public void Start(Vehicle vehicle)
    {
        mVehicle = vehicle;
        mRacingVehicle = vehicle as RacingVehicle;
        mSafetyVehicle = vehicle as SafetyVehicle;

        if (mRacingVehicle != null)
        {
            mBehaviours.AddRange([
                mRacingBehaviour, mOvertakingBehaviour, mDefendingBehaviour, mRetiredBehaviour, mEliminatedBehaviour,
                mInOutlapBehaviour, mBlueFlagBehaviour, mNoOvertakingBehaviour, mRaceStartBehaviour,
                mSafetyFlagBehaviour, mCriticalIssueBehaviour, mTeamOrderBehaviour,
            ]);
        }
        else if (mSafetyVehicle != null)
        {
            mBehaviours.AddRange([mSafetyCarBehaviour, mSafetyCarIdleBehaviour]);
        }

        foreach (var behaviour in mBehaviours) behaviour.Start(vehicle);
        if (mRacingVehicle != null)
            ChangeBehaviour(Behaviour.Racing);
        else if (mSafetyVehicle != null) ChangeBehaviour(Behaviour.SafetyCarIdle);
    }

    public void Destroy() => OnBehaviourChange = null;

    public void SimulationUpdate() => mCurrentBehaviour?.SimulationUpdate();

    public void OnEnterGate(int gateID, PathData.GateType gateType) => mCurrentBehaviour?.OnEnterGate(gateID, gateType);

    public void OnEnterStraight(PathData.Straight straight) => mCurrentBehaviour?.OnEnterStraight(straight);

    public void OnEnterCorner(PathData.Corner corner) => mCurrentBehaviour?.OnEnterCorner(corner);

    public void OnFlagChange(SessionManager.Flag flag) => mCurrentBehaviour?.OnFlagChange(flag);

    public bool HandleMessage(Vehicle sender, AIMessage.Type type, object? data) =>
        mCurrentBehaviour != null && mCurrentBehaviour.HandleMessage(sender, type, data);

    public void ChangeBehaviour(Behaviour behaviour)
    {
        if (mCurrentBehaviour == null || currentBehaviourType != behaviour) ChangeBehaviour(GetBehaviour(behaviour));
    }

    /// <summary>
    /// Changes the behaviour immediately. If it changes several times in one step, the last change wins.
    /// </summary>
    public void ChangeBehaviour(AIBehaviour? behaviour)
    {
        if (behaviour == mCurrentBehaviour) return;

        mPreviousBehaviour = mCurrentBehaviour;
        mCurrentBehaviour?.OnExit();
        mCurrentBehaviour = behaviour;
        currentBehaviourType = behaviour?.behaviourType ?? Behaviour.Count;
        behaviour?.OnEnter();
        OnBehaviourChange?.Invoke();
    }

    public void ReturnToPreviousBehaviour() => ChangeBehaviour(mPreviousBehaviour);

    public AIBehaviour? GetBehaviour(Behaviour behaviour) => behaviour switch
    {
        Behaviour.Racing => mRacingBehaviour,
        Behaviour.Overtaking => mOvertakingBehaviour,
        Behaviour.Defending => mDefendingBehaviour,
        Behaviour.Retired => mRetiredBehaviour,
        Behaviour.Eliminated => mEliminatedBehaviour,
        Behaviour.InOutLap => mInOutlapBehaviour,
        Behaviour.BlueFlag => mBlueFlagBehaviour,
        Behaviour.NoOverTaking => mNoOvertakingBehaviour,
        Behaviour.SafetyFlag => mSafetyFlagBehaviour,
        Behaviour.RaceStart => mRaceStartBehaviour,
        Behaviour.CriticalIssue => mCriticalIssueBehaviour,
        Behaviour.TeamOrder => mTeamOrderBehaviour,
        Behaviour.SafetyCar => mSafetyCarBehaviour,
        Behaviour.SafetyCarIdle => mSafetyCarIdleBehaviour,
        _ => null,
    };

    /// <summary>The car's first behaviour of this class; null if it has none.</summary>
    public T? GetBehaviour<T>() where T : AIBehaviour
    {
        foreach (var behaviour in mBehaviours)
            if (behaviour is T matchingBehaviour)
                return matchingBehaviour;
        return null;
    }

    public void SetCanAttackVehicle(bool value) => mCanAttackVehicle = value;

    public void SetCanDefendVehicle(bool value) => mCanDefendVehicle = value;

    /// <summary>
    /// Whether the car may attack other cars. In qualifying it always may, so that slow cars don't hold it up.
    /// </summary>
    public bool CanAttackVehicle() =>
        mCanAttackVehicle || mVehicle.race.sessionManager.sessionType != SessionDetails.SessionType.Race;

    /// <summary>
    /// Whether the car defends its place. A car that doesn't, such as one with a technical problem or
    /// one that lets its team-mate pass, can be overtaken even by cars that may not attack.
    /// </summary>
    public bool CanDefendVehicle() => mCanDefendVehicle;
}
