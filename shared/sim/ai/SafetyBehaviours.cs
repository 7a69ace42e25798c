/*
 * Drives cars while the safety flag is out: racing cars slow down and queue, and the safety car
 * leads them and then returns to its garage. The leader joins the train when it is close behind
 * the safety car, and each follower joins through the car ahead of it, so membership passes
 * backwards along the queue. The safety car counts a lap from a point past halfway, and once
 * enough laps are done it targets the pit lane. Racing cars poll its IsEnding at gates and then go
 * back to racing. Both sides set their pace through the same kind of speed controller, as
 * multiples of one shared speed limit.
 */
using Behaviour = VLTShared.AIBehaviourStateManager.Behaviour;
using PathType = VLTShared.PathController.PathType;

namespace VLTShared;

/// <summary>The behaviour of race cars under a safety flag: they slow down and queue behind the safety car.</summary>
public class AISafetyFlagBehaviour : AIBehaviour
{
    /// <summary>
    /// The gap at which a car loses its place in the train, and also the gap that counts as 1 when
    /// the distance ahead is normalised.
    /// </summary>
    private const float kMaxQueueGap = 50f;
    private const float kWeaveWidth = 0.9f;
    /// <summary>
    /// Converted from miles per hour to metres per second. The safety car's behaviour uses it too,
    /// so a change here moves the whole field and not just the queue.
    /// </summary>
    internal const float kSpeedLimit =
        GameStatsConstants.safetyCarSpeedLimit * VehicleConstants.kMilesPerHourToMetersPerSecond;

    internal float mTimer;
    internal float mTargetSpace = kWeaveWidth;
    internal float mTargetSpaceOffset;
    /// <summary>
    /// Also read by the car behind, to decide whether it may join, and by the safety car when it
    /// handles a message about defending.
    /// </summary>
    internal bool mIsInSafetyTrain;
    internal bool mCanOverTake;

    public override Behaviour behaviourType => Behaviour.SafetyFlag;
    public override SpeedManager.Controller[] speedControllers => AIDrivingPresets.racingSpeedControllers;
    public override SteeringManager.Behaviour[] steeringBehaviours => AIDrivingPresets.racingSteeringBehaviours;
    public bool isInSafetyTrain => mIsInSafetyTrain;

    /// <summary>
    /// Clears the queue state left by an earlier safety flag, because the car must join the train
    /// anew each time.
    /// </summary>
    public override void OnEnter()
    {
        base.OnEnter();
        mIsInSafetyTrain = false;
        mCanOverTake = false;
        mTargetSpaceOffset = SimRandomUtility.GetRandom01() > 0.5f ? -SimMathf.PI : SimMathf.PI;
        mSpeedManager.mSafetyCarSpeedController.topSpeed = 1.2f * kSpeedLimit;
        // Behind a real safety car, all cars drive like an average car on fresh tyres. Don't do this under
        // a virtual safety car, because on slow circuits some cars would become faster than in the race.
        if (car.race.sessionManager.flag != SessionManager.Flag.SafetyCar) return;
        car.mPerformance.SetPerformanceState(SessionPerformance.PerformanceState.Neutral);
        car.mStrategy.OnSafetyCarEvent();
    }

    public override void SimulationUpdate()
    {
        base.SimulationUpdate();
        // Without a safety car on the track the gap counts as far, so a car outside the train
        // drives at 1.2 times the limit, the same speed that OnEnter sets.
        var gapAsShareOfMaxGap = 1f;
        if (car.race.vehicleManager.safetyVehicle is { } safetyCar
            && safetyCar.mPathController.currentPathType == PathType.Track)
            gapAsShareOfMaxGap = FollowQueueAndGetNormalizedGapAhead(safetyCar);

        // A car in the train slows down as it closes up, from the full limit at 50 or more to half
        // the limit at 0; a gap of 25 gives 0.75. A car outside the train has to catch up, so it
        // stays above the limit: the same gap gives 1.15.
        mSpeedManager.mSafetyCarSpeedController.topSpeed = kSpeedLimit
            * (mIsInSafetyTrain
                ? SimMathf.Lerp(0.5f, 1f, gapAsShareOfMaxGap)
                : SimMathf.Lerp(1.1f, 1.2f, gapAsShareOfMaxGap));

        // Cars in the train weave from side to side on straights. The timer advances only here, so
        // after a corner the weave goes on from the phase where it stopped.
        if (mIsInSafetyTrain && car.mPathController.IsOnStraight())
        {
            mTargetSpace = kWeaveWidth * MathF.Sin(mTimer + mTargetSpaceOffset);
            mTimer += GameTimer.baseSimulationDeltaTime;
            SetTarget();
        }
    }

