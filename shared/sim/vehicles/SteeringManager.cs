using System.Runtime.CompilerServices;

namespace VLTShared;

/// <summary>Decides in each step at which position across the road a car should drive, and steers it there.</summary>
public class SteeringManager
{
    public enum Behaviour
    {
        RacingLine, Avoidance, TargetPoint, TyreLockUp, SpinOut, Blocking, Overtake, SlowSpeed, AttackMode, Count,
    }

    // The highest rates at which a car can change its direction, in degrees per second.
    private const float maxTurnAngle = 180f;
    private const float maxTurnAnglePitlane = 280f;
    private const float maxPathSpaceTurnAngle = 180f;
    private const float mDangerMaskLevel = 0.75f;
    private const float kExtraRoomBesideCar = 0.25f;

    internal readonly RacingLineSteeringBehaviour mRacingLineSteeringBehaviour = new();
    internal readonly AvoidanceSteeringBehaviour mAvoidanceSteeringBehaviour = new();
    internal readonly TargetPointSteeringBehaviour mTargetPointSteeringBehaviour = new();
    internal readonly TyreLockUpSteeringBehaviour mTyreLockUpSteeringBehaviour = new();
    internal readonly SpinOutSteeringBehaviour mSpinOutSteeringBehaviour = new();
    internal readonly BlockingSteeringBehaviour mBlockingSteeringBehaviour = new();
    internal readonly OvertakeSteeringBehaviour mOvertakeSteeringBehaviour = new();
    internal readonly SlowSpeedSteeringBehaviour mSlowSpeedSteeringBehaviour = new();
    internal readonly AttackModeSteeringBehaviour mAttackModeSteeringBehaviour = new();

    internal Vehicle mVehicle = null!;
    internal RacingVehicle? mRacingVehicle;
    internal readonly SteeringContextMap mInterestMap = new();
    internal readonly SteeringContextMap mDangerMap = new();
    internal readonly SteeringContextMap mSteeringMap = new();
    internal readonly SteeringBehaviour[] mBehaviours;
    internal readonly PIDController mPIDController = new();
    internal SimVector3 mSteeringDirection;
    private int mActive;
    internal readonly bool[] mMaskedDangerSlots = new bool[SteeringContextMap.slotCount];

    public SteeringManager() => mBehaviours =
    [
        mRacingLineSteeringBehaviour, mAvoidanceSteeringBehaviour, mTargetPointSteeringBehaviour,
        mTyreLockUpSteeringBehaviour, mSpinOutSteeringBehaviour, mBlockingSteeringBehaviour,
        mOvertakeSteeringBehaviour, mSlowSpeedSteeringBehaviour, mAttackModeSteeringBehaviour,
    ];

    public Vehicle vehicle => mVehicle;
    public SteeringContextMap interestMap => mInterestMap;
    public SteeringContextMap dangerMap => mDangerMap;
    public SteeringContextMap steeringMap => mSteeringMap;
    public SimVector3 steeringDirection => mSteeringDirection;
    public SlowSpeedSteeringBehaviour slowSpeedSteeringBehaviour => mSlowSpeedSteeringBehaviour;

    public void Start(Vehicle vehicle)
    {
        mVehicle = vehicle;
        mRacingVehicle = vehicle as RacingVehicle;
        foreach (var behaviour in mBehaviours) behaviour.Start(vehicle);
        UpdateSelectedBehaviours();
        mSteeringDirection = vehicle.mTransform.forward;
    }

    public void SimulationUpdate()
    {
        PrepareContextMapsForUpdate();
        UpdateSelectedBehaviours();
        // The order matters: a behaviour that sets the values for the whole road replaces those of the earlier ones.
        if ((mActive & 1) != 0) mRacingLineSteeringBehaviour.SimulationUpdate(mInterestMap, mDangerMap);
        if ((mActive & 2) != 0) mAvoidanceSteeringBehaviour.SimulationUpdate(mInterestMap, mDangerMap);
        for (var i = 2; mActive >> i != 0; i++)
            if ((mActive >> i & 1) != 0)
                mBehaviours[i].SimulationUpdate(mInterestMap, mDangerMap);

        // Most of the time the road is clear, and the car simply follows the racing line.
        var isRoadClear = mInterestMap.shouldFollowOnlyRacingLine && mDangerMap.isEmpty;
        TurnTowards(isRoadClear ? 0f : CalculateDesiredPathSpace(FindSlotOfHighestInterest()));
    }

    /// <summary>Updates the bit mask of active behaviours, which every step reads.</summary>
    internal void OnBehaviourActiveChanged(SteeringBehaviour behaviour)
    {
        var bit = 1 << Array.IndexOf(mBehaviours, behaviour);
        mActive = behaviour.mIsActive ? mActive | bit : mActive & ~bit;
    }

    public SteeringBehaviour? GetBehaviour(Behaviour behaviour) =>
        behaviour is >= Behaviour.RacingLine and <= Behaviour.SlowSpeed ? mBehaviours[(int)behaviour] : null;

