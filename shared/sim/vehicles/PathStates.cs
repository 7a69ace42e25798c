/*
 * Defines what a car does in each part of the circuit, with one PathState subclass per part. The
 * state machine calls OnEnter on arrival, SimulationUpdate in each step and OnExit on departure; a
 * state ends itself through mStateMachine or waits for a caller elsewhere to change it. Apart from
 * the pit box state, OnEnter selects the path to follow. To hold a car, a state switches
 * movementEnabled off, and the same state switches it on again. Work on strategy, setup or timing
 * is skipped when the vehicle is not a RacingVehicle.
 */
using PathType = VLTShared.PathController.PathType;
using StateType = VLTShared.PathStateManager.StateType;

namespace VLTShared;

/// <summary>
/// What a car does in one part of the circuit, for example on the grid
/// or in the pit box: on entering it, in each step, and on leaving it.
/// </summary>
public abstract class PathState
{
    protected Vehicle mVehicle = null!;
    protected RacingVehicle? mRacingVehicle;
    protected PathStateManager mStateMachine = null!;
    protected SpeedManager mSpeedManager = null!;
    protected SteeringManager mSteeringManager = null!;

    public abstract StateType stateType { get; }
    public virtual float minRotationSpeed => 5f;
    public virtual float maxRotationSpeed => 5f;

    public virtual void Start(Vehicle vehicle)
    {
        mVehicle = vehicle;
        mRacingVehicle = vehicle as RacingVehicle;
        // These references are copied once, so the vehicle's managers have to exist before Start
        // and must not be replaced afterwards.
        mStateMachine = vehicle.mPathStateManager;
        mSpeedManager = vehicle.mSpeedManager;
        mSteeringManager = vehicle.mSteeringManager;
    }

    public virtual void OnEnter() { }

    public virtual void OnExit() { }

    public virtual void SimulationUpdate() { }

    public virtual bool HandleMessage(Vehicle sender, AIMessage.Type type, object? data) => false;

    public virtual void OnEnterGate(int gateID, PathData.GateType gateType) { }

    public virtual void OnEnterStraight(PathData.Straight straight) { }

    public virtual void OnEnterCorner(PathData.Corner corner) { }

    protected void FollowPath(PathType type) => mVehicle.mPathController.SetCurrentPath(type);

    /// <summary>
    /// Sets the car exactly on the gate, facing along its normal, and holds it there until some
    /// other code sets movementEnabled to true.
    /// </summary>
    protected void ParkAt(PathData.Gate gate)
    {
        mVehicle.MovePosition(gate.position);
        mVehicle.mTransform.SetForward(gate.normal);
        mVehicle.movementEnabled = false;
    }
}

/// <summary>The state on the grid, until the lights go out and the driver has reacted.</summary>
public class GridPathState : PathState
{
    private const float kMinGreatStartRating = 0.36f;

    internal float mRaceStartReactionTimer;
    internal bool mLightAreOut;

    public override StateType stateType => StateType.Grid;

    public override void OnEnter()
    {
        mVehicle.movementEnabled = false;
        mLightAreOut = false;
        if (mRacingVehicle is not { } car) return;

        PlaceOnGridBox(car);
        FollowPath(PathType.Track);

        var isControlledByAI = car.player.LetAIDecisionMaking();
        if (isControlledByAI)
            car.strategy.SetAITyresToStartOn();
        else
            car.strategy.SetPlayerStartingTyres();
        car.strategy.SetStartingFuel();
        if (isControlledByAI)
        {
            car.performance.drivingStyle.SetRacingAIDrivingStyle();
            car.performance.fuel.SetRacingAIEngineMode();
        }

        car.timer.MarkCurrentLapAsFormationLap();
        car.behaviourManager.ChangeBehaviour(AIBehaviourStateManager.Behaviour.RaceStart);
        Debug.Log(
            $"Vehicle - Player ID - {car.player.playerID} - Car ID - {car.id} - Tyre - {car.setup.tyreSet.GetCompound()}");
    }

    public override void SimulationUpdate()
    {
        if (!mLightAreOut)
        {
            // The standings position is read again in each step, so the car moves to another box
            // if its position changes before the start.
            if (mRacingVehicle != null) PlaceOnGridBox(mRacingVehicle);
            return;
        }

        mRaceStartReactionTimer -= GameTimer.baseSimulationDeltaTime;
        // A vehicle that is not a RacingVehicle gets no reaction time in OnLightsOut, so with the
        // timer at its initial zero it moves off in the first step after the lights go out.
        if (mRaceStartReactionTimer < 0f) mStateMachine.ChangeState(StateType.Racing);
    }

    public override void OnExit()
    {
        mVehicle.movementEnabled = true;
        if (mRacingVehicle != null)
        {
            mRacingVehicle.stints.StartNewStint(SessionStints.ReasonForStint.RaceStart, false);
            mRacingVehicle.performance.SetPerformanceState(SessionPerformance.PerformanceState.RaceStart);
        }
        FollowPath(PathType.Track);
    }

