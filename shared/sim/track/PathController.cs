using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace VLTShared;

/// <summary>
/// Tracks a car's path, the gates that it has passed and its offset from the racing
/// line, and raises the race's events when it passes a gate. It does not move the car.
/// </summary>
public partial class PathController
{
    public enum PathType
    {
        Track, Pitlane, PitlaneEntry, PitlaneExit, PitboxEntry, PitboxExit, GarageEntry, GarageExit, CrashLane, Count,
    }

    /// <summary>
    /// One of the paths that a car can take, such as the track or the pit lane, and the car's position on it.
    /// </summary>
    public sealed class Path
    {
        public PathType pathType;
        public Vehicle vehicle = null!;
        public int crashPathID;

        /// <summary>The gates before and after the car, cached because every simulation step reads them.</summary>
        public PathData.Gate? previousGate { get; private set; }
        public PathData.Gate? nextGate { get; private set; }
        public PathSpline.SplinePosition racingLinePosition = new() { id = -1 };

        /// <summary>Offset from the racing line in path widths, positive to the right.</summary>
        public float pathSpace;

        private PathData? mData;
        private int mPreviousGateId = -1, mNextGateId = -1;
        private PathSpline.SplinePosition mCenterLinePosition = new() { id = -1 };
        private bool mIsCenterLinePositionOutdated;

        public int previousGateId
        {
            get => mPreviousGateId;
            set => previousGate = (mPreviousGateId = value) < 0 ? null : data.gates[value];
        }

        public int nextGateId
        {
            get => mNextGateId;
            set => nextGate = (mNextGateId = value) < 0 ? null : data.gates[value];
        }

        public PathData data
        {
            get => mData ??= FindPathData();
            internal set => mData = value;
        }

        /// <summary>
        /// The car's position on the centre line. Only calculated on demand, because cars steer by the racing line.
        /// </summary>
        public ref readonly PathSpline.SplinePosition centerLinePosition
        {
            get
            {
                if (mIsCenterLinePositionOutdated) UpdatePositionOnCenterLine();
                return ref mCenterLinePosition;
            }
        }

        public void CopyPath(Path other)
        {
            pathType = other.pathType;
            vehicle = other.vehicle;
            mData = other.mData;
        }

        public void UpdateClosestCrashLane(int crashLaneIndex)
        {
            if (pathType != PathType.CrashLane) return;
            mData = vehicle.race.circuitScene.GetRandomCrashLane(out crashPathID, vehicle, crashLaneIndex)!.data;
        }

        internal void ResetPositions()
        {
            racingLinePosition.id = -1;
            mCenterLinePosition.id = -1;
        }

        internal void OnMoved() => mIsCenterLinePositionOutdated = true;

        private void UpdatePositionOnCenterLine()
        {
            mIsCenterLinePositionOutdated = false;
            var gate = previousGate!;
            var positionOnRacingLine = racingLinePosition;
            data.centerLineSpline.FindSplinePositionForPoint(
                positionOnRacingLine.position, gate.centerLineStart, gate.centerLineEnd, ref mCenterLinePosition,
                mCenterLinePosition.id);

            // Move the centre-line position along the road until it is level with the position on the racing line.
            var distanceAlongRoad = SimVector3.Dot(positionOnRacingLine.position - mCenterLinePosition.position,
                positionOnRacingLine.forward);
            mCenterLinePosition.position += positionOnRacingLine.forward * distanceAlongRoad;
            mCenterLinePosition.forward = positionOnRacingLine.forward;
            mCenterLinePosition.right = positionOnRacingLine.right;
        }

        private PathData FindPathData()
        {
            var race = vehicle.race;
            var circuit = race.circuitScene;
            switch (pathType)
            {
                case PathType.Track:
                    var layout = race.sessionManager.eventDetails.circuit.trackLayout;
                    if (circuit.trackLayout != layout) circuit.SetTrackLayout(layout, false);
                    return circuit.GetTrackPath().data;
                case PathType.Pitlane:
                    return circuit.pitlanePath.data;
                case PathType.PitlaneEntry:
                    return circuit.pitlaneEntryPath.data;
                case PathType.PitlaneExit:
                    return circuit.pitlaneExitPath.data;
                case PathType.CrashLane:
                    return circuit.GetRandomCrashLane(out crashPathID, vehicle, -1)?.data
                        ?? throw new InvalidOperationException("This circuit has no crash lane.");
            }

            var garage = vehicle is RacingVehicle car
                ? circuit.GetTeamPitGarage(car.driver.GetTeam()!)!
                : circuit.GetGarageForSafetyCar();
            return pathType switch
            {
                PathType.PitboxEntry => garage.pitboxEntryPath.data,
                PathType.PitboxExit => garage.pitboxExitPath.data,
                PathType.GarageEntry => garage.GetGarageEntryForVehicle(vehicle).data,
                PathType.GarageExit => garage.GetGarageExitForVehicle(vehicle).data,
                _ => throw new ArgumentOutOfRangeException(nameof(pathType), pathType, null),
            };
        }
    }

