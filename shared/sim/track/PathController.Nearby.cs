using System.Numerics;
using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace VLTShared;

// Finds the cars near this one: which are ahead, behind, beside it or in its way.
public partial class PathController
{
    /// <summary>
    /// How many track gates away another car can be and still count as near. Gates are about 15 m apart.
    /// </summary>
    private const int MaxNearbyGates = 10;

    /// <summary>The largest gap, in seconds, at which a car may attack the one ahead.</summary>
    private const float MaxAttackGapSeconds = 1.5f;

    private const float kAlongsideDistance = 8f;
    private const float kMaxDistanceToStartOvertaking = 40f;

    public Vehicle? vehicleAheadOnPath, vehicleBehindOnPath;

    private CarTrackPositions mCarTrackPositions = null!;
    private int mSlot;
    private PathType mPathTypeAtLastUpdate;

    /// <summary>
    /// The distance along the path to each car, in metres; positive
    /// if that car is ahead. Only up to date for cars that are near.
    /// </summary>
    private readonly float[] mDistancesToCars = new float[CarTrackPositions.CarSlotCount];
    private float mNearestObstacleDistance;

    // Bit masks of other cars, with one bit for each car of the race. The bit of this car itself is never set.
    private uint mNearbyCarsMask,
        mNearbyCarsOnTrackMask,
        mCarsInFrontMask,
        mCarsBehindMask,
        mCarsBesideMask,
        mCarsInOvertakeReachMask,
        mCarsInTheWayMask;

    public Vehicle GetNearbyObstacle(int slot) => mCarTrackPositions.vehicles[slot];

    public int GetNearbyObstacleCount() => BitOperations.PopCount(mNearbyCarsMask);

    /// <summary>The cars in this car's way, as a bit mask.</summary>
    internal uint carsInTheWayMask => mCarsInTheWayMask;

    /// <summary>The distance to the nearest obstacle, ahead or behind, in metres.</summary>
    internal float distanceToNearestObstacle => mNearestObstacleDistance;

    /// <summary>The distance along the path to another car in metres; positive if that car is ahead.</summary>
    public float GetPathDistanceToVehicle(Vehicle vehicle) => mDistancesToCars[vehicle.pathController.mSlot];

    public bool IsBehindVehicle(Vehicle vehicle) => ContainsCar(mCarsInFrontMask, vehicle);
    public bool IsAheadOfVehicle(Vehicle vehicle) => ContainsCar(mCarsBehindMask, vehicle);
    public bool IsBesideVehicle(Vehicle vehicle) => ContainsCar(mCarsBesideMask, vehicle);
    public bool IsOnComparablePath(Vehicle vehicle) => ContainsCar(mNearbyCarsOnTrackMask, vehicle);
    public bool IsInOvertakeZoneOf(Vehicle vehicle) => ContainsCar(mCarsInOvertakeReachMask, vehicle);

    /// <summary>Whether the two cars are so close that they would touch if they were on the same line.</summary>
    public bool IsAlongsideVehicle(Vehicle vehicle) =>
        IsOnComparablePath(vehicle) && SimMathf.Abs(GetPathDistanceToVehicle(vehicle)) < kAlongsideDistance;

    /// <summary>
    /// Whether the car should leave the racing line to overtake: on a straight, close behind
    /// the other car. In a corner, a car that isn't alongside yet returns to the line.
    /// </summary>
    public bool ShouldPullOutToOvertake(Vehicle vehicle)
    {
        var distance = GetPathDistanceToVehicle(vehicle);
        return SimMathf.Abs(distance) < kAlongsideDistance
            || (distance > 0f && distance < kMaxDistanceToStartOvertaking && IsOnStraight());
    }

