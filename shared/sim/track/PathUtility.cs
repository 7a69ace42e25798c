/*
 * Answers questions about the gates along a path: which one an index refers to, which is nearest
 * to a position, which comes first and how far apart two are. Nothing is stored between calls; the
 * results come from the path or numbers passed in. Walks along the gates wrap around, so they go
 * on at the first gate after the last. Several methods use a gate's ID as its index in the list,
 * so the two have to match. The corner methods find the zones of a corner from its braking and
 * acceleration gates.
 */
namespace VLTShared;

/// <summary>Calculates steps, ranges and distances between the gates of a path.</summary>
public static class PathUtility
{
    public enum ZoneType { Braking, Accelerating, Constant }

    public static int ClampIndex(int idx, int len) => idx < 0 ? 0 : idx > len - 1 ? len - 1 : idx;

    public static int WrapIndex(int idx, int len)
    {
        // As an unsigned number, a negative index is larger than any length, so one comparison
        // checks both bounds. Other indices need the remainder, which is negative for a negative
        // index: with 10 gates, -1 becomes 9 and 23 becomes 3.
        if ((uint)idx < (uint)len) return idx;
        var remainder = idx % len;
        return remainder < 0 ? remainder + len : remainder;
    }

    public static int CalculatePathIndex(int idx, int len, PathData.Type pathType) =>
        pathType == PathData.Type.Loop ? WrapIndex(idx, len) : ClampIndex(idx, len);

    /// <summary>
    /// On a loop with a length of 100, -10 becomes 90 and 250 becomes 50. On a line, both stop at
    /// the nearer end.
    /// </summary>
    public static float WrapPosition(PathData.Type wrapMode, float pos, float len) => wrapMode switch
    {
        PathData.Type.Line => SimMathf.Clamp(pos, 0, len),
        PathData.Type.Loop when pos < 0 => ((int)(-pos / len) + 1) * len + pos,
        PathData.Type.Loop when pos >= len => pos - (int)(pos / len) * len,
        _ => pos,
    };

    /// <summary>
    /// The offset counts gates backwards from the nearest one and wraps: with 200 gates, nearest
    /// gate 0 and offset 1 give 199.
    /// </summary>
    public static int GetClosestTrackGateID(SimVector3 position, PathData trackPath, int offset) =>
        WrapIndex(FindClosestGateIndex(position, trackPath) - offset, trackPath.gateCount);

    /// <summary>
    /// Finds the track gate that is nearest to a gate of another path, and returns the ID of the track gate before it.
    /// </summary>
    public static int GetClosestTrackGateID(PathData.Gate gate, PathData trackPath) =>
        GetClosestTrackGateID(gate.position, trackPath, 1);

    public static int GetClosestTrackGateID(PathData path, PathData trackPath, bool shouldSearchNearPathEnd) =>
        GetClosestTrackGateID(shouldSearchNearPathEnd ? path.GetLastGate() : path.GetFirstGate(), trackPath);

    /// <summary>
    /// The ID of the path's first gate that is at least three track widths away from the track; 1 if there is none.
    /// </summary>
    public static int GetFirstGateIDFurtherAwayThanWidth(PathData path, PathData trackPath)
    {
        for (var i = 0; i < path.gateCount; i++)
        {
            var position = path.gates[i].position;
            var nearestGate = trackPath.gates[FindClosestGateIndex(position, trackPath)];
            if (SimVector3.Distance(position, nearestGate.position) >= 3 * trackPath.width) return i;
        }
        return 1;
    }

    public static PathData.Gate? GetGateWithID(int id, PathData path)
    {
        var index = GetIndexOfGate(id, path);
        return index < 0 ? null : path.gates[index];
    }

    public static int GetIndexOfGate(int id, PathData path)
    {
        for (var i = 0; i < path.gates.Count; i++)
            if (path.gates[i].id == id)
                return i;
        return -1;
    }

