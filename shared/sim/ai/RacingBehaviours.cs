/*
 * Moves a car between normal racing, overtaking, defending, yielding to others and the race start.
 * AIRacingBehaviour is the centre: on straights and at some corners it looks at the car ahead, and
 * OvertakeDirector decides whether an attempt begins. If so, the car gets a target and switches to
 * Overtaking; if not, the car ahead receives a message that can make it defend. The temporary
 * behaviours return to Racing after a pass, a time limit, a corner or a gate. Overtaking and
 * defending inherit the racing checks, so a change to AIRacingBehaviour affects them too, as well
 * as AICriticalIssueBehaviour.
 */
using Behaviour = VLTShared.AIBehaviourStateManager.Behaviour;

namespace VLTShared;

/// <summary>
/// The behaviour of a car that races normally: it follows the racing line and looks for a way past the car ahead.
/// </summary>
public class AIRacingBehaviour : AIBehaviour
{
    internal int mCornerCount;
    /// <summary>
    /// Starts at zero, so the first corner entered while racing triggers a check. Only then is the
    /// real interval set.
    /// </summary>
    internal int mCornersUntilNextOvertakeCheck;
    internal float mConfortDistanceToVehicleAhead;

    public override Behaviour behaviourType => Behaviour.Racing;
    public override SpeedManager.Controller[] speedControllers => AIDrivingPresets.racingSpeedControllers;
    public override SteeringManager.Behaviour[] steeringBehaviours => AIDrivingPresets.racingSteeringBehaviours;

    public override void OnEnter()
    {
        base.OnEnter();
        // Drawn anew on each entry, so cars in a race follow at different distances. With a car
        // length of 5 m, the result lies between 2.5 m and 4.25 m in a race, and is 10 m in other
        // sessions.
        mConfortDistanceToVehicleAhead = isRaceSession
            ? VehicleConstants.vehicleLength * SimRandomUtility.GetRandom(0.5f, 0.85f)
            : 2f * VehicleConstants.vehicleLength;
    }

    public override void SimulationUpdate()
    {
        // If several of these conditions apply, the last one decides how the car behaves.
        if (IsReturningToPits()) SwitchToBehaviour(Behaviour.InOutLap);
        // Because this follows the pit check, a car in a race that is both returning to the pits
        // and in critical condition ends up in CriticalIssue.
        if (isRaceSession && car.mPerformance.IsExperiencingCriticalIssue()) SwitchToBehaviour(Behaviour.CriticalIssue);
        if (AITeamOrderBehaviour.ShouldAllowTeamMateThrough(car)) SwitchToBehaviour(Behaviour.TeamOrder);
    }

    public override void OnEnterStraight(PathData.Straight straight)
    {
        // Derived behaviours inherit this method. The check keeps a car that is defending or has a
        // critical issue from starting an attempt.
        if (car.mBehaviourManager.currentBehaviourType == Behaviour.Racing) CheckForOvertakeChance();
    }

    public override void OnEnterCorner(PathData.Corner corner)
    {
        if (car.mBehaviourManager.currentBehaviourType != Behaviour.Racing) return;

        mCornerCount++;
        if (mCornerCount < mCornersUntilNextOvertakeCheck) return;
        CheckForOvertakeChance();
        mCornerCount = 0;
        // Integer division sets the interval to about a third of a lap: with 14 corners, 14 / 3
        // gives 4, so the next check comes at the fourth corner. With fewer than three corners the
        // interval is 0, and each corner triggers a check.
        mCornersUntilNextOvertakeCheck = car.mPathController.GetCurrentPathData().corners.Count / 3;
    }

    public override bool HandleMessage(Vehicle sender, AIMessage.Type type, object? data)
    {
        if (type != AIMessage.Type.DefendOvertake) return false;
        SwitchToBehaviour(Behaviour.Defending);
        // The target is set only after the switch, so code in the defending behaviour's OnEnter
        // must not rely on it. Data that isn't a RacingVehicle gives a null target.
        car.mBehaviourManager.mDefendingBehaviour.SetTarget(data as RacingVehicle);
        return false;
    }

    public override bool UseAggressiveOvertaking() => isRaceSession;

    public override float GetComfortDistanceToCarAhead() => mConfortDistanceToVehicleAhead;

    /// <summary>
    /// An in-lap alone isn't enough before the chequered flag: the car must also have completed its
    /// ordered laps and still be outside the pit lane area.
    /// </summary>
    private bool IsReturningToPits() => car.mTimer.hasSeenChequeredFlag
        || (car.mTimer.currentLap.isInLap && !car.mPathStateManager.IsInPitlaneArea()
            && car.mStrategy.HasCompletedOrderedLapCount());