    /// <summary>The cars on the track to which this car has to keep its distance, as a bit mask.</summary>
    internal uint FindMaskOfCarsToStayBehind(float maxDistance)
    {
        // While overtaking is forbidden, even a car that is only a metre ahead must not be passed.
        var closeCarsAheadMask = (mRace.sessionManager.isOvertakingForbidden
                ? mNearbyCarsOnTrackMask & FindMaskOfCarsFurtherAheadThan(0f)
                : mCarsInFrontMask)
            & FindMaskOfCarsCloserThan(maxDistance);
        // Goes through the cars in the order of their IDs, and stops at the first nearby car that is to be ignored, for
        // example because it has broken down. So cars with a higher ID are left out, too, even if they are in the way.
        var nearbyIgnoredCarsMask = mNearbyCarsOnTrackMask & mCarTrackPositions.ignoredCarsMask;
        return closeCarsAheadMask & (nearbyIgnoredCarsMask & 0 - nearbyIgnoredCarsMask) - 1;
    }

    public void FindNearbyObstacles()
    {
        var gate = mCurrentPath.previousGateId;
        var data = mCurrentPath.data;
        var min = PathUtility.CalculatePathIndex(gate - MaxNearbyGates, data.gateCount, data.type);
        var max = PathUtility.CalculatePathIndex(gate + MaxNearbyGates, data.gateCount, data.type);

        mNearbyCarsMask = 0;
        for (var remainingCarsMask = mCarTrackPositions.FindPossibleObstaclesMask(mCurrentPathType, min, max);
            remainingCarsMask != 0;
            remainingCarsMask &= remainingCarsMask - 1)
            if (ShouldAddObstacle(GetNearbyObstacle(BitOperations.TrailingZeroCount(remainingCarsMask))))
                mNearbyCarsMask |= remainingCarsMask & 0 - remainingCarsMask;

        // Divides the nearby cars into those beside, ahead and behind. For a car that has only just come
        // near, the distance is outdated, because it is only updated at the end of this method. Such a
        // car may be in the wrong group until this car passes its next gate, where the method runs again.
        mNearbyCarsOnTrackMask = mCurrentPathType == PathType.Track
            ? mNearbyCarsMask & mCarTrackPositions.GetCarsOnPathMask(PathType.Track)
            & ~(1u << CarTrackPositions.SafetyCarSlot)
            : 0;
        mCarsBesideMask = mNearbyCarsOnTrackMask & FindMaskOfCarsCloserThan(VehicleConstants.vehicleLength);
        mCarsInFrontMask = mNearbyCarsOnTrackMask & ~mCarsBesideMask & FindMaskOfCarsFurtherAheadThan(0f);
        mCarsBehindMask = mNearbyCarsOnTrackMask & ~mCarsBesideMask & ~mCarsInFrontMask;

        mCarsInOvertakeReachMask = 0;
        var gateTimer = mRace.sessionManager.GetGateTimer(gate);
        var ownSessionTimeAtGate = gateTimer.GetVehicleSessionTime(mVehicle);
        for (var ahead = mCarsInFrontMask; ahead != 0; ahead &= ahead - 1)
            if (CalculateIsInOvertakeZoneOf(GetNearbyObstacle(BitOperations.TrailingZeroCount(ahead)), gateTimer,
                ownSessionTimeAtGate))
                mCarsInOvertakeReachMask |= ahead & 0 - ahead;

        UpdateDistancesToObstacles();
    }

    /// <summary>
    /// Whether another car counts as an obstacle: the safety car while
    /// it leads the field, and race cars until they have finished.
    /// </summary>
    private bool ShouldAddObstacle(Vehicle vehicle)
    {
        if (vehicle == mVehicle) return false;
        return vehicle is RacingVehicle car
            ? !car.IsInvisibleBot() && !car.timer.hasSeenChequeredFlag
            : mRace.sessionManager.flag == SessionManager.Flag.SafetyCar;
    }

    private void StoreTrackPosition()
    {
        if (mPathTypeAtLastUpdate != mCurrentPathType)
            mCarTrackPositions.MoveCarToPath(mSlot, mPathTypeAtLastUpdate, mPathTypeAtLastUpdate = mCurrentPathType);
        mCarTrackPositions.SetPosition(mSlot, mCurrentPath.previousGateId, mPath[(int)PathType.Track].previousGateId,
            mCurrentPath.racingLinePosition.pathDistance);
        UpdateIgnoredByOtherCars();
    }

