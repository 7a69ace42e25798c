using System.Numerics;
using PathType = VLTShared.PathController.PathType;

namespace VLTShared;

/// <summary>How strongly each steering behaviour prefers the position that it has chosen.</summary>
public static class SteeringConstants
{
    public const float racingLineSlotValue = 0.3f;
    public const float racingLineTargetValue = 0.85f;
    public const float spinOutSlotValue = 1f;
    public const float lockUpSlotValue = 1f;
    public const float blockingSlotValue = 0.8f;
    public const float overtakeSlotValue = 0.8f;
    public const float raceStartSlotValue = 0.8f;
    public const float slowSpeedSlotValue = 1f;
    public const float targetPointSlotValue = 1f;
    public const float attackModePointSlotValue = 2f;
}

/// <summary>Part of a car's steering, which marks positions across the road as wanted or dangerous.</summary>
public abstract class SteeringBehaviour
{
    protected Vehicle mVehicle = null!;
    protected RacingVehicle? mRacingVehicle;
    internal bool mIsActive;

    public bool isActive => mIsActive;

    public virtual void Start(Vehicle vehicle)
    {
        mVehicle = vehicle;
        mRacingVehicle = vehicle as RacingVehicle;
    }

    public virtual void SimulationUpdate(SteeringContextMap interestMap, SteeringContextMap dangerMap) { }

    public virtual void OnEnable() { }

    public virtual void OnDisable() { }

    public void SetActive(bool active)
    {
        mIsActive = active;
        mVehicle.mSteeringManager.OnBehaviourActiveChanged(this);
        if (active)
            OnEnable();
        else
            OnDisable();
    }
}

public sealed class RacingLineSteeringBehaviour : SteeringBehaviour
{
    internal float mTargetValue;
    internal bool mUseTargetValue;

    /// <summary>Sets the preferred position beside the racing line, for the next step only.</summary>
    public void SetTarget(float target)
    {
        mTargetValue = target;
        mUseTargetValue = true;
    }

    public override void SimulationUpdate(SteeringContextMap interestMap, SteeringContextMap dangerMap)
    {
        if (mUseTargetValue)
        {
            interestMap.WritePathWideSlots(mTargetValue, SteeringConstants.racingLineTargetValue);
            mUseTargetValue = false;
        }
        else if (mRacingVehicle == null
            || mRacingVehicle.mBehaviourManager.currentBehaviourType != AIBehaviourStateManager.Behaviour.RaceStart)
        {
            interestMap.SetToFollowOnlyRacingLine();
        }
    }
}

public sealed class AvoidanceSteeringBehaviour : SteeringBehaviour
{
    private const float kNearlyAlongsideDistance = 4f;

    private PathController mPathController = null!;
    private AIBehaviourStateManager mBehaviourManager = null!;

    public override void Start(Vehicle vehicle)
    {
        base.Start(vehicle);
        mPathController = vehicle.mPathController;
        mBehaviourManager = vehicle.mBehaviourManager;
    }

    public override void SimulationUpdate(SteeringContextMap interestMap, SteeringContextMap dangerMap)
    {
        var blockingCarsMask = mPathController.carsInTheWayMask;
        if (blockingCarsMask == 0 || mVehicle.mPathStateManager.IsInPitlaneArea()) return;
        if (mVehicle.race.sessionManager.sessionType != SessionDetails.SessionType.Race
            && mBehaviourManager.currentBehaviourType == AIBehaviourStateManager.Behaviour.InOutLap)
            return;

        Vehicle? last = null;
        for (; blockingCarsMask != 0; blockingCarsMask &= blockingCarsMask - 1)
        {
            var obstacle = mPathController.GetNearbyObstacle(BitOperations.TrailingZeroCount(blockingCarsMask));
            if (!ShouldWriteAvoidanceToMap(obstacle)) continue;
            SteeringManager.MarkObstacleAsDangerous(dangerMap, mVehicle, obstacle);
            last = obstacle;
        }
        // Makes the car prefer the side with more room beside the obstacle that was found last. The other
        // obstacles have no influence on this, because each call replaces the result of the one before.
        if (last != null) SteeringManager.PreferRoomierSideOfObstacle(interestMap, mVehicle, last);
    }