    public void SetTarget()
    {
        // Other paths, such as the pit lane, are left alone, because the target is meant for the
        // racing line of the track.
        if (car.mPathController.currentPathType != PathType.Track) return;
        mTargetSpace = Math.Clamp(mTargetSpace, -kWeaveWidth, kWeaveWidth);
        mSteeringManager.mRacingLineSteeringBehaviour.SetTarget(mTargetSpace);
    }

    public override void OnEnterGate(int gateID, PathData.GateType gateType)
    {
        base.OnEnterGate(gateID, gateType);
        // Cars that are neither in the train nor leading keep this behaviour at the gate, and
        // leave it through OnFlagChange when the flag turns green.
        if (!mIsInSafetyTrain && !isLeader) return;

        // Racing resumes only from the circuit's end gate onwards, and only while the safety car
        // is on its way out. The first car to get here has the race director resume the green flag
        // for the others.
        if (car.mPathController.currentPathType == PathType.Track
            && gateID >= car.race.circuitScene.safetyCarEndGateID
            && car.race.vehicleManager.safetyVehicle is { } safetyCar && safetyCar.IsEnding())
        {
            SwitchToBehaviour(Behaviour.Racing);
            car.race.sessionManager.raceDirector.ResumeGreenFlag();
        }
    }

    public override void OnFlagChange(SessionManager.Flag flag)
    {
        if (flag == SessionManager.Flag.Green) SwitchToBehaviour(Behaviour.Racing);
    }

    /// <summary>
    /// Undoes what this behaviour changed on the car: FollowQueueAndGetNormalizedGapAhead forbids
    /// attacks, and OnEnter may have set the neutral performance state.
    /// </summary>
    public override void OnExit()
    {
        car.mBehaviourManager.SetCanAttackVehicle(true);
        car.mPerformance.SetPerformanceState(SessionPerformance.PerformanceState.Racing);
    }

    public override bool UseAggressiveOvertaking() => mCanOverTake;

    public new float GetSteeringReactions() => mIsInSafetyTrain ? 2f : 1f;

    private bool isLeader => car.race.sessionManager.GetLeader() == car;

    /// <summary>
    /// Joins or leaves the queue behind the safety car, and returns
    /// the distance to the car ahead, from 0 for close to 1 for far.
    /// </summary>
    private float FollowQueueAndGetNormalizedGapAhead(SafetyVehicle safetyCar)
    {
        var path = car.mPathController;
        var distanceToSafetyCar = path.GetPathDistanceToVehicle(safetyCar);
        // A distance of zero or less doesn't count as near, and neither does a safety car on
        // another path.
        var isNearSafetyCar = distanceToSafetyCar is > 0f and < 100f
            && path.currentPathType == safetyCar.mPathController.currentPathType;
        // Both permissions are withdrawn on every update and granted again at the end of this
        // method, so they last only as long as the car still has to pass the safety car.
        mCanOverTake = false;
        car.mBehaviourManager.SetCanAttackVehicle(false);

        // Stays at 1, and the car keeps its place in or out of the train, if the vehicle ahead
        // isn't a racing car.
        var gapAsShareOfMaxGap = 1f;
        if (path.vehicleAheadOnPath is RacingVehicle carAhead)
        {
            var distance = path.GetPathDistanceToVehicle(carAhead);
            gapAsShareOfMaxGap = SimMathf.Clamp01(distance / kMaxQueueGap);
            // Membership spreads down the field one car at a time. For example, at a gap of 30 the
            // car joins if the car ahead is in the train, and otherwise keeps its state. Beyond 50
            // it drops out, except for the leader, whose car ahead may be a distant backmarker.
            if (distance is > 0f and < kMaxQueueGap
                && carAhead.mBehaviourManager.mSafetyFlagBehaviour.mIsInSafetyTrain)
                mIsInSafetyTrain = true;
            else if (!isLeader && distance > kMaxQueueGap) mIsInSafetyTrain = false;
        }

        // The leader starts the train. Without this, no follower would find a member ahead of it
        // to join.
        if (isNearSafetyCar && isLeader)
        {
            mIsInSafetyTrain = true;
        }
        else if (isNearSafetyCar && !mIsInSafetyTrain)
        {
            // A car between the safety car and the leader may overtake the safety car, to join the end of the queue.
            safetyCar.FlashGreenLights();
            mCanOverTake = true;
            car.mBehaviourManager.SetCanAttackVehicle(true);
        }
        return gapAsShareOfMaxGap;
    }
}

/// <summary>
/// The behaviour of a safety car on the track: it leaves the garage, leads the field for a lap and returns. Only test
/// scripts send it out. In players' races, <see cref="SafetyCarDirector"/> only starts virtual safety cars.
/// </summary>
public class AISafetyCarBehaviour : AIBehaviour
{
    public enum SafetyCarState { Ending, ExitingGarage, ExitingPitlane, OnGoing, InGarage }

