namespace VLTShared;

// The old lap-time estimates from before the gate-by-gate model, kept for comparison.
public static partial class SimulationLapTimeModel
{
    public static TimeSpan EstimateLapTimeDeprecated(CarStats stats, CircuitScene circuit)
    {
        if (stats.topSpeed <= 0 || stats.braking <= 0 || stats.acceleration <= 0)
        {
            Debug.LogWarning($"Could not estimate lap time for car with stats: Braking: {stats.braking}, Acceleration: {stats.acceleration}, Top Speed: {stats.topSpeed}");
            return TimeSpan.Zero;
        }

        var path = circuit.GetTrackPath().data;
        var corners = path.corners;
        var straights = path.straights;
        for (var i = 0; i < corners.Count; i++)
            if (corners[i].id != i) Debug.Log($"Lap time estimate: Corner at index {i} has ID {corners[i].id}. This algorithm assumes corner Index == corner ID!");
        for (var i = 0; i < straights.Count; i++)
            if (straights[i].id != i) Debug.Log($"Lap time estimate: Straight at index {i} has ID {straights[i].id}. This algorithm assumes Straight Index == Straight ID!");
        if (corners.Count == 0) return Seconds(path.length / stats.topSpeed);

        var first = straights.Count == 0 ? null : corners.Find(corner => corner.nextStraight == straights[0]);
        if (first == null)
        {
            Debug.LogError("The straight after the last corner is not the first straight! Something is wrong!");
            return TimeSpan.Zero;
        }

        bool[] cornerUsed = new bool[corners.Count], straightUsed = new bool[straights.Count];
        var holding = new float[corners.Count];
        var profile = new StraightZoneData();
        var total = TimeSpan.Zero;
        var corner = first;
        do
        {
            var straight = corner.nextStraight;
            var next = straight?.nextCorner ?? corners[(corner.id + 1) % corners.Count];
            float leaving = Accelerating(path, corner), arriving = Braking(path, next);
            holding[corner.id] += corner.length - leaving;
            holding[next.id] -= arriving;
            profile.SetupStraightZoneData(
                GetClampedCorneringSpeed(stats, corner), GetClampedCorneringSpeed(stats, next),
                (straight?.length ?? 0) + leaving + arriving, stats);
            total += profile.GetTotalStraightTime();
            cornerUsed[corner.id] = true;
            if (straight != null) straightUsed[straight.id] = true;
            corner = next;
        }
        while (corner != first && !cornerUsed[corner.id]);

        if (!WholeTrackUsedDeprecated(cornerUsed, straightUsed))
        {
            Debug.LogError("Did not use all of the corners and straights to estimate lap time!");
            return TimeSpan.Zero;
        }
        foreach (var each in corners)
        {
            var hold = holding[each.id];
            if (hold < 0)
                Debug.LogWarning($"Corner braking gate {BrakingGate(path, each)}, accel gate {AccelerationGate(path, each)}, braking dist {Braking(path, each)}, constant distance {hold}, accel distance{Accelerating(path, each)}, total {Braking(path, each) + hold + Accelerating(path, each)}, actual total {each.length}");
            total += Seconds(hold / GetClampedCorneringSpeed(stats, each));
        }
        return total;
    }

    public static float EstimateDriveThroughPenaltyTimeDeprecated(CircuitScene circuit, float pitSpeed, CarStats averageStats)
    {
        var track = circuit.GetTrackPath().data;
        var trackTime = 0f;
        for (var i = circuit.pitlaneEntryTrackPathID; i != circuit.pitlaneExitTrackPathID; i = PathUtility.WrapIndex(i + 1, track.gateCount))
        {
            var gate = track.gates[i];
            trackTime += gate.distance
                / (gate.corner is { } corner ? GetClampedCorneringSpeed(averageStats, corner) : averageStats.topSpeed);
        }

        float halfEntry = circuit.pitlaneEntryPath.data.length / 2, halfExit = circuit.pitlaneExitPath.data.length / 2;
        var profile = new StraightZoneData();
        profile.SetupStraightZoneData(pitSpeed, halfEntry + circuit.pitlanePath.data.length + halfExit);
        var constantTime = (float)profile.GetTotalStraightTime().TotalSeconds;
        var pitTime = constantTime + Half(halfEntry) + Half(halfExit);
        if (pitTime < trackTime)
            Debug.LogWarning($"Calculated the pit lane time as: {constantTime}s, track time as {trackTime}s on track {circuit.name}");
        Debug.Log($"Calculated the duration of a pit drivethrough penalty as approximately {pitTime - trackTime} seconds.");
        return pitTime - trackTime;

        float Half(float distance)
        {
            var reached = SimPhysicsUtility.GetCappedSpeedReachedOverDistance(
                distance, averageStats.braking, pitSpeed, averageStats.topSpeed, pitSpeed);
            profile.SetupStraightZoneData(pitSpeed, reached, distance, averageStats);
            return (float)profile.GetTotalStraightTime().TotalSeconds;
        }
    }

    public static bool WholeTrackUsedDeprecated(IReadOnlyList<bool> corners, IReadOnlyList<bool> straights) =>
        corners.All(used => used) && straights.All(used => used);
}