    public bool ShouldWriteAvoidanceToMap(Vehicle obstacle)
    {
        if (mPathController.IsAlongsideVehicle(obstacle)) return !HasRightOfWayOver(obstacle);
        if (mPathController.GetPathDistanceToVehicle(obstacle) <= 0f) return false;
        if (mPathController.currentPathType == PathType.Track
            && obstacle.mPathController.IsPotentialObstacleToMainTrackPath())
            return true;
        if (mVehicle.race.sessionManager.isOvertakingForbidden || !mPathController.IsInOvertakeZoneOf(obstacle))
            return false;

        // Steers around a car that doesn't defend its place, such as one with a
        // technical problem. Steers around any other car only at the start of the race
        // or while overtaking it, because corners are slower off the racing line.
        return !obstacle.mBehaviourManager.CanDefendVehicle() || (mBehaviourManager.CanAttackVehicle()
            && (mBehaviourManager.currentBehaviourType == AIBehaviourStateManager.Behaviour.RaceStart
                || (mBehaviourManager.currentBehaviourType == AIBehaviourStateManager.Behaviour.Overtaking
                    && mPathController.ShouldPullOutToOvertake(obstacle))));
    }

    /// <summary>
    /// Whether this car may stay on the racing line while <paramref name="other"/> is beside it. The car
    /// in front has this right. A car that is overtaking gets it when it is less than four metres behind.
    /// </summary>
    private bool HasRightOfWayOver(Vehicle other)
    {
        var distance = mPathController.GetPathDistanceToVehicle(other);
        if (IsAttacking(mVehicle, other)) return distance < kNearlyAlongsideDistance;
        return IsAttacking(other, mVehicle) ? distance <= -kNearlyAlongsideDistance : distance < 0f;
    }

    private static bool IsAttacking(Vehicle vehicle, Vehicle target) =>
        vehicle.mBehaviourManager.currentBehaviourType == AIBehaviourStateManager.Behaviour.Overtaking
        && vehicle.mBehaviourManager.mOvertakingBehaviour.target == target;
}

/// <summary>Steers the car onto another path: into the pit lane, a pit box or a garage.</summary>
public sealed class TargetPointSteeringBehaviour : SteeringBehaviour
{
    public enum State { None, WaitingToBlend, Blending, Finishing, Finished }

    public enum TargetResult { None, ZeroSpeed, PathChange }

    /// <summary>
    /// How many metres before the pit lane a car starts to turn in. If a
    /// player calls his car in later than that, it stops one lap later.
    /// </summary>
    public const float kPitLaneMergeLength = 60f;

    private static readonly float[] kMergeLengthsByPathType = [0f, 0f, kPitLaneMergeLength, 0f, 10f, 0f, 10f, 0f, 60f];

    internal State mState;
    internal TargetResult mTargetResult;
    internal PathType mTargetPath = PathType.Count;
    internal readonly PathController.Path mTargetPointPath = new() { previousGateId = -1, nextGateId = -1 };
    internal float mDistance;
    internal float mBlendDistance;
    internal float mHalfBlendLength;
    internal float mPathSpace;
    internal float mPathSpaceOnBlendStart;
    internal bool mWaitToGetCloseToPath;
    internal PathSpline.SplinePosition mTagetRacingLinePosition;

    public State state => mState;
    public TargetResult targetResult => mTargetResult;

    /// <summary>
    /// Whether the car has already passed the place where the other path begins, and drives another lap first.
    /// </summary>
    public bool isWaitingForNextLap => mState != State.None && mWaitToGetCloseToPath;

    public override void Start(Vehicle vehicle)
    {
        base.Start(vehicle);
        mIsActive = false;
    }