    private readonly Path[] mPath = new Path[(int)PathType.Count];

    /// <summary>
    /// The next gate of the track that a car in the pit lane has to pass. Each
    /// gate counts once, whether the car passes it on the track or beside it.
    /// </summary>
    private int mNextTrackGateWhileInPits = -1;
    private Vehicle mVehicle = null!;
    private RacingVehicle? mCar;
    private RaceManager mRace = null!;
    private Path mCurrentPath = null!;
    private PathType mCurrentPathType;
    private int mCurrentPathTypeInt = -1;
    private int mNextBrakingGateId = -1;
    private float mDistanceSinceLastGate;

    public Vehicle vehicle => mVehicle;
    public PathType currentPathType => mCurrentPathType;
    public PathData.Gate? nextBrakingGate =>
        mNextBrakingGateId == -1 ? null : mCurrentPath.data.gates[mNextBrakingGateId];
    public ref readonly PathSpline.SplinePosition racingLinePosition => ref mCurrentPath.racingLinePosition;
    public ref readonly PathSpline.SplinePosition centerLinePosition => ref mCurrentPath.centerLinePosition;
    public float distanceSinceLastGate => mDistanceSinceLastGate;

    public void Start(Vehicle vehicle)
    {
        mVehicle = vehicle;
        mCar = vehicle as RacingVehicle;
        mRace = vehicle.race;
        mSlot = CarTrackPositions.GetSlot(vehicle);
        mCarTrackPositions = mRace.vehicleManager.carTrackPositions;
        mCarTrackPositions.Add(mSlot, vehicle);
        for (var type = 0; type < mPath.Length; type++)
            mPath[type] = new() { pathType = (PathType)type, vehicle = vehicle };
        SetCurrentPath(PathType.Track);
    }

    /// <summary>
    /// Switches the car to a path of this type and finds its position there. Also works for the current path.
    /// </summary>
    public void SetCurrentPath(PathType type)
    {
        if (mCurrentPathTypeInt == (int)PathType.Track && type != PathType.Track)
            mNextTrackGateWhileInPits = mPath[(int)PathType.Track].nextGateId;

        mCurrentPathType = type;
        mCurrentPathTypeInt = (int)type;
        var path = mCurrentPath = mPath[(int)type];
        UpdatePathToNearestGate(path, mVehicle.transform.position, null);
        if (path.nextGateId == -1)
        {
            path.previousGateId = path.data.gateCount - 2;
            path.nextGateId = path.data.gateCount - 1;
        }
        if (type == PathType.Track && mNextTrackGateWhileInPits >= 0)
        {
            // A car that comes back from the pits continues with the first gate that it hasn't passed yet.
            const int maxNextGateCorrection = 3;
            if (Math.Abs(CountTrackGatesUntil(path.nextGateId)) <= maxNextGateCorrection)
            {
                path.nextGateId = mNextTrackGateWhileInPits;
                path.previousGateId = PathUtility.WrapIndex(mNextTrackGateWhileInPits - 1, path.data.gateCount);
            }
            mNextTrackGateWhileInPits = -1;
        }

        if (path.nextGate!.gateType == PathData.GateType.BrakingZone)
            mNextBrakingGateId = path.nextGateId;
        else
            FindNextBrakingGate();

        path.ResetPositions();
        UpdatePathPositionData();
        FindNearbyObstacles();
        mVehicle.OnEnterPath();
    }

    public void SimulationUpdate()
    {
        mDistanceSinceLastGate += mVehicle.speed * GameTimer.baseSimulationDeltaTime;
        UpdateDistancesToObstacles();
        CheckForPassedGate();
    }

    public void UpdatePathPositionData()
    {
        CalculatePathPositionData(mCurrentPath, mVehicle.transform.position);
        StoreTrackPosition();
    }

