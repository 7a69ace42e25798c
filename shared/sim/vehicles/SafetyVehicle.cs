/*
 * Runs the safety car, whose decisions come from its behaviour manager; messages and gates are
 * passed on to that manager. Each SimulationUpdate runs the base update, then the path controller,
 * then the path state manager, and moves the car last. SendOut starts a run, and OnPathStateEntry
 * then advances the behaviour's state as the car reaches the pit lane or garage.
 */
namespace VLTShared;

/// <summary>The safety car: waits in its garage, leads the field when sent out, and returns.</summary>
public sealed class SafetyVehicle : Vehicle
{
    public SafetyVehicle()
    {
        name = "Safety Vehicle";
        enabled = true;
        InitialiseDrivingSimulation();
        mPerformance.SetPerformanceState(SessionPerformance.PerformanceState.Neutral);
    }

    public override void SimulationUpdate()
    {
        // Nothing to do while the safety car stands in its garage, as in most races.
        if (speed == 0f && mBehaviourManager.currentBehaviourType == AIBehaviourStateManager.Behaviour.SafetyCarIdle)
            return;

        base.SimulationUpdate();
        mPathController.SimulationUpdate();
        mPathStateManager.SimulationUpdate();
        // Must come before Move, so that it keeps the position that the car had before moving.
        if (movementEnabled) mPreviousPosition = mTransform.position;
        Move();
    }

    public override float GetTopSpeed() => mPerformance.GetTopSpeed();

    /// <summary>
    /// mBraking can only raise the braking above the performance figure, whereas mAcceleration
    /// below can only lower the acceleration.
    /// </summary>
    public override float GetBraking() => Math.Max(mPerformance.GetBraking(), mBraking);

    public override float GetAcceleration() => Math.Min(mPerformance.GetAcceleration(), mAcceleration);

    public override bool HandleMessage(Vehicle sender, AIMessage.Type type, object? data) =>
        mBehaviourManager.HandleMessage(sender, type, data);

    public override bool HasRunWide() => false;

    public override void OnEnterGate(int gateID, PathData.GateType gateType)
    {
        base.OnEnterGate(gateID, gateType);
        mBehaviourManager.OnEnterGate(gateID, gateType);
    }

    public void SendOut() => mBehaviourManager.ChangeBehaviour(AIBehaviourStateManager.Behaviour.SafetyCar);

    public void FlashGreenLights() => mBehaviourManager.mSafetyCarBehaviour.FlashGreenLights();

    /// <summary>
    /// TargetPointSteeringBehaviour asks this before it lets the safety car turn from the pit lane
    /// into the garage entry.
    /// </summary>
    public bool IsEnding() => mBehaviourManager.mSafetyCarBehaviour.IsEnding();

    /// <summary>
    /// With one lap remaining the answer is already no, even if the car is idle.
    /// </summary>
    public bool IsReadyToGoOut() =>
        mBehaviourManager.currentBehaviourType == AIBehaviourStateManager.Behaviour.SafetyCarIdle
        && race.sessionManager.GetLapsRemaining() > 1;

    /// <summary>When the safety car reaches the pit lane or its garage, sets what it does next.</summary>
    public void OnPathStateEntry(PathState state)
    {
        if (mBehaviourManager.currentBehaviour is not AISafetyCarBehaviour safetyCarBehaviour) return;

        // Both the behaviour's state and the path state just entered must match, because the pit
        // lane is entered twice per run: from the garage it leads to ExitingPitlane, and from the
        // track to Ending. Other combinations change nothing.
        switch (safetyCarBehaviour.state)
        {
            case AISafetyCarBehaviour.SafetyCarState.OnGoing when state.stateType == PathStateManager.StateType.Pitlane:
                mSteeringManager.mTargetPointSteeringBehaviour.SetTargetPath(PathController.PathType.GarageEntry);
                safetyCarBehaviour.SetCarState(AISafetyCarBehaviour.SafetyCarState.Ending);
                break;
            case AISafetyCarBehaviour.SafetyCarState.Ending
                when state.stateType == PathStateManager.StateType.GarageEntry:
                safetyCarBehaviour.SetCarState(AISafetyCarBehaviour.SafetyCarState.InGarage);
                break;
            case AISafetyCarBehaviour.SafetyCarState.ExitingGarage
                when state.stateType == PathStateManager.StateType.Pitlane:
                safetyCarBehaviour.SetCarState(AISafetyCarBehaviour.SafetyCarState.ExitingPitlane);
                break;
        }
    }
}
