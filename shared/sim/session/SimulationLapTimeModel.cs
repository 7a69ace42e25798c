/*
 * Estimates driving times from speed profiles laid over a circuit's gates, and derives pit-lane
 * costs and limits from them. A corner has two key gates: one where braking ends and one where
 * acceleration starts. CalculateTimeBetweenGates first drives to the next key gate, then goes from
 * key gate to key gate until the end gate lies on the current leg. One StraightZoneData is cleared
 * and refilled for these legs. Gate ids serve as indexes into path.gates, so that list must stay
 * in id order.
 */
namespace VLTShared;

/// <summary>
/// Estimates a car's time between two gates without simulating
/// it. It is good for comparing cars, but real laps take longer.
/// </summary>
public static partial class SimulationLapTimeModel
{
    /// <summary>
    /// Multiplies the sum of the legs once, after the walk is over: 90 s of legs becomes 100 s.
    /// </summary>
    public static readonly float bodgeFactor = 1.1111112f;

    private const float NoSpeedLimit = 1e6f;

    public static TimeSpan EstimateLapTime(CarStats stats, CircuitScene circuit)
    {
        var gates = circuit.GetTrackPath().data.gates;
        return CalculateTimeBetweenGates(gates[0], gates[^1], circuit, stats, false);
    }

    public static TimeSpan CalculateTimeBetweenGates(
        PathData.Gate start, PathData.Gate end, CircuitScene circuit, CarStats stats, bool inclusiveOfLastGate)
    {
        var path = circuit.GetTrackPath().data;
        if (path.gates.Count == 0) Debug.LogError("No gates on track!");
        if (path.corners.Count == 0)
            return Seconds(PathUtility.GetDistanceBetweenGates(path, start.id, end.id) / stats.topSpeed);

        var profile = new StraightZoneData();
        var speed = EstimateSpeedIntoGate(start, path, stats);
        // Brings the walk onto a key gate, which CalculateTimeBetweenKeyGates needs as its
        // starting point. If the end gate comes first, currentGate is the end gate and the walk is
        // over.
        CalculateTimeFromGateToNextKeyGate(
            start, speed, end, path, stats, profile, out var currentGate, out var seconds, out speed);
        var total = Seconds(seconds);
        if (currentGate == end) return total;

        while (true)
        {
            CalculateTimeBetweenKeyGates(currentGate, path, stats, ref speed, profile, out var next, out seconds);
            // No next gate means that the leg could not be worked out. The loop must stop, since
            // currentGate would never advance.
            if (next == null) break;
            if (PathUtility.IsGateInBetweenOthersInclusive(currentGate.id, next.id, end.id))
            {
                total += next.id == end.id
                    ? Seconds(seconds)
                    : CalculateTimeBetweenKeyGateAndEndGate(currentGate, end, path, stats, speed, profile);
                break;
            }
            total += Seconds(seconds);
            currentGate = next;
        }
        return RoundToMilliseconds(total.TotalMilliseconds * bodgeFactor);
    }

    /// <summary>
    /// Inside a corner, the speed follows from that corner's zones. On a straight, it is read from
    /// a profile that spans the corners on both sides. Without a corner before the gate, the car is
    /// taken to be at top speed.
    /// </summary>
    public static float EstimateSpeedIntoGate(PathData.Gate gate, PathData path, CarStats stats)
    {
        if (path.corners.Count == 0) return stats.topSpeed;
        if (gate.corner is { } corner) return GetSpeedInCorner(gate, corner, path, stats);

        var cornerBefore = path.corners.Find(candidate => candidate.nextStraight == gate.straight);
        if (cornerBefore == null || gate.straight is not { } straight) return stats.topSpeed;

        var cornerAfter = straight.nextCorner;
        var profile = new StraightZoneData();
        // Speed also changes inside the corners, so the profile runs from the start of
        // acceleration in one to the end of braking in the other. With zones of 30 m and 20 m
        // around a 500 m straight it covers 550 m, and a gate 100 m into the straight is read at
        // 130 m.
        profile.SetupStraightZoneData(
            GetClampedCorneringSpeed(stats, cornerBefore), GetClampedCorneringSpeed(stats, cornerAfter),
            straight.length + Accelerating(path, cornerBefore) + Braking(path, cornerAfter), stats);
        return profile.CalculateSpeedAtDistance(
            PathUtility.GetDistanceBetweenGates(path, GetGateIDWhereAccelerationStarts(path, cornerBefore), gate.id));
    }