    private void CheckForOvertakeChance()
    {
        var path = car.mPathController;
        // The type pattern also ends the check if there is no car ahead or if the vehicle ahead
        // isn't a RacingVehicle, so the target is not null below.
        if (!isRaceSession || car.race.sessionManager.isOvertakingForbidden
            || path.currentPathType != PathController.PathType.Track
            || path.vehicleAheadOnPath is not RacingVehicle target || !path.IsInOvertakeZoneOf(target)
            || !car.CanPassVehicle(target))
            return;

        if (OvertakeDirector.CalculateOvertakeAttempt(car, target, path.GetCurrentCorner(), path.GetCurrentStraight()))
        {
            // Set before the switch, so that the overtaking behaviour knows its target from the
            // start.
            car.mBehaviourManager.mOvertakingBehaviour.SetTarget(target);
            SwitchToBehaviour(Behaviour.Overtaking);
        }
        else
        {
            // The car passes itself as the data, because the receiver takes its defending target
            // from there.
            target.HandleMessage(car, AIMessage.Type.DefendOvertake, car);
        }
    }
}

/// <summary>
/// The behaviour of a car that tries to overtake another one, until it has passed or the chance is gone.
/// </summary>
public class AIOvertakingBehaviour : AIRacingBehaviour
{
    /// <summary>
    /// The soft limit, tested only on entering a corner: after 8 seconds the attempt ends there if
    /// the target is out of reach. A car still in the overtake zone may go on until the hard limit
    /// of 20 seconds, which is tested on each update.
    /// </summary>
    private const float mOvertakeAttemptDuration = 8f;
    private const float mMaxOvertakeAttemptDuration = 20f;
    /// <summary>
    /// The spread builds a new array, so the shared racing preset stays unchanged.
    /// </summary>
    private static readonly SteeringManager.Behaviour[] kSteeringBehaviours =
        [.. AIDrivingPresets.racingSteeringBehaviours, SteeringManager.Behaviour.Overtake];

    internal RacingVehicle? mTarget;

    public override Behaviour behaviourType => Behaviour.Overtaking;
    public override SteeringManager.Behaviour[] steeringBehaviours => kSteeringBehaviours;
    public RacingVehicle? target => mTarget;

    public void SetTarget(RacingVehicle? target) => mTarget = target;

    public override void OnEnter()
    {
        base.OnEnter();
        // Counts attempts, whatever their outcome; successful ones are also counted in
        // overtakesComplete.
        car.mStats.overtakes++;
    }

    public override void SimulationUpdate()
    {
        // Runs the racing checks, so a critical issue, a return to the pits or a team order can
        // break off the attempt.
        base.SimulationUpdate();
        mStateTimer += GameTimer.baseSimulationDeltaTime;
        if (mTarget != null && car.mPathController.IsAheadOfVehicle(mTarget))
        {
            SwitchToBehaviour(Behaviour.Racing);
            car.mStats.overtakesComplete++;
        }
        if (mStateTimer > mMaxOvertakeAttemptDuration) SwitchToBehaviour(Behaviour.Racing);
    }

    public override void OnEnterCorner(PathData.Corner corner)
    {
        // The base method returns at once while Overtaking is the current behaviour, so no second
        // attempt starts here.
        base.OnEnterCorner(corner);
        if (mStateTimer > mOvertakeAttemptDuration
            && (mTarget == null || !car.mPathController.IsInOvertakeZoneOf(mTarget)))
            SwitchToBehaviour(Behaviour.Racing);
    }

    /// <summary>
    /// An attacking car ignores requests to defend, otherwise a car behind could break off its
    /// attempt.
    /// </summary>
    public override bool HandleMessage(Vehicle sender, AIMessage.Type type, object? data) => false;

    public override bool UseAggressiveOvertaking() => true;
}

/// <summary>
/// The behaviour of a car that defends its place: it covers the attacker's line until the next corner.
/// </summary>
public class AIDefendingBehaviour : AIRacingBehaviour
{
    private static readonly SteeringManager.Behaviour[] kSteeringBehaviours =
        [.. AIDrivingPresets.racingSteeringBehaviours, SteeringManager.Behaviour.Blocking];

    internal RacingVehicle? mTarget;

    public override Behaviour behaviourType => Behaviour.Defending;
    public override SteeringManager.Behaviour[] steeringBehaviours => kSteeringBehaviours;
    public RacingVehicle? target => mTarget;

    public void SetTarget(RacingVehicle? target) => mTarget = target;

    /// <summary>
    /// Leaves out the base method, so this corner neither counts towards the next overtake check
    /// nor triggers one.
    /// </summary>
    public override void OnEnterCorner(PathData.Corner corner) => SwitchToBehaviour(Behaviour.Racing);

    /// <summary>
    /// Further messages are ignored, so a second attacker doesn't replace the current target this
    /// way.
    /// </summary>
    public override bool HandleMessage(Vehicle sender, AIMessage.Type type, object? data) => false;
}

