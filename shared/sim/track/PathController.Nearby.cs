namespace VLTShared;

// The cars around this one, and how it stands to each of them.
public partial class PathController
{
    /// <summary>Where this car is, seen from another.</summary>
    public enum PathPosition { NotOnComparablePath, Behind, Ahead, Beside }

    /// <summary>Cars this many gates away still count as near.</summary>
    private const int NearbyGates = 10;

    /// <summary>A car within this time of the one ahead may attack it, in seconds.</summary>
    private const float AttackGap = 1.5f;

    private const float kAlongside = 8f;
    private const float kPullOutDistance = 40f;
    private const uint kSign = 0x80000000;

    /// <summary>The key of the largest distance, which stands for a car on another path.</summary>
    private const ulong kNobody = 0x7F7FFFFFul << 8;

    // The safety car's id is that of the first race car, so it has a slot of its own behind them.
    private const int Slots = VehicleManager.maxVehicleCount + 1;

    public Vehicle? vehicleAheadOnPath, vehicleBehindOnPath;

    /// <summary>
    /// What a car shows the others of its place. All of them lie together, because each car looks at its neighbours in
    /// every step.
    /// </summary>
    internal struct Place
    {
        public Vehicle vehicle;
        public PathType pathType;
        public int gate, trackGate;
        public float distance;

        /// <summary>Nobody keeps a distance to it: it has finished, gives way or limps.</summary>
        public bool isIgnored;

        public readonly bool isCrossing => pathType is PathType.PitlaneEntry or PathType.PitlaneExit;
    }

    /// <summary>How this car stands to another one.</summary>
    private struct Neighbour
    {
        public float distance;
        public PathPosition position;
        public bool isOnComparablePath, isInOvertakeZone;
    }

    private Place[] mPlaces = null!;
    private readonly int[] mNearbySlots = new int[Slots];
    private int mNearbyObstacleCount;
    private int mNotClear;
    private float mNearestDistance;
    private readonly Neighbour[] mNeighbours = new Neighbour[Slots];
    private int mSlot;

    internal static Place[] CreatePlaces() => new Place[Slots];

    public Vehicle GetNearbyObstacle(int index) => mPlaces[mNearbySlots[index]].vehicle;
    public int GetNearbyObstacleCount() => mNearbyObstacleCount;

    /// <summary>The obstacles that matter to where this car drives, a bit for each.</summary>
    internal int nearbyObstaclesInTheWay => mNotClear;

    /// <summary>Metres to the nearest of them, ahead or behind.</summary>
    internal float distanceToNearestObstacle => mNearestDistance;

    internal bool IsNearbyObstacleOnTrack(int index) => mNeighbours[mNearbySlots[index]].isOnComparablePath;
    internal bool IsNearbyObstacleIgnored(int index) => mPlaces[mNearbySlots[index]].isIgnored;
    internal bool IsNearbyObstacleBehind(int index) => mNeighbours[mNearbySlots[index]].distance <= 0f;
    internal bool IsNearbyObstacleBeyond(int index, float reach) => SimMathf.Abs(mNeighbours[mNearbySlots[index]].distance) > reach;

    /// <summary>Metres along the path, positive when the other car is ahead.</summary>
    public float GetPathDistanceToVehicle(Vehicle vehicle) => mNeighbours[vehicle.pathController.mSlot].distance;

    public bool IsBehindVehicle(Vehicle vehicle) => Relation(vehicle) == PathPosition.Behind;
    public bool IsAheadOfVehicle(Vehicle vehicle) => Relation(vehicle) == PathPosition.Ahead;
    public bool IsBesideVehicle(Vehicle vehicle) => Relation(vehicle) == PathPosition.Beside;
    public bool IsOnComparablePath(Vehicle vehicle) => mNeighbours[vehicle.pathController.mSlot].isOnComparablePath;
    public bool IsInOvertakeZoneOf(Vehicle vehicle) => mNeighbours[vehicle.pathController.mSlot].isInOvertakeZone;