    public T? GetBehaviour<T>() where T : SteeringBehaviour
    {
        foreach (var behaviour in mBehaviours)
            if (behaviour is T matchingBehaviour)
                return matchingBehaviour;
        return null;
    }

    public void DeactivateAllBehaviours()
    {
        foreach (var behaviour in mBehaviours) behaviour.SetActive(false);
    }

    public void UpdateSelectedBehaviours()
    {
        var isOnRoad = !mVehicle.HasRunWide();
        if (mRacingLineSteeringBehaviour.mIsActive != isOnRoad) mRacingLineSteeringBehaviour.SetActive(isOnRoad);

        if (!mAttackModeSteeringBehaviour.mIsActive && mRacingVehicle != null
            && mRacingVehicle.mAttackModeController.isActive)
            mAttackModeSteeringBehaviour.SetActive(true);
    }

    public void PrepareContextMapsForUpdate()
    {
        mInterestMap.Clear();
        mDangerMap.Clear();
    }

    public int FindSlotOfHighestInterest()
    {
        var currentLateralSlot = GetCurrentLaneIndex();
        CalculateDangerMasks(currentLateralSlot);
        CalculateSteeringMap();

        var values = mSteeringMap.slots;
        var best = -1;
        var bestValue = float.MinValue;
        for (var slot = 0; slot < SteeringContextMap.slotCount; slot++)
        {
            if (mMaskedDangerSlots[slot]) continue;
            var value = values[slot];
            var isEquallyGoodAndNearer =
                value == bestValue && Math.Abs(currentLateralSlot - slot) < Math.Abs(best - slot);
            if (value > bestValue || isEquallyGoodAndNearer)
            {
                best = slot;
                bestValue = value;
            }
        }
        return best < 0 ? currentLateralSlot : best;
    }

    /// <summary>
    /// Blocks the dangerous slots (positions across the road), for example where another car
    /// is, and all slots that the car could only reach through them. If the car's own slot is
    /// dangerous, only the dangerous slots are blocked, so that the car can get away.
    /// </summary>
    public void CalculateDangerMasks() => CalculateDangerMasks(GetCurrentLaneIndex());

    private void CalculateDangerMasks(int currentLateralSlot)
    {
        var isCarPositionDangerous = mDangerMap.slots[currentLateralSlot] >= mDangerMaskLevel;
        mMaskedDangerSlots[currentLateralSlot] = isCarPositionDangerous;

        var isWayAcrossRoadBlocked = false;
        for (var slot = currentLateralSlot - 1; slot >= 0; slot--)
            isWayAcrossRoadBlocked = SetDangerMaskOnSlot(slot, isWayAcrossRoadBlocked, isCarPositionDangerous);
        isWayAcrossRoadBlocked = false;
        for (var slot = currentLateralSlot + 1; slot < SteeringContextMap.slotCount; slot++)
            isWayAcrossRoadBlocked = SetDangerMaskOnSlot(slot, isWayAcrossRoadBlocked, isCarPositionDangerous);
    }

    /// <summary>
    /// Decides whether a slot, which is a position across the road, is blocked for the
    /// car. It is blocked if it is dangerous, or if the car could only reach it through a
    /// blocked slot. While the car itself is in danger, only dangerous slots are blocked.
    /// </summary>
    /// <param name="isWayAcrossRoadBlocked">Whether a slot between the car and this slot is blocked.</param>
    /// <param name="isCarPositionDangerous">Whether the car's own slot is dangerous.</param>
    /// <returns>Whether the way to the next slot, further away from the car, is blocked.</returns>
    public bool SetDangerMaskOnSlot(int slot, bool isWayAcrossRoadBlocked, bool isCarPositionDangerous)
    {
        mMaskedDangerSlots[slot] = mDangerMap.slots[slot] >= mDangerMaskLevel
            || (isWayAcrossRoadBlocked && !isCarPositionDangerous);
        return isWayAcrossRoadBlocked || mMaskedDangerSlots[slot];
    }

    public void CalculateSteeringMap()
    {
        float[] steeringValues = mSteeringMap.slots, interest = mInterestMap.slots, danger = mDangerMap.slots;
        for (var slot = 0; slot < SteeringContextMap.slotCount; slot++)
            steeringValues[slot] = mMaskedDangerSlots[slot] ? 0f : SimMathf.Clamp01(interest[slot] - danger[slot]);
    }