/// <summary>The behaviour of a car that lets its faster team-mate pass.</summary>
public class AITeamOrderBehaviour : AIBehaviour
{
    /// <summary>
    /// The shortest time for which the car yields if the team-mate neither passes nor a yellow flag
    /// appears. It prevents rapid switching when the team-mate briefly drops out of the overtake
    /// zone.
    /// </summary>
    private const float kCooldownSeconds = 10f;

    internal float mCooldownTimer;

    public override Behaviour behaviourType => Behaviour.TeamOrder;
    public override SpeedManager.Controller[] speedControllers => AIDrivingPresets.racingSpeedControllers;
    public override SteeringManager.Behaviour[] steeringBehaviours => AIDrivingPresets.slowCarSteeringBehaviours;

    /// <summary>
    /// Serves both as the condition to start yielding, tested by AIRacingBehaviour, and as the
    /// condition to go on once the cooldown is over.
    /// </summary>
    public static bool ShouldAllowTeamMateThrough(RacingVehicle car)
    {
        // Don't slow down for the team-mate while overtaking is
        // forbidden. He couldn't pass, so both cars would only lose time.
        if (car.mStrategy.teamOrders != SessionStrategy.TeamOrders.AllowTeamMateThrough
            || car.race.sessionManager.isOvertakingForbidden)
            return false;

        var path = car.mPathController;
        return path.vehicleBehindOnPath is RacingVehicle carBehind
            && car.race.sessionManager.sessionType == SessionDetails.SessionType.Race
            && path.currentPathType == PathController.PathType.Track
            && carBehind.driver.GetTeam() == car.driver.GetTeam()
            && carBehind.mPathController.IsInOvertakeZoneOf(car);
    }

    public static RacingVehicle? GetTeamMate(RacingVehicle car) =>
        car.driver.GetTeammate() is { } teamMate ? car.race.vehicleManager.GetVehicle(teamMate) : null;

    public override void OnEnter()
    {
        base.OnEnter();
        mCooldownTimer = kCooldownSeconds;
        car.mBehaviourManager.SetCanDefendVehicle(false);
    }

    public override void SimulationUpdate()
    {
        base.SimulationUpdate();
        mCooldownTimer -= GameTimer.baseSimulationDeltaTime;
        // Without a team-mate's car this is false, and only the cooldown or a yellow flag can end
        // the behaviour.
        var hasTeamMatePassed = GetTeamMate(car) is { } teamMate && car.mPathController.IsBehindVehicle(teamMate);
        // A pass ends the behaviour at once. Otherwise, if the team-mate drops back after 4
        // seconds, the car still yields for the remaining 6; if he is still close after 10, it
        // goes on yielding.
        if (hasTeamMatePassed || (mCooldownTimer < 0f && !ShouldAllowTeamMateThrough(car)))
            SwitchToBehaviour(Behaviour.Racing);
    }

    public override void OnFlagChange(SessionManager.Flag flag)
    {
        base.OnFlagChange(flag);
        if (flag == SessionManager.Flag.Yellow) SwitchToBehaviour(Behaviour.Racing);
    }

    public override void OnExit() => car.mBehaviourManager.SetCanDefendVehicle(true);

    public override bool IsSlowSpeed() => true;
}

/// <summary>The behaviour from the start to the end of the first lap, or until the car enters the pits.</summary>
public class AIRaceStartBehaviour : AIBehaviour
{
    private const float kMinMetresPerSecondToAvoidCars = 10f;
    private static readonly SteeringManager.Behaviour[] kSteeringBehaviours = [SteeringManager.Behaviour.RacingLine];

    internal int mExitGate;
    internal AvoidanceSteeringBehaviour mAvoidanceSteeringBehaviour = null!;

    public override Behaviour behaviourType => Behaviour.RaceStart;
    public override SpeedManager.Controller[] speedControllers => AIDrivingPresets.racingSpeedControllers;
    public override SteeringManager.Behaviour[] steeringBehaviours => kSteeringBehaviours;

    public override void OnEnter()
    {
        base.OnEnter();
        mAvoidanceSteeringBehaviour = mSteeringManager.mAvoidanceSteeringBehaviour;
        // The index of the last gate on the current path, for example 119 of 120 gates. It is
        // compared with gate IDs, so these must match the positions in the list.
        mExitGate = car.mPathController.GetCurrentPathData().gates.Count - 1;
    }

    public override void SimulationUpdate()
    {
        base.SimulationUpdate();
        // Cars don't avoid each other until they have some speed, otherwise they would swerve on the grid.
        if (!mAvoidanceSteeringBehaviour.mIsActive && car.speed > kMinMetresPerSecondToAvoidCars)
            mAvoidanceSteeringBehaviour.SetActive(true);
    }

