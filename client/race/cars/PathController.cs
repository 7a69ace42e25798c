using System.Numerics;

/// <summary>
/// Where a car is, as the race reports it: on which of the circuit's paths,
/// between which two gates (points of the path), and how far round the lap.
/// </summary>
public sealed class PathController
{
    /// <summary>The kinds of paths, with the same numbers as in the simulation.</summary>
    public enum PathType
    {
        Track, Pitlane, PitlaneEntry, PitlaneExit, PitboxEntry, PitboxExit, GarageEntry, GarageExit, CrashLane, Count,
    }

    /// <summary>A car's position on one of the circuit's paths, such as the track or the pit lane.</summary>
    public sealed class Path
    {
        public PathType pathType;
        public Vehicle? vehicle;
        public int crashPathID;
        public int previousGateId = -1, nextGateId = -1;
        private PathData? mData;

        public PathData data { get => mData ??= FindPathData(); set => mData = value; }

        public void CopyPath(Path inPath)
        {
            pathType = inPath.pathType;
            vehicle = inPath.vehicle;
            mData = inPath.mData;
        }

        public void UpdateClosestCrashLane(int inLaneIndex)
        {
            if (pathType == PathType.CrashLane) mData = CrashLane(inLaneIndex);
        }

        private PathData FindPathData()
        {
            var circuit = Circuit;
            return pathType switch
            {
                PathType.Track => circuit
                    .GetTrackPath(Game.instance.sessionManager.eventDetails?.circuit?.Layout ?? circuit.trackLayout)
                    .data,
                PathType.Pitlane => circuit.pitlanePath.data,
                PathType.PitlaneEntry => circuit.pitlaneEntryPath.data,
                PathType.PitlaneExit => circuit.pitlaneExitPath.data,
                PathType.CrashLane => CrashLane(-1),
                PathType.PitboxEntry => Garage.pitboxEntryPath.data,
                PathType.PitboxExit => Garage.pitboxExitPath.data,
                PathType.GarageEntry => Garage.garageEntryPath[Car].data,
                PathType.GarageExit => Garage.garageExitPath[Car].data,
                _ => throw new InvalidOperationException($"There is no path of the kind {pathType}."),
            };
        }

        private PathData CrashLane(int laneIndex) =>
            Circuit.GetRandomCrashLane(out crashPathID, vehicle, laneIndex)?.data
            ?? throw new InvalidOperationException("This circuit has no crash lane.");

        private int Car => vehicle is RacingVehicle racing ? racing.carID : 0;

        private TeamPitGarage Garage => (vehicle is RacingVehicle racing
                ? Circuit.GetTeamPitGarage(racing.driver.GetSimTeamData()!)
                : Circuit.GetGarageForSafetyCar())
            ?? throw new InvalidOperationException("The car has no garage.");

        private static CircuitScene Circuit => Game.instance.sessionManager.circuit
            ?? throw new InvalidOperationException("No circuit is loaded.");
    }

    private readonly Path[] mPath = new Path[(int)PathType.Count];
    private Vehicle mVehicle = null!;
    private PathType mCurrentPathType = PathType.Count;
    private float mDistanceOnTrackPath01;
    private int? mLastKnownLapNumber;

    public Vehicle vehicle => mVehicle;
    public PathType currentPathType => mCurrentPathType;

    public void Start(Vehicle inVehicle)
    {
        mVehicle = inVehicle;
        for (var type = 0; type < mPath.Length; type++)
            mPath[type] = new() { pathType = (PathType)type, vehicle = inVehicle };
        UpdateCurrentPath(PathType.Track, 0);
    }

    public void SimulationUpdate() { }

    public void UpdateCurrentPath(PathType inPath, int inGateID)
    {
        var path = mPath[(int)inPath];
        if (inPath != mCurrentPathType)
        {
            mCurrentPathType = inPath;
            path.previousGateId = path.nextGateId = -1;
        }
        var gate = ValidateGate(path, inGateID);
        if (gate == path.previousGateId) return;
        if (path.previousGateId != -1) OnGatePassed(path, path.nextGateId);
        path.previousGateId = gate;
        path.nextGateId = FindNextGate(path, gate);
    }

    private void OnGatePassed(Path path, int gate)
    {
        if (path.pathType == PathType.Track && mVehicle is RacingVehicle
            {
                vehicleData.hasSeenChequeredFlag: false
            } racing)
            Game.instance.sessionManager.GetGateTimer(gate)?.PostSessionTime(racing);
    }

    // ---- Distance round the lap ----

    public void SetDistanceOnTrackPath01(SimVector3 inPosition)
    {
        var lapFractionBefore = mDistanceOnTrackPath01;
        mDistanceOnTrackPath01 = CalculateDistanceOnTrackPath01(inPosition);
        if (mVehicle is RacingVehicle racing) CountLap(racing.vehicleData, lapFractionBefore, mDistanceOnTrackPath01);
    }