    // Not inlined: inside its large caller, the compiler would no longer inline the vector operators.
    [MethodImpl(MethodImplOptions.NoInlining)]
    public static void CalculatePathPositionData(Path path, SimVector3 position)
    {
        var data = path.data;
        var gate = path.previousGate!;
        ref var positionOnRacingLine = ref path.racingLinePosition;
        data.racingLineSpline.FindSplinePositionForPoint(
            position, gate.racingLineStart, gate.racingLineEnd, ref positionOnRacingLine, positionOnRacingLine.id);
        path.OnMoved();

        // Removes the part of the offset along the racing line, because
        // <c>pathSpace</c> only says how far beside the line the car is.
        var offset = position - positionOnRacingLine.position;
        offset -= positionOnRacingLine.forward * SimVector3.Dot(offset, positionOnRacingLine.forward);
        var offsetInWidths = offset.magnitude / data.width;
        path.pathSpace = SimVector3.Dot(offset, positionOnRacingLine.right) < 0 ? -offsetInWidths : offsetInWidths;
    }

    public static void UpdatePathToNearestGate(Path path, SimVector3 position, Vehicle? vehicle)
    {
        CalculatePreviousAndNextGate(path, position, out var previous, out var next, vehicle);
        path.previousGateId = previous;
        path.nextGateId = next;
    }

    /// <param name="vehicle">
    /// If this car is in the pit lane, only the track beside the pit lane is searched. Null to search the whole path.
    /// </param>
    public static void CalculatePreviousAndNextGate(
        Path path, SimVector3 position, out int previous, out int next, Vehicle? vehicle)
    {
        if (path.pathType == PathType.Track && vehicle != null && vehicle.pathController.IsOnPitlanePath())
        {
            var circuit = vehicle.race.circuitScene;
            (previous, next) = FindGatesAround(
                path.data, position, circuit.pitlaneEntryTrackPathID, circuit.pitlaneExitTrackPathID);
        }
        else
        {
            (previous, next) = FindGatesAround(path.data, position);
        }
    }

    public static (int Previous, int Next) FindGatesAround(PathData path, SimVector3 position) =>
        FindGatesAround(path, position, 0, path.gates.Count - 1);

    /// <summary>
    /// Finds the gates before and after a position. Only searches the stretch
    /// from the first to the last given gate, which may cross the start line.
    /// </summary>
    public static (int Previous, int Next) FindGatesAround(PathData path, SimVector3 position, int first, int last)
    {
        var nearestGateId = first;
        var nearestSquaredDistance = float.MaxValue;
        var gates = CollectionsMarshal.AsSpan(path.gates);
        for (var i = first;; i = i + 1 < gates.Length ? i + 1 : 0)
        {
            var distance = (position - gates[i].position).sqrMagnitude;
            if (distance < nearestSquaredDistance)
            {
                nearestSquaredDistance = distance;
                nearestGateId = i;
            }
            if (i == last) break;
        }

        if (HasPassedGate(position, path.gates[nearestGateId]))
            return (nearestGateId, PathUtility.CalculatePathIndex(nearestGateId + 1, path.gates.Count, path.type));
        if (path.type == PathData.Type.Loop)
            return (PathUtility.WrapIndex(nearestGateId - 1, path.gates.Count), nearestGateId);
        return nearestGateId <= 1 ? (0, 1) : (nearestGateId - 1, nearestGateId);
    }

    public static int FindNextGate(Path path, int gateId) =>
        PathUtility.CalculatePathIndex(gateId + 1, path.data.gates.Count, path.data.type);

    public void FindNextBrakingGate() =>
        mNextBrakingGateId = mCurrentPath.data.FindNextGateOfType(GetNextGate(), PathData.GateType.BrakingZone)?.id
            ?? -1;

    public void EnterPitlane()
    {
        if (mCar != null && mRace.sessionManager.sessionType == SessionDetails.SessionType.Qualifying)
            mCar.timer.MarkCurrentLapAsInLap();
        SetCurrentPath(PathType.PitlaneEntry);
    }

    public void UpdateClosestCrashLane(int crashLaneIndex) =>
        GetPath(PathType.CrashLane).UpdateClosestCrashLane(crashLaneIndex);

    public Path GetPath(PathType type) => mPath[(int)type];
    public Path GetCurrentPath() => mCurrentPath;
    public PathData GetCurrentPathData() => mCurrentPath.data;
    public PathData GetPathData(PathType type) => mPath[(int)type].data;
    public PathData.Gate? GetPreviousGate() => mCurrentPath.previousGate;
    public PathData.Gate? GetNextGate() => mCurrentPath.nextGate;