    /// <summary>
    /// Draws a random number to choose the quality of the start, and with it the reaction time. A
    /// rating of 0.5 with a draw of 0.95 gives a great start and at most 0.25 seconds; a rating of
    /// 0.3 with the same draw gives an average one with 0.25 to 0.75 seconds. A draw of 0.05
    /// without the trait gives a poor start and at least 0.75 seconds.
    /// </summary>
    public void OnLightsOut()
    {
        mLightAreOut = true;
        if (mRacingVehicle is not { } car) return;

        var luck = SimRandomUtility.GetRandom01();
        var raceStartRating = car.driver.stats.starts;
        SessionPerformance.RaceStartType start;
        // The trait is tested ahead of the poor start, so a car that has it gets a great start
        // whatever the draw.
        if ((raceStartRating > kMinGreatStartRating && luck > 0.9f)
            || car.raceTraits.GetBonusEnabled(RaceTraitShared.TraitBonus.BEST_RACE_STARTS))
        {
            start = SessionPerformance.RaceStartType.Great;
            mRaceStartReactionTimer = SimRandomUtility.GetRandom(0f, 0.25f);
        }
        else if (luck < 0.1f)
        {
            start = SessionPerformance.RaceStartType.Poor;
            mRaceStartReactionTimer = SimRandomUtility.GetRandom(0.75f, 1f);
        }
        else
        {
            start = SessionPerformance.RaceStartType.Average;
            mRaceStartReactionTimer = SimRandomUtility.GetRandom(0.25f, 0.75f);
        }
        car.performance.SetRaceStartType(start, raceStartRating);
    }

    private void PlaceOnGridBox(RacingVehicle car) =>
        car.MovePosition(car.race.circuitScene.GetGridBox(car.standingsPosition).position);
}

/// <summary>
/// Driving on the track. Rotation speeds run from 0.5 to 2 here instead of the fixed 5 of the other
/// states. The state has no end of its own: a caller has to change it.
/// </summary>
public class TrackPathState : PathState
{
    public override StateType stateType => StateType.Racing;
    public override float minRotationSpeed => 0.5f;
    public override float maxRotationSpeed => 2f;

    public override void OnEnter()
    {
        FollowPath(PathType.Track);
        if (mRacingVehicle is not { } car) return;

        car.strategy.LogTyreToHistory();
        if (car.timer.currentLap.isOutLap
            && car.race.sessionManager.sessionType == SessionDetails.SessionType.Qualifying
            && car.player.LetAIDecisionMaking())
        {
            car.performance.fuel.SetEngineMode(EngineMode.Medium, false);
            car.performance.drivingStyle.SetDrivingStyle(DrivingStyle.Attack);
        }
    }
}

/// <summary>
/// Driving along the pit lane. The strategy status chooses which path the steering aims for next:
/// the garage entry when returning to the garage, the pit box entry when pitting. With any other
/// status the target stays as it was.
/// </summary>
public class PitlanePathState : PathState
{
    public override StateType stateType => StateType.Pitlane;

    public override void OnEnter()
    {
        FollowPath(PathType.Pitlane);
        if (mRacingVehicle is not { } car) return;

        var target = mSteeringManager.mTargetPointSteeringBehaviour;
        switch (car.strategy.status)
        {
            case SessionStrategy.Status.ReturningToGarage:
                target.SetTargetPath(PathType.GarageEntry);
                if (!car.behaviourManager.isOutOfRace)
                    car.behaviourManager.ChangeBehaviour(AIBehaviourStateManager.Behaviour.Racing);
                break;
            case SessionStrategy.Status.Pitting:
                target.SetTargetPath(PathType.PitboxEntry);
                break;
        }
    }

    public override void OnExit()
    {
        if (mRacingVehicle is { } car && car.race.sessionManager.flag == SessionManager.Flag.SafetyCar
            && !car.behaviourManager.isOutOfRace)
            car.behaviourManager.ChangeBehaviour(AIBehaviourStateManager.Behaviour.SafetyFlag);
    }
}

/// <summary>The state on the way into the pit box. If the team-mate is still there, the car queues halfway.</summary>
public class PitboxEntryPathState : PathState
{
    internal RacingVehicle? mTeamMate;
    /// <summary>
    /// Decided on entry and never set to true later. The car that came first therefore does not
    /// wait for a team-mate who follows it in; if it tested again, each would find the other in the
    /// way and both would stay put.
    /// </summary>
    internal bool mNeedsToWaitForTeamMate;

    public override StateType stateType => StateType.PitboxEntry;

    public override void OnEnter()
    {
        FollowPath(PathType.PitboxEntry);
        if (mRacingVehicle is not { } car) return;

        car.setup.SetQueuedBehindTeamMate(false);
        mTeamMate = car.race.vehicleManager.GetVehicleTeamMate(car);
        mNeedsToWaitForTeamMate = IsTeamMateInTheWay();
    }