    /// <summary>
    /// Sends the car onto another path. Returns false if the car is already on its way to one, or
    /// if it is in the pit lane and has already passed the place where the other path begins.
    /// </summary>
    public bool SetTargetPath(PathType pathType)
    {
        if (mState != State.None) return false;

        var path = mVehicle.mPathController;
        if (pathType == PathType.CrashLane) path.UpdateClosestCrashLane(-1);
        var start = path.GetPathData(pathType).GetFirstGate().position;
        SetTarget(pathType, path.GetCurrentPath(), start, kMergeLengthsByPathType[(int)pathType],
            TargetResult.PathChange);

        // The path into the first garage begins where the pit lane begins, so a car that has just entered
        // the pit lane can still take it. Any other path that begins behind the car is out of reach.
        const float maxMetersPastPathStart = 10;
        if (path.currentPathType != PathType.Pitlane || vehicleDistanceAlongPath <= mDistance + maxMetersPastPathStart)
            return true;
        ClearTarget();
        return false;
    }

    public void SetTarget(
        PathType pathType, PathController.Path path, SimVector3 targetPosition, float turnInLength,
        TargetResult targetResult)
    {
        mTargetPath = pathType;
        if (mState != State.None) return;

        mTargetResult = targetResult;
        mTargetPointPath.CopyPath(path);
        PathController.UpdatePathToNearestGate(mTargetPointPath, targetPosition, mVehicle);
        PathController.CalculatePathPositionData(mTargetPointPath, targetPosition);
        mTagetRacingLinePosition = mTargetPointPath.racingLinePosition;

        mHalfBlendLength = turnInLength / 2f;
        mDistance = mTagetRacingLinePosition.pathDistance;
        mBlendDistance = mDistance - turnInLength;
        mPathSpace = 0f;

        // Once a car has passed this point, it is too late to turn off onto the other path, so the car
        // drives another lap first. For a computer-driven car, this is the point where the other path
        // begins. For a player's car, it comes earlier: it is the point where cars begin to turn off.
        var maxDistanceForPathChange = mRacingVehicle != null && mRacingVehicle.player.LetAIDecisionMaking()
            ? mDistance
            : mBlendDistance;
        mWaitToGetCloseToPath = pathType is PathType.PitlaneEntry or PathType.CrashLane
            && vehicleDistanceAlongPath >= maxDistanceForPathChange;

        SetState(turnInLength == 0f ? State.Finishing : State.WaitingToBlend);
        SetActive(true);
    }

    public void ClearTarget() => SetState(State.None);

    public override void SimulationUpdate(SteeringContextMap interestMap, SteeringContextMap dangerMap)
    {
        if (mState == State.None) return;

        var distance = vehicleDistanceAlongPath;
        if (mWaitToGetCloseToPath)
        {
            if (distance > mBlendDistance * 0.5f && distance < mBlendDistance) mWaitToGetCloseToPath = false;
            return;
        }

        switch (mState)
        {
            case State.WaitingToBlend:
                if (distance >= mBlendDistance) SetState(State.Blending);
                break;
            case State.Blending when distance >= mBlendDistance + mHalfBlendLength:
                SetState(State.Finishing);
                break;
            case State.Blending:
                var progress = SimMathf.Clamp01((distance - mBlendDistance) / mHalfBlendLength);
                interestMap.WritePathWideSlots(
                    SimMathf.Lerp(mPathSpaceOnBlendStart, mPathSpace, progress),
                    SteeringConstants.targetPointSlotValue);
                break;
            case State.Finishing:
                interestMap.WritePathWideSlots(mPathSpace, SteeringConstants.targetPointSlotValue);
                if (distance >= mDistance) SetState(State.Finished);
                break;
        }
    }

    public void SetState(State state)
    {
        mState = state;
        switch (state)
        {
            case State.Blending:
                mPathSpaceOnBlendStart = mVehicle.mPathController.GetCurrentPath().pathSpace;
                break;
            case State.Finished:
                if (mTargetResult == TargetResult.PathChange) SwitchToTargetPath();
                SetState(State.None);
                break;
            case State.None:
                SetActive(false);
                break;
        }
    }

    private float vehicleDistanceAlongPath
    {
        get
        {
            var path = mVehicle.mPathController;
            return path.GetDistanceAlongPath(path.currentPathType);
        }
    }

