using System.Numerics;
using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace VLTShared;

// Finds the cars near this one: which are ahead, behind, beside it or in its way.
public partial class PathController
{
    /// <summary>The largest distance, in gates, at which another car counts as near.</summary>
    private const int NearbyGates = 10;

    /// <summary>The largest gap, in seconds, at which a car may attack the one ahead.</summary>
    private const float AttackGap = 1.5f;

    private const float kAlongside = 8f;
    private const float kPullOutDistance = 40f;

    public Vehicle? vehicleAheadOnPath, vehicleBehindOnPath;

    private CarPositionTable mPositions = null!;
    private int mSlot;
    private PathType mToldPath;

    /// <summary>The distance along the path to each car, in metres; positive if that car is ahead. Only up to date for cars that are near.</summary>
    private readonly float[] mDistances = new float[CarPositionTable.SlotCount];
    private float mNearestDistance;

    // Sets of cars, with a bit for each slot. A car's own slot is never set.
    private uint mNearby, mOnComparablePath, mBehind, mAhead, mBeside, mInOvertakeZoneOf, mInTheWay;

    public Vehicle GetNearbyObstacle(int slot) => mPositions.vehicles[slot];

    public int GetNearbyObstacleCount() => BitOperations.PopCount(mNearby);

    /// <summary>The obstacles in this car's way, as a set of slots.</summary>
    internal uint nearbyObstaclesInTheWay => mInTheWay;

    /// <summary>The distance to the nearest obstacle, ahead or behind, in metres.</summary>
    internal float distanceToNearestObstacle => mNearestDistance;

    /// <summary>The distance along the path to another car in metres; positive if that car is ahead.</summary>
    public float GetPathDistanceToVehicle(Vehicle vehicle) => mDistances[vehicle.pathController.mSlot];

    public bool IsBehindVehicle(Vehicle vehicle) => Has(mBehind, vehicle);
    public bool IsAheadOfVehicle(Vehicle vehicle) => Has(mAhead, vehicle);
    public bool IsBesideVehicle(Vehicle vehicle) => Has(mBeside, vehicle);
    public bool IsOnComparablePath(Vehicle vehicle) => Has(mOnComparablePath, vehicle);
    public bool IsInOvertakeZoneOf(Vehicle vehicle) => Has(mInOvertakeZoneOf, vehicle);

    /// <summary>Whether the two cars are so close that they would touch if they were on the same line.</summary>
    public bool IsAlongsideVehicle(Vehicle vehicle) =>
        IsOnComparablePath(vehicle) && SimMathf.Abs(GetPathDistanceToVehicle(vehicle)) < kAlongside;

    /// <summary>
    /// Whether the car should leave the racing line to overtake: on a straight, close behind
    /// the other car. In a corner, a car that isn't alongside yet returns to the line.
    /// </summary>
    public bool CanPullOutBehind(Vehicle vehicle)
    {
        var distance = GetPathDistanceToVehicle(vehicle);
        return SimMathf.Abs(distance) < kAlongside || distance > 0f && distance < kPullOutDistance && IsOnStraight();
    }

    /// <summary>The cars on the track to which this car keeps its distance, as a set of slots.</summary>
    internal uint FindCarsToMind(float reach)
    {
        // While overtaking is forbidden, even a car that is only a metre ahead must not be passed.
        var cars = (mRace.sessionManager.isOvertakingForbidden ? mOnComparablePath & FindFurtherAheadThan(0f) : mBehind) & FindCloserThan(reach);
        // Counts only cars whose slot comes before that of the first ignored car.
        var ignored = mOnComparablePath & mPositions.ignored;
        return cars & (ignored & 0 - ignored) - 1;
    }