    internal void UpdateIgnoredByOtherCars() => mCarTrackPositions.SetIgnoredByOtherCars(mSlot,
        !mVehicle.GetEligableForPathStateAvoidance() || mVehicle.mPerformance.IsExperiencingCriticalIssue());

    public void UpdateDistancesToObstacles()
    {
        if (mNearbyCarsMask == 0)
        {
            mCarsInTheWayMask = 0;
            vehicleAheadOnPath = vehicleBehindOnPath = null;
            return;
        }

        var possibleObstaclesMask = mNearbyCarsMask & mCarTrackPositions.FindPossibleObstaclesMask(mCurrentPathType);
        for (var nonObstacleCarsMask = mNearbyCarsMask & ~possibleObstaclesMask;
            nonObstacleCarsMask != 0;
            nonObstacleCarsMask &= nonObstacleCarsMask - 1)
            mDistancesToCars[BitOperations.TrailingZeroCount(nonObstacleCarsMask)] = float.MaxValue;

        // Finds the nearest car ahead and the nearest car behind. Distances to cars behind are
        // negative. If the bits of a distance are read as an unsigned integer, each negative
        // distance is higher than all positive ones. So the lowest integer belongs to the
        // nearest car ahead. With all signs reversed, it belongs to the nearest car behind.
        var signBits = Vector256.Create(0x80000000);
        var slots = Vector256.Create(1u, 2, 4, 8, 16, 32, 64, 128);
        var length = Vector256.Create(mCurrentPath.data.length);
        var own = Vector256.Create(mCurrentPath.racingLinePosition.pathDistance);
        var infiniteDistance = Vector256.Create(float.MaxValue);
        Vector256<uint> nearestDistanceAhead = infiniteDistance.AsUInt32(),
            nearestDistanceBehind = nearestDistanceAhead;
        var distances = ToVectors(mDistancesToCars);
        var places = ToVectors(mCarTrackPositions.distancesAlongPath);
        for (var i = 0; i < distances.Length && i < places.Length; i++)
        {
            var arePossibleObstacles = Vector256
                .Equals(Vector256.Create(possibleObstaclesMask >> i * Vector256<float>.Count) & slots, slots)
                .AsSingle();
            var distance = GetDistancesShorterWayRound(places[i] - own, length);
            distances[i] = Vector256.ConditionalSelect(arePossibleObstacles, distance, distances[i]);

            var bits = Vector256.ConditionalSelect(arePossibleObstacles, distance, infiniteDistance).AsUInt32();
            nearestDistanceAhead = Vector256.Min(nearestDistanceAhead, bits);
            nearestDistanceBehind = Vector256.Min(nearestDistanceBehind, bits ^ signBits);
        }
        float ahead = GetMinElementAsFloat(nearestDistanceAhead), behind = GetMinElementAsFloat(nearestDistanceBehind);
        mNearestObstacleDistance = SimMathf.Min(ahead, behind);
        mCarsInTheWayMask = mNearbyCarsMask & (FindMaskOfCarsCloserThan(kAlongsideDistance)
            | FindMaskOfCarsFurtherAheadThan(-kAlongsideDistance)
            & (mCarsInOvertakeReachMask | mCarTrackPositions.carsEnteringOrLeavingPitsMask));

        // Writes these fields only when they change, which is rare,
        // because writing a reference takes longer than comparing it.
        var vehicleAhead = FindCarAtExactDistance(ahead, possibleObstaclesMask);
        var vehicleBehind = FindCarAtExactDistance(-behind, possibleObstaclesMask);
        if (vehicleAheadOnPath != vehicleAhead) vehicleAheadOnPath = vehicleAhead;
        if (vehicleBehindOnPath != vehicleBehind) vehicleBehindOnPath = vehicleBehind;
    }