    /// <summary>
    /// The time lost by driving through the pit lane without stopping, compared with staying on the track.
    /// </summary>
    public static TimeSpan EstimateDriveThroughPenaltyTime(
        CircuitScene circuit, float pitlaneSpeed, CarStats statsOnTrack, CarStats? statsInPits = null)
    {
        var pittingCarStats = statsInPits ?? statsOnTrack;
        var track = circuit.GetTrackPath().data;
        var entryGate = track.gates[circuit.pitlaneEntryTrackPathID];
        var trackTimePastPitLane = CalculateTimeBetweenGates(
            entryGate, track.gates[circuit.pitlaneExitTrackPathID], circuit, statsOnTrack, false);

        float halfEntryLength = circuit.pitlaneEntryPath.data.length / 2,
            halfExitLength = circuit.pitlaneExitPath.data.length / 2;
        var profile = new StraightZoneData();
        // The limit applies from halfway along the entry to halfway along the exit. With an entry
        // of 100 m, a lane of 300 m and an exit of 80 m, the car slows down over 50 m, holds the
        // limit for 50 + 300 + 40 = 390 m and speeds up over 40 m.
        profile.SetupStraightZoneData(EstimateSpeedIntoGate(entryGate, track, pittingCarStats), halfEntryLength,
            pittingCarStats, pitlaneSpeed);
        var pitTime = profile.GetTotalStraightTime();
        profile.SetupStraightZoneData(pitlaneSpeed, halfEntryLength + circuit.pitlanePath.data.length + halfExitLength);
        pitTime += profile.GetTotalStraightTime();
        profile.SetupStraightZoneData(pitlaneSpeed, halfExitLength, pittingCarStats, pittingCarStats.topSpeed);
        pitTime += profile.GetTotalStraightTime();

        if (trackTimePastPitLane > pitTime)
            Debug.LogWarning(
                $"Calculated the pit lane time as: {pitTime.TotalSeconds}s, track time as {trackTimePastPitLane}s on track {circuit.name}");
        Debug.Log(
            $"Total time to travel down pit lane: {pitTime.TotalSeconds}s, total time to travel down main straight:{trackTimePastPitLane}s");
        // Not clamped: the result is negative when the way through the pits comes out quicker,
        // which the warning above reports.
        return pitTime - trackTimePastPitLane;
    }

    /// <summary>
    /// Covers the opening leg, which stops early if the end gate comes before the key gate. The
    /// caller compares reachedGate with its end gate to see which of the two was reached.
    /// </summary>
    public static void CalculateTimeFromGateToNextKeyGate(
        PathData.Gate gate, float speed, PathData.Gate endGate, PathData path, CarStats stats, StraightZoneData profile,
        out PathData.Gate reachedGate, out float seconds, out float endSpeed)
    {
        var key = PathUtility.GetNextKeyGate(gate, path)!;
        var isLimitGateReached = PathUtility.IsGateInBetweenOthersInclusive(gate.id, key.id, endGate.id);
        reachedGate = isLimitGateReached ? endGate : key;

        profile.Clear();
        var distance = PathUtility.GetDistanceBetweenGates(path, gate.id, reachedGate.id);
        if (gate.corner is { } corner)
        {
            switch (PathUtility.GetCornerGateZoneRegion(gate, path))
            {
                case PathUtility.ZoneType.Constant:
                    profile.SetupStraightZoneData(speed, distance);
                    break;
                case PathUtility.ZoneType.Accelerating:
                    profile.SetupStraightZoneData(speed, distance, stats);
                    break;
                default:
                    profile.SetupStraightZoneData(speed, GetClampedCorneringSpeed(stats, corner), distance, stats);
                    break;
            }
        }
        else
        {
            // On a straight, the leg normally ends where the next corner's braking ends, so at
            // that corner's speed. At an end gate before that point the car may still be faster,
            // so its speed there is estimated instead.
            var target = isLimitGateReached
                ? EstimateSpeedIntoGate(endGate, path, stats)
                : GetClampedCorneringSpeed(stats, gate.straight!.nextCorner);
            profile.SetupStraightZoneData(speed, target, distance, stats);
        }
        seconds = (float)profile.GetTotalStraightTime().TotalSeconds;
        endSpeed = profile.mEndSpeed;
    }