    /// <summary>
    /// The position across the road to which a car steers if it has chosen this slot. Beside another car, it
    /// only keeps a little extra room, because moving further away would cost both cars time in the next corner.
    /// </summary>
    public float CalculateDesiredPathSpace(int slot)
    {
        const int racingLineSlot = SteeringContextMap.slotCount / 2;
        if (slot is <= 0 or >= SteeringContextMap.slotCount - 1
            || mMaskedDangerSlots[slot - 1] == mMaskedDangerSlots[slot + 1])
            return mSteeringMap.GetWeightedAveragePathSpaceForSlot(slot);

        var place = SteeringContextMap.slotPositionPathSpace[slot];
        if (slot == racingLineSlot) return place;
        return mMaskedDangerSlots[slot - 1] ? place + kExtraRoomBesideCar : place - kExtraRoomBesideCar;
    }

    /// <summary>
    /// Marks another car in the two steering maps: its position as
    /// dangerous, and the side with more room to pass it as wanted.
    /// </summary>
    public static void WriteContextMapSlots(
        SteeringContextMap interestMap, SteeringContextMap dangerMap, Vehicle vehicle, Vehicle obstacle)
    {
        MarkObstacleAsDangerous(dangerMap, vehicle, obstacle);
        PreferRoomierSideOfObstacle(interestMap, vehicle, obstacle);
    }

    internal static void MarkObstacleAsDangerous(SteeringContextMap dangerMap, Vehicle vehicle, Vehicle obstacle)
    {
        var width = obstacle.GetPathSpaceWidth();
        var danger = obstacle.mPathController.GetCurrentPath().pathSpace;
        if (vehicle.mPathController.currentPathType == PathController.PathType.Track
            && obstacle.mPathController.IsPotentialObstacleToMainTrackPath())
        {
            danger = obstacle.mPathController.GetPath(PathController.PathType.Track).pathSpace;
            if (danger > 1f)
                danger = 1f - 0.75f * width;
            else if (danger < -1f) danger = 0.75f * width - 1f;
        }
        // Marks the road as dangerous up to one car's width to the left and right of the obstacle.
        // "width" is measured on a scale from -1 to 1 across the road. WriteToSlots expects this
        // distance on a scale from 0 to 1, which is half as long, so the width is halved.
        dangerMap.WriteToSlots(danger, 1f, width * 0.5f, 0.03f);
    }

    internal static void PreferRoomierSideOfObstacle(SteeringContextMap interestMap, Vehicle vehicle, Vehicle obstacle)
    {
        var position = obstacle.mPathController.GetCurrentPath().pathSpace;
        var passingPositionAcrossRoad = position < 0f ? 0.5f : -0.5f;
        if (vehicle is RacingVehicle && obstacle is RacingVehicle
            && vehicle.mBehaviourManager.currentBehaviour!.UseAggressiveOvertaking()
            && obstacle.mBehaviourManager.currentBehaviour!.UseAggressiveOvertaking())
        {
            var width = obstacle.GetPathSpaceWidth();
            passingPositionAcrossRoad = position < 0f ? position + 1.5f * width : position - 1.5f * width;
        }
        interestMap.WritePathWideSlots(passingPositionAcrossRoad, SteeringConstants.overtakeSlotValue);
    }

    private int GetCurrentLaneIndex() =>
        SteeringContextMap.GetSlotIDFromPathSpacePosition(mVehicle.mPathController.GetCurrentPath().pathSpace);

    [MethodImpl(MethodImplOptions.NoInlining)]
    private void TurnTowards(float target)
    {
        const float step = GameTimer.baseSimulationDeltaTime;
        var path = mVehicle.mPathController.GetCurrentPath();
        var gate = path.previousGate!;
        target = SimMathf.Clamp(target, gate.normalizedLeftEdge, gate.normalizedRightEdge);
        var error = (target - path.pathSpace) * path.data.width * 2f;
        var correctionAngle = SimMathf.Clamp(mPIDController.ProcessController(error), -maxPathSpaceTurnAngle,
            maxPathSpaceTurnAngle);

        var forward = mVehicle.mTransform.forward;
        var racingLineDirection = path.racingLinePosition.forward;
        var angle = ConvertDotProductToDegrees(SimVector3.Dot(forward, racingLineDirection));
        if (forward.z * racingLineDirection.x - forward.x * racingLineDirection.z < 0f) angle = -angle;

        var limit = (mVehicle.mPathStateManager.IsInPitlaneArea() ? maxTurnAnglePitlane : maxTurnAngle) * step;
        var turnRadians = SimMathf.Clamp(correctionAngle * step + angle, -limit, limit) * SimMathf.Deg2Rad;

        var (sin, cos) = MathF.SinCos(turnRadians);
        mVehicle.mTransform.SetForward(new SimVector3(
            forward.x * cos + forward.z * sin, forward.y, forward.z * cos - forward.x * sin));
        mSteeringDirection = mVehicle.mTransform.forward;
    }

    /// <summary>
    /// The angle in degrees between two directions with this dot product.
    /// Skips the calculation for a car that heads along the line, as most do.
    /// </summary>
    private static float ConvertDotProductToDegrees(float product) =>
        product >= 1f ? 0f : MathF.Acos(SimMathf.Max(product, -1f)) * SimMathf.Rad2Deg;
}