    /// <summary>
    /// The start line must be crossed first, otherwise a car on a grid behind the line could meet
    /// the last gate just after the start and leave this behaviour a lap too early.
    /// </summary>
    public override void OnEnterGate(int gateID, PathData.GateType gateType)
    {
        base.OnEnterGate(gateID, gateType);
        // This behaviour ends at a certain point near the end of the first lap. A car in the pits
        // doesn't pass that point, so for such a car the behaviour ends as soon as it leaves the track.
        if (car.mTimer.hasCrossedStartLine
            && (gateID == mExitGate || car.mPathController.currentPathType != PathController.PathType.Track))
            SwitchToBehaviour(Behaviour.Racing);
    }

    public override void OnExit() => car.mPerformance.SetPerformanceState(SessionPerformance.PerformanceState.Racing);

    public override bool UseAggressiveOvertaking() => true;

    public override float GetComfortDistanceToCarAhead() => 0.75f * VehicleConstants.vehicleLength;
}

/// <summary>The behaviour of a car that lets faster cars lap it.</summary>
public class AIBlueFlagBehaviour : AIBehaviour
{
    private const float kDurationSeconds = 5f;
    private static readonly SpeedManager.Controller[] kSpeedControllers =
        [.. AIDrivingPresets.racingSpeedControllers, SpeedManager.Controller.BlueFlag];

    internal float mSessionTimeOfLastMessage;
    internal float mBlueFlagStateTimer;

    public override Behaviour behaviourType => Behaviour.BlueFlag;
    public override SpeedManager.Controller[] speedControllers => kSpeedControllers;
    public override SteeringManager.Behaviour[] steeringBehaviours => AIDrivingPresets.slowCarSteeringBehaviours;

    public static bool IsBlueFlagRequired(RacingVehicle car) => false;

    /// <summary>
    /// Whether carBehind is close enough for carAhead to let it by. A race uses the time gap at the
    /// last gate passed; other sessions use closing speed and distance.
    /// </summary>
    public static bool IsInBlueFlagZoneOf(RacingVehicle carBehind, RacingVehicle carAhead)
    {
        var path = carBehind.mPathController;
        var distance = path.GetPathDistanceToVehicle(carAhead);
        var session = carBehind.race.sessionManager;
        // A distance of zero or less means that carAhead isn't really ahead, so it has nobody to
        // let by.
        if (!path.IsOnComparablePath(carAhead) || distance <= SimMathf.Epsilon || session.hasSessionEnded) return false;

        if (session.sessionType == SessionDetails.SessionType.Race)
        {
            // A car with a critical issue must yield at any distance ahead. Without a previous
            // gate there is no time gap to measure, and the result is false.
            return carAhead.mPerformance.IsExperiencingCriticalIssue()
                || (path.GetPreviousGate() is { } gate
                    && session.GetGateTimer(gate.id).GetTimeGapBetweenVehicles(carAhead, carBehind) < 2f);
        }

        var closingSpeed = carBehind.speed - carAhead.speed;
        // The test for a positive closing speed also prevents a division by zero. At 20 m/s, a gap
        // of 70 m takes 3.5 seconds and counts, but 90 m takes 4.5 and counts only if the cars are
        // within six lengths.
        return (carAhead.mPathController.IsOnStraight() && closingSpeed > 0f
                && (distance - VehicleConstants.vehicleLength) / closingSpeed < 4f)
            || distance < 6f * VehicleConstants.vehicleLength;
    }

    public override void OnEnter()
    {
        base.OnEnter();
        car.mBehaviourManager.SetCanDefendVehicle(false);
        mSessionTimeOfLastMessage = car.mTimer.sessionTime;
        mBlueFlagStateTimer = 0f;
        // OnExit must set this again, otherwise the car would stay excluded after the blue flag.
        car.SetEligibilityForPathSpaceAvoidance(false);
    }

    public override void SimulationUpdate()
    {
        mBlueFlagStateTimer += GameTimer.baseSimulationDeltaTime;
        // A critical issue takes precedence over the time limit, so such a car doesn't go back to
        // Racing first.
        if (isRaceSession && car.mPerformance.IsExperiencingCriticalIssue())
            SwitchToBehaviour(Behaviour.CriticalIssue);
        else if (mBlueFlagStateTimer > kDurationSeconds) SwitchToBehaviour(Behaviour.Racing);
    }

    public override void OnExit()
    {
        car.mBehaviourManager.SetCanDefendVehicle(true);
        car.SetEligibilityForPathSpaceAvoidance(true);
    }

    public override bool IsSlowSpeed() => true;
}

/// <summary>
/// Has no exit condition of its own, because its update is empty; other code must switch the car to
/// another behaviour.
/// </summary>
public class AINoOvertakingBehaviour : AIBehaviour
{
    public override Behaviour behaviourType => Behaviour.NoOverTaking;

    public override void SimulationUpdate() { }
}