    /// <summary>
    /// Counts a lap as soon as the car crosses the line on screen, on the track or in the pit lane.
    /// The race itself reports laps only once a second, which would be too late for the displayed gaps.
    /// </summary>
    private void CountLap(MultiplayerVehicleData data, float lapFractionBefore, float lapFractionNow)
    {
        if (lapFractionBefore > .75f && lapFractionNow < .25f)
        {
            // Don't count the stretch from the grid to the start line, or the lap after
            // the chequered flag. Laps that end in the pit lane are only counted here in
            // online races. In other races, the simulation reports them without delay.
            if (!data.hasSeenChequeredFlag && mLastKnownLapNumber is { } lap && (mCurrentPathType == PathType.Track
                || Game.instance.sessionManager.localRace == null))
                data.UpdateCurrentLap(Math.Min(lap, data.currentLap) + 1);
            data.OnCrossingStartFinishLine();
            if (mCurrentPathType == PathType.Track && !AudioManager.instance.IsDriveByPlaying())
                AudioManager.instance.PlayCarsDriveBy();
        }
        // Subtract the lap again if the car is back behind the line: its
        // position was estimated too far ahead while no updates came.
        else if (lapFractionBefore < .25f && lapFractionNow > .75f && mLastKnownLapNumber is { } last)
            data.currentLap = Math.Min(data.currentLap, last);
        // Remember the lap number while the car is far from the start line. Near the line, the number
        // may already have changed although the car hasn't crossed the line on screen, or the other way
        // round. Also remember the number after a jump of more than an eighth of a lap. After a gap in
        // the updates, the car may have jumped over the part of the lap that is far from the line.
        var laps = lapFractionNow < lapFractionBefore
            ? lapFractionNow - lapFractionBefore + 1
            : lapFractionNow - lapFractionBefore;
        if (lapFractionNow is > .25f and < .75f || (laps is > .125f and < .875f && data.hasCrossedStartLine))
            mLastKnownLapNumber = data.currentLap;
    }

    public float GetDistanceAlongTrackPath01() => mDistanceOnTrackPath01;

    /// <summary>
    /// How much of its lap the car has driven, from 0 to 1. While
    /// the car hasn't reached the start line on screen, this is 0.
    /// </summary>
    public float GetLapProgress01() => mVehicle.vehicleData is var data
        && (data.currentLap > 0
            || (data.hasCrossedStartLine && (mLastKnownLapNumber != null || mDistanceOnTrackPath01 < .75f)))
            ? mDistanceOnTrackPath01
            : 0;

    /// <summary>The length of a lap in metres.</summary>
    public float lapLength => GetPath(PathType.Track).data.racingLineSpline.length;

    /// <summary>
    /// How far round the lap a position is, from 0 to 1. For a car in the pits, the nearest point of the track counts.
    /// </summary>
    public float CalculateDistanceOnTrackPath01(SimVector3 inPosition)
    {
        var path = GetPath(PathType.Track);
        if (mCurrentPathType != PathType.Track) UpdatePathToNearestGate(path, inPosition, mVehicle);
        var gate = path.data.gates[path.previousGateId];
        var place = new PathSpline.SplinePosition { id = -1 };
        path.data.racingLineSpline.FindSplinePositionForPoint(inPosition, gate.racingLineStart, gate.racingLineEnd,
            ref place, -1);
        var distance = Math.Clamp(place.pathDistance / path.data.racingLineSpline.length, 0, 1);

        // Close to the start line, the nearest point can be on the wrong side of
        // the line. Correct it, because the car would seem to be on another lap.
        if (distance > 0.5f && path.previousGateId == 0) return 0;
        return distance < 0.25f && path.previousGateId > path.data.gates.Count * 3 / 4 ? 1 : distance;
    }

    public float GetRaceDistanceTraveled01()
    {
        var laps = Math.Max(1, Game.instance.sessionManager.lapCount);
        var data = mVehicle.vehicleData;
        var lap = Math.Min(data.currentLap, laps);
        return Math.Clamp((lap + (data.hasCrossedStartLine ? mDistanceOnTrackPath01 : 0)) / laps, 0, 1);
    }

    // ---- Paths and gates ----

    public Path GetCurrentPath() => mPath[(int)mCurrentPathType];
    public Path GetPath(PathType inPath) => mPath[(int)inPath];
    public PathData GetCurrentPathData() => GetCurrentPath().data;
    public PathData GetPathData(PathType inPath) => GetPath(inPath).data;
    public PathData.Gate? GetPreviousGate() => FindGateOnCurrentPath(GetCurrentPath().previousGateId);
    public PathData.Gate? GetNextGate() => FindGateOnCurrentPath(GetCurrentPath().nextGateId);
    private PathData.Gate? FindGateOnCurrentPath(int id) => id == -1 ? null : GetCurrentPathData().gates[id];

    public bool IsInCorner() => mCurrentPathType == PathType.Track
        && Game.instance.sessionManager.circuit!.IsCorner(GetPreviousGate()!.id);

    public bool IsOnPitlanePath() => mCurrentPathType is >= PathType.Pitlane and <= PathType.GarageExit;