    public void FindNearbyObstacles()
    {
        var gate = mCurrentPath.previousGateId;
        var data = mCurrentPath.data;
        var min = PathUtility.CalculatePathIndex(gate - NearbyGates, data.gateCount, data.type);
        var max = PathUtility.CalculatePathIndex(gate + NearbyGates, data.gateCount, data.type);

        mNearby = 0;
        for (var near = mPositions.FindMeeting(mCurrentPathType, min, max); near != 0; near &= near - 1)
            if (ShouldAddObstacle(GetNearbyObstacle(BitOperations.TrailingZeroCount(near)))) mNearby |= near & 0 - near;

        // The cars ahead, beside and behind are found by the distances of the last step. For a car that has just come near, these can be older.
        mOnComparablePath = mCurrentPathType == PathType.Track
            ? mNearby & mPositions.FindOn(PathType.Track) & ~(1u << CarPositionTable.SafetyCarSlot)
            : 0;
        mBeside = mOnComparablePath & FindCloserThan(VehicleConstants.vehicleLength);
        mBehind = mOnComparablePath & ~mBeside & FindFurtherAheadThan(0f);
        mAhead = mOnComparablePath & ~mBeside & ~mBehind;

        mInOvertakeZoneOf = 0;
        var gateInfo = mRace.sessionManager.GetGateTimer(gate);
        var ownTime = gateInfo.GetVehicleSessionTime(mVehicle);
        for (var ahead = mBehind; ahead != 0; ahead &= ahead - 1)
            if (CalculateIsInOvertakeZoneOf(GetNearbyObstacle(BitOperations.TrailingZeroCount(ahead)), gateInfo, ownTime))
                mInOvertakeZoneOf |= ahead & 0 - ahead;

        UpdateDistancesToObstacles();
    }

    /// <summary>Whether another car counts as an obstacle: the safety car while it leads the field, and race cars until they have finished.</summary>
    private bool ShouldAddObstacle(Vehicle vehicle)
    {
        if (vehicle == mVehicle) return false;
        return vehicle is RacingVehicle car
            ? !car.IsInvisibleBot() && !car.timer.hasSeenChequeredFlag
            : mRace.sessionManager.flag == SessionManager.Flag.SafetyCar;
    }

    private void UpdatePositionTable()
    {
        if (mToldPath != mCurrentPathType) mPositions.TellPath(mSlot, mToldPath, mToldPath = mCurrentPathType);
        mPositions.Tell(mSlot, mCurrentPath.previousGateId, mPath[(int)PathType.Track].previousGateId,
            mCurrentPath.racingLinePosition.pathDistance);
        UpdateIgnored();
    }

    internal void UpdateIgnored() => mPositions.TellWhetherIgnored(mSlot,
        !mVehicle.GetEligableForPathStateAvoidance() || mVehicle.mPerformance.IsExperiencingCriticalIssue());

    public void UpdateDistancesToObstacles()
    {
        if (mNearby == 0)
        {
            mInTheWay = 0;
            vehicleAheadOnPath = vehicleBehindOnPath = null;
            return;
        }

        var meeting = mNearby & mPositions.FindMeeting(mCurrentPathType);
        for (var gone = mNearby & ~meeting; gone != 0; gone &= gone - 1)
            mDistances[BitOperations.TrailingZeroCount(gone)] = float.MaxValue;

        // Read as integers, positive floats keep their order and negative ones come after them. So the
        // nearest car ahead has the lowest value, and with the signs reversed the nearest car behind.
        var signs = Vector256.Create(0x80000000);
        var slots = Vector256.Create(1u, 2, 4, 8, 16, 32, 64, 128);
        var length = Vector256.Create(mCurrentPath.data.length);
        var own = Vector256.Create(mCurrentPath.racingLinePosition.pathDistance);
        var nobody = Vector256.Create(float.MaxValue);
        Vector256<uint> nearestAhead = nobody.AsUInt32(), nearestBehind = nearestAhead;
        var distances = Vectors(mDistances);
        var places = Vectors(mPositions.distances);
        for (var i = 0; i < distances.Length && i < places.Length; i++)
        {
            var isMeeting = Vector256.Equals(Vector256.Create(meeting >> i * Vector256<float>.Count) & slots, slots).AsSingle();
            var distance = ShorterWayRound(places[i] - own, length);
            distances[i] = Vector256.ConditionalSelect(isMeeting, distance, distances[i]);

            var bits = Vector256.ConditionalSelect(isMeeting, distance, nobody).AsUInt32();
            nearestAhead = Vector256.Min(nearestAhead, bits);
            nearestBehind = Vector256.Min(nearestBehind, bits ^ signs);
        }
        float ahead = Lowest(nearestAhead), behind = Lowest(nearestBehind);
        mNearestDistance = SimMathf.Min(ahead, behind);
        mInTheWay = mNearby & (FindCloserThan(kAlongside)
            | FindFurtherAheadThan(-kAlongside) & (mInOvertakeZoneOf | mPositions.crossing));

        // Writes these fields only when they change, which is rare,
        // because writing a reference takes longer than comparing it.
        var vehicleAhead = FindAt(ahead, meeting);
        var vehicleBehind = FindAt(-behind, meeting);
        if (vehicleAheadOnPath != vehicleAhead) vehicleAheadOnPath = vehicleAhead;
        if (vehicleBehindOnPath != vehicleBehind) vehicleBehindOnPath = vehicleBehind;
    }

