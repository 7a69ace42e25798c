/*
 * Estimates a lap time and the cost of a drive-through penalty from average zones of constant
 * acceleration. The lap estimate follows the links from corner to corner, joins each straight to
 * the corner parts used for speeding up and braking, and adds the remaining corner distance at
 * cornering speed. The penalty estimate subtracts the track time between pit entry and exit from
 * the time through the pit lane. Both use StraightZoneData for the timing.
 */
namespace VLTShared;

// The old lap-time estimates from before the gate-by-gate model, kept for comparison.
public static partial class SimulationLapTimeModel
{
    public static TimeSpan EstimateLapTimeDeprecated(CarStats stats, CircuitScene circuit)
    {
        // The speeds and rates end up as divisors, so unusable stats give TimeSpan.Zero. Callers
        // must read Zero as a failed estimate.
        if (stats.topSpeed <= 0 || stats.braking <= 0 || stats.acceleration <= 0)
        {
            Debug.LogWarning(
                $"Could not estimate lap time for car with stats: Braking: {stats.braking}, Acceleration: {stats.acceleration}, Top Speed: {stats.topSpeed}");
            return TimeSpan.Zero;
        }

        var path = circuit.GetTrackPath().data;
        var corners = path.corners;
        var straights = path.straights;
        // The arrays below are indexed by ID, so a mismatch is logged, though the estimate
        // continues.
        for (var i = 0; i < corners.Count; i++)
            if (corners[i].id != i)
                Debug.Log(
                    $"Lap time estimate: Corner at index {i} has ID {corners[i].id}. This algorithm assumes corner Index == corner ID!");
        for (var i = 0; i < straights.Count; i++)
            if (straights[i].id != i)
                Debug.Log(
                    $"Lap time estimate: Straight at index {i} has ID {straights[i].id}. This algorithm assumes Straight Index == Straight ID!");
        if (corners.Count == 0) return Seconds(path.length / stats.topSpeed);

        // Starts at the corner that leads onto the first straight. A circuit with corners but no
        // straights also ends in the error below.
        var first = straights.Count == 0 ? null : corners.Find(corner => corner.nextStraight == straights[0]);
        if (first == null)
        {
            Debug.LogError("The straight after the last corner is not the first straight! Something is wrong!");
            return TimeSpan.Zero;
        }

        bool[] isCornerCounted = new bool[corners.Count], isStraightCounted = new bool[straights.Count];
        var constantSpeedDistances = new float[corners.Count];
        var profile = new StraightZoneData();
        var total = TimeSpan.Zero;
        var corner = first;
        do
        {
            var straight = corner.nextStraight;
            // Without a linked next corner, the following ID is used, wrapping from the last
            // corner to the first.
            var next = straight?.nextCorner ?? corners[(corner.id + 1) % corners.Count];
            float accelerationDistance = Accelerating(path, corner), brakingDistance = Braking(path, next);
            // A corner's steady part is built in two turns of the loop: once as the exit corner
            // and once as the next one. A length of 120 with 40 for accelerating and 30 for
            // braking leaves 120 - 40 - 30 = 50.
            constantSpeedDistances[corner.id] += corner.length - accelerationDistance;
            constantSpeedDistances[next.id] -= brakingDistance;
            // The straight is lengthened by the corner parts on both sides, because the speed
            // already changes there. One profile object serves all turns, as each setup replaces
            // its values.
            profile.SetupStraightZoneData(
                GetClampedCorneringSpeed(stats, corner), GetClampedCorneringSpeed(stats, next),
                (straight?.length ?? 0) + accelerationDistance + brakingDistance, stats);
            total += profile.GetTotalStraightTime();
            isCornerCounted[corner.id] = true;
            if (straight != null) isStraightCounted[straight.id] = true;
            // The second condition stops the walk if the links form a circle that never returns to
            // the first corner.
            corner = next;
        } while (corner != first && !isCornerCounted[corner.id]);

        if (!WholeTrackUsedDeprecated(isCornerCounted, isStraightCounted))
        {
            Debug.LogError("Did not use all of the corners and straights to estimate lap time!");
            return TimeSpan.Zero;
        }
        // Needs its own loop, because a corner's steady distance is complete only after both of
        // its turns above.
        foreach (var eachCorner in corners)
        {
            var constantSpeedDistance = constantSpeedDistances[eachCorner.id];
            if (constantSpeedDistance < 0)
                Debug.LogWarning(
                    $"Corner braking gate {GetGateIDWhereBrakingEnds(path, eachCorner)}, accel gate {GetGateIDWhereAccelerationStarts(path, eachCorner)}, braking dist {Braking(path, eachCorner)}, constant distance {constantSpeedDistance}, accel distance{Accelerating(path, eachCorner)}, total {Braking(path, eachCorner) + constantSpeedDistance + Accelerating(path, eachCorner)}, actual total {eachCorner.length}");
            total += Seconds(constantSpeedDistance / GetClampedCorneringSpeed(stats, eachCorner));
        }
        return total;
    }