    /// <summary>
    /// Knows two kinds of leg: from the start of acceleration to where the next corner's braking
    /// ends, and from there through the steady part of the corner to the start of its acceleration.
    /// For a gate that is neither, next is null, seconds is 0 and speed stays unchanged.
    /// </summary>
    public static void CalculateTimeBetweenKeyGates(
        PathData.Gate key, PathData path, CarStats stats, ref float speed, StraightZoneData profile,
        out PathData.Gate? next, out float seconds)
    {
        next = null;
        seconds = 0;
        if (key.corner is not { } corner)
        {
            Debug.LogWarning("Cannot process track section which does not start on a corner");
            return;
        }

        profile.Clear();
        int braking = GetGateIDWhereBrakingEnds(path, corner),
            accelerating = GetGateIDWhereAccelerationStarts(path, corner);
        // Must be tested before the braking case. In a corner without a steady part both ids are
        // equal, and the braking case would return the same gate as next, so the caller's loop
        // would make no progress.
        if (key.id == accelerating)
        {
            // Without a straight that leads to a corner, the next corner is found by id, and a
            // missing straight adds 0 to the distance. The modulo closes the circuit: with 12
            // corners, (11 + 1) % 12 leads from corner 11 to corner 0.
            var followingCorner = corner.nextStraight?.nextCorner ?? path.corners[(corner.id + 1) % path.corners.Count];
            var distance = (corner.nextStraight?.length ?? 0) + Accelerating(path, corner)
                + Braking(path, followingCorner);
            profile.SetupStraightZoneData(speed, GetClampedCorneringSpeed(stats, followingCorner), distance, stats);
            next = path.gates[GetGateIDWhereBrakingEnds(path, followingCorner)];
        }
        else if (key.id == braking)
        {
            profile.SetupStraightZoneData(
                speed, PathUtility.GetDistanceBetweenGates(path, key.id, accelerating), stats,
                GetClampedCorneringSpeed(stats, corner));
            next = path.gates[accelerating];
        }
        else
        {
            Debug.LogWarning("Could not process a lap segement");
            return;
        }
        seconds = (float)profile.GetTotalStraightTime().TotalSeconds;
        speed = profile.mEndSpeed;
    }

    public static TimeSpan CalculateTimeBetweenKeyGateAndEndGate(
        PathData.Gate key, PathData.Gate end, PathData path, CarStats stats, float speed, StraightZoneData profile)
    {
        const string notAdjacentMessage =
            "Cannot estimate travel time as end gate does not lie adjacent to the key gate corner";

        profile.Clear();
        var straight = key.corner?.nextStraight;
        if (end.corner == null && (straight == null || straight != end.straight)) Debug.LogError(notAdjacentMessage);

        var distance = PathUtility.GetDistanceBetweenGates(path, key.id, end.id);
        if (end.corner != null && end.corner == key.corner)
        {
            if (key.gateType == PathData.GateType.BrakingZone)
                profile.SetupStraightZoneData(speed, distance, stats, GetClampedCorneringSpeed(stats, key.corner));
            else if (key.gateType == PathData.GateType.AccelerationZone)
                profile.SetupStraightZoneData(speed, distance, stats);
            return profile.GetTotalStraightTime();
        }
        // In another corner, the end gate must not lie past the end of braking. Beyond that point
        // its next key gate is no longer a braking gate, and no time is estimated.
        if (end.corner != null && PathUtility.GetNextKeyGate(end, path)?.gateType != PathData.GateType.BrakingZone)
        {
            Debug.LogWarning(notAdjacentMessage);
            return TimeSpan.Zero;
        }

        var next = PathUtility.GetNextKeyGate(key, path)!;
        // Lays the profile over the full leg and reads it at the end gate, because braking for the
        // corner can begin earlier. With the end gate at 300 m of a 400 m leg, the profile covers
        // 400 m and the time at 300 m is returned.
        profile.SetupStraightZoneData(
            speed, GetClampedCorneringSpeed(stats, next.corner!),
            PathUtility.GetDistanceBetweenGates(path, key.id, next.id), stats);
        return profile.CalculateTimeAtDistance(distance);
    }