    private const int kSlowDownGapInGates = 10;

    internal SafetyCarState mState = SafetyCarState.ExitingGarage;
    /// <summary>
    /// Counts only laps that were active when they ended; see mOnActiveLap.
    /// </summary>
    internal int mLaps;
    internal int mLapsLength = 1;
    /// <summary>
    /// Set only once the steering has accepted the pit entry as its target path, so a refused
    /// request can be repeated later.
    /// </summary>
    internal bool mHeadingToGarage;
    /// <summary>
    /// True from just past halfway until the end of the lap. It decides whether the lap counts, and
    /// tells IsEnding that the last lap is in its second half.
    /// </summary>
    internal bool mOnActiveLap;
    internal bool mGreenLight;
    internal float mGreenLightTimer;

    public override Behaviour behaviourType => Behaviour.SafetyCar;
    public override SpeedManager.Controller[] speedControllers => AIDrivingPresets.safetyCarSpeedControllers;
    public override SteeringManager.Behaviour[] steeringBehaviours => AIDrivingPresets.racingSteeringBehaviours;
    public SafetyCarState state => mState;
    public int laps => mLaps;
    public int lapsLength => mLapsLength;
    public bool headingToGarage => mHeadingToGarage;

    public override void OnEnter()
    {
        base.OnEnter();
        mHeadingToGarage = false;
        mOnActiveLap = false;
        mLaps = 0;
        mLapsLength = 1;
        SetCarState(SafetyCarState.ExitingGarage);
        topSpeed = AISafetyFlagBehaviour.kSpeedLimit;
        mVehicle.SetEligibilityForPathSpaceAvoidance(false);
        SubscribeToLapEnd();
        mVehicle.mPerformance.SetPerformanceState(SessionPerformance.PerformanceState.Neutral);

        var session = DesignData.instance.sessionData;
        var time = mVehicle.race.time;
        time.SlowDownSimSpeed(session.safetyCarSlowTimeScale);
        time.SetMinTimeWithNoSpeedChange(session.safetyCarSlowDownDuration);
    }

    /// <summary>
    /// Only InGarage and ExitingGarage have side effects; the other states are just stored.
    /// InGarage also hands over to the idle behaviour, so this one ends.
    /// </summary>
    public void SetCarState(SafetyCarState state)
    {
        mState = state;
        if (state == SafetyCarState.InGarage)
        {
            mVehicle.Hide();
            SwitchToBehaviour(Behaviour.SafetyCarIdle);
        }
        else if (state == SafetyCarState.ExitingGarage)
        {
            mVehicle.UnHide();
            mVehicle.mPathStateManager.ChangeState(PathStateManager.StateType.GarageExit);
        }
    }

    public override void OnEnterGate(int gateID, PathData.GateType gateType)
    {
        base.OnEnterGate(gateID, gateType);
        if (mVehicle.mPathController.currentPathType != PathType.Track) return;

        // The first gate on the track itself marks the end of the pit lane, and from then on the
        // car may count laps and wait for the leader.
        if (mState == SafetyCarState.ExitingPitlane) mState = SafetyCarState.OnGoing;

        // Count a lap only if the safety car drives past the halfway point.
        // Otherwise it would return at once if it came out late in a lap.
        if (!mOnActiveLap && mState == SafetyCarState.OnGoing
            && mVehicle.mPathController.GetDistanceAlongPath01(PathType.Track) is > 0.5f and < 0.6f)
        {
            mOnActiveLap = true;
            ReturnToGarageWhenDone();
        }
    }

    /// <summary>
    /// Runs at the end of each lap. With a length of 1, a car that passed halfway goes from 0 to 1
    /// lap here and asks for the pit entry at once.
    /// </summary>
    public void IncreaseLapCount()
    {
        if (!mOnActiveLap) return;
        mOnActiveLap = false;
        mLaps++;
        ReturnToGarageWhenDone();
    }

    public void SendToGarage()
    {
        if (mSteeringManager.mTargetPointSteeringBehaviour.SetTargetPath(PathType.PitlaneEntry))
            mHeadingToGarage = true;
    }

    /// <summary>
    /// On its way to the garage, the car counts as ending once it has left the track or is beyond
    /// 70% of its last lap. At the start of that lap mOnActiveLap is still false, so the field
    /// stays behind it until then.
    /// </summary>
    public bool IsEnding()
    {
        var path = mVehicle.mPathController;
        return mHeadingToGarage && (path.currentPathType != PathType.Track
            || (mOnActiveLap && path.GetDistanceAlongPath01(PathType.Track) > 0.7f));
    }

    /// <summary>
    /// Each call restarts the one second, so the lights stay on as long as a waiting car keeps
    /// calling this in its updates.
    /// </summary>
    public void FlashGreenLights()
    {
        mGreenLight = true;
        mGreenLightTimer = 1f;
    }

