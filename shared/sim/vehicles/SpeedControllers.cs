/*
 * Holds the separate reasons for which a car slows down, each as a controller that proposes a
 * speed in metres per second. SpeedManager calls CalculateDesiredSpeed on the active controllers
 * in each step and keeps the lowest result, so returning the top speed or float.MaxValue means no
 * limit. Some controllers also set the vehicle's braking or maximum speed while calculating, so
 * they have to run even when another one has already proposed a lower speed. Start must come
 * before any other call, because it supplies the vehicle that the calculations read.
 */
using System.Numerics;
using PathType = VLTShared.PathController.PathType;

namespace VLTShared;

/// <summary>Limits a car's speed for one reason, such as a corner or a slower car ahead.</summary>
public abstract class SpeedController
{
    protected Vehicle mVehicle = null!;
    /// <summary>
    /// Null when the vehicle isn't a racing car, which the controllers use to leave out rules for
    /// racing cars only.
    /// </summary>
    protected RacingVehicle? mRacingVehicle;
    protected SafetyVehicle? mSafetyVehicle;
    internal bool mIsActive;

    public Vehicle vehicle => mVehicle;
    public RacingVehicle? racingVehicle => mRacingVehicle;
    public SafetyVehicle? safetyVehicle => mSafetyVehicle;
    public bool isActive => mIsActive;

    public virtual void Start(Vehicle vehicle)
    {
        mVehicle = vehicle;
        mRacingVehicle = vehicle as RacingVehicle;
        mSafetyVehicle = vehicle as SafetyVehicle;
    }

    public virtual float CalculateDesiredSpeed() => mVehicle.GetTopSpeed();

    public virtual void OnEnterPath() { }

    public virtual void OnEnterGate(int gateID, PathData.GateType gateType) { }

    public void SetActive(bool active)
    {
        // Must be set before the call below, because SpeedManager reads it to set or clear this
        // controller's bit in its mask.
        mIsActive = active;
        mVehicle.mSpeedManager.OnControllerActiveChanged(this);
    }

    /// <summary>The speed for the next corner, or <see cref="float.MaxValue"/> if there is none ahead.</summary>
    protected float FindNextCornerSpeed() => mVehicle?.mPathController.nextBrakingGate?.corner is { } corner
        ? SessionPerformance.GetSpeedForCorner(mVehicle.mPerformance.currentPerformance, corner)
        : float.MaxValue;
}

/// <summary>Brakes for the next corner, keeps its speed through it, and accelerates out of it.</summary>
public sealed class TrackLayoutSpeedController : SpeedController
{
    /// <summary>
    /// Accelerating or Cornering changes to Braking once the corner needs more braking than the car
    /// has. Braking changes to Cornering at the corner speed. An acceleration zone gate or a new
    /// path leads back to Accelerating.
    /// </summary>
    public enum State { Accelerating, Braking, Cornering }

    private const float kOffRacingLineSpeedLoss = 12f * VehicleConstants.kMilesPerHourToMetersPerSecond;
    private const float kSpeedLossWhenMovingAside = 15.6f * VehicleConstants.kMilesPerHourToMetersPerSecond;
    /// <summary>
    /// Lowest share of the corner speed that driving off the line can leave. CalculateDesiredSpeed
    /// uses the same factor to decide that it needn't brake yet, so the two uses must agree;
    /// otherwise it could skip braking that the corner needs.
    /// </summary>
    private const float kMinSpeedFactorOffRacingLine = 0.7f;

    internal State mState;
    /// <summary>
    /// Seconds spent in the current state; SetState resets it.
    /// </summary>
    internal float mStateTimer;
    /// <summary>
    /// Speed on the racing line for the corner, with float.MaxValue for no corner. SetState
    /// refreshes it only when the car begins to accelerate, so it stays the same while the car
    /// brakes for that corner and drives through it.
    /// </summary>
    internal float mTargetCorneringSpeed = float.MaxValue;
    /// <summary>
    /// Whole metres taken off the distance to the braking point. The cast drops the fraction: a
    /// braking rating of 0.5 gives 3.5 and so 3, a rating of 1 gives 0. It is 0 for the safety car.
    /// </summary>
    internal float mStatsDistanceOffset;

    public State state => mState;

    public override void Start(Vehicle vehicle)
    {
        base.Start(vehicle);
        // Needs base.Start first, because it reads mRacingVehicle.
        OnDriverSwap();
    }

    /// <summary>Updates the braking point: cars with weaker brakes brake up to seven metres earlier.</summary>
    public void OnDriverSwap() => mStatsDistanceOffset = mRacingVehicle == null
        ? 0f
        : (int)(7f * (1f - SimMathf.Clamp01(mRacingVehicle.mPerformance.GetBraking01())));