    public bool IsOnPitlanePath() => mCurrentPathType is >= PathType.Pitlane and <= PathType.GarageExit;
    public bool IsOnGaragePath() => mCurrentPathType is PathType.GarageEntry or PathType.GarageExit;

    public bool IsPotentialObstacleToMainTrackPath() =>
        mCurrentPathType is PathType.PitlaneEntry or PathType.PitlaneExit;

    public float GetPathSpaceWidth(float width) => width / mCurrentPath.data.width;

    public SimVector3 ConvertPathSpaceToWorldSpace(Path path, float pathSpace) =>
        path.racingLinePosition.position + path.racingLinePosition.right * (path.data.width * pathSpace);

    public float GetDistanceAlongPath(PathType type)
    {
        var path = mPath[(int)type];
        var distance = path.racingLinePosition.pathDistance;
        // A car just past the start line counts as being at 0, although
        // its nearest point can still be at the end of the lap.
        return path.previousGateId == 0 && distance > path.data.racingLineSpline.length / 2 ? 0 : distance;
    }

    public float GetDistanceAlongPath01(PathType type) =>
        SimMathf.Clamp01(GetDistanceAlongPath(type) / mPath[(int)type].data.racingLineSpline.length);

    /// <summary>
    /// How far the car has raced, in metres, counted up to the gate in front of it. So the distance only grows
    /// when the car passes a gate. It doesn't grow at the last gate of a lap, but at the start line after it.
    /// </summary>
    public float GetRaceDistanceUsingGates()
    {
        var track = mPath[(int)PathType.Track];
        var distance = track.data.length * mCar!.timer.lap;
        if (mCar.timer.hasCrossedStartLine)
        {
            // In the pits, the track's next gate is the one beside the car, and can
            // fall back, for example when the car turns into its box.
            var gate = mNextTrackGateWhileInPits >= 0 ? mNextTrackGateWhileInPits : track.nextGateId;
            // If the next gate is the start line, whose ID is 0, uses the last gate of the lap instead.
            // With 0, the distance would drop by a whole lap until the car crosses the line.
            if (gate == 0) gate = track.data.gateCount - 1;
            distance += SimMathf.Clamp01((float)gate / track.data.gateCount) * track.data.length;
        }
        return distance;
    }

    public float GetRaceDistanceUsingGates01() =>
        GetCompletedRaceShare((float)mCurrentPath.nextGateId / mPath[(int)PathType.Track].data.gateCount);

    public float GetRaceDistanceTraveled01() =>
        SimMathf.Clamp01(GetCompletedRaceShare(GetDistanceAlongPath01(PathType.Track)));

    public bool IsInCorner() => GetPreviousGate()?.corner != null;
    public PathData.Corner? GetCurrentCorner() => GetPreviousGate()?.corner;
    public float GetCurrentCornerRadius() => GetPreviousGate()?.corner?.radius ?? 0;
    public bool IsOnStraight() => GetPreviousGate()?.straight != null;
    public PathData.Straight? GetCurrentStraight() => GetPreviousGate()?.straight;
    public bool IsInDraftingZone() => GetPreviousGate()?.distanceToCorner > MinDraftingDistanceToCorner;

    public bool IsOvertakeZoneOfCurrentStraight() =>
        GetPreviousGate() is { straight: { } straight } gate && gate.id != straight.startGateID
        && gate.distanceToCorner > MinDraftingDistanceToCorner;

    private const float MinDraftingDistanceToCorner = 100;

    private float GetCompletedRaceShare(float lapShare)
    {
        var laps = mRace.sessionManager.lapCount;
        var done = (float)Math.Min(mCar!.timer.lap, laps);
        if (mCar.timer.hasCrossedStartLine) done += SimMathf.Clamp01(lapShare);
        return done / laps;
    }

    private static bool HasPassedGate(SimVector3 position, PathData.Gate gate) =>
        SimVector3.Dot(position - gate.position, gate.normal) > 0;

    private void CheckForPassedGate()
    {
        int type;
        do
        {
            type = mCurrentPathTypeInt;
            var path = mCurrentPath;
            if (!HasPassedGate(mVehicle.transform.position, path.nextGate!)) break;

            FindNearbyObstacles();
            OnGatePassed(path);
            var next = FindNextGate(path, path.nextGateId);
            if (next == path.nextGateId) continue;
            path.previousGateId = path.nextGateId;
            path.nextGateId = next;
        }
        // If the car has just changed from the pit lane to the pit exit, checks the
        // exit's next gate at once, because the car may already have passed it.
        // After any other change of path, this waits until the next simulation step.
        while (mCurrentPathTypeInt > type);

        if (mCar != null && mCurrentPathTypeInt != (int)PathType.Track) UpdateLapProgressInPits(mCar);
    }