    public override void SimulationUpdate()
    {
        var path = mVehicle.mPathController;
        var gates = path.GetCurrentPathData().gates;
        if (mNeedsToWaitForTeamMate)
        {
            if (IsTeamMateInTheWay())
            {
                // The queueing point is the gate just before the middle: with 10 gates it is index
                // 4. The path needs at least two gates, or the index would be negative.
                var gateToQueueAt = gates[gates.Count / 2 - 1];
                if (mVehicle.movementEnabled && path.GetPreviousGate() == gateToQueueAt)
                {
                    ParkAt(gateToQueueAt);
                    mRacingVehicle?.setup.SetQueuedBehindTeamMate(true);
                }
                return;
            }
            mVehicle.movementEnabled = true;
            mNeedsToWaitForTeamMate = false;
        }

        // Being stopped is not enough, since a car can also stand still further back; its next
        // gate has to be the last one.
        if (path.GetNextGate() == gates[^1] && mVehicle.HasStopped()) mStateMachine.ChangeState(StateType.Pitbox);
    }

    private bool IsTeamMateInTheWay() =>
        mTeamMate?.pathState.currentState?.stateType is StateType.PitboxEntry or StateType.Pitbox;
}

/// <summary>The state in the pit box, while the crew works.</summary>
public class PitboxPathState : PathState
{
    public override StateType stateType => StateType.Pitbox;

    public override void OnEnter()
    {
        if (mRacingVehicle is not { } car) return;

        var pitStop = car.timer.currentPitstop;
        pitStop.estimatedPitStopTime = car.setup.GetTotalTimeImpact(false);
        pitStop.isChangingTyres = car.setup.IsChangingTyres();
        pitStop.newTyreSet = (short)car.setup.targetSetup.tyreSet.GetCompound();
        car.analytics?.OnEnterPitBox();
    }

    public override void SimulationUpdate()
    {
        if (mRacingVehicle is not { } car) return;

        if (car.HasStopped() && car.strategy.IsGoingToPit())
        {
            ParkAt(car.pathController.GetCurrentPathData().GetLastGate());
            car.setup.MakeSetupChanges();
        }

        // Tested after MakeSetupChanges, so the state left by that call counts in the same step. A
        // car with no work in progress leaves without waiting.
        if (car.setup.state != SessionSetup.State.ChangingSetup) mStateMachine.ChangeState(StateType.PitboxExit);
    }

    public override void OnExit()
    {
        if (mRacingVehicle is not { } car) return;

        car.timer.PostFastestPitStop(car.timer.currentPitstop);
        // Undoes ParkAt; without it the car would enter PitboxExit with its movement still
        // disabled.
        car.movementEnabled = true;
        car.analytics?.OnExitPitBox();
    }
}

/// <summary>
/// Follows the exit path from the pit box. The class starts no change of state, so a caller has to
/// move the car on to the next one.
/// </summary>
public class PitboxExitPathState : PathState
{
    public override StateType stateType => StateType.PitboxExit;

    public override void OnEnter() => FollowPath(PathType.PitboxExit);
}

public class GarageEntryPathState : PathState
{
    public override StateType stateType => StateType.GarageEntry;

    public override void OnEnter() => FollowPath(PathType.GarageEntry);

    public override void SimulationUpdate()
    {
        if (mVehicle.HasStopped()) mStateMachine.ChangeState(StateType.Garage);
    }
}

/// <summary>The state in the garage. The car already faces the exit.</summary>
public class GaragePathState : PathState
{
    /// <summary>
    /// Index 2 is the third gate, so the garage exit path needs at least three gates.
    /// </summary>
    private const int kParkingPathPointIndex = 2;

    public override StateType stateType => StateType.Garage;

    public override void OnEnter()
    {
        mVehicle.movementEnabled = false;
        if (mRacingVehicle is { } car)
        {
            car.timer.MarkCurrentLapAsInLap();
            car.strategy.SetToNoActionRequired();
            car.performance.fuel.SetEngineMode(EngineMode.Medium, false);
            car.performance.drivingStyle.SetDrivingStyle(DrivingStyle.Neutral);
        }

        // The place comes from the exit path, not the entry path, so the car can later drive off
        // along the path it is already on.
        var parkingPosition = mVehicle.mPathController.GetPathData(PathType.GarageExit).gates[kParkingPathPointIndex]
            .position;
        mVehicle.MovePosition(parkingPosition);
        FollowPath(PathType.GarageExit);
        mVehicle.MovePosition(parkingPosition);
    }

    /// <summary>
    /// Leaving the garage marks the current lap, which was an in lap on entry, as an out lap;
    /// TrackPathState reads isOutLap to prepare AI cars in qualifying.
    /// </summary>
    public override void OnExit()
    {
        mVehicle.movementEnabled = true;
        mRacingVehicle?.timer.MarkCurrentLapAsOutLap();
    }
}

public class GarageExitPathState : PathState
{
    public override StateType stateType => StateType.GarageExit;

    public override void OnEnter()
    {
        FollowPath(PathType.GarageExit);
        mRacingVehicle?.behaviourManager.ChangeBehaviour(AIBehaviourStateManager.Behaviour.InOutLap);
        mVehicle.MovePosition(mVehicle.mTransform.position);
    }
}