    public override float CalculateDesiredSpeed()
    {
        const float step = GameTimer.baseSimulationDeltaTime;
        mStateTimer += step;
        var speed = mVehicle.speed;
        var topSpeed = mVehicle.GetTopSpeed();
        var time = 0f;
        if (speed > 0f)
        {
            // Seconds to the braking point at the present speed: 100 m less an offset of 3 m at 50
            // m/s gives 1.94 s. The minimum of one metre keeps the time positive when the car has
            // reached or passed the point.
            time = SimMathf.Max(CalculateDistanceToBrakingPoint() - mStatsDistanceOffset, 1f) / speed;
            if (time == 0f) time = 1f;

            // Far from the corner, accelerates without calculating the exact corner
            // speed, because the car needn't brake yet even for the lowest one.
            var minSpeedInNextCorner = mTargetCorneringSpeed * kMinSpeedFactorOffRacingLine;
            // With a target of 40 m/s the lowest possible corner speed is 28. At 60 m/s and 2 s
            // away, that needs 16 m/s², so a car that can brake at 20 keeps accelerating.
            if (mState == State.Accelerating && (speed - minSpeedInNextCorner) / time <= mVehicle.GetBraking())
                return GetAcceleratedSpeed(speed, topSpeed);
        }

        var cornerSpeed = CalculateCorneringSpeed();
        // Stays 0 for a standing car, which has no time to divide by and can't need to brake.
        var neededBraking = 0f;
        if (speed > 0f)
        {
            neededBraking = (speed - cornerSpeed) / time;
            if (mState != State.Braking && neededBraking > mVehicle.GetBraking()) SetState(State.Braking);
        }

        float desiredSpeed;
        switch (mState)
        {
            case State.Accelerating:
                return GetAcceleratedSpeed(speed, topSpeed);
            case State.Braking:
                // The needed braking is worked out again in each step, and limited to what the car
                // can do.
                desiredSpeed = speed - SimMathf.Min(neededBraking, mVehicle.GetBraking()) * step;
                // Stops at exactly the corner speed, so that the last braking step doesn't make
                // the car slower than the corner requires.
                if (desiredSpeed <= cornerSpeed)
                {
                    SetState(State.Cornering);
                    desiredSpeed = cornerSpeed;
                }
                break;
            default:
                desiredSpeed = cornerSpeed;
                break;
        }

        return LimitSpeedAfterFinish(desiredSpeed, topSpeed);
    }

    private float GetAcceleratedSpeed(float speed, float topSpeed) => LimitSpeedAfterFinish(
        SimMathf.Min(speed + mVehicle.GetAcceleration() * GameTimer.baseSimulationDeltaTime, topSpeed), topSpeed);

    /// <summary>
    /// After the chequered flag a racing car gets at most half its top speed, for example 40 of 80
    /// m/s. The pattern also fails for null, so the safety car isn't limited.
    /// </summary>
    private float LimitSpeedAfterFinish(float desiredSpeed, float topSpeed) =>
        mRacingVehicle is { mTimer.hasSeenChequeredFlag: true }
            ? SimMathf.Min(desiredSpeed, topSpeed * 0.5f)
            : desiredSpeed;

    /// <summary>
    /// SetState also looks up the corner speed again, because the next corner may be another one on
    /// the new path.
    /// </summary>
    public override void OnEnterPath() => SetState(State.Accelerating);

    public override void OnEnterGate(int gateID, PathData.GateType gateType)
    {
        if (gateType == PathData.GateType.AccelerationZone) SetState(State.Accelerating);
    }

    public void SetState(State state)
    {
        mState = state;
        mStateTimer = 0f;
        if (state == State.Accelerating) CalculateNextCornerTargetSpeed();
    }

    public void CalculateNextCornerTargetSpeed() => mTargetCorneringSpeed = FindNextCornerSpeed();

    /// <summary>
    /// Adds the rest of the section between the two gates to the next gate's own distance to the
    /// braking gate. With a section of 20 m, 5 m of it driven and 100 m beyond, the result is 115
    /// m. Without a gate on either side or a braking gate, it is float.MaxValue, so no braking is
    /// needed.
    /// </summary>
    private float CalculateDistanceToBrakingPoint()
    {
        var path = mVehicle.mPathController;
        if (path.GetNextGate() is not { } next || path.nextBrakingGate == null
            || path.GetPreviousGate() is not { } previous)
            return float.MaxValue;

        // The projection onto the gate's normal counts only progress away from the gate, not
        // movement across the road.
        var distanceFromGate =
            SimVector3.Dot(mVehicle.mTransform.position - previous.position, previous.unblendedNormal);
        return previous.distance - Math.Abs(distanceFromGate) + next.distanceToBrakingGate;
    }