    /// <summary>
    /// Reports the track gates beside a car in the pits as passed, so that its lap and sector times continue.
    /// </summary>
    private void UpdateLapProgressInPits(RacingVehicle car)
    {
        if (mRace.sessionManager.sessionType != SessionDetails.SessionType.Race
            && !IsPotentialObstacleToMainTrackPath())
            return;
        if (car.behaviourManager.isOutOfRace) return;

        var track = mPath[(int)PathType.Track];
        var position = car.transform.position;
        var nextGateIdBeforeUpdate = track.nextGateId;
        UpdatePathToNearestGate(track, position, car);
        CalculatePathPositionData(track, position);
        var next = track.nextGateId;
        if (next == nextGateIdBeforeUpdate) return;

        for (var gates = CountTrackGatesUntil(next); gates > 0; gates--)
        {
            track.nextGateId = mNextTrackGateWhileInPits;
            mNextTrackGateWhileInPits = FindNextGate(track, mNextTrackGateWhileInPits);
            OnTrackGatePassed(track);
        }
        track.nextGateId = next;
    }

    /// <summary>
    /// The number of track gates from <see cref="mNextTrackGateWhileInPits"/> to
    /// this gate, the shorter way round; negative if the gate lies behind.
    /// </summary>
    private int CountTrackGatesUntil(int gate)
    {
        var count = mPath[(int)PathType.Track].data.gateCount;
        var ahead = (gate - mNextTrackGateWhileInPits + count) % count;
        return ahead > count / 2 ? ahead - count : ahead;
    }

    private void OnGatePassed(Path path)
    {
        var gate = path.nextGate!;
        if (path.pathType == PathType.Track) OnTrackGatePassed(path);
        if (path.pathType != mCurrentPathType) return;

        mVehicle.OnEnterGate(gate.id, gate.gateType);
        if (gate.gateType == PathData.GateType.BrakingZone) FindNextBrakingGate();
        if (gate.id == path.data.gates.Count - 1) OnLastGateOnPathPassed();
        if (gate.straight?.startGateID == gate.id) mVehicle.OnEnterStraight(gate.straight);
        if (gate.corner?.startGateID == gate.id) mVehicle.OnEnterCorner(gate.corner);
        mDistanceSinceLastGate = 0;
    }

    private void OnTrackGatePassed(Path path)
    {
        var gate = path.nextGate!;
        var isEndOfLap = gate.id == 0 && gate.gateType == PathData.GateType.Sector;
        if (mCar == null)
        {
            if (isEndOfLap) mVehicle.OnLapEnd?.Invoke();
            return;
        }

        var timer = mCar.timer;
        timer.UpdateDistanceTraveled(path);
        if (gate.isSpeedTrap && mCurrentPathType == PathType.Track) mCar.LogSpeedTrapSpeed();
        timer.OnPassingGate(gate.id);

        if (isEndOfLap || (!timer.hasCrossedStartLine && gate.id == path.data.startGateID))
        {
            timer.OnCrossingStartFinishLine();
            if (isEndOfLap) mVehicle.OnLapEnd?.Invoke();
        }
        else if (gate.gateType == PathData.GateType.Sector)
        {
            timer.OnSectorEnd();
        }
    }

    private void OnLastGateOnPathPassed()
    {
        switch (mCurrentPathType)
        {
            case PathType.Pitlane:
                SetCurrentPath(PathType.PitlaneExit);
                break;
            case PathType.PitlaneEntry:
                mCar?.timer.OnEnterPitlane();
                mVehicle.pathState.ChangeState(PathStateManager.StateType.Pitlane);
                break;
            case PathType.PitboxExit or PathType.GarageExit:
                mVehicle.pathState.ChangeState(PathStateManager.StateType.Pitlane);
                break;
            case PathType.PitlaneExit:
                if (mCar != null)
                {
                    mCar.timer.OnExitPitlane();
                    mCar.strategy.OnExitPitlane();
                    if (mRace.sessionManager.sessionType != SessionDetails.SessionType.Race)
                        mCar.timer.MarkCurrentLapAsOutLap();
                }
                mVehicle.pathState.ChangeState(PathStateManager.StateType.Racing);
                break;
        }
    }
}