    private void SwitchToTargetPath()
    {
        var path = mVehicle.mPathController;
        if (path.currentPathType == PathType.Track)
        {
            path.EnterPitlane();
        }
        else if (path.currentPathType == PathType.Pitlane)
        {
            if (mRacingVehicle != null && mRacingVehicle.strategy.status == SessionStrategy.Status.Pitting)
                mVehicle.mPathStateManager.ChangeState(PathStateManager.StateType.PitboxEntry);
            else if (mRacingVehicle != null
                ? mRacingVehicle.strategy.status == SessionStrategy.Status.ReturningToGarage
                : mVehicle is SafetyVehicle safetyVehicle && safetyVehicle.IsEnding())
                mVehicle.mPathStateManager.ChangeState(PathStateManager.StateType.GarageEntry);
        }
    }
}

public sealed class TyreLockUpSteeringBehaviour : SteeringBehaviour
{
    internal float mTargetSpace;

    public void SetTarget(float target) => mTargetSpace = target;

    public override void SimulationUpdate(SteeringContextMap interestMap, SteeringContextMap dangerMap) =>
        interestMap.WritePathWideSlots(mTargetSpace, SteeringConstants.lockUpSlotValue);
}

public sealed class SpinOutSteeringBehaviour : SteeringBehaviour
{
    internal float mTargetSpace;

    public void SetTarget(float target) => mTargetSpace = target;

    public override void SimulationUpdate(SteeringContextMap interestMap, SteeringContextMap dangerMap) =>
        interestMap.WritePathWideSlots(mTargetSpace, SteeringConstants.spinOutSlotValue);
}

/// <summary>Blocks an attacker by driving on his line.</summary>
public sealed class BlockingSteeringBehaviour : SteeringBehaviour
{
    public override void SimulationUpdate(SteeringContextMap interestMap, SteeringContextMap dangerMap)
    {
        if (mVehicle.mBehaviourManager.mDefendingBehaviour.target is { } attacker)
            interestMap.WritePathWideSlots(
                attacker.mPathController.GetCurrentPath().pathSpace, SteeringConstants.blockingSlotValue);
    }
}

public sealed class OvertakeSteeringBehaviour : SteeringBehaviour
{
    public override void SimulationUpdate(SteeringContextMap interestMap, SteeringContextMap dangerMap)
    {
        if (mVehicle.mBehaviourManager.mOvertakingBehaviour.target is { } target
            && mVehicle.mSteeringManager.mAvoidanceSteeringBehaviour.ShouldWriteAvoidanceToMap(target))
            SteeringManager.WriteContextMapSlots(interestMap, dangerMap, mVehicle, target);
    }
}

/// <summary>Makes a slow car move aside, away from the car behind.</summary>
public sealed class SlowSpeedSteeringBehaviour : SteeringBehaviour
{
    public enum MovementDirection { Straight, Left, Right }

    internal MovementDirection mMovementDirection;

    public MovementDirection movementDirection => mMovementDirection;

    public override void OnEnable()
    {
        var path = mVehicle.mPathController;
        var behind = path.vehicleBehindOnPath?.mPathController.GetCurrentPath().pathSpace ?? 0f;
        mMovementDirection =
            behind < path.GetCurrentPath().pathSpace ? MovementDirection.Right : MovementDirection.Left;
    }

    public override void OnDisable() => mMovementDirection = MovementDirection.Straight;

    public override void SimulationUpdate(SteeringContextMap interestMap, SteeringContextMap dangerMap)
    {
        if (mMovementDirection == MovementDirection.Straight || mVehicle.mPathStateManager.IsInPitlaneArea()) return;
        interestMap.WritePathWideSlots(
            mMovementDirection == MovementDirection.Left ? -1f : 1f, SteeringConstants.slowSpeedSlotValue);
    }
}

/// <summary>Drives through the attack zone beside the racing line.</summary>
public sealed class AttackModeSteeringBehaviour : SteeringBehaviour
{
    public override void SimulationUpdate(SteeringContextMap interestMap, SteeringContextMap dangerMap)
    {
        if (mRacingVehicle == null) return;

        var controller = mRacingVehicle.mAttackModeController;
        if (!controller.isActive) return;
        if (controller.mode == AttackModeController.Mode.Arming
            || (controller.mode == AttackModeController.Mode.ArmOnNextAttackZone && controller.pushVehicleToSide))
            interestMap.SetSlotValue(controller.GetTargetSlot(), SteeringConstants.attackModePointSlotValue);
    }
}