    /// <summary>So close that they would touch on the same line.</summary>
    public bool IsAlongsideVehicle(Vehicle vehicle) =>
        IsOnComparablePath(vehicle) && SimMathf.Abs(GetPathDistanceToVehicle(vehicle)) < kAlongside;

    /// <summary>
    /// Leaving the line pays on a straight and close behind the other car. In a corner whoever is not alongside by then
    /// tucks in again.
    /// </summary>
    public bool CanPullOutBehind(Vehicle vehicle)
    {
        var distance = GetPathDistanceToVehicle(vehicle);
        return SimMathf.Abs(distance) < kAlongside || distance > 0f && distance < kPullOutDistance && IsOnStraight();
    }

    public void FindNearbyObstacles()
    {
        for (var i = 0; i < mNearbyObstacleCount; i++)
        {
            // The distance stays: whoever comes near again is judged by it until the new one is known.
            ref var neighbour = ref mNeighbours[mNearbySlots[i]];
            neighbour.position = PathPosition.NotOnComparablePath;
            neighbour.isOnComparablePath = neighbour.isInOvertakeZone = false;
        }
        mNearbyObstacleCount = 0;

        var gate = mCurrentPath.previousGateId;
        var gateInfo = mRace.sessionManager.GetGateTimer(gate);
        var ownTime = gateInfo.GetVehicleSessionTime(mVehicle);
        var data = mCurrentPath.data;
        var min = PathUtility.CalculatePathIndex(gate - NearbyGates, data.gateCount, data.type);
        var max = PathUtility.CalculatePathIndex(gate + NearbyGates, data.gateCount, data.type);

        var cars = mRace.vehicleManager;
        for (var slot = 0; slot < cars.vehicleCount; slot++)
        {
            // Most are elsewhere on the lap, which their places tell without a look at the cars.
            ref var place = ref mPlaces[slot];
            if (!IsNear(place, min, max) || !ShouldAddObstacle(place.vehicle, min, max)) continue;
            mNearbySlots[mNearbyObstacleCount++] = slot;
            var car = place.vehicle;
            if (!CalculateIsOnComparablePath(car)) continue;

            ref var neighbour = ref mNeighbours[slot];
            neighbour.isOnComparablePath = true;
            neighbour.position =
                SimMathf.Abs(neighbour.distance) < VehicleConstants.vehicleLength ? PathPosition.Beside
                : neighbour.distance < 0 ? PathPosition.Ahead
                : PathPosition.Behind;
            if (neighbour.position == PathPosition.Behind)
                neighbour.isInOvertakeZone = CalculateIsInOvertakeZoneOf(car, gateInfo, ownTime);
        }

        if (mRace.sessionManager.flag == SessionManager.Flag.SafetyCar && cars.safetyVehicle is { } safetyCar
            && ShouldAddObstacle(safetyCar, min, max))
            mNearbySlots[mNearbyObstacleCount++] = safetyCar.pathController.mSlot;

        UpdateDistancesToObstacles();
    }

    private void TellPlace()
    {
        ref var place = ref mPlaces[mSlot];
        place.pathType = mCurrentPathType;
        place.gate = mCurrentPath.previousGateId;
        place.trackGate = mPath[(int)PathType.Track].previousGateId;
        place.distance = mCurrentPath.racingLinePosition.pathDistance;
        TellWhetherIgnored();
    }

    internal void TellWhetherIgnored() => mPlaces[mSlot].isIgnored =
        !mVehicle.GetEligableForPathStateAvoidance() || mVehicle.mPerformance.IsExperiencingCriticalIssue();

    public bool ShouldAddObstacle(Vehicle obstacle, int minGateID, int maxGateID)
    {
        if (obstacle == mVehicle) return false;

        var other = obstacle.pathController;
        if (!IsNear(mPlaces[other.mSlot], minGateID, maxGateID)) return false;
        return other.mCar is not { } car || !car.IsInvisibleBot() && !car.timer.hasSeenChequeredFlag;
    }