    /// <summary>
    /// The speed for the next corner, or for the one that the car is in. It is lower off the racing line.
    /// </summary>
    private float CalculateCorneringSpeed()
    {
        var target = mTargetCorneringSpeed;
        if (target == float.MaxValue || !ShouldSlowDownOffRacingLine()) return target;

        // A pathSpace of 0 gives no loss, 1 or -1 gives 0.5, and values from 2 or -2 outwards give
        // the full 1.
        var offset = SimMathf.Min(1f, Math.Abs(mVehicle.mPathController.GetCurrentPath().pathSpace) * 0.5f);
        var isMovingAside = mVehicle.mSteeringManager.mSlowSpeedSteeringBehaviour.isActive
            || mVehicle.mBehaviourManager.currentBehaviourType == AIBehaviourStateManager.Behaviour.BlueFlag;
        var loss = SimEasingUtility.OutExp(0f, isMovingAside ? kSpeedLossWhenMovingAside : kOffRacingLineSpeedLoss,
            offset);
        // The floor matters in slow corners: a target of 10 m/s with a loss of 5 gives 7, not 5.
        return SimMathf.Max(target - loss, target * kMinSpeedFactorOffRacingLine);
    }

    private bool ShouldSlowDownOffRacingLine() =>
        mVehicle.race.sessionManager.sessionType == SessionDetails.SessionType.Race
        && mVehicle.mPathController.currentPathType == PathType.Track
        && mVehicle.mBehaviourManager.currentBehaviourType != AIBehaviourStateManager.Behaviour.RaceStart;
}

/// <summary>Keeps a distance to slower cars ahead on the same line.</summary>
public sealed class AvoidanceSpeedController : SpeedController
{
    private const float thirtyMPHinMPS = 30f * VehicleConstants.kMilesPerHourToMetersPerSecond;
    private const float twentyMPHinMPS = 20f * VehicleConstants.kMilesPerHourToMetersPerSecond;
    private const float vehicleLengthHalf = VehicleConstants.vehicleLength * 0.5f;
    private const float vehicleLengthTenth = VehicleConstants.vehicleLength * 0.1f;

    public override float CalculateDesiredSpeed()
    {
        var topSpeed = mVehicle.GetTopSpeed();
        var path = mVehicle.mPathController;
        if (path.GetNearbyObstacleCount() == 0 || !ShouldAvoidOtherCars(path)) return topSpeed;

        var comfortDistance = mVehicle.mBehaviourManager.currentBehaviour?.GetComfortDistanceToCarAhead()
            ?? VehicleConstants.vehicleLength;
        // Wide enough for both gap checks below. With a comfort distance of one car length it is
        // 2.7 lengths, which leaves a gap of up to 2.2 after half a length is subtracted.
        var maxDistance = SimMathf.Max(1.7f * comfortDistance, VehicleConstants.vehicleLength)
            + VehicleConstants.vehicleLength;
        if (path.distanceToNearestObstacle > maxDistance) return topSpeed;

        var desiredSpeed = topSpeed;
        var speed = mVehicle.speed;
        var pathSpace = path.GetCurrentPath().pathSpace;
        var neededClearance = mVehicle.GetPathSpaceWidth() * 1.5f;

        // Each set bit is the index of a nearby obstacle, and the last expression clears the
        // lowest one. A mask of binary 1010 visits obstacles 1 and 3.
        for (var remainingCarsMask = path.FindMaskOfCarsToStayBehind(maxDistance);
            remainingCarsMask != 0;
            remainingCarsMask &= remainingCarsMask - 1)
        {
            var obstacle = path.GetNearbyObstacle(BitOperations.TrailingZeroCount(remainingCarsMask));
            var sidewaysDistance = Math.Abs(pathSpace - obstacle.mPathController.GetCurrentPath().pathSpace);
            // Being clear to the side isn't enough: the car must also be allowed to pass, or it
            // stays behind.
            if (sidewaysDistance >= neededClearance && mVehicle.CanPassVehicle(obstacle)) continue;

            var gap = Math.Abs(path.GetPathDistanceToVehicle(obstacle)) - vehicleLengthHalf;
            // Cars that overlap count as a tenth of a length apart, so the calculations below
            // still get a small positive gap.
            if (gap <= 0f) gap = vehicleLengthTenth;

            if (gap < 1.7f * comfortDistance)
                desiredSpeed = CalculateFollowingSpeed(obstacle.speed, speed, gap, comfortDistance, desiredSpeed);
            if (gap < VehicleConstants.vehicleLength && path.IsInCorner()
                && !mVehicle.mBehaviourManager.CanAttackVehicle())
            {
                desiredSpeed = SimMathf.Min(desiredSpeed, speed - twentyMPHinMPS);
                mVehicle.SetMaxSpeed(speed);
            }
        }
        return desiredSpeed;
    }