    /// <summary>
    /// Converts distances on a lap to the shorter way round; positive if the
    /// other car is ahead. Cars within a tenth of a millimetre count as level.
    /// </summary>
    private static Vector256<float> ShorterWayRound(Vector256<float> distance, Vector256<float> length)
    {
        var size = Vector256.Abs(distance);
        var around = length - size;
        var isLevel = Vector256.LessThanOrEqual(size, Vector256.Create(0.0001f));
        var shorter = Vector256.ConditionalSelect(Vector256.LessThan(around, size), Vector256.CopySign(around, -distance), distance);
        return Vector256.AndNot(shorter, isLevel);
    }

    private static float Lowest(Vector256<uint> bits)
    {
        var half = Vector128.Min(bits.GetLower(), bits.GetUpper());
        half = Vector128.Min(half, Vector128.Shuffle(half, Vector128.Create(2u, 3, 0, 1)));
        half = Vector128.Min(half, Vector128.Shuffle(half, Vector128.Create(1u, 0, 3, 2)));
        return half.AsSingle().ToScalar();
    }

    private static Span<Vector256<float>> Vectors(float[] values) => MemoryMarshal.Cast<float, Vector256<float>>(values.AsSpan());

    private Vehicle? FindAt(float distance, uint cars)
    {
        if (SimMathf.Abs(distance) == float.MaxValue) return null;
        var wanted = Vector256.Create(distance);
        var found = 0u;
        var distances = Vectors(mDistances);
        for (var i = 0; i < distances.Length; i++) found |= CarPositionTable.ToSet(Vector256.Equals(distances[i], wanted), i);
        return GetNearbyObstacle(BitOperations.TrailingZeroCount(found & cars));
    }

    private uint FindCloserThan(float distance)
    {
        var limit = Vector256.Create(distance);
        var found = 0u;
        var distances = Vectors(mDistances);
        for (var i = 0; i < distances.Length; i++) found |= CarPositionTable.ToSet(Vector256.LessThan(Vector256.Abs(distances[i]), limit), i);
        return found;
    }

    private uint FindFurtherAheadThan(float distance)
    {
        var limit = Vector256.Create(distance);
        var found = 0u;
        var distances = Vectors(mDistances);
        for (var i = 0; i < distances.Length; i++) found |= CarPositionTable.ToSet(Vector256.GreaterThan(distances[i], limit), i);
        return found;
    }

    public bool CalculateIsInOvertakeZoneOf(Vehicle vehicleAhead, GateInfo gateInfo, float ownGateTime)
    {
        var distance = GetPathDistanceToVehicle(vehicleAhead);
        if (!IsOnComparablePath(vehicleAhead) || distance <= 0) return false;

        var session = mRace.sessionManager;
        if (session.hasSessionEnded) return false;
        if (session.sessionType == SessionDetails.SessionType.Race)
            return ownGateTime < float.MaxValue
                && gateInfo.GetTimeGapBetweenVehicles(ownGateTime, vehicleAhead) < AttackGap;

        const float closingTime = 0.5f, closeInLengths = 6;
        if (vehicleAhead.pathController.IsOnStraight() && vehicleAhead.speed < mVehicle.speed
            && (distance - VehicleConstants.vehicleLength) / (mVehicle.speed - vehicleAhead.speed) < closingTime) return true;
        return distance < closeInLengths * VehicleConstants.vehicleLength;
    }

    private static bool Has(uint cars, Vehicle vehicle) => (cars >> vehicle.pathController.mSlot & 1) != 0;
}