    public override void SimulationUpdate()
    {
        base.SimulationUpdate();
        if (mGreenLight)
        {
            mGreenLightTimer -= GameTimer.baseSimulationDeltaTime;
            // Holds the safety car to one side while the lights are on, as that is when a car may
            // overtake it.
            mSteeringManager.mRacingLineSteeringBehaviour.SetTarget(0.9f);
            if (mGreenLightTimer < 0f) mGreenLight = false;
        }

        // An ending safety car pulls away and no longer waits. Before it is on the track, the
        // speed from OnEnter stays in force.
        if (IsEnding())
            topSpeed = 1.2f * AISafetyFlagBehaviour.kSpeedLimit;
        else if (mState == SafetyCarState.OnGoing) WaitForLeader();
    }

    /// <summary>
    /// The best-placed car that is on the track and isn't about to
    /// enter the pits; the last car in the standings if there is none.
    /// </summary>
    public RacingVehicle? GetHighestStandingVehicleOnTrack()
    {
        // Relies on the standings being sorted from first to last.
        var standings = mVehicle.race.sessionManager.standings;
        foreach (var racer in standings)
            if (!racer.mStrategy.IsGoingToPit() && racer.mPathController.currentPathType == PathType.Track)
                return racer;
        return standings.Count > 0 ? standings[^1] : null;
    }

    /// <summary>
    /// Reports true only for a defence against a sender that is in the train. A car that was
    /// allowed past to reach the queue isn't in it yet, so it gets false.
    /// </summary>
    public override bool HandleMessage(Vehicle sender, AIMessage.Type type, object? data) =>
        type == AIMessage.Type.DefendOvertake && sender.mBehaviourManager.mSafetyFlagBehaviour.mIsInSafetyTrain;

    public override void OnExit() => mVehicle.SetEligibilityForPathSpaceAvoidance(true);

    /// <summary>
    /// Restores the event subscription and the visibility directly, since SetCarState would also
    /// restart the garage exit or switch the behaviour.
    /// </summary>
    public override void OnLoad()
    {
        SubscribeToLapEnd();
        if (mState == SafetyCarState.InGarage)
            mVehicle.Hide();
        else
            mVehicle.UnHide();
    }

    public new float GetSteeringReactions() => mState == SafetyCarState.OnGoing ? 2f : 1f;

    private float topSpeed { set => mSpeedManager.mSafetyCarSpeedController.topSpeed = value; }

    /// <summary>
    /// Removing first keeps a single subscription when both OnLoad and OnEnter run; removing a
    /// handler that isn't there does nothing.
    /// </summary>
    private void SubscribeToLapEnd()
    {
        mVehicle.OnLapEnd -= IncreaseLapCount;
        mVehicle.OnLapEnd += IncreaseLapCount;
    }

    /// <summary>
    /// Called at halfway as well as at the end of a lap, so a refused pit entry is tried again half
    /// a lap later.
    /// </summary>
    private void ReturnToGarageWhenDone()
    {
        if (mLaps >= mLapsLength && !mHeadingToGarage) SendToGarage();
    }

    private void WaitForLeader()
    {
        if (GetHighestStandingVehicleOnTrack() is not { } leader) return;
        if (mVehicle.mPathController.GetNextGate() is not { } own
            || leader.mPathController.GetNextGate() is not { } behind)
            return;

        // Wrapped by the number of gates, because the safety car may already be on the next lap:
        // with 100 gates, 2 against 98 is a gap of 6 - 2 = 4. At a gap of 10 gates it drives at
        // half the limit, so that the field can close up.
        var gap = PathUtility.WrapIndex(own.id - behind.id, mVehicle.mPathController.GetCurrentPathData().gates.Count);
        topSpeed = AISafetyFlagBehaviour.kSpeedLimit * SimMathf.Lerp(1f, 0.5f, gap / kSlowDownGapInGates);
    }
}

public class AISafetyCarIdleBehaviour : AIBehaviour
{
    /// <summary>
    /// An index into the gates of the garage exit path, which therefore needs at least three of
    /// them.
    /// </summary>
    private const int kParkingPathPointIndex = 2;

    public override Behaviour behaviourType => Behaviour.SafetyCarIdle;

    public override void OnEnter()
    {
        base.OnEnter();
        mVehicle.MovePosition(mVehicle.mPathController.GetPathData(PathType.GarageExit).gates[kParkingPathPointIndex]
            .position);
        mVehicle.mPathStateManager.ChangeState(PathStateManager.StateType.Garage);
    }

    /// <summary>
    /// Left empty without calling the base class, so that the parked car does no work in an update.
    /// </summary>
    public override void SimulationUpdate() { }
}