    /// <summary>
    /// Outside a race, cars keep their distance only on in and out laps. In the garage, on its exit
    /// and on pit lane paths they don't.
    /// </summary>
    private bool ShouldAvoidOtherCars(PathController path) =>
        mVehicle.mPathStateManager.mStateType
            is not (PathStateManager.StateType.Garage or PathStateManager.StateType.GarageExit)
        && !path.IsOnPitlanePath()
        && (mVehicle.race.sessionManager.sessionType == SessionDetails.SessionType.Race
            || mVehicle.mBehaviourManager.currentBehaviourType == AIBehaviourStateManager.Behaviour.InOutLap);

    private float CalculateFollowingSpeed(float speedOfCarAhead, float speed, float gap, float comfortDistance,
        float desiredSpeed)
    {
        if (speedOfCarAhead < speed)
        {
            var speedDifference = speed - speedOfCarAhead;
            // Seconds until the gap shrinks to the comfort distance. At 60 m/s behind a car at 50,
            // with a gap of 20 m and a comfort distance of 10 m, this is 1 s. Braking at 8 m/s²
            // would take 1.25 s, so the braking is set to 10 and the desired speed to 50. Braking
            // at 12 would take 0.83 s, so nothing changes yet.
            var time = (gap - comfortDistance) / speedDifference;
            if (time < speedDifference / mVehicle.GetBraking())
            {
                mVehicle.SetBraking(speedDifference / time);
                desiredSpeed = SimMathf.Min(desiredSpeed, speedOfCarAhead);
            }
        }

        mVehicle.SetMaxSpeed(speedOfCarAhead
            + (speed - speedOfCarAhead) * (1f - SimMathf.Clamp01(gap / comfortDistance)));

        if (gap < comfortDistance)
        {
            // Each metre missing from the comfort distance takes 1 m/s off the other car's speed:
            // 50 m/s with 4 m missing gives 46. At thirty miles per hour or less, this reduction
            // isn't applied.
            var reducedSpeed = speedOfCarAhead - Math.Abs(gap - comfortDistance);
            if (reducedSpeed > thirtyMPHinMPS)
            {
                desiredSpeed = SimMathf.Min(desiredSpeed, reducedSpeed);
                mVehicle.SetMaxSpeed(speedOfCarAhead);
            }
        }
        return desiredSpeed;
    }
}

/// <summary>Keeps to the speed limit in the pit lane, and stops the car at its pit box or garage.</summary>
public sealed class PathTypeSpeedController : SpeedController
{
    public override float CalculateDesiredSpeed()
    {
        var topSpeed = mVehicle.GetTopSpeed();
        var path = mVehicle.mPathController;
        switch (path.currentPathType)
        {
            case PathType.Track:
                var isGivingWay = mVehicle.mBehaviourManager.currentBehaviourType
                    is AIBehaviourStateManager.Behaviour.TeamOrder or AIBehaviourStateManager.Behaviour.BlueFlag;
                return isGivingWay ? topSpeed * 0.75f : topSpeed;
            case PathType.Pitlane or PathType.PitboxExit:
                return pitlaneSpeed;
            case PathType.PitlaneEntry:
                return BrakeForPitlaneLimit(path, topSpeed);
            case PathType.PitlaneExit:
                // The limit holds for the first half of the exit path only.
                return path.GetDistanceAlongPath01(PathType.PitlaneExit) < 0.5f ? pitlaneSpeed : topSpeed;
            case PathType.PitboxEntry or PathType.GarageEntry:
                return GetSpeedToStopAtEndOfPath(path, topSpeed);
            case PathType.GarageExit:
                return VehicleConstants.pitGarageSpeed;
            default:
                return topSpeed;
        }
    }

    private float pitlaneSpeed => mVehicle.race.sessionManager.raceRules.pitlaneSpeed;