    /// <summary>
    /// Measures the part of a corner in which speed changes: from its first gate to the end of
    /// braking, or from the start of acceleration to its exit. A cutoff gate shortens that part if
    /// it comes no later than its end; a negative id means no cutoff. Other zones give 0.
    /// </summary>
    public static float GetCornerSpeedChangeDistance(
        PathData path, PathData.Corner corner, PathUtility.ZoneType zone, int zoneCutoffGateID)
    {
        int from, to;
        switch (zone)
        {
            case PathUtility.ZoneType.Braking:
                from = corner.startGateID;
                to = GetGateIDWhereBrakingEnds(path, corner);
                if (zoneCutoffGateID >= 0 && PathUtility.IsGateBeforeInclusive(zoneCutoffGateID, to, path.gates))
                    to = zoneCutoffGateID;
                break;
            case PathUtility.ZoneType.Accelerating:
                from = GetGateIDWhereAccelerationStarts(path, corner);
                to = corner.endGateID;
                if (zoneCutoffGateID >= 0 && PathUtility.IsGateBeforeInclusive(zoneCutoffGateID, to, path.gates))
                    to = zoneCutoffGateID;
                // Measures to the gate after the last one, so that the last gate's own stretch
                // counts. With 100 gates, gate 99 is followed by gate 0.
                to = PathUtility.WrapIndex(to + 1, path.gates.Count);
                break;
            default:
                return 0;
        }
        return PathUtility.GetDistanceBetweenGates(path, from, to);
    }

    /// <summary>
    /// Takes the lower of the corner's speed and top speed. The result stays above zero, because
    /// travel times are divided by speeds: zero or less becomes 1, with a warning.
    /// </summary>
    public static float GetClampedCorneringSpeed(CarStats stats, PathData.Corner corner)
    {
        var speed = SimMathf.Min(SessionPerformance.GetSpeedForCorner(stats, corner), stats.topSpeed);
        if (speed > 0) return speed;

        Debug.LogWarning(
            $"Cannot corner at zero speed!! CornerLength: {corner.length}, CornerType: {corner.type}, LSC {stats.lowSpeedCorners}, MSC {stats.mediumSpeedCorners}, HSC {stats.highSpeedCorners}");
        return 1;
    }

    public static string? DebugEstimateLapTimes()
    {
        var session = RaceManager.instance.sessionManager;
        // An empty list must stop here, since the average below divides by its count.
        if (!session.isCircuitLoaded || session.standings.Count == 0) return null;

        TimeSpan fastestLap = TimeSpan.FromHours(100), slowestLap = TimeSpan.Zero, sum = TimeSpan.Zero;
        foreach (var vehicle in session.standings)
        {
            var lap = EstimateLapTime(vehicle.performance.GetRacingPerformance(), session.circuit);
            if (lap < fastestLap) fastestLap = lap;
            if (lap > slowestLap) slowestLap = lap;
            sum += lap;
        }
        var average = TimeSpan.FromMilliseconds(sum.TotalMilliseconds / session.standings.Count);
        return
            $"Fastest Lap Time: {FormatTime(fastestLap)}\n Average lap time: {FormatTime(average)}\n Slowest Lap Time: {FormatTime(slowestLap)}";

        static string FormatTime(TimeSpan time) => $"{time.Hours}:{time.Minutes}:{time.Seconds}";
    }