    /// <summary>
    /// Converts distances along a lap to distances the shorter way round the circuit; positive if
    /// the other car is ahead. Distances of less than a tenth of a millimetre become 0.
    /// </summary>
    private static Vector256<float> GetDistancesShorterWayRound(Vector256<float> distance, Vector256<float> length)
    {
        var size = Vector256.Abs(distance);
        var distanceOtherWayRound = length - size;
        var areAtSamePosition = Vector256.LessThanOrEqual(size, Vector256.Create(0.0001f));
        var shorterDistance = Vector256.ConditionalSelect(Vector256.LessThan(distanceOtherWayRound, size),
            Vector256.CopySign(distanceOtherWayRound, -distance), distance);
        return Vector256.AndNot(shorterDistance, areAtSamePosition);
    }

    private static float GetMinElementAsFloat(Vector256<uint> bits)
    {
        var lowestValues = Vector128.Min(bits.GetLower(), bits.GetUpper());
        lowestValues = Vector128.Min(lowestValues, Vector128.Shuffle(lowestValues, Vector128.Create(2u, 3, 0, 1)));
        lowestValues = Vector128.Min(lowestValues, Vector128.Shuffle(lowestValues, Vector128.Create(1u, 0, 3, 2)));
        return lowestValues.AsSingle().ToScalar();
    }

    private static Span<Vector256<float>> ToVectors(float[] values) =>
        MemoryMarshal.Cast<float, Vector256<float>>(values.AsSpan());

    private Vehicle? FindCarAtExactDistance(float distance, uint candidateCarsMask)
    {
        if (SimMathf.Abs(distance) == float.MaxValue) return null;
        var wantedDistance = Vector256.Create(distance);
        var foundCarsMask = 0u;
        var distances = ToVectors(mDistancesToCars);
        for (var i = 0; i < distances.Length; i++)
            foundCarsMask |=
                CarTrackPositions.ConvertVectorToCarsMask(Vector256.Equals(distances[i], wantedDistance), i);
        return GetNearbyObstacle(BitOperations.TrailingZeroCount(foundCarsMask & candidateCarsMask));
    }

    private uint FindMaskOfCarsCloserThan(float distance)
    {
        var limit = Vector256.Create(distance);
        var foundCarsMask = 0u;
        var distances = ToVectors(mDistancesToCars);
        for (var i = 0; i < distances.Length; i++)
            foundCarsMask |=
                CarTrackPositions.ConvertVectorToCarsMask(Vector256.LessThan(Vector256.Abs(distances[i]), limit), i);
        return foundCarsMask;
    }

    private uint FindMaskOfCarsFurtherAheadThan(float distance)
    {
        var limit = Vector256.Create(distance);
        var foundCarsMask = 0u;
        var distances = ToVectors(mDistancesToCars);
        for (var i = 0; i < distances.Length; i++)
            foundCarsMask |= CarTrackPositions.ConvertVectorToCarsMask(Vector256.GreaterThan(distances[i], limit), i);
        return foundCarsMask;
    }

    public bool CalculateIsInOvertakeZoneOf(Vehicle vehicleAhead, GateInfo lastPassedGate, float ownSessionTimeAtGate)
    {
        var distance = GetPathDistanceToVehicle(vehicleAhead);
        if (!IsOnComparablePath(vehicleAhead) || distance <= 0) return false;

        var session = mRace.sessionManager;
        if (session.hasSessionEnded) return false;
        if (session.sessionType == SessionDetails.SessionType.Race)
            return ownSessionTimeAtGate < float.MaxValue
                && lastPassedGate.GetTimeGapBetweenVehicles(ownSessionTimeAtGate, vehicleAhead) < MaxAttackGapSeconds;

        const float maxCatchUpSeconds = 0.5f, maxDistanceInCarLengths = 6;
        if (vehicleAhead.pathController.IsOnStraight() && vehicleAhead.speed < mVehicle.speed
            && (distance - VehicleConstants.vehicleLength) / (mVehicle.speed - vehicleAhead.speed) < maxCatchUpSeconds)
            return true;
        return distance < maxDistanceInCarLengths * VehicleConstants.vehicleLength;
    }

    private static bool ContainsCar(uint carsMask, Vehicle vehicle) =>
        (carsMask >> vehicle.pathController.mSlot & 1) != 0;
}