    public static float EstimateDriveThroughPenaltyTimeDeprecated(CircuitScene circuit, float pitLaneSpeed,
        CarStats averageStats)
    {
        var track = circuit.GetTrackPath().data;
        var trackSecondsPastPitLane = 0f;
        // Covers the entry gate up to, but not including, the exit gate, and wraps the index so
        // the stretch may cross the start of the gate list.
        for (var i = circuit.pitlaneEntryTrackPathID;
            i != circuit.pitlaneExitTrackPathID;
            i = PathUtility.WrapIndex(i + 1, track.gateCount))
        {
            var gate = track.gates[i];
            // Gates in corners are timed at cornering speed and others at top speed, with no time
            // for changing between them.
            trackSecondsPastPitLane += gate.distance
                / (gate.corner is { } corner ? GetClampedCorneringSpeed(averageStats, corner) : averageStats.topSpeed);
        }

        // One half of each link path is driven at pit lane speed, the other half is spent changing
        // speed.
        float halfEntryLength = circuit.pitlaneEntryPath.data.length / 2,
            halfExitLength = circuit.pitlaneExitPath.data.length / 2;
        var profile = new StraightZoneData();
        profile.SetupStraightZoneData(pitLaneSpeed, halfEntryLength + circuit.pitlanePath.data.length + halfExitLength);
        // Read now, because GetSpeedChangeSeconds below reuses the same profile and overwrites it.
        var constantSpeedSeconds = (float)profile.GetTotalStraightTime().TotalSeconds;
        var pitTime = constantSpeedSeconds + GetSpeedChangeSeconds(halfEntryLength)
            + GetSpeedChangeSeconds(halfExitLength);
        if (pitTime < trackSecondsPastPitLane)
            Debug.LogWarning(
                $"Calculated the pit lane time as: {constantSpeedSeconds}s, track time as {trackSecondsPastPitLane}s on track {circuit.name}");
        Debug.Log(
            $"Calculated the duration of a pit drivethrough penalty as approximately {pitTime - trackSecondsPastPitLane} seconds.");
        return pitTime - trackSecondsPastPitLane;

        // Treats slowing on entry as speeding up in reverse, so one calculation serves both ends.
        // The target speed comes from the braking rate, and AllocateZones lowers it if the
        // acceleration can't reach it.
        float GetSpeedChangeSeconds(float distance)
        {
            var reachedSpeed = SimPhysicsUtility.GetCappedSpeedReachedOverDistance(
                distance, averageStats.braking, pitLaneSpeed, averageStats.topSpeed, pitLaneSpeed);
            profile.SetupStraightZoneData(pitLaneSpeed, reachedSpeed, distance, averageStats);
            return (float)profile.GetTotalStraightTime().TotalSeconds;
        }
    }

    /// <summary>
    /// An empty list counts as fully used, since All is true for it.
    /// </summary>
    public static bool WholeTrackUsedDeprecated(IReadOnlyList<bool> corners, IReadOnlyList<bool> straights) =>
        corners.All(isUsed => isUsed) && straights.All(isUsed => isUsed);
}