    /// <summary>
    /// Finds the pit-lane speed limit at which driving through the pit
    /// lane costs about <paramref name="secondsLostByDriveThrough"/>.
    /// </summary>
    public static float CalculatePitLaneSpeedLimit(CircuitScene circuit, CarStats averageStats,
        float secondsLostByDriveThrough)
    {
        const float tolerance = 0.5f;
        float speed = 50, step = 1;
        // Moves the limit in steps of 1 from 50 and halves the step when the direction turns. If
        // 51 costs too much time and 52 too little, the next try is 51.5. After 200 tries the last
        // speed is returned even if it misses the tolerance; without a turn it can't rise above
        // 250.
        for (int searchDirection = 0, attemptCount = 0; attemptCount < 200; attemptCount++)
        {
            var cost = (float)EstimateDriveThroughPenaltyTime(circuit, speed, averageStats, averageStats).TotalSeconds;
            if (SimMathf.Approximately(cost, secondsLostByDriveThrough, tolerance)) break;

            var newSearchDirection = cost > secondsLostByDriveThrough ? 1 : -1; // a higher limit costs less time
            if (searchDirection == -newSearchDirection) step /= 2;
            searchDirection = newSearchDirection;
            speed = SimMathf.Max(speed + newSearchDirection * step, 1);
        }
        Debug.Log(
            $"Speed Limit For {circuit.name} Pit Lane Found at: {speed}kmph for a pit lane drive through cost of {secondsLostByDriveThrough}s.");
        return speed;
    }

    private static float GetSpeedInCorner(PathData.Gate gate, PathData.Corner corner, PathData path, CarStats stats)
    {
        var speed = GetClampedCorneringSpeed(stats, corner);
        int braking = GetGateIDWhereBrakingEnds(path, corner),
            accelerating = GetGateIDWhereAccelerationStarts(path, corner);
        // Braking is worked out backwards: starting from the corner's speed at the end of braking,
        // the car gains speed at its braking rate over the distance back to the gate, up to top
        // speed.
        if (braking != gate.id && !PathUtility.IsGateBeforeInclusive(braking, gate.id, path.gates))
            return SimPhysicsUtility.GetCappedSpeedReachedOverDistance(
                PathUtility.GetDistanceBetweenGates(path, gate.id, braking), stats.braking, speed, stats.topSpeed, 0);
        if (accelerating != gate.id && !PathUtility.IsGateBeforeInclusive(gate.id, accelerating, path.gates))
            return SimPhysicsUtility.GetCappedSpeedReachedOverDistance(
                PathUtility.GetDistanceBetweenGates(path, accelerating, gate.id), stats.acceleration, speed,
                stats.topSpeed, 0);
        return speed;
    }

    private static int GetGateIDWhereBrakingEnds(PathData path, PathData.Corner corner) =>
        PathUtility.GetCornerTransitionGateID(path, corner, PathUtility.ZoneType.Braking);

    private static int GetGateIDWhereAccelerationStarts(PathData path, PathData.Corner corner) =>
        PathUtility.GetCornerTransitionGateID(path, corner, PathUtility.ZoneType.Accelerating);

    private static float Braking(PathData path, PathData.Corner corner) =>
        GetCornerSpeedChangeDistance(path, corner, PathUtility.ZoneType.Braking, -1);

    private static float Accelerating(PathData path, PathData.Corner corner) =>
        GetCornerSpeedChangeDistance(path, corner, PathUtility.ZoneType.Accelerating, -1);

    /// <summary>
    /// Legs timed in seconds enter the total as whole milliseconds: 12.3456 s becomes 12,346 ms.
    /// </summary>
    private static TimeSpan Seconds(double seconds) => RoundToMilliseconds(seconds * 1000);

    /// <summary>Rounds a part of the estimate to whole milliseconds.</summary>
    private static TimeSpan RoundToMilliseconds(double milliseconds) =>
        new((long)Math.Round(milliseconds, MidpointRounding.AwayFromZero) * TimeSpan.TicksPerMillisecond);
}