    /// <summary>
    /// Whether the car is at its pit box. A car that queues behind its team-mate isn't at the box yet.
    /// </summary>
    public bool IsAtPitBox() => mCurrentPathType == PathType.PitboxEntry
        && GetCurrentPath().previousGateId >= GetCurrentPathData().gates.Count - 2;

    public static int ValidateGate(Path inPath, int inGateID) =>
        PathUtility.CalculatePathIndex(inGateID, inPath.data.gates.Count, inPath.data.type);

    public static int FindNextGate(Path inPath, int inGateID) => ValidateGate(inPath, inGateID + 1);

    public static void UpdatePathToNearestGate(Path inPath, SimVector3 inPosition, Vehicle? inVehicle)
    {
        inPath.previousGateId = inPath.nextGateId = -1;
        CalculatePreviousAndNextGate(inPath, inPosition, ref inPath.previousGateId, ref inPath.nextGateId, inVehicle);
    }

    /// <param name="inVehicle">
    /// If this car is in the pit lane, only the part of the track beside the pits is searched.
    /// </param>
    public static void CalculatePreviousAndNextGate(Path inPath, SimVector3 inPosition, ref int previous, ref int next,
        Vehicle? inVehicle)
    {
        var shouldSearchOnlyBesidePits = inPath.pathType == PathType.Track && inVehicle != null
            && inVehicle.pathController.IsOnPitlanePath();
        (previous, next) = shouldSearchOnlyBesidePits && Game.instance.sessionManager.circuit is { } circuit
            ? SimPathController.FindGatesAround(inPath.data, inPosition, circuit.pitlaneEntryTrackPathID,
                circuit.pitlaneExitTrackPathID)
            : SimPathController.FindGatesAround(inPath.data, inPosition);
    }

    /// <summary>
    /// The gate (point of a path) that is <paramref name="offset"/> gates
    /// after the given one. The last gate is followed by the first.
    /// </summary>
    public static PathData.Gate OffsetGateFromGate(PathData.Gate inGate, int offset, List<PathData.Gate> inGates) =>
        inGates.IndexOf(inGate) is >= 0 and var index
            ? inGates[PathUtility.WrapIndex(index + offset, inGates.Count)]
            : inGate;

    /// <summary>The direction in which a car at this position should point to follow its path smoothly.</summary>
    public SimVector3 CalculateDirectionSpline(SimVector3 currentPos, SimVector3[]? debugPoints = null,
        float lookAheadOffset = 0)
    {
        var gates = GetCurrentPathData().gates;
        PathData.Gate p1 = GetPreviousGate()!, p2 = GetNextGate()!;
        var progress = Math.Clamp((currentPos - p1.position).magnitude / (p2.position - p1.position).magnitude, 0, 1);
        return CarSteeringPrediction.CalculateDirection(debugPoints, progress,
            OffsetGateFromGate(p1, -1, gates).position, p1.position, p2.position,
            OffsetGateFromGate(p2, 1, gates).position);
    }
}

/// <summary>
/// Calculates in which direction a car should drive, on a smooth curve through four points of its path.
/// The curve takes the distances between the points into account, so that it never forms a loop.
/// </summary>
public static class CarSteeringPrediction
{
    public static SimVector3 CalculateDirection(SimVector3[]? debugPoints, float progress, SimVector3 p0, SimVector3 p1,
        SimVector3 p2, SimVector3 p3)
    {
        var t1 = GetT(0, p0, p1);
        var t2 = GetT(t1, p1, p2);
        var knots = new Vector4(0, t1, t2, GetT(t2, p2, p3));
        if (debugPoints is { Length: > 0 })
            for (var i = 0; i < debugPoints.Length; i++)
                debugPoints[i] = At(t1 + (t2 - t1) * i / debugPoints.Length);
        return (At(t1 + (t2 - t1) * (progress + 0.01f)) - At(t1 + (t2 - t1) * progress)).normalized;

        SimVector3 At(float t) => SampleSpline(t, knots, p0, p1, p2, p3);
    }

    public static float GetT(float t, SimVector3 p0, SimVector3 p1)
    {
        var (x, z) = (p1.x - p0.x, p1.z - p0.z);
        return t + MathF.Sqrt(MathF.Sqrt(x * x + z * z));
    }

    public static SimVector3 SampleSpline(float t, Vector4 knots, SimVector3 p0, SimVector3 p1, SimVector3 p2,
        SimVector3 p3)
    {
        var t0 = knots.X;
        var t1 = knots.Y;
        var t2 = knots.Z;
        var t3 = knots.W;
        SimVector3 pointOnFirstSegment = Interpolate(p0, p1, t0, t1),
            pointOnMiddleSegment = Interpolate(p1, p2, t1, t2),
            pointOnLastSegment = Interpolate(p2, p3, t2, t3);
        return Interpolate(Interpolate(pointOnFirstSegment, pointOnMiddleSegment, t0, t2),
            Interpolate(pointOnMiddleSegment, pointOnLastSegment, t1, t3), t1, t2);

        SimVector3 Interpolate(SimVector3 from, SimVector3 to, float start, float end) =>
            from * ((end - t) / (end - start)) + to * ((t - start) / (end - start));
    }
}