    /// <summary>
    /// Leaves the speed alone until the time left on the entry path is shorter than the braking
    /// time. At 50 m/s with a limit of 20 and 50 m left, 1 s remains; a car that brakes at 20 m/s²
    /// needs 1.5 s, so its braking is set to 30.
    /// </summary>
    private float BrakeForPitlaneLimit(PathController path, float topSpeed)
    {
        var speed = mVehicle.speed;
        var limit = pitlaneSpeed;
        if (speed <= limit) return topSpeed;

        var distanceLeft = path.GetCurrentPathData().racingLineSpline.length
            - path.GetDistanceAlongPath(PathType.PitlaneEntry);
        var time = distanceLeft / speed;
        if (time >= (speed - limit) / mVehicle.GetBraking()) return topSpeed;

        // Allows at least one step for braking. With almost no time
        // left, the braking would otherwise be infinitely strong.
        mVehicle.SetBraking((speed - limit) / SimMathf.Max(time, GameTimer.baseSimulationDeltaTime));
        return limit;
    }

    /// <summary>
    /// The desired speed falls in proportion to the path that remains: half the top speed at the
    /// middle, zero at the end. The braking is the squared speed over the metres left, so 10 m/s
    /// with 20 m left gives 5 m/s².
    /// </summary>
    private float GetSpeedToStopAtEndOfPath(PathController path, float topSpeed)
    {
        var speed = mVehicle.speed;
        var remaining = 1f - path.GetDistanceAlongPath01(path.currentPathType);
        // A car that stands at the very end would otherwise divide zero by zero.
        if (!SimMathf.ApproximatelyZero(speed))
            mVehicle.SetBraking(speed * speed / (remaining * path.GetCurrentPathData().racingLineSpline.length));
        return topSpeed * remaining;
    }
}

public sealed class SafetyCarSpeedController : SpeedController
{
    /// <summary>
    /// Read only under the SafetyCar flag. It is 0 until other code sets it, and 0 would hold the
    /// cars at a standstill.
    /// </summary>
    public float topSpeed;

    /// <summary>
    /// Applies to racing cars and the safety car alike, because SpeedManager gives this controller
    /// to both. Other flags set no limit.
    /// </summary>
    public override float CalculateDesiredSpeed() => mVehicle.race.sessionManager.flag switch
    {
        SessionManager.Flag.VirtualSafetyCar or SessionManager.Flag.SafetyCarEnding =>
            GameStatsConstants.virtualSafetyCarSpeedLimit * VehicleConstants.kMilesPerHourToMetersPerSecond,
        // Converts <c>topSpeed</c> from miles per hour although it is already in metres per second. This
        // isn't corrected, because the queue behind the safety car depends on the very low speed that results.
        SessionManager.Flag.SafetyCar => topSpeed * VehicleConstants.kMilesPerHourToMetersPerSecond,
        _ => mVehicle.GetTopSpeed(),
    };
}

public sealed class InOutLapSpeedController : SpeedController
{
    public override float CalculateDesiredSpeed() => mVehicle.GetTopSpeed() * 0.9f;
}

/// <summary>
/// Inherits the top speed and so never slows the car itself. The slowing for a blue flag comes from
/// PathTypeSpeedController and from the larger loss in corners.
/// </summary>
public sealed class BlueFlagSpeedController : SpeedController;

public sealed class TyreLockUpSpeedController : SpeedController
{
    internal float mTargetCorneringSpeed;

    public override float CalculateDesiredSpeed()
    {
        // Looks up the corner in each step, unlike TrackLayoutSpeedController, which keeps its
        // target through the corner.
        CalculateNextCornerTargetSpeed();
        // Passes float.MaxValue on unscaled, so that it still means no corner. A corner speed of
        // 40 m/s becomes 36.
        return mTargetCorneringSpeed == float.MaxValue ? float.MaxValue : mTargetCorneringSpeed * 0.9f;
    }

    public void CalculateNextCornerTargetSpeed() => mTargetCorneringSpeed = FindNextCornerSpeed();
}

public sealed class SpiningOutSpeedController : SpeedController
{
    /// <summary>
    /// SpeedManager.Start activates this controller too, so a racing car's desired speed stays zero
    /// until it is deactivated.
    /// </summary>
    public override float CalculateDesiredSpeed() => 0f;
}

public sealed class RunWideSpeedController : SpeedController
{
    private const float kMinSpeed = 5f;

    internal float mTargetSpeed = kMinSpeed;

    /// <summary>
    /// The floor keeps the car rolling: a value of 3 becomes 5. Before the first call the target is
    /// also 5, so an active controller holds the car to that speed.
    /// </summary>
    public void SetTargetSpeed(float value) => mTargetSpeed = SimMathf.Max(kMinSpeed, value);

    public override float CalculateDesiredSpeed() => mTargetSpeed;
}