    private bool IsNear(in Place place, int minGateID, int maxGateID)
    {
        var crossing = IsCrossing(place);
        return (crossing || place.pathType == mCurrentPathType)
            && PathUtility.IsGateInBetweenOthersInclusive(minGateID, maxGateID, crossing ? place.trackGate : place.gate);
    }

    public void UpdateDistancesToObstacles()
    {
        if (mNearbyObstacleCount == 0)
        {
            mNotClear = 0;
            vehicleAheadOnPath = vehicleBehindOnPath = null;
            return;
        }

        // Cars come in any order, so a branch for each would be guessed wrong half of the time. The bits of positive numbers sort
        // like the numbers, and those of negative ones lie above them: the nearest car has the smallest key.
        ulong nearestAhead = kNobody, nearestBehind = kNobody;
        var notClear = 0;
        var length = mCurrentPath.data.length;
        var own = mCurrentPath.racingLinePosition.pathDistance;
        for (var i = 0; i < mNearbyObstacleCount; i++)
        {
            var slot = mNearbySlots[i];
            ref var place = ref mPlaces[slot];
            ref var neighbour = ref mNeighbours[slot];
            var distance = neighbour.distance = CalculatePathDistanceToVehicle(own, place, length);
            var bits = BitConverter.SingleToUInt32Bits(distance);
            nearestAhead = Math.Min(nearestAhead, (ulong)bits << 8 | (uint)i);
            nearestBehind = Math.Min(nearestBehind, (ulong)(bits ^ kSign) << 8 | (uint)i);
            var isInTheWay = distance > -kAlongside & (distance < kAlongside | neighbour.isInOvertakeZone | place.isCrossing);
            notClear |= (isInTheWay ? 1 : 0) << i;
        }
        mNotClear = notClear;
        mNearestDistance = BitConverter.UInt32BitsToSingle((uint)(Math.Min(nearestAhead, nearestBehind) >> 8));

        // Written only when it changes: most of the time the same cars are around.
        var vehicleAhead = nearestAhead < kNobody ? GetNearbyObstacle((byte)nearestAhead) : null;
        var vehicleBehind = nearestBehind < kNobody ? GetNearbyObstacle((byte)nearestBehind) : null;
        if (vehicleAheadOnPath != vehicleAhead) vehicleAheadOnPath = vehicleAhead;
        if (vehicleBehindOnPath != vehicleBehind) vehicleBehindOnPath = vehicleBehind;
    }

    /// <summary>The shorter way round the lap, positive when the other car is ahead.</summary>
    private float CalculatePathDistanceToVehicle(float own, in Place other, float pathLength)
    {
        if (other.pathType != mCurrentPathType && !IsCrossing(other)) return float.MaxValue;

        var its = other.distance;
        var difference = SimMathf.Abs(own - its);
        if (difference > 0.0001f && difference < pathLength - difference) return its - own;
        if (difference <= 0.0001f) return 0;

        var around = pathLength - difference;
        if (own > its) return difference < around ? -difference : around;
        return difference > around ? -around : difference;
    }

    public bool CalculateIsOnComparablePath(Vehicle vehicle) =>
        mCurrentPathType == PathType.Track && vehicle.pathController.mCurrentPathType == PathType.Track;

    public bool CalculateIsInOvertakeZoneOf(Vehicle vehicleAhead, GateInfo gateInfo, float ownGateTime)
    {
        ref var neighbour = ref mNeighbours[vehicleAhead.pathController.mSlot];
        var distance = neighbour.distance;
        if (!neighbour.isOnComparablePath || distance <= 0) return false;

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

    /// <summary>Cars leaving for or coming from the pits are still in the way on the track.</summary>
    private bool IsCrossing(in Place other) => mCurrentPathType == PathType.Track && other.isCrossing;

    private PathPosition Relation(Vehicle vehicle) => mNeighbours[vehicle.pathController.mSlot].position;

    private static int SlotOf(Vehicle vehicle) => vehicle is RacingVehicle ? vehicle.id : VehicleManager.maxVehicleCount;
}