    /// <summary>
    /// Starts after the given gate and stops on returning to it, so the gate itself is never the
    /// result. Null means that no other gate starts a braking or acceleration zone.
    /// </summary>
    public static PathData.Gate? GetNextKeyGate(PathData.Gate gate, PathData path)
    {
        var count = path.gates.Count;
        for (var i = WrapIndex(gate.id + 1, count); i != gate.id; i = WrapIndex(i + 1, count))
            if (path.gates[i].gateType is PathData.GateType.BrakingZone or PathData.GateType.AccelerationZone)
                return path.gates[i];
        return null;
    }

    /// <summary>
    /// If the end is before the start, the range runs across the first gate: from 90 to 10, gates
    /// 95 and 5 are inside, but 50 is not.
    /// </summary>
    public static bool IsGateInBetweenOthersInclusive(int start, int end, int q) =>
        end < start ? q >= start || q <= end : start <= q && q <= end;

    public static bool IsGateBeforeInclusive(int earlierGateID, int laterGateID, List<PathData.Gate> gates)
    {
        // IDs at least half a lap apart are taken to lie on either side of the first gate, so the
        // low one is raised by a lap. With 100 gates, 95 and 5 become 95 and 105, so 95 is before
        // 5.
        var halfGateCount = gates.Count * 0.5f;
        if (Math.Abs(earlierGateID - laterGateID) >= halfGateCount)
        {
            if (earlierGateID < halfGateCount) earlierGateID += gates.Count;
            if (laterGateID < halfGateCount) laterGateID += gates.Count;
        }
        return laterGateID - earlierGateID >= 0;
    }

    /// <summary>The distance between two gates on the racing line, in metres.</summary>
    public static float GetDistanceBetweenGates(PathData path, int start, int end)
    {
        var distance = 0f;
        // Adds the distances of the gates from the start up to, but not including, the end. Equal
        // gates give 0, not a full lap. The end must be a valid index, or the loop wouldn't stop.
        for (var i = start; i != end; i = WrapIndex(i + 1, path.gates.Count)) distance += path.gates[i].distance;
        return distance;
    }

    /// <summary>
    /// Returns -1 for the constant zone, which has no gate type of its own. Otherwise the path
    /// needs a gate of the wanted type, because the search result is used without a null check.
    /// </summary>
    public static int GetCornerTransitionGateID(PathData path, PathData.Corner corner, ZoneType zone)
    {
        if (zone == ZoneType.Constant) return -1;
        var previousGate = path.gates[WrapIndex(corner.startGateID - 1, path.gates.Count)];
        var type = zone == ZoneType.Braking ? PathData.GateType.BrakingZone : PathData.GateType.AccelerationZone;
        return path.FindNextGateOfType(previousGate, type)!.id;
    }

    public static float GetDistanceAtCorneringSpeed(PathData path, PathData.Corner corner) => GetDistanceBetweenGates(
        path, GetCornerTransitionGateID(path, corner, ZoneType.Braking),
        GetCornerTransitionGateID(path, corner, ZoneType.Accelerating));

    /// <summary>
    /// Classifies a gate by what comes next: before the corner's braking gate it is braking, and
    /// before its acceleration gate the speed is constant.
    /// </summary>
    public static ZoneType GetCornerGateZoneRegion(PathData.Gate gate, PathData path)
    {
        if (gate.corner == null) Debug.LogError("Tried to classify a corner gate with no corner!!");

        var next = GetNextKeyGate(gate, path);
        // No braking or acceleration gate of this corner is left ahead, so the car is already
        // accelerating out of it.
        if (next?.corner != gate.corner) return ZoneType.Accelerating;
        if (next?.gateType == PathData.GateType.BrakingZone) return ZoneType.Braking;
        if (next?.gateType != PathData.GateType.AccelerationZone) Debug.LogError("Could not get corner zone region!");
        return ZoneType.Constant;
    }

    /// <summary>
    /// Compares squared distances, which have the same order and need no square root. Of equally
    /// near gates, the first wins; a path without gates gives 0.
    /// </summary>
    private static int FindClosestGateIndex(SimVector3 position, PathData path)
    {
        var best = 0;
        var bestDistance = float.MaxValue;
        for (var i = 0; i < path.gates.Count; i++)
        {
            var distance = (path.gates[i].position - position).sqrMagnitude;
            if (distance >= bestDistance) continue;
            bestDistance = distance;
            best = i;
        }
        return best;
    }
}
